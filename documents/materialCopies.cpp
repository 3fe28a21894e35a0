// Materials that are copied from one document to another bring all that they are made of: the parts of a mix, and
// materials whose shaders they use. Those that take colours or places from objects take them from the copied ones.
// Files that lie beside the former scene are found from the other one too.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/files/carriedFiles.h"
#include "core/kept.h"
#include "core/log.h"
#include "core/nodes/linkTo.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/shaderTree.h"
#include "core/nodes/undo.h"

#include <algorithm>
#include <unordered_map>

namespace {

// A link to an object, from a material or one of its shaders: by their order.
struct LinkedObject {
    std::size_t node;
    Int32 id;
    void* mark; // of the object
};

// From a copy to the paste into another document. The objects may be gone by then.
struct Copied {
    struct Material {
        BaseMaterial* clone;
        std::vector<LinkedObject> objects;
    };
    std::vector<Material> materials;
    CarriedFiles files;
    LinkTo<BaseDocument> source;

    Copied() = default;
    ~Copied() {
        for (Material& material : materials) BaseMaterial::Free(material.clone);
    }
    Copied(const Copied&) = delete;
};
Kept<std::unique_ptr<Copied>> copied;

void* getMark(const BaseList2D* node, Int32 entry) {
    return node->GetDataInstance()->GetPointer(entry);
}

// Copies tell by this mark what they were made from.
void* markSource(BaseList2D* node) {
    node->GetDataInstance()->SetPointer(nodeEntry::sourceStamp, node);
    return node;
}

std::vector<BaseList2D*> withShaders(BaseMaterial* material) {
    std::vector<BaseList2D*> nodes{material};
    collectShaderTree(nodes, material, true);
    return nodes;
}

std::vector<LinkedObject> markLinkedObjects(BaseMaterial* material) {
    std::vector<LinkedObject> links;
    const std::vector<BaseList2D*> nodes = withShaders(material);
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        BaseContainer& values = *nodes[i]->GetDataInstance();
        for (Int32 k = 0; k < values.GetCount(); ++k)
            if (const BaseLink* link = values.GetIndexData(k)->GetBaseLink())
                if (BaseList2D* target = link->ForceGetLink();
                    target && (target->IsInstanceOf(baseType::object) || target->IsInstanceOf(baseType::tag)))
                    links.push_back({i, values.GetIndexId(k), markSource(target)});
    }
    return links;
}

void addWithNeeded(std::vector<BaseMaterial*>& list, BaseMaterial* material) {
    if (!material || std::ranges::find(list, material) != list.end()) return;
    list.push_back(material);
    collectNeededMaterials(material, list);
}

// The object and what hangs below it. Hair has its material on a tag of its own.
void addMaterialsOf(std::vector<BaseMaterial*>& list, BaseObject* object) {
    if (getMark(object, nodeEntry::sourceStamp)) markSource(object); // a duplicate still has that of another one
    collectNeededMaterials(object, list);
    for (BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext()) {
        if (getMark(tag, nodeEntry::sourceStamp)) markSource(tag);
        collectNeededMaterials(tag, list);
    }
    for (BaseObject* child = object->GetDown(); child; child = child->GetNext()) addMaterialsOf(list, child);
}

// The object, its tags and all below it, with their shaders.
void addNodesOf(std::vector<BaseList2D*>& nodes, BaseObject* object) {
    const auto add = [&](BaseList2D* node) {
        nodes.push_back(node);
        collectShaderTree(nodes, node, true);
    };
    add(object);
    for (BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext()) add(tag);
    for (BaseObject* child = object->GetDown(); child; child = child->GetNext()) addNodesOf(nodes, child);
}

BaseMaterial* findPasted(const AtomArray& pasted, const void* mark) {
    for (BaseList2D* node : pasted)
        if (node && node->IsInstanceOf(baseType::material) && getMark(node, nodeEntry::sourceStamp) == mark)
            return static_cast<BaseMaterial*>(node);
    return nullptr;
}

using Pasted = std::unordered_map<const void*, BaseList2D*>; // by their marks

