#include "tools/lightManager.h"

#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/messages.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderTree.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "core/objects/tag.h"
#include "gui/dialogGadget.h"
#include "res/description/LumoraObjectTag.h"

#include <algorithm>

namespace {

enum Gadget : Int32 {
    outerGroup = 13060,
    passGroup,
    selectedGroup,
    optionsGroup,
    objectsGroup,
    lightTree,
    attributeView,
    includeList,
    excludeList,
    attributesCheck,
    nodeEditorCheck,
    syncCheck,
    selectedTitle = 13073,
    selectedText,
};

constexpr Int32 kHalf = 50;  // of the window for the attributes
constexpr Int32 kTimer = 50; // milliseconds between looks at what was clicked
constexpr char kObjectsTitle[] = "In/Exclusion of objects for Light pass ID:";

// ---- What a light pass shows of an object

Int32 findSwitch(Int32 pass) {
    enum Place : Int32 { sun, environment, firstOfLights };
    return objectTagParam::firstLightPass + (pass < 0 ? environment : pass == 0 ? sun : firstOfLights + pass - 1);
}

Bool takesAll(const BaseTag& tag) {
    return getPrmInt(&tag, objectTagParam::lightPassMode, objectTagParam::lightPassesAll) !=
           objectTagParam::lightPassesChosen;
}

Bool takesPart(const BaseTag& tag, Int32 pass) {
    return takesAll(tag) || getPrmBool(&tag, findSwitch(pass), false);
}

void setTakesPart(BaseTag& tag, Int32 pass, Bool on) {
    constexpr Int32 kLast = 8;
    if (takesPart(tag, pass) == on) return;
    recordChange(&tag);
    if (takesAll(tag)) { // until now the switches did not count
        for (Int32 each = -1; each <= kLast; ++each) tag.SetParameter(findSwitch(each), true);
        tag.SetParameter(objectTagParam::lightPassMode, Int32(objectTagParam::lightPassesChosen));
    }
    tag.SetParameter(findSwitch(pass), on);
    tag.Message(nodeMessage::changed);
}

String describeSelection(Int32 objects, Int32 emissions) {
    if (objects == 0 && emissions == 0) return "No selection";
    String text;
    if (objects > 0) text = numberText(objects) + " objects";
    if (emissions > 0) text = text + (objects > 0 ? ", " : "") + numberText(emissions) + " emissions";
    return text + " selected.";
}

} // namespace

// ---- Layout

void LightManagerDialog::addObjectLists() {
    constexpr Int32 kListHeight = 60;
    BaseContainer accepted;
    accepted.SetInt32(baseType::object, 1);
    GroupBegin(objectsGroup, layoutFlag::fillWidth, 2, 0, kObjectsTitle + String("1"));
    GroupBorder(groupBorder::groupBorder7);
    GroupBorderSpace(4, 4, 4, 4);
    const auto add = [&](Int32 id, const char* title, const char* name) {
        GroupBegin(0, layoutFlag::fillWidth, 1);
        AddStaticText(0, layoutFlag::fitWidth, 0, 0, title);
        AddSeparator(0);
        AddCustomGui(id, customGui::guiInExclude, name, layoutFlag::fillWidth, 0, kListHeight, accepted);
        GroupEnd();
    };
    add(includeList, "Included objects", "Include");
    add(excludeList, "Excluded objects", "Exclude");
    GroupEnd();
}

void LightManagerDialog::addAttributePanel() {
    constexpr Int32 kWidth = 150;
    GroupBegin(selectedGroup, layoutFlag::fillBoth, 1);
    AddStaticText(selectedTitle, layoutFlag::fillWidth, 0, 0, "Selected lights/emissions");
    AddStaticText(selectedText, layoutFlag::fillWidth, 0, 0, ".....");
    AddSeparator(0);
    BaseContainer folding;
    folding.SetBool(descriptionGuiSetting::DESCRIPTION_ALLOWFOLDING, true);
    AddCustomGui(attributeView, customGui::CUSTOMGUI_DESCRIPTION, {}, layoutFlag::fillBoth, kWidth, 0, folding);
    GroupEnd();
}

