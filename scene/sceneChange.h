// Tells cheaply whether a document changed since the last look.
#pragma once

#include "c4d.h"

struct SceneChangeState {};

// Bits of UpdateFlag: objects, lights and settings, materials.
Int32 getSceneChangeFlags(SceneChangeState& state, BaseDocument* document);
