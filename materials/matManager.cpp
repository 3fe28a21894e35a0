#include "materials/matManager.h"

#include "catalogues/foreignMaterial.h"
#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/node.h"
#include "catalogues/pluginIds.h"
#include "core/engine/boxLayout.h"
#include "core/engine/engineOwner.h"
#include "core/engine/enginePin.h"
#include "core/log.h"
#include "core/nodes/changes.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderTree.h"
#include "core/nodes/variant.h"
#include "core/objects/document.h"
#include "materials/materialMaintenance.h"
#include "materials/toEngine/hostMaterial.h"

#include <algorithm>
#include <cmath>

using Lumora::ApiItem, Lumora::ApiNode, Lumora::ApiNodeGraph, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

Kept<MatManager> matMngr, prevMatMngr, lghtMatMngr;

// ---- Life

MatManager::~MatManager() {
    clear();
}

void MatManager::clear() {
    busy = true;
    document = nullptr;
    records.clear();
    unusedMaterials.clear();
    busy = false;
}

void MatManager::setDocument(BaseDocument* scene) {
    document = scene;
    readDocument();
}

void MatManager::readDocument() {
    if (!document) return;
    linearWorkflow = getDocLinearWorkflow(document);
    time = document->GetTime();
    fps = document->GetFps();
    frame = Float64(time.GetFrame(fps));
    documentPath = document->GetDocumentPath();
    unitScale = getDocUnitScale(document);
}

// ---- Types

namespace {

constexpr NodeType kDiffuse = NodeType::diffuseMaterial, kGlossy = NodeType::glossyMaterial,
                   kSpecular = NodeType::specularMaterial;

// A layer that shows more than a plain reflection makes the material a diffuse one; so does a second layer.
NodeType getReflectanceType(const BaseMaterial* material) {
    using namespace reflectionLayer;
    Int32 plain = 0;
    for (Int32 i = 0; i < material->GetReflectionLayerCount(); ++i) {
        const auto layer = material->GetReflectionLayerIndex(i);
        if (!layer || !(layer->flags & layerActive)) continue;
        const Int32 data = layer->GetDataID();
        if (isDiffuseLayer(getPrmInt(material, data + reflectionLayer::type, 0))) return kDiffuse;
        if (getPrmLink(material, data + opacityLink) || getPrmFloat(material, data + opacityBrightness, 1) != 1 ||
            getPrmVector(material, data + opacityColor, Vector(1)) != Vector(1) ||
            (getPrmInt(material, data + fresnelMode, 0) == fresnelByIndex &&
             getPrmLink(material, data + fresnelIndexLink)))
            return kDiffuse;
        ++plain;
    }
    return plain == 1 ? kGlossy : kDiffuse;
}

NodeType getChannelType(const BaseMaterial* material) {
    using namespace materialChannel;
    if (material->GetChannelState(transparency) && getPrmFloat(material, standardParam::refractionIndex, 1) != 1)
        return kSpecular;
    if (material->GetChannelState(luminance)) return kDiffuse;
    if (material->GetChannelState(specular)) return kGlossy;
    return material->GetChannelState(reflectance) ? getReflectanceType(material) : kDiffuse;
}

} // namespace

NodeType MatManager::getApiMatType(BaseMaterial* material) const {
    using namespace materialType;
    using namespace pluginId;
    if (!material) return NodeType::anyType;
    const auto isOn = [&](Int32 id) { return getPrmBool(material, id, false); };
    const Int32 type = material->GetType();
    switch (type) {
    case LumoraMaterial:
        return getSoloObject() ? kDiffuse : getVariant(*nodes::findByHost(type), material).type;
    case LumoraBlendMaterial:
        return NodeType::compositeMaterial;
    case LumoraLayeredMaterial:
        return getSoloObject() ? kDiffuse : NodeType::layeredMaterial;
    case type1024192:
        return kDiffuse;
    case type1017730:
        return kGlossy;
    case type1020295:
    case type1022115:
    case type1022116:
        if (isOn(foreignParam::refractionOn) && !isOn(foreignParam::diffuseOn)) return kSpecular; // glass, shiny or not
        if (std::ranges::any_of(foreignParam::kShines, isOn)) return kGlossy;
        return isOn(foreignParam::diffuseOn) && isOn(foreignParam::refractionOn) ? kSpecular : kDiffuse;
    default:
        const nodes::Node* table = nodes::findByHost(type);
        return table ? table->type : getChannelType(material);
    }
}

