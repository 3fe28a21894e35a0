// The send of a whole scene.
#include "scene/sceneSend.h"
#include "catalogues/pluginIds.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineGraph.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/objects/camera.h"
#include "core/pluginPrefs.h"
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

void applySettings(BaseDocument* document, Settings& settings) {
    settings.resetDefaults();
    settings.setDoc(document, engineStarted);
    settings.readPrmsFrScn(true);
    settings.applyAll(*pluginPrefs);
    envLinker->setSettings(&settings);
    envLinker2->setSettings(&settings);
}

} // namespace

ApiNode* getMainGroup() {
    return engineContent->renderTarget ? engineContent->renderTarget->connectedNode(Pin::mainGeometry) : nullptr;
}

Int32 getTriangleCount() {
    return (engineScene ? engineScene->countTriangles() : 0) +
           (instanceCollector ? instanceCollector->triangleCount : 0);
}

void sampleMotion(BaseDocument* document) {
    if (!shutterSettings->ofCamera && !shutterSettings->ofObjects) return;
    motionProcessor->clear();
    motionProcessor->prepareDocument(document);
    motionProcessor->calculate(shutterSettings->alignment, document->GetTime().GetFrame(document->GetFps()),
                               sceneScale);
}

void sendSceneToLumoraRender(BaseDocument* document, Bool mergeAll, Settings& settings) {
    if (!engineStarted || !document) return;
    logStatus("Sending scene data.....");
    logPrint("--------------------------- EXPORT LOG ---------------------------");
    liveController->ResetAndInit(true, false);
    liveController->setRenderState(stateExporting);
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
    liveController->setExportStatus(exportCollecting, 0, threaded);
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
    liveController->setExportStatus(exportGeometry, 0, threaded);
    {
        const TimedStep step("Mesh creation time = ");
        exportObjectToSingleMesh(document, mergeAll);
    }
    if (sendAborted) return;
    liveController->setExportStatus(exportLights, 0, threaded);
    liveController->setExportStatus(exportUpdating, 0, threaded);
    updateEnvironments(*document, around);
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
