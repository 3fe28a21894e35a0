// Scenes as the engine gets them: by a send, and by the updates after it.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/engine/engineContent.h"
#include "core/log.h"
#include "core/pluginPrefs.h"
#include "res/description/LumoraObjectTag.h"
#include "scene/geometry/instanceCollector.h"
#include "tests/scene/sentScene.h"

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

namespace {

class Sends : public SentScene {};

Matrix turned() {
    Matrix matrix = MatrixRotY(0.6) * MatrixRotX(-0.3);
    matrix.off = {10, -4, 7};
    matrix.Scale({2, 1, -0.5}); // mirrored
    return matrix;
}

} // namespace

TEST_F(Sends, EveryCornerStandsWhereTheHostHasIt) {
    BaseObject* group = add(BaseObject::Alloc(objectType::null), nullptr, "group");
    group->SetMl(turned());
    PolygonObject* inner = addQuad(group);
    inner->SetMl(turned());
    PolygonObject* outer = addQuad(inner);
    BaseObject* cube = add(BaseObject::Alloc(objectType::cube), group, "cube");
    addQuad()->SetRenderMode(BaseObject::renderOff);

    for (const Bool fullSend : {false, true}) {
        send(fullSend);
        const auto* box = static_cast<const PolygonObject*>(cube->GetCache());
        ASSERT_NE(box, nullptr);
        EXPECT_EQ(shownPoints(), pointsOf({inner, outer, box}));
    }
}

TEST_F(Sends, AFullLogMaskTellsWhatBecameOfTheObjects) {
    addQuad();
    addObjectTag(addQuad(nullptr, "mover"), objectTagParam::group, 1);
    send();
    clearConsole();
    pluginPrefs->allGeometryMovable = false;
    logMask = 0xffff;
    liveSettings->writeToDoc(generalPart | kernelPart); // where the next send finds the mask
    send();
    for (const char* trace : {"  >> MESHNO:[0] geoSlot:1 cnt:1 Mesh:", "LINK:mover IP:0/1  ptr:"})
        EXPECT_TRUE(std::ranges::any_of(consoleLines(), [&](const String& line) { return line.StartsWith(trace); }))
            << trace;
}

TEST_F(Sends, ThePictureShowsMeshesWhereTheHostHasThem) {
    BaseObject* group = add(BaseObject::Alloc(objectType::null), nullptr, "group");
    group->SetMl(turned());
    PolygonObject* quad = addQuad(group);
    quad->SetMl(turned());
    BaseObject* instance = addInstance(group, {300, 0, 0});
    send();
    ApiNode* target = engineContent->renderTarget;
    const ApiNode* film = target->connectedNode(Pin::filmSettings);
    const auto look = [&](const Matrix& place) {
        const auto toEngine = [](const Vector& v) {
            return Lumora::Float3{Float32(v.x * kScale), Float32(v.y * kScale), Float32(-v.z * kScale)};
        };
        const Vector* p = quad->GetPoints();
        const Vector centre = place * ((p[0] + p[2]) * 0.5);
        const Vector front = Cross(place.TransformVector(p[3] - p[0]), place.TransformVector(p[1] - p[0]));
        ApiNode* camera = target->connectedNode(Pin::camera);
        camera->setPinValue(Pin::position, toEngine(centre + front.GetNormalized()));
        camera->setPinValue(Pin::target, toEngine(centre));
        Lumora::ApiRenderEngine::setRenderTargetNode(target);
        Lumora::ApiChangeManager::update();
        ASSERT_TRUE(bench::waitUntil([] {
            return Lumora::ApiRenderEngine::getRenderImageChangeLevel() >=
                   Lumora::ApiRenderEngine::getCurrentChangeLevel();
        }));
        const Lumora::Int2 size = film->getPinInt2(Pin::resolution);
        Lumora::ApiRenderEngine::PickIntersection hit;
        ASSERT_EQ(Lumora::ApiRenderEngine::pick(size.x / 2, size.y / 2, true, &hit, 1), 1U);
        EXPECT_EQ(hit.node->name(), "quad");
        const Lumora::Float3 expected = toEngine(centre);
        EXPECT_NEAR(hit.position.x, expected.x, 1e-3);
        EXPECT_NEAR(hit.position.y, expected.y, 1e-3);
        EXPECT_NEAR(hit.position.z, expected.z, 1e-3);
    };
    look(quad->GetMg());
    look(instance->GetMg() * group->GetMg().GetInverse() * quad->GetMg());
}

