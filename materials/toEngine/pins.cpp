// The inputs of engine nodes, from shaders and from plain values.
#include "core/engine/enginePin.h"
#include "core/nodes/parameter.h"
#include "materials/toEngine/colorNodes.h"
#include "materials/toEngine/shaderTranslation.h"

#include <algorithm>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

void MatManager::setFloatPinOrLink(ApiNode* node, Pin pin, Int32 value, Int32 link, BaseList2D* source,
                                   MatRecord& record) {
    if (!node) return;
    if (BaseShader* shader = asTexture(getShader(source, link), record)) {
        if (ApiNode* input = convertLumoraNodes(*this, nullptr, pin, shader, &record)) connectNode(*node, pin, input);
    } else {
        setInnerValue(*node, pin, NodeType::floatTexture, getPrmFloat(source, value, 1));
    }
}

Vector MatManager::toLinear(const Vector& color) const {
    return TransformColor(color, linearWorkflow == 0 ? colorCode::srgbToLinear : colorCode::colorUnchanged);
}

ApiNode* MatManager::setPinLink(ApiNode* node, Pin pin, Int32 link, BaseList2D* source, MatRecord& record) {
    if (!node) return nullptr;
    if (BaseShader* shader = asTexture(getShader(source, link), record)) {
        ApiNode* input = convertLumoraNodes(*this, nullptr, pin, shader, &record);
        if (input) connectNode(*node, pin, input);
        return input;
    }
    connectNode(*node, pin, nullptr);
    return nullptr;
}

void MatManager::setProjectionPin(ApiNode* node, BaseShader* projection, MatRecord& record) {
    if (!node) return;
    if (projection)
        connectNode(*node, Pin::projection, convertLumoraNodes(*this, node, Pin::projection, projection, &record));
    else
        getInnerNode(*node, Pin::projection, NodeType::meshUvProjection);
}

void MatManager::setColorPin(ApiNode* node, Pin pin, const Vector& color) {
    if (!node) return;
    ApiNode* present = node->connectedNode(pin);
    if (present && !present->graphOwned())
        setAttribute(*present, Attribute::value, color);
    else
        setInnerValue(*node, pin, NodeType::rgbSpectrum, color);
}

// ---- Mixes

ApiNode* MatManager::mixColorOver(BaseList2D* source, MatRecord& record, Int32 color, Int32 amount, ApiNode* input) {
    const Float part = getPrmFloat(source, amount, 1);
    ApiNode* mix = Float32(part) == 1 ? nullptr : getOrCreateNode(record, source, color, NodeType::mixTexture);
    if (!mix) return input;
    setInnerValue(*mix, Pin::amount, NodeType::floatTexture, part);
    setInnerValue(*mix, Pin::texture1, NodeType::rgbSpectrum, getPrmVector(source, color, Vector()));
    connectNode(*mix, Pin::texture2, input);
    return mix;
}

ApiNode* MatManager::mixValueOver(BaseList2D* source, MatRecord& record, Int32 slot, ApiNode* input, Float amount,
                                  Float value) {
    ApiNode* mix = amount == 1 ? nullptr : getOrCreateNode(record, source, slot, NodeType::mixTexture);
    if (!mix) return input;
    setInnerValue(*mix, Pin::amount, NodeType::floatTexture, amount);
    setInnerValue(*mix, Pin::texture1, NodeType::floatTexture, value);
    connectNode(*mix, Pin::texture2, input);
    return mix;
}

// ---- Objects that a material depends on

void MatManager::addLinkedObject(MatRecord& record, BaseList2D* object) {
    if (!object) return;
    record.flags |= MatRecord::tracksObjects;
    const auto isGone = [&](const BaseLink& link) { return !link.GetLink(document); };
    std::erase_if(record.linkedObjects, isGone);
    if (std::ranges::find(record.linkedObjects, BaseLink(object)) == record.linkedObjects.end())
        record.linkedObjects.emplace_back(object);
}
