/*
 * Loads faces through FreeType, decodes UTF-8, keeps glyph outlines and masks, and measures text.
 * An outline is read once in font units and serves every size, while a mask belongs to one size
 * and one place within a pixel. Text is one glyph per character, placed by advances alone, and
 * measuring adds up the same advances as drawing. The face has two locks: glyph takes `mutex`
 * itself, whereas callers of mask and limitMasks must hold `masksInUse`.
 */
#include "font.h"

#include FT_OUTLINE_H
#include FT_TRUETYPE_TABLES_H

#include <algorithm>
#include <bit>
#include <cmath>
#include <string_view>

std::u32string decodeUtf8(const char* bytes, std::size_t size) {
    // SIZE_MAX stands for no size given; the text then has to end with a zero byte.
    const std::string_view text = size == SIZE_MAX ? std::string_view(bytes) : std::string_view(bytes, size);
    std::u32string result;
    for (std::size_t i = 0; i < text.size();) {
        const auto lead = std::uint8_t(text[i++]);
        const int more = lead < 0xC0 ? 0 : lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : 3;
        // The mask keeps the payload bits of the lead byte. For C3 A9, `more` is 1 and the mask
        // 0x1F, leaving 3; then 3 << 6 | 0x29 gives E9. A continuation byte without a lead becomes
        // U+FFFD.
        char32_t character = lead < 0x80 ? lead : lead < 0xC0 ? 0xFFFD : lead & (0x3F >> more);
        for (int k = 0; k < more; ++k) {
            // The byte that breaks a sequence isn't consumed but read again as a lead: C3 41 gives
            // U+FFFD and then A.
            if (i >= text.size() || (std::uint8_t(text[i]) & 0xC0) != 0x80) {
                character = 0xFFFD;
                break;
            }
            character = character << 6 | (std::uint8_t(text[i++]) & 0x3F);
        }
        result += character;
    }
    return result;
}

// ---- Faces

static Outline readOutline(FT_Outline& source) {
    // FreeType calls these steps in outline order and passes the Outline through as `out`.
    // Returning 0 tells it to go on. The zeroed shift and delta leave the coordinates as they are.
    FT_Outline_Funcs steps{};
    steps.move_to = [](const FT_Vector* to, void* out) {
        static_cast<Outline*>(out)->moveTo(double(to->x), double(to->y));
        return 0;
    };
    steps.line_to = [](const FT_Vector* to, void* out) {
        static_cast<Outline*>(out)->lineTo(double(to->x), double(to->y));
        return 0;
    };
    steps.conic_to = [](const FT_Vector* by, const FT_Vector* to, void* out) {
        static_cast<Outline*>(out)->quadTo(double(by->x), double(by->y), double(to->x), double(to->y));
        return 0;
    };
    steps.cubic_to = [](const FT_Vector* a, const FT_Vector* b, const FT_Vector* to, void* out) {
        static_cast<Outline*>(out)->cubicTo({double(a->x), double(a->y)}, {double(b->x), double(b->y)},
                                            {double(to->x), double(to->y)});
        return 0;
    };
    Outline result;
    FT_Outline_Decompose(&source, &steps, &result);
    return result;
}

BLFontFace::Impl::~Impl() {
    // The face goes before its library. Either may be null when loading stopped halfway.
    if (face) FT_Done_Face(face);
    if (library) FT_Done_FreeType(library);
}

// The lock also covers FreeType's glyph slot, which each load overwrites. The returned reference
// stays good after unlocking, as the map doesn't move its elements when it grows and none are
// removed here.
const Glyph& BLFontFace::Impl::glyph(char32_t character) {
    const std::lock_guard lock(mutex);
    const auto [entry, isNew] = glyphs.try_emplace(character);
    // A character that fails to load stays in the map as an empty glyph with no advance, and isn't
    // tried again.
    if (isNew && FT_Load_Char(face, character, FT_LOAD_NO_SCALE | FT_LOAD_NO_BITMAP) == 0) {
        const FT_Glyph_Metrics& metrics = face->glyph->metrics;
        entry->second = {readOutline(face->glyph->outline), double(metrics.horiAdvance), double(metrics.horiBearingX),
                         double(metrics.horiBearingX + metrics.width)};
    }
    return entry->second;
}

// While a canvas is zoomed every step has a size of its own.
void BLFontFace::Impl::limitMasks() {
    constexpr std::size_t kMost = 20000;
    // Drops all masks at once, so no pointer to one may be held across this call. The limit can be
    // passed while a text is being placed.
    if (masks.size() > kMost) masks.clear();
}

