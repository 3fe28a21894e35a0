// The scatter object: where its clones stand, and that the engine shows them there.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/shaderLink.h"
#include "plugins/objects/scatterObject.h"
#include "res/description/ScatterObject.h"
#include "tests/scene/renderedScene.h"
#include "tests/support/film.h"

#include <fstream>
#include <functional>

namespace {

class Scatter : public RenderedScene {
protected:
    void SetUp() override {
        RenderedScene::SetUp();
        scatter = add(BaseObject::Alloc(pluginId::ScatterObject), nullptr, "scatter");
        clone = addQuad(scatter, "clone");
        ground = add(PolygonObject::Alloc(4, 1), nullptr, "ground");
        auto& mesh = static_cast<PolygonObject&>(*ground);
        const Vector corners[] = {{-100, 0, -100}, {-100, 0, 100}, {100, 0, 100}, {100, 0, -100}};
        std::ranges::copy(corners, mesh.GetPointsW());
        mesh.GetPolygonsW()[0] = {0, 1, 2, 3};
        scatter->SetParameter(scatterParam::surface, BaseLink(ground));
    }
    std::vector<Matrix> findPlaces() {
        evaluate();
        const std::vector<ClonePlace>& made = scatter->GetNodeData<ScatterObject>()->clones[0].matrices;
        return {made.begin(), made.end()};
    }
    // The clone's corners at each of these places, and those of the ground.
    Points pointsAt(const std::vector<Matrix>& places) const {
        Points points = pointsOf({static_cast<const PolygonObject*>(ground)});
        for (const Matrix& place : places) {
            const Points each = pointsOf({clone}, place * clone->GetMg().GetInverse());
            points.insert(points.end(), each.begin(), each.end());
        }
        std::ranges::sort(points);
        return points;
    }
    BaseObject *scatter = nullptr, *ground = nullptr;
    PolygonObject* clone = nullptr;
};

} // namespace

TEST_F(Scatter, ClonesStandOnThePointsAndFollowTheSurface) {
    clone->SetRelPos({7, 8, 9}); // its own place does not count
    send();
    EXPECT_EQ(findPlaces().size(), 4U);
    EXPECT_EQ(shownPoints(), pointsAt(findPlaces()));
    ground->SetRelPos({10, 20, 30});
    update();
    ASSERT_EQ(findPlaces()[0].off, Vector(-90, 20, -70));
    EXPECT_EQ(shownPoints(), pointsAt(findPlaces()));
    BaseObject* copy = addInstance(ground, {500, 0, 0});
    scatter->SetParameter(scatterParam::surface, BaseLink(copy));
    EXPECT_EQ(findPlaces()[0].off, Vector(400, 0, -100)); // a copy is as good as the mesh
    scatter->SetParameter(scatterParam::surface, BaseLink(ground));
    BaseObject::Free(copy);
    clone->SetParameter(objectParam::enabled, false);
    scatter->SetParameter(objectParam::enabled, false);
    update();
    EXPECT_EQ(shownPoints(), pointsOf({static_cast<const PolygonObject*>(ground)}));
}

// Large and small ones bear clones of one size.
TEST_F(Scatter, ClonesStandOnTheParticlesOfAGroup) {
    BaseObject* group = add(BaseObject::Alloc(objectType::particleGroup), nullptr, "sparks");
    ParticleTag* particles = ParticleTag::Alloc(2);
    particles->GetDataW()[0] = {3, Vector(1, 2, 3), 0, 1};
    particles->GetDataW()[1] = {3, Vector(4, 5, 6), 0, 4};
    group->InsertTag(particles);
    const auto countWarnings = [] {
        return std::ranges::count_if(consoleLines(), [](const String& line) { return line.Contains("sparks"); });
    };
    scatter->SetParameter(scatterParam::type, Int32(scatterParam::particles));
    scatter->SetParameter(scatterParam::surface, BaseLink(group));
    EXPECT_EQ(findPlaces(), (std::vector{MatrixMove({1, 2, 3}), MatrixMove({4, 5, 6})}));
    EXPECT_EQ(countWarnings(), 0);
    scatter->SetParameter(scatterParam::type, Int32(scatterParam::vertices));
    EXPECT_TRUE(findPlaces().empty());
    EXPECT_EQ(countWarnings(), 1);
}

