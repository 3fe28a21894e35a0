// Files and layers of the render passes, over a short sequence of the example scene.
#include "catalogues/pluginIds.h"
#include "core/engine/engineOwner.h"
#include "core/nodes/parameter.h"
#include "platform/engine/testing.h"
#include "res/description/LumoraObjectTag.h"
#include "res/description/VPrenderer.h"
#include "tests/support/module.h"
#include "tests/support/pictureViewer.h"

#include <OpenImageIO/imagebufalgo.h>
#include <csignal>
#include <regex>
#include <set>
#include <sys/resource.h>

namespace {

class PassFilesThreadsTest : public ModuleTest {
protected:
    void SetUp() override {
        ModuleTest::SetUp();
        openFile(LUMORA_EXAMPLES "/passes.c4d");
        document = GetActiveDocument();
        BaseContainer& settings = *document->GetActiveRenderData()->GetDataInstance();
        settings.SetFloat(renderDataParam::width, kWidth);
        settings.SetFloat(renderDataParam::height, kHeight);
        useFrames(0, 1);
        setSamples(2);
        options().SetFilename(videoPostParam::passFile, Filename(home.path + "/passes/shot"));
    }
    BaseContainer& options() const { return *document->GetActiveRenderData()->GetFirstVideoPost()->GetDataInstance(); }
    void setSamples(Int32 samples) const {
        constexpr Int32 kPathTracingSamples = 3063;
        setRenderSetting(document, kPathTracingSamples, samples);
    }
    void useFrames(Int32 from, Int32 to) const {
        BaseContainer& settings = *document->GetActiveRenderData()->GetDataInstance();
        settings.SetTime(renderDataParam::from, BaseTime(from, kFps));
        settings.SetTime(renderDataParam::to, BaseTime(to, kFps));
    }
    Int32 render() const { return renderFrames(document); }
    std::set<std::string> files() const {
        std::set<std::string> names;
        const std::filesystem::path folder = home.path + "/passes";
        if (std::filesystem::exists(folder))
            for (const auto& file : std::filesystem::recursive_directory_iterator(folder))
                if (file.is_regular_file()) names.insert(file.path().lexically_relative(folder).string());
        return names;
    }
    using Colors = std::vector<std::array<Float32, 3>>;
    static Colors read(const BaseBitmap& image) {
        EXPECT_EQ(image.GetBw(), kWidth);
        Colors colors(kWidth * kHeight, {0, 0, 0});
        for (Int32 y = 0; y < kHeight; ++y)
            image.GetPixelCnt(0, y, kWidth, &colors[std::size_t(y) * kWidth], 12, colorMode::RGBFloat);
        return colors;
    }
    Colors read(const std::string& name) const {
        const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
        EXPECT_EQ(image->Init(Filename(home.path + "/passes/" + name)), imageResult::IMAGERESULT_OK) << name;
        return read(*image);
    }
    static Colors layer(const std::string& name) { // of the last picture
        const MultipassBitmap& picture = *viewerPictures().back().image;
        for (Int32 i = 0; i < picture.GetLayerCount(); ++i) {
            GeData value;
            picture.GetLayerNum(i)->GetParameter(layerParam::MPBTYPE_NAME, value);
            if (value.GetString().ToUtf8() == name) return read(*picture.GetLayerNum(i));
        }
        ADD_FAILURE() << "no layer " << name;
        return Colors(kWidth * kHeight);
    }
    static Colors add(const std::vector<Colors>& passes) {
        Colors sum = passes.at(0);
        for (std::size_t i = 1; i < passes.size(); ++i)
            for (std::size_t p = 0; p < sum.size(); ++p)
                for (std::size_t c = 0; c < 3; ++c) sum[p][c] += passes[i][p][c];
        return sum;
    }
    static Float32 difference(const Colors& a, const Colors& b) {
        Float32 most = 0;
        for (std::size_t p = 0; p < a.size(); ++p)
            for (std::size_t c = 0; c < 3; ++c) most = std::max(most, std::abs(a[p][c] - b[p][c]));
        return most;
    }
    static Float32 brightest(const Colors& colors) { return difference(colors, Colors(colors.size(), {0, 0, 0})); }

