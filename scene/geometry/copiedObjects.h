// Objects that show through copies: instances, particles, or what is scattered. Each becomes geometry once, however
// often it stands in the scene.
//
// "childGrp" → the meshes of the object. Where copies stand below it too, "nestedGrp" holds "childGrp" and a placement
// of each object behind them.
#pragma once

#include "core/engine/transform.h"
#include "core/objects/objectSettings.h"
#include "scene/motion/shutterSamples.h"
#include "scene/objectLinker.h"
#include "scene/particles/particlePlaces.h"

#include <map>
#include <memory>
#include <vector>

// Once for each look that its copies give it.
struct CopiedObject {
    // Copies of one object below another one.
    struct Nested {
        CopiedObject* object;
        std::vector<EngineMatrix> places; // in the space of the object above
        std::vector<Int32> ids;
        std::size_t source = 0; // number of the particle source that places them, from 1; 0: instances
        std::size_t copied = 0; // among the objects of that source
        friend Bool operator==(const Nested&, const Nested&) = default;
    };
    struct Source {
        BaseLink link;
        ObjectSettings settings;
        ParticleCopies copies;
    };

    BaseLink link;
    Bool isPlaceholder = false; // for particles without an object
    UInt64 look = 0;
    ObjectSettings settings; // as the first copy has them, but for the object
    Bool isOpen = false;     // its parts are being collected
    std::vector<ObjectSettings> parts;
    std::vector<Nested> nested;
    std::vector<Source> sources; // of particles below it
    ObjectLinker linker;         // for the parts

    Lumora::ApiNode *childGroup = nullptr, *nestedGroup = nullptr;
    Lumora::ApiNode *placeholder = nullptr, *layer = nullptr;
    std::vector<Lumora::ApiNode*> nestedNodes;

    // Where instances in the scene itself show it; with motion blur each at all samples.
    Lumora::ApiNode* scatterNode = nullptr;
    Int32 instanceCount = 0;
    std::vector<EngineMatrix> places;
    std::vector<Int32> ids;

    Lumora::ApiNode* getContent() const { return nested.empty() ? childGroup : nestedGroup; }
    Bool shows(const Lumora::ApiItem* node);
};

BaseObject* getReference(const BaseObject& instance, const BaseDocument* document); // null: it shows nothing

class CopiedObjects {
public:
    Bool reuseLinkedMeshes = false; // those that the object has in the scene
    Int32 triangleCount = 0;

    // A look at the scene asks for every object that is copied in it, or for a placeholder with null, and says what
    // copies it.
    void beginLook(BaseDocument* document);
    const std::shared_ptr<CopiedObject>& find(BaseObject* object, const ObjectSettings& copy);
    Bool endLook(); // true: others than at the last look, or one of them has changed
    // The same where the copies themselves are as before. False: there is nothing to find.
    Bool haveChanged() const { return sumChanges() != changes; }

    Bool generate(const ShutterSamples& shutter, Bool live); // true: something changed
    void clear();                                            // when the engine's project was reset

protected:
    BaseDocument* document = nullptr;
    std::vector<std::shared_ptr<CopiedObject>> objects; // in the order of the first copy

private:
    using Key = std::pair<const BaseObject*, UInt64>; // and its look
    void collect(CopiedObject& copied, BaseObject* object, const ObjectSettings& copy);
    void addInstance(CopiedObject& above, const ObjectSettings& instance);
    void addParticles(CopiedObject& above, const BaseObject& object, const ObjectSettings& settings);
    static void connectNested(CopiedObject& copied, const ShutterSamples& shutter);
    UInt64 sumChanges() const;
    void destroyUnused();

    std::vector<std::shared_ptr<CopiedObject>> retired;  // their nodes are still there
    std::map<Key, std::shared_ptr<CopiedObject>> former; // of the last look, until this one meets them
    std::map<Key, std::shared_ptr<CopiedObject>> known;  // of this look
    Int32 depth = 0;                                     // of the copies that are being collected
    Bool isTooDeepTold = false;
    Bool changed = false; // as of this look
    UInt64 changes = 0;   // as of the last look
};
