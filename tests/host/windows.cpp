// Windows, gadgets, areas, lists and trees, used as a user does.
#include <array>
#include <fstream>

#include "tests/support/host.h"

using Ids = std::vector<Int32>;

namespace {

// Notes what the host calls, and lays out what a test gives it.
class Dialog : public GeDialog {
public:
    std::function<Bool(Dialog&)> layout = [](Dialog&) { return true; };
    std::function<void(Int32)> command;
    Bool stays = false;
    std::vector<std::string> calls;
    Ids actions;
    BaseContainer last;

    Bool CreateLayout() override {
        calls.push_back("CreateLayout");
        return layout(*this);
    }
    Bool InitValues() override {
        calls.push_back("InitValues");
        return true;
    }
    Bool Command(Int32 id, const BaseContainer& message) override {
        actions.push_back(id);
        last = message;
        if (command) command(id);
        return true;
    }
    Bool AskClose() override {
        calls.push_back("AskClose");
        return stays;
    }
    void Timer(const BaseContainer&) override { calls.push_back("Timer"); }
    void DestroyWindow() override { calls.push_back("DestroyWindow"); }
    Bool CoreMessage(Int32 id, const BaseContainer&) override {
        calls.push_back("CoreMessage " + std::to_string(id));
        return true;
    }

    Bool openWith(std::function<Bool(Dialog&)> build, Int32 type = dialogType::DLG_TYPE_ASYNC, Int32 subId = 1) {
        layout = std::move(build);
        return Open(type, 1029499, 0, 0, 0, 0, subId);
    }
    template <class T>
    T value() const {
        if constexpr (std::is_same_v<T, String>)
            return last.GetString(actionEntry::BFM_ACTION_VALUE);
        else
            return T(last.GetFloat(actionEntry::BFM_ACTION_VALUE));
    }
};

class Area : public GeUserArea {
public:
    std::vector<std::string> calls;
    std::vector<bench::Point> path;
    Bool taken = true;

    Bool Init() override {
        calls.push_back("Init " + std::to_string(GetWidth()));
        return true;
    }
    Bool GetMinSize(Int32& width, Int32& height) override {
        width = 60;
        height = 40;
        return true;
    }
    void Sized(Int32 width, Int32 height) override {
        calls.push_back("Sized " + std::to_string(width) + " " + std::to_string(height));
    }
    void DrawMsg(Int32 x1, Int32 y1, Int32 x2, Int32 y2, const BaseContainer& message) override {
        const Bool whole = x2 - x1 == GetWidth() && y2 - y1 == GetHeight();
        const Int32 reason = message.GetInt32(drawEntry::reason);
        calls.push_back(std::string("DrawMsg") + (whole ? "" : " part") + (reason ? " focus" : ""));
        if (reason) return;
        SetPen(Vector(1, 0.5, 0));
        FillRect(x1, y1, x2, y2);
        SetPen(hostColor::colorText);
        DrawLine(0, 0, x2, y2);
        SetTextColor(hostColor::colorText);
        DrawText("area", 4, 4);
    }
    Bool InputEvent(const BaseContainer& message) override {
        calls.push_back("InputEvent " + std::to_string(message.GetInt32(inputEntry::BFM_INPUT_CHANNEL)));
        BaseContainer state = message;
        do {
            Int32 x = state.GetInt32(inputEntry::BFM_INPUT_X), y = state.GetInt32(inputEntry::BFM_INPUT_Y);
            Global2Local(x, y);
            path.push_back({x, y});
        } while (message.GetInt32(inputEntry::BFM_INPUT_DEVICE) == inputDevice::mouse &&
                 GetInputState(inputDevice::mouse, message.GetInt32(inputEntry::BFM_INPUT_CHANNEL), state) &&
                 state.GetInt32(inputEntry::BFM_INPUT_VALUE));
        return taken;
    }
    Int32 Message(const BaseContainer& message, BaseContainer& result) override {
        if (message.GetId() != windowMessage::BFM_GETCURSORINFO) return GeUserArea::Message(message, result);
        result.SetInt32(cursorAnswer::RESULT_CURSOR, pointer::pointerPick);
        result.SetString(cursorAnswer::RESULT_BUBBLEHELP, "An area");
        return 1;
    }
};

using WindowTest = HostTest;

} // namespace

// ---- Opening and closing

