#include "core/engine/deviceManager.h"

#include "core/engine/engineOwner.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/numberText.h"
#include "core/pluginPrefs.h"

#include <algorithm>

using Lumora::ApiRenderEngine;

Kept<DeviceManager> deviceManager;

namespace {

constexpr const char* kEngineName = "Lumora X";

// Devices beyond the arrays are left out.
Int32 deviceCount() {
    return std::min(ApiRenderEngine::getDeviceCount(), DeviceManager::kMaxDevices);
}

DeviceManager::List chosen(const DeviceManager::Flags& flags) {
    DeviceManager::List list;
    for (Int32 i = 0; i < deviceCount(); ++i)
        if (flags[i]) list.push_back(UInt32(i));
    return list;
}

String listText(const char* label, const DeviceManager::List& list) {
    String text = label;
    for (const UInt32 device : list) text += numberText(device);
    return text;
}

String listsText(const DeviceManager::List& render, const DeviceManager::List& priority,
                 const DeviceManager::List& tonemap, const DeviceManager::List& denoise) {
    return listText(" E:", render) + listText(" P:", priority) + listText(" T:", tonemap) + listText(" D:", denoise);
}

void setEngineDevices(const DeviceManager::List& render, const DeviceManager::List& priority,
                      const DeviceManager::List& tonemap, const DeviceManager::List& denoise, Bool rayTracing,
                      Int32 realTimeDevice = -1) {
    constexpr UInt32 kNoPairs = 0xFFFFFFFF;
    ApiRenderEngine::setDevicesActivity(render.data(), UInt32(render.size()), priority.data(), UInt32(priority.size()),
                                        tonemap.data(), UInt32(tonemap.size()), denoise.data(), UInt32(denoise.size()),
                                        nullptr, kNoPairs, rayTracing, realTimeDevice);
}

} // namespace

// ---- The engine's devices

void DeviceManager::use(const List& render, const List& priority, const List& tonemap, const List& denoise) {
    const auto orFirst = [](const List& list) { return list.empty() ? List{0} : list; };
    setEngineDevices(render, priority, orFirst(tonemap), orFirst(denoise), useRtx, realTimeDevice);
    writeLog(LOG_ALWAYS, true, "setDevicesActivity " + listsText(render, priority, tonemap, denoise) + "\n");
}

void DeviceManager::setDevicesActivity(const List& render, const List& priority, const List& tonemap,
                                       const List& denoise) {
    const std::lock_guard guard(lock);
    use(render, priority, tonemap, denoise);
    isChoiceUsed = true;
}

void DeviceManager::disableAllDevices() {
    const std::lock_guard guard(lock);
    isChoiceUsed = false;
    setEngineDevices({}, {}, {}, {}, useRtx);
}

void DeviceManager::enableAllRenderDevices() {
    writeLog(LOG_ALWAYS, true, "enableAllRenderDevices\n");
    List all;
    for (Int32 i = 0; i < deviceCount(); ++i) all.push_back(UInt32(i));
    const std::lock_guard guard(lock);
    isChoiceUsed = false;
    use(all, {}, {}, all);
}

void DeviceManager::restoreDeviceStates(Int32 renderState) {
    writeLog(LOG_ALWAYS, true, "restoreDeviceStates status:" + numberText(renderState) + "\n");
    if (!readDone) return; // the choice is not known yet
    if (const Int32 priority = pluginPrefs->renderPriority; ApiRenderEngine::renderPriority() != priority) {
        writeLog(LOG_ALWAYS, true, "Set gpu priority to:" + numberText(priority) + "\n");
        ApiRenderEngine::setRenderPriority(priority);
    }
    {
        const std::lock_guard guard(lock);
        use(chosen(renderFlags), chosen(priorityFlags), chosen(tonemapFlags), chosen(denoiseFlags));
        isChoiceUsed = true;
    }
    writeLog(LOG_ALWAYS, true, "save\n");
    ApiRenderEngine::saveRenderDeviceConfig();
}

void DeviceManager::followChoice() {
    if (!isEngineLent()) restoreDeviceStates(liveController->getRenderState());
}

void DeviceManager::readDeviceSettings() {
    const std::lock_guard guard(lock);
    if (!isChoiceUsed && readDone) return;
    pluginPrefs->renderPriority = ApiRenderEngine::renderPriority();
    useRtx = ApiRenderEngine::hardwareRayTracingEnabled();
    for (Int32 i = 0; i < deviceCount(); ++i) {
        renderFlags[i] = ApiRenderEngine::isDeviceUsedForRendering(i);
        priorityFlags[i] = ApiRenderEngine::deviceUsesPriority(i);
        tonemapFlags[i] = ApiRenderEngine::isDeviceUsedForTonemapping(i);
        denoiseFlags[i] = ApiRenderEngine::isDeviceUsedForDenoising(i);
    }
    realTimeDevice = ApiRenderEngine::realTimeDeviceIndex();
    writeLog(LOG_ALWAYS, true,
             "readDeviceSettings  " +
                 listsText(chosen(renderFlags), chosen(priorityFlags), chosen(tonemapFlags), chosen(denoiseFlags)) +
                 "\n");
    readDone = true;
}

