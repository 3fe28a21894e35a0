// The settings in the document's container: defaults, missing entries, odd values, older versions.
#include "settings/settings.h"
#include "tests/support/host.h"
#include "tests/support/renderData.h"

#include <cmath>
#include <limits>

namespace {

constexpr Int32 kVersion = 3225, kNewest = 12000007;

enum Type { whole, real, flag };
constexpr Float none = -99; // a new document has no such entry

struct Entry {
    Int32 id;
    Type type;
    Float missing; // what a document without the entry means
    Float fresh;   // what a new document holds
    Int32 count = 1;
};
// clang-format off
const Entry entries[] = {
    {3002, real, 5.0, 3.0}, {3003, whole, 128, 128}, {3004, flag, 0, 0}, {3005, whole, 2, 2}, {3006, whole, 2, 2},
    {3007, whole, 5, 5}, {3008, real, 1.2, 1.2}, {3009, real, 0.0001, 0.0001}, {3010, flag, 0, 1},
    {3012, whole, 1, 1}, {3013, flag, 1, 1}, {3014, real, 0.3, 0.3}, {3016, flag, 0, 0}, {3017, real, 0.0, none},
    {3019, real, 16.0, 16.0}, {3020, real, 32.0, 32.0}, {3021, flag, 1, 1}, {3023, real, 4, 4},
    {3024, whole, 128, 128}, {3025, whole, 6, 1}, {3026, flag, 1, 0}, {3027, real, 0.001, 0.0001},
    {3028, real, 1.0, 1.0}, {3029, real, 5.0, 5.0}, {3030, real, 1.2, 1.2}, {3031, whole, 0, 0}, {3032, flag, 0, 0},
    {3033, flag, 0, 0}, {3034, real, 3.0, none}, {3035, real, 5.0, 1.0}, {3036, flag, 0, 0}, {3037, whole, 1, 1.0},
    {3038, whole, 16, 16}, {3039, whole, 32, 32}, {3041, real, 1.0, 1.0}, {3042, real, 100.0, 100.0},
    {3043, real, 2.8, 2.8}, {3044, real, 1.0, 1.0}, {3045, whole, 0, 401}, {3046, real, 0.0, 0.0},
    {3047, real, 1.0, 1.0}, {3048, real, 1.0, 1.0}, {3049, flag, 0, 0}, {3050, whole, 1, 1}, {3051, flag, 1, 1},
    {3052, real, 0.0, 0.0}, {3054, real, 0.0, none}, {3055, flag, 0, none}, {3057, flag, 0, none},
    {3058, whole, 0, none}, {3060, whole, 8, 16}, {3062, real, 0.1, 0.0001}, {3063, whole, 64000, 16000},
    {3064, real, 1.2, 1.2}, {3065, flag, 1, 1}, {3066, flag, 0, 0}, {3067, flag, 0, 1}, {3068, real, 0.02, 0.02},
    {3069, whole, 24, 16}, {3070, real, 1000000.0, 1000000.0}, {3071, real, 0.3, 0.3}, {3073, flag, 0, none},
    {3074, real, 0.0, none}, {3076, real, 16.0, 16.0}, {3077, real, 32.0, 32.0}, {3078, flag, 1, 1},
    {3079, whole, 4, none}, {3080, whole, 8, 16}, {3082, real, 0.1, 0.0001}, {3083, real, 0.7, 0.7},
    {3084, real, 0.1, 0.1}, {3085, real, 500.0, 500}, {3086, whole, 64000, 16000}, {3087, real, 1.2, 1.2},
    {3088, flag, 1, 1}, {3089, flag, 0, 0}, {3090, flag, 0, 1}, {3091, real, 0.02, 0.02}, {3092, real, 4.0, 4.0},
    {3093, whole, 24, 24}, {3094, real, 1000000.0, 1000000.0}, {3095, real, 0.3, 0.3}, {3097, real, 8.0, 8.0},
    {3098, flag, 0, 0}, {3099, whole, 8, none}, {3100, real, 1.0, 1.0}, {3101, flag, 0, 0}, {3102, real, 1.0, 15.0},
    {3103, real, 1.0, 0.001}, {3104, real, 1.0, 0.1}, {3105, whole, 3, 3}, {3106, real, 1.0, 0.0},
    {3107, real, 1.0, 2.0}, {3108, real, 0.0, 0.0}, {3111, whole, 10, 10}, {3112, flag, 1, none},
    {3113, real, 10, 10}, {3114, flag, 1, none}, {3115, real, 10, 10}, {3116, whole, 4, none}, {3120, flag, 1, 1},
    {3122, flag, 0, none}, {3123, flag, 1, none}, {3124, whole, 12000007, none}, {3130, flag, 0, 0},
    {3131, real, 0.03, 0.03}, {3132, real, 0.0, 1.0}, {3133, whole, 256, 256}, {3134, whole, 1, 1},
    {3135, flag, 0, 0}, {3136, real, 1.0, 1.0}, {3137, whole, 10, none}, {3138, flag, 0, none},
    {3139, whole, 20, none}, {3140, flag, 0, 0}, {3141, real, 0.03, 0.03}, {3142, real, 0.0, 1.0},
    {3143, whole, 256, 256}, {3144, whole, 1, 1}, {3146, flag, 0, 0}, {3147, flag, 1, none}, {3148, real, 0.0, none},
    {3149, whole, 10, none}, {3150, flag, 0, none}, {3151, flag, 0, 0}, {3152, flag, 1, 1}, {3153, real, 0.8, 0.8},
    {3154, flag, 1, none}, {3155, whole, 0, 0}, {3156, flag, 0, none, 10}, {3166, whole, 0, 0}, {3168, flag, 0, 0},
    {3170, flag, 0, none}, {3171, flag, 1, none}, {3173, whole, 0, none}, {3174, flag, 0, none, 10},
    {3184, whole, 8, none}, {3185, flag, 0, 0}, {3186, flag, 0, 0}, {3187, whole, 8, 8}, {3188, real, 0.05, 0.05},
    {3191, flag, 1, none}, {3192, whole, 1, none}, {3193, flag, 0, none}, {3194, flag, 1, none},
    {3195, whole, 20, none}, {3196, whole, 10, none}, {3197, flag, 0, none}, {3215, whole, 0, none},
    {3216, flag, 1, none}, {3217, whole, 128, none}, {3223, flag, 0, none}, {3224, flag, 1, none},
    {3226, flag, 0, none}, {3228, whole, 1, none}, {3229, whole, 1, none}, {3240, flag, 0, none},
    {3241, flag, 1, none}, {3243, whole, 0, none}, {3244, flag, 0, none, 10},
    {3330, real, 1.0, none},
    {3500, flag, 0, none, 10},
    {3510, flag, 0, none, 10}, {3520, flag, 0, none, 10}, {3530, whole, 1, none}, {3531, flag, 1, none},
    {3533, flag, 1, none},
    {3900, whole, 8, 16},
    {3902, real, 0.1, 0.0001}, {3903, real, 10, 10}, {3904, whole, 64000, 16000}, {3905, real, 1.2, 1.2},
    {3906, flag, 1, 1}, {3907, flag, 0, 0}, {3908, flag, 0, 1}, {3910, real, 0.02, 0.02}, {3911, whole, 24, 16},
    {3912, real, 1000000.0, 1000000.0}, {3913, real, 0.3, 0.3}, {3915, flag, 0, none}, {3916, real, 0.0, none},
    {3918, real, 16.0, 16.0}, {3919, real, 32.0, 32.0}, {3920, flag, 1, 1}, {3921, flag, 0, 0},
    {3922, real, 0.03, 0.03}, {3923, real, 0.0, 1.0}, {3924, whole, 256, 256}, {3925, whole, 1, 1},
    {3926, flag, 0, 0}, {3927, whole, 8, none}, {3928, whole, 4, none}, {3929, flag, 1, none}, {3930, flag, 0, none},
    {3931, flag, 1, none}, {3932, whole, 0, none}, {3933, flag, 0, none, 10}, {3943, flag, 0, none, 10},
    {3954, whole, 6, 6}, {3955, whole, 2, 2}, {3956, flag, 0, 0}, {3957, real, 0.01, 0.01}, {3958, real, 4.0, 4.0},
    {3959, real, 0.8, 0.8},
};
const Entry passEntries[] = { // in the render video post
    {3400, flag, 0, none}, {3402, flag, 0, none}, {3401, whole, 1, none}, {3403, whole, 0, none},
    {3702, flag, 0, none}, {3703, whole, 6, 6}, {3704, whole, 10, 10}, {3705, whole, 128, 128}, {3706, whole, 0, 0},
    {3459, whole, 1, 0}, {3700, whole, 0, none}, {3357, flag, 0, 0}, {3361, flag, 0, 1}, {3360, flag, 1, 1},
    {3280, flag, 0, none}, {3352, real, 5.0, 5.0}, {3354, real, 3.0, 3.0}, {3339, real, 1.0, 1.0},
    {3353, real, 1024.0, 1024.0}, {3358, real, 1.0, 1.0}, {3347, real, 1.0, 1.0},
};
// clang-format on

Float valueOf(const BaseContainer& container, Int32 id) {
    return container.GetFloat(id, none);
}

class DocumentSettings : public ModuleTest {
protected:
    void SetUp() override {
        ModuleTest::SetUp();
        document = BaseDocument::Alloc();
        settings.setDoc(document, false);
    }
    void TearDown() override { BaseDocument::Free(document); }

