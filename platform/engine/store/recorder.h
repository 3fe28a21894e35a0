// Takes note of the calls that tests ask about.
#pragma once

#include "testing.h"

namespace Lumora {

void noteWrite(Testing::Call call, const ApiItem* item, NodeType type, std::int32_t id, std::int32_t index,
               bool changed);
void noteWindow(const char* name);
void noteGraph(const ApiItem* shown);
void noteSelection(const ApiItem* item);

} // namespace Lumora
