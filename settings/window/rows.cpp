/*
 * Builds the rows of the settings window and fills them with values. addRow picks the control from
 * the pointer type in the Field and, for numbers, from the range and choices of the Look.
 * showValue makes the same choice again when it fills the control, so a new kind of field needs a
 * branch in both. beginRow and beginGroup leave their group open, and whoever calls them has to
 * end it.
 */
#include "settings/window/rows.h"

#include "catalogues/pluginIds.h"
#include "gui/floatSlider.h"

#include <cctype>

namespace setting {

namespace {

constexpr Int32 kGap = 4, kLightGap = 8, kColumnGap = 12;
// A path with gadget 1200 has its text at 21200, so no other gadget may use a number that far
// above a path.
constexpr Int32 kFaultOf = 20000; // from the number of a path to that of the text below it

template <class... T>
Bool holds(const Field& field) {
    return (std::holds_alternative<T>(field) || ...);
}

// A Bool is a switch whatever its Look says. An Int32 is one only with neither range nor choices;
// with either it becomes a number or a menu.
Bool isSwitch(const Look& look, const Field& field) {
    return holds<Bool*, std::atomic<Bool>*>(field) ||
           (holds<Int32*, std::atomic<Int32>*>(field) && !look.range && look.choices.empty());
}

void addColorRow(SubDialog& dialog, Int32 gadget, const String& label, Int32 labelWidth) {
    constexpr Int32 kWidth = 48, kHeight = 16;
    beginRow(dialog, label, labelWidth);
    dialog.AddColorField(gadget, layoutFlag::alignLeft, kWidth, kHeight);
    dialog.GroupEnd();
}

void addMaskRow(SubDialog& dialog, Int32 gadget, const String& label, Int32 labelWidth) {
    static constexpr const char* kLights[kLightCount] = {"s", "e", "1", "2", "3", "4", "5", "6", "7", "8"};
    constexpr Int32 kLine = kLightCount / 2; // one line of them all would be the widest of the window
    // The gap after the label is 8 here instead of 4, so the label gives up 4: a width of 100
    // becomes 96, and 96 + 8 ends where 100 + 4 does in other rows.
    beginRow(dialog, label, labelWidth - (kLightGap - kGap), 1 + kLine);
    dialog.GroupSpace(kLightGap, 0); // so that each box stands by its own letter
    for (Int32 i = 0; i < kLightCount; ++i) {
        // Label and five boxes fill the six columns. The empty text takes the label's place in the
        // second line, so that "4" stands below "s".
        if (i == kLine) addText(dialog, {});
        dialog.AddCheckBox(gadget + i, layoutFlag::alignLeft, 0, 0, kLights[i]);
    }
    dialog.GroupEnd();
}

} // namespace

void addText(SubDialog& dialog, const String& text, Int32 width) {
    dialog.AddStaticText(0, layoutFlag::alignLeft, width, 0, text);
}

// The columns include the label, which is already added on return; the caller adds the rest.
void beginRow(SubDialog& dialog, const String& label, Int32 labelWidth, Int32 columns, Int32 group) {
    dialog.GroupBegin(group, layoutFlag::fillWidth, columns);
    dialog.GroupSpace(kGap, 0);
    addText(dialog, label, labelWidth);
}

void beginGroup(SubDialog& dialog, Int32 id, Int32 columns, const String& title) {
    dialog.GroupBegin(id, layoutFlag::fillWidth, columns, 0, title);
    dialog.GroupSpace(kColumnGap, kGap);
    if (title.IsEmpty()) return;
    dialog.GroupBorder(groupBorder::groupBorder7);
    dialog.GroupBorderSpace(kGap, kGap, kGap, kGap);
}

void addChoiceRow(SubDialog& dialog, Int32 gadget, const String& label, Int32 labelWidth, Int32 choiceFlags) {
    constexpr Int32 kWidth = 50;
    beginRow(dialog, label, labelWidth);
    dialog.AddComboBox(gadget, choiceFlags, kWidth);
    dialog.GroupEnd();
}

void addNumberRow(SubDialog& dialog, Int32 gadget, const String& label, Int32 labelWidth, const table::Range& range,
                  const String& help) {
    constexpr Int32 kWidth = 100;
    BaseContainer settings;
    settings.SetFloat(descKey::minimum, range.min);
    settings.SetFloat(descKey::maximum, range.max);
    settings.SetFloat(descKey::step, range.step);
    // Without a span of its own the slider covers the whole range from min to max.
    settings.SetFloat(descKey::sliderMinimum, range.hasSpan() ? range.from : range.min);
    settings.SetFloat(descKey::sliderMaximum, range.hasSpan() ? range.to : range.max);
    settings.SetBool(descKey::logarithmic, range.logarithmic);
    settings.SetInt32(descKey::unit, unit::unitPlain);
    settings.SetString(buttonSetting::toolTip, help);
    beginRow(dialog, label, labelWidth);
    dialog.AddCustomGui(gadget, pluginId::LumoraFloatSlider, label, layoutFlag::fillWidth, kWidth, 0, settings);
    dialog.GroupEnd();
}

void addPathRow(SubDialog& dialog, Int32 gadget, Int32 button, const String& label, Int32 labelWidth, Int32 group) {
    constexpr Int32 kTextWidth = 120, kButtonWidth = 30;
    beginRow(dialog, label, labelWidth, 3, group);
    dialog.AddEditText(gadget, layoutFlag::fillWidth, kTextWidth);
    dialog.AddButton(button, layoutFlag::fitWidth, kButtonWidth, 0, "...");
    // Fills the column below the label, so that the text for the fault comes below the path and
    // not below the label.
    addText(dialog, {}, labelWidth);
    dialog.AddStaticText(gadget + kFaultOf, layoutFlag::fillWidth);
    dialog.HideElement(gadget + kFaultOf, true);
    dialog.GroupEnd();
}

void showFault(SubDialog& dialog, Int32 pathGadget, const String& fault) {
    const Int32 id = pathGadget + kFaultOf;
    String shown;
    dialog.GetString(id, shown);
    // Saves a new layout when nothing changed, for example when a path without a fault is found
    // good again.
    if (fault == shown) return;
    dialog.SetString(id, fault);
    dialog.HideElement(id, fault.IsEmpty());
    dialog.RelayoutGroup(0);
}

void addRow(SubDialog& dialog, const Page& page, Int32 gadget, const Look& look, const Field& field) {
    const String label(look.label);
    if (holds<UInt32*>(field)) return addMaskRow(dialog, gadget, label, page.labelWidth);
    if (holds<Vector*>(field))
        return addColorRow(dialog, gadget, label, page.colorWidth ? page.colorWidth : page.labelWidth);
    // A path uses two numbers, its own and the next one for the button, so the next must stay
    // free.
    if (holds<String*, Filename*>(field)) return addPathRow(dialog, gadget, gadget + 1, label, page.labelWidth);
    if (isSwitch(look, field)) {
        dialog.AddCheckBox(gadget, layoutFlag::fillWidth, 0, 0, label);
    } else if (look.choices.empty()) {
        addNumberRow(dialog, gadget, label, page.labelWidth, look.range, String(look.help));
    } else {
        addChoiceRow(dialog, gadget, label, page.labelWidth, page.choiceFlags);
        // The entries get their numbers from toGadget, as the selection in showValue does; both
        // must convert alike or the menu shows no match.
        for (const table::Choice& choice : look.choices)
            dialog.AddChild(gadget, toGadget(look, choice.id), String(choice.text));
    }
}

// The value goes through a container under the gadget's own number. A light mask is read from ten
// entries, gadget to gadget + 9, one for each box.
void showValue(SubDialog& dialog, Int32 gadget, const Look& look, const Field& field, const Val& usual) {
    BaseContainer value;
    store(value, gadget, field, Stored::asField);
    if (holds<Vector*>(field)) {
        dialog.SetColor(gadget, value.GetVector(gadget));
    } else if (holds<String*>(field)) {
        dialog.SetString(gadget, value.GetString(gadget));
    } else if (holds<Filename*>(field)) {
        dialog.SetString(gadget, value.GetFilename(gadget).GetString());
    } else if (holds<UInt32*>(field)) {
        for (Int32 i = 0; i < kLightCount; ++i) dialog.SetBool(gadget + i, value.GetBool(gadget + i));
    } else if (isSwitch(look, field)) {
        // The field may be an Int32, so whatever is not zero counts as on.
        dialog.SetBool(gadget, value.GetFloat(gadget) != 0);
    } else if (look.choices.empty()) {
        dialog.SetFloat(gadget, value.GetFloat(gadget));
    } else {
        dialog.SetInt32(gadget, toGadget(look, findShownChoice(look, value.GetInt32(gadget), usual)));
    }
}

} // namespace setting
