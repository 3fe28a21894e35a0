// When and how the host calls what a plug-in registers.
#include "tests/samplePlugin/plugin.h"
#include "tests/support/host.h"

using Calls = std::vector<std::string>;

namespace {

// Loads the sample plug-in before each test. The sample logs every call it notes, and a test reads
// the log with sample::takeCalls. An unfiltered read also empties the log, so each expected list
// holds just what happened since the last read.
class PluginTest : public HostTest {
protected:
    // The second argument contains a space, which shows whether the host keeps arguments whole:
    // "two words" must arrive as one entry and not as two.
    PluginTest() : HostTest({.arguments = {"-first", "two words"}}) {}
    void SetUp() override { load("sample"); }

    // A document that is open and has come to rest.
    BaseDocument* openDocument() {
        BaseDocument* document = BaseDocument::Alloc();
        // From here on the document belongs to the host's list, so the tests do not free it.
        InsertDocument(document);
        SetActiveDocument(document);
        // Settling must come before the log is emptied. Otherwise calls that opening the document
        // left pending would turn up in the caller's first expected list.
        bench::settle();
        sample::takeCalls();
        return document;
    }
};

} // namespace

TEST_F(PluginTest, StartAndEndComeInOrder) {
    // Two messages arrive before PluginStart and three after it. The filter leaves out whatever
    // else the sample noted while it was loading.
    EXPECT_EQ(sample::takeCalls("Plugin"),
              (Calls{"PluginMessage 0", "PluginMessage 1", "PluginStart", "PluginMessage 1000", "PluginMessage 1001188",
                     "PluginMessage 1002"}));
    // The sample notes each argument by itself and then the whole line joined with spaces, hence
    // three entries for two arguments.
    EXPECT_EQ(sample::commandLine, (Calls{"-first", "two words", "-first two words"}));

    const Calls kinds = {"command", "message",    "scene hook", "object",     "tag",    "material",
                         "shader",  "video post", "library",    "custom GUI", "library"};
    // This has to stop the test when the counts differ, because the loop below indexes
    // registrations() up to kinds.size().
    ASSERT_EQ(registrations().size(), kinds.size());
    for (std::size_t i = 0; i < kinds.size(); ++i) EXPECT_EQ(registrations()[i].kind, kinds[i]);

    // The session is ended by hand so that its calls can still be read. The registered data
    // objects go after PluginEnd and in reverse order of registration: the custom GUI, then the
    // message plug-in, then the command.
    session.End();
    EXPECT_EQ(sample::takeCalls(), (Calls{"PluginMessage 1001084", "PluginMessage 1001", "PluginEnd",
                                          "guiData.destructor", "message.destructor", "command.destructor"}));
}

// Uses HostTest directly, because the SetUp of PluginTest would load the sample before refuseStart
// could be set.
TEST_F(HostTest, PluginThatRefusesToStartGetsItsEnd) {
    sample::refuseStart = true;
    String error;
    EXPECT_FALSE(session.LoadPlugin(Filename(kPlugins + "sample"), error));
    EXPECT_TRUE(error.Contains("refused to start"));
    session.End();
    // The count rules out both a missing PluginEnd and a second one, whether the call comes at the
    // refusal or at the end of the session.
    EXPECT_EQ(sample::takeCalls("PluginEnd").size(), 1u);

    // The home folder exists but has no plug-in in it, while "/none" below does not exist at all.
    // The two cases must give different messages.
    EXPECT_FALSE(session.LoadPlugin(Filename(home.path), error));
    EXPECT_TRUE(error.Contains("holds no plug-in"));
    EXPECT_FALSE(session.LoadPlugin(Filename(home.path + "/none"), error));
    EXPECT_TRUE(error.Contains("no plug-in folder"));
}

