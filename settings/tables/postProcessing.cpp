// Post-processing.
#include "catalogues/sentences.h"
#include "settings/tables/tables.h"

namespace setting {

// clang-format off
static constexpr Row<Settings> rows[] = {
    {.field = field<&Post::bloomPower>, .key = "bloompower", .id = 3100, .reset = 1.0, .init = 1.0, .pin = Pin::bloomPower, .when = "enable", .gadget = 13309, .look = {"Bloom power", says(Pin::bloomPower), {0.0001, 1e5, 0.1, 0.0001, 1000, true}}},
    {.field = field<&Post::glarePower>, .key = "glrpower", .id = 3104, .reset = 0.1, .init = 0.1, .missing = 1.0, .pin = Pin::glarePower, .when = "enable", .gadget = 13311, .look = {"Glare power", says(Pin::glarePower), {0.0001, 1e5, 0.1, 0.0001, 1000, true}}},
    {.field = field<&Post::rayAmount>, .key = "rayamnt", .id = 3105, .reset = 3, .init = 3, .pin = Pin::rayAmount, .when = "enable", .gadget = 13312, .look = {"Ray amount", says(Pin::rayAmount), {1, 8, 1}}},
    {.field = field<&Post::glareAngle>, .key = "glrangle", .id = 3102, .reset = 15.0, .init = 15.0, .missing = 1.0, .pin = Pin::glareAngle, .when = "enable", .gadget = 13313, .look = {"Glare angle", says(Pin::glareAngle), {-90, 90, 0.01}}},
    {.field = field<&Post::glareBlur>, .key = "glrblur", .id = 3103, .reset = 0.0, .init = 0.001, .missing = 1.0, .pin = Pin::glareBlur, .when = "enable", .gadget = 13314, .look = {"Glare blur", says(Pin::glareBlur), {0.001, 0.2, 0.01, 0, 0, true}}},
    {.field = field<&Post::spectralIntensity>, .key = "specint", .id = 3106, .reset = 0.0, .init = 0.0, .missing = 1.0, .pin = Pin::spectralIntensity, .when = "enable", .gadget = 13315, .look = {"Spectral intensity", says(Pin::spectralIntensity), {0, 1, 0.01}}},
    {.field = field<&Post::spectralShift>, .key = "specshft", .id = 3107, .reset = 2.0, .init = 2.0, .missing = 1.0, .pin = Pin::spectralShift, .when = "enable", .gadget = 13316, .look = {"Spectral shift", says(Pin::spectralShift), {0, 6, 0.01}}},
    {.field = field<&Post::cutoff>, .key = "cutOff", .id = 3108, .reset = 0.0, .init = 0.0, .pin = Pin::cutoff, .when = "enable", .gadget = 13310, .look = {"Cutoff", says(Pin::cutoff), {0, 4096, 0.01, 0, 1}}},
    {.field = field<&Post::enabled>, .key = "enable", .id = 3101, .reset = false, .init = false, .pin = Pin::postProcessingEnabled, .gadget = 13308,
     .look = {"Enable", "Adds glow and rays around what is very bright."}},
};
// clang-format on

const Rows<Settings> postProcessing = rows;

} // namespace setting
