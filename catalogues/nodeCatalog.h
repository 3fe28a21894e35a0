// The list of node types that the node editor and the "Tex" buttons offer: sections, each with a header, and in them
// the nodes. A node of several kinds is a group, which its kinds follow. `lumoraLive::nodeCatalog` keeps the list.
#pragma once

#include "c4d.h"
#include "catalogues/category.h"

#include <span>

struct NodeCatalogEntry {
    String name;
    String scriptPath;        // of an OSL script, below the OSL folder
    Bool hasVariants = false; // the variants follow
    Int32 parentIndex = 0;    // of a variant: its entry with hasVariants
    Int32 pluginId = 0;       // 0: the header of a section
    Int32 subType = 0;        // what the node's selector gets
    Int32 iconId = 0;
    UInt32 category = 0;
};

// `scripts` are files below the OSL folder, `folders` the ones they lie in.
std::vector<NodeCatalogEntry> makeNodeCatalog(std::span<const String> scripts, std::span<const String> folders);
Bool isEmptyGroup(const std::vector<NodeCatalogEntry>& catalog, std::size_t entry); // a folder without scripts
