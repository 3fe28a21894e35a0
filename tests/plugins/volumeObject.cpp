// The volume object as the user meets it: its buttons, its files, and what the host's view shows of it.
#include "plugins/objects/volumeObject.h"
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/updates.h"
#include "plugins/objects/objectFactory.h"
#include "plugins/objects/volumeFile.h"
#include "res/description/VolumeObject.h"
#include "tests/support/document.h"

#include <filesystem>
#include <fstream>

namespace {

using namespace volumeObjectParam;

class VolumeObjects : public DocumentTest {
protected:
    void SetUp() override {
        DocumentTest::SetUp();
        volume = createObjectByType("fogvolume");
        ASSERT_TRUE(volume);
        bench::settle();
    }
    void press(Int32 button) const {
        AttributeView({volume}).press(DescID(button));
        bench::settle();
    }
    static Int32 typeIn(const BaseList2D* node, Int32 link) {
        const BaseShader* shader = getShader(node, link);
        return shader ? shader->GetType() : 0;
    }
    // What the object draws in a pass: lines, boxes, …
    std::vector<DrawnCall> drawn(const std::string& operation, Int32 pass = objectPass::objectPass) {
        DrawViews(drawFlag::redrawAll);
        std::vector<DrawnCall> found;
        for (const DrawnCall& call : drawnCalls(document))
            if (call.node == volume && call.pass == pass && call.operation == operation) found.push_back(call);
        return found;
    }
    BaseObject* volume = nullptr;
};

enum MediumInput : Int32 { absorption = 2320, scattering = 2324, emission = 2327, displacement = 2332 };

} // namespace

TEST_F(VolumeObjects, ANewOneHasItsMedium) {
    const BaseShader* fog = getShader(volume, medium);
    ASSERT_TRUE(fog);
    for (const Int32 input : {absorption, scattering}) EXPECT_EQ(typeIn(fog, input), pluginId::RgbSpectrum);
}

TEST_F(VolumeObjects, NoisePresetsAreOneStepBack) {
    for (const Int32 button : {noiseButton, randomNoiseButton}) {
        press(button);
        EXPECT_EQ(getPrmVector(volume, size, {}), Vector(4000));
        EXPECT_EQ(typeIn(volume, densityShader), shaderType::noiseShader);
        EXPECT_EQ(typeIn(getShader(volume, medium), displacement), pluginId::OslTexture);
        const std::vector<Float32>& densities = getVoxels(*volume)->densities;
        EXPECT_EQ(densities.size(), 50U * 50 * 50);
        EXPECT_NE(std::ranges::max(densities), std::ranges::min(densities));
        EXPECT_TRUE(document->DoUndo());
        EXPECT_EQ(getPrmVector(volume, size, {}), Vector(200, 100, 100));
        EXPECT_EQ(typeIn(volume, densityShader), 0);
    }
}

// A noise has wisps along each axis.
TEST_F(VolumeObjects, NoiseFillsTheBoxInAllDirections) {
    press(noiseButton);
    volume->SetParameter(falloff, 0.0);
    const VoxelGrid& grid = *getVoxels(*volume);
    std::size_t step = 1; // to the next cell along the axis
    for (const Int32 count : grid.counts) {
        Int32 changes = 0;
        for (std::size_t i = step; i < grid.densities.size(); ++i)
            changes += grid.densities[i] != grid.densities[i - step];
        EXPECT_GT(changes, std::ssize(grid.densities) / 10) << count;
        step *= std::size_t(count);
    }
}

TEST_F(VolumeObjects, FogFollowsAPatternOnceTheEngineRuns) {
    volume->SetParameter(size, Vector(40));
    addShaderToLink(volume, densityShader, pluginId::ChecksMixTexture);
    const auto isEven = [&] {
        const std::vector<Float32>& densities = getVoxels(*volume)->densities;
        return std::ranges::count(densities, densities.at(0)) == std::ssize(densities);
    };
    EXPECT_TRUE(isEven());
    initLumoraLive();
    EXPECT_FALSE(isEven());
}

TEST_F(VolumeObjects, OtherPresetsToo) {
    press(noiseButton);
    const BaseShader *noise = getShader(volume, densityShader), *fog = getShader(volume, medium);
    for (const Int32 button : {resetButton, cloudsButton, mediumButton, fireButton}) {
        press(button);
        EXPECT_FALSE(getShader(volume, densityShader) == noise && getShader(volume, medium) == fog) << button;
        EXPECT_TRUE(document->DoUndo()) << button;
        EXPECT_EQ(getShader(volume, densityShader), noise) << button;
        EXPECT_EQ(getShader(volume, medium), fog) << button;
        EXPECT_EQ(getPrmVector(volume, size, {}), Vector(4000)) << button;
    }
}