Bool LightManagerDialog::CreateLayout() {
    constexpr Int32 kTreeWidth = 300, kTreeHeight = 320;
    SetTitle("Lumora light manager (WIP)");
    GroupBegin(outerGroup, layoutFlag::fillBoth, 2, 0, {}, groupFlag::BFV_GRIDGROUP_ALLOW_WEIGHTS);
    GroupBegin(passGroup, layoutFlag::fillBoth, 1, 0, "Light pass assignment");
    GroupBorderSpace(4, 4, 4, 4);
    BaseContainer settings;
    for (const Int32 id : {treeSetting::header, treeSetting::movableColumns, treeSetting::fixedLayout,
                           treeSetting::resizableHeader, treeSetting::alternatingRows, treeSetting::tver})
        settings.SetBool(id, true);
    auto* view = static_cast<TreeViewGui*>(AddCustomGui(lightTree, customGui::guiTreeView, "tree", layoutFlag::fillBoth,
                                                        kTreeWidth, kTreeHeight, settings));
    addObjectLists();
    GroupBegin(optionsGroup, layoutFlag::fillWidth, 3, 0, "Options");
    AddCheckBox(attributesCheck, 0, 0, 0, "Attributes");
    AddCheckBox(syncCheck, 0, 0, 0, "Synch. selection");
    AddCheckBox(nodeEditorCheck, 0, 0, 0, "Show in NE.");
    GroupEnd();
    GroupEnd();
    addAttributePanel();
    GroupEnd();
    if (!view || !tree.attach(view)) return false;

    SetBool(attributesCheck, attributesShown);
    SetBool(syncCheck, syncsSelection);
    SetBool(nodeEditorCheck, inNodeEditor);
    showAttributes();
    setDocument(GetActiveDocument());
    SetTimer(kTimer);
    return true;
}

void LightManagerDialog::showAttributes() {
    HideElement(selectedGroup, !attributesShown);
    setSplit(this, outerGroup, attributesShown ? kHalf : 0);
}

// ---- Following the document

void LightManagerDialog::setDocument(BaseDocument* newDocument) {
    document = newDocument;
    tree.show(newDocument, syncsSelection);
    refillInExclude();
}

Bool LightManagerDialog::CoreMessage(Int32 id, const BaseContainer& message) {
    if (id == coreMessage::EVMSG_CHANGE) setDocument(GetActiveDocument());
    return GeDialog::CoreMessage(id, message);
}

void LightManagerDialog::Timer(const BaseContainer&) {
    if (std::exchange(tree.columnsChanged, false)) tree.showColumns();
    if (std::exchange(tree.selectionChanged, false)) syncSelection();
    if (std::exchange(listedPass, tree.chosenPass) != tree.chosenPass) {
        SetString(objectsGroup, kObjectsTitle + LightList::nameOf(listedPass));
        refillInExclude();
    }
    SetTimer(kTimer);
}

Bool LightManagerDialog::AskClose() {
    tree.show(nullptr, false);
    SpecialEventAdd(privateMessage::lightManagerClosed);
    return false;
}

Bool LightManagerDialog::Command(Int32 id, const BaseContainer&) {
    switch (id) {
    case includeList: { // what was taken out of it takes no part
        const std::vector<BaseList2D*> listed = getListed(includeList);
        std::vector<BaseList2D*> removed;
        for (const auto& tag : tree.getLights().objectTags)
            if (const BaseTag* each = tag; each && std::ranges::count(included, each->GetObject()) &&
                                           !std::ranges::count(listed, each->GetObject()))
                removed.push_back(each->GetObject());
        const UndoStep step(document);
        setTakesPart(listed, true);
        setTakesPart(removed, false);
        break;
    }
    case excludeList: {
        const UndoStep step(document);
        setTakesPart(getListed(excludeList), false);
        break;
    }
    case attributesCheck:
        GetBool(id, attributesShown);
        showAttributes();
        tree.selectionChanged = true;
        break;
    case nodeEditorCheck:
        GetBool(id, inNodeEditor);
        break;
    case syncCheck:
        GetBool(id, syncsSelection);
        break;
    default:
        break;
    }
    return true;
}

