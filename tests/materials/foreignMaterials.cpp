// Materials that were made for other renderers.
#include "tests/materials/drawn.h"

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

namespace {

// Fills a material of a foreign type by its parameter numbers, converts it and checks the type,
// the pins and the drawn colours of the engine's node. SetUp makes the material, the tests edit it
// step by step, and convert brings the same record up to date each time. So a test also sees what
// an edit must take away again.
class ForeignMaterials : public DrawnMaterials {
protected:
    // Their parameters, as their own plug-ins number them.
    enum Parameter : Int32 {
        diffuseOn = 2000,
        refractionOn = 2002,
        // Counts on from refractionOn: 2003 here, up to 2006 for otherShine. An entry put in
        // between would shift those after it.
        reflectionOn,
        bumpOn,
        specularOn,
        otherShine,
        diffuse = 3000,
        diffuseFactor,
        opacityColor = 3004,
        clearness,
        reflection = 3400,
        reflectionFactor,
        bumpAmount = 3500,
        bumpKind = 3510,
        specular = 3601,
        specularFactor,
        gloss = 3611,
        ownIndex = 3618,
        index,
        diffuseLink = 4100,
        clearnessLink,
        bumpLink = 4109,
        refractionLink = 4122,
    };

    void SetUp() override {
        DrawnMaterials::SetUp();
        foreign = addMaterial(materialType::type1020295);
    }
    ApiNode* convert() {
        MatRecord* made = manager.findRecord(foreign);
        // The record is made once and then reused; with a new one each time, countChanges could
        // not show that a second conversion is quiet.
        if (!made) made = manager.addMaterialToGraph(nullptr, foreign);
        made->resetUsed();
        manager.convertMat(foreign, *made);
        // Together with resetUsed above, this removes the nodes that the conversion no longer
        // needs.
        made->purgeUnused();
        return made->apiMat;
    }
    // Column 0 is enough because the tests put plain colours there. An empty pin fails in draw.
    static Float3 colorOn(const ApiNode* node, Pin pin) { return draw(node->connectedNode(pin)).at(0); }

