/*
 * Draws shapes, strokes, text and images into an image through a Cairo context. The settings live
 * in State: setters merely write there, and setUp hands them to Cairo just before a path is
 * traced. Clips are the exception, since a change to them is replayed into Cairo at once by
 * applyClips. Text first tries to blend stored glyph masks straight into the pixels and falls back
 * to filling outlines. Calls that need a target work between begin, which creates Impl, and end,
 * which lets it go; otherwise they return BL_ERROR_NOT_INITIALIZED.
 */
#include "font.h"
#include "image.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

namespace {

// A clip keeps the matrix that was in force when it was set, so it can be replayed in the same
// place after the matrix has moved on.
struct Clip {
    cairo_matrix_t matrix;
    BLRect rect;
};

// What save copies and restore brings back. The clips are part of it, so a saved state carries its
// own list.
struct State {
    cairo_matrix_t matrix{1, 0, 0, 1, 0, 0};
    BLRgba fill{0, 0, 0, 1}, stroke{0, 0, 0, 1};
    double globalAlpha = 1, fillAlpha = 1, strokeAlpha = 1, strokeWidth = 1;
    BLStrokeCap startCap = BL_STROKE_CAP_BUTT, endCap = BL_STROKE_CAP_BUTT;
    BLStrokeJoin join = BL_STROKE_JOIN_MITER_CLIP;
    BLCompOp compOp = BL_COMP_OP_SRC_OVER;
    std::vector<Clip> clips;
};

BLRgba fromRgba32(const BLRgba32& c) {
    return {float(c.r()) / 255, float(c.g()) / 255, float(c.b()) / 255, float(c.a()) / 255};
}

void traceRect(cairo_t* cr, const BLRect& r) {
    cairo_rectangle(cr, r.x, r.y, r.w, r.h);
}

// Traces a unit circle under a matrix stretched to the two radii. If a current point exists, Cairo
// joins it to the start of the arc with a line; the pie and the round rectangle rely on that. A
// negative sweep needs the other Cairo call, because cairo_arc raises an end angle below the start
// by full turns: from 0 to -90 degrees it would go 270 degrees the other way.
void traceArc(cairo_t* cr, const BLArc& arc) {
    cairo_matrix_t matrix;
    cairo_get_matrix(cr, &matrix);
    cairo_translate(cr, arc.cx, arc.cy);
    cairo_scale(cr, arc.rx, arc.ry);
    (arc.sweep < 0 ? cairo_arc_negative : cairo_arc)(cr, 0, 0, 1, arc.start, arc.start + arc.sweep);
    // The points already traced keep their place. The matrix must be back before a stroke, or the
    // pen would be stretched with the radii.
    cairo_set_matrix(cr, &matrix);
}

void traceRoundRect(cairo_t* cr, const BLRoundRect& r) {
    // Radii are cut to half a side so that opposite corners don't overlap: a width of 10 with rx 8
    // gives 5.
    const double rx = std::min(std::abs(r.rx), r.w / 2), ry = std::min(std::abs(r.ry), r.h / 2);
    // Written as a negation so that a radius that is not a number also ends up as a plain
    // rectangle.
    if (!(rx > 0 && ry > 0)) return traceRect(cr, {r.x, r.y, r.w, r.h});
    constexpr double quarter = std::numbers::pi / 2;
    // Without a fresh sub-path a line would run from an earlier current point to the first corner.
    cairo_new_sub_path(cr);
    // The corners go top right, bottom right, bottom left, top left. Cairo adds the straight sides
    // between them, so the order matters.
    traceArc(cr, {r.x + r.w - rx, r.y + ry, rx, ry, -quarter, quarter});
    traceArc(cr, {r.x + r.w - rx, r.y + r.h - ry, rx, ry, 0, quarter});
    traceArc(cr, {r.x + rx, r.y + r.h - ry, rx, ry, quarter, quarter});
    traceArc(cr, {r.x + rx, r.y + ry, rx, ry, 2 * quarter, quarter});
    cairo_close_path(cr);
}

void traceTriangle(cairo_t* cr, const BLTriangle& t) {
    cairo_move_to(cr, t.x0, t.y0);
    cairo_line_to(cr, t.x1, t.y1);
    cairo_line_to(cr, t.x2, t.y2);
    cairo_close_path(cr);
}

// The end of a line, drawn as a shape of its own: Cairo knows one cap for both ends, and no pointed one.
void traceCap(cairo_t* cr, BLStrokeCap cap, BLPoint end, double angle, double halfWidth) {
    // The angle points out of the line, and (ux, uy) is half the width in that direction. With
    // angle 0 and half width 2 the cap starts at (x, y + 2), a triangle has its tip at (x + 2, y),
    // and the shape ends at (x, y - 2).
    const double ux = std::cos(angle) * halfWidth, uy = std::sin(angle) * halfWidth;
    if (cap == BL_STROKE_CAP_BUTT) return;
    cairo_move_to(cr, end.x - uy, end.y + ux);
    if (cap == BL_STROKE_CAP_ROUND) {
        // Running backwards from +90 to -90 degrees passes through the angle itself, so the half
        // circle bulges away from the line.
        cairo_arc_negative(cr, end.x, end.y, halfWidth, angle + std::numbers::pi / 2, angle - std::numbers::pi / 2);
    } else if (cap == BL_STROKE_CAP_TRIANGLE) {
        cairo_line_to(cr, end.x + ux, end.y + uy);
        cairo_line_to(cr, end.x + uy, end.y - ux);
    } else {
        // Any cap other than butt, round or triangle comes out square, longer by half the width.
        cairo_line_to(cr, end.x - uy + ux, end.y + ux + uy);
        cairo_line_to(cr, end.x + uy + ux, end.y - ux + uy);
        cairo_line_to(cr, end.x + uy, end.y - ux);
    }
    cairo_close_path(cr);
}

} // namespace

