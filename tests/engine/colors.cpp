// Colour configurations and output colour spaces; image files.

#include "startedEngine.h"

#include "files/codec.h"
#include "files/colors.h"
#include "render/film/imager.h"
#include "render/shading/texture.h"
#include "store/store.h"

#include <cmath>
#include <fstream>
#include <random>

namespace Lumora {
namespace {

// Exercises colour handling from parsed OCIO files to finished pixels, and the reading and writing
// of image files. The fixture puts one small configuration into the test folder, and the tests
// reach it by a loader, by the application preferences or by the OCIO environment variable. Its
// matrices are plain factors of two and one half, so expected colours can be worked out by hand.
// Conversions go through ColorOutput, the film imager or the texture compiler, and the results are
// compared with those hand-made numbers.
class Colors : public StartedEngine {
protected:
    // The space half multiplies by 0.5 on the way from the reference, and the look double
    // multiplies by 2 in lin_srgb, so applying both gives the input back. The quoted view name
    // contains a colon and a space, which a parser that splits lines at colons would cut apart.
    // Several tests below depend on the order and number of the entries here.
    Colors() {
        std::ofstream(file("config.ocio")) << R"(ocio_profile_version: 2
roles:
  default: raw
  scene_linear: lin_srgb
displays:
  Screen:
    - !<View> {name: Film, colorspace: half}
    - !<View> {name: Raw, colorspace: raw}
  Projector:
    - !<View> {name: "Dark: cinema", colorspace: raw}
looks:
  - !<Look> {name: double, process_space: lin_srgb, transform: !<MatrixTransform> {matrix: [2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 2, 0, 0, 0, 0, 1]}}
colorspaces:
  - !<ColorSpace> {name: lin_srgb, family: Input/Linear}
  - !<ColorSpace> {name: raw, isdata: true}
  - !<ColorSpace>
    name: half
    family: Output
    from_scene_reference: !<MatrixTransform> {matrix: [0.5, 0, 0, 0, 0, 0.5, 0, 0, 0, 0, 0.5, 0, 0, 0, 0, 1]}
)";
    }

