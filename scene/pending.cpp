// Services that are declared but not built yet: each answers so that its callers go on.
#include "live/lumoraLive.h"
#include "scene/camera.h"
#include "scene/environmentLinker.h"
#include "scene/hairManager.h"
#include "scene/instanceCollector.h"
#include "scene/lightCollector.h"
#include "scene/meshCollector.h"
#include "scene/moGraphCache.h"
#include "scene/motionProcessor.h"
#include "scene/sceneChange.h"
#include "scene/sendThread.h"
#include "scene/xParticles.h"

// clang-format off
std::unique_ptr<SendThread> sendThread;
std::unique_ptr<LightCollector> lightCollector;
std::unique_ptr<InstanceCollector> instanceCollector;
std::unique_ptr<HairManager> hairManager;
std::unique_ptr<MoGraphCache> moGraphCache;

Int32 getSceneChangeFlags(SceneChangeState&, BaseDocument*) { return 0; }
Int32 getTriangleCount() { return 0; }

void ParticleManager::activate() {}
void ParticleManager::clear() {}
BaseObject* ParticleManager::findObjectOfNode(const Lumora::ApiItem*) { return nullptr; }
void EnvironmentLinker::setTargetPin(Bool) {}
void EnvironmentLinker::setDocument(BaseDocument*) {}
void EnvironmentLinker::reset() {}
void LightCollector::clear() {}
void InstanceCollector::clear() {}
void HairManager::clear() {}
void MoGraphCache::clear() {}
void MoGraphCache::updateCloneTextures(Int32) {}
Bool MoGraphCache::hasActiveCloners() const { return false; }
void MotionData::addHairSample(BaseDocument*, Float32, Float64 frame) { addVertexSample(nullptr, 0, frame); }
Int32 xpGetParticleCount(const BaseObject*) { return 0; }
const XpParticle* xpGetParticle(const BaseObject*, Int32) { return nullptr; }
Int32 xpGetParticleId(const XpParticle*) { return -1; }
Float xpGetParticleLifespan(const XpParticle*) { return 0; }
Matrix xpGetParticleMatrix(const XpParticle*) { return {}; }

void SendThread::Main() {}
void SendThread::requestSend(BaseDocument*, BaseDocument*, Bool) {}
Bool SendThread::isIdle() const { return true; }
Int32 SendThread::checkObjects(BaseDocument*, Bool, Bool) { return 0; }
Bool SendThread::GenerateObjectsNEW(BaseDocument*, Bool, Bool, Bool) { return false; }
Bool SendThread::isObjectUpdatePending() const { return false; }
Bool SendThread::isNewDocument(const BaseDocument*) const { return false; }
void SendThread::resetGroups() {}
BaseObject* SendThread::findObjectByNode(const Lumora::ApiItem*) { return nullptr; }
Int32 SendThread::countTriangles() const { return 0; }

void lumoraLive::setExportStatus(Int32 status, Int32, Bool) { exportStatus = status; }
void lumoraLive::sendSceneToLumoraRender(Bool, Bool, Settings&) {}
void lumoraLive::collectObjects(BaseObject*, BaseObject*, ObjectSettings, Int32) {}
void lumoraLive::exportObjectToSingleMesh(Bool) {}
void lumoraLive::updateLightMeshes() {}
void lumoraLive::createMaterials() {}
Bool lumoraLive::checkMaterialUpdates() { return false; }
Int32 lumoraLive::checkOtherUpdates(BaseDocument*) { return 0; }
void lumoraLive::updateCamera(Settings*, Bool) {}
Bool lumoraLive::checkCameraUpdates(Bool) { return false; }
void lumoraLive::readMotionBlurSettings(BaseObject*) {}
void lumoraLive::refreshViewportRender() {}
void lumoraLive::showSceneInfo() {}
void lumoraLive::doVersionConvertion(Int32) {}
void lumoraLive::markMaterials() {}
void lumoraLive::processCopyMessages(const DocumentInfoData&, BaseDocument*) {}
void lumoraLive::processPasteMessages(const DocumentInfoData&, BaseDocument*) {}
void lumoraLive::deleteStoredCopyMats() {}
void lumoraLive::saveRenderImage(Int32, Int32, const String&) {}
void lumoraLive::saveProject() {}
void lumoraLive::loadStandaloneScene() {}
void lumoraLive::exportStandaloneScene(const String&) {}
void lumoraLive::editInStandalone(const String&) {}
Bool lumoraLive::openIvexExportDialog() { return false; }
Bool lumoraLive::openImageSaverDialog(const String&) { return false; }
Bool lumoraLive::exportAnimatedIVEX(const String&, const String&, Bool, Bool, Bool) { return false; }
Lumora::ApiRootNodeGraph* lumoraLive::loadIvexGraph(BaseObject*, const Filename&) { return nullptr; }
void lumoraLive::cacheNodeGraph(Lumora::ApiItem*, const Filename&, Bool) {}
Lumora::ApiItem* lumoraLive::findCachedNodeGraph(const Filename&, Bool) { return nullptr; }
void lumoraLive::showInNodeGraphWindow() {}
void lumoraLive::newCloudRenderTask() {}
void lumoraLive::closeExportDialog() {}
