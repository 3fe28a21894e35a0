// Particles show copies of the objects that their tag lists, or small spheres.
#include "res/description/LumoraObjectTag.h"
#include "tests/scene/sentScene.h"

#include <cstring>

namespace {

class Particles : public SentScene {
protected:
    void SetUp() override {
        SentScene::SetUp();
        emitter = add(BaseObject::Alloc(objectType::emitter), nullptr, "emitter");
        particles = ParticleTag::Alloc(3);
        particles->GetDataW()[0].position = {10, 0, 0};
        particles->GetDataW()[1] = {particleFlag::particleVisible, Vector(20, 0, 0)}; // dead
        particles->GetDataW()[2].position = {0, 30, 0};
        emitter->InsertTag(particles);
        tag = addObjectTag(emitter, objectTagParam::particleMode, 1);
    }
    // The highest and lowest place that the engine shows, in hundredths.
    static std::array<Int32, 2> range(std::size_t axis) {
        const Points points = shownPoints();
        const auto [low, high] = std::ranges::minmax_element(points, {}, [&](const auto& p) { return p[axis]; });
        return {(*low)[axis], (*high)[axis]};
    }
    BaseObject* emitter = nullptr;
    ParticleTag* particles = nullptr;
    BaseTag* tag = nullptr;
};

} // namespace

TEST_F(Particles, LivingOnesShowTheListedObjects) {
    PolygonObject* quad = addQuad();
    quad->SetRelPos({0, 0, 500}); // where it stands does not count
    InExcludeData list;
    list.InsertObject(quad, 1);
    tag->SetParameter(objectTagParam::particleObjects, GeData(list));
    send();
    const auto copies = [&] {
        Points points = pointsOf({quad});
        for (Int32 i = 0; i < particles->GetDataCount(); ++i) {
            if (particles->GetData()[i].flags != 3) continue;
            const Points each =
                pointsOf({quad}, MatrixMove(particles->GetData()[i].position) * quad->GetMg().GetInverse());
            points.insert(points.end(), each.begin(), each.end());
        }
        std::ranges::sort(points);
        return points;
    };
    EXPECT_EQ(copies().size(), 12U);
    EXPECT_EQ(shownPoints(), copies());

    particles->GetDataW()[1].flags = 3;
    update();
    EXPECT_EQ(shownPoints(), copies());
    EXPECT_EQ(update(), 0);
}

// A group with two instances of a quad, one of them turned, and one of the group itself, which leads nowhere.
TEST_F(Particles, ShowAnObjectAgainThatComesBack) {
    PolygonObject* quad = addQuad();
    InExcludeData list;
    list.InsertObject(quad, 1);
    tag->SetParameter(objectTagParam::particleObjects, GeData(list));
    send();
    const Points before = shownPoints();
    document->StartUndo();
    document->AddUndo(undo::UNDOTYPE_DELETE, quad);
    quad->Remove();
    document->EndUndo();
    update();
    EXPECT_NE(shownPoints(), before);
    document->DoUndo();
    update();
    EXPECT_EQ(shownPoints(), before);

    for (const Bool isOn : {false, true}) {
        quad->SetParameter(objectParam::enabled, isOn);
        update();
        EXPECT_EQ(shownPoints() == before, isOn);
    }
}

TEST_F(Particles, InstancesBelowAListedObjectShowWhatTheyReferTo) {
    PolygonObject* quad = addQuad();
    BaseObject* group = add(BaseObject::Alloc(objectType::null), nullptr, "group");
    BaseObject* instances[] = {addInstance(quad, {0, 5, 0}), addInstance(quad, {0, 9, 0}),
                               addInstance(group, {7, 0, 0})};
    instances[1]->SetRelRot({0.5, 0, 0});
    for (BaseObject* instance : instances) {
        instance->Remove();
        document->InsertObject(instance, group);
    }
    group->SetRenderMode(BaseObject::renderOff); // it shows through the particles
    InExcludeData list;
    list.InsertObject(group, 1);
    tag->SetParameter(objectTagParam::particleObjects, GeData(list));
    send();
    const auto expected = [&] {
        Points points = pointsOf({quad});
        for (const Int32 i : {0, 2})
            for (const Int32 k : {0, 1}) {
                const Matrix place = MatrixMove(particles->GetData()[i].position) * instances[k]->GetMl();
                const Points each = pointsOf({quad}, place * quad->GetMg().GetInverse());
                points.insert(points.end(), each.begin(), each.end());
            }
        std::ranges::sort(points);
        return points;
    };
    EXPECT_EQ(expected().size(), 20U);
    EXPECT_EQ(shownPoints(), expected());

    quad->GetPointsW()[2].x = 9;
    instances[0]->SetRelPos({1, 2, 3});
    update();
    EXPECT_EQ(shownPoints(), expected());
}

