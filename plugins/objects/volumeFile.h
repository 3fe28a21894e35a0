// Volume files: which of them a volume object shows, and what is in one.
#pragma once

#include "plugins/objects/voxelGrid.h"

#include <optional>

Bool showsVolumeFile(const BaseObject& object); // in place of fog that it makes itself

String getVolumeFile(const BaseObject& object, Int32 frame);   // that a frame shows; empty: none
std::vector<String> findVolumeFiles(const BaseObject& object); // that its frames show, as far as they are there
void detectVolumeSequence(BaseObject& object);                 // from the names beside its file

struct VolumeFile {
    struct Grid {
        String name;
        Int32 code; // known names have codes of their own, so that a choice holds for another file too
    };
    std::vector<Grid> grids;
    std::array<Vector, 8> corners{}; // of the last grid, in the file's unit
    String report;                   // for the user
};
VolumeFile inspectVolumeFile(const String& path); // reads no cells

Float getUnitLength(Int32 importUnit); // in metres; the host's view shows a metre as one unit

// Every n-th cell of a grid along each axis; null: there is none.
std::shared_ptr<const VoxelGrid> previewVolumeFile(const String& path, Int32 grid, Int32 step, Float unit);
