// The material inside a composite material, with the host's preview of it.
#pragma once

#include "plugins/textures/nodeShader.h"

class SubMaterial : public NodeShader {
public:
    Bool Init(BaseList2D* node) override;
    Bool Message(BaseList2D* node, Int32 type, void* data) override;
    Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags) override;
    Bool GetDParameter(BaseList2D* node, const DescID& id, GeData& value, Int32& flags) override;
    Bool SetDParameter(BaseList2D* node, const DescID& id, const GeData& value, Int32& flags) override;
};
