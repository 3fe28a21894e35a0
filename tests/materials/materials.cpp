// Host materials as engine materials, and what an edit costs.
#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/node.h"
#include "catalogues/pluginIds.h"
#include "core/engine/engineGraph.h"
#include "core/flags.h"
#include "core/pluginPrefs.h"
#include "scene/sceneSend.h"
#include "tests/materials/scene.h"

#include <fstream>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

namespace {

class Materials : public MaterialTest {
protected:
    MatRecord* update(BaseMaterial* of) {
        checkAndUpdate(manager);
        return manager.findRecord(of);
    }
    Lumora::ApiItemArray items;
};

TEST_F(Materials, TheTypeFollowsTheParameters) {
    const std::pair<Int32, Int32> kinds[] = {{2510, 17},  {2511, 16},  {2512, 17},  {2513, 18},
                                             {2514, 120}, {2515, 121}, {2516, 130}, {99, 17}};
    for (const auto& [kind, type] : kinds) {
        set(material, 2509, kind);
        EXPECT_EQ(Int32(manager.getApiMatType(material)), type) << kind;
    }
    const std::pair<Int32, Int32> others[] = {{1029622, 19},  {1029623, 20},  {1040075, 138}, {1052933, 143},
                                              {1054119, 147}, {1056989, 178}, {1057003, 145}, {1058763, 277}};
    for (const auto& [host, type] : others) {
        BaseMaterial* other = addMaterial(host);
        if (!other) continue;
        EXPECT_EQ(Int32(manager.getApiMatType(other)), type) << host;
    }

    BaseMaterial* plain = addMaterial(materialType::standardMaterial);
    for (const Int32 channel : {materialChannel::luminance, materialChannel::specular, materialChannel::transparency})
        plain->SetChannelState(channel, false);
    plain->SetChannelState(materialChannel::reflectance, true);
    while (plain->GetReflectionLayerCount() < 1) plain->AddReflectionLayer("one");
    EXPECT_EQ(manager.getApiMatType(plain), NodeType::glossyMaterial);
    const Int32 layer = plain->GetReflectionLayerIndex(0)->GetDataID();
    set(plain, layer + reflectionLayer::fresnelMode, Int32(reflectionLayer::fresnelByIndex));
    linkNumber(plain, layer + reflectionLayer::fresnelIndexLink); // which only a layer can show
    EXPECT_EQ(manager.getApiMatType(plain), NodeType::diffuseMaterial);
    set(plain, layer + reflectionLayer::fresnelMode, 0);
    EXPECT_EQ(manager.getApiMatType(plain), NodeType::glossyMaterial);
    plain->AddReflectionLayer("two");
    EXPECT_EQ(manager.getApiMatType(plain), NodeType::diffuseMaterial);
}

struct Channel {
    Int32 kind, color, number, link, mix, toggle, pin;
};

TEST_F(Materials, ChannelsSendShaderColorOrNumber) {
    const Channel channels[] = {
        {2511, 2515, 2518, 2517, 2519, 2563, 30},  {2516, 2515, 2518, 2517, 2519, 2563, 409},
        {2511, 2522, 2523, 2524, 2525, 2564, 222}, {2511, 2531, 2532, 2533, 2534, 2565, 204},
        {2513, 2526, 2527, 2528, 2529, 2566, 145}, {2511, 2546, 2547, 2545, 2548, 2571, 125},
    };
    for (const Channel& channel : channels) {
        SCOPED_TRACE(channel.pin);
        BaseMaterial* own = addMaterial();
        set(own, 2509, channel.kind);
        set(own, channel.color, Vector(0.1, 0.2, 0.3));
        set(own, channel.number, 0.5);
        const ApiNode* node = update(own)->apiMat;
        const auto input = [&] { return node->connectedNode(Pin(channel.pin)); };
        ASSERT_TRUE(input());
        EXPECT_EQ(input()->getFloat3(Attribute::value), (Lumora::Float3{0.1F, 0.2F, 0.3F}));

        set(own, channel.color, Vector());
        update(own);
        EXPECT_EQ(input()->type(), NodeType::floatTexture);
        EXPECT_EQ(input()->getFloat(Attribute::value), 0.5F);

        BaseShader* shader = BaseShader::Alloc(pluginId::RgbSpectrum);
        own->InsertShader(shader);
        set(own, channel.link, shader);
        const MatRecord* record = update(own);
        EXPECT_EQ(input(), nodeOf(*record, shader));

        set(own, channel.mix, 0.25);
        update(own);
        ASSERT_EQ(input()->type(), NodeType::mixTexture);
        EXPECT_EQ(input()->connectedNode(Pin::amount)->getFloat(Attribute::value), 0.25F);
        EXPECT_EQ(input()->connectedNode(Pin::texture2), nodeOf(*record, shader));

        set(own, channel.toggle, false);
        update(own);
        EXPECT_EQ(input()->getFloat(Attribute::value), channel.pin == 125 ? 1.0F : 0.0F);
        set(own, channel.toggle, true);
    }
}

TEST_F(Materials, UnusualValuesOfTheUniversalMaterial) {
    set(material, 2509, 2513);
    set(material, 2554, Vector());
    set(material, 2556, 0.3);
    const ApiNode* node = update(material)->apiMat;
    EXPECT_EQ(node->connectedNode(Pin(245))->getFloat3(Attribute::value), (Lumora::Float3{0.3F, 0.3F, 0.3F}));
    set(material, 2558, true); // no transmission, whatever the channel says
    update(material);
    EXPECT_FALSE(node->connectedNode(Pin(245)));

    for (const Float width : {0.5, 0.0}) { // a film that is taken off again
        set(material, 2537, width);
        update(material);
        ASSERT_TRUE(node->connectedNode(Pin::filmWidth));
        EXPECT_EQ(node->connectedNode(Pin::filmWidth)->getFloat(Attribute::value), Float32(width));
    }

    set(material, 2585, 9);
    set(material, 502, 40);
    const MatRecord* record = update(material);
    EXPECT_EQ(node->getPinInt(Pin(357)), 0);
    EXPECT_EQ(record->bakeSize, 16384);

    linkNumber(material, 2580);
    set(material, 2578, false);
    update(material);
    EXPECT_FALSE(node->connectedNode(Pin(34)));
    set(material, 2578, true);
    update(material);
    EXPECT_TRUE(node->connectedNode(Pin(34)));
}

TEST_F(Materials, AnEditOfAnyShaderReachesItsMaterialOnlyAndOnce) {
    BaseMaterial* others[3];
    for (BaseMaterial*& other : others) {
        other = addMaterial();
        set(other, 2517, addShader(pluginId::NoiseTexture, other));
    }
    BaseShader *mix = addShader(pluginId::MixTexture), *noise = addShader(pluginId::NoiseTexture),
               *place = addShader(pluginId::Transform), *gradient = addShader(pluginId::GradientTexture),
               *color = addShader(pluginId::RgbSpectrum), *projection = addShader(pluginId::TextureProjection);
    auto* cube = BaseObject::Alloc(objectType::null);
    document->InsertObject(cube);
    set(material, 2517, mix);
    set(mix, 1131, noise);
    set(mix, 1132, gradient);
    set(noise, 1223, place);
    set(gradient, 1130, color);
    set(noise, 1224, projection);
    set(projection, 1387, cube);
    const MatRecord* record = update(material);
    EXPECT_EQ(manager.getCount(), 4);
    EXPECT_FALSE(checkAndUpdate(manager));

    const auto convertedNodes = [&] { // each conversion ends with its material's evaluation
        std::vector<const Lumora::ApiItem*> nodes;
        for (const Lumora::Testing::Write& write : Lumora::Testing::recordedWrites())
            if (write.call == Lumora::Testing::Call::evaluate && manager.findRecordByNode(write.item))
                nodes.push_back(write.item);
        return nodes;
    };
    const std::pair<BaseShader*, std::pair<Int32, GeData>> edits[] = {{mix, {1133, GeData(0.25)}},
                                                                      {noise, {1226, GeData(2)}},
                                                                      {place, {1269, GeData(3.0)}},
                                                                      {gradient, {1301, GeData(0)}},
                                                                      {color, {1200, GeData(Vector(1, 0, 0))}}};
    for (const auto& [shader, edit] : edits) {
        SCOPED_TRACE(shader->GetTypeName().ToUtf8());
        shader->SetParameter(DescID(edit.first), edit.second);
        Lumora::Testing::recordWrites(true);
        EXPECT_TRUE(checkAndUpdate(manager));
        EXPECT_EQ(convertedNodes(), std::vector<const Lumora::ApiItem*>{record->apiMat});
        const auto writes = Lumora::Testing::recordedWrites();
        EXPECT_TRUE(std::ranges::count(writes, true, &Lumora::Testing::Write::changed));
        EXPECT_FALSE(checkAndUpdate(manager));
    }

    cube->SetRelPos({1, 0, 0});
    EXPECT_TRUE(checkAndUpdate(manager));
    EXPECT_FALSE(checkAndUpdate(manager));

    // A count that moves without an edit is no edit.
    material->SetDirty(dirty::dirtyData);
    EXPECT_FALSE(checkAndUpdate(manager));
}

TEST_F(Materials, DeletedOnesLeaveTheEngineAndLinksToThemAreEmpty) {
    BaseMaterial* gone = addMaterial();
    BaseShader* noise = addShader(pluginId::NoiseTexture);
    set(material, 2517, noise);
    update(material);
    items.clear();
    getRootGraphItems(items);
    const std::uint32_t before = items.size();

    document->GetFirstMaterial();
    BaseMaterial::Free(gone);
    BaseShader::Free(noise);
    const MatRecord* record = update(material);
    EXPECT_EQ(manager.getCount(), 1);
    getRootGraphItems(items);
    EXPECT_EQ(items.size(), before - 1);
    EXPECT_EQ(record->apiMat->connectedNode(Pin::diffuse)->type(), NodeType::rgbSpectrum);
}

TEST_F(Materials, AFileOnceReadStaysAndWinsOverPixels) {
    const std::string first = home.path + "/first.png", second = home.path + "/second.png";
    for (const std::string& file : {first, second}) std::ofstream(file) << "picture";
    BaseShader* image = addShader(pluginId::ImageTexture);
    set(material, 2517, image);
    set(image, 1100, String(first));
    ApiNode* node = update(material)->apiMat->connectedNode(Pin::diffuse);
    ASSERT_TRUE(node);
    EXPECT_EQ(node->getString(Attribute::fileName), first);

    ASSERT_EQ(std::remove(first.c_str()), 0);
    set(material, 2518, 0.5);
    node = const_cast<ApiNode*>(nodeOf(*update(material), image)->toNode());
    EXPECT_EQ(node->getString(Attribute::fileName), first);

    node->set(Attribute::pixelSize, Lumora::Int2{1, 1}, false); // as a painted layer leaves it
    set(image, 1100, String(second));
    update(material);
    EXPECT_EQ(node->getString(Attribute::fileName), second);
    EXPECT_EQ(node->getInt2(Attribute::pixelSize), (Lumora::Int2{0, 0}));
}

TEST_F(Materials, FoldedGroupsStillShow) {
    const auto numberOn = [&](Pin pin, BaseMaterial* of) {
        return update(of)->apiMat->connectedNode(pin)->getFloat(Attribute::value);
    };
    using namespace nodes::universalMaterial;
    set(material, kind, nodes::materialKind::glossy);
    set(material, iorOn, false);
    EXPECT_FLOAT_EQ(numberOn(Pin::indexOfRefraction, material), 1.3F);

    constexpr Int32 kCoating = 2557, kCoatingOn = 2617;
    BaseMaterial* surface = addMaterial(pluginId::StandardSurface);
    set(surface, kCoating, 0.75);
    set(surface, kCoatingOn, false);
    EXPECT_EQ(numberOn(Pin::coating, surface), 0.75F);
}

TEST_F(Materials, OfEndlessRowsOfShadersTheFirstThousandAreSent) {
    constexpr Int32 kShaders = 20000;
    BaseList2D* last = material;
    for (Int32 i = 0; i < kShaders; ++i) {
        BaseShader* next = addShader(pluginId::InvertTexture);
        set(last, last == material ? 2517 : 1110, next);
        last = next;
    }
    Int32 sent = 0;
    for (const ApiNode* node = update(material)->apiMat->connectedNode(Pin::diffuse); node && sent < kShaders; ++sent)
        node = node->connectedNode(Pin::texture);
    EXPECT_EQ(sent, 1000);
    EXPECT_TRUE(std::ranges::any_of(consoleLines(), [](const String& line) {
        return line.Contains("More than 1000 shaders hang on each other in a row; the rest is left out. (warning)");
    }));
}

TEST_F(Materials, WhatIsBrokenEndsInASoundMaterialAndOneLine) {
    const auto countLines = [](const char* text) {
        return std::ranges::count_if(consoleLines(), [&](const String& line) { return line.Contains(text); });
    };
    BaseShader *add = addShader(pluginId::AddTexture), *invert = addShader(pluginId::InvertTexture),
               *image = addShader(pluginId::ImageTexture);
    set(material, 2517, add);
    set(add, 1140, invert);
    set(add, 1141, image);
    set(invert, 1110, add);
    set(image, 1100, String("no/such/wood.png"));
    BaseShader* tiles = addShader(pluginId::ImageTiles);
    set(material, 2539, tiles);
    set(tiles, 1100, String("no/such/tile1.png"));
    BaseShader* reference = addShader(pluginId::RefShader);
    set(material, 2533, reference);
    set(reference, 1400, reference);
    BaseShader *place = addShader(pluginId::Transform), *toPlace = addShader(pluginId::RefShader);
    set(toPlace, 1400, place);
    set(material, 2545, toPlace);
    const MatRecord* record = update(material);
    EXPECT_EQ(record->apiMat->connectedNode(Pin::opacity)->type(), NodeType::floatTexture);
    const ApiNode* node = record->apiMat->connectedNode(Pin::diffuse);
    ASSERT_TRUE(node);
    EXPECT_EQ(node->type(), NodeType::addTexture);
    EXPECT_EQ(node->connectedNode(Pin::texture1)->type(), NodeType::invertTexture);
    EXPECT_FALSE(node->connectedNode(Pin::texture1)->connectedNode(Pin::texture));
    EXPECT_EQ(node->connectedNode(Pin::texture2)->getString(Attribute::fileName), "unavailable.file");
    set(material, 2518, 0.5);
    update(material);
    EXPECT_EQ(countLines("leads back to itself"), 2); // one for each circle
    EXPECT_EQ(countLines("is no texture"), 1);
    EXPECT_EQ(countLines("FILE is not found:no/such/wood.png (warning)"), 1);
    EXPECT_EQ(countLines("FILE is not found:no/such/tile1.png (warning)"), 1);

    BaseMaterial *first = addMaterial(pluginId::LumoraMixMaterial), *second = addMaterial(pluginId::LumoraMixMaterial);
    set(first, 1271, material);
    set(first, 1272, second);
    set(second, 1271, first);
    for (Int32 i = 0; i < 3; ++i) update(first); // they connect when they know each other
    const ApiNode *mix = manager.getApiMat(first), *other = manager.getApiMat(second);
    EXPECT_EQ(mix->connectedNode(Pin::material), record->outputNode);
    EXPECT_FALSE(mix->connectedNode(Pin::secondMaterial) == other && other->connectedNode(Pin::material) == mix);
    EXPECT_EQ(countLines("is a part of itself"), 2);
    set(first, 1272, static_cast<BaseMaterial*>(nullptr));
    update(second);
    EXPECT_EQ(other->connectedNode(Pin::material), mix);

    constexpr Int32 kForeign = 1099999;
    ASSERT_TRUE(RegisterMaterialPlugin(
        kForeign, "Other", 0, []() -> NodeData* { return new MaterialData; }, "", 0));
    EXPECT_EQ(update(addMaterial(kForeign))->apiMat->type(), NodeType::diffuseMaterial);
    EXPECT_EQ(countLines("The type of the material"), 1);
}

TEST_F(Materials, ChangedTypesStayConnected) {
    MatRecord* record = update(material);
    set(material, 2509, 2516);
    update(material);
    EXPECT_EQ(record->apiMat->type(), NodeType::universalMaterial);
    EXPECT_EQ(record->outputNode->connectedNode(Pin::input), record->apiMat);
}

TEST_F(Materials, LayersLieOnHair) {
    BaseMaterial* hair = addMaterial(pluginId::HairMaterial);
    BaseShader* varnish = addShader(pluginId::MaterialLayer, hair);
    set(varnish, 1191, 16);
    set(hair, 2613, varnish);
    MatRecord* layered = manager.addMaterial(hair);
    manager.convertMat(hair, *layered);
    const ApiNode* layer = layered->apiMat->connectedNode(Pin::materialLayer);
    ASSERT_TRUE(layer);
    EXPECT_EQ(layer->type(), NodeType::specularLayer);
}

// A pin without an input would shine at its fullest.
TEST_F(Materials, PartsWhoseShineIsSwitchedOffAreDull) {
    const struct {
        Int32 kind, toggle, value;
        Pin pin;
    } cases[] = {{2, 1472, 1438, Pin::specular}, {4, 1475, 1440, Pin::reflection}};
    for (const auto& [kind, toggle, value, pin] : cases) {
        BaseShader* part = addShader(pluginId::LumoraSubMaterial);
        set(part, 1400, kind);
        set(part, value, 0.5);
        const auto shine = [&] {
            const ApiNode* node = convertMaterialPart(manager, part, record);
            const ApiNode* inner = node ? node->connectedNode(pin) : nullptr;
            return inner ? inner->getFloat(Attribute::value) : -1;
        };
        EXPECT_EQ(shine(), 0.5F);
        set(part, toggle, false);
        EXPECT_EQ(shine(), 0);
    }
}

TEST_F(Materials, OneShaderAlone) {
    BaseShader* noise = addShader(pluginId::NoiseTexture);
    set(material, 2509, 2516);
    set(material, 2533, noise);
    update(material);
    manager.setSoloObject(noise);
    material->SetParameter(DescID(2638), GeData(0.7));
    const MatRecord* record = update(material);
    EXPECT_EQ(record->apiMat->type(), NodeType::diffuseMaterial);
    EXPECT_EQ(record->apiMat->connectedNode(Pin::diffuse), nodeOf(*record, noise));
    manager.setSoloObject(nullptr);
    material->SetParameter(DescID(2638), GeData(0.8));
    EXPECT_EQ(update(material)->apiMat->type(), NodeType::universalMaterial);
}

TEST_F(Materials, CopiesAreFoundByTheirKey) {
    restartLinkIDs();
    MatRecord* record = update(material);
    EXPECT_EQ(record->linkID, 1);
    auto* copy = static_cast<BaseMaterial*>(material->GetClone());
    EXPECT_EQ(manager.findRecord(copy), record);
    BaseMaterial::Free(copy);
    EXPECT_FALSE(manager.addNewMaterial(material));
    EXPECT_TRUE(manager.newMaterials.empty());
}

TEST_F(Materials, MixesHoldTheMaterialsThatTheyMix) {
    BaseMaterial* mix = addMaterial(pluginId::LumoraMixMaterial);
    if (!mix) GTEST_SKIP() << "the class is not there yet";
    set(mix, 1271, material);
    const MatRecord* record = update(mix);
    EXPECT_EQ(record->apiMat->connectedNode(Pin::material), manager.findRecord(material)->outputNode);
}

TEST_F(Materials, WhatAnUndoBringsBackShowsInAllThatUseIt) {
    BaseShader* noise = addShader(pluginId::NoiseTexture);
    BaseMaterial *user = addMaterial(), *mix = addMaterial(pluginId::LumoraMixMaterial);
    set(user, 2517, noise);
    set(mix, 1271, material);
    const auto shown = [&](BaseMaterial* of, Pin pin) {
        while (checkAndUpdate(manager)) continue;
        return manager.findRecord(of)->apiMat->connectedNode(pin);
    };
    ASSERT_EQ(shown(user, Pin::diffuse)->type(), NodeType::noiseTexture);
    document->StartUndo();
    document->AddUndo(undo::UNDOTYPE_DELETE, material);
    material->Remove();
    document->EndUndo();
    EXPECT_EQ(shown(user, Pin::diffuse)->type(), NodeType::rgbSpectrum);
    EXPECT_FALSE(shown(mix, Pin::material));
    ASSERT_TRUE(document->DoUndo());
    EXPECT_EQ(shown(user, Pin::diffuse)->type(), NodeType::noiseTexture);
    const Lumora::ApiNode* mixed = shown(mix, Pin::material);
    EXPECT_TRUE(mixed && mixed == manager.findRecord(material)->shownNode());
}

// ---- Side by side

class MaterialThreads : public MaterialTest {
protected:
    void SetUp() override {
        MaterialTest::SetUp();
        engineStarted = true;
    }

