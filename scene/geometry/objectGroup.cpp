#include "scene/geometry/objectGroup.h"

#include "core/engine/engineOwner.h"
#include "core/flags.h"
#include "core/log.h"
#include "core/sharedWork.h"
#include "core/updates.h"
#include "materials/matManager.h"
#include "materials/stackedMaterial.h"
#include "res/description/LumoraObjectTag.h"
#include "scene/geometry/geometryNodes.h"
#include "scene/geometry/meshCollector.h"
#include "scene/geometry/objectLayer.h"
#include "scene/geometry/ownGeometry.h"
#include "scene/geometry/sharedMesh.h"
#include "scene/motion/motionProcessor.h"
#include "scene/objectRoles.h"

#include <algorithm>
#include <utility>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

// ---- Matrices

EngineMatrix toEnginePlace(Matrix matrix) {
    EngineMatrix place;
    toEngineMatrix(matrix, Vector(1, 1, -1), place, sceneScale);
    return place;
}

EngineMatrix multiply(const EngineMatrix& a, const EngineMatrix& b) {
    EngineMatrix product;
    for (int row = 0; row < 12; row += 4)
        for (int column = 0; column < 4; ++column)
            product[row + column] = a[row] * b[column] + a[row + 1] * b[4 + column] + a[row + 2] * b[8 + column] +
                                    (column == 3 ? a[row + 3] : 0);
    return product;
}

EngineMatrix invertMatrix(const EngineMatrix& m) {
    const auto cofactor = [&](int a, int b, int c, int d) { return Float64(m[a]) * m[d] - Float64(m[b]) * m[c]; };
    const Float64 x = cofactor(5, 6, 9, 10), y = cofactor(6, 4, 10, 8), z = cofactor(4, 5, 8, 9);
    const Float64 determinant = m[0] * x + m[1] * y + m[2] * z;
    if (determinant == 0) return m;
    const Float64 rows[3][3] = {{x, cofactor(2, 1, 10, 9), cofactor(1, 2, 5, 6)},
                                {y, cofactor(0, 2, 8, 10), cofactor(2, 0, 6, 4)},
                                {z, cofactor(1, 0, 9, 8), cofactor(0, 1, 4, 5)}};
    EngineMatrix inverse;
    for (int row = 0; row < 3; ++row) {
        Float64 offset = 0;
        for (int column = 0; column < 3; ++column) {
            inverse[row * 4 + column] = Float32(rows[row][column] / determinant);
            offset -= rows[row][column] / determinant * m[column * 4 + 3];
        }
        inverse[row * 4 + 3] = Float32(offset);
    }
    return inverse;
}

// ---- Links and their nodes

namespace {

ApiNode* geometryBelow(const ApiNode* placement) {
    ApiNode* node = placement ? placement->connectedNode(Pin::geometry) : nullptr;
    return node && node->type() == NodeType::objectLayerMap ? node->connectedNode(Pin::geometry) : node;
}

// False: it was there already.
Bool connectTo(ApiNode& node, Pin pin, ApiNode* other) {
    if (node.connectedNode(pin) == other) return false;
    node.connectTo(pin, other);
    return true;
}

void destroy(ApiNode*& node) {
    if (node) std::exchange(node, nullptr)->destroy();
}

Bool isMoving(const ObjectSettings& record) {
    return record.motionBlurMode != 0;
}

} // namespace

void ObjectGroup::destroyRemoved(ObjectLinker& linker, NodeSet& nodes) {
    for (const auto& link : linker.removed) {
        destroyNodeInList(nodes, link->placement);
        destroyNodeInList(nodes, link->layerMap);
        if (link->loadedGraph)
            dropGeometry(*link);
        else if (!link->sharesMesh)
            destroyNodeInList(nodes, link->geometryNode);
    }
    linker.clearRemoved();
}

Bool ObjectGroup::build(ApiNode& group, ObjectLinker& linker) {
    linker.allUpdated |= shutter.isNew;
    const std::vector<ObjectLink*> links = linker.getUpdated();
    std::vector<ObjectLink*> due;
    for (ObjectLink* link : links)
        if (isDue(*link)) due.push_back(link);
    Bool changed = buildGeometry(due);

    Bool regroup = linker.allUpdated;
    for (ObjectLink* link : links) {
        if (isCancelled()) return changed; // the next generation goes on
        if (!link->geometryNode) {
            regroup |= link->placement != nullptr;
            destroy(link->layerMap);
            destroy(link->placement);
            continue;
        }
        if (!link->placement) {
            link->placement = createNode(NodeType::placement, nameOfPlacements);
            regroup = true;
            if (live && shutter.isOn()) pendingUpdateFlags |= updateOfMotion; // its other moments are not known yet
        }
        if (!link->placement) continue;
        changed |= connect(*link);
        changed |= place(*link);
    }
    if (regroup) changed |= connectInputs(group, linker);
    linker.clearUpdated();
    return changed;
}

