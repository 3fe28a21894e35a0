// Every number that host and plug-ins share. Each group is an unscoped enumeration in a namespace of its own, so that
// its values pass as Int32. Values without a name of their own carry their group and number.
#pragma once

#include <cstdint>

// Names the numbers that cross between host and plug-ins as plain integers: kinds of values and
// nodes, container keys, messages, flag bits and answers. fourCC builds the ones spelled as four
// letters, and because it runs at compile time its results can stand as enumerator values. A
// number means something only together with its group, since the same number, and often the same
// name, returns in other groups with another meaning. The compiler does not notice when a value of
// one group is passed where another is expected, because all of them turn into Int32 by
// themselves. Some groups also mix container keys with the values stored under such keys.
constexpr std::int32_t fourCC(const char (&code)[5]) {
    // The first letter lands in the highest byte: "flng" gives 0x666C6E67, which is 1718382183.
    // Each char goes through uint8_t first, so that a negative char does not spread its sign over
    // the other bytes, and then to uint32_t, so that the shift by 24 cannot overflow a signed int.
    // The parameter is an array of exactly five chars, four letters and the closing zero, so a
    // shorter or longer literal does not compile.
    return std::int32_t(std::uint32_t(std::uint8_t(code[0])) << 24 | std::uint32_t(std::uint8_t(code[1])) << 16 |
                        std::uint32_t(std::uint8_t(code[2])) << 8 | std::uint32_t(std::uint8_t(code[3])));
}

// clang-format off

// ---- Values and containers

namespace dataType { enum : std::int32_t {
    // Several of these numbers return in customGui, among them 8, 11, 19, 23 and 130, but a data
    // type is not in general the number of its control: typeFilename is 131 while
    // customGui::filename is 1000478. Keep the two groups apart even where the values agree.
    typeNone = 0, typeGroup = 1, typeColor = 3, typeButton = 8, typeSeparator = 11, typeStaticText = 12, typePointer = 14,
    typeInt32 = 15, typeFloat = 19, typeVector = 23, typeTime = 24, typeMatrix = 25, typeInt64 = 26, typeMemory = 27, typeString = 130, typeFilename = 131,
    DA_CONTAINER = 132, typeLink = 133, typeGradient = 1000481, CUSTOMDATATYPE_BITMAPBUTTON = 1001053,
    typeInExclude = 1009290, typeUnitScale = 1009292, typePriority = 1009369, typeMaterialPreview = 1011153, typeLayerSelection = 200000044,
    typeBool = 400006001,
}; }
namespace colorCode { enum : std::int32_t { colorUnchanged = 0, linearToSrgb = 1, srgbToLinear = 2, documentColor10 = 10, documentColor11 = 11 }; }
namespace rotationOrder { enum : std::int32_t { orderTextureTag = 3, orderHpb = 6 }; }
namespace textEncoding { enum : std::int32_t { encodingUtf8 = 4 }; }
namespace unit { enum : std::int32_t {
    // The unit is itself a stored value, a four-letter code, and is found under descKey::unit or
    // sliderSetting::sliderUnit, both 12.
    unitWhole = fourCC("flng"), unitLength = fourCC("fmet"), unitPlain = fourCC("frea"),
    unitAngle = fourCC("angl"), // kept in radians, shown and typed in degrees
}; }
namespace column { enum : std::int32_t { columnCatalogueIndex = 7162180 }; }  // 'mID'
namespace parameterFlag { enum : std::int32_t {
    // Four names share the value 2, so a test for one of them is true for the other three as well.
    // setByConverter is a bit of its own and can be joined with them: 2 | 128 is 130. setPlain is
    // the absence of bits and cannot be tested with &.
    setPlain = 0, parameterHandled = 2, DESCFLAGS_DESC_LOADED = 2, DESCFLAGS_GET_PARAM_GET = 2, DESCFLAGS_SET_PARAM_SET = 2,
    setByConverter = 128,
}; }
namespace dataAnswer { enum : std::int32_t { answerFlag = 0, answerFlat = 2, answerMatrices = 3, answerIds = 4 }; }
namespace knot { enum : std::int32_t { knotDefault = 2 }; }
namespace gradientMode { enum : std::int32_t { gradientMode3 = 3, gradientMode5 = 5 }; }
namespace layerSelection { enum : std::int32_t { layerByName = 4 }; }
namespace priorityData { enum : std::int32_t { cameraDependent = 2 }; }
namespace sliderSetting { enum : std::int32_t {
    // Apart from sliderValue, these numbers equal the ones in descKey: 5 and 6 for the limits, 9
    // for the step, 12, 16, 27, 28, 1000 and 1129. A change on one side has to be made on the
    // other, or settings carried over from a description land under the wrong key.
    sliderValue = 4, sliderMin = 5, sliderMax = 6, sliderStep = 9, sliderUnit = 12, sliderDefault = 16, sliderSoftMin = 27,
    sliderSoftMax = 28, sliderLogarithmic = 1000, sliderLogarithmic3 = 1129,
}; }
namespace materialEntry { enum : std::int32_t { previewSize = 500 }; }
namespace gradientEntry { enum : std::int32_t { interpolation = 1005 }; }
namespace listItem { enum : std::int32_t { itemName = 3000, itemId = 3001, itemTicked = 3002 }; }
namespace dragType { enum : std::int32_t {
    // There are two numbers for a dragged file, 204 and 205. Code that asks for only one of them
    // does not see the other.
    dragNodes = 201, dragImage = 202, dragFile204 = 204, dragFile = 205, dragOther = 1017705, dragAssets = 200001016,
}; }

// ---- Documents and the scene tree

