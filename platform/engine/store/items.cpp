// Attributes, names and plug-in data of items.

#include "store/evaluate.h"
#include "store/recorder.h"
#include "store/values.h"

#include <utility>

namespace Lumora {
namespace {

// An attribute's data or its default, its node's time with it.
struct Read {
    AttributeRef data;
    const AttributeData* unwritten = nullptr;
    float time = 0;

    Read(const ApiItem* item, Attribute attribute) {
        const ItemLock lock(item);
        const NodeRecord* node = Store::node(item);
        const AttributeRef* found = node ? node->find(attribute) : nullptr;
        if (!found) {
            if (node && storageOf(attribute, node->type->type) != Storage::none) unwritten = defaultOf(attribute);
            return;
        }
        data = *found;
        if (data && !data->times.empty()) time = Store::timeOf(*node);
    }
    const AttributeData* operator*() const { return data ? data.get() : unwritten; }
};

// Stores what `convert` makes of the present data. Big arrays are compared and copied outside the lock.
template <class Convert>
void write(ApiItem* item, Attribute attribute, bool evaluate, const Convert& convert) {
    AttributeRef present;
    const NodeDescription* description = nullptr;
    {
        const ItemLock lock(item);
        const NodeRecord* node = Store::node(item);
        if (!node) return;
        description = node->type;
        if (const AttributeRef* found = node->find(attribute)) present = *found;
    }
    const NodeType type = description->type;
    const Storage storage = storageOf(attribute, type);
    const bool reload = attribute == Attribute::reload; // asks for something each time
    AttributeRef fresh = convert(storage, type, reload ? nullptr : present);
    const bool changed = fresh && fresh != present;
    if (changed && description->countsInputs(attribute)) {
        Lock lock;
        if (NodeRecord* node = Store::node(item)) lock->assign(*node, attribute, std::move(fresh));
    } else if (changed) {
        const ItemLock lock(item);
        if (NodeRecord* node = Store::node(item)) node->put(attribute, std::move(fresh));
    }
    noteWrite(Testing::Call::set, item, type, std::int32_t(attribute), -1, changed);
    if (evaluate) evaluateItem(item);
}

template <class T>
std::vector<T> readVectors(const Read& read) {
    const std::vector<float> floats = readFloats(*read, sizeof(T) / sizeof(float), read.time);
    std::vector<T> result(floats.size() * sizeof(float) / sizeof(T));
    float* to = reinterpret_cast<float*>(result.data()); // plain floats without padding
    std::copy(floats.begin(), floats.begin() + std::ptrdiff_t(result.size() * sizeof(T) / sizeof(float)), to);
    return result;
}

template <class T>
T locked(const ApiItem* item, T (*read)(const Record&)) {
    const ItemLock lock(item);
    const Record* record = Store::record(item);
    return record ? read(*record) : T();
}

} // namespace

void ApiItem::set(Attribute attribute, const Value& value, bool evaluate) {
    write(this, attribute, evaluate, [&](Storage storage, NodeType type, const AttributeRef& present) {
        return toStored(value, storage, attribute == Attribute::value ? valueWidth(type) : 0, present);
    });
}

void ApiItem::set(Attribute attribute, const Elements& elements, bool evaluate) {
    write(this, attribute, evaluate, [&](Storage storage, NodeType, const AttributeRef& present) {
        return toStored(elements, storage, nullptr, present);
    });
}

void ApiItem::setAnim(Attribute attribute, const Elements& elements, const ApiTimeSampling& sampling) {
    // A mesh waits for the rest of its arrays, other nodes have nothing to wait for.
    const bool atOnce = attribute != Attribute::points && attribute != Attribute::hairPoints;
    write(this, attribute, atOnce, [&](Storage storage, NodeType, const AttributeRef& present) {
        return toStored(elements, storage, &sampling, present);
    });
}

bool ApiItem::getBool(Attribute attribute) const {
    const Read read(this, attribute);
    return readFloat(*read, 0, read.time) != 0;
}

std::int32_t ApiItem::getInt(Attribute attribute) const {
    const Read read(this, attribute);
    return readInt(*read, 0, read.time);
}

Int2 ApiItem::getInt2(Attribute attribute) const {
    const Read read(this, attribute);
    return {readInt(*read, 0, read.time), readInt(*read, 1, read.time)};
}

float ApiItem::getFloat(Attribute attribute) const {
    const Read read(this, attribute);
    return readFloat(*read, 0, read.time);
}

Float2 ApiItem::getFloat2(Attribute attribute) const {
    const Read read(this, attribute);
    return readFloat2(*read, read.time);
}

Float3 ApiItem::getFloat3(Attribute attribute) const {
    const Read read(this, attribute);
    return readFloat3(*read, read.time);
}

std::string ApiItem::getString(Attribute attribute) const {
    return readText(*Read(this, attribute));
}

std::vector<std::uint8_t> ApiItem::getByteArray(Attribute attribute) const {
    const Read read(this, attribute);
    const auto* bytes = *read ? std::get_if<std::vector<std::uint8_t>>(&(*read)->values) : nullptr;
    return bytes ? *bytes : std::vector<std::uint8_t>();
}
std::vector<std::int32_t> ApiItem::getIntArray(Attribute attribute) const {
    return readInts(*Read(this, attribute));
}
std::vector<float> ApiItem::getFloatArray(Attribute attribute) const {
    return readVectors<float>({this, attribute});
}
std::vector<Float2> ApiItem::getFloat2Array(Attribute attribute) const {
    return readVectors<Float2>({this, attribute});
}
std::vector<Float3> ApiItem::getFloat3Array(Attribute attribute) const {
    return readVectors<Float3>({this, attribute});
}
std::vector<Matrix> ApiItem::getMatrixArray(Attribute attribute) const {
    return readVectors<Matrix>({this, attribute});
}

std::vector<std::string> ApiItem::getStringArray(Attribute attribute) const {
    const Read read(this, attribute);
    const auto* texts = *read ? std::get_if<std::vector<std::string>>(&(*read)->values) : nullptr;
    return texts ? *texts : std::vector<std::string>();
}

void ApiItem::evaluate() {
    const bool changed = evaluateItem(this);
    noteWrite(Testing::Call::evaluate, this, NodeType::anyType, 0, -1, changed);
}

void ApiItem::clearAllAttr(bool evaluate) {
    {
        Lock lock;
        NodeRecord* node = Store::node(this);
        if (!node) return;
        const auto cleared = [](const NodeRecord::Slot& s) { return s.attribute != Attribute::fileName; };
        if (std::erase_if(node->attributes, cleared) + node->loaded.size() == 0) return;
        node->loaded.clear();
        node->script = nullptr;
        lock->resizeInputs(*node, node->type->pins.size());
        lock->touch(*node);
    }
    if (evaluate) evaluateItem(this);
}

void ApiItem::destroy() {
    Lock lock;
    if (Record* record = Store::record(this); record && this != lock->project && record != lock->preferences)
        lock->destroy(*record);
}

std::string ApiItem::name() const {
    return locked<std::string>(this, [](const Record& r) { return r.name; });
}

void ApiItem::setName(std::string_view name) {
    const LinkLock lock(this);
    Record* record = Store::record(this);
    if (!record || record->name == name) return;
    record->name = name;
    if (!record->isGraph) lock->touch(static_cast<NodeRecord&>(*record));
}

bool ApiItem::graphOwned() const {
    return locked<bool>(this, [](const Record& r) { return r.owner != nullptr; });
}

ApiNodeGraph* ApiItem::graphOwner() const {
    return locked<ApiNodeGraph*>(
        this, [](const Record& r) { return r.owner ? static_cast<ApiNodeGraph*>(r.owner->item) : nullptr; });
}

bool ApiItem::isGraph() const {
    return locked<bool>(this, [](const Record& r) { return r.isGraph; });
}

ApiNodeGraph* ApiItem::toGraph() {
    return isGraph() ? static_cast<ApiNodeGraph*>(this) : nullptr;
}

ApiNode* ApiItem::toNode() {
    const ItemLock lock(this);
    return Store::node(this) ? static_cast<ApiNode*>(this) : nullptr;
}

std::uintptr_t ApiItem::pluginData() const {
    return locked<std::uintptr_t>(this, [](const Record& r) { return r.pluginData; });
}

void ApiItem::setPluginData(std::uintptr_t data) {
    const ItemLock lock(this);
    if (Record* record = Store::record(this)) record->pluginData = data;
}

std::string ApiItem::pluginDataStr() const {
    return locked<std::string>(this, [](const Record& r) { return r.pluginText; });
}

void ApiItem::setPluginDataStr(std::string_view text) {
    const ItemLock lock(this);
    if (Record* record = Store::record(this)) record->pluginText = text;
}

void ApiItem::expandOutOfPin() {
    Lock lock;
    if (NodeRecord* node = Store::node(this)) lock->expandOutOfPin(*node);
}

float ApiItem::time() const {
    return locked<float>(this, Store::timeOf);
}

} // namespace Lumora
