// Parameters of the volume object.
#pragma once

namespace volumeObjectParam {
enum : int {
    typeGroup = 5,
    generatorGroup = 6,
    fileGroup = 7,
    mediumGroup = 8,
    reportGroup = 11,
    firstReportLine = 100,

    report = 12,
    resetButton = 15,
    noiseButton = 16,
    randomNoiseButton = 17,
    cloudsButton = 18,
    mediumButton = 19,
    secondMediumButton = 20, // the same, as in older scenes
    fireButton = 21,
    helpButton = 22,
    editorButton = 23,
    sequenceButton = 24,

    // Generator
    size = 10000,
    voxelSize = 10001,
    densityShader = 10002,
    voxelDisplay = 10008, // in the view
    falloff = 10010,
    refinement = 10033, // of final frames
    shaderSpace = 10044,
    gamma = 10045,

    // File
    file = 10003,
    importUnit = 10011,
    frameOffset = 10012,
    firstFile = 10013,
    lastFile = 10014,
    digits = 10015,
    loops = 10032,
    absorptionGrid = 10017, // codes of grids, in this order: absorption, scattering, emission
    velocityScale = 10025,
    velocityOn = 10026,
    velocityGrid = 10028, // x, y, z
    showPreview = 10034,  // of the file, in the view
    previewDensity = 10035,
    previewGrid = 10036,
    previewStep = 10043,
    gridName = 10037, // of the six grids that were chosen

    absorptionScale = 10020, // three in a row
    medium = 10024,
    kind = 10031,
};
enum : int { generator = 1, vdbFile, distanceField }; // kinds
} // namespace volumeObjectParam
