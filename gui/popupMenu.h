// Pop-up menus at the mouse.
#pragma once

#include "c4d.h"

// The id of the chosen entry, 0: none. `flags`: further ones of `popup`.
Int32 showMenuAtMouse(const BaseContainer& menu, Int32 flags = 0);
void addShaderTypes(BaseContainer& menu, UInt32 categories); // sub-menus, entries have the plug-in ids
Int32 showShaderTypeMenu(UInt32 categories);                 // the plug-in id of the shader type, below 1: none
Int32 showAddLayerMenu(); // 1 diffuse, 2 group, 4 metallic, 8 sheen, 16 specular, -1 none
