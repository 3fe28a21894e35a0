// What the picture shows of materials on objects, whichever way these were sent.
#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/instanceColor.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/shaderLink.h"
#include "core/updates.h"
#include "res/description/LumoraObjectTag.h"
#include "scene/geometry/instanceCollector.h"
#include "scene/liveUpdates.h"
#include "scene/sceneChange.h"
#include "tests/scene/renderedScene.h"

namespace {

// Renders small scenes and reads letters for colours out of the picture, to check how materials,
// selections, instances, clones and skies come out. Many tests send one document both with its
// objects merged and with each on its own, and expect the same picture. The helpers place objects
// in scene units and sample the picture in the same units, so a test's positions and its sampling
// places must be changed together. Where an edit is followed by an update instead of a send, the
// test checks that the change reaches what the engine already has.
constexpr Vector kRed(0.8, 0, 0), kGreen(0, 0.8, 0), kBlue(0, 0, 0.8);

class Looks : public RenderedScene {
protected:
    BaseMaterial* addMaterial(const Vector& color, Float opacity = 1) {
        BaseMaterial* material = BaseMaterial::Alloc(pluginId::LumoraMaterial);
        document->InsertMaterial(material);
        material->SetParameter(nodes::universalMaterial::albedoColor, color);
        // An opacity other than 1 goes in as a texture, not as the plain number, because the two
        // are tested as separate cases.
        if (opacity != 1) addFloatTextureToLink(material, nodes::universalMaterial::opacityLink, opacity);
        return material;
    }
    static TextureTag* cover(BaseObject* object, BaseMaterial* material, const char* selection = "") {
        // Made behind the last tag, so the order of the calls is the order of the layers: a later
        // cover lies on top of an earlier one.
        auto* tag = static_cast<TextureTag*>(object->MakeTag(tagType::texture, object->GetLastTag()));
        tag->SetMaterial(material);
        tag->SetParameter(textureTagParam::projection, Int32(textureProjection::uvw));
        tag->SetParameter(textureTagParam::selection, String(selection));
        return tag;
    }
    // Two fields side by side in front of the camera; the second one is the selection "right".
    PolygonObject* addFields(BaseObject* parent, const Vector& at = {}) {
        PolygonObject* mesh = PolygonObject::Alloc(6, 2);
        // The whole divisions make two rows of three points: point 5 gets x = 2 * 40 - 40 = 40 and
        // y = 1 * 40 - 20 = 20. Each field is 40 wide, with its middle 20 to the left or right of
        // the object's origin.
        for (Int32 i = 0; i < 6; ++i) mesh->GetPointsW()[i] = Vector(i % 3 * 40 - 40, i / 3 * 40 - 20, 0);
        mesh->GetPolygonsW()[0] = {0, 3, 4, 1};
        mesh->GetPolygonsW()[1] = {1, 4, 5, 2};
        add(mesh, parent, "fields")->SetRelPos(at);
        for (const char* name : {"right", "empty"}) {
            auto* selection = SelectionTag::Alloc();
            selection->SetName(name);
            // Polygon 1 is the field from x 0 to 40. The tag named "empty" exists but selects
            // nothing, which is another case than a name that no tag has.
            if (name[0] == 'r') selection->GetSelectionW().Select(1, 1);
            mesh->InsertTag(selection);
        }
        return mesh;
    }

    // The colour at a place in front of the camera, by its strongest part: r, g, b, w for white or grey, - for none.
    static char colorAt(const EnginePicture& picture, Float x, Float y) {
        constexpr Float kHalfWidth = 200; // of what the camera sees at that distance
        // Maps -200 to 200 onto the width of the picture; the half is taken off because a pixel is
        // meant by its centre. 0 gives kSize / 2 - 0.5, which rounds up to kSize / 2 for an even
        // size. A place must lie inside the edges, as -200 itself would round to -1 and wrap
        // around as unsigned.
        const auto pixel = [](Float at) { return std::uint32_t(std::lround((at / kHalfWidth + 1) / 2 * kSize - 0.5)); };
        // Rows count downwards while y in the scene points up, hence the minus.
        const Lumora::Float3& color = picture.at(pixel(x), pixel(-y));
        const Float32 most = std::max({color.x, color.y, color.z}), least = std::min({color.x, color.y, color.z});
        if (most < 0.01F) return '-';
        // Judged relative to the strongest part, so a dim grey is still w: 0.1, 0.09, 0.08 has its
        // least above 0.07. A dim red stays r as long as it reaches 0.01.
        if (least > 0.7F * most) return 'w';
        return color.x == most ? 'r' : color.y == most ? 'g' : 'b';
    }
    // Two side by side, and two below them.
    std::string colorsOfClones() {
        const EnginePicture picture = render();
        std::string text;
        // The upper pair comes first, each from left to right, so "rrbb" is red above blue. For a
        // clone at x -50, -70 is the middle of its left field.
        for (const Float y : {50, -50})
            for (const Float x : {-70, 70}) text += colorAt(picture, x, y);
        return text;
    }
    static std::string colorsOf(const EnginePicture& picture, const PolygonObject* fields) {
        // The global position, so that fields below a moved parent are found too. Its depth is not
        // looked at: the fields must stand at the distance that colorAt reckons with.
        const Vector& at = fields->GetMg().off;
        return {colorAt(picture, at.x - 20, at.y), colorAt(picture, at.x + 20, at.y)};
    }
};

} // namespace

