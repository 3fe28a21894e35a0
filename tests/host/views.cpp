// What plug-ins draw into a view, and what the user does there.
#include "tests/support/host.h"

namespace {

constexpr Int32 drawingObject = 1900005, drawingHook = 1900006;

class DrawingObject : public ObjectData {
public:
    Int32 Draw(BaseObject* object, Int32 pass, BaseDraw* view, BaseDrawHelp* help) override {
        if (!object->GetDataInstance()->GetBool(objectParam::enabled, true)) return drawResult::skip;
        view->SetMatrix_Matrix(object, help->GetMg());
        view->SetPen(Vector(1, 0, 0));
        if (pass == objectPass::objectPass) view->DrawLine(Vector(), Vector(10, 0, 0));
        if (pass == objectPass::handlePass) view->DrawHandle(Vector(10, 0, 0), handleSize::big);
        return drawResult::done;
    }
    Int32 GetHandleCount(BaseObject*) override { return 1; }
    void GetHandle(BaseObject* object, Int32, HandleInfo& info) override {
        info.position = Vector(object->GetDataInstance()->GetFloat(1000), 0, 0);
        info.direction = Vector(1, 0, 0);
    }
    void SetHandle(BaseObject* object, Int32, const Vector& point, const HandleInfo& info) override {
        object->GetDataInstance()->SetFloat(1000, Dot(point, info.direction));
    }
};

class DrawingHook : public SceneHookData {
public:
    static inline std::vector<Int32> passes;
    static inline Int32 redraws = 0;

    Bool Draw(BaseList2D* node, BaseDocument* document, BaseDraw* view, BaseDrawHelp* help, BaseThread* thread,
              Int32 pass) override {
        EXPECT_TRUE(node && document && view && help && thread);
        passes.push_back(pass);
        if (pass == hookPass::passHighlight && redraws-- > 0) DrawViews(0); // a change found while drawing
        if (pass != hookPass::passImage) return true;
        view->SetScreenMatrix();
        AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
        image->Init(2, 2, 24);
        image->Clear(0, 255, 0);
        const Vector corners[] = {{0, 0, 0}, {50, 0, 0}, {50, 50, 0}, {0, 50, 0}};
        view->DrawTexture(image.get(), corners, corners, 4, nullptr, nullptr, textureAlphaMode::textureAlpha);
        view->DrawHudText(5, 60, "Samples");
        return true;
    }
};

class ViewTest : public HostTest {
protected:
    void SetUp() override {
        ASSERT_TRUE(RegisterObjectPlugin(
            drawingObject, "Drawing", pluginFlag::generator, +[]() -> NodeData* { return new DrawingObject; }, "",
            nullptr, 0));
        ASSERT_TRUE(RegisterSceneHook(
            drawingHook, "Hook", 6, +[]() -> NodeData* { return new DrawingHook; }, 5000, 0));
        document = BaseDocument::Alloc();
        InsertDocument(document);
        SetActiveDocument(document);
    }
    BaseDocument* document = nullptr;
};

} // namespace

TEST_F(ViewTest, RedrawRunsThePassesInOrder) {
    BaseObject* object = BaseObject::Alloc(drawingObject);
    object->SetMl(MatrixMove(Vector(0, 5, 0)));
    document->InsertObject(object);
    DrawViews(drawFlag::redrawAll);
    EXPECT_EQ(DrawingHook::passes, (std::vector<Int32>{1, 4, 8}));
    const auto& calls = drawnCalls(document);
    std::vector<std::string> operations;
    for (const DrawnCall& call : calls) operations.push_back(call.operation);
    EXPECT_EQ(operations, (std::vector<std::string>{"texture", "text", "line", "handle"}));
    EXPECT_TRUE(calls[0].screen);
    EXPECT_EQ(calls[1].text, String("Samples"));
    EXPECT_EQ(calls[2].node, object);
    EXPECT_EQ(calls[2].color, Vector(1, 0, 0));
    EXPECT_EQ(calls[2].matrix.off, Vector(0, 5, 0));
    EXPECT_EQ(calls[3].pass, objectPass::handlePass);

    AutoFree<BaseBitmap> picture(BaseBitmap::Alloc());
    ASSERT_TRUE(pictureOfView(document, *picture));
    Int32 red, green, blue;
    picture->GetPixel(25, 25, red, green, blue);
    EXPECT_EQ(green, 255);
}

TEST_F(ViewTest, RedrawAskedForWhileDrawingFollowsOnce) {
    DrawingHook::redraws = 5;
    DrawViews(0);
    EXPECT_EQ(DrawingHook::passes, (std::vector<Int32>{1, 4, 8, 1, 4, 8}));
    EXPECT_EQ(redrawCount(document), 2);
}

