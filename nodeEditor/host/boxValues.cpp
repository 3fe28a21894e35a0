// The controls in a box: made for the parameters of its node, filled from them and written back.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/messages.h"
#include "core/nodes/parameter.h"
#include "core/nodes/undo.h"
#include "core/pluginPrefs.h"
#include "gui/canvas/checkBox.h"
#include "gui/canvas/colorSwatch.h"
#include "gui/canvas/comboBox.h"
#include "gui/canvas/slider.h"
#include "gui/helpPage.h"
#include "nodeEditor/canvas/guiBox.h"
#include "plugins/materials/materialElements.h"

#include <algorithm>
#include <map>

namespace {

// clang-format off
namespace commentParam { enum : Int32 {
    title = 1111, titleSize, titleColor, text, textSize, textColor, fillColor, fillOpacity, showFrame, frameColor,
    frameWidth, frameStyle, cornerRadius,
}; }
// clang-format on

// ---- Ranges, asked of the engine once for each type of node

std::optional<SliderRange> askEngine(Lumora::NodeType type, Lumora::Pin pin) {
    using Lumora::ApiNode, Lumora::PinType;
    ApiNode* node = ApiNode::create(type, Lumora::ApiProjectManager::rootNodeGraph(), true);
    if (!node) return std::nullopt;
    std::optional<SliderRange> range;
    if (node->hasPin(pin)) {
        const Lumora::PinInfo info = node->pinInfo(pin);
        if (info.valid && (info.type == PinType::real || info.type == PinType::integer))
            range = {info.minimum, info.maximum, info.step, info.sliderMinimum, info.sliderMaximum};
        else if (info.type != PinType::real && info.type != PinType::integer)
            range = {0, 1e24, 0.1, 0, 1};
    }
    node->destroy();
    return range;
}

// The same limits as in the attribute view.
std::optional<SliderRange> getRange(Lumora::NodeType type, const BoxPin& row) {
    if (row.range) return row.range;
    if (const table::Range range = row.tableRow ? row.tableRow->range : table::Range())
        return SliderRange{range.min, range.max, range.step, range.hasSpan() ? range.from : range.min,
                           range.hasSpan() ? range.to : range.max};
    if (row.enginePinId == 0) return SliderRange();
    if (type == Lumora::NodeType{}) return std::nullopt;
    static std::map<std::pair<Lumora::NodeType, Int32>, std::optional<SliderRange>> known;
    const auto [found, isNew] = known.try_emplace({type, row.enginePinId});
    if (isNew) found->second = askEngine(type, Lumora::Pin(row.enginePinId));
    return found->second;
}

// ---- Values

template <class Widget>
Widget* as(const BoxPin& row, GuiWidget::Kind kind) {
    return row.widget && row.widget->kind == kind ? static_cast<Widget*>(row.widget.get()) : nullptr;
}

// As the control shows it, in the type of the parameter.
GeData getShownValue(const BoxPin& row, Int32 type) {
    if (const auto* slider = as<GuiSlider>(row, GuiWidget::slider))
        return type == dataType::typeFloat ? GeData(slider->value) : GeData(Int32(slider->value));
    if (const auto* box = as<GuiCheckBox>(row, GuiWidget::checkBox)) return GeData(box->state);
    if (const auto* list = as<GuiComboBox>(row, GuiWidget::dropDown)) return GeData(list->getSelectedId());
    if (const auto* swatch = as<GuiColorSwatch>(row, GuiWidget::colorSwatch)) return GeData(swatch->color);
    return {};
}

void showValue(BoxPin& row, const GeData& value) {
    if (auto* slider = as<GuiSlider>(row, GuiWidget::slider); slider && !slider->dragging && !slider->editing)
        slider->setValue(value.GetFloat());
    if (auto* box = as<GuiCheckBox>(row, GuiWidget::checkBox)) box->state = value.GetInt32() != 0;
    if (auto* list = as<GuiComboBox>(row, GuiWidget::dropDown)) list->setSelectedId(value.GetInt32());
    if (auto* swatch = as<GuiColorSwatch>(row, GuiWidget::colorSwatch)) swatch->color = value.GetVector();
}

std::unique_ptr<GuiWidget> makeWidget(const BoxPin& row, Int32 type) {
    using Control = BoxPin::Control;
    if (type == dataType::typeVector) return std::make_unique<GuiColorSwatch>();
    if (type == dataType::typeInt32 && row.controlKind == Control::checkBox) return std::make_unique<GuiCheckBox>();
    if (type == dataType::typeInt32 && row.controlKind == Control::list) {
        auto list = std::make_unique<GuiComboBox>();
        for (const BoxChoice& choice : row.choices) list->addItem(choice.label, Float32(choice.id));
        return list;
    }
    if (type == dataType::typeFloat || type == dataType::typeInt32) return std::make_unique<GuiSlider>();
    return nullptr;
}

} // namespace

