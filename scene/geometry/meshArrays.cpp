#include "scene/geometry/meshArrays.h"

#include "core/sharedWork.h"

#include <algorithm>

using Lumora::ApiNode, Lumora::Attribute, Lumora::Float3;

namespace {

Int32 cornersOf(const Polygon& polygon) {
    return polygon.IsTriangle() ? 3 : 4;
}

Int32 runCount(Int32 items) {
    return (items + CornerRuns::kRun - 1) / CornerRuns::kRun;
}

Float3 toEngineNormal(const Vector& normal, const Matrix* inverse) {
    const Vector n =
        inverse ? Vector(Dot(normal, inverse->v1), Dot(normal, inverse->v2), Dot(normal, inverse->v3)) : normal;
    const Float length = n.GetLength();
    const Float factor = length > 0 ? 1 / length : 0;
    return {Float32(n.x * factor), Float32(n.y * factor), Float32(-n.z * factor)};
}

} // namespace

void forRuns(Int32 count, const std::function<void(Int32, Int32)>& body) {
    if (count <= CornerRuns::kRun) return body(0, count);
    shareWork(0, runCount(count) - 1,
              [&](Int32 run) { body(run * CornerRuns::kRun, std::min((run + 1) * CornerRuns::kRun, count)); });
}

CornerRuns::CornerRuns(const PolygonObject& mesh) : first(std::size_t(runCount(mesh.GetPolygonCount()))) {
    const Polygon* polygons = mesh.GetPolygons();
    forRuns(mesh.GetPolygonCount(), [&](Int32 begin, Int32 end) {
        Int32 sum = 0;
        for (Int32 i = begin; i < end; ++i) sum += cornersOf(polygons[i]);
        first[std::size_t(begin / kRun)] = sum;
    });
    for (Int32& run : first) corners += std::exchange(run, corners);
}

void forCornerRuns(const CornerRuns& runs, Int32 polygons, const std::function<void(Int32, Int32, Int32)>& body) {
    forRuns(polygons,
            [&](Int32 begin, Int32 end) { body(begin, end, runs.first[std::size_t(begin / CornerRuns::kRun)]); });
}

Bool MeshArrays::allocate(const MeshSize& size) {
    written = {};
    return vertexCounts.allocate(size.polygons) && materialIndices.allocate(size.polygons) &&
           objectIndices.allocate(size.polygons) && pointIndices.allocate(size.corners) &&
           normalIndices.allocate(size.corners) && uvwIndices.allocate(size.corners) && points.allocate(size.points) &&
           normals.allocate(size.corners) && uvws.allocate(size.corners);
}

void MeshArrays::free() {
    *this = {};
}

void MeshArrays::beginMesh(const Matrix* toWorld) {
    mirrored = toWorld && Dot(Cross(toWorld->v1, toWorld->v2), toWorld->v3) < 0;
}

void MeshArrays::addPoints(const PolygonObject& mesh, const Matrix* toWorld, Float32 scale) {
    const Vector* source = mesh.GetPoints();
    Float3* target = points.data() + written.points;
    const Matrix matrix = toWorld ? *toWorld : Matrix();
    forRuns(mesh.GetPointCount(), [&](Int32 begin, Int32 end) {
        for (Int32 i = begin; i < end; ++i) {
            const Vector p = toWorld ? matrix * source[i] : source[i];
            target[i] = {Float32(p.x * scale), Float32(p.y * scale), Float32(-p.z * scale)};
        }
    });
}

void MeshArrays::addPolygons(const PolygonObject& mesh, const CornerRuns& runs, const Matrix* toWorld,
                             Int32 objectIndex) {
    const std::unique_ptr<Vector, void (*)(void*)> phong(
        mesh.GetTag(tagType::phong) ? mesh.CreatePhongNormals() : nullptr, FreeMem);
    const Matrix inverse = toWorld ? toWorld->GetInverse() : Matrix();
    const Polygon* polygons = mesh.GetPolygons();
    // Points that a damaged mesh lacks become its first one. The host has no normals for such a mesh, and without a
    // phong tag every polygon has its own, which for a bent one is that of both halves.
    const auto safe = [count = UInt32(mesh.GetPointCount())](Int32 point) { return UInt32(point) < count ? point : 0; };
    const auto getNormal = [&](Int32 polygon, Int32 corner) {
        if (phong) return phong.get()[polygon * 4 + corner];
        const Polygon& corners = polygons[polygon];
        const auto edge = [&](Int32 from, Int32 to) {
            return mesh.GetPoints()[safe(to)] - mesh.GetPoints()[safe(from)];
        };
        return Cross(edge(corners.a, corners.c), edge(corners.b, corners.d)).GetNormalized();
    };
    forCornerRuns(runs, mesh.GetPolygonCount(), [&](Int32 begin, Int32 end, Int32 runCorner) {
        Int32 corner = written.corners + runCorner;
        for (Int32 i = begin; i < end; ++i) {
            const Int32 count = cornersOf(polygons[i]), last = count - 1;
            for (Int32 k = 0; k < count; ++k) {
                pointIndices[corner + k] = written.points + safe(polygons[i][hostCorner(k, last)]);
                normalIndices[corner + k] = corner + k;
                uvwIndices[corner + k] = corner + last - k;
                normals[corner + k] =
                    toEngineNormal(getNormal(i, last - hostCorner(k, last)), toWorld ? &inverse : nullptr);
            }
            vertexCounts[written.polygons + i] = count;
            objectIndices[written.polygons + i] = objectIndex;
            corner += count;
        }
    });
}

void MeshArrays::finishMesh(const PolygonObject& mesh, const CornerRuns& runs) {
    written.points += mesh.GetPointCount();
    written.polygons += mesh.GetPolygonCount();
    written.corners += runs.corners;
}

void MeshArrays::upload(ApiNode& node, const Lumora::Elements* meshPoints) const {
    struct Part {
        Attribute attribute;
        Lumora::Elements elements;
    };
    std::vector<Part> parts = {
        {Attribute::normals, normals},
        {Attribute::uvws, uvws},
        {Attribute::pointIndices, pointIndices},
        {Attribute::uvwIndices, uvwIndices},
        {Attribute::normalIndices, normalIndices},
        {Attribute::verticesPerPolygon, vertexCounts},
        {Attribute::materialIndices, materialIndices},
        {Attribute::objectIndices, objectIndices},
    };
    if (meshPoints) parts.push_back({Attribute::points, *meshPoints});
    const auto send = [&](Int32 i) {
        node.set(parts[std::size_t(i)].attribute, parts[std::size_t(i)].elements, false);
    };
    // The engine copies them.
    if (written.corners > CornerRuns::kRun) return shareWork(0, Int32(parts.size()) - 1, send);
    for (Int32 i = 0; i < Int32(parts.size()); ++i) send(i);
}
