// From a point of the engine's image to the host's objects, lights and materials. GUI thread.
#include "viewer/picking.h"

#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/engine/engineContent.h"
#include "core/engine/enginePin.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/nodes/parameter.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "core/objects/camera.h"
#include "core/objects/document.h"
#include "core/objects/objectSettings.h"
#include "core/objects/objectWalk.h"
#include "core/updates.h"
#include "materials/matManager.h"
#include "materials/materialMaintenance.h"
#include "materials/stackedMaterial.h"
#include "scene/engineScene.h"
#include "scene/lights/lightCollector.h"
#include "scene/objectRoles.h"

#include <array>

using Lumora::ApiItem, Lumora::ApiNode, Lumora::ApiNodeGraph, Lumora::ApiRenderEngine, Lumora::Attribute,
    Lumora::NodeType, Lumora::Pin;
using Hit = ApiRenderEngine::PickIntersection;

namespace {

constexpr Int32 kRedrawLive = 4202498;

// ---- From engine to host

BaseMaterial* findMaterial(const ApiNode* node) {
    const MatRecord* record = matMngr->findRecordByNode(node);
    return record ? static_cast<BaseMaterial*>(record->baseLink.ForceGetLink()) : nullptr;
}

// The node itself, or what a link node of that type hands on.
const ApiNode* lookThrough(const ApiNode* node, NodeType type) {
    return node && node->type() == type ? node->connectedNode(Pin::input) : node;
}

std::vector<BaseMaterial*> findHitMaterials(const Hit& hit) {
    const ApiNode* node = hit.node->connectedNodeIx(hit.materialPinIx);
    if (BaseMaterial* material = findMaterial(lookThrough(node, NodeType::materialOutput))) return {material};
    return getStackedMaterials(node);
}

std::vector<BaseMaterial*> findVolumeMaterials(const ApiNode& volume) {
    const ApiNode* node = lookThrough(volume.connectedNodeIx(0), NodeType::materialInput);
    BaseMaterial* material = findMaterial(lookThrough(node, NodeType::materialOutput));
    return material ? std::vector{material} : std::vector<BaseMaterial*>();
}

// Of an open document.
BaseObject* findLight(const ApiNode* node) {
    BaseObject* light = lightCollector->findObjectOfNode(node);
    return light && isDocumentOpen(light->GetDocument()) ? light : nullptr;
}

BaseObject* findSceneObject(const ApiNode* node) {
    return engineScene->findObjectByNode(node);
}

// Several tags of an object may bear the same material: the one whose polygons were hit. Null: nobody knows.
TextureTag* findHitTag(BaseObject* object, const Hit& hit, const BaseMaterial* material) {
    BaseObject* top = object; // from where it may inherit others
    while (top->GetUp()) top = top->GetUp();
    std::vector<ObjectSettings> records;
    collectObjectEntries(records, top, {}, -1);
    const auto record = std::ranges::find(records, findSceneObject(hit.node), &ObjectSettings::object);
    const auto slot = std::size_t(hit.materialPinIx - hit.node->staticPinCount() - 1);
    if (record == records.end() || slot >= record->selections.size()) return nullptr;
    for (BaseTag* each : record->selections[slot].tags)
        if (auto* tag = static_cast<TextureTag*>(each); tag->GetObject() == object && tag->GetMaterial() == material)
            return tag;
    return nullptr;
}

Bool hasClones(BaseObject* object) {
    ObjectSettings record;
    record.object = object;
    const ObjectRole* role = nextRole(record, nullptr);
    return role && (role->role == Role::cloner || role->role == Role::particles);
}

// The object itself, or one below it.
BaseObject* findBearer(BaseObject* object, const BaseMaterial* material) {
    for (BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext())
        if (tag->GetType() == tagType::texture && static_cast<TextureTag*>(tag)->GetMaterial() == material)
            return object;
    for (BaseObject* child = object->GetDown(); child; child = child->GetNext())
        if (BaseObject* bearer = findBearer(child, material)) return bearer;
    return nullptr;
}

BaseObject* getOwnObject(BaseObject* object) {
    BaseObject* generator = object ? object->GetCacheParent() : nullptr;
    return generator ? generator : object;
}

// The host's views look through a plain lens, with one eye.
Bool isImageLikeView() {
    constexpr Int32 kThinLens = 1, kSideBySide = 3;
    const ApiNode* target = engineContent->renderTarget;
    const ApiNode* camera = target ? target->connectedNode(Pin::camera, true) : nullptr;
    if (!camera) return true;
    if (camera->type() == NodeType::universalCamera) return camera->getPinInt(Pin::mode) == kThinLens;
    if (camera->type() != NodeType::thinLensCamera || camera->getPinInt(Pin::stereoOutput) >= kSideBySide) return false;
    const Bool isParallel = getPrmInt(getRenderCamera(getRenderedDocument()), cameraParam::projection, 0) != 0;
    return camera->getPinBool(Pin::orthographic) == isParallel;
}

// The host's own pick, in its render view.
std::vector<BaseObject*> pickInView(Float64 x, Float64 y, Int32 radius, Int32 flags) {
    BaseDocument* document = getRenderedDocument();
    BaseDraw* view = document && isImageLikeView() ? document->GetRenderBaseDraw() : nullptr;
    return view ? PickObjects(document, view, Int32(x), Int32(y), radius, flags) : std::vector<BaseObject*>();
}

// ---- One of several

// Null when the user chooses none.
template <class Item, class Label>
const Item* choose(const std::vector<Item>& items, const Label& label) {
    constexpr Int32 kFirstEntry = 100;
    if (items.size() < 2) return items.empty() ? nullptr : &items.front();
    BaseContainer menu;
    for (std::size_t i = 0; i < items.size(); ++i) menu.SetString(kFirstEntry + Int32(i), label(items[i]));
    const Int32 chosen = ShowPopupMenu(nullptr, mousePosition::MOUSEPOS, mousePosition::MOUSEPOS, menu) - kFirstEntry;
    return chosen >= 0 && chosen < Int32(items.size()) ? &items[std::size_t(chosen)] : nullptr;
}

const PickedItem* chooseItem(const std::vector<PickedItem>& items) {
    return choose(items, [](const PickedItem& item) {
        return item.name + item.label + " distance:" + String::FloatToString(item.hit.distance);
    });
}

void selectLight(BaseObject& light) {
    BaseDocument* document = light.GetDocument();
    document->SetActiveObject(&light);
    if (BaseTag* tag = light.GetTag(pluginId::LumoraLightTag)) document->SetActiveTag(tag);
    EventAdd();
}

void showInNodeEditor(BaseList2D* node) {
    SpecialEventAdd(privateMessage::showGraph, UInt64(reinterpret_cast<std::uintptr_t>(node)));
}

} // namespace

