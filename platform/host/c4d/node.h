// The tree of nodes. A document owns its nodes and a node what hangs below it; a node never moves in memory. Reading is
// allowed from every thread at once.
#pragma once

#include "c4d/container.h"

#include <atomic>
#include <bitset>
#include <functional>
#include <unordered_map>

class AliasTrans;
class BaseShader;
class LayerObject;
class NodeData;
class SceneReader;
class SceneWriter;
struct Animation;
struct NodeAccess;
struct NodeClass;
struct UniqueIds;

// The kinds of change that are counted.
inline constexpr Int32 kChangeKinds[] = {dirty::dirtyMatrix, dirty::dirtyData, dirty::dirtyCache, dirty::dirtyChildren,
                                         dirty::dirtyDescription};

class C4DAtom {
public:
    C4DAtom(const C4DAtom&) = delete;
    C4DAtom& operator=(const C4DAtom&) = delete;

    Int32 GetType() const { return type_; }
    Bool IsInstanceOf(Int32 type) const; // the own type, its base types and families
    String GetTypeName() const;

    // Through the node's class. A write raises the change counts and keeps the type of the value.
    Bool GetParameter(const DescID& id, GeData& value, Int32 flags = 0) const;
    Bool SetParameter(const DescID& id, const GeData& value, Int32 flags = 0);
    Bool Message(Int32 type, void* data = nullptr); // at once, on the caller's thread

    // Change counts: sums over the kinds asked for, of the node itself and of the node with everything below it.
    Int32 GetDirty(Int32 flags) const { return Sum(changes_, flags); }
    Int32 GetHDirty(Int32 flags) const { return Sum(treeChanges_, flags); }
    void SetDirty(Int32 flags);
    Bool IsDirty(Int32 flags) const; // changed since the last evaluation

protected:
    explicit C4DAtom(Int32 type) : type_(type) {}
    virtual ~C4DAtom() = default;

private:
    friend struct NodeAccess;
    static constexpr std::size_t kKinds = std::size(kChangeKinds);
    static Int32 Sum(const std::atomic<Int32> (&counts)[kKinds], Int32 flags) {
        UInt32 total = 0; // may wrap: callers only compare
        for (std::size_t i = 0; i < kKinds; ++i)
            if (flags & kChangeKinds[i]) total += UInt32(counts[i].load(std::memory_order_relaxed));
        return Int32(total);
    }

    const Int32 type_;
    const NodeClass* class_ = nullptr;
    std::atomic<Int32> changes_[kKinds], treeChanges_[kKinds];
    Int32 seen_[kKinds] = {}; // at the last evaluation
    std::atomic<Bool> rests_ = false;
};

// What a list holds; caches are neither saved nor undone.
enum NodeListKind : Int32 {
    listChildren,
    listShaders,
    listTags,
    listObjects,
    listMaterials,
    listRenderData,
    listVideoPosts,
    listMultipass,
    listLayers,
    listCache,
    listDeformCache,
};

// The nodes that another node owns in one role. A class that declares one as its member needs do no more: copying,
// saving, change counts, undo and freeing follow its lists.
class NodeList {
public:
    NodeList(BaseList2D* owner, NodeListKind kind);
    ~NodeList() { Clear(); }
    NodeList(const NodeList&) = delete;
    NodeList& operator=(const NodeList&) = delete;

    BaseList2D* GetOwner() const { return owner_; }
    NodeListKind GetKind() const { return kind_; }
    BaseList2D* GetFirst() const { return first_; }
    BaseList2D* GetLast() const { return last_; }

    void Insert(BaseList2D* node, BaseList2D* predecessor); // none: first; takes the node out of its present list
    void Append(BaseList2D* node) { Insert(node, last_); }
    void Clear(); // frees the nodes

private:
    friend class GeListNode;
    friend struct NodeAccess;
    BaseList2D* const owner_;
    BaseList2D *first_ = nullptr, *last_ = nullptr;
    NodeList* nextList_ = nullptr; // the owner's next list
    const NodeListKind kind_;
};

class GeListNode : public C4DAtom {
public:
    BaseDocument* GetDocument() const;

    BaseList2D* GetNext() const { return next_; }
    BaseList2D* GetPred() const { return pred_; }
    BaseList2D* GetUp() const; // the parent; none at the top of a list
    BaseList2D* GetDown() const;
    BaseList2D* GetDownLast() const;

    void InsertUnder(BaseList2D* parent); // as first child
    void InsertUnderLast(BaseList2D* parent);
    void InsertAfter(BaseList2D* node);
    void InsertBefore(BaseList2D* node);
    // Takes the node with all below it out of its list; the document keeps it until it is inserted again or freed.
    void Remove();

    BaseList2D* GetOwner() const { return list_ ? list_->GetOwner() : nullptr; } // whose list it lies in
    NodeList* GetList() const { return list_; }

protected:
    using C4DAtom::C4DAtom;

private:
    friend class NodeList;
    friend struct NodeAccess;
    NodeList* list_ = nullptr;
    BaseList2D *next_ = nullptr, *pred_ = nullptr;
};

class BaseList2D : public GeListNode {
public:
    // None for an unknown type, or when the node's class refuses it.
    static BaseList2D* Alloc(Int32 type);
    // Takes the node out of its list first. Undo may hold it longer.
    template <class T>
    static void Free(T*& node) {
        FreeNode(std::exchange(node, nullptr));
    }

    // Links among the copied nodes lead to the copies. With a translator that happens when it is told to.
    BaseList2D* GetClone(Int32 flags = 0, AliasTrans* alias = nullptr) const;
    Bool CopyTo(BaseList2D* target, Int32 flags = 0, AliasTrans* alias = nullptr) const; // into a node of the same type

    const String& GetName() const { return name_; }
    void SetName(const String& name);

