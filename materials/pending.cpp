// Services that are declared but not built yet: each answers so that its callers go on.
#include "materials/matManager.h"
#include "materials/materialPreview.h"
#include "materials/osl/osl.h"
#include "materials/toEngine/shaderTranslation.h"
#include "materials/toHost/matConverter.h"

// clang-format off

void MatConverter::convertSelectedMaterials(BaseDocument*, std::vector<BaseMaterial*>&, std::vector<BaseMaterial*>&) {}
Bool createApiMatForPreview(MatManager&, BaseMaterial*, BaseBitmap*, Int32, Int32, Int32, Bool, Bool) { return false; }

void compileOslNode(MatManager&, MatRecord&, BaseList2D*, Lumora::ApiNode*, const String&, Bool, Bool) {}
void editOslCode(BaseList2D*) {}
void showInOslEditor(BaseList2D*) {}
void addOslParams(Int32, Description*, const DescID*, const BaseContainer&, Int32) {}
void addScriptCategoryParam(Int32, Int32, Description*, const DescID*) {}
void addScriptPresetsParam(Int32, Int32, String&, Description*, const DescID*) {}
Lumora::ApiNode* convertHostShader(const ShaderCall&) { return nullptr; }
void convertHostMaterial(MatManager&, BaseMaterial*, MatRecord&) {}
