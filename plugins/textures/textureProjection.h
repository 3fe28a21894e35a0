// Lays a texture on a surface. One of its kinds runs a script, whose inputs the node shows as parameters.
#pragma once

#include "catalogues/nodes/ids.h"
#include "plugins/scriptLists.h"
#include "plugins/textures/nodeShader.h"

class TextureProjection : public NodeShader {
public:
    Bool Message(BaseList2D* node, Int32 type, void* data) override;
    Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags) override;
    Bool GetDParameter(BaseList2D* node, const DescID& id, GeData& value, Int32& flags) override;
    Bool SetDParameter(BaseList2D* node, const DescID& id, const GeData& value, Int32& flags) override;

private:
    ScriptLists scripts{nodes::projectionNode::scriptCategory, nodes::projectionNode::scriptPreset};

    void addScriptElements(BaseList2D* node, Description* description, const DescID* singleId);
};
