// Applies what is stored on an item: reads files, compiles, makes the inputs that follow from it.
#pragma once

#include "osl/compiler.h"
#include "store/store.h"

namespace Lumora {

bool evaluateItem(ApiItem* item);   // false when nothing new was stored
bool readSource(OslSource& source); // the text of the script from its file

} // namespace Lumora
