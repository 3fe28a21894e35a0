#include "materials/toHost/nodeReading.h"

#include "core/engine/enginePin.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderOwner.h"
#include "materials/matManager.h"
#include "materials/toEngine/nodeTranslation.h"

#include <algorithm>

using namespace nodes;
using Lumora::ApiNode;

const ApiNode* skipLinks(const ApiNode* node) {
    constexpr NodeType links[] = {NodeType::linkInput4, NodeType::textureInput, NodeType::textureOutput,
                                  NodeType::materialOutput};
    while (node && std::ranges::find(links, node->type()) != std::end(links)) node = node->connectedNode(Pin::input);
    return node;
}

// ---- Plain values

template <class T>
T NodeReading::receive(const Row& row) const {
    switch (row.pin.form) {
    case Input::Form::pin:
        return readEngine<T>(node, Pin(row.pin.id));
    case Input::Form::attribute:
        return readEngine<T>(static_cast<const Lumora::ApiItem&>(node), Attribute(row.pin.id));
    case Input::Form::inner: {
        const ApiNode* inner = node.connectedNode(Pin(row.pin.id));
        return inner ? readEngine<T>(static_cast<const Lumora::ApiItem&>(*inner), Attribute::value) : T{};
    }
    case Input::Form::index:
        if constexpr (std::is_same_v<T, Bool>) return node.getPinBoolIx(row.pin.id);
        if constexpr (std::is_same_v<T, Int32>) return node.getPinIntIx(row.pin.id);
        if constexpr (std::is_same_v<T, Float32>) return node.getPinFloatIx(row.pin.id);
        if constexpr (std::is_same_v<T, Lumora::Float3>) return node.getPinFloat3Ix(row.pin.id);
        break;
    case Input::Form::none:
        break;
    }
    return {};
}

Vector NodeReading::toHostColor(const Vector& color) const {
    return TransformColor(color, converter.linearWorkflow == 0 ? colorCode::linearToSrgb : colorCode::colorUnchanged);
}

void NodeReading::readValue(const Row& row) const {
    if (row.pin.form == Input::Form::inner && !node.connectedNode(Pin(row.pin.id))) return;
    switch (fallback(row).type) {
    case Val::Type::boolean:
        data().SetBool(row.value,
                       row.conversion == Conversion::toFloat ? receive<Float32>(row) != 0 : receive<Bool>(row));
        break;
    case Val::Type::integer: {
        Int32 value = receive<Int32>(row);
        if (row.conversion == Conversion::minusOne) ++value;
        for (const Mapping& mapping : row.mapping)
            if (mapping.engine == value) {
                value = mapping.host;
                break;
            }
        data().SetInt32(row.value, value);
        break;
    }
    case Val::Type::real: {
        Float value = 0;
        if (row.conversion == Conversion::truncate)
            value = receive<Int32>(row);
        else if (row.conversion == Conversion::twice)
            value = receive<Lumora::Int2>(row).x;
        else
            value = receive<Float32>(row);
        data().SetFloat(row.value, row.conversion == Conversion::length ? value / converter.unitScale : value);
        break;
    }
    case Val::Type::vector: {
        Vector value = toHost(receive<Lumora::Float3>(row));
        if (row.conversion == Conversion::negateZ) value.z = -value.z;
        data().SetVector(row.value, row.conversion == Conversion::toLinear ? toHostColor(value) : value);
        break;
    }
    case Val::Type::text:
        data().SetString(row.value, receive<std::string>(row));
        break;
    case Val::Type::file:
    case Val::Type::none:
        break;
    }
}

void NodeReading::readPair(const Row& first, const Row& second) const {
    if (fallback(first).type == Val::Type::integer) {
        const auto numbers = receive<Lumora::Int2>(first);
        data().SetInt32(first.value, numbers.x);
        data().SetInt32(second.value, numbers.y);
    } else {
        const auto numbers = receive<Lumora::Float2>(first);
        data().SetFloat(first.value, numbers.x);
        data().SetFloat(second.value, numbers.y);
    }
}

