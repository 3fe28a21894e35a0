#include "scene/particles/hairObject.h"

#include "core/elapsedTimer.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/numberText.h"
#include "core/objects/objectSettings.h"
#include "core/objects/ornatrix.h"
#include "core/objects/xParticles.h"
#include "res/description/LumoraObjectTag.h"

#include <algorithm>
#include <span>

using Lumora::Float2, Lumora::Float3;

// ---- Into the arrays

Bool HairObject::allocate(Int32 strands, Int32 vertices) {
    return positions.allocate(vertices) && widths.allocate(vertices) && strandUvs.allocate(strands) &&
           strandPointCounts.allocate(strands);
}

void HairObject::setPoint(Int32 vertex, const Vector& point, Float64 width) const {
    positions[vertex] = {Float32(point.x * scale), Float32(point.y * scale), Float32(-point.z * scale)};
    widths[vertex] = Float32(width * scale);
}

HairObject::Widths HairObject::readWidths() const {
    const BaseTag* tag = settings.object->GetTag(tagType::hairMaterial);
    if (const BaseList2D* material = tag ? getPrmLink(tag, hairMaterialParam::material) : nullptr)
        return {getPrmFloat(material, hairMaterialParam::rootWidth, 0),
                getPrmFloat(material, hairMaterialParam::tipWidth, 0)};
    return {1, 0};
}

// ---- Hair of the host

void HairObject::readHair(BaseDocument* document) {
    const auto* library = static_cast<const HairLibrary*>(CheckLib(hostLibrary::hairLibrary));
    BaseObject* object = settings.object;
    if (!library || !document) return;
    if (library->isLocked(object)) library->unlock(object);
    if (!library->lock(object, document)) return;
    HairRenderHandle* handle = nullptr;
    HairStrands* grown = library->generate(object, 0, -1, -1, handle);
    if (const HairStrands* strands = grown ? grown : library->getGuides(object)) readStrands(*strands, handle);
    library->unlock(object);
    if (handle) library->freeHandle(handle);
    if (grown) library->freeStrands(grown);
}

// They lie in world space.
void HairObject::readStrands(const HairStrands& strands, const HairRenderHandle* handle) {
    const Int32 segments = strands.GetSegmentCount(), length = segments + 1;
    if (segments <= 0) return;
    strandsRead = strands.GetCount();
    std::vector<Int32> shown; // without those that never left their root
    shown.reserve(std::size_t(strands.GetCount()));
    for (Int32 i = 0; i < strands.GetCount(); ++i) {
        const Vector* points = strands.GetPoints() + std::ptrdiff_t(i) * length;
        if (std::any_of(points + 1, points + length, [&](const Vector& point) { return point != points[0]; }))
            shown.push_back(i);
    }
    if (!allocate(Int32(shown.size()), Int32(shown.size()) * length)) return;

    const Widths range = readWidths();
    const Matrix toObject = settings.object->GetMg().GetInverse();
    Float64 tilesX = 1, tilesY = 1, offsetX = 0, offsetY = 0;
    if (const BaseTag* texture = settings.object->GetTag(tagType::texture)) {
        tilesX = getPrmFloat(texture, textureTagParam::tilesX, 1);
        tilesY = getPrmFloat(texture, textureTagParam::tilesY, 1);
        offsetX = getPrmFloat(texture, textureTagParam::offsetX, 0);
        offsetY = getPrmFloat(texture, textureTagParam::offsetY, 0) + (tilesY != 0 ? 1 / tilesY : 0);
    }
    forRuns(Int32(shown.size()), [&](Int32 begin, Int32 end) {
        for (Int32 i = begin; i < end; ++i) {
            const Int32 strand = shown[std::size_t(i)];
            const Vector* points = strands.GetPoints() + std::ptrdiff_t(strand) * length;
            for (Int32 k = 0; k < length; ++k) {
                const Float64 along = Float64(k) / segments;
                setPoint(i * length + k, toObject * points[k],
                         handle ? strands.GetThickness(handle, strand, -1, along) : range.at(along));
            }
            const Vector uv = strands.GetRootUV(strand);
            strandUvs[i] = {Float32((uv.x - offsetX) * tilesX), Float32((offsetY - uv.y) * tilesY)};
            strandPointCounts[i] = length;
        }
    });
}

// ---- Lines

namespace {

// What X-Particles says of the hair along a line: a row of keys for each strand.
class HairKeys {
public:
    explicit HairKeys(const BaseTag* tag) {
        const XpHairKey* keys = tag ? xpGetHairData(tag) : nullptr;
        const XpHairKey* const end = keys ? keys + std::max(xpGetHairCount(tag), 0) : nullptr;
        while (keys != end) {
            const XpHairKey* next =
                std::find_if(keys, end, [&](const XpHairKey& key) { return key.strand != keys->strand; });
            strands.emplace_back(keys, next);
            keys = next;
        }
    }
    Bool areThere() const { return !strands.empty(); }

