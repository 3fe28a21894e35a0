// Operations that are declared but not built yet.
#include "osl/compiler.h"

namespace Lumora {

OslResult compileOsl(const OslSource&) {
    return {};
}

} // namespace Lumora
