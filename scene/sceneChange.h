// Tells cheaply whether a document changed since the last look.
#pragma once

#include "core/sceneOptions.h"

#include <array>
#include <vector>

struct SceneChangeState {
    // What concerns whom: cameras and null objects show nothing themselves.
    enum Kind { meshes, lights, others, kinds };

    struct Object {
        UInt64 counts = 0;     // of changes
        UInt64 textures = 0;   // what its texture tags lead to
        Bool isMapped = false; // from a camera, which moves by itself, or filled with a medium
        Bool isLeaf = false;   // nothing lies below, until its counts change
    };
    std::vector<Object> objects; // in the order of the walk
    std::array<Int32, kinds> changed{};
    UInt64 materialSum = 0;
    Vector environmentColor;
    SceneOptions options;
};

// Bits of UpdateFlag: objects, lights and settings, materials. The first look finds everything changed.
Int32 getSceneChangeFlags(SceneChangeState& state, BaseDocument* document);
