// Bitmaps, image files and drawing into bitmaps.
#include "tests/support/host.h"

#include <csignal>
#include <fstream>
#include <sys/resource.h>
#include <sys/stat.h>

namespace {

using Rgb = std::array<Int32, 3>;
// Gathers the three channels in one value, so a whole pixel is compared and printed at once.
Rgb pixel(const BaseBitmap& bitmap, Int32 x, Int32 y) {
    Rgb color;
    bitmap.GetPixel(x, y, color[0], color[1], color[2]);
    return color;
}
// The start value -1 stands for a bitmap without alpha and can't be mistaken for a transparent 0.
Int32 alphaAt(const BaseBitmap& bitmap, Int32 x, Int32 y) {
    Int32 value = -1;
    if (bitmap.GetFirstAlpha()) bitmap.GetAlphaPixel(bitmap.GetFirstAlpha(), x, y, value);
    return value;
}
// Uses EXPECT because googletest's ASSERT returns without a value and can't stand in a function
// that returns one. The caller owns the bitmap.
AutoFree<BaseBitmap> makeBitmap(Int32 width, Int32 height, Int32 depth) {
    AutoFree<BaseBitmap> bitmap(BaseBitmap::Alloc());
    EXPECT_EQ(bitmap->Init(width, height, depth), imageResult::IMAGERESULT_OK);
    return bitmap;
}

} // namespace

TEST(Bitmap, EmptyOneTakesEveryCall) {
    AutoFree<BaseBitmap> bitmap(BaseBitmap::Alloc()), other = makeBitmap(2, 2, 24);
    // A marked pixel shows below that scaling from an empty bitmap leaves the target as it was.
    other->SetPixel(0, 0, 9, 9, 9);
    for (Int32 width : {0, -5}) EXPECT_NE(bitmap->Init(width, 4, 24), imageResult::IMAGERESULT_OK);
    EXPECT_NE(bitmap->Init(Filename("/no/such/file.png")), imageResult::IMAGERESULT_OK);
    EXPECT_EQ(bitmap->GetBw(), 0);
    EXPECT_EQ(bitmap->GetDepth(), 0);
    EXPECT_EQ(pixel(*bitmap, 0, 0), Rgb({0, 0, 0}));
    // Writing without any pixels must simply do nothing.
    bitmap->SetPixel(0, 0, 1, 2, 3);
    bitmap->Clear(1, 2, 3);
    EXPECT_EQ(bitmap->AddChannel(true, true), nullptr);
    bitmap->ScaleIt(other.get());
    EXPECT_EQ(pixel(*other, 0, 0), Rgb({9, 9, 9}));
    EXPECT_FALSE(bitmap->CopyTo(other.get()));
}

TEST(Bitmap, RunsConvertBetweenModesAndDepths) {
    for (Int32 depth : {24, 32, 96, 128}) {
        SCOPED_TRACE(depth);
        AutoFree<BaseBitmap> bitmap = makeBitmap(4, 3, depth);
        EXPECT_EQ(bitmap->GetDepth(), depth);
        EXPECT_EQ(bitmap->GetFirstAlpha(), nullptr);
        BaseBitmap* alpha = bitmap->AddChannel(true, false);
        // Asking again for the same kind of channel gives the existing one, not a second.
        EXPECT_EQ(bitmap->AddChannel(true, false), alpha);
        // A new alpha channel starts out opaque.
        EXPECT_EQ(alphaAt(*bitmap, 3, 2), 255);

        // The run is cut at the right edge; a step of 4 leaves the fourth byte alone.
        const UInt8 row[] = {10, 20, 30, 77, 40, 50, 60, 77, 70, 80, 90, 77};
        bitmap->SetPixelCnt(2, 1, 3, row, 4, colorMode::RGB8);
        EXPECT_EQ(pixel(*bitmap, 2, 1), Rgb({10, 20, 30}));
        EXPECT_EQ(pixel(*bitmap, 3, 1), Rgb({40, 50, 60}));
        // Here the third pixel would land if the run went on into the next row instead of being
        // cut.
        EXPECT_EQ(pixel(*bitmap, 0, 2), Rgb({0, 0, 0}));

        const Float32 floats[] = {0.5f, 1.0f, 0.25f, 0.0f};
        // The step is counted in bytes: four floats are 16. Alpha comes first in this mode.
        bitmap->SetPixelCnt(0, 0, 1, floats, 16, colorMode::ARGBFloat);
        UInt8 bytes[4];
        bitmap->GetPixelCnt(0, 0, 1, bytes, 4, colorMode::ARGB8);
        // Values are rounded to 8 bits: 0.5 * 255 = 127.5 becomes 128, and 0.25 * 255 = 63.75
        // becomes 64.
        EXPECT_EQ((std::array<Int32, 4>{bytes[0], bytes[1], bytes[2], bytes[3]}),
                  (std::array<Int32, 4>{128, 255, 64, 0}));
        Float32 back[3];
        bitmap->GetPixelCnt(0, 0, 1, back, 12, colorMode::RGBFloat);
        // Index 1 is green, as this mode has no alpha. In 8 bits 0.25 is stored as 64 / 255 =
        // 0.251, within 0.002; float depths keep it exactly.
        EXPECT_NEAR(back[1], 0.25, depth > 32 ? 0 : 0.002);

        bitmap->RemoveChannel(alpha);
        EXPECT_EQ(bitmap->GetFirstAlpha(), nullptr);
    }
}

