// The info channel kernel.
#include "catalogues/sentences.h"
#include "settings/tables/looks.h"
#include "settings/tables/tables.h"

namespace setting {

// clang-format off
static constexpr Row<Settings> rows[] = {
    {.field = field<&Ic::infoChannelType>, .key = "type", .code = "TYPE", .id = 3025, .reset = 1, .init = 1, .missing = 6, .pin = Pin::infoChannelType, .gadget = 13573,
     .look = {"Type", "The fact that the picture shows in place of light.", {}, kInfoChannels}},
    {.field = field<&Ic::maxSamples>, .key = "maxsamples", .code = "MAXS", .id = 3024, .reset = 128, .init = 128, .pin = Pin::maxSamples, .gadget = 13575,
     .look = {"Max samples", "How often each pixel is measured: a few are enough here, for smooth edges.", {1, 1e6, 10, 1, 16000, true}}},
    {.field = field<&Ic::alphaChannel>, .key = "achannel", .code = "ACHN", .id = 3026, .reset = false, .init = false, .missing = true, .pin = Pin::alphaChannel, .gadget = 13578, .look = kAlphaChannel},
    {.field = field<&Ic::samplingMode>, .key = "enraydist", .code = "RAYD", .id = 3031, .reset = 0, .init = 0, .pin = Pin::samplingMode, .gadget = 13574,
     .look = {"Sampling mode", "\"Distributed\" also blurs what moves or is out of focus. The others keep it sharp, the last one even without smooth edges.", {}, kSamplingModes}},
    {.field = field<&Ic::highlightBackfaces>, .key = "wirebacklght", .code = "WRBL", .id = 3033, .reset = false, .init = false, .pin = Pin::highlightBackfaces, .gadget = 13586,
     .look = {"Wireframe backface highlighting", "Shows the backs of polygons in another colour, to find those that are turned around."}},
    {.field = field<&Ic::bump>, .key = "bumpnormal", .code = "BMNR", .id = 3032, .reset = false, .init = false, .pin = Pin::bump, .gadget = 13585,
     .look = {"Bump and normal mapping", "Ambient occlusion and wireframe show the bumps of materials too, as the shading normals always do."}},
    {.field = field<&Ic::aoDistance>, .key = "aodist", .code = "AODS", .id = 3034, .missing = 3.0, .pin = Pin::aoDistance, .gadget = 13587,
     .look = {"AO distance", "How near things must be to darken each other, in metres.", {0.01, 1024, 0.1, 0, 0, true}}},
    {.field = field<&Ic::filterSize>, .key = "fsize", .code = "FSIZ", .id = 3030, .reset = 1.2, .init = 1.2, .pin = Pin::filterSize, .gadget = 13576,
     .look = {"Filter size", "Blends each pixel with those around it: smaller keeps ids and depths apart.", {0, 8, 0.01}}},
    {.field = field<&Ic::uvMax>, .key = "uvmax", .code = "UVMX", .id = 3028, .reset = 1.0, .init = 1.0, .pin = Pin::uvMax, .gadget = 13581,
     .look = {"UV max", says(Lumora::Pin::uvMax), {1e-5, 1000, 0.001, 0, 0, true}}},
    {.field = field<&Ic::uvSet>, .key = "uvset", .code = "UVST", .id = 3037, .reset = 1, .init = 1.0, .pin = Pin::uvSet, .gadget = 13582,
     .look = {"UV coord. selection", "Which of the object's texture coordinates shows.", {1, 3, 1}}},
    {.field = field<&Ic::rayEpsilon>, .key = "rayeps", .code = "REPS", .id = 3027, .reset = 0.001, .init = 0.0001, .pin = Pin::rayEpsilon, .gadget = 13579, .look = kRayEpsilon},
    {.field = field<&Ic::opacityThreshold>, .code = "OPTR", .id = 3121, .reset = 1.0, .init = 1.0, .pin = Pin::opacity, .gadget = 13580,
     .look = {"Opacity threshold", "What is less opaque than this is left out, and the rest counts as solid, so that leaves have their shape in these channels. At 1 what is half there shows half.", {0, 1, 0.01}}},
    {.field = field<&Ic::zDepthMax>, .key = "zdepth", .code = "ZDPT", .id = 3029, .reset = 5.0, .init = 5.0, .pin = Pin::zDepthMax, .gadget = 13577,
     .look = {"Z-depth max", says(Lumora::Pin::zDepthMax), {0.0001, 1e5, 0.001, 0.0001, 1000, true}}},
    {.field = field<&Ic::maxSpeed>, .key = "maxspd", .code = "MSPD", .id = 3035, .reset = 1.0, .init = 1.0, .missing = 5.0, .pin = Pin::maxSpeed, .gadget = 13583,
     .look = {"Max speed", "The speed that shows as full colour, in pixels while the shutter is open. No movement is grey.", {0.0001, 10000, 0.001}}},
    {.field = field<&Ic::minimizeNetTraffic>, .code = "MNTR", .id = 3120, .reset = true, .init = true, .pin = Pin::minimizeNetTraffic, .gadget = 13591, .look = kMinimizeNetTraffic},
    {.field = field<&Ic::parallelSamples>, .key = "PSamples", .code = "PSMP", .id = 3038, .reset = 16, .init = 16, .gadget = 13589, .look = {"Parallel samples", kNoEffect, kParallelSamples.range}},
    {.field = field<&Ic::maxTileSamples>, .key = "mtSamples", .code = "MTSP", .id = 3039, .reset = 32, .init = 32, .gadget = 13590, .look = {"Max tile samples", kNoEffect, kMaxTileSamples.range}},
    {.field = field<&Ic::aoAlphaShadows>, .key = "aoshdw", .code = "AOSH", .id = 3036, .reset = false, .init = false, .gadget = 13588, .look = {"AO alpha shadows", kNoEffect}},
};
// clang-format on

const Rows<Settings> infoChannels = rows;

} // namespace setting
