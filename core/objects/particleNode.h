// Particles and volumes for those who translate what refers to them. Defined in scene/engineScene.cpp.
#pragma once

#include "c4d.h"
#include "lumora.h"

// False: the object is none. The node is missing until the source was sent.
Bool findParticleNode(const BaseObject* object, Lumora::ApiNode*& node);
