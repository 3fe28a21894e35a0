// What all pictures of windows are drawn with.
#pragma once

#include <algorithm>
#include <cmath>

#include "platform/host/bitmaps/fonts.h"
#include "platform/host/windows/gadget.h"

// One shade a purpose, so that windows look of a piece.
inline constexpr UInt32 kWindow = 0x2b2d30, kTitleBar = 0x1e1f22, kPanel = 0x323438, kField = 0x1c1d1f,
                        kEdge = 0x46494e, kRaised = 0x3d4045, kText = 0xd4d6d9, kMuted = 0x8c9096, kAccent = 0x4b8bd4,
                        kSelection = 0x2f5a8a, kShadow = 0x101113;

inline Vector rgbOf(UInt32 color) {
    return Vector(color >> 16 & 255, color >> 8 & 255, color & 255) / 255;
}

class Brush {
public:
    explicit Brush(cairo_t* context) : context(context) {}

    void color(UInt32 value, Float alpha = 1) {
        const Vector rgb = rgbOf(value);
        cairo_set_source_rgba(context, rgb.x, rgb.y, rgb.z, alpha);
    }
    void stroke(Float width) {
        cairo_set_line_width(context, width);
        cairo_stroke(context);
    }
    void fill(const Rect& r, UInt32 value) {
        color(value);
        cairo_rectangle(context, r.x, r.y, r.width, r.height);
        cairo_fill(context);
    }
    void roundPath(const Rect& r, Float radius) {
        const Float x = r.x + 0.5, y = r.y + 0.5, width = r.width - 1, height = r.height - 1, quarter = M_PI / 2;
        cairo_new_sub_path(context);
        cairo_arc(context, x + width - radius, y + radius, radius, -quarter, 0);
        cairo_arc(context, x + width - radius, y + height - radius, radius, 0, quarter);
        cairo_arc(context, x + radius, y + height - radius, radius, quarter, 2 * quarter);
        cairo_arc(context, x + radius, y + radius, radius, 2 * quarter, 3 * quarter);
        cairo_close_path(context);
    }
    void box(const Rect& r, UInt32 value) {
        roundPath(r, 3);
        color(value);
        cairo_fill_preserve(context);
        color(kEdge);
        stroke(1);
    }
    // As much of a text as finds room; the dots only where they leave enough of it to read.
    static String fitted(const String& value, Int32 room) {
        constexpr Int32 kReadable = 4;
        const auto cut = [&](const char* end) {
            Int32 length = value.GetLength() - 1;
            while (length > 0 && textWidth(value.Left(length) + end) > room) --length;
            return value.Left(std::max(length, 0)) + end;
        };
        if (textWidth(value) <= room) return value;
        const String withDots = cut("…");
        return withDots.GetLength() > kReadable ? withDots : cut("");
    }
    // Vertically in the middle of `height`.
    void text(const String& value, Int32 x, Int32 y, Int32 height, UInt32 shade, Bool bold = false) {
        color(shade);
        drawText(context, value, x, y + std::max((height - textHeight()) / 2, 0.0), kHostFontSize, bold);
    }
    void field(const Rect& r, const String& value, UInt32 shade = kText) {
        box(r, kField);
        text(fitted(value, r.width - 8), r.x + 5, r.y, r.height, shade);
    }
    void arrow(Float x, Float y, Float size) { // down; up for a negative size
        color(kMuted);
        cairo_move_to(context, x - std::abs(size), y - size / 2);
        cairo_line_to(context, x, y + size / 2);
        cairo_line_to(context, x + std::abs(size), y - size / 2);
        stroke(1.4);
    }
    void foldMark(Float x, Float y, Bool folded) { // to the right, or down
        color(kMuted);
        cairo_move_to(context, x - (folded ? 2 : 4), y - (folded ? 4 : 2));
        cairo_line_to(context, x + (folded ? 2 : 0), y + (folded ? 0 : 2));
        cairo_line_to(context, x + (folded ? -2 : 4), y + (folded ? 4 : -2));
        stroke(1.4);
    }
    void checkMark(const Rect& r, Bool on) {
        box(r, on ? kAccent : kField);
        if (!on) return;
        cairo_set_source_rgb(context, 1, 1, 1);
        cairo_move_to(context, r.x + r.width * 0.22, r.y + r.height * 0.52);
        cairo_line_to(context, r.x + r.width * 0.43, r.y + r.height * 0.72);
        cairo_line_to(context, r.x + r.width * 0.78, r.y + r.height * 0.28);
        stroke(1.8);
    }

    cairo_t* const context;
};
