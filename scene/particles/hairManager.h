// Hair of the scene: host hair, and lines that render as hair.
#pragma once

#include "core/kept.h"
#include "lumora.h"
#include "scene/motion/shutterSamples.h"
#include "scene/objectLinker.h"

#include <memory>

class HairManager {
public:
    // A look at the scene: whether the hair differs from what the engine has. All sources, or those that were read
    // again.
    Bool checkChanges(std::vector<ObjectSettings>& sources, Int64 pass);
    Bool knows(const std::vector<ObjectSettings*>& sources); // false: one of them is new
    Bool checkEdits(const std::vector<ObjectSettings*>& sources);
    // Brings the input of the main group in step with the last look; true: something changed.
    Bool generate(Lumora::ApiNode& mainGroup, Int32 input, const ShutterSamples& shutter, Bool live);
    void clear(); // when the engine's project was reset
    BaseObject* findObjectOfNode(const Lumora::ApiItem* node) { return linker.findObjectOfNode(node); }

private:
    ObjectLinker linker;
};

extern Kept<HairManager> hairManager;
