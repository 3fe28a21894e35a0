#include "settings/tables/tables.h"

namespace setting {

std::span<const Section> sections() {
    static const Section list[] = {
        {"", general, true, true},          {"DL", directLight, true, true},   {"Pt", pathTracing, true, true},
        {"Ph", photonTracing, false, true}, {"Pmc", pmc, true, true},          {"Ic", infoChannels, true, true},
        {"pass", passOptions, true, true},  {"Ci", cameraImager, true, false}, {"Post", postProcessing, true, false},
    };
    return list;
}

const Section* findSection(const String& name) {
    for (const Section& section : sections())
        if (name == String(section.name)) return &section;
    return nullptr;
}

// A colour has a section of its own, and what stands on several pages belongs to direct lighting.
Text getEditedSection(const Section& section, const Row<Settings>& row) {
    if (row.key == "tShdAmb") return "Krn";
    if (row.key == "envClr") return "Other";
    return row.shared ? Text("DL") : section.name;
}

} // namespace setting
