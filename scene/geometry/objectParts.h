// What renders of an object that is copied: by instances, by particles, or over a surface.
#pragma once

#include "core/objects/objectSettings.h"

struct ObjectParts {
    std::vector<ObjectSettings> shown;     // each in its place relative to the object
    std::vector<ObjectSettings> instances; // below it, whose objects show too
    std::vector<ObjectSettings> particles; // the same of particle sources
};

// The record of the object begins as the one above. It may be hidden from the render itself, as objects often are that
// only their copies show.
ObjectParts collectParts(BaseObject* object, const ObjectSettings& above);