TEST_F(Looks, AreTheSameForMergedObjectsAndSingleOnes) {
    BaseMaterial *red = addMaterial(kRed), *green = addMaterial(kGreen), *clear = addMaterial(kBlue, 0.1);
    BaseMaterial* thin = addMaterial(kBlue);
    // The same thinness as a number instead of a texture. Blue of 0.8 at a tenth adds 0.08, while
    // the green below keeps about 0.72 and wins.
    thin->SetParameter(nodes::universalMaterial::opacity, 0.1);
    BaseObject* group = add(BaseObject::Alloc(objectType::null), nullptr, "group");
    group->SetRelPos({0, 0, 400});
    cover(group, red);
    struct Case {
        const char* what;
        std::string colors;
        std::function<void(PolygonObject&)> edit;
    };
    // The left field's letter comes first. A tag of the object's own that covers all of it takes
    // the place of the parent's, so above a green selection the clear one shows the surroundings
    // on the left, w, and not the parent's red. A tag on a selection, even a missing or empty one,
    // leaves the parent's red on the rest, and so does a tag without a material.
    const Case kCases[] = {
        {"its parent's material", "rr", [](PolygonObject&) {}},
        {"its own on a selection, its parent's on the rest", "rg", [&](auto& o) { cover(&o, green, "right"); }},
        {"a selection that is missing", "rr", [&](auto& o) { cover(&o, green, "left"); }},
        {"an empty selection", "rr", [&](auto& o) { cover(&o, green, "empty"); }},
        {"a tag without a material", "rr", [&](auto& o) { cover(&o, nullptr); }},
        {"one that lets the lower one through", "gg", [&](auto& o) { cover(&o, green), cover(&o, clear); }},
        {"one that lets those on selections through", "wg",
         [&](auto& o) { cover(&o, green, "right"), cover(&o, clear); }},
        {"one on the same selection that lets it through", "rg",
         [&](auto& o) { cover(&o, green, "right"), cover(&o, clear, "right"); }},
        {"one that is thin without a texture", "gg", [&](auto& o) { cover(&o, green), cover(&o, thin); }},
        {"mirrored", "gr",
         [&](auto& o) {
             // The scale of -1 swaps the sides, so the selected field is seen on the left.
             cover(&o, green, "right"), o.SetRelScale({-1, 1, 1});
         }},
    };
    std::vector<PolygonObject*> objects;
    for (const Case& each : kCases) {
        const auto place = Int32(objects.size());
        // Three to a row, 100 apart, with rows 60 apart: place 4 lands at 0, 0 and place 9 at
        // -100, 120. Fields take up 80 by 40, which leaves a gap of 20 both ways, so more cases
        // need room above y 140.
        objects.push_back(addFields(group, {place % 3 * 100.0 - 100, place / 3 * 60.0 - 60, 0}));
        each.edit(*objects.back());
    }
    for (const Bool merged : {false, true}) {
        SentScene::send(merged);
        const EnginePicture picture = render();
        for (std::size_t i = 0; i < objects.size(); ++i)
            EXPECT_EQ(colorsOf(picture, objects[i]), kCases[i].colors) << kCases[i].what << (merged ? ", merged" : "");
    }
}

