// What changed in a document, and how a send tells of itself.
#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/engine/graphCache.h"
#include "core/updates.h"
#include "materials/matManager.h"
#include "materials/moGraphCache.h"
#include "scene/lights/surroundings.h"
#include "scene/sceneChange.h"
#include "tests/scene/sentScene.h"
#include "viewer/renderDialog.h"

namespace {

// Builds small documents in code and checks the bookkeeping around a send: which flags an edit
// raises, which skies and lights are chosen, what the status bar says and what the caches of nodes
// and clone colours hold. The tests render no picture but compare flags, pointers, numbers and
// text. Many steps lean on the one before: a look at the scene remembers what it saw in the
// caller's state, and the dots of the status count on from call to call.
class LiveUpdates : public SentScene {
protected:
    BaseObject* addLight(Int32 type, Int32 tag = 0, Int32 parameter = 0) {
        BaseObject* light = add(BaseObject::Alloc(objectType::light));
        light->SetParameter(lightParam::type, type);
        // A tag given without a parameter still gets a 1, then under id 0.
        if (tag) light->MakeTag(tag)->GetDataInstance()->SetInt32(parameter, 1);
        return light;
    }
};

} // namespace

TEST_F(LiveUpdates, ALookTellsObjectsLightsAndMaterialsApart) {
    PolygonObject* quad = addQuad();
    BaseObject* light = addLight(lightType::omni);
    BaseObject* camera = add(BaseObject::Alloc(objectType::camera));
    BaseMaterial* material = BaseMaterial::Alloc(materialType::standardMaterial);
    document->InsertMaterial(material);
    SceneChangeState state;
    const auto look = [&] { return getSceneChangeFlags(state, document); };
    // A fresh state has seen nothing, so the first look reports all three kinds. The look also
    // stores what it found, which is why the next one gives 0.
    EXPECT_EQ(look(), updateOfObjects | updateOfLights | updateOfMaterials);
    EXPECT_EQ(look(), 0);
    quad->SetRelPos({1, 0, 0});
    EXPECT_EQ(look(), updateOfObjects);
    light->SetRelPos({1, 0, 0});
    EXPECT_EQ(look(), updateOfLights);
    camera->SetRelPos({1, 0, 0});
    EXPECT_EQ(look(), 0);
    material->SetParameter(standardParam::color, Vector(1, 0, 0));
    EXPECT_EQ(look(), updateOfMaterials);
    BaseObject::Free(camera);
    // Moving the camera raised nothing, but taking an object out of the document raises the flags
    // of objects and of lights.
    EXPECT_EQ(look(), updateOfObjects | updateOfLights);
    EXPECT_EQ(getSceneChangeFlags(state, nullptr), 0);
}

TEST_F(LiveUpdates, EachEnvironmentTakesItsFirstSkyAndSun) {
    BaseObject* skies[3];
    for (BaseObject*& sky : skies) sky = add(BaseObject::Alloc(objectType::sky)); // each before the last
    skies[1]->MakeTag(pluginId::LumoraEnvironmentTag)->GetDataInstance()->SetInt32(1162, 1);
    BaseObject* sun = addLight(lightType::distant);
    BaseObject* visibleSun = addLight(lightType::distant, pluginId::LumoraDayLightTag, 1245);
    BaseObject* lamp = addLight(lightType::distant, pluginId::LumoraLightTag);
    BaseObject* panel = addLight(lightType::area);
    addLight(lightType::omni);
    addLight(lightType::area)->SetParameter(objectParam::enabled, false);

    const Surroundings around(document);
    // Skies added later stand earlier in the document, so skies[2] comes first, and skies[1] is
    // the first whose tag has the value set. The oldest is chosen for neither.
    EXPECT_EQ(around.skies, (std::array{skies[2], skies[1]}));
    EXPECT_EQ(around.suns, (std::array{sun, visibleSun}));
    // The light tag makes a distant light count as a lamp instead of a sun. The omni light and the
    // area light that is switched off are left out.
    ASSERT_EQ(around.lights.size(), 2U);
    EXPECT_EQ(around.lights[0].object, panel);
    EXPECT_EQ(around.lights[1].object, lamp);
}

