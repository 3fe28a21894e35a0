// What a person sees of windows: pages, scrolled and folded views, fine screens, open menus, and drags on their way.
#include "tests/support/host.h"

#include <fstream>
#include <numbers>

namespace {

// Opens a window whose content is given as a function, so that a test can state its layout where
// it uses it. The function is kept in the dialog, and what it captures by reference must live as
// long as a layout may be built.
class Dialog : public GeDialog {
public:
    std::function<void(Dialog&)> build;
    Bool CreateLayout() override {
        build(*this);
        return true;
    }
    Bool openWith(std::function<void(Dialog&)> fill, Int32 width = 0, Int32 height = 0) {
        // Stored before Open, because CreateLayout calls it while the window is being opened.
        build = std::move(fill);
        return Open(dialogType::DLG_TYPE_ASYNC, 1, 200, 200, width, height, 1);
    }
};

// Draws a line from the press to the pointer, as a rubber band.
class Band : public GeUserArea {
public:
    // Both are in milliseconds of the host's clock, which the drag test holds still, so took can
    // be compared with the lengths of the steps.
    Float64 started = 0, took = 0;
    Int32 qualifiers = 0, x = 0;

    Bool GetMinSize(Int32& width, Int32& height) override {
        // The tests rely on this size: AFineScreenShowsMorePixelsOfTheSameWindow expects a width
        // of 100, and the bar below lies between the rows 40 and 60.
        width = height = 100;
        return true;
    }
    void DrawMsg(Int32 x1, Int32 y1, Int32 x2, Int32 y2, const BaseContainer&) override {
        SetPen(Vector(0));
        FillRect(x1, y1, x2, y2);
        SetPen(Vector(1, 0, 0));
        // Both corners belong to the rectangle, so the bar is 21 rows high and x + 1 columns wide:
        // 21 red pixels for x = 0 and 1071 for x = 50.
        FillRect(0, 40, x, 60);
    }
    Bool InputEvent(const BaseContainer&) override {
        started = GeGetMilliSeconds();
        BaseContainer state;
        // Stays in the loop for the whole drag and ends when the button is up or its state can no
        // longer be read.
        while (GetInputState(inputDevice::mouse, mouseChannel::mouseLeft, state) &&
               state.GetInt32(inputEntry::BFM_INPUT_VALUE)) {
            Int32 y = state.GetInt32(inputEntry::BFM_INPUT_Y);
            x = state.GetInt32(inputEntry::BFM_INPUT_X);
            // The pointer comes in global coordinates, while drawing uses those of the area; the
            // call converts both numbers in place.
            Global2Local(x, y);
            qualifiers = state.GetInt32(inputEntry::BFM_INPUT_QUALIFIER);
            // Set anew on each round, so after the release it holds the time of the last round
            // with the button still down.
            took = GeGetMilliSeconds() - started;
            // Draws within the loop, since the band must be visible before InputEvent returns.
            Redraw();
        }
        x = 0;
        Redraw();
        return true;
    }
};

class ScreenTest : public HostTest {
protected:
    // Holds the decoded image in memory, so a picture taken earlier stays valid when the file it
    // came from is overwritten.
    struct Picture {
        explicit Picture(const std::string& path) : image(BaseBitmap::Alloc()) { image->Init(Filename(path)); }
        Int32 width() const { return image->GetBw(); }
        Int32 height() const { return image->GetBh(); }
        Int32 countReds() const {
            Int32 count = 0;
            for (Int32 y = 0; y < height(); ++y) {
                for (Int32 x = 0; x < width(); ++x) {
                    Int32 red = 0, green = 0, blue = 0;
                    image->GetPixel(x, y, red, green, blue);
                    // Counts strong red alone: a red of 178 is left out and one of 218 is counted,
                    // a difference that ColorsOfTheDocumentShowAsTheyLook is built on.
                    count += red > 200 && green < 50 && blue < 50;
                }
            }
            return count;
        }
        AutoFree<BaseBitmap> image;
    };
    // Writes to the same window.png each time. LengthsShowTheUnitOfTheDocument reads that file
    // directly afterwards, so the name must stay the same in both places.
    Picture look(GeDialog& window) {
        const std::string path = home.path + "/window.png";
        EXPECT_TRUE(bench::savePicture(window, path));
        keep(path);
        return Picture(path);
    }
    // Shows the whole screen with the given menus open on it, whereas look() shows one window.
    Picture lookAtScreen(const std::vector<OpenMenu>& menus = {}) {
        const std::string path = home.path + "/screen.png";
        EXPECT_TRUE(bench::saveScreen(path, menus));
        keep(path);
        return Picture(path);
    }

private:
    // Copies pictures for a person to view when KEEP_PICTURES names a folder, for example as
    // ADragIsSeenOnItsWay1.png, and does nothing otherwise. The folder must exist, because
    // copy_file throws if it cannot write there.
    void keep(const std::string& path) {
        const char* folder = std::getenv("KEEP_PICTURES");
        const std::string test = testing::UnitTest::GetInstance()->current_test_info()->name();
        if (folder)
            std::filesystem::copy_file(path, folder + ("/" + test) + std::to_string(++kept) + ".png",
                                       std::filesystem::copy_options::overwrite_existing);
    }
    // Starts at zero for each test, as the fixture is made anew, so the test's name in the file
    // keeps the numbers apart.
    Int32 kept = 0;
};

} // namespace

