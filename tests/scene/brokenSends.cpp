// Sends that are broken off from elsewhere, and updates that are paced.
#include "catalogues/pluginIds.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/engineOwner.h"
#include "live/updatePacer.h"
#include "materials/matManager.h"
#include "settings/settings.h"
#include "tests/scene/sentScene.h"

#include <thread>

namespace {

class BrokenSends : public SentScene {
protected:
    // Materials and meshes enough for a send to be met at any point.
    void fill() {
        for (Int32 i = 0; i < 300; ++i) {
            addQuad();
            document->InsertMaterial(BaseMaterial::Alloc(pluginId::LumoraMaterial));
        }
        // One more quad and an instance of it, which makes 302 objects with 4 points each.
        addInstance(addQuad());
    }
};

// Breaks a send off as soon as the scene is seen at another time.
struct Breaker : ObjectData {
    // Static, because the host makes the node and the test has no pointer to it.
    static inline Int32 framesSeen = 0;
    static NodeData* Alloc() { return new Breaker; }
    BaseObject* GetVirtualObjects(BaseObject* object, HierarchyHelp*) override {
        // Frame 10 is the scene's own time; any other comes from the shutter. A count of 1
        // therefore means that no further time was visited after the break.
        if (object->GetDocument()->GetTime().GetFrame(30) != 10) ++framesSeen, sendAborted = true;
        return nullptr;
    }
};

} // namespace

TEST_F(BrokenSends, ALongShutterNeedNotBeWaitedFor) {
    constexpr Int32 kBreaker = 990010;
    ASSERT_TRUE(RegisterObjectPlugin(kBreaker, "Breaker", 0, Breaker::Alloc, "", nullptr, 0));
    BaseObject* camera = add(BaseObject::Alloc(objectType::camera), nullptr, "camera");
    document->GetDataInstance()->SetLink(viewParam::sceneCamera, camera);
    add(BaseObject::Alloc(kBreaker), nullptr, "breaker");
    openShutter(*camera);
    // Both lengths must end after one foreign frame; with 1e18 seconds, a send that went on
    // through all times would hardly end.
    for (const Float seconds : {1.0, 1e18}) { // or whatever a damaged scene says
        camera->GetTag(pluginId::LumoraCameraTag)->SetParameter(1449, seconds);
        Breaker::framesSeen = 0;
        send();
        EXPECT_EQ(Breaker::framesSeen, 1);
    }
}

TEST_F(BrokenSends, ASendCanBeBrokenOffAtAnyTimeAndTheNextIsComplete) {
    fill();
    send();
    const Points all = shownPoints();
    ASSERT_EQ(all.size(), 302U * 4);
    Int32 brokenOff = 0;
    for (Int32 round = 0; round < 40; ++round) {
        std::atomic<Bool> done = false;
        // The wait grows by 0.3 ms a round, from 0 to 11.7 ms, so the break meets the send at
        // different points. Odd rounds set sendAborted, even ones cancelExport.
        std::thread user([&] {
            const Float64 until = GeGetMilliSeconds() + round * 0.3;
            while (!done && GeGetMilliSeconds() < until) std::this_thread::yield();
            (round % 2 ? sendAborted : cancelExport) = true;
        });
        send();
        // Ends the wait of the thread early; without it, join() would sit out the rest of the
        // time.
        done = true;
        user.join();
        brokenOff += shownPoints().size() < all.size();
        EXPECT_TRUE(isEngineFree());
    }
    // Without a single incomplete scene the rounds would have proved nothing.
    EXPECT_GT(brokenOff, 0);
    // The last round may have set its flag after its send was over; even so this send has to be
    // complete.
    send();
    EXPECT_EQ(shownPoints(), all);
    EXPECT_EQ(update(), 0);
}

TEST_F(BrokenSends, ManyWishesForAnUpdateMakeOne) {
    send();
    ASSERT_TRUE(bench::waitUntil([] { return updatePacer->running.load(); }));
    // While the claim is held, the pacer must not update.
    EngineClaim send(EngineOwner::liveRender); // half of the scene is there
    for (Int32 i = 0; i < 100; ++i) requestApiUpdate("test");
    addQuad();
    update();
    // Read after update(), so that only what the pacer does later counts.
    const auto level = Lumora::ApiRenderEngine::getCurrentChangeLevel();
    // The condition never holds, so this simply gives the pacer 200 ms in which it could go wrong.
    bench::waitUntil([] { return false; }, 200);
    EXPECT_TRUE(needApiUpdate);
    EXPECT_EQ(Lumora::ApiRenderEngine::getCurrentChangeLevel(), level);
    send.giveBack();
    EXPECT_TRUE(bench::waitUntil([] { return !needApiUpdate; }));
    // A hundred requests raise the level by exactly one.
    EXPECT_TRUE(bench::waitUntil([&] { return Lumora::ApiRenderEngine::getCurrentChangeLevel() == level + 1; }));
}
