#include "scene/objectLinker.h"

#include "core/nodes/changes.h"
#include "core/nodes/shaderTree.h"
#include "materials/matManager.h"
#include "scene/geometry/ownGeometry.h"

#include <algorithm>

static UInt64 getLook(const TextureSelection& selection) {
    ChangeSum look;
    for (const BaseTag* tag : selection.tags)
        for (const BaseMaterial* part : getMaterialParts(static_cast<const TextureTag*>(tag)->GetMaterial()))
            if (const MatRecord* record = matMngr->findRecordByPtr(part)) look.add(matMngr->getLook(*record));
    return look;
}

LinkSource readSource(const ObjectSettings& record, Int32 clones) {
    LinkSource source;
    source.shape = {.dataDirty = record.dataDirty, .structureDirty = record.structureDirty};
    LinkSource::Looks& looks = source.shape.looks;
    looks = {.textureDirty = record.textureDirty, .geometry = record, .material = materialOfSolid(record)};
    for (const TextureSelection& selection : record.selections) {
        if (selection.layered) looks.layerDirty += UInt64(record.materialDirty) + getLook(selection);
        if (!selection.name.IsEmpty())
            looks.selected.push_back(static_cast<const TextureTag*>(selection.tags.back())->GetMaterial());
        if (selection.projected && selection.place != record.globalMatrix)
            looks.projections.push_back(record.globalMatrix.GetInverse() * selection.place);
    }
    if (record.cameraMapped) looks.projections.push_back(record.globalMatrix);
    if (record.idOffsetSource) looks.clone = record.objectId, looks.clones = clones;
    source.place = record.globalMatrix;
    source.matrixDirty = record.matrixDirty;
    source.layer = record;
    return source;
}

void ObjectLinker::follow(std::vector<ObjectSettings>& records, Int64 passId) {
    clearUpdated(); // links may go
    allUpdated = true;
    for (const auto& link : links) link->passId = -1; // looks may have the same number
    for (ObjectSettings& record : records) {
        ObjectLink* link = findByObject(record.object);
        if (!link) link = addLink(record);
        link->settings = &record;
        link->group = record.group;
        link->passId = passId;
    }
    purgeDeleted(passId);
}

ObjectLink* ObjectLinker::addLink(ObjectSettings& record) {
    auto link = std::make_unique<ObjectLink>();
    link->name = record.object->GetName();
    link->link.SetLink(record.object);
    link->object = record.object;
    byObject[record.object] = link.get();
    return links.emplace_back(std::move(link)).get();
}

void ObjectLinker::clear() {
    links.clear();
    removed.clear();
    byObject.clear();
    updated.clear();
    allUpdated = true;
    lastCount = 0;
}

ObjectLink* ObjectLinker::findByObject(const BaseObject* object) {
    const auto found = byObject.find(object);
    // Addresses are given out again: the link says whether it is still the same object.
    return found != byObject.end() && found->second->link.ForceGetLink() == object ? found->second : nullptr;
}

static Bool liesIn(const Lumora::ApiItem* item, const Lumora::ApiNodeGraph* graph) {
    while (item && item != graph) item = item->graphOwner();
    return item != nullptr;
}

ObjectLink* ObjectLinker::findByNode(const Lumora::ApiItem* node) {
    if (!node) return nullptr;
    const auto found = std::ranges::find_if(links, [&](const auto& link) {
        return link->placement == node || link->geometryNode == node || link->layerMap == node ||
               (link->loadedGraph && link->geometryNode && liesIn(node, link->geometryNode->graphOwner()));
    });
    return found == links.end() ? nullptr : found->get();
}

BaseObject* ObjectLinker::findObjectOfNode(const Lumora::ApiItem* node) {
    const ObjectLink* link = findByNode(node);
    return link ? static_cast<BaseObject*>(link->link.ForceGetLink()) : nullptr;
}

Bool ObjectLinker::updateLinks(Int32 clones) {
    Bool anyChange = std::exchange(changed, false) || links.size() != lastCount;
    for (const auto& link : links) anyChange |= update(*link, clones);
    lastCount = links.size();
    return anyChange;
}

Bool ObjectLinker::updateLink(const ObjectSettings& record, Int32 clones) {
    ObjectLink* link = findByObject(record.object);
    if (!link) return false;
    if (!std::exchange(link->isUpdated, true)) updated.push_back(link);
    return update(*link, clones);
}

Bool ObjectLinker::update(ObjectLink& link, Int32 clones) {
    const LinkSource before = std::exchange(link.source, readSource(*link.settings, clones));
    const Bool always = link.settings->rebuildMode != 0;
    link.meshDue |= always || link.source.shape != before.shape;
    return always || link.source != before;
}

std::vector<ObjectLink*> ObjectLinker::getUpdated() const {
    if (!allUpdated) return updated;
    std::vector<ObjectLink*> all;
    all.reserve(links.size());
    for (const auto& link : links) all.push_back(link.get());
    return all;
}

void ObjectLinker::clearUpdated() {
    allUpdated = false;
    for (ObjectLink* link : updated) link->isUpdated = false;
    updated.clear();
}

void ObjectLinker::purgeDeleted(Int64 passId) {
    const auto gone =
        std::stable_partition(links.begin(), links.end(), [&](const auto& link) { return link->passId == passId; });
    for (auto link = gone; link != links.end(); ++link) {
        changed = true;
        if (const auto entry = byObject.find((*link)->object); entry != byObject.end() && entry->second == link->get())
            byObject.erase(entry);
        if ((*link)->placement) removed.push_back(std::move(*link));
    }
    links.erase(gone, links.end());
}
