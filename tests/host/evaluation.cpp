// Evaluations, caches and what meshes offer: normals, texture coordinates, sizes.
#include "c4d.h"
#include "platform/host/nodes/registry.h"
#include "tests/support/host.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

// Fixture for the tests below: googletest builds it anew for each test, so objects and caches do
// not carry over. Tests fill the document with add(), run it with evaluate() and read results from
// the caches. A change can replace a cache, so ask meshOf() again after evaluate().
struct HostEvaluation : testing::Test {
    AutoFree<BaseDocument> document{BaseDocument::Alloc()};

    // Without a predecessor the object goes in front of its siblings, so the one added last stands
    // first. The document owns it from then on.
    BaseObject* add(Int32 type, BaseObject* parent = nullptr) {
        BaseObject* object = BaseObject::Alloc(type);
        document->InsertObject(object, parent);
        return object;
    }
    // The three switches turn on animation, expressions and caches, so one call brings keys, tags
    // and generators up to date.
    void evaluate() { document->ExecutePasses(nullptr, true, true, true, buildFlag::copyPasses); }
    // The cast is unchecked: use it where the cache itself is a polygon mesh, not where it is a
    // null object with children. Without a cache the result is null.
    static const PolygonObject* meshOf(const BaseObject* object) {
        return static_cast<const PolygonObject*>(object->GetCache());
    }
};

// Every edge of a closed mesh is used once in each direction, and its volume is positive when the faces look outwards.
Float closedVolume(const PolygonObject* mesh) {
    // Counts directed edges. Neighbours that face the same way run along their shared edge in
    // opposite directions, so both (a, b) and (b, a) appear, once each.
    std::map<std::pair<Int32, Int32>, Int32> edges;
    Float volume = 0;
    for (Int32 i = 0; i < mesh->GetPolygonCount(); ++i) {
        const Polygon& p = mesh->GetPolygons()[i];
        // A triangle repeats its third point as its fourth; walking four corners would count an
        // edge from that point to itself.
        const Int32 corners = p.IsTriangle() ? 3 : 4;
        for (Int32 k = 0; k < corners; ++k) ++edges[{p[k], p[(k + 1) % corners]}];
        const Vector* points = mesh->GetPoints();
        // Adds the signed volume of the tetrahedron between the origin and the triangle; a quad
        // adds a second one for a, c, d. For the 1 x 2 x 3 cube each face gives 1, for instance
        // area 6 times distance 0.5 divided by 3, so the sum is 6.
        volume += Dot(points[p.a], Cross(points[p.b], points[p.c])) / 6;
        if (corners == 4) volume += Dot(points[p.a], Cross(points[p.c], points[p.d])) / 6;
    }
    // A missing reverse edge means a hole, a count above one means faces that disagree or overlap.
    // The result -1 can't pass the caller's comparison, which expects a ratio near 1.
    for (const auto& [edge, count] : edges)
        if (count != 1 || !edges.count({edge.second, edge.first})) return -1;
    return volume;
}

TEST_F(HostEvaluation, TagsTurnWhatLooksAtATarget) {
    BaseObject* parent = add(objectType::null);
    // With a turned parent, the tag has to take the parent's rotation out again; writing the world
    // direction as the local rotation would fail here.
    parent->SetRelRot(Vector(1, 0.5, 0));
    BaseObject *light = add(objectType::light, parent), *target = add(objectType::cube);
    light->MakeTag(tagType::target)->SetParameter(targetParam::target, BaseLink(target));
    // The light stays at the origin, so the direction to the target is simply the normalized
    // place: (0.6, -0.8, 0) for the first one. The second lies straight behind, against the Z
    // axis.
    for (const Vector place : {Vector(30, -40, 0), Vector(0, 0, -10)}) {
        target->SetRelPos(place);
        evaluate();
        EXPECT_NEAR((light->GetMg().v3 - place.GetNormalized()).GetLength(), 0, 1e-9);
    }
}