// A floor has no end, and a mirrored object is lit as it is seen.
TEST_F(Looks, OfAWholeSceneAreTheSameEitherWay) {
    add(BaseObject::Alloc(objectType::floor), nullptr, "floor")->SetRelPos({0, -100, 0});
    BaseObject* ball = add(BaseObject::Alloc(objectType::sphere), nullptr, "ball");
    ball->SetParameter(primitiveParam::sphereRadius, 80.0);
    ball->MakeTag(tagType::phong);
    // The negative scale turns the ball inside out, which would show in the shading if its normals
    // were not turned as well.
    ball->SetMl(MatrixMove({0, 0, 400}) * MatrixScale({-1, 1, 1}));
    BaseObject* sun = add(BaseObject::Alloc(objectType::light), nullptr, "sun");
    sun->SetParameter(lightParam::type, Int32(lightType::distant));
    sun->SetMl(HPBToMatrix(VectorToHPB(Vector(1, -0.6, 0.4)), rotationOrder::orderHpb));
    SentScene::send(false);
    const EnginePicture single = render();
    SentScene::send(true);
    const EnginePicture merged = render();
    for (const auto& [x, y] : {std::pair{16, 16}, {12, 14}, {20, 18}, {16, 11}, {5, 28}, {28, 26}}) {
        SCOPED_TRACE(std::to_string(x) + " " + std::to_string(y));
        // Both pictures being black would pass the comparison below, so the place has to be lit
        // first.
        EXPECT_GT(single.at(x, y).x, 0.02);
        // The tolerance is a fifth of the brightness itself: at 0.5 the merged picture may be off
        // by 0.1.
        EXPECT_NEAR(single.at(x, y).x, merged.at(x, y).x, 0.2 * single.at(x, y).x);
    }
}

TEST_F(Looks, OfTexturesRepeatOnAFloor) {
    BaseObject* floor = add(BaseObject::Alloc(objectType::floor), nullptr, "floor");
    floor->SetRelPos({0, -100, 0});
    BaseMaterial* material = addMaterial(kRed);
    addShaderToLink(material, nodes::universalMaterial::albedoLink, pluginId::ChecksMixTexture);
    cover(floor, material);
    BaseObject* sun = add(BaseObject::Alloc(objectType::light), nullptr, "sun");
    sun->SetParameter(lightParam::type, Int32(lightType::distant));
    sun->SetRelRot({0, -1, 0});
    send();
    const EnginePicture picture = render();
    Int32 borders = 0;
    // Walks along one row near the bottom, where the floor is seen, and counts jumps of more than
    // 0.1 between neighbours. A pattern laid only once would hardly give more than two borders.
    for (std::uint32_t x = 1, y = kSize * 7 / 8; x < kSize; ++x)
        borders += std::abs(picture.at(x, y).x - picture.at(x - 1, y).x) > 0.1F;
    EXPECT_GT(borders, 2);
}

// An object shares its power out over what glows of it, however much lies around that.
TEST_F(Looks, OfGlowingObjectsAreAsBrightEitherWay) {
    // Black, so that what is seen of the object is its glow alone.
    BaseMaterial* material = addMaterial({});
    BaseShader* glow = addShaderToLink(material, nodes::universalMaterial::emissionLink, pluginId::TextureEmission);
    ASSERT_TRUE(glow);
    glow->SetParameter(nodes::textureEmission::surfaceBrightness, false);
    glow->SetParameter(nodes::textureEmission::doubleSided, true);
    cover(addFields(nullptr, {-100, 0, 400}), material);
    cover(addFields(nullptr, {100, 0, 400}), material, "right");
    // This one has no material and is 4000 wide. It only makes the scene large, which must not
    // change how the power is shared out.
    addFields(nullptr, {0, 0, 5000})->SetRelScale(Vector(50));
    Float32 first = 0;
    for (const Bool merged : {false, true}) {
        SCOPED_TRACE(merged);
        SentScene::send(merged);
        const EnginePicture picture = render();
        // A quarter of the width is x -100, the middle of the first object. Four fifths is x 120,
        // the middle of the right field of the second, the only one of its two that glows.
        const Float32 whole = picture.at(kSize / 4, kSize / 2).x, half = picture.at(kSize * 4 / 5, kSize / 2).x;
        if (!merged) first = whole;
        EXPECT_GT(whole, 0);
        // The single send comes first and sets the measure for the merged one.
        EXPECT_NEAR(whole, first, 0.01 * first);
        // The same power over one field instead of two makes it twice as bright.
        EXPECT_NEAR(half, 2 * whole, 0.02 * whole);
    }
}

