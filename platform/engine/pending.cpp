// Operations that are declared but not built yet.
#include "lumora.h"

#pragma GCC diagnostic ignored "-Wunused-parameter"

namespace Lumora {

bool apiMode_Shared_start() {
    return false;
}
void apiMode_Shared_exit() {}
VdbInfo::VdbInfo(const char*) {}
void ApiItem::set(Attribute attribute, const Value& value, bool evaluate) {}
void ApiItem::set(Attribute attribute, const Elements& elements, bool evaluate) {}
void ApiItem::setAnim(Attribute attribute, const Elements& elements, const ApiTimeSampling& sampling) {}
bool ApiItem::getBool(Attribute attribute) const {
    return {};
}
std::int32_t ApiItem::getInt(Attribute attribute) const {
    return {};
}
Int2 ApiItem::getInt2(Attribute attribute) const {
    return {};
}
float ApiItem::getFloat(Attribute attribute) const {
    return {};
}
Float2 ApiItem::getFloat2(Attribute attribute) const {
    return {};
}
Float3 ApiItem::getFloat3(Attribute attribute) const {
    return {};
}
std::string ApiItem::getString(Attribute attribute) const {
    return {};
}
std::vector<std::int32_t> ApiItem::getIntArray(Attribute attribute) const {
    return {};
}
std::vector<float> ApiItem::getFloatArray(Attribute attribute) const {
    return {};
}
std::vector<Float2> ApiItem::getFloat2Array(Attribute attribute) const {
    return {};
}
std::vector<Float3> ApiItem::getFloat3Array(Attribute attribute) const {
    return {};
}
std::vector<Matrix> ApiItem::getMatrixArray(Attribute attribute) const {
    return {};
}
std::vector<std::string> ApiItem::getStringArray(Attribute attribute) const {
    return {};
}
bool ApiItem::getBoolIx(std::int32_t index) const {
    return {};
}
std::int32_t ApiItem::getIntIx(std::int32_t index) const {
    return {};
}
float ApiItem::getFloatIx(std::int32_t index) const {
    return {};
}
Float3 ApiItem::getFloat3Ix(std::int32_t index) const {
    return {};
}
std::string ApiItem::getStringIx(std::int32_t index) const {
    return {};
}
void ApiItem::evaluate() {}
void ApiItem::clearAllAttr(bool evaluate) {}
void ApiItem::destroy() {}
std::string ApiItem::name() const {
    return {};
}
void ApiItem::setName(std::string_view name) {}
bool ApiItem::graphOwned() const {
    return {};
}
ApiNodeGraph* ApiItem::graphOwner() const {
    return {};
}
bool ApiItem::isGraph() const {
    return {};
}
ApiNodeGraph* ApiItem::toGraph() {
    return {};
}
ApiNode* ApiItem::toNode() {
    return {};
}
std::uintptr_t ApiItem::pluginData() const {
    return {};
}
void ApiItem::setPluginData(std::uintptr_t data) {}
std::string ApiItem::pluginDataStr() const {
    return {};
}
void ApiItem::setPluginDataStr(std::string_view text) {}
void ApiItem::collectItemTree(ApiItemArray& items) {}
void ApiItem::expandOutOfPin() {}
void ApiItem::deleteUnconnectedItems() {}
float ApiItem::time() const {
    return {};
}
ApiNode* ApiNode::create(NodeType type, ApiNodeGraph* owner, bool configure) {
    return {};
}
ApiNode* ApiNode::createInternal(Pin pin, NodeType type, bool configure, bool evaluate) {
    return {};
}
ApiNode* ApiNode::createInternalIx(std::int32_t index, NodeType type, bool configure, bool evaluate) {
    return {};
}
void ApiNode::configureEmptyPins() {}
NodeType ApiNode::type() const {
    return {};
}
bool ApiNode::hasPin(Pin pin) const {
    return {};
}
std::int32_t ApiNode::pinCount() const {
    return {};
}
std::int32_t ApiNode::staticPinCount() const {
    return {};
}
std::int32_t ApiNode::dynPinCount() const {
    return {};
}
std::int32_t ApiNode::findPin(const char* name) const {
    return {};
}
PinType ApiNode::pinType(Pin pin) const {
    return {};
}
PinType ApiNode::pinTypeIx(std::int32_t index) const {
    return {};
}
std::string ApiNode::pinNameIx(std::int32_t index) const {
    return {};
}
PinInfo ApiNode::pinInfo(Pin pin) const {
    return {};
}
PinInfo ApiNode::pinInfoIx(std::int32_t index) const {
    return {};
}
void ApiNode::connectTo(Pin pin, ApiNode* node, bool evaluate, bool flag) {}
void ApiNode::connectToIx(std::int32_t index, ApiNode* node, bool evaluate, bool flag) {}
ApiNode* ApiNode::connectedNode(Pin pin, bool enterWrappers) const {
    return {};
}
ApiNode* ApiNode::connectedNodeIx(std::int32_t index, bool enterWrappers) const {
    return {};
}
void ApiNode::setPinValue(Pin pin, const Value& value, bool evaluate) {}
void ApiNode::setPinValue(const char* name, const Value& value, bool evaluate) {}
void ApiNode::setPinValueIx(std::int32_t index, const Value& value, bool evaluate) {}
bool ApiNode::getPinBool(Pin pin) const {
    return {};
}
std::int32_t ApiNode::getPinInt(Pin pin) const {
    return {};
}
Int2 ApiNode::getPinInt2(Pin pin) const {
    return {};
}
float ApiNode::getPinFloat(Pin pin) const {
    return {};
}
Float2 ApiNode::getPinFloat2(Pin pin) const {
    return {};
}
Float3 ApiNode::getPinFloat3(Pin pin) const {
    return {};
}
std::string ApiNode::getPinString(Pin pin) const {
    return {};
}
bool ApiNode::getPinBool(const char* name) const {
    return {};
}
std::int32_t ApiNode::getPinInt(const char* name) const {
    return {};
}
float ApiNode::getPinFloat(const char* name) const {
    return {};
}
Float2 ApiNode::getPinFloat2(const char* name) const {
    return {};
}
Float3 ApiNode::getPinFloat3(const char* name) const {
    return {};
}
std::string ApiNode::getPinString(const char* name) const {
    return {};
}
bool ApiNode::getPinBoolIx(std::int32_t index) const {
    return {};
}
std::int32_t ApiNode::getPinIntIx(std::int32_t index) const {
    return {};
}
float ApiNode::getPinFloatIx(std::int32_t index) const {
    return {};
}
Float2 ApiNode::getPinFloat2Ix(std::int32_t index) const {
    return {};
}
Float3 ApiNode::getPinFloat3Ix(std::int32_t index) const {
    return {};
}
ApiNodeGraph* ApiNodeGraph::create(std::int32_t graphType, ApiNodeGraph* owner) {
    return {};
}
void ApiNodeGraph::clear() {}
void ApiNodeGraph::getOwnedItems(ApiItemArray& items) const {}
void ApiNodeGraph::findNodes(NodeType type, ApiNodeArray& nodes, bool nestedGraphs) const {}
ApiNode* ApiNodeGraph::findFirstNode(NodeType type) const {
    return {};
}
ApiNode* ApiNodeGraph::findFirstOutputNode(PinType type) const {
    return {};
}
void ApiNodeGraph::findItemsByName(std::string_view name, ApiItemArray& items, bool nestedGraphs) const {}
ApiItem* ApiNodeGraph::copyItemTree(ApiItem* item) {
    return {};
}
void ApiNodeGraph::unfold(bool on) {}
void ApiNodeGraph::showWindow(bool show, const char* title, bool modal) {}
void ApiNodeGraph::selectItem(ApiItem* item) {}
ApiRootNodeGraph* ApiRootNodeGraph::create(std::int32_t version) {
    return {};
}
bool ApiRootNodeGraph::importFromFile(const char* path, std::int32_t version, const void* assetCallback, void* user) {
    return {};
}
void ApiRootNodeGraph::convertAndEvaluate() {}
bool ApiRootNodeGraph::exportToFile(const char* path, bool packAssets) {
    return {};
}
void ApiRootNodeGraph::animationTimeSpan(float& start, float& end) const {}
void ApiRootNodeGraph::updateTime(float seconds, bool evaluate) {}
bool ImageInfo::initFromFile(const char* path) {
    return {};
}
const char* VdbGridInfo::name() const {
    return "";
}
const char* VdbGridInfo::type() const {
    return "";
}
Int3 VdbGridInfo::resolution() const {
    return {};
}
Int3 VdbGridInfo::minBound() const {
    return {};
}
Int3 VdbGridInfo::maxBound() const {
    return {};
}
Matrix VdbGridInfo::transform() const {
    return {};
}
float VdbGridSampler::getValue(float x, float y, float z) const {
    return {};
}
const VdbGridInfo& VdbInfo::grid(std::uint32_t index) const {
    static const VdbGridInfo none;
    return none;
}
VdbGridSampler* VdbInfo::sampler(std::uint32_t index, bool interpolate) const {
    return {};
}
void VdbInfo::destroySampler(VdbGridSampler* sampler) const {}
ApiOcioConfig* ApiOcioConfig::create(const char* path) {
    return {};
}
void ApiOcioConfig::destroy() {}
ApiOcioConfigLoader* ApiOcioConfigLoader::create() {
    return {};
}
void ApiOcioConfigLoader::destroy() {}
bool ApiOcioConfigLoader::load(const char* path) {
    return {};
}
ApiOcioConfig* ApiOcioConfigLoader::createConfig(bool flag) {
    return {};
}
bool ApiOcioContextManager::guessIntermediateColorSpace(const ApiOcioConfig* config, std::int32_t& namedColorSpace,
                                                        std::string& ocioName) {
    return {};
}
ApiOutputColorSpaceInfo* ApiOutputColorSpaceInfo::createKnownColorSpace(std::int32_t namedColorSpace,
                                                                        bool forceToneMapping) {
    return {};
}
ApiOutputColorSpaceInfo* ApiOutputColorSpaceInfo::createOcioColorSpace(const char* name, const char* look,
                                                                       bool forceToneMapping, std::int32_t curveType) {
    return {};
}
ApiOutputColorSpaceInfo* ApiOutputColorSpaceInfo::createOcioView(const char* display, const char* view,
                                                                 bool useViewLooks, const char* look,
                                                                 bool forceToneMapping, std::int32_t curveType) {
    return {};
}
bool ApiOutputColorSpaceInfo::equals(const ApiOutputColorSpaceInfo* a, const ApiOutputColorSpaceInfo* b) {
    return {};
}
ApiSceneExporter* ApiSceneExporter::create(const char* path, ApiNode* const* nodes, std::uint32_t nodeCount,
                                           float timeStep, const float* sampleTimes, std::uint32_t sampleCount,
                                           std::int32_t geometryFormat) {
    return {};
}
void ApiSceneExporter::exportSample(float start, float end) {}
bool ApiSceneExporter::finish(float frameRate, bool packAssets, bool flag) {
    return {};
}
void ApiSceneExporter::destroy(ApiSceneExporter* exporter) {}
bool ApiProjectManager::isValid() {
    return {};
}
ApiRootNodeGraph* ApiProjectManager::rootNodeGraph() {
    return {};
}
void ApiProjectManager::resetProject() {}
ApiItem* ApiProjectManager::applicationPreferences() {
    return {};
}
bool ApiProjectManager::loadProject(const char* path, const void* assetCallback, void* user, bool evaluate) {
    return {};
}
bool ApiProjectManager::saveProjectAs(const char* path) {
    return {};
}
void ApiChangeManager::update() {}
const char* ApiInfo::lumoraName() {
    return "Lumora";
}
std::int32_t ApiInfo::lumoraVersion() {
    return kVersion;
}
const char* ApiInfo::getNodeTypeName(NodeType type) {
    return "";
}
std::string ApiInfo::getPinIdName(Pin pin) {
    return {};
}
PinInfo ApiInfo::nodePinInfo(NodeType type, std::int32_t index) {
    return {};
}
std::string ApiInfo::renderPassName(std::int32_t pass) {
    return {};
}
RenderPassInfo ApiInfo::renderPassInfo(std::int32_t pass) {
    return {};
}
std::string ApiInfo::renderPassShortName(std::int32_t pass) {
    return {};
}
std::int32_t ApiInfo::getRenderPassIdFromRenderAovNode(const ApiNode* aovNode) {
    return {};
}
std::string ApiInfo::texCacheFolder() {
    return {};
}
void ApiLogManager::registerLogCallbackProc(Callback callback) {}
void ApiLogManager::unregisterLogCallbackProc(Callback callback) {}
void ApiLogManager::log(const char* text) {}
void ApiLogManager::openLumoraLogWindow() {}
void ApiNetRenderManager::setNetStatusListener(StatusListener listener, void* user) {}
void ApiNetRenderManager::setDaemonListener(DaemonListener listener, void* user) {}
void ApiNetRenderManager::enable(bool on) {}
bool ApiNetRenderManager::isEnabled() {
    return {};
}
void ApiNetRenderManager::saveConfiguration() {}
void ApiNetRenderManager::openLumoraPreferences() {}
void ApiNetRenderManager::bindDaemon(std::uint32_t address) {}
void ApiNetRenderManager::stealDaemon(std::uint32_t address) {}
void ApiRenderCloudManager::uploadCurrentProject(const char* name, Progress progress, Done done, void* user) {}
bool ApiRenderCloudManager::newRenderTask(const char* name) {
    return {};
}
bool ApiLocalDB::setRootDirectory(const char* folder, bool moveContent) {
    return {};
}
bool ApiRenderEngine::setRenderTargetNode(ApiNode* renderTarget) {
    return {};
}
ApiNode* ApiRenderEngine::getRenderTargetNode() {
    return {};
}
void ApiRenderEngine::stopRendering() {}
void ApiRenderEngine::pauseRendering() {}
void ApiRenderEngine::continueRendering() {}
void ApiRenderEngine::restartRendering() {}
bool ApiRenderEngine::isRenderingPaused() {
    return {};
}
void ApiRenderEngine::resetRenderFailure() {}
std::uint64_t ApiRenderEngine::getCurrentChangeLevel() {
    return {};
}
std::uint64_t ApiRenderEngine::getRenderImageChangeLevel() {
    return {};
}
bool ApiRenderEngine::updatesAreAsync() {
    return {};
}
void ApiRenderEngine::setAsyncUpdateCallback(void (*callback)(void* user), void* user) {}
std::int32_t ApiRenderEngine::clayMode() {
    return {};
}
void ApiRenderEngine::setClayMode(std::int32_t mode) {}
std::int32_t ApiRenderEngine::getSubSampleMode() {
    return {};
}
void ApiRenderEngine::setSubSampleMode(std::int32_t mode) {}
float ApiRenderEngine::frameRate() {
    return {};
}
void ApiRenderEngine::setFrameRate(float framesPerSecond) {}
void ApiRenderEngine::getRenderRegion(bool& on, UInt2& start, UInt2& end, std::uint32_t& value) {}
void ApiRenderEngine::setRenderRegion(bool on, UInt2 start, UInt2 end, std::uint32_t value) {}
void ApiRenderEngine::setOnNewImageCallback(NewImageCallback callback, void* user) {}
void ApiRenderEngine::setOnRenderFailureCallback(RenderFailureCallback callback, void* user) {}
bool ApiRenderEngine::grabRenderResult(ApiRenderImages& images) {
    return {};
}
void ApiRenderEngine::releaseRenderResult() {}
void ApiRenderEngine::freeRenderImages(ApiRenderImages& images) {}
void ApiRenderEngine::setAsyncTonemapParams(std::int32_t bufferType, bool flag, OutputColorSpace colorSpace,
                                            std::int32_t premultipliedAlpha) {}
std::int32_t ApiRenderEngine::asyncTonemapBufferType() {
    return {};
}
std::int32_t ApiRenderEngine::asyncTonemapColorSpace() {
    return {};
}
std::int32_t ApiRenderEngine::asyncTonemapPremultipliedAlphaType() {
    return {};
}
const ApiOutputColorSpaceInfo* ApiRenderEngine::asyncTonemapOutputColorSpaceInfo() {
    return {};
}
void ApiRenderEngine::asyncTonemapRenderPasses(ApiRenderPasses& passes) {}
void ApiRenderEngine::freeTonemapPasses(ApiRenderPasses& passes) {}
void ApiRenderEngine::setAsyncTonemapRenderPasses(const ApiRenderPasses& passes) {}
bool ApiRenderEngine::synchronousTonemap(const std::int32_t* passes, std::uint32_t count, std::int32_t bufferType,
                                         bool flag, OutputColorSpace colorSpace, std::int32_t premultipliedAlpha,
                                         ApiRenderImages& images) {
    return {};
}
bool ApiRenderEngine::saveImage(std::int32_t pass, const char* path, std::int32_t saveFormat,
                                OutputColorSpace colorSpace, std::int32_t premultipliedAlpha,
                                std::int32_t exrCompression, float compressionLevel, bool flag) {
    return {};
}
bool ApiRenderEngine::saveRenderPassesMultiExr(const char* path, const RenderPassExport* passes, std::uint32_t count,
                                               bool halfFloats, OutputColorSpace colorSpace, bool flag,
                                               std::int32_t exrCompression, float compressionLevel,
                                               const void* metadata, bool lastFlag) {
    return {};
}
bool ApiRenderEngine::saveRenderPassesDeepExr(const char* path, const RenderPassExport* passes, std::uint32_t count,
                                              OutputColorSpace colorSpace, std::int32_t exrCompression,
                                              const void* metadata, bool flag) {
    return {};
}
bool ApiRenderEngine::canSaveDeepImage() {
    return {};
}
bool ApiRenderEngine::saveDeepImage(const char* path, OutputColorSpace colorSpace, bool flag) {
    return {};
}
bool ApiRenderEngine::previewMaterial(ApiNode* node, UInt2 size, const std::array<float, 4>& region,
                                      std::int32_t samples, float objectSize, std::int32_t previewType,
                                      std::int32_t bufferType, std::int32_t namedColorSpace, float* buffer) {
    return {};
}
std::uint32_t ApiRenderEngine::pick(std::int32_t x, std::int32_t y, bool filterDuplicates, PickIntersection* hits,
                                    std::uint32_t room) {
    return {};
}
RenderResultStatistics ApiRenderEngine::getRenderResultStatistics() {
    return {};
}
GeometryStatistics ApiRenderEngine::getGeometryStatistics() {
    return {};
}
TexturesStatistics ApiRenderEngine::getTexturesStatistics() {
    return {};
}
std::int32_t ApiRenderEngine::getDeviceCount() {
    return {};
}
std::string ApiRenderEngine::getDeviceName(std::int32_t index) {
    return {};
}
bool ApiRenderEngine::isSupportedDevice(std::int32_t index) {
    return {};
}
std::int32_t ApiRenderEngine::deviceComputeModel(std::int32_t index) {
    return {};
}
bool ApiRenderEngine::isDeviceUsedForRendering(std::int32_t index) {
    return {};
}
bool ApiRenderEngine::deviceUsesPriority(std::int32_t index) {
    return {};
}
bool ApiRenderEngine::isDeviceUsedForTonemapping(std::int32_t index) {
    return {};
}
bool ApiRenderEngine::isDeviceUsedForDenoising(std::int32_t index) {
    return {};
}
std::int32_t ApiRenderEngine::realTimeDeviceIndex() {
    return {};
}
bool ApiRenderEngine::hardwareRayTracingEnabled() {
    return {};
}
void ApiRenderEngine::setDevicesActivity(const std::uint32_t* render, std::uint32_t renderCount,
                                         const std::uint32_t* priority, std::uint32_t priorityCount,
                                         const std::uint32_t* tonemap, std::uint32_t tonemapCount,
                                         const std::uint32_t* denoise, std::uint32_t denoiseCount,
                                         const std::uint32_t* peerPairs, std::uint32_t peerPairCount,
                                         bool hardwareRayTracing, std::int32_t realTimeDevice) {}
std::int32_t ApiRenderEngine::renderPriority() {
    return {};
}
void ApiRenderEngine::setRenderPriority(std::int32_t priority) {}
void ApiRenderEngine::saveRenderDeviceConfig() {}
void ApiRenderEngine::openDeviceSettings() {}
MemoryUsage ApiRenderEngine::getMemoryUsage(std::int32_t device) {
    return {};
}
ResourceStatistics ApiRenderEngine::getResourceStatistics(std::int32_t device, std::int32_t memoryLocation) {
    return {};
}
void ApiRenderEngine::enableOutOfCore(std::uint64_t bytes) {}
void ApiRenderEngine::disableOutOfCore() {}
bool ApiRenderEngine::outOfCoreEnabled() {
    return {};
}
void ApiRenderEngine::setGpuHeadroom(std::uint64_t bytes) {}
OutOfCoreMemoryUsage ApiRenderEngine::getOutOfCoreMemoryUsage() {
    return {};
}

} // namespace Lumora
