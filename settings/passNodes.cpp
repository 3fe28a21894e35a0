// Render passes, AOV outputs and the render layer as nodes of the render target.
#include "catalogues/pluginIds.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/engineOwner.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/nodes/changes.h"
#include "core/nodes/parameter.h"
#include "core/objects/document.h"
#include "core/waiting.h"
#include "materials/matManager.h"
#include "materials/toEngine/shaderBaking.h"
#include "materials/toEngine/shaderTranslation.h"
#include "res/description/VPrenderer.h"
#include "settings/enginePins.h"

#include <algorithm>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

namespace {

Bool connectIfNew(ApiNode& node, Int32 input, ApiNode* source) {
    if (node.connectedNodeIx(input) == source) return false;
    node.connectToIx(input, source);
    return true;
}

Bool destroyNode(ApiNode* node) {
    if (node) node->destroy();
    return node != nullptr;
}

Bool isNoise(const RenderPassEntry& entry) {
    return entry.legacyPin == Pin::passNoise;
}

// The node on a pin of the render target, in the root graph; an internal one gives way to it.
ApiNode* ownNodeOn(ApiNode& target, Pin pin, NodeType type, Bool& changed) {
    ApiNode* node = target.inputNode(pin);
    if (node && !node->graphOwned()) {
        node->destroy();
        node = nullptr;
        changed = true;
    }
    if (!node || node->type() != type) {
        node = ApiNode::create(type, Lumora::ApiProjectManager::rootNodeGraph(), true);
        changed = true;
    }
    if (node && target.inputNode(pin) != node) target.connectTo(pin, node);
    return node;
}

// The passes that a light mixer needs, in the order of their switches.
constexpr std::pair<Pin, Int32> kMixerPasses[] = {
    {Pin::ambientLightOn, Lumora::renderPass::ambientLight}, {Pin::sunLightOn, Lumora::renderPass::sunLight},
    {Pin::light1On, Lumora::renderPass::lightPass1},         {Pin::light2On, Lumora::renderPass::lightPass1 + 1},
    {Pin::light3On, Lumora::renderPass::lightPass1 + 2},     {Pin::light4On, Lumora::renderPass::lightPass1 + 3},
    {Pin::light5On, Lumora::renderPass::lightPass1 + 4},     {Pin::light6On, Lumora::renderPass::lightPass1 + 5},
    {Pin::light7On, Lumora::renderPass::lightPass1 + 6},     {Pin::light8On, Lumora::renderPass::lightPass1 + 7},
};

std::vector<Int32> passesUsedBy(ApiNode& outputs) {
    std::vector<Int32> ids;
    Lumora::ApiItemArray items;
    outputs.collectItemTree(items);
    for (Lumora::ApiItem* item : items) {
        const ApiNode* node = item->toNode();
        if (!node) continue;
        if (node->type() == NodeType::renderAovOutput) ids.push_back(node->getPinInt(Pin::input));
        if (node->type() == NodeType::lightMixer)
            for (const auto& [pin, id] : kMixerPasses)
                if (node->getPinBool(pin)) ids.push_back(id);
    }
    return ids;
}

// What an output shows of the document: the meaning of its colours, and the frame of a sequence.
UInt64 sumDocument(const BaseDocument* document, const MatRecord& record) {
    ChangeSum sum;
    sum.add(getDocLinearWorkflow(document));
    if (document && record.flags & MatRecord::maybeAnimated) sum.add(document->GetTime().GetFrame(document->GetFps()));
    return sum;
}

} // namespace

RenderPassEntry* Settings::findPass(Int32 renderPassId) {
    const auto found = std::ranges::find(passes, renderPassId, &RenderPassEntry::renderPassId);
    return found == passes.end() ? nullptr : &*found;
}

// ---- AOV outputs

void Settings::applyRenderAovs() {
    if (!doc || !getRenderTarget()) return;
    if (matMngr->document != doc) matMngr->setDocument(doc);
    BaseVideoPost* const post = findRenderVideoPost(doc); // without one there are no outputs
    const Int32 count = std::clamp(getPrmInt(post, videoPostParam::aovInputCount, 0), 0, Int32(aovInputRecords.size()));
    if (count == 0 && aovGroupCount == 0) return;

    Bool changed = false;
    ApiNode* outputs = ownNodeOn(*getRenderTarget(), Pin::aovOutputGroup, NodeType::aovOutputGroup, changed);
    if (!outputs) return;
    setAttribute(*outputs, Attribute::dynamicInputCount, count);
    for (Int32 i = 0; i < std::max(count, aovGroupCount); ++i)
        changed |= applyAovInput(*outputs, i, i < count ? post : nullptr);
    if (!forcePasses(*outputs, count, changed)) return;
    applyRenderPasses(false);
    ApiUpdate("aov", true);
}

