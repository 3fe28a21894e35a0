/*
 * Describes the machine from uname, sysconf and the processor's description in /proc, with fixed
 * answers for matters such as the screen size. Requests to open a file, a program or a web address
 * start nothing: they are recorded under the mutex, and outsideCalls returns a copy of that
 * record.
 */
#include <sys/utsname.h>
#include <unistd.h>

#include <fstream>
#include <mutex>
#include <thread>

#include "c4d/container.h"
#include "c4d/system.h"
#include "platform/host/nodes/registry.h"
#include "platform/host/program/outside.h"
#include "platform/host/program/session.h"

namespace {

// The first value of a line "name : value" in the processor's description.
std::string processorEntry(const std::string& name) {
    std::ifstream file("/proc/cpuinfo");
    for (std::string line; std::getline(file, line);) {
        const std::size_t colon = line.find(':');
        // For "cpu cores : 8" the text from two places after the colon is "8". The length test
        // keeps substr from starting past the end when the line stops at the colon.
        if (line.rfind(name, 0) == 0 && colon != std::string::npos && colon + 2 <= line.size())
            return line.substr(colon + 2);
    }
    return {};
}

std::mutex mutex;
std::vector<OutsideCall> calls;

Bool note(const char* kind, const String& target, const String& file = String()) {
    std::lock_guard lock(mutex);
    calls.push_back({kind, target, file});
    // The result is always true, so callers go on as if the file or program had been opened.
    return true;
}

} // namespace

Int32 GetHostVersion() {
    return sessionOptions().hostVersion;
}
Int32 GetVersionType() {
    return 0;
}

BaseContainer GetMachineInfo() {
    utsname system{};
    uname(&system);
    // hardware_concurrency may return 0 when the number is unknown, so at least one is reported.
    const Int32 processors = std::max(1, Int32(std::thread::hardware_concurrency()));
    const Int32 siblings = String(processorEntry("siblings")).ToInt32();
    const Int32 cores = String(processorEntry("cpu cores")).ToInt32();
    String plugins;
    for (const Registration& each : registrations()) {
        // Registrations without a name, such as those InstallLibrary notes, are left out of the
        // list.
        if (each.name.IsEmpty()) continue;
        plugins += (plugins.IsEmpty() ? "" : ", ") + each.name;
    }

    BaseContainer info;
    info.SetInt32(machineInfo::osKind, GetOperatingSystem());
    info.SetString(machineInfo::osName, String(system.sysname) + " " + system.release);
    info.SetString(machineInfo::processorName, processorEntry("model name"));
    info.SetInt32(machineInfo::processorCount, processors);
    info.SetString(machineInfo::computerName, system.nodename);
    info.SetInt32(machineInfo::processorSpeed, String(processorEntry("cpu MHz")).ToInt32());
    // Siblings are the logical processors of one package: 16 siblings on 8 cores make 2 threads
    // per core. Where no number of cores could be read, 1 is reported and the division is avoided.
    info.SetInt32(machineInfo::threadsPerCore, cores > 0 ? siblings / cores : 1);
    info.SetString(machineInfo::pluginList, plugins);
    return info;
}

Int64 GetPhysicalMemory() {
    // Widened before multiplying, since the number of bytes can exceed 32 bits: 4194304 pages of
    // 4096 bytes are 17179869184.
    return Int64(sysconf(_SC_PHYS_PAGES)) * sysconf(_SC_PAGE_SIZE);
}
Int32 GetOperatingSystem() {
    return operatingSystem::linuxOS;
}

void GetScreenSize(Int32& left, Int32& top, Int32& right, Int32& bottom) {
    left = top = 0;
    right = 1920;
    bottom = 1080;
}

Bool IsGuiForbidden() {
    return !sessionOptions().gui;
}
Bool IsRunning(Int32) {
    return false;
} // neither external renders nor renders of the editor view exist here

Bool GeExecuteFile(const Filename& path) {
    return note("file", path.GetString());
}
Bool GeExecuteProgram(const Filename& program, const Filename& file) {
    return note("program", program.GetString(), file.GetString());
}
void OpenWebAddress(const String& address) {
    note("address", address);
}

std::vector<OutsideCall> outsideCalls() {
    std::lock_guard lock(mutex);
    return calls;
}
