// Flags and values of the whole module, set on one thread and polled on others.
#pragma once

#include "c4d.h"

#include <atomic>

using SharedFlag = std::atomic<Bool>;
using SharedInt = std::atomic<Int32>;
template <class T>
struct SharedPointer : std::atomic<T*> {
    using std::atomic<T*>::atomic;
    using std::atomic<T*>::operator=;
    T* operator->() const { return *this; }
};

// ---- Sends and renders
extern SharedFlag renderErrorFlag;      // the last send or render failed, and the user was told
extern SharedFlag renderFailureFlag;    // the engine reported that rendering failed; cleared by the next send
extern SharedFlag cancelExport;         // stops a send, an export or a picture-viewer wait
extern SharedFlag sendAborted;          // the send was broken off: by the user, at shutdown, or without render target
extern SharedFlag newImageFlag;         // set with every new engine image
extern SharedFlag newImagePosted;       // the GUI thread was told of one, and has not looked yet
extern SharedFlag firstImagePending;    // no image yet since the last live send
extern SharedInt clayMode;              // the clay mode wanted
extern std::atomic<Float32> sceneScale; // metres in a host unit of the document that is sent

// The user, the host's render thread or the end of the module wants the present send to stop.
Bool isCancelled();

// ---- Final frames: what their video post says of the scene, while they render
extern SharedFlag pvCollectUnused;                 // materials without use are left out
extern SharedInt pvMotionBlurMode;                 // 0 off, 1 of the camera, 2 of objects too
extern std::atomic<VideoPostStruct*> vpCallRecord; // null: none renders

// ---- Live updates
extern SharedFlag inDragEnabled;        // false: the scene is slow to follow, and the engine renders with fewer samples
extern SharedFlag viewportImagePending; // a new engine image waits for the host's viewport
// What may differ between document and engine, in bits of UpdateFlag. Anybody adds; only what brings a kind of change
// into the engine takes its bit away.
extern SharedInt pendingUpdateFlags;
extern SharedFlag needApiUpdate;    // an engine update, soon; a thread paces it
extern SharedFlag apiUpdateRunning; // the engine takes changes over

// ---- The active camera brings its own imager or post-processing, which then ignore edits
extern SharedFlag cameraImagerOverride, cameraPostOverride;

// ---- Start and end
extern SharedFlag engineStarted;      // the engine runs; it starts with the first who needs it
extern SharedFlag noGui;              // the host was started without windows
extern SharedFlag activityEnded;      // the host's end of activity was handled
extern SharedFlag programEnding;      // windows skip their closing work
extern SharedFlag lastSessionCrashed; // the log of the run before did not end cleanly
extern SharedFlag moduleClosing;      // from the first step of the shutdown on; translations return at once
extern SharedFlag closeAllRunning;
extern SharedFlag materialConvertBusy; // the material converter runs
