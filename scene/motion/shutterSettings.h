// What is blurred, and for how long the shutter of the render camera is open.
#pragma once

#include "c4d.h"
#include "core/kept.h"

struct ShutterSettings {
    Bool ofCamera = false, ofObjects = false;
    Float64 length = 0;  // seconds
    Float64 offset = 0;  // frames
    Int32 alignment = 1; // 2 centred, 3 forward, else backward
    friend Bool operator==(const ShutterSettings&, const ShutterSettings&) = default;
};
inline Kept<ShutterSettings> shutterSettings;