TEST_F(ScreenTest, APageShownFromCodeHasAllItsRows) {
    enum : Int32 { tabs = 1, small, large, firstRow = 100 };
    constexpr Int32 kRows = 30;
    Band last;
    Dialog window;
    window.openWith([&](Dialog& w) {
        w.TabGroupBegin(tabs, layoutFlag::fillBoth);
        w.GroupBegin(small, layoutFlag::fillBoth, 1, 0, "Small");
        w.AddCheckBox(0, 0, 0, 0, "Only one");
        w.GroupEnd();
        w.GroupBegin(large, layoutFlag::fillBoth, 1, 0, "Large");
        for (Int32 i = 0; i < kRows; ++i) w.AddCheckBox(firstRow + i, 0, 0, 0, "Row");
        w.AttachUserArea(last, w.AddUserArea(0, layoutFlag::fillWidth));
        w.GroupEnd();
        w.GroupEnd();
    });
    // Set by hand in place of a drag, which gives a bar of 51 by 21 pixels, well above the 500
    // asked for below.
    last.x = 50;
    const Int32 before = look(window).height();
    // Changes the page through its value, without a click, and the window has to grow for rows
    // that were not visible when it opened.
    window.SetInt32(tabs, large);
    last.Redraw();
    const Picture after = look(window);
    // At least 20 pixels for each of the 30 rows, so 600 more than the small page needed.
    EXPECT_GT(after.height(), before + kRows * 20);
    EXPECT_GT(after.countReds(), 500); // the area below the rows
    window.Activate(small);
    EXPECT_EQ(look(window).height(), before);
}

TEST_F(ScreenTest, LengthsShowTheUnitOfTheDocument) {
    constexpr Int32 kLength = 1;
    BaseDocument* document = BaseDocument::Alloc();
    InsertDocument(document);
    SetActiveDocument(document);
    Dialog window;
    window.openWith([&](Dialog& w) { w.AddNumberField(kLength, layoutFlag::fillWidth); });
    window.SetFloat(kLength, 5, 0, 10, 1, unit::unitLength);
    // Changes the scale in the document, not in the window, so the window has to notice it by the
    // time it is drawn. Returns the bytes of the picture for comparison.
    const auto lookAt = [&](Float metres) {
        UnitScaleData scale;
        scale.metres = metres;
        document->GetDataInstance()->SetCustomData(documentParam::unitScale, scale);
        look(window);
        std::ifstream file(home.path + "/window.png", std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(file), {});
    };
    const std::string centimetres = lookAt(0.01);
    EXPECT_NE(lookAt(0.001), centimetres);
    EXPECT_NE(lookAt(1), centimetres);
    // Going back to the first scale must give the same bytes, which shows that the differences
    // above came from the unit and not from drawing twice.
    EXPECT_EQ(lookAt(0.01), centimetres);
}

