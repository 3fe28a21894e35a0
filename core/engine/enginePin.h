// Values of engine nodes, written only where they differ: the engine answers every write with a new image.
#pragma once

#include "c4d.h"
#include "lumora.h"

inline Float32 toEngine(Float value) {
    return Float32(value);
}
inline Lumora::Float3 toEngine(const Vector& value) {
    return {Float32(value.x), Float32(value.y), Float32(value.z)};
}
inline std::string toEngine(const String& value) {
    return value.ToUtf8();
}
template <class T>
const T& toEngine(const T& value) {
    return value;
}

template <class T>
T readEngine(const Lumora::ApiNode& node, Lumora::Pin pin) {
    if constexpr (std::is_same_v<T, Bool>) return node.getPinBool(pin);
    if constexpr (std::is_same_v<T, Int32>) return node.getPinInt(pin);
    if constexpr (std::is_same_v<T, Lumora::Int2>) return node.getPinInt2(pin);
    if constexpr (std::is_same_v<T, Float32>) return node.getPinFloat(pin);
    if constexpr (std::is_same_v<T, Lumora::Float2>) return node.getPinFloat2(pin);
    if constexpr (std::is_same_v<T, Lumora::Float3>) return node.getPinFloat3(pin);
    if constexpr (std::is_same_v<T, std::string>) return node.getPinString(pin);
}
template <class T>
T readEngine(const Lumora::ApiItem& item, Lumora::Attribute attribute) {
    if constexpr (std::is_same_v<T, Bool>) return item.getBool(attribute);
    if constexpr (std::is_same_v<T, Int32>) return item.getInt(attribute);
    if constexpr (std::is_same_v<T, Lumora::Int2>) return item.getInt2(attribute);
    if constexpr (std::is_same_v<T, Float32>) return item.getFloat(attribute);
    if constexpr (std::is_same_v<T, Lumora::Float2>) return item.getFloat2(attribute);
    if constexpr (std::is_same_v<T, Lumora::Float3>) return item.getFloat3(attribute);
    if constexpr (std::is_same_v<T, std::string>) return item.getString(attribute);
}

// Each answers whether the node held another value. What is no number always counts as another one.
template <class T>
Bool setPin(Lumora::ApiNode& node, Lumora::Pin pin, const T& value) {
    const auto& wanted = toEngine(value);
    if (readEngine<std::remove_cvref_t<decltype(wanted)>>(node, pin) == wanted) return false;
    node.setPinValue(pin, wanted);
    return true;
}
template <class T>
Bool setAttribute(Lumora::ApiItem& item, Lumora::Attribute attribute, const T& value, Bool evaluate = true) {
    const auto& wanted = toEngine(value);
    if (readEngine<std::remove_cvref_t<decltype(wanted)>>(item, attribute) == wanted) return false;
    item.set(attribute, wanted, evaluate);
    return true;
}

// The input goes into the pin unless it is there already, or is the node itself. None clears the pin.
void connectNode(Lumora::ApiNode& node, Lumora::Pin pin, Lumora::ApiNode* input);
void connectNode(Lumora::ApiNode& node, Int32 index, Lumora::ApiNode* input);

// The node that belongs to the pin and has this type: the one that is there, or a new one. None without the pin.
Lumora::ApiNode* getInnerNode(Lumora::ApiNode& node, Lumora::Pin pin, Lumora::NodeType type);
