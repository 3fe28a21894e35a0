#include "blend2d/blend2d.h"

#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>
#include <unistd.h>
#include <vector>

#include "tests/support/home.h"

namespace {

std::uint32_t pixel(const BLImage& image, int x, int y) {
    BLImageData data;
    image.get_data(&data);
    std::uint32_t value;
    std::memcpy(&value, static_cast<char*>(data.pixel_data) + y * data.stride + x * 4, 4);
    return value;
}

BLImage makeImage(int w, int h) { // a new one holds noise
    BLImage image(w, h, BL_FORMAT_PRGB32);
    BLContext(image).clear_all();
    return image;
}

BLFont makeFont(float size) {
    BLFontFace face;
    EXPECT_EQ(face.create_from_file((kBuild + "/res/NotoSans-Regular.ttf").c_str()), BL_SUCCESS);
    BLFont font;
    EXPECT_EQ(font.create_from_face(face, size), BL_SUCCESS);
    return font;
}

double textWidth(const BLFont& font, const char* text) {
    BLGlyphBuffer buffer;
    BLTextMetrics metrics;
    buffer.set_utf8_text(text);
    font.shape(buffer);
    font.get_text_metrics(buffer, metrics);
    return metrics.bounding_box.x1;
}

} // namespace

TEST(Drawing, ShapesCoverWhatTheyNameAndNothingElse) {
    struct Case {
        const char* name;
        void (*draw)(BLContext&);
        std::vector<BLPoint> inside, outside;
    };
    const Case cases[] = {
        {"rectangle", [](BLContext& c) { c.fill_rect(10, 10, 20, 10); }, {{10, 10}, {29, 19}}, {{9, 10}, {30, 19}}},
        {"round rectangle",
         [](BLContext& c) { c.fill_round_rect(10, 10, 30, 30, 10); },
         {{10, 25}, {25, 25}},
         {{10, 10}, {39, 39}}},
        {"circle", [](BLContext& c) { c.fill_circle(30, 30, 10); }, {{30, 30}, {21, 30}}, {{21, 21}, {41, 30}}},
        {"triangle",
         [](BLContext& c) {
             c.fill_triangle({10, 10, 40, 10, 10, 40});
         },
         {{12, 12}},
         {{35, 35}}},
        {"pie",
         [](BLContext& c) {
             c.fill_pie({30, 30, 20, 20, 0, 1.5707963267948966});
         },
         {{35, 35}},
         {{25, 25}, {35, 25}}},
        {"frame",
         [](BLContext& c) {
             c.set_stroke_width(2);
             c.stroke_rect(11, 11, 20, 20);
         },
         {{10, 20}, {31, 20}},
         {{20, 20}}},
        {"line",
         [](BLContext& c) {
             c.set_stroke_width(4);
             c.stroke_line(10, 20, 40, 20);
         },
         {{10, 18}, {39, 21}},
         {{9, 20}, {20, 23}}},
        {"pointed end",
         [](BLContext& c) {
             c.set_stroke_width(20);
             c.set_stroke_end_cap(BL_STROKE_CAP_TRIANGLE);
             c.stroke_line(10, 30, 30, 30);
         },
         {{37, 29}},
         {{37, 22}, {5, 30}}},
        {"path",
         [](BLContext& c) {
             BLPath p;
             p.move_to(10, 10);
             p.line_to(30, 10);
             p.quad_to(30, 30, 10, 30);
             p.close();
             c.fill_path(p);
         },
         {{15, 20}},
         {{29, 29}}},
        {"moved and turned",
         [](BLContext& c) {
             c.translate(30, 30);
             c.rotate(1.5707963267948966);
             c.scale(2);
             c.fill_rect(0, 0, 5, 2);
         },
         {{27, 35}},
         {{35, 31}}},
        {"clipped",
         [](BLContext& c) {
             c.clip_to_rect(0, 0, 20, 60);
             c.fill_rect(10, 10, 30, 30);
         },
         {{19, 20}},
         {{20, 20}}},
        {"clip restored",
         [](BLContext& c) {
             c.save();
             c.clip_to_rect(0, 0, 20, 60);
             c.restore();
             c.fill_rect(10, 10, 30, 30);
         },
         {{35, 20}},
         {{45, 20}}},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.name);
        BLImage image = makeImage(60, 60);
        BLContext context(image);
        context.set_fill_style(BLRgba32(0xFFFF8000u));
        context.set_stroke_style(BLRgba32(0xFFFF8000u));
        test.draw(context);
        context.end();
        for (const BLPoint& p : test.inside)
            EXPECT_EQ(pixel(image, int(p.x), int(p.y)), 0xFFFF8000u) << p.x << "," << p.y;
        for (const BLPoint& p : test.outside) EXPECT_EQ(pixel(image, int(p.x), int(p.y)), 0u) << p.x << "," << p.y;
    }
}

TEST(Drawing, AlphaFactorsMultiply) {
    BLImage image = makeImage(4, 4);
    BLContext context(image);
    context.set_fill_style(BLRgba(1, 1, 1, 0.5f));
    context.set_fill_alpha(0.5);
    context.fill_all();
    context.end();
    EXPECT_EQ(pixel(image, 1, 1), 0x40404040u);
}

