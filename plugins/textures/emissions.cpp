// Emissions can be set up as an area light or by a light profile with one press.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/undo.h"
#include "plugins/nodeHooks.h"

using namespace nodes;

namespace {

// What the engine takes for an empty texture and distribution.
constexpr Float kTexture = 0.025, kDistribution = 1.0;

void makeAreaBlackBody(BaseList2D* node) {
    using namespace blackBody;
    addFloatTextureToLink(node, texture, kTexture);
    addFloatTextureToLink(node, distribution, kDistribution);
    BaseContainer* values = node->GetDataInstance();
    values->SetInt32(lightPass, 1);
    values->SetBool(surfaceBrightness, false);
    values->SetBool(visibleInDiffuse, true);
    values->SetFloat(power, 100);
    values->SetFloat(temperature, 6500);
    values->SetFloat(sampling, 1);
    values->SetBool(normalize, true);
}

void makeAreaTexture(BaseList2D* node) {
    using namespace textureEmission;
    addFloatTextureToLink(node, texture, kTexture);
    BaseContainer* values = node->GetDataInstance();
    values->SetLink(distribution, nullptr);
    values->SetBool(surfaceBrightness, false);
    values->SetBool(visibleInDiffuse, true);
    values->SetBool(visibleInSpecular, true);
    values->SetBool(doubleSided, false);
    values->SetBool(castShadow, true);
    values->SetFloat(power, 100);
    values->SetFloat(sampling, 1);
}

template <Int32 areaButton, void (*makeArea)(BaseList2D*), Int32 iesButton, Int32 distribution>
Bool applyPreset(BaseList2D* node, Int32 button) {
    if (button != areaButton && button != iesButton) return false;
    const UndoStep step(node->GetDocument());
    recordChange(node);
    if (button == areaButton)
        makeArea(node);
    else
        addIesLightTexture(node, distribution);
    return true;
}

constexpr NodeHooks::Picture kBlackBodyPictures[] = {{blackBody::areaButton, "ALghtCmd.png"},
                                                     {blackBody::iesButton, "ALghtICmd.png"}};
constexpr NodeHooks::Picture kTexturePictures[] = {{textureEmission::areaButton, "ALghtCmd.png"},
                                                   {textureEmission::iesButton, "ALghtICmd.png"}};

constexpr NodeHooks kHooks[] = {
    {.type = pluginId::BlackBodyEmission,
     .press = applyPreset<blackBody::areaButton, makeAreaBlackBody, blackBody::iesButton, blackBody::distribution>,
     .pictures = kBlackBodyPictures},
    {.type = pluginId::TextureEmission,
     .press = applyPreset<textureEmission::areaButton, makeAreaTexture, textureEmission::iesButton,
                          textureEmission::distribution>,
     .pictures = kTexturePictures},
};

} // namespace

constinit const std::span<const NodeHooks> emissionHooks = kHooks;
