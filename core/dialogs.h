// The module's windows: each has one instance, and none while it was not opened.
#pragma once

#include "c4d/types.h"

#include <memory>

class BaseDocument;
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

void setWindowsDocument(BaseDocument* document); // whose materials and textures the open windows list

// Windows that are made when they are first shown.
void openLightManager();
void openAovManager();
void showHelpPage(const String& page, const String& extra);
void showHelpTopic(Int32 pluginId);
void closeHelp();
