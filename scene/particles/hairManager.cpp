#include "scene/particles/hairManager.h"

#include "core/lumoraLive.h"
#include "core/nodes/parameter.h"
#include "materials/matManager.h"
#include "res/description/LumoraObjectTag.h"
#include "scene/geometry/objectGroup.h"
#include "scene/geometry/ownGeometry.h"
#include "scene/motion/motionProcessor.h"

#include <algorithm>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType;

std::unique_ptr<HairManager> hairManager;

// ---- Strands

void HairObject::addPoint(const Vector& point, Float64 width) {
    positions.emplace_back(Float32(point.x * scale), Float32(point.y * scale), Float32(-point.z * scale));
    widths.push_back(Float32(width * scale));
}

HairObject::Widths HairObject::readWidths() const {
    const BaseTag* tag = settings.object->GetTag(tagType::hairMaterial);
    if (const BaseList2D* material = tag ? getPrmLink(tag, hairMaterialParam::material) : nullptr)
        return {getPrmFloat(material, hairMaterialParam::rootWidth, 0),
                getPrmFloat(material, hairMaterialParam::tipWidth, 0)};
    return {1, 0};
}

// The library gives the strands in world space.
void HairObject::readHair(BaseDocument* document) {
    const auto* library = static_cast<const HairLibrary*>(CheckLib(hostLibrary::hairLibrary));
    BaseObject* object = settings.object;
    if (!library || !document) return;
    if (library->isLocked(object)) library->unlock(object);
    if (!library->lock(object, document)) return;
    HairRenderHandle* handle = nullptr;
    HairStrands* grown = library->generate(object, 0, -1, -1, handle);
    library->unlock(object);
    const HairStrands* strands = grown ? grown : library->getGuides(object);

    const Widths range = readWidths();
    const Matrix toObject = object->GetMg().GetInverse();
    Float64 tilesX = 1, tilesY = 1, offsetX = 0, offsetY = 0;
    if (const BaseTag* texture = object->GetTag(tagType::texture)) {
        tilesX = getPrmFloat(texture, textureTagParam::tilesX, 1),
        tilesY = getPrmFloat(texture, textureTagParam::tilesY, 1);
        offsetX = getPrmFloat(texture, textureTagParam::offsetX, 0);
        offsetY = getPrmFloat(texture, textureTagParam::offsetY, 0) + (tilesY != 0 ? 1 / tilesY : 0);
    }
    const Int32 segments = strands ? strands->GetSegmentCount() : 0;
    for (Int32 strand = 0; segments > 0 && strand < strands->GetCount(); ++strand) {
        const Vector* points = strands->GetPoints() + std::ptrdiff_t(strand) * (segments + 1);
        if (std::all_of(points, points + segments + 1, [&](const Vector& point) { return point == points[0]; }))
            continue;
        for (Int32 k = 0; k <= segments; ++k) {
            const Float64 along = Float64(k) / segments;
            addPoint(toObject * points[k], handle ? strands->GetThickness(handle, strand, -1, along)
                                                  : range.root - along * (range.root - range.tip));
        }
        const Vector uv = strands->GetRootUV(strand);
        strandUvs.emplace_back(Float32((uv.x - offsetX) * tilesX), Float32((offsetY - uv.y) * tilesY));
        strandPointCounts.push_back(segments + 1);
    }
    if (handle) library->freeHandle(handle);
    if (grown) library->freeStrands(grown);
}

void HairObject::readLine(const LineObject& line) {
    Widths range = readWidths();
    if (settings.objectTag)
        range = {getPrmFloat(settings.objectTag, objectTagParam::hairRootWidth, 0),
                 getPrmFloat(settings.objectTag, objectTagParam::hairTipWidth, 0)};
    constexpr Float32 kStrandStep = 0.01F; // in texture space
    const Vector* point = line.GetPoints();
    const Vector* const end = point + line.GetPointCount();
    for (Int32 i = 0; i < line.GetSegmentCount(); ++i) {
        const Segment segment = line.GetSegments()[i];
        if (segment.count < 0 || segment.count > end - point) break; // a damaged file may say anything
        for (Int32 k = 0; k < segment.count; ++k) {
            const Float64 along = segment.count > 1 ? Float64(k) / (segment.count - 1) : 0;
            addPoint(point[k], 2 * (range.root - along * (range.root - range.tip)));
        }
        const Bool closes = segment.closed && segment.count > 0;
        if (closes) addPoint(point[0], range.root);
        strandUvs.emplace_back(kStrandStep * Float32(i), 0.5F);
        strandPointCounts.push_back(segment.count + Int32(closes));
        point += segment.count;
    }
}

