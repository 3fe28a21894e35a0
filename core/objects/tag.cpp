#include "core/objects/tag.h"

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
