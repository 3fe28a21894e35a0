// How the canvas looks: grid, wires, boxes over them, and on top what a gesture is about to do.
#include "core/lumoraLive.h"
#include "core/messages.h"
#include "core/pluginPrefs.h"
#include "gui/canvas/animManager.h"
#include "gui/canvas/comboBox.h"
#include "materials/matManager.h"
#include "nodeEditor/canvas/nodeGraphArea.h"
#include "nodeEditor/drawing/colors.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr Float kFontSize = 12;

Bool isFocusChange(const BaseContainer& message) {
    constexpr Int32 kReason = 7;
    const Int32 reason = message.GetInt32(kReason);
    return reason == windowMessage::gotFocus || reason == windowMessage::BFM_LOSTFOCUS;
}

} // namespace

void NodeGraphArea::DrawMsg(Int32 x1, Int32 y1, Int32 x2, Int32 y2, const BaseContainer& message) {
    if (isFocusChange(message)) return;
    OffScreenOn();
    const Float ratio = GetPixelRatio() > 0 ? GetPixelRatio() : 1;
    areaSize = {Float(x2 - x1), Float(y2 - y1)};
    const Int32 width = Int32(GetWidth() * ratio), height = Int32(GetHeight() * ratio);
    if (width <= 0 || height <= 0) return;
    showNewGraph();
    if (canvasImage.width() != width || canvasImage.height() != height)
        canvasImage.create(width, height, BL_FORMAT_PRGB32);

    BLContext& context = mainContext.context;
    context.begin(canvasImage);
    stripContext.context = context;
    context.scale(ratio);
    if (mainContext.font.empty() || mainContext.scale != view.zoom)
        mainContext.font.createFromFace(mainContext.face, Float32(kFontSize * view.zoom));
    mainContext.scale = view.zoom;
    context.setFillStyle(toBL(pluginPrefs->nodeBackgroundColor));
    context.fillAll();

    drawGrid();
    updateLinePositions(lines);
    drawLines(lines);
    drawBoxes();
    drawGroupPorts();
    updateLinePositions(previewLines);
    drawLines(previewLines);
    drawGesture();
    if (sideMenuReveal > 0) drawToolStrip();
    drawSnapGuide(snapGuideX);
    drawSnapGuide(snapGuideY);
    context.end();
    stripContext.context.end();
    showImage(width, height);
}

// Row by row, so that nothing as large as the canvas is made for each frame.
void NodeGraphArea::showImage(Int32 width, Int32 height) {
    BLImageData data;
    if (canvasImage.getData(&data) != BL_SUCCESS) return;
    if (!screen) screen.reset(BaseBitmap::Alloc());
    if ((screen->GetBw() != width || screen->GetBh() != height) &&
        screen->Init(width, height) != imageResult::IMAGERESULT_OK)
        return;
    std::vector<UInt32> row(static_cast<std::size_t>(width));
    for (Int32 y = 0; y < height; ++y) {
        const auto* pixels =
            reinterpret_cast<const UInt32*>(static_cast<const UInt8*>(data.pixelData) + y * data.stride);
        std::transform(pixels, pixels + width, row.begin(), [](UInt32 argb) { // the host begins with red
            return (argb & 0xFF00FF00) | (argb >> 16 & 0xFF) | (argb & 0xFF) << 16;
        });
        screen->SetPixelCnt(0, y, width, row.data(), 4, colorMode::RGB8);
    }
    DrawBitmap(screen.get(), 0, 0, GetWidth(), GetHeight(), 0, 0, width, height, 0);
}

// ---- Grid

