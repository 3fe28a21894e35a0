// Render passes and the render layer.
#include "settings/tables/tables.h"

namespace setting {

// clang-format off
static constexpr Row<Settings> rows[] = {
    {.field = field<&Pass::renderLayer>, .key = "rndLyr", .code = "ENRL", .id = 3400, .reset = false, .pin = Pin::enabled},
    {.field = field<&Pass::invertRenderLayer>, .key = "invRndLyr", .code = "INRL", .id = 3402, .reset = false, .pin = Pin::invert},
    {.field = field<&Pass::renderLayerId>, .key = "RndLyrId", .code = "RLID", .id = 3401, .reset = 1, .pin = Pin::renderLayerId},
    {.field = field<&Pass::renderLayerMode>, .code = "RLMD", .id = 3403, .reset = 0, .pin = Pin::mode},
    {.field = field<&Pass::passFlag3702>, .id = 3702, .reset = false, .pin = Pin::passesFlag277},
    {.field = field<&Pass::CRCN>, .code = "CRCN", .id = 3703, .reset = 6, .current = true, .pin = Pin::passesInt456},
    {.field = field<&Pass::passInt3704>, .id = 3704, .reset = 10, .current = true, .pin = Pin::passesInt472},
    {.field = field<&Pass::infoPassMaxSamples>, .key = "pInfoMaxSmpl", .code = "MAXS", .id = 3705, .reset = 128, .current = true, .pin = Pin::infoPassMaxSamples},
    {.field = field<&Pass::samplingMode>, .key = "distr", .code = "DSPT", .id = 3706, .reset = 0, .current = true, .pin = Pin::samplingMode},
    {.field = field<&Pass::passInt3459>, .id = 3459, .missing = 1, .current = true},
    {.field = field<&Pass::aovCount>, .id = 3700, .missing = 0},
    {.field = field<&Pass::aoAlphaShadows>, .key = "AOashd", .code = "ASHD", .id = 3357, .reset = false, .current = true},
    {.field = field<&Pass::toneMapping>, .key = "infoTonemap", .code = "TONE", .id = 3361, .reset = true, .missing = false, .current = true},
    {.field = field<&Pass::startAfterBeauty>, .key = "sAfterBty", .code = "STAF", .id = 3360, .reset = true, .current = true},
    {.field = field<&Pass::enabled>, .id = 3280, .missing = false},
    {.field = field<&Pass::zDepthMax>, .key = "rpZmax", .code = "ZMAX", .id = 3352, .reset = 5.0, .current = true},
    {.field = field<&Pass::aoDistance>, .key = "AOdist", .code = "AODS", .id = 3354, .reset = 3.0, .current = true},
    {.field = field<&Pass::uvMax>, .key = "uvmax", .code = "UVMX", .id = 3339, .reset = 1.0, .current = true},
    {.field = field<&Pass::aoSamples>, .key = "aosmpl", .code = "AOSM", .id = 3353, .reset = 1024.0, .current = true},
    {.field = field<&Pass::maxSpeed>, .key = "rpMotMax", .code = "MOTM", .id = 3358, .reset = 1.0, .current = true},
    {.field = field<&Pass::filterSize>, .key = "fsize", .code = "FSIZ", .id = 3347, .reset = 1.0, .current = true},
    {.field = field<&Pass::opacityThreshold>, .id = 3707, .reset = 1.0, .current = true, .pin = Pin::opacityThreshold},
};
// clang-format on

const Rows<Settings> passOptions = rows;

} // namespace setting
