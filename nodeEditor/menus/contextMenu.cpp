// The menu of a right click: nodes to add on the empty canvas, and what can be done to a box and the selected ones.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/liveRender.h"
#include "core/messages.h"
#include "core/nodes/parameter.h"
#include "core/nodes/undo.h"
#include "gui/nodeChoice.h"
#include "gui/popupMenu.h"
#include "materials/matManager.h"
#include "materials/materialMaintenance.h"
#include "nodeEditor/canvas/nodeGraphArea.h"
#include "nodeEditor/menus/insertNode.h"
#include "nodeEditor/menus/materialGraph.h"
#include "nodeEditor/nodeEditorDialog.h"

#include <algorithm>

namespace {

constexpr Int32 kFirstPin = 10420, kPinCount = 1000; // entries for the rows of a box

struct Target {
    NodeGraphArea& canvas;
    GuiBox* box; // the clicked one; on the empty canvas the first that is selected
    std::vector<GuiBox*> selected;
};

// ---- Actions

void setValues(const Target& target, Int32 parameter, Int32 value, Int32 onlyType = 0) {
    for (const GuiBox* box : target.selected) {
        BaseList2D* node = box->getObject();
        if (!node || (onlyType && node->GetType() != onlyType) || getPrmInt(node, parameter, 0) == value) continue;
        recordChange(node);
        setPrmInt(node, parameter, value);
        node->Message(nodeMessage::changed);
    }
}

void setBakeMode(const Target& target, Int32 mode) {
    setValues(target, nodeEntry::bakeMode, mode);
}

void setMaterialKind(const Target& target, Int32 kind) {
    setValues(target, nodes::universalMaterial::kind, kind, pluginId::LumoraMaterial);
}

void setPreviewMode(const Target& target, Int32 on) {
    setMaterialPreviewMode(on != 0, on ? target.box->getMaterial() : nullptr);
}

void setSolo(const Target& target, Int32 on) {
    on ? target.canvas.enableSolo() : target.canvas.disableSolo();
}

void applyToObjects(const Target& target, Int32) {
    BaseDocument* document = target.canvas.getOpenDocument();
    AtomArray objects;
    document->GetActiveObjects(objects);
    for (BaseList2D* object : objects)
        assignMaterialToObject(document, static_cast<BaseObject*>(object), nullptr, target.box->getMaterial());
    for (BaseList2D* object : objects)
        document->SetActiveObject(static_cast<BaseObject*>(object), BaseDocument::selectionAdd);
}

void selectMaterial(const Target& target, Int32) {
    target.canvas.getOpenDocument()->SetActiveMaterial(target.box->getMaterial());
}

void addWired(const Target& target, Int32 pluginId) {
    insertWiredNode(target.canvas, pluginId);
}

void addComposite(const Target& target, Int32) {
    insertCompositeTexture(target.canvas);
}

void align(const Target& target, Int32 inRow) {
    target.canvas.alignSelBoxes(inRow != 0);
}

void copy(const Target& target, Int32) {
    target.canvas.copySelBoxes();
}

void paste(const Target& target, Int32) {
    target.canvas.pasteTempBoxes();
}

void remove(const Target& target, Int32) {
    target.canvas.deleteBoxes(target.selected);
}

// The wires among them stay.
void detach(const Target& target, Int32) {
    const auto isSelected = [&](Int32 id) {
        const GuiBox* box = target.canvas.getShownBox(target.canvas.findBoxById(id)); // or the group that holds it
        return box && box->selected;
    };
    for (const BoxConnection& line : std::vector(target.canvas.lines))
        if (isSelected(line.fromBoxId) != isSelected(line.toBoxId))
            target.canvas.disconnectBoxes(line.toBoxId, line.toPin);
}

void rename(const Target& target, Int32) {
    target.canvas.renameSelectedBoxes();
}

void selectHierarchy(const Target& target, Int32) {
    target.canvas.selectAllBoxes(false);
    for (GuiBox* box : target.selected) target.canvas.selectHierarchy(box);
    target.canvas.showSelected();
}

void arrange(const Target& target, Int32) {
    target.canvas.autoArrange(target.box);
}

void showContent(const Target& target, Int32 on) {
    target.canvas.enterGroup(on ? target.box->boxId : 0);
}

void group(const Target& target, Int32) {
    groupBoxes(target.canvas, target.selected);
}

void unGroup(const Target& target, Int32) {
    target.canvas.UnGroupSelBoxes(target.selected);
}

void changeOutputs(const Target& target, Int32 add) {
    for (GuiBox* box : target.selected)
        add ? target.canvas.addGroupOutput(*box) : target.canvas.removeGroupOutput(*box);
}

// One of the box's inputs: that the closed group shows, or does not show yet. Null: none is chosen.
BoxPin* chooseInput(const Target& target, Bool isShown) {
    if (!target.box) return nullptr;
    BaseContainer menu;
    for (Int32 i = 0; i < Int32(target.box->rows.size()); ++i) {
        const BoxPin& row = target.box->rows[std::size_t(i)];
        if (row.kind != BoxPin::input || !row.available || row.linkParamId == -1) continue;
        if (row.groupName.IsEmpty() != isShown) menu.SetString(kFirstPin + i, isShown ? row.groupName : row.label);
    }
    return menu.GetCount() > 0 ? target.box->rowAt(showMenuAtMouse(menu) - kFirstPin) : nullptr;
}

void addInput(const Target& target, Int32) {
    if (BoxPin* row = chooseInput(target, false)) row->groupName = row->label;
}
void removeInput(const Target& target, Int32) {
    if (BoxPin* row = chooseInput(target, true)) row->groupName = {};
}
void renameInput(const Target& target, Int32) {
    BoxPin* row = chooseInput(target, true);
    String name = row ? row->groupName : String();
    if (row && RenameDialog(name) && !name.IsEmpty()) row->groupName = name;
}
void renameOutput(const Target& target, Int32) {
    if (target.box) RenameDialog(target.box->outputName);
}

void showNodeGraph(const Target& target, Int32) {
    showMaterialGraph(*target.box->getMaterial());
}

void saveIvex(const Target& target, Int32) {
    saveMaterialPackage(*target.box->getMaterial());
}

void savePreset(const Target& target, Int32) {
    saveAsPreset(target.canvas.getSelectedObjects());
}

void convert(const Target& target, Int32) {
    convertToSubMaterial(target.canvas, *target.box);
}

void toggleNode(const Target& target, Int32) {
    SpecialEventAdd(privateMessage::toggleNode, UInt64(reinterpret_cast<std::uintptr_t>(target.box)));
}

void showPreviews(const Target& target, Int32 on) {
    target.canvas.setPreviewOfBoxes(true, on != 0);
}

void showFully(const Target& target, Int32) {
    for (GuiBox* box : target.selected) {
        box->setMode(GuiBox::full);
        box->updateLayout(GuiBox::Height::fromRows);
    }
}

void showPins(const Target& target, Int32 on) {
    for (GuiBox* box : target.selected) box->setRowsShown(on != 0);
    showFully(target, 0);
}

void togglePin(const Target& target, Int32 index) {
    BoxPin& pin = target.box->rows[std::size_t(index)];
    pin.shown = !pin.shown;
    target.box->updateLayout(GuiBox::Height::fromRows);
}

void toggleControls(const Target& target, Int32) {
    for (GuiBox* box : target.selected) box->toggleControls();
    showFully(target, 0);
}

void showHelp(const Target& target, Int32) {
    target.selected.front()->showHelp();
}

// ---- Entries

enum Need : UInt32 { // of an entry
    always = 0,
    onMaterial = 1 << 0,
    onMain = 1 << 1,     // a material with kinds
    canPreview = 1 << 2, // a material, and not the one that is previewed
    previewing = 1 << 3,
    canSolo = 1 << 4,
    soloing = 1 << 5,
    hostShader = 1 << 6,
    noiseOrGradient = 1 << 7,
    noise = 1 << 8,
    enabled = 1 << 9,
    disabled = 1 << 10,
    previewShown = 1 << 11,
    previewHidden = 1 << 12,
    copied = 1 << 13,
    inGroup = 1 << 14,    // the canvas shows the content of one
    onGroup = 1 << 15,    // and no material is selected
    canGroup = 1 << 16,   // at the top level, without materials and groups
    canUnGroup = 1 << 17, // as before, with a group
    someSelected = 1 << 18,
};

struct Entry {
    Int32 id;
    const char* label;
    void (*run)(const Target&, Int32 value); // null: a sub-menu
    Int32 value = 0;
    UInt32 needs = always;
    Int32 menu = 0; // that holds it
};

constexpr Int32 kOutputs = 10390, kInputs = 10391, kEdit = 10387, kBaking = 10388, kBakeSizes = 10389, kKinds = 10392,
                kPins = 10399, kAdd = 10406, kAlign = 10416;

// clang-format off
constexpr Entry kGroupMenu[] = { // on the empty canvas too, for the selected box
    {10405, "Close group", showContent, false, inGroup},
    {kOutputs, "Outputs", nullptr, 0, inGroup},
    {10410, "Add", changeOutputs, true, always, kOutputs},
    {10411, "Delete", changeOutputs, false, always, kOutputs},
    {10412, "Rename", renameOutput, 0, always, kOutputs},
    {kInputs, "Inputs", nullptr, 0, inGroup},
    {10413, "Add", addInput, 0, always, kInputs},
    {10414, "Delete", removeInput, 0, always, kInputs},
    {10415, "Rename", renameInput, 0, always, kInputs},
};
constexpr Entry kBoxMenu[] = {
    {10362, "Preview mode", setPreviewMode, true, canPreview},
    {10363, "Disable preview mode", setPreviewMode, false, previewing},
    {10359, "Solo node   'D'", setSolo, true, canSolo},
    {10360, "Disable solo node    'D'", setSolo, false, soloing},
    {10361, "Apply to objects", applyToObjects, 0, onMaterial},
    {10404, "Show group content", showContent, true, onGroup},
    {10385, "UnGroup items", unGroup, 0, canUnGroup},
    {10384, "Group items", group, 0, canGroup},
    {kAdd, "Add to selected", nullptr},
    {10407, "Transform", addWired, pluginId::Transform, always, kAdd},
    {10408, "Projection", addWired, pluginId::TextureProjection, always, kAdd},
    {10409, "Composite texture", addComposite, 0, always, kAdd},
    {kAlign, "Align nodes", nullptr},
    {10417, "Horizontal", align, false, always, kAlign},
    {10418, "Vertical", align, true, always, kAlign},
    {kEdit, "Edit", nullptr},
    {10365, "Copy", copy, 0, always, kEdit},
    {10366, "Paste", paste, 0, always, kEdit},
    {10367, "Delete", remove, 0, always, kEdit},
    {10368, "Detach", detach, 0, always, kEdit},
    {10356, "Rename", rename, 0, always, kEdit},
    {kBaking, "OSL/baking mode", nullptr, 0, hostShader},
    {10369, "Use global parameter", setBakeMode, 0, always, kBaking},
    {10370, "Enable OSL script", setBakeMode, 2, noiseOrGradient, kBaking},
    {10371, "Enable Cinema 4D noise", setBakeMode, 3, noise, kBaking},
    {kBakeSizes, "Bake it", nullptr, 0, always, kBaking},
    {10373, "128px", setBakeMode, 128, always, kBakeSizes},
    {10374, "256px", setBakeMode, 256, always, kBakeSizes},
    {10375, "512px", setBakeMode, 512, always, kBakeSizes},
    {10376, "1024px", setBakeMode, 1024, always, kBakeSizes},
    {10377, "2048px", setBakeMode, 2048, always, kBakeSizes},
    {10378, "4096px", setBakeMode, 4096, always, kBakeSizes},
    {10379, "8192px", setBakeMode, 8192, always, kBakeSizes},
    {10381, "Select hierarchy", selectHierarchy},
    {10250, "Auto arrange selected", arrange},
    {10251, "Convert to sub_material", convert, 0, onMain},
    {10380, "Select Material", selectMaterial, 0, onMaterial},
    {10382, "Material Nodegraph", showNodeGraph, 0, onMaterial},
    {10383, "Save Material As Ivex", saveIvex, 0, onMaterial},
    {kKinds, "Change Material Type", nullptr, 0, onMain},
    {10393, "Diffuse", setMaterialKind, nodes::materialKind::diffuse, always, kKinds},
    {10394, "Glossy", setMaterialKind, nodes::materialKind::glossy, always, kKinds},
    {10395, "Specular", setMaterialKind, nodes::materialKind::specular, always, kKinds},
    {10396, "Metallic", setMaterialKind, nodes::materialKind::metallic, always, kKinds},
    {10397, "Universal", setMaterialKind, nodes::materialKind::universal, always, kKinds},
    {10398, "Toon", setMaterialKind, nodes::materialKind::toon, always, kKinds},
    {10358, "Enable node", toggleNode, 0, disabled},
    {10358, "Disable node", toggleNode, 0, enabled},
    {10357, "Disable preview", showPreviews, false, previewShown},
    {10357, "Enable preview", showPreviews, true, previewHidden},
    {kPins, "Pins", nullptr},
    {10400, "Hide all", showPins, false, always, kPins},
    {10401, "Show all", showPins, true, always, kPins},
    {10402, "Toggle parameters", showFully, 0, always, kPins},
    {10403, "Toggle GUI", toggleControls, 0, always, kPins},
};
constexpr Entry kCanvasMenu[] = {
    {10360, "Disable Solo node    'D'", setSolo, false, soloing},
    {10366, "Paste...", paste, 0, copied},
};
constexpr Entry kLastEntries[] = { // of both menus
    {10386, "Save as preset", savePreset, 0, someSelected},
    {10364, "Help (ctrl+F1)", showHelp, 0, someSelected},
};
// clang-format on

UInt32 findFacts(const Target& target) {
    UInt32 facts = 0;
    const auto note = [&](Need need, Bool holds) {
        if (holds) facts |= need;
    };
    const BaseList2D* soloNode = matMngr->getSoloObject();
    const BaseMaterial* previewed = matMngr->getPreviewMaterial();
    note(soloing, soloNode);
    note(copied, !target.canvas.clipboardBoxes.empty());
    note(someSelected, !target.selected.empty());
    note(inGroup, target.canvas.currentGroup != 0);
    const GuiBox* box = target.box;
    if (!box) return facts;
    const Bool hasMaterial = std::ranges::any_of(target.selected, &GuiBox::ownsShaders);
    const Bool hasGroup = std::ranges::any_of(target.selected, &GuiBox::isGroup);
    note(onGroup, !hasMaterial && box->isGroup());
    note(hasGroup ? canUnGroup : canGroup, !hasMaterial && target.canvas.currentGroup == 0);
    const BaseMaterial* material = box->getMaterial();
    note(onMaterial, material);
    note(onMain, material && box->hostPluginId == pluginId::LumoraMaterial);
    note(canPreview, material && material != previewed);
    note(previewing, previewed);
    note(canSolo, !box->ownsShaders && box->getObject() != soloNode);
    note(box->nodeDisabled ? disabled : enabled, true);
    note(box->previewShown ? previewShown : previewHidden, true);
    Bool isBaked = false;
    for (const GuiBox* each : target.selected) {
        const Int32 type = each->hostPluginId;
        note(noise, type == shaderType::noiseShader);
        note(noiseOrGradient, type == shaderType::noiseShader || type == shaderType::gradientShader);
        if (each->category == NODECAT_HOSTSHADER) isBaked = type != shaderType::vertexMapShader;
    }
    note(hostShader, isBaked || facts & noiseOrGradient);
    return facts;
}

void addPins(BaseContainer& menu, const GuiBox& box) {
    for (Int32 i = 0; i < std::min(Int32(box.rows.size()), kPinCount); ++i)
        if (const BoxPin& pin = box.rows[std::size_t(i)]; pin.available && pin.kind != BoxPin::section)
            menu.SetString(kFirstPin + i, pin.label + (pin.shown ? "&c&" : ""));
}

void addEntries(BaseContainer& menu, std::span<const Entry> entries, Int32 parent, UInt32 facts, const GuiBox* box) {
    for (const Entry& entry : entries) {
        if (entry.menu != parent || (entry.needs & facts) != entry.needs) continue;
        if (entry.run) {
            menu.SetString(entry.id, entry.label);
            continue;
        }
        BaseContainer inner;
        inner.SetString(popup::popupTitle, entry.label);
        addEntries(inner, entries, entry.id, facts, box);
        if (entry.id == kPins) addPins(inner, *box);
        menu.SetContainer(entry.id, inner);
    }
}

} // namespace

