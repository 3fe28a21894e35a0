// The image that the engine renders of the live scene.
#pragma once

#include "core/flags.h"
#include "lumora.h"

// It shows the last changes: they have been handed to the renderer, and drawn.
inline Bool isImageNewest() {
    using Engine = Lumora::ApiRenderEngine;
    return !needApiUpdate && !apiUpdateRunning &&
           Engine::getRenderImageChangeLevel() >= Engine::getCurrentChangeLevel();
}
