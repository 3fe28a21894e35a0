// What becomes of an object that is no plain mesh, by its kind.
#pragma once

#include "c4d.h"

struct ObjectLink;
struct ObjectSettings;
struct ShutterSamples;

enum class Role { geometry, cloner, particles, hair };

struct ObjectRole {
    Int32 type;
    Role role;
    Int32 particleMode = 0;                                  // 0: as the object tag says
    Bool (*applies)(const ObjectSettings& record) = nullptr; // null: always
    Bool usesChildren = false;                               // they show only through the object
    // Brings the node of a geometry in step with its record.
    void (*build)(ObjectLink& link, const ShutterSamples& shutter) = nullptr;

    Int32 particleModeOf(const ObjectSettings& record) const;
};

// The next role of an object; the first call passes null. Null: no more, or the object is not shown.
const ObjectRole* nextRole(const ObjectSettings& record, const ObjectRole* last);
// How a kind of object becomes geometry; null: as a mesh, or not at all.
const ObjectRole* findBuilder(Int32 type);

// What shows only through an object.
struct UsedUp {
    Bool caches = false, children = false;
    explicit UsedUp(const ObjectSettings& record);
};
