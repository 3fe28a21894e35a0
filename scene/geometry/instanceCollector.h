// Instances: what they refer to becomes geometry once, however often it stands in the scene.
//
// "instGroup" → "BaseSct" with a place for every instance → "childGrp" → the meshes of the object referred to. Where
// instances stand below that object too, "nestedGrp" holds "childGrp" and a placement of each object behind them.
#pragma once

#include "core/engine/transform.h"
#include "core/objects/objectSettings.h"
#include "scene/geometry/geometryNodes.h"
#include "scene/motion/shutterSamples.h"
#include "scene/objectLinker.h"

#include <map>
#include <memory>
#include <vector>

class InstanceCollector {
public:
    Bool reuseLinkedMeshes = false; // those that the object referred to has in the scene
    Bool exportMode = false;        // every mesh gets an object layer
    Int32 triangleCount = 0;

    // Finds the objects behind the instances. True: others than at the last look, or one of them has changed.
    Bool findAndCheckBaseObjects(BaseDocument* document, const std::vector<ObjectSettings>& instances, Bool force);
    // The same where the instances themselves are as before. False: there is nothing to find.
    Bool haveObjectsChanged() const { return countObjectChanges() != objectChanges; }
    // The three steps from there to the engine; the first two answer what has changed and the last the next input.
    Bool generateBaseMeshes(BaseDocument* document, Int32 input, Bool motionBlur, Bool live);
    void generateInstances(BaseDocument* document, const std::vector<ObjectSettings>& instances, Bool motionBlur);
    Int32 createInstanceGroup(Lumora::ApiNode* parent, Bool motionBlur);
    void clear(); // when the engine's project was reset

private:
    struct Base;
    // Instances of one object below another object.
    struct Nested {
        Base* base;
        std::vector<EngineMatrix> places; // in the space of the object above
        friend Bool operator==(const Nested&, const Nested&) = default;
    };
    // An object that instances refer to, once for each look that they give it.
    struct Base {
        BaseLink link;
        UInt64 look = 0;
        ObjectSettings settings; // as the first instance has them, but for the object
        Int32 instanceCount = 0; // in the scene itself
        Bool isOpen = false;     // its parts are being collected
        std::vector<ObjectSettings> parts;
        std::vector<Nested> nested;
        ObjectLinker linker; // for the parts
        Lumora::ApiNode *scatterNode = nullptr, *childGroup = nullptr, *nestedGroup = nullptr;
        std::vector<Lumora::ApiNode*> nestedNodes;
        std::vector<EngineMatrix> places; // of all instances, with motion blur each at all samples
        std::vector<Int32> ids;

        Lumora::ApiNode* getContent() const { return nested.empty() ? childGroup : nestedGroup; }
    };

    using BaseKey = std::pair<const BaseObject*, UInt64>; // and its look
    Base* findBase(const ObjectSettings& instance);       // null: it refers to nothing
    void collectBase(Base& base, BaseObject* object, const ObjectSettings& instance);
    void addNested(Base& base, const ObjectSettings& instance);
    static void connectNested(Base& base);
    UInt64 countObjectChanges() const;
    void destroyUnused();
    std::vector<EngineMatrix> invertPlaces(const Base& base, Bool live) const;
    void addInstance(Base& base, const ObjectSettings& instance) const;

    BaseDocument* document = nullptr;
    Int32 groupInput = 0;
    std::vector<std::unique_ptr<Base>> bases;        // in the order of the first reference
    std::vector<std::unique_ptr<Base>> retired;      // their nodes are still there
    std::vector<Base*> baseOf;                       // each instance; null: it refers to nothing
    std::map<BaseKey, std::unique_ptr<Base>> former; // of the last look, until this one meets them
    std::map<BaseKey, Base*> known;                  // of this look
    Bool nestedChanged = false;
    UInt64 objectChanges = 0; // as of the last look
    std::unique_ptr<ShutterSamples> shutter;
};

extern std::unique_ptr<InstanceCollector> instanceCollector;
