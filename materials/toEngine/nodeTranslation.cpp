#include "materials/toEngine/nodeTranslation.h"

#include "catalogues/nodes/boxRows.h"
#include "core/engine/enginePin.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderTree.h"
#include "materials/toEngine/shaderTranslation.h"

#include <algorithm>
#include <cmath>

using namespace nodes;
using Lumora::ApiNode;

// ---- Plain values

namespace {

Int32 truncated(Float value) {
    return std::isnan(value) ? 0 : Int32(std::clamp<Float>(value, INT32_MIN, INT32_MAX));
}

// Nodes with as many inputs as the user wants have numbers and switches among them.
template <class T>
void setPinByIndex(ApiNode& node, Int32 index, const T& value) {
    const auto& wanted = toEngine(value);
    using Wanted = std::remove_cvref_t<decltype(wanted)>;
    const auto write = [&](const auto& present) {
        if (!(present == wanted)) node.setPinValueIx(index, wanted);
    };
    if constexpr (std::is_same_v<Wanted, Bool>) write(node.getPinBoolIx(index));
    if constexpr (std::is_same_v<Wanted, Int32>) write(node.getPinIntIx(index));
    if constexpr (std::is_same_v<Wanted, Float32>) write(node.getPinFloatIx(index));
    if constexpr (std::is_same_v<Wanted, Lumora::Float3>) write(node.getPinFloat3Ix(index));
}

// None when the value is not to be sent.
std::optional<Int32> mapChoice(const Row& row, Int32 value) {
    for (const Mapping& mapping : row.mapping)
        if (mapping.host == value) return mapping.engine;
    return row.conversion == Conversion::onlyMapped ? std::nullopt : std::optional(value);
}

} // namespace

template <class T>
void NodeTranslation::send(const Row& row, const T& value) const {
    switch (row.pin.form) {
    case Input::Form::pin:
        setPin(node, Pin(row.pin.id), value);
        break;
    case Input::Form::attribute:
        setAttribute(node, Attribute(row.pin.id), value);
        break;
    case Input::Form::inner: {
        const Pin pin = Pin(row.pin.id);
        ApiNode* inner =
            row.flags & makeValue ? getInnerNode(node, pin, NodeType::floatValue) : node.connectedNode(pin);
        if (inner) setAttribute(*inner, Attribute::value, value);
        break;
    }
    case Input::Form::index:
        setPinByIndex(node, row.pin.id, value);
        break;
    case Input::Form::none:
        break;
    }
}

// Buttons of older versions stored some of them as whole numbers.
static Float readNumber(const BaseList2D& source, Int32 id, Float missing) {
    const BaseContainer* values = source.GetDataInstance();
    return values && values->GetType(id) == dataType::typeInt32 ? values->GetInt32(id)
                                                                : getPrmFloat(&source, id, missing);
}

void NodeTranslation::writeValue(const Row& row) const {
    const Val missing = fallback(row);
    switch (missing.type) {
    case Val::Type::boolean: {
        const Bool value = getPrmBool(&source, row.value, missing.toBool());
        return row.conversion == Conversion::toFloat ? send(row, Float(value)) : send(row, value);
    }
    case Val::Type::integer: {
        const Int32 value = getPrmInt(&source, row.value, missing.toInt());
        if (row.conversion == Conversion::minusOne) return send(row, value - 1);
        if (const auto mapped = mapChoice(row, value)) send(row, *mapped);
        return;
    }
    case Val::Type::real: {
        const Float value = readNumber(source, row.value, missing.toFloat());
        if (row.conversion == Conversion::truncate) return send(row, truncated(value));
        if (row.conversion == Conversion::twice) return send(row, Lumora::Int2{truncated(value), truncated(value)});
        return send(row, row.conversion == Conversion::length ? value * manager.unitScale : value);
    }
    case Val::Type::vector: {
        Vector value = getPrmVector(&source, row.value, missing.number);
        if (row.conversion == Conversion::negateZ) value.z = -value.z;
        if (row.conversion == Conversion::toLinear) value = manager.toLinear(value);
        return send(row, value);
    }
    case Val::Type::text:
        return send(row, getPrmString(&source, row.value));
    case Val::Type::file:
    case Val::Type::none:
        return;
    }
}

