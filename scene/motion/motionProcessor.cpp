#include "scene/motion/motionProcessor.h"

#include "core/log.h"
#include "core/lumoraLive.h"
#include "core/nodes/parameter.h"
#include "core/objects/camera.h"
#include "core/objects/xParticles.h"
#include "plugins/objects/scatterObject.h"
#include "res/description/LumoraObjectTag.h"
#include "scene/sceneWalk.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr Int32 kProgressEvery = 10000; // records

Bool isHairShown(const ObjectSettings& record) {
    return record.visible && getPrmBool(record.object, objectParam::enabled, true) &&
           getPrmInt(record.object, hairParam::hairHidden, 0) == 0;
}

// As the send goes through the document, so that paths and keys agree.
void readRecords(BaseDocument* document, std::vector<ObjectSettings>& records) {
    records.clear();
    walkRecords(document, true, [&](const ObjectSettings& record, const ObjectSettings&) {
        if (record.object->GetType() != objectType::hairObject || isHairShown(record)) records.push_back(record);
        return true;
    });
}

// Whole frames, or parts of them, and the frame at which the shutter opens.
std::vector<Float64> framesOf(const SampleRange& range, Float32 samplesPerFrame, Float64 shutterFrames) {
    constexpr Float64 kSlack = 0.001;
    std::vector<Float64> frames;
    const Float64 step = 1 / std::max(samplesPerFrame, 0.001F);
    for (Int32 i = 0; range.first + i * step <= range.last + kSlack; ++i) frames.push_back(range.first + i * step);
    const Float64 open = range.last - shutterFrames;
    const auto next = std::ranges::upper_bound(frames, open);
    const Bool known = std::ranges::any_of(frames, [&](Float64 frame) { return std::abs(frame - open) <= kSlack; });
    if (!known && next != frames.begin() && next != frames.end()) frames.insert(next, open);
    return frames;
}

Bool isBroken() {
    const VideoPostStruct* call = liveController->vpCallRecord;
    return call && call->thread && call->thread->TestBreak();
}

} // namespace

// ---- Life

void MotionProcessor::clear() {
    records.clear(); // their objects lie in the copy
    pool.clear();
    byId.clear();
    byPath.clear();
    sampledFrames.clear();
    BaseDocument::Free(evalDocument);
    activeDocument = nullptr;
}

Bool MotionProcessor::prepareDocument(BaseDocument* active, BaseDocument* sampled) {
    AutoFree<AliasTrans> links(AliasTrans::Alloc());
    if (!links || !links->Init(sampled)) return false;
    auto* copy = static_cast<BaseDocument*>(sampled->GetClone(copyFlag::copyDocument, links.get()));
    if (!copy) {
        logPrint("Could not copyed current document.");
        return false;
    }
    links->TranslateLinks();
    MultiMessage(copy, nodeMessage::documentCloned, copy);
    BaseDocument::Free(evalDocument);
    activeDocument = active;
    evalDocument = copy;
    generation = 0;
    return true;
}

SampleRange MotionProcessor::getSampleRange(const BaseDocument* document, Int32 alignment, Float64 frame) {
    enum { centred = 2, forward = 3 };
    if (!document) return {};
    const Float64 length = document->GetFps() * liveController->shutter;
    const Float64 start = alignment == centred ? frame - length / 2 : alignment == forward ? frame : frame - length;
    return {Float32(std::floor(start)), Float32(std::ceil(start + length))};
}

// ---- Sampling

