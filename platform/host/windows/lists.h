// What lists and trees keep for the host.
#pragma once

#include "c4d/listview.h"

struct ListRows {
    struct Row {
        Int32 id;
        BaseContainer values;
        Bool selected = false;
    };

    BaseContainer columns; // column id -> listColumn type
    std::vector<Row> rows;

    Row* find(Int32 id);
};

GeUserArea& treeArea(TreeViewGui& tree);
