// The way of a camera through the shutter interval. At moments at which the scene was not sampled, the camera is moved
// in a document of its own.
#include "catalogues/pluginIds.h"
#include "core/flags.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/objects/camera.h"
#include "core/objects/objectWalk.h"
#include "scene/camera.h"
#include "scene/motion/motionProcessor.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

BaseObject* topOf(BaseObject* object) {
    while (BaseObject* parent = object->GetUp()) object = parent;
    return object;
}

// The objects that take part in placing the camera: those above it, and whatever it and its tags link to.
class Dependencies {
public:
    std::vector<BaseObject*> roots;

    Dependencies(BaseDocument* document, BaseObject* camera) : document(document) { add(camera); }

private:
    BaseDocument* document;
    std::vector<const BaseObject*> seen;

    void add(BaseObject* object) {
        if (std::ranges::find(seen, object) != seen.end()) return;
        seen.push_back(object);
        if (BaseObject* top = topOf(object); std::ranges::find(roots, top) == roots.end()) roots.push_back(top);
        if (BaseObject* parent = object->GetUp()) add(parent);
        addLinks(*object);
        for (BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext()) {
            addLinks(*tag);
            if (tag->GetType() != tagType::type1027743) continue;
            for (BaseList2D* node : getInExcludeObjects(document, tag, tag1027743Param::objects)) addNode(node);
        }
    }
    void addLinks(const BaseList2D& node) {
        const BaseContainer& values = *node.GetDataInstance();
        for (Int32 i = 0; i < values.GetCount(); ++i)
            if (const BaseLink* link = values.GetIndexData(i)->GetBaseLink()) addNode(link->GetLink(document));
    }
    void addNode(BaseList2D* node) {
        if (auto* object = dynamic_cast<BaseObject*>(node)) add(object);
    }
};

BaseObject* findCopy(BaseObject* first, const BaseObject& original) {
    for (BaseObject* object = first; object; object = object->GetNext()) {
        if (object->GetGUID() == original.GetGUID()) return object;
        if (BaseObject* below = findCopy(object->GetDown(), original)) return below;
    }
    return nullptr;
}

// A document that holds only what moves the camera.
AutoFree<BaseDocument> copyDependencies(BaseDocument& source, BaseObject& camera) {
    AutoFree<BaseDocument> copy(BaseDocument::Alloc());
    AutoFree<AliasTrans> links(AliasTrans::Alloc());
    links->Init(&source);
    copy->SetFps(source.GetFps());
    copy->SetMinTime(source.GetMinTime());
    copy->SetMaxTime(source.GetMaxTime());
    for (const BaseObject* root : Dependencies(&source, &camera).roots)
        if (BaseList2D* clone = root->GetClone(copyFlag::copyNode, links.get()))
            copy->InsertObject(static_cast<BaseObject*>(clone));
    links->TranslateLinks();
    return copy;
}

CameraPose poseOf(const BaseObject& camera) {
    CameraPose pose;
    calcCameraTarget(&camera, camera.GetTag(pluginId::LumoraCameraTag), pose.position, pose.target, pose.up,
                     sceneScale);
    return pose;
}

Matrix axesOf(const CameraPose& pose) {
    const Vector forward = (pose.target - pose.position).GetNormalized();
    const Vector aside = Cross(pose.up, forward).GetNormalized();
    return {pose.position, aside, Cross(forward, aside), forward};
}

// Elsewhere than its keys say the camera was moved by hand, and its whole way with it.
void follow(std::vector<CameraPose>& poses, const CameraPose& former, const CameraPose& place) {
    if (place == former) return;
    const Matrix move = axesOf(place) * axesOf(former).GetInverse();
    for (CameraPose& pose : poses) pose = {move * pose.position, move * pose.target, move.TransformVector(pose.up)};
}

} // namespace

CameraMotion sampleCameraMotion(const BaseObject& camera, Int32 alignment, Bool isSampled) {
    BaseDocument* document = camera.GetDocument();
    if (!document) return {};
    const Float fps = document->GetFps();
    const MotionProcessor& processor = *motionProcessor;
    const Int32 present = document->GetTime().GetFrame(fps);
    const SampleRange range = MotionProcessor::getSampleRange(document, alignment, present);
    ObjectSettings record;
    record.object = const_cast<BaseObject*>(&camera);
    record.guidKey = camera.GetGUID();
    const MotionData* known = isSampled ? processor.find(record) : nullptr;

    AutoFree<BaseDocument> copy;
    CameraMotion motion;
    std::optional<CameraPose> presentPose;
    const Float step = 1 / std::max(processor.samplesPerFrame, 0.001F);
    constexpr Float kSlack = 0.001;
    for (Int32 i = 0; range.first + i * step <= range.last + kSlack; ++i) {
        const Float frame = range.first + i * step;
        motion.times.push_back(Float32(frame / fps));
        CameraPose& pose = motion.poses.emplace_back();
        if (!known || !known->getAxesAt(pose.position, pose.target, pose.up, frame)) {
            if (!copy) copy = copyDependencies(*document, const_cast<BaseObject&>(camera));
            const BaseObject* moved = findCopy(copy->GetFirstObject(), camera);
            if (!moved) {
                logPrint("***ERROR cam clone is NULL!!!!");
                return {};
            }
            copy->SetTime(BaseTime(frame, fps));
            copy->ExecutePasses(nullptr, true, true, true, buildFlag::copyPasses);
            pose = poseOf(*moved);
        }
        if (std::abs(frame - present) <= kSlack) presentPose = pose;
    }
    if (presentPose) follow(motion.poses, *presentPose, poseOf(camera));
    return motion;
}
