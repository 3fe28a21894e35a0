// The GPUs: what the user wants each of them to do.
#pragma once

#include "c4d.h"

#include <array>
#include <atomic>
#include <vector>

class DeviceManager {
public:
    static constexpr Int32 kMaxDevices = 200;
    using Flags = std::array<Int32, kMaxDevices>; // 0 or 1 for each device
    using List = std::vector<UInt32>;             // device indices

    Flags renderFlags{}, priorityFlags{}, tonemapFlags{}, denoiseFlags{};
    List renderList, priorityList, tonemapList, denoiseList;
    Int32 realTimeDevice = -1;
    Bool readDone = false;          // read from the engine at least once
    std::atomic<Bool> busy = false; // the devices of the engine are not as the user chose them
    Bool useRtx = false;
    Bool compositeAovsOnGpu = false;

    void disableAllDevices(); // keeps the user's choice
    void restoreDeviceStates(Int32 renderState);
    void followChoice(); // the user's, unless final frames or an export have others // hands it to the engine
    void enableAllRenderDevices();
    void readDeviceSettings(); // takes the engine's state as the choice
    void readFromContainer(GeDialog* dialog);
    void setDevicesActivity(const List& render, const List& priority, const List& tonemap, const List& denoise);

    Bool checkSupportedDevice(); // before a send; says in words what is wrong
    Int32 renderDeviceCount() const;
    Bool AllDevicesOff() const;
};

String& getDeviceInfoText(String& text, Int32 device); // appended to the text
