#include "viewer/renderView.h"

#include "core/dialogs.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/nodes/parameter.h"
#include "core/numberText.h"
#include "core/pluginPrefs.h"
#include "core/updates.h"
#include "gui/bitmapTools.h"
#include "materials/matManager.h"
#include "nodeEditor/nodeEditorDialog.h"
#include "scene/statistics.h"
#include "settings/settings.h"
#include "viewer/exportStatus.h"
#include "viewer/imageSize.h"
#include "viewer/images/imageManager.h"
#include "viewer/images/imageTransfer.h"
#include "viewer/region.h"
#include "viewer/renderDialog.h"
#include "viewer/viewerState.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr Vector kFailure{1, 0.4, 0.3}, kWaiting{0.95, 0.6, 0.15}, kBusy{0.7, 0.9, 0}, kBehindText{0.1, 0.1, 0.1};

const BaseDraw* getSceneView() {
    BaseDocument* document = getRenderedDocument();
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
    if (!liveController) return;
    if (renderDlg && this == &renderDlg->view) setToolbarRoom(*renderDlg, width);
    imageSize->setViewerSize(Int32(width * GetPixelRatio()), Int32(height * GetPixelRatio()));
}

Bool RenderView::showsImage() {
    return pluginPrefs->viewportRenderRefresh == 0;
}

// The settings of the rendered document while another one is active; else null: the live settings are its own.
static BaseContainer* findRenderedSettings() {
    BaseDocument* rendered = getRenderedDocument();
    return rendered && rendered != liveSettings->getDoc()
               ? rendered->GetDataInstance()->GetContainerInstance(documentParam::renderSettings)
               : nullptr;
}

static constexpr Int32 kZoom = 3330;

Float RenderView::getZoom() {
    if (!liveController) return 1;
    const BaseContainer* const settings = findRenderedSettings();
    const Float zoom = settings ? settings->GetFloat(kZoom, 1) : liveSettings->viewZoom;
    return zoom > 0 ? zoom : 1;
}

void RenderView::storeZoom(Float zoom) {
    if (BaseContainer* settings = findRenderedSettings())
        settings->SetFloat(kZoom, zoom);
    else
        liveSettings->setByCode({}, fourCC("CSCL"), false, zoom);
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
    return {along(x, GetWidth(), imageSize->getWidth(), pan.x), along(y, GetHeight(), imageSize->getHeight(), pan.y)};
}

BLPoint RenderView::viewToPicked(Float x, Float y) const {
    return !showsImage() || infoBar.covers({x, y}) ? BLPoint(-1, -1) : viewToImage(x, y);
}

BLPoint RenderView::viewToEditor(Float x, Float y) const {
    const BaseDraw* view = getSceneView();
    if (!view || imageSize->getWidth() <= 0 || imageSize->getHeight() <= 0) return {};
    const BLPoint point = viewToImage(x, y);
    const ViewFrame whole = view->GetFrame(), safe = view->GetSafeFrame();
    return {(safe.left - whole.left) + (safe.right - safe.left) * point.x / imageSize->getWidth(),
            (safe.top - whole.top) + (safe.bottom - safe.top) * point.y / imageSize->getHeight()};
}

// What the host's camera sees lies between two bars, unless the resolution is locked.
RenderView::Frame RenderView::findFrame(Int32 top, Int32 bottom) {
    constexpr Float kLeastTint = 0.1;
    Frame found;
    regions->frameBarsHeight = 0;
    const BaseDraw* view = getSceneView();
    if (!view) return found;
    const Float value = getPrmFloat(view, viewParam::borderTint, kLeastTint);
    found.tint = std::max(0.0, (value - kLeastTint) / (1 - kLeastTint));
    const ViewFrame safe = view->GetSafeFrame();
    if (liveSettings->lockRes || !imageSize->fillsView() || !windowed || top > 0 || safe.right <= safe.left ||
        safe.bottom <= safe.top)
        return found;
    found.hasLines = value >= kLeastTint;
    const Int32 frameHeight = Int32(GetWidth() * Float(safe.bottom - safe.top) / (safe.right - safe.left));
    const Int32 bars = std::max(0, bottom - (top + frameHeight));
    found.barHeight = bars / 2;
    regions->frameBarsHeight = Int32(bars * GetPixelRatio());
    return found;
}

// ---- The image

