// Older documents switch each render pass on in the video post; now each is an AOV of its own.
#include "core/log.h"
#include "core/lumoraLive.h"
#include "core/nodes/undo.h"
#include "render/aovs/aovList.h"
#include "settings/settings.h"

using Lumora::NodeType;

namespace {

constexpr Int32 kDenoisedBeauty = 3380, kDenoisedBeautySwitch = 3391;

AovInfo toAov(const RenderPassEntry& pass, const BaseContainer& old) {
    AovInfo aov = liveController->findAovInfo(pass.aovNodeType);
    aov.aovType = pass.aovNodeType;
    aov.subValue = pass.subIndex;
    switch (aov.aovType) {
    case NodeType::aoAov:
        aov.option1 = old.GetFloat(3354);
        break;
    case NodeType::postProcessingAov:
        aov.option1 = old.GetBool(3325);
        break;
    case NodeType::uvCoordinatesAov:
        aov.option1 = old.GetFloat(3339);
        break;
    case NodeType::zDepthAov:
        aov.option1 = old.GetFloat(3352);
        break;
    default:
        break;
    }
    return aov;
}

// The options that all info passes share.
void convertInfoOptions(BaseContainer& settings) {
    settings.SetBool(3702, settings.GetBool(3450));
    settings.SetInt32(3703, settings.GetInt32(3470));
    settings.SetInt32(3704, settings.GetInt32(3476));
    settings.SetInt32(3705, Int32(settings.GetFloat(3356)));
    settings.SetInt32(3706, settings.GetInt32(3351));
}

} // namespace

void lumoraLive::convertOldRenderPasses(BaseVideoPost* videoPost) {
    constexpr Int32 kMaxSpeed = 3394, kOldMaxSpeed = 3358;
    BaseContainer* settings = videoPost ? videoPost->GetDataInstance() : nullptr;
    if (!settings || !liveSettings) return;
    {
        const UndoStep step(videoPost->GetDocument());
        clearRenderAovs(videoPost);
        for (const RenderPassEntry& pass : liveSettings->passes) {
            if (!settings->GetBool(pass.containerId)) continue;
            if (pass.containerId == kDenoisedBeauty) {
                settings->SetBool(kDenoisedBeautySwitch, true);
                continue;
            }
            if (pass.aovNodeType == NodeType::anyType) continue;
            logPrint("OLDPASS:" + pass.name + "  tip:" + String::IntToString(Int32(pass.aovNodeType)) + " " +
                     String::IntToString(pass.subIndex));
            BaseShader* aov = addRenderAovFromInfo(videoPost, toAov(pass, *settings));
            if (aov && pass.aovNodeType == NodeType::motionVectorAov)
                aov->SetParameter(kMaxSpeed, settings->GetFloat(kOldMaxSpeed));
        }
        convertInfoOptions(*settings);
    }
    noteAovChange(videoPost);
}
