// Lays a texture on a surface. One of its kinds runs a script, whose inputs the node shows as parameters.
#pragma once

#include "catalogues/nodes/ids.h"
#include "plugins/scriptLists.h"
#include "plugins/textures/nodeShader.h"

class TextureProjection
    : public WithScriptLists<NodeShader, nodes::projectionNode::scriptCategory, nodes::projectionNode::scriptPreset> {
public:
    Bool Message(BaseList2D* node, Int32 type, void* data) override;
    Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags) override;

private:
    void addScriptElements(BaseList2D* node, Description* description, const DescID* singleId);
};
