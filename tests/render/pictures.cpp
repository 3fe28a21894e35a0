// What is put behind, over and beside the picture of a final frame.
#include "core/flags.h"
#include "platform/engine/testing.h"
#include "res/description/VPrenderer.h"
#include "tests/support/pictureViewer.h"
#include "tests/support/renderData.h"
#include "viewer/region.h"

#include <array>
#include <cmath>
#include <fstream>

using namespace videoPostParam;

namespace {

// A white ball in white light, before white paper: nothing can be seen.
constexpr const char* kScene = R"(scene 1
1029499 = container 1029499 { 3001 = 2 3063 = 16 3066 = 1 3185 = 1 3190 = (1 1 1) }
renderdata { 5008 = 300.0 5009 = 100.0 videopost 1029525 { } }
object sphere "Ball" { 1110 = 150.0 tag texture { 1010 = @white } tag phong }
object background { tag texture { 1010 = @paper } }
material "Lumora material" @white { 2509 = 2510 2515 = (1 1 1) }
material "Lumora material" @paper { 2517 = @paperColor shader "Rgb spectrum" @paperColor { 1200 = (1 1 1) } }
material "Lumora material" "Red" { 2517 = @red shader "Rgb spectrum" @red { 1200 = (1 0 0) } }
)";

// Each test starts with the scene above freshly opened, changes settings or objects in it,
// renders, and then looks at single pixels of what has reached the picture viewer.
class FinalPictureTest : public ModuleTest {
protected:
    void SetUp() override {
        ModuleTest::SetUp();
        openText(kScene);
        document = GetActiveDocument();
    }
    // It returns a reference into the first video post of the active render data, so what is set
    // here counts from the next render on.
    BaseContainer& options() const { return *document->GetActiveRenderData()->GetFirstVideoPost()->GetDataInstance(); }

    void paintRed(BaseObject& object) const {
        // The walk has no test for the end of the list, so the scene must hold a material named
        // "Red".
        BaseMaterial* red = document->GetFirstMaterial();
        while (red->GetName() != "Red") red = red->GetNext();
        // An object that has a texture tag gets its material exchanged; one without, such as a new
        // foreground, gets a tag first.
        BaseTag* tag = object.GetTag(tagType::texture);
        static_cast<TextureTag*>(tag ? tag : object.MakeTag(tagType::texture))->SetMaterial(red);
    }

    using Pixel = std::array<Float32, 3>;
    // The viewer is emptied first, so that the first picture can only come from this render. If
    // none arrives, the result is a black picture of full size, so callers may index it and fail
    // on the values.
    std::vector<Pixel> render() const {
        clearPictureViewer();
        EXPECT_EQ(renderFrames(document), renderResult::ok) << viewerStatus().text.ToUtf8();
        const std::vector<ViewerPicture> pictures = viewerPictures();
        return pictures.empty() ? std::vector<Pixel>(kWidth * kHeight) : read(*pictures[0].image);
    }
    // Rows are read one after another into one block, with the size of a pixel as the step, so
    // pixel (x, y) lies at y * 300 + x. The image must be at least kWidth by kHeight.
    static std::vector<Pixel> read(const BaseBitmap& image) {
        std::vector<Pixel> pixels(kWidth * kHeight);
        for (Int32 y = 0; y < kHeight; ++y)
            image.GetPixelCnt(0, y, kWidth, &pixels[std::size_t(y) * kWidth], sizeof(Pixel), colorMode::RGBFloat);
        return pixels;
    }
    // Green stands for brightness, which is enough as long as the picture is grey.
    static Float32 brightnessAt(const std::vector<Pixel>& pixels, Int32 x, Int32 y) {
        return pixels[std::size_t(y) * kWidth + std::size_t(x)][1];
    }

    // These must equal parameters 5008 and 5009 of the scene, as all indices are worked out from
    // them.
    static constexpr Int32 kWidth = 300, kHeight = 100;
    BaseDocument* document = nullptr;
};

} // namespace