// ---- New records

ApiNode* MatManager::createMaterialNode(ApiNodeGraph* graph, BaseMaterial* material, NodeType& type) {
    type = getApiMatType(material);
    ApiNode* node = ApiNode::create(type, graph ? graph : Lumora::ApiProjectManager::rootNodeGraph(), true);
    const std::string name = material->GetName().ToUtf8();
    if (node) node->setName(name);
    if (graph) graph->setName(name);
    return node;
}

MatRecord* MatManager::addMaterial(BaseMaterial* material) {
    using namespace pluginId;
    if (!material) return nullptr;
    const Int32 type = material->GetType();
    ApiNodeGraph* graph = nullptr;
    ApiNode* output = nullptr;
    if (type != LumoraMixMaterial && type != ClippingMaterial && type != ShadowCatcherMaterial) {
        graph = ApiNodeGraph::create(1, Lumora::ApiProjectManager::rootNodeGraph());
        if (graph) output = ApiNode::create(NodeType::materialOutput, graph, true);
        if (graph && type == LumoraBlendMaterial) graph->setPluginDataStr("C4DBlendMat");
    }
    MatRecord* record = addMaterialToGraph(graph, material);
    record->outputNode = output;
    if (output) connectNode(*output, Pin::input, record->apiMat);
    if (graph) graph->unfold(false);
    storeBoxLayout(material, record->apiMat);
    return record;
}

MatRecord* MatManager::addMaterialToGraph(ApiNodeGraph* graph, BaseMaterial* material) {
    if (!material) return nullptr;
    NodeType type{};
    ApiNode* node = createMaterialNode(graph, material, type);
    MatRecord& record = *records.emplace_back(std::make_unique<MatRecord>());
    record.init(material, node, type, true);
    record.dirtySum = countChanges(material);
    record.graph = graph;
    return &record;
}

ApiNode* MatManager::convertWithParts(ApiNodeGraph* graph, BaseMaterial* material) {
    ApiNode* node = nullptr;
    for (BaseMaterial* part : getMaterialParts(material)) {
        const Int64 key = getLinkID(part);
        MatRecord* record = addMaterialToGraph(graph, part);
        setLinkID(part, key); // by which the scene's record finds its copies
        convertMat(part, *record);
        node = record->apiMat;
    }
    return node;
}

// ---- Look-ups

MatRecord* MatManager::getRecord(Int32 index) const {
    return index >= 0 && index < getCount() ? records[std::size_t(index)].get() : nullptr;
}

template <class Test>
static Int32 findIndex(const MatManager& manager, const Test& test) {
    const auto found = std::ranges::find_if(manager.records, [&](auto& record) { return test(*record); });
    return found == manager.records.end() ? -1 : Int32(found - manager.records.begin());
}

static Int32 findByKey(const MatManager& manager, const BaseMaterial* material) {
    const Int64 key = getLinkID(material);
    return findIndex(manager, [&](const MatRecord& record) { return record.linkID == key; });
}

Int32 MatManager::indexOfRecord(const BaseMaterial* material) const {
    if (!material) return -1;
    const Int32 index =
        findIndex(*this, [&](const MatRecord& record) { return record.baseLink.GetLink(document) == material; });
    return index >= 0 ? index : findByKey(*this, material);
}

MatRecord* MatManager::findRecord(const BaseMaterial* material) const {
    return getRecord(indexOfRecord(material));
}

ApiNode* MatManager::getApiMat(const BaseMaterial* material) const {
    if (!material) return nullptr;
    Int32 index = findIndex(*this, [&](const MatRecord& record) { return record.baseLink.ForceGetLink() == material; });
    if (index < 0) index = findByKey(*this, material);
    return index < 0 ? nullptr : records[std::size_t(index)]->apiMat;
}

ApiNode* MatManager::getShownNode(const BaseMaterial* material) const {
    const MatRecord* record = material ? findRecord(material) : nullptr;
    return record ? record->shownNode() : defaultMat;
}

