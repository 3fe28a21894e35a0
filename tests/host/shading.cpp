// Materials and shaders: shading, sampling and the pictures that the host shows of them.
#include "tests/support/host.h"

#include <filesystem>
#include <thread>

namespace {

// Runs materials and shaders through the host's own calls and checks the colours, pictures and
// call orders that come out. Two plugin classes stand in for real ones: one answers with the
// sampled point, the other logs what it is asked. Their static members are shared by every
// instance, so a test can steer an answer or read the log without holding the object that the host
// made. The fixture registers both types before a test allocates them and puts a standard material
// into a new document. Shaders are then added to that material, prepared, sampled and released
// again.
constexpr Int32 plainShader = 1900002, testMaterial = 1900003;

// Gives its input's colour at a point, and counts how often it was prepared.
class InputShader : public ShaderData {
public:
    // Preparations not yet released. It rises even when InitRender reports an error, so it returns
    // to 0 only if failed preparations are released too.
    static inline std::atomic<Int32> prepared = 0;
    // What InitRender returns. Setting it to an error makes this input fail inside whichever
    // shader links to it.
    static inline Int32 answer = renderResult::ok;

    Int32 InitRender(BaseShader*, const InitRenderStruct&) override {
        ++prepared;
        return answer;
    }
    // The point itself is the colour, so a test picks the expected value by picking the point: (1,
    // 0, 0) gives pure red.
    Vector Output(BaseShader*, ChannelData* data) override { return data->point; }
    void FreeRender(BaseShader*) override { --prepared; }
};

// Renders its own pictures, as the engine's materials do.
class PicturedMaterial : public MaterialData {
public:
    // The calls in the order they came, some with the bitmap's width. Tests compare the whole
    // list, so an extra or repeated call fails them as well as a lacking one.
    static inline std::vector<std::string> calls;
    // hasPicture is the answer of both picture calls, InitGLImage and previewImage. ownScene is
    // passed on in the answer to previewObjectInfo.
    static inline Bool hasPicture = true, ownScene = false;

    Int32 InitRender(BaseMaterial*, const InitRenderStruct&) override {
        calls.push_back("InitRender");
        return renderResult::ok;
    }
    void FreeRender(BaseMaterial*) override { calls.push_back("FreeRender"); }
    void CalcSurface(BaseMaterial*, VolumeData* sample) override { sample->color = Vector(0, 1, 0); }
    Bool InitGLImage(BaseMaterial*, BaseDocument*, BaseThread*, BaseBitmap* bitmap, Int32, Bool linear) override {
        // Width and colour space become part of the entry, as in "InitGLImage 128 linear", so one
        // comparison checks the call and its arguments.
        calls.push_back("InitGLImage " + std::to_string(bitmap->GetBw()) + (linear ? " linear" : ""));
        // Blue here and red in previewImage tell the two pictures apart. The bitmap is painted
        // even when the answer is false, so a refusal can only be seen from the return value.
        bitmap->Clear(0, 0, 255);
        return hasPicture;
    }
    Bool Message(BaseList2D*, Int32 type, void* data) override {
        switch (type) {
        case nodeMessage::previewPossible:
            calls.push_back("possible");
            // The thumbnail test expects the later questions although this one is answered with
            // false.
            return false;
        case nodeMessage::previewParameter:
            calls.push_back("parameter");
            static_cast<PreviewParameterMessage*>(data)->id = 1203;
            return true;
        case nodeMessage::previewObjectInfo:
            calls.push_back("info");
            *static_cast<PreviewObjectInfo*>(data) = {true, ownScene, false, 0};
            return true;
        case nodeMessage::previewScene:
            // The entry tells whether the scene was already filled when the message came: "scene"
            // needs an object that a search for "Polygon" finds.
            calls.push_back(static_cast<PreviewSceneMessage*>(data)->document->SearchObject("Polygon") ? "scene"
                                                                                                       : "empty scene");
            return true;
        case nodeMessage::previewImage: {
            auto* request = static_cast<PreviewImageMessage*>(data);
            calls.push_back("image " + std::to_string(request->bitmap->GetBw()));
            request->bitmap->Clear(255, 0, 0);
            return hasPicture;
        }
        default:
            // Other messages are accepted but not logged, which keeps the lists down to the
            // preview questions.
            return true;
        }
    }
};

class ShadingTest : public HostTest {
protected:
    void SetUp() override {
        // The plus turns the captureless lambda into a plain function pointer, so it must not
        // capture anything.
        auto shader = +[]() -> NodeData* { return new InputShader; };
        auto material = +[]() -> NodeData* { return new PicturedMaterial; };
        ASSERT_TRUE(RegisterShaderPlugin(plainShader, "Input", 0, shader, "", 0));
        ASSERT_TRUE(RegisterMaterialPlugin(testMaterial, "Pictured", pluginFlag::ownViewportTexture, material, "", 0));
        document = BaseDocument::Alloc();
        InsertDocument(document);
        host = BaseMaterial::Alloc(materialType::standardMaterial);
        document->InsertMaterial(host);
    }
    BaseShader* addShader(Int32 type) {
        BaseShader* shader = BaseShader::Alloc(type);
        host->InsertShader(shader);
        return shader;
    }
    // Runs one full round of preparing, sampling and releasing, so the shader is unprepared again
    // on return. The colour is taken before FreeRender, which may drop what sampling needs.
    Vector sampleAt(BaseShader* shader, const Vector& point) {
        InitRenderStruct record(document);
        // EXPECT rather than ASSERT, because a fatal assertion returns without a value and so
        // cannot stand in a function that returns one.
        EXPECT_EQ(shader->InitRender(record), renderResult::ok);
        ChannelData data;
        data.point = point;
        const Vector color = shader->Sample(data);
        shader->FreeRender();
        return color;
    }
    BaseDocument* document = nullptr;
    BaseMaterial* host = nullptr;
};
// Adds nothing to the fixture, but its own suite name lets a test filter pick or leave out the
// threaded test.
class ShadingThreadsTest : public ShadingTest {};

} // namespace