    static constexpr Int32 kWidth = 48, kHeight = 27, kFps = 25;
    BaseDocument* document = nullptr;
};

} // namespace

TEST_F(PassFilesThreadsTest, PassesAddUpToThePictureInFilesAndLayers) {
    enum : Int32 { hostExr = 3, engineExr = 8 };
    options().SetBool(videoPostParam::multiLayerFile, false);
    for (const Int32 format : {hostExr, engineExr}) {
        SCOPED_TRACE(format);
        clearPictureViewer();
        std::filesystem::remove_all(home.path + "/passes");
        options().SetInt32(videoPostParam::passFormat, format);
        ASSERT_EQ(render(), renderResult::ok) << viewerStatus().text.ToUtf8();
        EXPECT_EQ(files().size(), 2 * 7u);
        ASSERT_EQ(viewerPictures().size(), 2u);
        std::vector<Colors> pictures;
        for (const ViewerPicture& picture : viewerPictures()) {
            const std::string ending = "_000" + std::to_string(picture.frame) + ".exr";
            std::vector<Colors> passes, layers;
            for (const std::string& name : files())
                if (name.ends_with(ending)) passes.push_back(read(name));
            ASSERT_EQ(passes.size(), 7u);
            const Colors beauty = read(*picture.image);
            // The picture is among the files.
            EXPECT_LT(difference(add(passes), add({beauty, beauty})), 1e-3);
            ASSERT_EQ(picture.image->GetLayerCount(), 7);
            for (Int32 i = 1; i < 7; ++i) layers.push_back(read(*picture.image->GetLayerNum(i)));
            EXPECT_LT(difference(add(layers), beauty), 1e-3);
            EXPECT_GT(brightest(beauty), 0.1);
            pictures.push_back(beauty);
        }
        EXPECT_GT(difference(pictures[0], pictures[1]), 0.05); // the lamp has moved
    }
}

TEST_F(PassFilesThreadsTest, TemplatesPutPassesTogether) {
    using namespace videoPostParam;
    useFrames(0, 0);
    const auto renderWith = [&](Int32 choice) {
        options().SetInt32(outputTemplate, choice);
        answerPopup(10); // in place of the first output
        AttributeView({document->GetActiveRenderData()->GetFirstVideoPost()}).press(DescID(templateButton));
        EXPECT_EQ(render(), renderResult::ok);
    };
    const auto combine = [](Colors colors, const Colors& others, auto&& rule) {
        for (std::size_t p = 0; p < colors.size(); ++p)
            for (std::size_t c = 0; c < 3; ++c) colors[p][c] = rule(colors[p][c], others[p][c]);
        return colors;
    };
    renderWith(wireframeTemplate);
    const Colors lines = layer("Wireframe");
    EXPECT_GT(brightest(lines), 0.5);
    EXPECT_LT(difference(layer("Out1"), combine(layer("RGBA"), lines, [](auto a, auto b) { return a * (1 - b); })),
              1e-3);

    renderWith(postShadowOcclusionTemplate);
    Colors expected = layer("RGBA");
    for (const char* name : {"Ambient Occlusion", "Shadow"}) {
        EXPECT_GT(brightest(layer(name)), 0.9) << name;
        expected = combine(expected, layer(name), std::multiplies<Float32>());
    }
    EXPECT_GT(brightest(expected), 0.1);
    EXPECT_LT(difference(layer("Out1"), expected), 1e-3); // the scene has no post-processing

    // The box alone, on white ground that has its shadow.
    document->SearchObject("Box")->MakeTag(pluginId::LumoraObjectTag)->SetParameter(objectTagParam::renderLayer, 2);
    options().SetBool(renderLayerOn, true);
    renderWith(renderLayerTemplate);
    const auto shade = [](auto a, auto b) { return (1 - a) * (1 - b); };
    expected = combine(layer("Layer reflections"), layer("Layer shadows"), shade);
    const Colors ground(expected.size(), {1, 1, 1}), box = layer("RGBA"), output = layer("Out1");
    EXPECT_GT(difference(expected, ground), 0.2);
    Float32 most = 0;
    for (std::size_t i = 0; i < box.size(); ++i)
        if (box[i] == Colors::value_type{}) most = std::max(most, difference({output[i]}, {expected[i]}));
    EXPECT_LT(most, 1e-3);
}

