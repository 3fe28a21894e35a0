#include "core/nodes/description.h"

#include "core/nodes/parameter.h"

void hideDescElement(Description* description, const DescID* singleId, Int32 id, Bool hide) {
    if (!description || (singleId && !DescID(id).IsPartOf(*singleId))) return;
    if (BaseContainer* settings = description->GetParameterI(id)) settings->SetBool(descKey::hide, hide);
}

void setDescHelp(Description* description, Int32 id, const String& text) {
    if (BaseContainer* settings = description->GetParameterI(id)) settings->SetString(buttonSetting::toolTip, text);
}

void showValueOrLink(const BaseList2D* node, Description* description, const DescID* singleId, Int32 valueId,
                     Int32 linkId) {
    if (!node || !description) return;
    const Bool linked = getPrmLinkOfType(node, linkId, baseType::shader) != nullptr;
    hideDescElement(description, singleId, valueId, linked);
    hideDescElement(description, singleId, linkId, !linked);
}

Bool addDescBitmapButton(Int32 id, Description* description, Int32 size) {
    if (!description) return false;
    BaseContainer settings = GetCustomDataTypeDefault(dataType::CUSTOMDATATYPE_BITMAPBUTTON);
    settings.SetInt32(descKey::border, 0);
    settings.SetBool(descKey::isButton, true);
    settings.SetInt32(descKey::iconSize, size);
    if (const BaseContainer* before = description->GetParameterI(id)) // the help that its table has
        settings.SetString(buttonSetting::toolTip, before->GetString(buttonSetting::toolTip));
    return description->SetParameter({id, dataType::CUSTOMDATATYPE_BITMAPBUTTON}, settings, descGroup::buttonsGroup);
}

void setDescriptionBitmap(Int32 id, const String& file, Int32 messageType, void* messageData) {
    auto* request = static_cast<DescriptionBitmap*>(messageData);
    if (messageType != nodeMessage::MSG_DESCRIPTION_GETBITMAP || !request || request->id.GetId() != id) return;
    BaseBitmap* bitmap = BaseBitmap::Alloc();
    if (!bitmap) return;
    bitmap->Init(GeGetPluginPath() + "res" + file); // a picture that does not load leaves the button empty
    request->bitmap = bitmap;
}

Int32 getDescCommandId(const void* commandData) {
    return commandData ? static_cast<const DescriptionCommand*>(commandData)->id.GetId() : 0;
}
