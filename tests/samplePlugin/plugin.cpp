/*
 * Registers sample plug-ins of many kinds with the host and keeps a list of the calls they
 * receive, so that tests can compare which calls came and in what order. PluginStart hands the
 * host the Alloc functions and objects; the overrides then add a text through note(), and
 * takeCalls() hands the list out and empties it. One mutex guards that list. refuseStart has to be
 * set before the start to have an effect. If the command line begins with "-live", PluginMessage
 * also passes module broadcasts to a small imitation of a live render.
 */
#include "tests/samplePlugin/plugin.h"

#include <cstdlib>
#include <mutex>

namespace sample {

namespace {

// Guards calls and nothing else. It cannot be locked twice by one thread, so note() must not be
// called while it is held.
std::mutex mutex;
std::vector<std::string> calls;

void note(const std::string& call) {
    std::lock_guard lock(mutex);
    calls.push_back(call);
}

// The space in front lets numbers be chained behind a name: "object.Draw" + text(2) gives
// "object.Draw 2".
std::string text(Int32 number) {
    return " " + std::to_string(number);
}

// The operations that every node class has.
template <class Base>
class Noted : public Base {
public:
    explicit Noted(const char* kind) : kind(kind) {}
    // The text can still use kind here, since members are destroyed after the body of the
    // destructor.
    ~Noted() override { note(kind + ".destructor"); }

    // The 7 is a mark: later operations write down the value they find, which shows what the
    // container held at that moment.
    Bool Init(BaseList2D* node) override {
        note(kind + ".Init" + (node->GetDocument() ? " in a document" : ""));
        node->GetDataInstance()->SetInt32(value, 7);
        return true;
    }
    void Free(BaseList2D*) override { note(kind + ".Free"); }
    // -1 means that the parameter is absent from the container.
    Bool Read(BaseList2D* node, HyperFile*, Int32) override {
        note(kind + ".Read" + text(node->GetDataInstance()->GetInt32(value, -1)));
        return true;
    }
    // The value comes from the target, so a source set to 9 and the text "object.CopyTo 9" show
    // that the settings were there before this call. The cast requires the destination to be of
    // the same class. The copy fails if source and target are one node.
    Bool CopyTo(NodeData* destination, BaseList2D* source, BaseList2D* target, Int32, AliasTrans*) override {
        note(kind + ".CopyTo" + text(target->GetDataInstance()->GetInt32(value, -1)));
        static_cast<Noted*>(destination)->carried = carried;
        return source != target;
    }
    Bool Message(BaseList2D* node, Int32 type, void* data) override {
        note(kind + ".Message" + text(type) + (data ? "" : " without data"));
        return Base::Message(node, type, data);
    }
    // The two parameters are described in code, as the plug-ins are registered with an empty
    // description name. The flag tells the host that the description has been filled.
    Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags) override {
        note(kind + ".GetDDescription");
        BaseContainer number = GetCustomDataTypeDefault(dataType::typeInt32);
        number.SetString(descKey::name, "Value");
        description->SetParameter(DescID(value, dataType::typeInt32), number, DescID());
        BaseContainer press = GetCustomDataTypeDefault(dataType::typeButton);
        press.SetString(descKey::name, "Press");
        description->SetParameter(DescID(button, dataType::typeButton), press, DescID());
        flags |= parameterFlag::DESCFLAGS_DESC_LOADED;
        return Base::GetDDescription(node, description, flags);
    }
    Bool GetDParameter(BaseList2D* node, const DescID& id, GeData& result, Int32& flags) override {
        note(kind + ".GetDParameter" + text(id.GetId()));
        return Base::GetDParameter(node, id, result, flags);
    }
    // The given value is written as a whole number behind the id, as in "tag.SetDParameter 1000
    // 5".
    Bool SetDParameter(BaseList2D* node, const DescID& id, const GeData& given, Int32& flags) override {
        note(kind + ".SetDParameter" + text(id.GetId()) + text(given.GetInt32()));
        return Base::SetDParameter(node, id, given, flags);
    }
    // The button is always disabled, without asking the base class; for other parameters the base
    // class decides.
    Bool GetDEnabling(BaseList2D* node, const DescID& id, const GeData& present, Int32 flags,
                      const BaseContainer* element) override {
        note(kind + ".GetDEnabling" + text(id.GetId()));
        return id.GetId() != button && Base::GetDEnabling(node, id, present, flags, element);
    }

