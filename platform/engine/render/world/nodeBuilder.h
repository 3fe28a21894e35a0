// Makes records of nodes without a store: for previews and for tests.
#pragma once

#include "render/shading/values.h"

namespace Lumora::Render {

template <class T>
AttributeRef attributeData(std::vector<T> values, std::size_t width = 1, std::vector<float> times = {}) {
    return std::make_shared<const AttributeData>(AttributeData{std::move(values), width, std::move(times)});
}

class NodeBuilder {
public:
    explicit NodeBuilder(NodeType type, std::string name = {}) {
        state->type = type;
        state->name = std::move(name);
        state->inputs.resize(state->staticInputs());
    }

    NodeBuilder& set(Pin pin, NodeRef node) {
        const int index = staticInputIndex(state->type, pin);
        if (index >= 0) state->inputs[std::size_t(index)] = std::move(node);
        return *this;
    }
    NodeBuilder& set(Pin pin, float value) { return set(pin, floats(NodeType::floatValue, {value})); }
    NodeBuilder& set(Pin pin, Vec3 value) {
        return set(pin, floats(NodeType::floatValue, {value.x, value.y, value.z}));
    }
    NodeBuilder& set(Attribute id, AttributeRef data) {
        state->attributes.emplace_back(id, std::move(data));
        return *this;
    }
    NodeBuilder& add(NodeRef input) { // behind the static ones
        state->inputs.push_back(std::move(input));
        return *this;
    }
    NodeBuilder& identity(const void* node) {
        state->node = static_cast<const ApiNode*>(node);
        return *this;
    }
    operator NodeRef() const { return std::make_shared<const NodeState>(*state); } // records never change

    static NodeRef floats(NodeType type, std::vector<float> values) {
        const std::size_t width = values.size();
        return NodeBuilder(type).set(Attribute::value, attributeData(std::move(values), width));
    }
    static NodeRef color(Vec3 v) { return floats(NodeType::rgbSpectrum, {v.x, v.y, v.z}); }

private:
    std::shared_ptr<NodeState> state = std::make_shared<NodeState>();
};

} // namespace Lumora::Render
