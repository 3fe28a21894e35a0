// The photon tracing kernel.
#include "settings/tables/looks.h"
#include "settings/tables/tables.h"

namespace setting {

// clang-format off
static constexpr Row<Settings> rows[] = {
    {.field = field<&Ph::maxSamples>, .code = "MAXS", .id = 3904, .reset = 1000, .init = 16000, .missing = 64000, .pin = Pin::maxSamples, .gadget = 13452, .look = kMaxSamples},
    {.field = field<&Ph::diffuseDepth>, .code = "DDPT", .id = 3900, .reset = 8, .init = 16, .pin = Pin::diffuseDepth, .gadget = 13445, .look = kDiffuseDepth},
    {.field = field<&Ph::glossyDepth>, .code = "GLSD", .id = 3911, .reset = 24, .init = 16, .pin = Pin::glossyDepth, .gadget = 13446, .look = kSpecularDepth},
    {.field = field<&Ph::scatterDepth>, .code = "SCDP", .id = 3927, .reset = 8, .pin = Pin::scatterDepth, .gadget = 13448, .look = kScatterDepth},
    {.field = field<&Ph::maxOverlappingVolumes>, .code = "MXOV", .id = 3928, .reset = 4, .pin = Pin::maxOverlappingVolumes, .gadget = 13449, .look = kMaxOverlapVolumes},
    {.field = field<&Settings::whiteLightSpectrum>, .code = "WSPC", .id = 3122, .stored = Stored::boolean, .pin = Pin::whiteLightSpectrum, .conversion = Conversion::oneMinus, .gadget = 13507, .look = kWhiteLightSpectrum, .shared = true},
    {.field = field<&Pt::deepImage>, .code = "DEEP", .id = 3185, .pin = Pin::deepImage, .gadget = 13509, .look = kDeepImage, .opens = 13058, .shared = true},
    {.field = field<&Pt::depthTolerance>, .code = "DPDT", .id = 3188, .pin = Pin::depthTolerance, .gadget = 13512, .look = kDepthTolerance, .shared = true},
    {.field = field<&Pt::maxDepthSamples>, .code = "DPMS", .id = 3187, .pin = Pin::maxDepthSamples, .gadget = 13511, .look = kMaxDepthSamples, .shared = true},
    {.field = field<&Pt::deepRenderPasses>, .code = "DEPP", .id = 3186, .pin = Pin::deepRenderPasses, .gadget = 13510, .look = kDeepRenderPasses, .shared = true},
    {.field = field<&Ph::filterSize>, .code = "FSIZ", .id = 3905, .reset = 1.2, .init = 1.2, .pin = Pin::filterSize, .gadget = 13453, .look = kFilterSize},
    {.field = field<&Ph::rayEpsilon>, .code = "REPS", .id = 3902, .reset = 0.0001, .init = 0.0001, .missing = 0.1, .pin = Pin::rayEpsilon, .gadget = 13451, .look = kRayEpsilon},
    {.field = field<&Ph::pathTerminationPower>, .code = "PTRM", .id = 3913, .reset = 0.3, .init = 0.3, .pin = Pin::pathTerminationPower, .gadget = 13450, .look = kPathTermPower},
    {.field = field<&Ph::giClamp>, .code = "GICL", .id = 3912, .reset = 1e6, .init = 1e6, .pin = Pin::giClamp, .gadget = 13458, .look = kGIClamp},
    {.field = field<&Ph::maxSubdivisionLevel>, .code = "MSLV", .id = 3903, .stored = Stored::real, .reset = 10, .init = 10, .pin = Pin::maxSubdivisionLevel, .gadget = 13461, .look = kMaxSubdivisionLevel},
    {.field = field<&Ph::causticBlur>, .code = "CBLR", .id = 3910, .reset = 0.0, .init = 0.02, .missing = 0.02, .pin = Pin::causticBlur, .gadget = 13457, .look = kCausticBlur},
    {.field = field<&Ph::accurateColors>, .code = "ACCR", .id = 3956, .reset = false, .init = false, .pin = Pin::accurateColors, .gadget = 13471,
     .look = {"Accurate colors", "Photons carry single colours, for rainbows behind glass that parts the light. Slower."}},
    {.field = field<&Ph::photonGatheringRadius>, .code = "PGRD", .id = 3957, .reset = 0.01, .init = 0.01, .pin = Pin::photonGatheringRadius, .gadget = 13472,
     .look = {"Photon gathering radius", "How far around a point photons are gathered: larger is smoother, smaller draws caustics more sharply.", {0, 1e39, 0.0001, 0, 1}}},
    {.field = field<&Ph::photonDepth>, .code = "PDEP", .id = 3954, .reset = 6, .init = 6, .pin = Pin::photonDepth, .gadget = 13470,
     .look = {"Photon depth", "How often a photon may be mirrored or pass through glass before it lands.", {2, 10, 1}}},
    {.field = field<&Ph::photonExplorationStrength>, .code = "PEXS", .id = 3959, .reset = 0.8, .init = 0.8, .pin = Pin::photonExplorationStrength, .gadget = 13475,
     .look = {"Photon exploration strength", "Sends more photons where the camera sees them land: raise it when caustics are small in a large scene.", {0, 1, 0.001}}},
    {.field = field<&Ph::photonGatherSamples>, .code = "PGHS", .id = 3955, .reset = 2, .init = 2, .pin = Pin::photonGatherSamples, .gadget = 13474,
     .look = {"Photon gather samples", "How many photons are looked at for each sample: more is smoother and slower.", {1, 64, 1}}},
    {.field = field<&Ph::photonCountMultiplier>, .code = "PCNM", .id = 3958, .reset = 4.0, .init = 4.0, .pin = Pin::photonCountMultiplier, .gadget = 13473,
     .look = {"Photon count multiplier", "How many photons are sent out: raise it where caustics stay blotchy.", {0.25, 8, 0.25}}},
    {.field = field<&Ph::alphaShadows>, .code = "ASHD", .id = 3906, .reset = true, .init = true, .pin = Pin::alphaShadows, .gadget = 13454, .look = kAlphaShadows},
    {.field = field<&Ph::alphaChannel>, .code = "ACHN", .id = 3907, .reset = false, .init = false, .pin = Pin::alphaChannel, .gadget = 13455, .look = kAlphaChannel},
    {.field = field<&Ph::nestedDielectrics>, .code = "NDIE", .id = 3929, .reset = true, .pin = Pin::nestedDielectrics, .gadget = 13459, .look = kNestedDielectrics},
    {.field = field<&Ph::keepEnvironment>, .code = "KENV", .id = 3908, .reset = false, .init = true, .pin = Pin::keepEnvironment, .gadget = 13456, .look = kKeepEnvironment},
    {.field = field<&Ph::irradianceMode>, .code = "IRDM", .id = 3926, .reset = false, .init = false, .pin = Pin::irradianceMode, .gadget = 13460, .look = kIrradianceMode},
    {.field = field<&Ph::coherentRatio>, .code = "COHE", .id = 3916, .reset = 0.0, .pin = Pin::coherentRatio, .gadget = 13462, .look = kCoherentRatio},
    {.field = field<&Ph::staticNoise>, .code = "SNOI", .id = 3915, .reset = false, .pin = Pin::staticNoise, .gadget = 13463, .look = kStaticNoise},
    {.field = field<&Ph::aiLight>, .code = "AILG", .id = 3930, .reset = false, .pin = Pin::aiLight, .gadget = 13477, .look = kAILight, .opens = 13059},
    {.field = field<&Ph::aiLightUpdate>, .code = "AILU", .id = 3931, .reset = true, .pin = Pin::aiLightUpdate, .gadget = 13478, .look = kAILightUpdate},
    {.field = field<&Ph::lightIdsAction>, .code = "LIDA", .id = 3932, .reset = 0, .pin = Pin::lightIdsAction, .conversion = Conversion::oneMinus, .gadget = 13480, .look = kLightIDsAction},
    {.field = field<&Ph::lightIdMask>, .code = "LID", .id = 3933, .reset = 0, .pin = Pin::lightIdMask, .gadget = 13481, .look = kLightIDs},
    {.field = field<&Ph::lightPassMask>, .code = "LLI", .id = 3943, .reset = 0, .pin = Pin::lightPassMask, .gadget = 13491, .look = kLightLinkingInvert},
    {.field = field<&Ph::parallelSamples>, .code = "PSMP", .id = 3918, .stored = Stored::real, .reset = 16, .init = 16.0, .pin = Pin::parallelSamples, .gadget = 13465, .look = kParallelSamples},
    {.field = field<&Ph::minimizeNetTraffic>, .code = "MNTR", .id = 3920, .reset = true, .init = true, .pin = Pin::minimizeNetTraffic, .gadget = 13467, .look = kMinimizeNetTraffic},
    {.field = field<&Settings::toonShadowAmbient>, .key = "tShdAmb", .id = 3145, .pin = Pin::toonShadowAmbient, .gadget = 13304, .look = kToonShadowAmbient, .shared = true},
    {.field = field<&Ph::adaptiveSampling>, .code = "ASMP", .id = 3921, .reset = false, .init = false, .pin = Pin::adaptiveSampling, .gadget = 13501, .look = kAdaptiveSampling, .opens = 13057},
    {.field = field<&Ph::noiseThreshold>, .code = "ASTR", .id = 3922, .init = 0.03, .missing = 0.03, .pin = Pin::noiseThreshold, .when = "ASMP", .gadget = 13502, .look = kNoiseThreshold},
    {.field = field<&Ph::minAdaptiveSamples>, .code = "AMIN", .id = 3924, .init = 256, .missing = 256, .pin = Pin::minAdaptiveSamples, .when = "ASMP", .gadget = 13504, .look = kMinSamples},
    {.field = field<&Ph::expectedExposure>, .code = "ASEX", .id = 3923, .init = 1.0, .missing = 0.0, .pin = Pin::expectedExposure, .when = "ASMP", .gadget = 13503, .look = kExpectedExposure},
    {.field = field<&Ph::groupPixels>, .code = "ASPX", .id = 3925, .init = 1, .missing = 1, .pin = Pin::groupPixels, .conversion = Conversion::plusOne, .when = "ASMP", .gadget = 13505, .look = kGroupPixels},
    {.field = field<&DL::OLDV>, .code = "OLDV", .id = 3154, .gadget = 13506, .shared = true},
    {.field = field<&DL::UOCP>, .code = "UOCP", .id = 3123, .gadget = 13508, .shared = true},
    {.field = field<&DL::compatibilityVersion>, .code = "COMP", .id = 3124, .gadget = 13513, .look = kCompatibilityMode, .shared = true},
    {.field = field<&Ph::maxTileSamples>, .code = "MTSP", .id = 3919, .stored = Stored::real, .reset = 32, .init = 32.0, .gadget = 13466},
    {.field = field<&Ph::volumeStepLength>, .code = "VSTL", .reset = 4.0},
    {.field = field<&Ph::ARGH>, .code = "ARGH"},
};
// clang-format on

const Rows<Settings> photonTracing = rows;

} // namespace setting