TEST_F(ViewTest, SafeFrameHasTheShapeOfTheRender) {
    BaseDraw* view = document->GetActiveBaseDraw();
    ASSERT_TRUE(view);
    EXPECT_EQ(document->GetRenderBaseDraw(), view);
    RenderData* renderData = RenderData::Alloc();
    document->InsertRenderData(renderData);
    setViewSize(document, 800, 600);
    renderData->GetDataInstance()->SetFloat(renderDataParam::width, 1000);
    renderData->GetDataInstance()->SetFloat(renderDataParam::height, 500);
    const ViewFrame frame = view->GetFrame(), safe = view->GetSafeFrame();
    EXPECT_EQ(frame.right, 799);
    EXPECT_EQ(safe.left, 0);
    EXPECT_EQ(safe.right, 799);
    EXPECT_EQ(safe.top, 100);
    EXPECT_EQ(safe.bottom, 499);
    EXPECT_GT(view->GetDataInstance()->GetFloat(viewParam::borderTint), 0);
    removeView(document);
    EXPECT_EQ(document->GetActiveBaseDraw(), nullptr);
    EXPECT_TRUE(DrawViews(0));
}

TEST_F(ViewTest, PicksTheNearestObjectBelowThePointer) {
    auto addCube = [&](Float z) {
        BaseObject* cube = BaseObject::Alloc(objectType::cube);
        cube->SetMl(MatrixMove(Vector(0, 0, z)));
        document->InsertObject(cube);
        return cube;
    };
    BaseObject *far = addCube(1000), *near = addCube(0);
    BaseObject* camera = BaseObject::Alloc(objectType::camera);
    camera->SetMl(MatrixMove(Vector(0, 0, -1000)));
    document->InsertObject(camera);
    setSceneCamera(document, camera);
    document->ExecutePasses(nullptr, true, true, true, 0);
    setViewSize(document, 400, 400);
    BaseDraw* view = document->GetActiveBaseDraw();
    EXPECT_EQ(view->GetSceneCamera(document), camera);
    EXPECT_EQ(PickObjects(document, view, 200, 200, 1, pickFlag::pickSelect), (std::vector<BaseObject*>{near, far}));
    EXPECT_TRUE(PickObjects(document, view, 5, 5, 1, pickFlag::pickSelect).empty());
    BaseObject* row = BaseObject::Alloc(objectType::cloner); // stands on both sides of the pointer
    row->SetParameter(clonerParam::count, 2);
    row->SetParameter(clonerParam::step, Vector(600, 0, 0));
    row->SetMl(MatrixMove(Vector(-300, 0, -200)));
    document->InsertObject(row);
    BaseObject::Alloc(objectType::cube)->InsertUnder(row);
    document->ExecutePasses(nullptr, true, true, true, 0);
    EXPECT_EQ(PickObjects(document, view, 200, 200, 1, pickFlag::pickSelect), (std::vector<BaseObject*>{near, far}));
    EXPECT_EQ(PickObjects(document, view, 50, 200, 1, pickFlag::pickSelect), std::vector<BaseObject*>{row});
    answerPick({far});
    EXPECT_EQ(PickObjects(document, view, 5, 5, 1, pickFlag::pickSelect), std::vector<BaseObject*>{far});
    forgetPickAnswer();

    // A copy has a view of its own, with its own camera.
    AutoFree<BaseDocument> copy(dynamic_cast<BaseDocument*>(document->GetClone()));
    ASSERT_TRUE(copy->GetActiveBaseDraw());
    EXPECT_NE(copy->GetActiveBaseDraw(), view);
    const BaseObject* twin = copy->GetActiveBaseDraw()->GetSceneCamera(copy.get());
    ASSERT_TRUE(twin);
    EXPECT_NE(twin, camera);
}

TEST_F(ViewTest, DraggedHandleChangesTheObject) {
    BaseObject* object = BaseObject::Alloc(drawingObject);
    document->InsertObject(object);
    EXPECT_EQ(object->GetHighlightHandle(document->GetActiveBaseDraw()), -1);
    setHighlightHandle(object, 0);
    EXPECT_EQ(object->GetHighlightHandle(document->GetActiveBaseDraw()), 0);
    const Int32 before = object->GetDirty(dirty::dirtyData), redraws = redrawCount(document);
    EXPECT_FALSE(dragHandle(object, 3, Vector()));
    EXPECT_TRUE(dragHandle(object, 0, Vector(42, 7, 0)));
    EXPECT_EQ(object->GetDataInstance()->GetFloat(1000), 42);
    EXPECT_NE(object->GetDirty(dirty::dirtyData), before);
    EXPECT_GT(redrawCount(document), redraws);
}
