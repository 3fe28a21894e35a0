#include "plugins/materials/shadedMaterial.h"

#include "core/engine/engineOwner.h"

#include <cmath>

namespace {

constexpr Float kDiffuseExponent = 2;

void diffuseLight(VolumeData* sample, SampleLights* lights, void*) {
    lights->diffuse = lights->specular = {};
    for (SampleLight& light : lights->lights) {
        const Float cosine = Dot(sample->normal, light.direction);
        if (cosine <= 0 || light.ExcludesDiffuse(sample->object)) continue;
        const Float factor = std::pow(cosine, kDiffuseExponent);
        light.diffuseFactor = Vector(factor);
        lights->diffuse += light.color * factor;
    }
}

} // namespace

Vector ShadedMaterial::Layer::sample(VolumeData* sample) const {
    if (!shader) return color;
    return color * (1 - weight) + shader->Sample(ChannelData(sample)) * weight;
}

Int32 ShadedMaterial::InitRender(BaseMaterial* material, const InitRenderStruct& record) {
    if (getEngineOwner() == EngineOwner::finalFrames) return renderResult::ok;
    readLayers(material);
    for (const Layer& layer : {surface, opacity})
        if (layer.shader) layer.shader->InitRender(record);
    return renderResult::ok;
}

void ShadedMaterial::FreeRender(BaseMaterial*) {
    for (Layer* layer : {&surface, &opacity})
        if (BaseShader* shader = std::exchange(layer->shader, nullptr)) shader->FreeRender();
}

void ShadedMaterial::CalcSurface(BaseMaterial*, VolumeData* sample) {
    const Vector color = surface.sample(sample), second = opacity.sample(sample);
    const Vector light = SimpleIlluminance(sample, diffuseLight, this);
    if (sample->passes) *sample->passes = {color, second};
    sample->color = color * light;
    sample->alpha = second.GetLength();
}

void ShadedMaterial::CalcTransparency(BaseMaterial*, VolumeData* sample) {
    sample->transparency = Vector(1);
    if (opacity.shader && opacityOn) sample->transparency = Vector(1) - opacity.shader->Sample(ChannelData(sample));
}
