#include "settings/tables/tables.h"

namespace setting {

// On a page a word is the code of a row, or its key; "-" draws a line, and "{" opens the group of the switch before it
// or the one whose id follows.
std::span<const Section> sections() {
    static const Section list[] = {
        {"", general, true, true},
        {"DL", directLight, true, true,
         "MAXS GMOD SPCD GLSD DDPT MXOV REPS FSIZ AODS ASHD NDIE IRDM MSLV - ACHN KENV Lights - PTRM COHE SNOI PSMP "
         "MTSP MNTR - ASMP { ASTR AMIN ASEX ASPX } - DEEP { DEPP DPMS DPDT } - WSPC COMP tShdAmb"},
        {"Pt", pathTracing, true, true,
         "MAXS DDPT GLSD SCDP MXOV REPS FSIZ ASHD CBLR GICL NDIE IRDM MSLV - ACHN KENV Lights - {13029 PTRM COHE SNOI "
         "PSMP MTSP MNTR } - ASMP { ASTR AMIN ASEX ASPX } - DEEP { DEPP DPMS DPDT } - WSPC tShdAmb COMP"},
        {"Ph", photonTracing, false, true,
         "MAXS DDPT GLSD SCDP MXOV REPS FSIZ ASHD CBLR GICL NDIE IRDM MSLV - {13468 PDEP ACCR PGRD PCNM PGHS PEXS } - "
         "ACHN KENV Lights - {13030 PTRM COHE SNOI PSMP MNTR } - ASMP { ASTR AMIN ASEX ASPX } - DEEP { DEPP DPMS DPDT "
         "} - WSPC COMP tShdAmb"},
        {"Pmc", pmc, true, true,
         "MAXS DDPT GLSD SCDP REPS FSIZ ASHD CBLR GICL NDIE IRDM MSLV - ACHN KENV Lights PTRM EXST DIMP MREJ PARA WCHS "
         "- WSPC COMP tShdAmb"},
        {"Ic", infoChannels, true, true,
         "MAXS TYPE REPS FSIZ AODS AOSH OPTR ZDPT UVMX UVST MSPD RAYD BMNR WRBL - ACHN - PSMP MTSP MNTR"},
        {"pass", passOptions, true, true},
        {"Ci", cameraImager, true, false},
        {"Post", postProcessing, true, false},
    };
    return list;
}

} // namespace setting
