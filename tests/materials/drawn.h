// What the engine shows of translated shaders and materials.
#pragma once

#include "tests/materials/scene.h"

class DrawnMaterials : public MaterialTest {
protected:
    using ApiNode = Lumora::ApiNode;
    using Float3 = Lumora::Float3;
    static constexpr UInt32 kEdge = 40;

    // Linear colours; the top row first.
    struct Picture {
        std::vector<Float32> pixels = std::vector<Float32>(std::size_t(kEdge) * kEdge * 4);
        Float3 at(UInt32 x, UInt32 y = kEdge / 2) const {
            const Float32* pixel = &pixels[(std::size_t(y) * kEdge + x) * 4];
            return {pixel[0], pixel[1], pixel[2]};
        }
    };
    static Picture draw(ApiNode* node, Int32 type = Lumora::previewType::texture) {
        Picture picture;
        EXPECT_TRUE(node && Lumora::ApiRenderEngine::previewMaterial(
                                node, {kEdge, kEdge}, {0, 0, 1, 1}, 4, 0.1F, type, Lumora::bufferType::floats,
                                Lumora::namedColorSpace::linearSRgb, picture.pixels.data()));
        return picture;
    }
    BaseShader* addGreyImage(BaseList2D* owner) { // half as bright as white on the display, a fifth in linear colours
        const Filename file(home.path + "/grey.png");
        const AutoFree<BaseBitmap> grey(BaseBitmap::Alloc());
        grey->Init(1, 1);
        grey->SetPixel(0, 0, 128, 128, 128);
        EXPECT_EQ(grey->Save(file, fileFormat::FILTER_PNG, nullptr, 0), imageResult::IMAGERESULT_OK);
        BaseShader* image = addShader(shaderType::bitmapShader, owner);
        set(image, bitmapShaderParam::file, file);
        return image;
    }
    static void expectEqual(const Picture& left, const Picture& right, Float tolerance) {
        Float worst = 0;
        for (std::size_t i = 0; i < left.pixels.size(); ++i)
            worst = std::max(worst, std::abs(Float(left.pixels[i] - right.pixels[i])));
        EXPECT_LT(worst, tolerance);
    }
    static void expectColor(const Float3& color, const Vector& expected) {
        EXPECT_NEAR(color.x, expected.x, 0.02);
        EXPECT_NEAR(color.y, expected.y, 0.02);
        EXPECT_NEAR(color.z, expected.z, 0.02);
    }
};
