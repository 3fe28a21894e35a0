// Particle sources and the engine nodes made from them: each shows copies of some objects at the places that it says.
//
// "Particles" → "SctGroup" of each source → "cloneSct" with a place for every copy → "ObjGroup" → the meshes of the
// object that is copied.
#pragma once

#include "core/objects/objectSettings.h"
#include "scene/motion/shutterSamples.h"
#include "scene/objectLinker.h"
#include "scene/particles/particlePlaces.h"

#include <memory>
#include <vector>

// A particle source, as the engine has it.
struct ParticleRecord {
    // An object that shows in the copies: one that is copied, or what an instance below it refers to.
    struct Source {
        BaseLink link;
        std::size_t copied = 0;            // among the objects
        Matrix place;                      // within that one
        std::vector<ObjectSettings> parts; // what renders of it, each in its place relative to the object
        ObjectLinker linker;
        Lumora::ApiNode *copies = nullptr, *group = nullptr;
        Lumora::ApiNode *placeholder = nullptr, *layer = nullptr; // where there is no object
    };

    const std::vector<BaseObject*>& objects() const { return copies.objects; }
    const std::vector<ParticlePlaces>& places() const; // of each object, or of the placeholder
    UInt64 generation() const;                         // of the places

    // What it was read from: another one needs another look at its particles and at what they show.
    struct Origin {
        BaseTime time;
        LinkSource source;
        UInt64 changes = 0;
        friend Bool operator==(const Origin&, const Origin&) = default;
    };
    Origin readOrigin() const;

    struct Looks { // of the placeholder
        const BaseMaterial* material = nullptr;
        ObjectLayerSettings layer;
        friend Bool operator==(const Looks&, const Looks&) = default;
    } looks;

    BaseLink link;
    ObjectSettings settings;
    Origin origin;
    ParticleCopies copies;      // scatter objects keep their places themselves
    UInt64 copiesRead = 0;      // grows with each change
    Int64 passId = 0;           // of the last look that met it
    UInt64 builtGeneration = 0; // of the places in the engine
    Bool isRead = true;         // since the last look
    Bool changed = true;
    std::vector<std::unique_ptr<Source>> sources;
    std::size_t sourceCount = 0;           // at the last look; the others are left over
    Lumora::ApiNode* outputNode = nullptr; // null: not made yet
};

class ParticleManager {
public:
    void clear(); // when the engine's project was reset

    // A look at the scene: every source, then whether anything changed; `pass` is the number of the look.
    void addObject(const ObjectSettings& source, Int64 pass);
    void forgetSources(); // the next look reads all of them
    Bool checkChanges(BaseDocument* document, Int64 pass);
    void generate(BaseDocument* document, Lumora::ApiNode* parent, Int32 input, const ShutterSamples& shutter,
                  Int64 pass);

    const ParticleRecord* findByObject(const BaseObject* object) const;
    BaseObject* findObjectOfNode(const Lumora::ApiItem* node);

private:
    void followSources(ParticleRecord& record) const;
    static void destroy(ParticleRecord& record);
    void build(ParticleRecord& record, const ShutterSamples& shutter) const;

    BaseDocument* document = nullptr;
    std::vector<std::unique_ptr<ParticleRecord>> records;
    Int64 lastPass = -1;
};
