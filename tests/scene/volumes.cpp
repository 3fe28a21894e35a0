// Fog in the picture: made by the module's volume object, and from the host's volumes.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "materials/matManager.h"
#include "materials/osl/osl.h"
#include "plugins/objects/volumeMedia.h"
#include "plugins/objects/voxelGrid.h"
#include "res/description/LumoraObjectTag.h"
#include "res/description/VolumeObject.h"
#include "tests/scene/renderedScene.h"
#include "tests/support/film.h"

#include <fstream>

namespace {

using namespace volumeObjectParam;
constexpr Int32 kAbsorption = 2320; // of a medium

class Volumes : public RenderedScene {
protected:
    BaseObject* addVolume() {
        BaseObject* volume = add(BaseObject::Alloc(pluginId::VolumeObject), nullptr, "fog");
        volume->SetRelPos({0, 0, 400});
        volume->SetParameter(voxelSize, 10.0);
        createDefaultMedium(*volume, false);
        return volume;
    }
    // How much darker than an empty scene each quarter of the picture is: upper left, upper right, lower left, lower
    // right.
    static std::array<Float, 4> shadeOf(const EnginePicture& picture) {
        std::array<Float, 4> shade{};
        const Float empty = picture.at(0, 0).x;
        for (std::uint32_t y = 0; y < kSize; ++y)
            for (std::uint32_t x = 0; x < kSize; ++x)
                shade[2 * (y / (kSize / 2)) + x / (kSize / 2)] += std::abs(empty - picture.at(x, y).x);
        return shade;
    }
};

} // namespace

TEST_F(Volumes, CellsFillTheBoxAndFadeAsAsked) {
    BaseObject* volume = addVolume();
    const VoxelGrid full = makeVoxels(*volume, 1);
    EXPECT_EQ(full.counts, (std::array{20, 10, 10}));
    EXPECT_TRUE(std::ranges::all_of(full.densities, [](Float32 density) { return density == 1; }));
    EXPECT_EQ(makeVoxels(*volume, 2).densities.size(), 8 * full.densities.size());

    volume->SetParameter(falloff, 1.0);
    const VoxelGrid faded = makeVoxels(*volume, 1);
    EXPECT_EQ(faded.densities[0], 0);
    EXPECT_GT(faded.densities[10 + 20 * (5 + 10 * 5)], 0.9F);

    for (const Float broken : {0.0, -1.0}) {
        volume->SetParameter(voxelSize, broken);
        EXPECT_TRUE(makeVoxels(*volume, 1).densities.empty());
    }
}

TEST_F(Volumes, CoarseCellsFillTheBoxToo) {
    BaseObject* volume = addVolume();
    volume->SetParameter(size, Vector(300, 300, 100));
    volume->SetParameter(voxelSize, 160.0);
    send();
    const EnginePicture picture = render();
    const auto at = [&](Float x) { return picture.at(std::uint32_t((x / 200 + 1) / 2 * kSize), kSize / 2).x; };
    for (const Float x : {-120, 120}) EXPECT_LT(at(x), 0.9 * at(190)) << x;
}

TEST_F(Volumes, FogStandsWhereItsShapesAre) {
    BaseObject* volume = addVolume();
    volume->SetParameter(size, Vector(300, 300, 100));
    BaseObject* sphere = add(BaseObject::Alloc(objectType::sphere), volume, "sphere");
    sphere->SetParameter(primitiveParam::sphereRadius, 40.0);
    sphere->SetRelPos({80, 80, 0});
    send();
    std::array<Float, 4> shade = shadeOf(render());
    EXPECT_GT(shade[1], 10 * std::max({shade[0], shade[2], shade[3], 0.01}));
    EXPECT_TRUE(shownPoints().empty()); // the sphere itself does not show

    sphere->SetRelPos({-80, -80, 0});
    update();
    shade = shadeOf(render());
    EXPECT_GT(shade[2], 10 * std::max({shade[0], shade[1], shade[3], 0.01}));
}

