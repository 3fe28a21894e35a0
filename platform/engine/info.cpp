/*
 * Gives the engine's name and version; the number repeats kVersion.
 */
#include "lumora.h"

namespace Lumora {

const char* ApiInfo::lumoraName() { return "Lumora"; }
std::int32_t ApiInfo::lumoraVersion() { return 12000007; }

} // namespace Lumora
