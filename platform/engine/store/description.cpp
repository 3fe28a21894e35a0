#include "store/description.h"

#include "testing.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <charconv>
#include <initializer_list>
#include <mutex>
#include <set>

namespace Lumora {
namespace {

constexpr float kAny = 1e24F;

// What a pin holds before it is written: one number stands for all components.
struct Default {
    constexpr Default() = default;
    constexpr Default(float all) : value{all, all, all} {}
    constexpr Default(float x, float y, float z = 0) : value{x, y, z}, same(false) {}

    float value[3] = {};
    bool same = true;
};

// A row of pins.def.
struct PinRow {
    Pin pin;
    const char* name;
    Kind kind;
    struct Extra {
        Default value = {};
        double range[5] = {};
        const char* choices = "";
    } extra;
};

constexpr PinRow kPinRows[] = {
#define PIN(number, name, kind, ...) {Pin::name, #name, Kind::kind, PinRow::Extra{__VA_ARGS__}},
#include "lumora/pins.def"
#undef PIN
};
static_assert(std::ranges::is_sorted(kPinRows, {}, &PinRow::pin));

// The row with a number; null when there is none.
template <class Rows, class Row, class Key>
constexpr const Row* find(const Rows& rows, Key key, Key Row::*number) {
    const auto found = std::ranges::lower_bound(rows, key, {}, number);
    return found != std::end(rows) && (*found).*number == key ? &*found : nullptr;
}
const PinRow* pinRow(Pin pin) {
    return find(kPinRows, pin, &PinRow::pin);
}

// A pin in a row of nodeTypes.def.
struct PinUse {
    constexpr PinUse(Pin pin) : pin(pin) {}
    constexpr PinUse(Pin pin, Default value) : pin(pin), value(value), ownValue(true) {}
    constexpr PinUse(Pin pin, Kind kind) : pin(pin), kind(kind), ownKind(true) {}
    constexpr PinUse(Pin pin, Kind kind, Default value)
        : pin(pin), kind(kind), ownKind(true), value(value), ownValue(true) {}
    constexpr PinUse(Pin pin, NodeType defaultNode) : pin(pin), defaultNode(defaultNode) {}
    constexpr PinUse(Kind kind, const char* name, Default value = {})
        : kind(kind), ownKind(true), value(value), ownValue(true), name(name) {}

