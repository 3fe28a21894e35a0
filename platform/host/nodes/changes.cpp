// Change counts. They only grow, and callers compare sums of them.
#include "platform/host/nodes/nodeAccess.h"

#include <algorithm>

namespace {

// A finished preview allows for a sum of own and hierarchy count that has grown by 2 without an edit, so an edit must
// weigh more.
constexpr Int32 kStep = 2;

std::atomic<Int32> firstCount = 1; // of the next new node

template <class Counts>
void add(Counts& counts, Int32 flags) {
    for (std::size_t i = 0; i < std::size(kChangeKinds); ++i)
        if (flags & kChangeKinds[i]) counts[i].fetch_add(kStep, std::memory_order_relaxed);
}

} // namespace

void C4DAtom::SetDirty(Int32 flags) {
    if (flags != dirty::dirtyAll && flags & dirty::dirtyChildren) flags |= dirty::dirtyData;
    NodeAccess::raise(static_cast<BaseList2D*>(this), flags);
}

Bool C4DAtom::IsDirty(Int32 flags) const {
    for (std::size_t i = 0; i < std::size(kChangeKinds); ++i)
        if (flags & kChangeKinds[i] && changes_[i].load(std::memory_order_relaxed) != seen_[i]) return true;
    return false;
}

void NodeAccess::raise(BaseList2D* node, Int32 own, Int32 tree) {
    while (node) {
        setResting(node, false);
        const Bool isTag = node->class_ && node->class_->baseType == baseType::tag;
        if (isTag && own) own |= dirty::dirtyCache;
        add(node->changes_, own);
        // In the hierarchy the cache kind speaks of tags alone.
        tree |= isTag ? own : own & ~dirty::dirtyCache;
        add(node->treeChanges_, tree);

        NodeList* list = node->list_;
        if (!list || isCache(list->kind_)) return;
        own = ownerChange(list->kind_);
        node = list->owner_;
    }
}

Int32 NodeAccess::ownerChange(NodeListKind kind) {
    switch (kind) {
    case listShaders:
        return dirty::dirtyData;
    case listTags:
        return 0;
    case listCache:
    case listDeformCache:
        return dirty::dirtyCache;
    default:
        return dirty::dirtyChildren;
    }
}

void NodeAccess::raiseOwner(NodeList* list) {
    raise(list->owner_, ownerChange(list->kind_), list->kind_ == listTags ? dirty::dirtyTags | dirty::dirtyData : 0);
}

void NodeAccess::startCounts(C4DAtom* node) {
    const Int32 start = firstCount.load(std::memory_order_relaxed);
    for (auto* counts : {node->changes_, node->treeChanges_})
        for (std::size_t i = 0; i < std::size(kChangeKinds); ++i) counts[i].store(start, std::memory_order_relaxed);
    std::fill(std::begin(node->seen_), std::end(node->seen_), start - 1); // never evaluated
    setResting(node, false);
}

void NodeAccess::outgrow(const C4DAtom* node) {
    Int32 highest = 0;
    for (const auto* counts : {node->changes_, node->treeChanges_})
        for (std::size_t i = 0; i < std::size(kChangeKinds); ++i)
            highest = std::max(highest, counts[i].load(std::memory_order_relaxed));
    Int32 next = firstCount.load(std::memory_order_relaxed);
    while (next <= highest && !firstCount.compare_exchange_weak(next, highest + 1, std::memory_order_relaxed)) {
    }
}

void NodeAccess::markSeen(C4DAtom* node) {
    for (std::size_t i = 0; i < std::size(kChangeKinds); ++i)
        node->seen_[i] = node->changes_[i].load(std::memory_order_relaxed);
}

Bool NodeAccess::inCache(const BaseList2D* node) {
    for (; node && node->list_; node = node->list_->owner_)
        if (isCache(node->list_->kind_)) return true;
    return false;
}
