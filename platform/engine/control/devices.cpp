#include "control/devices.h"

#include "control/config.h"
#include "control/engine.h"
#include "store/recorder.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <thread>

namespace Lumora {
namespace {

std::uint64_t systemMemory() {
    std::ifstream file("/proc/meminfo");
    std::string word;
    std::uint64_t kilobytes = 0;
    while (file >> word)
        if (word == "MemTotal:" && file >> kilobytes) return kilobytes * 1024;
    return std::uint64_t(8) << 30;
}

std::uint64_t number(const Config& config, const char* name, std::uint64_t otherwise) {
    const auto found = config.find(name);
    return found == config.end() ? otherwise : std::strtoull(found->second.c_str(), nullptr, 10);
}

} // namespace

Devices::Devices() {
    Device device;
    device.name = "CPU, " + std::to_string(std::max(1U, std::thread::hardware_concurrency())) + " threads";
    device.memory = systemMemory();
    const Config config = readConfig("devices");
    device.renders = number(config, "render", 1) != 0;
    device.priority = number(config, "priority", 0) != 0;
    device.tonemaps = number(config, "tonemap", 1) != 0;
    device.denoises = number(config, "denoise", 1) != 0;
    devices = {device};
    rayTracing = number(config, "rayTracing", 1) != 0;
    priority = std::int32_t(number(config, "renderPriority", renderPriority::high));
    outOfCore.on = number(config, "outOfCore", 0) != 0;
    outOfCore.limit = number(config, "outOfCoreLimit", outOfCore.limit);
    outOfCore.headroom = number(config, "headroom", outOfCore.headroom);
}

void Devices::save() const {
    std::lock_guard guard(mutex);
    if (devices.empty()) return;
    const Device& first = devices.front();
    const auto text = [](std::uint64_t v) { return std::to_string(v); };
    writeConfig("devices", {{"render", text(first.renders)},
                            {"priority", text(first.priority)},
                            {"tonemap", text(first.tonemaps)},
                            {"denoise", text(first.denoises)},
                            {"rayTracing", text(rayTracing)},
                            {"renderPriority", text(std::uint64_t(priority))},
                            {"outOfCore", text(outOfCore.on)},
                            {"outOfCoreLimit", text(outOfCore.limit)},
                            {"headroom", text(outOfCore.headroom)}});
}

std::vector<Devices::Device> Devices::list() const {
    return read(&Devices::devices);
}

Devices::Device Devices::at(std::int32_t index) const {
    std::lock_guard guard(mutex);
    if (index >= 0 && std::size_t(index) < devices.size()) return devices[std::size_t(index)];
    Device none;
    none.name.clear();
    none.supported = none.renders = none.tonemaps = none.denoises = false;
    none.computeModel = 0;
    none.memory = 0;
    return none;
}

bool Devices::anyRenders() const {
    std::lock_guard guard(mutex);
    return std::any_of(devices.begin(), devices.end(), [](const Device& d) { return d.renders; });
}

// ---- interface

namespace {

template <class T, class Owner>
T ofDevice(std::int32_t index, T Owner::*member) {
    const Engine* engine = Engine::get();
    return engine ? engine->devices.at(index).*member : T();
}

template <class T>
T setting(T Devices::*member) {
    const Engine* engine = Engine::get();
    return engine ? engine->devices.read(member) : T();
}

std::uint64_t sceneMemory(const Engine& engine) {
    const ResourceStatistics r = engine.renderer.memory();
    return r.runtimeData + r.film + r.geometry + r.nodeSystem + r.images;
}

} // namespace

std::int32_t ApiRenderEngine::getDeviceCount() {
    return std::int32_t(setting(&Devices::devices).size());
}
std::string ApiRenderEngine::getDeviceName(std::int32_t index) {
    return ofDevice(index, &Devices::Device::name);
}
bool ApiRenderEngine::isSupportedDevice(std::int32_t index) {
    return ofDevice(index, &Devices::Device::supported);
}
std::int32_t ApiRenderEngine::deviceComputeModel(std::int32_t index) {
    return ofDevice(index, &Devices::Device::computeModel);
}
bool ApiRenderEngine::isDeviceUsedForRendering(std::int32_t index) {
    return ofDevice(index, &Devices::Device::renders);
}
bool ApiRenderEngine::deviceUsesPriority(std::int32_t index) {
    return ofDevice(index, &Devices::Device::priority);
}
bool ApiRenderEngine::isDeviceUsedForTonemapping(std::int32_t index) {
    return ofDevice(index, &Devices::Device::tonemaps);
}
bool ApiRenderEngine::isDeviceUsedForDenoising(std::int32_t index) {
    return ofDevice(index, &Devices::Device::denoises);
}
std::int32_t ApiRenderEngine::realTimeDeviceIndex() {
    return Engine::get() ? setting(&Devices::realTimeDevice) : -1;
}
bool ApiRenderEngine::hardwareRayTracingEnabled() {
    return setting(&Devices::rayTracing);
}

void ApiRenderEngine::setDevicesActivity(const std::uint32_t* render, std::uint32_t renderCount,
                                         const std::uint32_t* priority, std::uint32_t priorityCount,
                                         const std::uint32_t* tonemap, std::uint32_t tonemapCount,
                                         const std::uint32_t* denoise, std::uint32_t denoiseCount, const std::uint32_t*,
                                         std::uint32_t, bool hardwareRayTracing, std::int32_t realTimeDevice) {
    Engine* engine = Engine::get();
    if (!engine) return;
    engine->devices.change([&](Devices& d) {
        for (std::uint32_t i = 0; i < d.devices.size(); i++) {
            const auto in = [i](const std::uint32_t* list, std::uint32_t count) {
                return list && std::find(list, list + count, i) != list + count;
            };
            d.devices[i].renders = in(render, renderCount);
            d.devices[i].priority = in(priority, priorityCount);
            d.devices[i].tonemaps = in(tonemap, tonemapCount);
            d.devices[i].denoises = in(denoise, denoiseCount);
        }
        d.rayTracing = hardwareRayTracing;
        d.realTimeDevice = realTimeDevice;
    });
    engine->devicesChanged();
}

std::int32_t ApiRenderEngine::renderPriority() {
    return setting(&Devices::priority);
}
void ApiRenderEngine::setRenderPriority(std::int32_t priority) {
    if (Engine* engine = Engine::get()) engine->devices.change([&](Devices& d) { d.priority = priority; });
}

void ApiRenderEngine::saveRenderDeviceConfig() {
    if (const Engine* engine = Engine::get()) engine->devices.save();
}
void ApiRenderEngine::openDeviceSettings() {
    noteWindow("openDeviceSettings");
}

MemoryUsage ApiRenderEngine::getMemoryUsage(std::int32_t device) {
    const Engine* engine = Engine::get();
    if (!engine) return {};
    MemoryUsage usage;
    usage.total = engine->devices.at(device).memory;
    usage.used = std::min(usage.total, sceneMemory(*engine));
    usage.free = usage.total - usage.used;
    return usage;
}

ResourceStatistics ApiRenderEngine::getResourceStatistics(std::int32_t device, std::int32_t memoryLocation) {
    const Engine* engine = Engine::get();
    const bool there = engine && memoryLocation == 0 && engine->devices.at(device).memory > 0;
    return there ? engine->renderer.memory() : ResourceStatistics();
}

void ApiRenderEngine::enableOutOfCore(std::uint64_t bytes) {
    if (Engine* engine = Engine::get())
        engine->devices.change([&](Devices& d) {
            d.outOfCore.on = true;
            d.outOfCore.limit = bytes;
        });
}
void ApiRenderEngine::disableOutOfCore() {
    if (Engine* engine = Engine::get()) engine->devices.change([](Devices& d) { d.outOfCore.on = false; });
}
bool ApiRenderEngine::outOfCoreEnabled() {
    return setting(&Devices::outOfCore).on;
}
void ApiRenderEngine::setGpuHeadroom(std::uint64_t bytes) {
    if (Engine* engine = Engine::get()) engine->devices.change([&](Devices& d) { d.outOfCore.headroom = bytes; });
}

OutOfCoreMemoryUsage ApiRenderEngine::getOutOfCoreMemoryUsage() {
    const Engine* engine = Engine::get();
    if (!engine) return {};
    const Devices::OutOfCore outOfCore = engine->devices.read(&Devices::outOfCore);
    return {0, outOfCore.on ? outOfCore.limit : 0, outOfCore.headroom, sceneMemory(*engine), systemMemory()};
}

namespace Testing {

void setDevices(std::vector<Device> devices) {
    Engine* engine = Engine::get();
    if (!engine) return;
    engine->devices.change([&](Devices& d) {
        d.devices.clear();
        for (const Device& device : devices) d.devices.push_back({device});
    });
    engine->devicesChanged();
}

} // namespace Testing
} // namespace Lumora
