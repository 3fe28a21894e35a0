// Services that are declared but not built yet: each answers so that its callers go on.
#include "materials/matManager.h"
#include "materials/osl/osl.h"
#include "materials/toEngine/shaderTranslation.h"

// clang-format off


void compileOslNode(MatManager&, MatRecord&, BaseList2D*, Lumora::ApiNode*, const String&, Bool, Bool) {}
void editOslCode(BaseList2D*) {}
void showInOslEditor(BaseList2D*) {}
void addOslParams(Int32, Description*, const DescID*, const BaseContainer&, Int32) {}
void addScriptCategoryParam(Int32, Int32, Description*, const DescID*) {}
void addScriptPresetsParam(Int32, Int32, String&, Description*, const DescID*) {}

constinit const std::span<const ShaderCase> tileCases, instanceColorCases, oslCases;