    Pin pin = Pin::none;
    Kind kind = Kind::any;
    bool ownKind = false;
    Default value;
    bool ownValue = false;
    NodeType defaultNode{};
    const char* name = nullptr;
};

struct NodeRow {
    NodeType type;
    const char* name;
    std::initializer_list<PinUse> pins;
};

struct DynamicRow {
    Attribute count;
    std::initializer_list<NodeType> types;
    std::initializer_list<PinUse> each;
};

namespace byPin {
using enum Pin;
constexpr NodeRow kListedNodes[] = {
#define NODE(number, name, title, ...) {NodeType::name, title, {__VA_ARGS__}},
#include "lumora/nodeTypes.def"
#undef NODE
};
} // namespace byPin
constexpr auto kNodes = [] {
    std::array<NodeRow, std::size(byPin::kListedNodes)> rows;
    std::ranges::copy(byPin::kListedNodes, rows.begin());
    std::ranges::sort(rows, {}, &NodeRow::type);
    return rows;
}();

namespace byType {
using enum NodeType;
constexpr DynamicRow kDynamic[] = {
    {Attribute::knotCount, {gradientTexture, toonRampTexture}, {{Kind::real, "position"}, {Kind::texture, "value"}}},
    {Attribute::knotCount, {volumeGradient}, {{Kind::real, "position"}, {Kind::real3, "value"}}},
    {Attribute::inputCount, {geometryGroup}, {{Kind::geometry, "input"}}},
    {Attribute::inputCount, {layeredMaterial, layerGroup}, {{Kind::materialLayer, "layer"}}},
    {Attribute::materialSlotCount, {compositeMaterial}, {{Kind::material, "material"}, {Kind::texture, "amount", 1}}},
    {Attribute::mixedLayerCount, {displacementMixer}, {{Kind::displacement, "displacement"}, {Kind::real, "weight"}}},
    {Attribute::layerInputCount, {compositeAovOutput}, {{Kind::outputAov, "layer"}}},
    {Attribute::layerInputCount, {compositeTexture}, {{Kind::texture, "layer"}}},
    {Attribute::dynamicInputCount, {aovOutputGroup}, {{Kind::outputAov, "input"}}},
    {Attribute::dynamicInputCount, {renderPasses}, {{Kind::renderAov, "input"}}},
    {Attribute::materialNames, {mesh}, {{Kind::material, "material"}}},
};
} // namespace byType
using byType::kDynamic;

// "0 wrap, 1 black" or, by node type, "87: 0 Perlin; 333: 1 cell"; "3 to 8 face" stands for six of them. A label may
// hold commas: the next entry starts with a number.
std::vector<PinChoice> parseChoices(std::string_view text, NodeType type) {
    if (text.starts_with('@')) {
        std::int32_t other = 0;
        std::from_chars(text.data() + 1, text.data() + text.size(), other);
        const PinRow* row = pinRow(Pin(other));
        return row ? parseChoices(row->extra.choices, type) : std::vector<PinChoice>();
    }
    const auto readNumber = [&text](std::int32_t& number) {
        const auto end = std::from_chars(text.data(), text.data() + text.size(), number);
        if (end.ec != std::errc()) return false;
        text.remove_prefix(std::size_t(end.ptr - text.data()));
        return true;
    };
    while (text.find(':') != text.npos) { // sections by node type
        bool mine = false;
        for (std::int32_t number; readNumber(number); text.remove_prefix(text.starts_with(' ')))
            mine |= NodeType(number) == type;
        text.remove_prefix(std::min<std::size_t>(2, text.size())); // ": "
        const std::size_t end = text.find(';');
        if (mine) {
            text = text.substr(0, end);
            break;
        }
        text.remove_prefix(end == text.npos ? text.size() : end + 2);
    }
    std::vector<PinChoice> choices;
    while (!text.empty()) {
        std::int32_t first = 0;
        if (!readNumber(first)) break;
        std::int32_t last = first;
        if (text.starts_with(" to ")) {
            text.remove_prefix(4);
            readNumber(last);
        }
        std::size_t end = text.find(", ");
        while (end != text.npos && !std::isdigit(static_cast<unsigned char>(text[std::min(end + 2, text.size() - 1)])))
            end = text.find(", ", end + 2);
        const std::string_view label = text.substr(0, end);
        for (std::int32_t value = first; value <= last; value++) {
            std::string name(label.substr(label.starts_with(' ')));
            if (first != last) name += (name.empty() ? "" : " ") + std::to_string(value);
            choices.push_back({value, std::move(name)});
        }
        text.remove_prefix(end == text.npos ? text.size() : end + 2);
    }
    return choices;
}

NodeType defaultNodeOf(Kind kind) {
    switch (kind) {
    case Kind::colorSpace:
        return NodeType::colorSpace;
    case Kind::filmSettings:
        return NodeType::filmSettings;
    case Kind::ocioView:
        return NodeType::ocioView;
    case Kind::ocioLook:
        return NodeType::ocioLook;
    case Kind::texture:
        return {}; // stays empty: an empty texture pin is neutral
    default:
        return valueNodeFor(kind, componentsOf(kind));
    }
}

AttributeRef defaultValueOf(Kind kind, const float (&value)[3]) {
    switch (kind) {
    case Kind::text:
        return makeTexts({""});
    case Kind::boolean:
    case Kind::integer:
    case Kind::choice:
    case Kind::bitMaskValue:
        return makeNumbers(std::vector<std::int32_t>{std::int32_t(value[0])});
    case Kind::integer2:
        return makeNumbers(std::vector{std::int32_t(value[0]), std::int32_t(value[1])});
    default:
        return makeNumbers(std::vector<float>(value, value + componentsOf(kind)));
    }
}

PinDescription describePin(const PinUse& use, NodeType type) {
    PinDescription pin;
    pin.pin = use.pin;
    pin.kind = use.kind;
    Default value = use.value;
    if (const PinRow* row = pinRow(use.pin)) {
        pin.name = row->name;
        if (!use.ownKind) pin.kind = row->kind;
        if (!use.ownValue) value = row->extra.value;
        const auto& r = row->extra.range;
        pin.range = {r[0], r[1], r[2], r[3], r[4]};
        pin.choices = parseChoices(row->extra.choices, type);
    }
    if (use.name) pin.name = use.name;
    pin.defaultNode = use.defaultNode;
    std::ranges::copy(value.value, pin.defaults);
    if (pin.kind == Kind::texture && !value.same)
        pin.defaultValue = makeNumbers(std::vector(std::begin(value.value), std::end(value.value)));
    completePin(pin);
    return pin;
}

NodeDescription describeRow(const NodeRow& row) {
    NodeDescription node;
    node.type = row.type;
    node.name = row.name;
    for (const PinUse& use : row.pins) {
        if (use.pin != Pin::none) node.byPin.emplace_back(use.pin, int(node.pins.size()));
        node.pins.push_back(describePin(use, row.type));
    }
    std::ranges::sort(node.byPin);
    for (const DynamicRow& dynamic : kDynamic)
        if (std::ranges::find(dynamic.types, row.type) != dynamic.types.end()) {
            node.dynamic.count = dynamic.count;
            for (const PinUse& use : dynamic.each) node.dynamic.each.push_back(describePin(use, row.type));
        }
    return node;
}

struct AttributeRow {
    Attribute attribute;
    Storage storage;
    std::initializer_list<NodeType> types;
};

namespace byType {
using enum Storage;
constexpr Storage any = reals; // of `value`, whose kind follows from the node type
constexpr AttributeRow kAttributes[] = {
#define ATTRIBUTE(number, name, storage, ...) {Attribute::name, storage, {__VA_ARGS__}},
#include "lumora/attributes.def"
#undef ATTRIBUTE
};
} // namespace byType
using byType::kAttributes;
static_assert(std::ranges::is_sorted(kAttributes, {}, &AttributeRow::attribute));

template <class T>
AttributeRef makeData(std::vector<T> numbers) {
    auto data = std::make_shared<AttributeData>();
    data->width = std::max<std::size_t>(1, numbers.size());
    data->values = std::move(numbers);
    return data;
}

} // namespace

std::size_t componentsOf(Kind kind) {
    switch (kind) {
    case Kind::real3:
    case Kind::colorValue:
        return 3;
    case Kind::real2:
    case Kind::integer2:
        return 2;
    default:
        return 1;
    }
}

void completePin(PinDescription& pin) {
    const bool whole = pin.kind == Kind::integer || pin.kind == Kind::integer2 || pin.kind == Kind::bitMaskValue;
    if (pin.range.maximum <= pin.range.minimum) pin.range = {-kAny, kAny, 0, whole ? 100.0 : 1.0, whole ? 1 : 0.001};
    if (whole) {
        pin.range.minimum = std::max(pin.range.minimum, -2147483647.0);
        pin.range.maximum = std::min(pin.range.maximum, 2147483647.0);
        pin.range.step = std::max(pin.range.step, 1.0);
    }
    if (pin.calculated) {
        pin.defaultNode = {};
        return;
    }
    if (pin.defaultNode == NodeType{}) pin.defaultNode = defaultNodeOf(pin.kind);
    if (!pin.defaultValue && (isValueNode(pin.defaultNode) || pin.kind == Kind::texture))
        pin.defaultValue = defaultValueOf(pin.kind, pin.defaults);
    if (!isValueNode(pin.defaultNode)) return;
    auto state = std::make_shared<NodeState>();
    state->type = pin.defaultNode;
    state->attributes.emplace_back(Attribute::value, pin.defaultValue);
    pin.defaultState = std::move(state);
}

AttributeRef makeNumbers(std::vector<std::int32_t> numbers) {
    return makeData(std::move(numbers));
}
AttributeRef makeNumbers(std::vector<float> numbers) {
    return makeData(std::move(numbers));
}
AttributeRef makeTexts(std::vector<std::string> texts) {
    auto data = std::make_shared<AttributeData>();
    data->values = std::move(texts);
    return data;
}

PinType pinTypeOf(Kind kind) {
    switch (kind) {
    case Kind::any:
        return PinType::none;
    case Kind::boolean:
        return PinType::boolean;
    case Kind::integer:
    case Kind::integer2:
    case Kind::bitMaskValue:
        return PinType::integer;
    case Kind::choice:
        return PinType::choice;
    case Kind::real:
    case Kind::real2:
    case Kind::real3:
        return PinType::real;
    case Kind::text:
        return PinType::text;
    case Kind::colorValue:
    case Kind::texture:
    case Kind::toonRampTexture:
        return PinType::texture;
    case Kind::material:
    case Kind::materialLayer:
        return PinType::material;
    case Kind::camera:
        return PinType::camera;
    case Kind::environment:
        return PinType::environment;
    case Kind::geometry:
    case Kind::volume:
        return PinType::geometry;
    case Kind::medium:
        return PinType::medium;
    case Kind::projection:
        return PinType::projection;
    case Kind::renderTarget:
        return PinType::renderTarget;
    default:
        return PinType::other;
    }
}

const PinDescription* NodeDescription::pin(std::size_t input) const {
    if (input < pins.size()) return &pins[input];
    return dynamic.each.empty() ? nullptr : &dynamic.each[(input - pins.size()) % dynamic.each.size()];
}

int NodeDescription::indexOf(Pin pin) const {
    const auto found =
        std::lower_bound(byPin.begin(), byPin.end(), pin, [](auto& entry, Pin p) { return entry.first < p; });
    return found != byPin.end() && found->first == pin ? found->second : -1;
}

// Put together when a type is first asked for: most are never used.
const NodeDescription* describe(NodeType type) {
    static std::atomic<const NodeDescription*> known[std::size(kNodes)];
    const NodeRow* row = type == NodeType::anyType ? nullptr : find(kNodes, type, &NodeRow::type);
    if (!row) return nullptr;
    auto& place = known[row - kNodes.data()];
    if (const NodeDescription* description = place.load(std::memory_order_acquire)) return description;
    auto made = std::make_unique<const NodeDescription>(describeRow(*row));
    const NodeDescription* first = nullptr; // another thread may have been quicker
    return place.compare_exchange_strong(first, made.get()) ? made.release() : first;
}

const char* pinName(Pin pin) {
    const PinRow* row = pinRow(pin);
    return row ? row->name : "";
}

Storage storageOf(Attribute attribute, NodeType type) {
    const AttributeRow* row = find(kAttributes, attribute, &AttributeRow::attribute);
    if (!row || std::ranges::find(row->types, type) == row->types.end()) return Storage::none;
    if (attribute != Attribute::value) return row->storage;
    switch (type) {
    case NodeType::intValue:
    case NodeType::boolValue:
    case NodeType::enumValue:
    case NodeType::bitMaskValue:
        return Storage::integers;
    case NodeType::stringValue:
    case NodeType::fileValue:
        return Storage::texts;
    default:
        return Storage::reals;
    }
}

bool isValueNode(NodeType type) {
    return storageOf(Attribute::value, type) != Storage::none;
}

NodeType valueNodeFor(Kind kind, std::size_t components) {
    switch (kind) {
    case Kind::boolean:
        return NodeType::boolValue;
    case Kind::integer:
    case Kind::integer2:
        return NodeType::intValue;
    case Kind::choice:
        return NodeType::enumValue;
    case Kind::real:
    case Kind::real2:
    case Kind::real3:
        return NodeType::floatValue;
    case Kind::text:
        return NodeType::stringValue;
    case Kind::bitMaskValue:
        return NodeType::bitMaskValue;
    case Kind::colorValue:
        return NodeType::rgbSpectrum;
    case Kind::texture:
        return components == 1 ? NodeType::floatTexture : NodeType::rgbSpectrum;
    default:
        return {};
    }
}

bool isGraphOutput(NodeType type) {
    const std::int32_t number = std::int32_t(type);
    return number > 30000 && number < 31000;
}
bool isLinkNode(NodeType type) {
    const std::int32_t number = std::int32_t(type);
    return (number > 20000 && number < 21000) || isGraphOutput(type);
}

// ---- the renderer's view

const NodeState* NodeState::inputAt(std::size_t index) const {
    const NodeState* state = index < inputs.size() ? inputs[index].get() : nullptr;
    while (state && isLinkNode(state->type)) state = state->inputs.empty() ? nullptr : state->inputs[0].get();
    return state;
}

int staticInputIndex(NodeType type, Pin pin) {
    const NodeDescription* description = describe(type);
    return description ? description->indexOf(pin) : -1;
}

namespace {

struct Wrong {
    std::mutex mutex;
    std::set<std::string> reads;
};
Wrong& wrong() {
    static Wrong known;
    return known;
}

} // namespace

int inputOf(NodeType type, Pin pin) {
    const int index = staticInputIndex(type, pin);
    if (index >= 0) return index;
    const NodeDescription* node = describe(type);
    const std::lock_guard lock(wrong().mutex);
    wrong().reads.insert((node ? node->name : "an unknown node") + std::string(" has no pin ") + pinName(pin));
    return index;
}

std::vector<std::string> Testing::wrongReads() {
    const std::lock_guard lock(wrong().mutex);
    return {wrong().reads.begin(), wrong().reads.end()};
}

const NodeState* NodeState::input(Pin pin) const {
    const int index = inputOf(type, pin);
    return index < 0 ? nullptr : inputAt(std::size_t(index));
}

AttributeRef NodeState::attributeRef(Attribute id) const {
    for (const auto& [attribute, value] : attributes)
        if (attribute == id) return value;
    return nullptr;
}

const AttributeData* defaultOf(NodeType type, std::size_t input) {
    const NodeDescription* node = describe(type);
    const PinDescription* pin = node ? node->pin(input) : nullptr;
    return pin ? pin->defaultValue.get() : nullptr;
}

const AttributeData* usualOf(Pin pin) {
    static const std::vector<AttributeRef> usual = [] {
        std::vector<AttributeRef> all;
        for (const PinRow& row : kPinRows) all.push_back(defaultValueOf(row.kind, row.extra.value.value));
        return all;
    }();
    const PinRow* row = pinRow(pin);
    return row ? usual[std::size_t(row - kPinRows)].get() : nullptr;
}

const AttributeData* defaultOf(Attribute attribute) {
    static const std::pair<Attribute, AttributeRef> defaults[] = {
        {Attribute::scale, makeNumbers(std::vector{1.F, 1.F, 1.F})},
        {Attribute::emissionChannel, makeNumbers(std::vector{-1})},
        {Attribute::absorptionScale, makeNumbers(std::vector{1.F})},
        {Attribute::scatterScale, makeNumbers(std::vector{1.F})},
        {Attribute::emissionScale, makeNumbers(std::vector{1.F})},
        {Attribute::colorSpace, makeNumbers(std::vector{std::int32_t(namedColorSpace::linearSRgb)})},
    };
    const auto found = std::ranges::find(defaults, attribute, &std::pair<Attribute, AttributeRef>::first);
    return found == std::end(defaults) ? nullptr : found->second.get();
}

std::size_t NodeState::staticInputs() const {
    const NodeDescription* description = describe(type);
    return description ? description->pins.size() : 0;
}

} // namespace Lumora