TEST_F(PluginTest, IdsAreTakenOnce) {
    // The plus turns the lambda into a plain function pointer, which works because it captures
    // nothing. Returning null does no harm here, as both registrations that use it are refused.
    const auto alloc = +[]() -> NodeData* { return nullptr; };
    // The sample took this number when SetUp loaded it, so a second registration under it must
    // fail.
    EXPECT_FALSE(RegisterShaderPlugin(sample::shaderId, "Again", 0, alloc, "", 0));
    refuseRegistration(sample::refusedId);
    EXPECT_FALSE(RegisterShaderPlugin(sample::refusedId, "Refused", 0, alloc, "", 0));
    auto owned = std::make_unique<CommandData>(); // stays with the plug-in
    // A refused registration leaves the object with the caller. That is why get() is passed and
    // not release(): if the host took the object despite the refusal, it would be deleted twice.
    EXPECT_FALSE(RegisterCommand(sample::commandId, "Again", 0, nullptr, "", owned.get()));
}

TEST_F(PluginTest, LibrariesAreFoundByNumber) {
    // CheckLib hands back a general library pointer. The cast holds because the sample registered
    // its own Library under this number, and the size check below confirms that both sides mean
    // the same structure.
    const auto* library = static_cast<sample::Library*>(CheckLib(sample::libraryId));
    ASSERT_TRUE(library);
    EXPECT_EQ(library->version, 12);
    EXPECT_EQ(library->size, Int32(sizeof(sample::Library)));
    EXPECT_EQ(library->twice(21), 42);
    // Asking for a library that nobody registered gives null and no error, so callers have to test
    // the pointer.
    EXPECT_FALSE(CheckLib(hostLibrary::fumeLibrary));
}

TEST_F(PluginTest, EveryKindOfNodeLivesTheSameWay) {
    const struct {
        Int32 type;
        const char* kind;
        const char* name;
    } kinds[] = {{sample::objectId, "object", "Sample object"},
                 {sample::tagId, "tag", "Sample tag"},
                 {sample::materialId, "material", "Sample material"},
                 {sample::shaderId, "shader", "Sample shader"},
                 {sample::videoPostId, "videoPost", "Sample video post"}};
    // The kind is also the prefix of the log entries. For the video post it is therefore written
    // "videoPost", unlike the "video post" in the list of registrations.
    for (const auto& each : kinds) {
        SCOPED_TRACE(each.kind);
        const std::string kind = each.kind;
        sample::takeCalls();
        BaseList2D* node = BaseList2D::Alloc(each.type);
        ASSERT_TRUE(node);
        EXPECT_EQ(node->GetName(), each.name);
        EXPECT_EQ(sample::takeCalls(), Calls{kind + ".Init"});

        // The source's values replace those of Init before CopyTo.
        node->GetDataInstance()->SetInt32(sample::value, 11);
        // The copy is a node of its own and gets its own Init first. CopyTo then logs 11, the
        // value set above, and not what Init wrote.
        BaseList2D* copy = node->GetClone();
        EXPECT_EQ(sample::takeCalls(), (Calls{kind + ".Init", kind + ".CopyTo 11"}));

        GeData value;
        // Access by parameter goes through the class, so both calls are logged, with 1000 as the
        // number of sample::value. The write through GetDataInstance above left no such entry.
        EXPECT_TRUE(copy->SetParameter(sample::value, Int32(12)));
        EXPECT_TRUE(copy->GetParameter(sample::value, value));
        EXPECT_EQ(value.GetInt32(), 12);
        EXPECT_EQ(sample::takeCalls(), (Calls{kind + ".SetDParameter 1000 12", kind + ".GetDParameter 1000"}));

        // Copy and source are freed separately. Each free calls Free on the class and then
        // destroys it, so the same pair appears twice in the log.
        BaseList2D::Free(copy);
        BaseList2D::Free(node);
        EXPECT_EQ(sample::takeCalls(),
                  (Calls{kind + ".Free", kind + ".destructor", kind + ".Free", kind + ".destructor"}));
    }
}

