// Applies what is stored on an item: reads files, compiles, makes the inputs that follow from it.
#pragma once

#include "store/store.h"

namespace Lumora {

bool evaluateItem(ApiItem* item); // false when nothing new was stored

} // namespace Lumora
