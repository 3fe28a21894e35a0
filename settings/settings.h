// The render settings of one document, as they stand in its container and on the engine's nodes.
#pragma once

#include "settings/renderPass.h"

#include <array>
#include <atomic>
#include <memory>
#include <vector>

struct PluginPrefs;
class SettingsDialog;

using Mask = UInt32; // ten lights: bit 0 the sun, 1 the environment, 2 to 9 the light ids 1 to 8

enum KernelType : Int32 { kernelInfoChannels, kernelDirectLight, kernelPathTracing, kernelPmc, kernelPhotons };

// The blocks' members are zero until Settings::resetDefaults gives them their start values.
struct DirectLightSettings {
    Int32 gimod = 0, maxsamples = 0, glosdepth = 0, specdepth = 0, difdepth = 0, MXOV = 0, PSamples = 0, mtSamples = 0;
    Int32 AMIN = 0, ASPX = 0, MSLV = 0, LIDA = 0, COMP = 0;
    Float32 aodist = 0, fsize = 0, rayeps = 0, ptermpower = 0, coherent = 0, volsteplen = 0, ASTR = 0, ASEX = 0;
    Float32 AILS = 0;
    Bool alphashadow = false, alphachan = false, keepenv = false, snoise = false, MNTR = false, ASMP = false;
    Bool IRDM = false, AILG = false, AILU = false, OLDV = false, UOCP = false, NDIE = false;
    Mask lightIdMask = 0, lightLinkMask = 0;
};

struct PathTracingSettings {
    Int32 diffusedepth = 0, glossydepth = 0, SCDP = 0, maxsamples = 0, PSamples = 0, mtSamples = 0;
    Int32 AMIN = 0, ASPX = 0, MSLV = 0, MXOV = 0, LIDA = 0;
    Float32 caustBlur = 0, fsize = 0, rayeps = 0, ptermpower = 0, giclamp = 0, coherent = 0, volsteplen = 0;
    Float32 ASTR = 0, ASEX = 0, ARGH = 0;
    Bool alphashadow = false, alphachan = false, keepenv = false, IRDM = false, snoise = false, MNTR = false;
    Bool ASMP = false, AILG = false, AILU = false, nestDie = false;
    Mask lightIdMask = 0, lightLinkMask = 0;
    // Deep images, of every kernel
    Float32 DPDT = 0;
    Bool DEEP = false, DEPP = false;
    Int32 DPMS = 0;
};

struct PhotonSettings {
    Int32 PDEP = 0, PGHS = 0, DDPT = 0, GLSD = 0, SCDP = 0, MAXS = 0, PSMP = 0, MTSP = 0;
    Int32 AMIN = 0, ASPX = 0, MSLV = 0, MXOV = 0, LIDA = 0;
    Float32 PGRD = 0, PCNM = 0, PEXS = 0, CBLR = 0, FSIZ = 0, REPS = 0, PTRM = 0, GICL = 0, COHE = 0, VSTL = 0;
    Float32 ASTR = 0, ASEX = 0, ARGH = 0;
    Bool ACCR = false, ASHD = false, ACHN = false, KENV = false, IRDM = false, SNOI = false, MNTR = false;
    Bool ASMP = false, AILG = false, AILU = false, NDIE = false;
    Mask lightIdMask = 0, lightLinkMask = 0;
};

struct PmcSettings {
    Int32 diffusedepth = 0, glossydepth = 0, SCDP = 0, maxsamples = 0, Maxrejects = 0, para = 0, WCHS = 0;
    Int32 MSLV = 0, MXOV = 0, LIDA = 0;
    Float32 caustBlur = 0, fsize = 0, rayeps = 0, ptermpower = 0, expStrength = 0, DlImportance = 0, giclamp = 0;
    Float32 VSTL = 0, ARGH = 0;
    Bool AILG = false, AILU = false, alphashadow = false, IRDM = false, alphachan = false, keepenv = false;
    Bool NDIE = false;
    Mask lightIdMask = 0, lightLinkMask = 0;
};

struct CameraImagerSettings {
    Int32 response = 0, minDSamples = 0, order = 0, maxTMint = 0, DenoiseIntv = 0, DenoiseMSmp = 0;
    Int32 imagerMode3166 = 0, upSmpMnSmp = 0, upSmpIntv = 0, upSmpMode = 0;
    Float32 exposure = 0, fstop = 0, iso = 0, gamma = 0, vignetting = 0, saturation = 0, hotpixel = 0;
    Float32 wSaturation = 0, hcomp = 0, DenoiseBlnd = 0, lutStr = 0;
    Bool premAlpha = false, disPAlpha = false, acestmap = false, dither = false, natResp = false, enDenoise = false;
    Bool DenoiseVolume = false, DenoiseOnComp = false, upSmpEn = false, upSmpOnCmp = false, ocioTnmap = false;
    Bool kernelAlphaChannel = false; // of the kernel in use
    Vector wBalance;
};

struct PostSettings {
    Int32 rayamnt = 0;
    Float32 bloompower = 0, cutOff = 0, glrpower = 0, glrangle = 0, glrblur = 0, specint = 0, specshft = 0;
    Bool enable = false;
};

