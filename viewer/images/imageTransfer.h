// The engine's picture: which pass of it the viewer shows, and its way into bitmaps.
#pragma once

#include "c4d.h"
#include "core/kept.h"
#include "lumora.h"

#include <atomic>
#include <optional>
#include <utility>

// What is copied of the image: from the first pixel up to the last, which is left out.
struct ImagePart {
    Int32 fromX = 0, fromY = 0, toX = INT32_MAX, toY = INT32_MAX;
    Int32 borderRows = 0; // above and below, darker than the rest
    Float64 borderLight = 1;
};

struct ShownPass {
    Int32 id = 0;
    Lumora::Pin pin = Lumora::Pin::none;
    Bool asAlpha = false;
    std::optional<std::pair<Int32, Lumora::Pin>> next; // chosen while the engine was lent
};
extern Kept<ShownPass> shownPass;

// Gets each new image (message 1) or the render state (message 2). It belongs to another plug-in, which then shows the
// images.
using ExternalCallback = void (*)(Int32 message, BaseContainer* data);
extern std::atomic<ExternalCallback> imageCallback;

// Gives the bitmap the size of the image. False: there is none now.
Bool copyRenderToBitmap(BaseBitmap* target, const ImagePart& part = {});
Bool copyRenderToViewport(BaseBitmap* target);
Bool sendImageToCallback();
Bool showsTransparency();                           // of the beauty, over squares
void setDisplayPass(Int32 passId, Lumora::Pin pin); // while the engine is lent: of the next start
void applyDisplayPass();
Int32 getPremultipliedAlphaType();
