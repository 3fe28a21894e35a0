// Custom values: each kind reaches the engine, which calculates it.
#include "tests/materials/drawn.h"

namespace {

using CustomValues = DrawnMaterials;

// Runs a table of cases, each with a kind, the parameters for it and the colour that should come
// out. A fresh shader gets its kind through parameter 1200, then its values, and is translated and
// drawn. The picture is read at column 5 of the middle row and may differ by 0.02 in each
// component.
TEST_F(CustomValues, AreCalculatedByTheEngine) {
    // Three different components, so that swapped channels show in the result. Kind 7, for
    // example, takes 0.1 from them and must give (0.1, 0.6, 0.3).
    const Vector mixed(0.2, 0.7, 0.4);
    const struct {
        Int32 kind;
        std::vector<std::pair<Int32, GeData>> values;
        // A single number is written as Vector(0.4), which means 0.4 in red, green and blue.
        Vector result;
    } cases[] = {
        {0, {{1222, 0.2}, {1223, 0.7}, {1224, 0.4}}, mixed},
        {1, {{4, mixed}, {1261, 4}}, Vector(0.4)}, // the one in the middle
        {2, {{1258, 0.2}, {1259, 0.7}, {1260, 0.4}}, mixed},
        {3, {{1255, false}, {1256, Vector(1)}, {1257, mixed}}, mixed},
        {4, {{1262, Vector(0.2, 0.7, 1.4)}, {1263, 0}}, Vector(0, 1, 1)},
        {5, {{5, 0.2}, {6, 0.7}, {1264, 0}}, Vector(1)},
        {6, {{7, 1.0}, {1229, 0.0}, {1230, 2.0}, {1231, 0.2}, {1232, 0.4}}, Vector(0.3)},
        {7, {{1235, mixed}, {1236, Vector(0.1)}, {1237, 12}}, mixed - Vector(0.1)},
        {8, {{1238, mixed}, {1240, 14}}, Vector(1) - mixed},
        {9, {{8, 1}, {9, 0}, {10, 1}}, Vector(1, 0, 1)},
        {10, {{11, true}, {12, Vector(1, 0, 1)}, {13, Vector()}}, Vector(1, 0, 1)},
        {11, {{14, 1}, {15, 0}, {16, 1}}, Vector(1, 0, 1)},
        {12, {{17, Vector(1, 0, 0)}, {18, 5}}, Vector()},
        {13, {{19, 3}, {20, 3}, {21, 2}}, Vector(1)},
        {14, {{22, Vector(1, 0, 0)}, {23, Vector(0, 0, 1)}, {24, 1.5707963}}, Vector(0, 1, 0)},
    };
    for (const auto& [kind, values, result] : cases) {
        SCOPED_TRACE(kind);
        BaseShader* shader = addShader(pluginId::CustomValue);
        shader->SetParameter(1200, kind);
        for (const auto& [id, value] : values) shader->SetParameter(id, value);
        expectColor(draw(translate(shader)).at(5), result);
    }
}

} // namespace
