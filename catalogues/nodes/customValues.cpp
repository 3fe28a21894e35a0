// Values and small calculations, each with an engine node of its own.
#include "catalogues/nodes/families.h"

namespace nodes {

// clang-format off

enum : Int32 {
    // These numbers are what the Type row holds under 1200; kCustomValueTypes and the .when lists
    // below refer to them by name. They count up from 0, so rotate is 14. Append new kinds at the
    // end: a name put in before intValue would move it from 9 to 10, and a node that holds 9 would
    // turn into the newcomer. The numbers in choices::kValueNodeMenu have to agree with these,
    // since the row takes its menu from there.
    floatValue = 0, componentPicker, componentMerger, floatIf, floatToInt, floatComparison, valueRange, binaryMath,
    unaryMath, intValue, intIf, intMerger, intPicker, intComparison, rotate,
};
// Limits come first, then the step, then a narrower span from -100 to 100: 5000 is within the
// limits though it lies beyond that span. kWhole differs in its step of 1 and in limits taken from
// the whole numbers, for rows such as the Steps of valueRange.
constexpr Range kNumber{-kAny, kAny, 0.001, -100, 100}, kWhole{-kAnyInt, kAnyInt, 1, -100, 100};
// Vectors get a step but no real limits. Both are 0 here, yet "If true" of floatIf starts at
// kWhite with this range, so 0 and 0 can't be a span to hold values in. The whole-number one steps
// by 1 and serves intIf and intPicker.
constexpr Range kVector{0, 0, 0.01}, kWholeVector{0, 0, 1};

// The number in front decides which engine node is used, not the place in the list. The fifteen
// kinds have an entry each and there is no kAnyOther to catch the rest, so a new kind needs its
// line here as well as in the enum and the menu.
constexpr Variant kCustomValueTypes[] = {
    {floatValue, NodeType::floatValue}, {componentPicker, NodeType::floatComponentPicker},
    {componentMerger, NodeType::floatComponentMerger}, {floatIf, NodeType::floatIf},
    {floatToInt, NodeType::floatToInt}, {floatComparison, NodeType::floatRelationalOperator},
    {valueRange, NodeType::rangeValue}, {binaryMath, NodeType::binaryMathOperation},
    {unaryMath, NodeType::unaryMathOperation}, {intValue, NodeType::intValue}, {intIf, NodeType::intIf},
    {intMerger, NodeType::intComponentMerger}, {intPicker, NodeType::intComponentPicker},
    {intComparison, NodeType::intRelationalOperator}, {rotate, NodeType::rotate},
};
// Apart from Type, each row names one kind in .when, which is why pins can repeat: texture1 is X
// for componentMerger, "If true" for floatIf and Input A for floatComparison. No kind uses a pin
// twice; keep it so, or two values compete for one pin. Y and Z of floatValue and intValue are
// stored without a pin, and the row of X is the one that names Attribute::value. The switch of
// floatIf and intIf is a bool on a texture pin, hence toFloat: true goes out as 1.0. Ids lie in 4
// to 24 and 1200 to 1265, and must stay unique.
constexpr auto kCustomValue = rows({
    {.kind = selector, .label = "Type", .value = 1200, .init = 0,
     .choices = choices::kValueNodeMenu, .group = kNoGroup},
    {.kind = value, .label = "X", .value = 1222, .missing = 0.0, .when = {floatValue},
     .pin = Attribute::value, .range = kNumber},
    {.kind = stored, .label = "Y", .value = 1223, .missing = 0.0, .when = {floatValue}, .range = kNumber},
    {.kind = stored, .label = "Z", .value = 1224, .missing = 0.0, .when = {floatValue}, .range = kNumber},
    {.kind = value, .label = "Input Value", .value = 4, .missing = kBlack, .when = {componentPicker},
     .pin = Pin::texture,
     .range = kVector},
    {.kind = choice, .label = "Operation", .value = 1261, .missing = 0, .when = {componentPicker},
     .pin = Pin::operation,
     .choices = choices::kComponents},
    {.kind = value, .label = "X", .value = 1258, .init = 0.0, .when = {componentMerger},
     .pin = Pin::texture1, .range = kNumber},
    {.kind = value, .label = "Y", .value = 1259, .init = 0.0, .when = {componentMerger},
     .pin = Pin::texture2, .range = kNumber},
    {.kind = value, .label = "Z", .value = 1260, .init = 0.0, .when = {componentMerger},
     .pin = Pin::texture3, .range = kNumber},
    {.kind = value, .label = "Value", .value = 1255, .init = true, .when = {floatIf},
     .pin = Pin::texture, .conversion = Conversion::toFloat},
    {.kind = value, .label = "If true", .value = 1256, .init = kWhite, .when = {floatIf},
     .pin = Pin::texture1, .range = kVector},
    {.kind = value, .label = "If false", .value = 1257, .init = kBlack, .when = {floatIf},
     .pin = Pin::texture2, .range = kVector},
    {.kind = value, .label = "Value", .value = 1262, .missing = kBlack, .when = {floatToInt},
     .pin = Pin::texture, .range = kVector},
    {.kind = choice, .label = "Operation", .value = 1263, .missing = 0, .when = {floatToInt}, .pin = Pin::operation,
     .choices = choices::kRoundings},
    {.kind = value, .label = "Input A", .value = 5, .missing = 0.0, .when = {floatComparison},
     .pin = Pin::texture1, .range = kNumber},
    {.kind = value, .label = "Input B", .value = 6, .missing = 0.0, .when = {floatComparison},
     .pin = Pin::texture2, .range = kNumber},
    {.kind = choice, .label = "Operation", .value = 1264, .missing = 0, .when = {floatComparison},
     .pin = Pin::operation,
     .choices = choices::kComparisons},
    {.kind = value, .label = "Value", .value = 7, .missing = 0.0, .when = {valueRange},
     .pin = Pin::input, .range = kNumber},
    {.kind = choice, .label = "Interpolation", .value = 1228, .missing = 0, .when = {valueRange},
     .pin = Pin::interpolation,
     .choices = choices::kInterpolations},
    {.kind = value, .label = "Input min", .value = 1229, .init = 0.0, .when = {valueRange},
     .pin = Pin::inputMinimum, .range = kNumber},
    {.kind = value, .label = "Input max", .value = 1230, .init = 1.0, .when = {valueRange},
     .pin = Pin::inputMaximum, .range = kNumber},
    {.kind = value, .label = "Output min", .value = 1231, .init = 0.0, .when = {valueRange},
     .pin = Pin::outputMinimum, .range = kNumber},
    {.kind = value, .label = "Output max", .value = 1232, .init = 1.0, .when = {valueRange},
     .pin = Pin::outputMaximum, .range = kNumber},
    {.kind = value, .label = "Steps", .value = 1233, .init = 1, .when = {valueRange},
     .pin = Pin::levels, .range = kWhole},
    {.kind = value, .label = "Value", .value = 1234, .init = false, .when = {valueRange}, .pin = Pin::clamp},
    {.kind = stored, .label = "COmpatibility mode", .value = 1265, .init = 12000007, .when = {valueRange},
     .choices = kCompatibilityModes},
    {.kind = value, .label = "Argument A", .value = 1235, .missing = kBlack, .when = {binaryMath},
     .pin = Pin::texture1, .range = kVector},
    {.kind = value, .label = "Argument B", .value = 1236, .missing = kBlack, .when = {binaryMath},
     .pin = Pin::texture2, .range = kVector},
    {.kind = choice, .label = "Operation", .value = 1237, .missing = 0, .when = {binaryMath}, .pin = Pin::operation,
     .choices = choices::kBinaryOperations},
    {.kind = value, .label = "Argument", .value = 1238, .missing = kBlack, .when = {unaryMath},
     .pin = Pin::texture, .range = kVector},
    {.kind = choice, .label = "Operation", .value = 1240, .missing = 0, .when = {unaryMath}, .pin = Pin::operation,
     .choices = choices::kUnaryOperations},
    {.kind = value, .label = "X", .value = 8, .missing = 0, .when = {intValue},
     .pin = Attribute::value, .range = kWhole},
    {.kind = stored, .label = "Y", .value = 9, .missing = 0, .when = {intValue}, .range = kWhole},
    {.kind = stored, .label = "Z", .value = 10, .missing = 0, .when = {intValue}, .range = kWhole},
    {.kind = value, .label = "Value", .value = 11, .missing = false, .when = {intIf},
     .pin = Pin::texture, .conversion = Conversion::toFloat},
    {.kind = value, .label = "If true", .value = 12, .missing = kBlack, .when = {intIf},
     .pin = Pin::texture1, .range = kWholeVector},
    {.kind = value, .label = "If false", .value = 13, .missing = kBlack, .when = {intIf},
     .pin = Pin::texture2, .range = kWholeVector},
    {.kind = value, .label = "X", .value = 14, .missing = 0, .when = {intMerger},
     .pin = Pin::texture1, .range = kWhole},
    {.kind = value, .label = "Y", .value = 15, .missing = 0, .when = {intMerger},
     .pin = Pin::texture2, .range = kWhole},
    {.kind = value, .label = "Z", .value = 16, .missing = 0, .when = {intMerger},
     .pin = Pin::texture3, .range = kWhole},
    {.kind = value, .label = "Input Value", .value = 17, .missing = kBlack, .when = {intPicker}, .pin = Pin::texture,
     .range = kWholeVector},
    {.kind = choice, .label = "Operation", .value = 18, .missing = 0, .when = {intPicker}, .pin = Pin::operation,
     .choices = choices::kComponents},
    {.kind = value, .label = "Input A", .value = 19, .missing = 0, .when = {intComparison},
     .pin = Pin::texture1, .range = kWhole},
    {.kind = value, .label = "Input B", .value = 20, .missing = 0, .when = {intComparison},
     .pin = Pin::texture2, .range = kWhole},
    {.kind = choice, .label = "Operation", .value = 21, .missing = 0, .when = {intComparison}, .pin = Pin::operation,
     .choices = choices::kComparisons},
    {.kind = value, .label = "Vector", .value = 22, .missing = kBlack, .when = {rotate},
     .pin = Pin::texture1, .range = kVector},
    {.kind = value, .label = "Axis", .value = 23, .missing = kBlack, .when = {rotate},
     .pin = Pin::texture2, .range = kVector},
    {.kind = value, .label = "Angle(radians)", .value = 24, .missing = 0.0, .when = {rotate},
     .pin = Pin::texture3, .range = kNumber},
}, 2008);
// Start values for ids that have no row above, and so no label, pin or range. The type of each
// literal counts: 1.0 is a fraction, 4 a whole number, false a bool and kBlack a vector. Look here
// too before a new row takes a number: 1242 lies close behind 1240 of unaryMath, and a row that
// took 1219 would meet the 2.2 set here.
constexpr Start kCustomValueStarts[] = {
    {1201, 0.0}, {1202, kBlack}, {1203, 0.0}, {1204, 0.0}, {1205, 0.0}, {1211, false}, {1212, true}, {1213, 0.0},
    {1214, 1.0}, {1216, 1.0}, {1218, 4}, {1219, 2.2}, {1225, true}, {1242, 1},
};

// One node covers the fifteen kinds, so it has .variants in place of .type, and boxType is the
// engine node of kind 0, the one Type starts with. Fields must stand in the order in which Node
// declares them, or the designated initializers don't compile. kNodes is constexpr and so private
// to this source, which lets other sources use the same name; family::customValues shows it to the
// rest of the program.
constexpr Node kNodes[] = {
    {.host = pluginId::CustomValue, .className = "CustomValue", .name = "CustomValue",
     .catalogueName = "Custom value", .helpButton = 2012, .variants = kCustomValueTypes,
     .preview = kWhite, .boxWidth = 100, .boxHeight = 40,
     .boxFlags = changingRows, .boxType = NodeType::floatValue, .category = NODECAT_VALUE, .icon = iconId::value,
     .rows = kCustomValue, .starts = kCustomValueStarts},
};

// clang-format on

constinit const std::span<const Node> family::customValues = kNodes;

} // namespace nodes
