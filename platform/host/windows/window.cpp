// Opening and closing windows, their timers and menus, and how core messages reach them.
#include "platform/host/windows/windows.h"

#include <algorithm>
#include <deque>
#include <limits>

#include "c4d/messages.h"
#include "c4d/plugins.h"
#include "c4d/system.h"
#include "platform/host/documents/undo.h"
#include "platform/host/program/events.h"
#include "platform/host/windows/painting.h"
#include "platform/host/windows/pointer.h"

namespace {

// Keeps the list of open windows and carries dialogs through their life in them. Open creates a
// Window, lets the dialog build its layout, measures and places it, marks it ready and puts it in
// front; takeOut cuts all these ties again for Close, the destructor and a failed CreateLayout.
// Messages and timers go to windows in order of opening, while the list itself is ordered by
// stacking. Any callback may close or delete its dialog, so callers hold the Window by shared
// pointer and check its dialog pointer afterwards: null means closed.
std::vector<std::shared_ptr<Window>> windows; // the front window is the last
// Each entry serves one round of runModal, whichever modal dialog is running then. The lasting
// actions below are used when this queue is empty.
std::deque<std::function<void(GeDialog&)>> modalActions;
std::function<void(GeDialog&)> lastingModalActions;
// Numbers start at 1 and are not reused, so visitWindows can begin after 0 and go on from the last
// one visited.
UInt64 windowCount = 0;

Float ratio = 1;

constexpr Int32 kHostPlace = 100;

// Keeps a window's gadgets alive while the dialog runs, which may close or delete itself.
class DialogCall {
public:
    // The layout is read through the member, since the parameter of the same name has been moved
    // from. This relies on window being declared before layout.
    explicit DialogCall(std::shared_ptr<Window> window) : window(std::move(window)), layout(this->window->layout) {}
    Bool isOpen() const { return window->dialog != nullptr; }

private:
    HostCall call;
    std::shared_ptr<Window> window;
    std::shared_ptr<Layout> layout;
};

std::vector<GeUserArea*> areasOf(Window& window) {
    std::vector<GeUserArea*> areas;
    forEachGadget(window.layout->root, [&](Gadget& gadget) {
        if (gadget.area) areas.push_back(gadget.area);
    });
    return areas;
}

std::vector<SubDialog*> innerDialogsOf(Window& window) {
    std::vector<SubDialog*> dialogs;
    forEachGadget(window.layout->root, [&](Gadget& gadget) {
        if (auto* inner = dynamic_cast<SubDialog*>(gadget.gui.get())) dialogs.push_back(inner);
    });
    return dialogs;
}

template <class T>
Bool contains(const std::vector<T*>& all, const T* one) {
    return std::find(all.begin(), all.end(), one) != all.end();
}

// Visits parts of a window one by one. A callback may delete others, so each is looked for again.
template <class T, class Visit>
void visitParts(const std::shared_ptr<Window>& window, std::vector<T*> (*partsOf)(Window&), Visit visit) {
    // The list is taken once, so parts added meanwhile are not visited. A part that has gone is
    // only compared by address, not touched.
    for (T* part : partsOf(*window)) {
        if (!window->dialog) return;
        if (contains(partsOf(*window), part)) visit(*part);
    }
}

// Visits the open windows in the order of opening; callbacks open and close others.
template <class Visit>
void visitWindows(Visit visit) {
    // Each round searches afresh for the lowest number above the last, because callbacks change
    // the list and its order. Windows stacked as 3, 1, 2 are visited as 1, 2, 3, and one that
    // becomes ready during a visit still gets its turn.
    for (UInt64 last = 0;;) {
        std::shared_ptr<Window> next;
        for (const auto& window : windows) {
            if (window->ready && window->number > last && (!next || window->number < next->number)) next = window;
        }
        if (!next) return;
        last = next->number;
        visit(next);
    }
}

void takeOut(GeDialog& dialog) {
    DialogAccess::State& state = DialogAccess::state(dialog);
    // Emptying the dialog's pointer first makes a second call return at once. The local copy keeps
    // the window alive until the end.
    const std::shared_ptr<Window> window = std::exchange(state.window, nullptr);
    if (!window) return;
    window->dialog = nullptr;
    window->ready = false;
    // A DialogCall may still hold this layout; without an owner, windowOf no longer leads from it
    // to the dialog.
    if (state.layout) state.layout->owner = nullptr;
    state.layout = nullptr;
    std::erase(windows, window);
}

// Where a window opens that names no place: title and menus of the one in front stay in reach.
void placeInFront(Window& window) {
    constexpr Int32 kStep = 24;
    // Called before the new window joins the list, so the last entry is the one it will cover.
    // With that one at x 100, the new one goes to 124.
    const Rect behind = windows.empty() ? Rect{} : windows.back()->place;
    window.place.x = windows.empty() ? kHostPlace : behind.x + kStep;
    window.place.y = windows.empty() ? kHostPlace : behind.y + frameHeight(window);
}

void runModal(const std::shared_ptr<Window>& window) {
    while (window->dialog) {
        if (modalActions.empty()) {
            if (lastingModalActions) lastingModalActions(*window->dialog);
            if (!window->dialog) return;
            // With no actions left the dialog is closed as by the user, and if AskClose refuses,
            // closed all the same. So the loop ends even without prepared actions.
            if (!closeByUser(*window->dialog) && window->dialog) window->dialog->Close();
            return;
        }
        // Taken off the queue before running, as the actions may open another modal dialog that
        // draws from the same queue.
        const auto actions = std::move(modalActions.front());
        modalActions.pop_front();
        actions(*window->dialog);
    }
}

} // namespace

