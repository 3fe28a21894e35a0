// The module's own core messages. Anybody posts them with SpecialEventAdd, from any thread; the main loop and the open
// windows serve them on the GUI thread. A text or node that travels with one must live until it is served.
#pragma once

#include "c4d.h"

// clang-format off
namespace privateMessage { enum : Int32 {
    // Rendering and devices
    engineUpdate = 18009,
    sceneChanged = 18014,
    startRender = 18018,         // 1: into the host's viewport, without a viewer; 1: keep the resolution
    restartRender = 18019,
    viewerSized = 18022,         // width, height
    devicesChanged = 18023,
    kernelChanged = 18024,       // kernel type; info-channel type or -1
    newImage = 18025,
    resolutionLock = 18032,
    clayMode = 18051,            // mode
    redrawViews = 18057,
    redrawViewportImage = 18058,
    postProcessingSwitched = 18066,
    renderMode = 18067,          // index in the viewer's list
    readDevices = 18075,
    devicesChanged2 = 18076,     // as devicesChanged
    devicesChanged3 = 18077,     // as devicesChanged
    startEngine = 18094,
    reloadPackage = 18096,       // package loader object
    showPass = 18098,

    // Materials
    convertMaterials = 18028,
    materialAdded = 18053,       // material
    markSceneMaterials = 18095,
    holdPreviews = 18097,        // milliseconds

    // Windows: open, refresh, closed
    helpByName = 18010,          // page name (gui/helpPage.h), twice
    helpById = 18011,            // plug-in id
    showGraph = 18012,           // node; 1: arrange
    helpPage = 18013,
    openNodeEditor = 18029,
    openTextureManager = 18030,
    openTextureList = 18031,
    refreshToolbars = 18034,     // 1: the viewer has laid itself out
    rebuildMenus = 18035,
    openSettings = 18038,        // main page, inner page, or 0
    closeSettings = 18039,
    openLightManager = 18040,
    openAovManager = 18041,
    aovManagerClosed = 18042,
    lightManagerClosed = 18043,
    helpClosed = 18044,
    versionCheckerClosed = 18045,
    exportClosed = 18046,
    oslEditorClosed = 18047,
    textureManagerClosed = 18048,
    sceneInfo = 18055,
    viewerClosed = 18056,
    toolbarClosed = 18059,
    nodeEditorClosed = 18060,

    // Render settings of the document
    resetSettings = 18071,
    copySettings = 18072,
    pasteSettings = 18073,
    settingsToVideoPost = 18074,

    // Node editor
    nodeSearchDone = 18061,
    nodeSearchLostFocus = 18062,
    updateControls = 18079,
    canvasMenu = 18081,
    redrawCanvas = 18082,
    unselectBoxes = 18084,
    toggleNode = 18086,
    openNodeSearch = 18087,
    insertDraggedNode = 18089,
    arrangeBox = 18090,
    selectBox = 18091,           // shader
    insertFoundNode = 18092,

    // Light and AOV manager
    copyAovs = 18110,
    pasteAovs = 18111,
    deleteAovs = 18112,
    selectAovs = 18113,
    moveAovs = 18114,
}; }
// clang-format on
