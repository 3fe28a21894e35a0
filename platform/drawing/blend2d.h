// The part of Blend2D's public interface that the module draws with, over Cairo and FreeType. Where Blend2D itself is
// installed, the build takes that instead.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

// ---- Results and options

using BLResult = std::uint32_t;

// Success is 0, so a nonzero result is a failure. Just the first error has an explicit value and
// the others count up from it: BL_ERROR_INVALID_VALUE is 0x00010001 and
// BL_ERROR_FONT_NOT_INITIALIZED is 0x00010006. An entry put in the middle would renumber those
// after it.
enum BLResultCode : std::uint32_t {
    BL_SUCCESS = 0,
    BL_ERROR_OUT_OF_MEMORY = 0x00010000,
    BL_ERROR_INVALID_VALUE,
    BL_ERROR_INVALID_STATE,
    BL_ERROR_NOT_INITIALIZED,
    BL_ERROR_NO_ENTRY,
    BL_ERROR_INVALID_DATA,
    BL_ERROR_FONT_NOT_INITIALIZED,
};

enum BLFormat : std::uint32_t { BL_FORMAT_NONE = 0, BL_FORMAT_PRGB32 = 1, BL_FORMAT_XRGB32 = 2, BL_FORMAT_A8 = 3 };
enum BLCompOp : std::uint32_t { BL_COMP_OP_SRC_OVER = 0, BL_COMP_OP_SRC_COPY = 1 };
enum BLStrokeCapPosition : std::uint32_t { BL_STROKE_CAP_POSITION_START = 0, BL_STROKE_CAP_POSITION_END = 1 };
// The values skip 3, so they suit comparisons but not a table without gaps.
enum BLStrokeCap : std::uint32_t {
    BL_STROKE_CAP_BUTT = 0,
    BL_STROKE_CAP_SQUARE = 1,
    BL_STROKE_CAP_ROUND = 2,
    BL_STROKE_CAP_TRIANGLE = 4,
};
enum BLStrokeJoin : std::uint32_t {
    BL_STROKE_JOIN_MITER_CLIP = 0,
    BL_STROKE_JOIN_BEVEL = 3,
    BL_STROKE_JOIN_ROUND = 4,
};
enum BLFormatFlags : std::uint32_t {
    BL_FORMAT_FLAG_RGB = 0x1,
    BL_FORMAT_FLAG_ALPHA = 0x2,
    // Joins the two bits above: 0x1 | 0x2 = 0x3. Masking with it gives nonzero for either bit
    // alone, so a test for both must compare the masked value with 0x3.
    BL_FORMAT_FLAG_RGBA = 0x3,
    BL_FORMAT_FLAG_PREMULTIPLIED = 0x100,
    BL_FORMAT_FLAG_BYTE_ALIGNED = 0x1000,
};

// ---- Geometry and colours

struct BLPoint {
    double x = 0, y = 0;
};
struct BLPointI {
    int x = 0, y = 0;
};
struct BLSizeI {
    int w = 0, h = 0;
};
// Holds two corners where BLRect holds an origin and a size: the box {10, 10, 30, 15} covers the
// same area as the rect {10, 10, 20, 5}.
struct BLBox {
    double x0 = 0, y0 = 0, x1 = 0, y1 = 0;
};
struct BLRect {
    double x = 0, y = 0, w = 0, h = 0;
};
struct BLRectI {
    int x = 0, y = 0, w = 0, h = 0;
};
struct BLLine {
    double x0 = 0, y0 = 0, x1 = 0, y1 = 0;
};
struct BLTriangle {
    double x0 = 0, y0 = 0, x1 = 0, y1 = 0, x2 = 0, y2 = 0;
};
struct BLCircle {
    double cx = 0, cy = 0, r = 0;
};
// `sweep` is the extent counted from `start`, not the end angle, and both are in radians: a start
// of pi/2 with a sweep of pi ends at 3pi/2.
struct BLArc {
    double cx = 0, cy = 0, rx = 0, ry = 0, start = 0, sweep = 0;
};
struct BLRoundRect {
    BLRoundRect() = default;
    BLRoundRect(double x, double y, double w, double h, double r) : x(x), y(y), w(w), h(h), rx(r), ry(r) {}
    BLRoundRect(double x, double y, double w, double h, double rx, double ry)
        : x(x), y(y), w(w), h(h), rx(rx), ry(ry) {}
    double x = 0, y = 0, w = 0, h = 0, rx = 0, ry = 0;
};

