// The host class of every shader whose node table says what it is: one class, which finds its table by the type of its
// node. What is special to a type stands in its hooks.
#pragma once

#include "c4d.h"
#include "catalogues/nodes/node.h"
#include "plugins/nodeHooks.h"
#include "plugins/textures/enginePicture.h"

#include <array>

class NodeShader : public ShaderData {
public:
    Bool Init(BaseList2D* node) override;
    Bool Message(BaseList2D* node, Int32 type, void* data) override;
    Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags) override;
    Bool GetDParameter(BaseList2D* node, const DescID& id, GeData& value, Int32& flags) override;
    Bool SetDParameter(BaseList2D* node, const DescID& id, const GeData& value, Int32& flags) override;

    Int32 InitRender(BaseShader* shader, const InitRenderStruct& record) override;
    Vector Output(BaseShader* shader, ChannelData* data) override;
    void FreeRender(BaseShader* shader) override;

protected:
    const nodes::Node* table = nullptr; // both since Init
    const NodeHooks* hooks = nullptr;   // null: none

private:
    std::array<BaseShader*, 3> inputs{}; // of the preview, between InitRender and FreeRender
    EnginePicture picture;
};
