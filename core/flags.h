// Flags and values of the whole module, set on one thread and polled on others.
#pragma once

#include "c4d.h"

#include <atomic>

using SharedFlag = std::atomic<Bool>;
using SharedInt = std::atomic<Int32>;

// ---- Sends and renders
extern SharedFlag renderErrorFlag;      // the last send or render failed, and the user was told
extern SharedFlag renderFailureFlag;    // the engine reported that rendering failed; cleared by the next send
extern SharedFlag cancelExport;         // stops a send, an export or a picture-viewer wait
extern SharedFlag sendAborted;          // the send was broken off: by the user, at shutdown, or without render target
extern SharedFlag newImageFlag;         // set with every new engine image
extern SharedFlag firstImagePending;    // no image yet since the last live send
extern SharedInt clayMode;              // the clay mode wanted
extern std::atomic<Float32> sceneScale; // metres in a host unit of the document that is sent
extern SharedInt docLinearWorkflow;     // its linear-workflow setting

// ---- Live updates
extern SharedFlag inDragEnabled;        // the engine's quick mode while the user drags
extern SharedFlag viewportImagePending; // a new engine image waits for the host's viewport
extern SharedFlag objectCheckDue;       // objects are looked at even while the pointer only hovers
extern SharedInt pendingUpdateFlags;    // updates asked for and not served yet
extern SharedFlag needApiUpdate;        // an engine update, soon; the scene-send thread paces it
extern SharedInt timeChangeCount;       // changes of the document time, not served yet
// While above 0 the change check leaves materials out; each check counts them down.
extern SharedInt materialMessageHold; // after a material asked for its own update
extern SharedInt materialPreviewHold; // after the host asked for a viewport texture

// ---- The active camera brings its own imager or post-processing, which then ignore edits
extern SharedFlag cameraImagerOverride, cameraPostOverride;

// ---- Start and end
extern SharedFlag lastSessionCrashed; // the log of the run before did not end cleanly
extern SharedFlag moduleClosing;      // from the first step of the shutdown on; translations return at once
extern SharedFlag closeAllRunning;
extern SharedFlag materialConvertBusy; // the material converter runs
