// Helpers over the containers in which nodes keep their parameters.
#pragma once

#include "c4d.h"
#include "catalogues/pluginIds.h"
#include "catalogues/value.h"

GeData toData(const table::Val& value); // of the value's own type

// Every link in a container and in those inside it, but for what the node editor notes there.
template <class Container, class Visit>
void forEachLink(Container& container, const Visit& visit) {
    for (Int32 i = 0; i < container.GetCount(); ++i) {
        auto* value = container.GetIndexData(i);
        if (auto* link = value->GetBaseLink())
            visit(*link);
        else if (auto* inner = value->GetContainer(); inner && container.GetIndexId(i) != nodeEntry::boxLayout)
            forEachLink(*inner, visit);
    }
}
// Every node that a link of this one leads to, in the order of its container.
template <class Visit>
void forEachTarget(const BaseList2D* node, const Visit& visit) {
    const BaseDocument* document = node->GetDocument();
    forEachLink(*node->GetDataInstance(), [&](const BaseLink& link) {
        if (BaseList2D* target = link.GetLink(document)) visit(target);
    });
}

// Entries stay, without a value.
void clearContainerLinks(BaseContainer* container);
// True when both containers exist. Both ids belong to the range.
Bool copyContainerRange(const BaseContainer* source, BaseContainer* target, Int32 firstId, Int32 lastId);

Int32 getStoredBoxId(const BaseList2D* node); // by which older versions know its box in the node editor; 0: none

// What a particle object of another plug-in says of its particles (dataAnswer); null: nothing. `store` holds the
// answer.
const BaseContainer* requestData(BaseObject* object, BaseContainer& store);
// Whether it has some.
Bool getObjectMessageFlag(BaseObject* object);
