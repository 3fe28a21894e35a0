// The surface under a scatter object: where on it clones may stand, and how.
#pragma once

#include "core/objects/texProjection.h"
#include "materials/toEngine/shaderBaking.h"
#include "plugins/objects/placedClones.h"
#include "plugins/objects/scatterWork.h"
#include "plugins/objects/scatteredClones.h"

#include <array>
#include <optional>

class ScatterSurface {
public:
    ScatterSurface(BaseObject& scatter, BaseObject& surface, PolygonObject& mesh, Int32 kinds, ScatterWork& work);
    ~ScatterSurface();

    void fillVertices(ScatteredClones& clones);
    void fillPolygons(ScatteredClones& clones);
    void fillPoisson(ScatteredClones& clones);

private:
    struct Face {
        Vector normal;
        Float area = 0, firstArea = 0; // of both triangles, and of the first
        Float areaSoFar = 0;           // with all before it
        Int32 thrown = 0;              // clones that fell on it
    };
    class FaceFinder;
    class Throws;
    // A clone on its way.
    struct Candidate {
        Vector position, direction, uvw; // in the space of the surface
        Vector size;
        Float turn = 0, lift = 0, density = 1;
        Int32 clone = 0;
    };
    struct Input { // what shaders may say of each place, in the order of their parameters
        enum : UInt8 { density, lift, size, turn, count };
    };

    void measureFaces();
    void prepareTexture();
    Bool isSteepEnough(Float slope) const; // the y of a normal
    Vector blend(const Vector& normal) const;
    Vector toTiles(const Vector& uvw) const;       // counts on from tile to tile
    Vector toTexture(const Vector& uvw) const;     // within one, where they repeat
    Bool applyShaders(Candidate& candidate) const; // false: the density leaves it out
    Bool isFree(Int32 face, const Vector& position, Float distance) const;
    ScatterSample finish(const Candidate& candidate, Bool turnsWithSurface = true) const;
    void finish(std::vector<Candidate>& candidates, ScatteredClones& clones) const; // and empties the first
    std::optional<Candidate> placeAtVertex(Int32 point, Int32 clone) const;
    std::optional<Candidate> placeOnPolygon(Int32 face, Float first, Float second, Float third, Int32 clone);

    BaseObject &scatter, &surface;
    PolygonObject& mesh;
    ScatterWork& work;
    const Int32 kinds;
    const Int32 wantedCount;
    Vector up, size;
    Float normalBlend = 1, turn = 0, lift = 0, leastDistance = 0, leastWeight = 0;
    Float leastSlope = 0, mostSlope = 0, leastDensity = 0, mostDensity = 1;
    Bool sizeByDensity = false;
    const Float32* weights = nullptr; // of the points
    std::vector<Vector> normals;      // of the points
    std::vector<Face> faces;
    std::optional<PlacedClones> placed; // with a least distance
    Neighbor neighbor;
    AutoFree<TextureTag> plainTag; // of a surface without one
    std::optional<TexProjection> projection;
    const UVWTag* uvws = nullptr;
    std::array<std::unique_ptr<ShaderSampler>, Input::count> shaders;
    Float64 time = 0;
};
