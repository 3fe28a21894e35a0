// Small updates while the engine renders: materials, lights, environments and pictures.
#include "core/log.h"
#include "core/lumoraLive.h"
#include "materials/matManager.h"
#include "scene/imageObject.h"
#include "scene/lights/environmentLinker.h"
#include "scene/lights/lightCollector.h"
#include "scene/lights/surroundings.h"
#include "scene/mainGroup.h"
#include "scene/sendThread.h"

using Lumora::ApiNode;

namespace {

enum Change : Int32 { lightsReconnected = 0x2, imagesReloaded = 0x80, environmentChanged = 0x100 };

// Tells others that a check is under way.
class CheckGuard {
public:
    explicit CheckGuard(SharedFlag& flag) : flag(flag) { flag = true; }
    ~CheckGuard() { flag = false; }
    CheckGuard(const CheckGuard&) = delete;
    CheckGuard& operator=(const CheckGuard&) = delete;

private:
    SharedFlag& flag;
};

// A picture whose object went away goes too. True: it did.
Bool followImageObject(ImageObject& image, SharedFlag& loaded, BaseObject* found, BaseDocument* document) {
    const Bool isLinked = image.link.GetLink(document) != nullptr;
    if (found) {
        if (!isLinked) image.link.SetLink(found);
        return false;
    }
    if (!isLinked && !loaded) return false;
    image.reset();
    loaded = false;
    return true;
}

Int32 updateEnvironments(lumoraLive& live, const Surroundings& around) {
    EnvironmentLinker* const linkers[] = {live.envLinker.get(), live.envLinker2.get()};
    Bool changed = false;
    for (std::size_t i = 0; i < 2; ++i) {
        if (!linkers[i]) continue;
        linkers[i]->setSky(around.skies[i]);
        linkers[i]->setSun(around.suns[i]);
        changed |= linkers[i]->Update(false, live.renderTarget, i == 0) != 0;
    }
    return changed ? environmentChanged : 0;
}

Int32 updateLights(lumoraLive& live) {
    ApiNode* mainGroup = getMainGroup();
    if (!mainGroup || (live.lights.empty() && lightCollector->isEmpty())) return 0;
    Int32 changes = 0;
    ApiNode* const present = mainGroup->connectedNodeIx(mainGroupInput::lights);
    ApiNode* const group = lightCollector->createLightMeshes(live.activeDoc, present, live.lights, changes, sceneScale);
    if (group == present) return changes;
    mainGroup->connectToIx(mainGroupInput::lights, group);
    return changes | lightsReconnected;
}

Int32 updateImages(lumoraLive& live, BaseDocument* document) {
    const Int32 frame = document->GetTime().GetFrame(document->GetFps());
    for (ImageObject* image : {live.foregroundImage.get(), live.backgroundImage.get()})
        if (image->isUpdated(document, frame)) live.imagesChanged = true;
    if (!live.imagesChanged) return 0;
    logTrace(LOG_RENDER, true, "loadBackandForeBitmaps()\n");
    live.foregroundLoaded = live.foregroundImage->reload(live.activeDoc);
    live.backgroundLoaded = live.backgroundImage->reload(live.activeDoc);
    return imagesReloaded;
}

} // namespace

Bool lumoraLive::checkMaterialUpdates() {
    writeLog(LOG_RENDER, true, "checkMaterialUpdates()\n");
    const CheckGuard guard(checking);
    if (!matMngr->getDocument()) matMngr->setDocument(GetActiveDocument(), sendDoc);
    const Bool changed = matMngr->docLink.ForceGetLink() && checkAndUpdate(*matMngr, rootItems);
    logStatus("");
    return changed;
}

Int32 lumoraLive::checkOtherUpdates(BaseDocument* document) {
    imagesChanged = false;
    if (!activeDoc || !document) return 0;
    ElapsedTimer timer;
    timer.restart();
    const CheckGuard guard(checking);
    Surroundings around(activeDoc);
    lights = std::move(around.lights);
    imagesChanged = followImageObject(*backgroundImage, backgroundLoaded, around.background, document) |
                    followImageObject(*foregroundImage, foregroundLoaded, around.foreground, document);

    const Int32 changes = updateEnvironments(*this, around) | updateLights(*this) | updateImages(*this, document);
    timer.stop();
    checkOthersMs = timer.elapsed;
    logStatus("Check others time:" + String::FloatToString(timer.elapsed) + "  " + String::IntToString(changes));
    return changes;
}

// ---- For the developers' eyes

void lumoraLive::showSceneInfo() {
    const auto number = [](auto value) { return String::IntToString(Int64(value)); };
    if (activeDoc) {
        logPrint("Document:" + activeDoc->GetName());
        for (const BaseMaterial* material = activeDoc->GetFirstMaterial(); material; material = material->GetNext())
            logPrint("  material:" + material->GetName() + " [" + material->GetTypeName() + "]");
    }
    for (const auto& record : matMngr->records) logPrint("Record:" + record->name + "\n" + record->dumpNodes());

    const Lumora::ApiNodeGraph* root = Lumora::ApiProjectManager::rootNodeGraph();
    if (!root) return;
    Lumora::ApiItemArray items;
    root->getOwnedItems(items);
    logPrint("Engine items:" + number(items.size()));
    if (sendThread)
        for (const ObjectLinker& linker : sendThread->linkers)
            for (const auto& link : linker.links)
                logPrint("  link:" + link->name + "  group:" + number(link->group) +
                         "  triangles:" + number(link->triangles));
    Lumora::ApiNodeArray meshes;
    root->findNodes(Lumora::NodeType::mesh, meshes, true);
    for (const ApiNode* mesh : meshes) logPrint("  mesh:" + String(mesh->name()));
}
