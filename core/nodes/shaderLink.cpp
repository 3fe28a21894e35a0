#include "core/nodes/shaderLink.h"

#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/undo.h"

namespace {

BaseShader* putIntoLink(BaseList2D* owner, Int32 linkId, BaseShader* shader) {
    if (shader) replaceShader(owner, linkId, shader);
    return shader;
}

BaseShader* makeShader(Int32 type, Int32 parameter, const GeData& value) {
    BaseShader* shader = BaseShader::Alloc(type);
    if (shader) shader->SetParameter(parameter, value);
    return shader;
}

} // namespace

BaseShader* addShaderToLink(BaseList2D* owner, Int32 linkId, Int32 shaderType) {
    BaseShader* shader = owner ? BaseShader::Alloc(shaderType) : nullptr;
    if (!shader) return nullptr;
    if (owner->GetDocument()) return putIntoLink(owner, linkId, shader);
    insertShader(owner, shader); // an owner outside documents keeps its link
    EventAdd();
    return shader;
}

void addFloatTextureToLink(BaseList2D* owner, Int32 linkId, Float value) {
    if (owner) putIntoLink(owner, linkId, makeShader(pluginId::FloatTexture, nodes::floatTexture::value, value));
}

void addRgbSpectrumToLink(BaseList2D* owner, Int32 linkId, const Vector& color) {
    if (owner) putIntoLink(owner, linkId, makeShader(pluginId::RgbSpectrum, nodes::rgbSpectrum::color, color));
}

BaseShader* addImageTextureToLink(BaseList2D* owner, Int32 linkId, const String& file) {
    if (!owner) return nullptr;
    return putIntoLink(owner, linkId, makeShader(pluginId::ImageTexture, nodes::imageTexture::fileText, file));
}

BaseShader* addTransformToLink(BaseList2D* owner, Int32 linkId, Bool withUndo) {
    if (!owner) return nullptr;
    const UndoStep step(withUndo ? owner->GetDocument() : nullptr);
    return putIntoLink(owner, linkId, BaseShader::Alloc(pluginId::Transform));
}

BaseShader* addProjectionToLink(BaseList2D* owner, Int32 linkId) {
    return owner ? putIntoLink(owner, linkId, BaseShader::Alloc(pluginId::TextureProjection)) : nullptr;
}

void addIesLightTexture(BaseList2D* owner, Int32 linkId) {
    using namespace nodes::projectionNode;
    BaseShader* image = addImageTextureToLink(owner, linkId, "filename.ies");
    BaseShader* projection = addProjectionToLink(image, nodes::imageTexture::projectionLink);
    if (!projection) return;
    projection->SetParameter(kind, Int32(nodes::projectionKind::spherical));
    BaseContainer* data = projection->GetDataInstance();
    data->SetInt32(space, 2);
    for (const Int32 id : {scaleX, scaleY, scaleZ}) data->SetFloat(id, 1.0);
    for (const Int32 id : {translationX, translationY, translationZ, rotationX, rotationY, rotationZ})
        data->SetFloat(id, 0.0);
}
