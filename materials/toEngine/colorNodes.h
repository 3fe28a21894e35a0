// Engine nodes for the colours of host materials, whose channels mix a colour with a texture. Each is kept by the
// record under the parameter id that it stands for.
#pragma once

#include "core/engine/enginePin.h"
#include "materials/matManager.h"

#include <vector>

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

// What the conversions of materials that are not the module's own have in common.
class MaterialConversion {
public:
    MaterialConversion(MatManager& manager, const BaseMaterial& material, MatRecord& record)
        : manager(manager), material(material), record(record), node(*record.apiMat) {}

protected:
    Float read(Int32 id, Float missing) const;
    Lumora::ApiNode* translate(Int32 link) const;
    void connect(Lumora::Pin pin, Lumora::ApiNode* input); // none: what the pin holds stays for this conversion
    void fill(Lumora::Pin pin) { filled.push_back(pin); }  // by other means
    // Last: what the conversion before connected may still be there, because it serves other pins too. All else stays
    // as the engine has made it.
    void releaseOtherPins();

    MatManager& manager;
    const BaseMaterial& material;
    MatRecord& record;
    Lumora::ApiNode& node;

private:
    std::vector<Lumora::Pin> filled;
};

// Where a channel of the host's standard material keeps its parts.
struct StdChannel {
    Int32 link, color, strength;
    Float brightness; // its value
    Int32 mode;
};
// None: the channel mixes in a way that the engine has not.
Lumora::ApiNode* convertStdChannel(MatManager& manager, const BaseMaterial* material, MatRecord& record,
                                   const StdChannel& channel);
