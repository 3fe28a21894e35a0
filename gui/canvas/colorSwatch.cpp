/*
 * Paints a colour field and runs the one chooser window that edits the parameter behind it. A
 * press on a swatch hands node, parameter and colour to the shared dialog, which writes each
 * change straight into the node. The first change opens an undo step and the later ones join it,
 * until focus loss, closing, a new target or a change from elsewhere ends the edit. The colour is
 * kept linear and converted only for showing and reading the field.
 */
#include "gui/canvas/colorSwatch.h"

#include "core/dialogs.h"
#include "core/messages.h"
#include "core/nodes/linkTo.h"
#include "core/nodes/parameter.h"
#include "core/nodes/undo.h"
#include "core/objects/document.h"
#include "core/updates.h"

namespace {

enum Gadget : Int32 { frame = 1000, field };

Bool usesLinearWorkflow(const BaseDocument* document) {
    return getDocLinearWorkflow(document) != 0;
}

} // namespace

// ---- Swatch

void GuiColorSwatch::draw(GeClipMap& map) const {
    // The stored colour stays linear; only this copy is converted, then spread from 0..1 to the
    // 0..255 of the clip map.
    const Vector shown = TransformColor(color, displayConversion) * 255;
    map.SetColor(Int32(shown.x), Int32(shown.y), Int32(shown.z));
    map.FillRect(Int32((x + labelWidth) * scale), Int32(y * scale), Int32((x + w) * scale), Int32((y + h) * scale));
    map.SetColor(111, 111, 111); // for the owner's frame
}

void GuiColorSwatch::drawBL(blHelper& canvas, Float radius) const {
    canvas.setFillColor(TransformColor(color, displayConversion));
    canvas.context.fill_round_rect((x + labelWidth) * scale, y * scale, (w - labelWidth) * scale, h * scale,
                                   2 * radius);
}

Bool GuiColorSwatch::mouseInput(const MouseState& state, Float mouseX, Float mouseY) {
    // Any of the three buttons opens the chooser. Without a press the method leaves hover as it
    // was.
    if (!state.left.pressed && !state.middle.pressed && !state.right.pressed) return false;
    hover = hitTest({mouseX, mouseY}, 0);
    if (hover) ColorInputDialog::show(object, parameterId, color);
    return hover;
}

// ---- Chooser

std::shared_ptr<ColorInputDialog> colorChooserDialog;

void ColorInputDialog::show(BaseList2D* node, Int32 parameterId, const Vector& color) {
    std::shared_ptr<ColorInputDialog>& chooser = colorChooserDialog;
    if (!chooser) chooser = std::make_shared<ColorInputDialog>();
    // This has to come before the new target is set: endEdit still needs the old node to finish
    // its step.
    chooser->endEdit();
    chooser->target.SetLink(node);
    chooser->parameterId = parameterId;
    chooser->value = color;
    if (chooser->IsOpen())
        chooser->InitValues();
    else
        chooser->Open(dialogType::DLG_TYPE_ASYNC_POPUP_RESIZEABLE, kWindowPlugin, -1, -1, -1, -1, colorChooserWindow);
}

Bool ColorInputDialog::CreateLayout() {
    constexpr Int32 kOfDocument = 8; // shown as it looks in the active document
    SetTitle("Color chooser");
    GroupBegin(frame, layoutFlag::fillBoth, 1);
    AddColorField(field, layoutFlag::fillBoth, 0, 0, kOfDocument);
    return GroupEnd();
}

Bool ColorInputDialog::InitValues() {
    // The field gets the linear value as it is under the linear workflow, otherwise as sRGB.
    // Command does the reverse when it reads the field.
    return SetColor(field,
                    usesLinearWorkflow(GetActiveDocument()) ? value : TransformColor(value, colorCode::linearToSrgb));
}

Bool ColorInputDialog::Command(Int32 id, const BaseContainer&) {
    BaseList2D* node = target.GetLink(nullptr);
    Vector color;
    Float brightness = 1;
    if (id != field || !node || !GetColor(field, color, brightness)) return true;
    BaseDocument* document = node->GetDocument();
    value = usesLinearWorkflow(document) ? color : TransformColor(color, colorCode::srgbToLinear);
    // The last argument differs from the value by 1 in each component, so falling back to it
    // cannot pass for an unchanged parameter. An equal colour ends here, before an undo step is
    // opened for nothing.
    if (getPrmVector(node, parameterId, value + Vector(1)) == value) return true;

    // Only the first change of an edit gets here, and the undo must be added before SetParameter
    // so that it holds the old state. A node without a document is changed without undo.
    if (document && !undoOwner) {
        startUndoOnce(document);
        undoOwner = document;
        document->AddUndo(undo::UNDOTYPE_CHANGE_SMALL, node);
    }
    node->SetParameter(parameterId, value);
    node->Message(nodeMessage::changed);
    EventAdd();
    if (RequestUpdate(updateOfMaterials)) SpecialEventAdd(privateMessage::newImage, 1);
    return true;
}

// An undo ends the edit, and shows here too.
Bool ColorInputDialog::CoreMessage(Int32 id, const BaseContainer& message) {
    // The node is looked up for EVMSG_CHANGE alone. Command stores the value before it writes the
    // parameter, so its own change compares equal here and the step stays open; a difference means
    // that something else wrote it.
    const BaseList2D* node = id == coreMessage::EVMSG_CHANGE ? target.GetLink(nullptr) : nullptr;
    if (const Vector present = getPrmVector(node, parameterId, value); present != value) {
        endEdit();
        value = present;
        InitValues();
    }
    return GeDialog::CoreMessage(id, message);
}

void ColorInputDialog::endEdit() {
    // An empty link means that no step is open, which makes repeated calls harmless. A link that
    // was set but no longer yields a document takes the else branch below, where only the flag is
    // left to reset.
    if (undoOwner == LinkTo<BaseDocument>()) return;
    if (BaseDocument* owner = undoOwner)
        endUndoOnce(owner);
    else
        undoOpen = false; // closed along with its step
    undoOwner = nullptr;
    if (BaseList2D* node = target.GetLink(nullptr)) autoTake(node->GetDocument(), node, undo::UNDOTYPE_CHANGE_SMALL);
}

Int32 ColorInputDialog::Message(const BaseContainer& message, BaseContainer& result) {
    if (message.GetId() == windowMessage::BFM_LOSTFOCUS) {
        // The step is ended before the window closes. If DestroyWindow then calls endEdit again,
        // it returns at its first line.
        endEdit();
        Close();
    }
    return GeDialog::Message(message, result);
}