    Int32 carried = 0; // goes along with copies

protected:
    const std::string kind;
};

class Object : public Noted<ObjectData> {
public:
    Object() : Noted("object") {}
    static NodeData* Alloc() { return new Object; }

    // The object enters itself in the list with the generator priority; Execute writes down the
    // priority that it is called with.
    Bool AddToExecution(BaseObject* object, PriorityList* list) override {
        note("object.AddToExecution");
        list->Add(object, executionPriority::generatorPriority);
        return true;
    }
    Int32 Execute(BaseObject*, BaseDocument*, BaseThread*, Int32 priority, Int32) override {
        note("object.Execute" + text(priority));
        return 0;
    }
    // An existing cache is handed back, which tells the host that nothing has changed. Only
    // without one is a new null object made, which then belongs to the host.
    BaseObject* GetVirtualObjects(BaseObject* object, HierarchyHelp*) override {
        note("object.GetVirtualObjects");
        if (BaseObject* cache = object->GetCache()) return cache;
        return BaseObject::Alloc(objectType::null);
    }
    Int32 Draw(BaseObject*, Int32 pass, BaseDraw*, BaseDrawHelp*) override {
        note("object.Draw" + text(pass));
        return drawResult::done;
    }
    Int32 GetHandleCount(BaseObject*) override { return 1; }
    void GetHandle(BaseObject*, Int32, HandleInfo& info) override { info.direction = Vector(1, 0, 0); }
    // Coordinates are cut to whole numbers. The direction comes from GetHandle, so a drag to x =
    // 5.9 gives "object.SetHandle 0 5 1", and the last 1 shows that the same info came back.
    void SetHandle(BaseObject*, Int32 index, const Vector& point, const HandleInfo& info) override {
        note("object.SetHandle" + text(index) + text(Int32(point.x)) + text(Int32(info.direction.x)));
    }
};

class Tag : public Noted<TagData> {
public:
    Tag() : Noted("tag") {}
    static NodeData* Alloc() { return new Tag; }

