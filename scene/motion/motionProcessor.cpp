#include "scene/motion/motionProcessor.h"

#include "catalogues/pluginIds.h"
#include "core/flags.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/numberText.h"
#include "core/objects/camera.h"
#include "core/objects/document.h"
#include "core/objects/xParticles.h"
#include "core/updates.h"
#include "plugins/objects/scatterObject.h"
#include "res/description/LumoraObjectTag.h"
#include "scene/motion/shutterSettings.h"
#include "scene/sceneWalk.h"

#include <algorithm>
#include <cmath>

Kept<MotionProcessor> motionProcessor;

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

String describe(const ObjectSettings& record) {
    return record.object->GetName() + " [" + record.object->GetTypeName() + "] " + describeKeys(record);
}

Bool isBroken() {
    const VideoPostStruct* call = vpCallRecord;
    return call && call->thread && call->thread->TestBreak();
}

} // namespace

String describeKeys(const ObjectSettings& record) {
    return " GUID:" + String::HexToString(record.guidKey) + " IP:" + record.pathName +
           " useIP:" + (record.hasFixedPath ? "1" : "0");
}

// ---- Life

void MotionProcessor::clear() {
    records.clear(); // their objects lie in the copy
    known.clear();
    sampledFrames.clear();
    BaseDocument::Free(evalDocument);
}

Bool MotionProcessor::prepareDocument(BaseDocument* document) {
    AutoFree<BaseDocument> copy = copyDocument(document);
    if (!copy) {
        logPrint("Could not copyed current document.");
        return false;
    }
    MultiMessage(copy.get(), nodeMessage::documentCloned, copy.get());
    BaseDocument::Free(evalDocument);
    evalDocument = copy.release();
    return true;
}

SampleRange MotionProcessor::getSampleRange(const BaseDocument* document, Int32 alignment, Float64 frame) {
    enum { centred = 2, forward = 3 };
    if (!document) return {};
    const Float64 length = document->GetFps() * shutterSettings->length;
    frame += shutterSettings->offset;
    const Float64 start = alignment == centred ? frame - length / 2 : alignment == forward ? frame : frame - length;
    return {Float32(std::floor(start)), Float32(std::ceil(start + length))};
}

// ---- Sampling

Bool MotionProcessor::calculate(Int32 alignment, Float64 frame, Float64 sceneScale) {
    if (!evalDocument) return false;
    const Float64 begin = GeGetMilliSeconds();
    fps = Float32(evalDocument->GetFps());
    const SampleRange range = getSampleRange(evalDocument, alignment, frame);
    const std::vector<Float64> frames = framesOf(range, samplesPerFrame, fps * shutterSettings->length);
    String times;
    for (const Float64 at : frames) {
        times += String::FloatToString(at) + " ";
        const String progress = "Calculating motion blur on frame:" + String::FloatToString(at);
        logStatus(progress);
        if (std::ranges::find(sampledFrames, at) != sampledFrames.end()) continue;
        logPrint("*** " + progress);
        if (logMask & LOG_MOT) logPrint(">>> CALCULATE MBLUR  frame:" + String::FloatToString(at) + " indx:-1");
        showExportText(progress); // and sees whether the user wants to go on
        if (isCancelled()) return false;
        evalDocument->SetTime(BaseTime(at, fps));
        evalDocument->ExecutePasses(GetCurrentThread(), true, true, true, buildFlag::copyPasses);
        sampledFrames.push_back(at);
        sampleDocument(at, sceneScale);
    }
    const String used = numberText(usedCount());
    logPrint("TIMES=" + times + "  motionCnt=" + used + "/" + used + "  MT:" + numberText(cameraBlurMode) +
             "  Time=" + String::FloatToString(GeGetMilliSeconds() - begin) + " ms.");
    return true;
}