TEST_F(FinalPictureTest, MeetsItsBackgroundWithoutRims) {
    constexpr Float32 kDarkest = 0.85F, kBrightest = 1.15F; // after tone mapping, and with noise
    constexpr std::pair<Int32, Int32> kForms[] = {{0, 0}, {0, 1}, {0, 2}, {1, 1}};
    for (const auto& [space, alpha] : kForms) {
        SCOPED_TRACE(testing::Message() << "color space " << space << ", alpha " << alpha);
        options().SetInt32(colorChoice, space);
        options().SetInt32(premultipliedAlpha, alpha);
        const std::vector<Pixel> pixels = render();
        // Arrays compare by their first element first, so least[0] is the smallest red of the
        // whole picture and most[0] the largest. A dark or bright rim around the ball would show
        // in one of them.
        const auto [least, most] = std::ranges::minmax(pixels);
        EXPECT_GT(least[0], kDarkest);
        EXPECT_LT(most[0], kBrightest);
    }
    // The last pair of settings is still in force here. The foreground has to cover ball and
    // background alike, so each pixel is checked.
    BaseObject* foreground = BaseObject::Alloc(objectType::foreground);
    document->InsertObject(foreground);
    paintRed(*foreground);
    for (const auto& [red, green, blue] : render()) ASSERT_TRUE(red > 0.9F && green < 0.01F && blue < 0.01F);
}

TEST_F(FinalPictureTest, ShowsItsBackgroundInPlaceOfAKeptEnvironment) {
    constexpr Int32 kKeepEnvironment = 3067;
    document->GetDataInstance()->GetContainerInstance(documentParam::renderSettings)->SetBool(kKeepEnvironment, true);
    BaseObject* background = document->GetFirstObject();
    while (background->GetType() != objectType::background) background = background->GetNext();
    paintRed(*background);
    // The first pixel lies in a corner, where the background is seen and not the ball.
    const auto [red, green, blue] = render().front();
    EXPECT_TRUE(red > 0.9F && green < 0.01F && blue < 0.01F);
}

// The host says what its picture is to hold by the profile that it has when the render begins.
TEST_F(FinalPictureTest, SuitsAHostThatKeepsItsPicturesLinear) {
    struct LinearHost : VideoPostData {
        void AllocateBuffers(BaseVideoPost*, Render* render, BaseDocument*) override {
            render->GetBuffer(renderBuffer::rgba, 0)->SetColorProfile(ColorProfile::GetDefaultLinearRGB());
        }
    };
    constexpr Int32 kLinearHost = 1000009;
    ASSERT_TRUE(RegisterVideoPostPlugin(
        kLinearHost, "Linear host", 0, []() -> NodeData* { return new LinearHost; }, "", 0, 0));
    const auto renderGrey = [&](Int32 type) {
        options().SetInt32(videoPostParam::bufferType, type);
        return brightnessAt(render(), kWidth / 2, kHeight / 2);
    };
    constexpr Int32 kExposure = 3041;
    // The grey has to stay well below white: 1 is 1 both in sRGB and in linear light, so a white
    // pixel could not show which of the two was written.
    document->GetDataInstance()->GetContainerInstance(documentParam::renderSettings)->SetFloat(kExposure, 0.25);
    // Both values are taken before the host's video post is in the scene, as the measure for the
    // two renders after it.
    const Float32 bytes = renderGrey(0), floats = renderGrey(1);
    RenderData* renderData = document->GetActiveRenderData();
    // It goes in behind the first video post, because options() takes whichever is first.
    renderData->InsertVideoPost(BaseVideoPost::Alloc(kLinearHost), renderData->GetFirstVideoPost());
    // Type 0 is now expected in linear light: a grey of 0.5 before has to become about 0.21. Type
    // 1 has to stay as it was.
    EXPECT_NEAR(renderGrey(0), TransformColor(Vector(bytes), colorCode::srgbToLinear).x, 0.02);
    EXPECT_NEAR(renderGrey(1), floats, 0.02);
}

TEST_F(FinalPictureTest, BearsLinesOfInformation) {
    constexpr Int32 kLine = 20;
    Lumora::Testing::setSlaves({{0x0A000001, "one"}});
    for (const Bool overNetwork : {false, true}) {
        SCOPED_TRACE(overNetwork);
        options().SetBool(stamp, true);
        options().SetBool(netRendering, overNetwork);
        const std::vector<Pixel> pixels = render();
        // Row 80 belongs to the lowest line, which is dark up to the right edge. Row 60 belongs to
        // the line above it, which is there only with netRendering and starts at the left.
        EXPECT_LT(brightnessAt(pixels, kWidth - 1, kHeight - kLine), 0.1F);
        EXPECT_EQ(brightnessAt(pixels, 0, kHeight - 2 * kLine) < 0.1F, overNetwork);
        EXPECT_GT(brightnessAt(pixels, kWidth - 1, kHeight - 2 * kLine), 0.9F); // as wide as its text
    }
}