// An inner dialog has no window of its own, so the search climbs through the owners of the outer
// layouts. Null if none of them is in a window.
Window* windowOf(const SubDialog& dialog) {
    const DialogAccess::State& state = DialogAccess::state(dialog);
    if (state.window) return state.window.get();
    return state.outer && state.outer->layout->owner ? windowOf(*state.outer->layout->owner) : nullptr;
}

// ---- GeDialog

GeDialog::GeDialog() = default;
GeDialog::~GeDialog() {
    takeOut(*this);
}

// False lets the window close; an override returns true to refuse.
Bool GeDialog::AskClose() {
    return false;
}
void GeDialog::DestroyWindow() {}

Bool GeDialog::Open(Int32 type, Int32 pluginId, Int32 x, Int32 y, Int32 width, Int32 height, Int32 subId) {
    DialogAccess::State& own = DialogAccess::state(*this);
    // An open dialog only comes to the front; the new arguments are ignored and the layout is not
    // built again.
    if (own.window) {
        bringToFront(*this);
        return true;
    }
    if (IsGuiForbidden()) return false;

    const auto window = std::make_shared<Window>();
    window->dialog = this;
    window->type = type;
    window->pluginId = pluginId;
    window->subId = subId;
    window->number = ++windowCount;
    window->place = {x, y, 0, 0};
    // One negative coordinate is enough to count as unplaced. Such a popup opens at the pointer,
    // other windows are placed by placeInFront.
    const Bool isPlaced = x >= 0 && y >= 0, isPopup = type == dialogType::DLG_TYPE_ASYNC_POPUP_RESIZEABLE;
    if (!isPlaced && isPopup) {
        window->place.x = pointerState().x;
        window->place.y = pointerState().y;
    }
    window->askedWidth = std::max(width, 0);
    window->askedHeight = std::max(height, 0);
    // Set before CreateLayout, so that titles, timers and menus it sets find their window.
    own.window = window;
    own.layout = window->layout = std::make_shared<Layout>(this);

    // Has to follow the creation of the layout, because it copies the window's layout pointer to
    // keep the gadgets alive.
    const DialogCall call(window);
    if (!CreateLayout()) {
        takeOut(*this);
        return false;
    }
    if (call.isOpen()) InitValues();
    // Catches a close in CreateLayout as well as in InitValues. From here on the dialog may be
    // gone, so the result comes from call and not from a member.
    if (!call.isOpen()) return false;
    window->layout->open = {&window->layout->root};
    layOut(*window);
    if (!isPlaced && !isPopup) placeInFront(*window);
    // Until now visitWindows, stackedWindows and IsOpen pass over the window, so nothing is sent
    // to a half-built layout.
    window->ready = true;
    // This also enters the window in the list. The window that was in front hears that it lost
    // focus and may close this one in reply, hence the check after it.
    bringToFront(*this);
    if (!call.isOpen()) return false;
    visitParts(window, areasOf, [](GeUserArea& area) { drawArea(area); });
    // Comes back once the dialog is closed, so for a modal dialog true does not mean that it is
    // still open.
    if (type == dialogType::dialogModal) runModal(window);
    return true;
}

