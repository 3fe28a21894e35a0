// Packages in a scene: they show what they were made from, and move with the document's time.
#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/exportWish.h"
#include "core/flags.h"
#include "res/description/IvexLoader.h"
#include "res/description/ScatterObject.h"
#include "tests/scene/sentScene.h"

#include <map>

namespace {

class PackageScene : public SentScene {
protected:
    // The scene as a package, and an empty document instead of it.
    Filename store(Int32 first, Int32 last) {
        const Filename file = GeGetC4DPath(hostFolder::preferencesFolder) + "scene.ivex";
        noGui = true;
        exportWish->firstFrame = first;
        exportWish->lastFrame = last;
        EXPECT_TRUE(exportAnimatedIVEX(file.GetString()));
        CloseDocument(document);
        open();
        return file;
    }
};

} // namespace

TEST_F(PackageScene, ALoaderShowsThePackageAtItsTime) {
    PolygonObject* still = addQuad(nullptr, "still");
    still->SetRelPos({10, 20, 30});
    still->SetRelRot({0.5, 0, 0});
    PolygonObject* mover = addQuad(nullptr, "mover");
    BaseObject* lamp = add(BaseObject::Alloc(objectType::light), nullptr, "lamp"); // not what the package shows
    lamp->SetParameter(lightParam::type, Int32(lightType::spot));
    lamp->MakeTag(pluginId::LumoraLightTag);
    const Int32 fps = document->GetFps();
    animationTrack(mover, animatedMember::position).SetKey(BaseTime(0, fps), Vector());
    animationTrack(mover, animatedMember::position).SetKey(BaseTime(10, fps), Vector(1000, 0, 0));
    std::map<Int32, Points> expected;
    for (const Int32 frame : {0, 1, 2}) {
        document->SetTime(BaseTime(frame, fps));
        evaluate();
        expected[frame] = pointsOf({still, mover});
    }
    const Filename file = store(0, 2);
    const auto goTo = [&](Int32 frame) {
        document->SetTime(BaseTime(frame, fps));
        Lumora::ApiProjectManager::rootNodeGraph()->updateTime(Float32(frame) / Float32(fps));
    };

    BaseObject* loader = add(BaseObject::Alloc(pluginId::IvexLoader), nullptr, "package");
    loader->SetParameter(ivexParam::file, file);
    send();
    EXPECT_EQ(shownPoints(), expected[0]);
    goTo(2);
    update();
    EXPECT_EQ(shownPoints(), expected[2]);

    const auto isDrawnAt = [&](const Vector& place) { // the middle of one of the boxes
        evaluate();
        DrawViews(drawFlag::redrawAll);
        Int32 count = 0;
        Bool found = false;
        for (const DrawnCall& call : drawnCalls(document)) {
            if (std::string(call.operation) != "box") continue;
            ++count;
            found |= (call.matrix.off - place).GetLength() < 0.0001 * place.GetLength();
        }
        EXPECT_EQ(count, 2);
        return found;
    };
    EXPECT_TRUE(isDrawnAt({201.5, 1, 0.5}));
    UnitScaleData unit;
    unit.metres = 1; // the document has not been sent since
    document->GetDataInstance()->SetCustomData(documentParam::unitScale, unit);
    EXPECT_TRUE(isDrawnAt({2.015, 0.01, 0.005}));
    document->GetDataInstance()->SetCustomData(documentParam::unitScale, UnitScaleData());

    loader->SetParameter(ivexParam::file, Filename("gone.ivex"));
    update();
    EXPECT_TRUE(shownPoints().empty());

    // Also where another one shows the same package, and while the scene is seen at other times for motion blur.
    loader->SetParameter(ivexParam::file, file);
    add(static_cast<BaseObject*>(loader->GetClone()), nullptr, "other");
    BaseObject* camera = add(BaseObject::Alloc(objectType::camera), nullptr, "camera");
    document->GetDataInstance()->SetLink(viewParam::sceneCamera, camera);
    openShutter(*camera);
    const auto twice = [](const Points& once) {
        Points points = once;
        points.insert(points.end(), once.begin(), once.end());
        std::ranges::sort(points);
        return points;
    };
    goTo(1);
    send();
    EXPECT_EQ(shownPoints(), twice(expected[1]));
    goTo(0);
    update();
    EXPECT_EQ(shownPoints(), twice(expected[0]));
}

