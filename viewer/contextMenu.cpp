// What the right mouse button offers in the live image.
#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/engine/engineContent.h"
#include "core/liveRender.h"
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
#include "viewer/images/imageTransfer.h"
#include "viewer/picking.h"
#include "viewer/region.h"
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
    leaveFullScreen,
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
    BaseDocument* document = material->GetDocument();
    document->SetActiveMaterial(material);
    if (document != GetActiveDocument()) SetActiveDocument(document); // the node editor follows it
    EventAdd();
    if (openWindow(nodeEditorWindow) && g_nodeEditorDialog) g_nodeEditorDialog->showObjectGraph(material, true);
}

void switchObjectTag(BaseObject& object) {
    BaseDocument* document = object.GetDocument();
    {
        const UndoStep step(document);
        if (BaseTag* present = object.GetTag(pluginId::LumoraObjectTag)) {
            document->AddUndo(undo::UNDOTYPE_DELETE, present);
            present->Remove();
            BaseTag::Free(present);
        } else if (BaseTag* made = object.MakeTag(pluginId::LumoraObjectTag)) {
            document->AddUndo(undo::UNDOTYPE_NEW, made);
        }
    }
    EventAdd();
    showObjectsAgain();
}

void showPicture() {
    const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
    if (copyRenderToBitmap(image.get())) ShowBitmap(image.get());
}

// What lies under the mouse.
struct Target {
    Target(const BLPoint& image, Bool isObject, const Lumora::ApiNode* node)
        : isObject(isObject), material(pickMaterial(pickOne, image.x, image.y)), preview(getPreviewMaterial()),
          object(isObject && !preview ? findPickedObject(node) : nullptr) {}

    Bool isObject;
    BaseMaterial* material;
    const BaseMaterial* preview; // shown in place of the scene
    BaseObject* object;
};

BaseContainer makeMaterialMenu(const Target& target) {
    BaseContainer menu;
    menu.SetString(popup::popupTitle, "Material");
    menu.SetString(selectMaterial, "Select Material....Ctrl+LMB");
    if (target.preview) return menu;
    menu.SetString(copyMaterial, "Copy Material......Ctrl+LMB");
    menu.SetString(pasteEntry, "Paste Material.....Ctrl+RMB");
    return menu;
}

BaseContainer makeCreateMenu() {
    BaseContainer menu;
    menu.SetString(popup::popupTitle, "Create Materials");
    for (const NewMaterial& each : kNewMaterials) menu.SetString(each.entry, each.label);
    return menu;
}

BaseContainer makeMenu(const Target& target, Bool canPaste, Bool readoutShown) {
    BaseContainer menu;
    if (target.preview) menu.SetString(disablePreview, "Disable Preview mode");
    if (target.material) {
        menu.SetString(nodeEditor, "Node Editor");
        if (target.material != target.preview) menu.SetString(previewMode, "Preview mode");
        menu.SetContainer(materialMenu, makeMaterialMenu(target));
    }
    if (!target.preview) {
        menu.SetContainer(createMenu, makeCreateMenu());
        if (target.isObject) {
            if (canPaste && !target.material) menu.SetString(pasteEntry, "Paste Material.....Ctrl+RMB");
            menu.SetString(selectObject, "Select Object......Shft+LMB");
            menu.SetString(pickDepth, "Pick Dof...........Ctrl+MMB");
        }
        if (target.object)
            target.object->GetTag(pluginId::LumoraObjectTag) ? menu.SetString(removeObjectTag, "Remove ObjectTag")
                                                             : menu.SetString(createObjectTag, "Create ObjectTag");
    }
    menu.SetString(colorPicker, readoutShown ? "Hide color picker.......'P'" : "Show color picker.......'P'");
    menu.SetString(toggleInfo, "Toggle Info");
    menu.SetString(toggleRegion, regions->renderOn ? "Disable Render Region" : "Enable Render Region");
    if (!target.material) {
        menu.SetString(showInPictureViewer, "Show In Picture Viewer");
        menu.SetString(storeImage, "Store Render Buffer");
    }
    if (!renderDlg->menuLineStatus) menu.SetString(leaveFullScreen, "Leave Full Screen");
    return menu;
}