void GuiBox::createRowWidgets() {
    const BaseList2D* node = getObject();
    for (BoxPin& row : rows) {
        GeData value;
        if (row.widget || row.valueParamId == -1 || row.controlKind == BoxPin::Control::none || !node ||
            !node->GetParameter(row.valueParamId, value))
            continue;
        row.widget = makeWidget(row, value.GetType());
        if (!row.widget) continue;
        row.widget->parameterId = row.valueParamId;
        if (auto* slider = as<GuiSlider>(row, GuiWidget::slider))
            if (const auto range = getRange(engineType, row)) {
                const Float step = value.GetType() == dataType::typeInt32 ? 1 : range->step;
                slider->setRange(Float32(range->minimum), Float32(range->maximum), Float32(step), Float32(range->from),
                                 Float32(range->to));
            }
    }
}

void GuiBox::setObject(BaseList2D* object) {
    link = object;
    if (!object) return;
    title = object->GetName();
    createRowWidgets();
    readRowValues();
}

BaseMaterial* GuiBox::getMaterial() const {
    BaseList2D* node = getObject();
    return node && node->IsInstanceOf(baseType::material) ? static_cast<BaseMaterial*>(node) : nullptr;
}

void GuiBox::showHelp() const {
    const Bool hasPages = hostPluginId == pluginId::LumoraMaterial && getObject();
    if (hasPages)
        askForHelp(getMaterialHelpPage(getPrmInt(getObject(), nodes::universalMaterial::kind, 0)));
    else
        SpecialEventAdd(privateMessage::helpById, UInt64(hostPluginId));
}

void GuiBox::readRowValues() {
    BaseList2D* node = getObject();
    if (!node) return;
    nodeDisabled = getPrmBool(node, nodeEntry::nodeDisabled, false);
    for (BoxPin& row : rows) {
        GeData value;
        if (!row.widget || !node->GetParameter(row.valueParamId, value)) continue;
        row.widget->object = node;
        showValue(row, value);
    }
}

Bool GuiBox::writeRowValue(BoxPin& row) {
    BaseList2D* node = getObject();
    GeData value;
    if (!node || !row.widget || !node->GetParameter(row.valueParamId, value)) return false;
    const GeData shown = getShownValue(row, value.GetType());
    if (shown.IsEmpty() || shown == value) return false;
    BaseDocument* document = node->GetDocument();
    if (document && undoOpen && !document->FindUndoCopy(node, undo::UNDOTYPE_CHANGE_SMALL))
        document->AddUndo(undo::UNDOTYPE_CHANGE_SMALL, node);
    node->SetParameter(row.valueParamId, shown);
    node->Message(nodeMessage::changed);
    EventAdd();
    SpecialEventAdd(privateMessage::newImage);
    return true;
}

// ---- What the title and a comment frame show

void GuiBox::readShaderMode() {
    constexpr Int32 kByOption = 0, kAsScript = 2, kSmallestBake = 64;
    const BaseList2D* node = getObject();
    if (!node || hostPluginId == shaderType::colorizerShader) return;
    const Int32 mode = getPrmInt(node, nodeEntry::bakeMode, 0);
    if (hostPluginId == shaderType::gradientShader || hostPluginId == shaderType::noiseShader) {
        shaderKind = mode;
        if (mode == kAsScript || (mode == kByOption && pluginPrefs->oslHostShaders))
            bakeSize = -1;
        else if (mode == kByOption || mode >= kSmallestBake)
            bakeSize = mode;
    } else if (category == NODECAT_HOSTSHADER) {
        bakeSize = mode;
    }
}

