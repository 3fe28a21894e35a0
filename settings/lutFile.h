// LUT files: those that the module offers, and what is wrong with one before the engine gets it, which renders without
// those that it cannot read.
#pragma once

#include "c4d.h"
#include "core/kept.h"

#include <vector>

String findLutFault(const Filename& file); // empty: none

struct CustomLuts {
    String folder;
    std::vector<String> files;     // below it
    Filename lastFile, lastCustom; // that the engine got
};
extern Kept<CustomLuts> customLuts;

void LoadCustomLuts();

// A LUT as settings keep it: the user's own file, or the name of one that the module offers.
struct KeptLut {
    Int32 file, offered; // parameters
};
constexpr KeptLut kDocumentLut{3059, 3167};
void collectLuts(const BaseContainer& values, const KeptLut& lut, AssetData& assets);
// One that was offered becomes the user's own: it lies with the scene now. False: another file is meant.
Bool renameLut(BaseContainer& values, const KeptLut& lut, const BaseDocument* document, RenameAssetData& request);
