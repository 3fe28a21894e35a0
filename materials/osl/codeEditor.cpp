#include "materials/osl/codeEditor.h"

#include "core/dialogs.h"
#include "core/files/textFile.h"
#include "core/messages.h"
#include "core/nodes/parameter.h"
#include "core/nodes/undo.h"
#include "core/updates.h"
#include "materials/osl/glsl.h"
#include "materials/osl/osl.h"
#include "materials/osl/scriptFolder.h"

#include <algorithm>
#include <utility>

namespace {

enum Gadget : Int32 {
    codeText = 1001,
    nodeLink,
    compileButton,
    resetButton,
    messageText,
    scriptList,
    saveButton,
    searchText,
    replacementText,
    applyButton,
    searchRow,
    convertButton,
    mainGroup = 0,
    buttonRow = 2,
    editorGroup,
    topRow,
};

String textOf(const SubDialog& dialog, Int32 id) {
    String text;
    dialog.GetString(id, text);
    return text;
}

} // namespace

// ---- The window

Bool OslCodeDialog::CreateLayout() {
    using namespace layoutFlag;
    constexpr Int32 kTopLine = alignTop | fillWidth;
    SetTitle("OSL Code Editor");
    GroupBegin(mainGroup, fillBoth, 1);

    GroupBegin(topRow, kTopLine, 4);
    AddStaticText(0, fitWidth, 80, 0, "Link");
    AddCustomGui(nodeLink, customGui::guiLinkBox, "text", fillWidth, 0, 0, {});
    AddStaticText(0, fitWidth, 60, 0, "scripts");
    AddComboBox(scriptList, fillWidth, 50);
    GroupEnd();

    GroupBegin(buttonRow, kTopLine, 5);
    AddButton(compileButton, fillWidth, 50, 0, "Compile");
    AddButton(resetButton, fillWidth, 50, 0, "Reset&Compile");
    AddButton(saveButton, fillWidth, 30, 0, "Save");
    AddButton(convertButton, fillWidth, 30, 0, "glsl->osl");
    GroupEnd();

    GroupBegin(searchRow, kTopLine, 5);
    AddStaticText(0, alignLeft, 60, 0, "Search");
    AddEditText(searchText, fillWidth, 120);
    AddStaticText(0, alignLeft, 112, 0, "Replace with");
    AddEditText(replacementText, fillWidth, 120);
    AddButton(applyButton, fillWidth, 30, 0, "Apply");
    GroupEnd();

    GroupBegin(editorGroup, fillBoth, 1, 0, "Editor");
    AddMultiLineText(codeText, fillBoth, 400, 150, textStyle::textSource);
    AddMultiLineText(messageText, fitHeight | fillWidth, 200, 100, textStyle::textMessages);
    GroupEnd();

    GroupEnd();
    HideElement(searchRow, searchHidden);
    return true;
}

Bool OslCodeDialog::InitValues() {
    if (!GeDialog::InitValues()) return false;
    searchHidden = false;
    fillScripts();
    return true;
}

void OslCodeDialog::showSearch(Bool on) {
    searchHidden = !on;
    HideElement(searchRow, searchHidden);
    RelayoutGroup(mainGroup);
}

Int32 OslCodeDialog::Message(const BaseContainer& message, BaseContainer& result) {
    if (message.GetId() == windowMessage::nodeOverLinkBox) {
        const auto* node = static_cast<const BaseList2D*>(message.GetPointer(linkEntry::node));
        if (auto* accepted = static_cast<Bool*>(message.GetPointer(linkEntry::accepted)); node && accepted) {
            *accepted = hasOslScript(*node);
            return true;
        }
    }
    if (message.GetId() == windowMessage::input &&
        message.GetInt32(inputEntry::BFM_INPUT_DEVICE) == inputDevice::keyboard &&
        message.GetInt32(inputEntry::BFM_INPUT_CHANNEL) == 'R' &&
        message.GetInt32(inputEntry::BFM_INPUT_QUALIFIER) & qualifier::qualifierCtrl) {
        showSearch(searchHidden);
        return true;
    }
    return GeDialog::Message(message, result);
}

Bool OslCodeDialog::Command(Int32 id, const BaseContainer& message) {
    switch (id) {
    case nodeLink:
        setNode(getNode());
        break;
    case codeText:
        noteTyping();
        assignCode(false);
        break;
    case compileButton:
    case resetButton:
        assignCode(id == resetButton);
        goToError();
        break;
    case scriptList:
        loadScript();
        break;
    case saveButton:
        saveScript();
        break;
    case applyButton:
        replaceText();
        break;
    case convertButton:
        convertText();
        break;
    default:
        return GeDialog::Command(id, message);
    }
    return true;
}

// Others may have edited the script.
Bool OslCodeDialog::CoreMessage(Int32 id, const BaseContainer&) {
    const BaseList2D* node = id == coreMessage::EVMSG_CHANGE ? getNode() : nullptr;
    if (!node) return true;
    if (node->GetDirty(dirty::dirtyData) != lastDataChange) readCode();
    showMessages();
    return true;
}

Bool OslCodeDialog::AskClose() {
    SpecialEventAdd(privateMessage::oslEditorClosed);
    if (BaseList2D* node = getNode()) {
        node->SetDirty(dirty::dirtyAll);
        EventAdd();
    }
    return false;
}

// ---- The node

void OslCodeDialog::setNode(BaseList2D* node) {
    if (node && !hasOslScript(*node)) return;
    if (auto* link = FindCustomGui<LinkBoxGui>(nodeLink, customGui::guiLinkBox)) link->SetLink(node);
    readCode();
}

