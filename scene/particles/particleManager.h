// Particle sources and the engine nodes made from them: each shows copies of some objects at the places that it says.
//
// "Particles" → "SctGroup" of each source → "cloneSct" with a place for every copy → the object that is copied.
#pragma once

#include "scene/geometry/copiedObjects.h"
#include "scene/particles/particlePlaces.h"

#include <memory>
#include <vector>

// A particle source, as the engine has it.
struct ParticleRecord {
    // What it was read from: another one needs another look at its particles.
    struct Origin {
        LinkSource source;
        UInt64 changes = 0;
        friend Bool operator==(const Origin&, const Origin&) = default;
    };
    Origin readOrigin() const;
    const std::vector<ParticlePlaces>& places() const { return placesOf(*settings.object, copies); }

    BaseLink link;
    ObjectSettings settings;
    Origin origin;
    ParticleCopies copies;
    Int32 firstNumber = 0;                            // among all clones whose colours count
    Bool isMet = false;                               // by the last look
    Bool changed = true;                              // the places
    std::vector<std::shared_ptr<CopiedObject>> shown; // each object, or the placeholder
    std::vector<Lumora::ApiNode*> nodes;              // a placement for each
    Lumora::ApiNode* outputNode = nullptr;            // null: not made yet
};

class ParticleManager {
public:
    void clear(); // when the engine's project was reset

    // A look at the scene: every source, then whether anything changed. In between the objects have to be found again
    // when one of the sources says so.
    void beginLook();
    Bool addObject(const ObjectSettings& source);
    void findObjects(CopiedObjects& objects);
    Bool hasChanged() const;
    void generate(Lumora::ApiNode* parent, Int32 input, const ShutterSamples& shutter);

    const ParticleRecord* findByObject(const BaseObject* object) const;
    BaseObject* findObjectOfNode(const Lumora::ApiItem* node);

private:
    static void build(ParticleRecord& record, const ShutterSamples& shutter);

    std::vector<std::unique_ptr<ParticleRecord>> records;
};