const GlyphMask& BLFontFace::Impl::mask(char32_t character, float size, int phaseX, int phaseY) {
    const int phase = phaseY * kPhases + phaseX;
    // Size bits fill the upper half, then come the character and four bits of phase, 0 to 15:
    // phaseY 2 and phaseX 3 give 11.
    const std::uint64_t key = std::uint64_t(std::bit_cast<std::uint32_t>(size)) << 32 | character << 4 | phase;
    if (const auto known = masks.find(key); known != masks.end()) return known->second;
    GlyphMask& made = masks[key];

    const Outline& outline = glyph(character).outline;
    const double scale = double(size) / face->units_per_EM;
    const double x = double(phaseX) / kPhases, y = double(phaseY) / kPhases;
    // The box starts at the origin and grows, so it includes the origin even if the ink lies
    // beside it. Without points it stays empty.
    double left = 0, right = 0, top = 0, bottom = 0;
    for (const BLPoint& point : outline.points) {
        left = std::min(left, x + point.x * scale);
        right = std::max(right, x + point.x * scale);
        top = std::min(top, y - point.y * scale);
        bottom = std::max(bottom, y - point.y * scale);
    }
    // Rounded outwards to whole pixels: a top of -9.4 and a bottom of 0.25 give top -10 and height
    // 11.
    made.left = int(std::floor(left));
    made.top = int(std::floor(top));
    made.width = int(std::ceil(right)) - made.left;
    made.height = int(std::ceil(bottom)) - made.top;
    // The empty mask is kept as well, so a space is worked out just once.
    if (made.width < 1 || made.height < 1) return made;
    // Cairo wants rows aligned, such as 8 bytes for a width of 5; the copy below packs them
    // tightly.
    const int stride = cairo_format_stride_for_width(CAIRO_FORMAT_A8, made.width);
    std::vector<std::uint8_t> pixels(std::size_t(stride) * made.height);
    cairo_surface_t* surface =
        cairo_image_surface_create_for_data(pixels.data(), CAIRO_FORMAT_A8, made.width, made.height, stride);
    cairo_t* cr = cairo_create(surface);
    // Shifts the box's corner to (0, 0) and flips y, which points up in the font.
    outline.trace(cr, {x - made.left, y - made.top}, scale, -scale);
    cairo_fill(cr);
    // Both are destroyed before the bytes are read, and `pixels` must outlive the surface that
    // draws into it.
    cairo_destroy(cr);
    cairo_surface_destroy(surface);
    made.coverage.resize(std::size_t(made.width) * made.height);
    for (int row = 0; row < made.height; ++row)
        std::copy_n(&pixels[std::size_t(row) * stride], made.width, &made.coverage[std::size_t(row) * made.width]);
    return made;
}

BLResult BLFontFace::create_from_file(const char* fileName) {
    // Built aside, so the current face stays in place on failure and the destructor cleans up a
    // half-loaded one.
    auto made = std::make_shared<Impl>();
    if (FT_Init_FreeType(&made->library) != 0) return BL_ERROR_OUT_OF_MEMORY;
    if (FT_New_Face(made->library, fileName, 0, &made->face) != 0) return BL_ERROR_NO_ENTRY;
    if (!FT_IS_SCALABLE(made->face)) return BL_ERROR_INVALID_DATA;
    impl = std::move(made);
    return BL_SUCCESS;
}

BLResult BLFontFace::reset() {
    impl.reset();
    return BL_SUCCESS;
}

// ---- Glyph buffers

BLGlyphBuffer::BLGlyphBuffer() : impl(std::make_unique<Impl>()) {}
BLGlyphBuffer::~BLGlyphBuffer() = default;

BLResult BLGlyphBuffer::set_utf8_text(const char* text, std::size_t size) {
    impl->text = decodeUtf8(text, size);
    return BL_SUCCESS;
}
BLResult BLGlyphBuffer::clear() {
    impl->text.clear();
    return BL_SUCCESS;
}
// Counts decoded characters, not bytes.
std::size_t BLGlyphBuffer::size() const {
    return impl->text.size();
}

// ---- Fonts

BLResult BLFont::create_from_face(const BLFontFace& from, float size) {
    if (from.is_empty()) return BL_ERROR_FONT_NOT_INITIALIZED;
    const FT_Face source = from.impl->face;
    const float scale = size / float(source->units_per_EM);
    const auto* os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(source, FT_SFNT_OS2));
    face = from;
    fontMetrics = {};
    fontMetrics.size = size;
    fontMetrics.ascent = float(source->ascender) * scale;
    // FreeType's descender is negative below the baseline, hence the sign. With 2048 units, size
    // 16, ascender 1536, descender -512 and height 2304, this gives ascent 12, descent 4 and line
    // gap 2.
    fontMetrics.descent = float(-source->descender) * scale;
    fontMetrics.line_gap = float(source->height - source->ascender + source->descender) * scale;
    // A font without this table leaves both heights at 0.
    if (os2) {
        fontMetrics.x_height = float(os2->sxHeight) * scale;
        fontMetrics.cap_height = float(os2->sCapHeight) * scale;
    }
    return BL_SUCCESS;
}

BLResult BLFont::reset() {
    *this = {};
    return BL_SUCCESS;
}

// Characters are laid out one after the other; there is nothing to substitute.
BLResult BLFont::shape(BLGlyphBuffer&) const {
    return is_empty() ? BL_ERROR_FONT_NOT_INITIALIZED : BL_SUCCESS;
}

BLResult BLFont::get_text_metrics(BLGlyphBuffer& buffer, BLTextMetrics& out) const {
    // Zeroed first, so an error or an empty text leaves no old values behind.
    out = {};
    if (is_empty()) return BL_ERROR_FONT_NOT_INITIALIZED;
    const std::u32string& text = buffer.impl->text;
    if (text.empty()) return BL_SUCCESS;
    const double scale = double(size()) / face.impl->face->units_per_EM;
    double advance = 0;
    for (const char32_t character : text) advance += face.impl->glyph(character).advance;
    const Glyph& first = face.impl->glyph(text.front());
    const Glyph& last = face.impl->glyph(text.back());
    out.advance.x = advance * scale;
    out.leading_bearing.x = first.left * scale;
    out.trailing_bearing.x = (last.advance - last.right) * scale;
    // Horizontal extent alone, from the first glyph's ink to the last one's: an advance of 16 with
    // bearings of 1 gives 1 to 15.
    out.bounding_box = {out.leading_bearing.x, 0, out.advance.x - out.trailing_bearing.x, 0};
    return BL_SUCCESS;
}
