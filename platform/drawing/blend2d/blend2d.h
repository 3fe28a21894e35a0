// The part of Blend2D's public interface that the module draws with, over Cairo and FreeType. Where Blend2D itself is
// installed, the build takes that instead.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

// ---- Results and options

using BLResult = std::uint32_t;

// The errors start at 0x00010000 and rise by one, so BL_ERROR_NO_ENTRY is 0x00010004. Compare
// against BL_SUCCESS rather than a particular error where just failure matters.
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
// Source-over blends by alpha, while source-copy replaces the target's pixels, alpha included; a
// transparent fill therefore erases with the second and does nothing with the first.
enum BLCompOp : std::uint32_t { BL_COMP_OP_SRC_OVER = 0, BL_COMP_OP_SRC_COPY = 1 };
enum BLStrokeCapPosition : std::uint32_t { BL_STROKE_CAP_POSITION_START = 0, BL_STROKE_CAP_POSITION_END = 1 };
enum BLStrokeCap : std::uint32_t {
    BL_STROKE_CAP_BUTT = 0,
    BL_STROKE_CAP_SQUARE = 1,
    BL_STROKE_CAP_ROUND = 2,
    BL_STROKE_CAP_TRIANGLE = 4,
};
// The values jump from 0 to 3, so they can't index a table of three entries.
enum BLStrokeJoin : std::uint32_t {
    BL_STROKE_JOIN_MITER_CLIP = 0,
    BL_STROKE_JOIN_BEVEL = 3,
    BL_STROKE_JOIN_ROUND = 4,
};
enum BLFormatFlags : std::uint32_t {
    BL_FORMAT_FLAG_RGB = 0x1,
    BL_FORMAT_FLAG_ALPHA = 0x2,
    BL_FORMAT_FLAG_RGBA = 0x3,
    // Colour components are already multiplied by alpha: half-transparent white is stored as about
    // 128 in each component, not 255.
    BL_FORMAT_FLAG_PREMULTIPLIED = 0x100,
    BL_FORMAT_FLAG_BYTE_ALIGNED = 0x1000,
};

// ---- Geometry and colours

// As in Blend2D, shapes hold noise until they are given values.
struct BLPointI {
    int x, y;
};
struct BLSizeI {
    int w, h;
};
struct BLRectI {
    int x, y, w, h;
};
struct BLPoint {
    BLPoint() = default;
    // Not explicit, so an integer point can be passed wherever a BLPoint is expected, as in
    // `blit_image`. The conversion is exact, as a double holds every 32-bit integer.
    constexpr BLPoint(const BLPointI& p) : x(p.x), y(p.y) {}
    constexpr BLPoint(double x, double y) : x(x), y(y) {}
    double x, y;
};
struct BLBox {
    // Defaulted rather than written out, so that `BLBox b{}` still zeroes the members while `BLBox
    // b;` costs nothing and sets nothing.
    BLBox() = default;
    constexpr BLBox(double x0, double y0, double x1, double y1) : x0(x0), y0(y0), x1(x1), y1(y1) {}
    double x0, y0, x1, y1;
};
struct BLRect {
    BLRect() = default;
    // Lets whole-pixel rectangles go straight to `fill_rect` or `clip_to_rect`.
    constexpr BLRect(const BLRectI& r) : x(r.x), y(r.y), w(r.w), h(r.h) {}
    constexpr BLRect(double x, double y, double w, double h) : x(x), y(y), w(w), h(h) {}
    double x, y, w, h;
};
struct BLLine {
    double x0, y0, x1, y1;
};
struct BLTriangle {
    double x0, y0, x1, y1, x2, y2;
};
struct BLCircle {
    double cx, cy, r;
};
// Angles are in radians and `sweep` is relative to `start`: a full ellipse has a sweep of 2pi
// wherever it starts.
struct BLArc {
    double cx, cy, rx, ry, start, sweep;
};
struct BLRoundRect {
    BLRoundRect() = default;
    // Delegates with the one radius for both axes, so the corners are circular until a transform
    // stretches them.
    constexpr BLRoundRect(double x, double y, double w, double h, double r) : BLRoundRect(x, y, w, h, r, r) {}
    constexpr BLRoundRect(double x, double y, double w, double h, double rx, double ry)
        : x(x), y(y), w(w), h(h), rx(rx), ry(ry) {}
    double x, y, w, h, rx, ry;
};