// The left one of two boxes is cut open, which shows what stands behind it.
TEST_F(Looks, OfWhatIsCutAreTheSameEitherWay) {
    const auto addBox = [&](BaseMaterial* material, const Vector& at, const Vector& size) {
        BaseObject* box = add(BaseObject::Alloc(objectType::cube), nullptr, "box");
        box->SetParameter(primitiveParam::cubeSize, size);
        box->SetRelPos(at);
        cover(box, material);
    };
    BaseMaterial *red = addMaterial(kRed), *clipping = BaseMaterial::Alloc(pluginId::ClippingMaterial);
    document->InsertMaterial(clipping);
    addBox(red, {-80, 0, 400}, Vector(80));
    addBox(red, {80, 0, 400}, Vector(80));
    addBox(addMaterial(kGreen), {0, 0, 600}, {600, 600, 10});
    // Longer than the red box is deep, 200 against 80, so the hole goes right through and the
    // green wall behind is seen.
    addBox(clipping, {-80, 0, 400}, {40, 40, 200});
    for (const Bool merged : {false, true}) {
        SentScene::send(merged);
        const EnginePicture picture = render();
        std::string colors;
        // The hole reaches from -100 to -60, so -122 meets the red that is left beside it; the
        // front of the box is nearer than its middle and looks wider than 120. At -80 the hole and
        // at 0 the gap between the boxes show green, and 80 meets the uncut box.
        for (const Float x : {-122, -80, 0, 80}) colors += colorAt(picture, x, 0);
        EXPECT_EQ(colors, "rggr") << merged;
    }
}

TEST_F(Looks, OfTexturesInTheSpaceOfTheirObjectAreTheSameEitherWay) {
    constexpr Int32 kObjectSpace = 1;
    BaseMaterial* material = addMaterial({});
    BaseShader* waves = addShaderToLink(material, nodes::universalMaterial::albedoLink, pluginId::SineWaveTexture);
    ASSERT_TRUE(waves);
    BaseShader* projection = addProjectionToLink(waves, nodes::sineWave::projectionLink);
    ASSERT_TRUE(projection);
    projection->SetParameter(nodes::projectionNode::kind, Int32(nodes::projectionKind::xyzToUvw));
    projection->SetParameter(nodes::projectionNode::space, kObjectSpace);
    // Two objects in different places, so that waves measured from another origin than the
    // object's own would shift and show in the comparison.
    for (const Float x : {-110, 90}) cover(addFields(nullptr, {x, 0, 400}), material);
    SentScene::send(false);
    const EnginePicture single = render();
    SentScene::send(true);
    const EnginePicture merged = render();
    // About x -120 and -100 on the first object, 80 and 120 on the second.
    for (const std::uint32_t x : {kSize / 5, kSize / 4, kSize * 7 / 10, kSize * 4 / 5}) {
        EXPECT_GT(single.at(x, kSize / 2).x, 0);
        EXPECT_NEAR(single.at(x, kSize / 2).x, merged.at(x, kSize / 2).x, 0.01) << x;
    }
}

// The engine can make so many points of a mesh, and fine objects in it would leave none for the relief.
TEST_F(Looks, OfReliefsNeedAMeshOfTheirOwn) {
    BaseMaterial* material = addMaterial(kRed);
    // Only the left one gets the material; the others have tags without one, so the relief later
    // concerns a single object.
    for (const Float x : {-100, 0, 100}) cover(addFields(nullptr, {x, 0, 400}), x < 0 ? material : nullptr);
    SentScene::send(true);
    // Without a relief the three objects share one mesh.
    EXPECT_EQ(nodesOf(Lumora::NodeType::mesh).size(), 1U);
    BaseShader* relief =
        addShaderToLink(material, nodes::universalMaterial::displacementLink, pluginId::LumoraDisplacement);
    ASSERT_TRUE(relief);
    addShaderToLink(relief, nodes::displacement::texture, pluginId::TurbulenceTexture);
    SentScene::send(true);
    // The object with the relief has left the common mesh, and the other two still share theirs.
    EXPECT_EQ(nodesOf(Lumora::NodeType::mesh).size(), 2U);
}

