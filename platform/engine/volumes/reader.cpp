// Reads a volume file and writes its grids to the standard output in a plain form; with a second argument it may leave
// out their values. A program of its own, because the library trusts what it reads: a damaged file may end this
// process, never the one that asked.

#include "files/volumeStream.h"

#include <openvdb/io/Stream.h>
#include <openvdb/openvdb.h>

#include <malloc.h>
#include <sys/resource.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iostream>

namespace {

using namespace Lumora;

void put(const void* data, std::size_t size) {
    if (std::fwrite(data, 1, size, stdout) != size) std::exit(1);
}
void put(std::string text) {
    text.resize(std::min<std::size_t>(text.size(), VolumeStream::kMaxText));
    const auto size = std::uint32_t(text.size());
    put(&size, sizeof size);
    put(text.data(), size);
}

// A vector counts by its length.
template <class T>
float toFloat(const T& value) {
    if constexpr (openvdb::VecTraits<T>::IsVec)
        return float(value.length());
    else
        return float(value);
}

// Leaves of 8³ voxels and the bigger cubes that have one value.
template <class Grid>
bool putValues(const openvdb::GridBase& base) {
    if (!base.isType<Grid>()) return false;
    const auto& grid = static_cast<const Grid&>(base);
    for (auto leaf = grid.tree().cbeginLeaf(); leaf; ++leaf) {
        VolumeStream::Block block{{leaf->origin().x(), leaf->origin().y(), leaf->origin().z()}, 8, 0};
        put(&block, sizeof block);
        if constexpr (std::is_same_v<typename Grid::ValueType, float>) {
            put(leaf->buffer().data(), 512 * sizeof(float));
            continue;
        }
        float values[512];
        for (openvdb::Index i = 0; i < 512; i++) values[i] = toFloat(leaf->getValue(i));
        put(values, sizeof values);
    }
    for (auto tile = grid.cbeginValueOn(); tile; ++tile) {
        if (tile.isVoxelValue()) continue;
        openvdb::CoordBBox box;
        tile.getBoundingBox(box);
        const VolumeStream::Block block{{box.min().x(), box.min().y(), box.min().z()}, box.dim().x(), toFloat(*tile)};
        put(&block, sizeof block);
    }
    return true;
}

void putHead(const openvdb::GridBase& grid, const openvdb::CoordBBox& box) {
    put(&VolumeStream::kGrid, 1);
    put(grid.getName());
    put(grid.valueType());
    VolumeStream::Grid head{};
    const openvdb::Vec3d origin = grid.indexToWorld(openvdb::Vec3d(0.0));
    for (int i = 0; i < 3; i++) {
        head.minimum[i] = box.empty() ? 0 : box.min()[i];
        head.maximum[i] = box.empty() ? 0 : box.max()[i];
        const openvdb::Vec3d axis = grid.indexToWorld(openvdb::Vec3d(i == 0, i == 1, i == 2)) - origin;
        for (int row = 0; row < 3; row++) head.transform[4 * row + i] = axis[row];
        head.transform[4 * i + 3] = origin[i];
    }
    put(&head, sizeof head);
}

void putEnd() {
    const VolumeStream::Block end{};
    put(&end, sizeof end);
}

void putGrid(const openvdb::GridBase& grid) {
    putHead(grid, grid.evalActiveVoxelBoundingBox());
    (void)(putValues<openvdb::FloatGrid>(grid) || putValues<openvdb::DoubleGrid>(grid) ||
           putValues<openvdb::Int32Grid>(grid) || putValues<openvdb::Int64Grid>(grid) ||
           putValues<openvdb::BoolGrid>(grid) || putValues<openvdb::Vec3SGrid>(grid) ||
           putValues<openvdb::Vec3DGrid>(grid));
    putEnd();
}

// Writes the grids without their values, and reads no voxels for it.
class Heads : public openvdb::io::Archive {
public:
    // False: the file does not say enough about its grids, and nothing was written.
    bool put(std::istream& file) {
        file.seekg(0, std::ios::end);
        const std::int64_t size = file.tellg();
        file.seekg(0);
        readHeader(file);
        if (!inputHasGridOffsets()) return false;
        setFormatVersion(file);
        setLibraryVersion(file);
        setDataCompression(file);
        if (openvdb::io::getFormatVersion(file) < openvdb::OPENVDB_FILE_VERSION_GRID_INSTANCING) return false;
        openvdb::MetaMap().readMeta(file);
        std::vector<std::pair<openvdb::GridBase::Ptr, openvdb::CoordBBox>> grids;
        for (std::int32_t left = readGridCount(file); left > 0; left--) {
            openvdb::io::GridDescriptor place;
            const openvdb::GridBase::Ptr grid = place.read(file);
            if (place.getEndPos() > size) throw std::runtime_error("cut off");
            place.seekToGrid(file);
            readGridCompression(file);
            grid->readMeta(file);
            grid->readTransform(file);
            const auto low = grid->getMetadata<openvdb::Vec3IMetadata>(openvdb::GridBase::META_FILE_BBOX_MIN);
            const auto high = grid->getMetadata<openvdb::Vec3IMetadata>(openvdb::GridBase::META_FILE_BBOX_MAX);
            if (!low || !high) return false;
            grids.emplace_back(grid, openvdb::CoordBBox(openvdb::Coord(low->value()), openvdb::Coord(high->value())));
            place.seekToEnd(file);
        }
        for (const auto& [grid, box] : grids) {
            putHead(*grid, box);
            putEnd();
        }
        return true;
    }
};

void limit(decltype(RLIMIT_CORE) what, rlim_t value) {
    const rlimit both{value, value};
    setrlimit(what, &both);
}

// A file holds a mask of 64 bytes for each leaf of at most 12 KB. Damaged ones claim more than that, and would get it.
void limitMemory(std::uint64_t fileSize) {
    constexpr std::uint64_t kLeast = std::uint64_t(512) << 20, kMostRatio = 256;
    std::uint64_t pages = 0; // in use now
    std::ifstream("/proc/self/statm") >> pages;
    limit(RLIMIT_AS, pages * std::uint64_t(sysconf(_SC_PAGESIZE)) + kLeast + kMostRatio * fileSize);
}

} // namespace

int main(int argc, char** argv) {
    limit(RLIMIT_CORE, 0);
    limit(RLIMIT_CPU, 600); // seconds
    if (argc < 2) return 1;
    mallopt(M_TOP_PAD, 64 << 20); // big steps: the system then gives big pages, which it fills much faster
    std::setvbuf(stdout, nullptr, _IOFBF, VolumeStream::kBuffer);
    try {
        openvdb::initialize();
        limitMemory(std::filesystem::file_size(argv[1]));
        std::ifstream file(argv[1], std::ios::binary);
        file.exceptions(std::ios::failbit | std::ios::badbit); // a cut file would count as read
        if (argc == 2 || !Heads().put(file)) {
            file.seekg(0);
            openvdb::io::Stream stream(file, false);
            const openvdb::GridPtrVecPtr grids = stream.getGrids();
            for (const openvdb::GridBase::Ptr& grid : *grids) putGrid(*grid);
        }
        put(&VolumeStream::kEnd, 1);
        return std::fflush(stdout);
    } catch (const std::exception&) {
        return 1;
    }
}
