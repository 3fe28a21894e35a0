// How the canvas looks: grid, boxes, wires over them, and on top what a gesture is about to do.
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

// Gaining or losing the focus changes nothing on the canvas, so DrawMsg ignores such a message.
Bool isFocusChange(const BaseContainer& message) {
    constexpr Int32 kReason = 7;
    const Int32 reason = message.GetInt32(kReason);
    return reason == windowMessage::gotFocus || reason == windowMessage::BFM_LOSTFOCUS;
}

} // namespace

// Draws one frame, from back to front. There are two ways, chosen by mainContext.area: if set, the
// host's own calls draw into the area; if null, Blend2D draws into canvasImage, which finishImage
// copies to the screen. The drawing methods below test that pointer, so it has to be set before
// the first of them.
void NodeGraphArea::DrawMsg(Int32 x1, Int32 y1, Int32 x2, Int32 y2, const BaseContainer& message) {
    // An empty area must stop here: drawBoxes divides by the width.
    if (isFocusChange(message) || GetWidth() <= 0 || GetHeight() <= 0) return;
    OffScreenOn();
    // From 800 to 1000 pixels wide, the offset moves by 100. In the first frame there is no
    // earlier size and the offset stays.
    const BLPoint before = std::exchange(view.size, {Float(x2 - x1), Float(y2 - y1)});
    if (before.x > 0 && before.y > 0) { // what was in the middle stays there
        view.offset.x += (view.size.x - before.x) / 2;
        view.offset.y += (view.size.y - before.y) / 2;
    }
    showNewGraph();
    bindBoxesToMaterials();
    mainContext.area = pluginPrefs->nodeEditorNewStyle ? nullptr : this;
    mainContext.area ? startHostDrawing() : startImage();
    drawGrid();
    drawBoxes();
    // Wires store screen positions, which are worked out anew in each frame after the view and the
    // boxes are settled.
    updateLinePositions(lines);
    drawLines(lines); // behind a box they would seem to end there
    // Comes after boxes and wires, so neither covers the open list.
    drawOpenList();
    drawGroupPorts();
    updateLinePositions(previewLines);
    drawLines(previewLines);
    drawGesture();
    if (toolStrip.isShown()) toolStrip.draw(mainContext.area != nullptr);
    if (!mainContext.area) finishImage();
}

void NodeGraphArea::startHostDrawing() {
    SetPen(pluginPrefs->nodeBackgroundColor);
    FillRect(0, 0, GetWidth() - 1, GetHeight() - 1);
}

void NodeGraphArea::startImage() {
    // Device pixels per unit of the area; 1 if the host gives none.
    const Float ratio = GetPixelRatio() > 0 ? GetPixelRatio() : 1;
    // An area 800 wide with ratio 2 gets an image of 1600 pixels. Through context.scale the
    // drawing code keeps counting in units of the area.
    const Int32 width = Int32(GetWidth() * ratio), height = Int32(GetHeight() * ratio);
    if (canvasImage.width() != width || canvasImage.height() != height)
        canvasImage.create(width, height, BL_FORMAT_PRGB32);

    BLContext& context = mainContext.context;
    context.begin(canvasImage);
    // A copied BLContext refers to the same context, so the tool strip draws into this image and
    // gets the scale set next as well.
    toolStrip.context.context = context;
    context.scale(ratio);
    // Making a font is left to the frames where the zoom has changed. Its size includes the zoom,
    // so widths measured with it are already pixels.
    if (mainContext.font.is_empty() || mainContext.scale != view.zoom)
        mainContext.font.create_from_face(mainContext.face, Float32(GuiBox::kFontSize * view.zoom));
    mainContext.scale = view.zoom;
    context.set_fill_style(toBL(pluginPrefs->nodeBackgroundColor));
    context.fill_all();
}

void NodeGraphArea::finishImage() {
    // The guides belong to the Blend2D way alone and lie over everything else, tool strip
    // included.
    drawSnapGuide(snapGuideX);
    drawSnapGuide(snapGuideY);
    // The image may be read only after drawing has ended. Both handles are let go before toBitmap.
    mainContext.context.end();
    toolStrip.context.context.end();
    if (!screen) screen.reset(BaseBitmap::Alloc());
    blHelper::toBitmap(canvasImage, *screen);
    // The bitmap has device pixels and is drawn into the smaller or equal size of the area.
    DrawBitmap(screen.get(), 0, 0, GetWidth(), GetHeight(), 0, 0, screen->GetBw(), screen->GetBh(), 0);
}

// ---- Grid

