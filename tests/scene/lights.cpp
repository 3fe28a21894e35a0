// Lights, skies and suns: their nodes, and what the picture shows of them.
#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/engine/engineContent.h"
#include "core/nodes/shaderLink.h"
#include "plugins/objects/objectFactory.h"
#include "scene/lights/lightCollector.h"
#include "scene/liveUpdates.h"
#include "tests/scene/renderedScene.h"

#include <numbers>

using Lumora::ApiNode, Lumora::Attribute, Lumora::Float2, Lumora::Float3, Lumora::NodeType, Lumora::Pin;

namespace {

class Lights : public RenderedScene {
protected:
    static void set(BaseList2D* node, Int32 id, const GeData& value) { node->SetParameter(id, value); }
    BaseObject* addLight(Int32 type, Bool withTag, const char* name = "light") {
        BaseObject* light = add(BaseObject::Alloc(objectType::light), nullptr, name);
        set(light, lightParam::type, type);
        set(light, lightParam::color, Vector(1));
        set(light, lightParam::brightness, 1.0);
        if (withTag) light->MakeTag(pluginId::LumoraLightTag);
        return light;
    }
    // A wall across the view of the camera, 400 units away.
    void addWall() {
        BaseObject* wall = add(BaseObject::Alloc(objectType::cube), nullptr, "wall");
        set(wall, primitiveParam::cubeSize, Vector(1000, 1000, 10));
        wall->SetRelPos({0, 0, 405});
    }
    void darken() { // by a black sky
        BaseTag* tag = add(BaseObject::Alloc(objectType::sky))->MakeTag(pluginId::LumoraEnvironmentTag);
        addRgbSpectrumToLink(tag, 1150, Vector());
    }

