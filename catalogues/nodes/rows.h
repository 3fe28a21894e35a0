// How the written rows of a node table become those that its readers see, and what the compiler checks in them.
#pragma once

#include "catalogues/nodes/node.h"
#include "catalogues/sentences.h"

#include <algorithm>

namespace nodes {

// The group that the row at `place` belongs to: the nearest above that has the id, or one further down.
template <std::size_t N>
consteval const Row* findGroup(const std::array<Row, N>& rows, std::size_t place) {
    const auto isGroup = [&](const Row& row) { return row.kind == Kind::group && row.element == rows[place].group; };
    for (std::size_t i = place; i-- > 0;)
        if (isGroup(rows[i])) return &rows[i];
    for (std::size_t i = place; i < N; ++i)
        if (isGroup(rows[i])) return &rows[i];
    return nullptr;
}

// What buttons do that many nodes have.
inline constexpr struct {
    Text label, help;
} kButtons[] = {
    {"Node editor", "Shows the material as boxes and wires."},
    {"Edit code", "Opens the script in an editor."},
    {"Compile", "Makes the script ready to render. Its parameters keep their values."},
    {"Compile and reset", "Makes the script ready to render, with the values that it starts with."},
    {"Reload", "Reads the file again, after another program has changed it."},
    {"Open file", "Shows the image in the program that opens such files."},
    {"Reset", "Gives all values back what they were at first."},
    {"Area light", "Sets what suits the light of a surface."},
    {"IES light", "Asks for a file in which the maker of a lamp has measured where it shines."},
};
consteval Text findButtonHelp(Text label) {
    const auto* found = std::ranges::find(kButtons, label, [](const auto& button) { return button.label; });
    return found == std::end(kButtons) ? Text() : found->help;
}

// The help of a row that says nothing itself.
consteval Text sharedHelp(const Row& row) {
    switch (row.kind) {
    case Kind::transform:
        return "Moves, turns and scales the texture on the surface.";
    case Kind::projection:
        return "How the texture lies on the object. Empty, it follows the texture coordinates.";
    case Kind::channelColor:
        return "Takes the place of the value. Black leaves the value in force.";
    case Kind::channelMix:
        return row.flags & mixesNumber
                   ? "How much of the texture shows: the rest is the value."
                   : "How much of the texture shows: the rest is the colour, also where that is black.";
    case Kind::button:
        return findButtonHelp(row.label);
    default:
        const Bool isPin = row.pin.form == Input::Form::pin || row.pin.form == Input::Form::inner;
        return isPin && !row.label.empty() ? findSentence(Pin(row.pin.id)) : Text();
    }
}

template <std::size_t N>
consteval void check(const std::array<Row, N>& rows) {
    for (std::size_t i = 0; i < N; ++i) {
        const Row& row = rows[i];
        const auto next = [&](std::size_t steps) { return i + steps < N ? rows[i + steps].kind : Kind::stored; };
        if (row.kind == Kind::channel && next(1) != Kind::channelColor) throw "a channel has its colour behind it";
        if (row.kind == Kind::component && row.conversion == Conversion::x &&
            (next(1) != Kind::component || rows[i + 1].conversion != Conversion::y || !(rows[i + 1].pin == row.pin)))
            throw "the first half of a pair has the second behind it, on the same pin";
        if ((row.kind == Kind::floatPair || row.kind == Kind::colorPair) && (row.value < 0 || row.link < 0))
            throw "a pair has a value and a link";
        if (row.kind == Kind::link && row.link < 0) throw "a link has its parameter";
        if (row.kind == Kind::toggle && row.value < 0) throw "a toggle has its parameter";
        if (row.kind == Kind::button && row.help.empty()) throw "a button says what it does";
        if (row.kind == Kind::group && row.element < 0) throw "a group has an id";
        if (row.off != Off::ignored && row.toggle < 0) throw "what happens while the toggle is off needs a toggle";
    }
}

// What a row leaves out comes from the group it belongs to. `outer` is the group of the rows above the first group.
template <std::size_t N>
consteval std::array<Row, N> rows(std::array<Row, N> rows, Int32 outer = kNoGroup) {
    Int32 above = outer;
    for (Row& row : rows) {
        const Bool opens = row.kind == Kind::toggle || row.kind == Kind::group;
        if (row.group == kFromAbove) row.group = opens ? kNoGroup : above;
        if (row.kind == Kind::group) above = row.element;
        if (row.failed == Failed::byKind)
            row.failed = row.kind == Kind::floatPair || row.kind == Kind::channel ? Failed::keeps : Failed::clears;
        if (row.help.empty()) row.help = sharedHelp(row);
        if (opens && row.toggle == kFromAbove) row.toggle = row.kind == Kind::group ? row.value : kNoToggle;
    }
    for (std::size_t i = 0; i < N; ++i) {
        Row& row = rows[i];
        if (row.kind == Kind::toggle || row.kind == Kind::group) continue;
        const Row* group = findGroup(rows, i);
        if (row.toggle == kFromAbove) row.toggle = group ? group->toggle : kNoToggle;
        if (group) row.when = row.when.orOf(group->when);
    }
    check(rows);
    return rows;
}
template <std::size_t N>
consteval std::array<Row, N> rows(const Row (&written)[N], Int32 outer = kNoGroup) {
    return rows(std::to_array(written), outer);
}

// `counted` are rows that a loop has made; they name their group.
template <std::size_t N, std::size_t M>
consteval std::array<Row, N + M> rows(const Row (&written)[N], const std::array<Row, M>& counted) {
    std::array<Row, N + M> all;
    std::ranges::copy(counted, std::ranges::copy(written, all.begin()).out);
    return rows(all);
}

} // namespace nodes
