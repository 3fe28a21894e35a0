// The render target's kernel: the node that decides how the engine renders.
#include "core/dialogs.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/numberText.h"
#include "core/pluginPrefs.h"
#include "core/updates.h"
#include "settings/colorManagement.h"
#include "settings/enginePins.h"

using Lumora::ApiNode, Lumora::ApiRenderEngine, Lumora::NodeType, Lumora::Pin;

struct Kernel {
    NodeType type;
    const setting::Rows<Settings>& rows;
    const char* name;       // in the log
    const char* checkTrace; // none: no line
    const char* pushTrace;
    Bool inGraph; // a node of the root graph, where the others belong to the render target's pin
    setting::Field (*alphaChannel)(Settings&);
    setting::Field (*adaptiveSampling)(Settings&); // none: the kernel has none
};

namespace {

// In the order of KernelType.
const Kernel kKernels[] = {
    {NodeType::infoChannelKernel, setting::infoChannels, "InfoChannelKernel", nullptr, "applyICParams:", false,
     setting::field<&InfoChannelSettings::alphaChannel>, nullptr},
    {NodeType::directLightingKernel, setting::directLight, "DirectLighting Kernel", nullptr, "applyDLParams:", true,
     setting::field<&DirectLightSettings::alphaChannel>, setting::field<&DirectLightSettings::adaptiveSampling>},
    {NodeType::pathTracingKernel, setting::pathTracing, "PathTracing", "checkPathTracing()", "applyPTParams:", false,
     setting::field<&PathTracingSettings::alphaChannel>, setting::field<&PathTracingSettings::adaptiveSampling>},
    {NodeType::pmcKernel, setting::pmc, "PMCKernel", "checkPmcKernel()", "applyPmcParams:", false,
     setting::field<&PmcSettings::alphaChannel>, nullptr},
    {NodeType::photonTracingKernel, setting::photonTracing, "PhotonTracing", "checkPhotonKernel()",
     "applyPhotonParams:", false, setting::field<&PhotonSettings::alphaChannel>,
     setting::field<&PhotonSettings::adaptiveSampling>},
};

const Kernel* kernelOf(Int32 type) {
    return type >= 0 && type < Int32(std::size(kKernels)) ? &kKernels[type] : nullptr;
}

Bool isOn(const setting::Field& field) {
    return *std::get<Bool*>(field);
}

UInt64 toBytes(Float amount, Float unit) {
    return amount > 0 ? UInt64(std::min(amount * unit, 1e18)) : 0;
}

} // namespace

ApiNode* Settings::getRenderTarget() const {
    const Lumora::ApiNodeGraph* root = Lumora::ApiProjectManager::rootNodeGraph();
    // Final frames have settings and a document of their own.
    const BaseDocument* rendered = getEngineOwner() == EngineOwner::finalFrames
                                       ? static_cast<const BaseDocument*>(engineContent->document)
                                       : getRenderedDocument();
    const Bool isElsewhere = doc && rendered && rendered != doc;
    return root && !isElsewhere ? root->findFirstNode(NodeType::renderTarget) : nullptr;
}

void Settings::applyAll(const PluginPrefs& prefs) {
    readPrmsFrScn(true);
    setKernelType(kernelType);
    checkKernel();
    applyOutOfCore(prefs);
    applyNodes();
}

void Settings::applyNodes() {
    applyKernelParams();
    applyRenderAovs();
    applyRenderPasses(false);
    ApplyCImager();
    applyPostProcessing();
}

void Settings::followContainer() {
    readPrmsFrScn(true);
    fillDialog(settingsDlg.get());
    SpecialEventAdd(privateMessage::refreshToolbars);
    const EngineClaim claim(EngineOwner::liveRender);
    if (!claim || !getRenderTarget()) return; // the next start takes them
    liveColors->updateOcioView();
    checkKernel();
    applyNodes();
    updateCamera(*this, false);       // it may bring an imager of its own
    RequestUpdate(updateOfMaterials); // shaders may be baked in another way
    requestApiUpdate("Settings");
}

void Settings::checkKernel() {
    if (!getRenderTarget()) return;
    if (const Kernel* kernel = kernelOf(kernelType)) checkKernelNode(*kernel);
    checkCameraImager();
    applyRenderPasses(false);
}

ApiNode* Settings::checkKernelNode(const Kernel& kernel) {
    if (kernel.checkTrace) logMsg(LOG_RENDER, kernel.checkTrace);
    ApiNode* target = getRenderTarget();
    if (!target) {
        if (kernel.inGraph) logMsg(LOG_RENDER, "********* DL RenderTarget is NULL **********");
        return nullptr;
    }
    Lumora::ApiNodeGraph* root = Lumora::ApiProjectManager::rootNodeGraph();
    ApiNode* const present = target->inputNode(Pin::kernel);
    ApiNode* node = present && present->type() == kernel.type ? present : root->findFirstNode(kernel.type);
    logMsg(LOG_RENDER, String(node ? "use active " : "create ") + kernel.name);
    if (!node)
        node = kernel.inGraph ? ApiNode::create(kernel.type, root, true)
                              : target->createInternal(Pin::kernel, kernel.type);
    if (node && node != target->inputNode(Pin::kernel)) target->connectTo(Pin::kernel, node);
    return node;
}

Bool Settings::applyKernelParams() {
    const Kernel* kernel = kernelOf(kernelType);
    if (!docLive || !kernel || !getRenderTarget()) return false;
    ApiNode* node = checkKernelNode(*kernel);
    logMsg(LOG_RENDER, kernel->pushTrace + String::PointerToString(node));
    if (!node) return false;

    const Bool nestedBefore = node->getPinBool(Pin::nestedDielectrics);
    const Bool changed = pushRows(kernel->rows, *this, *node);
    if (kernelType == kernelPmc && nestedBefore != Pmc.nestedDielectrics)
        logPrint("PmcNestDielec:" + numberText(Pmc.nestedDielectrics));
    Ci.kernelAlphaChannel = isOn(kernel->alphaChannel(*this));
    updateNoiseNeed();
    return changed;
}

// Adaptive sampling works on the noise pass.
void Settings::updateNoiseNeed() {
    const Kernel* kernel = kernelOf(kernelType);
    if (!kernel || !kernel->adaptiveSampling) return;
    const RenderPassEntry* noise = findPass(Lumora::renderPass::noise);
    const Bool wanted = isOn(kernel->adaptiveSampling(*this)) || (pass.enabled && noise && noise->enabled);
    noisePassNeeded = wanted && getEngineOwner() != EngineOwner::finalFrames;
}

void Settings::applyOutOfCore(const PluginPrefs& prefs) {
    constexpr Float kMegabyte = 1048576.0, kGigabyte = kMegabyte * 1024.0;
    if (prefs.outOfCore) {
        ApiRenderEngine::enableOutOfCore(toBytes(prefs.ramLimitGb, kGigabyte));
        ApiRenderEngine::setGpuHeadroom(toBytes(prefs.gpuHeadroomMb, kMegabyte));
    } else {
        ApiRenderEngine::disableOutOfCore();
    }
    ApiRenderEngine::saveRenderDeviceConfig();
}

void Settings::applySubSampleMode() {
    constexpr Int32 kQuick = 2; // while the scene is slow to follow
    const Int32 wanted =
        getEngineOwner() == EngineOwner::finalFrames ? 1 : std::max(subSampleMode, inDragEnabled ? 1 : kQuick);
    if (ApiRenderEngine::getSubSampleMode() != wanted) ApiRenderEngine::setSubSampleMode(wanted);
}
