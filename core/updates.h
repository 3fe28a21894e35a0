// The scene on its way into the engine, as everybody may ask for it and tell of it.
#pragma once

#include "c4d.h"

namespace Lumora {
class ApiRootNodeGraph;
}
class Settings;

// ======== Scene updates, on the GUI thread: live/updateManager.cpp
// Anybody says what may have changed; the check compares, and pushes only what did.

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

// What an update changed in the engine; the viewer shows a letter for each but the last.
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

// Serves what is due, once the engine shows what it got before. Comes with every message and timer tick.
void checkASyncUpdates();

// ======== What those below ask of scene/
void initLumoraLive(); // starts the engine when it does not run; see engineStarted
void updateCamera(Settings& settings, Bool full);
// Of a package, at the time of the object's document; null: it cannot be read.
Lumora::ApiRootNodeGraph* loadIvexGraph(BaseObject* object, const Filename& path);

// ======== What the user sees of a send or an update: viewer/exportStatus.cpp
enum ExportStatus : Int32 {
    exportChecking = 1,
    exportChecked,
    exportCopying,
    exportCollecting,
    exportMaterials,
    exportLights,
    exportGeometry,
    exportUpdating,
    exportUpdated,
};
void setExportStatus(Int32 status, Int32 changes, Bool threaded); // status 0 repeats the present one
void showExportText(const String& text);
