// The way of an action: the gadget has taken the value, Message may take it, else Command gets it.
#include "platform/host/documents/undo.h"
#include "platform/host/windows/gadget.h"

Bool sendAction(SubDialog& dialog, const BaseContainer& message) {
    const std::shared_ptr<Layout> layout = DialogAccess::state(dialog).layout;
    if (!layout) return false;
    HostCall call;
    BaseContainer result;
    if (dialog.Message(message, result) == 0 && layout->owner)
        dialog.Command(message.GetInt32(actionEntry::gadgetId), message);
    return layout->owner != nullptr;
}

Bool sendAction(Gadget& gadget, const GeData& value, Bool inDrag, const BaseContainer* more) {
    if (!gadget.layout->owner) return false;
    BaseContainer message(windowMessage::action);
    message.SetInt32(actionEntry::gadgetId, gadget.id);
    message.SetData(actionEntry::BFM_ACTION_VALUE, value);
    if (inDrag) message.SetBool(actionEntry::inDrag, true);
    if (more) message.Merge(*more);
    return sendAction(*gadget.layout->owner, message);
}
