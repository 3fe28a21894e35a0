#include "core/updates.h"

#include "core/dialogs.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/engineGraph.h"
#include "core/engine/engineOwner.h"
#include "core/log.h"
#include "core/lumoraLive.h"
#include "core/messages.h"
#include "core/numberText.h"
#include "core/objects/document.h"
#include "core/pluginPrefs.h"
#include "materials/matManager.h"
#include "scene/engineScene.h"
#include "scene/sceneChange.h"
#include "scene/sceneDrop.h"
#include "settings/settings.h"
#include "viewer/renderDialog.h"
#include "viewer/viewerState.h"

#include <algorithm>

using Lumora::ApiRenderEngine;

namespace {

constexpr Float64 kLongestRest = 1000; // ms

struct {                   // host clock
    Float64 restUntil = 0; // a check may take half of the time, but edits wait for no long rest
    Float64 quickUntil = 0;
    Float64 motionFrom = 0; // the time line or the shutter has come to rest
    Int32 asked = 0;        // of updates that do not wait for the active document, and are not served yet
} pipeline;

// ---- The steps of a check. Each answers what it changed in the engine, in bits of EngineChange.

Int32 findChanges(lumoraLive& live, BaseDocument* sent) {
    Int32 changes = getSceneChangeFlags(*live.sceneChanges, sent) | updateOfCamera;
    if (changes & updateOfMaterials) changes |= updateOfLights; // skies and pictures show materials
    pendingUpdateFlags |= changes;
    liveSettings->followVideoPost();
    if (Float32(getDocUnitScale(sent)) != sceneScale) // every length in the engine is another one
        SpecialEventAdd(privateMessage::startRender, live.viewportRendering, true);
    return 0;
}

Int32 followLights(lumoraLive& live, BaseDocument* sent) {
    return live.checkOtherUpdates(sent);
}

Int32 followCamera(lumoraLive& live, BaseDocument* sent) {
    if (!live.checkCameraUpdates()) return 0;
    live.updateCamera(liveSettings.get(), false);
    if (engineScene->needsOtherMoments(sent, live.objectMotionBlur)) pendingUpdateFlags |= updateOfObjects;
    return cameraMoved;
}

Int32 followMaterials(lumoraLive& live, BaseDocument*) {
    const Bool previewEnds = live.materialPreviewMode && !live.getPreviewMaterial(); // it was deleted
    if (previewEnds) live.setMaterialPreviewMode(false, nullptr);
    return live.checkMaterialUpdates() || previewEnds ? materialsConverted : 0;
}

Int32 followObjects(lumoraLive& live, BaseDocument* sent) {
    constexpr Float64 kCalm = 300; // ms
    const Bool motion = live.objectMotionBlur, otherMoments = engineScene->needsOtherMoments(sent, motion);
    if (motion && otherMoments) pendingUpdateFlags |= updateOfMotion;
    const Int32 found = engineScene->checkObjects(sent, false, motion);
    if (found == 0 && !otherMoments) return 0;
    const Bool changed = engineScene->GenerateObjectsNEW(sent, true, motion, true);
    if (pendingUpdateFlags & updateOfMotion) pipeline.motionFrom = GeGetMilliSeconds() + kCalm;
    return changed ? found | (otherMoments ? objectsChanged : 0) : 0;
}

// Until then moving objects have the samples that are known from other frames.
Int32 followMotion(lumoraLive& live, BaseDocument* sent) {
    if (!live.objectMotionBlur) return 0;
    live.sampleMotion();
    engineScene->forgetMoments();
    const Int32 changes = followObjects(live, sent);
    pendingUpdateFlags &= ~updateOfMotion;
    return changes;
}

struct Step {
    Int32 flag;
    Bool (*isOn)(); // else what is due waits
    Int32 (*run)(lumoraLive& live, BaseDocument* sent);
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
Int32 getServed(const lumoraLive& live, Int32 asked) {
    return live.showsActiveDocument() ? updateOfAll | updateOfMotion
                                      : asked & (updateOfLights | updateOfMaterials | updateOfObjects);
}

Bool canFollow(lumoraLive& live, Int32 served) {
    const Int32 state = live.renderState;
    return live.engineStarted && !moduleClosing && !live.holdUpdates && isEngineFree() &&
           (state == stateRendering || state == stateFinished) && live.activeDoc &&
           std::ranges::any_of(kSteps, [&](const Step& step) { return isDue(step, served); }) && canApiUpdate() &&
           !engineIsPaused(live.engineLock);
}

Int32 checkAllUpdates(lumoraLive& live, Int32 served) {
    if (logMask) logMsg(LOG_RENDER, "checkAllUpdates(flags=" + updateFlagsText(pendingUpdateFlags));
    BaseDocument* sent = live.activeDoc;
    getRootGraphItems(live.rootItems);
    ++live.updateCount;
    Int32 changes = 0;
    for (const Step& step : kSteps) {
        if (!isDue(step, served)) continue;
        pendingUpdateFlags &= ~step.flag; // first: what happens meanwhile is due again
        changes |= step.run(live, sent);
    }
    return changes;
}

void showUpdate(lumoraLive& live, Int32 changes, Bool asyncPath) {
    live.setExportStatus(exportUpdating, changes, true);
    requestApiUpdate("ProcessUpdate");
    const Float refresh = pluginPrefs->viewportRenderRefresh;
    if (asyncPath) {
        if (renderDlg) renderDlg->redrawPending = true;
        live.refreshViewportRender();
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
    const Int32 served = getServed(*liveController, pipeline.asked);
    if (!canFollow(*liveController, served)) return false;
    EngineClaim claim(EngineOwner::liveRender);
    if (!claim.isOutermost()) return false;
    const Float64 start = GeGetMilliSeconds();
    Int32 changes = 0;
    try {
        changes = checkAllUpdates(*liveController, served);
    } catch (const std::exception& reason) {
        dropScene(*liveController, reason);
        liveController->setRenderState(stateFinished);
    }
    pipeline.asked &= pendingUpdateFlags; // what a switch holds back stays
    claim.giveBack();
    const Float64 end = GeGetMilliSeconds(), elapsed = end - start;
    pipeline.restUntil = end + std::min(elapsed, kLongestRest);
    if (dragTimed) beginQuickMode(elapsed);
    if (changes != 0) showUpdate(*liveController, changes, asyncPath);
    if (logMask)
        logMsg(LOG_RENDER, ">> RequestUpdate end res:" + numberText(changes != 0) +
                               " tm:" + String::FloatToString(elapsed) + "ms. ");
    return changes != 0;
}

Bool RequestUpdate(Int32 flags, Bool dragTimed) {
    return followEdits(flags, false, dragTimed);
}

void checkASyncUpdates() {
    if (!liveController || !liveController->engineStarted || isEngineLent()) return;
    endQuickMode();
    if (GeGetMilliSeconds() >= pipeline.restUntil &&
        ApiRenderEngine::getRenderImageChangeLevel() >= ApiRenderEngine::getCurrentChangeLevel())
        followEdits(0, true, true);
}
