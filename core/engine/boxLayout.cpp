#include "core/engine/boxLayout.h"

using namespace boxLayoutEntry;

void storeBoxLayout(const BaseList2D* node, Lumora::ApiItem* item) {
    const BaseContainer* layout = node ? node->GetDataInstance()->GetContainerInstance(nodeEntry::boxLayout) : nullptr;
    if (!layout || !item) return;
    const Vector position = layout->GetVector(boxPosition), size = layout->GetVector(boxSize, Vector(100, 100, 0));
    String text;
    for (const Float number : {position.x, position.y, size.x, size.y}) text += String::FloatToString(number, 3) + " ";
    for (const Int32 number :
         {layout->GetInt32(boxMode), layout->GetInt32(boxPreviewSize, 32), Int32(layout->GetBool(boxControlsShown)),
          Int32(layout->GetBool(boxPreviewShown, true)), layout->GetInt32(boxId)})
        text += String::IntToString(number) + " ";
    item->setPluginDataStr(("<GuiBox=" + text + String::IntToString(layout->GetInt32(boxGroup)) + ">").ToUtf8());
}

static std::string makeTag(std::string_view name) {
    return "<" + std::string(name) + ">";
}

void addPluginDataTag(Lumora::ApiItem& item, std::string_view name) {
    const std::string tag = makeTag(name), text = item.pluginDataStr();
    if (text.find(tag) == std::string::npos) item.setPluginDataStr(tag + text);
}

void removePluginDataTag(Lumora::ApiItem& item, std::string_view name) {
    const std::string tag = makeTag(name);
    std::string text = item.pluginDataStr();
    const std::size_t place = text.find(tag);
    if (place != std::string::npos) item.setPluginDataStr(text.erase(place, tag.size()));
}
