#include "core/engine/transform.h"

#include <numbers>

void toEngineMatrix(Matrix& matrix, const Vector& scale, EngineMatrix& out, Float32 unitScale) {
    matrix.v1 *= scale.x;
    matrix.v2 *= scale.y;
    matrix.v3 *= scale.z;
    for (Int32 row = 0; row < 3; ++row) {
        const Float side = row == 2 ? -1 : 1; // the z axis of the engine points the other way
        out[row * 4] = Float32(side * matrix.v1[row]);
        out[row * 4 + 1] = Float32(side * matrix.v2[row]);
        out[row * 4 + 2] = Float32(side * matrix.v3[row]);
        out[row * 4 + 3] = Float32(side * matrix.off[row] * unitScale);
    }
}

void fromEngineMatrix(Matrix& out, const EngineMatrix& matrix) {
    const auto column = [&](int i) { return Vector(matrix[i], matrix[4 + i], -matrix[8 + i]); };
    out = Matrix(column(3), column(0), column(1), column(2));
}

Vector toEngineAxes(const Vector& place) {
    return {place.x, place.y, 0 - place.z}; // no field shows -0
}

// The engine turns about x, then y, then z.
Vector toEngineAngles(const Matrix& matrix) {
    return toEngineAxes(MatrixToHPB(matrix, rotationOrder::orderTextureTag) * (180 / std::numbers::pi));
}
