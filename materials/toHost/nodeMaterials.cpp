// Materials and shaders from engine nodes.
#include "catalogues/nodes/boxRows.h"
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/engine/boxLayout.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/shaderTree.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "materials/matManager.h"
#include "materials/stackedMaterial.h"
#include "materials/toHost/nodeReading.h"

#include <algorithm>
#include <random>

using Lumora::ApiNode, Lumora::NodeType, Lumora::Pin;

namespace {

// A mark in both tells which host node was made from an engine node, also after both were saved.
constexpr const char* kMark = "host:";

Int64 getMark(const Lumora::ApiItem& node) {
    const std::string mark = getPluginDataTag(node, kMark);
    return mark.empty() ? 0 : String(mark).ToInt64();
}

void markAsSame(Lumora::ApiItem& node, BaseList2D& made) {
    static std::mt19937_64 numbers{std::random_device{}()};
    Int64 mark = getMark(node);
    if (mark == 0) {
        mark = Int64(numbers() >> 1);
        addPluginDataTag(node, kMark + std::to_string(mark));
    }
    made.GetDataInstance()->SetInt64(nodeEntry::engineNodeStamp, mark);
}

template <class Node>
Node* findMade(Node* first, const ApiNode& node, Int32 type) {
    const Int64 mark = getMark(node);
    for (Node* each = first; each && mark != 0; each = each->GetNext())
        if (each->GetType() == type && each->GetDataInstance()->GetInt64(nodeEntry::engineNodeStamp) == mark)
            return each;
    return nullptr;
}

Int32 getMaterialClass(NodeType type) {
    switch (type) {
    case NodeType::diffuseMaterial:
    case NodeType::glossyMaterial:
    case NodeType::specularMaterial:
    case NodeType::metallicMaterial:
    case NodeType::toonMaterial:
    case NodeType::universalMaterial:
        return pluginId::LumoraMaterial;
    case NodeType::mixMaterial:
        return pluginId::LumoraMixMaterial;
    case NodeType::compositeMaterial:
        return pluginId::LumoraBlendMaterial;
    case NodeType::layeredMaterial:
        return pluginId::LumoraLayeredMaterial;
    case NodeType::hairMaterial:
        return pluginId::HairMaterial;
    case NodeType::standardSurface:
        return pluginId::StandardSurface;
    default:
        return 0;
    }
}

// Of the shader that stands for such nodes.
const nodes::Node* findShaderTable(NodeType type) {
    const auto makes = [&](const nodes::Node* table) {
        return table->type == type ||
               std::ranges::find(table->variants, type, &nodes::Variant::type) != table->variants.end();
    };
    for (const nodes::Node* table : nodes::all())
        if (makes(table) && AutoFree(BaseShader::Alloc(table->host))) return table;
    return nullptr;
}

} // namespace

// What the log says of a node that has been read.
static String traceOf(const NodeReading& reading) {
    switch (reading.table.host) {
    case pluginId::GradientTexture: {
        const auto* gradient = reading.data().GetCustomData<Gradient>(nodes::gradientNode::knots);
        return " GRADIENT_TEXTURE knot:" + numberText(reading.node.dynPinCount() / 2) + "  " +
               numberText(gradient ? gradient->GetKnotCount() : 0);
    }
    case pluginId::GaussianSpectrum:
        return String(reading.table.trace) + "0";
    case pluginId::MaterialLayer:
        return " MaterialLayer tip=" + numberText(reading.kind);
    default:
        return variantOf(reading.table, reading.kind).trace; // in the table
    }
}

BaseShader* MatConverter::nodeToShader(BaseList2D* owner, const ApiNode* source) {
    const ApiNode* node = skipLinks(source);
    const nodes::Node* table = node ? findShaderTable(node->type()) : nullptr;
    if (!table || std::ranges::find(path, node) != path.end()) return nullptr;
    if (node->type() == NodeType::layerGroup && node->getInt(Lumora::Attribute::inputCount) == 0) return nullptr;
    BaseShader* shader = findMade(owner->GetFirstShader(), *node, table->host);
    if (!shader) {
        shader = BaseShader::Alloc(table->host);
        if (!shader) return nullptr;
        insertShader(owner, shader);
        if (!node->name().empty()) shader->SetName(node->name());
        readBoxLayout(*node, *shader);
        markAsSame(const_cast<ApiNode&>(*node), *shader);
    }
    path.push_back(node);
    NodeReading reading{*this, *owner, *table, *shader, *node, 0, findReadingHook(table->host)};
    reading.readRows();
    path.pop_back();
    if (const String trace = logMask & LOG_MAT ? traceOf(reading) : String(); !trace.IsEmpty())
        logPrint("ApiNode:" + String(node->name()) + trace);
    return shader;
}