struct BLRgba {
    BLRgba() = default;
    // Alpha is opaque when left out, while a default-constructed colour is all zero and thus fully
    // transparent.
    BLRgba(float r, float g, float b, float a = 1.0f) : r(r), g(g), b(b), a(a) {}
    float r = 0, g = 0, b = 0, a = 0;
};
struct BLRgba32 {
    BLRgba32() = default;
    // Explicit, so that a plain integer never turns into a colour unnoticed. The top byte is
    // alpha: 0x00FF8000 is a fully transparent orange, 0xFFFF8000 an opaque one.
    explicit BLRgba32(std::uint32_t argb) : value(argb) {}
    // Components must lie in 0 to 255, as they are not masked: 256 for `b` would set the lowest
    // bit of green. (255, 128, 0) with the default alpha packs to 0xFFFF8000.
    BLRgba32(std::uint32_t r, std::uint32_t g, std::uint32_t b, std::uint32_t a = 0xFF)
        : value(a << 24 | r << 16 | g << 8 | b) {}
    std::uint32_t a() const { return value >> 24; }
    // The shift binds tighter than `&`, so the byte is moved down first and then cut out:
    // 0xFFFF8000 >> 16 is 0xFFFF, and the mask leaves 0xFF.
    std::uint32_t r() const { return value >> 16 & 0xFF; }
    std::uint32_t g() const { return value >> 8 & 0xFF; }
    std::uint32_t b() const { return value & 0xFF; }
    std::uint32_t value = 0;
};

// ---- Images

struct BLImageData {
    void* pixelData = nullptr;
    // Distance in bytes from one row to the next. It is signed and may exceed width times pixel
    // size, so step rows by it and not by the width.
    std::intptr_t stride = 0;
    BLSizeI size;
    std::uint32_t format = BL_FORMAT_NONE;
    std::uint32_t flags = 0;
};

// Copies share their pixels until one of them is written to.
class BLImage {
public:
    BLImage() = default;
    // Drops the result of `create`; a caller that needs the error code must default-construct the
    // image and call `create` itself.
    BLImage(int w, int h, BLFormat format) { create(w, h, format); }

    BLResult create(int w, int h, BLFormat format);
    // The pixels stay the caller's and must outlive the image.
    BLResult createFromData(int w, int h, BLFormat format, void* pixels, std::intptr_t stride);
    BLResult readFromFile(const char* fileName);
    BLResult writeToFile(const char* fileName) const;
    BLResult getData(BLImageData* out) const;
    // The way to get pixels for writing. Writing through the pointer from `getData` instead would
    // bypass the separation of copies, and images sharing the pixels would change too.
    BLResult makeMutable(BLImageData* out);
    BLResult reset();

    bool empty() const { return !impl; }
    int width() const;
    int height() const;
    BLSizeI size() const { return {width(), height()}; }
    BLFormat format() const;

private:
    friend class BLContext;
    struct Impl;
    // Copying the image copies just this pointer. A shared_ptr can be destroyed where Impl is
    // incomplete, which is why no destructor is declared here, unlike in BLPath.
    std::shared_ptr<Impl> impl;
};

// Layout of a pixel: size and position of each component in bits.
struct BLFormatInfo {
    std::uint32_t depth = 0;
    std::uint32_t flags = 0;
    std::uint8_t rSize = 0, gSize = 0, bSize = 0, aSize = 0;
    // For a pixel packed as in BLRgba32, the shifts are 16, 8, 0 and 24 for r, g, b and a, with
    // each size 8.
    std::uint8_t rShift = 0, gShift = 0, bShift = 0, aShift = 0;
    BLResult query(BLFormat format);
};

// Converts between 32-bit layouts with 8-bit components.
class BLPixelConverter {
public:
    // Must succeed before `convertRect`, which works from the two layouts kept here. The target
    // comes first in both calls; swapping them would convert the wrong way.
    BLResult create(const BLFormatInfo& target, const BLFormatInfo& source);
    BLResult convertRect(void* target, std::intptr_t targetStride, const void* source, std::intptr_t sourceStride,
                         std::uint32_t w, std::uint32_t h) const;

private:
    BLFormatInfo to, from;
};

