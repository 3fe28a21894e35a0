#include "scene/imageObject.h"

#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/files/imageSequence.h"
#include "core/files/texturePath.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/numberText.h"
#include "core/objects/document.h"
#include "gui/bitmapTools.h"
#include "materials/toEngine/shaderBaking.h"

Kept<ImageObject> backgroundImage, foregroundImage;

namespace {

BaseMaterial* getMaterial(const BaseObject* object) {
    const BaseTag* tag = object ? object->GetTag(tagType::texture) : nullptr;
    return static_cast<BaseMaterial*>(getPrmLinkOfType(tag, textureTagParam::material, baseType::material));
}

BaseList2D* getShader(const BaseMaterial* material) {
    if (!material) return nullptr;
    return getPrmLink(material, material->GetType() == materialType::standardMaterial
                                    ? standardParam::colorLink
                                    : Int32(nodes::universalMaterial::albedoLink));
}

Bool loadFile(const BaseDocument* document, const BaseList2D* shader, BaseBitmap& image) {
    const Filename name = shader->GetType() == shaderType::bitmapShader
                              ? getPrmFilename(shader, bitmapShaderParam::file, {})
                              : Filename(getPrmString(shader, nodes::imageTexture::fileText));
    const String path = getSequenceFrameFile(document, shader, resolveTexturePath(document, name, {}, true));
    return image.Init(path, getMovieFrame(document, shader, path)) == imageResult::IMAGERESULT_OK;
}

// What is no picture file is drawn point by point; the host's own material as the host samples its colour.
Bool drawShader(BaseMaterial* material, BaseShader* shader, BaseBitmap& bitmap) {
    const Int32 width = bitmap.GetBw(), height = bitmap.GetBh();
    std::vector<UInt8> pixels(std::size_t(width) * std::size_t(height) * 4);
    const Bool isLinear = getDocLinearWorkflow(shader->GetDocument()) != 0;
    const BakeBuffer buffer{.bytes = pixels.data(),
                            .width = width,
                            .height = height,
                            .colorTransform = isLinear ? colorCode::linearToSrgb : colorCode::colorUnchanged};
    const Bool drawn = material->GetType() == materialType::standardMaterial
                           ? channelToTexture(material, material->GetDocument(), materialChannel::color, buffer)
                           : shaderToTexture(*matMngr, nullptr, shader, buffer);
    if (!drawn) return false;
    const UInt8* pixel = pixels.data();
    for (Int32 y = height; y-- > 0;)
        for (Int32 x = 0; x < width; ++x, pixel += 4) bitmap.SetPixel(x, y, pixel[0], pixel[1], pixel[2]);
    return true;
}

} // namespace

ImageObject::Source ImageObject::readSource(const BaseDocument* document) const {
    const auto* object = static_cast<const BaseObject*>(link.GetLink(document, baseType::object));
    if (!object) return {};
    const BaseMaterial* material = getMaterial(object);
    const BaseList2D* shader = getShader(material);
    Source source{.object = object,
                  .material = material,
                  .width = targetWidth,
                  .height = targetHeight,
                  .linearWorkflow = getDocLinearWorkflow(document)};
    source.changes = object->GetDirty(dirty::dirtyAll) + object->GetDirty(dirty::dirtyChildren);
    for (const BaseList2D* part : {static_cast<const BaseList2D*>(material), shader})
        if (part) source.changes += part->GetDirty(dirty::dirtyAll);
    if (shader && isBitmapSequence(shader)) source.frame = document->GetTime().GetFrame(document->GetFps());
    return source;
}

Bool ImageObject::isUpdated(const BaseDocument* document) const {
    writeLog(LOG_RENDER, true, "ImageObject::isUpdated()\n");
    return document && readSource(document) != loaded;
}

void ImageObject::reload(const BaseDocument* document) {
    writeLog(LOG_RENDER, true, "ImageObject::reload()\n");
    if (!bitmap) bitmap.reset(BaseBitmap::Alloc());
    bitmap->Flush();
    if (!document) return;
    loaded = readSource(document);
    if (!loaded.object || loaded.object->GetRenderMode() == BaseObject::renderOff) return;
    BaseList2D* shader = getShader(loaded.material);
    if (!shader || !shader->IsInstanceOf(baseType::shader)) return;
    const Bool showsFile = shader->GetType() == shaderType::bitmapShader || shader->GetType() == pluginId::ImageTexture;
    const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
    if (showsFile && !loadFile(document, shader, *image)) return;
    if (bitmap->Init(targetWidth, targetHeight, 32) != imageResult::IMAGERESULT_OK) {
        logPrint("Image scaling error for size:" + numberText(targetWidth) + "*" + numberText(targetHeight));
        return;
    }
    if (showsFile)
        scaleBitmap(image.get(), bitmap.get());
    else if (!drawShader(getMaterial(loaded.object), static_cast<BaseShader*>(shader), *bitmap))
        bitmap->Flush();
}

void ImageObject::reset() {
    link.Clear();
    if (bitmap) bitmap->Flush();
    loaded = {};
}
