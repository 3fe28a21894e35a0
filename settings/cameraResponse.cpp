#include "settings/cameraResponse.h"

const ResponseEntry* responseTable = nullptr;

namespace {

// clang-format off
const ResponseEntry* entries() {
    static const ResponseEntry table[] = {
        {99, "Agfacolor_Futura_100CD"}, {100, "Agfacolor_Futura_200CD"}, {101, "Agfacolor_Futura_400CD"},
        {102, "Agfacolor_Futura_II_100CD"}, {103, "Agfacolor_Futura_II_200CD"}, {104, "Agfacolor_Futura_II_400CD"},
        {105, "Agfacolor_HDC_100_plusCD"}, {106, "Agfacolor_HDC_200_plusCD"}, {107, "Agfacolor_HDC_400_plusCD"},
        {108, "Agfacolor_Optima_II_100CD"}, {109, "Agfacolor_Optima_II_200CD"}, {110, "Agfacolor_ultra_050_CD"},
        {111, "Agfacolor_Vista_100CD"}, {112, "Agfacolor_Vista_200CD"}, {113, "Agfacolor_Vista_400CD"},
        {114, "Agfacolor_Vista_800CD"}, {115, "Agfachrome_CT_precisa_100CD"}, {116, "Agfachrome_CT_precisa_200CD"},
        {117, "Agfachrome_RSX2_050CD"}, {118, "Agfachrome_RSX2_100CD"}, {119, "Agfachrome_RSX2_200CD"},
        {201, "Advantix_100CD"}, {202, "Advantix_200CD"}, {203, "Advantix_400CD"}, {204, "Gold_100CD"},
        {205, "Gold_200CD"}, {206, "Max_Zoom_800CD"}, {207, "Portra_100TCD"}, {208, "Portra_160NCCD"},
        {209, "Portra_160VCCD"}, {210, "Portra_800CD"}, {211, "Portra_400VCCD"}, {212, "Portra_400NCCD"},
        {213, "Ektachrome_100_plusCD"}, {214, "Ektachrome_320TCD"}, {215, "Ektachrome_400XCD"}, {216, "Ektachrome_64CD"},
        {217, "Ektachrome_64TCD"}, {218, "Ektachrome_E100SCD"}, {219, "Ektachrome_100CD"}, {220, "Kodachrome_200CD"},
        {221, "Kodachrome_25"}, {222, "Kodachrome_64CD"}, {301, "F125CD"}, {302, "F250CD"}, {303, "F400CD"},
        {304, "FCICD"}, {305, "DSCS315_1"}, {306, "DSCS315_2"}, {307, "DSCS315_3"}, {308, "DSCS315_4"},
        {309, "DSCS315_5"}, {310, "DSCS315_6"}, {311, "FP2900Z"}, {400, "Linear"}, {401, "sRGB"}, {402, "Gamma 1.8"},
        {403, "Gamma 2.2"},
        {0, {}}, {0, {}},
    };
    return table;
}
// clang-format on

} // namespace

std::vector<String> getResponseNames() {
    responseTable = entries();
    std::vector<String> names;
    for (const ResponseEntry* entry = responseTable; !entry->name.IsEmpty(); ++entry) names.push_back(entry->name);
    return names;
}

Int32 findResponseIndex(Int32 id) {
    for (Int32 i = 0; responseTable && !responseTable[i].name.IsEmpty(); ++i) {
        if (responseTable[i].id == id) return i;
    }
    return -1;
}
