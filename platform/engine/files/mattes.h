// What compositing programs need to pick something from id mattes: the file says which layers hold ids, and which name
// each id stands for.
#pragma once

#include <string>
#include <utility>
#include <vector>

namespace Lumora {

// Entries of the file for a layer with this name; `pixels` are those of the matte: id, coverage, id, coverage.
std::vector<std::pair<std::string, std::string>> describeMatte(const std::string& layer,
                                                               const std::vector<float>& pixels);

} // namespace Lumora
