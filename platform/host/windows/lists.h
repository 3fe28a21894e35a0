// What lists and trees keep for the host.
#pragma once

#include "c4d/listView.h"

struct ListRows {
    struct Row {
        Int32 id;
        BaseContainer values;
        Bool selected = false;
    };

    BaseContainer columns; // column id -> listColumn type
    std::vector<Row> rows;
    Int32 first = 0;   // line at the top
    Int32 wanted = -1; // id of a row that is to be in view

    Row* find(Int32 id);
    void bringIntoView(Int32 lines); // that many fit
};

GeUserArea& treeArea(TreeViewGui& tree);
