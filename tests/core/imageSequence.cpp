#include "core/files/imageSequence.h"

#include "tests/support/host.h"

#include <fstream>

namespace {

using namespace bitmapShaderParam;

struct Timing {
    Int32 first, last, kind = 0, mode = 0;
    Float rate = 0; // 0: not set
    Int32 extraPasses = 0;
    Int32 rangeFrom = 0, rangeTo = 0;
};

class ImageSequenceTest : public HostTest {
protected:
    void SetUp() override { ASSERT_TRUE(shader); }

    void set(const Timing& timing) {
        shader->SetParameter(firstFrame, timing.first);
        shader->SetParameter(lastFrame, timing.last);
        shader->SetParameter(bitmapShaderParam::timing, timing.kind);
        shader->SetParameter(mode, timing.mode);
        if (timing.rate > 0) shader->SetParameter(frameRate, timing.rate);
        shader->SetParameter(extraPasses, timing.extraPasses);
        shader->SetParameter(rangeStart, BaseTime(timing.rangeFrom, 24));
        shader->SetParameter(rangeEnd, BaseTime(timing.rangeTo, 24));
    }

    AutoFree<BaseShader> shader{BaseShader::Alloc(shaderType::bitmapShader)};
};

constexpr Int32 kClamp = 0, kLoop = 1, kPingPong = 2, kOwnRate = 1, kRange = 2;

TEST_F(ImageSequenceTest, FrameFollowsTimingAndMode) {
    const struct {
        Timing timing;
        std::vector<std::pair<Int32, Int32>> frames; // of the document, of the sequence
    } cases[] = {
        {{5, 5}, {{0, 5}, {100, 5}}},
        {{-7, -9}, {{3, 0}}},
        {{0, 10, 0, kClamp}, {{0, 0}, {7, 7}, {11, 10}, {99, 10}}},
        {{0, 10, 0, kLoop}, {{10, 10}, {11, 0}, {23, 1}, {-1, 10}}},
        {{0, 10, 0, kPingPong}, {{10, 10}, {11, 9}, {20, 0}, {21, 1}, {-1, 1}}},
        {{100, 110, kOwnRate, kClamp, 12.0}, {{0, 100}, {2, 101}, {3, 101}, {4, 102}}},
        {{1, 11, kRange, kClamp, 0, 0, 24, 44}, {{0, 1}, {24, 1}, {34, 6}, {44, 11}, {90, 11}}},
        {{1, 11, kRange, kLoop, 0, 1, 24, 44}, {{24, 1}, {29, 6}, {44, 11}}},
        {{1, 11, kRange, kPingPong, 0, 1, 24, 44}, {{34, 11}, {39, 6}, {44, 1}}},
        {{1, 11, kRange, kPingPong, 0, 2, 24, 54}, {{54, 11}}},
    };
    for (const auto& row : cases) {
        set(row.timing);
        for (const auto& [frame, shown] : row.frames) {
            EXPECT_EQ(getSequenceFrame(24, shader.get(), BaseTime(frame, 24)), shown)
                << "timing " << row.timing.kind << " mode " << row.timing.mode << " frame " << frame;
        }
    }
}

TEST_F(ImageSequenceTest, FileNameGetsTheFrameOfTheDocumentsTime) {
    const AutoFree<BaseDocument> document(BaseDocument::Alloc());
    document->SetFps(25);
    document->SetTime(BaseTime(12, 25));
    EXPECT_EQ(getSequenceFrameFile(document.get(), shader.get(), "tex.0001.png"), "tex.0001.png"); // no sequence
    set({0, 20000});
    EXPECT_EQ(getSequenceFrameFile(document.get(), shader.get(), "tex.0001.png"), "tex.0012.png");
    EXPECT_EQ(getSequenceFrameFile(document.get(), shader.get(), "/shot01/tex.png"), "/shot01/tex.png");
    EXPECT_EQ(getSequenceFrameFile(document.get(), shader.get(), "/shot01/clip2.mp4"), "/shot01/clip2.mp4");
    EXPECT_EQ(getSequenceFrameFile(document.get(), shader.get(), ""), "");
    document->SetTime(BaseTime(12345, 25));
    EXPECT_EQ(getSequenceFrameFile(document.get(), shader.get(), "/shot01/tex.0001.png"), "/shot01/tex.12345.png");
}

TEST_F(ImageSequenceTest, RangeCoversTheFilesOnTheDisk) {
    const auto touch = [&](const std::string& name) { std::ofstream(home.path + "/" + name) << name; };
    for (const char* name : {"tex.0003.png", "tex.0017.png", "tex.0100.png", "other.0500.png", "vertex.0600.png",
                             "tex.0700.txt", "tex.a0800.png"})
        touch(name);
    const Filename file(home.path + "/tex.0017.png");
    Int32 first = INT32_MAX, last = INT32_MIN, digits = -1;
    getSequenceRange(file, first, last, digits);
    EXPECT_EQ(std::tuple(first, last, digits), std::tuple(3, 100, 4));

    touch("tex.7.png");
    getSequenceRange(file, first, last, digits);
    EXPECT_EQ(digits, 0); // widths differ

    first = 5, last = 6, digits = 7;
    getSequenceRange(Filename(home.path + "/plain.png"), first, last, digits);
    EXPECT_EQ(std::tuple(first, last, digits), std::tuple(5, 6, 7));
}

TEST(ImageSequenceNames, DigitsAndPatterns) {
    const struct {
        const char *name, *digits;
        Int32 position;
    } runs[] = {{"tex.0001.png", "0001", 4}, {"0001.png", "0001", 0}, {"s.0001.jp2", "0001", 2}, {"s.0001", "0001", 2},
                {"s.jp2", "", -1},           {"a12b34c", "34", 4},    {"abc", "", -1},           {"", "", -1}};
    for (const auto& row : runs) {
        Int32 position = -1;
        EXPECT_EQ(getTrailingDigits(row.name, position), row.digits);
        EXPECT_EQ(position, row.position) << row.name;
    }

    const struct {
        const char *name, *pattern;
        Int32 digits, count;
    } patterns[] = {
        {"/a/tex.0001.png", "tex.%04d.png", 4, 1},
        {"shot_12_005.exr", "shot_%02d_%03d.exr", 2, 2},
        {"1_12_005.exr", "1_%02d_%03d.exr", 2, 2},
        {"v2_0001.exr", "v2_%04d.exr", 4, 1},
        {"0001.png", "%04d.png", 4, 1},
        {"wood.1001.jp2", "wood.%04d.jp2", 4, 1},
        {"wood.png", "wood.png", 0, 0},
        {"50%_07.png", "%02d%%_%02d.png", 2, 2}, // a percent sign is no field
    };
    for (const auto& row : patterns) {
        Int32 digits = -1, count = -1;
        EXPECT_EQ(makeSequencePattern(row.name, digits, count), row.pattern);
        EXPECT_EQ(std::pair(digits, count), std::pair(row.digits, row.count)) << row.name;
    }

    EXPECT_TRUE(isMovieFile("CLIP.MOV"));
    EXPECT_TRUE(isMovieFile("/a/b.mp4"));
    EXPECT_FALSE(isMovieFile("clip.mkv"));
}

} // namespace
