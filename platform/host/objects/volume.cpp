// Volume objects of the host and their caches.
#include "c4d/volume.h"

#include "c4d/customData.h"
#include "c4d/document.h"
#include "c4d/files.h"
#include "c4d/messages.h"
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

// The library is looked up once, on the first call, and the static pointer keeps the answer. A
// lookup that gave null is kept as well, so later calls return null without another try.
std::shared_ptr<const VolumeGrid> makeGrid(const BaseContainer& settings) {
    static const auto* const grids = static_cast<const VolumeGrids*>(loadLibrary("hostvolumes", "volumeGrids"));
    return grids ? grids->make(settings) : nullptr;
}

class VolumeCacheObject : public NodeOf<BaseObject, BaseObject> {
public:
    explicit VolumeCacheObject(Int32 type) : NodeOf(type) {}

    void setGrid(std::shared_ptr<const VolumeGrid> grid) {
        // A new VolumeInterface replaces the old one instead of being changed in place, so copies
        // of this object that share the old one keep what they had.
        volume = std::make_shared<VolumeInterface>(std::move(grid));
    }
    const VolumeInterface* getVolume() const { return volume.get(); }

private:
    void CopyMembers(const BaseList2D& source) override {
        BaseObject::CopyMembers(source);
        // Copies share one volume, which is const, so no voxels are duplicated and the grid lives
        // until its last holder is gone. The cast relies on the source being of this same class.
        volume = static_cast<const VolumeCacheObject&>(source).volume;
    }
    std::shared_ptr<const VolumeInterface> volume;
};

class VolumeObjectData : public ObjectData {
public:
    Bool Message(BaseList2D* node, Int32 type, void* data) override {
        BaseContainer& settings = *node->GetDataInstance();
        const Filename file = settings.GetFilename(volumeParam::file);
        if (!data || file.IsEmpty()) return false;
        // Collecting only reports the file. The next line then returns false for this type, as it
        // does for all others but renameAsset.
        if (type == nodeMessage::collectAssets) static_cast<AssetData*>(data)->Add(file, node, volumeParam::file);
        if (type != nodeMessage::renameAsset) return false;
        auto& request = *static_cast<RenameAssetData*>(data);
        if (file != request.oldName) return false;
        settings.SetFilename(volumeParam::file, request.newName);
        ++request.changes;
        // The changed data count is what makes GetVirtualObjects load the file under its new name.
        node->SetDirty(dirty::dirtyData);
        return true;
    }

    // Rebuilds the cache only when the data count differs from the one seen last. The count is
    // stored before loading, so a file that fails to load is not tried again until the data
    // changes.
    BaseObject* GetVirtualObjects(BaseObject* object, HierarchyHelp*) override {
        const Int32 changes = object->GetDirty(dirty::dirtyData);
        if (changes == lastChanges) return object->GetCache();
        lastChanges = changes;
        // This is a copy: the path found below goes to the grid maker only, while the object keeps
        // the name the user entered.
        BaseContainer settings = *object->GetDataInstance();
        const BaseDocument* document = object->GetDocument();
        Filename found; // the file may have come along with the scene
        if (SearchTexture(document ? document->GetDocumentPath() : Filename(), settings.GetFilename(volumeParam::file),
                          Filename(), found))
            settings.SetFilename(volumeParam::file, found);
        std::shared_ptr<const VolumeGrid> grid = makeGrid(settings);
        // Without a grid no cache object is allocated, and the caller gets null.
        auto* cache = grid ? dynamic_cast<VolumeCacheObject*>(BaseList2D::Alloc(objectType::volumeCache)) : nullptr;
        if (cache) cache->setGrid(std::move(grid));
        return cache;
    }

private:
    Int32 lastChanges = 0;
};

} // namespace

const VolumeInterface* GetVolume(const BaseObject* volumeCache) {
    // The cast gives null for a null pointer and for objects of other classes, so callers may pass
    // any object. The result belongs to the cache object and must not be used after it is gone.
    auto* cache = dynamic_cast<const VolumeCacheObject*>(volumeCache);
    return cache ? cache->getVolume() : nullptr;
}

NodeData* allocateVolume() {
    return new VolumeObjectData;
}
BaseList2D* makeVolumeCache(Int32 type) {
    return new VolumeCacheObject(type);
}
