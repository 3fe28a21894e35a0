// Nodes with as many inputs as the user wants: composite textures, displacement mixers, and the layers of materials.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/engine/enginePin.h"
#include "core/nodes/parameter.h"
#include "core/nodes/variant.h"
#include "materials/toEngine/colorNodes.h"
#include "materials/toEngine/shaderTranslation.h"

#include <algorithm>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

// The topmost layer is the engine's first.
static ApiNode* translateComposite(const ShaderCall& call) {
    using namespace nodes::compositeTexture;
    if (call.isDisabled()) return call.takeTexture(firstLayer);
    ApiNode* node = call.manager.getOrCreateNode(call.record, call.shader, 0, NodeType::compositeTexture);
    if (!node) return nullptr;
    const Int32 layers = getPrmInt(call.shader, count, 0);
    if (setAttribute(*node, Attribute::layerInputCount, layers)) node->evaluate();
    const Bool clamped = getPrmBool(call.shader, clamp, false);
    if (node->getBoolIx(0) != clamped) node->setPinValueIx(0, clamped);
    for (Int32 i = 1; i <= layers && i < node->pinCount(); ++i)
        connectNode(*node, i, call.takeTexture(firstLayer + layers - i));
    return node;
}

// Stays in its composite while it is disabled.
static ApiNode* translateLayer(const ShaderCall& call) {
    return translateEnabled(call, *nodes::findByHost(call.shader->GetType()), nullptr);
}

static ApiNode* translateDisplacementMixer(const ShaderCall& call) {
    using namespace nodes::displacementMixer;
    if (call.isDisabled() || call.manager.isPreviewManager) return nullptr;
    ApiNode* node = call.manager.getOrCreateNode(call.record, call.shader, 0, NodeType::displacementMixer);
    if (!node) return nullptr;
    const Int32 layers = std::min<Int32>(getPrmInt(call.shader, count, 0), most);
    if (setAttribute(*node, Attribute::mixedLayerCount, layers)) node->evaluate();
    for (Int32 i = 0; i < layers && 2 * i + 1 < node->pinCount(); ++i) {
        connectNode(*node, 2 * i, call.passOn(getShader(call.shader, firstLink + i), Pin::none));
        const Int32 weight = 2 * i + 1;
        if (BaseShader* shader = asTexture(getShader(call.shader, firstWeightLink + i), call.record)) {
            connectNode(*node, weight, call.passOn(shader, Pin::none));
            continue;
        }
        const ApiNode* former = node->connectedNodeIx(weight);
        if (former && former->graphOwned()) node->createInternalIx(weight, NodeType::floatTexture);
        const auto value = Float32(getPrmFloat(call.shader, firstWeight + i, 0));
        if (node->getPinFloatIx(weight) != value) node->setPinValueIx(weight, value);
    }
    return node;
}

static constexpr ShaderCase kCases[] = {
    {pluginId::CompositeTexture, translateComposite},
    {pluginId::CompositeTextureLayer, translateLayer},
    {pluginId::DisplacementMixer, translateDisplacementMixer},
};
constinit const std::span<const ShaderCase> stackCases = kCases;

// ---- Materials inside materials

static Bool sendLayerGroupRow(const NodeTranslation& t, const nodes::Row& row) {
    using nodes::materialLayer::count;
    const Int32 layers = getPrmInt(&t.source, count, 0);
    if (row.value == count) {
        if (setAttribute(t.node, Attribute::inputCount, layers)) t.node.evaluate();
        return true;
    }
    if (row.pin != nodes::input(0)) return false;
    for (Int32 i = 0; i < layers && i < t.node.pinCount(); ++i)
        connectNode(t.node, i, convertMaterialLayer(t.manager, getShader(&t.source, row.link + i), t.record));
    return true;
}

Bool sendMaterialLayer(const NodeTranslation& t, const nodes::Row& row) {
    if (row.pin != nodes::Input(Pin::materialLayer)) return false;
    if (t.node.hasPin(Pin::materialLayer) && isPartOn(t.table, t.source, row.toggle))
        connectNode(t.node, Pin::materialLayer, convertMaterialLayer(t.manager, t.getLinkedShader(row), t.record));
    return true;
}

static ApiNode* translatePart(MatManager& manager, BaseShader* shader, MatRecord& record,
                              NodeTranslation::RowHook hook) {
    const nodes::Node& table = *nodes::findByHost(shader->GetType());
    const nodes::Variant variant = getVariant(table, shader);
    ApiNode* node = manager.getOrCreateNode(record, shader, 0, variant.type);
    if (node) NodeTranslation{manager, record, table, *shader, *node, variant.value, hook}.writeRows();
    return node;
}

