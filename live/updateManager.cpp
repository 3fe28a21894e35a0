#include "core/updates.h"

#include "core/dialogs.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/engineLock.h"
#include "core/flags.h"
#include "core/kept.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/numberText.h"
#include "core/objects/document.h"
#include "core/pluginPrefs.h"
#include "materials/matManager.h"
#include "scene/camera.h"
#include "scene/engineScene.h"
#include "scene/liveUpdates.h"
#include "scene/motion/shutterSettings.h"
#include "scene/sceneChange.h"
#include "scene/sceneSend.h"
#include "settings/settings.h"
#include "viewer/previewMode.h"
#include "viewer/renderDialog.h"
#include "viewer/viewerSend.h"
#include "viewer/viewerState.h"

#include <algorithm>

using Lumora::ApiRenderEngine;

namespace {

Kept<SceneChangeState> sceneChanges;

constexpr Float64 kLongestRest = 1000; // ms

struct {                   // host clock
    Float64 restUntil = 0; // a check may take half of the time, but edits wait for no long rest
    Float64 quickUntil = 0;
    Float64 motionFrom = 0; // the time line or the shutter has come to rest
    Int32 asked = 0;        // of updates that do not wait for the active document, and are not served yet
} pipeline;

// ---- The steps of a check. Each answers what it changed in the engine, in bits of EngineChange.

Int32 findChanges(BaseDocument* sent) {
    Int32 changes = getSceneChangeFlags(*sceneChanges, sent) | updateOfCamera;
    if (changes & updateOfMaterials) changes |= updateOfLights; // skies and pictures show materials
    pendingUpdateFlags |= changes;
    liveSettings->followVideoPost();
    if (Float32(getDocUnitScale(sent)) != sceneScale) // every length in the engine is another one
        SpecialEventAdd(privateMessage::startRender, liveController->viewportRendering, true);
    return 0;
}

Int32 followLights(BaseDocument* sent) {
    return checkOtherUpdates(sent);
}

Int32 followCamera(BaseDocument* sent) {
    if (!checkCameraUpdates(sent)) return 0;
    updateCamera(*liveSettings, false);
    if (engineScene->needsOtherMoments(sent, shutterSettings->ofObjects)) pendingUpdateFlags |= updateOfObjects;
    return cameraMoved;
}

Int32 followMaterials(BaseDocument*) {
    const Bool previewEnds = materialPreview->isOn && !getPreviewMaterial(); // it was deleted
    if (previewEnds) setMaterialPreviewMode(false, nullptr);
    return checkMaterialUpdates() || previewEnds ? materialsConverted : 0;
}

Int32 followObjects(BaseDocument* sent) {
    constexpr Float64 kCalm = 300; // ms
    const Bool motion = shutterSettings->ofObjects, otherMoments = engineScene->needsOtherMoments(sent, motion);
    if (motion && otherMoments) pendingUpdateFlags |= updateOfMotion;
    const Int32 found = engineScene->checkObjects(sent, false, motion);
    if (found == 0 && !otherMoments) return 0;
    const Bool changed = engineScene->generateObjects(sent, true, motion, true);
    if (pendingUpdateFlags & updateOfMotion) pipeline.motionFrom = GeGetMilliSeconds() + kCalm;
    return changed ? found | (otherMoments ? objectsChanged : 0) : 0;
}

// Until then moving objects have the samples that are known from other frames.
Int32 followMotion(BaseDocument* sent) {
    if (!shutterSettings->ofObjects) return 0;
    sampleMotion(sent);
    engineScene->forgetMoments();
    const Int32 changes = followObjects(sent);
    pendingUpdateFlags &= ~updateOfMotion;
    return changes;
}

struct Step {
    Int32 flag;
    Bool (*isOn)(); // else what is due waits
    Int32 (*run)(BaseDocument* sent);
};
constexpr Step kSteps[] = {
    {updateOfScene, [] { return true; }, findChanges},
    {updateOfLights, [] { return viewerState.updateCheckLights; }, followLights},
    {updateOfCamera, [] { return viewerState.updateCheckCamera; }, followCamera},
    {updateOfMaterials, [] { return viewerState.updateCheckMaterials && !matMngr->busy; }, followMaterials},
    {updateOfObjects, [] { return pluginPrefs->updateGeometry; }, followObjects},
    {updateOfMotion, [] { return pluginPrefs->updateGeometry && GeGetMilliSeconds() >= pipeline.motionFrom; },
     followMotion},
};

Bool isDue(const Step& step, Int32 served) {
    return pendingUpdateFlags & served & step.flag && step.isOn();
}

// While the user works in another document all waits, but for what he does to the scene in the image.
Int32 getServed(Int32 asked) {
    return showsActiveDocument() ? updateOfAll | updateOfMotion
                                 : asked & (updateOfLights | updateOfMaterials | updateOfObjects);
}

Bool canFollow(Int32 served) {
    const Int32 state = liveController->renderState;
    return engineStarted && !moduleClosing && !liveController->holdUpdates && isEngineFree() &&
           (state == stateRendering || state == stateFinished) && engineContent->document &&
           std::ranges::any_of(kSteps, [&](const Step& step) { return isDue(step, served); }) && canApiUpdate() &&
           !engineIsPaused(engineLock);
}

Int32 checkAllUpdates(Int32 served) {
    if (logMask) logMsg(LOG_RENDER, "checkAllUpdates(flags=" + updateFlagsText(pendingUpdateFlags) + ")");
    BaseDocument* sent = engineContent->document;
    ++engineScene->updateCount;
    Int32 changes = 0;
    for (const Step& step : kSteps) {
        if (!isDue(step, served)) continue;
        pendingUpdateFlags &= ~step.flag; // first: what happens meanwhile is due again
        changes |= step.run(sent);
    }
    return changes;
}

void showUpdate(Int32 changes, Bool asyncPath) {
    setExportStatus(exportUpdating, changes, true);
    requestApiUpdate("ProcessUpdate");
    const Float refresh = pluginPrefs->viewportRenderRefresh;
    if (asyncPath) {
        if (renderDlg) renderDlg->redrawPending = true;
        if (refresh != 0 && liveController->viewportRendering) DrawViews(drawFlag::redrawLive);
    } else if (refresh != 0 && ViewportRefreshDue(Int32(refresh))) {
        viewportImagePending = true;
        DrawViews(drawFlag::redrawInDrag);
    }
}

// ---- A scene that is slow to follow is shown with fewer samples for a while, so that dragging stays fluid

void beginQuickMode(Float64 elapsed) {
    if (elapsed <= pluginPrefs->perfTimerMs) return;
    pipeline.quickUntil = GeGetMilliSeconds() + 10 * elapsed;
    if (!inDragEnabled.exchange(false)) return;
    logStatus("1- disable indrag for time:" + String::FloatToString(elapsed) + " ms.");
    liveSettings->applySubSampleMode();
}

void endQuickMode() {
    if (inDragEnabled || GeGetMilliSeconds() < pipeline.quickUntil) return;
    logStatus("   2- Enable indrag");
    inDragEnabled = true;
    liveSettings->applySubSampleMode();
}

} // namespace

