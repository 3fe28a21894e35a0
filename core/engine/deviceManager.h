// The GPUs: what the user wants each of them to do.
#pragma once

#include "c4d.h"
#include "core/kept.h"

#include <array>
#include <mutex>
#include <vector>

class DeviceManager {
public:
    static constexpr Int32 kMaxDevices = 200;
    using Flags = std::array<Int32, kMaxDevices>; // 0 or 1 for each device
    using List = std::vector<UInt32>;             // device indices

    Flags renderFlags{}, priorityFlags{}, tonemapFlags{}, denoiseFlags{};
    Int32 realTimeDevice = -1;
    Bool readDone = false; // read from the engine at least once
    Bool useRtx = false;
    Bool compositeAovsOnGpu = false;

    void disableAllDevices(); // keeps the user's choice
    void restoreDeviceStates(Int32 renderState);
    void followChoice();           // the user's, unless final frames or an export have others
    void enableAllRenderDevices(); // for one render: neither stored nor taken for the user's choice
    void readDeviceSettings();     // takes the engine's state as the choice
    void readFromContainer(GeDialog* dialog);
    void setDevicesActivity(const List& render, const List& priority, const List& tonemap, const List& denoise);

    Bool checkSupportedDevice(); // before a send; says in words what is wrong
    Int32 renderDeviceCount() const;
    Bool AllDevicesOff() const;

private:
    void use(const List& render, const List& priority, const List& tonemap, const List& denoise);

    std::mutex lock;          // renders, previews and windows change devices, each on a thread of its own
    Bool isChoiceUsed = true; // the devices of the engine are as the user chose them
};

String& getDeviceInfoText(String& text, Int32 device); // appended to the text

Int32 logDevices(); // how many there are

extern Kept<DeviceManager> deviceManager;