Bool ObjectGroup::connectInputs(ApiNode& group, const ObjectLinker& linker) {
    Int32 count = 0;
    for (const auto& link : linker.links) link->input = link->placement ? count++ : -1;
    Bool changed = group.getInt(Attribute::inputCount) != count;
    if (changed) group.set(Attribute::inputCount, count, true);
    for (const auto& link : linker.links) {
        if (!link->placement || group.connectedNodeIx(link->input) == link->placement) continue;
        group.connectToIx(link->input, link->placement);
        changed = true;
    }
    return changed;
}

// ---- Geometry

Bool ObjectGroup::isDue(ObjectLink& link) const {
    // Somebody else may have destroyed it, its owner for one when it was shared.
    if (link.geometryNode && link.placement && geometryBelow(link.placement) != link.geometryNode) {
        link.geometryNode = nullptr;
        link.meshDue = true;
    }
    if (const Int32 mode = link.settings->motionBlurMode; mode == objectTagParam::blurByVertices) {
        const Bool wereSampled = !link.geometryNode || link.builtLooks.geometry.motionBlurMode == mode;
        if (live && shutter.isOn() && !wereSampled) pendingUpdateFlags |= updateOfMotion;
        if (shutter.isNew) return link.meshDue = true; // its points stand elsewhere at other moments
    }
    if (!link.meshDue || !link.moving || !link.geometryNode || !live) return link.meshDue;
    if (link.builtLooks != link.source.shape.looks) return true;
    return link.meshDue = MeshCollector::meshSignature(*link.settings) != link.signature;
}

// With updates of materials switched off, an edit may bring one that the engine does not know. Its node stands in for
// it until they are on again.
static void recordNewMaterials(const ObjectSettings& record) {
    constexpr Int32 kNeverConverted = -1;
    const auto add = [](BaseMaterial* material) {
        if (material && !matMngr->findRecord(material)) matMngr->addMaterial(material)->dirtySum = kNeverConverted;
    };
    add(record.material);
    for (const TextureSelection& selection : record.selections)
        for (const BaseTag* tag : selection.tags) add(static_cast<const TextureTag*>(tag)->GetMaterial());
}

// The meshes side by side; the rest one after the other.
Bool ObjectGroup::buildGeometry(const std::vector<ObjectLink*>& links) {
    std::vector<ObjectLink*> meshes;
    for (ObjectLink* link : links) {
        if (live) recordNewMaterials(*link->settings);
        if (const ObjectRole* kind = findBuilder(link->settings->object->GetType())) {
            kind->build(*link, shutter);
        } else if (!takeSharedMesh(*link)) {
            if (link->sharesMesh) dropGeometry(*link);
            if (!link->geometryNode) link->geometryNode = createNodeWithValues(NodeType::mesh);
            meshes.push_back(link);
        }
    }
    const Bool tells = !live || isEngineLent(); // it may take long
    shareWork(0, Int32(meshes.size()) - 1, [&](Int32 i) {
        ObjectLink& link = *meshes[std::size_t(i)];
        if (tells && IsMainThread()) showExportText("Mesh:" + link.settings->object->GetName());
        if (!cancelExport && !sendAborted) buildMesh(link);
    });
    if (isCancelled()) return true; // what is left stays due
    for (ObjectLink* link : links) {
        link->meshDue = false;
        link->builtLooks = link->source.shape.looks;
        if (link->geometryNode) finishGeometry(*link);
    }
    meshCount += Int32(links.size());
    return !links.empty();
}

Bool ObjectGroup::takeSharedMesh(ObjectLink& link) const {
    const ObjectLink* owner = shared ? findSharedMesh(*shared, link) : nullptr;
    if (!owner) return false;
    if (!link.sharesMesh) dropGeometry(link);
    link.geometryNode = owner->geometryNode;
    link.sharesMesh = true;
    link.triangles = owner->triangles;
    return true;
}

