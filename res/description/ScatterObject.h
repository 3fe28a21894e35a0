// Parameters of the scatter object.
#pragma once

namespace scatterParam {
enum : int {
    surface = 10000,
    type = 10002,
    count = 10004,
    display = 10005,
    displayShare = 10006,
    densityShader = 10007,
    densityMinimum = 10008,
    densityMaximum = 10009,
    normalBlend = 10010,
    slopeMinimum = 10011,
    slopeMaximum = 10012,
    vertexMap = 10013,
    leastWeight = 10014,
    seed = 10019,
    scale = 10023,
    uniformScale = 10025,
    scaleByDensity = 10027,
    rotation = 10028,
    firstColor = 10030, // eight
    leastDistance = 10041,
    file = 10042,
    offset = 10043,
    offsetShader = 10045,
    scaleShader = 10046,
    rotationShader = 10047,
    fileScale = 10048,
    up = 10049,
    effectors = 10050,
    poissonCount = 10051,
    poissonRadius = 10052,
    randomSource = 10053,
    firstStrength = 11000, // of each effector

    // Types
    vertices = 0,
    polygons = 1,
    poissonDisk = 2,
    matrixFile = 3,
    particles = 4,

    // Displays
    showPoints = 0,
    showLines = 1,
    showCircles = 2,
    showBoxes = 3,
    makeInstances = 4,

    surfaceGroup = 12003,
    typeGroup = 12004,
    shapeGroup = 12005,
    fileGroup = 12007,
    shaderGroup = 12008,
    pointGroup = 12009,
    reloadButton = 12010,
    strengthGroup = 12011,
    helpButton = 12012,
    editorButton = 12013,
};
}
