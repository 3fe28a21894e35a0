// Materials that are copied from one document to another bring all that they are made of: the parts of a mix, and
// materials whose shaders they use.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/kept.h"
#include "core/log.h"
#include "core/lumoraLive.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/undo.h"

#include <algorithm>

namespace {

// From a copy to the paste into another document.
struct Copied {
    std::vector<BaseMaterial*> materials; // clones
    LinkTo<BaseDocument> source;

    Copied() = default;
    ~Copied() {
        for (BaseMaterial* material : materials) BaseMaterial::Free(material);
    }
    Copied(const Copied&) = delete;
};
Kept<std::unique_ptr<Copied>> copied;

void* getMark(const BaseList2D* material, Int32 entry) {
    return material->GetDataInstance()->GetPointer(entry);
}

void addWithNeeded(std::vector<BaseMaterial*>& list, BaseMaterial* material) {
    if (!material || std::ranges::find(list, material) != list.end()) return;
    list.push_back(material);
    collectNeededMaterials(material, list);
}

// The object and what hangs below it.
void addMaterialsOf(std::vector<BaseMaterial*>& list, BaseObject* object) {
    for (BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext())
        if (tag->GetType() == tagType::texture) addWithNeeded(list, static_cast<TextureTag*>(tag)->GetMaterial());
    for (BaseObject* child = object->GetDown(); child; child = child->GetNext()) addMaterialsOf(list, child);
}

BaseMaterial* findPasted(const AtomArray& pasted, const void* mark) {
    for (BaseList2D* node : pasted)
        if (node && node->IsInstanceOf(baseType::material) && getMark(node, nodeEntry::sourceStamp) == mark)
            return static_cast<BaseMaterial*>(node);
    return nullptr;
}

} // namespace

void lumoraLive::processCopyMessages(const DocumentInfoData& info, BaseDocument* document) {
    *copied = std::make_unique<Copied>();
    (*copied)->source = document;
    std::vector<BaseMaterial*> materials;
    if (info.elements)
        for (BaseList2D* node : *info.elements) {
            if (node && node->IsInstanceOf(baseType::material))
                addWithNeeded(materials, static_cast<BaseMaterial*>(node));
            else if (node && node->IsInstanceOf(baseType::object))
                addMaterialsOf(materials, static_cast<BaseObject*>(node));
        }
    AliasTrans copies;
    if (!copies.Init(document)) return;
    for (BaseMaterial* material : materials) {
        material->GetDataInstance()->SetPointer(nodeEntry::sourceStamp, material);
        (*copied)->materials.push_back(static_cast<BaseMaterial*>(material->GetClone(0, &copies)));
    }
    copies.TranslateLinks();
}

// Each paste stands for itself: what the host has not brought is made anew, and all are linked to each other.
void lumoraLive::processPasteMessages(const DocumentInfoData& info, BaseDocument* document) {
    if (!*copied || (*copied)->materials.empty() || !info.elements || (*copied)->source == document) return;
    AliasTrans copies;
    if (!copies.Init(document)) return;
    const UndoStep step(document);
    for (const BaseMaterial* stored : (*copied)->materials) {
        if (BaseMaterial* pasted = findPasted(*info.elements, getMark(stored, nodeEntry::sourceStamp))) {
            stored->CopyTo(pasted, 0, &copies);
            continue;
        }
        auto* material = static_cast<BaseMaterial*>(stored->GetClone(copyFlag::copyForPaste, &copies));
        document->InsertMaterial(material);
        document->AddUndo(undo::UNDOTYPE_NEW, material);
    }
    copies.TranslateLinks();
    EventAdd();
}

// Copies of a document tell by this mark which material they were made from.
void lumoraLive::markMaterials() {
    if (logMask & LOG_RENDER) writeLog(LOG_RENDER, false, "<markMaterials>\n");
    BaseDocument* active = GetActiveDocument();
    if (!active) return;
    for (BaseMaterial* material = active->GetFirstMaterial(); material; material = material->GetNext())
        if (getMark(material, nodeEntry::sourceMaterial) != material)
            material->GetDataInstance()->SetPointer(nodeEntry::sourceMaterial, material);
}
