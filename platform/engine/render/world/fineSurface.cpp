#include "render/world/fineSurface.h"

#include "render/workers.h"
#include "render/world/displacement.h"
#include "render/world/rayBuffer.h"

#include <atomic>

namespace Lumora::Render {

namespace {

constexpr std::size_t kMostTriangles = 1 << 20;
constexpr int kMostSteps = 512;
constexpr int kTogether = 32; // triangles for one thread

using Points = std::vector<Vec3>; // of the grid of each triangle, one after the other

// The smooth surface that the polygons of a mesh stand for, from the ray library.
class SmoothSurface {
public:
    SmoothSurface(const NodeState& mesh, const Shape& shape) {
        const auto corners = array<std::int32_t>(mesh, Attribute::pointIndices),
                   sizes = array<std::int32_t>(mesh, Attribute::verticesPerPolygon);
        const std::size_t points = shape.places().size() / 3;
        std::size_t sum = 0;
        for (const int size : sizes) sum += std::size_t(std::clamp(size, 0, 1 << 20));
        const bool sound = sum == corners.size() && std::ranges::all_of(sizes, [](int size) { return size >= 3; }) &&
                           std::ranges::all_of(corners, [&](int i) { return i >= 0 && std::size_t(i) < points; }) &&
                           std::ranges::all_of(shape.places(), [](float v) { return std::abs(v) < 1e15F; });
        if (!sound) return; // damaged: stays as it is
        geometry = rtcNewGeometry(rayDevice(), RTC_GEOMETRY_TYPE_SUBDIVISION);
        const auto copied = [&]<class T>(RTCBufferType type, RTCFormat format, std::span<const T> from,
                                         std::size_t in) {
            void* to = makeBuffer(geometry, type, 0, format, in * sizeof(T), from.size() / in);
            std::copy(from.begin(), from.end(), static_cast<T*>(to));
        };
        // The library reads a fourth number, too, and ends the program when it is none.
        auto* places = static_cast<float*>(
            makeBuffer(geometry, RTC_BUFFER_TYPE_VERTEX, 0, RTC_FORMAT_FLOAT3, 4 * sizeof(float), points));
        for (std::size_t i = 0; i < 4 * points; ++i) places[i] = i % 4 < 3 ? shape.places()[i / 4 * 3 + i % 4] : 0;
        copied(RTC_BUFFER_TYPE_INDEX, RTC_FORMAT_UINT, corners, 1);
        copied(RTC_BUFFER_TYPE_FACE, RTC_FORMAT_UINT, sizes, 1);
        if (const float sharpness = triple(mesh, kSubdivisionSharpness).x; sharpness > 0) {
            std::vector<std::int32_t> edges;
            for (std::size_t first = 0, p = 0; p < sizes.size(); first += std::size_t(sizes[p++]))
                for (int i = 0; i < sizes[p]; ++i)
                    for (const int end : {i, (i + 1) % sizes[p]}) edges.push_back(corners[first + std::size_t(end)]);
            const std::vector<float> weights(edges.size() / 2, sharpness);
            copied(RTC_BUFFER_TYPE_EDGE_CREASE_INDEX, RTC_FORMAT_UINT2, std::span<const std::int32_t>(edges), 2);
            copied(RTC_BUFFER_TYPE_EDGE_CREASE_WEIGHT, RTC_FORMAT_FLOAT, std::span<const float>(weights), 1);
        }
        constexpr RTCSubdivisionMode kBoundaries[] = {
            RTC_SUBDIVISION_MODE_SMOOTH_BOUNDARY, RTC_SUBDIVISION_MODE_SMOOTH_BOUNDARY,
            RTC_SUBDIVISION_MODE_PIN_CORNERS, RTC_SUBDIVISION_MODE_PIN_BOUNDARY};
        rtcSetGeometrySubdivisionMode(geometry, 0, kBoundaries[std::clamp(integer(mesh, kSubdivisionBoundary), 0, 3)]);
        rtcCommitGeometry(geometry);
    }
    ~SmoothSurface() {
        if (geometry) rtcReleaseGeometry(geometry);
    }
    SmoothSurface(const SmoothSurface&) = delete;
    SmoothSurface& operator=(const SmoothSurface&) = delete;

