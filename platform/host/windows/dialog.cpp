// Gadgets: making them, their values, and what a dialog asks about them.
#include "c4d/dialog.h"

#include <algorithm>
#include <stdexcept>

#include "c4d/document.h"
#include "c4d/listView.h"
#include "platform/host/nodes/registry.h"
#include "platform/host/windows/gadget.h"
#include "platform/host/windows/lists.h"

namespace {

Gadget* add(const SubDialog& dialog, Gadget::Kind kind, Int32 id, Int32 flags, Int32 width, Int32 height) {
    Layout* layout = DialogAccess::state(dialog).layout.get();
    if (!layout) return nullptr;
    // A description may have several buttons of one number, which all do the same.
    const Bool mayRepeat = kind == Gadget::Kind::button && dynamic_cast<const DescriptionGui*>(&dialog);
    if (id != 0 && !mayRepeat && layout->find(id))
        throw std::logic_error("two gadgets of a window are " + std::to_string(id));
    Gadget* parent = layout->open.back();
    parent->children.push_back(std::make_unique<Gadget>(layout, parent, kind, id, flags, width, height));
    return parent->children.back().get();
}

Gadget* addWithText(const SubDialog& dialog, Gadget::Kind kind, Int32 id, Int32 flags, Int32 width, Int32 height,
                    const String& text) {
    Gadget* gadget = add(dialog, kind, id, flags, width, height);
    if (gadget) gadget->text = text;
    return gadget;
}

Gadget* addWithValue(const SubDialog& dialog, Gadget::Kind kind, Int32 id, Int32 flags, Int32 width, Int32 height,
                     GeData value) {
    Gadget* gadget = add(dialog, kind, id, flags, width, height);
    if (gadget) gadget->value = std::move(value);
    return gadget;
}

Gadget* beginGroup(const SubDialog& dialog, Gadget::Kind kind, Int32 id, Int32 flags, Int32 width, Int32 height) {
    Gadget* group = add(dialog, kind, id, flags, width, height);
    if (group) group->layout->open.push_back(group);
    return group;
}

Gadget* currentGroup(const SubDialog& dialog) {
    Layout* layout = DialogAccess::state(dialog).layout.get();
    return layout ? layout->open.back() : nullptr;
}

// The value in the type that a custom GUI shows.
GeData convertFor(const BaseCustomGui& gui, const GeData& value) {
    CustomGuiPlugin* plugin = findCustomGui(gui.GetGuiId());
    const Int32* types = nullptr;
    if (!plugin || plugin->data->GetResourceDataType(types) < 1) return value;
    switch (types[0]) {
    case dataType::typeInt32:
        return value.GetInt32();
    case dataType::typeFloat:
        return value.GetFloat();
    default:
        return value;
    }
}

void showPage(Gadget& tabs, Int32 page) {
    const Bool isNew = tabs.value.GetInt32() != page;
    tabs.value = page;
    Window* window = isNew && tabs.layout->owner ? windowOf(*tabs.layout->owner) : nullptr;
    if (window && window->ready) layOut(*window);
}

Bool setValue(const SubDialog& dialog, Int32 id, const GeData& value) {
    Gadget* gadget = findGadget(dialog, id);
    if (!gadget) return false;
    if (gadget->gui) return gadget->gui->SetData(convertFor(*gadget->gui, value));
    if (gadget->kind == Gadget::tabGroup)
        showPage(*gadget, value.GetInt32());
    else
        gadget->value = value;
    return true;
}

Bool setNumber(const SubDialog& dialog, Int32 id, const GeData& value, const Gadget::Range& range, Int32 format,
               Bool tristate) {
    Gadget* gadget = findGadget(dialog, id);
    if (!gadget || !setValue(dialog, id, value)) return false;
    gadget->range = range;
    gadget->format = format;
    gadget->tristate = tristate;
    return true;
}

Bool getValue(const SubDialog& dialog, Int32 id, GeData& value) {
    const Gadget* gadget = findGadget(dialog, id);
    if (!gadget) return false;
    value = gadget->gui ? gadget->gui->GetData() : gadget->value;
    return true;
}

BaseCustomGui* makeHostGui(Int32 guiId, const BaseContainer& settings) {
    switch (guiId) {
    case customGui::CUSTOMGUI_BITMAPBUTTON:
        return new BitmapButtonGui(guiId, settings);
    case customGui::CUSTOMGUI_DESCRIPTION:
        return new DescriptionGui(guiId, settings);
    case customGui::guiTreeView:
        return new TreeViewGui(guiId, settings);
    case customGui::guiLinkBox:
        return new LinkBoxGui(guiId, settings);
    case customGui::guiInExclude:
        return new InExcludeGui(guiId, settings);
    case customGui::guiHtmlView:
        return new HtmlViewGui(guiId, settings);
    default:
        return nullptr;
    }
}

} // namespace

