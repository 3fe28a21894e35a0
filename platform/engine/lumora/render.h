// The render engine: control, images, picking, statistics, devices.
#pragma once

#include "files.h"

#include <array>

namespace Lumora {

// Describes pixels without owning them: there is no destructor, and a copy points to the same
// memory as its source.
struct ApiRenderImage {
    std::int32_t type = imageType::rgbaBytes;
    std::uint32_t width = 0, height = 0;
    // Counted in pixels, not bytes, so row y starts at pixel y * pitch. With a pitch of 1024, row
    // 2 starts at byte 2 * 1024 * 4 = 8192 for RGBA bytes and at 32768 for RGBA floats. Stepping
    // by the width instead would skew the image wherever the two differ.
    std::uint32_t pitch = 0;      // pixels a row
    const void* pixels = nullptr; // top row first; may be null
    std::int32_t passId = renderPass::beauty;
};

// Memory of the engine; freed by the operation that its maker names.
template <class T>
struct ApiList {
    // A bare pointer that nothing frees by itself. Copies of the list share it, so only one of
    // them may be handed back, and the others must not be read after that.
    T* items = nullptr;
    std::uint32_t count = 0;
    // Does not check the index, which has to be below `count`.
    T& operator[](std::uint32_t index) const { return items[index]; }
    // An empty list gives null for both ends, so a range-based for runs zero times.
    T* begin() const { return items; }
    T* end() const { return items + count; }
};
using ApiRenderImages = ApiList<ApiRenderImage>;
using ApiRenderPasses = ApiList<std::int32_t>;

// An output colour space as callers have it: a number of `namedColorSpace`, or an object.
struct OutputColorSpace {
    // Neither constructor is explicit, so a caller can pass a plain number or an object pointer
    // straight to the functions that take an OutputColorSpace.
    OutputColorSpace(std::int32_t named) : named(named) {}
    // `named` becomes `ocio` for a null pointer too, so code that reads this tests `info` before
    // following it. Only the pointer is kept; the object has to outlive this one.
    OutputColorSpace(const ApiOutputColorSpaceInfo* info) : named(namedColorSpace::ocio), info(info) {}
    std::int32_t named;
    const ApiOutputColorSpaceInfo* info = nullptr;
};

// Pairs a pass with a name for the export. The text is not copied into the struct, so it has to
// live until the save call returns.
struct RenderPassExport {
    std::int32_t passId = renderPass::beauty;
    const char* name = "";
};

struct RenderPassStatistics {
    std::int32_t passId = renderPass::beauty;
    std::uint32_t samplesPerPixel = 0, maxSamplesPerPixel = 0;
    double samplesPerSecond = 0;
    float progress = 0; // 0 to 1, or more
};

// A snapshot held by value: it does not change as rendering goes on, so fresh numbers need a new
// call of getRenderResultStatistics().
struct RenderResultStatistics {
    std::vector<RenderPassStatistics> passes;
    std::uint32_t beautySamples = 0, maxBeautySamples = 0, denoisedSamples = 0, infoSamples = 0, maxInfoSamples = 0;
    std::uint32_t otherBeautySamples = 0;    // shown in place of the first when not 0
    double renderTime = 0, expectedTime = 0; // seconds
    std::int32_t state = resultState::idle;

