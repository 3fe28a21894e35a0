// The module's windows: each has one instance, and none while it was not opened. Defined in module/windows.cpp.
#pragma once

#include "c4d.h"

#include <memory>

class GeDialog;
class String;
class ExportDialog;
class HelpDialog;
class LayerDialog;
class LightManagerDialog;
class NodeEditorDialog;
class OslCodeDialog;
class RenderAovManager;
class RenderDialog;
class SettingsDialog;
class TextureDialog;
class ToolbarDialog;
class VersionDialog;

// The host keeps place and size of each window under these two numbers, and brings it back with a saved layout.
constexpr Int32 kWindowPlugin = 1029499;
enum WindowId : Int32 {
    settingsWindow = 10107,
    aovManagerWindow = 11982,
    colorChooserWindow = 11983,
    lightManagerWindow = 11984,
    textureListWindow = 11985,
    nodeSearchWindow = 11987,
    versionWindow = 11988,
    helpWindow = 11989,
    oslEditorWindow = 11990,
    exportWindow = 11991,
    toolbarWindow = 11992,
    textureManagerWindow = 11994,
    listWindow = 11995, // the small lists that a window asks with
    nodeEditorWindow = 11998,
    viewerWindow = 11999,
};

// Shared, so that a window can stay alive until its own handler has returned.
extern std::shared_ptr<RenderDialog> renderDlg; // the live viewer
extern std::shared_ptr<ToolbarDialog> toolbarDlg;
extern std::shared_ptr<NodeEditorDialog> g_nodeEditorDialog;
extern std::shared_ptr<SettingsDialog> settingsDlg;
extern std::shared_ptr<TextureDialog> textureDlg;
extern std::shared_ptr<LayerDialog> layerDlg;
extern std::shared_ptr<VersionDialog> versionDlg;
extern std::shared_ptr<OslCodeDialog> oslCodeDlg;
extern std::shared_ptr<LightManagerDialog> lightMngrDlg;
extern std::shared_ptr<RenderAovManager> renderAovManagerDlg;
extern std::shared_ptr<HelpDialog> helpDlg;
extern std::shared_ptr<ExportDialog> exportDlg;

// Makes the window when there is none and shows it; null: there is no such window, or it cannot open now. The viewer
// and its toolbar have functions of their own. Without a size it opens with its usual one.
GeDialog* openWindow(WindowId id, Int32 width = 0, Int32 height = 0);
void closeWindow(WindowId id);
void closeAllWindows(); // but for those two
Bool openRenderDialog();
void closeRenderDialog();
Bool openToolbarDialog();
void closeLumoraDialog(); // the toolbar
Bool InitFromRestoreLayout();

// ---- What buttons and menus ask of tools/
Bool openIvexExportDialog();
Bool openImageSaverDialog();
Bool exportAnimatedIVEX(const String& path);     // returns when the package is written, and ends the host
Bool openAnimatedIvexExport(const String& path); // in the export window, while the user works on

// ---- And of documents/
void doVersionConvertion(BaseDocument* document, Int32 version, const BaseContainer& settings); // converted before
void markMaterials();
void processCopyMessages(const DocumentInfoData& info, BaseDocument* document);
void processPasteMessages(const DocumentInfoData& info, BaseDocument* document);
void saveProject(); // with its files, in a folder of its own
void loadStandaloneScene();
void exportStandaloneScene(const String& suffix);
void editInStandalone(const String& file); // empty: the present scene
void showInNodeGraphWindow();
void newCloudRenderTask();

void showHelpPage(const String& page, const String& webPage);
void showHelpTopic(Int32 pluginId);