    // The name of the object shows which one the tag was executed for.
    Int32 Execute(BaseTag*, BaseDocument*, BaseObject* object, BaseThread*, Int32, Int32) override {
        note("tag.Execute on " + object->GetName().ToUtf8());
        return 0;
    }
};

class Material : public Noted<MaterialData> {
public:
    Material() : Noted("material") {}
    static NodeData* Alloc() { return new Material; }
    void CalcSurface(BaseMaterial*, VolumeData*) override { note("material.CalcSurface"); }
};

class Shader : public Noted<ShaderData> {
public:
    Shader() : Noted("shader") {}
    static NodeData* Alloc() { return new Shader; }
    Int32 InitRender(BaseShader*, const InitRenderStruct&) override {
        note("shader.InitRender");
        return 0;
    }
    // Three different values, all exact in binary, so that swapped channels show. No entry is
    // written here, so the list does not tell whether the shader was sampled.
    Vector Output(BaseShader*, ChannelData*) override { return Vector(0.25, 0.5, 1); }
    void FreeRender(BaseShader*) override { note("shader.FreeRender"); }
};

class VideoPost : public Noted<VideoPostData> {
public:
    VideoPost() : Noted("videoPost") {}
    static NodeData* Alloc() { return new VideoPost; }
    void AllocateBuffers(BaseVideoPost*, Render*, BaseDocument*) override { note("videoPost.AllocateBuffers"); }
    // The host calls at the start and at the end of a phase, and the last word keeps the two
    // apart.
    Int32 Execute(BaseVideoPost*, VideoPostStruct* call) override {
        note("videoPost.Execute" + text(call->type) + (call->open ? " opens" : " closes"));
        return renderResult::ok;
    }
};

// It does not derive from Noted, so only the operations below leave entries, without Init or Free.
class Hook : public SceneHookData {
public:
    static NodeData* Alloc() { return new Hook; }
    Bool Message(BaseList2D*, Int32 type, void* data) override {
        note("hook.Message" + text(type) + (data ? "" : " without data"));
        return true;
    }
    // The five pointers are checked together: one that is null is enough for "incomplete".
    Bool Draw(BaseList2D* node, BaseDocument* document, BaseDraw* view, BaseDrawHelp* help, BaseThread* thread,
              Int32 passes) override {
        note("hook.Draw" + text(passes) + (node && document && view && help && thread ? "" : " incomplete"));
        return true;
    }
    // False says that the input was not used, so the host goes on with it as usual.
    Bool MouseInput(BaseList2D*, BaseDocument*, BaseDraw*, EditorWindow*, const BaseContainer&) override {
        note("hook.MouseInput");
        return false;
    }
    Bool KeyboardInput(BaseList2D*, BaseDocument*, BaseDraw*, EditorWindow*, const BaseContainer&) override {
        note("hook.KeyboardInput");
        return false;
    }
    Bool GetCursorInfo(BaseList2D*, BaseDocument*, BaseDraw*, Float x, Float y, BaseContainer&) override {
        note("hook.GetCursorInfo" + text(Int32(x)) + text(Int32(y)));
        return false;
    }
};

class Window : public GeDialog {
public:
    Bool CreateLayout() override {
        SetTitle("Sample window");
        BeginSubMenu("File");
        AddMenuCommand(commandId);
        EndSubMenu();
        AddCheckBox(knob, layoutFlag::fillWidth, 120, 0, "Sample switch");
        AddCustomGui(place, customGui::guiLinkBox, {}, layoutFlag::fillWidth, 120, 0, {});
        return true;
    }
    // A node put into the link box gives the switch its name; an empty link returns false before
    // anything is touched. Any other gadget asks for a name, and if the dialog is cancelled the
    // label stays.
    Bool Command(Int32 id, const BaseContainer& message) override {
        if (id == place) {
            const BaseList2D* node = message.GetLink(actionEntry::BFM_ACTION_VALUE, GetActiveDocument());
            return node && SetString(knob, node->GetName());
        }
        String name;
        return RenameDialog(name) && SetString(knob, name);
    }
};

class Command : public CommandData {
public:
    ~Command() override { note("command.destructor"); }
    Bool Execute(BaseDocument* document, GeDialog*) override {
        note(std::string("command.Execute") + (document ? "" : " without document"));
        return true;
    }
    Int32 GetState() override {
        note("command.GetState");
        return CommandData::GetState();
    }
    // The entry holds the first four bytes of the record as a number. A record with another subId
    // is answered with true although nothing is restored; only windowSubId reaches the window.
    Bool RestoreLayout(LayoutRecord* record) override {
        note("command.RestoreLayout" + text(*reinterpret_cast<Int32*>(record)));
        return record->subId != windowSubId || window.RestoreLayout(commandId, windowSubId, record);
    }

private:
    // Part of the command, so it lives exactly as long and can be restored whenever the command
    // exists.
    Window window;
};

class Messages : public MessageData {
public:
    ~Messages() override { note("message.destructor"); }
    // In milliseconds, so the host sends a timer message twice a second.
    Int32 GetTimer() override {
        note("message.GetTimer");
        return 500;
    }
    // Both values are written as soon as one is not zero, so 0 and 3 give " 0 3"; if both are
    // zero, only the id is there.
    Bool CoreMessage(Int32 id, const BaseContainer& message) override {
        const UInt64 first = GetCoreValue(message, 1), second = GetCoreValue(message, 2);
        note("message.CoreMessage" + text(id) + (first || second ? text(Int32(first)) + text(Int32(second)) : ""));
        return true;
    }
};

class Gui : public iCustomGui {
public:
    // The maximum is read here to show that the settings are complete at construction.
    Gui(const BaseContainer& settings, CustomGuiPlugin* plugin) : iCustomGui(settings, plugin) {
        note("gui.constructor" + text(settings.GetInt32(sliderSetting::sliderMax)));
    }
    ~Gui() override { note("gui.destructor"); }

