// Copies may show the mesh that their object has in the scene.
#pragma once

#include "scene/objectLinker.h"

// The link in the scene with that mesh. Null: the object has none there, or looks different.
ObjectLink* findSharedMesh(ObjectLinker& scene, const ObjectLink& copy);
