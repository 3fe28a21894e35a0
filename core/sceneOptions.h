// What a picture shows of its scene: that of the viewer as the preferences say, a final frame as its video post does.
#pragma once

#include "c4d.h"

struct SceneOptions {
    Bool cameraBlur = false, objectBlur = false;
    Bool vertexBlur = false;    // of objects that change their shape, too
    Bool keepsSamples = false;  // of motion at other frames, to which the user may go back
    Bool showsHidden = false;   // objects that are hidden in the host's views alone
    Bool splitsObjects = false; // each is a node of its own, though its tag does not say so
    Bool finerVolumes = false;  // than the views show
    friend Bool operator==(const SceneOptions&, const SceneOptions&) = default;
};
SceneOptions getSceneOptions();
