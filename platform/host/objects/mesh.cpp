// Objects of points and polygons.
#include "c4d/object.h"
#include "c4d/parallel.h"
#include "c4d/tag.h"
#include "platform/host/documents/sceneFile.h"
#include "platform/host/nodes/nodeAccess.h"

#include <algorithm>
#include <numbers>

// ---- Points

Vector* PointObject::GetPointsW() {
    SetDirty(dirty::dirtyData);
    return points_.Write().data();
}

void PointObject::CopyMembers(const BaseList2D& source) {
    BaseObject::CopyMembers(source);
    points_ = static_cast<const PointObject&>(source).points_;
    boundsAt_ = 0;
}

// Measured anew by each evaluation and update message; in between, readers measure for themselves.
Bool PointObject::HandleMessage(Int32 type, void*) {
    if (type != nodeMessage::MSG_UPDATE) return false;
    boundsAt_ = 0;
    GetBounds(low_, high_);
    boundsAt_ = GetDirty(dirty::dirtyData);
    return true;
}

Bool PointObject::GetBounds(Vector& low, Vector& high) const {
    if (points_->empty()) return BaseObject::GetBounds(low, high);
    if (boundsAt_ != 0 && boundsAt_ == GetDirty(dirty::dirtyData)) {
        low = low_;
        high = high_;
        return true;
    }
    low = high = points_->front();
    Vector broken; // what is no number is none after the multiplication either
    for (const Vector& p : *points_) {
        broken += p * 0;
        low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
    }
    low += broken;
    high += broken;
    return true;
}

// ---- Polygons

PolygonObject* PolygonObject::Alloc(Int32 points, Int32 polygons) {
    auto* object = static_cast<PolygonObject*>(BaseList2D::Alloc(objectType::polygon));
    if (object && !object->ResizeObject(points, polygons)) Free(object);
    return object;
}

Polygon* PolygonObject::GetPolygonsW() {
    SetDirty(dirty::dirtyData);
    return polygons_.Write().data();
}

Bool PolygonObject::ResizeObject(Int32 points, Int32 polygons) {
    if (points < 0 || polygons < 0) return false;
    points_.Write().resize(points);
    polygons_.Write().resize(polygons);
    SetDirty(dirty::dirtyData);
    return true;
}

void PolygonObject::CopyMembers(const BaseList2D& source) {
    PointObject::CopyMembers(source);
    polygons_ = static_cast<const PolygonObject&>(source).polygons_;
}

namespace {

constexpr Int32 kBlock = 4096; // items that one job takes when a loop is split up

void inBlocks(Int32 count, const std::function<void(Int32 first, Int32 end)>& body) {
    ParallelFor(0, (count + kBlock - 1) / kBlock - 1,
                [&](Int32 block) { body(block * kBlock, std::min(count, (block + 1) * kBlock)); });
}

// The cosine up to which neighbours are smoothed; above 1 when every edge is hard.
Float smoothingLimit(const BaseTag* phong) {
    if (!phong) return 2;
    const BaseContainer& data = *phong->GetDataInstance();
    if (!data.GetBool(phongParam::limitOn, true)) return -2;
    Float angle = data.GetFloat(phongParam::angle, 80);
    if (angle > 2 * std::numbers::pi) angle *= std::numbers::pi / 180; // some callers give degrees
    return angle <= 0 ? 2 : std::cos(std::min(angle, std::numbers::pi)) - 1e-9;
}

} // namespace

Vector* PolygonObject::CreatePhongNormals() const {
    const std::vector<Vector>& points = *points_;
    const std::vector<Polygon>& polygons = *polygons_;
    const Int32 count = GetPolygonCount();
    Neighbor neighbor;
    if (count == 0 || !neighbor.Init(GetPointCount(), polygons.data(), count)) return nullptr;
    auto* normals = static_cast<Vector*>(AllocMem(Int64(count) * 4 * Int64(sizeof(Vector))));
    if (!normals) return nullptr;

    std::vector<Vector> faces(count); // as long as the polygon is large
    std::vector<Float> lengths(count);
    inBlocks(count, [&](Int32 first, Int32 end) {
        for (Int32 i = first; i < end; ++i) {
            const Polygon& p = polygons[i];
            faces[i] = p.IsTriangle() ? Cross(points[p.b] - points[p.a], points[p.c] - points[p.a])
                                      : Cross(points[p.c] - points[p.a], points[p.d] - points[p.b]);
            lengths[i] = faces[i].GetLength();
        }
    });
    const Float limit = smoothingLimit(GetTag(tagType::phong));
    inBlocks(count, [&](Int32 first, Int32 end) {
        for (Int32 i = first; i < end; ++i) {
            const Vector own = lengths[i] > 0 ? faces[i] / lengths[i] : Vector();
            for (Int32 corner = 0; corner < 4; ++corner) {
                Vector sum = own;
                if (limit < 1) {
                    const Int32 *around, *last;
                    Int32 size;
                    neighbor.GetPointPolys(polygons[i][corner], around, size);
                    sum = {};
                    for (last = around + size; around != last; ++around) {
                        const Vector& face = faces[*around];
                        if (*around == i || Dot(own, face) >= limit * lengths[*around]) sum += face;
                    }
                    if (const Float length = sum.GetLength(); length > 0) sum *= 1 / length;
                }
                normals[i * 4 + corner] = sum;
            }
        }
    });
    return normals;
}

// ---- Lines

LineObject* LineObject::Alloc(Int32 points, Int32 segments) {
    auto* object = static_cast<LineObject*>(BaseList2D::Alloc(objectType::line));
    if (object && !object->ResizeObject(points, segments)) Free(object);
    return object;
}

Segment* LineObject::GetSegmentsW() {
    SetDirty(dirty::dirtyData);
    return segments_.Write().data();
}

Bool LineObject::ResizeObject(Int32 points, Int32 segments) {
    if (points < 0 || segments < 0) return false;
    points_.Write().resize(points);
    segments_.Write().resize(segments);
    SetDirty(dirty::dirtyData);
    return true;
}

void LineObject::CopyMembers(const BaseList2D& source) {
    PointObject::CopyMembers(source);
    segments_ = static_cast<const LineObject&>(source).segments_;
}

// ---- Neighbor

Bool Neighbor::Init(Int32 points, const Polygon* polygons, Int32 count) {
    Flush();
    if (points < 0 || count < 0 || (count && !polygons)) return false;
    std::vector<Int32> place(points + 1);
    for (Int32 i = 0; i < count; ++i)
        for (Int32 corner = 0; corner < (polygons[i].IsTriangle() ? 3 : 4); ++corner) {
            const Int32 point = polygons[i][corner];
            if (point < 0 || point >= points) return false;
            ++place[point + 1];
        }
    for (Int32 i = 0; i < points; ++i) place[i + 1] += place[i];
    first_ = place;
    polygons_.resize(place[points]);
    for (Int32 i = 0; i < count; ++i)
        for (Int32 corner = 0; corner < (polygons[i].IsTriangle() ? 3 : 4); ++corner)
            polygons_[place[polygons[i][corner]]++] = i;
    return true;
}

void Neighbor::Flush() {
    first_.clear();
    polygons_.clear();
}

void Neighbor::GetPointPolys(Int32 point, const Int32*& polygons, Int32& count) const {
    const Bool known = point >= 0 && point + 1 < Int32(first_.size());
    polygons = known ? polygons_.data() + first_[point] : nullptr;
    count = known ? first_[point + 1] - first_[point] : 0;
}
