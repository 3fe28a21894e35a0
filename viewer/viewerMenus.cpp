// The menu bar of the viewer's windows, and what its entries show.
#include "catalogues/pluginIds.h"
#include "core/commandIds.h"
#include "core/dialogs.h"
#include "core/liveRender.h"
#include "core/pluginPrefs.h"
#include "gui/menuBar.h"
#include "settings/settings.h"
#include "viewer/images/imageManager.h"
#include "viewer/renderDialog.h"
#include "viewer/toolbarButtons.h"
#include "viewer/viewerCommand.h"
#include "viewer/viewerState.h"

#include <algorithm>
#include <iterator>
#include <vector>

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
        {1, viewerCommand::saveProject, "Save project..."},
        {1, title, "Export to ..."},
            {2, saveStandalone, "Standalone scene (lms)"},
            {2, savePackage, "Package (ivex)"},
            {2, saveAnimatedPackage, "Animated package (ivex)"},
        {1, viewerCommand::editInStandalone, "Edit in standalone"},
    {0, title, "Cloud"},
        {1, sendToCloud, "Send scene"},
        {1, renderInCloud, "Render"},
    {0, title, "Objects"},
        {1, commandId::camera},
        {1, commandId::textureEnvironment},
        {1, commandId::hdriEnvironment},
        {1, title, "Lights"},
            {2, commandId::daylight},
            {2, commandId::planetarySky},
            {2, commandId::areaLight},
            {2, commandId::targetedAreaLight},
            {2, commandId::iesLight},
            {2, commandId::spotLight},
        {1, title, "Toon lights"},
            {2, toonPointLight, "Toon point light"},
            {2, toonDirectionalLight, "Toon directional light"},
        {1, pluginId::ScatterObject},
        {1, commandId::fogVolume},
        {1, commandId::vdbVolume},
        {1, packageLoader, "Ivex object"},
        {1, title, "Geodex"},
            {2, solid, "Geodex®"},
            {2, title, "Sdf primitives"},
                {3, boxSolid, "Box"},
                {3, capsuleSolid, "Capsule"},
                {3, cylinderSolid, "Cylinder"},
                {3, prismSolid, "Prism"},
                {3, sphereSolid, "Sphere"},
                {3, torusSolid, "Torus"},
                {3, tubeSolid, "Tube"},
            {2, title, "Operators"},
                {3, clipOperator, "Clip"},
                {3, offsetOperator, "Offset"},
                {3, intersectOperator, "Intersect"},
                {3, subtractOperator, "Subtract"},
                {3, uniteOperator, "Union"},
        {1, distanceField, "Sdf"},
    {0, title, "Materials"},
        {1, commandId::materialDatabase},
        {1, commandId::nodeEditor},
        {1, commandId::textureManager},
        {1, separator},
        {1, title, "Create"},
            {2, commandId::diffuseMaterial},
            {2, commandId::glossyMaterial},
            {2, commandId::specularMaterial},
            {2, commandId::metallicMaterial},
            {2, commandId::universalMaterial},
            {2, commandId::hairMaterial},
            {2, commandId::toonMaterial},
            {2, commandId::mixMaterial},
            {2, commandId::compositeMaterial},
            {2, commandId::layeredMaterial},
            {2, commandId::standardSurface},
            {2, clippingMaterial, "Lumora Clipping material"},
            {2, portalMaterial, "Lumora Portal material"},
        {1, separator},
        {1, commandId::convertMaterials},
        {1, commandId::removeUnusedMaterials},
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
        {1, commandId::help},
        {1, gpuInfo, "Show GPU Info"},
        {1, nodeGraph, "Show Lumora Node Graph"},
        {1, engineLog, "Show Lumora log"},
        {1, agreement, "License agreement"},
        {1, versionCheck, "Check for latest version"},
};
// Always there, so that the others can be switched on again.
constexpr MenuLine kLookMenu[] = { // the parts of the toolbar follow
    {0, title, "GUI"},
        {1, showMenu, "Lumora menu"},
        {1, showIcons, "Lumora icons"},
        {1, title, "Icon styles"},
            {2, darkIcons, "Darker"},
            {2, brightIcons, "Brighter"},
        {1, title, "Icons"},
};
// clang-format on

std::vector<MenuLine> getToolbarParts() {
    std::vector<MenuLine> parts;
    for (const ToolButtonDef& button : kMainButtons) parts.push_back({2, firstIcon + button.maskBit, button.menuText});
    for (const auto& [maskBit, menuText] : kToolbarLists) parts.push_back({2, firstIcon + maskBit, menuText});
    return parts;
}

void showChecks(ViewerWindow& window) {
    const PluginPrefs& prefs = *pluginPrefs;
    const Bool held = liveController->holdUpdates;
    const Int32 subSampling = liveSettings->subSampleMode;
    const Bool hasSelected = imageManager->get(viewerState.selectedBufferIndex);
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
        {fullScreen, viewerState.fullScreen},
        {viewportRendering, prefs.viewportRenderRefresh != 0},
        {darkIcons, prefs.iconStyle == 1},
        {brightIcons, prefs.iconStyle == 2},
        {compareBuffers, viewerState.abCompareOn},
        {renameBuffer, false, hasSelected},
        {removeBuffer, false, hasSelected},
        {removeAllBuffers, false, imageManager->count() > 0},
    };
    for (const auto& [id, checked, enabled] : states) window.SetMenuEntryState(id, enabled, checked);
    for (const MenuLine& part : getToolbarParts())
        window.SetMenuEntryState(part.id, true, prefs.toolbarButtons >> (part.id - firstIcon) & 1);
}

} // namespace

void buildViewerMenus(ViewerWindow& window) {
    const Bool full = &window == static_cast<ViewerWindow*>(toolbarDlg.get()) ? viewerState.toolbarDlgMenuOn
                                                                              : pluginPrefs->viewerEngineMenu;
    window.ClearMenu();
    if (full) addMenus(window, kMenus);
    std::vector<MenuLine> look(std::begin(kLookMenu), std::end(kLookMenu));
    std::ranges::copy(getToolbarParts(), std::back_inserter(look));
    addMenus(window, look);
    window.FinishMenu();
}

void updateMenuStates(ViewerWindow* window) {
    if (!window) return;
    showChecks(*window);
    const Bool isToolbar = window == toolbarDlg.get();
    const ViewerState& state = viewerState;
    window->SetMenuEntryState(showMenu, true, isToolbar ? state.toolbarDlgMenuOn : pluginPrefs->viewerEngineMenu);
    window->SetMenuEntryState(showIcons, true, isToolbar ? state.toolbarDlgIconsOn : pluginPrefs->viewerEngineIcons);
}