// A tile of a meadow that itself does not render, two copies of it, and a copy of a group of copies.
TEST_F(Scatter, CopiesOfAGroupShowWhatIsScatteredInIt) {
    BaseObject* tile = add(BaseObject::Alloc(objectType::null), nullptr, "tile");
    tile->SetMl(MatrixMove({5, 6, 7}) * HPBToMatrix({0.5, 0, 0}, rotationOrder::orderHpb));
    for (BaseObject* object : {scatter, ground}) object->Remove(), document->InsertObject(object, tile);
    tile->SetRenderMode(BaseObject::renderOff);
    BaseObject* pair = add(BaseObject::Alloc(objectType::null), nullptr, "pair");
    pair->SetRenderMode(BaseObject::renderOff);
    BaseObject* within[] = {addInstance(tile, {0, 500, 0}), addInstance(tile, {0, 900, 0})};
    for (BaseObject* instance : within) instance->Remove(), document->InsertObject(instance, pair);
    BaseObject *one = addInstance(tile, {2000, 0, 0}), *two = addInstance(pair, {0, 0, 3000});
    two->SetRelRot({0, 1, 0});
    const auto expected = [&] {
        const std::vector<Matrix> places = findPlaces();
        const Points inTile = pointsAt(places);
        EXPECT_EQ(inTile.size(), 20U);
        Points points;
        for (const Matrix& place : {one->GetMg(), two->GetMg() * within[0]->GetMl(), two->GetMg() * within[1]->GetMl()})
            for (const Matrix& sample : places) {
                const Matrix toCopy = place * tile->GetMg().GetInverse();
                const Points each = pointsOf({clone}, toCopy * sample * clone->GetMg().GetInverse());
                points.insert(points.end(), each.begin(), each.end());
                if (&sample != &places[0]) continue;
                const Points floor = pointsOf({static_cast<const PolygonObject*>(ground)}, toCopy);
                points.insert(points.end(), floor.begin(), floor.end());
            }
        std::ranges::sort(points);
        return points;
    };
    const auto isShown = [&] {
        const Points shown = shownPoints(), wanted = expected();
        return std::ranges::equal(shown, wanted, [](const auto& a, const auto& b) {
            return std::abs(a[0] - b[0]) + std::abs(a[1] - b[1]) + std::abs(a[2] - b[2]) <= 3; // rounded
        });
    };
    send();
    EXPECT_TRUE(isShown());

    const struct {
        const char* name;
        std::function<void()> make;
    } edits[] = {
        {"a leaf changes", [&] { clone->GetPointsW()[2].x = 9; }},
        {"the ground moves",
         [&] {
             ground->SetRelPos({10, 20, 30});
         }},
        {"the tile moves",
         [&] {
             tile->SetRelPos({-50, 0, 0});
         }},
        {"a copy within a copy moves",
         [&] {
             within[0]->SetRelPos({0, 600, 0});
         }},
    };
    for (const auto& edit : edits) {
        edit.make();
        update();
        EXPECT_TRUE(isShown()) << edit.name;
        EXPECT_EQ(update(), 0) << edit.name;
    }
}

