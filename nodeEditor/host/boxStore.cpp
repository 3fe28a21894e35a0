// The layout of a box, kept in the container of its node and so saved with the document.
#include "catalogues/pluginIds.h"
#include "core/nodes/shaderTree.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "nodeEditor/canvas/guiBox.h"

using namespace boxLayoutEntry;

namespace {

enum RowBit : Int32 { shownToo = 1, shown = 2, collapsed = 4 }; // older files tell the first two apart

String packRows(const std::vector<BoxPin>& rows) {
    String digits;
    for (const BoxPin& row : rows)
        digits += numberText((row.collapsed ? collapsed : 0) + (row.shown ? shown | shownToo : 0));
    return digits;
}

void unpackRows(const String& digits, std::vector<BoxPin>& rows) {
    const std::string text = digits.ToUtf8();
    for (std::size_t i = 0; i < text.size() && i < rows.size(); ++i) {
        rows[i].collapsed = (text[i] - '0') & collapsed;
        rows[i].shown = (text[i] - '0') & shown;
    }
}

const BaseContainer* getLayout(const BaseList2D* node) {
    return node ? node->GetDataInstance()->GetContainerInstance(nodeEntry::boxLayout) : nullptr;
}

} // namespace

void GuiBox::writeLayout(const CanvasView& view) {
    BaseList2D* node = getObject();
    if (!node) return;
    const BaseContainer* stored = getLayout(node);
    BaseContainer layout = stored ? *stored : BaseContainer(); // with what others keep there
    layout.SetVector(boxPosition, Vector(x, y, 0));
    layout.SetVector(boxSize, Vector(w, h, 0));
    layout.SetVector(boxSavedSize, Vector(fullWidth, fullHeight, 0));
    layout.SetInt32(boxPreviewSize, Int32(previewSize));
    layout.SetInt32(boxMode, mode);
    layout.SetInt32(boxGroup, groupId);
    layout.SetInt32(boxLayoutEntry::boxId, boxId);
    layout.SetBool(boxPreviewShown, previewShown);
    layout.SetBool(boxControlsShown, showControls);
    layout.SetString(boxRows, packRows(rows));
    layout.SetInt32(boxRowCount, laidOutRows);
    const Bool keepsView = canOwnShaders(node), isChanged = !stored || !(layout == *stored);
    if (isChanged) recordChange(node);
    if (keepsView) {
        layout.SetVector(canvasView, Vector(view.offset.x, view.offset.y, view.zoom));
        layout.SetVector(canvasSize, Vector(view.size.x, view.size.y, 0));
    }
    if (isChanged || keepsView) node->GetDataInstance()->SetContainer(nodeEntry::boxLayout, layout);
    noStoredLayout = false;
}

Bool GuiBox::readLayout() {
    const BaseContainer* layout = getLayout(getObject());
    noStoredLayout = !layout || !layout->Has(boxPosition) || !layout->Has(boxSize);
    if (!layout) return false;
    unpackRows(layout->GetString(boxRows), rows);
    const Mode storedMode = Mode(layout->GetInt32(boxMode));
    if (storedMode >= full && storedMode <= titleOnly) setMode(storedMode);
    if (!noStoredLayout) {
        const Vector position = layout->GetVector(boxPosition), size = layout->GetVector(boxSize);
        x = position.x, y = position.y;
        w = std::max(size.x, kMinimumWidth), h = std::max(size.y, kTitleHeight);
        const Vector saved = layout->GetVector(boxSavedSize);
        fullWidth = saved.x, fullHeight = saved.y;
    }
    previewSize = layout->GetInt32(boxPreviewSize, 32);
    groupId = layout->GetInt32(boxGroup);
    if (const Int32 storedId = layout->GetInt32(boxLayoutEntry::boxId)) boxId = storedId;
    showControls = layout->GetBool(boxControlsShown, showControls);
    previewShown = layout->GetBool(boxPreviewShown, previewShown);
    isOldLayout = !layout->Has(boxRowCount);
    if (!isOldLayout) { // the stored height fits the rows that were seen then
        laidOutRows = layout->GetInt32(boxRowCount);
        updateLayout(Height::followRows);
    } else {
        const Bool hasOtherRows = layout->Has(boxRows) && layout->GetString(boxRows).GetLength() != std::ssize(rows);
        updateLayout(hasOtherRows ? Height::fromRows : Height::keep);
    }
    return !noStoredLayout;
}

Bool GuiBox::readView(CanvasView& view) const {
    const BaseContainer* layout = getLayout(getObject());
    if (!layout || !canOwnShaders(getObject())) return false;
    const Vector stored = layout->GetVector(canvasView, Vector(250, 200, 1));
    view.offset = {stored.x, stored.y};
    view.zoom = stored.z > 0 ? stored.z : 1;
    if (const Vector size = layout->GetVector(canvasSize); size.x > 0) view.size = {size.x, size.y};
    return true;
}
