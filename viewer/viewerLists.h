// The entries of the viewer's two lists, in their order: colour spaces, and what the picture shows.
#pragma once

#include "settings/settings.h"

struct ColorDisplay {
    const char* label; // none: the name of the OCIO view
    Int32 buffer, space;
};
inline constexpr ColorDisplay kColorDisplays[] = {
    {"LDR/sRGB", Lumora::bufferType::bytes, Lumora::namedColorSpace::sRgb},
    {"HDR/sRGB", Lumora::bufferType::floats, Lumora::namedColorSpace::sRgb},
    {"HDR/Linear sRGB", Lumora::bufferType::floats, Lumora::namedColorSpace::linearSRgb},
    {"ACES2065-1", Lumora::bufferType::floats, Lumora::namedColorSpace::aces20651},
    {"ACEScg", Lumora::bufferType::floats, Lumora::namedColorSpace::acesCg},
    {nullptr, Lumora::bufferType::floats, Lumora::namedColorSpace::ocio},
};

// Four kernels, colour and alpha with the kernel as it was, and facts.
struct RenderMode {
    static constexpr Int32 kAsBefore = -1, kNoChannel = -1;

    const char* label;
    Int32 kernel = kAsBefore, channel = kNoChannel;
    Bool alpha = false;
};
inline constexpr RenderMode kRenderModes[] = {
    {"DL", kernelDirectLight},
    {"PT", kernelPathTracing},
    {"PMC", kernelPmc},
    {"Photons", kernelPhotons},
    {"Color"},
    {"Alpha", RenderMode::kAsBefore, RenderMode::kNoChannel, true},
    {"Zdepth", kernelInfoChannels, 3},
    {"Mat ID", kernelInfoChannels, 4},
    {"UV", kernelInfoChannels, 5},
    {"Normal", kernelInfoChannels, 1},
    {"Wire", kernelInfoChannels, 7},
    {"LightID", kernelInfoChannels, 14},
};
