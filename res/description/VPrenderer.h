// Parameters of the render video post.
#pragma once

namespace videoPostParam {
enum : int {
    checkMaterials = 1001,
    useOwnKernel = 1005,
    outputType = 1008,
    outputAces = 4,    // each frame is saved as an ACES image too
    allDevices = 1007, // whatever the user has switched off
    stamp = 1009,      // render information at the bottom of the picture
    bufferType = 1010, // 0 bytes, 1 floats
    sendMode = 1011,   // updateFrames, or every frame is sent whole
    updateFrames = 1,
    timeLimit = 1012, // seconds; 0: none
    motionBlurMode = 1013,
    motionSamples = 1014, // a frame
    netRendering = 1015,
    clayMode = 1016,
    regionOn = 1017,
    leftBorder = 1018, // each as a share of the picture
    topBorder,
    rightBorder,
    bottomBorder,
    analysisMode = 1023,
    leaveOutUnused = 1024, // materials
    netBindAll = 1025,
    netStealSlaves = 1026,
    sampleStep = 1027, // 0: all samples at once
    colorChoice = 1028,
    colorOcio = 1000,
    ocioSpace = 1029,
    denoise = 1036,
    ocioLookName = 1038,
    forceToneMapping = 1039,
    ocioLabel = 1041, // of the colour space, in menus
    ocioLook = 1040,  // 1 none, from 2 on those of the configuration
    premultipliedAlpha = 1050,
    tonemapFlag = 1114,
    linearOutput = 5038,

    // Render passes, and the files they go to
    acesFile = 3271,
    passesOn = 3280,
    passFile = 3281,
    multiLayerFile = 3283,
    passFormat = 3284,
    byEngine = 8,          // an EXR file that the engine writes; it has no masks
    passDepth = 3285,      // 0, 1, 2: 8, 16, 32 bits
    passSubfolders = 3286, // one a pass
    formatMode = 3287,     // set by scripts
    engineFormats = 2,     // offers the engine's format alone
    exrCompression = 3288,
    passesToLayers = 3289, // of the picture viewer
    includeBeauty = 3291,
    saveDeepImage = 3295,
    deepFile = 3296,
    denoisedBeautyPass = 3391,
    renderLayerOn = 3400, // the others only by their shadows and mirror images
    renderLayer = 3401,
    renderLayerInverted = 3402,
    passFlag = 3702, // for the engine alone, as the next two
    passInt1 = 3703,
    passInt2 = 3704,
    infoSamples = 3705, // of passes that show facts
    infoSampling = 3706,
    opacityThreshold = 3707,
    passSeparator = 3392,
    firstLayerMask = 3411, // switches
    layerMaskCount = 24,

    // One package of all frames
    packageOn = 3536,
    packageFile = 3537,
    packageOnly = 3538, // no pictures
    openInStandalone = 3539,

    aovInputCount = 1800, // of the AOV output group
    firstAovInput = 3600, // their links
    mostAovInputs = 16,
    outputTemplate = 1157,   // for the next output
    lightPassesTemplate = 0, // offered by no list
    lightMixTemplate,
    postShadowOcclusionTemplate,
    wireframeTemplate,
    renderLayerTemplate,
    aovCount = 3700, // render AOVs
    firstAov = 3740, // their links
    kernelType = 3001,

    kernelGroup = 1004,
    ownKernelGroup = 1106,
    renderGroup = 1102,
    outputGroup = 1103,
    fileGroup = 1132,
    passGroup = 1166,
    aovGroup = 1167,
    aovOutputGroup = 1156,
    acesGroup = 1152,
    maskGroup = 1190,
    packageGroup,
    regionGroup,
    oldPassGroup,
    infoPassGroup = 1198,
    renderLayerGroup,

    regionButton = 1100, // takes the live viewer's
    textureListButton = 1159,
    netButton = 1129,
    helpButton = 1130,
    oldPassesOffButton = 1144,
    oldPassesOnButton = 1145,
    ocioSpaceButton = 1146,
    outputHelpButton = 1148,
    passHelpButton = 1149,
    exportButton = 1150,
    templateButton = 1158,
    addOutputButton = 1160,
    removeOutputButton = 1161,
    outputGraphButton = 1162,
    showOutputButton = 1163,
    addAovButton = 1168,
    removeAovButton = 1169,
    aovGraphButton = 1170,
    aovManagerButton = 1171,
    convertPassesButton = 1172,
    loadAovsButton = 1173,
    saveAovsButton = 1174,
};
}
