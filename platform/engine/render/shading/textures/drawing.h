// How textures are drawn: a table for each subject, and what the drawings are put together from.
#pragma once

#include "render/shading/texture.h"

#include <span>

namespace Lumora::Render {

struct Drawing {
    NodeType type;
    Texture (*make)(TextureCompiler&, const NodeState&);
};
namespace drawings {
extern const std::span<const Drawing> combinations, colors, gradients, images, noises, patterns, effects, surface,
    surroundings, values;
} // namespace drawings

// The first input as it is: of types that only change what kind of value something is.
Texture passedOn(TextureCompiler& textures, const NodeState& node);

// How much an image covers.
Texture imageAlpha(TextureCompiler& textures, const NodeState& node);

// A texture whose numbers stand for colours of the space that the node names.
Texture inSpace(const NodeState& node, Texture texture);

// The corrections that many textures have at their end: power, gamma, inversion.
Texture finished(TextureCompiler& textures, SharedNode node, Texture texture);

// A number or a colour over the texture's coordinates.
template <class F>
Texture over(TextureCompiler& textures, const NodeState& node, F value) {
    return finished(textures, node, Texture::Function([uvw = textures.projectionOf(node), value](const Point& p) {
                        if constexpr (std::is_invocable_v<F, Vec3>)
                            return Vec3{value(uvw(p))};
                        else
                            return Vec3{value(uvw(p), p)};
                    }));
}

template <class F>
Texture unary(Texture a, F f) {
    if (a.constant()) return f(a({}));
    return Texture::Function([=](const Point& p) { return f(a(p)); });
}
template <class F>
Texture binary(Texture a, Texture b, F f) {
    if (a.constant() && b.constant()) return f(a({}), b({}));
    return Texture::Function([=](const Point& p) { return f(a(p), b(p)); });
}

inline float fraction(float v) {
    return v - std::floor(v);
}
inline Vec2 turned(Vec2 p, float angle) {
    const float c = std::cos(angle), s = std::sin(angle);
    return {c * p.x - s * p.y, s * p.x + c * p.y};
}

} // namespace Lumora::Render