TEST_F(VolumeObjects, FireGlows) {
    press(fireButton);
    const BaseShader* glow = getShader(getShader(volume, medium), emission);
    EXPECT_EQ(getPrmFloat(glow, nodes::textureEmission::power, 0), 1);
    EXPECT_EQ(getPrmFloat(volume, absorptionScale + 2, 0), 1);
}

TEST_F(VolumeObjects, OtherCloudsKeepTheShadersOfTheFirst) {
    press(cloudsButton);
    const BaseShader* fog = getShader(volume, medium);
    const BaseShader* noise = getShader(fog, scattering);
    ASSERT_EQ(typeIn(fog, scattering), shaderType::noiseShader);
    EXPECT_EQ(getPrmFloat(fog, nodes::volumeMedium::density, 0), 25);
    const Int32 seed = getPrmInt(noise, noiseShaderParam::seed, 0);
    press(cloudsButton);
    EXPECT_EQ(getShader(volume, medium), fog);
    EXPECT_EQ(getShader(fog, scattering), noise);
    EXPECT_NE(getPrmInt(noise, noiseShaderParam::seed, 0), seed);
}

TEST_F(VolumeObjects, TheViewShowsCellsWhereFogIs) {
    volume->SetRelPos({1000, 0, 0});
    volume->SetParameter(voxelSize, 10.0);
    BaseObject* sphere = BaseObject::Alloc(objectType::sphere);
    document->InsertObject(sphere, volume);
    sphere->SetParameter(primitiveParam::sphereRadius, 30.0);
    sphere->SetRelPos({50, 0, 0});
    const struct {
        Int32 style;
        const char* operation;
    } styles[] = {{1, "line"}, {2, "circle"}, {3, "mesh"}};
    for (const auto& [style, operation] : styles) {
        volume->SetParameter(voxelDisplay, style);
        const std::vector<DrawnCall> calls = drawn(operation);
        EXPECT_FALSE(calls.empty()) << operation;
        for (const DrawnCall& call : calls) {
            const Vector place = call.matrix * (call.points.empty() ? Vector() : call.points.front());
            EXPECT_LT((place - Vector(1050, 0, 0)).GetLength(), 45) << operation;
        }
    }
    volume->SetParameter(voxelDisplay, 0);
    EXPECT_TRUE(drawn("mesh").empty());
    EXPECT_EQ(drawn("box").size(), 1U);

    // A handle stands on the object and changes its box.
    const std::vector<DrawnCall> handles = drawn("handle", objectPass::handlePass);
    ASSERT_EQ(handles.size(), 3U);
    EXPECT_EQ(handles.back().matrix * handles.back().points.front(), Vector(1100, 0, 0));
    ASSERT_TRUE(dragHandle(volume, 0, {150, 0, 0}));
    EXPECT_EQ(getPrmVector(volume, size, {}), Vector(300, 100, 100));
}

TEST_F(VolumeObjects, TheViewShowsTheBoxAndAPreviewOfAFile) {
    volume->SetParameter(kind, Int32(vdbFile));
    volume->SetParameter(file, Filename(LUMORA_EXAMPLES "/tex/fire.vdb"));
    const std::vector<DrawnCall> metres = drawn("line");
    ASSERT_EQ(metres.size(), 12U);
    EXPECT_TRUE(drawn("mesh").empty());
    volume->SetParameter(importUnit, 6); // hundred metres
    volume->SetParameter(showPreview, true);
    volume->SetParameter(previewGrid, 1); // whose box it is
    const std::vector<DrawnCall> edges = drawn("line"), cells = drawn("mesh");
    EXPECT_LT((edges[5].points[1] - metres[5].points[1] * 100).GetLength(), 0.01);
    ASSERT_EQ(cells.size(), 1U);
    const auto extentOf = [](const std::vector<DrawnCall>& calls, Int32 axis) {
        Float low = 1e9, high = -1e9;
        for (const DrawnCall& call : calls)
            for (const Vector& point : call.points)
                low = std::min(low, point[axis]), high = std::max(high, point[axis]);
        return std::pair(low, high);
    };
    constexpr Float kStep = 10;
    for (const Int32 axis : {0, 1}) { // squares have no depth
        const auto [low, high] = extentOf(cells, axis);
        const auto [first, last] = extentOf(edges, axis);
        EXPECT_NEAR(low, first, kStep) << axis;
        EXPECT_NEAR(high, last, kStep) << axis;
    }
}