// Everything that exists between begin and end. It shares ownership of the image, so the surface
// outlives the Cairo context that draws on it.
struct BLContext::Impl {
    explicit Impl(std::shared_ptr<BLImage::Impl> image) : target(std::move(image)), cr(cairo_create(target->surface)) {}
    ~Impl() {
        // The context goes first, then the flush brings pending drawing into the pixels for
        // whoever reads them directly.
        cairo_destroy(cr);
        cairo_surface_flush(target->surface);
    }
    Impl(const Impl&) = delete;
    Impl& operator=(const Impl&) = delete;

    // Cairo can narrow a clip but not widen it, so the list is replayed from nothing and the
    // rectangles intersect. Cairo's matrix is left at that of the last clip; setUp sets the right
    // one before the next shape.
    void applyClips() {
        cairo_reset_clip(cr);
        for (const Clip& clip : state.clips) {
            cairo_set_matrix(cr, &clip.matrix);
            traceRect(cr, clip.rect);
            cairo_clip(cr);
        }
    }

    // Drops any leftover path, then sets matrix, operator and colour. It must run before tracing,
    // since points pass through the matrix as they are added. The alphas multiply: a colour of 0.8
    // with 0.5 for the fill and 0.5 overall is drawn at 0.2.
    void setUp(const BLRgba& color, double alpha) {
        cairo_new_path(cr);
        cairo_set_matrix(cr, &state.matrix);
        // Every operator except SRC_COPY is drawn as source over.
        cairo_set_operator(cr, state.compOp == BL_COMP_OP_SRC_COPY ? CAIRO_OPERATOR_SOURCE : CAIRO_OPERATOR_OVER);
        cairo_set_source_rgba(cr, color.r, color.g, color.b, color.a * alpha * state.globalAlpha);
    }

    // The callable only adds to the path; cairo_fill then uses the path up, so nothing is left for
    // the next shape.
    BLResult fill(auto&& trace) {
        setUp(state.fill, state.fillAlpha);
        trace(cr);
        cairo_fill(cr);
        return BL_SUCCESS;
    }

