// Which rows a box has follows what its node is set to.
#include "nodeEditor/host/boxRowMaker.h"

#include "tests/support/host.h"

namespace {

struct RowsCase {
    const char* name;
    Int32 type;
    std::vector<std::pair<Int32, Int32>> values;
    std::string rows; // those that are available: label, link and parameter
};

// clang-format off
const RowsCase kCases[] = {
    {"projectionByColor", 1031460, {{1360, 9}}, "Texture 1390"},
    {"projectionFree", 1031460, {{1360, 10}}, "Rotation 1918, Scale 1919, Translation 1920"},
    {"projectionPlain", 1031460, {{1360, 1}}, ""},
    {"triplanar", 1038882, {{1139, 0}}, "X+ 1131, X- 1132, Y+ 1133, Y- 1134, Z+ 1135, Z- 1136, Transform 1137"},
    {"triplanarSingle", 1038882, {{1139, 1}}, "X+ 1131, Transform 1137"},
    {"videoPost", 1029525, {{3700, 2}, {1800, 1}}, "Render AOV1 3740, Render AOV2 3741, Composite AOV1 3600"},
    {"displacementMixer", 1053031, {{2000, 2}}, "Displacement1 2200, Blend weight1 2100/2300, Displacement2 2201, Blend weight2 2101/2301"},
    {"compositeTexture", 1056192, {{1900, 3}}, "Layer3 2002, Layer2 2001, Layer1 2000"},
    {"aovGroup", 1056125, {{1900, 2}, {1800, 2}}, "Type /1900, Input1 1904, Input2 1905"},
    {"aovOutput", 1056125, {{1900, 3}, {1800, 2}}, "Type /1900, Layer2 1905, Layer1 1904"},
    {"aovLayer", 1056125, {{1900, 7}}, "Type /1900, Input 1821, Mask 1822"},
    {"aovInput", 1056125, {{1900, 8}}, "Type /1900, Input 1830"},
    {"renderAov", 1057006, {{995, 199}}, "Texture 1812, Alpha 1816"},
    {"renderAovOther", 1057006, {{995, 1}}, ""},
    {"customValue", 1057005, {{1200, 0}}, "Value /1201"},
    {"customColor", 1057005, {{1200, 1}}, "R /1203, G /1204, B /1205"},
    {"customCapture", 1057005, {{1200, 5}}, "Capture texture 1206, Override texture 1207"},
    {"customBinary", 1057005, {{1200, 6}}, "Argument A 1206, Argument B 1207"},
    {"customUnary", 1057005, {{1200, 7}}, "Argument 1206"},
    {"customRange", 1057005, {{1200, 8}}, "Value 1206, Input min. 1246/1226, Input max. 1247/1227, Output min. 1248/1228, Output max. 1249/1229"},
    {"customRandom", 1057005, {{1200, 12}}, "Value 1206"},
    {"customTiles", 1057005, {{1200, 14}}, "Transform 1209, Projection 1210"},
    {"customTransform", 1057005, {{1200, 15}}, "Transform 1209"},
    {"patternRings", 1057007, {{1200, 0}}, "Radius /1205, Width /1206, Transform 1202, Projection 1203"},
    {"patternFlakes", 1057007, {{1200, 2}}, "Base color 1267/1230, Size /1231, Variance /1232, Blend /1233, Transform 1202, Projection 1203"},
    {"patternScratches", 1057007, {{1200, 5}}, "Density /1207, Radius /1209, Length /1210, Mask 1211, Transform 1202, Projection 1203"},
    {"patternWaves", 1057007, {{1200, 6}}, "Base color 1263/1214, Primary color 1264/1215, Secondary color 1265/1216, Tertiary color 1266/1217, Frequency /1223, Transform 1202, Projection 1203"},
    {"patternTime", 1057007, {{1200, 8}}, "Time /1213, Transform 1202, Projection 1203"},
    {"patternStripes", 1057007, {{1200, 9}}, "Base color 1271/1234, Stripe color1 1272/1235, Stripe color2 1273/1236, Transform 1202, Projection 1203"},
    {"patternTiles", 1057007, {{1200, 10}}, "Tile color1 1268/1250, Tile color2 1269/1251, Line color 1270/1252, Transform 1202, Projection 1203"},
    {"patternTwoColors", 1057007, {{1200, 12}}, "Primary color 1275/1274, Secondary color 1277/1276, Transform 1202, Projection 1203"},
    {"patternDisplay", 1057007, {{1200, 13}}, "Background 1286/1285, On color 1288/1287, Off color 1290/1289, Transform 1202, Projection 1203"},
    {"patternPlain", 1057007, {{1200, 1}}, "Transform 1202, Projection 1203"},
    {"composite", 1040075, {{1200, 2}}, "Displacement 1204, Material1 mask 1340/1341, Material1 1300, Material2 mask 1342/1343, Material2 1301"},
    {"layered", 1052933, {{1200, 3}}, "Base material 1300, Layer1 1301, Layer2 1302"},
    {"value", 1059719, {}, ""},
};
// clang-format on

class BoxRows : public ModuleTest {};

TEST_F(BoxRows, FollowTheNode) {
    for (const RowsCase& each : kCases) {
        SCOPED_TRACE(each.name);
        const AutoFree<BaseList2D> node(BaseList2D::Alloc(each.type));
        ASSERT_TRUE(node);
        for (const auto& [id, value] : each.values) node->SetParameter(id, value);
        std::string rows;
        for (const BoxPin& row : makeBoxRows(node.get(), each.type)) {
            if (!row.available) continue;
            const auto text = [](Int32 id) { return id == -1 ? "" : std::to_string(id); };
            rows += (rows.empty() ? "" : ", ") + row.label.ToUtf8() + " " + text(row.linkParamId) +
                    (row.valueParamId == -1 ? "" : "/") + text(row.valueParamId);
        }
        EXPECT_EQ(rows, each.rows);
    }
}

TEST_F(BoxRows, OfALampAreThoseThatColourIt) {
    constexpr std::pair<Int32, const char*> kLamps[] = {{lightType::omni, "Toon texture,"},
                                                        {lightType::area, "Texture,Distribution,"},
                                                        {lightType::spot, "Texture,Medium,"}};
    for (const auto& [type, expected] : kLamps) {
        const AutoFree<BaseObject> lamp(BaseObject::Alloc(objectType::light));
        lamp->SetParameter(lightParam::type, type);
        std::string rows;
        for (const BoxPin& row : makeBoxRows(lamp->MakeTag(pluginId::LumoraLightTag), pluginId::LumoraLightTag))
            if (row.available) rows += row.label.ToUtf8() + ",";
        EXPECT_EQ(rows, expected);
    }
}

} // namespace
