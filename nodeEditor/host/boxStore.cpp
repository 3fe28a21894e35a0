// The layout of a box, kept in the container of its node and so saved with the document.
#include "catalogues/pluginIds.h"
#include "core/nodes/container.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/shaderTree.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "nodeEditor/canvas/boxGraph.h"

using namespace boxLayoutEntry;

namespace {

constexpr Int32 kLastNumber = 0x7FFF; // of a box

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

// Of an older file. Its numbers belong to one canvas: they hold among the shaders of one owner, and where the outputs
// of a group lead to that owner. On the canvas of a mix, groups came into its first material.
BaseLink findOldGroup(BaseList2D* node, Int32 number) {
    BaseList2D* owner = getShaderOwner(node);
    const BaseDocument* document = node->GetDocument();
    if (number <= 0 || !document) return {};
    std::vector<BaseList2D*> shaders;
    collectShaderTree(shaders, owner, true);
    for (BaseMaterial* each = document->GetFirstMaterial(); each; each = each->GetNext())
        collectShaderTree(shaders, each, true);
    for (BaseList2D* shader : shaders)
        if (shader->GetType() == pluginId::NodeGraphTexture && getStoredBoxId(shader) == number &&
            (getShaderOwner(shader) == owner || getShaderOwner(getPrmLink(shader, groupLink::firstOutput)) == owner))
            return shader;
    return {};
}

} // namespace

void GuiBox::writeLayout(const CanvasView& view, Bool ownsCanvas, Int32 groupNumber) {
    BaseList2D* node = getObject();
    if (!node) return;
    const BaseContainer* stored = getLayout(node);
    BaseContainer layout = stored ? *stored : BaseContainer(); // with what others keep there
    if (const Vector before = layout.GetVector(boxPosition);
        !layout.Has(boxPosition) || before.x + origin.x != x || before.y + origin.y != y)
        layout.SetVector(boxPosition, Vector(x - origin.x, y - origin.y, 0));
    layout.SetVector(boxSize, Vector(w, h, 0));
    layout.SetVector(boxSavedSize, Vector(fullWidth, fullHeight, 0));
    layout.SetInt32(boxPreviewSize, Int32(previewSize));
    layout.SetInt32(boxMode, mode);
    layout.SetBool(boxPreviewShown, previewShown);
    layout.SetBool(boxControlsShown, showControls);
    layout.SetString(boxRows, packRows(rows));
    layout.SetInt32(boxRowCount, laidOutRows);
    BaseContainer inputs;
    for (const BoxPin& row : rows)
        if (!row.groupName.IsEmpty()) inputs.SetString(row.linkParamId, row.groupName);
    if (inputs.GetCount() > 0)
        layout.SetContainer(groupInputs, inputs);
    else
        layout.RemoveData(groupInputs);
    if (outputName.IsEmpty())
        layout.RemoveData(groupOutput);
    else
        layout.SetString(groupOutput, outputName);
    layout.SetInt32(oldId, number);
    layout.SetInt32(oldGroup, groupNumber);
    if (group == BaseLink())
        layout.RemoveData(boxGroup);
    else
        layout.SetData(boxGroup, GeData(group));
    const Bool keepsView = ownsCanvas && canOwnShaders(node);
    const Bool isChanged = !stored || !(layout == *stored);
    if (isChanged) recordChange(node);
    if (keepsView) {
        layout.SetVector(canvasView,
                         Vector(view.offset.x + origin.x * view.zoom, view.offset.y + origin.y * view.zoom, view.zoom));
        layout.SetVector(canvasSize, Vector(view.size.x, view.size.y, 0));
    }
    if (isChanged || keepsView) node->GetDataInstance()->SetContainer(nodeEntry::boxLayout, layout);
    noStoredLayout = false;
}

Bool GuiBox::readLayout() {
    const BaseContainer* layout = getLayout(getObject());
    noStoredLayout = !layout || !layout->Has(boxPosition) || !layout->Has(boxSize);
    group = {};
    outputName = {};
    if (!layout) return false;
    if (const Int32 stored = layout->GetInt32(oldId); stored > 0 && stored <= kLastNumber) number = stored;
    unpackRows(layout->GetString(boxRows), rows);
    outputName = layout->GetString(groupOutput);
    const BaseContainer inputs = layout->GetContainer(groupInputs);
    for (BoxPin& row : rows)
        if (row.kind == BoxPin::input && !isGroup()) row.groupName = inputs.GetString(row.linkParamId);
    const Mode storedMode = Mode(layout->GetInt32(boxMode));
    if (storedMode >= full && storedMode <= titleOnly) setMode(storedMode);
    if (!noStoredLayout) {
        const Vector position = layout->GetVector(boxPosition), size = layout->GetVector(boxSize);
        x = position.x + origin.x, y = position.y + origin.y;
        w = std::max(size.x, kMinimumWidth), h = std::max(size.y, kTitleHeight);
        const Vector saved = layout->GetVector(boxSavedSize); // the engine's nodes do not bring it
        if (saved.y > 0) fullWidth = saved.x, fullHeight = saved.y;
    }
    previewSize = layout->GetInt32(boxPreviewSize, 32);
    const BaseLink* link = layout->GetData(boxGroup).GetBaseLink();
    group = link ? *link : findOldGroup(getObject(), layout->GetInt32(oldGroup));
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
    if (!layout || !layout->Has(canvasView) || !canOwnShaders(getObject())) return false;
    const Vector stored = layout->GetVector(canvasView);
    view.offset = {stored.x, stored.y};
    view.zoom = stored.z > 0 ? stored.z : 1;
    if (const Vector size = layout->GetVector(canvasSize); size.x > 0) view.size = {size.x, size.y};
    return true;
}
