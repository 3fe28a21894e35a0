// Geometry in its own space, ready for rays: built once, shared by all its instances and by later scenes.
#pragma once

#include "render/shading/texture.h"

#include <embree3/rtcore.h>

#include <mutex>

namespace Lumora::Render {

RTCDevice rayDevice();

class Shape {
public:
    // Triangles and hair of a mesh node; points that move do so from the first time to the second.
    static std::shared_ptr<const Shape> mesh(const NodeState& node, Vec2 shutter);
    static std::shared_ptr<const Shape> sphere(float radius);
    static std::shared_ptr<const Shape> quad(float width, float height); // around the origin, faces +z
    static std::shared_ptr<const Shape> box(Vec3 low, Vec3 high);        // a closed hull with outward normals
    static std::vector<AttributeRef> source(const NodeState& mesh);      // the attributes that mesh() reads

    Shape() = default;
    ~Shape();
    Shape(const Shape&) = delete;
    Shape& operator=(const Shape&) = delete;

    RTCScene scene() const { return rayScene; }
    const Bounds& bounds() const { return box_; }
    std::size_t triangleCount() const { return triangles.size(); }
    std::size_t hairCount() const { return strands; }
    std::size_t bytes() const;
    bool isRound() const { return round; }
    bool isHair(const RTCHit& hit) const { return hit.geomID == kHair; }

    // Completes a point that was hit, in object space: smooth normal, and when it is `mapped` the texture coordinates
    // and tangents. Gives the material slot.
    int complete(const RTCHit& hit, bool mapped, Point& point) const;
    Vec3 attribute(std::size_t nameHash, const Point& point) const; // of a vertex attribute, 0 when there is none

    // Triangles picked by their area, for light. Only after area(), which prepares it.
    std::uint32_t sampleTriangle(float u) const;
    float triangleProbability(std::uint32_t index) const;
    void triangleCorners(std::uint32_t index, Vec3 corners[3]) const;
    RTCHit hitOn(std::uint32_t index, float u, float v) const;
    float area() const;

private:
    enum Geometry : unsigned { kTriangles, kHair, kSphere };
    // A corner triangle of a polygon: corners 0, k and k + 1.
    struct Triangle {
        std::uint32_t polygon, slot;
        std::uint16_t size, k;
    };
    struct VertexAttribute {
        std::size_t nameHash;
        int width;
        std::span<const float> values;
    };

    void addTriangles(Vec2 shutter);
    void addHair(Vec2 shutter);
    void attach(RTCGeometry geometry, unsigned id);
    void commit();
    void corners(const Triangle& triangle, std::uint32_t slots[3], bool reversed) const;
    void map(const Vec3 corners[3], const std::uint32_t slots[3], Point& point) const;

    std::vector<AttributeRef> held; // keeps the spans alive
    std::span<const float> points, normals, uvws, cloneUvs, hairPoints, hairUvs, hairWidths, hairColors, hairTimes;
    std::size_t hairColorName = 0;
    std::span<const std::int32_t> pointIndices, normalIndices, uvwIndices, cloneUvIndices, materialSlots, hairSlots;
    std::span<const std::int32_t> polygonSizes, strandSizes;
    std::size_t pointSamples = 1;
    std::vector<Triangle> triangles;
    const std::uint32_t* trianglePoints = nullptr; // three indices each, in the ray library's memory
    std::vector<std::uint32_t> strandOf;           // by curve segment
    std::vector<std::uint32_t> colorOf;            // of the point where it begins; empty: hair has no colours
    std::vector<VertexAttribute> attributes;
    std::vector<float> ownPoints;
    std::size_t strands = 0;
    bool round = false;
    RTCScene rayScene = nullptr;
    Bounds box_;
    mutable std::once_flag areasMade;
    mutable std::vector<float> areaSums; // running sums by triangle
};

} // namespace Lumora::Render
