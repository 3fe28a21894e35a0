// Volume files. The only unit that includes OpenVDB.

#include "files/volume.h"
#include "lumora/files.h"
#include "store/values.h"

#include <openvdb/openvdb.h>
#include <openvdb/tools/Interpolation.h>

#include <filesystem>
#include <mutex>

namespace Lumora {

// One grid of a file, values as floats; a vector counts by its length.
struct VolumeGrid {
    std::string name, type;
    openvdb::CoordBBox box;
    openvdb::math::Mat4d toWorld;
    openvdb::FloatGrid::ConstPtr values; // null for a kind of grid that holds no numbers

    Int3 resolution() const {
        const openvdb::Coord size = box.dim();
        return {size.x(), size.y(), size.z()};
    }
    // From 0 to the resolution - 1.
    float at(double x, double y, double z) const {
        const openvdb::Vec3d index = box.min().asVec3d() + openvdb::Vec3d(x, y, z);
        return values ? openvdb::tools::BoxSampler::sample(values->tree(), index) : 0;
    }
};

namespace {

using Grids = std::vector<std::shared_ptr<const VolumeGrid>>;

// No machine holds more than this along an axis; damaged files do.
constexpr int kMaxResolution = 1 << 20;
constexpr std::size_t kMaxVoxels = std::size_t(1) << 26; // of a grid made dense for the renderer

template <class Grid, class ToFloat>
openvdb::FloatGrid::ConstPtr convert(const openvdb::GridBase& base, const ToFloat& toFloat) {
    const auto& grid = static_cast<const Grid&>(base);
    auto result = openvdb::FloatGrid::create(toFloat(grid.background()));
    auto writer = result->getAccessor();
    for (auto value = grid.cbeginValueOn(); value; ++value) {
        if (value.isVoxelValue()) {
            writer.setValue(value.getCoord(), toFloat(*value));
        } else {
            openvdb::CoordBBox tile;
            value.getBoundingBox(tile);
            result->fill(tile, toFloat(*value));
        }
    }
    return result;
}

openvdb::FloatGrid::ConstPtr floatsOf(const openvdb::GridBase::Ptr& grid) {
    if (grid->isType<openvdb::FloatGrid>()) return openvdb::gridConstPtrCast<openvdb::FloatGrid>(grid);
    const auto plain = [](auto v) { return float(v); };
    const auto length = [](const auto& v) { return float(v.length()); };
    if (grid->isType<openvdb::DoubleGrid>()) return convert<openvdb::DoubleGrid>(*grid, plain);
    if (grid->isType<openvdb::Int32Grid>()) return convert<openvdb::Int32Grid>(*grid, plain);
    if (grid->isType<openvdb::Int64Grid>()) return convert<openvdb::Int64Grid>(*grid, plain);
    if (grid->isType<openvdb::BoolGrid>()) return convert<openvdb::BoolGrid>(*grid, plain);
    if (grid->isType<openvdb::Vec3SGrid>()) return convert<openvdb::Vec3SGrid>(*grid, length);
    if (grid->isType<openvdb::Vec3DGrid>()) return convert<openvdb::Vec3DGrid>(*grid, length);
    return nullptr;
}

Grids readGrids(const char* path) {
    static std::once_flag once;
    std::call_once(once, [] { openvdb::initialize(); });
    std::error_code error;
    if (!path || !std::filesystem::is_regular_file(path, error)) return {};
    try {
        openvdb::io::File file(path);
        file.open(false); // all at once: a late failure would come in the middle of a render
        Grids grids;
        for (const openvdb::GridBase::Ptr& source : *file.getGrids()) {
            auto grid = std::make_shared<VolumeGrid>();
            grid->name = source->getName();
            grid->type = source->valueType();
            grid->box = source->evalActiveVoxelBoundingBox();
            if (grid->box.empty() || grid->box.dim()[grid->box.maxExtent()] > kMaxResolution)
                grid->box = openvdb::CoordBBox(openvdb::Coord(0), openvdb::Coord(0));
            grid->values = floatsOf(source);
            for (int i = 0; i < 4; i++) { // columns: the axes and the offset
                const openvdb::Vec3d corner = i == 3 ? openvdb::Vec3d(0.0) : openvdb::Vec3d(i == 0, i == 1, i == 2);
                const openvdb::Vec3d origin = source->indexToWorld(openvdb::Vec3d(0.0));
                const openvdb::Vec3d at = source->indexToWorld(corner);
                for (int k = 0; k < 3; k++) grid->toWorld(k, i) = i == 3 ? at[k] : at[k] - origin[k];
            }
            grids.push_back(std::move(grid));
        }
        return grids;
    } catch (const std::exception&) { // damaged, cut or made of kinds that the library does not know
        return {};
    }
}

} // namespace

std::vector<std::pair<Attribute, AttributeRef>> loadVolume(const VolumeSource& source) {
    if (source.path.empty()) return {};
    const Grids grids = readGrids(source.path.c_str());
    const VolumeGrid* channels[3] = {};
    openvdb::CoordBBox box;
    for (int c = 0; c < 3; c++)
        for (const auto& grid : grids)
            if (!channels[c] && grid->values && grid->name == source.gridNames[c]) channels[c] = grid.get();
    const VolumeGrid* first = nullptr;
    for (const VolumeGrid* grid : channels) {
        if (!grid) continue;
        if (!first) first = grid;
        box.expand(grid->box);
    }
    if (!first) return {};

    // Big grids are taken at every n-th voxel.
    const openvdb::Coord size = box.dim();
    int step = 1;
    const auto along = [&](int axis) { return std::size_t((size[axis] + step - 1) / step); };
    while (along(0) * along(1) * along(2) > kMaxVoxels) step++;
    const std::size_t nx = along(0), ny = along(1), nz = along(2);
    std::vector<float> values(nx * ny * nz * 3);
    for (int c = 0; c < 3; c++) {
        if (!channels[c]) continue;
        const auto reader = channels[c]->values->getConstAccessor();
        float* out = values.data() + c;
        for (std::size_t z = 0; z < nz; z++)
            for (std::size_t y = 0; y < ny; y++)
                for (std::size_t x = 0; x < nx; x++, out += 3)
                    *out = reader.getValue(box.min().offsetBy(int(x) * step, int(y) * step, int(z) * step));
    }

    std::vector<float> transform(12);
    const openvdb::Vec3d origin = box.min().asVec3d();
    for (int row = 0; row < 3; row++) {
        double offset = first->toWorld(row, 3);
        for (int column = 0; column < 3; column++) {
            transform[std::size_t(4 * row + column)] = float(first->toWorld(row, column) * step * source.unit);
            offset += first->toWorld(row, column) * origin[column];
        }
        transform[std::size_t(4 * row + 3)] = float(offset * source.unit);
    }
    auto data = std::make_shared<AttributeData>();
    data->values = std::move(values);
    auto matrix = std::make_shared<AttributeData>();
    matrix->values = std::move(transform);
    matrix->width = 12;
    return {{Attribute::gridValues, std::move(data)},
            {Attribute::gridResolution, makeNumbers(std::vector{float(nx), float(ny), float(nz)})},
            {Attribute::transforms, std::move(matrix)}};
}

// ---- interface

VdbInfo::VdbInfo(const char* path) {
    for (const auto& grid : readGrids(path)) {
        VdbGridInfo info;
        info.volume = grid;
        grids.push_back(std::move(info));
    }
}

const VdbGridInfo& VdbInfo::grid(std::uint32_t index) const {
    static const VdbGridInfo none;
    return index < grids.size() ? grids[index] : none;
}

VdbGridSampler* VdbInfo::sampler(std::uint32_t index, bool) const {
    if (index >= grids.size() || !grids[index].volume->values) return nullptr;
    auto* sampler = new VdbGridSampler;
    sampler->volume = grids[index].volume;
    return sampler;
}
void VdbInfo::destroySampler(VdbGridSampler* sampler) const {
    delete sampler;
}

float VdbGridSampler::getValue(float x, float y, float z) const {
    return volume->at(x, y, z);
}

const char* VdbGridInfo::name() const {
    return volume ? volume->name.c_str() : "";
}
const char* VdbGridInfo::type() const {
    return volume ? volume->type.c_str() : "";
}
Int3 VdbGridInfo::resolution() const {
    return volume ? volume->resolution() : Int3();
}
Int3 VdbGridInfo::minBound() const {
    if (!volume) return {};
    const openvdb::Coord& c = volume->box.min();
    return {c.x(), c.y(), c.z()};
}
Int3 VdbGridInfo::maxBound() const {
    if (!volume) return {};
    const openvdb::Coord& c = volume->box.max();
    return {c.x(), c.y(), c.z()};
}
Matrix VdbGridInfo::transform() const {
    Matrix m;
    if (volume)
        for (int i = 0; i < 12; i++) m[i] = float(volume->toWorld(i / 4, i % 4));
    return m;
}

} // namespace Lumora
