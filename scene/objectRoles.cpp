#include "scene/objectRoles.h"

#include "catalogues/pluginIds.h"
#include "core/nodes/container.h"
#include "core/nodes/parameter.h"
#include "core/objects/objectSettings.h"
#include "res/description/LumoraObjectTag.h"
#include "scene/geometry/ownGeometry.h"
#include "scene/sceneWalk.h"

#include <algorithm>

namespace {

Bool rendersLines(const ObjectSettings& record) {
    return record.renderLines;
}
Bool clonesParticles(const ObjectSettings& record) {
    return getPrmInt(record.object, clonerParam::clonerMode, 0) == clonerParam::modeParticles;
}
Bool hasParticles(const ObjectSettings& record) {
    using namespace vendorParam;
    return getPrmInt(record.object, source1035500, 0) == source1035500Particles || getObjectMessageFlag(record.object);
}
Bool isOn(const ObjectSettings& record) {
    return record.particleMode != 0;
}
Bool isFog(const ObjectSettings& record) {
    return record.particleMode >= objectTagParam::particlesAsFog;
}
Bool showsVoxels(const ObjectSettings& record) {
    return isOn(record) && !isFog(record);
}
// The host's volumes have a mode in which they are not rendered.
template <Bool (*applies)(const ObjectSettings&)>
Bool isHostVolume(const ObjectSettings& record) {
    constexpr Int32 kNotRendered = 3;
    return applies(record) && getPrmInt(record.object, vendorParam::mode1039859, 0) != kNotRendered;
}
Bool isHairShown(const ObjectSettings& record) {
    return getPrmInt(record.object, hairParam::hairHidden, 0) == 0;
}

using enum Role;

// clang-format off
constexpr ObjectRole kRoles[] = {
    {.type = objectType::floor,         .role = geometry, .build = buildFloorNode},
    {.type = objectType::emitter,       .role = particles},
    {.type = objectType::line,          .role = hair, .applies = rendersLines, .build = buildHairNode},
    {.type = objectType::hairObject,    .role = hair, .applies = isHairShown, .build = buildHairNode},
    {.type = objectType::cloner,        .role = cloner},
    {.type = objectType::cloner,        .role = particles, .particleMode = 1, .applies = clonesParticles},
    {.type = objectType::type1018791,   .role = cloner},
    {.type = objectType::type1018957,   .role = cloner},
    {.type = objectType::type1019268,   .role = cloner},
    {.type = objectType::type1036557,   .role = cloner},
    {.type = objectType::xParticles,    .role = particles},
    {.type = objectType::type1035500,   .role = particles, .particleMode = 1, .applies = hasParticles},
    {.type = objectType::type1023467,   .role = particles, .particleMode = 1},
    {.type = pluginId::VolumeObject,  .role = geometry, .usesChildren = true, .build = buildVolumeNode},
    {.type = objectType::type1055907,   .role = cloner},
    {.type = objectType::type1055907,   .role = particles, .particleMode = 1},
    {.type = pluginId::ScatterObject, .role = particles, .particleMode = 1},
    {.type = objectType::type1041085,   .role = particles, .particleMode = 1},
    {.type = objectType::type1055135,   .role = particles, .particleMode = 1},
    {.type = objectType::turbulenceFd,  .role = geometry, .applies = isFog, .build = buildVolumeNode},
    {.type = objectType::turbulenceFd,  .role = particles, .applies = showsVoxels},
    {.type = objectType::xpGrid,        .role = geometry, .applies = isOn, .build = buildVolumeNode},
    {.type = objectType::fumeFx,        .role = geometry, .applies = isOn, .build = buildVolumeNode},
    {.type = objectType::volumeObject,  .role = geometry, .applies = isHostVolume<isFog>, .build = buildVolumeNode},
    {.type = objectType::volumeObject,  .role = particles, .applies = isHostVolume<showsVoxels>},
    {.type = objectType::ornatrix,      .role = hair, .build = buildHairNode},
    {.type = pluginId::GeodexObject,  .role = geometry, .build = buildGeodexNodes},
    {.type = pluginId::IvexLoader,    .role = geometry, .build = buildIvexLoaderNodes},
    {.type = pluginId::GeodexOp,      .role = geometry, .usesChildren = true, .build = buildGeodexNodes},
};
// clang-format on

} // namespace

Int32 ObjectRole::particleModeOf(const ObjectSettings& record) const {
    return particleMode ? particleMode : record.particleMode;
}

const ObjectRole* nextRole(const ObjectSettings& record, const ObjectRole* last) {
    const Int32 type = record.object->GetType();
    for (const ObjectRole* row = last ? last + 1 : std::begin(kRoles); row != std::end(kRoles); ++row) {
        if (row->type != type) continue;
        if (!last && !(isShown(record) && getPrmBool(record.object, objectParam::enabled, true))) return nullptr;
        if (!row->applies || row->applies(record)) return row;
    }
    return nullptr;
}

const ObjectRole* findBuilder(Int32 type) {
    if (type == objectType::polygon) return nullptr; // nearly always
    const auto found =
        std::ranges::find_if(kRoles, [&](const ObjectRole& row) { return row.type == type && row.build; });
    return found == std::end(kRoles) ? nullptr : found;
}

UsedUp::UsedUp(const ObjectSettings& record) : caches(record.usedUp), children(record.usedUp) {
    if (record.usedUp) return;
    for (const ObjectRole* row = nextRole(record, nullptr); row; row = nextRole(record, row)) {
        const Bool isSource = row->role == particles && row->particleModeOf(record) != 0;
        caches |= isSource || row->build;
        children |= isSource || row->usesChildren;
    }
}
