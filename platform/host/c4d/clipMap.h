// Drawing of shapes and text into a bitmap.
#pragma once

#include "c4d/bitmap.h"

class BaseContainer;

class GeClipMap {
public:
    static GeClipMap* Alloc();
    static void Free(GeClipMap*& map);

    Int32 Init(Int32 width, Int32 height, Int32 depth = 32); // a bitmap of its own, black
    Int32 Init(BaseBitmap* bitmap);                          // draws into the caller's bitmap

    void BeginDraw();
    void EndDraw();
    BaseBitmap* GetBitmap() const; // owned by the clip map, or the caller's own
    Int32 GetBw() const;
    Int32 GetBh() const;

    // Mode 0 replaces what is there, whatever the colour's alpha; mode 1 blends by alpha and opacity (0 to 255).
    void SetDrawMode(Int32 mode, Int32 opacity = 255);
    void SetColor(Int32 red, Int32 green, Int32 blue, Int32 alpha = 255);

    // Both corners are part of the shape.
    void FillRect(Int32 x1, Int32 y1, Int32 x2, Int32 y2);
    void Rect(Int32 x1, Int32 y1, Int32 x2, Int32 y2);
    void Line(Int32 x1, Int32 y1, Int32 x2, Int32 y2);
    void SetPixel(Int32 x, Int32 y, Int32 red, Int32 green, Int32 blue, Int32 alpha);

    static Bool GetDefaultFont(BaseContainer& font);
    Bool SetFont(const BaseContainer* font, Float size); // size in pixels
    void TextAt(Int32 x, Int32 y, const String& text);   // x, y: top left corner
    Int32 GetTextWidth(const String& text) const;
    Int32 GetTextHeight() const;

private:
    GeClipMap();
    ~GeClipMap();
    std::unique_ptr<struct ClipMapData> data;
};
