// The tables of the module's tags: what the host shows of them, and the engine nodes that they fill.
#pragma once

#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/node.h"

namespace nodes {

namespace tags {

extern const Node camera;                             // for each type of camera the engine has a node of its own
extern const Node cameraImager, cameraPostProcessing; // the same tag, over the document's own settings

} // namespace tags

// clang-format off
namespace cameraTagParam { enum : std::int32_t {
    autoFocus = 1419, nearClip = 1420, imagerOn = 1423, exposure = 1424, fStop, iso, response = 1428,
    orthographic = 1445, help = 1447, blurOn, shutter, lensShift, shutterAlignment, shutterOffset, keepWindow,
    apertureRatio = 1457, bakingPosition = 1467, farClip = 1473, lutFile = 1478, cameraStands, lutStrength,
    denoise = 1482, lutPreset = 1489, lutPresetFile, apertureShape = 1515, postOn = 1520, stereoMode = 1529,
    stereoOutput, scriptCategory = 1540, script, focalLength, blurMode = 1554, aperture = 1412,
    apertureTexture = 1507, focalDepth = 1418, cameraType = 1439,

    lensGroup = 1437, bakingGroup = 1701, stereoGroup = 1703, bakingCubeGroup = 1704, bakingSpaceGroup = 1706,
    scriptGroup = 1708, editCode = 1710, compile, compileAndReset, oslGroup, oslInputGroup = 1715, lutGroup,
    imagerGroup = 1718, reloadLuts, postGroup = 1721, nodeEditor = 1740, hiddenGroup,
}; }
namespace environmentTagParam { enum : std::int32_t { texture = 1150 }; }
namespace daylightTagParam { enum : std::int32_t { planetary = 1249 }; }
namespace lightTagParam { enum : std::int32_t {
    power = 1151, texture = 1154, distribution = 1155, noDistribution = 1160, emitter = 1166, medium = 1176,
}; }
namespace cameraKind { enum : std::int32_t { thinLens, panoramic, baking, osl, oslBaking, universal }; }
namespace apertureShape { enum : std::int32_t { circular = 1, polygonal, notched, custom }; }
// clang-format on

} // namespace nodes
