#include "scene/objectLinker.h"

#include "core/nodes/parameter.h"
#include "core/objects/objectSettings.h"

#include <algorithm>

std::unique_ptr<ObjectLinker> objectLinker;

void ObjectLinker::follow(std::vector<ObjectSettings>& records, Int64 passId) {
    clearUpdated(); // links may go
    allUpdated = true;
    for (const auto& link : links) link->passId = -1; // looks may have the same number
    for (ObjectSettings& record : records) {
        ObjectLink* link = findByObject(record.object);
        if (!link) link = addLink(record, nullptr, passId);
        link->settings = &record;
        link->passId = passId;
    }
    purgeDeleted(passId);
}

ObjectLink* ObjectLinker::addLink(ObjectSettings& record, Lumora::ApiNode* node, Int64 passId) {
    auto link = std::make_unique<ObjectLink>();
    link->name = record.object->GetName();
    link->link.SetLink(record.object);
    link->object = record.object;
    link->settings = &record;
    link->passId = passId;
    link->engineNode = node;
    link->matrix = record.globalMatrix;
    link->dataDirty = record.dataDirty;
    link->matrixDirty = record.matrixDirty;
    link->structureDirty = record.structureDirty;
    link->textureDirty = record.textureDirty;
    link->materialDirty = record.materialDirty;
    link->visibility = record.visibility;
    link->cameraVisible = record.cameraVisible;
    link->shadowVisible = record.shadowVisible;
    link->dirtVisible = record.dirtVisible;
    link->curvatureVisible = record.curvatureVisible;
    link->needsObjectLayer = record.needsObjectLayer;
    link->material = record.material;
    link->idOffsetSource = record.idOffsetSource;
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

ObjectLink* ObjectLinker::findByNode(const Lumora::ApiItem* node) {
    if (!node) return nullptr;
    const auto found = std::ranges::find_if(links, [&](const auto& link) {
        return link->engineNode == node || link->geometryNode == node || link->placementNode == node;
    });
    return found == links.end() ? nullptr : found->get();
}

BaseObject* ObjectLinker::findObjectOfNode(const Lumora::ApiItem* node) {
    const ObjectLink* link = findByNode(node);
    return link ? link->object : nullptr;
}

Bool ObjectLinker::updateLinks(Float64 divisor) {
    Bool anyChange = std::exchange(changed, false) || links.size() != lastCount;
    for (const auto& link : links) {
        auto* object = static_cast<BaseObject*>(link->link.GetLink(document));
        if (!object) {
            link->object = nullptr;
            return false;
        }
        anyChange |= update(*link, divisor, object);
    }
    lastCount = links.size();
    return anyChange;
}

Bool ObjectLinker::updateLink(const ObjectSettings& record, Float64 divisor) {
    ObjectLink* link = findByObject(record.object);
    if (!link) return false;
    if (!std::exchange(link->isUpdated, true)) updated.push_back(link);
    return update(*link, divisor, record.object);
}

Bool ObjectLinker::update(ObjectLink& link, Float64 divisor, BaseObject* object) {
    const Bool changed = updateObjectLink(link, divisor, object) != LinkChange::none;
    link.meshDue |= link.change != LinkChange::none;
    return changed;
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
        if ((*link)->engineNode) removed.push_back(std::move(*link));
    }
    links.erase(gone, links.end());
}

namespace {

constexpr Int32 kKeepsMesh[] = {nodeMessage::keepsMeshPackage, nodeMessage::keepsMeshGeodex,
                                nodeMessage::keepsMeshOperator};

// Objects of the module answer whether their mesh still holds.
Bool meshHolds(BaseObject* object, Int32 dataDirty) {
    return std::ranges::any_of(kKeepsMesh, [&](Int32 question) { return object->Message(question, &dataDirty); });
}

// Projections other than UVW mapping depend on where the object stands, unless it brings its own.
Bool movesTexture(const ObjectSettings& record, const BaseObject* object, Bool& rebuildMesh) {
    if (!record.textureTag) return false;
    const Int32 projection = getPrmInt(record.textureTag, textureTagParam::projection, 0);
    if (projection == textureProjection::uvw) return false;
    const BaseObject* owner = record.cacheParent ? record.cacheParent : object;
    if (!owner->GetTag(tagType::texture)) rebuildMesh = true;
    return rebuildMesh || projection == textureProjection::camera;
}

Bool takeLayerFlags(ObjectLink& link, const ObjectSettings& record) {
    Bool changed = false;
    const auto take = [&](Bool& stored, Bool present) { changed |= std::exchange(stored, present) != present; };
    take(link.cameraVisible, record.cameraVisible);
    take(link.shadowVisible, record.shadowVisible);
    take(link.dirtVisible, record.dirtVisible);
    take(link.curvatureVisible, record.curvatureVisible);
    return changed;
}

} // namespace

LinkChange updateObjectLink(ObjectLink& link, Float64 divisor, BaseObject* object) {
    const ObjectSettings& record = *link.settings;
    link.matrixChanged = link.rebuildMesh = false;
    Bool changed = false, touched = false;

    if (record.matrixDirty != link.matrixDirty || record.globalMatrix != link.matrix) {
        touched = movesTexture(record, object, link.rebuildMesh);
        link.matrixChanged = record.globalMatrix != link.matrix;
        link.matrix = record.globalMatrix;
        link.matrixDirty = record.matrixDirty;
        changed = true;
    }
    const Float64 ratio = divisor > 0 ? record.objectId / divisor : link.ratio;
    touched |= ratio != link.ratio;
    if (record.dataDirty != link.dataDirty || object != link.object) {
        link.rebuildMesh = !meshHolds(object, link.dataDirty);
        changed = touched = true;
    }

    LinkChange change = changed ? LinkChange::transform : LinkChange::none;
    if (record.displacementIndex != -1 && record.materialDirty != link.materialDirty) {
        change = LinkChange::displacement;
        link.rebuildMesh = false;
    } else {
        if (record.textureDirty != link.textureDirty) {
            change = LinkChange::texture;
            link.rebuildMesh |= record.vertexMapTag != nullptr;
            touched = true;
        }
        if (record.rebuildMode != 0 || record.structureDirty != link.structureDirty ||
            record.material != link.material || record.needsObjectLayer != link.needsObjectLayer ||
            record.idOffsetSource != link.idOffsetSource) {
            change = LinkChange::rebuild;
            link.rebuildMesh = false;
        } else if (record.visibility != link.visibility) {
            link.visibility = record.visibility;
            change = LinkChange::layer;
        } else if (takeLayerFlags(link, record)) {
            change = LinkChange::layer;
        }
    }

    link.object = object;
    if (change != LinkChange::displacement && change != LinkChange::rebuild && !touched) {
        link.change = LinkChange::none;
        return change;
    }
    link.change = change;
    link.needsObjectLayer = record.needsObjectLayer;
    link.dataDirty = record.dataDirty;
    link.material = record.material;
    link.structureDirty = record.structureDirty;
    link.textureDirty = record.textureDirty;
    link.materialDirty = record.materialDirty;
    link.visibility = record.visibility;
    takeLayerFlags(link, record);
    link.ratio = ratio;
    link.idOffsetSource = record.idOffsetSource;
    return change;
}
