// The host's primitives: generators whose cache is a polygon object.
#include "platform/host/objects/primitives.h"

#include "c4d/nodeData.h"
#include "platform/host/nodes/nodeAccess.h"

#include <algorithm>
#include <numbers>

namespace {

constexpr Int32 kRoundSegments = 36;

struct Mesh {
    std::vector<Vector> points;
    std::vector<Polygon> polygons;
    std::vector<UVWStruct> uvws;
};

// Turns what stands on the X-Z plane towards another axis, so that a texture stays upright for who looks at it.
Vector turn(const Vector& p, Int32 axis) {
    // The numbers 0 to 5 are the values of the axis parameter that Build reads; its fallback 2 is
    // plusY. That value, like one out of range, leaves the point as built. The other cases are
    // pure rotations, so polygons keep their winding.
    enum : Int32 { plusX, minusX, plusY, minusY, plusZ, minusZ };
    switch (axis) {
    case plusX:
        return {p.y, p.z, p.x};
    case minusX:
        return {-p.y, p.z, -p.x};
    case minusY:
        return {p.x, -p.y, -p.z};
    case plusZ:
        return {-p.x, p.z, p.y};
    case minusZ:
        return {p.x, p.z, -p.y};
    default:
        return p;
    }
}

// A profile turned about the Y axis, from top to bottom. A ring without radius is a single point.
struct Ring {
    Float radius, height;
};

// Joins neighbouring rings with one polygon per segment and pushes one UVWStruct with it, so
// polygons and uvws share an index. Points are shared between polygons, texture coordinates are
// not.
Mesh revolve(const std::vector<Ring>& profile, Int32 segments) {
    Mesh mesh;
    std::vector<Int32> firstPoint;
    for (const Ring& ring : profile) {
        firstPoint.push_back(Int32(mesh.points.size()));
        for (Int32 i = 0; i < (ring.radius > 0 ? segments : 1); ++i) {
            const Float angle = 2 * std::numbers::pi * i / segments;
            mesh.points.emplace_back(ring.radius * std::cos(angle), ring.height, ring.radius * std::sin(angle));
        }
    }
    // The modulo closes the circle: with 36 segments, corner 36 is point 0 of the ring again,
    // while its u still reaches 1.
    const auto point = [&](std::size_t ring, Int32 i) {
        return firstPoint[ring] + (profile[ring].radius > 0 ? i % segments : 0);
    };
    for (std::size_t ring = 0; ring + 1 < profile.size(); ++ring) {
        // v follows the ring's place in the profile, not its height: the four rings of a cylinder
        // get 0, 1/3, 2/3 and 1. With fewer than two rings the loop never divides.
        const Float v0 = Float(ring) / Float(profile.size() - 1), v1 = Float(ring + 1) / Float(profile.size() - 1);
        const Bool fromPoint = !(profile[ring].radius > 0), toPoint = !(profile[ring + 1].radius > 0);
        if (fromPoint && toPoint) continue;
        for (Int32 i = 0; i < segments; ++i) {
            const Float u0 = Float(i) / segments, u1 = Float(i + 1) / segments;
            const Int32 a = point(ring, i), b = point(ring, i + 1), c = point(ring + 1, i + 1), d = point(ring + 1, i);
            if (fromPoint) {
                mesh.polygons.emplace_back(a, c, d);
                // The fourth place repeats the third corner of the triangle. The tip lies at the
                // middle of its column: with 36 segments, the first triangle has u = 1/72 there.
                mesh.uvws.push_back({{(u0 + u1) / 2, v0, 0}, {u1, v1, 0}, {u0, v1, 0}, {u0, v1, 0}});
            } else if (toPoint) {
                mesh.polygons.emplace_back(a, b, c);
                mesh.uvws.push_back({{u0, v0, 0}, {u1, v0, 0}, {(u0 + u1) / 2, v1, 0}, {(u0 + u1) / 2, v1, 0}});
            } else {
                mesh.polygons.emplace_back(a, b, c, d);
                mesh.uvws.push_back({{u0, v0, 0}, {u1, v0, 0}, {u1, v1, 0}, {u0, v1, 0}});
            }
        }
    }
    return mesh;
}

Mesh cube(const BaseContainer& data) {
    const Vector half = data.GetVector(primitiveParam::cubeSize, Vector(200)) * 0.5;
    Mesh mesh;
    // The bits of the index pick the signs: 1 for x, 2 for y, 4 for z. Point 5 (4 + 1) is at +x,
    // -y, +z, and the corner table below depends on this numbering.
    for (Int32 i = 0; i < 8; ++i)
        mesh.points.emplace_back(i & 1 ? half.x : -half.x, i & 2 ? half.y : -half.y, i & 4 ? half.z : -half.z);
    mesh.polygons = {{0, 2, 3, 1}, {5, 7, 6, 4}, {4, 6, 2, 0}, {1, 3, 7, 5}, {2, 6, 7, 3}, {4, 0, 1, 5}};
    mesh.uvws.assign(6, {{0, 1, 0}, {0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
    return mesh;
}

constexpr Int32 kMostSegments = 1000; // a million polygons; more would take all memory

Mesh sphere(const BaseContainer& data) {
    const Float radius = data.GetFloat(primitiveParam::sphereRadius, 10);
    const Int32 segments = std::clamp(data.GetInt32(primitiveParam::sphereSegments, 24), 3, kMostSegments);
    // 24 segments give 12 steps from pole to pole. 3 would give a single step, just the two poles
    // without a surface, hence at least 2.
    const Int32 rings = std::max(2, segments / 2);
    std::vector<Ring> profile;
    for (Int32 i = 0; i <= rings; ++i) {
        const Float angle = std::numbers::pi * i / rings;
        // The poles get an exact 0, because the sine of pi can come out slightly above 0 in
        // floating point, and revolve would then build a full ring instead of one point.
        profile.push_back({i == 0 || i == rings ? 0 : radius * std::sin(angle), radius * std::cos(angle)});
    }
    return revolve(profile, segments);
}

Mesh disc(const BaseContainer& data) {
    const Float outer = data.GetFloat(primitiveParam::discOuter, 100);
    Mesh mesh = revolve({{data.GetFloat(primitiveParam::discInner), 0}, {outer, 0}}, kRoundSegments);
    // Replaces revolve's coordinates, which run around the disc, with a view along the Y axis.
    // With an outer radius of 100, x = 100 gives u = 1 and z = 100 gives v = 0. The test avoids a
    // division by 0.
    const auto flat = [&](Int32 point) {
        const Vector& p = mesh.points[point];
        return outer > 0 ? Vector(0.5 + 0.5 * p.x / outer, 0.5 - 0.5 * p.z / outer, 0) : Vector();
    };
    for (std::size_t i = 0; i < mesh.polygons.size(); ++i) {
        const Polygon& p = mesh.polygons[i];
        mesh.uvws[i] = {flat(p.a), flat(p.b), flat(p.c), flat(p.d)};
    }
    return mesh;
}

Mesh plane(const BaseContainer& data) {
    const Float width = data.GetFloat(primitiveParam::planeWidth, 400);
    const Float height = data.GetFloat(primitiveParam::planeHeight, 400);
    const Int32 columns = std::clamp(data.GetInt32(primitiveParam::planeSegmentsX, 1), 1, kMostSegments);
    const Int32 rows = std::clamp(data.GetInt32(primitiveParam::planeSegmentsY, 1), 1, kMostSegments);
    Mesh mesh;
    for (Int32 z = 0; z <= rows; ++z)
        for (Int32 x = 0; x <= columns; ++x)
            mesh.points.emplace_back((Float(x) / columns - 0.5) * width, 0, (Float(z) / rows - 0.5) * height);
    for (Int32 z = 0; z < rows; ++z)
        for (Int32 x = 0; x < columns; ++x) {
            // A row holds columns + 1 points, so b is the neighbour of a in the next row. With 2
            // columns, z = 0 and x = 1 give the corners 1, 4, 5, 2 and u from 0.5 to 1.
            const Int32 a = z * (columns + 1) + x, b = a + columns + 1;
            mesh.polygons.emplace_back(a, b, b + 1, a + 1);
            const Float u0 = Float(x) / columns, u1 = Float(x + 1) / columns;
            const Float v0 = 1 - Float(z) / rows, v1 = 1 - Float(z + 1) / rows;
            mesh.uvws.push_back({{u0, v0, 0}, {u0, v1, 0}, {u1, v1, 0}, {u1, v0, 0}});
        }
    return mesh;
}

Mesh cylinder(const BaseContainer& data) {
    const Float radius = data.GetFloat(primitiveParam::cylinderRadius, 50);
    const Float half = data.GetFloat(primitiveParam::cylinderHeight, 200) * 0.5;
    // The zero radius at both ends adds the caps, which share their rim points with the wall: 2 *
    // 36 + 2 = 74 points for a radius above 0.
    return revolve({{0, half}, {radius, half}, {radius, -half}, {0, -half}}, kRoundSegments);
}

Mesh cone(const BaseContainer&) {
    return revolve({{0, 100}, {100, -100}, {0, -100}}, kRoundSegments);
}

using Builder = Mesh(const BaseContainer& data);

// nullptr is also the answer isPrimitive goes by. Build calls the result directly, so
// PrimitiveData may only be registered for types that have a case here.
Builder* builderOf(Int32 type) {
    switch (type) {
    case objectType::cube:
        return cube;
    case objectType::sphere:
        return sphere;
    case objectType::disc:
        return disc;
    case objectType::plane:
        return plane;
    case objectType::cylinder:
        return cylinder;
    case objectType::cone:
        return cone;
    default:
        return nullptr;
    }
}

// What the mesh in a generator's cache takes over from the generator, beside the polygon object's own.
Bool isDataTag(const BaseTag* tag) {
    // GetVirtualObjects and Build both go by this choice: a type added here is cloned into the
    // cache, and its changes cause a rebuild.
    switch (tag->GetType()) {
    case tagType::phong:
    case tagType::uvw:
    case tagType::polygonSelection:
    case tagType::vertexMap:
    case tagType::vertexColor:
        return true;
    default:
        return false;
    }
}

class PrimitiveData : public ObjectData {
public:
    Bool Message(BaseList2D*, Int32, void*) override { return false; }

    BaseObject* GetVirtualObjects(BaseObject* object, HierarchyHelp* help) override {
        if (!object->GetDataInstance()->GetBool(objectParam::enabled, true)) return nullptr;
        // The order of the tags counts: dirty values 3 and 5 give 3 * 31 + 5 = 98, the reverse
        // gives 158. The arithmetic is done in UInt32, where a large value wraps around instead of
        // overflowing.
        Int32 tags = 0;
        for (BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext())
            if (isDataTag(tag)) tags = Int32(UInt32(tags) * 31 + UInt32(tag->GetDirty(dirty::dirtyAll)));
        // The cache contains clones of the data tags, so it is reused only while their combined
        // value equals the one stored at the last build.
        if (object->GetCache() && !object->CheckCache(help) && tags == tags_) return object->GetCache();
        tags_ = tags;
        return Build(object);
    }

private:
    Int32 tags_ = 0; // sum over the data tags when the cache was built

    static BaseObject* Build(BaseObject* object) {
        const BaseContainer& data = *object->GetDataInstance();
        Mesh mesh = builderOf(object->GetType())(data);
        for (Vector& point : mesh.points) point = turn(point, data.GetInt32(primitiveParam::axis, 2));

        PolygonObject* result = PolygonObject::Alloc();
        if (!result) return nullptr;
        result->SetName(object->GetName());
        NodeAccess::points(result) = std::move(mesh.points);
        NodeAccess::polygons(result) = std::move(mesh.polygons);
        for (BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext())
            if (isDataTag(tag)) result->InsertTag(static_cast<BaseTag*>(tag->GetClone()), result->GetLastTag());
        // A UVW tag cloned from the generator takes precedence over the built coordinates, so this
        // test has to come after the cloning loop.
        if (!result->GetTag(tagType::uvw))
            if (UVWTag* uvw = UVWTag::Alloc(0)) {
                NodeAccess::values(uvw) = std::move(mesh.uvws);
                result->InsertTag(uvw, result->GetLastTag());
            }
        return result;
    }
};

} // namespace

Bool isPrimitive(Int32 type) {
    return builderOf(type) != nullptr;
}

NodeData* makePrimitiveData() {
    return new PrimitiveData;
}
