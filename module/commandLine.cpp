#include "module/commandLine.h"

#include "core/engine/deviceManager.h"
#include "core/exportWish.h"
#include "core/files/texturePath.h"
#include "core/flags.h"
#include "core/kept.h"
#include "core/numberText.h"

#include <cstring>
#include <utility>

namespace {

class Arguments {
public:
    explicit Arguments(CommandLineArguments& from) : from(from) {}

    Bool isAtEnd() const { return at >= from.count; }
    Bool isSwitch(const char* name) const { return from.arguments[at] && !std::strcmp(from.arguments[at], name); }
    Bool hasValue() const { return !isAtEnd() && from.arguments[at] && from.arguments[at][0] != '-'; }
    String take() { return std::exchange(from.arguments[at++], nullptr); }
    void leave() { ++at; }

private:
    CommandLineArguments& from;
    Int32 at = 0;
};

Kept<Int32> exportStep; // told to the user; packages have every frame

// Path, first and last frame, step.
Bool takeExport(Arguments& arguments) {
    std::vector<String> values;
    while (arguments.hasValue()) values.push_back(arguments.take());
    if (values.empty() || values[0].IsEmpty()) return false;

    const auto number = [&](std::size_t index, Int32 preset) {
        return index < values.size() ? values[index].ToInt32() : preset;
    };
    exportWish->path = values[0];
    exportWish->firstFrame = number(1, -1);
    exportWish->lastFrame = number(2, -1);
    *exportStep = number(3, 0);
    return true;
}

// "0:TRUE 1:FALSE": the named devices alone render.
void chooseDevices(const String& list) {
    constexpr Int32 kKeptDevices = 16; // of the user's choice
    DeviceManager::Flags flags{};
    for (const String& entry : splitString(list, " ")) {
        const Int32 colon = entry.FindFirst(":");
        const Int32 device = entry.Left(colon).ToInt32();
        if (colon > 0 && device >= 0 && device < Int32(flags.size()))
            flags[device] = entry.SubStr(colon + 1).Contains("TRUE");
    }

    DeviceManager& devices = *deviceManager;
    std::copy_n(flags.begin(), kKeptDevices, devices.renderFlags.begin());
    const Int32 count = std::min(Lumora::ApiRenderEngine::getDeviceCount(), DeviceManager::kMaxDevices);
    const auto chosen = [count](const DeviceManager::Flags& flags) {
        DeviceManager::List list;
        for (Int32 i = 0; i < count; ++i)
            if (flags[i]) list.push_back(UInt32(i));
        return list;
    };
    devices.setDevicesActivity(chosen(flags), chosen(devices.priorityFlags), chosen(devices.tonemapFlags),
                               chosen(devices.denoiseFlags));
}

void announceExport() {
    GePrint("Export ivex:" + exportWish->path + "  start:" + numberText(exportWish->firstFrame) +
            "  end:" + numberText(exportWish->lastFrame) + "  step:" + numberText(*exportStep));
}

} // namespace

bool readCommandLine(CommandLineArguments& commandLine) {
    noGui = IsGuiForbidden() || commandLine.line.Contains("-nogui");

    Bool exportAsked = false, devicesTaken = false;
    for (Arguments arguments(commandLine); !arguments.isAtEnd();) {
        if (arguments.isSwitch("-exportIVEX")) {
            arguments.take();
            exportAsked |= takeExport(arguments);
        } else if (arguments.isSwitch("-lumoraGPU") && engineStarted) {
            arguments.take();
            chooseDevices(arguments.hasValue() ? arguments.take() : String());
            devicesTaken = true;
        } else {
            arguments.leave();
        }
    }
    if (exportAsked) {
        announceExport();
        exportWish->pending = true;
    }
    return exportAsked || devicesTaken;
}
