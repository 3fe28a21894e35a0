// Which of its kinds a host node with a selector is.
#pragma once

#include "c4d.h"
#include "catalogues/nodes/node.h"

nodes::Variant getVariant(const nodes::Node& table, const BaseList2D* node);
