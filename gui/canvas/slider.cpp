/*
 * Edits a number by dragging, by keys or as text, and paints it in a clip map or with Blend2D.
 * Mouse, keys and typed text all reach the value through setValue, which applies the limits. A
 * press starts a drag; if the mouse hardly moves before the release, it opens the text instead.
 * Clicks into open text are only noted, because placing the caret needs text widths, and the next
 * drawing does it. The value at the start is kept, as the base of a drag and for Escape or an
 * emptied text.
 */
#include "gui/canvas/slider.h"

#include "gui/bitmapTools.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr Float kInset = 2; // of the text, at the right
constexpr Int32 kLeastWidth = 32;

void setColor(GeClipMap& map, const Vector& color, Float alpha = 255) {
    map.SetColor(Int32(color.x), Int32(color.y), Int32(color.z), Int32(alpha));
}

} // namespace

// ---- The value

void GuiSlider::SetState(Bool on) {
    active = on;
    // Leaving the widget ends the text entry but keeps the value, since readText has already
    // applied what was typed.
    if (!on) editing = false;
}

void GuiSlider::setRange(Float32 newMinimum, Float32 newMaximum, Float32 newStep, Float32 newSoftMinimum,
                         Float32 newSoftMaximum) {
    minimum = newMinimum, maximum = newMaximum, step = newStep;
    softMinimum = newSoftMinimum, softMaximum = newSoftMaximum;
}

void GuiSlider::setValue(Float newValue) {
    value = newValue;
    // A range of 0 to 0 stands for no limits, and then the value isn't cut to whole numbers
    // either.
    if (minimum == 0 && maximum == 0) return;
    value = std::max(minimum, std::min(maximum, value));
    // Cuts towards zero: 2.9 becomes 2 and -2.9 becomes -2.
    if (step == 1) value = std::trunc(value);
}

String GuiSlider::format(Float number) const {
    return String::FloatToString(number, step == 1 ? 0 : 3);
}

Float GuiSlider::fillLevel() const {
    constexpr Float kWidest = 10;
    const Float span = maximum - minimum;
    // The result is the filled part of the bar, or -1 for no bar: ranges wider than 10, empty ones
    // and reversed ones have none. A value of 2.5 between 0 and 5 gives 0.5.
    return span > 0 && span <= kWidest ? std::clamp((value - minimum) / span, 0.0, 1.0) : -1;
}

// ---- Mouse and keys

void GuiSlider::startEditing() {
    editing = true;
    // Remembered for Escape, and for readText when the text has been emptied.
    startValue = value;
    edit.setText(formatValue(), 0);
    edit.selectAll();
}

void GuiSlider::readText() {
    setValue(edit.text.IsEmpty() ? startValue : edit.text.ToFloat());
}

Bool GuiSlider::mouseInput(const MouseState& state, Float mouseX, Float mouseY) {
    constexpr Float kWideSpan = 1000, kMiddleSpan = 10, kFine = 0.01; // of the coarse factor, with Alt
    constexpr Float kStill = 2;                                       // a hand shakes
    if (state.left.pressed || state.wheel) {
        if (!hitTest({mouseX, mouseY}, 0)) {
            // A press or a turn of the wheel outside ends the text entry without undoing it, and
            // reports the event as not taken.
            dragging = editing = false;
            return false;
        }
        press = {mouseX, mouseY};
        startValue = value;
        // In open text a press moves the caret and starts no drag; placeCaret picks up the request
        // and the press position at the next drawing.
        if (editing)
            caretRequested = true;
        else
            dragging = isClick = true;
        return true;
    }
    if (state.left.dragging && dragging) {
        // Once the mouse has been more than 2 away from the press, this stays false for the rest
        // of the drag, even if it comes back.
        isClick &= std::hypot(mouseX - press.x, mouseY - press.y) <= kStill;
        // Right and up both raise the value. A way of 40 adds 4 at a soft span of 100, or 0.04
        // with Alt, and 0.4 at a span of 5. Above 1000 the way is squared with its sign kept, so
        // 40 adds 1600 * 0.01 = 16.
        Float way = (mouseX - press.x) + (press.y - mouseY);
        const Float span = std::abs(softMaximum - softMinimum);
        const Float coarse = span <= kWideSpan && span > kMiddleSpan ? 0.1 : 0.01;
        if (span > kWideSpan) way *= std::abs(way);
        // Always counted from the value at the press, not from the last one; otherwise
        // whole-number sliders would lose the small steps to truncation. The soft limits set the
        // speed only, the limits in setValue bound the result.
        setValue(startValue + way * coarse * (state.alt ? kFine : 1));
        return true;
    }
    if (state.left.released) {
        // A click that has left the value alone opens the text. The release itself is still
        // reported as not taken.
        if (dragging && isClick && value == startValue) startEditing();
        dragging = false;
    }
    return false;
}

