// Somebody works for a while: documents come and go, final frames and exports begin and are broken off, the viewer is
// closed, other plug-ins send messages. In between and at the end the engine has what a new send would bring.
#include "core/dialogs.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "platform/host/rendering/pictureViewer.h"
#include "settings/settings.h"
#include "tests/live/engineDescription.h"
#include "tests/live/liveScene.h"
#include "viewer/images/imageTransfer.h"
#include "viewer/renderDialog.h"
#include "viewer/viewerCommand.h"

#include <iostream>
#include <random>

namespace {

constexpr const char* kScene = R"(scene 1
1100 = @camera
1029499 = container 1029499 { 3001 = 2 3003 = 8 3063 = 8 3086 = 8 }
renderdata {
    5008 = 32.0 5009 = 24.0 5016 = 0 5017 = time 0 25 5018 = time 2 25
    videopost 1029525 { 3280 = 1 3700 = 1 3740 = @normals shader RenderPassAOV "Normals" @normals { 995 = 236 } }
}
object camera "Camera" @camera { position (0 100 -600) }
object light "Lamp" { 90002 = 8 position (0 300 0) tag 1029526 {} }
material "Lumora material" "Red" @red { 2515 = (1 0 0) }
material "Lumora material" "Green" @green { 2515 = (0 1 0) }
object null "Group" {
    object cube "Cube" @cube { tag texture { 1010 = @red } animate position { at 0 25 = (0 0 0) at 9 25 = (90 0 0) } }
    object sphere "Ball" { tag texture { 1010 = @green } }
}
object instance "Copy" { 1001 = @cube position (0 200 0) }
)";

class RandomSessions : public ModuleTest, public testing::WithParamInterface<Int32> {
protected:
    void SetUp() override {
        ModuleTest::SetUp();
        openText(kScene);
        documents = {GetActiveDocument()};
        CallCommand(kWindowPlugin);
        bench::settle();
    }

    std::size_t pick(std::size_t count) { return random() % count; }
    template <class T>
    T& pickFrom(std::vector<T>& list) {
        return list[pick(list.size())];
    }
    static lumoraLive& live() { return *liveController; }
    static void post(Int32 message, UInt64 first = 0, UInt64 second = 0) { SpecialEventAdd(message, first, second); }
    static void broadcast(Int32 command, Int32 first = 0, Int32 second = 0) {
        BaseContainer message;
        message.SetInt32(11, command);
        message.SetInt32(12, first);
        message.SetInt32(13, second);
        live().processPrivateMessage(message);
    }

    // ---- Documents

    void open() {
        constexpr std::size_t kMost = 5;
        if (documents.size() >= kMost) return;
        openText(kScene);
        documents.push_back(GetActiveDocument());
    }
    void close() {
        if (documents.size() < 2) return;
        const std::size_t place = pick(documents.size());
        CloseDocument(documents[place]);
        documents.erase(documents.begin() + std::ptrdiff_t(place));
    }
    void edit() {
        BaseDocument* document = GetActiveDocument();
        std::vector<BaseObject*> objects;
        for (BaseObject* each = document->GetFirstObject(); each; each = each->GetNext()) {
            objects.push_back(each);
            for (BaseObject* child = each->GetDown(); child; child = child->GetNext()) objects.push_back(child);
        }
        BaseObject* object = objects.empty() ? nullptr : pickFrom(objects);
        BaseMaterial* material = document->GetFirstMaterial();
        document->StartUndo();
        switch (pick(5)) {
        case 0:
            if (material) {
                document->AddUndo(undo::UNDOTYPE_CHANGE, material);
                material->SetParameter(2515, Vector(Float(pick(9)) / 9, 0, 1));
            }
            break;
        case 1: {
            BaseObject* added = BaseObject::Alloc(pick(2) ? objectType::cube : objectType::sphere);
            document->InsertObject(added);
            if (material) static_cast<TextureTag*>(added->MakeTag(tagType::texture))->SetMaterial(material);
            document->AddUndo(undo::UNDOTYPE_NEW, added);
            break;
        }
        case 2:
            if (object && object->GetType() != objectType::camera && pick(3) == 0) {
                document->AddUndo(undo::UNDOTYPE_DELETE, object);
                object->Remove();
            }
            break;
        default:
            if (object) {
                document->AddUndo(undo::UNDOTYPE_CHANGE, object);
                object->SetRelPos({Float(pick(300)), Float(pick(100)), 0});
            }
        }
        document->EndUndo();
        EventAdd();
    }

    // ---- One step

