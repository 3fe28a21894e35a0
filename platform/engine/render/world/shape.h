// Geometry in its own space, ready for rays: built once, shared by all its instances and by later scenes.
#pragma once

#include "render/shading/texture.h"

#include <embree3/rtcore.h>

#include <mutex>

namespace Lumora::Render {

RTCDevice rayDevice();

// How often a mesh is subdivided; what becomes of its open edges (1 smooth, 2 corners stay, 3 all stays); for how many
// levels its edges stay sharp.
constexpr Attribute kSubdivisionLevels = Attribute::meshInt161, kSubdivisionBoundary = Attribute::meshInt162,
                    kSubdivisionSharpness = Attribute::meshValue163;

struct Shutter { // seconds
    float open = 0, close = 0;
    float frame = 0; // where things are that have no more than a speed
    auto operator<=>(const Shutter&) const = default;
};

// Each triangle of a mesh divided evenly, row by row from its first edge, with the corners in places of their own.
struct FineMesh {
    int steps = 0;                          // along each edge; 0: not divided
    std::vector<std::vector<float>> points; // when the shutter opens; when they move, also when it closes
    std::vector<float> normals;
    std::vector<std::uint32_t> corners; // three for each small triangle
};

// What shines of a mesh. Its triangles are picked by their area.
struct GlowingPart {
    std::vector<bool> slots;
    std::vector<std::uint32_t> triangles;
    std::vector<float> sums; // running, of their areas

    float area() const { return sums.empty() ? 0 : sums.back(); }
    std::uint32_t pick(float u) const;
};

class Shape {
public:
    // A corner triangle of a polygon: corners 0, k and k + 1.
    struct Triangle {
        std::uint32_t polygon, slot;
        std::uint16_t size, k;

        // Of its polygon. Quads begin at their second corner: the host parts them there too.
        std::uint32_t corner(int i) const {
            const std::uint32_t order = i == 0 ? 0U : k + std::uint32_t(i) - 1U;
            return size == 4 ? (order + 1) % 4 : order;
        }
    };

    // Triangles and hair of a mesh node; points that move do so while the shutter is open.
    static std::shared_ptr<const Shape> mesh(const NodeState& node, const Shutter& shutter, FineMesh fine = {});
    static bool moves(const NodeState& mesh);
    static std::shared_ptr<const Shape> sphere(float radius);
    // Around the origin, faces +z. Textures repeat so many times in each direction.
    static std::shared_ptr<const Shape> quad(float width, float height, float tiles = 1);
    static std::shared_ptr<const Shape> box(Vec3 low, Vec3 high);   // a closed hull with outward normals
    static std::vector<AttributeRef> source(const NodeState& mesh); // the attributes that mesh() reads

    Shape() = default;
    ~Shape();
    Shape(const Shape&) = delete;
    Shape& operator=(const Shape&) = delete;

    RTCScene scene() const { return rayScene; }
    const Bounds& bounds() const { return box_; }
    std::size_t triangleCount() const { return fine.steps ? fine.corners.size() / 3 : triangles.size(); }
    const Triangle& triangle(std::uint32_t index) const { return triangles[index]; } // of one that is not divided
    std::span<const float> places() const { return points; }                         // when the shutter opens
    std::size_t hairCount() const { return strands; }
    std::size_t bytes() const;
    bool isRound() const { return round; }
    bool isHair(const RTCHit& hit) const { return hit.geomID == kHair; }
    std::uint32_t strandAt(std::uint32_t primitive) const { // 0 beside hair
        return primitive < strandOf.size() ? strandOf[primitive] : 0;
    }

    // Completes a point that was hit, in object space: smooth normal, and when it is `mapped` the texture coordinates
    // and tangents. Gives the material slot.
    int complete(const RTCHit& hit, bool mapped, Point& point) const;
    Vec3 attribute(std::size_t nameHash, const Point& point) const; // of a vertex attribute, 0 when there is none

    void triangleCorners(std::uint32_t index, Vec3 corners[3]) const;
    float triangleArea(std::uint32_t index) const;
    RTCHit hitOn(std::uint32_t index, float u, float v) const;
    // The triangles whose material slots glow; slots beyond the last one count as that.
    std::shared_ptr<const GlowingPart> glowingPart(const std::vector<bool>& slots) const;

private:
    enum Geometry : unsigned { kTriangles, kHair, kSphere };
    struct VertexAttribute {
        std::size_t nameHash;
        int width;
        std::span<const float> values;
    };

    void addTriangles(const Shutter& shutter);
    std::vector<float> placesAt(float time, const Shutter& shutter) const;
    void addFine();
    void addHair(const Shutter& shutter);
    void attach(RTCGeometry geometry, unsigned id);
    void commit();
    void corners(const Triangle& triangle, std::uint32_t slots[3], bool reversed) const;
    // The triangle of the mesh that a point lies in, and where in it.
    std::uint32_t undivided(std::uint32_t triangle, Vec2& barycentric) const;
    void undividedCorners(const Triangle& triangle, Vec3 corners[3]) const;
    void map(const Vec3 corners[3], const std::uint32_t slots[3], Vec2 barycentric, Point& point) const;

    std::vector<AttributeRef> held; // keeps the spans alive
    std::span<const float> points, velocities, normals, uvws, cloneUvs, hairPoints, hairUvs, hairWidths, hairColors,
        hairTimes;
    std::size_t hairColorName = 0;
    std::span<const std::int32_t> pointIndices, normalIndices, uvwIndices, cloneUvIndices, materialSlots, hairSlots;
    std::span<const std::int32_t> polygonSizes, strandSizes;
    std::size_t pointSamples = 1;
    std::vector<Triangle> triangles;
    const std::uint32_t* trianglePoints = nullptr; // three indices each, in the ray library's memory
    std::vector<std::uint32_t> strandOf;           // by curve segment
    std::vector<std::uint32_t> startOf;            // the same: the point where it begins
    std::vector<VertexAttribute> attributes;
    std::vector<float> ownPoints;
    FineMesh fine;
    std::size_t strands = 0;
    bool round = false;
    RTCScene rayScene = nullptr;
    Bounds box_;
    mutable std::mutex glowLock;
    mutable std::shared_ptr<const GlowingPart> lastGlow; // that was asked for
};

} // namespace Lumora::Render