TEST_F(Sends, AnUnchangedSceneChangesNothing) {
    add(BaseObject::Alloc(objectType::cube), nullptr, "cube");
    addInstance(addQuad(), {5, 0, 0});
    send();
    Lumora::Testing::recordWrites(true);
    EXPECT_EQ(update(), 0);
    EXPECT_EQ(update(), 0);
    Lumora::Testing::recordWrites(false);
    EXPECT_TRUE(Lumora::Testing::recordedWrites().empty());
}

TEST_F(Sends, EditsReachTheNodesOfTheirObjectAlone) {
    PolygonObject* moved = addQuad(nullptr, "moved");
    PolygonObject* edited = addQuad(nullptr, "edited");
    send();
    const ApiNode *movedMesh = meshNamed("moved"), *editedMesh = meshNamed("edited");

    moved->SetMl(turned());
    Lumora::Testing::recordWrites(true);
    EXPECT_EQ(update(), objectsChanged);
    Lumora::Testing::recordWrites(false);
    for (const auto& write : Lumora::Testing::recordedWrites())
        EXPECT_TRUE(!write.changed || write.id == Int32(Attribute::transforms)) << write.id;
    EXPECT_EQ(shownPoints(), pointsOf({moved, edited}));

    edited->GetPointsW()[2].x = 9;
    EXPECT_EQ(update(), objectsChanged);
    EXPECT_EQ(shownPoints(), pointsOf({moved, edited}));
    EXPECT_EQ(meshNamed("moved"), movedMesh);
    EXPECT_EQ(meshNamed("edited"), editedMesh);
}

// An update reads only what changed, and ends where a new send would.
TEST_F(Sends, EveryEditEndsAsANewSendWould) {
    BaseObject* group = add(BaseObject::Alloc(objectType::null), nullptr, "group");
    BaseObject* inner = add(BaseObject::Alloc(objectType::null), group, "inner");
    PolygonObject* quad = addQuad(inner);
    PolygonObject* child = addQuad(quad, "child");
    BaseObject* cube = add(BaseObject::Alloc(objectType::cube), group, "cube");
    LayerObject* layer = LayerObject::Alloc();
    document->InsertLayer(layer);
    child->SetLayerObject(layer);
    add(BaseObject::Alloc(objectType::hairObject));
    addQuad(add(BaseObject::Alloc(pluginId::ScatterObject)));
    for (int i = 0; i < 20; ++i) addQuad()->SetRelPos({0, 0, i * 1.0});
    BaseObject* effector = add(BaseObject::Alloc(objectType::Obaseeffector));
    effector->SetParameter(effectorParam::effectorColors, Int32(1)); // then all clones are numbered
    InExcludeData effectors;
    effectors.InsertObject(effector);
    BaseObject* cloner = add(BaseObject::Alloc(objectType::cloner));
    cloner->GetDataInstance()->SetInt32(clonerParam::count, 3);
    cloner->GetDataInstance()->SetCustomData(clonerParam::clonerEffectors, effectors);
    addQuad(cloner);
    send();

    BaseTag* tag = nullptr;
    const std::pair<const char*, std::function<void()>> edits[] = {
        {"moved", [&] { quad->SetMl(turned()); }},
        {"moved with all below", [&] { group->SetMl(turned()); }},
        {"two at once",
         [&] {
             inner->SetRelPos({1, 2, 3}), cube->SetRelPos({3, 2, 1});
         }},
        {"another size", [&] { cube->SetParameter(primitiveParam::cubeSize, Vector(7)); }},
        {"another mesh", [&] { child->GetPointsW()[2].x = 9; }},
        {"hidden with all below", [&] { inner->SetRenderMode(BaseObject::renderOff); }},
        {"shown again", [&] { inner->SetRenderMode(BaseObject::renderUndefined); }},
        {"hidden by a mark", [&] { quad->ChangeNBit(nodeBit::renderHidden, 1); }},
        {"marked no more", [&] { quad->ChangeNBit(nodeBit::renderHidden, 0); }},
        {"hidden by its layer", [&] { layer->SetLayerData({.render = false}); }},
        {"on a layer that shows", [&] { layer->SetLayerData({}); }},
        {"in another group", [&] { tag = addObjectTag(quad, 1281, 2); }},
        {"and back", [&] { BaseTag::Free(tag); }},
        {"elsewhere in the tree", [&] { cube->InsertUnder(child); }},
        {"added", [&] { addQuad(cube); }},
        {"pushed by an effector", [&] { effector->SetParameter(effectorParam::offset, Vector(5)); }},
        {"one clone more", [&] { cloner->SetParameter(clonerParam::count, Int32(4)); }},
        {"gone", [&] { BaseObject::Free(inner); }},
    };
    for (const auto& [name, edit] : edits) {
        SCOPED_TRACE(name);
        edit();
        EXPECT_EQ(update(), objectsChanged);
        EXPECT_EQ(update(), 0);
        const Points updated = shownPoints();
        send();
        EXPECT_EQ(updated, shownPoints());
        EXPECT_EQ(update(), 0);
    }
}