TEST_F(FinalPictureTest, AcesAndDeepImagesLieBesideIt) {
    constexpr std::size_t kVersion = 4; // where the file says what it is
    // Deep data is bit 11 of the version field, which is stored with its low byte first: 11 = 8 +
    // 3, hence bit 3 of the second byte.
    constexpr char kIsDeep = 0x08;
    options().SetInt32(colorChoice, 1);
    options().SetInt32(outputType, outputAces);
    // The ending given here does not last: the file is read back below as aces0000.exr, with the
    // frame number and the ending of its format.
    options().SetFilename(acesFile, Filename(home.path + "/images/aces.tif"));
    options().SetBool(saveDeepImage, true);
    options().SetFilename(deepFile, Filename(home.path + "/images/deep"));
    paintRed(*document->SearchObject("Ball"));
    const std::vector<Pixel> picture = render();
    const AutoFree<BaseBitmap> aces(BaseBitmap::Alloc());
    ASSERT_EQ(aces->Init(Filename(home.path + "/images/aces0000.exr")), imageResult::IMAGERESULT_OK);
    const std::size_t middle = kWidth * (kHeight / 2) + kWidth / 2;
    const Pixel linear = picture[middle], wide = read(*aces)[middle];
    // Red, in the primaries of ACES.
    EXPECT_GT(linear[0], 0.1F);
    // Dividing by the red of the picture takes out how brightly the ball is lit: a red of 0.5 has
    // to lie in the file as about 0.22, 0.045 and 0.009.
    const Float32 expected[] = {0.4396F, 0.0898F, 0.0174F};
    for (std::size_t i = 0; i < 3; ++i) EXPECT_NEAR(wide[i] / linear[0], expected[i], 0.01) << i;

    std::ifstream deep(home.path + "/images/deep0000.exr", std::ios::binary);
    char head[8] = {};
    ASSERT_TRUE(deep.read(head, sizeof head));
    EXPECT_TRUE(head[kVersion + 1] & kIsDeep);
}

TEST_F(FinalPictureTest, EndsWhereTheViewersRegionDoes) {
    BaseObject* background = document->GetFirstObject()->GetNext();
    BaseObject::Free(background);
    AttributeView view({document->GetActiveRenderData()->GetFirstVideoPost()});
    view.press(DescID(regionButton));
    constexpr Int32 kEnd = 178;
    EXPECT_GT(brightnessAt(render(), kEnd, kHeight / 2), 0.5); // nothing was drawn there
    // Borders are shares of the picture, measured inwards from each edge: 1 - 178.5 / 300 = 0.405
    // from the right. The half pixel keeps rounding errors from moving the end, so column 177 is
    // the last one drawn.
    regions->borders = {.left = 0.1, .top = 0.1, .right = 1 - (kEnd + 0.5) / kWidth, .bottom = 0.1};
    view.press(DescID(regionButton));
    EXPECT_GT(brightnessAt(render(), kEnd, kHeight / 2), 0.5); // it has a switch of its own
    // Only now does the region count; the button before merely took over its borders.
    view.edit(DescID(regionOn), true);
    const std::vector<Pixel> pixels = render();
    EXPECT_GT(brightnessAt(pixels, kEnd - 1, kHeight / 2), 0.5);
    EXPECT_EQ(brightnessAt(pixels, kEnd, kHeight / 2), 0);
}

// Also in the first render after a start, before any window has asked for the looks.
TEST_F(FinalPictureTest, HasTheChosenLook) {
    constexpr Int32 kDark = 2;
    setenv("OCIO", writeOcioConfig(home.path).c_str(), true);
    options().SetInt32(colorChoice, colorOcio);
    options().SetString(ocioSpace, "linear");
    options().SetInt32(videoPostParam::ocioLook, kDark);
    // The test is about the first start of the engine, so it stops if the engine is running
    // already.
    ASSERT_FALSE(engineStarted);
    EXPECT_NEAR(brightnessAt(render(), kWidth / 2, kHeight / 2), 0.25, 0.05);
}

TEST_F(FinalPictureTest, NeedsTheColorSpaceThatWasAskedFor) {
    options().SetInt32(colorChoice, colorOcio); // and none is chosen
    // render() would report this refusal as a failure, so the frames are rendered directly.
    EXPECT_EQ(renderFrames(document), renderResult::assetMissing);
    ASSERT_FALSE(askedQuestions().empty());
    EXPECT_TRUE(askedQuestions().back().text.Contains("OCIO color space"));
    // The refusal must not last: with another color space, render() itself checks that the next
    // attempt succeeds.
    options().SetInt32(colorChoice, 0);
    render();
}