Bool GeDialog::Close() {
    if (!DialogAccess::state(*this).window) return false;
    const DialogCall call(DialogAccess::state(*this).window);
    // Comes before DestroyWindow, so a Close called from there finds no window and returns false.
    takeOut(*this);
    DestroyWindow();
    return true;
}

Bool GeDialog::IsOpen() const {
    const auto& window = DialogAccess::state(*this).window;
    return window && window->ready;
}

Bool GeDialog::RestoreLayout(Int32 pluginId, Int32 subId, LayoutRecord* record) {
    if (!record ||
        !Open(dialogType::DLG_TYPE_ASYNC, pluginId, record->x, record->y, record->width, record->height, subId))
        return false;
    // A record without a full size keeps the size that Open worked out.
    if (record->width > 0 && record->height > 0) resizeWindow(*windowOf(*this), record->width, record->height);
    return true;
}

void GeDialog::SetTitle(const String& title) {
    if (const auto& window = DialogAccess::state(*this).window) window->title = title;
}

void GeDialog::SetTimer(Int32 milliseconds) {
    const auto& window = DialogAccess::state(*this).window;
    if (!window) return;
    // Zero or less switches the timer off, as both due and nextWindowTick skip such intervals.
    window->interval = std::max(milliseconds, 0);
    window->nextTick = GeGetMilliSeconds() + window->interval;
}

Float GeDialog::GetPixelRatio() const {
    return DialogAccess::state(*this).window ? ratio : 1;
}

Bool GeDialog::CheckCoreMessage(const BaseContainer&) {
    const auto& window = DialogAccess::state(*this).window;
    // True once for each new message number: with 4 seen and 5 current, the first call stores 5
    // and returns true, the next returns false.
    return window && std::exchange(window->seenMessage, coreMessageNumber()) != coreMessageNumber();
}

void resizeWindow(Window& window, Int32 width, Int32 height) {
    window.askedWidth = window.place.width = std::max(width, 1);
    window.askedHeight = window.place.height = std::max(height, 1);
    HostCall call;
    layOut(window);
}

// ---- The menu bar

namespace {

Bool addMenuItem(const GeDialog& dialog, MenuItem::Kind kind, Int32 id, const String& text) {
    const auto& window = DialogAccess::state(dialog).window;
    if (!window) return false;
    auto& items = window->openMenus.back()->items;
    items.push_back(std::make_unique<MenuItem>(MenuItem{kind, id, text, true, false, {}}));
    // Later items go into this submenu until EndSubMenu. Items are held by pointer, so the address
    // stays good when the list grows.
    if (kind == MenuItem::sub) window->openMenus.push_back(items.back().get());
    return true;
}

Bool setMenuState(MenuItem& menu, Int32 id, Bool enabled, Bool checked) {
    Bool found = false;
    for (const auto& item : menu.items) {
        if (item->kind == MenuItem::entry && item->id == id) {
            item->enabled = enabled;
            item->checked = checked;
            found = true;
        }
        // Does not stop at the first match: every entry with this id is changed, in submenus too.
        found |= setMenuState(*item, id, enabled, checked);
    }
    return found;
}

} // namespace

