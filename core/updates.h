// Scene updates: anybody says what may have changed; the check compares, and pushes only what did. GUI thread only.
// Defined in live/updateManager.cpp.
#pragma once

#include "c4d.h"

class Settings;

enum UpdateFlag : Int32 {
    updateOfCamera = 1,
    updateOfMaterials = 2,
    updateOfLights = 8, // lights, environments, background and foreground images
    updateOfObjects = 16,
    updateOfScene = 32,  // something, somewhere: the check finds out what
    updateOfMotion = 64, // the shutter is open at other moments: where everything is then, for motion blur
    updateOfAll = updateOfCamera | updateOfMaterials | updateOfLights | updateOfObjects | updateOfScene,
};
String updateFlagsText(Int32 flags); // a letter for each

// What an update changed in the engine; the viewer shows a letter for each.
enum EngineChange : Int32 {
    materialsConverted = 1,
    lightsChanged = 2,
    objectsChanged = 4,
    othersChanged = 8,
    cameraMoved = 16,
    instancesReplaced = 32, // others than before, or other objects behind them
    instancesMoved = 64,
    imagesReloaded = 128, // background and foreground
    environmentChanged = 256,
    particlesChanged = 512,
};

// Adds the flags to what is due, and serves all of it when the engine can follow now; else it waits. `dragTimed`: a
// slow check begins the quick mode. True: something had changed.
Bool RequestUpdate(Int32 flags, Bool dragTimed = false);

void updateCamera(Settings* settings, Bool full); // in scene/camera.cpp

// Serves what is due, once the engine shows what it got before. Comes with every message and timer tick.
void checkASyncUpdates();
