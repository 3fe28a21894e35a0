/*
 * Gives tags their typed data: the material link, matrix and size of a texture tag, arrays of
 * values for polygons or points, and selections stored as index ranges. The ranges stay sorted,
 * disjoint and apart by at least one index; Select merges to keep it so, and the binary search in
 * IsSelected depends on it. SetMl, SetSize and GetSelectionW mark the tag dirty, and the
 * primitives read the dirty state of selection tags to decide whether to rebuild. CopyMembers
 * carries over the members that lie outside the container.
 */
#include "c4d/tag.h"

#include "c4d/material.h"
#include "platform/host/nodes/nodeAccess.h"

#include <algorithm>

// The owner is taken for an object only if the tag sits in a list of tags; a tag in no list gives
// nullptr.
BaseObject* BaseTag::GetObject() const {
    return GetList() && GetList()->GetKind() == listTags ? static_cast<BaseObject*>(GetOwner()) : nullptr;
}

// ---- Texture

TextureTag* TextureTag::Alloc() {
    return static_cast<TextureTag*>(BaseList2D::Alloc(tagType::texture));
}

BaseMaterial* TextureTag::GetMaterial() const {
    return static_cast<BaseMaterial*>(
        GetDataInstance()->GetLink(textureTagParam::material, GetDocument(), baseType::material));
}

void TextureTag::SetMaterial(const BaseMaterial* material) {
    SetParameter(textureTagParam::material, BaseLink(material));
}

void TextureTag::SetMl(const Matrix& matrix) {
    // Setting an equal matrix leaves the tag clean, so it causes no needless update.
    if (matrix == matrix_) return;
    matrix_ = matrix;
    SetDirty(dirty::dirtyMatrix);
}

void TextureTag::SetSize(const Vector& size) {
    if (size == size_) return;
    size_ = size;
    SetDirty(dirty::dirtyMatrix);
}

void TextureTag::CopyMembers(const BaseList2D& source) {
    matrix_ = static_cast<const TextureTag&>(source).matrix_;
    size_ = static_cast<const TextureTag&>(source).size_;
}

// ---- Values for points and polygons

namespace {

template <class Tag>
Tag* allocArray(Int32 type, Int32 count) {
    // A count of 0 or less gives a tag with an empty array, which a caller can fill by moving its
    // own in, as Build does for primitives.
    auto* tag = static_cast<Tag*>(BaseList2D::Alloc(type));
    if (tag && count > 0) NodeAccess::values(tag).resize(count);
    return tag;
}

} // namespace

template <>
UVWTag* ArrayTag<UVWTag, UVWStruct>::Alloc(Int32 count) {
    return allocArray<UVWTag>(tagType::uvw, count);
}
template <>
VertexColorTag* ArrayTag<VertexColorTag, VertexColor>::Alloc(Int32 count) {
    return allocArray<VertexColorTag>(tagType::vertexColor, count);
}
template <>
VertexMapTag* ArrayTag<VertexMapTag, Float32>::Alloc(Int32 count) {
    return allocArray<VertexMapTag>(tagType::vertexMap, count);
}

UVWStruct UVWTag::Get(Int32 polygon) const {
    // An index out of range reads as a default value, and Set ignores it.
    return polygon >= 0 && polygon < GetDataCount() ? GetData()[polygon] : UVWStruct();
}

void UVWTag::Set(Int32 polygon, const UVWStruct& uvw) {
    if (polygon >= 0 && polygon < GetDataCount()) GetDataW()[polygon] = uvw;
}

VertexColor VertexColorTag::Get(Int32 point, const Neighbor*) const {
    return point >= 0 && point < GetDataCount() ? GetData()[point] : VertexColor();
}

void VertexColorTag::Set(Int32 point, const VertexColor& color) {
    if (point >= 0 && point < GetDataCount()) GetDataW()[point] = color;
}

// ---- Selections

Int32 BaseSelect::GetCount() const {
    Int32 count = 0;
    // Both ends belong to a range: {2, 5} and {8, 8} count 4 + 1 = 5.
    for (const auto& [first, last] : ranges_) count += last - first + 1;
    return count;
}

Bool BaseSelect::GetRange(Int32 segment, Int32& first, Int32& last) const {
    if (segment < 0 || segment >= GetSegments()) return false;
    std::tie(first, last) = ranges_[segment];
    return true;
}

Bool BaseSelect::IsSelected(Int32 index) const {
    // INT32_MAX places the key behind a range that starts at index itself, so the range before the
    // result is the only one that can hold it. With {2, 5} and {8, 9}, index 7 is checked against
    // {2, 5} and fails.
    const auto after = std::upper_bound(ranges_.begin(), ranges_.end(), std::pair(index, INT32_MAX));
    return after != ranges_.begin() && index <= after[-1].second;
}

void BaseSelect::Select(Int32 first, Int32 last) {
    if (first > last || first < 0) return;
    // Ranges that touch the new one become part of it.
    const auto from = std::find_if(ranges_.begin(), ranges_.end(),
                                   [&](const auto& range) { return Int64(range.second) + 1 >= first; });
    // last grows during the loop, so one call can close a gap: with {2, 4} and {8, 9}, selecting 5
    // to 7 leaves {2, 9}. Int64 keeps the + 1 from overflowing at INT32_MAX.
    auto to = from;
    for (; to != ranges_.end() && to->first <= Int64(last) + 1; ++to) {
        first = std::min(first, to->first);
        last = std::max(last, to->second);
    }
    // If nothing touches the new range, from equals to: nothing is erased, and the insertion point
    // keeps the order.
    ranges_.insert(ranges_.erase(from, to), {first, last});
}

void BaseSelect::Deselect(Int32 first, Int32 last) {
    if (first > last) return;
    std::vector<std::pair<Int32, Int32>> kept;
    // A range can leave a piece on either side: {2, 9} without 4 to 6 becomes {2, 3} and {7, 9}.
    // One that lies outside passes unchanged.
    for (const auto& [from, to] : ranges_) {
        if (from < first) kept.emplace_back(from, std::min(to, first - 1));
        if (to > last) kept.emplace_back(std::max(from, last + 1), to);
    }
    ranges_ = std::move(kept);
}

SelectionTag* SelectionTag::Alloc(Int32 type) {
    return dynamic_cast<SelectionTag*>(BaseList2D::Alloc(type));
}

BaseSelect& SelectionTag::GetSelectionW() {
    // Marked when access is given, not when something changes; fetch the reference anew for later
    // edits instead of keeping it.
    SetDirty(dirty::dirtyData);
    return selection_;
}

void SelectionTag::CopyMembers(const BaseList2D& source) {
    selection_ = static_cast<const SelectionTag&>(source).selection_;
}