    BLResult stroke(auto&& trace) {
        setUp(state.stroke, state.strokeAlpha);
        // Paths with two different caps, or with triangles, get butt ends here. Straight lines
        // don't come this way: stroke_line builds their caps itself.
        const bool sameCap = state.startCap == state.endCap && state.startCap != BL_STROKE_CAP_TRIANGLE;
        cairo_set_line_cap(cr, !sameCap || state.startCap == BL_STROKE_CAP_BUTT ? CAIRO_LINE_CAP_BUTT
                               : state.startCap == BL_STROKE_CAP_ROUND          ? CAIRO_LINE_CAP_ROUND
                                                                                : CAIRO_LINE_CAP_SQUARE);
        cairo_set_line_join(cr, state.join == BL_STROKE_JOIN_ROUND   ? CAIRO_LINE_JOIN_ROUND
                                : state.join == BL_STROKE_JOIN_BEVEL ? CAIRO_LINE_JOIN_BEVEL
                                                                     : CAIRO_LINE_JOIN_MITER);
        // The width is in user units and is scaled by the matrix in force at cairo_stroke.
        cairo_set_line_width(cr, state.strokeWidth);
        trace(cr);
        cairo_stroke(cr);
        return BL_SUCCESS;
    }

    // Level text of ordinary size, put together from stored masks. False: it needs its outlines.
    bool fillStoredGlyphs(const BLPoint& baseline, const BLFont& font, const std::u32string& text);

    // Must stay declared before cr, as members are initialised in this order and cr is created
    // from the target's surface.
    std::shared_ptr<BLImage::Impl> target;
    cairo_t* cr;
    State state;
    std::vector<State> saved;
};

namespace {

// Pixels of the image, both ends included.
struct Pixels {
    // The area is empty when right is less than left.
    int left, top, right, bottom;
};

// The part that all clips leave untouched.
Pixels clearOfClips(const std::vector<Clip>& clips, int width, int height) {
    Pixels clear{0, 0, width - 1, height - 1};
    for (const Clip& clip : clips) {
        const cairo_matrix_t& m = clip.matrix;
        // A turned or mirrored clip has no simple pixel box here. The empty area makes glyphs with
        // ink fail the test, so the text takes the outline path.
        if (m.xy != 0 || m.yx != 0 || m.xx <= 0 || m.yy <= 0) return {0, 0, -1, -1};
        // Pixels that a clip covers partly are left out. A clip from 10.3 to 20.7 gives ceil 11
        // and floor 20 less 1, so pixels 11 to 19.
        clear.left = std::max(clear.left, int(std::ceil(m.xx * clip.rect.x + m.x0)));
        clear.top = std::max(clear.top, int(std::ceil(m.yy * clip.rect.y + m.y0)));
        clear.right = std::min(clear.right, int(std::floor(m.xx * (clip.rect.x + clip.rect.w) + m.x0)) - 1);
        clear.bottom = std::min(clear.bottom, int(std::floor(m.yy * (clip.rect.y + clip.rect.h) + m.y0)) - 1);
    }
    return clear;
}

// Product of two values from 0 to 255, divided by 255 and rounded, without a division. For 255 and
// 128: 32640 + 128 is 32768, adding its upper part 128 gives 32896, and the shift leaves 128.
std::uint32_t times(std::uint32_t a, std::uint32_t b) { // of 255
    const std::uint32_t product = a * b + 128;
    return (product + (product >> 8)) >> 8;
}

// Source over with premultiplied colour, lowest byte first. Black at coverage 128 over opaque
// white leaves 127 of the old pixel: the colours become 127 and the alpha 128 + 127 = 255. No
// component of the colour may exceed its alpha, or a sum could pass 255 and carry into the next
// byte.
void blend(std::uint32_t& pixel, const std::uint32_t (&color)[4], std::uint32_t coverage) {
    const std::uint32_t left = 255 - times(color[3], coverage);
    std::uint32_t result = 0;
    for (int i = 0; i < 4; ++i) result |= (times(color[i], coverage) + times(pixel >> 8 * i & 255, left)) << 8 * i;
    pixel = result;
}

} // namespace

