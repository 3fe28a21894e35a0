// The help window: which page it shows.
#include "tests/support/host.h"

namespace {

using HelpTest = ModuleTest;
enum : Int32 { helpWindow = 11989, pageView = 5000 };

String shownPage() {
    bench::settle();
    GeDialog* window = bench::findWindow(helpWindow);
    return window ? bench::look(*window, pageView).address : String();
}

} // namespace

TEST_F(HelpTest, HelpButtonsShowThePageOfTheirNode) {
    SpecialEventAdd(18013, UInt64("Other.html"));
    EXPECT_EQ(shownPage(), ""); // that message only turns pages

    SpecialEventAdd(18011, 1029505);
    EXPECT_EQ(shownPage(), "https://help.lumora.example/cinema4d/MixTexture.html");
    SpecialEventAdd(18013, UInt64("Other.html"));
    EXPECT_EQ(shownPage(), "https://help.lumora.example/cinema4d/Other.html");
    SpecialEventAdd(18010, UInt64("http://elsewhere.example"));
    EXPECT_EQ(shownPage(), "http://elsewhere.example");

    GeDialog* window = bench::findWindow(helpWindow);
    ASSERT_TRUE(bench::closeWindow(*window));
    bench::settle();
    EXPECT_FALSE(bench::findWindow(helpWindow));
    EXPECT_TRUE(bench::restoreWindow(1029499, {.subId = helpWindow}));
    EXPECT_TRUE(bench::findWindow(helpWindow));
}
