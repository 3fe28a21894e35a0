// Hair in the picture: lines that render as strands, and the host's hair.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/objects/ornatrix.h"
#include "core/objects/xParticles.h"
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
        BaseMaterial* red = BaseMaterial::Alloc(pluginId::LumoraMaterial);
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
    openShutter(*camera);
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

TEST_F(Hair, AClosedLineEndsAsItBegins) {
    LineObject* line = addLine(2, 1);
    line->GetSegmentsW()[0].closed = true;
    send();
    const Lumora::ApiNode* hair = meshNamed("line");
    ASSERT_NE(hair, nullptr);
    const std::vector<Lumora::Float3> points = hair->getFloat3Array(Lumora::Attribute::hairPoints);
    const std::vector<float> widths = hair->getFloatArray(Lumora::Attribute::hairWidths);
    ASSERT_EQ(points.size(), 5U);
    EXPECT_EQ(points.back(), points.front());
    EXPECT_FLOAT_EQ(widths.front(), 0.04F);
    EXPECT_FLOAT_EQ(widths[3], 0.02F);
    EXPECT_EQ(widths.back(), widths.front());
}

// Two keys: where the hair begins, and its look at the tip.
TEST_F(Hair, KeysOfAPlugInSayHowThickItIsAndItsColor) {
    static std::array<void*, 150> table{};
    static constexpr XpHairKey kKeys[] = {{0, 0, 9, 0}, {0, 0.5, 0.5, 0x0000ff}, {0, 1, 1, 0x00ff00}};
    table[1096 / sizeof(void*)] = reinterpret_cast<void*>(+[](const BaseTag*) -> Int32 { return 3; });
    table[1120 / sizeof(void*)] = reinterpret_cast<void*>(+[](const BaseTag*) -> const XpHairKey* { return kKeys; });
    ASSERT_TRUE(InstallLibrary(hostLibrary::particlesLibrary, table.data(), 1, sizeof table));
    addLine(10, 10)->MakeTag(tagType::xpHairKeys);
    send();
    const Lumora::ApiNode* hair = meshNamed("line");
    ASSERT_NE(hair, nullptr);
    const std::vector<Lumora::Float3> colors = hair->getFloat3Array(Lumora::Attribute::hairColors);
    const std::vector<float> widths = hair->getFloatArray(Lumora::Attribute::hairWidths);
    const float expected[][3] = {
        {0.1F, 1, 0}, {0.1F, 1, 0}, {0.4F / 3, 2 / 3.F, 1 / 3.F}, {0.2F, 0, 1}}; // width, colour
    ASSERT_EQ(colors.size(), std::size(expected));
    for (std::size_t i = 0; i < std::size(expected); ++i) {
        SCOPED_TRACE(i);
        EXPECT_NEAR(widths[i], expected[i][0], 1e-5);
        EXPECT_NEAR(colors[i].x, expected[i][1], 1e-5);
        EXPECT_NEAR(colors[i].y, expected[i][2], 1e-5);
    }
}

namespace {

// The strand of Hair::addLine.
struct OneStrand : OrnatrixHair, OrnatrixProvider {
    Int32 GetStrandCount() const override { return 1; }
    Int32 GetVertexCount() const override { return 4; }
    Bool GetPointCount(Int32, Int32& count) const override { return count = 4, true; }
    Bool GetPoints(Int32, Int32 count, Float32* points) const override {
        for (Int32 i = 0; i < count; ++i, points += 3) points[0] = points[2] = 0, points[1] = Float32(i) * 100 - 150;
        return true;
    }
    Bool GetWidths(Int32, Int32 count, Float32* widths) const override { return std::fill_n(widths, count, 20), true; }
    Int32 GetCoordinateKind(Int32) const override { return ofStrands; }
    Bool GetCoordinates(Int32, Int32, Float32*) const override { return false; }

    Int32 GetVersion() const override { return 1; }
    std::shared_ptr<void> GetInterface(const char* name, Int32) override {
        const Bool isHair = std::string(name) == "outputHair";
        return isHair ? std::shared_ptr<void>(std::shared_ptr<void>(), static_cast<OrnatrixHair*>(this)) : nullptr;
    }
};

} // namespace

TEST_F(Hair, OfOrnatrixLooksAsItsObjectSays) {
    LineObject* line = addLine(10, 10);
    send();
    const Float expected = rednessOf(render());
    line->Remove();
    BaseObject* object = add(BaseObject::Alloc(objectType::ornatrix), nullptr, "ornatrix");
    object->SetRelPos({0, 0, 400});
    static_cast<TextureTag*>(object->MakeTag(tagType::texture))->SetMaterial(addRed());
    send();
    EXPECT_LT(rednessOf(render()), 0.01); // the plug-in is not there

    OneStrand strand;
    answerDataRequests(object, [&](DataRequest& asked) {
        if (asked.key == 0) return false;
        *static_cast<GeData*>(asked.value) = GeData(static_cast<void*>(static_cast<OrnatrixProvider*>(&strand)));
        return true;
    });
    send();
    EXPECT_NEAR(rednessOf(render()) / expected, 1, 0.1);
    BaseObject::Free(line);
}