class LightMixThreadsTest : public PassFilesThreadsTest {
protected:
    enum : Int32 { lightId = 1822, firstLight = 2, firstSwitch = 1700, lights = 10, step = 6 };

    // A mixer, and beside it the pass of the first lamp.
    void SetUp() override {
        using namespace videoPostParam;
        PassFilesThreadsTest::SetUp();
        useFrames(0, 0);
        BaseVideoPost* videoPost = document->GetActiveRenderData()->GetFirstVideoPost();
        answerPopup(Int32(Lumora::NodeType::lightAov));
        AttributeView view({videoPost});
        view.press(DescID(addAovButton));
        setPrmInt(options().GetLink(firstAov + options().GetInt32(aovCount) - 1, document), lightId, firstLight);
        setPrmInt(videoPost, outputTemplate, lightMixTemplate);
        view.press(DescID(templateButton));
    }
    void mixFirstLight(const Vector& color, Float power) const {
        BaseList2D* mixer = options().GetLink(videoPostParam::firstAovInput, document);
        for (Int32 light = 0; light < lights; ++light)
            mixer->SetParameter(firstSwitch + light * step, light == firstLight);
        mixer->SetParameter(firstSwitch + firstLight * step + 1, color);
        mixer->SetParameter(firstSwitch + firstLight * step + 2, power);
    }
};

TEST_F(LightMixThreadsTest, ColorsCountInTheFirstRenderToo) {
    mixFirstLight(Vector(0.5), 1);
    EXPECT_EQ(render(), renderResult::ok);
    Colors expected = layer("Light pass 1");
    EXPECT_GT(brightest(expected), 0.1);
    for (auto& color : expected)
        for (Float32& part : color) part /= 2;
    EXPECT_LT(difference(layer("Out1"), expected), 1e-3);
}

TEST_F(LightMixThreadsTest, LightsAreMixedAfterwards) {
    EXPECT_EQ(render(), renderResult::ok);
    EXPECT_LT(difference(layer("Out1"), layer("RGBA")), 1e-3); // all of them, as they are
    const std::string file = readFile(home.path + "/passes/" + *files().begin());
    for (const char* pass : {"Ambient light", "Sun light", "Light pass 1", "Light pass 8"})
        EXPECT_NE(file.find(pass), file.npos) << pass; // the user's own one takes the place of none

    mixFirstLight(Vector(1, 0, 0), 2);
    EXPECT_EQ(render(), renderResult::ok);
    Colors expected = layer("Light pass 1");
    EXPECT_GT(brightest(expected), 0.1);
    for (auto& [red, green, blue] : expected) red *= 2, green = blue = 0;
    EXPECT_LT(difference(layer("Out1"), expected), 1e-3);
}

