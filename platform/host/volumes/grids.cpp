// Voxel grids through OpenVDB, read from a file or a ball of fog: a library of its own, loaded with the first volume.
#include "platform/host/volumes/grids.h"

#include <openvdb/openvdb.h>
#include <openvdb/tools/LevelSetSphere.h>
#include <openvdb/tools/LevelSetUtil.h>

#include <mutex>

namespace {

// Presents an OpenVDB float grid through the VolumeGrid interface, in index coordinates, with
// getTransform as the way from there to space. It shares ownership of the grid.
class Grid : public VolumeGrid {
public:
    explicit Grid(openvdb::FloatGrid::Ptr grid) : grid(std::move(grid)) {}

    void getActiveBox(VoxelIndex& lowest, VoxelIndex& highest) const override {
        const openvdb::CoordBBox box = grid->evalActiveVoxelBoundingBox();
        if (box.empty()) {
            // The box includes both corners, so an empty one needs a highest below its lowest; a
            // loop from one to the other then runs zero times.
            lowest = {0, 0, 0}, highest = {-1, -1, -1};
            return;
        }
        lowest = {box.min().x(), box.min().y(), box.min().z()};
        highest = {box.max().x(), box.max().y(), box.max().z()};
    }

    Matrix getTransform() const override {
        const openvdb::math::Transform& transform = grid->transform();
        auto at = [&](Float x, Float y, Float z) {
            const openvdb::Vec3d point = transform.indexToWorld(openvdb::Vec3d(x, y, z));
            return Vector(point.x(), point.y(), point.z());
        };
        // Reads the matrix off the images of the origin and the three unit points. That describes
        // the map fully when it is linear; a frustum would be matched just near the origin.
        const Vector origin = at(0, 0, 0);
        return {origin, at(1, 0, 0) - origin, at(0, 1, 0) - origin, at(0, 0, 1) - origin};
    }

    void forEachVoxel(const std::function<void(const VoxelIndex&, Float32)>& visit) const override {
        // Visits active values only. A tile is unrolled, so a uniform block of 8 by 8 by 8 causes
        // 512 calls from one stored value.
        for (auto value = grid->cbeginValueOn(); value; ++value) {
            openvdb::CoordBBox box;
            value.getBoundingBox(box); // one voxel, or a tile of equal ones
            for (Int32 x = box.min().x(); x <= box.max().x(); ++x)
                for (Int32 y = box.min().y(); y <= box.max().y(); ++y)
                    for (Int32 z = box.min().z(); z <= box.max().z(); ++z) visit({x, y, z}, *value);
        }
    }

private:
    openvdb::FloatGrid::Ptr grid;
};

std::shared_ptr<const VolumeGrid> make(const BaseContainer& settings) {
    static std::once_flag once;
    // OpenVDB must register its grid types before a file can be read, and call_once keeps this to
    // one run even if several threads make their first volume together.
    std::call_once(once, [] { openvdb::initialize(); });
    openvdb::FloatGrid::Ptr result;
    const std::string path = settings.GetFilename(volumeParam::file).GetString().ToUtf8();
    if (path.empty()) {
        // The lower limit keeps the voxel size above zero.
        const Float32 voxel = Float32(std::max(settings.GetFloat(volumeParam::voxelSize, 10), 0.001));
        // Between 2 and 500 voxels, so the ball is neither lost between voxels nor without bound
        // in memory. With a voxel of 10 the radius may run from 20 to 5000.
        const Float32 radius =
            Float32(std::clamp(settings.GetFloat(volumeParam::radius, 100), 2.0 * voxel, 500.0 * voxel));
        result = openvdb::tools::createLevelSetSphere<openvdb::FloatGrid>(radius, openvdb::Vec3f(0), voxel);
        // Changes the grid in place, from distances to the surface into densities that rise from 0
        // at the surface to 1 inside.
        openvdb::tools::sdfToFogVolume(*result);
        return std::make_shared<Grid>(result);
    }
    try {
        openvdb::io::File file(path);
        file.open();
        // Takes the first float grid in the file: gridPtrCast gives null for other types, and the
        // loop goes on until it has a result.
        for (auto name = file.beginName(); name != file.endName() && !result; ++name)
            result = openvdb::gridPtrCast<openvdb::FloatGrid>(file.readGrid(name.gridName()));
    } catch (const std::exception&) { // missing or damaged: an object without a volume
    }
    // Null also stands for a readable file without a float grid.
    return result ? std::make_shared<Grid>(result) : nullptr;
}

} // namespace

// extern "C" keeps the name unmangled, so it can be looked up in the loaded library, and gives the
// constant external linkage, which a const object at this level otherwise lacks.
extern "C" const VolumeGrids volumeGrids{make};
