/*
 * Shades a material as a blend of two others. InitRender looks up the mask shader and both
 * materials, and has to run before the Calc methods, which rely on those fields. These let each
 * part write into the same sample, keep its result and mix the two by the mask. A list of the
 * materials being shaded, one for each thread, ends circles among them.
 */
#include "plugins/materials/blendedMaterial.h"

#include "core/log.h"
#include "core/nodes/parameter.h"

#include <algorithm>
#include <vector>

namespace {

// Materials may blend each other in a circle: one that is being shaded already counts as white.
class ShadedOnce {
public:
    // Looks before it adds itself, so only calls further out count. A repeated material is added
    // too, which keeps the destructor's pop in balance.
    explicit ShadedOnce(const BaseMaterial* material) : isFirst(!std::ranges::count(path, material)) {
        path.push_back(material);
    }
    ~ShadedOnce() { path.pop_back(); }
    ShadedOnce(const ShadedOnce&) = delete;
    const Bool isFirst;

private:
    // Shared between threads, it would take a material that two of them shade at once for a
    // circle.
    static thread_local std::vector<const BaseMaterial*> path;
};
thread_local std::vector<const BaseMaterial*> ShadedOnce::path;

Vector mix(const Vector& first, const Vector& second, const Vector& amount) {
    return second * (Vector(1) - amount) + first * amount;
}

template <class Shade>
Vector shade(BaseMaterial* material, const Shade& getColor) {
    if (!material) return Vector(1);
    const ShadedOnce once(material);
    return once.isFirst ? getColor(material) : Vector(1);
}

BaseMaterial* getMaterial(const BaseMaterial* owner, Int32 link) {
    return static_cast<BaseMaterial*>(getPrmLinkOfType(owner, link, baseType::material));
}

} // namespace

Int32 BlendedMaterial::InitRender(BaseMaterial* material, const InitRenderStruct& record) {
    shader = getShader(material, blend.shader);
    if (shader) shader->InitRender(record);
    first = getMaterial(material, blend.first);
    second = getMaterial(material, blend.second);
    if (logMask & LOG_MAT)
        logPrint("INITRENDER MAT:" + String::PointerToString(material) + "  mat1:" + String::PointerToString(first) +
                 "  mat2:" + String::PointerToString(second));
    return renderResult::ok;
}

void BlendedMaterial::FreeRender(BaseMaterial*) {
    if (shader) shader->FreeRender();
    shader = nullptr;
}

void BlendedMaterial::CalcSurface(BaseMaterial* material, VolumeData* sample) {
    const ShadedOnce once(material);
    // Returns a copy, since the second part overwrites the colour that the first left in the
    // sample.
    const auto getColor = [&](BaseMaterial* part) {
        part->CalcSurface(sample);
        return sample->color;
    };
    const Vector firstColor = shade(first, getColor), secondColor = shade(second, getColor);
    // A mask shader overrides the number; with neither, the amount is 0 and the second material
    // shows alone.
    const Vector amount = shader ? shader->Sample(ChannelData(sample)) : Vector(getPrmFloat(material, blend.amount, 0));
    sample->color = mix(firstColor, secondColor, amount);
    sample->alpha = 1;
    if (sample->passes) *sample->passes = {sample->color, Vector(1)};
}

void BlendedMaterial::CalcTransparency(BaseMaterial* material, VolumeData* sample) {
    const ShadedOnce once(material);
    const auto getTransparency = [&](BaseMaterial* part) {
        part->CalcTransparency(sample);
        return sample->transparency;
    };
    const Vector secondPart = shade(second, getTransparency), firstPart = shade(first, getTransparency);
    sample->transparency = mix(firstPart, secondPart, shader ? shader->Sample(ChannelData(sample)) : Vector(0.5));
}

Bool BlendedMaterial::mayRenderLater(const BaseMaterial& source, const BaseBitmap& bitmap) const {
    // Bitmaps of the thumbnail's width are never put off; for others the base decides.
    return bitmap.GetBw() != kThumbnailWidth && PreviewedMaterial::mayRenderLater(source, bitmap);
}