void MotionProcessor::sampleDocument(Float64 frame, Float64 sceneScale) {
    readRecords(evalDocument, records);
    const BaseObject* camera = getRenderCamera(evalDocument);
    const BaseTag* cameraTag = camera ? camera->GetTag(pluginId::LumoraCameraTag) : nullptr;

    Float64 lapBegin = GeGetMilliSeconds();
    for (std::size_t i = 0; i < records.size(); ++i) {
        const ObjectSettings& record = records[i];
        // One whose samples are not there yet must not write into those of a duplicate.
        MotionData* motion = record.hasFixedPath ? findAt(record.guidKey, record.pathName) : find(record);
        if (!motion) {
            motion = &add(record.guidKey, record);
            if (logMask & LOG_MOT) logPrint(String::FloatToString(frame) + "   ADD MDATA  >>> " + describe(record));
        }
        sampleObject(*motion, record, frame, sceneScale, cameraTag);
        if (record.object->GetType() == objectType::xParticles) sampleParticles(record, frame);
        if (i % kProgressEvery != 0) continue;
        logStatus("Motion blur:" + record.object->GetName() +
                  "  tm:" + String::FloatToString(GeGetMilliSeconds() - lapBegin) + "  mCnt:" + numberText(Int32(i)) +
                  "/" + numberText(usedCount()));
        lapBegin = GeGetMilliSeconds();
    }
}

void MotionProcessor::sampleObject(MotionData& motion, const ObjectSettings& record, Float64 frame, Float64 sceneScale,
                                   const BaseTag* cameraTag) {
    const Bool withVertices = record.motionBlurMode == objectTagParam::blurByVertices;
    const Int32 type = record.object->GetType();
    switch (type) {
    case objectType::camera: {
        Matrix axes;
        axes.v3 = {0, 0, 1};
        calcCameraTarget(record.object, cameraTag, axes.off, axes.v1, axes.v2, sceneScale);
        motion.addSample(axes, frame);
        break;
    }
    case pluginId::ScatterObject:
        motion.addCopies(record.object->GetNodeData<ScatterObject>()->getPlaces(), frame);
        break;
    default:
        motion.addSample(record.globalMatrix, frame, withVertices ? record.object : nullptr);
        if (withVertices && (type == objectType::hairObject || (type == objectType::line && record.renderLines)))
            motion.addHairSample(record.object, evalDocument, Float32(sceneScale), frame);
    }
}

void MotionProcessor::sampleParticles(const ObjectSettings& system, Float64 frame) {
    const Int32 count = xpGetParticleCount(system.object);
    for (Int32 i = 0; i < count && !isBroken(); ++i)
        if (const XpParticle* particle = xpGetParticle(system.object, i))
            getOfParticle(system, xpGetParticleId(particle)).addSample(xpGetParticleMatrix(particle), frame);
}

// ---- What is known

// Where several share one identity, as duplicates do, their place in the tree tells them apart.
MotionData* MotionProcessor::findAt(UInt64 id, const String& path) const {
    const auto [first, last] = known.equal_range(id);
    const auto found = std::find_if(first, last, [&](const auto& each) { return each.second->pathName == path; });
    return found == last ? nullptr : found->second.get();
}

MotionData* MotionProcessor::find(UInt64 id, const ObjectSettings& record) const {
    if (MotionData* here = findAt(id, record.pathName)) return here;
    const auto [first, last] = known.equal_range(id);
    const Bool isSure = first != last && (!record.hasFixedPath || std::next(first) == last);
    if (!isSure && logMask & LOG_MOT)
        logPrint("*****MOTION NOT FOUND... " + record.object->GetName() + "  " + record.pathName);
    return isSure ? first->second.get() : nullptr;
}

MotionData& MotionProcessor::add(UInt64 id, const ObjectSettings& record) {
    MotionData& motion = *known.emplace(id, std::make_unique<MotionData>())->second;
    motion.name = record.object->GetName();
    motion.pathName = record.pathName;
    return motion;
}

MotionData& MotionProcessor::get(UInt64 id, const ObjectSettings& record) {
    if (MotionData* present = find(id, record)) return *present;
    if (logMask & LOG_MOT) logMsg(LOG_MOT, "ADD MotionDATA  >>> " + describe(record));
    return add(id, record);
}

MotionData& MotionProcessor::getOfParticle(const ObjectSettings& system, Int64 particle) {
    constexpr UInt64 kSpread = 0x9e3779b97f4a7c15;
    return get((system.guidKey ^ UInt64(particle)) * kSpread, system);
}

void MotionProcessor::dropOld(Float64 first, Float64 last) {
    constexpr Float64 kSlack = 0.001;
    const Float64 around = keepWindow + kSlack;
    std::erase_if(known, [&](const auto& each) {
        each.second->dropSamplesOutside(first - around, last + around);
        return each.second->isEmpty();
    });
}
