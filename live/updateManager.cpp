#include "core/updates.h"

#include "core/dialogs.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/engineGraph.h"
#include "core/log.h"
#include "core/lumoraLive.h"
#include "core/messages.h"
#include "core/pluginPrefs.h"
#include "materials/matManager.h"
#include "scene/sceneChange.h"
#include "scene/sendThread.h"
#include "settings/settings.h"
#include "viewer/renderDialog.h"
#include "viewer/viewerState.h"

using Lumora::ApiRenderEngine;

namespace {

struct {
    Float64 lastRequest = 0, lastCheck = 0; // host clock
    Float64 quickUntil = 0;                 // the quick mode lasts at least so long
    Int32 savedSubSampling = 1;
    Int32 editorMoves = 0, changes = 0; // messages since the last asynchronous check
    Bool materialsMarked = false;
    Bool checking = false, checkingAsync = false;
} pipeline;

class Busy { // holds a flag for a scope
public:
    explicit Busy(Bool& flag) : flag(flag) { flag = true; }
    ~Busy() { flag = false; }
    Busy(const Busy&) = delete;
    Busy& operator=(const Busy&) = delete;

private:
    Bool& flag;
};

BaseDocument* getSentDocument() {
    return static_cast<BaseDocument*>(liveController->activeDocLink.ForceGetLink());
}
Bool showsImages() {
    return liveController->renderState == stateRendering || liveController->renderState == stateFinished;
}

// ---- The check

enum Change : Int32 { materialsConverted = 1, cameraMoved = 16 };

Bool checkObjects(lumoraLive& live, BaseDocument* sent, Int32& changes) {
    Bool changed = sendThread->isObjectUpdatePending();
    if (!pluginPrefs->updateGeometry || !sendThread->isIdle()) return changed;
    const Bool motion = pluginPrefs->objectMotionBlur && live.objectMotionBlur;
    const Int32 found = sendThread->checkObjects(sent, false, motion);
    if (found == 0 && !(timeChangeCount != 0 && motion)) return changed;
    // What needs a new start of the render waits for the next full send.
    if (sendThread->GenerateObjectsNEW(sent, true, motion, true) && !sendThread->restartNeeded) {
        changes |= found;
        changed = true;
    }
    return changed;
}

Bool checkAllUpdates(Int32 flags, Int32& changes) {
    lumoraLive& live = *liveController;
    if (logMask) logMsg(LOG_RENDER, "checkAllUpdates(flags=" + updateFlagsText(flags));
    changes = 0;
    if (pipeline.checking) return false;
    BaseDocument* sent = getSentDocument();
    pipeline.lastCheck = GeGetMilliSeconds();
    const Int32 state = live.renderState;
    if (!sent || !live.engineStarted || live.sendBusy || live.pvRendering || state == stateExporting ||
        state == stateNotInit || sent != GetActiveDocument())
        return false;
    live.checkDocs();
    const Busy busy(pipeline.checking);
    if (engineIsPaused(live.engineLock)) return false;
    getRootGraphItems(live.rootItems);
    ++live.updateCount;

    Bool changed = false;
    if (flags & updateOfLights && viewerState.updateCheckLights) {
        changes |= live.checkOtherUpdates(sent);
        changed = changes != 0;
    }
    if (flags & updateOfCamera && viewerState.updateCheckCamera && live.checkCameraUpdates(true)) {
        live.updateCamera(liveSettings.get(), false);
        changes |= cameraMoved;
        changed = true;
    }
    if (flags & updateOfMaterials && viewerState.updateCheckMaterials && !matMngr->busy &&
        live.checkMaterialUpdates()) {
        changes |= materialsConverted;
        changed = true;
    }
    if (flags & updateOfObjects) changed |= checkObjects(live, sent, changes);
    return changed;
}

// ---- One update

void showUpdate(lumoraLive& live, Int32 changes, Bool asyncPath) {
    live.setExportStatus(exportUpdating, changes, true);
    if (renderErrorFlag.exchange(false)) renderFailureFlag = false;
    requestApiUpdate(false, "ProcessUpdate");
    const Float refresh = pluginPrefs->viewportRenderRefresh;
    if (asyncPath) {
        if (renderDlg) renderDlg->redrawPending = true;
    } else if (refresh != 0 && viewportRefreshDue(refresh)) {
        viewportImagePending = true;
        DrawViews(drawFlag::redrawInDrag);
    }
}

// A slow scene is followed with fewer samples and without its objects, until a check was quick enough again.
void adjustQuickMode(Float64 elapsed) {
    constexpr Int32 kQuickSubSampling = 2;
    const Float64 now = GeGetMilliSeconds();
    const Bool isSlow = elapsed > pluginPrefs->perfTimerMs;
    if (isSlow && inDragEnabled) {
        logStatus("1- disable indrag for time:" + String::FloatToString(elapsed) + " ms.");
        inDragEnabled = false;
        pipeline.quickUntil = now + 10 * elapsed;
        pipeline.savedSubSampling = ApiRenderEngine::getSubSampleMode();
        ApiRenderEngine::setSubSampleMode(kQuickSubSampling);
    } else if (!isSlow && !inDragEnabled && now > pipeline.quickUntil) {
        logStatus("   2- Enable indrag");
        inDragEnabled = true;
        ApiRenderEngine::setSubSampleMode(pipeline.savedSubSampling);
    }
}

Bool ProcessUpdate(Int32 flags, Bool asyncPath, Bool dragTimed) {
    lumoraLive& live = *liveController;
    const auto trace = [](const String& text) {
        if (logMask) logMsg(LOG_RENDER, text);
    };
    trace(">> ProcessUpdate(flags=" + updateFlagsText(flags) + " cAsyn=" + String::IntToString(Int32(asyncPath)) +
          " dDelay=" + String::IntToString(Int32(dragTimed)));
    const Float64 start = GeGetMilliSeconds();
    if (!live.engineStarted) {
        logMsg(LOG_RENDER, "FALSE1");
        return false;
    }
    if (getSentDocument() != GetActiveDocument()) return false;
    if (!canApiUpdate()) { // the viewport asks again
        live.deferredUpdatePending = true;
        live.deferredUpdateFlags |= flags;
        logMsg(LOG_RENDER, "FALSE3");
        return false;
    }
    Bool changed = false;
    if (!live.pvRendering && !live.exportJobRunning && showsImages()) {
        if (!inDragEnabled && timeChangeCount == 0 && !pipeline.materialsMarked)
            flags = updateOfCamera | updateOfMaterials;
        const Float64 checkStart = GeGetMilliSeconds();
        Int32 changes = 0;
        changed = checkAllUpdates(flags, changes);
        const Float64 elapsed = dragTimed ? GeGetMilliSeconds() - checkStart : 0;
        if (changed) {
            pipeline.materialsMarked = false;
            timeChangeCount = 0;
            pipeline.editorMoves = 0;
            showUpdate(live, changes, asyncPath);
        }
        adjustQuickMode(elapsed);
    }
    trace(">> ProcessUpdate end res:" + String::IntToString(Int32(changed)) +
          " tm:" + String::FloatToString(GeGetMilliSeconds() - start) + "ms. ");
    return changed;
}

// ---- After messages of the host, when the engine has caught up

Int32 findChanges(lumoraLive& live) {
    const Int32 scene = getSceneChangeFlags(*live.sceneChanges, GetActiveDocument());
    Int32 flags = scene | updateOfCamera;
    if (timeChangeCount != 0) flags |= updateOfObjects;
    if (scene & updateOfObjects || pipeline.changes != 0 || timeChangeCount != 0) flags |= updateOfMaterials;
    return flags;
}

void countDown(SharedInt& hold) {
    if (hold > 0) --hold;
}

Bool pushChanges(lumoraLive& live) {
    if (live.renderState < stateRendering) return false;
    if (pluginPrefs->syncGeometryUpdates) {
        Int32 changes = 0;
        return checkAllUpdates(updateOfLights | updateOfMaterials, changes);
    }
    const Bool pushed = RequestUpdate(findChanges(live), true, true);
    countDown(materialMessageHold);
    countDown(materialPreviewHold);
    return pushed;
}

void checkASyncUpdates() {
    lumoraLive& live = *liveController;
    if (logMask) logMsg(LOG_RENDER, "checkASyncUpdates()");
    if (!canApiUpdate() || ApiRenderEngine::getCurrentChangeLevel() != ApiRenderEngine::getRenderImageChangeLevel() ||
        pipeline.checkingAsync)
        return;
    const Busy busy(pipeline.checkingAsync);
    if ((!renderDlg && !live.viewportRendering) ||
        GeGetMilliSeconds() - pipeline.lastRequest < pluginPrefs->liveRefreshMs)
        return;
    if (pushChanges(live)) {
        sendThread->callUpdate = true;
        live.refreshViewportRender();
        if (renderDlg) {
            renderDlg->redrawPending = true;
            renderDlg->lastAutosaveTime = GeGetMilliSeconds();
        }
    }
    timeChangeCount = pipeline.changes = pipeline.editorMoves = 0;
    pipeline.lastRequest = GeGetMilliSeconds();
}

} // namespace