// Works in two passes: first it places all glyphs, then it blends them. Each return of false comes
// before the first pixel is written, so the caller can draw the whole text again by outlines. The
// font must not be empty.
bool BLContext::Impl::fillStoredGlyphs(const BLPoint& baseline, const BLFont& font, const std::u32string& text) {
    constexpr double kLargest = 64; // pixels
    const cairo_matrix_t& m = state.matrix;
    // Size in pixels: a font of 14 under a scale of 2 needs masks of 28.
    const double size = font.size() * m.xx;
    if (m.xy != 0 || m.yx != 0 || m.xx != m.yy || !(size > 0 && size < kLargest) ||
        state.compOp != BL_COMP_OP_SRC_OVER || target->format != BL_FORMAT_PRGB32)
        return false;
    BLFontFace::Impl& face = *font.face.impl;
    constexpr int phases = BLFontFace::Impl::kPhases;
    const double scale = size / face.face->units_per_EM;
    const Pixels clear = clearOfClips(state.clips, cairo_image_surface_get_width(target->surface),
                                      cairo_image_surface_get_height(target->surface));
    struct Placed {
        const GlyphMask* mask;
        int x, y;
    };
    std::vector<Placed> placed;
    placed.reserve(text.size());
    // Held until the function returns, because `placed` points into the mask store and another
    // thread's limitMasks could empty it. Our own limitMasks call must come before the first mask
    // for the same reason.
    const std::lock_guard lock(face.masksInUse);
    face.limitMasks();
    // Places are rounded to quarter pixels: 10.3 becomes 41 quarters, which is pixel 10 and phase
    // 1. The floor in pixelOf keeps the phase from 0 to 3 left of zero too: -0.3 becomes -1
    // quarter, pixel -1 and phase 3.
    const auto y = std::lround((m.yy * baseline.y + m.y0) * phases);
    double along = m.xx * baseline.x + m.x0;
    const auto pixelOf = [](long quarters) { return int(std::floor(double(quarters) / phases)); };
    for (const char32_t character : text) {
        // Just the drawn place is rounded. `along` keeps its fraction, so errors don't add up over
        // a long text.
        const auto x = std::lround(along * phases);
        const GlyphMask& mask =
            face.mask(character, float(size), int(x - pixelOf(x) * phases), int(y - pixelOf(y) * phases));
        const Placed glyph{&mask, pixelOf(x) + mask.left, pixelOf(y) + mask.top};
        // A glyph without ink, such as a space, may lie anywhere; it still moves the text along.
        if (!mask.coverage.empty() &&
            (glyph.x < clear.left || glyph.y < clear.top || glyph.x + mask.width - 1 > clear.right ||
             glyph.y + mask.height - 1 > clear.bottom))
            return false; // cut by a clip or the image's edge
        placed.push_back(glyph);
        along += face.glyph(character).advance * scale;
    }

    const double alpha = std::clamp(state.fill.a * state.fillAlpha * state.globalAlpha, 0.0, 1.0);
    // Colours are premultiplied to match the pixels. Pure red at alpha 0.5 gives 128 for red and
    // 128 for alpha, the latter from component(1).
    const auto component = [&](double value) {
        return std::uint32_t(std::lround(std::clamp(value, 0.0, 1.0) * alpha * 255));
    };
    const std::uint32_t color[4] = {component(state.fill.b), component(state.fill.g), component(state.fill.r),
                                    component(1)};
    // Cairo requires a flush before its pixels are touched directly and a mark_dirty afterwards,
    // or it may work with outdated content.
    cairo_surface_flush(target->surface);
    unsigned char* pixels = cairo_image_surface_get_data(target->surface);
    const int stride = cairo_image_surface_get_stride(target->surface);
    for (const auto& [mask, left, top] : placed) {
        const std::uint8_t* coverage = mask->coverage.data();
        for (int row = 0; row < mask->height && coverage; ++row) {
            // The stride counts bytes while `left` counts whole pixels, so it is added after the
            // cast.
            auto* line = reinterpret_cast<std::uint32_t*>(pixels + std::size_t(top + row) * stride) + left;
            for (int column = 0; column < mask->width; ++column, ++coverage) {
                if (*coverage) blend(line[column], color, *coverage);
            }
        }
    }
    cairo_surface_mark_dirty(target->surface);
    return true;
}

