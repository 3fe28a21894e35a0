#include "settings/enginePins.h"

using Lumora::ApiNode, Lumora::Attribute, Lumora::Pin;

namespace {

using setting::Conversion, setting::Row;

// A light mask stands in a value node of its own.
Bool setMask(ApiNode& node, Pin pin, Mask mask) {
    ApiNode* value = node.inputNode(pin);
    if (!value) value = node.createInternal(pin, Lumora::NodeType::bitMaskValue);
    return value && setAttribute(*value, Attribute::value, Int32(mask));
}

Int32 convert(Conversion conversion, Int32 value) {
    switch (conversion) {
    case Conversion::oneMinus:
        return 1 - value;
    case Conversion::plusOne:
        return value + 1;
    case Conversion::giMode:
        return value == 0 ? 0 : value == 2 ? 4 : 3;
    case Conversion::same:
        break;
    }
    return value;
}

Bool isOn(setting::Rows<Settings> rows, setting::Text name, Settings& settings) {
    for (const Row<Settings>& row : rows)
        if (row.key == name || row.code == name) return *std::get<Bool*>(row.field(settings));
    return true;
}

} // namespace

Bool pushRows(setting::Rows<Settings> rows, Settings& settings, ApiNode& node, const BeforeRow& before) {
    Bool changed = false;
    for (const Row<Settings>& row : rows) {
        if (before) before(row.key);
        if (row.attribute != Attribute::none) setAttribute(node, row.attribute, *std::get<Int32*>(row.field(settings)));
        if (!node.hasPin(row.pin) || (!row.when.empty() && !isOn(rows, row.when, settings))) continue;
        changed |= std::visit(
            [&](auto* value) -> Bool {
                using T = std::remove_pointer_t<decltype(value)>;
                if constexpr (std::is_same_v<T, Mask>)
                    return setMask(node, row.pin, *value);
                else if constexpr (std::is_same_v<T, Int32>)
                    return setPin(node, row.pin, convert(row.conversion, *value));
                else if constexpr (std::is_same_v<T, Bool> || std::is_same_v<T, Float32> || std::is_same_v<T, Vector>)
                    return setPin(node, row.pin, *value);
                else
                    return false;
            },
            row.field(settings));
    }
    return changed;
}
