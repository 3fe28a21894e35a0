// Scene updates: anybody asks, the live viewer's pipeline compares and pushes only what changed. GUI thread only.
#pragma once

#include "c4d.h"

class ViewerWindow;

enum UpdateFlag : Int32 {
    updateOfCamera = 1,
    updateOfMaterials = 2,
    updateOfLights = 8, // lights, environments, background and foreground images
    updateOfObjects = 16,
};
String updateFlagsText(Int32 flags); // a letter for each

// Adds the flags to what is pending and serves it, unless updates are held. `asyncPath`: for objects and lights;
// `dragTimed`: the time of the check counts for the quick mode. True when something had changed.
Bool RequestUpdate(Int32 flags, Bool asyncPath = false, Bool dragTimed = false);

// The core messages of a viewer window that concern the scene.
Bool handleUpdateMessage(ViewerWindow& window, Int32 id, const BaseContainer& message);

// The host changed materials since the last update: the quick mode does not leave objects out then.
void noteMarkedMaterials();

Bool isCheckingScene();        // the windows ignore messages meanwhile
Float64 getLastSceneCheckMs(); // host clock