TEST_F(Particles, ShowInCopiesOfTheirGroup) {
    BaseObject* group = add(BaseObject::Alloc(objectType::null), nullptr, "group");
    group->SetRelPos({0, 0, 100});
    emitter->Remove();
    document->InsertObject(emitter, group);
    addInstance(group, {1000, 0, 100});
    const auto isShownTwice = [&](std::size_t size) {
        const Points points = shownPoints();
        EXPECT_EQ(points.size(), size);
        return std::ranges::all_of(points, [&](std::array<Int32, 3> point) {
            point[0] += point[0] < 50000 ? 100000 : -100000;
            const auto isSame = [&](const auto& other) {
                return std::abs(point[0] - other[0]) + std::abs(point[1] - other[1]) + std::abs(point[2] - other[2]) <
                       5;
            };
            return std::ranges::any_of(points, isSame);
        });
    };
    send();
    const std::size_t spheres = shownPoints().size();
    EXPECT_TRUE(isShownTwice(spheres));
    particles->GetDataW()[0].position = {10, 40, 0};
    update();
    EXPECT_TRUE(isShownTwice(spheres));
    PolygonObject* quad = addQuad();
    quad->SetRenderMode(BaseObject::renderOff);
    InExcludeData list;
    list.InsertObject(quad, 1);
    tag->SetParameter(objectTagParam::particleObjects, GeData(list));
    update();
    EXPECT_TRUE(isShownTwice(16));
    document->SetTime(BaseTime(5, 30));
    particles->GetDataW()[1].flags = 3;
    update();
    EXPECT_TRUE(isShownTwice(24));
}

TEST_F(Particles, GoWithTheirSource) {
    const PolygonObject* quad = addQuad();
    send();
    emitter->Remove();
    BaseObject::Free(emitter);
    update();
    EXPECT_EQ(shownPoints(), pointsOf({quad}));
}

TEST_F(Particles, WithoutAnObjectTheyAreSpheres) {
    send();
    EXPECT_EQ(range(0), (std::array{-200, 1200}));
    EXPECT_EQ(range(1), (std::array{-200, 3200}));
    PolygonObject* quad = addQuad();
    InExcludeData list;
    list.InsertObject(quad, 1);
    tag->SetParameter(objectTagParam::particleObjects, GeData(list));
    update();
    EXPECT_EQ(shownPoints().size(), 12U);
    tag->SetParameter(objectTagParam::particleObjects, GeData(InExcludeData()));
    update();
    EXPECT_EQ(range(1), (std::array{-200, 3200}));
    tag->SetParameter(objectTagParam::particleSize, 10.0);
    update();
    EXPECT_EQ(range(1), (std::array{-200, 3200})); // this is the size of cells
    EXPECT_EQ(nodesOf(Lumora::NodeType::objectLayerMap).size(), 0U);
    tag->SetParameter(objectTagParam::objectId, Int32(5));
    update();
    EXPECT_EQ(nodesOf(Lumora::NodeType::objectLayerMap).size(), 1U);
}

