// Questions to two plug-ins that simulate fluids, where they are installed. Without them every answer is an empty one.
#pragma once

#include "c4d.h"

#include <memory>

// ---- TurbulenceFD

// Where a container stands, and its bounds in its own space.
struct TfdGrid {
    Matrix transform;
    Vector low, high;
};
TfdGrid tfdGetGridTransform(const BaseObject* container);

// The plug-in frees a channel after its last user.
struct TfdChannel;
using TfdChannelRef = std::shared_ptr<const TfdChannel>;
TfdChannelRef tfdGetChannel(const BaseObject* container, const String& name);
TfdChannelRef tfdGetShadingChannel(const BaseObject* container, const String& name); // "smoke", "fire"
Float tfdSampleScalar(const TfdChannelRef& channel, const Vector& position, Int32 mode);
struct TfdColor {
    Float32 r = 0, g = 0, b = 0, a = 0;
};
TfdColor tfdSampleVector(const TfdChannelRef& shading, const Vector& position);

// ---- FumeFX

struct FumeCells {
    Int32 x = 0, y = 0, z = 0;
};
Bool fumeFxIsAvailable();
FumeCells fumeFxGetGridOffset(const BaseObject* object);
FumeCells fumeFxGetGridSize(const BaseObject* object);
Vector fumeFxGetGridExtent(const BaseObject* object);
Float fumeFxGetCellSize(const BaseObject* object);
const Float32* fumeFxGetChannel0(const BaseObject* object); // density
const Float32* fumeFxGetChannel1(const BaseObject* object); // temperature
const Float32* fumeFxGetChannel2(const BaseObject* object); // fuel