// An evaluation passes over what has not changed.
TEST_F(HostEvaluation, RestingObjectsTakePartAgainWhenTheyHaveTo) {
    BaseObject* group = add(objectType::null);
    BaseObject* inner = add(objectType::null, group);
    BaseObject* innermost = add(objectType::null, inner);
    BaseObject* cloner = add(objectType::cloner);
    // Brings the tree to rest first, so the changes below must wake objects that were already
    // passed over.
    evaluate();

    // The key goes to an object two levels below a resting group, and the cube below joins a
    // resting parent. One evaluation has to find both.
    animationTrack(innermost, animatedMember::position).SetKey(BaseTime(0), Vector(1, 2, 3));
    BaseObject* cube = add(objectType::cube, inner);
    evaluate();
    EXPECT_EQ(innermost->GetRelPos(), Vector(1, 2, 3));
    EXPECT_NE(cube->GetCache(), nullptr);

    BaseObject* still = add(objectType::null, add(objectType::null));
    evaluate();
    for (const Bool isInput : {true, false}) { // nothing changes but where they stand
        // Moves the parent in or out of the cloner, so the child's flag must flip although neither
        // object was edited itself.
        document->InsertObject(still->GetUp(), isInput ? cloner : nullptr);
        evaluate();
        EXPECT_EQ((still->GetInfo() & infoFlag::usedByGenerator) != 0, isInput);
    }
    EXPECT_FALSE(still->IsDirty(dirty::dirtyAll));
}

TEST_F(HostEvaluation, PrimitivesBecomeMeshesOfTheirSize) {
    // Parameters are set over the defaults, and the radius is half the expected size. Axis 4 lays
    // a shape along Z: the cylinder of height 4 has a Z radius of 2. The sphere needs many
    // segments because its flat faces enclose less than the true ball.
    const struct {
        Int32 type;
        std::vector<std::pair<Int32, GeData>> parameters;
        Vector radius;
        Float volume; // 0: open
    } cases[] = {
        {objectType::cube, {{primitiveParam::cubeSize, Vector(1, 2, 3)}}, {0.5, 1, 1.5}, 6},
        {objectType::sphere,
         {{primitiveParam::sphereRadius, 2.0}, {primitiveParam::sphereSegments, 96}},
         {2, 2, 2},
         4.0 / 3 * std::numbers::pi * 8},
        {objectType::cylinder,
         {{primitiveParam::cylinderRadius, 1.0}, {primitiveParam::cylinderHeight, 4.0}, {primitiveParam::axis, 4}},
         {1, 1, 2},
         std::numbers::pi * 4},
        {objectType::disc, {{primitiveParam::discOuter, 5.0}, {primitiveParam::axis, 4}}, {5, 5, 0}, 0},
        {objectType::plane,
         {{primitiveParam::planeWidth, 4.0}, {primitiveParam::planeHeight, 2.0}, {primitiveParam::planeSegmentsX, 3}},
         {2, 0, 1},
         0},
    };
    for (const auto& each : cases) {
        BaseObject* object = add(each.type);
        for (const auto& [id, value] : each.parameters) object->SetParameter(id, value);
        evaluate();
        const PolygonObject* mesh = meshOf(object);
        ASSERT_NE(mesh, nullptr) << each.type;
        EXPECT_NEAR((object->GetRad() - each.radius).GetLength(), 0, 1e-9) << each.type;
        // Open shapes are left out: closedVolume() reports -1 for them and there is no volume to
        // divide by.
        if (each.volume > 0) {
            EXPECT_NEAR(closedVolume(mesh) / each.volume, 1, 0.01) << each.type;
        }
        const auto* uvw = static_cast<const UVWTag*>(mesh->GetTag(tagType::uvw));
        ASSERT_NE(uvw, nullptr);
        // Texture coordinates are kept per polygon, not per point.
        EXPECT_EQ(uvw->GetDataCount(), mesh->GetPolygonCount());
        EXPECT_EQ(mesh->GetCacheParent(), object);
        EXPECT_EQ(mesh->GetDocument(), document.get());
    }
    // New objects stand in front, so the cube of the first case is the last of five and takes four
    // steps to reach. Another row in the table needs another step.
    const PolygonObject* cube = meshOf(document->GetFirstObject()->GetNext()->GetNext()->GetNext()->GetNext());
    EXPECT_EQ(cube->GetTagDataCount(tagType::points), 8);
    EXPECT_EQ(cube->GetTagDataCount(tagType::polygons), 6);
}