namespace {

// Sources of other kinds, with two quads to copy.
class ParticleSources : public SentScene {
protected:
    BaseObject* addSource(Int32 type) {
        BaseObject* source = add(BaseObject::Alloc(type), nullptr, "source");
        tag = addObjectTag(source, objectTagParam::particleMode, 1);
        return source;
    }
    void listQuads() {
        InExcludeData list;
        for (PolygonObject*& quad : quads) {
            quad = addQuad();
            quad->SetRelPos({0, 0, 500});
            list.InsertObject(quad, 1);
        }
        tag->SetParameter(objectTagParam::particleObjects, GeData(list));
    }
    // The corners of copies at these places.
    static Points copiesOf(const PolygonObject* quad, std::initializer_list<Matrix> places) {
        Points points;
        for (const Matrix& place : places) {
            const Points each = pointsOf({quad}, place * quad->GetMg().GetInverse());
            points.insert(points.end(), each.begin(), each.end());
        }
        return points;
    }
    static Points sum(std::initializer_list<Points> all) {
        Points points;
        for (const Points& each : all) points.insert(points.end(), each.begin(), each.end());
        std::ranges::sort(points);
        return points;
    }
    static void store(BaseContainer& answer, Int32 id, const void* values, std::size_t size) {
        void* block = AllocMem(Int64(size));
        std::memcpy(block, values, size);
        answer.SetMemory(id, block, Int64(size));
    }
    std::array<PolygonObject*, 2> quads{};
    BaseTag* tag = nullptr;
};

} // namespace

TEST_F(ParticleSources, MatricesThatAnObjectHandsOutPlaceItsChildren) {
    BaseObject* source = addSource(objectType::type1041085);
    PolygonObject *first = addQuad(source), *second = addQuad(source);
    send();
    EXPECT_TRUE(shownPoints().empty()); // nobody answers

    const Matrix turned = MatrixMove({10, 0, 0}) * HPBToMatrix({0.5, 0, 0}, 0), up = MatrixMove({0, 20, 0}),
                 far = MatrixMove({0, 0, 30});
    const Matrix matrices[] = {turned, up, far};
    struct Row {
        const Matrix* matrices;
        Int64 count;
    };
    Bool flat = true;
    answerDataRequests(source, [&](DataRequest& asked) {
        auto& answer = *static_cast<BaseContainer*>(asked.value);
        const Int32 children[] = {1, 0, 1};
        const Row rows[] = {{matrices + 1, 1}, {matrices, 1}};
        answer.SetBool(dataAnswer::answerFlag, true);
        answer.SetBool(dataAnswer::answerFlat, flat);
        if (flat)
            store(answer, dataAnswer::answerMatrices, matrices, sizeof matrices);
        else
            store(answer, dataAnswer::answerMatrices, rows, sizeof rows);
        store(answer, dataAnswer::answerIds, children, sizeof children);
        return true;
    });
    send();
    EXPECT_EQ(shownPoints(), sum({copiesOf(first, {up}), copiesOf(second, {turned, far})}));
    flat = false;
    send();
    EXPECT_EQ(shownPoints(), sum({copiesOf(first, {up}), copiesOf(second, {turned})}));
}

TEST_F(ParticleSources, VoxelsShowTheObjectsInTurn) {
    BaseObject* volume = addSource(objectType::volumeObject);
    volume->SetRelPos({50, 0, 0});
    volume->GetDataInstance()->SetFloat(volumeParam::radius, 10);
    volume->GetDataInstance()->SetFloat(volumeParam::voxelSize, 5);
    send();
    const VolumeInterface* voxels = GetVolume(volume->GetCache());
    ASSERT_NE(voxels, nullptr);
    std::vector<Matrix> places;
    voxels->ForEachVoxel([&](const VoxelIndex& at, Float32 value) {
        const Vector place = volume->GetMg() * (voxels->GetGridTransform() * Vector(at.x, at.y, at.z));
        places.push_back(MatrixMove(place) * MatrixScale(Vector(value)));
    });
    ASSERT_GT(places.size(), 10U);
    EXPECT_EQ(shownPoints().size(), 8 * places.size()); // cubes

    listQuads();
    update();
    Points expected = pointsOf({quads[0], quads[1]});
    for (std::size_t i = 0; i < places.size(); ++i) {
        const Points each = copiesOf(quads[i % 2], {places[i]});
        expected.insert(expected.end(), each.begin(), each.end());
    }
    EXPECT_EQ(shownPoints(), sum({expected}));
}

