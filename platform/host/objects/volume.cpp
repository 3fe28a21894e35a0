// Voxel grids of volume objects: read from a file, or a ball of fog.
#include "c4d/volume.h"

#include "c4d/nodedata.h"
#include "c4d/object.h"
#include "platform/host/objects/volumeobject.h"

#include <openvdb/openvdb.h>
#include <openvdb/tools/LevelSetSphere.h>
#include <openvdb/tools/LevelSetUtil.h>

#include <filesystem>
#include <memory>
#include <mutex>

struct VolumeGrid {
    openvdb::FloatGrid::Ptr grid;
};

VolumeInterface::VolumeInterface(std::shared_ptr<const VolumeGrid> grid) : grid(std::move(grid)) {}
VolumeInterface::~VolumeInterface() = default;

void VolumeInterface::GetActiveBox(VoxelIndex& lowest, VoxelIndex& highest) const {
    const openvdb::CoordBBox box = grid->grid->evalActiveVoxelBoundingBox();
    if (box.empty()) {
        lowest = {0, 0, 0}, highest = {-1, -1, -1};
        return;
    }
    lowest = {box.min().x(), box.min().y(), box.min().z()};
    highest = {box.max().x(), box.max().y(), box.max().z()};
}

Matrix VolumeInterface::GetGridTransform() const {
    const openvdb::math::Transform& transform = grid->grid->transform();
    auto at = [&](Float x, Float y, Float z) {
        const openvdb::Vec3d point = transform.indexToWorld(openvdb::Vec3d(x, y, z));
        return Vector(point.x(), point.y(), point.z());
    };
    const Vector origin = at(0, 0, 0);
    return {origin, at(1, 0, 0) - origin, at(0, 1, 0) - origin, at(0, 0, 1) - origin};
}

void VolumeInterface::ForEachVoxel(const std::function<void(const VoxelIndex&, Float32)>& visit) const {
    for (auto value = grid->grid->cbeginValueOn(); value; ++value) {
        openvdb::CoordBBox box;
        value.getBoundingBox(box); // one voxel, or a tile of equal ones
        for (Int32 x = box.min().x(); x <= box.max().x(); ++x)
            for (Int32 y = box.min().y(); y <= box.max().y(); ++y)
                for (Int32 z = box.min().z(); z <= box.max().z(); ++z) visit({x, y, z}, *value);
    }
}

namespace {

std::shared_ptr<const VolumeGrid> makeGrid(const BaseContainer& settings) {
    static std::once_flag once;
    std::call_once(once, [] { openvdb::initialize(); });
    auto result = std::make_shared<VolumeGrid>();
    const std::string path = settings.GetFilename(volumeParam::file).GetString().ToUtf8();
    if (path.empty()) {
        const Float32 voxel = Float32(std::max(settings.GetFloat(volumeParam::voxelSize, 10), 0.001));
        const Float32 radius =
            Float32(std::clamp(settings.GetFloat(volumeParam::radius, 100), 2.0 * voxel, 500.0 * voxel));
        result->grid = openvdb::tools::createLevelSetSphere<openvdb::FloatGrid>(radius, openvdb::Vec3f(0), voxel);
        openvdb::tools::sdfToFogVolume(*result->grid);
        return result;
    }
    try {
        openvdb::io::File file(path);
        file.open();
        for (auto name = file.beginName(); name != file.endName() && !result->grid; ++name)
            result->grid = openvdb::gridPtrCast<openvdb::FloatGrid>(file.readGrid(name.gridName()));
    } catch (const std::exception&) { // missing or damaged: an object without a volume
    }
    return result->grid ? result : nullptr;
}

class VolumeCacheObject : public NodeOf<BaseObject, BaseObject> {
public:
    explicit VolumeCacheObject(Int32 type) : NodeOf(type) {}

    void setGrid(std::shared_ptr<const VolumeGrid> grid) {
        volume = std::make_shared<VolumeInterface>(std::move(grid));
    }
    const VolumeInterface* getVolume() const { return volume.get(); }

private:
    void CopyMembers(const BaseList2D& source) override {
        BaseObject::CopyMembers(source);
        volume = static_cast<const VolumeCacheObject&>(source).volume;
    }
    std::shared_ptr<const VolumeInterface> volume;
};

class VolumeObjectData : public ObjectData {
public:
    Bool Message(BaseList2D*, Int32, void*) override { return false; }

    BaseObject* GetVirtualObjects(BaseObject* object, HierarchyHelp*) override {
        const Int32 changes = object->GetDirty(dirty::dirtyData);
        if (changes == lastChanges) return object->GetCache();
        lastChanges = changes;
        std::shared_ptr<const VolumeGrid> grid = makeGrid(*object->GetDataInstance());
        auto* cache = grid ? dynamic_cast<VolumeCacheObject*>(BaseList2D::Alloc(objectType::volumeCache)) : nullptr;
        if (cache) cache->setGrid(std::move(grid));
        return cache;
    }

private:
    Int32 lastChanges = 0;
};

} // namespace

const VolumeInterface* GetVolume(const BaseObject* volumeCache) {
    auto* cache = dynamic_cast<const VolumeCacheObject*>(volumeCache);
    return cache ? cache->getVolume() : nullptr;
}

NodeData* allocateVolume() {
    return new VolumeObjectData;
}
BaseList2D* makeVolumeCache(Int32 type) {
    return new VolumeCacheObject(type);
}
