// Texture tags laid over each other.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/shaderLink.h"
#include "scene/liveUpdates.h"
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
    // From red over green to blue.
    static BaseShader* addRampTo(BaseMaterial* material) {
        BaseShader* shader =
            addShaderToLink(material, nodes::universalMaterial::albedoLink, shaderType::gradientShader);
        Gradient ramp;
        ramp.FlushKnots();
        for (const auto& [position, color] :
             {std::pair(0.0, Vector(1, 0, 0)), {0.5, Vector(0, 1, 0)}, {1.0, Vector(0, 0, 1)}})
            ramp.InsertKnot({.color = color, .position = position});
        shader->GetDataInstance()->SetData(gradientShaderParam::gradient, GeData(ramp));
        shader->SetParameter(nodeEntry::bakeMode, 256);
        return shader;
    }
    BaseMaterial* addRamp() { // wholly opaque
        BaseMaterial* material = addMaterial();
        addRampTo(material);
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
        {textureProjection::camera, textureProjection::uvw},
    };
    for (const auto& [projection, base] : kProjections) {
        SCOPED_TRACE(std::to_string(projection) + " over " + std::to_string(base));
        const auto addTiled = [&] {
            TextureTag* tag = cover(ramp, projection);
            tag->SetParameter(textureTagParam::tilesX, 2.0);
            tag->SetParameter(textureTagParam::tilesY, 3.0);
            tag->SetParameter(textureTagParam::offsetX, 0.1);
            tag->SetParameter(textureTagParam::camera, BaseLink(camera));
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

// A tag may be turned about all axes, a camera aims.
TEST_F(Stacks, LieAsTheirTagsAndCamerasAreTurned) {
    const Matrix turn = HPBToMatrix({0.7, 0.3, 0.6});
    const auto row = [&] {
        send();
        const EnginePicture picture = render();
        std::vector<Lumora::Float3> colors;
        for (std::uint32_t x = 11; x < 24; ++x) colors.push_back(picture.at(x, x));
        return colors;
    };
    const auto expectSame = [](const auto& some, const auto& others) {
        for (std::size_t i = 0; i < some.size(); ++i) {
            EXPECT_NEAR(some[i].x, others[i].x, 0.05) << i;
            EXPECT_NEAR(some[i].z, others[i].z, 0.05) << i;
        }
    };
    BaseMaterial *ramp = addRamp(), *plain = addMaterial();
    TextureTag* tag = cover(ramp, textureProjection::flat);
    tag->SetMl(turn);
    const auto alone = row();
    tag->Remove();
    cover(plain, textureProjection::uvw);
    tag = cover(ramp, textureProjection::flat);
    tag->SetMl(turn);
    expectSame(row(), alone);

    // A thrown picture looks the same from where it is thrown.
    tag->SetParameter(textureTagParam::projection, Int32(textureProjection::camera));
    tag->SetParameter(textureTagParam::camera, BaseLink(camera));
    const auto straight = row();
    const Matrix wallAt = MatrixMove({0, 0, 400}), aim = HPBToMatrix({0.7, 0.3, 0});
    camera->SetMl(wallAt * aim * wallAt.GetInverse() * camera->GetMl());
    expectSame(row(), straight);
}

// Whoever looks from where a picture is thrown sees all of it, upright.
TEST_F(Stacks, ThrownPicturesFillTheViewOfTheirCamera) {
    constexpr Int32 kCell = kSize / 4;
    const std::string cells = "rggb"
                              "bgrr"
                              "grbb"
                              "brgr";
    const TestHome home;
    const Filename file((home.path + "/cells.png").c_str());
    const AutoFree<BaseBitmap> picture(BaseBitmap::Alloc());
    picture->Init(kSize, kSize);
    for (Int32 y = 0; y < kSize; ++y)
        for (Int32 x = 0; x < kSize; ++x) {
            const char color = cells[std::size_t(y / kCell * 4 + x / kCell)];
            picture->SetPixel(x, y, 255 * (color == 'r'), 255 * (color == 'g'), 255 * (color == 'b'));
        }
    picture->Save(file, fileFormat::FILTER_PNG, nullptr, 0);
    BaseMaterial *plain = addMaterial(), *decal = addMaterial();
    addImageTextureToLink(decal, nodes::universalMaterial::albedoLink, file.GetString());
    addFloatTextureToLink(decal, nodes::universalMaterial::opacityLink, 1);
    for (const Int32 side : {primitiveParam::planeWidth, primitiveParam::planeHeight}) wall->SetParameter(side, 2000.0);
    cover(plain, textureProjection::uvw);
    cover(decal, textureProjection::camera)->SetParameter(textureTagParam::camera, BaseLink(camera));
    for (const Vector& aim : {Vector(), Vector(0.5, 0.3, 0), Vector(0.5, 0.3, 0.6)}) {
        SCOPED_TRACE("heading " + std::to_string(aim.x) + ", bank " + std::to_string(aim.z));
        camera->SetRelRot(aim);
        send();
        const EnginePicture seen = render();
        std::string shown;
        for (std::uint32_t y = kCell / 2; y < kSize; y += kCell)
            for (std::uint32_t x = kCell / 2; x < kSize; x += kCell) {
                const Lumora::Float3& c = seen.at(x, y);
                shown += c.x > 2 * std::max(c.y, c.z)   ? 'r'
                         : c.y > 2 * std::max(c.x, c.z) ? 'g'
                         : c.z > 2 * std::max(c.x, c.y) ? 'b'
                                                        : '-';
            }
        EXPECT_EQ(shown, cells);
    }
}

// Materials in a mix lie where its tag puts them, also below a decal that has the mesh's coordinates.
TEST_F(Stacks, KeepTheTilesOfTheMixBelow) {
    BaseMaterial *mix = BaseMaterial::Alloc(pluginId::LumoraMixMaterial), *clear = addMaterial();
    document->InsertMaterial(mix);
    for (const Int32 link : {nodes::mixMaterial::first, nodes::mixMaterial::second})
        mix->SetParameter(link, BaseLink(addRamp()));
    addFloatTextureToLink(clear, nodes::universalMaterial::opacityLink, 0);
    cover(mix, textureProjection::flat)->SetParameter(textureTagParam::tilesX, 3.0);
    send();
    const EnginePicture alone = render();
    cover(clear, textureProjection::uvw);
    send();
    const EnginePicture stacked = render();
    for (std::uint32_t x = 8; x < 24; ++x) {
        EXPECT_NEAR(stacked.at(x, 16).x, alone.at(x, 16).x, 0.05) << x;
        EXPECT_NEAR(stacked.at(x, 16).z, alone.at(x, 16).z, 0.05) << x;
    }
}

// Whatever its opacity is made of.
TEST_F(Stacks, DecalsWithoutTilesShowOnce) {
    const TestHome home;
    const Filename file((home.path + "/white.png").c_str());
    const AutoFree<BaseBitmap> white(BaseBitmap::Alloc());
    white->Init(8, 8);
    white->Clear(255, 255, 255);
    white->Save(file, fileFormat::FILTER_PNG, nullptr, 0);
    BaseMaterial *wood = addMaterial(), *label = addMaterial();
    wood->SetParameter(nodes::universalMaterial::albedoColor, Vector(0.8, 0, 0));
    label->SetParameter(nodes::universalMaterial::albedoColor, Vector(0, 0, 0.8));
    addImageTextureToLink(label, nodes::universalMaterial::opacityLink, file.GetString());
    cover(wood, textureProjection::uvw);
    TextureTag* tag = cover(label, textureProjection::uvw);
    for (const Int32 tiles : {textureTagParam::tilesX, textureTagParam::tilesY}) tag->SetParameter(tiles, 3.0);
    const auto getShare = [&](Bool repeats) { // of the decal in the picture
        tag->SetParameter(textureTagParam::seamless, repeats);
        send();
        Int32 blue = 0, red = 0;
        for (const Lumora::Float3& color : render().pixels) blue += color.z > 2 * color.x, red += color.x > 2 * color.z;
        return Float(blue) / (blue + red);
    };
    EXPECT_EQ(getShare(true), 1);
    EXPECT_NEAR(getShare(false), 1.0 / 9, 0.03);
    Lumora::ApiNodeArray images;
    Lumora::ApiProjectManager::rootNodeGraph()->findNodes(Lumora::NodeType::imageTexture, images, true);
    const auto endsAtBorders = [](const Lumora::ApiNode* image) { return image->getPinInt(Lumora::Pin(15)) == 1; };
    EXPECT_EQ(std::ranges::count_if(images, endsAtBorders), 1); // that of the decal, not the material's own

    enum : Int32 { gradientGenerator = 17, type = 1200, gradientType = 1215, repetition, repetitionMode };
    BaseShader* gradient = addShaderToLink(label, nodes::universalMaterial::opacityLink, pluginId::CustomTexture);
    gradient->SetParameter(type, gradientGenerator);
    gradient->SetParameter(gradientType, 1); // around a point, and white beyond it
    gradient->SetParameter(repetition, 20.0);
    gradient->SetParameter(repetitionMode, 2);
    EXPECT_GT(getShare(true), 0.95);
    EXPECT_NEAR(getShare(false), 1.0 / 9, 0.03);

    label->SetParameter(nodes::universalMaterial::opacityLink, BaseLink()); // thin all over
    for (const Float opacity : {0.9, 1.0}) {
        label->SetParameter(nodes::universalMaterial::opacity, opacity);
        EXPECT_EQ(getShare(true), 1);
        EXPECT_NEAR(getShare(false), 1.0 / 9, 0.03);
    }
}

// As other materials do, and without a change of their own.
TEST_F(Stacks, DecalsPlayTheirSequences) {
    const TestHome home;
    const Vector colors[] = {{0, 1, 0}, {0, 0, 1}};
    for (Int32 i = 0; i < 2; ++i) {
        const AutoFree<BaseBitmap> picture(BaseBitmap::Alloc());
        picture->Init(4, 4);
        picture->Clear(0, i == 0 ? 255 : 0, i == 1 ? 255 : 0);
        picture->Save(Filename((home.path + "/shot_" + std::to_string(i) + ".png").c_str()), fileFormat::FILTER_PNG,
                      nullptr, 0);
    }
    BaseMaterial *wood = addMaterial(), *film = addMaterial();
    BaseShader* image =
        addImageTextureToLink(film, nodes::universalMaterial::albedoLink, String(home.path + "/shot_0.png"));
    image->SetParameter(nodes::imageTexture::lastFrame, 1);
    addFloatTextureToLink(film, nodes::universalMaterial::opacityLink, 1);
    cover(wood, textureProjection::uvw);
    cover(film, textureProjection::uvw);
    send();
    const auto follow = [&](Int32 frame) {
        document->SetTime(BaseTime(frame, document->GetFps()));
        checkMaterialUpdates();
        return update();
    };
    for (const Int32 frame : {0, 1, 0}) {
        follow(frame);
        const Lumora::Float3 shown = render().at(kSize / 2, kSize / 2);
        EXPECT_EQ(shown.z > shown.y, colors[frame].z > 0) << frame;
    }
    addRampTo(film); // is baked, and stands still
    for (const Int32 frame : {0, 1}) follow(frame);
    EXPECT_EQ(follow(2), 0);
}

// The relief is that of whatever lies below, also below layers and in materials made of others.
TEST_F(Stacks, DecalsLeaveTheReliefAndClearOnesTheColour) {
    BaseMaterial *clear = addMaterial(), *paint = addMaterial(), *flat = addMaterial();
    addFloatTextureToLink(clear, nodes::universalMaterial::opacityLink, 0);
    addFloatTextureToLink(paint, nodes::universalMaterial::opacityLink, 1);
    paint->SetParameter(nodes::universalMaterial::albedoColor, Vector(0, 0, 0.8));
    flat->SetParameter(nodes::universalMaterial::albedoColor, Vector(0.8, 0, 0));
    const auto displace = [](BaseList2D* node, Int32 color, Int32 link) {
        node->SetParameter(color, Vector(0.8, 0, 0));
        BaseShader* displacement = addShaderToLink(node, link, pluginId::LumoraDisplacement);
        displacement->SetParameter(nodes::displacement::height, 100.0);
        addFloatTextureToLink(displacement, nodes::displacement::texture, 1);
    };
    const auto add = [&](Int32 type) {
        BaseMaterial* made = BaseMaterial::Alloc(type);
        document->InsertMaterial(made);
        return made;
    };
    BaseMaterial *rock = addMaterial(), *mix = add(pluginId::LumoraMixMaterial),
                 *layered = add(pluginId::LumoraLayeredMaterial), *composite = add(pluginId::LumoraBlendMaterial);
    displace(rock, nodes::universalMaterial::albedoColor, nodes::universalMaterial::displacementLink);
    mix->SetParameter(nodes::mixMaterial::first, BaseLink(rock));
    mix->SetParameter(nodes::mixMaterial::second, BaseLink(flat));
    addFloatTextureToLink(mix, nodes::mixMaterial::amountLink, 0.8);
    composite->SetParameter(nodes::blendMaterial::count, 2);
    const auto displacePart = [&](BaseMaterial* material, Int32 part) {
        displace(addShaderToLink(material, nodes::blendMaterial::firstPart + part, pluginId::LumoraSubMaterial),
                 nodes::subMaterial::albedoColor, nodes::subMaterial::displacementLink);
    };
    displacePart(layered, 0);
    displacePart(composite, 1);
    const auto look = [&](auto isSeen) {
        send();
        return std::ranges::count_if(render().pixels, isSeen);
    };
    const auto isRed = [](const Lumora::Float3& c) { return c.x > 2 * c.z; };
    const auto isBlue = [](const Lumora::Float3& c) { return c.z > 2 * c.x; };
    constexpr Int32 kFlat = kSize * kSize * 9 / 16;
    for (BaseMaterial* base : {rock, mix, layered, composite}) {
        SCOPED_TRACE(base->GetTypeName().ToUtf8());
        TextureTag* below = cover(base, textureProjection::uvw);
        const auto alone = look(isRed);
        EXPECT_GT(alone, kFlat * 3 / 2); // nearer to the camera
        TextureTag* above = cover(clear, textureProjection::uvw);
        EXPECT_EQ(look(isRed), alone);
        above->SetMaterial(paint);
        EXPECT_EQ(look(isBlue), alone);
        below->Remove();
        above->Remove();
    }
}

// Whatever kind of material it is: through its holes one sees the material below.
TEST_F(Stacks, DecalsOfEveryKindShowWhatIsBelow) {
    enum : Int32 { albedo = 2515, specular = 2523, opacity = 2545, part = 1300, partOpacity = 1413 };
    const auto add = [&](Int32 type) {
        BaseMaterial* made = BaseMaterial::Alloc(type);
        document->InsertMaterial(made);
        return made;
    };
    const auto cutOut = [](BaseList2D* node, Int32 link) { addShaderToLink(node, link, pluginId::ChecksMixTexture); };
    BaseMaterial* wood = addMaterial();
    wood->SetParameter(albedo, Vector(0.8, 0, 0));
    BaseMaterial* net = addMaterial();
    net->SetParameter(albedo, Vector(0, 0, 0.8));
    cutOut(net, opacity);

    BaseMaterial* surface = add(pluginId::StandardSurface);
    surface->SetParameter(2517, Vector(0, 0, 1));
    surface->SetParameter(specular, 0.0);
    cutOut(surface, 2592);
    BaseMaterial* mix = add(pluginId::LumoraMixMaterial);
    for (const Int32 link : {1271, 1272}) mix->SetParameter(link, BaseLink(net));
    std::vector<BaseMaterial*> decals{net, surface, mix};
    for (const Int32 type : {Int32(pluginId::LumoraBlendMaterial), Int32(pluginId::LumoraLayeredMaterial)}) {
        BaseMaterial* made = decals.emplace_back(add(type));
        made->SetParameter(1200, 1);
        BaseShader* layer = addShaderToLink(made, part, pluginId::LumoraSubMaterial);
        layer->SetParameter(1400, 1);
        layer->SetParameter(1437, Vector(0, 0, 0.8));
        cutOut(layer, partOpacity);
    }

    cover(wood, textureProjection::uvw);
    std::string expected;
    for (BaseMaterial* decal : decals) {
        SCOPED_TRACE(decal->GetTypeName().ToUtf8());
        TextureTag* above = cover(decal, textureProjection::uvw);
        send();
        const EnginePicture picture = render();
        std::string shown;
        for (std::uint32_t y = 8; y < 24; y += 2)
            for (std::uint32_t x = 8; x < 24; x += 2) {
                const Lumora::Float3& c = picture.at(x, y);
                shown += c.x > 2 * c.z ? 'r' : c.z > 2 * c.x ? 'b' : '-';
            }
        if (expected.empty()) expected = shown;
        EXPECT_NE(shown.find('r'), std::string::npos);
        EXPECT_NE(shown.find('b'), std::string::npos);
        EXPECT_EQ(shown, expected);
        above->Remove();
    }
}

} // namespace
