// Engine nodes for the colours of host materials, whose channels mix a colour with a texture. Each is kept by the
// record under the parameter id that it stands for.
#pragma once

#include "core/engine/enginePin.h"
#include "materials/matManager.h"

// Writes the value into a node of this type inside the pin, which is made when it is missing.
template <class T>
Lumora::ApiNode* setInnerValue(Lumora::ApiNode& node, Lumora::Pin pin, Lumora::NodeType type, const T& value) {
    Lumora::ApiNode* inner = getInnerNode(node, pin, type);
    if (inner) setAttribute(*inner, Lumora::Attribute::value, value);
    return inner;
}
template <class T>
void setInnerValue(Lumora::ApiNode& node, Int32 index, Lumora::NodeType type, const T& value) {
    Lumora::ApiNode* inner = node.connectedNodeIx(index);
    if (!inner || inner->type() != type || inner->graphOwned()) inner = node.createInternalIx(index, type);
    if (inner) setAttribute(*inner, Lumora::Attribute::value, value);
}

Lumora::ApiNode* getRgbNode(MatManager& manager, MatRecord& record, Int32 slot, const Vector& color);

// The texture over the colour; a strength of 1 leaves the texture as it is.
Lumora::ApiNode* mixColorTexture(MatManager& manager, MatRecord& record, Int32 slot, Lumora::ApiNode* texture,
                                 Float strength, const Vector& color);

// Where a channel of the host's standard material keeps its parts.
struct StdChannel {
    Int32 link, color, strength;
    Float brightness; // its value
    Int32 mode;
};
// None: the channel mixes in a way that the engine has not.
Lumora::ApiNode* convertStdChannel(MatManager& manager, const BaseMaterial* material, MatRecord& record,
                                   const StdChannel& channel);