namespace dirty { enum : std::int32_t {
    // These are bits, and some are sums. dirtyShape is 50 = 2 + 16 + 32, that is matrix, cache and
    // children; it leaves out dirtyData (4) and dirtyDescription (64), so a caller who cares for
    // parameters must add dirtyData. dirtyCache and dirtyTags are the same bit and cannot be told
    // apart. dirtyAll is -1, which has every bit set.
    dirtyAll = -1, dirtyMatrix = 2, dirtyData = 4, dirtyCache = 16, dirtyTags = 16, dirtyChildren = 32, dirtyShape = 50,
    dirtyDescription = 64,
}; }
namespace baseType { enum : std::int32_t {
    // The first numbers stand for whole families, not for concrete types. They lie in the midst of
    // the concrete ones, for example object = 5155 between objectType::null (5140) and
    // objectType::cube (5159), so a range check cannot separate the two sorts.
    object = 5155, tag = 5694, material = 5702, shader = 5707, videoPost = 5709, node = 110050, document = 110051,
    layer = 110052, renderData = 110053, take = 110054, view = 110055,
}; }
namespace documentParam { enum : std::int32_t {
    time = 1000, frameRate = 1001, folder = 1012, linearWorkflow = 2101, colorProfile = 2102, unitScale = 2117,
    // 1029499 is used three times: here as a key in the document, in pluginMessage as
    // moduleBroadcast and in worldData as pluginPreferences. The groups keep the uses apart; a
    // search for the bare number finds all of them.
    renderSettings = 1029499,
}; }
namespace nodeBit { enum : std::int32_t { temporary = 63, hidden = 78, renderHidden = 94 }; }
namespace bitField { enum : std::int32_t { used = 4, sent = 0x100 }; }
namespace infoFlag { enum : std::int32_t { usedByGenerator = 0x200 }; }
namespace buildFlag { enum : std::int32_t { copyPasses = 4, livePasses = 12 }; }
namespace copyFlag { enum : std::int32_t { copyNode = 0, copyDocument = 1, copyForPaste = 0x4000 }; }
namespace sceneFile { enum : std::int32_t { sceneFormat = 1001026 }; }
namespace sceneHook { enum : std::int32_t { particleSystem = 1001428 }; }
namespace undo { enum : std::int32_t {
    // UNDOTYPE_NEW and UNDOTYPE_NEWOBJ are one value, so both cannot be cases of the same switch.
    // The four kinds of change, 40 to 43, are separate numbers and not bits, and must not be
    // joined with |.
    UNDOTYPE_CHANGE = 40, changeAlone = 41, UNDOTYPE_CHANGE_SMALL = 42, UNDOTYPE_CHANGE_SELECTION = 43, UNDOTYPE_NEW = 44,
    UNDOTYPE_NEWOBJ = 44, UNDOTYPE_DELETE = 45, move = 49,
}; }
namespace worldPreference { enum : std::int32_t { workingProfile = 1086, threadCount = 2005 }; }

// ---- Objects

namespace objectType { enum : std::int32_t {
    // A concrete object type. It also decides how the object's container is to be read, because
    // keys repeat between types: 1100 is cubeSize in primitiveParam but count in hairParam. Check
    // the type before reading a key.
    polygon = 5100, spline = 5101, light = 5102, camera = 5103, floor = 5104, sky = 5105, emitter = 5109, foreground = 5121,
    background = 5122, instance = 5126, line = 5137, null = 5140, cube = 5159, sphere = 5160, cone = 5162, disc = 5164,
    plane = 5168, cylinder = 5170, particleGroup = 1001381, particleGeometry = 1001414, hairObject = 1017305,
    cloner = 1018544, matrixObject = 1018545, Obaseeffector = 1018560, type1018791 = 1018791, type1018957 = 1018957,
    type1019268 = 1019268, type1023467 = 1023467, type1027654 = 1027654, type1027664 = 1027664, type1028083 = 1028083,
    type1028114 = 1028114, type1028886 = 1028886, type1032271 = 1032271, type1035500 = 1035500, type1036557 = 1036557,
    volumeCache = 1039858, volumeObject = 1039859, type1039866 = 1039866, type1041085 = 1041085, type1055135 = 1055135,
    type1055907 = 1055907,
    turbulenceFd = 1023131, xParticles = 1027133, type1027501 = 1027501, xpGrid = 1033595, ornatrix = 1050340, fumeFx = 1051530,
}; }
namespace objectParam { enum : std::int32_t {
    // The two names for 906 reach the same entry, so writing one overwrites the other.
    ID_BASEOBJECT_GENERATOR_FLAG = 906, enabled = 906, colorMode = 907, color = 908, objectId = 440000062,
}; }
namespace instanceParam { enum : std::int32_t { reference = 1001, mode = 1002, modeMultiInstance = 2 }; }
namespace splineParam { enum : std::int32_t { interpolation = 1001, closed = 1002, points = 1003, angle = 1004, maxLength = 1005 }; }
namespace primitiveParam { enum : std::int32_t {
    // Keys of different primitives are kept together here, and no two of them share a number. They
    // do overlap with other groups, so they hold only for the primitive they are named after.
    cubeSize = 1100, sphereRadius = 1110, sphereSegments = 1111, spherePerfect = 1113, discInner = 1160, discOuter = 1161,
    planeWidth = 1230, planeHeight = 1231, planeSegmentsX = 1232, planeSegmentsY = 1233, axis = 1300, splinePlane = 2300,
    cylinderRadius = 5000, cylinderHeight = 5005,
}; }
namespace cameraParam { enum : std::int32_t {
    // Each clipping plane takes two entries, the distance and, one number higher, its switch: 1122
    // with 1123 and 1128 with 1129. A distance alone does not tell whether the plane is in use.
    focalLength = 500, zoom = 1000, projection = 1001, filmWidth = 1006, focusDistance = 1010, filmOffsetX = 1118,
    filmOffsetY = 1119, nearClip = 1122, nearClipOn = 1123, farClip = 1128, farClipOn = 1129, focusObject = 1130,
}; }
namespace lightParam { enum : std::int32_t {
    color = 90000, brightness = 90001, type = 90002, shadow = 90003, innerAngle = 90010, outerAngle = 90011,
    spotRadius = 90025, param90046 = 90046, areaX = 100010, areaY = 100011, areaZ = 100012, areaShape = 100015,
    diffuse = 100018, specular = 100019, areaVisible = 100021,
}; }
namespace lightType { enum : std::int32_t { omni = 0, spot = 1, distant = 3, area = 8 }; }
namespace lightShape { enum : std::int32_t {
    // Cylinder stands here twice, as 3 and as 8; a comparison with 3 alone misses the other. The
    // number 0 is a real shape, the disc, as 0 is omni in lightType, so neither group has a value
    // left to mean "not set".
    disc = 0, rectangle = 1, sphere = 2, cylinder = 3, cube = 4, hemisphere = 5, object = 6, line = 7, cylinder8 = 8,
}; }
namespace effectorParam { enum : std::int32_t { effectorColors = 1014, offset = 2000, color = 2001 }; }
namespace clonerParam { enum : std::int32_t {
    // Keys and values are mixed: modeHideClones and modeParticles are values for the mode, the
    // others are keys. Effectors have two keys, 2009 and 5154, and which of them applies depends
    // on the object at hand.
    clonerMode = 1025, clonerEffectors = 2009, otherEffectors = 5154, modeHideClones = 2, modeParticles = 3,
    count = 3000, step = 3001,
}; }
namespace hairParam { enum : std::int32_t { hairHidden = 1031, count = 1100, guides = 1101, segments = 1102, length = 1103, width = 1104 }; }
namespace volumeParam { enum : std::int32_t { file = 1000, radius = 1001, voxelSize = 1002 }; }
namespace moDataParam { enum : std::int32_t { handsOver = 1000 }; } // the caller gets a copy to free
namespace particleTagParam { enum : std::int32_t { lifeTime = 1000 }; }
namespace particleGeometryParam { enum : std::int32_t { group = 1001 }; }
namespace vendorParam { enum : std::int32_t {
    // Keys of unrelated objects stand side by side. Where a name ends in a long number, that
    // number is the object type the key belongs to: mode1039859 goes with
    // objectType::volumeObject, 1039859.
    source1035500 = 10180, source1035500Particles = 10183, visibility1039859 = 6000, mode1039859 = 6005, voxelLength = 20004,
    fluidChannel = 1089, channelDensity = 1097, channelTemperature = 1098, channel1162 = 1162, channel1186 = 1186,
    // channelNone is 1185 and not 0, so a channel must be compared with it; a plain test for
    // non-zero would take "none" for a channel.
    channelNone = 1185, fluidDensity = 1219, fumeDensity = 1119,
}; }

