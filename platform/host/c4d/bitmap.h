// Images in memory. A bitmap without pixels (new, flushed, or after a failed load) takes every call and does nothing.
#pragma once

#include "c4d/filename.h"
#include "c4d/ids.h"

#include <memory>

class BaseContainer;
class GeData;

class ColorProfile {
public:
    static const ColorProfile* GetDefaultSRGB();
    static const ColorProfile* GetDefaultLinearRGB();

    String GetInfo(Int32 what) const; // 0: the profile's description

private:
    explicit ColorProfile(const char* description) : description(description) {}
    const char* description;
};

class BaseBitmap {
public:
    static BaseBitmap* Alloc();
    static void Free(BaseBitmap*& bitmap);

    // Black pixels and no alpha channel. 24 and 32 bits a pixel hold bytes, 96 and 128 floats.
    Int32 Init(Int32 width, Int32 height, Int32 depth = 24);
    Int32 Init(const Filename& file, Int32 frame = -1, Bool* isMovie = nullptr);
    void Flush();

    Int32 GetBw() const;
    Int32 GetBh() const;
    Int32 GetDepth() const; // bits a pixel

    // Components run from 0 to 255 at every depth. Outside the image reads are black and writes are lost.
    void GetPixel(Int32 x, Int32 y, Int32& red, Int32& green, Int32& blue) const;
    void SetPixel(Int32 x, Int32 y, Int32 red, Int32 green, Int32 blue);

    // A run of pixels in a buffer of the given `colorMode`, `step` bytes apart.
    void GetPixelCnt(Int32 x, Int32 y, Int32 count, void* buffer, Int32 step, Int32 mode) const;
    void SetPixelCnt(Int32 x, Int32 y, Int32 count, const void* buffer, Int32 step, Int32 mode, Int32 flags = 0);

    void Clear(Int32 red, Int32 green, Int32 blue);
    Bool CopyTo(BaseBitmap* destination) const;

    // The whole image into the whole destination, which keeps its size. Colours only.
    void ScaleIt(BaseBitmap* destination, Int32 intensity = 256, Bool sample = true, Bool nonProportional = true) const;
    // Source rectangle onto target rectangle, last pixels included.
    void ScaleBicubic(BaseBitmap* destination, Int32 sourceX1, Int32 sourceY1, Int32 sourceX2, Int32 sourceY2,
                      Int32 targetX1, Int32 targetY1, Int32 targetX2, Int32 targetY2) const;

    // Channels are bitmaps of one component; they belong to the image. The internal one counts as its first alpha.
    BaseBitmap* GetFirstAlpha() const;
    BaseBitmap* GetInternalChannel() const;
    BaseBitmap* AddChannel(Bool internal, Bool straight); // the internal channel that is there, or a new opaque one
    void RemoveChannel(BaseBitmap* channel);
    void GetAlphaPixel(const BaseBitmap* channel, Int32 x, Int32 y, Int32& value) const;
    void SetAlphaPixel(BaseBitmap* channel, Int32 x, Int32 y, Int32 value);

    Bool SetColorProfile(const ColorProfile* profile);
    const ColorProfile* GetColorProfile(Int32 which = 0) const;

    Int32 Save(const Filename& file, Int32 format, const BaseContainer* settings, Int32 flags) const;

    BaseBitmap(const BaseBitmap&) = delete;
    BaseBitmap& operator=(const BaseBitmap&) = delete;

protected:
    BaseBitmap();
    virtual ~BaseBitmap();

private:
    friend struct BitmapAccess;
    std::unique_ptr<struct BitmapData> data;
};

// A bitmap made of layers, each a bitmap itself. It owns them; the first one is the bitmap's own pixels and not part of
// a saved file unless its `layerSaved` is set. Modes with alpha give a layer an internal channel.
class MultipassBitmap : public BaseBitmap {
public:
    static MultipassBitmap* Alloc(Int32 width, Int32 height, Int32 mode);
    static void Free(MultipassBitmap*& bitmap);

    MultipassBitmap* AddLayer(Int32 mode);
    Int32 GetLayerCount() const;
    MultipassBitmap* GetLayerNum(Int32 index) const;

    // Values of `layerParam`.
    Bool SetParameter(Int32 id, const GeData& value);
    Bool GetParameter(Int32 id, GeData& value) const;

private:
    friend struct BitmapAccess;
    MultipassBitmap();
    ~MultipassBitmap() override;
    std::unique_ptr<struct MultipassLayer> layer;
};

void ShowBitmap(const BaseBitmap* bitmap); // a copy, in the picture viewer
Bool CopyToClipboard(const BaseBitmap* bitmap);
BaseBitmap* LoadIcon(const String& name, Float pixelRatio = 1.0); // from the plug-in's "res" folder; the caller owns it

// The picture that is open in the painting tools, none as a rule.
struct PaintTexture {
    Filename file;
    Int32 layerKind = 0; // 501: the active layer is a bitmap
    const BaseBitmap* layer = nullptr;
};
const PaintTexture* GetActivePaintTexture();
