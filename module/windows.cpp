// Opens and closes the module's windows, also from a saved layout of the host.
#include "core/dialogs.h"
#include "core/engine/deviceManager.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/updates.h"
#include "gui/nodeChoice.h"
#include "live/documentSwitch.h"
#include "materials/osl/codeEditor.h"
#include "materials/osl/scriptFolder.h"
#include "nodeEditor/nodeEditorDialog.h"
#include "render/aovs/aovManager.h"
#include "settings/settings.h"
#include "settings/window/settingsDialog.h"
#include "tools/exportDialog.h"
#include "tools/helpDialog.h"
#include "tools/lightManager.h"
#include "tools/textureWindow.h"
#include "tools/versionDialog.h"
#include "viewer/imageSize.h"
#include "viewer/renderDialog.h"
#include "viewer/viewerState.h"

#include <algorithm>

std::shared_ptr<RenderDialog> renderDlg;
std::shared_ptr<ToolbarDialog> toolbarDlg;
std::shared_ptr<SettingsDialog> settingsDlg;
std::shared_ptr<HelpDialog> helpDlg;
std::shared_ptr<TextureDialog> textureDlg;
std::shared_ptr<LayerDialog> layerDlg;
std::shared_ptr<ExportDialog> exportDlg;
std::shared_ptr<LightManagerDialog> lightMngrDlg;
std::shared_ptr<RenderAovManager> renderAovManagerDlg;
std::shared_ptr<VersionDialog> versionDlg;
std::shared_ptr<OslCodeDialog> oslCodeDlg;

namespace {

constexpr Int32 kPlace = 400; // of new windows

template <class Dialog>
void closeWindow(std::shared_ptr<Dialog>& dialog, const char* name) {
    writeLog(LOG_RENDER, true, name);
    // Other threads may be taking hold of it.
    if (const std::shared_ptr<Dialog> closed = std::atomic_exchange(&dialog, std::shared_ptr<Dialog>()))
        closed->Close();
    writeLog(LOG_RENDER, false, " [OK]\n");
}

// ---- Windows that need nothing but to be made and shown

enum Place : Int32 { hostsPlace = -1, centred = -2 };

struct Window {
    WindowId id;
    const char* name;
    Int32 place; // of both sides
    Int32 width, height;
    GeDialog* (*make)(); // the present one, or a new one
    void (*close)(const char* name);
    Bool usesEngine = false;     // it is started first
    void (*prepare)() = nullptr; // before the window opens
    void (*opened)() = nullptr;  // or was opened already
};

template <auto& dialog>
GeDialog* make() {
    using Dialog = typename std::remove_reference_t<decltype(dialog)>::element_type;
    if (!dialog) std::atomic_store(&dialog, std::make_shared<Dialog>());
    return dialog.get();
}
template <auto& dialog>
void close(const char* name) {
    closeWindow(dialog, name);
}

// With the scripts that lie in their folder by now.
GeDialog* makeNodeEditor() {
    if (!g_nodeEditorDialog && !isEngineLent()) {
        LoadOslScripts();
        buildNodeCatalog(oslScripts->files, oslScripts->categories);
    }
    return make<g_nodeEditorDialog>();
}

constexpr Window kWindows[] = {
    {settingsWindow, "closeSettingsDialog", 0, 620, 640, make<settingsDlg>, close<settingsDlg>, true,
     [] { deviceManager->followChoice(); }, [] { settingsDlg->showAll(); }},
    {textureManagerWindow, "closeTextureDialog", centred, 800, 500, make<textureDlg>, close<textureDlg>},
    {textureListWindow, "closeLayerDialog", centred, 800, 500, make<layerDlg>, close<layerDlg>},
    {aovManagerWindow, "closeAovManager", hostsPlace, 400, 400, make<renderAovManagerDlg>, close<renderAovManagerDlg>},
    {lightManagerWindow, "closeLightMngr", hostsPlace, 400, 400, make<lightMngrDlg>, close<lightMngrDlg>},
    {exportWindow, "closeExportDialog", hostsPlace, 400, 200, make<exportDlg>, close<exportDlg>, true},
    {versionWindow, "closeVersionDialog", hostsPlace, 540, 600, make<versionDlg>, close<versionDlg>},
    {helpWindow, "closeHelpDialog", hostsPlace, 800, 800, make<helpDlg>, close<helpDlg>},
    {nodeEditorWindow, "closeNodeviewDialog", kPlace, 800, 600, makeNodeEditor, close<g_nodeEditorDialog>, true},
    {oslEditorWindow, "closeOslCodeDialog", hostsPlace, 560, 600, make<oslCodeDlg>, close<oslCodeDlg>, true},
};

const Window* findWindow(Int32 id) {
    const auto found = std::ranges::find(kWindows, id, &Window::id);
    return found == std::end(kWindows) ? nullptr : found;
}

Int32 toPlace(Int32 place, Int32 size, Int32 screenStart, Int32 screenEnd) {
    return place == centred ? (screenEnd - screenStart - size) / 2 : place;
}

// Of the viewer's image when it opens. One that is larger than the screen is zoomed and panned.
std::pair<Int32, Int32> getFirstSize() {
    constexpr Float kPartOfScreen = 0.75;
    Int32 left = 0, top = 0, right = 0, bottom = 0;
    GetScreenSize(left, top, right, bottom);
    const Lumora::Int2 size = imageSize->getFirstSize(GetActiveDocument());
    return {std::min(size.x, Int32((right - left) * kPartOfScreen)),
            std::min(size.y, Int32((bottom - top) * kPartOfScreen))};
}

std::pair<Int32, Int32> makeViewer() {
    if (!renderDlg) std::atomic_store(&renderDlg, std::make_shared<RenderDialog>());
    const auto [width, height] = getFirstSize();
    imageSize->forgetViewer();
    imageSize->beginLayout();
    renderDlg->setResolution(width, height);
    renderDlg->toolbarRoom = width; // else one long line makes the image wider than it renders
    return {width, height};
}

Bool makeEngineReady() {
    if (!engineStarted) initLumoraLive();
    return engineStarted;
}

} // namespace

