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

// Parameters of the video post in older documents.
namespace old {
// These numbers are the keys under which documents already saved hold their values, so they must
// not be renumbered.
enum : Int32 {
    includeEnvironment = 3325,
    uvMax = 3339,
    infoSampling = 3351,
    zDepthMax = 3352,
    aoDistance = 3354,
    infoSamples = 3356,
    maxSpeed = 3358,
    denoisedBeauty = 3380,
    passFlag = 3450,
    passInt1 = 3470,
    passInt2 = 3476,
};
}

// Parameters of the new node, and where the video post kept them.
constexpr struct {
    NodeType type;
    Int32 id, former;
} kOptions[] = {
    {NodeType::aoAov, param::aoDistance, old::aoDistance},
    {NodeType::postProcessingAov, param::includeEnvironment, old::includeEnvironment},
    {NodeType::uvCoordinatesAov, param::uvMax, old::uvMax},
    {NodeType::zDepthAov, param::zDepthMax, old::zDepthMax},
};

// Collects the values as a stored AOV would hold them and lets fromContainer read them. Only
// options of the pass's own type are copied: a z-depth pass takes zDepthMax and nothing else from
// kOptions.
AovInfo toAov(const RenderPassEntry& pass, const BaseContainer& options) {
    BaseContainer values;
    values.SetInt32(param::type, Int32(pass.aovNodeType));
    for (const auto& option : kOptions)
        if (option.type == pass.aovNodeType) values.SetData(option.id, options.GetData(option.former));
    AovInfo aov;
    aov.fromContainer(findAovInfo(pass.aovNodeType).name, values);
    // Set last, so that the index of the pass prevails over whatever fromContainer puts there.
    aov.subValue = pass.subIndex;
    return aov;
}

// The options that all info passes share.
void convertInfoOptions(BaseContainer& settings) {
    settings.SetBool(videoPostParam::passFlag, settings.GetBool(old::passFlag));
    settings.SetInt32(videoPostParam::passInt1, settings.GetInt32(old::passInt1));
    settings.SetInt32(videoPostParam::passInt2, settings.GetInt32(old::passInt2));
    // Older documents keep this one as a floating-point number; the cast cuts off the fraction, so
    // 16.0 becomes 16 and 7.9 becomes 7.
    settings.SetInt32(videoPostParam::infoSamples, Int32(settings.GetFloat(old::infoSamples)));
    settings.SetInt32(videoPostParam::infoSampling, settings.GetInt32(old::infoSampling));
}

} // namespace

// Replaces the AOVs of the video post by one for each old pass that was switched on. A null video
// post is ignored.
void convertOldRenderPasses(BaseVideoPost* videoPost) {
    BaseContainer* settings = videoPost ? videoPost->GetDataInstance() : nullptr;
    if (!settings) return;
    {
        const UndoStep step(videoPost->GetDocument());
        clearRenderAovs(videoPost);
        for (const RenderPassEntry& pass : liveSettings->passes) {
            // A pass that the document does not mention reads as false and is skipped like one
            // that is switched off.
            if (!settings->GetBool(pass.containerId)) continue;
            // Denoised beauty remains a switch of the video post, so it gets no AOV.
            if (pass.containerId == old::denoisedBeauty) {
                settings->SetBool(videoPostParam::denoisedBeautyPass, true);
                continue;
            }
            if (pass.aovNodeType == NodeType::anyType) continue;
            logPrint("OLDPASS:" + pass.name + "  tip:" + numberText(Int32(pass.aovNodeType)) + " " +
                     numberText(pass.subIndex));
            BaseShader* aov = addRenderAovFromInfo(videoPost, toAov(pass, *settings));
            // Maximum speed is absent from kOptions and is set on the finished node instead,
            // provided that the node could be made.
            if (aov && pass.aovNodeType == NodeType::motionVectorAov)
                aov->SetParameter(param::maxSpeed, settings->GetFloat(old::maxSpeed));
        }
        // Comes after the loop, which reads the old values from the same container, so these
        // writes cannot alter what it sees.
        convertInfoOptions(*settings);
    }
    noteAovChange(videoPost);
}