// Such a package may render more than it hands out: a stage around the thing that it is for.
TEST_F(PackageScene, ShowsWhatItHandsOut) {
    using namespace Lumora;
    const auto addMesh = [](ApiNodeGraph* graph, Float32 x) {
        ApiNode* mesh = ApiNode::create(NodeType::mesh, graph, false);
        mesh->set(Attribute::points, std::vector{Float3{x, 0, 0}, Float3{x, 1, 0}, Float3{x, 0, 1}}, false);
        mesh->set(Attribute::verticesPerPolygon, std::vector<Int32>{3}, false);
        mesh->set(Attribute::pointIndices, std::vector<Int32>{0, 1, 2}, true);
        return mesh;
    };
    ApiRootNodeGraph* package = ApiRootNodeGraph::create(kVersion);
    ApiNode::create(NodeType::renderTarget, package, true)->connectTo(Pin::mainGeometry, addMesh(package, 5));
    ApiNode::create(NodeType::geometryOutput, package, false)->connectTo(Pin::input, addMesh(package, 1));
    const Filename file = GeGetC4DPath(hostFolder::preferencesFolder) + "thing.ivex";
    ASSERT_TRUE(package->exportToFile(file.GetString().ToUtf8().c_str(), false));
    package->destroy();

    add(BaseObject::Alloc(pluginId::IvexLoader), nullptr, "package")->SetParameter(ivexParam::file, file);
    send();
    const Points shown = shownPoints();
    ASSERT_EQ(shown.size(), 3U);
    EXPECT_EQ(shown.front()[0], 100 * 100); // hundredths of a centimetre
}

TEST_F(PackageScene, APackageIsFoundAmongTheFilesOfItsScene) {
    const Points expected = pointsOf({addQuad(nullptr, "quad")});
    const Filename file = store(0, 0);
    const Filename folder = GeGetC4DPath(hostFolder::preferencesFolder) + "film";
    ASSERT_TRUE(GeFCreateDirRec(folder + "tex"));
    ASSERT_TRUE(GeFCopyFile(file, folder + "tex" + "moved.ivex", 0));
    document->SetDocumentPath(folder);
    BaseObject* loader = add(BaseObject::Alloc(pluginId::IvexLoader), nullptr, "package");
    for (const char* name : {"moved.ivex", "/elsewhere/moved.ivex"}) {
        loader->SetParameter(ivexParam::file, Filename(name));
        send();
        EXPECT_EQ(shownPoints(), expected) << name;
    }
}

TEST_F(PackageScene, MoreMeshesThanCanBeDrawnShowAsOneBox) {
    const auto scatter = [&](BaseObject* parent, PolygonObject* ground) {
        BaseObject* made = add(BaseObject::Alloc(pluginId::ScatterObject), parent, "scatter");
        made->SetParameter(scatterParam::surface, BaseLink(ground));
        made->SetParameter(scatterParam::type, Int32(1)); // over the polygons
        made->SetParameter(scatterParam::count, Int32(200));
        return made;
    };
    BaseObject* forest = scatter(nullptr, addQuad(nullptr, "ground"));
    BaseObject* tree = add(BaseObject::Alloc(objectType::null), forest, "tree");
    addQuad(scatter(tree, addQuad(tree, "crown")), "leaf");
    evaluate();
    const Filename file = store(0, 0);

    add(BaseObject::Alloc(pluginId::IvexLoader), nullptr, "package")->SetParameter(ivexParam::file, file);
    evaluate();
    DrawViews(drawFlag::redrawAll);
    const auto isBox = [](const DrawnCall& call) { return std::string(call.operation) == "box"; };
    EXPECT_EQ(std::ranges::count_if(drawnCalls(document), isBox), 1);
}
