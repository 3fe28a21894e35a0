// The path tracing kernel, with the deep images of every kernel.
#include "settings/tables/looks.h"
#include "settings/tables/tables.h"

namespace setting {

// clang-format off
static constexpr Row<Settings> rows[] = {
    {.field = field<&Pt::maxSamples>, .key = "maxsamples", .code = "MAXS", .id = 3063, .reset = 1000, .init = 16000, .missing = 64000, .pin = Pin::maxSamples, .gadget = 13389, .look = kMaxSamples},
    {.field = field<&Pt::diffuseDepth>, .key = "diffusedepth", .code = "DDPT", .id = 3060, .reset = 8, .init = 16, .pin = Pin::diffuseDepth, .gadget = 13382, .look = kDiffuseDepth},
    {.field = field<&Pt::glossyDepth>, .key = "glossydepth", .code = "GLSD", .id = 3069, .reset = 24, .init = 16, .pin = Pin::glossyDepth, .gadget = 13383, .look = kSpecularDepth},
    {.field = field<&Pt::scatterDepth>, .code = "SCDP", .id = 3184, .reset = 8, .pin = Pin::scatterDepth, .gadget = 13385, .look = kScatterDepth},
    {.field = field<&Pt::maxOverlappingVolumes>, .code = "MXOV", .id = 3079, .reset = 4, .pin = Pin::maxOverlappingVolumes, .gadget = 13386, .look = kMaxOverlapVolumes},
    {.field = field<&Settings::whiteLightSpectrum>, .code = "WSPC", .id = 3122, .stored = Stored::boolean, .pin = Pin::whiteLightSpectrum, .conversion = Conversion::oneMinus, .gadget = 13436, .look = kWhiteLightSpectrum, .shared = true},
    {.field = field<&Pt::deepRenderPasses>, .code = "DEPP", .id = 3186, .pin = Pin::deepRenderPasses, .gadget = 13439, .look = kDeepRenderPasses, .shared = true},
    {.field = field<&Pt::deepImage>, .code = "DEEP", .id = 3185, .pin = Pin::deepImage, .gadget = 13438, .look = kDeepImage, .opens = 13055, .shared = true},
    {.field = field<&Pt::depthTolerance>, .code = "DPDT", .id = 3188, .pin = Pin::depthTolerance, .gadget = 13441, .look = kDepthTolerance, .shared = true},
    {.field = field<&Pt::maxDepthSamples>, .code = "DPMS", .id = 3187, .pin = Pin::maxDepthSamples, .gadget = 13440, .look = kMaxDepthSamples, .shared = true},
    {.field = field<&Pt::filterSize>, .key = "fsize", .code = "FSIZ", .id = 3064, .reset = 1.2, .init = 1.2, .pin = Pin::filterSize, .gadget = 13390, .look = kFilterSize},
    {.field = field<&Pt::pathTerminationPower>, .key = "ptermpower", .code = "PTRM", .id = 3071, .reset = 0.3, .init = 0.3, .pin = Pin::pathTerminationPower, .gadget = 13387, .look = kPathTermPower},
    {.field = field<&Pt::rayEpsilon>, .key = "rayeps", .code = "REPS", .id = 3062, .reset = 0.0001, .init = 0.0001, .missing = 0.1, .pin = Pin::rayEpsilon, .gadget = 13388, .look = kRayEpsilon},
    {.field = field<&Pt::maxSubdivisionLevel>, .code = "MSLV", .id = 3113, .stored = Stored::real, .reset = 10, .init = 10, .pin = Pin::maxSubdivisionLevel, .gadget = 13398, .look = kMaxSubdivisionLevel},
    {.field = field<&Pt::causticBlur>, .key = "caustBlur", .code = "CBLR", .id = 3068, .reset = 0.0, .init = 0.02, .missing = 0.02, .pin = Pin::causticBlur, .gadget = 13394, .look = kCausticBlur},
    {.field = field<&Pt::giClamp>, .key = "giclamp", .code = "GICL", .id = 3070, .reset = 1e6, .init = 1e6, .pin = Pin::giClamp, .gadget = 13395, .look = kGIClamp},
    {.field = field<&Pt::alphaShadows>, .key = "alphashadow", .code = "ASHD", .id = 3065, .reset = true, .init = true, .pin = Pin::alphaShadows, .gadget = 13391, .look = kAlphaShadows},
    {.field = field<&Pt::alphaChannel>, .key = "alphachan", .code = "ACHN", .id = 3066, .reset = false, .init = false, .pin = Pin::alphaChannel, .gadget = 13392, .look = kAlphaChannel},
    {.field = field<&Pt::nestedDielectrics>, .key = "nestDie", .code = "NDIE", .id = 3112, .reset = true, .pin = Pin::nestedDielectrics, .gadget = 13396, .look = kNestedDielectrics},
    {.field = field<&Pt::keepEnvironment>, .key = "keepenv", .code = "KENV", .id = 3067, .reset = false, .init = true, .pin = Pin::keepEnvironment, .gadget = 13393, .look = kKeepEnvironment},
    {.field = field<&Pt::irradianceMode>, .code = "IRDM", .id = 3135, .reset = false, .init = false, .pin = Pin::irradianceMode, .gadget = 13397, .look = kIrradianceMode},
    {.field = field<&Pt::coherentRatio>, .key = "coherent", .code = "COHE", .id = 3074, .reset = 0.0, .pin = Pin::coherentRatio, .gadget = 13399, .look = kCoherentRatio},
    {.field = field<&Pt::staticNoise>, .key = "snoise", .code = "SNOI", .id = 3073, .reset = false, .pin = Pin::staticNoise, .gadget = 13400, .look = kStaticNoise},
    {.field = field<&Pt::aiLight>, .code = "AILG", .id = 3170, .reset = false, .pin = Pin::aiLight, .gadget = 13406, .look = kAILight, .opens = 13053},
    {.field = field<&Pt::aiLightUpdate>, .code = "AILU", .id = 3171, .reset = true, .pin = Pin::aiLightUpdate, .gadget = 13407, .look = kAILightUpdate},
    {.field = field<&Pt::lightIdsAction>, .code = "LIDA", .id = 3173, .reset = 0, .pin = Pin::lightIdsAction, .conversion = Conversion::oneMinus, .gadget = 13409, .look = kLightIDsAction},
    {.field = field<&Pt::lightIdMask>, .code = "LID", .id = 3174, .reset = 0, .pin = Pin::lightIdMask, .gadget = 13410, .look = kLightIDs},
    {.field = field<&Pt::lightPassMask>, .code = "LLI", .id = 3510, .reset = 0, .pin = Pin::lightPassMask, .gadget = 13420, .look = kLightLinkingInvert},
    {.field = field<&Pt::maxTileSamples>, .key = "mtSamples", .code = "MTSP", .id = 3077, .stored = Stored::real, .reset = 32, .init = 32.0, .pin = Pin::maxTileSamples, .gadget = 13403, .look = kMaxTileSamples},
    {.field = field<&Pt::parallelSamples>, .key = "PSamples", .code = "PSMP", .id = 3076, .stored = Stored::real, .reset = 16, .init = 16.0, .pin = Pin::parallelSamples, .gadget = 13402, .look = kParallelSamples},
    {.field = field<&Pt::minimizeNetTraffic>, .code = "MNTR", .id = 3078, .reset = true, .init = true, .pin = Pin::minimizeNetTraffic, .gadget = 13404, .look = kMinimizeNetTraffic},
    {.field = field<&Settings::toonShadowAmbient>, .key = "tShdAmb", .id = 3145, .pin = Pin::toonShadowAmbient, .gadget = 13303, .look = kToonShadowAmbient, .shared = true},
    {.field = field<&Pt::adaptiveSampling>, .code = "ASMP", .id = 3130, .reset = false, .init = false, .pin = Pin::adaptiveSampling, .gadget = 13430, .look = kAdaptiveSampling, .opens = 13054},
    {.field = field<&Pt::noiseThreshold>, .code = "ASTR", .id = 3131, .reset = 0.03, .init = 0.03, .pin = Pin::noiseThreshold, .when = "ASMP", .gadget = 13431, .look = kNoiseThreshold},
    {.field = field<&Pt::minAdaptiveSamples>, .code = "AMIN", .id = 3133, .reset = 256, .init = 256, .pin = Pin::minAdaptiveSamples, .when = "ASMP", .gadget = 13433, .look = kMinSamples},
    {.field = field<&Pt::expectedExposure>, .code = "ASEX", .id = 3132, .reset = 0.0, .init = 1.0, .pin = Pin::expectedExposure, .when = "ASMP", .gadget = 13432, .look = kExpectedExposure},
    {.field = field<&Pt::groupPixels>, .code = "ASPX", .id = 3134, .reset = 1, .init = 1, .pin = Pin::groupPixels, .conversion = Conversion::plusOne, .when = "ASMP", .gadget = 13434, .look = kGroupPixels},
    {.field = field<&DL::OLDV>, .code = "OLDV", .id = 3154, .gadget = 13435, .shared = true},
    {.field = field<&DL::UOCP>, .code = "UOCP", .id = 3123, .gadget = 13437, .shared = true},
    {.field = field<&DL::compatibilityVersion>, .code = "COMP", .id = 3124, .gadget = 13442, .look = kCompatibilityMode, .shared = true},
    {.field = field<&Pt::volumeStepLength>, .key = "volsteplen", .code = "VSTL", .reset = 4.0},
    {.field = field<&Pt::ARGH>, .code = "ARGH"},
};
// clang-format on

const Rows<Settings> pathTracing = rows;

} // namespace setting