// ---- Paths

class BLPath {
public:
    BLPath();
    // Written by hand because a unique_ptr can't be copied. The destructor and moves are also
    // defined elsewhere, since destroying `impl` needs the complete Impl.
    BLPath(const BLPath& other);
    BLPath(BLPath&&) noexcept;
    BLPath& operator=(const BLPath& other);
    BLPath& operator=(BLPath&&) noexcept;
    ~BLPath();

    BLResult moveTo(double x, double y);
    BLResult lineTo(double x, double y);
    // The curve starts at the current point; the first pair is the control point and the last pair
    // the end.
    BLResult quadTo(double x1, double y1, double x2, double y2);
    BLResult cubicTo(double x1, double y1, double x2, double y2, double x3, double y3);
    BLResult close();
    BLResult clear();
    BLResult reset() { return clear(); }
    bool empty() const;

private:
    friend class BLContext;
    struct Impl;
    std::unique_ptr<Impl> impl;
};

// ---- Text

struct BLFontMetrics {
    float size = 0, ascent = 0, vAscent = 0, descent = 0, vDescent = 0, lineGap = 0, xHeight = 0, capHeight = 0;
};
struct BLTextMetrics {
    // `advance` is how far the pen moves, which need not equal the width of the ink.
    BLPoint advance, leadingBearing, trailingBearing;
    BLBox boundingBox;
};

class BLFontFace {
public:
    BLResult createFromFile(const char* fileName);
    BLResult reset();
    bool empty() const { return !impl; }

private:
    friend class BLFont;
    friend class BLContext;
    struct Impl;
    std::shared_ptr<Impl> impl;
};

class BLGlyphBuffer {
public:
    // A buffer goes through `setUtf8Text`, then `BLFont::shape`, which works on it in place; hence
    // the non-const reference there.
    BLGlyphBuffer();
    ~BLGlyphBuffer();
    BLGlyphBuffer(const BLGlyphBuffer&) = delete;
    BLGlyphBuffer& operator=(const BLGlyphBuffer&) = delete;

    // `size` counts bytes, not characters; SIZE_MAX means that the text ends at its terminating
    // zero.
    BLResult setUtf8Text(const char* text, std::size_t size = SIZE_MAX);
    BLResult clear();
    std::size_t size() const;

private:
    friend class BLFont;
    struct Impl;
    std::unique_ptr<Impl> impl;
};

class BLFont {
public:
    BLResult createFromFace(const BLFontFace& face, float size);
    BLResult reset();
    bool empty() const { return face.empty(); }
    float size() const { return fontMetrics.size; }
    const BLFontMetrics& metrics() const { return fontMetrics; }
    BLResult shape(BLGlyphBuffer& buffer) const;
    BLResult getTextMetrics(BLGlyphBuffer& buffer, BLTextMetrics& out) const;

private:
    friend class BLContext;
    // The font's own copy shares the face's data, so the font stays usable after the caller resets
    // its face.
    BLFontFace face;
    BLFontMetrics fontMetrics;
};

// ---- The rendering context

// Copies draw into the same image with the same state.
class BLContext {
public:
    BLContext() = default;
    // A constructor can't return the result of `begin`, so check `isValid` before drawing.
    explicit BLContext(BLImage& target) { begin(target); }

    BLResult begin(BLImage& target);
    BLResult end();
    BLResult reset() { return end(); }
    bool isValid() const { return impl != nullptr; }
    explicit operator bool() const { return isValid(); }

    // Saves nest: each needs its own `restore`, or later drawing inherits the transform, clip and
    // styles set in between.
    BLResult save();
    BLResult restore();
    BLResult translate(double x, double y);
    BLResult scale(double xy) { return scale(xy, xy); }
    // Transforms apply to the coordinates given afterwards: after translate(10, 0) and scale(2,
    // 2), x = 5 lands at 2 * 5 + 10 = 20. In the opposite order it would land at 30.
    BLResult scale(double x, double y);
    BLResult rotate(double angle);
    BLResult rotate(double angle, double x, double y);
    BLResult clipToRect(const BLRect& rect);
    BLResult clipToRect(double x, double y, double w, double h) { return clipToRect(BLRect{x, y, w, h}); }
    BLResult restoreClipping();

