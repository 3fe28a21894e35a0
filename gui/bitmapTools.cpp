#include "gui/bitmapTools.h"
#include "core/numberText.h"

#include <algorithm>

namespace {

void scaleWhole(const BaseBitmap* source, BaseBitmap* target) {
    source->ScaleBicubic(target, 0, 0, source->GetBw() - 1, source->GetBh() - 1, 0, 0, target->GetBw() - 1,
                         target->GetBh() - 1);
}

} // namespace

void scaleBitmap(const BaseBitmap* source, BaseBitmap* target) {
    if (!source || !target) return;
    scaleWhole(source, target);
    const BaseBitmap* alpha = source->GetInternalChannel();
    BaseBitmap* targetAlpha = alpha ? target->AddChannel(true, false) : nullptr;
    if (targetAlpha) scaleWhole(alpha, targetAlpha);
}

void blendOverlay(BaseBitmap* target, const BaseBitmap* overlay) {
    if (!target || !overlay) return;
    const BaseBitmap* alpha = overlay->GetFirstAlpha();
    const Int32 width = std::min(target->GetBw(), overlay->GetBw()),
                height = std::min(target->GetBh(), overlay->GetBh());
    for (Int32 y = 0; y < height; ++y) {
        for (Int32 x = 0; x < width; ++x) {
            Int32 over[3], under[3], weight = 255;
            overlay->GetPixel(x, y, over[0], over[1], over[2]);
            target->GetPixel(x, y, under[0], under[1], under[2]);
            if (alpha) overlay->GetAlphaPixel(alpha, x, y, weight);
            for (Int32 i = 0; i < 3; ++i) under[i] = (over[i] * weight + under[i] * (255 - weight)) / 255;
            target->SetPixel(x, y, under[0], under[1], under[2]);
        }
    }
}

Int32 saveBitmapFile(const BaseBitmap* bitmap, const Filename& name, Int32 format, Int32 saveFlags, Bool greyAlpha) {
    if (!bitmap) return imageResult::failed;
    if (!(saveFlags & saveFlag::SAVEBIT_ALPHA)) return bitmap->Save(name, format, nullptr, saveFlags);

    const Int32 width = bitmap->GetBw(), height = bitmap->GetBh();
    const AutoFree<BaseBitmap> copy(BaseBitmap::Alloc());
    if (!copy || copy->Init(width, height, 24) != imageResult::IMAGERESULT_OK) return imageResult::outOfMemory;
    BaseBitmap* copyAlpha = copy->AddChannel(true, true);
    const BaseBitmap* alpha = bitmap->GetFirstAlpha();
    for (Int32 y = 0; y < height; ++y) {
        for (Int32 x = 0; x < width; ++x) {
            Int32 red, green, blue, value = 255;
            bitmap->GetPixel(x, y, red, green, blue);
            copy->SetPixel(x, y, red, green, blue);
            if (greyAlpha) {
                value = (red + green + blue) / 3;
            } else if (alpha) {
                bitmap->GetAlphaPixel(alpha, x, y, value);
            }
            copy->SetAlphaPixel(copyAlpha, x, y, value);
        }
    }
    return copy->Save(name, format, nullptr, saveFlags);
}

void drawFrameRect(GeUserArea* area, Int32 x1, Int32 y1, Int32 x2, Int32 y2) {
    if (!area) return;
    area->DrawLine(x1, y1, x2, y1);
    area->DrawLine(x2, y1, x2, y2);
    area->DrawLine(x2, y2, x1, y2);
    area->DrawLine(x1, y2, x1, y1);
}

String fitTextWidth(const GeClipMap* map, Int32 width, const String& text) {
    if (!map || map->GetTextWidth(text) < width) return text;
    Int32 length = text.GetLength();
    while (length > 0 && map->GetTextWidth(text.Left(length)) >= width - 2) --length;
    return text.Left(length) + String("...").Left(text.GetLength() - length);
}

String formatDuration(Float64 milliseconds) {
    if (milliseconds > 1000) return String::FloatToString(milliseconds / 1000) + "sec";
    return numberText(Int32(milliseconds)) + "ms.";
}
