// The node tables: one for each material and shader class that stands for an engine node. The host class, the
// translation to the engine, the node editor's box, the way back from the engine and the catalogue read the same rows,
// so that an id, a default or a pin stands in one place. A reader does by hand what is special to a node.
#pragma once

#include "catalogues/category.h"
#include "catalogues/pluginIds.h"
#include "catalogues/value.h"

#include "lumora.h"

#include <array>
#include <initializer_list>

namespace nodes {

using Lumora::Attribute, Lumora::NodeType, Lumora::Pin;
using table::Choice, table::Choices, table::Range, table::Text, table::Val;

enum class Kind : UInt8 {
    value,     // one parameter, one pin
    choice,    // a whole number with a list
    selector,  // the choice that picks the type of the engine node
    component, // half of a two-number pin; its other half is the next or previous row
    floatPair, // a value and a shader link on one pin; a filled link wins
    colorPair,
    linearPair, // a colour pair whose colour is made linear
    channel,    // number and link of a material's channel; its colour and mix rows follow
    channelColor,
    channelMix,
    link, // a shader alone
    transform,
    projection,
    ramp,     // the host's colour gradient; a node without it describes nothing
    material, // a link to a host material
    special,  // every reader does it by hand
    stored,   // kept in documents, never sent
    toggle,   // a switch without a group; shows and hides the rows that name it
    group,    // of elements; one with a value has a switch, which shows and hides it
    button,
    separator,
};

// Where a parameter arrives in the engine node.
struct Input {
    enum class Form : UInt8 { none, pin, attribute, index, inner };
    Form form = Form::none;
    Int32 id = 0;

    constexpr Input() = default;
    constexpr Input(Pin pin) : form(Form::pin), id(Int32(pin)) {}
    constexpr Input(Attribute attribute) : form(Form::attribute), id(Int32(attribute)) {}
    constexpr Input(Form form, Int32 id) : form(form), id(id) {}
    friend constexpr Bool operator==(const Input&, const Input&) = default;
};
constexpr Input input(Int32 index) {
    return {Input::Form::index, index};
}
constexpr Input inner(Pin pin) {
    return {Input::Form::inner, Int32(pin)};
} // the value of the node on this pin

// From the parameter to the pin; the way back inverts it.
enum class Conversion : UInt8 {
    same,
    truncate,
    minusOne,
    toFloat,
    toLinear,
    length, // times the unit of the document
    negateZ,
    twice, // one number for both halves
    x,     // the halves of a pair
    y,
    mapped,     // by the row's mapping, other values as they are
    onlyMapped, // other values are not sent
};
struct Mapping {
    Int32 host, engine;
};

// Exceptions on the way to the engine. The rule: an empty link clears its pin, or the row's value goes in.
enum Flag : UInt32 {
    emptyKeeps = 1 << 0,       // an empty link leaves the pin
    inside = 1 << 1,           // the input becomes a node inside the pin,
    insideWhenInside = 1 << 2, // when this node lies inside a pin itself
    anyNode = 1 << 3,          // the value goes into whatever node is on the pin
    plainProjection = 1 << 4,  // an empty projection gives no node
    ifPin = 1 << 5,            // only when the node has the pin
    makeValue = 1 << 6,        // a missing inner node is made
    linkUnread = 1 << 7,       // only the value is sent
    mixesNumber = 1 << 8,      // the channel's number is mixed in, not its colour
    emptyRestores = 1 << 9,    // an empty link gives the pin back to the engine's own value
};
constexpr Flag operator|(Flag a, Flag b) {
    return Flag(UInt32(a) | UInt32(b));
}

// Exceptions in windows.
enum Look : UInt8 {
    // The host's view.
    valueOnly = 1 << 0,    // never shows the link
    namedElement = 1 << 1, // the group of value and button has the row's name
    fixedChoice = 1 << 2,  // the choice cannot be animated