    BLResult setCompOp(BLCompOp op);
    // Multiplies with the fill or stroke alpha and the colour's own: 0.5 global and 0.5 fill alpha
    // draw an opaque colour at 0.25.
    BLResult setGlobalAlpha(double alpha);
    BLResult setFillAlpha(double alpha);
    BLResult setStrokeAlpha(double alpha);
    BLResult setFillStyle(const BLRgba& color);
    BLResult setFillStyle(const BLRgba32& color);
    BLResult setStrokeStyle(const BLRgba& color);
    BLResult setStrokeStyle(const BLRgba32& color);
    BLResult setStrokeWidth(double width);
    BLResult setStrokeJoin(BLStrokeJoin join);
    BLResult setStrokeCap(BLStrokeCapPosition position, BLStrokeCap cap);
    BLResult setStrokeCaps(BLStrokeCap cap);
    BLResult setStrokeStartCap(BLStrokeCap cap) { return setStrokeCap(BL_STROKE_CAP_POSITION_START, cap); }
    BLResult setStrokeEndCap(BLStrokeCap cap) { return setStrokeCap(BL_STROKE_CAP_POSITION_END, cap); }

    BLResult clearAll();
    BLResult fillAll();
    BLResult fillRect(const BLRect& rect);
    BLResult fillRect(double x, double y, double w, double h) { return fillRect(BLRect{x, y, w, h}); }
    BLResult fillRoundRect(const BLRoundRect& rect);
    BLResult fillRoundRect(double x, double y, double w, double h, double r) { return fillRoundRect({x, y, w, h, r}); }
    BLResult fillCircle(const BLCircle& circle);
    BLResult fillCircle(double cx, double cy, double r) { return fillCircle({cx, cy, r}); }
    BLResult fillPie(const BLArc& arc);
    BLResult fillTriangle(const BLTriangle& triangle);
    BLResult fillPath(const BLPath& path);
    // The point is on the baseline, not at the top of the text: for a top edge at 10 and an ascent
    // of 12, pass y = 22.
    BLResult fillUtf8Text(const BLPoint& baseline, const BLFont& font, const char* text, std::size_t size = SIZE_MAX);
    BLResult fillUtf8Text(const BLPointI& baseline, const BLFont& font, const char* text, std::size_t size = SIZE_MAX);

    // Strokes are centred on the outline. Without a transform, a width of 1 at x = 10 covers 9.5
    // to 10.5, so crisp lines need half-pixel coordinates.
    BLResult strokeRect(const BLRect& rect);
    BLResult strokeRect(double x, double y, double w, double h) { return strokeRect(BLRect{x, y, w, h}); }
    BLResult strokeRoundRect(const BLRoundRect& rect);
    BLResult strokeRoundRect(double x, double y, double w, double h, double r) {
        return strokeRoundRect({x, y, w, h, r});
    }
    BLResult strokeCircle(const BLCircle& circle);
    BLResult strokeCircle(double cx, double cy, double r) { return strokeCircle({cx, cy, r}); }
    BLResult strokeArc(const BLArc& arc);
    BLResult strokeTriangle(const BLTriangle& triangle);
    BLResult strokeLine(const BLLine& line) { return strokeLine(line.x0, line.y0, line.x1, line.y1); }
    BLResult strokeLine(const BLPoint& from, const BLPoint& to) { return strokeLine(from.x, from.y, to.x, to.y); }
    BLResult strokeLine(double x0, double y0, double x1, double y1);
    BLResult strokePath(const BLPath& path);

    BLResult blitImage(const BLPoint& position, const BLImage& image);
    BLResult blitImage(const BLRect& rect, const BLImage& image);
    // `part` is in the image's own pixels and `rect` in user coordinates; where their sizes
    // differ, the part is scaled.
    BLResult blitImage(const BLRect& rect, const BLImage& image, const BLRectI& part);

private:
    struct Impl;
    std::shared_ptr<Impl> impl;
};
