// What objects and tags hold beside their containers, in scene files.
#include "platform/host/documents/documentData.h"
#include "platform/host/documents/sceneFile.h"
#include "platform/host/nodes/nodeAccess.h"

#include <array>
#include <numbers>

namespace {

constexpr Float kDegree = std::numbers::pi / 180;

template <class T, class Item>
void write(SceneWriter& writer, std::string_view keyword, const std::vector<Item>& items) {
    if (!items.empty())
        writer.Array(keyword, reinterpret_cast<const T*>(items.data()), Int64(items.size()), sizeof(Item) / sizeof(T));
}

} // namespace

// ---- The document: what is selected, and which render data is in use

void BaseDocument::WriteMembers(SceneWriter& writer) const {
    const auto select = [&](std::string_view kind, const BaseLink& link) {
        if (link.GetLink(this)) writer.Line("select").Word(kind).Link(link);
    };
    for (const BaseLink& link : own_->objects) select("object", link);
    for (const BaseLink& link : own_->materials) select("material", link);
    for (const BaseLink& link : own_->tags) select("tag", link);
    select("renderdata", own_->renderData);
}

Bool BaseDocument::ReadMember(SceneReader& reader, std::string_view keyword) {
    if (keyword != "select") return false;
    const std::string_view kind = reader.Word();
    const GeData value = reader.Value();
    if (!value.GetBaseLink()) reader.Fail("a node's label expected");
    const BaseLink& link = *value.GetBaseLink();
    if (kind == "object")
        own_->objects.push_back(link);
    else if (kind == "material")
        own_->materials.push_back(link);
    else if (kind == "tag")
        own_->tags.push_back(link);
    else if (kind == "renderdata")
        own_->renderData = link;
    else
        reader.Fail("nothing of this kind can be selected");
    return true;
}

// ---- Objects

