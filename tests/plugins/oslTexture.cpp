// The OSL texture and its code editor, as the user meets them.
#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/files/textFile.h"
#include "materials/materialPreview.h"
#include "materials/osl/osl.h"
#include "materials/osl/scriptFolder.h"
#include "tests/plugins/nodeTest.h"

namespace {

// One number with limits and one menu. The menu's ids come from the options themselves,
// "Soft:1|Hard:2" giving 1 and 2.
constexpr const char* kTwoInputs = "shader s(float size = 3 [[float min = 1, float max = 8]], int mode = 1 [[string "
                                   "widget = \"mapper\", string options = \"Soft:1|Hard:2\"]], "
                                   "output color out = 0) { out = size; }";

// Checks the OSL texture through its attributes, its script files and its code editor. Most tests
// set a script with set, which edits as the user does, and then look at which input slots appear,
// with 3300 as the first number slot. Compiling needs the engine, so SetUp stops when it is not
// ready. The editor tests work on the same node through a window and compare its text with code().
class OslTexture : public NodeTest {
protected:
    void SetUp() override {
        NodeTest::SetUp();
        ASSERT_TRUE(isEngineReady());
        node = make(pluginId::OslTexture);
        ASSERT_TRUE(node);
    }
    void set(Int32 id, const GeData& value) const { AttributeView({node}).edit(DescID(id), value); }
    String code() const { return getPrmString(node, 1901); }

    BaseList2D* node = nullptr;
};

} // namespace

TEST_F(OslTexture, ShowsTheInputsOfItsScript) {
    EXPECT_FALSE(shows(node, 3300));
    set(1901, kTwoInputs);
    press(node, 3709);
    EXPECT_TRUE(shows(node, 3300));
    EXPECT_EQ(labelOf(node, 3300), String("size"));
    EXPECT_EQ(settingsOf(node, 3300).GetFloat(descKey::minimum), 1);
    EXPECT_EQ(settingsOf(node, 3300).GetFloat(descKey::maximum), 8);
    EXPECT_EQ(choicesOf(node, 3200), (std::vector<Int32>{1, 2}));
    EXPECT_EQ(getPrmFloat(node, 3300, 0), 3);
    EXPECT_EQ(getPrmString(node, 3714), String("COMPILE SUCCES"));
    // Compiling for the attribute view must leave this flag up, or the rendered node would keep
    // the former script.
    EXPECT_TRUE(getPrmBool(node, 1900, false)) << "the rendered node has not seen the script yet";

    set(3300, 5.0);
    set(1901, "shader s(output color out = 0) { out = nobody; }");
    // A script that fails to compile leaves the inputs of the last good one, with the value 5 that
    // was set, so a typing slip costs no settings.
    EXPECT_TRUE(shows(node, 3300));
    EXPECT_EQ(getPrmFloat(node, 3300, 0), 5);
    EXPECT_TRUE(getPrmString(node, 1903).Contains("'nobody'"));
    EXPECT_EQ(getPrmString(node, 3714), String("COMPILE FAILED"));
}

TEST_F(OslTexture, ShowsWhatItsSourceNeeds) {
    // The third round goes back to code, which shows that the switch works both ways.
    for (const Bool fromFile : {false, true, false}) {
        set(1899, fromFile);
        EXPECT_EQ(shows(node, 1907), fromFile);
        EXPECT_EQ(shows(node, 1901), !fromFile);
        EXPECT_EQ(shows(node, 3717), !fromFile);
    }
}

TEST_F(OslTexture, ReadsAFileWithoutAnyCodeOfItsOwn) {
    const Filename file(String(home.path + "/own.osl"));
    writeTextFile(file, "shader s(float fromFile = 1, output color out = 0) { out = fromFile; }");
    set(1899, true);
    set(1907, file);
    // No code was ever set and no button pressed: choosing the file is enough to read its inputs.
    EXPECT_TRUE(shows(node, 3300));
    EXPECT_EQ(labelOf(node, 3300), String("fromFile"));
}

// As after "Save project with assets" on another machine.
TEST_F(OslTexture, FindsItsFileBesideTheScene) {
    writeTextFile(Filename(String(home.path + "/beside.osl")), "shader s(float found = 1, output color out = 0) {}");
    document->SetDocumentPath(Filename(home.path));
    set(1899, true);
    set(1907, Filename("/elsewhere/beside.osl"));
    AssetData assets;
    node->Message(nodeMessage::collectAssets, &assets);
    ASSERT_EQ(assets.GetAssets().size(), 1u);
    // The asset keeps the path as it is stored, though the file really lies beside the scene.
    EXPECT_EQ(assets.GetAssets()[0].file, Filename("/elsewhere/beside.osl"));
    node->Message(nodeMessage::dropFolders);
    EXPECT_EQ(getPrmFilename(node, 1907, {}), Filename("beside.osl"));
    // Only the bare name is left now, and the inputs still appear, so the file is looked up in the
    // document's folder.
    EXPECT_TRUE(shows(node, 3300));
    EXPECT_EQ(labelOf(node, 3300), String("found"));
}

