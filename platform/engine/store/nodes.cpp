// Nodes: their pins, and the values and nodes on them.

#include "lumora/scripts.h"
#include "store/evaluate.h"
#include "store/recorder.h"
#include "store/values.h"

#include <utility>

namespace Lumora {
namespace {

using Testing::Call;

constexpr std::size_t kNoInput = std::size_t(-1);

std::string nameOf(const NodeRecord& node, std::size_t input) {
    const PinDescription* pin = node.pin(input);
    if (!pin) return {};
    const std::size_t fixed = node.type->pins.size();
    if (input < fixed || node.script) return pin->name;
    if (node.type->dynamic.count == Attribute::materialNames) {
        const AttributeRef* names = node.find(Attribute::materialNames);
        const auto* list = names ? std::get_if<std::vector<std::string>>(&(*names)->values) : nullptr;
        return list && input - fixed < list->size() ? (*list)[input - fixed] : std::string();
    }
    return pin->name + std::to_string((input - fixed) / node.type->dynamic.each.size() + 1);
}

// The three ways to name an input.
std::size_t inputOf(const NodeRecord& node, Pin pin) {
    return std::size_t(node.type->indexOf(pin));
}
std::size_t inputOf(const NodeRecord& node, std::int32_t index) {
    return index >= 0 && std::size_t(index) < node.inputs.size() ? std::size_t(index) : kNoInput;
}
std::size_t inputOf(const NodeRecord& node, const char* name) {
    if (name && *name)
        for (std::size_t i = 0; i < node.inputs.size(); i++)
            if (nameOf(node, i) == name) return i;
    return kNoInput;
}

std::int32_t idOf(Pin pin) {
    return std::int32_t(pin);
}
template <class Key>
std::int32_t idOf(const Key&) {
    return 0;
}

// What passes a value or node on: a link node answers for what hangs on its only pin.
const NodeRecord* behindLinks(const NodeRecord* node) {
    for (int steps = 0; node && isLinkNode(node->type->type) && steps < 64; steps++)
        node = node->inputs.empty() ? nullptr : node->inputs[0].node;
    return node;
}

// ---- values on pins

struct PinValue {
    AttributeRef data;
    float time = 0;
    const AttributeData* operator*() const { return data.get(); }
};

template <class Key>
PinValue pinValue(const ApiItem* item, const Key& key) {
    Lock lock;
    const NodeRecord* node = Store::node(item);
    const std::size_t input = node ? inputOf(*node, key) : kNoInput;
    if (input == kNoInput) return {};
    const NodeRecord* source = node->inputs[input].node;
    if (!source) return {node->pin(input) ? node->pin(input)->defaultValue : nullptr};
    source = behindLinks(source);
    const AttributeRef* found = source ? source->find(Attribute::value) : nullptr;
    if (!found) return {};
    return {*found, (*found)->times.empty() ? 0 : Store::timeOf(*source)};
}

bool writePin(Store& store, NodeRecord& node, std::size_t input, const Value& value, int links = 0) {
    const PinDescription* pin = node.pin(input);
    if (!pin) return false;
    NodeRecord* holder = node.inputs[input].node;
    if (holder && isLinkNode(holder->type->type)) return links < 64 && writePin(store, *holder, 0, value, links + 1);

    const std::size_t numbers = widthOf(value);
    const Kind kind = pin->kind != Kind::any ? pin->kind : numbers == 0 ? Kind::text : Kind::real;
    const NodeType wanted = valueNodeFor(kind, numbers);
    const Storage storage = storageOf(Attribute::value, wanted);
    if (storage == Storage::none || (storage == Storage::texts) != (numbers == 0)) return false;

    // A value node of the same sort takes the value; anything else gives way.
    const bool fits = holder && storageOf(Attribute::value, holder->type->type) == storage &&
                      !(holder->type->type == NodeType::floatTexture && numbers > 1);
    if (!fits) holder = store.createInternal(node, input, *describe(wanted), false);
    const std::size_t fixed = valueWidth(holder->type->type);
    const AttributeRef* found = holder->find(Attribute::value);
    const AttributeRef present = found ? *found : nullptr;
    AttributeRef fresh = toStored(value, storage,
                                  fixed                    ? fixed
                                  : pin->kind == Kind::any ? 0
                                                           : componentsOf(kind),
                                  present);
    if (!fresh || fresh == present) return !fits;
    store.assign(*holder, Attribute::value, std::move(fresh));
    store.apply(*holder);
    return true;
}

template <class Key>
void writePin(ApiNode* item, const Key& key, const Value& value) {
    Lock lock;
    NodeRecord* node = Store::node(item);
    if (!node) return;
    const std::size_t input = inputOf(*node, key);
    const bool changed = input != kNoInput && writePin(*lock, *node, input, value);
    noteWrite(Call::setPinValue, item, node->type->type, idOf(key), std::int32_t(input), changed);
}

// ---- nodes on pins

template <class Key>
ApiNode* nodeOn(const ApiItem* item, const Key& key, bool enterWrappers) {
    {
        const ItemLock lock(item);
        const NodeRecord* node = Store::node(item);
        const std::size_t input = node ? inputOf(*node, key) : kNoInput;
        if (input == kNoInput) return nullptr;
        const auto& [found, place, onDemand] = node->inputs[input];
        const bool wraps = enterWrappers && found && isLinkNode(found->type->type);
        if (!onDemand && !wraps) return Store::api(found);
    }
    Lock lock;
    NodeRecord* node = Store::node(item);
    const std::size_t input = node ? inputOf(*node, key) : kNoInput;
    if (input == kNoInput) return nullptr;
    const NodeRecord* found = lock->nodeOn(*node, input);
    return Store::api(enterWrappers ? behindLinks(found) : found);
}

template <class Key>
void putOn(ApiNode* item, const Key& key, ApiNode* other) {
    // False: a node would die, for which everything has to be locked.
    const auto connect = [&](Store& store, bool mayDestroy) {
        NodeRecord* node = Store::node(item);
        NodeRecord* source = Store::node(other);
        if (!node || (other && !source)) return true;
        const std::size_t input = inputOf(*node, key);
        const bool changed = input != kNoInput && (node->inputs[input].node != source || node->inputs[input].onDemand);
        if (changed && !mayDestroy && node->isInternalAt(input)) return false;
        if (changed) store.connect(*node, input, source);
        noteWrite(Call::connectTo, item, node->type->type, idOf(key), std::int32_t(input), changed);
        return true;
    };
    if (const LinkLock lock(item); connect(*lock, false)) return;
    const Lock lock;
    connect(*lock, true);
}

template <class Key>
ApiNode* makeOn(ApiNode* item, const Key& key, NodeType type, bool configure) {
    Lock lock;
    NodeRecord* node = Store::node(item);
    const NodeDescription* description = describe(type);
    if (!node || !description) return nullptr;
    const std::size_t input = inputOf(*node, key);
    if (input == kNoInput) return nullptr;
    noteWrite(Call::createInternal, item, node->type->type, idOf(key), std::int32_t(input), true);
    return Store::api(lock->createInternal(*node, input, *description, configure));
}

// ---- descriptions

PinInfo infoOf(const PinDescription* pin) {
    PinInfo info;
    if (!pin) return info;
    info.type = pinTypeOf(pin->kind);
    info.valid = true;
    info.components = std::int32_t(componentsOf(pin->kind));
    info.minimum = pin->range.minimum;
    info.maximum = pin->range.maximum;
    info.sliderMinimum = pin->range.sliderMinimum;
    info.sliderMaximum = pin->range.sliderMaximum;
    info.step = pin->range.step;
    std::copy_n(pin->defaults, 3, info.defaultValue);
    info.defaultText = readText(pin->defaultValue.get());
    info.choices = pin->choices;
    return info;
}

template <class Key>
PinInfo infoOn(const ApiItem* item, const Key& key) {
    const ItemLock lock(item);
    const NodeRecord* node = Store::node(item);
    const std::size_t input = node ? inputOf(*node, key) : kNoInput;
    return infoOf(input == kNoInput ? nullptr : node->pin(input));
}

} // namespace

ApiNode* ApiNode::create(NodeType type, ApiNodeGraph* owner, bool configure) {
    const NodeDescription* description = describe(type);
    const LinkLock lock(owner);
    GraphRecord* graph = Store::graph(owner);
    if (!description || !graph) return nullptr;
    NodeRecord* node = lock->createNode(*description);
    lock->adopt(*graph, *node);
    lock->changed = true;
    if (configure) lock->configure(*node);
    return Store::api(node);
}

ApiNode* ApiNode::createInternal(Pin pin, NodeType type, bool configure, bool) {
    return makeOn(this, pin, type, configure);
}
ApiNode* ApiNode::createInternalIx(std::int32_t index, NodeType type, bool configure, bool) {
    return makeOn(this, index, type, configure);
}

void ApiNode::configureEmptyPins() {
    Lock lock;
    if (NodeRecord* node = Store::node(this)) lock->configure(*node);
}

NodeType ApiNode::type() const {
    const ItemLock lock(this);
    const NodeRecord* node = Store::node(this);
    return node ? node->type->type : NodeType::anyType;
}

bool ApiNode::hasPin(Pin pin) const {
    const ItemLock lock(this);
    const NodeRecord* node = Store::node(this);
    return node && node->type->indexOf(pin) >= 0;
}

std::int32_t ApiNode::pinCount() const {
    const ItemLock lock(this);
    const NodeRecord* node = Store::node(this);
    return node ? std::int32_t(node->inputs.size()) : 0;
}

std::int32_t ApiNode::staticPinCount() const {
    const ItemLock lock(this);
    const NodeRecord* node = Store::node(this);
    return node ? std::int32_t(node->type->pins.size()) : 0;
}

std::int32_t ApiNode::dynPinCount() const {
    const ItemLock lock(this);
    const NodeRecord* node = Store::node(this);
    return node ? std::int32_t(node->inputs.size() - node->type->pins.size()) : 0;
}

std::int32_t ApiNode::findPin(const char* name) const {
    const ItemLock lock(this);
    const NodeRecord* node = Store::node(this);
    const std::size_t input = node ? inputOf(*node, name) : kNoInput;
    return input == kNoInput ? 0 : std::int32_t(input);
}

PinType ApiNode::pinType(Pin pin) const {
    return infoOn(this, pin).type;
}
PinType ApiNode::pinTypeIx(std::int32_t index) const {
    return infoOn(this, index).type;
}
PinInfo ApiNode::pinInfo(Pin pin) const {
    return infoOn(this, pin);
}
PinInfo ApiNode::pinInfoIx(std::int32_t index) const {
    return infoOn(this, index);
}

ScriptInput scriptInput(const ApiNode& node, std::int32_t index) {
    const ItemLock lock(&node);
    const NodeRecord* record = Store::node(&node);
    const std::size_t input = record ? inputOf(*record, index) : kNoInput;
    const PinDescription* pin = input == kNoInput ? nullptr : record->pin(input);
    return pin ? ScriptInput{pin->label, pin->help, pin->calculated, pin->hidden} : ScriptInput();
}

std::string ApiNode::pinNameIx(std::int32_t index) const {
    const ItemLock lock(this);
    const NodeRecord* node = Store::node(this);
    return node ? nameOf(*node, inputOf(*node, index)) : std::string();
}

void ApiNode::connectTo(Pin pin, ApiNode* node, bool, bool) {
    putOn(this, pin, node);
}
void ApiNode::connectToIx(std::int32_t index, ApiNode* node, bool, bool) {
    putOn(this, index, node);
}

ApiNode* ApiNode::connectedNode(Pin pin, bool enterWrappers) const {
    return nodeOn(this, pin, enterWrappers);
}
ApiNode* ApiNode::connectedNodeIx(std::int32_t index, bool enterWrappers) const {
    return nodeOn(this, index, enterWrappers);
}

void ApiNode::setPinValue(Pin pin, const Value& value, bool) {
    writePin(this, pin, value);
}
void ApiNode::setPinValue(const char* name, const Value& value, bool) {
    writePin(this, name, value);
}
void ApiNode::setPinValueIx(std::int32_t index, const Value& value, bool) {
    writePin(this, index, value);
}

// The readers of one kind for each way to name an input.
#define PIN_READERS(Key, key, Suffix)                                                                                  \
    bool ApiNode::getPinBool##Suffix(Key key) const {                                                                  \
        const PinValue value = pinValue(this, key);                                                                    \
        return readFloat(*value, 0, value.time) != 0;                                                                  \
    }                                                                                                                  \
    std::int32_t ApiNode::getPinInt##Suffix(Key key) const {                                                           \
        const PinValue value = pinValue(this, key);                                                                    \
        return readInt(*value, 0, value.time);                                                                         \
    }                                                                                                                  \
    float ApiNode::getPinFloat##Suffix(Key key) const {                                                                \
        const PinValue value = pinValue(this, key);                                                                    \
        return readFloat(*value, 0, value.time);                                                                       \
    }                                                                                                                  \
    Float2 ApiNode::getPinFloat2##Suffix(Key key) const {                                                              \
        const PinValue value = pinValue(this, key);                                                                    \
        return readFloat2(*value, value.time);                                                                         \
    }                                                                                                                  \
    Float3 ApiNode::getPinFloat3##Suffix(Key key) const {                                                              \
        const PinValue value = pinValue(this, key);                                                                    \
        return readFloat3(*value, value.time);                                                                         \
    }
