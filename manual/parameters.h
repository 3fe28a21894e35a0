// What a page says of parameters: read from the module's own tables, and from what the attribute view shows.
#pragma once

#include "manual/pages.h"

#include <string>
#include <vector>

namespace manual {

struct Parameter {
    std::vector<std::string> groups;        // around it, the outermost first
    std::string name, help, initial, range; // the range may hold links to other pages

    friend bool operator==(const Parameter&, const Parameter&) = default;
};

// The parameters that all kinds of a class share, and those of each kind.
struct ClassParameters {
    std::vector<Parameter> common;
    struct Kind {
        std::string name;
        Int32 value;
        std::vector<Parameter> parameters;
    };
    std::vector<Kind> kinds;
};
ClassParameters parametersOf(const Page& page);

std::vector<Parameter> settingsOf(const Page& page);

std::string escape(std::string_view text); // for HTML

} // namespace manual