TEST_F(PassFilesThreadsTest, MasksDoNotOverlapAndTheNextFrameIsWhole) {
    constexpr Int32 kPng = 6;
    Int32 layer = 0;
    for (const char* name : {"Glass ball", "Mirror ball", "Box"}) {
        BaseTag* tag = document->SearchObject(name)->MakeTag(pluginId::LumoraObjectTag);
        tag->SetParameter(objectTagParam::renderLayer, ++layer + 1);
        options().SetBool(videoPostParam::firstLayerMask + layer, true); // the first layer is everything else
    }
    options().SetInt32(videoPostParam::passFormat, kPng);
    options().SetInt32(videoPostParam::aovCount, 1);
    options().SetLink(videoPostParam::firstAov, options().GetLink(videoPostParam::firstAov + 2, document)); // diffuse
    options().SetBool(videoPostParam::includeBeauty, false);
    ASSERT_EQ(render(), renderResult::ok) << viewerStatus().text.ToUtf8();
    for (const char* frame : {"0000", "0001"}) {
        std::vector<Colors> masks;
        for (const std::string& name : files())
            if (name.find("mask") != std::string::npos && name.ends_with(std::string(frame) + ".png")) {
                masks.push_back(read(name));
                EXPECT_GT(brightest(masks.back()), 0.9) << name;
            }
        ASSERT_EQ(masks.size(), 3u);
        EXPECT_LT(brightest(add(masks)), 1.01);
    }
    EXPECT_EQ(files().size(), 2 * 4u);
    const auto pictures = viewerPictures();
    ASSERT_EQ(pictures.size(), 2u);
    const Colors whole = read(*pictures[1].image);
    const auto black = std::size_t(std::ranges::count(whole, Colors::value_type{}));
    EXPECT_LT(black, whole.size() / 10); // the second frame shows everything again
}

// Whatever the files are like, and however the objects are sent, compositing programs can pick from them.
TEST_F(PassFilesThreadsTest, IdsKeepAllTheirBitsAndNames) {
    constexpr Int32 kObjectNames = 4, kType = 995, kCryptoType = 1821;
    enum : Int32 { bytes, halves, floats };
    enum : Int32 { zip = 3, pxr24 = 5, dwaa = 8 };
    enum : Int32 { hostExr = 3, png = 6, engineExr = 8 };
    enum : Int32 { whole = 0, none = 0, all, found };
    useFrames(0, 0);
    setSamples(16);
    BaseList2D* aov = options().GetLink(videoPostParam::firstAov, document);
    aov->SetParameter(kType, Int32(Lumora::NodeType::cryptomatteAov));
    aov->SetParameter(kCryptoType, kObjectNames);
    options().SetInt32(videoPostParam::aovCount, 1);
    options().SetBool(videoPostParam::includeBeauty, false);
    const struct {
        Int32 format, depth, compression;
        Bool multiLayer;
        Int32 send = videoPostParam::updateFrames, moving = all;
        Bool hasMask = false; // of a render layer, which is rendered after the picture
    } kFiles[] = {{engineExr, floats, zip, false},
                  {engineExr, halves, dwaa, false, whole},
                  {engineExr, halves, pxr24, true},
                  {hostExr, halves, dwaa, true, videoPostParam::updateFrames, none},
                  {hostExr, halves, zip, false},
                  {png, bytes, zip, false, videoPostParam::updateFrames, found},
                  {png, bytes, zip, false, whole, all, true}};
    std::vector<Colors> ids;
    for (const auto& [format, depth, compression, multiLayer, send, moving, hasMask] : kFiles) {
        SCOPED_TRACE(format * 100 + compression);
        std::filesystem::remove_all(home.path + "/passes");
        options().SetInt32(videoPostParam::passFormat, format);
        options().SetInt32(videoPostParam::passDepth, depth);
        options().SetInt32(videoPostParam::exrCompression, compression);
        options().SetBool(videoPostParam::multiLayerFile, multiLayer);
        options().SetInt32(videoPostParam::sendMode, send);
        options().SetInt32(videoPostParam::analysisMode, moving);
        options().SetBool(videoPostParam::firstLayerMask, hasMask);
        ASSERT_EQ(render(), renderResult::ok);
        ASSERT_EQ(files().size(), hasMask ? 2u : 1u);
        const std::string name = *files().begin(); // "Crypto..." comes before the mask
        ids.push_back(read(name));
        EXPECT_EQ(ids.back(), ids.front());
        const std::string file = readFile(home.path + "/passes/" + name);
        EXPECT_NE(file.find("cryptomatte/"), file.npos);
        EXPECT_TRUE(std::regex_search(file, std::regex(R"("Mirror ball":"[0-9a-f]{8}")")));
    }
    std::set<Float32> names, shares;
    for (const auto& [id, share, next] : ids[0]) names.insert(id), shares.insert(share);
    EXPECT_GT(names.size(), 4u);
    EXPECT_GT(shares.size(), 8u); // smooth edges
}