TEST_F(PluginTest, AClosedDocumentIsGoneThoughItsOwnUndoStepsHoldIt) {
    BaseDocument* document = openDocument();
    document->InsertObject(BaseObject::Alloc(sample::objectId));
    document->StartUndo();
    // The undo step records the document itself, so the document's own undo list refers back to
    // its owner. Closing must release everything in spite of this circle.
    document->AddUndo(undo::UNDOTYPE_CHANGE, document);
    document->EndUndo();
    sample::takeCalls();
    CloseDocument(document);
    // The log is read without settling first: the object in the document has to be gone when
    // CloseDocument returns, not some turns later.
    EXPECT_EQ(sample::takeCalls("object."), (Calls{"object.Free", "object.destructor"}));
}

TEST_F(PluginTest, AnEditReachesTheClassInOrder) {
    BaseDocument* document = openDocument();
    BaseObject* object = BaseObject::Alloc(sample::objectId);
    document->InsertObject(object);
    bench::settle();
    sample::takeCalls();

    AttributeView view({object});
    // One edit writes the value through the class, reads it back and then sends three messages.
    // The order is part of the test, since a plug-in may expect the new value to be in place when
    // the first message arrives.
    EXPECT_TRUE(view.edit(DescID(sample::value, dataType::typeInt32), Int32(3)));
    EXPECT_EQ(sample::takeCalls("object."), (Calls{"object.SetDParameter 1000 3", "object.GetDParameter 1000",
                                                   "object.Message 5", "object.Message 19", "object.Message 7"}));
    // A button has no value to store, so pressing it sends a single message and no SetDParameter.
    view.press(DescID(sample::button, dataType::typeButton));
    EXPECT_EQ(sample::takeCalls("object."), Calls{"object.Message 18"});
}

TEST_F(PluginTest, ATurnAfterAChangeEvaluatesThenTellsThenDraws) {
    BaseDocument* document = openDocument();
    BaseObject* object = BaseObject::Alloc(sample::objectId);
    document->InsertObject(object);
    object->MakeTag(sample::tagId);
    sample::takeCalls();
    // EventAdd just asks for a turn. The log must still be empty right after it, and the work is
    // done when the program settles.
    EventAdd();
    EXPECT_TRUE(sample::takeCalls().empty()); // never inside the call
    bench::settle();
    // The tag runs before the object that carries it, and the object builds its virtual objects
    // after its own Execute. Hooks and message plug-ins hear of the change once the scene is
    // evaluated, and drawing comes last, when the results are there to be shown.
    EXPECT_EQ(
        sample::takeCalls(),
        (Calls{"object.Message 1001090", "object.Message 1028476", "object.AddToExecution",
               "tag.Execute on Sample object", "object.Execute 5000", "object.GetVirtualObjects", "hook.Message 7",
               "message.CoreMessage 1685218156", "message.CoreMessage 604", "message.CoreMessage 112008", "hook.Draw 1",
               "hook.Draw 4", "hook.Draw 8", "object.Draw 0", "object.Draw 2", "object.Draw 3"}));

    // BaseTime(3, 25) is 3/25 of a second. A change of time puts another core message first than
    // the plain change above did. Just the first entry is compared, so the rest of the turn may
    // vary.
    document->SetTime(BaseTime(3, 25));
    bench::settle();
    const Calls calls = sample::takeCalls("message.");
    ASSERT_FALSE(calls.empty());
    EXPECT_EQ(calls.front(), "message.CoreMessage 1952671847");
}

TEST_F(PluginTest, InputOverAViewReachesHooksAndHandles) {
    BaseDocument* document = openDocument();
    BaseObject* object = BaseObject::Alloc(sample::objectId);
    document->InsertObject(object);
    sample::takeCalls();
    BaseContainer input;
    input.SetFloat(inputEntry::BFM_INPUT_X, 40);
    input.SetFloat(inputEntry::BFM_INPUT_Y, 30);
    for (ViewInput kind : {ViewInput::pointer, ViewInput::mouse, ViewInput::keyboard})
        EXPECT_FALSE(sendViewInput(document, kind, input));
    EXPECT_EQ(sample::takeCalls(), (Calls{"hook.GetCursorInfo 40 30", "hook.MouseInput", "hook.KeyboardInput"}));

    // The handle's own direction comes back with the point.
    EXPECT_TRUE(dragHandle(object, 0, Vector(5, 0, 0)));
    EXPECT_EQ(sample::takeCalls("object.SetHandle"), Calls{"object.SetHandle 0 5 1"});
    EXPECT_FALSE(dragHandle(object, 1, Vector()));
}

