// Host shaders become pictures: read point by point, row by row, or as an engine image that stands for the shader.
#pragma once

#include "materials/matManager.h"

struct ShaderCall;

// One shader, prepared for reading outside a render.
class ShaderSampler {
public:
    enum Result : Int32 { ready = 0, badArgument = -1, noChannel = 254, noShader = 253, refused = 251 };

    ShaderSampler() = default;
    ~ShaderSampler(); // ends the shader's render
    ShaderSampler(const ShaderSampler&) = delete;
    ShaderSampler& operator=(const ShaderSampler&) = delete;

    // Times are seconds of the document. The object gives the channel its place; none will do.
    Result initChannel(BaseMaterial* material, Int32 channel, BaseDocument* document, BaseObject* object, Float64 time);
    Result initShader(BaseMaterial* material, BaseShader* shader, BaseDocument* document, Float64 time);
    Result initPoints(BaseShader* shader, BaseDocument* document, Float64 time); // of space, without a material
    // Black before a shader is ready. From any number of threads.
    Vector sample(const Vector& point, Float64 time) const;

private:
    Result begin(BaseShader* wanted, BaseDocument* document, Float64 time, const char* error);

    BaseShader* shader = nullptr; // whose render runs
    AutoFree<VolumeData> volume{VolumeData::Alloc()};
    TextureData texture;
    RayObject place;
    Vector normal{0, 1, 0};
    Float offset = 0, scale = 0; // of the channel
};

// Four values a pixel, the top row first, where v = 1. Exactly one buffer is there.
struct BakeBuffer {
    UInt8* bytes = nullptr;
    Float32* floats = nullptr;
    Int32 width = 0, height = 0;
    Float uvScale = 1;
    Int32 colorTransform = 0; // of the host, for each colour
};
// False: nothing was written.
Bool shaderToTexture(const MatManager& manager, BaseMaterial* material, BaseShader* shader, const BakeBuffer& buffer);
Bool shaderToTextureByClone(const MatManager& manager, BaseShader* shader, const BakeBuffer& buffer);
Bool channelToTexture(BaseMaterial* material, BaseDocument* document, Int32 channel, const BakeBuffer& buffer);

Bool isHostShader(Int32 type); // or another plug-in's
// A number for the settings that say how such shaders are translated; never 0.
UInt64 getHostShaderWay();
UInt64 sumChanges(BaseShader* shader); // also of the shaders that it uses, wherever they lie
UInt64 sumColors(const std::vector<Vector>& colors);
Bool changesWithTime(BaseShader* shader); // without an edit, or what it uses does

// The image of a shader that the engine has no node for; baked again when the shader has changed.
Lumora::ApiNode* bakeUnknownShader(const ShaderCall& call);
