// The camera imager.
#include "catalogues/choices.h"
#include "catalogues/sentences.h"
#include "settings/tables/looks.h"
#include "settings/tables/tables.h"

namespace setting {

// clang-format off
static constexpr Row<Settings> rows[] = {
    {.field = field<&Ci::cameraResponse>, .key = "response", .id = 3045, .reset = 401, .init = 401, .missing = 0, .pin = Pin::cameraResponse, .gadget = 13267, .look = {"Response", says(Pin::cameraResponse), {}, choices::kCameraResponses, true}},
    {.field = field<&Ci::exposure>, .key = "exposure", .id = 3041, .reset = 1.0, .init = 1.0, .pin = Pin::exposure, .gadget = 13260, .look = {"Exposure", says(Pin::exposure), {0.001, 4096, 0.01, 0.001, 32, true}}},
    {.field = field<&Ci::gamma>, .key = "gamma", .id = 3044, .reset = 1.0, .init = 1.0, .pin = Pin::gamma, .gadget = 13263, .look = {"Gamma", says(Pin::gamma), {0.1, 32, 0.01, 0, 0, true}}},
    {.field = field<&Ci::highlightCompression>, .key = "hcomp", .id = 3054, .reset = 0.0, .pin = Pin::highlightCompression, .gadget = 13266, .look = {"Highlight compression", says(Pin::highlightCompression), {0, 1, 0.001}}},
    {.field = field<&Ci::vignetting>, .key = "vignetting", .id = 3046, .reset = 0.0, .init = 0.0, .pin = Pin::vignetting, .gadget = 13270, .look = {"Vignetting", says(Pin::vignetting), {0, 1, 0.01}}},
    {.field = field<&Ci::saturation>, .key = "saturation", .id = 3047, .reset = 1.0, .init = 1.0, .pin = Pin::saturation, .gadget = 13271, .look = {"Saturation", says(Pin::saturation), {0, 4, 0.01}}},
    {.field = field<&Ci::hotPixelRemoval>, .key = "hotpixel", .id = 3048, .reset = 1.0, .init = 1.0, .pin = Pin::hotPixelRemoval, .gadget = 13272, .look = {"Hot pixel removal", says(Pin::hotPixelRemoval), {0, 1, 0.01}}},
    {.field = field<&Ci::disablePartialAlpha>, .key = "disPAlpha", .id = 3057, .reset = false, .pin = Pin::disablePartialAlpha, .gadget = 13274, .look = {"Disable partial alpha", says(Pin::disablePartialAlpha)}},
    {.field = field<&Ci::minDisplaySamples>, .key = "minDSamples", .id = 3050, .reset = 1, .init = 1, .pin = Pin::minDisplaySamples, .gadget = 13275, .look = {"Min. display samples", says(Pin::minDisplaySamples), {1, 32, 1}}},
    {.field = field<&Ci::dithering>, .key = "dither", .id = 3051, .reset = true, .init = true, .pin = Pin::dithering, .gadget = 13277, .look = {"Dithering", says(Pin::dithering)}},
    {.field = field<&Ci::acesToneMapping>, .key = "acestmap", .id = 3168, .reset = false, .init = false, .pin = Pin::acesToneMapping, .gadget = 13269, .look = {"ACES tone mapping", says(Pin::acesToneMapping)}},
    {.field = field<&Ci::saturateToWhite>, .key = "wSaturation", .id = 3052, .reset = 0.0, .init = 0.0, .pin = Pin::saturateToWhite, .gadget = 13278, .look = {"Saturate to white", says(Pin::saturateToWhite), {0, 1, 0.01}}},
    {.field = field<&Ci::maxTonemapInterval>, .key = "maxTMint", .id = 3137, .reset = 10, .pin = Pin::maxTonemapInterval, .gadget = 13276, .look = {"Max. tonemap interval", says(Pin::maxTonemapInterval), {0, 120, 1}}},
    {.field = field<&Ci::whitePoint>, .key = "wBalance", .id = 3053, .reset = Vector(1.0), .pin = Pin::whitePoint, .gadget = 13279, .look = {"White point", says(Pin::whitePoint)}},
    {.field = field<&Ci::denoise>, .key = "enDenoise", .id = 3138, .reset = false, .pin = Pin::denoise, .gadget = 13286, .look = {"Enable denoising", says(Pin::denoise)}},
    {.field = field<&Ci::denoiseVolumes>, .key = "DenoiseVolume", .id = 3150, .reset = false, .pin = Pin::denoiseVolumes, .gadget = 13289, .look = {"Denoise volumes", says(Pin::denoiseVolumes)}},
    {.field = field<&Ci::denoiseOnCompletion>, .key = "DenoiseOnComp", .id = 3147, .reset = true, .pin = Pin::denoiseOnCompletion, .gadget = 13288, .look = {"Denoise on completion", says(Pin::denoiseOnCompletion)}},
    {.field = field<&Ci::maxDenoiserInterval>, .key = "DenoiseIntv", .id = 3139, .reset = 20, .pin = Pin::maxDenoiserInterval, .gadget = 13290, .look = {"Max. denoiser interval", says(Pin::maxDenoiserInterval), {0, 120, 1}}},
    {.field = field<&Ci::minDenoiserSamples>, .key = "DenoiseMSmp", .id = 3149, .reset = 10, .pin = Pin::minDenoiserSamples, .gadget = 13287, .look = {"Min. denoiser samples", says(Pin::minDenoiserSamples), {0, 120, 1}}},
    {.field = field<&Ci::denoiserBlend>, .key = "DenoiseBlnd", .id = 3148, .reset = 0.0, .pin = Pin::denoiserBlend, .gadget = 13291, .look = {"Blend", says(Pin::denoiserBlend), {0, 1, 0.01}}},
    {.field = field<&Ci::upSamplingMode>, .key = "upSmpMode", .id = 3192, .reset = 1, .pin = Pin::upSamplingMode, .gadget = 13292, .look = {"Up-sampling mode", says(Pin::upSamplingMode), {}, kUpSamplingModes, true}},
    {.field = field<&Ci::upSampling>, .key = "upSmpEn", .id = 3193, .reset = true, .missing = false, .pin = Pin::upSampling, .gadget = 13293, .look = {"Enable AI up-sampling", says(Pin::upSampling)}},
    {.field = field<&Ci::upSamplingOnCompletion>, .key = "upSmpOnCmp", .id = 3194, .reset = true, .pin = Pin::upSamplingOnCompletion, .gadget = 13294, .look = {"Up-sampling on completion", says(Pin::upSamplingOnCompletion)}},
    {.field = field<&Ci::minUpSamplerSamples>, .key = "upSmpMnSmp", .id = 3195, .reset = 10, .missing = 20, .pin = Pin::minUpSamplerSamples, .gadget = 13295, .look = {"Min. up-sampler samples", says(Pin::minUpSamplerSamples), {0, 120, 1}}},
    {.field = field<&Ci::imagerOrder>, .key = "order", .id = 3058, .reset = 0, .pin = Pin::imagerOrder, .gadget = 13265, .look = {"Order", says(Pin::imagerOrder), {}, kImagerOrders}},
    {.field = field<&Ci::naturalResponse>, .key = "natResp", .id = 3055, .reset = false, .pin = Pin::naturalResponse, .gadget = 13268, .look = {"Natural response", says(Pin::naturalResponse)}},
    {.field = field<&Ci::forceToneMapping>, .key = "ocioTnmap", .id = 3197, .reset = false, .pin = Pin::forceToneMapping, .gadget = 13299, .look = {"Force tone mapping", says(Pin::forceToneMapping)}},
    {.field = field<&Ci::fStop>, .key = "fstop", .id = 3043, .reset = 2.8, .init = 2.8, .gadget = 13261},
    {.field = field<&Ci::iso>, .key = "iso", .id = 3042, .reset = 100.0, .init = 100.0, .gadget = 13262},
    {.field = field<&Ci::premultipliedAlpha>, .key = "premAlpha", .id = 3049, .reset = false, .init = false, .gadget = 13273},
    {.field = field<&Ci::imagerMode3166>, .id = 3166, .reset = 0, .init = 0},
    {.field = field<&Ci::upSamplingInterval>, .key = "upSmpIntv", .id = 3196, .reset = 10, .gadget = 13296},
    {.field = field<&Ci::lutStrength>, .key = "lutStr", .id = 3136, .reset = 1.0, .init = 1.0, .gadget = 13284,
     .look = {"LUT strenght", "How much of the colour table's look is mixed in.", {0, 1, 0.01}}},
    {.field = field<&Settings::ocioViewName>, .id = 3198, .reset = ""},
    {.field = field<&Settings::ocioLookName>, .id = 3199, .reset = "Use view look(s)", .missing = ""},
    {.field = field<&Settings::lutFile>, .id = 3059, .init = Val::emptyFile(), .missing = Val::emptyFile()},
    {.field = field<&Settings::customLutName>, .id = 3167, .init = Val::emptyFile(), .missing = Val::emptyFile()},
};
// clang-format on

const Rows<Settings> cameraImager = rows;

} // namespace setting
