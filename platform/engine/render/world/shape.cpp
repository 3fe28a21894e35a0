#include "render/world/shape.h"

#include "render/world/rayBuffer.h"

#include <cstring>

namespace Lumora::Render {

namespace {

constexpr Attribute kMeshSource[] = {Attribute::points,
                                     Attribute::velocities,
                                     kSubdivisionLevels,
                                     kSubdivisionSharpness,
                                     kSubdivisionBoundary,
                                     Attribute::pointIndices,
                                     Attribute::verticesPerPolygon,
                                     Attribute::normals,
                                     Attribute::normalIndices,
                                     Attribute::uvws,
                                     Attribute::uvwIndices,
                                     Attribute::cloneUvs,
                                     Attribute::cloneUvIndices,
                                     Attribute::materialIndices,
                                     Attribute::hairPoints,
                                     Attribute::strandPointCounts,
                                     Attribute::hairWidths,
                                     Attribute::hairColors,
                                     Attribute::strandUvs,
                                     Attribute::strandMaterials,
                                     Attribute::floatAttribute1Name,
                                     Attribute::floatAttribute1Values,
                                     Attribute::colorAttribute1Name,
                                     Attribute::colorAttribute1Values,
                                     Attribute::floatAttribute2Name,
                                     Attribute::floatAttribute2Values,
                                     Attribute::floatAttribute3Name,
                                     Attribute::floatAttribute3Values,
                                     Attribute::floatAttribute4Name,
                                     Attribute::floatAttribute4Values,
                                     Attribute::colorAttribute2Name,
                                     Attribute::colorAttribute2Values};

struct NamedValues {
    Attribute name, values;
    int width;
};
constexpr NamedValues kVertexAttributes[] = {
    {Attribute::floatAttribute1Name, Attribute::floatAttribute1Values, 1},
    {Attribute::floatAttribute2Name, Attribute::floatAttribute2Values, 1},
    {Attribute::floatAttribute3Name, Attribute::floatAttribute3Values, 1},
    {Attribute::floatAttribute4Name, Attribute::floatAttribute4Values, 1},
    {Attribute::colorAttribute1Name, Attribute::colorAttribute1Values, 3},
    {Attribute::colorAttribute2Name, Attribute::colorAttribute2Values, 3},
};

constexpr float kDefaultHairWidth = 0.001F;

Vec3 at(std::span<const float> values, std::size_t index) {
    return 3 * index + 2 < values.size() ? Vec3{values[3 * index], values[3 * index + 1], values[3 * index + 2]}
                                         : Vec3{};
}

// What a mesh has at the corners of a triangle; false when it has no such values there.
bool cornerValues(std::span<const float> values, std::span<const std::int32_t> indices, const std::uint32_t slots[3],
                  Vec3 found[3]) {
    if (values.empty() || std::max({slots[0], slots[1], slots[2]}) >= indices.size()) return false;
    for (int i = 0; i < 3; ++i) found[i] = at(values, indices[slots[i]]);
    return true;
}

Vec3 between(const Vec3 v[3], Vec2 barycentric) {
    return v[0] * (1 - barycentric.x - barycentric.y) + v[1] * barycentric.x + v[2] * barycentric.y;
}

// From a triangle to the smooth surface: the mean of where the point lies on the planes that touch it at the corners.
Vec3 liftOf(const Vec3 corners[3], const Vec3 normals[3], Vec2 barycentric) {
    const float weights[] = {1 - barycentric.x - barycentric.y, barycentric.x, barycentric.y};
    const Vec3 on = between(corners, barycentric);
    Vec3 sum;
    for (int i = 0; i < 3; ++i) {
        const Vec3 n = normalize(normals[i]);
        sum += n * (weights[i] * std::max(0.F, -dot(on - corners[i], n)));
    }
    return sum;
}

// One moment of values that come with all their samples, element after element.
std::vector<float> moment(std::span<const float> values, std::span<const float> times, float time) {
    const std::size_t samples = times.size();
    std::size_t after = 0;
    while (after < samples && times[after] < time) ++after;
    const std::size_t a = after == 0 ? 0 : after - 1, b = std::min(after, samples - 1);
    const float t = times[b] > times[a] ? saturate((time - times[a]) / (times[b] - times[a])) : 0;
    std::vector<float> result(values.size() / samples + 1); // and one to spare for the ray library
    for (std::size_t i = 0; i + 1 < result.size(); ++i) {
        const std::size_t base = i / 3 * samples * 3 + i % 3;
        result[i] = lerp(values[base + 3 * a], values[base + 3 * b], t);
    }
    return result;
}

} // namespace

RTCDevice rayDevice() {
    static const RTCDevice device = rtcNewDevice(nullptr); // lives as long as the process
    return device;
}

Shape::~Shape() {
    if (rayScene) rtcReleaseScene(rayScene);
}

std::vector<AttributeRef> Shape::source(const NodeState& mesh) {
    std::vector<AttributeRef> result;
    for (const Attribute id : kMeshSource) result.push_back(mesh.attributeRef(id));
    return result;
}

void Shape::attach(RTCGeometry geometry, unsigned id) {
    rtcCommitGeometry(geometry);
    rtcAttachGeometryByID(rayScene, geometry, id);
    rtcReleaseGeometry(geometry);
}

void Shape::commit() {
    rtcSetSceneFlags(rayScene, RTC_SCENE_FLAG_ROBUST);
    rtcCommitScene(rayScene);
    RTCBounds b;
    rtcGetSceneBounds(rayScene, &b);
    if (b.lower_x <= b.upper_x) box_ = {{b.lower_x, b.lower_y, b.lower_z}, {b.upper_x, b.upper_y, b.upper_z}};
}

bool Shape::moves(const NodeState& mesh) {
    const auto isAnimated = [&](Attribute id) {
        const AttributeData* data = mesh.attribute(id);
        return data && data->times.size() > 1;
    };
    return isAnimated(Attribute::points) || isAnimated(Attribute::hairPoints) ||
           !array<float>(mesh, Attribute::velocities).empty();
}

std::shared_ptr<const Shape> Shape::mesh(const NodeState& node, const Shutter& shutter, FineMesh fine) {
    auto shape = std::make_shared<Shape>();
    shape->fine = std::move(fine);
    shape->held = source(node);
    shape->points = array<float>(node, Attribute::points);
    shape->velocities = array<float>(node, Attribute::velocities);
    shape->normals = array<float>(node, Attribute::normals);
    shape->uvws = array<float>(node, Attribute::uvws);
    shape->cloneUvs = array<float>(node, Attribute::cloneUvs);
    shape->pointIndices = array<std::int32_t>(node, Attribute::pointIndices);
    shape->normalIndices = array<std::int32_t>(node, Attribute::normalIndices);
    shape->uvwIndices = array<std::int32_t>(node, Attribute::uvwIndices);
    shape->cloneUvIndices = array<std::int32_t>(node, Attribute::cloneUvIndices);
    shape->materialSlots = array<std::int32_t>(node, Attribute::materialIndices);
    shape->polygonSizes = array<std::int32_t>(node, Attribute::verticesPerPolygon);
    shape->hairPoints = array<float>(node, Attribute::hairPoints);
    shape->hairWidths = array<float>(node, Attribute::hairWidths);
    shape->hairUvs = array<float>(node, Attribute::strandUvs);
    shape->hairSlots = array<std::int32_t>(node, Attribute::strandMaterials);
    shape->strandSizes = array<std::int32_t>(node, Attribute::strandPointCounts);
    for (const NamedValues& v : kVertexAttributes)
        if (const auto values = array<float>(node, v.values); !values.empty())
            shape->attributes.push_back({std::hash<std::string_view>{}(text(node, v.name)), v.width, values});
    shape->hairColors = array<float>(node, Attribute::hairColors);
    shape->hairColorName = std::hash<std::string_view>{}(text(node, Attribute::colorAttribute1Name));
    if (const AttributeData* strands = node.attribute(Attribute::hairPoints); strands && strands->times.size() > 1)
        shape->hairTimes = strands->times;
    shape->rayScene = rtcNewScene(rayDevice());
    const AttributeData* points = node.attribute(Attribute::points);
    if (points && points->times.size() > 1) shape->pointSamples = points->times.size();
    shape->addTriangles(shutter);
    shape->addHair(shutter);
    shape->commit();
    return shape;
}

// Empty when the points stand still.
std::vector<float> Shape::placesAt(float time, const Shutter& shutter) const {
    if (pointSamples > 1) return moment(points, held.front()->times, time);
    if (velocities.size() < points.size() || (shutter.open == shutter.frame && shutter.close == shutter.frame))
        return {};
    std::vector<float> moved(points.begin(), points.end());
    for (std::size_t i = 0; i < moved.size(); ++i) moved[i] += velocities[i] * (time - shutter.frame);
    moved.push_back(0); // to spare for the ray library
    return moved;
}

static void copyPoints(RTCGeometry geometry, unsigned step, std::span<const float> values, std::size_t count) {
    void* buffer = makeBuffer(geometry, RTC_BUFFER_TYPE_VERTEX, step, RTC_FORMAT_FLOAT3, 3 * sizeof(float), count);
    std::memcpy(buffer, values.data(), count * 3 * sizeof(float));
}

void Shape::addTriangles(const Shutter& shutter) {
    const std::size_t pointCount = points.size() / 3 / pointSamples;
    std::size_t slot = 0;
    const auto valid = [&](std::size_t s) { return std::size_t(pointIndices[s]) < pointCount; };
    for (std::size_t p = 0; p < polygonSizes.size(); ++p) {
        const std::size_t size = std::max(0, polygonSizes[p]);
        if (slot + size > pointIndices.size()) break;
        for (std::size_t k = 1; k + 1 < size && size <= 0xffff; ++k)
            if (valid(slot) && valid(slot + k) && valid(slot + k + 1))
                triangles.push_back({std::uint32_t(p), std::uint32_t(slot), std::uint16_t(size), std::uint16_t(k)});
        slot += size;
    }
    triangles.shrink_to_fit();
    if (triangles.empty()) return;
    std::vector<float> later = placesAt(shutter.close, shutter);
    if (!later.empty()) {
        ownPoints = placesAt(shutter.open, shutter);
        points = ownPoints;
    }
    if (fine.steps) return addFine();

    const RTCGeometry geometry = rtcNewGeometry(rayDevice(), RTC_GEOMETRY_TYPE_TRIANGLE);
    auto* indices = static_cast<std::uint32_t*>(
        makeBuffer(geometry, RTC_BUFFER_TYPE_INDEX, 0, RTC_FORMAT_UINT3, 3 * sizeof(std::uint32_t), triangles.size()));
    trianglePoints = indices;
    for (const Triangle& t : triangles)
        for (int i = 0; i < 3; ++i) *indices++ = std::uint32_t(pointIndices[t.slot + t.corner(i)]);

    if (!later.empty()) {
        rtcSetGeometryTimeStepCount(geometry, 2);
        copyPoints(geometry, 0, points, pointCount);
        copyPoints(geometry, 1, later, pointCount);
    } else if (std::get<std::vector<float>>(held.front()->values).capacity() > points.size()) {
        // The ray library reads one float past the last point, so it may use the array itself.
        rtcSetSharedGeometryBuffer(geometry, RTC_BUFFER_TYPE_VERTEX, 0, RTC_FORMAT_FLOAT3, points.data(), 0,
                                   3 * sizeof(float), pointCount);
    } else {
        copyPoints(geometry, 0, points, pointCount);
    }
    attach(geometry, kTriangles);
}

void Shape::addFine() {
    const RTCGeometry geometry = rtcNewGeometry(rayDevice(), RTC_GEOMETRY_TYPE_TRIANGLE);
    rtcSetSharedGeometryBuffer(geometry, RTC_BUFFER_TYPE_INDEX, 0, RTC_FORMAT_UINT3, fine.corners.data(), 0,
                               3 * sizeof(std::uint32_t), fine.corners.size() / 3);
    rtcSetGeometryTimeStepCount(geometry, unsigned(fine.points.size()));
    for (unsigned step = 0; step < fine.points.size(); ++step)
        copyPoints(geometry, step, fine.points[step], fine.points[step].size() / 3);
    attach(geometry, kTriangles);
}

void Shape::addHair(const Shutter& shutter) {
    const std::size_t samples = !held.empty() && hairPoints.size() && !strandSizes.empty() ? 1 : 0;
    if (!samples) return;
    std::vector<std::uint32_t> segments;
    std::size_t first = 0;
    const std::size_t count = hairPoints.size() / 3 / std::max<std::size_t>(1, hairTimes.size());
    for (std::size_t s = 0; s < strandSizes.size(); ++s) {
        const std::size_t size = std::max(0, strandSizes[s]);
        if (first + size > count) break;
        for (std::size_t i = 0; i + 1 < size; ++i) {
            segments.push_back(std::uint32_t(first + i));
            strandOf.push_back(std::uint32_t(s));
        }
        first += size;
        ++strands;
    }
    if (segments.empty()) return;
    const RTCGeometry geometry = rtcNewGeometry(rayDevice(), RTC_GEOMETRY_TYPE_ROUND_LINEAR_CURVE);
    void* indices =
        makeBuffer(geometry, RTC_BUFFER_TYPE_INDEX, 0, RTC_FORMAT_UINT, sizeof(std::uint32_t), segments.size());
    std::memcpy(indices, segments.data(), segments.size() * sizeof(std::uint32_t));
    startOf = std::move(segments);
    const auto copied = [&](unsigned step, std::span<const float> places) {
        auto* vertices = static_cast<float*>(
            makeBuffer(geometry, RTC_BUFFER_TYPE_VERTEX, step, RTC_FORMAT_FLOAT4, 4 * sizeof(float), count));
        for (std::size_t i = 0; i < count; ++i) {
            std::copy_n(places.data() + 3 * i, 3, vertices + 4 * i);
            vertices[4 * i + 3] = (i < hairWidths.size() ? hairWidths[i] : kDefaultHairWidth) / 2;
        }
    };
    if (hairTimes.empty()) {
        copied(0, hairPoints);
    } else {
        rtcSetGeometryTimeStepCount(geometry, 2);
        copied(0, moment(hairPoints, hairTimes, shutter.open));
        copied(1, moment(hairPoints, hairTimes, shutter.close));
    }
    attach(geometry, kHair);
}

std::shared_ptr<const Shape> Shape::sphere(float radius) {
    auto shape = std::make_shared<Shape>();
    shape->rayScene = rtcNewScene(rayDevice());
    const RTCGeometry geometry = rtcNewGeometry(rayDevice(), RTC_GEOMETRY_TYPE_SPHERE_POINT);
    auto* v =
        static_cast<float*>(makeBuffer(geometry, RTC_BUFFER_TYPE_VERTEX, 0, RTC_FORMAT_FLOAT4, 4 * sizeof(float), 1));
    v[0] = v[1] = v[2] = 0;
    v[3] = radius;
    shape->round = true;
    shape->attach(geometry, kSphere);
    shape->commit();
    return shape;
}

namespace {

AttributeRef data(std::vector<float> values, std::size_t width) {
    return std::make_shared<const AttributeData>(AttributeData{std::move(values), width, {}});
}
AttributeRef data(std::vector<std::int32_t> values) {
    return std::make_shared<const AttributeData>(AttributeData{std::move(values), 1, {}});
}

// A mesh of quads, each with so many tiles of its textures in each direction.
std::shared_ptr<const Shape> quads(std::vector<float> points, std::vector<std::int32_t> indices, float tiles = 1) {
    NodeState node;
    node.type = NodeType::mesh;
    std::vector<std::int32_t> uvIndices;
    for (std::size_t i = 0; i < indices.size(); ++i)
        uvIndices.push_back(int(3 - i % 4)); // texture corners run backwards
    node.attributes = {{Attribute::points, data(std::move(points), 3)},
                       {Attribute::verticesPerPolygon, data(std::vector<std::int32_t>(indices.size() / 4, 4))},
                       {Attribute::pointIndices, data(std::move(indices))},
                       {Attribute::uvws, data({0, 0, 0, tiles, 0, 0, tiles, tiles, 0, 0, tiles, 0}, 3)},
                       {Attribute::uvwIndices, data(std::move(uvIndices))}};
    return Shape::mesh(node, {});
}

} // namespace

std::shared_ptr<const Shape> Shape::quad(float width, float height, float tiles) {
    const float x = width / 2, y = height / 2;
    return quads({-x, -y, 0, x, -y, 0, x, y, 0, -x, y, 0}, {0, 1, 2, 3}, tiles);
}

std::shared_ptr<const Shape> Shape::box(Vec3 a, Vec3 b) {
    return quads({a.x, a.y, a.z, b.x, a.y, a.z, b.x, b.y, a.z, a.x, b.y, a.z,
                  a.x, a.y, b.z, b.x, a.y, b.z, b.x, b.y, b.z, a.x, b.y, b.z},
                 {0, 3, 2, 1, 4, 5, 6, 7, 0, 1, 5, 4, 2, 3, 7, 6, 1, 2, 6, 5, 0, 4, 7, 3});
}

std::size_t Shape::bytes() const {
    std::size_t sum = sizeof(Shape) + triangles.size() * sizeof(Triangle) + triangleCount() * (12 + 60) +
                      strandOf.size() * 80 + fine.normals.size() * 2 * sizeof(float);
    for (const AttributeRef& a : held)
        if (a) sum += array<float>(a.get()).size_bytes() + array<std::int32_t>(a.get()).size_bytes();
    return sum;
}

// Texture and normal corners run against the points.
void Shape::corners(const Triangle& t, std::uint32_t slots[3], bool reversed) const {
    for (int i = 0; i < 3; ++i) slots[i] = t.slot + (reversed ? t.size - 1U - t.corner(i) : t.corner(i));
}

int Shape::complete(const RTCHit& hit, bool mapped, Point& p) const {
    p.shape = this;
    p.onHair = hit.geomID == kHair;
    p.primitive = hit.primID;
    p.barycentric = {hit.u, hit.v};
    p.geometricNormal = p.smoothNormal = normalize({hit.Ng_x, hit.Ng_y, hit.Ng_z});
    if (hit.geomID == kSphere) {
        if (!mapped) return 0;
        const Vec3 n = p.geometricNormal;
        p.uvw = {std::atan2(n.x, n.z) / (2 * kPi) + 0.5F, std::asin(std::clamp(n.y, -1.F, 1.F)) / kPi + 0.5F, 0};
        p.tangentU = Vec3{n.z, 0, -n.x} * (2 * kPi);
        p.tangentV = cross(n, p.tangentU) / 2;
        return 0;
    }
    if (hit.geomID == kHair) {
        const std::uint32_t strand = strandOf[hit.primID];
        const std::size_t start = startOf[hit.primID];
        p.tangentU = at(hairPoints, start + 1) - at(hairPoints, start);
        p.lift = p.geometricNormal * -(start < hairWidths.size() ? hairWidths[start] : kDefaultHairWidth);
        if (2 * strand + 1 < hairUvs.size()) p.uvw = {hairUvs[2 * strand], hairUvs[2 * strand + 1], 0};
        const auto root = std::ranges::lower_bound(strandOf, strand) - strandOf.begin();
        p.uvw.z = (float(hit.primID - root) + hit.u) / float(strandSizes[strand] - 1);
        return strand < hairSlots.size() ? hairSlots[strand] : 0;
    }
    Vec2 place = p.barycentric;
    const Triangle& t = triangles[undivided(hit.primID, place)];
    std::uint32_t slots[3];
    corners(t, slots, true);
    Vec3 c[3], normal[3];
    if (fine.steps)
        for (int i = 0; i < 3; ++i) normal[i] = at(fine.normals, fine.corners[3 * std::size_t(hit.primID) + i]);
    const bool smooth = fine.steps || cornerValues(normals, normalIndices, slots, normal);
    if (smooth || mapped) triangleCorners(hit.primID, c);
    if (smooth) {
        const Vec3 mean = between(normal, p.barycentric);
        if (dot(mean, mean) > 1e-12F) p.smoothNormal = normalize(mean);
        if (dot(p.smoothNormal, p.geometricNormal) < 0.99999F) p.lift = liftOf(c, normal, p.barycentric);
    }
    if (mapped && fine.steps) undividedCorners(t, c);
    if (mapped) map(c, slots, place, p);
    return t.polygon < materialSlots.size() ? materialSlots[t.polygon] : 0;
}

void Shape::map(const Vec3 c[3], const std::uint32_t slots[3], Vec2 place, Point& p) const {
    Vec3 uv[3], clone[3];
    const Vec3 e1 = c[1] - c[0], e2 = c[2] - c[0];
    const bool hasOwn = cornerValues(uvws, uvwIndices, slots, uv);
    p.uvw = hasOwn ? between(uv, place) : p.object;
    if (cornerValues(cloneUvs, cloneUvIndices, slots, clone)) p.cloneUv = between(clone, place);
    // How the position changes with the texture coordinates.
    const Vec3 du = uv[1] - uv[0], dv = uv[2] - uv[0];
    if (const float d = du.x * dv.y - du.y * dv.x; hasOwn && std::abs(d) > 1e-12F) {
        p.tangentU = (e1 * dv.y - e2 * du.y) / d;
        p.tangentV = (e2 * du.x - e1 * dv.x) / d;
    } else {
        const Frame frame(p.geometricNormal);
        p.tangentU = frame.x;
        p.tangentV = frame.y;
    }
}

Vec3 Shape::attribute(std::size_t nameHash, const Point& p) const {
    if (p.onHair) {
        const std::size_t first = startOf[p.primitive];
        if (nameHash != hairColorName || 3 * (first + 1) >= hairColors.size()) return {};
        return at(hairColors, first) * (1 - p.barycentric.x) + at(hairColors, first + 1) * p.barycentric.x;
    }
    for (const VertexAttribute& a : attributes) {
        if (a.nameHash != nameHash || p.primitive >= triangleCount()) continue;
        std::uint32_t slots[3];
        Vec2 place = p.barycentric;
        corners(triangles[undivided(p.primitive, place)], slots, false);
        const float weights[] = {1 - place.x - place.y, place.x, place.y};
        Vec3 sum;
        for (int i = 0; i < 3; ++i) {
            if (std::size_t(slots[i] + 1) * a.width > a.values.size()) return {};
            sum += (a.width == 3 ? at(a.values, slots[i]) : Vec3{a.values[slots[i]]}) * weights[i];
        }
        return sum;
    }
    return {};
}

std::uint32_t Shape::undivided(std::uint32_t index, Vec2& barycentric) const {
    if (!fine.steps) return index;
    const int steps = fine.steps, square = steps * steps, part = int(index % std::uint32_t(square)),
              row = steps - int(std::ceil(std::sqrt(double(square - part)))), inRow = part - row * (2 * steps - row);
    const auto [u, v] = barycentric;
    const Vec2 place = inRow % 2 ? Vec2{float(inRow / 2 + 1) - v, float(row) + u + v} // points down
                                 : Vec2{float(inRow / 2) + u, float(row) + v};
    barycentric = {place.x / float(steps), place.y / float(steps)};
    return index / std::uint32_t(square);
}

void Shape::undividedCorners(const Triangle& t, Vec3 result[3]) const {
    for (int i = 0; i < 3; ++i) result[i] = at(points, std::size_t(pointIndices[t.slot + t.corner(i)]));
}

void Shape::triangleCorners(std::uint32_t index, Vec3 result[3]) const {
    if (fine.steps) {
        for (int i = 0; i < 3; ++i) result[i] = at(fine.points.front(), fine.corners[3 * std::size_t(index) + i]);
        return;
    }
    for (int i = 0; i < 3; ++i) {
        const float* p = &points[3 * std::size_t(trianglePoints[3 * std::size_t(index) + i])];
        result[i] = {p[0], p[1], p[2]};
    }
}

float Shape::triangleArea(std::uint32_t index) const {
    Vec3 c[3];
    triangleCorners(index, c);
    return length(cross(c[1] - c[0], c[2] - c[0])) / 2;
}

std::shared_ptr<const GlowingPart> Shape::glowingPart(const std::vector<bool>& slots) const {
    const std::lock_guard lock(glowLock);
    if (lastGlow && lastGlow->slots == slots) return lastGlow;
    auto part = std::make_shared<GlowingPart>();
    part->slots = slots;
    float sum = 0;
    for (std::uint32_t i = 0; i < triangleCount(); ++i) {
        Vec2 place{};
        const std::uint32_t polygon = triangles[undivided(i, place)].polygon;
        const int slot = polygon < materialSlots.size() ? materialSlots[polygon] : 0;
        if (!slots[std::size_t(std::clamp(slot, 0, int(slots.size()) - 1))]) continue;
        part->triangles.push_back(i);
        part->sums.push_back(sum += triangleArea(i));
    }
    return lastGlow = std::move(part);
}

std::uint32_t GlowingPart::pick(float u) const {
    const auto found = std::upper_bound(sums.begin(), sums.end(), u * sums.back());
    return triangles[std::size_t(std::min<std::ptrdiff_t>(found - sums.begin(), std::ptrdiff_t(sums.size()) - 1))];
}

RTCHit Shape::hitOn(std::uint32_t index, float u, float v) const {
    Vec3 c[3];
    triangleCorners(index, c);
    const Vec3 n = cross(c[1] - c[0], c[2] - c[0]);
    return {n.x, n.y, n.z, u, v, index, kTriangles, {}};
}

} // namespace Lumora::Render