TEST_F(Scatter, EachTypeFillsTheSurface) {
    using namespace scatterParam;
    const struct {
        Int32 type, least, most;
    } cases[] = {{vertices, 4, 4}, {polygons, 1000, 1000}, {poissonDisk, 5, 40}};
    for (const auto& each : cases) {
        scatter->SetParameter(scatterParam::type, each.type);
        scatter->SetParameter(poissonRadius, each.type == poissonDisk ? 0.0 : 4.0);
        const std::vector<Matrix> places = findPlaces();
        EXPECT_GE(std::ssize(places), each.least) << each.type;
        EXPECT_LE(std::ssize(places), each.most) << each.type;
        for (const Matrix& place : places) {
            EXPECT_LE(std::abs(place.off.x), 100.001);
            EXPECT_LE(std::abs(place.off.z), 100.001);
            EXPECT_NEAR(place.off.y, 0, 1e-9);
            EXPECT_NEAR(std::abs(place.v2.y), 1, 1e-6); // upright
        }
        scatter->SetParameter(scatterParam::seed, 1.0);
        const Bool isRandom = each.type != vertices;
        EXPECT_EQ(findPlaces() != places, isRandom);
        scatter->SetParameter(scatterParam::seed, 12345.0);
        EXPECT_EQ(findPlaces(), places); // the same seed, the same places
    }
    scatter->SetParameter(scatterParam::type, Int32(poissonDisk));
    scatter->SetParameter(poissonCount, 0);
    scatter->SetParameter(poissonRadius, 0.0);
    EXPECT_EQ(findPlaces().size(), 1U); // has the whole surface for itself
    // Clones keep their distance.
    scatter->SetParameter(scatterParam::type, Int32(polygons));
    scatter->SetParameter(leastDistance, 30.0);
    const std::vector<Matrix> places = findPlaces();
    EXPECT_GT(places.size(), 5U);
    for (std::size_t i = 0; i < places.size(); ++i)
        for (std::size_t k = 0; k < i; ++k) EXPECT_GT((places[i].off - places[k].off).GetLength(), 29.9999);
}

// As in scenes that rely on it, those after the first 256 stay out.
TEST_F(Scatter, TheFirstOfManyKindsShareTheSurface) {
    constexpr std::size_t kKinds = 300, kShown = 256;
    for (std::size_t i = 1; i < kKinds; ++i) addQuad(scatter, "another");
    scatter->SetParameter(scatterParam::type, Int32(scatterParam::polygons));
    findPlaces();
    const std::vector<ClonePlaces>& clones = scatter->GetNodeData<ScatterObject>()->clones;
    ASSERT_EQ(clones.size(), kKinds);
    for (std::size_t i = 0; i < kKinds; ++i) EXPECT_EQ(clones[i].matrices.empty(), i >= kShown) << i;
}

TEST_F(Scatter, TheViewsInstancesStayOnTheSurface) {
    scatter->SetParameter(scatterParam::display, Int32(scatterParam::makeInstances));
    for (const Vector& place : {Vector(0, 0, 0), Vector(50, 0, 0)}) {
        scatter->SetRelPos(place);
        const std::vector<Matrix> places = findPlaces();
        ASSERT_TRUE(scatter->GetCache());
        const Matrix toWorld = scatter->GetMg() * scatter->GetCache()->GetMl();
        const BaseObject* instance = scatter->GetCache()->GetDown();
        for (std::size_t i = 0; i < places.size(); ++i, instance = instance->GetNext()) {
            ASSERT_TRUE(instance);
            EXPECT_EQ((toWorld * instance->GetMl()).off, places[i].off);
        }
    }
}

// Also when there are not enough for another one on every polygon.
TEST_F(Scatter, ClonesAreSpreadEvenly) {
    BaseObject* plane = add(BaseObject::Alloc(objectType::plane), nullptr, "plane");
    plane->SetParameter(primitiveParam::planeSegmentsX, 40);
    plane->SetParameter(primitiveParam::planeSegmentsY, 40);
    scatter->SetParameter(scatterParam::surface, BaseLink(plane));
    scatter->SetParameter(scatterParam::type, Int32(scatterParam::polygons));
    scatter->SetParameter(scatterParam::count, 2000);
    const std::vector<Matrix> places = findPlaces();
    ASSERT_EQ(places.size(), 2000U);
    for (const Vector& side : {Vector(1, 0, 0), Vector(0, 0, 1)}) {
        const auto isThere = [&](const Matrix& place) { return Dot(place.off, side) > 0; };
        EXPECT_NEAR(Float(std::ranges::count_if(places, isThere)), 1000, 100);
    }
}