// ---- Tags

namespace tagType { enum : std::int32_t {
    points = 5600, polygons = 5604, phong = 5612, display = 5613, texture = 5616, particles = 5630, uvw = 5671,
    segments = 5672, polygonSelection = 5673, target = 5676, sun = 5678, vertexMap = 5682, hairMaterial = 1017729,
    ID_MOTAGDATA = 1018625, type1027742 = 1027742, type1027743 = 1027743, type1028270 = 1028270, xpHairKeys = 1033981,
    type1036433 = 1036433, type1036475 = 1036475, vertexColor = 431000045,
}; }
namespace tagParam { enum : std::int32_t { tagPriority = 1000998 }; }
namespace textureTagParam { enum : std::int32_t {
    // The numbers do not run on evenly: cameraScaleX is 1018 but cameraScaleY is 1020, so Y is not
    // X plus one as it is for the offsets and the tiles. camera (1009) and cameraLink (1017) are
    // two different entries.
    offsetX = 1000, offsetY = 1001, projection = 1004, selection = 1006, seamless = 1007, camera = 1009, material = 1010,
    tilesX = 1014, tilesY = 1015, cameraLink = 1017, cameraScaleX = 1018, cameraScaleY = 1020,
}; }
namespace textureProjection { enum : std::int32_t {
    spherical = 0, cylindrical = 1, flat = 2, cubic = 3, frontal = 4, spatial = 5, uvw = 6, shrink = 7, camera = 8,
}; }
namespace phongParam { enum : std::int32_t { limitOn = 1001, angle = 1002 }; }
namespace displayParam { enum : std::int32_t { visibility = 1006, useVisibility = 1012 }; }
namespace targetParam { enum : std::int32_t { target = 1001 }; }
namespace sunParam { enum : std::int32_t { param1000999 = 1000999 }; }
namespace hairMaterialParam { enum : std::int32_t { material = 1000, rootWidth = 3009, tipWidth = 3010 }; }
namespace tag1027743Param { enum : std::int32_t { objects = 100002 }; }

// ---- Materials and shaders of the host

