// The send of a whole scene.
#include "scene/sceneSend.h"
#include "catalogues/pluginIds.h"
#include "core/engine/deviceManager.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineGraph.h"
#include "core/engine/enginePin.h"
#include "core/engine/network.h"
#include "core/engineLock.h"
#include "core/flags.h"
#include "core/log.h"
#include "core/numberText.h"
#include "core/objects/camera.h"
#include "core/objects/document.h"
#include "core/pluginPrefs.h"
#include "core/trace.h"
#include "core/updates.h"
#include "materials/matManager.h"
#include "materials/moGraphCache.h"
#include "scene/camera.h"
#include "scene/engineScene.h"
#include "scene/geometry/geometryNodes.h"
#include "scene/geometry/instanceCollector.h"
#include "scene/geometry/meshCollector.h"
#include "scene/imageObject.h"
#include "scene/lights/environmentLinker.h"
#include "scene/lights/lightCollector.h"
#include "scene/lights/surroundings.h"
#include "scene/mainGroup.h"
#include "scene/motion/motionProcessor.h"
#include "scene/motion/shutterSettings.h"
#include "settings/lutFile.h"
#include "settings/settings.h"

using Lumora::ApiNode, Lumora::ApiRenderEngine, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

// ---- Before it

namespace {

void createLumoraDefaults(Lumora::Int2 size) {
    writeLog(LOG_RENDER, true,
             "createLumoraDefaults  resolution=" + numberText(size.x) + "*" + numberText(size.y) + "\n");
    Lumora::ApiNodeGraph* graph = Lumora::ApiProjectManager::rootNodeGraph();
    ApiNode* target = ApiNode::create(NodeType::renderTarget, graph, true);
    engineContent->renderTarget = target;
    if (!target) return;
    target->createInternal(Pin::animationSettings, NodeType::animationSettings);
    matMngr->defaultMat = ApiNode::create(NodeType::diffuseMaterial, graph, true);
    MatManager::setColorPin(matMngr->defaultMat, Pin::diffuse, Vector(0.8));
    if (ApiNode* camera = target->inputNode(Pin::camera)) {
        setPin(*camera, Pin::target, Vector());
        setPin(*camera, Pin::position, Vector(4, 1, 0));
    }
    if (ApiNode* film = target->connectedNode(Pin::filmSettings)) setPin(*film, Pin::resolution, size);
}

void ResetCaches() {
    writeLog(LOG_RENDER, true, "ResetCaches");
    sceneLights->clear();
    motionProcessor->clear();
    writeLog(LOG_RENDER, false, " [OK]\n");
}

} // namespace

void ResetAndInit(Bool createDefaults, Bool keepGraph, Lumora::Int2 size) {
    logMsg(LOG_RENDER, "ResetAndInit " + numberText(createDefaults));
    ApiRenderEngine::setRenderTargetNode(nullptr);
    engineContent->renderTarget = nullptr;
    sendAborted = moduleClosing.load();
    restartLinkIDs();
    customLuts->lastFile = customLuts->lastCustom = Filename();
    backgroundImage->reset();
    foregroundImage->reset();
    envLinker->reset();
    envLinker2->reset();
    envLinker2->setTargetPin(true);
    instanceCollector->clear();
    if (!keepGraph) lightCollector->clear();
    engineScene->particleManager.clear();
    moGraphCache->clear();
    logStatus("RESET PROJECT");
    if (!keepGraph) Lumora::ApiProjectManager::rootNodeGraph()->clear();
    logStatus("Init defaults");
    if (createDefaults) createLumoraDefaults(size);
    ResetCaches();
    logMsg(LOG_RENDER, "ResetAndInit [OK]\n");
}

void dropScene(const std::exception& reason) {
    matMngr->clear();
    engineScene->unlinkObjects();
    ResetAndInit(false, false);
    sendAborted = renderErrorFlag = true;
    reportFailure("The scene could not be sent, there may be too little memory for it: " + String(reason.what()));
}

// ---- Its parts

ApiNode* getMainGroup() {
    return engineContent->renderTarget ? engineContent->renderTarget->connectedNode(Pin::mainGeometry) : nullptr;
}

void sampleMotion(BaseDocument* document) {
    if (!shutterSettings->ofCamera && !shutterSettings->ofObjects) return;
    motionProcessor->clear();
    motionProcessor->prepareDocument(document);
    motionProcessor->calculate(shutterSettings->alignment, document->GetTime().GetFrame(document->GetFps()),
                               sceneScale);
}

