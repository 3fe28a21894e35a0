#include "plugins/scriptLists.h"

#include "core/files/nodeFiles.h"
#include "core/liveRender.h"
#include "core/nodes/parameter.h"
#include "materials/osl/osl.h"
#include "materials/osl/scriptFolder.h"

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

void serveScriptFiles(BaseList2D* node, Int32 message, void* data) {
    constexpr Int32 kFiles = 16;
    std::vector<Int32> parameters;
    if (getPrmBool(node, oslSlot::fileMode, false)) parameters.push_back(oslSlot::file);
    for (Int32 id = oslSlot::files; id < oslSlot::files + kFiles; ++id) parameters.push_back(id);
    serveFiles(*node, parameters, message, data);
}

void addScriptInputs(const BaseList2D* node, Int32 group, Description* description, const DescID* singleId) {
    const BaseContainer* inputs = node->GetDataInstance()->GetContainerInstance(oslSlot::inputs);
    for (Int32 i = 0; inputs && i < inputs->GetCount(); ++i)
        if (const BaseContainer* input = inputs->GetIndexData(i)->GetContainer())
            addOslParams(group, description, singleId, *input, inputs->GetIndexId(i));
}
