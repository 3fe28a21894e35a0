// The library that makes the strands of host hair objects.
#pragma once

#include "c4d/types.h"
#include "c4d/vector.h"

class BaseDocument;
class BaseObject;
class HairRenderHandle;

class HairStrands {
public:
    Int32 GetCount() const;
    Int32 GetSegmentCount() const;   // a strand has one point more, none when this is 0
    const Vector* GetPoints() const; // of all strands, in world space
    Vector GetRootUV(Int32 strand) const;
    Float GetThickness(const HairRenderHandle* handle, Int32 strand, Int32 segment, Float position) const;
};

// `hostLibrary::hairLibrary`
struct HairLibrary {
    Bool (*isLocked)(const BaseObject* hair);
    Bool (*lock)(BaseObject* hair, BaseDocument* document);
    void (*unlock)(BaseObject* hair);
    // Between lock and unlock. The caller frees strands and handle.
    HairStrands* (*generate)(BaseObject* hair, Int32 flags, Int32 hairs, Int32 segments, HairRenderHandle*& handle);
    const HairStrands* (*getGuides)(const BaseObject* hair); // at any time; they stay the object's
    void (*freeHandle)(HairRenderHandle* handle);
    void (*freeStrands)(HairStrands* strands);
};