TEST_F(ShadingTest, HostShadersGiveTheirColour) {
    BaseShader* input = addShader(plainShader);
    BaseShader* color = addShader(shaderType::colorShader);
    color->GetDataInstance()->SetVector(colorShaderParam::color, Vector(0.2, 0.4, 0.8));
    color->GetDataInstance()->SetFloat(colorShaderParam::brightness, 0.5);
    // Brightness scales each component: 0.5 * (0.2, 0.4, 0.8) = (0.1, 0.2, 0.4).
    EXPECT_EQ(sampleAt(color, {}), Vector(0.1, 0.2, 0.4));

    BaseShader* fusion = addShader(shaderType::fusionShader);
    fusion->GetDataInstance()->SetLink(fusionShaderParam::baseLink, color);
    fusion->GetDataInstance()->SetLink(fusionShaderParam::blendLink, input);
    fusion->GetDataInstance()->SetFloat(fusionShaderParam::amount, 0.25);
    // The base has red 0.1 and the blend input red 1 at this point, so an amount of 0.25 gives
    // 0.075 + 0.25 = 0.325.
    EXPECT_NEAR(sampleAt(fusion, Vector(1, 0, 0)).x, 0.1 * 0.75 + 0.25, 1e-9);
    EXPECT_EQ(InputShader::prepared, 0); // released with the shader that used it

    InputShader::answer = renderResult::generalError; // an input that fails is left out
    // The failed input counts as black, but the base is still weighted with 1 - 0.25, which leaves
    // 0.075 rather than 0.1.
    EXPECT_NEAR(sampleAt(fusion, Vector(1, 0, 0)).x, 0.1 * 0.75, 1e-9);
    // The input counted itself before it failed, so 0 means that it was released all the same.
    EXPECT_EQ(InputShader::prepared, 0);

    BaseShader* filter = addShader(shaderType::filterShader); // feeds itself
    filter->GetDataInstance()->SetLink(filterShaderParam::inputLink, filter);
    // The colour does not matter here. What counts is that preparing succeeds and the call returns
    // instead of following the link round without end.
    sampleAt(filter, {});

    BaseShader* noise = addShader(shaderType::noiseShader);
    EXPECT_NE(sampleAt(noise, Vector(0.1, 0.2, 0)), sampleAt(noise, Vector(0.7, 0.4, 0)));
    // x and y are equal in both points, so only z can make the difference.
    EXPECT_NE(sampleAt(noise, Vector(0.1, 0.2, 0)), sampleAt(noise, Vector(0.1, 0.2, 0.6))); // as fog needs it
}

