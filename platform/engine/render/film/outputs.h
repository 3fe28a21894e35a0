// AOV outputs: pictures composed of render passes.
#pragma once

#include "snapshot.h"

#include <functional>
#include <vector>

namespace Lumora::Render {

// RGBA pictures of one size; `pass` gives those of render passes. What `shines` is light alone where it covers nothing.
std::vector<float> composeOutput(const NodeState& output, int width, int height,
                                 const std::function<std::vector<float>(int pass)>& pass,
                                 const std::function<bool(int pass)>& shines);
// The passes that an output needs.
void collectPasses(const NodeState& output, std::vector<int>& passes);
bool needSamePasses(const NodeState& group, const NodeState& otherGroup);

} // namespace Lumora::Render
