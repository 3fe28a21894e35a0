// Custom GUIs: the base of those of plug-ins, and the host's own.
#include "c4d/customGui.h"

#include "c4d/bitmap.h"
#include "c4d/customData.h"
#include "c4d/node.h"
#include "platform/host/nodes/registry.h"
#include "platform/host/windows/gadget.h"

BaseCustomGui::BaseCustomGui(Int32 guiId, const BaseContainer& settings) : guiId(guiId), settings(settings) {}
BaseCustomGui::~BaseCustomGui() = default;
Bool BaseCustomGui::SetData(const GeData&) {
    return false;
}
GeData BaseCustomGui::GetData() {
    return {};
}

void GuiDeleter::operator()(BaseCustomGui* gui) const {
    if (plugin)
        plugin->Free(static_cast<iCustomGui*>(gui));
    else
        delete gui;
}

// ---- Those of plug-ins

iCustomGui::iCustomGui(const BaseContainer& settings, CustomGuiPlugin* plugin)
    : BaseCustomGui(plugin ? plugin->id : 0, settings) {}

void iCustomGui::SendParentMessage(const BaseContainer& message) {
    const Gadget* gadget = DialogAccess::state(*this).outer;
    if (gadget && gadget->layout->owner) sendAction(*gadget->layout->owner, message);
}

const char* CustomGuiData::GetResourceSym() {
    return nullptr;
}
const CustomProperty* CustomGuiData::GetProperties() {
    return nullptr;
}

Int32 CustomGuiData::GetResourceDataType(const Int32*& types) {
    types = nullptr;
    return 0;
}

// ---- Bitmap button

BitmapButtonGui::~BitmapButtonGui() {
    for (BaseBitmap*& image : images) BaseBitmap::Free(image);
}

Bool BitmapButtonGui::SetData(const GeData& value) {
    toggled = value.GetBool();
    return true;
}

GeData BitmapButtonGui::GetData() {
    return toggled;
}

void BitmapButtonGui::SetImage(BaseBitmap* bitmap, Bool secondState) {
    BaseBitmap*& image = images[secondState];
    BaseBitmap::Free(image);
    if (!bitmap || bitmap->GetBw() < 1) return;
    image = BaseBitmap::Alloc();
    if (image) bitmap->CopyTo(image);
}

void BitmapButtonGui::SetImage(const Filename& file, Bool secondState) {
    const AutoFree<BaseBitmap> bitmap(BaseBitmap::Alloc());
    if (bitmap && bitmap->Init(file) == imageResult::IMAGERESULT_OK) SetImage(bitmap.get(), secondState);
}

Rect DialogAccess::imagePlace(const BitmapButtonGui& gui) {
    const BaseBitmap* shown = image(gui);
    const Int32 width = shown->GetBw(), height = shown->GetBh(), larger = std::max({width, height, 1});
    const Int32 most = std::min(larger, gui.GetSettings().GetInt32(descKey::iconSize, larger));
    return {0, 0, width * most / larger, height * most / larger};
}

// ---- Link box, list of nodes, HTML view

Bool LinkBoxGui::SetData(const GeData& value) {
    link = value;
    return true;
}

GeData LinkBoxGui::GetData() {
    return link;
}
BaseList2D* LinkBoxGui::GetLink(BaseDocument* document) const {
    return link.GetLink(document);
}
void LinkBoxGui::SetLink(BaseList2D* node) {
    link = BaseLink(node);
}

Bool InExcludeGui::SetData(const GeData& value) {
    if (!value.GetCustomData(dataType::typeInExclude)) return false;
    nodes = value;
    return true;
}

GeData InExcludeGui::GetData() {
    return nodes.IsEmpty() ? GeData::GetDefault(dataType::typeInExclude) : nodes;
}

void HtmlViewGui::SetUrl(const String& address, Int32 mode) {
    url = address;
    urlMode = mode;
}

void HtmlViewGui::SetLinkCallback(LinkCallback* callback, void* userData) {
    linkCallback = callback;
    linkData = userData;
}

void HtmlViewGui::DoAction(Int32, Int32) {} // there are no pages to go back to
