// The render settings of one document, as they stand in its container and on the engine's nodes.
#pragma once

#include "core/kept.h"
#include "settings/renderPass.h"

#include <array>
#include <atomic>
#include <memory>
#include <vector>

struct PluginPrefs;
class SettingsDialog;

using Mask = UInt32; // ten lights: bit 0 the sun, 1 the environment, 2 to 9 the light ids 1 to 8

// What a call reads or writes of the settings.
enum SettingsPart : Int32 {
    noPart = 0,      // only the few settings that every write brings along
    generalPart = 1, // written with the kernels
    kernelPart = 2,
    imagerPart = 4,
    postPart = 8,
    passPart = 16, // stands in the render video post, wherever the rest is read from
    allParts = generalPart | kernelPart | imagerPart | postPart | passPart,
};

enum KernelType : Int32 { kernelInfoChannels, kernelDirectLight, kernelPathTracing, kernelPmc, kernelPhotons };

// Settings::resetDefaults gives the blocks' members their start values.

// What kernels have in common. Each has bases of its own, so that a member tells its kernel.
template <class Kernel>
struct KernelSettings {
    Int32 maxSamples = 0, maxSubdivisionLevel = 0, maxOverlappingVolumes = 0, lightIdsAction = 0;
    Float32 filterSize = 0, rayEpsilon = 0, pathTerminationPower = 0, volumeStepLength = 0;
    Bool alphaShadows = false, alphaChannel = false, keepEnvironment = false, irradianceMode = false, aiLight = false,
         aiLightUpdate = false, nestedDielectrics = false;
    Mask lightIdMask = 0, lightPassMask = 0;
};
template <class Kernel>
struct AdaptiveSettings : KernelSettings<Kernel> {
    Int32 parallelSamples = 0, maxTileSamples = 0, minAdaptiveSamples = 0, groupPixels = 0;
    Float32 coherentRatio = 0, noiseThreshold = 0, expectedExposure = 0;
    Bool staticNoise = false, minimizeNetTraffic = false, adaptiveSampling = false;
};
template <class Kernel>
struct PathSettings {
    Int32 diffuseDepth = 0, glossyDepth = 0, scatterDepth = 0;
    Float32 causticBlur = 0, giClamp = 0, ARGH = 0;
};

struct DirectLightSettings : AdaptiveSettings<DirectLightSettings> {
    Int32 giMode = 0, directGlossyDepth = 0, directSpecularDepth = 0, directDiffuseDepth = 0, compatibilityVersion = 0;
    Float32 aoDistance = 0, aiLightStrength = 0;
    Bool OLDV = false, UOCP = false;
};

struct PathTracingSettings : AdaptiveSettings<PathTracingSettings>, PathSettings<PathTracingSettings> {
    // Deep images, of every kernel
    Float32 depthTolerance = 0;
    Bool deepImage = false, deepRenderPasses = false;
    Int32 maxDepthSamples = 0;
};

struct PhotonSettings : AdaptiveSettings<PhotonSettings>, PathSettings<PhotonSettings> {
    Int32 photonDepth = 0, photonGatherSamples = 0;
    Float32 photonGatheringRadius = 0, photonCountMultiplier = 0, photonExplorationStrength = 0;
    Bool accurateColors = false;
};

struct PmcSettings : KernelSettings<PmcSettings>, PathSettings<PmcSettings> {
    Int32 maxRejects = 0, pmcParallelSamples = 0, workChunkSize = 0;
    Float32 explorationStrength = 0, directLightImportance = 0;
};

