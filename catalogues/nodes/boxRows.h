// The rows of a node's box in the node editor, read from the node's table. Which of them show depends on the node's
// kind (`row->when.boxed`) and on a parameter (`toggle`).
#pragma once

#include "c4d.h"
#include "catalogues/nodes/node.h"

#include <vector>

namespace nodes {

struct BoxRow {
    enum class Kind : Int32 { input = 1, control = 3, section = 6 };
    enum class Control : Int32 { none, checkBox, slider, list, color };

    const Row* row;
    Kind kind;
    String label;
    Int32 link = -1, value = -1; // parameters; 0 is one too
    Control control = Control::none;
    Lumora::Pin pin = {}; // of the box's engine type; gives the slider its range
    UInt32 accepts = 0;   // categories
    Int32 toggle = -1;    // the row shows while this parameter is on
    Int32 section = -1;   // the place of its header in the list
    Choices choices;
};

// The table for a box: also of tags, objects and the host's nodes. Null: a plain box of a host shader.
const Node* findForBox(Int32 host);
std::vector<BoxRow> boxRows(const Node& table);

UInt32 acceptedCategories(const Row& row); // what a wire into the row may come from
UInt32 boxCategory(const Node& table);
NodeType boxType(const Node& table, Int32 kind); // an engine node of this type knows the ranges

} // namespace nodes
