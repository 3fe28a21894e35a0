// The module's own controls: drawing, mouse, buttons and the one-line fields.
#include "gui/canvas/animManager.h"
#include "gui/canvas/comboBox.h"
#include "gui/canvas/pushButton.h"
#include "gui/canvas/slider.h"
#include "gui/dropDownArea.h"
#include "gui/floatSlider.h"
#include "tests/support/host.h"

namespace {

using GuiCanvasTest = ModuleTest;

// Builds the input message from which MouseState::update learns of a button or the wheel; the
// value 1 stands for a button held down, and wheel tests pass the turn instead. The tests here
// feed such messages, clicks and keys to the controls, then check values, pixels and the actions
// sent to the window. Controls drawn with blHelper are hit where they were last drawn, so those
// tests draw first.
BaseContainer mouse(Int32 channel, Int32 value = 1) {
    BaseContainer message;
    message.SetInt32(inputEntry::BFM_INPUT_DEVICE, inputDevice::mouse);
    message.SetInt32(inputEntry::BFM_INPUT_CHANNEL, channel);
    message.SetInt32(inputEntry::BFM_INPUT_VALUE, value);
    return message;
}

// Hosts one control and keeps a copy of every action it sends, so that tests can count and read
// them. The area has to be added under its id before the control is attached to it.
template <class Area>
struct AreaWindow : GeDialog { // with one area
    Area area;
    std::vector<BaseContainer> actions;
    Bool CreateLayout() override {
        AddUserArea(10, layoutFlag::fillBoth, 200, 24);
        return AttachUserArea(area, 10);
    }
    Bool Command(Int32, const BaseContainer& message) override {
        actions.push_back(message);
        return true;
    }
};

} // namespace

TEST_F(GuiCanvasTest, MouseStateTellsPressesFromDrags) {
    MouseState state;
    state.update(mouse(mouseChannel::mouseLeft), 10, 10);
    EXPECT_TRUE(state.left.pressed);
    // The same button again without a release counts as a drag. The press point stays at y 10
    // while the pointer moves on to 20.
    state.update(mouse(mouseChannel::mouseLeft), 10, 20);
    EXPECT_FALSE(state.left.pressed);
    EXPECT_TRUE(state.left.dragging && state.moved);
    EXPECT_EQ(state.press.y, 10);
    state.update(mouse(mouseChannel::mouseWheel, -3), 10, 20);
    // Turning the wheel must not interrupt a drag.
    EXPECT_TRUE(state.left.dragging);
    EXPECT_EQ(state.wheel, -3);
    state.update(mouse(mouseChannel::mouseRight), 10, 20); // another button ends the drag
    EXPECT_FALSE(state.left.dragging || state.right.pressed || state.right.dragging);
}

TEST_F(GuiCanvasTest, ButtonsDrawAndAreHitWhereTheyShow) {
    BLImage image(100, 40, BL_FORMAT_PRGB32);
    blHelper canvas;
    ASSERT_EQ(canvas.face.create_from_file((kBuild + "/res/NotoSans-Regular.ttf").c_str()), BL_SUCCESS);
    canvas.font.create_from_face(canvas.face, 12);
    EXPECT_EQ(canvas.textWidth({}), 0);
    EXPECT_GT(canvas.textWidth("wide text"), canvas.textWidth("text"));

    cButton button("Go", 7, 10, 5, 40, 10);
    button.setFillColor({200, 0, 0});
    canvas.context.begin(image);
    // Makes the picture transparent, so that a pixel outside the button has alpha 0.
    canvas.context.clear_all();
    // At twice the size the button covers x 20 to 100 and y 10 to 30. Drawing also fixes where it
    // can be hit: the press at x 90 below lies within that, but beyond the undrawn right edge of
    // 50.
    button.drawBL(canvas, 2, 0, 0); // twice as large
    // Drawing may be deferred, so the context has to end before the pixels are read.
    canvas.context.end();
    BLImageData data;
    image.get_data(&data);
    const auto pixel = [&](Int32 x, Int32 y) {
        // Rows are stride bytes apart, which may be more than width times 4.
        return BLRgba32(*reinterpret_cast<UInt32*>(static_cast<UInt8*>(data.pixel_data) + y * data.stride + x * 4));
    };
    EXPECT_EQ(pixel(80, 25).r(), 200u);
    EXPECT_EQ(pixel(5, 25).a(), 0u);

    MouseState press;
    press.update(mouse(mouseChannel::mouseLeft), 90, 25);
    EXPECT_TRUE(button.hitTest(press, 0));
    button.visible = false;
    EXPECT_FALSE(button.hitTest(press, 0));
}

