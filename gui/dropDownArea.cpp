/*
 * Draws two one-line gadgets and turns mouse and keyboard input into actions for their window. The
 * drop-down changes its selected index through a popup menu or the wheel, and both ways end in its
 * tellWindow. In the search field, input changes the text or the row, rebuild derives the matches
 * and the suggestion from them, and Enter reports that suggestion. Code that changes the
 * catalogue, the mask or the text directly has to call rebuild, since drawing only shows the last
 * result.
 */
#include "gui/dropDownArea.h"

#include "core/log.h"

#include <algorithm>

using namespace hostColor;

// ---- Drop-down

namespace {

// Used for drawing the text and for finding the character under the mouse, so both must keep to
// the same value.
constexpr Int32 kInset = 4;

// Looks like a field of the host.
void fillField(GeUserArea& area, Bool hasFocus) {
    const Int32 right = area.GetWidth() - 1, bottom = area.GetHeight() - 1;
    // Drawing goes to a buffer first, which avoids flicker.
    area.OffScreenOn();
    area.SetPen(colorBackground);
    area.FillRect(0, 0, right, bottom);
    area.SetPen(colorEdgeLight);
    // The two rectangles overlap but leave out the four corner pixels. These keep the background
    // colour, which makes the corners look rounded.
    area.FillRect(1, 0, right - 1, bottom);
    area.FillRect(0, 1, right, bottom - 1);
    area.SetPen(hasFocus ? colorEdgeDark : colorEdit);
    area.FillRect(1, 1, right - 1, bottom - 1);
}

} // namespace

Bool DropDownArea::Init() {
    const Filename file = GeGetPluginPath() + "res" + "tri.png";
    if (triangle->Init(file) != imageResult::IMAGERESULT_OK) logPrint("Failed to load:" + file.GetString());
    return true;
}

Bool DropDownArea::GetMinSize(Int32& width, Int32& height) {
    width = 32;
    height = 20;
    return true;
}

void DropDownArea::DrawMsg(Int32, Int32, Int32, Int32, const BaseContainer&) {
    constexpr Int32 kLowest = 19;
    const Int32 width = GetWidth(), height = GetHeight(), iconWidth = triangle->GetBw();
    if (height < kLowest) return;
    fillField(*this, hasFocus);
    // Looked up with find, because the index operator would add an empty entry for an unknown
    // index, and the menu would then list it.
    const auto shown = entries.find(selected);
    String text = shown == entries.end() ? String() : shown->second;
    // Drops characters from the end until the text fits beside the triangle. An empty text ends
    // the loop even when the area is very narrow.
    while (!text.IsEmpty() && DrawGetTextWidth(text) >= width - iconWidth - 2 * kInset)
        text = text.Left(text.GetLength() - 1);
    SetTextColor(colorText, colorTransparent);
    DrawText(text, kInset, (height - GetFontHeight()) / 2);
    if (iconWidth > 0)
        DrawBitmap(triangle.get(), width - kInset - iconWidth, (height - triangle->GetBh()) / 2, iconWidth,
                   triangle->GetBh(), 0, 0, iconWidth, triangle->GetBh(), blit::blitAlpha);
}

void DropDownArea::tellWindow() {
    BaseContainer action(windowMessage::action);
    action.SetInt32(actionEntry::gadgetId, GetId());
    action.SetInt32(actionEntry::BFM_ACTION_VALUE, selected);
    Redraw();
    SendParentMessage(action);
    EventAdd();
}

Bool DropDownArea::showMenu() {
    constexpr Int32 kFirst = 10;
    // Menu ids start at 10, so that an answer below that means nothing was chosen. Entry 3 has the
    // id 13 and comes back as 3. Choosing the entry that is already selected is reported too.
    BaseContainer menu;
    for (const auto& [index, label] : entries) menu.SetString(kFirst + index, label);
    Int32 x = 0, y = GetHeight() + 1;
    LocalToScreen(x, y);
    const Int32 chosen = ShowPopupMenu(nullptr, x, y, menu);
    if (chosen >= kFirst) {
        selected = chosen - kFirst;
        tellWindow();
    }
    return true;
}

