// Rows of node tables that a shader type sends in its own way.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/engine/enginePin.h"
#include "core/files/texturePath.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderTree.h"
#include "core/nodes/variant.h"
#include "materials/toEngine/imageTextures.h"
#include "materials/toEngine/shaderBaking.h"
#include "materials/toEngine/shaderTranslation.h"

#include <algorithm>
#include <utility>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;
using nodes::Row;

// ---- Media

static Bool sendPhase(const NodeTranslation& t, const Row& row) {
    if (row.pin != nodes::inner(Pin::phase)) return false;
    if (ApiNode* phase = t.node.hasPin(Pin::phase) ? getInnerNode(t.node, Pin::phase, NodeType::phase) : nullptr)
        setPin(*phase, Pin::phaseValue, getPrmFloat(&t.source, row.value, 0));
    return true;
}

// ---- Displacement: previews do without, and a baked texture has the size that the level of detail asks for

Int32 getBakeSize(Int32 powerOfTwo) {
    constexpr Int32 kLargest = 14;
    return 1 << std::clamp(powerOfTwo, 0, kLargest);
}

static Bool mayBeBaked(BaseShader* shader) {
    std::vector<BaseList2D*> linked;
    collectLinkedNodes(linked, shader, 0);
    return std::ranges::any_of(linked, [](const BaseList2D* node) { return isHostShader(node->GetType()); });
}

static Bool sendDisplaced(const NodeTranslation& t, const Row& row) {
    if (row.kind != nodes::Kind::link || t.node.type() != NodeType::textureDisplacement) return false;
    const Int32 former =
        std::exchange(t.record.bakeSize, getBakeSize(getPrmInt(&t.source, nodes::displacement::detail, 0)));
    t.record.running.displaces = mayBeBaked(t.getLinkedShader(row));
    t.writeRow(row);
    t.record.running.displaces = false;
    t.record.bakeSize = former;
    return true;
}

static ApiNode* translateDisplacement(const ShaderCall& call) {
    if (call.manager.isPreviewManager) return nullptr;
    return translateByTable(call, *nodes::findByHost(call.shader->GetType()), sendDisplaced);
}

// ---- Noises

static Bool sendNoiseScale(const NodeTranslation& t, const Row& row) {
    using namespace nodes::hostNoise;
    if (row.value != scale) return row.value == scaleVector;
    if (getPrmLinkOfType(&t.source, transformLink, baseType::shader)) return true;
    constexpr Float kHostToEngine = 1 / 12.8;
    const Vector factors =
        getPrmVector(&t.source, scaleVector, Vector(1)) * (getPrmFloat(&t.source, scale, 0) * kHostToEngine);
    ApiNode* transform = t.node.connectedNode(Pin::transform);
    if (!transform || transform->graphOwned())
        transform = t.node.createInternal(Pin::transform, NodeType::transformValue);
    if (transform) setAttribute(*transform, Attribute::scale, Lumora::Float2{Float32(factors.x), Float32(factors.y)});
    return true;
}

// Too slow for previews, which show their input.
static ApiNode* translateSlow(const ShaderCall& call) {
    const nodes::Node& table = *nodes::findByHost(call.shader->GetType());
    if (!call.manager.isPreviewManager) return translateByTable(call, table, nullptr);
    return call.passOn(asTexture(getShader(call.shader, table.passLink), call.record), table.passPin);
}

// ---- Custom textures and patterns

// A text, or the file name of a volume.
static String getFileText(const NodeTranslation& t) {
    const String text = getPrmString(&t.source, nodes::imageTexture::fileText);
    return text.IsEmpty() ? getPrmFilename(&t.source, nodes::imageTexture::fileText, {}).GetString() : text;
}

// Of the frame that is sent.
static String getFile(const NodeTranslation& t) {
    const Filename name = getFileText(t);
    return getSequenceFileName(t.manager, t.record, &t.source, resolveTexturePath(t.manager.document, name, {}, true));
}

static void sendVolumeFile(const NodeTranslation& t) {
    ApiNode* volume = getInnerNode(t.node, Pin::geometry, NodeType::volume);
    if (volume && setAttribute(*volume, Attribute::fileName, getFile(t), false)) volume->evaluate();
}

