// What an engine item's own text says for the module: where the node editor drew the node, and marks in front of it.
#pragma once

#include "c4d.h"
#include "lumora.h"

// Replaces the whole text. Nodes that the editor never showed leave it.
void storeBoxLayout(const BaseList2D* node, Lumora::ApiItem* item);
// Into the host's node, unless the item's text names no place.
void readBoxLayout(const Lumora::ApiItem& item, BaseList2D& node);

void addPluginDataTag(Lumora::ApiItem& item, std::string_view name); // once, as "<name>"
void removePluginDataTag(Lumora::ApiItem& item, std::string_view name);
// What follows the name in the first mark that begins with it; empty: there is none.
std::string getPluginDataTag(const Lumora::ApiItem& item, std::string_view name);
