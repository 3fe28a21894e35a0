// Files of copied nodes. Those that lie beside the scene are found from another one too.
#pragma once

#include "c4d.h"

#include <map>
#include <span>
#include <string>

class CarriedFiles {
public:
    void collect(const BaseDocument* from, std::span<BaseList2D* const> nodes);
    // For the copies. What their scene does not find by its name, or finds another file for, gets its whole path.
    void findAgain(const BaseDocument* to, std::span<BaseList2D* const> nodes) const;
    void clear() { files.clear(); }

private:
    std::map<std::string, String> files; // as the nodes name them, and where they lie
};
