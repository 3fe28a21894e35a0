// One shader seen alone: the materials that use it show nothing else, in a kernel without lights.
#include "catalogues/pluginIds.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/engineOwner.h"
#include "core/log.h"
#include "core/messages.h"
#include "materials/matManager.h"
#include "nodeEditor/canvas/nodeGraphArea.h"
#include "settings/settings.h"

// They look different now, though nothing in them was edited.
static void refreshMaterials(const std::vector<BaseList2D*>& owners) {
    for (BaseList2D* owner : owners) {
        if (!owner || !owner->IsInstanceOf(baseType::material)) continue;
        BaseContainer* data = owner->GetDataInstance();
        data->SetInt32(nodeEntry::changeCounter, data->GetInt32(nodeEntry::changeCounter) + 1);
        owner->SetDirty(dirty::dirtyData);
        owner->Message(nodeMessage::changed);
    }
    EventAdd();
}

void NodeGraphArea::enableSolo() {
    constexpr Int32 kTextureChannel = 20;
    const BLPoint point = view.toCanvas(pointerPos);
    GuiBox* box = firstSelectedBox();
    if (!box) box = boxAtPoint(point.x, point.y);
    BaseList2D* node = box && !box->ownsShaders ? box->getObject() : nullptr;
    if (!node) return;
    logMsg(LOG_NODES, "enableSolo");
    // A document that was never rendered has no settings yet. It gets those of a new one, not the live ones.
    if (!liveSettings->getContainer()) liveSettings->readPrmsFrScn(true);
    if (!matMngr->soloMode) {
        kernelBeforeSolo = liveSettings->getOwnKernel();
        channelBeforeSolo = liveSettings->Ic.infoChannelType;
    }
    matMngr->setSoloObject(node);
    std::vector<GuiBox*> fed;
    for (const BoxPin& output : box->outputs)
        if (const GuiBox* sender = getWireSource(*box, output)) collectWireTargets(*sender, fed, true);
    std::vector<BaseList2D*> owners;
    for (const GuiBox* each : fed) owners.push_back(each->getObject());
    refreshMaterials(owners);
    if (node->GetType() == pluginId::LumoraSubMaterial) { // it needs its lights
        if (liveSettings->kernelType != kernelBeforeSolo)
            SpecialEventAdd(privateMessage::kernelChanged, UInt64(kernelBeforeSolo), UInt64(-1));
        return;
    }
    liveSettings->setSavedKernelType(kernelBeforeSolo); // for a document that is saved meanwhile
    SpecialEventAdd(privateMessage::kernelChanged, kernelInfoChannels, kTextureChannel);
}

void NodeGraphArea::disableSolo() {
    if (!matMngr->soloMode) return;
    logMsg(LOG_NODES, "disableSolo");
    matMngr->setSoloObject(nullptr);
    refreshMaterials(getMaterials());
    const auto restoreKernel = [&](Settings& settings) {
        settings.setKernelType(kernelBeforeSolo);
        settings.setSavedKernelType(-1);
        settings.Ic.infoChannelType = channelBeforeSolo;
        settings.writeToDoc(kernelPart);
    };
    if (document == liveSettings->getDoc() && document == GetActiveDocument()) {
        restoreKernel(*liveSettings);
        SpecialEventAdd(privateMessage::kernelChanged, UInt64(kernelBeforeSolo), UInt64(-1));
    } else if (document) { // it was left: a message would reach the settings of the next one
        Settings left;
        left.setDoc(document, true);
        if (const BaseContainer* stored = left.getContainer()) left.readPrmsBC(*stored, kernelPart);
        restoreKernel(left);
        const EngineClaim claim(EngineOwner::liveRender);
        if (!claim) return;
        left.applyKernelParams(); // in case it is still the rendered one
        requestApiUpdate("disableSolo");
    }
}