// ---- The user's choice

void DeviceManager::readFromContainer(GeDialog* dialog) {
    enum Gadget : Int32 {
        priority = 10611,
        render = 12001,
        usesPriority = 12200,
        tonemap = 12300,
        denoise = 12400,
        realTime = 12500
    };
    constexpr Int32 kRows = 100; // from here on the gadgets' ids would overlap
    if (!dialog) return;
    const std::lock_guard guard(lock);
    dialog->GetInt32(priority, pluginPrefs->renderPriority);
    realTimeDevice = -1;
    const auto isChecked = [&](Int32 gadget) {
        Bool on = false;
        return dialog->GetBool(gadget, on) && on;
    };
    for (Int32 i = 0; i < std::min(deviceCount(), kRows); ++i) {
        renderFlags[i] = isChecked(render + i);
        priorityFlags[i] = isChecked(usesPriority + i);
        tonemapFlags[i] = isChecked(tonemap + i);
        denoiseFlags[i] = isChecked(denoise + i);
        if (isChecked(realTime + i)) realTimeDevice = i;
    }
}

// ---- Questions

Int32 DeviceManager::renderDeviceCount() const {
    Int32 count = 0;
    for (Int32 i = 0; i < ApiRenderEngine::getDeviceCount(); ++i) count += ApiRenderEngine::isDeviceUsedForRendering(i);
    return count;
}

Bool DeviceManager::AllDevicesOff() const {
    writeLog(LOG_ALWAYS, true, "AllDevicesOff\n");
    Bool rendering = false, tonemapping = false, denoising = false;
    for (Int32 i = 0; i < ApiRenderEngine::getDeviceCount(); ++i) {
        rendering |= ApiRenderEngine::isDeviceUsedForRendering(i);
        tonemapping |= ApiRenderEngine::isDeviceUsedForTonemapping(i);
        denoising |= ApiRenderEngine::isDeviceUsedForDenoising(i);
    }
    return !rendering || !tonemapping || !denoising;
}

Bool DeviceManager::checkSupportedDevice() {
    const auto refuse = [](const String& text) {
        reportFailure(text);
        MessageDialog(text);
        return false;
    };
    if (ApiRenderEngine::getDeviceCount() == 0)
        return refuse(String("There is no GPU device which is supported by ") + kEngineName);
    String unsupported;
    for (Int32 i = 0; i < ApiRenderEngine::getDeviceCount(); ++i)
        if (ApiRenderEngine::isDeviceUsedForRendering(i) && !ApiRenderEngine::isSupportedDevice(i))
            unsupported += String(ApiRenderEngine::getDeviceName(i)) + " is not supported by " + kEngineName + ".\n";
    if (!unsupported.IsEmpty()) return refuse(unsupported);
    return renderDeviceCount() > 0 || refuse("There is no GPU device which is selected...");
}

String& getDeviceInfoText(String& text, Int32 device) {
    const Lumora::MemoryUsage memory = ApiRenderEngine::getMemoryUsage(device);
    text += " [" + String(ApiRenderEngine::getDeviceName(device)) + "]";
    text += ApiRenderEngine::isDeviceUsedForRendering(device) ? "<En>[" : "<Dis>[";
    if (ApiRenderEngine::deviceUsesPriority(device)) text += "P";
    if (ApiRenderEngine::isDeviceUsedForDenoising(device)) text += "D";
    if (ApiRenderEngine::isDeviceUsedForTonemapping(device)) text += "T";
    text += "][" + String::FloatToString(ApiRenderEngine::deviceComputeModel(device) / 10.0) + "]";
    text += "  Memory used/free/total:" + formatBytes(memory.used) + "/" + formatBytes(memory.free) + "/" +
            formatBytes(memory.total);
    text += "  outOfCoreMem:" + formatBytes(memory.outOfCore);
    text += "  p2pBytesUsed:" + numberText(memory.peerToPeer);
    text += "  runtimeDataSize:" + formatBytes(ApiRenderEngine::getResourceStatistics(device, 0).runtimeData);
    return text;
}

Int32 logDevices() {
    const Int32 count = ApiRenderEngine::getDeviceCount();
    for (Int32 device = 0; device < count; ++device) {
        String info;
        writeLog(LOG_RENDER, true, "Device:" + numberText(device) + " " + getDeviceInfoText(info, device) + "\n");
    }
    return count;
}
