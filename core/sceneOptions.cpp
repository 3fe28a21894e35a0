/*
 * Picks the scene options by the engine's owner: final frames follow pvMotionBlurMode, everything
 * else the preferences. Members not named stay false.
 */
#include "core/sceneOptions.h"

#include "core/engine/engineOwner.h"
#include "core/flags.h"
#include "core/pluginPrefs.h"

SceneOptions getSceneOptions() {
    // Mode 1 blurs by the camera only, mode 2 by objects too.
    if (getEngineOwner() == EngineOwner::finalFrames)
        return {.cameraBlur = pvMotionBlurMode != 0,
                .objectBlur = pvMotionBlurMode == 2,
                .vertexBlur = true,
                .showsHidden = true,
                .finerVolumes = true};
    return {.cameraBlur = pluginPrefs->cameraMotionBlur,
            .objectBlur = pluginPrefs->objectMotionBlur,
            .vertexBlur = pluginPrefs->vertexMotionBlur,
            .keepsSamples = true,
            .showsHidden = !pluginPrefs->viewportSolo,
            .splitsObjects = pluginPrefs->allGeometryMovable};
}