BLResult BLContext::begin(BLImage& target) {
    BLImageData data;
    // On failure the context keeps whatever target it had. On success it starts with a fresh State
    // and nothing saved.
    if (const BLResult result = target.make_mutable(&data)) return result;
    impl = std::make_shared<Impl>(target.impl);
    return BL_SUCCESS;
}

BLResult BLContext::end() {
    impl.reset();
    return BL_SUCCESS;
}

// ---- State

#define LUMORA_NEEDS_TARGET                                                                                            \
    if (!impl) return BL_ERROR_NOT_INITIALIZED

BLResult BLContext::save() {
    LUMORA_NEEDS_TARGET;
    impl->saved.push_back(impl->state);
    return BL_SUCCESS;
}

BLResult BLContext::restore() {
    LUMORA_NEEDS_TARGET;
    // A restore without a matching save changes nothing.
    if (impl->saved.empty()) return BL_ERROR_INVALID_STATE;
    impl->state = std::move(impl->saved.back());
    impl->saved.pop_back();
    // The other settings are read at the next drawing call, but clips live in Cairo and must be
    // replayed.
    impl->applyClips();
    return BL_SUCCESS;
}

// Applies in the current coordinates, before what the matrix already does: after a scale of 2, a
// translation by 10 moves by 20 pixels.
BLResult BLContext::translate(double x, double y) {
    LUMORA_NEEDS_TARGET;
    cairo_matrix_translate(&impl->state.matrix, x, y);
    return BL_SUCCESS;
}

BLResult BLContext::scale(double x, double y) {
    LUMORA_NEEDS_TARGET;
    // A zero scale can't be inverted, and Cairo would put the whole context into an error state.
    if (x == 0 || y == 0) return BL_ERROR_INVALID_VALUE;
    cairo_matrix_scale(&impl->state.matrix, x, y);
    return BL_SUCCESS;
}

BLResult BLContext::rotate(double angle) {
    LUMORA_NEEDS_TARGET;
    cairo_matrix_rotate(&impl->state.matrix, angle);
    return BL_SUCCESS;
}

// Turns about (x, y), which stays in place. A quarter turn about (10, 0) takes (12, 0) to (2, 0),
// then (0, 2), then (10, 2). The last call reports a missing target for all three.
BLResult BLContext::rotate(double angle, double x, double y) {
    translate(x, y);
    rotate(angle);
    return translate(-x, -y);
}

// Narrows the clips already there; it does not replace them.
BLResult BLContext::clip_to_rect(const BLRect& rect) {
    LUMORA_NEEDS_TARGET;
    impl->state.clips.push_back({impl->state.matrix, rect});
    impl->applyClips();
    return BL_SUCCESS;
}

// Goes back to the clips of the latest save, or to none if nothing is saved. The saved state stays
// on the stack.
BLResult BLContext::restore_clipping() {
    LUMORA_NEEDS_TARGET;
    impl->state.clips = impl->saved.empty() ? std::vector<Clip>() : impl->saved.back().clips;
    impl->applyClips();
    return BL_SUCCESS;
}