TEST_F(HostEvaluation, AnUnchangedGeneratorKeepsItsCache) {
    BaseObject* sphere = add(objectType::sphere);
    // Before the first evaluation there is nothing built, so the cache counts as out of date.
    EXPECT_TRUE(sphere->CheckCache());
    evaluate();
    EXPECT_FALSE(sphere->CheckCache());
    EXPECT_FALSE(sphere->IsDirty(dirty::dirtyAll));
    const BaseObject* cache = sphere->GetCache();
    const UInt64 guid = cache->GetGUID();
    // Adding both counters lets one comparison notice a change in the generator or in its cache.
    const Int32 sum = sphere->GetDirty(dirty::dirtyAll) + cache->GetDirty(dirty::dirtyAll);
    evaluate();
    // The same pointer shows that the mesh was kept, not rebuilt into an equal one.
    EXPECT_EQ(sphere->GetCache(), cache);
    EXPECT_EQ(sphere->GetDirty(dirty::dirtyAll) + cache->GetDirty(dirty::dirtyAll), sum);

    const Int32 caches = sphere->GetDirty(dirty::dirtyCache);
    sphere->SetParameter(primitiveParam::sphereRadius, 20.0);
    evaluate();
    EXPECT_GT(sphere->GetDirty(dirty::dirtyCache), caches);
    // A rebuilt cache keeps the identity of the one before, so the GUID is compared here and not
    // the pointer.
    EXPECT_EQ(sphere->GetCache()->GetGUID(), guid);
    EXPECT_NEAR(sphere->GetRad().y, 20, 1e-9);

    AutoFree<BaseDocument> copy(static_cast<BaseDocument*>(document->GetClone()));
    EXPECT_NE(copy->GetFirstObject()->GetCache(), nullptr); // copies can be read before they are evaluated

    // Switching a generator off has to drop its cache, or the old mesh would still be found.
    sphere->SetParameter(objectParam::enabled, false);
    evaluate();
    EXPECT_EQ(sphere->GetCache(), nullptr);
}

TEST_F(HostEvaluation, TheMeshCarriesTheGeneratorsDataTags) {
    BaseObject* cube = add(objectType::cube);
    cube->MakeTag(tagType::texture);
    auto* selection = SelectionTag::Alloc();
    selection->SetName("front");
    selection->GetSelectionW().Select(0, 1);
    // Placing the tag behind the last one fixes the order that the list of names checks below.
    cube->InsertTag(selection, cube->GetLastTag());
    cube->SetPhong(true, true, 0.5);
    evaluate();
    std::string names;
    for (BaseTag* tag = meshOf(cube)->GetFirstTag(); tag; tag = tag->GetNext()) names += tag->GetName().ToUtf8() + ";";
    // The texture tag stays on the generator and is missing here, while phong and selection are
    // copied ahead of the mesh's own UVW tag.
    EXPECT_EQ(names, "Phong;front;UVW;");
    // Only the tag changes, not a parameter of the cube; the copy on the mesh must follow all the
    // same.
    selection->GetSelectionW().Select(4, 4);
    evaluate();
    auto* copied = static_cast<SelectionTag*>(meshOf(cube)->GetTag(tagType::polygonSelection));
    EXPECT_TRUE(copied->GetSelection().IsSelected(4));
}