void NodeTranslation::writePair(const Row& first, const Row& second) const {
    const Val x = fallback(first), y = fallback(second);
    if (x.type == Val::Type::integer)
        send(first,
             Lumora::Int2{getPrmInt(&source, first.value, x.toInt()), getPrmInt(&source, second.value, y.toInt())});
    else
        send(first, Lumora::Float2{Float32(getPrmFloat(&source, first.value, x.toFloat())),
                                   Float32(getPrmFloat(&source, second.value, y.toFloat()))});
}

// ---- Inputs

BaseShader* NodeTranslation::getLinkedShader(const Row& row) const {
    if (row.link < 0 || row.flags & linkUnread) return nullptr;
    BaseShader* shader = getShader(&source, row.link);
    return acceptedCategories(row) == kTextureCategories ? asTexture(shader, record) : shader;
}

ApiNode* NodeTranslation::translate(BaseShader* shader, const Row& row) const {
    const Bool within = row.flags & inside || (row.flags & insideWhenInside && !node.graphOwned());
    return convertLumoraNodes(manager, within ? &node : nullptr, Pin(row.pin.id), shader, &record);
}

void NodeTranslation::writeInput(const Row& row, Pin pin) const {
    BaseShader* shader = getLinkedShader(row);
    if (!shader) {
        if (!(row.flags & emptyKeeps)) writeConstant(row, pin);
        return;
    }
    ApiNode* input = translate(shader, row);
    if (input || row.failed == Failed::clears) connectNode(node, pin, input);
}

// The node of a former shader gives way to the value that the engine itself puts there.
static void restoreOwnValue(ApiNode& node, Pin pin) {
    const ApiNode* present = node.connectedNode(pin);
    if (!present || (!present->graphOwned() && present->pluginData() == 0)) return; // it is there
    node.connectTo(pin, nullptr);
    node.configureEmptyPins();
}

void NodeTranslation::writeConstant(const Row& row, Pin pin) const {
    const Val missing = fallback(row);
    if (row.kind == Kind::colorPair || row.kind == Kind::linearPair) {
        Vector color = getPrmVector(&source, row.value, missing.number);
        if (row.kind == Kind::linearPair) color = manager.toLinear(color);
        if (row.flags & anyNode)
            MatManager::setColorPin(&node, pin, color);
        else if (ApiNode* inner = getInnerNode(node, pin, NodeType::rgbSpectrum))
            setAttribute(*inner, Attribute::value, color);
    } else if (row.kind == Kind::floatPair || missing) {
        const Float number =
            row.kind == Kind::floatPair ? readNumber(source, row.value, missing.toFloat()) : missing.toFloat();
        if (ApiNode* inner = getInnerNode(node, pin, NodeType::floatTexture))
            setAttribute(*inner, Attribute::value, number);
    } else if (row.flags & emptyRestores) {
        restoreOwnValue(node, pin);
    } else {
        connectNode(node, pin, nullptr);
    }
}

// A channel has a number, a shader and a colour, and most can mix the shader with one of the two.
void NodeTranslation::writeChannel(const Row& row, Pin pin) const {
    const Row &color = colorOf(row), &mix = (&color)[1];
    const Float number = getPrmFloat(&source, row.value, fallback(row).toFloat());
    const auto sendNumber = [&](Float value) {
        if (ApiNode* inner = getInnerNode(node, pin, NodeType::floatTexture))
            setAttribute(*inner, Attribute::value, value);
    };
    const auto sendColor = [&](const Vector& value) {
        if (ApiNode* inner = getInnerNode(node, pin, NodeType::rgbSpectrum))
            setAttribute(*inner, Attribute::value, value);
    };
    if (BaseShader* shader = getLinkedShader(row)) {
        ApiNode* input = translate(shader, row);
        if (input && color.kind == Kind::channelColor && mix.kind == Kind::channelMix) {
            input = mix.flags & mixesNumber
                        ? manager.mixValueOver(&source, record, color.value, input,
                                               getPrmFloat(&source, mix.value, fallback(mix).toFloat()), number)
                        : manager.mixColorOver(&source, record, color.value, mix.value, input);
        }
        if (input || row.failed == Failed::clears) connectNode(node, pin, input);
        return;
    }
    const Vector shade = getPrmVector(&source, color.value, fallback(color).number);
    if (shade != Vector()) return sendColor(shade);
    switch (row.dark) {
    case Dark::numberOrBlack:
        return number != 0 ? sendNumber(number) : sendColor(shade);
    case Dark::numberOrKept:
        return number != 0 || node.connectedNode(pin) ? sendNumber(number) : void();
    case Dark::greyOrNothing:
        return number != 0 ? sendColor(Vector(number)) : connectNode(node, pin, nullptr);
    case Dark::number:
    case Dark::none:
        return sendNumber(number);
    }
}