// ---- Inputs

void NodeReading::setLink(Int32 link, const ApiNode* input) const {
    BaseShader* shader = input ? converter.nodeToShader(&owner, input) : nullptr;
    if (shader || getPrmLink(&target, link)) connectShader(&target, link, shader);
}

// A value that the pin holds itself. False: the input needs a shader.
Bool NodeReading::readConstant(const Row& row, const ApiNode& input) const {
    if (input.graphOwned()) return false;
    const Bool isNumber = input.type() == NodeType::floatTexture || input.type() == NodeType::floatValue;
    const Bool isColor = input.type() == NodeType::rgbSpectrum;
    if (row.kind == Kind::floatPair && isNumber)
        data().SetFloat(row.value, input.getFloat(Attribute::value));
    else if (row.kind == Kind::colorPair && (isColor || isNumber))
        data().SetVector(row.value, isColor ? toHost(input.getFloat3(Attribute::value))
                                            : Vector(input.getFloat(Attribute::value)));
    else if (row.kind == Kind::linearPair && isColor)
        data().SetVector(row.value, toHostColor(toHost(input.getFloat3(Attribute::value))));
    else
        return (row.kind == Kind::projection && input.type() == NodeType::meshUvProjection) ||
               (row.kind == Kind::link && isNumber &&
                Float32(fallback(row).toFloat()) == input.getFloat(Attribute::value)); // what an empty link sends
    return true;
}

// Without an input the pin has a value of its own.
void NodeReading::readOwnValue(const Row& row, Pin pin) const {
    const Vector own = toHost(readEngine<Lumora::Float3>(node, pin));
    if (row.kind == Kind::floatPair) data().SetFloat(row.value, own.x);
    if (row.kind == Kind::colorPair) data().SetVector(row.value, own);
    if (row.kind == Kind::linearPair) data().SetVector(row.value, toHostColor(own));
}

void NodeReading::readInput(const Row& row, Pin pin) const {
    const ApiNode* input = node.connectedNode(pin);
    if (!input) readOwnValue(row, pin);
    const Bool isConstant = input && readConstant(row, *input);
    setLink(row.link, isConstant ? nullptr : input);
    if (input && !isConstant && row.off != Off::ignored) data().SetBool(row.toggle, true);
}

// A channel's own value under a shader: it was sent as a mix.
Bool NodeReading::readMix(const Row& row, const ApiNode& input) const {
    const Row &color = colorOf(row), &mix = (&color)[1];
    if (mix.kind != Kind::channelMix || input.type() != NodeType::mixTexture) return false;
    const Bool isNumber = mix.flags & mixesNumber;
    const auto isOwn = [](const ApiNode* value, NodeType type) {
        return value && !value->graphOwned() && value->type() == type;
    };
    const ApiNode *amount = input.connectedNode(Pin::amount), *under = input.connectedNode(Pin::texture1),
                  *over = input.connectedNode(Pin::texture2);
    if (!over || !isOwn(amount, NodeType::floatTexture) ||
        !isOwn(under, isNumber ? NodeType::floatTexture : NodeType::rgbSpectrum))
        return false;
    data().SetFloat(mix.value, amount->getFloat(Attribute::value));
    if (isNumber)
        data().SetFloat(row.value, under->getFloat(Attribute::value));
    else
        data().SetVector(color.value, toHost(under->getFloat3(Attribute::value)));
    setLink(row.link, over);
    return true;
}

