#include "core/options.h"

#include "core/pluginPrefs.h"

using setting::After, setting::kNoEffect, setting::member, table::Choice;
using P = PluginPrefs;

static constexpr Vector rgb(Int32 red, Int32 green, Int32 blue) {
    return {red / 256.0, green / 256.0, blue / 256.0};
}

// clang-format off
static constexpr Choice kRenderPriorities[] = {{0, "PRIORITY_LOW"}, {1, "PRIORITY_MEDIUM"}, {2, "PRIORITY_HIGH"}};
static constexpr Choice kSliderTypes[] = {{9, "Lumora default"}, {2, "Lumora C4D like"}};
static constexpr Choice kColorGuiTypes[] = {{1, "Lumora native"}, {2, "Cinema4D native"}};
static constexpr Choice kColorInputModes[] = {{0, "RGB"}, {1, "HSV"}};
static constexpr Choice kGestures[] = {{0, "None"}, {1, "By mouse drag"}, {2, "By ALT key"}};

// In the order in which they are written. The RAM limit goes up to the machine's memory.
static constexpr setting::Row<P> kOptions[] = {
    {.field = member<&P::glSamples>, .id = 13, .reset = 32, .gadget = 13134, .look = {"OpenGL samples", "How clean the textures are that the engine draws for the host's views.", {1, 512, 1}}, .after = After::store},
    {.field = member<&P::previewSamples>, .id = 14, .reset = 64, .missing = 128, .gadget = 13133, .look = {"Preview samples", "How clean the previews of materials are: fewer samples show sooner.", {1, 512, 1}}, .after = After::store},
    {.field = member<&P::option31>, .id = 31, .reset = 0},
    {.field = member<&P::useEngineGlPreviews>, .id = 16, .reset = true, .missing = false, .gadget = 13139, .look = {"Use Lumora for OpenGL previews"}, .after = After::store},
    {.field = member<&P::texturePower>, .id = 15, .reset = 1.0, .gadget = 13135, .look = {"Texture power", "How bright the images of the host's and other renderers' materials become.", {0, 1, 0.1}}, .after = After::store},
    {.field = member<&P::bitmapGamma>, .id = 30, .reset = 2.2, .gadget = 13152, .look = {"Xbitmap gamma", "The gamma of the host's own bitmap shaders: 2.2 suits usual images.", {0.1, 8, 0.1}}, .after = After::store},
    {.field = member<&P::previewSize>, .id = 22, .reset = 0.1, .gadget = 13147, .look = {"Preview size", "The size of the ball that previews are made of, for materials with a depth.", {0.01, 1, 0.01}}, .after = After::store},
    {.field = member<&P::viewportRenderRefresh>, .id = 20, .reset = 0.0},
    {.field = member<&P::fasterViewportTextures>, .id = 142, .reset = true, .gadget = 13225, .look = {"Faster viewport textures(TEST)"}, .after = After::store},
    {.field = member<&P::textureStats>, .id = 17, .reset = true, .gadget = 13144, .look = {"Texture stats"}, .after = After::store},
    {.field = member<&P::keepStats>, .id = 41, .reset = true, .gadget = 13145, .look = {"Keep stats", kNoEffect}, .after = After::newImage},
    {.field = member<&P::gpuStats>, .id = 18, .reset = true, .gadget = 13143, .look = {"Gpu stats"}, .after = After::newImage},
    {.field = member<&P::renderStats>, .id = 19, .reset = true, .gadget = 13142, .look = {"Render stats"}, .after = After::newImage},
    {.field = member<&P::updateGeometry>, .id = 23, .reset = true, .missing = false},
    {.field = member<&P::allGeometryMovable>, .id = 55, .reset = true},
    {.field = member<&P::checkPaintTextures>, .id = 54, .reset = false},
    {.field = member<&P::autoBackup>, .id = 28, .reset = false, .gadget = 13148, .look = {"Auto backup", "Saves the picture beside the scene from time to time while it renders, as backup.png."}, .after = After::store},
    {.field = member<&P::netRenderEnabled>, .id = 34, .reset = false},
    {.field = member<&P::viewerMouseMode>, .id = 35, .reset = false},
    {.field = member<&P::backupSeconds>, .id = 27, .reset = 60, .gadget = 13149, .look = {"Backup time(sec)", "How often it is saved.", {5, 1000, 10, 60, 200}}, .after = After::store},
    {.field = member<&P::bakeCpuCores>, .id = 40, .reset = 1, .gadget = 13137, .look = {"CPU cores", {1, 1, 1}}, .after = After::store},
    {.field = member<&P::multicoreLiveViewer>, .id = 96, .reset = 0, .gadget = 13163, .look = {"Multicore for LV", kNoEffect}, .after = After::store},
    {.field = member<&P::option125>, .id = 125, .reset = 1},
    {.field = member<&P::option133>, .id = 133, .reset = 0},
    {.field = member<&P::liveRefreshMs>, .id = 25, .reset = 50, .gadget = 13150, .look = {"LV refresh time(ms)", "How often the viewer fetches the picture: raise it when the host answers slowly.", {2, 1000, 5, 5, 1000}}, .after = After::store},
    {.field = member<&P::perfTimerMs>, .id = 57, .reset = 100, .missing = 50, .gadget = 13151, .look = {"Perf. timer(ms)", {10, 1000, 5}}, .after = After::store},
    {.field = member<&P::infoBarMode>, .id = 26, .reset = 3},
    {.field = member<&P::toolbarButtons>, .id = 126, .reset = -1, .missing = 1048575},
    {.field = member<&P::iconStyle>, .id = 136, .reset = 2, .missing = 0},
    {.field = member<&P::option29>, .id = 29, .reset = ""},
    {.field = member<&P::standalonePath>, .id = 32, .reset = "lumora.exe", .missing = "", .gadget = 13154, .look = {"Lumora application", "The engine's own program, for \"Open in standalone\"."}},
    {.field = member<&P::customLutPath>, .id = 97, .reset = "", .gadget = 13158, .look = {"Custom LUTs", "A folder with colour tables, which the imager then offers."}},
    {.field = member<&P::oslScriptPath>, .id = 99, .reset = "", .gadget = 13160, .look = {"OSL scripts location", "A folder with your scripts, which the node editor then offers."}},
    {.field = member<&P::localDbPath>, .id = 85, .reset = "", .gadget = 13156, .look = {"LocalDB"}},
    {.field = member<&P::syncGeometryUpdates>, .id = 36, .reset = true, .keep = true, .gadget = 13141, .look = {"Synchronization on geo. updates"}, .after = After::store},
    {.field = member<&P::cameraMotionBlur>, .id = 39, .reset = true},
    {.field = member<&P::objectMotionBlur>, .id = 37, .reset = true},
    {.field = member<&P::vertexMotionBlur>, .id = 38, .reset = true, .missing = false},
    {.field = member<&P::showCudaErrors>, .id = 42, .reset = true, .gadget = 13146, .look = {"Show Cuda errors", "Opens the logs when a render has failed."}, .after = After::store},
    {.field = member<&P::defaultEnvColor>, .id = 43, .reset = Vector(0.6), .missing = Vector(0.7), .gadget = 13130, .look = {"Default environment color", "The light around a scene that has neither a sky nor an environment tag. Each scene has its own."}, .after = After::redrawViews},
    {.field = member<&P::safeLineColor>, .id = 134, .reset = Vector(0.2), .gadget = 13131, .look = {"Safe line"}, .after = After::redrawViews},
    {.field = member<&P::viewerBackground>, .id = 135, .reset = Vector(0.04), .gadget = 13132, .look = {"Background"}, .after = After::redrawViews},
    {.field = member<&P::luminanceMultiplier>, .id = 44, .reset = 1.0, .gadget = 13129, .look = {"Luminance multiplier", "How brightly the host's glowing materials shine.", {0.01, 100, 0.01}}, .after = After::store},
    {.field = member<&P::viewportSolo>, .id = 82, .reset = true, .gadget = 13162, .look = {"Use viewport solo", "What the host's solo mode hides is not rendered either."}, .after = After::store},
    {.field = member<&P::sharedMeshInstances>, .id = 87, .reset = true, .gadget = 13166, .look = {"Shared mesh for render instances", "Copies share one mesh, which saves much memory."}, .after = After::store},
    {.field = member<&P::glPreviewAlpha>, .id = 89, .reset = false, .gadget = 13167, .look = {"Alpha for OpenGL previews"}, .after = After::store},
    {.field = member<&P::glPreviewMode>, .id = 90, .reset = 2},
    {.field = member<&P::materialPreviews>, .id = 91, .reset = true},
    {.field = member<&P::textureCaching>, .id = 93, .reset = true, .gadget = 13140, .look = {"Use texture caching", "Keeps images in memory that did not change since the last send."}, .after = After::store},
    {.field = member<&P::checkUpdatesOnStart>, .id = 95, .reset = true},
    {.field = member<&P::renderPriority>, .id = 81, .reset = 0, .gadget = 10611, .look = {"Render priority", "Low leaves the graphics cards more time for the host.", {}, kRenderPriorities}},
    {.field = member<&P::viewerEngineIcons>, .id = 45, .reset = true},
    {.field = member<&P::viewerEngineMenu>, .id = 46, .reset = true},
    {.field = member<&P::alphaChannel>, .id = 47, .reset = 1},
    {.field = member<&P::multiThreadMaterials>, .id = 123, .reset = false, .gadget = 13227, .look = {"Multi-thread for materials", "Translates several materials at once: large scenes are sent sooner."}, .after = After::store},
    {.field = member<&P::oslHostShaders>, .id = 122, .reset = true, .gadget = 13228, .look = {"Use OSL for C4D noise/gradient (Experimental)", "The engine computes these shaders itself: sharp at any distance, and nothing is baked."}},
    {.field = member<&P::sliderType>, .id = 49, .reset = 2, .missing = 1, .gadget = 10598, .look = {"Slider type", {}, kSliderTypes}},
    {.field = member<&P::colorGuiType>, .id = 83, .reset = 1, .gadget = 10596, .look = {"Color GUI type", {}, kColorGuiTypes}},
    {.field = member<&P::colorInputMode>, .id = 140, .reset = 0, .gadget = 10597, .look = {"Color input mode", {}, kColorInputModes}},
    {.field = member<&P::option50>, .id = 50, .reset = 128},
    {.field = member<&P::outOfCore>, .id = 51, .reset = true, .gadget = 13222, .look = {"Enable out of core for texture/geometry"}, .after = After::outOfCore},
    {.field = member<&P::ramLimitGb>, .id = 52, .reset = 4.0, .gadget = 13223, .look = {"RAM usage limit [Gb]", {0, 0, 0.01}}, .after = After::outOfCore},
    {.field = member<&P::gpuHeadroomMb>, .id = 53, .reset = 512.0, .gadget = 13224, .look = {"GPU head room [Mb]", {100, 8192, 1}}, .after = After::outOfCore},
    {.field = member<&P::compareView>, .id = 132, .reset = false},
    {.field = member<&P::editControls>, .id = 80, .reset = true, .keep = true},
    {.field = member<&P::autoLoadMaterials>, .id = 58, .reset = true, .keep = true, .gadget = 13189, .look = {"Auto load materials"}, .after = After::nodeEditor},
    {.field = member<&P::previewMode>, .id = 86, .reset = 0, .keep = true},
    {.field = member<&P::gesture>, .id = 92, .reset = 2, .keep = true, .gadget = 13192, .look = {"Gesture", {}, kGestures}, .after = After::nodeEditor},
    {.field = member<&P::nodeEditorNewStyle>, .id = 138, .reset = 1, .keep = true, .gadget = 13193, .look = {"New style"}, .after = After::nodeEditor},
    {.field = member<&P::updatePreviewsOnDrag>, .id = 84, .reset = false, .keep = true, .gadget = 13191, .look = {"Update previews on drag", "The small pictures in the node editor follow a value while it is dragged."}, .after = After::nodeEditor},
    {.field = member<&P::embeddedGui>, .id = 94, .reset = true, .keep = true, .gadget = 13187, .look = {"Embedded GUI"}, .after = After::nodeEditor},
    {.field = member<&P::openImageSelection>, .id = 139, .reset = true, .keep = true, .gadget = 13188, .look = {"Open image selection"}, .after = After::nodeEditor},
    {.field = member<&P::nodePreviews>, .id = 59, .reset = true, .keep = true, .gadget = 13194, .look = {"Node previews"}, .after = After::nodeEditor},
    {.field = member<&P::sideMenu>, .id = 60, .reset = true, .keep = true, .gadget = 13185, .look = {"Side menu"}, .after = After::nodeEditor},
    {.field = member<&P::autoHideMenu>, .id = 61, .reset = true, .keep = true, .gadget = 13186, .look = {"Auto hide menu"}, .after = After::nodeEditor},
    {.field = member<&P::buttonSize>, .id = 62, .reset = 110.0, .keep = true, .gadget = 13199, .look = {"Button size", {60, 180, 1}}, .after = After::nodeEditor},
    {.field = member<&P::buttonFontSize>, .id = 63, .reset = 11.0, .keep = true, .gadget = 13198, .look = {"Button font size", {8, 20, 1}}, .after = After::nodeEditor},
    {.field = member<&P::gridVisibility>, .id = 64, .reset = 0.08, .keep = true, .gadget = 13197, .look = {"Grid visibility", {0, 1, 0.001}}, .after = After::nodeEditor},
    {.field = member<&P::nodeBackgroundColor>, .id = 65, .reset = rgb(67, 67, 67), .keep = true, .gadget = 13196, .look = {"Background"}, .after = After::nodeEditor},
    {.field = member<&P::nodeFillColor>, .id = 66, .reset = rgb(37, 37, 37), .keep = true, .gadget = 13200, .look = {"Node fill color"}, .after = After::nodeEditor},
    {.field = member<&P::nodeTextColor>, .id = 67, .reset = Vector(1.0), .keep = true, .gadget = 13201, .look = {"Node text color"}, .after = After::nodeEditor},
    {.field = member<&P::buttonFillColor>, .id = 68, .reset = rgb(153, 153, 153), .keep = true, .gadget = 13202, .look = {"Button fill color"}, .after = After::nodeEditor},
    {.field = member<&P::buttonTextColor>, .id = 69, .reset = rgb(12, 12, 12), .keep = true, .gadget = 13203, .look = {"Button text color"}, .after = After::nodeEditor},
    {.field = member<&P::materialsColor>, .id = 70, .reset = rgb(135, 64, 64), .keep = true, .gadget = 13204, .look = {"Materials"}, .after = After::nodeEditor},
    {.field = member<&P::tagsColor>, .id = 120, .reset = rgb(47, 47, 147), .keep = true, .gadget = 13205, .look = {"Tags"}, .after = After::nodeEditor},
    {.field = member<&P::objectsColor>, .id = 121, .reset = rgb(47, 47, 197), .keep = true, .gadget = 13206, .look = {"Objects"}, .after = After::nodeEditor},
    {.field = member<&P::materialLayerColor>, .id = 98, .reset = rgb(166, 78, 23), .keep = true, .gadget = 13207, .look = {"Material layer"}, .after = After::nodeEditor},
    {.field = member<&P::texturesColor>, .id = 71, .reset = rgb(47, 107, 153), .keep = true, .gadget = 13208, .look = {"Textures"}, .after = After::nodeEditor},
    {.field = member<&P::generatorsColor>, .id = 72, .reset = rgb(70, 113, 79), .keep = true, .gadget = 13209, .look = {"Generators"}, .after = After::nodeEditor},
    {.field = member<&P::mappingsColor>, .id = 73, .reset = rgb(128, 65, 82), .keep = true, .gadget = 13210, .look = {"Mappings"}, .after = After::nodeEditor},
    {.field = member<&P::transProjColor>, .id = 74, .reset = rgb(35, 46, 79), .keep = true, .gadget = 13211, .look = {"Trans/Proj."}, .after = After::nodeEditor},
    {.field = member<&P::emissionsColor>, .id = 75, .reset = rgb(103, 56, 140), .keep = true, .gadget = 13212, .look = {"Emissions"}, .after = After::nodeEditor},
    {.field = member<&P::mediumsColor>, .id = 76, .reset = rgb(56, 140, 129), .keep = true, .gadget = 13213, .look = {"Mediums"}, .after = After::nodeEditor},
    {.field = member<&P::volumeRampColor>, .id = 128, .reset = rgb(48, 132, 112), .keep = true, .gadget = 13214, .look = {"Volume ramp"}, .after = After::nodeEditor},
    {.field = member<&P::displacementsColor>, .id = 77, .reset = rgb(165, 152, 107), .keep = true, .gadget = 13215, .look = {"Displacements"}, .after = After::nodeEditor},
    {.field = member<&P::hostTexturesColor>, .id = 78, .reset = rgb(60, 22, 22), .keep = true, .gadget = 13216, .look = {"C4D textures"}, .after = After::nodeEditor},
    {.field = member<&P::othersColor>, .id = 79, .reset = rgb(60, 52, 52), .keep = true, .gadget = 13217, .look = {"Others"}, .after = After::nodeEditor},
    {.field = member<&P::groupsColor>, .id = 124, .reset = rgb(77, 77, 222), .keep = true, .gadget = 13218, .look = {"Groups"}, .after = After::nodeEditor},
    {.field = member<&P::aovColor>, .id = 127, .reset = rgb(75, 75, 93), .keep = true, .gadget = 13219, .look = {"AOV"}, .after = After::nodeEditor},
    {.field = member<&P::utilityColor>, .id = 129, .reset = rgb(112, 156, 200), .keep = true, .gadget = 13220, .look = {"Utility"}, .after = After::nodeEditor},
    {.field = member<&P::valuesColor>, .id = 141, .reset = rgb(60, 22, 122), .keep = true, .gadget = 13221, .look = {"Values"}, .after = After::nodeEditor},
    {.field = member<&P::sendStatistics>, .id = 137, .reset = false, .gadget = 13226, .look = {"Allow to send renderstats to Tavelle", kNoEffect}, .after = After::store},
};
// clang-format on