TEST_F(WindowTest, OpeningMakesTheGadgetsAnew) {
    Dialog window;
    EXPECT_FALSE(window.IsOpen());
    ASSERT_TRUE(window.openWith([](Dialog& w) {
        w.SetTitle("One");
        return w.AddCheckBox(5, 0, 0, 0, "Switch") != nullptr;
    }));
    EXPECT_EQ(window.calls, (std::vector<std::string>{"CreateLayout", "InitValues"}));
    EXPECT_EQ(bench::findWindow(1), &window);
    EXPECT_TRUE(window.SetBool(5, true));
    EXPECT_TRUE(window.Open(dialogType::DLG_TYPE_ASYNC, 1029499)); // to the front only
    Bool on = false;
    EXPECT_TRUE(window.GetBool(5, on));
    EXPECT_TRUE(on);

    window.stays = true;
    EXPECT_FALSE(bench::closeWindow(window));
    window.stays = false;
    EXPECT_TRUE(bench::closeWindow(window));
    EXPECT_EQ(window.calls.back(), "DestroyWindow");
    EXPECT_FALSE(window.GetBool(5, on));
    EXPECT_FALSE(window.Close());
    EXPECT_FALSE(bench::findWindow(1));

    ASSERT_TRUE(window.Open(dialogType::DLG_TYPE_ASYNC, 1029499));
    EXPECT_TRUE(window.GetBool(5, on));
    EXPECT_FALSE(on);
}

TEST_F(WindowTest, RefusedLayoutAndForbiddenWindowsDoNotOpen) {
    Dialog window;
    EXPECT_FALSE(window.openWith([](Dialog&) { return false; }));
    EXPECT_FALSE(window.IsOpen());
    setGuiForbidden(true);
    EXPECT_FALSE(window.openWith([](Dialog&) { return true; }));
}

TEST_F(WindowTest, AWindowMayCloseOrGoInItsOwnCallbacks) {
    Dialog window;
    window.openWith([](Dialog& w) { return w.AddButton(1, 0, 0, 0, "Close") != nullptr; });
    window.command = [&](Int32) { window.Close(); };
    EXPECT_TRUE(bench::press(window, 1));
    EXPECT_FALSE(window.IsOpen());

    auto* gone = new Dialog;
    gone->openWith([](Dialog& w) { return w.AddButton(1, 0, 0, 0, "Delete") != nullptr; });
    gone->command = [&](Int32) { delete gone; };
    EXPECT_TRUE(bench::press(*gone, 1));
    EXPECT_TRUE(openWindows().empty());
}

TEST_F(WindowTest, MessagesReachWindowsThatCloseEachOther) {
    Dialog first, second;
    class Closer : public Dialog {
    public:
        GeDialog* next = nullptr;
        Bool CoreMessage(Int32, const BaseContainer&) override { return next->Close(); }
    } closer;
    closer.next = &first;
    closer.openWith([](Dialog&) { return true; });
    first.openWith([](Dialog&) { return true; });
    second.openWith([](Dialog&) { return true; });
    SendCoreMessage(18034);
    EXPECT_EQ(first.calls.back(), "DestroyWindow");
    EXPECT_EQ(second.calls.back(), "CoreMessage 18034");
}

TEST_F(WindowTest, AModalWindowReturnsWhenItIsClosed) {
    Dialog window;
    prepareModal([](GeDialog& dialog) {
        EXPECT_TRUE(bench::type(dialog, 2, "name"));
        EXPECT_TRUE(bench::closeWindow(dialog));
    });
    EXPECT_TRUE(window.openWith([](Dialog& w) { return w.AddEditText(2, 0) != nullptr; }, dialogType::dialogModal));
    EXPECT_FALSE(window.IsOpen());
    EXPECT_EQ(window.actions, (Ids{2, 2, 2, 2})); // every keystroke
    EXPECT_EQ(window.value<String>(), "name");
    EXPECT_TRUE(window.openWith([](Dialog&) { return true; }, dialogType::dialogModal)); // nobody answers: dismissed
}

TEST_F(WindowTest, TimersFollowTheClock) {
    Dialog window;
    window.openWith([](Dialog& w) {
        w.SetTimer(50);
        return true;
    });
    window.calls.clear();
    bench::runFor(520);
    EXPECT_EQ(std::count(window.calls.begin(), window.calls.end(), "Timer"), 10);
    window.SetTimer(0);
    window.calls.clear();
    bench::runFor(500);
    EXPECT_TRUE(window.calls.empty());
}

// ---- Gadgets

