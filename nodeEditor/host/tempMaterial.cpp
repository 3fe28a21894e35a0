// The material that holds the shaders of boxes which feed nothing yet.
#include "core/nodes/shaderOwner.h"
#include "nodeEditor/canvas/nodeGraphArea.h"

static constexpr const char* kName = "__LumoraTemp__";

BaseMaterial* NodeGraphArea::getTempMaterial() {
    BaseDocument* owner = getOpenDocument();
    if (!owner) return nullptr;
    if (BaseMaterial* present = tempMaterial; present && present->GetDocument() == owner) return present;
    purgeTempMaterials(owner);
    auto* made = static_cast<BaseMaterial*>(BaseList2D::Alloc(materialType::standardMaterial));
    if (!made) return nullptr;
    made->SetName(kName);
    made->ChangeNBit(nodeBit::temporary, 1);
    owner->InsertMaterial(made);
    tempMaterial = made;
    EventAdd();
    return made;
}

void NodeGraphArea::removeTempMaterial() {
    if (BaseMaterial* present = tempMaterial) {
        removeShaderList(present); // others keep what they use
        BaseList2D::Free(present);
        EventAdd();
    }
    tempMaterial = nullptr;
}

// Left over from earlier sessions.
void NodeGraphArea::purgeTempMaterials(BaseDocument* document) {
    for (BaseMaterial* material = document ? document->GetFirstMaterial() : nullptr; material;) {
        auto* next = static_cast<BaseMaterial*>(material->GetNext());
        if (material->GetName() == kName) {
            removeShaderList(material);
            BaseList2D::Free(material);
            EventAdd();
        }
        material = next;
    }
}
