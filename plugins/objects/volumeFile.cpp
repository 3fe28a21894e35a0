/*
 * Finds the volume files that an object names, reports what is in them and samples a grid for the
 * view. For a sequence, a frame becomes a file number, which renumber writes into the path before
 * findFile resolves it. detectVolumeSequence fills in the range and the digits on which
 * getVolumeFile and findVolumeFiles rely. inspectVolumeFile lists grids with their codes and
 * bounds, while previewVolumeFile makes the VoxelGrid, thinned if it is large.
 */
#include "plugins/objects/volumeFile.h"

#include "core/engine/transform.h"
#include "core/files/imageSequence.h"
#include "core/files/texturePath.h"
#include "core/nodes/parameter.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "lumora.h"
#include "res/description/VolumeObject.h"

#include <algorithm>
#include <limits>
#include <map>

using namespace volumeObjectParam;

// ---- Files of a sequence

namespace {

// The path with another number in place of its last one.
String renumber(const BaseObject& object, const String& path, Int32 number) {
    Int32 position = 0;
    const String run = getTrailingDigits(path, position);
    if (position == 0) return path;
    constexpr Int32 kMostDigits = 8;
    const String text = numberText(number);
    // Pads with zeros but never cuts: with 4 digits, 12 turns smoke_0007.vdb into smoke_0012.vdb,
    // while 12345 keeps all its digits.
    const Int32 missing = std::min(getPrmInt(&object, digits, 0), kMostDigits) - text.GetLength();
    return path.SubStr(0, position) + String(std::max(missing, 0), '0') + text +
           path.SubStr(position + run.GetLength());
}

String findFile(const BaseObject& object, const String& path) {
    return resolveTexturePath(object.GetDocument(), Filename(path), {}, true);
}

struct Range {
    // Starts out empty, with first above last, which detectVolumeSequence takes as nothing found.
    Int32 first = std::numeric_limits<Int32>::max(), last = std::numeric_limits<Int32>::min(), digits = 0;
};
Range findNumbers(const String& path) {
    Range range;
    getSequenceRange(Filename(path), range.first, range.last, range.digits);
    return range;
}

} // namespace

// Old scenes may not name the kind.
Bool showsVolumeFile(const BaseObject& object) {
    const Int32 chosen = getPrmInt(&object, kind, 0);
    return chosen == 0 ? !getPrmFilename(&object, file, {}).IsEmpty() : chosen != generator;
}

String getVolumeFile(const BaseObject& object, Int32 frame) {
    const String path = getPrmFilename(&object, file, {}).GetString();
    // In 64 bits, since the distance between two Int32 may not fit into one.
    const Int64 first = getPrmInt(&object, firstFile, 0), last = getPrmInt(&object, lastFile, 0);
    if (path.IsEmpty() || first == last) return path.IsEmpty() ? path : findFile(object, path);
    const Int64 count = std::abs(last - first) + 1, place = Int64(frame) - getPrmInt(&object, frameOffset, 0);
    // The remainder of a negative place is negative, so count is added before the second one. For
    // files 10 to 14, place -1 gives 4 and file 14 when looping, otherwise 0 and file 10. If last
    // is below first, the numbers run downwards.
    const Int64 shown =
        getPrmBool(&object, loops, false) ? (place % count + count) % count : std::clamp<Int64>(place, 0, count - 1);
    return findFile(object, renumber(object, path, Int32(last > first ? first + shown : first - shown)));
}

// Those that are there; a range may be much longer.
std::vector<String> findVolumeFiles(const BaseObject& object) {
    const String path = getPrmFilename(&object, file, {}).GetString();
    const Int32 first = getPrmInt(&object, firstFile, 0), last = getPrmInt(&object, lastFile, 0);
    if (path.IsEmpty()) return {};
    if (first == last) return {makeAbsolutePath(object.GetDocument(), Filename(path)).GetString()};
    const String known = findFile(object, path);
    std::map<Int32, String> files;
    // Goes through the folder instead of the range, so the time depends on the files that exist.
    for (const Filename& entry : listFolder(Filename(known).GetDirectory().GetString(), false)) {
        Int32 position = 0;
        const Int32 number = getTrailingDigits(entry.GetString(), position).ToInt32();
        if (number < std::min(first, last) || number > std::max(first, last)) continue;
        // Building the name anew and comparing it drops files of other sequences and those padded
        // differently: with 4 digits, smoke_12.vdb is no match for smoke_0012.vdb.
        const String each = renumber(object, known, number);
        if (Filename(each).GetFileString() == entry.GetString()) files[number] = each;
    }
    // The map has sorted them by number, so they ascend even where first is above last.
    std::vector<String> paths;
    for (const auto& [number, each] : files) paths.push_back(each);
    return paths;
}

void detectVolumeSequence(BaseObject& object) {
    const Range found = findNumbers(findFile(object, getPrmFilename(&object, file, {}).GetString()));
    if (found.first > found.last) return;
    changeValues(&object, [&](BaseContainer& values) {
        values.SetInt32(digits, found.digits);
        values.SetInt32(firstFile, found.first);
        values.SetInt32(lastFile, found.last);
    });
}

