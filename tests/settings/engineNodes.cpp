// The settings on the engine's nodes: every pin, for each kernel, and only what has changed.
#include "core/flags.h"
#include "core/log.h"
#include "core/pluginPrefs.h"
#include "settings/settings.h"
#include "tests/support/engine.h"

#include <cmath>

using Lumora::ApiNode, Lumora::ApiRenderEngine, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

namespace {

enum Type { whole, real, flag, mask, color };
enum Conversion { same, oneMinus, plusOne, giMode };

struct Pushed {
    Int32 pin;
    Type type;
    Int32 id; // in the document's container
    Conversion conversion = same;
    Bool adaptive = false; // only while adaptive sampling is on
};
// clang-format off
const Pushed infoChannels[] = {
    {81, whole, 3025}, {108, whole, 3024}, {2, flag, 3026}, {329, whole, 3031}, {72, flag, 3033}, {18, flag, 3032},
    {7, real, 3034}, {50, real, 3030}, {250, real, 3028}, {249, whole, 3037}, {144, real, 3027}, {125, real, 3121},
    {257, real, 3029}, {109, real, 3035}, {270, flag, 3120},
};
const Pushed directLight[] = {
    {108, whole, 3003}, {29, whole, 3005}, {221, whole, 3007}, {66, whole, 3006}, {7, real, 3002}, {50, real, 3008},
    {129, real, 3014}, {144, real, 3009}, {495, whole, 3111}, {3, flag, 3013}, {2, flag, 3004}, {571, flag, 3191},
    {86, flag, 3010}, {381, flag, 3146}, {25, real, 3017}, {223, flag, 3016}, {267, whole, 3020}, {273, whole, 3019},
    {702, whole, 3023}, {701, whole, 3122, oneMinus}, {446, flag, 3186}, {263, flag, 3185}, {264, real, 3188},
    {266, whole, 3187}, {386, flag, 3151}, {384, flag, 3152}, {435, whole, 3155, oneMinus}, {270, flag, 3021},
    {368, color, 3145}, {434, mask, 3156}, {433, mask, 3500}, {61, whole, 3012, giMode}, {347, flag, 3140},
    {349, real, 3141, same, true}, {351, whole, 3143, same, true}, {353, real, 3142, same, true},
    {350, whole, 3144, plusOne, true},
};
const Pushed pathTracing[] = {
    {108, whole, 3063}, {104, whole, 3060}, {105, whole, 3069}, {464, whole, 3184}, {702, whole, 3079},
    {701, whole, 3122, oneMinus}, {446, flag, 3186}, {263, flag, 3185}, {264, real, 3188}, {266, whole, 3187},
    {50, real, 3064}, {129, real, 3071}, {144, real, 3062}, {495, whole, 3113}, {22, real, 3068}, {60, real, 3070},
    {3, flag, 3065}, {2, flag, 3066}, {571, flag, 3112}, {86, flag, 3067}, {381, flag, 3135}, {25, real, 3074},
    {223, flag, 3073}, {386, flag, 3170}, {384, flag, 3171}, {435, whole, 3173, oneMinus}, {434, mask, 3174},
    {433, mask, 3510}, {267, whole, 3077}, {273, whole, 3076}, {270, flag, 3078}, {368, color, 3145},
    {347, flag, 3130}, {349, real, 3131, same, true}, {351, whole, 3133, same, true}, {353, real, 3132, same, true},
    {350, whole, 3134, plusOne, true},
};
const Pushed pmc[] = {
    {108, whole, 3086}, {104, whole, 3080}, {105, whole, 3093}, {464, whole, 3099}, {701, whole, 3122, oneMinus},
    {702, whole, 3116}, {128, whole, 3092}, {107, whole, 3085}, {50, real, 3087}, {129, real, 3095},
    {144, real, 3082}, {495, whole, 3115}, {22, real, 3091}, {60, real, 3094}, {44, real, 3083}, {32, real, 3084},
    {381, flag, 3098}, {3, flag, 3088}, {2, flag, 3089}, {571, flag, 3114}, {86, flag, 3090}, {368, color, 3145},
    {281, whole, 3097}, {386, flag, 3240}, {384, flag, 3241}, {435, whole, 3243, oneMinus}, {434, mask, 3244},
    {433, mask, 3520},
};
const Pushed photons[] = {
    {108, whole, 3904}, {104, whole, 3900}, {105, whole, 3911}, {464, whole, 3927}, {702, whole, 3928},
    {701, whole, 3122, oneMinus}, {263, flag, 3185}, {264, real, 3188}, {266, whole, 3187}, {446, flag, 3186},
    {50, real, 3905}, {144, real, 3902}, {129, real, 3913}, {60, real, 3912}, {495, whole, 3903}, {22, real, 3910},
    {738, flag, 3956}, {742, real, 3957}, {741, whole, 3954}, {866, real, 3959}, {745, whole, 3955},
    {739, real, 3958}, {3, flag, 3906}, {2, flag, 3907}, {571, flag, 3929}, {86, flag, 3908}, {381, flag, 3926},
    {25, real, 3916}, {223, flag, 3915}, {386, flag, 3930}, {384, flag, 3931}, {435, whole, 3932, oneMinus},
    {434, mask, 3933}, {433, mask, 3943}, {273, whole, 3918}, {270, flag, 3920}, {368, color, 3145},
    {347, flag, 3921}, {349, real, 3922, same, true}, {351, whole, 3924, same, true}, {353, real, 3923, same, true},
    {350, whole, 3925, plusOne, true},
};
// clang-format on

struct KernelCase {
    Int32 kernel;
    Int32 nodeType;
    std::span<const Pushed> pins;
    Int32 adaptiveId;
};
const KernelCase kernels[] = {
    {0, 26, infoChannels, 0}, {1, 24, directLight, 3140}, {2, 25, pathTracing, 3130},
    {3, 23, pmc, 0},          {4, 272, photons, 3921},
};

Int32 convert(Conversion conversion, Int32 value) {
    switch (conversion) {
    case oneMinus:
        return 1 - value;
    case plusOne:
        return value + 1;
    case giMode:
        return value == 0 ? 0 : value == 2 ? 4 : 3;
    case same:
        break;
    }
    return value;
}

class EngineSettings : public EngineTest {
protected:
    void SetUp() override {
        EngineTest::SetUp();
        document = BaseDocument::Alloc();
        settings.resetDefaults();
        settings.setDoc(document, true);
        settings.readPrmsFrScn(true);
        target = ApiNode::create(NodeType::renderTarget, Lumora::ApiProjectManager::rootNodeGraph(), true);
    }
    void TearDown() override { BaseDocument::Free(document); }