TEST_F(Looks, OfInstancesAreTheirOwnOrThoseOfTheirObject) {
    BaseMaterial *red = addMaterial(kRed), *green = addMaterial(kGreen), *blue = addMaterial(kBlue);
    BaseObject* store = add(BaseObject::Alloc(objectType::null), nullptr, "store");
    store->SetRenderMode(BaseObject::renderOff); // only the instances show
    cover(store, red);
    // At y 500 it is out of the picture, whose upper edge is at 200.
    PolygonObject* source = addFields(store, {0, 500, 0});
    BaseObject* pair = add(BaseObject::Alloc(objectType::null), store, "pair"); // of instances
    const auto place = [&](BaseObject* of, const Vector& at, BaseObject* parent = nullptr) {
        BaseObject* instance = addInstance(of, at);
        // The instance already has a place in the document and has to be taken out before it can
        // go below another parent.
        if (parent) instance->Remove(), document->InsertObject(instance, parent);
        return instance;
    };
    // Without a tag this one takes the red of the store, while the next has a blue of its own. An
    // instance of the pair shows them 30 above and 30 below its own place.
    place(source, {0, 30, 0}, pair);
    cover(place(source, {0, -30, 0}, pair), blue);

    place(source, {-100, 60, 400});
    cover(place(source, {0, 60, 400}), green);
    cover(place(source, {100, 60, 400}), blue, "right");
    place(pair, {-100, -60, 400});
    // Green reaches only the upper one, which has no material of its own; the lower one stays
    // blue.
    cover(place(pair, {100, -60, 400}), green);
    // The lower rows come from the pair: placed at y -60, its members are seen at -60 + 30 = -30
    // and -60 - 30 = -90.
    const std::pair<Vector, const char*> kFields[] = {
        {{-100, 60, 0}, "rr"},  {{0, 60, 0}, "gg"},    {{100, 60, 0}, "rb"},  {{-100, -30, 0}, "rr"},
        {{-100, -90, 0}, "bb"}, {{100, -30, 0}, "gg"}, {{100, -90, 0}, "bb"},
    };
    const auto colorsAt = [](const EnginePicture& picture, const Vector& at) {
        return std::string{colorAt(picture, at.x - 20, at.y), colorAt(picture, at.x + 20, at.y)};
    };
    for (const Bool merged : {false, true}) {
        SentScene::send(merged);
        const EnginePicture picture = render();
        for (const auto& [at, colors] : kFields)
            EXPECT_EQ(colorsAt(picture, at), colors) << at.x << " " << at.y << (merged ? ", merged" : "");
    }
    // An edit of what they inherit reaches the instances.
    static_cast<TextureTag*>(store->GetTag(tagType::texture))->SetMaterial(green);
    // The instance looked at next has no tag, so its colour can only come from the store.
    EXPECT_TRUE(update() & instancesReplaced);
    EXPECT_EQ(colorsAt(render(), {-100, 60, 0}), "gg");
}

// Their object tag rounds them, or the one above their object, however many others show the same object.
TEST_F(Looks, OfInstancesFollowTheirObjectTag) {
    constexpr Int32 kFine = 3;
    BaseMaterial* red = addMaterial(kRed);
    const auto addCube = [&](BaseObject* parent) {
        BaseObject* cube = add(BaseObject::Alloc(objectType::cube), parent, "cube");
        cube->SetParameter(primitiveParam::cubeSize, Vector(80));
        // Away from the places that are sampled, so that the cubes themselves are not mistaken for
        // their instances.
        cube->SetRelPos({0, 0, -1000});
        cover(cube, red);
        return cube;
    };
    BaseObject* group = add(BaseObject::Alloc(objectType::null), nullptr, "group");
    addObjectTag(group, objectTagParam::subdivisionLevels, kFine);
    BaseObject *inGroup = addCube(group), *alone = addCube(nullptr);
    struct Case {
        BaseObject* source;
        // Empty means no object tag at all, which is not the same as a tag that says 0.
        std::optional<Int32> levels;
        Bool isRound;
    };
    // Three instances show the same cube but only one of them is round, so a shared mesh must not
    // carry the levels of one over to the others. The last has no tag and is rounded by the one on
    // the group above its cube.
    const Case kCases[] = {{alone, kFine, true}, {alone, 0, false}, {alone, {}, false}, {inGroup, {}, true}};
    Float x = -150;
    for (const Case& each : kCases) {
        BaseObject* instance = addInstance(each.source, {x, 0, 400});
        if (each.levels) addObjectTag(instance, objectTagParam::subdivisionLevels, *each.levels);
        x += 100;
    }
    for (const auto& [merged, shared] : {std::pair(false, true), {false, false}, {true, false}}) {
        // Read while sending, so it has to be set before.
        instanceCollector->reuseLinkedMeshes = shared;
        SentScene::send(merged);
        const EnginePicture picture = render();
        x = -150;
        for (const Case& each : kCases) {
            SCOPED_TRACE(std::to_string(x) + (merged ? " merged" : "") + (shared ? " shared" : ""));
            EXPECT_EQ(colorAt(picture, x, 0), 'r');
            // The cube reaches 40 from its middle, so a spot 35 out both ways is on it as long as
            // its corners are sharp. Rounding pulls the corner in, and the spot no longer shows
            // red.
            EXPECT_EQ(colorAt(picture, x + 35, 35) == 'r', !each.isRound);
            x += 100;
        }
    }
}

