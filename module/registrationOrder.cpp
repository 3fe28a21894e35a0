#include "catalogues/pluginIds.h"
#include "core/registrations.h"

#include <algorithm>

using namespace pluginId;

template <Int32 id>
static Bool node() {
    return registerNodeShader(id);
}

// clang-format off
static constexpr Bool (*kRegistrations[])() = {
    registerLumoraLive, registerSceneHook, RegisterLumoraLightTag, RegisterVPrenderer, RegisterLumoraMixMaterial,
    RegisterLumoraCameraTag, node<RgbSpectrum>, node<GaussianSpectrum>, node<FloatTexture>, node<ImageTexture>,
    node<LumoraFalloffMap>, node<RidgedFractal>, node<TurbulenceTexture>, node<NoiseTexture>, node<BakingTexture>,
    node<MarbleTexture>, node<MixTexture>, node<ClampTexture>, node<ColorCorrectionTexture>, node<ChecksMixTexture>,
    node<CosinemixTexture>, node<MultiplyTexture>, node<InvertTexture>, RegisterLumoraPortal, node<CustomNode>,
    RegisterClippingMaterial, RegisterShadowCatcherMaterial, node<CurvatureTexture>, node<C4DNoiseTexture>,
    node<CustomTexture>, node<CustomPattern>, node<RenderPassAOV>, node<CustomValue>, RegisterStandardSurface,
    node<StandardVolume>, node<FieldTexture>, node<ImageAdjustment>, node<ColorKey>, node<ColorSpaceConv>,
    node<JitteredColorCorrection>, node<InstanceHighlight>, node<ObjectLayerColor>, node<AbsorptionMedium>,
    node<ScatteringMedium>, node<BlackBodyEmission>, node<TextureEmission>, RegisterLumoraEnvironmentTag,
    RegisterLumoraDayLightTag, node<DirtTexture>, node<SineWaveTexture>, node<WCoordinate>, node<Transform>,
    node<UvwTransform>, node<TextureProjection>, RegisterLumoraObjectTag, RegisterLumoraFloatSlider,
    RegisterLumoraColorGui, RegisterLumoraFloat3Slider, node<GradientTexture>, node<RefShader>, node<ImageTiles>,
    RegisterHairMaterial, node<RandomWalkMedium>, node<VolumeMedium>, node<VolumeGradient>,
    node<LumoraDisplacement>, node<RandomColor>, node<PolygonSide>, installConnectLibrary, RegisterLumoraMaterial,
    node<NodeGraphTexture>, node<AddTexture>, node<SubtractTexture>, node<CompareTexture>, node<TriplanarTexture>,
    node<InstanceRange>, node<InstanceColor>, node<LumoraSubMaterial>, node<MaterialLayer>,
    node<DisplacementMixer>, node<RoundEdges>,
    [] { return RegisterLumoraBlendMaterial(pluginId::LumoraBlendMaterial, "Lumora Composite"); },
    [] { return RegisterLumoraBlendMaterial(pluginId::LumoraLayeredMaterial, "Lumora Layered"); },
    node<OslTexture>, node<ToonRampTexture>, RegisterVolumeObject, RegisterScatterObject, RegisterIvexLoader,
    node<AOVNode>, node<ChaosTexture>, node<ChannelMap>, node<ChannelPick>, node<ChannelMerge>, node<ChannelInvert>,
    node<RaySwitch>, RegisterGeodexObject, RegisterGeodexOp, node<AttributeTex>, node<SpotlightDistribution>,
    node<CompositeTexture>, node<CompositeTextureLayer>,
};
// clang-format on

Bool registerPlugins() {
    return std::ranges::all_of(kRegistrations, [](auto* registration) { return registration(); });
}