// Laid over each other, the samples of a pixel are what the pass shows there without depth, also of the sky.
TEST_F(PassFilesThreadsTest, DeepImagesHoldThePassesWhole) {
    constexpr Int32 kDeepImage = 3185, kDeepRenderPasses = 3186, kSurroundings = 3190;
    BaseContainer& settings = *document->GetDataInstance()->GetContainerInstance(documentParam::renderSettings);
    settings.SetVector(kSurroundings, Vector(1));
    BaseObject* wall = document->SearchObject("Wall");
    BaseObject::Free(wall);
    useFrames(0, 0);
    const auto pathOf = [&](const std::string& name) { return home.path + "/passes/" + name; };
    const auto renderFile = [&](const std::string& name, Bool isDeep) {
        EXPECT_EQ(render(), renderResult::ok) << viewerStatus().text.ToUtf8();
        OIIO::ImageBuf file(pathOf(name) + "0000.exr");
        EXPECT_TRUE(file.read(0, 0, true)) << file.geterror();
        EXPECT_EQ(file.deep(), isDeep);
        return isDeep ? OIIO::ImageBufAlgo::flatten(file) : file;
    };
    options().SetFilename(videoPostParam::passFile, Filename(pathOf("flat")));
    const OIIO::ImageBuf flat = renderFile("flat", false);
    settings.SetBool(kDeepImage, true);
    options().SetFilename(videoPostParam::passFile, Filename(pathOf("deep")));
    options().SetBool(videoPostParam::saveDeepImage, true);
    options().SetFilename(videoPostParam::deepFile, Filename(pathOf("beauty")));
    EXPECT_EQ(renderFile("beauty", true).spec().nchannels, 6);
    options().SetFilename(videoPostParam::deepFile, Filename(pathOf("image")));
    settings.SetBool(kDeepRenderPasses, true);
    for (const std::string name : {"deep", "image"}) {
        const OIIO::ImageBuf deep = renderFile(name, true);
        for (const std::string channel : {"Environment.R", "Diffuse.R", "Reflection.R", "Refraction.R"}) {
            SCOPED_TRACE(name + ", " + channel);
            const int inFlat = flat.spec().channelindex(channel), inDeep = deep.spec().channelindex(channel);
            ASSERT_TRUE(inFlat >= 0 && inDeep >= 0);
            float most = 0;
            for (Int32 y = 0; y < kHeight; ++y)
                for (Int32 x = 0; x < kWidth; ++x) {
                    const float value = flat.getchannel(x, y, 0, inFlat);
                    most = std::max(most, value);
                    ASSERT_NEAR(deep.getchannel(x, y, 0, inDeep), value, 1e-4) << x << ", " << y;
                }
            EXPECT_GT(most, 0.1F);
        }
    }
}

// Beside a pass that takes more samples than the picture.
TEST_F(PassFilesThreadsTest, SamplesInStepsMakeTheSamePicture) {
    constexpr Int32 kType = 995;
    useFrames(0, 0);
    setSamples(8);
    options().GetLink(videoPostParam::firstAov, document)->SetParameter(kType, Int32(Lumora::NodeType::zDepthAov));
    ASSERT_EQ(render(), renderResult::ok);
    const Colors atOnce = layer("RGBA");
    options().SetInt32(videoPostParam::sampleStep, 3);
    ASSERT_EQ(render(), renderResult::ok);
    EXPECT_LT(difference(layer("RGBA"), atOnce), 1e-4);
}

