// What the create commands make, and how a document's materials are kept.
#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/shaderTree.h"
#include "core/nodes/undo.h"
#include "core/objects/document.h"
#include "core/objects/tag.h"
#include "materials/materialMaintenance.h"
#include "plugins/materials/materialFactory.h"
#include "plugins/objects/objectFactory.h"

#include "tests/support/document.h"

namespace {

using Materials = std::vector<BaseMaterial*>;

// Checks what the create commands leave in a document and how its materials are then found,
// dropped and assigned. addWith builds the shown side, an object wearing given materials, and
// getUnused reads the other side back as a list. A test can thus set up a scene, change one
// condition and compare lists. Most cases depend on order: what was created or selected earlier
// decides names, light targets and parents.
class FactoryTest : public DocumentTest {
protected:
    BaseObject* addWith(const Materials& materials, Int32 type = objectType::cube) {
        BaseObject* object = BaseObject::Alloc(type);
        document->InsertObject(object);
        for (BaseMaterial* material : materials) {
            // The last tag is passed as the predecessor, so the tags stand in the order of
            // `materials`. MaterialGoesOntoTheFittingTag compares that order.
            static_cast<TextureTag*>(object->MakeTag(tagType::texture, object->GetLastTag()))->SetMaterial(material);
        }
        return object;
    }