// An existing mesh node takes the new arrays, so that all that knows it stays right.
void ObjectGroup::buildMesh(ObjectLink& link) const {
    if (!link.geometryNode) return;
    const ObjectSettings& record = *link.settings;
    destroyStackedMaterials(*link.geometryNode);
    MeshCollector collector;
    collector.meshNode = link.geometryNode;
    link.moving = shutter.isOn() && isMoving(record);
    if (link.moving) collector.setMotionSampling(shutter.getSampling(), shutter.fps);
    collector.presentFrame = shutter.present;
    const Bool withPoints = link.moving && record.motionBlurMode == objectTagParam::blurByVertices;
    link.geometryNode = collector.createMeshNode(record, withPoints, sceneScale);
    if (!link.geometryNode) return;
    link.geometryNode->set(Attribute::meshInt161, record.subdivisionLevels, false);
    link.geometryNode->set(Attribute::meshValue163, record.subdivisionSharpness, false);
    link.geometryNode->set(Attribute::meshInt162, record.subdivisionBoundary, false);
    collector.setNodeAttributes(record);
    link.triangles = collector.triangleCount;
    if (link.moving) link.signature = MeshCollector::meshSignature(record);
}

void ObjectGroup::finishGeometry(ObjectLink& link) {
    if (link.sharesMesh) return;
    const ObjectSettings& record = *link.settings;
    ApiNode& geometry = *link.geometryNode;
    geometry.setName(record.object->GetName().ToUtf8());
    if (geometry.type() == NodeType::mesh) {
        Int32 slot = 0;
        for (const TextureSelection& selection : record.selections) {
            ++slot;
            if (selection.layered) createStackedMaterial(record, selection, geometry, geometry.staticPinCount() + slot);
        }
    } else {
        connectTo(geometry, Pin::material, matMngr->getShownNode(record.material));
    }
}

Bool ObjectGroup::connect(ObjectLink& link) {
    Bool changed = false;
    ApiNode* top = link.geometryNode;
    if (everyLayer || link.settings->needsObjectLayer) {
        if (!link.layerMap) link.layerMap = createNodeWithValues(NodeType::objectLayerMap);
        if (link.layerMap) {
            top = link.layerMap;
            changed = connectTo(*top, Pin::geometry, link.geometryNode);
            changed |= updateObjectLayer(top, *link.settings);
        }
    }
    changed |= updateVolumeLayer(link);
    changed |= connectTo(*link.placement, Pin::geometry, top);
    if (top == link.geometryNode) destroy(link.layerMap);
    return changed;
}

// ---- Place

// Clones are told apart by their numbers.
static Bool setNumber(Lumora::ApiNode& placement, const ObjectSettings& record) {
    std::vector<Int32> numbers;
    if (record.idOffsetSource && record.objectId >= 0) numbers.push_back(record.objectId);
    if (placement.getIntArray(Attribute::instanceIds) == numbers) return false;
    placement.set(Attribute::instanceIds, numbers, false);
    return true;
}

Bool ObjectGroup::place(ObjectLink& link) {
    const Bool isRenumbered = setNumber(*link.placement, *link.settings);
    std::vector<EngineMatrix> matrices;
    std::vector<Float64> frames;
    if (shutter.isOn() && isMoving(*link.settings)) sampleMotion(link, matrices, frames);
    const Bool wasSampled = std::exchange(link.isSampled, matrices.size() > 1);
    if (link.isSampled) {
        link.placement->setAnim(Attribute::transforms, matrices, shutter.getSampling(frames));
        link.placement->evaluate();
        return true;
    }
    const EngineMatrix place = toEnginePlace(link.settings->globalMatrix);
    const std::vector<EngineMatrix> present = link.placement->getMatrixArray(Attribute::transforms);
    if (!isRenumbered && !wasSampled && present.size() == 1 && present[0] == place) return false;
    link.placement->set(Attribute::transforms, Lumora::Elements(&place, 1), true);
    return true;
}

void ObjectGroup::sampleMotion(ObjectLink& link, std::vector<EngineMatrix>& matrices, std::vector<Float64>& frames) {
    const ObjectSettings& record = *link.settings;
    MotionData& motion = motionProcessor->get(record);
    motion.follow(record.object->GetMg(), shutter.present);
    for (std::size_t i = 0; i < shutter.frames.size(); ++i) {
        Matrix sample;
        if (!motion.getMatrixAt(sample, shutter.frames[i])) {
            logMsg(LOG_MOT, "cannot get matrix on time:" + String::FloatToString(shutter.frames[i]) + " for " +
                                record.object->GetName());
            continue;
        }
        const EngineMatrix place = toEnginePlace(sample);
        matrices.push_back(
            parentInverses.empty() ? place : multiply(parentInverses[std::min(i, parentInverses.size() - 1)], place));
        frames.push_back(shutter.frames[i]);
    }
}