    BaseContainer& stored() {
        return *document->GetDataInstance()->GetContainerInstance(documentParam::renderSettings);
    }

    void expectPins(const KernelCase& test) {
        const ApiNode* kernel = target->inputNode(Pin::kernel);
        ASSERT_NE(kernel, nullptr);
        ASSERT_EQ(Int32(kernel->type()), test.nodeType);
        const Bool adaptive = test.adaptiveId && stored().GetBool(test.adaptiveId);
        for (const Pushed& pushed : test.pins) {
            SCOPED_TRACE(pushed.pin);
            const Pin pin = Pin(pushed.pin);
            if (pushed.adaptive && !adaptive) continue;
            switch (pushed.type) {
            case whole:
                EXPECT_EQ(kernel->getPinInt(pin), convert(pushed.conversion, stored().GetInt32(pushed.id)));
                break;
            case real:
                EXPECT_EQ(kernel->getPinFloat(pin), Float32(stored().GetFloat(pushed.id)));
                break;
            case flag:
                EXPECT_EQ(kernel->getPinBool(pin), stored().GetBool(pushed.id));
                break;
            case color:
                EXPECT_EQ(kernel->getPinFloat3(pin).y, Float32(stored().GetVector(pushed.id).y));
                break;
            case mask:
                Int32 bits = 0;
                for (Int32 i = 0; i < 10; ++i) bits |= stored().GetBool(pushed.id + i) << i;
                ASSERT_NE(kernel->inputNode(pin), nullptr);
                EXPECT_EQ(kernel->inputNode(pin)->getInt(Attribute::value), bits);
            }
        }
    }

    UInt64 commit() {
        Lumora::ApiChangeManager::update();
        return ApiRenderEngine::getCurrentChangeLevel();
    }

    BaseDocument* document = nullptr;
    Settings settings;
    ApiNode* target = nullptr;
};

} // namespace

