// The send of a whole scene.
#include "core/engine/engineGraph.h"
#include "core/log.h"
#include "core/lumoraLive.h"
#include "core/pluginPrefs.h"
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
#include "settings/settings.h"

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

namespace {

// One step of a send, whose time goes into the log.
class TimedStep {
public:
    explicit TimedStep(const char* name) : name(name) { timer.restart(); }
    ~TimedStep() {
        timer.stop();
        logPrint(name + String::FloatToString(timer.elapsed) + " ms");
    }
    TimedStep(const TimedStep&) = delete;
    TimedStep& operator=(const TimedStep&) = delete;

private:
    const String name;
    ElapsedTimer timer;
};

void applySettings(lumoraLive& live, Settings& settings) {
    settings.resetDefaults();
    settings.setDoc(live.activeDoc, live.engineStarted);
    settings.readPrmsFrScn(true);
    settings.applyAll(*pluginPrefs);
    live.envLinker->setSettings(&settings);
    live.envLinker2->setSettings(&settings);
}

} // namespace

ApiNode* getMainGroup() {
    return liveController->renderTarget ? liveController->renderTarget->connectedNode(Pin::mainGeometry) : nullptr;
}

Int32 getTriangleCount() {
    return (engineScene ? engineScene->countTriangles() : 0) +
           (instanceCollector ? instanceCollector->triangleCount : 0);
}

void lumoraLive::sampleMotion() {
    if (!cameraMotionBlur && !objectMotionBlur) return;
    motionProcessor->clear();
    motionProcessor->prepareDocument(activeDoc);
    motionProcessor->calculate(shutterAlignment, activeDoc->GetTime().GetFrame(activeDoc->GetFps()), sceneScale);
}

void lumoraLive::sendSceneToLumoraRender(Bool mergeAll, Settings& settings) {
    if (!engineStarted || !activeDoc) return;
    logStatus("Sending scene data.....");
    logPrint("--------------------------- EXPORT LOG ---------------------------");
    ResetAndInit(true, false);
    setRenderState(stateExporting);
    if (!isNodeOfTypeInGraph(nullptr, renderTarget, NodeType::renderTarget)) {
        sendAborted = true;
        MessageDialog("Render target is null. \nTry to restart render or check the content of scene.", true);
        return;
    }
    applySettings(*this, settings);
    getRootGraphItems(rootItems);

    logStatus("Creating materials.....");
    {
        const TimedStep step("Export materials time= ");
        createMaterials();
    }
    if (isCancelled()) {
        Lumora::ApiRenderEngine::setRenderTargetNode(nullptr);
        return;
    }

    const Bool threaded = !IsMainThread();
    setExportStatus(exportCollecting, 0, threaded);
    readMotionBlurSettings(nullptr);
    sampleMotion();
    logStatus("Collecting objects.....");
    for (BaseObject* object = activeDoc->GetFirstObject(); object; object = object->GetNext())
        object->SetBit(bitField::sent);
    const Surroundings around(activeDoc);
    for (const BaseObject* light : around.dark)
        warn(light, "Light \"" + light->GetName() + "\" has no light tag: omni and spot lights need one to shine");
    lights = around.lights;
    backgroundImage->link.SetLink(around.background);
    foregroundImage->link.SetLink(around.foreground);
    logStatus("Creating meshes.....");
    setExportStatus(exportGeometry, 0, threaded);
    {
        const TimedStep step("Mesh creation time = ");
        exportObjectToSingleMesh(mergeAll);
    }
    if (sendAborted) return;
    setExportStatus(exportLights, 0, threaded);
    setExportStatus(exportUpdating, 0, threaded);
    updateEnvironments(*this, around);
}

void lumoraLive::exportObjectToSingleMesh(Bool mergeAll) {
    ApiNode* group = createNode(NodeType::geometryGroup, "Main Group");
    if (!group) return;
    group->set(Attribute::inputCount, Int32(mainGroupInput::count), true);
    renderTarget->connectTo(Pin::mainGeometry, group);
    lightCollector->clear();
    updateLights(*this);

    engineScene->resetGroups();
    engineScene->unlinkObjects();
    if (!engineScene->checkObjects(activeDoc, true, objectMotionBlur)) return; // cancelled
    logPrint("Collect objects time= " + String::FloatToString(engineScene->collectTimer.elapsed) + " ms");
    engineScene->GenerateObjectsNEW(activeDoc, !mergeAll, objectMotionBlur, false);
    getRootGraphItems(rootItems);
}