namespace {

enum : Int32 {
    tabs = 10,
    firstPage,
    secondPage,
    title,
    run,
    flag,
    name,
    notes,
    count,
    amount,
    mode,
    tint,
    list,
    canvas,
    linkBox,
    split,
    left,
    right,
    hiddenGroup,
    hiddenFlag,
};

// A window with every kind of gadget.
Bool buildEverything(Dialog& w, GeUserArea& area, SimpleListView& rows) {
    w.SetTitle("Every kind of gadget");
    w.BeginSubMenu("File");
    w.AddMenuEntry(100, "Open...");
    w.AddMenuEntry(101, "Snap to grid");
    w.EndSubMenu();
    w.BeginSubMenu("Help");
    w.EndSubMenu();
    w.FinishMenu();
    w.GroupBeginInMenuLine();
    w.AddStaticText(9, layoutFlag::fillWidth, 180, 0, "Ready");
    w.GroupEnd();

    w.TabGroupBegin(tabs, layoutFlag::fillBoth);
    w.GroupBegin(firstPage, layoutFlag::fillBoth, 1, 0, "General");
    w.GroupBegin(0, layoutFlag::fillWidth, 2, 0, "Values");
    w.GroupBorder(groupBorder::groupBorder6);
    w.AddStaticText(title, layoutFlag::alignLeft, 0, 0, "Name");
    w.AddEditText(name, layoutFlag::fillWidth);
    w.AddStaticText(0, layoutFlag::alignLeft, 0, 0, "Samples");
    w.AddNumberField(count, layoutFlag::alignLeft, 80);
    w.AddStaticText(0, layoutFlag::alignLeft, 0, 0, "Exposure");
    w.AddEditSlider(amount, layoutFlag::fillWidth);
    w.AddStaticText(0, layoutFlag::alignLeft, 0, 0, "Kernel");
    w.AddComboBox(mode, layoutFlag::alignLeft);
    w.AddChild(mode, 3, "Direct lighting");
    w.AddChild(mode, 4, "Path tracing");
    w.AddStaticText(0, layoutFlag::alignLeft, 0, 0, "Tint");
    w.AddColorField(tint, layoutFlag::fillWidth);
    w.AddStaticText(0, layoutFlag::alignLeft, 0, 0, "Target");
    w.AddCustomGui(linkBox, customGui::guiLinkBox, "Target", layoutFlag::fillWidth, 0, 0, BaseContainer());
    w.GroupEnd();
    w.AddCheckBox(flag, layoutFlag::alignLeft, 0, 0, "Keep the environment");
    w.GroupBegin(hiddenGroup, layoutFlag::fillWidth);
    w.AddCheckBox(hiddenFlag, layoutFlag::alignLeft, 0, 0, "Hidden");
    w.GroupEnd();
    w.AddSeparator(0);
    w.GroupBegin(split, layoutFlag::fillBoth, 2, 1, "", groupFlag::BFV_GRIDGROUP_ALLOW_WEIGHTS);
    w.AddListView(list, layoutFlag::fillBoth, 200, 90);
    w.AddUserArea(canvas, layoutFlag::fillBoth, 120, 90);
    w.AttachUserArea(area, canvas);
    w.GroupEnd();
    w.GroupBegin(0, layoutFlag::fillWidth, 2);
    w.AddMultiLineText(notes, layoutFlag::fillWidth, 0, 0, textStyle::textMessages);
    w.AddButton(run, layoutFlag::alignLeft, 0, 0, "Render");
    w.GroupEnd();
    w.GroupEnd();
    w.GroupBegin(secondPage, layoutFlag::fillBoth, 1, 0, "Devices");
    w.AddStaticText(0, layoutFlag::alignLeft, 0, 0, "None");
    w.GroupEnd();
    w.GroupEnd();

    w.SetString(name, "Courtyard");
    w.SetInt32(count, 128, 1, 16000);
    w.SetFloat(amount, 0.75, 0, 2, 0.01);
    w.SetInt32(mode, 4);
    w.SetColor(tint, Vector(0.9, 0.4, 0.2));
    w.SetBool(flag, true);
    w.SetString(notes, "first line\nsecond line");
    w.HideElement(hiddenGroup, true);

    rows.Attach(w, list);
    BaseContainer row;
    for (Int32 i = 0; i < 3; ++i) { // before the columns are known
        row.SetBool(listColumn::chck, i == 1);
        row.SetString(listColumn::name, String("Preset ") + String::IntToString(i));
        rows.SetRow(100 + i, row);
    }
    BaseContainer columns;
    columns.SetInt32(listColumn::chck, listColumn::listColumnCheck);
    columns.SetInt32(listColumn::name, listColumn::LV_COLUMN_TEXT);
    rows.SetLayout(2, columns);
    return true;
}

class GadgetTest : public HostTest {
protected:
    void SetUp() override {
        ASSERT_TRUE(window.openWith([this](Dialog& w) { return buildEverything(w, area, rows); }));
        ASSERT_TRUE(window.actions.empty()); // values from code are no actions
    }
    Area area;
    SimpleListView rows;
    Dialog window;
};

} // namespace