    // The node editor.
    linkOnly = 1 << 3,     // no control for the value,
    colorControl = 1 << 4, // ... or one for the channel's colour
    freeRange = 1 << 5,    // ... or one whose range does not come from the pin
    boxOpen = 1 << 6,      // the group starts unfolded
    boxAlways = 1 << 7,    // shown whatever the toggle says
};
constexpr Look operator|(Look a, Look b) {
    return Look(UInt32(a) | UInt32(b));
}

// What a shader that gives no node does to its pin. By kind: a float pair and a channel keep it, others clear it.
enum class Failed : UInt8 { byKind, keeps, clears };

// What the pin gets while the row's toggle is off.
enum class Off : UInt8 { ignored, zero, one, black, clears, keeps, destroys };

// What a channel sends when its colour is black: its number, and when that is 0 too, another thing.
enum class Dark : UInt8 { none, number, numberOrBlack, numberOrKept, greyOrNothing };

// What the node editor lets into the row, where the kind does not say it.
enum class Accepts : UInt8 {
    byKind,
    any,
    emission,
    medium,    // of a material
    anyMedium, // volumes have others
    displacement,
    volumeRamp,
    toonRamp,
    roundEdges,
    materialLayer,
    aov,
};

// The selector's values for which a row exists. Not written: those of its group, or all.
class Values {
public:
    constexpr Values() = default;
    constexpr Values(std::initializer_list<Int32> values) : written(true) {
        for (Int32 value : values) list[count++] = std::int16_t(value);
    }
    static constexpr Values all() {
        Values values;
        values.written = true;
        return values;
    }
    constexpr Values orOf(const Values& group) const { return written ? *this : group; }
    constexpr Bool has(Int32 value) const {
        for (UInt8 i = 0; i < count; ++i)
            if (list[i] == value) return true;
        return count == 0;
    }

private:
    std::array<std::int16_t, 7> list{};
    UInt8 count = 0;
    Bool written = false;
};
struct When {
    Values sent, described, boxed; // for the engine, in the host's view, in the node editor

    constexpr When() = default;
    constexpr When(std::initializer_list<Int32> all) : sent(all), described(all), boxed(all) {}
    constexpr When(const Values& all) : sent(all), described(all), boxed(all) {}
    constexpr When(Values sent, Values described, Values boxed) : sent(sent), described(described), boxed(boxed) {}
    constexpr When orOf(const When& group) const {
        return {sent.orOf(group.sent), described.orOf(group.described), boxed.orOf(group.boxed)};
    }
};
inline constexpr Values kNever{INT16_MIN}, kEver = Values::all();
constexpr When sentFor(Values values) {
    return {values, {}, {}};
}
constexpr When shownFor(Values values) {
    return {{}, values, values};
}
constexpr When boxedFor(Values values) {
    return {{}, {}, values};
}
constexpr When byReader(Values sent, Values described, Values boxed) {
    return {sent, described, boxed};
}

// What a button puts into the row's link.
struct Fill {
    enum class What : UInt8 { byKind, number, shader, shaderMenu, layerMenu, outputMenu, removal, special };
    What what = What::byKind;
    Float number = 0; // of the new `FloatTexture`
    Int32 type = 0;   // of the new shader

    constexpr Fill() = default;
    constexpr Fill(What what) : what(what) {}
    constexpr Fill(Float number) : what(What::number), number(number) {}
    constexpr Fill(Int32 type) : what(What::shader), type(type) {}
};
struct Add {
    Int32 button = -1;
    Fill fill;
    Text label;
};
class Adds {
public:
    constexpr Adds() = default;
    constexpr Adds(Int32 button, Fill fill = {}, Text label = {}) : list{Add{button, fill, label}}, count(1) {}
    constexpr Adds(std::initializer_list<Add> adds) {
        for (const Add& add : adds) list[count++] = add;
    }
    constexpr const Add* begin() const { return list.data(); }
    constexpr const Add* end() const { return list.data() + count; }

private:
    std::array<Add, 4> list{};
    UInt8 count = 0;
};

constexpr Int32 kByLink = 0;     // columns of a group: two for a value and its button, one for a link
constexpr Int32 kFromAbove = -2; // a row belongs to the group above it, and has the group's toggle and kinds
constexpr Int32 kNoGroup = 0, kNoToggle = -1;

// A row that does not fit on one line takes a line for each of the three parts.
struct Row {
    // What it is.
    Kind kind;
    Text label, hostLabel, linkLabel; // the host's view has labels of its own where they differ
    Int32 value = -1, link = -1;      // parameters; 0 is one too
    Val init;                         // of a new node; none: not written
    Val missing; // taken when the parameter is missing, or the link where it is alone is empty; none: see `fallback`
    When when;

