// "Material Convert": materials of the host and mixes become the module's own, on all objects and in one undo step.
#include "catalogues/pluginIds.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderTree.h"
#include "materials/toHost/matConverter.h"
#include "tests/materials/drawn.h"
#include "tests/support/module.h"

namespace {

class Convert : public DrawnMaterials {
protected:
    // As the user does, on an object that has the material.
    BaseMaterial* convert(BaseMaterial* of) {
        BaseObject* object = BaseObject::Alloc(objectType::cube);
        document->InsertObject(object);
        tag = static_cast<TextureTag*>(object->MakeTag(tagType::texture));
        tag->SetMaterial(of);
        document->SetActiveMaterial(of);
        convertMaterials();
        return tag->GetMaterial();
    }
    BaseMaterial* mix(BaseMaterial* first, BaseMaterial* second, Float amount) {
        BaseMaterial* made = addMaterial(pluginId::LumoraMixMaterial);
        set(made, 1271, first);
        set(made, 1272, second);
        set(made, 1277, amount);
        return made;
    }
    BaseMaterial* colored(const char* name, const Vector& color) {
        BaseMaterial* made = addMaterial();
        made->SetName(name);
        set(made, 2515, color);
        return made;
    }
    // The mean colour of its ball, in whole hundredths.
    Vector lookAt(BaseMaterial* of) {
        MatManager shown;
        shown.setDocument(document);
        const MatRecord* last = nullptr;
        for (BaseMaterial* part : getMaterialParts(of)) {
            MatRecord& made = *shown.addMaterial(part);
            made.resetUsed();
            shown.convertMat(part, made);
            last = &made;
        }
        const Picture ball = draw(last->apiMat, Lumora::previewType::material);
        Vector sum;
        for (std::size_t i = 0; i < ball.pixels.size(); i += 4)
            sum += Vector(ball.pixels[i], ball.pixels[i + 1], ball.pixels[i + 2]);
        return sum * (100.0 / (kEdge * kEdge));
    }
    TextureTag* tag = nullptr;
};

TEST_F(Convert, AMixBecomesLayersOfTheSameShares) {
    BaseMaterial *red = colored("red", {1, 0, 0}), *green = colored("green", {0, 1, 0}),
                 *blue = colored("blue", {0, 0, 1});
    const struct {
        BaseMaterial* mix;
        std::array<const char*, 3> names; // from the top
        std::array<Float, 2> masks;       // of the two upper ones
    } cases[] = {
        {mix(red, mix(green, blue, 0.25), 0.5), {"red", "green", "blue"}, {0.5, 0.25}},
        {mix(mix(green, blue, 0.25), red, 0.5), {"green", "blue", "red"}, {0.125, 0.375 / 0.875}},
    };
    for (const auto& each : cases) {
        BaseMaterial* composite = convert(each.mix);
        ASSERT_EQ(composite->GetType(), pluginId::LumoraBlendMaterial);
        EXPECT_EQ(getPrmInt(composite, 1200, 0), 3);
        for (Int32 i = 0; i < 3; ++i) {
            const BaseShader* layer = getShader(composite, 1300 + 2 - i);
            ASSERT_TRUE(layer);
            EXPECT_EQ(layer->GetName(), each.names[std::size_t(i)]);
        }
        EXPECT_NEAR(getPrmFloat(composite, 1345, 0), each.masks[0], 1e-6);
        EXPECT_NEAR(getPrmFloat(composite, 1343, 0), each.masks[1], 1e-6);
        document->DoUndo();
        EXPECT_EQ(tag->GetMaterial(), each.mix);
    }
    BaseMaterial* circle = mix(red, nullptr, 0.5);
    set(circle, 1272, circle);
    EXPECT_EQ(getPrmInt(convert(circle), 1200, 0), 1);
}

TEST_F(Convert, TexturesOfAMixedMaterialComeAlong) {
    // Colour, roughness, sheen, roughness of the sheen, of the coating, bump: in the material and in the layer.
    constexpr std::pair<Int32, Int32> kLinks[] = {{2517, 1406}, {2533, 1408}, {2605, 1419},
                                                  {2625, 1423}, {2621, 1424}, {2539, 1414}};
    BaseMaterial* textured = addMaterial();
    for (const auto& [link, inLayer] : kLinks) set(textured, link, addShader(pluginId::ChecksMixTexture, textured));
    const BaseShader* layer = getShader(convert(mix(textured, nullptr, 0.5)), 1300);
    ASSERT_TRUE(layer);
    for (const auto& [link, inLayer] : kLinks) {
        const BaseShader* texture = getShader(layer, inLayer);
        EXPECT_TRUE(texture && texture->GetType() == pluginId::ChecksMixTexture) << inLayer;
    }
}

TEST_F(Convert, AStandardMaterialKeepsItsChannels) {
    using namespace standardParam;
    BaseMaterial* plain = addMaterial(materialType::standardMaterial);
    for (const Int32 channel : {materialChannel::reflectance, materialChannel::specular})
        plain->SetChannelState(channel, false);
    set(plain, color, Vector(0.5));
    set(plain, colorBrightness, 1.0);
    BaseShader* picture = addShader(shaderType::bitmapShader, plain);
    picture->SetParameter(bitmapShaderParam::file, Filename("wood.png"));
    picture->SetParameter(bitmapShaderParam::lastFrame, 30);
    picture->SetParameter(bitmapShaderParam::rangeEnd, BaseTime(2, 25));
    set(plain, bumpLink, picture);
    set(plain, bumpStrength, 0.2);
    plain->SetChannelState(materialChannel::bump, true);
    plain->SetChannelState(materialChannel::transparency, true);
    set(plain, transparency, Vector(0.5));
    set(plain, transparencyBrightness, 0.5);
    plain->SetChannelState(materialChannel::luminance, true);
    set(plain, luminance, Vector(0, 0.5, 0));
    set(plain, luminanceBrightness, 0.7);

    const BaseMaterial* made = convert(plain);
    ASSERT_EQ(made->GetType(), pluginId::LumoraMaterial);
    EXPECT_EQ(made->GetName(), plain->GetName());
    const BaseShader *weaker = getShader(made, 2539), *bump = getShader(weaker, 1140);
    ASSERT_TRUE(bump && bump->GetType() == pluginId::ImageTexture);
    EXPECT_EQ(getPrmString(bump, 1100), "wood.png");
    EXPECT_EQ(getPrmInt(bump, 2001, 0), 30);
    EXPECT_EQ(bump->GetDataInstance()->GetTime(2007), BaseTime(2, 25));
    EXPECT_EQ(getPrmFloat(getShader(weaker, 1141), 1080, 0), 0.2);
    EXPECT_EQ(getPrmVector(made, 2546, {}), Vector(0.75)); // a quarter shows through
    const BaseShader* emission = getShader(made, 2557);
    ASSERT_TRUE(emission);
    EXPECT_FLOAT_EQ(Float32(getPrmFloat(emission, 2171, 0)), 0.7F);
    EXPECT_TRUE(getPrmBool(emission, 2175, false)); // else large objects glow less
    document->DoUndo();
    EXPECT_EQ(tag->GetMaterial(), plain);
    EXPECT_FALSE(document->GetFirstMaterial()->GetType() == pluginId::LumoraMaterial &&
                 getShader(document->GetFirstMaterial(), 2539));
}

TEST_F(Convert, PartsOfAMixLookAsBefore) {
    enum Parameter : Int32 {
        color = 2515,
        image = 2517,
        share = 2519,
        specular = 2523,
        opacity = 2547,
        transmission = 2554,
        matte = 2558,
        specularOn = 2564,
        edgeTint = 2639
    };
    const auto makeGlossy = [&](auto change) {
        BaseMaterial* made = addMaterial();
        set(made, 2509, 2511);
        set(made, color, Vector(0.5, 0.4, 0.3));
        change(made);
        return made;
    };
    BaseMaterial* const cases[] = {
        makeGlossy([](BaseMaterial* of) { set(of, color, Vector()); }),
        makeGlossy([](BaseMaterial* of) { set(of, specular, 0.0); }),
        makeGlossy([](BaseMaterial* of) { set(of, specularOn, false); }),
        makeGlossy([](BaseMaterial* of) { set(of, opacity, 0.0); }),
        makeGlossy([&](BaseMaterial* of) {
            linkNumber(of, image, 0.9);
            set(of, share, 0.25);
        }),
        makeGlossy([](BaseMaterial* leaf) {
            set(leaf, 2509, 2510);
            set(leaf, transmission, Vector(0, 0.7, 0.3));
        }),
        makeGlossy([](BaseMaterial* hole) {
            set(hole, 2509, 2510);
            set(hole, transmission, Vector(0, 0.7, 0.3));
            set(hole, matte, true);
        }),
        makeGlossy([](BaseMaterial* metal) {
            set(metal, 2509, 2514);
            set(metal, edgeTint, Vector());
        }),
    };
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        SCOPED_TRACE(i);
        MatRecord& sent = *manager.addMaterial(cases[i]);
        sent.resetUsed();
        manager.convertMat(cases[i], sent);
        BaseMaterial* composite = convert(mix(cases[i], colored("other", {1, 0, 0}), 0.5));
        const ApiNode* part = convertMaterialPart(manager, getShader(composite, 1301), record);
        ASSERT_TRUE(part);
        using Lumora::Pin;
        for (const auto pin : {Pin::diffuse, Pin::specular, Pin::opacity, Pin::transmission, Pin::edgeTint}) {
            if (!part->hasPin(pin)) continue;
            ASSERT_EQ(part->connectedNode(pin) == nullptr, sent.apiMat->connectedNode(pin) == nullptr);
            if (!part->connectedNode(pin)) continue;
            const Lumora::Float3 before = draw(sent.apiMat->connectedNode(pin)).at(0);
            expectColor(draw(part->connectedNode(pin)).at(0), Vector(before.x, before.y, before.z));
        }
    }
}

