// The host's shaders and materials, as the engine shows them.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/bakeSettings.h"
#include "core/flags.h"
#include "scene/imageObject.h"
#include "tests/materials/drawn.h"
#include "tests/support/film.h"

using Lumora::ApiNode, Lumora::Float3, Lumora::NodeType, Lumora::Pin;

namespace {

// Shows shaders and materials of the host through the engine and compares them with known colours,
// with the same shader sent in another way, or with the module's own materials. A test builds its
// shader or material, translates or converts it, and draws the node. The entry bakeMode decides
// whether the engine computes a shader (2) or gets a picture of it. A test that changes the
// workflow or the unit in the document calls readDocument before it translates, so that the
// manager works with the new setting.
class HostLooks : public DrawnMaterials {
protected:
    BaseShader* makeColor(const Vector& color) {
        BaseShader* shader = addShader(shaderType::colorShader);
        set(shader, colorShaderParam::color, color);
        return shader;
    }
    // Red at 0, green at 0.3 and blue at 1. The middle knot is off centre, so a ramp that is
    // mirrored or evenly spread does not pass.
    BaseShader* makeRamp() {
        BaseShader* shader = addShader(shaderType::gradientShader);
        Gradient ramp;
        ramp.FlushKnots();
        for (const auto& [position, color] :
             {std::pair(0.0, Vector(1, 0, 0)), {0.3, Vector(0, 1, 0)}, {1.0, Vector(0, 0, 1)}})
            ramp.InsertKnot({.color = color, .position = position});
        shader->GetDataInstance()->SetData(gradientShaderParam::gradient, GeData(ramp));
        return shader;
    }
};

TEST_F(HostLooks, GradientsRunFromLeftToRightInEveryMode) {
    // 512 has the ramp baked into a picture, 2 lets the engine compute it.
    for (const Int32 mode : {512, 2}) {
        SCOPED_TRACE(mode);
        BaseShader* ramp = makeRamp();
        set(ramp, nodeEntry::bakeMode, mode);
        const Picture picture = draw(translate(ramp));
        // Column 40 * 3 / 10 = 12 lies at 12 / 40 = 0.3, the place of the green knot.
        const Float3 start = picture.at(0), middle = picture.at(kEdge * 3 / 10), end = picture.at(kEdge - 1);
        EXPECT_GT(start.x, 0.8);
        EXPECT_GT(middle.y, 0.8);
        EXPECT_GT(end.z, 0.8);
    }
}

TEST_F(HostLooks, GradientsWithoutKnotsRunFromBlackToWhite) {
    BaseShader* ramp = addShader(shaderType::gradientShader);
    set(ramp, nodeEntry::bakeMode, 2);
    const Picture picture = draw(translate(ramp));
    EXPECT_LT(picture.at(0).x, 0.1);
    // Ends and middle are compared loosely, since pixels are sampled beside the exact places: the
    // centre of the last column lies at 39.5 / 40 = 0.9875, not at 1.
    EXPECT_NEAR(picture.at(kEdge / 2).x, 0.5, 0.1);
    EXPECT_GT(picture.at(kEdge - 1).x, 0.9);
}

// Whether the engine computes them or gets a picture of them.
TEST_F(HostLooks, GradientsAndNoisesLookTheSameBakedAndAsScripts) {
    // Draws one shader both ways. The mean difference over all components must stay below the
    // given limit, which leaves room for single pixels at hard edges.
    const auto expectSame = [&](BaseShader* shader, Float most) {
        const auto drawIn = [&](Int32 mode) {
            set(shader, nodeEntry::bakeMode, mode);
            return draw(translate(shader));
        };
        const Picture script = drawIn(2), baked = drawIn(1024);
        Float difference = 0, spread = 0;
        for (std::size_t i = 0; i < script.pixels.size(); ++i) {
            difference += std::abs(script.pixels[i] - baked.pixels[i]) / Float(script.pixels.size());
            // i % 4 is the same component of the first pixel. The spread tells how far the picture
            // departs from it, because two flat pictures would agree without proving anything.
            spread = std::max(spread, Float(std::abs(script.pixels[i] - script.pixels[i % 4])));
        }
        EXPECT_GT(spread, 0.2);
        EXPECT_LT(difference, most);
    };
    // The eight types are numbered in a row from firstType. Each gets a ramp of its own, so
    // nothing is left over from the type before.
    for (Int32 type = 0; type < 8; ++type) {
        SCOPED_TRACE("gradient " + std::to_string(type));
        BaseShader* ramp = makeRamp();
        set(ramp, gradientShaderParam::type, gradientShaderParam::firstType + type);
        set(ramp, gradientShaderParam::angle, 0.3);
        expectSame(ramp, 0.01);
    }
    BaseShader* uneven = makeRamp();
    // Points at the gradient inside the shader's data, so the edits below take effect without
    // storing it again.
    auto* knots = uneven->GetDataInstance()->GetCustomData<Gradient>(gradientShaderParam::gradient);
    GradientKnot second = knots->GetKnot(1);
    second.brightness = 0.5;
    second.bias = 0.2;
    knots->SetKnot(1, second);
    knots->SetData(gradientEntry::interpolation, 3);
    // The bent and darkened knot is allowed four times the difference of the plain ramps.
    expectSame(uneven, 0.04);
    for (const Int32 type : {0, 1, 2, 3, 5}) { // one of each family
        SCOPED_TRACE("noise " + std::to_string(type));
        BaseShader* noise = addShader(shaderType::noiseShader);
        set(noise, noiseShaderParam::type, noiseShaderParam::firstType + type);
        set(noise, noiseShaderParam::octaves, 2.5);
        set(noise, noiseShaderParam::contrast, 0.2);
        expectSame(noise, 0.02);
    }
}

// Documents compute in linear colours or in those of the display.
TEST_F(HostLooks, ColorsAreTheSameOnEveryWay) {
    // The same colour twice: as it is typed in, and as it is after conversion from display to
    // linear values.
    const Vector color(0.1, 0.5, 0.9), linear = TransformColor(color, colorCode::srgbToLinear);
    for (const Int32 workflow : {0, 1}) {
        document->GetDataInstance()->SetInt32(documentParam::linearWorkflow, workflow);
        // Without this the manager would go on with the workflow of the round before.
        manager.readDocument();
        // Both colours of the noise are made the same, so it is flat and one pixel can speak for
        // the whole.
        BaseShader* noise = addShader(shaderType::noiseShader);
        set(noise, noiseShaderParam::color1, color);
        set(noise, noiseShaderParam::color2, color);
        Gradient plain;
        plain.FlushKnots();
        // A single knot makes the ramp one plain colour.
        plain.InsertKnot({.color = color});
        BaseShader* ramp = addShader(shaderType::gradientShader);
        ramp->GetDataInstance()->SetData(gradientShaderParam::gradient, GeData(plain));
        for (const Int32 mode : {2, 512}) {
            SCOPED_TRACE(std::to_string(workflow) + " " + std::to_string(mode));
            for (BaseShader* shader : {noise, ramp}) set(shader, nodeEntry::bakeMode, mode);
            // With the linear workflow the typed colour is linear already and arrives unchanged;
            // without it, it counts as a display colour and is converted.
            expectColor(draw(translate(noise)).at(0), workflow ? color : linear);
            expectColor(draw(translate(ramp)).at(0), linear); // gradients keep display colours
        }
    }
}

TEST_F(HostLooks, BakedShadersFollowTheLinearWorkflow) {
    const Vector color(0.1, 0.5, 0.9), linear = TransformColor(color, colorCode::srgbToLinear);
    BaseShader* wrapper = addShader(shaderType::textureShader1011111);
    set(wrapper, textureShader1011111Param::inputLink, makeColor(color));
    // The third round returns to the first workflow with the same shader, so a picture baked for
    // the second must not be kept.
    for (const Int32 workflow : {0, 1, 0}) {
        document->GetDataInstance()->SetInt32(documentParam::linearWorkflow, workflow);
        manager.readDocument();
        expectColor(draw(translate(wrapper)).at(0), workflow ? color : linear);
    }
}

// A shader without a translation shows the same as the one that it passes on, and follows its edits.
TEST_F(HostLooks, BakedShadersFollowTheirInputs) {
    BaseShader* color = makeColor({0.8, 0.4, 0.2});
    BaseShader* wrapper = addShader(shaderType::textureShader1011111);
    set(wrapper, textureShader1011111Param::inputLink, color);
    ApiNode* node = translate(wrapper);
    // The colour is converted unless the document already computes in linear values.
    const Vector linear = TransformColor({0.8, 0.4, 0.2}, manager.linearWorkflow ? 0 : colorCode::srgbToLinear);
    expectColor(draw(node).at(kEdge / 2), linear);
    // Nothing was edited, so translating again must not touch the engine.
    EXPECT_EQ(countChanges([&] { translate(wrapper); }), 0);

    set(color, colorShaderParam::color, Vector(0, 0, 1)); // lies beside it
    // The node stays the same while its picture is renewed, so whatever is connected to it remains
    // connected.
    EXPECT_EQ(translate(wrapper), node);
    expectColor(draw(node).at(kEdge / 2), {0, 0, 1});
    // With this flag off, a shader that has to be baked gives no node. It is switched on again for
    // the tests that follow.
    rndTexEnable = false;
    EXPECT_EQ(translate(wrapper), nullptr);
    rndTexEnable = true;
}

// Some shaders look different at another time though nobody has edited them.
TEST_F(HostLooks, BakedShadersMoveWithTime) {
    BaseShader* noise = addShader(shaderType::noiseShader);
    set(noise, noiseShaderParam::speed, 20.0);
    BaseShader* wrapper = addShader(shaderType::textureShader1011111);
    // Moves the document to a frame and hands it to the manager again before translating, so that
    // the picture belongs to that frame.
    const auto drawAt = [&](Int32 frame) {
        document->SetTime(BaseTime(frame, document->GetFps()));
        manager.setDocument(document);
        return draw(translate(wrapper)).at(kEdge / 2);
    };
    set(wrapper, textureShader1011111Param::inputLink, noise);
    const Float3 first = drawAt(0), second = drawAt(5);
    EXPECT_NE(first, second);
    EXPECT_NE(second, drawAt(10));
    // The flag tells that what this record shows may change with time alone.
    EXPECT_TRUE(record.flags & MatRecord::maybeAnimated);

    set(wrapper, textureShader1011111Param::inputLink, makeColor({0, 1, 0}));
    // Two frames let the manager bake the new input and find it at rest; from then on another
    // frame must cost nothing.
    for (const Int32 frame : {11, 12}) drawAt(frame);
    EXPECT_EQ(countChanges([&] { drawAt(13); }), 0); // what stands still is not baked again and again
}

// Behind the scene stands whatever the background's material shows.
TEST_F(HostLooks, BackgroundsShowAnyShader) {
    BaseMaterial* host = addMaterial(materialType::standardMaterial);
    BaseShader* ramp = makeRamp();
    // makeRamp puts the shader into the fixture's material. It has to leave that list before it
    // can be inserted into another one.
    ramp->Remove();
    host->InsertShader(ramp);
    set(host, standardParam::colorLink, ramp);
    BaseObject* background = BaseObject::Alloc(objectType::background);
    document->InsertObject(background);
    // The tag is what ties the material to the background object.
    static_cast<TextureTag*>(background->MakeTag(tagType::texture))->SetMaterial(host);
    ImageObject picture;
    picture.link = BaseLink(background);
    // Only 20 pixels wide, so that the columns below are easy to match with the knots.
    picture.targetWidth = picture.targetHeight = 20;
    picture.reload(document);
    ASSERT_TRUE(picture.hasPicture());
    const auto colorAt = [&](Int32 x) {
        // The bitmap gives display values from 0 to 255, unlike the linear floats of Picture.
        Int32 red, green, blue;
        picture.getBitmap()->GetPixel(x, 10, red, green, blue);
        return Vector(red, green, blue);
    };
    EXPECT_GT(colorAt(0).x, 200);
    // Column 6 of 20 lies at 0.3, where the green knot is.
    EXPECT_GT(colorAt(6).y, 200);
    EXPECT_GT(colorAt(19).z, 200);

    BaseShader* movie = addShader(shaderType::bitmapShader, host);
    // The film has one frame for each letter: red, green and blue.
    writeFilm(home.path + "/film.mov", "rgb");
    set(movie, bitmapShaderParam::file, Filename(home.path + "/film.mov"));
    set(movie, bitmapShaderParam::lastFrame, 2);
    set(host, standardParam::colorLink, movie);
    for (const Int32 frame : {0, 1, 2}) {
        document->SetTime(BaseTime(frame, document->GetFps()));
        // Must be asked before the reload, which brings the picture up to date. In the first round
        // the new link is the reason for a change, later the time is.
        EXPECT_TRUE(picture.isUpdated(document));
        picture.reload(document);
        // The comparisons count as 0 or 1, so frame 1 gives (0, 255, 0).
        EXPECT_EQ(colorAt(10), Vector(frame == 0, frame == 1, frame == 2) * 255);
    }
}

// Textures that only the engine can compute show in the host's shaders too.
TEST_F(HostLooks, BakedShadersShowTheModulesTexturesInThem) {
    // Set for the length of this test and taken back at its end, so that later tests start as they
    // would without it.
    engineStarted = true;
    constexpr Int32 kOslCode = 1901;
    for (const Int32 type : {pluginId::ChecksMixTexture, pluginId::NoiseTexture, pluginId::OslTexture}) {
        BaseShader* texture = addShader(type);
        if (type == pluginId::OslTexture)
            set(texture, kOslCode, String("shader s(output color out = 0) { out = color(u, v, 0); }"));
        BaseShader* wrapper = addShader(shaderType::textureShader1011111);
        set(wrapper, textureShader1011111Param::inputLink, texture);
        set(wrapper, nodeEntry::bakeMode, 256);
        // The textures stay the same for both workflows, so the baked picture has to be renewed
        // when the setting changes.
        for (const Int32 workflow : {1, 0}) {
            SCOPED_TRACE(std::to_string(type) + " " + std::to_string(workflow));
            document->GetDataInstance()->SetInt32(documentParam::linearWorkflow, workflow);
            manager.readDocument();
            // The texture goes to the engine directly and through the wrapper, which needs a
            // picture of it; both should look alike.
            const Picture direct = draw(translate(texture)), baked = draw(translate(wrapper));
            Float difference = 0, spread = 0;
            for (std::size_t i = 0; i < direct.pixels.size(); ++i) {
                difference += std::abs(direct.pixels[i] - baked.pixels[i]) / Float(direct.pixels.size());
                if (i >= 4) spread = std::max(spread, Float(std::abs(direct.pixels[i] - direct.pixels[i % 4])));
            }
            // The texture must vary clearly, or a blank picture could pass as equal.
            EXPECT_GT(spread, 0.3);
            EXPECT_LT(difference, 0.03);
        }
    }
    engineStarted = false;
}

TEST_F(HostLooks, BakedLayersShowTheShadersBelowThem) {
    auto* layers = static_cast<LayerShader*>(addShader(shaderType::layerShader));
    // The colour lies below the layer shader itself, not beside it in the material.
    BaseShader* color = addShader(shaderType::colorShader, layers);
    set(color, colorShaderParam::color, Vector(0, 0, 1));
    // The layer is added first, because the link is a parameter of the layer and not of the
    // shader.
    layers->SetLayerParameter(layers->AddLayer(layerShaderParam::shaderLayer, "Blue"),
                              layerShaderParam::layerShaderLink, GeData(BaseLink(color)));
    // Blue is 0 or 1 in each component, so the workflow makes no difference here.
    expectColor(draw(translate(layers)).at(kEdge / 2), {0, 0, 1});
}

TEST_F(HostLooks, BakedImagesHaveTheSizeThatWasAskedFor) {
    // Takes the size that the record asks for and the one that the shader asks for itself, and
    // gives the width of the picture or 0 if there is none.
    const auto sizeOf = [&](Int32 recordSize, Int32 ownSize) {
        BaseShader* wrapper = addShader(shaderType::textureShader1011111);
        set(wrapper, nodeEntry::bakeMode, ownSize);
        record.bakeSize = recordSize;
        const ApiNode* node = translate(wrapper);
        return node ? node->getInt2(Lumora::Attribute::pixelSize).x : 0;
    };
    EXPECT_EQ(sizeOf(0, 0), 128);
    EXPECT_EQ(sizeOf(512, 0), 512);
    // The shader's own size goes before that of the record; without either it is 128.
    EXPECT_EQ(sizeOf(512, 256), 256);
    // 100 and 20000 are not taken as sizes and lead back to 128.
    EXPECT_EQ(sizeOf(0, 100), 128);
    EXPECT_EQ(sizeOf(0, 20000), 128);
}

// Its detail is that of the displacement, also when the colour shows the same shader.
TEST_F(HostLooks, BakedReliefsKeepTheirDetail) {
    // One shader serves two places, which want pictures of different sizes.
    BaseShader* wrapper = addShader(shaderType::textureShader1011111);
    set(wrapper, textureShader1011111Param::inputLink, addShader(shaderType::noiseShader));
    BaseShader* relief = addShader(pluginId::LumoraDisplacement);
    set(relief, nodes::displacement::texture, wrapper);
    set(relief, nodes::displacement::detail, 9);
    set(material, 2580, relief);
    set(material, 2517, wrapper);
    // Gives 0 when the node or its input is missing, so a failure shows as a wrong size and not as
    // a crash.
    const auto sizeOn = [](const ApiNode* node, Pin pin) {
        const ApiNode* picture = node ? node->connectedNode(pin) : nullptr;
        return picture ? picture->getInt2(Lumora::Attribute::pixelSize).x : 0;
    };
    checkAndUpdate(manager);
    // The record is used without a check, so checkAndUpdate has to come first and make it.
    MatRecord& sent = *manager.findRecord(material);
    EXPECT_EQ(sizeOn(sent.apiMat, Pin::diffuse), 128);
    // Detail 9 stands for 2 to the power of 9, that is 512, while the colour keeps the usual 128.
    EXPECT_EQ(sizeOn(sent.apiMat->connectedNode(Pin::displacement), Pin::texture), 512);
    // If both places shared one picture, each conversion would resize it back and forth and this
    // count would not be zero.
    EXPECT_EQ(countChanges([&] { manager.convertMat(material, sent); }), 0U);
}

TEST_F(HostLooks, FusionsMixTheirShaders) {
    BaseShader* fusion = addShader(shaderType::fusionShader);
    set(fusion, fusionShaderParam::baseLink, makeColor({1, 0, 0}));
    set(fusion, fusionShaderParam::blendLink, makeColor({0, 0, 1}));
    set(fusion, fusionShaderParam::amount, 0.25);
    // A quarter of the blend over the base: 0.75 red and 0.25 blue.
    expectColor(draw(translate(fusion)).at(0), {0.75, 0, 0.25});
    set(fusion, fusionShaderParam::useMask, true);
    set(fusion, fusionShaderParam::invertMask, true);
    set(fusion, fusionShaderParam::maskLink, makeColor({1, 1, 1}));
    set(fusion, fusionShaderParam::amount, 1.0);
    // The white mask is inverted to black, so the base alone remains although the amount is 1.
    expectColor(draw(translate(fusion)).at(0), {1, 0, 0});
    set(fusion, fusionShaderParam::invertOutput, true);
    // The output is inverted last: 1 - (1, 0, 0) = (0, 1, 1).
    expectColor(draw(translate(fusion)).at(0), {0, 1, 1});
}

// The host's material and the module's own, with the same colours, look the same.
TEST_F(HostLooks, StandardMaterialsMatchTheModulesOwn) {
    struct Case {
        Int32 mode;
        Float strength;
        Vector expected; // of the diffuse colour, linear
        // When false, the shader is made but not linked; mode and strength must then have no
        // effect on the colour.
        Bool isTextured = true;
    };
    // In the linear workflow the numbers below reach the engine without conversion, so the
    // expected colours can be computed by hand.
    document->GetDataInstance()->SetInt32(documentParam::linearWorkflow, 1);
    manager.readDocument();
    const Vector color(0.8, 0.4, 0.2), texture(0.5, 1, 0.5);
    // The colour at brightness 0.5, which is (0.4, 0.2, 0.1).
    const Vector half = color * 0.5;
    // Normal at 0.5 gives (0.2, 0.1, 0.05) + (0.25, 0.5, 0.25) = (0.45, 0.6, 0.3). Subtract takes
    // the colour from the texture and not the other way round: (0.5, 1, 0.5) - (0.2, 0.1, 0.05) =
    // (0.3, 0.9, 0.45).
    for (const auto& [mode, strength, expected, isTextured] :
         {Case{mixMode::normal, 1, texture}, Case{mixMode::normal, 0.5, half * 0.5 + texture * 0.5},
          Case{mixMode::add, 0.5, half + texture * 0.5}, Case{mixMode::multiply, 0.5, half * texture * 0.5},
          Case{mixMode::subtract, 0.5, texture - half * 0.5}, Case{mixMode::multiply, 0.5, half, false},
          Case{mixMode::add, 1, half, false}}) {
        SCOPED_TRACE(mode);
        BaseMaterial* host = addMaterial(materialType::standardMaterial);
        // Reflections would lie over the diffuse colour that is compared here.
        host->SetChannelState(materialChannel::reflectance, false);
        BaseShader* shader = addShader(shaderType::colorShader, host);
        set(shader, colorShaderParam::color, texture);
        set(host, standardParam::color, color);
        set(host, standardParam::colorBrightness, 0.5);
        if (isTextured) set(host, standardParam::colorLink, shader);
        set(host, standardParam::colorMix, strength);
        set(host, standardParam::colorMixMode, mode);
        BaseMaterial* own = addMaterial();
        set(own, 2515, expected);
        const auto convert = [&](BaseMaterial* each) {
            MatRecord* made = manager.addMaterialToGraph(nullptr, each);
            manager.convertMat(each, *made);
            return draw(made->apiMat, Lumora::previewType::material);
        };
        // Compares whole previews of the material, so lighting and shading count as well as the
        // colour.
        expectEqual(convert(host), convert(own), 0.02);
    }
}

TEST_F(HostLooks, AlphaAndTransparencyBothCount) {
    BaseMaterial* host = addMaterial(materialType::standardMaterial);
    host->SetChannelState(materialChannel::alpha, true);
    host->SetChannelState(materialChannel::transparency, true);
    set(host, standardParam::transparency, Vector(1));
    set(host, standardParam::transparencyBrightness, 0.5);
    BaseShader* alpha = addShader(shaderType::colorShader, host);
    set(alpha, colorShaderParam::color, Vector(1));
    set(alpha, colorShaderParam::brightness, 0.5);
    set(host, standardParam::alphaLink, alpha);
    // Set in the manager itself, so that the brightness of 0.5 counts as it stands.
    manager.linearWorkflow = 1;
    MatRecord* made = manager.addMaterialToGraph(nullptr, host);
    manager.convertMat(host, *made);
    // Transparency leaves 1 - 0.5 = 0.5 and alpha takes half of that: 0.25.
    expectColor(draw(made->apiMat->connectedNode(Pin::opacity)).at(0), Vector(0.25));
}

// Also when the shader that they showed serves another channel.
TEST_F(HostLooks, ChannelsThatAreSwitchedOffLeaveNoTrace) {
    BaseMaterial* host = addMaterial(materialType::standardMaterial);
    // The colour goes on using this shader, so its node is not purged when alpha or normal is
    // switched off. The pin has to be emptied on its own.
    BaseShader* shared = addShader(shaderType::colorShader, host);
    set(shared, colorShaderParam::color, Vector(0.5));
    set(host, standardParam::colorLink, shared);
    set(host, standardParam::alphaLink, shared);
    set(host, standardParam::normalLink, shared);
    MatRecord* made = manager.addMaterialToGraph(nullptr, host);
    const auto isFilled = [&](Pin pin, Int32 channel, Bool on) {
        host->SetChannelState(channel, on);
        // The marks are reset before the conversion and unused nodes purged after it, as in a real
        // pass.
        made->resetUsed();
        manager.convertMat(host, *made);
        made->purgeUnused();
        return made->apiMat->connectedNode(pin) != nullptr;
    };
    for (const auto& [pin, channel] :
         {std::pair(Pin::opacity, materialChannel::alpha), {Pin::normal, materialChannel::normal}}) {
        // On comes first, since only a pin that was filled can show that it is emptied.
        EXPECT_TRUE(isFilled(pin, channel, true));
        EXPECT_FALSE(isFilled(pin, channel, false));
    }
}

// An engine may start them with values of its own.
TEST_F(HostLooks, PinsThatNoChannelFillsStayAsTheyAre) {
    BaseMaterial* glass = addMaterial(materialType::standardMaterial);
    glass->SetChannelState(materialChannel::transparency, true);
    set(glass, standardParam::refractionIndex, 1.5);
    MatRecord* made = manager.addMaterialToGraph(nullptr, glass);
    // Stands for a value that the engine has put there itself, so it has to exist before the first
    // conversion.
    const ApiNode* shine = made->apiMat->createInternal(Pin::reflection, NodeType::floatTexture);
    manager.convertMat(glass, *made);
    // The same node must still be there: a channel that is off may not clear a pin that it has not
    // filled.
    EXPECT_EQ(made->apiMat->connectedNode(Pin::reflection), shine);
}

// The same things in documents of several units look the same, whichever of them the live render shows.
TEST_F(HostLooks, LengthsCountInTheUnitOfTheDocument) {
    using namespace standardParam;
    std::vector<Float> expected;
    // The length of one unit in metres. The first round sets the measure for the other two.
    for (const Float unit : {0.01, 1.0, 0.001}) {
        UnitScaleData metres;
        metres.metres = unit;
        document->GetDataInstance()->SetCustomData(documentParam::unitScale, metres);
        manager.readDocument();
        BaseMaterial *rock = addMaterial(materialType::standardMaterial),
                     *glass = addMaterial(materialType::standardMaterial),
                     *skin = addMaterial(materialType::standardMaterial);
        // The height is 0.2 metres in each round: 20 units of 0.01, or 200 units of 0.001.
        rock->SetChannelState(materialChannel::displacement, true);
        set(rock, displacementHeight, 0.2 / unit);
        set(rock, displacementLink, addShader(shaderType::noiseShader, rock));
        glass->SetChannelState(materialChannel::transparency, true);
        set(glass, refractionIndex, 1.5);
        set(glass, absorptionColor, Vector(0.5));
        set(glass, absorptionDistance, 0.3 / unit);
        // The scattering shader sits in the luminance channel and arrives as a medium, whose
        // radius is compared below.
        skin->SetChannelState(materialChannel::luminance, true);
        BaseShader* below = addShader(shaderType::subsurfaceShader, skin);
        set(below, subsurfaceShaderParam::scale, 0.1 / unit);
        set(skin, luminanceLink, below);
        const auto convert = [&](BaseMaterial* each, Pin pin) {
            MatRecord* made = manager.addMaterialToGraph(nullptr, each);
            manager.convertMat(each, *made);
            return made->apiMat->connectedNode(pin);
        };
        const std::vector<Float> lengths{
            convert(rock, Pin::displacement)->getPinFloat(Pin::amount),
            convert(glass, Pin::medium)->getPinFloat(Pin::scale),
            convert(skin, Pin::medium)->connectedNode(Pin::radius)->getFloat3(Lumora::Attribute::value).x};
        // Later rounds are held against the first, so the radius and the scale need no known
        // value, only the same one.
        if (expected.empty()) expected = lengths;
        for (std::size_t i = 0; i < lengths.size(); ++i) EXPECT_NEAR(lengths[i], expected[i], 1e-5) << unit << " " << i;
    }
    // Ties the height to real metres, as the rounds could otherwise agree on a wrong length.
    EXPECT_NEAR(expected[0], 0.2, 1e-6);
}

// Whatever else the material has, and whether another layer is there that is off.
TEST_F(HostLooks, ReflectanceLayersLookLikeTheModulesOwn) {
    enum : Int32 { ggx = 3, lambert = 7 };
    const auto look = [&](BaseMaterial* each) {
        MatRecord* made = manager.addMaterialToGraph(nullptr, each);
        manager.convertMat(each, *made);
        return draw(made->apiMat, Lumora::previewType::material);
    };
    document->GetDataInstance()->SetInt32(documentParam::linearWorkflow, 1);
    manager.readDocument();
    const Vector copper(0.9, 0.4, 0.2);
    for (const Int32 type : {ggx, lambert}) {
        BaseMaterial* own = addMaterial();
        // The diffuse layer is compared with a plain albedo colour, the glossy one with a metal of
        // the same colour and roughness.
        if (type == lambert) {
            set(own, nodes::universalMaterial::albedoColor, copper);
        } else {
            set(own, nodes::universalMaterial::kind, Int32(nodes::materialKind::metallic));
            set(own, nodes::universalMaterial::specularColor, copper);
            set(own, nodes::universalMaterial::edgeTint, copper);
            set(own, nodes::universalMaterial::roughness, 0.3);
        }
        const Picture expected = look(own);
        // The second round adds a layer that is off, which must not change the look of the first.
        for (const Bool hasAnother : {false, true}) {
            SCOPED_TRACE(std::to_string(type) + (hasAnother ? " below one that is off" : " alone"));
            BaseMaterial* host = addMaterial(materialType::standardMaterial);
            // Without the colour channel, the layer alone makes the look.
            host->SetChannelState(materialChannel::color, false);
            host->SetChannelState(materialChannel::reflectance, true);
            // The id of the layer is the base to which the numbers of its parameters are added.
            const Int32 layer = host->AddReflectionLayer("layer").GetDataID();
            if (hasAnother) host->AddReflectionLayer("off", 0);
            set(host, layer + reflectionLayer::type, type);
            set(host, layer + reflectionLayer::color, copper);
            set(host, layer + reflectionLayer::brightness, 1.0);
            set(host, layer + reflectionLayer::opacityColor, Vector(1));
            set(host, layer + reflectionLayer::opacityBrightness, 1.0);
            set(host, layer + reflectionLayer::roughness, type == ggx ? 0.3 : 0.0);
            // The limit is wider than the 0.02 for standard materials above.
            expectEqual(look(host), expected, 0.05);
        }
    }
}

// Highlights are no mirrors.
TEST_F(HostLooks, RedPlasticIsRed) {
    BaseMaterial* plastic = addMaterial(materialType::standardMaterial);
    set(plastic, standardParam::color, Vector(0.8, 0.05, 0.05));
    plastic->SetChannelState(materialChannel::reflectance, true);
    // The layer keeps the type that it is created with; only colour and brightness are set.
    const Int32 highlight = plastic->AddReflectionLayer("highlight").GetDataID();
    set(plastic, highlight + reflectionLayer::color, Vector(1));
    set(plastic, highlight + reflectionLayer::brightness, 1.0);
    MatRecord* made = manager.addMaterialToGraph(nullptr, plastic);
    manager.convertMat(plastic, *made);
    const Float3 color = draw(made->apiMat, Lumora::previewType::material).at(kEdge / 2);
    // A white mirror over the plastic would lift green close to red; the plastic has 0.8 against
    // 0.05.
    EXPECT_GT(color.x, 2 * color.y);
}

// Reflectance layers lie on top of the colour.
TEST_F(HostLooks, ReflectionsShowOnMaterials) {
    const auto convert = [&](BaseMaterial* each) {
        MatRecord* made = manager.addMaterialToGraph(nullptr, each);
        manager.convertMat(each, *made);
        return made->apiMat;
    };
    BaseMaterial* host = addMaterial(materialType::standardMaterial);
    host->SetChannelState(materialChannel::reflectance, true);
    const Int32 first = host->AddReflectionLayer("first").GetDataID();
    const Int32 second = host->AddReflectionLayer("second").GetDataID();
    // Both layers get the same settings, so the checks hold whichever of them is looked at.
    for (const Int32 layer : {first, second}) {
        set(host, layer + reflectionLayer::type, 3);
        set(host, layer + reflectionLayer::color, Vector(1));
        set(host, layer + reflectionLayer::brightness, 1.0);
        set(host, layer + reflectionLayer::opacityColor, Vector(1));
        set(host, layer + reflectionLayer::opacityBrightness, 1.0);
        set(host, layer + reflectionLayer::roughness, 0.3);
    }
    const ApiNode* node = convert(host);
    const ApiNode* group = node->connectedNode(Pin::materialLayer);
    // Stops here when there is no group, because the lines below use it without a check.
    ASSERT_TRUE(group);
    // Both layers lie in one group; neither replaces the other.
    EXPECT_EQ(group->getInt(Lumora::Attribute::inputCount), 2);
    const ApiNode* top = group->connectedNodeIx(1);
    ASSERT_TRUE(top);
    EXPECT_EQ(top->type(), NodeType::specularLayer);
    // The roughness reaches the layer as it was set, without a conversion on the way.
    EXPECT_NEAR(top->connectedNode(Pin::roughness)->getFloat(Lumora::Attribute::value), 0.3, 1e-6);
}

} // namespace
