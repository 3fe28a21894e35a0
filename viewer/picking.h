// What a hit of the engine's pick is to the user. GUI thread.
#pragma once

#include "c4d.h"
#include "lumora.h"

#include <vector>

void showObjectsAgain();                                   // after an edit that the live render does not look for
void tellNothingThere();                                   // after a pick that the user made on purpose
BaseObject* findPickedObject(const Lumora::ApiNode* node); // as the object manager shows it; null: of no object

// Something under the mouse.
struct PickedItem {
    String name;
    String label;                         // "[Geo]", "[Hair]", "[Volume]" or "[Light]"
    std::vector<BaseMaterial*> materials; // several where they are laid over each other: the uppermost first
    Lumora::ApiRenderEngine::PickIntersection hit;
};

// What a pick takes. Any bit takes geometry and volumes with a material; hair always counts.
enum PickFilter : Int32 {
    pickOne = 2, // alone: the first thing only
    pickLights = 4,
    pickVolumes = 8, // also those without a material
    pickDropTarget = pickOne | pickVolumes,
    pickAll = 0xffff,
};

// At image coordinates.
Int32 pickItems(std::vector<PickedItem>& items, Int32 filter, Bool firstOnly, Float64 x, Float64 y);
// 0 nothing, 1 a mesh with a known host object, 2 one without, else the type of the node.
Int32 getPickIntersection(Lumora::ApiRenderEngine::PickIntersection& hit, Float64 x, Float64 y);
// The uppermost one, or that which the user chooses.
BaseMaterial* pickMaterial(Int32 filter, Float64 x, Float64 y, Bool asks = false);
BaseObject* pickObject(Bool select, Vector& position, Float64 x, Float64 y, Float64 viewX, Float64 viewY);
void assignMaterialAtPoint(BaseMaterial* material, Float64 x, Float64 y, Float64 viewX, Float64 viewY);
Bool pickFocus(Float64 x, Float64 y);