TEST(Bitmap, ScalingKeepsColorsAndSize) {
    AutoFree<BaseBitmap> source = makeBitmap(8, 8, 24), small = makeBitmap(2, 2, 24), same = makeBitmap(8, 8, 24);
    // Red has a hard edge in the middle, green rises from top to bottom and blue is constant, so
    // each channel checks something different.
    for (Int32 y = 0; y < 8; ++y)
        for (Int32 x = 0; x < 8; ++x) source->SetPixel(x, y, x < 4 ? 200 : 0, y * 30, 100);
    source->ScaleIt(same.get());
    for (Int32 i = 0; i < 8; ++i) EXPECT_EQ(pixel(*same, i, i), pixel(*source, i, i));
    source->ScaleIt(small.get());
    EXPECT_EQ(small->GetBw(), 2);
    // Each target pixel covers 4 x 4 source pixels on one side of the edge. The wide bounds leave
    // room for a filter that takes in some neighbours.
    EXPECT_GT(pixel(*small, 0, 0)[0], 150);
    EXPECT_LT(pixel(*small, 1, 0)[0], 50);
    EXPECT_EQ(pixel(*small, 0, 0)[2], 100);
    EXPECT_LT(pixel(*small, 0, 0)[1], pixel(*small, 0, 1)[1]);

    AutoFree<BaseBitmap> large = makeBitmap(16, 16, 96);
    // The corners are inclusive: 0 to 7 covers eight source pixels, 0 to 15 sixteen target pixels.
    source->ScaleBicubic(large.get(), 0, 0, 7, 7, 0, 0, 15, 15);
    // A constant channel stays constant only if the filter weights add up to 1.
    EXPECT_EQ(pixel(*large, 8, 8)[2], 100);
    // Far from the red edge, next to the border, the filter must not mix in anything from outside
    // the picture.
    EXPECT_EQ(pixel(*large, 0, 2)[0], 200);
}

