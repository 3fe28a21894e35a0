#include "scene/geometry/meshCollector.h"

#include "core/flags.h"
#include "core/log.h"
#include "core/nodes/changes.h"
#include "core/nodes/parameter.h"
#include "core/numberText.h"
#include "core/objects/tag.h"
#include "core/objects/texProjection.h"
#include "materials/matManager.h"
#include "materials/moGraphCache.h"
#include "materials/stackedMaterial.h"
#include "res/description/LumoraObjectTag.h"
#include "scene/geometry/geometryNodes.h"
#include "scene/motion/motionProcessor.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>
#include <unordered_map>

using Lumora::ApiNode, Lumora::Attribute, Lumora::Float3, Lumora::NodeType, Lumora::Pin;

Kept<MeshCollector> meshCollector;

namespace {

constexpr Float kBrokenExtent = 3.4e37F;

struct AttributeIds {
    Attribute name, values;
};
constexpr std::array kMapIds = {
    AttributeIds{Attribute::floatAttribute1Name, Attribute::floatAttribute1Values},
    AttributeIds{Attribute::floatAttribute2Name, Attribute::floatAttribute2Values},
    AttributeIds{Attribute::floatAttribute3Name, Attribute::floatAttribute3Values},
    AttributeIds{Attribute::floatAttribute4Name, Attribute::floatAttribute4Values},
};
constexpr std::array kColorIds = {
    AttributeIds{Attribute::colorAttribute1Name, Attribute::colorAttribute1Values},
    AttributeIds{Attribute::colorAttribute2Name, Attribute::colorAttribute2Values},
};

// What a generator has made, or the object itself.
PolygonObject* meshOf(const ObjectSettings& record) {
    if (!record.object) return nullptr;
    BaseObject* source = record.object->GetCache();
    if (!source) source = record.object;
    return source->IsInstanceOf(objectType::polygon) ? static_cast<PolygonObject*>(source) : nullptr;
}

Bool isBroken(const Vector& radius) {
    const auto broken = [](Float extent) { return !(std::abs(extent) < kBrokenExtent); };
    return broken(radius.x) || broken(radius.y) || broken(radius.z);
}

Bool pointsDiffer(const PolygonObject& mesh) {
    const Vector* points = mesh.GetPoints();
    return std::any_of(points, points + mesh.GetPointCount(), [&](const Vector& p) { return p != points[0]; });
}

BaseMaterial* materialOf(const TextureSelection& selection) {
    return static_cast<TextureTag*>(selection.tags.back())->GetMaterial();
}

} // namespace

// ---- Texture tags

Float3 MeshCollector::UvwLayer::at(Int32 polygon, Int32 corner) const {
    if (polygon >= uvws->GetDataCount()) return {};
    const Vector& uvw = uvws->GetData()[polygon][corner];
    return {Float32((uvw.x - shift.x) * tiles.x), Float32(-(uvw.y - shift.y) * tiles.y), Float32(uvw.z)};
}

struct MeshCollector::Coverage {
    Coverage(const ObjectSettings& record, PolygonObject& mesh)
        : polygons(std::size_t(mesh.GetPolygonCount())), record(record), mesh(mesh) {
        // What nothing covers shows the engine's own material, with the mesh's own coordinates as they are.
        const auto* uvws = static_cast<const UVWTag*>(mesh.GetTag(tagType::uvw));
        if (!uvws) return;
        layers.push_back({uvws, {0, 1, 0}, Vector(1)});
        std::ranges::fill(polygons, PolygonUvRecord{0, 0});
    }

    void apply(const TextureSelection& selection, Int32 slot) {
        if (selection.name.IsEmpty()) return cover(0, mesh.GetPolygonCount() - 1, slot, addLayer(selection));
        const BaseSelect* selected = findSelectionTag(&mesh, selection.name);
        if (!selected || selected->GetCount() == 0) return;
        const Int32 layer = addLayer(selection);
        for (Int32 segment = 0, first, last; selected->GetRange(segment, first, last); ++segment)
            cover(first, last, slot, layer);
    }