// One frame is red, and so full of fog; the next one green. A pattern that is made of the film moves with it.
TEST_F(Volumes, AFilmMovesTheFog) {
    const std::string file = GeGetC4DPath(hostFolder::preferencesFolder).GetString().ToUtf8() + "/clip.avi";
    writeFilm(file, "rg");
    BaseObject* volume = addVolume();
    BaseShader* film = addShaderToLink(volume, densityShader, pluginId::ImageTexture);
    for (const Bool inPattern : {false, true}) {
        if (inPattern) {
            BaseShader* ramp = addShaderToLink(volume, densityShader, pluginId::GradientTexture);
            film = addShaderToLink(ramp, nodes::gradientNode::inputLink, pluginId::ImageTexture);
        }
        film->SetParameter(nodes::imageTexture::fileText, String(file));
        film->SetParameter(2001, 1);
        document->SetTime(BaseTime());
        send();
        const Float before = shadeOf(render())[0];
        document->SetTime(BaseTime(1, document->GetFps()));
        update();
        EXPECT_GT(std::abs(before - shadeOf(render())[0]), 1) << inPattern;
    }
}

// At its far side the texture ends, and does not begin anew.
TEST_F(Volumes, FogEndsWithItsTexture) {
    BaseObject* volume = addVolume();
    send();
    BaseShader* saw = addShaderToLink(volume, densityShader, pluginId::SineWaveTexture);
    saw->SetParameter(nodes::sineWave::kind, Int32(nodes::sineWave::saw));
    const VoxelGrid fog = makeVoxels(*volume, 1);
    const std::size_t last = std::size_t(fog.counts[0]) - 1;
    EXPECT_NEAR(fog.densities[last], fog.densities[last - 1], 0.2);
    EXPECT_GT(std::abs(fog.densities[last] - fog.densities[0]), 0.7);
}

TEST_F(Volumes, AtTheStartFogLetsLightThroughAndFireShines) {
    BaseObject* volume = addVolume();
    send();
    EnginePicture picture = render();
    const Float open = picture.at(0, 0).x, behind = picture.at(kSize / 2, kSize / 2).x;
    EXPECT_GT(behind, 0.2 * open);
    EXPECT_LT(behind, 0.8 * open);

    volume->SetParameter(kind, Int32(vdbFile));
    volume->SetParameter(file, Filename(LUMORA_EXAMPLES "/tex/fire.vdb"));
    volume->SetParameter(importUnit, 6);
    createDefaultMedium(*volume, true);
    update();
    picture = render();
    Float brightest = 0, darkest = open;
    for (std::uint32_t y = 0; y < kSize; ++y) {
        brightest = std::max(brightest, Float(picture.at(kSize / 2, y).x));
        darkest = std::min(darkest, Float(picture.at(kSize / 2, y).x));
    }
    EXPECT_GT(brightest, 1.5 * open);
    EXPECT_LT(darkest, 0.5 * open); // its smoke
}

// Seen from below, in white light before a black ground.
TEST_F(Volumes, BetweenCloudsIsSky) {
    BaseObject* volume = addVolume();
    makeClouds(*volume);
    BaseShader* noise = getShader(getShader(volume, medium), nodes::volumeMedium::scattering);
    setPrmInt(noise, noiseShaderParam::type, 2007);
    setPrmInt(noise, noiseShaderParam::seed, 1); // with others a cloud may stand before all of this view
    volume->SetRelPos({0, 0, 30000});
    volume->SetRelRot({0, std::numbers::pi / 2, 0});
    BaseObject* ground = add(BaseObject::Alloc(objectType::cube), nullptr, "ground");
    ground->SetParameter(primitiveParam::cubeSize, Vector(100000, 100000, 100));
    ground->SetRelPos({0, 0, 60000});
    BaseMaterial* black = BaseMaterial::Alloc(pluginId::LumoraMaterial);
    black->SetParameter(nodes::universalMaterial::albedoColor, Vector(0));
    document->InsertMaterial(black);
    static_cast<TextureTag*>(ground->MakeTag(tagType::texture))->SetMaterial(black);
    send();

    const EnginePicture picture = render();
    constexpr std::uint32_t kPart = kSize / 4;
    std::array<Float, 16> parts{};
    for (std::uint32_t y = 0; y < kSize; ++y)
        for (std::uint32_t x = 0; x < kSize; ++x) parts[y / kPart * 4 + x / kPart] += picture.at(x, y).x;
    const auto [sky, cloud] = std::ranges::minmax(parts);
    EXPECT_GT(cloud, 3 * sky);
}

