// Texture tags laid over each other.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/shaderLink.h"
#include "tests/scene/renderedScene.h"

namespace {

class Stacks : public RenderedScene {
protected:
    void SetUp() override {
        RenderedScene::SetUp();
        wall = add(BaseObject::Alloc(objectType::plane), nullptr, "wall");
        wall->SetParameter(primitiveParam::planeWidth, 300.0);
        wall->SetParameter(primitiveParam::planeHeight, 300.0);
        for (const Int32 id : {primitiveParam::planeSegmentsX, primitiveParam::planeSegmentsY})
            wall->SetParameter(id, 40);
        wall->SetParameter(primitiveParam::axis, 5); // towards the camera
        wall->SetRelPos({0, 0, 400});
    }
    BaseMaterial* addMaterial() {
        BaseMaterial* material = BaseMaterial::Alloc(pluginId::LumoraMaterial);
        document->InsertMaterial(material);
        return material;
    }
    // From red over green to blue, and wholly opaque.
    BaseMaterial* addRamp() {
        BaseMaterial* material = addMaterial();
        BaseShader* shader =
            addShaderToLink(material, nodes::universalMaterial::albedoLink, shaderType::gradientShader);
        Gradient ramp;
        ramp.FlushKnots();
        for (const auto& [position, color] :
             {std::pair(0.0, Vector(1, 0, 0)), {0.5, Vector(0, 1, 0)}, {1.0, Vector(0, 0, 1)}})
            ramp.InsertKnot({.color = color, .position = position});
        shader->GetDataInstance()->SetData(gradientShaderParam::gradient, GeData(ramp));
        shader->SetParameter(nodeEntry::bakeMode, 256);
        addFloatTextureToLink(material, nodes::universalMaterial::opacityLink, 1);
        return material;
    }
    TextureTag* cover(BaseMaterial* material, Int32 projection) {
        auto* tag = static_cast<TextureTag*>(wall->MakeTag(tagType::texture, wall->GetLastTag()));
        tag->SetMaterial(material);
        tag->SetParameter(textureTagParam::projection, projection);
        tag->SetMl(MatrixMove({0, 0, -100})); // the middle of a ball or cylinder lies before the wall
        return tag;
    }
    BaseObject* wall = nullptr;
};

// A material looks the same alone and on top of another one.
TEST_F(Stacks, KeepTheTilesOfTheirUpperTags) {
    BaseMaterial* ramp = addRamp();
    BaseMaterial* plain = addMaterial();
    const std::pair<Int32, Int32> kProjections[] = {
        {textureProjection::uvw, textureProjection::uvw},
        {textureProjection::uvw, textureProjection::flat},
        {textureProjection::flat, textureProjection::uvw},
        {textureProjection::spherical, textureProjection::uvw},
        {textureProjection::cylindrical, textureProjection::uvw},
        {textureProjection::cubic, textureProjection::uvw},
    };
    for (const auto& [projection, base] : kProjections) {
        SCOPED_TRACE(std::to_string(projection) + " over " + std::to_string(base));
        const auto addTiled = [&] {
            TextureTag* tag = cover(ramp, projection);
            tag->SetParameter(textureTagParam::tilesX, 2.0);
            tag->SetParameter(textureTagParam::tilesY, 3.0);
            tag->SetParameter(textureTagParam::offsetX, 0.1);
            return tag;
        };
        TextureTag* tag = addTiled();
        send();
        const EnginePicture alone = render();
        tag->Remove();
        TextureTag* below = cover(plain, base);
        TextureTag* above = addTiled();
        send();
        const EnginePicture stacked = render();
        Float difference = 0, spread = 0;
        for (std::uint32_t x = 8; x < 24; ++x) {
            const Lumora::Float3 &a = alone.at(x, 16), &b = stacked.at(x, 16);
            difference = std::max({difference, Float(std::abs(a.x - b.x)), Float(std::abs(a.z - b.z))});
            spread = std::max(spread, Float(std::abs(a.x - alone.at(8, 16).x)));
        }
        EXPECT_GT(spread, 0.2); // the ramp shows
        EXPECT_LT(difference, 0.1 * spread + 0.05);
        below->Remove();
        above->Remove();
    }
}

} // namespace
