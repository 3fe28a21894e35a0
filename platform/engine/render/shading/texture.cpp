#include "render/shading/texture.h"

#include "render/shading/textures/drawing.h"

#include <array>
#include <atomic>
#include <stdexcept>
#include <utility>

namespace Lumora::Render {

namespace {

const Drawing* findDrawing(NodeType type) {
    static const auto all = [] {
        std::unordered_map<NodeType, const Drawing*> found;
        for (const auto& subject :
             {drawings::combinations, drawings::colors, drawings::gradients, drawings::images, drawings::noises,
              drawings::patterns, drawings::effects, drawings::surface, drawings::surroundings, drawings::values})
            for (const Drawing& drawing : subject) found.emplace(drawing.type, &drawing);
        return found;
    }();
    const auto found = all.find(type);
    return found == all.end() ? nullptr : found->second;
}

const Drawing& drawingOf(NodeType type) {
    if (const Drawing* found = findDrawing(type)) return *found;
    throw std::logic_error("nobody draws textures of type " + std::to_string(int(type)));
}

constexpr int kMaxDepth = 200; // of a tree; deeper ones are cut

// Keeps the last value of each thread: where textures share what lies below them, and that shares again, the ways to
// the lowest double with each level.
Texture remembered(Texture texture) {
    struct Last {
        std::uint64_t texture = 0;
        Point point;
        Vec3 value;
    };
    static std::atomic<std::uint64_t> count = 0;
    return Texture::Function([texture = std::move(texture), id = ++count](const Point& p) {
        thread_local std::array<Last, 64> places;
        Last& last = places[id % places.size()];
        if (last.texture == id && last.point == p) return last.value;
        const Vec3 value = texture(p); // may need the same place
        last = {id, p, value};
        return value;
    });
}
constexpr unsigned kManyLookUps = 64; // from here on remembering costs less

} // namespace

Texture TextureCompiler::compile(const NodeState& node) {
    if (isValueNode(node.type)) return triple(node.attribute(Attribute::value));
    auto& all = readsNormals ? compiledNormals : compiled;
    if (const auto known = all.find(&node); known != all.end()) {
        lookUps += known->second.lookUps;
        return known->second.texture;
    }
    if (depth >= kMaxDepth) return {};
    ++depth;
    const unsigned others = std::exchange(lookUps, 1);
    Texture result = drawingOf(node.type).make(*this, node);
    if (lookUps >= kManyLookUps && !result.constant()) {
        result = remembered(std::move(result));
        lookUps = 1;
    }
    --depth;
    all.emplace(&node, Compiled{result, lookUps});
    lookUps += others;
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
    // Anything may be wired to it, such as an emission that is to be seen alone.
    const bool hasTexture = on && (isValueNode(on->type) || findDrawing(on->type));
    return hasTexture ? compile(*on) : triple(defaultOf(node.type, input));
}

Texture TextureCompiler::normalsOn(SharedNode node, Pin pin) {
    const bool before = std::exchange(readsNormals, true);
    Texture texture = on(node, pin);
    readsNormals = before;
    return texture;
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
