#include "nodeEditor/menus/materialGraph.h"

#include "core/edition.h"
#include "core/engine/engineGraph.h"
#include "core/files/carriedFiles.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/nodes/shaderOwner.h"
#include "core/objects/document.h"
#include "materials/matManager.h"
#include "materials/materialPreview.h"

#include <algorithm>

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

// A copy of the scene has its units and colours, which count for them, and its materials in the same order.
static Bool saveMaterials(const std::vector<BaseMaterial*>& kept, const Filename& file) {
    BaseDocument* document = kept[0]->GetDocument();
    const AutoFree<BaseDocument> preset = copyDocument(document);
    if (!preset) return false;
    std::vector<BaseList2D*> originals, copies;
    BaseMaterial* next = preset->GetFirstMaterial();
    for (BaseMaterial* each = document->GetFirstMaterial(); each && next; each = each->GetNext()) {
        BaseList2D* copy = std::exchange(next, next->GetNext());
        if (std::ranges::find(kept, each) == kept.end())
            BaseList2D::Free(copy);
        else
            originals.push_back(each), copies.push_back(copy);
    }
    while (BaseList2D* object = preset->GetFirstObject()) BaseList2D::Free(object);
    CarriedFiles files; // that lie beside the present scene
    files.collect(document, originals);
    preset->SetDocumentPath(file.GetDirectory());
    files.findAgain(preset.get(), copies);
    return SaveDocument(preset.get(), file);
}

void saveAsPreset(const std::vector<BaseList2D*>& nodes) {
    std::vector<BaseMaterial*> kept;
    for (BaseList2D* node : nodes)
        if (BaseList2D* owner = getShaderOwner(node);
            owner && owner->IsInstanceOf(baseType::material) && !owner->GetNBit(nodeBit::temporary)) {
            kept.push_back(static_cast<BaseMaterial*>(owner));
            collectNeededMaterials(owner, kept);
        }
    if (kept.empty()) {
        MessageDialog("Only materials can be saved as a preset: the selected nodes belong to none.");
        return;
    }
    Filename file;
    if (!FileSelect(FILESELECTTYPE::ANYTHING, FILESELECT::SAVE, "Save as preset", file, "c4d")) return;
    if (!saveMaterials(kept, file)) MessageDialog("The preset could not be saved to " + file.GetString());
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
