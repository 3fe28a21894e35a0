#include "plugins/objects/scatterSurface.h"

#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/numberText.h"
#include "plugins/objects/poissonDisk.h"
#include "res/description/ScatterObject.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

namespace param = scatterParam;

namespace {

constexpr Float kBelowOne = 0.999; // so that a place drawn from a number up to 1 is one

// Numbers from 0 to 1: those of the library, or the host's.
class Numbers {
public:
    Numbers(Int32 seed, Bool byHost) : engine(std::uint64_t(std::int64_t(seed))) {
        if (!byHost) return;
        host.reset(Random::Alloc());
        host->Init(UInt32(seed), 1);
    }
    std::pair<Float, Float> pair() {
        if (!host) {
            const Float first = next();
            return {first, next()};
        }
        Float first = 0, second = 0;
        host->Get(first, second);
        return {first, second};
    }
    Float one() { return host ? host->Get01() : next(); }

private:
    Float next() {
        constexpr Float32 kUnit = 0x1p-48F;
        return Float32(engine()) * kUnit;
    }
    std::ranlux48_base engine;
    AutoFree<Random> host;
};

std::array<Int32, 4> cornersOf(const Polygon& polygon) {
    return {polygon.a, polygon.b, polygon.c, polygon.d};
}

// The field allows more. So many take half a gigabyte, and ten times as much while the engine renders them.
constexpr Int32 kMostClones = 10'000'000;

Int32 getCount(const BaseObject& scatter) {
    const Int32 wanted = getPrmInt(&scatter, param::count, 0);
    if (wanted > kMostClones) warn(&scatter, "Only " + numberText(kMostClones) + " clones are made");
    return std::min(wanted, kMostClones);
}

} // namespace

// ---- What is known before the first clone

ScatterSurface::ScatterSurface(BaseObject& scatter, BaseObject& surface, PolygonObject& mesh, Int32 kinds,
                               ScatterWork& work)
    : scatter(scatter), surface(surface), mesh(mesh), work(work), kinds(kinds), wantedCount(getCount(scatter)) {
    up = getPrmVector(&scatter, param::up, {0, 1, 0});
    size = getPrmVector(&scatter, param::scale, Vector(1));
    if (getPrmBool(&scatter, param::uniformScale, false)) size = Vector(size.x);
    normalBlend = getPrmFloat(&scatter, param::normalBlend, 1);
    turn = getPrmVector(&scatter, param::rotation, {}).x;
    lift = getPrmVector(&scatter, param::offset, {}).y;
    leastDistance = getPrmFloat(&scatter, param::leastDistance, 0);
    if (leastDistance > 0) {
        const Float usual = leastDistance * std::max(size.x, size.z);
        placed.emplace(usual > 0 ? usual : leastDistance);
    }
    leastWeight = getPrmFloat(&scatter, param::leastWeight, 0);
    leastSlope = getPrmFloat(&scatter, param::slopeMinimum, 0);
    mostSlope = getPrmFloat(&scatter, param::slopeMaximum, 0);
    leastDensity = getPrmFloat(&scatter, param::densityMinimum, 0);
    mostDensity = getPrmFloat(&scatter, param::densityMaximum, 1);
    sizeByDensity = getPrmBool(&scatter, param::scaleByDensity, false);
    const BaseList2D* map = getPrmLinkOfType(&scatter, param::vertexMap, tagType::vertexMap);
    if (const auto* values = static_cast<const VertexMapTag*>(map);
        values && values->GetDataCount() == mesh.GetPointCount())
        weights = values->GetData();
    measureFaces();
    prepareTexture();
}

ScatterSurface::~ScatterSurface() = default;