void NodeEditorDialog::showContextMenu(GuiBox* box) {
    BaseDocument* document = canvas->getOpenDocument();
    if (!document) return;
    const std::vector<GuiBox*> selected = canvas->collectSelectedBoxes();
    const Target target{*canvas, box || selected.empty() ? box : selected.front(), selected};
    std::vector<Entry> entries(std::begin(kGroupMenu), std::end(kGroupMenu));
    const std::span<const Entry> others = box ? std::span<const Entry>(kBoxMenu) : kCanvasMenu;
    entries.insert(entries.end(), others.begin(), others.end());
    const UInt32 facts = findFacts(target);
    BaseContainer menu;
    addEntries(menu, entries, 0, facts, box);
    if (!box) addShaderTypes(menu, kAnyCategory);
    addEntries(menu, kLastEntries, 0, facts, box);
    entries.insert(entries.end(), std::begin(kLastEntries), std::end(kLastEntries));
    const Int32 chosen = showMenuAtMouse(menu, popup::POPUP_EXECUTECOMMANDS);
    if (chosen <= 0) return;

    const UndoStep step(document);
    const auto entry = std::ranges::find_if(
        entries, [&](const Entry& each) { return each.id == chosen && (each.needs & facts) == each.needs; });
    const auto& catalog = *nodeCatalog;
    if (entry != entries.end())
        entry->run(target, entry->value);
    else if (box)
        togglePin(target, chosen - kFirstPin);
    else if (const auto node = std::ranges::find(catalog, chosen, &NodeCatalogEntry::pluginId); node != catalog.end())
        insertNode(*canvas, *node, canvas->view.toCanvas(canvas->pointerPos));
    canvas->writeBoxValuesToC4D();
    EventAdd();
    canvas->Redraw();
}