// The colour that the host's view shows of an object.
TEST_F(Looks, OfInstancesHaveTheColourOfTheirObject) {
    PolygonObject* fields = addFields(nullptr, {-60, 0, 400});
    fields->SetParameter(objectParam::color, Vector(0, 1, 0));
    addObjectTag(fields, objectTagParam::useDisplayColor, true);
    BaseMaterial* material = addMaterial(kRed);
    addShaderToLink(material, nodes::universalMaterial::albedoLink, pluginId::ObjectLayerColor);
    cover(fields, material);
    addInstance(fields, {60, 0, 400});
    fields->GetTag(pluginId::LumoraObjectTag)->SetParameter(objectTagParam::layerColor, Vector(0, 0, 1));
    constexpr Int32 kOfItsLayer = 3; // then the object's own is not shown
    // In the first two modes the object's own green shows although the tag has a blue; the third
    // takes the tag's blue.
    for (const auto& [mode, color] : {std::pair(1, 'g'), {2, 'g'}, {kOfItsLayer, 'b'}}) {
        fields->SetParameter(objectParam::colorMode, Int32(mode));
        send();
        const EnginePicture picture = render();
        // The left fields of both: -60 - 20 for the object, 60 - 20 for its instance.
        for (const Float x : {-80, 40}) EXPECT_EQ(colorAt(picture, x, 0), color) << x << " " << mode;
    }
}

// Whether the tag says something else of the object or not.
TEST_F(Looks, WithoutALayerColourAreBlack) {
    BaseMaterial* material = addMaterial(kRed);
    addShaderToLink(material, nodes::universalMaterial::albedoLink, pluginId::ObjectLayerColor);
    PolygonObject *plain = addFields(nullptr, {-60, 0, 400}), *tagged = addFields(nullptr, {60, 0, 400});
    for (PolygonObject* each : {plain, tagged}) cover(each, material);
    // This gives one object a tag that leaves the layer colour unset, while the other has no tag.
    addObjectTag(tagged, objectTagParam::customAov, 1);
    send();
    const EnginePicture picture = render();
    for (const Float x : {-80, 40}) EXPECT_EQ(colorAt(picture, x, 0), '-') << x;
}

// Each cloner has a colour of its own; the blue one is in a store that does not render.
TEST_F(Looks, OfClonesAreSeenInCopiesToo) {
    BaseMaterial* material = addMaterial(kRed);
    BaseShader* shader = BaseShader::Alloc(shaderType::moGraphColorShader);
    material->InsertShader(shader);
    material->SetParameter(nodes::universalMaterial::albedoLink, GeData(BaseLink(shader)));
    BaseObject* store = add(BaseObject::Alloc(objectType::null), nullptr, "store");
    BaseObject* effector = nullptr;
    std::vector<PolygonObject*> fields;
    for (const Bool isStored : {false, true}) {
        effector = add(BaseObject::Alloc(objectType::Obaseeffector));
        effector->SetParameter(effectorParam::effectorColors, 1);
        effector->SetParameter(effectorParam::color, isStored ? Vector(0, 0, 1) : Vector(1, 0, 0));
        InExcludeData effectors;
        effectors.InsertObject(effector);
        BaseObject* cloner = add(BaseObject::Alloc(objectType::cloner), isStored ? store : nullptr);
        // The stored cloner stands at y 1000. The instance of the store at -1050 brings it to -50,
        // below the other one.
        cloner->SetRelPos({-50, isStored ? 1000.0 : 50, 400});
        cloner->GetDataInstance()->SetCustomData(clonerParam::clonerEffectors, effectors);
        cloner->GetDataInstance()->SetInt32(clonerParam::count, 2);
        fields.push_back(addFields(cloner));
        cover(fields.back(), material);
    }
    store->SetRenderMode(BaseObject::renderOff);
    addInstance(store, {0, -1050, 0});
    send();
    EXPECT_EQ(colorsOfClones(), "rrbb");
    // After the loop this is the effector of the stored cloner, so only the lower pair may change.
    effector->SetParameter(effectorParam::color, Vector(0, 1, 0));
    update();
    EXPECT_EQ(colorsOfClones(), "rrgg");

    // Below a decal too.
    for (PolygonObject* each : fields) cover(each, addMaterial(kRed, 0));
    update();
    EXPECT_EQ(colorsOfClones(), "rrgg");
    effector->SetParameter(effectorParam::color, Vector(0, 0, 1));
    update();
    EXPECT_EQ(colorsOfClones(), "rrbb");
    // A full send has to end up where the updates did.
    send();
    EXPECT_EQ(colorsOfClones(), "rrbb");
}