void NodeGraphArea::drawGrid() {
    struct Level {
        Float spacing, from, span, strength; // it comes up over so much zoom
    };
    // Finer lines fade in while zooming in. At zoom 0.8 the spacing of 10 has (0.8 - 0.75) / 0.25
    // = 0.2 of its 0.3, thus 0.06; the spacing of 400 is there at every zoom. Each spacing divides
    // the next, so the stronger line, drawn later, covers the weaker one at the same place.
    constexpr Level kLevels[] = {
        {10, 0.75, 0.25, 0.3},     {50, 0.5, 0.5, 0.5}, {100, 0.25, 0.75, 0.65},
        {200, 0.125, 0.875, 0.75}, {400, 0, 0, 0.9},
    };
    const Float width = GetWidth(), height = GetHeight(), thickness = mainContext.area ? 0 : 1;
    const auto lineAt = [&](Float place, Bool vertical) { // whole pixels are quicker to fill than to stroke
        const Float pixel = std::floor(place);
        vertical ? mainContext.fillRect(pixel, 0, pixel + thickness, height)
                 : mainContext.fillRect(0, pixel, width, pixel + thickness);
    };
    for (const Level& level : kLevels) {
        if (view.zoom < level.from) continue;
        const Float shown = level.span > 0 ? std::clamp((view.zoom - level.from) / level.span, 0.0, 1.0) : 1;
        const Float strength = shown * level.strength * pluginPrefs->gridVisibility;
        if (strength <= 0) continue;
        // A line is the background made darker: a strength of 0.06 leaves 94 % of it.
        mainContext.setFillColor(pluginPrefs->nodeBackgroundColor * (1 - strength));
        const Float step = level.spacing * view.zoom;
        for (const Bool vertical : {true, false}) {
            const Float start = vertical ? view.offset.x : view.offset.y, end = vertical ? width : height;
            // Begins with the first line at or after 0. With a step of 50, an offset of 130 gives
            // 130 - 100 = 30; an offset of -20 also gives 30, since floor rounds -0.4 down to -1.
            for (Float place = start - std::floor(start / step) * step; place < end; place += step)
                lineAt(place, vertical);
        }
    }
    // The two axes through the origin of the canvas, last so that no grid line covers them.
    mainContext.setFillColor(Vector(0.1));
    lineAt(view.offset.x, true);
    lineAt(view.offset.y, false);
}

// ---- Boxes and wires

void NodeGraphArea::drawBoxes() {
    constexpr Float kOutside = 10; // pins and marks stand out
    // The visible part in canvas units, so boxes are compared without converting each one.
    const BLPoint from = view.toCanvas({0, 0}), to = view.toCanvas({Float(GetWidth()), Float(GetHeight())});
    const BaseList2D* solo = matMngr ? matMngr->getSoloObject() : nullptr;
    // The ratio as startImage used it, which show needs for pictures of matching sharpness.
    const Float ratio = Float(canvasImage.width()) / GetWidth();
    for (const auto& box : boxes) {
        if (from.x > box->x + box->w + kOutside || box->x - kOutside > to.x || from.y > box->y + box->h + kOutside ||
            box->y - kOutside > to.y || !box->visible) {
            // The picture from show is given up out of sight; coming back into view, the box is
            // drawn anew.
            box->forgetPicture();
            continue;
        }
        const Bool isSolo = solo && box->getObject() == solo;
        if (mainContext.area)
            box->draw(*this, view, isSolo);
        else if (isSolo)
            box->drawBL(mainContext, view, true);
        else
            box->show(mainContext, view, ratio);
    }
    if (solo) {
        const String caption = "SOLO:" + solo->GetName();
        // Aligned to the right by a guess of 8 per character: 20 characters in an area 800 wide
        // start at 800 - 12 - 160 = 628. A name too long for that starts at 0.
        drawCaption(caption, std::max(0.0, GetWidth() - 12 - 8.0 * caption.GetLength()), 6, Vector(0, 0.87, 0.1));
    }
}

void NodeGraphArea::drawOpenList() {
    GuiBox* owner = nullptr;
    GuiComboBox* list = findOpenList(owner);
    if (!list) return;
    // The list's place is relative to its box, so the corner of the owner goes with it.
    const BLPoint corner = view.toScreen({owner->x, owner->y});
    if (mainContext.area)
        list->drawList(*this, corner.x, corner.y, toByte(pluginPrefs->nodeFillColor), GuiBox::kFontSize * view.zoom);
    else
        list->drawListBL(mainContext, corner.x, corner.y, 2 * view.zoom);
}

void NodeGraphArea::drawCaption(const String& text, Float x, Float y, const Vector& color) {
    constexpr Float kSize = 14;
    mainContext.setTextColor(color, hostColor::colorTransparent);
    if (mainContext.area)
        DrawText(text, Int32(x), Int32(y));
    else
        mainContext.drawTextSized(text, x, y + kSize, kSize);
}