void ScatterSurface::measureFaces() {
    const Vector* points = mesh.GetPoints();
    faces.resize(std::size_t(mesh.GetPolygonCount()));
    Float total = 0;
    for (std::size_t i = 0; i < faces.size(); ++i) {
        const Polygon& p = mesh.GetPolygons()[i];
        const Vector &a = points[p.a], &b = points[p.b], &c = points[p.c], &d = points[p.d];
        const Bool isQuad = p.c != p.d;
        const Vector normal = Cross(isQuad ? b - d : b - a, c - a);
        const Float length = normal.GetLength();
        Face& face = faces[i];
        face.normal = length > 0 ? normal / length : Vector();
        face.firstArea = Cross(b - a, c - b).GetLength() / 2;
        face.area = face.firstArea + (isQuad ? Cross(d - c, a - d).GetLength() / 2 : 0);
        total += face.area;
        face.areaSoFar = total;
    }

    normals.assign(std::size_t(mesh.GetPointCount()), Vector());
    if (!neighbor.Init(mesh.GetPointCount(), mesh.GetPolygons(), mesh.GetPolygonCount())) return;
    for (std::size_t i = 0; i < normals.size(); ++i) {
        const Int32* around = nullptr;
        Int32 count = 0;
        neighbor.GetPointPolys(Int32(i), around, count);
        for (Int32 k = 0; k < count; ++k) normals[i] += faces[std::size_t(around[k])].normal / count;
    }
}

// A surface without a texture tag counts as if it had one.
void ScatterSurface::prepareTexture() {
    auto* tag = static_cast<TextureTag*>(surface.GetTag(tagType::texture));
    if (!tag) {
        plainTag.reset(TextureTag::Alloc());
        tag = plainTag.get();
        if (!tag) return;
        setPrmInt(tag, textureTagParam::projection, textureProjection::uvw);
    }
    projection.emplace(tag, surface.GetMg());
    uvws = projection->getUvwTag(&mesh, surface.GetMg());
    if (!uvws) return;
    constexpr Int32 kLinks[] = {param::densityShader, param::offsetShader, param::scaleShader, param::rotationShader};
    time = scatter.GetDocument() ? scatter.GetDocument()->GetTime().Get() : 0;
    for (std::size_t i = 0; i < Input::count; ++i) {
        auto* shader = static_cast<BaseShader*>(getPrmLinkOfType(&scatter, kLinks[i], baseType::shader));
        if (!shader) continue;
        auto sampler = std::make_unique<ShaderSampler>();
        if (sampler->initPoints(shader, scatter.GetDocument(), time) == ShaderSampler::ready)
            shaders[i] = std::move(sampler);
    }
}

// ---- One clone

Bool ScatterSurface::isSteepEnough(Float slope) const {
    const Float angle = std::acos(Float32(slope));
    return angle >= leastSlope && angle <= mostSlope;
}

Vector ScatterSurface::blend(const Vector& normal) const {
    return normal * normalBlend + up * (1 - normalBlend);
}

Vector ScatterSurface::toTiles(const Vector& uvw) const {
    const Vector at = uvw - projection->offsets;
    return {at.x * projection->tiles.x, at.y * projection->tiles.y, at.z * projection->tiles.z};
}

Vector ScatterSurface::toTexture(const Vector& uvw) const {
    constexpr Float kRepeat = 1.0000000001; // a whole tile keeps its far edge
    Vector at = toTiles(uvw);
    if (projection->seamless) at.x = std::fmod(at.x, kRepeat), at.y = std::fmod(at.y, kRepeat);
    return at;
}

Bool ScatterSurface::applyShaders(Candidate& candidate) const {
    if (!uvws) return true;
    const Vector at(candidate.uvw.x, candidate.uvw.y, 0);
    const auto sample = [&](Int32 input) { return shaders[std::size_t(input)]->sample(at, time); };
    const auto brightness = [](const Vector& color) { return (color.x + color.y + color.z) / 3; };
    if (shaders[Input::density]) {
        candidate.density = brightness(sample(Input::density));
        if (candidate.density < leastDensity || candidate.density > mostDensity) return false;
        candidate.clone = std::clamp(Int32(kinds * kBelowOne * candidate.density), 0, kinds - 1);
    }
    if (shaders[Input::lift]) candidate.lift *= brightness(sample(Input::lift));
    if (shaders[Input::size]) {
        const Vector factors = sample(Input::size);
        candidate.size = {candidate.size.x * factors.x, candidate.size.y * factors.y, candidate.size.z * factors.z};
    }
    if (shaders[Input::turn]) candidate.turn *= sample(Input::turn).x;
    return true;
}