TEST_F(ShadingTest, BitmapShaderReadsItsFile) {
    AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
    image->Init(4, 4, 24);
    // The only red pixel, in the last column of the first row; the sample further down has to hit
    // it.
    image->SetPixel(3, 0, 255, 0, 0);
    const std::string path = home.path + "/map.png";
    ASSERT_EQ(image->Save(Filename(path), fileFormat::FILTER_PNG, nullptr, 0), imageResult::IMAGERESULT_OK);
    // A file of that name where the host was started means nothing.
    std::filesystem::create_directory(home.path + "/elsewhere");
    std::filesystem::current_path(home.path + "/elsewhere");
    // The second file is one pixel wide and the right one four, so the width of the loaded bitmap
    // tells which was read.
    image->Init(1, 1, 24);
    ASSERT_EQ(image->Save(Filename("map.png"), fileFormat::FILTER_PNG, nullptr, 0), imageResult::IMAGERESULT_OK);
    BaseShader* shader = addShader(shaderType::bitmapShader);
    EXPECT_EQ(shader->GetBitmap(), nullptr);
    // Has to be set before InitRender, since the shader is given only a bare file name.
    document->SetDocumentPath(Filename(home.path));
    shader->GetDataInstance()->SetFilename(bitmapShaderParam::file, Filename("map.png")); // beside the document
    shader->InitRender(InitRenderStruct(document));
    ASSERT_TRUE(shader->GetBitmap());
    EXPECT_EQ(shader->GetBitmap()->GetBw(), 4);
    ChannelData data;
    // 1.9 wraps to 0.9, and 0.9 * 4 = 3.6 falls in column 3; 0.1 * 4 = 0.4 falls in row 0. That is
    // the red pixel.
    data.point = Vector(1.9, 0.1, 0); // repeats
    EXPECT_EQ(shader->Sample(data), Vector(1, 0, 0));
    shader->FreeRender();
    EXPECT_EQ(shader->GetBitmap(), nullptr);
    std::filesystem::remove(path);
    shader->InitRender(InitRenderStruct(document));
    // The small map.png still lies in the working directory, so null shows that it is no fallback,
    // and that the earlier picture was not kept either.
    EXPECT_EQ(shader->GetBitmap(), nullptr);
}

// Four threads prepare, sample and release the same two shaders 200 times each, without waiting
// for one another. One thread's FreeRender must therefore not take away what another is still
// sampling with.
TEST_F(ShadingThreadsTest, SampleOneShaderAtOnce) {
    BaseShader* color = addShader(shaderType::colorShader);
    color->GetDataInstance()->SetVector(colorShaderParam::color, Vector(0.5));
    BaseShader* times = addShader(shaderType::colorTimesTextureShader);
    times->GetDataInstance()->SetLink(colorTimesTextureShaderParam::link, color);
    // Atomic because all four threads add to it; each wrong colour adds 1.
    std::atomic<Int32> wrong = 0;
    std::vector<std::thread> threads;
    for (Int32 i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            for (Int32 k = 0; k < 200; ++k) {
                InitRenderStruct record(document);
                times->InitRender(record);
                wrong += times->Sample(ChannelData()) != Vector(0.5);
                times->FreeRender();
            }
        });
    // The threads hold references to locals of this function, so they must end before it does and
    // before the count is read.
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(wrong, 0);
}

TEST_F(ShadingTest, LayerShaderCountsItsLayersChanges) {
    auto* layered = dynamic_cast<LayerShader*>(addShader(shaderType::layerShader));
    ASSERT_TRUE(layered);
    BaseShader* color = addShader(shaderType::colorShader);
    color->GetDataInstance()->SetVector(colorShaderParam::color, Vector(0, 0, 1));
    const Int32 layer = layered->AddLayer(layerShaderParam::shaderLayer, "Top");
    // Read after AddLayer, so only the new link can account for the difference.
    const Int32 before = layered->GetDirty(dirty::dirtyData);
    EXPECT_TRUE(layered->SetLayerParameter(layer, layerShaderParam::layerShaderLink, GeData(BaseLink(color))));
    EXPECT_NE(layered->GetDirty(dirty::dirtyData), before);
    EXPECT_FALSE(layered->SetLayerParameter(5, 1, GeData(1)));
    EXPECT_EQ(layered->GetLayerName(0), String("Top"));
    EXPECT_EQ(sampleAt(layered, {}), Vector(0, 0, 1));
    AutoFree<BaseList2D> copy(layered->GetClone());
    // The cast to a reference throws if the clone is of another class, which fails the test too.
    EXPECT_EQ(dynamic_cast<LayerShader&>(*copy).GetLayerCount(), 1);
}