// Thousands of clones may have a decal; their colours are sent once.
TEST_F(Looks, OfClonesBelowDecalsShareTheirColours) {
    BaseObject* effector = add(BaseObject::Alloc(objectType::Obaseeffector));
    effector->SetParameter(effectorParam::effectorColors, 1);
    effector->SetParameter(effectorParam::color, Vector(1, 0, 0));
    InExcludeData effectors;
    effectors.InsertObject(effector);
    BaseMaterial* const decal = addMaterial(kBlue, 0);
    // Two ways to the same colours: one shader finds the clone by itself, the other is given the
    // cloner by a link.
    constexpr Int32 kShaders[] = {shaderType::moGraphColorShader, pluginId::InstanceColor};
    for (const Int32 type : kShaders) {
        BaseObject* cloner = add(BaseObject::Alloc(objectType::cloner));
        cloner->SetRelPos({-50, type == kShaders[0] ? 50.0 : -50.0, 400});
        cloner->GetDataInstance()->SetCustomData(clonerParam::clonerEffectors, effectors);
        cloner->GetDataInstance()->SetInt32(clonerParam::count, 2);
        BaseMaterial* material = addMaterial(kBlue);
        BaseShader* shader = addShaderToLink(material, nodes::universalMaterial::albedoLink, type);
        if (type == pluginId::InstanceColor) {
            shader->SetParameter(nodes::instanceColor::source, 1);
            shader->SetParameter(nodes::instanceColor::sourceLink, GeData(BaseLink(cloner)));
        }
        PolygonObject* fields = addFields(cloner);
        cover(fields, material);
        cover(fields, decal);
    }
    send();
    EXPECT_EQ(colorsOfClones(), "rrrr");
    effector->SetParameter(effectorParam::color, Vector(0, 1, 0));
    update();
    EXPECT_EQ(colorsOfClones(), "gggg");
    // One node for each of the two materials, though four clones have the decal.
    EXPECT_EQ(nodesOf(Lumora::NodeType::instanceColor).size(), std::size(kShaders));
}

// What a cloner copies does not show by itself, nor does it in an instance.
TEST_F(Looks, OfACopiedClonerAreItsClonesAlone) {
    BaseObject* effector = add(BaseObject::Alloc(objectType::Obaseeffector));
    effector->SetParameter(effectorParam::offset, Vector(0, 100, 0));
    InExcludeData effectors;
    effectors.InsertObject(effector);
    BaseObject* cloner = add(BaseObject::Alloc(objectType::cloner));
    cloner->SetRelPos({0, 1000, 400});
    cloner->GetDataInstance()->SetCustomData(clonerParam::clonerEffectors, effectors);
    cloner->GetDataInstance()->SetInt32(clonerParam::count, 1);
    cover(addFields(cloner), addMaterial(kRed));
    // The effector lifts the clone by 100, so in the instance at y -50 it is seen at 50. The
    // object it was copied from would show at -50, where nothing red may be.
    addInstance(cloner, {0, -50, 400});
    send();
    const EnginePicture picture = render();
    EXPECT_EQ(colorAt(picture, -20, 50), 'r');
    EXPECT_NE(colorAt(picture, -20, -50), 'r');
}

