// What the right mouse button offers in the live image.
#include "core/dialogs.h"
#include "core/engine/apiUpdate.h"
#include "core/lumoraLive.h"
#include "core/messages.h"
#include "core/nodes/undo.h"
#include "core/objects/document.h"
#include "core/pluginPrefs.h"
#include "gui/popupMenu.h"
#include "materials/matManager.h"
#include "nodeEditor/nodeEditorDialog.h"
#include "plugins/materials/materialFactory.h"
#include "settings/settings.h"
#include "viewer/imageSaving.h"
#include "viewer/picking.h"
#include "viewer/renderDialog.h"
#include "viewer/viewInput.h"
#include "viewer/viewerCommand.h"

#include <algorithm>

namespace {

enum Entry : Int32 {
    previewMode = 10362,
    disablePreview,
    copyMaterial = 900000,
    pasteEntry,
    selectObject,
    nodeEditor,
    pickDepth,
    colorPicker,
    createObjectTag,
    removeObjectTag = 900008,
    selectMaterial,
    materialMenu = 900013,
    createMenu,
    toggleInfo = 900025,
    toggleRegion,
    showInPictureViewer,
    storeImage,
};

struct NewMaterial {
    Int32 entry;
    const char *label, *keyword;
};
constexpr NewMaterial kNewMaterials[] = {
    {900015, "Diffuse", "diffuse"},     {900016, "Glossy", "glossy"},   {900017, "Specular", "specular"},
    {900018, "Metallic", "metal"},      {900019, "Universal", "univ"},  {900021, "Hair", "hair"},
    {900020, "Composite", "composite"}, {900022, "Layered", "layered"}, {900023, "Mix", "mix"},
    {900024, "Clipping", "clip"},
};

void showInNodeEditor(BaseMaterial* material) {
    GetActiveDocument()->SetActiveMaterial(material);
    EventAdd();
    if (openWindow(nodeEditorWindow) && g_nodeEditorDialog) g_nodeEditorDialog->showObjectGraph(material, true, false);
}

void switchPreview(BaseMaterial* material) { // null: off
    matMngr->setPreviewMaterial(material);
    liveController->setMaterialPreviewMode(material != nullptr, material);
    requestApiUpdate(false, "PreviewMode");
}

void switchObjectTag(BaseObject& object) {
    BaseDocument* document = object.GetDocument();
    {
        const UndoStep step(document);
        if (BaseTag* present = object.GetTag(tagType::LumoraObjectTag)) {
            document->AddUndo(undo::UNDOTYPE_DELETE, present);
            present->Remove();
            BaseTag::Free(present);
        } else if (BaseTag* made = object.MakeTag(tagType::LumoraObjectTag)) {
            document->AddUndo(undo::UNDOTYPE_NEW, made);
        }
    }
    EventAdd();
    SpecialEventAdd(privateMessage::startRender);
}

void showPicture() {
    const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
    Bool resized = false;
    if (liveController->copyRenderToBitmap(image.get(), false, 0, 0, 0, 1, liveController->width,
                                           liveController->height, resized))
        ShowBitmap(image.get());
}

} // namespace

