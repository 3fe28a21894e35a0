// Switches of the live viewer that last while the module is loaded. Both of its windows share them.
#pragma once

#include "c4d.h"

struct ViewerState {
    enum PickMode : Int32 { pickNothing, pickFocus, pickMaterial };
    Int32 pickMode = pickNothing;
    Bool updateCheckCamera = true, updateCheckMaterials = true, updateCheckLights = true;
    Bool fullScreen = false;
    Bool abCompareOn = false;
    Int32 selectedBufferIndex = -1; // of the stored image that is compared with the present one
    Bool toolbarDlgMenuOn = true, toolbarDlgIconsOn = true;
};
extern ViewerState viewerState; // GUI thread only
