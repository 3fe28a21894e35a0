// The tables of the module's tags: what the host shows of them, and the engine nodes that they fill.
#pragma once

#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/node.h"

namespace nodes {

namespace tags {

extern const Node camera;                             // for each type of camera the engine has a node of its own
extern const Node cameraImager, cameraPostProcessing; // the same tag, over the document's own settings
extern const Node light;                              // the emission of an area or spot light
extern const Node pointLight, spotLight;              // the same tag on other lights
extern const Node daylight, environment, object;

} // namespace tags

// clang-format off
namespace cameraTagParam { enum : std::int32_t {
    autoFocus = 1419, nearClip = 1420, imagerOn = 1423, exposure = 1424, fStop, iso, response = 1428,
    orthographic = 1445, help = 1447, blurOn, shutter, lensShift, shutterAlignment, shutterOffset, keepWindow,
    apertureRatio = 1457, bakingGroupId = 1461, bakingPosition = 1467, farClip = 1473, lutFile = 1478, cameraStands, lutStrength,
    denoise = 1482, lutPreset = 1489, lutPresetFile, apertureShape = 1515, postOn = 1520, stereoMode = 1529,
    stereoOutput, lowestCorner, regionSize, scriptCategory = 1540, script, focalLength, blurMode = 1554, aperture = 1412,
    apertureTexture = 1507, focalDepth = 1418, cameraType = 1439,

    lensGroup = 1437, bakingGroup = 1701, stereoGroup = 1703, bakingCubeGroup = 1704, bakingSpaceGroup = 1706,
    scriptGroup = 1708, editCode = 1710, compile, compileAndReset, oslGroup, oslInputGroup = 1715, lutGroup,
    imagerGroup = 1718, reloadLuts, postGroup = 1721, nodeEditor = 1740,
}; }
namespace environmentTagParam { enum : std::int32_t {
    texture = 1150, power, offsetX = 1154, offsetY, medium = 1157, secondPlace = 1162, occlusion, placeGroup, occlusionGroup,
    greySky = 1167, imageSky, help, nodeEditor, makeMedium,
}; }
namespace daylightTagParam { enum : std::int32_t {
    modelVersion = 988, power = 1231, model = 1233, mixTexture = 1237, medium = 1240, mediumThickness,
    secondPlace = 1245, groundColor, groundBlend = 1248, kind, useMedium = 1260, modelGroup = 1262, help = 1264,
    nodeEditor, makeMedium, placeGroup,
    daylight = 0, planetary = 1, ownModel = 1, // choices
}; }
namespace lightTagParam { enum : std::int32_t {
    power = 1151, temperature, distribution = 1154, texture, rotation, opacity = 1158, emissionType, useHostColor, enabled,
    visibility, cameraVisible, shadowVisible, emitter = 1166, pointTexture = 1173, medium = 1176, usePrimitives = 1183,
    blackBodyGroup = 1189, primitiveGroup, defaultPreset, iesPreset, help = 1194, nodeEditor, visibilityGroup,
    emissionGroup, pointGroup = 1199, spotGroup,
}; }
namespace cameraKind { enum : std::int32_t { thinLens, panoramic, baking, osl, oslBaking, universal }; }
namespace apertureShape { enum : std::int32_t { circular = 1, polygonal, notched, custom }; }
// clang-format on

} // namespace nodes
