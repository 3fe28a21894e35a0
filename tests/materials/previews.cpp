// Previews of materials: pictures from a thread of their own, and the viewer's preview mode.
#include "platform/host/rendering/previews.h"
#include "catalogues/pluginIds.h"
#include "core/engine/engineContent.h"
#include "core/nodes/parameter.h"
#include "core/pluginPrefs.h"
#include "materials/matManager.h"
#include "materials/materialPreview.h"
#include "materials/previewThread.h"
#include "materials/toHost/matConverter.h"
#include "scene/sceneSend.h"
#include "tests/live/liveScene.h"
#include "tests/support/document.h"
#include "viewer/picking.h"
#include "viewer/previewMode.h"

#include <thread>

using Lumora::ApiNode, Lumora::ApiNodeGraph, Lumora::ApiRenderEngine, Lumora::NodeType, Lumora::Pin;

namespace {

class PreviewThreadsTest : public LiveScene {
protected:
    using Request = std::shared_ptr<PreviewRequest>;
    void SetUp() override {
        LiveScene::SetUp();
        startLive();
        target->Init(kSize, kSize);
    }
    // As the conversion of a material for its preview does.
    void request(Bool viewport) {
        OwnGraph graph = createOwnGraph();
        ApiNode* node = ApiNode::create(NodeType::diffuseMaterial, graph.get(), true);
        MatManager::setColorPin(node, Pin::diffuse, {1, 0, 0});
        matPreviewThread->addRequest(std::move(graph), node, material, *target, Lumora::previewType::material, 4, 0,
                                     viewport);
    }
    Request find(Bool viewport) const { return matPreviewThread->findRequest(material, -1, viewport); }

    static constexpr Int32 kSize = 24;
    AutoFree<BaseBitmap> target{BaseBitmap::Alloc()};
};

// As the host's material manager asks for them.
class Thumbnails : public LiveScene {
protected:
    void SetUp() override {
        LiveScene::SetUp();
        startLive();
        pluginPrefs->materialPreviews = true;
        pluginPrefs->previewSamples = 4;
    }
    static Vector middleOf(BaseMaterial* material) {
        const BaseBitmap* picture = nullptr;
        bench::waitUntil([&] { return (picture = materialThumbnail(material)) != nullptr; });
        Int32 red = 0, green = 0, blue = 0;
        if (picture) picture->GetPixel(picture->GetBw() / 2, picture->GetBh() / 2, red, green, blue);
        return Vector(red, green, blue);
    }
    BaseMaterial* make(Int32 type) const {
        BaseMaterial* made = BaseMaterial::Alloc(type);
        document->InsertMaterial(made);
        return made;
    }
};

class WithoutEngine : public DocumentTest {};

class PreviewMode : public LiveScene {
protected:
    void SetUp() override {
        LiveScene::SetUp();
        startLive();
    }
};

} // namespace

TEST_F(PreviewThreadsTest, ThePictureIsKeptForTheMaterial) {
    request(false);
    const Request made = find(false);
    ASSERT_TRUE(made);
    EXPECT_FALSE(find(true));
    EXPECT_FALSE(matPreviewThread->findRequest(material, made->dirtySum + 1, false));
    ASSERT_TRUE(bench::waitUntil([&] { return made->done.load(); }));
    ASSERT_TRUE(made->bitmap);
    EXPECT_EQ(made->bitmap->GetBw(), kSize);
    Int32 red, green, blue;
    made->bitmap->GetPixel(kSize / 2, kSize / 2, red, green, blue);
    EXPECT_GT(red, green);
}

TEST_F(PreviewThreadsTest, OfABurstOfEditsOneIsRenderedAndTheMaterialToldOnce) {
    request(true);
    const Request first = find(true);
    const Float64 start = GeGetMilliSeconds();
    request(true);
    const Request last = find(true);
    EXPECT_TRUE(first->obsolete);
    ASSERT_TRUE(bench::waitUntil([&] { return last->notifyCount > 0; }));
    EXPECT_GE(GeGetMilliSeconds() - start, 300);
    EXPECT_FALSE(first->done);
    EXPECT_EQ(find(true), last);
    bench::settle();
    EXPECT_EQ(last->notifyCount, 1);
}

TEST_F(PreviewThreadsTest, AResetOfTheProjectLeavesThemAlone) {
    request(true); // waits for further edits first
    const Request made = find(true);
    ResetAndInit(true, false);
    ASSERT_TRUE(bench::waitUntil([&] { return made->done.load(); }));
    EXPECT_TRUE(made->bitmap);
}