Bool MotionProcessor::calculate(Int32 alignment, Float64 frame, Float64 length, Float64 timeShift, Float64 sceneScale) {
    logTrace(LOG_MOT, false,
             "MotionProcessor::calculate(curFrame=%g, delta=%g, timeShift=%g, shutAlign=%d, sceneScale=%g)\n", frame,
             length, timeShift, alignment, sceneScale);
    if (!evalDocument) return false;
    const Float64 begin = GeGetMilliSeconds();
    fps = Float32(evalDocument->GetFps());
    generation = liveController->updateCount;
    const SampleRange range = getSampleRange(evalDocument, alignment, frame);
    for (const ObjectSettings& record : records)
        if (MotionData* motion = findMotionDataForRecord(record)) motion->dropSamplesBefore(range.first);

    const std::vector<Float64> frames = framesOf(range, samplesPerFrame, fps * liveController->shutter);
    String times;
    for (const Float64 at : frames) {
        times += String::FloatToString(at) + " ";
        logStatus("Calculating motion blur on frame:" + String::FloatToString(at));
        if (std::ranges::find(sampledFrames, at) != sampledFrames.end()) continue;
        logPrint("*** Calculating motion blur on frame:" + String::FloatToString(at));
        sampledFrames.push_back(at);
        evalDocument->SetTime(BaseTime(at, fps));
        evalDocument->ExecutePasses(nullptr, true, true, true, buildFlag::copyPasses);
        sampleDocument(at, sceneScale, at == frames.back());
    }
    const String used = String::IntToString(usedCount());
    logPrint("TIMES=" + times + "  motionCnt=" + used + "/" + used + "  MT:" + String::IntToString(cameraBlurMode) +
             "  Time=" + String::FloatToString(GeGetMilliSeconds() - begin) + " ms.");
    return true;
}

void MotionProcessor::sampleDocument(Float64 frame, Float64 sceneScale, Bool last) {
    readRecords(evalDocument, records);
    // Both walks meet the objects in the same order, so that samples can be handed to the user's own objects.
    std::vector<ObjectSettings> originals;
    if (last && !liveController->pvRendering && activeDocument) readRecords(activeDocument, originals);
    const BaseObject* camera = getRenderCamera(evalDocument);
    const BaseTag* cameraTag = camera ? camera->GetTag(tagType::LumoraCameraTag) : nullptr;

    Float64 lapBegin = GeGetMilliSeconds();
    for (std::size_t i = 0; i < records.size(); ++i) {
        const ObjectSettings& record = records[i];
        MotionData* motion = findMotionDataForRecord(record);
        if (!motion) {
            motion = addMotionData(record);
            if (i % kProgressEvery == 0) {
                logStatus("Motion blur:" + record.object->GetName() +
                          "  tm:" + String::FloatToString(GeGetMilliSeconds() - lapBegin) +
                          "  mCnt:" + String::IntToString(Int32(i)) + "/" + String::IntToString(usedCount()));
                lapBegin = GeGetMilliSeconds();
            }
        }
        motion->object = record.object;
        touch(*motion);
        sampleObject(*motion, record, frame, sceneScale, cameraTag);
        if (record.object->GetType() == objectType::xParticles) sampleParticles(record, frame);
        if (i < originals.size()) {
            motion->object = originals[i].object;
            motion->link.SetLink(originals[i].object);
        }
    }
}

void MotionProcessor::sampleObject(MotionData& motion, const ObjectSettings& record, Float64 frame, Float64 sceneScale,
                                   const BaseTag* cameraTag) {
    const Bool withVertices = record.group >= 1 && record.motionBlurMode == objectTagParam::blurByVertices;
    switch (motion.objectType) {
    case objectType::camera: {
        Matrix axes;
        axes.v3 = {0, 0, 1};
        calcCameraTarget(motion.object, cameraTag, axes.off, axes.v1, axes.v2, sceneScale);
        motion.addSample(axes, false, frame);
        break;
    }
    case objectType::ScatterObject:
        motion.addCopies(record.object->GetNodeData<ScatterObject>()->getPlaces(), frame);
        break;
    default:
        motion.addSample(record.globalMatrix, withVertices, frame);
        if (withVertices && (motion.objectType == objectType::hairObject || record.renderLines))
            motion.addHairSample(evalDocument, Float32(sceneScale), frame);
    }
}