void RenderView::contextMenu(const Click& click) {
    constexpr Int32 kFirstHit = 2, kFullInfo = 3;
    lumoraLive& live = *liveController;
    BaseMaterial* material = live.pickMaterial(kFirstHit, click.image.x, click.image.y);
    const BaseMaterial* preview = live.getPreviewMaterial();
    BaseObject* object = click.kind != 0 && !preview ? findPickedObject(click.hit.node) : nullptr;

    BaseContainer menu;
    if (preview) menu.SetString(disablePreview, "Disable Preview mode");
    if (material) {
        menu.SetString(nodeEditor, "Node Editor");
        if (material != preview) menu.SetString(previewMode, "Preview mode");
        BaseContainer section;
        section.SetString(popup::popupTitle, "Material");
        section.SetString(selectMaterial, "Select Material....Ctrl+LMB");
        if (!preview) {
            section.SetString(copyMaterial, "Copy Material......Ctrl+LMB");
            if (copiedMaterial) section.SetString(pasteEntry, "Paste Material.....Ctrl+RMB");
        }
        menu.SetContainer(materialMenu, section);
    }
    if (!preview) {
        BaseContainer section;
        section.SetString(popup::popupTitle, "Create Materials");
        for (const NewMaterial& each : kNewMaterials) section.SetString(each.entry, each.label);
        menu.SetContainer(createMenu, section);
        if (click.kind != 0) {
            if (copiedMaterial && !material) menu.SetString(pasteEntry, "Paste Material.....Ctrl+RMB");
            menu.SetString(selectObject, "Select Object......Shft+LMB");
            menu.SetString(pickDepth, "Pick Dof...........Ctrl+MMB");
        }
        if (object)
            object->GetTag(tagType::LumoraObjectTag) ? menu.SetString(removeObjectTag, "Remove ObjectTag")
                                                     : menu.SetString(createObjectTag, "Create ObjectTag");
    }
    menu.SetString(colorPicker, readoutShown ? "Hide color picker.......'P'" : "Show color picker.......'P'");
    menu.SetString(toggleInfo, "Toggle Info");
    menu.SetString(toggleRegion, live.renderRegionOn ? "Disable Render Region" : "Enable Render Region");
    if (!material) {
        menu.SetString(showInPictureViewer, "Show In Picture Viewer");
        menu.SetString(storeImage, "Store Render Buffer");
    }

    const Int32 chosen = showMenuAtMouse(menu);
    const auto command = [](Int32 id) {
        if (renderDlg) renderDlg->commandDispatch(id, {});
    };
    switch (chosen) {
    case disablePreview:
        return switchPreview(nullptr);
    case previewMode:
        return switchPreview(material);
    case nodeEditor:
        return showInNodeEditor(material);
    case selectMaterial:
        pickMaterialAt(click.image);
        return;
    case copyMaterial:
        copiedMaterial = material;
        return;
    case pasteEntry:
        return pasteMaterial(click);
    case selectObject: {
        Vector position;
        live.pickObject(true, position, click.image.x, click.image.y, click.editor.x, click.editor.y);
        return;
    }
    case pickDepth:
        pickFocusAt(click.image);
        return;
    case createObjectTag:
    case removeObjectTag:
        return switchObjectTag(*object);
    case colorPicker:
        return toggleReadout(click.view);
    case toggleInfo:
        pluginPrefs->infoBarMode = pluginPrefs->infoBarMode == 0 ? kFullInfo : 0;
        writePluginPrefs(pluginPrefs.get());
        SendCoreMessage(privateMessage::newImage);
        return;
    case toggleRegion:
        return command(viewerCommand::renderRegion);
    case showInPictureViewer:
        return showPicture();
    case storeImage:
        return command(viewerCommand::storeBuffer);
    default:
        break;
    }
    const auto* created = std::ranges::find(kNewMaterials, chosen, &NewMaterial::entry);
    if (created == std::end(kNewMaterials)) return;
    BaseMaterial* made = createMaterialByType(created->keyword);
    if (!made) return;
    live.assignMaterialAtPoint(made, click.image.x, click.image.y, click.editor.x, click.editor.y);
    made->Message(nodeMessage::MSG_UPDATE);
    made->Update(true, true);
    EventAdd();
}

// ---- Of a pass button

void RenderView::showPassMenu() {
    enum PassEntry : Int32 { showOutput = 20, mappedPng = 20, linearPng, mappedExr = 30, linearExr };
    const Int32 pass = liveController->displayPassId;
    BaseContainer menu;
    if (pass >= Lumora::renderPass::aovOutput0 && !liveSettings->findPass(pass)) {
        menu.SetString(showOutput, "Show in Node Editor");
        if (showMenuAtMouse(menu) == showOutput)
            SpecialEventAdd(privateMessage::showGraph,
                            reinterpret_cast<std::uintptr_t>(findRenderVideoPost(GetActiveDocument())));
        return;
    }
    menu.SetString(mappedPng, "Save as tonemapped PNG");
    menu.SetString(linearPng, "Save as linear PNG");
    menu.SetString(mappedExr, "Save as tonemapped EXR");
    menu.SetString(linearExr, "Save as linear EXR");
    const Int32 chosen = showMenuAtMouse(menu);
    if (chosen != 0) savePassAs(pass, chosen >= mappedExr, chosen == linearPng || chosen == linearExr);
}
