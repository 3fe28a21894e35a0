#include "materials/toEngine/colorNodes.h"

#include "core/nodes/parameter.h"
#include "materials/toEngine/shaderTranslation.h"

#include <algorithm>
#include <utility>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

Float MaterialConversion::read(Int32 id, Float missing) const {
    return getPrmFloat(&material, id, missing);
}

ApiNode* MaterialConversion::translate(Int32 link) const {
    BaseShader* shader = asTexture(getShader(&material, link), record);
    return shader ? convertLumoraNodes(manager, nullptr, Pin::none, shader, &record) : nullptr;
}

void MaterialConversion::connect(Pin pin, ApiNode* input) {
    if (!input || !node.hasPin(pin)) return;
    connectNode(node, pin, input);
    fill(pin);
}

void MaterialConversion::releaseOtherPins() {
    for (const Pin pin : std::exchange(record.filledPins, filled))
        if (!std::ranges::count(filled, pin) && node.connectedNode(pin)) node.connectTo(pin, nullptr);
}

ApiNode* getRgbNode(MatManager& manager, MatRecord& record, Int32 slot, const Vector& color) {
    ApiNode* node = manager.getOrCreateNode(record, nullptr, slot, NodeType::rgbSpectrum);
    if (node) setAttribute(*node, Attribute::value, color);
    return node;
}

ApiNode* mixColorTexture(MatManager& manager, MatRecord& record, Int32 slot, ApiNode* texture, Float strength,
                         const Vector& color) {
    ApiNode* mix = strength == 1 ? nullptr : manager.getOrCreateNode(record, nullptr, slot, NodeType::mixTexture);
    if (!mix) return texture;
    connectNode(*mix, Pin::amount, manager.getFloatValueNode(record, slot, Float32(strength)));
    connectNode(*mix, Pin::texture1, getRgbNode(manager, record, slot, color));
    connectNode(*mix, Pin::texture2, texture);
    return mix;
}

ApiNode* convertStdChannel(MatManager& manager, const BaseMaterial* material, MatRecord& record,
                           const StdChannel& channel) {
    const Float strength = getPrmFloat(material, channel.strength, 1);
    const Int32 mode = getPrmInt(material, channel.mode, mixMode::normal);
    const Vector color =
        TransformColor(getPrmVector(material, channel.color, {}) * channel.brightness, record.running.colorTransform);
    BaseShader* shader = asTexture(getShader(material, channel.link), record);
    ApiNode* base = shader ? convertLumoraNodes(manager, nullptr, Pin::none, shader, &record)
                           : getRgbNode(manager, record, channel.color, color);
    if (mode < mixMode::normal || mode > mixMode::multiply) return nullptr;
    if (!shader || (strength == 1 && mode == mixMode::normal)) return base; // nothing to mix

    // As far as the strength goes: the texture over the colour, or what is to be added, subtracted or multiplied.
    ApiNode* mix = manager.getOrCreateNode(record, nullptr, channel.color, NodeType::mixTexture);
    if (!mix) return base;
    setInnerValue(*mix, Pin::amount, NodeType::floatTexture, strength);
    if (mode == mixMode::normal) {
        setInnerValue(*mix, Pin::texture1, NodeType::rgbSpectrum, color);
        connectNode(*mix, Pin::texture2, base);
        return mix;
    }
    setInnerValue(*mix, Pin::texture1, NodeType::floatTexture, 0.0);
    const NodeType type = mode == mixMode::add        ? NodeType::addTexture
                          : mode == mixMode::subtract ? NodeType::subtractTexture
                                                      : NodeType::multiplyTexture;
    ApiNode* operation = manager.getOrCreateNode(record, nullptr, channel.mode, type);
    if (!operation) return base;
    if (mode == mixMode::subtract) {
        setInnerValue(*mix, Pin::texture2, NodeType::rgbSpectrum, color);
        connectNode(*operation, Pin::texture1, base);
    } else {
        connectNode(*mix, Pin::texture2, base);
        setInnerValue(*operation, Pin::texture1, NodeType::rgbSpectrum, color);
    }
    connectNode(*operation, Pin::texture2, mix);
    return operation;
}
