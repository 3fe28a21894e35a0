// What belongs to no kernel: the viewer, the export window, and the switches that serve the whole module.
#include "core/bakeSettings.h"
#include "core/log.h"
#include "settings/tables/tables.h"

namespace setting {

// clang-format off
static constexpr table::Choice kBakeSizes[] = {{64, "64x64"}, {128, "128x128"}, {256, "256x256"}, {512, "512x512"}, {1024, "1024x1024"}, {2048, "2048x2048"}, {4096, "4096x4096"}, {8192, "8192x8192"}};

static constexpr Row<Settings> generalRows[] = {
    {.field = field<&Settings::lockRes>, .key = "lockRes", .code = "LCKR", .id = 3226, .reset = false},
    {.field = field<&Settings::subSampleMode>, .code = "SMPL", .id = 3228, .reset = 1},
    {.field = field<&Settings::viewZoom>, .code = "CSCL", .id = 3330, .reset = 1.0},
    {.field = field<&rndTexEnable>, .key = "rndTexEnable", .code = "RNTX", .id = 3216, .missing = true, .gadget = 13126,
     .look = {"Enable C4D shader baking", "The host's own shaders become images for the engine. Off, materials lose those that it does not know."}, .opens = 13117},
    {.field = field<&rndTexHdr>, .key = "rndTexHdr", .code = "RNTH", .id = 3223, .missing = false, .gadget = 13124,
     .look = {"Float texture for standart slots (Consumes 4x memory)", "Keeps brightness above white and fine steps in baked colours."}},
    {.field = field<&rndTexHdrDisp>, .key = "rndTexHdrDisp", .code = "RTHD", .id = 3224, .missing = true, .gadget = 13125,
     .look = {"Float texture for displacement (Consumes 4x memory)", "Keeps fine steps of height, without which displaced surfaces show terraces."}},
    {.field = field<&shdTextSize>, .key = "shdTextSize", .code = "SHTS", .id = 3217, .missing = 128, .gadget = 13123,
     .look = {"Render size", "Edge length of the images: raise it when a baked shader looks blurred.", {}, kBakeSizes, true}},
    {.field = field<&logMask>, .id = 3215, .missing = 0},
    {.field = field<&Settings::settingsWindowFlag>, .id = 3201, .reset = false},
};
static constexpr Row<Settings> displayRows[] = {
    {.field = field<&Settings::bufferType>, .id = 3229, .reset = 1},
    {.field = field<&Settings::colorSpace>, .id = 3530, .reset = 2, .missing = 1},
    {.field = field<&Settings::exportOpenStandalone>, .id = 3531, .reset = true},
    {.field = field<&Settings::exportUseRenderSettings>, .id = 3533, .reset = true},
    {.field = field<&Settings::envClr>, .key = "envClr", .id = 3190, .reset = Vector(0.9), .gadget = 13130,
     .look = {"Default environment color", "The light around a scene that has neither a sky nor an environment tag."}},
    {.field = field<&Settings::exportPackageFile>, .id = 3534, .reset = ""},
    {.field = field<&Settings::exportImageFile>, .id = 3535, .reset = ""},
};
// clang-format on

const Rows<Settings> general = generalRows;
const Rows<Settings> display = displayRows;

} // namespace setting