    std::vector<std::string> send(Bool sideBySide) {
        pluginPrefs->multiThreadMaterials = sideBySide;
        createMaterials(document);
        std::vector<std::string> nodes;
        for (Int32 i = 0; i < matMngr->getCount(); ++i) nodes.push_back(describe(matMngr->getRecord(i)->outputNode));
        return nodes;
    }
};

TEST_F(MaterialThreads, GiveTheNodesThatOneAfterTheOtherGives) {
    const std::string picture = home.path + "/wood.png"; // all materials show it
    std::ofstream(picture) << "no picture";
    for (Int32 i = 0; i < 8; ++i) {
        BaseMaterial* own = addMaterial();
        set(own, 2509, 2511 + i % 6);
        set(own, 2532, 0.1 * i);
        BaseShader* all = nullptr; // a shader of each class, one added to the other
        for (const nodes::Node* table : nodes::all()) {
            BaseShader* shader = findNodeClass(table->host) ? addShader(table->host, own) : nullptr;
            if (!shader) continue;
            if (table->host == pluginId::ImageTexture) set(shader, 1100, String(picture));
            BaseShader* sum = addShader(pluginId::AddTexture, own);
            set(sum, 1140, shader);
            set(sum, 1141, std::exchange(all, sum));
        }
        set(own, 2517, all);
    }
    const std::vector<std::string> expected = send(false);
    ASSERT_EQ(expected.size(), 9U); // with the empty one
    EXPECT_NE(expected[0], expected[1]);
    EXPECT_EQ(send(true), expected);
    matMngr->clear();
}

} // namespace