    // Zeros for a pass that the result lacks.
    RenderPassStatistics pass(std::int32_t passId) const {
        // Searches from the front, so the first entry wins if a pass is listed twice. The entry is
        // returned as a copy and stays usable after the statistics are gone.
        for (const RenderPassStatistics& p : passes)
            if (p.passId == passId) return p;
        // Fills the first member and leaves the rest at their defaults, so asking for a lacking
        // pass 7 gives passId 7 with 0 samples and progress 0. `passId` must stay the first member
        // of RenderPassStatistics for this.
        return {passId};
    }
    // This and the next three search the list anew at every call; code that needs several values
    // of one pass does better to keep the result of pass().
    std::uint32_t samplesPerPixel(std::int32_t passId) const { return pass(passId).samplesPerPixel; }
    std::uint32_t maxSamplesPerPixel(std::int32_t passId) const { return pass(passId).maxSamplesPerPixel; }
    double samplesPerSecond(std::int32_t passId) const { return pass(passId).samplesPerSecond; }
    float progress(std::int32_t passId) const { return pass(passId).progress; }
};

struct GeometryStatistics {
    std::int32_t triangles = 0, displacedTriangles = 0, hairs = 0, voxels = 0, spheres = 0, meshes = 0, instances = 0,
                 lights = 0;
};

struct TexturesStatistics {
    std::uint32_t rgb32 = 0, rgb64 = 0, grey8 = 0, grey16 = 0;
};

// Bytes.
struct MemoryUsage {
    std::uint64_t used = 0, free = 0, total = 0, outOfCore = 0, peerToPeer = 0;
};
struct OutOfCoreMemoryUsage {
    std::uint64_t used = 0, limit = 0, headroom = 0, systemUsed = 0, systemTotal = 0;
};
struct ResourceStatistics {
    std::uint64_t runtimeData = 0, film = 0, geometry = 0, nodeSystem = 0, images = 0;
};

// Has static functions only, so there is one engine state for the whole process, and a setting
// made by one caller holds for the others. Results come either by callback, on the engine's
// threads, or by grabbing them.
class ApiRenderEngine {
public:
    struct PickIntersection {
        ApiNode* node = nullptr;
        // Goes to connectedNodeIx() of `node` to reach the material itself.
        std::int32_t materialPinIx = 0; // index of the node's input that carries the material
        float distance = 0;
        Float3 position, geometricNormal, shadingNormal;
        std::int32_t kind = hitKind::geometry;
        float free[12] = {};
    };
    // Fixes the layout: 8 bytes for the pointer, 4 + 4 for the index and the distance, 36 for the
    // three vectors, 4 for the kind and 48 for `free` make 104. This counts on 8-byte pointers,
    // and a field more or less stops the build.
    static_assert(sizeof(PickIntersection) == 104);

    // ---- control
    static bool setRenderTargetNode(ApiNode* renderTarget); // null detaches and ends the rendering
    static ApiNode* getRenderTargetNode();
    static void stopRendering();
    static void pauseRendering();
    static void continueRendering();
    static void restartRendering();
    static bool isRenderingPaused();
    static void resetRenderFailure();                 // nothing renders after a failure until this is called
    // Read it after a commit and keep the number: the image shows that commit once
    // getRenderImageChangeLevel() has reached it. If this gives 12, an image at level 11 is still
    // from before.
    static std::uint64_t getCurrentChangeLevel();     // raised by a commit that changes something
    static std::uint64_t getRenderImageChangeLevel(); // reaches the current one by itself
    static bool updatesAreAsync();
    static void setAsyncUpdateCallback(void (*callback)(void* user), void* user);
    static std::int32_t clayMode();
    static void setClayMode(std::int32_t mode);
    static std::int32_t getSubSampleMode(); // 1, 2 or 4
    static void setSubSampleMode(std::int32_t mode);
    static float frameRate();
    static void setFrameRate(float framesPerSecond);
    static void getRenderRegion(bool& on, UInt2& start, UInt2& end, std::uint32_t& value);
    static void setRenderRegion(bool on, UInt2 start, UInt2 end, std::uint32_t value);

    // Called on the engine's threads; null removes, and none is called any more when that returns.
    using NewImageCallback = void (*)(const ApiRenderImages& images, void* user);
    using RenderFailureCallback = void (*)(void* user);
    // Since no call is running or to come once removal with null returns, what `user` points to
    // may be freed then, but not earlier.
    static void setOnNewImageCallback(NewImageCallback callback, void* user);
    static void setOnRenderFailureCallback(RenderFailureCallback callback, void* user);

