#include "nodeEditor/host/materialTranslation.h"

Lumora::ApiNode* translateMaterial(MatManager& manager, Lumora::ApiNodeGraph* graph, BaseMaterial* material) {
    Lumora::ApiNode* node = nullptr;
    std::vector<BaseMaterial*> parts;
    manager.collectSubMaterials(material, parts);
    for (BaseMaterial* part : parts) {
        const Int64 key = getUniqueIdWord(part, wordLinkID);
        MatRecord* record = manager.addMaterialToGraph(graph, part);
        setUniqueIdWord(part, wordLinkID, key); // by which the scene's record finds its copies
        manager.convertMat(part, *record);
        node = record->apiMat;
    }
    return node;
}