TEST_F(VolumeObjects, AFileWithOtherGridsShowsItsFirst) {
    constexpr Int32 kFuel = 2; // the file has none
    for (const Int32 grid : {0, 1, 2}) volume->SetParameter(absorptionGrid + grid, kFuel);
    volume->SetParameter(kind, Int32(distanceField));
    volume->SetParameter(file, Filename(LUMORA_EXAMPLES "/tex/fire.vdb"));
    document->ExecutePasses(nullptr, true, true, true, 0);
    EXPECT_FALSE(getPrmString(volume, gridName).IsEmpty());
    EXPECT_EQ(getPrmString(volume, gridName + 1), getPrmString(volume, gridName));
    EXPECT_TRUE(getPrmString(volume, gridName + 2).IsEmpty());
}

TEST_F(VolumeObjects, OldOnesGlowOnlyWhereTheyWereTold) {
    const auto shows = [&](Int32 place) {
        volume->SetParameter(kind, Int32(vdbFile));
        volume->SetParameter(file, Filename(LUMORA_EXAMPLES "/tex/fire.vdb"));
        document->ExecutePasses(nullptr, true, true, true, 0);
        return !getPrmString(volume, gridName + place).IsEmpty();
    };
    volume->GetDataInstance()->RemoveData(absorptionGrid + 2); // scenes from before it existed
    EXPECT_TRUE(shows(0));
    EXPECT_FALSE(shows(2));
}

TEST_F(VolumeObjects, OldOnesShadeInTheirOwnSpace) {
    press(noiseButton);
    volume->SetParameter(shaderSpace, 0);
    const std::vector<Float32> densities = makeVoxels(*volume, 1).densities;
    volume->GetDataInstance()->RemoveData(shaderSpace); // scenes from before it existed
    EXPECT_EQ(makeVoxels(*volume, 1).densities, densities);
}

TEST_F(VolumeObjects, TheSceneHasItsOwnFileWhereverTheHostWasStarted) {
    const std::string folder = GeGetC4DPath(hostFolder::preferencesFolder).GetString().ToUtf8();
    std::filesystem::create_directories(folder + "/scene");
    std::filesystem::current_path(folder);
    for (const char* name : {"smoke.vdb", "scene/smoke.vdb"}) std::ofstream{name};
    volume->GetDocument()->SetDocumentPath(Filename(folder + "/scene"));
    volume->SetParameter(file, Filename("smoke.vdb"));
    EXPECT_EQ(getVolumeFile(*volume, 0), folder + "/scene/smoke.vdb");
}

TEST_F(VolumeObjects, TheAssetsOfASequenceAreTheFilesThatAreThere) {
    const std::string folder = GeGetC4DPath(hostFolder::preferencesFolder).GetString().ToUtf8() + "/smoke";
    std::filesystem::create_directories(folder);
    for (const char* name : {"a_0001.vdb", "a_0002.vdb", "a_0009.vdb", "b_0003.vdb"})
        std::ofstream(folder + "/" + name);
    volume->SetParameter(file, Filename(folder + "/a_0002.vdb"));
    press(sequenceButton);
    EXPECT_EQ(getPrmInt(volume, firstFile, 0), 1);
    EXPECT_EQ(getPrmInt(volume, lastFile, 0), 9);
    EXPECT_EQ(getPrmInt(volume, digits, 0), 4);
    const auto assets = [&] {
        AssetData found;
        volume->Message(nodeMessage::collectAssets, &found);
        std::string names;
        for (const AssetData::Asset& asset : found.GetAssets()) names += asset.file.GetFileString().ToUtf8() + " ";
        return names;
    };
    EXPECT_EQ(assets(), "a_0001.vdb a_0002.vdb a_0009.vdb ");
    volume->SetParameter(firstFile, 2);
    volume->SetParameter(lastFile, INT32_MAX); // must not be counted through
    EXPECT_EQ(assets(), "a_0002.vdb a_0009.vdb ");

    RenameAssetData moved{Filename(folder + "/a_0002.vdb"), Filename("a_0002.vdb")};
    volume->Message(nodeMessage::renameAsset, &moved);
    EXPECT_EQ(moved.changes, 1);
    EXPECT_EQ(getPrmFilename(volume, file, {}), Filename("a_0002.vdb"));
}
