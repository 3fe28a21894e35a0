// The direct lighting kernel.
#include "settings/tables/looks.h"
#include "settings/tables/tables.h"

namespace setting {

// clang-format off
static constexpr Row<Settings> rows[] = {
    {.field = field<&DL::maxSamples>, .key = "maxsamples", .code = "MAXS", .id = 3003, .reset = 128, .init = 128, .pin = Pin::maxSamples, .gadget = 13326, .look = kMaxSamples},
    {.field = field<&DL::directDiffuseDepth>, .key = "difdepth", .code = "DDPT", .id = 3005, .reset = 2, .init = 2, .pin = Pin::directDiffuseDepth, .gadget = 13319,
     .look = {"Diffuse depth", "With the GI mode \"GI_DIFFUSE\", how often light may bounce between matt surfaces.", {1, 8, 1}}},
    {.field = field<&DL::directSpecularDepth>, .key = "specdepth", .code = "SPCD", .id = 3007, .reset = 5, .init = 5, .pin = Pin::directSpecularDepth, .gadget = 13320, .look = kSpecularDepth},
    {.field = field<&DL::directGlossyDepth>, .key = "glosdepth", .code = "GLSD", .id = 3006, .reset = 2, .init = 2, .pin = Pin::directGlossyDepth, .gadget = 13321,
     .look = {"Glossy depth", "How often light may bounce between surfaces with blurred reflections.", {0, 1024, 1, 0, 32}}},
    {.field = field<&DL::aoDistance>, .key = "aodist", .code = "AODS", .id = 3002, .reset = 3.0, .init = 3.0, .missing = 5.0, .pin = Pin::aoDistance, .gadget = 13322,
     .look = {"AO distance", "How near things must be to darken each other, in metres: set it to the size of a room's furniture, not of the room.", {0, 1024, 0.1, 0.01, 10}}},
    {.field = field<&DL::filterSize>, .key = "fsize", .code = "FSIZ", .id = 3008, .reset = 1.2, .init = 1.2, .pin = Pin::filterSize, .gadget = 13327, .look = kFilterSize},
    {.field = field<&DL::pathTerminationPower>, .key = "ptermpower", .code = "PTRM", .id = 3014, .reset = 0.3, .init = 0.3, .pin = Pin::pathTerminationPower, .gadget = 13334, .look = kPathTermPower},
    {.field = field<&DL::rayEpsilon>, .key = "rayeps", .code = "REPS", .id = 3009, .reset = 0.001, .init = 0.0001, .missing = 0.0001, .pin = Pin::rayEpsilon, .gadget = 13324, .look = kRayEpsilon},
    {.field = field<&DL::maxSubdivisionLevel>, .code = "MSLV", .id = 3111, .reset = 10, .init = 10, .pin = Pin::maxSubdivisionLevel, .gadget = 13328, .look = kMaxSubdivisionLevel},
    {.field = field<&DL::alphaShadows>, .key = "alphashadow", .code = "ASHD", .id = 3013, .reset = true, .init = true, .pin = Pin::alphaShadows, .gadget = 13331, .look = kAlphaShadows},
    {.field = field<&DL::alphaChannel>, .key = "alphachan", .code = "ACHN", .id = 3004, .reset = false, .init = false, .pin = Pin::alphaChannel, .gadget = 13329, .look = kAlphaChannel},
    {.field = field<&DL::nestedDielectrics>, .code = "NDIE", .id = 3191, .reset = true, .pin = Pin::nestedDielectrics, .gadget = 13332, .look = kNestedDielectrics},
    {.field = field<&DL::keepEnvironment>, .key = "keepenv", .code = "KENV", .id = 3010, .reset = false, .init = true, .pin = Pin::keepEnvironment, .gadget = 13330, .look = kKeepEnvironment},
    {.field = field<&DL::irradianceMode>, .code = "IRDM", .id = 3146, .reset = false, .init = false, .pin = Pin::irradianceMode, .gadget = 13333, .look = kIrradianceMode},
    {.field = field<&DL::coherentRatio>, .key = "coherent", .code = "COHE", .id = 3017, .reset = 0.0, .pin = Pin::coherentRatio, .gadget = 13336, .look = kCoherentRatio},
    {.field = field<&DL::staticNoise>, .key = "snoise", .code = "SNOI", .id = 3016, .reset = false, .init = false, .pin = Pin::staticNoise, .gadget = 13338, .look = kStaticNoise},
    {.field = field<&DL::maxTileSamples>, .key = "mtSamples", .code = "MTSP", .id = 3020, .stored = Stored::real, .reset = 32, .init = 32.0, .pin = Pin::maxTileSamples, .gadget = 13340, .look = kMaxTileSamples},
    {.field = field<&DL::parallelSamples>, .key = "PSamples", .code = "PSMP", .id = 3019, .stored = Stored::real, .reset = 16, .init = 16.0, .pin = Pin::parallelSamples, .gadget = 13339, .look = kParallelSamples},
    {.field = field<&DL::maxOverlappingVolumes>, .code = "MXOV", .id = 3023, .stored = Stored::real, .reset = 4, .init = 4, .pin = Pin::maxOverlappingVolumes, .gadget = 13325, .look = kMaxOverlapVolumes},
    {.field = field<&Settings::whiteLightSpectrum>, .code = "WSPC", .id = 3122, .stored = Stored::boolean, .reset = 1, .missing = 0, .pin = Pin::whiteLightSpectrum, .conversion = Conversion::oneMinus, .gadget = 13373, .look = kWhiteLightSpectrum},
    {.field = field<&Pt::deepRenderPasses>, .code = "DEPP", .id = 3186, .reset = false, .init = false, .pin = Pin::deepRenderPasses, .gadget = 13376, .look = kDeepRenderPasses},
    {.field = field<&Pt::deepImage>, .code = "DEEP", .id = 3185, .reset = false, .init = false, .pin = Pin::deepImage, .gadget = 13375, .look = kDeepImage, .opens = 13052},
    {.field = field<&Pt::depthTolerance>, .code = "DPDT", .id = 3188, .reset = 0.05, .init = 0.05, .pin = Pin::depthTolerance, .gadget = 13378, .look = kDepthTolerance},
    {.field = field<&Pt::maxDepthSamples>, .code = "DPMS", .id = 3187, .reset = 8, .init = 8, .pin = Pin::maxDepthSamples, .gadget = 13377, .look = kMaxDepthSamples},
    {.field = field<&DL::aiLight>, .code = "AILG", .id = 3151, .reset = false, .init = false, .pin = Pin::aiLight, .gadget = 13343, .look = kAILight, .opens = 13050},
    {.field = field<&DL::aiLightUpdate>, .code = "AILU", .id = 3152, .reset = true, .init = true, .pin = Pin::aiLightUpdate, .gadget = 13344, .look = kAILightUpdate},
    {.field = field<&DL::lightIdsAction>, .code = "LIDA", .id = 3155, .reset = 0, .init = 0, .pin = Pin::lightIdsAction, .conversion = Conversion::oneMinus, .gadget = 13346, .look = kLightIDsAction},
    {.field = field<&DL::minimizeNetTraffic>, .code = "MNTR", .id = 3021, .reset = true, .init = true, .pin = Pin::minimizeNetTraffic, .gadget = 13341, .look = kMinimizeNetTraffic},
    {.field = field<&Settings::toonShadowAmbient>, .key = "tShdAmb", .id = 3145, .reset = Vector(0.5), .pin = Pin::toonShadowAmbient, .gadget = 13302, .look = kToonShadowAmbient},
    {.field = field<&DL::lightIdMask>, .code = "LID", .id = 3156, .reset = 0, .pin = Pin::lightIdMask, .gadget = 13347, .look = kLightIDs},
    {.field = field<&DL::lightPassMask>, .code = "LLI", .id = 3500, .reset = 0, .pin = Pin::lightPassMask, .gadget = 13357, .look = kLightLinkingInvert},
    {.field = field<&DL::compatibilityVersion>, .code = "COMP", .id = 3124, .reset = 12000007, .attribute = Attribute::compatibilityVersion, .gadget = 13379, .look = kCompatibilityMode},
    {.field = field<&DL::giMode>, .key = "gimod", .code = "GMOD", .id = 3012, .reset = 1, .init = 1, .pin = Pin::giMode, .conversion = Conversion::giMode, .gadget = 13335,
     .look = {"GI mode", "What lights the places that no lamp reaches: nothing, an even grey that is darker in corners, or light from the surfaces around.", {}, kGiModes}},
    {.field = field<&DL::adaptiveSampling>, .code = "ASMP", .id = 3140, .init = false, .missing = false, .pin = Pin::adaptiveSampling, .gadget = 13367, .look = kAdaptiveSampling, .opens = 13051},
    {.field = field<&DL::noiseThreshold>, .code = "ASTR", .id = 3141, .reset = 0.03, .init = 0.03, .pin = Pin::noiseThreshold, .when = "ASMP", .gadget = 13368, .look = kNoiseThreshold},
    {.field = field<&DL::minAdaptiveSamples>, .code = "AMIN", .id = 3143, .reset = 256, .init = 256, .pin = Pin::minAdaptiveSamples, .when = "ASMP", .gadget = 13370, .look = kMinSamples},
    {.field = field<&DL::expectedExposure>, .code = "ASEX", .id = 3142, .reset = 0.0, .init = 1.0, .pin = Pin::expectedExposure, .when = "ASMP", .gadget = 13369, .look = kExpectedExposure},
    {.field = field<&DL::groupPixels>, .code = "ASPX", .id = 3144, .reset = 1, .init = 1, .pin = Pin::groupPixels, .conversion = Conversion::plusOne, .when = "ASMP", .gadget = 13371, .look = kGroupPixels},
    {.field = field<&DL::volumeStepLength>, .key = "volsteplen", .code = "VSTL", .reset = 4.0},
    {.field = field<&DL::aiLightStrength>, .code = "AILS", .id = 3153, .reset = 0.8, .init = 0.8, .gadget = 13345,
     .look = {"AI light strength", kNoEffect, {0, 1, 0.01}}},
    {.field = field<&DL::OLDV>, .code = "OLDV", .id = 3154, .reset = true, .gadget = 13372},
    {.field = field<&DL::UOCP>, .code = "UOCP", .id = 3123, .reset = true, .gadget = 13374},
};
// clang-format on

const Rows<Settings> directLight = rows;

} // namespace setting
