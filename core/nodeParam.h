// Parameters of the module's own materials, shaders, objects and tags that code outside their classes names.
#pragma once

#include "c4d/ids.h"

// clang-format off

// ---- Shaders
namespace imageTextureParam { enum : std::int32_t {
    resolvedFor = 992, resolvedPath = 993,  // the file name that was looked up last, and what it led to
    file = 1100, gamma = 1102, fileChooser = 1108, projection = 1111, imageType = 1116,
}; }
namespace floatTextureParam { enum : std::int32_t { value = 1080 }; }
namespace rgbSpectrumParam { enum : std::int32_t { color = 1200 }; }
namespace textureProjectionParam { enum : std::int32_t {
    kind = 1360, space = 1361, rotationX = 1369, rotationY, rotationZ, scaleX, scaleY, scaleZ, moveX, moveY, moveZ,
    spherical = 4, // a kind
}; }
namespace scatteringMediumParam { enum : std::int32_t { absorption = 2020, scattering = 2021, density = 2024, stepLength = 2027 }; }

// ---- Materials
namespace lumoraMaterialParam { enum : std::int32_t {
    kind = 2509, albedo = 2515, reflection = 2527, roughness = 2532, opacityLink = 2545, specular = 2554, opacityOn = 2571, metallic = 2613,
    plainTexture = 2700,
}; }
namespace mixMaterialParam { enum : std::int32_t { amountLink = 1270, first = 1271, second = 1272 }; }
namespace blendMaterialParam { enum : std::int32_t { layered = 1199 }; }
namespace clippingMaterialParam { enum : std::int32_t { material = 1202 }; }

// ---- Tags
namespace cameraTagParam { enum : std::int32_t { focalDepth = 1418, cameraType = 1439 }; }
namespace environmentTagParam { enum : std::int32_t { texture = 1150 }; }
namespace daylightTagParam { enum : std::int32_t { planetary = 1249 }; }
namespace lightTagParam { enum : std::int32_t {
    power = 1151, texture = 1154, distribution = 1155, noDistribution = 1160, emitter = 1166, medium = 1176,
}; }

// ---- Objects
namespace scatterParam { enum : std::int32_t { surface = 10000 }; }
namespace volumeParam { enum : std::int32_t { voxelDisplay = 10008, kind = 10031, generator = 1, vdbFile, distanceField }; }
namespace geodexParam { enum : std::int32_t { operation = 1179, shape = 1914 }; }

// clang-format on