void MotionProcessor::sampleParticles(const ObjectSettings& system, Float64 frame) {
    const Int32 count = xpGetParticleCount(system.object);
    for (Int32 i = 0; i < count && !isBroken(); ++i) {
        const XpParticle* particle = xpGetParticle(system.object, i);
        if (!particle) continue;
        ObjectSettings record = system;
        record.guidKey = UInt64(xpGetParticleId(particle));
        MotionData* motion = findMotionDataforXP(record.guidKey, record.pathName);
        if (!motion) {
            motion = addParticleMotionData(record);
            motion->birthFrame = evalDocument->GetTime().GetFrame(fps);
            motion->lifeFrames = xpGetParticleLifespan(particle) * fps;
        }
        touch(*motion);
        motion->addSample(xpGetParticleMatrix(particle), false, frame);
    }
}

// ---- Records

MotionData& MotionProcessor::addRecord(const ObjectSettings& record) {
    MotionData& motion = *pool.emplace_back(std::make_unique<MotionData>());
    motion.id = record.guidKey;
    motion.pathName = record.pathName;
    motion.generation = generation;
    motion.fps = fps;
    byId.emplace(motion.id, &motion);
    return motion;
}

MotionData* MotionProcessor::addMotionData(const ObjectSettings& record) {
    MotionData& motion = addRecord(record);
    motion.object = record.object;
    if (record.object) {
        motion.name = record.object->GetName();
        motion.objectType = record.object->GetType();
        motion.link.SetLink(record.object);
    }
    byPath.try_emplace(motion.pathName.ToUtf8(), &motion);
    return &motion;
}

MotionData* MotionProcessor::addParticleMotionData(const ObjectSettings& record) {
    MotionData& motion = addRecord(record);
    motion.isParticle = true;
    return &motion;
}

MotionData* MotionProcessor::findMotionData(const ObjectSettings& record) const {
    const auto found = byPath.find(record.pathName.ToUtf8());
    return found == byPath.end() ? nullptr : found->second;
}

MotionData* MotionProcessor::findMotionDataByGUIDs(const ObjectSettings& record) const {
    for (auto [entry, end] = byId.equal_range(record.guidKey); entry != end; ++entry)
        if (!entry->second->isParticle && entry->second->object == record.object) return entry->second;
    if (logMask & LOG_MOT) logPrint("*****MOTION NOT FOUND... " + record.object->GetName() + "  " + record.pathName);
    return nullptr;
}

MotionData* MotionProcessor::findMotionDataForRecord(const ObjectSettings& record) const {
    return record.hasFixedPath ? findMotionData(record) : findMotionDataByGUIDs(record);
}

// What a generator has made is another object after each edit of the generator, but stays in its place.
MotionData* MotionProcessor::findMotionDataOfUser(const ObjectSettings& record) const {
    MotionData* motion = findMotionDataForRecord(record);
    return !motion || record.cacheParent || motion->object == record.object ? motion : findMotionDataByGUIDs(record);
}

MotionData* MotionProcessor::findMotionDataforXP(UInt64 particleId, const String& pathName) const {
    for (auto [entry, end] = byId.equal_range(particleId); entry != end; ++entry)
        if (entry->second->isParticle && entry->second->pathName == pathName) return entry->second;
    return nullptr;
}

void MotionProcessor::purge(const std::function<Bool(const MotionData&)>& isGone) {
    if (std::erase_if(pool, [&](const auto& motion) { return isGone(*motion); }) == 0) return;
    byId.clear();
    byPath.clear();
    for (const auto& motion : pool) {
        byId.emplace(motion->id, motion.get());
        if (!motion->isParticle) byPath.try_emplace(motion->pathName.ToUtf8(), motion.get());
    }
}

void MotionProcessor::purgeDeleted() {
    purge([&](const MotionData& motion) { return !motion.isParticle && !motion.link.GetLink(activeDocument); });
}

void MotionProcessor::purgeStaleParticles() {
    if (!activeDocument) return;
    const Float64 window = activeDocument->GetFps() * liveController->shutter;
    purge([&](const MotionData& motion) {
        return motion.isParticle && Float64(motion.generation) < Float64(generation) - window;
    });
}
