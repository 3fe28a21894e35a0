// A new node of each class holds these values, empty links, and nothing else.
#include <algorithm>
#include <vector>

#include "core/nodes/container.h"
#include "tests/support/document.h"

namespace {

const table::Val kNoFile = table::Val::emptyFile();

struct NewNode {
    Int32 type;
    std::vector<std::pair<Int32, table::Val>> values;
};

// clang-format off
const NewNode kNewNodes[] = {
    {shaderType::RgbSpectrum, {{1200, Vector(0.9, 0.9, 0.9)}, {999, false}}},
    {shaderType::FloatTexture, {{1080, 0.5}, {999, false}}},
    {shaderType::PolygonSide, {{3020, false}}},
    {shaderType::RandomColor, {{1500, 1.0}}},
    {shaderType::AttributeTex, {{2001, 1}, {2002, "colorAttrib1"}}},
    {shaderType::RidgedFractal,
     {{1219, 0.9}, {1220, 0.0}, {1221, 0.5}, {1212, 3.0}, {1215, 1.0}, {1216, 1.0}, {1217, 1.0}, {1223, 2}}},
    {shaderType::MarbleTexture,
     {{1131, 1.0}, {1132, 0.0}, {1133, 0.5}, {1134, 0.5}, {1123, 5.0}, {1126, 1.0}, {1127, 1.0}, {1128, 1.0},
      {1136, 2}}},
    {shaderType::TurbulenceTexture,
     {{1232, 1.0}, {1233, 0.0}, {1234, 0.5}, {1222, 3.0}, {1239, 1.0}, {1238, false}, {1237, true}, {1225, 1.0},
      {1226, 1.0}, {1227, 1.0}, {1235, 2}, {1230, Vector(0, 0, 0)}}},
    {shaderType::NoiseTexture,
     {{1228, 1.0}, {1226, 0}, {1225, 5}, {1230, 0.5}, {1227, false}, {1231, 1.0}, {1232, 0.01}, {1229, 0.0},
      {1236, Vector(0, 0, 0)}}},
    {shaderType::SineWaveTexture,
     {{1261, 0}, {1251, false}, {1252, 0.0}, {1253, 0.0}, {1254, 0.0}, {1255, 0.0}, {1256, 0.0}, {1257, 0.0},
      {1258, 1.0}, {1259, 1.0}, {1260, 1.0}}},
    {shaderType::ChecksMixTexture, {{1030, Vector(4, 4, 4)}, {1031, Vector(0, 0, 0)}, {1032, Vector(0, 0, 0)}}},
    {shaderType::ChaosTexture,
     {{1190, 4096}, {1191, 4096}, {1202, 4.0}, {1203, 0.5}, {1204, 0.5}, {1205, false}, {1211, false}, {1207, false},
      {1208, 0}, {1209, 360.0}}},
    {shaderType::C4DNoiseTexture,
     {{2000, 1.0}, {2003, 5.0}, {2004, 2.1}, {2005, 0.5}, {2010, 0.0}, {2013, 0.0}, {2014, 0}, {2012, true},
      {2011, false}, {2006, 1.0}, {2007, Vector(1, 1, 1)}}},
    {shaderType::MixTexture, {{1133, 0.5}}},
    {shaderType::ClampTexture, {{1043, 0.5}, {1044, 0.0}, {1045, 1.0}}},
    {shaderType::ChannelMap, {{1201, 0}, {1202, 1}, {1203, 2}}},
    {shaderType::ChannelInvert, {{1221, false}, {1222, false}, {1223, false}}},
    {shaderType::ColorCorrectionTexture,
     {{1051, false}, {1057, 1.0}, {1058, 0.0}, {1059, 1.0}, {1060, 0.001}, {1055, 1.0}, {1061, 1.0}, {1062, 0.0},
      {1063, 1.0}}},
    {shaderType::ColorKey,
     {{1501, Vector(0, 1, 0)}, {1503, Vector(1, 1, 1)}, {1505, Vector(0, 0, 0)}, {1507, 0.5}, {1508, 0.7}, {1509, 1.0},
      {1512, 0.0}, {1513, 1.0}, {1514, 0.0}, {1515, 1.0}}},
    {shaderType::ColorSpaceConv, {{1041, 0}}},
    {shaderType::JitteredColorCorrection,
     {{1, 0}, {2, 1.0}, {3, 1.0}, {4, false}, {5, 0.0}, {6, 0.0}, {7, 1.0}, {8, 1.0}, {9, 1.0}, {10, 1.0}, {11, 0.0},
      {12, 0.0}, {13, 1.0}, {14, 1.0}, {15, 0.0}, {16, 0.0}, {17, 1.0}}},
    {shaderType::ImageAdjustment,
     {{1501, false}, {1502, 1.0}, {1503, false}, {1504, Vector(0, 0, 1)}, {1506, 10.0}, {1507, 10.0}, {1508, false},
      {1509, 0}, {1510, 1}, {1511, 2}, {1512, true}, {1513, false}, {1514, 1.0}, {1515, 1.0}, {1516, 0.0}, {1517, 0.5},
      {1518, false}, {1519, 1.0}, {1520, false}, {1521, 0.0}, {1522, 1.0}, {1523, Vector(1, 1, 1)}, {1525, 0.0},
      {1526, false}, {1527, Vector(0, 0, 0)}, {1529, Vector(0.2, 0.2, 0.2)}, {1531, Vector(1, 1, 1)}, {1533, 0.2},
      {1534, true}, {1535, 0.0}, {1536, 1.0}}},
    {shaderType::Transform,
     {{1264, 4}, {1265, 0}, {1266, 0.0}, {1267, 0.0}, {1268, 0.0}, {1269, 1.0}, {1270, 1.0}, {1271, 1.0}, {1272, 0.0},
      {1273, 0.0}, {1274, 0.0}, {1275, true}, {1276, 1.0}, {1277, 1.0}, {1260, Vector(0, 0, 0)},
      {1261, Vector(1, 1, 1)}, {1262, Vector(0, 0, 0)}, {1263, Vector(0, 0, 0)}, {999, false}}},
    {shaderType::TriplanarTexture, {{1130, 5.0}, {1138, 1}, {1139, true}}},
    {shaderType::TextureProjection,
     {{1360, 2}, {1361, 1}, {1363, 0}, {1367, 4}, {1369, 0.0}, {1370, 0.0}, {1371, 0.0}, {1372, 1.0}, {1373, 1.0},
      {1374, 1.0}, {1375, 0.0}, {1376, 0.0}, {1377, 0.0}, {988, 12000007}, {1898, kNoFile}, {1899, false}, {1900, true},
      {1901, ""}, {1905, true}, {1906, false}, {1907, kNoFile}, {1909, 0.0}, {1910, 0.0}, {1911, 0.0}, {1912, 0.0},
      {1913, 1.0}, {1914, 1.0}, {1915, 0.0}, {1916, 0.0}, {1917, 0.0}}},
    {shaderType::AbsorptionMedium,
     {{2001, 100.0}, {2002, 0.0001}, {2003, true}, {2004, 4.0}, {2005, 4.0}, {2006, true}}},
    {shaderType::RandomWalkMedium, {{2350, 100.0}, {2354, 1.0}, {2355, 0.5}, {2356, 4.0}, {2357, 4.0}, {2358, true}}},
    {shaderType::VolumeMedium, {{2322, 100.0}, {2323, true}, {2326, 0.0}, {2329, 4.0}, {2330, 4.0}, {2331, true}}},
    {shaderType::StandardVolume,
     {{2020, 1.0}, {2022, "density"}, {2023, 1}, {2024, 4.0}, {2025, 4.0}, {2026, true}, {2028, 1.0},
      {2030, Vector(0.735357, 0.735357, 0.735357)}, {2033, 0.0}, {2035, Vector(0.735357, 0.735357, 0.735357)},
      {2037, 1.0}, {2040, 3}, {2041, 1.0}, {2043, Vector(1, 1, 1)}, {2045, "heat"}, {2046, 1}, {2047, 1.0},
      {2049, "temperature"}, {2050, 5000.0}, {2051, 1.0}, {2052, false}}},
    {shaderType::SpotlightDistribution, {{1140, 0}, {1141, Vector(0, -1, 0)}, {1142, 60.0}, {1143, 0.75}}},
    {shaderType::DirtTexture,
     {{1240, 1.0}, {1241, 0.0}, {1242, 1.0}, {1246, 1.0}, {1244, 0.0}, {1247, 1.0}, {1248, 1.0},
      {1249, Vector(0, 0, 1)}, {1250, 1}, {1251, 0}, {1243, false}}},
    {shaderType::CurvatureTexture,
     {{1241, 3}, {1240, 1.0}, {1242, 1.0}, {1245, 1.0}, {1247, 0.0}, {1243, 0.5}, {1246, 1.0}, {1250, 0}, {1248, false},
      {1249, 1}}},
    {shaderType::RoundEdges, {{2603, 1}, {2600, 0.0}, {2604, 1.0}, {2606, 4.0}, {2605, false}}},
    {shaderType::FieldTexture,
     {{1200, 0}, {1201, 45.0}, {1202, 45.0}, {1207, 45.0}, {1206, 1.0}, {1205, 1.0}, {1203, 0.0}, {1208, 0.0}}},
    {shaderType::LumoraFalloffMap, {{1163, 0}, {1160, 0.0}, {1161, 1.0}, {1162, 6.0}, {1164, Vector(0, 1, 0)}}},
    {shaderType::InstanceHighlight, {{1200, Vector(1, 1, 1)}, {1202, Vector(0, 0, 0)}, {1204, 0}, {1205, false}}},
    {shaderType::CustomTexture,
     {{1200, 0}, {1201, 0.0}, {1202, Vector(0, 0, 0)}, {1203, 0.0}, {1204, 0.0}, {1205, 0.0}, {1211, false},
      {1212, true}, {1213, 0.0}, {1214, 1.0}, {1216, 1.0}, {1218, 4}, {1219, 2.2}, {1222, true}, {1226, 0.0},
      {1227, 1.0}, {1228, 0.0}, {1229, 1.0}, {1230, 1}, {1231, false}, {1239, 1}, {1252, 1.0}, {1253, 1.0},
      {1254, 12000007}}},
    {shaderType::CustomPattern,
     {{1200, 0}, {1205, 0.47}, {1206, 0.08}, {1230, Vector(0.735357, 0.735357, 1)}, {1231, 0.5}, {1232, 0.0},
      {1233, 0.5}, {1207, 4.0}, {1208, 42.0}, {1209, 0.05}, {1210, 1.0}, {1214, Vector(0.735357, 0.735357, 1)},
      {1215, Vector(1, 0, 0)}, {1216, Vector(0, 1, 0)}, {1217, Vector(0, 0, 1)}, {1218, 0.0}, {1220, 1.0}, {1221, 1.0},
      {1222, 1.0}, {1223, 1.0}, {1224, 0.0}, {1225, 0.0}, {1226, 0.5}, {1240, 0}, {1241, 0.75}, {1242, 0.1},
      {1243, 0.1}, {1244, 0.75}, {1245, 4.0}, {1246, 4.0}, {1247, 4}, {1248, 0.25}, {1212, 0}, {1213, 1.0},
      {1234, Vector(1, 1, 1)}, {1235, Vector(0.9063318, 0.4845292, 0.4845292)},
      {1236, Vector(0.4845292, 0.4845292, 0.9063318)}, {1237, 0.025}, {1238, 0.4}, {1239, 0.4}, {1249, 0},
      {1250, Vector(0.9063318, 0.4613561, 0.3491902)}, {1251, Vector(0.5838315, 0.2933721, 0.2209164)},
      {1252, Vector(0.9546872, 0.9546872, 0.9546872)}, {1253, 0.02}, {1274, Vector(1, 0, 0)}, {1276, Vector(0, 1, 0)},
      {1278, 100}, {1279, 0.5}, {1280, 0.01}, {1281, 1.0}, {1282, 42.0}, {1283, 1}, {1284, 0}, {1285, Vector(0, 0, 0)},
      {1287, Vector(1, 0, 0)}, {1289, Vector(0.3491902, 0, 0)}, {1291, true}, {1292, 0.001}, {1293, 0.0}, {1294, false},
      {1295, 0.0}, {1296, 0.618}, {1297, 3}, {1307, Vector(0, 0, 0)}, {1309, Vector(1, 1, 1)}, {1298, 1.0}, {1299, 2.0},
      {1300, 1.0}, {1301, 1.0}, {1302, 1.0}, {1303, 7}, {1304, 0.5}, {1305, false}, {1306, 0}, {1311, 0.0}, {1312, 5},
      {1313, 0.0}, {1314, 2.121}, {1315, 0.5}, {1316, false}, {1317, 0.0}, {1318, 0.012}, {1319, 200}, {1320, 0.1},
      {1321, 1.0}, {1322, 6}, {1323, 4}, {1324, 0.1}, {1326, 0.5}, {1327, 0.5}, {1328, 0.25}, {1329, 0.25},
      {1330, Vector(1, 1, 1)}, {1332, 0}, {1333, 0.0}, {1334, 3.0}, {1335, 4.0}, {1336, 4.0}, {1337, 0.3}, {1338, 0},
      {1339, 6.0}, {1340, Vector(1, 0, 0)}, {1342, Vector(0, 1, 0)}, {1344, Vector(0, 0, 1)}, {1346, 0.0}}},
    {shaderType::ChannelPick, {{1201, 0}}},
    {shaderType::CosinemixTexture, {{1063, 0.5}}},
    {shaderType::ScatteringMedium, {{2022, 0.0}, {2024, 100.0}, {2026, true}, {2027, 4.0}, {2028, 4.0}, {2029, true}}},
    {shaderType::BakingTexture,
     {{1401, true}, {1402, 32.0}, {1403, 0}, {1405, 1024.0}, {1407, 0}, {1419, 0}, {1412, 1.0}, {1413, 2.2},
      {1406, 1024.0}, {1411, false}, {1414, 0.01}, {1418, Vector(0, 0, 0)}}},
    {shaderType::CompositeTextureLayer, {{2052, 1.0}, {2053, 16}, {2054, 1}, {2055, 1}}},
    {shaderType::LumoraDisplacement,
     {{2049, 0}, {2052, 10.0}, {2054, 0.0}, {2053, 0.0}, {2056, 0}, {2051, 8}, {2055, 3}, {2057, 0}, {2058, 1.0},
      {2059, 1}, {2060, 0}, {2062, 0}, {2061, false}}},
    {shaderType::ImageTexture,
     {{1100, ""}, {1108, kNoFile}, {993, ""}, {1105, 0}, {1109, 1.0}, {1102, 2.2}, {1104, false}, {1117, true},
      {1112, 0}, {1122, 0}, {1118, 2}, {1120, ""}, {1119, ""}, {1121, 1}, {1116, 0}, {1004, false}, {2000, 0},
      {2001, 0}, {2002, 25.0}, {1106, 1.0}, {1107, 1.0}, {1113, true}, {1115, 0}, {991, false}}},
    {shaderType::BlackBodyEmission,
     {{2020, 6500.0}, {2021, 100.0}, {2022, true}, {2025, Vector(0, 0, 0)}, {2026, 1.0}, {2027, false}, {2028, true},
      {2029, 1}, {2032, true}, {2033, true}, {2034, false}, {2035, true}, {2036, false}}},
    {shaderType::TextureEmission,
     {{2171, 100.0}, {2173, Vector(0, 0, 0)}, {2174, 1.0}, {2175, false}, {2177, true}, {2176, 1}, {2178, true},
      {2180, false}, {2181, true}, {2182, false}}},
    {shaderType::GaussianSpectrum, {{1093, 1.0}, {1094, 0.255}, {1095, 0.9}}},
    {shaderType::RaySwitch,
     {{2001, 1.0}, {2003, 1.0}, {2005, 1.0}, {2007, 1.0}, {2009, 1.0}, {2011, 1.0}, {2013, 1.0}}},
    {shaderType::GradientTexture, {{1134, Vector(1, 0, 0)}, {1136, Vector(1, 1, 1)}, {1301, 1}}},
    {shaderType::ToonRampTexture, {{1301, 1}}},
    {shaderType::VolumeGradient, {{1134, Vector(1, 0, 0)}, {1136, Vector(1, 1, 1)}, {1138, 1}, {1139, 10.0}}},
    {shaderType::CompositeTexture, {{1900, 0}, {1901, 0}, {1902, true}}},
    {shaderType::DisplacementMixer,
     {{2000, 2}, {2001, 2}, {2300, 1.0}, {2301, 1.0}, {2302, 1.0}, {2303, 1.0}, {2304, 1.0}, {2305, 1.0}, {2306, 1.0},
      {2307, 1.0}}},
    {shaderType::CustomValue,
     {{1200, 0}, {1265, 12000007}, {1211, false}, {1212, true}, {1201, 0.0}, {1202, Vector(0, 0, 0)}, {1255, true},
      {1256, Vector(1, 1, 1)}, {1257, Vector(0, 0, 0)}, {1258, 0.0}, {1259, 0.0}, {1260, 0.0}, {1203, 0.0}, {1204, 0.0},
      {1205, 0.0}, {1213, 0.0}, {1214, 1.0}, {1231, 0.0}, {1229, 0.0}, {1232, 1.0}, {1230, 1.0}, {1216, 1.0}, {1218, 4},
      {1219, 2.2}, {1233, 1}, {1242, 1}, {1234, false}, {1225, true}}},
    {shaderType::WCoordinate, {}},
    {shaderType::ObjectLayerColor, {}},
    {shaderType::InvertTexture, {}},
    {shaderType::ChannelMerge, {}},
    {shaderType::MultiplyTexture, {}},
    {shaderType::RefShader, {}},
    {shaderType::UvwTransform,
     {{1260, Vector(0, 0, 0)}, {1261, Vector(1, 1, 1)}, {1262, Vector(0, 0, 0)}, {1263, Vector(0, 0, 0)}, {999, false}}},
    {materialType::LumoraMaterial,
     {{2563, true}, {2515, Vector(0.9, 0.9, 0.9)}, {2518, 0.0}, {2519, 1.0}, {2564, true}, {2522, Vector(0, 0, 0)},
      {2523, 1.0}, {2525, 1.0}, {2566, true}, {2526, Vector(0, 0, 0)}, {2527, 1.0}, {2529, 1.0}, {2565, true},
      {2531, Vector(0, 0, 0)}, {2532, 0.0}, {2534, 1.0}, {2567, true}, {2536, Vector(0, 0, 0)}, {2537, 0.0},
      {2538, 1.45}, {2569, true}, {2540, Vector(0, 0, 0)}, {2541, 0.0}, {2570, true}, {2543, Vector(0, 0, 0)},
      {2544, 0.0}, {2571, true}, {2546, Vector(0, 0, 0)}, {2547, 1.0}, {2548, 1.0}, {2574, true},
      {2554, Vector(0, 0, 0)}, {2556, 0.0}, {2575, true}, {2576, true}, {2578, true}, {2586, true},
      {2639, Vector(1, 1, 1)}, {2613, 0.0}, {2597, true}, {2590, 0.0}, {2604, true}, {2624, 0.0}, {2611, 0.2},
      {2614, true}, {2620, 0.0}, {2616, 0.0632}, {2617, 1.5}, {2573, true}, {2598, true}, {2631, false}, {2629, false},
      {2634, false}, {2572, true}, {2584, true}, {2579, true}, {2509, 2510}, {2585, 0}, {2635, 0}, {2636, 0},
      {2638, 0.5}, {2641, false}, {2551, 1.3}, {2606, 0}, {2607, 1.3}, {2608, 0.0}, {2609, 1.3}, {2610, 0.0},
      {2588, 1.3}, {2589, 0.0}, {2612, 1.5}, {2552, 0.0}, {2558, false}, {2559, true}, {2568, true}, {2577, true},
      {2581, 0.0}, {2583, false}, {2592, 0}, {2596, 0.3}, {2602, 4}, {2628, false}, {2632, 1}, {2633, 0}, {2700, false},
      {502, 0}, {98999, 0}, {99002, 0}, {99011, false}}},
    {materialType::StandardSurface,
     {{2515, 0.8}, {2517, Vector(1)}, {2519, 1.0}, {2521, 0.0}, {2523, 1.0}, {2525, Vector(1)}, {2527, 0.2},
      {2529, 1.5}, {2531, 0.0}, {2533, 0.0}, {2535, 0.0}, {2537, Vector(1)}, {2539, 0.0}, {2541, Vector(0)},
      {2545, 0.0}, {2549, 0.0}, {2551, Vector(1)}, {2553, Vector(1)}, {2557, 0.0}, {2559, Vector(1)}, {2561, 0.1},
      {2563, 1.5}, {2565, 0.0}, {2567, 0.0}, {2571, 0.0}, {2573, Vector(1)}, {2575, 0.3}, {2577, 0.0},
      {2579, Vector(1)}, {2581, 0.0}, {2583, 1.45}, {2584, false}, {2588, true}, {2543, 0.0}, {2544, 0.0}, {2547, 0},
      {2548, false}, {2555, 1.0}, {2556, 0.0}, {2589, false}, {2614, false}, {2627, false}, {2615, true}, {2616, true},
      {2622, true}, {2619, true}, {2617, true}, {2618, true}, {2623, true}, {2620, true}, {2621, true}, {2625, true},
      {2626, true}, {2624, true}}},
    {materialType::HairMaterial,
     {{2601, Vector(0.1)}, {2618, Vector(1)}, {2603, 0.0}, {2605, 0.0}, {2608, 0.2}, {2610, 0.2}, {2612, 0.0},
      {2619, 1.55}, {2620, 0.0}, {2621, 0.0}, {2622, 0.0}, {2623, 0.0}, {2624, Vector(0)}, {2627, 1.0}}},
    {materialType::LumoraMixMaterial, {{1277, 0.5}, {1285, true}, {1287, true}}},
    {materialType::ShadowCatcherMaterial, {{1200, true}, {1201, 1.0}, {1202, 0}, {1203, 0}}},
    {materialType::LumoraPortal, {{1096, true}}},
    {materialType::ClippingMaterial, {{1200, true}, {1201, 100}, {1203, 0.0001}, {1204, true}, {1205, true}}},
    {shaderType::CustomNode,
     {{1111, "Put your title"}, {1112, 18}, {1113, Vector(224 / 255.0, 1, 110 / 255.0)},
      {1114, "Add some comments/notes here.\nIt supports multilines."}, {1115, 12}, {1116, Vector(1)},
      {1117, Vector(64 / 255.0, 0.4, 83 / 255.0)}, {1118, 0.0}, {1119, true},
      {1120, Vector(64 / 255.0, 0.4, 83 / 255.0)}, {1121, 2}, {1122, 0}, {1123, 8}}},
};
// clang-format on

// What the host adds to every node of a kind.
Bool isCommonEntry(Int32 id, const GeData& value) {
    return value.GetType() == dataType::typeLink || value.GetType() == dataType::typePointer ||
           value.GetType() == dataType::typeMaterialPreview || value.GetType() == dataType::typeGradient ||
           id == nodeEntry::nodeDisabled;
}

class NewNodes : public DocumentTest {};

TEST_F(NewNodes, HoldTheDefaultsOfTheirClass) {
    for (const auto& [type, values] : kNewNodes) {
        AutoFree<BaseList2D> node(BaseList2D::Alloc(type));
        ASSERT_TRUE(node) << type;
        const BaseContainer& container = *node->GetDataInstance();
        for (const auto& [id, value] : values)
            EXPECT_TRUE(container.GetData(id) == toData(value)) << type << ": " << id;
        for (Int32 i = 0; i < container.GetCount(); ++i) {
            const Int32 id = container.GetIndexId(i);
            const auto isExpected = [&](const auto& value) { return value.first == id; };
            EXPECT_TRUE(isCommonEntry(id, *container.GetIndexData(i)) || std::ranges::any_of(values, isExpected))
                << type << " also holds " << id;
        }
    }
}

} // namespace