ScatterSample ScatterSurface::finish(const Candidate& candidate, Bool turnsWithSurface) const {
    const Matrix place = surface.GetMg();
    const Vector angles = VectorToHPB(candidate.direction) - Vector(0, std::numbers::pi / 2, 0);
    Matrix clone = (turnsWithSurface ? place : Matrix()) * RotAxisToMatrix(candidate.direction, candidate.turn) *
                   HPBToMatrix(angles, rotationOrder::orderHpb) * MatrixScale(candidate.size);
    clone.off = place * candidate.position;
    return {clone, candidate.clone, candidate.uvw};
}

// Side by side: most of the work lies in the angles.
void ScatterSurface::finish(std::vector<Candidate>& candidates, ScatteredClones& clones) const {
    constexpr std::size_t kTogether = 1024;
    const std::size_t count = candidates.size();
    std::vector<ScatterSample> samples(count, {Matrix()});
    const auto parts = Int32((count + kTogether - 1) / kTogether);
    ParallelFor(0, parts - 1, [&](Int32 part) {
        const std::size_t begin = std::size_t(part) * kTogether;
        for (std::size_t i = begin; i < std::min(begin + kTogether, count); ++i) samples[i] = finish(candidates[i]);
    });
    for (const ScatterSample& sample : samples) clones.add(sample);
    candidates.clear();
}

// ---- At the points

std::optional<ScatterSurface::Candidate> ScatterSurface::placeAtVertex(Int32 point, Int32 clone) const {
    const auto index = std::size_t(point);
    if (weights && (weights[index] == 0 || weights[index] < leastWeight)) return std::nullopt;
    Candidate candidate{.position = mesh.GetPoints()[index],
                        .direction = blend(normals[index]),
                        .size = size,
                        .turn = turn,
                        .lift = lift,
                        .clone = clone};
    if (uvws) {
        const Int32* around = nullptr;
        Int32 count = 0;
        neighbor.GetPointPolys(point, around, count);
        if (count == 0) return std::nullopt;
        const auto corners = cornersOf(mesh.GetPolygons()[around[0]]);
        const UVWStruct uvw = uvws->Get(around[0]);
        const Vector values[] = {uvw.a, uvw.b, uvw.c, uvw.d};
        const auto corner = std::size_t(std::ranges::find(corners, point) - corners.begin());
        candidate.uvw = toTexture(corner < 4 ? values[corner] : Vector());
    }
    if (!applyShaders(candidate)) return std::nullopt;
    candidate.position += candidate.direction * candidate.lift;
    return candidate;
}

void ScatterSurface::fillVertices(ScatteredClones& clones) {
    const Int32 seed = Int32(getPrmFloat(&scatter, param::seed, 0));
    Numbers numbers(seed, getPrmInt(&scatter, param::randomSource, 0) == 0);
    for (Int32 i = 0; i < mesh.GetPointCount(); ++i) {
        work.goOn(i, mesh.GetPointCount());
        if (!isSteepEnough(normals[std::size_t(i)].y) || (weights && weights[std::size_t(i)] == 0)) continue;
        const Int32 clone = Int32(kinds * kBelowOne * numbers.pair().first);
        if (const auto candidate = placeAtVertex(i, clone)) clones.add(finish(*candidate));
    }
}

// ---- Anywhere on the polygons

// As far as clones on this polygon and those around it are concerned.
Bool ScatterSurface::isFree(Int32 face, const Vector& position, Float distance) const {
    const auto corners = cornersOf(mesh.GetPolygons()[face]);
    return !placed->anyNear(position, distance, [&](const PlacedClones::Placed& other) {
        return std::ranges::find_first_of(corners, cornersOf(mesh.GetPolygons()[other.face])) != corners.end();
    });
}