TEST_F(OslTexture, TakesAScriptThatCanBeRead) {
    auto& scripts = oslScripts->files;
    const auto bricks = std::ranges::find(scripts, String("pattern/bricks.osl"));
    // `bricks` is used as an index below, which needs a real entry.
    ASSERT_NE(bricks, scripts.end());
    const auto& categories = oslScripts->categories;
    set(3716, Int32(std::ranges::find(categories, String("pattern")) - categories.begin()));
    const std::vector<Int32> shown = choicesOf(node, 3717);
    // The menu offers just the scripts of the chosen category, so their number must match those
    // whose path begins with "pattern/".
    EXPECT_EQ(shown.size(), std::size_t(std::ranges::count_if(
                                scripts, [](const String& script) { return script.StartsWith("pattern/"); })));
    set(3717, Int32(bricks - scripts.begin()));
    EXPECT_TRUE(shows(node, 3300));
    const String loaded = code();
    EXPECT_TRUE(loaded.Contains("shader"));

    // An entry without a file behind it. Growing the list may move its storage, so `bricks` must
    // not be used from here on.
    scripts.push_back("pattern/gone.osl");
    set(3717, Int32(scripts.size()) - 1);
    bench::settle();
    // A script that cannot be read leaves the former code standing.
    EXPECT_EQ(code(), loaded);
}

TEST_F(OslTexture, ConvertsItsCodeInOneUndoStep) {
    // The tab is there on purpose: the converted code must have four spaces in its place.
    const String glsl = "vec3 color(vec3 p) {\n\tout = 0.5;\n}";
    set(1901, glsl);
    press(node, 3710);
    EXPECT_TRUE(code().Contains("shader oslTexture("));
    EXPECT_TRUE(code().Contains("\n    out = 0.5;"));
    // Wrapping and reindenting the code count as one step for the user.
    document->DoUndo();
    EXPECT_EQ(code(), glsl);
}

// Errors are those of the code that stands there.
TEST_F(OslTexture, ConvertedCodeLosesItsFormerErrors) {
    enum : Int32 { codeText = 1001, compile = 1003, messages = 1005, convert = 1012 };
    constexpr Int32 kShapeFromGlsl = 4124;
    const String glsl = "shader s(output color out = 0) { vec3 a = 0; out = a; }";
    press(node, 3715);
    GeDialog* editor = bench::findWindow(oslEditorWindow);
    ASSERT_TRUE(editor);
    const auto shown = [&] {
        String text;
        editor->GetString(messages, text);
        return text;
    };
    // GLSL types inside an OSL shader do not compile, which provides the errors that the
    // conversion must clear.
    bench::type(*editor, codeText, glsl);
    bench::settle();
    EXPECT_TRUE(shown().Contains("error")) << shown().ToUtf8();
    bench::press(*editor, convert);
    EventAdd();
    bench::settle();
    EXPECT_EQ(shown(), String());
    // The text stays as it was typed, so nothing but the conversion itself can have cleared the
    // errors.
    EXPECT_EQ(code(), glsl);
    bench::press(*editor, compile);
    bench::settle();
    EXPECT_TRUE(shown().Contains("Compilation OK")) << shown().ToUtf8();

    BaseList2D* shape = BaseList2D::Alloc(pluginId::GeodexObject);
    document->InsertObject(static_cast<BaseObject*>(shape));
    shape->SetParameter(DescID(oslSlot::code), String("float DE(vec3 p) { return length(p) - 1; }"));
    // The request is written straight into the container, and describing the shape below is what
    // carries it out.
    shape->GetDataInstance()->SetInt32(oslSlot::compileRequest, oslRequest::compile);
    AttributeView({shape}).describe();
    EXPECT_TRUE(getPrmString(shape, oslSlot::messages).Contains("error"));
    press(shape, kShapeFromGlsl);
    // The shape has a button of its own for this, and it must clear the messages just as the
    // editor does.
    EXPECT_EQ(getPrmString(shape, oslSlot::messages), String());
}