    // False where it is not known.
    bool find(const Shape::Triangle& t, float u, float v, Vec3& place) const {
        constexpr Vec2 kSquare[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
        if (!geometry || t.size > 4) return false;
        Vec2 at;
        if (t.size == 4) {
            const Vec2 a = kSquare[t.corner(0)], b = kSquare[t.corner(1)], c = kSquare[t.corner(2)];
            const float w = 1 - u - v;
            at = {a.x * w + b.x * u + c.x * v, a.y * w + b.y * u + c.y * v};
        } else {
            at = inThird({1 - u - v, u, v});
        }
        float found[4];
        rtcInterpolate1(geometry, t.polygon, at.x, at.y, RTC_BUFFER_TYPE_VERTEX, 0, found, nullptr, nullptr, 3);
        place = {found[0], found[1], found[2]};
        return true;
    }

private:
    // A triangle consists of three quads, each from a corner to the middle. The library wants to know which one.
    static Vec2 inThird(Vec3 weights) {
        const int corner = weights.x >= weights.y && weights.x >= weights.z ? 0 : weights.y >= weights.z ? 1 : 2;
        const float next = weights[(corner + 1) % 3], before = weights[(corner + 2) % 3];
        // next = u / 2 - u v / 6 and before = v / 2 - u v / 6
        const float difference = 2 * (next - before), b = 3 - difference;
        const float v = saturate((b - std::sqrt(std::max(0.F, b * b - 24 * before))) / 2), u = saturate(v + difference);
        return {2 * float(corner) + 0.5F + u, 0.5F + v};
    }

    RTCGeometry geometry = nullptr;
};

// Triangles divided alike, which know the points that they have in common: also those that the mesh has twice.
class Division {
public:
    Division(const Shape& shape, int steps) : steps(steps), triangles(shape.triangleCount()) {
        std::unordered_map<std::uint64_t, std::uint32_t> places, edges;
        const auto numberOf = [](auto& known, std::uint64_t key) {
            return known.try_emplace(key, std::uint32_t(known.size())).first->second;
        };
        const Bounds& box = shape.bounds();
        const float cell = std::max(1e-20F, maximum(box.high - box.low)) * 1e-6F;
        Vec3 c[3];
        for (std::uint32_t t = 0; t < triangles; ++t) {
            shape.triangleCorners(t, c);
            Common& common = commons.emplace_back();
            for (int i = 0; i < 3; ++i) {
                const Vec3 p =
                    each((c[i] - box.low) / cell, [](float v) { return std::min(2e6F, std::max(0.F, std::round(v))); });
                common.corner[i] =
                    numberOf(places, std::uint64_t(p.x) | std::uint64_t(p.y) << 21 | std::uint64_t(p.z) << 42);
                const Vec3 a = normalize(c[(i + 1) % 3] - c[i]), b = normalize(c[(i + 2) % 3] - c[i]);
                common.angle[i] = std::acos(std::clamp(dot(a, b), -1.F, 1.F)) + 1e-4F;
            }
            for (int i = 0; i < 3; ++i) {
                const std::uint64_t a = common.corner[i], b = common.corner[(i + 1) % 3];
                common.edge[i] = numberOf(edges, std::min(a, b) << 32 | std::max(a, b));
            }
        }
        corners = places.size();
        sides = edges.size();
    }

    std::size_t size() const { return triangles * pointsEach(); }
    std::size_t pieces() const { return triangles * std::size_t(steps) * std::size_t(steps); }
    std::size_t pointsEach() const { return std::size_t(steps + 1) * std::size_t(steps + 2) / 2; }
    std::size_t at(std::size_t triangle, int i, int j) const { // i steps to the second corner, j to the third
        return triangle * pointsEach() + std::size_t(j * (steps + 1) - j * (j - 1) / 2 + i);
    }

    // Calls f(triangle, i, j) for all points, on several threads.
    template <class F>
    void eachPoint(F f) const {
        inParallel(int((triangles + kTogether - 1) / kTogether), [&](int part) {
            const std::size_t first = std::size_t(part) * kTogether;
            for (std::size_t t = first; t < std::min(first + kTogether, triangles); ++t)
                for (int j = 0; j <= steps; ++j)
                    for (int i = 0; i + j <= steps; ++i) f(std::uint32_t(t), i, j);
        });
    }
    // Calls f(a, b, c) with the points of all small triangles, in the order that shapes expect.
    template <class F>
    void eachPiece(F f) const {
        for (std::size_t t = 0; t < triangles; ++t)
            for (int j = 0; j < steps; ++j)
                for (int i = 0; i + j < steps; ++i) {
                    f(at(t, i, j), at(t, i + 1, j), at(t, i, j + 1));
                    if (i + j + 1 < steps) f(at(t, i + 1, j), at(t, i + 1, j + 1), at(t, i, j + 1));
                }
    }

