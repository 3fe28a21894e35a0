// Classes that are not built yet: the host has them by name, without parameters or behaviour.
#include "core/registrations.h"

#include <memory>

template <class Data>
static NodeData* make() { return new Data; }

template <class Data = ObjectData>
static Bool addObject(Int32 id, const char* name, const char* description, const char* icon) {
    return RegisterObjectPlugin(id, name, pluginFlag::generator, make<Data>, description, AutoFree(LoadIcon(icon)).get(), 0);
}

// clang-format off

Bool RegisterGeodexObject() { return addObject(objectType::GeodexObject, "Geodex®", "Geodex", "geodex.png"); }
Bool RegisterGeodexOp() { return addObject(objectType::GeodexOp, "GeodexOp", "GeodexOp", "geodex.png"); }
