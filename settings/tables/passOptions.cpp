// Render passes and the render layer.
#include "settings/tables/tables.h"

namespace setting {

// clang-format off
static constexpr Row<Settings> rows[] = {
    {.field = field<&Pass::rndLyr>, .key = "rndLyr", .code = "ENRL", .id = 3400, .reset = false, .pin = Pin::enabled},
    {.field = field<&Pass::invRndLyr>, .key = "invRndLyr", .code = "INRL", .id = 3402, .reset = false, .pin = Pin::invert},
    {.field = field<&Pass::RndLyrId>, .key = "RndLyrId", .code = "RLID", .id = 3401, .reset = 1, .pin = Pin::renderLayerId},
    {.field = field<&Pass::RLMD>, .code = "RLMD", .id = 3403, .reset = 0, .pin = Pin::mode},
    {.field = field<&Pass::passFlag3702>, .id = 3702, .reset = false, .pin = Pin::passesFlag277},
    {.field = field<&Pass::CRCN>, .code = "CRCN", .id = 3703, .reset = 6, .current = true, .pin = Pin::passesInt456},
    {.field = field<&Pass::passInt3704>, .id = 3704, .reset = 10, .current = true, .pin = Pin::passesInt472},
    {.field = field<&Pass::pInfoMaxSmpl>, .key = "pInfoMaxSmpl", .code = "MAXS", .id = 3705, .reset = 128, .current = true, .pin = Pin::infoPassMaxSamples},
    {.field = field<&Pass::distr>, .key = "distr", .code = "DSPT", .id = 3706, .reset = 0, .current = true, .pin = Pin::samplingMode},
    {.field = field<&Pass::passInt3459>, .id = 3459, .missing = 1, .current = true},
    {.field = field<&Pass::aovCount>, .id = 3700, .missing = 0},
    {.field = field<&Pass::AOashd>, .key = "AOashd", .code = "ASHD", .id = 3357, .reset = false, .current = true},
    {.field = field<&Pass::infoTonemap>, .key = "infoTonemap", .code = "TONE", .id = 3361, .reset = true, .missing = false, .current = true},
    {.field = field<&Pass::sAfterBty>, .key = "sAfterBty", .code = "STAF", .id = 3360, .reset = true, .current = true},
    {.field = field<&Pass::passEn>, .id = 3280, .missing = false},
    {.field = field<&Pass::rpZmax>, .key = "rpZmax", .code = "ZMAX", .id = 3352, .reset = 5.0, .current = true},
    {.field = field<&Pass::AOdist>, .key = "AOdist", .code = "AODS", .id = 3354, .reset = 3.0, .current = true},
    {.field = field<&Pass::uvmax>, .key = "uvmax", .code = "UVMX", .id = 3339, .reset = 1.0, .current = true},
    {.field = field<&Pass::aosmpl>, .key = "aosmpl", .code = "AOSM", .id = 3353, .reset = 1024.0, .current = true},
    {.field = field<&Pass::rpMotMax>, .key = "rpMotMax", .code = "MOTM", .id = 3358, .reset = 1.0, .current = true},
    {.field = field<&Pass::fsize>, .key = "fsize", .code = "FSIZ", .id = 3347, .reset = 1.0, .current = true},
    {.field = field<&Ic::OPTR>, .id = 3707, .reset = 1.0, .current = true, .pin = Pin::opacityThreshold},
};
// clang-format on

const Rows<Settings> passOptions = rows;

} // namespace setting