TEST_F(Sends, ALayerHidesWhatItsGeneratorsMake) {
    LayerObject* layer = LayerObject::Alloc();
    document->InsertLayer(layer);
    BaseObject* cube = add(BaseObject::Alloc(objectType::cube));
    cube->SetLayerObject(layer);
    BaseObject* cloner = add(BaseObject::Alloc(objectType::cloner));
    cloner->GetDataInstance()->SetInt32(clonerParam::count, 3);
    cloner->SetLayerObject(layer);
    addQuad(cloner);
    PolygonObject* quad = addQuad();
    send();
    const Points all = shownPoints();
    EXPECT_GT(all.size(), pointsOf({quad}).size());

    layer->SetLayerData({.render = false});
    EXPECT_EQ(update(), objectsChanged);
    EXPECT_EQ(shownPoints(), pointsOf({quad}));
    layer->SetLayerData({});
    EXPECT_EQ(update(), objectsChanged);
    EXPECT_EQ(shownPoints(), all);
    cube->SetLayerObject(nullptr);
    layer->SetLayerData({.render = false});
    EXPECT_EQ(update(), objectsChanged);
    EXPECT_EQ(shownPoints(), pointsOf({static_cast<const PolygonObject*>(cube->GetCache()), quad}));
}

TEST_F(Sends, InstancesShowNothingOfWhatALayerHides) {
    LayerObject* layer = LayerObject::Alloc();
    document->InsertLayer(layer);
    for (BaseObject* source : {add(BaseObject::Alloc(objectType::cube)), static_cast<BaseObject*>(addQuad())}) {
        source->SetLayerObject(layer);
        addInstance(source, {5, 0, 0});
    }
    send();
    const Points all = shownPoints();
    EXPECT_FALSE(all.empty());
    for (const Bool shown : {false, true}) {
        layer->SetLayerData({.render = shown});
        update();
        EXPECT_EQ(shownPoints(), shown ? all : Points());
    }
}

TEST_F(Sends, ObjectsComeAndGoWithTheirNodes) {
    PolygonObject* first = addQuad(nullptr, "first");
    PolygonObject* second = addQuad(nullptr, "second");
    send();
    PolygonObject* third = addQuad(first, "third");
    EXPECT_EQ(update(), objectsChanged);
    EXPECT_EQ(shownPoints(), pointsOf({first, second, third}));

    addObjectTag(second, 1281, 2); // another group
    EXPECT_EQ(update(), objectsChanged);
    EXPECT_EQ(shownPoints(), pointsOf({first, second, third}));
    EXPECT_EQ(nodesOf(NodeType::mesh).size(), 3U);

    BaseObject::Free(first);
    EXPECT_EQ(update(), objectsChanged);
    EXPECT_EQ(shownPoints(), pointsOf({second}));
    EXPECT_EQ(nodesOf(NodeType::mesh).size(), 1U);
    EXPECT_EQ(nodesOf(NodeType::placement).size(), 1U);
    EXPECT_EQ(update(), 0);
}