void MatConverter::nodeToMaterial(BaseMaterial* material, const ApiNode& node) {
    const Int32 type = material->GetType();
    const nodes::Node* table = type == materialType::standardMaterial ? nullptr : nodes::findForBox(type);
    if (!table) return;
    std::vector<BaseShader*> former;
    for (BaseShader* shader = material->GetFirstShader(); shader; shader = shader->GetNext()) former.push_back(shader);
    path.push_back(&node);
    NodeReading{*this, *material, *table, *material, node, 0, findReadingHook(table->host)}.readRows();
    path.pop_back();
    std::vector<BaseList2D*> used;
    collectLinkedNodes(used, material, 0);
    for (BaseShader* shader : former)
        if (std::ranges::find(used, shader) == used.end()) removeShader(shader);
}

BaseMaterial* MatConverter::createMaterialFromNode(ApiNode* source) {
    auto* node = const_cast<ApiNode*>(skipLinks(source));
    const Int32 type = node ? getMaterialClass(node->type()) : 0;
    if (type == 0 || !document || std::ranges::find(path, node) != path.end()) return nullptr;
    logStatus("create C4Dmat from:" + origin + "  " + String::PointerToString(node) + " mat:" + String(node->name()) +
              " tip:" + Lumora::ApiInfo::getNodeTypeName(node->type()));
    logPrint("MAT:" + String(node->name()) + " type:" + numberText(Int32(node->type())));
    const UndoStep step(document);
    BaseMaterial* material = findMade(document->GetFirstMaterial(), *node, type);
    recordChange(material);
    if (!material) {
        material = BaseMaterial::Alloc(type);
        if (!material) return nullptr;
        if (!node->name().empty()) material->SetName(node->name());
        material->GetDataInstance()->SetBool(nodeEntry::previewThreaded, false);
        markAsSame(*node, *material);
        document->InsertMaterial(material, nullptr, node->name().empty()); // the host's name for it, with a number
        document->AddUndo(undo::UNDOTYPE_NEW, material);
        matMngr->addRecentMaterial(material);
        if (type != pluginId::LumoraMixMaterial) // its parts tell of themselves
            SpecialEventAdd(privateMessage::materialAdded, UInt64(reinterpret_cast<std::uintptr_t>(material)));
    }
    nodeToMaterial(material, *node);
    readBoxLayout(*node, *material);
    material->Message(nodeMessage::changed);
    return material;
}

// Objects with decals have copies of their materials.
static Bool isInStack(const ApiNode& node) {
    const Lumora::ApiNodeGraph* graph = node.graphOwner();
    while (graph && graph->pluginDataStr() != kStackedGraphText) graph = graph->graphOwner();
    return graph;
}

// Nameless ones that the module itself sends: of area lights, and the plain grey of objects without a material.
static Bool isStandIn(const ApiNode& node) {
    if (!node.name().empty() || node.type() != NodeType::diffuseMaterial) return false;
    const Lumora::ApiNodeGraph* graph = node.graphOwner();
    if (graph->name() == kLightMaterialGraph) return true;
    if (graph->findFirstOutputNode(Lumora::PinType::material)) return false; // those of documents have their own graph
    for (Int32 i = 0; i < node.pinCount(); ++i)
        if (const ApiNode* input = node.connectedNodeIx(i); input && input->graphOwned()) return false;
    return node.getPinFloat3(Pin::diffuse) == Lumora::Float3{0.8F, 0.8F, 0.8F};
}

void MatConverter::createMaterials(const Lumora::ApiNodeGraph& scene) {
    if (document) origin = document->GetDocumentPath().GetString();
    const UndoStep step(document);
    Lumora::ApiNodeArray all;
    scene.findNodes(NodeType::anyType, all, true);
    Int32 count = 0;
    for (ApiNode* node : all) {
        // Parts of other materials are called by their place.
        if (!getMaterialClass(node->type()) || node->name().starts_with("<mat:") || isInStack(*node) ||
            isStandIn(*node))
            continue;
        logPrint(numberText(count++) + ") name:" + String(node->name()) + " type:" + numberText(Int32(node->type())) +
                 " Ptr:" + String::PointerToString(node));
        createMaterialFromNode(node);
    }
    EventAdd();
}
