/*
 * Reads the grids of volume files through a separate program and turns them into one dense,
 * interleaved block of floats for the renderer, or into samplers for callers of the interface.
 * readGrids starts a ReaderProcess and has readGrid take one grid after another from its pipe. In
 * loadVolume, Channels then chooses grids by name, the finest of them setting the lattice,
 * DenseBox fills the voxels and makeTransform places them in the world. Way converts between the
 * index spaces of two grids. A file counts whole or not at all: one broken grid makes the result
 * empty.
 */
#include "files/volume.h"

#include "control/log.h"
#include "files/volumeStream.h"
#include "lumora/files.h"
#include "platform/regularFile.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <tbb/parallel_for.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <csignal>
#include <cstdio>
#include <limits>
#include <unordered_map>

// POSIX leaves this declaration to the program. The reader is started with the environment of this
// process.
extern char** environ;

namespace Lumora {

// One grid of a file, values as floats.
struct VolumeGrid {
    // Lowest corner of a block of 8 x 8 x 8 voxels, each coordinate a multiple of 8.
    struct Key {
        std::int32_t x, y, z;
        bool operator==(const Key&) const = default;
    };
    struct Hash {
        std::size_t operator()(const Key& k) const {
            return std::size_t(std::uint32_t(k.x)) * 73856093U ^ std::size_t(std::uint32_t(k.y)) * 19349663U ^
                   std::size_t(std::uint32_t(k.z)) * 83492791U;
        }
    };
    using Leaf = std::array<float, 512>; // z changes fastest

    std::string name, type, path; // of its file
    VolumeStream::Grid head{};
    // Side by side in big pieces: for many small ones the machine takes longer than for reading the file.
    static constexpr std::size_t kPiece = 4096;
    // Each piece holds 4096 leaves, 8 MiB. When the vector grows only the pointers move, so the
    // addresses kept in `leaves` stay valid.
    std::vector<std::unique_ptr<Leaf[]>> pieces;
    std::vector<Key> origins;                          // of the leaves in their order
    std::unordered_map<Key, const Leaf*, Hash> leaves; // by their origin
    // Blocks bigger than a leaf, with one value throughout.
    std::vector<VolumeStream::Block> cubes;

