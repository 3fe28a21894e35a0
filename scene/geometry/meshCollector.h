// Host geometry as an engine mesh: one object in its own space, or a whole group in the world's.
#pragma once

#include "core/kept.h"
#include "core/objects/objectSettings.h"
#include "scene/geometry/meshArrays.h"

#include <optional>

class TexProjection;

class MeshCollector {
public:
    Lumora::ApiNode* meshNode = nullptr; // belongs to the project's graph
    Int32 triangleCount = 0;             // of the last mesh that was handed over

    // The sample times of vertex motion blur. Each mesh keeps a copy, which loses the times at which nothing moved.
    void setMotionSampling(const Lumora::ApiTimeSampling& times, Float64 fps);
    std::optional<Float64> presentFrame; // at which somebody may have given the object another shape than its keys do

    // One object: null when it has no mesh. The second call hands the arrays over and connects the materials.
    Lumora::ApiNode* createMeshNode(const ObjectSettings& record, Bool vertexMotion, Float32 scale);
    Bool setNodeAttributes(const ObjectSettings& record);

    // A group of objects as one mesh, and the same for it.
    Lumora::ApiNode* collectSingleMesh(const std::vector<ObjectSettings>& group, Float32 scale);
    void connectMaterials();

    // Changes with the mesh and the tags of the object.
    static UInt64 meshSignature(const ObjectSettings& record);

    void freeBuffers();

private:
    // A vertex map or vertex colours as values of the corners.
    struct MeshAttribute {
        String name;
        BaseTag* tag = nullptr;
        Bool isMap = false; // one number, not three
    };
    // The coordinates that a texture tag gives to the polygons that it covers.
    struct UvwLayer {
        const UVWTag* uvws;
        Vector shift, tiles;
        Lumora::Float3 at(Int32 polygon, Int32 corner) const;
    };
    struct PolygonUvRecord {
        Int32 slot = 0;   // of the material
        Int32 layer = -1; // none: no coordinates
    };
    struct Coverage; // of one object's polygons by texture tags

    void writeObject(const ObjectSettings& record, PolygonObject& mesh, Int32 index, const Coverage& coverage);
    void writeCloneUvs(const ObjectSettings& record, Int32 index, Int32 corners);
    void findAttributes(const ObjectSettings& record);
    void uploadAttributes(const PolygonObject& mesh, Int32 corners);
    void addVelocities(const ObjectSettings& record, Bool& blurredByMaps);
    void addVertexMotion(const ObjectSettings& record, const PolygonObject& mesh);
    void upload(Int32 objectCount);
    void connectSlots();

    std::optional<Lumora::ApiTimeSampling> timeSampling;
    Float64 frameRate = 25;
    Float32 scale = 1;
    Bool inWorld = false; // and not in the space of the object

    MeshArrays arrays;
    MeshBuffer<Lumora::Float3> velocities, cloneUvs;
    MeshBuffer<Int32> cloneUvIndices;
    std::vector<Lumora::Float3> pointSamples;
    std::vector<MeshAttribute> attributes;
    Int32 groupObjects = 0;
    std::vector<BaseMaterial*> slotMaterials; // of slot 1 and on
};

extern Kept<MeshCollector> meshCollector;
