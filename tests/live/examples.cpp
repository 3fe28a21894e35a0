// The scenes that a newcomer tries first, and those of the manual's tasks.
#include "core/engine/apiUpdate.h"
#include "core/messages.h"
#include "tests/support/host.h"
#include "viewer/imageSize.h"
#include "viewer/images/imageTransfer.h"

#include <set>

class ExamplesTest : public ModuleTest {};

TEST_F(ExamplesTest, EachShowsSomething) {
    constexpr Int32 kWidth = 64, kHeight = 36;
    std::vector<std::filesystem::path> scenes;
    for (const char* folder : {LUMORA_EXAMPLES, LUMORA_EXAMPLES "/../manual/scenes"})
        for (const auto& file : std::filesystem::directory_iterator(folder))
            if (file.path().extension() == ".c4d") scenes.push_back(file.path());
    EXPECT_GE(scenes.size(), 4U);
    for (const std::filesystem::path& scene : scenes) {
        SCOPED_TRACE(scene);
        openFile(scene.string());
        for (const Int32 message : {privateMessage::startEngine, privateMessage::startRender}) {
            SpecialEventAdd(message, 0, 1);
            bench::settle();
        }
        imageSize->setResolution(kWidth, kHeight);
        requestApiUpdate("examples");

        const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
        ASSERT_TRUE(bench::waitUntil([&] { return copyRenderToBitmap(image.get()) && image->GetBw() == kWidth; }));
        std::set<Int32> tones; // a picture of anything has many
        for (Int32 i = 0; i < kWidth * kHeight; ++i) {
            Int32 red = 0, green = 0, blue = 0;
            image->GetPixel(i % kWidth, i / kWidth, red, green, blue);
            tones.insert(green);
        }
        EXPECT_GT(tones.size(), 50u);
    }
}