TEST_F(HostEvaluation, PhongAngleDecidesWhichEdgesAreHard) {
    BaseObject* cube = add(objectType::cube);
    evaluate();
    // The array of normals belongs to the caller, so the first one is copied out before the memory
    // is freed.
    const auto corner = [&] { // the normal at the first corner of the face that looks along -Z
        Vector* normals = meshOf(cube)->CreatePhongNormals();
        const Vector normal = normals[0];
        FreeMem(normals);
        return normal;
    };
    // The phong settings below go straight to the cached mesh. There is no evaluation in between
    // that could replace it.
    BaseObject* mesh = cube->GetCache();
    const Int32 sum = cube->GetDirty(dirty::dirtyAll) + mesh->GetDirty(dirty::dirtyAll);
    EXPECT_EQ(corner(), Vector(0, 0, -1));
    // With a limit of 0 the right angles of the cube are hard, so the corner keeps the normal of
    // its face.
    mesh->SetPhong(true, true, 0);
    EXPECT_EQ(corner(), Vector(0, 0, -1));
    mesh->SetPhong(true, true, 1.6); // radians: more than a right angle
    // With soft edges the three faces that meet at the corner are averaged: -X, -Y and -Z give
    // (-1, -1, -1), normalized.
    EXPECT_NEAR((corner() - Vector(-1).GetNormalized()).GetLength(), 0, 1e-9);
    mesh->GetTag(tagType::phong)->GetDataInstance()->SetFloat(phongParam::angle, 80); // degrees: less
    EXPECT_EQ(corner(), Vector(0, 0, -1));
    // With the limit switched off the angle no longer counts; an angle of 0 would otherwise make
    // the edges hard.
    mesh->SetPhong(true, false, 0);
    EXPECT_NEAR((corner() - Vector(-1).GetNormalized()).GetLength(), 0, 1e-9);
    // Neither reading normals nor these phong settings may raise the counters, or the generator
    // would look changed.
    EXPECT_EQ(cube->GetDirty(dirty::dirtyAll) + mesh->GetDirty(dirty::dirtyAll), sum);

    AutoFree<PolygonObject> broken(PolygonObject::Alloc(1, 1));
    // Corners 1 and 2 lie beyond the single point. Such a mesh must give null instead of normals
    // read from outside the array.
    broken->GetPolygonsW()[0] = {0, 1, 2};
    EXPECT_EQ(broken->CreatePhongNormals(), nullptr);
}

