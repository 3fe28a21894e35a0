#include "nodeEditor/menus/materialGraph.h"

#include "core/edition.h"
#include "core/engine/engineGraph.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "materials/matManager.h"
#include "materials/materialPreview.h"

using Lumora::ApiRootNodeGraph;

namespace {

void unfoldAll(Lumora::ApiNodeGraph& graph) {
    Lumora::ApiItemArray items;
    graph.getOwnedItems(items);
    for (Int32 i = 0; i < itemArraySize(items); ++i) {
        Lumora::ApiItem* item = itemArrayItems(items)[i];
        if (!item->isGraph()) continue;
        item->toGraph()->unfold(true);
        unfoldAll(*item->toGraph());
    }
}

// Null: the engine has no node for it.
ApiRootNodeGraph* makeGraph(BaseMaterial& material) {
    ApiRootNodeGraph* graph = isEngineReady() ? ApiRootNodeGraph::create(kModuleVersion) : nullptr;
    if (!graph) return nullptr;
    MatManager manager;
    manager.setDocument(material.GetDocument());
    if (!manager.convertWithParts(graph, &material)) {
        graph->destroy();
        return nullptr;
    }
    unfoldAll(*graph);
    return graph;
}

ApiRootNodeGraph* shownGraph = nullptr; // the engine's window shows it as long as it lives

} // namespace

void saveMaterialPackage(BaseMaterial& material) {
    Filename file;
    if (!FileSelect(FILESELECTTYPE::ANYTHING, FILESELECT::SAVE, "Save", file, "ivex")) return;
    ApiRootNodeGraph* graph = makeGraph(material);
    if (!graph || !graph->exportToFile(file.GetString().ToUtf8().c_str(), true))
        MessageDialog("The material could not be saved to " + file.GetString());
    if (graph) graph->destroy();
}

void showMaterialGraph(BaseMaterial& material) {
    closeMaterialGraph();
    shownGraph = makeGraph(material);
    if (shownGraph) shownGraph->showWindow(true, nullptr, false);
}

void closeMaterialGraph() {
    if (shownGraph && liveController && engineStarted) shownGraph->destroy();
    shownGraph = nullptr;
}
