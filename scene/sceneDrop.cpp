#include "scene/sceneDrop.h"

#include "core/log.h"
#include "core/lumoraLive.h"
#include "materials/matManager.h"
#include "scene/engineScene.h"

void dropScene(lumoraLive& live, const std::exception& reason) {
    matMngr->clear();
    engineScene->unlinkObjects();
    live.ResetAndInit(false, false);
    sendAborted = renderErrorFlag = true;
    reportFailure("The scene could not be sent, there may be too little memory for it: " + String(reason.what()));
}