TEST_F(LiveUpdates, TheStatusNamesTheStateAndWhatChanged) {
    renderDlg = std::make_shared<RenderDialog>();
    const auto status = [](Int32 state, Int32 flags) {
        setExportStatus(state, flags, false);
        return statusBar().text;
    };
    EXPECT_EQ(status(exportUpdating, 0x13), "[CML]  Updating.");
    // The call above ended with one dot; five is the most, then it starts again at one.
    for (const char* dots : {"..", "...", "....", ".....", "."})
        EXPECT_EQ(status(exportUpdating, 0), " Updating" + String(dots));
    EXPECT_EQ(status(0, 0x100), "[E]  Updating..");
    EXPECT_EQ(status(exportChecking, 0), " Checking....");
    EXPECT_EQ(status(exportUpdating, 0), " Updating.");
    EXPECT_EQ(status(77, 0), " ");
    renderDlg = nullptr;
    EXPECT_EQ(status(exportGeometry, 1), " "); // without the viewer
}

TEST_F(LiveUpdates, CopiesOfNodesAreFoundByTheirFile) {
    Lumora::ApiNode* image =
        Lumora::ApiNode::create(Lumora::NodeType::imageTexture, Lumora::ApiProjectManager::rootNodeGraph(), true);
    const Filename file("/a/wood.png"), alike("/b/wood.png");
    cacheNodeGraph(image, file, false);
    const Lumora::ApiItem* copy = findCachedNodeGraph(file, false);
    EXPECT_NE(copy, nullptr);
    // The cache holds a copy of its own, not the node it was given.
    EXPECT_NE(copy, image);
    cacheNodeGraph(image, file, false);
    // Caching the same file again keeps the first copy, so pointers handed out earlier stay the
    // ones that are found.
    EXPECT_EQ(findCachedNodeGraph(file, false), copy);
    EXPECT_EQ(findCachedNodeGraph(alike, false), nullptr);
    EXPECT_EQ(findCachedNodeGraph(file, true), nullptr);
    clearGraphCache();
    EXPECT_EQ(findCachedNodeGraph(file, false), nullptr);
}

TEST_F(LiveUpdates, ColorsOfClonesReachTheImagesOfTheirMaterials) {
    BaseObject* effector = add(BaseObject::Alloc(objectType::Obaseeffector));
    effector->GetDataInstance()->SetInt32(effectorParam::effectorColors, 1);
    InExcludeData effectors;
    effectors.InsertObject(effector);
    BaseMaterial* material = BaseMaterial::Alloc(pluginId::LumoraMaterial);
    document->InsertMaterial(material);
    BaseShader* shader = BaseShader::Alloc(shaderType::moGraphColorShader);
    material->InsertShader(shader);
    for (const Int32 count : {150, 80}) {
        BaseObject* cloner = add(BaseObject::Alloc(objectType::cloner));
        cloner->GetDataInstance()->SetCustomData(clonerParam::clonerEffectors, effectors);
        cloner->GetDataInstance()->SetInt32(clonerParam::count, count);
        static_cast<TextureTag*>(addQuad(cloner)->MakeTag(tagType::texture))->SetMaterial(material);
    }
    send();
    Lumora::ApiNode* image =
        Lumora::ApiNode::create(Lumora::NodeType::imageTexture, Lumora::ApiProjectManager::rootNodeGraph(), true);
    matMngr->findRecord(material)->addNode(shader, 0, image);
    effector->SetParameter(effectorParam::color, Vector(-0.5, 2, 0.25));
    update();

    EXPECT_EQ(moGraphCache->totalClones, 230);
    // 100 by 3 pixels hold 230 clones, where two rows would end at 200.
    EXPECT_EQ(image->getInt2(Lumora::Attribute::pixelSize), (Lumora::Int2{100, 3}));
    // The clones of the second cloner are numbered on.
    const std::vector<ObjectSettings>& clones = engineScene->records.groups[1];
    ASSERT_EQ(clones.size(), 230U);
    // The cloner of 80 was added last and stands first, so its clones start at 0 and those of the
    // other cloner at 80.
    EXPECT_EQ(*clones.front().idOffsetSource, 0);
    EXPECT_EQ(*clones.back().idOffsetSource, 80);

    const auto pixels = MoGraphCache::toPixels({{-0.5, 2, 0.25}}, 2, 1);
    // Negative parts become 0 while those above 1 are kept. The second pixel has no clone and is
    // filled with opaque black.
    EXPECT_EQ(pixels, (std::vector<MoGraphCache::Pixel>{{0, 2, 0.25F, 1}, {0, 0, 0, 1}}));
}
