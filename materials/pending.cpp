// Services that are declared but not built yet: each answers so that its callers go on.
#include "materials/matManager.h"
#include "materials/osl/osl.h"
#include "materials/toEngine/colorNodes.h"
#include "materials/toEngine/shaderBaking.h"
#include "materials/toEngine/shaderTranslation.h"

// clang-format off


void compileOslNode(MatManager&, MatRecord&, BaseList2D*, Lumora::ApiNode*, const String&, Bool, Bool) {}
void editOslCode(BaseList2D*) {}
void showInOslEditor(BaseList2D*) {}
void addOslParams(Int32, Description*, const DescID*, const BaseContainer&, Int32) {}
void addScriptCategoryParam(Int32, Int32, Description*, const DescID*) {}
void addScriptPresetsParam(Int32, Int32, String&, Description*, const DescID*) {}

constinit const std::span<const ShaderCase> tileCases, instanceColorCases, oslCases, hostCases;
ShaderSampler::~ShaderSampler() {}
ShaderSampler::Result ShaderSampler::initChannel(BaseMaterial*, Int32, BaseDocument*, BaseObject*, Float64) { return badArgument; }
ShaderSampler::Result ShaderSampler::initShader(BaseMaterial*, BaseShader*, BaseDocument*, Float64) { return badArgument; }
Vector ShaderSampler::sample(const Vector&, Float64) { return {}; }
Bool shaderToTexture(const MatManager&, BaseMaterial*, BaseShader*, const BakeBuffer&) { return false; }
Bool shaderToTextureByClone(const MatManager&, BaseShader*, const BakeBuffer&) { return false; }
Bool channelToTexture(BaseMaterial*, BaseDocument*, Int32, const BakeBuffer&) { return false; }
Lumora::ApiNode* bakeUnknownShader(const ShaderCall&) { return nullptr; }
Lumora::ApiNode* getRgbNode(MatManager&, MatRecord&, Int32, const Vector&) { return nullptr; }
Lumora::ApiNode* mixColorTexture(MatManager&, MatRecord&, Int32, Lumora::ApiNode* texture, Float, const Vector&) { return texture; }
Lumora::ApiNode* convertStdChannel(MatManager&, const BaseMaterial*, MatRecord&, const StdChannel&) { return nullptr; }
void convertHostMaterial(MatManager&, BaseMaterial*, MatRecord&) {}
