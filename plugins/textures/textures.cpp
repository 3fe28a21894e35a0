// What single textures do beside their tables.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/files/nodeFiles.h"
#include "core/nodes/description.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/undo.h"
#include "plugins/nodeHooks.h"

using namespace nodes;

namespace {

// The built-in scale serves only while no transform is linked.
void hideBuiltInScale(BaseList2D* node, Description* description, const DescID* singleId) {
    if (!getPrmLink(node, hostNoise::transformLink)) return;
    hideDescElement(description, singleId, hostNoise::scale, true);
    hideDescElement(description, singleId, hostNoise::scaleVector, true);
}

void markRadius(BaseList2D*, Description* description, const DescID*) {
    if (BaseContainer* settings = description->GetParameterI(DescID(roundEdges::radius)))
        settings->SetBool(descKey::logarithmic3, true);
}

// One id stands for both buttons: the first empty input is filled.
Bool addPlacement(BaseList2D* node, Int32 button) {
    if (button != customTexture::placementButton) return false;
    if (!getPrmLink(node, customTexture::transformLink)) {
        addTransformToLink(node, customTexture::transformLink, true);
    } else if (!getPrmLink(node, customTexture::projectionLink)) {
        const UndoStep step(node->GetDocument());
        addProjectionToLink(node, customTexture::projectionLink);
    }
    return true;
}

// A volume file, or a sequence of them.
void serveVolume(BaseList2D* node, Int32 message, void* data) {
    constexpr Int32 kFile = imageTexture::fileText;
    if (message == nodeMessage::collectAssets)
        collectFrames(*node, getPrmFilename(node, kFile, {}).GetString(), kFile, *static_cast<AssetData*>(data));
    if (message == nodeMessage::renameAsset) renameFile(*node, kFile, *static_cast<RenameAssetData*>(data));
}

constexpr NodeHooks kHooks[] = {
    {.type = pluginId::C4DNoiseTexture, .drawn = true, .describe = hideBuiltInScale},
    {.type = pluginId::RoundEdges, .describe = markRadius},
    {.type = pluginId::CustomTexture, .press = addPlacement, .files = serveVolume},
};

} // namespace

constinit const std::span<const NodeHooks> textureHooks = kHooks;
