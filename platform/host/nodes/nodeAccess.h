// The inside of nodes, for the units that together make up the scene tree.
#pragma once

#include "c4d/document.h"
#include "c4d/object.h"
#include "c4d/tag.h"
#include "platform/host/nodes/registry.h"

// Links hold this instead of the node. It outlives the node and then reads as none.
struct NodeAnchor {
    std::atomic<BaseList2D*> node;
};

struct UniqueIds {
    std::vector<std::pair<Int32, MemoryBlock>> blocks;
};

constexpr Bool isCache(NodeListKind kind) {
    return kind == listCache || kind == listDeformCache;
}

struct NodeAccess {
    // ---- Life
    static BaseList2D* make(const NodeClass& nodeClass);      // none when the class refuses
    static BaseList2D* makePlain(const NodeClass& nodeClass); // without class object, name and defaults
    static BaseList2D* makeHostNode(Int32 type);              // of the host's own documents, objects and tags
    static BaseList2D* makeObject(Int32 type) { return new BaseObject(type); }
    static BaseList2D* makeTag(Int32 type) { return new BaseTag(type); }
    static void destroy(BaseList2D* node); // which is in no list
    static void discard(BaseList2D* node); // the same, unless undo holds it
    static void hold(BaseList2D* node) { ++node->undoHolds_; }
    static void release(BaseList2D* node); // the last one destroys a freed node
    static Bool isFreed(const BaseList2D* node);
    static void revive(BaseList2D* node) { node->freed_ = false; }
    // Into and out of a list, silently.
    static void link(NodeList& list, BaseList2D* node, BaseList2D* predecessor);
    static void unlink(BaseList2D* node);

    // ---- Content
    // Name, container, members, layer and animation: what undo brings back.
    static void copyState(const BaseList2D& source, BaseList2D& target);
    // Everything, with all lists; the copies are noted in `alias`. False when a class refuses.
    static Bool copyAll(const BaseList2D& source, BaseList2D& target, Int32 flags, AliasTrans& alias);
    static void forEachLink(BaseList2D& node, const std::function<void(BaseLink&)>& visit);

    static const std::shared_ptr<NodeAnchor>& anchor(const BaseList2D* node) { return node->anchor_; }
    static std::shared_ptr<NodeAnchor>& anchor(BaseLink& link) { return link.anchor_; }
    static NodeList* firstList(const BaseList2D* node) { return node->firstList_; }
    static NodeList* nextList(const NodeList* list) { return list->nextList_; }
    static const NodeClass* classOf(const C4DAtom* node) { return node->class_; }
    static std::unique_ptr<UniqueIds>& uniqueIds(BaseList2D* node) { return node->uniqueIds_; }
    static std::unique_ptr<Animation>& animation(BaseList2D* node) { return node->animation_; }
    static const BaseLink& layer(const BaseList2D* node) { return node->layer_; }
    static void setLayer(BaseList2D* node, const BaseLink& layer) { node->layer_ = layer; }
    static std::bitset<128>& nBits(BaseList2D* node) { return node->nBits_; }
    static void setInfo(BaseList2D* node, Int32 info) { node->info_ = info; }
    static void setGuid(BaseList2D* node, UInt64 guid) { node->guid_ = guid; }
    static void write(const BaseList2D* node, SceneWriter& writer) { node->WriteMembers(writer); }
    static Bool read(BaseList2D* node, SceneReader& reader, std::string_view keyword) {
        return node->ReadMember(reader, keyword);
    }

    // ---- Change counts
    // A change of the node's own kinds, and of others below it; with all that follows for the nodes above.
    static void raise(BaseList2D* node, Int32 own, Int32 below = 0);
    static void raiseOwner(NodeList* list); // something came, went or moved in the list
    static Int32 ownerChange(NodeListKind kind);
    static void startCounts(C4DAtom* node);   // above those of every node that it could be taken for
    static void outgrow(const C4DAtom* node); // nodes made from now on start above this one
    static void markSeen(C4DAtom* node);
    // Since the last evaluation neither the node nor anything below it has changed, and nothing there acts by itself.
    static Bool rests(const C4DAtom* node) { return node->rests_.load(std::memory_order_relaxed); }
    static void setResting(C4DAtom* node, Bool on) { node->rests_.store(on, std::memory_order_relaxed); }

    // ---- Objects
    static NodeList& cacheList(BaseObject* object) { return object->cache_; }
    static NodeList& deformCacheList(BaseObject* object) { return object->deformCache_; }
    static Bool inCache(const BaseList2D* node);
    static std::vector<Vector>& points(PointObject* object) { return object->points_.Write(); }
    static std::vector<Polygon>& polygons(PolygonObject* object) { return object->polygons_.Write(); }
    static std::vector<Segment>& segments(LineObject* object) { return object->segments_.Write(); }
    template <class Tag>
    static auto& values(Tag* tag) {
        return tag->values_.Write();
    }
    static HierarchyHelp hierarchyHelp(BaseDocument* document, BaseThread* thread);
    static std::vector<PriorityList::Entry>& entries(PriorityList& list) { return list.entries_; }

    // ---- Documents
    static DocumentData& own(const BaseDocument* document) { return *document->own_; }
    static void setNeighbours(BaseDocument* document, BaseDocument* pred, BaseDocument* next);
};

// What lies directly below a node and is saved with it: no caches. The visited node may go.
template <class Visit>
void forEachBelow(BaseList2D* node, const Visit& visit) {
    for (NodeList* list = NodeAccess::firstList(node); list; list = NodeAccess::nextList(list))
        if (!isCache(list->GetKind()))
            for (BaseList2D *each = list->GetFirst(), *next; each; each = next) {
                next = each->GetNext();
                visit(each);
            }
}

// ---- Services of neighbouring units

void writeHostDefaults(BaseList2D* node);        // what a new object or tag of the host starts with
void writeDescriptionDefaults(BaseList2D* node); // the defaults that the node's description states
