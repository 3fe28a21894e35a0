#include "scene/motion/pvAnalysis.h"

#include "catalogues/pluginIds.h"
#include "core/log.h"
#include "core/nodes/changes.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderTree.h"
#include "core/numberText.h"
#include "core/objects/document.h"
#include "scene/sceneWalk.h"

#include <algorithm>

Kept<PvAnalysis> pvAnalysis;

namespace {

Int32 getFrame(const VideoPostStruct& call) {
    return BaseTime(call.numerator, call.denominator).GetFrame(call.frameRate);
}

// ---- One frame

std::vector<ObjectSettings> readFrame(BaseDocument* document) {
    std::vector<ObjectSettings> found;
    walkRecords(document, true, [&](ObjectSettings& record, const ObjectSettings& above) {
        const BaseObject* object = record.object;
        ChangeSum data, matrix;
        data.add(above.dataDirty); // changes above an object are changes of the object
        data.add(object->GetDirty(dirty::dirtyAll));
        data.add(record.textureDirty); // also of tags above, as the next
        data.add(countChanges(record.objectTag));
        matrix.add(object->GetDirty(dirty::dirtyMatrix | dirty::dirtyCache));
        matrix.add(object->GetHDirty(dirty::dirtyCache));
        record.dataDirty = data;
        record.matrixDirty = matrix;
        if (!(object->GetInfo() & infoFlag::usedByGenerator)) {
            record.enabled = getPrmBool(object, objectParam::enabled, true);
            found.push_back(record);
        }
        return true;
    });
    return found;
}

// ---- What a later frame may show differently, though no change count says so

Bool materialChangesPerFrame(BaseMaterial* material) {
    constexpr Int32 kChanging[] = {pluginId::BlackBodyEmission, pluginId::TextureEmission, pluginId::TextureProjection,
                                   pluginId::LumoraDisplacement};
    return std::ranges::any_of(getMaterialParts(material), [&](BaseMaterial* part) {
        std::vector<BaseList2D*> shaders;
        collectShaderTree(shaders, part, true);
        return std::ranges::any_of(shaders, [&](const BaseList2D* shader) {
            return std::ranges::find(kChanging, shader->GetType()) != std::end(kChanging);
        });
    });
}

// Camera mapping follows the camera.
Bool hasChangingTexture(const BaseObject* object, Bool withMaterials) {
    for (BaseTag* tag = object ? object->GetFirstTag() : nullptr; tag; tag = tag->GetNext()) {
        if (tag->GetType() != tagType::texture) continue;
        if (getPrmInt(tag, textureTagParam::projection, 0) == textureProjection::camera) return true;
        if (withMaterials && materialChangesPerFrame(static_cast<TextureTag*>(tag)->GetMaterial())) return true;
    }
    return false;
}

Bool needsPerFrameUpdate(const ObjectSettings& record) {
    return hasChangingTexture(record.cacheParent, false) || hasChangingTexture(record.object, true) ||
           record.object->GetTag(tagType::vertexMap) || record.object->GetTag(tagType::vertexColor) ||
           materialChangesPerFrame(record.material);
}

// ---- What was seen before

ObjectSettings& addPvTrackRecord(PvAnalysis& analysis, const ObjectSettings& record) {
    ObjectSettings& copy = analysis.tracked.records.emplace_back(record);
    copy.group = needsPerFrameUpdate(record);
    return copy;
}

void track(PvAnalysis& analysis, const ObjectSettings& record) {
    if (record.object->GetType() == objectType::null) return;
    ObjectSettings* seen = findObjectSettingsByName(analysis.tracked, record.pathName);
    if (!seen) seen = &addPvTrackRecord(analysis, record);
    ++seen->seenCount;
    if (seen->group != 0) return;
    const Bool differs = seen->visibility != 1 || record.visibility != 1 || seen->dataDirty != record.dataDirty ||
                         seen->matrixDirty != record.matrixDirty || seen->enabled != record.enabled ||
                         seen->object != record.object ||
                         std::ranges::any_of(record.selections, &TextureSelection::layered);
    if (differs) seen->group = 1;
}

// Objects that some frame lacks come or go.
void markStale(PvAnalysis& analysis) {
    for (ObjectSettings& seen : analysis.tracked.records)
        if (seen.group == 0 && seen.seenCount != analysis.passCount) seen.group = 1;
}

void showProgress(const PvAnalysis& analysis, const VideoPostStruct& call) {
    const String text = "Analyzing frames[" + numberText(analysis.currentFrame) + "-" + numberText(analysis.toFrame) +
                        "]  completed: %" + String::FloatToString(analysis.percentDone);
    if (call.volumeData)
        call.volumeData->StatusSetText(text);
    else
        logStatus(text);
}

void analyzeFrame(PvAnalysis& analysis, BaseThread* thread) {
    BaseDocument& document = *analysis.docCopy;
    document.SetTime(BaseTime(analysis.currentFrame, analysis.renderFps));
    document.ExecutePasses(thread, true, true, true, buildFlag::copyPasses);
    analysis.frameObjects = readFrame(&document);
    for (const ObjectSettings& record : analysis.frameObjects) track(analysis, record);
    markStale(analysis);
}

} // namespace