Bool GuiSlider::keyInput(Int32 code) {
    using namespace key;
    const Float keyStep = step == 1 ? 1 : 0.01;
    const Bool isNumberPart = code == '-' || code == '.' || (code >= '0' && code <= '9');
    if (code == keyTab || code == keyEnter) {
        if (editing)
            editing = false;
        else
            startEditing();
        return true;
    }
    if (code == keyUp || code == keyDown) {
        // While editing, the step starts from the typed text, which may lie beyond the limits.
        // With a maximum of 10 and a step of 1, Up on the text 10 shows 11 while the value stays
        // 10.
        const Float wanted = (editing ? edit.text.ToFloat() : value) + (code == keyUp ? keyStep : -keyStep);
        setValue(wanted);
        if (editing) edit.setText(format(wanted), 0); // beyond the limits too, as what is typed
        return true;
    }
    if (code == keyEscape) {
        // Typing has already changed the value, so Escape has to put the old one back.
        if (editing) setValue(startValue);
        editing = false;
        return true;
    }
    const Bool moves = code == keyLeft || code == keyRight || code == keyHome || code == keyEnd;
    // Arrows to the side, Home and End are taken only while the text is open; otherwise they are
    // left to the caller, like unknown keys.
    if (!isNumberPart && code != keyDelete && code != keyBackspace && !(moves && editing)) return false;
    // The first digit, sign, point or deletion opens the text and is then applied to it below.
    if (!editing) startEditing();
    const String before = edit.text;
    edit.editByKey(code, 0);
    // Read only after a real change: the text may carry fewer decimals than the value, and merely
    // moving the caret would round it.
    if (edit.text != before) readText();
    return true;
}

// ---- Drawing

template <class Measure>
void GuiSlider::placeCaret(Float textX, const Measure& widthOf) {
    if (!caretRequested) return;
    caretRequested = false;
    Int32 index = 0;
    // Moves on while the middle of the next character lies left of the press, so the caret lands
    // at the nearer gap. With the text at 100, characters 8 wide and a press at 113, the middles
    // 104 and 112 are passed and 120 is not, which gives index 2.
    while (index < edit.text.GetLength() &&
           textX + (widthOf(edit.text.Left(index)) + widthOf(edit.text.Left(index + 1))) / 2 < press.x * scale)
        ++index;
    edit.moveCaret(index);
}

Int32 GuiSlider::textWidth(const GeClipMap& map) const {
    constexpr Int32 kSpace = 4;
    // The minimum keeps room for short numbers; the extra space keeps longer ones from touching
    // the edge.
    return std::max(kLeastWidth, map.GetTextWidth(shownText()) + kSpace);
}
Int32 GuiSlider::textWidthBL(blHelper& canvas) const {
    constexpr Int32 kSpace = 4;
    return std::max(kLeastWidth, Int32(canvas.textWidth(shownText())) + kSpace);
}

