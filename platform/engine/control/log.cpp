// The engine's log: a file beside the configuration, and the callbacks.

#include "control/config.h"
#include "control/engine.h"
#include "store/recorder.h"

#include <algorithm>
#include <fstream>
#include <iostream>
#include <set>

namespace Lumora {
namespace {

std::recursive_mutex callbackMutex; // a callback may remove itself
std::vector<ApiLogManager::Callback> callbacks;

void write(const std::string& text) {
    static std::mutex mutex;
    static std::ofstream file(configFolder() / "lumora.log", std::ios::trunc);
    std::lock_guard guard(mutex);
    file << text << (text.ends_with('\n') ? "" : "\n") << std::flush;
}

} // namespace

enum MessageType : std::int32_t { note, warning };

static void tell(MessageType type, const std::string& text) {
    write(text);
    if (type == warning) std::cerr << text + " (warning)\n"; // there is no log window to show them
    std::lock_guard guard(callbackMutex);
    const auto present = callbacks;
    for (const ApiLogManager::Callback callback : present) callback(type, text.c_str());
}

void logLine(const std::string& text) {
    tell(note, text);
}

void logFailure(const std::string& text) {
    tell(warning, text);
}

void logWarning(const std::string& text) {
    static std::mutex mutex;
    static std::set<std::string> told;
    {
        std::lock_guard guard(mutex);
        if (!told.insert(text).second) return;
    }
    tell(warning, text);
}

void ApiLogManager::registerLogCallbackProc(Callback callback) {
    std::lock_guard guard(callbackMutex);
    if (callback && std::find(callbacks.begin(), callbacks.end(), callback) == callbacks.end())
        callbacks.push_back(callback);
}

void ApiLogManager::unregisterLogCallbackProc(Callback callback) {
    std::lock_guard guard(callbackMutex);
    std::erase(callbacks, callback);
}

void ApiLogManager::log(const char* text) {
    if (text) write(text);
}

void ApiLogManager::openLumoraLogWindow() {
    noteWindow("openLumoraLogWindow");
}

} // namespace Lumora