TEST_F(EngineSettings, EveryPinOfEachKernelHasItsSetting) {
    for (const KernelCase& test : kernels) {
        SCOPED_TRACE(test.kernel);
        settings.setKernelType(test.kernel);
        settings.applyAll(*pluginPrefs);
        settings.writeToDoc(allParts); // so that the container has all entries
        expectPins(test);

        BaseContainer& container = stored();
        for (const Pushed& pushed : test.pins) {
            switch (pushed.type) {
            case whole:
                container.SetInt32(pushed.id, pushed.conversion == giMode ? 2 : container.GetInt32(pushed.id) ^ 1);
                break;
            case real:
                container.SetFloat(pushed.id, container.GetFloat(pushed.id) + 0.25);
                break;
            case flag:
                container.SetBool(pushed.id, !container.GetBool(pushed.id));
                break;
            case mask:
                container.SetBool(pushed.id + 9, true);
                break;
            case color:
                container.SetVector(pushed.id, Vector(0.1, 0.2, 0.3));
                break;
            }
        }
        if (test.adaptiveId) container.SetBool(test.adaptiveId, true);
        settings.applyAll(*pluginPrefs);
        settings.writeToDoc(allParts);
        expectPins(test);
    }
}

TEST_F(EngineSettings, UnchangedSettingsWriteNothing) {
    for (const KernelCase& test : kernels) {
        SCOPED_TRACE(test.kernel);
        settings.setKernelType(test.kernel);
        settings.applyAll(*pluginPrefs);
        settings.applyAll(*pluginPrefs);
        const UInt64 level = commit();
        EXPECT_FALSE(settings.applyKernelParams());
        settings.applyAll(*pluginPrefs);
        EXPECT_EQ(commit(), level);
    }
}

TEST_F(EngineSettings, AnEditReachesItsNodeAndNoOther) {
    settings.applyAll(*pluginPrefs);
    ApiNode* kernel = target->inputNode(Pin::kernel);
    ApiNode* imager = target->inputNode(Pin::imager);
    ApiNode* post = target->inputNode(Pin::postProcessing);

    settings.setByName("DL", "maxsamples", false, 1000);
    EXPECT_EQ(kernel->getPinInt(Pin::maxSamples), 128);
    EXPECT_EQ(stored().GetInt32(3003), 1000);
    settings.setByName("Ci", "exposure", true, 2.5);
    EXPECT_EQ(imager->getPinFloat(Pin::exposure), 2.5F);
    EXPECT_EQ(kernel->getPinInt(Pin::maxSamples), 128) << "the kernel was pushed with an edit of the imager";
    settings.setByCode("DL", fourCC("GLSD"), true, 7);
    EXPECT_EQ(kernel->getPinInt(Pin::maxSamples), 1000);
    EXPECT_EQ(kernel->getPinInt(Pin::directGlossyDepth), 7);

    settings.setByName("Post", "enable", true, 1);
    settings.setByName("Post", "bloompower", true, 3);
    EXPECT_TRUE(post->getPinBool(Pin::postProcessingEnabled));
    EXPECT_EQ(post->getPinFloat(Pin::bloomPower), 3.0F);
    settings.setVectorByName("Krn", "tShdAmb", true, Vector(0.1, 0.2, 0.3));
    EXPECT_EQ(kernel->getPinFloat3(Pin::toonShadowAmbient), (Lumora::Float3{0.1F, 0.2F, 0.3F}));
}