    // With both switches off, an object counts however it is layered or hidden. Each switch rules
    // out more objects as users of a material, so the list can only grow.
    Materials getUnused(Bool renderableOnly = false, Bool skipHidden = false) {
        Materials unused;
        collectUnusedMaterials(document, unused, renderableOnly, skipHidden);
        return unused;
    }
};

TEST_F(FactoryTest, MaterialsByKeyword) {
    // The rows share one document, so their order matters: names are numbered by what is already
    // there, and the second "mix" becomes LmrMix2. `parameters` holds only the values worth
    // checking; an empty list leaves type, name and selection.
    const struct {
        const char* keyword;
        Int32 type;
        const char* name;
        std::vector<std::pair<Int32, GeData>> parameters;
    } cases[] = {
        {"diffuse", 1029501, "LmrDiffuse1", {{2509, 2510}}},
        {"glossy", 1029501, "LmrGlossy1", {{2509, 2511}}},
        {"metal", 1029501, "LmrMetal1", {{2509, 2514}, {2613, 1.0}, {2515, Vector()}}},
        {"univ", 1029501, "LmrUniversal1", {{2509, 2516}}},
        {"std", 1058763, "LmrStdSurface1", {}},
        {"hair", 1054119, "LmrHair1", {}},
        {"toon", 1029501, "LmrToon1", {{2509, 2515}}},
        {"composite", 1040075, "LmrComposite1", {{1199, 0}}},
        {"layered", 1052933, "LmrLayered1", {{1199, 1}}},
        {"specular", 1029501, "LmrSpecular1", {{2509, 2513}, {2527, 1.0}, {2532, 0.0}, {2554, Vector(0.9)}}},
        {"mix", 1029622, "LmrMix1", {}},
        {"mix", 1029622, "LmrMix2", {}},
        {"clip", 1056989, "Clipping1", {}},
        {"portal", 1029623, "LmrPortal1", {}},
        {"clipping", 1056989, "LmrClipping1", {}},
    };
    for (const auto& row : cases) {
        BaseMaterial* material = createMaterialByType(row.keyword);
        ASSERT_TRUE(material) << row.keyword;
        EXPECT_EQ(material->GetType(), row.type);
        EXPECT_EQ(material->GetName(), row.name);
        EXPECT_EQ(document->GetActiveMaterial(), material);
        for (const auto& [id, value] : row.parameters) {
            // Reads the material's own container, so the value must really be stored there.
            EXPECT_TRUE(material->GetDataInstance()->GetData(id) == value) << row.keyword << " " << id;
        }
    }
    // A new mix comes with a node linked at 1270 that holds 0.5. The fallback of 0 differs from
    // the expected value, so a missing one fails.
    EXPECT_EQ(getPrmFloat(getPrmLink(findMaterialByName("LmrMix1"), 1270), 1080, 0), 0.5);
    EXPECT_EQ(createMaterialByType("wood"), nullptr);
    EXPECT_EQ(freeMaterialName("Oak 7"), "Oak 7"); // of copies
    // LmrMix1 and LmrMix2 were taken by the table above, so the next free number is 3. "Oak 7" is
    // free and keeps its number.
    EXPECT_EQ(freeMaterialName("LmrMix1"), "LmrMix3");
}

TEST_F(FactoryTest, ObjectsByKeyword) {
    // A `tag` of 0 means that the object must come without one. `subType` goes in as the second
    // argument: 299 arrives in parameter 1914, while "geodex" with 0 gets 133.
    const struct {
        const char* keyword;
        Int32 subType, type;
        const char* name; // null: the host's
        std::vector<std::pair<Int32, GeData>> parameters;
        Int32 tag;
        std::vector<std::pair<Int32, GeData>> tagParameters;
    } cases[] = {
        {"camera", 0, 5103, "LumoraCamera", {}, 1029524, {{1439, 0}}},
        {"env", 0, 5105, "LumoraSky", {}, 1029643, {}},
        {"env2", 0, 5105, "LumoraSky", {}, 1029643, {}},
        {"daylight", 0, 5102, "LumoraDayLight", {{90002, 3}}, 1029754, {{1249, 0}}},
        {"planetary", 0, 5102, "Planetary environment", {{90002, 3}}, 1029754, {{1249, 1}}},
        {"arealight", 0, 5102, "LumoraLight", {{90002, 8}, {90046, 1}}, 1029526, {}},
        {"ieslight", 0, 5102, "LumoraLight", {{90002, 8}}, 1029526, {}},
        {"spotlight", 0, 5102, "SpotLight", {{90002, 1}}, 1029526, {{1151, 100.0}, {1166, false}, {1160, true}}},
        {"ToonDirect", 0, 5102, "ToonDirectional", {{90002, 3}}, 1029526, {}},
        {"ToonOmni", 0, 5102, "ToonPointLight", {{90002, 0}}, 1029526, {}},
        {"geodex", 0, 1050417, nullptr, {{1914, 133}}, 0, {}},
        {"sdf prim", 299, 1050417, "Sdf prism", {{1914, 299}}, 0, {}},
        {"fogvolume", 0, 1035792, "Volume", {{10031, 1}}, 0, {}},
        {"vdbvolume", 0, 1035792, "Vdb volume", {{10031, 2}}, 0, {}},
        {"sdf", 0, 1035792, "Sdf", {{10031, 3}, {10008, 0}}, 0, {}},
        {"ivex", 0, 1050418, nullptr, {}, 0, {}},
    };
    for (const auto& row : cases) {
        BaseObject* object = createObjectByType(row.keyword, row.subType);
        ASSERT_TRUE(object) << row.keyword;
        EXPECT_EQ(object->GetType(), row.type) << row.keyword;
        if (row.name) {
            EXPECT_EQ(object->GetName(), row.name);
        }
        EXPECT_EQ(document->GetActiveObject(), object);
        for (const auto& [id, value] : row.parameters) {
            EXPECT_TRUE(object->GetDataInstance()->GetData(id) == value) << row.keyword << " " << id;
        }
        const BaseTag* tag = findTag(object, row.tag);
        // This has to be an ASSERT, because the loop below dereferences the tag. Rows without a
        // tag have no tagParameters, so a null tag is never read.
        ASSERT_EQ(tag != nullptr, row.tag != 0) << row.keyword;
        for (const auto& [id, value] : row.tagParameters) {
            EXPECT_TRUE(tag->GetDataInstance()->GetData(id) == value) << row.keyword << " " << id;
        }
        // Every creation must close its undo step, or the next row would be recorded into the same
        // one.
        EXPECT_FALSE(undoOpen);
    }
    // A step is started by hand, so the refused keyword is also checked for leaving an already
    // open step behind.
    startUndoOnce(document);
    EXPECT_EQ(createObjectByType("teapot"), nullptr);
    EXPECT_FALSE(undoOpen);
}

TEST_F(FactoryTest, LightsAreAimedAtTheSelectedObject) {
    // Nothing is selected yet, so the command has to make its own target and link it in the
    // light's tag 5676.
    BaseObject* light = createObjectByType("tarealight");
    ASSERT_TRUE(light);
    BaseObject* target = static_cast<BaseObject*>(getPrmLink(findTag(light, 5676), 1001));
    ASSERT_TRUE(target);
    EXPECT_EQ(target->GetName(), "LightTarget");
    // It stands before the camera, and would hide what it lights.
    EXPECT_FALSE(getPrmBool(findTag(light, pluginId::LumoraLightTag), nodes::lightTagParam::cameraVisible, true));
    EXPECT_EQ(createObjectByType("tarealight"), nullptr); // the light itself is selected
    EXPECT_FALSE(undoOpen);

    target->SetMg(MatrixMove({300, 0, 0}));
    // The target becomes the selection in place of the first light, which could not be aimed at
    // itself.
    document->SetActiveObject(target);
    BaseObject* second = createObjectByType("tarealight");
    ASSERT_TRUE(second);
    // A selected object is used as it is; no second LightTarget is made.
    EXPECT_EQ(getPrmLink(findTag(second, 5676), 1001), target);
    // The light goes only part of the way with its target: at x 300 it stands 99 further along
    // than the first one, which is 0.33 of 300. The tolerance allows for rounding.
    EXPECT_NEAR(second->GetMg().off.x - light->GetMg().off.x, 99, 1e-9);
}

TEST_F(FactoryTest, GeodexOperatorTakesTheSelection) {
    // The cube is selected with the others later on, to show that the operator leaves foreign
    // objects where they are.
    BaseObject *group = addWith({}, objectType::null), *cube = addWith({});
    group->SetMg(MatrixMove({0, 50, 0}));
    BaseObject *outer = createObjectByType("geodex"), *inner = createObjectByType("geodex");
    outer->InsertUnder(group);
    inner->InsertUnder(outer); // an operand inside another
    // Global matrices are set after the nesting. Set earlier, they would shift when the objects go
    // under `group`, which stands at y 50, and the final comparison would start from other
    // numbers.
    outer->SetMg(MatrixMove({1, 2, 3}));
    inner->SetMg(MatrixMove({4, 5, 6}));
    // `inner` is added first although it lies deepest, so the operator's place must not simply be
    // the parent of the first selected object.
    for (BaseObject* object : {inner, outer, cube}) document->SetActiveObject(object, BaseDocument::selectionAdd);

    BaseObject* op = createObjectByType("geodex op", 155);
    ASSERT_TRUE(op);
    EXPECT_EQ(getPrmInt(op, 1179, 0), 155);
    // The operator takes the place of the outermost operand, under `group`, rather than the top of
    // the scene.
    EXPECT_EQ(op->GetUp(), group);
    EXPECT_EQ(outer->GetUp(), op);
    // The nested operand is lifted out of `outer`, so that both become direct children of the
    // operator.
    EXPECT_EQ(inner->GetUp(), op);
    EXPECT_EQ(cube->GetUp(), nullptr);
    EXPECT_EQ(outer->GetMg().off, Vector(1, 2, 3)); // nothing moves
    EXPECT_EQ(inner->GetMg().off, Vector(4, 5, 6));
}

TEST_F(FactoryTest, UnusedMaterialsAreThoseNothingShows) {
    BaseMaterial *a = createMaterialByType("diffuse"), *b = createMaterialByType("diffuse"),
                 *c = createMaterialByType("diffuse");
    BaseMaterial *mix = createMaterialByType("mix"), *clip = createMaterialByType("clip");
    mix->SetParameter(1271, BaseLink(a));
    mix->SetParameter(1272, BaseLink(mix)); // reaches itself
    clip->SetParameter(1202, BaseLink(b));
    // No object wears anything yet, so all five are unused, even `a` and `b`, which other
    // materials link. The newest material comes first.
    EXPECT_EQ(getUnused(), (Materials{clip, mix, c, b, a}));

    BaseObject* object = addWith({mix, clip});
    // `a` is now reached through the mix and `b` through the clip material, which leaves `c`.
    EXPECT_EQ(getUnused(), Materials{c});
    // The mix links itself, so the walk must remember what it has visited or it would not end. The
    // mix also counts as one of its own parts.
    EXPECT_EQ(getMaterialParts(mix), (Materials{a, mix}));

    LayerObject* layer = LayerObject::Alloc();
    document->InsertLayer(layer);
    LayerData off;
    off.render = false;
    layer->SetLayerData(off);
    object->SetLayerObject(layer);
    EXPECT_EQ(getUnused(false).size(), 1u);
    // The only object lies in a layer that is not rendered. With renderableOnly it shows nothing,
    // so all five come back; without it the layer made no difference.
    EXPECT_EQ(getUnused(true).size(), 5u);
    object->ChangeNBit(78, 1);
    // Bit 78 alone must rule the object out here, since renderableOnly is off and the layer is
    // ignored.
    EXPECT_EQ(getUnused(false, true).size(), 5u);

    // The removal is not told to look at layers or bit 78. The object still protects its
    // materials, and only `c` goes.
    removeUnusedMaterials();
    EXPECT_FALSE(undoOpen);
    EXPECT_FALSE(isMaterialInDocument(document, c));
    EXPECT_TRUE(isMaterialInDocument(document, a));
    document->DoUndo();
    // One undo is enough to bring `c` back, again as the single unused material.
    EXPECT_EQ(getUnused().size(), 1u);
}

TEST_F(FactoryTest, RemovingUnusedMaterialsTakesNothingThatIsShown) {
    // `shown` is worn by an object, `lender` only owns a shader that `shown` refers to, and
    // `unused` owns a shader that a tag on the object links.
    BaseMaterial *shown = createMaterialByType("diffuse"), *lender = createMaterialByType("diffuse"),
                 *unused = createMaterialByType("diffuse");
    BaseObject* object = addWith({shown});
    BaseShader* lent = addShaderToLink(lender, 2517, pluginId::ImageTexture);
    BaseShader* reference = addShaderToLink(shown, 2517, pluginId::RefShader);
    connectShader(reference, 1400, lent);
    BaseShader* medium = addShaderToLink(unused, 2517, pluginId::RgbSpectrum);
    BaseTag* tag = object->MakeTag(pluginId::LumoraObjectTag);
    tag->GetDataInstance()->SetLink(1313, medium);
    // `lender` is missing from the list because the reference shader in `shown` leads to it.
    // `unused` is listed although the tag points at its shader.
    EXPECT_EQ(getUnused(), Materials{unused});

    removeUnusedMaterials();
    EXPECT_EQ(getPrmLink(reference, 1400), lent);
    // Being listed must not cost the tag its shader: the link still has to lead to `medium` after
    // the removal.
    EXPECT_EQ(getPrmLink(tag, 1313), medium);
    document->DoUndo();
    EXPECT_TRUE(isMaterialInDocument(document, unused));
    // The undo must put the shader back at its old link as well, while the tag's link stays whole.
    EXPECT_EQ(getPrmLink(unused, 2517), medium);
    EXPECT_EQ(getPrmLink(tag, 1313), medium);
}

TEST_F(FactoryTest, DuplicatesMayDifferInOurStampsOnly) {
    BaseMaterial *a = createMaterialByType("diffuse"), *b = createMaterialByType("diffuse"),
                 *blended = createMaterialByType("diffuse");
    createMaterialByType("mix")->SetParameter(1271, BaseLink(blended)); // the host would not lead it to another one
    const auto stamp = [](BaseMaterial* material, Int32 first, Int32 second) {
        // The value depends on the id alone, so `a` and `b` agree at 99004 and differ only in
        // which other stamp they have, 99001 or 99002.
        for (const Int32 id : {first, second}) material->GetDataInstance()->SetInt64(id, 1 + id);
    };
    stamp(a, 99001, 99004);
    stamp(b, 99004, 99002);
    stamp(blended, 99001, 99004);
    BaseMaterial* keyed = createMaterialByType("diffuse"); // equal now, and another one later
    AnimationTrack& keys = animationTrack(keyed, 2515);
    // The first key repeats the present colour, so at time 0 the material equals the others. Only
    // the key at one second tells it apart, and a comparison of current values would miss that.
    keys.SetKey(BaseTime(), keyed->GetDataInstance()->GetData(2515));
    keys.SetKey(BaseTime(1), Vector(1, 0, 0));
    removeDuplicateMaterials();
    EXPECT_TRUE(isMaterialInDocument(document, keyed));
    // The mix links this one, and its link would be left empty if the material went as a
    // duplicate.
    ASSERT_TRUE(isMaterialInDocument(document, blended));
    EXPECT_TRUE(blended->GetDataInstance()->Has(99001));
    // The two answers are added as numbers. 2 would mean that stamps count as a difference, 0 that
    // both were dropped; which of the two stays is left open.
    EXPECT_EQ(isMaterialInDocument(document, a) + isMaterialInDocument(document, b), 1);
}

TEST_F(FactoryTest, RenderVideoPostIsFound) {
    RenderData* settings = document->GetActiveRenderData();
    // The assignment inside the call keeps the pointer, so the video post below goes into the same
    // settings in either case.
    if (!settings) document->InsertRenderData(settings = RenderData::Alloc());
    // Render settings without the video post give null, as a null document does at the end.
    EXPECT_EQ(findRenderVideoPost(document), nullptr);
    BaseVideoPost* videoPost = BaseVideoPost::Alloc(1029525);
    ASSERT_TRUE(videoPost);
    settings->InsertVideoPost(videoPost);
    EXPECT_EQ(findRenderVideoPost(document), videoPost);
    EXPECT_EQ(findRenderVideoPost(nullptr), nullptr);
}

TEST_F(FactoryTest, MaterialGoesOntoTheFittingTag) {
    BaseMaterial *old = createMaterialByType("diffuse"), *fresh = createMaterialByType("glossy");
    BaseObject* object = addWith({old, old});
    // Two tags carry `old`, and only the later one is changed, so the result is {old, fresh}.
    assignMaterialToObject(document, object, old, fresh);
    Materials materials;
    // Each tag is read as a texture tag. That holds because addWith makes no other kind and the
    // assignment must add none.
    for (BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext())
        materials.push_back(static_cast<TextureTag*>(tag)->GetMaterial());
    EXPECT_EQ(materials, (Materials{old, fresh}));

    BaseObject* bare = addWith({});
    // Without any tag to change, a new one is made. It must carry the material, be selected and
    // leave no undo step open.
    assignMaterialToObject(document, bare, nullptr, fresh);
    BaseTag* tag = findTag(bare, 5616);
    ASSERT_TRUE(tag);
    EXPECT_EQ(getPrmLink(tag, 1010), fresh);
    EXPECT_EQ(getPrmInt(tag, 1004, -1), 6);
    EXPECT_EQ(document->GetActiveTag(), tag);
    EXPECT_FALSE(undoOpen);
}

} // namespace
