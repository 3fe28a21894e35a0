#include "tools/lightTree.h"

#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/flags.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/nodes/parameter.h"
#include "core/nodes/undo.h"
#include "core/updates.h"
#include "gui/canvas/colorSwatch.h"
#include "gui/popupMenu.h"
#include "viewer/renderDialog.h"

#include <algorithm>

namespace {

constexpr Int32 kDragType = 1, kPicture = 20; // size of a check mark

struct Shape {
    Int32 id;
    const char* name;
};
constexpr Shape kShapes[] = {
    {lightShape::disc, "Disc"},     {lightShape::rectangle, "Rectangle"},   {lightShape::line, "Line"},
    {lightShape::sphere, "Sphere"}, {lightShape::cylinder, "Cylinder"},     {lightShape::cylinder8, "Pcylinder"},
    {lightShape::cube, "Cube"},     {lightShape::hemisphere, "Hemisphere"}, {lightShape::object, "Object"}};

LightItem& itemOf(void* item) {
    return static_cast<LightItem&>(*static_cast<ListTree::Row*>(item));
}
const LightItem& itemOf(const ListTree::Row& row) {
    return static_cast<const LightItem&>(row);
}

String formatNumber(Float value, const LightColumn& column) {
    GuiSlider slider;
    slider.setRange(0, 0, Float32(column.step), 0, 0);
    slider.setValue(value);
    return slider.formatValue();
}

// One change of one light.
void change(BaseList2D& node, Int32 id, const GeData& value) {
    recordChange(&node);
    node.SetParameter(id, value);
    node.Message(nodeMessage::changed);
}

std::vector<ListTree::Column> treeColumns() {
    std::vector<ListTree::Column> columns;
    for (const LightColumn& column : LightList::columns())
        columns.push_back({column.id,
                           column.type == WidgetCell::text ? treeColumn::treeColumnTree : treeColumn::treeColumnDrawn,
                           column.title});
    return columns;
}

} // namespace

// ---- Rows

LightTreeView::LightTreeView()
    : ListTree(treeColumns()), okIcon(LoadIcon("ok.png")), cancelIcon(LoadIcon("cancel.png")),
      onIcon(LoadIcon("check-on.png")), offIcon(LoadIcon("check-off.png")) {
    kindIcons[pluginId::LumoraLightTag].reset(LoadIcon("lmrLightTag.png"));
    kindIcons[pluginId::LumoraDayLightTag].reset(LoadIcon("lmrDayLightTag.png"));
    kindIcons[pluginId::LumoraEnvironmentTag].reset(LoadIcon("lmrEnvTag.png"));
    for (const Int32 shader : {pluginId::BlackBodyEmission, pluginId::TextureEmission})
        kindIcons[shader].reset(LoadIcon("32x/emis.png"));
}

void LightTreeView::show(BaseDocument* document, Bool markActive) {
    list.scan(document, markActive);
    if (edit && !holdsEdit()) endEdit();
    std::vector<Row*> passes;
    for (const auto& pass : list.passes) passes.push_back(pass.get());
    setRows(std::move(passes));
}

void* LightTreeView::GetDown(void*, void*, void* item) {
    const LightItem& each = itemOf(item);
    return each.lights.empty() ? nullptr : static_cast<Row*>(each.lights.front());
}
void* LightTreeView::GetNext(void* root, void* userData, void* item) {
    const LightItem& each = itemOf(item);
    if (!each.parent) return ListTree::GetNext(root, userData, item);
    const std::size_t next = std::size_t(each.place) + 1;
    return next < each.parent->lights.size() ? static_cast<Row*>(each.parent->lights[next]) : nullptr;
}
void* LightTreeView::GetPred(void* root, void* userData, void* item) {
    const LightItem& each = itemOf(item);
    if (!each.parent) return ListTree::GetPred(root, userData, item);
    return each.place > 0 ? static_cast<Row*>(each.parent->lights[std::size_t(each.place) - 1]) : nullptr;
}
Bool LightTreeView::IsOpened(void*, void*, void* item) {
    return itemOf(item).opened;
}
void LightTreeView::Open(void*, void*, void* item, Bool on) {
    itemOf(item).opened = on;
}
String LightTreeView::GetName(void*, void*, void* item) {
    return getText(itemOf(item), LightList::nameColumn);
}

// A click on a light marks its pass too, whose objects then show.
void LightTreeView::Select(void*, void*, void* item, Int32 mode) {
    LightItem& each = itemOf(item);
    if (mode == selectMode::selectNew) {
        for (const auto& pass : list.passes) pass->selected = false;
        for (const auto& light : list.lights) light->selected = false;
        if (each.parent) each.parent->selected = true;
    }
    each.selected = mode != selectMode::selectRemove;
    if (!each.parent || mode == selectMode::selectNew) chosenPass = each.pass;
    if (edit && !edit->item->selected) endEdit();
    selectionChanged = true;
}

// ---- How they look

