// The menus in which users pick a render AOV, a render pass or an output.
#pragma once

#include "c4d.h"

#include <optional>

struct ChosenOutput {
    Int32 kind = 0;   // of an output node
    Int32 passId = 0; // of the engine, for a render pass
};
// With layers, or with render passes alone.
std::optional<ChosenOutput> showOutputMenu(Bool passesOnly, Bool withLayer);
Int32 showOutputKindMenu(); // 0: none

Lumora::NodeType showAovMenu(); // anyType when nothing is chosen
