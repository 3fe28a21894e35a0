// Services that are declared but not built yet: each answers so that its callers go on.
#include "core/bitmapTools.h"
#include "core/camera.h"
#include "core/cameraResponse.h"
#include "core/container.h"
#include "core/description.h"
#include "core/dialogGadget.h"
#include "core/document.h"
#include "core/dynamicGui.h"
#include "core/engineGraph.h"
#include "core/helpPage.h"
#include "core/imageSequence.h"
#include "core/materialFactory.h"
#include "core/materialMaintenance.h"
#include "core/materialPreview.h"
#include "core/objectFactory.h"
#include "core/objectLayer.h"
#include "core/objectWalk.h"
#include "core/parameter.h"
#include "core/popupMenu.h"
#include "core/projectSave.h"
#include "core/pythonScript.h"
#include "core/renderRegion.h"
#include "core/shaderLink.h"
#include "core/shaderTree.h"
#include "core/tag.h"
#include "core/textFile.h"
#include "core/texturePath.h"
#include "core/transform.h"
#include "core/undo.h"

// clang-format off
void scaleBitmap(const BaseBitmap*, BaseBitmap*) {}
// The first bitmap keeps the pixels it had, so whatever is drawn next goes on top of its former
// content.
void blendOverlay(BaseBitmap*, const BaseBitmap*) {}
// Nothing reaches the disk, and 0 comes back for every path and format, so the number tells
// nothing about a file.
Int32 saveBitmapFile(BaseBitmap*, const Filename&, Int32, UInt32, Bool) { return {}; }
void drawFrameRect(GeClipMap*, Int32, Int32, Int32, Int32) {}
// The two overloads differ only in the type of the first argument. A bare nullptr there would be
// ambiguous, so pass a typed pointer.
void drawFrameRect(GeUserArea*, Int32, Int32, Int32, Int32) {}
Int32 drawInfoTexts(GeClipMap*, Int32, Int32, const String&, const String&, const String&) { return {}; }
// Even a short text comes back empty, so keep the original string if it is still needed after the
// call.
String fitTextWidth(const GeClipMap*, Int32, const String&) { return {}; }
String formatDuration(Float64) { return {}; }
// False goes with an untouched bitmap: it still holds what was in it before, so decide by the
// result and not by the pixels.
Bool MakePreview(Lumora::ApiNode*, BaseBitmap*, Int32, Int32, Int32, PreviewBadge) { return {}; }
Bool loadStoredPreview(BaseMaterial*, BaseBitmap*) { return {}; }
void fillPreviewGrey(BaseBitmap*) {}
// The array is neither filled nor cleared; entries from before the call remain.
void getRootGraphItems(Lumora::ApiItemArray&) {}
Bool itemArrayContains(const Lumora::ApiItemArray&, const Lumora::ApiItem*) { return {}; }
// Null agrees with itemArraySize, which gives 0: a loop from 0 up to that size doesn't read
// through the pointer. Change the two together, since a size above 0 with a null pointer would
// make such a loop read invalid memory.
Lumora::ApiItem* const* itemArrayItems(const Lumora::ApiItemArray&) { return {}; }
Int32 itemArraySize(const Lumora::ApiItemArray&) { return {}; }
Lumora::ApiItem* itemArrayFind(const Lumora::ApiItemArray&, const Lumora::ApiItem*) { return {}; }
// This test and the two lookups below don't look at their arguments, so a null graph or node also
// just gives false or null.
Bool isNodeOfTypeInGraph(Lumora::ApiNodeGraph*, const Lumora::ApiNode*, Lumora::NodeType) { return {}; }
Lumora::ApiNode* findFirstNodeOfType(Lumora::ApiNodeGraph*, Lumora::NodeType) { return {}; }
Bool isItemInGraph(Lumora::ApiNodeGraph*, const Lumora::ApiItem*) { return {}; }
// The vector isn't cleared: one that comes with 3 nodes still has 3 afterwards. Hand in an empty
// one if old entries would disturb.
void collectGeometryNodes(Lumora::ApiNode*, std::vector<Lumora::ApiNode*>&) {}
// No node is destroyed, so pointers into the tree are as valid after the call as before.
void destroyGeometryTree(Lumora::ApiNode*, Bool) {}
String getNodeTypeName(const Lumora::ApiNode*) { return {}; }
// None of the four references is written. Give the variables values before the call, for example
// false and zeros, or reading them afterwards reads indeterminate values.
void getEngineRenderRegion(Bool&, Lumora::UInt2&, Lumora::UInt2&, UInt32&) {}
void setEngineRenderRegion(Bool, Lumora::UInt2, Lumora::UInt2, UInt32) {}
void getFilmRegion(Bool&, Lumora::Int2&, Lumora::Int2&, UInt32&) {}
// Nothing is kept here, so a getFilmRegion after it still leaves the caller's own variables as
// they were.
void setFilmRegion(Bool, Lumora::Int2, Lumora::Int2, UInt32) {}
Bool applyObjectLayerPins(Lumora::ApiNode*, const ObjectSettings&) { return {}; }
Bool updateObjectLayer(Lumora::ApiNode*, const ObjectSettings&) { return {}; }
// The four collectors from here on leave the size and the elements of the vector alone, so
// references and iterators into it survive the calls.
void collectObjectSettings(BaseDocument*, std::vector<ObjectSettings>&, Int32) {}
void collectObjectTree(std::vector<ObjectSettings>&, BaseObject*, const ObjectSettings&, Int32) {}
void collectObjectEntries(BaseDocument*, std::vector<ObjectSettings>&, BaseObject*, const ObjectSettings&, Int32) {}
void collectObjectSettingsTree(BaseDocument*, std::vector<ObjectSettings>&, BaseObject*, const ObjectSettings&, Int32) {}
BaseObject* findObjectOfType(Int32) { return {}; }
Bool hasAncestorOfType(BaseList2D*, Int32) { return {}; }
void readInheritedObjectId(ObjectSettings&) {}
String joinObjectNames(const std::vector<ObjectSettings>&) { return {}; }
void getObjectIndexPath(BaseObject*, String&) {}
// The String passed by value is a copy of its own; the one passed by reference keeps the text it
// came with.
void findIndexPath(BaseObject*, BaseObject*, String, String&, Int32) {}
void disablePerfectSpheres(BaseDocument*) {}
void disablePerfectSphere(BaseObject*) {}
// Null for every type name, so test the result before use. Nothing is allocated, hence there is
// nothing to free or insert.
BaseMaterial* createMaterialByType(const String&) { return {}; }
BaseMaterial* findMaterialByName(const String&) { return {}; }
// The given name isn't passed through: "Glass" yields an empty string, not "Glass".
String uniqueMaterialName(const String&) { return {}; }
BaseObject* createObjectByType(const String&, Int32) { return {}; }
Bool isMaterialInDocument(BaseDocument*, const BaseMaterial*) { return {}; }
void collectMixSubMaterials(BaseMaterial*, std::vector<BaseMaterial*>&) {}
// The second list stays whole, with the entries of the first still in it. A list that starts empty
// stays empty through this call and collectUnusedMaterials.
void dropUsedMaterials(const std::vector<BaseMaterial*>&, std::vector<BaseMaterial*>&) {}
void collectUnusedMaterials(BaseDocument*, std::vector<BaseMaterial*>&, Bool, Bool) {}
void removeUnusedMaterials() {}
void removeDuplicateMaterials() {}
void assignMaterialToObject(BaseDocument*, BaseObject*, BaseMaterial*, BaseMaterial*) {}
void logMaterialShaders() {}
void logDuplicateMaterials() {}
// The result is null, so test it before calling a method of the button. setBitmapButtonToggle
// needs no such test, as it doesn't touch the dialog.
BitmapButtonGui* addDialogBitmapButton(GeDialog*, Int32, const String&, const String&, const String&, const String&, Int32, Int32) { return {}; }
void setBitmapButtonToggle(GeDialog*, Int32, Bool) {}
void addComboBoxWithItems(GeDialog*, Int32, const String&, Int32, Int32, const std::vector<String>&) {}
// No menu opens and the call returns at once, without waiting for the user; the answer is 0 for
// every argument.
Int32 showShaderTypeMenu(Int32) { return {}; }
Int32 showAddLayerMenu() { return {}; }
void runPythonFile(const Filename&) {}
void runTestScript() {}
String resolveTexturePath(BaseDocument*, const Filename&, const Filename&, Bool) { return {}; }
String getImageTexturePath(BaseDocument*, BaseList2D*) { return {}; }
String findTextureFile(BaseDocument*, const Filename&) { return {}; }
// A path that is already absolute isn't handed back either: every input gives an empty Filename.
// Keep the original for messages.
Filename makeAbsolutePath(BaseDocument*, const Filename&) { return {}; }
String resolvePathTokens(BaseDocument*, const String&) { return {}; }
// Not even one piece with the whole text comes back: "a;b" split at ";" gives size 0, so check for
// empty before taking the first element.
std::vector<String> splitString(const String&, const String&) { return {}; }
std::vector<String> splitPathFolders(const Filename&) { return {}; }
std::vector<Filename> listFolder(const String&, Bool) { return {}; }
std::vector<Filename> listFolderMatching(const String&, const String&, Bool) { return {}; }
void syncSameFileTextures(BaseList2D*, const String&, Int32) {}
Bool isMovieFile(const String&) { return {}; }
Bool isBitmapSequence(BaseList2D*) { return {}; }
// 0 for every time and every first argument. As 0 can also be a regular frame number, it can't
// serve as a sign of failure.
Int32 getSequenceFrame(Int32, BaseList2D*, const BaseTime&) { return {}; }
String getSequenceFrameFile(BaseDocument*, BaseList2D*, const String&) { return {}; }
// The Int32 isn't written: for "smoke0012" the result is empty and the number stays what the
// caller put there, so initialise it.
String getTrailingDigits(const String&, Int32&) { return {}; }
// All three numbers stay as the caller set them; start them with values that also make sense as a
// result.
void getSequenceRange(const Filename&, Int32&, Int32&, Int32&) {}
String makeSequencePattern(const String&, Int32&, Int32&) { return {}; }
// The shader is neither inserted nor freed, so whoever owned it before the call still does.
void insertShader(BaseList2D*, BaseShader*) {}
// Null, and the link parameter keeps its former content; the same holds for the other functions
// here that return a shader.
BaseShader* addShaderToLink(BaseList2D*, Int32, Int32) { return {}; }
void addFloatTextureToLink(BaseList2D*, Int32, Float) {}
void addRgbSpectrumToLink(BaseList2D*, Int32, const Vector&) {}
BaseShader* addTransformToLink(BaseList2D*, Int32, Bool) { return {}; }
BaseShader* addProjectionToLink(BaseList2D*, Int32) { return {}; }
BaseShader* addImageTextureToLink(BaseList2D*, Int32, const String&) { return {}; }
void addIesLightTexture(BaseList2D*, Int32) {}
Bool isLumoraMaterialType(Int32) { return {}; }
Bool canOwnShaders(const BaseList2D*) { return {}; }
Bool materialHasDisplacement(BaseMaterial*) { return {}; }
// The starting node isn't added either, so the vector can be empty even after a call with a valid
// root.
void collectShaderTree(std::vector<BaseList2D*>&, BaseList2D*, Bool) {}
void collectNodeTree(std::vector<BaseList2D*>&, BaseList2D*) {}
void collectLinkedNodes(std::vector<BaseList2D*>&, BaseList2D*, Int32) {}
void collectLinkedObjects(std::vector<BaseObject*>&, BaseObject*) {}
Bool removeShaderTree(BaseList2D*) { return {}; }
void removeShaderList(BaseList2D*) {}
void clearShaderList(BaseList2D*) {}
Bool removeOwnedShader(BaseList2D*, BaseList2D*) { return {}; }
Bool ownsShader(BaseList2D*, const BaseList2D*) { return {}; }
Bool ownsShaderOfType(BaseList2D*, Int32) { return {}; }
// On false the String keeps its old text. Judge by the result, since a filled string is no sign
// that a file was read.
Bool readTextFile(const Filename&, String&) { return {}; }
void writeTextFile(const Filename&, const String&) {}
// The Int32 isn't moved on. A loop that walks through a text by it must end at the empty answer,
// or it would not end at all.
String getTagValue(const String&, const String&, Int32&) { return {}; }
Bool saveProjectWithTextures(BaseDocument*, const Filename&) { return {}; }
std::vector<String> getResponseNames() { return {}; }
// Index 0 is no proof of a hit: getResponseNames gives an empty list and responseTable starts as
// null, so check the table before reading entry 0.
Int32 findResponseIndex(Int32) { return {}; }
// The DynamicGui members change no state of the object and, being void, don't report that. An id
// passed to them gets no gadget by the call.
void DynamicGui::addGroup(Int32, Int32, const String&, Int32, Bool) {}
void DynamicGui::addGroupEx(Int32, Int32, Int32, const String&, Int32, Bool) {}
void DynamicGui::addSeparator(Int32, Int32) {}
void DynamicGui::addButton(Int32, Int32, const String&) {}
void DynamicGui::addShaderLink(Int32, Int32, const String&) {}
void DynamicGui::addShaderLinkAccept(Int32, Int32, const String&, const BaseContainer&) {}
void DynamicGui::addLink(Int32, Int32, const String&, const BaseContainer&, Bool) {}
void DynamicGui::addInputLink(Int32, Int32, const String&, const BaseContainer&) {}
void DynamicGui::addReal(Int32, Int32, const String&, Float, Float, Float) {}
void DynamicGui::addRealSlider(Int32, Int32, const String&, Bool, Int32, Float, Float, Float, Float, Float, Int32) {}
void DynamicGui::addRealSliderEx(Int32, Int32, const String&, Bool, Int32, Float, Float, Float, Float, Float, Int32, Int32, Bool, Bool) {}
void DynamicGui::addFloat3(Int32, Int32, const String&, Int32, Float) {}
void DynamicGui::addInt(Int32, Int32, const String&, Int32, Int32, Int32) {}
void DynamicGui::addIntSlider(Int32, Int32, const String&, Int32, Int32, Int32, Int32, Int32) {}
void DynamicGui::addCycle(Int32, Int32, const String&, const BaseContainer&, Bool) {}
void DynamicGui::addCycleButton(Int32, Int32, const String&, const BaseContainer&, Bool) {}
void DynamicGui::addBool(Int32, Int32, const String&, Int32) {}
void DynamicGui::addBoolEx(Int32, Int32, const String&, Int32, Bool, Bool) {}
void DynamicGui::addColor(Int32, Int32, const String&) {}
void DynamicGui::addColorPlain(Int32, Int32, const String&) {}
void DynamicGui::addString(Int32, Int32, const String&) {}
void DynamicGui::addFilename(Int32, Int32, const String&) {}
// The last argument doesn't reach the answer: a call with 5 there gives 0, not 5. The float,
// vector, bool and filename readers below likewise return their type's empty value.
Int32 getPrmInt(const BaseList2D*, Int32, Int32) { return {}; }
Float getPrmFloat(const BaseList2D*, Int32, Float) { return {}; }
Vector getPrmVector(const BaseList2D*, Int32, const Vector&) { return {}; }
Bool getPrmBool(const BaseList2D*, Int32, Bool) { return {}; }
String getPrmString(const BaseList2D*, Int32) { return {}; }
Filename getPrmFilename(const BaseList2D*, Int32, const Filename&) { return {}; }
BaseList2D* getPrmLink(const BaseList2D*, Int32) { return {}; }
BaseList2D* getPrmLinkOfType(const BaseList2D*, Int32, Int32) { return {}; }
std::vector<BaseList2D*> getInExcludeObjects(const BaseDocument*, const BaseList2D*, Int32) { return {}; }
void setPrmInt(BaseList2D*, Int32, Int32) {}
void setPrmFloat(BaseList2D*, Int32, Float) {}
Bool isDocumentOpen(const BaseDocument*) { return {}; }
Int32 getDocLinearWorkflow(const BaseDocument*) { return {}; }
Int32 getDocColorCode(const BaseDocument*) { return {}; }
// A scale of 0 turns each product with it into 0 and can't be divided by, so test it before
// converting lengths.
Float getDocUnitScale(const BaseDocument*) { return {}; }
BaseVideoPost* findRenderVideoPost(const BaseDocument*) { return {}; }
void openHelpPage(const String&) {}
BaseObject* getRenderCamera(const BaseDocument*) { return {}; }
// The zero vector has no direction; check its length before normalising it or building axes from
// it.
Vector getCameraUpVector(const Matrix&, Bool) { return {}; }
void calcCameraTarget(const BaseObject*, const BaseList2D*, Vector&, Vector&, Vector&, Float) {}
// Neither matrix is written, here or in fromEngineMatrix, so the target must hold a usable matrix
// before the call.
void toEngineMatrix(Matrix&, const Vector&, EngineMatrix&, Float32) {}
void fromEngineMatrix(Matrix&, const EngineMatrix&) {}
BaseTag* findTag(const BaseObject*, Int32) { return {}; }
const BaseSelect* findSelectionTag(const BaseObject*, const String&) { return {}; }
BaseTag* findCacheTag(const BaseTag*, Int32) { return {}; }
Bool isTriangle(const Polygon&) { return {}; }
void collectObjectMaterials(const BaseObject*, std::vector<BaseMaterial*>&) {}
void collectTextureTags(const BaseObject*, std::vector<BaseMaterial*>&, std::vector<BaseTag*>&) {}
void clearContainerLinks(BaseContainer*) {}
// False leaves the target container as it was, without partly copied entries.
Bool copyContainerRange(const BaseContainer*, BaseContainer*, Int32, Int32) { return {}; }
void sumContainerValues(const BaseDocument*, const BaseContainer*, ChangeTotals&, Bool) {}
Int32 getStoredBoxId(const BaseList2D*) { return {}; }
Bool getObjectMessageFlag(BaseObject*) { return {}; }
// False, and undoOpen isn't set. endUndoOnce doesn't read the flag, so calling it without a
// successful start does no harm.
Bool startUndoOnce(BaseDocument*) { return {}; }
void endUndoOnce(BaseDocument*) {}
Bool autoTake(BaseDocument*, BaseList2D*, Int32) { return {}; }
void hideDescElement(Description*, const DescID*, Int32, Bool) {}
void showValueOrLink(const BaseList2D*, Description*, const DescID*, Int32, Int32) {}
Bool addDescBitmapButton(Int32, Description*, Int32) { return {}; }
void setDescriptionBitmap(Int32, const String&, Int32, void*) {}
Int32 getDescCommandId(const void*) { return {}; }
// The entries are const but the pointer isn't, and it has external linkage: other units can set it
// through a declaration.
const ResponseEntry* responseTable = nullptr;
Bool undoOpen = false;