TEST_F(PassFilesThreadsTest, FactsAreSampledAsAsked) {
    enum : Int32 { spread, filtered, centered, kType = 995, kOpacityOn = 2571, kOpacity = 2547 };
    useFrames(0, 0);
    options().GetLink(videoPostParam::firstAov, document)->SetParameter(kType, Int32(Lumora::NodeType::positionAov));
    const auto renderFacts = [&] {
        EXPECT_EQ(render(), renderResult::ok);
        return layer("Position");
    };
    const Colors soft = renderFacts();
    options().SetInt32(videoPostParam::infoSampling, centered);
    EXPECT_GT(difference(renderFacts(), soft), 0.01); // no pixel mixes two places
    for (BaseMaterial* each = document->GetFirstMaterial(); each; each = each->GetNext()) {
        each->SetParameter(kOpacityOn, true);
        each->SetParameter(kOpacity, 0.5);
    }
    options().SetFloat(videoPostParam::opacityThreshold, 0.6);
    EXPECT_EQ(brightest(renderFacts()), 0);
}

TEST_F(PassFilesThreadsTest, ADenoisedPictureHasAFileWhenAskedFor) {
    constexpr Int32 kPng = 6;
    useFrames(0, 0);
    options().SetInt32(videoPostParam::passFormat, kPng);
    options().SetBool(videoPostParam::denoise, true);
    for (const Bool asked : {false, true}) {
        options().SetBool(videoPostParam::denoisedBeautyPass, asked);
        EXPECT_EQ(render(), renderResult::ok);
        EXPECT_GT(brightest(layer("Denoised beauty")), 0.1);
        EXPECT_EQ(files().size(), asked ? 8u : 7u);
    }
    std::filesystem::remove_all(home.path + "/passes");
    options().SetBool(videoPostParam::denoise, false);
    options().SetBool(videoPostParam::passesToLayers, false);
    EXPECT_EQ(render(), renderResult::ok);
    EXPECT_EQ(files().size(), 8u);
}

TEST_F(PassFilesThreadsTest, ThereMayBeNothingToSave) {
    enum : Int32 { tif = 1, png = 6, engineExr = 8, kViewerDenoises = 3138 };
    useFrames(0, 0);
    options().SetInt32(videoPostParam::aovCount, 0);
    options().SetBool(videoPostParam::includeBeauty, false);
    setRenderSetting(document, kViewerDenoises, 1); // which final frames did not ask for
    for (const auto& [format, denoised] : {std::pair(tif, false), {tif, true}, {png, true}, {engineExr, false}}) {
        SCOPED_TRACE(format);
        options().SetInt32(videoPostParam::passFormat, format);
        options().SetBool(videoPostParam::denoise, denoised);
        EXPECT_EQ(render(), renderResult::ok) << viewerStatus().text.ToUtf8();
        EXPECT_EQ(files(), std::set<std::string>{});
    }
}

TEST_F(PassFilesThreadsTest, NamesKeepWhatIsNoFormat) {
    useFrames(0, 0);
    for (const char* name : {"shot.v1", "shot.v2.tif", "shot_$frame"}) {
        options().SetFilename(videoPostParam::passFile, Filename(home.path + "/passes/" + name));
        EXPECT_EQ(render(), renderResult::ok);
    }
    EXPECT_EQ(files(), (std::set<std::string>{"shot.v10000.exr", "shot.v20000.exr", "shot_0000.exr"}));
}

TEST_F(PassFilesThreadsTest, TheTimeLimitHolds) {
    useFrames(0, 0);
    setSamples(1000000);
    options().SetFloat(videoPostParam::timeLimit, 0.3);
    options().SetBool(videoPostParam::denoisedBeautyPass, true);
    EXPECT_EQ(render(), renderResult::ok);                             // and not after a week
    EXPECT_GT(difference(layer("Denoised beauty"), layer("RGBA")), 0); // the denoiser comes all the same
    EXPECT_EQ(files(), std::set<std::string>{"shot0000.exr"});
}

TEST_F(PassFilesThreadsTest, FramesBecomeOnePackage) {
    const std::string file = home.path + "/new folder/film.ivex";
    options().SetBool(videoPostParam::packageOn, true);
    options().SetFilename(videoPostParam::packageFile, Filename(file));
    EXPECT_EQ(render(), renderResult::ok);
    EXPECT_TRUE(std::filesystem::exists(file));
    options().SetFilename(videoPostParam::packageFile, Filename(file + "/film")); // no folder
    EXPECT_EQ(render(), renderResult::ok);                                        // the pictures come all the same
    EXPECT_EQ(viewerStatus().frames, 2);
}

