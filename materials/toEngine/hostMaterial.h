// Materials that are not the module's own.
#pragma once

#include "materials/matManager.h"

void convertStandardMaterial(MatManager& manager, BaseMaterial* material, MatRecord& record); // the host's
void convertForeignMaterial(MatManager& manager, BaseMaterial* material, MatRecord& record);  // of other renderers

constexpr Float kGlassRoughness = 0.2;     // in the engine, of what is wholly frosted in the host
constexpr Float kLayerGamma = 1;           // of images in reflections, where there are several
constexpr Float kLargestFresnelIndex = 8;  // of a reflection, where its texture is white
Bool isDiffuseLayer(Int32 reflectionType); // of the host's standard material; the others shine
Float getReflectionIndex(const BaseMaterial& material, Int32 layer); // of one that stands alone; below 0: of none
Int32 getReliefDetail(); // of displacement: the size of baked images, as a power of 2
Float getImageGamma(const BaseShader& bitmap, Int32 linearWorkflow); // of the host's bitmap shader

// The host's filter shader, as the engine's colour correction counts.
struct HostFilter {
    explicit HostFilter(const BaseShader& shader);
    Float brightness, hue, saturation, contrast, gamma;
};
Float getFresnelSkew(const BaseShader* shader); // of the engine's falloff
