// The library that makes the strands of host hair objects.
#pragma once

#include "c4d/vector.h"

#include <vector>

class BaseDocument;
class BaseObject;

// What the renderer knows of a strand beside its points.
struct HairRenderHandle {
    Float rootWidth = 1, tipWidth = 0.5;
};

class HairStrands {
public:
    Int32 GetCount() const { return count; }
    Int32 GetSegmentCount() const { return segments; }        // a strand has one point more, none when this is 0
    const Vector* GetPoints() const { return points.data(); } // of all strands, in world space
    Vector GetRootUV(Int32 strand) const;
    // position: 0 at the root to 1 at the tip; segment -1: by the position alone.
    Float GetThickness(const HairRenderHandle* handle, Int32 strand, Int32 segment, Float position) const;

    Int32 count = 0, segments = 0;
    std::vector<Vector> points, rootUVs;
};

// `hostLibrary::hairLibrary`
struct HairLibrary {
    Int32 version, size;
    Bool (*isLocked)(const BaseObject* hair);
    Bool (*lock)(BaseObject* hair, BaseDocument* document);
    void (*unlock)(BaseObject* hair);
    // Between lock and unlock. The caller frees strands and handle.
    HairStrands* (*generate)(BaseObject* hair, Int32 flags, Int32 hairs, Int32 segments, HairRenderHandle*& handle);
    const HairStrands* (*getGuides)(const BaseObject* hair); // at any time; they stay the object's
    void (*freeHandle)(HairRenderHandle* handle);
    void (*freeStrands)(HairStrands* strands);
};
