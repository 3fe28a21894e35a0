#include "materials/materialMaintenance.h"

#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/undo.h"
#include "core/objects/objectSettings.h"
#include "core/objects/objectWalk.h"

#include <algorithm>
#include <unordered_set>

namespace {

Bool contains(const std::vector<BaseMaterial*>& list, const BaseMaterial* material) {
    return std::find(list.begin(), list.end(), material) != list.end();
}

BaseMaterial* getLinkedMaterial(const BaseList2D* node, Int32 linkId) {
    return static_cast<BaseMaterial*>(getPrmLinkOfType(node, linkId, baseType::material));
}

std::vector<BaseMaterial*> getMaterials(const BaseDocument* document) {
    std::vector<BaseMaterial*> materials;
    BaseMaterial* material = document ? document->GetFirstMaterial() : nullptr;
    for (; material; material = material->GetNext()) materials.push_back(material);
    return materials;
}

// What the tags of an object put on it.
std::vector<BaseMaterial*> getTagMaterials(const BaseObject* object) {
    std::vector<BaseMaterial*> materials;
    for (BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext()) {
        BaseMaterial* material = nullptr;
        if (tag->GetType() == tagType::texture) material = static_cast<TextureTag*>(tag)->GetMaterial();
        if (tag->GetType() == tagType::hairMaterial) material = getLinkedMaterial(tag, hairMaterialParam::material);
        if (material) materials.push_back(material);
    }
    return materials;
}

Bool isRenderable(const ObjectSettings& record) {
    const LayerObject* layer = record.object->GetLayerObject(record.object->GetDocument());
    return record.visible && (!layer || layer->GetLayerData().render);
}

} // namespace

Bool isMaterialInDocument(const BaseDocument* document, const BaseMaterial* material) {
    return material && contains(getMaterials(document), material);
}

void dropUsedMaterials(const std::vector<BaseMaterial*>& used, std::vector<BaseMaterial*>& candidates) {
    std::vector<BaseMaterial*> needed;
    for (BaseMaterial* material : used) {
        if (!material || contains(needed, material)) continue;
        needed.push_back(material);
        collectNeededMaterials(material, needed);
    }
    const std::unordered_set<const BaseMaterial*> found(needed.begin(), needed.end());
    std::erase_if(candidates, [&](const BaseMaterial* candidate) { return found.contains(candidate); });
}

void collectUnusedMaterials(BaseDocument* document, std::vector<BaseMaterial*>& unused, Bool renderableOnly,
                            Bool skipHidden) {
    unused = getMaterials(document);
    std::erase_if(unused, [](const BaseMaterial* material) { return material->GetNBit(nodeBit::temporary); });
    std::vector<ObjectSettings> records;
    BaseObject* object = document && !unused.empty() ? document->GetFirstObject() : nullptr;
    for (; object; object = object->GetNext()) collectObjectEntries(records, object, ObjectSettings(), -1);
    std::vector<BaseMaterial*> used;
    std::unordered_set<const BaseMaterial*> found;
    for (const ObjectSettings& record : records) {
        if (renderableOnly && !isRenderable(record)) continue;
        if (skipHidden && record.object->GetNBit(nodeBit::hidden)) continue;
        for (BaseMaterial* material : getTagMaterials(record.object))
            if (found.insert(material).second) used.push_back(material);
    }
    dropUsedMaterials(used, unused);
}

void removeMaterials(std::span<BaseMaterial* const> materials) {
    removeShaderLists(materials);
    for (BaseMaterial* material : materials) {
        if (BaseDocument* document = material->GetDocument()) document->AddUndo(undo::UNDOTYPE_DELETE, material);
        material->Remove();
        BaseMaterial::Free(material);
    }
    EventAdd();
}

void removeUnusedMaterials() {
    BaseDocument* document = GetActiveDocument();
    std::vector<BaseMaterial*> unused;
    collectUnusedMaterials(document, unused, false, false);
    const UndoStep step(document, true);
    removeMaterials(unused);
}

void removeDuplicateMaterials() {
    const BaseDocument* document = GetActiveDocument();
    if (!document) return;
    const std::vector<BaseMaterial*> materials = getMaterials(document);
    std::vector<BaseMaterial*> needed; // by other materials: the host leads only tags to the one that stays
    for (BaseMaterial* material : materials) collectNeededMaterials(material, needed);
    // The host takes materials for equal only when their data is, stamps of ours included. Those with keys may be equal
    // now, and differ later.
    for (BaseMaterial* material : materials) {
        if (contains(needed, material) || getAnimation(material)) {
            material->GetDataInstance()->SetPointer(nodeEntry::sourceStamp, material);
            continue;
        }
        for (const Int32 stamp :
             {nodeEntry::engineNodeStamp, nodeEntry::materialStamp, nodeEntry::sourceStamp, nodeEntry::sourceMaterial})
            material->GetDataInstance()->RemoveData(stamp);
    }
    CallCommand(hostCommand::removeDuplicateMaterials);
}

BaseMaterial* bringMaterialInto(BaseDocument* document, BaseMaterial* material) {
    if (!document || !material || material->GetDocument() == document) return material;
    std::vector<BaseMaterial*> parts = {material};
    collectNeededMaterials(material, parts);
    AliasTrans copies;
    if (!copies.Init(document)) return nullptr;
    BaseMaterial* copy = nullptr;
    const UndoStep step(document);
    for (const BaseMaterial* part : parts) {
        auto* made = static_cast<BaseMaterial*>(part->GetClone(copyFlag::copyForPaste, &copies));
        document->InsertMaterial(made);
        document->AddUndo(undo::UNDOTYPE_NEW, made);
        if (!copy) copy = made;
    }
    copies.TranslateLinks();
    return copy;
}

void assignMaterialToTag(BaseDocument* document, BaseObject* object, TextureTag* tag, BaseMaterial* material) {
    document->SetActiveObject(object);
    const UndoStep step(document);
    recordChange(object);
    const Bool isNew = !tag;
    if (isNew) tag = static_cast<TextureTag*>(object->MakeTag(tagType::texture));
    if (!tag || !material) return;

    tag->SetParameter(textureTagParam::material, BaseLink(material));
    if (isNew) tag->SetParameter(textureTagParam::projection, Int32(textureProjection::uvw));
    document->SetActiveTag(tag);
    object->Message(nodeMessage::MSG_UPDATE);
}

void assignMaterialToObject(BaseDocument* document, BaseObject* object, const BaseMaterial* oldMaterial,
                            BaseMaterial* material) {
    if (!document || !object) return;
    TextureTag* chosen = nullptr;
    for (BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext()) {
        if (tag->GetType() != tagType::texture) continue;
        auto* texture = static_cast<TextureTag*>(tag);
        const BaseMaterial* present = texture->GetMaterial();
        const Bool fits =
            oldMaterial ? present == oldMaterial : !present || getPrmString(tag, textureTagParam::selection).IsEmpty();
        if (fits) chosen = texture;
    }
    assignMaterialToTag(document, object, chosen, material);
}