    static Float32 brightness(const Float3& p) { return (p.x + p.y + p.z) / 3; }
    // The middle of the light in the picture, from -1 to 1 to the right and up.
    static std::pair<Float, Float> center(const EnginePicture& picture) {
        Float sum = 0, x = 0, y = 0;
        for (Int32 row = 0; row < kSize; ++row)
            for (Int32 column = 0; column < kSize; ++column) {
                const Float light = brightness(picture.at(column, row));
                sum += light, x += light * (column + 0.5), y += light * (row + 0.5);
            }
        EXPECT_GT(sum, 0.5);
        return {2 * x / sum / kSize - 1, 1 - 2 * y / sum / kSize};
    }
    // Of all that the engine renders.
    static std::vector<ApiNode*> reached(NodeType type) {
        Lumora::ApiItemArray items;
        engineContent->renderTarget->collectItemTree(items);
        std::vector<ApiNode*> nodes;
        for (Lumora::ApiItem* item : items)
            if (ApiNode* node = item->toNode(); node && node->type() == type) nodes.push_back(node);
        return nodes;
    }
    static ApiNode* only(NodeType type) {
        const auto nodes = reached(type);
        EXPECT_EQ(nodes.size(), 1U) << Int32(type);
        return nodes.empty() ? nullptr : nodes.front();
    }
    Int32 look() {
        evaluate();
        return checkOtherUpdates(document);
    }
};

// Light from each kind falls where the host's light looks.
TEST_F(Lights, ShineWhereTheHostsDo) {
    addWall();
    darken();
    const struct {
        Int32 type;
        Int32 shape;
        Bool withTag;
    } kCases[] = {
        {lightType::spot, 0, true},
        {lightType::omni, 0, true},
        {lightType::area, lightShape::rectangle, false},
        {lightType::area, lightShape::disc, true},
        {lightType::area, lightShape::rectangle, true}, // a plain surface of the engine
        {lightType::area, lightShape::sphere, true},
    };
    for (const auto& each : kCases) {
        BaseObject* light = addLight(each.type, each.withTag);
        set(light, lightParam::areaShape, each.shape);
        set(light, lightParam::areaX, 40.0);
        set(light, lightParam::areaY, 40.0);
        set(light, lightParam::areaZ, 40.0);
        set(light, lightParam::areaVisible, false);
        set(light, lightParam::outerAngle, 60.0);
        if (each.withTag) set(light->GetTag(pluginId::LumoraLightTag), 1163, false);
        light->SetMl(MatrixMove({100, 100, 320})); // looks along z at the wall
        send();
        const auto [x, y] = center(render());
        EXPECT_NEAR(x, 0.45, 0.3) << each.type << " " << each.shape;
        EXPECT_NEAR(y, 0.45, 0.3) << each.type << " " << each.shape;
        light->Remove();
        BaseList2D::Free(light);
    }
}

// In an empty and black scene, also after an edit.
TEST_F(Lights, ABeamInFogIsSeenFromTheSide) {
    darken();
    BaseObject* light = createObjectByType("spotlight", 0, document);
    light->SetMl(MatrixMove({80, 300, 400}) * HPBToMatrix(VectorToHPB(Vector(0, -1, 0))));
    send();
    EXPECT_NEAR(center(render()).first, 0.4, 0.3);
    set(light->GetTag(pluginId::LumoraLightTag), nodes::lightTagParam::power, 200.0);
    look();
    EXPECT_NEAR(center(render()).first, 0.4, 0.3);
}

// A box is lit on the side that looks towards the light.
TEST_F(Lights, ComeFromTheDirectionThatTheHostSays) {
    darken();
    BaseObject* box = add(BaseObject::Alloc(objectType::cube), nullptr, "box");
    set(box, primitiveParam::cubeSize, Vector(100));
    box->SetMl(MatrixMove({0, 0, 400}) * MatrixRotY(std::numbers::pi / 4)); // two sides show
    for (const Bool sun : {false, true})
        for (const Float side : {-1.0, 1.0}) {
            BaseObject* light = addLight(lightType::distant, !sun);
            if (sun) light->MakeTag(pluginId::LumoraDayLightTag);
            // From the camera's side, and from the left or right.
            light->SetMl(HPBToMatrix(VectorToHPB(Vector(-side, sun ? -0.3 : 0, 1)), rotationOrder::orderHpb));
            send();
            for (const ApiNode* plain : reached(NodeType::directionalLight))
                EXPECT_LT(plain->getPinFloat3(Pin::direction).z, 0); // in the host's axes
            const EnginePicture picture = render();
            const Float32 left = brightness(picture.at(kSize / 2 - 2, kSize / 2)),
                          right = brightness(picture.at(kSize / 2 + 2, kSize / 2));
            EXPECT_GT(side < 0 ? left : right, 1.5 * (side < 0 ? right : left)) << sun << " " << side;
            light->Remove();
            BaseList2D::Free(light);
        }
}

// A lamp shows its picture upright, whether it is a mesh or a plain surface of the engine.
TEST_F(Lights, ShowTheirTextureUpright) {
    constexpr Int32 kWidth = 8;
    AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
    ASSERT_EQ(image->Init(kWidth, kWidth), imageResult::IMAGERESULT_OK);
    for (Int32 y = 0; y < kWidth; ++y)
        for (Int32 x = 0; x < kWidth; ++x) {
            const Int32 value = x < kWidth / 2 && y < kWidth / 2 ? 255 : 0; // the upper left quarter
            image->SetPixel(x, y, value, value, value);
        }
    const Filename file((home.path + "/corner.png").c_str());
    ASSERT_EQ(image->Save(file, fileFormat::FILTER_PNG, nullptr, 0), imageResult::IMAGERESULT_OK);

    darken();
    BaseObject* light = addLight(lightType::area, true);
    set(light, lightParam::areaShape, lightShape::rectangle);
    set(light, lightParam::areaX, 200.0);
    set(light, lightParam::areaY, 200.0);
    light->SetMl(MatrixMove({0, 0, 400}) * MatrixRotY(std::numbers::pi)); // looks at the camera
    BaseTag* tag = light->GetTag(pluginId::LumoraLightTag);
    BaseShader* texture = BaseShader::Alloc(pluginId::ImageTexture);
    tag->InsertShader(texture);
    set(texture, 1100, file.GetString());
    set(tag, 1155, BaseLink(texture));
    set(tag, 1159, 1); // emission by texture
    for (const Bool plain : {false, true}) {
        set(tag, 1183, plain);
        send();
        EXPECT_EQ(reached(NodeType::quadLight).size(), plain ? 1U : 0U);
        const auto [x, y] = center(render());
        EXPECT_LT(x, -0.05) << plain;
        EXPECT_GT(y, 0.05) << plain;
    }
}

TEST_F(Lights, TakeTheirLookFromTagOrHost) {
    BaseObject* light = addLight(lightType::area, false);
    set(light, lightParam::areaShape, lightShape::rectangle);
    set(light, lightParam::areaX, 200.0);
    set(light, lightParam::areaY, 300.0);
    set(light, lightParam::color, Vector(0.5, 0.25, 1));
    set(light, lightParam::brightness, 3.0);
    send();
    const ApiNode* emission = only(NodeType::textureEmission);
    EXPECT_EQ(emission->getPinFloat(Pin::power), 3);
    EXPECT_EQ(emission->connectedNode(Pin::emissionTexture)->getFloat3(Attribute::value), (Float3{0.5F, 0.25F, 1}));

    BaseTag* tag = light->MakeTag(pluginId::LumoraLightTag);
    set(tag, 1151, 40.0);
    set(tag, 1152, 3000.0);
    set(tag, 1165, 4);
    EXPECT_NE(look(), 0);
    const ApiNode* quad = only(NodeType::quadLight);
    EXPECT_EQ(quad->connectedNode(Pin::size)->getFloat2(Attribute::value), (Float2{2, 3}));
    emission = only(NodeType::blackBodyEmission);
    EXPECT_EQ(emission->getPinFloat(Pin::power), 40);
    EXPECT_EQ(emission->getPinFloat(Pin::temperature), 3000);
    EXPECT_EQ(emission->getPinInt(Pin::lightPassId), 4);
    EXPECT_EQ(quad->connectedNode(Pin::objectLayer)->getPinBool(Pin::cameraVisibility), true);

    set(tag, 1160, true); // the host's colour, and its brightness on top
    set(tag, 1163, false);
    look();
    EXPECT_EQ(emission->getPinFloat(Pin::power), 120);
    EXPECT_EQ(emission->connectedNode(Pin::emissionTexture)->getFloat3(Attribute::value), (Float3{0.5F, 0.25F, 1}));
    EXPECT_EQ(quad->connectedNode(Pin::objectLayer)->getPinBool(Pin::cameraVisibility), false);
}

TEST_F(Lights, TexturesFollowTheLinearWorkflow) {
    BaseObject* light = addLight(lightType::area, true);
    BaseTag* tag = light->GetTag(pluginId::LumoraLightTag);
    BaseShader* texture = BaseShader::Alloc(shaderType::colorShader);
    tag->InsertShader(texture);
    set(texture, colorShaderParam::color, Vector(0.5));
    set(tag, 1155, BaseLink(texture));
    set(tag, 1159, 1); // emission by texture
    send();
    for (const Int32 isLinear : {1, 0}) {
        set(document, documentParam::linearWorkflow, isLinear);
        look();
        const ApiNode* color = only(NodeType::textureEmission)->connectedNode(Pin::emissionTexture);
        ASSERT_TRUE(color);
        EXPECT_NEAR(color->getFloat3(Attribute::value).x, isLinear ? 0.5 : 0.214, 0.01);
    }
}

TEST_F(Lights, HaveTheConeOfTheHost) {
    BaseObject* light = addLight(lightType::spot, true);
    set(light, lightParam::outerAngle, 40.0);
    set(light, lightParam::innerAngle, 30.0);
    send();
    const ApiNode* spot = only(NodeType::spotLight);
    EXPECT_FLOAT_EQ(spot->getPinFloat(Pin::innerAngleRatio), 0.75);
    EXPECT_FLOAT_EQ(only(NodeType::spotlightDistribution)->getPinFloat(Pin::outerAngle), 40);
    EXPECT_FLOAT_EQ(spot->getPinFloat(Pin::doorHardness), 0.08F);
    // It has no temperature.
    const ApiNode* emission = only(NodeType::textureEmission);
    EXPECT_FLOAT_EQ(emission->connectedNode(Pin::emissionTexture)->getFloat(Attribute::value), 0.5);
}

TEST_F(Lights, ComeGoAndStayAsTheyAre) {
    BaseObject* first = addLight(lightType::area, false, "first");
    BaseObject* second = addLight(lightType::omni, true, "second");
    send();
    look(), look();
    Lumora::Testing::recordWrites(true);
    EXPECT_EQ(look(), 0);
    Lumora::Testing::recordWrites(false);
    for (const auto& write : Lumora::Testing::recordedWrites()) EXPECT_FALSE(write.changed) << write.id;

    const ApiNode* kept = only(NodeType::omniLight);
    EXPECT_EQ(lightCollector->findObjectOfNode(kept), second);
    first->Remove();
    BaseList2D::Free(first);
    EXPECT_NE(look(), 0);
    EXPECT_EQ(only(NodeType::omniLight), kept);
    EXPECT_TRUE(reached(NodeType::textureEmission).empty());
    const ApiNode* group = getMainGroup()->connectedNodeIx(mainGroupInput::lights);
    EXPECT_EQ(group->getInt(Attribute::inputCount), 1);
    EXPECT_EQ(look(), 0);
}

// ---- Environments

TEST_F(Lights, OfTheSkyFillTheirPins) {
    const auto environment = [](Pin pin) {
        const ApiNode* output = engineContent->renderTarget->connectedNode(pin);
        return output ? output->connectedNode(Pin::input) : nullptr;
    };
    send();
    look(), look();
    const ApiNode* first = environment(Pin::environment);
    ASSERT_EQ(first->type(), NodeType::textureEnvironment);
    EXPECT_GT(first->connectedNode(Pin::texture)->getFloat3(Attribute::value).x, 0.1);
    EXPECT_EQ(environment(Pin::visibleEnvironment), nullptr);
    EXPECT_EQ(look(), 0);

    BaseObject* sun = addLight(lightType::distant, false, "sun");
    BaseTag* tag = sun->MakeTag(pluginId::LumoraDayLightTag);
    set(tag, 1249, 1);
    EXPECT_NE(look(), 0);
    EXPECT_EQ(environment(Pin::environment)->type(), NodeType::planetaryEnvironment);
    set(tag, 1249, 0);
    set(tag, 1230, 5.0);
    EXPECT_NE(look(), 0);
    first = environment(Pin::environment);
    ASSERT_EQ(first->type(), NodeType::daylightEnvironment);
    EXPECT_EQ(first->getPinFloat(Pin::skyTurbidity), 5);
    Lumora::Testing::recordWrites(true);
    sun->SetRelRot({0, -1, 0});
    EXPECT_NE(look(), 0);
    Lumora::Testing::recordWrites(false);
    for (const auto& write : Lumora::Testing::recordedWrites())
        EXPECT_TRUE(!write.changed || write.id == Int32(Pin::direction)) << write.id;
    EXPECT_EQ(look(), 0);

    set(tag, 1245, 1); // for the camera only
    EXPECT_NE(look(), 0);
    EXPECT_EQ(environment(Pin::visibleEnvironment)->type(), NodeType::daylightEnvironment);
    EXPECT_EQ(environment(Pin::environment)->type(), NodeType::textureEnvironment);
    sun->Remove();
    EXPECT_NE(look(), 0);
    EXPECT_EQ(engineContent->renderTarget->connectedNode(Pin::visibleEnvironment), nullptr);
}

// What would light the scene without the sun.
TEST_F(Lights, OfTheSunMixWithTheColorOfTheEnvironment) {
    BaseTag* tag = addLight(lightType::distant, false, "sun")->MakeTag(pluginId::LumoraDayLightTag);
    set(tag, 1237, true);
    send();
    ApiNode* sky = only(NodeType::daylightEnvironment);
    EXPECT_GT(sky->connectedNode(Pin::texture)->getFloat3(Attribute::value).x, 0.1);
    set(tag, 1237, false);
    look();
    EXPECT_EQ(sky->connectedNode(Pin::texture), nullptr);
}

TEST_F(Lights, OfASkyShowItsTexture) {
    BaseObject* sky = add(BaseObject::Alloc(objectType::sky), nullptr, "sky");
    BaseTag* tag = sky->MakeTag(pluginId::LumoraEnvironmentTag);
    BaseShader* image = BaseShader::Alloc(pluginId::ImageTexture);
    tag->InsertShader(image);
    set(tag, 1150, BaseLink(image));
    set(tag, 1151, 2.0);
    set(tag, 1155, 0.25);
    set(tag, 1158, 7.0);
    sky->SetRelRot({std::numbers::pi / 2, 0, 0});
    send();
    const ApiNode* environment = only(NodeType::textureEnvironment);
    EXPECT_EQ(environment->getPinFloat(Pin::power), 2);
    EXPECT_EQ(environment->getPinFloat(Pin::mediumThickness), 7);
    const Float3 turns = only(NodeType::imageTexture)->connectedNode(Pin::transform)->getFloat3(Attribute::translation);
    EXPECT_NEAR(turns.x, 0.25, 1e-6);
    EXPECT_NEAR(turns.y, 0.25, 1e-6);
    // Also when it is made of others.
    BaseShader* inverted = BaseShader::Alloc(pluginId::InvertTexture);
    tag->InsertShader(inverted);
    set(inverted, 1110, BaseLink(image));
    set(tag, 1150, BaseLink(inverted));
    EXPECT_NE(look(), 0);
    EXPECT_EQ(only(NodeType::uvwTransform)->connectedNode(Pin::transform)->getFloat3(Attribute::translation), turns);
    EXPECT_EQ(look(), 0);

    // The short rays of direct lighting take a texture of their own.
    ApiNode* kernel = engineContent->renderTarget->createInternal(Pin::kernel, NodeType::directLightingKernel);
    BaseShader* number = BaseShader::Alloc(pluginId::FloatTexture);
    tag->InsertShader(number);
    set(tag, 1163, BaseLink(number));
    look(), look();
    ASSERT_NE(kernel->connectedNode(Pin::aoTexture), nullptr);
    EXPECT_EQ(kernel->connectedNode(Pin::aoTexture)->connectedNode(Pin::input)->type(), NodeType::floatTexture);
    EXPECT_EQ(look(), 0);
    set(tag, 1163, BaseLink());
    EXPECT_NE(look(), 0);
    const ApiNode* left = kernel->connectedNode(Pin::aoTexture);
    EXPECT_TRUE(!left || left->type() != NodeType::textureOutput);
}

// Without a tag the material on the sky counts.
TEST_F(Lights, OfASkyShowTheColorOfItsMaterial) {
    BaseObject* sky = add(BaseObject::Alloc(objectType::sky), nullptr, "sky");
    BaseMaterial* material = BaseMaterial::Alloc(materialType::standardMaterial);
    document->InsertMaterial(material);
    set(material, standardParam::color, Vector(0.8, 0.4, 0));
    set(material, standardParam::colorBrightness, 0.5);
    static_cast<TextureTag*>(sky->MakeTag(tagType::texture))->SetMaterial(material);
    send();
    const ApiNode* environment = only(NodeType::textureEnvironment);
    EXPECT_EQ(environment->connectedNode(Pin::texture)->getFloat3(Attribute::value), (Float3{0.4F, 0.2F, 0}));

    BaseShader* image = BaseShader::Alloc(pluginId::ImageTexture);
    material->InsertShader(image);
    set(material, standardParam::colorLink, BaseLink(image));
    set(material, standardParam::colorMix, 0.25);
    look(), look();
    EXPECT_EQ(only(NodeType::textureEnvironment), environment);
    EXPECT_EQ(reached(NodeType::mixTexture).size(), 1U);
    EXPECT_EQ(reached(NodeType::imageTexture).size(), 1U);
    EXPECT_EQ(look(), 0);
}

} // namespace