static ApiNode* convertSubMaterial(MatManager& manager, BaseShader* shader, MatRecord& record) {
    return shader && shader->GetType() == pluginId::LumoraSubMaterial
               ? translatePart(manager, shader, record, sendMaterialLayer)
               : nullptr;
}

ApiNode* convertMaterialLayer(MatManager& manager, BaseShader* shader, MatRecord& record) {
    if (!shader || shader->GetType() != pluginId::MaterialLayer || getPrmBool(shader, nodeEntry::nodeDisabled, false))
        return nullptr;
    // Groups may hold groups, but none may hold itself.
    auto& path = record.running.path;
    if (std::ranges::find(path, shader) != path.end()) return nullptr;
    path.push_back(shader);
    ApiNode* node = translatePart(manager, shader, record, sendLayerGroupRow);
    path.pop_back();
    return node;
}

ApiNode* convertMaterialPart(MatManager& manager, BaseShader* shader, MatRecord& record) {
    ApiNode* node = convertSubMaterial(manager, shader, record);
    return node ? node : convertMaterialLayer(manager, shader, record);
}

// ---- Materials made of others. The names of their parts tell the way back which is which.

namespace {

namespace stackParam = nodes::blendMaterial;

void setPartName(ApiNode* node, const char* kind, Int32 number) {
    const std::string name = "<" + std::string(kind) + ":" + std::to_string(number) + ">";
    if (node && node->name() != name) node->setName(name);
}

void setCustomAov(ApiNode& node, const BaseMaterial* material) {
    setPin(node, Pin::customAov, getPrmInt(material, stackParam::customAov, 0));
    setPin(node, Pin::customAovChannel, getPrmInt(material, stackParam::customAovChannel, 0));
}

void setMask(const ShaderCall& call, ApiNode& node, Int32 index, const BaseMaterial* material, Int32 link,
             Bool hasPart) {
    if (BaseShader* shader = asTexture(getShader(material, link), call.record)) {
        if (ApiNode* mask = call.passOn(shader, Pin::none)) connectNode(node, index, mask);
        return;
    }
    setInnerValue(node, index, NodeType::floatTexture, hasPart ? getPrmFloat(material, link + 1, 1) : 0);
}

} // namespace

void convertComposite(MatManager& manager, BaseMaterial* material, MatRecord& record) {
    constexpr Int32 kMostParts = 32, kFirstInput = 3;
    ApiNode& node = *record.apiMat;
    const ShaderCall call{manager, record, nullptr, nullptr, Pin::none};
    const Int32 count = std::clamp(getPrmInt(material, stackParam::count, 1), 0, kMostParts);
    if (setAttribute(node, Attribute::materialSlotCount, count)) node.evaluate();
    for (Int32 i = 0; i < count; ++i) {
        ApiNode* part = convertSubMaterial(manager, getShader(material, stackParam::firstPart + i), record);
        setPartName(part, "mat", i + 1);
        connectNode(node, 2 * i + kFirstInput, part);
        setMask(call, node, 2 * i + kFirstInput + 1, material, stackParam::firstMask + 2 * i, part != nullptr);
    }
    const Bool isDisplaced = getPrmBool(material, stackParam::displacementOn, false);
    connectNode(node, 0, isDisplaced ? call.passOn(getShader(material, stackParam::displacement), Pin::none) : nullptr);
    setCustomAov(node, material);
}

void convertLayered(MatManager& manager, BaseMaterial* material, MatRecord& record) {
    constexpr Int32 kMostParts = 12, kFirstInput = 2;
    ApiNode& node = *record.apiMat;
    const Int32 count = std::clamp(getPrmInt(material, stackParam::count, 1), 0, kMostParts);
    setCustomAov(node, material);
    if (setAttribute(node, Attribute::inputCount, count)) node.evaluate();
    for (Int32 i = 0; i < std::max(count, 1); ++i) {
        ApiNode* part =
            i < count ? convertMaterialPart(manager, getShader(material, stackParam::firstPart + i), record) : nullptr;
        setPartName(part, i == 0 ? "mat" : "layer", i + 1);
        if (!getPrmBool(material, stackParam::firstOn + i, true)) part = nullptr;
        if (i > 0)
            connectNode(node, i + kFirstInput, part);
        else if (part)
            connectNode(node, Pin::material, part);
        else
            getInnerNode(node, Pin::material, NodeType::diffuseMaterial);
    }
}
