// What the buttons of nodes put into their links, and what follows an edit.
#include "catalogues/pluginIds.h"
#include "core/files/textFile.h"
#include "core/messages.h"
#include "platform/host/nodes/registry.h"
#include "tests/plugins/nodeTest.h"

namespace {

class Buttons : public NodeTest {};

TEST_F(Buttons, FillTheirLink) {
    const struct {
        Int32 type, button, link, added;
        Float value = 0;    // of an added number
        Int32 choice = 0;   // in the menu that the button opens
        Bool again = false; // replaces what the link holds
    } kAdds[] = {
        {pluginId::RidgedFractal, 1226, 1210, pluginId::FloatTexture, 1.0},
        {pluginId::RidgedFractal, 1228, 1214, pluginId::FloatTexture, 0.5},
        {pluginId::RidgedFractal, 1224, 1218, pluginId::Transform},
        {pluginId::RidgedFractal, 1225, 1222, pluginId::TextureProjection},
        {pluginId::GaussianSpectrum, 1096, 1090, pluginId::FloatTexture, 1.0},
        {pluginId::ClampTexture, 1048, 1042, pluginId::FloatTexture, 0.5},
        {pluginId::MixTexture, 1134, 1130, pluginId::FloatTexture, 1.0},
        {pluginId::ImageTexture, 1129, 1101, pluginId::FloatTexture, 1.0},
        {pluginId::DirtTexture, 1255, 1245, pluginId::NoiseTexture, 0, pluginId::NoiseTexture, true},
        {pluginId::ImageAdjustment, 1544, 1505, pluginId::NoiseTexture, 0, pluginId::NoiseTexture, true},
        {pluginId::VolumeMedium, 2337, 2332, pluginId::OslTexture, 0, 0, true},
        {pluginId::LumoraMaterial, 2678, 2580, pluginId::LumoraDisplacement, 0, 0, true},
        {pluginId::LumoraMaterial, 2677, 2560, pluginId::RandomWalkMedium, 0, 0, true},
        {pluginId::LumoraMaterial, 2679, 2593, pluginId::ToonRampTexture},
        {pluginId::StandardSurface, 2670, 2518, pluginId::NoiseTexture, 0, pluginId::NoiseTexture, true},
        {pluginId::HairMaterial, 2651, 2626, pluginId::NoiseTexture, 0, pluginId::NoiseTexture, true},
        {pluginId::HairMaterial, 2659, 2628, pluginId::TextureEmission, 0, 0, true},
        {pluginId::LumoraMixMaterial, 1290, 1270, pluginId::FloatTexture, 0.5},
        {pluginId::LumoraMixMaterial, 1291, 1276, pluginId::LumoraDisplacement, 0, 0, true},
        {pluginId::LumoraBlendMaterial, 2360, 1204, pluginId::LumoraDisplacement, 0, 0, true},
        {pluginId::LumoraBlendMaterial, 1423, 1301, pluginId::LumoraSubMaterial},
        {pluginId::LumoraBlendMaterial, 2349, 1342, pluginId::NoiseTexture, 0, pluginId::NoiseTexture, true},
        {pluginId::LumoraLayeredMaterial, 1422, 1300, pluginId::LumoraSubMaterial},
        {pluginId::LumoraSubMaterial, 1520, 1411, pluginId::TextureEmission, 0, pluginId::TextureEmission, true},
        {pluginId::LumoraSubMaterial, 1537, 1425, pluginId::LumoraDisplacement, 0, 0, true},
        {pluginId::LumoraSubMaterial, 1544, 1412, pluginId::RandomWalkMedium, 0, 0, true},
        {pluginId::LumoraSubMaterial, 1546, 1460, pluginId::ToonRampTexture},
        {pluginId::DisplacementMixer, 3101, 2201, pluginId::LumoraDisplacement},
        {pluginId::MaterialLayer, 1532, 1423, pluginId::NoiseTexture, 0, pluginId::NoiseTexture, true},
    };
    for (const auto& each : kAdds) {
        const std::string name = std::to_string(each.type) + ": " + std::to_string(each.button);
        BaseList2D* node = make(each.type);
        if (each.type == pluginId::LumoraMaterial) node->SetParameter(DescID(2509), each.link == 2593 ? 2515 : 2516);
        if (each.type == pluginId::LumoraSubMaterial) node->SetParameter(DescID(1400), each.link == 1460 ? 16 : 32);
        if (each.type == pluginId::MaterialLayer) node->SetParameter(DescID(1191), 8);
        if (each.choice) {
            press(node, each.button); // without an answer the menu closes
            EXPECT_EQ(getPrmLink(node, each.link), nullptr) << name;
            answerPopup(each.choice);
        }
        press(node, each.button);
        BaseList2D* added = getPrmLink(node, each.link);
        ASSERT_TRUE(added) << name;
        EXPECT_EQ(added->GetType(), each.added) << name;
        if (each.added == pluginId::FloatTexture) {
            EXPECT_EQ(getPrmFloat(added, 1080, 0), each.value) << name;
        }

        if (each.choice) answerPopup(each.choice);
        press(node, each.button);
        EXPECT_EQ(getPrmLink(node, each.link) != added, each.again) << name;
    }
}

// The menu lists every kind of node that the input takes, and none else.
TEST_F(Buttons, OfferTheNodesThatFit) {
    const struct {
        Int32 type, button, fits, other;
    } kMenus[] = {
        {pluginId::DirtTexture, 1255, pluginId::MarbleTexture, pluginId::TextureEmission},
        {pluginId::LumoraSubMaterial, 1520, pluginId::TextureEmission, pluginId::MarbleTexture},
    };
    for (const auto& [type, button, fits, other] : kMenus) {
        BaseList2D* node = make(type);
        if (type == pluginId::LumoraSubMaterial) node->SetParameter(DescID(1400), 32);
        press(node, button);
        const BaseContainer menu = askedQuestions().back().entries;
        const auto offers = [&](Int32 shader) {
            for (Int32 i = 0; i < menu.GetCount(); ++i)
                if (!menu.GetContainer(menu.GetIndexId(i)).GetString(shader).IsEmpty()) return true;
            return false;
        };
        EXPECT_TRUE(offers(fits)) << type;
        EXPECT_FALSE(offers(other)) << type;
    }
}

TEST_F(Buttons, AreUndoneInOneStep) {
    BaseList2D* dirt = make(pluginId::DirtTexture);
    BaseList2D* before = link(dirt, 1245);
    answerPopup(pluginId::NoiseTexture);
    press(dirt, 1255);
    ASSERT_NE(getPrmLink(dirt, 1245), before);
    ASSERT_TRUE(document->DoUndo());
    EXPECT_EQ(getPrmLink(dirt, 1245), before);

    BaseList2D* fractal = make(pluginId::RidgedFractal);
    const std::pair<Int32, Int32> kAdds[] = {{1210, 1226}, {1218, 1224}, {1222, 1225}};
    for (const auto& [input, button] : kAdds) {
        press(fractal, button);
        ASSERT_TRUE(getPrmLink(fractal, input)) << button;
        ASSERT_TRUE(document->DoUndo());
        EXPECT_FALSE(getPrmLink(fractal, input)) << button;
    }

    const struct {
        Int32 type, scale, reset;
    } kResets[] = {{pluginId::Transform, 1269, 1282}, {pluginId::TextureProjection, 1372, 1950}};
    for (const auto& [type, scale, reset] : kResets) {
        BaseList2D* node = make(type);
        node->SetParameter(DescID(scale), 3.0);
        press(node, reset);
        EXPECT_EQ(getPrmFloat(node, scale, 0), 1) << type;
        ASSERT_TRUE(document->DoUndo());
        EXPECT_EQ(getPrmFloat(node, scale, 0), 3) << type;
    }

    constexpr Int32 kPattern = 1116, kFromFile = 1128;
    BaseList2D* tiles = make(pluginId::ImageTiles);
    tiles->SetParameter(DescID(1100), String("wall_01_02.png"));
    tiles->SetParameter(DescID(kPattern), String("own_%02d_%02d.png"));
    press(tiles, kFromFile);
    EXPECT_EQ(getPrmString(tiles, kPattern), "wall_%02d_%02d.png");
    ASSERT_TRUE(document->DoUndo());
    EXPECT_EQ(getPrmString(tiles, kPattern), "own_%02d_%02d.png");
}

// Every button of every class, on a new node.
TEST_F(Buttons, LeaveNothingToUndoWhenNothingChanges) {
    const auto read = [&] {
        const Filename file(home.path + "/now.c4d");
        SaveDocument(document, file);
        String text;
        readTextFile(file, text);
        return text;
    };
    BaseObject* cube = BaseObject::Alloc(objectType::cube);
    document->InsertObject(cube);
    RenderData* data = RenderData::Alloc();
    document->InsertRenderData(data);
    document->SetActiveRenderData(data);
    const auto insert = [&](const NodeClass& type) {
        if (type.baseType == baseType::tag) return static_cast<BaseList2D*>(cube->MakeTag(type.type));
        if (type.baseType != baseType::object && type.baseType != baseType::videoPost) return make(type.type);
        BaseList2D* node = BaseList2D::Alloc(type.type);
        if (type.baseType == baseType::object)
            document->InsertObject(static_cast<BaseObject*>(node));
        else
            data->InsertVideoPost(static_cast<BaseVideoPost*>(node));
        return node;
    };
    int pressed = 0;
    for (const Int32 base :
         {baseType::shader, baseType::material, baseType::object, baseType::tag, baseType::videoPost})
        for (const NodeClass* type : nodeClasses(base)) {
            BaseList2D* node = insert(*type);
            if (!node) continue;
            AttributeView view({node});
            std::vector<Int32> buttons;
            for (const DescriptionElement& element : view.describe().GetElements())
                if (element.id[0].dtype == dataType::typeButton) buttons.push_back(element.id.GetId());
            for (const Int32 button : buttons) {
                press(node, button);
                ++pressed;
                if (!document->HasUndo()) continue;
                const String after = read();
                document->DoUndo();
                EXPECT_TRUE(read() != after) << type->name.ToUtf8() << " " << button;
                while (document->HasUndo()) document->DoUndo();
            }
            node->Remove();
        }
    EXPECT_GT(pressed, 100);
}

TEST_F(Buttons, OpenTheHelpOfTheirNode) {
    const struct {
        Int32 type, button;
        Int32 topic; // or the page
        const char* page = nullptr;
    } kHelp[] = {
        {pluginId::ChannelPick, 1204, 1056190},
        {pluginId::ObjectLayerColor, 1001, 1060175},
        {pluginId::FieldTexture, 1213, 1059470},
        {pluginId::DirtTexture, 1256, 1029975},
        {pluginId::CompareTexture, 1135, 1038879},
        {pluginId::CustomTexture, 2012, 0},
        {pluginId::GaussianSpectrum, 1103, 0, "GaussianSpectrum.html"},
        {pluginId::PolygonSide, 3022, 0, "Side.html"},
        {pluginId::LumoraMaterial, 2696, 0, "DiffuseMaterial.html"},
        {pluginId::HairMaterial, 2663, 0, "HairMaterial.html"},
        {pluginId::LumoraMixMaterial, 1293, pluginId::LumoraMixMaterial},
        {pluginId::LumoraBlendMaterial, 2366, 0, "BlendMaterial.html"},
        {pluginId::LumoraLayeredMaterial, 2366, 0, "LayeredMaterial.html"},
    };
    for (const auto& each : kHelp) {
        BaseList2D* node = make(each.type);
        bench::settle();
        posted.clear();
        EXPECT_TRUE(shows(node, each.button)) << each.type;
        EXPECT_TRUE(AttributeView({node}).picture(DescID(each.button))) << each.type;
        press(node, each.button);
        const auto asked = std::ranges::find_if(posted, [](const Posted& message) {
            return message.id == privateMessage::helpById || message.id == privateMessage::helpByName;
        });
        ASSERT_NE(asked, posted.end()) << each.type;
        if (each.page)
            EXPECT_STREQ(reinterpret_cast<const char*>(asked->first), each.page);
        else
            EXPECT_EQ(*asked, (Posted{privateMessage::helpById, UInt64(each.topic)}));
    }
}

TEST_F(Buttons, SetUpLights) {
    BaseList2D* blackBody = make(pluginId::BlackBodyEmission);
    blackBody->SetParameter(DescID(2020), 3000.0);
    blackBody->SetParameter(DescID(2021), 5.0);
    press(blackBody, 2042);
    EXPECT_EQ(getPrmFloat(getPrmLink(blackBody, 2024), 1080, 0), 0.025);
    EXPECT_EQ(getPrmFloat(getPrmLink(blackBody, 2023), 1080, 0), 1.0);
    EXPECT_EQ(getPrmFloat(blackBody, 2020, 0), 6500);
    EXPECT_EQ(getPrmFloat(blackBody, 2021, 0), 100);

    BaseList2D* texture = make(pluginId::TextureEmission);
    press(texture, 2185);
    BaseList2D* profile = getPrmLink(texture, 2172);
    ASSERT_TRUE(profile);
    EXPECT_EQ(profile->GetType(), pluginId::ImageTexture);
    press(texture, 2184);
    EXPECT_EQ(getPrmLink(texture, 2172), nullptr);
    EXPECT_EQ(getPrmFloat(getPrmLink(texture, 2170), 1080, 0), 0.025);
}

TEST_F(Buttons, StackLayers) {
    constexpr Int32 kMenu = 1000;
    BaseList2D* group = make(pluginId::MaterialLayer);
    const struct {
        Int32 kind;
        const char* name;
    } kLayers[] = {{1, "Diffuse layer"},   {2, "Layer group"},   {4, "Metallic layer"}, {8, "Sheen layer"},
                   {16, "Specular layer"}, {1, "Diffuse layer"}, {1, "Diffuse layer"}};
    Int32 count = 0;
    for (const auto& [kind, name] : kLayers) {
        answerPopup(kMenu + kind);
        press(group, 2061);
        BaseList2D* layer = getPrmLink(group, 2050 + count);
        ASSERT_TRUE(layer) << count;
        EXPECT_EQ(layer->GetName(), name);
        EXPECT_EQ(getPrmInt(layer, 1191, 0), kind);
        EXPECT_EQ(labelOf(group, 2050 + count), "Layer" + String::IntToString(count));
        ++count;
    }
    answerPopup(kMenu + 1);
    press(group, 2061); // seven are the most
    EXPECT_EQ(getPrmInt(group, 1192, 0), 7);
    press(group, 2062);
    EXPECT_EQ(getPrmInt(group, 1192, 0), 6);
    EXPECT_EQ(getPrmLink(group, 2056), nullptr);
}

TEST_F(Buttons, StackTextures) {
    BaseList2D* stack = make(pluginId::CompositeTexture);
    for (Int32 layer = 1; layer <= 3; ++layer) {
        press(stack, 3004);
        BaseList2D* added = getPrmLink(stack, 1999 + layer);
        ASSERT_TRUE(added) << layer;
        EXPECT_EQ(added->GetType(), pluginId::CompositeTextureLayer);
        EXPECT_EQ(added->GetName(), "Layer" + String::IntToString(layer));
        EXPECT_EQ(getPrmInt(stack, 1900, 0), layer);
    }
    AttributeView view({stack});
    std::vector<Int32> groups;
    for (const DescriptionElement* element : view.describe().GetMembers(3000)) groups.push_back(element->id.GetId());
    EXPECT_EQ(groups, (std::vector<Int32>{3001, 4002, 4001, 4000})); // the last lies on top

    for (Int32 i = 0; i < 3; ++i) press(stack, 3005);
    EXPECT_EQ(getPrmInt(stack, 1900, 0), 1); // one layer stays
    EXPECT_EQ(getPrmLink(stack, 2001), nullptr);
    EXPECT_TRUE(getPrmLink(stack, 2000));
}

TEST_F(Buttons, GiveAGradientItsInput) {
    BaseList2D* gradient = make(pluginId::GradientTexture);
    BaseList2D* before = link(gradient, 1130);
    press(gradient, 3002);
    BaseList2D* wave = getPrmLink(gradient, 1130);
    ASSERT_TRUE(wave && wave != before);
    EXPECT_EQ(getPrmInt(wave, 1261, 0), 2);
    EXPECT_EQ(getPrmFloat(getPrmLink(wave, 1262), 1267, 0), 90);
    EXPECT_EQ(getPrmInt(getPrmLink(wave, 1263), 1360, 0), 4);
    press(gradient, 3001);
    wave = getPrmLink(gradient, 1130);
    EXPECT_EQ(getPrmFloat(getPrmLink(wave, 1262), 1267, 1), 0);
    EXPECT_EQ(getPrmLink(wave, 1263), nullptr);
}

// ---- Edits

TEST_F(Buttons, KeepAScaleInProportion) {
    BaseList2D* transform = make(pluginId::Transform);
    AttributeView view({transform});
    view.edit(DescID(1275), false);
    view.edit(DescID(1270), 4.0);
    view.edit(DescID(1271), 2.0);
    view.edit(DescID(1269), 8.0);
    EXPECT_EQ(getPrmFloat(transform, 1276, 0), 2);
    EXPECT_EQ(getPrmFloat(transform, 1277, 0), 4);

    view.edit(DescID(1275), true);
    view.edit(DescID(1271), 3.0);
    EXPECT_EQ(getPrmFloat(transform, 1269, 0), 12);
    EXPECT_EQ(getPrmFloat(transform, 1270, 0), 6);
}

TEST_F(Buttons, KeepStepLengthsEqual) {
    const struct {
        Int32 type, step, shadowStep, lock;
    } kMedia[] = {{pluginId::RandomWalkMedium, 2356, 2357, 2358}, {pluginId::VolumeMedium, 2329, 2330, 2331}};
    for (const auto& each : kMedia) {
        BaseList2D* medium = make(each.type);
        AttributeView view({medium});
        view.edit(DescID(each.step), 2.0);
        EXPECT_EQ(getPrmFloat(medium, each.shadowStep, 0), 2);
        view.edit(DescID(each.shadowStep), 3.0);
        EXPECT_EQ(getPrmFloat(medium, each.step, 0), 3);
        view.edit(DescID(each.lock), false);
        view.edit(DescID(each.step), 5.0);
        EXPECT_EQ(getPrmFloat(medium, each.shadowStep, 0), 3);
    }
}

TEST_F(Buttons, KeepGlassBright) {
    BaseList2D* material = make(pluginId::LumoraMaterial);
    AttributeView view({material});
    view.edit(DescID(2532), 0.5);
    view.edit(DescID(2509), 2513);
    view.describe();
    EXPECT_EQ(getPrmVector(material, 2554, {}), Vector(1));
    EXPECT_EQ(getPrmFloat(material, 2527, 0), 1);
    EXPECT_EQ(getPrmFloat(material, 2532, 1), 0);

    view.edit(DescID(2532), 0.5);
    view.edit(DescID(2509), 2511);
    view.describe();
    view.edit(DescID(2509), 2513);
    view.describe();
    EXPECT_EQ(getPrmFloat(material, 2532, 0), 0.5); // its transmission is not black any more
}

} // namespace
