#include "core/flags.h"

SharedFlag renderErrorFlag = false;
SharedFlag renderFailureFlag = false;
SharedFlag cancelExport = false;
SharedFlag sendAborted = false;
SharedFlag newImageFlag = false;
SharedFlag firstImagePending = false;
SharedInt clayMode = 0;
std::atomic<Float32> sceneScale = 0.01F;
SharedInt docLinearWorkflow = 0;

SharedFlag inDragEnabled = true;
SharedFlag viewportImagePending = false;
SharedFlag objectCheckDue = true;
SharedInt pendingUpdateFlags = 0;
SharedFlag needApiUpdate = false;
SharedInt timeChangeCount = 0;
SharedInt materialMessageHold = -1;
SharedInt materialPreviewHold = -1;

SharedFlag cameraImagerOverride = false;
SharedFlag cameraPostOverride = false;

SharedFlag lastSessionCrashed = false;
SharedFlag moduleClosing = false;
SharedFlag closeAllRunning = false;
SharedFlag materialConvertBusy = false;
