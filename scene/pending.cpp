// Services that are declared but not built yet: each answers so that its callers go on.
#include "core/log.h"
#include "core/lumoraLive.h"
#include "core/objects/xParticles.h"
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

void ParticleManager::activate() {}
void ParticleManager::clear() {}
void ParticleManager::addObject(const ObjectSettings& source, Int64) { skip(source.object); }
Bool ParticleManager::checkChanges(BaseDocument*, Int64) { return false; }
void ParticleManager::generate(BaseDocument*, Lumora::ApiNode*, Int32, Bool, Int64) {}
BaseObject* ParticleManager::findObjectOfNode(const Lumora::ApiItem*) { return nullptr; }
void HairManager::clear() {}
Lumora::ApiNode* HairManager::generate(BaseDocument*, Lumora::ApiNode*, Int32, Float32, const std::vector<ObjectSettings>& sources, Bool) { return skip(sources.front().object), nullptr; }
Lumora::ApiNode* buildGeodexNodes(BaseObject* object) { return skip(object), nullptr; }
Lumora::ApiNode* buildIvexLoaderNodes(BaseObject* object) { return skip(object), nullptr; }
void MotionData::addHairSample(BaseDocument*, Float32, Float64 frame) { addVertexSample(nullptr, 0, frame); }
Int32 xpGetParticleCount(const BaseObject*) { return 0; }
const XpParticle* xpGetParticle(const BaseObject*, Int32) { return nullptr; }
Int32 xpGetParticleId(const XpParticle*) { return -1; }
Float xpGetParticleLifespan(const XpParticle*) { return 0; }
Matrix xpGetParticleMatrix(const XpParticle*) { return {}; }
Lumora::ApiRootNodeGraph* lumoraLive::loadIvexGraph(BaseObject*, const Filename&) { return nullptr; }
