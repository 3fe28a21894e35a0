// The node store: the records behind the items' addresses. What takes long (reading files, compiling, copying arrays)
// happens outside its locks.
//
// Many threads fill nodes at once, so no single lock guards all. Every item belongs to one of a few locks, for its own
// values and inputs. One more lock guards what ties items together: users, lists and states. An input changes under
// both; items die only while everything is locked.
#pragma once

#include "store/description.h"

#include <array>
#include <atomic>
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
    std::shared_ptr<const OslScript> script;                // compiled, of an OSL node
    NodeRef state; // null after a change of the node or of anything on its inputs

    const PinDescription* pin(std::size_t index) const; // null when missing
    const AttributeRef* find(Attribute attribute) const;
    void put(Attribute attribute, AttributeRef value); // takes effect when the node is evaluated
    bool isInternalAt(std::size_t index) const {       // the node on that input belongs to it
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

// For work that is over before a waiting thread could have gone to sleep.
class ShortMutex {
public:
    void lock();
    void unlock() { mutex.unlock(); }

private:
    alignas(64) std::mutex mutex; // on a cache line of its own
};

struct Store {
    std::array<ShortMutex, 8> items;
    ShortMutex links;
    std::atomic<ApiItem*> project = nullptr; // its root graph; null while the engine is not started
    NodeRecord* preferences = nullptr;
    NodeRecord* target = nullptr;                   // the render target
    bool targetLost = false;                        // it was destroyed under this lock
    void (*onTargetLost)() = nullptr;               // called after the lock
    std::atomic<bool> changed = false;              // since the last commit
    std::vector<std::unique_ptr<NodeRecord>> trash; // freed after the lock

    static Store& get();

    // What changes the store needs all of it locked, since items may die. The LinkLock of one item is enough to create
    // a node in a graph and configure it, to touch a node, to connect an input that holds no internal node, and to
    // apply what loses no inputs. The ItemLock is for looking.

    // ---- items
    static Record* record(const ApiItem* item) { return item ? item->record : nullptr; } // null for a dead one
    static NodeRecord* node(const ApiItem* item);
    static GraphRecord* graph(const ApiItem* item);
    ShortMutex& lockOf(const ApiItem* item) {
        return items[reinterpret_cast<std::uintptr_t>(item) / sizeof(ApiNode) % items.size()];
    }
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
    void setScript(NodeRecord& node, std::shared_ptr<const OslScript> script);
    void expandOutOfPin(NodeRecord& node);

    // ---- attributes
    void assign(NodeRecord& node, Attribute attribute, AttributeRef value); // and makes the inputs that it counts
    static bool losesInputs(const NodeRecord& node);                        // when it is applied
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

// The whole store, locked. What was destroyed meanwhile is freed after the lock.
class Lock {
public:
    Lock() : store(Store::get()) {
        for (ShortMutex& mutex : store.items) mutex.lock();
        store.links.lock();
    }
    ~Lock() {
        const auto trash = std::move(store.trash);
        store.trash.clear();
        const auto lost = std::exchange(store.targetLost, false) ? store.onTargetLost : nullptr;
        store.links.unlock();
        for (ShortMutex& mutex : store.items) mutex.unlock();
        if (lost) lost();
    }
    Lock(const Lock&) = delete;
    Lock& operator=(const Lock&) = delete;
    Store* operator->() const { return &store; }
    Store& operator*() const { return store; }

private:
    Store& store;
};

// One item's values and inputs, locked. Nobody takes a second lock meanwhile.
class ItemLock {
public:
    explicit ItemLock(const ApiItem* item) : store(Store::get()), guard(store.lockOf(item)) {}
    Store* operator->() const { return &store; }
    Store& operator*() const { return store; }

protected:
    Store& store;

private:
    const std::lock_guard<ShortMutex> guard;
};

// The same with its links to others.
class LinkLock : public ItemLock {
public:
    explicit LinkLock(const ApiItem* item) : ItemLock(item), guard(store.links) {}

private:
    const std::lock_guard<ShortMutex> guard;
};

} // namespace Lumora
