// Instances: what they refer to becomes geometry once, however often it stands in the scene.
//
// "instGroup" → "BaseSct" with a place for every instance → "childGrp" → the meshes of the object referred to.
#pragma once

#include "core/engine/transform.h"
#include "core/objects/objectSettings.h"
#include "scene/geometry/geometryNodes.h"
#include "scene/motion/shutterSamples.h"
#include "scene/objectLinker.h"

#include <memory>
#include <unordered_map>

class InstanceCollector {
public:
    Bool reuseLinkedMeshes = false; // those that the object referred to has in the scene
    Bool exportMode = false;        // every mesh gets an object layer
    Int32 triangleCount = 0;

    // Finds the objects behind the instances. True: others than at the last look, or one of them has changed.
    Bool findAndCheckBaseObjects(BaseDocument* document, const std::vector<ObjectSettings>& instances, Bool force);
    // The three steps from there to the engine; the first two answer what has changed and the last the next input.
    Bool generateBaseMeshes(BaseDocument* document, Int32 input, Bool motionBlur, Bool live);
    void generateInstances(BaseDocument* document, const std::vector<ObjectSettings>& instances, Bool motionBlur);
    Int32 createInstanceGroup(Lumora::ApiNode* parent, Bool motionBlur);
    // The same for a whole scene, but for the last step.
    Int32 exportToSingleMesh(BaseDocument* document, Int32 input, const std::vector<ObjectSettings>& instances,
                             Bool motionBlur);

    void destroyNodes();
    void clear(); // when the engine's project was reset

private:
    // An object that instances refer to.
    struct Base {
        BaseLink link;
        ObjectSettings settings; // as the first instance has them, but for the object
        Int32 instanceCount = 0;
        std::vector<ObjectSettings> parts;
        ObjectLinker linker; // for the parts
        Lumora::ApiNode *scatterNode = nullptr, *childGroup = nullptr;
        std::vector<EngineMatrix> places; // of all instances, with motion blur each at all samples
        std::vector<Int32> ids;
    };

    using BaseMap = std::unordered_map<const BaseObject*, std::unique_ptr<Base>>;
    Base* addBase(BaseObject* object, const ObjectSettings& instance, BaseMap& before);
    void collectParts(Base& base, BaseObject* object, BaseObject* generator, Int32 index, const ObjectSettings& above);
    void destroyUnused();
    std::vector<EngineMatrix> invertPlaces(const Base& base, Bool live) const;
    void addInstance(Base& base, const ObjectSettings& instance) const;

    BaseDocument* document = nullptr;
    Int32 groupInput = 0;
    std::vector<std::unique_ptr<Base>> bases;   // in the order of the first reference
    std::vector<std::unique_ptr<Base>> retired; // their nodes are still there
    std::vector<Base*> baseOf;                  // each instance; null: it refers to nothing
    std::unique_ptr<ShutterSamples> shutter;
};

extern std::unique_ptr<InstanceCollector> instanceCollector;
