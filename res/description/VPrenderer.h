// Parameters of the render video post.
#pragma once

namespace videoPostParam {
enum : int {
    checkMaterials = 1001,
    useOwnKernel = 1005,
    outputType = 1008,
    allDevices = 1007, // whatever the user has switched off
    bufferType = 1010, // 0 bytes, 1 floats
    sendMode = 1011,   // updateFrames, or every frame is sent whole
    updateFrames = 1,
    timeLimit = 1012, // seconds; 0: none
    motionBlurMode = 1013,
    motionSamples = 1014, // a frame
    netRendering = 1015,
    clayMode = 1016,
    analysisMode = 1023,
    leaveOutUnused = 1024, // materials
    netBindAll = 1025,
    netStealSlaves = 1026,
    sampleStep = 1027, // 0: all samples at once
    colorChoice = 1028,
    denoise = 1036,
    premultipliedAlpha = 1050,
    tonemapFlag = 1114,
    linearOutput = 5038,
    aovInputCount = 1800, // of the AOV output group
    firstAovInput = 3600, // 16 links
    aovCount = 3700,      // render AOVs
    firstAov = 3740,      // their links
};
}
