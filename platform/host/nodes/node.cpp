/*
 * Builds, links, edits and destroys the nodes of a scene tree. Creation runs through
 * NodeAccess::make, which fills in defaults before the node's NodeData sees it. Parameters and
 * messages go to that NodeData first and fall back to the node's own data_ and HandleMessage.
 * Nodes hang in the NodeLists of their owners, so the way up through list_ leads to the document.
 * A freed node lives on while undo steps hold it, and links, which read their target through its
 * anchor, then find nothing.
 */
#include "c4d/node.h"

#include "c4d/animation.h"
#include "c4d/nodeData.h"
#include "c4d/shader.h"
#include "platform/host/documents/documentData.h"
#include "platform/host/nodes/nodeAccess.h"
#include "platform/host/nodes/registry.h"

#include <algorithm>

namespace {

struct PlainNode : BaseList2D { // a scene hook's
    explicit PlainNode(Int32 type) : BaseList2D(type) {}
};

// Well spread, and the same in every run.
UInt64 newGuid() {
    static std::atomic<UInt64> made = 0;
    // Multiplying by an odd number and folding a shifted copy back in are both reversible modulo
    // 2^64, so different counts never give the same result. The count starts at 1, as 0 would come
    // out as 0.
    UInt64 z = ++made * 0x9e3779b97f4a7c15;
    z = (z ^ z >> 30) * 0xbf58476d1ce4e5b9;
    return z ^ z >> 31;
}

// The texture tag has two entries for its camera, and callers read either.
Int32 twinOf(Int32 type, Int32 id) {
    // 0 stands for no twin, which SetParameter tests for.
    if (type != tagType::texture) return 0;
    if (id == textureTagParam::camera) return textureTagParam::cameraLink;
    return id == textureTagParam::cameraLink ? Int32(textureTagParam::camera) : 0;
}

} // namespace

// ---- Parameters and messages

Bool C4DAtom::IsInstanceOf(Int32 type) const {
    // Otherwise climbs the registered base types. A type whose class isn't registered ends the
    // climb, as does a base of 0.
    if (type == type_ || type == baseType::node) return true;
    for (const NodeClass* each = class_; each; each = findNodeClass(each->baseType)) {
        if (each->baseType == type) return true;
        if (each->baseType == baseType::node || each->baseType == 0) return false;
    }
    return false;
}

String C4DAtom::GetTypeName() const {
    return class_ ? class_->name : String();
}

Bool C4DAtom::GetParameter(const DescID& id, GeData& value, Int32 flags) const {
    // The class may look at its node, but reading changes nothing.
    auto* node = const_cast<BaseList2D*>(static_cast<const BaseList2D*>(this));
    // The bit is cleared first, so that one left in the caller's flags can't pass for the answer
    // of the class.
    Int32 handled = flags & ~parameterFlag::parameterHandled;
    if (node->nodeData_ && !node->nodeData_->GetDParameter(node, id, value, handled)) return false;
    if (handled & parameterFlag::parameterHandled) return true;
    // Only ids of one level are looked up here; a deeper one that the class hasn't handled fails.
    const GeData* stored = id.GetDepth() == 1 ? node->data_.GetDataPointer(id.GetId()) : nullptr;
    if (!stored) return false;
    value = *stored;
    return true;
}

Bool C4DAtom::SetParameter(const DescID& id, const GeData& value, Int32 flags) {
    auto* node = static_cast<BaseList2D*>(this);
    Int32 handled = flags & ~parameterFlag::parameterHandled;
    if (node->nodeData_ && !node->nodeData_->SetDParameter(node, id, value, handled)) return false;
    if (!(handled & parameterFlag::parameterHandled)) {
        if (!node->data_.SetParameter(id, value)) return false;
        // Written straight into the data, not through SetParameter, so the two entries don't set
        // each other in turn. A value that the class handled itself gets no twin here.
        if (const Int32 twin = twinOf(type_, id.GetId())) node->data_.SetData(twin, value);
    }
    SetDirty(dirty::dirtyData);
    return true;
}

Bool C4DAtom::Message(Int32 type, void* data) {
    auto* node = static_cast<BaseList2D*>(this);
    // A node without NodeData may have a registered answer for data requests, which then replaces
    // HandleMessage. In other cases HandleMessage gets the message only if NodeData is absent or
    // returned false.
    if (type == nodeMessage::dataRequest && !node->nodeData_ && data) {
        if (const auto* answer = findDataAnswer(node)) return (*answer)(*static_cast<DataRequest*>(data));
    }
    return (node->nodeData_ && node->nodeData_->Message(node, type, data)) || node->HandleMessage(type, data);
}

