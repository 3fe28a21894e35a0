// The live render: its state, and what everybody may ask of it. Its functions stand in live/ unless a line says
// otherwise.
#pragma once

#include "core/flags.h"
#include "lumora.h"

#include <utility>

class EngineClaim;
class Settings;

enum RenderState : Int32 {
    stateNotInit = 1,
    stateReady,
    stateIdle,
    stateExporting,
    stateRendering,
    stateFinished,
    stateClosed,
};

// How far a send has come.
enum ExportStatus : Int32 {
    exportChecking = 1,
    exportChecked,
    exportCopying,
    exportCollecting,
    exportMaterials,
    exportLights,
    exportGeometry,
    exportUpdating,
    exportUpdated,
};

class lumoraLive : public CommandData {
public:
    // ======== State, as the user sees it: exportStatus.cpp
    SharedInt renderState = stateNotInit;
    String stateName; // what the viewer says; kept when the viewer was closed
    SharedInt exportStatus = 0;
    SharedInt exportFlags = 0;             // what the last update changed
    std::atomic<Int64> updateCount = 0;    // checks and updates since the last full send
    std::atomic<UInt64> expectedLevel = 0; // change level that an image must have to be shown
    SharedFlag viewportRendering = false;  // the engine renders into the host's viewport
    SharedFlag holdUpdates = false;
    Int32 getRenderState() const { return renderState; }
    void setRenderState(Int32 state);
    void setExportStatus(Int32 status, Int32 flags, Bool threaded); // status 0 repeats the present one
    void showExportText(const String& text);
    void showStateName();
    void showSending(Bool on); // in the toolbar

    // ======== Engine: engineStart.cpp
    void initLumoraLive();                 // starts the engine when it does not run; see engineStarted
    void logRenderStatistics(Int32 flags); // 1 scene and textures, 2 memory
    Bool showGpuInfo();

    // ======== Render control: renderControl.cpp
    // The caller has claimed the engine. mergeAll: movable objects too. Settings null: the live ones.
    void SendAndStartRender(BaseDocument* document, Bool mergeAll, Settings* settings);
    // For what the user asks of the live render. False: final frames or an export have the engine, and he is told.
    EngineClaim claimForUser();
    void StopRender();
    void PauseRender(Bool pause);
    void StopAndResetRender();
    void endLiveRender(); // it has no window any more
    void clearEngine();   // of all that the live render has there; the caller has claimed it
    void releaseEngine(); // from a pause or a failure
    void ResetAndInit(Bool createDefaults, Bool keepGraph);
    void ResetCaches(Bool keepLights);
    void createLumoraDefaults();

    // ======== The command that opens the viewer, and what other plug-ins ask: module/
    Bool Execute(BaseDocument* document, GeDialog* parent) override;
    Int32 GetState() override;
    Bool RestoreLayout(LayoutRecord* record) override;
    Bool processPrivateMessage(const BaseContainer& message);
    ~lumoraLive() override;
    void closeAll();
};
extern lumoraLive* liveController;

// ======== What those below ask of the viewer and the scene
void setMaterialPreviewMode(Bool on, BaseMaterial* material); // one material on a test object in place of the scene
BaseMaterial* getPreviewMaterial();
std::pair<Int32, Lumora::Pin> getDisplayPass(); // final frames show the beauty
// Of a package, at the time of the object's document; null: it cannot be read.
Lumora::ApiRootNodeGraph* loadIvexGraph(BaseObject* object, const Filename& path);
