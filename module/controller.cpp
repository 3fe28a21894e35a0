#include "core/lumoraLive.h"

#include "catalogues/icons.h"
#include "core/engine/deviceManager.h"
#include "core/files/sessionLog.h"
#include "core/log.h"
#include "core/numberText.h"
#include "gui/canvas/animManager.h"
#include "render/aovs/aovTable.h"
#include "scene/camera.h"
#include "scene/geometry/meshCollector.h"
#include "scene/imageObject.h"
#include "scene/lights/environmentLinker.h"
#include "scene/motion/motionProcessor.h"
#include "scene/motion/pvAnalysis.h"
#include "scene/sceneChange.h"
#include "viewer/region.h"
#include "viewer/renderDialog.h"

lumoraLive* liveController = nullptr;

lumoraLive::lumoraLive()
    : backgroundImage(std::make_unique<ImageObject>()), foregroundImage(std::make_unique<ImageObject>()),
      logFile(std::make_unique<BaseFile>()), deviceManager(std::make_unique<DeviceManager>()),
      pvAnalysis(std::make_unique<PvAnalysis>()), sceneChanges(std::make_unique<SceneChangeState>()),
      camera(std::make_unique<CameraState>()), motionProcessor(std::make_unique<MotionProcessor>()),
      icons(std::make_unique<SharedIcons>()), animManager(std::make_unique<cAnimManager>()) {}

lumoraLive::~lumoraLive() {
    if (liveController == this) liveController = nullptr;
}

Int32 lumoraLive::GetState() {
    return pluginFlag::commandEnabled;
}

void lumoraLive::init() {
    createLogFile();
    buildAovTables();
}

// Emptied for this run; without it nothing is logged to a file.
void lumoraLive::createLogFile() {
    const Filename path = findSessionLog();
    if (logFile->Open(path, FILEOPEN::WRITE)) {
        logFile->Close();
        logPath = path;
        beginSessionLog();
    } else {
        GePrint("Couldn't created the log file:" + path.GetString());
    }
}

Int32 lumoraLive::logDevices() {
    const Int32 count = Lumora::ApiRenderEngine::getDeviceCount();
    for (Int32 device = 0; device < count; ++device) {
        String info;
        writeLog(LOG_RENDER, true, "Device:" + numberText(device) + " " + getDeviceInfoText(info, device) + "\n");
    }
    return count;
}