TEST_F(Sends, ObjectLayersFollowTheTag) {
    PolygonObject* quad = addQuad();
    send();
    EXPECT_EQ(nodesOf(NodeType::objectLayerMap).size(), 0U);
    BaseTag* tag = addObjectTag(quad, 1283, false); // hidden from the camera
    update();
    ASSERT_EQ(nodesOf(NodeType::objectLayerMap).size(), 1U);
    const ApiNode* layer = nodesOf(NodeType::objectLayerMap).get(0)->connectedNodeIx(1);
    EXPECT_FALSE(layer->getPinBool(Pin::cameraVisibility));
    BaseTag::Free(tag);
    update();
    EXPECT_EQ(nodesOf(NodeType::objectLayerMap).size(), 0U);
    EXPECT_EQ(shownPoints(), pointsOf({quad}));
}

// Merged objects keep their own layers.
TEST_F(Sends, AFullSendMergesObjectsOfOneLayer) {
    for (const char* name : {"a", "b", "c"}) addQuad(nullptr, name);
    addObjectTag(document->GetFirstObject(), 1283, false);
    send(true);
    EXPECT_EQ(nodesOf(NodeType::mesh).size(), 2U);
    EXPECT_EQ(nodesOf(NodeType::objectLayerMap).size(), 1U);
    // The next update takes the objects apart again.
    update();
    EXPECT_EQ(nodesOf(NodeType::mesh).size(), 3U);
    EXPECT_EQ(shownPoints().size(), 12U);
}

// What a generator uses shows only through it.
TEST_F(Sends, ClonesStandInTheSceneAndTheirSourceDoesNot) {
    BaseObject* cloner = add(BaseObject::Alloc(objectType::cloner), nullptr, "cloner");
    cloner->SetParameter(clonerParam::count, 3);
    cloner->SetParameter(clonerParam::step, Vector(0, 50, 0));
    addQuad(addQuad(cloner, "source"), "below");
    send();
    EXPECT_EQ(shownPoints().size(), 3U * 2 * 4);
    EXPECT_EQ(update(), 0);
}

// So it is with the objects of the module that make something of others.
TEST_F(Sends, WhatAnObjectUsesUpShowsOnlyThroughIt) {
    PolygonObject* shown = addQuad();
    for (const Int32 type : {pluginId::ScatterObject, pluginId::VolumeObject, pluginId::GeodexOp}) {
        SCOPED_TRACE(type);
        BaseObject* user = add(BaseObject::Alloc(type));
        BaseObject* group = add(BaseObject::Alloc(objectType::null), user);
        addObjectTag(addQuad(group), 1283, true); // its own tag does not free it
        for (const Bool merged : {true, false}) {
            send(merged);
            EXPECT_EQ(shownPoints(), pointsOf({shown}));
        }
        group->SetRelPos({1, 2, 3});
        EXPECT_NE(update(), 0); // it is made of its children
        user->SetParameter(objectParam::enabled, false);
        update();
        EXPECT_EQ(shownPoints().size(), 8U);
        BaseObject::Free(user);
    }
}

TEST_F(Sends, BrokenObjectsAreLeftOut) {
    PolygonObject* sound = addQuad();
    add(PolygonObject::Alloc(0, 0));
    addQuad()->SetMl(Matrix({NAN, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}));
    addQuad()->GetPointsW()[1].y = INFINITY;
    sound->MakeTag(tagType::texture); // without a material
    BaseObject* group = add(BaseObject::Alloc(objectType::null));
    BaseObject* circle = addInstance(group);
    circle->Remove();
    document->InsertObject(circle, group);
    addInstance(nullptr);
    add(BaseObject::Alloc(pluginId::GeodexObject), nullptr, "not yet");

    send();
    EXPECT_EQ(shownPoints(), pointsOf({sound}));
    EXPECT_EQ(update(), 0);
}