// ---- One file

namespace {

// Known names get 1 to 8 by their place in the list, in upper or lower case; "heat" is 3. Others
// start at 10, so they can't meet these: an unknown grid at index 3 gets 13.
Int32 codeOf(const String& name, Int32 index) {
    constexpr const char* kNames[] = {"density", "fuel", "heat", "burn", "temperature", "vel.x", "vel.y", "vel.z"};
    constexpr Int32 kOthers = 10;
    const auto found = std::ranges::find(kNames, name.ToLower().ToUtf8());
    return found == std::end(kNames) ? kOthers + index : Int32(found - std::begin(kNames)) + 1;
}

String toText(const Lumora::Int3& cells) {
    return numberText(cells.x) + "*" + numberText(cells.y) + "*" + numberText(cells.z);
}

Matrix placeOf(const Lumora::VdbGridInfo& grid) {
    Matrix place;
    fromEngineMatrix(place, grid.transform());
    return place;
}

} // namespace

VolumeFile inspectVolumeFile(const String& path) {
    VolumeFile found{.report = "VDB:" + path + "\n"};
    if (!GeFExist(Filename(path))) {
        found.report += "Not found!";
        return found;
    }
    const Lumora::VdbInfo info(path.ToUtf8().c_str());
    found.report += "Number of grids loaded: " + numberText(Int32(info.gridCount())) + "\n";
    for (std::uint32_t i = 0; i < info.gridCount(); ++i) {
        const Lumora::VdbGridInfo& grid = info.grid(i);
        const Lumora::Int3 low = grid.minBound(), high = grid.maxBound();
        // The bits of the number choose the side: 1 for x, 2 for y, 4 for z. Corner 5 is thus high
        // in x and z, low in y.
        for (std::size_t corner = 0; corner < found.corners.size(); ++corner)
            found.corners[corner] = placeOf(grid) * Vector(corner & 1 ? high.x : low.x, corner & 2 ? high.y : low.y,
                                                           corner & 4 ? high.z : low.z);
        found.grids.push_back({grid.name(), codeOf(grid.name(), Int32(i))});
        found.report += "Grid:" + numberText(Int32(i)) + "  Name:" + grid.name() +
                        "  Resolution:" + toText(grid.resolution()) + "  Type:" + grid.type() + "\n";
    }
    return found;
}

Float getUnitLength(Int32 importUnit) {
    // The position in the list is the number of the unit, so the order matters. A number outside
    // gives 1, which scales nothing.
    constexpr Float kLengths[] = {0.0001, 0.001,  0.01,   0.1,    1,       10,      100,
                                  1000,   0.0254, 0.3048, 0.9144, 201.168, 1609.344};
    return importUnit >= 0 && importUnit < Int32(std::size(kLengths)) ? kLengths[importUnit] : 1;
}

std::shared_ptr<const VoxelGrid> previewVolumeFile(const String& path, Int32 index, Int32 step, Float unit) {
    const Lumora::VdbInfo info(path.ToUtf8().c_str());
    Lumora::VdbGridSampler* sampler = info.sampler(std::uint32_t(index), true);
    if (!sampler) return nullptr;
    const Lumora::VdbGridInfo& grid = info.grid(std::uint32_t(index));
    const Lumora::Int3 cells = grid.resolution(), low = grid.minBound();
    // The step given is only the least one and has to be at least 1. A grid of 1024 cells along
    // each axis goes from step 1 to 4, where 256 along each just meet the limit.
    constexpr Float kMost = 1 << 24; // cells
    while (Float(cells.x) / step * (Float(cells.y) / step) * (Float(cells.z) / step) > kMost) ++step;
    // Rounds up, to agree with the loops below: 10 cells at step 4 are read at 0, 4 and 8, so 3.
    // Otherwise the densities would be found in the wrong rows.
    const auto count = [&](Int32 all) { return (all + step - 1) / step; };

    auto preview = std::make_shared<VoxelGrid>();
    preview->counts = {count(cells.x), count(cells.y), count(cells.z)};
    const Matrix toObject = MatrixScale(Vector(unit)) * placeOf(grid);
    preview->size = toObject.v1.GetLength();
    // Works from right to left. The display adds 0.5 to each index, which is taken off first:
    // index 2 at step 4 and a low bound of -10 comes to 8, then -2, before the grid's own
    // transform and the unit.
    preview->place = toObject * MatrixMove(Vector(low.x, low.y, low.z)) * MatrixScale(Vector(step)) *
                     MatrixMove(Vector(-0.5)); // the middles of cells have whole numbers
    for (Int32 z = 0; z < cells.z; z += step)
        for (Int32 y = 0; y < cells.y; y += step)
            for (Int32 x = 0; x < cells.x; x += step)
                preview->densities.push_back(sampler->getValue(Float32(x), Float32(y), Float32(z)));
    // The sampler goes back to the info that made it, while that still exists.
    info.destroySampler(sampler);
    return preview;
}
