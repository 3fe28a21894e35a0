// Hair of the scene: host hair, lines that render as hair, and hair of other plug-ins.
#pragma once

#include "core/objects/objectSettings.h"
#include "lumora.h"

#include <memory>

// One source of hair, as arrays for the engine.
class HairObject {
public:
    explicit HairObject(const ObjectSettings& source) : settings(source) {}
    Bool prepare(BaseDocument* document, Float32 scale); // fills the arrays; false: there is no hair

    std::vector<Lumora::Float3> positions; // strand after strand, in the engine's units

private:
    ObjectSettings settings;
};

class HairManager {
public:
    Bool forceObjectLayer = false; // every source gets an object layer

    // A look at the scene: whether the hair differs from what the engine has.
    Bool checkChanges(const std::vector<ObjectSettings>& sources);
    // The group node of all hair; the caller connects it to the input.
    Lumora::ApiNode* generate(BaseDocument* document, Lumora::ApiNode* parent, Int32 input, Float32 scale,
                              const std::vector<ObjectSettings>& sources, Bool motionBlur);
    void clear();
};

extern std::unique_ptr<HairManager> hairManager;
