// The engine's camera follows the camera that the document renders through.
#pragma once

#include "materials/matRecord.h"

// Position and target in the engine's unit, in the axes of the host.
struct CameraPose {
    Vector position, target, up;
    friend Bool operator==(const CameraPose&, const CameraPose&) = default;
};

struct CameraState {
    // As last written to the engine
    CameraPose pose;
    BaseTime time;
    Bool blurred = false;
    MatRecord inputs; // engine nodes of the tag's textures and scripts

    // As the last look for changes found it
    const BaseObject* seen = nullptr;
    Int32 cameraChanges = 0, tagChanges = 0;
    Matrix matrix;
    BaseTime seenTime;
};

// The poses of a camera at several moments, for its motion blur.
struct CameraMotion {
    std::vector<Float32> times; // seconds
    std::vector<CameraPose> poses;
};
CameraMotion sampleCameraMotion(const BaseObject& camera, Int32 alignment);
