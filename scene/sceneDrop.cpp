#include "scene/sceneDrop.h"

#include "core/liveRender.h"
#include "core/log.h"
#include "materials/matManager.h"
#include "scene/engineScene.h"

void dropScene(const std::exception& reason) {
    matMngr->clear();
    engineScene->unlinkObjects();
    liveController->ResetAndInit(false, false);
    sendAborted = renderErrorFlag = true;
    reportFailure("The scene could not be sent, there may be too little memory for it: " + String(reason.what()));
}
