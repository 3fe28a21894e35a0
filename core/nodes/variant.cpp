#include "core/nodes/variant.h"

#include "core/nodes/parameter.h"

nodes::Variant getVariant(const nodes::Node& table, const BaseList2D* node) {
    const nodes::Row* selector = nodes::findSelector(table);
    return nodes::variantOf(table, selector ? getPrmInt(node, selector->value, fallback(*selector).toInt()) : 0);
}
