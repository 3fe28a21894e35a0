// The whole scene on its way into the engine.
#pragma once

#include "c4d.h"

class Settings;

void sendSceneToLumoraRender(BaseDocument* document, Bool mergeAll, Settings& settings);
void exportObjectToSingleMesh(BaseDocument* document, Bool mergeAll);
void createMaterials(BaseDocument* document);
void sampleMotion(BaseDocument* document); // of the whole scene, while the shutter is open
Int32 getTriangleCount();                  // of the scene in the engine
