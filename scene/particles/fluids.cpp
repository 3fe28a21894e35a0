#include "scene/particles/fluids.h"

#include "core/nodes/parameter.h"
#include "core/objects/fluids.h"
#include "core/objects/xParticles.h"
#include "res/description/LumoraObjectTag.h"

#include <algorithm>
#include <cmath>

namespace {

// What the tag wants in the first channel, and in the second when it is another one.
struct Choice {
    Int32 first, second;
    explicit Choice(const BaseTag* tag)
        : first(getPrmInt(tag, objectTagParam::firstChannel, 0)),
          second(getPrmInt(tag, objectTagParam::secondChannel, 1)) {}
};

// A limit for what other plug-ins say.
Bool isSound(const std::array<Int32, 3>& counts) {
    constexpr Float kMost = 1 << 28;
    return std::ranges::all_of(counts, [](Int32 count) { return count > 0; }) &&
           Float(counts[0]) * counts[1] * counts[2] <= kMost;
}

template <class Sample>
void fill(FluidGrid& grid, const Sample& sample) {
    const Int32 channels = grid.channels + (grid.hasVelocity ? 3 : 0);
    grid.values.reserve(std::size_t(grid.counts[0]) * std::size_t(grid.counts[1]) * std::size_t(grid.counts[2]) *
                        std::size_t(channels));
    for (Int32 z = 0; z < grid.counts[2]; ++z)
        for (Int32 y = 0; y < grid.counts[1]; ++y)
            for (Int32 x = 0; x < grid.counts[0]; ++x)
                for (Int32 channel = 0; channel < channels; ++channel) {
                    const auto value = Float32(sample(x, y, z, channel));
                    grid.values.push_back(channel < grid.channels ? std::max(value, 0.0F) : value);
                }
}

FluidGrid readTurbulence(const ObjectSettings& record) {
    constexpr const char* kNames[] = {"density", "temperature", "fuel",       "burn",
                                      "",        "velocity.u",  "velocity.v", "velocity.w"};
    const auto nameOf = [&](Int32 choice) {
        return choice >= 0 && choice < Int32(std::size(kNames)) ? kNames[choice] : "";
    };
    const BaseObject* object = record.object;
    const Choice choice(record.objectTag);
    TfdChannelRef channels[] = {tfdGetChannel(object, nameOf(choice.first)),
                                choice.second == choice.first ? nullptr : tfdGetChannel(object, nameOf(choice.second))};
    TfdChannelRef velocity[3], shaded[2];
    if (getPrmBool(record.objectTag, objectTagParam::useVelocity, false))
        for (Int32 i = 0; i < 3; ++i) velocity[i] = tfdGetChannel(object, kNames[5 + i]);
    if (getPrmBool(record.objectTag, objectTagParam::useShading, false))
        shaded[0] = tfdGetShadingChannel(object, "smoke"), shaded[1] = tfdGetShadingChannel(object, "fire");

    FluidGrid grid;
    const TfdGrid place = tfdGetGridTransform(object);
    const Float edge = place.transform.v1.GetLength() * getPrmFloat(record.objectTag, objectTagParam::particleSize, 2);
    if (!channels[0] || !(edge > 0)) return grid;
    const Vector low = place.transform * place.low, extent = place.transform * place.high - low;
    grid.counts = {Int32(std::abs(extent.x) / edge), Int32(std::abs(extent.y) / edge),
                   Int32(std::abs(extent.z) / edge)};
    if (!isSound(grid.counts)) return {};
    grid.channels = channels[1] ? 2 : 1;
    grid.hasVelocity = velocity[0] && velocity[1] && velocity[2];
    Vector cell(edge);
    for (Int32 axis = 0; axis < 3; ++axis) // the container's z runs backwards
        if (place.high[axis] < place.low[axis]) cell[axis] = -edge;
    grid.cellsToObject = MatrixMove(place.low) * MatrixScale(cell);
    fill(grid, [&](Int32 x, Int32 y, Int32 z, Int32 channel) -> Float {
        const Vector at = Vector(x, y, z) * edge;
        if (channel >= grid.channels) return tfdSampleScalar(velocity[channel - grid.channels], at, 1);
        if (!shaded[channel]) return tfdSampleScalar(channels[channel], at, 0);
        const TfdColor color = tfdSampleVector(shaded[channel], at);
        return color.a * (color.r + color.g + color.b) / 3;
    });
    return grid;
}

FluidGrid readFume(const ObjectSettings& record) {
    const BaseObject* object = record.object;
    const auto bufferOf = [&](Int32 choice) -> const Float32* {
        const Float32* (*const kBuffers[])(const BaseObject*) = {fumeFxGetChannel0, fumeFxGetChannel1,
                                                                 fumeFxGetChannel2};
        return choice >= 0 && choice < Int32(std::size(kBuffers)) ? kBuffers[choice](object) : nullptr;
    };
    const Choice choice(record.objectTag);
    std::vector<const Float32*> buffers{bufferOf(choice.first),
                                        choice.second == choice.first ? nullptr : bufferOf(choice.second)};
    std::erase(buffers, nullptr);

    FluidGrid grid;
    const FumeCells cells = fumeFxGetGridSize(object), offset = fumeFxGetGridOffset(object);
    const Float edge = fumeFxGetCellSize(object);
    grid.counts = {cells.x, cells.y, cells.z};
    if (!fumeFxIsAvailable() || buffers.empty() || !(edge > 0) || !isSound(grid.counts)) return {};
    grid.channels = Int32(buffers.size());
    // The active cells lie within a larger box, which stands on the object's origin.
    const Vector all = fumeFxGetGridExtent(object) * (1 / edge);
    grid.cellsToObject =
        MatrixScale(Vector(edge)) * MatrixMove({offset.x - all.x / 2, Float(offset.y), offset.z - all.z / 2});
    fill(grid, [&](Int32 x, Int32 y, Int32 z, Int32 channel) {
        const std::size_t row = std::size_t(x) * std::size_t(cells.z) + std::size_t(z);
        return buffers[std::size_t(channel)][row * std::size_t(cells.y) + std::size_t(y)];
    });
    return grid;
}

FluidGrid readXpGrid(const ObjectSettings& record) {
    FluidGrid grid;
    const BaseObject* object = record.object;
    const Float edge = getPrmFloat(object, vendorParam::voxelLength, 0);
    grid.counts = {xpGetGridSizeX(object), xpGetGridSizeY(object), xpGetGridSizeZ(object)};
    if (!(edge > 0) || !isSound(grid.counts)) return {};
    const XpGridData data = xpGetGridData(object);
    if (!data.values || !std::ranges::equal(data.extents, grid.counts)) return {};
    grid.channels = 1;
    const Vector middle = Vector(grid.counts[0], grid.counts[1], grid.counts[2]) * 0.5;
    grid.cellsToObject = MatrixScale(Vector(edge)) * MatrixMove(-middle);
    fill(grid, [&](Int32 x, Int32 y, Int32 z, Int32) {
        const std::size_t row = std::size_t(y) + std::size_t(grid.counts[1]) * std::size_t(z);
        return data.values[std::size_t(x) + std::size_t(grid.counts[0]) * row];
    });
    return grid;
}

struct Reader {
    Int32 type;
    FluidGrid (*read)(const ObjectSettings& record);
};
constexpr Reader kReaders[] = {
    {objectType::turbulenceFd, readTurbulence}, {objectType::fumeFx, readFume}, {objectType::xpGrid, readXpGrid}};

} // namespace

Bool isFluid(const BaseObject* object) {
    return std::ranges::find(kReaders, object->GetType(), &Reader::type) != std::end(kReaders);
}

FluidGrid readFluid(const ObjectSettings& record) {
    const auto* reader = std::ranges::find(kReaders, record.object->GetType(), &Reader::type);
    return reader == std::end(kReaders) ? FluidGrid() : reader->read(record);
}