namespace materialType { enum : std::int32_t {
    // standardMaterial, 5703, is a concrete type; baseType::material, 5702, is the family of all
    // materials. They differ by one and are easily confused.
    standardMaterial = 5703, type1017730 = 1017730, type1020295 = 1020295, type1022115 = 1022115, type1022116 = 1022116,
    type1024192 = 1024192,
}; }
namespace shaderType { enum : std::int32_t {
    colorShader = 5832, bitmapShader = 5833, gradientShader = 1011100, fresnelShader = 1011103, fusionShader = 1011109,
    textureShader1011111 = 1011111, colorizerShader = 1011112, noiseShader = 1011116, layerShader = 1011123,
    filterShader = 1011128, vertexMapShader = 1011137, moGraphColorShader = 1018767, moGraphMultiShader = 1019397,
    subsurfaceShader = 1025614, colorTimesTextureShader = 1026315,
}; }
namespace materialChannel { enum : std::int32_t {
    // Numbers of channels, with gaps at 4, 5, 9, 10 and 12, so a loop from 0 to 13 also meets
    // numbers that have no name here. They are not container keys.
    color = 0, luminance = 1, transparency = 2, reflectance = 3, bump = 6, alpha = 7, specular = 8, displacement = 11, normal = 13,
}; }
namespace standardParam { enum : std::int32_t {
    // A channel's entries follow each other: color 2100, its brightness 2101, its mix 2102 and the
    // mix mode 2103, and in the same way from 2400 for transparency. Luminance has no mix mode
    // here, so 2303 must not be derived from the pattern.
    channelOffset = 1003, refractionIndex = 1005, bumpStrength = 1009, alpha1012 = 1012, alphaFromImage = 1013,
    alphaInvert = 1014, displacementStrength = 1025, displacementHeight = 1026, color = 2100, colorBrightness = 2101,
    colorMix = 2102, colorMixMode = 2103, luminance = 2300, luminanceBrightness = 2301, luminanceMix = 2302,
    transparency = 2400, transparencyBrightness = 2401, transparencyMix = 2402, transparencyMixMode = 2403,
    absorptionColor = 2405, absorptionDistance = 2406, alphaColor = 2900, displacementType = 3210, normalStrength = 3300,
    // A link's key cannot be worked out from materialChannel. It fits for bump (8006 and channel
    // 6) and alpha (8007 and channel 7), but transparency is channel 2 with link 8003,
    // displacement channel 11 with link 8009, and normal channel 13 with link 8012. Use the names.
    colorLink = 8000, diffusionLink = 8001, luminanceLink = 8002, transparencyLink = 8003, environmentLink = 8005,
    bumpLink = 8006, alphaLink = 8007, displacementLink = 8009, normalLink = 8012, transparencyRoughness = 8020,
    // firstChannelState is the start of a run to which a channel number is added: alpha, channel
    // 7, gives 8107. The highest channel, 13, gives 8113 and so stays below reflectionLayers at
    // 8120.
    firstChannelState = 8100, reflectionLayers = 8120,
}; }
namespace reflectionLayer { enum : std::int32_t {  // offsets from the layer's data id
    // Add these to the data id of a layer to get the key in the material. With a data id of 524288
    // the roughness is found under 524320 and the color under 524353. Used without the data id,
    // they would hit unrelated entries.
    type = 16, roughness = 32, multiplier = 37, roughnessLink = 40, color = 65, brightness = 66, link = 67, mixMode = 68,
    mix = 69, opacityColor = 81, opacityBrightness = 82, opacityLink = 83, opacityMixMode = 84, opacityMix = 85,
    fresnelMode = 145, fresnelIndex = 150, fresnelIndexLink = 154,
    // firstDataId and dataIdStep describe the data ids themselves and are not offsets. One step
    // after the first, the data id is 524288 + 512 = 524800, and that layer's color has the key
    // 524865. The largest offset, 154, is well below the step, so the entries of two layers never
    // meet. A new offset must stay under 512. fresnelByIndex is a value, not an offset.
    layerActive = 2, fresnelByIndex = 1, firstDataId = 524288, dataIdStep = 512,
}; }
namespace mixMode { enum : std::int32_t { normal = 0, add = 1, subtract = 2, multiply = 3 }; }
namespace colorShaderParam { enum : std::int32_t { color = 1000, brightness = 1001 }; }
namespace bitmapShaderParam { enum : std::int32_t {
    // firstFrame and lastFrame (2000, 2001) are other entries than rangeStart and rangeEnd (2006,
    // 2007); setting one pair leaves the other as it was.
    file = 1000, layerSelection = 1005, firstFrame = 2000, lastFrame = 2001, frameRate = 2002, extraPasses = 2003,
    timing = 2004, mode = 2005, rangeStart = 2006, rangeEnd = 2007, colorProfile = 2017,
}; }
namespace gradientShaderParam { enum : std::int32_t {
    type = 1001, cycle = 1002, start = 1003, end = 1004, radius = 1005, space = 1006, gradient = 1007, turbulence = 1011,
    // firstType and firstSpace are not keys but the lowest values of type and space. Subtract them
    // to get an index from 0: a space of 2021 is index 1.
    octaves = 1012, scale = 1013, frequency = 1014, absolute = 1015, angle = 1016, seed = 1017, firstType = 2000, firstSpace = 2020,
}; }
namespace fresnelShaderParam { enum : std::int32_t { useIndex = 1010, index = 1011 }; }
namespace fusionShaderParam { enum : std::int32_t {
    // The links are not in the order of the layers: blend is 1006, mask 1007 and base 1008.
    amount = 1002, useMask = 1003, invertMask = 1004, invertOutput = 1005, blendLink = 1006, maskLink = 1007, baseLink = 1008,
}; }
namespace colorizerShaderParam { enum : std::int32_t { inputLink = 1002, gradient = 1003 }; }
namespace filterShaderParam { enum : std::int32_t {
    inputLink = 1001, hue = 1002, saturation = 1003, lightness = 1004, brightness = 1006, contrast = 1007, gamma = 1011,
}; }
namespace noiseShaderParam { enum : std::int32_t {
    type = 1001, globalScale = 1002, scale = 1003, speed = 1005, octaves = 1007, color1 = 1009, color2 = 1010,
    absolute = 1011, cycles = 1012, lowClip = 1013, highClip = 1014, brightness = 1015, contrast = 1016, movement = 1019,
    // firstType and lastType are the inclusive ends of the values of type: 2001 is index 0 and
    // 2040 is index 39, which makes 40 types. Counting starts at 2001 here but at 2000 in
    // gradientShaderParam, so an index taken with the wrong base is off by one.
    movementSpeed = 1020, space = 1022, seed = 1024, transform = 2211, projection = 2212, firstType = 2001, lastType = 2040,
    // Screen spaces are the inclusive range 2103 to 2105, which are the indices 4 to 6 counted
    // from firstSpace. Both ends belong to the test.
    firstSpace = 2099, firstScreenSpace = 2103, lastScreenSpace = 2105,
}; }
namespace vertexMapShaderParam { enum : std::int32_t { tagLink = 1001 }; }
namespace textureShader1011111Param { enum : std::int32_t { inputLink = 1001 }; }
namespace layerShaderParam { enum : std::int32_t { shaderLayer = 2, layers = 1000, layerShaderLink = 2002 }; }
namespace moGraphMultiShaderParam { enum : std::int32_t { count = 1000, firstLink = 1050 }; }
namespace colorTimesTextureShaderParam { enum : std::int32_t { color = 1000, link = 1001 }; }
namespace subsurfaceShaderParam { enum : std::int32_t { color = 9120, depthRed = 9140, depthGreen = 9141, depthBlue = 9142, scale = 9143 }; }
namespace renderResult { enum : std::int32_t { ok = 0, outOfMemory = 1, assetMissing = 2, userBreak = 6, generalError = -102 }; }
namespace previewFlag { enum : std::int32_t { editorPreview = 1 }; }
namespace materialRenderInfo { enum : std::int32_t { fixedFlags = 0x400000C }; }
namespace shaderRenderInfo { enum : std::int32_t { transform = 4, bump = 16, alpha = 32 }; }

