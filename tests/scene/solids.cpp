// Geodex shapes in the picture: alone, joined, and made by a script.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/parameter.h"
#include "plugins/objects/geodex.h"
#include "res/description/Geodex.h"
#include "res/description/GeodexOp.h"
#include "res/description/ScatterObject.h"
#include "tests/scene/renderedScene.h"

namespace {

class Solids : public RenderedScene {
protected:
    BaseObject* addShape(Int32 kind, BaseObject* parent, const Vector& at) {
        BaseObject* object = add(BaseObject::Alloc(pluginId::GeodexObject), parent, "shape");
        object->SetParameter(geodexParam::shape, kind);
        object->SetRelPos(at);
        return object;
    }
    // A red box with a hole in its upper right corner.
    BaseObject* addCutBox(BaseObject* parent = nullptr) {
        BaseObject* cut = add(BaseObject::Alloc(pluginId::GeodexOp), parent, "cut");
        cut->SetParameter(geodexOpParam::operation, Int32(Lumora::NodeType::sdfSubtract));
        cut->SetParameter(geodexOpParam::smoothing, 0.0);
        addShape(geodexShape::sphere, cut, {80, 80, 0})->SetParameter(geodexParam::radius, 60.0);
        BaseObject* box = addShape(geodexShape::box, cut, {}); // above the sphere, which is cut away
        for (const Int32 edge : {geodexParam::width, geodexParam::height}) box->SetParameter(edge, 300.0);
        paint(cut);
        return cut;
    }
    void paint(BaseObject* object) {
        BaseMaterial* red = BaseMaterial::Alloc(pluginId::LumoraMaterial);
        red->SetParameter(nodes::universalMaterial::albedoColor, Vector(0.8, 0, 0));
        document->InsertMaterial(red);
        static_cast<TextureTag*>(object->MakeTag(tagType::texture))->SetMaterial(red);
    }
    // At a place in front of the camera, 200 to each side.
    static Bool isRed(const EnginePicture& picture, Float x, Float y) {
        const auto pixel = [](Float at) { return std::uint32_t((at / 200 + 1) / 2 * kSize); };
        const Lumora::Float3& color = picture.at(pixel(x), pixel(-y));
        return color.x > 3 * color.y;
    }
};

} // namespace

TEST_F(Solids, ABoxIsCutByASphereThatMayMove) {
    BaseObject* cut = addCutBox();
    cut->SetRelPos({0, 0, 400});
    BaseObject* sphere = cut->GetDownLast();
    send();
    EnginePicture picture = render();
    EXPECT_FALSE(isRed(picture, 80, 80)); // the background shows through the hole
    EXPECT_TRUE(isRed(picture, -80, -80));
    EXPECT_FALSE(isRed(picture, 180, 0));

    sphere->SetRelPos({-80, -80, 0});
    update();
    picture = render();
    EXPECT_TRUE(isRed(picture, 80, 80));
    EXPECT_FALSE(isRed(picture, -80, -80));
}

TEST_F(Solids, WhatAnOperatorLeavesOutIsNamed) {
    BaseObject* cut = addCutBox();
    addShape(geodexShape::box, add(BaseObject::Alloc(objectType::null), cut, "parts"), {});
    send();
    EXPECT_TRUE(std::ranges::any_of(
        consoleLines(), [](const String& line) { return line.Contains("(warning") && line.Contains("\"parts\""); }));
}

TEST_F(Solids, CopiesHaveTheHolesToo) {
    const auto expectCutBox = [&](const char* copiedBy) {
        send();
        const EnginePicture picture = render();
        EXPECT_FALSE(isRed(picture, 80, 80)) << copiedBy;
        EXPECT_TRUE(isRed(picture, -80, -80)) << copiedBy;
    };
    BaseObject* source = addCutBox();
    source->SetRenderMode(BaseObject::renderOff);
    BaseObject* instance = addInstance(source, {0, 0, 400});
    expectCutBox("an instance");

    BaseObject::Free(instance);
    PolygonObject* ground = addQuad(); // as good as a point
    ground->SetRelPos({0, 0, 400});
    BaseObject* scatter = add(BaseObject::Alloc(pluginId::ScatterObject));
    scatter->SetParameter(scatterParam::surface, GeData(BaseLink(ground)));
    scatter->SetParameter(scatterParam::type, Int32(scatterParam::vertices));
    scatter->SetParameter(scatterParam::normalBlend, 0.0);
    addCutBox(scatter);
    expectCutBox("a scatter object");
}

TEST_F(Solids, ScriptsMakeShapes) {
    BaseObject* ball = addShape(geodexShape::script, nullptr, {0, 0, 400});
    paint(ball);
    send();
    const EnginePicture picture = render();
    EXPECT_TRUE(isRed(picture, 70, 0)); // a metre wide
    EXPECT_FALSE(isRed(picture, 150, 0));
    EXPECT_EQ(getPrmVector(ball, geodexParam::bounds, {}), Vector(1000)); // ten metres

    UnitScaleData metres;
    metres.metres = 1;
    document->GetDataInstance()->SetCustomData(documentParam::unitScale, metres);
    ball = addShape(geodexShape::script, nullptr, {});
    evaluate();
    EXPECT_EQ(getPrmVector(ball, geodexParam::bounds, {}), Vector(10));
}

TEST_F(Solids, BoundsOfZeroStay) {
    const std::pair<BaseObject*, Int32> stored[] = {
        {addShape(geodexShape::script, nullptr, {}), geodexParam::bounds},
        {add(BaseObject::Alloc(pluginId::GeodexOp)), geodexOpParam::bounds},
    };
    for (const auto& [object, id] : stored) object->SetParameter(id, Vector());
    evaluate();
    for (const auto& [object, id] : stored) EXPECT_EQ(getPrmVector(object, id, Vector(1)), Vector());
}
