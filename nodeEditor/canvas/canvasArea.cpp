// The canvas as a part of its window.
#include "core/pluginPrefs.h"
#include "nodeEditor/canvas/nodeGraphArea.h"

Bool NodeGraphArea::Init() {
    return applyPrefs();
}

Bool NodeGraphArea::GetMinSize(Int32& width, Int32& height) {
    width = height = 200;
    return true;
}

Bool NodeGraphArea::applyPrefs() {
    toolStrip.build();
    toolStrip.fit();
    toolStrip.slide(toolStrip.getRoom() > 0);
    const Bool now = pluginPrefs->nodePreviews, isOther = std::exchange(previewsOn, now) != now;
    for (const auto& box : boxes) {
        box->updateLayout(isOther && box->previewShown ? GuiBox::Height::fromRows : GuiBox::Height::keep);
        if (isOther) assignToPreview(box.get());
    }
    return true;
}