    Int3 resolution() const {
        // Both ends belong to the grid: from -3 to 4 there are 8 voxels.
        const auto size = [&](int i) { return head.maximum[i] - head.minimum[i] + 1; };
        return {size(0), size(1), size(2)};
    }
    // Leaf 5000 is number 904 of piece 1.
    Leaf& leafAt(std::size_t i) const { return pieces[i / kPiece][i % kPiece]; }
    // The new leaf is not initialised, so the caller has to write all 512 values.
    Leaf& add(const Key& origin) {
        if (origins.size() == pieces.size() * kPiece) pieces.push_back(std::make_unique_for_overwrite<Leaf[]>(kPiece));
        origins.push_back(origin);
        return leafAt(origins.size() - 1);
    }
    float voxel(std::int32_t x, std::int32_t y, std::int32_t z) const {
        // The masks round down for negative numbers, too: -3 lies in the leaf at -8, at place 5.
        // Voxel (10, 3, -3) is thus value 2 * 64 + 3 * 8 + 5 = 157 of the leaf at (8, 0, -8).
        const auto leaf = leaves.find({x & ~7, y & ~7, z & ~7});
        if (leaf != leaves.end()) return (*leaf->second)[std::size_t((x & 7) * 64 + (y & 7) * 8 + (z & 7))];
        const std::int32_t at[3] = {x, y, z};
        for (const VolumeStream::Block& cube : cubes) {
            bool inside = true;
            for (int i = 0; i < 3; i++) inside &= at[i] >= cube.origin[i] && at[i] - cube.origin[i] < cube.size;
            if (inside) return cube.value;
        }
        return 0;
    }
    // Trilinear mix of the eight voxels around a point in index space. Voxels that no block covers
    // count as 0.
    float between(const std::array<double, 3>& at) const {
        std::int32_t low[3];
        float part[3];
        for (std::size_t i = 0; i < 3; i++) {
            const double whole = std::floor(at[i]);
            // Written as a negation so that NaN ends here as well. The limit also leaves room for
            // the + 1 of the upper corners below.
            if (!(std::fabs(whole) < std::numeric_limits<std::int32_t>::max())) return 0;
            low[i] = std::int32_t(whole);
            part[i] = float(at[i] - whole);
        }
        float sum = 0;
        // Bits 0, 1 and 2 of the corner choose the upper neighbour in x, y and z. At (2.25, 5, 7)
        // corner 0 weighs 0.75 and corner 1 0.25; the other six weigh nothing and are not looked
        // up.
        for (int corner = 0; corner < 8; corner++) {
            float weight = 1;
            for (int i = 0; i < 3; i++) weight *= corner >> i & 1 ? part[i] : 1 - part[i];
            if (weight > 0)
                sum += weight * voxel(low[0] + (corner & 1), low[1] + (corner >> 1 & 1), low[2] + (corner >> 2));
        }
        return sum;
    }
};

namespace {

// From the voxels of one grid to those of another, which may be larger or lie elsewhere.
class Way {
public:
    // Keeps pointers into both grids, which must outlive it.
    Way(const VolumeGrid& from, const VolumeGrid& to) : a(from.head.transform), b(to.head.transform) {}
    // Only exactly equal transforms count, as then indices can be used without any arithmetic.
    bool isNone() const { return std::equal(a, a + 12, b); }
    std::array<double, 3> operator()(const std::array<double, 3>& p) const {
        double d[3]; // in the world, from where the other grid begins
        for (int row = 0; row < 3; row++) {
            // The difference of the two origins comes first: for grids far out in the world this
            // loses fewer digits than subtracting at the end.
            d[row] = a[4 * row + 3] - b[4 * row + 3];
            for (int i = 0; i < 3; i++) d[row] += a[4 * row + i] * p[std::size_t(i)];
        }
        std::array<double, 3> found;
        for (int i = 0; i < 3; i++) {
            const int j = (i + 1) % 3, k = (i + 2) % 3;
            // Cramer's rule: the cross product of the other two columns of b, multiplied with d
            // and divided by the determinant. With b a plain scale of 0.5, d = 3 gives index 6. A
            // flat matrix divides by zero; between() and Channels::include() sort out the infinite
            // or NaN places that result.
            const double across[] = {b[4 + j] * b[8 + k] - b[8 + j] * b[4 + k], b[8 + j] * b[k] - b[j] * b[8 + k],
                                     b[j] * b[4 + k] - b[4 + j] * b[k]};
            found[std::size_t(i)] = (across[0] * d[0] + across[1] * d[1] + across[2] * d[2]) /
                                    (across[0] * b[i] + across[1] * b[4 + i] + across[2] * b[8 + i]);
        }
        return found;
    }

private:
    const double *a, *b;
};

double voxelSize(const VolumeGrid& grid) { // along its first axis
    const double* m = grid.head.transform;
    return std::hypot(m[0], m[4], m[8]);
}

using Grids = std::vector<std::shared_ptr<const VolumeGrid>>;

constexpr int kMaxResolution = 1 << 20;                  // no machine holds more along an axis; damaged files do
constexpr std::size_t kMaxVoxels = std::size_t(1) << 26; // of a grid made dense for the renderer

// The program that reads the file, and what it writes.
class ReaderProcess {
public:
    // Starts the program that lies beside the library with loadVolume in it. If anything here
    // fails, the reads fail too, so callers need no separate check.
    ReaderProcess(const char* path, bool withValues) {
        Dl_info self{};
        if (!dladdr(reinterpret_cast<void*>(&loadVolume), &self)) return;
        std::string program = std::filesystem::path(self.dli_fname).replace_filename("lumoravolumes");
        int ends[2];
        // Without the flag, other programs started meanwhile could inherit the writing end, and
        // the end of the data would not show. The copy made for the child's standard output does
        // not carry the flag.
        if (pipe2(ends, O_CLOEXEC) != 0) return;
        posix_spawn_file_actions_t actions;
        posix_spawn_file_actions_init(&actions);
        posix_spawn_file_actions_adddup2(&actions, ends[1], STDOUT_FILENO);
        posix_spawn_file_actions_addopen(&actions, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
        std::string argument = path;
        std::string option = "heads";
        // With values the list of arguments ends at the third entry, after the path.
        char* arguments[] = {program.data(), argument.data(), withValues ? nullptr : option.data(), nullptr};
        if (posix_spawn(&process, program.c_str(), &actions, nullptr, arguments, environ) != 0) process = -1;
        posix_spawn_file_actions_destroy(&actions);
        // As long as this process held the writing end, a read would wait forever once the child
        // is gone.
        close(ends[1]);
        // Only for speed: if the system refuses the size, the pipe works with its old one.
        fcntl(ends[0], F_SETPIPE_SZ, int(VolumeStream::kBuffer));
        output = fdopen(ends[0], "rb");
        if (output) std::setvbuf(output, nullptr, _IOFBF, VolumeStream::kBuffer);
    }
    ~ReaderProcess() {
        if (output) std::fclose(output);
        // Essential before the kill: a process number of -1 would send the signal to every process
        // this user may reach.
        if (process <= 0) return;
        kill(process, SIGKILL); // it has nothing more to say
        // Collects the dead child, which would otherwise stay as a zombie.
        waitpid(process, nullptr, 0);
    }
    ReaderProcess(const ReaderProcess&) = delete;

    // Fewer bytes than asked for count as failure, so a stream that breaks off is noticed at the
    // next read.
    bool read(void* to, std::size_t size) { return output && std::fread(to, 1, size, output) == size; }
    bool read(std::string& text) {
        std::uint32_t size = 0;
        // The length is checked before the resize, so that a damaged one can't claim gigabytes.
        if (!read(&size, sizeof size) || size > VolumeStream::kMaxText) return false;
        text.resize(size);
        return read(text.data(), size);
    }

private:
    pid_t process = -1;
    FILE* output = nullptr;
};

// Takes what follows a grid's mark, in the order of the stream: name, type, head, blocks. Null if
// anything is missing or out of range.
std::shared_ptr<VolumeGrid> readGrid(ReaderProcess& reader) {
    auto grid = std::make_shared<VolumeGrid>();
    if (!reader.read(grid->name) || !reader.read(grid->type) || !reader.read(&grid->head, sizeof grid->head))
        return nullptr;
    for (int i = 0; i < 3; i++) {
        // In 64 bits, since the distance between two 32-bit numbers may not fit into 32.
        const std::int64_t size = std::int64_t(grid->head.maximum[i]) - grid->head.minimum[i] + 1;
        if (size < 1 || size > kMaxResolution) return nullptr;
    }
    for (;;) {
        VolumeStream::Block block;
        if (!reader.read(&block, sizeof block) || block.size < 0) return nullptr;
        // The closing block has no values. The leaves get their places in the map only now, in one
        // go.
        if (block.size == 0) {
            for (std::size_t i = 0; i < grid->origins.size(); i++) grid->leaves[grid->origins[i]] = &grid->leafAt(i);
            return grid;
        }
        if (block.size > 8) {
            grid->cubes.push_back(block);
            continue;
        }
        // Sizes 1 to 8 arrive here, each with 512 values. The origin is rounded as in voxel(), or
        // the leaf would not be found again.
        VolumeGrid::Leaf& leaf = grid->add({block.origin[0] & ~7, block.origin[1] & ~7, block.origin[2] & ~7});
        if (!reader.read(leaf.data(), sizeof leaf)) return nullptr;
    }
}

// Without values the stream has the same form, and each grid still ends with a block of size 0.
// The result is empty if the stream stops before its end mark.
Grids readGrids(const char* path, bool withValues) {
    if (!path || !openRegular(path)) return {};
    ReaderProcess reader(path, withValues);
    Grids grids;
    for (;;) {
        char mark = 0;
        if (!reader.read(&mark, 1)) return {};
        if (mark == VolumeStream::kEnd) return grids;
        auto grid = readGrid(reader);
        if (mark != VolumeStream::kGrid || !grid) return {};
        // VdbInfo::sampler() reads the file again by this path.
        grid->path = path;
        grids.push_back(std::move(grid));
    }
}

// The voxels between two corners, or every n-th of them, in one row: x first, then y, then z.
struct DenseBox {
    std::int64_t low[3];
    std::size_t counts[3];
    std::int64_t step;