// A scene that is opened years later has its trees where they stood.
TEST_F(Scatter, StoredScenesKeepTheirClones) {
    scatter->SetParameter(scatterParam::type, Int32(scatterParam::polygons));
    const std::vector<Matrix> places = findPlaces();
    ASSERT_EQ(places.size(), 1000U);
    EXPECT_LT((places.front().off - Vector(-89.8956, 0, -15.8996)).GetLength(), 0.001);
    EXPECT_LT((places.back().off - Vector(-79.5335, 0, 16.3357)).GetLength(), 0.001);
}

// However many polygons a part of the surface has.
TEST_F(Scatter, ClonesAreSpreadByArea) {
    auto& mesh = static_cast<PolygonObject&>(*ground);
    scatter->SetParameter(scatterParam::type, Int32(scatterParam::polygons));
    for (const Int32 fine : {9, 2000}) { // polygons left of the last one, each a strip
        ASSERT_TRUE(mesh.ResizeObject(2 * (fine + 2), fine + 1));
        for (Int32 i = 0; i < fine + 2; ++i) {
            const Float x = i <= fine ? 150.0 * i / fine - 100 : 100;
            mesh.GetPointsW()[2 * i] = {x, 0, -100}, mesh.GetPointsW()[2 * i + 1] = {x, 0, 100};
            if (i > 0) mesh.GetPolygonsW()[i - 1] = {2 * i - 2, 2 * i - 1, 2 * i + 1, 2 * i};
        }
        mesh.Message(nodeMessage::MSG_UPDATE);
        const std::vector<Matrix> places = findPlaces();
        ASSERT_EQ(places.size(), 1000U);
        for (const Float edge : {-50, 0, 50, 75})
            EXPECT_NEAR(Float(std::ranges::count_if(places, [&](const Matrix& place) { return place.off.x < edge; })),
                        5 * (edge + 100), 60)
                << fine;
    }
}

// A polygon that is not flat has two ways to be parted. Seen from above, clones just over it show, and those just below
// it do not, wherever it begins and whichever way round it goes.
TEST_F(Scatter, ClonesStandOnBentPolygons) {
    auto& mesh = static_cast<PolygonObject&>(*ground);
    const Vector corners[] = {{-100, -100, 0}, {-100, 100, 80}, {100, 100, 0}, {100, -100, 80}}; // before the camera
    for (Int32 i = 0; i < 4; ++i) mesh.GetPointsW()[i] = corners[i] + Vector(0, 0, 400);
    BaseMaterial* red = BaseMaterial::Alloc(pluginId::LumoraMaterial);
    document->InsertMaterial(red);
    red->SetParameter(nodes::universalMaterial::albedoColor, Vector(0.8, 0, 0));
    for (Int32 i = 0; i < 4; ++i) clone->GetPointsW()[i] = Vector(i % 3 ? 4 : -4, 0, i < 2 ? -4 : 4);
    static_cast<TextureTag*>(clone->MakeTag(tagType::texture))->SetMaterial(red);
    scatter->SetParameter(scatterParam::type, Int32(scatterParam::polygons));
    scatter->SetParameter(scatterParam::count, 400);
    const auto countReds = [&](Float height) {
        scatter->SetParameter(scatterParam::offset, Vector(0, height, 0));
        send();
        const EnginePicture picture = render();
        Int32 count = 0;
        for (std::uint32_t y = 0; y < kSize; ++y)
            for (std::uint32_t x = 0; x < kSize; ++x) count += picture.at(x, y).x > 2 * picture.at(x, y).y;
        return count;
    };
    for (const Polygon& polygon : {Polygon{0, 1, 2, 3}, {1, 2, 3, 0}, {3, 2, 1, 0}, {0, 3, 2, 1}}) {
        mesh.GetPolygonsW()[0] = polygon;
        mesh.Message(nodeMessage::MSG_UPDATE);
        const Int32 above = countReds(2), below = countReds(-2);
        EXPECT_GT(std::max(above, below), 60) << polygon.a << polygon.b;
        EXPECT_LT(std::min(above, below), 8) << polygon.a << polygon.b;
    }
}

