#include "scene/particles/hairManager.h"

#include "core/flags.h"
#include "core/log.h"
#include "materials/matManager.h"
#include "res/description/LumoraObjectTag.h"
#include "scene/engineScene.h"
#include "scene/geometry/geometryNodes.h"
#include "scene/geometry/objectGroup.h"
#include "scene/geometry/ownGeometry.h"
#include "scene/motion/motionProcessor.h"
#include "scene/particles/hairObject.h"

#include <algorithm>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType;

Kept<HairManager> hairManager;

// False: nothing moves, or the strands are others at other times.
static Bool setMovingPoints(ApiNode& node, const ObjectSettings& record, const HairObject& hair,
                            const ShutterSamples& shutter) {
    MotionData& motion = motionProcessor->get(record);
    motion.followPoints(hair.positions.data(), hair.positions.size(), shutter.present);
    std::vector<Lumora::Float3> samples;
    Lumora::ApiTimeSampling sampling = shutter.getSampling();
    if (!motion.getVertexCache(sampling, samples, shutter.fps, 1) ||
        samples.size() != std::size_t(hair.positions.size()) * sampling.count) {
        logMsg(LOG_RENDER, "Getting the vertex anim. buffer is failed!!!");
        return false;
    }
    node.setAnim(Attribute::hairPoints, samples, sampling);
    return true;
}

void buildHairNode(ObjectLink& link, const ShutterSamples& shutter) {
    const ObjectSettings& record = *link.settings;
    HairObject hair(record);
    if (!hair.prepare(record.object->GetDocument(), sceneScale)) return dropGeometry(link);
    if (!link.geometryNode) link.geometryNode = createNodeWithValues(NodeType::mesh);
    if (!link.geometryNode) return;
    logStatus("Transfer hair: " + record.object->GetName());
    ApiNode& node = *link.geometryNode;
    const Bool moves = shutter.isOn() && record.motionBlurMode == objectTagParam::blurByVertices &&
                       setMovingPoints(node, record, hair, shutter);
    node.set(Attribute::animatedPoints, moves, false);
    if (!moves) node.set(Attribute::hairPoints, hair.positions, false);
    node.set(Attribute::hairColors, hair.colors, false);
    node.set(Attribute::colorAttribute1Name, "colorAttrib1", false);
    node.set(Attribute::hairWidths, hair.widths, false);
    node.set(Attribute::strandUvs, hair.strandUvs, false);
    node.set(Attribute::strandPointCounts, hair.strandPointCounts, false);
    const std::vector<Int32> first(std::size_t(hair.strandPointCounts.size())); // material and object of each strand
    node.set(Attribute::strandMaterials, first, false);
    node.set(Attribute::strandObjects, first, false);
    node.set(Attribute::objectNames, std::vector<std::string>{"obje0"}, false);
    const Bool isKnown = record.material && matMngr->findRecord(record.material);
    node.set(Attribute::materialNames, std::vector<std::string>{isKnown ? record.material->GetName().ToUtf8() : "mat"},
             true);

    node.connectToIx(node.staticPinCount(), matMngr->getShownNode(record.material));
}

Bool HairManager::checkChanges(std::vector<ObjectSettings>& sources, Int64 pass) {
    linker.follow(sources, pass);
    return linker.updateLinks(0);
}

Bool HairManager::knows(const std::vector<ObjectSettings*>& sources) {
    return std::ranges::all_of(sources, [&](const auto* source) { return linker.findByObject(source->object); });
}

Bool HairManager::checkEdits(const std::vector<ObjectSettings*>& sources) {
    Bool changed = false;
    for (const ObjectSettings* source : sources) changed |= linker.updateLink(*source, 0);
    return changed;
}

Bool HairManager::generate(ApiNode& mainGroup, Int32 input, const ShutterSamples& shutter, Bool live) {
    ApiNode* group = mainGroup.connectedNodeIx(input);
    if (!group && linker.links.empty()) return false;
    if (!group) {
        group = createNode(NodeType::geometryGroup, "Hair Group");
        if (!group) return false;
        mainGroup.connectToIx(input, group);
    }
    if (!linker.removed.empty()) {
        NodeSet nodes = collectRootItems();
        ObjectGroup::destroyRemoved(linker, nodes);
    }
    ObjectGroup strands(shutter, live);
    if (engineScene->exportMode) strands.layerAll();
    return strands.build(*group, linker);
}

void HairManager::clear() {
    linker.clear();
}