TEST_F(HostEvaluation, ProjectionsMakeTextureCoordinates) {
    // A square of 200 units that looks along -Z, in the middle of a projection of the usual size.
    AutoFree<PolygonObject> mesh(PolygonObject::Alloc(4, 1));
    // The order is lower left, upper left, upper right, lower right, which is also the order of a,
    // b, c, d in the results.
    const Vector corners[] = {{-100, -100, -100}, {-100, 100, -100}, {100, 100, -100}, {100, -100, -100}};
    std::copy(std::begin(corners), std::end(corners), mesh->GetPointsW());
    mesh->GetPolygonsW()[0] = {0, 1, 2, 3};
    AutoFree<TextureTag> texture(TextureTag::Alloc());
    // Returns the coordinates by value because the tag is freed on return. The 9 marks that no tag
    // was made, a value the projections here don't produce.
    const auto project = [&](Int32 projection, const Matrix& place = {}) {
        texture->SetParameter(textureTagParam::projection, projection);
        AutoFree<UVWTag> tag(GenerateUVW(mesh.get(), {}, texture.get(), place));
        return tag ? tag->Get(0) : UVWStruct{Vector(9), {}, {}, {}};
    };
    // V runs downwards, so the upper corners have 0. U goes from 0 at x = -100 to 1 at x = 100.
    const UVWStruct upright{{0, 1, 0}, {0, 0, 0}, {1, 0, 0}, {1, 1, 0}};
    EXPECT_EQ(project(textureProjection::flat), upright);
    EXPECT_EQ(project(textureProjection::cubic), upright);
    // Moving the projection by 100 puts corner a at -200 in its own space: (-200 + 100) / 200 =
    // -0.5.
    EXPECT_EQ(project(textureProjection::flat, MatrixMove({100, 0, 0})).a, Vector(-0.5, 1, 0));
    const UVWStruct around = project(textureProjection::cylindrical);
    // The corner is 45 degrees from the front, where U is 0.5: 0.5 - 45 / 360 = 0.375.
    EXPECT_NEAR(around.a.x, 0.375, 1e-9); // an eighth of the way round on each side of the front
    EXPECT_NEAR(around.c.x, 0.625, 1e-9);
    // Corners a and b mirror each other in Y, so their V values add up to 1.
    EXPECT_NEAR(project(textureProjection::spherical).a.y, 1 - project(textureProjection::spherical).b.y, 1e-9);
    // This projection relies on coordinates that already exist, so nothing is generated and the
    // marker comes back.
    EXPECT_EQ(project(textureProjection::uvw).a, Vector(9));

    // From the back the seam runs through the square: its corners stay together.
    for (Vector& point : std::span(mesh->GetPointsW(), 4)) point.z = 100;
    const UVWStruct seam = project(textureProjection::cylindrical);
    // Taken one by one the corners would get 0.125 and 0.875, three quarters apart. Kept together
    // they span the quarter turn the square covers.
    EXPECT_NEAR(std::abs(seam.a.x - seam.c.x), 0.25, 1e-9);

    // Between two sides of a cube, rounding does not decide.
    std::array<Float, 2> across{};
    for (const Int32 i : {0, 1}) {
        // The normal's X and Z parts are in the ratio of depth to 100, so these depths tip the
        // larger part to one side or the other by a rounding error.
        const Float depth = i == 0 ? 100 - 1e-11 : 100 + 1e-11;
        const Vector slanted[] = {{-100, -100, 0}, {-100, 100, 0}, {0, 100, -depth}, {0, -100, -depth}};
        std::copy(std::begin(slanted), std::end(slanted), mesh->GetPointsW());
        across[std::size_t(i)] = project(textureProjection::cubic).a.x;
    }
    // If rounding chose the side, corner a would take its U from x = -100 in one case and from z =
    // 0 in the other.
    EXPECT_NEAR(across[0], across[1], 1e-9);
}

TEST_F(HostEvaluation, NeighborsAreThePolygonsAroundAPoint) {
    // The quad and the triangle share the edge between points 1 and 2, and point 5 belongs to
    // neither.
    const Polygon polygons[] = {{0, 1, 2, 3}, {2, 1, 4}};
    Neighbor neighbor;
    ASSERT_TRUE(neighbor.Init(6, polygons, 2));
    const Int32* around;
    Int32 count;
    neighbor.GetPointPolys(2, around, count);
    ASSERT_EQ(count, 2);
    // Polygons come in ascending order, so the triangle, index 1, follows the quad.
    EXPECT_EQ(around[1], 1);
    neighbor.GetPointPolys(5, around, count);
    EXPECT_EQ(count, 0);
    // An index outside the points gives an empty result, just like an unused point.
    neighbor.GetPointPolys(-1, around, count);
    EXPECT_EQ(count, 0);
    // The triangle uses point 4, which does not exist among four points, so the table is refused.
    EXPECT_FALSE(neighbor.Init(4, polygons, 2));
}