TEST(ImageFile, EveryFormatComesBack) {
    TestHome home;
    // Depth is what the loaded bitmap has to report, so 16-bit files come back as 96. Tolerance
    // counts 8-bit steps: JPEG loses some colour, EXR may be off by one.
    const struct {
        const char* name;
        Int32 format, flags, depth, tolerance;
        Bool alpha;
    } cases[] = {
        {"a.png", fileFormat::FILTER_PNG, saveFlag::SAVEBIT_ALPHA, 32, 0, true},
        {"b.png", fileFormat::FILTER_PNG, 0, 24, 0, false},
        {"c.png", fileFormat::FILTER_PNG, saveFlag::SAVEBIT_16BITCHANNELS, 96, 0, false},
        {"d.tif", fileFormat::FILTER_TIF, saveFlag::SAVEBIT_ALPHA, 32, 0, true},
        {"e.tif", fileFormat::FILTER_TIF, saveFlag::SAVEBIT_32BITCHANNELS, 96, 0, false},
        {"f.tga", fileFormat::FILTER_TGA, saveFlag::SAVEBIT_ALPHA, 32, 0, true},
        {"g.jpg", fileFormat::FILTER_JPG, 0, 24, 12, false},
        {"h.exr", fileFormat::FILTER_EXR, saveFlag::SAVEBIT_ALPHA, 128, 1, true},
        {"i.psd", fileFormat::FILTER_PSD, 0, 24, 0, false},
        {"j.psb", fileFormat::FILTER_PSB, saveFlag::SAVEBIT_16BITCHANNELS, 96, 0, false},
        {"k.psd", fileFormat::FILTER_PSD, saveFlag::SAVEBIT_32BITCHANNELS, 96, 0, false},
    };
    AutoFree<BaseBitmap> source = makeBitmap(16, 8, 128);
    source->Clear(200, 100, 50);
    BaseBitmap* alpha = source->AddChannel(true, true);
    alpha->Clear(128, 128, 128); // colours are stored as they are, whatever the alpha
    for (const auto& one : cases) {
        SCOPED_TRACE(one.name);
        const Filename file(home.path + "/" + one.name);
        ASSERT_EQ(source->Save(file, one.format, nullptr, one.flags), imageResult::IMAGERESULT_OK);
        AutoFree<BaseBitmap> loaded(BaseBitmap::Alloc());
        ASSERT_EQ(loaded->Init(file), imageResult::IMAGERESULT_OK);
        EXPECT_EQ(loaded->GetBw(), 16);
        EXPECT_EQ(loaded->GetBh(), 8);
        EXPECT_EQ(loaded->GetDepth(), one.depth);
        // The last pixel is also the one that shows a shifted or cut row.
        const Rgb color = pixel(*loaded, 15, 7);
        for (Int32 i = 0; i < 3; ++i) EXPECT_NEAR(color[i], Rgb({200, 100, 50})[i], one.tolerance);
        EXPECT_EQ(loaded->GetInternalChannel() != nullptr, one.alpha);
        if (one.alpha) {
            EXPECT_NEAR(alphaAt(*loaded, 0, 0), 128, 1);
        }
    }
    EXPECT_NE(source->Save(Filename("/no/such/folder/a.png"), fileFormat::FILTER_PNG, nullptr, 0),
              imageResult::IMAGERESULT_OK);

    // The signature is right but no picture follows, so the loader recognizes the format and has
    // to fail later, while reading.
    std::ofstream(home.path + "/damaged.png") << "\x89PNG\r\n\x1a\nnothing more";
    AutoFree<BaseBitmap> damaged = makeBitmap(3, 3, 24);
    EXPECT_NE(damaged->Init(Filename(home.path + "/damaged.png")), imageResult::IMAGERESULT_OK);
    // A failed load leaves the bitmap empty, not with its former size of 3 x 3.
    EXPECT_EQ(damaged->GetBw(), 0);

    // Opening a pipe for reading normally waits for a writer, so a loader that opens it like a
    // file would hang here.
    const std::string pipe = home.path + "/pipe.jpg"; // nobody will ever write into it
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    EXPECT_NE(damaged->Init(Filename(pipe)), imageResult::IMAGERESULT_OK);
}

