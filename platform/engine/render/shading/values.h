// Reading plain values from the node store's records.
#pragma once

#include "render/vector.h"
#include "snapshot.h"

#include <span>
#include <string_view>

namespace Lumora::Render {

// Numbers of an attribute; empty when it is missing or of another kind.
template <class T>
std::span<const T> array(const AttributeData* data) {
    if (data)
        if (const auto* values = std::get_if<std::vector<T>>(&data->values)) return *values;
    return {};
}
template <class T>
std::span<const T> array(const NodeState& node, Attribute id) {
    return array<T>(node.attribute(id));
}

float number(const AttributeData* data, std::size_t index = 0); // 0 when there is none
Vec3 triple(const AttributeData* data);                         // a single number stands for all three

std::string_view text(const NodeState& node, Attribute id);
int integer(const NodeState& node, Attribute id);
Vec3 triple(const NodeState& node, Attribute id);

// A node for readers that serve several types: a pin that its type lacks counts as it usually does. All others must
// know their pins.
struct SharedNode {
    SharedNode(const NodeState& node) : node(node), type(node.type) {}
    operator const NodeState&() const { return node; }
    const NodeState* input(Pin pin) const { return has(pin) ? node.input(pin) : nullptr; }
    bool has(Pin pin) const { return staticInputIndex(node.type, pin) >= 0; }

    const NodeState& node;
    NodeType type;
};

// The plain value on a pin; the default of the pin when nothing was written, or when something else hangs there.
const AttributeData* valueOn(const NodeState& node, Pin pin);
const AttributeData* valueOn(const NodeState& node, std::size_t input);
const AttributeData* valueOn(SharedNode node, Pin pin);
template <class Node>
float number(const Node& node, Pin pin) {
    return number(valueOn(node, pin));
}
template <class Node>
int integer(const Node& node, Pin pin) {
    return static_cast<int>(std::lround(number(node, pin)));
}
template <class Node>
bool flag(const Node& node, Pin pin) {
    return number(node, pin) != 0;
}
template <class Node>
Vec3 triple(const Node& node, Pin pin) {
    return triple(valueOn(node, pin));
}

// The value over time, at the times of the samples; one value without animation.
std::vector<Vec3> triples(SharedNode node, Pin pin, std::vector<float>& times);

} // namespace Lumora::Render