// A material with an opacity texture lies over the one below it, which shows where the upper one lets it through.
TEST_F(Sends, MaterialsAreLaidOverEachOther) {
    PolygonObject* quad = addQuad();
    const auto addMaterial = [&](const char* name) {
        BaseMaterial* material = BaseMaterial::Alloc(pluginId::LumoraMaterial);
        material->SetName(name);
        document->InsertMaterial(material);
        auto* tag = static_cast<TextureTag*>(quad->MakeTag(tagType::texture, quad->GetLastTag()));
        tag->SetMaterial(material);
        tag->SetParameter(textureTagParam::projection, Int32(textureProjection::uvw));
        return material;
    };
    addMaterial("below");
    BaseMaterial* above = addMaterial("above");
    BaseShader* opacity = BaseShader::Alloc(pluginId::FloatTexture);
    above->InsertShader(opacity);
    above->SetParameter(nodes::universalMaterial::opacityLink, GeData(BaseLink(opacity)));
    send();

    const auto stackOf = [](const ApiNode* mesh) { return mesh->connectedNodeIx(mesh->staticPinCount() + 1); };
    const ApiNode* output = stackOf(meshNamed("quad"));
    ASSERT_NE(output, nullptr);
    const ApiNode* mix = output->connectedNode(Pin::input);
    ASSERT_NE(mix, nullptr);
    ASSERT_EQ(mix->type(), NodeType::mixMaterial);
    const auto nameOn = [&](Pin pin) { return mix->connectedNode(pin, true)->name(); };
    EXPECT_EQ(nameOn(Pin::material), "above");
    EXPECT_EQ(nameOn(Pin::secondMaterial), "below");
    EXPECT_EQ(mix->connectedNode(Pin::amount, true)->type(), NodeType::floatTexture);

    // Without the texture the upper material is all there is, and the stack goes.
    const std::size_t graphs = nodesOf(NodeType::materialOutput).size();
    above->SetParameter(nodes::universalMaterial::opacityLink, GeData(BaseLink()));
    EXPECT_TRUE(update() & objectsChanged);
    EXPECT_LT(nodesOf(NodeType::materialOutput).size(), graphs);
    EXPECT_EQ(nodesOf(NodeType::mixMaterial).size(), 0U);
}

// ---- Instances

TEST_F(Sends, InstancesShareTheMeshesOfWhatTheyReferTo) {
    BaseObject* source = add(BaseObject::Alloc(objectType::null), nullptr, "source");
    source->SetMl(turned());
    PolygonObject *a = addQuad(source, "a"), *b = addQuad(a, "b");
    b->SetMl(turned());
    BaseObject* near = addInstance(source);
    near->SetMl(turned());
    BaseObject* far = addInstance(source, {50, 0, 0});
    send();

    const Matrix back = source->GetMg().GetInverse();
    const auto expected = [&](std::initializer_list<const PolygonObject*> meshes) {
        Points points = pointsOf(meshes);
        for (const BaseObject* instance : {near, far}) {
            const Points more = pointsOf(meshes, instance->GetMg() * back);
            points.insert(points.end(), more.begin(), more.end());
        }
        std::ranges::sort(points);
        return points;
    };
    EXPECT_EQ(shownPoints(), expected({a, b}));
    EXPECT_EQ(nodesOf(NodeType::mesh).size(), 4U);

    far->SetRelPos({0, 60, 0});
    EXPECT_EQ(update(), instancesMoved);
    EXPECT_EQ(shownPoints(), expected({a, b}));

    a->GetPointsW()[0].x = -7;
    EXPECT_EQ(update(), objectsChanged | instancesReplaced);
    EXPECT_EQ(shownPoints(), expected({a, b}));

    BaseObject::Free(b);
    update();
    EXPECT_EQ(shownPoints(), expected({a}));
    EXPECT_EQ(update(), 0);
}

