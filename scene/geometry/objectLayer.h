// The render options of an object on the engine's object-layer nodes.
#pragma once

#include "c4d.h"
#include "lumora.h"

struct ObjectSettings;

// Both write only what differs, and answer whether anything did.
Bool applyObjectLayerPins(Lumora::ApiNode* layer, const ObjectSettings& settings);
// `node` joins a geometry with its object layer, which is made when it is missing.
Bool updateObjectLayer(Lumora::ApiNode* node, const ObjectSettings& settings);
