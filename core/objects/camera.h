// Cameras of the host as the engine wants them.
#pragma once

#include "c4d.h"

// The camera of the render view: of the scene, else of the editor.
BaseObject* getRenderCamera(const BaseDocument* document);

// The camera's own up axis, or the world's up seen along its axis of view, on the same side.
Vector getCameraUpVector(const Matrix& matrix, Bool useCameraAxis);

// `cameraData` is the module's camera tag or none. Position and target are scaled, the up vector is not.
void calcCameraTarget(const BaseObject* camera, const BaseList2D* cameraData, Vector& position, Vector& target,
                      Vector& up, Float scale);