void preparePvAnalysis(PvAnalysis& analysis, BaseDocument* document, const VideoPostStruct& call) {
    analysis.percentDone = analysis.totalTime = 0;
    analysis.passCount = 0;
    analysis.allMoving = false;
    analysis.tracked.records.clear();
    analysis.docCopy = copyDocument(document);
    const RenderData* renderData = analysis.docCopy ? analysis.docCopy->GetActiveRenderData() : nullptr;
    if (!renderData) return analysis.docCopy.reset();

    const BaseContainer& settings = *renderData->GetDataInstance();
    const Int32 fps = analysis.docCopy->GetFps();
    analysis.renderFps = settings.GetFloat(renderDataParam::frameRate, fps);
    const auto setRange = [&](const BaseTime& from, const BaseTime& to) {
        analysis.fromFrame = from.GetFrame(analysis.renderFps);
        analysis.toFrame = to.GetFrame(analysis.renderFps);
    };
    const Int32 frame = getFrame(call);
    switch (settings.GetInt32(renderDataParam::frameMode, frameMode::current)) {
    case frameMode::fromTo:
        setRange(settings.GetTime(renderDataParam::from), settings.GetTime(renderDataParam::to));
        break;
    case frameMode::current:
        analysis.fromFrame = frame - 1;
        analysis.toFrame = frame + 1;
        break;
    case frameMode::all:
        setRange(analysis.docCopy->GetMinTime(), analysis.docCopy->GetMaxTime());
        break;
    default:
        break;
    }
    const Bool inEditor = IsRunning(runningCheck::editorRendering);
    if (inEditor) analysis.fromFrame = analysis.toFrame = frame;
    analysis.currentFrame = analysis.fromFrame;

    logPrint("docFrame:" + numberText(frame) + " edRender:" + numberText(inEditor) + "  curFrame:" + numberText(frame) +
             "  From:" + numberText(analysis.fromFrame) + " To:" + numberText(analysis.toFrame) +
             "  rFps:" + String::FloatToString(analysis.renderFps) + "  docFps:" + numberText(fps));
}

void analyzePvFrames(PvAnalysis& analysis, const VideoPostStruct& call, Float64 budget) {
    if (!analysis.docCopy) return;
    const Float64 start = GeGetMilliSeconds();
    const Int32 span = std::max(analysis.toFrame - analysis.fromFrame, 1);
    const Int32 rendered = getFrame(call);
    Float64 deadline = start + budget;
    while (analysis.currentFrame <= analysis.toFrame && GeGetMilliSeconds() < deadline) {
        if (call.thread && call.thread->TestBreak()) return logPrint("User break!");
        ++analysis.passCount;
        analysis.percentDone = Float64(Int64(analysis.currentFrame - analysis.fromFrame) * 100 / span);
        showProgress(analysis, call);
        analyzeFrame(analysis, call.thread);
        if (analysis.currentFrame < rendered) deadline = GeGetMilliSeconds() + budget;
        ++analysis.currentFrame;
    }
    analysis.totalTime += GeGetMilliSeconds() - start;
    const Int32 done = std::max(analysis.currentFrame - analysis.fromFrame, 1);
    logPrint("Total time:" + String::FloatToString(analysis.totalTime) +
             " ms.  Estimated time:" + String::FloatToString(span * analysis.totalTime / done) + " ms.");
    if (analysis.currentFrame <= analysis.toFrame) return;
    logPrint("Calculation completed.... frames:[" + numberText(analysis.fromFrame) + "-" +
             numberText(analysis.currentFrame) + "]");
    analysis.docCopy.reset();
    analysis.frameObjects.clear();
}
