// Copies of nodes with all below them, and the links among the copies.
#include "c4d/animation.h"
#include "c4d/customData.h"
#include "c4d/nodeData.h"
#include "platform/host/nodes/nodeAccess.h"

namespace {

void forEachLinkIn(BaseContainer& container, const std::function<void(BaseLink&)>& visit) {
    for (Int32 i = 0; i < container.GetCount(); ++i) {
        GeData& value = *container.GetIndexData(i);
        if (BaseLink* link = value.GetBaseLink())
            visit(*link);
        else if (BaseContainer* inner = value.GetContainer())
            forEachLinkIn(*inner, visit);
        else if (CustomData* custom = value.GetCustomData())
            custom->ForEachLink(visit);
    }
}

} // namespace

void NodeAccess::forEachLink(BaseList2D& node, const std::function<void(BaseLink&)>& visit) {
    forEachLinkIn(node.data_, visit);
    visit(node.layer_);
    node.ForEachOwnLink(visit);
    if (!node.animation_) return;
    for (AnimationTrack& track : node.animation_->tracks)
        for (AnimationKey& key : track.keys)
            if (BaseLink* link = key.value.GetBaseLink()) visit(*link);
}

void NodeAccess::copyState(const BaseList2D& source, BaseList2D& target) {
    target.name_ = source.name_;
    target.data_ = source.data_;
    target.layer_ = source.layer_;
    target.animation_ = source.animation_ ? std::make_unique<Animation>(*source.animation_) : nullptr;
    target.CopyMembers(source);
}

Bool NodeAccess::copyAll(const BaseList2D& source, BaseList2D& target, Int32 flags, AliasTrans& alias) {
    copyState(source, target);
    target.nBits_ = source.nBits_;
    target.bits_ = source.bits_.load();
    target.info_ = source.info_;
    target.guid_ = source.guid_;
    target.uniqueIds_ = source.uniqueIds_ ? std::make_unique<UniqueIds>(*source.uniqueIds_) : nullptr;
    alias.copies_[&source] = &target;

    NodeList* to = target.firstList_;
    for (const NodeList* from = source.firstList_; from && to; from = from->nextList_, to = to->nextList_) {
        to->Clear();
        for (const BaseList2D* each = from->first_; each; each = each->next_)
            if (BaseList2D* copy = make(*each->class_)) {
                link(*to, copy, to->last_);
                copyAll(*each, *copy, flags, alias);
            }
    }

    outgrow(&source);
    startCounts(&target);
    if (!source.IsDirty(dirty::dirtyAll)) markSeen(&target); // its caches came along
    return !source.nodeData_ || !target.nodeData_ ||
           source.nodeData_->CopyTo(target.nodeData_, const_cast<BaseList2D*>(&source), &target, flags, &alias);
}

BaseList2D* BaseList2D::GetClone(Int32 flags, AliasTrans* alias) const {
    BaseList2D* copy = NodeAccess::make(*NodeAccess::classOf(this));
    if (copy && !CopyTo(copy, flags, alias)) Free(copy);
    return copy;
}

Bool BaseList2D::CopyTo(BaseList2D* target, Int32 flags, AliasTrans* alias) const {
    if (!target || target == this || target->GetType() != GetType()) return false;
    AliasTrans own;
    const Bool copied = NodeAccess::copyAll(*this, *target, flags, alias ? *alias : own);
    if (!alias) own.TranslateLinks();
    NodeAccess::raise(target, dirty::dirtyAll);
    return copied;
}

Bool AliasTrans::Init(const BaseDocument*) {
    copies_.clear();
    return true;
}

void AliasTrans::TranslateLinks() {
    for (const auto& [source, copy] : copies_)
        NodeAccess::forEachLink(*copy, [this](BaseLink& link) {
            const auto found = copies_.find(link.ForceGetLink());
            if (found != copies_.end()) link.SetLink(found->second);
        });
}