// ---- The tree

Gadget::~Gadget() {
    if (area) AreaAccess::state(*area).gadget = nullptr;
}

Bool Gadget::isShown() const {
    if (hidden) return false;
    if (!parent) {
        const Gadget* outer = layout->owner ? DialogAccess::state(*layout->owner).outer : nullptr;
        return !outer || outer->isShown();
    }
    return !parent->folded && (parent->kind != tabGroup || parent->value.GetInt32() == id) && parent->isShown();
}

Bool Gadget::scrolls() const {
    return kind == scrollGroup || dynamic_cast<DescriptionGui*>(gui.get());
}

Bool Gadget::isEnabled() const {
    if (!enabled) return false;
    if (parent) return parent->isEnabled();
    const Gadget* outer = layout->owner ? DialogAccess::state(*layout->owner).outer : nullptr;
    return !outer || outer->isEnabled();
}

namespace {

Gadget* findBelow(Gadget& gadget, Int32 id) {
    for (const auto& child : gadget.children) {
        if (child->id == id) return child.get();
        if (Gadget* found = findBelow(*child, id)) return found;
    }
    return nullptr;
}

} // namespace

Gadget* Layout::find(Int32 id) {
    return findBelow(root, id);
}

// ---- Operations that the host calls

SubDialog::SubDialog() : state(std::make_unique<State>()) {}

SubDialog::~SubDialog() {
    if (state->layout) state->layout->owner = nullptr;
}

Bool SubDialog::CreateLayout() {
    return true;
}
Bool SubDialog::InitValues() {
    return true;
}
Bool SubDialog::CoreMessage(Int32, const BaseContainer&) {
    return true;
}
Bool SubDialog::Command(Int32, const BaseContainer&) {
    return false;
}
void SubDialog::Timer(const BaseContainer&) {}

// Questions about the pointer go to the area below it, those about the keyboard to the one that has it.
Int32 SubDialog::Message(const BaseContainer& message, BaseContainer& result) {
    const Int32 id = message.GetId();
    const Bool ofPointer = id == windowMessage::BFM_GETCURSORINFO || id == windowMessage::pointerLeft;
    const Window* window = windowOf(*this);
    if (!window || !state->layout ||
        (!ofPointer && id != windowMessage::gotFocus && id != windowMessage::BFM_LOSTFOCUS))
        return 0;
    const Int32 x = message.GetInt32(dragEntry::screenX) - window->place.x;
    const Int32 y = message.GetInt32(dragEntry::screenY) - window->place.y;
    GeUserArea* area = nullptr;
    SubDialog* inner = nullptr;
    const std::function<void(Gadget&)> look = [&](Gadget& gadget) {
        if (gadget.hidden || !gadget.isShown()) return;
        if (gadget.area && (ofPointer ? gadget.place.contains(x, y) : gadget.area == window->focusedArea))
            area = gadget.area;
        if (gadget.gui && gadget.place.contains(x, y)) inner = dynamic_cast<SubDialog*>(gadget.gui.get());
        for (const auto& child : gadget.children) look(*child);
    };
    look(state->layout->root);
    return area ? area->Message(message, result) : inner ? inner->Message(message, result) : 0;
}

// ---- Groups

Bool SubDialog::GroupBegin(Int32 id, Int32 flags, Int32 columns, Int32 rows, const String& title, Int32 groupFlags,
                           Int32 width, Int32 height) {
    Gadget* group = beginGroup(*this, Gadget::group, id, flags, width, height);
    if (!group) return false;
    group->columns = columns;
    group->rows = rows;
    group->text = title;
    group->groupFlags = groupFlags;
    return true;
}

Bool SubDialog::GroupBeginInMenuLine() {
    Gadget* group = beginGroup(*this, Gadget::group, 0, layoutFlag::fillBoth, 0, 0);
    if (group) group->inMenuLine = true;
    return group != nullptr;
}

Bool SubDialog::ScrollGroupBegin(Int32 id, Int32 flags, Int32 scrollFlags, Int32 width, Int32 height) {
    Gadget* group = beginGroup(*this, Gadget::scrollGroup, id, flags, width, height);
    if (group) group->style = scrollFlags;
    return group != nullptr;
}