String LightTreeView::getText(const Row& row, Int32 column) const {
    const LightItem& item = itemOf(row);
    if (column == LightList::nameColumn) {
        if (const BaseList2D* node = item.node) return node->GetName();
        if (item.parent) return {}; // it has just gone
        return "Light pass ID:" + LightList::nameOf(item.pass);
    }
    const LightColumn* shown = LightList::findColumn(column);
    const LightParameter place = shown ? LightList::findParameter(item, *shown) : LightParameter{};
    if (!place.node) return {};
    if (shown->type == WidgetCell::number) return formatNumber(getPrmFloat(place.node, place.id, 0), *shown);
    if (shown->type != WidgetCell::choice) return {};
    const auto* shape = std::ranges::find(kShapes, getPrmInt(place.node, place.id, 0), &Shape::id);
    return shape == std::end(kShapes) ? "" : shape->name;
}

BaseBitmap* LightTreeView::getPicture(const Row& row, Int32 column) const {
    const LightItem& item = itemOf(row);
    if (column == LightList::nameColumn) {
        const BaseList2D* settings = LightList::findSettings(item);
        const auto icon = kindIcons.find(settings ? settings->GetType() : 0);
        return icon == kindIcons.end() ? nullptr : icon->second.get();
    }
    const LightColumn* shown = LightList::findColumn(column);
    if (!shown || shown->type != WidgetCell::flag) return nullptr;
    const LightParameter place = LightList::findParameter(item, *shown);
    if (!place.node) return nullptr;
    const Bool on = getPrmBool(place.node, place.id, true);
    if (column == LightList::enabledColumn) return (on ? okIcon : cancelIcon).get();
    return (on ? onIcon : offIcon).get();
}

GuiColor LightTreeView::getColor(const Row& row) const {
    const LightItem& item = itemOf(row);
    if (!item.parent && !item.selected && item.lights.empty()) return Vector(0.45);
    if (item.activeInHost && !item.selected) return Vector(0.9, 0.9, 0.6);
    return ListTree::getColor(row);
}

void LightTreeView::drawSlider(const Cell& cell, GeUserArea& target) {
    constexpr Float kTextSize = 13;
    const AutoFree<GeClipMap> map(GeClipMap::Alloc());
    if (!map || map->Init(cell.width, cell.height) != imageResult::IMAGERESULT_OK) return;
    map->BeginDraw();
    map->SetFont(nullptr, kTextSize);
    edit->slider.setRect(0, 1, 0, cell.width - 1, cell.height - 2);
    edit->slider.draw(*map);
    map->EndDraw();
    target.DrawBitmap(map->GetBitmap(), cell.x, cell.y, cell.width, cell.height, 0, 0, cell.width, cell.height,
                      blit::blitPlain);
}

void LightTreeView::DrawCell(void* root, void* userData, void* item, Int32 column, const Cell& cell, GeUserArea* target,
                             const GuiColor& background) {
    const LightItem& each = itemOf(item);
    const LightColumn* shown = LightList::findColumn(column);
    if (edit && edit->item == &each && edit->column == shown) return drawSlider(cell, *target);
    if (!shown || shown->type != WidgetCell::color)
        return ListTree::DrawCell(root, userData, item, column, cell, target, background);
    const LightParameter place = LightList::findParameter(each, *shown);
    if (!place.node) return;
    target->SetPen(TransformColor(getPrmVector(place.node, place.id, Vector(1)), colorCode::linearToSrgb));
    target->FillRect(cell.x + 4, cell.y + 2, cell.x + cell.width - 8, cell.y + cell.height - 5);
}

// ---- Edits. Each gesture is one undo step.

Bool LightTreeView::InputEvent(void*, void*, GeUserArea* source, const BaseContainer& message) {
    area = source;
    lastInput = message;
    if (message.GetInt32(inputEntry::BFM_INPUT_DEVICE) != inputDevice::keyboard || !edit) return false;
    const Float before = edit->slider.value;
    if (!edit->slider.keyInput(message.GetInt32(inputEntry::BFM_INPUT_CHANNEL))) return false;
    if (edit->slider.value != before) writeEdit();
    if (!edit->slider.editing) edit->recorded = false;
    area->Redraw();
    return true;
}

Bool LightTreeView::MouseDown(void* root, void* userData, void* item, Int32 column, const MouseInfo& info) {
    const LightColumn* pressed = LightList::findColumn(column);
    if (!item || !pressed || !area || info.qualifier & (qualifier::qualifierCtrl | qualifier::qualifierShift))
        return false;
    LightItem& light = itemOf(item);
    const LightParameter place = LightList::findParameter(light, *pressed);
    if (!place.node) return false;
    if (pressed->type == WidgetCell::flag && info.x > info.cell.x + kPicture) return false;
    if (!light.selected) Select(root, userData, item, selectMode::selectNew);

    if (pressed->type == WidgetCell::number) {
        dragNumber(light, *pressed, place, info);
        return true;
    }
    endEdit();
    if (pressed->type == WidgetCell::flag)
        toggle(light, *pressed, !getPrmBool(place.node, place.id, true));
    else if (pressed->type == WidgetCell::choice)
        chooseShape(place);
    else
        ColorInputDialog::show(place.node, place.id, getPrmVector(place.node, place.id, Vector(1)));
    area->Redraw();
    return true;
}

