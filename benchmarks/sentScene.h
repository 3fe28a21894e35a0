// A scene for the benchmarks that go through the module.
#pragma once

#include "tests/support/sentDocument.h"

// The host with the module and the engine, and a document, at first without objects. There is one host in a process.
SentDocument& sentScene(Bool empty = true);
void closeHost();                    // at the end: the engine still renders
PolygonObject* makeGrid(Int32 side); // a wavy square of this many quads along each side, smooth and with coordinates
Float64 timeOfSending(SentDocument& sent);

void addGrids(SentDocument& sent, Int32 count); // small ones, side by side

// The first object moves in the sent scene, as in the viewer: the host evaluates the scene, then the module finds out
// what changed and brings the engine's nodes in step.
struct Following {
    Float64 module, all; // seconds
};
Following timeOfFollowing(SentDocument& sent, BaseObject& moved);