// ---- Lists

NodeList::NodeList(BaseList2D* owner, NodeListKind kind) : owner_(owner), kind_(kind) {
    // Hooks the list onto the end of its owner's chain, so the chain keeps the order in which the
    // lists were constructed.
    NodeList** last = &owner->firstList_;
    while (*last) last = &(*last)->nextList_;
    *last = this;
}

// Takes the node out of its old place first. No predecessor means the front, and one from another
// list means the end.
void NodeList::Insert(BaseList2D* node, BaseList2D* predecessor) {
    if (!node || node == predecessor) return;
    for (const BaseList2D* above = owner_; above; above = above->GetOwner())
        if (above == node) return; // nothing lies below itself
    if (node->list_ || node->keeper_) node->Remove();
    // Remove may just have handed the node to its old document, or an earlier removal did. The
    // list owns it now, so that entry must go.
    if (node->keeper_) documentKeeps(node->keeper_).erase(node);
    node->keeper_ = nullptr;

    // Decided after the removal, so the neighbours are current: moving A behind C in A B C links
    // it into B C and gives B C A.
    NodeAccess::link(*this, node, predecessor && predecessor->list_ != this ? last_ : predecessor);
    NodeAccess::raiseOwner(this);
}

void NodeList::Clear() {
    while (BaseList2D* node = first_) {
        // Unlinked before it is discarded, because a node held by undo survives discard and would
        // otherwise stay first_ and keep the loop running.
        NodeAccess::unlink(node);
        NodeAccess::discard(node);
    }
}

// Expects a node that is in no list, and a predecessor that is null or in this very list.
void NodeAccess::link(NodeList& list, BaseList2D* node, BaseList2D* predecessor) {
    BaseList2D* next = predecessor ? predecessor->next_ : list.first_;
    node->list_ = &list;
    node->pred_ = predecessor;
    node->next_ = next;
    (predecessor ? predecessor->next_ : list.first_) = node;
    (next ? next->pred_ : list.last_) = node;
}

void NodeAccess::unlink(BaseList2D* node) {
    NodeList* list = node->list_;
    if (!list) return;
    (node->pred_ ? node->pred_->next_ : list->first_) = node->next_;
    (node->next_ ? node->next_->pred_ : list->last_) = node->pred_;
    node->list_ = nullptr;
    node->next_ = node->pred_ = nullptr;
}

BaseDocument* GeListNode::GetDocument() const {
    const GeListNode* top = this;
    while (top->list_) top = top->list_->owner_;
    // A document returns itself; a node whose topmost owner is something else gets null.
    return top->GetType() == baseType::document ? static_cast<BaseDocument*>(const_cast<GeListNode*>(top)) : nullptr;
}

BaseList2D* GeListNode::GetUp() const {
    // A node in another kind of list has an owner but no parent.
    return list_ && list_->kind_ == listChildren ? list_->owner_ : nullptr;
}

BaseList2D* GeListNode::GetDownLast() const {
    return static_cast<const BaseList2D*>(this)->children_.last_;
}

void GeListNode::InsertUnder(BaseList2D* parent) {
    if (parent) parent->children_.Insert(static_cast<BaseList2D*>(this), nullptr);
}

void GeListNode::InsertUnderLast(BaseList2D* parent) {
    if (parent) parent->children_.Append(static_cast<BaseList2D*>(this));
}

void GeListNode::InsertAfter(BaseList2D* node) {
    if (node && node->list_) node->list_->Insert(static_cast<BaseList2D*>(this), node);
}

void GeListNode::InsertBefore(BaseList2D* node) {
    // The predecessor of the first node is null, which Insert takes as the front. If this node
    // already stands right before the other, it is its own predecessor and Insert leaves it there.
    if (node && node != this && node->list_) node->list_->Insert(static_cast<BaseList2D*>(this), node->pred_);
}

void GeListNode::Remove() {
    NodeList* list = list_;
    if (!list) return;
    auto* node = static_cast<BaseList2D*>(this);
    // Must be found before unlinking, which cuts the way up.
    BaseDocument* document = GetDocument();
    NodeAccess::outgrow(node);
    NodeAccess::unlink(node);
    // The document keeps track of the removed node until Insert or destroy strikes it out.
    if (document) documentKeeps(node->keeper_ = document).insert(node);
    NodeAccess::raiseOwner(list);
}

