// Services that are declared but not built yet: each answers so that its callers go on.
#include "materials/matManager.h"
#include "materials/toEngine/shaderTranslation.h"

// clang-format off

constinit const std::span<const ShaderCase> tileCases;
