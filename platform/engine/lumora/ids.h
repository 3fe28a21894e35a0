// Numbers of the engine: node types, pins and attributes from their lists, and the values that travel as plain numbers.
#pragma once

#include <cstdint>

namespace Lumora {

// New types go into nodeTypes.def, not here: a NODE line there becomes an enumerator with the
// number written in it. Moving lines about therefore changes no value, and the further arguments
// fall into `...` and are dropped here.
enum class NodeType : std::int32_t {
// Has to be defined before the include and removed after it, so that other code can include the
// same list with a NODE of its own.
#define NODE(number, name, ...) name = number,
#include "nodeTypes.def"
#undef NODE
};

enum class Pin : std::int32_t {
    // 0, as the first enumerator without a number; a list line numbered 0 would become a second
    // name for it.
    none,
#define PIN(number, name, ...) name = number,
#include "pins.def"
#undef PIN
};

enum class Attribute : std::int32_t {
    none,
#define ATTRIBUTE(number, name, ...) name = number,
#include "attributes.def"
#undef ATTRIBUTE
};

// What a pin takes. A graph's link nodes have the type 20000 + pin type as input and 30000 + pin type as output.
enum class PinType : std::int32_t {
    none = 0,
    boolean = 1,
    real = 2,
    integer = 3,
    texture = 5,
    material = 7,
    camera = 8,
    environment = 9,
    geometry = 12,
    medium = 13,
    choice = 16,
    renderTarget = 19,
    projection = 21,
    text = 23,
    other = 100, // nodes that no graph takes in or hands out
};

// ApiInfo::lumoraVersion() returns the same number from a literal of its own, so a change here has
// to be made there too.
constexpr std::int32_t kVersion = 12000007;

namespace renderPass {
// A plain enum converts to std::int32_t without a cast, as the pass arguments of the interface
// need; the namespace keeps its names apart from those of the other lists.
enum : std::int32_t {
    beauty = 0,
    emitters = 1,
    environment = 2,
    diffuse = 3,
    diffuseDirect = 4,
    diffuseIndirect = 5,
    diffuseFilter = 6,
    reflection = 7,
    reflectionDirect = 8,
    reflectionIndirect = 9,
    reflectionFilter = 10,
    refraction = 11,
    refractionFilter = 12,
    transmission = 13,
    transmissionFilter = 14,
    subsurfaceScattering = 15,
    postProcessing = 16,
    layerShadows = 17,
    layerBlackShadows = 18,
    layerReflections = 20,
    ambientLight = 21,
    sunLight = 22,
    // Light id n has the pass lightPass1 + n - 1: id 3 gives 25, id 8 gives 30, just below
    // `noise`.
    lightPass1 = 23, // to 30, one for each light id
    noise = 31,
    shadow = 32,
    irradiance = 33,
    lightDirection = 34,
    volume = 35,
    volumeMask = 36,
    volumeEmission = 37,
    volumeZDepthFront = 38,
    volumeZDepthBack = 39,
    denoisedBeauty = 43,
    denoisedDiffuseDirect = 44,
    denoisedDiffuseIndirect = 45,
    denoisedReflectionDirect = 46,
    denoisedReflectionIndirect = 47,
    denoisedRemainder = 49,
    ambientLightDirect = 54,
    ambientLightIndirect = 55,
    sunLightDirect = 56,
    sunLightIndirect = 57,
    // The same step by light id: id 3 has its direct part at 60 and its indirect part at 68.
    lightPass1Direct = 58,   // to 65
    lightPass1Indirect = 66, // to 73
    denoisedVolume = 74,
    denoisedVolumeEmission = 75,
    denoisedEmission = 76,
    customAov1 = 501, // to 520
    // Shares 1000 with normalGeometric, so the test firstInfo <= pass < endOfInfo takes in the
    // first info pass and the global textures up to 1120, but no crypto pass.
    firstInfo = 1000, // info passes count their samples by themselves
    normalGeometric = 1000,
    normalShading = 1001,
    position = 1002,
    zDepth = 1003,
    materialId = 1004,
    uvCoordinates = 1005,
    textureTangent = 1006,
    wireframe = 1007,
    normalSmooth = 1008,
    objectId = 1009,
    ambientOcclusion = 1010,
    motionVector = 1011,
    renderLayerId = 1012,
    renderLayerMask = 1013,
    lightPassId = 1014,
    normalTangent = 1015,
    opacity = 1016,
    bakingGroupId = 1017,
    roughness = 1018,
    indexOfRefraction = 1019,
    diffuseFilterInfo = 1020,
    reflectionFilterInfo = 1021,
    refractionFilterInfo = 1022,
    transmissionFilterInfo = 1023,
    objectLayerColor = 1024,
    globalTexture1 = 1101, // to 1120
    endOfInfo = 2000,
    cryptoMaterialNodeName = 2001,
    cryptoMaterialPinName = 2002,
    cryptoObjectNodeName = 2003,
    cryptoObjectNode = 2004,
    cryptoInstance = 2005,
    cryptoMaterialNode = 2006,
    cryptoObjectPinName = 2007,
    cryptoGeometryNodeName = 2008,
    cryptoRenderLayer = 2009,
    cryptoUserInstanceId = 2010,
    aovOutput0 = 10000, // + input of the AOV output group
};
}

namespace graphType {
enum : std::int32_t { standard = 1 };
}
namespace animationType {
enum : std::int32_t { standard = 3 };
}
namespace resultState {
enum : std::int32_t { idle = 0, rendering = 1, paused = 2, finished = 3 };
}
namespace bufferType {
enum : std::int32_t { bytes = 0, floats = 1 };
}
namespace imageType {
// Not the numbers of bufferType: floats are 2 here and 1 there, so one cannot be passed on as the
// other.
enum : std::int32_t { rgbaBytes = 0, rgbaFloats = 2 };
}
namespace namedColorSpace {
enum : std::int32_t { nonColor = 0, sRgb = 1, linearSRgb = 2, aces20651 = 3, acesCg = 4, ocio = 1000 };
}
namespace curveType {
enum : std::int32_t { colorSpace = 0, view = 1 };
}
namespace premultipliedAlpha {
enum : std::int32_t { none = 0, linearized = 1, encoded = 2 };
}
namespace saveFormat {
enum : std::int32_t { png8 = 0, png16 = 1, exr16 = 2, exr32 = 3 };
}
namespace exrCompression {
// Counts on from 1, so rle is 2 and dwab is 10; each lies one above the OpenEXR library's own
// number for the same method.
enum : std::int32_t { none = 1, rle, zips, zip, piz, pxr24, b44, b44a, dwaa, dwab };
}
namespace previewType {
enum : std::int32_t { texture = 1, material = 2 };
}
namespace hitKind {
enum : std::int32_t { geometry = 0, hair = 2, volume = 6 };
}
namespace slaveState {
// 6 has no name here, so a switch over the states needs a default branch.
enum : std::int32_t {
    unknown = 0,
    wrongVersion = 1,
    free = 2,
    boundElsewhere = 3,
    authenticating = 4,
    running = 5,
    crashed = 7
};
}
namespace renderPriority {
enum : std::int32_t { low = 0, medium = 1, high = 2 };
}
namespace compileResult {
enum : std::int32_t { requested = 0, compiled = 1, failed = 2 };
}

} // namespace Lumora
