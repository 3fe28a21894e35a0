// What the module offers to other plug-ins: a table of functions that they find through the host. They are compiled
// against this order and these offsets. GUI thread.
#pragma once

#include "c4d.h"

// A hit of the engine's pick, with its numbers as Float64.
struct PickRecord {
    void* node = nullptr; // of the engine
    Int32 materialPinIx = 0;
    Float64 distance = 0, position[3] = {}, geometricNormal[3] = {}, shadingNormal[3] = {};
    Int32 kind = 0;
    Float64 free[12] = {};
};
static_assert(sizeof(PickRecord) == 200);

struct ConnectLibrary {
    Int32 version = 0, size = 0; // written by the host
    void (*log)(const String& text) = nullptr;
    Int32 (*getRenderState)() = nullptr; // 1 without the viewer
    void (*noop)() = nullptr;
    void (*updateChannel)(BaseMaterial* material) = nullptr; // the running render takes the material again
    void* empty = nullptr;
    void (*setClient)(Int32 value, void* client) = nullptr;
    void (*viewToImage)(Int32& x, Int32& y) = nullptr;
    BaseMaterial* (*pickMaterial)(Int32 x, Int32 y) = nullptr; // at a point of the viewer
    // 0 nothing, 1 a mesh with a host object, 2 one without, else the type of the engine's node.
    Int32 (*pickIntersection)(PickRecord* record, Int32 x, Int32 y) = nullptr;
    void (*scatter)(BaseObject* object, void* unused, const UInt64* pair) = nullptr;
    void* lastEmpty = nullptr;
};
static_assert(sizeof(ConnectLibrary) == 96);