TEST_F(ScreenTest, TheAttributeViewScrollsAndFoldsInAWindowThatKeepsItsSize) {
    enum : Int32 { panel = 1, openGroup = 100, foldedGroup = 200, kFirst = 1000, kAngle = 1900, kHidden = 2000 };
    const std::string folder = home.path + "/description";
    std::filesystem::create_directories(folder);
    addDescriptionFolder(folder);
    std::ofstream file(folder + "/Long.res");
    file << "group 100 \"Open\" open {\n";
    for (Int32 i = 0; i < 40; ++i) file << "int32 " << kFirst + i << " \"Value\" default=0\n";
    // The maximum is in radians while a person enters degrees: 90 becomes about 1.571 and fits
    // below 3.2, but would be cut off if the limit were applied to the number as typed.
    file << "float " << kAngle << " \"Angle\" maximum=3.2 unit=angle\n";
    file << "}\ngroup 200 \"Folded\" {\nint32 " << kHidden << " \"Inside\" default=0\n}\n";
    // Closing writes out what is still buffered, so that the description is complete on disk
    // before it is needed.
    file.close();
    class Shader : public ShaderData {};
    ASSERT_TRUE(RegisterShaderPlugin(
        1900002, "Long", 0, []() -> NodeData* { return new Shader; }, "Long", 0));
    // Declared before the window, and therefore destroyed after it, so the view does not outlive
    // the shader it shows.
    const AutoFree<BaseShader> shader(BaseShader::Alloc(1900002));
    Dialog window;
    window.openWith(
        [&](Dialog& w) {
            w.AddCustomGui(panel, customGui::CUSTOMGUI_DESCRIPTION, "", layoutFlag::fillBoth, 0, 0, BaseContainer());
        },
        300, 200);
    auto& view = *window.FindCustomGui<DescriptionGui>(panel, customGui::CUSTOMGUI_DESCRIPTION);
    const Picture empty = look(window);
    view.ShowNode(shader.get(), nullptr);
    EXPECT_EQ(look(window).height(), empty.height());
    // Id 1039 is the last of 40 rows in a window 200 high, so it lies outside the visible part at
    // first.
    EXPECT_TRUE(bench::enter(view, kFirst + 39, 5)); // the user scrolls to it
    EXPECT_EQ(shader->GetDataInstance()->GetInt32(kFirst + 39), 5);
    look(window);

    EXPECT_TRUE(bench::enter(view, kAngle, 90.0)); // degrees
    EXPECT_NEAR(shader->GetDataInstance()->GetFloat(kAngle), std::numbers::pi / 2, 1e-9);
    bench::settle();
    EXPECT_NEAR(bench::look(view, kAngle).value.GetFloat(), 90, 1e-9);

    // A field in a folded group cannot be reached, and the attempt must fail. Unfolding the group
    // makes the same edit possible.
    EXPECT_FALSE(bench::enter(view, kHidden, 5));
    EXPECT_TRUE(bench::fold(view, foldedGroup, true));
    EXPECT_TRUE(bench::enter(view, kHidden, 5));
    bench::settle(); // the view is built anew after an edit
    EXPECT_TRUE(bench::enter(view, kHidden, 6));
    EXPECT_TRUE(bench::fold(view, openGroup, false));
    EXPECT_FALSE(bench::enter(view, kFirst, 5));
    // Far more than the content is high, so the view has to stop at its end and still be drawable.
    EXPECT_TRUE(bench::scroll(window, panel, -10000));
    look(window);
}

TEST_F(ScreenTest, ColorsOfTheDocumentShowAsTheyLook) {
    constexpr Int32 kField = 1, kOfDocument = 8;
    BaseDocument* document = BaseDocument::Alloc(); // with linear workflow
    InsertDocument(document);
    SetActiveDocument(document);
    const auto countReds = [&](Int32 colorFlags) {
        Dialog window;
        window.openWith([&](Dialog& w) {
            w.AddColorField(kField, 0, 50, 50, colorFlags);
            w.SetColor(kField, Vector(0.7, 0, 0));
        });
        return look(window).countReds();
    };
    // Taken as it stands, 0.7 gives a red of about 178 out of 255, below the 200 that countReds
    // asks for.
    EXPECT_EQ(countReds(0), 0);
    // Read as a linear value, 0.7 becomes about 0.85 on the sRGB curve, a red of about 218, so the
    // field of at least 50 by 50 pixels counts.
    EXPECT_GT(countReds(kOfDocument), 500); // brighter: the number is linear
}

