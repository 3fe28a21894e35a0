#include "core/engine/packages.h"

#include "core/kept.h"

#include <algorithm>
#include <utility>
#include <vector>

using Lumora::ApiRootNodeGraph;

std::recursive_mutex packageLock;

static Kept<std::vector<ApiRootNodeGraph*>> packages;

ApiRootNodeGraph* findPackage(const std::string& path) {
    const std::lock_guard lock(packageLock);
    const auto known = std::ranges::find(*packages, path, &ApiRootNodeGraph::pluginDataStr);
    return known == packages->end() ? nullptr : *known;
}

void keepPackage(ApiRootNodeGraph* package, const std::string& path) {
    const std::lock_guard lock(packageLock);
    package->setPluginDataStr(path);
    packages->push_back(package);
}

void dropPackages() {
    const std::lock_guard lock(packageLock);
    for (ApiRootNodeGraph* package : std::exchange(*packages, {})) package->destroy();
}
