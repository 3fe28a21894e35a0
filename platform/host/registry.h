// Everything that plug-ins have registered, and the host's own node classes. Written on the GUI thread.
#pragma once

#include <memory>
#include <vector>

#include "c4d/plugins.h"

// A type of node: what BaseList2D::Alloc needs to make one.
struct NodeClass {
    Int32 type = 0;
    Int32 baseType = 0;                        // a baseType; 0 for scene hooks
    String name;                               // new nodes bear it
    Int32 info = 0;                            // pluginFlag
    DataAllocator* allocate = nullptr;         // the class object; null: the type has none
    String description;                        // name of the description resource, empty: none
    BaseList2D* (*make)(Int32 type) = nullptr; // the node itself; null: by the base type
    Int32 priority = 0;
    Bool ofHost = false;
};

Bool addNodeClass(const NodeClass& added);                 // false: the type is taken
const NodeClass* findNodeClass(Int32 type);                // stays valid as long as the host lives
std::vector<const NodeClass*> nodeClasses(Int32 baseType); // in the order of registration

inline void attachNodeData(NodeData* data, BaseList2D* node) {
    data->node_ = node;
}

// A node of every registered scene hook, for a document that asks for its hooks for the first time. The document owns
// and frees them.
std::vector<BaseList2D*> createSceneHooks(BaseDocument* document);
