// Hair of the scene: host hair, and lines that render as hair.
#pragma once

#include "lumora.h"
#include "scene/objectLinker.h"

#include <memory>

class HairManager {
public:
    Bool forceObjectLayer = false; // every source gets an object layer

    // A look at the scene: whether the hair differs from what the engine has.
    Bool checkChanges(std::vector<ObjectSettings>& sources, Int64 pass);
    // Brings the input of the main group in step with the last look; true: something changed.
    Bool generate(BaseDocument* document, Lumora::ApiNode& mainGroup, Int32 input, Bool motionBlur, Bool live);
    void clear(); // when the engine's project was reset
    BaseObject* findObjectOfNode(const Lumora::ApiItem* node) { return linker.findObjectOfNode(node); }

private:
    ObjectLinker linker;
};

extern std::unique_ptr<HairManager> hairManager;
