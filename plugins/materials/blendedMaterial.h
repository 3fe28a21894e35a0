// A material made of others. The host's own renderer sees a blend of two of them, and the views get a new texture with
// each edit of a part.
#pragma once

#include "plugins/materials/previewedMaterial.h"

class BlendedMaterial : public PreviewedMaterial {
public:
    Int32 InitRender(BaseMaterial* material, const InitRenderStruct& record) override;
    void FreeRender(BaseMaterial* material) override;
    void CalcSurface(BaseMaterial* material, VolumeData* sample) override;
    void CalcTransparency(BaseMaterial* material, VolumeData* sample) override;

protected:
    struct Blend {
        Int32 shader, amount; // 1 shows the first material
        Int32 first, second;
    };
    BlendedMaterial(Int32 type, const Ids& ids, const Blend& blend) : PreviewedMaterial(type, ids), blend(blend) {}

    // The host's list gets its small pictures at once.
    Bool mayRenderLater(const BaseMaterial& source, const BaseBitmap& bitmap) const override;

    const Blend blend;

private:
    // For one render.
    BaseShader* shader = nullptr;
    BaseMaterial *first = nullptr, *second = nullptr;
};
