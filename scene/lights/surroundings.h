// What stands around the meshes of a scene: lights, skies, suns and the pictures behind and before it.
#pragma once

#include "core/objects/objectSettings.h"

#include <array>

struct Surroundings {
    std::vector<ObjectSettings> lights;
    std::vector<BaseObject*> dark; // omni and spot lights without a light tag do not shine
    // The scene has two environments: the one that lights it, and the one that the camera sees. For each the first sky
    // and sun that say so.
    std::array<BaseObject*, 2> skies{}, suns{};
    BaseObject *background = nullptr, *foreground = nullptr;

    explicit Surroundings(BaseDocument* document);

private:
    void add(const ObjectSettings& record);
    void addLight(const ObjectSettings& record);
};

// Bring the engine in step, for a send as for an edit: with the skies and suns, and with `sceneLights`. What changed,
// as bits of EngineChange.
Int32 updateEnvironments(const BaseDocument& document, const Surroundings& around);
Int32 updateLights(BaseDocument* document);
