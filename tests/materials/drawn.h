// What the engine shows of translated shaders and materials.
#pragma once

#include "tests/materials/scene.h"

// Lets the engine preview a node into a small picture of linear floats and judges the pixels. A
// test passes a translated node to draw, reads a place with at and compares it through
// expectColor, or compares two whole pictures through expectEqual.
class DrawnMaterials : public MaterialTest {
protected:
    using ApiNode = Lumora::ApiNode;
    using Float3 = Lumora::Float3;
    static constexpr UInt32 kEdge = 40;

    // Linear colours; the top row first.
    struct Picture {
        // 40 * 40 * 4 = 6400 floats that start at zero, so a preview that writes nothing reads as
        // black.
        std::vector<Float32> pixels = std::vector<Float32>(std::size_t(kEdge) * kEdge * 4);
        // Nothing checks the range, so x and y must stay below kEdge. at(5) reads from index (20 *
        // 40 + 5) * 4 = 3220.
        Float3 at(UInt32 x, UInt32 y = kEdge / 2) const {
            const Float32* pixel = &pixels[(std::size_t(y) * kEdge + x) * 4];
            return {pixel[0], pixel[1], pixel[2]};
        }
    };
    static Picture draw(ApiNode* node, Int32 type = Lumora::previewType::texture) {
        Picture picture;
        // A null node fails the check before the engine is called, but the test goes on with the
        // black picture.
        EXPECT_TRUE(node && Lumora::ApiRenderEngine::previewMaterial(
                                node, {kEdge, kEdge}, {0, 0, 1, 1}, 4, 0.1F, type, Lumora::bufferType::floats,
                                Lumora::namedColorSpace::linearSRgb, picture.pixels.data()));
        return picture;
    }
    // As bright on the display as its 8 bits say.
    BaseShader* addPlainImage(BaseList2D* owner, Int32 red, Int32 green, Int32 blue) {
        const Filename file(home.path + "/plain.png");
        const AutoFree<BaseBitmap> bitmap(BaseBitmap::Alloc());
        bitmap->Init(1, 1);
        bitmap->SetPixel(0, 0, red, green, blue);
        EXPECT_EQ(bitmap->Save(file, fileFormat::FILTER_PNG, nullptr, 0), imageResult::IMAGERESULT_OK);
        BaseShader* image = addShader(shaderType::bitmapShader, owner);
        set(image, bitmapShaderParam::file, file);
        return image;
    }
    static void expectEqual(const Picture& left, const Picture& right, Float tolerance) {
        Float worst = 0;
        // Takes the largest single difference, the fourth component included, so one wrong pixel
        // is enough to fail.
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
