#include "core/engine/enginePin.h"

using Lumora::ApiNode, Lumora::NodeType, Lumora::Pin;

void connectNode(ApiNode& node, Pin pin, ApiNode* input) {
    if (input != &node && node.connectedNode(pin) != input) node.connectTo(pin, input);
}

void connectNode(ApiNode& node, Int32 index, ApiNode* input) {
    if (input != &node && node.connectedNodeIx(index) != input) node.connectToIx(index, input);
}

ApiNode* getInnerNode(ApiNode& node, Pin pin, NodeType type) {
    // A node of the graph may serve other pins too.
    ApiNode* present = node.connectedNode(pin);
    return present && present->type() == type && !present->graphOwned() ? present : node.createInternal(pin, type);
}
