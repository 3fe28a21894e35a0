// Textures: node trees compiled to functions of the point that is shaded.
#pragma once

#include "render/sampling.h"
#include "render/shading/image.h"

#include <bit>
#include <functional>
#include <unordered_map>

namespace Lumora::Render {

class Shape;
class World;
struct Material;

enum class RayKind : std::uint8_t { camera, shadow, diffuse, reflection, refraction, occlusion };

// Where a texture is looked up.
struct Point {
    Vec3 position, object; // in world and in object space
    Vec3 uvw, cloneUv;
    Vec3 normal{0, 0, 1}, smoothNormal{0, 0, 1}, geometricNormal{0, 0, 1}; // world space
    Vec3 lift;                // from the triangle to the smooth surface that its normals tell of; through a hair
    Vec3 tangentU, tangentV;  // change of the position over u and v
    Vec3 direction{0, 0, -1}; // of the ray that came here
    float distance = 0;       // that it went
    float time = 0;           // of that ray: 0 shutter opens, 1 it closes
    RayKind ray = RayKind::camera;
    bool backSide = false, belowSkin = false;
    Vec2 screen, film{1, 1};        // 0 to 1; pixels
    float seenWidth = 0;            // of all that the film shows at this distance
    const Affine* camera = nullptr; // its way to the right, up and forward, and its place; null without one
    Vec3 instancePosition, layerColor{1};
    std::int32_t instanceId = 0;
    Affine toObject;
    // For named vertex attributes.
    const Shape* shape = nullptr;
    std::uint32_t primitive = 0;
    bool onHair = false;
    Vec2 barycentric;
    // For textures that look around; null in previews of a texture alone.
    const World* world = nullptr;
    std::uint32_t instance = 0;
    float random = 0.5F;

    bool operator==(const Point&) const = default;
};

// Another one for each use of a point.
inline Vec2 randomPair(const Point& p, int use) {
    const std::uint32_t bits = mixBits(std::bit_cast<std::uint32_t>(p.random), std::uint32_t(use));
    return {toUnit(bits), toUnit(mixBits(bits))};
}

class Texture {
public:
    using Function = std::function<Vec3(const Point&)>;

    Texture(Vec3 value = {}) : value(value) {}
    Texture(float value) : value(value) {}
    Texture(Function function) : function(std::make_shared<const Function>(std::move(function))) {}

    Vec3 operator()(const Point& point) const { return function ? (*function)(point) : value; }
    bool constant() const { return !function; }
    bool always(float v) const { return constant() && value == Vec3{v}; }

private:
    Vec3 value;
    std::shared_ptr<const Function> function;
};

// From a point to texture coordinates.
using Projection = std::function<Vec3(const Point&)>;

// The matrix of a transform node; the identity for null.
Affine transformOf(const NodeState* node);

class TextureCompiler {
public:
    explicit TextureCompiler(ImageCache& images, float time = 0) : images(images), time(time) {}

    // What hangs on a pin or input; plain values and defaults too.
    Texture on(const NodeState& node, Pin pin);
    Texture on(SharedNode node, Pin pin);
    Texture onInput(const NodeState& node, std::size_t input);
    Texture compile(const NodeState& node);
    // Images on it hold directions: no gamma, and the weaker they are the flatter.
    Texture normalsOn(SharedNode node, Pin pin);

    // Of a transform on a texture.
    Affine placeOf(const NodeState* transform) const;
    // Of a texture node: its projection, then its own transform.
    Projection projectionOf(SharedNode node);
    Projection projection(const NodeState& node); // that a projection node stands for

    ImageCache& images;
    const float time; // of the frame, in seconds
    bool readsNormals = false;
    bool turnsScene = false;  // textures lie around it: a transform turns what is seen there, not the picture
    bool followsTime = false; // something that was compiled looks different at another time
    std::unordered_map<const NodeState*, std::shared_ptr<Material>> materials; // of which others are mixed
    int materialsWithCaptures = 0;

private:
    struct Compiled {
        Texture texture;
        unsigned lookUps; // of textures, for each of its own
    };
    std::unordered_map<const NodeState*, Compiled> compiled, compiledNormals;
    int depth = 0;
    unsigned lookUps = 0;
};

} // namespace Lumora::Render
