// A mesh without materials of its own: the unit shapes of lights, and placeholders of particles.
#pragma once

#include "scene/geometry/meshArrays.h"

class MeshData {
public:
    // A host primitive of unit size. False: no temporary document, or nothing to build.
    Bool fromPrimitive(Int32 type, Float32 scale);
    Bool fromObject(BaseObject* object, TextureTag* texture, Float32 scale);
    void free() { arrays.free(); }
    explicit operator bool() const { return bool(arrays.points); }

    // Both write into an existing mesh node. The second stretches the shape by the area sizes of a host light.
    void setMeshAttributes(Lumora::ApiNode& mesh, Lumora::ApiNode* material) const;
    void setScaledMeshAttributes(const BaseList2D* light, Lumora::ApiNode& mesh, Lumora::ApiNode* material,
                                 Float32 scale) const;

private:
    void upload(Lumora::ApiNode& mesh, const Lumora::Elements& points) const;

    MeshArrays arrays;
};
