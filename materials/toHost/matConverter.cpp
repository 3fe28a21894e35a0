#include "materials/toHost/matConverter.h"

#include "catalogues/nodes/boxRows.h"
#include "catalogues/pluginIds.h"
#include "core/flags.h"
#include "core/log.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "core/objects/document.h"
#include "materials/matManager.h"

#include <algorithm>

MatConverter::MatConverter() : document(GetActiveDocument()) {
    if (document) unitScale = getDocUnitScale(document);
    linearWorkflow = getDocLinearWorkflow(document);
}

BaseMaterial* MatConverter::addMaterial(Int32 type, const BaseMaterial& source) {
    BaseMaterial* material = BaseMaterial::Alloc(type);
    if (!material) return nullptr;
    material->SetName(source.GetName());
    document->InsertMaterial(material);
    document->AddUndo(undo::UNDOTYPE_NEW, material);
    return material;
}

// The module's own stay as they are, but for mixes; the host's hair has no use for one of them. What is unknown becomes
// a plain one.
BaseMaterial* MatConverter::convertMaterial(BaseMaterial& material) {
    const Int32 type = material.GetType();
    if (type == pluginId::LumoraMixMaterial) return mixToComposite(material);
    const Bool isOwn = type != materialType::standardMaterial && nodes::findForBox(type);
    return isOwn || type == materialType::type1017730 ? nullptr : standardToMain(material);
}

// The tags of all objects follow.
static void replaceInTags(BaseObject* first, const std::vector<BaseMaterial*>& before,
                          const std::vector<BaseMaterial*>& after) {
    for (BaseObject* object = first; object; object = object->GetNext()) {
        for (BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext()) {
            if (!tag->IsInstanceOf(tagType::texture)) continue;
            auto* texture = static_cast<TextureTag*>(tag);
            const BaseMaterial* material = texture->GetMaterial();
            if (!material) continue;
            const auto found = std::ranges::find(before, material);
            const Int32 index = found == before.end() ? -1 : Int32(found - before.begin());
            logStatus("oldmat tag:" + material->GetName() + "  replace tag: " + numberText(index));
            if (index < 0) continue;
            recordChange(tag);
            texture->SetMaterial(after[std::size_t(index)]);
        }
        replaceInTags(object->GetDown(), before, after);
    }
}

void MatConverter::convertSelectedMaterials() {
    if (!document) return;
    AtomArray selection;
    document->GetActiveMaterials(selection);
    const UndoStep step(document);
    std::vector<BaseMaterial*> before, after;
    for (Int32 i = selection.GetCount(); i-- > 0;) {
        auto* material = static_cast<BaseMaterial*>(selection.GetIndex(i));
        logPrint("Convert material:" + material->GetName());
        BaseMaterial* made = convertMaterial(*material);
        if (!made) continue;
        if (LayerObject* layer = material->GetLayerObject()) made->SetLayerObject(layer);
        matMngr->addRecentMaterial(made);
        before.push_back(material);
        after.push_back(made);
        logStatus("Converted oldmat:" + material->GetName() + " ->>  newmat:" + made->GetName());
    }
    if (before.empty()) return;
    replaceInTags(document->GetFirstObject(), before, after);
    for (BaseMaterial* material : after) {
        material->Message(nodeMessage::changed);
        material->Update(true, true);
    }
    EventAdd();
}

Bool convertMaterials() {
    materialConvertBusy = true;
    logStatus("Material convert started...");
    MatConverter().convertSelectedMaterials();
    materialConvertBusy = false;
    return true;
}
