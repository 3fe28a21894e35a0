// A page of the settings window, as a line of text that names the rows on it. The window's layout is a loop over these.
#pragma once

#include "core/setting.h"

#include <vector>

namespace setting {

struct Page {
    Int32 id; // of its group of gadgets
    Text title;
    Text section; // whose rows the page shows
    Int32 labelWidth;
    Int32 colorWidth = 0;   // of the labels of colours; 0: the same
    Int32 choiceFlags = 24; // how drop-downs lie in the window

    // Words with blanks between them. A row is named by its label in quotes or, where several have the same, by its
    // gadget; "-" draws a line. "{" opens the group of the switch before it, "{13003*2'Common'" one with an id, columns
    // and a title, and "}" closes it.
    Text layout;
};

struct PageWord {
    enum class Kind : UInt8 { row, line, open, close };
    Kind kind = Kind::row;
    Text text; // the row's name, or the group's title
    Int32 group = 0, columns = 1;
};
std::vector<PageWord> wordsOf(const Page& page);

template <class Record>
struct PageItem : PageWord {
    const Row<Record>* row = nullptr; // of a row; null: no such row
};

template <class Record>
const Row<Record>* findRow(Rows<Record> rows, Text name) {
    for (const Row<Record>& row : rows)
        if (row.gadget && (row.look.label == name || std::to_string(row.gadget) == name)) return &row;
    return nullptr;
}

template <class Record>
std::vector<PageItem<Record>> itemsOf(const Page& page, Rows<Record> rows) {
    std::vector<PageItem<Record>> items;
    Int32 opened = 0; // by the last switch
    for (const PageWord& word : wordsOf(page)) {
        PageItem<Record> item{word};
        if (item.kind == PageWord::Kind::row) item.row = findRow(rows, item.text);
        if (item.row) opened = item.row->opens;
        if (item.kind == PageWord::Kind::open && !item.group) item.group = std::exchange(opened, 0);
        items.push_back(item);
    }
    return items;
}

} // namespace setting