// The engine's patterns count like the host's.
TEST_F(Scatter, ACheckerSaysWhereClonesStand) {
    UVWTag* uvws = UVWTag::Alloc(1);
    uvws->GetDataW()[0] = {{0, 0, 0}, {0, 1, 0}, {1, 1, 0}, {1, 0, 0}};
    ground->InsertTag(uvws);
    scatter->SetParameter(scatterParam::type, Int32(scatterParam::polygons));
    const std::size_t everywhere = findPlaces().size();
    addShaderToLink(scatter, scatterParam::densityShader, pluginId::ChecksMixTexture);
    scatter->SetParameter(scatterParam::densityMinimum, 0.5);
    const std::vector<Matrix> places = findPlaces();
    EXPECT_GT(places.size(), everywhere / 4);
    EXPECT_LT(places.size(), everywhere * 3 / 4);
    const auto isOnMain = [](const Matrix& place) { return place.off.x * place.off.z > 0; };
    const auto onMain = std::ranges::count_if(places, isOnMain);
    EXPECT_TRUE(onMain == 0 || onMain == std::ssize(places)) << onMain << " of " << places.size();

    BaseTag* texture = ground->MakeTag(tagType::texture);
    texture->SetParameter(textureTagParam::projection, textureProjection::uvw);
    texture->SetParameter(textureTagParam::seamless, true);
    for (const Int32 tiles : {textureTagParam::tilesX, textureTagParam::tilesY}) texture->SetParameter(tiles, 2.0);
    scatter->SetParameter(scatterParam::type, Int32(scatterParam::poissonDisk));
    std::array<Int32, 2> onSquares{};
    for (const Matrix& place : findPlaces())
        ++onSquares[std::size_t(std::floor(place.off.x / 50) + std::floor(place.off.z / 50) + 8) % 2];
    EXPECT_GT(std::max(onSquares[0], onSquares[1]), 50);
    EXPECT_EQ(std::min(onSquares[0], onSquares[1]), 0);
}

TEST_F(Scatter, AFilmSaysWhereClonesStand) {
    const std::string file = GeGetC4DPath(hostFolder::preferencesFolder).GetString().ToUtf8() + "/clip.avi";
    writeFilm(file, "r-"); // the second frame is black
    ground->InsertTag(UVWTag::Alloc(1));
    BaseShader* film = addShaderToLink(scatter, scatterParam::densityShader, pluginId::ImageTexture);
    film->SetParameter(nodes::imageTexture::fileText, String(file));
    film->SetParameter(2001, 1);
    scatter->SetParameter(scatterParam::densityMinimum, 0.2);
    EXPECT_EQ(findPlaces().size(), 4U);
    document->SetTime(BaseTime(1, document->GetFps()));
    EXPECT_TRUE(findPlaces().empty());
}

// Holding Escape ends a long scattering; the next look at the scene begins it anew.
TEST_F(Scatter, EscapeStopsIt) {
    scatter->SetParameter(scatterParam::type, Int32(scatterParam::polygons));
    scatter->SetParameter(scatterParam::count, 3'000'000);
    bench::holdKey(key::keyEscape, true);
    document->ExecutePasses(GetCurrentThread(), true, true, true, 0);
    EXPECT_TRUE(scatter->GetNodeData<ScatterObject>()->clones.empty());
    bench::holdKey(key::keyEscape, false);
    scatter->SetParameter(scatterParam::count, 10);
    EXPECT_EQ(findPlaces().size(), 10U);
}

