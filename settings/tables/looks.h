// How settings that stand on several pages look there.
#pragma once

#include "core/setting.h"

namespace setting {

// clang-format off
inline constexpr table::Choice kGiModes[] = {{0, "None"}, {1, "Ambient occlusion"}, {2, "Diffuse"}};
inline constexpr table::Choice kInfoChannels[] = {{0, "Geometric normals"}, {1, "Shading normals"}, {2, "Position"}, {3, "Z-depth"}, {4, "Material ID"}, {5, "Texture coordinate"}, {6, "Texture tangent"}, {7, "Wireframe"}, {8, "Smooth normal"}, {9, "Object layer ID"}, {10, "Ambient occlussion(AO)"}, {11, "Motion vector"}, {12, "Render layer ID"}, {13, "Render layer mask"}, {14, "Light pass ID"}, {15, "Tangent (local) normal"}, {16, "Opacity"}, {17, "Baking group ID"}, {18, "Roughness"}, {19, "Index of refraction (IOR)"}, {20, "Diffuse filter"}, {21, "Reflection filter"}, {22, "Refraction filter"}, {23, "Transmission filter"}, {24, "Object layer color"}};
inline constexpr table::Choice kSamplingModes[] = {{0, "Distributed rays"}, {1, "Non-distributed with pixel filtering"}, {2, "Non-distributed without pixel filtering"}};
inline constexpr table::Choice kUpSamplingModes[] = {{1, "No up sampling"}, {2, "2x2 up-sampling"}, {4, "4x4 up-sampling"}};
inline constexpr table::Choice kImagerOrders[] = {{0, "Response, Gamma, LUT"}, {1, "Gamma, Response, LUT"}, {2, "LUT, Response, Gamma"}, {3, "LUT, Gamma, Response"}, {4, "Response, LUT, Gamma"}, {5, "Gamma, LUT, Response"}};
inline constexpr table::Choice kSpectra[] = {{0, "D65"}, {1, "Legacy/flat"}};
inline constexpr table::Choice kLightIdActions[] = {{0, "Disable"}, {1, "Enable"}};
inline constexpr table::Choice kCompatibilityModes[] = {{12000005, "2022.1-RC1-[r2]"}, {11000099, "2021.1 compatibility mode"}, {11000098, "2021.1 compatibility mode(with 4 volumes)"}, {5000099, "2018.1 compatibility mode"}, {0, "4.0 compatibility mode"}};
inline constexpr table::Choice kPixelGroups[] = {{0, "None"}, {1, "2x2"}, {2, "4x4"}};

inline constexpr Look kMaxSamples{
    .label = "Max. samples", .range = {1, 1e6, 10, 1, 16000, true},
    .help = "How often each pixel is measured: more samples leave less noise and take longer."};
inline constexpr Look kSpecularDepth{"Specular depth", {0, 1024, 1, 0, 32}};
inline constexpr Look kFilterSize{"Filter size", {0.001, 5, 0.01}};
inline constexpr Look kPathTermPower{
    .label = "Path term. power", .range = {0, 1, 0.01},
    .help = "How early dark light paths end: higher is faster, lower leaves less noise in dark places."};
inline constexpr Look kRayEpsilon{"Ray epsilon", {1e-6, 1000, 1e-5, 0, 0, true}};
inline constexpr Look kMaxSubdivisionLevel{"Max subdivision level", {0, 10, 1}};
inline constexpr Look kAlphaShadows{"Alpha shadows"};
inline constexpr Look kAlphaChannel{"Alpha channel"};
inline constexpr Look kNestedDielectrics{"Nested dielectrics"};
inline constexpr Look kKeepEnvironment{"Keep environment"};
inline constexpr Look kIrradianceMode{"Irradiance mode"};
inline constexpr Look kCoherentRatio{"Coherent ratio", {0, 1, 0.01}};
inline constexpr Look kStaticNoise{"Static noise"};
inline constexpr Look kMaxTileSamples{"Max tile samples", {1, 64, 1}};
inline constexpr Look kParallelSamples{"Parallel samples", {1, 32, 1}};
inline constexpr Look kMaxOverlapVolumes{"Max. overlap. volumes", {1, 16, 1}};
inline constexpr Look kWhiteLightSpectrum{"White light spectrum", {}, kSpectra};
inline constexpr Look kDeepRenderPasses{"Deep render passes"};
inline constexpr Look kDeepImage{"Deep image"};
inline constexpr Look kDepthTolerance{"Depth tolerance", {0.001, 1, 0.001}};
inline constexpr Look kMaxDepthSamples{"Max. depth samples", {1, 32, 10}};
inline constexpr Look kAILight{"AI light"};
inline constexpr Look kAILightUpdate{"AI light update"};
inline constexpr Look kLightIDsAction{"Light IDs action", {}, kLightIdActions};
inline constexpr Look kMinimizeNetTraffic{"Minimize net traffic"};
inline constexpr Look kToonShadowAmbient{"Toon shadow ambient"};
inline constexpr Look kLightIDs{"Light IDs"};
inline constexpr Look kLightLinkingInvert{"Light linking invert"};
inline constexpr Look kCompatibilityMode{"Compatibility mode", {}, kCompatibilityModes};
inline constexpr Look kAdaptiveSampling{"Adaptive sampling"};
inline constexpr Look kNoiseThreshold{"Noise threshold", {0, 1, 0.01}};
inline constexpr Look kMinSamples{"Min. samples", {2, 1e6, 1, 1, 1020}};
inline constexpr Look kExpectedExposure{"Expected exposure", {0, 4096, 0.01, 0, 0, true}};
inline constexpr Look kGroupPixels{"Group pixels", {}, kPixelGroups};
inline constexpr Look kDiffuseDepth{"Diffuse depth", {0, 1024, 1, 0, 32}};
inline constexpr Look kScatterDepth{"Scatter depth", {0, 256, 1, 0, 32}};
inline constexpr Look kCausticBlur{
    .label = "Caustic blur", .range = {0, 1, 0.01},
    .help = "Softens the light patterns that glass and mirrors throw: raise it where they stay noisy."};
inline constexpr Look kGIClamp{
    .label = "GI clamp", .range = {0.001, 1e6, 0.01, 0, 0, true},
    .help = "Limits the light that other surfaces send: lower it when single white dots remain."};
// clang-format on

} // namespace setting
