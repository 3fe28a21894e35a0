// The look at a document that finds out what the engine has to learn.
#include "core/flags.h"
#include "core/log.h"
#include "core/numberText.h"
#include "core/objects/document.h"
#include "materials/moGraphCache.h"
#include "scene/engineScene.h"
#include "scene/geometry/instanceCollector.h"
#include "scene/geometry/mergedGroup.h"
#include "scene/motion/pvAnalysis.h"
#include "scene/particles/hairManager.h"

#include <algorithm>
#include <functional>

// Duplicates know their motion samples by their place in the tree, where another one may stand by now.
static Bool isRearranged(const SceneRecords& now, const SceneRecords& before) {
    const auto differ = [](const std::vector<ObjectSettings>& some, const std::vector<ObjectSettings>& others) {
        return !std::ranges::equal(some, others, [](const ObjectSettings& a, const ObjectSettings& b) {
            // A generator makes its objects anew with each edit.
            const Bool isSame = a.cacheParent || b.cacheParent ? a.cacheParent == b.cacheParent : a.object == b.object;
            return isSame && a.pathName == b.pathName;
        });
    };
    return !std::ranges::equal(now.groups, before.groups, std::not_fn(differ)) ||
           differ(now.instances, before.instances) || differ(now.hairs, before.hairs);
}

Int32 EngineScene::checkObjects(BaseDocument* document, Bool fullCheck, Bool motionBlur) {
    if (logMask) writeLog(LOG_GEO, true, "checkObjects()\n");
    if (!document || !engineStarted || isCancelled()) return 0;
    checkTimer.restart();
    logStatus("Check started");

    const Bool named = motionBlur || pvAnalysis->isOn;
    SceneRecords::Edits edits;
    const Bool all = fullCheck || pvAnalysis->isOn || exportMode || !checkEdits(document, named, edits);
    if (all) checkAll(document, named);
    if (isCancelled()) return 0; // what was known stays
    Bool copiesOthers = all || edits.instancesRead;
    particleManager.beginLook();
    for (const ObjectSettings& source : records.particles) copiesOthers |= particleManager.addObject(source);
    if (copiesOthers || instanceCollector->haveChanged())
        pendingChanges |= compareInstances(all ? former.instances : records.instances, fullCheck);
    if (all && motionBlur && !fullCheck && isRearranged(records, former)) pendingUpdateFlags |= updateOfMotion;
    if (all) { // the clones are counted now, copied ones too
        moGraphCache->updateCloneTextures(getDocLinearWorkflow(document));
        pendingChanges |= compareObjects();
        if (!exportMode && identify(records.groups[0]) != mergedObjects) pendingChanges |= objectsChanged;
    }
    if (particleManager.hasChanged()) pendingChanges |= particlesChanged;
    if (all && hairManager->checkChanges(records.hairs, updateCount)) pendingChanges |= objectsChanged;

    checkTimer.stop();
    reportCheck();
    return pendingChanges;
}

void EngineScene::checkAll(BaseDocument* document, Bool named) {
    collectTimer.restart();
    records.forget(); // its clones point there
    moGraphCache->clear();
    if (!former.read(document, named)) return;
    collectTimer.stop();

    lastDocument = document;
    std::swap(records, former);
    linkMovableObjects();
}

// Mostly a few objects have changed, and the others stay as they are known.
Bool EngineScene::checkEdits(BaseDocument* document, Bool named, SceneRecords::Edits& edits) {
    collectTimer.restart();
    const Bool isEnough = document == lastDocument && records.readEdits(document, named, edits);
    if (edits.instancesMoved) pendingChanges |= instancesMoved; // also when all is read again: records are new by then
    // A generator may have made something new where the former one stood in memory.
    const auto isKnown = [&](const ObjectSettings* record) {
        return record->group == 0 || linkers[std::size_t(record->group)].findByObject(record->object);
    };
    if (!isEnough || !std::ranges::all_of(edits.objects, isKnown) || !hairManager->knows(edits.hairs)) return false;
    collectTimer.stop();
    for (const ObjectSettings* record : edits.objects)
        if (record->group > 0 && linkers[std::size_t(record->group)].updateLink(*record, moGraphCache->totalClones))
            pendingChanges |= objectsChanged;
    if (hairManager->checkEdits(edits.hairs)) pendingChanges |= objectsChanged;
    return true;
}

void EngineScene::linkMovableObjects() {
    for (std::size_t group = 1; group < records.groups.size(); ++group) {
        if (exportMode)
            for (ObjectSettings& record : records.groups[group])
                record.needsObjectLayer |= record.object->GetCache() != nullptr;
        linkers[group].follow(records.groups[group], updateCount);
    }
}

Int32 EngineScene::compareObjects() {
    Bool changed = false;
    for (std::size_t group = 1; group < records.groups.size(); ++group)
        changed |= linkers[group].updateLinks(moGraphCache->totalClones);
    return changed ? objectsChanged : 0;
}

Int32 EngineScene::compareInstances(const std::vector<ObjectSettings>& before, Bool fullCheck) {
    const std::vector<ObjectSettings>& now = records.instances;
    const Bool replaced = instanceCollector->findAndCheckBaseObjects(lastDocument, now, particleManager, fullCheck);
    const Bool moved = !std::ranges::equal(now, before, [](const ObjectSettings& a, const ObjectSettings& b) {
        return a.globalMatrix == b.globalMatrix && a.objectId == b.objectId;
    });
    return (replaced || fullCheck || now.size() != before.size() ? instancesReplaced : 0) |
           (moved ? instancesMoved : 0);
}

void EngineScene::reportCheck() {
    std::size_t count = records.instances.size();
    for (const auto& group : records.groups) count += group.size();
    const String counts = numberText(updateCount) + "  instUpd:" + ((pendingChanges & instancesReplaced) ? "1" : "0") +
                          "  cnt:" + numberText(count);
    const String collect = String::FloatToString(collectTimer.elapsed),
                 check = String::FloatToString(checkTimer.elapsed);
    if (logMask & LOG_GEO)
        writeLog(LOG_GEO, true, "collectTimer:" + collect + "ms.  chkTimer:" + check + "ms.  chkCnt:" + counts + "\n");
    else
        logStatus("Collect time:" + collect + " ms.  Check time:" + check + " ms.  chk:" + counts);
}
