// Everything that plug-ins have registered, and the host's own node classes. Written on the GUI thread.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "c4d/messages.h"
#include "c4d/plugins.h"

// A type of node: what BaseList2D::Alloc needs to make one.
struct NodeClass {
    Int32 type = 0;
    Int32 baseType = 0;                        // a baseType; 0 for scene hooks
    String name;                               // new nodes bear it
    Int32 info = 0;                            // pluginFlag
    DataAllocator* allocate = nullptr;         // makes the class object; null: the type has none
    String description;                        // name of the description resource, empty: none
    BaseList2D* (*make)(Int32 type) = nullptr; // makes the node itself; null: by the base type
    Int32 priority = 0;
};

// The host's own classes, each kind added by the unit that holds it; called when the registry is first used.
void registerSceneClasses(); // documents, objects, tags, layers
void registerLookClasses();  // materials, shaders, render data, video posts, takes, particles and the like
void registerScriptNode();

Bool addNodeClass(const NodeClass& added);                 // a class of the host's own; false: the type is taken
const NodeClass* findNodeClass(Int32 type);                // stays valid as long as the host lives
std::vector<const NodeClass*> nodeClasses(Int32 baseType); // in the order of registration

// Stands in for the class of a node that the host only stores: answers its `dataRequest` messages, from any thread.
// An empty function takes the answer away.
void answerDataRequests(const BaseList2D* node, std::function<Bool(DataRequest&)> answer);
const std::function<Bool(DataRequest&)>* findDataAnswer(const BaseList2D* node);

inline void attachNodeData(NodeData* data, BaseList2D* node) {
    data->node_ = node;
}

// A node of every registered scene hook, for a document that asks for its hooks for the first time. The document owns
// and frees them.
std::vector<BaseList2D*> createSceneHooks();

// A table of the host's own, which is not in the record of what plug-ins registered.
void addHostLibrary(Int32 id, void* table);

struct CommandPlugin {
    Int32 id = 0;
    String name, help;
    Int32 info = 0;
    std::unique_ptr<CommandData> data;
};
CommandPlugin* findCommand(Int32 id);

struct MessagePlugin {
    Int32 id = 0;
    std::unique_ptr<MessageData> data;
    Float64 interval = 0, nextTick = 0; // milliseconds
};
const std::vector<std::unique_ptr<MessagePlugin>>& messagePlugins();

struct CustomGuiPlugin {
    Int32 id = 0;
    String name;
    Int32 info = 0;
    std::unique_ptr<CustomGuiData> data;
};
CustomGuiPlugin* findCustomGui(Int32 id);
CustomGuiPlugin* findCustomGui(const std::string& resourceSymbol);

const BaseBitmap* findIcon(Int32 id); // null when none is registered

// What plug-ins registered, in order, libraries included.
struct Registration {
    const char* kind;
    Int32 id;
    String name;
};
const std::vector<Registration>& registrations();
Bool noteRegistration(const char* kind, Int32 id, const String& name); // false: a test refuses this id
void refuseRegistration(Int32 id);

void deleteRegisteredObjects(); // after PluginEnd
