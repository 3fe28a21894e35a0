// Whatever became of a file on its way: it is refused or read as far as it makes sense, and the program goes on.
#include "core/files/sessionLog.h"
#include "core/lumoraLive.h"
#include "core/pluginPrefs.h"
#include "platform/engine/files/codec.h"
#include "platform/engine/render/film/imager.h"
#include "platform/engine/store/store.h"
#include "settings/presets.h"
#include "tests/endurance/damage.h"
#include "tests/support/engine.h"

#include <fstream>
#include <sstream>

namespace {

using namespace Lumora;

void write(const std::string& path, const std::string& bytes) {
    std::ofstream(path, std::ios::binary) << bytes;
}

std::string read(const std::string& path) {
    std::ostringstream bytes;
    bytes << std::ifstream(path, std::ios::binary).rdbuf();
    return bytes.str();
}

// ---- Sound files

void writeScene(const std::string& path) {
    write(path, read(std::string(LUMORA_EXAMPLES) + "/primitives.c4d"));
}

void writePackage(const std::string& path) {
    ApiNode* mesh = ApiNode::create(NodeType::mesh, ApiProjectManager::rootNodeGraph(), false);
    mesh->set(Attribute::points, std::vector<Float3>{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, false);
    mesh->set(Attribute::pointIndices, std::vector<std::int32_t>{0, 1, 2}, true);
    ApiProjectManager::saveProjectAs(path.c_str());
}

void writeImage(const std::string& path) {
    ImageFile image;
    image.width = 9;
    image.height = 7;
    image.channels = {"R", "G", "B", "A"};
    for (int i = 0; i < 9 * 7 * 4; i++) image.large.push_back(float(i % 50) / 50);
    const bool isFloat = path.ends_with("exr") || path.ends_with("hdr");
    image.depth = isFloat ? ImageFile::floats : ImageFile::bytes;
    if (path.ends_with("hdr") || path.ends_with("jpg")) {
        image.channels.resize(3);
        image.large.resize(9 * 7 * 3);
    }
    EXPECT_EQ(imageCodec().write(path.c_str(), image), "");
}

void writeVolume(const std::string& path) {
    write(path, read(std::string(LUMORA_EXAMPLES) + "/tex/fire.vdb"));
}

template <class Write>
void writeContainers(const std::string& path, Write writeIt) {
    HyperFile file;
    ASSERT_TRUE(file.Open(fileFlag::fileIdent, Filename(path), FILEOPEN_WRITE, fileFlag::FILEDIALOG_IGNOREOPEN));
    BaseContainer values;
    values.SetInt32(100, 7);
    values.SetString(101, "wood");
    values.SetVector(102, Vector(1, 2, 3));
    values.SetContainer(103, values);
    writeIt(file, values);
    EXPECT_TRUE(file.Close());
}

void writePreferences(const std::string& path) {
    writeContainers(path, [](HyperFile& file, const BaseContainer& values) { file.WriteContainer(values); });
}

void writeAovList(const std::string& path) {
    writeContainers(path, [](HyperFile& file, const BaseContainer& values) {
        file.WriteString("Cnt:");
        file.WriteInt32(1);
        file.WriteString("RenderAOV");
        file.WriteContainer(values);
    });
}

void writeScript(const std::string& path) {
    write(path, "#define K 3\nstruct S { float x; color c[2]; };\n"
                "shader s(float size = 2 [[ string label = \"Size\" ]], int n = 4, output color out = 0) {\n"
                "  S a; a.x = size; for (int i = 0; i < n; i++) a.c[i % 2] += noise(P * a.x) * K;\n"
                "  out = mix(a.c[0], a.c[1], 0.5);\n}\n");
}

void writeTable(const std::string& path) { // of colours
    std::string text = "TITLE \"warm\"\nLUT_3D_SIZE 2\nDOMAIN_MIN 0 0 0\nDOMAIN_MAX 1 1 1\n";
    for (int i = 0; i < 8; ++i)
        text += std::to_string(i & 1) + " " + std::to_string(i >> 1 & 1) + " " + std::to_string(i >> 2 & 1) + "\n";
    write(path, text);
}

void writeColorConfig(const std::string& path) {
    write(path, "ocio_profile_version: 1\nroles: {default: raw, scene_linear: raw}\ndisplays:\n  screen:\n"
                "    - !<View> {name: Raw, colorspace: raw}\ncolorspaces:\n  - !<ColorSpace>\n    name: raw\n"
                "    isdata: true\n  - !<ColorSpace>\n    name: dim\n"
                "    to_reference: !<ExponentTransform> {value: [2.2, 2.2, 2.2, 1]}\n");
}

void writeLog(const std::string& path) {
    write(path,
          "[2026-01-05 10:11:12] Start\n[2026-01-05 10:11:13] update took 3 ms\n[2026-01-05 10:12:00] All closed");
}

// ---- Readers

void readScene(const std::string& path) {
    BaseDocument* const before = GetActiveDocument();
    if (LoadFile(Filename(path))) CloseDocument(GetActiveDocument());
    if (before) SetActiveDocument(before);
}

void readPackage(const std::string& path) {
    ApiRootNodeGraph* package = ApiRootNodeGraph::create(kVersion);
    package->importFromFile(path.c_str(), kVersion);
    package->destroy();
}

void readImage(const std::string& path) {
    const AutoFree<BaseBitmap> host(BaseBitmap::Alloc());
    host->Init(Filename(path));
    ImageFile image;
    imageCodec().read(path.c_str(), image);
    ImageInfo info;
    info.initFromFile(path.c_str());
}

void readVolume(const std::string& path) {
    VdbInfo info(path.c_str());
    if (VdbGridSampler* sampler = info.sampler(0, true)) info.destroySampler(sampler);
}

void readPreferences(const std::string& path) {
    for (const auto& file : std::filesystem::directory_iterator(std::filesystem::path(path).parent_path()))
        if (file.path().extension() == ".data") std::filesystem::remove(file); // the host has lost its copy
    PluginPrefs prefs;
    readPluginPrefs(&prefs);
}

void readPresetFile(const std::string&) {
    PresetList presets;
    readPresets(presets);
}

void readAovFiles(const std::string&) {
    liveController->readAovPresets();
}

void readScript(const std::string& path) {
    ApiNode* shader = ApiNode::create(NodeType::oslTexture, ApiProjectManager::rootNodeGraph(), true);
    shader->set(Attribute::fileName, path, true);
    shader->destroy();
}

void readTable(const std::string& path) {
    ApiNode* imager = ApiNode::create(NodeType::cameraImager, ApiProjectManager::rootNodeGraph(), true);
    ApiNode* table = ApiNode::create(NodeType::lut, ApiProjectManager::rootNodeGraph(), true);
    table->set(Attribute::fileName, path, true);
    imager->connectTo(Pin::customLut, table);
    {
        Lock lock;
        const NodeRef state = lock->state(*Store::node(imager));
        std::vector<float> pixel{0.5F, 2, 0, 1};
        Render::Imager(state.get(), nullptr).map(pixel, 1, 1);
    }
    imager->destroy();
    table->destroy();
}

void readColorConfig(const std::string& path) {
    pluginPrefs->ocioOptions.SetString(ocioConfigFile, path);
    liveController->loadOcioConfig();
}

void readSessionLog(const std::string&) {
    std::atomic<Bool> crashed = false;
    checkLastSessionLog(crashed);
}

struct Kind {
    const char* file; // below the test's home folder
    void (*write)(const std::string& path);
    void (*read)(const std::string& path);
};
void PrintTo(const Kind& kind, std::ostream* out) {
    *out << kind.file;
}
constexpr Kind kKinds[] = {
    {"scene.c4d", writeScene, readScene},
    {"scene.ivex", writePackage, readPackage},
    {"a.png", writeImage, readImage},
    {"a.jpg", writeImage, readImage},
    {"a.exr", writeImage, readImage},
    {"a.hdr", writeImage, readImage},
    {"a.tif", writeImage, readImage},
    {"fire.vdb", writeVolume, readVolume},
    {"prefs/lmr.dat", writePreferences, readPreferences},
    {"prefs/presets.dat", writePreferences, readPresetFile},
    {"prefs/rndaovpr.dat", writeAovList, readAovFiles},
    {"script.osl", writeScript, readScript},
    {"warm.cube", writeTable, readTable},
    {"config.ocio", writeColorConfig, readColorConfig},
    {"c4dlumoralog.txt", writeLog, readSessionLog},
};

class DamagedFiles : public EngineTest, public testing::WithParamInterface<Kind> {};

TEST_P(DamagedFiles, AreReadWithoutHarm) {
    constexpr int kFiles = 100;
    const Kind& kind = GetParam();
    const std::string path = home.path + "/" + kind.file;
    kind.write(path);
    const std::string good = read(path);
    ASSERT_FALSE(good.empty());
    kind.read(path);
    for (int seed = 0; seed < kFiles * enduranceFactor(); ++seed) {
        std::mt19937 random{UInt32(seed)};
        write(path, damage(good, random));
        kind.read(path);
    }
}

std::string nameOf(const testing::TestParamInfo<Kind>& kind) {
    std::string name = kind.param.file;
    std::erase_if(name, [](char c) { return !std::isalnum(static_cast<unsigned char>(c)); });
    return name;
}
INSTANTIATE_TEST_SUITE_P(Kinds, DamagedFiles, testing::ValuesIn(kKinds), nameOf);

} // namespace
