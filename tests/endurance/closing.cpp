// The user closes the host whenever he likes: it ends soon, whatever is at work.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/exportWish.h"
#include "core/updates.h"
#include "materials/osl/osl.h"
#include "platform/host/rendering/pictureViewer.h"
#include "tests/live/liveScene.h"
#include "tests/support/renderData.h"
#include "tools/exportDialog.h"

#include <random>

namespace {

class Closing : public LiveScene {
protected:
    void addObjects() {
        constexpr Int32 kObjects = 300;
        for (Int32 i = 0; i < kObjects; ++i) document->InsertObject(BaseObject::Alloc(objectType::sphere));
    }
    // The material shows a shader of this kind.
    BaseShader* addShader(Int32 type) {
        BaseShader* shader = BaseShader::Alloc(type);
        material->InsertShader(shader);
        material->SetParameter(nodes::universalMaterial::albedoLink, GeData(BaseLink(shader)));
        return shader;
    }
    static void openViewer() {
        constexpr Int32 kViewer = 1029499;
        CallCommand(kViewer);
        bench::settle();
    }

public:
    void render() {
        openViewer();
        startLive();
        material->SetParameter(nodes::universalMaterial::albedo, Vector(0, 1, 0));
        EventAdd();
    }
    void bake() {
        render();
        addShader(shaderType::textureShader1011111); // has no counterpart in the engine
        EventAdd();
    }
    void preview() {
        constexpr Int32 kMaterials = 40;
        send(privateMessage::startEngine);
        for (Int32 i = 0; i < kMaterials; ++i) addMaterial("one of many", Vector(Float(i) / kMaterials));
        EventAdd();
    }
    void exportPackage() {
        initLumoraLive();
        exportWish->firstFrame = 0;
        exportWish->lastFrame = 90;
        openAnimatedIvexExport((home.path + "/moving.ivex").c_str());
    }
    void runScript() {
        render();
        addShader(pluginId::OslTexture)
            ->SetParameter(oslSlot::code, String("shader slow(output color out = 0) {\n"
                                                 "    for (int i = 0; i < 10000; i++) out += noise(P * i);\n}"));
        EventAdd();
    }
    void renderFrame() {
        addRenderer(document);
        addObjects();
        EXPECT_TRUE(startPictureViewerRender(document));
    }
};

struct Work {
    const char* name;
    void (Closing::*begin)();
};
constexpr Work kWorks[] = {{"Render", &Closing::render},    {"Bake", &Closing::bake},
                           {"Preview", &Closing::preview},  {"Export", &Closing::exportPackage},
                           {"Script", &Closing::runScript}, {"Frame", &Closing::renderFrame}};

void PrintTo(const Work& work, std::ostream* out) {
    *out << work.name;
}

class ClosingThreads : public Closing, public testing::WithParamInterface<Work> {};

} // namespace

TEST_P(ClosingThreads, AnyMomentIsGood) {
    constexpr Float64 kLongest = 300, kLongestEnd = 60000; // ms; sanitizers and full machines take their time
    (this->*GetParam().begin)();
    std::random_device random; // each run tries another moment: ctest --repeat until-fail:100 -R ClosingThreads
    const Float64 moment = GeGetMilliSeconds() + std::uniform_real_distribution<Float64>(0, kLongest)(random);
    bench::waitUntil([&] { return GeGetMilliSeconds() >= moment; });
    const Float64 start = GeGetMilliSeconds();
    session.End();
    EXPECT_LT(GeGetMilliSeconds() - start, kLongestEnd);
}
INSTANTIATE_TEST_SUITE_P(Works, ClosingThreads, testing::ValuesIn(kWorks),
                         [](const auto& work) { return std::string(work.param.name); });
