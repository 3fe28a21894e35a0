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

// Everything that the picture comes from: a change of any of it changes the sum.
Int32 ImageObject::sumChanges(const BaseObject* object) const {
    if (!object) return 0;
    Int32 sum = object->GetDirty(dirty::dirtyAll) + object->GetDirty(dirty::dirtyChildren);
    for (const BaseList2D* part : {static_cast<const BaseList2D*>(getMaterial(object)), getShader(getMaterial(object))})
        if (part) sum += part->GetDirty(dirty::dirtyAll);
    return sum;
}

Bool ImageObject::isUpdated(BaseDocument* document, Float64 frame) {
    const auto* object = static_cast<const BaseObject*>(link.GetLink(document, baseType::object));
    const State now{object, getMaterial(object), sumChanges(object), isSequence ? Int32(frame) : 0};
    const Bool otherSize =
        getShader(now.material) && (bitmap->GetBw() != targetWidth || bitmap->GetBh() != targetHeight);
    return std::exchange(seen, now) != now || otherSize;
}

Bool ImageObject::reload(BaseDocument* document) {
    const auto* object = static_cast<const BaseObject*>(link.GetLink(document, baseType::object));
    bitmap->Flush();
    if (!document || !object || object->GetRenderMode() == BaseObject::renderOff) return false;
    const BaseList2D* shader = getShader(getMaterial(object));
    const Bool showsFile =
        shader && (shader->GetType() == shaderType::bitmapShader || shader->GetType() == shaderType::ImageTexture);
    if (!showsFile) return false;
    isSequence = isBitmapSequence(shader);
    seen = {object, getMaterial(object), sumChanges(object),
            isSequence ? Int32(document->GetTime().GetFrame(document->GetFps())) : 0};

    const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
    if (image->Init(getImageFile(document, shader)) != imageResult::IMAGERESULT_OK) return false;
    if (bitmap->Init(targetWidth, targetHeight, 32) != imageResult::IMAGERESULT_OK) {
        logPrint("Image scaling error for size:" + String::IntToString(targetWidth) + "*" +
                 String::IntToString(targetHeight));
        return false;
    }
    scaleBitmap(image.get(), bitmap.get());
    return true;
}

void ImageObject::reset() {
    link.Clear();
    bitmap->Flush();
    seen = {};
    isSequence = false;
}
