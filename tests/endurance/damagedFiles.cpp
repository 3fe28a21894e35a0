#include "tests/endurance/damagedFiles.h"

#include "catalogues/pluginIds.h"
#include "core/files/sessionLog.h"
#include "core/pluginPrefs.h"
#include "materials/osl/glsl.h"
#include "materials/osl/osl.h"
#include "platform/engine/render/film/imager.h"
#include "platform/engine/store/package.h"
#include "platform/host/nodes/descriptionFile.h"
#include "platform/host/program/scriptNode.h"
#include "render/aovs/aovTable.h"
#include "res/description/ScatterObject.h"
#include "settings/colorManagement.h"
#include "settings/presets.h"
#include "tests/support/sentDocument.h"
#include "tools/versionDialog.h"

#include <sys/resource.h>

#include <ctime>

namespace {

using namespace Lumora;

// ---- Scenes

template <const char* name>
void copyExample(const std::string& path) {
    writeBytes(path, readBytes(std::string(LUMORA_EXAMPLES) + "/" + name));
}
constexpr char kPrimitives[] = "primitives.c4d", kMaterials[] = "materials.c4d", kFire[] = "tex/fire.vdb";

void readScene(const std::string& path) { // and shows it
    if (!LoadFile(Filename(path))) return;
    SentDocument scene;
    scene.document = GetActiveDocument();
    initLumoraLive();
    scene.send();
    CloseDocument(scene.document);
}

// ---- Packages of the engine

void writePackage(const std::string& path) {
    ApiNode* mesh = ApiNode::create(NodeType::mesh, ApiProjectManager::rootNodeGraph(), false);
    mesh->set(Attribute::points, std::vector<Float3>{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, false);
    mesh->set(Attribute::pointIndices, std::vector<std::int32_t>{0, 1, 2}, true);
    ApiProjectManager::saveProjectAs(path.c_str());
    mesh->destroy();
}

void readPackageFile(const std::string& path) {
    ApiRootNodeGraph* package = ApiRootNodeGraph::create(kVersion);
    package->importFromFile(path.c_str(), kVersion);
    package->destroy();
}

// What the checksum would refuse: a package that was damaged before it was written.
void readPayload(const std::string& path) {
    constexpr std::size_t kHead = 24;
    const std::string bytes = readBytes(path);
    const std::optional<Package> package = parsePackage(std::string_view(bytes).substr(std::min(kHead, bytes.size())));
    if (package && writePackage(path.c_str(), *package, true)) readPackageFile(path);
}

// ---- Volumes

void readVolume(const std::string& path) {
    VdbInfo info(path.c_str());
    if (VdbGridSampler* sampler = info.sampler(0, true)) info.destroySampler(sampler);
}

// ---- Preferences and lists of values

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

void readPreferences(const std::string& path) {
    for (const auto& file : std::filesystem::directory_iterator(std::filesystem::path(path).parent_path()))
        if (file.path().extension() == ".data") std::filesystem::remove(file); // the host has lost its copy
    PluginPrefs prefs;
    readPluginPrefs(prefs);
}

void readPresetFile(const std::string&) {
    PresetList presets;
    readPresets(presets);
}

void readAovFiles(const std::string&) {
    readAovPresets();
}

// ---- Texts

void writeScript(const std::string& path) {
    writeBytes(path, "#define K 3\nstruct S { float x; color c[2]; };\n"
                     "shader s(float size = 2 [[ string label = \"Size\" ]], int n = 4, output color out = 0) {\n"
                     "  S a; a.x = size; for (int i = 0; i < n; i++) a.c[i % 2] += noise(P * a.x) * K;\n"
                     "  out = mix(a.c[0], a.c[1], 0.5);\n}\n");
}

void readScript(const std::string& path) {
    makeFileNode(NodeType::oslTexture, path)->destroy();
    const AutoFree<BaseShader> shader(BaseShader::Alloc(pluginId::OslTexture));
    loadOslScript(shader.get(), Filename(path));
    learnOslInputs(shader.get());
}

void writeGlsl(const std::string& path) {
    writeBytes(path, "uniform float speed = 2.0; // slider[0,1,5]\nuniform vec3 tint;\nconst int N = 3;\n"
                     "float sphere(vec3 p, float r) { return length(p) - r; }\n"
                     "void mainImage(out vec4 fragColor, in vec2 fragCoord) {\n"
                     "  vec2 uv = fragCoord / iResolution.xy; vec3 c = vec3(0.0);\n"
                     "  for (int i = 0; i < N; i++) c += sphere(vec3(uv, speed * iTime), 0.5) * tint;\n"
                     "  fragColor = vec4(c, 1.0);\n}\n");
}

void readGlsl(const std::string& path) {
    const String text = readBytes(path);
    for (const Bool geometry : {false, true}) convertGlslToOsl(text, geometry);
}

void writePlaces(const std::string& path) { // of clones
    writeBytes(path, "1,0,0,0,0,1,0,0,0,0,1,0\n1,0,0,1,0,1,0,2,0,0,1,5\n0.5,0,0,1e3,0,0.5,0,-2,0,0,0.5,5\n");
}

void readPlaces(const std::string& path) {
    const AutoFree<BaseDocument> document(BaseDocument::Alloc());
    BaseObject* scatter = BaseObject::Alloc(pluginId::ScatterObject);
    document->InsertObject(scatter);
    BaseObject::Alloc(objectType::cube)->InsertUnder(scatter);
    scatter->SetParameter(scatterParam::type, Int32(scatterParam::matrixFile));
    scatter->SetParameter(scatterParam::file, Filename(path));
    document->ExecutePasses(nullptr, true, true, true, 0);
}

void writeLog(const std::string& path) {
    writeBytes(path,
               "[2026-01-05 10:11:12] Start\n[2026-01-05 10:11:13] update took 3 ms\n[2026-01-05 10:12:00] All closed");
}

// The engine's own, read at its start.
void writeEngineFile(const std::string& path) {
    writeBytes(path, "headroom=314572800\nocioConfigurationFile=none.ocio\noutOfCore=1\noutOfCoreLimit=4294967296\n"
                     "render=1\nrenderPriority=2\nuseRtxAcceleration=1\n");
}

void readEngineFile(const std::string&) {
    apiMode_Shared_exit();
    EXPECT_TRUE(apiMode_Shared_start());
}

void writeVersions(const std::string& path) { // the server's list
    writeBytes(path, "<version><number>99999999</number><title>Next</title><plink>https://a.example</plink>\n"
                     "<changes><feature>a <b>bold</b> one</feature><feature>two</feature></changes></version>\n");
}

void readVersions(const std::string& path) {
    onScript([&](const String&) {
        std::filesystem::copy_file(
            path, (GeGetC4DPath(hostFolder::startupWriteFolder) + "updates2020.txt").GetString().ToUtf8(),
            std::filesystem::copy_options::overwrite_existing);
    });
    checkNewVersions(Filename(path + ".html"));
    onScript(nullptr);
}

void readSessionLog(const std::string&) {
    std::atomic<Bool> crashed = false;
    checkLastSessionLog(crashed);
}

void writeDescription(const std::string& path) {
    writeBytes(path,
               "group 100 \"Main\" open columns=2 {\n    float 1000 \"Power\" default=1.0 minimum=0 maximum=10\n"
               "    int32 1001 \"Kind\" default=1 choices={ 0 \"Soft\", 1 \"Hard\" }\n"
               "    color 1002 \"Tint\" default=(1, 0.5, 0)\n    link 1003 \"Texture\" accept={ 5707 } animate=off\n"
               "    group 1004 \"More\" {\n        button 1005 \"Reset\"\n    }\n}\n");
}

void readDescription(const std::string& path) {
    const FreshCopy copy(path);
    addDescriptionFolder(copy.path.parent_path());
    findDescriptionFile(copy.name);
}

void writeIds(const std::string& path) { // of a description
    writeBytes(path,
               "#pragma once\nenum Example {\n    MAIN = 100,\n    POWER = 1000,\n    KIND, // 1001\n"
               "    KIND_SOFT = 0,\n    CODE = fourCC(\"abcd\") + 1\n};\nnamespace kind { enum { soft = 1 }; }\n");
}

void readIds(const std::string& path) {
    const FreshCopy copy(path);
    writeBytes(copy.path.parent_path() / (copy.name + ".res"), "float POWER \"Power\"\n");
    addDescriptionFolder(copy.path.parent_path());
    findDescriptionFile(copy.name);
}

void writeTexts(const std::string& path) {
    writeBytes(path, "# of a description\nPOWER \"Power\"\n1001 \"A \\\"kind\\\"\\n\"\nkind::soft \"Soft\"\n");
}

void readTextFiles(const std::string& path) {
    readTexts(path);
}

// ---- Colours

void writeTable(const std::string& path) {
    std::string text = "TITLE \"warm\"\nLUT_3D_SIZE 2\nDOMAIN_MIN 0 0 0\nDOMAIN_MAX 1 1 1\n";
    for (int i = 0; i < 8; ++i)
        text += std::to_string(i & 1) + " " + std::to_string(i >> 1 & 1) + " " + std::to_string(i >> 2 & 1) + "\n";
    writeBytes(path, text);
}

void readTable(const std::string& path) {
    const FreshCopy copy(path);
    ApiNode* imager = ApiNode::create(NodeType::cameraImager, ApiProjectManager::rootNodeGraph(), true);
    ApiNode* table = makeFileNode(NodeType::lut, copy.path);
    imager->connectTo(Pin::customLut, table);
    {
        Lock lock;
        const NodeRef state = lock->state(*Store::node(imager));
        std::vector<float> pixel{0.5F, 2, 0, 1};
        Lumora::Render::Imager(state.get(), nullptr).map(pixel, 1, 1);
    }
    imager->destroy();
    table->destroy();
}

void writeColorConfig(const std::string& path) {
    writeBytes(path, "ocio_profile_version: 1\nroles: {default: raw, scene_linear: raw}\ndisplays:\n  screen:\n"
                     "    - !<View> {name: Raw, colorspace: raw}\ncolorspaces:\n  - !<ColorSpace>\n    name: raw\n"
                     "    isdata: true\n  - !<ColorSpace>\n    name: dim\n"
                     "    to_reference: !<ExponentTransform> {value: [2.2, 2.2, 2.2, 1]}\n");
}

void readColorConfig(const std::string& path) {
    const FreshCopy copy(path);
    pluginPrefs->ocioOptions.SetString(ocioConfigFile, String(copy.path.string()));
    liveColors->loadOcioConfig();
}

constexpr FileKind kFiles[] = {
    {"scene.c4d", copyExample<kPrimitives>, readScene},
    {"materials.c4d", copyExample<kMaterials>, readScene},
    {"scene.ivex", writePackage, readPackageFile},
    {"payload.ivex", writePackage, readPayload},
    {"fire.vdb", copyExample<kFire>, readVolume, nullptr, 20},
    {"prefs/lmr.dat", writePreferences, readPreferences},
    {"prefs/presets.dat", writePreferences, readPresetFile},
    {"prefs/rndaovpr.dat", writeAovList, readAovFiles},
    {"script.osl", writeScript, readScript},
    {"script.glsl", writeGlsl, readGlsl},
    {"places.csv", writePlaces, readPlaces},
    {"c4dlumoralog.txt", writeLog, readSessionLog},
    {"preferences.conf", writeEngineFile, readEngineFile},
    {"devices.conf", writeEngineFile, readEngineFile},
    {"versions.txt", writeVersions, readVersions},
    {"X.res", writeDescription, readDescription},
    {"X.h", writeIds, readIds},
    {"X.str", writeTexts, readTextFiles},
    {"warm.cube", writeTable, readTable},
    {"config.ocio", writeColorConfig, readColorConfig},
};
INSTANTIATE_TEST_SUITE_P(Files, DamagedFiles, testing::ValuesIn(kFiles), DamagedFiles::nameOf);

} // namespace

TEST_P(DamagedFiles, AreReadWithoutHarm) {
    constexpr double kLongest = 10;       // seconds of processor time
    constexpr long kMostMemory = 3 << 20; // kilobytes
    const FileKind& kind = GetParam();
    const std::string path = home.path + "/" + kind.file;
    kind.write(path);
    const std::string good = readBytes(path);
    ASSERT_FALSE(good.empty());
    for (int seed = 0; seed < kind.count * enduranceFactor(); ++seed) {
        std::mt19937 random{UInt32(seed)};
        const std::string content = seed == 0 ? good : damage(good, random);
        writeBytes(path, kind.pack ? kind.pack(content) : content);
        const std::clock_t start = std::clock();
        kind.read(path);
        EXPECT_LT(double(std::clock() - start) / CLOCKS_PER_SEC, kLongest) << "file " << seed;
    }
    for (const int who : {RUSAGE_SELF, RUSAGE_CHILDREN}) {
        rusage used{};
        getrusage(who, &used);
        EXPECT_LT(used.ru_maxrss, kMostMemory);
    }
}