// Like the setters below, this takes effect with the next drawing call and leaves Cairo alone.
BLResult BLContext::set_comp_op(BLCompOp op) {
    LUMORA_NEEDS_TARGET;
    impl->state.compOp = op;
    return BL_SUCCESS;
}
BLResult BLContext::set_global_alpha(double alpha) {
    LUMORA_NEEDS_TARGET;
    impl->state.globalAlpha = alpha;
    return BL_SUCCESS;
}
BLResult BLContext::set_fill_alpha(double alpha) {
    LUMORA_NEEDS_TARGET;
    impl->state.fillAlpha = alpha;
    return BL_SUCCESS;
}
BLResult BLContext::set_stroke_alpha(double alpha) {
    LUMORA_NEEDS_TARGET;
    impl->state.strokeAlpha = alpha;
    return BL_SUCCESS;
}
BLResult BLContext::set_fill_style(const BLRgba& color) {
    LUMORA_NEEDS_TARGET;
    impl->state.fill = color;
    return BL_SUCCESS;
}
BLResult BLContext::set_fill_style(const BLRgba32& color) {
    return set_fill_style(fromRgba32(color));
}
BLResult BLContext::set_stroke_style(const BLRgba& color) {
    LUMORA_NEEDS_TARGET;
    impl->state.stroke = color;
    return BL_SUCCESS;
}
BLResult BLContext::set_stroke_style(const BLRgba32& color) {
    return set_stroke_style(fromRgba32(color));
}
BLResult BLContext::set_stroke_width(double width) {
    LUMORA_NEEDS_TARGET;
    impl->state.strokeWidth = width;
    return BL_SUCCESS;
}
BLResult BLContext::set_stroke_join(BLStrokeJoin join) {
    LUMORA_NEEDS_TARGET;
    impl->state.join = join;
    return BL_SUCCESS;
}
BLResult BLContext::set_stroke_cap(BLStrokeCapPosition position, BLStrokeCap cap) {
    LUMORA_NEEDS_TARGET;
    (position == BL_STROKE_CAP_POSITION_START ? impl->state.startCap : impl->state.endCap) = cap;
    return BL_SUCCESS;
}
BLResult BLContext::set_stroke_caps(BLStrokeCap cap) {
    set_stroke_cap(BL_STROKE_CAP_POSITION_START, cap);
    return set_stroke_cap(BL_STROKE_CAP_POSITION_END, cap);
}

// ---- Filling

BLResult BLContext::clear_all() {
    // Ignores colour and matrix but stays within the clips. The CLEAR operator remains set in
    // Cairo until the next setUp replaces it.
    LUMORA_NEEDS_TARGET;
    cairo_set_operator(impl->cr, CAIRO_OPERATOR_CLEAR);
    cairo_paint(impl->cr);
    return BL_SUCCESS;
}
BLResult BLContext::fill_all() {
    LUMORA_NEEDS_TARGET;
    impl->setUp(impl->state.fill, impl->state.fillAlpha);
    cairo_paint(impl->cr);
    return BL_SUCCESS;
}
BLResult BLContext::fill_rect(const BLRect& rect) {
    LUMORA_NEEDS_TARGET;
    return impl->fill([&](cairo_t* cr) { traceRect(cr, rect); });
}
BLResult BLContext::fill_round_rect(const BLRoundRect& rect) {
    LUMORA_NEEDS_TARGET;
    return impl->fill([&](cairo_t* cr) { traceRoundRect(cr, rect); });
}
BLResult BLContext::fill_circle(const BLCircle& c) {
    LUMORA_NEEDS_TARGET;
    return impl->fill([&](cairo_t* cr) { cairo_arc(cr, c.cx, c.cy, c.r, 0, 2 * std::numbers::pi); });
}
BLResult BLContext::fill_pie(const BLArc& arc) {
    LUMORA_NEEDS_TARGET;
    return impl->fill([&](cairo_t* cr) {
        // Starting at the centre makes Cairo add the first straight edge; closing the path adds
        // the second.
        cairo_move_to(cr, arc.cx, arc.cy);
        traceArc(cr, arc);
        cairo_close_path(cr);
    });
}
BLResult BLContext::fill_triangle(const BLTriangle& triangle) {
    LUMORA_NEEDS_TARGET;
    return impl->fill([&](cairo_t* cr) { traceTriangle(cr, triangle); });
}
BLResult BLContext::fill_path(const BLPath& path) {
    LUMORA_NEEDS_TARGET;
    return impl->fill([&](cairo_t* cr) { path.impl->outline.trace(cr); });
}

