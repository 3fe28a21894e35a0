/*
 * Keeps what nodes were like before a change and puts it back on undo or redo. AddUndo has to come
 * before a change or move, since it records a NodeState from the node as it is then; UndoSteps
 * gathers such entries into steps. Swap takes the newest step, records the present state of its
 * nodes for the opposite stack and then restores, so one path serves both directions. States hold
 * their nodes, so that the recorded pointers stay usable while the steps last.
 */
#include "platform/host/documents/undo.h"

#include "c4d/messages.h"
#include "platform/host/documents/documentData.h"
#include "platform/host/nodes/nodeAccess.h"

#include <algorithm>
#include <atomic>

namespace {

constexpr std::size_t kMaxSteps = 100;

std::atomic<UInt64> hostCalls{0}; // top-level ones
thread_local UInt64 ownCall = 0;  // renders call plug-ins from other threads
thread_local Int32 callDepth = 0;

} // namespace

namespace {

// Undo leaves a document's view and selection as they are.
void copyContent(BaseList2D& source, BaseList2D& target) {
    if (source.GetType() == baseType::document)
        *target.GetDataInstance() = *source.GetDataInstance();
    else
        NodeAccess::copyState(source, target);
}

} // namespace

// What a node was like. The node itself comes back with its address, so only its content is copied.
struct NodeState {
    BaseList2D* node;
    BaseList2D* former = nullptr; // holds the content; none: only the place was recorded

    Bool hasPlace = false;
    NodeList* list = nullptr; // none: the node was nowhere
    BaseList2D* predecessor = nullptr;
    Bool freed = false;

    struct Members {
        NodeList* list;
        std::vector<std::unique_ptr<NodeState>> nodes;
    };
    std::vector<Members> lists;
    std::vector<std::unique_ptr<NodeState>> elsewhere; // nodes that the opposite state brings back from other places

    explicit NodeState(BaseList2D* node) : node(node) { NodeAccess::hold(node); }
    // Releases what the constructor and RecordPlace held. HeldOwner finds the owner through list,
    // so list must not change in between.
    ~NodeState() {
        elsewhere.clear();
        lists.clear();
        if (former) NodeAccess::destroy(former);
        if (predecessor) NodeAccess::release(predecessor);
        if (BaseList2D* owner = HeldOwner()) NodeAccess::release(owner);
        NodeAccess::release(node);
    }

    void RecordPlace() {
        hasPlace = true;
        freed = NodeAccess::isFreed(node);
        list = node->GetList();
        predecessor = node->GetPred();
        if (BaseList2D* owner = HeldOwner()) NodeAccess::hold(owner);
        if (predecessor) NodeAccess::hold(predecessor);
    }

    void RecordContent(Bool children) {
        former = NodeAccess::makePlain(*NodeAccess::classOf(node));
        copyContent(*node, *former);
        const Bool isDocument = node->GetType() == baseType::document; // its lists have entries of their own
        for (NodeList* each = NodeAccess::firstList(node); each; each = NodeAccess::nextList(each)) {
            const NodeListKind kind = each->GetKind();
            // Skipped lists get no entry in lists, so Restore leaves them alone. A list that is
            // empty still gets one, which lets Restore empty it again.
            if (isCache(kind) || (kind == listChildren && !children) || (isDocument && kind != listShaders)) continue;
            Members& members = lists.emplace_back(each);
            for (BaseList2D* below = each->GetFirst(); below; below = below->GetNext()) {
                members.nodes.push_back(std::make_unique<NodeState>(below));
                members.nodes.back()->RecordContent(true);
            }
        }
    }

    // The present state, as far as this one would change it.
    std::unique_ptr<NodeState> RecordPresent() const {
        auto present = std::make_unique<NodeState>(node);
        if (hasPlace) present->RecordPlace();
        if (former)
            present->RecordContent(std::any_of(lists.begin(), lists.end(), [](const Members& members) {
                return members.list->GetKind() == listChildren;
            }));
        RecordStrayed(*present);
        return present;
    }

    void Restore() {
        if (hasPlace) RestorePlace();
        if (!former) return;
        copyContent(*former, *node);
        NodeAccess::raise(node, dirty::dirtyData | dirty::dirtyMatrix);
        for (const Members& members : lists) RestoreMembers(members);
        for (const auto& state : elsewhere) state->Restore();
    }

private:
    void RecordStrayed(NodeState& present) const {
        // If a child went from A to B after A was recorded, undo puts it back below A. Redo must
        // know that it was below B, which A's present lists cannot tell, so its place and content
        // are recorded separately.
        for (const Members& members : lists)
            for (const auto& state : members.nodes) {
                if (state->node->GetList() != members.list) {
                    present.elsewhere.push_back(std::make_unique<NodeState>(state->node));
                    present.elsewhere.back()->RecordPlace();
                    present.elsewhere.back()->RecordContent(true);
                }
                state->RecordStrayed(present);
            }
    }

    BaseList2D* HeldOwner() const { // a document outlives its steps by itself
        BaseList2D* owner = list ? list->GetOwner() : nullptr;
        return owner && owner->GetType() != baseType::document ? owner : nullptr;
    }

    void RestorePlace() {
        // Undo of a new node ends here: it is taken out but not discarded, as freed is false, and
        // the opposite state recorded just before holds it and its place for redo.
        if (!list) {
            node->Remove();
            if (freed) NodeAccess::discard(node);
        } else if (node->GetList() != list || node->GetPred() != predecessor) {
            NodeAccess::revive(node);
            list->Insert(node, predecessor);
        }
    }

