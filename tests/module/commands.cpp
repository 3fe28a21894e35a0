// The module's one-click commands, as a menu calls them.
#include "core/dialogs.h"
#include "core/engine/engineOwner.h"
#include "core/liveRender.h"
#include "tests/support/host.h"

namespace {

// Hears the core messages that the commands post, not those of a render that one of them began.
struct Listener : MessageData {
    static constexpr Int32 kNewImage = 18025;
    explicit Listener(std::vector<Int32>& heard) : heard(heard) {}
    Bool CoreMessage(Int32 id, const BaseContainer&) override {
        if (id >= 18000 && id < 18200 && id != kNewImage) heard.push_back(id);
        return true;
    }
    std::vector<Int32>& heard;
};

class CommandTest : public ModuleTest {
protected:
    void SetUp() override {
        ModuleTest::SetUp();
        ASSERT_TRUE(RegisterMessagePlugin(1, "", 0, new Listener(heard)));
        document = BaseDocument::Alloc();
        InsertDocument(document);
        SetActiveDocument(document);
        bench::settle();
        heard.clear();
    }

    std::vector<Int32> call(Int32 id) {
        heard.clear();
        CallCommand(id);
        bench::settle();
        return heard;
    }

    std::vector<Int32> heard;
    BaseDocument* document = nullptr;
};

template <class Node>
Int32 count(Node* node) {
    Int32 number = 0;
    for (; node; node = node->GetNext()) ++number;
    return number;
}

} // namespace

TEST_F(CommandTest, ObjectsAndMaterialsAreMade) {
    constexpr std::pair<const char*, Int32> objects[] = {{"daylight", 1033863},
                                                         {"planetary sky", 1050513},
                                                         {"area light", 1033864},
                                                         {"camera", 1033865},
                                                         {"texture environment", 1033866},
                                                         {"HDRI environment", 1033867},
                                                         {"targeted area light", 1033868},
                                                         {"IES light", 1033869},
                                                         {"spot light", 1051569},
                                                         {"fog volume", 1036589},
                                                         {"VDB volume", 1037329}};
    for (const auto& [name, id] : objects) {
        const Int32 before = count(document->GetFirstObject());
        call(id);
        EXPECT_GT(count(document->GetFirstObject()), before) << name;
    }
    constexpr std::pair<const char*, Int32> materials[] = {
        {"diffuse", 1033871},   {"glossy", 1033893},  {"specular", 1033894},        {"hair", 1054246},
        {"universal", 1041569}, {"mix", 1033895},     {"metallic", 1040116},        {"toon", 1040117},
        {"composite", 1040118}, {"layered", 1053359}, {"standard surface", 1058815}};
    for (const auto& [name, id] : materials) {
        const Int32 before = count(document->GetFirstMaterial());
        call(id);
        EXPECT_EQ(count(document->GetFirstMaterial()), before + 1) << name;
    }
}

TEST_F(CommandTest, WindowsAndRendersAreAskedFor) {
    const std::pair<Int32, Int32> messages[] = {{1033872, 18029}, {1035275, 18030}, {1033873, 18018}, {1033896, 18010},
                                                {1050447, 18038}, {1056716, 18034}, {1056475, 18040}, {1058335, 18041}};
    for (const auto& [id, message] : messages) {
        const std::vector<Int32> posted = call(id); // some ask for their help page too
        ASSERT_FALSE(posted.empty()) << id;
        EXPECT_EQ(posted.front(), message) << id;
    }
    for (const Int32 id : {1050462, 1031194, 1033954}) EXPECT_TRUE(call(id).empty()) << id;
}

TEST_F(CommandTest, UpdatesAreHeldUntilTheNextCall) {
    const Bool before = liveController->holdUpdates;
    call(1056716);
    EXPECT_NE(liveController->holdUpdates, before);
    call(1056716);
    EXPECT_EQ(liveController->holdUpdates, before);
}

TEST_F(CommandTest, DatabaseAndLiveViewerStayClosedWhileThePictureViewerRenders) {
    const EngineClaim frames(EngineOwner::finalFrames);
    EXPECT_FALSE(liveController->Execute(nullptr, nullptr));
    EXPECT_FALSE(renderDlg);
    call(1033870);
    ASSERT_FALSE(askedQuestions().empty());
    EXPECT_EQ(askedQuestions().back().text, "You can't use the QuillDb while Lumora is rendering in Picture Viewer!");
}