    BaseContainer* stored() { return document->GetDataInstance()->GetContainerInstance(documentParam::renderSettings); }
    void store(const BaseContainer& container) {
        document->GetDataInstance()->SetContainer(documentParam::renderSettings, container);
    }

    BaseDocument* document = nullptr;
    Settings settings;
};

} // namespace

TEST_F(DocumentSettings, NewDocumentsGetTheDefaults) {
    settings.readPrmsFrScn(false);
    ASSERT_EQ(stored(), nullptr);
    settings.readPrmsFrScn(true);
    ASSERT_NE(stored(), nullptr);
    EXPECT_EQ(stored()->GetInt32(kVersion), kNewest);
    for (const Entry& entry : entries) EXPECT_FLOAT_EQ(valueOf(*stored(), entry.id), entry.fresh) << entry.id;
}

TEST_F(DocumentSettings, MissingEntriesHaveTheirOwnMeaning) {
    settings.readPrmsBC(BaseContainer(), allParts);
    BaseContainer written;
    settings.writePrmsBC(written, allParts);
    for (const Entry& entry : entries)
        for (Int32 i = 0; i < entry.count; ++i) {
            const Int32 id = entry.id + i;
            EXPECT_FLOAT_EQ(valueOf(written, id), entry.missing) << id;
            const Int32 type = written.GetType(id);
            EXPECT_EQ(type, entry.type == real ? dataType::typeFloat : dataType::typeInt32) << id;
        }
}