// ---- For others

String updateFlagsText(Int32 flags) {
    constexpr Int32 kTracedLights = 4;
    constexpr std::pair<Int32, const char*> kLetters[] = {{updateOfCamera, "C"},  {updateOfMaterials, "M"},
                                                          {kTracedLights, "L"},   {updateOfLights, "O"},
                                                          {updateOfObjects, "G"}, {updateOfMotion, "B"}};
    String text;
    for (const auto& [flag, letter] : kLetters)
        if (flags & flag) text += letter;
    return text;
}

// `asyncPath`: the viewer draws when its timer comes.
static Bool followEdits(Int32 flags, Bool asyncPath, Bool dragTimed) {
    pendingUpdateFlags |= flags;
    if (!liveController) return false;
    pipeline.asked |= flags;
    const Int32 served = getServed(pipeline.asked);
    if (!canFollow(served)) return false;
    EngineClaim claim(EngineOwner::liveRender);
    if (!claim.isOutermost()) return false;
    if (logMask)
        logMsg(LOG_RENDER, ">> ProcessUpdate(flags=" + updateFlagsText(pendingUpdateFlags) +
                               " cAsyn=" + numberText(asyncPath) + " dDelay=" + numberText(dragTimed));
    const Float64 start = GeGetMilliSeconds();
    Int32 changes = 0;
    try {
        changes = checkAllUpdates(served);
    } catch (const std::exception& reason) {
        dropScene(reason); // first: it makes room
        showWholeScene();
        liveController->setRenderState(stateFinished);
    }
    pipeline.asked &= pendingUpdateFlags; // what a switch holds back stays
    claim.giveBack();
    const Float64 end = GeGetMilliSeconds(), elapsed = end - start;
    pipeline.restUntil = end + std::min(elapsed, kLongestRest);
    if (dragTimed) beginQuickMode(elapsed);
    if (changes != 0) showUpdate(changes, asyncPath);
    if (logMask)
        logMsg(LOG_RENDER, ">> ProcessUpdate end res:" + numberText(changes != 0) +
                               " tm:" + String::FloatToString(elapsed) + "ms. ");
    return changes != 0;
}

Bool RequestUpdate(Int32 flags, Bool dragTimed) {
    return followEdits(flags, false, dragTimed);
}

void checkASyncUpdates() {
    if (!liveController || !engineStarted || isEngineLent()) return;
    endQuickMode();
    if (GeGetMilliSeconds() >= pipeline.restUntil &&
        ApiRenderEngine::getRenderImageChangeLevel() >= ApiRenderEngine::getCurrentChangeLevel())
        followEdits(0, true, true);
}
