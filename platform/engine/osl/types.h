// Types, values and built-in functions of OSL.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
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
        closure,
        structure
    };
    Base base = unknown; // unknown fits everywhere: the checker does not complain twice, nor where it cannot know
    int array = -1;      // length; 0 for an open one, -1 for no array
    const Structure* fields = nullptr;

    bool operator==(const Type&) const = default;
    bool isTriple() const { return array < 0 && base >= color && base <= normal; }
    bool isNumber() const { return array < 0 && (base == integer || base == real); }
    Type element() const { return {base, -1, fields}; }
    std::string name() const;
};

struct Structure {
    std::string name;
    std::vector<std::pair<std::string, Type>> fields;
};

// Whether a value of one type may stand where another is wanted; `exact` ones win over converted ones.
enum class Fit { none, converted, exact };
Fit fit(const Type& from, const Type& to);

// What is known of an expression before the shader runs.
struct Constant {
    std::array<double, 3> numbers{};
    std::string text;
};

struct BuiltIn {
    std::string_view name;
    int least, most; // arguments; most -1: any number
    char result;     // see builtIns.cpp
    bool writes;     // some arguments take results
};
const BuiltIn* findBuiltIn(std::string_view name);
Type resultOf(const BuiltIn& function, const std::vector<Type>& arguments);

struct GlobalVariable {
    const char* name;
    Type type;
    std::optional<double> value; // of a constant
};
const std::vector<GlobalVariable>& globalVariables();

} // namespace Lumora::Osl