Bool HairObject::prepare(BaseDocument* document, Float32 sceneScale) {
    scale = sceneScale;
    if (settings.object->GetType() == objectType::hairObject)
        readHair(document);
    else if (settings.object->GetType() == objectType::line)
        readLine(*static_cast<const LineObject*>(settings.object));
    return !positions.empty();
}

// ---- Nodes

void buildHairNode(ObjectLink& link, const ShutterSamples& shutter) {
    const ObjectSettings& record = *link.settings;
    HairObject hair(record);
    if (!hair.prepare(record.object->GetDocument(), sceneScale)) {
        if (record.object->GetType() == objectType::ornatrix) reportLeftOut(record.object);
        return dropGeometry(link);
    }
    if (!link.geometryNode)
        link.geometryNode = ApiNode::create(NodeType::mesh, Lumora::ApiProjectManager::rootNodeGraph(), true);
    if (!link.geometryNode) return;
    ApiNode& node = *link.geometryNode;

    std::vector<Lumora::Float3> samples;
    Lumora::ApiTimeSampling sampling = shutter.getSampling();
    const MotionData* motion = shutter.isOn() && record.motionBlurMode == objectTagParam::blurByVertices
                                   ? liveController->motionProcessor->findMotionDataForRecord(record)
                                   : nullptr;
    const Bool moves = motion && motion->getVertexCache(sampling, samples, shutter.fps, 1) &&
                       samples.size() == hair.positions.size() * sampling.count;
    node.set(Attribute::animatedPoints, moves, false);
    if (moves)
        node.setAnim(Attribute::hairPoints, samples, sampling);
    else
        node.set(Attribute::hairPoints, hair.positions, false);
    const std::vector<Int32> first(hair.strandPointCounts.size()); // material and object of each strand
    node.set(Attribute::hairWidths, hair.widths, false);
    node.set(Attribute::strandUvs, hair.strandUvs, false);
    node.set(Attribute::strandPointCounts, hair.strandPointCounts, false);
    node.set(Attribute::strandMaterials, first, false);
    node.set(Attribute::strandObjects, first, false);
    node.set(Attribute::objectNames, std::vector<std::string>{"obje0"}, false);
    node.set(Attribute::materialNames, std::vector<std::string>{"mat"}, true);

    node.connectToIx(node.staticPinCount(), matMngr->getShownNode(record.material));
}

Bool HairManager::checkChanges(std::vector<ObjectSettings>& sources, Int64 pass) {
    linker.follow(sources, pass);
    return linker.updateLinks(0);
}

Bool HairManager::generate(BaseDocument* document, ApiNode& mainGroup, Int32 input, Bool motionBlur, Bool live) {
    ApiNode* group = mainGroup.connectedNodeIx(input);
    if (!group && linker.links.empty()) return false;
    if (!group) {
        group = ApiNode::create(NodeType::geometryGroup, Lumora::ApiProjectManager::rootNodeGraph(), false);
        if (!group) return false;
        group->setName("Hair Group");
        mainGroup.connectToIx(input, group);
    }
    if (!linker.removed.empty()) {
        NodeSet nodes = collectRootItems();
        ObjectGroup::destroyRemoved(linker, nodes);
    }
    const ShutterSamples shutter(document, motionBlur);
    ObjectGroup strands(shutter, live);
    if (forceObjectLayer) strands.layerAll();
    return strands.build(*group, linker);
}

void HairManager::clear() {
    linker.clear();
}