// ---- Life

BaseList2D::BaseList2D(Int32 type) : GeListNode(type), guid_(newGuid()), anchor_(std::make_shared<NodeAnchor>(this)) {}

BaseList2D::~BaseList2D() {
    // Links go through the anchor, so from here on they read null instead of a dead node.
    anchor_->node = nullptr;
}

BaseList2D* NodeAccess::makePlain(const NodeClass& nodeClass) {
    // The nearest class up the base types that has a maker builds the node, but under the type
    // number asked for.
    const NodeClass* maker = &nodeClass;
    while (maker && !maker->make) maker = findNodeClass(maker->baseType);
    BaseList2D* node = maker ? maker->make(nodeClass.type) : new PlainNode(nodeClass.type);
    node->class_ = &nodeClass;
    startCounts(node);
    return node;
}

BaseList2D* NodeAccess::make(const NodeClass& nodeClass) {
    BaseList2D* node = makePlain(nodeClass);
    node->name_ = nodeClass.name;
    // Defaults come before Init, so Init can read and override them.
    writeHostDefaults(node);
    writeDescriptionDefaults(node);
    if (!nodeClass.allocate) return node;
    node->nodeData_ = nodeClass.allocate();
    if (node->nodeData_) {
        attachNodeData(node->nodeData_, node);
        if (node->nodeData_->Init(node)) return node;
    }
    // Reached when allocate gave nothing or Init refused; in the latter case destroy still calls
    // Free on the NodeData.
    destroy(node);
    return nullptr;
}

BaseList2D* BaseList2D::Alloc(Int32 type) {
    const NodeClass* nodeClass = findNodeClass(type);
    if (!nodeClass) return nullptr;
    BaseList2D* node = NodeAccess::make(*nodeClass);
    if (node) NodeAccess::outgrow(node);
    return node;
}

void BaseList2D::FreeNode(BaseList2D* node) {
    if (!node || node->freed_) return;
    if (node->GetType() == baseType::document) {
        auto* document = static_cast<BaseDocument*>(node);
        closeIfOpen(document);
        // Has to precede discard, which would only mark the document while holds remain.
        NodeAccess::own(document).undo.Clear(); // its own steps may hold it
    }
    node->Remove();
    NodeAccess::discard(node);
}

void NodeAccess::discard(BaseList2D* node) {
    // With two holds the node is only marked here; the first release leaves one, the second
    // destroys it.
    if (node->undoHolds_ > 0)
        node->freed_ = true;
    else
        destroy(node);
}

void NodeAccess::release(BaseList2D* node) {
    // A node that was never freed outlives its last hold.
    if (--node->undoHolds_ == 0 && node->freed_) destroy(node);
}

Bool NodeAccess::isFreed(const BaseList2D* node) {
    // Owners count too, since what hangs below a freed but held node is still linked there and
    // carries no mark itself.
    for (; node; node = node->GetOwner())
        if (node->freed_) return true;
    return false;
}

void NodeAccess::destroy(BaseList2D* node) {
    outgrow(node);
    if (node->keeper_) documentKeeps(node->keeper_).erase(node);
    if (NodeData* data = node->nodeData_) {
        // Free gets a node that is still whole; the pointer is cleared before the NodeData is
        // deleted, so nothing reaches it through the node afterwards.
        data->Free(node);
        node->nodeData_ = nullptr;
        delete data;
    }
    delete node;
}

// ---- Content of BaseList2D

void BaseList2D::SetName(const String& name) {
    if (name == name_) return;
    name_ = name;
    SetDirty(dirty::dirtyData);
}

void BaseList2D::SetData(const BaseContainer& data, Bool add) {
    if (add)
        data_.Merge(data);
    else
        data_ = data;
}

Bool BaseList2D::FindUniqueID(Int32 application, const Char*& block, Int64& length) const {
    if (uniqueIds_)
        for (const auto& [owner, bytes] : uniqueIds_->blocks)
            if (owner == application) {
                // Points into the node's own copy, so it holds only until that block is replaced
                // or the node goes. Without a match both outputs stay as they were.
                block = static_cast<const Char*>(bytes.GetData());
                length = bytes.GetLength();
                return true;
            }
    return false;
}

