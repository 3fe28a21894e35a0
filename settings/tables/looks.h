// How settings that stand on several pages look there.
#pragma once

#include "core/setting.h"

namespace setting {

// clang-format off
inline constexpr table::Choice kGiModes[] = {{0, "GI_NONE"}, {1, "GI_AMBIENT_OCCLUSION"}, {2, "GI_DIFFUSE"}};
inline constexpr table::Choice kInfoChannels[] = {{0, "Geometric normals"}, {1, "Shading normals"}, {2, "Position"}, {3, "Z-depth"}, {4, "Material ID"}, {5, "Texture coordinate"}, {6, "Texture tangent"}, {7, "Wireframe"}, {8, "Smooth normal"}, {9, "Object layer ID"}, {10, "Ambient occlussion(AO)"}, {11, "Motion vector"}, {12, "Render layer ID"}, {13, "Render layer mask"}, {14, "Light pass ID"}, {15, "Tangent (local) normal"}, {16, "Opacity"}, {17, "Baking group ID"}, {18, "Roughness"}, {19, "Index of refraction (IOR)"}, {20, "Diffuse filter"}, {21, "Reflection filter"}, {22, "Refraction filter"}, {23, "Transmission filter"}, {24, "Object layer color"}};
inline constexpr table::Choice kSamplingModes[] = {{0, "Distributed rays"}, {1, "Non-distributed with pixel filtering"}, {2, "Non-distributed without pixel filtering"}};
inline constexpr table::Choice kUpSamplingModes[] = {{1, "No up sampling"}, {2, "2x2 up-sampling"}, {4, "4x4 up-sampling"}};
inline constexpr table::Choice kImagerOrders[] = {{0, "Response, Gamma, LUT"}, {1, "Gamma, Response, LUT"}, {2, "LUT, Response, Gamma"}, {3, "LUT, Gamma, Response"}, {4, "Response, LUT, Gamma"}, {5, "Gamma, LUT, Response"}};
inline constexpr table::Choice kSpectra[] = {{0, "D65"}, {1, "Legacy/flat"}};
inline constexpr table::Choice kLightIdActions[] = {{0, "Disable"}, {1, "Enable"}};
inline constexpr table::Choice kCompatibilityModes[] = {{12000005, "2022.1-RC1-[r2]"}, {11000099, "2021.1 compatibility mode"}, {11000098, "2021.1 compatibility mode(with 4 volumes)"}, {5000099, "2018.1 compatibility mode"}, {0, "4.0 compatibility mode"}};
inline constexpr table::Choice kPixelGroups[] = {{0, "None"}, {1, "2x2"}, {2, "4x4"}};

inline constexpr Look kMaxSamples{"Max. samples",
    "How often each pixel is measured: more samples leave less noise and take longer.", {1, 1e6, 10, 1, 16000, true}};
inline constexpr Look kSpecularDepth{"Specular depth",
    "How often light may be mirrored or pass through glass: raise it where glass within glass turns black.", {0, 1024, 1, 0, 32}};
inline constexpr Look kFilterSize{"Filter size",
    "Blends each pixel with those around it: a larger filter hides noise, a smaller one is crisper.", {0.001, 5, 0.01}};
inline constexpr Look kPathTermPower{"Path term. power",
    "How early dark light paths end: higher is faster, lower leaves less noise in dark places.", {0, 1, 0.01}};
inline constexpr Look kRayEpsilon{"Ray epsilon",
    "How far from a surface the next ray starts: raise it when dark spots cover very large objects, lower it when light gets through the seams of very small ones.", {1e-6, 1000, 1e-5, 0, 0, true}};
inline constexpr Look kMaxSubdivisionLevel{"Max subdivision level",
    "No object is subdivided more often than this: lower it for quick tests, or when memory runs out.", {0, 10, 1}};
inline constexpr Look kAlphaShadows{"Alpha shadows",
    "Light gets through where the opacity of a material lets it: leaves and nets then cast shadows of their true shape."};
inline constexpr Look kAlphaChannel{"Alpha channel",
    "Leaves out the background, so that the picture can be laid over another one."};
inline constexpr Look kNestedDielectrics{"Nested dielectrics",
    "Where glass and the liquid in it overlap, the one with the higher priority in its material fills the place."};
inline constexpr Look kKeepEnvironment{"Keep environment",
    "The colours keep the sky, which the alpha channel leaves out: it shows wherever that channel is not looked at. Off, it is black there: cut-outs need that, or soft edges and shadows are pale."};
inline constexpr Look kIrradianceMode{"Irradiance mode",
    "Shows every surface white and matt, to judge the light alone."};
inline constexpr Look kCoherentRatio{"Coherent ratio",
    "Lets neighbouring pixels share their light paths: faster, but blotchy until there are many samples. Leave it at 0 for animations.", {0, 1, 0.01}};
inline constexpr Look kStaticNoise{"Static noise",
    "Keeps the same noise in all frames. Off, it changes from frame to frame, as film grain does."};
inline constexpr Look kMaxTileSamples{"Max tile samples",
    "How many samples a part of the picture gets at a stretch: more is faster, and the picture refreshes less often.", {1, 64, 1}};
inline constexpr Look kParallelSamples{"Parallel samples",
    "How many samples are computed at once: more is faster and needs more graphics memory.", {1, 32, 1}};
inline constexpr Look kMaxOverlapVolumes{"Max. overlap. volumes",
    "How many volumes may lie over each other at one place: raise it when clouds or smoke are missing where several meet.", {1, 16, 1}};
inline constexpr Look kWhiteLightSpectrum{"White light spectrum",
    "What counts as white light: that of the day, or an even one, which looks warmer and is what older scenes expect.", {}, kSpectra};
inline constexpr Look kDeepRenderPasses{"Deep render passes",
    "The deep image holds the render passes too."};
inline constexpr Look kDeepImage{"Deep image",
    "Keeps what lies behind each other in a pixel, with its distance: for laying smoke or blurred things into the picture "
    "later. The file of all passes is deep then, too."};
inline constexpr Look kDepthTolerance{"Depth tolerance",
    "Things closer behind each other than this share count as one in the deep image: higher makes smaller files.", {0.001, 1, 0.001}};
inline constexpr Look kMaxDepthSamples{"Max. depth samples",
    "How many things behind each other a pixel of the deep image can hold: raise it for hair and smoke.", {1, 32, 10}};
inline constexpr Look kAILight{"AI light",
    "Learns which lamps reach which places: less noise where there are many lamps."};
inline constexpr Look kAILightUpdate{"AI light update",
    "Goes on learning while the picture renders. Needed as soon as lamps move or change."};
inline constexpr Look kLightIDsAction{"Light IDs action",
    "\"Disable\" switches off the lamps ticked below; \"Enable\" leaves only these on.", {}, kLightIdActions};
inline constexpr Look kMinimizeNetTraffic{"Minimize net traffic",
    "Machines that help over the network send their part less often: for slow networks."};
inline constexpr Look kToonShadowAmbient{"Toon shadow ambient",
    "The colour of the shadows on toon materials."};
inline constexpr Look kLightIDs{"Light IDs",
    "The lamps that the action above is for: s is the sun, e the environment, 1 to 8 are the light pass IDs of lamps."};
inline constexpr Look kLightLinkingInvert{"Light linking invert",
    "Turns around what object tags say of these lamps: they light the objects that leave them out, and no others."};
inline constexpr Look kCompatibilityMode{"Compatibility mode",
    "Direct lighting, and no other kernel, computes as an older version of the engine did, so that finished scenes keep their look.", {}, kCompatibilityModes};
inline constexpr Look kAdaptiveSampling{"Adaptive sampling",
    "Stops where the picture is clean already, and spends the time where it is still noisy."};
inline constexpr Look kNoiseThreshold{"Noise threshold",
    "How much noise may remain where adaptive sampling stops: lower is cleaner and takes longer.", {0, 1, 0.01}};
inline constexpr Look kMinSamples{"Min. samples",
    "Every pixel gets as many samples before it may count as clean: raise it when fine details or small reflections are missed.", {2, 1e6, 1, 1, 1020}};
inline constexpr Look kExpectedExposure{"Expected exposure",
    "Set it to the exposure of the camera imager, so that noise counts as it will be seen; 0 leaves the exposure out of account.", {0, 4096, 0.01, 0, 0, true}};
inline constexpr Look kGroupPixels{"Group pixels",
    "Judges the noise of blocks in place of single pixels: safer, a little slower.", {}, kPixelGroups};
inline constexpr Look kDiffuseDepth{"Diffuse depth",
    "How often light may bounce between matt surfaces: more makes rooms brighter and takes longer.", {0, 1024, 1, 0, 32}};
inline constexpr Look kScatterDepth{"Scatter depth",
    "How often light may change its way inside skin, wax or clouds: raise it where they look too dark.", {0, 256, 1, 0, 32}};
inline constexpr Look kCausticBlur{"Caustic blur",
    "Softens the light patterns that glass and mirrors throw: raise it where they stay noisy.", {0, 1, 0.01}};
inline constexpr Look kGIClamp{"GI clamp",
    "Limits the light that other surfaces send: lower it when single white dots remain.", {0.001, 1e6, 0.01, 0, 0, true}};
// clang-format on

} // namespace setting
