// Types of OSL, and which fits where.
#pragma once

#include <string>
#include <utility>
#include <vector>

namespace Lumora::Osl {

struct Structure;

struct Type {
    enum Base : unsigned char {
        unknown,
        nothing,
        integer,
        real,
        text,
        color,
        point,
        vector,
        normal,
        matrix,
        structure
    };
    Base base = unknown; // unknown fits everywhere: nobody complains twice
    int array = -1;      // length; 0 for an open one, -1 for no array
    const Structure* fields = nullptr;

    bool operator==(const Type&) const = default;
    bool isTriple() const { return array < 0 && base >= color && base <= normal; }
    bool isNumber() const { return array < 0 && (base == integer || base == real); }
    Type element() const { return {base, -1, fields}; }
    std::string name() const;
    int words() const; // that a value takes
};

struct Structure {
    std::string name;
    std::vector<std::pair<std::string, Type>> fields;
};

// What it takes to put a value of one type where another is wanted: 0 for nothing, -1 when it cannot be.
int costOf(const Type& from, const Type& to);

} // namespace Lumora::Osl
