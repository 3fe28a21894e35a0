#include "core/nodes/shaderLink.h"

#include "catalogues/nodes/ids.h"
#include "core/nodes/shaderTree.h"

namespace {

// Takes out the tree that the link held and puts the shader in its place.
BaseShader* replaceInLink(BaseList2D* owner, Int32 linkId, BaseShader* shader) {
    if (!shader) return nullptr;
    BaseContainer* data = owner->GetDataInstance();
    removeShaderTree(data->GetLink(linkId, owner->GetDocument()));
    data->SetLink(linkId, shader);
    insertShader(owner, shader);
    EventAdd();
    return shader;
}

BaseShader* makeShader(Int32 type, Int32 parameter, const GeData& value) {
    BaseShader* shader = BaseShader::Alloc(type);
    if (shader) shader->SetParameter(parameter, value);
    return shader;
}

} // namespace

void insertShader(BaseList2D* owner, BaseShader* shader) {
    if (!owner || !shader) return;
    if (canOwnShaders(owner)) {
        BaseShader* last = owner->GetFirstShader();
        while (last && last->GetNext()) last = last->GetNext();
        owner->InsertShader(shader, last);
    } else {
        shader->InsertUnder(owner);
    }
    owner->Message(nodeMessage::MSG_UPDATE);
}

BaseShader* addShaderToLink(BaseList2D* owner, Int32 linkId, Int32 shaderType) {
    BaseShader* shader = owner ? BaseShader::Alloc(shaderType) : nullptr;
    if (!shader) return nullptr;
    if (owner->GetDocument()) return replaceInLink(owner, linkId, shader);
    insertShader(owner, shader); // an owner outside documents keeps its link
    EventAdd();
    return shader;
}

void addFloatTextureToLink(BaseList2D* owner, Int32 linkId, Float value) {
    if (owner) replaceInLink(owner, linkId, makeShader(shaderType::FloatTexture, nodes::floatTexture::value, value));
}

void addRgbSpectrumToLink(BaseList2D* owner, Int32 linkId, const Vector& color) {
    if (owner) replaceInLink(owner, linkId, makeShader(shaderType::RgbSpectrum, nodes::rgbSpectrum::color, color));
}

BaseShader* addImageTextureToLink(BaseList2D* owner, Int32 linkId, const String& file) {
    if (!owner) return nullptr;
    return replaceInLink(owner, linkId, makeShader(shaderType::ImageTexture, nodes::imageTexture::fileText, file));
}

BaseShader* addTransformToLink(BaseList2D* owner, Int32 linkId, Bool withUndo) {
    if (!owner) return nullptr;
    BaseDocument* document = withUndo ? owner->GetDocument() : nullptr;
    if (document) {
        document->StartUndo();
        document->AddUndo(undo::UNDOTYPE_CHANGE, owner);
    }
    BaseShader* shader = replaceInLink(owner, linkId, BaseShader::Alloc(shaderType::Transform));
    if (document) document->EndUndo();
    return shader;
}

BaseShader* addProjectionToLink(BaseList2D* owner, Int32 linkId) {
    return owner ? replaceInLink(owner, linkId, BaseShader::Alloc(shaderType::TextureProjection)) : nullptr;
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