TEST_F(GadgetTest, TheUsersValuesArriveWithTheirActions) {
    EXPECT_TRUE(bench::press(window, run));
    EXPECT_TRUE(bench::press(window, flag));
    EXPECT_FALSE(bench::look(window, flag).value.GetBool());
    EXPECT_TRUE(bench::choose(window, mode, 3));
    EXPECT_FALSE(bench::choose(window, mode, 99));
    EXPECT_TRUE(bench::enter(window, count, 1000000));
    EXPECT_EQ(window.value<Int32>(), 16000);
    EXPECT_TRUE(bench::enter(window, amount, 1.5, true));
    EXPECT_TRUE(window.last.GetBool(actionEntry::inDrag));
    EXPECT_TRUE(bench::enter(window, tint, Vector(0, 1, 0)));
    EXPECT_TRUE(bench::chooseMenu(window, 100));
    EXPECT_EQ(window.actions, (Ids{run, flag, mode, count, amount, tint, 100}));
}

TEST_F(GadgetTest, WhatCannotBeReachedCannotBeUsed) {
    EXPECT_FALSE(bench::press(window, hiddenFlag));
    EXPECT_TRUE(window.Enable(run, false));
    EXPECT_FALSE(bench::press(window, run));
    EXPECT_TRUE(window.SetMenuEntryState(100, false, true));
    EXPECT_FALSE(bench::chooseMenu(window, 100));
    EXPECT_TRUE(bench::findMenuEntry(window, 100).checked);
    EXPECT_TRUE(bench::choose(window, tabs, secondPage));
    EXPECT_FALSE(bench::press(window, flag)); // on the page behind
    EXPECT_EQ(window.actions, Ids{tabs});

    for (Int32 id : {0x7000, 0x7001}) { // never made
        EXPECT_FALSE(window.SetFloat(id, 1));
        EXPECT_FALSE(window.HideElement(id, true));
        EXPECT_FALSE(window.Enable(id, true));
    }
    EXPECT_FALSE(window.SetMenuEntryState(12800, true, false));
}

TEST_F(GadgetTest, ADropDownKeepsAnyNumber) {
    EXPECT_TRUE(window.SetInt32(mode, 0, 1, 1000));
    Int32 value = -1;
    EXPECT_TRUE(window.GetInt32(mode, value));
    EXPECT_EQ(value, 0);
    EXPECT_TRUE(window.RemoveChildren(mode));
    EXPECT_TRUE(window.SetInt32(mode, 12));
    EXPECT_TRUE(window.GetInt32(mode, value));
    EXPECT_EQ(value, 12);
}

TEST_F(GadgetTest, ListsReportWhatHappenedToWhichRow) {
    EXPECT_EQ(rows.GetRowCount(), 3);
    EXPECT_EQ(rows.GetRowId(2), 102);
    EXPECT_TRUE(bench::selectRow(window, list, 101));
    EXPECT_EQ(rows.GetSelectedRow(), 101);
    EXPECT_EQ(window.last.GetInt32(actionEntry::LV_SIMPLE_ITEM_ID), 101);
    EXPECT_TRUE(bench::activateRow(window, list, 102));
    EXPECT_EQ(window.value<Int32>(), listAction::LV_SIMPLE_DOUBLECLICK);
    EXPECT_TRUE(bench::checkRow(window, list, 100, listColumn::chck, true));
    BaseContainer row;
    EXPECT_TRUE(rows.GetRow(100, row));
    EXPECT_TRUE(row.GetBool(listColumn::chck));
    rows.RemoveRow(101);
    EXPECT_FALSE(bench::selectRow(window, list, 101));
}

TEST_F(GadgetTest, ASplitIsMovedByItsWeights) {
    BaseContainer weights;
    EXPECT_TRUE(window.GroupWeightsSave(split, weights));
    EXPECT_EQ(weights.GetInt32(weightsEntry::count), 2);
    EXPECT_GT(weights.GetFloat(weightsEntry::first), 0);
    const Int32 before = area.GetWidth();
    EXPECT_TRUE(bench::moveSplit(window, split, {1, 3}));
    EXPECT_GT(area.GetWidth(), before);
    EXPECT_TRUE(window.GroupWeightsSave(split, weights));
    EXPECT_EQ(weights.GetFloat(weightsEntry::first + 1), 3);
}

