#include "scene/engineScene.h"

#include "core/objects/particleNode.h"
#include "scene/geometry/ownGeometry.h"
#include "scene/motion/shutterSamples.h"
#include "scene/objectRoles.h"
#include "scene/particles/hairManager.h"

Kept<EngineScene> engineScene;

void EngineScene::resetGroups() {
    pendingChanges = objectsChanged | instancesReplaced;
    mergedObjects.reset();
}

void EngineScene::unlinkObjects() {
    for (ObjectLinker& linker : linkers) linker.clear();
    hairManager->clear();
    records.forget();
}

Bool EngineScene::needsOtherMoments(const BaseDocument* document, Bool motionBlur) const {
    return ShutterSamples(document, motionBlur).frames != generatedFrames;
}

BaseObject* EngineScene::findObjectByNode(const Lumora::ApiItem* node) {
    for (Int32 group = 0; group < kGroups; ++group)
        if (BaseObject* object = linkers[std::size_t(group)].findObjectOfNode(node)) return object;
    if (BaseObject* object = hairManager->findObjectOfNode(node)) return object;
    return particleManager.findObjectOfNode(node);
}

Int32 EngineScene::countTriangles() const {
    Int32 sum = mergedTriangles;
    for (Int32 group = 0; group < kGroups; ++group)
        for (const auto& link : linkers[std::size_t(group)].links) sum += link->triangles;
    return sum;
}

Bool findParticleNode(const BaseObject* object, Lumora::ApiNode*& node) {
    if (const ParticleRecord* record = engineScene->particleManager.findByObject(object)) {
        node = record->outputNode;
        return true;
    }
    const ObjectRole* builder = findBuilder(object->GetType());
    if (!builder || builder->build != buildVolumeNode) return false;
    for (ObjectLinker& linker : engineScene->linkers)
        if (const ObjectLink* volume = linker.findByObject(object)) node = volume->placement;
    return true;
}