TEST_F(GuiCanvasTest, PixelsKeepTheirColorsOnTheWay) {
    const AutoFree<BaseBitmap> bitmap(BaseBitmap::Alloc());
    bitmap->Init(3, 2);
    bitmap->SetPixel(2, 1, 10, 20, 30);
    BLImage image;
    blHelper::fromBitmap(*bitmap, image);
    BLImageData data;
    image.get_data(&data);
    // One row down and two pixels of 4 bytes along: pixel (2, 1).
    const UInt8* pixel = static_cast<UInt8*>(data.pixel_data) + data.stride + 8;
    // The bytes lie in the order blue, green, red, alpha. The bitmap was given no alpha, so the
    // pixel becomes opaque.
    EXPECT_EQ((std::array{pixel[0], pixel[1], pixel[2], pixel[3]}), (std::array<UInt8, 4>{30, 20, 10, 255}));
}

TEST_F(GuiCanvasTest, DropDownsShowAMenuAndTellTheWindow) {
    AreaWindow<DropDownArea> window;
    window.area.entries = {{0, "first"}, {1, "second"}, {2, "third"}};
    window.Open(dialogType::DLG_TYPE_ASYNC, 1029499);
    // The answer has to be prepared before the click, because the click opens the menu.
    answerPopup(12);
    EXPECT_TRUE(bench::click(window.area, {5, 5}));
    EXPECT_EQ(window.area.selected, 2);
    ASSERT_EQ(window.actions.size(), 1u);
    EXPECT_EQ(window.actions[0].GetInt32(actionEntry::BFM_ACTION_VALUE), 2);
    bench::wheel(window.area, {5, 5}, 1);
    EXPECT_EQ(window.area.selected, 1);
    bench::click(window.area, {5, 5}); // the menu is dismissed
    // One action from the menu and one from the wheel; a dismissed menu sends none.
    EXPECT_EQ(window.actions.size(), 2u);
}

TEST_F(GuiCanvasTest, SearchSuggestsTheClosestName) {
    AreaWindow<SuggestionListArea> window;
    SuggestionListArea& area = window.area;
    for (const char* name : {"Composite mix", "Mix", "Remix", "Mixed up", "Unmix"})
        area.catalogue.push_back({.name = name, .pluginId = 1, .category = 1});
    // Contains the text but is of category 2, so the mask of 1 keeps it out of the matches.
    area.catalogue.push_back({.name = "mix of others", .pluginId = 1, .category = 2});
    area.categoryMask = 1;
    window.Open(dialogType::DLG_TYPE_ASYNC, 1029499);
    area.setFilter("mix", 3, true);
    // Matches are indices into the catalogue, closest first: the exact name, the two with two more
    // letters, then "Mixed up" and "Composite mix".
    EXPECT_EQ(area.matches, (std::vector{1, 4, 2, 3, 0})); // of equals the later one first
    EXPECT_EQ(area.getSuggestionText(), "Mix");

    bench::click(area, {5, 5});
    bench::pressKey(window, key::keyDown);
    EXPECT_EQ(area.getSuggestionText(), "Unmix");
    bench::pressKey(window, key::keyEnd);
    bench::pressKey(window, 'e');
    EXPECT_EQ(area.filter.text, "mixe");
    EXPECT_EQ(area.matches, std::vector{3});
    // Drops what earlier steps may have sent, so that only the action of the Enter key is counted.
    window.actions.clear();
    bench::pressKey(window, key::keyEnter);
    ASSERT_EQ(window.actions.size(), 1u);
    // The action carries the index in the catalogue, 3, not the position in the list of matches,
    // which is 0.
    EXPECT_EQ(window.actions[0].GetInt32(actionEntry::BFM_ACTION_VALUE), 3);
}

TEST_F(GuiCanvasTest, ALogarithmicStripFromZeroBeginsNearOne) {
    AreaWindow<LumoraSliderArea> window;
    LumoraSliderArea& area = window.area;
    // The window must be open first, since toValue depends on the width of the area.
    window.Open(dialogType::DLG_TYPE_ASYNC, 1029499);
    area.logarithmic = true;
    area.sliderMinimum = 0, area.sliderMaximum = 1000;
    // Zero has no logarithm, so a strip from 0 starts at about 1. A minimum above zero, such as
    // 0.5 below, is met exactly.
    EXPECT_NEAR(area.toValue(0), 1, 0.001);
    EXPECT_EQ(area.toValue(area.GetWidth()), 1000);
    area.sliderMinimum = 0.5;
    EXPECT_EQ(area.toValue(0), 0.5);
}

