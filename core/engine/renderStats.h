// Figures about the running render, and the texts made of them. Pass 0 is the beauty pass.
#pragma once

#include "core/engineLock.h"
#include "lumora.h"

struct RenderStats {
    Int64 rgb32Textures = 0, rgb64Textures = 0, grey8Textures = 0, grey16Textures = 0;
    Int32 triangleCount = 0, triangleCount2 = 0; // the second ones are displaced
    Int32 hairCount = 0, meshCount = 0;
    Int32 samples = 0, maxSamples = 0, altSamples = 0; // a pixel
    UInt64 memFree = 0, memTotal = 0, memUsed = 0;     // bytes; the tightest of the render devices
    Float64 samplesPerSecond = 0;
    Float64 renderTime = 0, renderTime2 = 0; // seconds: so far, and expected
};

Bool getRenderStats(RenderStats& stats, Int32 passId);
// The samples alone. Leaves the record as it is when the pass is not rendered, or the lock is not had in time.
void getPassStats(EngineLock& lock, Int32 passId, RenderStats& stats);

struct RenderStatusText {
    String line; // empty before the first sample; the others are then "...."
    String percent, speed, time, samples, textures;
    RenderStats stats;
};
enum RenderStatusDetail : Int32 { statusDetails = 1, statusTextures = 2 };
// `size`: of the picture, which then stands beside the textures.
RenderStatusText getRenderStatusText(Int32 passId, Int32 details, Lumora::Int2 size = {});
String textureStatsText();

// True when the pass has all its samples.
Bool getPassProgress(Int32 passId, Float32& fraction);
// True when every pass is done. -1 stands for a kind without passes; `beauty` then keeps its value.
Bool getRenderProgress(Float64& beauty, Float64& info, Float64& extra);
String getRenderPassName(Int32 passId);
