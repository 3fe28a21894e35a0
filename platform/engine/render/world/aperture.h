// What the opening of a lens does to a picture: its shape in the blur, errors of the glass, and a second focus.
#pragma once

#include "render/world/environment.h"

namespace Lumora::Render {

class Aperture {
public:
    Aperture() = default;
    Aperture(const NodeState& camera, TextureCompiler& textures);

    struct Passage {
        Vec2 point;       // where the light goes through, from the middle
        float weight = 1; // 0: the barrel of the lens is in the way
    };
    bool matters() const { return radius > 0 || vignetteWay != 0; }
    // Of the light for a place on the film; `random` spreads it over the opening.
    Passage pass(Vec2 film, Vec2 random) const;
    // How a ray through the point bends away from the one through the middle, for a focus at distance 1.
    Vec2 bend(Vec2 film, Vec2 point, float focus) const;

    float radius = 0;

private:
    Vec2 polygon(Vec2 random) const;

    enum Shape { plain, circular, polygonal, notched, custom };
    int shape = plain, blades = 0;
    float aspect = 1, turn = 0, roundness = 1, edge = 1, obstruction = 0, notch = 0, notchDepth = 0;
    static constexpr int kCells = 32;
    LightChoice cells; // of an opening that a picture shows
    float vignetteWay = 0, vignetteSize = 1;
    float spherical = 0, coma = 0, astigmatism = 0, curvature = 0;
};

// Half of the picture has a focus of its own.
class Diopter {
public:
    Diopter() = default;
    explicit Diopter(const NodeState& camera);
    float focusAt(Vec2 film, float focus) const;
    Vec3 guide(Vec2 film) const; // tints the border when it is to be seen

private:
    float beyond(Vec2 film) const; // the border
    bool on = false, shown = false;
    float focus = 1, width = 0, falloff = 1;
    Vec2 normal, middle;
};

} // namespace Lumora::Render
