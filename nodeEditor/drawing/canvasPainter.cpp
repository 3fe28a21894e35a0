#include "nodeEditor/drawing/canvasPainter.h"

#include "core/pluginPrefs.h"
#include "gui/canvas/comboBox.h"
#include "gui/sharedIcons.h"
#include "materials/matManager.h"
#include "nodeEditor/canvas/nodeGraphArea.h"
#include "nodeEditor/drawing/colors.h"

#include <algorithm>
#include <cmath>

void CanvasPainter::draw() {
    context.area = pluginPrefs->nodeEditorNewStyle ? nullptr : &canvas;
    context.area ? startHostDrawing() : startImage();
    drawGrid();
    drawBoxes();
    updateLinePositions(canvas.lines);
    drawLines(canvas.lines); // behind a box they would seem to end there
    drawOpenList();
    drawGroupPorts();
    updateLinePositions(canvas.previewLines);
    drawLines(canvas.previewLines);
    drawGesture();
    if (canvas.toolStrip.isShown()) canvas.toolStrip.draw(context.area != nullptr);
    if (!context.area) finishImage();
}

void CanvasPainter::startHostDrawing() {
    canvas.SetPen(pluginPrefs->nodeBackgroundColor);
    canvas.FillRect(0, 0, canvas.GetWidth() - 1, canvas.GetHeight() - 1);
}

void CanvasPainter::startImage() {
    const Float ratio = canvas.GetPixelRatio() > 0 ? canvas.GetPixelRatio() : 1;
    const Int32 width = Int32(canvas.GetWidth() * ratio), height = Int32(canvas.GetHeight() * ratio);
    if (image.width() != width || image.height() != height) image.create(width, height, BL_FORMAT_PRGB32);

    BLContext& pen = context.context;
    pen.begin(image);
    canvas.toolStrip.context.context = pen;
    pen.scale(ratio);
    if (context.font.is_empty() || context.scale != canvas.view.zoom)
        context.font.create_from_face(context.face, Float32(GuiBox::kFontSize * canvas.view.zoom));
    context.scale = canvas.view.zoom;
    pen.set_fill_style(toBL(pluginPrefs->nodeBackgroundColor));
    pen.fill_all();
}

void CanvasPainter::finishImage() {
    drawSnapGuide(canvas.snapGuideX);
    drawSnapGuide(canvas.snapGuideY);
    context.context.end();
    canvas.toolStrip.context.context.end();
    if (!screen) screen.reset(BaseBitmap::Alloc());
    blHelper::toBitmap(image, *screen);
    canvas.DrawBitmap(screen.get(), 0, 0, canvas.GetWidth(), canvas.GetHeight(), 0, 0, screen->GetBw(), screen->GetBh(),
                      0);
}

// ---- Grid

void CanvasPainter::drawGrid() {
    struct Level {
        Float spacing, from, span, strength; // it comes up over so much zoom
    };
    constexpr Level kLevels[] = {
        {10, 0.75, 0.25, 0.3},     {50, 0.5, 0.5, 0.5}, {100, 0.25, 0.75, 0.65},
        {200, 0.125, 0.875, 0.75}, {400, 0, 0, 0.9},
    };
    const Float width = canvas.GetWidth(), height = canvas.GetHeight(), thickness = context.area ? 0 : 1;
    const auto lineAt = [&](Float place, Bool vertical) { // whole pixels are quicker to fill than to stroke
        const Float pixel = std::floor(place);
        vertical ? context.fillRect(pixel, 0, pixel + thickness, height)
                 : context.fillRect(0, pixel, width, pixel + thickness);
    };
    for (const Level& level : kLevels) {
        if (canvas.view.zoom < level.from) continue;
        const Float shown = level.span > 0 ? std::clamp((canvas.view.zoom - level.from) / level.span, 0.0, 1.0) : 1;
        const Float strength = shown * level.strength * pluginPrefs->gridVisibility;
        if (strength <= 0) continue;
        context.setFillColor(pluginPrefs->nodeBackgroundColor * (1 - strength));
        const Float step = level.spacing * canvas.view.zoom;
        for (const Bool vertical : {true, false}) {
            const Float start = vertical ? canvas.view.offset.x : canvas.view.offset.y, end = vertical ? width : height;
            for (Float place = start - std::floor(start / step) * step; place < end; place += step)
                lineAt(place, vertical);
        }
    }
    context.setFillColor(Vector(0.1));
    lineAt(canvas.view.offset.x, true);
    lineAt(canvas.view.offset.y, false);
}

// ---- Boxes and wires