// A fluid of another plug-in that is dense on one side only.
TEST_F(ParticleSources, CellsOfAFluidShowHowDenseItIs) {
    static std::array<void*, 16> table{};
    table[1] = reinterpret_cast<void*>(+[](const BaseObject*, Matrix* transform, Vector* low, Vector* high) {
        *transform = Matrix();
        *low = Vector(0, 0, 20); // in either order
        *high = Vector(40, 20, 0);
    });
    table[2] = reinterpret_cast<void*>(+[](const BaseObject*, const String* name) -> const void* {
        return *name == String("temperature") ? table.data() : nullptr;
    });
    table[3] =
        reinterpret_cast<void*>(+[](const void*, const Vector* at, Int32) -> Float { return at->x < 20 ? 5 : 0; });
    ASSERT_TRUE(InstallLibrary(hostLibrary::turbulenceLibrary, table.data(), 1, sizeof table));
    BaseObject* fluid = addSource(objectType::turbulenceFd);
    fluid->SetRelPos({0, 100, 0});
    fluid->SetParameter(vendorParam::fluidChannel, Int32(vendorParam::channelTemperature));
    tag->SetParameter(objectTagParam::particleSize, 20.0);
    listQuads();
    send();
    // One cell of 20, five times as dense as a full one, whose objects are a hundred times as large.
    const Matrix place = MatrixMove({10, 110, 10}) * MatrixScale(Vector(5 * 20 * kScale));
    EXPECT_EQ(shownPoints(), sum({pointsOf({quads[0], quads[1]}), copiesOf(quads[0], {place})}));

    for (const Float broken : {0.0, -1.0}) {
        tag->SetParameter(objectTagParam::particleSize, broken);
        update();
        EXPECT_EQ(shownPoints().size(), 8U);
    }
}

// Its velocity in x, y and z is 1, 2 and -3 everywhere.
TEST_F(ParticleSources, FluidsCarryTheirVelocities) {
    static std::array<void*, 16> table{};
    static constexpr std::pair<const char*, Float> kChannels[] = {
        {"density", 0.5}, {"velocity.u", 1}, {"velocity.v", 2}, {"velocity.w", -3}};
    table[1] = reinterpret_cast<void*>(+[](const BaseObject*, Matrix*, Vector* low, Vector* high) {
        *low = Vector(0, 0, 20); // z runs backwards
        *high = Vector(40, 20, 0);
    });
    table[2] = reinterpret_cast<void*>(+[](const BaseObject*, const String* name) -> const void* {
        const auto found = std::ranges::find(kChannels, name->ToUtf8(), [](const auto& each) { return each.first; });
        return found == std::end(kChannels) ? nullptr : found;
    });
    table[3] = reinterpret_cast<void*>(+[](const void* channel, const Vector*, Int32) -> Float {
        return static_cast<const std::pair<const char*, Float>*>(channel)->second;
    });
    ASSERT_TRUE(InstallLibrary(hostLibrary::turbulenceLibrary, table.data(), 1, sizeof table));
    addSource(objectType::turbulenceFd);
    tag->SetParameter(objectTagParam::particleMode, Int32(objectTagParam::particlesAsFog));
    tag->SetParameter(objectTagParam::particleSize, 20.0);
    tag->SetParameter(objectTagParam::useVelocity, true);
    send();
    const Lumora::ApiNodeArray volumes = nodesOf(Lumora::NodeType::volume);
    ASSERT_EQ(volumes.size(), 1U);
    const Lumora::ApiNode& volume = **volumes.begin();
    EXPECT_EQ(volume.getFloatArray(Lumora::Attribute::gridValues), (std::vector<float>{0.5, 1, 2, -3, 0.5, 1, 2, -3}));
    EXPECT_EQ(volume.getInt(Lumora::Attribute::velocityXChannel), 1);
    EXPECT_EQ(volume.getInt(Lumora::Attribute::velocityZChannel), 3);

    Lumora::ApiItemArray pivots; // the cells fill the container, from 0.2 m to 0
    Lumora::ApiProjectManager::rootNodeGraph()->findItemsByName("pivotSct", pivots, true);
    ASSERT_EQ(pivots.size(), 1U);
    const Lumora::Matrix place = pivots.get(0)->getMatrixArray(Lumora::Attribute::transforms).at(0);
    EXPECT_NEAR(place[11], -0.2, 1e-6);
    EXPECT_NEAR(place[11] + place[10], 0, 1e-6);
}

