// Older documents switch each render pass on in the video post; now each is an AOV of its own.
#include "catalogues/nodes/ids.h"
#include "core/log.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "render/aovs/aov.h"
#include "render/aovs/aovList.h"
#include "res/description/VPrenderer.h"
#include "settings/settings.h"

using Lumora::NodeType;
namespace param = nodes::renderAovParam;

namespace {

constexpr Int32 kDenoisedBeauty = 3380;

// Parameters of the new node, and where the video post kept them.
constexpr struct {
    NodeType type;
    Int32 id, old;
} kOptions[] = {
    {NodeType::aoAov, param::aoDistance, 3354},
    {NodeType::postProcessingAov, param::includeEnvironment, 3325},
    {NodeType::uvCoordinatesAov, param::uvMax, 3339},
    {NodeType::zDepthAov, param::zDepthMax, 3352},
};

AovInfo toAov(const RenderPassEntry& pass, const BaseContainer& old) {
    BaseContainer values;
    values.SetInt32(param::type, Int32(pass.aovNodeType));
    for (const auto& option : kOptions)
        if (option.type == pass.aovNodeType) values.SetData(option.id, old.GetData(option.old));
    AovInfo aov;
    aov.fromContainer(findAovInfo(pass.aovNodeType).name, values);
    aov.subValue = pass.subIndex;
    return aov;
}

// The options that all info passes share.
void convertInfoOptions(BaseContainer& settings) {
    settings.SetBool(3702, settings.GetBool(3450));
    settings.SetInt32(3703, settings.GetInt32(3470));
    settings.SetInt32(3704, settings.GetInt32(3476));
    settings.SetInt32(videoPostParam::infoSamples, Int32(settings.GetFloat(3356)));
    settings.SetInt32(videoPostParam::infoSampling, settings.GetInt32(3351));
}

} // namespace

void convertOldRenderPasses(BaseVideoPost* videoPost) {
    constexpr Int32 kOldMaxSpeed = 3358;
    BaseContainer* settings = videoPost ? videoPost->GetDataInstance() : nullptr;
    if (!settings || !liveSettings) return;
    {
        const UndoStep step(videoPost->GetDocument());
        clearRenderAovs(videoPost);
        for (const RenderPassEntry& pass : liveSettings->passes) {
            if (!settings->GetBool(pass.containerId)) continue;
            if (pass.containerId == kDenoisedBeauty) {
                settings->SetBool(videoPostParam::denoisedBeautyPass, true);
                continue;
            }
            if (pass.aovNodeType == NodeType::anyType) continue;
            logPrint("OLDPASS:" + pass.name + "  tip:" + numberText(Int32(pass.aovNodeType)) + " " +
                     numberText(pass.subIndex));
            BaseShader* aov = addRenderAovFromInfo(videoPost, toAov(pass, *settings));
            if (aov && pass.aovNodeType == NodeType::motionVectorAov)
                aov->SetParameter(param::maxSpeed, settings->GetFloat(kOldMaxSpeed));
        }
        convertInfoOptions(*settings);
    }
    noteAovChange(videoPost);
}
