#include "plugins/textures/oslTexture.h"

#include "core/nodes/description.h"
#include "core/nodes/parameter.h"
#include "core/nodes/undo.h"
#include "materials/osl/glsl.h"
#include "materials/osl/osl.h"

#include <algorithm>

using namespace nodes::oslTexture;

namespace {

void requestCompile(BaseList2D* node, Bool reset) {
    BaseContainer& values = *node->GetDataInstance();
    values.SetBool(oslSlot::compileRequest, true);
    values.SetBool(oslSlot::reset, reset);
    node->SetDirty(dirty::dirtyAll);
}

void convertCode(BaseList2D* node) {
    const UndoStep step(node->GetDocument());
    recordChange(node);
    String code = getPrmString(node, oslSlot::code);
    code.ReplaceAll("\t", "    ");
    node->SetParameter(DescID(oslSlot::code), GeData(convertGlslToOsl(code, false)));
    node->SetDirty(dirty::dirtyAll);
    EventAdd();
}

// A scene from somebody else may name any file: only texts are opened.
void openScriptFile(const Filename& file) {
    constexpr const char* kSuffixes[] = {"osl", "h", "txt"};
    if (GeFExist(file) && std::ranges::any_of(kSuffixes, [&](const char* suffix) { return file.CheckSuffix(suffix); }))
        GeExecuteFile(file);
}

void press(BaseList2D* node, Int32 button) {
    switch (button) {
    case compile:
    case compileAndReset:
        return requestCompile(node, button == compileAndReset);
    case convertGlsl:
        return convertCode(node);
    case editCode:
        if (getPrmBool(node, oslSlot::fileMode, false)) return openScriptFile(findOslFile(*node));
        return editOslCode(node);
    default:
        return;
    }
}

} // namespace

Bool OslTexture::Init(BaseList2D* node) {
    if (!NodeShader::Init(node)) return false;
    initOslSlots(*node->GetDataInstance());
    return true;
}

Bool OslTexture::Read(BaseList2D* node, HyperFile*, Int32) {
    node->GetDataInstance()->SetFilename(oslSlot::loadedFile, {});
    return true;
}

Bool OslTexture::Message(BaseList2D* node, Int32 type, void* data) {
    if (node && data && type == nodeMessage::MSG_DESCRIPTION_COMMAND) press(node, getDescCommandId(data));
    return WithScriptLists::Message(node, type, data);
}

Bool OslTexture::GetDDescription(BaseList2D* node, Description* description, Int32& flags) {
    if (!node) return false;
    learnOslInputs(node);
    const Bool result = NodeShader::GetDDescription(node, description, flags);
    if (!(flags & parameterFlag::DESCFLAGS_DESC_LOADED)) return false;

    const DescID* singleId = description->GetSingleDescID();
    const Bool fromFile = getPrmBool(node, oslSlot::fileMode, false);
    for (const Int32 id : {Int32(scriptGroup), Int32(codeGroup)}) hideDescElement(description, singleId, id, fromFile);
    hideDescElement(description, singleId, oslSlot::file, !fromFile);

    showInOslEditor(node);
    addScriptInputs(node, inputGroup, description, singleId);
    scripts.describe(node, scriptGroup, description, singleId);
    return result;
}

Bool OslTexture::SetDParameter(BaseList2D* node, const DescID& id, const GeData& value, Int32& flags) {
    if (id.GetId() == oslSlot::code && getPrmBool(node, oslSlot::autoCompile, true))
        node->GetDataInstance()->SetBool(oslSlot::compileRequest, true);
    return WithScriptLists::SetDParameter(node, id, value, flags);
}
