// A texture that the user writes as a script, with the script's inputs as parameters.
#pragma once

#include "catalogues/nodes/oslTexture.h"
#include "plugins/scriptLists.h"
#include "plugins/textures/nodeShader.h"

class OslTexture : public WithScriptLists<NodeShader, nodes::oslTexture::scriptCategory, nodes::oslTexture::script> {
public:
    Bool Init(BaseList2D* node) override;
    Bool Read(BaseList2D* node, HyperFile* file, Int32 level) override;
    Bool Message(BaseList2D* node, Int32 type, void* data) override;
    Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags) override;
    Bool SetDParameter(BaseList2D* node, const DescID& id, const GeData& value, Int32& flags) override;
};