// ---- Opening

Bool lumoraLive::Execute(BaseDocument*, GeDialog*) {
    if (renderDlg && renderDlg->IsOpen()) return true;
    if (renderDlg) closeRenderDialog();
    if (const char* owner = getEngineOwner() == EngineOwner::finalFrames ? describeEngineOwner() : nullptr) {
        logStatus(owner);
        return false;
    }
    imageSize->forgetViewer(); // it opens with the size of the document
    initLumoraLive();
    return openRenderDialog();
}

Bool openRenderDialog() {
    makeEngineReady();
    const auto [viewWidth, viewHeight] = makeViewer();
    liveSettings->setDoc(GetActiveDocument(), engineStarted);
    liveSettings->readPrmsFrScn(true);
    const Bool isBare = toolbarDlg && viewerState.fullScreen;
    renderDlg->menuLineStatus = renderDlg->view.windowed = !isBare;
    if (isBare) {
        Int32 left = 0, top = 0, right = 0, bottom = 0;
        GetScreenSize(left, top, right, bottom);
        renderDlg->Open(dialogType::DLG_TYPE_ASYNC_POPUP_RESIZEABLE, kWindowPlugin, left, top, right - left,
                        bottom - top, viewerWindow);
        openToolbarDialog(); // in front of it
    } else {
        renderDlg->Open(dialogType::DLG_TYPE_ASYNC, kWindowPlugin, kPlace, kPlace, viewWidth, viewHeight, viewerWindow);
    }
    updateViewerToolbar(renderDlg.get());
    liveController->showStateName();
    deviceManager->followChoice();
    return true;
}

Bool openToolbarDialog() {
    if (!makeEngineReady()) {
        openWindow(settingsWindow);
        return false;
    }
    if (!toolbarDlg) toolbarDlg = std::make_shared<ToolbarDialog>();
    const Int32 place = viewerState.fullScreen ? 0 : kPlace; // over a corner of the image, not its middle
    toolbarDlg->Open(dialogType::DLG_TYPE_ASYNC, kWindowPlugin, place, place, 0, 0, toolbarWindow);
    updateViewerToolbar(toolbarDlg.get());
    deviceManager->followChoice();
    return true;
}

// ---- Closing

void closeRenderDialog() {
    if (renderDlg && g_nodeEditorDialog) g_nodeEditorDialog->disableSolo();
    closeWindow(renderDlg, "closeRenderDialog");
}

void closeLumoraDialog() {
    closeWindow(toolbarDlg, "closeLumoraDialog");
    liveController->viewportRendering = false;
}

GeDialog* openWindow(WindowId id, Int32 width, Int32 height) {
    const Window* window = findWindow(id);
    if (!window || !liveController) return nullptr;
    if (window->usesEngine) makeEngineReady();
    GeDialog* dialog = window->make();
    if (!dialog->IsOpen()) {
        if (window->prepare) window->prepare();
        if (width == 0) width = window->width;
        if (height == 0) height = window->height;
        Int32 left = 0, top = 0, right = 0, bottom = 0;
        GetScreenSize(left, top, right, bottom);
        dialog->Open(dialogType::DLG_TYPE_ASYNC, kWindowPlugin, toPlace(window->place, width, left, right),
                     toPlace(window->place, height, top, bottom), width, height, id);
    }
    if (window->opened) window->opened();
    return dialog;
}

void closeWindow(WindowId id) {
    if (const Window* window = findWindow(id)) window->close(window->name);
}

void closeAllWindows() {
    for (const Window& window : kWindows) window.close(window.name);
}

// ---- From a saved layout

Bool InitFromRestoreLayout() {
    logMsg(LOG_RENDER, "InitFromRestoreLayout");
    if (isEngineLent()) return false;
    initLumoraLive();
    followActiveDocument(); // whose settings the windows show
    return true;
}

Bool lumoraLive::RestoreLayout(LayoutRecord* record) {
    if (!record) return false;
    const Int32 subId = record->subId;
    if (const Window* window = findWindow(subId)) {
        if (window->usesEngine && !engineStarted) InitFromRestoreLayout();
        GeDialog* dialog = window->make();
        if (window->prepare) window->prepare();
        dialog->RestoreLayout(kWindowPlugin, subId, record);
        if (window->opened) window->opened();
        return true;
    }
    if (subId != viewerWindow && subId != toolbarWindow) return true;
    if (!engineStarted) InitFromRestoreLayout();
    if (!engineStarted) return false;
    followActiveDocument(); // whose settings the windows show
    if (subId == viewerWindow) {
        makeViewer();
        const Bool isOpen = renderDlg->RestoreLayout(kWindowPlugin, subId, record);
        updateViewerToolbar(renderDlg.get());
        return isOpen;
    }
    if (!toolbarDlg) toolbarDlg = std::make_shared<ToolbarDialog>();
    toolbarDlg->RestoreLayout(kWindowPlugin, subId, record);
    updateViewerToolbar(toolbarDlg.get());
    if (!isEngineLent() && !engineContent->renderTarget) deviceManager->disableAllDevices(); // until it renders
    return true;
}
