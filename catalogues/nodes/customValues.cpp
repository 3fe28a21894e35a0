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
    {.kind = selector, .label = "Type", .value = 1200, .init = 0, .choices = choices::kValueNodeMenu, .group = kNoGroup},
    {.kind = stored, .label = "X", .value = 1222, .missing = 0.0, .range = kNumber, .when = {floatValue}},
    {.kind = stored, .label = "Y", .value = 1223, .missing = 0.0, .range = kNumber, .when = {floatValue}},
    {.kind = stored, .label = "Z", .value = 1224, .missing = 0.0, .range = kNumber, .when = {floatValue}},
    {.kind = stored, .label = "Input Value", .value = 4, .missing = kBlack, .range = kVector, .when = {componentPicker}},
    {.kind = stored, .label = "Operation", .value = 1261, .missing = 0, .choices = choices::kComponents, .when = {componentPicker}},
    {.kind = stored, .label = "X", .value = 1258, .init = 0.0, .range = kNumber, .when = {componentMerger}},
    {.kind = stored, .label = "Y", .value = 1259, .init = 0.0, .range = kNumber, .when = {componentMerger}},
    {.kind = stored, .label = "Z", .value = 1260, .init = 0.0, .range = kNumber, .when = {componentMerger}},
    {.kind = stored, .label = "Value", .value = 1255, .init = true, .when = {floatIf}},
    {.kind = stored, .label = "If true", .value = 1256, .init = kWhite, .range = kVector, .when = {floatIf}},
    {.kind = stored, .label = "If false", .value = 1257, .init = kBlack, .range = kVector, .when = {floatIf}},
    {.kind = stored, .label = "Value", .value = 1262, .missing = kBlack, .range = kVector, .when = {floatToInt}},
    {.kind = stored, .label = "Operation", .value = 1263, .missing = 0, .choices = choices::kRoundings, .when = {floatToInt}},
    {.kind = stored, .label = "Input A", .value = 5, .missing = 0.0, .range = kNumber, .when = {floatComparison}},
    {.kind = stored, .label = "Input B", .value = 6, .missing = 0.0, .range = kNumber, .when = {floatComparison}},
    {.kind = stored, .label = "Operation", .value = 1264, .missing = 0, .choices = choices::kComparisons, .when = {floatComparison}},
    {.kind = stored, .label = "Value", .value = 7, .missing = 0.0, .range = kNumber, .when = {valueRange}},
    {.kind = stored, .label = "Interpolation", .value = 1228, .missing = 0, .choices = choices::kInterpolations, .when = {valueRange}},
    {.kind = stored, .label = "Input min", .value = 1229, .init = 0.0, .range = kNumber, .when = {valueRange}},
    {.kind = stored, .label = "Input max", .value = 1230, .init = 1.0, .range = kNumber, .when = {valueRange}},
    {.kind = stored, .label = "Output min", .value = 1231, .init = 0.0, .range = kNumber, .when = {valueRange}},
    {.kind = stored, .label = "Output max", .value = 1232, .init = 1.0, .range = kNumber, .when = {valueRange}},
    {.kind = stored, .label = "Steps", .value = 1233, .init = 1, .range = kWhole, .when = {valueRange}},
    {.kind = stored, .label = "Value", .value = 1234, .init = false, .when = {valueRange}},
    {.kind = stored, .label = "COmpatibility mode", .value = 1265, .init = 12000007, .choices = kCompatibilityModes, .when = {valueRange}},
    {.kind = stored, .label = "Argument A", .value = 1235, .missing = kBlack, .range = kVector, .when = {binaryMath}},
    {.kind = stored, .label = "Argument B", .value = 1236, .missing = kBlack, .range = kVector, .when = {binaryMath}},
    {.kind = stored, .label = "Operation", .value = 1237, .missing = 0, .choices = choices::kBinaryOperations, .when = {binaryMath}},
    {.kind = stored, .label = "Argument", .value = 1238, .missing = kBlack, .range = kVector, .when = {unaryMath}},
    {.kind = stored, .label = "Operation", .value = 1240, .missing = 0, .choices = choices::kUnaryOperations, .when = {unaryMath}},
    {.kind = stored, .label = "X", .value = 8, .missing = 0, .range = kWhole, .when = {intValue}},
    {.kind = stored, .label = "Y", .value = 9, .missing = 0, .range = kWhole, .when = {intValue}},
    {.kind = stored, .label = "Z", .value = 10, .missing = 0, .range = kWhole, .when = {intValue}},
    {.kind = stored, .label = "Value", .value = 11, .missing = false, .when = {intIf}},
    {.kind = stored, .label = "If true", .value = 12, .missing = kBlack, .range = kWholeVector, .when = {intIf}},
    {.kind = stored, .label = "If false", .value = 13, .missing = kBlack, .range = kWholeVector, .when = {intIf}},
    {.kind = stored, .label = "X", .value = 14, .missing = 0, .range = kWhole, .when = {intMerger}},
    {.kind = stored, .label = "Y", .value = 15, .missing = 0, .range = kWhole, .when = {intMerger}},
    {.kind = stored, .label = "Z", .value = 16, .missing = 0, .range = kWhole, .when = {intMerger}},
    {.kind = stored, .label = "Input Value", .value = 17, .missing = kBlack, .range = kWholeVector, .when = {intPicker}},
    {.kind = stored, .label = "Operation", .value = 18, .missing = 0, .choices = choices::kComponents, .when = {intPicker}},
    {.kind = stored, .label = "Input A", .value = 19, .missing = 0, .range = kWhole, .when = {intComparison}},
    {.kind = stored, .label = "Input B", .value = 20, .missing = 0, .range = kWhole, .when = {intComparison}},
    {.kind = stored, .label = "Operation", .value = 21, .missing = 0, .choices = choices::kComparisons, .when = {intComparison}},
    {.kind = stored, .label = "Vector", .value = 22, .missing = kBlack, .range = kVector, .when = {rotate}},
    {.kind = stored, .label = "Axis", .value = 23, .missing = kBlack, .range = kVector, .when = {rotate}},
    {.kind = stored, .label = "Angle(radians)", .value = 24, .missing = 0.0, .range = kNumber, .when = {rotate}},
    {.kind = stored, .value = 1201, .init = 0.0},
    {.kind = stored, .value = 1202, .init = kBlack},
    {.kind = stored, .value = 1203, .init = 0.0},
    {.kind = stored, .value = 1204, .init = 0.0},
    {.kind = stored, .value = 1205, .init = 0.0},
    {.kind = stored, .value = 1211, .init = false},
    {.kind = stored, .value = 1212, .init = true},
    {.kind = stored, .value = 1213, .init = 0.0},
    {.kind = stored, .value = 1214, .init = 1.0},
    {.kind = stored, .value = 1216, .init = 1.0},
    {.kind = stored, .value = 1218, .init = 4},
    {.kind = stored, .value = 1219, .init = 2.2},
    {.kind = stored, .value = 1225, .init = true},
    {.kind = stored, .value = 1242, .init = 1},
}, 2008);

constexpr Node kNodes[] = {
    {.host = pluginId::CustomValue, .className = "CustomValue", .name = "CustomValue",
     .catalogueName = "Custom value", .helpButton = 2012, .preview = kWhite, .boxWidth = 100, .boxHeight = 40,
     .boxFlags = changingRows, .boxType = NodeType::floatValue, .category = NODECAT_VALUE, .icon = iconId::value,
     .textId = 10323, .rows = kCustomValue},
};

// clang-format on

constinit const std::span<const Node> family::customValues = kNodes;

} // namespace nodes