TEST_F(ScreenTest, AnOpenWindowKeepsItsSizeButForItsAreas) {
    Band area;
    Dialog window;
    window.openWith(
        [&](Dialog& w) {
            w.AddButton(1, 0, 0, 0, "A");
            w.AttachUserArea(area, w.AddUserArea(2, layoutFlag::fillBoth));
        },
        300, 200);
    const Int32 before = area.GetWidth();
    window.SetString(1, "A caption that would need much more room than there is in so narrow a window");
    window.RelayoutGroup(0);
    EXPECT_EQ(area.GetWidth(), before);
    bench::resizeWindow(window, 500, 100);
    // The window goes from 300 to 500 wide, and the area, which fills the width, gets the whole
    // 200.
    EXPECT_EQ(area.GetWidth(), before + 200);
    // The button also needs room in the 100 asked for, yet the area may not shrink below its own
    // minimum height of 100.
    EXPECT_GE(area.GetHeight(), 100);
}

TEST_F(ScreenTest, FieldsGiveWayInANarrowWindowButNoneGoes) {
    enum : Int32 { longList = 1, shortList, button, kLabel = 130 };
    Dialog window;
    window.openWith(
        [&](Dialog& w) {
            const auto addRow = [&](Int32 id, const char* choice) {
                w.GroupBegin(0, layoutFlag::fillWidth, 3);
                w.AddStaticText(0, layoutFlag::alignLeft, kLabel, 0, "Label");
                w.AddComboBox(id, id == longList ? layoutFlag::fillWidth : layoutFlag::fitWidth);
                w.AddChild(id, 0, choice);
                // Adding the row's id gives 4 and 5, which do not clash with the lists 1 and 2.
                w.AddButton(button + id, 0, 0, 0, "...");
                w.GroupEnd();
            };
            addRow(longList, "A choice with a name that is quite long");
            addRow(shortList, "A somewhat longer choice");
        },
        500, 100);
    // Checks at a given width that both lists start at the same place and that both buttons begin
    // at least 20 pixels before the right edge. Returns where the lists start, which tells whether
    // the labels had to give way.
    const auto placesAt = [&](Int32 width) {
        bench::resizeWindow(window, width, 100);
        look(window);
        EXPECT_EQ(window.GetGadgetLeft(longList), window.GetGadgetLeft(shortList));
        EXPECT_LT(window.GetGadgetLeft(button + longList), width - 20);
        EXPECT_LT(window.GetGadgetLeft(button + shortList), width - 20);
        return window.GetGadgetLeft(longList);
    };
    const Int32 wide = placesAt(500);
    EXPECT_EQ(placesAt(310), wide); // the lists are shorter
    EXPECT_LT(placesAt(200), wide); // so are the labels
}

TEST_F(ScreenTest, AFineScreenShowsMorePixelsOfTheSameWindow) {
    Band area;
    area.x = 50;
    Dialog window;
    EXPECT_EQ(window.GetPixelRatio(), 1);
    setScreenRatio(2);
    window.openWith([&](Dialog& w) { w.AttachUserArea(area, w.AddUserArea(1, 0)); });
    EXPECT_EQ(window.GetPixelRatio(), 2);
    EXPECT_EQ(area.GetPixelRatio(), 2);
    // Sizes seen by the area's code do not change with the ratio; what doubles is the number of
    // pixels in the picture.
    EXPECT_EQ(area.GetWidth(), 100);
    const Picture fine = look(window);
    setScreenRatio(1);
    const Picture coarse = look(window);
    EXPECT_EQ(fine.width(), 2 * coarse.width());
    // One unit becomes two by two pixels, so the bar of 1071 red pixels is expected to have 4284.
    EXPECT_EQ(fine.countReds(), 4 * coarse.countReds());
}

TEST_F(ScreenTest, ADragIsSeenOnItsWay) {
    Band area;
    Dialog window;
    window.openWith([&](Dialog& w) { w.AttachUserArea(area, w.AddUserArea(1, 0)); });
    Int32 near = 0, far = 0, qualifiers = 0;
    // The steps run while InputEvent is still in its loop, and their functions look at the screen
    // in the middle of the drag. With the bar 21 rows high, x = 20 gives 441 red pixels and x = 80
    // gives 1701, more than three times as many.
    EXPECT_TRUE(bench::dragSlowly(area, {{{0, 50}},
                                         {{20, 50},
                                          qualifier::qualifierShift,
                                          100,
                                          [&] {
                                              near = lookAtScreen().countReds();
                                              // Copied at this step because the next one has no
                                              // qualifier and overwrites the area's value with 0.
                                              qualifiers = area.qualifiers;
                                          }},
                                         {{80, 50}, 0, 150, [&] { far = lookAtScreen().countReds(); }}}));
    EXPECT_GT(near, 0);
    EXPECT_GT(far, 3 * near);
    EXPECT_EQ(qualifiers, qualifier::qualifierShift);
    EXPECT_EQ(area.qualifiers, 0);
    EXPECT_NEAR(area.took, 250, 1e-6);       // no time but that of the steps
    EXPECT_EQ(look(window).countReds(), 21); // the band's first column: the button is up
}