    std::vector<PolygonUvRecord> polygons;
    std::vector<UvwLayer> layers;

private:
    // -1: the texture tag brings no coordinates.
    Int32 addLayer(const TextureSelection& selection) {
        auto* tag = static_cast<TextureTag*>(getMeshTag(selection));
        TexProjection& projection = projections.emplace_back(tag, selection.place);
        const UVWTag* uvws = projection.getUvwTag(&mesh, record.globalMatrix);
        if (!uvws) return -1;
        const Vector& tiles = projection.tiles;
        layers.push_back(
            {uvws, {projection.offsets.x, projection.offsets.y + (tiles.y != 0 ? 1 / tiles.y : 0), 0}, tiles});
        return Int32(layers.size()) - 1;
    }

    void cover(Int32 first, Int32 last, Int32 slot, Int32 layer) {
        for (Int32 i = std::max(first, 0); i <= std::min(last, mesh.GetPolygonCount() - 1); ++i) {
            polygons[std::size_t(i)].slot = slot;
            if (layer >= 0) polygons[std::size_t(i)].layer = layer;
        }
    }

    const ObjectSettings& record;
    PolygonObject& mesh;
    std::vector<TexProjection> projections; // keep the coordinates that were made for a projection
};

// ---- One object

void MeshCollector::setMotionSampling(const Lumora::ApiTimeSampling& times, Float64 fps) {
    timeSampling = times;
    frameRate = fps;
}

ApiNode* MeshCollector::createMeshNode(const ObjectSettings& record, Bool vertexMotion, Float32 sceneScale) {
    inWorld = false;
    scale = sceneScale;
    if (!meshNode) meshNode = createNodeWithValues(NodeType::mesh);
    if (!meshNode) return nullptr;
    meshNode->setName("mesh");

    const auto fail = [&] {
        freeBuffers();
        meshNode->destroy();
        return meshNode = nullptr;
    };
    PolygonObject* mesh = meshOf(record);
    if (!mesh || mesh->GetPolygonCount() == 0) return fail();
    const Vector radius = mesh->GetRad();
    if (isBroken(radius)) warn(record.object, record.object->GetName() + " floating point error. Export ignored!");
    if (isBroken(radius) || radius == Vector()) return fail();

    slotMaterials.clear();
    Coverage coverage(record, *mesh);
    for (const TextureSelection& selection : record.selections) {
        slotMaterials.push_back(materialOf(selection));
        coverage.apply(selection, Int32(slotMaterials.size()));
    }
    const CornerRuns runs(*mesh);
    const Bool isClone = record.idOffsetSource && record.objectId >= 0;
    if (!arrays.allocate({mesh->GetPointCount(), mesh->GetPolygonCount(), runs.corners}) ||
        (isClone && (!cloneUvs.allocate(1) || !cloneUvIndices.allocate(runs.corners)))) {
        logPrint("Create mesh error by memory allocation!");
        return fail();
    }
    writeObject(record, *mesh, 0, coverage);
    findAttributes(record);

    Bool blurredByMaps = false;
    addVelocities(record, blurredByMaps);
    if (vertexMotion && !blurredByMaps) addVertexMotion(record, *mesh);
    return meshNode;
}

void MeshCollector::writeObject(const ObjectSettings& record, PolygonObject& mesh, Int32 index,
                                const Coverage& coverage) {
    // Without a phong tag all edges are hard. What a generator has made may have one of its own.
    if (!record.object->GetTag(tagType::phong) && mesh.GetTag(tagType::phong)) mesh.SetPhong(true, true, 0);
    const CornerRuns runs(mesh);
    const Matrix* world = inWorld ? &record.globalMatrix : nullptr;
    arrays.beginMesh(world);
    arrays.addPolygons(mesh, runs, world, index);
    arrays.addPoints(mesh, world, scale);
    arrays.addUvws(mesh, runs, [&](Int32 polygon, Int32 corner) {
        const Int32 layer = coverage.polygons[std::size_t(polygon)].layer;
        return layer >= 0 ? coverage.layers[std::size_t(layer)].at(polygon, corner) : Float3();
    });
    Int32* slots = arrays.materialIndices.data() + arrays.written.polygons;
    for (const PolygonUvRecord& polygon : coverage.polygons) *slots++ = polygon.slot;
    if (cloneUvs) writeCloneUvs(record, index, runs.corners);
    arrays.finishMesh(mesh, runs);
}