    // Converts one pixel and returns it. The colour is taken by value, so the caller's array stays
    // as it was. An output without a convert function hands the pixel back untouched.
    static std::array<float, 4> convert(const OutputColorSpace& space, std::array<float, 4> color) {
        const ColorOutput output = ColorOutput::make(space);
        if (output.convert) output.convert(color.data(), 1);
        return color;
    }
};

TEST_F(Colors, ConfigurationsAreListedInTheirOrder) {
    ApiOcioConfigLoader* loader = ApiOcioConfigLoader::create();
    EXPECT_FALSE(loader->load(file("missing.ocio").c_str()));
    // After a failed load there is nothing to build from, so the loader must answer with null
    // rather than an empty configuration.
    EXPECT_FALSE(loader->createConfig(true));
    ASSERT_TRUE(loader->load(file("config.ocio").c_str()));
    ApiOcioConfig* config = loader->createConfig(true);
    // The loader goes before the configuration is read, so the configuration has to own its
    // strings and lists.
    loader->destroy();
    ASSERT_TRUE(config);
    ASSERT_EQ(config->displays().size(), 2U);
    EXPECT_EQ(config->displays()[0].views, (std::vector<std::string>{"Film", "Raw"}));
    EXPECT_EQ(config->displays()[1].views, (std::vector<std::string>{"Dark: cinema"}));
    EXPECT_EQ(config->looks(), (std::vector<std::string>{"double"}));
    ASSERT_EQ(config->roles().size(), 2U);
    EXPECT_EQ(config->roles()[1].colorSpace, "lin_srgb");
    ASSERT_EQ(config->colorSpaces().size(), 3U);
    // The family string is split at the slash: Input/Linear becomes two entries, and a space
    // without a family gets an empty list.
    EXPECT_EQ(config->colorSpaces()[0].family, (std::vector<std::string>{"Input", "Linear"}));
    EXPECT_TRUE(config->colorSpaces()[1].family.empty());
    std::int32_t named = 0;
    std::string name;
    // The guess fills both results: the number of a built-in space and the matching name inside
    // this configuration.
    EXPECT_TRUE(ApiOcioContextManager::guessIntermediateColorSpace(config, named, name));
    EXPECT_EQ(named, namedColorSpace::linearSRgb);
    EXPECT_EQ(name, "lin_srgb");
    config->destroy();

    // The list is left open, so this is broken YAML and not merely a configuration without
    // displays.
    std::ofstream(file("bad.ocio")) << "ocio_profile_version: 2\ndisplays: [";
    EXPECT_FALSE(ApiOcioConfig::create(file("bad.ocio").c_str()));
}

TEST_F(Colors, EditedFilesAreReadAgain) {
    const std::filesystem::path config = file("own.ocio"), table = file("own.cube");
    ApiNode *imager = make(NodeType::cameraImager), *lut = make(NodeType::lut);
    // The imager takes its table from this node by file name. The node is not touched again in the
    // loop, so the second result can differ only if the changed file itself is noticed.
    lut->set(Attribute::fileName, table.string(), true);
    imager->connectTo(Pin::customLut, lut);
    std::vector<float> shown;
    // The two names also differ in length, which the time stamps below make use of.
    for (const std::string name : {"first", "second"}) {
        std::ofstream(config) << "ocio_profile_version: 2\nroles: {default: " << name << "}\ndisplays:\n  s:\n"
                              << "    - !<View> {name: v, colorspace: " << name << "}\ncolorspaces:\n"
                              << "  - !<ColorSpace> {name: " << name << "}\n";
        // The first table is a ramp from 0 to 1 and keeps white bright. The second sends both ends
        // to 0, so white turns black.
        std::ofstream(table) << "LUT_1D_SIZE 2\n0 0 0\n" << (name == "first" ? "1 1 1\n" : "0 0 0\n");
        // The stamps are set by hand from the length of the name: 5 hours for first and 6 for
        // second. The two versions therefore differ in time even when they are written within one
        // step of the file system's clock.
        for (const auto& path : {config, table}) // quick machines edit twice in one tick
            std::filesystem::last_write_time(path, std::filesystem::file_time_type() + std::chrono::hours(name.size()));
        ApiOcioConfig* read = ApiOcioConfig::create(config.c_str());
        ASSERT_TRUE(read);
        EXPECT_EQ(read->colorSpaces()[0].name, name);
        read->destroy();
        // The lock lasts to the end of this round, so the imager's state is read and used while it
        // is held.
        Lock lock;
        std::vector<float> pixel{1, 1, 1, 1};
        Render::Imager(lock->state(*Store::node(imager)).get(), nullptr).map(pixel, 1, 1);
        shown.push_back(pixel[0]);
    }
    // A table kept from the first round would show the bright value twice and fail the second
    // check.
    EXPECT_GT(shown[0], 0.5F);
    EXPECT_EQ(shown[1], 0);
}

TEST_F(Colors, OutputSpacesConvertAndCompareByValue) {
    ApiItem* preferences = ApiProjectManager::applicationPreferences();
    // The names passed to the calls below are looked up in the configuration the preferences point
    // to, so both settings must come first.
    preferences->set(Attribute::useOtherOcioConfiguration, true, true);
    preferences->set(Attribute::ocioConfigurationFile, file("config.ocio"), true);
    // Two separate objects with the same content, so that equality can't come from comparing
    // pointers.
    auto* film = ApiOutputColorSpaceInfo::createOcioView("Screen", "Film", false, nullptr, false, curveType::view);
    auto* same = ApiOutputColorSpaceInfo::createOcioView("Screen", "Film", false, nullptr, false, curveType::view);
    auto* look = ApiOutputColorSpaceInfo::createOcioColorSpace("half", "double", false, curveType::colorSpace);
    auto* plain = ApiOutputColorSpaceInfo::createOcioColorSpace("half", nullptr, false, curveType::colorSpace);
    ASSERT_TRUE(film && same && look && plain);
    EXPECT_TRUE(ApiOutputColorSpaceInfo::equals(film, same));
    EXPECT_FALSE(ApiOutputColorSpaceInfo::equals(film, plain) || ApiOutputColorSpaceInfo::equals(nullptr, film));
    // A view or space that the configuration does not contain gives null instead of an object that
    // fails later.
    EXPECT_FALSE(ApiOutputColorSpaceInfo::createOcioView("Screen", "Nobody", false, nullptr, false, curveType::view));
    EXPECT_FALSE(ApiOutputColorSpaceInfo::createOcioColorSpace("nobody", nullptr, false, curveType::colorSpace));

    const std::array<float, 4> color = {0.2F, 0.4F, 0.8F, 0.5F};
    // Blue is 0.8, and half of it is 0.4, by way of the view and by way of the space alike. With
    // the look it is 0.8 * 2 * 0.5 = 0.8.
    EXPECT_NEAR(convert(film, color)[2], 0.4F, 1e-6F);
    EXPECT_NEAR(convert(plain, color)[2], 0.4F, 1e-6F);
    EXPECT_NEAR(convert(look, color)[2], 0.8F, 1e-6F);
    // The sRGB curve for values above its short linear part; 0.4 becomes about 0.665.
    EXPECT_NEAR(convert(namedColorSpace::sRgb, color)[1], 1.055F * std::pow(0.4F, 1 / 2.4F) - 0.055F, 1e-5F);
    // Compared exactly: this space must leave the bits alone, not just come close.
    EXPECT_EQ(convert(namedColorSpace::linearSRgb, color), color);
    const std::array<float, 4> white = convert(namedColorSpace::acesCg, {1, 1, 1, 1});
    for (const float v : white) EXPECT_NEAR(v, 1, 1e-4F); // the white of both spaces

    ApiRenderEngine::setAsyncTonemapParams(2, false, film, premultipliedAlpha::encoded);
    EXPECT_EQ(ApiRenderEngine::asyncTonemapBufferType(), bufferType::floats);
    EXPECT_EQ(ApiRenderEngine::asyncTonemapColorSpace(), namedColorSpace::ocio);
    EXPECT_EQ(ApiRenderEngine::asyncTonemapPremultipliedAlphaType(), premultipliedAlpha::encoded);
    // The engine was given this object and must keep its own copy. The check after this reads the
    // engine's colour space when the original is gone and compares it with the equal twin.
    film->destroy();
    EXPECT_TRUE(ApiOutputColorSpaceInfo::equals(ApiRenderEngine::asyncTonemapOutputColorSpaceInfo(), same));
    for (ApiOutputColorSpaceInfo* info : {same, look, plain}) info->destroy();
}

TEST_F(Colors, TexturesComeFromTheSpacesOfTheConfiguration) {
    // This time the configuration comes from the environment, not from the preferences. setenv
    // acts on the whole process.
    setenv("OCIO", file("config.ocio").c_str(), true);
    // Builds a texture of one pixel tagged with the given OCIO space and returns its red value as
    // the renderer would see it. The pixel's 51 of 255 is 0.2.
    const auto show = [](const char* space) {
        ApiNode* image = ApiNode::create(NodeType::imageTexture, ApiProjectManager::rootNodeGraph(), true);
        const std::uint8_t grey[] = {51, 51, 51, 255};
        image->set(Attribute::pixelSize, Int2{1, 1}, false);
        image->set(Attribute::pixelData, std::vector<std::uint8_t>(std::begin(grey), std::end(grey)), true);
        ApiNode* own = image->inputNode(Pin::colorSpace);
        // An image node may already carry its colour space node on the pin; a new one is made just
        // when the pin is empty.
        if (!own) own = image->createInternal(Pin::colorSpace, NodeType::colorSpace);
        own->set(Attribute::colorSpace, namedColorSpace::ocio, true);
        own->set(Attribute::ocioColorSpaceName, space, true);
        // The lock is a temporary and ends with this statement. The reference keeps the state
        // usable for the compiler afterwards.
        const NodeRef state = Lock()->state(*Store::node(image));
        Render::ImageCache images;
        return Render::TextureCompiler(images).compile(*state)({}).x;
    };
    EXPECT_NEAR(show("lin_srgb"), 0.2F, 1e-4F);
    // The configuration describes half as reference times 0.5. Reading a texture goes the other
    // way, so 0.2 becomes 0.2 / 0.5 = 0.4.
    EXPECT_NEAR(show("half"), 0.4F, 1e-4F);
}

TEST_F(Colors, ImageFilesComeBackAndDamagedOnesFail) {
    ImageFile image;
    image.width = 3;
    image.height = 2;
    image.channels = {"R", "G", "B", "A"};
    // 3 * 2 pixels with 4 channels make 24 values, from 0 up to 23/24, each different so that
    // swapped pixels or channels are noticed.
    for (int i = 0; i < 24; i++) image.large.push_back(float(i) / 24);
    // The fixed seed damages the same bytes in each run, so a failure can be repeated.
    std::mt19937 random(1);
    for (const auto& [name, depth] : {std::pair{"a.png", ImageFile::bytes},
                                      {"b.png", ImageFile::shorts},
                                      {"c.exr", ImageFile::halves},
                                      {"d.exr", ImageFile::floats}}) {
        image.depth = depth;
        EXPECT_EQ(imageCodec().write(file(name).c_str(), image), "");
        // A reader may fill either small, with bytes, or large, with floats; the comparison below
        // accepts both. One byte step is about 0.0039, so rounding stays well under the tolerance
        // of 0.005.
        ImageFile read;
        ASSERT_TRUE(imageCodec().read(file(name).c_str(), read)) << name;
        EXPECT_EQ(read.width, 3);
        EXPECT_EQ(read.depth, depth) << name;
        // Colours do not fade with alpha.
        for (std::size_t i = 0; i < image.large.size(); i++)
            EXPECT_NEAR(read.small.empty() ? read.large.at(i) : float(read.small.at(i)) / 255, image.large[i], 0.005)
                << name << ", number " << i;
        ImageInfo info;
        ASSERT_TRUE(info.initFromFile(file(name).c_str()));
        EXPECT_EQ(info.layerInfo(0)->allCompressTypes().back(), depth >= ImageFile::halves ? 14 : 15);
        // The files written here have a single layer, so index 1 is already out of range and gives
        // null.
        EXPECT_FALSE(info.layerInfo(1));

        std::ifstream in(file(name), std::ios::binary);
        const std::string good{std::istreambuf_iterator<char>(in), {}};
        // Each of the ten copies gets one byte replaced, and the odd ones are also cut at a random
        // length, which may be 0.
        for (int i = 0; i < 10; i++) {
            std::string bytes = good;
            bytes[random() % bytes.size()] = char(random());
            if (i % 2) bytes.resize(random() % bytes.size());
            std::ofstream(file("bad") + name, std::ios::binary) << bytes;
            // The results are ignored on purpose: a changed byte may still leave a readable
            // picture. What counts is that both readers return.
            imageCodec().read((file("bad") + name).c_str(), read);
            info.initFromFile((file("bad") + name).c_str());
        }
    }
    ImageInfo info;
    EXPECT_FALSE(info.initFromFile(file("missing.png").c_str()));
    EXPECT_FALSE(info.initFromFile(nullptr));
    // write reports failure as a text that is not empty; here the folder does not exist.
    EXPECT_NE(imageCodec().write(file("no/folder.png").c_str(), image), "");
}

} // namespace
} // namespace Lumora