    // Gives points at one place one value: seams close.
    void join(Points& values) const {
        Points sums(corners + sides * std::size_t(steps - 1));
        std::vector<float> weights(sums.size());
        eachCommon([&](std::size_t value, std::size_t common, float weight) {
            sums[common] += values[value] * weight;
            weights[common] += weight;
        });
        eachCommon(
            [&](std::size_t value, std::size_t common, float) { values[value] = sums[common] / weights[common]; });
    }
    // Of the surface around each point.
    Points normals(const Points& places) const {
        Points sums(places.size());
        eachPiece([&](std::size_t a, std::size_t b, std::size_t c) {
            const Vec3 n = cross(places[b] - places[a], places[c] - places[a]);
            for (const std::size_t i : {a, b, c}) sums[i] += n;
        });
        for (Vec3& n : sums) n = normalize(n);
        join(sums);
        for (Vec3& n : sums) n = normalize(n);
        return sums;
    }

    const int steps;

private:
    struct Common {
        std::uint32_t corner[3], edge[3]; // numbers; edge i starts at corner i
        float angle[3];
    };
    template <class F>
    void eachCommon(F f) const {
        for (std::size_t t = 0; t < triangles; ++t) {
            const Common& c = commons[t];
            const std::size_t ends[] = {at(t, 0, 0), at(t, steps, 0), at(t, 0, steps)};
            for (int i = 0; i < 3; ++i) {
                f(ends[i], c.corner[i], c.angle[i]);
                const bool forward = c.corner[i] < c.corner[(i + 1) % 3];
                for (int k = 1; k < steps; ++k) {
                    const std::size_t point = i == 0 ? at(t, k, 0) : i == 1 ? at(t, steps - k, k) : at(t, 0, steps - k);
                    f(point, corners + c.edge[i] * std::size_t(steps - 1) + std::size_t((forward ? k : steps - k) - 1),
                      1.F);
                }
            }
        }
    }

