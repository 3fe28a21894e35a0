// Gadgets and menu entries of the viewer windows.
#pragma once

#include "c4d.h"

// clang-format off
namespace viewerCommand { enum : Int32 {
    // Toolbar
    resolutionScale = 10110, viewScale, controls = 10514, resolutionScaleGroup, viewScaleGroup,
    content = 10518, // toolbar and image
    sendScene = 10519, restart, pause, stopReset, openSettings, lockResolution, clayModes, renderRegion, filmRegion,
    pickFocus, pickMaterial, display, kernel, checkCamera, checkLights, checkGeometry, checkMaterials, buffers,

    // File
    copyToClipboard = 10130, saveImage, savePassesExr = 10135, savePassesPsd, importPackage = 10542, saveStandalone,
    savePackage, saveAnimatedPackage, saveSequence, editInStandalone, importStandalone, saveProject,
    sendToCloud = 10551, renderInCloud,

    // Objects and materials
    toonPointLight = 10553, toonDirectionalLight, packageLoader, distanceField, solid,
    boxSolid, capsuleSolid, cylinderSolid, prismSolid, sphereSolid, tubeSolid, torusSolid,
    clipOperator, intersectOperator = 10569, offsetOperator, subtractOperator, uniteOperator,
    firstObject = toonPointLight, lastObject = uniteOperator,
    portalMaterial = 10154, clippingMaterial, removeDuplicates, emptyTextureCache = 10205,

    // Options
    holdUpdates = 10157, optionCheckCamera, optionCheckMaterials, optionCheckLights, optionCheckGeometry, allMovable,
    checkPaintTextures = 10164, cameraMotionBlur = 10178, alphaChannel, objectMotionBlur = 10181, vertexMotionBlur,
    materialPreviews, glPreviews, netRendering = 10186, netSettings, fullScreen, viewportRendering,
    subSampling1 = 10200, subSampling2, subSampling4,

    // Comparing
    storeBuffer = 10166, removeBuffer, removeAllBuffers, renameBuffer, compareBuffers = 10174,

    // Look and help
    showMenu = 10128, showIcons, firstIcon = 10207, lastIcon = 10222, darkIcons = 10223, brightIcons,
    gpuInfo = 10193, agreement, versionCheck, engineLog = 10199, nodeGraph = 10574,
}; }
// clang-format on
