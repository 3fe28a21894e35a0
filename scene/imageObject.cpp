#include "scene/imageObject.h"

#include "catalogues/nodes/ids.h"
#include "core/files/imageSequence.h"
#include "core/log.h"
#include "gui/bitmapTools.h"

#include "core/files/texturePath.h"
#include "core/nodes/parameter.h"

namespace {

const BaseMaterial* getMaterial(const BaseObject* object) {
    const BaseTag* tag = object ? object->GetTag(tagType::texture) : nullptr;
    return static_cast<BaseMaterial*>(getPrmLinkOfType(tag, textureTagParam::material, baseType::material));
}

const BaseList2D* getShader(const BaseMaterial* material) {
    if (!material) return nullptr;
    return getPrmLink(material, material->GetType() == materialType::standardMaterial
                                    ? standardParam::colorLink
                                    : Int32(nodes::universalMaterial::albedoLink));
}

Filename getImageFile(const BaseDocument* document, const BaseList2D* shader) {
    const Filename name = shader->GetType() == shaderType::bitmapShader
                              ? getPrmFilename(shader, bitmapShaderParam::file, {})
                              : Filename(getPrmString(shader, nodes::imageTexture::fileText));
    return getSequenceFrameFile(document, shader, resolveTexturePath(document, name, {}, true));
}

} // namespace

ImageObject::Source ImageObject::readSource(const BaseDocument* document) const {
    const auto* object = static_cast<const BaseObject*>(link.GetLink(document, baseType::object));
    if (!object) return {};
    const BaseMaterial* material = getMaterial(object);
    const BaseList2D* shader = getShader(material);
    Source source{.object = object, .material = material, .width = targetWidth, .height = targetHeight};
    source.changes = object->GetDirty(dirty::dirtyAll) + object->GetDirty(dirty::dirtyChildren);
    for (const BaseList2D* part : {static_cast<const BaseList2D*>(material), shader})
        if (part) source.changes += part->GetDirty(dirty::dirtyAll);
    if (shader && isBitmapSequence(shader)) source.frame = document->GetTime().GetFrame(document->GetFps());
    return source;
}

Bool ImageObject::isUpdated(const BaseDocument* document) const {
    return document && readSource(document) != loaded;
}

void ImageObject::reload(const BaseDocument* document) {
    bitmap->Flush();
    if (!document) return;
    loaded = readSource(document);
    if (!loaded.object || loaded.object->GetRenderMode() == BaseObject::renderOff) return;
    const BaseList2D* shader = getShader(loaded.material);
    const Bool showsFile =
        shader && (shader->GetType() == shaderType::bitmapShader || shader->GetType() == shaderType::ImageTexture);
    if (!showsFile) return;

    const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
    if (image->Init(getImageFile(document, shader)) != imageResult::IMAGERESULT_OK) return;
    if (bitmap->Init(targetWidth, targetHeight, 32) != imageResult::IMAGERESULT_OK) {
        logPrint("Image scaling error for size:" + String::IntToString(targetWidth) + "*" +
                 String::IntToString(targetHeight));
        return;
    }
    scaleBitmap(image.get(), bitmap.get());
}

void ImageObject::reset() {
    link.Clear();
    bitmap->Flush();
    loaded = {};
}
