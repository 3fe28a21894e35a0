// Brings a document to its time: animation, then expressions, then caches.
#include "c4d/animation.h"
#include "c4d/customData.h"
#include "c4d/nodeData.h"
#include "platform/host/documents/documentData.h"
#include "platform/host/nodes/nodeAccess.h"

#include <algorithm>

namespace {

constexpr Int32 kDefaultPriority = 0;

// Generators of the host that take their children as input: those do not render by themselves.
constexpr Int32 kConsumers[] = {objectType::cloner,      objectType::type1018791, objectType::type1018957,
                                objectType::type1019268, objectType::type1036557, objectType::type1023467,
                                objectType::type1055135};

Bool consumes(Int32 type) {
    return std::find(std::begin(kConsumers), std::end(kConsumers), type) != std::end(kConsumers);
}

// Always input themselves, whoever stands above them.
Bool isAlwaysInput(Int32 type) {
    return consumes(type) || type == objectType::hairObject;
}

void setAnimated(BaseList2D* node, Int32 parameter, const GeData& value) {
    if (parameter >= 0) {
        node->SetParameter(parameter, value);
        return;
    }
    auto* object = static_cast<BaseObject*>(node);
    switch (parameter) {
    case animatedMember::position:
        return object->SetRelPos(value.GetVector());
    case animatedMember::rotation:
        return object->SetRelRot(value.GetVector());
    case animatedMember::scale:
        return object->SetRelScale(value.GetVector(Vector(1)));
    }
}

void animate(BaseList2D* node, const BaseTime& time, Bool keepsEdits) {
    if (NodeAccess::rests(node)) return;
    forEachBelow(node, [&](BaseList2D* each) { animate(each, time, keepsEdits); });
    const auto& animation = NodeAccess::animation(node);
    if (!animation) return;
    for (AnimationTrack& track : animation->tracks) {
        const AnimationKey now{time, track.GetValue(time)};
        if (keepsEdits && track.shown == now) continue;
        track.shown = now;
        if (isEdited(node, track, time)) setAnimated(node, track.parameter, now.value);
    }
}

Int32 priorityOf(const BaseTag* tag) {
    const auto* priority = tag->GetDataInstance()->GetCustomData<PriorityData>(tagParam::tagPriority);
    return priority ? priority->GetPriorityValue(PriorityData::kPriority).GetInt32(kDefaultPriority) : kDefaultPriority;
}

void collectExpressions(BaseObject* first, PriorityList& list) {
    for (BaseObject* object = first; object; object = object->GetNext()) {
        if (NodeAccess::rests(object)) continue;
        if (ObjectData* data = object->GetObjectData()) data->AddToExecution(object, &list);
        for (BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext())
            if (tag->GetNodeData<TagData>()) list.Add(tag, priorityOf(tag));
        collectExpressions(object->GetDown(), list);
    }
}

void runExpressions(BaseDocument* document, BaseThread* thread) {
    PriorityList list;
    collectExpressions(document->GetFirstObject(), list);
    auto& entries = NodeAccess::entries(list);
    std::stable_sort(entries.begin(), entries.end(),
                     [](const auto& a, const auto& b) { return a.priority < b.priority; });
    for (const auto& entry : entries) {
        if (auto* tagData = entry.node->GetNodeData<TagData>()) {
            auto* tag = static_cast<BaseTag*>(entry.node);
            tagData->Execute(tag, document, tag->GetObject(), thread, entry.priority, entry.flags);
        } else if (auto* objectData = entry.node->GetNodeData<ObjectData>())
            objectData->Execute(static_cast<BaseObject*>(entry.node), document, thread, entry.priority, entry.flags);
    }
}

// The objects of a cache are the same ones after every rebuild, as far as their ids tell.
void nameCache(BaseList2D* node, UInt64 guid) {
    NodeAccess::setGuid(node, guid);
    UInt64 number = 0;
    for (BaseList2D* child = node->GetDown(); child; child = child->GetNext())
        nameCache(child, (guid ^ ++number) * 0x9e3779b97f4a7c15);
}

// What an object generates lies on its layer, unless it has one of its own.
void putOnLayer(BaseList2D* node, const BaseLink& layer) {
    if (!NodeAccess::layer(node).ForceGetLink()) NodeAccess::setLayer(node, layer);
    for (BaseList2D* child = node->GetDown(); child; child = child->GetNext()) putOnLayer(child, layer);
}

class CacheBuilder {
public:
    CacheBuilder(BaseDocument* document, BaseThread* thread) : help_(NodeAccess::hierarchyHelp(document, thread)) {}