// Seen as a ball, before and after.
TEST_F(Convert, MaterialsLookAsBefore) {
    using namespace standardParam;
    const auto makeChecks = [&](BaseList2D* owner) { return addShader(pluginId::ChecksMixTexture, owner); };
    const auto mixByTexture = [&](BaseMaterial* first, BaseMaterial* second) {
        BaseMaterial* made = mix(first, second, 0.5);
        set(made, 1270, makeChecks(made));
        return made;
    };
    const auto makeHost = [&](std::initializer_list<Int32> channels, auto change) {
        BaseMaterial* made = addMaterial(materialType::standardMaterial);
        made->SetChannelState(materialChannel::reflectance, false);
        for (const Int32 channel : channels) made->SetChannelState(channel, true);
        change(made);
        return made;
    };
    const auto makeForeign = [&](Int32 type, Bool refracts = false) {
        BaseMaterial* made = addMaterial(type);
        set(made, 2000, true);
        set(made, 3000, Vector(0.9, 0.4, 0.1));
        set(made, 3004, refracts ? Vector(1) : Vector(0.4, 0.4, 0.4)); // how solid it is
        set(made, 3005, 0.0);
        if (!refracts) return made;
        set(made, 2002, true);
        set(made, 4122, addPlainImage(made, 90, 90, 90));
        return made;
    };
    const auto makeGlass = [&](BaseMaterial* of) {
        set(of, transparency, Vector(0.5));
        set(of, refractionIndex, 1.5);
    };
    const auto addShine = [](BaseMaterial* of, Float roughness) {
        const Int32 layer = of->AddReflectionLayer("shine").GetDataID();
        set(of, layer + reflectionLayer::fresnelMode, reflectionLayer::fresnelByIndex);
        set(of, layer + reflectionLayer::roughness, roughness);
        return layer;
    };
    BaseMaterial *red = colored("red", {1, 0, 0}), *green = colored("green", {0, 1, 0}),
                 *blue = colored("blue", {0, 0, 1});
    const struct {
        const char* what;
        BaseMaterial* material;
        Int32 linearWorkflow = 1;
    } cases[] = {
        {"a mix in a mix by texture", mixByTexture(mix(red, green, 0.5), blue)},
        {"a mix by texture in a mix", mix(mixByTexture(red, green), blue, 0.7)},
        {"mixes by texture in one", mixByTexture(mixByTexture(red, green), mixByTexture(blue, red))},
        {"a mix with the host's",
         mix(makeHost({}, [](BaseMaterial* of) { set(of, color, Vector(0, 0.8, 0)); }), red, 0.6)},
        {"another renderer's", makeForeign(materialType::type1022115)},
        {"a third one's", makeForeign(materialType::type1024192)},
        {"one with a mask", makeForeign(materialType::type1024192, true)},
        {"an image of linear colours", makeHost({},
                                                [&](BaseMaterial* of) {
                                                    BaseShader* image = addPlainImage(of, 128, 128, 128);
                                                    set(image, bitmapShaderParam::colorProfile, 1);
                                                    set(of, colorLink, image);
                                                })},
        {"dark glass", makeHost({materialChannel::transparency}, makeGlass), 0},
        {"half clear",
         makeHost({materialChannel::transparency}, [](BaseMaterial* of) { set(of, transparency, Vector(0.5)); }), 0},
        {"flesh", makeHost({materialChannel::luminance},
                           [&](BaseMaterial* of) {
                               BaseShader* flesh = addShader(shaderType::subsurfaceShader, of);
                               set(flesh, subsurfaceShaderParam::color, Vector(0.9, 0.3, 0.2));
                               set(of, luminanceLink, flesh);
                           })},
        {"glass with a texture", makeHost({materialChannel::transparency},
                                          [&](BaseMaterial* of) {
                                              makeGlass(of);
                                              set(of, transparencyLink, makeChecks(of));
                                              set(of, transparencyMix, 0.4);
                                          })},
        {"half clear by a texture", makeHost({materialChannel::transparency},
                                             [&](BaseMaterial* of) {
                                                 set(of, transparency, Vector(0.5));
                                                 set(of, transparencyLink, makeChecks(of));
                                                 set(of, transparencyMix, 0.4);
                                             })},
        {"cut out by the brightness of a mask in a filter",
         makeHost({materialChannel::alpha},
                  [&](BaseMaterial* of) {
                      BaseShader* filter = addShader(shaderType::filterShader, of);
                      set(filter, filterShaderParam::inputLink, addPlainImage(of, 100, 100, 100));
                      set(of, alphaLink, filter);
                      set(of, alphaFromImage, true);
                  })},
        {"a layer with a coloured cover", makeHost({materialChannel::reflectance},
                                                   [&](BaseMaterial* of) {
                                                       const Int32 layer = addShine(of, 0);
                                                       set(of, color, Vector());
                                                       set(of, layer + reflectionLayer::type, 7); // diffuse
                                                       set(of, layer + reflectionLayer::opacityColor, Vector(0, 1, 1));
                                                   })},
        {"half clear and glossy", makeHost({materialChannel::transparency, materialChannel::reflectance},
                                           [&](BaseMaterial* of) {
                                               set(of, transparency, Vector(0.5));
                                               addShine(of, 0);
                                           })},
        {"a shining texture", makeHost({materialChannel::luminance},
                                       [&](BaseMaterial* of) {
                                           set(of, luminance, Vector(0.2, 0.1, 0.8));
                                           set(of, luminanceLink, makeChecks(of));
                                           set(of, luminanceMix, 0.3);
                                       })},
        {"cut out and clear", makeHost({materialChannel::transparency, materialChannel::alpha},
                                       [&](BaseMaterial* of) {
                                           set(of, transparency, Vector(0.6));
                                           set(of, alphaLink, makeChecks(of));
                                       })},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.what);
        document->GetDataInstance()->SetInt32(documentParam::linearWorkflow, each.linearWorkflow);
        const Vector before = lookAt(each.material);
        BaseMaterial* made = convert(each.material);
        ASSERT_NE(made, each.material);
        const Vector after = lookAt(made);
        EXPECT_LT((after - before).GetLength(), 2) << before.x << " " << before.y << " " << before.z << " became "
                                                   << after.x << " " << after.y << " " << after.z;
    }
}

