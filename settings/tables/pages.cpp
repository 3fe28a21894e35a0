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
         .layout = "'Max samples' 'Type' 'Ray epsilon' 'Filter size' 'AO distance' 'AO alpha shadows' "
                   "'Opacity threshold' 'Z-depth max' 'UV max' 'UV coord. selection' 'Max speed' 'Sampling mode' "
                   "'Bump and normal mapping' 'Wireframe backface highlighting' "
                   "- 'Alpha channel' - 'Parallel samples' 'Max tile samples' 'Minimize net traffic'"},
        {.id = 13025,
         .title = "Direct lighting",
         .section = "DL",
         .labelWidth = 190,
         .choiceFlags = kWide,
         .layout = "'Max. samples' 'GI mode' 'Specular depth' 'Glossy depth' 'Diffuse depth' "
                   "'Max. overlap. volumes' 'Ray epsilon' 'Filter size' 'AO distance' 'Alpha shadows' "
                   "'Nested dielectrics' 'Irradiance mode' 'Max subdivision level' "
                   "- 'Alpha channel' 'Keep environment' "
                   "- {13342'Lights' 'AI light' { 'AI light update' 'AI light strength' } - 'Light IDs action' "
                   "'Light IDs' 'Light linking invert' } "
                   "- 'Path term. power' 'Coherent ratio' 'Static noise' 'Parallel samples' 'Max tile samples' "
                   "'Minimize net traffic' - 'Adaptive sampling' { 'Noise threshold' 'Min. samples' "
                   "'Expected exposure' 'Group pixels' } "
                   "- 'Deep image' { 'Deep render passes' 'Max. depth samples' 'Depth tolerance' } "
                   "- 'White light spectrum' 'Compatibility mode' 'Toon shadow ambient'"},
        {.id = 13028,
         .title = "Path tracing",
         .section = "Pt",
         .labelWidth = 190,
         .choiceFlags = kWide,
         .layout = "'Max. samples' 'Diffuse depth' 'Specular depth' 'Scatter depth' 'Max. overlap. volumes' "
                   "'Ray epsilon' 'Filter size' 'Alpha shadows' 'Caustic blur' 'GI clamp' 'Nested dielectrics' "
                   "'Irradiance mode' 'Max subdivision level' "
                   "- 'Alpha channel' 'Keep environment' "
                   "- {13405'Lights' 'AI light' { 'AI light update' } - 'Light IDs action' 'Light IDs' "
                   "'Light linking invert' } - {13029 'Path term. power' 'Coherent ratio' 'Static noise' "
                   "'Parallel samples' 'Max tile samples' 'Minimize net traffic' } "
                   "- 'Adaptive sampling' { 'Noise threshold' 'Min. samples' 'Expected exposure' 'Group pixels' "
                   "} - 'Deep image' { 'Deep render passes' 'Max. depth samples' 'Depth tolerance' } "
                   "- 'White light spectrum' 'Toon shadow ambient' 'Compatibility mode'"},
        {.id = 13031,
         .title = "Photon tracing",
         .section = "Ph",
         .labelWidth = 190,
         .choiceFlags = kWide,
         .layout = "'Max. samples' 'Diffuse depth' 'Specular depth' 'Scatter depth' 'Max. overlap. volumes' "
                   "'Ray epsilon' 'Filter size' 'Alpha shadows' 'Caustic blur' 'GI clamp' 'Nested dielectrics' "
                   "'Irradiance mode' 'Max subdivision level' "
                   "- {13468 'Photon depth' 'Accurate colors' 'Photon gathering radius' "
                   "'Photon count multiplier' 'Photon gather samples' 'Photon exploration strength' } "
                   "- 'Alpha channel' 'Keep environment' "
                   "- {13476'Lights' 'AI light' { 'AI light update' } - 'Light IDs action' 'Light IDs' "
                   "'Light linking invert' } - {13030 'Path term. power' 'Coherent ratio' 'Static noise' "
                   "'Parallel samples' 'Minimize net traffic' } "
                   "- 'Adaptive sampling' { 'Noise threshold' 'Min. samples' 'Expected exposure' 'Group pixels' "
                   "} - 'Deep image' { 'Deep render passes' 'Max. depth samples' 'Depth tolerance' } "
                   "- 'White light spectrum' 'Compatibility mode' 'Toon shadow ambient'"},
        {.id = 13032,
         .title = "PMC",
         .section = "Pmc",
         .labelWidth = 190,
         .choiceFlags = kWide,
         .layout = "'Max. samples' 'Diffuse depth' 'Specular depth' 'Scatter depth' 'Ray epsilon' 'Filter size' "
                   "'Alpha shadows' 'Caustic blur' 'GI clamp' 'Nested dielectrics' 'Irradiance mode' "
                   "'Max subdivision level' - 'Alpha channel' 'Keep environment' "
                   "- {13539'Lights' 'AI light' { 'AI light update' } - 'Light IDs action' 'Light IDs' "
                   "'Light linking invert' } 'Path term. power' 'Exploration strength' 'Direct light importance' "
                   "'Max.  rejects' 'Parallel samples' 'Work chunk size' "
                   "- 'White light spectrum' 'Compatibility mode' 'Toon shadow ambient'"},

        {.id = 1224,
         .title = "Imager",
         .section = "Ci",
         .labelWidth = 200,
         .layout = "'ACES tone mapping' 'Exposure' 'Highlight compression' 'Order' 'Response' 'Natural response' "
                   "'Gamma' 'White point' 'Vignetting' 'Saturation' 'Hot pixel removal' 'Disable partial alpha' "
                   "'Dithering' 'Saturate to white' 'Min. display samples' 'Max. tonemap interval'"},
        {.id = 13038,
         .title = "Denoiser",
         .section = "Ci",
         .labelWidth = 200,
         .layout = "'Enable denoising' 'Denoise volumes' 'Denoise on completion' 'Min. denoiser samples' "
                   "'Max. denoiser interval' 'Blend'"},
        {.id = 13039,
         .title = "AI up-sampler",
         .section = "Ci",
         .labelWidth = 200,
         .layout = "'Up-sampling mode' 'Enable AI up-sampling' 'Up-sampling on completion' "
                   "'Min. up-sampler samples'"},
        // Below views and looks, which the colour configuration lists.
        {.id = 13036, .title = "OCIO", .section = "Ci", .labelWidth = 200, .layout = "'Force tone mapping'"},
        // Below the files.
        {.id = 13034, .title = "Custom LUT", .section = "Ci", .labelWidth = 200, .layout = "'LUT strenght'"},
        {.id = 13037,
         .title = "Post",
         .section = "Post",
         .labelWidth = 165,
         .layout = "'Enable' 'Bloom power' 'Cutoff' 'Glare power' 'Ray amount' 'Glare angle' 'Glare blur' "
                   "'Spectral intensity' 'Spectral shift'"},
        // Among the options.
        {.id = 13116,
         .title = "C4D shaders",
         .section = "",
         .labelWidth = 170,
         .layout = "- 'Enable C4D shader baking' - { 'Render size' "
                   "'Float texture for standart slots (Consumes 4x memory)' "
                   "'Float texture for displacement (Consumes 4x memory)' - }"},
    };
    return list;
}

} // namespace setting
