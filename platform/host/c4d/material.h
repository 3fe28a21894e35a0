// Materials: the document's list, the host's standard material, and the base class of plug-in materials.
#pragma once

#include "c4d/node.h"
#include "c4d/nodeData.h"
#include "c4d/sampling.h"

#include <memory>
#include <optional>

class BaseBitmap;
class BaseMaterial;
class BaseShader;
class LayerObject;

// An input of the standard material.
struct BaseChannel {
    BaseShader* shader = nullptr;
    Float offset = 0.0; // `standardParam::channelOffset`
};

// A layer of the standard material's reflectance. Its values are parameters of the material at the layer's data id
// plus an offset of `reflectionLayer`.
struct ReflectionLayer {
    Int32 id = 0;
    String name;
    Int32 flags = 0; // `reflectionLayer::layerActive`

    Int32 GetDataID() const { return id * reflectionLayer::dataIdStep + reflectionLayer::firstDataId; }
};

class BaseMaterial : public NodeOf<BaseMaterial> {
public:
    // Real for the standard material; every other type answers false and ignores the setting.
    Bool GetChannelState(Int32 channel) const;
    void SetChannelState(Int32 channel, Bool on);
    std::optional<BaseChannel> GetChannel(Int32 channel) const; // 0 to 12, none for other types

    Int32 GetReflectionLayerCount() const;
    std::optional<ReflectionLayer> GetReflectionLayerIndex(Int32 index) const;
    ReflectionLayer AddReflectionLayer(const String& name, Int32 flags = reflectionLayer::layerActive);

    // Marks thumbnail, viewport texture or both as old; the host asks for them again later.
    void Update(Bool thumbnail, Bool viewportTexture);

    // Run the class's operation; the result stays in the sample.
    void CalcSurface(VolumeData* sample);
    void CalcTransparency(VolumeData* sample);

private:
    friend struct MaterialAccess;
    explicit BaseMaterial(Int32 type);
    ~BaseMaterial() override;
    std::unique_ptr<struct MaterialPictures> pictures;
};

class MaterialData : public NodeData {
public:
    virtual Int32 GetRenderInfo(BaseMaterial* material);
    virtual Int32 InitRender(BaseMaterial* material, const InitRenderStruct& record);
    virtual void FreeRender(BaseMaterial* material);
    virtual void CalcSurface(BaseMaterial* material, VolumeData* sample);
    virtual void CalcTransparency(BaseMaterial* material, VolumeData* sample);
    // True: the square bitmap is shown as it is now. False: no texture of the class's own.
    virtual Bool InitGLImage(BaseMaterial* material, BaseDocument* document, BaseThread* thread, BaseBitmap* bitmap,
                             Int32 documentColorSpace, Bool linearWorkflow);
    virtual Bool HostQuery(); // never asked by this host
};

// Records of the messages that ask a material for its preview, in the order in which they come.
struct PreviewParameterMessage { // `nodeMessage::previewParameter`
    Int32 id = -1;               // written: the parameter that holds the preview
};
struct PreviewObjectInfo { // `nodeMessage::previewObjectInfo`, all written
    Bool rendersItself = false, needsOwnScene = false, noStandardScene = false;
    Int32 flags = 0;
};
struct PreviewSceneMessage { // `nodeMessage::previewScene`
    BaseDocument* document = nullptr;
};
struct PreviewImageMessage { // `nodeMessage::previewImage`
    BaseDocument* document = nullptr;
    BaseBitmap* bitmap = nullptr;
    BaseThread* thread = nullptr;
    Int32 flags = 0;  // `previewFlag::editorPreview`
    Int32 result = 0; // written
};

// The parameter that holds a material's preview. A new `changes` count draws the preview again.
Bool GetDParameterPreview(BaseContainer* container, GeData* value, Int32& flags, Int32 id, Int32 changes,
                          BaseList2D* node);
Bool SetDParameterPreview(BaseContainer* container, const GeData* value, Int32& flags, Int32 id);
Bool AddUserPreviewScene(const Filename& scene, Int32 plugin, const String* name);