// The colour of a channel wins over its number, and a shader over both.
void NodeReading::readChannel(const Row& row, Pin pin) const {
    const Row &color = colorOf(row), &mix = (&color)[1];
    const ApiNode* input = node.connectedNode(pin);
    const Bool isInner = input && !input->graphOwned();
    const auto set = [&](Float number, const Vector& shade) {
        if (row.value >= 0) data().SetFloat(row.value, number);
        data().SetVector(color.value, shade);
        setLink(row.link, nullptr);
    };
    if (!input) {
        const Vector own = toHost(readEngine<Lumora::Float3>(node, pin));
        return own.x == own.y && own.y == own.z ? set(own.x, Vector()) : set(0, own);
    }
    if (isInner && input->type() == NodeType::floatTexture) return set(input->getFloat(Attribute::value), Vector());
    if (isInner && input->type() == NodeType::rgbSpectrum) return set(0, toHost(input->getFloat3(Attribute::value)));
    if (readMix(row, *input)) return;
    if (mix.kind == Kind::channelMix) data().SetFloat(mix.value, 1); // the shader alone
    setLink(row.link, input);
}

// A material that was sent itself stays where it is.
void NodeReading::readPart(const Row& row, ApiNode* input) const {
    auto* present = static_cast<BaseMaterial*>(getPrmLinkOfType(&target, row.link, baseType::material));
    if (present && input && matMngr->getApiMat(present) == skipLinks(input)) return;
    if (BaseMaterial* part = converter.createMaterialFromNode(input)) data().SetLink(row.link, part);
}

// ---- Rows

// The engine has nothing of a part that is switched off, or a plain value in its place: the host's node keeps its own.
Bool NodeReading::isSwitchedOff(const Row& row, Pin pin) const {
    if (row.off == Off::ignored || isPartOn(table, target, row.toggle)) return false;
    const ApiNode* input = node.connectedNode(pin);
    constexpr NodeType plain[] = {NodeType::floatValue, NodeType::floatTexture, NodeType::rgbSpectrum};
    return !input || (!input->graphOwned() && std::ranges::find(plain, input->type()) != std::end(plain));
}

void NodeReading::readRow(const Row& row) const {
    const Bool onPin = row.pin.form == Input::Form::pin || row.pin.form == Input::Form::inner;
    Pin pin = onPin ? Pin(row.pin.id) : Pin::none;
    if (onPin && !node.hasPin(pin) && row.otherwise != Pin{}) pin = row.otherwise;
    if (onPin && !node.hasPin(pin)) return;
    if (row.needs != Pin{} && !node.hasPin(row.needs)) return;
    if (onPin && isSwitchedOff(row, pin)) return;

    switch (row.kind) {
    case Kind::value:
    case Kind::choice:
        return readValue(row);
    case Kind::component:
        if (row.conversion == Conversion::x) readPair(row, (&row)[1]);
        return;
    case Kind::channel:
        return readChannel(row, pin);
    case Kind::floatPair:
    case Kind::colorPair:
    case Kind::linearPair:
    case Kind::link:
    case Kind::transform:
    case Kind::projection:
        return readInput(row, pin);
    case Kind::material:
        return readPart(row, node.connectedNode(pin));
    default: // what only the host, the editor or a hook reads
        return;
    }
}

// The type of the node tells what the host's node stands for. Several values may stand for one type.
void NodeReading::readSelector() {
    const Row* selector = findSelector(table);
    if (!selector) return;
    const auto variant = std::ranges::find(table.variants, node.type(), &Variant::type);
    if (variant == table.variants.end()) return;
    const Variant present = variantOf(table, getPrmInt(&target, selector->value, fallback(*selector).toInt()));
    kind = present.type == node.type() ? present.value : variant->value;
    if (kind == kAnyOther) { // the first one that no other variant names
        const auto choice = std::ranges::find_if(selector->choices, [&](const Choice& each) {
            return std::ranges::find(table.variants, each.id, &Variant::value) == table.variants.end();
        });
        if (choice == selector->choices.end()) return;
        kind = choice->id;
    }
    data().SetInt32(selector->value, kind);
}

void NodeReading::readRows() {
    readSelector();
    for (const Row& row : table.rows)
        if (row.when.sent.has(kind) && !(hook && hook(*this, row))) readRow(row);
    target.SetDirty(dirty::dirtyData);
}
