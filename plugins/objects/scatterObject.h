// The scatter object: its clones, placed over a surface.
#pragma once

#include "plugins/objects/sceneObject.h"

class ScatterObject : public ObjectData {
public:
    // The object's enabled children, in their order; without one there is one clone that stands for no object.
    struct Clone {
        std::vector<Matrix> matrices; // of its samples, in the world
        std::vector<Int32> sampleIds; // their numbers among all samples
    };
    std::vector<Clone> clones;
    std::vector<Vector> sampleColors; // one for each sample
};