TEST(ImageFile, AFullDiskLeavesNoHalfFile) {
    TestHome home;
    // Noise hardly compresses: 10000 random red values stay well above the limit of 4096 bytes in
    // the compressed formats too.
    AutoFree<BaseBitmap> noise = makeBitmap(100, 100, 24);
    Random random;
    for (Int32 i = 0; i < 100 * 100; ++i) noise->SetPixel(i % 100, i / 100, Int32(random.Get01() * 255), 0, 0);
    noise->SetColorProfile(ColorProfile::GetDefaultLinearRGB());
    // Writing past the limit raises this signal, which ends the process by default. When it is
    // ignored, the write fails with an error, as on a full disk.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit limit{};
    getrlimit(RLIMIT_FSIZE, &limit);
    for (const Int32 format : {fileFormat::FILTER_JPG, fileFormat::FILTER_PNG, fileFormat::FILTER_TGA,
                               fileFormat::FILTER_TIF, fileFormat::FILTER_EXR, fileFormat::FILTER_PSD}) {
        SCOPED_TRACE(format);
        const Filename file(home.path + "/picture");
        // Only the soft limit goes down. The hard limit stays, as an ordinary process could not
        // raise it again.
        const rlimit full{4096, limit.rlim_max};
        setrlimit(RLIMIT_FSIZE, &full);
        const Int32 result = noise->Save(file, format, nullptr, 0);
        // The limit is lifted before the checks, so that it covers nothing but the save.
        setrlimit(RLIMIT_FSIZE, &limit);
        EXPECT_NE(result, imageResult::IMAGERESULT_OK);
        EXPECT_FALSE(GeFExist(file));
        EXPECT_EQ(noise->Save(file, format, nullptr, 0), imageResult::IMAGERESULT_OK);
        // Otherwise the next format would find this file and the check for leftovers would fail.
        std::filesystem::remove(file.GetString().ToUtf8());
    }
}

TEST(ImageFile, LayersKeepNamesAndOrder) {
    TestHome home;
    AutoFree<MultipassBitmap> image(MultipassBitmap::Alloc(8, 8, colorMode::ARGBFloat));
    ASSERT_TRUE(image);
    EXPECT_EQ(image->GetLayerCount(), 1);
    image->GetLayerNum(0)->SetParameter(layerParam::MPBTYPE_USERID, GeData(Int32(-1)));
    for (const char* name : {"Reflection", "Diffuse"}) {
        MultipassBitmap* layer = image->AddLayer(colorMode::ARGBFloat);
        layer->SetParameter(layerParam::MPBTYPE_NAME, GeData(name));
        // Red is the first letter's code, 82 for R and 68 for D, so a loaded picture tells which
        // layer it is.
        layer->Clear(name[0], 0, 0);
    }
    // The layer from the start and the two added ones have the numbers 0 to 2.
    EXPECT_EQ(image->GetLayerNum(3), nullptr);

    const struct {
        const char* name;
        Int32 format;
    } formats[] = {
        {"a.exr", fileFormat::FILTER_EXR}, {"b.tif", fileFormat::FILTER_TIF}, {"c.psd", fileFormat::FILTER_PSD}};
    for (const auto& one : formats) {
        SCOPED_TRACE(one.name);
        const std::string path = home.path + "/" + one.name;
        ASSERT_EQ(image->Save(Filename(path), one.format, nullptr, saveFlag::SAVEBIT_MULTILAYER),
                  imageResult::IMAGERESULT_OK);
        std::ifstream file(path, std::ios::binary);
        const std::string bytes(std::istreambuf_iterator<char>(file), {});
        // The names are looked for in the raw bytes, so their places show the order in the file.
        // It is the order of adding; sorting by name would turn it round.
        const std::size_t first = bytes.find("Reflection"), second = bytes.find("Diffuse");
        EXPECT_NE(first, std::string::npos);
        EXPECT_NE(second, std::string::npos);
        EXPECT_LT(first, second);
        AutoFree<BaseBitmap> loaded(BaseBitmap::Alloc()); // the first picture of the file
        ASSERT_EQ(loaded->Init(Filename(path)), imageResult::IMAGERESULT_OK);
        EXPECT_NEAR(pixel(*loaded, 4, 4)[0], 'R', 1);
    }
}

