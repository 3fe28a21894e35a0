// Places and turns between host and engine, whose z axis points the other way.
#pragma once

#include "c4d.h"
#include "lumora.h"

using EngineMatrix = Lumora::Matrix;

// Scales the axes of `matrix` in place, and its offset by `unitScale` on the way to the engine.
void toEngineMatrix(Matrix& matrix, const Vector& scale, EngineMatrix& out, Float32 unitScale);
void fromEngineMatrix(Matrix& out, const EngineMatrix& matrix);

// For what the engine places by numbers.
Vector toEngineAxes(const Vector& place);
Vector toEngineAngles(const Matrix& matrix); // in degrees
