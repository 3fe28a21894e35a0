// The tags of lights, skies and objects as the user meets them.
#include "catalogues/pluginIds.h"
#include "core/messages.h"
#include "core/updates.h"
#include "tests/plugins/tagTest.h"

#include <numbers>

namespace {

class Tags : public TagTest {
protected:
    struct Look {
        std::vector<std::pair<Int32, Int32>> settings;
        std::vector<Int32> shown, hidden;
    };
    void expect(const std::vector<Look>& looks) {
        for (const Look& look : looks) {
            for (const auto& [id, value] : look.settings) set(id, value);
            for (const Int32 id : look.shown) EXPECT_TRUE(isShown(id)) << id;
            for (const Int32 id : look.hidden) EXPECT_FALSE(isShown(id)) << id;
        }
    }
    BaseList2D* linked(Int32 id) const { return getPrmLink(tag, id); }
    Int32 countShaders() const {
        Int32 count = 0;
        for (const BaseShader* shader = tag->GetFirstShader(); shader; shader = shader->GetNext()) ++count;
        return count;
    }
};

} // namespace

TEST_F(Tags, OfLightsFitTheLight) {
    put(objectType::light, pluginId::LumoraLightTag);
    const auto become = [&](Int32 type, Int32 shape) {
        object->SetParameter(lightParam::type, type);
        object->SetParameter(lightParam::areaShape, shape);
    };
    become(lightType::area, lightShape::rectangle);
    expect({{{}, {1151, 1152, 1153, 1154, 1155, 1183, 1163}, {1199, 1200, 1176, 1173}},
            {{{1159, 1}, {1160, 1}}, {1151, 1154}, {1152, 1153, 1155}}});
    become(lightType::area, lightShape::cube);
    expect({{{}, {1151}, {1183}}});
    become(lightType::spot, 0);
    expect({{{{1159, 0}}, {1176, 1178, 1151}, {1152, 1154, 1199}}});
    become(lightType::omni, 0);
    expect({{{}, {1173, 1174}, {1176, 1178, 1151}}});
}

TEST_F(Tags, OfLightsOfferPresetsAndHelp) {
    put(objectType::light, pluginId::LumoraLightTag);
    set(1151, 3.0);
    press(1191);
    press(1191);
    EXPECT_EQ(get(1151).GetFloat(), 100);
    EXPECT_EQ(getPrmFloat(linked(1155), 1080, 0), 0.025);
    EXPECT_EQ(getPrmFloat(linked(1154), 1080, 0), 1);
    EXPECT_EQ(countShaders(), 2);
    press(1192);
    EXPECT_EQ(linked(1154)->GetType(), pluginId::ImageTexture);

    object->SetParameter(lightParam::type, lightType::area);
    posted.clear();
    press(1194);
    press(1195);
    EXPECT_EQ(posted, (std::vector<Posted>{{privateMessage::helpById, pluginId::LumoraLightTag},
                                           {privateMessage::showGraph, UInt64(tag)}}));
}

TEST_F(Tags, OfLightsKnowTheWayTheyLook) {
    put(objectType::light, pluginId::LumoraLightTag);
    BaseObject* parent = BaseObject::Alloc(objectType::null);
    document->InsertObject(parent);
    document->InsertObject(object, parent);
    parent->SetRelRot({0, std::numbers::pi / 6, 0});
    evaluate();
    const Vector angles = get(1156).GetVector();
    EXPECT_NEAR(angles.x, -120, 1e-6);
    EXPECT_NEAR(angles.y, 0, 1e-6);
    const Int32 changes = object->GetDirty(dirty::dirtyData);
    evaluate();
    EXPECT_EQ(object->GetDirty(dirty::dirtyData), changes);
}

