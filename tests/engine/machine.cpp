// Devices, slaves, cloud, log and what is remembered between runs.

#include "startedEngine.h"

#include <sys/resource.h>

#include <atomic>
#include <csignal>
#include <fstream>
#include <mutex>

namespace Lumora {
namespace {

// Covers what lies around the scene: render devices, network slaves, cloud uploads, the log, the
// local database and the names of render passes. The Testing functions stand in for hardware and
// network, and leaving and starting the engine within a test plays the part of a second run.
// Callbacks are plain function pointers, so their lambdas capture nothing and share static
// variables with the test. Results that arrive later are awaited with waitFor.
class Machine : public StartedEngine {};

TEST_F(Machine, DevicesRenderAtFirstAndRememberTheirUse) {
    ASSERT_GE(ApiRenderEngine::getDeviceCount(), 1);
    EXPECT_TRUE(ApiRenderEngine::isSupportedDevice(0));
    EXPECT_NE(ApiRenderEngine::getDeviceName(0), "");
    EXPECT_TRUE(ApiRenderEngine::isDeviceUsedForRendering(0) && ApiRenderEngine::isDeviceUsedForTonemapping(0) &&
                ApiRenderEngine::isDeviceUsedForDenoising(0));
    // At least 100 << 20, which is 104857600, must be reported as free.
    EXPECT_GE(ApiRenderEngine::getMemoryUsage(0).free, std::uint64_t(100) << 20);
    // Indexes beyond the last device and below zero answer false or zero.
    EXPECT_FALSE(ApiRenderEngine::isSupportedDevice(7) || ApiRenderEngine::isDeviceUsedForRendering(-1));
    EXPECT_EQ(ApiRenderEngine::getMemoryUsage(7).total, 0U);

    // A list with the single index 0. It is handed over in the place that takes devices out of
    // rendering; tonemapping on the same device has to stay on.
    const std::uint32_t none[] = {0};
    ApiRenderEngine::setDevicesActivity(nullptr, 0, nullptr, 0, none, 1, nullptr, 0, nullptr, 0xFFFFFFFF, false, -1);
    EXPECT_FALSE(ApiRenderEngine::isDeviceUsedForRendering(0));
    EXPECT_TRUE(ApiRenderEngine::isDeviceUsedForTonemapping(0));
    ApiRenderEngine::enableOutOfCore(1000);
    ApiRenderEngine::setRenderPriority(renderPriority::low);
    ApiRenderEngine::saveRenderDeviceConfig();
    // Saving over an earlier save must work as well as the first one.
    ApiRenderEngine::saveRenderDeviceConfig();
    ApiProjectManager::applicationPreferences()->set(Attribute::useRtxAcceleration, true, true);
    // Ends the engine as at the end of a run. In between, the API has to answer with null and
    // zero, and after the start the settings must come back from what was saved.
    apiMode_Shared_exit();
    EXPECT_FALSE(ApiProjectManager::isValid() || ApiProjectManager::rootNodeGraph());
    EXPECT_EQ(ApiRenderEngine::getDeviceCount(), 0);
    ASSERT_TRUE(apiMode_Shared_start());
    EXPECT_FALSE(ApiRenderEngine::isDeviceUsedForRendering(0));
    EXPECT_TRUE(ApiRenderEngine::outOfCoreEnabled());
    EXPECT_EQ(ApiRenderEngine::renderPriority(), renderPriority::low);
    EXPECT_TRUE(ApiProjectManager::applicationPreferences()->getBool(Attribute::useRtxAcceleration));

    Testing::setDevices({{"Big one", true, 75, 1000}, {"Old one", false, 30, 500}});
    EXPECT_EQ(ApiRenderEngine::getDeviceCount(), 2);
    EXPECT_EQ(ApiRenderEngine::deviceComputeModel(0), 75);
    // The second device was declared with false, so it is listed and counted but not supported.
    EXPECT_FALSE(ApiRenderEngine::isSupportedDevice(1));
}

TEST_F(Machine, AFullDiskLeavesWhatWasRemembered) {
    ApiRenderEngine::setRenderPriority(renderPriority::low);
    ApiRenderEngine::saveRenderDeviceConfig();
    // The old limit is kept to be put back later. Only the soft limit is lowered, since a process
    // without privileges can't raise its hard limit again.
    rlimit limit{};
    getrlimit(RLIMIT_FSIZE, &limit);
    const rlimit full{0, limit.rlim_max};
    // Writing past the limit raises SIGXFSZ, which ends the process by default. When it is
    // ignored, the write fails with an error instead, much like on a full disk.
    signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    ApiRenderEngine::setRenderPriority(renderPriority::high);
    ApiRenderEngine::saveRenderDeviceConfig();
    // The limit must be lifted before the restart, or the engine and the test's own output could
    // not write either.
    setrlimit(RLIMIT_FSIZE, &limit);
    apiMode_Shared_exit();
    ASSERT_TRUE(apiMode_Shared_start());
    // The failed save of high must not have destroyed the earlier one, so low comes back instead
    // of a default.
    EXPECT_EQ(ApiRenderEngine::renderPriority(), renderPriority::low);
}

// With no device nothing will ever render the new level. If the image level did not follow by
// itself, a caller waiting for the picture would wait for ever.
TEST_F(Machine, WithoutADeviceTheImageLevelFollowsAtOnce) {
    Testing::setDevices({});
    ApiNode* target = make(NodeType::renderTarget);
    ApiRenderEngine::setRenderTargetNode(target);
    for (int i = 0; i < 3; i++) {
        target->connectedNode(Pin::camera)->setPinValue(Pin::position, Float3{float(i), 0, 1});
        ApiChangeManager::update();
        EXPECT_EQ(ApiRenderEngine::getRenderImageChangeLevel(), ApiRenderEngine::getCurrentChangeLevel());
    }
}

TEST_F(Machine, SlavesAreReportedAndBound) {
    static std::mutex mutex;
    static std::vector<std::int32_t> states;
    static std::atomic<int> running;
    // Plays the role of the module's listener: it notes the state of each slave and binds the free
    // ones from within the callback. The mutex guards the list because calls may come from another
    // thread.
    ApiNetRenderManager::setDaemonListener(
        [](const NetDaemonInfo* daemons, std::uint32_t count, void*) {
            std::lock_guard guard(mutex);
            states.clear();
            for (std::uint32_t i = 0; i < count; i++) {
                states.push_back(daemons[i].state);
                if (daemons[i].state == slaveState::free) ApiNetRenderManager::bindDaemon(daemons[i].address);
            }
        },
        nullptr);
    ApiNetRenderManager::setNetStatusListener([](const NetRenderStatus& s, void*) { running = s.slaves; }, nullptr);
    ApiNetRenderManager::enable(true);
    // The first slave is free and gets bound by the listener, so one is running. The second is
    // bound elsewhere and stays out until it is stolen.
    Testing::setSlaves({{0x0A000001, "one"}, {0x0A000002, "two", slaveState::boundElsewhere}});
    EXPECT_TRUE(waitFor([] { return running == 1; }));
    ApiNetRenderManager::stealDaemon(0x0A000002);
    EXPECT_TRUE(waitFor([] { return running == 2; }));
    // Both listeners are taken away before the states are compared, because that comparison does
    // not take the mutex.
    ApiNetRenderManager::setDaemonListener(nullptr, nullptr);
    ApiNetRenderManager::setNetStatusListener(nullptr, nullptr);
    EXPECT_EQ(states, (std::vector<std::int32_t>(2, slaveState::running)));
}

TEST_F(Machine, UploadsEndOnceAndWindowsAreNoted) {
    static std::atomic<int> ends;
    // A static keeps its value when the test is repeated in one process, so it is reset here.
    ends = 0;
    const auto done = [](bool ok, const char*, const char*, const char*, const char*, const char*, void*) {
        // Adds 1 for a failure and 2 for a success, so one number tells both how often and how an
        // upload ended.
        ends += 1 + ok;
    };
    ApiRenderCloudManager::uploadCurrentProject(nullptr, nullptr, done, nullptr);
    EXPECT_TRUE(waitFor([] { return ends > 0; }));
    // No upload was arranged, so the first one fails, and it must report that once. The success
    // below then brings the sum to 1 + 2 = 3.
    EXPECT_EQ(ends, 1);

    static std::atomic<float> share;
    Testing::setUpload({.steps = {{"a.png", 0.5F}, {"b.png", 1.F}}, .succeeds = true});
    const auto progress = [](const char*, float value, void*) {
        share = value;
        return true;
    };
    ApiRenderCloudManager::uploadCurrentProject(nullptr, progress, done, nullptr);
    EXPECT_TRUE(waitFor([] { return ends == 3; }));
    // The last arranged step has the share 1, so that is the value left behind.
    EXPECT_EQ(share, 1);
    Testing::setUpload({});

    // The returned list is dropped; the call is here so that windows noted earlier do not turn up
    // in the comparison below.
    Testing::openedWindows();
    ApiLogManager::openLumoraLogWindow();
    ApiNode* node = make(NodeType::mixMaterial);
    root->selectItem(node);
    root->showWindow(true, nullptr, false);
    EXPECT_EQ(Testing::shownGraph(), root);
    EXPECT_EQ(Testing::selectedItem(), node);
    ApiRenderCloudManager::newRenderTask("test1");
    // Selecting an item opens no window, so three entries are expected for the calls above.
    EXPECT_EQ(Testing::openedWindows(),
              (std::vector<std::string>{"openLumoraLogWindow", "showWindow", "newRenderTask"}));
}

TEST_F(Machine, LogLinesGoToTheFileButNotBack) {
    static std::atomic<int> lines;
    lines = 0;
    const ApiLogManager::Callback callback = [](std::int32_t, const char*) { lines++; };
    // Registered twice with the same function, and unregistered once below.
    ApiLogManager::registerLogCallbackProc(callback);
    ApiLogManager::registerLogCallbackProc(callback);
    ApiLogManager::log("from the module");
    // Lines the module logs itself must not come back through its callback, since a callback that
    // logs would then call itself without end.
    EXPECT_EQ(lines, 0);
    EXPECT_FALSE(ApiRenderEngine::saveImage(0, "", saveFormat::png8, 1, 0, 0, 0));
    ApiLogManager::unregisterLogCallbackProc(callback);
    std::ifstream log(folder / "lumora.log");
    std::string text{std::istreambuf_iterator<char>(log), {}};
    EXPECT_NE(text.find("from the module\n"), std::string::npos);
}

TEST_F(Machine, TheLocalDatabaseMovesItsContent) {
    ASSERT_TRUE(ApiLocalDB::setRootDirectory(file("old").c_str(), false));
    std::ofstream(file("old/steel")) << "old steel";
    // Steel will exist in both folders, glass only in the old one, so the move meets a name clash
    // and a free name.
    std::ofstream(file("old/glass")) << "glass";
    std::filesystem::create_directories(folder / "new");
    std::ofstream(file("new/steel")) << "new steel";
    ASSERT_TRUE(ApiLocalDB::setRootDirectory(file("new").c_str(), true));
    EXPECT_TRUE(std::filesystem::exists(file("new/glass")));
    EXPECT_TRUE(std::filesystem::exists(file("old/steel"))); // the new folder has one of that name
    // A plain file is in the way, so no folder can have this path and the call must fail.
    std::ofstream(file("blocked")) << "x";
    EXPECT_FALSE(ApiLocalDB::setRootDirectory(file("blocked").c_str(), true));
    EXPECT_FALSE(ApiLocalDB::setRootDirectory("", true));
}

TEST_F(Machine, PassesHaveNamesAndAovNodes) {
    // Pass numbers do not simply follow the sub index: for the light node, 1 gives 21, 0 gives 22
    // and 9 gives 30. The mesh at the end is no AOV node and gives 0.
    const struct {
        NodeType aov;
        std::int32_t sub, pass;
    } cases[] = {{NodeType::emittersAov, 0, 1},       {NodeType::lightAov, 0, 22},
                 {NodeType::lightAov, 1, 21},         {NodeType::lightAov, 9, 30},
                 {NodeType::lightDirectAov, 2, 58},   {NodeType::lightIndirectAov, 9, 73},
                 {NodeType::customAov, 0, 501},       {NodeType::globalTextureAov, 19, 1120},
                 {NodeType::cryptomatteAov, 6, 2005}, {NodeType::cryptomatteAov, 0, 2006},
                 {NodeType::zDepthAov, 0, 1003},      {NodeType::mesh, 0, 0}};
    for (const auto& [aov, sub, pass] : cases) {
        ApiNode* node = make(aov);
        node->setPinValue(Pin::subIndex, sub);
        EXPECT_EQ(ApiInfo::getRenderPassIdFromRenderAovNode(node), pass) << int(aov) << ' ' << sub;
    }
    // Known numbers are mixed with unlikely ones such as 777 and -1. Even those need a name that
    // is not empty, and a short name free of spaces, slashes, colons, brackets and dots.
    for (const std::int32_t pass : {0, 43, 505, 1000, 2001, 10003, 777, -1}) {
        EXPECT_NE(ApiInfo::renderPassName(pass), "");
        const std::string name = ApiInfo::renderPassShortName(pass);
        EXPECT_NE(name, "");
        EXPECT_EQ(name.find_first_of(" /\\:()."), std::string::npos) << name;
    }
}

} // namespace
} // namespace Lumora