TEST_F(Sends, AnInstanceCanReferToAnotherObject) {
    PolygonObject *first = addQuad(nullptr, "first"), *second = addQuad(nullptr, "second");
    second->GetPointsW()[2] = {30, 40, 50};
    BaseObject* instances[] = {addInstance(first), addInstance(second), addInstance(first)};
    send();
    instances[0]->SetParameter(instanceParam::reference, GeData(BaseLink(second)), 0);
    EXPECT_TRUE(update() & instancesReplaced);
    EXPECT_EQ(shownPoints(), pointsOf({first, first, second, second, second}));

    for (BaseObject* instance : instances) BaseObject::Free(instance);
    update();
    EXPECT_EQ(shownPoints(), pointsOf({first, second}));
    EXPECT_EQ(nodesOf(NodeType::mesh).size(), 2U);
}

// With the option on, an instance shows the very mesh that its object has in the scene, however that changes.
TEST_F(Sends, MeshesOfTheSceneAreShared) {
    instanceCollector->reuseLinkedMeshes = true;
    PolygonObject* quad = addQuad();
    addInstance(quad);
    send();
    EXPECT_EQ(nodesOf(NodeType::mesh).size(), 1U);
    quad->GetPointsW()[0].x = -7;
    update();
    EXPECT_EQ(shownPoints(), pointsOf({quad, quad}));
    addObjectTag(quad, 1281, 3); // the mesh that was shared goes
    update();
    EXPECT_EQ(shownPoints(), pointsOf({quad, quad}));
}

TEST_F(Sends, AVertexMapThatIsGoneLeavesNothingInTheMesh) {
    PolygonObject* quad = addQuad();
    BaseTag* map = VertexMapTag::Alloc(4);
    map->SetName("weight");
    quad->InsertTag(map);
    send();
    const ApiNode* mesh = meshNamed("quad");
    ASSERT_NE(mesh, nullptr);
    EXPECT_EQ(mesh->getString(Attribute::floatAttribute1Name), "weight");
    BaseTag::Free(map);
    update();
    EXPECT_EQ(meshNamed("quad"), mesh);
    EXPECT_EQ(mesh->getString(Attribute::floatAttribute1Name), "");
}

TEST_F(Sends, WhatIsPickedLeadsToItsObject) {
    BaseObject* emitter = add(BaseObject::Alloc(objectType::emitter));
    ParticleTag* particles = ParticleTag::Alloc(1);
    particles->GetDataW()[0] = {3, Vector(5)};
    emitter->InsertTag(particles);
    addObjectTag(emitter, objectTagParam::particleMode, 1);
    BaseObject* volume = add(BaseObject::Alloc(objectType::volumeObject));
    addObjectTag(volume, objectTagParam::particleMode, 2);
    PolygonObject* quad = addQuad();
    send();
    const std::pair<NodeType, std::vector<BaseObject*>> expected[] = {{NodeType::mesh, {quad, emitter}},
                                                                      {NodeType::volume, {volume}}};
    for (const auto& [type, objects] : expected) {
        std::vector<BaseObject*> found;
        for (const Lumora::ApiNode* node : nodesOf(type)) found.push_back(engineScene->findObjectByNode(node));
        EXPECT_TRUE(std::ranges::is_permutation(found, objects)) << Int32(type);
    }
    for (const auto& [type, objects] : expected)
        for (BaseObject* object : objects) object->Remove(), BaseObject::Free(object);
    for (const NodeType type : {NodeType::mesh, NodeType::volume}) // which the engine still shows
        for (const Lumora::ApiNode* node : nodesOf(type)) EXPECT_EQ(engineScene->findObjectByNode(node), nullptr);
}

// ---- Motion blur

