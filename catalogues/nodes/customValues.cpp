// Values and small calculations. The engine gets none of them yet.
#include "catalogues/nodes/families.h"

namespace nodes {

// clang-format off

enum : Int32 {
    floatValue = 0, componentPicker, componentMerger, floatIf, floatToInt, floatComparison, valueRange, binaryMath,
    unaryMath, intValue, intIf, intMerger, intPicker, intComparison, rotate,
};
constexpr Range kNumber{-kAny, kAny, 0.001, -100, 100}, kWhole{-kAnyInt, kAnyInt, 1, -100, 100};
constexpr Range kVector{0, 0, 0.01}, kWholeVector{0, 0, 1};

constexpr auto kCustomValue = rows({
    {.kind = selector, .label = "Type", .value = 1200, .init = 0,
     .choices = choices::kValueNodeMenu, .group = kNoGroup},
    {.kind = stored, .label = "X", .value = 1222, .missing = 0.0, .when = {floatValue}, .range = kNumber},
    {.kind = stored, .label = "Y", .value = 1223, .missing = 0.0, .when = {floatValue}, .range = kNumber},
    {.kind = stored, .label = "Z", .value = 1224, .missing = 0.0, .when = {floatValue}, .range = kNumber},
    {.kind = stored, .label = "Input Value", .value = 4, .missing = kBlack, .when = {componentPicker},
     .range = kVector},
    {.kind = stored, .label = "Operation", .value = 1261, .missing = 0, .when = {componentPicker},
     .choices = choices::kComponents},
    {.kind = stored, .label = "X", .value = 1258, .init = 0.0, .when = {componentMerger}, .range = kNumber},
    {.kind = stored, .label = "Y", .value = 1259, .init = 0.0, .when = {componentMerger}, .range = kNumber},
    {.kind = stored, .label = "Z", .value = 1260, .init = 0.0, .when = {componentMerger}, .range = kNumber},
    {.kind = stored, .label = "Value", .value = 1255, .init = true, .when = {floatIf}},
    {.kind = stored, .label = "If true", .value = 1256, .init = kWhite, .when = {floatIf}, .range = kVector},
    {.kind = stored, .label = "If false", .value = 1257, .init = kBlack, .when = {floatIf}, .range = kVector},
    {.kind = stored, .label = "Value", .value = 1262, .missing = kBlack, .when = {floatToInt}, .range = kVector},
    {.kind = stored, .label = "Operation", .value = 1263, .missing = 0, .when = {floatToInt},
     .choices = choices::kRoundings},
    {.kind = stored, .label = "Input A", .value = 5, .missing = 0.0, .when = {floatComparison}, .range = kNumber},
    {.kind = stored, .label = "Input B", .value = 6, .missing = 0.0, .when = {floatComparison}, .range = kNumber},
    {.kind = stored, .label = "Operation", .value = 1264, .missing = 0, .when = {floatComparison},
     .choices = choices::kComparisons},
    {.kind = stored, .label = "Value", .value = 7, .missing = 0.0, .when = {valueRange}, .range = kNumber},
    {.kind = stored, .label = "Interpolation", .value = 1228, .missing = 0, .when = {valueRange},
     .choices = choices::kInterpolations},
    {.kind = stored, .label = "Input min", .value = 1229, .init = 0.0, .when = {valueRange}, .range = kNumber},
    {.kind = stored, .label = "Input max", .value = 1230, .init = 1.0, .when = {valueRange}, .range = kNumber},
    {.kind = stored, .label = "Output min", .value = 1231, .init = 0.0, .when = {valueRange}, .range = kNumber},
    {.kind = stored, .label = "Output max", .value = 1232, .init = 1.0, .when = {valueRange}, .range = kNumber},
    {.kind = stored, .label = "Steps", .value = 1233, .init = 1, .when = {valueRange}, .range = kWhole},
    {.kind = stored, .label = "Value", .value = 1234, .init = false, .when = {valueRange}},
    {.kind = stored, .label = "COmpatibility mode", .value = 1265, .init = 12000007, .when = {valueRange},
     .choices = kCompatibilityModes},
    {.kind = stored, .label = "Argument A", .value = 1235, .missing = kBlack, .when = {binaryMath}, .range = kVector},
    {.kind = stored, .label = "Argument B", .value = 1236, .missing = kBlack, .when = {binaryMath}, .range = kVector},
    {.kind = stored, .label = "Operation", .value = 1237, .missing = 0, .when = {binaryMath},
     .choices = choices::kBinaryOperations},
    {.kind = stored, .label = "Argument", .value = 1238, .missing = kBlack, .when = {unaryMath}, .range = kVector},
    {.kind = stored, .label = "Operation", .value = 1240, .missing = 0, .when = {unaryMath},
     .choices = choices::kUnaryOperations},
    {.kind = stored, .label = "X", .value = 8, .missing = 0, .when = {intValue}, .range = kWhole},
    {.kind = stored, .label = "Y", .value = 9, .missing = 0, .when = {intValue}, .range = kWhole},
    {.kind = stored, .label = "Z", .value = 10, .missing = 0, .when = {intValue}, .range = kWhole},
    {.kind = stored, .label = "Value", .value = 11, .missing = false, .when = {intIf}},
    {.kind = stored, .label = "If true", .value = 12, .missing = kBlack, .when = {intIf}, .range = kWholeVector},
    {.kind = stored, .label = "If false", .value = 13, .missing = kBlack, .when = {intIf}, .range = kWholeVector},
    {.kind = stored, .label = "X", .value = 14, .missing = 0, .when = {intMerger}, .range = kWhole},
    {.kind = stored, .label = "Y", .value = 15, .missing = 0, .when = {intMerger}, .range = kWhole},
    {.kind = stored, .label = "Z", .value = 16, .missing = 0, .when = {intMerger}, .range = kWhole},
    {.kind = stored, .label = "Input Value", .value = 17, .missing = kBlack, .when = {intPicker},
     .range = kWholeVector},
    {.kind = stored, .label = "Operation", .value = 18, .missing = 0, .when = {intPicker},
     .choices = choices::kComponents},
    {.kind = stored, .label = "Input A", .value = 19, .missing = 0, .when = {intComparison}, .range = kWhole},
    {.kind = stored, .label = "Input B", .value = 20, .missing = 0, .when = {intComparison}, .range = kWhole},
    {.kind = stored, .label = "Operation", .value = 21, .missing = 0, .when = {intComparison},
     .choices = choices::kComparisons},
    {.kind = stored, .label = "Vector", .value = 22, .missing = kBlack, .when = {rotate}, .range = kVector},
    {.kind = stored, .label = "Axis", .value = 23, .missing = kBlack, .when = {rotate}, .range = kVector},
    {.kind = stored, .label = "Angle(radians)", .value = 24, .missing = 0.0, .when = {rotate}, .range = kNumber},
}, 2008);
constexpr Start kCustomValueStarts[] = {
    {1201, 0.0}, {1202, kBlack}, {1203, 0.0}, {1204, 0.0}, {1205, 0.0}, {1211, false}, {1212, true}, {1213, 0.0},
    {1214, 1.0}, {1216, 1.0}, {1218, 4}, {1219, 2.2}, {1225, true}, {1242, 1},
};

constexpr Node kNodes[] = {
    {.host = pluginId::CustomValue, .className = "CustomValue", .name = "CustomValue",
     .catalogueName = "Custom value", .helpButton = 2012, .preview = kWhite, .boxWidth = 100, .boxHeight = 40,
     .boxFlags = changingRows, .boxType = NodeType::floatValue, .category = NODECAT_VALUE, .icon = iconId::value,
     .textId = 10323, .rows = kCustomValue, .starts = kCustomValueStarts},
};

// clang-format on

constinit const std::span<const Node> family::customValues = kNodes;

} // namespace nodes