TEST_F(DocumentSettings, PassesStandInTheVideoPostAlone) {
    BaseContainer old; // of a version that kept them in both places
    for (const Entry& entry : passEntries) old.SetInt32(entry.id, 7);
    store(old);
    settings.readPrmsFrScn(true);
    EXPECT_FALSE(settings.pass.enabled);
    EXPECT_EQ(settings.pass.infoPassMaxSamples, 128);

    BaseVideoPost* videoPost = addRenderer(document);
    BaseContainer& options = *videoPost->GetDataInstance();
    for (const Entry& entry : passEntries) {
        if (entry.fresh == none) continue;
        EXPECT_FLOAT_EQ(valueOf(options, entry.id), entry.fresh) << entry.id;
    }
    options.SetBool(3280, true);
    options.SetInt32(3705, 9);
    settings.reset();
    EXPECT_TRUE(settings.pass.enabled);
    EXPECT_EQ(settings.pass.infoPassMaxSamples, 9);
    settings.pass.enabled = false;
    settings.writeToDoc(allParts);
    EXPECT_TRUE(options.GetBool(3280));
}

TEST_F(DocumentSettings, AResetLeavesTheViewersOwnAlone) {
    settings.readPrmsFrScn(true);
    settings.DL.maxSamples = 7;
    settings.colorSpace = Lumora::namedColorSpace::acesCg;
    settings.lockRes = true;
    settings.viewZoom = 2;
    settings.envClr = Vector(1, 0, 0);
    settings.writeToDoc(allParts);
    settings.reset();
    EXPECT_EQ(settings.DL.maxSamples, 128);
    EXPECT_EQ(settings.colorSpace, Lumora::namedColorSpace::acesCg);
    EXPECT_TRUE(settings.lockRes);
    EXPECT_EQ(settings.viewZoom, 2);
    EXPECT_EQ(settings.envClr, Vector(1, 0, 0));
}