void NodeGraphArea::updateLinePositions(std::vector<BoxConnection>& list) {
    constexpr Float kPinEdge = 4;
    // Built anew for each call, so that finding the ends does not search all boxes for each wire.
    // If an id came twice, the first box would count.
    std::unordered_map<Int32, GuiBox*> byId;
    for (const auto& box : boxes) byId.emplace(box->boxId, box.get());
    for (BoxConnection& line : list) {
        const auto source = byId.find(line.fromBoxId), target = byId.find(line.toBoxId);
        // An end may be represented by another box. If there is none, or both ends lead to the
        // same one, the wire is not drawn.
        const GuiBox* from = source != byId.end() ? getShownBox(source->second) : nullptr;
        const GuiBox* to = target != byId.end() ? getShownBox(target->second) : nullptr;
        line.onScreen = from && to && from != to;
        // The old positions stay in such a line, so whoever reads start and end must test onScreen
        // first.
        if (!line.onScreen) continue;
        line.start = view.toScreen(getWireStart(*source->second, line.fromPin));
        line.end = view.toScreen(getWireEnd(*target->second, line.toPin));
        // From the middle of the pin to just outside its circle, in pixels, hence the zoom.
        line.start.x += kPinEdge * view.zoom;
        line.end.x -= kPinEdge * view.zoom;
    }
}

void NodeGraphArea::drawLines(std::vector<BoxConnection>& list) {
    const Float width = GetWidth(), height = GetHeight();
    for (const BoxConnection& line : list) {
        const WireCurve curve(line.start, line.end); // lies between its points
        // A Bézier curve stays within its four points, so if they are all left or all right of the
        // area nothing of it can be seen. The inner points count as well, since the ends alone do
        // not bound it.
        const auto [left, right] =
            std::minmax({curve.points[0].x, curve.points[1].x, curve.points[2].x, curve.points[3].x});
        const auto [top, bottom] = std::minmax(line.start.y, line.end.y);
        if (!line.onScreen || top > height || bottom < 0 || left > width || right < 0) continue;
        Vector color(0.8);
        // Later tests overrule earlier ones: replaced, cut, preview, hovered. A wire that is both
        // hovered and cut shows the cut colour.
        if (line.hovered) color = {0.95, 0.65, 0};
        if (line.state & BoxConnection::preview) color = {0, 1, 0};
        if (line.state & BoxConnection::cut) color = {0.41, 0.1, 0.1};
        if (line.state & BoxConnection::replaced) color = Vector(0.21);
        mainContext.setStrokeColor(color);
        drawWireCurve(line.start, line.end);
        if (!line.midMark) continue;
        const Float half = 5 * view.zoom;
        const BLPoint middle = curve.at(0.5);
        mainContext.setFillColor(color);
        mainContext.fillRect(middle.x - half, middle.y - half, middle.x + half, middle.y + half);
    }
}

// The colour is set by the caller; the width is set here, so wires do not depend on what was drawn
// before.
void NodeGraphArea::drawWireCurve(const BLPoint& start, const BLPoint& end) {
    const WireCurve curve(start, end);
    if (mainContext.area) {
        Vector points[4];
        for (Int32 i = 0; i < 4; ++i) points[i] = {curve.points[i].x, curve.points[i].y, 0};
        return DrawCurve(points, 1.25 * view.zoom);
    }
    BLPath path;
    path.move_to(start.x, start.y);
    path.cubic_to(curve.points[1].x, curve.points[1].y, curve.points[2].x, curve.points[2].y, end.x, end.y);
    // At least one pixel, or wires would fade away when zoomed far out.
    mainContext.context.set_stroke_width(std::max(1.0, 1.5 * view.zoom));
    mainContext.context.stroke_path(path);
}

// ---- Gestures