    static void RestoreMembers(const Members& members) {
        const auto inPlace = [&] {
            const BaseList2D* present = members.list->GetFirst();
            for (const auto& state : members.nodes) {
                // Running out of present members also ends here, as a recorded node is never null;
                // extra ones at the end are caught by the last test.
                if (state->node != present) return false;
                present = present->GetNext();
            }
            return !present;
        };
        if (!inPlace()) {
            std::unordered_set<const BaseList2D*> recorded;
            for (const auto& state : members.nodes) recorded.insert(state->node);
            for (BaseList2D *each = members.list->GetFirst(), *next; each; each = next) {
                next = each->GetNext();
                if (!recorded.count(each)) each->Remove();
            }
            // With A, B, C recorded and C, X, A present, X is already gone and appending in
            // recorded order gives A, B, C. This relies on Append moving a node that is still in
            // the list.
            for (const auto& state : members.nodes) {
                NodeAccess::revive(state->node);
                members.list->Append(state->node);
            }
        }
        for (const auto& state : members.nodes) state->Restore();
    }
};

// ---- Steps

HostCall::HostCall() {
    // Only the outermost call draws a number; calls nested in it share it, so their entries can
    // join the same step.
    if (callDepth++ == 0) ownCall = ++hostCalls;
}
HostCall::~HostCall() {
    --callDepth;
}
UInt64 HostCall::Current() {
    return callDepth ? ownCall : 0;
}

UndoSteps::UndoSteps() = default;
UndoSteps::~UndoSteps() {
    Clear();
}

void UndoSteps::Clear() {
    undone_.clear();
    while (!done_.empty()) done_.pop_back(); // the newest first: it may hold what older ones free
    open_ = 0;
}

void UndoSteps::Start() {
    // Starts may be nested. No step is made yet: the first Add does that, so a Start and End
    // without entries leave nothing to undo.
    if (open_++ == 0) fresh_ = true;
}

void UndoSteps::End() {
    if (open_ > 0) --open_;
}

void UndoSteps::Add(UndoEntry entry) {
    undone_.clear();
    const UInt64 call = HostCall::Current();
    // An open step takes further entries after its first. With none open, the last step takes them
    // if it belongs to the same host call: Start, Add, End, Add in one call make one step. Outside
    // calls the number is 0, which never joins.
    const Bool joins = open_ ? !fresh_ : call && !done_.empty() && done_.back().hostCall == call;
    if (!joins || done_.empty()) done_.emplace_back();
    fresh_ = false;
    done_.back().hostCall = call;
    done_.back().entries.push_back(std::move(entry));
    if (done_.size() > kMaxSteps) done_.pop_front();
}

const std::vector<UndoEntry>& UndoSteps::Last() const {
    static const std::vector<UndoEntry> kNone;
    return done_.empty() || (open_ && fresh_) ? kNone : done_.back().entries;
}

Bool UndoSteps::Swap(Bool undo) {
    open_ = 0;
    std::deque<RecordedStep>&from = undo ? done_ : undone_, &to = undo ? undone_ : done_;
    if (from.empty()) return false;
    // The opposite step keeps host call 0, so entries added later cannot join a step that has been
    // swapped.
    RecordedStep step = std::move(from.back()), opposite;
    from.pop_back();
    // The newest change goes first, and each state is recorded just before it is overwritten.
    // Entries a, b are restored as b, a and stored in that order, so the way back runs a, b.
    for (auto entry = step.entries.rbegin(); entry != step.entries.rend(); ++entry) {
        opposite.entries.push_back({entry->type, entry->state->RecordPresent()});
        entry->state->Restore();
    }
    to.push_back(std::move(opposite));
    return true;
}

// ---- The document's side

Bool BaseDocument::StartUndo() {
    own_->undo.Start();
    return true;
}

Bool BaseDocument::EndUndo() {
    own_->undo.End();
    return true;
}

Bool BaseDocument::AddUndo(Int32 type, BaseList2D* node) {
    if (!node || (type != undo::UNDOTYPE_NEW && node->GetDocument() != this)) return false;
    auto state = std::make_unique<NodeState>(node);
    switch (type) {
    case undo::UNDOTYPE_CHANGE:
    case undo::UNDOTYPE_DELETE:
        state->RecordPlace();
        state->RecordContent(true);
        break;
    case undo::changeAlone:
    case undo::UNDOTYPE_CHANGE_SMALL:
        // Objects leave their children out here; other nodes bring them along.
        state->RecordContent(!node->IsInstanceOf(baseType::object));
        break;
    case undo::UNDOTYPE_NEW:
        state->hasPlace = true; // it was nowhere
        break;
    case undo::move:
        state->RecordPlace();
        break;
    default:
        return false;
    }
    own_->undo.Add({type, std::move(state)});
    return true;
}

// The first match is the earliest recorded in the step. The copy belongs to its entry, and is null
// where only the place was recorded.
BaseList2D* BaseDocument::FindUndoCopy(const BaseList2D* node, Int32 type) const {
    for (const UndoEntry& entry : own_->undo.Last())
        if (entry.type == type && entry.state->node == node) return entry.state->former;
    return nullptr;
}

Bool BaseDocument::HasUndo() const {
    return own_->undo.Has(true);
}

Bool BaseDocument::HasRedo() const {
    return own_->undo.Has(false);
}

Bool BaseDocument::SwapState(Bool undo) {
    // The hooks hear of the swap only after the nodes are restored, and not at all when there was
    // no step.
    if (!own_->undo.Swap(undo)) return false;
    DocumentInfoData info{undo ? documentInfo::infoRefresh1013 : documentInfo::infoRefresh1014, this};
    for (BaseList2D* hook : own_->sceneHooks) hook->Message(nodeMessage::MSG_DOCUMENTINFO, &info);
    EventAdd();
    return true;
}

Bool BaseDocument::DoUndo() {
    return SwapState(true);
}

Bool BaseDocument::DoRedo() {
    return SwapState(false);
}
