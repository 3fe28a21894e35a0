// Rendering into the picture viewer: each render works on a copy of its document, on a thread of its own.
#pragma once

#include "c4d/bitmap.h"
#include "c4d/string.h"

#include <vector>

class BaseDocument;

// Returns at once. False: the document has nothing to render with; `error` says what is missing.
Bool startPictureViewerRender(BaseDocument* document, String* error = nullptr);
Bool pictureViewerBusy();
void breakPictureViewerRender(); // the user's stop; the render ends soon after
void clearPictureViewer();       // ends and waits for what still renders, and forgets all pictures

// What the picture viewer shows: frames in the order of rendering, and bitmaps shown by plug-ins.
struct ViewerPicture {
    String name;
    Int32 frame = 0;
    const MultipassBitmap* image = nullptr; // first the picture, then a layer for each pass; alpha is kept
    Bool byHost = false;                    // no video post took the frame over, so the host's own renderer made it
    Bool ofFilm = false;                    // one of a row of frames
};
std::vector<ViewerPicture> viewerPictures();
void forgetViewerPictures(std::size_t count); // the first ones, also while a render goes on

const BaseBitmap* clipboardBitmap(); // null: nothing was copied

struct ViewerStatus {
    Int32 result = 0; // `renderResult` of the last render
    String text;      // the last status text of a video post, or of a fault
    Float bar = 0;    // 0 to 1
    Int32 frames = 0; // done by the last render
    std::vector<String> texts;
};
ViewerStatus viewerStatus();

// What a render's video posts say, from its thread.
struct RenderProgress {
    void setText(const String& text);
    void setBar(Float part);
    void skip() { skipped = true; }

    Bool skipped = false; // the host renders nothing itself
};