TEST_F(Volumes, OfTheHostShowWithTheMediumOfTheirTag) {
    BaseObject* volume = add(BaseObject::Alloc(objectType::volumeObject), nullptr, "host");
    volume->SetRelPos({80, 80, 400});
    volume->GetDataInstance()->SetFloat(volumeParam::radius, 50);
    volume->GetDataInstance()->SetFloat(volumeParam::voxelSize, 5);
    BaseTag* tag = addObjectTag(volume, objectTagParam::particleMode, 2);
    BaseShader* fog = addShaderToLink(tag, objectTagParam::volumeMedium, pluginId::VolumeMedium);
    addRgbSpectrumToLink(fog, kAbsorption, Vector(0.2));
    send();
    const std::array<Float, 4> shade = shadeOf(render());
    EXPECT_GT(shade[1], 10 * std::max({shade[0], shade[2], shade[3], 0.01}));
}

TEST_F(Volumes, ShowInScriptsThatReferToThem) {
    BaseObject* fog = add(BaseObject::Alloc(pluginId::VolumeObject), nullptr, "fog");
    auto* material = BaseMaterial::Alloc(pluginId::LumoraMaterial);
    document->InsertMaterial(material);
    BaseShader* script = addShaderToLink(material, nodes::universalMaterial::albedoLink, pluginId::OslTexture);
    script->SetParameter(oslSlot::code, String("#include <lumora-oslintrin.h>\n"
                                               "shader s(_sdf cloud = _SDFDEF, output color out = 0) {}"));
    SentScene::send(false);
    script->SetParameter(oslSlot::geometries, GeData(BaseLink(fog)));
    checkAndUpdate(*matMngr);
    const Lumora::ApiNode* node = nodesOf(Lumora::NodeType::oslTexture).get(0);
    const Lumora::ApiNode* shown = node->connectedNodeIx(node->staticPinCount());
    ASSERT_TRUE(shown);
    EXPECT_EQ(shown->connectedNode(Lumora::Pin::geometry)->name(), "fog");
}

TEST_F(Volumes, DistanceFieldsAreSolidAndHaveNoMedium) {
    BaseObject* volume = add(BaseObject::Alloc(objectType::volumeObject), nullptr, "host");
    volume->SetRelPos({80, 80, 400});
    volume->GetDataInstance()->SetFloat(volumeParam::radius, 50);
    volume->GetDataInstance()->SetFloat(volumeParam::voxelSize, 5);
    BaseTag* tag = addObjectTag(volume, objectTagParam::particleMode, objectTagParam::particlesAsField);
    addShaderToLink(tag, objectTagParam::volumeMedium, pluginId::VolumeMedium);
    send();
    const Lumora::ApiNodeArray fields = nodesOf(Lumora::NodeType::sdfVolume);
    ASSERT_EQ(fields.size(), 1U);
    EXPECT_EQ((*fields.begin())->connectedNode(Lumora::Pin::medium), nullptr);
    const std::array<Float, 4> shade = shadeOf(render());
    EXPECT_GT(shade[1], 10 * std::max({shade[0], shade[2], shade[3], 0.01}));
}

// Another vendor's plug-in, whose grid is full on the right.
TEST_F(Volumes, FluidsShowTheCellsOfTheirPlugIn) {
    constexpr Int32 kCells = 8;
    constexpr Float kEdge = 20;
    static std::array<void*, 64> table{};
    static std::vector<Float32> values(kCells * kCells * kCells);
    std::fill(values.begin() + values.size() / 2, values.end(), 5.0F);
    const auto set = [&](std::size_t offset, auto* entry) {
        table[offset / sizeof(void*)] = reinterpret_cast<void*>(entry);
    };
    set(
        16, +[](const BaseObject*, Int32* x, Int32* y, Int32* z) { *x = *y = *z = 0; });
    set(
        24, +[](const BaseObject*, Int32* x, Int32* y, Int32* z) { *x = *y = *z = kCells; });
    set(
        32, +[](Vector* extent, const BaseObject*) { *extent = Vector(kCells * kEdge); });
    set(
        40, +[](const BaseObject*) { return kEdge; });
    set(
        112, +[](const BaseObject*) -> const Float32* { return values.data(); });
    ASSERT_TRUE(InstallLibrary(hostLibrary::fumeLibrary, table.data(), 1, sizeof table));

    BaseObject* fluid = add(BaseObject::Alloc(objectType::fumeFx), nullptr, "fluid");
    fluid->SetRelPos({0, 0, 400});
    BaseTag* tag = addObjectTag(fluid, objectTagParam::particleMode, 2);
    addRgbSpectrumToLink(addShaderToLink(tag, objectTagParam::volumeMedium, pluginId::VolumeMedium), kAbsorption,
                         Vector(0.2));
    send();
    const std::array<Float, 4> shade = shadeOf(render());
    EXPECT_GT(shade[1], 5 * std::max({shade[0], shade[2], 0.01})); // cells fade into each other

    // They flow on with the time, whatever the plug-in says of changes, also where other objects stand still.
    pluginPrefs->allGeometryMovable = false;
    tag->SetParameter(objectTagParam::group, 0);
    update();
    std::ranges::fill(values, 0.0F);
    document->SetTime(BaseTime(1, document->GetFps()));
    update();
    EXPECT_LT(shadeOf(render())[1], 0.01);

    // Copies too.
    fluid->SetRelPos({0, 0, 1e6});
    addInstance(fluid, {0, 0, 400});
    update();
    EXPECT_LT(shadeOf(render())[1], 0.01);
    std::fill(values.begin() + values.size() / 2, values.end(), 5.0F);
    document->SetTime(BaseTime(2, document->GetFps()));
    update();
    EXPECT_GT(shadeOf(render())[1], 1);
}