// Materials are made of others through their links.
static Bool isMadeOfOthers(const BaseList2D* material) {
    const Node* table = findByHost(material->GetType());
    return table && std::ranges::find(table->rows, Kind::material, &Row::kind) != table->rows.end();
}

// Another material of the document; one that the engine does not have yet changes nothing.
void NodeTranslation::writeMaterial(const Row& row, Pin pin) const {
    auto* material = static_cast<BaseMaterial*>(getPrmLinkOfType(&source, row.link, baseType::material));
    if (material && isMadeOfOthers(material)) record.trackChecksum = true; // its edits may close a circle, or open one
    if (std::ranges::count(getMaterialParts(material), &source)) {
        record.tellOnce("The material \"" + source.GetName() + "\" is a part of itself; this link is left out.");
        material = nullptr;
    }
    if (!material) return connectNode(node, pin, nullptr);
    if (const MatRecord* other = manager.findRecord(material)) connectNode(node, pin, other->shownNode());
}

// ---- Rows

Bool isPartOn(const nodes::Node& table, const BaseList2D& node, Int32 toggle) {
    if (toggle == kNoToggle) return true;
    for (const Row& row : table.rows)
        if (row.value == toggle) return getPrmBool(&node, toggle, fallback(row).toBool());
    return true;
}

Bool NodeTranslation::switchOff(const Row& row, Pin pin) const {
    if (row.off == Off::ignored || isPartOn(table, source, row.toggle)) return false;
    switch (row.off) {
    case Off::zero:
    case Off::one: {
        const Float number = row.off == Off::one ? 1 : 0;
        if (row.kind == Kind::value)
            send(row, number);
        else if (ApiNode* inner = getInnerNode(node, pin, NodeType::floatTexture))
            setAttribute(*inner, Attribute::value, number);
        break;
    }
    case Off::black:
        if (ApiNode* inner = getInnerNode(node, pin, NodeType::rgbSpectrum))
            setAttribute(*inner, Attribute::value, Vector());
        break;
    case Off::clears:
        connectNode(node, pin, nullptr);
        break;
    case Off::destroys:
        if (ApiNode* inner = node.connectedNode(pin); inner && !inner->graphOwned()) inner->destroy();
        break;
    case Off::keeps:
    case Off::ignored:
        break;
    }
    return true;
}

void NodeTranslation::writeRow(const Row& row) const {
    const Bool onPin = row.pin.form == Input::Form::pin || row.pin.form == Input::Form::inner;
    Pin pin = onPin ? Pin(row.pin.id) : Pin::none;
    if (onPin && !node.hasPin(pin) && row.otherwise != Pin{}) pin = row.otherwise;
    if (row.flags & ifPin && !node.hasPin(pin)) return;
    if (row.needs != Pin{} && !node.hasPin(row.needs)) return;
    if (switchOff(row, pin)) return;

    switch (row.kind) {
    case Kind::value:
    case Kind::choice:
        return writeValue(row);
    case Kind::component:
        if (row.conversion == Conversion::x) writePair(row, (&row)[1]);
        return;
    case Kind::channel:
        return writeChannel(row, pin);
    case Kind::projection:
        if (!(row.flags & plainProjection)) return manager.setProjectionPin(&node, getLinkedShader(row), record);
        [[fallthrough]];
    case Kind::floatPair:
    case Kind::colorPair:
    case Kind::linearPair:
    case Kind::link:
    case Kind::transform:
        return writeInput(row, pin);
    case Kind::material:
        return writeMaterial(row, pin);
    default: // what only the host, the editor or a hook reads
        return;
    }
}

void NodeTranslation::writeRows() const {
    for (const Row& row : table.rows)
        if (row.when.sent.has(kind) && !(hook && hook(*this, row))) writeRow(row);
}