    std::string doSomething() {
        const std::pair<const char*, std::function<void()>> steps[] = {
            {"open", [&] { open(); }},
            {"close", [&] { close(); }},
            {"switch", [&] { SetActiveDocument(pickFrom(documents)), EventAdd(); }},
            {"edit", [&] { edit(); }},
            {"edit", [&] { edit(); }},
            {"edit", [&] { edit(); }},
            {"undo", [] { GetActiveDocument()->DoUndo(), EventAdd(); }},
            {"redo", [] { GetActiveDocument()->DoRedo(), EventAdd(); }},
            {"final frames", [] { startPictureViewerRender(GetActiveDocument()); }},
            {"final frames", [] { startPictureViewerRender(GetActiveDocument()); }},
            {"break final frames", [] { breakPictureViewerRender(); }},
            {"export", [&] { openAnimatedIvexExport((home.path + "/out.ivex").c_str()); }},
            {"end export", [] { closeWindow(exportWindow); }},
            {"viewer", [] { CallCommand(kWindowPlugin); }},
            {"close viewer",
             [] {
                 if (GeDialog* viewer = bench::findWindow(viewerWindow)) bench::closeWindow(*viewer);
             }},
            {"script closes viewer", [] { broadcast(107); }},
            {"script sets size", [&] { broadcast(100, Int32(20 + pick(20)), 20); }},
            {"script starts", [] { broadcast(101); }},
            {"script restarts", [] { broadcast(102); }},
            {"script stops", [] { broadcast(103); }},
            {"start", [] { post(privateMessage::startRender, 0, 1); }},
            {"start", [] { post(privateMessage::startRender, 0, 1); }},
            {"reset", [] { live().StopAndResetRender(); }},
            {"kernel", [&] { post(privateMessage::renderMode, pick(3)); }},
            {"region",
             [&] {
                 if (renderDlg) renderDlg->commandDispatch(viewerCommand::renderRegion + Int32(pick(2)), {});
             }},
            {"pause", [] { live().PauseRender(true), live().PauseRender(false); }},
        };
        const auto& [name, step] = steps[pick(std::size(steps))];
        std::cout << name << std::endl; // the last ones before a crash tell how to get there
        step();
        if (pick(2)) bench::settle();
        if (pick(4) == 0) bench::runFor(Float64(pick(40)));
        return std::string(name) + ", ";
    }

    // ---- What there is

    static Bool isFollowing() {
        return isEngineFree() && (live().renderState == stateRendering || live().renderState == stateFinished) &&
               showsActiveDocument() && !sendAborted && !renderErrorFlag;
    }
    static void follow() {
        bench::settle();
        EventAdd();
        ASSERT_TRUE(bench::waitUntil([] { return !isFollowing() || pendingUpdateFlags == 0; }));
    }
    // Its width and height, and the numbers of its pixels. Empty: something ended the render.
    static std::vector<Int32> finishedPicture() {
        bench::waitUntil([] { return (live().renderState == stateFinished && isImageNewest()) || !isFollowing(); });
        const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
        if (live().renderState != stateFinished || !copyRenderToBitmap(image.get())) return {};
        std::vector<Int32> numbers{image->GetBw(), image->GetBh()};
        for (Int32 y = 0; y < image->GetBh(); ++y)
            for (Int32 x = 0; x < image->GetBw(); ++x) {
                Int32 r = 0, g = 0, b = 0;
                image->GetPixel(x, y, r, g, b);
                numbers.insert(numbers.end(), {r, g, b});
            }
        return numbers;
    }
    void compareWithNewSend(const std::string& done) const {
        if (pictureViewerBusy() || !isFollowing()) return; // final frames take the engine at any moment
        follow();
        if (!isFollowing()) return;
        const std::string followed = EngineDescription().of(engineContent->renderTarget);
        const std::vector<Int32> shown = finishedPicture();
        post(privateMessage::startRender, 0, 1);
        follow();
        EXPECT_EQ(followed, EngineDescription().of(engineContent->renderTarget)) << done;
        const std::vector<Int32> sent = finishedPicture();
        if (shown.empty() || sent.empty()) return;
        ASSERT_EQ(std::pair(shown[0], shown[1]), std::pair(sent[0], sent[1])) << done;
        constexpr Float kNoise = 2; // where objects lie in each other, their order decides
        Float difference = 0;
        for (std::size_t i = 2; i < shown.size(); ++i) difference += std::abs(shown[i] - sent[i]);
        EXPECT_LT(difference / Float(shown.size()), kNoise) << done;
    }

    std::vector<BaseDocument*> documents;
    std::mt19937 random{UInt32(GetParam())};
};

} // namespace

TEST_P(RandomSessions, EndWhereANewSendWould) {
    constexpr Int32 kSteps = 100;
    std::string done;
    for (Int32 i = 0; i < kSteps && !HasFailure(); ++i) {
        done += doSomething();
        if (pick(8) == 0) compareWithNewSend(done);
    }
    breakPictureViewerRender();
    closeWindow(exportWindow);
    ASSERT_TRUE(bench::waitUntil([] { return !pictureViewerBusy() && isEngineFree(); })) << done;
    post(privateMessage::startRender, 0, 1); // nothing stands in its way any more
    follow();
    ASSERT_TRUE(isFollowing()) << done << "\nowner " << Int32(getEngineOwner()) << ", state " << live().renderState
                               << ", aborted " << sendAborted << ", failed " << renderErrorFlag << ", shown "
                               << showsActiveDocument();
    edit();
    compareWithNewSend(done);
}

// For more of them: SESSIONS=300 test_live --gtest_filter='*RandomSessions*' in a process each.
INSTANTIATE_TEST_SUITE_P(, RandomSessions, testing::Range(0, [] {
                             const char* wanted = std::getenv("SESSIONS");
                             return wanted ? std::atoi(wanted) : 4;
                         }()));
