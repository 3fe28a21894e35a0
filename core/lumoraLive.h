// The module's one central object: render state, what threads and windows exchange, and the tables made at the start.
// Units that need a few flags take them from core/flags.h instead.
#pragma once

#include "core/elapsedTimer.h"
#include "core/engineLock.h"
#include "core/flags.h"
#include "core/nodes/linkTo.h"
#include "lumora.h"

#include <array>
#include <memory>
#include <mutex>
#include <optional>
#include <utility>
#include <vector>

class ColorInputDialog;
class cAnimManager;
class DeviceManager;
class EngineClaim;
class EnvironmentLinker;
class ImageObject;
class MeshCollector;
class MotionProcessor;
class Settings;
struct AovInfo;
struct CameraState;
struct NodeCatalogEntry;
struct ObjectSettings;
struct PvAnalysis;
struct RegionRecord;
struct SceneChangeState;
struct SharedIcons;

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

// A render machine in the network.
struct NetDaemon {
    UInt32 address = 0; // IPv4, first number in the highest byte
    String name;
    Int32 state = 0; // Lumora::slaveState
};

// What is copied of the engine's image: from the first pixel up to the last, which is left out.
struct ImagePart {
    Int32 fromX = 0, fromY = 0, toX = INT32_MAX, toY = INT32_MAX;
    Int32 borderRows = 0; // above and below, darker than the rest
    Float64 borderLight = 1;
};

// Something under the mouse.
struct PickedItem {
    String name;
    String label; // "[Geo]", "[Hair]", "[Volume]" or "[Light]"
    BaseMaterial* material = nullptr;
    Lumora::ApiRenderEngine::PickIntersection hit;
};

// Gets each new image (message 1) or the render state (message 2).
using ExternalCallback = void (*)(Int32 message, BaseContainer* data);

class lumoraLive : public CommandData {
public:
    // ======== Render and export state
    SharedInt renderState = stateNotInit;
    String stateName; // what the viewer says; kept when the viewer was closed
    SharedInt exportStatus = 0;
    SharedInt exportFlags = 0;             // what the last update changed
    std::atomic<Int64> updateCount = 0;    // checks and updates since the last full send
    std::atomic<UInt64> expectedLevel = 0; // change level that an image must have to be shown

    // ======== Engine, send and picture viewer
    SharedFlag engineStarted = false;
    SharedFlag activityEnded = false; // the host's end of activity was handled
    SharedFlag programEnding = false; // windows skip their closing work
    SharedFlag noGui = false;
    SharedFlag viewportRendering = false; // the engine renders into the host's viewport
    SharedFlag apiUpdateRunning = false;
    SharedFlag holdUpdates = false;
    Float64 checkOthersMs = 0; // the last check of lights, environments and images

    // ======== Documents
    SharedLinkTo<BaseDocument> activeDoc; // that is rendered; final frames set it on their thread

    // ======== Engine nodes
    SharedPointer<Lumora::ApiNode> renderTarget = nullptr; // final frames make their own on their thread
    Lumora::ApiItemArray rootItems;                        // what the project's root graph owned at the last look
    Lumora::ApiRootNodeGraph* graphCache = nullptr;        // copies of nodes, named after their files
    std::vector<Lumora::ApiRootNodeGraph*> ivexRootGraphs; // one for each imported package
    std::recursive_mutex packageLock; // held while they are read: others move them in time, or drop them

    // ======== What the live render was asked for while the engine was lent; its next start takes it
    struct {
        std::optional<std::pair<Int32, Int32>> size;
        std::optional<std::pair<Int32, Lumora::Pin>> pass;
    } noted;

    // ======== Resolution and regions
    Int32 width = 400, height = 300;         // of the live image
    std::atomic<Lumora::Int2> finalSize{};   // of the picture viewer's, while it renders
    Int32 viewerWidth = 0, viewerHeight = 0; // as the viewer reported it
    Float64 resolutionScale = 1.0;
    Bool fullScreen = false;
    Bool renderRegionOn = false, filmRegionOn = false;
    struct {
        Float64 left = 0, top = 0, right = 0, bottom = 0;
    } regionBorders; // fractions of the image
    std::vector<RegionRecord> regionList;
    Int32 frameBarsHeight = 0; // rows of the viewer's image above and below the film frame, together