void showObjectsAgain() {
    if (showsActiveDocument())
        SpecialEventAdd(privateMessage::startRender);
    else
        RequestUpdate(updateOfLights | updateOfMaterials | updateOfObjects); // a send would show the active document
}

void tellNothingThere() {
    logStatus("There is no object at this place of the live image.");
}

BaseObject* findPickedObject(const ApiNode* node) {
    BaseObject* object = getOwnObject(findSceneObject(node));
    return object && isDocumentOpen(object->GetDocument()) ? object : nullptr; // an undo may hold what was deleted
}

// ---- Hits

Int32 pickItems(std::vector<PickedItem>& items, Int32 filter, Bool firstOnly, Float64 x, Float64 y) {
    constexpr Int32 kGeneral = 0xffff;
    std::array<Hit, 32> hits;
    const std::size_t count = ApiRenderEngine::pick(Int32(x), Int32(y), true, hits.data(), UInt32(hits.size()));
    Bool geometrySeen = false;
    items.clear();
    for (std::size_t i = 0; i < std::min(count, hits.size()); ++i) {
        const Hit& hit = hits[i];
        if (!hit.node) continue;
        PickedItem item{String(hit.node->name()), "[Geo]", {}, hit};
        Bool taken = true;
        if (hit.kind == Lumora::hitKind::hair) {
            item.label = "[Hair]";
            item.materials = findHitMaterials(hit);
        } else if (hit.kind == Lumora::hitKind::volume) {
            item.label = "[Volume]";
            const Bool isSurface = hit.node->type() == NodeType::oslGeometry;
            if (isSurface) item.materials = findVolumeMaterials(*hit.node);
            taken = isSurface ? !item.materials.empty() && (filter & kGeneral) : (filter & pickVolumes) != 0;
        } else if (const BaseObject* light = lightCollector->findObjectOfNode(hit.node)) {
            item.name = light->GetName();
            item.label = "[Light]";
            taken = (filter & pickLights) != 0;
        } else {
            item.materials = findHitMaterials(hit);
            taken = !std::exchange(geometrySeen, true) && (filter & kGeneral);
        }
        if (!taken) continue;
        items.push_back(std::move(item));
        if (firstOnly || filter == pickOne) break;
    }
    return Int32(items.size());
}