Bool DropDownArea::step(Int32 direction) {
    const Int32 next = selected + direction;
    // Stops at the first and last entry instead of wrapping round, and also at a gap in the
    // indices. False leaves the event untaken.
    if (direction == 0 || !entries.contains(next)) return false;
    selected = next;
    tellWindow();
    return true;
}

Bool DropDownArea::InputEvent(const BaseContainer& message) {
    using namespace mouseChannel;
    if (message.GetInt32(inputEntry::BFM_INPUT_DEVICE) != inputDevice::mouse) return false;
    const Int32 channel = message.GetInt32(inputEntry::BFM_INPUT_CHANNEL);
    if (channel == mouseWheel) {
        const Int32 turned = message.GetInt32(inputEntry::BFM_INPUT_VALUE);
        // Turning the wheel down goes to the next entry, turning it up to the previous one.
        return step(turned < 0 ? 1 : turned > 0 ? -1 : 0);
    }
    hasFocus = true;
    return channel == mouseLeft && showMenu();
}

Int32 DropDownArea::Message(const BaseContainer& message, BaseContainer& result) {
    const Int32 id = message.GetId();
    if (id == windowMessage::gotFocus || id == windowMessage::BFM_LOSTFOCUS) {
        hasFocus = id == windowMessage::gotFocus;
        Redraw();
    }
    // The answer is added before the base class handles the message, which it gets in every case.
    if (id == windowMessage::BFM_GETCURSORINFO && !toolTip.IsEmpty())
        result.SetString(cursorAnswer::RESULT_BUBBLEHELP, toolTip);
    return GeUserArea::Message(message, result);
}

// ---- Search field

String SuggestionListArea::getSuggestionText() const {
    return suggestion >= 0 ? catalogue[std::size_t(suggestion)].name : String();
}

void SuggestionListArea::setFilter(const String& text, Int32 selection, Bool findMatches) {
    filter.setText(text, selection);
    // Without this the new text is shown while matches and suggestion stay those of the earlier
    // text.
    if (findMatches) rebuild();
    Redraw();
}

// The fewer other characters a name has the better; of equals the later entry comes first.
void SuggestionListArea::rebuild() {
    const String wanted = filter.text.ToLower();
    std::vector<std::pair<Int32, Int32>> found; // characters too many, entry
    for (std::size_t i = 0; i < catalogue.size(); ++i) {
        const NodeCatalogEntry& entry = catalogue[i];
        if (entry.hasVariants || entry.pluginId == 0 || !(entry.category & categoryMask) ||
            !entry.name.ToLower().Contains(wanted))
            continue;
        // The index is negated so that an ascending sort puts the later entry first among equals.
        // If entries 4 and 9 both have 3 characters too many, (3, -9) comes before (3, -4).
        found.emplace_back(entry.name.GetLength() - wanted.GetLength(), -Int32(i));
    }
    std::ranges::sort(found);
    matches.clear();
    for (const auto& match : found) matches.push_back(-match.second);
    // The down key and the wheel raise the row without a limit, and it is held back here: row 5 of
    // 5 matches becomes 4. The inner max keeps the upper bound at 0 when there are no matches.
    row = std::clamp(row, 0, std::max(0, Int32(matches.size()) - 1));
    suggestion = matches.empty() ? -1 : matches[std::size_t(row)];
}

void SuggestionListArea::DrawMsg(Int32, Int32, Int32, Int32, const BaseContainer&) {
    constexpr Int32 kGap = 8;
    fillField(*this, HasFocus());
    const Int32 height = GetFontHeight(), y = (GetHeight() - height) / 2;
    Int32 x = kInset;
    // Each call moves x on by the width of its text, so the parts before, in and after the
    // selection join up, followed by the suggestion.
    const auto write = [&](const String& text, Int32 color, Int32 background) {
        SetTextColor(color, background);
        DrawText(text, x, y);
        x += DrawGetTextWidth(text);
    };
    const Int32 selectionEnd = filter.selectionStart + filter.selectionLength;
    write(filter.text.Left(filter.selectionStart), colorText, colorTransparent);
    write(filter.text.SubStr(filter.selectionStart, filter.selectionLength), colorSelectedText, colorSelection);
    write(filter.text.SubStr(selectionEnd), colorText, colorTransparent);
    x += kGap;
    if (suggestion >= 0) write(getSuggestionText(), colorTextActive, colorSuggestion);
    if (!HasFocus()) return;
    const Int32 caretX = kInset + DrawGetTextWidth(filter.text.Left(filter.caret));
    SetPen(colorTextActive);
    DrawLine(caretX, y, caretX, y + height);
}

