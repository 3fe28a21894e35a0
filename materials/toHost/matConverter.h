// The ways to the module's own materials: from those of the host and of other renderers, and back from engine nodes.
#pragma once

#include "core/nodes/linkTo.h"
#include "lumora.h"

#include <vector>

class MatConverter {
public:
    MatConverter(); // for the active document

    LinkTo<BaseDocument> document;
    Float unitScale = 1;
    Int32 linearWorkflow = 0;
    String origin; // of the engine nodes, for the log

    // Each selected material that can be one of the module's is replaced by it on all objects. One undo step.
    void convertSelectedMaterials();
    void matToSubMaterial(const BaseMaterial* material, BaseShader* sub); // a universal one as a layer of a composite

    // What stands for an engine node: made from it, or, when it was made before, filled again. Null: the host has
    // nothing for such a node. A new material is in the document; a new shader belongs to the owner.
    BaseMaterial* createMaterialFromNode(Lumora::ApiNode* node);
    void createMaterials(const Lumora::ApiNodeGraph& scene); // of all that the graph holds
    BaseShader* nodeToShader(BaseList2D* owner, const Lumora::ApiNode* node);
    void nodeToMaterial(BaseMaterial* material, const Lumora::ApiNode& node); // all that it holds

private:
    BaseMaterial* insertMaterial(BaseMaterial* material, const BaseMaterial& source); // with the name of the source
    BaseMaterial* convertMaterial(BaseMaterial& material);                            // null: it stays
    BaseMaterial* standardToMain(BaseMaterial& source);
    void convertKeys(const BaseMaterial& source, BaseMaterial& target);
    BaseMaterial* mixToComposite(BaseMaterial& mix);

    std::vector<const Lumora::ApiNode*> path; // of nodes that are being read: a circle ends there
};

Bool convertMaterials(); // the selected ones of the active document, into the module's