BLResult BLContext::fill_utf8_text(const BLPoint& baseline, const BLFont& font, const char* text, std::size_t size) {
    LUMORA_NEEDS_TARGET;
    if (font.is_empty()) return BL_ERROR_FONT_NOT_INITIALIZED;
    const std::u32string characters = decodeUtf8(text, size);
    // The stored masks are a shortcut for plain cases. When they refuse, nothing has been drawn
    // yet.
    if (impl->fillStoredGlyphs(baseline, font, characters)) return BL_SUCCESS;
    BLFontFace::Impl& face = *font.face.impl;
    const double scale = double(font.size()) / face.face->units_per_EM;
    // All glyphs go into one path filled once, so overlapping see-through letters are not blended
    // twice. The vertical scale is negative because font outlines have y pointing up. With 2048
    // units per em and size 16, an advance of 1024 moves by 8.
    return impl->fill([&](cairo_t* cr) {
        BLPoint at = baseline;
        for (const char32_t character : characters) {
            const Glyph& glyph = face.glyph(character);
            glyph.outline.trace(cr, at, scale, -scale);
            at.x += glyph.advance * scale;
        }
    });
}

BLResult BLContext::fill_utf8_text(const BLPointI& baseline, const BLFont& font, const char* text, std::size_t size) {
    return fill_utf8_text(BLPoint(baseline.x, baseline.y), font, text, size);
}

// ---- Stroking

BLResult BLContext::stroke_rect(const BLRect& rect) {
    LUMORA_NEEDS_TARGET;
    return impl->stroke([&](cairo_t* cr) { traceRect(cr, rect); });
}
BLResult BLContext::stroke_round_rect(const BLRoundRect& rect) {
    LUMORA_NEEDS_TARGET;
    return impl->stroke([&](cairo_t* cr) { traceRoundRect(cr, rect); });
}
BLResult BLContext::stroke_circle(const BLCircle& c) {
    LUMORA_NEEDS_TARGET;
    return impl->stroke([&](cairo_t* cr) { cairo_arc(cr, c.cx, c.cy, c.r, 0, 2 * std::numbers::pi); });
}
BLResult BLContext::stroke_arc(const BLArc& arc) {
    LUMORA_NEEDS_TARGET;
    return impl->stroke([&](cairo_t* cr) { traceArc(cr, arc); });
}
BLResult BLContext::stroke_triangle(const BLTriangle& triangle) {
    LUMORA_NEEDS_TARGET;
    return impl->stroke([&](cairo_t* cr) { traceTriangle(cr, triangle); });
}
BLResult BLContext::stroke_path(const BLPath& path) {
    LUMORA_NEEDS_TARGET;
    // Curves as thin as the wires of a node editor: coarser pieces and shades are not seen, and take half the time.
    constexpr double kThin = 2, kCoarse = 0.3;
    const double tolerance = cairo_get_tolerance(impl->cr);
    // At a scale of 1 a width of 1.5 counts as thin; at a scale of 2 it is 3 pixels and is drawn
    // finely.
    const bool isThin = impl->state.strokeWidth * std::abs(impl->state.matrix.xx) <= kThin;
    if (isThin) cairo_set_antialias(impl->cr, CAIRO_ANTIALIAS_FAST), cairo_set_tolerance(impl->cr, kCoarse);
    const BLResult result = impl->stroke([&](cairo_t* cr) { path.impl->outline.trace(cr); });
    // Neither setting is part of State or reset by setUp, so later shapes would stay coarse if
    // they weren't put back here.
    cairo_set_antialias(impl->cr, CAIRO_ANTIALIAS_DEFAULT);
    cairo_set_tolerance(impl->cr, tolerance);
    return result;
}