void GeDialog::ClearMenu() {
    const auto& window = DialogAccess::state(*this).window;
    if (!window) return;
    window->menu.items.clear();
    // The old list may point into submenus that were just deleted, so it starts again with the bar
    // itself.
    window->openMenus = {&window->menu};
}

Bool GeDialog::BeginSubMenu(const String& title) {
    return addMenuItem(*this, MenuItem::sub, 0, title);
}

Bool GeDialog::EndSubMenu() {
    const auto& window = DialogAccess::state(*this).window;
    // The bar itself stays on the list, since addMenuItem needs a last element to add to.
    if (!window || window->openMenus.size() < 2) return false;
    window->openMenus.pop_back();
    return true;
}

Bool GeDialog::AddMenuEntry(Int32 id, const String& text) {
    return addMenuItem(*this, MenuItem::entry, id, text);
}
Bool GeDialog::AddMenuCommand(Int32 pluginId) {
    return addMenuItem(*this, MenuItem::command, pluginId, String());
}
Bool GeDialog::AddMenuSeparator() {
    return addMenuItem(*this, MenuItem::separator, 0, String());
}
Bool GeDialog::FinishMenu() {
    return DialogAccess::state(*this).window != nullptr;
}

Bool GeDialog::SetMenuEntryState(Int32 id, Bool enabled, Bool checked) {
    const auto& window = DialogAccess::state(*this).window;
    return window && setMenuState(window->menu, id, enabled, checked);
}

// ---- The keyboard

namespace {

// An area hears of the change and is drawn with it as the reason.
void tellFocus(const std::shared_ptr<Window>& window, GeUserArea* area, Int32 id) {
    const DialogCall call(window);
    BaseContainer result;
    window->dialog->Message(BaseContainer(id), result);
    // The dialog's answer may have rebuilt the layout, so the area is drawn only if it is still
    // found there.
    if (call.isOpen() && contains(areasOf(*window), area)) drawArea(*area, id);
}

} // namespace

void giveFocus(Window& window, Gadget* gadget) {
    if (!window.dialog) return;
    // Callbacks below may close the dialog, which drops its share of the window; this copy keeps
    // the reference valid.
    const std::shared_ptr<Window> held = DialogAccess::state(*window.dialog).window;
    GeUserArea* area = gadget ? gadget->area : nullptr;
    const Int32 id = gadget ? gadget->id : 0;
    // The old area is told before the new one. That may close the dialog, so it is checked again
    // before the focus moves.
    if (window.focusedArea && window.focusedArea != area) {
        tellFocus(held, window.focusedArea, windowMessage::BFM_LOSTFOCUS);
        window.focusedArea = nullptr;
    }
    if (!window.dialog) return;
    window.focus = id;
    if (!area || area == window.focusedArea) return;
    window.focusedArea = area;
    tellFocus(held, area, windowMessage::gotFocus);
}

void loseFocus(GeDialog& dialog) {
    const std::shared_ptr<Window> window = DialogAccess::state(dialog).window;
    if (!window) return;
    giveFocus(*window, nullptr);
    // giveFocus may already have closed the dialog, so isOpen is asked before the dialog itself is
    // told.
    const DialogCall call(window);
    BaseContainer result;
    if (call.isOpen()) window->dialog->Message(BaseContainer(windowMessage::BFM_LOSTFOCUS), result);
}

void bringToFront(GeDialog& dialog) {
    const std::shared_ptr<Window> window = DialogAccess::state(dialog).window;
    const std::shared_ptr<Window> last = windows.empty() ? nullptr : windows.back();
    if (!window || window == last) return;
    // Removes nothing for a window that is just opening. The list is in its new order before
    // loseFocus runs callbacks that may use it.
    std::erase(windows, window);
    windows.push_back(window);
    if (last) loseFocus(*last->dialog);
}

// ---- For the turns of the GUI thread