// ---- Render data and video posts

namespace renderDataParam { enum : std::int32_t {
    // from and to stand beside a mode of their own, frameMode, in which 0 is fromTo. The frame
    // rate here is separate from documentParam::frameRate, so the two can differ.
    param5002 = 5002, width = 5008, height = 5009, frameMode = 5016, from = 5017, to = 5018, frameRate = 5020,
    outputPath = 5041, saveImage = 5076, multipass = 5202,
}; }
namespace frameMode { enum : std::int32_t { fromTo = 0, current = 1, all = 2 }; }
namespace multipassObject { enum : std::int32_t { Zmultipass = 300001048, type = 1000, keptType = 12 }; }
namespace videoPostCall { enum : std::int32_t { frameSequence = 1, frame = 2, inner = 5 }; }
namespace renderBuffer { enum : std::int32_t { rgba = 1, postEffect = 111 }; }
namespace bufferInfo { enum : std::int32_t { width = 0, height = 1, channels = 3 }; }
namespace renderFlag { enum : std::int32_t { interactiveRegion = 0x10 }; }
namespace videoPostRenderInfo { enum : std::int32_t { motionMatrices = 64, motionGeometry = 128 }; }

// ---- Descriptions

namespace descKey { enum : std::int32_t {
    kindTag = 0, name = 1, shortName = 2, minimum = 5, maximum = 6, step = 9, animate = 10, unit = 12, choices = 14,
    hide = 15, defaultValue = 16, accept = 17, line = 18, parentId = 20, customGui = 21, columns = 22, floatSwitch = 24,
    open = 25, sliderMinimum = 27, sliderMaximum = 28, scaleHorizontally = 30, fitHorizontally = 33, linkSwitch = 50,
    // The codes for border and isButton are the same as treeSetting::border and
    // buttonSetting::button, so these settings keep one number in descriptions and in windows.
    logarithmic = 1000, logarithmic3 = 1129, border = fourCC("brdr"), isButton = fourCC("butt"), iconSize = fourCC("size"),
}; }
namespace descGroup { enum : std::int32_t { buttonsGroup = 802 }; }
namespace customGui { enum : std::int32_t {
    // The control is often the number of its data type, as with vector = 23 or checkBox =
    // 400006001, but not by rule. Mind the two similar names: CUSTOMGUI_BITMAPBUTTON is 1000479,
    // while bitmapButton is 1001053, the number of the data type.
    button = 8, separator = 11, number = 19, vector = 23, text = 130, CUSTOMGUI_DESCRIPTION = 1000469, guiTreeView = 1000475,
    filename = 1000478, CUSTOMGUI_BITMAPBUTTON = 1000479, intSlider = 1000490, bitmapButton = 1001053, shaderLink = 1001066,
    guiInExclude = 1009290, guiLinkBox = 1009415, guiHtmlView = 200000114, cycle = 200000180, cycleButtons = 200000255,
    inputLink = 300001044, checkBox = 400006001,
}; }

// ---- Plug-ins