void GuiSlider::draw(GeClipMap& map) {
    const Vector kFill{122, 122, 122}, kCaret{12, 122, 222}, kSelection{85, 125, 192};
    constexpr Int32 kTextMargin = 4;
    const Int32 left = Int32((x + labelWidth) * scale), top = Int32(y * scale);
    const Int32 right = Int32((x + w) * scale), bottom = Int32((y + h) * scale);
    setColor(map, colors.background, hover ? 102 : 22);
    map.FillRect(left, top, right, bottom);
    if (const Float level = fillLevel(); (dragging || hover) && active && level >= 0) {
        const Int32 end = left + Int32((right - left) * level);
        setColor(map, kFill, 66);
        map.FillRect(left, top, end, bottom - 2);
        map.Line(end, top + 2, end, bottom - 2);
    }
    const String text = fitTextWidth(&map, right - left - kTextMargin, shownText());
    const Int32 textX = right - map.GetTextWidth(text) - Int32(kInset);
    const auto widthOf = [&](const String& part) { return Float(map.GetTextWidth(part)); };
    // Needs the start of the text, known only now, and has to precede the drawing of the caret to
    // show in the same frame.
    placeCaret(textX, widthOf);
    if (editing && active) {
        const Int32 caretX = textX + Int32(widthOf(edit.text.Left(edit.caret)));
        // The selection is painted before the text, which would otherwise vanish under it.
        if (edit.selectionLength > 0) {
            const Int32 start = textX + Int32(widthOf(edit.text.Left(edit.selectionStart)));
            setColor(map, kSelection);
            map.FillRect(start, top, textX + Int32(widthOf(edit.text.Left(edit.selectionStart + edit.selectionLength))),
                         bottom - 1);
        }
        setColor(map, kCaret);
        map.Line(caretX, top, caretX, bottom - 1);
    }
    if (active) {
        setColor(map, colors.text, 122);
        map.Rect(left, top, right - 1, bottom - 1);
    }
    setColor(map, dragging || editing ? colors.activeText : hover ? colors.hoverText : colors.text);
    map.TextAt(textX, top + (bottom - top - map.GetTextHeight()) / 2, text);
}

void GuiSlider::drawBL(blHelper& canvas, Float r) {
    BLContext& context = canvas.context;
    const auto fill = [&](Float32 red, Float32 green, Float32 blue, Float32 alpha) {
        context.set_fill_style(BLRgba(red, green, blue, alpha));
    };
    // placeCaret multiplies the press by the scale, so it must be 1 here, where the text is laid
    // out in the owner's coordinates.
    scale = 1;
    const Float left = x + labelWidth, width = w - labelWidth;
    fill(0.2F, 0.2F, 0.2F, hover ? 0.8F : 0.3F);
    context.fill_round_rect(left, y, width, h, 2 * r);
    context.set_stroke_width(r);
    if (const Float level = fillLevel(); (dragging || hover) && active && level >= 0) {
        fill(0.6F, 0.2F, 0.2F, 0.3F);
        context.fill_round_rect(left, y, std::trunc(width * level), h - 2, 2 * r);
    }
    const String text = shownText();
    const BLFontMetrics metrics = canvas.font.metrics();
    const Float baseline = std::trunc(y + h / 2 + metrics.descent + r);
    const Float textX = std::trunc(x + w - canvas.textWidth(text) - 2 * r);
    const auto widthOf = [&](const String& part) { return Float(canvas.textWidth(part)); };
    placeCaret(textX, widthOf);
    if (editing && active) {
        const Float top = baseline - metrics.cap_height - r;
        // A selection replaces the caret here, while the clip map version shows both.
        if (edit.selectionLength > 0) {
            const Float start = textX + widthOf(text.Left(edit.selectionStart));
            const Float end = textX + widthOf(text.Left(edit.selectionStart + edit.selectionLength)) + r / 2;
            fill(0.3F, 0.5F, 0.7F, 1);
            context.fill_rect(start, top, end - start, metrics.cap_height + 1.5 * r);
        } else {
            const Float caretX = textX + widthOf(text.Left(edit.caret)) + r / 2;
            context.set_stroke_style(BLRgba(0.3F, 0.5F, 0.7F, 1));
            context.stroke_line(caretX, top, caretX, baseline + r / 2);
        }
    }
    if (active) {
        context.set_stroke_style(BLRgba(0.5F, 0.5F, 0.2F, 0.2F));
        context.stroke_round_rect(left - 1, y - 1, width, h, 2 * r);
    }
    // An idle value is drawn darker, so that the one being edited stands out.
    const Float32 grey = editing || active ? 0.7F : kRestingGrey;
    fill(grey, grey, grey, 1);
    context.fill_utf8_text(BLPoint(textX, baseline), canvas.font, text.ToUtf8().c_str());
}
