#include "platform/host/bitmaps/fonts.h"

#include <cairo-ft.h>

#include <string>

#include "platform/host/program/resources.h"

namespace {

struct Fonts {
    FT_Library library = nullptr;
    FT_Face file = nullptr;
    cairo_font_face_t* faces[2] = {};
    cairo_font_options_t* options = cairo_font_options_create();

    Fonts() {
        cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_GRAY);
        cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
        cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
        const std::string path = hostResources() + "/NotoSans-Regular.ttf";
        if (FT_Init_FreeType(&library) || FT_New_Face(library, path.c_str(), 0, &file)) return;
        for (int bold = 0; bold < 2; ++bold) {
            faces[bold] = cairo_ft_font_face_create_for_ft_face(file, FT_LOAD_NO_HINTING);
            if (bold) cairo_ft_font_face_set_synthesize(faces[bold], CAIRO_FT_SYNTHESIZE_BOLD);
        }
    }
};

const Fonts& fonts() {
    static const Fonts* fonts = new Fonts; // kept to the end: threads may still write
    return *fonts;
}

// A font at a size, null when the font file is missing.
class Scaled {
public:
    Scaled(Float size, Bool bold) {
        const Fonts& all = fonts();
        if (!all.faces[bold] || size <= 0) return;
        cairo_matrix_t scale, unit;
        cairo_matrix_init_scale(&scale, size, size);
        cairo_matrix_init_identity(&unit);
        font = cairo_scaled_font_create(all.faces[bold], &scale, &unit, all.options);
    }
    ~Scaled() { cairo_scaled_font_destroy(font); }
    Scaled(const Scaled&) = delete;
    Scaled& operator=(const Scaled&) = delete;

    cairo_font_extents_t extents() const {
        cairo_font_extents_t result{};
        if (font) cairo_scaled_font_extents(font, &result);
        return result;
    }

    cairo_scaled_font_t* font = nullptr;
};

} // namespace

Float textWidth(const String& text, Float size, Bool bold) {
    const Scaled scaled(size, bold);
    if (!scaled.font || text.IsEmpty()) return 0;
    cairo_text_extents_t extents;
    cairo_scaled_font_text_extents(scaled.font, text.ToUtf8().c_str(), &extents);
    return extents.x_advance;
}

Float textHeight(Float size) {
    const auto measure = [](Float size) {
        const cairo_font_extents_t extents = Scaled(size, false).extents();
        return extents.ascent + extents.descent;
    };
    static const Float hostHeight = measure(kHostFontSize); // asked for by every row of a list
    return size == kHostFontSize ? hostHeight : measure(size);
}

void drawText(cairo_t* context, const String& text, Float x, Float y, Float size, Bool bold) {
    const Scaled scaled(size, bold);
    if (!scaled.font || text.IsEmpty()) return;
    cairo_save(context);
    cairo_set_font_face(context, fonts().faces[bold]);
    cairo_set_font_size(context, size);
    cairo_set_font_options(context, fonts().options);
    cairo_move_to(context, x, y + scaled.extents().ascent);
    cairo_show_text(context, text.ToUtf8().c_str());
    cairo_restore(context);
}