PIN_READERS(Pin, pin, )
PIN_READERS(const char*, name, )
PIN_READERS(std::int32_t, index, Ix)
#undef PIN_READERS

Int2 ApiNode::getPinInt2(Pin pin) const {
    const PinValue value = pinValue(this, pin);
    return {readInt(*value, 0, value.time), readInt(*value, 1, value.time)};
}
std::string ApiNode::getPinString(Pin pin) const {
    return readText(*pinValue(this, pin));
}
std::string ApiNode::getPinString(const char* name) const {
    return readText(*pinValue(this, name));
}

// ---- by index on any item

namespace {

template <class T>
T byIndex(const ApiItem* item, std::int32_t index, T (ApiItem::*attribute)(Attribute) const,
          T (*pin)(const PinValue&)) {
    bool holdsValue = false;
    {
        const ItemLock lock(item);
        const NodeRecord* node = Store::node(item);
        holdsValue = node && isValueNode(node->type->type);
    }
    if (holdsValue) return index == 0 ? (item->*attribute)(Attribute::value) : T();
    return pin(pinValue(item, index));
}

} // namespace

bool ApiItem::getBoolIx(std::int32_t index) const {
    return byIndex<bool>(this, index, &ApiItem::getBool, [](auto& v) { return readFloat(*v, 0, v.time) != 0; });
}
std::int32_t ApiItem::getIntIx(std::int32_t index) const {
    return byIndex<std::int32_t>(this, index, &ApiItem::getInt, [](auto& v) { return readInt(*v, 0, v.time); });
}
float ApiItem::getFloatIx(std::int32_t index) const {
    return byIndex<float>(this, index, &ApiItem::getFloat, [](auto& v) { return readFloat(*v, 0, v.time); });
}
Float3 ApiItem::getFloat3Ix(std::int32_t index) const {
    return byIndex<Float3>(this, index, &ApiItem::getFloat3, [](auto& v) { return readFloat3(*v, v.time); });
}
std::string ApiItem::getStringIx(std::int32_t index) const {
    return byIndex<std::string>(this, index, &ApiItem::getString, [](auto& v) { return readText(*v); });
}

PinInfo ApiInfo::nodePinInfo(NodeType type, std::int32_t index) {
    const NodeDescription* node = describe(type);
    return infoOf(node && index >= 0 && std::size_t(index) < node->pins.size() ? &node->pins[std::size_t(index)]
                                                                               : nullptr);
}

} // namespace Lumora
