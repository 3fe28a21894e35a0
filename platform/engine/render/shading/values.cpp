#include "render/shading/values.h"

namespace Lumora::Render {

float number(const AttributeData* data, std::size_t index, float fallback) {
    if (!data) return fallback;
    if (const auto floats = array<float>(data); index < floats.size()) return floats[index];
    if (const auto integers = array<std::int32_t>(data); index < integers.size())
        return static_cast<float>(integers[index]);
    return fallback;
}

std::string_view text(const NodeState& node, Attribute id) {
    const auto texts = array<std::string>(node, id);
    return texts.empty() ? std::string_view{} : std::string_view{texts.front()};
}

int integer(const NodeState& node, Attribute id, int fallback) {
    return static_cast<int>(number(node.attribute(id), 0, static_cast<float>(fallback)));
}

Vec3 triple(const NodeState& node, Attribute id, Vec3 fallback) {
    const AttributeData* data = node.attribute(id);
    if (!data) return fallback;
    if (data->width == 1) return Vec3{number(data, 0, fallback.x)}; // a single number stands for all three
    return {number(data, 0, fallback.x), number(data, 1, fallback.y), number(data, 2, fallback.z)};
}

float number(const NodeState& node, Pin pin, float fallback) {
    const NodeState* value = node.input(pin);
    return value ? number(value->attribute(Attribute::value), 0, fallback) : fallback;
}

int integer(const NodeState& node, Pin pin, int fallback) {
    return static_cast<int>(std::lround(number(node, pin, static_cast<float>(fallback))));
}

bool flag(const NodeState& node, Pin pin, bool fallback) {
    return number(node, pin, fallback ? 1.F : 0.F) != 0;
}

Vec3 triple(const NodeState& node, Pin pin, Vec3 fallback) {
    const NodeState* value = node.input(pin);
    return value ? triple(*value, Attribute::value, fallback) : fallback;
}

std::vector<Vec3> triples(const NodeState& node, Pin pin, Vec3 fallback, std::vector<float>& times) {
    const NodeState* value = node.input(pin);
    const AttributeData* data = value ? value->attribute(Attribute::value) : nullptr;
    const auto floats = array<float>(data);
    if (!data || data->times.size() < 2 || floats.size() < data->times.size() * 3) {
        times.clear();
        return {triple(node, pin, fallback)};
    }
    times = data->times;
    std::vector<Vec3> samples;
    for (std::size_t i = 0; i < times.size(); ++i)
        samples.emplace_back(floats[3 * i], floats[3 * i + 1], floats[3 * i + 2]);
    return samples;
}

} // namespace Lumora::Render
