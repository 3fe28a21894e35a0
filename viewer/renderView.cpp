#include "viewer/renderView.h"

#include "core/dialogs.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/engineGraph.h"
#include "core/engine/engineOwner.h"
#include "core/lumoraLive.h"
#include "core/nodes/parameter.h"
#include "core/numberText.h"
#include "core/pluginPrefs.h"
#include "gui/bitmapTools.h"
#include "materials/matManager.h"
#include "nodeEditor/nodeEditorDialog.h"
#include "settings/settings.h"
#include "viewer/images/imageManager.h"
#include "viewer/renderDialog.h"
#include "viewer/viewerState.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr Vector kFailure{0.8, 0.1, 0}, kWaiting{0.9, 0.5, 0.1};

const BaseDraw* getSceneView() {
    BaseDocument* document = liveController->getRenderedDocument();
    return document ? document->GetActiveBaseDraw() : nullptr;
}
String numberPair(Float x, const char* between, Float y) {
    return String::FloatToString(x) + between + String::FloatToString(y);
}

} // namespace

// ---- Size and places

Bool RenderView::Init() {
    pan = compareSplit = {};
    frame = {};
    viewerState.abCompareOn = false;
    return true;
}

// The image may be larger: it is zoomed and panned.
Bool RenderView::GetMinSize(Int32& width, Int32& height) {
    constexpr Int32 kSmallest = 32;
    width = height = kSmallest;
    return true;
}

void RenderView::Sized(Int32 width, Int32 height) {
    if (!liveController || !liveSettings) return;
    if (renderDlg && this == &renderDlg->view) setToolbarRoom(*renderDlg, width);
    lumoraLive& live = *liveController;
    live.viewerWidth = Int32(width * GetPixelRatio());
    live.viewerHeight = Int32(height * GetPixelRatio());
    live.followSize();
}

Float RenderView::getZoom() const {
    return liveSettings && liveSettings->viewZoom > 0 ? liveSettings->viewZoom : 1;
}

// The zoom is about the centre of the image.
RenderView::Placement RenderView::placeImage() const {
    const Float ratio = GetPixelRatio(), zoom = getZoom();
    const auto along = [&](Int32 viewSize, Int32 bitmapSize, Float offset, Int32& origin, Int32& start, Int32& from,
                           Int32& to) {
        const Int32 size = Int32(bitmapSize / ratio);
        origin = Int32(Int32((viewSize - size) * 0.5) + offset);
        start = Int32(origin - (zoom - 1) * size * 0.5);
        from = Int32(std::max(0.0, -start / zoom) * ratio);
        to = Int32((viewSize * 0.5 / zoom - (size * 0.5 + offset / zoom) + size) * ratio);
    };
    Placement place;
    along(GetWidth(), displayBitmap->GetBw(), pan.x, place.originX, place.left, place.fromX, place.toX);
    along(GetHeight(), displayBitmap->GetBh(), pan.y, place.originY, place.top, place.fromY, place.toY);
    return place;
}

BLPoint RenderView::viewToImage(Float x, Float y) const {
    const Float ratio = GetPixelRatio(), zoom = getZoom();
    const auto along = [&](Float place, Int32 viewSize, Int32 imageSize, Float offset) {
        const Float border = Int32(ratio * 0.5 * (viewSize - Int32(imageSize / ratio) * zoom));
        return (place * ratio - border - offset * ratio) / zoom;
    };
    return {along(x, GetWidth(), liveController->width, pan.x), along(y, GetHeight(), liveController->height, pan.y)};
}

BLPoint RenderView::viewToEditor(Float x, Float y) const {
    const BaseDraw* view = getSceneView();
    if (!view || liveController->width <= 0 || liveController->height <= 0) return {};
    const BLPoint point = viewToImage(x, y);
    const ViewFrame whole = view->GetFrame(), safe = view->GetSafeFrame();
    return {(safe.left - whole.left) + (safe.right - safe.left) * point.x / liveController->width,
            (safe.top - whole.top) + (safe.bottom - safe.top) * point.y / liveController->height};
}

// What the host's camera sees lies between two bars, unless the resolution is locked.
RenderView::Frame RenderView::findFrame(Int32 top, Int32 bottom) {
    constexpr Float kLeastTint = 0.1;
    Frame found;
    liveController->frameBarsHeight = 0;
    const BaseDraw* view = getSceneView();
    if (!view) return found;
    const Float value = getPrmFloat(view, viewParam::borderTint, kLeastTint);
    found.hasLines = value >= kLeastTint;
    found.tint = std::max(0.0, (value - kLeastTint) / (1 - kLeastTint));
    const ViewFrame safe = view->GetSafeFrame();
    if (liveSettings->lockRes || !windowed || top > 0 || safe.right <= safe.left || safe.bottom <= safe.top)
        return found;
    const Int32 frameHeight = Int32(GetWidth() * Float(safe.bottom - safe.top) / (safe.right - safe.left));
    const Int32 bars = std::max(0, bottom - (top + frameHeight));
    found.barHeight = bars / 2;
    liveController->frameBarsHeight = Int32(bars * GetPixelRatio());
    return found;
}