TEST_F(GuiCanvasTest, SlidersAreDraggedAndTyped) {
    GuiSlider slider;
    slider.setRect(10, 10, 0, 100, 16);
    slider.setRange(0, 10, 0.001F, 0, 5);
    MouseState state;
    // Sends a held left button at x. The first call on a fresh state is a press, later ones are
    // drags.
    const auto move = [&](Int32 x) {
        state.update(mouse(mouseChannel::mouseLeft), x, 15);
        return slider.mouseInput(state, x, 15);
    };
    EXPECT_FALSE(move(5)); // beside it
    // Without a fresh state the press beside the slider would go on as a drag.
    state = {};
    EXPECT_TRUE(move(50) && move(150));
    // Dragging counts the distance from the press, not the position: 100 pixels at 0.01 each give
    // 1, even though 150 lies beyond the right edge of 110.
    EXPECT_DOUBLE_EQ(slider.value, 1);
    state.alt = true; // fine steps
    state.update(mouse(mouseChannel::mouseLeft), 150, 15);
    state.alt = true;
    EXPECT_TRUE(slider.mouseInput(state, 150, 15));
    // The same 100 pixels count a hundredth as much in fine steps. The value is worked out anew
    // from the press, not added to the 1 reached before.
    EXPECT_DOUBLE_EQ(slider.value, 0.01);

    const auto release = [&] {
        state = {};
        state.left.released = true;
        slider.mouseInput(state, 50, 15);
    };
    release();
    // A release after a drag leaves the field closed; only a click without movement opens it for
    // typing.
    EXPECT_FALSE(slider.editing);
    state = {};
    move(50); // a click without movement
    release();
    ASSERT_TRUE(slider.editing);
    // The first character replaces the old text, and the value follows each key. Backspace then
    // leaves "2.", which still reads as 2.
    for (const char32_t character : {U'2', U'.', U'5'}) EXPECT_TRUE(slider.keyInput(Int32(character)));
    EXPECT_EQ(slider.value, 2.5);
    slider.keyInput(key::keyBackspace);
    EXPECT_EQ(slider.value, 2);
    slider.keyInput(key::keyEnter);
    EXPECT_EQ(slider.formatValue(), "2.000");

    slider.setValue(10); // the most
    slider.keyInput(key::keyEnter);
    // Each key moves the text by 0.01: up to 10.02, then down to 10.01, while the value stays at
    // the limit of 10. Two more steps down pass 10.00 and reach 9.99.
    for (const Int32 code : {key::keyUp, key::keyUp, key::keyDown}) slider.keyInput(code);
    EXPECT_EQ(slider.value, 10);
    slider.keyInput(key::keyDown);
    slider.keyInput(key::keyDown); // the text was beyond the limit
    EXPECT_DOUBLE_EQ(slider.value, 9.99);
}

TEST_F(GuiCanvasTest, ComboBoxesChooseWhatTheyShow) {
    BLImage image(200, 200, BL_FORMAT_PRGB32);
    blHelper canvas;
    ASSERT_EQ(canvas.face.create_from_file((kBuild + "/res/NotoSans-Regular.ttf").c_str()), BL_SUCCESS);
    canvas.font.create_from_face(canvas.face, 12);
    GuiComboBox box;
    box.setRect(10, 10, 0, 80, 16);
    for (Int32 id = 0; id < 4; ++id) box.addItem("Item", Float32(id * 10));
    // Does a whole click and then draws, so that the next press finds the list where it now shows.
    const auto press = [&](Int32 y) {
        MouseState state;
        state.update(mouse(mouseChannel::mouseLeft), 30, y);
        const Bool taken = box.mouseInput(state, 30, y);
        state.left = {.released = true};
        box.mouseInput(state, 30, y);
        canvas.context.begin(image);
        box.drawBL(canvas, 1);
        box.drawListBL(canvas, 0, 0, 1);
        canvas.context.end();
        return taken;
    };
    EXPECT_TRUE(press(15));
    ASSERT_TRUE(box.open);
    const Int32 row = Int32(canvas.font.metrics().ascent + canvas.font.metrics().descent);
    // 26 is the lower edge of the box, 10 + 16. Four pixels of margin, two whole rows and half a
    // row lead to the middle of the third item, whose id is 20.
    EXPECT_TRUE(press(26 + 4 + row * 2 + row / 2)); // the third one
    EXPECT_EQ(box.getSelectedId(), 20);
    EXPECT_FALSE(box.open);
    box.setSelectedId(7); // there is none
    // An unknown id leaves the selection as it was.
    EXPECT_EQ(box.getSelectedId(), 20);
}

TEST_F(GuiCanvasTest, MovementsEndWhereTheyShould) {
    // Held for the whole test, so that runFor alone decides how far the movements get.
    const ClockHold clock;
    cAnimManager manager;
    Float x = 0, y = 5;
    AnimEntry entry;
    entry.animateTo(&x, 0.2, 10);
    // The manager keeps a copy, so the same entry can be filled again for y. Both copies write
    // through pointers to x and y.
    manager.add(entry);
    // Set only for the second movement, so removeOwner below stops y and leaves x running.
    entry.owner = this;
    entry.animateAfter(&y, 0.1, 0.1, 5, 0);
    manager.add(entry);
    bench::runFor(100);
    EXPECT_TRUE(manager.update());
    // Half of the 0.2 seconds have passed, so x is halfway to 10.
    EXPECT_NEAR(x, 5, 0.01);
    EXPECT_EQ(y, 5); // rests until its time has come
    manager.removeOwner(this);
    bench::runFor(150);
    manager.update();
    // After 250 ms the movement is past its end and must stop at exactly 10. The removed one
    // leaves y where it stood.
    EXPECT_EQ(x, 10);
    EXPECT_EQ(y, 5);
    // With nothing left to move, update returns false.
    EXPECT_FALSE(manager.update());
}
