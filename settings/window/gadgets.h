// Numbers of the settings window's gadgets that have no row in the tables of settings.
#pragma once

#include "c4d.h"

// clang-format off
namespace settingsGadget { enum : Int32 {
    // Pages
    content = 13020, mainTabs = 13040,
    kernels = 13023, kernelTabs = 13024,
    infoChannels = 13027, directLighting = 13025, pathTracing = 13028, photonTracing = 13031, pmc = 13032,
    imager = 13033, imagerTabs = 1233, ocioView = 13036, customLut = 13034,
    post = 13037,
    ownImagerNote = 13041, ownPostNote, // shown while the camera has its own
    options = 13022, optionTabs = 10113,
    devices = 12000, hostShaders = 13116, colorManagement = 13119, other = 13001, paths = 13007, logOutput = 13002,
    environment = 13010, nodes = 13012,

    // Menus
    reset = 10502, copy, paste, copyToVideoPost, editPresets, replacePreset, addPreset, help = 10190,
    firstPreset = 12800, lastPreset = 12863,

    // Imager
    presetLuts = 13280, reloadLuts, lutFile = 13283, chooseLut = 13285, lutFileGroup = 13035,
    view = 13297, look, forceToneMapping,

    // Devices: one of each for every device
    renderPriority = 10611, useRtx = 13127, compositeAovs = 13128, deviceSettings = 10644,
    firstDevice = 12001, firstPriority = 12200, firstImage = 12300, firstDenoise = 12400, firstRealTime = 12500,

    // Colour management
    environmentFile = 13173, useOtherFile = 13170, ocioFile = 13171, chooseOcio = 13174,
    intermediateGroup = 13179, automatic = 13178, manualGroup = 13180, intermediate = 13175, intermediateOcio, selectSpace,

    // Other options
    bakingGroup = 13117, cpuCores = 13137, oslShaders = 13228, guiGroup = 13005, applyGui = 10599, emptyCache = 13169,
    standalone = 13154, localDb = 13156, lutFolder = 13158, oslFolder = 13160,
    includesGroup = 13229, includes, applyIncludes,
    firstLogSwitch = 10588, logFile = 10586, logReport = 10587, renderLog = 13113,
    environmentColor = 13130, ramLimit = 13223, resetColors = 13195, firstNodeColor = 13196, lastNodeColor = 13221,
}; }
// clang-format on
