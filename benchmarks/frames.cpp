// What a frame of a sequence takes besides rendering: the pictures are tiny, and one object of many moves.
#include "benchmarks/figures.h"
#include "benchmarks/sentScene.h"
#include "catalogues/pluginIds.h"
#include "res/description/VPrenderer.h"
#include "settings/settings.h"

namespace {

constexpr Int32 kFps = 25;

BaseVideoPost* prepareRender(BaseDocument& document) {
    constexpr Int32 kKernel = 3001, kInfoSamples = 3024;
    auto* renderData = RenderData::Alloc();
    BaseContainer& settings = *renderData->GetDataInstance();
    settings.SetFloat(renderDataParam::width, 16);
    settings.SetFloat(renderDataParam::height, 9);
    settings.SetFloat(renderDataParam::frameRate, kFps);
    settings.SetInt32(renderDataParam::frameMode, frameMode::fromTo);
    settings.SetTime(renderDataParam::from, BaseTime(0, kFps));
    document.SetFps(kFps);
    document.InsertRenderData(renderData);
    document.SetActiveRenderData(renderData);
    auto* videoPost = BaseVideoPost::Alloc(pluginId::VPrenderer);
    renderData->InsertVideoPost(videoPost);
    BaseContainer own = document.GetDataInstance()->GetContainer(documentParam::renderSettings);
    own.SetInt32(kKernel, kernelInfoChannels);
    own.SetInt32(kInfoSamples, 1);
    document.GetDataInstance()->SetContainer(documentParam::renderSettings, own);
    return videoPost;
}

Float64 timeOfFrames(BaseDocument& document, Int32 count) {
    BaseContainer& settings = *document.GetActiveRenderData()->GetDataInstance();
    settings.SetTime(renderDataParam::to, BaseTime(count - 1, kFps));
    return timeOf(
        [&] {
            if (!startPictureViewerRender(&document)) std::abort();
            while (!bench::waitUntil([] { return !pictureViewerBusy(); })) {
            }
        },
        3);
}

} // namespace

void measureFrames() {
    constexpr Int32 kObjects = 2000, kFrames = 20;
    SentDocument& sent = sentScene();
    for (Int32 i = 0; i < kObjects; ++i) {
        PolygonObject* object = makeGrid(10);
        object->SetRelPos(Vector(i % 100, 0, i / 100) * 12);
        sent.document->InsertObject(object);
    }
    const Float64 sending = timeOfSending(sent);
    BaseVideoPost* videoPost = prepareRender(*sent.document);
    AnimationTrack& track = animationTrack(sent.document->GetFirstObject(), animatedMember::position);
    track.SetKey(BaseTime(0, kFps), Vector());
    track.SetKey(BaseTime(kFrames, kFps), Vector(0, 100, 0));
    for (const auto& [mode, name] :
         {std::pair(Int32(videoPostParam::updateFrames), "what changes"), {0, "everything"}}) {
        videoPost->GetDataInstance()->SetInt32(videoPostParam::sendMode, mode);
        const Float64 one = timeOfFrames(*sent.document, 1), all = timeOfFrames(*sent.document, kFrames);
        print(std::string("A further frame of 2000 objects that sends ") + name + ", next to one send",
              100 * (all - one) / (kFrames - 1) / sending, "%");
    }
}
