// Volume objects of the host and their caches.
#include "c4d/volume.h"

#include "c4d/nodeData.h"
#include "c4d/object.h"
#include "platform/host/objects/volumeObject.h"
#include "platform/host/program/resources.h"
#include "platform/host/volumes/grids.h"

VolumeInterface::VolumeInterface(std::shared_ptr<const VolumeGrid> grid) : grid(std::move(grid)) {}
VolumeInterface::~VolumeInterface() = default;

void VolumeInterface::GetActiveBox(VoxelIndex& lowest, VoxelIndex& highest) const {
    grid->getActiveBox(lowest, highest);
}
Matrix VolumeInterface::GetGridTransform() const {
    return grid->getTransform();
}
void VolumeInterface::ForEachVoxel(const std::function<void(const VoxelIndex&, Float32)>& visit) const {
    grid->forEachVoxel(visit);
}

namespace {

std::shared_ptr<const VolumeGrid> makeGrid(const BaseContainer& settings) {
    static const auto* const grids = static_cast<const VolumeGrids*>(loadLibrary("hostvolumes", "volumeGrids"));
    return grids ? grids->make(settings) : nullptr;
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