// ---- Objects of a light pass

std::vector<BaseList2D*> LightManagerDialog::getListed(Int32 gadget) {
    std::vector<BaseList2D*> objects;
    auto* list = FindCustomGui<InExcludeGui>(gadget, customGui::guiInExclude);
    const GeData value = list ? list->GetData() : GeData();
    if (const auto* data = value.GetCustomData<InExcludeData>())
        for (Int32 i = 0; i < data->GetObjectCount(); ++i)
            if (BaseList2D* object = data->ObjectFromIndex(document, i)) objects.push_back(object);
    return objects;
}

void LightManagerDialog::setTakesPart(const std::vector<BaseList2D*>& objects, Bool on) {
    for (BaseList2D* object : objects)
        if (BaseTag* tag = object->IsInstanceOf(baseType::object)
                               ? findTag(static_cast<BaseObject*>(object), pluginId::LumoraObjectTag)
                               : nullptr)
            ::setTakesPart(*tag, listedPass, on);
    EventAdd();
}

void LightManagerDialog::refillInExclude() {
    std::vector<BaseList2D*> members;
    for (const auto& tag : tree.getLights().objectTags)
        if (const BaseTag* each = tag; each && takesPart(*each, listedPass)) members.push_back(each->GetObject());
    if (members == included && getListed(includeList) == members && getListed(excludeList).empty()) return;
    included = members;
    InExcludeData list;
    for (const BaseList2D* object : members) list.InsertObject(object);
    if (auto* gadget = FindCustomGui<InExcludeGui>(includeList, customGui::guiInExclude)) gadget->SetData(list);
    if (auto* gadget = FindCustomGui<InExcludeGui>(excludeList, customGui::guiInExclude))
        gadget->SetData(InExcludeData());
}

// ---- Selection

struct LightManagerDialog::Selection {
    AtomArray shown;
    Int32 objects = 0, emissions = 0;
    BaseMaterial* material = nullptr; // of the last emission
    BaseList2D* emission = nullptr;
};

void LightManagerDialog::selectLight(const LightItem& light, Selection& selection) {
    BaseList2D* settings = LightList::findSettings(light);
    const Int32 mode = selection.objects++ == 0 ? selectMode::selectNew : selectMode::selectAdd;
    selection.shown.Append(settings ? settings : light.node.get());
    if (!syncsSelection) return;
    if (settings)
        document->SetActiveTag(static_cast<BaseTag*>(settings), mode);
    else
        document->SetActiveObject(static_cast<BaseObject*>(light.node.get()), mode);
}

void LightManagerDialog::selectEmission(const LightItem& emission, Selection& selection) {
    BaseList2D* shader = emission.node;
    const Int32 mode = selection.emissions++ == 0 ? selectMode::selectNew : selectMode::selectAdd;
    selection.shown.Append(shader);
    if (!syncsSelection) return;
    for (BaseMaterial* material = document->GetFirstMaterial(); material; material = material->GetNext()) {
        if (!ownsShader(material, shader)) continue;
        document->SetActiveMaterial(material, mode);
        selection.material = material;
        selection.emission = shader;
    }
}

void LightManagerDialog::syncSelection() {
    if (!document) return;
    Selection selection;
    for (const LightItem* light : tree.getLights().getSelected())
        if (light->node->IsInstanceOf(baseType::shader))
            selectEmission(*light, selection);
        else
            selectLight(*light, selection);
    SetString(selectedText, describeSelection(selection.objects, selection.emissions));
    const auto send = [](Int32 id, BaseList2D* node) {
        SpecialEventAdd(id, UInt64(reinterpret_cast<std::uintptr_t>(node)));
    };
    if (selection.emission) ShowInAttributeManager(selection.emission);
    if (inNodeEditor && selection.material) {
        send(privateMessage::showGraph, selection.material);
        send(privateMessage::selectBox, selection.emission);
    }
    if (auto* view = FindCustomGui<DescriptionGui>(attributeView, customGui::CUSTOMGUI_DESCRIPTION);
        view && attributesShown)
        view->ShowNodes(selection.shown);
    if (selection.objects + selection.emissions > 0) EventAdd();
}