void NodeGraphArea::drawGrid() {
    struct Level {
        Float spacing, from, span, strength; // it comes up over so much zoom
    };
    constexpr Level kLevels[] = {
        {10, 0.75, 0.25, 0.3},     {50, 0.5, 0.5, 0.5}, {100, 0.25, 0.75, 0.65},
        {200, 0.125, 0.875, 0.75}, {400, 0, 0, 0.9},
    };
    BLContext& context = mainContext.context;
    const Float width = GetWidth(), height = GetHeight();
    const auto lineAt = [&](Float place, Bool vertical) { // whole pixels are quicker to fill than to stroke
        const Float pixel = std::floor(place);
        vertical ? context.fillRect(pixel, 0, 1, height) : context.fillRect(0, pixel, width, 1);
    };
    for (const Level& level : kLevels) {
        if (view.zoom < level.from) continue;
        const Float shown = level.span > 0 ? std::clamp((view.zoom - level.from) / level.span, 0.0, 1.0) : 1;
        const Float strength = shown * level.strength * pluginPrefs->gridVisibility;
        if (strength <= 0) continue;
        context.setFillStyle(toBL(pluginPrefs->nodeBackgroundColor * (1 - strength)));
        const Float step = level.spacing * view.zoom;
        for (const Bool vertical : {true, false}) {
            const Float start = vertical ? view.offset.x : view.offset.y, end = vertical ? width : height;
            for (Float place = start - std::floor(start / step) * step; place < end; place += step)
                lineAt(place, vertical);
        }
    }
    context.setFillStyle(BLRgba(0.1f, 0.1f, 0.1f));
    lineAt(view.offset.x, true);
    lineAt(view.offset.y, false);
}

// ---- Boxes and wires

void NodeGraphArea::drawBoxes() {
    constexpr Float kOutside = 10; // pins and marks stand out
    const BLPoint from = view.toCanvas({0, 0}), to = view.toCanvas({Float(GetWidth()), Float(GetHeight())});
    const BaseList2D* solo = matMngr ? matMngr->getSoloObject() : nullptr;
    const Float ratio = Float(canvasImage.width()) / GetWidth();
    const GuiBox* opened = nullptr;
    GuiComboBox* openList = nullptr;
    for (const auto& box : boxes) {
        if (from.x > box->x + box->w + kOutside || box->x - kOutside > to.x || from.y > box->y + box->h + kOutside ||
            box->y - kOutside > to.y || !box->visible) {
            box->forgetPicture();
            continue;
        }
        if (solo && box->getObject() == solo)
            box->drawBL(mainContext, view, true);
        else
            box->show(mainContext, view, ratio);
        for (const BoxPin& row : box->rows) {
            if (!row.widget || row.widget->kind != GuiWidget::dropDown) continue;
            auto* list = static_cast<GuiComboBox*>(row.widget.get());
            if (list->open) opened = box.get(), openList = list;
        }
    }
    if (openList) {
        const BLPoint corner = view.toScreen({opened->x, opened->y});
        openList->drawListBL(mainContext, corner.x, corner.y, 2 * view.zoom);
    }
    if (solo) {
        const String caption = "SOLO:" + solo->GetName();
        mainContext.context.setFillStyle(BLRgba32(0, 222, 24));
        mainContext.drawTextSized(caption, std::max(0.0, GetWidth() - 12 - 8.0 * caption.GetLength()), 20, 14);
    }
}

void NodeGraphArea::updateLinePositions(std::vector<BoxConnection>& list) {
    constexpr Float kPinEdge = 4;
    std::unordered_map<Int32, GuiBox*> byId;
    for (const auto& box : boxes) byId.emplace(box->boxId, box.get());
    for (BoxConnection& line : list) {
        const auto source = byId.find(line.fromBoxId), target = byId.find(line.toBoxId);
        const GuiBox* from = source != byId.end() ? getShownBox(source->second) : nullptr;
        const GuiBox* to = target != byId.end() ? getShownBox(target->second) : nullptr;
        line.onScreen = from && to && from != to;
        if (!line.onScreen) continue;
        line.start = view.toScreen(getWireStart(*source->second, line.fromPin));
        line.end = view.toScreen(getWireEnd(*target->second, line.toPin));
        line.start.x += kPinEdge * view.zoom;
        line.end.x -= kPinEdge * view.zoom;
    }
}

void NodeGraphArea::drawLines(std::vector<BoxConnection>& list) {
    BLContext& context = mainContext.context;
    const Float width = GetWidth(), height = GetHeight();
    for (const BoxConnection& line : list) {
        const WireCurve curve(line.start, line.end); // lies between its points
        const auto [left, right] =
            std::minmax({curve.points[0].x, curve.points[1].x, curve.points[2].x, curve.points[3].x});
        const auto [top, bottom] = std::minmax(line.start.y, line.end.y);
        if (!line.onScreen || top > height || bottom < 0 || left > width || right < 0) continue;
        BLRgba color(0.8f, 0.8f, 0.8f);
        if (line.hovered) color = {0.95f, 0.65f, 0};
        if (line.state & BoxConnection::preview) color = {0, 1, 0};
        if (line.state & BoxConnection::cut) color = {0.41f, 0.1f, 0.1f};
        if (line.state & BoxConnection::replaced) color = {0.21f, 0.21f, 0.21f};
        context.setStrokeStyle(color);
        drawWireCurve(line.start, line.end);
        if (!line.midMark) continue;
        const Float half = 5 * view.zoom;
        const BLPoint middle = curve.at(0.5);
        context.setFillStyle(color);
        context.fillRect(middle.x - half, middle.y - half, 2 * half, 2 * half);
    }
}