    struct Look {
        Float64 thickness = 1;
        Float3 color{1, 1, 1};
    };
    Look at(Int32 strand, Float64 along) const {
        if (std::size_t(strand) >= strands.size()) return {};
        const std::span<const XpHairKey> keys = strands[std::size_t(strand)];
        std::size_t after = 1;
        while (after < keys.size() && keys[after].position < along) ++after;
        const XpHairKey& next = keys[std::min(after, keys.size() - 1)];
        const XpHairKey& last = keys[after - 1];
        // A key at the very root only says where the hair begins.
        const XpHairKey& before = last.position == 0 ? next : last;
        const Float64 span = next.position - last.position;
        const Float64 share = span > 0 ? std::clamp((along - last.position) / span, 0.0, 1.0) : 0;
        const auto mix = [&](Float64 a, Float64 b) { return a + (b - a) * share; };
        const auto channel = [&](UInt32 shift) {
            return Float32(mix(before.color >> shift & 0xff, next.color >> shift & 0xff) / 255);
        };
        return {mix(before.thickness, next.thickness), {channel(0), channel(8), channel(16)}};
    }

private:
    std::vector<std::span<const XpHairKey>> strands;
};

} // namespace

// Each segment is a strand. One that is closed ends where it began.
void HairObject::readLine(const LineObject& line) {
    std::vector<Int32> firstPoints, firstVertices;
    Int32 points = 0, vertices = 0, strands = 0;
    for (; strands < line.GetSegmentCount(); ++strands) {
        const Segment segment = line.GetSegments()[strands];
        if (segment.count < 0 || segment.count > line.GetPointCount() - points)
            break; // a damaged file may say anything
        firstPoints.push_back(points);
        firstVertices.push_back(vertices);
        points += segment.count;
        vertices += segment.count + Int32(segment.closed && segment.count > 0);
    }
    strandsRead = line.GetSegmentCount();
    const HairKeys keys(line.GetTag(tagType::xpHairKeys));
    if (!allocate(strands, vertices) || (keys.areThere() && !colors.allocate(vertices))) return;

    Widths range = readWidths();
    if (settings.objectTag)
        range = {getPrmFloat(settings.objectTag, objectTagParam::hairRootWidth, 0),
                 getPrmFloat(settings.objectTag, objectTagParam::hairTipWidth, 0)};
    forRuns(strands, [&](Int32 begin, Int32 end) {
        constexpr Float32 kStrandStep = 0.01F; // in texture space
        for (Int32 i = begin; i < end; ++i) {
            const Segment segment = line.GetSegments()[i];
            const Vector* source = line.GetPoints() + firstPoints[std::size_t(i)];
            const Int32 first = firstVertices[std::size_t(i)];
            for (Int32 k = 0; k < segment.count; ++k) {
                const Float64 along = segment.count > 1 ? Float64(k) / (segment.count - 1) : 0;
                const HairKeys::Look look = keys.at(i, along);
                setPoint(first + k, source[k], range.at(along) * 2 * look.thickness);
                if (colors) colors[first + k] = look.color;
            }
            const Bool closes = segment.closed && segment.count > 0;
            if (closes)
                positions[first + segment.count] = positions[first], widths[first + segment.count] = widths[first];
            if (closes && colors) colors[first + segment.count] = colors[first];
            strandUvs[i] = {kStrandStep * Float32(i), 0.5F};
            strandPointCounts[i] = segment.count + Int32(closes);
        }
    });
}

// ---- Hair of Ornatrix

void HairObject::readOrnatrix() {
    const OrnatrixAnswer answer = getOrnatrixHair(settings.object);
    if (!answer.hair) return GePrint(answer.error);
    const OrnatrixHair& hair = *answer.hair;
    const Int32 strands = hair.GetStrandCount(), vertices = hair.GetVertexCount();
    strandsRead = strands;
    if (strands <= 0 || vertices <= 0 || !allocate(strands, vertices)) return;

    std::vector<Float32> thickness(std::size_t(vertices), 0);
    hair.GetWidths(0, vertices, thickness.data());
    const Int32 kind = hair.GetCoordinateKind(0), coordinates = kind == OrnatrixHair::ofVertices ? vertices : strands;
    std::vector<Float3> uvws(std::size_t(coordinates), Float3{0, 1, 0});
    hair.GetCoordinates(0, coordinates, &uvws[0].x);

    std::vector<Float3> points;
    Int32 written = 0;
    for (Int32 i = 0; i < strands; ++i) {
        Int32 count = 0;
        if (!hair.GetPointCount(i, count) || count < 0 || count > vertices - written) count = 0;
        points.resize(std::size_t(count));
        if (count > 0 && !hair.GetPoints(i, count, &points[0].x)) count = 0;
        const Int32 place = kind == OrnatrixHair::ofVertices  ? std::min(written, vertices - 1)
                            : kind == OrnatrixHair::ofStrands ? i
                                                              : 0;
        strandUvs[i] = {uvws[std::size_t(place)].x, 1 - uvws[std::size_t(place)].y};
        strandPointCounts[i] = count;
        for (Int32 k = 0; k < count; ++k, ++written) {
            const Float3& p = points[std::size_t(k)];
            setPoint(written, {p.x, p.y, p.z}, thickness[std::size_t(written)]);
        }
    }
    positions.shorten(written);
    widths.shorten(written);
}

Bool HairObject::prepare(BaseDocument* document, Float32 sceneScale) {
    ElapsedTimer timer;
    timer.restart();
    scale = sceneScale;
    switch (settings.object->GetType()) {
    case objectType::hairObject:
        readHair(document);
        break;
    case objectType::line:
        readLine(*static_cast<const LineObject*>(settings.object));
        break;
    case objectType::ornatrix:
        readOrnatrix();
        break;
    }
    timer.stop();
    logStatus("Hair is prepared in " + String::FloatToString(timer.elapsed) +
              " ms.  Hair count:" + numberText(strandPointCounts.size()) + " / " + numberText(strandsRead) +
              " vtx:" + numberText(positions.size()));
    return positions.size() > 0;
}