struct CameraImagerSettings {
    Int32 cameraResponse = 0, minDisplaySamples = 0, imagerOrder = 0, maxTonemapInterval = 0, maxDenoiserInterval = 0,
          minDenoiserSamples = 0;
    Int32 imagerMode3166 = 0, minUpSamplerSamples = 0, upSamplingInterval = 0, upSamplingMode = 0;
    Float32 exposure = 0, fStop = 0, iso = 0, gamma = 0, vignetting = 0, saturation = 0, hotPixelRemoval = 0;
    Float32 saturateToWhite = 0, highlightCompression = 0, denoiserBlend = 0, lutStrength = 0;
    Bool premultipliedAlpha = false, disablePartialAlpha = false, acesToneMapping = false, dithering = false,
         naturalResponse = false, denoise = false;
    Bool denoiseVolumes = false, denoiseOnCompletion = false, upSampling = false, upSamplingOnCompletion = false,
         forceToneMapping = false;
    Bool kernelAlphaChannel = false; // of the kernel in use
    Vector whitePoint;
};

struct PostSettings {
    Int32 rayAmount = 0;
    Float32 bloomPower = 0, cutoff = 0, glarePower = 0, glareAngle = 0, glareBlur = 0, spectralIntensity = 0,
            spectralShift = 0;
    Bool enabled = false;
};

struct InfoChannelSettings {
    Int32 infoChannelType = 0, maxSamples = 0, uvSet = 0, parallelSamples = 0, maxTileSamples = 0, samplingMode = 0;
    Float32 filterSize = 0, uvMax = 0, maxSpeed = 0, zDepthMax = 0, rayEpsilon = 0, aoDistance = 0,
            opacityThreshold = 0;
    Bool alphaChannel = false, highlightBackfaces = false, aoAlphaShadows = false, bump = false,
         minimizeNetTraffic = false;
};

struct PassSettings {
    Int32 infoPassMaxSamples = 0, renderLayerId = 0, renderLayerMode = 0, passInt3459 = 0, samplingMode = 0, CRCN = 0,
          passInt3704 = 0;
    Int32 aovCount = 0; // passes asked for in the last push
    Float32 zDepthMax = 0, aoDistance = 0, uvMax = 0, aoSamples = 0, maxSpeed = 0, filterSize = 0, opacityThreshold = 0;
    Bool aoAlphaShadows = false, toneMapping = false, startAfterBeauty = false, enabled = false, renderLayer = false,
         invertRenderLayer = false;
    Bool passFlag3702 = false;
};

class Settings {
public:
    // ---- The settings
    Int32 kernelType = kernelDirectLight;
    Int32 savedKernelType = -1; // that renders again when the viewer shows no fact any more
    Bool lockRes = false;       // the resolution follows the document's render data
    Int32 whiteLightSpectrum = 0;
    Int32 subSampleMode = 1;
    Float32 viewZoom = 1;
    Int32 bufferType = 1; // of the viewer's image: 0 bytes, 1 floats
    Int32 colorSpace = 2; // of the viewer's image; 1000: the OCIO view
    Vector toonShadowAmbient;
    Vector envClr;
    Bool exportOpenStandalone = true, exportUseRenderSettings = true;
    String exportPackageFile, exportImageFile;

    DirectLightSettings DL;
    PathTracingSettings Pt;
    PhotonSettings Ph;
    PmcSettings Pmc;
    CameraImagerSettings Ci;
    PostSettings Post;
    InfoChannelSettings Ic;
    PassSettings pass;

    Filename lutFile, customLutName;
    String ocioLookName, ocioViewName; // the view as "display: view"
    Int32 pluginVersion = 0;           // that made the document's settings

    // ---- State
    Bool docLive = false; // edits may reach the engine
    Bool settingsWindowFlag = false;
    Bool noisePassNeeded = false;
    Int32 sampleLimit = 0, progressiveSamples = 0;              // of a picture-viewer frame
    Int32 aovInputCount = 0, aovGroupCount = 0, aovIdCount = 0; // as of the last push
    Bool aovForced = false;
    std::array<MatRecord, 16> aovInputRecords;
    std::vector<RenderPassEntry> passes;

    Settings();

