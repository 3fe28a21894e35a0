#include "core/log.h"
#include "core/nodes/undo.h"
#include "materials/matManager.h"
#include "materials/toHost/matConverter.h"
#include "nodeEditor/canvas/nodeGraphArea.h"

void NodeGraphArea::updateC4Dmaterial() {
    if (!getOpenDocument()) return;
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