TEST_F(Convert, AMixKeepsWhatALayerCanHold) {
    // Of a material and of the layer made from it.
    constexpr std::pair<Int32, Int32> kChoices[] = {
        {2585, 1405}, {2633, 1507}, {2635, 1512}, {2637, 1508}, {2641, 1514}};
    BaseMaterial* metal = addMaterial();
    set(metal, 2509, 2516);
    set(metal, 2639, Vector(1, 0, 0)); // edge tint
    set(metal, 2638, 0.9);             // spread
    for (const auto& [id, inLayer] : kChoices) set(metal, id, id == 2585 ? 6 : 1);
    BaseMaterial* both = mix(metal, metal, 0.5);
    set(both, 1276, addShader(pluginId::LumoraDisplacement, both));
    set(both, 1278, 3);
    const BaseMaterial* composite = convert(both);
    const BaseShader* layer = getShader(composite, 1300);
    ASSERT_TRUE(layer && getShader(composite, 1204));
    EXPECT_EQ(getPrmInt(composite, 1205, 0), 3);
    EXPECT_EQ(getPrmVector(layer, 1510, {}), Vector(1, 0, 0));
    EXPECT_EQ(getPrmFloat(layer, 1509, 0), 0.9);
    for (const auto& [id, inLayer] : kChoices) EXPECT_EQ(getPrmInt(layer, inLayer, 0) != 0, true) << id;
}