Bool SubDialog::TabGroupBegin(Int32 id, Int32 flags, Bool dropDown) {
    Gadget* group = beginGroup(*this, Gadget::tabGroup, id, flags, 0, 0);
    if (group) group->style = dropDown;
    return group != nullptr;
}

Bool SubDialog::GroupEnd() {
    Layout* layout = state->layout.get();
    if (!layout || layout->open.size() < 2) return false;
    Gadget* ended = layout->open.back();
    layout->open.pop_back();
    // The first page is shown until a value says otherwise.
    if (ended->kind == Gadget::tabGroup && ended->value.IsEmpty() && !ended->children.empty())
        ended->value = ended->children.front()->id;
    return true;
}

void SubDialog::GroupBorder(Int32 style) {
    if (Gadget* group = currentGroup(*this)) group->border = style;
}

void SubDialog::GroupBorderSpace(Int32 left, Int32 top, Int32 right, Int32 bottom) {
    const Int32 space[4] = {left, top, right, bottom};
    if (Gadget* group = currentGroup(*this)) std::copy(space, space + 4, group->space);
}

void SubDialog::GroupSpace(Int32 x, Int32 y) {
    if (Gadget* group = currentGroup(*this)) {
        group->gapX = x;
        group->gapY = y;
    }
}

Bool SubDialog::GroupWeightsLoad(Int32 id, const BaseContainer& weights) {
    Gadget* group = findGadget(*this, id);
    if (!group) return false;
    group->weights.clear();
    for (Int32 i = 0; i < weights.GetInt32(weightsEntry::count); ++i)
        group->weights.push_back(weights.GetFloat(weightsEntry::first + i));
    return true;
}

Bool SubDialog::GroupWeightsSave(Int32 id, BaseContainer& weights) {
    const Gadget* group = findGadget(*this, id);
    if (!group) return false;
    const Int32 cells = std::max(1, group->columns > 0 ? group->columns : Int32(group->children.size()));
    const std::vector<Float> shown = group->weights.empty() ? std::vector<Float>(cells, 1.0) : group->weights;
    weights.SetInt32(weightsEntry::count, Int32(shown.size()));
    for (std::size_t i = 0; i < shown.size(); ++i) weights.SetFloat(weightsEntry::first + Int32(i), shown[i]);
    return true;
}

Bool SubDialog::HideElement(Int32 id, Bool hide) {
    Gadget* gadget = findGadget(*this, id);
    if (gadget) gadget->hidden = hide;
    return gadget != nullptr;
}

Bool SubDialog::Enable(Int32 id, Bool on) {
    Gadget* gadget = findGadget(*this, id);
    if (gadget) gadget->enabled = on;
    return gadget != nullptr;
}

void SubDialog::RelayoutGroup(Int32) {
    if (state->layout) state->layout->open = {&state->layout->root};
    Window* window = windowOf(*this);
    if (window && window->ready) layOut(*window);
}

void SubDialog::EmptyGroup(Int32 id) {
    Gadget* group = findGadget(*this, id);
    if (!group) return;
    group->children.clear();
    state->layout->open = {&state->layout->root, group};
}

// ---- Gadgets

Gadget* SubDialog::AddStaticText(Int32 id, Int32 flags, Int32 width, Int32 height, const String& text, Int32 border) {
    Gadget* gadget = addWithText(*this, Gadget::staticText, id, flags, width, height, text);
    if (gadget) gadget->border = border;
    return gadget;
}

Gadget* SubDialog::AddButton(Int32 id, Int32 flags, Int32 width, Int32 height, const String& text) {
    return addWithText(*this, Gadget::button, id, flags, width, height, text);
}

Gadget* SubDialog::AddCheckBox(Int32 id, Int32 flags, Int32 width, Int32 height, const String& text) {
    Gadget* gadget = addWithText(*this, Gadget::checkBox, id, flags, width, height, text);
    if (gadget) gadget->value = false;
    return gadget;
}

Gadget* SubDialog::AddEditText(Int32 id, Int32 flags, Int32 width, Int32 height) {
    return addWithValue(*this, Gadget::editText, id, flags, width, height, String());
}

Gadget* SubDialog::AddMultiLineText(Int32 id, Int32 flags, Int32 width, Int32 height, Int32 style) {
    Gadget* gadget = addWithValue(*this, Gadget::multiLineText, id, flags, width, height, String());
    if (gadget) gadget->style = style;
    return gadget;
}