std::optional<ScatterSurface::Candidate> ScatterSurface::placeOnPolygon(Int32 index, Float first, Float second,
                                                                        Float third, Int32 clone) {
    Face& face = faces[std::size_t(index)];
    const Polygon& polygon = mesh.GetPolygons()[index];
    const Bool isInside = first + second < 1;
    const Float u = isInside ? first : 1 - first, v = isInside ? second : 1 - second, w = 1 - u - v;
    const Bool takesFirst = polygon.c == polygon.d || face.firstArea / face.area > third;
    const auto mix = [&](const auto& a, const auto& b, const auto& c, const auto& d) {
        return takesFirst ? a * u + b * v + c * w : a * u + c * v + d * w;
    };
    const auto ofPoints = [&](const auto* values) {
        return mix(values[polygon.a], values[polygon.b], values[polygon.c], values[polygon.d]);
    };
    Candidate candidate{.position = ofPoints(mesh.GetPoints()),
                        .direction = blend(ofPoints(normals.data())),
                        .size = size,
                        .turn = turn,
                        .lift = lift,
                        .clone = clone};
    const Float weight = weights ? ofPoints(weights) : 1;
    if (weight == 0 || (weights && weight < leastWeight)) return std::nullopt;
    if (uvws) {
        const UVWStruct uvw = uvws->Get(index);
        candidate.uvw = toTexture(mix(uvw.a, uvw.b, uvw.c, uvw.d));
    }
    if (!applyShaders(candidate)) return std::nullopt;
    candidate.position += candidate.direction * candidate.lift;
    if (sizeByDensity) candidate.size *= candidate.density * weight;
    if (leastDistance > 0) {
        const Float distance = leastDistance * std::max(candidate.size.x, candidate.size.z);
        if (!isFree(index, candidate.position, distance)) return std::nullopt;
        placed->add({candidate.position, index});
    }
    return candidate;
}

// The face at which the areas so far exceed a number. It remembers where to begin for each of many equal shares.
class ScatterSurface::FaceFinder {
public:
    FaceFinder(const std::vector<Face>& faces, Float area) : faces(faces), perArea(Float(faces.size()) / area) {
        starts.reserve(faces.size());
        for (std::size_t i = 0, face = 0; i < faces.size(); ++i) {
            while (face + 1 < faces.size() && faces[face].areaSoFar * perArea <= Float(i)) ++face;
            starts.push_back(Int32(face));
        }
    }
    Int32 find(Float at) const {
        auto face = std::size_t(starts[std::min(std::size_t(at * perArea), starts.size() - 1)]);
        while (face > 0 && faces[face - 1].areaSoFar > at) --face;
        while (face + 1 < faces.size() && faces[face].areaSoFar <= at) ++face;
        return Int32(face);
    }

private:
    const std::vector<Face>& faces;
    const Float perArea;
    std::vector<Int32> starts;
};

// Throws clones onto the polygons. Each gets as many as its area asks for, and at most one more. Those that fall where
// none may stand are missing. Stored scenes rely on the order of the numbers.
class ScatterSurface::Throws {
public:
    Throws(ScatterSurface& surface, ScatteredClones& clones, Int32 seed, Bool byHost)
        : surface(surface), clones(clones), numbers(seed, byHost), others(byHost ? 0 : 1, byHost),
          wanted(surface.wantedCount) {}

    Bool areOver() const {
        constexpr Int64 kTries = 5; // for each clone
        return count >= wanted || tries >= kTries * wanted;
    }
    Bool coverAllFaces() const { return count >= faceCount; } // in number

    void throwAnywhere() {
        const auto [first, second] = draw();
        const Float at = kBelowOne * first * area;
        const Int32 index = finder.find(at);
        const Face& face = surface.faces[std::size_t(index)];
        // The numbers that choose a large polygon would put its clones side by side; what is left of them does not.
        const Bool isLarge = face.area * Float(faceCount) > 2 * area;
        throwOnto(index, isLarge ? (at - face.areaSoFar) / face.area + 1 : first, second);
    }

    // As many as there are polygons, evenly over the area. What is left for the last round goes in steps of the golden
    // section, which leave no gaps.
    void throwRound() {
        const auto golden = [](Int64 number) { return std::fmod(0.5 + Float(number) / std::numbers::phi, 1); };
        const auto withRoom = std::ranges::count_if(surface.faces, [&](const Face& face) { return hasRoom(face); });
        const Bool isLast = withRoom > wanted - count;
        for (Int64 i = 0; i < faceCount && !areOver(); ++i) {
            const auto [first, second] = draw();
            const Float share =
                isLast ? golden(tries) : (Float(tries % faceCount) + golden(tries / faceCount)) / Float(faceCount);
            throwOnto(finder.find(share * area), first, second);
        }
    }