TEST_F(EngineSettings, EditsFollowTheirVocabulary) {
    settings.applyAll(*pluginPrefs);
    settings.setByName("Krn", "anything", false, 2.9);
    EXPECT_EQ(settings.kernelType, 2);
    settings.Pt.lightIdMask = 1;
    settings.setByCode("Pt", fourCC("LID3"), false, 1);
    settings.setByCode("Pt", fourCC("LIDS"), false, 0);
    EXPECT_EQ(settings.Pt.lightIdMask, 1U << 4);
    settings.setByCode("Pt", fourCC("DPMS"), false, 3); // belongs to another section
    EXPECT_EQ(settings.Pt.maxDepthSamples, 8);
    settings.setByCode("DL", fourCC("DPMS"), false, 3);
    EXPECT_EQ(settings.Pt.maxDepthSamples, 3);
    settings.setByCode("Pmc", fourCC("AILG"), false, 0.5);
    EXPECT_TRUE(settings.Pmc.aiLight);
    settings.setByCode("", fourCC("SMPL"), false, 4);
    EXPECT_EQ(ApiRenderEngine::getSubSampleMode(), 4);
    settings.setByCode("", fourCC("SMPL"), false, 0);
    EXPECT_EQ(ApiRenderEngine::getSubSampleMode(), 1);
    logMask = 1;
    settings.setByName("", "LOG_PART", false, 1);
    EXPECT_EQ(logMask, 0x41);

    settings.setByName("DL", "fsize", false, NAN);
    EXPECT_EQ(settings.DL.filterSize, 1.2F);
    settings.setByName("DL", "maxsamples", false, 1e30);
    EXPECT_EQ(settings.DL.maxSamples, std::numeric_limits<Int32>::max());
    settings.setByName("DL", "maxsamples", false, 5000000); // beyond the slider
    EXPECT_EQ(settings.DL.maxSamples, 5000000);
}

TEST_F(EngineSettings, ACameraWithItsOwnImagerHoldsEditsBack) {
    settings.applyAll(*pluginPrefs);
    cameraImagerOverride = cameraPostOverride = true;
    settings.setByName("Ci", "exposure", true, 9);
    settings.setVectorByName("Ci", "wBalance", true, Vector(0.5));
    settings.setByName("Post", "bloompower", true, 9);
    settings.setByName("Post", "enable", true, 1);
    EXPECT_EQ(settings.Ci.exposure, 1.0F);
    EXPECT_EQ(settings.Ci.whitePoint, Vector(0.5)); // but for the colour
    EXPECT_EQ(settings.Post.bloomPower, 1.0F);
    EXPECT_TRUE(settings.Post.enabled);
    EXPECT_FALSE(stored().GetBool(3101));
    cameraImagerOverride = cameraPostOverride = false;
}

TEST_F(EngineSettings, AdaptiveSamplingBringsTheNoisePass) {
    settings.applyAll(*pluginPrefs);
    EXPECT_EQ(target->inputNode(Pin::renderPasses), nullptr);
    settings.setByCode("DL", fourCC("ASMP"), true, 1);
    settings.applyRenderPasses(true);
    ApiNode* passes = target->inputNode(Pin::renderPasses);
    ASSERT_NE(passes, nullptr);
    ASSERT_EQ(passes->dynPinCount(), 1);
    EXPECT_EQ(Int32(passes->connectedNodeIx(passes->staticPinCount())->type()), 212);
    const UInt64 level = commit();
    settings.applyRenderPasses(true);
    EXPECT_EQ(commit(), level);
    settings.setByCode("DL", fourCC("ASMP"), true, 0);
    settings.applyRenderPasses(true);
    EXPECT_EQ(target->inputNode(Pin::renderPasses), nullptr);
}

TEST_F(EngineSettings, TheRenderLayerComesAndGoesWithItsSwitch) {
    settings.applyAll(*pluginPrefs);
    settings.pass.enabled = settings.pass.renderLayer = true;
    settings.pass.renderLayerId = 5;
    settings.applyRenderPasses(false);
    ASSERT_NE(target->inputNode(Pin::renderLayer), nullptr);
    EXPECT_EQ(target->inputNode(Pin::renderLayer)->getPinInt(Pin::renderLayerId), 5);
    EXPECT_TRUE(target->inputNode(Pin::renderLayer)->getPinBool(Pin::enabled));
    settings.pass.renderLayer = false;
    settings.applyRenderPasses(false);
    EXPECT_EQ(target->inputNode(Pin::renderLayer), nullptr);
}

TEST_F(EngineSettings, PassesAreFoundByTheirId) {
    EXPECT_EQ(settings.findPass(31)->name, "Noise");
    EXPECT_EQ(settings.findPass(0), nullptr);
    EXPECT_EQ(settings.findPass(520)->name, "Custom AOV 20");
    EXPECT_EQ(settings.findPass(1107)->subIndex, 6);
    EXPECT_EQ(settings.findPass(73)->name, "Light pass 8 indirect");
    EXPECT_EQ(Int32(settings.findPass(73)->legacyPin), 428);
    EXPECT_EQ(settings.findPass(73)->containerId, 3499);
}
