#include "materials/toEngine/shaderTranslation.h"

#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/flags.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/shaderTree.h"
#include "core/nodes/variant.h"
#include "core/numberText.h"
#include "materials/toEngine/shaderBaking.h"

#include <algorithm>

using Lumora::ApiNode, Lumora::NodeType, Lumora::Pin;

// ---- The node of a shader

Bool ShaderCall::isDisabled() const {
    return getPrmBool(shader, nodeEntry::nodeDisabled, false);
}

ApiNode* ShaderCall::passOn(BaseShader* other, Pin pin) const {
    return convertLumoraNodes(manager, nullptr, pin, other, &record);
}

ApiNode* ShaderCall::takeTexture(Int32 link) const {
    return passOn(asTexture(getShader(shader, link), record), Pin::none);
}

// A node inside a pin remembers its shader, so that the next conversion finds it.
template <class Make>
static ApiNode* keepInside(ApiNode* present, const BaseShader* shader, NodeType type, const Make& make) {
    const auto mark = reinterpret_cast<std::uintptr_t>(shader);
    if (present && !present->graphOwned() && present->type() == type && present->pluginData() == mark) return present;
    ApiNode* node = make();
    if (node) node->setPluginData(mark);
    return node;
}

ApiNode* ShaderCall::makeNode(const nodes::Node& table, Int32 kind) const {
    const NodeType type = nodes::variantOf(table, kind).type;
    if (type == NodeType::anyType) return nullptr;
    if (!owner || table.place == nodes::Place::graph) return manager.getOrCreateNode(record, shader, table.slot, type);

    const Pin place = table.place == nodes::Place::emissionPin ? Pin::emission : pin;
    if (Int32(place) > 0)
        return keepInside(owner->connectedNode(place), shader, type,
                          [&] { return owner->createInternal(place, type); });
    const Int32 index = Int32(place) + 1000;
    if (table.place != nodes::Place::byPin || index < 0 || index > 999) return nullptr;
    return keepInside(owner->connectedNodeIx(index), shader, type,
                      [&] { return owner->createInternalIx(index, type); });
}

ApiNode* ShaderCall::findCloneColors(Int32 slot) const {
    MatRecord* const original = manager.findRecord(record.material);
    if (!original || original == &record) return nullptr;
    const NodeCacheEntry* entry = original->findNode(NodeType::instanceColor, shader, slot);
    return entry ? entry->item->toNode() : nullptr;
}

ApiNode* translateByTable(const ShaderCall& call, const nodes::Node& table, NodeTranslation::RowHook hook) {
    if (call.isDisabled()) {
        if (table.passLink < 0) return nullptr;
        return call.passOn(asTexture(getShader(call.shader, table.passLink), call.record), table.passPin);
    }
    return translateEnabled(call, table, hook);
}

ApiNode* translateEnabled(const ShaderCall& call, const nodes::Node& table, NodeTranslation::RowHook hook) {
    const Int32 kind = getVariant(table, call.shader).value;
    ApiNode* node = call.makeNode(table, kind);
    if (node) NodeTranslation{call.manager, call.record, table, *call.shader, *node, kind, hook}.writeRows();
    return node;
}

// ---- Shaders that stand for another one

static ApiNode* translateReference(const ShaderCall& call) {
    return call.passOn(getShader(call.shader, nodes::bakingTexture::texture), Pin::none);
}

static ApiNode* translateWrapper(const ShaderCall& call) {
    if (call.isDisabled()) return nullptr;
    return call.passOn(getShader(call.shader, nodes::nodeGraphTexture::texture), Pin::none);
}

static constexpr ShaderCase kWrapperCases[] = {
    {pluginId::RefShader, translateReference},
    {pluginId::NodeGraphTexture, translateWrapper},
};

static Bool isTexture(const BaseShader* shader) {
    constexpr UInt32 kOthers = NODECAT_TRANSFORM | NODECAT_PROJECTION | NODECAT_EMISSION | NODECAT_MEDIUM |
                               NODECAT_DISPLACEMENT | NODECAT_ROUNDEDGES | NODECAT_VOLUMERAMP | NODECAT_AOV |
                               NODECAT_RENDERAOV;
    const nodes::Node* table = nodes::findByHost(shader->GetType());
    return !table || !(table->category & kOthers);
}

BaseShader* asTexture(BaseShader* shader, MatRecord& record) {
    BaseShader* target = shader; // that references lead to
    for (Int32 steps = 0; target && target->GetType() == pluginId::RefShader && steps < kDeepestShader; ++steps)
        target = getShader(target, nodes::bakingTexture::texture);
    if (!target || isTexture(target)) return shader;
    record.tellOnce("The shader \"" + target->GetName() + "\" is no texture; this link is left out.");
    return nullptr;
}

// ---- The way in

static const ShaderCase* findCase(Int32 type) {
    const std::span<const ShaderCase> families[] = {kWrapperCases,  imageCases,    tileCases,  instanceColorCases,
                                                    placementCases, gradientCases, stackCases, oslCases,
                                                    specialCases,   hostCases};
    for (const auto& family : families)
        for (const ShaderCase& special : family)
            if (special.type == type) return &special;
    return nullptr;
}

static ApiNode* translate(const ShaderCall& call) {
    const Int32 type = call.shader->GetType();
    const ShaderCase* special = findCase(type);
    if (special && special->translate) return special->translate(call);
    const nodes::Node* table = nodes::findByHost(type);
    if (!table) return bakeUnknownShader(call);
    if (type == pluginId::LumoraSubMaterial || type == pluginId::MaterialLayer) return nullptr; // no textures
    return translateByTable(call, *table, special ? special->row : nullptr);
}

ApiNode* convertLumoraNodes(MatManager& manager, ApiNode* owner, Pin pin, BaseShader* shader, MatRecord* record) {
    if (!shader || !record || moduleClosing) return nullptr;
    if (logMask != 0)
        logMsg(LOG_MAT, "    convertLumoraNodes owner:" + String(owner ? owner->name() : "") +
                            " pinID:" + numberText(Int32(pin)) + " type:" + shader->GetTypeName());
    const auto isDone = [&](const NodeCacheEntry& entry) {
        if (entry.shader != shader || !entry.translated || entry.displaces != record->running.displaces) return false;
        if (shader->GetType() != shaderType::bitmapShader) return true;
        // Colours and cut-outs have images of their own.
        return (entry.item->toNode()->type() == NodeType::alphaImageTexture) == record->running.alphaImages;
    };
    if (!owner) {
        const auto done = std::ranges::find_if(record->nodes, isDone);
        if (done != record->nodes.end()) return done->item->toNode();
    }
    auto& path = record->running.path;
    if (std::ranges::find(path, shader) != path.end()) {
        record->tellOnce("The shader \"" + shader->GetName() + "\" leads back to itself; this link is left out.");
        return nullptr;
    }
    if (std::ssize(path) >= kDeepestShader) {
        record->tellOnce("More than " + numberText(kDeepestShader) +
                         " shaders hang on each other in a row; the rest is left out.");
        return nullptr;
    }
    // What another material owns changes without this one's counts.
    if (getShaderOwner(shader) != record->material) record->trackChecksum = true;
    if (isHostShader(shader->GetType())) record->hostShaderWay = getHostShaderWay();
    path.push_back(shader);
    ApiNode* node = translate({manager, *record, shader, owner, pin});
    path.pop_back();
    NodeCacheEntry* entry = node && !owner ? record->findEntryByItem(node) : nullptr;
    if (entry && entry->shader == shader) entry->translated = true;
    return node;
}
