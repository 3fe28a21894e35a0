// Particle sources and the engine nodes made from them.
#pragma once

#include "c4d.h"
#include "lumora.h"

struct ObjectSettings;

// A particle source, as the engine has it.
struct ParticleRecord {
    BaseLink link;
    Lumora::ApiNode* outputNode = nullptr; // null: not made yet
};

class ParticleManager {
public:
    void activate();
    void clear();

    // A look at the scene: every source, then whether anything changed; `pass` is the number of the look.
    void addObject(const ObjectSettings& source, Int64 pass);
    Bool checkChanges(BaseDocument* document, Int64 pass);
    void generate(BaseDocument* document, Lumora::ApiNode* parent, Int32 input, Bool motionBlur, Int64 pass);

    const ParticleRecord* findByObject(const BaseObject* object) const;
    BaseObject* findObjectOfNode(const Lumora::ApiItem* node);
};