Gadget* SubDialog::AddNumberField(Int32 id, Int32 flags, Int32 width, Int32 height, Bool arrows) {
    Gadget* gadget = addWithValue(*this, Gadget::numberField, id, flags, width, height, Int32(0));
    if (gadget) gadget->arrows = arrows;
    return gadget;
}

Gadget* SubDialog::AddEditSlider(Int32 id, Int32 flags, Int32 width, Int32 height) {
    return addWithValue(*this, Gadget::editSlider, id, flags, width, height, Int32(0));
}

Gadget* SubDialog::AddComboBox(Int32 id, Int32 flags, Int32 width, Int32 height) {
    return addWithValue(*this, Gadget::comboBox, id, flags, width, height, Int32(0));
}

Bool SubDialog::AddChild(Int32 id, Int32 child, const String& text) {
    Gadget* gadget = findGadget(*this, id);
    if (!gadget || (gadget->kind != Gadget::comboBox && gadget->kind != Gadget::tabGroup)) return false;
    gadget->choices.push_back({child, text});
    return true;
}

Bool SubDialog::RemoveChildren(Int32 id) {
    Gadget* gadget = findGadget(*this, id);
    if (gadget) gadget->choices.clear();
    return gadget != nullptr;
}

Gadget* SubDialog::AddColorField(Int32 id, Int32 flags, Int32 width, Int32 height, Int32 colorFlags) {
    Gadget* gadget = addWithValue(*this, Gadget::colorField, id, flags, width, height, Vector());
    if (gadget) gadget->style = colorFlags;
    return gadget;
}

Gadget* SubDialog::AddSeparator(Int32 size, Bool vertical) {
    Gadget* gadget = add(*this, Gadget::separator, 0, vertical ? layoutFlag::fitHeight : layoutFlag::fillWidth,
                         vertical ? 3 : size, vertical ? size : 3);
    if (gadget) gadget->style = vertical;
    return gadget;
}

Gadget* SubDialog::AddListView(Int32 id, Int32 flags, Int32 width, Int32 height) {
    return add(*this, Gadget::listView, id, flags, width, height);
}

Gadget* SubDialog::AddUserArea(Int32 id, Int32 flags, Int32 width, Int32 height) {
    return add(*this, Gadget::userArea, id, flags, width, height);
}

Bool SubDialog::AttachUserArea(GeUserArea& area, Int32 id, Int32 areaFlags) {
    return AttachUserArea(area, findGadget(*this, id), areaFlags);
}

Bool SubDialog::AttachUserArea(GeUserArea& area, Gadget* gadget, Int32) {
    if (!gadget || gadget->kind != Gadget::userArea) return false;
    attachArea(area, *gadget);
    return true;
}

BaseCustomGui* SubDialog::AddCustomGui(Int32 id, Int32 guiId, const String& name, Int32 flags, Int32 width,
                                       Int32 height, const BaseContainer& settings) {
    Gadget* gadget = addWithText(*this, Gadget::customGui, id, flags, width, height, name);
    if (!gadget) return nullptr;
    CustomGuiPlugin* plugin = findCustomGui(guiId);
    gadget->gui = {plugin ? plugin->data->Alloc(settings, plugin) : makeHostGui(guiId, settings),
                   GuiDeleter{plugin ? plugin->data.get() : nullptr}};
    BaseCustomGui* gui = gadget->gui.get();
    gadget->toolTip = settings.GetString(buttonSetting::toolTip);
    if (gui) {
        DialogAccess::setGadget(*gui, id);
        if (auto* tree = dynamic_cast<TreeViewGui*>(gui)) attachArea(treeArea(*tree), *gadget);
        SubDialog* inner = dynamic_cast<SubDialog*>(gui);
        if (!inner) return gui;
        DialogAccess::State& innerState = DialogAccess::state(*inner);
        innerState.outer = gadget;
        innerState.layout = std::make_shared<Layout>(inner);
        if (inner->CreateLayout() && inner->InitValues()) return gui;
    }
    std::erase_if(gadget->parent->children, [&](const auto& child) { return child.get() == gadget; });
    return nullptr;
}

BaseCustomGui* SubDialog::FindCustomGui(Int32 id, Int32 guiId) {
    Gadget* gadget = findGadget(*this, id);
    return gadget && gadget->gui && gadget->gui->GetGuiId() == guiId ? gadget->gui.get() : nullptr;
}

