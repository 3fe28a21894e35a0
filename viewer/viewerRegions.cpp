// The regions that the user draws on the viewer's image.
#include "core/engine/apiUpdate.h"
#include "core/liveRender.h"
#include "core/numberText.h"
#include "viewer/imageSize.h"
#include "viewer/region.h"
#include "viewer/renderView.h"

#include <algorithm>
#include <cstdlib>

static Bool isShown(const RegionRecord& region) {
    return region.filmRegion ? regions->filmOn : regions->renderOn;
}

// ---- Drawing

void RenderView::drawRegions(const Placement& place) {
    if (displayBitmap->GetBw() == 0) return;
    const Float ratio = GetPixelRatio(), zoom = getZoom();
    const Int32 x0 = Int32(place.originX - Int32(imageSize->getWidth() / ratio) * (zoom - 1) * 0.5),
                y0 = Int32(place.originY - Int32(imageSize->getHeight() / ratio) * (zoom - 1) * 0.5);
    for (const RegionRecord& region : regions->list) {
        if (!isShown(region)) continue;
        String label = region.filmRegion ? "Film region " : "Render region ";
        if (liveController->renderState == stateRendering && !region.drawing) {
            const String samples = numberText(stats.samples);
            label +=
                region.filmRegion ? "spp/maxspp:" + samples + " / " + numberText(stats.maxSamples) : "spp:" + samples;
        }
        drawRegion(region, region.filmRegion ? Vector(0.2, 1, 0) : Vector(1, 0.2, 0), label, x0, y0);
    }
}

void RenderView::drawRegion(const RegionRecord& region, const Vector& color, const String& label, Int32 x0, Int32 y0) {
    constexpr Int32 kSmallest = 2;
    const Int32 width = Int32(std::abs(region.width)), height = Int32(std::abs(region.height));
    if (width <= kSmallest && height <= kSmallest) return;
    const Float zoom = getZoom();
    const auto [left, right] = std::minmax({Int32(region.x * zoom + x0), Int32((region.x + region.width) * zoom + x0)});
    const auto [top, bottom] =
        std::minmax({Int32(region.y * zoom + y0), Int32((region.y + region.height) * zoom + y0)});
    SetPen(color);
    DrawLine(left, top, right, top);
    DrawLine(right, top, right, bottom);
    DrawLine(right, bottom, left, bottom);
    DrawLine(left, bottom, left, top);

    if (width != 0 && height != 0) {
        const auto pair = [](Int32 x, Int32 y) { return numberText(x) + "," + numberText(y); };
        write("off:" + pair(x0, y0) + " start:(" + pair(left, top) + ") size:(" + pair(width, height) + ") ", left,
              top - GetFontHeight() - 1);
    }
    write(label, left, bottom + 2);
}

// ---- Dragging

static void updateRegion(RegionRecord& region, const MouseState& mouse) {
    const Float x = mouse.position.x / region.pixelRatio, y = mouse.position.y / region.pixelRatio;
    if (mouse.left.pressed) {
        region.startX = x, region.startY = y;
        region.imageWidth = imageSize->getWidth(), region.imageHeight = imageSize->getHeight();
    } else if (mouse.left.dragging && x != region.startX && y != region.startY) {
        region.x = Int32(region.startX), region.y = Int32(region.startY);
        region.width = Int32(x - region.startX), region.height = Int32(y - region.startY);
        region.drawing = true;
    } else if (mouse.left.released) {
        region.drawing = false;
    }
}

// The film region only while no render region is shown.
void RenderView::updateRegions(const MouseState& mouse) {
    for (RegionRecord& region : regions->list) {
        region.pixelRatio = GetPixelRatio();
        if (isShown(region) && region.filmRegion != regions->renderOn) updateRegion(region, mouse);
    }
}

Bool RenderView::dragRegions(const BaseContainer& press) {
    constexpr std::size_t kRegions = 2;
    if (!regions->renderOn && !regions->filmOn) return false;
    if (regions->list.size() != kRegions) {
        regions->list.assign(kRegions, {});
        regions->list.back().filmRegion = true;
    }
    MouseState mouse;
    const auto follow = [&](const BaseContainer& event, const BLPoint& at) {
        const BLPoint point = viewToImage(at.x, at.y); // the region ends with the image
        mouse.update(event, std::clamp(point.x, 0.0, Float(imageSize->getWidth())),
                     std::clamp(point.y, 0.0, Float(imageSize->getHeight())));
        updateRegions(mouse);
    };
    follow(press, toLocal(press));
    const BLPoint start = mouse.position;
    followDrag(press, [&](const BLPoint& at) { follow(press, at); });
    mouse.left = {.released = true};
    updateRegions(mouse);
    Redraw();
    if (processRegions(GetPixelRatio())) {
        requestApiUpdate({});
        Lumora::ApiRenderEngine::restartRendering();
    }
    return mouse.position.x != start.x || mouse.position.y != start.y;
}
