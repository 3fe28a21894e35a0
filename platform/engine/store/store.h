// The node store: the records behind the items' addresses. Everything here is guarded by one lock; what takes long
// (reading files, compiling, copying arrays) happens outside it.
#pragma once

#include "store/description.h"

#include <memory>
#include <mutex>
#include <utility>

namespace Lumora {

struct GraphRecord;
struct NodeRecord;

struct Record {
    explicit Record(bool graph) : isGraph(graph) {}

    ApiItem* item = nullptr;
    GraphRecord* owner = nullptr; // null for internal nodes and root graphs
    std::uint32_t place = 0;      // in the owner's list
    const bool isGraph;
    std::uintptr_t pluginData = 0;
    std::string name, pluginText;
};

struct NodeRecord : Record {
    struct Input {
        NodeRecord* node = nullptr;
        std::uint32_t place = 0; // in that node's users
        bool onDemand = false;   // the pin's value node is made when somebody asks for it
    };
    struct User {
        NodeRecord* node;
        std::uint32_t input;
    };
    struct Slot {
        Attribute attribute;
        AttributeRef value;   // as written
        AttributeRef applied; // as evaluated: what renders
    };

    explicit NodeRecord(const NodeDescription& type) : Record(false), type(&type), inputs(type.pins.size()) {}

    const NodeDescription* type;
    NodeRecord* pinOwner = nullptr; // of an internal node
    std::uint32_t pinIndex = 0;
    bool stale = false;    // something is stored and not evaluated yet
    bool unread = false;   // what its files or sources say has not been looked at
    bool building = false; // its state is being made: closes cycles
    std::vector<Input> inputs;
    std::vector<User> users;
    std::vector<Slot> attributes;
    std::vector<std::pair<Attribute, AttributeRef>> loaded; // what evaluating made of files, for the renderer only
    std::shared_ptr<const std::vector<PinDescription>> oslPins;
    NodeRef state; // null after a change of the node or of anything on its inputs

    const PinDescription* pin(std::size_t index) const; // null when missing
    const AttributeRef* find(Attribute attribute) const;
    bool isInternalAt(std::size_t index) const { // the node on that input belongs to it
        const NodeRecord* node = inputs[index].node;
        return node && node->pinOwner == this && node->pinIndex == index;
    }
};

struct GraphRecord : Record {
    struct Owned {
        ApiItem* item; // null when gone
        NodeType type; // anyType for a graph
    };
    // A link or an attribute that changes from step to step of a package.
    struct Track {
        ApiItem* node;
        Attribute attribute; // none: the link of an input
        std::uint32_t input;
        struct Key {
            float time;
            AttributeRef value;
            ApiItem* link;
        };
        std::vector<Key> keys; // by time
    };

    GraphRecord() : Record(true) {}

    std::vector<Owned> items; // in the order of creation
    std::size_t gone = 0;
    float time = 0; // of a root graph
    std::vector<Track> tracks;
};

struct Store {
    std::mutex mutex;
    GraphRecord* project = nullptr; // its root graph; null while the engine is not started
    NodeRecord* preferences = nullptr;
    NodeRecord* target = nullptr;                   // the render target
    bool targetLost = false;                        // it was destroyed under this lock
    void (*onTargetLost)() = nullptr;               // called after the lock
    bool changed = false;                           // since the last commit
    std::vector<std::unique_ptr<NodeRecord>> trash; // freed after the lock

    static Store& get();

    // ---- items
    static Record* record(const ApiItem* item) { return item ? item->record : nullptr; } // null for a dead one
    static NodeRecord* node(const ApiItem* item);
    static GraphRecord* graph(const ApiItem* item);
    static ApiNode* api(const NodeRecord* node) { return node ? static_cast<ApiNode*>(node->item) : nullptr; }

    // New records belong to nobody yet.
    NodeRecord* createNode(const NodeDescription& type);
    GraphRecord* createGraph(bool root);
    void adopt(GraphRecord& owner, Record& record); // puts it at the end of the owner's list
    void leave(Record& record);                     // takes it out of the owner's list
    void destroy(Record& record);
    void clear(GraphRecord& graph);

    // ---- pins
    // Puts a new node that belongs to the pin in place of what is there.
    NodeRecord* createInternal(NodeRecord& owner, std::size_t input, const NodeDescription& type, bool configure);
    void configure(NodeRecord& node);                        // default nodes for empty pins
    NodeRecord* nodeOn(NodeRecord& node, std::size_t input); // null when the pin is empty
    void connect(NodeRecord& node, std::size_t input, NodeRecord* other);
    void resizeInputs(NodeRecord& node, std::size_t count);
    void setOslPins(NodeRecord& node, std::shared_ptr<const std::vector<PinDescription>> pins);
    void expandOutOfPin(NodeRecord& node);

    // ---- attributes
    void assign(NodeRecord& node, Attribute attribute, AttributeRef value);
    bool apply(NodeRecord& node); // makes what is stored take effect; false when nothing was stored

    // ---- commits
    void touch(NodeRecord& node); // it changed: so did everything that it feeds
    NodeRef state(NodeRecord& node);
    static float timeOf(const Record& record);
    static GraphRecord* graphOf(const Record& record); // of an internal node: that of the node it belongs to

private:
    ApiItem* newItem(Record* record, int kind);
    void link(NodeRecord& node, std::size_t input, NodeRecord& other);
    void dropUser(NodeRecord& node, std::size_t input);
    void release(NodeRecord& node, std::size_t input); // empties an input; its internal node dies
};

// The store, locked. What was destroyed meanwhile is freed after the lock.
class Lock {
public:
    Lock() : store(Store::get()), guard(store.mutex) {}
    ~Lock() {
        const auto trash = std::move(store.trash);
        store.trash.clear();
        const auto lost = std::exchange(store.targetLost, false) ? store.onTargetLost : nullptr;
        guard.unlock();
        if (lost) lost();
    }
    Store* operator->() const { return &store; }
    Store& operator*() const { return store; }

private:
    Store& store;
    std::unique_lock<std::mutex> guard;
};

} // namespace Lumora