    // ---- images
    static bool grabRenderResult(ApiRenderImages& images);
    static void releaseRenderResult();
    // Takes the caller's list itself; copies made of it earlier still hold the old pointers.
    static void freeRenderImages(ApiRenderImages& images);
    // The colour space goes in as one argument but is read back in two parts: its number by
    // asyncTonemapColorSpace() and its object by asyncTonemapOutputColorSpaceInfo().
    static void setAsyncTonemapParams(std::int32_t bufferType, bool flag, OutputColorSpace colorSpace,
                                      std::int32_t premultipliedAlpha);
    static std::int32_t asyncTonemapBufferType();
    static std::int32_t asyncTonemapColorSpace();
    static std::int32_t asyncTonemapPremultipliedAlphaType();
    static const ApiOutputColorSpaceInfo* asyncTonemapOutputColorSpaceInfo();
    static void asyncTonemapRenderPasses(ApiRenderPasses& passes);
    static void freeTonemapPasses(ApiRenderPasses& passes);
    // Only reads the list, so `items` may point to the caller's own array; such a list must not go
    // to freeTonemapPasses(), which is for the engine's memory.
    static void setAsyncTonemapRenderPasses(const ApiRenderPasses& passes);
    static bool synchronousTonemap(const std::int32_t* passes, std::uint32_t count, std::int32_t bufferType, bool flag,
                                   OutputColorSpace colorSpace, std::int32_t premultipliedAlpha,
                                   ApiRenderImages& images);
    static bool saveImage(std::int32_t pass, const char* path, std::int32_t saveFormat, OutputColorSpace colorSpace,
                          std::int32_t premultipliedAlpha, std::int32_t exrCompression, float compressionLevel,
                          bool flag = false);
    // Picks the sample size with `halfFloats`, not with a saveFormat number as saveImage() does.
    static bool saveRenderPassesMultiExr(const char* path, const RenderPassExport* passes, std::uint32_t count,
                                         bool halfFloats, OutputColorSpace colorSpace, bool flag,
                                         std::int32_t exrCompression, float compressionLevel,
                                         const void* metadata = nullptr, bool lastFlag = false);
    static bool saveRenderPassesDeepExr(const char* path, const RenderPassExport* passes, std::uint32_t count,
                                        OutputColorSpace colorSpace, std::int32_t exrCompression,
                                        const void* metadata = nullptr, bool flag = false);
    static bool canSaveDeepImage();
    static bool saveDeepImage(const char* path, OutputColorSpace colorSpace, bool flag = false);
    // A node of any graph on a sphere; `buffer` takes width x height RGBA floats. Waits for the result.
    static bool previewMaterial(ApiNode* node, UInt2 size, const std::array<float, 4>& region, std::int32_t samples,
                                float objectSize, std::int32_t previewType, std::int32_t bufferType,
                                std::int32_t namedColorSpace, float* buffer);

    // ---- picking: nearest first
    static std::uint32_t pick(std::int32_t x, std::int32_t y, bool filterDuplicates, PickIntersection* hits,
                              std::uint32_t room);

    // ---- statistics
    static RenderResultStatistics getRenderResultStatistics();
    static GeometryStatistics getGeometryStatistics();
    static TexturesStatistics getTexturesStatistics();

    // ---- devices and memory
    static std::int32_t getDeviceCount();
    static std::string getDeviceName(std::int32_t index);
    static bool isSupportedDevice(std::int32_t index);
    static std::int32_t deviceComputeModel(std::int32_t index); // 86 means 8.6
    static bool isDeviceUsedForRendering(std::int32_t index);
    static bool deviceUsesPriority(std::int32_t index);
    static bool isDeviceUsedForTonemapping(std::int32_t index);
    static bool isDeviceUsedForDenoising(std::int32_t index);
    // 0 is a valid device index, hence -1 for none; test for >= 0, not for non-zero.
    static std::int32_t realTimeDeviceIndex(); // -1: none
    static bool hardwareRayTracingEnabled();
    // Lists of device indexes; empty ones switch everything off.
    static void setDevicesActivity(const std::uint32_t* render, std::uint32_t renderCount,
                                   const std::uint32_t* priority, std::uint32_t priorityCount,
                                   const std::uint32_t* tonemap, std::uint32_t tonemapCount,
                                   const std::uint32_t* denoise, std::uint32_t denoiseCount,
                                   const std::uint32_t* peerPairs, std::uint32_t peerPairCount, bool hardwareRayTracing,
                                   std::int32_t realTimeDevice);
    static std::int32_t renderPriority();
    static void setRenderPriority(std::int32_t priority);
    static void saveRenderDeviceConfig(); // for the next start
    static void openDeviceSettings();
    static MemoryUsage getMemoryUsage(std::int32_t device);
    static ResourceStatistics getResourceStatistics(std::int32_t device, std::int32_t memoryLocation);
    // Sizes are 64-bit byte counts, so work them out in 64 bits: 4 GiB is 4294967296, which
    // already overflows a 32-bit product.
    static void enableOutOfCore(std::uint64_t bytes);
    static void disableOutOfCore();
    static bool outOfCoreEnabled();
    static void setGpuHeadroom(std::uint64_t bytes);
    static OutOfCoreMemoryUsage getOutOfCoreMemoryUsage();
};

} // namespace Lumora
