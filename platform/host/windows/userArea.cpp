// Areas that their owner paints: state, places, input states, and drawing into a bitmap.
#include "c4d/userArea.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "c4d/bitmap.h"
#include "c4d/messages.h"
#include "c4d/system.h"
#include "platform/host/bitmaps/fonts.h"
#include "platform/host/documents/undo.h"
#include "platform/host/windows/gadget.h"
#include "platform/host/windows/painting.h"
#include "platform/host/windows/pointer.h"
#include "platform/host/windows/windows.h"

GeUserArea::GeUserArea() : state(std::make_unique<State>()) {}

GeUserArea::~GeUserArea() {
    for (const auto& window : openWindows())
        if (window->focusedArea == this) window->focusedArea = nullptr;
    if (state->gadget) state->gadget->area = nullptr;
    cairo_surface_destroy(state->surface);
}

// ---- Operations that the host calls

Bool GeUserArea::Init() {
    return true;
}
Bool GeUserArea::InitValues() {
    return true;
}

Bool GeUserArea::GetMinSize(Int32& width, Int32& height) {
    width = height = 10;
    return true;
}

void GeUserArea::Sized(Int32, Int32) {}

void GeUserArea::Draw(Int32 x1, Int32 y1, Int32 x2, Int32 y2) {
    SetPen(hostColor::colorBackground);
    FillRect(x1, y1, x2, y2);
}

void GeUserArea::DrawMsg(Int32 x1, Int32 y1, Int32 x2, Int32 y2, const BaseContainer&) {
    Draw(x1, y1, x2, y2);
}
Bool GeUserArea::InputEvent(const BaseContainer&) {
    return false;
}
Bool GeUserArea::CoreMessage(Int32, const BaseContainer&) {
    return true;
}
void GeUserArea::Timer(const BaseContainer&) {}

Int32 GeUserArea::Message(const BaseContainer& message, BaseContainer&) {
    if (message.GetId() != windowMessage::timer) return 0;
    Timer(message);
    return 1;
}

// ---- State

void attachArea(GeUserArea& area, Gadget& gadget) {
    AreaAccess::State& state = AreaAccess::state(area);
    if (state.gadget) state.gadget->area = nullptr;
    if (gadget.area) AreaAccess::state(*gadget.area).gadget = nullptr;
    gadget.area = &area;
    state.gadget = &gadget;
    state.width = gadget.minWidth;
    state.height = gadget.minHeight;
    state.interval = 0;
    area.Init();
    area.InitValues();
}

void sizeArea(GeUserArea& area, Int32 width, Int32 height) {
    AreaAccess::State& state = AreaAccess::state(area);
    const Float ratio = screenRatio();
    if (state.surface && state.width == width && state.height == height && state.ratio == ratio) return;
    state.width = width;
    state.height = height;
    state.ratio = ratio;
    cairo_surface_destroy(state.surface);
    state.surface = makeSurface(width, height).release();
    area.Sized(width, height);
    const Gadget* gadget = state.gadget;
    const Window* window = gadget && gadget->layout->owner ? windowOf(*gadget->layout->owner) : nullptr;
    if (window && window->ready) drawArea(area);
}

void drawArea(GeUserArea& area, Int32 reason) {
    AreaAccess::State& state = AreaAccess::state(area);
    if (!state.gadget || !state.surface) return;
    BaseContainer message(windowMessage::draw);
    message.SetInt32(drawEntry::reason, reason);
    HostCall call;
    cairo_t* outer = state.context; // a redraw from within a drawing
    cairo_t* own = state.context = cairo_create(state.surface);
    cairo_set_antialias(own, CAIRO_ANTIALIAS_GRAY);
    state.opacity = 1;
    state.bold = false;
    area.DrawMsg(0, 0, state.width, state.height, message);
    state.context = outer;
    cairo_destroy(own);
}

