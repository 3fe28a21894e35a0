// Which parameters the attribute view shows of a node, and under which names.
#include "catalogues/nodes/node.h"
#include "catalogues/pluginIds.h"
#include "tests/plugins/nodeTest.h"

#include <set>

namespace {

class Descriptions : public NodeTest {};

// Every class, with every choice of its type.
TEST_F(Descriptions, HaveAPlaceForEachElement) {
    for (const nodes::Node* table : nodes::all()) {
        BaseList2D* node = make(table->host);
        ASSERT_TRUE(node) << table->className;
        const auto selector = std::ranges::find(table->rows, nodes::Kind::selector, &nodes::Row::kind);
        std::vector<Int32> kinds{-1};
        if (selector != table->rows.end())
            for (const nodes::Choice& choice : selector->choices) kinds.push_back(choice.id);
        for (const Int32 kind : kinds) {
            if (selector != table->rows.end()) node->SetParameter(DescID(selector->value), kind);
            AttributeView view({node});
            const Description& description = view.describe();
            std::set<Int32> groups{0}, single;
            for (const DescriptionElement& element : description.GetElements())
                if (element.id[0].dtype == dataType::typeGroup) groups.insert(element.id.GetId());
            for (const DescriptionElement& element : description.GetElements()) {
                const Int32 id = element.id.GetId();
                EXPECT_TRUE(groups.contains(element.parent.GetId())) << table->className << " " << kind << ": " << id;
                const Bool again = id == 0 || element.id[0].dtype == dataType::typeButton;
                EXPECT_TRUE(again || single.insert(id).second) << table->className << " " << kind << ": " << id;
            }
        }
    }
}

TEST_F(Descriptions, SayWhatParametersDo) {
    const auto help = [](Int32 type, Int32 parameter) {
        const AutoFree<BaseList2D> node(BaseList2D::Alloc(type));
        AttributeView view({node.get()});
        for (const DescriptionElement& element : view.describe().GetElements())
            if (element.id.GetId() == parameter) return element.settings.GetString(buttonSetting::toolTip).ToUtf8();
        return std::string("no such parameter");
    };
    EXPECT_TRUE(help(pluginId::LumoraMaterial, 2532).starts_with("Blurs the reflections"));
    EXPECT_EQ(help(pluginId::ScatterObject, 10019), "Deals the places out anew.");
}

struct Shown {
    Int32 type;
    std::vector<std::pair<Int32, Int32>> values;
    std::vector<Int32> linked; // parameters that hold a shader
    std::vector<Int32> shown, hidden;
};

// clang-format off
const Shown kShown[] = {
    // One of a value and its link.
    {pluginId::RidgedFractal, {}, {}, {1219, 1226, 1220, 1221, 1212, 1224, 1225}, {1210, 1211, 1214, 1218, 1222}},
    {pluginId::RidgedFractal, {}, {1210, 1218}, {1210, 1218}, {1219, 1226, 1229, 1224}},
    {pluginId::MixTexture, {}, {}, {1133, 1134, 1131, 1132}, {1130}},
    {pluginId::MixTexture, {}, {1130}, {1130, 1131, 1132}, {1133, 1134, 1135}},
    {pluginId::ColorKey, {}, {1502}, {1502, 1503, 1505}, {1501, 1504, 1506}},
    {pluginId::DirtTexture, {}, {}, {1254, 1246, 1255}, {1245}},
    {pluginId::DirtTexture, {}, {1245}, {1245}, {1254}},
    {pluginId::RandomWalkMedium, {}, {}, {2352, 2360, 2354, 2361, 2356}, {2351, 2353, 2357}},
    {pluginId::RandomWalkMedium, {{2358, 0}}, {2351}, {2351, 2354, 2357}, {2352, 2360}},
    {pluginId::StandardVolume, {}, {2038}, {2020, 2038, 2043}, {2021, 2037, 2044}},

    // By the settings beside them.
    {pluginId::ScatteringMedium, {}, {}, {2027, 2029}, {2028}},
    {pluginId::ScatteringMedium, {{2029, 0}}, {}, {2027, 2028, 2029}, {}},
    {pluginId::C4DNoiseTexture, {}, {}, {2006, 2007, 2016}, {2008}},
    {pluginId::C4DNoiseTexture, {}, {2008}, {2008}, {2006, 2007, 2016}},
    {pluginId::Transform, {{1264, 1}}, {}, {1279, 1265}, {1280, 1281}},
    {pluginId::Transform, {{1264, 2}}, {}, {1280}, {1279, 1281}},
    {pluginId::TextureProjection, {{1360, 12}}, {}, {988}, {1925, 1926, 1364, 1922, 1938}},
    {pluginId::TextureProjection, {{1360, 1}}, {1365}, {1365}, {1928}},
    {pluginId::TriplanarTexture, {{1139, 1}}, {}, {}, {1140}},
    {pluginId::TriplanarTexture, {{1139, 0}}, {}, {1140}, {}},
    {pluginId::LumoraDisplacement, {{2049, 0}}, {}, {2057, 2058, 2055, 2051}, {2059, 2060, 2061, 2062, 2053}},
    {pluginId::LumoraDisplacement, {{2049, 1}}, {}, {2059, 2060, 2061, 2062}, {2057, 2058, 2055, 2051, 2053}},
    {pluginId::FieldTexture, {{1200, 0}}, {}, {1201, 1202, 1207, 1204}, {1203, 1205, 1206, 1208, 1209}},
    {pluginId::FieldTexture, {{1200, 1}}, {}, {1206, 1204}, {1201, 1202, 1203, 1205, 1207, 1208, 1209}},
    {pluginId::FieldTexture, {{1200, 2}}, {}, {1206, 1208, 1209, 1204}, {1201, 1202, 1203, 1205, 1207}},
    {pluginId::FieldTexture, {{1200, 3}}, {}, {1203, 1205, 1204}, {1201, 1202, 1206, 1207, 1208, 1209}},
    {pluginId::FieldTexture, {{1200, 7}}, {}, {1201, 1202, 1207, 1204}, {1203, 1205, 1206, 1208, 1209}},
    {pluginId::ImageTexture, {{2004, 1}}, {}, {2004}, {2003, 2006, 2007}},
    {pluginId::ImageTexture, {{2004, 2}}, {}, {2003, 2006, 2007}, {}},
    {pluginId::ImageTexture, {{1118, 1000}}, {}, {1142}, {}},
    {pluginId::ImageTiles, {}, {}, {1123, 1108, 1119, 1128, 1129}, {1145, 2003, 2006, 2007}},
    {pluginId::ImageTiles, {{1123, 1000}, {2004, 2}}, {}, {1145, 2003, 2006, 2007}, {}},

    // As many inputs as there are knots or layers.
    {pluginId::GradientTexture, {}, {}, {1131, 1301}, {3004, 1141}},
    {pluginId::GradientTexture, {{1138, 1}}, {}, {3004, 1141, 1142}, {1143}},
    {pluginId::ToonRampTexture, {}, {}, {1131, 1301}, {}},
    {pluginId::DisplacementMixer, {}, {}, {3100, 3101}, {3102, 2200, 2300}},
    {pluginId::DisplacementMixer, {{2000, 3}}, {2200, 2202, 2102}, {2200, 2300, 3101, 2202, 2102}, {3100, 2302}},
    {pluginId::DisplacementMixer, {{2000, 0}}, {}, {2999}, {3100}},

    // Many textures in one class.
    {pluginId::CustomTexture, {{1200, 0}}, {}, {1200, 1201, 2012}, {1202, 1206, 2009, 2013}},
    {pluginId::CustomTexture, {{1200, 5}}, {}, {1206, 1221, 1207}, {1201}},
    {pluginId::CustomTexture, {{1200, 8}}, {}, {1225, 1226, 1227, 1230, 1254}, {1246, 1247}},
    {pluginId::CustomTexture, {{1200, 8}}, {1246}, {1246, 1227}, {1226}},
    {pluginId::CustomTexture, {{1200, 14}}, {}, {1250, 1209, 1210, 1243, 2009, 2013}, {1201}},
    {pluginId::CustomTexture, {{1200, 16}}, {}, {1200, 2012}, {1201, 1206, 1208, 1209, 1210}},
    {pluginId::CustomPattern, {{1200, 1}}, {}, {1200, 1202, 1203, 1351}, {1205, 1206, 1230}},
    {pluginId::CustomPattern, {{1200, 9}}, {1272}, {1234, 1272, 1236}, {1271, 1235, 1273}},
    {pluginId::CustomPattern, {{1200, 6}}, {1219}, {1218, 1222}, {1219}},

    {pluginId::CustomValue, {{1200, 0}}, {}, {1200, 1222, 1223, 1224, 2012}, {22, 1258}},
    {pluginId::CustomValue, {{1200, 14}}, {}, {22, 23, 24}, {1222}},
    {pluginId::CustomValue, {{1200, 15}}, {}, {1200, 2012}, {1222, 22}},

    // Objects by their type.
    {pluginId::VolumeObject, {{10031, 1}}, {}, {10000, 10001}, {10003, 10017}},
    {pluginId::VolumeObject, {{10031, 2}}, {}, {10003, 10017}, {10000, 10001}},
    {pluginId::VolumeObject, {{10031, 3}}, {}, {10000, 10001, 10003, 10017}, {}},
    {pluginId::GeodexObject, {{1914, 299}}, {}, {4109, 4106, 4101, 4103, 4104, 4105}, {4100, 4102, 4107, 4116, 4122}},

    // Materials by their type.
    {pluginId::LumoraMaterial, {{2509, 2510}}, {}, {2563, 2565, 2569, 2570, 2571, 2574, 2575, 2576, 2578},
     {2564, 2566, 2597, 2567, 2604, 2614, 2573, 2644, 2661}},
    {pluginId::LumoraMaterial, {{2509, 99}}, {}, {2563, 2565, 2569, 2574, 2576}, {2564, 2566, 2661}}, // as sent
    {pluginId::LumoraMaterial, {{2509, 2515}}, {}, {2661, 2679, 2680}, {2585, 2593, 2594}},
    {pluginId::LumoraMaterial, {{2509, 2515}}, {2593}, {2593, 2680}, {2679, 2594}},
    {pluginId::LumoraMaterial, {{2509, 2516}}, {2580}, {2614, 2626, 2627, 2580}, {2678}},
    {pluginId::StandardSurface, {}, {}, {1203, 2515, 2543, 2555, 2589, 2557, 2724}, {2516}},
    {pluginId::StandardSurface, {{2617, 0}}, {2518}, {2515, 2518}, {2517, 2557, 2569}},
    {pluginId::HairMaterial, {}, {}, {2629, 2601, 2618, 2662, 2658}, {2603, 2600, 2613, 2628}},
    {pluginId::HairMaterial, {{2606, 1}}, {2602}, {2602, 2605}, {2601, 2603, 2638}},
    {pluginId::LumoraMixMaterial, {}, {}, {1275, 1277, 1290, 1271, 1272, 1291}, {1270, 1276}},
    {pluginId::LumoraMixMaterial, {}, {1270, 1276}, {1270, 1276}, {1277, 1290, 1291}},
    {pluginId::LumoraBlendMaterial, {}, {}, {1203, 1200, 1422, 1423, 2360}, {1424, 1204, 1300, 1341}},
    {pluginId::LumoraBlendMaterial, {{1200, 12}}, {1300, 1311, 1362}, {1300, 1341, 2348, 1311, 1362}, {1422, 1363, 2359}},
    {pluginId::LumoraLayeredMaterial, {{1200, 1}}, {}, {1280, 1422}, {1281, 1423, 1204}},
    {pluginId::ShadowCatcherMaterial, {}, {}, {1200, 1202, 1203}, {}},
    {pluginId::ClippingMaterial, {}, {}, {1200, 1201, 1202, 1203, 1204, 1205}, {}},
    {pluginId::InstanceColor, {}, {}, {1108, 1122, 1109}, {1116, 1118, 1101}},
    {pluginId::InstanceColor, {{1115, 1}}, {}, {1116, 1118, 1119}, {1108, 1117}},
    {pluginId::InstanceColor, {{1115, 1}, {1118, 1}}, {}, {1116, 1117}, {1108, 1119, 1120}},
    {pluginId::CustomNode, {}, {}, {1111, 1114, 1123}, {}},
    {pluginId::LumoraSubMaterial, {}, {},
     {1203, 1471, 1472, 1478, 1477, 1480, 1474, 1483, 1481, 1482, 1485, 2349, 1405},
     {2355, 2353, 2356, 1434, 1473, 1475, 2350}},
    {pluginId::LumoraSubMaterial, {{1400, 1}}, {}, {2311, 2341, 2333, 2335}, {2315, 2317, 2327, 2344, 1485, 1434}},
    {pluginId::LumoraSubMaterial, {{1400, 4}}, {}, {2325, 2341, 1476, 2340}, {2311, 2339, 2345, 1435}},
    {pluginId::LumoraSubMaterial, {{1400, 8}}, {}, {2317, 1427, 1457}, {1453, 1456, 1467, 1431}},
    {pluginId::LumoraSubMaterial, {{1400, 8}, {1473, 0}, {1457, 2}}, {}, {1453, 1456}, {2317}},
    {pluginId::LumoraSubMaterial, {{1400, 16}}, {}, {2350, 1546, 1547}, {1405, 2344, 1431, 1434, 1435, 1460}},
    {pluginId::LumoraSubMaterial, {{1400, 32}}, {1408, 1411, 1466},
     {1408, 2323, 1411, 1467, 1466, 2329}, {1520, 1426}},
    {pluginId::LumoraSubMaterial, {{1474, 0}}, {1408}, {1408}, {2323}},
    {pluginId::LumoraSubMaterial, {{1400, 3}}, {}, {2311, 2341, 2333, 2335}, {2315, 2317, 2327, 2344, 1485, 1434}},
    {pluginId::MaterialLayer, {}, {}, {1191, 2059, 2061, 2062}, {2002, 2337}},
    {pluginId::MaterialLayer, {{1191, 1}}, {}, {1437, 1515, 2002, 1524, 1439, 1523, 1527, 1443}, {1406, 1430, 1432}},
    {pluginId::MaterialLayer, {{1191, 4}}, {1408}, {1438, 1408, 1430, 1457, 1456, 1449, 1509}, {1439, 1426, 1415}},
    {pluginId::MaterialLayer, {{1191, 16}}, {1413, 1466}, {1505, 1426, 1466, 1432, 1413}, {1534, 1443, 1457}},
    {pluginId::MaterialLayer, {{1191, 3}}, {}, {1437, 1515, 2002, 1524, 1439, 1523, 1527, 1443}, {1406, 1430, 1432}},
};
// clang-format on

TEST_F(Descriptions, FollowTheNode) {
    for (const Shown& each : kShown) {
        BaseList2D* node = make(each.type);
        ASSERT_TRUE(node) << each.type;
        for (const auto& [id, value] : each.values) node->SetParameter(DescID(id), value);
        for (const Int32 id : each.linked) link(node, id);
        const auto line = &each - kShown;
        for (const Int32 id : each.shown) EXPECT_TRUE(shows(node, id)) << each.type << " case " << line << ": " << id;
        for (const Int32 id : each.hidden) EXPECT_FALSE(shows(node, id)) << each.type << " case " << line << ": " << id;
    }
}

// Classes that add all their elements in code have a resource too, or the host shows nothing of them.
TEST_F(Descriptions, AreThereForEveryClass) {
    for (const Int32 type : {Int32(pluginId::OslTexture), Int32(pluginId::CustomNode),
                             Int32(pluginId::LumoraBlendMaterial), Int32(pluginId::LumoraLayeredMaterial)}) {
        Description* description = Description::Alloc();
        EXPECT_TRUE(description->LoadDescription(type)) << type;
        Description::Free(description);
    }
}

TEST_F(Descriptions, NameElementsByType) {
    const struct {
        Int32 type, selector, kind, element;
        const char* label;
        Int32 key = descKey::name;
    } kLabels[] = {
        {pluginId::CustomPattern, 1200, 0, 1205, "Ring radius"},
        {pluginId::CustomPattern, 1200, 4, 1205, "Radius"},
        {pluginId::CustomTexture, 1200, 5, 1206, "Capture texture"},
        {pluginId::CustomTexture, 1200, 12, 1206, "Input texture"},
        {pluginId::CustomTexture, 1200, 15, 1213, "Normalization range.min"},
        {pluginId::TextureProjection, 1360, 4, 1926, "Sphere"},
        {pluginId::LumoraSubMaterial, 1400, 32, 2311, "Albedo"},
        {pluginId::LumoraSubMaterial, 1400, 8, 1473, "Specular map"},
        {pluginId::LumoraSubMaterial, 1400, 32, 1473, "Metallic"},
        {pluginId::LumoraSubMaterial, 1400, 32, 1426, "Dielectric IOR"},
        {pluginId::LumoraSubMaterial, 1400, 8, 1473, "Enabled", descKey::shortName},
        {pluginId::LumoraSubMaterial, 1400, 32, 1473, "Shown", descKey::shortName}, // it only folds the group
        {pluginId::LumoraMaterial, 2509, 2516, 2642, "Albedo", descKey::shortName},
        {pluginId::LumoraMaterial, 2509, 2516, 2551, "Dielectric IOR", descKey::shortName},
        {pluginId::LumoraMaterial, 2509, 2516, 2563, "Enabled", descKey::shortName},
        {pluginId::LumoraBlendMaterial, 2301, 1, 2301, "Enabled", descKey::shortName},
        {pluginId::GradientTexture, 1138, 1, 1138, "Enabled", descKey::shortName},
        {pluginId::LumoraCameraTag, 1423, 1, 1423, "Enabled", descKey::shortName},
        {pluginId::LumoraCameraTag, 1520, 1, 1520, "Enabled", descKey::shortName},
        {pluginId::LumoraMaterial, 2509, 2516, 2518, "Value", descKey::shortName},
        {pluginId::LumoraMaterial, 2509, 2516, 2517, "Texture", descKey::shortName},
        {pluginId::LumoraMaterial, 2509, 2516, 2616, "Roughness", descKey::shortName}, // of the coating layer
    };
    for (const auto& each : kLabels) {
        BaseList2D* node = make(each.type);
        node->SetParameter(DescID(each.selector), each.kind);
        EXPECT_EQ(labelOf(node, each.element, each.key), each.label) << each.type << ": " << each.kind;
    }
}

// Also of what a new node does not hold.
TEST_F(Descriptions, ShowTheValuesThatTheEngineGets) {
    EXPECT_EQ(AttributeView({make(pluginId::TextureProjection)}).read(DescID(1388)).GetInt32(), 1);
    EXPECT_EQ(AttributeView({make(pluginId::StandardSurface)}).read(DescID(2591)).GetFloat(), 1);
    BaseList2D* emission = make(pluginId::TextureEmission);
    EXPECT_TRUE(AttributeView({emission}).read(DescID(2179)).GetBool());
    AttributeView({emission}).edit(DescID(2179), false);
    EXPECT_FALSE(AttributeView({emission}).read(DescID(2179)).GetBool());
}

TEST_F(Descriptions, GiveNumbersTheirRange) {
    constexpr Float kAny = 3.40282e38;
    const struct {
        Int32 type, element;
        const char* label;
        Float minimum, maximum, step, from, to; // the slider's span
        Int32 gui = pluginId::LumoraFloatSlider;
        Bool logarithmic = false;
    } kNumbers[] = {
        {pluginId::ImageAdjustment, 1502, "Strength", 0.1, 10, 0.01, 0.1, 10, pluginId::LumoraFloatSlider, true},
        {pluginId::ImageAdjustment, 1506, "Hue range width", 0, 360, 0.001, -100, 100},
        {pluginId::ImageAdjustment, 1517, "Pivot", -kAny, kAny, 0.001, -10, 10},
        {pluginId::ImageAdjustment, 1533, "Midtone Luminance", 0, 1, 0.001, -100, 100},
        {pluginId::JitteredColorCorrection, 9, "Gamma range X", 0.01, 100, 0.001, 0.01, 100, customGui::number},
        {pluginId::JitteredColorCorrection, 14, "Gain range Y", 0, kAny, 0.001, 0, 100, customGui::number},
        {pluginId::ColorKey, 1508, "High cutoff", -kAny, kAny, 0.001, -kAny, kAny, customGui::number},
        {pluginId::DirtTexture, 1242, "Radius", 0.00001, 100000, 0.01, 0.00001, 1000, pluginId::LumoraFloatSlider,
         true},
        {pluginId::CurvatureTexture, 1245, "Radius map", -1e24, 1e24, 0.001, 0, 1},
        {pluginId::ColorCorrectionTexture, 1055, "Gamma", -kAny, kAny, 0.01, 0, 10}, // no range of its own
        {pluginId::TextureEmission, 2171, "Power", -kAny, kAny, 0.01, 0, 1000},
    };
    for (const auto& each : kNumbers) {
        SCOPED_TRACE(each.label);
        const BaseContainer settings = settingsOf(make(each.type), each.element);
        EXPECT_EQ(settings.GetString(descKey::name), each.label);
        EXPECT_EQ(settings.GetInt32(descKey::customGui), each.gui);
        EXPECT_EQ(settings.GetFloat(descKey::logarithmic) != 0, each.logarithmic);
        const std::pair<Int32, Float> numbers[] = {{descKey::minimum, each.minimum},
                                                   {descKey::maximum, each.maximum},
                                                   {descKey::step, each.step},
                                                   {descKey::sliderMinimum, each.from},
                                                   {descKey::sliderMaximum, each.to}};
        for (const auto& [key, number] : numbers)
            EXPECT_NEAR(settings.GetFloat(key), number, std::abs(number) * 1e-5) << key;
    }
}

TEST_F(Descriptions, OfferTheChoicesOfTheType) {
    const struct {
        Int32 type, selector, kind, element;
        std::vector<Int32> choices;
    } kLists[] = {
        {pluginId::CurvatureTexture, 1241, 3, 1241, {3, 1, 2}},
        {pluginId::CustomTexture, 1200, 0, 1200, {5, 0, 1, 2, 17, 6, 7, 9, 10, 12, 8, 13, 15, 16, 3, 4, 14, 11, 18}},
        {pluginId::CustomTexture, 1200, 9, 1208, {0, 2, 1, 3}},
        {pluginId::CustomTexture, 1200, 10, 1208, {0, 1, 2}},
        {pluginId::MaterialLayer, 1191, 1, 2002, {0, 1}},
        {pluginId::MaterialLayer, 1191, 4, 2002, {0, 1, 2, 3, 6, 7}},
        {pluginId::MaterialLayer, 1191, 16, 2002, {0, 1, 2, 6, 7}},
        {pluginId::LumoraSubMaterial, 1400, 2, 1405, {0, 1, 2, 6, 7, 3}},
        {pluginId::LumoraSubMaterial, 1400, 32, 1405, {0, 1, 2, 6, 7}},
    };
    for (const auto& each : kLists) {
        BaseList2D* node = make(each.type);
        node->SetParameter(DescID(each.selector), each.kind);
        EXPECT_EQ(choicesOf(node, each.element), each.choices) << each.type << ": " << each.kind;
    }
}

TEST_F(Descriptions, LinksOfMediaAndLayersTakeNothingElse) {
    const struct {
        Int32 type, link, accepted;
    } kLinks[] = {
        {pluginId::LumoraMaterial, 2630, pluginId::MaterialLayer},
        {pluginId::HairMaterial, 2613, pluginId::MaterialLayer},
        {pluginId::LumoraSubMaterial, 1412, pluginId::ScatteringMedium},
    };
    for (const auto& each : kLinks) {
        BaseList2D* node = make(each.type);
        if (each.type == pluginId::LumoraSubMaterial) node->SetParameter(DescID(1400), 32);
        link(node, each.link, each.accepted);
        const BaseContainer accepted = settingsOf(node, each.link).GetContainer(descKey::accept);
        EXPECT_TRUE(accepted.Has(each.accepted)) << each.type;
        EXPECT_FALSE(accepted.Has(pluginId::FloatTexture)) << each.type;
    }
}

} // namespace