BaseList2D* OslCodeDialog::getNode() {
    const auto* link = FindCustomGui<LinkBoxGui>(nodeLink, customGui::guiLinkBox);
    BaseList2D* node = link ? link->GetLink(GetActiveDocument()) : nullptr;
    return node && hasOslScript(*node) ? node : nullptr;
}

void OslCodeDialog::showMessages() {
    const BaseList2D* node = getNode();
    const Bool isKnown = textOf(*this, codeText) == getPrmString(node, oslSlot::code);
    const String text = isKnown ? getPrmString(node, oslSlot::messages) : String();
    if (textOf(*this, messageText) != text) SetString(messageText, text);
}

void OslCodeDialog::readCode() {
    const BaseList2D* node = getNode();
    lastDataChange = node ? node->GetDirty(dirty::dirtyData) : 0;
    const String code = getPrmString(node, oslSlot::code);
    if (textOf(*this, codeText) != code) { // else the cursor would jump while typing
        SetString(codeText, code);
        lastTyped = kNever;
    }
    showMessages();
}

void OslCodeDialog::assignCode(Bool reset) {
    BaseList2D* node = getNode();
    if (!node) return;
    BaseContainer& values = *node->GetDataInstance();
    values.SetString(oslSlot::code, textOf(*this, codeText));
    values.SetBool(oslSlot::reset, reset);
    values.SetBool(oslSlot::compileRequest, true);
    node->SetDirty(dirty::dirtyAll);
    RequestUpdate(updateOfMaterials);
    learnOslInputs(node); // when no render follows
    showMessages();
    lastDataChange = node->GetDirty(dirty::dirtyData);
    EventAdd();
}

// What is typed without a pause is one step.
void OslCodeDialog::noteTyping() {
    constexpr Float64 kPause = 1000; // milliseconds
    BaseList2D* node = getNode();
    const Float64 before = std::exchange(lastTyped, GeGetMilliSeconds());
    if (!node || (lastTyped - before < kPause && node->GetDirty(dirty::dirtyData) == lastDataChange)) return;
    const UndoStep step(GetActiveDocument());
    recordChange(node);
}

// "shader:12: error: …"; the text in the editor has no other name.
void OslCodeDialog::goToError() {
    const String messages = textOf(*this, messageText);
    const Int32 error = messages.FindFirst(": error:");
    const Int32 name = error < 0 ? -1 : messages.Left(error).FindLast("shader:");
    if (name < 0) return;
    constexpr Int32 kName = 7;
    SetMultiLinePos(*this, codeText, messages.SubStr(name + kName, error - name - kName).ToInt32(), 0);
    Activate(codeText);
}

// ---- Scripts

void OslCodeDialog::fillScripts() {
    RemoveChildren(scriptList);
    Int32 shown = -1; // the list names no script that the text did not come from
    for (std::size_t i = 0; i < oslScripts->files.size(); ++i) {
        const String name = Filename(oslScripts->files[i]).GetFileString();
        AddChild(scriptList, Int32(i), name);
        if (name == script.GetFileString()) shown = Int32(i);
    }
    SetInt32(scriptList, shown);
}

void OslCodeDialog::loadScript() {
    Int32 chosen = -1;
    GetInt32(scriptList, chosen);
    if (chosen < 0 || chosen >= std::ssize(oslScripts->files)) return;
    const Filename file = oslScripts->files[chosen];
    String code;
    if (!readTextFile(Filename(oslScripts->folder) + file, code)) return;
    script = file;
    SetString(codeText, code);
    const UndoStep step(GetActiveDocument()); // the present code may not be saved
    recordChange(getNode());
    assignCode(true);
}

void OslCodeDialog::saveScript() {
    const Filename folder = oslScripts->folder;
    const String name = script.IsEmpty() ? String("new.osl") : script.GetFileString();
    Filename file = folder + name;
    if (FileSelect(FILESELECTTYPE::ANYTHING, FILESELECT::SAVE, "Save", file, "osl", folder, name) &&
        !writeTextFile(file, textOf(*this, codeText)))
        MessageDialog("The script could not be saved to " + file.GetString());
    script = file.GetFileString();
    LoadOslScripts();
    fillScripts();
}

// ---- The text alone: the node gets it with the next edit or compile

void OslCodeDialog::changeText(const String& code) {
    SetString(codeText, code);
    showMessages();
}

void OslCodeDialog::replaceText() {
    const String search = textOf(*this, searchText);
    if (search.IsEmpty()) return;
    String code = textOf(*this, codeText);
    if (code.ReplaceAll(search, textOf(*this, replacementText)) > 0) changeText(code);
}

void OslCodeDialog::convertText() {
    constexpr const char* kWords[][2] = {{"vec2", "vector"}, {"vec3", "vector"}, {".x", "[0]"}, {".y", "[1]"},
                                         {".z", "[2]"},      {".r", "[0]"},      {".g", "[1]"}, {".b", "[2]"}};
    String code = textOf(*this, codeText);
    for (const auto& [word, replacement] : kWords) code = replaceWholeWords(code, word, replacement);
    if (!code.IsEmpty()) changeText(code);
}

// ---- For the nodes

void editOslCode(BaseList2D* node) {
    if (openWindow(oslEditorWindow)) oslCodeDlg->setNode(node);
}

void showInOslEditor(BaseList2D* node) {
    const std::shared_ptr<OslCodeDialog> editor = std::atomic_load(&oslCodeDlg);
    if (!editor || !editor->IsOpen()) return;
    if (!editor->getNode()) editor->setNode(node);
    if (editor->getNode() == node) editor->showMessages();
}