TEST_F(GadgetTest, ThePictureShowsTheWindow) {
    BaseObject* target = BaseObject::Alloc(objectType::null);
    target->SetName("Lamp");
    EXPECT_TRUE(bench::dropOnLinkBox(window, linkBox, target));
    window.Enable(run, false);
    const std::string file = home.path + "/window.png";
    ASSERT_TRUE(bench::savePicture(window, file));
    if (const char* keep = std::getenv("KEEP_PICTURES")) bench::savePicture(window, std::string(keep) + "/gadgets.png");

    const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
    ASSERT_EQ(image->Init(Filename(file)), imageResult::IMAGERESULT_OK);
    Int32 left = 0, top = image->GetBh() - 1, seen = 0;
    for (Int32 y = 0; y < image->GetBh(); ++y) { // the area's own colour is in it
        for (Int32 x = 0; x < image->GetBw(); ++x) {
            image->GetPixel(x, y, left, top, seen);
            if (left == 255 && top == 128 && seen == 0) {
                BaseObject::Free(target);
                return;
            }
        }
    }
    ADD_FAILURE() << "The area is not in the picture.";
    BaseObject::Free(target);
}

// ---- Areas

TEST_F(GadgetTest, AnAreaIsSizedThenDrawn) {
    ASSERT_GE(area.calls.size(), 3u);
    EXPECT_EQ(area.calls[0], "Init 120");
    EXPECT_EQ(area.calls[1].rfind("Sized", 0), 0u);
    EXPECT_EQ(area.calls[2], "DrawMsg");
    area.calls.clear();
    area.Redraw();
    EXPECT_EQ(area.calls, std::vector<std::string>{"DrawMsg"});
    EXPECT_GT(area.DrawGetTextWidth("wide text"), area.DrawGetTextWidth("wide"));
    EXPECT_EQ(area.DrawGetTextWidth(""), 0);
}

TEST_F(GadgetTest, ADragIsFollowedWithinOnePress) {
    area.calls.clear();
    EXPECT_TRUE(bench::drag(area, {{5, 5}, {10, 6}, {20, 7}}));
    EXPECT_EQ(area.calls, (std::vector<std::string>{"DrawMsg focus", "InputEvent 1"}));
    ASSERT_EQ(area.path.size(), 3u);
    EXPECT_EQ(area.path[2].x, 20);
    EXPECT_EQ(area.path[2].y, 7);
    EXPECT_TRUE(area.HasFocus());
    EXPECT_EQ(bench::pointerAnswer(window).GetInt32(cursorAnswer::RESULT_CURSOR), pointer::pointerPick);

    area.calls.clear();
    EXPECT_TRUE(bench::pressKey(window, key::keyDelete));
    EXPECT_EQ(area.calls, std::vector<std::string>{"InputEvent 61823"});
    loseFocus(window);
    EXPECT_FALSE(area.HasFocus());
    area.taken = false;
    EXPECT_FALSE(bench::wheel(area, {5, 5}, -1));
}

TEST_F(GadgetTest, BubbleHelpGoesWithTheNextKeyOrClick) {
    const auto isShown = [&] { return bench::pointerAnswer(window).Has(cursorAnswer::RESULT_BUBBLEHELP); };
    bench::hover(area, {5, 5});
    EXPECT_TRUE(isShown());
    bench::pressKey(window, key::keyDelete);
    EXPECT_FALSE(isShown());
    bench::hover(area, {5, 5});
    EXPECT_TRUE(bench::click(area, {5, 5}));
    EXPECT_FALSE(isShown());
}

TEST_F(GadgetTest, AnAreaMayGoWhileItsWindowIsOpen) {
    auto other = std::make_unique<Area>();
    Dialog second;
    second.openWith([&](Dialog& w) { return w.AttachUserArea(*other, w.AddUserArea(1, 0, 50, 50)); });
    other->SetTimer(10);
    other.reset();
    bench::runFor(100);
    EXPECT_TRUE(bench::savePicture(second, home.path + "/second.png"));
}

