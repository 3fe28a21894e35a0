// The example scene that shows the host's materials beside the same ones made with the module's.
#include "core/messages.h"
#include "tests/support/host.h"
#include "tests/support/liveImage.h"
#include "viewer/images/imageTransfer.h"

namespace {

class Twins : public ModuleTest {
protected:
    static constexpr Int32 kWidth = 560, kHeight = 240;

    // Of the middle of a ball.
    Vector meanColorOf(const BaseBitmap& image, const BaseObject& ball, const BaseObject& camera) const {
        constexpr Float kFilm = 36, kShare = 0.6;
        const Float scale = kWidth * camera.GetDataInstance()->GetFloat(500) / (kFilm * -camera.GetRelPos().z);
        const auto middleX = Int32(kWidth / 2.0 + ball.GetRelPos().x * scale),
                   middleY = Int32(kHeight / 2.0 - ball.GetRelPos().y * scale);
        const auto reach = Int32(ball.GetDataInstance()->GetFloat(1110) * scale * kShare);
        Vector sum;
        Int32 count = 0;
        for (Int32 y = -reach; y <= reach; ++y)
            for (Int32 x = -reach; x <= reach; ++x, ++count) {
                Int32 red = 0, green = 0, blue = 0;
                image.GetPixel(middleX + x, middleY + y, red, green, blue);
                sum += Vector(red, green, blue);
            }
        return sum / count;
    }
};

TEST_F(Twins, HostMaterialsLookLikeTheModulesOwn) {
    openFile(LUMORA_EXAMPLES "/materials.c4d");
    BaseDocument* document = GetActiveDocument();
    for (const Int32 message : {privateMessage::startEngine, privateMessage::startRender}) {
        SpecialEventAdd(message, 0, 1);
        bench::settle();
    }
    SpecialEventAdd(privateMessage::viewerSized, kWidth, kHeight);
    bench::settle();
    ASSERT_TRUE(bench::waitUntil(
        [] { return isImageNewest() && Lumora::ApiRenderEngine::getRenderResultStatistics().beautySamples >= 24; },
        240000));
    const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
    ASSERT_TRUE(copyRenderToBitmap(image.get()));
    ASSERT_EQ(image->GetBw(), kWidth);

    const BaseObject* camera = document->SearchObject("Camera");
    ASSERT_TRUE(camera);
    Int32 pairs = 0;
    for (const BaseObject* ball = document->GetFirstObject(); ball; ball = ball->GetNext()) {
        const BaseObject* twin = document->SearchObject(ball->GetName() + " twin");
        if (!twin) continue;
        ++pairs;
        const Vector left = meanColorOf(*image, *ball, *camera), right = meanColorOf(*image, *twin, *camera);
        const Vector apart = left - right;
        for (const Float difference : {apart.x, apart.y, apart.z})
            EXPECT_LT(std::abs(difference), 0.03 * 255) << ball->GetName().ToUtf8();
    }
    EXPECT_EQ(pairs, 12);
}

} // namespace
