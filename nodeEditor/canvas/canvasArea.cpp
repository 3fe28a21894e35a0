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
    if (std::exchange(previewsOn, pluginPrefs->nodePreviews) == previewsOn) return true;
    for (const auto& box : boxes) {
        if (box->previewShown) box->updateLayout(GuiBox::Height::fromRows);
        assignToPreview(box.get());
    }
    return true;
}
