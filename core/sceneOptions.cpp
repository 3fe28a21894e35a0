#include "core/sceneOptions.h"

#include "core/lumoraLive.h"
#include "core/pluginPrefs.h"

SceneOptions getSceneOptions() {
    if (liveController->pvRendering)
        return {.cameraBlur = liveController->pvMotionBlurMode != 0,
                .objectBlur = liveController->pvMotionBlurMode == 2,
                .showsHidden = true,
                .finerVolumes = true};
    return {.cameraBlur = pluginPrefs->cameraMotionBlur,
            .objectBlur = pluginPrefs->objectMotionBlur,
            .keepsSamples = true,
            .showsHidden = !pluginPrefs->viewportSolo,
            .splitsObjects = pluginPrefs->allGeometryMovable};
}
