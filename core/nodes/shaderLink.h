// Makes shaders in the link parameters of their owners, in place of what the link held.
#pragma once

#include "c4d.h"

// Outside a document the shader is made and inserted, but not linked.
BaseShader* addShaderToLink(BaseList2D* owner, Int32 linkId, Int32 shaderType);
void addFloatTextureToLink(BaseList2D* owner, Int32 linkId, Float value);
void addRgbSpectrumToLink(BaseList2D* owner, Int32 linkId, const Vector& color);
BaseShader* addTransformToLink(BaseList2D* owner, Int32 linkId, Bool withUndo);
BaseShader* addProjectionToLink(BaseList2D* owner, Int32 linkId);
BaseShader* addImageTextureToLink(BaseList2D* owner, Int32 linkId, const String& file);
void addIesLightTexture(BaseList2D* owner, Int32 linkId); // an image texture projected as a light profile