    Bool CreateLayout() override {
        note("gui.CreateLayout");
        GroupBegin(sampleGroup, layoutFlag::fillWidth, 2);
        AddNumberField(knob, layoutFlag::alignLeft);
        GroupEnd();
        return true;
    }
    // The field shows what is stored in shown, so a value given before the layout existed is not
    // lost.
    Bool InitValues() override {
        note("gui.InitValues");
        return SetFloat(knob, shown, 0, GetSettings().GetFloat(sliderSetting::sliderMax), 0.1);
    }
    // The message to the parent carries the id of this GUI, since the parent does not know the
    // field inside. shown is set before sending, because the parent may call GetData() while it
    // handles the message.
    Bool Command(Int32 id, const BaseContainer& message) override {
        note("gui.Command" + text(id));
        shown = message.GetFloat(actionEntry::BFM_ACTION_VALUE);
        BaseContainer own(windowMessage::action);
        own.SetInt32(actionEntry::gadgetId, GetId());
        own.SetFloat(actionEntry::BFM_ACTION_VALUE, shown);
        SendParentMessage(own);
        return true;
    }
    Bool SetData(const GeData& data) override {
        note("gui.SetData" + text(data.GetType()) + text(Int32(data.GetFloat())));
        shown = data.GetFloat();
        return SetFloat(knob, shown, 0, GetSettings().GetFloat(sliderSetting::sliderMax), 0.1);
    }
    GeData GetData() override { return shown; }

private:
    Float shown = 0;
};

class GuiData : public CustomGuiData {
public:
    ~GuiData() override { note("guiData.destructor"); }
    Int32 GetId() override { return guiId; }
    iCustomGui* Alloc(const BaseContainer& settings, CustomGuiPlugin* plugin) override {
        return new Gui(settings, plugin);
    }
    // The counterpart of new in Alloc; both stay within this module, so one heap serves both.
    void Free(iCustomGui* gui) override { delete gui; }
    const char* GetResourceSym() override { return "SAMPLE_GUI"; }
    Int32 GetResourceDataType(const Int32*& types) override {
        // Static, because the host reads the list through the pointer after this function has
        // returned.
        static constexpr Int32 all[] = {dataType::typeFloat};
        types = all;
        return 1;
    }
};

// A live render as other plug-ins drive it: three images, the last one when it is finished.
class LiveRender {
public:
    // After 101, each 108 sends one image to the receiver given by 104 and answers with the state.
    // The third 108 sends image 3 and answers 6; later ones send none. A receiver that comes after
    // the end gets image 3 at once. Images count even while there is no receiver.
    void take(const BaseContainer& message) {
        enum : Int32 { command = 11, first = 12 };
        switch (message.GetInt32(command)) {
        case 101:
            state = rendering;
            break;
        case 104:
            images = reinterpret_cast<Callback*>(message.GetPointer(first));
            if (state == finished) sendImage(3);
            break;
        case 108:
            if (state == rendering) sendImage(++sent);
            if (sent == 3) state = finished;
            BaseContainer answer;
            answer.SetInt32(1, state);
            reinterpret_cast<Callback*>(message.GetPointer(first))(2, &answer);
        }
    }

private:
    using Callback = void(Int32, BaseContainer*);
    // These numbers go out unchanged in the answer to 108, so they are not free to choose.
    enum : Int32 { idle = 3, rendering = 5, finished = 6 };