    void finish() { surface.finish(accepted, clones); }

private:
    std::pair<Float, Float> draw() {
        surface.work.goOn(Float64(count), Float64(wanted));
        return numbers.pair();
    }
    Bool hasRoom(const Face& face) const { return face.area * surface.wantedCount / area > face.thrown; }
    void throwOnto(Int32 index, Float first, Float second) {
        ++tries;
        Face& face = surface.faces[std::size_t(index)];
        if (!hasRoom(face)) return;
        const Int32 clone = (index + face.thrown++) % surface.kinds;
        std::optional<Candidate> candidate;
        if (surface.isSteepEnough(face.normal.y))
            candidate = surface.placeOnPolygon(index, first, second, others.one(), clone);
        if (!candidate) {
            --wanted;
            return;
        }
        ++count;
        accepted.push_back(*candidate);
        constexpr std::size_t kTogether = 1 << 16;
        if (accepted.size() == kTogether) finish();
    }

    ScatterSurface& surface;
    ScatteredClones& clones;
    Numbers numbers, others;
    const Float area = surface.faces.back().areaSoFar;
    const Int64 faceCount = std::ssize(surface.faces);
    const FaceFinder finder{surface.faces, area};
    Int64 wanted, count = 0, tries = 0;
    std::vector<Candidate> accepted; // that are no clones yet
};

void ScatterSurface::fillPolygons(ScatteredClones& clones) {
    if (faces.empty() || !(faces.back().areaSoFar > 0) || wantedCount <= 0) return;
    clones.reserve(wantedCount);
    const Int32 seed = Int32(getPrmFloat(&scatter, param::seed, 0));
    Throws throws(*this, clones, seed, getPrmInt(&scatter, param::randomSource, 0) == 0);
    while (!throws.areOver() && !throws.coverAllFaces()) throws.throwAnywhere();
    while (!throws.areOver()) throws.throwRound();
    throws.finish();
}

// ---- No two closer than a radius

void ScatterSurface::fillPoisson(ScatteredClones& clones) {
    PoissonSurface points;
    points.positions.assign(mesh.GetPoints(), mesh.GetPoints() + mesh.GetPointCount());
    points.uvws.resize(points.positions.size());
    for (const Vector& normal : normals) points.normals.push_back(blend(normal));
    for (Int32 i = 0; i < mesh.GetPolygonCount(); ++i) {
        const Polygon& p = mesh.GetPolygons()[i];
        points.triangles.insert(points.triangles.end(), {p.a, p.b, p.c});
        if (p.c != p.d) points.triangles.insert(points.triangles.end(), {p.a, p.c, p.d});
        if (!uvws) continue;
        const UVWStruct uvw = uvws->Get(i);
        const Vector values[] = {uvw.a, uvw.b, uvw.c, uvw.d};
        const auto corners = cornersOf(p);
        for (std::size_t k = 0; k < 4; ++k) points.uvws[std::size_t(corners[k])] = toTiles(values[k]);
    }
    const auto integer = [&](Int32 id) { return getPrmInt(&scatter, id, 0); };
    const std::vector<PoissonPoint> spread =
        spreadPoints(points, Int32(getPrmFloat(&scatter, param::seed, 0)), wantedCount, integer(param::poissonCount),
                     Int32(getPrmFloat(&scatter, param::poissonRadius, 0)), work);
    Int32 next = 0;
    for (const PoissonPoint& point : spread) {
        work.goOn(next, Float64(spread.size()));
        Candidate candidate{.position = point.position,
                            .direction = point.normal,
                            .uvw = point.uvw,
                            .size = size,
                            .turn = turn,
                            .lift = lift};
        const Int32 clone = next++ % kinds; // in turn, whatever the density
        if (!applyShaders(candidate)) continue;
        candidate.clone = clone;
        candidate.position += candidate.direction * candidate.lift;
        clones.add(finish(candidate, false));
    }
}
