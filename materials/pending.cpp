// Services that are declared but not built yet: each answers so that its callers go on.
#include "materials/matManager.h"
#include "materials/osl.h"
#include "materials/preview.h"
#include "materials/shaderTranslation.h"

// clang-format off
Lumora::ApiNode* convertLumoraNodes(MatManager&, Lumora::ApiNode*, Lumora::Pin, BaseShader*, MatRecord*) { return nullptr; }
std::unique_ptr<MatManager> matMngr;
std::unique_ptr<MatManager> prevMatMngr;
std::unique_ptr<MatManager> lghtMatMngr;

void MatRecord::init(BaseMaterial*, Lumora::ApiNode*, Lumora::NodeType, Bool) {}
NodeCacheEntry& MatRecord::addNode(BaseShader*, Int32, Lumora::ApiItem*) { return nodes.emplace_back(); }
NodeCacheEntry* MatRecord::findNode(Lumora::NodeType, const BaseShader*, Int32) { return nullptr; }
NodeCacheEntry* MatRecord::findEntryByItem(const Lumora::ApiItem*) { return nullptr; }
Lumora::ApiItem* MatRecord::getNodeOfShader(const BaseShader*) const { return nullptr; }
void MatRecord::resetUsed() {}
Bool MatRecord::purgeUnused(Bool) { return false; }
String MatRecord::dumpNodes() const { return {}; }
Int64 getUniqueIdWord(const BaseList2D*, Int32) { return 0; }
void setUniqueIdWord(BaseList2D*, Int32, Int64) {}

MatManager::~MatManager() = default;
void MatManager::clear() {}
void MatManager::setDocument(BaseDocument*, BaseDocument*) {}
MatRecord* MatManager::getRecord(Int32) const { return nullptr; }
Bool MatManager::isRecord(const MatRecord*) const { return false; }
MatRecord* MatManager::addMaterial(BaseMaterial*) { return nullptr; }
MatRecord* MatManager::addMaterialToGraph(Lumora::ApiNodeGraph*, BaseMaterial*) { return nullptr; }
Lumora::ApiNode* MatManager::createMaterialNode(Lumora::ApiNodeGraph*, BaseMaterial*, Lumora::NodeType&) { return nullptr; }
Lumora::NodeType MatManager::getApiMatType(BaseMaterial*) const { return Lumora::NodeType::anyType; }
Int32 MatManager::getMatDirty(const BaseMaterial*) { return 0; }
MatRecord* MatManager::findRecord(const BaseMaterial*) const { return nullptr; }
Int32 MatManager::indexOfRecord(const BaseMaterial*) const { return -1; }
Lumora::ApiNode* MatManager::getApiMat(const BaseMaterial*) const { return nullptr; }
MatRecord* MatManager::findRecordByPtr(const BaseMaterial*) const { return nullptr; }
MatRecord* MatManager::findRecordByNode(const Lumora::ApiItem*) const { return nullptr; }
MatRecord* MatManager::findRecordByShader(const BaseShader*) const { return nullptr; }
void MatManager::setPreviewMaterial(BaseMaterial*) {}
BaseMaterial* MatManager::getPreviewMaterial() const { return nullptr; }
void MatManager::setSoloObject(BaseList2D*) {}
BaseList2D* MatManager::getSoloObject() const { return nullptr; }
Bool MatManager::isMaterialInDoc(BaseDocument*, const BaseMaterial*) { return false; }
void MatManager::collectSubMaterials(BaseMaterial*, std::vector<BaseMaterial*>&) const {}
Bool MatManager::addNewMaterial(BaseMaterial*, BaseDocument*) { return false; }
void MatManager::addRecentMaterial(BaseMaterial*) {}
Bool MatManager::isRecentMaterial(const BaseMaterial*) { return false; }
Bool MatManager::stampMaterialAddresses() { return false; }
Lumora::ApiNode* MatManager::getOrCreateNode(MatRecord&, BaseShader*, Int32, Lumora::NodeType) { return nullptr; }
Lumora::ApiNode* MatManager::getFloatValueNode(MatRecord&, Int32, Float32) { return nullptr; }
void MatManager::setFloatPin(Lumora::ApiNode*, Lumora::Pin, Float32) {}
void MatManager::convertMat(BaseMaterial*, MatRecord&) {}
void MatManager::calcMatChecksum(BaseList2D*, Vector&) const {}
void MatManager::sumInstanceColorSources(BaseMaterial*, Int32&) const {}
Bool MatManager::changeMaterialType(BaseMaterial*, MatRecord&) { return false; }
Bool checkAndUpdate(MatManager&, Lumora::ApiItemArray&) { return false; }
Bool createApiMatForPreview(MatManager&, BaseMaterial*, BaseBitmap*, Int32, Int32, Int32, Bool, Bool) { return false; }

void compileOslNode(MatManager&, MatRecord&, BaseList2D*, Lumora::ApiNode*, const String&, Bool, Bool) {}
void showInOslEditor(BaseList2D*) {}
void addOslParams(Int32, Description*, const DescID*, const BaseContainer&, Int32) {}
void addScriptCategoryParam(Int32, Int32, Description*, const DescID*) {}
void addScriptPresetsParam(Int32, Int32, String&, Description*, const DescID*) {}