TEST_F(GadgetTest, NodesAndFilesAreDropped) {
    class Target : public Dialog {
    public:
        Int32 Message(const BaseContainer& message, BaseContainer& result) override {
            Int32 type = 0;
            void* object = nullptr;
            if (message.GetId() != windowMessage::drag || !GetDragObject(message, type, object))
                return GeDialog::Message(message, result);
            if (type != dragType::dragImage) return 0;
            GetDropPosition(message, 1, x, y);
            if (message.GetBool(dragEntry::dropped)) dropped = static_cast<Filename*>(object)->GetString();
            return SetDragDestination(pointer::pointerDrop);
        }
        String dropped;
        Int32 x = 0, y = 0;
    } target;
    Area other;
    target.openWith([&](Dialog& w) { return w.AttachUserArea(other, w.AddUserArea(1, 0, 50, 50)); });
    EXPECT_TRUE(bench::dropFile(other, {7, 8}, "wood.png"));
    EXPECT_EQ(target.dropped, "wood.png");
    EXPECT_EQ(target.x, 7);
    EXPECT_FALSE(bench::dropNodes(other, {7, 8}, {}));
}

// ---- Trees

namespace {

struct Item {
    std::string name;
    std::vector<std::unique_ptr<Item>> children;
    Item* parent = nullptr;
    Bool open = true, selected = false, on = false;

    Item* add(const std::string& text) {
        children.push_back(std::make_unique<Item>(Item{text, {}, this}));
        return children.back().get();
    }
};

class Functions : public TreeViewFunctions {
public:
    Ids clicks;
    Item *dragged = nullptr, *target = nullptr;
    Int32 menuChoice = 0;

    void* GetFirst(void* root, void*) override { return first(static_cast<Item*>(root)); }
    void* GetDown(void*, void*, void* item) override { return first(static_cast<Item*>(item)); }
    void* GetNext(void*, void*, void* item) override {
        const auto& all = static_cast<Item*>(item)->parent->children;
        for (std::size_t i = 0; i + 1 < all.size(); ++i) {
            if (all[i].get() == item) return all[i + 1].get();
        }
        return nullptr;
    }
    String GetName(void*, void*, void* item) override { return static_cast<Item*>(item)->name; }
    Bool IsOpened(void*, void*, void* item) override { return static_cast<Item*>(item)->open; }
    void Open(void*, void*, void* item, Bool on) override { static_cast<Item*>(item)->open = on; }
    Bool IsSelected(void*, void*, void* item) override { return static_cast<Item*>(item)->selected; }
    void Select(void* root, void*, void* item, Int32 mode) override {
        if (mode == selectMode::selectNew) unselect(static_cast<Item*>(root));
        static_cast<Item*>(item)->selected = mode != selectMode::selectRemove;
    }
    Int32 IsChecked(void*, void*, void* item, Int32) override {
        return static_cast<Item*>(item)->on ? checkState::checkOn : checkState::checkOff;
    }
    void SetCheck(void*, void*, void* item, Int32, Bool on) override { static_cast<Item*>(item)->on = on; }
    Int32 GetDragType(void*, void*, void*) override { return 1; }
    Int32 AcceptDragObject(void*, void*, void* over, Int32, void*) override { return over ? 1 : 0; }
    void InsertObject(void*, void*, void* over, Int32, void* item) override {
        target = static_cast<Item*>(over);
        dragged = static_cast<Item*>(item);
    }
    void CreateContextMenu(void*, void*, void*, Int32, BaseContainer& menu) override {
        menu.Clear();
        menu.SetString(1001, "Copy");
    }
    Bool ContextMenuCall(void*, void*, void*, Int32, Int32 id) override { return (menuChoice = id) != 0; }
    Bool HeaderClick(void*, void*, Int32 column, Bool doubleClick) override {
        clicks.push_back(doubleClick ? column : -column);
        return true;
    }

private:
    static Item* first(Item* item) { return item->children.empty() ? nullptr : item->children.front().get(); }
    static void unselect(Item* item) {
        item->selected = false;
        for (auto& child : item->children) unselect(child.get());
    }
};

} // namespace

