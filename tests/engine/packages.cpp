// Project files and scene packages.

#include "startedEngine.h"

#include "store/package.h"

#include <sys/stat.h>

#include <fstream>
#include <random>

namespace Lumora {
namespace {

class Packages : public StartedEngine {
protected:
    // A scene with nested graphs, shared nodes, internal ones, arrays and a shader.
    void buildScene() {
        ApiNodeGraph* materials = ApiNodeGraph::create(graphType::standard, root);
        materials->setName("materials");
        ApiNode* steel = ApiNode::create(NodeType::metallicMaterial, materials, true);
        steel->setName("steel");
        steel->setPluginDataStr("layout");
        steel->setPluginData(6);
        steel->setPinValue(Pin::roughness, 0.125F);
        ApiNode* shader = ApiNode::create(NodeType::oslTexture, materials, true);
        shader->set(Attribute::sourceText, "shader s(float size = 2, output color out = 0) { out = size; }", true);
        shader->setPinValue("size", 3.5F);
        steel->connectTo(Pin::specular, shader);

        ApiNode* mesh = make(NodeType::mesh);
        mesh->setName("mesh");
        mesh->set(Attribute::points, std::vector<Float3>{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, false);
        mesh->set(Attribute::pointIndices, std::vector<std::int32_t>{0, 1, 2}, false);
        mesh->set(Attribute::materialNames, std::vector<std::string>{"steel", "other"}, true);
        mesh->connectToIx(0, steel);
        ApiNode* placement = make(NodeType::placement);
        placement->set(Attribute::transforms, std::vector<Matrix>(2), true);
        placement->connectTo(Pin::geometry, mesh);
        ApiNode* group = make(NodeType::geometryGroup);
        group->set(Attribute::inputCount, 2, true);
        group->connectToIx(1, placement);
        ApiNode* target = make(NodeType::renderTarget);
        target->setName("target");
        target->connectTo(Pin::mainGeometry, group);
    }

    static void checkScene(const ApiNodeGraph* graph) {
        const ApiNode* target = graph->findFirstNode(NodeType::renderTarget);
        ASSERT_TRUE(target);
        EXPECT_EQ(target->name(), "target");
        EXPECT_FALSE(target->connectedNode(Pin::camera)->graphOwned());
        const ApiNode* group = target->connectedNode(Pin::mainGeometry);
        ASSERT_TRUE(group);
        EXPECT_EQ(group->pinCount(), 2);
        const ApiNode* placement = group->connectedNodeIx(1);
        ASSERT_TRUE(placement);
        EXPECT_EQ(placement->getMatrixArray(Attribute::transforms).size(), 2U);
        const ApiNode* mesh = placement->connectedNode(Pin::geometry);
        EXPECT_EQ(mesh->getFloat3Array(Attribute::points)[1], (Float3{1, 0, 0}));
        EXPECT_EQ(mesh->getIntArray(Attribute::pointIndices), (std::vector<std::int32_t>{0, 1, 2}));
        const ApiNode* steel = mesh->connectedNodeIx(0);
        ASSERT_TRUE(steel);
        EXPECT_EQ(steel->getPinFloat(Pin::roughness), 0.125F);
        EXPECT_EQ(steel->pluginDataStr(), "layout");
        EXPECT_EQ(steel->pluginData(), 0U);
        EXPECT_EQ(steel->connectedNode(Pin::specular)->getPinFloat("size"), 3.5F);
    }

    std::string read(const std::string& path) {
        std::ifstream in(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(in), {}};
    }
    std::uint32_t itemCount() const {
        ApiItemArray items;
        root->collectItemTree(items);
        return items.size();
    }
};

TEST_F(Packages, ProjectsAndPackagesComeBackEqual) {
    buildScene();
    for (const char* name : {"temp.lms", "scene.ivex"}) {
        ASSERT_TRUE(ApiProjectManager::saveProjectAs(file(name).c_str()));
        ApiProjectManager::resetProject();
        ASSERT_TRUE(ApiProjectManager::loadProject(file(name).c_str()));
        checkScene(root);
        ApiItemArray items;
        root->getOwnedItems(items);
        ASSERT_EQ(items.size(), 5U);
        EXPECT_EQ(items.get(0)->name(), "materials");
        EXPECT_EQ(items.get(0)->toGraph()->findFirstNode(NodeType::metallicMaterial)->name(), "steel");
    }
    ApiRootNodeGraph* package = ApiRootNodeGraph::create(kVersion);
    ASSERT_TRUE(package->importFromFile(file("scene.ivex").c_str(), kVersion));
    package->convertAndEvaluate();
    checkScene(package);
    EXPECT_FALSE(ApiProjectManager::saveProjectAs(file("missing/scene.lms").c_str()));
    EXPECT_FALSE(ApiProjectManager::loadProject(file("missing.lms").c_str()));
    checkScene(root); // a failure leaves the project alone
}

TEST_F(Packages, DamagedFilesFailTheCallAndLeaveNothing) {
    buildScene();
    ASSERT_TRUE(ApiProjectManager::saveProjectAs(file("good.ivex").c_str()));
    const std::string good = read(file("good.ivex"));
    ApiRootNodeGraph* other = ApiRootNodeGraph::create(kVersion);
    ASSERT_TRUE(other->importFromFile(file("good.ivex").c_str(), kVersion));
    const std::uint32_t before = itemCount();
    const auto load = [&](const std::string& bytes) {
        std::ofstream(file("bad.ivex"), std::ios::binary) << bytes;
        return root->importFromFile(file("bad.ivex").c_str(), kVersion);
    };
    for (std::size_t size = 0; size < good.size(); size += 1 + size / 8) EXPECT_FALSE(load(good.substr(0, size)));
    EXPECT_FALSE(load(good + "x"));
    std::mt19937 random(1);
    for (int i = 0; i < 50; i++) {
        std::string bytes = good;
        bytes[random() % bytes.size()] ^= char(1 + random() % 255);
        EXPECT_FALSE(load(bytes));
    }
    EXPECT_EQ(itemCount(), before);

    // What passes for a package behind a fitting checksum must not hurt either.
    int sound = 0;
    for (int i = 0; i < 3000; i++) {
        std::string payload = good.substr(24);
        for (int k = random() % 4; k >= 0; k--) payload[random() % payload.size()] = char(random());
        const std::optional<Package> package = parsePackage(payload);
        if (!package) continue;
        sound++;
        Lock lock;
        GraphRecord* graph = lock->createGraph(true);
        for (Record* record : unpack(*lock, *package, *graph))
            if (!record->isGraph) lock->state(static_cast<NodeRecord&>(*record));
        lock->destroy(*graph);
    }
    EXPECT_GT(sound, 0);
}

TEST_F(Packages, ScriptsComeFromRealFilesOnly) {
    std::ofstream(file("s.osl")) << "shader s(float size = 2, output color out = 0) { out = size; }";
    ApiNode* shader = make(NodeType::oslTexture);
    shader->set(Attribute::fileName, file("s.osl"), true);
    ASSERT_EQ(shader->pinCount(), 1);
    ASSERT_TRUE(ApiProjectManager::saveProjectAs(file("scene.ivex").c_str()));
    const auto inputs = [&] {
        ApiRootNodeGraph* package = ApiRootNodeGraph::create(kVersion);
        EXPECT_TRUE(package->importFromFile(file("scene.ivex").c_str(), kVersion));
        const ApiNode* loaded = package->findFirstNode(NodeType::oslTexture);
        return loaded ? loaded->pinCount() : -1;
    };
    EXPECT_EQ(inputs(), 1);
    std::filesystem::remove(file("s.osl"));
    ASSERT_EQ(mkfifo(file("s.osl").c_str(), 0600), 0); // whoever opens it waits for ever
    EXPECT_EQ(inputs(), 0);
}

// Scene files name them alone: their images lie beside the scene.
TEST_F(Packages, FilesTravelInPackages) {
    const std::string picture = file("leaf.png"), content("\x89PNG \0 and so on", 17);
    make(NodeType::imageTexture)->set(Attribute::fileName, picture, true);
    for (const char* name : {"scene.ivex", "scene.lms"}) {
        std::ofstream(picture, std::ios::binary) << content;
        ASSERT_TRUE(ApiProjectManager::saveProjectAs(file(name).c_str()));
        const auto load = [&] {
            ApiRootNodeGraph* package = ApiRootNodeGraph::create(kVersion);
            EXPECT_TRUE(package->importFromFile(file(name).c_str(), kVersion));
            return package->findFirstNode(NodeType::imageTexture)->getString(Attribute::fileName);
        };
        EXPECT_EQ(load(), picture) << name;
        std::filesystem::remove(picture);
        const std::string found = load();
        EXPECT_EQ(std::filesystem::path(found).filename(), "leaf.png");
        EXPECT_EQ(read(found), name == std::string("scene.ivex") ? content : "") << name;
    }
}

TEST_F(Packages, UnpackedFilesStayForAMonth) {
    const std::string picture = file("moss.png");
    make(NodeType::imageTexture)->set(Attribute::fileName, picture, true);
    std::ofstream(picture) << "moss";
    ASSERT_TRUE(ApiProjectManager::saveProjectAs(file("scene.ivex").c_str()));
    std::filesystem::remove(picture);
    const auto load = [&] {
        ApiRootNodeGraph* package = ApiRootNodeGraph::create(kVersion);
        EXPECT_TRUE(package->importFromFile(file("scene.ivex").c_str(), kVersion));
        return std::filesystem::path(package->findFirstNode(NodeType::imageTexture)->getString(Attribute::fileName));
    };
    const auto folder = load().parent_path(), older = folder.parent_path() / "old",
               newer = folder.parent_path() / "new";
    const auto now = std::filesystem::file_time_type::clock::now();
    for (const auto& [path, days] : {std::pair(folder, 40), {older, 40}, {newer, 20}}) {
        std::filesystem::create_directories(path / "leaves");
        std::filesystem::last_write_time(path, now - std::chrono::days(days));
    }
    EXPECT_EQ(read(load().string()), "moss"); // which is needed again
    EXPECT_FALSE(std::filesystem::exists(older));
    EXPECT_TRUE(std::filesystem::exists(newer));
}

TEST_F(Packages, ExportsFollowTheSceneOverTime) {
    buildScene();
    ApiNode* target = root->findFirstNode(NodeType::renderTarget);
    ApiNode* mesh = root->findFirstNode(NodeType::mesh);
    ApiNode* group = root->findFirstNode(NodeType::geometryGroup);
    ApiNode* texture = make(NodeType::checksMixTexture);
    mesh->connectedNodeIx(0)->connectTo(Pin::bump, texture);
    ApiNode* turn = texture->createInternal(Pin::transform, NodeType::transformValue); // not turned yet
    ApiSceneExporter* exporter = ApiSceneExporter::create(file("film.ivex").c_str(), &target, 1, 0.5F, nullptr, 0, 1);
    ASSERT_TRUE(exporter);
    EXPECT_FALSE(ApiSceneExporter::create(file("no/film.ivex").c_str(), &target, 1, 0.5F, nullptr, 0, 1));
    exporter->exportSample(0, 0);
    mesh->set(Attribute::points, std::vector<Float3>(5, Float3{7, 0, 0}), true); // another number of points
    exporter->exportSample(0, 0);
    ApiNode* late = make(NodeType::placement);
    late->setName("late");
    group->connectToIx(0, late);
    turn->set(Attribute::rotation, Float3{0, 0, 90}, true);
    target->connectedNode(Pin::camera)
        ->createInternal(Pin::fieldOfView, NodeType::floatValue)
        ->set(Attribute::value, 60, true);
    exporter->exportSample(0, 0);
    ASSERT_TRUE(exporter->finish(2, true, false));
    ApiSceneExporter::destroy(exporter);

    ApiRootNodeGraph* film = ApiRootNodeGraph::create(kVersion);
    ASSERT_TRUE(film->importFromFile(file("film.ivex").c_str(), kVersion));
    film->convertAndEvaluate();
    checkScene(film);
    float start = 0, end = 0;
    film->animationTimeSpan(start, end);
    EXPECT_EQ(start, 0);
    EXPECT_EQ(end, 1);
    const auto points = [&] { return film->findFirstNode(NodeType::mesh)->getFloat3Array(Attribute::points).size(); };
    const ApiNode* copiedGroup = film->findFirstNode(NodeType::geometryGroup);
    const ApiNode* camera = film->findFirstNode(NodeType::thinLensCamera);
    const ApiNode* copiedTurn = film->findFirstNode(NodeType::checksMixTexture)->connectedNode(Pin::transform);
    EXPECT_EQ(copiedTurn->getFloat3(Attribute::rotation).z, 0);
    const struct {
        float time;
        std::size_t points;
        bool late;
        float fieldOfView;
    } cases[] = {{0.5F, 5, false, 45}, {1, 5, true, 60}, {0.2F, 3, false, 45}, {2, 5, true, 60}};
    for (const auto& expected : cases) {
        film->updateTime(expected.time);
        EXPECT_EQ(film->time(), expected.time);
        EXPECT_EQ(points(), expected.points) << expected.time;
        EXPECT_EQ(copiedGroup->connectedNodeIx(0) != nullptr, expected.late) << expected.time;
        EXPECT_EQ(camera->getPinFloat(Pin::fieldOfView), expected.fieldOfView) << expected.time;
        EXPECT_EQ(copiedTurn->getFloat3(Attribute::rotation).z, expected.late ? 90 : 0) << expected.time;
    }
}

// So it can blur. It stands still until the last step.
TEST_F(Packages, WhatMovesIsOnItsWayBetweenSteps) {
    ApiNode* target = make(NodeType::renderTarget);
    ApiNode* placement = make(NodeType::placement);
    target->connectTo(Pin::mainGeometry, placement);
    ApiSceneExporter* exporter = ApiSceneExporter::create(file("film.ivex").c_str(), &target, 1, 0.5F, nullptr, 0, 1);
    ASSERT_TRUE(exporter);
    for (const float x : {0.F, 0.F, 4.F}) {
        Matrix place;
        place[3] = x;
        placement->set(Attribute::transforms, std::vector{place}, true);
        exporter->exportSample(0, 0);
    }
    ASSERT_TRUE(exporter->finish(2, true, false));
    ApiSceneExporter::destroy(exporter);

    ApiRootNodeGraph* film = ApiRootNodeGraph::create(kVersion);
    ASSERT_TRUE(film->importFromFile(file("film.ivex").c_str(), kVersion));
    for (const auto& [time, x] : {std::pair(0.25F, 0.F), {0.5F, 0.F}, {0.75F, 2.F}, {1.F, 4.F}}) {
        film->updateTime(time);
        const std::vector<Matrix> places =
            film->findFirstNode(NodeType::placement)->getMatrixArray(Attribute::transforms);
        ASSERT_EQ(places.size(), 1U);
        EXPECT_EQ(places[0][3], x) << time;
    }
}

// Clones too, as long as they are the same.
TEST_F(Packages, ClonesAreOnTheirWayUntilOthersComeInTheirPlace) {
    ApiNode* target = make(NodeType::renderTarget);
    ApiNode* clones = make(NodeType::placement);
    target->connectTo(Pin::mainGeometry, clones);
    ApiSceneExporter* exporter = ApiSceneExporter::create(file("film.ivex").c_str(), &target, 1, 1, nullptr, 0, 1);
    ASSERT_TRUE(exporter);
    const std::pair<float, std::vector<std::int32_t>> steps[] = {{0, {1, 2}}, {4, {1, 2}}, {8, {2, 3}}};
    for (const auto& [x, ids] : steps) {
        std::vector<Matrix> places(2);
        places[0][3] = x, places[1][3] = 100 - x;
        clones->set(Attribute::transforms, places, true);
        clones->set(Attribute::instanceIds, ids, true);
        exporter->exportSample(0, 0);
    }
    ASSERT_TRUE(exporter->finish(1, true, false));
    ApiSceneExporter::destroy(exporter);

    ApiRootNodeGraph* film = ApiRootNodeGraph::create(kVersion);
    ASSERT_TRUE(film->importFromFile(file("film.ivex").c_str(), kVersion));
    for (const auto& [time, x] : {std::pair(0.5F, 2.F), {1.F, 4.F}, {1.5F, 4.F}, {2.F, 8.F}}) {
        film->updateTime(time);
        const std::vector<Matrix> places =
            film->findFirstNode(NodeType::placement)->getMatrixArray(Attribute::transforms);
        ASSERT_EQ(places.size(), 2U);
        EXPECT_EQ(places[0][3], x) << time;
        EXPECT_EQ(places[1][3], 100 - x) << time;
    }
}

} // namespace
} // namespace Lumora
