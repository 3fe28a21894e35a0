// What a render is prepared with: the colour space of the picture, and a layer of the picture viewer for each pass.
#include "catalogues/nodes/ids.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderTree.h"
#include "core/numberText.h"
#include "core/updates.h"
#include "render/videoPost.h"
#include "res/description/VPrenderer.h"
#include "settings/colorManagement.h"
#include "settings/settings.h"

#include <algorithm>

using Lumora::ApiOutputColorSpaceInfo;
using namespace videoPostParam;

namespace {

String getOcioLook(const BaseContainer& options) {
    if (!engineStarted) initLumoraLive(); // which knows the looks
    const Int32 choice = options.GetInt32(ocioLook);
    const std::vector<String>& looks = liveColors->getLooks();
    if (choice <= 1) return {};
    return choice - 2 < Int32(looks.size()) ? looks[std::size_t(choice - 2)] : options.GetString(ocioLookName);
}

} // namespace

void LumoraVpRenderer::AllocateBuffers(BaseVideoPost* videoPost, Render* render, BaseDocument* document) {
    if (!videoPost || !render || !liveController) return;
    const BaseContainer& options = *videoPost->GetDataInstance();
    chooseColorSpace(options);
    passBuffers.clear();
    const Bool hasLayers = options.GetBool(passesOn) && options.GetBool(passesToLayers);
    if (hasLayers) {
        addAovBuffers(*render, document);
        for (Int32 i = 0; i < std::min(options.GetInt32(aovInputCount), Int32(mostAovInputs)); ++i)
            if (getPrmLink(videoPost, firstAovInput + i))
                addPassBuffer(*render, Lumora::renderPass::aovOutput0 + i, "Out" + numberText(i + 1));
    }
    const auto addDenoised = [&] { addPassBuffer(*render, Lumora::renderPass::denoisedBeauty, "Denoised beauty"); };
    if (hasLayers && (options.GetBool(denoise) || options.GetBool(denoisedBeautyPass))) addDenoised();
    addOutputBuffers(*render, videoPost);
    if (options.GetBool(denoise)) addDenoised();
    const Bool hasMasks = hasLayers && options.GetInt32(passFormat) != byEngine;
    for (Int32 i = 0; hasMasks && i < layerMaskCount; ++i)
        if (options.GetBool(firstLayerMask + i))
            addPassBuffer(*render, Lumora::renderPass::renderLayerMask, "RLMask" + numberText(i + 1), i + 1);
}

void LumoraVpRenderer::chooseColorSpace(const BaseContainer& options) {
    using namespace Lumora::namedColorSpace;
    const Int32 choice = options.GetInt32(colorChoice);
    const Bool toneMapping = options.GetBool(forceToneMapping);
    outputSpace.reset();
    if (choice == 0) {
        colorSpace = options.GetBool(linearOutput) ? linearSRgb : sRgb;
    } else if (choice == colorOcio) {
        colorSpace = ocio;
        outputSpace.reset(
            liveColors->createOcioColorSpace(options.GetString(ocioSpace), toneMapping, getOcioLook(options)));
    } else {
        if (choice <= 3) colorSpace = choice == 1 ? linearSRgb : choice == 2 ? aces20651 : acesCg;
        outputSpace.reset(ApiOutputColorSpaceInfo::createKnownColorSpace(colorSpace, toneMapping));
    }
}

Lumora::OutputColorSpace LumoraVpRenderer::getColorSpace() const {
    return outputSpace ? Lumora::OutputColorSpace(outputSpace.get()) : Lumora::OutputColorSpace(colorSpace);
}

void LumoraVpRenderer::addPassBuffer(Render& render, Int32 passId, const String& name, Int32 layerMask) {
    const auto isSame = [&](const PassBuffer& one) { return one.passId == passId && one.layerMask == layerMask; };
    if (std::ranges::any_of(passBuffers, isSame)) return;
    const Int32 bufferId = render.AllocateBufferFX(renderBuffer::postEffect, name, 32, true);
    if (bufferId >= 0) passBuffers.push_back({bufferId, passId, layerMask});
}

// The live settings know another document, or none.
void LumoraVpRenderer::addAovBuffers(Render& render, BaseDocument* document) {
    Settings own;
    own.resetDefaults();
    own.setDoc(document, false);
    own.readPrmsFrScn(true);
    for (const RenderPassEntry& entry : own.passes)
        if (entry.enabled && entry.aovNodeType != Lumora::NodeType::anyType)
            addPassBuffer(render, entry.renderPassId, entry.name);
}

// Passes that the AOV outputs are made of.
void LumoraVpRenderer::addOutputBuffers(Render& render, const BaseVideoPost* videoPost) {
    std::vector<BaseList2D*> nodes;
    for (Int32 i = 0; i < Int32(mostAovInputs); ++i)
        collectLinkedNodes(nodes, getPrmLink(videoPost, firstAovInput + i), 0);
    for (const BaseList2D* node : nodes)
        if (const Int32 pass = getPrmInt(node, nodes::aovNode::passId, 0); pass != 0)
            if (const RenderPassEntry* entry = liveSettings->findPass(pass)) addPassBuffer(render, pass, entry->name);
}
