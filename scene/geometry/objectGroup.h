// Host objects as the inputs of an engine group: each a placement with the object's mesh below, and an object layer
// between the two where its settings ask for one.
#pragma once

#include "core/engine/transform.h"
#include "scene/geometry/geometryNodes.h"
#include "scene/motion/shutterSamples.h"
#include "scene/objectLinker.h"

class ObjectGroup {
public:
    ObjectGroup(const ShutterSamples& shutter, Bool live) : shutter(shutter), live(live) {}

    // The objects stand relative to this one, which may move itself.
    void setParent(const std::vector<EngineMatrix>& inverses) { parentInverses = inverses; }
    // Takes the mesh of an object from here when it has one.
    void shareMeshesOf(ObjectLinker* table) { shared = table; }
    void layerAll() { everyLayer = true; }

    // Brings the links in step with their records, and the group with the links. True: something changed.
    Bool build(Lumora::ApiNode& group, ObjectLinker& linker);
    Int32 meshCount = 0; // built, over all calls
    const char* nameOfPlacements = "";

    // What is left of objects that went away.
    static void destroyRemoved(ObjectLinker& linker, NodeSet& nodes);

private:
    Bool isDue(ObjectLink& link) const;
    Bool buildGeometry(const std::vector<ObjectLink*>& links);
    void buildMesh(ObjectLink& link) const; // any number at once
    Bool takeSharedMesh(ObjectLink& link) const;
    static void finishGeometry(ObjectLink& link);
    Bool connect(ObjectLink& link);
    Bool place(ObjectLink& link);
    static Bool connectInputs(Lumora::ApiNode& group, const ObjectLinker& linker);
    void sampleMotion(ObjectLink& link, std::vector<EngineMatrix>& matrices, std::vector<Float64>& frames);

    const ShutterSamples& shutter;
    const Bool live;
    Bool everyLayer = false;
    ObjectLinker* shared = nullptr;
    std::vector<EngineMatrix> parentInverses;
};

// Of an object in a scene of this scale. Meshes have their z axis turned in their own space too.
EngineMatrix toEnginePlace(Matrix matrix);
EngineMatrix multiply(const EngineMatrix& a, const EngineMatrix& b); // applies b first
EngineMatrix invertMatrix(const EngineMatrix& matrix);               // a singular one stays as it is
