// The nodes that windows offer, with their icons.
#pragma once

#include "catalogues/nodeCatalog.h"
#include "core/kept.h"

#include <span>
#include <vector>

extern Kept<std::vector<NodeCatalogEntry>> nodeCatalog;

// With the OSL scripts, and the folders that they lie in.
void buildNodeCatalog(std::span<const String> scripts, std::span<const String> folders);