void NodeGraphArea::drawGesture() {
    BLContext& context = mainContext.context;
    if (gestureMode == newWire || gestureMode == moveWire) {
        // A drag that began at an input has no source box; then its ends are swapped, so that the
        // curve still runs from output to input.
        const Bool fromOutput = wireDrag.fromBoxId != -1;
        mainContext.setStrokeColor(wireDrag.color);
        drawWireCurve(fromOutput ? wireDrag.start : wireDrag.end, fromOutput ? wireDrag.end : wireDrag.start);
    }
    // Takes canvas units and uses the fill and stroke colours that are set when it is called.
    const auto drawBox = [&](const BLRect& rect) {
        const BLPoint corner = view.toScreen({rect.x, rect.y});
        if (mainContext.area) {
            const Float right = corner.x + rect.w * view.zoom, bottom = corner.y + rect.h * view.zoom;
            mainContext.fillRect(corner.x, corner.y, right, bottom);
            return mainContext.strokeRect(areaBorder::borderOutline, corner.x, corner.y, right, bottom);
        }
        const BLRoundRect shape(corner.x, corner.y, rect.w * view.zoom, rect.h * view.zoom, 8 * view.zoom);
        context.fill_round_rect(shape);
        context.stroke_round_rect(shape);
    };
    context.set_stroke_width(1);
    if (insertPopup.shown) {
        context.set_stroke_style(BLRgba(0.8f, 0.8f, 0.8f));
        mainContext.setFillColor(pluginPrefs->nodeFillColor);
        drawBox(insertPopup.rect);
    }
    if (gestureMode == dragCopy) {
        constexpr Float kOpacity = 0.4;
        const BLPoint pointer = view.toCanvas(pointerPos);
        // The host has one opacity for what follows, so it is set back to 1 after the copies. For
        // Blend2D it is part of the colours.
        if (mainContext.area) SetPen(Vector(0, 0.2, 0.6)), SetOpacity(kOpacity);
        context.set_fill_style(BLRgba(0, 0.2f, 0.6f, 0.4f));
        context.set_stroke_style(BLRgba(0, 0.5f, 0.8f, 0.4f));
        // The copies' rectangles are relative to the pointer, and so follow it.
        for (const ClipboardBox& copy : clipboardBoxes)
            if (copy.isShown) drawBox({copy.rect.x + pointer.x, copy.rect.y + pointer.y, copy.rect.w, copy.rect.h});
        if (mainContext.area) SetOpacity(1);
    }
    if (gestureMode == rubberBand) {
        // Works in whichever direction is dragged: pressed at 100.7 with the pointer at 40.2, it
        // runs from 40.5 to 100.5. The half puts a thin line on the middle of a pixel. The braces
        // matter: minmax then returns values, while with two temporaries it would return
        // references to them.
        const auto [left, right] = std::minmax({std::floor(pressPos.x) + 0.5, std::floor(pointerPos.x) + 0.5});
        const auto [top, bottom] = std::minmax({std::floor(pressPos.y) + 0.5, std::floor(pointerPos.y) + 0.5});
        mainContext.setStrokeColor(Vector(1));
        mainContext.strokeRect(areaBorder::borderOutline, left, top, right, bottom);
    }
}

// Alpha and caps are not set back. That works because the other guide sets its own and the context
// ends after both; a call earlier in the frame would change the lines that follow.
void NodeGraphArea::drawSnapGuide(const SnapGuide& guide) {
    if (guide.intensity <= 0.00001) return;
    BLContext& context = mainContext.context;
    const BLPoint start = view.toScreen({guide.x, guide.y});
    context.set_stroke_style(toBL(guide.color, 0.4 * guide.intensity));
    context.set_stroke_alpha(guide.intensity);
    context.set_stroke_width(std::max(1.0, view.zoom));
    context.set_stroke_start_cap(BL_STROKE_CAP_ROUND);
    context.set_stroke_end_cap(BL_STROKE_CAP_TRIANGLE);
    // The angle is in radians and the length in canvas units. As y grows downward, an angle of 0
    // points right and a quarter turn points down.
    context.stroke_line(start.x, start.y, start.x + std::cos(guide.angle) * guide.length * view.zoom,
                        start.y + std::sin(guide.angle) * guide.length * view.zoom);
}

void NodeGraphArea::openInsertPopup(const WireDrag& wire) {
    constexpr Float kWidth = 100, kSeconds = 0.4;
    const BLPoint place = view.toCanvas(pointerPos);
    // Replaces the whole popup, so nothing is left of an earlier one. It keeps the wire's ends
    // beyond the drag itself.
    insertPopup = {.shown = true,
                   .fromBoxId = wire.fromBoxId,
                   .fromPin = wire.fromPin,
                   .toBoxId = wire.toBoxId,
                   .toPin = wire.toPin};
    insertPopup.rect.x = place.x, insertPopup.rect.y = place.y;
    AnimEntry growth;
    growth.changed = [this] { Redraw(); };
    // The animation writes to this field through the pointer and redraws through `this`, so the
    // area has to outlive it.
    growth.animateTo(&insertPopup.rect.w, kSeconds, kWidth);
    animManagerRef->add(growth);
    SpecialEventAdd(privateMessage::openNodeSearch);
}

void NodeGraphArea::closeInsertPopup() {
    // Hides it and no more: the wire's ends and the rectangle stay until the next popup is opened.
    insertPopup.shown = false;
    Redraw();
}
