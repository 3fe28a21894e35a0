#include "live/lumoraLive.h"

#include "catalogues/icons.h"
#include "catalogues/nodeCatalog.h"
#include "gui/animManager.h"
#include "live/pvAnalysis.h"
#include "live/region.h"
#include "render/aov.h"
#include "scene/camera.h"
#include "scene/environmentLinker.h"
#include "scene/meshCollector.h"
#include "scene/motionProcessor.h"
#include "scene/sceneChange.h"
#include "settings/deviceManager.h"

lumoraLive* liveController = nullptr;

lumoraLive::lumoraLive()
    : logFile(std::make_unique<BaseFile>()), deviceManager(std::make_unique<DeviceManager>()),
      pvAnalysis(std::make_unique<PvAnalysis>()), sceneChanges(std::make_unique<SceneChangeState>()),
      camera(std::make_unique<CameraState>()), motionProcessor(std::make_unique<MotionProcessor>()),
      icons(std::make_unique<SharedIcons>()), animManager(std::make_unique<cAnimManager>()) {}

lumoraLive::~lumoraLive() {
    if (liveController == this) liveController = nullptr;
}

Int32 lumoraLive::GetState() {
    return pluginFlag::commandEnabled;
}
