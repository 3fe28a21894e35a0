// The numbers under which the module registers its own classes. Stored scenes know these by them.
#pragma once

#include "c4d.h"

// clang-format off
namespace pluginId { enum : Int32 {
    // Materials
    LumoraMixMaterial = 1029622, LumoraPortal = 1029623, ClippingMaterial = 1056989, ShadowCatcherMaterial = 1057003,
    StandardSurface = 1058763, HairMaterial = 1054119, LumoraMaterial = 1029501, LumoraBlendMaterial = 1040075,
    LumoraLayeredMaterial = 1052933,
    // Textures and other shaders
    RgbSpectrum = 1029504, GaussianSpectrum = 1029507, FloatTexture = 1029506, ImageTexture = 1029508,
    LumoraFalloffMap = 1029503, RidgedFractal = 1029518, TurbulenceTexture = 1029522, NoiseTexture = 1033698,
    BakingTexture = 1039681, MarbleTexture = 1029523, MixTexture = 1029505, ClampTexture = 1029511,
    ColorCorrectionTexture = 1029512, ChecksMixTexture = 1029517, CosinemixTexture = 1029515,
    MultiplyTexture = 1029516, InvertTexture = 1029514, CustomNode = 1058775, CurvatureTexture = 1057004,
    C4DNoiseTexture = 1058853, CustomTexture = 1057005, CustomPattern = 1057007, RenderPassAOV = 1057006,
    CustomValue = 1059719, StandardVolume = 1058798, FieldTexture = 1059470, ImageAdjustment = 1059770,
    ColorKey = 1059806, ColorSpaceConv = 1060156, JitteredColorCorrection = 1060157, InstanceHighlight = 1060155,
    ObjectLayerColor = 1060175, AbsorptionMedium = 1029510, ScatteringMedium = 1029509, BlackBodyEmission = 1029641,
    TextureEmission = 1029642, DirtTexture = 1029975, SineWaveTexture = 1029520, WCoordinate = 1038090,
    Transform = 1030961, UvwTransform = 1039678, TextureProjection = 1031460, GradientTexture = 1029513,
    RefShader = 1031605, ImageTiles = 1051204, RandomWalkMedium = 1054109, VolumeMedium = 1036940,
    VolumeGradient = 1036942, LumoraDisplacement = 1031901, RandomColor = 1032069, PolygonSide = 1034143,
    NodeGraphTexture = 1038623, AddTexture = 1038877, SubtractTexture = 1038878, CompareTexture = 1038879,
    TriplanarTexture = 1038882, InstanceRange = 1039376, InstanceColor = 1039377, LumoraSubMaterial = 1040369,
    MaterialLayer = 1052932, DisplacementMixer = 1053031, RoundEdges = 1053013, OslTexture = 1039813,
    ToonRampTexture = 1040143, AOVNode = 1056125, ChaosTexture = 1056186, ChannelMap = 1056188, ChannelPick = 1056190,
    ChannelMerge = 1056189, ChannelInvert = 1056191, RaySwitch = 1056193, AttributeTex = 1056908,
    SpotlightDistribution = 1056196, CompositeTexture = 1056192, CompositeTextureLayer = 1056545,
    // Objects
    VolumeObject = 1035792, ScatterObject = 1035961, GeodexObject = 1050417, IvexLoader = 1050418, GeodexOp = 1059119,
    // Tags
    LumoraCameraTag = 1029524, LumoraLightTag = 1029526, LumoraObjectTag = 1029603, LumoraEnvironmentTag = 1029643,
    LumoraDayLightTag = 1029754,
    // Others
    VPrenderer = 1029525, uniqueIdApplication = 1036442,
    // Controls
    LumoraColorGui = 1029945, LumoraFloatSlider = 1030680, LumoraFloat3Slider = 1030909,
}; }
namespace nodeEntry { enum : Int32 { // entries that materials and shaders of any class may hold
    bakeSize = 502, nodeDisabled = 991, storedPreview = 1190, changeCounter = 98999, boxLayout = 99000, engineNodeStamp = 99001,
    materialStamp = 99002, sourceStamp = 99004, previewThreaded = 99009, sourceMaterial = 99010, arrangeOnce = 99011,
    bakeMode = 99100,
}; }
namespace boxLayoutEntry { enum : Int32 {
    boxPosition = 700, boxSize = 701, boxPreviewSize = 702, boxMode = 703, canvasView = 704, boxPreviewShown = 705,
    boxRows = 707, boxControlsShown = 708, boxSavedSize = 712,
    boxRowCount = 713, canvasSize = 714, // older files lack these two
    boxGroup = 715,                      // the group's node
    canvasParts = 716,                   // of other owners: where their layouts begin
    groupInputs = 717,                   // by their parameter: the names that the closed group gives them
    groupOutput = 718,                   // the name that it gives the output
    oldGroup = 709, oldId = 710, oldWires = 711, // by numbers: how older versions know boxes, groups and their wires
}; }
namespace iconId { enum : Int32 {
    material = 1055061, script = 1055062, medium = 1055063, emission = 1055064, displacement = 1055065, texture = 1055066,
    image = 1055071, operation = 1055075, utility = 1056200, transform = 1056201, renderAov = 1057008, value = 1059760,
}; }
// What help buttons ask for when it is no class.
namespace helpTopic { enum : Int32 {
    aovOutputs = 1029527, renderPasses = 1029528,
    planetaryEnvironment = pluginId::LumoraDayLightTag + 1, // the tag's help button adds its kind
}; }
// clang-format on