void BaseList2D::AddUniqueID(Int32 application, const void* block, Int64 length) {
    MemoryBlock copy(AllocMem(length), length);
    std::copy_n(static_cast<const Char*>(block), copy.GetLength(), static_cast<Char*>(copy.GetData()));
    if (!uniqueIds_) uniqueIds_ = std::make_unique<UniqueIds>();
    // A second block for the same application replaces the first, so there is at most one for
    // each.
    for (auto& [owner, bytes] : uniqueIds_->blocks)
        if (owner == application) return void(bytes = std::move(copy));
    uniqueIds_->blocks.emplace_back(application, std::move(copy));
}

void BaseList2D::ChangeNBit(Int32 number, Int32 mode) {
    // Any mode but 1 clears the bit, and numbers out of range are ignored.
    if (number >= 0 && number < Int32(nBits_.size())) nBits_[number] = mode == 1;
}

LayerObject* BaseList2D::GetLayerObject(const BaseDocument* document) const {
    if (!layer_.ForceGetLink()) return nullptr; // as most have none, without a way up to the document
    // Asking for the layer type is what makes the cast valid. For a node outside any document the
    // document is null, and GetLink then accepts a layer from anywhere.
    return static_cast<LayerObject*>(layer_.GetLink(document ? document : GetDocument(), baseType::layer));
}

void BaseList2D::SetLayerObject(LayerObject* layer) {
    layer_.SetLink(layer);
    SetDirty(dirty::dirtyData);
}

BaseShader* BaseList2D::GetFirstShader() const {
    return static_cast<BaseShader*>(shaders_.GetFirst());
}

void BaseList2D::InsertShader(BaseShader* shader, BaseShader* predecessor) {
    shaders_.Insert(shader, predecessor);
}

// ---- Links

void BaseLink::SetLink(const BaseList2D* target) {
    if (target)
        anchor_ = NodeAccess::anchor(target);
    else
        anchor_.reset();
}

BaseList2D* BaseLink::ForceGetLink() const {
    BaseList2D* node = anchor_ ? anchor_->node.load(std::memory_order_acquire) : nullptr;
    return node && !NodeAccess::isFreed(node) ? node : nullptr;
}

BaseList2D* BaseLink::GetLink(const BaseDocument* document, Int32 instanceOf) const {
    BaseList2D* node = ForceGetLink();
    if (!node || (instanceOf && !node->IsInstanceOf(instanceOf))) return nullptr;
    // A target taken out of its document has none, so asking with that document gives null though
    // ForceGetLink still finds it; once reinserted, it is found again.
    const Bool anywhere = !document || node->GetType() == baseType::document;
    return anywhere || node->GetDocument() == document ? node : nullptr;
}

// ---- Layers

namespace {
enum : Int32 { layerRender = 1, layerView, layerManager, layerLocked, layerColor };
}

LayerObject* LayerObject::Alloc() {
    return NodeOf::Alloc(baseType::layer);
}

LayerData LayerObject::GetLayerData() const {
    const BaseContainer& data = *GetDataInstance();
    // Supplies the value for each entry that the container lacks.
    const LayerData preset;
    return {data.GetBool(layerRender, preset.render), data.GetBool(layerView, preset.view),
            data.GetBool(layerManager, preset.manager), data.GetBool(layerLocked, preset.locked),
            data.GetVector(layerColor, preset.color)};
}

void LayerObject::SetLayerData(const LayerData& layer) {
    // Compared with the presets filled in, so setting the presets on an untouched layer writes
    // nothing and doesn't mark it dirty.
    if (layer == GetLayerData()) return;
    BaseContainer& data = *GetDataInstance();
    data.SetBool(layerRender, layer.render);
    data.SetBool(layerView, layer.view);
    data.SetBool(layerManager, layer.manager);
    data.SetBool(layerLocked, layer.locked);
    data.SetVector(layerColor, layer.color);
    SetDirty(dirty::dirtyData);
}

// ---- AtomArray

Int32 AtomArray::Find(const BaseList2D* node) const {
    const auto place = std::find(nodes_.begin(), nodes_.end(), node);
    return place == nodes_.end() ? -1 : Int32(place - nodes_.begin());
}

BaseList2D* AtomArray::GetIndex(Int32 index) const {
    return index >= 0 && index < GetCount() ? nodes_[index] : nullptr;
}

Bool AtomArray::Remove(const BaseList2D* node) {
    const Int32 place = Find(node);
    // Takes out the first match only and moves the rest down: removing A from A B A leaves B A.
    // The node itself isn't freed.
    if (place >= 0) nodes_.erase(nodes_.begin() + place);
    return place >= 0;
}
