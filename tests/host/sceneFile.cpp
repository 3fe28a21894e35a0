// Scene files hold all that a document holds, and damaged ones say where.
#include "c4d.h"
#include "platform/host/nodes/registry.h"
#include "platform/host/values/containerText.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <numeric>

namespace {

namespace fs = std::filesystem;

// Gives the running test a temporary folder named after it, so that files of different tests do
// not mix. The folder is made before the test body starts and removed with its contents
// afterwards, so nothing written here outlives the test.
struct HostSceneFile : testing::Test {
    const fs::path folder = fs::temp_directory_path() /
                            ("scenefile-" + std::string(testing::UnitTest::GetInstance()->current_test_info()->name()));

    HostSceneFile() { fs::create_directories(folder); }
    ~HostSceneFile() override { fs::remove_all(folder); }

    // An empty name gives the folder itself, which DamageIsNamedWithItsLine uses as a path that
    // exists but cannot be read as a scene.
    Filename path(const char* name) const { return (folder / name).string(); }
    // Reads in binary mode so that two saved scenes are compared byte for byte. A file that cannot
    // be opened gives an empty string, which is why the callers check that saving succeeded.
    std::string textOf(const char* name) const {
        std::ifstream file(folder / name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    // Writes the text to written.scene, replacing what an earlier call left there. The stream is a
    // temporary, so it is closed and flushed at the end of its statement, before LoadDocument
    // opens the file. The caller has to free the document it gets.
    BaseDocument* load(const std::string& text, String* error = nullptr) const {
        std::ofstream(folder / "written.scene", std::ios::binary) << text;
        return LoadDocument(path("written.scene"), error);
    }
};

// Hands the object back with its own type, so that it can be filled in further without a cast. The
// newest object comes first among its siblings: the cube inserted last in EverythingComesBack is
// what GetFirstObject finds there.
template <class T>
T* inserted(BaseDocument& document, T* object, BaseObject* parent = nullptr) {
    document.InsertObject(object, parent);
    return object;
}

// Fills a document with values that are easily lost in text, saves it, loads it and saves the
// result again. The two texts must agree, and then single values are compared with the originals,
// because something left out by both saves would go unnoticed in the texts.
TEST_F(HostSceneFile, EverythingComesBack) {
    AutoFree<BaseDocument> document(BaseDocument::Alloc());
    document->SetTime(BaseTime(12, 25));
    BaseContainer settings(77), nested;
    // A tenth has no finite binary form and -1e-300 needs its exponent, so too few digits or a
    // fixed number of decimals would change the vector.
    nested.SetVector(1, {0.1, -1e-300, 3});
    settings.SetContainer(3, nested);
    // An empty container must stay an entry of its own; dropping it would make the comparison of
    // settings fail below.
    settings.SetContainer(4, {});
    document->GetDataInstance()->SetContainer(documentParam::renderSettings, settings);

    LayerObject* layer = LayerObject::Alloc();
    document->InsertLayer(layer);
    BaseMaterial* material = BaseMaterial::Alloc(materialType::standardMaterial);
    // A quote, a line break and a backslash inside a name have to be escaped, or the quoted text
    // would end early or come back changed.
    material->SetName("Wood \"old\"\n\\");
    document->InsertMaterial(material);
    BaseShader* shader = BaseShader::Alloc(shaderType::colorShader);
    material->InsertShader(shader);
    BaseShader::Alloc(shaderType::bitmapShader)->InsertUnder(shader);
    material->GetDataInstance()->SetLink(standardParam::colorLink, shader);
    // The length is passed because the first byte is zero and would end a C string. The eight
    // bytes are the zero, 0xff, the space and the five letters.
    material->AddUniqueID(1036442, "\0\xff bytes", 8);

    BaseObject* group = inserted(*document, BaseObject::Alloc(objectType::null));
    group->SetMl(MatrixMove({1, 2, 3}) * MatrixRotX(0.3));
    group->SetLayerObject(layer);
    group->SetRenderMode(BaseObject::renderOff);
    group->ChangeNBit(nodeBit::hidden, 1);
    PolygonObject* mesh = inserted(*document, PolygonObject::Alloc(5, 2), group);
    // Thirds cannot be written exactly in decimals, yet the points are compared for equality after
    // loading, so enough digits must be written to restore the same number.
    for (Int32 i = 0; i < 5; ++i) mesh->GetPointsW()[i] = Vector(i / 3.0, i * i, -i);
    mesh->GetPolygonsW()[0] = {0, 1, 2, 3};
    mesh->GetPolygonsW()[1] = {2, 3, 4};
    UVWTag* uvw = UVWTag::Alloc(2);
    uvw->Set(1, {{0.1, 0.2, 0}, {}, {1, 0, 0}, {}});
    mesh->InsertTag(uvw);
    // The third coordinate is 0.5 here and zero in the tag before. The hand-written scenes below
    // give two numbers for each corner, a form in which this value would be lost.
    UVWTag* deep = UVWTag::Alloc(1);
    deep->Set(0, {{0, 0, 0.5}, {}, {}, {}});
    mesh->InsertTag(deep);
    VertexMapTag* weights = VertexMapTag::Alloc(5);
    weights->GetDataW()[2] = 0.1f;
    mesh->InsertTag(weights);
    VertexColorTag* colors = VertexColorTag::Alloc(5);
    colors->Set(4, {0.1f, 0.2f, 0.3f, 0.4f});
    mesh->InsertTag(colors);
    SelectionTag* selection = SelectionTag::Alloc();
    selection->GetSelectionW().Select(1, 1);
    mesh->InsertTag(selection);
    auto* texture = static_cast<TextureTag*>(mesh->MakeTag(tagType::texture));
    texture->SetMaterial(material);
    texture->SetMl(MatrixRotY(1));
    texture->SetSize({1, 2, 3});

    SplineObject* spline = inserted(*document, SplineObject::Alloc(3));
    spline->ResizeObject(3, 2);
    spline->GetSegmentsW()[0] = {2, true};
    BaseObject* cube = inserted(*document, BaseObject::Alloc(objectType::cube));
    animationTrack(cube, primitiveParam::cubeSize).SetKey(BaseTime(1, 25), Vector(3));
    // This track gets no key, so it shows that a track's own setting is kept even when there is
    // nothing to animate.
    animationTrack(cube, animatedMember::rotation).steps = true;
    BaseContainer& data = *cube->GetDataInstance();
    data.Clear(); // what is missing stays missing
    InExcludeData list;
    list.InsertObject(mesh, 0);
    list.InsertObject(cube, 5);
    // The container is empty at first, so the count serves as the next id and a value's id is its
    // place in this list: the text gets 4, the link to the document 9, the object list 12 and the
    // unit scale 14.
    for (const GeData& value :
         {GeData(1), GeData(-2.0), GeData(1e100), GeData(Int64(1) << 60), GeData("text"), GeData(Filename("a/b")),
          GeData(BaseTime(3, 7)), GeData(Matrix()), GeData(BaseLink()), GeData(BaseLink(document.get())), GeData(),
          GeData(MemoryBlock(AllocMemClear(100), 100)), GeData(list), GeData(Gradient()), GeData(UnitScaleData())})
        data.InsData(data.GetCount(), value);
    // An address means nothing to another process, so saving has to skip this entry. The loaded
    // container is expected to hold 15 entries against 16 here.
    data.SetPointer(500, this);
    document->SetActiveObject(mesh);

    ASSERT_TRUE(SaveDocument(document.get(), path("first.scene")));
    String error;
    AutoFree<BaseDocument> loaded(LoadDocument(path("first.scene"), &error));
    ASSERT_TRUE(loaded) << error.ToUtf8();
    ASSERT_TRUE(SaveDocument(loaded.get(), path("second.scene")));
    // Equal texts show that loading kept what the first save wrote, including the order of nodes
    // and the links between them.
    EXPECT_EQ(textOf("first.scene"), textOf("second.scene"));

    EXPECT_EQ(loaded->GetFilePath(), path("first.scene"));
    EXPECT_EQ(loaded->GetTime().GetDenominator(), 25);
    EXPECT_EQ(loaded->GetDataInstance()->GetContainer(documentParam::renderSettings), settings);
    EXPECT_EQ(loaded->GetFirstMaterial()->GetName(), material->GetName());
    // Top-level objects stand newest first: the cube, then the spline, then the group, hence the
    // two steps to reach the group.
    BaseObject* loadedCube = loaded->GetFirstObject();
    BaseObject* loadedGroup = loadedCube->GetNext()->GetNext();
    auto* loadedMesh = static_cast<PolygonObject*>(loadedGroup->GetDown());
    EXPECT_EQ(loadedGroup->GetMl(), group->GetMl());
    EXPECT_FALSE(loadedGroup->RendersItself());
    EXPECT_EQ(loadedGroup->GetLayerObject(), loaded->GetFirstLayer());
    EXPECT_TRUE(std::equal(mesh->GetPoints(), mesh->GetPoints() + 5, loadedMesh->GetPoints()));
    EXPECT_EQ(loadedMesh->GetPolygons()[1], mesh->GetPolygons()[1]);
    // The link must lead to the material of the loaded document, not to the one it was saved from.
    EXPECT_EQ(static_cast<TextureTag*>(loadedMesh->GetTag(tagType::texture))->GetMaterial(),
              loaded->GetFirstMaterial());
    EXPECT_EQ(loaded->GetActiveObject(), loadedMesh);
    const BaseContainer& loadedData = *loadedCube->GetDataInstance();
    EXPECT_EQ(loadedData.GetCount(), data.GetCount() - 1); // without the address
    EXPECT_EQ(loadedData.GetCustomData<InExcludeData>(12)->ObjectFromIndex(loaded.get(), 1), loadedCube);
    EXPECT_EQ(loadedData.GetLink(9, loaded.get()), loaded.get());
    // The ids 8, 9 and 12 are left out because they hold links, which lead to nodes of one
    // particular document. Those under 9 and 12 are checked above by what they lead to.
    for (const Int32 plain : {0, 1, 2, 3, 4, 5, 6, 7, 10, 11, 13, 14})
        EXPECT_EQ(loadedData.GetData(plain), data.GetData(plain)) << plain;
}

// Takes the types from the registry, so a newly registered object, tag, shader or material is
// covered without a change here. The text of the first save is the measure for loading, cloning
// and undoing.
TEST_F(HostSceneFile, EveryKindOfNodeSurvivesSavingCopyingAndUndo) {
    AutoFree<BaseDocument> document(BaseDocument::Alloc());
    RenderData* renderData = RenderData::Alloc();
    document->InsertRenderData(renderData);
    renderData->InsertMultipass(MultipassObject::Alloc());
    BaseObject* carrier = inserted(*document, BaseObject::Alloc(objectType::null));
    for (const NodeClass* each : nodeClasses(baseType::object)) inserted(*document, BaseObject::Alloc(each->type));
    // One null object carries the tags and shaders of all registered types, so none of them
    // depends on a fitting owner.
    for (const NodeClass* each : nodeClasses(baseType::tag)) carrier->MakeTag(each->type);
    for (const NodeClass* each : nodeClasses(baseType::shader)) carrier->InsertShader(BaseShader::Alloc(each->type));
    for (const NodeClass* each : nodeClasses(baseType::material))
        document->InsertMaterial(BaseMaterial::Alloc(each->type));
    ASSERT_TRUE(SaveDocument(document.get(), path("first.scene")));
    const std::string text = textOf("first.scene");
    // Saves over second.scene on each call and returns its text, so first.scene stays as it was
    // for the load.
    const auto textAfterSaving = [&](BaseDocument* saved) {
        EXPECT_TRUE(SaveDocument(saved, path("second.scene")));
        return textOf("second.scene");
    };

    String error;
    AutoFree<BaseDocument> loaded(LoadDocument(path("first.scene"), &error));
    ASSERT_TRUE(loaded) << error.ToUtf8();
    EXPECT_EQ(textAfterSaving(loaded.get()), text);
    AutoFree<BaseDocument> copy(static_cast<BaseDocument*>(document->GetClone()));
    EXPECT_EQ(textAfterSaving(copy.get()), text);

    document->StartUndo();
    while (BaseObject* object = document->GetFirstObject()) {
        // The undo step must be recorded while the object still exists. Freeing it then takes it
        // out of the document, which is what brings the loop to its end.
        document->AddUndo(undo::UNDOTYPE_DELETE, object);
        BaseObject::Free(object);
    }
    while (BaseMaterial* material = document->GetFirstMaterial()) {
        document->AddUndo(undo::UNDOTYPE_DELETE, material);
        BaseMaterial::Free(material);
    }
    document->EndUndo();
    // Makes sure that the deletion shows in the text; otherwise the comparison after DoUndo would
    // pass even if undo did nothing.
    EXPECT_NE(textAfterSaving(document.get()), text);
    document->DoUndo();
    EXPECT_EQ(textAfterSaving(document.get()), text);
}

TEST_F(HostSceneFile, APersonWritesOnlyWhatMatters) {
    // The text starts with a UTF-8 byte order mark, as some editors write it, and the reader has
    // to skip it. The scene also uses @red before the material that carries the label, and gives
    // polygons ahead of the points they refer to.
    AutoFree<BaseDocument> document(load("\xEF\xBB\xBF"
                                         R"(scene 1
# a lamp above a ball
object sphere "Ball" @ball {
    1110 = 50.0
    position (0 50 0)
    tag texture "Paint" { 1010 = @red }
}
object light { rotation (0 -90 0) }
object instance { 1001 = @ball }
material 5703 "Red" @red { 2100 = (1 0 0) }
object polygon { tag uvw { uv 1 { 0 0 0 1 1 0 1 0 } } polygons 1 { 0 1 2 2 } points 3 { 0 0 0 0 1 0 1 0 0 } }
)"));
    ASSERT_TRUE(document);
    // Objects read from a file keep the order of the text, so the ball comes first, then the light
    // and the instance.
    BaseObject* ball = document->GetFirstObject();
    EXPECT_EQ(ball->GetName(), String("Ball"));
    EXPECT_EQ(ball->GetRelPos().y, 50);
    EXPECT_EQ(ball->GetDataInstance()->GetInt32(primitiveParam::sphereSegments), 24); // as in a new one
    EXPECT_EQ(static_cast<TextureTag*>(ball->GetFirstTag())->GetMaterial(), document->GetFirstMaterial());
    BaseObject* light = ball->GetNext();
    // Angles are written in degrees: a second angle of -90 turns the z axis straight down, so its
    // y is -1 but for rounding.
    EXPECT_NEAR(light->GetMg().v3.y, -1, 1e-12);
    EXPECT_EQ(light->GetNext()->GetDataInstance()->GetLink(instanceParam::reference, document.get()), ball);
}

// A material may change in the middle of a film, also in the copy that is rendered and in the saved scene.
TEST_F(HostSceneFile, KeysHoldLinks) {
    // The keys lie at 0/25 and 2/25 of a second, and they name materials that follow further down,
    // so their links can be resolved only after the whole text is read.
    AutoFree<BaseDocument> written(load(R"(scene 1
object sphere { tag texture { animate 1010 steps { at 0 25 = @red at 2 25 = @blue } } }
material 5703 "Red" @red {}
material 5703 "Blue" @blue {}
)"));
    ASSERT_TRUE(written);
    ASSERT_TRUE(SaveDocument(written.get(), path("saved.scene")));
    const AutoFree<BaseDocument> copy(dynamic_cast<BaseDocument*>(written->GetClone(copyFlag::copyDocument)));
    const AutoFree<BaseDocument> saved(LoadDocument(path("saved.scene")));
    for (BaseDocument* document : {written.get(), copy.get(), saved.get()}) {
        ASSERT_TRUE(document);
        const auto* tag = static_cast<const TextureTag*>(document->GetFirstObject()->GetFirstTag());
        for (const Int32 frame : {0, 2}) {
            document->SetTime(BaseTime(frame, 25));
            // The passes run after the time is set, so that the animation is worked out for this
            // frame before the tag's material is read.
            document->ExecutePasses(nullptr, true, true, true, 0);
            BaseMaterial* red = document->GetFirstMaterial();
            // Red is looked up in the document at hand, so a key in the clone or the loaded scene
            // that still led to the first document's material would fail here.
            EXPECT_EQ(tag->GetMaterial(), frame == 0 ? red : red->GetNext());
        }
    }
}

// An exact match of the name wins, whatever was registered first. "ROUGH WOOD" matches neither
// name exactly and falls back to a comparison without case, which gives kFirst, registered first
// and with the lower id.
TEST_F(HostSceneFile, TypesThatDifferInCaseAloneAreToldApart) {
    class Shader : public ShaderData {};
    constexpr Int32 kFirst = 1900010, kSecond = 1900011;
    const auto allocate = []() -> NodeData* { return new Shader; };
    ASSERT_TRUE(RegisterShaderPlugin(kFirst, "Rough Wood", 0, allocate, {}, 0));
    ASSERT_TRUE(RegisterShaderPlugin(kSecond, "Rough wood", 0, allocate, {}, 0));
    AutoFree<BaseDocument> document(load(R"(scene 1
material mat { shader "Rough wood" {} }
material mat { shader "Rough Wood" {} }
material mat { shader "ROUGH WOOD" {} }
)"));
    ASSERT_TRUE(document);
    const BaseMaterial* material = document->GetFirstMaterial();
    for (const Int32 type : {kSecond, kFirst, kFirst}) {
        EXPECT_EQ(material->GetFirstShader()->GetType(), type);
        material = material->GetNext();
    }
}

TEST_F(HostSceneFile, DamageIsNamedWithItsLine) {
    // A reason begins with the line where the damage was noticed, counted from 1. For "scene 2"
    // the message must start with the path of written.scene, then ": 1: a newer form".
    const struct {
        const char *text, *reason;
    } cases[] = {
        {"", "1: the file ends too early"},
        {"picture 1", "1: \"scene\" expected"},
        {"scene 2", "1: a newer form"},
        {"scene 1\nobject cube {\n 1100 = (1 2)\n}", "3: a number expected"},
        {"scene 1\nobject cube {\n 1100 = 1", "3: the file ends too early"},
        {"scene 1\nobject pyramid {}", "2: there is no object of type \"pyramid\""},
        {"scene 1\nobject 5616 {}", "2: \"Texture\" is no object"},
        {"scene 1\nobject cube { 1 = \"open\n }", "3: a text without its closing quote"},
        {"scene 1\nobject cube {\n colour 1\n}", "3: \"colour\" means nothing here"},
        {"scene 1\nobject cube { 1 =\n@lost }", "3: no node has the label @lost"},
        {"scene 1\nobject cube @a {}\nobject cube @a {}", "3: two nodes have the same label"},
        {"scene 1\nobject polygon {\n points 2000000000 { 1 } }", "3: more numbers announced"},
        {"scene 1\nobject polygon {\n points 1000 packed AAAA }", "3: more numbers announced"},
        {"scene 1\nobject polygon { points 1 { 0 0 0 }\n polygons 1 { 0 0 0 7 } }",
         "3: a polygon has the point 7 of 1"},
        {"scene 1\nobject polygon {\n points 1 { 0 nan 0 } }", "3: a number expected"},
        {"scene 1\nobject polygon {\n tag uvw { uv 1 { 0 0 0 1 1 1 1 0 } } }",
         "3: the UV tag has 1 polygons, the object 0"},
        {"scene 1\nobject cube {\n 1 = bytes 3 A*AA }", "3: the packed numbers are damaged"},
        {"scene 1\nobject cube {\n 1 = data 99 {} }", "3: there is no data type 99"},
    };
    for (const auto& each : cases) {
        String error;
        AutoFree<BaseDocument> document(load(each.text, &error));
        EXPECT_FALSE(document) << each.text;
        const std::string expected = path("written.scene").GetString().ToUtf8() + ": " + each.reason;
        // Compares the beginning alone, so a message may go on with details after the expected
        // reason.
        EXPECT_EQ(error.ToUtf8().substr(0, expected.size()), expected);
    }
    String error;
    std::string deep = "scene 1\n";
    // The blocks are opened and not closed. A reader that calls itself for each block would run
    // out of stack here, so it has to stop at a limit and say so.
    for (Int32 i = 0; i < 100000; ++i) deep += "object null {";
    EXPECT_EQ(load(deep, &error), nullptr);
    EXPECT_TRUE(error.Contains("too many blocks"));
    for (const Filename& file : {path("missing.scene"), path("")}) { // nothing, and a folder
        EXPECT_FALSE(LoadFile(file, &error));
        EXPECT_TRUE(error.Contains("cannot be read"));
    }
    // None of the failed loads, LoadFile included, may leave a half-read document behind as the
    // active one.
    EXPECT_EQ(GetActiveDocument(), nullptr);
}

TEST_F(HostSceneFile, BigMeshesArePackedAndCutOnesNoticed) {
    AutoFree<BaseDocument> document(BaseDocument::Alloc());
    PolygonObject* mesh = inserted(*document, PolygonObject::Alloc(2000, 0));
    Vector* points = mesh->GetPointsW();
    // Sevenths and fractions of 1e10 use the full precision of a number, and the exact comparison
    // below would show one lost bit in the packed form.
    for (Int32 i = 0; i < 2000; ++i) points[i] = Vector(i / 7.0, 1e10 / (i + 1), -i);
    ASSERT_TRUE(SaveDocument(document.get(), path("big.scene")));
    const std::string text = textOf("big.scene");
    AutoFree<BaseDocument> loaded(LoadDocument(path("big.scene")));
    ASSERT_TRUE(loaded);
    auto* copy = static_cast<PolygonObject*>(loaded->GetFirstObject());
    EXPECT_TRUE(std::equal(points, points + 2000, copy->GetPoints()));
    // Half of the text must give no document at all, not a mesh with fewer points.
    EXPECT_EQ(load(text.substr(0, text.size() / 2)), nullptr);
    // Saving does not create missing folders; it reports the failure through its result.
    EXPECT_FALSE(SaveDocument(document.get(), path("no/such/folder.scene")));
}

TEST(HostContainerText, LeavesOutWhatMeansNothingElsewhere) {
    BaseContainer data, read;
    // The entries go in with falling ids, 3, 2, 1, so the comparison does not rest on ids that
    // happen to be sorted.
    data.SetString(3, "three");
    data.SetPointer(2, &data);
    data.SetFloat(1, 0.1);
    std::string text;
    writeContainer(data, text);
    ASSERT_TRUE(readContainer(text, read));
    // The pointer is removed after writing, so that data now equals what reading should have
    // given.
    data.RemoveData(2);
    EXPECT_EQ(read, data);
    EXPECT_FALSE(readContainer("1 = ", read));
    // The first entry is sound and the stray brace comes after it. Reading must fail as a whole:
    // the value 2 for id 1 may not reach the container, which the comparison below confirms.
    EXPECT_FALSE(readContainer("1 = 2 } 3 = 4", read));
    EXPECT_EQ(read, data);
}

} // namespace