Int32 getPickIntersection(Hit& hit, Float64 x, Float64 y) {
    if (logMask & LOG_RENDER) logMsg(LOG_RENDER, "getPickIntersection()");
    if (ApiRenderEngine::pick(Int32(x), Int32(y), true, &hit, 1) == 0 || !hit.node) return 0;
    const NodeType type = hit.node->type();
    if (type != NodeType::mesh) return Int32(type);
    return findSceneObject(hit.node) ? 1 : 2;
}

// ---- Materials

BaseMaterial* pickMaterial(Int32 filter, Float64 x, Float64 y, Bool asks) {
    std::vector<PickedItem> items;
    if (pickItems(items, filter, true, x, y) == 0) return nullptr;
    const PickedItem& item = items.front();
    const ApiNode* node = item.hit.node;
    const NodeType type = node->type();
    if (type == NodeType::mesh || type == NodeType::oslGeometry || item.hit.kind == Lumora::hitKind::hair) {
        if (lightCollector->findObjectOfNode(node)) {
            if (BaseObject* light = findLight(node)) {
                if (BaseTag* tag = light->GetTag(pluginId::LumoraLightTag)) showInNodeEditor(tag);
                selectLight(*light);
            }
            return nullptr;
        }
        BaseDocument* document = getRenderedDocument();
        if (item.materials.empty()) return nullptr;
        BaseMaterial* const* chosen =
            asks ? choose(item.materials, [](const BaseMaterial* each) { return each->GetName(); })
                 : &item.materials.front();
        if (!chosen || (*chosen)->GetDocument() != document) return nullptr;
        if (BaseObject* object = findPickedObject(node); object && object->GetDocument() == document)
            document->SetActiveObject(object);
        return *chosen;
    }
    if (type != NodeType::volume) return nullptr;
    BaseObject* source = engineScene->findObjectByNode(node);
    if (!source || !isDocumentOpen(source->GetDocument())) return nullptr;
    showInNodeEditor(source);
    source->GetDocument()->SetActiveObject(source);
    EventAdd();
    return nullptr;
}

void assignMaterialAtPoint(BaseMaterial* material, Float64 x, Float64 y, Float64 viewX, Float64 viewY) {
    constexpr Int32 kRadius = 2;
    BaseDocument* document = getRenderedDocument();
    if (!material || !document) return;
    std::vector<PickedItem> items;
    if (pickItems(items, pickDropTarget, true, x, y) == 0) return tellNothingThere();
    GeSyncMessage(kRedrawLive);
    const ApiNode* node = items.front().hit.node;
    if (node->type() != NodeType::mesh) return logStatus("This object takes no material in the live image.");
    const BaseMaterial* present = pickMaterial(pickOne, x, y, true);
    if (!present && items.front().materials.size() > 1) return; // none of those is to go
    BaseObject* object = findPickedObject(node);
    const Bool inView = !object;
    if (inView) {
        const std::vector<BaseObject*> seen = pickInView(viewX, viewY, kRadius, pickFlag::pickDrop);
        if (seen.empty()) return;
        object = seen.front();
    }
    {
        const UndoStep step(document);
        BaseObject* own = getOwnObject(object);
        if (BaseObject* bearer = present && hasClones(own) ? findBearer(own, present) : nullptr)
            own = bearer; // clones show the materials of what is cloned
        BaseMaterial* brought = bringMaterialInto(document, material);
        if (TextureTag* tag = present ? findHitTag(own, items.front().hit, present) : nullptr)
            assignMaterialToTag(document, own, tag, brought);
        else
            assignMaterialToObject(document, own, present, brought);
    }
    if (!showsActiveDocument() || inView) showObjectsAgain();
    if (inView) EventAdd(1);
}

// ---- Objects