// Unlike the shapes above, colours do start at zero, which is transparent black.
struct BLRgba {
    BLRgba() = default;
    BLRgba(float r, float g, float b, float a = 1.0f) : r(r), g(g), b(b), a(a) {}
    float r = 0, g = 0, b = 0, a = 0;
};
struct BLRgba32 {
    BLRgba32() = default;
    explicit BLRgba32(std::uint32_t argb) : value(argb) {}
    // Each component is shifted into its byte unmasked and must not exceed 255: (16, 32, 48, 255)
    // gives 0xFF102030.
    BLRgba32(std::uint32_t r, std::uint32_t g, std::uint32_t b, std::uint32_t a = 0xFF)
        : value(a << 24 | r << 16 | g << 8 | b) {}
    std::uint32_t a() const { return value >> 24; }
    std::uint32_t r() const { return value >> 16 & 0xFF; }
    std::uint32_t g() const { return value >> 8 & 0xFF; }
    std::uint32_t b() const { return value & 0xFF; }
    std::uint32_t value = 0;
};

// ---- Images

struct BLImageData {
    void* pixel_data = nullptr;
    std::intptr_t stride = 0;
    // Has no initial value of its own, unlike its neighbours: in a plain local BLImageData, read
    // it only after a call has filled it. `BLImageData data{}` zeroes it.
    BLSizeI size;
    std::uint32_t format = BL_FORMAT_NONE;
    std::uint32_t flags = 0;
};

// Copies share their pixels until one of them is written to.
class BLImage {
public:
    BLImage() = default;
    BLImage(int w, int h, BLFormat format) { create(w, h, format); }

    BLResult create(int w, int h, BLFormat format);
    // The pixels stay the caller's and must outlive the image.
    BLResult create_from_data(int w, int h, BLFormat format, void* pixels, std::intptr_t stride);
    BLResult read_from_file(const char* fileName);
    BLResult write_to_file(const char* fileName) const;
    // For reading. The pixels may be shared with other copies, so use `make_mutable` before
    // changing them.
    BLResult get_data(BLImageData* out) const;
    BLResult make_mutable(BLImageData* out);
    BLResult reset();

    bool is_empty() const { return !impl; }
    int width() const;
    int height() const;
    // Built from two separate queries on each call, so keep the result when looping over pixels.
    BLSizeI size() const { return {width(), height()}; }
    BLFormat format() const;

private:
    friend class BLContext;
    struct Impl;
    // A null pointer is what `is_empty` reports. BLContext is a friend so that it can reach the
    // pixels behind it.
    std::shared_ptr<Impl> impl;
};

// Layout of a pixel: size and position of each component in bits.
struct BLFormatInfo {
    std::uint32_t depth = 0;
    std::uint32_t flags = 0;
    std::uint8_t r_size = 0, g_size = 0, b_size = 0, a_size = 0;
    // Bit positions within the pixel value, counted from the lowest bit: an 8-bit component with
    // shift 16 is read as `pixel >> 16 & 0xFF`.
    std::uint8_t r_shift = 0, g_shift = 0, b_shift = 0, a_shift = 0;
    BLResult query(BLFormat format);
};

// Converts between 32-bit layouts with 8-bit components.
class BLPixelConverter {
public:
    BLResult create(const BLFormatInfo& target, const BLFormatInfo& source);
    // Strides are in bytes and separate for each side, so a tightly packed source can fill a
    // padded target. Being const, it lets one converter serve many rectangles of the same layouts.
    BLResult convert_rect(void* target, std::intptr_t targetStride, const void* source, std::intptr_t sourceStride,
                          std::uint32_t w, std::uint32_t h) const;

private:
    BLFormatInfo to, from;
};

// ---- Paths

class BLPath {
public:
    BLPath();
    BLPath(const BLPath& other);
    // Takes over the other path's data instead of duplicating it; noexcept lets a std::vector move
    // paths when it grows.
    BLPath(BLPath&&) noexcept;
    BLPath& operator=(const BLPath& other);
    BLPath& operator=(BLPath&&) noexcept;
    ~BLPath();

