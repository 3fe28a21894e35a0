// One source of hair, as arrays for the engine.
#pragma once

#include "scene/geometry/meshArrays.h"

struct ObjectSettings;

// Strand after strand, in the object's space.
class HairObject {
public:
    explicit HairObject(const ObjectSettings& source) : settings(source) {}
    Bool prepare(BaseDocument* document, Float32 sceneScale); // false: there is no hair

    MeshBuffer<Lumora::Float3> positions, colors; // of each vertex; most hair has no colours
    MeshBuffer<Float32> widths;
    MeshBuffer<Lumora::Float2> strandUvs;
    MeshBuffer<Int32> strandPointCounts;

private:
    struct Widths {
        Float64 root, tip;
        Float64 at(Float64 along) const { return root - along * (root - tip); }
    };
    Widths readWidths() const;
    Bool allocate(Int32 strands, Int32 vertices);
    void setPoint(Int32 vertex, const Vector& point, Float64 width) const;

    void readHair(BaseDocument* document);
    void readStrands(const class HairStrands& strands, const struct HairRenderHandle* handle);
    void readLine(const LineObject& line);
    void readOrnatrix();

    const ObjectSettings& settings;
    Float32 scale = 1;
    Int32 strandsRead = 0; // some may be left out
};