TEST_F(OslTexture, AShapeFromAnotherScriptBeginsWithItsValues) {
    const String path = home.path + "/ball.osl";
    std::ofstream(path.ToUtf8()) << "#include <lumora-oslintrin.h>\n"
                                    "shader s(float radius = 3, output _sdf out = _SDFDEF) { out.dist = radius; }";
    BaseList2D* shape = BaseList2D::Alloc(pluginId::GeodexObject);
    document->InsertObject(static_cast<BaseObject*>(shape));
    const auto radius = [&] {
        AttributeView({shape}).describe();
        return getPrmFloat(shape, oslSlot::floats, 0);
    };
    EXPECT_EQ(radius(), 1);
    // A value other than either default, 1 and 3, so the last check can tell where its number
    // comes from.
    shape->SetParameter(DescID(oslSlot::floats), 7.0);
    shape->SetParameter(DescID(oslSlot::file), Filename(path));
    shape->SetParameter(DescID(oslSlot::fileMode), true);
    // 3 is the default in the new script. Keeping 7 would carry a value over from an input of
    // another script.
    EXPECT_EQ(radius(), 3);
}

TEST_F(OslTexture, TypingIsUndoneInSteps) {
    press(node, 3715);
    GeDialog* editor = bench::findWindow(oslEditorWindow);
    ASSERT_TRUE(editor);
    // The clock stands still while this lives, so time passes only through advanceClock and the
    // steps do not depend on the speed of the machine.
    const ClockHold hold;
    const String first = "shader s(output color out = 0) { out = 1; }", second = first + "\n\n// broken\nx";
    bench::type(*editor, 1001, first);
    bench::settle();
    // The pause separates the two entries; without it they could count as one stretch of typing.
    advanceClock(5000);
    bench::type(*editor, 1001, second);
    bench::settle();
    // The second text does not compile, but it is stored and undone like any other.
    EXPECT_EQ(code(), second);
    document->DoUndo();
    bench::settle();
    EXPECT_EQ(code(), first);
    // The open editor must follow the undo, or its old text could be written back over the node.
    EXPECT_EQ(bench::look(*editor, 1001).value.GetString(), first);
    bench::type(*editor, 1001, second); // at once, and a step of its own all the same
    bench::settle();
    document->DoUndo();
    bench::settle();
    EXPECT_EQ(code(), first);
    // The first entry is a step too, so this undo leads back to the empty script.
    document->DoUndo();
    EXPECT_EQ(code(), String());
}

TEST_F(OslTexture, IsWrittenInTheCodeEditor) {
    press(node, 3715);
    GeDialog* editor = bench::findWindow(oslEditorWindow);
    ASSERT_TRUE(editor);
    EXPECT_TRUE(bench::type(*editor, 1001, "shader s(float size = 3, output color out = 0) { out = size; }"));
    bench::settle();
    EXPECT_TRUE(code().Contains("float size"));
    // The message may stand in the field's text or in its value, so either one will do.
    EXPECT_TRUE(bench::look(*editor, 1005).text.Contains("Compilation OK") ||
                bench::look(*editor, 1005).value.GetString().Contains("Compilation OK"));

    // Another node's messages stay out.
    BaseList2D* other = make(pluginId::OslTexture);
    AttributeView({other}).edit(DescID(1901), "shader s(output color out = 0) { out = nobody; }");
    press(other, 3709);
    // The other node failed to compile and has no earlier inputs to keep, so its slots stay
    // hidden.
    EXPECT_FALSE(shows(other, 3300));
    EXPECT_TRUE(getPrmString(other, 1903).Contains("nobody"));
    EXPECT_FALSE(bench::look(*editor, 1005).value.GetString().Contains("nobody"));

    // The link box takes only nodes that hold a script. Once `other` is accepted, the editor shows
    // its code, and the edits below go to that node.
    EXPECT_FALSE(bench::dropOnLinkBox(*editor, 1002, make(pluginId::ImageTexture)));
    EXPECT_TRUE(bench::dropOnLinkBox(*editor, 1002, other));
    EXPECT_TRUE(bench::look(*editor, 1001).value.GetString().Contains("nobody"));
    EXPECT_TRUE(bench::type(*editor, 1008, "nobody"));
    EXPECT_TRUE(bench::type(*editor, 1009, "1"));
    // Replaces "nobody" with "1", which turns the broken line into "out = 1;".
    EXPECT_TRUE(bench::press(*editor, 1010));
    EXPECT_TRUE(bench::press(*editor, 1003));
    EXPECT_TRUE(getPrmString(other, 1901).Contains("out = 1;"));

    for (const char* name : {"/mine.osl", "/no/such/folder/mine.osl"}) { // who cannot save is told
        const Filename file(home.path + name);
        answerFile(file);
        EXPECT_TRUE(bench::press(*editor, 1007));
        // The file must exist exactly when no message was shown, so one line covers both the save
        // that works and the one into a folder that does not exist.
        EXPECT_EQ(GeFExist(file), askedQuestions().back().kind != Question::message) << name;
    }
    EXPECT_TRUE(bench::closeWindow(*editor));
    bench::settle();
    EXPECT_FALSE(bench::findWindow(oslEditorWindow));
}