    BLResult move_to(double x, double y);
    BLResult line_to(double x, double y);
    BLResult quad_to(double x1, double y1, double x2, double y2);
    // Two control points, then the end point; the start is wherever the previous segment ended.
    BLResult cubic_to(double x1, double y1, double x2, double y2, double x3, double y3);
    BLResult close();
    BLResult clear();
    BLResult reset() { return clear(); }
    bool is_empty() const;

private:
    friend class BLContext;
    struct Impl;
    std::unique_ptr<Impl> impl;
};

// ---- Text

struct BLFontMetrics {
    float size = 0, ascent = 0, v_ascent = 0, descent = 0, v_descent = 0, line_gap = 0, x_height = 0, cap_height = 0;
};
struct BLTextMetrics {
    // Like the shapes they are made of, these members hold noise in a plain local until
    // `get_text_metrics` fills them.
    BLPoint advance, leading_bearing, trailing_bearing;
    BLBox bounding_box;
};

class BLFontFace {
public:
    BLResult create_from_file(const char* fileName);
    BLResult reset();
    bool is_empty() const { return !impl; }

private:
    friend class BLFont;
    friend class BLContext;
    struct Impl;
    // Copies of a face share one set of data, so many fonts of different sizes can be made from
    // one loaded file.
    std::shared_ptr<Impl> impl;
};

class BLGlyphBuffer {
public:
    BLGlyphBuffer();
    ~BLGlyphBuffer();
    // The unique_ptr already rules out copying; deleting it here makes that explicit and also
    // suppresses the implicit moves, so pass buffers by reference.
    BLGlyphBuffer(const BLGlyphBuffer&) = delete;
    BLGlyphBuffer& operator=(const BLGlyphBuffer&) = delete;

    // Pass the length in bytes when the text isn't zero-terminated. One accented letter can take
    // two bytes, so a character count would cut the text short.
    BLResult set_utf8_text(const char* text, std::size_t size = SIZE_MAX);
    BLResult clear();
    std::size_t size() const;

private:
    friend class BLFont;
    struct Impl;
    std::unique_ptr<Impl> impl;
};

class BLFont {
public:
    BLResult create_from_face(const BLFontFace& face, float size);
    BLResult reset();
    bool is_empty() const { return face.is_empty(); }
    // Read from the stored metrics, so it is 0 until the font has been created.
    float size() const { return fontMetrics.size; }
    const BLFontMetrics& metrics() const { return fontMetrics; }
    BLResult shape(BLGlyphBuffer& buffer) const;
    // Takes the buffer as non-const, so don't assume that it still holds the text as it was set.
    BLResult get_text_metrics(BLGlyphBuffer& buffer, BLTextMetrics& out) const;

private:
    friend class BLContext;
    BLFontFace face;
    BLFontMetrics fontMetrics;
};

// ---- The rendering context

// Copies draw into the same image with the same state.
class BLContext {
public:
    BLContext() = default;
    explicit BLContext(BLImage& target) { begin(target); }

    BLResult begin(BLImage& target);
    BLResult end();
    BLResult reset() { return end(); }
    // Tells just whether an implementation is attached, not whether earlier drawing calls
    // succeeded; those report through their own results.
    bool is_valid() const { return impl != nullptr; }
    explicit operator bool() const { return is_valid(); }

    BLResult save();
    BLResult restore();
    BLResult translate(double x, double y);
    BLResult scale(double xy) { return scale(xy, xy); }
    BLResult scale(double x, double y);
    BLResult rotate(double angle);
    // Turns about the point (x, y) instead of the origin, which spares the caller a translation
    // there and back.
    BLResult rotate(double angle, double x, double y);
    // Narrows the current clip and can't widen it: 0 to 100 followed by 50 to 200 leaves 50 to 100
    // along that axis. `restore_clipping` returns to the clip of the last save.
    BLResult clip_to_rect(const BLRect& rect);
    BLResult clip_to_rect(double x, double y, double w, double h) { return clip_to_rect(BLRect{x, y, w, h}); }
    BLResult restore_clipping();