// Of all selected lights that have the switch.
void LightTreeView::toggle(const LightItem& item, const LightColumn& column, Bool on) {
    const UndoStep step(item.node->GetDocument());
    for (const LightItem* each : list.getSelected())
        if (const LightParameter place = LightList::findParameter(*each, column); place.node)
            change(*place.node, place.id, on);
    EventAdd();
}

void LightTreeView::chooseShape(const LightParameter& place) {
    constexpr Int32 kFirst = 1; // 0 stands for no choice
    BaseContainer menu;
    for (const auto& shape : kShapes) menu.SetString(kFirst + shape.id, shape.name);
    const Int32 chosen = showMenuAtMouse(menu);
    if (chosen < kFirst) return;
    const UndoStep step(place.node->GetDocument());
    change(*place.node, place.id, chosen - kFirst);
    EventAdd();
}

// False: the light has gone, or its value was changed elsewhere or undone.
Bool LightTreeView::holdsEdit() const {
    if (std::ranges::none_of(list.lights, [&](const auto& item) { return item.get() == edit->item; })) return false;
    const LightParameter place = LightList::findParameter(*edit->item, *edit->column);
    return place.node && getPrmFloat(place.node, place.id, 0) == edit->slider.value;
}

void LightTreeView::writeEdit() {
    const LightParameter place = LightList::findParameter(*edit->item, *edit->column);
    if (!place.node) return;
    if (!std::exchange(edit->recorded, true)) {
        const UndoStep step(place.node->GetDocument());
        recordChange(place.node);
    }
    place.node->SetParameter(place.id, edit->slider.value);
    place.node->Message(nodeMessage::changed);
    EventAdd();
}

// The viewer follows while the button is held.
void LightTreeView::dragNumber(LightItem& item, const LightColumn& column, const LightParameter& place,
                               const MouseInfo& info) {
    constexpr Int32 kHoldPreviews = 500, kPause = 10; // ms
    if (!edit || edit->item != &item || edit->column != &column) {
        edit = std::make_unique<Edit>(item, column);
        edit->slider.setRect(0, 0, 0, info.cell.width, info.cell.height);
        edit->slider.SetState(true);
        edit->slider.setValue(getPrmFloat(place.node, place.id, 0));
    }
    GuiSlider& slider = edit->slider;
    if (!slider.editing) edit->recorded = false;

    MouseState mouse;
    const auto feed = [&](const BaseContainer& input) {
        Int32 x = input.GetInt32(inputEntry::BFM_INPUT_X), y = input.GetInt32(inputEntry::BFM_INPUT_Y);
        area->Global2Local(x, y);
        mouse.update(input, x - info.cell.x, y - info.cell.y);
        slider.mouseInput(mouse, mouse.position.x, mouse.position.y);
    };
    SpecialEventAdd(privateMessage::holdPreviews, kHoldPreviews);
    feed(lastInput);
    BaseContainer input;
    while (area->GetInputState(inputDevice::mouse, mouseChannel::mouseLeft, input) &&
           input.GetInt32(inputEntry::BFM_INPUT_VALUE)) {
        const Float before = slider.value;
        feed(input);
        if (slider.value != before) {
            writeEdit();
            RequestUpdate(updateOfMaterials | updateOfLights);
            area->Redraw();
        }
        if (newImageFlag.exchange(false) && renderDlg) renderDlg->redrawView();
        GeSleep(kPause);
    }
    mouse.left = {};
    mouse.left.released = true;
    slider.mouseInput(mouse, mouse.position.x, mouse.position.y);
    area->Redraw();
}

// ---- Light passes

Int32 LightTreeView::GetDragType(void*, void*, void* item) {
    return itemOf(item).parent ? kDragType : Int32(dropAnswer::dropNone);
}

Int32 LightTreeView::AcceptDragObject(void*, void*, void* target, Int32, void* dragged) {
    if (!target || !dragged) return dropAnswer::dropNone;
    const LightItem& below = itemOf(target);
    const Bool accepted = below.pass > 0 && LightList::findPass(itemOf(dragged)).node;
    return accepted ? dropAnswer::dropAccepted : dropAnswer::dropRefused;
}

// The list follows the host's change.
void LightTreeView::InsertObject(void* root, void* userData, void* target, Int32, void* dragged) {
    if (!target || !dragged) return;
    const LightItem& below = itemOf(target);
    const LightParameter pass = LightList::findPass(itemOf(dragged));
    if (!pass.node || below.pass < 1 || below.pass == itemOf(dragged).pass) return;
    if (!below.parent) logPrint("DRAG:" + GetName(root, userData, dragged) + " TO:" + GetName(root, userData, target));
    const UndoStep step(pass.node->GetDocument());
    for (const LightItem* each : list.getSelected()) // the dragged one is among them
        if (const LightParameter place = LightList::findPass(*each); place.node && each->pass != below.pass)
            change(*place.node, place.id, below.pass);
    EventAdd();
}

Bool LightTreeView::HeaderClick(void*, void*, Int32, Bool doubleClick) {
    return !doubleClick || chooseColumns();
}