namespace pluginFlag { enum : std::int32_t {
    // The flags are bits, but sceneHookFlags is the sum 2 + 4 and so contains the bit of
    // generator. A test for generator is therefore true for a scene hook too, and the low bits can
    // be read only when the kind of plug-in is known.
    commandEnabled = 0x40000000, notInPluginMenu = 0x10000000, hidden = 0x20000000, ownViewportTexture = 1, generator = 4,
    viewportAlpha = 16, materialFlag32 = 32, multipass = 8, renderEngine = 64, sceneHookFlags = 6,
}; }
namespace executionPriority { enum : std::int32_t { generatorPriority = 5000 }; }
namespace coreMessage { enum : std::int32_t {
    // timerTick is 0 and activeMaterial is negative, so a message number cannot be tested for
    // being set by comparing it with 0. lightRotated is 5, as is nodeMessage::MSG_UPDATE; code
    // that handles both sorts of message must keep them apart.
    timerTick = 0, activeMaterial = -1009, EVMSG_CHANGE = 604, imagesChanged = 112008, message1040060 = 1040060,
    highlightChanged = 200000073, documentRecalculated = fourCC("drcl"), editorMove = fourCC("edmv"),
    timeChanged = fourCC("tchg"), messageUpdc = fourCC("updc"), lightRotated = 5,
}; }
namespace coreValue { enum : std::int32_t { coreValue1 = fourCC("Mci1"), coreValue2 = fourCC("Mci2") }; }
namespace documentInfo { enum : std::int32_t { infoQuery1012 = 1012, infoRefresh1013 = 1013, infoRefresh1014 = 1014, infoPaste = 1015, infoCopy = 1016 }; }
namespace nodeMessage { enum : std::int32_t {
    MSG_UPDATE = 5, changed = 7, documentCloned = 11, parameterCheck = 17, MSG_DESCRIPTION_COMMAND = 18, parameterSet = 19,
    menuPrepare = 22, dataRequest = 23, descriptionInfo = 25, MSG_DESCRIPTION_GETBITMAP = 27, collectAssets = 112004,
    renameAsset = 112010, MSG_DOCUMENTINFO = 1001078, pollChange = 1001090, runScript = 1001184, previewPossible = 1011142,
    previewParameter = 1011143, message1011144 = 1011144, message1011145 = 1011145, message1011146 = 1011146,
    previewObjectInfo = 1011147, previewImage = 1011148, previewScene = 1011149, MSG_EXECUTE_EFFECTOR = 1018630,
    MSG_GET_MODATA = 1019522, pollVolume = 1028476, keepsMeshGeodex = 1050417, keepsMeshPackage = 1050418,
    keepsMeshOperator = 1059119, dropFolders = 200000040, message200000169 = 200000169, message431000094 = 431000094,
    // The same number as dropAnswer::dropAcceptedBelow, with nothing in common but the value. It
    // still fits a positive Int32.
    markMaterials = 0x40000004,
}; }
namespace pluginMessage { enum : std::int32_t {
    modulePriority = 0, initResources = 1, activityStart = 1000, activityEnd = 1001, commandLine = 1002,
    programEnds = 1001084, buildMenus = 1001188, moduleBroadcast = 1029499,
}; }
namespace hostLibrary { enum : std::int32_t {
    // particleLibrary has the same number as sceneHook::particleSystem, 1001428; one is used to
    // ask for a library, the other to find a hook.
    particleLibrary = 1001428, zipLibrary = 1011188, hairLibrary = 1018173, turbulenceLibrary = 1023830,
    connectLibrary = 1037965, fumeLibrary = 1054622, particlesLibrary = 1055351, instanceLibrary = 431000180,
}; }
namespace hostCommand { enum : std::int32_t {
    // createCamera equals objectType::camera, 5103: the command bears the number of the object it
    // makes.
    createCamera = 5103, renderToPictureViewer = 12099, quit = 12104, deleteObjects = 12109, removeDuplicateMaterials = 12211,
    openConsole = 12305, command430000731 = 430000731,
}; }
namespace hotkey { enum : std::int32_t { cameraMove = 13563, cameraScale = 13564 }; }
namespace python { enum : std::int32_t { pythonNode = 1026256, pythonCode = 1000 }; }
namespace machineInfo { enum : std::int32_t {
    // The answer to osKind is compared with operatingSystem, which names only 2 and 3; other
    // systems must fall into a default branch. processorCount is 2005, like
    // worldPreference::threadCount, but is a different question.
    osKind = 2000, osName = 2001, processorName = 2002, processorCount = 2005, computerName = 2007, processorSpeed = 2009,
    threadsPerCore = 2012, pluginList = 3000,
}; }
namespace operatingSystem { enum : std::int32_t { macOS = 2, linuxOS = 3 }; }
namespace runningCheck { enum : std::int32_t { externalRendering = 1, editorRendering = 2 }; }
namespace threadMode { enum : std::int32_t { asynchronous = 1 }; }
namespace threadPriority { enum : std::int32_t { lowestPriority = 1002 }; }
namespace fileFlag { enum : std::int32_t { copyFlag1 = 1, FILEDIALOG_IGNOREOPEN = 2, fileIdent = fourCC("temp") }; }
namespace hostFolder { enum : std::int32_t { preferencesFolder = 1, startupWriteFolder = 8 }; }
namespace worldData { enum : std::int32_t { pluginPreferences = 1029499, versionStamp = 1031195 }; }

// ---- Windows