void switchInfoBar() {
    constexpr Int32 kFullInfo = 3;
    pluginPrefs->infoBarMode = pluginPrefs->infoBarMode == 0 ? kFullInfo : 0;
    writePluginPrefs(*pluginPrefs);
    SendCoreMessage(privateMessage::newImage);
}

void createMaterialAt(const BLPoint& image, const BLPoint& editor, Int32 entry) {
    const auto* chosen = std::ranges::find(kNewMaterials, entry, &NewMaterial::entry);
    const UndoStep step(getRenderedDocument());
    BaseMaterial* made =
        chosen == std::end(kNewMaterials) ? nullptr : createMaterialByType(chosen->keyword, getRenderedDocument());
    if (!made) return;
    assignMaterialAtPoint(made, image.x, image.y, editor.x, editor.y);
    made->Message(nodeMessage::MSG_UPDATE);
    made->Update(true, true);
    EventAdd();
}

void callCommand(Int32 id) {
    if (renderDlg) renderDlg->commandDispatch(id, {});
}

} // namespace

void RenderView::contextMenu(const Click& click) {
    const Target target(click.image, click.kind != 0, click.hit.node);
    const Int32 chosen = showMenuAtMouse(makeMenu(target, copiedMaterial != nullptr, readoutShown));
    switch (chosen) {
    case disablePreview:
        return setMaterialPreviewMode(false, nullptr);
    case previewMode:
        return setMaterialPreviewMode(true, target.material);
    case nodeEditor:
        return showInNodeEditor(target.material);
    case selectMaterial:
        pickMaterialAt(click.image);
        return;
    case copyMaterial:
        copiedMaterial = target.material;
        return;
    case pasteEntry:
        return pasteMaterial(click);
    case selectObject: {
        Vector position;
        pickObject(true, position, click.image.x, click.image.y, click.editor.x, click.editor.y);
        return;
    }
    case pickDepth:
        pickFocusAt(click.image);
        return;
    case createObjectTag:
    case removeObjectTag:
        return switchObjectTag(*target.object);
    case colorPicker:
        return toggleReadout(click.view);
    case toggleInfo:
        return switchInfoBar();
    case toggleRegion:
        return callCommand(viewerCommand::renderRegion);
    case showInPictureViewer:
        return showPicture();
    case storeImage:
        return callCommand(viewerCommand::storeBuffer);
    case leaveFullScreen:
        return callCommand(viewerCommand::fullScreen);
    default:
        return createMaterialAt(click.image, click.editor, chosen);
    }
}

// ---- Of a pass button

void RenderView::showPassMenu() {
    enum PassEntry : Int32 { showOutput = 20, mappedPng = 20, linearPng, mappedExr = 30, linearExr };
    const Int32 pass = shownPass->id;
    BaseContainer menu;
    if (pass >= Lumora::renderPass::aovOutput0 && !liveSettings->findPass(pass)) {
        menu.SetString(showOutput, "Show in Node Editor");
        if (showMenuAtMouse(menu) == showOutput)
            SpecialEventAdd(privateMessage::showGraph,
                            reinterpret_cast<std::uintptr_t>(findRenderVideoPost(getRenderedDocument())));
        return;
    }
    menu.SetString(mappedPng, "Save as tonemapped PNG");
    menu.SetString(linearPng, "Save as linear PNG");
    menu.SetString(mappedExr, "Save as tonemapped EXR");
    menu.SetString(linearExr, "Save as linear EXR");
    const Int32 chosen = showMenuAtMouse(menu);
    if (chosen != 0) savePassAs(pass, chosen >= mappedExr, chosen == linearPng || chosen == linearExr);
}
