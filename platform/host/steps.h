// What a person does at the screen, in words: `click "Load"`, `drag 10608 20,20 200,80`. README.md lists them.
#pragma once

#include <string>
#include <vector>

#include "platform/host/windows/menus.h"

namespace bench {

// By name, with the kind before it where several share one: "Oak", "material Oak". Null: there is none.
enum class NodeChoice {
    selectable, // objects and materials
    all         // also by the number of their type
};
BaseList2D* findNode(BaseDocument* document, const std::string& name, NodeChoice choice);

// Gadgets are looked for in the front window first, then in those behind it.
class User {
public:
    Bool act(const std::string& step, std::string& error); // false: the user cannot do that, or the step is no step
    // The window with that sub-id, and whatever pop-up stands open; 0: all windows.
    Bool savePicture(Int32 subId, const std::string& path) const;

private:
    std::vector<OpenMenu> menus; // what the last step has left open
};

} // namespace bench
