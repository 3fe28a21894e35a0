// Which engine node stands for which host object, and how the object was when the node was made. A later look at the
// scene tells from that whether nothing, the place alone, or more has to follow.
#pragma once

#include "c4d.h"
#include "lumora.h"

#include <memory>
#include <unordered_map>
#include <vector>

struct ObjectSettings;

enum class LinkChange : Int32 {
    none = 0,
    transform = 1,
    displacement = 2, // its material
    texture = 3,
    rebuild = 4,
    layer = 5, // values of the object layer
};

struct ObjectLink {
    String name;
    BaseLink link;                      // survives changes of the tree
    BaseObject* object = nullptr;       // as of the last update
    ObjectSettings* settings = nullptr; // of the present look at the scene
    Int64 passId = 0;                   // of the last look that met the object

    // ---- In the engine
    Lumora::ApiNode* engineNode = nullptr;   // what the group's input holds
    Lumora::ApiNode* geometryNode = nullptr; // mesh, or output of a loaded package
    Lumora::ApiNode* placementNode = nullptr;
    Bool loadedGraph = false; // the geometry came from a package
    Bool sharesMesh = false;  // the geometry belongs to another link
    Bool isGeodex = false;
    Int32 group = 0, input = -1;
    Int32 triangles = 0;

    // ---- What has changed
    LinkChange change = LinkChange::none;
    Bool matrixChanged = false;
    Bool rebuildMesh = false; // the mesh, not only its place
    Bool moving = false;      // has motion samples
    Bool meshDue = true;      // to be built by the next generation
    Bool isUpdated = false;   // since the engine last followed
    Vector signature;         // of the mesh

    // ---- The object's values when the node was last updated
    Matrix matrix;
    Int32 dataDirty = 0, matrixDirty = 0, structureDirty = 0, textureDirty = 0, materialDirty = 0;
    Float64 visibility = 1, ratio = 0;
    Bool cameraVisible = true, shadowVisible = true, dirtVisible = true, curvatureVisible = true;
    Bool needsObjectLayer = false;
    BaseMaterial* material = nullptr;
    const Int32* idOffsetSource = nullptr;
};

class ObjectLinker {
public:
    BaseDocument* document = nullptr; // in which the links are resolved
    Bool changed = false;             // an object went away
    std::vector<std::unique_ptr<ObjectLink>> links;
    std::vector<std::unique_ptr<ObjectLink>> removed; // gone objects whose engine nodes are still there

    // Gives every record its link, and drops the links of objects that have none any more.
    void follow(std::vector<ObjectSettings>& records, Int64 passId);
    ObjectLink* addLink(ObjectSettings& record, Lumora::ApiNode* node, Int64 passId);
    void clear();
    Int32 count() const { return Int32(links.size()); }

    ObjectLink* findByObject(const BaseObject* object);
    ObjectLink* findByNode(const Lumora::ApiItem* node); // any of the link's nodes
    BaseObject* findObjectOfNode(const Lumora::ApiItem* node);

    // Compares every object with its record; true when something is to follow.
    Bool updateLinks(Float64 divisor);
    Bool updateLink(const ObjectSettings& record, Float64 divisor); // the one of this record
    void purgeDeleted(Int64 passId);                                // objects that this look at the scene has not met
    void clearRemoved() { removed.clear(); }

    // What the engine has to follow.
    std::vector<ObjectLink*> getUpdated() const;
    Bool allUpdated = true;
    void clearUpdated();

private:
    static Bool update(ObjectLink& link, Float64 divisor, BaseObject* object);

    std::unordered_map<const BaseObject*, ObjectLink*> byObject;
    std::vector<ObjectLink*> updated; // unless all are
    std::size_t lastCount = 0;
};

extern std::unique_ptr<ObjectLinker> objectLinker; // of the full send

LinkChange updateObjectLink(ObjectLink& link, Float64 divisor, BaseObject* object);