namespace windowMessage { enum : std::int32_t {
    // The message decides how its container is read, as the small keys repeat: 7 is lost in
    // dragEntry and reason in drawEntry. Most messages are four-letter codes, while drag and
    // nodeOverLinkBox are plain numbers.
    action = fourCC("bACT"), input = fourCC("bIPN"), BFM_LOSTFOCUS = fourCC("bLFC"), gotFocus = fourCC("bGFC"),
    BFM_GETCURSORINFO = fourCC("cinf"), pointerLeft = fourCC("cirm"), splitMoved = fourCC("wChg"), drag = 10003, draw = fourCC("bDRW"),
    nodeOverLinkBox = 26, messageMciM = fourCC("MciM"), timer = fourCC("timr"),
}; }
namespace actionEntry { enum : std::int32_t {
    // The four-letter keys serve actions of all controls; the small keys 1 and 2 belong to lists
    // and must not be looked for elsewhere.
    gadgetId = fourCC("meid"), BFM_ACTION_VALUE = fourCC("meva"), inDrag = fourCC("medr"), BFM_ACTION_ESC = fourCC("aesc"),
    LV_SIMPLE_ITEM_ID = 1, listChecked = 2,
}; }
namespace linkEntry { enum : std::int32_t { node = 2, accepted = 3 }; }  // of nodeOverLinkBox; accepted: address of a Bool
namespace dragEntry { enum : std::int32_t { screenX = 3, screenY = 4, dropped = 5, lost = 7, cancelled = 10 }; }
namespace drawEntry { enum : std::int32_t { reason = 7 }; } // not 0: the area got or lost the keyboard
namespace inputEntry { enum : std::int32_t {
    // Read the device first: the channel means a button or the wheel for the mouse (mouseChannel)
    // and a key for the keyboard. The qualifier is a set of bits, so Shift with Ctrl arrives as 3;
    // test single bits instead of comparing the whole.
    BFM_INPUT_DEVICE = fourCC("ipdv"), BFM_INPUT_CHANNEL = fourCC("ipca"), BFM_INPUT_QUALIFIER = fourCC("ipqa"),
    BFM_INPUT_X = fourCC("ipvx"), BFM_INPUT_Y = fourCC("ipvy"), BFM_INPUT_VALUE = fourCC("ipva"),
    BFM_INPUT_DOUBLECLICK = fourCC("ipdb"),
}; }
namespace inputDevice { enum : std::int32_t { mouse = fourCC("mous"), keyboard = fourCC("keyb") }; }
namespace cursorAnswer { enum : std::int32_t {
    // Keys of the answer to BFM_GETCURSORINFO. The value under RESULT_CURSOR is one of the numbers
    // in pointer.
    RESULT_CURSOR = 1, RESULT_BUBBLEHELP = 2, RESULT_SUPPRESSBUBBLE = 3, RESULT_HELP1 = 10, RESULT_BUBBLEHELP_TITLE = 20,
}; }
namespace dialogType { enum : std::int32_t { dialogModal = 11, DLG_TYPE_ASYNC = 20, DLG_TYPE_ASYNC_POPUP_RESIZEABLE = 21 }; }
namespace groupBorder { enum : std::int32_t { groupBorder2 = 2, groupBorder6 = 6, groupBorder7 = 7 }; }
namespace groupFlag { enum : std::int32_t { groupFlag1000 = 0x1000, groupFlag4000 = 0x4000, BFV_GRIDGROUP_ALLOW_WEIGHTS = 0x10000 }; }
namespace layoutFlag { enum : std::int32_t {
    // The larger values contain the smaller ones: fitHeight is 3 and includes alignTop (1),
    // fitWidth is 24 and includes alignLeft (8), fillWidth is 24 + 32 and fillBoth adds 3 + 4 to
    // that. To ask for fitHeight, compare (flags & 3) == 3; a plain & is also true for alignTop
    // alone.
    alignTop = 1, fitHeight = 3, scaleHeight = 4, alignLeft = 8, fitWidth = 24, scaleWidth = 32, fillWidth = 56, fillBoth = 63,
}; }
namespace scrollFlag { enum : std::int32_t { scrollBoth = 4252 }; }
namespace textStyle { enum : std::int32_t { textMessages = 1, textSource = 7, textReadOnly = 272 }; }
namespace weightsEntry { enum : std::int32_t { count = 2000, first = 2001 }; }
namespace areaFlag { enum : std::int32_t { areaPlain = 4, areaCanvas = 9 }; }
namespace blit { enum : std::int32_t {
    // Bits to be joined: scaled with alpha is 1 | 256 = 257. blitPlain is 0 and has no effect
    // beside another flag.
    blitPlain = 0, blitScaled = 1, blit128 = 128, blitAlpha = 256, blit512 = 512, blitDimmed = 1024, blit8000 = 0x8000,
}; }
namespace areaBorder { enum : std::int32_t { borderCell = 3, borderOutline = 6, borderBox = 10 }; }
namespace areaFont { enum : std::int32_t { fontNormal = 1, fontBold = 2 }; }
namespace hostColor { enum : std::int32_t {
    colorTransparent = 999, colorBackground = 1000, colorEdit = 1001, colorText = 1003, colorTextActive = 1004,
    colorEdgeLight = 1006, colorEdgeDark = 1007, colorSelection = 1014, colorSelectedText = 1015, colorSuggestion = 1100,
    colorTreeSelected = 1157, colorTreeText = 1159,
}; }
namespace key { enum : std::int32_t {
    // The first six are 61696 plus the ASCII code: Backspace 8 gives 61704, Enter 13 gives 61709
    // and Delete 127 gives 61823. So Space arrives as 61728, and a comparison with 32 does not
    // find it.
    keyBackspace = 61704, keyTab = 61705, keyEnter = 61709, keyEscape = 61723, keySpace = 61728, keyDelete = 61823,
    keyUp = 61824, keyDown = 61825, keyLeft = 61826, keyRight = 61827, keyHome = 61830, keyEnd = 61831, keyF1 = 61856,
}; }
namespace lineStyle { enum : std::int32_t { lineSolid = 1, lineSecond = 2 }; }
namespace mouseChannel { enum : std::int32_t {
    // Buttons have two numberings: 1 to 3 as channels, 61440 to 61442 as codes. They keep the same
    // order, so a code is the channel plus 61439. The codes lie below the numbers in key and
    // cannot be mistaken for one.
    mouseLeft = 1, mouseRight = 2, mouseMiddle = 3, mouseWheel = 100, mouseCodeLeft = 61440, mouseCodeRight = 61441,
    mouseCodeMiddle = 61442,
}; }
namespace pointer { enum : std::int32_t {
    pointerNormal = 2, pointerDrag = 10, pointerCopy = 11, pointerEdgeX = 16, pointerEdgeY = 17, pointerCorner = 18,
    pointerPin = 19, pointerMove = 20, pointerControl = 21, pointerDrop = 40, pointerPick = 41,
}; }
namespace qualifier { enum : std::int32_t { qualifierShift = 1, qualifierCtrl = 2, qualifierAlt = 4 }; }
namespace checkState { enum : std::int32_t { checkOff = 1, checkOn = 3 }; }
namespace dropAnswer { enum : std::int32_t { dropNone = -1, dropRefused = 0, dropAccepted = 1, dropAcceptedBelow = 0x40000004 }; }
namespace listAction { enum : std::int32_t { listSelection = 101, listCheck = 102, listEnter = 103, LV_SIMPLE_DOUBLECLICK = 104 }; }
namespace listColumn { enum : std::int32_t {
    // bmp is written as a number because it has three letters, which fourCC does not accept. This
    // line names columns, while the next one gives the kinds a column can have.
    bmp = 0x626d70, chck = fourCC("chck"), icon = fourCC("icon"), name = fourCC("name"),
    LV_COLUMN_BMP = 1, LV_COLUMN_TEXT = 2, LV_COLUMN_USERSPACE = 3, listColumnCheck = 4,
}; }
namespace selectMode { enum : std::int32_t { selectNew = 0, selectAdd = 1, selectRemove = 2 }; }
namespace treeColumn { enum : std::int32_t { treeColumnHost = 1, treeColumnCheck = fourCC("cboX"), treeColumnDrawn = fourCC("user"), treeColumnTree = fourCC("ustr") }; }
namespace treeSetting { enum : std::int32_t {
    border = fourCC("brdr"), alternatingRows = fourCC("tvab"), fixedLayout = fourCC("tvfl"), header = fourCC("tvhh"),
    movableColumns = fourCC("tvmc"), resizableHeader = fourCC("tvrh"), noau = fourCC("noau"), rsiz = fourCC("rsiz"),
    tvck = fourCC("tvck"), tvhl = fourCC("tvhl"), tver = fourCC("tver"),
}; }
namespace buttonSetting { enum : std::int32_t { button = fourCC("butt"), noBorder = fourCC("nbrd"), toggle = fourCC("togg"), toolTip = fourCC("ttip") }; }
namespace descriptionGuiSetting { enum : std::int32_t { DESCRIPTION_ALLOWFOLDING = fourCC("fldg"), DESCRIPTION_OBJECTSNOTINDOC = fourCC("onid") }; }
namespace menuEntry { enum : std::int32_t { menuSeparator = 2, menuCommand = 3, menuTitle = 4, menuSub = 5 }; }
namespace popup { enum : std::int32_t { popupTitle = 1, POPUP_ADJUSTWIDTH = 8, POPUP_LEFT = 64, POPUP_EXECUTECOMMANDS = 128 }; }
namespace mousePosition { enum : std::int32_t { MOUSEPOS = -2147483647 }; }