// So that no mix looks different as layers.
TEST_F(Convert, ALayerHasAPlaceForEveryValueOfAMaterial) {
    const auto isValue = [](const nodes::Row& row) {
        return row.kind == nodes::Kind::value || row.kind == nodes::Kind::choice || row.kind == nodes::Kind::component;
    };
    for (const nodes::Row& row : nodes::findByHost(pluginId::LumoraMaterial)->rows)
        EXPECT_TRUE(!isValue(row) || std::ranges::any_of(nodes::findByHost(pluginId::LumoraSubMaterial)->rows,
                                                         [&](const nodes::Row& other) {
                                                             return isValue(other) && other.pin == row.pin &&
                                                                    other.conversion == row.conversion;
                                                         }))
            << row.label;
}

TEST_F(Convert, AMixWithWhatNoLayerCanHoldStays) {
    const Int32 types[] = {pluginId::StandardSurface, pluginId::HairMaterial, pluginId::LumoraBlendMaterial};
    for (const Int32 type : types) {
        BaseMaterial* both = mix(colored("red", {1, 0, 0}), addMaterial(type), 0.5);
        both->SetName("both");
        newLog();
        EXPECT_EQ(convert(both), both) << type;
        EXPECT_NE(newLog().find("(warning, \"both\")"), std::string::npos);
    }
}