RenderView::Placement RenderView::drawImage() {
    const Float ratio = GetPixelRatio(), zoom = getZoom();
    // After a reset, final frames or a package: what is shown could not be saved either.
    if (const EngineClaim claim(EngineOwner::liveRender); claim.isOutermost() && !engineContent->renderTarget) {
        displayBitmap->Flush();
        return placeImage();
    }
    Placement place = placeImage();
    const Bool compares = viewerState.abCompareOn;
    const auto sizeOf = [](const BaseBitmap& bitmap) { return std::pair(bitmap.GetBw(), bitmap.GetBh()); };
    const auto before = sizeOf(*displayBitmap);
    copyRenderToBitmap(displayBitmap.get(), {.fromX = place.fromX,
                                             .fromY = place.fromY,
                                             .toX = place.toX + 1,
                                             .toY = place.toY + 1,
                                             .borderRows = compares ? 0 : Int32(frame.barHeight * ratio),
                                             .borderLight = 1 - frame.tint});
    if (const auto now = sizeOf(*displayBitmap); now != before) {
        place = placeImage();
        if (before.first > 0 && before.second > 0) { // the line between two images stays where it was on the scene
            const Float scale = Float(now.first) / before.first;
            compareSplit = {compareSplit.x * scale, (compareSplit.y - before.second / 2.0) * scale + now.second / 2.0};
        }
    }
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
    const Int32 height = Int32(displayBitmap->GetBh() / GetPixelRatio()),
                right = place.left + Int32(displayBitmap->GetBw() / GetPixelRatio() * zoom);
    SetPen(pluginPrefs->safeLineColor);
    SetOpacity(kOpacity);
    for (const Float y : {place.top + frame.barHeight * zoom, place.top + (height - frame.barHeight) * zoom})
        DrawLine(std::max(0, place.left), Int32(y), std::min(right, GetWidth()), Int32(y));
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

void RenderView::write(const String& text, Int32 x, Int32 y, const Vector& color) {
    SetTextColor(color, kBehindText);
    DrawText(text, x, y);
}

void RenderView::writeCentred(const String& text, const Vector& color) {
    write(text, std::max(0, GetWidth() - DrawGetTextWidth(text)) / 2, GetHeight() / 2, color);
}

void RenderView::drawStatus() {
    constexpr Int32 kManyTriangles = 17'000'000, kManyNodes = 32'000, kLine = 24, kFailureLine = 40, kDetails = 2;
    if (!engineStarted) {
        write("The render engine does not start. See the console.", 0, kFailureLine, kFailure);
        return write("The play button tries again.", 0, kFailureLine + GetFontHeight(), kFailure);
    }
    const char* const lender = describeEngineOwner();
    const Int32 status = exportStatus;
    if (renderFailureFlag) {
        String advice;
        if (stats.triangleCount > kManyTriangles)
            advice =
                " triangle count:" + formatCount(stats.triangleCount) + " can be high. Try to decrease polygon counts.";
        if (const Int32 nodes = countSentNodes(); nodes > kManyNodes)
            advice = " nodes count:" + formatCount(nodes) + " is exceeding the limits. Use less movable meshes.";
        return write("Render Failure!!! Check Console window and Lumora log window. " + advice, 0, kFailureLine,
                     kFailure);
    }
    if (lender) return write(lender, 0, 0, kWaiting);
    if (pluginPrefs->renderStats && pluginPrefs->infoBarMode >= kDetails) write(getCheckLine(), 0, 0, kWaiting);
    if (status == 0 || status >= exportUpdated) {
        if (liveController->renderState != stateRendering && displayBitmap->GetBw() == 0)
            writeCentred("The play button renders the scene here.", kFact);
        return;
    }
    String text = progress.getLine();
    if (status == exportUpdating && getTriangleCount() != 0)
        text = " Tri:" + formatCount(stats.triangleCount) + " Nodes:" + numberText(countSentNodes()) + "  " + text;
    write(text, 0, kLine, status == exportUpdating ? kBusy : kWaiting);
}

// What is shown, in the upper right corner.
void RenderView::drawLabels() {
    constexpr Int32 kDetails = 2, kMargin = 4;
    std::vector<std::pair<String, Vector>> lines;
    if (!showsActiveDocument()) // whose edits do not show then
        lines.emplace_back("SCENE:" + getRenderedDocument()->GetDocumentName().GetString(), kWaiting);
    if (const BaseList2D* solo = matMngr->getSoloObject())
        lines.emplace_back("SOLO TEXTURE:" + solo->GetName(), kWaiting);
    if (const BaseList2D* shown = matMngr->getPreviewMaterial())
        lines.emplace_back("PREVIEW MODE:" + shown->GetName(), kBusy);
    const Int32 width = imageSize->getWidth(), height = imageSize->getHeight();
    const Bool isPanned = pan.x != 0 || pan.y != 0;
    if (getZoom() != 1 && width != 0 && height != 0) {
        String text = numberText(width) + "*" + numberText(height) + " ZOOM:%" + String::FloatToString(getZoom() * 100);
        if (isPanned) text += "  PAN:" + numberPair(pan.x, ",", pan.y);
        lines.emplace_back(text, kFact);
    }
    const RenderBuffer* stored = viewerState.abCompareOn ? imageManager->get(viewerState.selectedBufferIndex) : nullptr;
    if (stored && pluginPrefs->infoBarMode >= kDetails) {
        lines.emplace_back("B: " + stored->name, kFact);
        lines.emplace_back(stored->description, kFact);
    }
    if (lines.empty()) return;
    Int32 widest = 0, y = 2;
    for (const auto& [text, color] : lines) widest = std::max(widest, DrawGetTextWidth(text));
    SetPen(kBehindText);
    FillRect(GetWidth() - widest - 2 * kMargin, 0, GetWidth(), Int32(lines.size()) * GetFontHeight() + 2 * y);
    for (const auto& [text, color] : lines) {
        write(text, std::max(kMargin, GetWidth() - DrawGetTextWidth(text) - kMargin), y, color);
        y += GetFontHeight();
    }
}

void RenderView::drawPan() {
    constexpr Int32 kSize = 64;
    const Float length = std::hypot(pan.x, pan.y);
    if (length == 0 || length >= kSize) return; // how far it is from the middle
    SetPen(Vector((kSize - length) / kSize, 0, 0));
    const Int32 left = (GetWidth() - kSize) / 2, top = (GetHeight() - kSize) / 2;
    for (const BLPoint& offset : {BLPoint{}, pan}) {
        const Int32 x = left + Int32(offset.x), y = top + Int32(offset.y);
        drawFrameRect(this, x, y, x + kSize, y + kSize);
    }
}

// ---- One redraw

void RenderView::DrawMsg(Int32 x1, Int32 y1, Int32 x2, Int32 y2, const BaseContainer& message) {
    if (!liveController) return;
    if (!showsImage()) {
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

    if (getEngineOwner() != EngineOwner::finalFrames) frame = findFrame(y1, bottom);
    const Placement place = drawImage();
    const EngineClaim claim(EngineOwner::liveRender); // final frames wait: the scene and its numbers are theirs then
    if (!claim && getEngineOwner() != EngineOwner::exportJob) {
        drawRegions(place);
        return drawStatus();
    }
    const Bool hasPicture = displayBitmap->GetBw() > 0;
    if (hasPicture && viewerState.abCompareOn) drawCompare(place);
    if (hasPicture && !viewerState.abCompareOn && frame.hasLines) drawFrameLines(place);
    getRenderStats(stats, Lumora::renderPass::beauty);
    Float32 progress = 0;
    if (liveController->renderState == stateRendering) getPassProgress(Lumora::renderPass::beauty, progress);
    infoBar.draw(*this, bottom, progress);
    drawStatus();
    if (hasPicture) drawLabels();
    if (imageCallback) writeCentred("EXTERNAL RENDERING", kFailure);
    drawRegions(place);
    drawPan();
    if (readoutShown) drawPixelReadout(place);
}

// ---- The pointer

Int32 RenderView::Message(const BaseContainer& message, BaseContainer& result) {
    if (message.GetId() != windowMessage::BFM_GETCURSORINFO || !liveController || !showsImage())
        return GeUserArea::Message(message, result);
    Int32 x = message.GetInt32(dragEntry::screenX), y = message.GetInt32(dragEntry::screenY);
    ScreenToLocal(x, y);
    hovered = {Float(x), Float(y)};
    MouseState mouse;
    mouse.position = hovered;
    const cButton* button = infoBar.findPassButton(mouse);
    if (button) {
        result.SetString(cursorAnswer::RESULT_BUBBLEHELP, button->toolTip);
        result.SetString(cursorAnswer::RESULT_BUBBLEHELP_TITLE, button->label);
        result.SetInt32(cursorAnswer::RESULT_SUPPRESSBUBBLE, 0);
    }
    const Bool onSplit = !button && isOnSplit(viewToImage(hovered.x, hovered.y));
    if (onSplit)
        result.SetInt32(cursorAnswer::RESULT_CURSOR, compareHorizontal ? pointer::pointerEdgeY : pointer::pointerEdgeX);
    const Bool opens = std::exchange(infoBar.allPassesShown, button != nullptr) != (button != nullptr);
    if (std::exchange(splitHovered, onSplit) != onSplit || readoutShown || opens) Redraw();
    return GeUserArea::Message(message, result);
}
