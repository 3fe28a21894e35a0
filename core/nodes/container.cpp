#include "core/nodes/container.h"

#include <algorithm>

GeData toData(const table::Val& value) {
    using Type = table::Val::Type;
    switch (value.type) {
    case Type::boolean:
        return value.toBool();
    case Type::integer:
        return value.toInt();
    case Type::real:
        return value.toFloat();
    case Type::vector:
        return value.number;
    case Type::text:
        return String(value.text);
    case Type::file:
        return Filename();
    case Type::none:
        break;
    }
    return {};
}

void clearContainerLinks(BaseContainer* container) {
    for (Int32 i = 0; container && i < container->GetCount(); ++i) {
        GeData* value = container->GetIndexData(i);
        if (value->GetType() == dataType::typeLink) *value = GeData();
    }
}

Bool copyContainerRange(const BaseContainer* source, BaseContainer* target, Int32 firstId, Int32 lastId) {
    if (!source || !target) return false;
    // Walks the entries, not the range, which may span millions of ids.
    for (Int32 i = 0; i < source->GetCount(); ++i) {
        const Int32 id = source->GetIndexId(i);
        if (id >= firstId && id <= lastId) target->SetData(id, *source->GetIndexData(i));
    }
    return true;
}

Int32 getStoredBoxId(const BaseList2D* node) {
    const BaseContainer* layout = node ? node->GetDataInstance()->GetContainerInstance(nodeEntry::boxLayout) : nullptr;
    return layout ? layout->GetInt32(boxLayoutEntry::oldId) : 0;
}

const BaseContainer* requestData(BaseObject* object, BaseContainer& store) {
    DataRequest request{0, &store};
    const Bool answers = object && object->Message(nodeMessage::dataRequest, &request);
    return answers ? static_cast<const BaseContainer*>(request.value) : nullptr;
}

Bool getObjectMessageFlag(BaseObject* object) {
    BaseContainer store;
    const BaseContainer* answer = requestData(object, store);
    return answer && answer->GetBool(dataAnswer::answerFlag);
}