void CanvasPainter::drawBoxes() {
    constexpr Float kOutside = 10; // pins and marks stand out
    const BLPoint from = canvas.view.toCanvas({0, 0}),
                  to = canvas.view.toCanvas({Float(canvas.GetWidth()), Float(canvas.GetHeight())});
    const BaseList2D* solo = matMngr->getSoloObject();
    const Float ratio = Float(image.width()) / canvas.GetWidth();
    for (const auto& box : canvas.boxes) {
        if (from.x > box->x + box->w + kOutside || box->x - kOutside > to.x || from.y > box->y + box->h + kOutside ||
            box->y - kOutside > to.y || !box->visible) {
            box->forgetPicture();
            continue;
        }
        const Bool isSolo = solo && box->getObject() == solo;
        if (context.area)
            box->draw(canvas, canvas.view, isSolo);
        else if (isSolo)
            box->drawBL(context, canvas.view, true);
        else
            box->show(context, canvas.view, ratio);
    }
    if (solo) {
        const String caption = "SOLO:" + solo->GetName();
        drawCaption(caption, std::max(0.0, canvas.GetWidth() - 12 - 8.0 * caption.GetLength()), 6,
                    Vector(0, 0.87, 0.1));
    }
}

void CanvasPainter::drawOpenList() {
    GuiBox* owner = nullptr;
    GuiComboBox* list = canvas.findOpenList(owner);
    if (!list) return;
    const BLPoint corner = canvas.view.toScreen({owner->x, owner->y});
    if (context.area)
        list->drawList(canvas, corner.x, corner.y, toByte(pluginPrefs->nodeFillColor),
                       GuiBox::kHostFontSize * canvas.view.zoom);
    else
        list->drawListBL(context, corner.x, corner.y, 2 * canvas.view.zoom);
}

void CanvasPainter::drawCaption(const String& text, Float x, Float y, const Vector& color) {
    constexpr Float kSize = 14;
    context.setTextColor(color, hostColor::colorTransparent);
    if (context.area)
        canvas.DrawText(text, Int32(x), Int32(y));
    else
        context.drawTextSized(text, x, y + kSize, kSize);
}

void CanvasPainter::updateLinePositions(std::vector<BoxConnection>& list) {
    constexpr Float kPinEdge = 4;
    std::unordered_map<Int32, GuiBox*> byId;
    for (const auto& box : canvas.boxes) byId.emplace(box->boxId, box.get());
    for (BoxConnection& line : list) {
        const auto source = byId.find(line.fromBoxId), target = byId.find(line.toBoxId);
        const GuiBox* from = source != byId.end() ? canvas.getShownBox(source->second) : nullptr;
        const GuiBox* to = target != byId.end() ? canvas.getShownBox(target->second) : nullptr;
        line.onScreen = from && to && from != to;
        if (!line.onScreen) continue;
        line.start = canvas.view.toScreen(canvas.getWireStart(*source->second, line.fromPin));
        line.end = canvas.view.toScreen(canvas.getWireEnd(*target->second, line.toPin));
        line.start.x += kPinEdge * canvas.view.zoom;
        line.end.x -= kPinEdge * canvas.view.zoom;
    }
}

void CanvasPainter::drawLines(std::vector<BoxConnection>& list) {
    const Float width = canvas.GetWidth(), height = canvas.GetHeight();
    for (const BoxConnection& line : list) {
        const WireCurve curve(line.start, line.end); // lies between its points
        const auto [left, right] =
            std::minmax({curve.points[0].x, curve.points[1].x, curve.points[2].x, curve.points[3].x});
        const auto [top, bottom] = std::minmax(line.start.y, line.end.y);
        if (!line.onScreen || top > height || bottom < 0 || left > width || right < 0) continue;
        Vector color(0.8);
        if (line.hovered) color = {0.95, 0.65, 0};
        if (line.state & BoxConnection::preview) color = {0, 1, 0};
        if (line.state & BoxConnection::cut) color = {0.41, 0.1, 0.1};
        if (line.state & BoxConnection::replaced) color = Vector(0.21);
        context.setStrokeColor(color);
        drawWireCurve(line.start, line.end);
        if (!line.midMark) continue;
        const Float half = 5 * canvas.view.zoom;
        const BLPoint middle = curve.at(0.5);
        context.setFillColor(color);
        context.fillRect(middle.x - half, middle.y - half, middle.x + half, middle.y + half);
    }
}

void CanvasPainter::drawWireCurve(const BLPoint& start, const BLPoint& end) {
    const WireCurve curve(start, end);
    if (context.area) {
        Vector points[4];
        for (Int32 i = 0; i < 4; ++i) points[i] = {curve.points[i].x, curve.points[i].y, 0};
        return canvas.DrawCurve(points, 1.25 * canvas.view.zoom);
    }
    BLPath path;
    path.move_to(start.x, start.y);
    path.cubic_to(curve.points[1].x, curve.points[1].y, curve.points[2].x, curve.points[2].y, end.x, end.y);
    context.context.set_stroke_width(std::max(1.0, 1.5 * canvas.view.zoom));
    context.context.stroke_path(path);
}

// ---- Gestures

