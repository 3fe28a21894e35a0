// Hair in the picture: lines that render as strands, and the host's hair.
#include "catalogues/nodes/ids.h"
#include "core/pluginPrefs.h"
#include "res/description/LumoraObjectTag.h"
#include "tests/scene/renderedScene.h"

namespace {

class Hair : public RenderedScene {
protected:
    // A strand upright in front of the camera.
    LineObject* addLine(Float rootWidth, Float tipWidth) {
        constexpr Int32 kPoints = 4;
        LineObject* line = LineObject::Alloc(kPoints, 1);
        for (Int32 i = 0; i < kPoints; ++i) line->GetPointsW()[i] = Vector(0, i * 100 - 150, 0);
        line->GetSegmentsW()[0] = {kPoints, false};
        add(line, nullptr, "line")->SetRelPos({0, 0, 400});
        tag = addObjectTag(line, objectTagParam::renderLines, true);
        tag->SetParameter(objectTagParam::hairRootWidth, rootWidth);
        tag->SetParameter(objectTagParam::hairTipWidth, tipWidth);
        static_cast<TextureTag*>(line->MakeTag(tagType::texture))->SetMaterial(addRed());
        return line;
    }
    BaseMaterial* addRed() {
        BaseMaterial* red = BaseMaterial::Alloc(materialType::LumoraMaterial);
        red->SetParameter(nodes::universalMaterial::albedoColor, Vector(0.8, 0, 0));
        document->InsertMaterial(red);
        return red;
    }
    static Float rednessOf(const EnginePicture& picture, std::uint32_t row, std::uint32_t from = 0,
                              std::uint32_t to = kSize) {
        Float sum = 0;
        for (std::uint32_t x = from; x < to; ++x) sum += picture.at(x, row).x - picture.at(x, row).y;
        return sum;
    }
    static Float rednessOf(const EnginePicture& picture) {
        Float sum = 0;
        for (std::uint32_t row = 0; row < kSize; ++row) sum += rednessOf(picture, row);
        return sum;
    }
    BaseTag* tag = nullptr;
};

} // namespace

TEST_F(Hair, LinesNarrowFromRootToTipAndFollowEdits) {
    LineObject* line = addLine(20, 0);
    send();
    EnginePicture picture = render();
    const Float low = rednessOf(picture, 25), middle = rednessOf(picture, 16), high = rednessOf(picture, 7);
    ASSERT_GT(low, 0);
    EXPECT_NEAR(middle / low, 0.58, 0.08);
    EXPECT_NEAR(high / low, 0.16, 0.08);

    tag->SetParameter(objectTagParam::hairTipWidth, 20.0);
    line->SetRelPos({100, 0, 400});
    update();
    picture = render();
    EXPECT_NEAR(rednessOf(picture, 7, kSize / 2), rednessOf(picture, 25), 0.1 * low);
    EXPECT_LT(rednessOf(picture, 7, 0, kSize / 2), 0.01);

    line->Remove();
    update();
    EXPECT_LT(rednessOf(render(), 25), 0.01);
    BaseObject::Free(line);
}

TEST_F(Hair, OfTheHostFollowsItsObjectAndItsMaterial) {
    BaseObject* hair = add(BaseObject::Alloc(objectType::hairObject), nullptr, "hair");
    hair->SetRelPos({-100, -50, 400});
    hair->GetDataInstance()->SetFloat(hairParam::length, 100);
    hair->GetDataInstance()->SetInt32(hairParam::count, 9);
    BaseMaterial* red = addRed();
    hair->MakeTag(tagType::hairMaterial)->SetParameter(hairMaterialParam::material, BaseLink(red));
    for (const Int32 width : {hairMaterialParam::rootWidth, hairMaterialParam::tipWidth}) red->SetParameter(width, 2.0);
    send();
    const Float thin = rednessOf(render());
    ASSERT_GT(thin, 0);

    for (const Int32 width : {hairMaterialParam::rootWidth, hairMaterialParam::tipWidth}) red->SetParameter(width, 6.0);
    hair->SetRelPos({100, -50, 400});
    update();
    const EnginePicture picture = render();
    EXPECT_NEAR(rednessOf(picture) / thin, 3, 0.5);
    EXPECT_LT(rednessOf(picture, kSize / 2, 0, kSize / 2), 0.01);
}

TEST_F(Hair, MovingHairIsSpreadOverItsWay) {
    document->SetFps(30);
    document->SetTime(BaseTime(10, 30));
    pluginPrefs->cameraMotionBlur = pluginPrefs->objectMotionBlur = true;
    BaseContainer& blur = *camera->MakeTag(tagType::LumoraCameraTag)->GetDataInstance();
    blur.SetBool(1448, true);
    blur.SetFloat(1449, 1 / 30.0); // seconds
    blur.SetInt32(1451, 2);        // around the frame
    LineObject* line = addLine(10, 10);
    send();
    const EnginePicture still = render();
    animationTrack(line, animatedMember::position).SetKey(BaseTime(0, 30), Vector(-1000, 0, 400));
    animationTrack(line, animatedMember::position).SetKey(BaseTime(20, 30), Vector(1000, 0, 400));
    for (const Int32 mode : {1, Int32(objectTagParam::blurByVertices)}) {
        SCOPED_TRACE(mode);
        tag->SetParameter(objectTagParam::motionBlurMode, mode);
        send();
        const EnginePicture moving = render();
        EXPECT_NEAR(rednessOf(moving) / rednessOf(still), 1, 0.2);
        EXPECT_LT(rednessOf(moving, 16, 15, 17), 0.5 * rednessOf(still, 16, 15, 17));
    }
}
