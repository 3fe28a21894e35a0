// The canvas as a part of its window.
#include "core/pluginPrefs.h"
#include "gui/canvas/animManager.h"
#include "nodeEditor/canvas/nodeGraphArea.h"

Bool NodeGraphArea::Init() {
    return applyPrefs();
}

Bool NodeGraphArea::GetMinSize(Int32& width, Int32& height) {
    width = height = 200;
    return true;
}

Bool NodeGraphArea::applyPrefs() {
    constexpr Float kSeconds = 0.1;
    buildToolStrip();
    layoutToolStrip(true);
    const Float wanted = pluginPrefs->sideMenu ? 1 : 0;
    if (sideMenuReveal != wanted && animManagerRef && !animManagerRef->find(&sideMenuReveal)) {
        AnimEntry move;
        move.changed = [this] { Redraw(); };
        move.animateTo(&sideMenuReveal, kSeconds, wanted);
        animManagerRef->add(move);
    }
    return true;
}
