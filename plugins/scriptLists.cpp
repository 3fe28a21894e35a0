#include "plugins/scriptLists.h"

#include "core/files/nodeFiles.h"
#include "core/files/textFile.h"
#include "core/files/texturePath.h"
#include "core/liveRender.h"
#include "core/nodes/parameter.h"
#include "materials/osl/osl.h"
#include "materials/osl/scriptFolder.h"

#include <algorithm>

void ScriptLists::describe(const BaseList2D* node, Int32 group, Description* description, const DescID* singleId) {
    String category;
    const Int32 chosen = getPrmInt(node, categoryId, 0);
    if (liveController && chosen >= 0 && chosen < std::ssize(oslScripts->categories))
        category = oslScripts->categories[chosen];
    addScriptCategoryParam(group, categoryId, description, singleId);
    addScriptPresetsParam(group, scriptId, category, description, singleId);
}

void ScriptLists::noteChoice(BaseList2D* node, const DescID& id) {
    scriptChosen |= id.GetId() == scriptId;
    if (id.GetId() == oslSlot::fileMode || id.GetId() == oslSlot::file) // another script altogether, from now on
        node->GetDataInstance()->SetBool(oslSlot::compileRequest, true);
}

void ScriptLists::serveChoice(BaseList2D* node, const DescID& id) {
    if (id.GetId() != scriptId || !std::exchange(scriptChosen, false) || !liveController) return;
    const auto& scripts = oslScripts->files;
    const Int32 chosen = getPrmInt(node, scriptId, -1);
    if (chosen >= 0 && chosen < std::ssize(scripts))
        loadOslScript(node, Filename(oslScripts->folder) + scripts[chosen]);
}

// Headers that lie beside the script, and those that these include. The engine has the others.
static void collectHeaders(BaseList2D* node, const Filename& script, AssetData& assets) {
    String code;
    if (!GeFExist(script) || !readTextFile(script, code)) return;
    for (const String& line : splitString(code, "\n")) {
        const std::vector<String> parts = splitString(line, "\"");
        if (parts.size() < 2 || !parts[0].Contains("#include") || parts[1].Contains("/")) continue;
        const Filename header = script.GetDirectory() + parts[1];
        const auto isHeader = [&](const AssetData::Asset& asset) { return asset.file == header; };
        if (!GeFExist(header) || std::ranges::any_of(assets.GetAssets(), isHeader)) continue;
        assets.Add(header, node);
        collectHeaders(node, header, assets);
    }
}

void serveScriptFiles(BaseList2D* node, Int32 message, void* data) {
    constexpr Int32 kFiles = 16;
    std::vector<Int32> parameters;
    const Bool isFile = getPrmBool(node, oslSlot::fileMode, false);
    if (isFile) parameters.push_back(oslSlot::file);
    for (Int32 id = oslSlot::files; id < oslSlot::files + kFiles; ++id) parameters.push_back(id);
    serveFiles(*node, parameters, message, data);
    if (isFile && message == nodeMessage::collectAssets && data)
        collectHeaders(node, findOslFile(*node), *static_cast<AssetData*>(data));
}

void addScriptInputs(const BaseList2D* node, Int32 group, Description* description, const DescID* singleId) {
    const BaseContainer* inputs = node->GetDataInstance()->GetContainerInstance(oslSlot::inputs);
    for (Int32 i = 0; inputs && i < inputs->GetCount(); ++i)
        if (const BaseContainer* input = inputs->GetIndexData(i)->GetContainer())
            addOslParams(group, description, singleId, *input, inputs->GetIndexId(i));
}
