// Scene updates: anybody asks, the live viewer's pipeline compares and pushes only what changed.
#pragma once

#include "c4d.h"

enum UpdateFlag : Int32 {
    updateOfCamera = 1,
    updateOfMaterials = 2,
    updateOfLights = 8, // lights, environments, background and foreground images
    updateOfObjects = 16,
};

// Adds the flags to what is pending and serves it, unless updates are held. `asyncPath`: for objects and lights;
// `dragTimed`: the time of the check counts for the quick mode. True when something had changed.
Bool RequestUpdate(Int32 flags, Bool asyncPath = false, Bool dragTimed = false);