TEST_F(DocumentSettings, WhatIsStoredComesBack) {
    BaseContainer changed, written;
    for (const Entry& entry : entries)
        for (Int32 i = 0; i < entry.count; ++i) {
            const Int32 id = entry.id + i;
            if (entry.type == flag)
                changed.SetBool(id, (entry.missing == 0) == (i % 3 == 0));
            else if (entry.type == real)
                changed.SetFloat(id, std::floor(entry.missing) + 2);
            else
                changed.SetInt32(id, Int32(entry.missing) + 3);
        }
    settings.readPrmsBC(changed, allParts);
    settings.writePrmsBC(written, allParts);
    for (const Entry& entry : entries)
        for (Int32 i = 0; i < entry.count; ++i)
            EXPECT_EQ(valueOf(written, entry.id + i), valueOf(changed, entry.id + i)) << entry.id + i;
}

TEST_F(DocumentSettings, ValuesThatNoSettingCanHoldCountAsMissing) {
    const Float odd[] = {NAN, INFINITY, -INFINITY};
    for (const Float value : odd) {
        BaseContainer container;
        container.SetFloat(3003, value); // 128 samples
        container.SetFloat(3008, value); // filter size 1.2
        container.SetVector(3145, Vector(value, 0, 0));
        container.SetString(3005, "two");
        settings.readPrmsBC(container, allParts);
        EXPECT_EQ(settings.DL.maxSamples, 128);
        EXPECT_EQ(settings.DL.filterSize, 1.2F);
        EXPECT_EQ(settings.toonShadowAmbient, Vector(0.5));
        EXPECT_EQ(settings.DL.directDiffuseDepth, 2);
    }
    BaseContainer huge;
    huge.SetFloat(3003, 1e300);
    huge.SetFloat(3008, -1e300);
    settings.readPrmsBC(huge, allParts);
    EXPECT_EQ(settings.DL.maxSamples, std::numeric_limits<Int32>::max());
    EXPECT_EQ(settings.DL.filterSize, std::numeric_limits<Float32>::lowest());
}

TEST_F(DocumentSettings, ADocumentSavedDuringAnInfoChannelGoesBackToItsKernel) {
    BaseContainer container;
    container.SetInt32(2999, 3);
    container.SetInt32(3001, 0);
    settings.readPrmsBC(container, allParts);
    EXPECT_EQ(settings.kernelType, 3);
    EXPECT_EQ(settings.savedKernelType, -1);
}

TEST_F(DocumentSettings, OlderVersionsAreConvertedOnce) {
    struct Case {
        Int32 version;
        Float coherent, exposure;
    };
    const Case cases[] = {
        {0, 0.125, 1}, {2159999, 0.5, 0.590236}, {2160000, 0.5, 1}, {12000006, 0.5, 1}, {kNewest, 0.125, 1},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.version);
        BaseContainer container;
        if (test.version) container.SetInt32(kVersion, test.version);
        for (const Int32 id : {3017, 3074}) container.SetFloat(id, 0.125);
        store(container);
        settings.readPrmsFrScn(false);
        settings.readPrmsFrScn(false);
        EXPECT_EQ(stored()->GetInt32(kVersion), kNewest);
        EXPECT_NEAR(settings.DL.coherentRatio, test.coherent, 1e-6);
        EXPECT_NEAR(settings.Pt.coherentRatio, test.coherent, 1e-6);
        EXPECT_EQ(settings.Ph.coherentRatio, 0); // of a kernel that they did not know
        EXPECT_NEAR(settings.Ci.exposure, test.exposure, 1e-6);
    }
}

TEST_F(DocumentSettings, TheOldestDocumentsKeepTheirSettingsInAnObject) {
    for (const Int32 samples : {7, 9}) {
        BaseObject* object = BaseObject::Alloc(objectType::null);
        object->SetName("myLumoraSettings");
        object->GetDataInstance()->SetInt32(3003, samples);
        document->InsertObject(object);
    }
    settings.readPrmsFrScn(true);
    EXPECT_EQ(settings.DL.maxSamples, 7); // objects are inserted at the top: the last in the list counts
    ASSERT_NE(document->GetFirstObject(), nullptr);
    EXPECT_EQ(document->GetFirstObject()->GetNext(), nullptr);
    settings.reset();
    EXPECT_EQ(document->GetFirstObject(), nullptr);
    EXPECT_EQ(settings.DL.maxSamples, 128);
}