TEST_F(ShadingTest, StandardMaterialHasChannelsAndLayers) {
    EXPECT_TRUE(host->GetChannelState(materialChannel::color));
    EXPECT_FALSE(host->GetChannelState(materialChannel::alpha));
    host->SetChannelState(materialChannel::alpha, true);
    EXPECT_TRUE(host->GetChannelState(materialChannel::alpha));
    BaseShader* shader = addShader(shaderType::noiseShader);
    host->GetDataInstance()->SetLink(standardParam::alphaLink, shader);
    ASSERT_TRUE(host->GetChannel(materialChannel::alpha));
    // The channel reports the shader that is linked in the material's container, without having
    // been told of it separately.
    EXPECT_EQ(host->GetChannel(materialChannel::alpha)->shader, shader);
    EXPECT_FALSE(host->GetChannel(13));

    EXPECT_FALSE(host->GetReflectionLayerIndex(0));
    host->AddReflectionLayer("Coat");
    // The 0 does not put this layer first: "Base" is found at index 1 below.
    host->AddReflectionLayer("Base", 0);
    ASSERT_EQ(host->GetReflectionLayerCount(), 2);
    EXPECT_EQ(host->GetReflectionLayerIndex(1)->name, String("Base"));
    EXPECT_EQ(host->GetReflectionLayerIndex(1)->GetDataID(), 524288 + 512);
    EXPECT_EQ(host->GetReflectionLayerIndex(1)->flags, 0);

    AutoFree<BaseMaterial> other(BaseMaterial::Alloc(testMaterial));
    // Another type of material has no such channels: switching one on has no effect and asking for
    // it gives null.
    other->SetChannelState(materialChannel::color, true);
    EXPECT_FALSE(other->GetChannelState(materialChannel::color));
    EXPECT_FALSE(other->GetChannel(materialChannel::color));
}

TEST_F(ShadingTest, SampleIsLitByEachLightThatReachesIt) {
    AutoFree<BaseObject> object(BaseObject::Alloc(objectType::null));
    SampleLights lights;
    // This direction equals the sample's normal and the light is 1, so the material's colour
    // should come back unchanged.
    lights.lights.push_back({nullptr, Vector(0, 0, -1), Vector(1)});
    // Nine times as strong, so that a light counted by mistake shows at once: red would come to 5
    // instead of 0.5.
    lights.lights.push_back({nullptr, Vector(0, 0, -1), Vector(9)});
    lights.lights[1].excluded = {object.get()};
    lights.lights.push_back({nullptr, Vector(), Vector(9)}); // does not reach it
    AutoFree<VolumeData> sample(VolumeData::Alloc());
    sample->normal = Vector(0, 0, -1);
    sample->object = object.get();
    sample->lights = &lights;
    host->GetDataInstance()->SetVector(standardParam::color, Vector(0.5, 0.25, 0));
    host->CalcSurface(sample.get());
    EXPECT_EQ(sample->color, Vector(0.5, 0.25, 0));
}

TEST_F(ShadingTest, ThumbnailIsAskedForInOrderAndAgainLater) {
    BaseMaterial* material = BaseMaterial::Alloc(testMaterial);
    document->InsertMaterial(material);
    // Taken before the first picture, to compare with once pictures have been made and refreshed.
    const Int32 changes = material->GetDirty(dirty::dirtyAll);
    PicturedMaterial::ownScene = true;
    PicturedMaterial::hasPicture = false;
    // The material painted the bitmap but answered false, so there is no thumbnail.
    EXPECT_EQ(materialThumbnail(material), nullptr);
    EXPECT_EQ(PicturedMaterial::calls,
              (std::vector<std::string>{"possible", "parameter", "info", "scene", "image 90"}));
    PicturedMaterial::calls.clear();
    materialThumbnail(material);
    EXPECT_TRUE(PicturedMaterial::calls.empty()); // not so soon
    // Time has to pass before a refused picture is asked for again; a thumbnail that exists is
    // simply reused.
    advanceClock(600);
    PicturedMaterial::hasPicture = true;
    const BaseBitmap* thumbnail = materialThumbnail(material);
    ASSERT_TRUE(thumbnail);
    Int32 red, green, blue;
    // The middle of the 90 pixel picture; red shows that it came from previewImage.
    thumbnail->GetPixel(45, 45, red, green, blue);
    EXPECT_EQ(red, 255);

    PicturedMaterial::calls.clear();
    materialThumbnail(material);
    EXPECT_TRUE(PicturedMaterial::calls.empty());
    // The first argument makes the thumbnail out of date; the viewport test passes the second one
    // for its texture.
    material->Update(true, false);
    EXPECT_EQ(material->GetDirty(dirty::dirtyAll), changes); // pictures are no changes
    materialThumbnail(material);
    EXPECT_FALSE(PicturedMaterial::calls.empty());
}

