// Image files: grids and sequences of them.
#include "catalogues/pluginIds.h"
#include "tests/materials/drawn.h"
#include "tests/support/film.h"

#include "core/log.h"
#include "core/nodes/parameter.h"

#include <filesystem>
#include <fstream>

namespace {

class ImageFiles : public DrawnMaterials {
protected:
    std::string save(const std::string& name, const Vector& color) const {
        const AutoFree<BaseBitmap> bitmap(BaseBitmap::Alloc());
        bitmap->Init(4, 4);
        bitmap->Clear(Int32(color.x * 255), Int32(color.y * 255), Int32(color.z * 255));
        const std::string path = home.path + "/" + name;
        EXPECT_EQ(bitmap->Save(Filename(path), fileFormat::FILTER_PNG, nullptr, 0), imageResult::IMAGERESULT_OK);
        return path;
    }
    BaseShader* addTiles(const std::string& first, Int32 columns, Int32 rows) {
        BaseShader* tiles = addShader(pluginId::ImageTiles);
        set(tiles, 1100, String(first));
        set(tiles, 1114, columns);
        set(tiles, 1115, rows);
        return tiles;
    }
    Float3 show(BaseShader* shader, Int32 frame) {
        document->SetTime(BaseTime(frame, document->GetFps()));
        manager.setDocument(document);
        return draw(translate(shader)).at(kEdge / 2);
    }
    std::vector<std::string> namesOf(BaseShader* tiles) {
        const ApiNode* node = translate(tiles);
        std::vector<std::string> names;
        if (node)
            for (const std::string& file : node->getStringArray(Lumora::Attribute::fileName))
                names.push_back(std::filesystem::path(file).filename().string());
        return names;
    }
};

TEST_F(ImageFiles, ThatEndTooEarlyAreNamed) {
    const AutoFree<BaseBitmap> noise(BaseBitmap::Alloc());
    noise->Init(64, 64);
    for (Int32 i = 0; i < 64 * 64; ++i) noise->SetPixel(i % 64, i / 64, i * 7 % 251, i * 13 % 241, i * 29 % 239);
    const std::string path = home.path + "/torn.png";
    ASSERT_EQ(noise->Save(Filename(path), fileFormat::FILTER_PNG, nullptr, 0), imageResult::IMAGERESULT_OK);
    std::filesystem::resize_file(path, std::filesystem::file_size(path) / 2);

    Lumora::ApiLogManager::registerLogCallbackProc(engineLogCallback);
    BaseShader* image = addShader(pluginId::ImageTexture);
    set(image, 1100, String(path));
    for (Int32 i = 0; i < 2; ++i) draw(translate(image));
    EXPECT_EQ(std::ranges::count(consoleLines(), "LMR:The image cannot be read and stays black: " + String(path)), 1);
}

TEST_F(ImageFiles, OfTilesLieSideBySide) {
    const std::string first = save("wall_1.png", {1, 0, 0});
    save("wall_2.png", {0, 1, 0});
    save("wall_3.png", {0, 0, 1});
    save("wall_4.png", {1, 1, 1});
    BaseShader* tiles = addTiles(first, 2, 2);
    ApiNode* node = translate(tiles);
    ASSERT_TRUE(node);
    ApiNode* moved = node->createInternal(Lumora::Pin::transform, Lumora::NodeType::transformValue);
    moved->set(Lumora::Attribute::scale, Float3{1, 1, 1}, true);
    std::string shown; // each tile lies in a unit of its own
    for (const Float3& to : {Float3{0, 0, 0}, {-1, 0, 0}, {0, -1, 0}, {-1, -1, 0}}) {
        moved->set(Lumora::Attribute::translation, to, true);
        const Float3 c = draw(node).at(kEdge / 2);
        shown += c.x > 0.9F && c.y > 0.9F ? 'w' : c.x > 0.9F ? 'r' : c.y > 0.9F ? 'g' : c.z > 0.9F ? 'b' : '-';
    }
    EXPECT_EQ(shown, "rgbw");
    translate(tiles);
    EXPECT_EQ(countChanges([&] { translate(tiles); }), 0);
}

TEST_F(ImageFiles, OfTilesAreNamedByTheirNumbers) {
    using Names = std::vector<std::string>;
    EXPECT_EQ(namesOf(addTiles("/x/tile_5.png", 3, 1)), (Names{"tile_5.png", "tile_6.png", "tile_7.png"}));
    for (const char* chosen : {"/x/wood.1001.jp2", "/x/wood.1012.jp2"}) // any of them
        EXPECT_EQ(namesOf(addTiles(chosen, 2, 1)), (Names{"wood.1001.jp2", "wood.1002.jp2"}));
    BaseShader* grid = addTiles("/x/image_01_01.jpg", 2, 2);
    const Names all{"image_01_01.jpg", "image_02_01.jpg", "image_01_02.jpg", "image_02_02.jpg"};
    EXPECT_EQ(namesOf(grid), all);
    set(grid, 1116, String("image_%02d_%02d.jpg"));
    EXPECT_EQ(namesOf(grid), all);
    set(grid, 1116, String("%s%n_%02d%%.jpg")); // from a document of somebody else
    EXPECT_EQ(namesOf(grid).front(), "%s%n_01%.jpg");
    EXPECT_TRUE(namesOf(addTiles("/x/tile_5.png", 0, 1)).empty());

    BaseShader* tiles = addTiles("/x/tile_5.png", 2, 2);
    AttributeView({tiles}).press(DescID(1128)); // takes the pattern from the file
    EXPECT_EQ(tiles->GetDataInstance()->GetString(1116), "tile_%01d.png");
    EXPECT_EQ(tiles->GetDataInstance()->GetString(1119), "tile_5.png, tile_6.png,\ntile_7.png, tile_8.png");
    EXPECT_EQ(namesOf(tiles).back(), "tile_8.png");
    BaseShader* later = addTiles("/x/image_03_02.jpg", 2, 2);
    AttributeView({later}).press(DescID(1128));
    EXPECT_EQ(namesOf(later), all);
}

TEST_F(ImageFiles, OfASequenceFollowTheDocument) {
    const std::string first = save("shot_1.png", {1, 0, 0});
    save("shot_2.png", {0, 1, 0});
    for (const Int32 type : std::initializer_list<Int32>{pluginId::ImageTexture, pluginId::ImageTiles,
                                                         pluginId::InstanceColor, shaderType::bitmapShader}) {
        SCOPED_TRACE(type);
        BaseShader* shader = addShader(type);
        set(shader, 1000, Filename(String(first))); // of the host's
        set(shader, 1100, String(first));
        set(shader, 2000, 1);
        set(shader, 2001, 2);
        expectColor(show(shader, 0), {1, 0, 0});
        expectColor(show(shader, 1), {0, 1, 0});
    }
}

// In the engine's own textures, and where the host draws what its shaders are made of.
TEST_F(ImageFiles, OfMoviesAndBakedSequencesPlayAlong) {
    for (const char* name : {"clip2.avi", "clip2.mov"}) writeFilm(home.path + "/" + name, "rgb");
    const Vector colors[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    for (Int32 i = 0; i < 3; ++i) save("shot_0" + std::to_string(i) + ".png", colors[i]);
    enum Mode : Int32 { once, loop, pingPong };
    constexpr Int32 kTiming = 2004, kMode = 2005;
    for (const char* name : {"clip2.avi", "clip2.mov", "shot_00.png"}) {
        for (const Int32 type : std::initializer_list<Int32>{pluginId::ImageTexture, shaderType::bitmapShader}) {
            for (const Bool baked : {false, true}) {
                SCOPED_TRACE(std::string(name) + " in " + std::to_string(type) + (baked ? " baked" : ""));
                BaseShader* image = addShader(type);
                set(image, 1000, Filename(home.path + "/" + name)); // of the host's
                set(image, 1100, String(home.path + "/" + name));
                set(image, 2001, 2);
                BaseShader* shown = image;
                if (baked) {
                    shown = addShader(shaderType::layerShader);
                    auto* layers = static_cast<LayerShader*>(shown);
                    const Int32 layer = layers->AddLayer(layerShaderParam::shaderLayer, "film");
                    layers->SetLayerParameter(layer, layerShaderParam::layerShaderLink, GeData(BaseLink(image)));
                }
                for (const Int32 frame : {0, 1, 2, 1}) expectColor(show(shown, frame), colors[frame]);
                expectColor(show(shown, 9), colors[2]);
                set(image, kMode, Int32(loop));
                expectColor(show(shown, 4), colors[1]);
                set(image, kMode, Int32(pingPong));
                expectColor(show(shown, 4), colors[0]);
                set(image, kTiming, 1);
                set(image, 2002, document->GetFps() / 2.0);
                expectColor(show(shown, 5), colors[2]);
            }
        }
    }
}

// The host's alpha channel reads the alpha of a file, or its brightness.
TEST_F(ImageFiles, CutOutAlsoWithoutAnAlphaChannel) {
    BaseMaterial* host = addMaterial(materialType::standardMaterial);
    host->SetChannelState(materialChannel::alpha, true);
    set(host, standardParam::alphaFromImage, true);
    set(host, standardParam::alphaLink, addPlainImage(host, 0, 0, 0));
    MatRecord* made = manager.addMaterialToGraph(nullptr, host);
    manager.convertMat(host, *made);
    ApiNode* opacity = made->apiMat->connectedNode(Lumora::Pin::opacity);
    ASSERT_TRUE(opacity);
    EXPECT_EQ(opacity->type(), Lumora::NodeType::alphaImageTexture);
    EXPECT_EQ(draw(opacity).at(kEdge / 2).x, 0);
}

// Channels may share one shader.
TEST_F(ImageFiles, GiveTheirColorAndTheirAlphaToOneMaterial) {
    using namespace standardParam;
    using Lumora::NodeType, Lumora::Pin;
    BaseMaterial* host = addMaterial(materialType::standardMaterial);
    for (const Int32 channel : {materialChannel::color, materialChannel::alpha, materialChannel::normal})
        host->SetChannelState(channel, true);
    set(host, alphaFromImage, true);
    BaseShader* image = addPlainImage(host, 0, 0, 0);
    for (const Int32 link : {colorLink, alphaLink, normalLink}) set(host, link, image);
    MatRecord* made = manager.addMaterialToGraph(nullptr, host);
    std::vector<const ApiNode*> before;
    for (Int32 i = 0; i < 3; ++i) {
        made->resetUsed();
        manager.convertMat(host, *made);
        EXPECT_FALSE(made->purgeUnused());
        std::vector<const ApiNode*> inputs;
        for (const auto& [pin, type] : {std::pair(Pin::diffuse, NodeType::imageTexture),
                                        {Pin::opacity, NodeType::alphaImageTexture},
                                        {Pin::normal, NodeType::imageTexture}}) {
            inputs.push_back(made->apiMat->connectedNode(pin));
            ASSERT_TRUE(inputs.back());
            EXPECT_EQ(inputs.back()->type(), type) << Int32(pin);
        }
        EXPECT_TRUE(i == 0 || inputs == before);
        before = inputs;
    }
}

TEST_F(ImageFiles, ThatAreMissingShowNothingOfTheOneBefore) {
    writeFilm(home.path + "/clip.mov", "r");
    for (const Int32 type : {Int32(pluginId::ImageTexture), Int32(shaderType::bitmapShader)}) {
        for (const std::string& before : {save("red.png", {1, 0, 0}), home.path + "/clip.mov"}) {
            SCOPED_TRACE(before + " in " + std::to_string(type));
            BaseShader* image = addShader(type);
            const auto choose = [&](const std::string& file) {
                set(image, 1000, Filename(String(file))); // of the host's
                set(image, 1100, String(file));
            };
            const std::string name = std::filesystem::path(before).filename().string();
            choose(name); // which no folder has
            expectColor(show(image, 0), {});
            const BaseContainer first = *image->GetDataInstance();
            for (const std::string& missing : {std::string("/gone.png"), "/gone/" + name}) {
                choose(before);
                expectColor(show(image, 0), {1, 0, 0});
                choose(home.path + missing);
                expectColor(show(image, 0), {});
            }
            choose(before);
            expectColor(show(image, 0), {1, 0, 0});
            *image->GetDataInstance() = first; // undone
            expectColor(show(image, 0), {});
        }
    }
}

TEST_F(ImageFiles, AreReadAgainForTheSceneNotForPreviews) {
    for (const Int32 type : {pluginId::ImageTexture, pluginId::ImageTiles, pluginId::InstanceColor}) {
        SCOPED_TRACE(type);
        BaseShader* shader = addShader(type);
        set(shader, 1100, String(save("wall_1.png", Vector(1))));
        set(shader, 1004, true);
        MatManager previews;
        previews.isPreviewManager = true;
        MatRecord ownRecord;
        convertLumoraNodes(previews, nullptr, Lumora::Pin::none, shader, &ownRecord);
        EXPECT_TRUE(getPrmBool(shader, 1004, false));
        translate(shader);
        EXPECT_FALSE(getPrmBool(shader, 1004, true));
    }
}

// Whichever of them owns the shader, and whichever comes first.
TEST_F(ImageFiles, AreReadAgainForEveryMaterialThatShowsThem) {
    BaseMaterial* const other = addMaterial();
    const std::string script = home.path + "/plain.osl";
    std::ofstream(script) << "shader s(output color out = 0) { out = 1; }";
    const std::pair<Int32, Int32> buttons[] = {
        {pluginId::ImageTexture, 1124}, {pluginId::ImageTiles, 1127}, {pluginId::OslTexture, 3709}};
    for (const auto& [type, button] : buttons) {
        for (BaseMaterial* owner : {material, other}) {
            SCOPED_TRACE(std::to_string(type) + (owner == other ? " of the second" : " of the first"));
            BaseShader* image = addShader(type, owner);
            if (type == pluginId::OslTexture) {
                set(image, 1899, true);
                set(image, 1907, Filename(script));
            } else {
                set(image, 1100, String(save("wall_1.png", Vector(1))));
            }
            for (BaseMaterial* each : {material, other}) set(each, 2517, image);
            checkAndUpdate(manager);
            checkAndUpdate(manager);

            DescriptionCommand press{DescID(button)};
            image->Message(nodeMessage::MSG_DESCRIPTION_COMMAND, &press);
            Lumora::Testing::recordWrites(true);
            checkAndUpdate(manager);
            const auto writes = Lumora::Testing::recordedWrites();
            for (BaseMaterial* each : {material, other}) {
                const Lumora::ApiItem* node = nodeOf(*manager.findRecord(each), image);
                EXPECT_TRUE(std::ranges::any_of(writes, [&](const auto& write) {
                    return write.item == node && write.id == Int32(Lumora::Attribute::reload) && write.changed;
                }));
            }
            EXPECT_FALSE(checkAndUpdate(manager));
        }
    }
}

// An image chosen after colours of an object looks as one that was there from the start.
TEST_F(ImageFiles, OfInstancesKeepTheirColors) {
    BaseShader* shader = addShader(pluginId::InstanceColor);
    set(shader, 1100, String(save("grey.png", Vector(0.5))));
    const Float3 before = draw(translate(shader)).at(kEdge / 2);
    BaseObject* cloner = BaseObject::Alloc(objectType::cloner);
    document->InsertObject(cloner);
    set(shader, 1116, cloner);
    set(shader, 1115, 1);
    EXPECT_EQ(draw(translate(shader)).at(kEdge / 2).x, 1);
    set(shader, 1115, 0);
    EXPECT_EQ(draw(translate(shader)).at(kEdge / 2), before);
}

} // namespace
