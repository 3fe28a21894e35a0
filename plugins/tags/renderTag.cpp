#include "plugins/tags/renderTag.h"

#include "core/nodes/description.h"
#include "plugins/nodeParameters.h"

#include <algorithm>

Bool RenderTag::Init(BaseList2D* node) {
    if (!node || !node->GetDataInstance()) return false;
    for (const nodes::Node* table : tables) setDefaults(*table, node);
    return true;
}

Bool RenderTag::Message(BaseList2D* node, Int32 type, void* data) {
    if (!node || !data) return false;
    pictures.answerMessage(type, data);
    return type != nodeMessage::MSG_DESCRIPTION_COMMAND || press(node, getDescCommandId(data));
}

Bool RenderTag::GetDDescription(BaseList2D* node, Description* description, Int32& flags) {
    if (!node || !description || !description->LoadDescription(node->GetType())) return false;
    const DescID* singleId = description->GetSingleDescID();
    for (const nodes::Node* table : tables) {
        std::vector<nodes::Row> rows;
        std::vector<Int32> hidden; // groups, which take their members along
        for (const nodes::Row& row : table->rows)
            if (std::ranges::find(hidden, row.group) == hidden.end() && isShown(node, row))
                rows.push_back(row);
            else if (row.kind == nodes::Kind::group)
                hidden.push_back(row.element);
        nodes::Node shown = *table;
        shown.rows = rows;
        addElements(shown, node, description, singleId);
    }
    pictures.describe(description);
    if (!describe(node, description, singleId)) return true;
    flags |= parameterFlag::DESCFLAGS_DESC_LOADED;
    return TagData::GetDDescription(node, description, flags);
}

Bool RenderTag::press(BaseList2D* node, Int32 button) {
    pictures.press(*node, button);
    return true;
}