    // ---- Document
    void resetDefaults();
    void setDoc(BaseDocument* document, Bool live);
    BaseDocument* getDoc() const { return doc; }
    BaseContainer* getContainer(); // the document's settings; null when it has none
    void readPrmsFrScn(Bool create);
    void readPrmsBC(const BaseContainer& container, Int32 parts); // bits of SettingsPart
    void writePrmsBC(BaseContainer& container, Int32 parts);
    void writeDefaults(BaseContainer& container);
    void ensureContainer();
    void writeToDoc(Int32 parts);
    void reset();
    void completeSettings(BaseContainer& container);
    void convertVersion(BaseContainer* container);

    // ---- Edits: each is written back to the document and, with `apply`, pushed to the engine
    void setKernelType(Int32 type);
    void setSavedKernelType(Int32 type);
    // The viewer shows a fact, such as depth, in place of the picture: an information channel. Final frames and the
    // saved document keep the kernel.
    void showFact(Int32 channel);
    void showPictureAgain(); // exports are made of it
    Bool showsFact() const { return kernelType == kernelInfoChannels && savedKernelType != -1; }
    Int32 getOwnKernel() const { return showsFact() ? savedKernelType : kernelType; }
    BaseContainer getOwnValues(); // the document's container, without such a fact
    void setByName(const String& section, const String& key, Bool apply, Float64 value);
    void setByCode(const String& section, Int32 code, Bool apply, Float64 value);
    void setVectorByName(const String& section, const String& key, Bool apply, const Vector& color);
    void setOcioViewLook(const String& view, const String& look, Bool forceToneMapping);
    RenderPassEntry* findPass(Int32 renderPassId);

    // ---- Engine
    Lumora::ApiNode* getRenderTarget() const; // null: the engine renders another document, or none
    void applyAll(const PluginPrefs& prefs);
    void followContainer(); // it was replaced: record, window and running picture take what it holds
    void checkKernel();
    void applyOutOfCore(const PluginPrefs& prefs);
    Bool applyKernelParams();
    void ApplyCImager();
    void applyPostProcessing();
    Bool applyCustomLut(const Filename& lutFile, Lumora::ApiNode* imager, BaseDocument* document,
                        const Filename& customLutName, Float32 strength);
    void applyRenderAovs();
    void applyRenderPasses(Bool requestUpdate);
    void applyRenderLayerMask(Bool on, Int32 layerId, Bool invert);
    void setAllPassPins(Bool value);
    void applySubSampleMode();
    void followVideoPost(); // its passes, when they have changed

    // ---- Settings window
    void fillDialog(SettingsDialog* dialog); // null: nothing

private:
    void applyNodes();
    void readPasses();
    void readPassShaders();
    void writeBack(Bool apply, const String& section);
    Lumora::ApiNode* checkKernelNode(const struct Kernel& kernel); // on the render target
    void checkCameraImager();
    void updateNoiseNeed();
    void applyOcioNodes(Lumora::ApiNode& imager);
    Bool applyAovInput(Lumora::ApiNode& group, Int32 index, BaseVideoPost* videoPost);
    Bool forcePasses(Lumora::ApiNode& group, Int32 inputCount, Bool changed);
    void countPasses();
    Bool isPassWanted(const RenderPassEntry& entry) const;
    Bool applyPassInputs(Lumora::ApiNode& node);
    Bool applyPassInput(Lumora::ApiNode& node, Int32 input, RenderPassEntry& entry);
    Bool applyRenderLayer(Bool on);

    LinkTo<BaseDocument> doc;
    // In these the viewer has shown a fact since they were opened. All others were saved meanwhile, or copied for final
    // frames: they go back to their kernel.
    std::vector<LinkTo<BaseDocument>> documentsWithFacts;
    Int64 videoPostChanges = -1; // that the engine's passes were made from
};

// Before somebody edits it: what is new in a document of an older version is not converted with the rest.
void convertOldDocument(BaseDocument* document);

extern Kept<Settings> liveSettings; // of the active document