// ---- For others

String updateFlagsText(Int32 flags) {
    constexpr Int32 kTracedLights = 4;
    constexpr std::pair<Int32, const char*> kLetters[] = {{updateOfCamera, "C"},
                                                          {updateOfMaterials, "M"},
                                                          {kTracedLights, "L"},
                                                          {updateOfLights, "O"},
                                                          {updateOfObjects, "G"}};
    String text;
    for (const auto& [flag, letter] : kLetters)
        if (flags & flag) text += letter;
    return text;
}

Bool RequestUpdate(Int32 flags, Bool asyncPath, Bool dragTimed) {
    pendingUpdateFlags |= flags;
    if (!liveController || liveController->holdUpdates) return false;
    pipeline.lastRequest = GeGetMilliSeconds();
    const Int32 pending = pendingUpdateFlags;
    const Bool changed = ProcessUpdate(pending, asyncPath, dragTimed);
    if (pending & updateOfObjects) objectCheckDue = false;
    pendingUpdateFlags = 0;
    return changed;
}

void noteMarkedMaterials() {
    pipeline.materialsMarked = true;
}
Bool isCheckingScene() {
    return pipeline.checkingAsync;
}
Float64 getLastSceneCheckMs() {
    return pipeline.lastCheck;
}

Bool handleUpdateMessage(ViewerWindow& window, Int32 id, const BaseContainer& message) {
    lumoraLive& live = *liveController;
    if (id == coreMessage::message1040060 || id == coreMessage::messageUpdc || live.pvRendering) return false;
    live.cursorInViewport = id == coreMessage::highlightChanged;
    switch (id) {
    case privateMessage::engineUpdate:
    case privateMessage::postProcessingSwitched:
        if (live.renderState != stateNotInit && live.renderState != stateExporting) requestApiUpdate(false, "Core1");
        return true;
    case privateMessage::newImage:
        if (renderDlg) renderDlg->redrawView(GetCoreValue(message, 1) != 0);
        return true;
    case privateMessage::sceneChanged:
        ++pipeline.changes;
        objectCheckDue = false;
        break;
    case privateMessage::rebuildMenus:
        buildViewerMenus(window, pluginPrefs->viewerEngineMenu);
        updateMenuStates(&window);
        break;
    case coreMessage::editorMove:
        if (!GetActiveDocument()) return false;
        ++pipeline.editorMoves;
        break;
    case coreMessage::timeChanged:
        ++pipeline.changes;
        ++timeChangeCount;
        objectCheckDue = true;
        break;
    case coreMessage::EVMSG_CHANGE:
        if (timeChangeCount != 0 || !window.CheckCoreMessage(message)) break;
        ++pipeline.changes;
        objectCheckDue = true;
        if (pluginPrefs->syncGeometryUpdates && !live.apiUpdateRunning && liveSettings->getDoc() == GetActiveDocument())
            RequestUpdate(updateOfCamera | updateOfLights);
        break;
    default:
        break;
    }
    const Bool isDue = pipeline.editorMoves != 0 || pipeline.changes != 0 || timeChangeCount != 0;
    if (isDue && !pluginPrefs->syncGeometryUpdates) checkASyncUpdates();
    return true;
}
