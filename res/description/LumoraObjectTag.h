// Parameters of the object tag.
#pragma once

namespace objectTagParam {
enum : int {
    stored1280 = 1280,
    group = 1281,      // 0 static, 1 to 3 movable
    visibility = 1282, // 0 to 1
    cameraVisible = 1283,
    shadowVisible = 1284,
    motionBlurMode = 1285,
    stored1287 = 1287,
    renderLayer = 1288,
    stored1289 = 1289,
    layerColor = 1290,
    subdivisionLevels = 1291,
    subdivisionSharpness = 1292, // read while subdivisionLevels is above 0, like subdivisionBoundary
    ignorePaths = 1294,          // motion samples are found by identity, not by place in the tree
    particleMode = 1295,
    particleSize = 1300,
    particleObjects = 1302,
    renderLines = 1303,
    hairRootWidth = 1305,
    hairTipWidth = 1306,
    rebuildMode = 1307,
    useShading = 1308, // channels of a fluid
    bakingGroup = 1310,
    volumeMedium = 1313,
    subdivisionBoundary = 1317,
    velocityX = 1321, // vertex maps
    velocityY = 1322,
    velocityZ = 1323,
    objectId = 1324,
    lightPassMode = 1326,
    lightPassesChosen = 1327, // values of the mode
    lightPassesAll = 1328,
    firstLightPass = 1329, // ten switches
    dirtVisible = 1339,
    customAov = 1340,
    customAovChannel = 1341,
    useDisplayColor = 1342,
    curvatureVisible = 1343,
    placedByGroup = 1344, // of particles

    firstChannel = 1311, // of a fluid
    secondChannel = 1312,
    fluidStep = 1299,
    useVelocity = 1314,
    velocityStep = 1315,

    help = 1345,
    visibilityGroup = 1347,
    particleGroup = 1349,
    instanceGroup = 1350,
    volumeGroup = 1351,
    mediumGroup = 1352,
    plainGroup = 1353,
    layerGroup = 1354,
    velocityGroup = 1356,
    lightPassGroup = 1357,
    addVolumeMedium = 1358,
    addStandardVolume = 1359,
    nodeEditor = 1360,
};
enum : int { blurByPlace = 1, blurByVertices = 2, blurByVelocity = 3 };
enum : int { particlesAsCopies = 1, particlesAsFog = 2, particlesAsField = 3 }; // particleMode
constexpr int kNoCustomAov = 4096;
} // namespace objectTagParam