TEST_F(Convert, KeysComeAlong) {
    using namespace standardParam;
    BaseMaterial* blinking = addMaterial(materialType::standardMaterial);
    set(blinking, color, Vector(1, 0, 0));
    AnimationTrack& track = animationTrack(blinking, colorBrightness);
    track.SetKey(BaseTime(0, 30), 0.0);
    track.SetKey(BaseTime(30, 30), 1.0);
    const Animation* made = getAnimation(convert(blinking));
    ASSERT_TRUE(made);
    ASSERT_EQ(made->tracks.size(), 1u);
    EXPECT_EQ(made->tracks[0].parameter, 2515);
    EXPECT_EQ(made->tracks[0].GetValue(BaseTime(0, 30)).GetVector(), Vector());
    EXPECT_EQ(made->tracks[0].GetValue(BaseTime(30, 30)).GetVector(), Vector(1, 0, 0));
}

// Also where something else changes evenly.
TEST_F(Convert, KeysThatJumpStillDo) {
    using namespace standardParam;
    for (const Bool hasEvenOnes : {false, true}) {
        SCOPED_TRACE(hasEvenOnes);
        BaseMaterial* blinking = addMaterial(materialType::standardMaterial);
        blinking->SetChannelState(materialChannel::luminance, true);
        AnimationTrack& jumps = animationTrack(blinking, color);
        jumps.steps = true;
        jumps.SetKey(BaseTime(0, 30), Vector(1, 0, 0));
        jumps.SetKey(BaseTime(10, 30), Vector(0, 0, 1));
        if (hasEvenOnes) {
            AnimationTrack& grows = animationTrack(blinking, luminanceBrightness);
            grows.SetKey(BaseTime(0, 30), 0.0);
            grows.SetKey(BaseTime(20, 30), 1.0);
        }
        const Animation* made = getAnimation(convert(blinking));
        ASSERT_TRUE(made);
        const auto track = std::ranges::find(made->tracks, 2515, &AnimationTrack::parameter);
        ASSERT_NE(track, made->tracks.end());
        for (const Int32 frame : {5, 9, 10, 15})
            EXPECT_EQ(track->GetValue(BaseTime(frame, 30)).GetVector(), frame < 10 ? Vector(1, 0, 0) : Vector(0, 0, 1))
                << frame;
    }
}

