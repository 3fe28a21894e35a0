// Image, volume and colour files, and scene packages.
#pragma once

#include "items.h"

#include <memory>

namespace Lumora {

// ---- image files

class LayerInfo {
public:
    // The compressions that the layer can be stored in: their names, and their type codes.
    const std::vector<std::string>& allCompressInfo() const { return compressNames; }
    const std::vector<std::int32_t>& allCompressTypes() const { return compressTypes; }

private:
    friend class ImageInfo;
    std::vector<std::string> compressNames;
    std::vector<std::int32_t> compressTypes;
};

class ImageInfo {
public:
    bool initFromFile(const char* path);
    const LayerInfo* layerInfo(std::uint32_t index) const { return index < layers.size() ? &layers[index] : nullptr; }

private:
    std::vector<LayerInfo> layers;
};

// ---- volume files

struct VolumeGrid;

class VdbGridInfo {
public:
    const char* name() const;
    const char* type() const;
    Int3 resolution() const;
    Int3 minBound() const; // index space
    Int3 maxBound() const;
    Matrix transform() const;

private:
    friend class VdbInfo;
    std::shared_ptr<const VolumeGrid> volume;
};

class VdbGridSampler {
public:
    float getValue(float x, float y, float z) const; // from 0 to the resolution - 1

private:
    friend class VdbInfo;
    std::shared_ptr<const VolumeGrid> volume;
};

class VdbInfo {
public:
    explicit VdbInfo(const char* path);
    std::uint32_t gridCount() const { return std::uint32_t(grids.size()); } // 0 for an unreadable file
    const VdbGridInfo& grid(std::uint32_t index) const;
    VdbGridSampler* sampler(std::uint32_t index, bool interpolate) const;
    void destroySampler(VdbGridSampler* sampler) const;

private:
    std::vector<VdbGridInfo> grids;
};

// ---- OCIO configurations: work without a started engine

struct OcioDisplay {
    std::string name;
    std::vector<std::string> views;
};
struct OcioRole {
    std::string name, colorSpace;
};
struct OcioColorSpace {
    std::string name;
    std::vector<std::string> family; // its components from the top down
};

struct OcioHandle;

// All lists stand in the order of the file.
class ApiOcioConfig {
public:
    static ApiOcioConfig* create(const char* path); // null when it cannot be read
    void destroy();
    const std::vector<OcioDisplay>& displays() const { return displayList; }
    const std::vector<std::string>& looks() const { return lookList; }
    const std::vector<OcioRole>& roles() const { return roleList; }
    const std::vector<OcioColorSpace>& colorSpaces() const { return colorSpaceList; }

private:
    friend class ApiOcioContextManager;
    ApiOcioConfig() = default;
    std::vector<OcioDisplay> displayList;
    std::vector<std::string> lookList;
    std::vector<OcioRole> roleList;
    std::vector<OcioColorSpace> colorSpaceList;
    std::shared_ptr<const OcioHandle> handle;
};

class ApiOcioConfigLoader {
public:
    static ApiOcioConfigLoader* create();
    void destroy();
    bool load(const char* path);
    ApiOcioConfig* createConfig(bool flag); // null unless a file was loaded

private:
    ApiOcioConfigLoader() = default;
    std::string path;
};

class ApiOcioContextManager {
public:
    // The configuration's name for linear sRGB (2) or ACES2065-1 (3).
    static bool guessIntermediateColorSpace(const ApiOcioConfig* config, std::int32_t& namedColorSpace,
                                            std::string& ocioName);
    void destroy() { delete this; }
};

// ---- output colour spaces

// An image's colour space beyond the named ones; null arguments stand for plain sRGB.
class ApiOutputColorSpaceInfo {
public:
    static ApiOutputColorSpaceInfo* createKnownColorSpace(std::int32_t namedColorSpace, bool forceToneMapping);
    // Null when the configuration in force lacks the name.
    static ApiOutputColorSpaceInfo* createOcioColorSpace(const char* name, const char* look, bool forceToneMapping,
                                                         std::int32_t curveType);
    static ApiOutputColorSpaceInfo* createOcioView(const char* display, const char* view, bool useViewLooks,
                                                   const char* look, bool forceToneMapping, std::int32_t curveType);
    static bool equals(const ApiOutputColorSpaceInfo* a, const ApiOutputColorSpaceInfo* b);
    void destroy() { delete this; }

private:
    friend struct ColorOutput;
    ApiOutputColorSpaceInfo() = default;
    bool operator==(const ApiOutputColorSpaceInfo&) const = default;
    std::int32_t named = namedColorSpace::sRgb;
    std::string display, name, look; // of the view or the colour space
    bool useViewLooks = false, forceToneMapping = false;
    std::string configuration; // file that the names belong to
};

// ---- scene packages

class ApiSceneExporter {
public:
    // Null when the file cannot be written.
    static ApiSceneExporter* create(const char* path, ApiNode* const* nodes, std::uint32_t nodeCount, float timeStep,
                                    const float* sampleTimes, std::uint32_t sampleCount, std::int32_t geometryFormat);
    void exportSample(float start, float end); // the scene as it is now; once a time step
    bool finish(float frameRate, bool packAssets, bool flag);
    static void destroy(ApiSceneExporter* exporter);

private:
    ApiSceneExporter() = default;
    ~ApiSceneExporter() = default;
    std::unique_ptr<struct ExportJob, void (*)(struct ExportJob*)> job{nullptr, nullptr};
};

} // namespace Lumora
