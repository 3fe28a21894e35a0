// Start and stop, the project, commits and render control.

#include "control/engine.h"

#include "control/config.h"
#include "store/evaluate.h"
#include "store/package.h"

#include <filesystem>

namespace Lumora {
namespace {

std::mutex lifeMutex;
std::atomic<Engine*> running;

Callback<ApiRenderEngine::NewImageCallback> newImage;
Callback<ApiRenderEngine::RenderFailureCallback> renderFailure;

constexpr std::pair<Attribute, const char*> kPreferences[] = {
    {Attribute::autoIntermediateColorSpace, "autoIntermediateColorSpace"},
    {Attribute::oslIncludeDirectories, "oslIncludeDirectories"},
    {Attribute::useRtxAcceleration, "useRtxAcceleration"},
    {Attribute::useOtherOcioConfiguration, "useOtherOcioConfiguration"},
    {Attribute::ocioConfigurationFile, "ocioConfigurationFile"},
    {Attribute::intermediateColorSpaceMode, "intermediateColorSpaceMode"},
    {Attribute::intermediateColorSpaceName, "intermediateColorSpaceName"},
    {Attribute::compositeAovOutputsOnGpu, "compositeAovOutputsOnGpu"},
};

void readPreferences(ApiItem& item) {
    const Config config = readConfig("preferences");
    for (const auto& [attribute, name] : kPreferences) {
        const auto found = config.find(name);
        if (found == config.end()) continue;
        if (storageOf(attribute, NodeType::applicationPreferences) == Storage::integers)
            item.set(attribute, std::atoi(found->second.c_str()), true);
        else
            item.set(attribute, found->second, true);
    }
}

void savePreferences(const ApiItem& item) {
    Config config;
    for (const auto& [attribute, name] : kPreferences) {
        if (storageOf(attribute, NodeType::applicationPreferences) == Storage::integers)
            config[name] = std::to_string(item.getInt(attribute));
        else
            config[name] = item.getString(attribute);
    }
    writeConfig("preferences", config);
}

} // namespace

Engine* Engine::get() {
    return running;
}

Engine::Engine()
    : renderer({.newImage = [] { newImage.call(ApiRenderImages()); },
                .failure = [] { renderFailure.call(); },
                .log = logFailure}) {}

void Engine::commit(bool update) {
    std::lock_guard order(commits);
    NodeRef target;
    float time = 0;
    {
        Lock lock;
        if (update) {
            if (!lock->changed.exchange(false)) return;
            level++;
        }
        if (lock->target) {
            target = lock->state(*lock->target);
            time = Store::timeOf(*lock->target);
        }
    }
    renderer.commit(std::move(target), level, time, frameRate);
}

bool Engine::setTarget(ApiNode* node) {
    {
        Lock lock;
        NodeRecord* record = Store::node(node);
        if (node && (!record || record->type->type != NodeType::renderTarget)) return false;
        if (lock->target == record) return true;
        lock->target = record;
        // With changes pending the next commit brings the target to the renderer, else this one does.
        if (record && lock->changed) return true;
    }
    commit(false);
    return true;
}

void Engine::setPaused(bool on) {
    paused = on;
    pauseOrProceed();
}

void Engine::restart() {
    paused = false;
    renderer.restart();
    pauseOrProceed();
}

void Engine::devicesChanged() {
    pauseOrProceed();
}

void Engine::pauseOrProceed() {
    if (paused || !devices.anyRenders())
        renderer.pause();
    else
        renderer.proceed();
}

void Engine::announceImage() {
    worker.post([] { newImage.call(ApiRenderImages()); });
}

Engine::Region Engine::region() const {
    std::lock_guard guard(mutex);
    return area;
}

void Engine::setRegion(const Region& region) {
    {
        std::lock_guard guard(mutex);
        area = region;
    }
    const auto toInt = [](std::uint32_t v) { return int(std::min(v, 1U << 20)); };
    renderer.setRegion(
        {region.on, toInt(region.start.x), toInt(region.start.y), toInt(region.end.x), toInt(region.end.y)});
}

// ---- start and stop

bool apiMode_Shared_start() {
    std::lock_guard guard(lifeMutex);
    if (running) return true;
    ApiItem* preferences = nullptr;
    {
        Lock lock;
        lock->project = lock->createGraph(true)->item;
        lock->preferences = lock->createNode(*describe(NodeType::applicationPreferences));
        lock->onTargetLost = [] {
            if (Engine* engine = Engine::get()) engine->commit(false);
        };
        lock->changed = false;
        preferences = lock->preferences->item;
    }
    readPreferences(*preferences);
    running = new Engine;
    running.load()->devicesChanged();
    return true;
}

void apiMode_Shared_exit() {
    std::lock_guard guard(lifeMutex);
    Engine* const engine = running;
    if (!engine) return;
    savePreferences(*ApiProjectManager::applicationPreferences());
    engine->renderer.commit(nullptr, engine->level, 0, engine->frameRate);
    running = nullptr;
    delete engine;
    Lock lock;
    lock->onTargetLost = nullptr;
    lock->destroy(*Store::record(lock->project.exchange(nullptr)));
    lock->destroy(*std::exchange(lock->preferences, nullptr));
}

// ---- project

bool ApiProjectManager::isValid() {
    return Engine::get() != nullptr;
}

ApiRootNodeGraph* ApiProjectManager::rootNodeGraph() {
    return static_cast<ApiRootNodeGraph*>(Store::get().project.load());
}

void ApiProjectManager::resetProject() {
    if (ApiRootNodeGraph* root = rootNodeGraph()) root->clear();
}

ApiItem* ApiProjectManager::applicationPreferences() {
    Lock lock;
    return lock->preferences ? lock->preferences->item : nullptr;
}

bool ApiProjectManager::loadProject(const char* path, const void*, void*, bool evaluate) {
    ApiRootNodeGraph* root = rootNodeGraph();
    if (!root || !readPackage(path)) return false; // a damaged file leaves the project as it is
    root->clear();
    if (!root->importFromFile(path, kVersion)) return false;
    if (evaluate) root->convertAndEvaluate();
    return true;
}

bool ApiProjectManager::saveProjectAs(const char* path) {
    ApiRootNodeGraph* root = rootNodeGraph();
    return root && path && root->exportToFile(path, std::filesystem::path(path).extension() == ".ivex");
}

void ApiChangeManager::update() {
    if (Engine* engine = Engine::get()) engine->commit(true);
}

// ---- render control

bool ApiRenderEngine::setRenderTargetNode(ApiNode* renderTarget) {
    Engine* engine = Engine::get();
    return engine && engine->setTarget(renderTarget);
}

ApiNode* ApiRenderEngine::getRenderTargetNode() {
    Lock lock;
    return Store::api(lock->target);
}

void ApiRenderEngine::stopRendering() {
    if (Engine* engine = Engine::get()) engine->renderer.stop();
}
void ApiRenderEngine::pauseRendering() {
    if (Engine* engine = Engine::get()) engine->setPaused(true);
}
void ApiRenderEngine::continueRendering() {
    if (Engine* engine = Engine::get()) engine->setPaused(false);
}
void ApiRenderEngine::restartRendering() {
    if (Engine* engine = Engine::get()) engine->restart();
}
bool ApiRenderEngine::isRenderingPaused() {
    const Engine* engine = Engine::get();
    return engine && engine->isPaused();
}
void ApiRenderEngine::resetRenderFailure() {
    if (Engine* engine = Engine::get()) engine->renderer.resetFailure();
}

std::uint64_t ApiRenderEngine::getCurrentChangeLevel() {
    const Engine* engine = Engine::get();
    return engine ? engine->level.load() : 0;
}
std::uint64_t ApiRenderEngine::getRenderImageChangeLevel() {
    const Engine* engine = Engine::get();
    return engine ? engine->renderer.imageLevel() : 0;
}

bool ApiRenderEngine::updatesAreAsync() {
    return false;
}
void ApiRenderEngine::setAsyncUpdateCallback(void (*)(void*), void*) {}

std::int32_t ApiRenderEngine::clayMode() {
    const Engine* engine = Engine::get();
    return engine ? engine->clayMode.load() : 0;
}
void ApiRenderEngine::setClayMode(std::int32_t mode) {
    if (Engine* engine = Engine::get(); engine && engine->clayMode.exchange(mode) != mode)
        engine->renderer.setClayMode(mode);
}

std::int32_t ApiRenderEngine::getSubSampleMode() {
    const Engine* engine = Engine::get();
    return engine ? engine->subSampleMode.load() : 1;
}
void ApiRenderEngine::setSubSampleMode(std::int32_t mode) {
    if (mode != 1 && mode != 2 && mode != 4) return;
    if (Engine* engine = Engine::get(); engine && engine->subSampleMode.exchange(mode) != mode)
        engine->renderer.setSubSampling(mode);
}

float ApiRenderEngine::frameRate() {
    const Engine* engine = Engine::get();
    return engine ? engine->frameRate.load() : 0;
}
void ApiRenderEngine::setFrameRate(float framesPerSecond) {
    if (Engine* engine = Engine::get(); engine && framesPerSecond > 0) engine->frameRate = framesPerSecond;
}

void ApiRenderEngine::getRenderRegion(bool& on, UInt2& start, UInt2& end, std::uint32_t& value) {
    const Engine* engine = Engine::get();
    const Engine::Region region = engine ? engine->region() : Engine::Region();
    on = region.on;
    start = region.start;
    end = region.end;
    value = region.value;
}
void ApiRenderEngine::setRenderRegion(bool on, UInt2 start, UInt2 end, std::uint32_t value) {
    if (Engine* engine = Engine::get()) engine->setRegion({on, start, end, value});
}

void ApiRenderEngine::setOnNewImageCallback(NewImageCallback callback, void* user) {
    newImage.set(callback, user);
}
void ApiRenderEngine::setOnRenderFailureCallback(RenderFailureCallback callback, void* user) {
    renderFailure.set(callback, user);
}

// ---- statistics and picking

RenderResultStatistics ApiRenderEngine::getRenderResultStatistics() {
    const Engine* engine = Engine::get();
    return engine ? engine->renderer.statistics() : RenderResultStatistics();
}
GeometryStatistics ApiRenderEngine::getGeometryStatistics() {
    const Engine* engine = Engine::get();
    return engine ? engine->renderer.geometryStatistics() : GeometryStatistics();
}
TexturesStatistics ApiRenderEngine::getTexturesStatistics() {
    const Engine* engine = Engine::get();
    return engine ? engine->renderer.texturesStatistics() : TexturesStatistics();
}

namespace {
std::mutex pickMutex;
std::vector<ApiRenderEngine::PickIntersection> chosenHits;
} // namespace

std::uint32_t ApiRenderEngine::pick(std::int32_t x, std::int32_t y, bool filterDuplicates, PickIntersection* hits,
                                    std::uint32_t room) {
    const Engine* engine = Engine::get();
    if (!engine || !hits || room == 0) return 0;
    std::vector<PickIntersection> found;
    {
        std::lock_guard guard(pickMutex);
        found = chosenHits;
    }
    if (found.empty()) {
        found = engine->renderer.pick(x, y, room, filterDuplicates);
        std::erase_if(found, [](const auto& hit) { return hit.node->type() == NodeType::anyType; }); // gone since
    }
    const std::size_t count = std::min<std::size_t>(room, found.size());
    std::copy_n(found.begin(), count, hits);
    return std::uint32_t(count);
}

namespace Testing {

void setPickHits(std::vector<ApiRenderEngine::PickIntersection> hits) {
    std::lock_guard guard(pickMutex);
    chosenHits = std::move(hits);
}
void failNextRender() {
    if (Engine* engine = Engine::get()) engine->renderer.failNext();
}
void setSampleLimit(std::int32_t samples) {
    if (Engine* engine = Engine::get()) engine->renderer.setSampleLimit(samples);
}

} // namespace Testing
} // namespace Lumora