void CanvasPainter::drawGesture() {
    using enum NodeGraphArea::Gesture;
    BLContext& pen = context.context;
    if (canvas.gestureMode == newWire || canvas.gestureMode == moveWire) {
        const Bool fromOutput = canvas.wireDrag.fromBoxId != -1;
        context.setStrokeColor(canvas.wireDrag.color);
        drawWireCurve(fromOutput ? canvas.wireDrag.start : canvas.wireDrag.end,
                      fromOutput ? canvas.wireDrag.end : canvas.wireDrag.start);
    }
    const auto drawBox = [&](const BLRect& rect) {
        const BLPoint corner = canvas.view.toScreen({rect.x, rect.y});
        if (context.area) {
            const Float right = corner.x + rect.w * canvas.view.zoom, bottom = corner.y + rect.h * canvas.view.zoom;
            context.fillRect(corner.x, corner.y, right, bottom);
            return context.strokeRect(areaBorder::borderOutline, corner.x, corner.y, right, bottom);
        }
        const BLRoundRect shape(corner.x, corner.y, rect.w * canvas.view.zoom, rect.h * canvas.view.zoom,
                                8 * canvas.view.zoom);
        pen.fill_round_rect(shape);
        pen.stroke_round_rect(shape);
    };
    pen.set_stroke_width(1);
    if (canvas.insertPopup.shown) {
        pen.set_stroke_style(BLRgba(0.8f, 0.8f, 0.8f));
        context.setFillColor(pluginPrefs->nodeFillColor);
        drawBox(canvas.insertPopup.rect);
    }
    if (canvas.gestureMode == dragCopy) {
        constexpr Float kOpacity = 0.4;
        const BLPoint pointer = canvas.view.toCanvas(canvas.pointerPos);
        if (context.area) canvas.SetPen(Vector(0, 0.2, 0.6)), canvas.SetOpacity(kOpacity);
        pen.set_fill_style(BLRgba(0, 0.2f, 0.6f, 0.4f));
        pen.set_stroke_style(BLRgba(0, 0.5f, 0.8f, 0.4f));
        for (const ClipboardBox& copy : canvas.clipboardBoxes)
            if (copy.isShown) drawBox({copy.rect.x + pointer.x, copy.rect.y + pointer.y, copy.rect.w, copy.rect.h});
        if (context.area) canvas.SetOpacity(1);
    }
    if (canvas.gestureMode == rubberBand) {
        const auto [left, right] =
            std::minmax({std::floor(canvas.pressPos.x) + 0.5, std::floor(canvas.pointerPos.x) + 0.5});
        const auto [top, bottom] =
            std::minmax({std::floor(canvas.pressPos.y) + 0.5, std::floor(canvas.pointerPos.y) + 0.5});
        context.setStrokeColor(Vector(1));
        context.strokeRect(areaBorder::borderOutline, left, top, right, bottom);
    }
}

void CanvasPainter::drawSnapGuide(const SnapGuide& guide) {
    if (guide.intensity <= 0.00001) return;
    BLContext& pen = context.context;
    const BLPoint start = canvas.view.toScreen({guide.x, guide.y});
    pen.set_stroke_style(toBL(guide.color, 0.4 * guide.intensity));
    pen.set_stroke_alpha(guide.intensity);
    pen.set_stroke_width(std::max(1.0, canvas.view.zoom));
    pen.set_stroke_start_cap(BL_STROKE_CAP_ROUND);
    pen.set_stroke_end_cap(BL_STROKE_CAP_TRIANGLE);
    pen.stroke_line(start.x, start.y, start.x + std::cos(guide.angle) * guide.length * canvas.view.zoom,
                    start.y + std::sin(guide.angle) * guide.length * canvas.view.zoom);
}

// ---- The outputs of the open group, at the right edge

void CanvasPainter::drawGroupPorts() {
    constexpr Float kWidth = 80, kRadius = 5, kTitleX = 92, kTitleY = 24, kAfterStrip = 8;
    const GuiBox* group = canvas.findBoxById(canvas.currentGroup);
    if (!group) return;
    const Float room = canvas.toolStrip.getRoom(), strip = room > 0 ? room + kAfterStrip : 0;
    drawCaption(group->title, kTitleX + strip, kTitleY, Vector(0.8));
    context.setFillColor(Vector(0.1));
    context.fillRect(canvas.view.size.x - kWidth, 0, canvas.view.size.x, canvas.view.size.y);
    for (Int32 i = 0; i < Int32(group->outputs.size()); ++i) {
        const BLPoint place = canvas.getPortPlace(i);
        drawCaption(group->outputs[std::size_t(i)].label, place.x + 2 * kRadius, place.y - 2 * kRadius, Vector(0.8));
        if (GuiBox* member = canvas.findBoxById(group->outputs[std::size_t(i)].sourceBoxId)) {
            context.setStrokeColor(Vector(0.8));
            drawWireCurve(canvas.view.toScreen(canvas.getWireStart(*member, 0)), place);
        }
        if (BaseBitmap* icon = sharedIcons->emptyPinIcon.get(); icon && context.area) {
            canvas.DrawBitmap(icon, Int32(place.x - kRadius), Int32(place.y - kRadius), Int32(2 * kRadius),
                              Int32(2 * kRadius), 0, 0, icon->GetBw(), icon->GetBh(), blit::blitAlpha);
            continue;
        }
        context.context.set_fill_style(BLRgba32(248, 169, 0));
        context.context.fill_circle(place.x, place.y, kRadius);
    }
}
