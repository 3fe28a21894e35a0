// Tags: what objects carry beside their parameters, in an order that counts.
#pragma once

#include "c4d/node.h"

class BaseMaterial;
class BaseObject;
class Neighbor;

// The constructor is protected, so code outside cannot make a bare tag; the concrete classes that
// follow offer an Alloc, and NodeAccess is let in as a friend.
class BaseTag : public NodeOf<BaseTag> {
public:
    BaseObject* GetObject() const;

protected:
    friend struct NodeAccess;
    explicit BaseTag(Int32 type) : NodeOf(type) {}
};

class TextureTag : public BaseTag {
public:
    static TextureTag* Alloc();

    BaseMaterial* GetMaterial() const;
    void SetMaterial(const BaseMaterial* material);

    // A reference into the tag, not a copy: it shows what a later SetMl stores and must not be
    // kept longer than the tag. GetSize hands out a copy.
    const Matrix& GetMl() const { return matrix_; } // of the projection, in the object's space
    void SetMl(const Matrix& matrix);
    Vector GetSize() const { return size_; }
    void SetSize(const Vector& size);

private:
    friend struct NodeAccess;
    explicit TextureTag(Int32 type) : BaseTag(type) {}
    void CopyMembers(const BaseList2D& source) override;
    void WriteMembers(SceneWriter& writer) const override;
    Bool ReadMember(SceneReader& reader, std::string_view keyword) override;

    // A new tag starts with the identity, since Matrix defaults to offset zero and unit axes.
    Matrix matrix_;
    Vector size_{100, 100, 100};
};

// A tag with one value for each point or polygon, in a plain array. Asking for write access counts as a change.
template <class Tag, class Value>
class ArrayTag : public BaseTag {
public:
    static Tag* Alloc(Int32 count);

    Int32 GetDataCount() const { return Int32(values_->size()); }
    const Value* GetData() const { return values_->data(); }
    // The change is marked once for each call, before the caller has written anything. Writing
    // later through a kept pointer marks nothing, so ask again for each round of changes.
    Value* GetDataW() {
        SetDirty(dirty::dirtyData);
        return values_.Write().data();
    }

protected:
    friend struct NodeAccess;
    using BaseTag::BaseTag;
    // The cast is not checked at run time: source must be a tag with the same Tag and Value.
    void CopyMembers(const BaseList2D& source) override { values_ = static_cast<const ArrayTag&>(source).values_; }
    void WriteMembers(SceneWriter& writer) const override;
    Bool ReadMember(SceneReader& reader, std::string_view keyword) override;

    Shared<std::vector<Value>> values_;
};

// The texture coordinates of a polygon's corners.
struct UVWStruct {
    Vector a, b, c, d;
    // There is no range check: 0, 1 and 2 give a, b and c, and whatever else is asked for gives d.
    const Vector& operator[](Int32 i) const { return i == 0 ? a : i == 1 ? b : i == 2 ? c : d; }
    friend Bool operator==(const UVWStruct&, const UVWStruct&) = default;
};

class UVWTag : public ArrayTag<UVWTag, UVWStruct> {
public:
    UVWStruct Get(Int32 polygon) const;
    void Set(Int32 polygon, const UVWStruct& uvw);

private:
    friend struct NodeAccess;
    using ArrayTag::ArrayTag;
};

// The default is opaque black.
struct VertexColor {
    Float32 r = 0, g = 0, b = 0, a = 1;
    friend Bool operator==(const VertexColor&, const VertexColor&) = default;
};

class VertexColorTag : public ArrayTag<VertexColorTag, VertexColor> {
public:
    VertexColor Get(Int32 point, const Neighbor* neighbor = nullptr) const;
    void Set(Int32 point, const VertexColor& color);

private:
    friend struct NodeAccess;
    using ArrayTag::ArrayTag;
};

// Adds nothing of its own; the values are reached through what ArrayTag offers.
class VertexMapTag : public ArrayTag<VertexMapTag, Float32> {
private:
    friend struct NodeAccess;
    using ArrayTag::ArrayTag;
};

// Selected indices as ranges in order.
class BaseSelect {
public:
    Int32 GetCount() const; // of selected indices
    // Counts ranges, not indices: one range over many indices is 1.
    Int32 GetSegments() const { return Int32(ranges_.size()); }
    Bool GetRange(Int32 segment, Int32& first, Int32& last) const;
    Bool IsSelected(Int32 index) const;
    void Select(Int32 first, Int32 last);
    void Deselect(Int32 first, Int32 last);
    // A selection does not know the tag that holds it, so nothing is marked as changed here.
    void DeselectAll() { ranges_.clear(); }
    friend Bool operator==(const BaseSelect&, const BaseSelect&) = default;

private:
    std::vector<std::pair<Int32, Int32>> ranges_;
};

// One class for several kinds of selection: the type given to Alloc tells them apart, polygons
// being the default.
class SelectionTag : public BaseTag {
public:
    static SelectionTag* Alloc(Int32 type = tagType::polygonSelection);

    const BaseSelect& GetSelection() const { return selection_; }
    BaseSelect& GetSelectionW();

private:
    friend struct NodeAccess;
    explicit SelectionTag(Int32 type) : BaseTag(type) {}
    void CopyMembers(const BaseList2D& source) override;
    void WriteMembers(SceneWriter& writer) const override;
    Bool ReadMember(SceneReader& reader, std::string_view keyword) override;

    BaseSelect selection_;
};