// Each clone has one pixel of an image that is 100 pixels wide.
void MeshCollector::writeCloneUvs(const ObjectSettings& record, Int32 index, Int32 corners) {
    constexpr Int32 kWidth = 100;
    const Int32 rows = moGraphCache->totalClones / kWidth + 1, clone = record.objectId;
    cloneUvs[index] = {Float32((clone % kWidth) / Float64(kWidth) + 0.005),
                       Float32(0.5 / rows + Float64(clone / kWidth) / rows), 0};
    std::fill_n(cloneUvIndices.data() + arrays.written.corners, corners, index);
}

// ---- Values of vertices

void MeshCollector::findAttributes(const ObjectSettings& record) {
    attributes.clear();
    if (!record.vertexMapTag) return;
    std::vector<String> seen;
    std::size_t maps = 0, colors = 0;
    for (BaseTag* tag = record.object->GetFirstTag(); tag; tag = tag->GetNext()) {
        const Bool isMap = tag->GetType() == tagType::vertexMap;
        if (!isMap && tag->GetType() != tagType::vertexColor) continue;
        const String name = tag->GetName();
        const auto sameBefore = std::ranges::count(seen, name);
        seen.push_back(name);
        std::size_t& used = isMap ? maps : colors;
        if (used == (isMap ? kMapIds.size() : kColorIds.size())) continue;
        ++used;
        attributes.push_back({sameBefore ? name + "_" + numberText(Int32(sameBefore)) : name, tag, isMap});
    }
}

void MeshCollector::uploadAttributes(const PolygonObject& mesh, Int32 corners) {
    std::size_t maps = 0, colors = 0;
    const auto fill = [&](const AttributeIds& ids, const String& name, auto values, const auto* data, Int32 count,
                          const auto& convert) {
        if (!values.allocate(corners)) return;
        Int32 corner = 0;
        for (Int32 i = 0; i < mesh.GetPolygonCount(); ++i) {
            const Polygon& polygon = mesh.GetPolygons()[i];
            for (Int32 k = polygon.IsTriangle() ? 2 : 3; k >= 0; --k) {
                const Int32 point = polygon[k];
                values[corner++] =
                    UInt32(point) < UInt32(count) ? convert(data[point]) : std::decay_t<decltype(values[0])>();
            }
        }
        meshNode->set(ids.name, name.ToUtf8(), false);
        meshNode->set(ids.values, values, false);
    };
    for (const MeshAttribute& attribute : attributes) {
        if (attribute.isMap) {
            const auto* map = static_cast<const VertexMapTag*>(attribute.tag);
            fill(kMapIds[maps++], attribute.name, MeshBuffer<Float32>(), map->GetData(), map->GetDataCount(),
                 [](Float32 weight) { return weight; });
        } else {
            const auto* tag = static_cast<const VertexColorTag*>(attribute.tag);
            fill(kColorIds[colors++], attribute.name, MeshBuffer<Float3>(), tag->GetData(), tag->GetDataCount(),
                 [](const VertexColor& color) {
                     return Float3{color.r, color.g, color.b};
                 });
        }
    }
    // What an earlier mesh of the node had.
    const auto clear = [&](const auto& ids, std::size_t used) {
        for (; used < ids.size() && !meshNode->getString(ids[used].name).empty(); ++used) {
            meshNode->set(ids[used].name, "", false);
            meshNode->set(ids[used].values, std::vector<Float32>(), false);
        }
    };
    clear(kMapIds, maps);
    clear(kColorIds, colors);
}

// ---- Motion blur

