#include "core/engine/network.h"

#include "core/engine/engineOwner.h"
#include "core/kept.h"
#include "core/log.h"
#include "core/numberText.h"
#include "core/pluginPrefs.h"

#include <algorithm>
#include <mutex>
#include <vector>

using Lumora::ApiNetRenderManager;

namespace {

struct Slave {
    UInt32 address = 0; // IPv4, first number in the highest byte
    String name;
    Int32 state = 0; // Lumora::slaveState
};

struct Network {
    NetOptions options;
    std::vector<Slave> slaves;
    Lumora::NetRenderStatus status;
};
Kept<Network> network;
std::mutex netLock; // the engine's threads write there

Bool isFinal() {
    return getEngineOwner() == EngineOwner::finalFrames;
}

String describe(const Slave& slave) {
    String address;
    for (Int32 shift = 24; shift >= 0; shift -= 8)
        address += (shift < 24 ? "." : "") + numberText(slave.address >> shift & 0xff);
    return slave.name + " state:" + numberText(slave.state) + "  IP:" + address;
}

void bindNetSlaves() {
    using namespace Lumora::slaveState;
    std::vector<Slave> slaves;
    NetOptions options;
    {
        const std::lock_guard lock(netLock);
        slaves = network->slaves;
        options = network->options;
    }
    if (slaves.empty() || !options.bindAll || !ApiNetRenderManager::isEnabled()) return;
    logPrint("Bind to all slaves...");
    struct Action {
        Int32 state;
        Bool binds;
        const char* text;
    };
    constexpr Action kActions[] = {
        {unknown, false, " *Unknown state on slave:"},
        {wrongVersion, false, " ***Invalid version on slave:"},
        {Lumora::slaveState::free, true, " Connecting to slave:"},
        {boundElsewhere, false, " *Bound to other master slave:"},
        {authenticating, true, " **Slave is authenticating:"},
        {running, false, "Slave is running:"},
        {crashed, false, " **Crashed slave:"},
    };
    for (std::size_t i = 0; i < slaves.size(); ++i) {
        const auto action = std::ranges::find(kActions, slaves[i].state, &Action::state);
        if (action == std::end(kActions)) continue;
        if (action->binds)
            options.steal ? ApiNetRenderManager::stealDaemon(slaves[i].address)
                          : ApiNetRenderManager::bindDaemon(slaves[i].address);
        logPrint(action->text + numberText(i) + ":" + describe(slaves[i]));
    }
}

void onNetStatus(const Lumora::NetRenderStatus& status, void*) {
    const std::lock_guard lock(netLock);
    network->status = status;
}

void onDaemonUpdate(const Lumora::NetDaemonInfo* daemons, std::uint32_t count, void*) {
    std::vector<Slave> slaves;
    for (std::uint32_t i = 0; i < count; ++i) {
        slaves.push_back({daemons[i].address, daemons[i].name, daemons[i].state});
        logMsg(LOG_RENDER, "Daemon listener -> slave" + numberText(i) + ": " + describe(slaves.back()));
    }
    {
        const std::lock_guard lock(netLock);
        network->slaves = std::move(slaves);
    }
    if (isFinal()) bindNetSlaves();
}

} // namespace

void setNetOptions(const NetOptions& options) {
    const std::lock_guard lock(netLock);
    network->options = options;
}

void watchNetwork() {
    ApiNetRenderManager::setNetStatusListener(onNetStatus, nullptr);
    ApiNetRenderManager::setDaemonListener(onDaemonUpdate, nullptr);
}

Lumora::NetRenderStatus getNetStatus() {
    const std::lock_guard lock(netLock);
    return network->status;
}

void prepareNetRendering() {
    std::size_t count = 0;
    Bool wanted = pluginPrefs->netRenderEnabled;
    if (isFinal()) {
        const std::lock_guard lock(netLock);
        wanted = network->options.enabled;
        count = network->slaves.size();
    }
    if (ApiNetRenderManager::isEnabled() != wanted) ApiNetRenderManager::enable(wanted);
    if (!isFinal()) return;
    if (wanted) logPrint("NetRender enabled. Slave count is " + numberText(count) + ".");
    bindNetSlaves();
}