void GuiBox::rename(const String& name) {
    BaseList2D* node = getObject();
    recordChange(node);
    node->SetName(name);
    title = name;
    if (!comment) return;
    node->GetDataInstance()->SetString(commentParam::title, name); // which is what a frame shows
    readCommentData();
}

void GuiBox::readCommentData() {
    const BaseList2D* node = getObject();
    if (!node || !comment) return;
    const BaseContainer& values = *node->GetDataInstance();
    const Vector white(1);
    *comment = {.title = values.GetString(commentParam::title),
                .text = values.GetString(commentParam::text),
                .titleSize = values.GetInt32(commentParam::titleSize, 12),
                .textSize = values.GetInt32(commentParam::textSize, 12),
                .titleColor = values.GetVector(commentParam::titleColor, white),
                .textColor = values.GetVector(commentParam::textColor, white),
                .frameColor = values.GetVector(commentParam::frameColor, white),
                .fillColor = values.GetVector(commentParam::fillColor, white),
                .showFrame = values.GetBool(commentParam::showFrame),
                .frameWidth = values.GetInt32(commentParam::frameWidth, 1),
                .frameStyle = values.GetInt32(commentParam::frameStyle, 1),
                .cornerRadius = Float(values.GetInt32(commentParam::cornerRadius, 8)),
                .fillOpacity = values.GetFloat(commentParam::fillOpacity)};
}

// ---- Which control

GuiWidget* GuiBox::widgetAt(Float px, Float py, const CanvasView& view) {
    if (!showControls || !view.showsDetails() || mode != full) return nullptr;
    const BLPoint local{(px - x) * view.zoom, (py - y) * view.zoom};
    const Bool isInside = hitTest(px, py, 0) != miss; // an open list may reach out of the box
    for (BoxPin& row : rows) {
        if (!row.widget || !isVisible(row) || row.isConnected()) continue;
        auto* list = as<GuiComboBox>(row, GuiWidget::dropDown);
        if (list && list->hitTestList(local, 0)) return list;
        if (isInside && (list ? list->hitTest(local, 0) : row.widget->hitTest(local, 0))) return row.widget.get();
    }
    return nullptr;
}

BoxPin* GuiBox::rowOfWidget(const GuiWidget* widget) {
    const auto found = std::ranges::find_if(rows, [&](const BoxPin& row) { return row.widget.get() == widget; });
    return widget && found != rows.end() ? &*found : nullptr;
}

GuiWidget* GuiBox::nextWidget(const GuiWidget* widget, Bool backwards) {
    const Int32 count = Int32(rows.size());
    const BoxPin* start = rowOfWidget(widget);
    Int32 index = start ? Int32(start - rows.data()) : backwards ? 0 : -1;
    for (Int32 i = 0; i < count; ++i) {
        index = (index + (backwards ? count - 1 : 1)) % count;
        const BoxPin& row = rows[std::size_t(index)];
        if (row.widget && isVisible(row) && !row.isConnected()) return row.widget.get();
    }
    return nullptr;
}

void GuiBox::setActiveWidget(const GuiWidget* widget) {
    for (BoxPin& row : rows)
        if (row.widget) row.widget->SetState(row.widget.get() == widget);
}

// ---- Mouse and keys

namespace {

void finishEdit(BaseList2D* node) {
    BaseDocument* document = node ? node->GetDocument() : nullptr;
    endUndoOnce(document);
    autoTake(document, node, undo::UNDOTYPE_CHANGE_SMALL);
}

Bool offer(GuiWidget& widget, const MouseState& mouse, const BLPoint& local) {
    switch (widget.kind) {
    case GuiWidget::checkBox:
        return static_cast<GuiCheckBox&>(widget).mouseInput(mouse, local.x, local.y);
    case GuiWidget::slider:
        return static_cast<GuiSlider&>(widget).mouseInput(mouse, local.x, local.y);
    case GuiWidget::dropDown:
        return static_cast<GuiComboBox&>(widget).mouseInput(mouse, local.x, local.y);
    case GuiWidget::colorSwatch:
        return static_cast<GuiColorSwatch&>(widget).mouseInput(mouse, local.x, local.y);
    }
    return false;
}

} // namespace