TEST_F(Convert, TexturesLookAsBefore) {
    using namespace standardParam;
    const auto makeColor = [&](const Vector& value) {
        BaseShader* shader = addShader(shaderType::colorShader);
        set(shader, colorShaderParam::color, value);
        return shader;
    };
    const auto makeFusion = [&](Float amount, Bool masked) {
        BaseShader* fusion = addShader(shaderType::fusionShader);
        set(fusion, fusionShaderParam::baseLink, makeColor({0.8, 0.1, 0.2}));
        set(fusion, fusionShaderParam::blendLink, makeColor({0.1, 0.2, 0.9}));
        set(fusion, fusionShaderParam::amount, amount);
        set(fusion, fusionShaderParam::maskLink, makeColor(Vector(0.3)));
        set(fusion, fusionShaderParam::useMask, masked);
        set(fusion, fusionShaderParam::invertMask, true);
        return fusion;
    };
    BaseShader* filter = addShader(shaderType::filterShader);
    set(filter, filterShaderParam::inputLink, makeColor({0.6, 0.3, 0.1}));
    set(filter, filterShaderParam::hue, 1.0);
    set(filter, filterShaderParam::saturation, -0.5);
    const struct {
        const char* what;
        BaseShader* shader;
        Int32 mode = mixMode::normal;
        Float strength = 1;
    } cases[] = {{"fusion", makeFusion(0.3, false)},
                 {"masked fusion", makeFusion(0.5, true)},
                 {"filter", filter},
                 {"part", makeColor({0.2, 0.4, 0.6}), mixMode::normal, 0.5},
                 {"sum", makeColor({0.2, 0.1, 0.1}), mixMode::add, 0.5},
                 {"difference", makeColor({0.9, 0.8, 0.7}), mixMode::subtract, 0.5},
                 {"product", makeColor({0.2, 0.4, 0.6}), mixMode::multiply, 0.5}};
    const auto look = [&](BaseMaterial* of) {
        MatRecord& made = *manager.addMaterial(of);
        made.resetUsed();
        manager.convertMat(of, made);
        const Lumora::Float3 shown = draw(made.apiMat->connectedNode(Lumora::Pin::diffuse)).at(0);
        return Vector(shown.x, shown.y, shown.z);
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.what);
        BaseMaterial* plain = addMaterial(materialType::standardMaterial);
        plain->SetChannelState(materialChannel::reflectance, false);
        set(plain, color, Vector(0.5, 0.4, 0.3));
        set(plain, colorBrightness, 1.0);
        set(plain, colorLink, each.shader);
        set(plain, colorMixMode, each.mode);
        set(plain, colorMix, each.strength);
        const Vector before = look(plain), after = look(convert(plain));
        EXPECT_LT((after - before).GetLength(), 0.01) << after.x << " " << after.y << " " << after.z;
    }
}

TEST_F(Convert, MaterialsOfOtherRenderersKeepWhatTheyLetThroughAndTheirRelief) {
    enum Parameter : Int32 {
        diffuseOn = 2000,
        bumpOn = 2004,
        clearness = 3005,
        bumpAmount = 3500,
        bumpKind = 3510,
        bumpLink = 4109
    };
    BaseMaterial* foreign = addMaterial(materialType::type1020295);
    set(foreign, diffuseOn, true);
    set(foreign, clearness, 0.25);
    set(foreign, bumpOn, true);
    set(foreign, bumpAmount, 0.5);
    set(foreign, bumpLink, addShader(pluginId::MarbleTexture));
    const BaseMaterial* made = convert(foreign);
    EXPECT_EQ(getPrmVector(made, 2546, {}), Vector(0.75));
    const BaseShader* relief = getShader(made, 2539);
    ASSERT_TRUE(relief && relief->GetType() == pluginId::MultiplyTexture);
    EXPECT_EQ(getPrmFloat(getShader(relief, 1141), 1080, 0), 0.5);
    document->DoUndo();

    set(foreign, bumpKind, 1);
    made = convert(foreign);
    EXPECT_FALSE(getShader(made, 2539));
    EXPECT_TRUE(getShader(made, 2542)); // as a normal map
}

TEST_F(Convert, MaterialsOfOtherRenderersWithoutAColorLookAsBefore) {
    constexpr Int32 kReflectionOn = 2003, kSpecularOn = 2005, kOpacityOn = 2009, kRefractionLink = 4122;
    for (const Int32 shine : {0, kReflectionOn, kSpecularOn}) {
        SCOPED_TRACE(shine);
        BaseMaterial* foreign = addMaterial(materialType::type1020295);
        if (shine) set(foreign, shine, true);
        set(foreign, kOpacityOn, true); // which does not render
        set(foreign, kRefractionLink, addShader(shaderType::bitmapShader, foreign));
        const BaseMaterial* made = convert(foreign);
        EXPECT_EQ(getPrmVector(made, 2515, {}), shine ? Vector() : Vector(0.7));
        EXPECT_FALSE(getShader(made, 2545));
    }
}

TEST_F(Convert, GlassIsAsRoughAsTheLayerThatIsOn) {
    BaseMaterial* glass = addMaterial(materialType::standardMaterial);
    glass->SetChannelState(materialChannel::transparency, true);
    set(glass, standardParam::refractionIndex, 1.5);
    set(glass, standardParam::transparencyRoughness, 1.0);
    set(glass, glass->AddReflectionLayer("on").GetDataID() + reflectionLayer::roughness, 0.3);
    glass->AddReflectionLayer("off", 0);
    EXPECT_EQ(getPrmFloat(convert(glass), 2532, 0), 0.3);
}

