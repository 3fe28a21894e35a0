// What a host class does with the table of its node: defaults, description and buttons. The same for shaders and
// materials.
#pragma once

#include "c4d.h"
#include "catalogues/nodes/node.h"

void setDefaults(const nodes::Node& table, BaseList2D* node);

// What the engine gets for a parameter that the node does not hold, so that the user sees it too.
void getMissingValue(const nodes::Node& table, const BaseList2D* node, const DescID& id, GeData& value, Int32& flags);

Bool isComplete(const nodes::Node& table, const BaseList2D* node); // false: its colour ramp is missing

// Adds every element that the node shows with its present settings. `singleId` is the one asked for, or null.
void addElements(const nodes::Node& table, const BaseList2D* node, Description* description, const DescID* singleId);

// A button of the table. Cancelled: the user closed its menu.
enum class Press { unknown, done, cancelled };
Press pressButton(const nodes::Node& table, BaseList2D* node, Int32 button);

// Takes away the last of as many inputs as a parameter counts, in one undo step. `least` of them stay.
void removeLastInput(BaseList2D* node, Int32 countId, Int32 firstLink, Int32 least = 0);

// The help button: its value, its picture, and the topic it opens.
Bool isHelpButton(const nodes::Node& table, const DescID& id);
void getButtonValue(const BaseList2D* node, const DescID& id, GeData& value, Int32& flags);
void openHelp(const nodes::Node& table);