TEST_F(Volumes, FilesMapTheirGridsToChannels) {
    BaseObject* volume = addVolume();
    volume->SetParameter(kind, Int32(vdbFile));
    volume->SetParameter(file, Filename(LUMORA_EXAMPLES "/tex/fire.vdb"));
    volume->SetParameter(importUnit, 6); // a unit of the file is a hundred of the scene
    send();
    const auto nameOf = [&](Int32 channel) { return getPrmString(volume, gridName + channel).ToUtf8(); };
    EXPECT_EQ(nameOf(0), "density");
    EXPECT_EQ(nameOf(2), "temperature");
    const std::array<Float, 4> smoke = shadeOf(render());
    EXPECT_GT(smoke[0] + smoke[1], 0.5); // it rises from the origin
    EXPECT_GT(smoke[0] + smoke[1], 5 * (smoke[2] + smoke[3]));
    const Lumora::ApiNodeArray files = nodesOf(Lumora::NodeType::volume);
    ASSERT_EQ(files.size(), 1U);
    EXPECT_EQ((*files.begin())->getFloat(Lumora::Attribute::absorptionScale), 1); // as it was set

    volume->SetParameter(file, Filename("gone.vdb"));
    update();
    EXPECT_NE(getPrmString(volume, report).ToUtf8().find("Not found!"), std::string::npos);
    const std::array<Float, 4> nothing = shadeOf(render());
    EXPECT_LT(nothing[0] + nothing[1], 0.01);
}

TEST_F(Volumes, UnreadableFilesOfASequenceAreNamed) {
    const std::string folder = GeGetC4DPath(hostFolder::preferencesFolder).GetString().ToUtf8();
    std::ifstream whole(LUMORA_EXAMPLES "/tex/fire.vdb", std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(whole), {}};
    std::string broken = bytes;
    std::fill_n(broken.begin() + std::ssize(broken) / 2, 2000, '?');
    for (const auto& [number, content] : {std::pair(1, bytes), {2, bytes.substr(0, bytes.size() / 2)}, {3, broken}})
        std::ofstream(folder + "/fire_" + std::to_string(number) + ".vdb", std::ios::binary) << content;
    BaseObject* volume = addVolume();
    volume->SetParameter(kind, Int32(vdbFile));
    volume->SetParameter(file, Filename(folder + "/fire_1.vdb"));
    volume->SetParameter(firstFile, 1);
    volume->SetParameter(lastFile, 3);
    Lumora::ApiLogManager::registerLogCallbackProc(engineLogCallback);
    const auto count = [&](const char* mark, const char* name) {
        return std::ranges::count_if(consoleLines(),
                                     [&](const String& line) { return line.Contains(mark) && line.Contains(name); });
    };
    for (const Int32 frame : {0, 1, 2, 1, 0}) {
        document->SetTime(BaseTime(frame, document->GetFps()));
        logMask = LOG_RENDER; // with the engine's own messages
        frame == 0 ? void(send()) : void(update());
    }
    EXPECT_EQ(count("(warning", "fire_1.vdb") + count("LMR:", "fire_1.vdb"), 0);
    EXPECT_EQ(count("(warning", "fire_2.vdb"), 1);
    EXPECT_EQ(count("LMR:", "fire_3.vdb"), 1);
    EXPECT_EQ(getPrmString(volume, gridName), "density"); // as before the damaged ones
    Lumora::ApiLogManager::unregisterLogCallbackProc(engineLogCallback);
}
