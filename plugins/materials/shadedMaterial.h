// A material that the host's own renderer can show in a rough form: one colour in diffuse light, and an opacity.
#pragma once

#include "plugins/materials/previewedMaterial.h"

class ShadedMaterial : public PreviewedMaterial {
public:
    Int32 InitRender(BaseMaterial* material, const InitRenderStruct& record) override;
    void FreeRender(BaseMaterial* material) override;
    void CalcSurface(BaseMaterial* material, VolumeData* sample) override;
    void CalcTransparency(BaseMaterial* material, VolumeData* sample) override;

protected:
    using PreviewedMaterial::PreviewedMaterial;

    // A colour with a shader over it, as far as the weight goes.
    struct Layer {
        Vector color;
        BaseShader* shader = nullptr;
        Float weight = 1;

        Vector sample(VolumeData* sample) const;
    };
    virtual void readLayers(BaseMaterial* material) = 0; // for one render
    Layer surface, opacity;
    Bool opacityOn = false;
};
