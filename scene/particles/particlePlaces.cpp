#include "scene/particles/particlePlaces.h"

#include "core/nodes/parameter.h"
#include "core/objects/xParticles.h"
#include "res/description/LumoraObjectTag.h"
#include "scene/sceneWalk.h"

#include <algorithm>

namespace {

// The objects that the tag lists.
void readListedObjects(const ObjectSettings& source, ParticleCopies& copies) {
    if (source.objectTag)
        for (BaseList2D* node :
             getInExcludeObjects(source.object->GetDocument(), source.objectTag, objectTagParam::particleObjects))
            if (node->IsInstanceOf(baseType::object) && getPrmBool(node, objectParam::enabled, true))
                copies.objects.push_back(static_cast<BaseObject*>(node));
    copies.places.resize(std::max<std::size_t>(copies.objects.size(), 1));
}

// Every particle shows every object.
void readEmitter(const ObjectSettings& source, ParticleCopies& copies) {
    readListedObjects(source, copies);
    const auto* tag = static_cast<const ParticleTag*>(source.object->GetTag(tagType::particles));
    if (!tag) return;
    constexpr Int32 kShown = particleFlag::particleVisible | particleFlag::particleAlive;
    ParticlePlaces& first = copies.places.front();
    for (Int32 i = 0; i < tag->GetDataCount(); ++i) {
        const Particle& particle = tag->GetData()[i];
        if ((particle.flags & kShown) != kShown) continue;
        first.sampleIds.push_back(Int32(first.sampleIds.size()));
        first.matrices.push_back(MatrixMove(particle.position));
    }
    std::fill(copies.places.begin() + 1, copies.places.end(), first);
}

// Each particle shows one object: the one with the number of its group, or all in turn.
void readXParticles(const ObjectSettings& source, ParticleCopies& copies) {
    readListedObjects(source, copies);
    const Int32 count = xpGetParticleCount(source.object);
    Bool hasGroups = false;
    for (Int32 i = 0; i < count; ++i)
        if (const XpParticle* particle = xpGetParticle(source.object, i)) hasGroups |= xpGetParticleGroup(particle) > 0;
    const Bool byGroup =
        hasGroups && (!source.objectTag || getPrmBool(source.objectTag, objectTagParam::placedByGroup, false));
    for (Int32 i = 0; i < count; ++i) {
        const XpParticle* particle = xpGetParticle(source.object, i);
        if (!particle) continue;
        const Int32 place = byGroup ? xpGetParticleGroup(particle) - 1 : i % Int32(copies.places.size());
        if (place < 0 || place >= Int32(copies.places.size())) continue;
        copies.places[std::size_t(place)].sampleIds.push_back(i);
        copies.places[std::size_t(place)].matrices.push_back(
            resize(xpGetParticleMatrix(particle), xpGetParticleRadius(particle)));
    }
}

// What a cloner has made: instances of many places, and plain copies.
void readClones(BaseObject* clone, const InstanceLibrary& library, Int32 base, ParticleCopies& copies) {
    ParticlePlaces places;
    BaseObject* shown = clone;
    const auto add = [&](const Matrix& matrix) {
        places.sampleIds.push_back(base + Int32(copies.objects.size() + places.sampleIds.size()));
        places.matrices.push_back(matrix);
    };
    if (clone->GetType() == objectType::instance &&
        getPrmInt(clone, instanceParam::mode, 0) == instanceParam::modeMultiInstance) {
        BaseObject* reference = library.getReference(clone);
        if (reference) shown = reference;
        add(reference ? reference->GetMg() : library.getMatrix(clone, -1));
        for (Int32 i = 0; i < library.getCount(clone); ++i) add(library.getMatrix(clone, i));
    } else if (clone->GetType() == objectType::null) {
        for (BaseObject* below = clone->GetDown(); below; below = below->GetNext())
            readClones(below, library, base, copies);
        return;
    } else {
        add(clone->GetMg());
    }
    copies.objects.push_back(shown);
    copies.places.push_back(std::move(places));
}

void readCloner(const ObjectSettings& source, ParticleCopies& copies) {
    const auto* library = static_cast<const InstanceLibrary*>(CheckLib(hostLibrary::instanceLibrary));
    if (library && source.object->GetCache())
        readClones(source.object->GetCache(), *library, source.idOffsetSource ? *source.idOffsetSource : 0, copies);
}

struct Reader {
    Int32 type;
    void (*read)(const ObjectSettings& source, ParticleCopies& copies);
};
constexpr Reader kReaders[] = {
    {objectType::emitter, readEmitter},    {objectType::xParticles, readXParticles},
    {objectType::cloner, readCloner},      {objectType::type1023467, readCloner},
    {objectType::type1035500, readCloner}, {objectType::type1055135, readCloner},
    {objectType::type1055907, readCloner},
};

} // namespace

Bool readParticles(const ObjectSettings& source, ParticleCopies& copies) {
    const auto* reader = std::ranges::find(kReaders, source.object->GetType(), &Reader::type);
    if (reader == std::end(kReaders)) return false;
    reader->read(source, copies);
    return true;
}

Matrix resize(Matrix particle, Float radius) {
    for (Vector* axis : {&particle.v1, &particle.v2, &particle.v3}) *axis = *axis * radius;
    return particle;
}
