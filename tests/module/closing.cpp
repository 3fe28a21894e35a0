// The host ends while the send thread works.
#include "core/lumoraLive.h"
#include "lumora.h"
#include "scene/sendThread.h"
#include "tests/support/host.h"

#include <random>

namespace {

class LiveClosingThreads : public ModuleTest, public testing::WithParamInterface<int> {};

} // namespace

TEST_P(LiveClosingThreads, AnyMomentOfASendIsGoodForClosing) {
    constexpr Int32 kObjects = 300;
    constexpr Float64 kLongestSend = 60, kLongestEnd = 5000;
    BaseDocument* document = BaseDocument::Alloc();
    for (Int32 i = 0; i < kObjects; ++i) document->InsertObject(BaseObject::Alloc(objectType::sphere));
    InsertDocument(document);
    SetActiveDocument(document);
    bench::settle();
    liveController->initLumoraLive();
    ASSERT_TRUE(liveController->engineStarted);

    sendThread->requestSend(document, document);
    std::mt19937 random{UInt32(GetParam())};
    GeSleep(Int32(std::uniform_real_distribution<Float64>(0, kLongestSend)(random)));
    const Float64 start = GeGetMilliSeconds();
    session.End();
    EXPECT_LT(GeGetMilliSeconds() - start, kLongestEnd);
}
INSTANTIATE_TEST_SUITE_P(Moments, LiveClosingThreads, testing::Range(0, 20));
