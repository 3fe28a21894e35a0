// The module's commands, as the host's menus and scripts call them.
#pragma once

#include "c4d.h"

// clang-format off
namespace commandId { enum : Int32 {
    // Windows
    openViewer = 1029499, // the controller itself; all windows of the module belong to it
    openToolbar = 1031193, openSettings = 1031195,
    materialDatabase = 1033870, nodeEditor = 1033872, textureManager = 1035275, lightManager = 1056475,
    aovManager = 1058335, help = 1033896,

    // New objects
    daylight = 1033863, areaLight, camera, textureEnvironment, hdriEnvironment, targetedAreaLight, iesLight,
    planetarySky = 1050513, spotLight = 1051569, fogVolume = 1036589, vdbVolume = 1037329,

    // Materials
    diffuseMaterial = 1033871, glossyMaterial = 1033893, specularMaterial, mixMaterial, metallicMaterial = 1040116,
    toonMaterial, compositeMaterial, universalMaterial = 1041569, layeredMaterial = 1053359, hairMaterial = 1054246,
    standardSurface = 1058815, convertMaterials = 1029770, removeUnusedMaterials = 1035351,

    // The live render
    startRender = 1033873, pauseRender = 1033954, stopRender, resetRender, checkUpdate = 1050444, showSettings = 1050447,
    updateEngine, applySettings = 1050462, holdUpdates = 1056716,
    exportAnimatedPackage = 1037665, test = 1031194,
}; }
// clang-format on
