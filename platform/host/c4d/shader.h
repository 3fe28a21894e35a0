// Shaders: nodes in the shader list of a material, tag, object, video post or other shader.
#pragma once

#include "c4d/node.h"
#include "c4d/nodeData.h"
#include "c4d/sampling.h"

class BaseBitmap;

// Part of a bitmap that stands for a node in lists and menus.
struct IconData {
    BaseBitmap* bitmap = nullptr;
    Int32 x = 0, y = 0, width = 0, height = 0;
    Bool hasColorProfile = false;
};

class BaseShader : public NodeOf<BaseShader> {
public:
    // InitRender answers 0 for success; after a failure FreeRender may still be called. Samples may come from several
    // threads at once between the first and the last call.
    Int32 InitRender(const InitRenderStruct& record);
    Vector Sample(const ChannelData& data);
    void FreeRender();

    BaseBitmap* GetBitmap() const; // of a bitmap shader, between InitRender and FreeRender
    Bool GetIcon(IconData& icon) const;

protected:
    friend struct ShaderAccess;
    explicit BaseShader(Int32 type);
    ~BaseShader() override;
    Bool HandleMessage(Int32 type, void* data) override;

private:
    std::unique_ptr<struct ShaderLook> look;
};

// The layer shader holds its layers in order, each with parameters of its own. A change in them is a change of the
// shader's data.
class LayerShader : public BaseShader {
public:
    Int32 GetLayerCount() const;
    Int32 GetLayerType(Int32 layer) const; // `layerShaderParam::shaderLayer` holds a shader
    String GetLayerName(Int32 layer) const;
    Bool GetLayerParameter(Int32 layer, Int32 id, GeData& value) const;
    Bool SetLayerParameter(Int32 layer, Int32 id, const GeData& value);
    Int32 AddLayer(Int32 type, const String& name);

private:
    friend struct ShaderAccess;
    using BaseShader::BaseShader;
};

class ShaderData : public NodeData {
public:
    virtual Int32 GetRenderInfo(BaseShader* shader); // flags of `shaderRenderInfo`
    virtual BaseShader* GetSubsurfaceShader(BaseShader* shader, Float& best);
    virtual Int32 HostQuery(BaseShader* shader); // never asked by this host

    virtual Int32 InitRender(BaseShader* shader, const InitRenderStruct& record);
    virtual Vector Output(BaseShader* shader, ChannelData* data);
    virtual void FreeRender(BaseShader* shader);
};

// Called first in `Message` of a shader with a main input. The second passes messages about assets on to the linked
// shader.
void HandleInitialChannel(BaseShader* node, Int32 linkId, Int32 message, void* data);
void HandleShaderMessage(BaseShader* node, BaseShader* linked, Int32 message, void* data);