    // ======== Images and previews
    const std::unique_ptr<ImageObject> backgroundImage, foregroundImage;
    std::atomic<ExternalCallback> imageCallback = nullptr; // of another plug-in, which then shows the images
    Int32 displayPassId = 0;                               // that the viewer shows
    Lumora::Pin displayPassPin = Lumora::Pin::none;
    Bool showAlphaChannel = false;
    std::atomic<Float64> previewHoldUntil = 0;    // host clock
    Lumora::ApiNodeGraph* previewGraph = nullptr; // of the material-preview mode
    Bool materialPreviewMode = false;

    // ======== Edits of materials
    SharedFlag acceptChangeMessages = true; // materials react to edits
    BaseList2D* pendingMaterial = nullptr;  // dragged out of the node editor

    // ======== Locks, log and statistics
    EngineLock engineLock;
    ElapsedTimer updateTimer;
    std::unique_ptr<BaseFile> logFile;
    Filename logPath; // empty: no file
    std::unique_ptr<DeviceManager> deviceManager;

    // ======== Network rendering
    SharedFlag netRenderEnabled = false, netBindAll = false, netStealSlaves = false; // of the picture viewer
    std::mutex netLock;                                                              // guards the two below
    std::vector<NetDaemon> netDaemons;
    Lumora::NetRenderStatus netStatus;

    // ======== Colour management
    Lumora::ApiOcioConfig* ocioConfig = nullptr;
    Lumora::ApiOutputColorSpaceInfo* ocioOutputSpace = nullptr; // of the viewer; null: plain sRGB
    Int32 intermediateSpace = 0;
    String intermediateSpaceName;
    Bool ocioLoaded = false;
    std::vector<String> ocioViews, ocioLooks;

    // ======== Export asked for on the command line
    SharedFlag ivexExportPending = false;
    String ivexExportPath;
    Int32 ivexExportStart = -1, ivexExportEnd = -1;

    // ======== Picture viewer
    SharedFlag pvAnalyse = false;       // the analysis tells which objects move
    SharedFlag pvCollectUnused = false; // materials without use are left out
    Int32 pvMotionBlurMode = 2;
    std::atomic<VideoPostStruct*> vpCallRecord = nullptr;
    std::unique_ptr<PvAnalysis> pvAnalysis;

    // ======== Scene transfer
    std::vector<ObjectSettings> lights; // as of the last look
    std::unique_ptr<SceneChangeState> sceneChanges;
    std::unique_ptr<CameraState> camera;
    std::unique_ptr<MotionProcessor> motionProcessor;
    std::unique_ptr<EnvironmentLinker> envLinker, envLinker2;
    std::unique_ptr<MeshCollector> meshCollector;
    Bool cameraMotionBlur = false, objectMotionBlur = false;
    Float64 shutter = 0;        // seconds
    Float64 shutterOffset = 0;  // frames
    Int32 shutterAlignment = 1; // 2 centred, 3 forward, else backward
    Filename lastLutFile, lastCustomLut;

    // ======== Tables and resources, made at the start
    std::vector<NodeCatalogEntry> nodeCatalog;
    std::unique_ptr<SharedIcons> icons;
    String oslFolder; // that the scripts are relative to
    std::vector<String> oslScripts, oslScriptCategories;
    String oslGradientCode, oslNoiseCode;
    String customLutFolder;
    std::vector<String> customLuts;

    // ======== Controls
    std::unique_ptr<cAnimManager> animManager;
    std::shared_ptr<ColorInputDialog> colorChooserDialog;

    lumoraLive();
    ~lumoraLive() override;

