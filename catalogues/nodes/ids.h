// Parameters and choices that code names beside the tables.
#pragma once

#include "c4d/types.h"

namespace nodes {

// The types of the universal material.
namespace materialKind {
enum : Int32 { diffuse = 2510, glossy, diffuse2, specular, metallic, toon, universal };
}
// ... and of the material inside another.
namespace subMaterialKind {
enum : Int32 { subDiffuse = 1, subGlossy = 2, subSpecular = 4, subMetallic = 8, subToon = 16, subUniversal = 32 };
}
namespace layerKind {
enum : Int32 { diffuseLayer = 1, layerGroup = 2, metallicLayer = 4, sheenLayer = 8, specularLayer = 16 };
}
namespace renderAovParam {
enum : Int32 { enabled = 994, type = 995 };
}

} // namespace nodes
