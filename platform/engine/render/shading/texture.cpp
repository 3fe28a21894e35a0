#include "render/shading/texture.h"

#include "render/shading/textures/drawing.h"

#include <stdexcept>

namespace Lumora::Render {

namespace {

const Drawing& drawingOf(NodeType type) {
    static const auto all = [] {
        std::unordered_map<NodeType, const Drawing*> found;
        for (const auto& subject :
             {drawings::combinations, drawings::colors, drawings::gradients, drawings::images, drawings::noises,
              drawings::patterns, drawings::effects, drawings::surface, drawings::surroundings, drawings::values})
            for (const Drawing& drawing : subject) found.emplace(drawing.type, &drawing);
        return found;
    }();
    const auto found = all.find(type);
    if (found == all.end()) throw std::logic_error("nobody draws textures of type " + std::to_string(int(type)));
    return *found->second;
}

constexpr int kMaxDepth = 200; // of a tree; deeper ones are cut

} // namespace

Texture TextureCompiler::compile(const NodeState& node) {
    if (isValueNode(node.type)) return triple(node.attribute(Attribute::value));
    if (const auto known = compiled.find(&node); known != compiled.end()) return known->second;
    if (depth >= kMaxDepth) return {};
    ++depth;
    Texture result = drawingOf(node.type).make(*this, node);
    --depth;
    compiled.emplace(&node, result);
    return result;
}

Texture TextureCompiler::on(const NodeState& node, Pin pin) {
    const int index = inputOf(node.type, pin);
    return index < 0 ? triple(usualOf(pin)) : onInput(node, std::size_t(index));
}
Texture TextureCompiler::on(SharedNode shared, Pin pin) {
    return shared.has(pin) ? on(shared.node, pin) : triple(usualOf(pin));
}
Texture TextureCompiler::onInput(const NodeState& node, std::size_t input) {
    const NodeState* on = node.inputAt(input);
    return on ? compile(*on) : triple(defaultOf(node.type, input));
}

Texture passedOn(TextureCompiler& textures, const NodeState& node) {
    return textures.onInput(node, 0);
}

Texture finished(TextureCompiler& textures, SharedNode node, Texture texture) {
    const Texture power = textures.on(node, Pin::power);
    const float gamma = number(node, Pin::gamma);
    const bool invert = flag(node, Pin::invert);
    if (power.always(1) && gamma == 1 && !invert) return texture;
    return Texture::Function([=](const Point& p) {
        Vec3 v = texture(p) * power(p);
        if (gamma != 1) v = each(v, [&](float x) { return x > 0 ? std::pow(x, gamma) : x; });
        return invert ? Vec3{1} - v : v;
    });
}

} // namespace Lumora::Render
