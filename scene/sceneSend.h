// The whole scene on its way into the engine.
#pragma once

#include "c4d.h"

class Settings;

void sendSceneToLumoraRender(Bool mergeAll, Settings& settings);
void exportObjectToSingleMesh(Bool mergeAll);
void createMaterials();
void sampleMotion();      // of the whole scene, while the shutter is open
Int32 getTriangleCount(); // of the scene in the engine