    void BuildAll(BaseObject* first, Int32 info) {
        for (BaseObject* object = first; object; object = object->GetNext()) Build(object, info);
    }

private:
    HierarchyHelp help_;
    std::unordered_set<const BaseObject*> built_; // generators of this run

    void Build(BaseObject* object, Int32 info) {
        const Int32 type = object->GetType();
        const Bool input = consumes(type) && object->GetDataInstance()->GetBool(objectParam::enabled, true);
        const Int32 own = isAlwaysInput(type) ? Int32(infoFlag::usedByGenerator) : info;
        if (NodeAccess::rests(object) && object->GetInfo() == own) return;
        if (object->GetInfo() != own) NodeAccess::setInfo(object, own);
        BuildAll(object->GetDown(), input ? Int32(infoFlag::usedByGenerator) : info);
        if (ObjectData* data = object->GetObjectData())
            Generate(object, data);
        else if (object->IsDirty(dirty::dirtyData))
            object->Message(nodeMessage::MSG_UPDATE);
        NodeAccess::markSeen(object);
    }

    void Generate(BaseObject* object, ObjectData* data) {
        if (!built_.insert(object).second) return;
        BuildLinked(object);
        BaseObject* present = object->GetCache();
        BaseObject* result = data->GetVirtualObjects(object, &help_);
        if (result != present) {
            NodeList& cache = NodeAccess::cacheList(object);
            cache.Clear();
            if (result) {
                nameCache(result, object->GetGUID() ^ 1);
                if (const BaseLink& layer = NodeAccess::layer(object); layer.ForceGetLink()) putOnLayer(result, layer);
                cache.Insert(result, nullptr);
            } else
                NodeAccess::raiseOwner(&cache);
        }
        BuildAll(object->GetCache(), 0);
    }

    // A generator may read the caches of the objects that it links to.
    void BuildLinked(BaseObject* object) {
        NodeAccess::forEachLink(*object, [&](const BaseLink& link) {
            auto* linked = static_cast<BaseObject*>(link.GetLink(help_.GetDocument(), baseType::object));
            if (linked && linked != object)
                if (ObjectData* data = linked->GetObjectData()) Generate(linked, data);
        });
    }
};

// Takes the present state as seen. True: no later evaluation does anything here until something changes.
Bool settle(BaseList2D* node) {
    if (NodeAccess::rests(node)) return true;
    NodeAccess::markSeen(node);
    Bool rests = !node->GetNodeData() && !NodeAccess::animation(node);
    if (node->IsInstanceOf(baseType::object)) {
        const auto* object = static_cast<const BaseObject*>(node);
        rests &= !object->GetCache() && !object->GetDeformCache() && !isAlwaysInput(object->GetType());
    }
    forEachBelow(node, [&](BaseList2D* each) { rests &= settle(each); });
    NodeAccess::setResting(node, rests);
    return rests;
}

} // namespace

HierarchyHelp NodeAccess::hierarchyHelp(BaseDocument* document, BaseThread* thread) {
    HierarchyHelp help;
    help.document_ = document;
    help.thread_ = thread;
    return help;
}

Bool BaseDocument::ExecutePasses(BaseThread* thread, Bool animation, Bool expressions, Bool caches, Int32) {
    if (animation) {
        const BaseTime time = GetTime();
        animate(this, time, false);
    }
    if (expressions) runExpressions(this, thread);
    if (caches) {
        CacheBuilder(this, thread).BuildAll(GetFirstObject(), 0);
        settle(this);
    }
    return true;
}

void evaluateEdits(BaseDocument* document, BaseThread* thread, Int32 flags) {
    const BaseTime time = document->GetTime();
    animate(document, time, true);
    document->ExecutePasses(thread, false, true, true, flags);
}