void SuggestionListArea::tellWindow(Int32 entry, const GeData& value) {
    BaseContainer action(windowMessage::action);
    action.SetInt32(actionEntry::gadgetId, GetId());
    // An entry of 0 sends the action with the gadget's id alone.
    if (entry) action.SetData(entry, value);
    SendParentMessage(action);
}

Int32 SuggestionListArea::findCharacter(Int32 x) const {
    Int32 index = 0;
    // A character counts as passed once x lies beyond its middle. With characters 10 wide, the
    // middles are at 9 and 19, so x = 12 gives index 1, the caret place nearest to the mouse.
    while (index < filter.text.GetLength() &&
           kInset + (DrawGetTextWidth(filter.text.Left(index)) + DrawGetTextWidth(filter.text.Left(index + 1))) / 2 < x)
        ++index;
    return index;
}

void SuggestionListArea::selectByMouse(const BaseContainer& message) {
    using namespace inputEntry;
    const auto place = [&](const BaseContainer& event) {
        Int32 x = event.GetInt32(BFM_INPUT_X), y = event.GetInt32(BFM_INPUT_Y);
        Global2Local(x, y);
        return findCharacter(x);
    };
    const Int32 start = place(message);
    filter.moveCaret(start);
    if (message.GetBool(BFM_INPUT_DOUBLECLICK)) filter.selectAll();
    Redraw();
    BaseContainer state;
    // Follows the drag here until the button is released, so the call returns only then.
    while (GetInputState(inputDevice::mouse, mouseChannel::mouseLeft, state) && state.GetInt32(BFM_INPUT_VALUE)) {
        const Int32 end = place(state);
        // The selection needs its ends in order, also when dragging to the left, while the caret
        // stays at the end that moves.
        filter.select(std::min(start, end), std::max(start, end), end);
        Redraw();
    }
}

Bool SuggestionListArea::editByKey(Int32 code, Int32 qualifiers) {
    const String before = filter.text;
    if (code == key::keyUp)
        row = std::max(0, row - 1);
    else if (code == key::keyDown)
        ++row;
    else if (!filter.editByKey(code, qualifiers))
        return false;
    // A changed text starts again at its best match. The arrow keys leave the text alone and so
    // keep the row they have just set.
    if (filter.text != before) row = 0;
    rebuild();
    return true;
}

Bool SuggestionListArea::InputEvent(const BaseContainer& message) {
    using namespace inputEntry;
    const Int32 channel = message.GetInt32(BFM_INPUT_CHANNEL);
    if (message.GetInt32(BFM_INPUT_DEVICE) == inputDevice::mouse) {
        if (channel == mouseChannel::mouseLeft) {
            selectByMouse(message);
        } else if (channel == mouseChannel::mouseWheel) {
            row = std::max(0, row + (message.GetInt32(BFM_INPUT_VALUE) < 0 ? 1 : -1));
            rebuild();
            Redraw();
        } else {
            return false;
        }
        return true;
    }
    if (channel == key::keyTab || channel == key::keyEscape) {
        // The value 1 stands for leaving the field with Tab or Escape. After an edit the same
        // entry is sent with 0, so the window can tell the two apart.
        tellWindow(actionEntry::BFM_ACTION_ESC, GeData(1));
        return true;
    }
    if (channel == key::keyEnter) {
        // The value is the index in the catalogue, not the row. Without a suggestion the action
        // carries no value.
        tellWindow(suggestion >= 0 ? Int32(actionEntry::BFM_ACTION_VALUE) : 0, GeData(suggestion));
        return true;
    }
    if (!editByKey(channel, message.GetInt32(BFM_INPUT_QUALIFIER))) return false;
    tellWindow(actionEntry::BFM_ACTION_ESC, GeData(0));
    Redraw();
    return true;
}
