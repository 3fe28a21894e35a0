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

// The plain value on a pin; the default of the pin when nothing was written, or when something else hangs there.
const AttributeData* valueOn(const NodeState& node, Pin pin);
const AttributeData* valueOn(const NodeState& node, std::size_t input);
float number(const NodeState& node, Pin pin);
int integer(const NodeState& node, Pin pin);
bool flag(const NodeState& node, Pin pin);
Vec3 triple(const NodeState& node, Pin pin);

// For readers of many types: what holds where the type lacks the pin.
inline bool has(const NodeState& node, Pin pin) {
    return staticInputIndex(node.type, pin) >= 0;
}
inline float number(const NodeState& node, Pin pin, float otherwise) {
    return has(node, pin) ? number(node, pin) : otherwise;
}
inline int integer(const NodeState& node, Pin pin, int otherwise) {
    return has(node, pin) ? integer(node, pin) : otherwise;
}
inline bool flag(const NodeState& node, Pin pin, bool otherwise) {
    return has(node, pin) ? flag(node, pin) : otherwise;
}
inline Vec3 triple(const NodeState& node, Pin pin, Vec3 otherwise) {
    return has(node, pin) ? triple(node, pin) : otherwise;
}

// The value over time, at the times of the samples; one value without animation.
std::vector<Vec3> triples(const NodeState& node, Pin pin, std::vector<float>& times);

} // namespace Lumora::Render
