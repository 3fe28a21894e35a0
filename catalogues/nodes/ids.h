// Parameters, elements and choices that code names beside the tables.
#pragma once

#include "c4d.h"

namespace nodes {

// clang-format off

namespace imageTexture { enum : Int32 {
    cachedName = 992, cachedPath = 993, reload = 1004, fileText = 1100, powerLink = 1101, gamma, invert = 1104, type = 1105,
    file = 1108, power = 1109, transformLink = 1110, projectionLink, borderU = 1112, compression = 1116, colorSpace = 1118,
    ocioLabel = 1119, ocioName = 1120, borderV = 1122,
    reloadButton = 1124, openFile = 1125, fitTransform = 1128, imageGroup = 1131, detectFrames = 1134, openFolder = 1136,
    compressionButton = 1137, colorSpaceGroup = 1140, ocioButton = 1142, reloadDone = 3000,
    firstFrame = 2000, lastFrame = 2001, extraPasses = 2003, timing = 2004, rangeStart = 2006, rangeEnd = 2007,
    timingRange = 2, ocio = 1000,
}; }
namespace bakingTexture { enum : Int32 { texture = 1400 }; } // and of the reference to a shader
namespace imageTiles { enum : Int32 {
    fileText = 1100, columns = 1114, rows, pattern, start, list = 1119, colorSpace = 1123, ocioLabel, ocioName,
    reloadButton = 1127, patternButton, listButton, imageGroup = 1142, colorSpaceGroup, ocioButton = 1145,
}; }
namespace floatTexture { enum : Int32 { value = 1080 }; }
namespace rgbSpectrum { enum : Int32 { color = 1200 }; }
namespace transformNode { enum : Int32 {
    type = 1264, order, rotationX, rotationY, rotationZ, scaleX, scaleY, scaleZ, translationX,
    translationY, translationZ, scaleLock, ratioXY, ratioXZ,
    rotationGroup = 1279, scaleGroup, translationGroup, resetButton,
    flat = 0, rotationOnly, scaleOnly, full, asValue, // types
}; }
namespace projectionNode { enum : Int32 {
    compatibility = 988, kind = 1360, space, order = 1363, placementGroup, transformLink, transformType = 1367,
    rotationX = 1369, rotationY, rotationZ, scaleX, scaleY, scaleZ, translationX, translationY, translationZ,
    reference = 1387, uvSet, scaleLock, textureLink, result = 1908,
    distorted = 1909, distortedEnd = 1917, // nine numbers, of which two start with 1
    distortedScaleX = 1913, distortedScaleY, distortedRotation = 1918, distortedScale, distortedTranslation,
    scriptGroup = 1921, oslGroup, spaceGroup = 1925, kindGroup, transformGroup = 1928, rotationGroup = 1930, scaleGroup,
    translationGroup, extraGroup, mainGroup = 1935, scriptCategory, scriptPreset, distortedGroup,
    editCode = 1948, compile, resetButton,
}; }
namespace projectionKind { enum : Int32 {
    box, cylindrical, meshUv, perspective, spherical, xyzToUvw, triplanarUv, oslProjection, oslDelayed, colorToUvw,
    distortedUv, matcap, samplePosition, instancePosition,
}; }
namespace triplanar { enum : Int32 { singleTexture = 1139, faces = 1140 }; }
namespace textureMix { enum : Int32 { amountLink = 1130, first, second, amount }; }
namespace cosineMix { enum : Int32 { amountLink = 1060, first, second, amount }; }
namespace twoTextures { enum : Int32 { first = 1140, second }; } // that are multiplied, added or subtracted
namespace clampTexture { enum : Int32 { inputLink = 1040, minimumLink, maximumLink, input, minimum, maximum }; }
namespace invertTexture { enum : Int32 { texture = 1110 }; }
namespace channelNodes { enum : Int32 { mapped = 1200, picked = 1200, inverted = 1220, red = 1230 }; } // their inputs
namespace nodeGraphTexture { enum : Int32 { texture = 1100 }; }
namespace randomColor { enum : Int32 { seed = 1500 }; }
namespace colorCorrection { enum : Int32 {
    texture = 1050, gamma = 1055, brightness = 1057, hue, saturation, contrast,
}; }
namespace falloffMap { enum : Int32 { skew = 1162 }; }
namespace displacement { enum : Int32 { texture = 2050, detail, height, oldHeight, middle }; }
namespace absorptionMedium { enum : Int32 { absorption = 2000, density }; }
namespace scatteringMedium { enum : Int32 {
    absorption = 2020, scattering, phase, density = 2024, stepLength = 2027, shadowStep, lockSteps,
}; }
namespace volumeMedium { enum : Int32 {
    absorption = 2320, density = 2322, scattering = 2324, emission = 2327, emissionRamp, step, shadowStep, lockSteps,
    displacement, oslButton = 2337,
}; }
namespace randomWalk { enum : Int32 { density = 2350, albedo = 2352, radiusLink = 2353, step = 2356, shadowStep, lockSteps }; }
namespace blackBody { enum : Int32 {
    temperature = 2020, power, normalize, distribution, texture, sampling = 2026, surfaceBrightness,
    visibleInDiffuse, lightPass, areaButton = 2042, iesButton,
}; }
namespace textureEmission { enum : Int32 {
    texture = 2170, power, distribution, sampling = 2174, surfaceBrightness = 2175,
    visibleInDiffuse = 2177, visibleInSpecular = 2178, doubleSided = 2180, castShadow = 2181, areaButton = 2184, iesButton,
}; }
namespace hostNoise { enum : Int32 { scale = 2006, scaleVector, transformLink }; }
namespace customTexture { enum : Int32 {
    kind = 1200, firstArgument = 1206, secondArgument, transformLink = 1209, projectionLink, binaryOperation = 1234,
    placementButton = 1250,
    mathBinary = 6, divideOperation = 3, // choices
}; }
namespace roundEdges { enum : Int32 { radius = 2600 }; }
namespace universalMaterial { enum : Int32 {
    preview = 1203, kind = 2509,
    albedoColor = 2515, albedoLink = 2517, albedo, albedoMix,
    specularColor = 2522, specular, specularLink, specularMix,
    reflectionColor, reflection, reflectionLink, reflectionMix,
    roughnessColor = 2531, roughness, roughnessLink, roughnessMix,
    filmWidthLink, filmWidthColor, filmWidth, filmIor, bumpLink, normalLink = 2542,
    opacityLink = 2545, opacityColor, opacity, opacityMix, dielectricIor = 2551, dispersion,
    transmissionColor = 2554, transmissionLink, transmission, emissionLink, matte, smooth, mediumLink, fakeShadows = 2562,
    albedoOn, filmOn = 2567, opacityOn = 2571, iorOn = 2573, displacementLink = 2580, roundEdgeRadius, roundEdgesLink, affectAlpha,
    brdf = 2585, metallicOn, metallicLink, redIor, redExtinction, anisotropy, rotationLink, diffuseRamp = 2593, specularRamp, outlineLink,
    sheenLink = 2605, reflectionMode, greenIor, greenExtinction, blueIor, blueExtinction, sheenRoughness,
    metallic = 2613, coatingLink = 2615, coatingRoughness, iorMapLink = 2619, coating, coatingRoughnessLink,
    coatingBumpLink, coatingNormalLink, sheen, sheenRoughnessLink, sheenBumpLink, sheenNormalLink, layerOn = 2629, layerLink,
    roundEdgesOn, transmissionType, albedoGroup = 2642, metallicGroup = 2644, filmGroup = 2648, iorGroup = 2653,
    edgeTint = 2639, edgeTintLink, addDiffuseRamp = 2679, addSpecularRamp, previewGroup = 2693, helpButton = 2696, editorButton, plainTexture = 2700,
    rgbIor = 2, ward = 3, lastBrdf = 7, // choices
}; }
namespace standardSurface { enum : Int32 {
    preview = 1203, baseWeight = 2515, baseColor = 2517, baseColorLink, opacityLink = 2592, previewGroup = 2700, editorButton = 2725,
}; }
namespace hairMaterial { enum : Int32 { preview = 2629, editorButton = 2664 }; }
namespace mixMaterial { enum : Int32 {
    amountLink = 1270, first, second, preview = 1275, displacement, amount, customAov, customAovChannel,
    displacementOn = 1287, editorButton = 1292,
}; }
namespace blendMaterial { enum : Int32 { // of the composite and the layered material
    layered = 1199, count, hostFirst, hostSecond, preview, displacement, customAov, customAovChannel,
    firstOn = 1280, firstPart = 1300, firstStored = 1320, firstMask = 1340, // each mask is followed by its number
    firstPartButton = 1422, displacementOn = 2301, displacementGroup = 2305, aovGroup, firstGroup = 2310,
    firstInnerGroup = 2324, firstMaskGroup = 2336, firstMaskButton = 2348, displacementButton = 2360, editorButton,
    helpButton = 2366,
    most = 12,
}; }
namespace clippingMaterial { enum : Int32 { material = 1202 }; }
namespace gradientNode { enum : Int32 {
    inputLink = 1130, knots, startLink = 1133, startColor, endLink, endColor, inputsOn = 1138, firstKnotLink = 1141,
    interpolation = 1301, linearButton = 3001, sphericalButton, inputsGroup = 3004,
    volumeInterpolation = 1138, volumeMaximum, // of the volume gradient
}; }
namespace sineWave { enum : Int32 { kind = 1261, transformLink, projectionLink, saw = 2 }; }
namespace compositeTexture { enum : Int32 {
    count = 1900, clamp = 1902, firstLayer = 2000, layersGroup = 3000, addButton = 3004, removeButton,
    firstLayerGroup = 4000,
}; }
namespace displacementMixer { enum : Int32 {
    firstSeparator = 1800, count = 2000, firstWeightLink = 2100, firstLink = 2200, firstWeight = 2300,
    layersGroup = 2999, firstGroup, firstButton = 3100,
    most = 100,
}; }
namespace aovNode { enum : Int32 { // an output made of render passes
    inputCount = 1800, passId = 1808, passName, layerInput = 1821, layerMask, layerInvert = 1824, layerScale,
    layerBlendMode = 1828, outputKind = 1900, firstInput = 1904, mixerGroup = 5024,
}; }
namespace renderAovParam { enum : Int32 {
    name = 900, enabled = 994, type, typeName = 1101, category, showOptions, texture = 1812, alphaTexture = 1816,
    cryptomatteType = 1821, lightId, typeButton, optionsButton, includeEnvironment = 3325, index = 3390, visibleAfter,
    zDepthMax, uvMax, maxSpeed, aoDistance, alphaShadows, environmentDepth, enableShading, bump, backfaces,
}; }
namespace subMaterial { enum : Int32 {
    preview = 1203, kind = 1400, brdf = 1405,
    albedoLink, specularLink, roughnessLink, reflectionLink, metallicLink, emissionLink, mediumLink, opacityLink, bumpLink,
    transmissionLink, filmWidthLink, rotationLink, normalLink, sheenLink, coatingLink = 1422, sheenRoughnessLink,
    coatingRoughnessLink, displacementLink, ior, redIor, redExtinction, filmIor, anisotropy, fakeShadows, dispersion, smooth,
    affectAlpha, matte, roundEdgeRadius, albedoColor, specular, roughness, reflection, metallic, rotation, opacity,
    sheen = 1445, coating = 1448, greenIor = 1453, greenExtinction, blueIor, blueExtinction, reflectionMode, sheenRoughness,
    diffuseRamp = 1460, specularRamp, outlineLink, coatingRoughness = 1464, iorMapLink = 1466, sheenBumpLink, sheenNormalLink,
    coatingBumpLink, coatingNormalLink, metallicOn = 1473, roughnessOn, opacityOn = 1483, layerOn = 1489, roundEdgesOn = 1491,
    roundEdgesLink = 1502, layerLink = 1504, transmissionType = 1506, edgeTint = 1510, edgeTintLink,
    albedoGroup = 2311, metallicGroup = 2317, roughnessRow = 2323, filmGroup = 2348,
    addDiffuseRamp = 1546, addSpecularRamp, editorButton = 2358,
    buttonOffset = 109, // from a link to its button
}; }
namespace materialLayer { enum : Int32 {
    kind = 1191, count, diffuseLink = 1406, specularLink, roughnessLink, opacityLink = 1413, bumpLink,
    normalLink = 1418, ior = 1426, diffuse = 1437,
    specular, roughness, opacity = 1443, iorMapLink = 1466, brdf = 2002, firstLayer = 2050, layersGroup = 2059, addButton = 2061, removeButton,
}; }

// The types of the universal material, of a material inside another, and of its layers.
namespace materialKind { enum : Int32 { diffuse = 2510, glossy, diffuse2, specular, metallic, toon, universal }; }
namespace subMaterialKind { enum : Int32 {
    subDiffuse = 1, subGlossy = 2, subSpecular = 4, subMetallic = 8, subToon = 16, subUniversal = 32,
}; }
namespace layerKind { enum : Int32 {
    diffuseLayer = 1, layerGroup = 2, metallicLayer = 4, sheenLayer = 8, specularLayer = 16,
}; }

// clang-format on

} // namespace nodes
