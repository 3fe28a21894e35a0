#include "platform/host/program/scriptNode.h"

#include "c4d/ids.h"
#include "c4d/node.h"
#include "c4d/nodeData.h"
#include "platform/host/nodes/registry.h"

namespace {

std::vector<String> runs;
std::function<void(const String&)> standIn;

class ScriptNode : public NodeData {
public:
    static NodeData* Alloc() { return new ScriptNode; }

    Bool Message(BaseList2D* node, Int32 type, void*) override {
        if (type != nodeMessage::runScript) return false;
        const String code = node->GetDataInstance()->GetString(python::pythonCode);
        runs.push_back(code);
        if (standIn) standIn(code);
        return true;
    }
};

} // namespace

void registerScriptNode() {
    addNodeClass({python::pythonNode, baseType::node, "Script", 0, ScriptNode::Alloc});
}

std::vector<String> scriptRuns() {
    return runs;
}
void onScript(std::function<void(const String&)> run) {
    standIn = std::move(run);
}