TEST_F(ShadingTest, ViewportTextureFollowsChangesAndUpdates) {
    BaseMaterial* material = BaseMaterial::Alloc(testMaterial);
    document->InsertMaterial(material);
    EXPECT_EQ(viewportTexture(host), nullptr); // draws none
    document->GetDataInstance()->SetInt32(documentParam::linearWorkflow, 0);
    ASSERT_TRUE(viewportTexture(material));
    // Nothing has changed since the call before, so the kept texture is used and the log holds a
    // single InitGLImage.
    viewportTexture(material);
    EXPECT_EQ(PicturedMaterial::calls, std::vector<std::string>{"InitGLImage 256"});
    PicturedMaterial::calls.clear();
    document->GetDataInstance()->SetInt32(documentParam::linearWorkflow, 2);
    // This setting brings the width from 256 to 128. Together with the new workflow it costs one
    // new picture, not two.
    material->SetParameter(materialEntry::previewSize, GeData(Int32(7)));
    EXPECT_EQ(viewportTexture(material)->GetBw(), 128);
    material->Update(false, true);
    PicturedMaterial::hasPicture = false;
    // Once the update makes it ask again, a refusal gives null; the former texture is not handed
    // out in its place.
    EXPECT_EQ(viewportTexture(material), nullptr);
    EXPECT_EQ(PicturedMaterial::calls, (std::vector<std::string>{"InitGLImage 128 linear", "InitGLImage 128 linear"}));
}

TEST_F(ShadingTest, HostRendererPreparesAndShades) {
    document->InsertMaterial(BaseMaterial::Alloc(testMaterial));
    AutoFree<BaseBitmap> bitmap(BaseBitmap::Alloc());
    bitmap->Init(40, 30, 24);
    EXPECT_EQ(RenderDocument(document, BaseContainer(), nullptr, nullptr, bitmap.get(), 9, nullptr), renderResult::ok);
    Int32 red, green, blue;
    bitmap->GetPixel(20, 15, red, green, blue);
    // The document holds no objects, yet the middle of the picture shows the green of CalcSurface.
    EXPECT_EQ(green, 255);
    bitmap->GetPixel(0, 0, red, green, blue);
    EXPECT_LT(green, 100);
    // One preparation and one release serve the whole picture, not each pixel.
    EXPECT_EQ(PicturedMaterial::calls, (std::vector<std::string>{"InitRender", "FreeRender"}));
}

TEST_F(ShadingTest, PreviewValueIsStoredWithItsCounter) {
    BaseContainer data;
    Int32 flags = 0;
    const GeData start = GeData::GetDefault(dataType::typeMaterialPreview);
    EXPECT_TRUE(SetDParameterPreview(&data, &start, flags, 1203));
    EXPECT_EQ(flags, parameterFlag::DESCFLAGS_SET_PARAM_SET);
    const GeData wrong(3);
    // A plain number is no preview value and is refused. The value stored before stays, as the
    // read below finds it.
    EXPECT_FALSE(SetDParameterPreview(&data, &wrong, flags, 1203));
    GeData value;
    // The counter, here 7, is given when reading and put into the value handed out; storing takes
    // none.
    EXPECT_TRUE(GetDParameterPreview(&data, &value, flags, 1203, 7, host));
    ASSERT_TRUE(value.GetCustomData<MaterialPreviewData>());
    EXPECT_EQ(value.GetCustomData<MaterialPreviewData>()->changeCounter, 7);
}