static Bool sendCustomTexture(const NodeTranslation& t, const Row& row) {
    if (row.pin == nodes::inner(Pin::geometry)) {
        sendVolumeFile(t);
        return true;
    }
    if (row.pin != nodes::inner(Pin::projection)) return false;
    if (ApiNode* projection = t.node.connectedNode(Pin::projection))
        setPin(*projection, Pin::uvSet, Int32(std::clamp<Float>(getPrmFloat(&t.source, row.value, 1), 1, 3)));
    return true;
}

// Those that work on an input hand it on while they are disabled.
static ApiNode* translateCustomTexture(const ShaderCall& call) {
    const nodes::Node& table = *nodes::findByHost(call.shader->GetType());
    if (call.isDisabled()) {
        constexpr NodeType withInput[] = {NodeType::captureAov, NodeType::mathBinary, NodeType::mathUnary,
                                          NodeType::range, NodeType::randomMap};
        const NodeType type = getVariant(table, call.shader).type;
        if (std::ranges::find(withInput, type) == std::end(withInput)) return nullptr;
    }
    return translateByTable(call, table, sendCustomTexture);
}

// A pattern has its own coordinates until the user links a projection.
static Bool sendPatternProjection(const NodeTranslation& t, const Row& row) {
    if (row.kind != nodes::Kind::projection || t.getLinkedShader(row)) return false;
    if (t.node.connectedNode(Pin::projection)) getInnerNode(t.node, Pin::projection, NodeType::meshUvProjection);
    return true;
}

// The three parameters of a plain value lie behind each other.
static Bool sendNumbers(const NodeTranslation& t, const Row& row) {
    if (row.pin != nodes::Input(Attribute::value)) return false;
    const auto read = [&](Int32 id) { return getPrmFloat(&t.source, id, getPrmInt(&t.source, id, 0)); };
    setAttribute(t.node, Attribute::value, Vector(read(row.value), read(row.value + 1), read(row.value + 2)));
    return true;
}

// ---- Outputs made of render passes

// The topmost layer of a composite is the engine's first, behind its two switches.
static Bool sendOutputInputs(const NodeTranslation& t, const Row& row) {
    constexpr Int32 kMostInputs = 255, kSwitches = 2;
    if (row.kind != nodes::Kind::special) return false;
    if (row.pin == nodes::Input(Attribute::fileName)) {
        if (setImageFile(t.node, getFile(t), getFileText(t))) t.node.evaluate();
        return true;
    }
    const Int32 count = std::clamp(getPrmInt(&t.source, nodes::aovNode::inputCount, 0), 0, kMostInputs);
    const Bool areLayers = t.node.type() == NodeType::compositeAovOutput;
    if (row.value == nodes::aovNode::inputCount) {
        if (setAttribute(t.node, Attribute(row.pin.id), count) && areLayers) t.node.configureEmptyPins();
        return true;
    }
    for (Int32 i = 0; i < count; ++i)
        connectNode(t.node, areLayers ? kSwitches + count - 1 - i : i,
                    convertLumoraNodes(t.manager, nullptr, Pin::none, getShader(&t.source, row.link + i), &t.record));
    return true;
}

// A render AOV has a switch of its own.
static ApiNode* translateRenderAov(const ShaderCall& call) {
    return translateEnabled(call, *nodes::findByHost(call.shader->GetType()), nullptr);
}

static constexpr ShaderCase kCases[] = {
    {.type = pluginId::ScatteringMedium, .row = sendPhase},
    {.type = pluginId::VolumeMedium, .row = sendPhase},
    {pluginId::LumoraDisplacement, translateDisplacement},
    {.type = pluginId::C4DNoiseTexture, .row = sendNoiseScale},
    {pluginId::ChaosTexture, translateSlow},
    {pluginId::BakingTexture, translateSlow},
    {pluginId::CustomTexture, translateCustomTexture},
    {.type = pluginId::CustomPattern, .row = sendPatternProjection},
    {.type = pluginId::CustomValue, .row = sendNumbers},
    {.type = pluginId::AOVNode, .row = sendOutputInputs},
    {pluginId::RenderPassAOV, translateRenderAov},
};
constinit const std::span<const ShaderCase> specialCases = kCases;
