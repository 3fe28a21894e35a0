// What the tables of nodes and settings are made of: values with their type, ranges and lists of choices.
#pragma once

#include "c4d.h"

#include <span>
#include <string_view>

namespace table {

using Text = std::string_view;

// A value with the type that its parameter is stored in. Empty where a table leaves it out.
struct Val {
    enum class Type : UInt8 { none, boolean, integer, real, vector, text, file };

    Type type = Type::none;
    Vector number; // one number stands in x
    Text text;

    constexpr Val() = default;
    constexpr Val(Bool value) : type(Type::boolean), number(value) {}
    constexpr Val(Int32 value) : type(Type::integer), number(value) {}
    constexpr Val(Float value) : type(Type::real), number(value) {}
    constexpr Val(const Vector& value) : type(Type::vector), number(value) {}
    constexpr Val(const char* value) : type(Type::text), text(value) {}
    static constexpr Val emptyFile() {
        Val file;
        file.type = Type::file;
        return file;
    }

    constexpr explicit operator bool() const { return type != Type::none; }
    constexpr Bool toBool() const { return number.x != 0; }
    constexpr Int32 toInt() const { return Int32(number.x); }
    constexpr Float toFloat() const { return number.x; }
    friend constexpr Bool operator==(const Val&, const Val&) = default;
};

// What a field accepts and what its slider spans. A slider without a span of its own has the field's.
struct Range {
    Float min = 0, max = 0, step = 0;
    Float from = 0, to = 0;
    Bool logarithmic = false;

    constexpr explicit operator bool() const { return min != max || step != 0; }
    constexpr Bool hasSpan() const { return from != to; }
};

// An entry of a list: what is stored, and what the user reads. Lists stand in the order in which they are shown.
struct Choice {
    Int32 id;
    Text text;
};
using Choices = std::span<const Choice>;

} // namespace table