    // The image is freed on return, so the receiver has to use or copy it during the call. Its red
    // tells the images apart: 80, 160 and 240.
    void sendImage(Int32 number) {
        if (!images) return;
        const AutoFree<MultipassBitmap> image(MultipassBitmap::Alloc(8, 4, colorMode::ARGBFloat));
        image->Clear(80 * number, 0, 0);
        BaseContainer answer;
        answer.SetPointer(1, image.get());
        images(1, &answer);
    }

    Callback* images = nullptr;
    Int32 state = idle, sent = 0;
};

// Its address goes to InstallLibrary, so it has to outlive PluginStart. twice(21) gives 42.
Library library{0, 0, [](Int32 number) { return 2 * number; }};

} // namespace

Bool refuseStart = false;
std::vector<std::string> commandLine;

// Taking and emptying happen under one lock, so a call from another thread lands either in this
// list or in the next.
std::vector<std::string> takeCalls() {
    std::lock_guard lock(mutex);
    return std::exchange(calls, {});
}

// The whole list is emptied, so entries that do not match are lost as well. rfind from position 0
// finds a text only at the beginning, and an empty start keeps everything.
std::vector<std::string> takeCalls(const std::string& start) {
    std::vector<std::string> found = takeCalls();
    std::erase_if(found, [&](const std::string& call) { return call.rfind(start, 0) != 0; });
    return found;
}

} // namespace sample

using namespace sample;

Bool PluginStart() {
    // Written before the refusal, so that a refused start can be seen too.
    note("PluginStart");
    if (refuseStart) return false;
    // Static, since the installed library is used after this function has returned, and aligned
    // for the pointers in it.
    alignas(8) static char guiLibrary[kCustomGuiLibrarySize];
    FillCustomGuiLibrary(guiLibrary);
    // The chain stops at the first registration that fails, and those behind it are not tried.
    return RegisterCommand(commandId, "Sample command", 0, nullptr, "Does nothing", new Command) &&
           RegisterMessagePlugin(messageId, "", 0, new Messages) &&
           RegisterSceneHook(hookId, "Sample hook", pluginFlag::sceneHookFlags, Hook::Alloc, 5000, 0) &&
           RegisterObjectPlugin(objectId, "Sample object", pluginFlag::generator, Object::Alloc, "", nullptr, 0) &&
           RegisterTagPlugin(tagId, "Sample tag", 9, Tag::Alloc, "", nullptr, 0) &&
           RegisterMaterialPlugin(materialId, "Sample material", 0, Material::Alloc, "", 0) &&
           RegisterShaderPlugin(shaderId, "Sample shader", 0, Shader::Alloc, "", 0) &&
           RegisterVideoPostPlugin(videoPostId, "Sample video post", pluginFlag::renderEngine, VideoPost::Alloc, "", 0,
                                   0) &&
           InstallLibrary(guiId, guiLibrary, 1000, kCustomGuiLibrarySize) &&
           RegisterCustomGui("Sample GUI", 0, new GuiData) && InstallLibrary(libraryId, &library, 12, sizeof library);
}

Bool PluginMessage(Int32 id, void* data) {
    note("PluginMessage" + text(id));
    if (id == pluginMessage::commandLine) {
        const auto& line = *static_cast<CommandLineArguments*>(data);
        // The arguments replace those of an earlier message, and the line as a whole comes last:
        // "-live" and "x" give three entries.
        commandLine.assign(line.arguments, line.arguments + line.count);
        commandLine.push_back(line.line.ToUtf8());
    }
    // Static, so that receiver and state last from one message to the next.
    static LiveRender live;
    // The list is empty until the command line has arrived, so the check has to stand before
    // front(). Broadcasts before that are only written down.
    const Bool renders = !commandLine.empty() && commandLine.front() == "-live";
    if (id == pluginMessage::moduleBroadcast && renders) live.take(*static_cast<BaseContainer*>(data));
    // Only initResources is answered with true, even where a broadcast has been used.
    return id == pluginMessage::initResources;
}

void PluginEnd() {
    note("PluginEnd");
}