TEST_F(PluginTest, ShadersAndVideoPostsArePreparedAndReleased) {
    BaseDocument* document = openDocument();
    const AutoFree<BaseShader> shader(BaseShader::Alloc(sample::shaderId));
    sample::takeCalls();
    // InitRender and FreeRender enclose the sampling. The sample does not log Sample itself, so
    // the list below holds just these two calls, while the colour proves that sampling took place.
    EXPECT_EQ(shader->InitRender(InitRenderStruct(document)), renderResult::ok);
    EXPECT_EQ(shader->Sample(ChannelData()), Vector(0.25, 0.5, 1));
    shader->FreeRender();
    EXPECT_EQ(sample::takeCalls(), (Calls{"shader.InitRender", "shader.FreeRender"}));

    RenderData* settings = RenderData::Alloc();
    document->InsertRenderData(settings);
    document->SetActiveRenderData(settings);
    settings->InsertVideoPost(BaseVideoPost::Alloc(sample::videoPostId));
    sample::takeCalls();
    ASSERT_TRUE(startPictureViewerRender(document));
    // The render goes on after startPictureViewerRender returns, so the log is complete only when
    // the viewer is no longer busy.
    EXPECT_TRUE(bench::waitUntil([] { return !pictureViewerBusy(); }));
    Calls calls = sample::takeCalls("videoPost.");
    // Keeps the entries that contain "Allocate" or "Execute". The other calls of the video post
    // are not what this test is about.
    std::erase_if(calls, [](const std::string& call) {
        return call.find("Allocate") == std::string::npos && call.find("Execute") == std::string::npos;
    });
    // The stages nest: 1 opens before 2 and 2 before 5, and they close in the reverse order.
    EXPECT_EQ(calls, (Calls{"videoPost.AllocateBuffers", "videoPost.Execute 1 opens", "videoPost.Execute 2 opens",
                            "videoPost.Execute 5 opens", "videoPost.Execute 5 closes", "videoPost.Execute 2 closes",
                            "videoPost.Execute 1 closes"}));
}

TEST_F(PluginTest, CommandsAskForTheirStateFirst) {
    openDocument();
    CallCommand(sample::commandId);
    EXPECT_EQ(sample::takeCalls(), (Calls{"command.GetState", "command.Execute"}));
    EXPECT_TRUE(bench::restoreWindow(sample::commandId, {11998}));
    EXPECT_EQ(sample::takeCalls(), Calls{"command.RestoreLayout 11998"});
    CallCommand(123456); // nobody's
    // A command number that nobody registered is still written down, so it counts beside the
    // sample command. Restoring the window is not counted as a call.
    EXPECT_EQ(calledCommands().size(), 2u);
}

TEST_F(PluginTest, ObjectsAreMadeByTheirNumber) {
    BaseDocument* document = openDocument();
    // The number of an object plug-in also works as a command, which makes the object, inserts it
    // and selects it.
    CallCommand(sample::objectId);
    ASSERT_TRUE(document->GetActiveObject());
    EXPECT_EQ(document->GetActiveObject()->GetType(), sample::objectId);
    EXPECT_EQ(sample::takeCalls("object.Message"), Calls{"object.Message 22"});
    CallCommand(hostCommand::deleteObjects);
    EXPECT_FALSE(document->GetFirstObject());
    // The host's delete command must record its own undo step, since the test opens none and yet a
    // single undo brings the object back.
    EXPECT_TRUE(document->DoUndo());
    EXPECT_TRUE(document->GetFirstObject());
}