Rect areaPlace(const GeUserArea& area) {
    const Gadget* gadget = AreaAccess::state(area).gadget;
    if (!gadget || !gadget->layout->owner) return {};
    const Window* window = windowOf(*gadget->layout->owner);
    if (!window) return {};
    Rect place = gadget->place;
    place.x += window->place.x;
    place.y += window->place.y;
    return place;
}

void GeUserArea::Redraw(Bool) {
    drawArea(*this);
}
Int32 GeUserArea::GetWidth() const {
    return state->width;
}
Int32 GeUserArea::GetHeight() const {
    return state->height;
}
Int32 GeUserArea::GetId() const {
    return state->gadget ? state->gadget->id : 0;
}

GeDialog* GeUserArea::GetDialog() const {
    const SubDialog* owner = state->gadget ? state->gadget->layout->owner : nullptr;
    return owner ? owner->GetWindow() : nullptr;
}

Float GeUserArea::GetPixelRatio() const {
    return state->gadget ? screenRatio() : 1;
}

Bool GeUserArea::HasFocus() const {
    const SubDialog* owner = state->gadget ? state->gadget->layout->owner : nullptr;
    const Window* window = owner ? windowOf(*owner) : nullptr;
    return window && window->focusedArea == this;
}

void GeUserArea::SetTimer(Int32 milliseconds) {
    state->interval = std::max(milliseconds, 0);
    state->nextTick = GeGetMilliSeconds() + state->interval;
}

void GeUserArea::ReleaseView() {}

void GeUserArea::SendParentMessage(const BaseContainer& message) {
    if (state->gadget && state->gadget->layout->owner) sendAction(*state->gadget->layout->owner, message);
}

// ---- Places. Everything is counted from the top left corner of the screen.

void GeUserArea::Global2Local(Int32& x, Int32& y) const {
    ScreenToLocal(x, y);
}

void GeUserArea::ScreenToLocal(Int32& x, Int32& y) const {
    const Rect place = areaPlace(*this);
    x -= place.x;
    y -= place.y;
}

void GeUserArea::LocalToScreen(Int32& x, Int32& y) const {
    const Rect place = areaPlace(*this);
    x += place.x;
    y += place.y;
}

Bool GeUserArea::GetInputState(Int32 device, Int32 channel, BaseContainer& result) {
    result = nextInputState(device, channel);
    return true;
}

// ---- Drawing

namespace {

void setSource(cairo_t* context, const GuiColor& color, Float opacity) {
    const Vector rgb = color.id ? GetGuiColor(color.id) : color.rgb;
    cairo_set_source_rgba(context, rgb.x, rgb.y, rgb.z, opacity);
}

void stroke(cairo_t* context, Float width, Int32 style) {
    const double dashes[] = {4, 3};
    cairo_set_dash(context, dashes, style == lineStyle::lineSecond ? 2 : 0, 0);
    cairo_set_line_width(context, std::max(width, 0.5));
    cairo_stroke(context);
}

} // namespace

void GeUserArea::OffScreenOn() {}

void GeUserArea::SetClip(Int32 x1, Int32 y1, Int32 x2, Int32 y2) {
    if (!state->context) return;
    cairo_reset_clip(state->context);
    cairo_rectangle(state->context, x1, y1, x2 - x1 + 1, y2 - y1 + 1);
    cairo_clip(state->context);
}

void GeUserArea::SetOpacity(Float opacity) {
    state->opacity = std::clamp(opacity, 0.0, 1.0);
}
void GeUserArea::SetPen(const GuiColor& color) {
    state->pen = color;
}

// Both corners belong to the rectangle.
void GeUserArea::FillRect(Int32 x1, Int32 y1, Int32 x2, Int32 y2) {
    if (!state->context) return;
    setSource(state->context, state->pen, state->opacity);
    cairo_rectangle(state->context, std::min(x1, x2), std::min(y1, y2), std::abs(x2 - x1) + 1, std::abs(y2 - y1) + 1);
    cairo_fill(state->context);
}

