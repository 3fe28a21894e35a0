#include "core/objects/tag.h"

#include "core/nodes/parameter.h"

BaseTag* findTag(const BaseObject* object, Int32 type) {
    BaseTag* tag = object ? object->GetFirstTag() : nullptr;
    while (tag && tag->GetType() != type) tag = tag->GetNext();
    return tag;
}

const BaseSelect* findSelectionTag(const BaseObject* object, const String& name) {
    for (BaseTag* tag = object ? object->GetFirstTag() : nullptr; tag; tag = tag->GetNext()) {
        if (tag->GetType() == tagType::polygonSelection && tag->GetName() == name) {
            return &static_cast<SelectionTag*>(tag)->GetSelection();
        }
    }
    return nullptr;
}

BaseTag* findCacheTag(const BaseTag* tag, Int32 type) {
    const BaseObject* object = tag ? tag->GetObject() : nullptr;
    if (object && object->GetType() != objectType::polygon) object = object->GetCache();
    BaseTag* found = object ? object->GetFirstTag() : nullptr;
    while (found && (found->GetType() != type || found->GetName() != tag->GetName())) found = found->GetNext();
    return found;
}

Bool isTriangle(const Polygon& polygon) {
    return polygon.c == polygon.d;
}

namespace {

// Calls `visit` for each texture tag. True when one of them is restricted to a selection.
template <class Visit>
Bool forEachTextureTag(const BaseObject* object, const Visit& visit) {
    Bool restricted = false;
    for (BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext()) {
        if (tag->GetType() != tagType::texture) continue;
        restricted |= !getPrmString(tag, textureTagParam::selection).IsEmpty();
        visit(static_cast<TextureTag*>(tag));
    }
    return restricted;
}

} // namespace

void collectObjectMaterials(const BaseObject* object, std::vector<BaseMaterial*>& materials) {
    while (object) {
        const Bool restricted =
            forEachTextureTag(object, [&](TextureTag* tag) { materials.push_back(tag->GetMaterial()); });
        if (restricted || !materials.empty()) return;
        const BaseObject* parent = object->GetUp();
        object = parent ? parent : object->GetCacheParent();
    }
}

void collectTextureTags(const BaseObject* object, std::vector<BaseMaterial*>& materials, std::vector<BaseTag*>& tags) {
    while (object) {
        const Bool restricted = forEachTextureTag(object, [&](TextureTag* tag) {
            if (BaseMaterial* material = tag->GetMaterial()) materials.push_back(material);
            tags.push_back(tag);
        });
        if (restricted || !tags.empty()) return;
        const BaseObject* generator = object->GetCacheParent();
        object = generator ? generator : object->GetUp();
    }
}
