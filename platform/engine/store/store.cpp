#include "store/store.h"

#include "osl/compiler.h"
#include "store/values.h"

#include <algorithm>
#include <new>
#include <utility>

namespace Lumora {
namespace {

// Counts come from callers and files; nobody means more inputs than this.
constexpr std::int32_t kMaxUnits = 1 << 22;

} // namespace

void ShortMutex::lock() {
    constexpr int kTurns = 1000;
    for (int turn = 0; turn < kTurns; ++turn)
        if (mutex.try_lock()) return;
    mutex.lock();
}

Store& Store::get() {
    static Store& store = *new Store; // outlives every caller
    return store;
}

const PinDescription* NodeRecord::pin(std::size_t index) const {
    if (index >= inputs.size()) return nullptr;
    if (!script || index < type->pins.size()) return type->pin(index);
    index -= type->pins.size();
    return index < script->pins.size() ? &script->pins[index] : nullptr;
}

const AttributeRef* NodeRecord::find(Attribute attribute) const {
    for (const Slot& slot : attributes)
        if (slot.attribute == attribute) return &slot.value;
    return nullptr;
}

// ---- items

NodeRecord* Store::node(const ApiItem* item) {
    Record* r = record(item);
    return r && !r->isGraph ? static_cast<NodeRecord*>(r) : nullptr;
}

GraphRecord* Store::graph(const ApiItem* item) {
    Record* r = record(item);
    return r && r->isGraph ? static_cast<GraphRecord*>(r) : nullptr;
}

// Addresses are never given out again: the module compares pointers to items that may be gone.
ApiItem* Store::newItem(Record* record, int kind) {
    static_assert(sizeof(ApiRootNodeGraph) == sizeof(ApiNode) && std::is_trivially_destructible_v<ApiNode>);
    constexpr std::size_t kBlock = 4096;
    static std::vector<std::byte*>& blocks = *new std::vector<std::byte*>; // never freed, always reachable
    static std::size_t used = kBlock;
    if (used == kBlock) {
        blocks.push_back(static_cast<std::byte*>(::operator new(kBlock * sizeof(ApiNode))));
        used = 0;
    }
    void* place = blocks.back() + used++ * sizeof(ApiNode);
    switch (kind) {
    case 0:
        return new (place) ApiNode(record);
    case 1:
        return new (place) ApiNodeGraph(record);
    default:
        return new (place) ApiRootNodeGraph(record);
    }
}

NodeRecord* Store::createNode(const NodeDescription& type) {
    auto* node = new NodeRecord(type);
    node->item = newItem(node, 0);
    return node;
}

GraphRecord* Store::createGraph(bool root) {
    auto* graph = new GraphRecord;
    graph->item = newItem(graph, root ? 2 : 1);
    return graph;
}

void Store::adopt(GraphRecord& owner, Record& record) {
    record.owner = &owner;
    record.place = std::uint32_t(owner.items.size());
    owner.items.push_back(
        {record.item, record.isGraph ? NodeType::anyType : static_cast<NodeRecord&>(record).type->type});
}

void Store::leave(Record& record) {
    GraphRecord* owner = std::exchange(record.owner, nullptr);
    if (!owner) return;
    auto& items = owner->items;
    items[record.place].item = nullptr;
    owner->gone++;
    for (; !items.empty() && !items.back().item; items.pop_back()) owner->gone--;
    if (owner->gone < 64 || owner->gone < items.size() / 2) return;
    std::erase_if(items, [](const GraphRecord::Owned& o) { return !o.item; });
    for (std::size_t i = 0; i < items.size(); i++) this->record(items[i].item)->place = std::uint32_t(i);
    owner->gone = 0;
}

void Store::destroy(Record& doomed) {
    if (doomed.isGraph) {
        auto& graph = static_cast<GraphRecord&>(doomed);
        clear(graph);
        leave(graph);
        graph.item->record = nullptr;
        delete &graph;
        return;
    }
    std::vector<NodeRecord*> list{static_cast<NodeRecord*>(&doomed)};
    while (!list.empty()) {
        NodeRecord* node = list.back();
        list.pop_back();
        if (node == target) {
            target = nullptr;
            targetLost = true;
        }
        while (!node->users.empty()) {
            const NodeRecord::User user = node->users.back();
            touch(*user.node);
            dropUser(*user.node, user.input);
        }
        for (std::size_t i = 0; i < node->inputs.size(); i++) {
            if (!node->inputs[i].node) continue;
            if (node->isInternalAt(i)) list.push_back(node->inputs[i].node);
            dropUser(*node, i);
        }
        changed = true;
        leave(*node);
        node->item->record = nullptr;
        trash.emplace_back(node);
    }
}

void Store::clear(GraphRecord& graph) {
    graph.tracks.clear();
    while (!graph.items.empty()) destroy(*record(graph.items.back().item)); // the last one is never a gap
}

// ---- pins

void Store::dropUser(NodeRecord& node, std::size_t input) {
    const NodeRecord::Input dropped = std::exchange(node.inputs[input], {});
    auto& users = dropped.node->users;
    users[dropped.place] = users.back();
    users[dropped.place].node->inputs[users[dropped.place].input].place = dropped.place;
    users.pop_back();
}

void Store::release(NodeRecord& node, std::size_t input) {
    NodeRecord* other = node.inputs[input].node;
    if (!other) return;
    touch(node);
    if (node.isInternalAt(input))
        destroy(*other);
    else
        dropUser(node, input);
}

void Store::link(NodeRecord& node, std::size_t input, NodeRecord& other) {
    node.inputs[input] = {&other, std::uint32_t(other.users.size())};
    other.users.push_back({&node, std::uint32_t(input)});
}

void Store::connect(NodeRecord& node, std::size_t input, NodeRecord* other) {
    if (input >= node.inputs.size()) return;
    node.inputs[input].onDemand = false;
    if (node.inputs[input].node == other || other == &node) return;
    if (other && node.isInternalAt(input))
        for (const NodeRecord* above = other; above; above = above->pinOwner)
            if (above == node.inputs[input].node) return; // it would die with the node that it replaces
    release(node, input);
    if (!other) return;
    link(node, input, *other);
    touch(node);
}

// To its user the pin has had the node all along: nothing changes.
NodeRecord* Store::nodeOn(NodeRecord& node, std::size_t input) {
    const PinDescription* pin = node.inputs[input].onDemand ? node.pin(input) : nullptr;
    if (!pin) return node.inputs[input].node;
    NodeRecord* made = createNode(*describe(pin->defaultNode));
    made->attributes.push_back({Attribute::value, pin->defaultValue, pin->defaultValue});
    made->pinOwner = &node;
    made->pinIndex = std::uint32_t(input);
    made->state = pin->defaultState;
    link(node, input, *made);
    return made;
}

NodeRecord* Store::createInternal(NodeRecord& owner, std::size_t input, const NodeDescription& type, bool fill) {
    NodeRecord* node = createNode(type);
    release(owner, input);
    node->pinOwner = &owner;
    node->pinIndex = std::uint32_t(input);
    connect(owner, input, node);
    if (fill) configure(*node);
    if (owner.type->type == NodeType::perspectiveProjection && type.type == NodeType::transformValue) {
        // Until somebody writes a scale, a thrown picture is twice as big, and on its head.
        assign(*node, Attribute::scale, makeNumbers(std::vector{-2.F, -2.F, 1.F}));
        apply(*node);
    }
    return node;
}

void Store::configure(NodeRecord& node) {
    for (std::size_t i = 0; i < node.inputs.size(); i++) {
        const PinDescription* pin = node.pin(i);
        if (!pin || node.inputs[i].node || pin->defaultNode == NodeType{}) continue;
        if (isValueNode(pin->defaultNode))
            node.inputs[i].onDemand = true; // most are never looked at
        else
            createInternal(node, i, *describe(pin->defaultNode), true);
    }
    if (node.type->type == NodeType::spotLight) { // its own material shines
        const auto place = std::size_t(node.type->indexOf(Pin::spotMaterial));
        if (!node.isInternalAt(place)) return;
        NodeRecord* material = node.inputs[place].node;
        const int pin = material->type->indexOf(Pin::emission);
        if (pin < 0 || material->inputs[std::size_t(pin)].node) return;
        NodeRecord* emission = createInternal(*material, std::size_t(pin), *describe(NodeType::textureEmission), true);
        NodeRecord* texture = createInternal(*emission, std::size_t(emission->type->indexOf(Pin::distribution)),
                                             *describe(NodeType::floatTexture), true);
        assign(*texture, Attribute::value, makeNumbers(std::vector<float>{1}));
        apply(*texture);
    }
}

void Store::resizeInputs(NodeRecord& node, std::size_t count) {
    if (count == node.inputs.size()) return;
    for (std::size_t i = count; i < node.inputs.size(); i++) release(node, i);
    node.inputs.resize(count);
    touch(node);
}

void Store::setScript(NodeRecord& node, std::shared_ptr<const OslScript> script) {
    const std::vector<PinDescription>& pins = script->pins;
    const std::size_t first = node.type->pins.size();
    // An input that stays, by name and kind, keeps what it holds.
    std::vector<NodeRecord::Input> kept(pins.size());
    if (node.script)
        for (std::size_t i = 0; i < pins.size(); i++)
            for (std::size_t k = first; k < node.inputs.size(); k++) {
                const PinDescription* old = node.pin(k);
                if (old && old->name == pins[i].name && old->kind == pins[i].kind && node.inputs[k].node)
                    kept[i] = std::exchange(node.inputs[k], {});
            }
    resizeInputs(node, first);
    node.script = std::move(script);
    node.inputs.resize(first + kept.size());
    for (std::size_t i = 0; i < kept.size(); i++) {
        if (!kept[i].node) continue;
        const std::uint32_t input = std::uint32_t(first + i);
        node.inputs[input] = kept[i];
        kept[i].node->users[kept[i].place].input = input;
        if (kept[i].node->pinOwner == &node) kept[i].node->pinIndex = input;
    }
    touch(node);
}

void Store::expandOutOfPin(NodeRecord& node) {
    if (!node.pinOwner) return;
    GraphRecord* graph = graphOf(node);
    if (!graph) return;
    node.pinOwner = nullptr;
    adopt(*graph, node);
    changed = true;
}

GraphRecord* Store::graphOf(const Record& record) {
    const Record* r = &record;
    while (!r->owner && !r->isGraph && static_cast<const NodeRecord*>(r)->pinOwner)
        r = static_cast<const NodeRecord*>(r)->pinOwner;
    return r->owner;
}

// ---- attributes

void NodeRecord::put(Attribute attribute, AttributeRef value) {
    auto slot = std::ranges::find(attributes, attribute, &Slot::attribute);
    if (slot == attributes.end()) slot = attributes.insert(slot, {attribute, nullptr, nullptr});
    slot->value = std::move(value);
    stale = unread = true;
}

void Store::assign(NodeRecord& node, Attribute attribute, AttributeRef value) {
    const std::int32_t units = std::clamp(readInt(value.get(), 0, 0), 0, kMaxUnits);
    node.put(attribute, std::move(value));
    if (!node.type->countsInputs(attribute)) return;
    resizeInputs(node, node.type->pins.size() + std::size_t(units) * node.type->dynamic.each.size());
}

namespace {

// Names of materials make an input each.
std::size_t namedInputs(const NodeRecord& node, const AttributeRef& value) {
    const auto* names = std::get_if<std::vector<std::string>>(&value->values);
    return node.type->pins.size() + (names ? names->size() : 0);
}

} // namespace

bool Store::losesInputs(const NodeRecord& node) {
    const AttributeRef* names = node.find(Attribute::materialNames);
    return names && namedInputs(node, *names) < node.inputs.size();
}

bool Store::apply(NodeRecord& node) {
    if (!std::exchange(node.stale, false)) return false;
    for (NodeRecord::Slot& slot : node.attributes) {
        if (slot.applied == slot.value) continue;
        slot.applied = slot.value;
        touch(node);
        if (slot.attribute == Attribute::materialNames) resizeInputs(node, namedInputs(node, slot.value));
    }
    return true;
}

// ---- commits

void Store::touch(NodeRecord& node) {
    changed = true;
    if (!std::exchange(node.state, nullptr)) return; // then nothing above it has one either
    std::vector<NodeRecord*> list{&node};
    while (!list.empty()) {
        NodeRecord* n = list.back();
        list.pop_back();
        for (const NodeRecord::User& user : n->users)
            if (std::exchange(user.node->state, nullptr)) list.push_back(user.node);
    }
}

NodeRef Store::state(NodeRecord& node) {
    if (node.state || node.building) return node.state;
    node.building = true;
    auto state = std::make_shared<NodeState>();
    state->node = api(&node);
    state->type = node.type->type;
    state->name = node.name;
    state->script = node.script;
    state->inputs.reserve(node.inputs.size());
    for (std::size_t i = 0; i < node.inputs.size(); i++) {
        const PinDescription* pin = node.inputs[i].node ? nullptr : node.pin(i);
        state->inputs.push_back(pin                   ? pin->defaultState
                                : node.inputs[i].node ? this->state(*node.inputs[i].node)
                                                      : nullptr);
    }
    state->attributes.reserve(node.attributes.size() + node.loaded.size());
    for (const NodeRecord::Slot& slot : node.attributes)
        if (slot.applied) state->attributes.emplace_back(slot.attribute, slot.applied);
    for (const auto& loaded : node.loaded) {
        std::erase_if(state->attributes, [&](const auto& a) { return a.first == loaded.first; });
        state->attributes.push_back(loaded);
    }
    node.building = false;
    return node.state = std::move(state);
}

float Store::timeOf(const Record& record) {
    const Record* r = record.isGraph ? &record : graphOf(record);
    while (r && r->owner) r = r->owner;
    return r ? static_cast<const GraphRecord*>(r)->time : 0;
}

} // namespace Lumora
