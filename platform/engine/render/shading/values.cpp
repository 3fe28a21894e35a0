#include "render/shading/values.h"

namespace Lumora::Render {

namespace {

const AttributeData* written(const NodeState& node, Attribute id) {
    const AttributeData* data = node.attribute(id);
    return data ? data : defaultOf(id);
}

} // namespace

float number(const AttributeData* data, std::size_t index) {
    if (const auto floats = array<float>(data); index < floats.size()) return floats[index];
    if (const auto integers = array<std::int32_t>(data); index < integers.size())
        return static_cast<float>(integers[index]);
    return 0;
}

Vec3 triple(const AttributeData* data) {
    if (data && data->width == 1) return Vec3{number(data)};
    return {number(data, 0), number(data, 1), number(data, 2)};
}

std::string_view text(const NodeState& node, Attribute id) {
    const auto texts = array<std::string>(node, id);
    return texts.empty() ? std::string_view{} : std::string_view{texts.front()};
}
int integer(const NodeState& node, Attribute id) {
    return static_cast<int>(number(written(node, id)));
}
Vec3 triple(const NodeState& node, Attribute id) {
    return triple(written(node, id));
}

const AttributeData* valueOn(const NodeState& node, Pin pin) {
    const int index = inputOf(node.type, pin);
    return index < 0 ? usualOf(pin) : valueOn(node, std::size_t(index));
}
const AttributeData* valueOn(SharedNode shared, Pin pin) {
    return shared.has(pin) ? valueOn(shared.node, pin) : usualOf(pin);
}
const AttributeData* valueOn(const NodeState& node, std::size_t input) {
    const NodeState* on = node.inputAt(input);
    return on && isValueNode(on->type) ? on->attribute(Attribute::value) : defaultOf(node.type, input);
}

std::vector<Vec3> triples(SharedNode node, Pin pin, std::vector<float>& times) {
    const AttributeData* data = valueOn(node, pin);
    const auto floats = array<float>(data);
    if (!data || data->times.size() < 2 || floats.size() < data->times.size() * 3) {
        times.clear();
        return {triple(data)};
    }
    times = data->times;
    std::vector<Vec3> samples;
    for (std::size_t i = 0; i < times.size(); ++i)
        samples.emplace_back(floats[3 * i], floats[3 * i + 1], floats[3 * i + 2]);
    return samples;
}

} // namespace Lumora::Render
