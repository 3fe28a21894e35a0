// The engine's camera follows the camera that the document renders through.
#pragma once

#include "core/kept.h"
#include "core/nodes/linkTo.h"
#include "core/sceneOptions.h"
#include "materials/matRecord.h"
#include "scene/motion/shutterSettings.h"

// Position and target in the engine's unit, in the axes of the host.
struct CameraPose {
    Vector position, target, up;
    friend Bool operator==(const CameraPose&, const CameraPose&) = default;
};

// What the engine's camera is made from.
struct CameraSource {
    LinkTo<const BaseObject> camera;
    Int32 changes = 0, tagChanges = 0;
    Matrix matrix;
    Vector focus; // where the focus object stands
    BaseTime time;
    Int32 fps = 0;
    SceneOptions options; // what is blurred
    friend Bool operator==(const CameraSource&, const CameraSource&) = default;
};

struct CameraState {
    // As last written to the engine
    CameraSource source;
    CameraPose pose;
    BaseTime time;
    ShutterSettings shutter;
    Bool blurred = false;
    Bool isMoving = false; // the pose has samples over the time that the shutter is open
    MatRecord inputs;      // engine nodes of the tag's textures and scripts
};

// The poses of a camera at several moments, for its motion blur.
struct CameraMotion {
    std::vector<Float32> times; // seconds
    std::vector<CameraPose> poses;
};
// `isSampled`: the motion processor has just seen the scene at these moments.
CameraMotion sampleCameraMotion(const BaseObject& camera, Int32 alignment, Bool isSampled);

extern Kept<CameraState> cameraState;

Bool checkCameraUpdates(const BaseDocument* document); // the engine has another camera
void readMotionBlurSettings(const BaseObject* camera);