TEST(Drawing, TextIsAsWideAsItsGlyphs) {
    const BLFont font = makeFont(20);
    EXPECT_EQ(textWidth(font, ""), 0);
    EXPECT_GT(textWidth(font, "Roughness"), textWidth(font, "Rough"));
    EXPECT_NEAR(textWidth(makeFont(40), "Rough"), 2 * textWidth(font, "Rough"), 1e-6);
    EXPECT_NEAR(font.metrics().cap_height, 20 * 0.714, 0.01);

    BLImage image = makeImage(200, 40);
    BLContext context(image);
    context.set_fill_style(BLRgba32(0xFFFFFFFFu));
    context.fill_utf8_text(BLPoint(0, 30), font, "Höhe");
    context.end();
    int right = 0;
    for (int x = 0; x < 200; ++x)
        for (int y = 0; y < 40; ++y)
            if (pixel(image, x, y)) right = x + 1;
    EXPECT_NEAR(right, textWidth(font, "Höhe"), 1);
}

// Level text comes out of a store of glyphs; turned by next to nothing it is drawn from its outlines.
TEST(Drawing, StoredGlyphsLookAsTheirOutlines) {
    const BLFont font = makeFont(13);
    for (const double place : {0.0, 0.25, 0.5}) {
        BLImage stored(80, 24, BL_FORMAT_PRGB32), outlined(80, 24, BL_FORMAT_PRGB32);
        for (BLImage* image : {&stored, &outlined}) {
            BLContext context(*image);
            context.set_fill_style(BLRgba32(0xFF3060C0u));
            context.fill_all();
            context.set_fill_style(BLRgba32(0x80FFFFFFu));
            context.clip_to_rect(0, 0, 40.5, 24); // through a letter
            if (image == &outlined) context.rotate(1e-9);
            context.fill_utf8_text(BLPoint(4 + place, 16 + place), font, "Ambient");
        }
        int worst = 0;
        for (int y = 0; y < 24; ++y) {
            for (int x = 0; x < 80; ++x) {
                for (int shift = 0; shift < 32; shift += 8)
                    worst = std::max(worst, std::abs(int(pixel(stored, x, y) >> shift & 255) -
                                                     int(pixel(outlined, x, y) >> shift & 255)));
            }
        }
        EXPECT_LE(worst, 24) << place; // a glyph may stand an eighth of a pixel beside its place
    }
}

TEST(Drawing, PixelsOfTheCallerAreDrawnInto) {
    std::vector<std::uint32_t> pixels(8 * 8);
    BLImage image;
    ASSERT_EQ(image.create_from_data(8, 8, BL_FORMAT_PRGB32, pixels.data(), 32), BL_SUCCESS);
    BLImage sprite = makeImage(2, 1);
    BLContext(sprite).fill_rect(0, 0, 1, 1);
    BLContext context(image);
    context.blit_image(BLRect{2, 2, 4, 4}, sprite);
    context.end();
    EXPECT_EQ(pixels[2 * 8 + 2], 0xFF000000u);
    EXPECT_EQ(pixels[1 * 8 + 2], 0u);
    EXPECT_EQ(pixels[3 * 8 + 5], 0u);
}

TEST(Drawing, CopiesOfAnImagePartWhenOneIsDrawnInto) {
    BLImage image = makeImage(2, 2);
    const BLImage before = image;
    BLContext(image).fill_all();
    EXPECT_EQ(pixel(before, 0, 0), 0u);
    EXPECT_EQ(pixel(image, 0, 0), 0xFF000000u);
}

TEST(Drawing, ConvertsBetweenPixelLayouts) {
    BLFormatInfo native, swapped;
    native.query(BL_FORMAT_PRGB32);
    swapped = native;
    std::swap(swapped.r_shift, swapped.b_shift);
    BLPixelConverter converter;
    ASSERT_EQ(converter.create(native, swapped), BL_SUCCESS);
    const std::uint32_t source[] = {0x80112233u, 0xFF010203u};
    std::uint32_t target[2] = {};
    converter.convert_rect(target, 8, source, 8, 2, 1);
    EXPECT_EQ(target[0], 0x80332211u);
    EXPECT_EQ(target[1], 0xFF030201u);
}

TEST(Drawing, ImageFilesKeepTheirPixelsAndBrokenOnesFail) {
    const std::string file = std::filesystem::temp_directory_path() / ("drawing" + std::to_string(getpid()) + ".png");
    BLImage image = makeImage(3, 2), read;
    BLContext context(image);
    context.set_fill_style(BLRgba32(200, 100, 50));
    context.fill_rect(1, 0, 1, 1);
    context.end();
    ASSERT_EQ(image.write_to_file(file.c_str()), BL_SUCCESS);
    ASSERT_EQ(read.read_from_file(file.c_str()), BL_SUCCESS);
    EXPECT_EQ(pixel(read, 1, 0), 0xFFC86432u);
    EXPECT_EQ(pixel(read, 0, 0), 0u);
    std::filesystem::resize_file(file, 20);
    EXPECT_NE(read.read_from_file(file.c_str()), BL_SUCCESS);
    std::filesystem::remove(file);
    EXPECT_NE(read.read_from_file(file.c_str()), BL_SUCCESS);
}
