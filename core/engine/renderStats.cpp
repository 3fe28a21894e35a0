#include "core/engine/renderStats.h"

#include "core/engineLock.h"
#include "core/numberText.h"

#include <algorithm>

using Engine = Lumora::ApiRenderEngine;

static String number(Float64 value) {
    return String::FloatToString(value);
}
static String number(Int64 value) {
    return numberText(value);
}
static String number(Int32 value) {
    return numberText(value);
}

static void readSamples(const Lumora::RenderResultStatistics& result, Int32 passId, RenderStats& stats) {
    stats.samples = Int32(result.samplesPerPixel(passId));
    stats.maxSamples = Int32(result.maxSamplesPerPixel(passId));
    stats.samplesPerSecond = result.samplesPerSecond(passId);
    stats.altSamples = Int32(result.otherBeautySamples);
}

static void readMemory(RenderStats& stats) {
    stats.memUsed = 0;
    Bool first = true;
    for (Int32 device = 0; device < Engine::getDeviceCount(); ++device) {
        if (!Engine::isDeviceUsedForRendering(device)) continue;
        const Lumora::MemoryUsage memory = Engine::getMemoryUsage(device);
        stats.memUsed = std::max<UInt64>(stats.memUsed, memory.used);
        stats.memFree = first ? memory.free : std::min<UInt64>(stats.memFree, memory.free);
        stats.memTotal = first ? memory.total : std::min<UInt64>(stats.memTotal, memory.total);
        first = false;
    }
}

Bool getRenderStats(RenderStats& stats, Int32 passId) {
    const Lumora::TexturesStatistics textures = Engine::getTexturesStatistics();
    stats.rgb32Textures = textures.rgb32;
    stats.rgb64Textures = textures.rgb64;
    stats.grey8Textures = textures.grey8;
    stats.grey16Textures = textures.grey16;
    readMemory(stats);
    const Lumora::GeometryStatistics geometry = Engine::getGeometryStatistics();
    stats.triangleCount = geometry.triangles;
    stats.triangleCount2 = geometry.displacedTriangles;
    stats.hairCount = geometry.hairs;
    stats.meshCount = geometry.meshes;
    const Lumora::RenderResultStatistics result = Engine::getRenderResultStatistics();
    readSamples(result, passId, stats);
    stats.renderTime = result.renderTime;
    stats.renderTime2 = result.expectedTime;
    return true;
}

void getPassStats(EngineLock& lock, Int32 passId, RenderStats& stats) {
    const EngineGuard guard(lock);
    if (!guard) return;
    const Lumora::RenderResultStatistics result = Engine::getRenderResultStatistics();
    if (std::ranges::any_of(result.passes, [&](const auto& pass) { return pass.passId == passId; }))
        readSamples(result, passId, stats);
}

String textureStatsText() {
    const Lumora::TexturesStatistics textures = Engine::getTexturesStatistics();
    return " grey8/16: " + number(Int64(textures.grey8)) + "/" + number(Int64(textures.grey16)) +
           "  rgb32/64: " + number(Int64(textures.rgb32)) + "/" + number(Int64(textures.rgb64));
}

static String detailPieces(const RenderStats& stats, const String& samples) {
    constexpr Float64 kMega = 1 << 20;
    return " spp/maxspp:" + samples + " Mem:" + number(Int64(stats.memUsed / kMega)) + "/" +
           number(Int64(stats.memFree / kMega)) + "/" + number(Int64(stats.memTotal / kMega)) + "Mb" +
           " Tri:" + number(stats.triangleCount2) + "/" + number(stats.triangleCount) +
           " hair:" + number(stats.hairCount) + " Mesh:" + number(stats.meshCount) +
           " clevel:" + number(Int64(Engine::getCurrentChangeLevel()));
}

RenderStatusText getRenderStatusText(Int32 passId, Int32 details, Lumora::Int2 size) {
    RenderStatusText text;
    getRenderStats(text.stats, passId);
    const RenderStats& stats = text.stats;
    const Int32 count = stats.samples ? stats.samples : stats.altSamples;
    if (!stats.maxSamples || !count) {
        text.textures = text.samples = text.time = text.speed = text.percent = "....";
        return text;
    }
    constexpr Float64 kMega = 1 << 20;
    const Float64 fraction = std::min(1.0, Float64(count) / stats.maxSamples); // fewer may have been asked for since
    const String percent = number(100 * fraction);
    const String sofar = secondsToClock(stats.renderTime), expected = secondsToClock(stats.renderTime2);
    text.percent = percent + "%";
    text.speed = number(stats.samplesPerSecond / kMega);
    text.time = sofar + "/" + expected;
    text.samples = number(count) + "/" + number(stats.maxSamples);

    text.line = " Rendering:%" + percent + " sps:" + text.speed;
    text.line += fraction < 1 ? " Time:" + text.time + "sec." : " Render time:" + sofar + "sec.";
    if (details & statusDetails) text.line += detailPieces(stats, text.samples);
    if (details & statusTextures) {
        text.textures = textureStatsText();
        if (size.x > 0) text.line += " size:" + number(size.x) + "*" + number(size.y);
        text.line += " Textures:" + text.textures;
    }
    return text;
}

static Bool progress(Int32 count, const RenderStats& stats, Float32& fraction) {
    fraction = stats.maxSamples ? Float32(count) / Float32(stats.maxSamples) : 0;
    return stats.maxSamples > 0 && count >= stats.maxSamples;
}

Bool getPassProgress(Int32 passId, Float32& fraction) {
    RenderStats stats;
    getPassStats(engineLock, passId, stats);
    return progress(stats.altSamples ? stats.altSamples : stats.samples, stats, fraction);
}

Bool getRenderProgress(Float64& beauty, Float64& info, Float64& extra) {
    info = extra = -1;
    const Lumora::RenderResultStatistics result = Engine::getRenderResultStatistics();
    Bool done = result.state == Lumora::resultState::finished;
    for (const Lumora::RenderPassStatistics& pass : result.passes) {
        if (pass.passId < Lumora::renderPass::firstInfo)
            beauty = pass.progress;
        else if (pass.passId < Lumora::renderPass::endOfInfo)
            info = pass.progress;
        done &= pass.progress >= 1;
    }
    return done;
}

String getRenderPassName(Int32 passId) {
    return Lumora::ApiInfo::renderPassInfo(passId).name;
}
