// Lights of the scene: each has a node graph of its own in the engine.
#pragma once

#include "core/kept.h"
#include "scene/geometry/meshData.h"

#include <map>
#include <memory>
#include <vector>

struct LightRecord;
struct ObjectSettings;

class LightCollector {
public:
    LightCollector();
    ~LightCollector();

    // Brings the group node of all lights in step with the records, and makes one when there is none. `changes` gets
    // what changed, as bits of EngineChange.
    Lumora::ApiNode* createLightMeshes(BaseDocument* document, Lumora::ApiNode* group,
                                       const std::vector<ObjectSettings>& lights, Int32& changes, Float32 scale);
    void createShapeMeshes(Float64 scale); // once
    Bool isEmpty() const { return records.empty(); }
    void clear();

    Lumora::ApiNodeGraph* findGraph(const BaseObject* light) const; // null: it is not in the engine
    BaseObject* findObjectOfNode(const Lumora::ApiItem* node) const;

private:
    void matchRecords(const std::vector<ObjectSettings>& lights);

    std::map<Int32, MeshData> shapes; // by the primitive of the host
    std::vector<std::unique_ptr<LightRecord>> records;
    BaseDocument* document = nullptr;
};

extern Kept<LightCollector> lightCollector;
extern Kept<std::vector<ObjectSettings>> sceneLights; // as of the last look