TEST_F(Sends, MovingObjectsAreSampledOverTheShutter) {
    BaseObject* camera = add(BaseObject::Alloc(objectType::camera));
    document->GetDataInstance()->SetLink(viewParam::sceneCamera, camera);
    openShutter(*camera);
    PolygonObject *still = addQuad(nullptr, "still"), *moving = addQuad(nullptr, "moving");
    BaseObject* instance = addInstance(still);
    for (BaseObject* object : {static_cast<BaseObject*>(moving), instance}) {
        addObjectTag(object, 1285, 1);
        animationTrack(object, animatedMember::position).SetKey(BaseTime(0, 30), Vector());
        animationTrack(object, animatedMember::position).SetKey(BaseTime(30, 30), Vector(30, 0, 0));
    }
    for (const Bool merged : {false, true}) {
        send(merged);
        for (const Int32 frame : {9, 10, 11}) {
            Lumora::ApiProjectManager::rootNodeGraph()->updateTime(Float32(frame) / 30);
            Points expected = pointsOf({still});
            for (const PolygonObject* mesh : {still, moving}) {
                Matrix place = mesh->GetMg().GetInverse();
                place = MatrixMove(Vector(frame, 0, 0)) * place;
                const Points at = pointsOf({mesh}, place);
                expected.insert(expected.end(), at.begin(), at.end());
            }
            std::ranges::sort(expected);
            EXPECT_EQ(shownPoints(), expected) << frame << merged;
        }
    }
}

// Duplicates share the identity of their original.
TEST_F(Sends, DuplicatesOfMovingObjectsGoTheirOwnWays) {
    BaseObject* camera = add(BaseObject::Alloc(objectType::camera));
    document->GetDataInstance()->SetLink(viewParam::sceneCamera, camera);
    openShutter(*camera);
    PolygonObject* quad = addQuad();
    addObjectTag(quad, objectTagParam::motionBlurMode, 1);
    auto* copy = static_cast<PolygonObject*>(quad->GetClone());
    add(copy, nullptr, "copy")->SetRelPos({100, 0, 0});
    send();
    EXPECT_EQ(shownPoints(), pointsOf({quad, copy}));
}

TEST_F(Sends, WhatIsMovedByHandLeavesNoTrace) {
    BaseObject* camera = add(BaseObject::Alloc(objectType::camera));
    document->GetDataInstance()->SetLink(viewParam::sceneCamera, camera);
    openShutter(*camera);
    PolygonObject *gone = addQuad(nullptr, "gone"), *still = addQuad(nullptr, "still"), *moving = addQuad();
    BaseObject* instance = addInstance(still);
    for (BaseObject* object : {static_cast<BaseObject*>(still), static_cast<BaseObject*>(moving), instance})
        addObjectTag(object, 1285, 1);
    animationTrack(moving, animatedMember::position).SetKey(BaseTime(0, 30), Vector());
    animationTrack(moving, animatedMember::position).SetKey(BaseTime(30, 30), Vector(30, 0, 0));
    send();
    const auto shownAt = [](Int32 frame) {
        Lumora::ApiProjectManager::rootNodeGraph()->updateTime(Float32(frame) / 30);
        return shownPoints();
    };
    const std::function<void()> edits[] = {
        [&] {
            still->SetRelPos({0, 40, 0});
        },
        [&] {
            instance->SetRelPos({0, 0, 70});
        },
        [&] { BaseObject::Free(gone); }, // the others move up in the tree
        [&] {
            still->SetRelRot({1, 0, 0});
        },
        [&] { still->SetRelScale({}); },
        [&] {
            still->SetMl(MatrixMove({0, 40, 0}));
        },
    };
    for (const auto& edit : edits) {
        edit();
        EXPECT_EQ(update() != 0, true);
        const Points updated[] = {shownAt(9), shownAt(10), shownAt(11)};
        EXPECT_NE(updated[0], updated[2]);
        send();
        for (const Int32 frame : {9, 10, 11}) EXPECT_EQ(updated[frame - 9], shownAt(frame)) << frame;
    }
}

