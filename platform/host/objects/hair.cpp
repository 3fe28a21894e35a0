#include "platform/host/objects/hair.h"

#include "c4d/document.h"
#include "c4d/hair.h"
#include "c4d/nodeData.h"
#include "c4d/object.h"
#include "c4d/tag.h"
#include "platform/host/nodes/registry.h"

#include <algorithm>
#include <cmath>
#include <mutex>

Vector HairStrands::GetRootUV(Int32 strand) const {
    return strand >= 0 && strand < Int32(rootUVs.size()) ? rootUVs[strand] : Vector();
}

Float HairStrands::GetThickness(const HairRenderHandle* handle, Int32, Int32, Float position) const {
    return handle ? handle->rootWidth + (handle->tipWidth - handle->rootWidth) * std::clamp(position, 0.0, 1.0) : 0;
}

namespace {

HairStrands grow(const BaseObject& hair, Int32 hairs, Int32 segments) {
    constexpr Int32 kMostSegments = 1000, kMostPoints = 10000000; // whatever a scene asks for
    segments = std::clamp(segments, 0, kMostSegments);
    hairs = std::clamp(hairs, 0, kMostPoints / (segments + 1));
    const BaseContainer& settings = *hair.GetDataInstance();
    const Float length = settings.GetFloat(hairParam::length, 20), width = settings.GetFloat(hairParam::width, 100);
    const Matrix matrix = hair.GetMg();
    const Int32 side = std::max(Int32(std::ceil(std::sqrt(hairs))), 1);
    HairStrands strands;
    strands.count = hairs;
    strands.segments = segments;
    for (Int32 i = 0; i < hairs; ++i) {
        const Vector uv((i % side + 0.5) / side, (i / side + 0.5) / side, 0);
        strands.rootUVs.push_back(uv);
        for (Int32 k = 0; segments > 0 && k <= segments; ++k)
            strands.points.push_back(matrix *
                                     Vector((uv.x - 0.5) * width, length * k / segments, (uv.y - 0.5) * width));
    }
    return strands;
}

class HairData : public ObjectData {
public:
    Bool Message(BaseList2D*, Int32, void*) override { return false; }

    Bool locked = false;
    HairStrands guides;
};

std::mutex mutex; // hair is asked for from the threads that send scenes

HairData* dataOf(const BaseObject* hair) {
    return hair ? hair->GetNodeData<HairData>() : nullptr;
}

Int32 setting(const BaseObject& hair, Int32 id, Int32 preset) {
    return hair.GetDataInstance()->GetInt32(id, preset);
}

Bool isLocked(const BaseObject* hair) {
    std::lock_guard lock(mutex);
    const HairData* data = dataOf(hair);
    return data && data->locked;
}

Bool lockHair(BaseObject* hair, BaseDocument* document) {
    std::lock_guard lock(mutex);
    HairData* data = dataOf(hair);
    if (!data || !document || data->locked) return false;
    return data->locked = true;
}

void unlockHair(BaseObject* hair) {
    std::lock_guard lock(mutex);
    if (HairData* data = dataOf(hair)) data->locked = false;
}

HairStrands* generate(BaseObject* hair, Int32, Int32 hairs, Int32 segments, HairRenderHandle*& handle) {
    handle = nullptr;
    if (!isLocked(hair)) return nullptr;
    if (hairs < 0) hairs = setting(*hair, hairParam::count, 100);
    if (segments < 0) segments = setting(*hair, hairParam::segments, 8);
    handle = new HairRenderHandle;
    if (const BaseTag* tag = hair->GetTag(tagType::hairMaterial))
        if (const BaseList2D* material =
                tag->GetDataInstance()->GetLink(hairMaterialParam::material, tag->GetDocument())) {
            handle->rootWidth = material->GetDataInstance()->GetFloat(hairMaterialParam::rootWidth, 1);
            handle->tipWidth = material->GetDataInstance()->GetFloat(hairMaterialParam::tipWidth, 0.5);
        }
    return new HairStrands(grow(*hair, hairs, segments));
}

const HairStrands* guides(const BaseObject* hair) {
    std::lock_guard lock(mutex);
    HairData* data = dataOf(hair);
    if (!data) return nullptr;
    data->guides = grow(*hair, setting(*hair, hairParam::guides, 16), setting(*hair, hairParam::segments, 8));
    return &data->guides;
}

} // namespace

NodeData* allocateHair() {
    return new HairData;
}

void installHairLibrary() {
    static HairLibrary library{1000,
                               sizeof(HairLibrary),
                               isLocked,
                               lockHair,
                               unlockHair,
                               generate,
                               guides,
                               [](HairRenderHandle* handle) { delete handle; },
                               [](HairStrands* strands) { delete strands; }};
    addHostLibrary(hostLibrary::hairLibrary, &library);
}