    std::size_t triangles, corners = 0, sides = 0;
    std::vector<Common> commons;
};

// How finely edges must be divided.
int stepsOf(const Shape& shape, const std::vector<Displacement>& slots, const Refinement& refinement) {
    int steps = 1 << refinement.levels;
    for (std::uint32_t t = 0; t < shape.triangleCount() && !slots.empty(); ++t) {
        Point c[3];
        int slot = 0;
        Vec3 corners[3];
        shape.triangleCorners(t, corners);
        for (int i = 0; i < 3; ++i) {
            c[i].object = corners[i]; // stands in for texture coordinates where there are none
            slot = shape.complete(shape.hitOn(t, i == 1, i == 2), true, c[i]);
        }
        const Displacement& d = slots[std::size_t(std::clamp(slot, 0, int(slots.size()) - 1))];
        steps = std::max(steps, 1 << (d.levels + (d.bump ? 3 : 0)));
        for (int i = 0; i < 3 && d.texels > 0; ++i) {
            const Vec3 side = c[(i + 1) % 3].uvw - c[i].uvw;
            steps = std::max(steps, int(std::min(float(kMostSteps), std::hypot(side.x, side.y) * d.texels)));
        }
    }
    const float most = std::sqrt(float(kMostTriangles >> std::min(refinement.halvings, 20)) /
                                 float(std::max<std::size_t>(1, shape.triangleCount())));
    return std::clamp(steps, 1, std::max(1, std::min(kMostSteps, int(most))));
}

// Points between those of a coarser grid, on straight lines.
void flatten(const Division& grid, int step, Points& places) {
    const Points exact = places;
    grid.eachPoint([&](std::uint32_t t, int i, int j) {
        const int a = i % step, b = j % step, x = i - a, y = j - b;
        if (a == 0 && b == 0) return;
        const bool down = a + b > step;
        const Vec3 right = exact[grid.at(t, x + step, y)], up = exact[grid.at(t, x, y + step)],
                   corner = exact[down ? grid.at(t, x + step, y + step) : grid.at(t, x, y)];
        const float u = float(down ? step - b : a) / float(step), v = float(down ? step - a : b) / float(step);
        places[grid.at(t, i, j)] = corner * (1 - u - v) + right * u + up * v;
    });
}

} // namespace

Refinement refinementOf(const NodeState& mesh, int mostLevels) {
    Refinement r;
    r.levels = std::clamp(integer(mesh, kSubdivisionLevels), 0, std::clamp(mostLevels, 0, 9));
    for (std::size_t i = mesh.staticInputs(); i < mesh.inputs.size(); ++i) {
        const NodeState* displacement = displacementOf(mesh.inputAt(i));
        if (!displacement) continue;
        r.displacements.resize(mesh.inputs.size() - mesh.staticInputs());
        r.displacements[i - mesh.staticInputs()] = NodeRef(mesh.inputs[i], displacement);
    }
    return r;
}

std::shared_ptr<const Shape> refinedMesh(TextureCompiler& textures, const NodeState& mesh, const Refinement& refinement,
                                         const Shutter& shutter) {
    std::vector<Displacement> slots;
    for (const NodeRef& d : refinement.displacements) slots.push_back(compileDisplacement(textures, d.get()));

    const bool rounded = refinement.levels > 0,
               sharp = triple(mesh, kSubdivisionSharpness).x >= float(refinement.levels);
    FineMesh fine;
    std::unique_ptr<const Division> grid;
    for (const float time : {shutter.open, shutter.close}) {
        const auto shape = Shape::mesh(mesh, {time, time, shutter.frame});
        if (shape->triangleCount() == 0) return shape;
        if (!grid) grid = std::make_unique<const Division>(*shape, stepsOf(*shape, slots, refinement));
        const int steps = grid->steps;
        const auto share = [&](int i) { return float(i) / float(steps); };

        std::unique_ptr<const SmoothSurface> smooth;
        if (rounded) smooth = std::make_unique<const SmoothSurface>(mesh, *shape);
        Points places(grid->size());
        grid->eachPoint([&](std::uint32_t t, int i, int j) {
            const float u = share(i), v = share(j);
            Vec3& place = places[grid->at(t, i, j)];
            if (smooth && smooth->find(shape->triangle(t), u, v, place)) return;
            Vec3 c[3];
            shape->triangleCorners(t, c);
            place = c[0] * (1 - u - v) + c[1] * u + c[2] * v;
        });
        grid->join(places);
        const Points before = grid->normals(places);
        const auto smoothNormal = [&](std::uint32_t t, int i, int j) {
            if (rounded) return before[grid->at(t, i, j)];
            const float u = share(i), v = share(j); // hard edges take all of their faces along, or these would cross
            return normalize(before[grid->at(t, 0, 0)] * (1 - u - v) + before[grid->at(t, steps, 0)] * u +
                             before[grid->at(t, 0, steps)] * v);
        };
        Points normals(grid->size()); // those of the mesh turn as the surface does
        const bool own = !rounded || sharp;
        std::atomic<bool> bump = false;
        grid->eachPoint([&](std::uint32_t t, int i, int j) {
            const std::size_t at = grid->at(t, i, j);
            Point p;
            p.object = p.position = places[at];
            const int slot = shape->complete(shape->hitOn(t, share(i), share(j)), true, p);
            normals[at] = own ? p.smoothNormal : before[at];
            if (slots.empty()) return;
            const Displacement& d = slots[std::size_t(std::clamp(slot, 0, int(slots.size()) - 1))];
            if (!d.way) return;
            if (d.bump) bump = true;
            p.normal = smoothNormal(t, i, j);
            places[at] += d.way(p);
        });
        if (!slots.empty()) {
            grid->join(places);
            const Points after = grid->normals(places);
            for (std::size_t i = 0; i < normals.size(); ++i) normals[i] = normalize(normals[i] + after[i] - before[i]);
            if (bump && steps % 8 == 0) flatten(*grid, 8, places);
        }
        const auto flat = [](const Points& points) {
            const float* first = &points.front().x;
            return std::vector<float>(first, first + 3 * points.size());
        };
        fine.points.push_back(flat(places));
        if (fine.normals.empty()) fine.normals = flat(normals);
        if (!Shape::moves(mesh) || shutter.open == shutter.close) break;
    }
    fine.steps = grid->steps;
    fine.corners.reserve(3 * grid->pieces());
    grid->eachPiece([&](std::size_t a, std::size_t b, std::size_t c) {
        for (const std::size_t i : {a, b, c}) fine.corners.push_back(std::uint32_t(i));
    });
    return Shape::mesh(mesh, shutter, std::move(fine));
}

} // namespace Lumora::Render
