#include "render/videoPost.h"

#include "catalogues/pluginIds.h"
#include "core/registrations.h"
#include "render/packageExport.h"
#include "res/description/VPrenderer.h"
#include "settings/tables/tables.h"

namespace {

struct Start {
    Int32 id;
    Float value;
    enum { whole, flag, real } type = whole;
};
// clang-format off
constexpr Start kStartValues[] = {
    {videoPostParam::checkMaterials, 1, Start::flag}, {videoPostParam::useOwnKernel, 0, Start::flag},
    {videoPostParam::sendMode, videoPostParam::updateFrames}, {videoPostParam::clayMode, 0}, {videoPostParam::outputType, 2},
    {videoPostParam::bufferType, Lumora::bufferType::floats}, {videoPostParam::colorChoice, 0}, {videoPostParam::sampleStep, 0},
    {videoPostParam::timeLimit, 0, Start::real}, {videoPostParam::motionBlurMode, 2}, {videoPostParam::motionSamples, 1, Start::real},
    {videoPostParam::analysisMode, 1}, {videoPostParam::premultipliedAlpha, Lumora::premultipliedAlpha::linearized},
    {videoPostParam::tonemapFlag, 1, Start::flag}, {videoPostParam::ocioLook, 0},
    {videoPostParam::passesOn, 0, Start::flag}, {videoPostParam::passesToLayers, 1, Start::flag},
    {videoPostParam::multiLayerFile, 1, Start::flag}, {videoPostParam::passFormat, 8}, {videoPostParam::passDepth, 0},
    {videoPostParam::formatMode, 1}, {videoPostParam::exrCompression, 1}, {videoPostParam::aovCount, 0},
    {videoPostParam::aovInputCount, 0},
    // Of older versions; nothing reads them.
    {1000, 1, Start::flag}, {1003, 128}, {1035, 90}, {1042, 0}, {3290, 1}, {3297, 1}, {3350, 1, Start::flag}, {3355, 1},
    {3356, 128}, {3401, 2}, {3701, 0}, {1157, 1},
};
// clang-format on

} // namespace

LumoraVpRenderer::~LumoraVpRenderer() = default;

Bool LumoraVpRenderer::Init(BaseList2D* node) {
    BaseContainer& options = *node->GetDataInstance();
    liveSettings->writeDefaults(options);
    setting::writeInit(setting::passOptions, *liveSettings, options);
    for (const Start& start : kStartValues) {
        if (start.type == Start::flag)
            options.SetBool(start.id, start.value != 0);
        else if (start.type == Start::whole)
            options.SetInt32(start.id, Int32(start.value));
        else
            options.SetFloat(start.id, start.value);
    }
    options.SetString(videoPostParam::passSeparator, "_");
    return true;
}

Int32 LumoraVpRenderer::GetRenderInfo(BaseVideoPost*) {
    return videoPostRenderInfo::motionMatrices | videoPostRenderInfo::motionGeometry;
}

Bool RegisterVPrenderer() {
    return RegisterVideoPostPlugin(
        pluginId::VPrenderer, GeLoadString(10005), pluginFlag::renderEngine | pluginFlag::multipass,
        []() -> NodeData* { return new LumoraVpRenderer; }, "VPrenderer", 0, 0);
}
