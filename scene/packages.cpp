#include "core/engine/packages.h"
#include "core/files/texturePath.h"
#include "core/flags.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/updates.h"
#include "res/description/IvexLoader.h"
#include "scene/geometry/ownGeometry.h"

#include <algorithm>
#include <utility>

using Lumora::ApiNode, Lumora::ApiRootNodeGraph;

// Other loaders share the package, and so do copies of the document at other times.
static ApiRootNodeGraph* moveTo(const BaseDocument* document, ApiRootNodeGraph* package) {
    const Float32 time = document ? Float32(document->GetTime().Get()) : 0;
    if (package->time() != time) package->updateTime(time);
    return package;
}

// At the time of the object's document.
ApiRootNodeGraph* loadIvexGraph(BaseObject* object, const Filename& name) {
    if (name.IsEmpty() || !engineStarted) return nullptr;
    const BaseDocument* document = object ? object->GetDocument() : nullptr;
    const std::string path = resolveTexturePath(document, name, {}, true).ToUtf8();

    const std::lock_guard lock(packageLock); // objects are evaluated side by side
    if (ApiRootNodeGraph* known = findPackage(path)) return moveTo(document, known);
    ApiRootNodeGraph* graph = ApiRootNodeGraph::create(Lumora::kVersion);
    if (!graph) return nullptr;
    if (!graph->importFromFile(path.c_str(), Lumora::kVersion)) {
        warn(object, "Failed to load ivex:" + name.GetString());
        graph->destroy();
        return nullptr;
    }
    keepPackage(graph, path);
    graph->convertAndEvaluate();
    return moveTo(document, graph);
}

// The scene has a copy of its own: the package may move on.
void buildIvexLoaderNodes(ObjectLink& link, const ShutterSamples&) {
    BaseObject* object = link.settings->object;
    dropGeometry(link);
    const std::lock_guard lock(packageLock); // nobody moves it on before it is copied
    ApiRootNodeGraph* package = loadIvexGraph(object, getPrmFilename(object, ivexParam::file, {}));
    ApiNode* output = package ? getPackageOutput(*package) : nullptr;
    if (!output) return;
    auto* graph = Lumora::ApiNodeGraph::create(Lumora::graphType::standard, Lumora::ApiProjectManager::rootNodeGraph());
    Lumora::ApiItem* copy = graph ? graph->copyItemTree(output) : nullptr;
    if (!copy) return;
    graph->setName(object->GetName().ToUtf8());
    link.geometryNode = copy->toNode();
    link.loadedGraph = true;
}