TEST_F(PreviewThreadsTest, NothingIsRenderedOfAMaterialThatHasGone) {
    BaseMaterial* kept = std::exchange(material, addMaterial("short", {0, 1, 0}));
    Request made;
    {
        const ClockHold hold; // the machine may be slower than the pause before a preview
        request(true);        // waits for further edits first
        made = find(true);
        material->Remove();
        BaseMaterial::Free(material);
        material = kept;
    }
    EXPECT_TRUE(bench::waitUntil([&] { return made.use_count() == 1; })); // the thread has dropped it
    EXPECT_FALSE(made->done);
}

TEST_F(PreviewThreadsTest, WhoAsksAtTheSameTimeGetsTheRightPictureOrNone) {
    constexpr Int32 kThreads = 4, kMaterials = 8;
    std::vector<BaseMaterial*> materials;
    for (Int32 i = 0; i < kMaterials; ++i)
        materials.push_back(addMaterial("swatch", i % 2 ? Vector(0, 0, 1) : Vector(1, 0, 0)));
    bench::settle();
    const Int64 key = getLinkID(materials[0]);
    std::atomic<Int32> next = 0, right = 0;
    const auto ask = [&] {
        const AutoFree<BaseBitmap> bitmap(BaseBitmap::Alloc());
        bitmap->Init(kSize, kSize);
        for (Int32 i = next++; i < kMaterials; i = next++) {
            while (!createApiMatForPreview(*prevMatMngr, document, materials[i], bitmap.get(), {.samples = 2}))
                GeSleep(1);
            Int32 red, green, blue;
            bitmap->GetPixel(kSize / 2, kSize / 2, red, green, blue);
            right += i % 2 ? blue > red : red > blue;
        }
    };
    std::vector<std::thread> threads;
    for (Int32 i = 0; i < kThreads; ++i) threads.emplace_back(ask);
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(right, kMaterials);
    EXPECT_EQ(prevMatMngr->getCount(), 0);
    EXPECT_EQ(getLinkID(materials[0]), key); // the scene's record still knows it
}

TEST_F(PreviewMode, OneMaterialTakesThePlaceOfTheScene) {
    ApiNode* const scene = engineContent->renderTarget;
    setMaterialPreviewMode(true, material);
    EXPECT_EQ(getPreviewMaterial(), material);
    ApiNode* preview = getPreviewRenderTarget();
    ASSERT_TRUE(preview);
    EXPECT_EQ(ApiRenderEngine::getRenderTargetNode(), preview);
    EXPECT_EQ(preview->connectedNode(Pin::filmSettings)->getPinInt2(Pin::resolution), (Lumora::Int2{kWidth, kHeight}));
    EXPECT_TRUE(bench::waitUntil([] { // until the image shows the ball
        std::vector<PickedItem> items;
        return pickItems(items, 0xffff, false, kWidth / 2, kHeight / 2) > 0 && items[0].name == "ball";
    }));

    const ApiNodeGraph* graph = materialPreview->graph;
    setMaterialPreviewMode(false, nullptr);
    EXPECT_EQ(ApiRenderEngine::getRenderTargetNode(), scene);
    EXPECT_EQ(getPreviewMaterial(), nullptr);
    EXPECT_FALSE(materialPreview->isOn);
    setMaterialPreviewMode(true, material);
    EXPECT_EQ(materialPreview->graph, graph); // loaded once
}

// The attribute view shows larger ones than the material manager.
TEST_F(Thumbnails, AreSharpAtEverySize) {
    constexpr Int32 kSmall = 8, kLarge = 64;
    bench::settle();
    for (const Int32 size : {kSmall, kLarge, kSmall}) {
        const AutoFree<BaseBitmap> picture(BaseBitmap::Alloc());
        picture->Init(size, size, 24);
        ASSERT_TRUE(bench::waitUntil([&] { return renderThumbnail(material, *picture); }));
        const auto made = matPreviewThread->findRequest(material, -1, false);
        ASSERT_TRUE(made);
        EXPECT_GE(made->size, size);
    }
}

TEST_F(Thumbnails, ShowTheMaterialOfEveryClass) {
    const Vector blue(0, 0, 1);
    BaseMaterial* surface = make(pluginId::StandardSurface);
    surface->SetParameter(DescID(2517), blue);
    surface->SetParameter(DescID(2523), 0.0);
    BaseMaterial* hair = make(pluginId::HairMaterial);
    hair->SetParameter(DescID(2601), blue);
    hair->SetParameter(DescID(2618), Vector());
    BaseMaterial* mix = make(pluginId::LumoraMixMaterial);
    for (const Int32 link : {1271, 1272}) mix->SetParameter(DescID(link), BaseLink(surface));
    BaseMaterial* composite = make(pluginId::LumoraBlendMaterial);
    BaseMaterial* layered = make(pluginId::LumoraLayeredMaterial);
    for (BaseMaterial* each : {composite, layered}) {
        AttributeView({each}).press(DescID(1422));
        BaseList2D* part = getPrmLink(each, 1300);
        ASSERT_TRUE(part);
        part->SetParameter(DescID(1400), 1);
        part->SetParameter(DescID(1437), blue);
        each->SetParameter(DescID(1341), 1.0);
        each->SetParameter(DescID(1200), 1);
    }
    bench::settle();
    for (BaseMaterial* each : {surface, hair, mix, composite, layered}) {
        const Vector color = middleOf(each);
        EXPECT_GT(color.z, 40) << each->GetType();
        EXPECT_GT(color.z, color.x + 20) << each->GetType();
    }
    for (const Int32 type :
         {Int32(pluginId::ShadowCatcherMaterial), Int32(pluginId::LumoraPortal), Int32(pluginId::ClippingMaterial)})
        EXPECT_NE(middleOf(make(type)), Vector()) << type;
}