    BaseMaterial* foreign = nullptr;
};

TEST_F(ForeignMaterials, KeepTheirColorsAndWhatTheyLetThrough) {
    set(foreign, diffuseOn, true);
    set(foreign, diffuse, Vector(0.8, 0.4, 0.2));
    set(foreign, diffuseFactor, 0.5);
    set(foreign, clearness, 0.25);
    const ApiNode* node = convert();
    EXPECT_EQ(node->type(), NodeType::diffuseMaterial);
    // The colour times its factor: 0.8 * 0.5 = 0.4, and so on.
    expectColor(colorOn(node, Pin::diffuse), {0.4, 0.2, 0.1});
    // Opacity is the rest of the clearness: 1 - 0.25 = 0.75.
    expectColor(colorOn(node, Pin::opacity), Vector(0.75));
    EXPECT_EQ(countChanges([&] { convert(); }), 0U);

    BaseShader* pattern = addShader(shaderType::colorShader, foreign);
    set(pattern, colorShaderParam::color, Vector(0, 1, 0));
    set(foreign, diffuseLink, pattern);
    // The linked shader replaces both colour and factor, for green arrives as 1 and not as 0.5.
    expectColor(colorOn(convert(), Pin::diffuse), {0, 1, 0});
}

TEST_F(ForeignMaterials, ReflectOrShine) {
    set(foreign, specularOn, true);
    set(foreign, specular, Vector(1));
    set(foreign, specularFactor, 0.5);
    set(foreign, gloss, 0.7);
    const ApiNode* node = convert();
    EXPECT_EQ(node->type(), NodeType::glossyMaterial);
    expectColor(colorOn(node, Pin::specular), Vector(0.5));
    expectColor(colorOn(node, Pin::diffuse), {}); // its own colour is off
    // Roughness is the opposite of gloss: 1 - 0.7 = 0.3.
    expectColor(colorOn(node, Pin::roughness), Vector(0.3));
    set(foreign, refractionOn, true);
    EXPECT_FALSE(convert()->connectedNode(Pin::diffuse)); // shiny glass is no black metal
    set(foreign, refractionOn, false);
    EXPECT_FLOAT_EQ(node->getPinFloat(Pin::indexOfRefraction), 1.6F);
    set(foreign, ownIndex, true);
    set(foreign, index, 1.3);
    // With ownIndex on, the material's own 1.3 takes the place of the usual 1.6.
    EXPECT_FLOAT_EQ(convert()->getPinFloat(Pin::indexOfRefraction), 1.3F);

    set(foreign, reflectionOn, true); // counts before the other
    set(foreign, reflection, Vector(0, 0, 1));
    node = convert();
    // Pure blue shows that the white specular colour, which is still on, is not mixed in.
    expectColor(colorOn(node, Pin::specular), {0, 0, 1});
    EXPECT_FLOAT_EQ(node->getPinFloat(Pin::indexOfRefraction), 1); // from all sides alike

    set(foreign, reflectionOn, false);
    set(foreign, specularOn, false);
    set(foreign, otherShine, true);
    node = convert();
    // otherShine alone keeps the material glossy, but with a black mirror colour and no diffuse
    // input.
    expectColor(colorOn(node, Pin::specular), {}); // nothing is left to mirror
    EXPECT_FALSE(node->connectedNode(Pin::diffuse));
}

TEST_F(ForeignMaterials, TakeOnlyPicturesForRefraction) {
    set(foreign, diffuseOn, true);
    set(foreign, refractionOn, true);
    set(foreign, reflectionOn, true);
    BaseShader* bitmap = addShader(shaderType::bitmapShader, foreign);
    set(bitmap, bitmapShaderParam::file, Filename("missing.png"));
    set(foreign, refractionLink, bitmap);
    // The picture need not exist: the node must be made and carry the file name as it was given.
    const ApiNode* image = convert()->connectedNode(Pin::opacity);
    ASSERT_TRUE(image);
    EXPECT_EQ(image->type(), NodeType::imageTexture);
    EXPECT_EQ(image->getString(Attribute::fileName), "missing.png");

    set(foreign, refractionLink, addShader(shaderType::colorShader, foreign));
    // Any other shader at this link is passed over and leaves opacity empty, also right after a
    // picture was there.
    EXPECT_EQ(convert()->connectedNode(Pin::opacity), nullptr);
}

TEST_F(ForeignMaterials, AreClearWhereTheyOnlyRefract) {
    set(foreign, diffuseOn, true);
    set(foreign, refractionOn, true);
    const ApiNode* node = convert();
    // Refraction without a shine gives another type of material, which lets everything through in
    // white.
    EXPECT_EQ(node->type(), NodeType::specularMaterial);
    expectColor(colorOn(node, Pin::transmission), Vector(1));
    expectColor(colorOn(node, Pin::opacity), Vector(1));
    EXPECT_FLOAT_EQ(node->getPinFloat(Pin::indexOfRefraction), 1.6F);
}

TEST_F(ForeignMaterials, BumpsAreHeightsOrNormals) {
    set(foreign, bumpOn, true);
    set(foreign, bumpAmount, 0.5);
    BaseShader* height = addShader(shaderType::colorShader, foreign);
    set(height, colorShaderParam::color, Vector(0.6));
    set(foreign, bumpLink, height);
    // The height is scaled by the amount: 0.6 * 0.5 = 0.3.
    expectColor(colorOn(convert(), Pin::bump), Vector(0.3));
    set(foreign, bumpKind, 1);
    const ApiNode* node = convert();
    // The same shader moves to the normal pin, and the bump pin must be emptied so that it does
    // not count twice.
    EXPECT_EQ(node->connectedNode(Pin::bump), nullptr);
    EXPECT_TRUE(node->connectedNode(Pin::normal));
}

TEST_F(ForeignMaterials, HairTakesTheBeginningOfItsRamp) {
    // Takes the place of the material from SetUp, so convert makes a new record for this one.
    foreign = addMaterial(materialType::type1017730);
    convert();
    constexpr Int32 kRamp = 3139;
    Gradient ramp;
    // Clears the ramp first, so that the knot at position 0 is its only one.
    ramp.FlushKnots();
    ramp.InsertKnot({.color = Vector(0.5, 0.3, 0.1), .position = 0});
    foreign->GetDataInstance()->SetData(kRamp, GeData(ramp));
    expectColor(colorOn(convert(), Pin::diffuse), {0.5, 0.3, 0.1});
}

} // namespace
