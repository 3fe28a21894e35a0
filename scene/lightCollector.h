// Lights and glowing objects of the scene.
#pragma once

#include "c4d.h"
#include "lumora.h"

#include <memory>
#include <vector>

struct ObjectSettings;

class LightCollector {
public:
    // Brings the group node of all lights in step with the records, and makes one when there is none. `changes` gets
    // what changed, as bits of the export flags.
    Lumora::ApiNode* createLightMeshes(BaseDocument* document, Lumora::ApiNode* group,
                                       const std::vector<ObjectSettings>& lights, Int32& changes, Float32 scale);
    void createShapeMeshes(Float64 scale); // once
    Bool isEmpty() const;
    void clear();
};

extern std::unique_ptr<LightCollector> lightCollector;