    BLResult set_comp_op(BLCompOp op);
    BLResult set_global_alpha(double alpha);
    BLResult set_fill_alpha(double alpha);
    BLResult set_stroke_alpha(double alpha);
    // An integer matches neither overload, as BLRgba32's constructor from one is explicit. Name
    // the colour type, because a bare {255, 128, 0} would fit both and be ambiguous.
    BLResult set_fill_style(const BLRgba& color);
    BLResult set_fill_style(const BLRgba32& color);
    BLResult set_stroke_style(const BLRgba& color);
    BLResult set_stroke_style(const BLRgba32& color);
    BLResult set_stroke_width(double width);
    BLResult set_stroke_join(BLStrokeJoin join);
    BLResult set_stroke_cap(BLStrokeCapPosition position, BLStrokeCap cap);
    // Sets both ends at once; the two calls below change one end and leave the other.
    BLResult set_stroke_caps(BLStrokeCap cap);
    BLResult set_stroke_start_cap(BLStrokeCap cap) { return set_stroke_cap(BL_STROKE_CAP_POSITION_START, cap); }
    BLResult set_stroke_end_cap(BLStrokeCap cap) { return set_stroke_cap(BL_STROKE_CAP_POSITION_END, cap); }

    BLResult clear_all();
    BLResult fill_all();
    BLResult fill_rect(const BLRect& rect);
    BLResult fill_rect(double x, double y, double w, double h) { return fill_rect(BLRect{x, y, w, h}); }
    BLResult fill_round_rect(const BLRoundRect& rect);
    BLResult fill_round_rect(double x, double y, double w, double h, double r) {
        return fill_round_rect({x, y, w, h, r});
    }
    BLResult fill_circle(const BLCircle& circle);
    BLResult fill_circle(double cx, double cy, double r) { return fill_circle({cx, cy, r}); }
    // Fills the wedge including the centre, whereas `stroke_arc` draws the curve alone from the
    // same BLArc.
    BLResult fill_pie(const BLArc& arc);
    BLResult fill_triangle(const BLTriangle& triangle);
    BLResult fill_path(const BLPath& path);
    BLResult fill_utf8_text(const BLPoint& baseline, const BLFont& font, const char* text, std::size_t size = SIZE_MAX);
    // An exact match for integer points, though BLPoint would also accept them by conversion.
    BLResult fill_utf8_text(const BLPointI& baseline, const BLFont& font, const char* text,
                            std::size_t size = SIZE_MAX);

    BLResult stroke_rect(const BLRect& rect);
    BLResult stroke_rect(double x, double y, double w, double h) { return stroke_rect(BLRect{x, y, w, h}); }
    BLResult stroke_round_rect(const BLRoundRect& rect);
    BLResult stroke_round_rect(double x, double y, double w, double h, double r) {
        return stroke_round_rect({x, y, w, h, r});
    }
    BLResult stroke_circle(const BLCircle& circle);
    BLResult stroke_circle(double cx, double cy, double r) { return stroke_circle({cx, cy, r}); }
    BLResult stroke_arc(const BLArc& arc);
    BLResult stroke_triangle(const BLTriangle& triangle);
    BLResult stroke_line(const BLLine& line) { return stroke_line(line.x0, line.y0, line.x1, line.y1); }
    BLResult stroke_line(const BLPoint& from, const BLPoint& to) { return stroke_line(from.x, from.y, to.x, to.y); }
    // The two overloads above unpack their arguments into this one, so a change to line drawing
    // belongs here.
    BLResult stroke_line(double x0, double y0, double x1, double y1);
    BLResult stroke_path(const BLPath& path);

    // Draws at the image's own size; the overloads with a rect stretch it to fit.
    BLResult blit_image(const BLPoint& position, const BLImage& image);
    BLResult blit_image(const BLRect& rect, const BLImage& image);
    BLResult blit_image(const BLRect& rect, const BLImage& image, const BLRectI& part);

private:
    struct Impl;
    // Copies share this, state included, so a transform or `save` made through one copy also
    // affects the others.
    std::shared_ptr<Impl> impl;
};