Bool Settings::applyAovInput(ApiNode& outputs, Int32 index, BaseVideoPost* post) {
    auto* shader =
        static_cast<BaseShader*>(getPrmLinkOfType(post, videoPostParam::firstAovInput + index, baseType::shader));
    MatRecord& record = aovInputRecords[index];
    const Int64 changes = shader ? Int64(sumChanges(shader)) : -1;
    if (record.dirtySum == changes && (!shader || record.linkedSum == sumDocument(doc, record))) return false;
    record.resetUsed();
    record.flags = 0;
    MatManager manager; // the materials' own learns later what has changed in the document
    manager.setDocument(doc);
    connectIfNew(outputs, index, shader ? convertLumoraNodes(manager, nullptr, Pin::none, shader, &record) : nullptr);
    record.dirtySum = changes;
    record.linkedSum = sumDocument(doc, record);
    record.purgeUnused();
    return true;
}

// Outputs ask for passes that the user has not switched on. False: the same as before.
Bool Settings::forcePasses(ApiNode& outputs, Int32 inputCount, Bool changed) {
    const std::vector<Int32> ids = passesUsedBy(outputs);
    if (inputCount == aovGroupCount && Int32(ids.size()) == aovIdCount && !changed) return false;
    aovGroupCount = inputCount;
    aovIdCount = Int32(ids.size());
    aovForced = false;
    for (RenderPassEntry& entry : passes) {
        entry.forced = std::ranges::find(ids, entry.renderPassId) != ids.end();
        aovForced |= entry.forced;
    }
    return true;
}

// ---- Passes and the render layer

void Settings::followVideoPost() {
    const BaseVideoPost* post = findRenderVideoPost(doc);
    const auto isCurrent = [&](const MatRecord& record) {
        return record.dirtySum == -1 || record.linkedSum == sumDocument(doc, record);
    };
    const Bool areCurrent = !post || (std::ranges::all_of(aovInputRecords, isCurrent) &&
                                      std::ranges::all_of(passes, [&](const RenderPassEntry& entry) {
                                          return !isPassWanted(entry) || isCurrent(entry.converter);
                                      }));
    if (areCurrent && countChanges(post) == videoPostChanges) return;
    readPasses();
    updateNoiseNeed();
    applyRenderAovs();
    applyRenderPasses(true);
}

void Settings::applyRenderPasses(Bool requestUpdate) {
    aovInputCount = 0;
    ApiNode* target = getRenderTarget();
    if (!target) return;
    videoPostChanges = countChanges(findRenderVideoPost(doc));
    const Bool passesOn = pass.enabled || aovForced;
    countPasses();

    Bool changed = false, shownSwitchedOn = false;
    const Bool needed = passesOn ? pass.aovCount > 0 || getEngineOwner() == EngineOwner::finalFrames : noisePassNeeded;
    if (ApiNode* node = needed ? ownNodeOn(*target, Pin::renderPasses, NodeType::renderPasses, changed) : nullptr) {
        if (!passesOn)
            for (const RenderPassEntry& entry : passes)
                if (!isNoise(entry) && node->hasPin(entry.legacyPin)) setPin(*node, entry.legacyPin, false);
        changed |= pushRows(setting::passOptions, *this, *node);
        changed |= applyPassInputs(*node);
        // One that is rendered anyway needs no switch of its own, which would begin the render anew.
        const auto [shownPass, shownPin] = getDisplayPass();
        const RenderPassEntry* shown = findPass(shownPass);
        shownSwitchedOn = shown && !isPassWanted(*shown) && node->hasPin(shownPin) && setPin(*node, shownPin, true);
    } else {
        changed |= destroyNode(target->inputNode(Pin::renderPasses));
    }
    changed |= applyRenderLayer(passesOn && pass.renderLayer);

    if (!requestUpdate || !(changed || shownSwitchedOn)) return;
    if (passesOn) {
        Int32 shownPass = getDisplayPass().first;
        Lumora::ApiRenderEngine::setAsyncTonemapRenderPasses({&shownPass, 1});
    }
    requestApiUpdate("RPass");
}

