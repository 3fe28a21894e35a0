// Hair of the scene: host hair, and lines that render as hair.
#pragma once

#include "lumora.h"
#include "scene/objectLinker.h"

#include <memory>

// One source of hair, as arrays for the engine: strand after strand, in the object's space.
class HairObject {
public:
    explicit HairObject(const ObjectSettings& source) : settings(source) {}
    Bool prepare(BaseDocument* document, Float32 scale); // false: there is no hair

    std::vector<Lumora::Float3> positions;
    std::vector<Float32> widths; // of each position
    std::vector<Lumora::Float2> strandUvs;
    std::vector<Int32> strandPointCounts;

private:
    struct Widths {
        Float64 root, tip;
    };
    Widths readWidths() const;
    void readHair(BaseDocument* document);
    void readLine(const LineObject& line);
    void addPoint(const Vector& point, Float64 width);

    const ObjectSettings& settings;
    Float32 scale = 1;
};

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