TEST_F(PassFilesThreadsTest, APackageNeedsNoPictures) {
    const std::string file = home.path + "/film.ivex";
    BaseVideoPost* videoPost = document->GetActiveRenderData()->GetFirstVideoPost();
    options().SetFilename(videoPostParam::packageFile, Filename(file));
    options().SetBool(videoPostParam::packageOnly, true);
    document->GetActiveRenderData()->GetDataInstance()->SetBool(renderDataParam::saveImage, true);
    setSamples(100000000);
    AttributeView view({videoPost});
    view.press(DescID(videoPostParam::exportButton)); // the export is off
    EXPECT_FALSE(pictureViewerBusy());
    options().SetBool(videoPostParam::packageOn, true);
    for (const Int32 mode : {0, Int32(videoPostParam::updateFrames)}) { // whole scenes move in it too
        SCOPED_TRACE(mode);
        options().SetInt32(videoPostParam::sendMode, mode);
        view.press(DescID(videoPostParam::exportButton));
        EXPECT_EQ(finishRender(), renderResult::ok);
        EXPECT_EQ(viewerStatus().frames, 2);
        EXPECT_TRUE(files().empty());

        Lumora::ApiRootNodeGraph* package = Lumora::ApiRootNodeGraph::create(Lumora::kVersion);
        ASSERT_TRUE(package->importFromFile(file.c_str(), Lumora::kVersion));
        EXPECT_TRUE(package->findFirstNode(Lumora::NodeType::mesh));
        Float32 start = -1, end = -1;
        package->animationTimeSpan(start, end);
        EXPECT_EQ(start, 0);
        EXPECT_FLOAT_EQ(end, 1.0F / kFps);
        package->destroy();
    }
}

// ---- What goes wrong

TEST_F(PassFilesThreadsTest, AFullDiskKeepsThePicturesAndNoHalfFiles) {
    std::signal(SIGXFSZ, SIG_IGN);
    const rlimit small{4096, RLIM_INFINITY};
    for (const Int32 format : {1, 2, 3, 5, 8}) {
        SCOPED_TRACE(format);
        options().SetInt32(videoPostParam::passFormat, format);
        ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &small), 0);
        clearPictureViewer();
        EXPECT_EQ(render(), renderResult::ok);
        EXPECT_EQ(viewerPictures().size(), 2u);
        const rlimit none{RLIM_INFINITY, RLIM_INFINITY};
        ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &none), 0);
        EXPECT_TRUE(viewerStatus().text.Contains("couldn't be saved")) << viewerStatus().text.ToUtf8();
        EXPECT_EQ(files(), std::set<std::string>{});
    }
    EXPECT_EQ(render(), renderResult::ok);
    EXPECT_EQ(files().size(), 2u);
}

TEST_F(PassFilesThreadsTest, AFailureKeepsTheFramesBefore) {
    useFrames(0, 100);
    beginRender(document);
    ASSERT_TRUE(bench::waitUntil([] { return viewerStatus().frames >= 2; }));
    Lumora::Testing::failNextRender();
    EXPECT_EQ(finishRender(), renderResult::userBreak);
    const Int32 frames = viewerStatus().frames;
    EXPECT_EQ(viewerStatus().text, "Render failure in frame:" + String::IntToString(frames));
    EXPECT_EQ(files().size(), std::size_t(frames));
    EXPECT_TRUE(isEngineFree());
}

TEST_F(PassFilesThreadsTest, TheDocumentMayBeClosedMeanwhile) {
    beginRender(document);
    ASSERT_TRUE(bench::waitUntil([] { return viewerStatus().texts.size() > 1; }));
    CloseDocument(document);
    bench::settle();
    EXPECT_EQ(finishRender(), renderResult::ok);
    EXPECT_EQ(files().size(), 2u);
    EXPECT_TRUE(isEngineFree());
}
