// Which engine nodes stand for which host object, and what they were made from. A later look at the scene compares the
// whole of that: whatever changes an object changes something in it.
#pragma once

#include "c4d.h"
#include "core/objects/objectSettings.h"
#include "lumora.h"

#include <memory>
#include <unordered_map>
#include <vector>

// What an object's nodes were made from.
struct LinkSource {
    // How the mesh is covered and refined.
    struct Looks {
        Int32 textureDirty = -1;
        UInt64 layerDirty = 0; // of materials that lie over each other, which are copies
        GeometrySettings geometry;
        const BaseMaterial* material = nullptr;
        std::vector<const BaseMaterial*> selected; // those of polygon selections: one may be deleted
        std::vector<Matrix> projections;           // from where texture tags project, seen from the object
        Int32 clone = -1, clones = 0;              // its number among those that have colours
        friend Bool operator==(const Looks&, const Looks&) = default;
    };
    // Another one needs another mesh; for another place or layer the nodes above it are enough.
    struct Shape {
        UInt64 dataDirty = 0, structureDirty = 0;
        Looks looks;
        friend Bool operator==(const Shape&, const Shape&) = default;
    } shape;
    Matrix place;
    UInt64 matrixDirty = 0; // counts tags too
    ObjectLayerSettings layer;
    friend Bool operator==(const LinkSource&, const LinkSource&) = default;
};

// `clones` is the number of all that have colours.
LinkSource readSource(const ObjectSettings& record, Int32 clones);

struct ObjectLink {
    String name;
    BaseLink link;                      // survives changes of the tree
    BaseObject* object = nullptr;       // as of the last look that met it
    ObjectSettings* settings = nullptr; // of the present look at the scene
    Int64 passId = 0;                   // of the last look that met the object
    LinkSource source;

    // ---- In the engine
    Lumora::ApiNode* placement = nullptr;    // what the group's input holds
    Lumora::ApiNode* geometryNode = nullptr; // mesh, or output of a loaded package
    Lumora::ApiNode* layerMap = nullptr;
    Bool loadedGraph = false; // the geometry came from a package
    Bool sharesMesh = false;  // the geometry belongs to another link
    Bool isSampled = false;   // the place has samples of its motion
    Int32 group = 0, input = -1;
    Int32 triangles = 0;

    // ---- What has changed
    Bool meshDue = true;    // to be built by the next generation
    Bool isUpdated = false; // since the engine last followed
    Bool moving = false;    // has motion samples
    UInt64 signature = 0;   // of the mesh, and how it looked, when it was built
    LinkSource::Looks builtLooks;
};

class ObjectLinker {
public:
    Bool changed = false; // an object went away
    std::vector<std::unique_ptr<ObjectLink>> links;
    std::vector<std::unique_ptr<ObjectLink>> removed; // gone objects whose engine nodes are still there

    // Gives every record its link, and drops the links of objects that have none any more.
    void follow(std::vector<ObjectSettings>& records, Int64 passId);
    void clear();
    Int32 count() const { return Int32(links.size()); }

    ObjectLink* findByObject(const BaseObject* object);
    ObjectLink* findByNode(const Lumora::ApiItem* node);       // any of the link's nodes, or in their graph
    BaseObject* findObjectOfNode(const Lumora::ApiItem* node); // null too when it was deleted since

    // Compares every object with what its nodes were made from; true when something is to follow.
    Bool updateLinks(Int32 clones);
    Bool updateLink(const ObjectSettings& record, Int32 clones); // the one of this record
    void clearRemoved() { removed.clear(); }

    // What the engine has to follow.
    std::vector<ObjectLink*> getUpdated() const;
    Bool allUpdated = true;
    void clearUpdated();

private:
    ObjectLink* addLink(ObjectSettings& record);
    void purgeDeleted(Int64 passId); // objects that this look at the scene has not met
    static Bool update(ObjectLink& link, Int32 clones);

    std::unordered_map<const BaseObject*, ObjectLink*> byObject;
    std::vector<ObjectLink*> updated; // unless all are
    std::size_t lastCount = 0;
};
