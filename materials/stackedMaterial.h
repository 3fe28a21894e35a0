// Materials laid over each other on one material slot of a mesh.
#pragma once

#include "c4d.h"
#include "lumora.h"

#include <vector>

struct ObjectSettings;
struct TextureSelection;

constexpr std::uintptr_t kStackedGraphMark = 101;    // plug-in data of the graphs made here
constexpr const char* kStackedGraphText = "Stacked"; // the same for files, which keep only text

// The tag whose coordinates the mesh gets: the lowest one that wants those of the mesh, else the lowest of all. The
// textures of the others bring their projection along.
BaseTag* getMeshTag(const TextureSelection& selection);

// What is laid over each other behind such an input, the uppermost first; none: something else.
std::vector<BaseMaterial*> getStackedMaterials(const Lumora::ApiNode* output);

// Puts the tags of the selection on the mesh's input at `pin`, the first one below.
void createStackedMaterial(const ObjectSettings& record, const TextureSelection& selection, Lumora::ApiNode& mesh,
                           Int32 pin);
