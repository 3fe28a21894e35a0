#include "render/infoStamp.h"

#include "core/engine/network.h"
#include "core/engine/renderStats.h"
#include "core/numberText.h"
#include "viewer/imageSize.h"

#include <algorithm>
#include <utility>

namespace {

constexpr Int32 kHeight = 20; // pixels, the least

// A black band with the host's font.
AutoFree<GeClipMap> beginBand(Int32 width, Int32 height) {
    constexpr Float kFontSize = 0.6; // of the height
    AutoFree<GeClipMap> map(GeClipMap::Alloc());
    if (!map || map->Init(width, height, 24) != imageResult::IMAGERESULT_OK) return {};
    map->BeginDraw();
    BaseContainer font;
    GeClipMap::GetDefaultFont(font);
    map->SetFont(&font, height * kFontSize);
    map->SetColor(0, 0, 0, 255);
    map->FillRect(0, 0, width, height);
    return map;
}

// Returns where the texts end.
Int32 drawTexts(GeClipMap& map) {
    constexpr Int32 kGap = 10;
    const RenderStatusText text =
        getRenderStatusText(Lumora::renderPass::beauty, statusDetails | statusTextures, imageSize->getImageSize());
    const RenderStats& stats = text.stats;
    const auto pair = [](Int64 first, Int64 second) { return numberText(first) + "/" + numberText(second); };
    const std::pair<const char*, String> items[] = {
        {"Rendering:", text.percent},
        {"Ms/Sec:", text.speed},
        {"Time:", text.time},
        {"spp/maxspp:", text.samples},
        {"Tri:", formatCount(stats.triangleCount2) + "/" + formatCount(stats.triangleCount)},
        {"VRam:", formatBytes(stats.memUsed) + "/" + formatBytes(stats.memFree) + "/" + formatBytes(stats.memTotal)},
        {"grey8/16:", pair(stats.grey8Textures, stats.grey16Textures)},
        {"rgb32/64:", pair(stats.rgb32Textures, stats.rgb64Textures)},
    };
    Int32 x = 0;
    for (const auto& [label, value] : items) {
        map.SetColor(255, 255, 255, 255);
        map.TextAt(x, 0, label);
        x += map.GetTextWidth(String(label) + " ");
        map.SetColor(111, 222, 122, 255);
        map.TextAt(x, 0, value);
        x += map.GetTextWidth(value) + kGap;
    }
    return x;
}

} // namespace

AutoFree<GeClipMap> drawRenderInfo(Int32 width, Int32 imageHeight, Float mostOfHeight, Float progress) {
    constexpr Int32 kBar = 4;
    constexpr Float kFilled = 0.9, kTooWide = 0.89, kSmaller = 0.15; // of width and height
    AutoFree<GeClipMap> map = beginBand(width, kHeight);
    if (!map) return {};
    const Int32 textWidth = drawTexts(*map);
    Int32 height = kHeight;
    if (textWidth <= width * kTooWide) {
        height = Int32(width * kHeight * kFilled / textWidth);
        if (height > imageHeight * mostOfHeight) height = std::max(kHeight, Int32(imageHeight * kSmaller));
        map = beginBand(width, height);
        if (!map) return {};
        drawTexts(*map);
    }
    map->SetColor(0, 192, 66, 255);
    map->FillRect(0, height - kBar, Int32(width * std::clamp(progress, 0.0, 1.0)), height);
    map->EndDraw();
    return map;
}

AutoFree<GeClipMap> drawNetRenderInfo(Int32 width, Int32 height) {
    constexpr Int64 kMega = 1 << 20;
    if (!Lumora::ApiNetRenderManager::isEnabled()) return {};
    const Lumora::NetRenderStatus status = getNetStatus();
    String text = " NetRender Gpu:" + numberText(status.devicesInUse) + "/" + numberText(status.devicesTotal) +
                  " Slaves:" + numberText(status.slaves);
    if (status.slaves) {
        text += "  Data:" + numberText(Int64(status.bytesSent) / kMega) + "/" +
                numberText(Int64(status.bytesTotal) / kMega) + " Mb.  ";
        if (status.updated) text += "  Updated:" + numberText(status.updated);
        if (status.updating) text += " Updating:" + numberText(status.updating);
    }
    AutoFree<GeClipMap> map = beginBand(width, height);
    if (!map) return {};
    if (const Int32 textWidth = map->GetTextWidth(text); textWidth < width) map = beginBand(textWidth, height);
    if (!map) return {};
    if (!status.slaves)
        map->SetColor(111, 222, 122, 255);
    else
        status.updated ? map->SetColor(127, 222, 0, 255) : map->SetColor(222, 0, 0, 255);
    map->TextAt(0, 0, text);
    map->EndDraw();
    return map;
}

void drawExportNotice(BaseBitmap& picture, Int32 frame) {
    constexpr Int32 kFontSize = 16;
    const AutoFree<GeClipMap> map(GeClipMap::Alloc());
    if (!map || map->Init(&picture) != imageResult::IMAGERESULT_OK) return;
    map->BeginDraw();
    BaseContainer font;
    GeClipMap::GetDefaultFont(font);
    map->SetFont(&font, kFontSize);
    map->SetColor(0, 0, 0, 255);
    map->FillRect(0, 0, map->GetBw(), map->GetBh());
    map->SetColor(212, 212, 128, 255);
    map->TextAt(0, 0, "Ivex exporting in progress");
    map->TextAt(0, kHeight, "Frame:" + numberText(frame));
    map->EndDraw();
}
