#include "scene/lights/shaderInput.h"

#include "core/engine/enginePin.h"
#include "materials/toEngine/shaderTranslation.h"

using Lumora::ApiNode, Lumora::ApiNodeGraph, Lumora::NodeType, Lumora::Pin;

Bool connectShader(MatManager& manager, MatRecord& record, ApiNodeGraph* owner, ApiNode& node, Pin pin,
                   NodeType outputType, BaseShader* shader, const char* name) {
    if (outputType == NodeType::textureOutput) shader = asTexture(shader, record);
    ApiNode* output = node.connectedNode(pin);
    if (output && output->type() != outputType) output = nullptr;
    if (shader && !output) {
        ApiNodeGraph* graph = ApiNodeGraph::create(Lumora::graphType::standard, owner);
        if (!graph) return false;
        graph->setName(name);
        output = ApiNode::create(outputType, graph, false);
    }
    ApiNode* input = nullptr;
    if (shader) {
        record.graph = output->graphOwner();
        record.flags = 0; // tells after the conversion whether an image moves
        record.resetUsed();
        input = convertLumoraNodes(manager, nullptr, Pin::none, shader, &record);
        record.purgeUnused();
    }
    if (input) {
        connectNode(*output, Pin::input, input);
        connectNode(node, pin, output);
    } else if (output) {
        output->graphOwner()->destroy();
        record.nodes.clear();
    }
    return input;
}
