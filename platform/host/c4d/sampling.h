// The records that carry a sample through shaders, materials and video posts.
#pragma once

#include "c4d/baseTime.h"
#include "c4d/filename.h"
#include "c4d/string.h"
#include "c4d/types.h"
#include "c4d/vector.h"

#include <vector>

class BaseDocument;
class BaseMaterial;
class BaseObject;
class BaseTag;
class BaseThread;
class TextureTag;
class UVWTag;

// One light as the illuminance model sees it.
struct SampleLight {
    BaseObject* light = nullptr;
    Vector direction; // towards the light; zero: the light does not reach the sample
    Vector color;
    Vector diffuseFactor; // written by the model

    Bool ExcludesDiffuse(const BaseObject* object) const;
    std::vector<const BaseObject*> excluded;
};

struct SampleLights {
    std::vector<SampleLight> lights;
    Vector diffuse, specular; // accumulated by the model
};

// Colours of a material for the renderer's material passes.
struct MaterialPasses {
    Vector color, secondColor;
};

struct TextureData {
    Int32 projection = 6;
    BaseMaterial* material = nullptr;
    const UVWTag* uvw = nullptr;
    Bool boundToObject = false;
};

struct RayObject {
    BaseObject* object = nullptr;
    Matrix globalMatrix;
};

class VolumeData {
public:
    static VolumeData* Alloc();
    static void Free(VolumeData*& data);

    // Sampling outside a render.
    Int32 frameRate = 25;
    Matrix matrix;
    Vector textureOffset, textureLength = Vector(1.0, 1.0, 0.0);
    TextureData* texture = nullptr;
    RayObject* rayObject = nullptr;

    // A sample of the host's renderer: read these, ...
    Vector point, normal, delta;
    Float time = 0.0; // seconds
    Float textureScale = 0.0;
    BaseObject* object = nullptr;
    SampleLights* lights = nullptr;
    // ... write these.
    Vector color, transparency;
    Float alpha = 1.0;
    MaterialPasses* passes = nullptr;

    // Inside a video post.
    void StatusSetText(const String& text);
    void StatusSetBar(Float progress); // 0 to 1
    void SkipRenderProcess();          // the host renders nothing itself for this call

    struct RenderProgress* progress = nullptr; // the running render's, none outside

private:
    VolumeData() = default;
    ~VolumeData() = default;
};

struct InitRenderStruct {
    InitRenderStruct() = default;
    explicit InitRenderStruct(BaseDocument* document, Int32 threadIndex = -1) { Init(document, threadIndex); }
    void Init(BaseDocument* document, Int32 threadIndex = -1); // time, frame rate, path and linear workflow

    BaseTime time;
    Float seconds = 0.0;
    Int32 frameRate = 25;
    BaseDocument* document = nullptr;
    Filename documentPath;
    String name;
    VolumeData* volumeData = nullptr;
    BaseThread* thread = nullptr;
    Int32 threadIndex = -1;
    Int32 flags = 0;
    Bool firstSwitch = false, secondSwitch = false;
    Int32 linearWorkflow = 0;
};

struct ChannelData {
    ChannelData() = default;
    explicit ChannelData(VolumeData* volumeData);

    Vector point, normal, delta;
    Float time = 0.0; // seconds
    Int32 textureFlags = 0;
    Float offset = 0.0, scale = 0.0;
    TextureTag* tag = nullptr;
    VolumeData* volumeData = nullptr;
};

// Calls the model once with the sample and its lights; the accumulated diffuse and specular light is the result.
using IlluminanceModel = void(VolumeData* sample, SampleLights* lights, void* data);
Vector SimpleIlluminance(VolumeData* sample, IlluminanceModel* model, void* data);