void GeUserArea::DrawBorder(Int32 type, Int32 x1, Int32 y1, Int32 x2, Int32 y2) {
    if (!state->context) return;
    const Bool raised = type == areaBorder::borderCell;
    const GuiColor light = hostColor::colorEdgeLight, dark = hostColor::colorEdgeDark;
    const auto line = [&](const GuiColor& color, Float fromX, Float fromY, Float toX, Float toY) {
        setSource(state->context, color, state->opacity);
        cairo_move_to(state->context, fromX + 0.5, fromY + 0.5);
        cairo_line_to(state->context, toX + 0.5, toY + 0.5);
        stroke(state->context, 1, lineStyle::lineSolid);
    };
    line(raised ? light : dark, x1, y1, x2, y1);
    line(raised ? light : dark, x1, y1, x1, y2);
    line(raised ? dark : light, x1, y2, x2, y2);
    line(raised ? dark : light, x2, y1, x2, y2);
}

void GeUserArea::DrawFrame(Int32 x1, Int32 y1, Int32 x2, Int32 y2, Float lineWidth, Int32 style) {
    if (!state->context) return;
    setSource(state->context, state->pen, state->opacity);
    cairo_rectangle(state->context, x1 + 0.5, y1 + 0.5, x2 - x1, y2 - y1);
    stroke(state->context, lineWidth, style);
}

void GeUserArea::DrawLine(Float x1, Float y1, Float x2, Float y2, Float lineWidth, Int32 style) {
    if (!state->context) return;
    setSource(state->context, state->pen, state->opacity);
    cairo_set_line_cap(state->context, CAIRO_LINE_CAP_SQUARE);
    cairo_move_to(state->context, x1 + 0.5, y1 + 0.5);
    cairo_line_to(state->context, x2 + 0.5, y2 + 0.5);
    stroke(state->context, lineWidth, style);
}

void GeUserArea::DrawCurve(const Vector points[4], Float lineWidth) {
    if (!state->context) return;
    setSource(state->context, state->pen, state->opacity);
    cairo_move_to(state->context, points[0].x, points[0].y);
    cairo_curve_to(state->context, points[1].x, points[1].y, points[2].x, points[2].y, points[3].x, points[3].y);
    stroke(state->context, lineWidth, lineStyle::lineSolid);
}

void GeUserArea::SetTextColor(const GuiColor& text, const GuiColor& background) {
    state->text = text;
    state->background = background;
}

void GeUserArea::DrawText(const String& text, Int32 x, Int32 y, Int32) {
    if (!state->context) return;
    if (state->background.id != hostColor::colorTransparent) {
        setSource(state->context, state->background, state->opacity);
        cairo_rectangle(state->context, x, y, DrawGetTextWidth(text), GetFontHeight());
        cairo_fill(state->context);
    }
    setSource(state->context, state->text, state->opacity);
    drawText(state->context, text, x, y, kHostFontSize, state->bold);
}

void GeUserArea::SetFont(Int32 font) {
    state->bold = font == areaFont::fontBold;
}

Int32 GeUserArea::DrawGetTextWidth(const String& text) const {
    return Int32(std::ceil(textWidth(text, kHostFontSize, state->bold)));
}

Int32 GeUserArea::GetFontHeight() const {
    return Int32(std::ceil(textHeight()));
}

void GeUserArea::DrawBitmap(BaseBitmap* bitmap, Int32 x, Int32 y, Int32 width, Int32 height, Int32 sourceX,
                            Int32 sourceY, Int32 sourceWidth, Int32 sourceHeight, Int32 mode) {
    if (!state->context || !bitmap) return;
    const Float opacity = state->opacity * (mode & blit::blitDimmed ? 0.4 : 1);
    paintBitmap(state->context, *bitmap, {x, y, width, height}, {sourceX, sourceY, sourceWidth, sourceHeight},
                mode & blit::blitAlpha, opacity);
}
