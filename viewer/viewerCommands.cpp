// What the viewer's buttons, fields and menu entries do.
#include "core/dialogs.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/files/texturePath.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/pluginPrefs.h"
#include "core/updates.h"
#include "materials/materialMaintenance.h"
#include "plugins/materials/materialFactory.h"
#include "plugins/objects/objectFactory.h"
#include "settings/colorManagement.h"
#include "settings/settings.h"
#include "viewer/imageSaving.h"
#include "viewer/imageSize.h"
#include "viewer/images/imageManager.h"
#include "viewer/images/imageTransfer.h"
#include "viewer/picking.h"
#include "viewer/region.h"
#include "viewer/renderDialog.h"
#include "viewer/viewerCommand.h"
#include "viewer/viewerDialogs.h"
#include "viewer/viewerLists.h"
#include "viewer/viewerState.h"

#include <algorithm>

using Lumora::ApiRenderEngine;

namespace {

// When a command may run: at any time, or only while neither final frames nor an export have the engine.
enum Group : Int32 { always, whenFree };

struct Call {
    lumoraLive& live;
    ViewerWindow& window;
    Int32 id;
    const BaseContainer& message;

    Int32 getInt() const { return message.GetInt32(actionEntry::BFM_ACTION_VALUE); }
    Bool getBool() const { return message.GetBool(actionEntry::BFM_ACTION_VALUE); }
    Float getFloat() const { return message.GetFloat(actionEntry::BFM_ACTION_VALUE); }
};

// ---- What follows many commands

Bool refreshMenus(Bool save = false) {
    if (save) writePluginPrefs(*pluginPrefs);
    updateMenuStates(toolbarDlg.get());
    updateMenuStates(renderDlg.get());
    return true;
}
void updateToolbars() {
    updateViewerToolbar(toolbarDlg.get());
    updateViewerToolbar(renderDlg.get());
}
Bool refreshAll(const Call&, Bool save = false) {
    refreshMenus(save);
    updateToolbars();
    return true;
}
Bool redrawNow() { // before the command returns
    SendCoreMessage(privateMessage::newImage);
    return true;
}
void redrawViewer() {
    if (renderDlg) renderDlg->redrawView();
}
Bool post(Int32 message, UInt64 first = 0, UInt64 second = 0) {
    SpecialEventAdd(message, first, second);
    return true;
}

// ---- Render control

Bool sendScene(const Call&) {
    if (!engineStarted) initLumoraLive();
    return post(privateMessage::startRender, !renderDlg && pluginPrefs->viewportRenderRefresh > 0);
}
Bool restartRender(const Call& call) {
    if (!engineContent->renderTarget) return sendScene(call); // before the first send, and after a reset
    return post(privateMessage::restartRender);
}
Bool pauseRender(const Call& call) {
    if (!engineStarted) return true;
    call.live.PauseRender(!ApiRenderEngine::isRenderingPaused());
    updateToolbars();
    return true;
}
Bool stopRender(const Call& call) {
    call.live.StopAndResetRender();
    setViewerTimers(0);
    updateToolbars();
    return true;
}

// ---- Image

Bool lockResolution(const Call&) {
    const Bool locks = !liveSettings->lockRes;
    liveSettings->setByCode({}, fourCC("LCKR"), false, locks);
    if (renderDlg) renderDlg->view.resetPan();
    post(privateMessage::resolutionLock);
    updateToolbars();
    return true;
}
Bool scaleResolution(const Call& call) {
    constexpr Float kSmallest = 0.1, kLargest = 4;
    imageSize->setScale(std::clamp(call.getFloat(), kSmallest, kLargest));
    return true;
}
Bool scaleView(const Call& call) {
    constexpr Float kSmallest = 0.02, kLargest = 4;
    const Float zoom = std::clamp(call.getFloat(), kSmallest, kLargest);
    if (renderDlg)
        renderDlg->view.zoomTo(zoom);
    else
        RenderView::storeZoom(zoom);
    updateToolbars();
    return redrawNow();
}

Bool chooseDisplay(const Call& call) {
    const Int32 index = call.getInt();
    if (index < 0) return true;
    if (index < Int32(std::size(kColorDisplays))) {
        liveSettings->bufferType = kColorDisplays[index].buffer;
        liveSettings->colorSpace = kColorDisplays[index].space;
    }
    liveSettings->writeToDoc(allParts);
    if (liveSettings->colorSpace == Lumora::namedColorSpace::ocio && !liveColors->getOutputSpace())
        logStatus("OCIO shows once a view is selected in 'Settings/Camera imager/OCIO'.");
    updateToolbars();
    return post(privateMessage::newImage);
}

Bool switchClay(const Call&) {
    constexpr Int32 kModes = 3;
    clayMode = (clayMode + 1) % kModes;
    if (renderDlg) loadClayButtonIcons(*renderDlg);
    if (toolbarDlg) loadClayButtonIcons(*toolbarDlg);
    return post(privateMessage::clayMode, UInt64(Int32(clayMode)));
}

// ---- Regions and picking

Bool switchRegion(const Call& call) {
    const Bool isFilm = call.id == viewerCommand::filmRegion;
    if (renderDlg) {
        Bool& on = isFilm ? regions->filmOn : regions->renderOn;
        on = !on;
        if (processRegions(renderDlg->GetPixelRatio()) && isFilm) {
            requestApiUpdate("FILM_REGION");
            ApiRenderEngine::restartRendering();
        }
        redrawViewer();
    }
    updateToolbars();
    return true;
}
template <ViewerState::PickMode mode>
Bool setPickMode(const Call& call) {
    viewerState.pickMode = call.getBool() ? mode : ViewerState::pickNothing;
    updateToolbars();
    return true;
}

// ---- Comparing

// Runs the command again as soon as there is one.
Bool hasImageFor(const Call& call) {
    return hasImage([id = call.id] {
        if (renderDlg) renderDlg->commandDispatch(id, {});
    });
}

Bool storeBuffer(const Call& call) {
    if (!renderDlg) return refreshMenus();
    renderDlg->view.centerCompare();
    viewerState.abCompareOn = true;
    if (hasImageFor(call) && imageManager->add(getViewerForm())) {
        viewerState.selectedBufferIndex = imageManager->count() - 1;
        updateToolbars();
        redrawViewer();
    }
    return refreshMenus();
}
Bool selectBuffer(const Call& call) {
    viewerState.selectedBufferIndex = call.getInt();
    return redrawNow();
}
Bool removeBuffer(const Call& call) {
    imageManager->remove(viewerState.selectedBufferIndex);
    viewerState.selectedBufferIndex = std::min(viewerState.selectedBufferIndex, imageManager->count() - 1);
    refreshAll(call);
    return redrawNow();
}
Bool removeAllBuffers(const Call& call) {
    while (imageManager->count() > 0) imageManager->remove(0);
    viewerState.selectedBufferIndex = -1;
    refreshAll(call);
    return redrawNow();
}
Bool renameBuffer(const Call&) {
    RenderBuffer* buffer = imageManager->get(viewerState.selectedBufferIndex);
    if (!buffer) return false;
    renameStoredImage(*buffer);
    updateToolbars();
    refreshMenus();
    return redrawNow();
}
Bool switchCompare(const Call&) {
    viewerState.abCompareOn = !viewerState.abCompareOn;
    if (renderDlg) renderDlg->view.centerCompare();
    redrawNow();
    return refreshMenus();
}

// ---- Files and objects

Bool copyImage(const Call& call) {
    if (!renderDlg || !hasImageFor(call)) return false;
    const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
    return copyRenderToBitmap(image.get()) && CopyToClipboard(image.get());
}
Bool openSaveDialog(const Call& call) {
    constexpr Int32 kWidth = 400, kHeight = 120;
    return call.window.saveDialog.Open(dialogType::DLG_TYPE_ASYNC, kWindowPlugin, -1, -1, kWidth, kHeight,
                                       kSaveImageWindow);
}
Bool importPackage(const Call&) {
    Filename file;
    if (!FileSelect(FILESELECTTYPE::ANYTHING, FILESELECT::LOAD, "Load", file, "ivex")) return false;
    createPackageLoader(file);
    return true;
}

Bool createObject(const Call& call) {
    using enum Lumora::NodeType;
    using namespace viewerCommand;
    struct Entry {
        Int32 id;
        const char* keyword;
        Lumora::NodeType shape = anyType;
    };
    constexpr const char *kPrimitive = "sdf prim", *kOperator = "geodex op";
    constexpr Entry kEntries[] = {
        {toonPointLight, "ToonOmni"},
        {toonDirectionalLight, "ToonDirect"},
        {packageLoader, "ivex"},
        {distanceField, "sdf"},
        {solid, "geodex"},
        {boxSolid, kPrimitive, sdfBox},
        {capsuleSolid, kPrimitive, sdfCapsule},
        {cylinderSolid, kPrimitive, sdfCylinder},
        {prismSolid, kPrimitive, sdfPrism},
        {sphereSolid, kPrimitive, sdfSphere},
        {tubeSolid, kPrimitive, sdfTube},
        {torusSolid, kPrimitive, sdfTorus},
        {clipOperator, kOperator, sdfClip},
        {intersectOperator, kOperator, sdfIntersect},
        {offsetOperator, kOperator, sdfOffset},
        {subtractOperator, kOperator, sdfSubtract},
        {uniteOperator, kOperator, sdfUnion},
    };
    const auto entry = std::ranges::find(kEntries, call.id, &Entry::id);
    if (entry != std::end(kEntries)) createObjectByType(entry->keyword, Int32(entry->shape));
    return true;
}

Bool emptyTextureCache(const Call&) {
    askToDeleteTextureCache();
    return true;
}

// ---- Options

template <Bool PluginPrefs::*option>
Bool switchOption(const Call& call) {
    (*pluginPrefs).*option = !((*pluginPrefs).*option);
    post(privateMessage::sceneChanged); // for the picture it may have
    return refreshAll(call, true);
}
template <Int32 PluginPrefs::*option>
Bool switchNumber(const Call& call) {
    Int32& value = (*pluginPrefs).*option;
    value = value == 0;
    refreshAll(call, true);
    redrawViewer();
    return true;
}
template <Bool ViewerState::*option>
Bool switchState(const Call& call) {
    viewerState.*option = !(viewerState.*option);
    return refreshAll(call);
}
Bool switchCameraBlur(const Call&) { // until the end of the session
    pluginPrefs->cameraMotionBlur = !pluginPrefs->cameraMotionBlur;
    post(privateMessage::sceneChanged);
    return refreshMenus();
}
Bool holdUpdates(const Call& call) {
    call.live.holdUpdates = !call.live.holdUpdates;
    return refreshAll(call);
}
Bool switchViewportRendering(const Call&) {
    pluginPrefs->viewportRenderRefresh = pluginPrefs->viewportRenderRefresh == 0 ? 1.0 : 0.0;
    refreshMenus(true);
    imageSize->letViewerDecide(); // the host's view had a size of its own
    imageSize->followSize();
    post(privateMessage::redrawViewportImage);
    return post(privateMessage::newImage);
}
Bool setSubSampling(const Call& call) {
    liveSettings->setByCode({}, fourCC("SMPL"), false, 1 << (call.id - viewerCommand::subSampling1));
    return refreshMenus();
}

Bool switchNetRendering(const Call&) {
    pluginPrefs->netRenderEnabled = !pluginPrefs->netRenderEnabled;
    Lumora::ApiNetRenderManager::enable(pluginPrefs->netRenderEnabled);
    refreshMenus(true);
    Lumora::ApiNetRenderManager::saveConfiguration();
    return true;
}
Bool setUpNetRendering(const Call&) {
    Lumora::ApiNetRenderManager::openLumoraPreferences();
    Lumora::ApiNetRenderManager::saveConfiguration();
    pluginPrefs->netRenderEnabled = Lumora::ApiNetRenderManager::isEnabled();
    return refreshMenus(true);
}

Bool switchFullScreen(const Call&) {
    viewerState.fullScreen = !viewerState.fullScreen;
    refreshMenus();
    if (viewerState.fullScreen) openToolbarDialog(); // has the menus then, and leads back
    MessageDialog("Live Viewer will be closed.\nYou should re-open the Live Viewer.");
    if (!renderDlg) return true;
    renderDlg->Close();
    return post(privateMessage::viewerClosed); // ends the render too
}

// ---- Look: each window has its own switches

template <Bool PluginPrefs::*ofViewer, Bool ViewerState::*ofToolbar>
Bool switchLook(const Call& call) {
    const Bool isViewer = &call.window == static_cast<ViewerWindow*>(renderDlg.get());
    Bool& on = isViewer ? (*pluginPrefs).*ofViewer : viewerState.*ofToolbar;
    on = !on;
    if (call.id == viewerCommand::showMenu) buildViewerMenus(call.window);
    refreshMenus(isViewer);
    if (call.id == viewerCommand::showIcons) applyToolbarVisibility(call.window);
    return true;
}
Bool setIconStyle(const Call& call) {
    pluginPrefs->iconStyle = call.id - viewerCommand::darkIcons + 1;
    refreshMenus(true);
    reloadToolbarIcons(call.window);
    return true;
}
Bool switchButton(const Call& call) {
    pluginPrefs->toolbarButtons ^= 1 << (call.id - viewerCommand::firstIcon);
    refreshMenus(true);
    applyToolbarVisibility(call.window);
    return true;
}

// ---- The table

struct Entry {
    Int32 id;
    Group group;
    Bool (*run)(const Call&);
    Int32 last = 0; // of a run of ids
};
using namespace viewerCommand;
using State = ViewerState;
using Prefs = PluginPrefs;
constexpr Entry kEntries[] = {
    {viewerCommand::sendScene, whenFree, ::sendScene},
    {restart, whenFree, restartRender},
    {viewerCommand::pause, whenFree, pauseRender},
    {stopReset, whenFree, stopRender},
    {openSettings, always,
     [](const Call&) {
         writePluginPrefs(*pluginPrefs);
         return post(privateMessage::openSettings);
     }},
    {viewerCommand::lockResolution, always, ::lockResolution},
    {clayModes, whenFree, switchClay},
    {renderRegion, always, switchRegion, filmRegion},
    {viewerCommand::pickFocus, whenFree, setPickMode<State::pickFocus>},
    {viewerCommand::pickMaterial, whenFree, setPickMode<State::pickMaterial>},
    {display, whenFree, chooseDisplay},
    {kernel, always,
     [](const Call& call) { return post(privateMessage::renderMode, UInt64(std::max(0, call.getInt()))); }},
    {checkCamera, always, switchState<&State::updateCheckCamera>},
    {checkLights, always, switchState<&State::updateCheckLights>},
    {checkGeometry, always, switchOption<&Prefs::updateGeometry>},
    {checkMaterials, always, switchState<&State::updateCheckMaterials>},
    {buffers, always, selectBuffer},
    {resolutionScale, always, scaleResolution},
    {viewScale, always, scaleView},

    {copyToClipboard, whenFree, copyImage},
    {saveImage, whenFree, openSaveDialog},
    {savePassesExr, whenFree, [](const Call&) { return saveAllPassesAsExr(); }},
    {savePassesPsd, whenFree, [](const Call&) { return saveAllPassesAsPsd(); }},
    {viewerCommand::importPackage, always, ::importPackage},
    {viewerCommand::saveProject, whenFree, [](const Call&) { return ::saveProject(), true; }},
    {importStandalone, whenFree, [](const Call&) { return loadStandaloneScene(), true; }},
    {saveStandalone, whenFree, [](const Call&) { return exportStandaloneScene("lms"), true; }},
    {savePackage, whenFree, [](const Call&) { return exportStandaloneScene("ivex"), true; }},
    {saveAnimatedPackage, whenFree, [](const Call&) { return openAnimatedIvexExport({}); }},
    {saveSequence, whenFree, [](const Call&) { return openImageSaverDialog(); }},
    {viewerCommand::editInStandalone, whenFree, [](const Call&) { return ::editInStandalone({}), true; }},
    {sendToCloud, whenFree, [](const Call&) { return openIvexExportDialog(); }},
    {renderInCloud, whenFree, [](const Call&) { return newCloudRenderTask(), true; }},

    {firstObject, always, createObject, lastObject},
    {portalMaterial, always, [](const Call&) { return createMaterialByType("portal") != nullptr; }},
    {clippingMaterial, always, [](const Call&) { return createMaterialByType("clipping") != nullptr; }},
    {removeDuplicates, always, [](const Call&) { return removeDuplicateMaterials(), true; }},
    {viewerCommand::emptyTextureCache, always, ::emptyTextureCache},

    {viewerCommand::holdUpdates, always, ::holdUpdates},
    {optionCheckCamera, always, switchState<&State::updateCheckCamera>},
    {optionCheckMaterials, always, switchState<&State::updateCheckMaterials>},
    {optionCheckLights, always, switchState<&State::updateCheckLights>},
    {optionCheckGeometry, always, switchOption<&Prefs::updateGeometry>},
    {allMovable, always, switchOption<&Prefs::allGeometryMovable>},
    {checkPaintTextures, always, switchOption<&Prefs::checkPaintTextures>},
    {cameraMotionBlur, always, switchCameraBlur},
    {alphaChannel, always, switchNumber<&Prefs::alphaChannel>},
    {objectMotionBlur, always, switchOption<&Prefs::objectMotionBlur>},
    {vertexMotionBlur, always, switchOption<&Prefs::vertexMotionBlur>},
    {materialPreviews, always, switchOption<&Prefs::materialPreviews>},
    {glPreviews, always, switchNumber<&Prefs::glPreviewMode>},
    {netRendering, whenFree, switchNetRendering},
    {netSettings, whenFree, setUpNetRendering},
    {fullScreen, always, switchFullScreen},
    {viewportRendering, always, switchViewportRendering},
    {subSampling1, always, setSubSampling, subSampling4},

    {viewerCommand::storeBuffer, whenFree, ::storeBuffer},
    {viewerCommand::removeBuffer, always, ::removeBuffer},
    {viewerCommand::removeAllBuffers, always, ::removeAllBuffers},
    {viewerCommand::renameBuffer, always, ::renameBuffer},
    {compareBuffers, always, switchCompare},

    {showMenu, always, switchLook<&Prefs::viewerEngineMenu, &State::toolbarDlgMenuOn>},
    {showIcons, always, switchLook<&Prefs::viewerEngineIcons, &State::toolbarDlgIconsOn>},
    {firstIcon, always, switchButton, lastIcon},
    {darkIcons, always, setIconStyle, brightIcons},
    {gpuInfo, always, [](const Call& call) { return call.live.showGpuInfo(); }},
    {agreement, always, [](const Call&) { return showAgreement(), true; }},
    {versionCheck, always, [](const Call&) { return openWindow(versionWindow) != nullptr; }},
    {engineLog, always, [](const Call&) { return Lumora::ApiLogManager::openLumoraLogWindow(), true; }},
    {nodeGraph, whenFree, [](const Call&) { return showInNodeGraphWindow(), true; }},
};

} // namespace

Bool ViewerWindow::commandDispatch(Int32 id, const BaseContainer& message) {
    if (!liveController) return false;
    lumoraLive& live = *liveController;
    const auto entry = std::ranges::find_if(
        kEntries, [&](const Entry& each) { return id == each.id || (id > each.id && id <= each.last); });
    const Group group = entry == std::end(kEntries) ? always : entry->group;
    if (group == whenFree && isEngineLent() && !live.claimForUser()) { // and the user knows why
        updateToolbars();                                              // no button stays down
        return false;
    }
    return entry == std::end(kEntries) || entry->run({live, *this, id, message});
}
