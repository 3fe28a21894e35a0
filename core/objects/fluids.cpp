#include "core/objects/fluids.h"

#include "core/objects/vendorTable.h"

static const VendorTable turbulence(hostLibrary::turbulenceLibrary), fume(hostLibrary::fumeLibrary);

// ---- TurbulenceFD

TfdGrid tfdGetGridTransform(const BaseObject* container) {
    TfdGrid grid;
    turbulence.run(8, container, &grid.transform, &grid.low, &grid.high);
    return grid;
}

static TfdChannelRef openChannel(Int32 entry, Int32 release, const BaseObject* container, const String& name) {
    const TfdChannel* channel = turbulence.call<const TfdChannel*>(entry, nullptr, container, &name);
    if (!channel) return nullptr;
    return {channel, [release](const TfdChannel* used) { turbulence.run(release, used); }};
}

TfdChannelRef tfdGetChannel(const BaseObject* container, const String& name) {
    return openChannel(16, 48, container, name);
}

TfdChannelRef tfdGetShadingChannel(const BaseObject* container, const String& name) {
    return openChannel(32, 56, container, name);
}

Float tfdSampleScalar(const TfdChannelRef& channel, const Vector& position, Int32 mode) {
    return channel ? turbulence.call(24, 0.0, channel.get(), &position, mode) : 0;
}

TfdColor tfdSampleVector(const TfdChannelRef& shading, const Vector& position) {
    return shading ? turbulence.read<TfdColor>(40, shading.get(), &position) : TfdColor();
}

// ---- FumeFX

Bool fumeFxIsAvailable() {
    return fume.isInstalled();
}

static FumeCells readCells(Int32 entry, const BaseObject* object) {
    FumeCells cells;
    fume.run(entry, object, &cells.x, &cells.y, &cells.z);
    return cells;
}

FumeCells fumeFxGetGridOffset(const BaseObject* object) {
    return readCells(16, object);
}

FumeCells fumeFxGetGridSize(const BaseObject* object) {
    return readCells(24, object);
}

Vector fumeFxGetGridExtent(const BaseObject* object) {
    return fume.read<Vector>(32, object);
}

Float fumeFxGetCellSize(const BaseObject* object) {
    return fume.call(40, 0.0, object);
}

const Float32* fumeFxGetChannel0(const BaseObject* object) {
    return fume.call<const Float32*>(112, nullptr, object);
}

const Float32* fumeFxGetChannel1(const BaseObject* object) {
    return fume.call<const Float32*>(96, nullptr, object);
}

const Float32* fumeFxGetChannel2(const BaseObject* object) {
    return fume.call<const Float32*>(104, nullptr, object);
}