    // ======== Life and command: module/controller.cpp, windows.cpp, shutdown.cpp, broadcast.cpp
    void init();
    void closeAll();
    Bool Execute(BaseDocument* document, GeDialog* parent) override; // opens the live viewer
    Int32 GetState() override;
    Bool RestoreLayout(LayoutRecord* record) override;
    Bool processPrivateMessage(const BaseContainer& message); // from other plug-ins
    Int32 logDevices();

    // ======== Engine: live/engineStart.cpp
    void initLumoraLive();                 // starts the engine when it does not run; see engineStarted
    void logRenderStatistics(Int32 flags); // 1 scene and textures, 2 memory
    Bool showGpuInfo();
    void bindNetSlaves();

    // ======== State as the user sees it: viewer/exportStatus.cpp
    Int32 getRenderState() const { return renderState; }
    void setExportStatus(Int32 status, Int32 flags, Bool threaded); // status 0 repeats the present one
    void showExportText(const String& text);
    void showStateName();

    // ======== Documents: live/documentSwitch.cpp
    // That the live render shows, or will show with its next start. What changes the picture, picks in it or sizes it
    // means this one; what answers the user's selection means the active one.
    BaseDocument* getRenderedDocument() const;
    Bool showsActiveDocument() const;

    // ======== Render control: live/renderControl.cpp
    void setRenderState(Int32 state);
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
    void showSending(Bool on); // in the toolbar

    // ======== Resolution and regions: live/resolution.cpp
    Lumora::Int2 getImageSize() const;             // of what the engine renders
    void setResolution(Int32 width, Int32 height); // while the engine is lent: of the next start
    void followSize();                             // of the viewer, or of the document when it is locked
    void setResFromRndSettings(BaseDocument* document);
    Bool setRRegionFromRndSettings(const BaseContainer* videoPost);
    // True: a region changed. While the engine is lent they wait for the next start.
    Bool processRegions(Float64 pixelRatio = 1.0);
    Bool applyRegions(Float64 pixelRatio); // the caller has claimed the engine

    // ======== Colour management: live/colorManagement.cpp
    void loadOcioConfig();
    Bool updateOcioView();
    String showColorSpaceMenu(String& label); // empty, and the label unchanged, when nothing is chosen
    Lumora::ApiOutputColorSpaceInfo* createOcioColorSpace(const String& name, Bool forceToneMapping,
                                                          const String& look); // the caller destroys it

    // ======== The engine's picture: viewer/images/imageTransfer.cpp
    // Gives the bitmap the size of the image. False: there is none now.
    Bool copyRenderToBitmap(BaseBitmap* target, const ImagePart& part = {});
    Bool copyRenderToViewport(BaseBitmap* target);
    Bool sendImageToCallback();
    void setDisplayPass(Int32 passId, Lumora::Pin pin);   // while the engine is lent: of the next start
    std::pair<Int32, Lumora::Pin> getDisplayPass() const; // final frames show the beauty
    void applyDisplayPass();
    Int32 getPremultipliedAlphaType();

    // ======== Picking, at image coordinates: viewer/picking.cpp
    Int32 pickItems(std::vector<PickedItem>& items, Int32 filter, Bool firstOnly, Float64 x, Float64 y);
    // 0 nothing, 1 a mesh with a known host object, 2 one without, else the type of the node.
    Int32 getPickIntersection(Lumora::ApiRenderEngine::PickIntersection& hit, Float64 x, Float64 y);
    BaseMaterial* pickMaterial(Int32 filter, Float64 x, Float64 y);
    BaseObject* pickObject(Bool select, Vector& position, Float64 x, Float64 y, Float64 viewX, Float64 viewY);
    void assignMaterialAtPoint(BaseMaterial* material, Float64 x, Float64 y, Float64 viewX, Float64 viewY);
    Bool pickFocus(Float64 x, Float64 y);