// A straight line is filled as one outline with its two caps, so that a see-through line is even where they meet.
BLResult BLContext::stroke_line(double x0, double y0, double x1, double y1) {
    LUMORA_NEEDS_TARGET;
    const State& state = impl->state;
    // For two equal points atan2 gives 0: the body has no area, but a round cap still leaves a
    // dot.
    const double half = state.strokeWidth / 2, angle = std::atan2(y1 - y0, x1 - x0);
    // Half the width at right angles to the line. From (0, 0) to (10, 0) with width 4 this is (0,
    // 2), and the corners are (0, 2), (0, -2), (10, -2) and (10, 2).
    const double sx = -std::sin(angle) * half, sy = std::cos(angle) * half;
    impl->setUp(state.stroke, state.strokeAlpha);
    cairo_t* cr = impl->cr;
    cairo_move_to(cr, x0 + sx, y0 + sy);
    cairo_line_to(cr, x0 - sx, y0 - sy);
    cairo_line_to(cr, x1 - sx, y1 - sy);
    cairo_line_to(cr, x1 + sx, y1 + sy);
    cairo_close_path(cr);
    // The start cap is turned by half a circle, as it must point away from the line.
    traceCap(cr, state.startCap, {x0, y0}, angle + std::numbers::pi, half);
    traceCap(cr, state.endCap, {x1, y1}, angle, half);
    cairo_fill(cr);
    return BL_SUCCESS;
}

// ---- Images

BLResult BLContext::blit_image(const BLPoint& position, const BLImage& image) {
    return blit_image({position.x, position.y, double(image.width()), double(image.height())}, image);
}
BLResult BLContext::blit_image(const BLRect& rect, const BLImage& image) {
    return blit_image(rect, image, {0, 0, image.width(), image.height()});
}

BLResult BLContext::blit_image(const BLRect& rect, const BLImage& image, const BLRectI& part) {
    LUMORA_NEEDS_TARGET;
    if (image.is_empty()) return BL_ERROR_INVALID_VALUE;
    // Nothing to draw is no error, unlike an empty image.
    if (part.w < 1 || part.h < 1 || !(rect.w > 0 && rect.h > 0)) return BL_SUCCESS;
    cairo_t* cr = impl->cr;
    // Needed for path, matrix and operator; the colour is replaced by the image below.
    impl->setUp({}, 1);
    traceRect(cr, rect);
    // A surface of just this part makes the padding below repeat the part's own edge, not the
    // neighbouring pixels of the image.
    cairo_surface_t* source = cairo_surface_create_for_rectangle(image.impl->surface, part.x, part.y, part.w, part.h);
    // Encloses the clip, the matrix and the source, so that none of them reaches later drawing.
    // The clip is taken before the scaling, while the rectangle is still the current path.
    cairo_save(cr);
    cairo_clip(cr);
    cairo_translate(cr, rect.x, rect.y);
    // Stretches the part to the rectangle: 50 pixels across 100 units give a factor of 2.
    cairo_scale(cr, rect.w / part.w, rect.h / part.h);
    cairo_set_source_surface(cr, source, 0, 0);
    // Without padding, the bilinear filter would mix in transparency along the borders of an
    // enlarged image.
    cairo_pattern_set_extend(cairo_get_source(cr), CAIRO_EXTEND_PAD);
    cairo_pattern_set_filter(cairo_get_source(cr), CAIRO_FILTER_BILINEAR);
    // Fill and stroke alpha have no effect on images.
    cairo_paint_with_alpha(cr, impl->state.globalAlpha);
    cairo_restore(cr);
    cairo_surface_destroy(source);
    return BL_SUCCESS;
}