struct InfoChannelSettings {
    Int32 type = 0, maxsamples = 0, uvset = 0, PSamples = 0, mtSamples = 0, enraydist = 0;
    Float32 fsize = 0, uvmax = 0, maxspd = 0, zdepth = 0, rayeps = 0, aodist = 0, OPTR = 0;
    Bool achannel = false, wirebacklght = false, aoshdw = false, bumpnormal = false, MNTR = false;
};

struct PassSettings {
    Int32 pInfoMaxSmpl = 0, RndLyrId = 0, RLMD = 0, passInt3459 = 0, distr = 0, CRCN = 0, passInt3704 = 0;
    Int32 aovCount = 0; // passes asked for in the last push
    Float32 rpZmax = 0, AOdist = 0, uvmax = 0, aosmpl = 0, rpMotMax = 0, fsize = 0;
    Bool AOashd = false, infoTonemap = false, sAfterBty = false, passEn = false, rndLyr = false, invRndLyr = false;
    Bool passFlag3702 = false;
};

class Settings {
public:
    // ---- The settings
    Int32 kernelType = kernelDirectLight;
    Int32 savedKernelType = -1; // to go back to after a temporary switch
    Bool lockRes = false;       // the resolution follows the document's render data
    Int32 WSPC = 0;
    Int32 subSampleMode = 1;
    Float32 viewZoom = 1;
    Int32 bufferType = 1; // of the viewer's image: 0 bytes, 1 floats
    Int32 colorSpace = 2; // of the viewer's image; 1000: the OCIO view
    Vector tShdAmb;
    Vector envClr;
    Bool exportOpenStandalone = true, exportUseRenderSettings = true;
    Int32 exportMaxSamples = 1;
    String exportPackageFile, exportImageFile;

    DirectLightSettings DL;
    PathTracingSettings Pt;
    PhotonSettings Ph;
    PmcSettings Pmc;
    CameraImagerSettings Ci;
    PostSettings Post;
    InfoChannelSettings Ic;
    PassSettings pass;

    Filename lutFile, lutFileApplied, customLutName;
    String ocioLookName, ocioViewName; // the view as "display: view"
    String text3202;
    Int32 pluginVersion = 0; // that made the document's settings

    // ---- State
    Bool docLive = false; // edits may reach the engine
    Bool flag3219 = true, flag3222 = false;
    Bool settingsWindowFlag = false;
    Bool noisePassNeeded = false;
    Int32 sampleLimit = 0, progressiveSamples = 0, sampleStep = 0; // of a picture-viewer frame
    Int32 aovInputCount = 0, aovGroupCount = 0, aovIdCount = 0;    // as of the last push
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
    void readPrmsBC(const BaseContainer& container, Bool general, Bool kernels, Bool imager, Bool post, Bool passes);
    void writePrmsBC(BaseContainer& container, Bool generalAndKernels, Bool imager, Bool post, Bool passes) const;
    void writeDefaults(BaseContainer& container) const;
    void ensureContainer();
    void readVideoPost(); // the passes, which stand in the render settings of the host too
    void writeToDoc(Bool generalAndKernels, Bool imager, Bool post, Bool passes);
    void reset();
    void completeSettings(BaseContainer& container) const;
    void convertVersion(BaseContainer* container);

    // ---- Edits: each is written back to the document and, with `apply`, pushed to the engine
    void setKernelType(Int32 type);
    void setSavedKernelType(Int32 type);
    void setByName(const String& section, const String& key, Bool apply, Float64 value);
    void setByCode(const String& section, Int32 code, Bool apply, Float64 value);
    void setVectorByName(const String& section, const String& key, Bool apply, const Vector& color);
    void setOcioViewLook(const String& view, const String& look, Bool forceToneMapping);
    void setPassEnabled(const String& section, Int32 parameterId, Bool apply, Float64 value);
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
                        const Filename& customLutName, Bool fileChanged, Float32 strength);
    void applyRenderAovs(Bool requestUpdate);
    void applyRenderPasses(Bool requestUpdate);
    void applyRenderLayerMask(Bool on, Int32 layerId, Bool invert);
    void setAllPassPins(Bool value);
    void applySubSampleMode();
    void followVideoPost(); // its passes, when they have changed

    // ---- Settings window
    void fillDialog(SettingsDialog* dialog); // null: nothing

private:
    void applyNodes();
    void readPassShaders();
    void writeBack(Bool apply, const String& section);
    Lumora::ApiNode* checkKernelNode(const struct Kernel& kernel); // on the render target
    void checkCameraImager();
    void applyOcioNodes(Lumora::ApiNode& imager);
    Bool applyAovInput(Lumora::ApiNode& group, Int32 index, BaseVideoPost* videoPost);
    Bool forcePasses(Lumora::ApiNode& group, Int32 inputCount, Bool changed);
    void countPasses();
    Bool isPassWanted(const RenderPassEntry& entry) const;
    Bool applyPassInputs(Lumora::ApiNode& node);
    Bool applyPassInput(Lumora::ApiNode& node, Int32 input, RenderPassEntry& entry);
    Bool applyRenderLayer(Bool on);

    LinkTo<BaseDocument> doc;
    Int64 videoPostChanges = -1; // that the engine's passes were made from
};

extern std::unique_ptr<Settings> liveSettings; // of the active document
