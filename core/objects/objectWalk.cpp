#include "core/objects/objectWalk.h"

#include "core/nodes/parameter.h"
#include "core/numberText.h"
#include "core/objects/objectSettings.h"

void collectObjectSettings(const BaseDocument* document, std::vector<ObjectSettings>& list, Int32 type) {
    if (document) collectObjectTree(list, document->GetFirstObject(), ObjectSettings(), type);
}

void collectObjectTree(std::vector<ObjectSettings>& list, BaseObject* first, const ObjectSettings& record, Int32 type) {
    ObjectSettings own = record;
    for (BaseObject* object = first; object; object = object->GetNext()) {
        own.object = object;
        if (type == -1 || object->GetType() == type) list.push_back(own);
        collectObjectTree(list, object->GetDown(), own, type);
    }
}

void collectObjectEntries(std::vector<ObjectSettings>& list, BaseObject* object, const ObjectSettings& parent,
                          Int32 type) {
    if (!object) return;
    ObjectSettings own = parent;
    own.object = object;
    own.globalMatrix = object->GetMg();
    readObjectTagSettings(object, own);
    if (type == -1 || object->GetType() == type) list.push_back(own);

    collectObjectEntries(list, object->GetCache(), own, type);
    collectObjectEntries(list, object->GetDeformCache(), own, type);
    for (BaseObject* child = object->GetDown(); child; child = child->GetNext()) {
        collectObjectEntries(list, child, own, type);
    }
}

namespace {

// The first object that fits, in document order.
BaseObject* findInTree(BaseObject* first, Int32 type) {
    for (BaseObject* object = first; object; object = object->GetNext()) {
        if (object->IsInstanceOf(type)) return object;
        if (BaseObject* found = findInTree(object->GetDown(), type)) return found;
    }
    return nullptr;
}

void disablePerfectSphere(BaseObject* first) {
    for (BaseObject* object = first; object; object = object->GetNext()) {
        if (object->IsInstanceOf(objectType::sphere) && getPrmInt(object, primitiveParam::spherePerfect, 0) != 0) {
            setPrmInt(object, primitiveParam::spherePerfect, 0);
        }
        disablePerfectSphere(object->GetDown());
    }
}

Int32 countCaches(const BaseObject* object) {
    return (object->GetCache() ? 1 : 0) + (object->GetDeformCache() ? 1 : 0);
}

} // namespace

BaseObject* findObjectOfType(Int32 type, const BaseDocument* document) {
    return document ? findInTree(document->GetFirstObject(), type) : nullptr;
}

void readInheritedObjectId(ObjectSettings& record) {
    Int32 id = -1;
    for (const BaseObject* object = record.object; object; object = object->GetUp()) {
        const Int32 own = object->GetDataInstance()->GetInt32(objectParam::objectId, -1);
        if (own != -1) id = own;
    }
    if (id != -1) record.objectId = id;
}

String getObjectIndexPath(const BaseObject* object) {
    String path;
    while (object) {
        Int32 place = 0;
        for (const BaseObject* other = object->GetPred(); other; other = other->GetPred()) ++place;
        const BaseObject* above = object->GetUp();
        if (above) {
            place += countCaches(above);
        } else {
            above = object->GetCacheParent();
            if (above && above->GetCache() && above->GetDeformCache() == object) place = 1;
        }
        path = numberText(place) + "." + path;
        object = above;
    }
    return path;
}

void disablePerfectSpheres(const BaseDocument* document) {
    if (document) disablePerfectSphere(document->GetFirstObject());
}