std::vector<std::shared_ptr<Window>> openWindows() {
    std::vector<std::shared_ptr<Window>> open;
    visitWindows([&](const auto& window) { open.push_back(window); });
    return open;
}

// From back to front, unlike openWindows. It is a copy, so callers may open and close windows
// while going through it.
std::vector<std::shared_ptr<Window>> stackedWindows() {
    std::vector<std::shared_ptr<Window>> stack = windows;
    std::erase_if(stack, [](const auto& window) { return !window->ready; });
    return stack;
}

Float screenRatio() {
    return ratio;
}

void setScreenRatio(Float wanted) {
    ratio = std::clamp(wanted, 0.5, 4.0);
    visitWindows([](const std::shared_ptr<Window>& window) {
        const DialogCall call(window);
        layOut(*window);
    });
}

void sendToWindows(Int32 id, const BaseContainer& message) {
    visitWindows([&](const std::shared_ptr<Window>& window) {
        const DialogCall call(window);
        window->dialog->CoreMessage(id, message);
        // The dialog hears the message first, then its inner dialogs, then its areas. Each step
        // may close it, which ends the rest.
        if (!call.isOpen()) return;
        visitParts(window, innerDialogsOf, [&](SubDialog& inner) { inner.CoreMessage(id, message); });
        visitParts(window, areasOf, [&](GeUserArea& area) { area.CoreMessage(id, message); });
    });
}

Bool tickWindows() {
    Bool any = false;
    const auto due = [&](Float64 interval, Float64& next) {
        const Float64 now = GeGetMilliSeconds();
        if (interval <= 0 || next > now) return false;
        // Counted from now, so a late timer fires once and does not catch up: interval 100, due at
        // 500, run at 730, next at 830. It is set before the callback, so a SetTimer in there has
        // the last word.
        next = now + interval;
        return any = true;
    };
    visitWindows([&](const std::shared_ptr<Window>& window) {
        const DialogCall call(window);
        if (due(window->interval, window->nextTick)) window->dialog->Timer(BaseContainer(windowMessage::timer));
        if (!call.isOpen()) return;
        visitParts(window, areasOf, [&](GeUserArea& area) {
            AreaAccess::State& state = AreaAccess::state(area);
            BaseContainer result;
            if (due(state.interval, state.nextTick)) area.Message(BaseContainer(windowMessage::timer), result);
        });
    });
    return any;
}

// Infinity if no timer is running. The time can lie in the past when a tick is overdue.
Float64 nextWindowTick() {
    Float64 next = std::numeric_limits<Float64>::infinity();
    for (const auto& window : windows) {
        if (!window->ready) continue;
        if (window->interval > 0) next = std::min(next, window->nextTick);
        for (const GeUserArea* area : areasOf(*window)) {
            const AreaAccess::State& state = AreaAccess::state(*area);
            if (state.interval > 0) next = std::min(next, state.nextTick);
        }
    }
    return next;
}

Bool closeByUser(GeDialog& dialog) {
    const std::shared_ptr<Window> window = DialogAccess::state(dialog).window;
    if (!window) return true;
    const DialogCall call(window);
    // The dialog refused, but it may have closed itself while being asked; true is returned only
    // then.
    if (window->dialog->AskClose()) return !call.isOpen();
    if (call.isOpen()) window->dialog->Close();
    return true;
}

void askWindowsToClose() {
    visitWindows([](const std::shared_ptr<Window>& window) { closeByUser(*window->dialog); });
}

void closeWindows() {
    // Closes without asking, so AskClose cannot keep a window open here.
    visitWindows([](const std::shared_ptr<Window>& window) { window->dialog->Close(); });
}

void prepareModal(std::function<void(GeDialog&)> actions) {
    modalActions.push_back(std::move(actions));
}

void answerModal(std::function<void(GeDialog&)> actions) {
    // Stays in force for later modal dialogs until replaced; an empty function switches it off.
    lastingModalActions = std::move(actions);
}
