#include "plugins/pictureButtons.h"

#include "core/messages.h"
#include "core/nodes/description.h"
#include "plugins/nodeParameters.h"

#include <algorithm>

void PictureButtons::describe(Description* description) const {
    for (const Button& button : buttons) addDescBitmapButton(button.id, description, button.size);
}

void PictureButtons::answerMessage(Int32 type, void* data) const {
    for (const Button& button : buttons) setDescriptionBitmap(button.id, button.file, type, data);
}

Bool PictureButtons::has(const DescID& id) const {
    return std::ranges::find(buttons, id.GetId(), &Button::id) != buttons.end();
}

void PictureButtons::getParameter(const BaseList2D* node, const DescID& id, GeData& value, Int32& flags) const {
    if (has(id)) getButtonValue(node, id, value, flags);
}

void PictureButtons::setParameter(const DescID& id, Int32& flags) const {
    if (has(id)) flags |= parameterFlag::DESCFLAGS_SET_PARAM_SET;
}

void PictureButtons::press(BaseList2D& node, Int32 button) const {
    const auto pressed = std::ranges::find(buttons, button, &Button::id);
    const std::string_view picture = pressed == buttons.end() ? "" : pressed->file;
    if (picture == ButtonPictures::kHelp) SpecialEventAdd(privateMessage::helpById, UInt64(node.GetType()));
    if (picture == ButtonPictures::kNodeEditor) SpecialEventAdd(privateMessage::showGraph, UInt64(&node));
}
