// The application options of the module.
#pragma once

#include "c4d.h"
#include "core/kept.h"

#include <array>
#include <atomic>
#include <memory>
#include <vector>

// Plain members are written on the GUI thread and change only while nothing else works; the atomic ones are polled by
// the module's threads and the engine's callbacks.
struct PluginPrefs {
    // ---- Previews and textures
    Bool useEngineGlPreviews = false, glPreviewAlpha = false, materialPreviews = false, fasterViewportTextures = false;
    Bool textureCaching = false, oslHostShaders = false, multiThreadMaterials = false, showCudaErrors = false;
    Int32 glPreviewMode = 0, glSamples = 0, previewSamples = 0, bakeCpuCores = 0;
    std::atomic<Int32> previewMode = 0; // how the viewer shows material previews; never restored
    Float texturePower = 0, previewSize = 0, bitmapGamma = 0, luminanceMultiplier = 0;

    // ---- Live viewer
    Bool viewerMouseMode = false, viewerEngineIcons = false, viewerEngineMenu = false, compareView = false;
    Bool textureStats = false, gpuStats = false, renderStats = false, keepStats = false, autoBackup = false;
    Int32 perfTimerMs = 0, infoBarMode = 0, backupSeconds = 0, alphaChannel = 0, multicoreLiveViewer = 0;
    Int32 iconStyle = 0;      // 1 darker, 2 brighter
    Int32 toolbarButtons = 0; // a bit for each button
    std::atomic<Int32> liveRefreshMs = 0;
    std::atomic<Float> viewportRenderRefresh = 0; // rendering into the host's viewport; 0: off
    Vector safeLineColor, viewerBackground;

    // ---- Scene
    Bool sharedMeshInstances = false, syncGeometryUpdates = false, viewportSolo = false, updateGeometry = false;
    Bool checkPaintTextures = false, allGeometryMovable = false;
    Bool objectMotionBlur = false, vertexMotionBlur = false, cameraMotionBlur = false;
    Vector defaultEnvColor;

    // ---- Devices, network, start
    Bool netRenderEnabled = false, outOfCore = false, checkUpdatesOnStart = false, sendStatistics = false;
    Int32 renderPriority = 0;
    Float ramLimitGb = 0, gpuHeadroomMb = 0;

    // ---- Controls
    Int32 sliderType = 0;     // bits: 2 as the host's, 9 the module's own
    Int32 colorGuiType = 0;   // 1 the module's own, 2 the host's
    Int32 colorInputMode = 0; // 0 RGB, 1 HSV

    // ---- Node editor
    Bool sideMenu = false, autoHideMenu = false, nodePreviews = false, autoLoadMaterials = false, editControls = false;
    Bool updatePreviewsOnDrag = false, embeddedGui = false, openImageSelection = false;
    Int32 gesture = 0; // splicing a box into a wire: 0 never, 1 by dragging, 2 with Alt
    Int32 nodeEditorNewStyle = 0;
    Float gridVisibility = 0, buttonSize = 0, buttonFontSize = 0;
    Vector nodeBackgroundColor, nodeFillColor, nodeTextColor, buttonFillColor, buttonTextColor;
    Vector materialsColor, materialLayerColor, texturesColor, generatorsColor, mappingsColor, transProjColor;
    Vector displacementsColor, groupsColor, emissionsColor, mediumsColor, hostTexturesColor, othersColor, aovColor;
    Vector volumeRampColor, utilityColor, valuesColor, tagsColor, objectsColor;
    Vector spareNodeColor{0.21875, 0.3125, 0.5}; // of OSL nodes; not stored

    // ---- Files and folders
    static constexpr Int32 kTexturePathCount = 15;
    String standalonePath, localDbPath, customLutPath, oslScriptPath;
    std::array<String, kTexturePathCount> texturePaths; // an empty one is a free place

    // ---- Stored for others; nothing reads them here
    Int32 option31 = 0, option50 = 0, option125 = 0, option133 = 0;
    String option29;

    BaseContainer nodeSearchOptions;
    BaseContainer ocioOptions; // entries of OcioOption

    PluginPrefs(); // every option at its default
};

enum OcioOption : Int32 {
    ocioConfigFile = 1,   // String
    ocioIntermediate = 2, // Int32: 0 linear sRGB, 1 ACES2065-1
    ocioStored3 = 3,
    ocioIntermediateName = 4,
    ocioUseOtherFile = 5, // Bool: that file instead of the environment variable OCIO
    ocioLabel = 6,
    ocioAutomatic = 7, // the intermediate colour space is guessed
};

extern Kept<PluginPrefs> pluginPrefs;

// From and to the host's store for plug-ins; writing also updates the preference file. Reading false: nothing is
// stored.
Bool readPluginPrefs(PluginPrefs& prefs);
Bool writePluginPrefs(PluginPrefs& prefs);

// Switches of the engine's own preferences.
Bool getAppPreference352(); // ray tracing in hardware
Bool getAppPreference433(); // AOV outputs composited on the GPU