    // `out` holds zeros, with `stride` values for each voxel. The way leads from the box to the grid.
    void fill(const VolumeGrid& grid, const Way& way, float* out, std::size_t stride) const {
        // Three ways, the cheapest that fits: mix voxels if the transforms differ, look up single
        // ones if some are skipped, otherwise copy whole blocks.
        if (!way.isNone())
            return pick(out, stride, [&](const std::array<std::int32_t, 3>& at) {
                return grid.between(way({double(at[0]), double(at[1]), double(at[2])}));
            });
        if (step > 1)
            return pick(out, stride,
                        [&](const std::array<std::int32_t, 3>& at) { return grid.voxel(at[0], at[1], at[2]); });
        // Block by block: looking for each voxel would take longer than reading the file.
        tbb::parallel_for(std::size_t(0), grid.origins.size(), [&](std::size_t i) {
            const VolumeGrid::Key& origin = grid.origins[i];
            const VolumeGrid::Leaf& values = grid.leafAt(i);
            // The tasks write without a lock, which relies on no two blocks of a grid sharing a
            // voxel.
            copy({origin.x, origin.y, origin.z}, 8, out, stride, [&](std::int64_t x, std::int64_t y, std::int64_t z) {
                return values[std::size_t(x * 64 + y * 8 + z)];
            });
        });
        tbb::parallel_for(std::size_t(0), grid.cubes.size(), [&](std::size_t i) {
            const VolumeStream::Block& cube = grid.cubes[i];
            copy({cube.origin[0], cube.origin[1], cube.origin[2]}, cube.size, out, stride,
                 [&](std::int64_t, std::int64_t, std::int64_t) { return cube.value; });
        });
    }

private:
    template <class Value>
    void copy(const std::array<std::int64_t, 3>& origin, std::int64_t size, float* out, std::size_t stride,
              const Value& value) const {
        // The part of the block inside the box, counted from the block's corner. With low 5 and 20
        // voxels, a block at 0 gives 5 to 7, which go to places 0 to 2. For a block outside, last
        // is not above first and the loops do nothing.
        std::int64_t first[3], last[3];
        for (std::size_t i = 0; i < 3; i++) {
            first[i] = std::max<std::int64_t>(0, low[i] - origin[i]);
            last[i] = std::min(size, low[i] + std::int64_t(counts[i]) - origin[i]);
        }
        const auto at = [&](std::size_t i, std::int64_t inside) { return std::size_t(origin[i] + inside - low[i]); };
        for (std::int64_t z = first[2]; z < last[2]; z++)
            for (std::int64_t y = first[1]; y < last[1]; y++) {
                // Here x changes fastest, while in a leaf it is z; hence the loops run over x
                // inside.
                float* row = out + stride * counts[0] * (at(1, y) + counts[1] * at(2, z));
                for (std::int64_t x = first[0]; x < last[0]; x++) row[stride * at(0, x)] = value(x, y, z);
            }
    }
    template <class Value>
    void pick(float* out, std::size_t stride, const Value& value) const {
        const auto at = [&](std::size_t i, std::size_t index) {
            return std::int32_t(low[i] + std::int64_t(index) * step);
        };
        // Each task has one slice in z and so its own part of `out`.
        tbb::parallel_for(std::size_t(0), counts[2], [&](std::size_t z) {
            float* voxel = out + stride * z * counts[1] * counts[0];
            for (std::size_t y = 0; y < counts[1]; y++)
                for (std::size_t x = 0; x < counts[0]; x++, voxel += stride)
                    *voxel = value({at(0, x), at(1, y), at(2, z)});
        });
    }
};

// The grids of the channels, and the voxels that any of them fills: those of the finest grid.
struct Channels {
    // Of several grids with one name the first is taken; an empty or unknown name leaves null. Of
    // equally fine grids the earlier channel's stays the finest. The pointers lead into `grids`,
    // which must live longer.
    Channels(const Grids& grids, const std::vector<std::string>& names) : shown(names.size()) {
        for (std::size_t c = 0; c < names.size(); c++) {
            for (const auto& grid : grids)
                if (!shown[c] && !names[c].empty() && grid->name == names[c]) shown[c] = grid.get();
            if (shown[c] && (!finest || voxelSize(*shown[c]) < voxelSize(*finest))) finest = shown[c];
        }
        if (!finest) return;
        std::copy_n(finest->head.minimum, 3, minimum);
        std::copy_n(finest->head.maximum, 3, maximum);
        for (const VolumeGrid* grid : shown)
            if (grid && grid != finest) include(*grid);
    }
    std::vector<const VolumeGrid*> shown;
    const VolumeGrid* finest = nullptr; // whose place counts for all
    // In voxels of the finest grid, both ends included.
    std::int64_t minimum[3] = {}, maximum[3] = {};

private:
    void include(const VolumeGrid& grid) {
        const Way way(grid, *finest);
        // All eight corners are needed, as a turned grid may reach furthest with any of them.
        for (int corner = 0; corner < 8; corner++) {
            std::array<double, 3> at;
            for (int i = 0; i < 3; i++)
                at[std::size_t(i)] = corner >> i & 1 ? grid.head.maximum[i] : grid.head.minimum[i];
            if (!way.isNone()) at = way(at);
            for (int i = 0; i < 3; i++) {
                const double place = at[std::size_t(i)];
                // Leaves out NaN and absurdly distant places, for this axis only.
                if (!(std::fabs(place) < kMaxResolution)) continue;
                // Rounded outwards, so that a grid reaching to 10.4 still has voxel 11 to fade
                // into.
                minimum[i] = std::min(minimum[i], std::int64_t(std::floor(place)));
                maximum[i] = std::max(maximum[i], std::int64_t(std::ceil(place)));
            }
        }
    }
};

// Three rows of four, from voxels of the box to the world.
std::vector<float> makeTransform(const Channels& channels, std::int64_t step, double unit) {
    std::vector<float> transform(12);
    const double* toWorld = channels.finest->head.transform;
    for (int row = 0; row < 3; row++) {
        // With minimum 10 and step 4 the first cell runs from index 8 to 12, its middle at 10,
        // where its value was taken.
        double offset = toWorld[4 * row + 3];
        for (int column = 0; column < 3; column++) {
            transform[std::size_t(4 * row + column)] = float(toWorld[4 * row + column] * double(step) * unit);
            // A file has its values at whole numbers, the box has them in the middle of its cells.
            offset += toWorld[4 * row + column] * (double(channels.minimum[column]) - 0.5 * double(step));
        }
        transform[std::size_t(4 * row + 3)] = float(offset * unit);
    }
    return transform;
}

} // namespace

// `gridNames` needs at least six entries, empty ones for channels without a grid, because the
// first six places are read by number and the rest become the list of others.
std::vector<std::pair<Attribute, AttributeRef>> loadVolume(const VolumeSource& source) {
    if (source.path.empty()) return {};
    const Grids grids = readGrids(source.path.c_str(), true);
    // Heads that can be read where the whole could not mean that the voxels are at fault. A file
    // that can't be read at all gives no warning here.
    if (grids.empty() && !readGrids(source.path.c_str(), false).empty())
        logWarning("The voxels of " + source.path + " are damaged");
    const Channels channels(grids, source.gridNames);
    if (!channels.finest) return {};

    // Big grids are taken at every n-th voxel.
    const std::int64_t(&minimum)[3] = channels.minimum;
    std::int64_t step = 1;
    // Sees `step` by reference, so the loop below gets new counts as it rises. For 1024 voxels
    // along each axis, steps 1 and 2 leave too many (2 gives 512 each, 2^27 in all); step 3 gives
    // 342 each, about 40 million. The product is formed in doubles because integers could
    // overflow.
    const auto along = [&](int i) { return std::size_t((channels.maximum[i] - minimum[i]) / step + 1); };
    while (double(along(0)) * double(along(1)) * double(along(2)) > double(kMaxVoxels)) step++;
    const std::size_t nx = along(0), ny = along(1), nz = along(2);
    const DenseBox box{{minimum[0], minimum[1], minimum[2]}, {nx, ny, nz}, step};

    // Each grid once, though two channels may show it.
    std::vector<const VolumeGrid*> shown;
    // For each channel its place among the interleaved values, or -1. If absorption and scatter
    // show one grid and emission another, this begins 0, 0, 1.
    std::vector<std::int32_t> places;
    for (const VolumeGrid* grid : channels.shown) {
        const auto known = std::find(shown.begin(), shown.end(), grid);
        // Has to come before the push_back, which may invalidate `known`. For a new grid `known`
        // is the end, and so the place it is about to get.
        places.push_back(grid ? int(known - shown.begin()) : -1);
        if (grid && known == shown.end()) shown.push_back(grid);
    }
    // Zeros at first, as fill() expects: it leaves voxels without a block untouched.
    std::vector<float> values(nx * ny * nz * shown.size());
    for (std::size_t i = 0; i < shown.size(); i++)
        box.fill(*shown[i], Way(*channels.finest, *shown[i]), values.data() + i, shown.size());

    auto data = std::make_shared<AttributeData>();
    data->values = std::move(values);
    auto matrix = std::make_shared<AttributeData>();
    matrix->values = makeTransform(channels, step, source.unit);
    matrix->width = 12;
    return {{Attribute::gridValues, std::move(data)},
            {Attribute::gridResolution, makeNumbers(std::vector{float(nx), float(ny), float(nz)})},
            {Attribute::transforms, std::move(matrix)},
            {Attribute::absorptionChannel, makeNumbers(std::vector{places[0]})},
            {Attribute::scatterChannel, makeNumbers(std::vector{places[1]})},
            {Attribute::emissionChannel, makeNumbers(std::vector{places[2]})},
            {Attribute::velocityXChannel, makeNumbers(std::vector{places[3]})},
            {Attribute::velocityYChannel, makeNumbers(std::vector{places[4]})},
            {Attribute::velocityZChannel, makeNumbers(std::vector{places[5]})},
            {Attribute::gridIndices, makeNumbers(std::vector(places.begin() + 6, places.end()))}};
}

float lengthOfUnit(std::int32_t importUnit) {
    constexpr float kMetres[] = {1e-4F, 1e-3F,   1e-2F,   1e-1F,   1,        10,       100,
                                 1000,  0.0254F, 0.3048F, 0.9144F, 201.168F, 1609.344F};
    // The cast makes negative numbers huge, so they end at entry 4, one metre, like those above
    // 12. 2 gives 0.01.
    return kMetres[std::size_t(importUnit) < std::size(kMetres) ? std::size_t(importUnit) : 4];
}

// ---- interface

VdbInfo::VdbInfo(const char* path) {
    // Heads only, which is enough for names, bounds and transforms; voxels are read when a sampler
    // is asked for.
    for (const auto& grid : readGrids(path, false)) grids.emplace_back().volume = grid;
}

// An index out of range gives an entry without a volume, whose methods answer with empty values.
const VdbGridInfo& VdbInfo::grid(std::uint32_t index) const {
    static const VdbGridInfo none;
    return index < grids.size() ? grids[index] : none;
}

// Reads the whole file again, now with values, and keeps one grid of it. Null if the index is out
// of range in either reading or the grid has no blocks. The caller gives the sampler back through
// destroySampler().
VdbGridSampler* VdbInfo::sampler(std::uint32_t index, bool) const {
    const Grids full = index < grids.size() ? readGrids(grids[index].volume->path.c_str(), true) : Grids();
    if (index >= full.size() || (full[index]->leaves.empty() && full[index]->cubes.empty())) return nullptr;
    auto* sampler = new VdbGridSampler;
    sampler->volume = full[index];
    return sampler;
}
void VdbInfo::destroySampler(VdbGridSampler* sampler) const {
    delete sampler;
}

float VdbGridSampler::getValue(float x, float y, float z) const {
    const std::int32_t* low = volume->head.minimum;
    // Places count from the lower bound: with a minimum of -20, x = 2.5 lies halfway between
    // voxels -18 and -17.
    return volume->between({low[0] + double(x), low[1] + double(y), low[2] + double(z)});
}

const char* VdbGridInfo::name() const {
    // The text belongs to the volume and lasts only as long as that does.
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
    const auto& m = volume->head.minimum;
    return {m[0], m[1], m[2]};
}
Int3 VdbGridInfo::maxBound() const {
    if (!volume) return {};
    const auto& m = volume->head.maximum;
    return {m[0], m[1], m[2]};
}
Matrix VdbGridInfo::transform() const {
    Matrix m;
    // Without a volume the matrix stays as its constructor makes it.
    if (volume) std::copy_n(volume->head.transform, 12, m.m);
    return m;
}

} // namespace Lumora
