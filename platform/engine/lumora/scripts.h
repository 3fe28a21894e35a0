// What a script says of its inputs, beside what PinInfo tells.
#pragma once

#include "lumora/items.h"

namespace Lumora {

struct ScriptInput {
    std::string label, help;
    bool calculated = false; // the script gives the empty input its value at each point
    bool hidden = false;     // its author shows it to nobody
};
ScriptInput scriptInput(const ApiNode& node, std::int32_t index);

} // namespace Lumora