    // ======== The viewer shows one material on a test object: viewer/previewMode.cpp
    void setMaterialPreviewMode(Bool on, BaseMaterial* material);
    BaseMaterial* getPreviewMaterial();
    Lumora::ApiNode* getPreviewRenderTarget();
    Lumora::ApiNodeGraph* findPreviewGraph();

    // ======== Windows: module/windows.cpp
    Bool InitFromRestoreLayout();
    Bool openRenderDialog();
    Bool openToolbarDialog();
    void closeRenderDialog();
    void closeLumoraDialog(); // the toolbar

    // ======== Picture viewer: begin, each frame, more samples, end: render/pictureViewer.cpp
    // Waits for a send of the live render, unless the thread is broken off. False: there is no engine for it.
    Bool initVpRender(BaseDocument* document, const BaseContainer* videoPost, Int32 width, Int32 height, Int32 mode,
                      BaseThread* thread = nullptr);
    Bool startVpRender(BaseDocument* document, const BaseContainer* videoPost, VideoPostStruct* call,
                       Settings& settings, Int32 mode, Float64 frame, Float64 motionFactor, Bool skipEngineUpdate);
    Bool stepVpSamples(const BaseContainer* videoPost, Settings& settings, Bool reset);
    void VpRenderFinished();

    // ======== Scene transfer: scene/sceneSend.cpp, materialSend.cpp
    void sendSceneToLumoraRender(Bool mergeAll, Settings& settings);
    void exportObjectToSingleMesh(Bool mergeAll);
    void createMaterials();
    void sampleMotion(); // of the whole scene, while the shutter is open

    // ======== What follows edits: scene/liveUpdates.cpp, camera.cpp
    Bool checkMaterialUpdates();
    Int32 checkOtherUpdates(BaseDocument* document); // lights, environments and images; what changed
    void showSceneInfo();
    void updateCamera(Settings* settings, Bool full);
    Bool checkCameraUpdates() const;                 // the engine has another camera
    void readMotionBlurSettings(BaseObject* camera); // null: the render camera
    void refreshViewportRender();

    // ======== Engine graphs read from files: scene/graphCache.cpp
    Lumora::ApiRootNodeGraph* loadIvexGraph(BaseObject* object, const Filename& path);
    void cacheNodeGraph(Lumora::ApiItem* item, const Filename& file, Bool skip);
    Lumora::ApiItem* findCachedNodeGraph(const Filename& file, Bool skip);
    void clearGraphCache();
    void dropPackages();

    // ======== Whole documents, and materials between them: documents/
    // Its settings have been converted before.
    void doVersionConvertion(BaseDocument* document, Int32 version, const BaseContainer& settings);
    void markMaterials();
    void processCopyMessages(const DocumentInfoData& info, BaseDocument* document);
    void processPasteMessages(const DocumentInfoData& info, BaseDocument* document);
    void loadStandaloneScene();
    void exportStandaloneScene(const String& suffix);
    void editInStandalone(const String& file); // empty: the present scene

    // ======== Saving of images: viewer/images/
    Bool openImageSaverDialog();

    // ======== Export: tools/
    Bool openIvexExportDialog();
    Bool exportAnimatedIVEX(const String& path);     // returns when the package is written, and ends the host
    Bool openAnimatedIvexExport(const String& path); // in the export window, while the user works on
    void showInNodeGraphWindow();
    void newCloudRenderTask();

    // ======== Tables and resources, made at the start: module/resourceLists.cpp
    void loadIcons();
    void LoadOslScripts();
    void LoadCustomLuts();
    void buildNodeCatalog();

    // ======== AOVs: render/aovs/
    AovInfo findAovInfo(Lumora::NodeType aovType) const; // an empty one when there is none
    Lumora::NodeType showAovMenu();                      // anyType when nothing is chosen
    void convertOldRenderPasses(BaseVideoPost* videoPost);

private:
    void createLogFile();
};

extern lumoraLive* liveController;

Bool registerLumoraLive(); // the controller and everything that belongs to it
void closeLumoraLive();
Int32 getTriangleCount(); // of the scene in the engine