// As the attribute view asks a node that has a preview among its parameters.
TEST_F(Thumbnails, AMaterialInACompositeShowsItself) {
    BaseMaterial* composite = make(pluginId::LumoraBlendMaterial);
    AttributeView({composite}).press(DescID(1422));
    BaseList2D* part = getPrmLink(composite, 1300);
    ASSERT_TRUE(part);
    part->SetParameter(DescID(1400), 1);
    part->SetParameter(DescID(1437), Vector(0, 0, 1));

    PreviewParameterMessage parameter;
    EXPECT_TRUE(part->Message(1011143, &parameter));
    EXPECT_EQ(parameter.id, 1203);
    GeData preview;
    EXPECT_TRUE(part->GetParameter(DescID(parameter.id), preview));
    EXPECT_EQ(preview.GetType(), dataType::typeMaterialPreview);
    PreviewObjectInfo info{.needsOwnScene = true, .noStandardScene = true, .flags = 3};
    EXPECT_TRUE(part->Message(1011147, &info));
    EXPECT_TRUE(info.rendersItself && !info.needsOwnScene && !info.noStandardScene && info.flags == 0);

    const AutoFree<BaseBitmap> picture(BaseBitmap::Alloc());
    picture->Init(32, 32, 24);
    PreviewImageMessage image{document, picture.get(), GetCurrentThread(), 0, -1};
    ASSERT_TRUE(bench::waitUntil([&] { return part->Message(1011148, &image); }));
    EXPECT_EQ(image.result, 0);
    Int32 red = 0, green = 0, blue = 0;
    picture->GetPixel(16, 16, red, green, blue);
    EXPECT_GT(blue, 40);
    EXPECT_GT(blue, red + 20);
    pluginPrefs->materialPreviews = false;
    picture->Clear(1, 2, 3);
    EXPECT_TRUE(part->Message(1011148, &image)); // as it is
    picture->GetPixel(16, 16, red, green, blue);
    EXPECT_EQ(blue, 3);
}

// In the host's views, where the texture covers the object.
TEST_F(Thumbnails, ViewsShowTheColorOfTheMaterialAndFollowEdits) {
    const auto becomes = [&](BaseMaterial* each, const Vector& color) {
        const auto isNear = [&](Int32 x, Int32 y, const BaseBitmap& picture) {
            Int32 red = 0, green = 0, blue = 0;
            picture.GetPixel(x, y, red, green, blue);
            return (Vector(red, green, blue) / 255 - color).GetLength() < 0.05;
        };
        return bench::waitUntil([&] {
            refreshMaterialPictures(document);
            const BaseBitmap* picture = viewportTexture(each);
            const Int32 last = picture ? picture->GetBw() - 1 : 0;
            return last > 0 && isNear(0, 0, *picture) && isNear(last, last, *picture) && isNear(last / 2, 0, *picture);
        });
    };
    BaseMaterial* own = make(pluginId::LumoraMaterial);
    own->SetParameter(DescID(2515), Vector(0.8, 0.4, 0.2));
    BaseMaterial* surface = make(pluginId::StandardSurface);
    surface->SetParameter(DescID(2515), 1.0);
    surface->SetParameter(DescID(2517), Vector(0.8, 0.4, 0.2));
    BaseMaterial* mix = make(pluginId::LumoraMixMaterial);
    for (const Int32 link : {1271, 1272}) mix->SetParameter(DescID(link), BaseLink(own));
    EventAdd();
    bench::settle();
    for (BaseMaterial* each : {own, surface, mix}) EXPECT_TRUE(becomes(each, {0.8, 0.4, 0.2})) << each->GetType();

    AttributeView({own}).edit(DescID(2515), Vector(0.1, 0.5, 0.1));
    AttributeView({surface}).edit(DescID(2517), Vector(0.1, 0.5, 0.1));
    bench::settle();
    for (BaseMaterial* each : {own, surface, mix}) EXPECT_TRUE(becomes(each, {0.1, 0.5, 0.1})) << each->GetType();
    pluginPrefs->useEngineGlPreviews = false; // the surface then does without the engine
    AttributeView({surface}).edit(DescID(2517), Vector(0, 0, 1));
    bench::settle();
    EXPECT_TRUE(becomes(surface, {0, 0, 1}));
    pluginPrefs->useEngineGlPreviews = true;
}

