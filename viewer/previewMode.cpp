// The viewer's material-preview mode: in place of the scene the engine renders one material on a scene of its own.
#include "viewer/previewMode.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineGraph.h"
#include "core/engine/engineOwner.h"
#include "core/engine/enginePin.h"
#include "core/liveRender.h"
#include "materials/matManager.h"
#include "viewer/imageSize.h"

using Lumora::ApiNode, Lumora::ApiNodeGraph, Lumora::ApiRenderEngine, Lumora::ApiRootNodeGraph, Lumora::NodeType,
    Lumora::Pin, Lumora::PinType;

Kept<MaterialPreview> materialPreview;

namespace {

constexpr char kGraphName[] = "matPrevNG";

// Empty when the scene's file cannot be read.
ApiNodeGraph* createPreviewGraph(Lumora::Int2 resolution) {
    ApiNodeGraph* graph = ApiNodeGraph::create(Lumora::graphType::standard, Lumora::ApiProjectManager::rootNodeGraph());
    ApiRootNodeGraph* package = graph ? ApiRootNodeGraph::create(Lumora::kVersion) : nullptr;
    if (!package) return graph;
    graph->setName(kGraphName);
    const Filename file = GeGetPluginPath() + "res" + "preview_scenes" + "material_preview_scene.ivex";
    package->importFromFile(file.GetString().ToUtf8().c_str(), Lumora::kVersion);
    package->convertAndEvaluate();
    if (ApiNode* output = package->findFirstOutputNode(PinType::renderTarget)) {
        const ApiNode* target = output->connectedNode(Pin::input);
        if (ApiNode* film = target ? target->connectedNode(Pin::filmSettings) : nullptr)
            setPin(*film, Pin::resolution, resolution);
        graph->copyItemTree(output);
    }
    package->destroy();
    return graph;
}

ApiNode* findMaterialNode(const BaseMaterial* material) {
    const MatRecord* record = matMngr->findRecordByPtr(material);
    if (!record) return nullptr;
    ApiNode* output = record->graph ? record->graph->findFirstOutputNode(PinType::material) : nullptr;
    return output ? output : record->apiMat;
}

void renderThrough(ApiNode* target) {
    if (ApiRenderEngine::getRenderTargetNode() != target) ApiRenderEngine::setRenderTargetNode(target);
}

} // namespace

void setMaterialPreviewMode(Bool on, BaseMaterial* material) {
    if ((on && isEngineLent()) || !Lumora::ApiProjectManager::isValid()) return;
    ApiNode* shown = on ? findMaterialNode(material) : nullptr;
    if (on && !shown) return;
    materialPreview->graph = findPreviewGraph();
    if (!materialPreview->graph && on)
        materialPreview->graph = createPreviewGraph({imageSize->getWidth(), imageSize->getHeight()});
    ApiNode* slot = findFirstNodeOfType(materialPreview->graph, NodeType::materialInput);
    if (!on) {
        if (slot) slot->connectTo(Pin::input, nullptr);
        renderThrough(engineContent->renderTarget);
        matMngr->setPreviewMaterial(nullptr);
        if (materialPreview->isOn) requestApiUpdate("PreviewMode");
        materialPreview->isOn = false;
        materialPreview->graph = nullptr;
        return;
    }
    if (slot && slot->connectedNode(Pin::input) != shown) slot->connectTo(Pin::input, shown);
    matMngr->setPreviewMaterial(material);
    renderThrough(getPreviewRenderTarget());
    materialPreview->isOn = true;
    requestApiUpdate("PreviewMode");
}

BaseMaterial* getPreviewMaterial() {
    return matMngr->getPreviewMaterial();
}

ApiNode* getPreviewRenderTarget() {
    if (!isItemInGraph(nullptr, materialPreview->graph)) return nullptr;
    const ApiNode* output = materialPreview->graph->findFirstOutputNode(PinType::renderTarget);
    return output ? output->connectedNode(Pin::input) : nullptr;
}

ApiNodeGraph* findPreviewGraph() {
    Lumora::ApiItemArray items;
    if (const ApiNodeGraph* root = Lumora::ApiProjectManager::rootNodeGraph())
        root->findItemsByName(kGraphName, items, false);
    for (Lumora::ApiItem* item : items)
        if (item->isGraph()) return item->toGraph();
    return nullptr;
}