TEST(ClipMap, ReplacesAndBlends) {
    AutoFree<GeClipMap> map(GeClipMap::Alloc());
    ASSERT_EQ(map->Init(20, 10, 32), imageResult::IMAGERESULT_OK);
    // This refers to the map's own bitmap, so what is drawn later shows up without asking again.
    const BaseBitmap& bitmap = *map->GetBitmap();
    EXPECT_EQ(alphaAt(bitmap, 0, 0), 0);
    map->BeginDraw();
    map->SetColor(200, 100, 0, 0); // replaces, whatever its alpha
    // Both corners belong to the rectangle: column 4 is filled and column 5 is not. The part left
    // of the bitmap is cut off.
    map->FillRect(-5, 2, 4, 4);
    EXPECT_EQ(pixel(bitmap, 4, 4), Rgb({200, 100, 0}));
    EXPECT_EQ(pixel(bitmap, 5, 4), Rgb({0, 0, 0}));
    map->SetDrawMode(1, 255);
    // Alpha 128 covers about half: red falls from 200 to about 100 and blue rises to 128. The
    // alpha below was 0, so it becomes 128.
    map->SetColor(0, 0, 255, 128);
    map->FillRect(0, 2, 0, 2);
    EXPECT_NEAR(pixel(bitmap, 0, 2)[0], 100, 1);
    EXPECT_NEAR(pixel(bitmap, 0, 2)[2], 128, 1);
    EXPECT_NEAR(alphaAt(bitmap, 0, 2), 128, 1);
    map->SetDrawMode(0);
    map->SetColor(1, 2, 3);
    map->Line(0, 0, 2000000000, 2000000000); // far ends cost nothing
    EXPECT_EQ(pixel(bitmap, 9, 9), Rgb({1, 2, 3}));
    map->Rect(12, 2, 15, 5);
    EXPECT_EQ(pixel(bitmap, 15, 5), Rgb({1, 2, 3}));
    // Rect() draws the outline, so the inside stays empty, unlike with FillRect().
    EXPECT_EQ(pixel(bitmap, 13, 3), Rgb({0, 0, 0}));
    map->EndDraw();
}

TEST(ClipMap, TextHasRealMetrics) {
    AutoFree<GeClipMap> map(GeClipMap::Alloc());
    map->Init(200, 40, 24);
    map->SetFont(nullptr, 20);
    const Int32 width = map->GetTextWidth("Frame"), height = map->GetTextHeight();
    EXPECT_EQ(map->GetTextWidth(""), 0);
    // The bounds are wide because the width depends on the font that is found.
    EXPECT_GT(width, 30);
    EXPECT_LT(width, 90);
    EXPECT_GT(map->GetTextWidth("Frame 1"), width);
    EXPECT_GT(height, 20);
    map->SetColor(255, 255, 255);
    map->TextAt(10, 5, "Frame");
    Int32 inside = 0, outside = 0;
    for (Int32 y = 0; y < 40; ++y)
        for (Int32 x = 0; x < 200; ++x) {
            // The threshold skips faint pixels from smoothed edges. Drawn pixels are then sorted
            // by whether they lie in the measured box, with one pixel to spare at the sides.
            const Bool drawn = pixel(*map->GetBitmap(), x, y)[0] > 100;
            (x >= 9 && x <= 11 + width && y >= 5 && y < 5 + height ? inside : outside) += drawn;
        }
    EXPECT_GT(inside, 50);
    EXPECT_EQ(outside, 0);
    map->SetFont(nullptr, 40);
    // Twice the size should give about twice the width; one and a half leaves room for rounding
    // and hinting.
    EXPECT_GT(map->GetTextWidth("Frame"), width * 3 / 2);
}

TEST(ColorProfile, DefaultsAreNamed) {
    EXPECT_EQ(ColorProfile::GetDefaultLinearRGB()->GetInfo(0), String("Linear Color Space"));
    // Compares pointers: the preference has to refer to the shared default profile itself, not an
    // equal copy.
    EXPECT_EQ(GetWorldPreferences()->GetPointer(worldPreference::workingProfile), ColorProfile::GetDefaultSRGB());
    AutoFree<BaseBitmap> bitmap = makeBitmap(1, 1, 24), copy(BaseBitmap::Alloc());
    EXPECT_EQ(bitmap->GetColorProfile(), ColorProfile::GetDefaultSRGB());
    bitmap->SetColorProfile(ColorProfile::GetDefaultLinearRGB());
    // The target has no size yet, so the copy has to take over the profile along with the picture.
    bitmap->CopyTo(copy.get());
    EXPECT_EQ(copy->GetColorProfile(), ColorProfile::GetDefaultLinearRGB());
}