BaseObject* pickObject(Bool select, Vector& position, Float64 x, Float64 y, Float64 viewX, Float64 viewY) {
    constexpr Int32 kRadius = 1;
    std::vector<PickedItem> items;
    pickItems(items, pickAll, false, x, y);
    const PickedItem* item = chooseItem(items);
    if (!item) return nullptr;
    const Lumora::Float3& at = item->hit.position;
    position = {at.x, at.y, -at.z};
    const ApiNode* node = item->hit.node;
    if (lightCollector->findObjectOfNode(node)) {
        BaseObject* light = findLight(node);
        if (light) selectLight(*light);
        return light;
    }

    BaseObject* object = findPickedObject(node);
    if (object)
        logPrint("mesh:" + String(node->name()) + " tip=" + numberText(Int32(node->type())) +
                 "  selOp:" + object->GetName());
    BaseDocument* document = getRenderedDocument();
    if (!document || !document->GetRenderBaseDraw()) return nullptr;
    if (const std::vector<BaseObject*> seen = pickInView(viewX, viewY, kRadius, pickFlag::pickSelect); !seen.empty()) {
        logPrint("list cnt:" + numberText(seen.size()));
        object = seen.front();
    }
    if (!select || !object || object == document->GetActiveObject()) return object;
    {
        const UndoStep step(document);
        document->AddUndo(undo::UNDOTYPE_CHANGE, object);
        document->SetActiveObject(object);
    }
    EventAdd();
    GeSyncMessage(kRedrawLive);
    return object;
}

// ---- Focus

namespace {

// The value behind an input of the camera. A camera in a graph of its own takes it from outside.
ApiNode* findCameraValue(const ApiNode& camera, Pin pin, const char* inputName) {
    const ApiNodeGraph* graph = camera.graphOwner();
    if (!graph || graph == Lumora::ApiProjectManager::rootNodeGraph()) return camera.connectedNode(pin);
    Lumora::ApiItemArray inputs;
    graph->findItemsByName(inputName, inputs, false);
    const ApiNode* input = inputs.size() ? inputs.get(0)->toNode() : nullptr;
    return input ? input->connectedNode(Pin::input) : nullptr;
}

void focusHostCamera(BaseObject& camera, Float distance) {
    BaseDocument* document = camera.GetDocument();
    BaseTag* tag = camera.GetTag(pluginId::LumoraCameraTag);
    if (!document) return;
    if (!tag) return logStatus("The camera needs a Lumora camera tag to keep its focus.");
    const UndoStep step(document);
    document->AddUndo(undo::UNDOTYPE_CHANGE, tag);
    document->AddUndo(undo::UNDOTYPE_CHANGE, &camera);
    tag->SetParameter(nodes::cameraTagParam::autoFocus, false); // else the next move of the camera ends it
    tag->SetParameter(nodes::cameraTagParam::focalDepth, distance);
    camera.SetParameter(cameraParam::focusDistance, distance);
    autoTake(document, tag, undo::UNDOTYPE_CHANGE);
    autoTake(document, &camera, undo::UNDOTYPE_CHANGE);
    camera.Message(nodeMessage::MSG_UPDATE);
    tag->Message(nodeMessage::MSG_UPDATE);
    EventAdd();
}

} // namespace

Bool pickFocus(Float64 x, Float64 y) {
    const BaseDocument* document = getRenderedDocument();
    if (!engineStarted || !document) return false;
    ApiNode *autoFocus = nullptr, *focalDepth = nullptr;
    if (const ApiNode* engineCamera =
            engineContent->renderTarget ? engineContent->renderTarget->connectedNode(Pin::camera, true) : nullptr) {
        autoFocus = findCameraValue(*engineCamera, Pin::autoFocus, "Auto-focus");
        focalDepth = findCameraValue(*engineCamera, Pin::focalDepth, "Focal depth");
    }
    std::vector<PickedItem> items;
    if (pickItems(items, pickAll, false, x, y) == 0) return tellNothingThere(), false;
    const PickedItem* item = chooseItem(items);
    if (!item) return false;
    const Float32 distance = item->hit.distance;
    if (autoFocus) autoFocus->set(Attribute::value, false, true);
    if (focalDepth) focalDepth->set(Attribute::value, distance, true);
    BaseObject* hostCamera = getRenderCamera(document);
    if (!hostCamera || !engineContent->renderTarget) return false;
    focusHostCamera(*hostCamera, distance / sceneScale);
    return true;
}