    BaseContainer* GetDataInstance() { return &data_; }
    const BaseContainer* GetDataInstance() const { return &data_; }
    BaseContainer GetData() const { return data_; }
    void SetData(const BaseContainer& data, Bool add = true); // add: entries that are not in `data` stay

    // Bytes that an application keeps on the node, apart from its container.
    Bool FindUniqueID(Int32 application, const Char*& block, Int64& length) const;
    void AddUniqueID(Int32 application, const void* block, Int64 length);
    UInt64 GetGUID() const { return guid_; } // the same in every copy

    Bool GetNBit(Int32 number) const { return number >= 0 && number < Int32(nBits_.size()) && nBits_[number]; }
    void ChangeNBit(Int32 number, Int32 mode); // 1 sets, 0 clears
    Bool GetBit(Int32 mask) const { return (bits_ & mask) != 0; }
    void SetBit(Int32 mask) { bits_ |= mask; }
    void DelBit(Int32 mask) { bits_ &= ~mask; }
    Int32 GetInfo() const { return info_; } // infoFlag

    LayerObject* GetLayerObject(const BaseDocument* document = nullptr) const;
    void SetLayerObject(LayerObject* layer);

    BaseShader* GetFirstShader() const;
    void InsertShader(BaseShader* shader, BaseShader* predecessor = nullptr);

    NodeData* GetNodeData() const { return nodeData_; } // none for the plain types of the host
    template <class T>
    T* GetNodeData() const {
        return dynamic_cast<T*>(nodeData_);
    }

protected:
    explicit BaseList2D(Int32 type);
    ~BaseList2D() override;

    // For classes with members and links beside the container.
    virtual void CopyMembers(const BaseList2D&) {}
    virtual void ForEachOwnLink(const std::function<void(BaseLink&)>&) {}
    virtual void WriteMembers(SceneWriter&) const {}
    virtual Bool ReadMember(SceneReader&, std::string_view /*keyword*/) { return false; }
    virtual Bool HandleMessage(Int32 /*type*/, void* /*data*/) { return false; } // when the class object has none

private:
    friend class NodeList;
    friend struct NodeAccess;
    friend class C4DAtom;
    friend class GeListNode;
    static void FreeNode(BaseList2D* node);

    NodeList* firstList_ = nullptr;
    NodeList children_{this, listChildren}, shaders_{this, listShaders};
    String name_;
    BaseContainer data_;
    std::bitset<128> nBits_;
    std::atomic<Int32> bits_ = 0;
    Int32 info_ = 0;
    UInt64 guid_;
    BaseLink layer_;
    NodeData* nodeData_ = nullptr;
    std::shared_ptr<NodeAnchor> anchor_;
    std::unique_ptr<UniqueIds> uniqueIds_;
    std::unique_ptr<Animation> animation_;
    BaseDocument* keeper_ = nullptr; // keeps the node while it is in no list
    Int32 undoHolds_ = 0;            // states in undo steps that name it
    Bool freed_ = false;             // only undo still knows it
};

inline BaseList2D* GeListNode::GetDown() const {
    return static_cast<const BaseList2D*>(this)->children_.first_;
}

// Neighbours of the own kind.
template <class T, class Base = BaseList2D>
class NodeOf : public Base {
public:
    static T* Alloc(Int32 type) {
        BaseList2D* node = BaseList2D::Alloc(type);
        T* typed = dynamic_cast<T*>(node);
        if (node && !typed) BaseList2D::Free(node);
        return typed;
    }

    T* GetNext() const { return static_cast<T*>(Base::GetNext()); }
    T* GetPred() const { return static_cast<T*>(Base::GetPred()); }
    T* GetUp() const { return static_cast<T*>(Base::GetUp()); }
    T* GetDown() const { return static_cast<T*>(Base::GetDown()); }
    T* GetDownLast() const { return static_cast<T*>(Base::GetDownLast()); }

protected:
    using Base::Base;
};

// What a layer says about the nodes that lie on it.
struct LayerData {
    Bool render = true, view = true, manager = true, locked = false;
    Vector color{0.5, 0.5, 0.5};
    friend Bool operator==(const LayerData&, const LayerData&) = default;
};

class LayerObject : public NodeOf<LayerObject> {
public:
    static LayerObject* Alloc();

    LayerData GetLayerData() const;
    void SetLayerData(const LayerData& data);

private:
    friend struct NodeAccess;
    explicit LayerObject(Int32 type) : NodeOf(type) {}
};

// Remembers which node was copied to which, and leads the links among them to the copies.
class AliasTrans {
public:
    static AliasTrans* Alloc() { return new AliasTrans; }
    static void Free(AliasTrans*& alias) { delete std::exchange(alias, nullptr); }

    Bool Init(const BaseDocument* document); // none will do
    void TranslateLinks();

private:
    friend struct NodeAccess;
    std::unordered_map<const BaseList2D*, BaseList2D*> copies_;
};

// A list of nodes of any kind, entries may be empty; owns none of them.
class AtomArray {
public:
    static AtomArray* Alloc() { return new AtomArray; }
    static void Free(AtomArray*& list) { delete std::exchange(list, nullptr); }

    void Append(BaseList2D* node) { nodes_.push_back(node); }
    Bool Remove(const BaseList2D* node);
    void Flush() { nodes_.clear(); }
    Int32 GetCount() const { return Int32(nodes_.size()); }
    BaseList2D* GetIndex(Int32 index) const;
    Int32 Find(const BaseList2D* node) const; // -1: absent
    Bool Contains(const BaseList2D* node) const { return Find(node) >= 0; }

    auto begin() const { return nodes_.begin(); }
    auto end() const { return nodes_.end(); }

private:
    std::vector<BaseList2D*> nodes_;
};