TEST_F(HostEvaluation, ASplineLooksLikeItsLine) {
    SplineObject* spline = SplineObject::Alloc(4, SplineObject::linear);
    document->InsertObject(spline);
    const Vector square[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    std::copy(std::begin(square), std::end(square), spline->GetPointsW());
    spline->SetParameter(splineParam::closed, true);
    const LineObject* line = spline->GetLineObject(document.get());
    ASSERT_NE(line, nullptr);
    EXPECT_EQ(line->GetPointCount(), 4);
    // The closing side is told by the flag; the first point is not repeated as a fifth.
    EXPECT_EQ(line->GetSegments()[0], (Segment{4, true}));
    evaluate();
    // The evaluation takes the line that was built on request above instead of making a second
    // one.
    EXPECT_EQ(spline->GetCache(), line);
    spline->SetParameter(splineParam::interpolation, Int32(SplineObject::cubic));
    spline->SetParameter(splineParam::points, 3);
    evaluate();
    // A closed spline of four points has four spans, each with its start and 3 points between: 4 *
    // (1 + 3) = 16.
    EXPECT_EQ(static_cast<LineObject*>(spline->GetCache())->GetPointCount(), 16);
    spline->SetParameter(objectParam::enabled, false);
    evaluate();
    EXPECT_EQ(spline->GetCache(), nullptr);
}

TEST_F(HostEvaluation, AnimationRunsBetweenItsKeys) {
    BaseObject* cube = add(objectType::cube);
    // The later key is set first, so the track has to sort its keys by time. The second call for
    // the same parameter must find the same track.
    animationTrack(cube, 5000).SetKey(BaseTime(20, 30), 2.0);
    animationTrack(cube, 5000).SetKey(BaseTime(10, 30), 1.0);
    animationTrack(cube, animatedMember::position).SetKey(BaseTime(0, 30), Vector());
    animationTrack(cube, animatedMember::position).SetKey(BaseTime(30, 30), Vector(30, 0, 0));
    const auto at = [&](Int32 frame) {
        document->SetTime(BaseTime(frame, 30));
        evaluate();
        return cube->GetDataInstance()->GetFloat(5000);
    };
    // Before the first key, at frame 10, its value holds; after the last one, at frame 20, the
    // value stays 2.
    EXPECT_EQ(at(0), 1);
    EXPECT_NEAR(at(15), 1.5, 1e-12);
    // Still at frame 15 from the call before: halfway between 0 and 30.
    EXPECT_NEAR(cube->GetRelPos().x, 15, 1e-12);
    EXPECT_EQ(at(40), 2);
    const Int32 count = cube->GetDirty(dirty::dirtyAll);
    at(41);
    EXPECT_EQ(cube->GetDirty(dirty::dirtyAll), count); // no value has changed
}

TEST_F(HostEvaluation, WhatIsEditedStaysUntilTimeOrKeysChange) {
    // The application takes over the document, so the fixture must let go of it or it would be
    // freed twice. The fixture's add() and evaluate() can't be used from here on.
    BaseDocument* open = document.release();
    InsertDocument(open);
    SetActiveDocument(open);
    BaseObject* cube = BaseObject::Alloc(objectType::cube);
    open->InsertObject(cube);
    // Lets the application's own event handling do the evaluation, instead of calling the passes
    // directly.
    const auto rest = [] {
        EventAdd();
        bench::settle();
    };
    const auto width = [&] { return cube->GetDataInstance()->GetFloat(5000); };
    const auto addKeys = [&](Int32 parameter, const GeData& first, const GeData& last) {
        animationTrack(cube, parameter).SetKey(BaseTime(0, 30), first);
        animationTrack(cube, parameter).SetKey(BaseTime(10, 30), last);
    };
    // From 1 to 11 over ten frames, the width grows by 1 per frame.
    addKeys(5000, 1.0, 11.0);
    addKeys(animatedMember::rotation, Vector(0.3, 0.7, 1.1), Vector(0.3, 0.7, 1.1));
    addKeys(animatedMember::scale, Vector(1, -2, 3), Vector(1, -2, 3));
    rest();
    const Matrix placed = cube->GetMl();
    const Int32 count = cube->GetDirty(dirty::dirtyAll);
    rest();
    EXPECT_EQ(cube->GetDirty(dirty::dirtyAll), count);

    // The undo step has to be recorded before the edit, while the object still has its values from
    // frame 0.
    open->AddUndo(undo::UNDOTYPE_CHANGE, cube);
    cube->SetParameter(5000, 50.0);
    cube->SetRelPos({7, 0, 0});
    rest();
    // Time and keys are unchanged, so another evaluation must not put the keyed value 1 back over
    // the edit.
    EXPECT_EQ(width(), 50);
    open->SetTime(BaseTime(5, 30));
    rest();
    // The new time lets the track win again: 1 + 5 = 6.
    EXPECT_EQ(width(), 6);
    EXPECT_EQ(cube->GetMl().v2, placed.v2); // keys that stand still change nothing
    // Position has no track, so the edit survives the change of time.
    EXPECT_EQ(cube->GetRelPos(), Vector(7, 0, 0));
    open->DoUndo(); // of an edit at another time
    rest();
    // Undo brings back the width of frame 0, which is 1, but the document stands at frame 5 and
    // the track has to be applied again.
    EXPECT_EQ(width(), 6);
    cube->SetParameter(5000, 50.0);
    // A new key at the current time outranks the edit just made, although the time stays the same.
    animationTrack(cube, 5000).SetKey(BaseTime(5, 30), 20.0);
    rest();
    EXPECT_EQ(width(), 20);
}

// Whatever was keyed, in whatever order, at whatever time: the object stands as its keys say.
TEST_F(HostEvaluation, KeyedPlacesAreTheSameOnEveryWay) {
    const Vector angles(0.3, 0.7, 1.1);
    BaseObject* cube = add(objectType::cube);
    // A scale of 0 leaves a matrix without directions. The rotation can't be recovered from it and
    // must come from the keys.
    animationTrack(cube, animatedMember::scale).SetKey(BaseTime(0, 30), Vector(0));
    animationTrack(cube, animatedMember::scale).SetKey(BaseTime(10, 30), Vector(-1, -2, 3));
    animationTrack(cube, animatedMember::rotation).SetKey(BaseTime(0, 30), angles);
    Matrix wanted = HPBToMatrix(angles);
    wanted.Scale({-1, -2, 3});
    // Frame 10 is reached from the start, from the collapsed scale and from halfway, and has to
    // look the same each time.
    for (const Int32 frame : {10, 0, 10, 5, 10}) {
        document->SetTime(BaseTime(frame, 30));
        evaluate();
        if (frame == 10) {
            EXPECT_NEAR((cube->GetMl().v2 - wanted.v2).GetLength(), 0, 1e-9);
        }
        // The position has no keys; writing it between evaluations makes the object rebuild its
        // matrix from what it holds.
        cube->SetRelPos({Float(frame), 0, 0});
    }
    const TestHome home;
    const Filename file(home.path + "/turned.c4d");
    ASSERT_TRUE(SaveDocument(document.get(), file));
    AutoFree<BaseDocument> opened(LoadDocument(file));
    ASSERT_TRUE(opened);
    const Vector scale = opened->GetFirstObject()->GetRelScale();
    // A matrix alone can't tell two mirrored axes from a half turn, so the signs must come back
    // from the file with the scale.
    EXPECT_NEAR((scale - Vector(-1, -2, 3)).GetLength(), 0, 1e-9);
}

// ---- Plug-in generators and tags

std::vector<std::string> calls;

// Records its calls in the shared list. Parameter 1 asks for a build: GetVirtualObjects() then
// makes a null with a cube below it and clears the request; otherwise it hands back the cache it
// has, which may be null.
struct CountingObject : ObjectData {
    static NodeData* Alloc() { return new CountingObject; }
    // Joining the list at generator priority is what gets Execute() called.
    Bool AddToExecution(BaseObject* object, PriorityList* list) override {
        list->Add(object, executionPriority::generatorPriority);
        return true;
    }
    Int32 Execute(BaseObject*, BaseDocument*, BaseThread*, Int32, Int32) override {
        calls.push_back("object runs");
        return 0;
    }
    BaseObject* GetVirtualObjects(BaseObject* object, HierarchyHelp* help) override {
        calls.push_back(object->GetName().ToUtf8());
        object->SetDirty(dirty::dirtyData); // as some generators do in every call
        if (!object->GetDataInstance()->GetBool(1)) return object->GetCache(help);
        // Clearing the request makes later calls return the cache, so a second evaluation can keep
        // it.
        object->GetDataInstance()->SetBool(1, false);
        BaseObject* root = BaseObject::Alloc(objectType::null);
        BaseObject::Alloc(objectType::cube)->InsertUnder(root);
        return root;
    }
};

// Records which tag ran on which object, and checks that the priority set on the tag is the one
// passed in.
struct CountingTag : TagData {
    static NodeData* Alloc() { return new CountingTag; }
    Int32 Execute(BaseTag* tag, BaseDocument*, BaseObject* object, BaseThread*, Int32 priority, Int32) override {
        calls.push_back(tag->GetName().ToUtf8() + " on " + object->GetName().ToUtf8());
        EXPECT_EQ(priority, tag->GetName() == "late" ? 9 : 0);
        return 0;
    }
};

TEST_F(HostEvaluation, PlugInsRunInOrder) {
    constexpr Int32 kGenerator = 990010, kTag = 990011;
    ASSERT_TRUE(RegisterObjectPlugin(kGenerator, "Counting", 0, CountingObject::Alloc, "", nullptr, 0));
    ASSERT_TRUE(RegisterTagPlugin(kTag, "Counting", 0, CountingTag::Alloc, "", nullptr, 0));
    BaseObject* surface = add(kGenerator);
    BaseObject* user = add(kGenerator); // stands before the surface that it reads
    surface->SetName("surface");
    user->SetName("user");
    // The link makes the user depend on the surface, which has to decide the build order against
    // their order in the document.
    user->SetParameter(2, BaseLink(surface));
    user->SetParameter(1, true);
    BaseTag* late = user->MakeTag(kTag);
    late->SetName("late");
    PriorityData priority;
    priority.SetPriorityValue(PriorityData::kPriority, 9);
    late->SetParameter(tagParam::tagPriority, GeData(priority));
    surface->MakeTag(kTag)->SetName("early");

    calls.clear();
    evaluate();
    // Priority 0 runs before 9, and both before the generators' Execute(). Caches come last, with
    // the linked surface ahead of the user.
    EXPECT_EQ(calls, (std::vector<std::string>{"early on surface", "late on user", "object runs", "object runs",
                                               "surface", "user"}));
    // GetVirtualObjects() marks its object dirty in each call; this must not count as a change, or
    // the object would be rebuilt without end.
    EXPECT_FALSE(user->IsDirty(dirty::dirtyAll));
    EXPECT_FALSE(user->CheckCache());
    ASSERT_NE(user->GetCache(), nullptr);
    const BaseObject* inner = user->GetCache()->GetDown();
    ASSERT_NE(inner->GetCache(), nullptr); // generators in a cache have caches of their own
    user->SetRelPos({5, 0, 0});
    // No evaluation follows the move: the matrix is worked out through the cache parents when it
    // is asked for.
    EXPECT_EQ(inner->GetCache()->GetMg().off, Vector(5, 0, 0));
    EXPECT_EQ(inner->GetCache()->GetCacheParent(), inner);
    const BaseObject* cache = user->GetCache();
    evaluate();
    EXPECT_EQ(user->GetCache(), cache);
    // The surface was not asked to build, so it handed back the null it had.
    EXPECT_EQ(surface->GetCache(), nullptr);
}

TEST_F(HostEvaluation, InputsOfClonersAreMarked) {
    BaseObject* cloner = add(objectType::cloner);
    BaseObject* group = add(objectType::null, cloner);
    BaseObject* deep = add(objectType::cube, group);
    BaseObject* free = add(objectType::cube);
    evaluate();
    EXPECT_TRUE(cloner->GetInfo() & infoFlag::usedByGenerator);
    // The mark reaches below the group to grandchildren, and must go away again when the group is
    // moved out.
    EXPECT_TRUE(deep->GetInfo() & infoFlag::usedByGenerator);
    EXPECT_FALSE(free->GetInfo() & infoFlag::usedByGenerator);
    document->InsertObject(group);
    evaluate();
    EXPECT_FALSE(deep->GetInfo() & infoFlag::usedByGenerator);
}

} // namespace
