// Settings as rows of a table. Whatever resets, stores, shows or edits a record of settings reads the same rows; by
// hand stands only what is special.
#pragma once

#include "c4d.h"
#include "catalogues/value.h"
#include "lumora.h"

#include <atomic>
#include <span>
#include <variant>

namespace setting {

using Lumora::Attribute, Lumora::Pin;
using table::Choices, table::Range, table::Text, table::Val;

// The member that holds the value; its type decides how a reader treats the row. UInt32 is a mask of ten switches.
using Field = std::variant<Bool*, Int32*, UInt32*, Float32*, Float*, Vector*, String*, Filename*, std::atomic<Bool>*,
                           std::atomic<Int32>*, std::atomic<Float>*>;

enum class Stored : UInt8 { asField, boolean, real };              // type in the container
enum class Conversion : UInt8 { same, oneMinus, plusOne, giMode }; // on the way to the engine
enum class After : UInt8 { nothing, store, redrawViews, newImage, outOfCore, nodeEditor };

constexpr Text kNoEffect = "Changes nothing. It is here for the settings of older versions."; // as help

struct Look {
    Text label, help; // the help is one sentence: what it does to the picture, and when to touch it
    Range range;
    Choices choices;
    Bool byPlace = false; // the drop-down's entries count from 0, whatever they stand for

    constexpr Look() = default;
    constexpr Look(Text label, Range range = {}, Choices choices = {}, Bool byPlace = false)
        : Look(label, {}, range, choices, byPlace) {}
    constexpr Look(Text label, Text help, Range range = {}, Choices choices = {}, Bool byPlace = false)
        : label(label), help(help), range(range), choices(choices), byPlace(byPlace) {}
};
Int32 toGadget(const Look& look, Int32 value); // the entry that stands for the value; -1: none does
// What the list does not know renders like the usual value, and shows as that one.
Int32 findShownChoice(const Look& look, Int32 value, const Val& usual);
Int32 fromGadget(const Look& look, Int32 entry);

template <class Record>
struct Row {
    Field (*field)(Record&);
    Text key = {}, code = {}; // for edits by name and by code
    Int32 id = 0;             // in the container; 0: not stored
    Stored stored = Stored::asField;
    Val reset = {};       // of a new record; empty: left alone
    Val init = {};        // in a new container; empty: not written
    Val missing = {};     // when the container lacks the entry; empty: as reset
    Bool keep = false;    // when the container lacks the entry the field stays as it is
    Bool current = false; // a new container gets what the record holds
    Lumora::Pin pin = Lumora::Pin::none;
    Lumora::Attribute attribute = Lumora::Attribute::none; // instead of a pin; its changes do not count
    Conversion conversion = Conversion::same;
    Text when = {}; // pushed only while the switch of this key is on
    Int32 gadget = 0;
    Look look = {};
    Int32 opens = 0;              // group of gadgets that shows while this switch is on
    Bool shared = false;          // stands on several pages
    After after = After::nothing; // follows an edit by the user
};

template <class Record>
using Rows = std::span<const Row<Record>>;

// For the rows' `field`: the member itself.
template <auto Member>
constexpr auto member = [](auto& record) -> Field { return &(record.*Member); };

void assign(const Field& field, const Val& value);
// Rounds toward zero and stays within the field's type. Not a number: the field keeps its value, a switch is on.
void assign(const Field& field, Float value);
void store(BaseContainer& container, Int32 id, const Field& field, Stored stored);
void storeValue(BaseContainer& container, Int32 id, const Val& value); // in the value's own type
// False: no entry, or one without a value that fits.
Bool load(const BaseContainer& container, Int32 id, const Field& field);

template <class Record>
void reset(Rows<Record> rows, Record& record) {
    for (const Row<Record>& row : rows)
        if (row.reset) assign(row.field(record), row.reset);
}

template <class Record>
void write(Rows<Record> rows, Record& record, BaseContainer& container) {
    for (const Row<Record>& row : rows)
        if (row.id && !row.shared) store(container, row.id, row.field(record), row.stored);
}

template <class Record>
void writeInit(Rows<Record> rows, Record& record, BaseContainer& container) {
    for (const Row<Record>& row : rows) {
        if (row.init) storeValue(container, row.id, row.init);
        if (row.current) store(container, row.id, row.field(record), row.stored);
    }
}

template <class Record>
void read(Rows<Record> rows, Record& record, const BaseContainer& container) {
    for (const Row<Record>& row : rows)
        if (row.id && !row.shared && !load(container, row.id, row.field(record)) && !row.keep)
            assign(row.field(record), row.missing ? row.missing : row.reset);
}

} // namespace setting
