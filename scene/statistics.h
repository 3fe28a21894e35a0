// Figures about the scene in the engine.
#pragma once

#include "c4d.h"

Int32 getTriangleCount();
String describeMemory(); // of the first graphics card

// ---- Into the log
enum RenderFigures : Int32 { sceneFigures = 1, memoryFigures = 2 }; // the first ones with the textures
void logRenderStatistics(Int32 figures);
void showSceneInfo(); // for the developers' eyes
