#include "platform/host/testing.h"

#include <algorithm>
#include <chrono>
#include <optional>

#include "c4d/customData.h"
#include "platform/host/documents/undo.h"
#include "platform/host/program/events.h"
#include "platform/host/windows/gadget.h"
#include "platform/host/windows/lists.h"
#include "platform/host/windows/painting.h"
#include "platform/host/windows/pointer.h"

namespace bench {

// ---- The GUI thread

// On a busy machine a running render posts its next picture, and timers are due again, before the last is drawn: it has
// `patience` to come to an end.
static Bool settleWithin(std::chrono::milliseconds patience) {
    constexpr Int32 kTooMany = 1000;
    const auto start = std::chrono::steady_clock::now();
    for (Int32 turn = 0; turn < kTooMany; ++turn) {
        if (!runTurn()) return true;
        if (!hasOwnWork() && std::chrono::steady_clock::now() - start > patience) return true;
    }
    return false;
}

Bool settle() {
    return settleWithin(std::chrono::milliseconds(500));
}

void runFor(Float64 milliseconds) {
    const ClockHold hold; // a busy machine changes nothing
    const Float64 end = GeGetMilliSeconds() + milliseconds;
    for (;;) {
        settleWithin(std::chrono::milliseconds(10)); // there are many such steps
        const Float64 left = end - GeGetMilliSeconds();
        if (left <= 0) return;
        advanceClock(std::min(left, timeToNextTurn()));
    }
}

Bool waitUntil(const std::function<Bool()>& done, Float64 atMost) {
    const Float64 end = GeGetMilliSeconds() + atMost;
    for (;;) {
        runTurn();
        if (done()) return true;
        const Float64 left = end - GeGetMilliSeconds();
        if (left <= 0) return false;
        waitForTurn(std::min(left, 5.0));
    }
}

namespace {

// A gadget that the user can reach.
Gadget* reach(const SubDialog& dialog, Int32 id) {
    Gadget* gadget = findGadget(dialog, id);
    if (!gadget || !gadget->isShown() || !gadget->isEnabled()) return nullptr;
    scrollTo(*gadget);
    return gadget;
}

BaseContainer pointerMessage(Int32 id) {
    BaseContainer message(id);
    message.SetInt32(dragEntry::screenX, pointerState().x);
    message.SetInt32(dragEntry::screenY, pointerState().y);
    return message;
}

void movePointerTo(const GeUserArea& area, Point at, Int32 qualifier = 0) {
    area.LocalToScreen(at.x, at.y);
    movePointer({at.x, at.y, qualifier});
}

// The dialog may take the input, else the area gets it.
Bool sendInput(GeUserArea& area, const BaseContainer& message) {
    GeDialog* dialog = area.GetDialog();
    if (!dialog) return false;
    HostCall call;
    BaseContainer result;
    if (dialog->Message(message, result)) return true;
    return area.GetDialog() && area.InputEvent(message);
}

} // namespace

// ---- Windows

GeDialog* findWindow(Int32 subId) {
    GeDialog* found = nullptr;
    for (const auto& window : openWindows()) {
        if (window->subId == subId) found = window->dialog;
    }
    return found;
}

Bool restoreWindow(Int32 pluginId, const LayoutRecord& record) {
    CommandPlugin* plugin = findCommand(pluginId);
    LayoutRecord copy = record;
    HostCall call;
    return plugin && plugin->data->RestoreLayout(&copy);
}

Bool closeWindow(GeDialog& dialog) {
    return closeByUser(dialog);
}

Bool resizeWindow(GeDialog& dialog, Int32 width, Int32 height) {
    Window* window = windowOf(dialog);
    if (window) ::resizeWindow(*window, width, height);
    return window != nullptr;
}

namespace {

const MenuItem* findMenuItem(const MenuItem& menu, Int32 id) {
    for (const auto& item : menu.items) {
        if (item->id == id && (item->kind == MenuItem::entry || item->kind == MenuItem::command)) return item.get();
        if (const MenuItem* found = findMenuItem(*item, id)) return found;
    }
    return nullptr;
}

} // namespace

MenuEntry menuBar(const GeDialog& dialog) {
    const Window* window = windowOf(dialog);
    return window ? readMenu(window->menu) : MenuEntry();
}

MenuState findMenuEntry(const GeDialog& dialog, Int32 id) {
    const MenuEntry bar = menuBar(dialog);
    const MenuEntry* entry = bar.find(id);
    return entry ? MenuState{true, entry->enabled, entry->checked, entry->text} : MenuState();
}

Bool chooseMenu(GeDialog& dialog, Int32 id) {
    bringToFront(dialog);
    const Window* window = windowOf(dialog);
    const MenuItem* item = window ? findMenuItem(window->menu, id) : nullptr;
    if (!item || !item->enabled) return false;
    if (item->kind == MenuItem::command) {
        CallCommand(id);
        return true;
    }
    BaseContainer message(windowMessage::action);
    message.SetInt32(actionEntry::gadgetId, id);
    message.SetBool(actionEntry::BFM_ACTION_VALUE, true);
    sendAction(dialog, message);
    return true;
}

Bool savePicture(GeDialog& dialog, const std::string& path, Bool unfolded) {
    Window* window = windowOf(dialog);
    return window && writePng(paintWindow(*window, unfolded).get(), path);
}

Bool savePicture(GeUserArea& area, const std::string& path) {
    return writePng(AreaAccess::state(area).surface, path);
}

Bool saveScreen(const std::string& path, const std::vector<OpenMenu>& menus) {
    return writePng(paintScreen(menus).get(), path);
}

OpenMenu openMenu(const GeDialog& dialog, const String& title) {
    const Window* window = windowOf(dialog);
    if (!window) return {};
    for (const auto& [menu, place] : menuTitles(*window)) {
        if (menu.text == title) return {menu, window->place.x + place.x - 4, window->place.y};
    }
    return {};
}

OpenMenu openChoices(const SubDialog& dialog, Int32 id) {
    const Gadget* gadget = findGadget(dialog, id);
    const Window* window = windowOf(dialog);
    if (!gadget || !window) return {};
    const Rect& place = gadget->place;
    return {readChoices(*gadget), window->place.x + place.x, window->place.y + place.y + place.height};
}

OpenMenu openPopup(const Question& popup) {
    return {readMenu(popup.entries), popup.x, popup.y};
}

GadgetState look(const SubDialog& dialog, Int32 id) {
    const Gadget* gadget = findGadget(dialog, id);
    if (!gadget) return {};
    GadgetState state{true, gadget->isShown(), gadget->isEnabled(), gadget->text};
    state.value = gadget->gui ? gadget->gui->GetData() : gadget->value;
    state.minimum = gadget->range.minimum;
    state.maximum = gadget->range.maximum;
    for (const Gadget::Choice& choice : gadget->choices) state.choices.emplace_back(choice.id, choice.text);
    if (const auto* page = dynamic_cast<HtmlViewGui*>(gadget->gui.get())) {
        state.address = DialogAccess::url(*page);
        state.addressMode = DialogAccess::urlMode(*page);
    }
    state.contentWidth = gadget->contentWidth;
    state.seenWidth = gadget->seen.width;
    return state;
}

GeUserArea* findArea(const SubDialog& dialog, Int32 id) {
    const Gadget* gadget = findGadget(dialog, id);
    return gadget ? gadget->area : nullptr;
}

const BaseContainer& pointerAnswer(const GeDialog& dialog) {
    const Window* window = windowOf(dialog);
    return window ? window->pointerAnswer : BaseContainer::kEmpty;
}

// ---- Gadgets

Bool press(SubDialog& dialog, Int32 id) {
    Gadget* gadget = reach(dialog, id);
    if (!gadget) return false;
    bringToFront(*dialog.GetWindow());
    GeData value(true);
    if (auto* button = dynamic_cast<BitmapButtonGui*>(gadget->gui.get())) {
        if (button->GetSettings().GetBool(buttonSetting::toggle)) button->SetToggle(!button->GetToggle());
        value = button->GetToggle();
    } else if (gadget->kind == Gadget::checkBox) {
        value = gadget->value = !gadget->value.GetBool();
    } else if (gadget->kind != Gadget::button) {
        return false;
    }
    sendAction(*gadget, value);
    return true;
}

Bool choose(SubDialog& dialog, Int32 id, Int32 choice) {
    Gadget* gadget = reach(dialog, id);
    if (!gadget) return false;
    const auto isOffered = [&] {
        if (gadget->kind == Gadget::comboBox)
            return std::any_of(gadget->choices.begin(), gadget->choices.end(),
                               [&](const Gadget::Choice& each) { return each.id == choice; });
        return gadget->kind == Gadget::tabGroup &&
               std::any_of(gadget->children.begin(), gadget->children.end(),
                           [&](const auto& page) { return page->id == choice && !page->hidden; });
    };
    if (!isOffered()) return false;
    bringToFront(*dialog.GetWindow());
    gadget->value = choice;
    if (gadget->kind == Gadget::tabGroup) layOut(*windowOf(dialog));
    sendAction(*gadget, choice);
    return true;
}

Bool type(SubDialog& dialog, Int32 id, const String& text) {
    for (Int32 length = text.IsEmpty() ? 0 : 1; length <= text.GetLength(); ++length) {
        Gadget* gadget = reach(dialog, id); // looked for again: a keystroke may rebuild the window
        const Bool takesText = gadget && (gadget->kind == Gadget::editText || gadget->kind == Gadget::multiLineText);
        if (!takesText || (gadget->style & textStyle::textReadOnly) == textStyle::textReadOnly) return false;
        bringToFront(*dialog.GetWindow());
        gadget->value = text.Left(length);
        sendAction(*gadget, gadget->value);
    }
    return true;
}

Bool enter(SubDialog& dialog, Int32 id, const GeData& value, Bool inDrag) {
    Gadget* gadget = reach(dialog, id);
    if (!gadget || (!gadget->isNumber() && gadget->kind != Gadget::colorField)) return false;
    bringToFront(*dialog.GetWindow());
    switch (gadget->value.GetType()) {
    case dataType::typeInt32:
        gadget->value = Int32(std::clamp(Float(value.GetInt32()), gadget->range.minimum, gadget->range.maximum));
        break;
    case dataType::typeFloat:
        gadget->value = std::clamp(value.GetFloat(), gadget->range.minimum, gadget->range.maximum);
        break;
    default:
        gadget->value = value;
    }
    sendAction(*gadget, GeData(gadget->value), inDrag);
    return true;
}

Bool fold(SubDialog& dialog, Int32 id, Bool open) {
    Gadget* group = reach(dialog, id);
    auto* view = dynamic_cast<DescriptionGui*>(&dialog);
    if (!group || !group->foldable || !view) return false;
    DialogAccess::state(*view).openGroups[id] = open;
    group->folded = !open;
    layOut(*windowOf(dialog));
    return true;
}

Bool scroll(SubDialog& dialog, Int32 id, Int32 distance) {
    Gadget* gadget = reach(dialog, id);
    if (!gadget || !gadget->scrolls()) return false;
    gadget->scrollY += distance;
    layOut(*windowOf(dialog)); // which holds it in its range
    return true;
}

static Bool addNodes(SubDialog& dialog, Int32 id, const std::vector<BaseList2D*>& nodes, Bool keep) {
    Gadget* gadget = reach(dialog, id);
    auto* list = gadget ? dynamic_cast<InExcludeGui*>(gadget->gui.get()) : nullptr;
    if (!list) return false;
    const GeData before = list->GetData();
    const auto* known = keep ? before.GetCustomData<InExcludeData>() : nullptr;
    InExcludeData data = known ? *known : InExcludeData();
    for (BaseList2D* node : nodes) data.InsertObject(node, 1);
    list->SetData(GeData(data));
    sendAction(*gadget, list->GetData());
    return true;
}

Bool setNodes(SubDialog& dialog, Int32 id, const std::vector<BaseList2D*>& nodes) {
    return addNodes(dialog, id, nodes, false);
}

Bool dropOnList(SubDialog& dialog, Int32 id, BaseList2D* node) {
    return addNodes(dialog, id, {node}, true);
}

Bool moveSplit(GeDialog& dialog, Int32 group, const std::vector<Float>& weights) {
    Gadget* gadget = reach(dialog, group);
    if (!gadget || !(gadget->groupFlags & groupFlag::BFV_GRIDGROUP_ALLOW_WEIGHTS)) return false;
    gadget->weights = weights;
    layOut(*windowOf(dialog));
    BaseContainer message(windowMessage::splitMoved), result;
    message.SetInt32(actionEntry::gadgetId, group);
    HostCall call;
    dialog.Message(message, result);
    return true;
}

Bool dropOnLinkBox(SubDialog& dialog, Int32 id, BaseList2D* node) {
    Gadget* gadget = reach(dialog, id);
    auto* link = gadget ? dynamic_cast<LinkBoxGui*>(gadget->gui.get()) : nullptr;
    if (!link) return false;
    Bool accepted = false;
    BaseContainer question(windowMessage::nodeOverLinkBox), result;
    question.SetInt32(actionEntry::gadgetId, id);
    question.SetPointer(linkEntry::node, node);
    question.SetPointer(linkEntry::accepted, &accepted);
    HostCall call;
    if (dialog.Message(question, result) && !accepted) return false;
    link->SetLink(node);
    sendAction(*gadget, link->GetData());
    return true;
}

Bool followLink(SubDialog& dialog, Int32 id, const String& address) {
    const Gadget* gadget = reach(dialog, id);
    const auto* page = gadget ? dynamic_cast<HtmlViewGui*>(gadget->gui.get()) : nullptr;
    if (page) DialogAccess::followLink(*page, address);
    return page != nullptr;
}

// ---- Lists

namespace {

Gadget* reachRow(SubDialog& dialog, Int32 id, Int32 row) {
    Gadget* gadget = reach(dialog, id);
    return gadget && gadget->list && (row < 0 || gadget->list->find(row)) ? gadget : nullptr;
}

void sendRow(Gadget& gadget, Int32 what, Int32 row, const BaseContainer& more = {}) {
    BaseContainer entries = more;
    entries.SetInt32(actionEntry::LV_SIMPLE_ITEM_ID, row);
    sendAction(gadget, what, false, &entries);
}

} // namespace

Bool selectRow(SubDialog& dialog, Int32 id, Int32 row) {
    Gadget* gadget = reachRow(dialog, id, row);
    if (!gadget) return false;
    for (ListRows::Row& each : gadget->list->rows) each.selected = each.id == row;
    sendRow(*gadget, listAction::listSelection, row);
    return true;
}

Bool activateRow(SubDialog& dialog, Int32 id, Int32 row, Bool doubleClick) {
    Gadget* gadget = reachRow(dialog, id, row);
    if (gadget && row >= 0)
        sendRow(*gadget, doubleClick ? listAction::LV_SIMPLE_DOUBLECLICK : listAction::listEnter, row);
    return gadget && row >= 0;
}

Bool checkRow(SubDialog& dialog, Int32 id, Int32 row, Int32 column, Bool on) {
    Gadget* gadget = reachRow(dialog, id, row);
    if (!gadget || row < 0 || gadget->list->columns.GetInt32(column) != listColumn::listColumnCheck) return false;
    gadget->list->find(row)->values.SetBool(column, on);
    BaseContainer entries;
    entries.SetBool(actionEntry::listChecked, on);
    sendRow(*gadget, listAction::listCheck, row, entries);
    return true;
}

// ---- Mouse and keyboard

void hover(GeUserArea& area, Point at) {
    movePointerTo(area, at);
    GeDialog* dialog = area.GetDialog();
    if (!dialog) return;
    HostCall call;
    BaseContainer answer;
    dialog->Message(pointerMessage(windowMessage::BFM_GETCURSORINFO), answer);
    if (Window* window = windowOf(*dialog)) window->pointerAnswer = answer;
}

Bool hover(SubDialog& dialog, Int32 id) {
    Gadget* gadget = findGadget(dialog, id);
    Window* window = windowOf(dialog);
    if (!window || !gadget || !gadget->isShown()) return false;
    scrollTo(*gadget);
    const Rect& place = gadget->place;
    if (gadget->area) {
        hover(*gadget->area, {place.width / 2, place.height / 2});
        return true;
    }
    movePointer({window->place.x + place.x + place.width / 2, window->place.y + place.y + place.height / 2});
    HostCall call;
    BaseContainer answer;
    dialog.GetWindow()->Message(pointerMessage(windowMessage::BFM_GETCURSORINFO), answer);
    if (windowOf(dialog) != window) return true;
    if (!answer.Has(cursorAnswer::RESULT_BUBBLEHELP))
        answer.SetString(cursorAnswer::RESULT_BUBBLEHELP, gadget->toolTip);
    window->pointerAnswer = answer;
    return true;
}

void hoverAway(GeDialog& dialog) {
    Window* window = windowOf(dialog);
    if (!window) return;
    HostCall call;
    BaseContainer answer;
    dialog.Message(BaseContainer(windowMessage::pointerLeft), answer);
    if (windowOf(dialog) == window) window->pointerAnswer = answer;
}

// Bubble help is for somebody who waits: it goes with the next button or key.
static void hideHelp(GeDialog& dialog) {
    if (Window* window = windowOf(dialog)) window->pointerAnswer.RemoveData(cursorAnswer::RESULT_BUBBLEHELP);
}

Bool click(GeUserArea& area, Point at, Mouse mouse) {
    return drag(area, {at}, mouse);
}

Bool drag(GeUserArea& area, const std::vector<Point>& path, Mouse mouse) {
    std::vector<DragStep> steps;
    for (const Point& at : path) steps.push_back({at, mouse.qualifier});
    return dragSlowly(area, steps, mouse);
}

Bool dragSlowly(GeUserArea& area, const std::vector<DragStep>& steps, Mouse mouse) {
    const Gadget* gadget = AreaAccess::state(area).gadget;
    if (steps.empty() || !gadget || !gadget->isShown() || !area.GetDialog()) return false;
    bringToFront(*area.GetDialog());
    hover(area, steps.front().at);
    if (!area.GetDialog()) return false;
    hideHelp(*area.GetDialog());
    giveFocus(*windowOf(*area.GetDialog()), AreaAccess::state(area).gadget);
    std::vector<PointerState> states;
    for (const DragStep& step : steps) {
        Point at = step.at;
        area.LocalToScreen(at.x, at.y);
        states.push_back({at.x, at.y, step.qualifier, step.after, step.look});
    }
    movePointer(states.front());
    states.erase(states.begin());
    prepareDrag(std::move(states));
    std::optional<ClockHold> hold; // only the steps' own time passes
    if (std::any_of(steps.begin(), steps.end(), [](const DragStep& step) { return step.after > 0; })) hold.emplace();
    return sendInput(area, inputMessage(inputDevice::mouse, mouse.button, 1, mouse.doubleClick));
}

Bool wheel(GeUserArea& area, Point at, Int32 steps, Int32 qualifier, Int32 device) {
    movePointerTo(area, at, qualifier);
    return sendInput(area, inputMessage(device, mouseChannel::mouseWheel, steps));
}

Bool pressKey(GeDialog& dialog, Int32 key, Int32 qualifier) {
    bringToFront(dialog);
    hideHelp(dialog);
    movePointer({pointerState().x, pointerState().y, qualifier});
    const Window* window = windowOf(dialog);
    const BaseContainer message = inputMessage(inputDevice::keyboard, key, 1);
    if (window && window->focusedArea) return sendInput(*window->focusedArea, message);
    HostCall call;
    BaseContainer result;
    return dialog.Message(message, result) != 0;
}

void holdKey(Int32 key, Bool down) {
    ::holdKey(key, down);
}

// ---- Drag and drop

Bool dropObject(GeUserArea& area, Point at, Int32 type, void* object) {
    GeDialog* dialog = area.GetDialog();
    if (!dialog) return false;
    HostCall call;
    const auto send = [&](Bool dropped) {
        movePointerTo(area, at);
        BaseContainer message = pointerMessage(windowMessage::drag), result;
        message.SetBool(dragEntry::dropped, dropped);
        message.SetInt32(kDraggedType, type);
        message.SetPointer(kDraggedObject, object);
        return dialog->Message(message, result) != 0;
    };
    if (!send(false) || !send(false) || !send(true)) return false;
    if (area.GetDialog()) hover(area, at);
    return true;
}

Bool dropNodes(GeUserArea& area, Point at, const std::vector<BaseList2D*>& nodes) {
    AtomArray dragged;
    for (BaseList2D* node : nodes) dragged.Append(node);
    return dropObject(area, at, dragType::dragNodes, &dragged);
}

Bool dropFile(GeUserArea& area, Point at, const Filename& file, Int32 type) {
    Filename dragged = file;
    return dropObject(area, at, type, &dragged);
}

} // namespace bench