namespace {

// One step of a send, whose time goes into the log.
class TimedStep {
public:
    explicit TimedStep(const char* name, const char* unit = " ms") : name(name), unit(unit) { timer.restart(); }
    ~TimedStep() {
        timer.stop();
        logPrint(name + String::FloatToString(timer.elapsed) + unit);
    }
    TimedStep(const TimedStep&) = delete;
    TimedStep& operator=(const TimedStep&) = delete;

private:
    const String name, unit;
    ElapsedTimer timer;
};

void applySettings(BaseDocument* document, Settings& settings) {
    settings.resetDefaults();
    settings.setDoc(document, engineStarted);
    settings.readPrmsFrScn(true);
    settings.applyAll(*pluginPrefs);
    envLinker->setSettings(&settings);
    envLinker2->setSettings(&settings);
}

void exportObjectToSingleMesh(BaseDocument* document, Bool mergeAll) {
    ApiNode* group = createNode(NodeType::geometryGroup, "Main Group");
    if (!group) return;
    group->set(Attribute::inputCount, Int32(mainGroupInput::count), true);
    engineContent->renderTarget->connectTo(Pin::mainGeometry, group);
    lightCollector->clear();
    updateLights(document);

    engineScene->resetGroups();
    engineScene->unlinkObjects();
    if (!engineScene->checkObjects(document, true, shutterSettings->ofObjects)) return; // cancelled
    logPrint("Collect objects time= " + String::FloatToString(engineScene->collectTimer.elapsed) + " ms");
    engineScene->generateObjects(document, !mergeAll, shutterSettings->ofObjects, false);
}

void traceLinks() {
    for (const ObjectLinker& linker : engineScene->linkers)
        for (const auto& link : linker.links)
            logPrint("LINK:" + link->name + " IP:" + numberText(link->input) + "/" + numberText(link->group) +
                     "  ptr:" + String::PointerToString(link->object) + " >> " +
                     String::PointerToString(link->placement));
}

void sendSceneToLumoraRender(BaseDocument* document, Bool mergeAll, Settings& settings, Lumora::Int2 size) {
    if (!document) return;
    logStatus("Sending scene data.....");
    logPrint("--------------------------- EXPORT LOG ---------------------------");
    ResetAndInit(true, false, size);
    if (!isNodeOfTypeInGraph(nullptr, engineContent->renderTarget, NodeType::renderTarget)) {
        sendAborted = true;
        MessageDialog("Render target is null. \nTry to restart render or check the content of scene.", true);
        return;
    }
    applySettings(document, settings);

    logStatus("Creating materials.....");
    {
        const TimedStep step("Export materials time= ");
        createMaterials(document);
    }
    if (isCancelled()) {
        Lumora::ApiRenderEngine::setRenderTargetNode(nullptr);
        return;
    }

    const Bool threaded = !IsMainThread();
    setExportStatus(exportCollecting, 0, threaded);
    readMotionBlurSettings(getRenderCamera(document));
    sampleMotion(document);
    logStatus("Collecting objects.....");
    for (BaseObject* object = document->GetFirstObject(); object; object = object->GetNext())
        object->SetBit(bitField::sent);
    const Surroundings around(document);
    for (const BaseObject* light : around.dark)
        warn(light, "Light \"" + light->GetName() + "\" stays dark: " +
                        (light->GetTag(pluginId::LumoraLightTag) ? "its light tag is switched off"
                                                                 : "omni and spot lights need a light tag to shine"));
    *sceneLights = around.lights;
    backgroundImage->link.SetLink(around.background);
    foregroundImage->link.SetLink(around.foreground);
    logStatus("Creating meshes.....");
    setExportStatus(exportGeometry, 0, threaded);
    {
        const TimedStep step("Mesh creation time = ", " ms.");
        exportObjectToSingleMesh(document, mergeAll);
    }
    if (sendAborted) return;
    setExportStatus(exportLights, 0, threaded);
    if (isTracing()) traceLinks();
    setExportStatus(exportUpdating, 0, threaded);
    updateEnvironments(*document, around);
}

} // namespace

// ---- The whole

static void loadImages(BaseDocument* document, Lumora::Int2 size) {
    for (ImageObject* image : {&*foregroundImage, &*backgroundImage}) {
        image->targetWidth = size.x;
        image->targetHeight = size.y;
        image->reload(document);
    }
}

Bool SendAndStartRender(BaseDocument* document, Bool mergeAll, Settings& settings, Lumora::Int2 size) {
    releaseEngine();
    if (static Bool isFirst = true; std::exchange(isFirst, false))
        logPrint(CheckLib(hostLibrary::fumeLibrary) ? "FumeFX library initialised."
                                                    : "FumeFx library initialisation error!");
    cancelExport = false;
    pendingUpdateFlags = 0; // the send brings all; edits from here on are new
    inDragEnabled = true;
    initLumoraLive();
    if (!engineStarted) {
        CallCommand(hostCommand::command430000731);
        return false;
    }
    if (!deviceManager->checkSupportedDevice()) {
        renderErrorFlag = true;
        return false;
    }
    engineScene->updateCount = 0;
    settings.applySubSampleMode();
    prepareNetRendering();
    if (clayMode != ApiRenderEngine::clayMode()) ApiRenderEngine::setClayMode(clayMode);
    ElapsedTimer timer;
    timer.restart();

    engineContent->document = document;
    if (document) sceneScale = Float32(getDocUnitScale(document));
    try {
        sendSceneToLumoraRender(document, mergeAll, settings, size);
    } catch (const std::exception& reason) {
        dropScene(reason);
    }
    if (sendAborted) {
        logStatus("Render Breaked....");
        return false;
    }
    loadImages(document, size);
    updateCamera(settings, true);
    if (!ApiRenderEngine::setRenderTargetNode(engineContent->renderTarget)) {
        logPrint("renderTarget FALSE");
        cancelExport = renderErrorFlag = renderFailureFlag = true;
        return false;
    }
    logStatus("Update started");
    if (renderErrorFlag) logStatus("Render Error");
    timer.stop();
    const String time = "Total export Time = " + String::FloatToString(timer.elapsed) + " ms";
    logMsg(LOG_RENDER, time);
    logStatus(time);
    return true;
}
