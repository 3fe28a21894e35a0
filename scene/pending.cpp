// Services that are declared but not built yet: each answers so that its callers go on.
#include "core/log.h"
#include "core/lumoraLive.h"
#include "scene/geometry/instanceCollector.h"
#include "scene/geometry/meshCollector.h"
#include "scene/geometry/ownGeometry.h"
#include "scene/motion/motionProcessor.h"
#include "scene/particles/hairManager.h"
#include "scene/sceneChange.h"
#include "scene/sendThread.h"

static void skip(const BaseObject* object) {
    logPrint(object->GetName() + ": the scene is sent without this " + object->GetTypeName());
}

// clang-format off
std::unique_ptr<HairManager> hairManager;

Bool HairObject::prepare(BaseDocument*, Float32) { return false; }
Bool HairManager::checkChanges(const std::vector<ObjectSettings>&) { return false; }
void HairManager::clear() {}
Lumora::ApiNode* HairManager::generate(BaseDocument*, Lumora::ApiNode*, Int32, Float32, const std::vector<ObjectSettings>& sources, Bool) { return skip(sources.front().object), nullptr; }
void buildGeodexNodes(ObjectLink& link) { skip(link.settings->object); }