TEST_F(Convert, ReflectionsKeepColorAndRoughness) {
    for (const Int32 layers : {1, 2}) {
        SCOPED_TRACE(layers);
        BaseMaterial* shiny = addMaterial(materialType::standardMaterial);
        for (Int32 i = 0; i < layers; ++i) {
            const Int32 layer = shiny->AddReflectionLayer("layer").GetDataID();
            set(shiny, layer + reflectionLayer::type, 3);
            set(shiny, layer + reflectionLayer::color, Vector(0.5, 0.4, 0.2));
            set(shiny, layer + reflectionLayer::brightness, 0.5);
            set(shiny, layer + reflectionLayer::roughness, 0.3);
        }
        const BaseList2D* made = convert(shiny);
        Int32 color = 2522, roughness = 2532;
        if (layers > 1) {
            made = getPrmLink(getPrmLink(made, 2630), 2051); // the second one of the group
            ASSERT_TRUE(made);
            color = 1438, roughness = 1439;
        }
        const Vector expected = TransformColor(Vector(0.25, 0.2, 0.1), colorCode::srgbToLinear);
        const Vector found = getPrmVector(made, color, {});
        EXPECT_TRUE((found - Vector(0.25, 0.2, 0.1)).GetLength() < 1e-6 || (found - expected).GetLength() < 1e-6);
        EXPECT_NEAR(getPrmFloat(made, roughness, 0), 0.3, 1e-6);
    }
}

TEST_F(Convert, TexturesOfLayersCountAsBefore) {
    using namespace reflectionLayer;
    using Lumora::Pin;
    const auto makeColor = [&](const Vector& value) {
        BaseShader* shader = addShader(shaderType::colorShader);
        set(shader, colorShaderParam::color, value);
        return shader;
    };
    BaseMaterial* shiny = addMaterial(materialType::standardMaterial);
    shiny->SetChannelState(materialChannel::bump, true);
    set(shiny, standardParam::bumpLink, makeColor(Vector(0.5)));
    set(shiny, standardParam::bumpStrength, 0.5);
    BaseShader* colorizer = addShader(shaderType::colorizerShader, shiny);
    set(colorizer, colorizerShaderParam::inputLink, addPlainImage(colorizer, 128, 128, 128));
    for (BaseShader* shown : {makeColor({0.2, 0.4, 0.9}), colorizer}) {
        const Int32 layer = shiny->AddReflectionLayer("layer").GetDataID();
        set(shiny, layer + type, 3);
        set(shiny, layer + color, Vector(0.8, 0.4, 0.2));
        set(shiny, layer + brightness, 1.0);
        set(shiny, layer + reflectionLayer::link, shown);
        set(shiny, layer + reflectionLayer::mix, 0.25);
        set(shiny, layer + roughness, 0.3);
        set(shiny, layer + roughnessLink, makeColor(Vector(0.5)));
        set(shiny, layer + opacityColor, Vector(0.5));
        set(shiny, layer + opacityBrightness, 1.0);
        set(shiny, layer + opacityLink, makeColor(Vector(0.4)));
        set(shiny, layer + opacityMix, 1.0);
        set(shiny, layer + opacityMixMode, Int32(mixMode::multiply));
        set(shiny, layer + fresnelMode, Int32(fresnelByIndex));
        set(shiny, layer + fresnelIndex, 3.0);
        set(shiny, layer + fresnelIndexLink, makeColor(Vector(0.1)));
    }
    const auto look = [&](BaseMaterial* of) {
        MatRecord& made = *manager.addMaterial(of);
        made.resetUsed();
        manager.convertMat(of, made);
        std::vector<Float> seen;
        for (const Int32 i : {0, 1})
            for (const Pin pin : {Pin::specular, Pin::opacity, Pin::roughness, Pin::bump, Pin::iorMap}) {
                const ApiNode* layer = made.apiMat->connectedNode(Pin::materialLayer)->connectedNodeIx(i);
                const Lumora::Float3 shown = draw(layer->connectedNode(pin)).at(0);
                seen.insert(seen.end(), {shown.x, shown.y, shown.z});
            }
        return seen;
    };
    const std::vector<Float> before = look(shiny), after = look(convert(shiny));
    for (std::size_t i = 0; i < before.size(); ++i) EXPECT_NEAR(after[i], before[i], 0.01) << i;
}