TEST_F(ScreenTest, SleepingMovesTheHeldClockOn) {
    // Holds the clock, so that the times can be compared exactly. The sleep happens under a
    // second, inner hold, and the end of that one must not turn the clock back.
    const ClockHold outer;
    const Float64 start = GeGetMilliSeconds();
    {
        const ClockHold inner;
        GeSleep(500);
    }
    EXPECT_EQ(GeGetMilliSeconds(), start + 500);
}

TEST_F(ScreenTest, MenusAreReadAsTheyStand) {
    Dialog window, other;
    window.openWith([](Dialog& w) {
        w.SetTitle("Menus");
        w.BeginSubMenu("View");
        w.AddMenuEntry(5, "Zoom");
        w.AddMenuSeparator();
        w.BeginSubMenu("Panels");
        w.AddMenuEntry(6, "Left");
        w.EndSubMenu();
        w.EndSubMenu();
        w.FinishMenu();
        w.SetMenuEntryState(6, true, true);
        w.AddComboBox(9, 0);
        w.AddChild(9, 1, "First");
        w.AddChild(9, 2, "Second");
    });
    // The bar has one entry, View, with three below it: Zoom, the separator and Panels. A submenu
    // is an entry with entries of its own, so Left is found inside the third.
    const MenuEntry bar = bench::menuBar(window);
    ASSERT_EQ(bar.entries.size(), 1u);
    const std::vector<MenuEntry>& view = bar.entries[0].entries;
    ASSERT_EQ(view.size(), 3u);
    EXPECT_EQ(view[0].text, "Zoom");
    EXPECT_EQ(view[1].kind, MenuEntry::separator);
    EXPECT_EQ(view[2].text, "Panels");
    EXPECT_TRUE(view[2].entries[0].checked);

    // The height with the window alone. An open menu or list reaches below the window, so the
    // picture of the screen must become higher.
    const Int32 plain = lookAtScreen().height();
    EXPECT_GT(lookAtScreen({bench::openMenu(window, "View")}).height(), plain);
    EXPECT_GT(lookAtScreen({bench::openChoices(window, 9)}).height(), plain);
    other.openWith([](Dialog& w) { w.AddStaticText(1, 0, 500, 300, "behind"); });
    // The static text asks for a width of 500, so the picture has to take in the second window
    // too.
    EXPECT_GT(lookAtScreen().width(), 500);
}

TEST_F(ScreenTest, APopupMenuAnswersOnlyWhatItOffers) {
    BaseContainer inner, menu;
    inner.SetString(popup::popupTitle, "More");
    // The ending &c& marks the entry as checked and is not part of its text, as the last two
    // checks show.
    inner.SetString(8, "Eight&c&");
    menu.SetString(7, "Seven");
    menu.SetContainer(100, inner);
    // An answer counts if it is an entry, also one in a submenu such as 8. An unknown id, the id
    // of the title and that of the submenu itself give 0, as if nothing had been chosen.
    const struct { Int32 answer, result; } cases[] = {{7, 7}, {8, 8}, {9, 0}, {popup::popupTitle, 0}, {100, 0}};
    for (const auto& each : cases) {
        // Must be set before the menu is shown, since ShowPopupMenu returns with the answer
        // already chosen.
        answerPopup(each.answer);
        EXPECT_EQ(ShowPopupMenu(nullptr, 40, 50, menu), each.result) << each.answer;
    }
    // The first of the five questions is enough, as the menu and its place are the same in all of
    // them. The flags were not passed, so these are the defaults.
    const Question asked = askedQuestions().front();
    EXPECT_EQ(asked.x, 40);
    EXPECT_EQ(asked.flags, popup::POPUP_ADJUSTWIDTH | popup::POPUP_LEFT);
    EXPECT_TRUE(bench::openPopup(asked).menu.find(8)->checked);
    EXPECT_EQ(bench::openPopup(asked).menu.find(8)->text, "Eight");
}