MatRecord* MatManager::findRecordByPtr(const BaseMaterial* material) const {
    if (!material) return nullptr;
    return getRecord(findIndex(*this, [&](const MatRecord& record) { return record.material == material; }));
}

MatRecord* MatManager::findRecordByNode(const ApiItem* node) const {
    if (!node) return nullptr;
    Int32 index = findIndex(*this, [&](const MatRecord& record) { return record.apiMat == node; });
    if (index < 0) index = findIndex(*this, [&](MatRecord& record) { return record.findEntryByItem(node) != nullptr; });
    return getRecord(index);
}

// ---- What the viewer shows alone

void MatManager::setPreviewMaterial(BaseMaterial* material) {
    previewLink.SetLink(material);
}

BaseMaterial* MatManager::getPreviewMaterial() const {
    BaseList2D* shown = nullptr;
    readBesideFinalFrames([&] { shown = previewLink.GetLink(document, baseType::material); });
    return static_cast<BaseMaterial*>(shown);
}

void MatManager::setSoloObject(BaseList2D* object) {
    soloLink.SetLink(object);
    soloMode = object != nullptr;
}

BaseList2D* MatManager::getSoloObject() const {
    BaseList2D* shown = nullptr;
    readBesideFinalFrames([&] { shown = soloLink.GetLink(document); });
    return shown;
}

// ---- Lists of materials

template <class T>
static Bool contains(const std::vector<T*>& list, const T* item) {
    return std::ranges::find(list, item) != list.end();
}

Bool MatManager::addNewMaterial(BaseMaterial* material) {
    if (!material) return true;
    const auto isKnown = [&](const BaseMaterial* candidate) {
        return contains(newMaterials, candidate) || findIndex(*this, [&](const MatRecord& record) {
                                                        return record.baseLink.ForceGetLink() == candidate;
                                                    }) >= 0;
    };
    if (isKnown(material)) return false;
    for (BaseMaterial* part : getMaterialParts(material)) {
        if (isKnown(part)) continue;
        logMsg(LOG_MAT, "++++ add New Material ->> " + part->GetName());
        newMaterials.push_back(part);
    }
    return true;
}

static Bool isRecent(const MatManager& manager) {
    constexpr Float64 kRecentMs = 15000;
    return GeGetMilliSeconds() - manager.recentTime <= kRecentMs;
}

void MatManager::addRecentMaterial(BaseMaterial* material) {
    if (!isRecent(*this)) recentMaterials.clear();
    if (contains(recentMaterials, material)) return;
    recentTime = GeGetMilliSeconds();
    recentMaterials.push_back(material);
}

Bool MatManager::isRecentMaterial(const BaseMaterial* material) {
    if (!isRecent(*this)) recentMaterials.clear();
    return contains(recentMaterials, material);
}

Bool MatManager::stampMaterialAddresses() {
    using namespace pluginId;
    BaseDocument* active = GetActiveDocument();
    if (!active) return false;
    for (BaseMaterial* material = active->GetFirstMaterial(); material; material = material->GetNext()) {
        const Int32 type = material->GetType();
        if (type != LumoraMixMaterial && type != LumoraMaterial && type != StandardSurface) continue;
        material->GetDataInstance()->SetPointer(nodeEntry::sourceStamp, material);
    }
    return true;
}

// ---- Nodes of a record

ApiNode* MatManager::getOrCreateNode(MatRecord& record, BaseList2D* shader, Int32 slot, NodeType type) {
    NodeCacheEntry* entry = record.findNode(type, shader, slot);
    if (!entry) {
        ApiNodeGraph* graph = record.graph ? record.graph : Lumora::ApiProjectManager::rootNodeGraph();
        ApiNode* node = graph ? ApiNode::create(type, graph, true) : nullptr;
        if (!node) return nullptr;
        if (shader) {
            node->setName(shader->GetName().ToUtf8());
            storeBoxLayout(shader, node);
        }
        entry = &record.addNode(shader, slot, node);
    }
    entry->used = true;
    return entry->item->toNode();
}

ApiNode* MatManager::getFloatValueNode(MatRecord& record, Int32 slot, Float32 value) {
    ApiNode* node = getOrCreateNode(record, nullptr, slot, NodeType::floatTexture);
    if (node) setAttribute(*node, Attribute::value, value);
    return node;
}