TEST_F(PluginTest, NewCamerasShowWhatTheViewShows) {
    BaseDocument* document = openDocument();
    BaseObject* view = document->GetRenderBaseDraw()->GetEditorCamera();
    // Set on the view's camera before the command runs, so that the 85 found in the new camera can
    // be traced to the view.
    view->SetParameter(cameraParam::focalLength, 85.0);
    CallCommand(hostCommand::createCamera);
    BaseObject* camera = document->GetActiveObject();
    ASSERT_TRUE(camera);
    EXPECT_EQ(camera->GetMg().off, view->GetMg().off);
    EXPECT_EQ(camera->GetMg().v3, view->GetMg().v3);
    EXPECT_EQ(camera->GetDataInstance()->GetFloat(cameraParam::focalLength), 85.0);
}

// ---- Messages and timers

TEST_F(PluginTest, EventsComeLaterAndInOrder) {
    openDocument();
    SpecialEventAdd(18010, 1, 2);
    // The second event is sent from another thread. Joining that thread at once fixes the order,
    // 18010 before 18011, and leaves both waiting in the queue.
    std::thread([] { SpecialEventAdd(18011, 3); }).join();
    EXPECT_TRUE(sample::takeCalls().empty());
    // SendCoreMessage delivers within the call and so overtakes the two queued events, which
    // arrive at the next settling. An argument left out is logged as 0.
    SendCoreMessage(18025);
    EXPECT_EQ(sample::takeCalls(), Calls{"message.CoreMessage 18025"});
    bench::settle();
    EXPECT_EQ(sample::takeCalls(), (Calls{"message.CoreMessage 18010 1 2", "message.CoreMessage 18011 3 0"}));

    BaseContainer data;
    // The answer is false because no plug-in claimed the message, though the sample did receive
    // it.
    EXPECT_FALSE(BroadcastPluginMessage(pluginMessage::moduleBroadcast, &data));
    EXPECT_EQ(sample::takeCalls(), Calls{"PluginMessage 1029499"});
}

TEST_F(PluginTest, TheTimerTicksWithoutWaiting) {
    openDocument();
    bench::runFor(2600);
    // Five ticks in a run of 2600 fit one tick every 500: at 500, 1000, 1500, 2000 and 2500. The
    // extra 100 keeps the last tick clear of the end.
    EXPECT_EQ(sample::takeCalls("message.CoreMessage 0").size(), 5u);
}

TEST_F(PluginTest, AMessageReachesAllNodesAndHooks) {
    BaseDocument* document = openDocument();
    BaseObject* object = BaseObject::Alloc(sample::objectId);
    document->InsertObject(object);
    // The shader hangs on the object and not directly on the document, so the message has to go
    // down through the nodes to reach it.
    object->InsertShader(BaseShader::Alloc(sample::shaderId));
    document->InsertMaterial(BaseMaterial::Alloc(sample::materialId));
    sample::takeCalls();
    BaseContainer data;
    MultiMessage(document, nodeMessage::documentCloned, &data);
    Calls calls = sample::takeCalls();
    // Sorted because the test demands that each receiver is reached exactly once, not in which
    // order.
    std::sort(calls.begin(), calls.end());
    EXPECT_EQ(calls, (Calls{"hook.Message 11", "material.Message 11", "object.Message 11", "shader.Message 11"}));
}

// ---- Custom GUIs