// ---- Values

Bool SubDialog::SetBool(Int32 id, Bool value) {
    return setValue(*this, id, value);
}

Bool SubDialog::SetInt32(Int32 id, Int32 value, Int32 minimum, Int32 maximum, Int32 step, Bool tristate, Int32 minimum2,
                         Int32 maximum2) {
    return setNumber(*this, id, value, {Float(minimum), Float(maximum), Float(step), Float(minimum2), Float(maximum2)},
                     0, tristate);
}

Bool SubDialog::SetFloat(Int32 id, Float value, Float minimum, Float maximum, Float step, Int32 format, Float minimum2,
                         Float maximum2, Bool tristate) {
    return setNumber(*this, id, value, {minimum, maximum, step, minimum2, maximum2}, format, tristate);
}

Bool SubDialog::SetString(Int32 id, const String& value) {
    Gadget* gadget = findGadget(*this, id);
    if (!gadget) return false;
    const Bool isText = gadget->kind == Gadget::editText || gadget->kind == Gadget::multiLineText;
    if (isText || gadget->gui) return setValue(*this, id, value);
    gadget->text = value;
    return true;
}

Bool SetMultiLinePos(SubDialog& dialog, Int32 id, Int32 line, Int32) {
    Gadget* gadget = findGadget(dialog, id);
    if (!gadget || gadget->kind != Gadget::multiLineText || line < 1) return false;
    gadget->line = line;
    return true;
}

Bool SubDialog::SetColor(Int32 id, const Vector& color, Float brightness, Float maximumBrightness) {
    Gadget* gadget = findGadget(*this, id);
    if (!gadget || !setValue(*this, id, color)) return false;
    gadget->brightness = brightness;
    gadget->range.maximum = maximumBrightness;
    return true;
}

Bool SubDialog::GetBool(Int32 id, Bool& value) const {
    GeData data;
    const Bool found = getValue(*this, id, data);
    if (found) value = data.GetBool();
    return found;
}

Bool SubDialog::GetInt32(Int32 id, Int32& value) const {
    GeData data;
    const Bool found = getValue(*this, id, data);
    if (found) value = data.GetInt32();
    return found;
}

Bool SubDialog::GetFloat(Int32 id, Float& value) const {
    GeData data;
    const Bool found = getValue(*this, id, data);
    if (found) value = data.GetFloat();
    return found;
}

Bool SubDialog::GetString(Int32 id, String& value) const {
    GeData data;
    if (!getValue(*this, id, data)) return false;
    value = data.GetType() == dataType::typeString ? data.GetString() : findGadget(*this, id)->text;
    return true;
}

Bool SubDialog::GetColor(Int32 id, Vector& color, Float& brightness) const {
    GeData data;
    if (!getValue(*this, id, data)) return false;
    color = data.GetVector();
    brightness = findGadget(*this, id)->brightness;
    return true;
}

void SubDialog::Activate(Int32 id) {
    Gadget* gadget = findGadget(*this, id);
    if (!gadget) return;
    if (gadget->parent && gadget->parent->kind == Gadget::tabGroup)
        showPage(*gadget->parent, id);
    else if (Window* window = windowOf(*this))
        giveFocus(*window, gadget);
}

// ---- Drag and drop

Bool SubDialog::GetDragObject(const BaseContainer& message, Int32& type, void*& object) const {
    if (!message.Has(kDraggedType)) return false;
    type = message.GetInt32(kDraggedType);
    object = message.GetPointer(kDraggedObject);
    return true;
}

Int32 SubDialog::SetDragDestination(Int32 pointer) {
    GeShowMouse(pointer);
    return 1;
}

Bool SubDialog::GetDropPosition(const BaseContainer& message, Int32 gadget, Int32& x, Int32& y) const {
    const Gadget* found = findGadget(*this, gadget);
    const Window* window = windowOf(*this);
    if (!found || !window) return false;
    x = message.GetInt32(dragEntry::screenX) - window->place.x - found->place.x;
    y = message.GetInt32(dragEntry::screenY) - window->place.y - found->place.y;
    return true;
}

Int32 SubDialog::GetGadgetLeft(Int32 id) const {
    const Gadget* gadget = findGadget(*this, id);
    return gadget ? gadget->place.x : 0;
}

GeDialog* SubDialog::GetWindow() const {
    const Window* window = windowOf(*this);
    return window ? window->dialog : nullptr;
}
