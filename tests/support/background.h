// What the host shows behind a scene.
#pragma once

#include "c4d.h"

// Fills the scene's backdrop with pure green: a colour shader feeds the colour link of a new
// material, which a texture tag puts on a background object. Each call adds another such pair.
inline void addGreenBackground(BaseDocument& document) {
    BaseMaterial* green = BaseMaterial::Alloc(materialType::standardMaterial);
    BaseShader* color = BaseShader::Alloc(shaderType::colorShader);
    color->SetParameter(colorShaderParam::color, Vector(0, 1, 0));
    green->InsertShader(color);
    green->SetParameter(standardParam::colorLink, BaseLink(color));
    document.InsertMaterial(green);
    BaseObject* background = BaseObject::Alloc(objectType::background);
    static_cast<TextureTag*>(background->MakeTag(tagType::texture))->SetMaterial(green);
    document.InsertObject(background);
}