// ---- Bitmaps

namespace colorMode { enum : std::int32_t { RGB8 = 4, ARGB8 = 5, RGBFloat = 36, ARGBFloat = 37 }; }
namespace fileFormat { enum : std::int32_t {
    // The numbers have gaps and follow no order, so formats must be compared by name. PSD and PSB
    // are separate, and code meant for both has to ask for both.
    FILTER_TIF = 1100, FILTER_TGA = 1101, FILTER_JPG = 1104, FILTER_PSD = 1106, FILTER_PSB = 1111, FILTER_EXR = 1016606,
    FILTER_PNG = 1023671,
}; }
namespace imageResult { enum : std::int32_t { outOfMemory = -3, failed = -1, IMAGERESULT_OK = 1 }; }
namespace layerParam { enum : std::int32_t { layerSaved = 1001, MPBTYPE_NAME = 1006, MPBTYPE_USERID = 1008, MPBTYPE_USERSUBID = 1009 }; }
namespace saveFlag { enum : std::int32_t { SAVEBIT_ALPHA = 1, SAVEBIT_MULTILAYER = 2, SAVEBIT_16BITCHANNELS = 8, SAVEBIT_32BITCHANNELS = 256 }; }
namespace writeFlag { enum : std::int32_t { setPixelFlag30 = 1 << 30 }; }

// ---- Views

namespace constraint { enum : std::int32_t { linear = 0 }; }
namespace drawFlag { enum : std::int32_t {
    // Sets of bits that overlap: redrawExportStart is redrawAll plus 2, and redrawExportStep adds
    // 0x400 to that. redrawInDrag and redrawLive do not contain redrawAll, though each shares
    // other bits with the export values. Compare whole values to tell them apart.
    redrawInDrag = 0x3402, redrawAll = 0x8000, redrawExportStart = 0x8002, redrawExportStep = 0x8402, redrawLive = 0x402002,
}; }
namespace drawResult { enum : std::int32_t { done = 1, skip = 2 }; }
namespace handleSize { enum : std::int32_t { big = 3 }; }
namespace meshFlag { enum : std::int32_t { meshFlags = 1073742336 }; }
namespace objectPass { enum : std::int32_t { objectPass = 0, handlePass = 2, highlightPass = 3 }; }
namespace hookPass { enum : std::int32_t { passImage = 1, passHighlight = 4, passInvertedHighlight = 8 }; }
namespace pickFlag { enum : std::int32_t { pickSelect = 9, pickDrop = 21 }; }
namespace textureAlphaMode { enum : std::int32_t { textureAlpha = 10 }; }
namespace viewColor { enum : std::int32_t { handleColor = 12, highlightHandleColor = 47 }; }
namespace viewParam { enum : std::int32_t { borderTint = 1066, sceneCamera = 1100 }; }

// ---- MoGraph and particles

namespace moChannel { enum : std::int32_t {
    // Only the first value is written out; the rest count up from it, so moColor is 40000001 and
    // moFalloffWeight 40000011. The order is therefore part of the contract with the host: a name
    // put in or taken out in the middle shifts all later channels.
    moMatrix = 40000000, moColor, moSize, moUVW, moFlags, moWeight, moClone, moTime, moLastMatrix, moStartMatrix,
    moAltIndex, moFalloffWeight,
}; }
namespace cloneFlag { enum : std::int32_t { cloneOn = 1, cloneHidden = 2, cloneWritten = 17 }; }
namespace particleFlag { enum : std::int32_t { particleVisible = 1, particleAlive = 2 }; }

// clang-format on