TEST_F(WithoutEngine, ViewsShowTheColorOfAStandardSurface) {
    pluginPrefs->useEngineGlPreviews = false;
    BaseMaterial* surface = BaseMaterial::Alloc(pluginId::StandardSurface);
    document->InsertMaterial(surface);
    surface->SetParameter(DescID(2517), Vector(1, 0, 0));
    EventAdd();
    bench::settle();
    const BaseBitmap* picture = viewportTexture(surface);
    ASSERT_TRUE(picture);
    Int32 red = 0, green = 0, blue = 0;
    picture->GetPixel(0, 0, red, green, blue);
    EXPECT_GT(red, 200);
    EXPECT_EQ(green, 0);
    EXPECT_FALSE(engineStarted);
}

TEST_F(Thumbnails, ViewsAskAgainAfterAnUpdateOfTheEngine) {
    BaseMaterial* material = make(pluginId::LumoraMaterial);
    material->SetParameter(DescID(2515), Vector(1, 0, 0));
    EventAdd();
    bench::settle();
    apiUpdateRunning = true;
    viewportTexture(material);
    apiUpdateRunning = false;
    EXPECT_TRUE(bench::waitUntil([&] {
        const BaseBitmap* picture = viewportTexture(material);
        Int32 red = 0, green = 0, blue = 0;
        if (picture) picture->GetPixel(0, 0, red, green, blue);
        return red > 240 && green < 15 && blue < 15;
    }));
}

// Whatever it is made of.
TEST_F(Thumbnails, MixesFollowEditsOfTheirParts) {
    const std::pair<Int32, Int32> kColors[] = {{pluginId::LumoraMaterial, 2515},
                                               {pluginId::StandardSurface, 2517},
                                               {pluginId::HairMaterial, 2601},
                                               {pluginId::LumoraBlendMaterial, 1437},
                                               {pluginId::LumoraLayeredMaterial, 1437}};
    for (const auto& [type, color] : kColors) {
        SCOPED_TRACE(type);
        BaseMaterial *part = make(type), *mix = make(pluginId::LumoraMixMaterial);
        BaseList2D* colored = part;
        if (color == 1437) {
            AttributeView({part}).press(DescID(1422));
            colored = getPrmLink(part, 1300);
            colored->SetParameter(DescID(1400), 1);
            part->SetParameter(DescID(1341), 1.0);
        }
        colored->SetParameter(DescID(color), Vector(1, 0, 0));
        for (const Int32 link : {1271, 1272}) mix->SetParameter(DescID(link), BaseLink(part));
        EventAdd();
        bench::settle();
        const auto becomes = [&](Bool blue) {
            return bench::waitUntil([&] {
                refreshMaterialPictures(document);
                const Vector shown = middleOf(mix);
                return blue ? shown.z > shown.x + 20 : shown.x > shown.z + 20;
            });
        };
        EXPECT_TRUE(becomes(false));
        AttributeView({colored}).edit(DescID(color), Vector(0, 0, 1));
        EXPECT_TRUE(becomes(true));
    }
}

TEST_F(Thumbnails, AMixLooksTheSameAsLayers) {
    pluginPrefs->previewSamples = 256;
    BaseMaterial* mix = make(pluginId::LumoraMixMaterial);
    for (const Int32 link : {1271, 1272}) {
        BaseMaterial* part = make(pluginId::LumoraMaterial);
        part->SetParameter(DescID(2509), 2510);
        part->SetParameter(DescID(2515), link == 1271 ? Vector(1, 0, 0) : Vector(0, 0, 1));
        mix->SetParameter(DescID(link), BaseLink(part));
    }
    mix->SetParameter(DescID(1277), 0.25);
    document->SetActiveMaterial(mix);
    convertMaterials();
    BaseMaterial* layers = document->GetFirstMaterial();
    while (layers && layers->GetType() != pluginId::LumoraBlendMaterial) layers = layers->GetNext();
    ASSERT_TRUE(layers);
    bench::settle();
    const Vector before = middleOf(mix), after = middleOf(layers);
    EXPECT_GT(before.x, 40);
    EXPECT_GT(before.z, before.x + 20);
    for (const Float difference : {after.x - before.x, after.y - before.y, after.z - before.z})
        EXPECT_NEAR(difference, 0, 20);
}