// Three vertex maps may say how fast each point moves.
void MeshCollector::addVelocities(const ObjectSettings& record, Bool& blurredByMaps) {
    using namespace objectTagParam;
    if (record.motionBlurMode != blurByVelocity || !record.objectTag) return;
    std::array<const VertexMapTag*, 3> maps{};
    for (std::size_t axis = 0; axis < 3; ++axis) {
        auto* chosen =
            static_cast<BaseTag*>(getPrmLinkOfType(record.objectTag, velocityX + Int32(axis), tagType::vertexMap));
        maps[axis] = chosen ? static_cast<const VertexMapTag*>(findCacheTag(chosen, tagType::vertexMap)) : nullptr;
        if (!maps[axis] || maps[axis]->GetDataCount() == 0) {
            blurredByMaps = true;
            return;
        }
    }
    const BaseObject* owner = maps[0]->GetObject();
    if (maps[1]->GetObject() != owner || maps[2]->GetObject() != owner || !owner->IsInstanceOf(objectType::polygon))
        return;
    blurredByMaps = true;
    const Int32 count = arrays.points.size();
    const Bool complete =
        std::ranges::all_of(maps, [&](const VertexMapTag* map) { return map->GetDataCount() == count; });
    if (!complete || !velocities.allocate(count)) return;
    for (Int32 i = 0; i < count; ++i)
        velocities[i] = {maps[0]->GetData()[i], maps[1]->GetData()[i], -maps[2]->GetData()[i]};
}

void MeshCollector::addVertexMotion(const ObjectSettings& record, const PolygonObject& mesh) {
    if (!timeSampling) return;
    const MotionData* motion = motionProcessor->find(record);
    MotionData followed; // of its own: duplicates share their samples, and are built side by side
    const std::vector<Vector>* sampled = motion && presentFrame ? motion->getVertexSampleAt(*presentFrame) : nullptr;
    const std::span points(mesh.GetPoints(), std::size_t(mesh.GetPointCount()));
    if (sampled && !std::ranges::equal(*sampled, points)) {
        followed = *motion;
        followed.followPoints({points.begin(), points.end()}, *presentFrame);
        motion = &followed;
    }
    if (!motion || !motion->getVertexCache(*timeSampling, pointSamples, frameRate, scale)) pointSamples.clear();
}

// ---- A group

namespace {

struct Part {
    const ObjectSettings* record;
    PolygonObject* mesh;
};

// The visible objects that have a surface.
std::vector<Part> collectParts(const std::vector<ObjectSettings>& group) {
    std::vector<Part> parts;
    for (const ObjectSettings& record : group) {
        PolygonObject* mesh = record.visible ? meshOf(record) : nullptr;
        if (!mesh || mesh->GetPolygonCount() == 0 || mesh->GetRad() == Vector() || !pointsDiffer(*mesh)) continue;
        if (isBroken(mesh->GetRad()))
            warn(record.object, record.object->GetName() + " floating point error. Export ignored!");
        else
            parts.push_back({&record, mesh});
    }
    return parts;
}

} // namespace

ApiNode* MeshCollector::collectSingleMesh(const std::vector<ObjectSettings>& group, Float32 sceneScale) {
    inWorld = true;
    scale = sceneScale;
    meshNode = nullptr;

    const std::vector<Part> parts = collectParts(group);
    MeshSize size;
    for (const Part& part : parts) {
        size.points += part.mesh->GetPointCount();
        size.polygons += part.mesh->GetPolygonCount();
        size.corners += CornerRuns(*part.mesh).corners;
    }
    logStatus("SINGLE MESH COLLECTING cnt:" + numberText(group.size()) + " tricnt:" + numberText(size.polygons) +
              " vtxCnt:" + numberText(size.points));
    if (parts.empty()) {
        logPrint("no vertex");
        return nullptr;
    }

    const auto objectCount = Int32(group.size());
    const Bool cloneColors = moGraphCache->hasActiveCloners();
    if (!arrays.allocate(size) ||
        (cloneColors && (!cloneUvs.allocate(objectCount) || !cloneUvIndices.allocate(size.corners)))) {
        logPrint("Create mesh error by memory allocation!");
        freeBuffers();
        return nullptr;
    }
    if (cloneColors) std::fill_n(cloneUvs.data(), objectCount, Float3());
    slotMaterials.clear();
    std::unordered_map<const BaseMaterial*, Int32> slots;
    const auto slotOf = [&](BaseMaterial* material) {
        const auto [entry, isNew] = slots.try_emplace(material, Int32(slotMaterials.size()) + 1);
        if (isNew) slotMaterials.push_back(material);
        return entry->second;
    };

    meshNode = createNodeWithValues(NodeType::mesh);
    if (!meshNode) return nullptr;
    meshNode->setName("Static Mesh");
    attributes.clear();
    for (const Part& part : parts) {
        Coverage coverage(*part.record, *part.mesh);
        for (const TextureSelection& selection : part.record->selections)
            coverage.apply(selection, slotOf(materialOf(selection)));
        writeObject(*part.record, *part.mesh, Int32(part.record - group.data()), coverage);
    }
    groupObjects = objectCount;
    return meshNode;
}

