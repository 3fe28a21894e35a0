#include "catalogues/pluginIds.h"
#include "core/registrations.h"

#include <algorithm>

using namespace pluginId;

template <Int32 id>
static Bool node() {
    return registerNodeShader(id, nullptr);
}

// clang-format off
static constexpr Bool (*kRegistrations[])() = {
    registerLumoraLive, registerSceneHook, RegisterLumoraLightTag, RegisterVPrenderer, RegisterLumoraMixMaterial,
    RegisterLumoraCameraTag, node<RgbSpectrum>, node<GaussianSpectrum>, node<FloatTexture>, node<ImageTexture>,
    node<LumoraFalloffMap>, node<RidgedFractal>, node<TurbulenceTexture>, node<NoiseTexture>, node<BakingTexture>,
    node<MarbleTexture>, node<MixTexture>, node<ClampTexture>, node<ColorCorrectionTexture>, node<ChecksMixTexture>,
    node<CosinemixTexture>, node<MultiplyTexture>, node<InvertTexture>, RegisterLumoraPortal, RegisterCustomNode,
    RegisterClippingMaterial, RegisterShadowCatcherMaterial, node<CurvatureTexture>, node<C4DNoiseTexture>,
    node<CustomTexture>, node<CustomPattern>, node<RenderPassAOV>, RegisterCustomValue, RegisterStandardSurface,
    node<StandardVolume>, node<FieldTexture>, node<ImageAdjustment>, node<ColorKey>, node<ColorSpaceConv>,
    node<JitteredColorCorrection>, node<InstanceHighlight>, node<ObjectLayerColor>, node<AbsorptionMedium>,
    node<ScatteringMedium>, node<BlackBodyEmission>, node<TextureEmission>, RegisterLumoraEnvironmentTag,
    RegisterLumoraDayLightTag, node<DirtTexture>, node<SineWaveTexture>, node<WCoordinate>, node<Transform>,
    node<UvwTransform>, RegisterTextureProjection, RegisterLumoraObjectTag, RegisterLumoraFloatSlider,
    RegisterLumoraColorGui, RegisterLumoraFloat3Slider, RegisterGradientTexture, RegisterRefShader, node<ImageTiles>,
    RegisterHairMaterial, node<RandomWalkMedium>, node<VolumeMedium>, RegisterVolumeGradient,
    node<LumoraDisplacement>, node<RandomColor>, node<PolygonSide>, installConnectLibrary, RegisterLumoraMaterial,
    RegisterNodeGraphTexture, node<AddTexture>, node<SubtractTexture>, node<CompareTexture>, node<TriplanarTexture>,
    node<InstanceRange>, node<InstanceColor>,
    [] { return RegisterLumoraSubMaterial(pluginId::LumoraSubMaterial, "Sub material", "LumoraSubMaterial"); },
    node<MaterialLayer>, RegisterDisplacementMixer, node<RoundEdges>,
    [] { return RegisterLumoraBlendMaterial(pluginId::LumoraBlendMaterial, "Lumora Composite", "LumoraBlendMaterial"); },
    [] { return RegisterLumoraBlendMaterial(pluginId::LumoraLayeredMaterial, "Lumora Layered", "LumoraLayeredMaterial"); },
    RegisterOslTexture, RegisterToonRampTexture, RegisterVolumeObject, RegisterScatterObject, RegisterIvexLoader,
    node<AOVNode>, node<ChaosTexture>, node<ChannelMap>, node<ChannelPick>, node<ChannelMerge>, node<ChannelInvert>,
    node<RaySwitch>, RegisterGeodexObject, RegisterGeodexOp, node<AttributeTex>, node<SpotlightDistribution>,
    RegisterCompositeTexture, node<CompositeTextureLayer>,
};
// clang-format on

Bool registerPlugins() {
    return std::ranges::all_of(kRegistrations, [](auto* registration) { return registration(); });
}
