#include "nodeEditor/host/materialTranslation.h"

#include "core/log.h"
#include "core/nodes/undo.h"
#include "materials/toHost/matConverter.h"
#include "nodeEditor/canvas/nodeGraphArea.h"

Lumora::ApiNode* translateMaterial(MatManager& manager, Lumora::ApiNodeGraph* graph, BaseMaterial* material) {
    Lumora::ApiNode* node = nullptr;
    std::vector<BaseMaterial*> parts;
    manager.collectSubMaterials(material, parts);
    for (BaseMaterial* part : parts) {
        const Int64 key = getLinkID(part);
        MatRecord* record = manager.addMaterialToGraph(graph, part);
        setLinkID(part, key); // by which the scene's record finds its copies
        manager.convertMat(part, *record);
        node = record->apiMat;
    }
    return node;
}

void NodeGraphArea::updateC4Dmaterial() {
    if (!matMngr || !getOpenDocument()) return;
    writeLog(LOG_NODES, true, "updateC4Dmaterial");
    const UndoStep step(getOpenDocument());
    MatConverter converter;
    for (BaseList2D* owner : getMaterials()) {
        if (!owner->IsInstanceOf(baseType::material)) continue;
        auto* material = static_cast<BaseMaterial*>(owner);
        const Lumora::ApiNode* node = matMngr->getApiMat(material);
        if (!node) continue;
        recordChange(material);
        converter.nodeToMaterial(material, *node);
        material->Message(nodeMessage::changed);
        material->Update(true, true);
    }
    EventAdd();
    writeLog(LOG_NODES, false, " [OK]\n");
}