TEST_F(PluginTest, ACustomGuiRunsAsADialogInADialog) {
    // Holds the custom GUI as gadget 9 and writes down each action it reports, so the test can
    // tell a user's change from one made by code.
    class Window : public GeDialog {
    public:
        Bool CreateLayout() override {
            BaseContainer settings;
            // Settings travel in this container to the GUI's constructor, which logs the 50. The
            // same maximum limits the value typed in later.
            settings.SetFloat(sliderSetting::sliderMax, 50);
            return AddCustomGui(9, sample::guiId, "Amount", layoutFlag::fillWidth, 0, 0, settings) != nullptr;
        }
        Bool Command(Int32 id, const BaseContainer& message) override {
            actions.push_back(id);
            value = message.GetFloat(actionEntry::BFM_ACTION_VALUE);
            return true;
        }
        std::vector<Int32> actions;
        Float value = 0;
    } window;

    sample::takeCalls();
    ASSERT_TRUE(window.Open(dialogType::DLG_TYPE_ASYNC, 1, 0, 0));
    EXPECT_EQ(sample::takeCalls(), (Calls{"gui.constructor 50", "gui.CreateLayout", "gui.InitValues"}));
    EXPECT_TRUE(window.SetInt32(9, 4, 0, 10)); // the range is the GUI's own affair
    EXPECT_EQ(sample::takeCalls(), Calls{"gui.SetData 19 4"});
    // Setting a value from code must not come back as a Command, or a dialog that sets values in
    // its own Command would call itself.
    EXPECT_TRUE(window.actions.empty());

    auto* gui = dynamic_cast<SubDialog*>(window.FindCustomGui(9, sample::guiId));
    ASSERT_TRUE(gui);
    // 80 is above the maximum of 50, so 50 is stored and reported. The window sees its own gadget
    // number 9 and not the number of the knob inside the GUI.
    EXPECT_TRUE(bench::enter(*gui, sample::knob, 80.0)); // held in the range
    EXPECT_EQ(window.actions, std::vector<Int32>{9});
    EXPECT_EQ(window.value, 50);
    Float shown = 0;
    EXPECT_TRUE(window.GetFloat(9, shown));
    EXPECT_EQ(shown, 50);
    sample::takeCalls();
    window.Close();
    EXPECT_EQ(sample::takeCalls(), Calls{"gui.destructor"});
}

TEST_F(PluginTest, TheAttributeViewInAWindowEditsAllShownNodes) {
    BaseDocument* document = openDocument();
    BaseObject *first = BaseObject::Alloc(sample::objectId), *second = BaseObject::Alloc(sample::objectId);
    document->InsertObject(first);
    document->InsertObject(second);
    class Panel : public GeDialog {
    public:
        Bool CreateLayout() override {
            return AddCustomGui(1, customGui::CUSTOMGUI_DESCRIPTION, "", layoutFlag::fillBoth, 260, 80,
                                BaseContainer());
        }
    } window;
    ASSERT_TRUE(window.Open(dialogType::DLG_TYPE_ASYNC, 1, 0, 0));
    auto& view = *window.FindCustomGui<DescriptionGui>(1, customGui::CUSTOMGUI_DESCRIPTION);
    AtomArray nodes;
    nodes.Append(first);
    nodes.Append(second);
    view.ShowNodes(nodes);
    // Saves a picture for a person to look at when KEEP_PICTURES names a folder. Without it the
    // test runs the same.
    if (const char* keep = std::getenv("KEEP_PICTURES")) bench::savePicture(window, std::string(keep) + "/view.png");

    const AttributeView both({first, second});
    // The first object keeps the value it was made with, so the two now differ and the view has to
    // report several values.
    second->SetParameter(sample::value, 4);
    EXPECT_TRUE(both.hasSeveral(DescID(sample::value)));
    // One entry in the view writes 21 to both objects. They are then checked through their
    // containers, without relying on the view itself.
    EXPECT_TRUE(bench::enter(view, sample::value, 21));
    EXPECT_FALSE(both.hasSeveral(DescID(sample::value)));
    for (const BaseObject* object : {first, second}) EXPECT_EQ(object->GetDataInstance()->GetInt32(sample::value), 21);
    EXPECT_FALSE(bench::press(view, sample::button)); // greyed by the class
    // The node is freed while the view still shows it. After settling, the view must have dropped
    // it and go on working with the first.
    BaseObject::Free(second);
    bench::settle();
    view.GetShown(nodes);
    // The array still had its entries from ShowNodes, so a count of 1 also shows that GetShown
    // replaces the contents and does not append.
    EXPECT_EQ(nodes.GetCount(), 1);
    EXPECT_EQ(bench::look(view, sample::value).value.GetInt32(), 21);
}
