#include "core/engine/boxLayout.h"

#include "catalogues/pluginIds.h"
#include "core/numberText.h"

#include <sstream>

using namespace boxLayoutEntry;

void storeBoxLayout(const BaseList2D* node, Lumora::ApiItem* item) {
    const BaseContainer* layout = node ? node->GetDataInstance()->GetContainerInstance(nodeEntry::boxLayout) : nullptr;
    if (!layout || !item) return;
    const Vector position = layout->GetVector(boxPosition), size = layout->GetVector(boxSize, Vector(100, 100, 0));
    String text;
    for (const Float number : {position.x, position.y, size.x, size.y}) text += String::FloatToString(number, 3) + " ";
    for (const Int32 number : {layout->GetInt32(boxMode), layout->GetInt32(boxPreviewSize, 32),
                               Int32(layout->GetBool(boxControlsShown)), Int32(layout->GetBool(boxPreviewShown, true))})
        text += numberText(number) + " ";
    text += numberText(layout->GetInt32(oldId)) + " " + numberText(layout->GetInt32(oldGroup));
    item->setPluginDataStr(("<GuiBox=" + text + ">").ToUtf8());
}

void readBoxLayout(const Lumora::ApiItem& item, BaseList2D& node) {
    std::istringstream text(getPluginDataTag(item, "GuiBox="));
    text.imbue(std::locale::classic());
    Float x = 0, y = 0, width = 0, height = 0;
    Int32 mode = 0, previewSize = 0, controls = 0, preview = 0;
    if (!(text >> x >> y >> width >> height >> mode >> previewSize >> controls >> preview)) return;
    BaseContainer layout; // nothing of an earlier one stays
    layout.SetVector(boxPosition, {x, y, 0});
    layout.SetVector(boxSize, {width, height, 0});
    layout.SetInt32(boxMode, mode);
    layout.SetInt32(boxPreviewSize, previewSize);
    layout.SetBool(boxControlsShown, controls != 0);
    layout.SetBool(boxPreviewShown, preview != 0);
    for (const Int32 id : {oldId, oldGroup})
        if (Int32 number = 0; text >> number) layout.SetInt32(id, number);
    node.GetDataInstance()->SetContainer(nodeEntry::boxLayout, layout);
}

std::string getPluginDataTag(const Lumora::ApiItem& item, std::string_view name) {
    const std::string text = item.pluginDataStr(), start = "<" + std::string(name);
    const std::size_t place = text.find(start);
    const std::size_t end = place == std::string::npos ? place : text.find('>', place);
    return end == std::string::npos ? std::string() : text.substr(place + start.size(), end - place - start.size());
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
