// The list of node types that the node editor offers.
#pragma once

#include "c4d.h"

struct NodeCatalogEntry {
    String name;
    String scriptPath;        // of an OSL script, below the OSL folder
    Bool hasVariants = false; // the variants follow
    Int32 parentIndex = 0;    // of a variant: its entry with hasVariants
    Int32 pluginId = 0;       // 0: the head of a section
    Int32 subType = 0;
    Int32 category = 0; // bits
    Int32 textId = 0;
    Int32 iconId = 0;
};