TEST_F(Tags, OfSunsAndSkiesFitTheirPlace) {
    put(objectType::light, pluginId::LumoraDayLightTag);
    expect({{{}, {1233, 988, 1234, 1240}, {1250, 1253, 1267, 1269}},
            {{{1233, 2}}, {1233}, {988}},
            {{{1249, 1}, {1245, 1}}, {1250, 1251, 1252, 1253, 1267, 1269}, {1233, 1234, 1235, 1237, 1268}}});
    press(1264);
    EXPECT_EQ(posted, (std::vector<Posted>{{privateMessage::helpById, pluginId::LumoraDayLightTag + 1}}));
    press(1266);
    press(1266);
    EXPECT_EQ(countShaders(), 1);
    EXPECT_EQ(get(1241).GetFloat(), 1e6);
    EXPECT_EQ(getPrmFloat(linked(1240), 2024, 0), 0.000827);
    EXPECT_EQ(getPrmVector(getPrmLink(linked(1240), 2021), 1200, {}), Vector(1));

    put(objectType::sky, pluginId::LumoraEnvironmentTag);
    expect({{{}, {1150, 1165, 1163}, {1164}}, {{{1162, 1}}, {1164, 1159}, {1165}}, {{{1162, 2}}, {1164, 1165}, {}}});
    press(1167);
    press(1167);
    EXPECT_EQ(countShaders(), 1);
    EXPECT_EQ(getPrmVector(linked(1150), 1200, {}), Vector(0.9));
    press(1168);
    const BaseList2D* image = linked(1150);
    ASSERT_EQ(image->GetType(), pluginId::ImageTexture);
    EXPECT_EQ(getPrmInt(getPrmLink(image, 1111), 1361, -1), 0);
    press(1168);
    EXPECT_EQ(linked(1150), image);
    press(1171);
    EXPECT_EQ(getPrmFloat(linked(1157), 2024, 0), 0.05);
}

TEST_F(Tags, OfObjectsFitTheObject) {
    put(objectType::cube, pluginId::LumoraObjectTag);
    EXPECT_EQ(tag->GetName(), String("Lumora ObjectTag"));
    expect({{{}, {1281, 1282, 1343, 1290}, {1349, 1351, 1313, 1356, 1357}},
            {{{1285, 3}, {1326, 1327}, {1342, 1}}, {1356, 1321, 1357, 1338}, {1290}}});

    put(objectType::emitter, pluginId::LumoraObjectTag);
    expect({{{{1295, 2}}, {1349, 1351, 1352}, {1350, 1344, 1353, 1302}}, {{{1295, 1}}, {1350, 1302}, {1351, 1344}}});
    press(1358);
    press(1358);
    EXPECT_EQ(countShaders(), 1);
    EXPECT_EQ(linked(1313)->GetType(), pluginId::VolumeMedium);
    EXPECT_EQ(getPrmFloat(linked(1313), 2322, 0), 100);
    expect({{{}, {1313}, {1352}}});
    EXPECT_FALSE(settingsOf(tag, 1313).Has(descKey::accept)) << "volumes have other media than materials";
    press(1359);
    EXPECT_EQ(linked(1313)->GetType(), pluginId::StandardVolume);
    EXPECT_EQ(getPrmFloat(linked(1313), 2020, 0), 1000);
    document->DoUndo();
    EXPECT_EQ(linked(1313)->GetType(), pluginId::VolumeMedium);
}

TEST_F(Tags, OfFluidsBringAMedium) {
    object = BaseObject::Alloc(objectType::turbulenceFd);
    if (!object) GTEST_SKIP() << "no such object here";
    document->InsertObject(object);
    object->SetParameter(1162, 1185);
    object->SetParameter(1219, 3.0);
    tag = BaseTag::Alloc(pluginId::LumoraObjectTag);
    object->InsertTag(tag);
    EXPECT_TRUE(isShown(1349));
    EXPECT_EQ(get(1295).GetInt32(), 2);
    EXPECT_EQ(get(1300).GetFloat(), 3);
    EXPECT_EQ(get(1299).GetFloat(), 10);
    ASSERT_EQ(linked(1313)->GetType(), pluginId::VolumeMedium);
    EXPECT_EQ(getPrmVector(getPrmLink(linked(1313), 2320), 1200, {}), Vector(0.2));
    EXPECT_EQ(getPrmLink(linked(1313), 2327), nullptr);
}
