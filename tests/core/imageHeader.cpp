#include "core/files/imageHeader.h"

#include "tests/support/host.h"

namespace {

std::string makePng(char colorType, std::initializer_list<std::string> parts) {
    const auto part = [](const std::string& name, const std::string& content) {
        return std::string{0, 0, 0, char(content.size())} + name + content + "sums";
    };
    std::string png =
        "\x89PNG\r\n\x1A\n" + part("IHDR", std::string(8, '\1') + '\10' + colorType + std::string(3, '\0'));
    for (const std::string& name : parts) png += part(name, "content");
    return png;
}

} // namespace

TEST_F(HostTest, ImageFilesTellOfTheirAlphaChannel) {
    enum ColorType : char { grey = 0, rgb = 2, palette = 3, greyAlpha = 4, rgba = 6 };
    const struct {
        const char* what;
        std::string bytes;
        Bool expected;
    } cases[] = {{"jpeg", "\xFF\xD8\xFF\xE0 and more", false},
                 {"grey", makePng(grey, {"IDAT"}), false},
                 {"colours", makePng(rgb, {"pHYs", "IDAT", "tRNS"}), false},
                 {"clear palette", makePng(palette, {"PLTE", "tRNS", "IDAT"}), true},
                 {"grey with alpha", makePng(greyAlpha, {"IDAT"}), true},
                 {"colours with alpha", makePng(rgba, {"IDAT"}), true},
                 {"cut off", makePng(rgb, {}), true},
                 {"another format", "II*", true}};
    const std::string path = home.path + "/image";
    for (const auto& [what, bytes, expected] : cases) {
        std::ofstream(path, std::ios::binary) << bytes;
        EXPECT_EQ(mayHaveAlpha(Filename(path)), expected) << what;
    }
    EXPECT_TRUE(mayHaveAlpha(Filename(home.path + "/missing.png")));
}
