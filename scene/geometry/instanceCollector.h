// Instances: "instGroup" → "BaseSct" for each object that they refer to, with a place for every instance → the object.
#pragma once

#include "core/kept.h"
#include "scene/geometry/copiedObjects.h"

class ParticleManager;

class InstanceCollector : public CopiedObjects {
public:
    // Finds the objects behind the instances and particles. True: others than at the last look, or one of them has
    // changed.
    Bool findAndCheckBaseObjects(BaseDocument* document, const std::vector<ObjectSettings>& instances,
                                 ParticleManager& particles, Bool force);
    // The three steps from there to the engine; the first answers whether something has changed.
    Bool generateBaseMeshes(BaseDocument* document, Int32 input, Bool motionBlur, Bool live);
    void generateInstances(BaseDocument* document, const std::vector<ObjectSettings>& instances, Bool motionBlur);
    void createInstanceGroup(Lumora::ApiNode* parent, Bool motionBlur);
    void clear(); // when the engine's project was reset

private:
    void addInstance(CopiedObject& base, const ObjectSettings& instance, Int32 number) const;

    Int32 groupInput = 0;
    std::vector<CopiedObject*> baseOf; // each instance; null: it refers to nothing
    std::unique_ptr<ShutterSamples> shutter;
};

extern Kept<InstanceCollector> instanceCollector;