void BaseObject::WriteMembers(SceneWriter& writer) const {
    const Matrix upright({}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
    const Vector scale = GetRelScale();
    const Bool isTold = scale.x != 0 && scale.y > 0 && scale.z > 0; // a matrix does not tell other scales from turns
    const Bool isUpright = matrix_ == Matrix(matrix_.off, upright.v1, upright.v2, upright.v3);
    if (isTold && !isUpright)
        writer.Line("matrix").Place(matrix_);
    else if (matrix_.off != Vector())
        writer.Line("position").Vec(matrix_.off);
    if (!isTold) {
        writer.Line("rotation").Vec(GetRelRot() / kDegree);
        writer.Line("scale").Vec(scale);
    }
    if (renderMode_ != renderUndefined) writer.Line("render").Word(renderMode_ == renderOn ? "on" : "off");
}

Bool BaseObject::ReadMember(SceneReader& reader, std::string_view keyword) {
    if (keyword == "position")
        SetRelPos(reader.Vec());
    else if (keyword == "rotation")
        SetRelRot(reader.Vec() * kDegree);
    else if (keyword == "scale")
        SetRelScale(reader.Vec());
    else if (keyword == "matrix")
        SetMl(reader.Place());
    else if (keyword == "render") {
        if (reader.Take("on"))
            renderMode_ = renderOn;
        else {
            reader.Expect("off");
            renderMode_ = renderOff;
        }
    } else
        return false;
    return true;
}

void PointObject::WriteMembers(SceneWriter& writer) const {
    BaseObject::WriteMembers(writer);
    write<Float>(writer, "points", *points_);
}

Bool PointObject::ReadMember(SceneReader& reader, std::string_view keyword) {
    if (keyword != "points") return BaseObject::ReadMember(reader, keyword);
    reader.Array<Float>(points_.Write());
    return true;
}

void PolygonObject::WriteMembers(SceneWriter& writer) const {
    PointObject::WriteMembers(writer);
    write<Int32>(writer, "polygons", *polygons_);
}

Bool PolygonObject::ReadMember(SceneReader& reader, std::string_view keyword) {
    if (keyword != "polygons") return PointObject::ReadMember(reader, keyword);
    reader.Array<Int32>(polygons_.Write());
    return true;
}

void LineObject::WriteMembers(SceneWriter& writer) const {
    PointObject::WriteMembers(writer);
    std::vector<std::pair<Int32, Int32>> segments;
    for (const Segment& segment : *segments_) segments.emplace_back(segment.count, segment.closed);
    write<Int32>(writer, "segments", segments);
}

Bool LineObject::ReadMember(SceneReader& reader, std::string_view keyword) {
    if (keyword != "segments") return PointObject::ReadMember(reader, keyword);
    std::vector<std::pair<Int32, Int32>> segments;
    reader.Array<Int32>(segments);
    segments_ = {};
    for (const auto& [count, closed] : segments) segments_.Write().push_back({count, closed != 0});
    return true;
}

// ---- Tags

void TextureTag::WriteMembers(SceneWriter& writer) const {
    if (!(matrix_ == Matrix())) writer.Line("matrix").Place(matrix_);
    if (!(size_ == Vector(100))) writer.Line("size").Vec(size_);
}

Bool TextureTag::ReadMember(SceneReader& reader, std::string_view keyword) {
    if (keyword == "matrix")
        matrix_ = reader.Place();
    else if (keyword == "size")
        size_ = reader.Vec();
    else
        return false;
    return true;
}

// Two numbers a corner where the third is never used.
template <>
void ArrayTag<UVWTag, UVWStruct>::WriteMembers(SceneWriter& writer) const {
    std::vector<std::array<Float, 8>> flat;
    flat.reserve(values_->size());
    for (const UVWStruct& uvw : *values_) {
        if (uvw.a.z != 0 || uvw.b.z != 0 || uvw.c.z != 0 || uvw.d.z != 0) return write<Float>(writer, "uvw", *values_);
        flat.push_back({uvw.a.x, uvw.a.y, uvw.b.x, uvw.b.y, uvw.c.x, uvw.c.y, uvw.d.x, uvw.d.y});
    }
    write<Float>(writer, "uv", flat);
}

template <>
Bool ArrayTag<UVWTag, UVWStruct>::ReadMember(SceneReader& reader, std::string_view keyword) {
    if (keyword == "uvw")
        reader.Array<Float>(values_.Write());
    else if (keyword == "uv") {
        std::vector<std::array<Float, 8>> flat;
        reader.Array<Float>(flat);
        std::vector<UVWStruct>& values = values_.Write();
        values.clear();
        values.reserve(flat.size());
        for (const auto& f : flat)
            values.push_back({{f[0], f[1], 0}, {f[2], f[3], 0}, {f[4], f[5], 0}, {f[6], f[7], 0}});
    } else
        return false;
    return true;
}

template <>
void ArrayTag<VertexColorTag, VertexColor>::WriteMembers(SceneWriter& writer) const {
    write<Float32>(writer, "colors", *values_);
}

template <>
Bool ArrayTag<VertexColorTag, VertexColor>::ReadMember(SceneReader& reader, std::string_view keyword) {
    if (keyword == "colors") reader.Array<Float32>(values_.Write());
    return keyword == "colors";
}

template <>
void ArrayTag<VertexMapTag, Float32>::WriteMembers(SceneWriter& writer) const {
    write<Float32>(writer, "weights", *values_);
}

template <>
Bool ArrayTag<VertexMapTag, Float32>::ReadMember(SceneReader& reader, std::string_view keyword) {
    if (keyword == "weights") reader.Array<Float32>(values_.Write());
    return keyword == "weights";
}

void SelectionTag::WriteMembers(SceneWriter& writer) const {
    std::vector<std::pair<Int32, Int32>> ranges(selection_.GetSegments());
    for (Int32 i = 0; i < selection_.GetSegments(); ++i) selection_.GetRange(i, ranges[i].first, ranges[i].second);
    write<Int32>(writer, "ranges", ranges);
}

Bool SelectionTag::ReadMember(SceneReader& reader, std::string_view keyword) {
    if (keyword != "ranges") return false;
    std::vector<std::pair<Int32, Int32>> ranges;
    reader.Array<Int32>(ranges);
    selection_.DeselectAll();
    for (const auto& [first, last] : ranges) selection_.Select(first, last);
    return true;
}
