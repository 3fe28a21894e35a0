// The menu bar of the viewer's windows, and what its entries show.
#include "core/dialogs.h"
#include "core/flags.h"
#include "core/lumoraLive.h"
#include "core/pluginPrefs.h"
#include "gui/menuBar.h"
#include "settings/settings.h"
#include "viewer/renderDialog.h"
#include "viewer/viewerCommand.h"
#include "viewer/viewerState.h"

using namespace viewerCommand;

namespace {

using enum MenuLine::Kind;

// clang-format off
constexpr MenuLine kMenus[] = {
    {0, title, "File"},
        {1, copyToClipboard, "Copy to clipboard..."},
        {1, saveImage, "Save image as..."},
        {1, saveSequence, "Save image sequence"},
        {1, savePassesExr, "Save render passes as EXR"},
        {1, savePassesPsd, "Save render passes as PSD"},
        {1, importPackage, "Import ivex"},
        {1, importStandalone, "Import standalone scene (lms)"},
        {1, title, "Export to ..."},
            {2, saveStandalone, "Standalone scene (lms)"},
            {2, savePackage, "Package (ivex)"},
            {2, saveAnimatedPackage, "Animated package (ivex)"},
        {1, editInStandalone, "Edit in standalone"},
    {0, title, "Cloud"},
        {1, sendToCloud, "Send scene"},
        {1, renderInCloud, "Render"},
    {0, title, "Objects"},
        {1, 1033865}, // camera
        {1, 1033866}, // texture environment
        {1, 1033867}, // HDRI environment
        {1, title, "Lights"},
            {2, 1033863}, // daylight
            {2, 1050513}, // planetary sky
            {2, 1033864}, // area light
            {2, 1033868}, // area light with a target
            {2, 1033869}, // IES light
            {2, 1051569}, // spot light
        {1, title, "Toon lights"},
            {2, 10553, "Toon point light"},
            {2, 10554, "Toon directional light"},
        {1, 1035961}, // scatter object
        {1, 1036589}, // fog volume
        {1, 1037329}, // VDB volume
        {1, 10555, "Ivex object"},
        {1, title, "Geodex"},
            {2, 10557, "Geodex®"},
            {2, title, "Sdf primitives"},
                {3, 10558, "Box"},
                {3, 10559, "Capsule"},
                {3, 10560, "Cylinder"},
                {3, 10561, "Prism"},
                {3, 10562, "Sphere"},
                {3, 10564, "Torus"},
                {3, 10563, "Tube"},
            {2, title, "Operators"},
                {3, 10565, "Clip"},
                {3, 10570, "Offset"},
                {3, 10569, "Intersect"},
                {3, 10571, "Subtract"},
                {3, 10572, "Union"},
        {1, 10556, "Sdf"},
    {0, title, "Materials"},
        {1, 1033870}, // material database
        {1, 1033872}, // node editor
        {1, 1035275}, // texture manager
        {1, separator},
        {1, title, "Create"},
            {2, 1033871}, // diffuse
            {2, 1033893}, // glossy
            {2, 1033894}, // specular
            {2, 1040116}, // metallic
            {2, 1041569}, // universal
            {2, 1054246}, // hair
            {2, 1040117}, // toon
            {2, 1033895}, // mix
            {2, 1040118}, // composite
            {2, 1053359}, // layered
            {2, 1058815}, // standard surface
            {2, clippingMaterial, "Lumora Clipping material"},
            {2, portalMaterial, "Lumora Portal material"},
        {1, separator},
        {1, 1029770}, // convert materials
        {1, 1035351}, // remove unused materials
        {1, removeDuplicates, "Remove duplicated material"},
        {1, emptyTextureCache, "Empty texCache"},
    {0, title, "Compare"},
        {1, storeBuffer, "Store render buffer"},
        {1, compareBuffers, "Enable A/B comparison"},
        {1, renameBuffer, "Rename selected"},
        {1, removeBuffer, "Remove selected"},
        {1, removeAllBuffers, "Remove all"},
    {0, title, "Options"},
        {1, title, "Update check"},
            {2, holdUpdates, "Hold updates              'D'"},
            {2, separator},
            {2, optionCheckCamera, "Camera                       'C'"},
            {2, optionCheckMaterials, "Materials                    'M'"},
            {2, optionCheckLights, "Lights                          'L'"},
            {2, separator},
            {2, optionCheckGeometry, "Geometry                   'G'"},
            {2, allMovable, "All geometry movable"},
            {2, separator},
            {2, checkPaintTextures, "Check paint textures"},
        {1, title, "Interactive motion blur"},
            {2, cameraMotionBlur, "Camera motion blur"},
            {2, objectMotionBlur, "Object motion blur"},
            {2, vertexMotionBlur, "Vertex motion blur"},
        {1, alphaChannel, "Enable alpha channel"},
        {1, title, "Previews"},
            {2, materialPreviews, "Materials previews"},
            {2, glPreviews, "Opengl previews"},
        {1, viewportRendering, "Viewport rendering"},
        {1, title, "Sub sampling"},
            {2, subSampling1, "None"},
            {2, subSampling2, "2x2 subsampling"},
            {2, subSampling4, "4x4 subsampling"},
        {1, title, "Network Rendering"},
            {2, netRendering, "Enabled"},
            {2, netSettings, "Settings"},
        {1, fullScreen, "Full Screen"},
    {0, title, "Help"},
        {1, 1033896}, // help
        {1, gpuInfo, "Show GPU Info"},
        {1, nodeGraph, "Show Lumora Node Graph"},
        {1, engineLog, "Show Lumora log"},
        {1, agreement, "License agreement"},
        {1, versionCheck, "Check for latest version"},
};
// Always there, so that the others can be switched on again.
constexpr MenuLine kLookMenu[] = {
    {0, title, "GUI"},
        {1, showMenu, "Lumora menu"},
        {1, showIcons, "Lumora icons"},
        {1, title, "Icon styles"},
            {2, darkIcons, "Darker"},
            {2, brightIcons, "Brighter"},
        {1, title, "Icons"},
            {2, firstIcon, "Send"},
            {2, firstIcon + 1, "Restart"},
            {2, firstIcon + 2, "Pause"},
            {2, firstIcon + 3, "Reset"},
            {2, firstIcon + 4, "Settings"},
            {2, firstIcon + 5, "Lock resolution"},
            {2, firstIcon + 6, "Clay modes"},
            {2, firstIcon + 7, "Render region"},
            {2, firstIcon + 8, "Film region"},
            {2, firstIcon + 9, "Pick focus"},
            {2, firstIcon + 10, "Pick material"},
            {2, firstIcon + 11, "Tonemap type"},
            {2, firstIcon + 12, "Display channel"},
            {2, firstIcon + 13, "States"},
            {2, firstIcon + 14, "Check updates"},
};
// clang-format on

void showChecks(ViewerWindow& window) {
    const PluginPrefs& prefs = *pluginPrefs;
    const Bool held = liveController->holdUpdates;
    const Int32 subSampling = liveSettings->subSampleMode;
    const struct {
        Int32 id;
        Bool checked;
        Bool enabled = true;
    } states[] = {
        {holdUpdates, held},
        {optionCheckCamera, viewerState.updateCheckCamera, !held},
        {optionCheckMaterials, viewerState.updateCheckMaterials, !held},
        {optionCheckLights, viewerState.updateCheckLights, !held},
        {optionCheckGeometry, prefs.updateGeometry, !held},
        {allMovable, prefs.allGeometryMovable},
        {checkPaintTextures, prefs.checkPaintTextures, !held},
        {cameraMotionBlur, prefs.cameraMotionBlur},
        {objectMotionBlur, prefs.objectMotionBlur},
        {vertexMotionBlur, prefs.vertexMotionBlur},
        {alphaChannel, prefs.alphaChannel != 0},
        {subSampling1, subSampling == 1},
        {subSampling2, subSampling == 2},
        {subSampling4, subSampling == 4},
        {netRendering, prefs.netRenderEnabled},
        {materialPreviews, prefs.materialPreviews},
        {glPreviews, prefs.glPreviewMode != 0},
        {fullScreen, liveController->fullScreen},
        {viewportRendering, prefs.viewportRenderRefresh != 0},
        {darkIcons, prefs.iconStyle == 1},
        {brightIcons, prefs.iconStyle == 2},
        {compareBuffers, viewerState.abCompareOn},
    };
    for (const auto& [id, checked, enabled] : states) window.SetMenuEntryState(id, enabled, checked);
    for (Int32 id = firstIcon; id <= lastIcon; ++id)
        window.SetMenuEntryState(id, true, prefs.toolbarButtons >> (id - firstIcon) & 1);
}

} // namespace

void buildViewerMenus(ViewerWindow& window) {
    const Bool full = &window == static_cast<ViewerWindow*>(toolbarDlg.get()) ? viewerState.toolbarDlgMenuOn
                                                                              : pluginPrefs->viewerEngineMenu;
    window.ClearMenu();
    if (full) addMenus(window, kMenus);
    addMenus(window, kLookMenu);
    window.FinishMenu();
}

void updateMenuStates(ViewerWindow* window) {
    if (!window) return;
    liveSettings->readPrmsFrScn(true);
    showChecks(*window);
    const Bool isToolbar = window == toolbarDlg.get();
    const ViewerState& state = viewerState;
    window->SetMenuEntryState(showMenu, true, isToolbar ? state.toolbarDlgMenuOn : pluginPrefs->viewerEngineMenu);
    window->SetMenuEntryState(showIcons, true, isToolbar ? state.toolbarDlgIconsOn : pluginPrefs->viewerEngineIcons);
}
