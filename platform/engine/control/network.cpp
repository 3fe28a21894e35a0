// Network and cloud rendering, and the local material database, as far as a machine without slaves and account goes.

#include "control/config.h"
#include "control/engine.h"
#include "store/recorder.h"

#include <algorithm>
#include <filesystem>

namespace Lumora {
namespace {

std::mutex mutex; // of what follows
std::vector<Testing::Slave> slaves;
Testing::Upload upload;

bool& enabled() {
    static bool on = readConfig("network")["enabled"] == "1";
    return on;
}

// The listeners have the user last in their arguments, as Callback passes it.
Callback<ApiNetRenderManager::StatusListener> statusListener;
Callback<ApiNetRenderManager::DaemonListener> daemonListener;

// Reports the present slaves on an engine thread.
void report() {
    Engine* engine = Engine::get();
    if (!engine) return;
    engine->worker.post([] {
        std::vector<Testing::Slave> present;
        {
            std::lock_guard guard(mutex);
            present = slaves;
        }
        std::vector<NetDaemonInfo> infos;
        NetRenderStatus status;
        for (const Testing::Slave& slave : present) {
            infos.push_back({slave.address, slave.name.c_str(), slave.state});
            status.devicesTotal++;
            status.slaves += slave.state == slaveState::running;
        }
        status.updated = status.devicesInUse = status.slaves;
        daemonListener.call(infos.data(), std::uint32_t(infos.size()));
        statusListener.call(status);
    });
}

// Free slaves, and with force those of others, take up work.
void take(std::uint32_t address, bool force) {
    {
        std::lock_guard guard(mutex);
        for (Testing::Slave& slave : slaves)
            if (slave.address == address && enabled() &&
                (slave.state == slaveState::free || slave.state == slaveState::authenticating ||
                 (force && slave.state == slaveState::boundElsewhere)))
                slave.state = slaveState::running;
    }
    report();
}

} // namespace

void ApiNetRenderManager::setNetStatusListener(StatusListener listener, void* user) {
    statusListener.set(listener, user);
}
void ApiNetRenderManager::setDaemonListener(DaemonListener listener, void* user) {
    daemonListener.set(listener, user);
}

void ApiNetRenderManager::enable(bool on) {
    {
        std::lock_guard guard(mutex);
        if (std::exchange(enabled(), on) == on) return;
        for (Testing::Slave& slave : slaves)
            if (!on && slave.state == slaveState::running) slave.state = slaveState::free;
    }
    report();
}
bool ApiNetRenderManager::isEnabled() {
    std::lock_guard guard(mutex);
    return enabled();
}
void ApiNetRenderManager::saveConfiguration() {
    writeConfig("network", {{"enabled", isEnabled() ? "1" : "0"}});
}
void ApiNetRenderManager::openLumoraPreferences() {
    noteWindow("openLumoraPreferences");
}
void ApiNetRenderManager::bindDaemon(std::uint32_t address) {
    take(address, false);
}
void ApiNetRenderManager::stealDaemon(std::uint32_t address) {
    take(address, true);
}

void ApiRenderCloudManager::uploadCurrentProject(const char*, Progress progress, Done done, void* user) {
    Testing::Upload answer;
    {
        std::lock_guard guard(mutex);
        answer = upload;
    }
    const auto run = [answer, progress, done, user] {
        const bool whole = std::ranges::all_of(answer.steps, [&](const auto& step) {
            return !progress || progress(step.first.c_str(), step.second, user);
        });
        if (done)
            done(whole && answer.succeeds, answer.text.c_str(), answer.sceneId.c_str(), answer.parentId.c_str(),
                 answer.rootId.c_str(), answer.sceneText.c_str(), user);
    };
    if (Engine* engine = Engine::get())
        engine->worker.post(run);
    else
        run(); // somebody may wait for it
}
bool ApiRenderCloudManager::newRenderTask(const char*) {
    noteWindow("newRenderTask");
    return false;
}

bool ApiLocalDB::setRootDirectory(const char* folder, bool moveContent) {
    if (!folder || !*folder) return false;
    const std::filesystem::path target(folder);
    std::error_code error;
    std::filesystem::create_directories(target, error);
    if (!std::filesystem::is_directory(target, error)) return false;
    const std::filesystem::path old = readConfig("localDb")["folder"];
    if (moveContent && !old.empty() && !std::filesystem::equivalent(old, target, error))
        for (const auto& entry : std::filesystem::directory_iterator(old, error)) {
            const std::filesystem::path to = target / entry.path().filename();
            // What the new folder has already, or lies in, stays where it is.
            if (std::filesystem::exists(to, error)) continue;
            std::filesystem::rename(entry.path(), to, error);
            if (error != std::errc::cross_device_link) continue;
            std::filesystem::copy(entry.path(), to, std::filesystem::copy_options::recursive, error);
            if (!error) std::filesystem::remove_all(entry.path(), error);
        }
    return writeConfig("localDb", {{"folder", std::filesystem::absolute(target, error).string()}});
}

namespace Testing {

void setUpload(Upload newUpload) {
    std::lock_guard guard(mutex);
    upload = std::move(newUpload);
}

void setSlaves(std::vector<Slave> newSlaves) {
    {
        std::lock_guard guard(mutex);
        slaves = std::move(newSlaves);
    }
    report();
}

} // namespace Testing
} // namespace Lumora
