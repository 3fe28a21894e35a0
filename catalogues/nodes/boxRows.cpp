/*
 * Turns a node table into the list of rows that its editor box shows. boxRows takes the rows with
 * a box number, sorts them by it, expands the repeated ones through toBoxRow and ties each to its
 * section header. The result points back into the table's rows, so the table must outlive it. The
 * remaining functions pick the table for a host id and tell which categories and engine type
 * belong to a box or row.
 */
#include "catalogues/nodes/boxRows.h"

#include "catalogues/nodes/families.h"
#include "catalogues/nodes/tags.h"

#include <algorithm>

namespace nodes {

// The three tags are tried first, then family::others, and findByHost comes last, so a host id
// found in several places gets the earliest match.
const Node* findForBox(Int32 host) {
    for (const Node* tag : {&tags::daylight, &tags::environment, &tags::object})
        if (tag->host == host) return tag;
    const auto other = std::ranges::find(family::others, host, &Node::host);
    return other != family::others.end() ? &*other : findByHost(host);
}

UInt32 boxCategory(const Node& table) {
    return table.boxCategory ? table.boxCategory : table.category;
}

NodeType boxType(const Node& table, Int32 kind) {
    return table.boxType != NodeType{} ? table.boxType : variantOf(table, kind).type;
}

// An explicit accepts decides alone. Only byKind leaves the first switch and lets the row's kind
// choose, so a transform row with Accepts::any still gives kAnyCategory.
UInt32 acceptedCategories(const Row& row) {
    switch (row.accepts) {
    case Accepts::any:
        return kAnyCategory;
    case Accepts::emission:
        return NODECAT_EMISSION;
    case Accepts::medium:
    case Accepts::anyMedium:
        return NODECAT_MEDIUM;
    case Accepts::displacement:
        return NODECAT_DISPLACEMENT;
    case Accepts::volumeRamp:
        return NODECAT_VOLUMERAMP;
    case Accepts::toonRamp:
        return NODECAT_TOONRAMP;
    case Accepts::roundEdges:
        return NODECAT_ROUNDEDGES;
    case Accepts::materialLayer:
        return NODECAT_MATERIALLAYER;
    case Accepts::aov:
        return NODECAT_AOV;
    case Accepts::byKind:
        break;
    }
    switch (row.kind) {
    case Kind::transform:
        return NODECAT_TRANSFORM;
    case Kind::projection:
        return NODECAT_PROJECTION;
    case Kind::material:
        return NODECAT_MATERIAL;
    default:
        return kTextureCategories;
    }
}

namespace {

BoxRow::Control controlOf(const Row& row) {
    if (!row.choices.empty()) return BoxRow::Control::list;
    switch ((row.init ? row.init : fallback(row)).type) {
    case Val::Type::boolean:
        return BoxRow::Control::checkBox;
    case Val::Type::vector:
        return BoxRow::Control::color;
    default:
        return BoxRow::Control::slider;
    }
}

BoxRow toBoxRow(const Row& row, Int32 number) {
    BoxRow made{.row = &row,
                .kind = row.kind == Kind::group ? BoxRow::Kind::section : BoxRow::Kind::control,
                .label = row.label};
    // number counts from 0: for a plain row with repeat 3, link 100 and value 200, the last copy
    // has number 2, a label ending in 3 and parameters 102 and 202.
    if (row.repeat > 1) made.label += String::IntToString(number + 1);
    if (!(row.look & boxAlways)) made.toggle = row.toggle;
    if (made.kind == BoxRow::Kind::section) return made;

    if (row.link >= 0 && !(row.flags & linkUnread)) {
        made.kind = BoxRow::Kind::input;
        made.link = row.link + number;
        made.accepts = acceptedCategories(row);
    }
    if (row.value < 0 || row.look & linkOnly) return made;
    const Row& shown = row.look & colorControl ? colorOf(row) : row;
    made.value = shown.value + number;
    made.control = controlOf(shown);
    made.choices = row.boxChoices.empty() ? row.choices : row.boxChoices;
    if (row.rangeOf != Pin{})
        made.pin = row.rangeOf;
    else if (!(row.look & freeRange) && (row.pin.form == Input::Form::pin || row.pin.form == Input::Form::inner))
        made.pin = Pin(row.pin.id);
    return made;
}

} // namespace

std::vector<BoxRow> boxRows(const Node& table) {
    std::vector<const Row*> ordered;
    for (const Row& row : table.rows)
        if (row.box) ordered.push_back(&row);
    // Stable, so rows with the same box number keep their table order.
    std::ranges::stable_sort(ordered, {}, [](const Row* row) { return row->box; });

    // Neighbours that repeat take turns.
    std::vector<BoxRow> made;
    for (auto first = ordered.begin(); first != ordered.end();) {
        const UInt8 times = (*first)->repeat;
        // Two neighbours A and B with repeat 2 come out as A1, B1, A2, B2; a row with repeat 1
        // passes singly.
        const auto last =
            times == 1 ? first + 1
                       : std::find_if(first, ordered.end(), [&](const Row* row) { return row->repeat != times; });
        for (Int32 number = 0; number < times; ++number)
            for (auto row = first; row != last; ++row) made.push_back(toBoxRow(**row, number));
        first = last;
    }
    // Needs the finished list, as a header may stand after its rows and section is an index into
    // made. Without a matching header it stays -1.
    for (BoxRow& each : made) {
        const auto header = std::ranges::find_if(made, [&](const BoxRow& other) {
            return other.kind == BoxRow::Kind::section && other.row->element == each.row->group;
        });
        if (header != made.end()) each.section = Int32(header - made.begin());
    }
    return made;
}

} // namespace nodes
