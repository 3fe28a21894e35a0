// The pages of the settings window that show settings of the document.
#include "settings/tables/tables.h"

namespace setting {

static constexpr Int32 kWide = 56; // drop-downs of the kernels fill the width

std::span<const Page> pages() {
    static constexpr Page list[] = {
        {.id = 13027,
         .title = "Info channels",
         .section = "Ic",
         .labelWidth = 180,
         .choiceFlags = kWide,
         .layout = "MAXS TYPE REPS FSIZ AODS AOSH OPTR ZDPT UVMX UVST MSPD RAYD BMNR WRBL - ACHN - PSMP MTSP MNTR"},
        {.id = 13025,
         .title = "Direct lighting",
         .section = "DL",
         .labelWidth = 190,
         .choiceFlags = kWide,
         .layout = "MAXS GMOD SPCD GLSD DDPT MXOV REPS FSIZ AODS ASHD NDIE IRDM MSLV - ACHN KENV "
                   "- {13342'Lights' AILG { AILU AILS } - LIDA LID LLI } - PTRM COHE SNOI PSMP MTSP MNTR "
                   "- ASMP { ASTR AMIN ASEX ASPX } - DEEP { DEPP DPMS DPDT } - WSPC COMP tShdAmb"},
        {.id = 13028,
         .title = "Path tracing",
         .section = "Pt",
         .labelWidth = 190,
         .choiceFlags = kWide,
         .layout = "MAXS DDPT GLSD SCDP MXOV REPS FSIZ ASHD CBLR GICL NDIE IRDM MSLV - ACHN KENV "
                   "- {13405'Lights' AILG { AILU } - LIDA LID LLI } - {13029 PTRM COHE SNOI PSMP MTSP MNTR } "
                   "- ASMP { ASTR AMIN ASEX ASPX } - DEEP { DEPP DPMS DPDT } - WSPC tShdAmb COMP"},
        {.id = 13031,
         .title = "Photon tracing",
         .section = "Ph",
         .labelWidth = 190,
         .choiceFlags = kWide,
         .layout = "MAXS DDPT GLSD SCDP MXOV REPS FSIZ ASHD CBLR GICL NDIE IRDM MSLV "
                   "- {13468 PDEP ACCR PGRD PCNM PGHS PEXS } - ACHN KENV "
                   "- {13476'Lights' AILG { AILU } - LIDA LID LLI } - {13030 PTRM COHE SNOI PSMP MNTR } "
                   "- ASMP { ASTR AMIN ASEX ASPX } - DEEP { DEPP DPMS DPDT } - WSPC COMP tShdAmb"},
        {.id = 13032,
         .title = "PMC",
         .section = "Pmc",
         .labelWidth = 190,
         .choiceFlags = kWide,
         .layout = "MAXS DDPT GLSD SCDP REPS FSIZ ASHD CBLR GICL NDIE IRDM MSLV - ACHN KENV "
                   "- {13539'Lights' AILG { AILU } - LIDA LID LLI } PTRM EXST DIMP MREJ PARA WCHS "
                   "- WSPC COMP tShdAmb"},

        {.id = 1224,
         .title = "Imager",
         .section = "Ci",
         .labelWidth = 200,
         .layout = "acestmap exposure hcomp order response natResp gamma wBalance vignetting saturation hotpixel "
                   "disPAlpha dither wSaturation minDSamples maxTMint"},
        {.id = 13038,
         .title = "Denoiser",
         .section = "Ci",
         .labelWidth = 200,
         .layout = "enDenoise DenoiseVolume DenoiseOnComp DenoiseMSmp DenoiseIntv DenoiseBlnd"},
        {.id = 13039,
         .title = "AI up-sampler",
         .section = "Ci",
         .labelWidth = 200,
         .layout = "upSmpMode upSmpEn upSmpOnCmp upSmpMnSmp"},
        // Below views and looks, which the colour configuration lists.
        {.id = 13036, .title = "OCIO", .section = "Ci", .labelWidth = 200, .layout = "ocioTnmap"},
        // Below the files.
        {.id = 13034, .title = "Custom LUT", .section = "Ci", .labelWidth = 200, .layout = "lutStr"},
        {.id = 13037,
         .title = "Post",
         .section = "Post",
         .labelWidth = 165,
         .layout = "enable bloompower cutOff glrpower rayamnt glrangle glrblur specint specshft"},
        // Among the options.
        {.id = 13116,
         .title = "C4D shaders",
         .section = "",
         .labelWidth = 170,
         .layout = "- rndTexEnable - { shdTextSize rndTexHdr rndTexHdrDisp - }"},
    };
    return list;
}

} // namespace setting
