// The live image beside a stored one, and the numbers of a pixel.
#include "core/numberText.h"
#include "viewer/imageSize.h"
#include "viewer/images/imageManager.h"
#include "viewer/images/imageTransfer.h"
#include "viewer/renderView.h"
#include "viewer/viewerState.h"

#include <algorithm>
#include <cmath>

// ---- Comparing

void RenderView::centerCompare() {
    compareSplit = viewToImage(GetWidth() * 0.5, GetHeight() * 0.5);
}

BaseBitmap* RenderView::loadCompareImage(const RenderBuffer& buffer) {
    const StoredLook wanted{buffer.number, shownPass->id, shownPass->asAlpha, showsTransparency()};
    if (compareLoaded != wanted && showStoredImage(buffer, wanted.passId, compareBitmap.get())) compareLoaded = wanted;
    return compareLoaded == wanted ? compareBitmap.get() : nullptr;
}

// An image of another size is as wide as the present one, and both have the same middle: what the camera sees keeps
// its width.
RenderView::StoredPlace RenderView::placeStored() const {
    const Int32 width = displayBitmap->GetBw(), storedWidth = compareBitmap->GetBw();
    if (width == 0 || storedWidth == 0) return {};
    const Float scale = Float(width) / storedWidth;
    return {scale, (displayBitmap->GetBh() - compareBitmap->GetBh() * scale) / 2};
}

// The stored image shows right of the line, or below it.
void RenderView::drawCompare(const Placement& place) {
    constexpr Int32 kTop = 60, kLine = 2;
    const RenderBuffer* buffer = imageManager->get(viewerState.selectedBufferIndex);
    BaseBitmap* image = buffer ? loadCompareImage(*buffer) : nullptr;
    if (!image) return;
    const StoredPlace stored = placeStored();
    const BLPoint split = stored.toStored(compareSplit);
    const Float zoom = getZoom() / GetPixelRatio(), scale = zoom * stored.scale;
    const Int32 width = image->GetBw(), height = image->GetBh();
    const Int32 fromX = compareHorizontal ? 0 : std::clamp(Int32(split.x), 0, width);
    const Int32 fromY = compareHorizontal ? std::clamp(Int32(split.y), 0, height) : 0;
    const Int32 x = Int32(place.left + fromX * scale), y = Int32(place.top + stored.top * zoom + fromY * scale);
    const Int32 shownWidth = Int32((width - fromX) * scale), shownHeight = Int32((height - fromY) * scale);
    SetPen(splitHovered ? Vector(0.9, 0.6, 0.1) : Vector(0.1));
    FillRect(x - kLine, y - kLine, x + shownWidth + kLine, y + shownHeight + kLine);
    if (fromX < width && fromY < height)
        DrawBitmap(image, x, y, shownWidth, shownHeight, fromX, fromY, width - fromX, height - fromY, blit::blitScaled);

    if (compareHorizontal) {
        write("A", kLine, y - GetFontHeight() - kLine);
        write("B", kLine, y + kLine);
    } else {
        write("A", x - DrawGetTextWidth("A") - 2 * kLine, kTop);
        write("B", x + kLine, kTop);
    }
}

Bool RenderView::isOnSplit(const BLPoint& point) const {
    constexpr Float kTolerance = 10;
    if (!viewerState.abCompareOn || !imageManager->get(viewerState.selectedBufferIndex)) return false;
    const Float distance = compareHorizontal ? point.y - compareSplit.y : point.x - compareSplit.x;
    return std::abs(distance) * getZoom() < kTolerance;
}

void RenderView::dragSplit(const BaseContainer& press) {
    followDrag(press, [&](const BLPoint& at) {
        const BLPoint point = viewToImage(at.x, at.y);
        compareSplit = {std::clamp(point.x, 0.0, Float(imageSize->getWidth())),
                        std::clamp(point.y, 0.0, Float(imageSize->getHeight()))};
    });
}

// ---- Pixels

void RenderView::drawPixelReadout(const Placement& place) {
    constexpr Int32 kRow = 16, kSwatch = 24, kGap = 6, kWidth = 200, kBesideMouse = 10;
    const Float scale = getZoom() / GetPixelRatio();
    const Int32 column = Int32(std::floor((hovered.x - place.left) / scale)),
                row = Int32(std::floor((hovered.y - place.top) / scale));
    const Bool isStored = viewerState.abCompareOn && compareLoaded.buffer != 0 &&
                          imageManager->get(viewerState.selectedBufferIndex) &&
                          (compareHorizontal ? row >= Int32(compareSplit.y) : column >= Int32(compareSplit.x));
    const BaseBitmap& image = isStored ? *compareBitmap : *displayBitmap;
    const BLPoint pixel = isStored ? placeStored().toStored(BLPoint(column + 0.5, row + 0.5)) : BLPoint(column, row);
    if (pixel.x < 0 || pixel.y < 0 || pixel.x >= image.GetBw() || pixel.y >= image.GetBh()) return;
    Int32 red = 0, green = 0, blue = 0;
    image.GetPixel(Int32(pixel.x), Int32(pixel.y), red, green, blue);
    const Vector color(red, green, blue);

    // On the other side of the mouse where there is no room.
    const Int32 height = 3 * kRow + 2 * kGap;
    Int32 x = Int32(hovered.x) + kBesideMouse;
    if (x + kWidth > GetWidth()) x = std::max(0, Int32(hovered.x) - kBesideMouse - kWidth);
    const Int32 y = std::clamp(Int32(hovered.y), 0, std::max(0, GetHeight() - height));
    SetPen(Vector(0.3));
    FillRect(x, y, x + kWidth, y + height);
    DrawBorder(areaBorder::borderBox, x, y, x + kWidth, y + height);
    SetPen(color / 255);
    FillRect(x + kGap, y + kGap, x + kGap + kSwatch, y + kGap + kSwatch);
    SetTextColor(Vector(0.9));
    const Int32 textX = x + kSwatch + 3 * kGap;
    DrawText(numberText(column) + "," + numberText(row), textX, y + kGap);
    DrawText("Val=" + vectorToString(color / 255), textX, y + kGap + kRow);
    DrawText("RGB=" + vectorToString(color), textX, y + kGap + 2 * kRow);
}
