// Hair of the scene.
#pragma once

#include "c4d.h"
#include "lumora.h"

#include <memory>
#include <vector>

struct ObjectSettings;

class HairManager {
public:
    // The group node of all hair; the caller connects it to the input.
    Lumora::ApiNode* generate(BaseDocument* document, Lumora::ApiNode* parent, Int32 input, Float32 scale,
                              const std::vector<ObjectSettings>& sources, Bool motionBlur);
    void clear();
};

extern std::unique_ptr<HairManager> hairManager;
