// Pictures that several windows draw, loaded once at the start.
#pragma once

#include "blend2d/blend2d.h"
#include "c4d.h"
#include "core/kept.h"

#include <array>

struct SharedIcons {
    using Icon = AutoFree<BaseBitmap>;
    Icon mixMaterialIcon, blendMaterialIcon; // badges on previews
    Icon guiModeIcon1, guiModeIcon2, enableIcon, disableIcon, nodeStateIcon1, nodeStateIcon2, resizeIcon;
    Icon emptyPinIcon, connectedPinIcon, groupPinIcon1, groupPinIcon2;
    Icon openButtonIcon1, openButtonIcon2;
    Icon checkMark; // brightness is alpha

    enum BoxImage { boxEnable, boxDisable, boxState1, boxState2, boxGuiMode1, boxGuiMode2, boxImageCount };
    std::array<BLImage, boxImageCount> boxImages;
};

extern Kept<SharedIcons> sharedIcons;

void loadIcons();