TEST_F(Convert, TheOnlyReflectionKeepsItsIndexAndRoughnessMap) {
    using namespace reflectionLayer;
    BaseMaterial* shiny = addMaterial(materialType::standardMaterial);
    const Int32 layer = shiny->AddReflectionLayer("layer").GetDataID();
    set(shiny, layer + type, 3);
    set(shiny, layer + roughness, 0.8);
    linkNumber(shiny, layer + roughnessLink, 0.5);
    set(shiny, layer + fresnelMode, Int32(fresnelByIndex));
    set(shiny, layer + fresnelIndex, 2.5);
    for (BaseMaterial* each : {shiny, convert(shiny)}) {
        MatRecord& made = *manager.addMaterial(each);
        made.resetUsed();
        manager.convertMat(each, made);
        EXPECT_EQ(made.apiMat->type(), Lumora::NodeType::glossyMaterial);
        EXPECT_NEAR(draw(made.apiMat->connectedNode(Lumora::Pin::roughness)).at(0).x, 0.4, 0.01);
        const ApiNode* index = made.apiMat->connectedNode(Lumora::Pin::indexOfRefraction);
        EXPECT_EQ(index ? index->getFloat(Lumora::Attribute::value)
                        : made.apiMat->getPinFloat(Lumora::Pin::indexOfRefraction),
                  2.5F);
    }
}

TEST_F(Convert, DiffuseLayersStayDiffuse) {
    BaseMaterial* layered = addMaterial(materialType::standardMaterial);
    constexpr Int32 kLambert = 7, kGgx = 3;
    for (const Int32 type : {kLambert, kGgx}) {
        const Int32 layer = layered->AddReflectionLayer("layer").GetDataID();
        set(layered, layer + reflectionLayer::type, type);
        set(layered, layer + reflectionLayer::color, Vector(1, 0, 0));
        set(layered, layer + reflectionLayer::roughness, type == kGgx ? 0.3 : 0.1);
    }
    const BaseMaterial* made = convert(layered);
    EXPECT_EQ(getPrmFloat(made, 2532, 0), 0.3); // that of the last layer
    const BaseList2D* group = getPrmLink(made, 2630);
    const BaseList2D *lower = getPrmLink(group, 2050), *upper = getPrmLink(group, 2051);
    ASSERT_TRUE(lower && upper);
    EXPECT_EQ(getPrmInt(lower, 1191, 0), 1);
    EXPECT_EQ(getPrmVector(lower, 1437, {}), Vector(1, 0, 0));
    EXPECT_EQ(getPrmInt(upper, 1191, 0), 16);
}

TEST_F(Convert, TheModulesOwnMaterialsStay) {
    using namespace materialType;
    using namespace pluginId;
    for (const Int32 type : {Int32(pluginId::LumoraMaterial), Int32(HairMaterial), Int32(StandardSurface),
                             Int32(LumoraLayeredMaterial), Int32(LumoraPortal)}) {
        BaseMaterial* own = addMaterial(type);
        EXPECT_EQ(convert(own), own) << type;
    }
}

TEST_F(Convert, TheHostsHairMaterialStaysAndSaysSo) {
    BaseMaterial* hair = addMaterial(materialType::type1017730);
    EXPECT_EQ(convert(hair), hair);
    EXPECT_TRUE(consoleLines().back().Contains("Lumora Hair Material"));
}

TEST_F(Convert, UnknownMaterialsBecomePlainOnes) {
    constexpr Int32 kUnknown = 1900020;
    class Unknown : public MaterialData {};
    ASSERT_TRUE(RegisterMaterialPlugin(
        kUnknown, "Unknown", 0, []() -> NodeData* { return new Unknown; }, {}, 0));
    BaseMaterial* unknown = addMaterial(kUnknown);
    unknown->SetName("Velvet");
    const BaseMaterial* made = convert(unknown);
    EXPECT_EQ(made->GetType(), pluginId::LumoraMaterial);
    EXPECT_EQ(made->GetName(), "Velvet");
}

TEST_F(Convert, TheLogTellsWhatBecameOfWhat) {
    logMask = LOG_RENDER;
    const struct {
        Int32 type;
        const char* made;
    } cases[] = {{materialType::standardMaterial, "Create:"},
                 {materialType::type1022115, "vrayToStandart TYPE=Material  tp:1022115\n"}};
    for (const auto& each : cases) {
        BaseMaterial* old = addMaterial(each.type);
        old->SetName("Velvet");
        newLog();
        convert(old);
        const std::string log = newLog();
        EXPECT_NE(log.find(each.made), std::string::npos) << log;
        EXPECT_NE(log.find("oldmat tag:Velvet  replace tag: 0\n"), std::string::npos) << log;
    }
}

} // namespace
