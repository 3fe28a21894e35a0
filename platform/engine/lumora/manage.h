// Start and stop, the project, commits, names and descriptions, log, network and cloud rendering.
#pragma once

#include "items.h"

namespace Lumora {

bool apiMode_Shared_start(); // once, on first use; a later call may try again after a failure
void apiMode_Shared_exit();

class ApiProjectManager {
public:
    static bool isValid(); // between start and stop
    static ApiRootNodeGraph* rootNodeGraph();
    static void resetProject();
    static ApiItem* applicationPreferences();
    static bool loadProject(const char* path, const void* assetCallback = nullptr, void* user = nullptr,
                            bool evaluate = true);
    static bool saveProjectAs(const char* path); // a package when the suffix is "ivex", else a scene file
};

class ApiChangeManager {
public:
    static void update(); // commits all pending changes; one thread at a time
};

struct RenderPassInfo {
    std::string name, description;
};

class ApiInfo {
public:
    static const char* lumoraName();
    static std::int32_t lumoraVersion();
    static const char* getNodeTypeName(NodeType type);
    static std::string getPinIdName(Pin pin);
    static PinInfo nodePinInfo(NodeType type, std::int32_t index); // static pins only
    static std::string renderPassName(std::int32_t pass);
    static RenderPassInfo renderPassInfo(std::int32_t pass);
    static std::string renderPassShortName(std::int32_t pass); // fit for files and folders
    static std::int32_t getRenderPassIdFromRenderAovNode(const ApiNode* aovNode);
    static std::string texCacheFolder(); // the library's own; may be deleted whole
    static std::string unpackedFolder(); // files of loaded packages that lie nowhere else; they do not last
};

class ApiLogManager {
public:
    using Callback = void (*)(std::int32_t messageType, const char* text);
    static void registerLogCallbackProc(Callback callback); // called once a line, however often registered
    static void unregisterLogCallbackProc(Callback callback);
    static void log(const char* text); // does not come back through the callback
    static void openLumoraLogWindow();
};

struct NetRenderStatus {
    std::int32_t slaves = 0, updating = 0, updated = 0;
    std::uint64_t bytesSent = 0, bytesTotal = 0;
    std::int32_t devicesTotal = 0, devicesInUse = 0;
};

struct NetDaemonInfo {
    std::uint32_t address = 0; // IPv4, first number in the highest byte
    const char* name = "";
    std::int32_t state = slaveState::unknown;
};

class ApiNetRenderManager {
public:
    using StatusListener = void (*)(const NetRenderStatus& status, void* user);
    using DaemonListener = void (*)(const NetDaemonInfo* daemons, std::uint32_t count, void* user);
    static void setNetStatusListener(StatusListener listener, void* user);
    static void setDaemonListener(DaemonListener listener, void* user); // always gets the whole list
    static void enable(bool on);
    static bool isEnabled();
    static void saveConfiguration();
    static void openLumoraPreferences();
    static void bindDaemon(std::uint32_t address); // the next report shows the outcome
    static void stealDaemon(std::uint32_t address);
};

class ApiRenderCloudManager {
public:
    using Progress = bool (*)(const char* asset, float progress, void* user); // true to go on
    using Done = void (*)(bool ok, const char* text, const char* sceneGuid, const char* parentGuid,
                          const char* rootGuid, const char* sceneText, void* user);
    // Returns at once; `done` is called exactly once, after a failure too.
    static void uploadCurrentProject(const char* name, Progress progress, Done done, void* user);
    static bool newRenderTask(const char* name);
};

class ApiLocalDB {
public:
    static bool setRootDirectory(const char* folder, bool moveContent);
};

} // namespace Lumora