TEST_F(Scatter, AFileSaysWhereClonesStand) {
    const Filename path = GeGetC4DPath(hostFolder::preferencesFolder) + "places.csv";
    scatter->SetParameter(scatterParam::type, Int32(scatterParam::matrixFile));
    scatter->SetParameter(scatterParam::fileScale, 2.0);
    scatter->SetParameter(scatterParam::file, path);
    EXPECT_TRUE(findPlaces().empty());
    std::ofstream(path.GetString().ToUtf8()) << "1,0,0,0,0,1,0,0,0,0,1,0,\nnot,a,line\n1,0,0,1,0,1,0,2,0,0,1,5\n";
    const std::vector<Matrix> places = findPlaces();
    ASSERT_EQ(places.size(), 2U);
    EXPECT_EQ(places[0], Matrix());
    EXPECT_EQ(places[1].off, Vector(2, 4, -10));
}

TEST_F(Scatter, PaintedWeightsCountOnACopyToo) {
    VertexMapTag* weights = VertexMapTag::Alloc(4);
    ground->InsertTag(weights);
    std::fill_n(weights->GetDataW(), 4, 1.0F);
    scatter->SetParameter(scatterParam::vertexMap, BaseLink(weights));
    std::size_t left = 4;
    for (BaseObject* surface : {ground, addInstance(ground, {500, 0, 0})}) {
        scatter->SetParameter(scatterParam::surface, BaseLink(surface));
        EXPECT_EQ(findPlaces().size(), left);
        weights->GetDataW()[--left] = 0;
        weights->SetDirty(dirty::dirtyData);
        EXPECT_EQ(findPlaces().size(), left);
    }
}

TEST_F(Scatter, ClonesFollowTheEffectorsOfAMatrixObject) {
    BaseObject* effector = add(BaseObject::Alloc(objectType::Obaseeffector), nullptr, "effector");
    InExcludeData effectors;
    effectors.InsertObject(effector);
    BaseObject* matrix = add(BaseObject::Alloc(objectType::matrixObject), nullptr, "matrix");
    matrix->GetDataInstance()->SetCustomData(clonerParam::clonerEffectors, effectors);
    matrix->SetParameter(clonerParam::count, 3);
    scatter->SetParameter(scatterParam::surface, BaseLink(matrix));
    send();
    for (const Float height : {5, 7}) {
        effector->SetParameter(effectorParam::offset, Vector(0, height, 0));
        update();
        const std::vector<Matrix> places = findPlaces();
        ASSERT_EQ(places.size(), 3U);
        EXPECT_EQ(places[2].off, Vector(200, height, 0));
        EXPECT_EQ(shownPoints(), pointsAt(places)) << height;
    }
}

TEST_F(Scatter, MovingClonesAreSampledOverTheShutter) {
    openShutter(*camera);
    addObjectTag(scatter, 1285, 1); // else they do not blur
    const std::vector<Matrix> still = findPlaces();
    animationTrack(ground, animatedMember::position).SetKey(BaseTime(0, 30), Vector());
    animationTrack(ground, animatedMember::position).SetKey(BaseTime(30, 30), Vector(30, 0, 0));
    send();
    for (const Int32 frame : {9, 10, 11}) {
        Lumora::ApiProjectManager::rootNodeGraph()->updateTime(Float32(frame) / 30);
        std::vector<Matrix> moved = still;
        for (Matrix& place : moved) place.off.x += frame;
        const Points shown = shownPoints();
        for (const Matrix& place : moved) {
            const Points clones = pointsOf({clone}, place * clone->GetMg().GetInverse());
            EXPECT_TRUE(std::ranges::includes(shown, clones)) << frame;
        }
    }

    // So are those in a copy of a group that itself does not render.
    BaseObject* tile = add(BaseObject::Alloc(objectType::null), nullptr, "tile");
    tile->SetRelPos({0, 0, 50});
    scatter->Remove();
    document->InsertObject(scatter, tile);
    tile->SetRenderMode(BaseObject::renderOff);
    addInstance(tile, {0, 500, 0});
    send();
    for (const Int32 frame : {9, 10, 11}) {
        Lumora::ApiProjectManager::rootNodeGraph()->updateTime(Float32(frame) / 30);
        const Points shown = shownPoints();
        for (Matrix place : still) {
            place.off += Vector(frame, 500, -50);
            const Points clones = pointsOf({clone}, place * clone->GetMg().GetInverse());
            EXPECT_TRUE(std::ranges::includes(shown, clones)) << frame;
        }
    }
}

