// The commands of the controller that the module's menu lists.
#pragma once

#include "c4d.h"

// clang-format off
namespace liveCommand { enum : Int32 {
    openViewer = 1029499, // the controller itself; all windows of the module belong to it
    convertMaterials = 1029770,
    startRender = 1031193, // opens the toolbar
    openSettings = 1031195,
}; }
// clang-format on

void registerControllerCommands(); // a command that the host refuses is logged and left out