void NodeGraphArea::drawWireCurve(const BLPoint& start, const BLPoint& end) {
    const WireCurve curve(start, end);
    BLPath path;
    path.moveTo(start.x, start.y);
    path.cubicTo(curve.points[1].x, curve.points[1].y, curve.points[2].x, curve.points[2].y, end.x, end.y);
    mainContext.context.setStrokeWidth(std::max(1.0, 1.5 * view.zoom));
    mainContext.context.strokePath(path);
}

// ---- Gestures

void NodeGraphArea::drawGesture() {
    BLContext& context = mainContext.context;
    if (gestureMode == newWire || gestureMode == moveWire) {
        const Bool fromOutput = wireDrag.fromBoxId != -1;
        context.setStrokeStyle(toBL(wireDrag.color));
        drawWireCurve(fromOutput ? wireDrag.start : wireDrag.end, fromOutput ? wireDrag.end : wireDrag.start);
    }
    const auto drawBox = [&](const BLRect& rect) {
        const BLPoint corner = view.toScreen({rect.x, rect.y});
        const BLRoundRect shape(corner.x, corner.y, rect.w * view.zoom, rect.h * view.zoom, 8 * view.zoom);
        context.fillRoundRect(shape);
        context.strokeRoundRect(shape);
    };
    context.setStrokeWidth(1);
    if (insertPopup.shown) {
        context.setFillStyle(toBL(pluginPrefs->nodeFillColor));
        context.setStrokeStyle(BLRgba(0.8f, 0.8f, 0.8f));
        drawBox(insertPopup.rect);
    }
    if (gestureMode == dragCopy) {
        const BLPoint pointer = view.toCanvas(pointerPos);
        context.setFillStyle(BLRgba(0, 0.2f, 0.6f, 0.4f));
        context.setStrokeStyle(BLRgba(0, 0.5f, 0.8f, 0.4f));
        for (const ClipboardBox& copy : clipboardBoxes)
            drawBox({copy.rect.x + pointer.x, copy.rect.y + pointer.y, copy.rect.w, copy.rect.h});
    }
    if (gestureMode == rubberBand) {
        context.setStrokeStyle(BLRgba(1, 1, 1));
        context.strokeRect(
            std::floor(std::min(pressPos.x, pointerPos.x)) + 0.5, std::floor(std::min(pressPos.y, pointerPos.y)) + 0.5,
            std::floor(std::abs(pointerPos.x - pressPos.x)), std::floor(std::abs(pointerPos.y - pressPos.y)));
    }
}

void NodeGraphArea::drawSnapGuide(const SnapGuide& guide) {
    if (guide.intensity <= 0.00001) return;
    BLContext& context = mainContext.context;
    const BLPoint start = view.toScreen({guide.x, guide.y});
    context.setStrokeStyle(toBL(guide.color, guide.intensity));
    context.setStrokeWidth(std::max(1.0, view.zoom));
    context.strokeLine(start.x, start.y, start.x + std::cos(guide.angle) * guide.length * view.zoom,
                       start.y + std::sin(guide.angle) * guide.length * view.zoom);
}

void NodeGraphArea::openInsertPopup(const WireDrag& wire) {
    constexpr Float kWidth = 100, kSeconds = 0.4;
    const BLPoint place = view.toCanvas(pointerPos);
    insertPopup = {.shown = true,
                   .fromBoxId = wire.fromBoxId,
                   .fromPin = wire.fromPin,
                   .toBoxId = wire.toBoxId,
                   .toPin = wire.toPin};
    insertPopup.rect.x = place.x, insertPopup.rect.y = place.y;
    AnimEntry growth;
    growth.changed = [this] { Redraw(); };
    growth.animateTo(&insertPopup.rect.w, kSeconds, kWidth);
    animManagerRef->add(growth);
    SpecialEventAdd(privateMessage::openNodeSearch);
}

void NodeGraphArea::closeInsertPopup() {
    insertPopup.shown = false;
    Redraw();
}