// ---- Into the engine

void MeshCollector::upload(Int32 objectCount) {
    triangleCount = arrays.written.corners - 2 * arrays.written.polygons;
    const Bool moving = !pointSamples.empty() && timeSampling;
    meshNode->set(Attribute::animatedPoints, moving, false);
    const Lumora::Elements points = arrays.points;
    if (moving) meshNode->setAnim(Attribute::points, pointSamples, *timeSampling);
    arrays.upload(*meshNode, moving ? nullptr : &points);
    if (velocities || !meshNode->getFloat3Array(Attribute::velocities).empty())
        meshNode->set(Attribute::velocities, velocities, false);
    if (cloneUvs || !meshNode->getFloat3Array(Attribute::cloneUvs).empty()) {
        meshNode->set(Attribute::cloneUvs, cloneUvs, false);
        meshNode->set(Attribute::cloneUvIndices, cloneUvIndices, false);
    }

    std::vector<std::string> objectNames, slotNames{slotMaterials.empty() ? "defaultMat" : "default"};
    for (Int32 i = 0; i < objectCount; ++i) objectNames.push_back("obje" + std::to_string(i));
    for (std::size_t i = 0; i < slotMaterials.size(); ++i) slotNames.push_back("mat" + std::to_string(i));
    meshNode->set(Attribute::objectNames, objectNames, false);
    meshNode->set(Attribute::materialNames, slotNames, false);
}

void MeshCollector::connectSlots() {
    meshNode->evaluate();
    const Int32 first = meshNode->staticPinCount() + 1;
    for (std::size_t slot = 0; slot < slotMaterials.size(); ++slot) {
        const MatRecord* record = slotMaterials[slot] ? matMngr->findRecord(slotMaterials[slot]) : nullptr;
        ApiNode* material = record ? record->shownNode() : nullptr;
        const Int32 input = first + Int32(slot);
        // Without a record nothing stays of what an earlier mesh of the node had there.
        if (!record || meshNode->connectedNodeIx(input) != material) meshNode->connectToIx(input, material);
    }
    freeBuffers();
}

Bool MeshCollector::setNodeAttributes(const ObjectSettings& record) {
    if (!meshNode) return false;
    upload(1);
    if (const PolygonObject* mesh = meshOf(record)) uploadAttributes(*mesh, arrays.written.corners);
    meshNode->set(Attribute::fileName, "", false);
    meshNode->set(Attribute::reload, false, false);
    connectSlots();
    return true;
}

void MeshCollector::connectMaterials() {
    if (!meshNode) return;
    upload(groupObjects);
    connectSlots();
}

void MeshCollector::freeBuffers() {
    arrays.free();
    velocities.free();
    cloneUvs.free();
    cloneUvIndices.free();
    pointSamples = {};
    attributes.clear();
}

// ---- Signature

UInt64 MeshCollector::meshSignature(const ObjectSettings& record) {
    const PolygonObject* mesh = meshOf(record);
    if (!mesh) return 0;
    ChangeSum sum;
    const BaseTag* first = record.object->GetFirstTag();
    for (const BaseTag* tag = first ? first : record.textureTag; tag; tag = tag->GetNext())
        sum.add(tag), sum.add(countChanges(tag));
    for (const Vector& point : std::span(mesh->GetPoints(), std::size_t(mesh->GetPointCount()))) sum.add(point);
    for (const Polygon& polygon : std::span(mesh->GetPolygons(), std::size_t(mesh->GetPolygonCount())))
        for (Int32 corner = 0; corner < 4; ++corner) sum.add(polygon[corner]);
    return sum;
}