TEST_F(WindowTest, ATreeAsksItsFunctionsForEverything) {
    enum : Int32 { treeId = 1, checks = 2, names = 3 };
    Item root;
    Item* group = root.add("Group");
    Item* inside = group->add("Inside");
    Item* last = root.add("Last");
    Functions functions;
    Dialog window;
    window.openWith([&](Dialog& w) {
        auto* tree = static_cast<TreeViewGui*>(
            w.AddCustomGui(treeId, customGui::guiTreeView, "tree", layoutFlag::fillBoth, 260, 140, BaseContainer()));
        BaseContainer columns;
        columns.SetInt32(checks, treeColumn::treeColumnCheck);
        columns.SetInt32(names, treeColumn::treeColumnHost);
        tree->SetLayout(2, columns);
        return tree->SetRoot(&root, &functions, nullptr);
    });
    GeUserArea& area = *bench::findArea(window, treeId);
    const Int32 line = area.GetFontHeight() + 2, header = 24;
    const auto row = [&](Int32 number) { return header + number * line + line / 2; };
    if (const char* keep = std::getenv("KEEP_PICTURES")) bench::savePicture(window, std::string(keep) + "/tree.png");

    bench::click(area, {50, row(1)});
    EXPECT_TRUE(inside->selected);
    bench::click(area, {50, row(2)}, {.qualifier = qualifier::qualifierCtrl});
    EXPECT_TRUE(inside->selected && last->selected);
    bench::click(area, {5, row(0)});
    EXPECT_TRUE(group->on);
    bench::click(area, {24, row(0)}); // the fold mark
    EXPECT_FALSE(group->open);
    bench::drag(area, {{60, row(0)}, {60, row(1)}}); // one row less now
    EXPECT_EQ(functions.dragged, group);
    EXPECT_EQ(functions.target, last);
    answerPopup(1001);
    bench::click(area, {50, row(0)}, {.button = mouseChannel::mouseRight});
    EXPECT_EQ(functions.menuChoice, 1001);
    EXPECT_FALSE(bench::pressKey(window, 'Z', qualifier::qualifierCtrl)); // left to the host
    bench::click(area, {50, 5}, {.doubleClick = true});
    EXPECT_EQ(functions.clicks, Ids{names});
}

TEST_F(WindowTest, SeveralRowsOfATreeAreSelectedAndDragged) {
    Item root;
    for (const char* name : {"a", "b", "c", "d", "e"}) root.add(name);
    Functions functions;
    Dialog window;
    window.openWith([&](Dialog& w) {
        auto* tree = static_cast<TreeViewGui*>(
            w.AddCustomGui(1, customGui::guiTreeView, "tree", layoutFlag::fillBoth, 200, 200, BaseContainer()));
        BaseContainer columns;
        columns.SetInt32(1, treeColumn::treeColumnTree);
        tree->SetLayout(1, columns);
        return tree->SetRoot(&root, &functions, nullptr);
    });
    GeUserArea& area = *bench::findArea(window, 1);
    const Int32 line = area.GetFontHeight() + 2;
    const auto at = [&](Int32 row) { return bench::Point{50, 24 + row * line + line / 2}; };
    const auto selected = [&] {
        std::string names;
        for (const auto& item : root.children) names += item->selected ? item->name : "";
        return names;
    };
    constexpr Int32 kShift = qualifier::qualifierShift, kCtrl = qualifier::qualifierCtrl;
    const struct {
        Int32 row, qualifier;
        const char* selected;
    } kClicks[] = {{3, 0, "d"},       {1, kShift, "bcd"}, {4, kShift, "de"},           {0, kCtrl, "ade"},
                   {1, kShift, "ab"}, {3, kCtrl, "abd"},  {4, kCtrl | kShift, "abde"}, {1, kCtrl, "ade"}};
    for (const auto& [row, qualifier, wanted] : kClicks) {
        bench::click(area, at(row), {.qualifier = qualifier});
        EXPECT_EQ(selected(), wanted);
    }
    bench::drag(area, {at(3), at(2), at(1)});
    EXPECT_EQ(selected(), "ade");
    EXPECT_EQ(functions.target, root.children[1].get());
    bench::click(area, at(3));
    EXPECT_EQ(selected(), "d");
}

TEST_F(WindowTest, ATreeThatIsTooNarrowForItsColumnsScrolls) {
    enum : Int32 { first = 1, last = 5 };
    Item root;
    Functions functions;
    Dialog window;
    window.openWith([&](Dialog& w) {
        auto* tree = static_cast<TreeViewGui*>(
            w.AddCustomGui(1, customGui::guiTreeView, "tree", layoutFlag::fillBoth, 200, 140, BaseContainer()));
        BaseContainer columns;
        for (Int32 id = first; id <= last; ++id) columns.SetInt32(id, treeColumn::treeColumnTree); // 80 points each
        tree->SetLayout(last, columns);
        return tree->SetRoot(&root, &functions, nullptr);
    });
    GeUserArea& area = *bench::findArea(window, 1);
    const Int32 right = area.GetWidth() - 5, bar = area.GetHeight() - 4;
    const auto columnAtRight = [&] {
        bench::click(area, {right, 5});
        return -functions.clicks.back();
    };
    EXPECT_LT(columnAtRight(), last);
    bench::wheel(area, {50, 50}, -100, qualifier::qualifierShift);
    EXPECT_EQ(columnAtRight(), last);
    bench::drag(area, {{right, bar}, {0, bar}});
    EXPECT_LT(columnAtRight(), last);
}

