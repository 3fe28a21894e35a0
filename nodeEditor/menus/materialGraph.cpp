#include "nodeEditor/menus/materialGraph.h"

#include "core/edition.h"
#include "core/engine/engineGraph.h"
#include "materials/materialPreview.h"
#include "nodeEditor/host/materialTranslation.h"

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

template <class Use>
void useGraph(BaseMaterial& material, const Use& use) {
    ApiRootNodeGraph* graph = isEngineReady() ? ApiRootNodeGraph::create(kModuleVersion) : nullptr;
    if (!graph) return;
    MatManager manager;
    manager.name = "exportMngr";
    manager.setDocument(material.GetDocument(), material.GetDocument());
    if (translateMaterial(manager, graph, &material)) {
        unfoldAll(*graph);
        use(*graph);
    }
    manager.clear();
    graph->destroy();
}

} // namespace

void showMaterialGraph(BaseMaterial& material) {
    useGraph(material, [](ApiRootNodeGraph& graph) { graph.showWindow(true, nullptr, false); });
}

void saveMaterialPackage(BaseMaterial& material) {
    Filename file;
    if (!FileSelect(FILESELECTTYPE::ANYTHING, FILESELECT::SAVE, "Save", file, "ivex")) return;
    Bool isSaved = false;
    useGraph(material,
             [&](ApiRootNodeGraph& graph) { isSaved = graph.exportToFile(file.GetString().ToUtf8().c_str(), true); });
    if (!isSaved) MessageDialog("The material could not be saved to " + file.GetString());
}
