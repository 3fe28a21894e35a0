// Small updates while the engine renders: materials, lights, environments and pictures.
#include "scene/liveUpdates.h"
#include "core/log.h"
#include "core/numberText.h"
#include "core/updates.h"
#include "materials/matManager.h"
#include "scene/engineScene.h"
#include "scene/imageObject.h"
#include "scene/lights/environmentLinker.h"
#include "scene/lights/lightCollector.h"
#include "scene/lights/surroundings.h"
#include "scene/mainGroup.h"

using Lumora::ApiNode;

namespace {

Int32 updateImages(const Surroundings& around, const BaseDocument* document) {
    Int32 changes = 0;
    for (const auto& [image, object] :
         {std::pair(&*backgroundImage, around.background), std::pair(&*foregroundImage, around.foreground)}) {
        image->link.SetLink(object);
        if (!image->isUpdated(document)) continue;
        image->reload(document);
        changes = imagesReloaded;
    }
    return changes;
}

} // namespace

Bool checkMaterialUpdates() {
    writeLog(LOG_RENDER, true, "checkMaterialUpdates()\n");
    constexpr Float64 kLongest = 50; // milliseconds: the window goes on answering while many materials arrive
    const Bool changed = checkAndUpdate(*matMngr, kLongest);
    logStatus("");
    return changed;
}

Int32 checkOtherUpdates(BaseDocument* document) {
    if (!document) return 0;
    ElapsedTimer timer;
    timer.restart();
    Surroundings around(document);
    *sceneLights = std::move(around.lights);
    const Int32 changes =
        updateEnvironments(*document, around) | updateLights(document) | updateImages(around, document);
    timer.stop();
    engineScene->othersMs = timer.elapsed;
    logStatus("Check others time:" + String::FloatToString(timer.elapsed) + "  " + numberText(changes));
    return changes;
}