TEST_F(WindowTest, ATreeMeasuresOnlyTheRowsInView) {
    class Counting : public Functions {
    public:
        Int32 named = 0, walked = 0;
        String GetName(void* root, void* data, void* item) override {
            ++named;
            return Functions::GetName(root, data, item);
        }
        void* GetNext(void*, void*, void* item) override {
            ++walked;
            return items[std::size_t(std::stoi(static_cast<Item*>(item)->name)) + 1];
        }
        std::vector<Item*> items;
    } functions;
    Item root;
    constexpr Int32 kRows = 5000;
    for (Int32 i = 0; i < kRows; ++i) functions.items.push_back(root.add(std::to_string(i)));
    functions.items.push_back(nullptr);
    Dialog window;
    window.openWith([&](Dialog& w) {
        auto* tree = static_cast<TreeViewGui*>(
            w.AddCustomGui(1, customGui::guiTreeView, "tree", layoutFlag::fillBoth, 200, 140, BaseContainer()));
        BaseContainer columns;
        columns.SetInt32(3, treeColumn::treeColumnHost);
        tree->SetLayout(1, columns);
        return tree->SetRoot(&root, &functions, nullptr);
    });
    EXPECT_LT(functions.named, 100);
    EXPECT_LT(functions.walked, 100);
    GeUserArea& area = *bench::findArea(window, 1);
    bench::wheel(area, {50, 50}, -kRows); // no further than the last row
    bench::click(area, {50, area.GetHeight() - 5});
    EXPECT_TRUE(root.children.back()->selected);
}

TEST_F(GadgetTest, AListShowsTheRowThatIsAskedFor) {
    BaseContainer row;
    for (Int32 i = 0; i < 50; ++i) rows.SetRow(200 + i, row);
    const auto picture = [&](const char* name) {
        const std::string file = home.path + "/" + name;
        EXPECT_TRUE(bench::savePicture(window, file));
        std::ifstream stream(file, std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(stream), {});
    };
    rows.SelectRows(std::array{249}.data(), 1);
    const std::string before = picture("before.png");
    rows.ShowRow(249);
    EXPECT_NE(picture("after.png"), before);
}

// ---- Questions

TEST_F(WindowTest, QuestionsTakeTheirAnswersInTurn) {
    BaseContainer menu;
    menu.SetString(7, "Seven");
    answerPopup(7);
    EXPECT_EQ(ShowPopupMenu(nullptr, 0, 0, menu), 7);
    EXPECT_EQ(ShowPopupMenu(nullptr, 0, 0, menu), 0); // dismissed
    answerPopup("Seven");
    EXPECT_EQ(ShowPopupMenu(nullptr, 0, 0, menu), 7);
    answerYesNo(true);
    EXPECT_TRUE(QuestionDialog("Sure?"));
    EXPECT_FALSE(QuestionDialog("Sure?"));

    Filename path("kept");
    EXPECT_FALSE(FileSelect(FILESELECTTYPE::ANYTHING, FILESELECT::SAVE, "Save", path, "png"));
    EXPECT_EQ(path, Filename("kept"));
    for (const char* chosen : {"out/shot.v2", "out/shot.v2.png"}) {
        answerFile(chosen);
        EXPECT_TRUE(FileSelect(FILESELECTTYPE::ANYTHING, FILESELECT::SAVE, "Save", path, "png"));
        EXPECT_EQ(path, Filename("out/shot.v2.png"));
    }

    String text = "old";
    EXPECT_FALSE(RenameDialog(text));
    std::thread([] { MessageDialog("from elsewhere"); }).join();
    EXPECT_EQ(askedQuestions().back().text, "from elsewhere");
}

TEST_F(WindowTest, TheMainMenuTakesASubMenuInItsPlace) {
    BaseContainer* menu = FindMenuResource("M_EDITOR");
    ASSERT_TRUE(menu);
    EXPECT_FALSE(FindMenuResource("M_OTHER"));
    BaseContainer added;
    added.InsData(menuEntry::menuTitle, "Module");
    added.InsData(menuEntry::menuCommand, "PLUGIN_CMD_1");
    added.InsData(menuEntry::menuCommand, "PLUGIN_CMD_2");
    EXPECT_FALSE(MenuHolds(*menu, "PLUGIN_CMD_2"));
    InsertSubMenu(*menu, "IDS_EDITOR_PIPELINE", added);
    EXPECT_TRUE(MenuHolds(*menu, "PLUGIN_CMD_2"));
    EXPECT_EQ(menu->GetIndexData(3)->GetContainer()->GetString(menuEntry::menuTitle), "Module");
}
