// The node store as the renderer sees it: immutable records that share everything that has not changed.
#pragma once

#include "lumora.h"

#include <cstddef>
#include <memory>
#include <string>
#include <variant>
#include <vector>

namespace Lumora {

class ApiNode;
struct NodeState;
struct OslScript;
using NodeRef = std::shared_ptr<const NodeState>;

// The value of an attribute. A scalar is an array of one element.
struct AttributeData {
    std::variant<std::monostate, std::vector<std::int32_t>, std::vector<float>, std::vector<std::string>,
                 std::vector<std::uint8_t>>
        values;               // Bool counts as integer
    std::size_t width = 1;    // numbers in one element: 1 to 3, 12 for a transform
    std::vector<float> times; // seconds of the samples of an animated value, else empty; element after element, each
                              // with all its samples
};
using AttributeRef = std::shared_ptr<const AttributeData>;

// A node as it was at a commit, with everything on its inputs. The same record comes with the next commit as long as
// neither the node nor anything below it changes, and the same attribute data as long as that attribute does not:
// comparing pointers tells what an edit touched.
struct NodeState {
    const ApiNode* node = nullptr; // identity only: the node may be gone
    NodeType type{};
    std::string name;
    // By input index, dynamic ones last. A plain value is its value node; a value pin that was never written has one
    // with the default and without identity. Links never form a circle.
    std::vector<NodeRef> inputs;
    std::vector<std::pair<Attribute, AttributeRef>> attributes;
    std::shared_ptr<const OslScript> script; // of an OSL node that compiled

    const NodeState* input(Pin pin) const; // link nodes are looked through; null when empty
    const NodeState* inputAt(std::size_t index) const;
    const AttributeData* attribute(Attribute id) const { return attributeRef(id).get(); } // null when never set
    AttributeRef attributeRef(Attribute id) const;
    std::size_t staticInputs() const;
};

int staticInputIndex(NodeType type, Pin pin); // -1 when the type lacks the pin
// The same for readers who know the type's pins. One that is missing is their fault, and a test fails: nobody could
// change what they see in its place.
int inputOf(NodeType type, Pin pin);

bool isLinkNode(NodeType type); // input or output of a graph
bool isGraphOutput(NodeType type);
bool isValueNode(NodeType type); // its attribute `value` is the value of the pin that it hangs on

// What is there before anything is written, for callers and for the renderer alike; null stands for 0.
const AttributeData* usualOf(Pin pin); // of most types
const AttributeData* defaultOf(NodeType type, std::size_t input);
const AttributeData* defaultOf(Attribute attribute);

// The pass that an AOV node of the type makes; `subIndex` is the value of its pin of that name. -1 for other types.
std::int32_t renderPassOf(NodeType aov, std::int32_t subIndex);

} // namespace Lumora
