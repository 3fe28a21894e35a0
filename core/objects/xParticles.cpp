#include "core/objects/xParticles.h"

#include "core/objects/vendorTable.h"

static const VendorTable table(hostLibrary::particlesLibrary);

// clang-format off
Int32 xpGetParticleCount(const BaseObject* system) { return table.call(408, 0, system); }
const XpParticle* xpGetParticle(const BaseObject* system, Int32 index) { return table.call<const XpParticle*>(400, nullptr, system, index); }

Int32 xpGetParticleId(const XpParticle* particle) { return table.call(160, -1, particle); }
Int32 xpGetParticleGroup(const XpParticle* particle) { return table.call(152, -1, particle); }
Float xpGetParticleAge(const XpParticle* particle) { return table.call(112, 0.0, particle); }
Float xpGetParticleLifespan(const XpParticle* particle) { return table.call(104, 0.0, particle); }
Float xpGetParticleRadius(const XpParticle* particle) { return table.call(136, 0.0, particle); }
Vector xpGetParticlePosition(const XpParticle* particle) { return table.read<Vector>(96, particle); }
Vector xpGetParticleColor(const XpParticle* particle) { return table.read<Vector>(120, particle); }
Matrix xpGetParticleMatrix(const XpParticle* particle) { return table.read<Matrix>(448, particle); }
Float xpGetParticleValueMode3(const XpParticle* particle) { return table.call(144, 0.0, particle); }
Float xpGetParticleValueMode4(const XpParticle* particle) { return table.call(128, 0.0, particle); }
Float xpGetParticleValueMode5(const XpParticle* particle) { return table.call(176, 0.0, particle); }
Float xpGetParticleValueMode6(const XpParticle* particle) { return table.call(464, 0.0, particle); }
Vector xpGetParticleVectorMode7(const XpParticle* particle) { return table.read<Vector>(456, particle); }
Vector xpGetParticleVectorMode8(const XpParticle* particle) { return table.read<Vector>(840, particle); }

Int32 xpGetGridSizeX(const BaseObject* grid) { return table.call(1016, 0, grid); }
Int32 xpGetGridSizeY(const BaseObject* grid) { return table.call(1024, 0, grid); }
Int32 xpGetGridSizeZ(const BaseObject* grid) { return table.call(1032, 0, grid); }
Int32 xpGetHairCount(const BaseTag* tag) { return table.call(1096, 0, tag); }
const XpHairKey* xpGetHairData(const BaseTag* tag) { return table.call<const XpHairKey*>(1120, nullptr, tag); }
// clang-format on

XpGridData xpGetGridData(const BaseObject* grid) {
    XpGridData data;
    table.run(1040, grid, &data.values, &data.extents[0], &data.extents[1], &data.extents[2]);
    return data;
}