// Whoever turns with the sky sees what they saw before.
TEST_F(Looks, OfASkyTurnWithIt) {
    const TestHome home;
    const Filename file((home.path + "/sky.png").c_str());
    const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
    image->Init(64, 32);
    for (Int32 y = 0; y < 32; ++y)
        for (Int32 x = 0; x < 64; ++x) image->SetPixel(x, y, x * 4, x * 28 % 256, 128);
    image->Save(file, fileFormat::FILTER_PNG, nullptr, 0);

    BaseObject* parent = add(BaseObject::Alloc(objectType::null), nullptr, "parent");
    BaseObject* sky = add(BaseObject::Alloc(objectType::sky), parent, "sky");
    BaseMaterial* material = addMaterial(kRed);
    BaseShader* shader = BaseShader::Alloc(pluginId::ImageTexture);
    shader->SetParameter(nodes::imageTexture::fileText, GeData(file.GetString()));
    material->InsertShader(shader);
    material->SetParameter(nodes::universalMaterial::albedoLink, GeData(BaseLink(shader)));
    cover(sky, material);

    const auto look = [&](Float heading) {
        camera->SetRelRot({heading, 0, 0});
        SentScene::send(true);
        return render();
    };
    const auto difference = [](const EnginePicture& a, const EnginePicture& b) {
        Float32 sum = 0;
        // Blue is the same in the whole image and would tell nothing, so it is left out.
        for (Int32 x = 0; x < kSize; ++x)
            sum += std::abs(a.at(x, 16).x - b.at(x, 16).x) + std::abs(a.at(x, 16).y - b.at(x, 16).y);
        return sum / kSize;
    };
    const EnginePicture before = look(0);
    // Shows first that a turn of the camera alone can be seen; otherwise the small differences
    // below would prove nothing.
    EXPECT_GT(difference(before, look(0.5)), 0.05);
    sky->SetRelRot({0.5, 0, 0});
    EXPECT_LT(difference(before, look(0.5)), 0.02);
    parent->SetRelRot({0.75, 0, 0});
    // The turns add up: 0.75 of the parent and 0.5 of the sky make the camera's 1.25.
    EXPECT_LT(difference(before, look(1.25)), 0.02);

    parent->SetRelRot({-0.5, 0, 0}); // back, while the engine renders
    evaluate();
    checkOtherUpdates(document);
    // The camera still looks at 1.25 from the last send, while the sky is back at -0.5 + 0.5 = 0.
    // The picture after the update has to match the one that a full send gives.
    const EnginePicture edited = render();
    EXPECT_LT(difference(edited, look(1.25)), 0.02);
}

// As the viewer follows the scene while it does not look at geometry by itself.
TEST_F(Looks, OfADeletedSkyAndLampGo) {
    PolygonObject* fields = addFields(nullptr, {0, 0, 400});
    BaseObject* sky = add(BaseObject::Alloc(objectType::sky), nullptr, "sky");
    // Black surroundings leave the lamp as the only light, so the fields go dark with it.
    addRgbSpectrumToLink(sky->MakeTag(pluginId::LumoraEnvironmentTag), 1150, Vector());
    BaseObject* lamp = add(BaseObject::Alloc(objectType::light), nullptr, "lamp");
    lamp->SetParameter(lightParam::type, Int32(lightType::area));
    lamp->SetParameter(lightParam::color, Vector(1, 0, 0));
    lamp->SetParameter(lightParam::brightness, 20.0);
    lamp->SetRelPos({0, 0, -50});
    SentScene::send(true);
    SceneChangeState state;
    const auto follow = [&] {
        evaluate();
        // A deletion has to raise the flag of lights, or the engine would keep showing what is
        // gone. The first call finds a fresh state.
        if (getSceneChangeFlags(state, document) & updateOfLights) checkOtherUpdates(document);
        return colorsOf(render(), fields);
    };
    EXPECT_EQ(follow(), "rr");
    BaseObject::Free(lamp);
    EXPECT_EQ(follow(), "--");
    BaseObject::Free(sky); // the plain surroundings are grey
    EXPECT_EQ(follow(), "ww");
}

TEST_F(Looks, OfInstancesDoNotChangeTheirNumbers) {
    BaseMaterial *red = addMaterial(kRed), *green = addMaterial(kGreen);
    PolygonObject* fields = addFields(nullptr);
    // Alternating materials, so that numbers handed out for each material on its own would come
    // twice.
    for (BaseMaterial* material : {red, green, red, green}) {
        BaseObject* instance = add(BaseObject::Alloc(objectType::instance), nullptr, "instance");
        instance->SetParameter(instanceParam::reference, GeData(BaseLink(fields)));
        cover(instance, material);
    }
    send();
    std::vector<Int32> numbers;
    // Compared as text, since two equal names need not share a pointer.
    for (const Lumora::ApiNode* node : nodesOf(Lumora::NodeType::placement))
        if (node->name() == std::string("BaseSct"))
            for (const Int32 number : node->getIntArray(Lumora::Attribute::instanceIds)) numbers.push_back(number);
    // Which node holds which number does not matter, only that 1 to 4 come once each.
    std::ranges::sort(numbers);
    EXPECT_EQ(numbers, (std::vector<Int32>{1, 2, 3, 4}));
}
