// The live render: its state, and what everybody may ask of it. Its functions stand in live/renderControl.cpp unless a
// line says otherwise.
#pragma once

#include "core/flags.h"
#include "lumora.h"

#include <utility>

class EngineClaim;

enum RenderState : Int32 {
    stateNotInit = 1,
    stateReady,
    stateIdle,
    stateExporting,
    stateRendering,
    stateFinished,
    stateClosed,
};

class lumoraLive : public CommandData {
public:
    // ======== What the user sees of it
    SharedInt renderState = stateNotInit;
    String stateName;                      // what the viewer says; kept when the viewer was closed
    std::atomic<UInt64> expectedLevel = 0; // change level that an image must have to be shown
    SharedFlag viewportRendering = false;  // the engine renders into the host's viewport
    SharedFlag holdUpdates = false;
    Int32 getRenderState() const; // ready as soon as the engine runs
    void setRenderState(Int32 state);
    void showStateName();
    void showSending(Bool on); // in the toolbar
    Bool showGpuInfo();

    // ======== Render control
    // For what the user asks of the live render. False: final frames or an export have the engine, and he is told.
    EngineClaim claimForUser();
    void StopRender();
    void PauseRender(Bool pause);
    void StopAndResetRender();
    void endLiveRender(); // it has no window any more
    void clearEngine();   // of all that the live render has there; the caller has claimed it

    // ======== The command that opens the viewer, and what other plug-ins ask: module/
    Bool Execute(BaseDocument* document, GeDialog* parent) override;
    Int32 GetState() override;
    Bool RestoreLayout(LayoutRecord* record) override;
    Bool processPrivateMessage(const BaseContainer& message);
    ~lumoraLive() override;
    void closeAll();
};
extern lumoraLive* liveController;

// ======== What those below ask of the viewer
void setMaterialPreviewMode(Bool on, BaseMaterial* material); // one material on a test object in place of the scene
BaseMaterial* getPreviewMaterial();
std::pair<Int32, Lumora::Pin> getDisplayPass(); // final frames show the beauty
