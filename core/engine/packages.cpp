#include "core/engine/packages.h"

#include "core/kept.h"

#include <algorithm>
#include <utility>
#include <vector>

using Lumora::ApiNode, Lumora::ApiRootNodeGraph, Lumora::NodeType, Lumora::Pin;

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

ApiNode* getPackageOutput(ApiRootNodeGraph& package) {
    constexpr std::uintptr_t kMadeHere = 1; // it follows what the package renders, which may be another node with time
    ApiNode* output = package.findFirstOutputNode(Lumora::PinType::geometry);
    if (output && output->pluginData() != kMadeHere) return output;
    const ApiNode* target = package.findFirstNode(NodeType::renderTarget);
    ApiNode* rendered = target ? target->connectedNode(Pin::mainGeometry) : nullptr;
    if (!output && rendered) {
        output = ApiNode::create(NodeType::geometryOutput, &package, false);
        if (output) output->setPluginData(kMadeHere);
    }
    if (output && output->connectedNode(Pin::input) != rendered) output->connectTo(Pin::input, rendered);
    return output;
}
