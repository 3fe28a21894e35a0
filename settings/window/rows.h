// What the pages of the settings window consist of: a label, and beside it what the value is edited with.
#pragma once

#include "core/settingPage.h"

#include <functional>

namespace setting {

inline constexpr Int32 kLightCount = 10; // gadgets of a light mask: the sun, the environment, light ids 1 to 8

void addRow(SubDialog& dialog, const Page& page, Int32 gadget, const Look& look, const Field& field);
void addChoiceRow(SubDialog& dialog, Int32 gadget, const String& label, Int32 labelWidth, Int32 choiceFlags);
void addNumberRow(SubDialog& dialog, Int32 gadget, const String& label, Int32 labelWidth, const table::Range& range,
                  const String& help = {});
void addText(SubDialog& dialog, const String& text, Int32 width = 0);

void addPathRow(SubDialog& dialog, Int32 gadget, Int32 button, const String& label, Int32 labelWidth, Int32 group = 0);
void showFault(SubDialog& dialog, Int32 pathGadget, const String& fault); // below the path; empty: none

void beginRow(SubDialog& dialog, const String& label, Int32 labelWidth, Int32 columns = 2, Int32 group = 0);
void beginGroup(SubDialog& dialog, Int32 id, Int32 columns, const String& title); // with a frame when it has a title

void showValue(SubDialog& dialog, Int32 gadget, const Look& look, const Field& field, const Val& usual);

template <class Record>
void showRow(SubDialog& dialog, const Row<Record>& row, Record& record) {
    showValue(dialog, row.gadget, row.look, row.field(record), row.reset);
}

template <class Record>
void showValues(SubDialog& dialog, Rows<Record> rows, Record& record) {
    for (const Row<Record>& row : rows)
        if (row.gadget && !row.look.label.empty()) showRow(dialog, row, record);
}

// `atEnd` adds what is special at the end of a group.
template <class Record>
void addPage(SubDialog& dialog, const Page& page, Rows<Record> rows, Record& record,
             const std::function<void(Int32 group)>& atEnd = nullptr) {
    constexpr Int32 kFrame = 10; // that much a frame takes from the labels in it, so that the fields line up
    Page look = page;
    std::vector<std::pair<Int32, Int32>> open; // groups and their frames
    for (const PageItem<Record>& item : itemsOf(page, rows)) {
        switch (item.kind) {
        case PageWord::Kind::row:
            if (item.row)
                addRow(dialog, look, item.row->gadget, item.row->look, item.row->field(record));
            else
                addText(dialog, "No setting is called \"" + String(item.text) + "\"");
            break;
        case PageWord::Kind::line:
            dialog.AddSeparator(0);
            break;
        case PageWord::Kind::open:
            beginGroup(dialog, item.group, item.columns, String(item.text));
            open.emplace_back(item.group, item.text.empty() ? 0 : kFrame);
            look.labelWidth -= open.back().second;
            break;
        case PageWord::Kind::close:
            if (atEnd) atEnd(open.back().first);
            look.labelWidth += open.back().second;
            open.pop_back();
            dialog.GroupEnd();
            break;
        }
    }
}

} // namespace setting