// ---- The image

RenderView::Placement RenderView::drawImage() {
    const Float ratio = GetPixelRatio(), zoom = getZoom();
    Placement place = placeImage();
    const Bool compares = viewerState.abCompareOn;
    const auto sizeOf = [](const BaseBitmap& bitmap) { return std::pair(bitmap.GetBw(), bitmap.GetBh()); };
    const auto before = sizeOf(*displayBitmap);
    liveController->copyRenderToBitmap(displayBitmap.get(),
                                       {.fromX = place.fromX,
                                        .fromY = place.fromY,
                                        .toX = place.toX + 1,
                                        .toY = place.toY + 1,
                                        .borderRows = compares ? 0 : Int32(frame.barHeight * ratio),
                                        .borderLight = 1 - frame.tint});
    if (sizeOf(*displayBitmap) != before) place = placeImage();
    // Whole pixels: the first and the last one may reach over the edge of the view.
    const Int32 width = std::clamp(place.toX + 1 - place.fromX, 0, std::max(0, displayBitmap->GetBw() - place.fromX)),
                height = std::clamp(place.toY + 1 - place.fromY, 0, std::max(0, displayBitmap->GetBh() - place.fromY));
    const Float scale = zoom / ratio;
    if (width > 0 && height > 0)
        DrawBitmap(displayBitmap.get(), place.left + Int32(place.fromX * scale), place.top + Int32(place.fromY * scale),
                   Int32(width * scale), Int32(height * scale), place.fromX, place.fromY, width, height,
                   blit::blitScaled);
    return place;
}

void RenderView::drawFrameLines(const Placement& place) {
    constexpr Float kOpacity = 0.3;
    const Float zoom = getZoom();
    const Int32 height = Int32(displayBitmap->GetBh() / GetPixelRatio());
    SetPen(pluginPrefs->safeLineColor);
    SetOpacity(kOpacity);
    for (const Float y : {place.top + frame.barHeight * zoom, place.top + (height - frame.barHeight) * zoom})
        DrawLine(0, Int32(y), GetWidth(), Int32(y));
    SetOpacity(1);
}

// ---- Texts

void RenderView::SendProgress::setStatus(const String& text) {
    const std::lock_guard guard(lock);
    statusText = text;
}

void RenderView::SendProgress::setExport(const String& text, Bool busy) {
    const std::lock_guard guard(lock);
    exportText = text;
    exportBusy = busy;
}

String RenderView::SendProgress::getLine() const {
    const std::lock_guard guard(lock);
    return exportText + "  " + statusText;
}

void RenderView::drawStatus() {
    constexpr Int32 kManyTriangles = 17'000'000, kManyNodes = 32'000, kLine = 24, kFailureLine = 40, kDetails = 2;
    lumoraLive& live = *liveController;
    if (!live.engineStarted) {
        SetTextColor(kFailure);
        DrawText("The render engine does not start. See the console.", 0, kFailureLine);
        DrawText("\"Send Scene\" tries again.", 0, kFailureLine + GetFontHeight());
        return;
    }
    const Int32 nodes = itemArraySize(live.rootItems), status = live.exportStatus;
    if (renderFailureFlag) {
        String advice;
        if (stats.triangleCount > kManyTriangles)
            advice =
                " triangle count:" + formatCount(stats.triangleCount) + " can be high. Try to decrease polygon counts.";
        if (nodes > kManyNodes)
            advice = " nodes count:" + formatCount(nodes) + " is exceeding the limits. Use less movable meshes.";
        SetTextColor(kFailure);
        DrawText("Render Failure!!! Check Console window and Lumora log window. " + advice, 0, kFailureLine);
        return;
    }
    if (const char* owner = describeEngineOwner()) {
        SetTextColor(kWaiting, Vector(0.1));
        DrawText(owner, 0, 0);
        return;
    }
    if (pluginPrefs->renderStats && pluginPrefs->infoBarMode >= kDetails && live.engineStarted) {
        SetTextColor(Vector(0.9, 0.5, 0.1), Vector(0.1));
        DrawText(getCheckLine(), 0, 0);
    }
    if (status >= exportUpdated) return;
    String text = progress.getLine();
    if (status == exportUpdating && getTriangleCount() != 0)
        text = " Tri:" + formatCount(stats.triangleCount) + " Nodes:" + String::IntToString(nodes) + "  " + text;
    SetTextColor(status == exportUpdating ? Vector(0.7, 0.9, 0) : Vector(0.7, 0.5, 0));
    DrawText(text, 0, kLine);
}

void RenderView::drawMaterialLabel(const String& label, const BaseList2D* node, const Vector& color, Int32 margin) {
    constexpr Int32 kLine = 24;
    if (!node) return;
    const String text = label + node->GetName();
    SetTextColor(color);
    DrawText(text, GetWidth() - DrawGetTextWidth(text) - margin, kLine);
}

