#include "core/flags.h"

SharedFlag renderErrorFlag = false;
SharedFlag renderFailureFlag = false;
SharedFlag cancelExport = false;
SharedFlag sendAborted = false;
SharedFlag newImageFlag = false;
SharedFlag newImagePosted = false;
SharedFlag firstImagePending = false;
SharedInt clayMode = 0;
std::atomic<Float32> sceneScale = 0.01F;

SharedFlag pvCollectUnused = false;
SharedInt pvMotionBlurMode = 2;
std::atomic<VideoPostStruct*> vpCallRecord = nullptr;

SharedFlag inDragEnabled = true;
SharedFlag viewportImagePending = false;
SharedInt pendingUpdateFlags = 0;
SharedFlag needApiUpdate = false;
SharedFlag apiUpdateRunning = false;

SharedFlag cameraImagerOverride = false;
SharedFlag cameraPostOverride = false;

SharedFlag engineStarted = false;
SharedFlag noGui = false;
SharedFlag activityEnded = false;
SharedFlag programEnding = false;
SharedFlag lastSessionCrashed = false;
SharedFlag moduleClosing = false;
SharedFlag closeAllRunning = false;
SharedFlag materialConvertBusy = false;

Bool isCancelled() {
    const VideoPostStruct* call = vpCallRecord;
    if (call && call->thread && call->thread->TestBreak()) cancelExport = true;
    return cancelExport || sendAborted;
}
