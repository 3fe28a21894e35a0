/*
 * Runs the host from start to end around the plug-ins it loads. LoadPlugin opens the one library
 * of a folder, looks up its three entry points, and sends it the opening messages around its
 * start; End sends the closing messages, takes down windows and documents, and calls each module's
 * end. The loaded modules, the options and the wish to quit are shared by the whole process, not
 * kept in the Session object, so the free functions reach them too.
 */
#include "platform/host/program/session.h"

#include <dlfcn.h>
#include <malloc.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <sstream>

#include "c4d/document.h"
#include "c4d/system.h"
#include "platform/host/documents/clipboard.h"
#include "platform/host/documents/undo.h"
#include "platform/host/nodes/registry.h"
#include "platform/host/program/console.h"
#include "platform/host/program/events.h"
#include "platform/host/program/threads.h"
#include "platform/host/rendering/pictureViewer.h"
#include "platform/host/windows/windows.h"

namespace fs = std::filesystem;

namespace {

struct Module {
    Filename folder;
    decltype(&PluginStart) start;
    decltype(&PluginMessage) message;
    decltype(&PluginEnd) end;
};

SessionOptions current;
std::vector<Module> modules;
// Unlike modules, this list is not cleared by End, so pluginFolders() still answers afterwards.
std::vector<Filename> folders;
Bool quitting = false;

// The module of a folder: the one library in it that is not meant to be linked against.
fs::path findModule(const fs::path& folder) {
    std::error_code error;
    // With the error code, a folder that cannot be read yields no entries instead of an exception,
    // and the result is an empty path.
    for (const auto& entry : fs::directory_iterator(folder, error)) {
        const std::string name = entry.path().filename().string();
        if (entry.path().extension() == ".so" && name.rfind("lib", 0) != 0) return entry.path();
    }
    return {};
}

Bool send(const Module& module, Int32 id, void* data = nullptr) {
    // Lives until the plug-in's function has returned. The direct calls of start and end are
    // wrapped in the same way.
    HostCall call;
    return module.message(id, data);
}

void sendCommandLine(const Module& module) {
    // A copy, since the plug-in gets writable pointers into these texts. It must not change once
    // the pointers are taken, and it lasts until send returns.
    std::vector<std::string> texts = current.arguments;
    std::vector<char*> pointers;
    std::string line;
    for (std::string& text : texts) {
        pointers.push_back(text.data());
        line += (line.empty() ? "" : " ") + text;
    }
    CommandLineArguments data{Int32(pointers.size()), pointers.data(), line};
    send(module, pluginMessage::commandLine, &data);
}

// Scenes are large, and many threads fill them. Memory that grows and shrinks by single pages makes them wait for each
// other: take it in pieces that nearly fill an arena, and keep what may be needed again.
void takeMemoryInLargePieces() {
    constexpr int kMegabyte = 1 << 20;
    mallopt(M_TOP_PAD, 63 * kMegabyte);
    mallopt(M_TRIM_THRESHOLD, 256 * kMegabyte);
}

} // namespace

Session::Session(const SessionOptions& options) {
    takeMemoryInLargePieces();
    current = options;
    // The flag belongs to the process, so a wish to quit from before must not end this session.
    quitting = false;
    adoptGuiThread();
    std::error_code error;
    fs::create_directories(fs::path(options.home.GetString().ToUtf8()) / "prefs", error);
}

Session::~Session() {
    End();
}

Bool Session::LoadPlugin(const Filename& folder, String& error) {
    const fs::path path = fs::absolute(folder.GetString().ToUtf8());
    const auto fail = [&](const std::string& text) {
        error = text;
        return false;
    };
    if (!fs::is_directory(path)) return fail("There is no plug-in folder " + path.string() + ".");
    const fs::path file = findModule(path);
    if (file.empty()) return fail("The folder " + path.string() + " holds no plug-in.");
    void* library = dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!library) return fail(std::string("The plug-in cannot be loaded: ") + dlerror());

    const Module module{Filename(path.string()),
                        reinterpret_cast<decltype(&PluginStart)>(dlsym(library, "PluginStart")),
                        reinterpret_cast<decltype(&PluginMessage)>(dlsym(library, "PluginMessage")),
                        reinterpret_cast<decltype(&PluginEnd)>(dlsym(library, "PluginEnd"))};
    if (!module.start || !module.message || !module.end) return fail(file.string() + " is no plug-in of this host.");

    // Counted before the first message, so that any line beyond this number was written while the
    // module was being started.
    const std::size_t said = consoleLines().size();
    // Listed before its start runs, so broadcasts made during the start reach it, and a module
    // that refuses still gets its end messages.
    modules.push_back(module);
    folders.push_back(module.folder);
    Int32 priority = 0;
    send(module, pluginMessage::modulePriority, &priority);
    send(module, pluginMessage::initResources);
    Bool started;
    {
        HostCall call;
        started = module.start();
    }
    std::string reason = ".";
    if (const std::vector<String> lines = consoleLines(); lines.size() > said) { // the last one says why
        reason = ": " + lines.back().ToUtf8();
        std::replace(reason.begin(), reason.end(), '\n', ' ');
    }
    send(module, pluginMessage::activityStart);
    send(module, pluginMessage::buildMenus);
    sendCommandLine(module);
    // The error text is set only when start returned false; the messages above go out in both
    // cases.
    return started || fail("The plug-in " + file.filename().string() + " refused to start" + reason);
}

void Session::End() {
    // The destructor calls End again after an explicit End, and the second call must do nothing.
    if (ended) return;
    ended = true;
    const auto sendAll = [](Int32 id) {
        for (const Module& module : modules) send(module, id);
    };
    sendAll(pluginMessage::programEnds);
    // Renders end while the GUI thread still lives, which their video posts may wait for.
    breakPictureViewerRender();
    while (pictureViewerBusy()) {
        runTurn();
        waitForTurn(5);
    }
    askWindowsToClose();
    sendAll(pluginMessage::activityEnd);
    clearPictureViewer();
    closeWindows();
    clearClipboard();
    while (BaseDocument* document = GetFirstDocument()) CloseDocument(document);
    dropEvents();
    for (const Module& module : modules) {
        HostCall call;
        module.end();
    }
    modules.clear();
    // Comes after the modules' own ends. No library is closed here, so the code of registered
    // objects is still loaded while they are deleted.
    deleteRegisteredObjects();
}

Bool BroadcastPluginMessage(Int32 id, void* data) {
    Bool taken = false;
    // Goes by index and reads the size anew, so the loop survives a list that grows during a call.
    // Using |= lets every module get the message, even after one has taken it.
    for (std::size_t i = 0; i < modules.size(); ++i) taken |= send(modules[i], id, data);
    return taken;
}

const SessionOptions& sessionOptions() {
    return current;
}
void setGuiForbidden(Bool forbidden) {
    current.gui = !forbidden;
}
const std::vector<Filename>& pluginFolders() {
    return folders;
}
void askToQuit() {
    quitting = true;
}
Bool quitAsked() {
    return quitting;
}