// The first control that takes the event ends the search.
Bool GuiBox::offerToWidgets(const MouseState& mouse, const BLPoint& local) {
    BaseList2D* node = getObject();
    Bool used = false;
    for (BoxPin& row : rows) {
        if (!row.widget || !isVisible(row) || row.isConnected()) continue;
        const GuiWidget::Kind kind = row.widget->kind;
        if (!offer(*row.widget, mouse, local)) continue;
        used = true;
        if (kind == GuiWidget::colorSwatch) break; // its window writes the value
        startUndoOnce(node ? node->GetDocument() : nullptr);
        writeRowValue(row);
        break;
    }
    if (mouse.left.released) {
        finishEdit(node);
        widgetCaptured = false;
    }
    return used;
}

void GuiBox::dragTo(const BLPoint& point, Int32 grid) {
    const Float dx = point.x - press.x, dy = point.y - press.y;
    const BLRect& start = rectAtPress;
    if (dragMode == moving) x = start.x + dx, y = start.y + dy;
    if (dragMode == resizing) {
        if (edgeFlags & right) w = start.w + dx;
        if (edgeFlags & left) x = start.x + dx, w = start.w - dx;
        if (edgeFlags & bottom) h = start.h + dy;
        if (edgeFlags & top) y = start.y + dy, h = start.h - dy;
        setSize(w, h);
    }
    if (dx != 0 || dy != 0) snapToGrid(grid); // a click moves nothing
    if (dragMode == resizing) updateLayout(Height::keep);
}

Bool GuiBox::mouseInput(const MouseState& mouse, const CanvasView& view, Bool canStartDrag, Bool moveResize,
                        Int32 grid) {
    if (!visible) return false;
    const BLPoint point = view.toCanvas(mouse.position);
    const BLPoint local{(point.x - x) * view.zoom, (point.y - y) * view.zoom};
    if (mouse.left.pressed) {
        const Toggle toggle = toggleAt(point.x, point.y, view);
        if (toggle == controlsToggle) {
            toggleControls();
            updateLayout(Height::fromRows);
            return true;
        }
        if (toggle == enableToggle) {
            SpecialEventAdd(privateMessage::toggleNode, UInt64(reinterpret_cast<std::uintptr_t>(this)));
            return true;
        }
        if (overModeButton(point.x, point.y, view)) {
            setMode(mode == full ? titleOnly : full);
            return true;
        }
        widgetCaptured = !moveResize && widgetAt(point.x, point.y, view) != nullptr;
    }
    if (widgetCaptured) return offerToWidgets(mouse, local);
    if (!moveResize) return false;

    if (mouse.left.pressed) {
        const Int32 hit = hitTest(point.x, point.y, 2);
        edgeFlags = canStartDrag && hit & edge ? hit & 0xFF : 0;
        if (canStartDrag && overResizeHandle(point.x, point.y, view)) edgeFlags = right | bottom;
        dragMode = edgeFlags ? resizing : hit || !canStartDrag ? moving : resting;
        press = point;
        rectAtPress = getRect();
        return dragMode != resting;
    }
    if (dragMode == resting) return false;
    dragTo(point, grid);
    if (mouse.left.released) dragMode = resting, edgeFlags = 0;
    return true;
}

// A number that was clicked gets every key until another place is: none of them may act on the box behind it.
Bool GuiBox::keyInput(GuiWidget* widget, Int32 key, Bool control) {
    BoxPin* row = rowOfWidget(widget);
    auto* slider = row ? as<GuiSlider>(*row, GuiWidget::slider) : nullptr;
    if (!slider || (control && !slider->editing)) return false;
    const Bool isStep = key == key::keyUp || key == key::keyDown;
    if (!slider->keyInput(key) || (slider->editing && !isStep)) return true; // until the text is finished
    BaseList2D* node = getObject();
    const Bool opened = startUndoOnce(node ? node->GetDocument() : nullptr);
    writeRowValue(*row);
    if (opened) finishEdit(node);
    return true;
}