    // What the engine gets.
    Input pin;
    Conversion conversion = Conversion::same;
    std::span<const Mapping> mapping;
    Flag flags = {};
    Failed failed = Failed::byKind;
    Pin needs = {}, otherwise = {}; // sent only with this pin; pin when there is none
    Off off = Off::ignored;
    Dark dark = Dark::none;

    // How windows show it.
    Accepts accepts = Accepts::byKind;
    Range range;
    Pin rangeOf = {}; // in the node editor, where it is not that of the row's own pin
    Int32 unit = unit::unitPlain;
    Choices choices, boxChoices; // the node editor has a list of its own where it differs
    Look look = {};
    Int32 element = -1; // the id of a group; of others, what is shown while the link is empty
    Int32 columns = 1;  // of a group
    Bool open = false;
    Adds add;
    Int32 group = kFromAbove, toggle = kFromAbove;
    UInt8 box = 0;    // place in the node editor's box, from 1; 0: none
    UInt8 repeat = 1; // so many rows in the box: "Layer1", "Layer2" ..., each with the next parameters
    Text help;        // one sentence: what it does to the picture, and when to touch it
};
Val fallback(const Row& row);
inline const Row& colorOf(const Row& channel) { // `rows` compiles no channel without one
    return (&channel)[1];
}

// A parameter that nobody shows or sends. Documents hold it, so a new node has it too.
struct Start {
    Int32 id;
    Val value;
};

struct Variant {
    Int32 value; // of the selector
    NodeType type;
    Text trace; // word of the way back's log line
};
constexpr Int32 kAnyOther = -1; // in a table: every value that no other variant names

enum class Help : UInt8 { topic, page, contents, special };
enum class Place : UInt8 { graph, byPin, ownersPin, emissionPin }; // where the translation makes the node
enum BoxFlag : UInt8 { preview = 1, changingRows = 2, keepHeight = 4, wireRecheck = 8 };

struct Node {
    Int32 host;     // plug-in id
    Text className; // and description resource
    Int32 nameString = 0;
    Text name, catalogueName; // instead of the string; where the catalogue says it differently
    Bool hidden = false;      // from the host's menus

    Int32 helpButton = -1;
    Help help = Help::topic;
    Text helpPage;

    NodeType type = {};
    std::span<const Variant> variants; // by the selector, instead of the type
    Bool selectsType = false;          // the selector holds the engine's type itself
    Place place = Place::graph;
    Int32 slot = 0;
    Int32 passLink = -1; // a disabled node passes on this shader, translated for the pin
    Pin passPin = {};
    Text trace;

    Val preview;                  // constant colour of the host's previews; none: by hand
    Int32 channelLink = -1;       // the shader that answers the host's channel messages
    Bool needsData = false;       // refuses messages without data
    Bool plainNumbers = false;    // number fields instead of the module's sliders
    Bool wholeOnly = false;       // describes itself as a whole, never a single element
    std::span<const Int32> order; // of the elements, where it is not that of the rows

    Int32 boxWidth = 110, boxHeight = 100;
    UInt8 boxFlags = 0;
    NodeType boxType = {};  // gives the box the ranges of its sliders, where it is not the type
    UInt32 boxCategory = 0; // where the box has another than the catalogue
    UInt32 category = 0;    // in the catalogue
    Int32 icon = 0;

    std::span<const Row> rows; // in the order in which the translation writes them
    std::span<const Start> starts;
};

const Row* findSelector(const Node& table);
Variant variantOf(const Node& table, Int32 value); // what the selector's value stands for; its type may be `anyType`

const Node* findByHost(Int32 id);
std::span<const Node* const> all();

} // namespace nodes
