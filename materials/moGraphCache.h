// The colours of clones. All clones are numbered in one row; the engine gets their colours as an image with a pixel for
// each, which materials look up by the clone's number.
#pragma once

#include "c4d.h"
#include "core/kept.h"
#include "lumora.h"

#include <array>
#include <memory>
#include <vector>

struct ObjectSettings;

class MoGraphCache {
public:
    Int32 totalClones = 0; // of all cloners whose colours count

    void clear();
    struct Cloner {
        BaseObject* object = nullptr;
        Int32 offset = 0; // number of its first clone
        std::vector<Vector> colors;
        Bool areColored = false; // by effectors; else all are alike
    };
    // Clones inherit from the record where their numbers begin. Null: all clones look the same.
    const Cloner* addCloner(ObjectSettings& record);
    const Cloner* addScattered(ObjectSettings& record, std::size_t clones);
    const Cloner* find(const BaseObject* object) const;
    Bool hasActiveCloners() const { return !cloners.empty(); }
    void updateCloneTextures(Int32 linearWorkflow); // the colours of all clones, for the engine

    static constexpr Int32 kImageWidth = 100;
    using Pixel = std::array<Float32, 4>;
    static std::vector<Pixel> toPixels(const std::vector<Vector>& colors, Int32 width, Int32 height);
    static void resetCloneColors(Lumora::ApiNode& image); // to white, as long as nothing colours the clones
    static void uploadCloneColors(Lumora::ApiNode& image, const std::vector<Vector>& colors, Int32 width, Int32 height);

private:
    const Cloner* findFor(ObjectSettings& record) const; // which then knows where the numbers begin
    const Cloner* add(ObjectSettings& record, std::vector<Vector> colors, Bool areColored);

    std::vector<std::unique_ptr<Cloner>> cloners; // records point to the offsets
    Bool areColorsShown = false;                  // by the engine
};

std::vector<Vector> readCloneColors(BaseObject* cloner, Bool withHidden = true); // black for hidden ones
std::vector<Vector> readScatteredColors(BaseObject* scatter);                    // empty: no effector colours them

extern Kept<MoGraphCache> moGraphCache;