// A box that grows, and is made higher by hand.
TEST_F(Sends, WhatIsReshapedByHandKeepsItsMotion) {
    BaseObject* camera = add(BaseObject::Alloc(objectType::camera));
    document->GetDataInstance()->SetLink(viewParam::sceneCamera, camera);
    openShutter(*camera);
    BaseObject* box = add(BaseObject::Alloc(objectType::cube));
    BaseTag* tag = addObjectTag(box, objectTagParam::motionBlurMode, Int32(objectTagParam::blurByVertices));
    tag->SetParameter(objectTagParam::renderLines, true); // it has none
    const auto growAt = [&](Float height) {
        for (const Int32 frame : {0, 20})
            animationTrack(box, primitiveParam::cubeSize).SetKey(BaseTime(frame, 30), Vector(100 + frame, height, 100));
    };
    const auto shownAt = [](Int32 frame) {
        Lumora::ApiProjectManager::rootNodeGraph()->updateTime(Float32(frame) / 30);
        return shownPoints();
    };
    growAt(100);
    for (const Int32 group : {0, 1}) { // static, as final frames send everything, and movable
        tag->SetParameter(objectTagParam::group, group);
        send(group == 0);
        EXPECT_NE(shownAt(9), shownAt(11)) << group;
    }
    growAt(500);
    EXPECT_NE(update(), 0);
    const Points updated[] = {shownAt(9), shownAt(10), shownAt(11)};
    EXPECT_EQ(updated[1].back()[1], 25000);
    send();
    for (const Int32 frame : {9, 10, 11}) EXPECT_EQ(updated[frame - 9], shownAt(frame)) << frame;
}

// They share the samples of their original until the next send.
TEST_F(Sends, NewDuplicatesThatAreReshapedKeepTheirShapes) {
    BaseObject* camera = add(BaseObject::Alloc(objectType::camera));
    document->GetDataInstance()->SetLink(viewParam::sceneCamera, camera);
    openShutter(*camera);
    BaseObject* box = add(BaseObject::Alloc(objectType::cube));
    addObjectTag(box, objectTagParam::motionBlurMode, Int32(objectTagParam::blurByVertices));
    const auto growAt = [](BaseObject* object, Float height) {
        for (const Int32 frame : {0, 20})
            animationTrack(object, primitiveParam::cubeSize)
                .SetKey(BaseTime(frame, 30), Vector(100 + frame, height, 100));
    };
    growAt(box, 100);
    send();
    for (Int32 i = 1; i <= 16; ++i) growAt(add(static_cast<BaseObject*>(box->GetClone())), 100 + 20 * i);
    update();
    const auto shownAt = [](Int32 frame) {
        Lumora::ApiProjectManager::rootNodeGraph()->updateTime(Float32(frame) / 30);
        return shownPoints();
    };
    const Points updated[] = {shownAt(9), shownAt(10), shownAt(11)};
    send();
    for (const Int32 frame : {9, 10, 11}) EXPECT_EQ(updated[frame - 9], shownAt(frame)) << frame;
}

// The order of all objects is the same then.
TEST_F(Sends, TheLastObjectOfAGroupCanLeaveIt) {
    BaseObject* group = add(BaseObject::Alloc(objectType::null), nullptr, "group");
    group->SetRelPos({100, 0, 0});
    PolygonObject *first = addQuad(group, "first"), *last = addQuad(nullptr, "last");
    last->Remove();
    last->InsertUnderLast(group);
    send();
    EXPECT_EQ(shownPoints(), pointsOf({first, last}));
    last->Remove();
    last->InsertAfter(group);
    update();
    EXPECT_EQ(shownPoints(), pointsOf({first, last}));
}

TEST_F(Sends, AMovingObjectThatLosesItsMaterialShowsIt) {
    BaseObject* camera = add(BaseObject::Alloc(objectType::camera));
    document->GetDataInstance()->SetLink(viewParam::sceneCamera, camera);
    openShutter(*camera);
    BaseMaterial* material = BaseMaterial::Alloc(pluginId::LumoraMaterial);
    document->InsertMaterial(material);
    BaseObject* cube = add(BaseObject::Alloc(objectType::cube));
    addObjectTag(cube, 1285, 1);
    auto* texture = static_cast<TextureTag*>(cube->MakeTag(tagType::texture));
    texture->SetMaterial(material);
    send();
    const auto slots = [] { return nodesOf(NodeType::mesh).get(0)->getStringArray(Attribute::materialNames).size(); };
    EXPECT_EQ(slots(), 2U); // with the default one
    BaseTag::Free(texture);
    update();
    EXPECT_EQ(slots(), 1U);
}
