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

namespace {

class ContainerSum {
public:
    ContainerSum(const BaseDocument* document, ChangeTotals& totals, Bool followLinks)
        : document(document), totals(totals), followLinks(followLinks) {}

    void add(const BaseContainer& container) {
        for (Int32 i = 0; i < container.GetCount(); ++i) add(*container.GetIndexData(i));
    }

private:
    const BaseDocument* document;
    ChangeTotals& totals;
    const Bool followLinks;
    std::vector<const BaseList2D*> chain; // the nodes on the way to the present one: links may lead back

    void add(const GeData& value) {
        switch (value.GetType()) {
        case dataType::typeInt32:
            totals.t0 += value.GetInt32();
            break;
        case dataType::typeInt64:
            totals.t0 += Float64(value.GetInt64());
            break;
        case dataType::typeFloat:
            totals.t1 += value.GetFloat();
            break;
        case dataType::typeVector:
            add(value.GetVector());
            break;
        case dataType::typeString:
            add(value.GetString());
            break;
        case dataType::typePointer:
            totals.t2 += address(value.GetPointer());
            break;
        case dataType::typeLink:
            add(value.GetLink(document));
            break;
        case dataType::typeGradient:
            totals.t2 += value.GetCustomData<Gradient>()->GetKnotCount();
            break;
        default:
            break;
        }
    }

    void add(const Vector& value) {
        totals.t0 += value.x;
        totals.t1 += value.y;
        totals.t2 += value.z;
    }

    void add(const String& text) {
        for (const char32_t character : text.Characters()) totals.t0 += Float64(character);
    }

    void add(const BaseList2D* node) {
        if (!node) return;
        if (!followLinks) {
            totals.t1 += address(node);
        } else if (std::find(chain.begin(), chain.end(), node) == chain.end()) {
            chain.push_back(node);
            add(*node->GetDataInstance());
            chain.pop_back();
        }
    }

    static Float64 address(const void* pointer) { return Float64(reinterpret_cast<std::uintptr_t>(pointer)); }
};

} // namespace

void sumContainerValues(const BaseDocument* document, const BaseContainer* container, ChangeTotals& totals,
                        Bool followLinks) {
    if (container) ContainerSum(document, totals, followLinks).add(*container);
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
