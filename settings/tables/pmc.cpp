// The PMC kernel.
#include "settings/tables/looks.h"
#include "settings/tables/tables.h"

namespace setting {

// clang-format off
static constexpr Row<Settings> rows[] = {
    {.field = field<&Pmc::maxSamples>, .key = "maxsamples", .code = "MAXS", .id = 3086, .reset = 1000, .init = 16000, .missing = 64000, .pin = Pin::maxSamples, .gadget = 13525, .look = kMaxSamples},
    {.field = field<&Pmc::diffuseDepth>, .key = "diffusedepth", .code = "DDPT", .id = 3080, .reset = 8, .init = 16, .pin = Pin::diffuseDepth, .gadget = 13516, .look = kDiffuseDepth},
    {.field = field<&Pmc::glossyDepth>, .key = "glossydepth", .code = "GLSD", .id = 3093, .reset = 24, .init = 24, .pin = Pin::glossyDepth, .gadget = 13517, .look = kSpecularDepth},
    {.field = field<&Pmc::scatterDepth>, .code = "SCDP", .id = 3099, .reset = 8, .pin = Pin::scatterDepth, .gadget = 13518, .look = kScatterDepth},
    {.field = field<&Settings::whiteLightSpectrum>, .code = "WSPC", .id = 3122, .stored = Stored::boolean, .pin = Pin::whiteLightSpectrum, .conversion = Conversion::oneMinus, .gadget = 13566, .look = kWhiteLightSpectrum, .shared = true},
    {.field = field<&Pmc::maxOverlappingVolumes>, .code = "MXOV", .id = 3116, .reset = 4, .pin = Pin::maxOverlappingVolumes, .gadget = 13520},
    {.field = field<&Pmc::pmcParallelSamples>, .key = "para", .code = "PARA", .id = 3092, .stored = Stored::real, .reset = 4, .init = 4.0, .pin = Pin::pmcParallelSamples, .gadget = 13531,
     .look = {"Parallel samples", "How many samples are computed at once: more is faster and needs more graphics memory.", {1, 8, 1}}},
    {.field = field<&Pmc::maxRejects>, .key = "Maxrejects", .code = "MREJ", .id = 3085, .stored = Stored::real, .reset = 500, .init = 500, .pin = Pin::maxRejects, .gadget = 13524,
     .look = {"Max.  rejects", "How long one bright path may be followed before another begins: lower it when bright spots grow.", {100, 1000, 1}}},
    {.field = field<&Pmc::filterSize>, .key = "fsize", .code = "FSIZ", .id = 3087, .reset = 1.2, .init = 1.2, .pin = Pin::filterSize, .gadget = 13526, .look = kFilterSize},
    {.field = field<&Pmc::pathTerminationPower>, .key = "ptermpower", .code = "PTRM", .id = 3095, .reset = 0.3, .init = 0.3, .pin = Pin::pathTerminationPower, .gadget = 13519, .look = kPathTermPower},
    {.field = field<&Pmc::rayEpsilon>, .key = "rayeps", .code = "REPS", .id = 3082, .reset = 0.0001, .init = 0.0001, .missing = 0.1, .pin = Pin::rayEpsilon, .gadget = 13521, .look = kRayEpsilon},
    {.field = field<&Pmc::maxSubdivisionLevel>, .code = "MSLV", .id = 3115, .stored = Stored::real, .reset = 10, .init = 10, .pin = Pin::maxSubdivisionLevel, .gadget = 13538, .look = kMaxSubdivisionLevel},
    {.field = field<&Pmc::causticBlur>, .key = "caustBlur", .code = "CBLR", .id = 3091, .reset = 0.0, .init = 0.02, .missing = 0.02, .pin = Pin::causticBlur, .gadget = 13530, .look = kCausticBlur},
    {.field = field<&Pmc::giClamp>, .key = "giclamp", .code = "GICL", .id = 3094, .reset = 1e6, .init = 1e6, .pin = Pin::giClamp, .gadget = 13535, .look = kGIClamp},
    {.field = field<&Pmc::explorationStrength>, .key = "expStrength", .code = "EXST", .id = 3083, .reset = 0.7, .init = 0.7, .pin = Pin::explorationStrength, .gadget = 13522,
     .look = {"Exploration strength", "How much the neighbourhood of bright paths is searched: lower it when the picture is patchy.", {0, 1, 0.01}}},
    {.field = field<&Pmc::directLightImportance>, .key = "DlImportance", .code = "DIMP", .id = 3084, .reset = 0.1, .init = 0.1, .pin = Pin::directLightImportance, .gadget = 13523,
     .look = {"Direct light importance", "How much time goes to light that comes straight from lamps: lower it when hidden corners and caustics stay dark.", {0.01, 1, 0.01}}},
    {.field = field<&Pmc::irradianceMode>, .code = "IRDM", .id = 3098, .reset = false, .init = false, .pin = Pin::irradianceMode, .gadget = 13537, .look = kIrradianceMode},
    {.field = field<&Pmc::alphaShadows>, .key = "alphashadow", .code = "ASHD", .id = 3088, .reset = true, .init = true, .pin = Pin::alphaShadows, .gadget = 13527, .look = kAlphaShadows},
    {.field = field<&Pmc::alphaChannel>, .key = "alphachan", .code = "ACHN", .id = 3089, .reset = false, .init = false, .pin = Pin::alphaChannel, .gadget = 13528, .look = kAlphaChannel},
    {.field = field<&Pmc::nestedDielectrics>, .code = "NDIE", .id = 3114, .reset = true, .pin = Pin::nestedDielectrics, .gadget = 13536, .look = kNestedDielectrics},
    {.field = field<&Pmc::keepEnvironment>, .key = "keepenv", .code = "KENV", .id = 3090, .reset = false, .init = true, .pin = Pin::keepEnvironment, .gadget = 13529, .look = kKeepEnvironment},
    {.field = field<&Settings::toonShadowAmbient>, .key = "tShdAmb", .id = 3145, .pin = Pin::toonShadowAmbient, .gadget = 13305, .look = kToonShadowAmbient, .shared = true},
    {.field = field<&Pmc::workChunkSize>, .code = "WCHS", .id = 3097, .stored = Stored::real, .reset = 8, .init = 8.0, .pin = Pin::workChunkSize, .gadget = 13533,
     .look = {"Work chunk size", "How much each device computes at a stretch: more is faster and needs more memory.", {1, 32, 1}}},
    {.field = field<&Pmc::aiLight>, .code = "AILG", .id = 3240, .reset = false, .pin = Pin::aiLight, .gadget = 13541, .look = kAILight, .opens = 13540},
    {.field = field<&Pmc::aiLightUpdate>, .code = "AILU", .id = 3241, .reset = true, .pin = Pin::aiLightUpdate, .gadget = 13542, .look = kAILightUpdate},
    {.field = field<&Pmc::lightIdsAction>, .code = "LIDA", .id = 3243, .reset = 0, .pin = Pin::lightIdsAction, .conversion = Conversion::oneMinus, .gadget = 13544, .look = kLightIDsAction},
    {.field = field<&Pmc::lightIdMask>, .code = "LID", .id = 3244, .reset = 0, .pin = Pin::lightIdMask, .gadget = 13545, .look = kLightIDs},
    {.field = field<&Pmc::lightPassMask>, .code = "LLI", .id = 3520, .reset = 0, .pin = Pin::lightPassMask, .gadget = 13555, .look = kLightLinkingInvert},
    {.field = field<&DL::OLDV>, .code = "OLDV", .id = 3154, .gadget = 13565, .shared = true},
    {.field = field<&DL::UOCP>, .code = "UOCP", .id = 3123, .gadget = 13567, .shared = true},
    {.field = field<&DL::compatibilityVersion>, .code = "COMP", .id = 3124, .gadget = 13570, .look = kCompatibilityMode, .shared = true},
    {.field = field<&Pmc::volumeStepLength>, .code = "VSTL", .reset = 2.0},
    {.field = field<&Pmc::ARGH>, .code = "ARGH"},
};
// clang-format on

const Rows<Settings> pmc = rows;

} // namespace setting
