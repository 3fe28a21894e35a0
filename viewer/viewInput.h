// A press of a mouse button in the live image, and what lies there.
#pragma once

#include "viewer/renderView.h"

struct RenderView::Click {
    const BaseContainer& message;
    Int32 keys;
    BLPoint view{}, image{}, editor{}; // the same place; `image` is what can be picked there
    Lumora::ApiRenderEngine::PickIntersection hit = {};
    Int32 kind = 0; // of what was hit, 0: nothing
};