void Settings::countPasses() {
    Bool noiseEnabled = false;
    pass.aovCount = 0;
    for (const RenderPassEntry& entry : passes) {
        pass.aovCount += entry.enabled || entry.forced;
        noiseEnabled |= entry.enabled && isNoise(entry);
    }
    pass.aovCount += noisePassNeeded && !noiseEnabled;
}

Bool Settings::applyRenderLayer(Bool on) {
    ApiNode* target = getRenderTarget();
    ApiNode* layer = target->inputNode(Pin::renderLayer);
    if (!on) return destroyNode(layer);
    const Bool isNew = !layer;
    if (isNew) layer = target->createInternal(Pin::renderLayer, NodeType::renderLayer);
    return layer && (pushRows(setting::passOptions, *this, *layer) || isNew);
}

Bool Settings::isPassWanted(const RenderPassEntry& entry) const {
    return entry.aovNodeType != NodeType::anyType &&
           (entry.forced || (pass.enabled && entry.enabled) || (noisePassNeeded && isNoise(entry)));
}

// One AOV node for each pass that is wanted, in the order of the table.
Bool Settings::applyPassInputs(ApiNode& node) {
    const auto wanted = Int32(std::ranges::count_if(passes, [&](const auto& entry) { return isPassWanted(entry); }));
    Bool changed = setAttribute(node, Attribute::dynamicInputCount, wanted);
    const Int32 first = node.staticPinCount();
    for (RenderPassEntry& entry : passes) {
        entry.converter.resetUsed();
        if (isPassWanted(entry)) changed |= applyPassInput(node, first + aovInputCount++, entry);
        entry.converter.purgeUnused();
    }
    return changed;
}

Bool Settings::applyPassInput(ApiNode& node, Int32 input, RenderPassEntry& entry) {
    MatRecord& record = entry.converter;
    if (entry.shader) {
        record.flags = 0;
        const Bool isNew =
            connectIfNew(node, input, convertLumoraNodes(*matMngr, nullptr, Pin::none, entry.shader, &record));
        const auto before = std::pair(record.dirtySum, record.linkedSum);
        record.dirtySum = Int64(sumChanges(entry.shader));
        record.linkedSum = sumDocument(doc, record);
        return isNew || before != std::pair(record.dirtySum, record.linkedSum);
    }
    record.dirtySum = -1;
    if (!entry.forced && !isNoise(entry)) return connectIfNew(node, input, nullptr);
    ApiNode* present = node.connectedNodeIx(input);
    const Bool isNew = !present || present->graphOwned() || present->type() != entry.aovNodeType;
    if (isNew) present = node.createInternalIx(input, entry.aovNodeType);
    return (present && present->hasPin(Pin::subIndex) && setPin(*present, Pin::subIndex, entry.subIndex)) || isNew;
}

// ---- For single passes of a final frame

void Settings::setAllPassPins(Bool value) {
    ApiNode* target = getRenderTarget();
    ApiNode* node = target ? target->inputNode(Pin::renderPasses) : nullptr;
    for (const RenderPassEntry& entry : passes)
        if (node && node->hasPin(entry.legacyPin)) setPin(*node, entry.legacyPin, value);
}

void Settings::applyRenderLayerMask(Bool on, Int32 layerId, Bool invert) {
    constexpr Float64 kLongest = 10000; // milliseconds
    using Lumora::ApiRenderEngine;
    ApiNode* target = getRenderTarget();
    if (!target) return;
    ApiNode* node = target->inputNode(Pin::renderPasses);
    if (!node) node = target->createInternal(Pin::renderPasses, NodeType::layerMaskPasses);
    if (!node) return;
    ApiNode* layer = target->inputNode(Pin::renderLayer);
    if (on) {
        if (!layer) layer = target->createInternal(Pin::renderLayer, NodeType::renderLayer);
        if (!layer) return;
        layer->setPinValue(Pin::enabled, true);
        layer->setPinValue(Pin::invert, invert);
        layer->setPinValue(Pin::renderLayerId, layerId);
        node->setPinValue(Pin::passRenderLayerMask, true);
    } else if (layer) {
        target->connectTo(Pin::renderLayer, nullptr);
    }
    if (apiUpdateRunning) return;
    ApiUpdate("RLayer");
    const UInt64 level = ApiRenderEngine::getCurrentChangeLevel();
    if (!waitUntil([&] { return ApiRenderEngine::getRenderImageChangeLevel() >= level; }, kLongest))
        logPrint("The render layer mask did not arrive in time\n");
}