void RenderView::drawLabels(Int32 x1, Int32 y1, Int32 x2, Int32 bottom) {
    drawMaterialLabel("SOLO TEXTURE:", matMngr->getSoloObject(), {0.6, 0.1, 0}, 24);
    drawMaterialLabel("PREVIEW MODE:", matMngr->getPreviewMaterial(), {0.1, 0.6, 0}, 36);
    if (!liveController->imageCallback) return;
    const String text = "EXTERNAL RENDERING";
    SetTextColor(kFailure);
    DrawText(text, (x1 + x2) / 2 - DrawGetTextWidth(text) / 2, (y1 + bottom) / 2);
}

void RenderView::drawPan() {
    constexpr Int32 kSize = 64;
    const Float length = std::hypot(pan.x, pan.y), zoom = getZoom();
    if (panning && length > 0 && length < kSize) { // how far it is from the middle
        SetPen(Vector((kSize - length) / kSize, 0, 0));
        const Int32 left = (GetWidth() - kSize) / 2, top = (GetHeight() - kSize) / 2;
        for (const BLPoint& offset : {BLPoint{}, pan}) {
            const Int32 x = left + Int32(offset.x), y = top + Int32(offset.y);
            drawFrameRect(this, x, y, x + kSize, y + kSize);
        }
    }
    if (zoom == 1 || liveController->width == 0 || liveController->height == 0) return;
    String text = String::IntToString(liveController->width) + "*" + String::IntToString(liveController->height) +
                  " ZOOM:%" + String::FloatToString(zoom * 100);
    if (pan.x != 0 || pan.y != 0) text += "  PAN:" + numberPair(pan.x, ",", pan.y);
    SetTextColor(Vector(0.5, 0.85, 0.65), Vector(0.1)); // on any picture
    DrawText(text, GetWidth() - DrawGetTextWidth(text), Int32(GetFontHeight() * 1.2));
}

// ---- One redraw

void RenderView::DrawMsg(Int32 x1, Int32 y1, Int32 x2, Int32 y2, const BaseContainer& message) {
    if (!liveController || !liveSettings || !pluginPrefs) return;
    if (pluginPrefs->viewportRenderRefresh != 0) { // the image shows in the host's view
        constexpr Int32 kMargin = 8;
        SetPen(Vector());
        FillRect(x1, y1, x2, y2);
        SetTextColor(Vector(0.6));
        return DrawText("\"Viewport rendering\" is on (menu Options): the image shows there.", kMargin, kMargin);
    }
    if (message.GetInt32(drawEntry::reason) != 0) return;
    OffScreenOn();
    const Int32 bottom = GetHeight();
    SetClip(x1, y1, x2, bottom);
    SetPen(pluginPrefs->viewerBackground);
    FillRect(x1, y1, x2, y2);

    if (getEngineOwner() == EngineOwner::finalFrames) { // the scene and its numbers are theirs
        drawImage();
        return drawStatus();
    }
    frame = findFrame(y1, bottom);
    const Placement place = drawImage();
    if (viewerState.abCompareOn) drawCompare(place);
    if (!viewerState.abCompareOn && !liveSettings->lockRes && frame.hasLines && displayBitmap->GetBw() > 0)
        drawFrameLines(place);
    getRenderStats(stats, Lumora::renderPass::beauty);
    Float32 progress = 0;
    if (liveController->renderState == stateRendering) getPassProgress(Lumora::renderPass::beauty, progress);
    infoBar.draw(*this, x1, x2, bottom, progress);
    drawStatus();
    drawLabels(x1, y1, x2, bottom);
    drawRegions(place);
    drawPan();
    if (readoutShown) drawPixelReadout(place);
}

// ---- The pointer

Int32 RenderView::Message(const BaseContainer& message, BaseContainer& result) {
    if (message.GetId() != windowMessage::BFM_GETCURSORINFO || !liveController || !liveSettings)
        return GeUserArea::Message(message, result);
    Int32 x = message.GetInt32(dragEntry::screenX), y = message.GetInt32(dragEntry::screenY);
    ScreenToLocal(x, y);
    hovered = {Float(x), Float(y)};
    MouseState mouse;
    mouse.position = hovered;
    const cButton* button = infoBar.findPassButton(mouse);
    if (button) {
        result.SetString(cursorAnswer::RESULT_BUBBLEHELP, button->label);
        result.SetString(cursorAnswer::RESULT_BUBBLEHELP_TITLE, button->toolTip);
        result.SetInt32(cursorAnswer::RESULT_SUPPRESSBUBBLE, 0);
    }
    const Bool onSplit = !button && isOnSplit(viewToImage(hovered.x, hovered.y));
    if (onSplit)
        result.SetInt32(cursorAnswer::RESULT_CURSOR, compareHorizontal ? pointer::pointerEdgeY : pointer::pointerEdgeX);
    if (std::exchange(splitHovered, onSplit) != onSplit || readoutShown) Redraw();
    return GeUserArea::Message(message, result);
}