// Two of them, each with a place of its own and one more: the cloner takes them in turn.
TEST_F(ParticleSources, ClonesOfInstancesAreNumberedAsTheClonerMadeThem) {
    BaseObject* cloner = add(BaseObject::Alloc(objectType::cloner));
    cloner->GetDataInstance()->SetInt32(clonerParam::clonerMode, clonerParam::modeParticles);
    cloner->GetDataInstance()->SetInt32(clonerParam::count, 2);
    for (PolygonObject*& quad : quads) {
        quad = addQuad();
        BaseObject* instance = add(BaseObject::Alloc(objectType::instance), cloner);
        instance->SetParameter(instanceParam::reference, GeData(BaseLink(quad)));
        instance->SetParameter(instanceParam::mode, Int32(instanceParam::modeMultiInstance));
        MoData& places = static_cast<MoDataTag*>(instance->MakeTag(tagType::ID_MOTAGDATA))->GetMoData();
        places.SetCount(1);
        places.AddArray(moChannel::moMatrix, dataType::typeMatrix, "Matrix");
    }
    send();
    std::vector<std::vector<Int32>> numbers;
    for (const Lumora::ApiNode* node : nodesOf(Lumora::NodeType::placement))
        if (node->name() == std::string("cloneSct"))
            numbers.push_back(node->getIntArray(Lumora::Attribute::instanceIds));
    std::ranges::sort(numbers);
    EXPECT_EQ(numbers, (std::vector<std::vector<Int32>>{{0, 2}, {1, 3}}));
}

// A particle that is born at frame 10 and moves by one a frame.
TEST_F(ParticleSources, AParticleGrowsWhileTheShutterIsOpenAtItsBirth) {
    static std::array<void*, 64> table{};
    const auto set = [](std::size_t offset, auto* entry) {
        table[offset / sizeof(void*)] = reinterpret_cast<void*>(entry);
    };
    const auto frameOf = [](const BaseObject* system) -> Int32 {
        return system->GetDocument()->GetTime().GetFrame(30);
    };
    static Int32 (*const frame)(const BaseObject*) = frameOf;
    set(
        408, +[](const BaseObject* system) -> Int32 { return frame(system) >= 10; });
    set(
        400,
        +[](const BaseObject* system, Int32) { return reinterpret_cast<const void*>(std::intptr_t(frame(system))); });
    set(
        160, +[](const void*) -> Int32 { return 7; });
    set(
        136, +[](const void*) -> Float { return 1; });
    set(
        448, +[](Matrix* place, const void* particle) {
            *place = MatrixMove(Vector(Float(reinterpret_cast<std::intptr_t>(particle)), 0, 0));
        });
    ASSERT_TRUE(InstallLibrary(hostLibrary::particlesLibrary, table.data(), 1, sizeof table));

    BaseObject* camera = add(BaseObject::Alloc(objectType::camera));
    document->GetDataInstance()->SetLink(viewParam::sceneCamera, camera);
    openShutter(*camera);
    addSource(objectType::xParticles);
    PolygonObject* quad = addQuad();
    InExcludeData list;
    list.InsertObject(quad, 1);
    tag->SetParameter(objectTagParam::particleObjects, GeData(list));
    send();
    const Matrix expected[] = {MatrixMove({10, 0, 0}) * MatrixScale(Vector(0)), MatrixMove({10, 0, 0}),
                               MatrixMove({11, 0, 0})};
    for (const Int32 at : {9, 10, 11}) {
        Lumora::ApiProjectManager::rootNodeGraph()->updateTime(Float32(at) / 30);
        EXPECT_EQ(shownPoints(), sum({pointsOf({quad}), copiesOf(quad, {expected[at - 9]})})) << at;
    }
}