setting::Rows<PluginPrefs> optionRows() {
    return kOptions;
}

std::span<const setting::Page> optionPages() {
    static constexpr setting::Page pages[] = {
        {.id = 12000, .title = "Devices", .labelWidth = 170, .layout = "'Render priority'"}, // the devices follow
        {.id = 13116,
         .title = "C4D shaders",
         .labelWidth = 170,
         .layout = "{13118 'Use OSL for C4D noise/gradient (Experimental)' }"},
        {.id = 13001,
         .title = "Other",
         .labelWidth = 145,
         .layout = "{13003'Common' 'Preview samples' 'Preview size' 'OpenGL samples' 'Texture power' 'Xbitmap gamma' "
                   "'Backup time(sec)' 'Auto backup' } "
                   "{13004'Live viewer' {*2 'Multicore for LV' 'Render stats' 'Gpu stats' 'Texture stats' 'Keep stats' "
                   "'Show Cuda errors' } 'LV refresh time(ms)' 'Perf. timer(ms)' 'Safe line' 13132 } "
                   "{13005'Lumora GUI' 'Color GUI type' 'Color input mode' 'Slider type' } "
                   "{13006'Optimisations' 'Use viewport solo' 'Shared mesh for render instances' "
                   "'Alpha for OpenGL previews' 'Use Lumora for OpenGL previews' 'Use texture caching' "
                   "'Synchronization on geo. updates' 'Allow to send renderstats to Tavelle' "
                   "'Faster viewport textures(TEST)' 'Multi-thread for materials' }"},
        {.id = 13007,
         .title = "Paths",
         .labelWidth = 200,
         .layout = "'Lumora application' 'LocalDB' 'Custom LUTs' 'OSL scripts location'"},
        {.id = 13010,
         .title = "Env.",
         .labelWidth = 180,
         .colorWidth = 220,
         .layout = "'Luminance multiplier' 'Default environment color'"},
        {.id = 13011,
         .title = "OOC",
         .labelWidth = 180,
         .layout = "'Enable out of core for texture/geometry' 'RAM usage limit [Gb]' 'GPU head room [Mb]'"},
        {.id = 13012,
         .title = "Nodes",
         .labelWidth = 170,
         .colorWidth = 112,
         .choiceFlags = 56,
         .layout =
             "{*2 'Auto load materials' 'Update previews on drag' 'Node previews' 'New style' 'Side menu' "
             "'Auto hide menu' 'Embedded GUI' 'Open image selection' } 'Gesture' 'Button size' 'Button font size' "
             "'Grid visibility' "
             "{13014*2'Visual' 13196 'Node fill color' 'Node text color' 'Button fill color' 'Button text color' } "
             "{13015*2'Visual' 'Materials' 'Material layer' 'Textures' 'Trans/Proj.' 'Generators' 'Mappings' "
             "'Emissions' 'Mediums' 'Volume ramp' 'Displacements' 'C4D textures' 'Others' 'Tags' 'Objects' "
             "'Groups' 'AOV' 'Utility' 'Values' }"},
    };
    return pages;
}