void addMarked(Pasted& list, BaseObject* object) {
    if (const void* mark = getMark(object, nodeEntry::sourceStamp)) list.emplace(mark, object);
    for (BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext())
        if (const void* mark = getMark(tag, nodeEntry::sourceStamp)) list.emplace(mark, tag);
    for (BaseObject* child = object->GetDown(); child; child = child->GetNext()) addMarked(list, child);
}

void linkToPasted(BaseMaterial* material, const std::vector<LinkedObject>& links, const Pasted& objects) {
    if (links.empty()) return;
    const std::vector<BaseList2D*> nodes = withShaders(material);
    for (const LinkedObject& link : links) {
        const auto found = objects.find(link.mark);
        nodes[link.node]->GetDataInstance()->SetLink(link.id, found == objects.end() ? nullptr : found->second);
    }
}

} // namespace

void processCopyMessages(const DocumentInfoData& info, BaseDocument* document) {
    *copied = std::make_unique<Copied>();
    (*copied)->source = document;
    std::vector<BaseMaterial*> materials;
    std::vector<BaseList2D*> nodes;
    if (info.elements)
        for (BaseList2D* node : *info.elements) {
            if (node && node->IsInstanceOf(baseType::material)) {
                addWithNeeded(materials, static_cast<BaseMaterial*>(node));
            } else if (node && node->IsInstanceOf(baseType::object)) {
                addMaterialsOf(materials, static_cast<BaseObject*>(node));
                addNodesOf(nodes, static_cast<BaseObject*>(node));
            }
        }
    for (BaseMaterial* material : materials) std::ranges::copy(withShaders(material), std::back_inserter(nodes));
    (*copied)->files.collect(document, nodes);
    AliasTrans copies;
    if (!copies.Init(document)) return;
    for (BaseMaterial* material : materials) {
        markSource(material);
        (*copied)->materials.push_back(
            {static_cast<BaseMaterial*>(material->GetClone(0, &copies)), markLinkedObjects(material)});
    }
    copies.TranslateLinks();
}

// Each paste stands for itself: what the host has not brought is made anew, and all are linked to each other.
void processPasteMessages(const DocumentInfoData& info, BaseDocument* document) {
    if (!*copied || !info.elements || (*copied)->source == document) return;
    AliasTrans copies;
    if (!copies.Init(document)) return;
    const UndoStep step(document);
    std::vector<BaseMaterial*> placed;
    for (const auto& [stored, links] : (*copied)->materials) {
        BaseMaterial* material = findPasted(*info.elements, getMark(stored, nodeEntry::sourceStamp));
        if (material) {
            stored->CopyTo(material, 0, &copies);
        } else {
            material = static_cast<BaseMaterial*>(stored->GetClone(copyFlag::copyForPaste, &copies));
            document->InsertMaterial(material);
            document->AddUndo(undo::UNDOTYPE_NEW, material);
        }
        placed.push_back(material);
    }
    copies.TranslateLinks();
    Pasted objects;
    std::vector<BaseList2D*> nodes;
    for (BaseList2D* node : *info.elements)
        if (node && node->IsInstanceOf(baseType::object)) {
            addMarked(objects, static_cast<BaseObject*>(node));
            addNodesOf(nodes, static_cast<BaseObject*>(node));
        }
    for (BaseMaterial* material : placed) std::ranges::copy(withShaders(material), std::back_inserter(nodes));
    (*copied)->files.findAgain(document, nodes);
    for (std::size_t i = 0; i < placed.size(); ++i) linkToPasted(placed[i], (*copied)->materials[i].objects, objects);
    EventAdd();
}

// Copies of a document tell by this mark which material they were made from.
void markMaterials() {
    if (logMask & LOG_RENDER) writeLog(LOG_RENDER, false, "<markMaterials>\n");
    BaseDocument* active = GetActiveDocument();
    if (!active) return;
    for (BaseMaterial* material = active->GetFirstMaterial(); material; material = material->GetNext())
        if (getMark(material, nodeEntry::sourceMaterial) != material)
            material->GetDataInstance()->SetPointer(nodeEntry::sourceMaterial, material);
}