TEST_F(Scatter, ClonesShowTheColoursOfTheirEffectors) {
    for (const Int32 i : {0, 1, 2, 3}) // upright, in front of the camera
        static_cast<PolygonObject*>(ground)->GetPointsW()[i] = {i % 2 * 200.0 - 100, i / 2 * 200.0 - 100, 400};
    static_cast<PolygonObject*>(ground)->GetPolygonsW()[0] = {0, 1, 3, 2};
    ground->Message(nodeMessage::MSG_UPDATE);
    BaseObject* ball = add(BaseObject::Alloc(objectType::sphere), scatter, "ball");
    ball->SetParameter(primitiveParam::sphereRadius, 40.0);
    clone->Remove();
    BaseMaterial* material = BaseMaterial::Alloc(pluginId::LumoraMaterial);
    document->InsertMaterial(material);
    static_cast<TextureTag*>(ball->MakeTag(tagType::texture))->SetMaterial(material);
    BaseShader* colors = addShaderToLink(material, nodes::universalMaterial::albedoLink, pluginId::InstanceColor);
    colors->SetParameter(1115, 1); // from an object
    colors->SetParameter(1116, BaseLink(scatter));
    const auto colorAt = [&](std::uint32_t x, std::uint32_t y) {
        send();
        return render().at(x, y);
    };
    const Lumora::Float3 plain = colorAt(8, 8);
    EXPECT_GT(plain.x, 0.1F);
    EXPECT_NEAR(plain.x, plain.z, 0.1F * plain.x);

    BaseObject* effector = add(BaseObject::Alloc(objectType::Obaseeffector), nullptr, "effector");
    effector->SetParameter(effectorParam::effectorColors, 1);
    effector->SetParameter(effectorParam::color, Vector(0, 0, 1));
    InExcludeData effectors;
    effectors.InsertObject(effector);
    scatter->GetDataInstance()->SetCustomData(scatterParam::effectors, effectors);
    scatter->SetDirty(dirty::dirtyData);
    const Lumora::Float3 blue = colorAt(8, 8);
    EXPECT_GT(blue.z, 3 * blue.x);

    // The host's own shader too, where red clones of a cloner show the same material.
    addShaderToLink(material, nodes::universalMaterial::albedoLink, shaderType::moGraphColorShader);
    BaseObject* red = add(BaseObject::Alloc(objectType::Obaseeffector), nullptr, "red");
    red->SetParameter(effectorParam::effectorColors, 1);
    red->SetParameter(effectorParam::color, Vector(1, 0, 0));
    InExcludeData others;
    others.InsertObject(red);
    BaseObject* cloner = BaseObject::Alloc(objectType::cloner);
    document->InsertObject(cloner); // before the scatter object
    cloner->GetDataInstance()->SetCustomData(clonerParam::clonerEffectors, others);
    cloner->SetParameter(clonerParam::count, 20);
    cloner->SetRelPos({0, 0, 5000});
    add(static_cast<BaseObject*>(ball->GetClone()), cloner, "red ball");
    const Lumora::Float3 own = colorAt(8, 8);
    EXPECT_GT(own.z, 3 * own.x);
}
