// What the render settings show of the video post.
#include "catalogues/pluginIds.h"
#include "res/description/VPrenderer.h"
#include "tests/support/host.h"
#include "tests/support/renderData.h"

#include <set>

class VideoPostViewTest : public ModuleTest {};

TEST_F(VideoPostViewTest, ShowsWhatFitsTheOptions) {
    using namespace videoPostParam;
    const AutoFree<BaseVideoPost> videoPost(BaseVideoPost::Alloc(pluginId::VPrenderer));
    ASSERT_TRUE(videoPost);
    AttributeView view({videoPost.get()});
    AutoFree<Description> description;
    const auto find = [&](Int32 id) -> const BaseContainer* {
        description.reset(Description::Alloc());
        EXPECT_TRUE(describeNode(videoPost.get(), *description));
        return description->GetParameterI(DescID(id));
    };
    const auto isShown = [&](Int32 id) {
        const BaseContainer* element = find(id);
        return element && !element->GetBool(descKey::hide);
    };
    const auto choices = [&](Int32 id) {
        std::set<Int32> values;
        const BaseContainer list = find(id)->GetContainer(descKey::choices);
        for (Int32 value = 0; value <= 1000; ++value)
            if (list.Has(value)) values.insert(value);
        return values;
    };
    constexpr Int32 kPathTracingSamples = 3063, kDirectSamples = 3024;
    EXPECT_EQ(view.read(DescID(infoSamples)).GetInt32(), 128);
    EXPECT_FALSE(isShown(acesGroup));
    view.edit(DescID(outputType), outputAces);
    EXPECT_TRUE(isShown(acesGroup));

    EXPECT_FALSE(isShown(kernelType));
    view.edit(DescID(useOwnKernel), true);
    EXPECT_TRUE(isShown(kernelType));
    view.edit(DescID(kernelType), 2);
    EXPECT_TRUE(isShown(kPathTracingSamples));
    EXPECT_FALSE(isShown(kDirectSamples));
    constexpr Int32 kScatterDepth = 3184, kSunSwitch = 3174;
    EXPECT_EQ(view.read(DescID(kScatterDepth)).GetInt32(), 8); // what nobody has set yet shows as it renders
    EXPECT_TRUE(isShown(kSunSwitch));
    constexpr Int32 kCompatibility = 3124;
    EXPECT_TRUE(find(kCompatibility)->GetContainer(descKey::choices).Has(view.read(DescID(kCompatibility)).GetInt32()));

    EXPECT_EQ(choices(motionBlurMode), (std::set<Int32>{0, 1, 2}));
    view.edit(DescID(sendMode), 0);
    EXPECT_EQ(choices(motionBlurMode), (std::set<Int32>{0, 1}));
    EXPECT_EQ(view.read(DescID(motionBlurMode)).GetInt32(), 2); // stays for the other way of sending

    EXPECT_EQ(choices(colorChoice), (std::set<Int32>{0, 1, 2, 3, 1000}));
    EXPECT_EQ(find(colorChoice)->GetContainer(descKey::choices).GetString(1000), String("OCIO:<>"));
    for (const Int32 color : {0, 2}) {
        view.edit(DescID(colorChoice), color);
        for (const Int32 option : {tonemapFlag, forceToneMapping, linearOutput}) EXPECT_TRUE(isShown(option)) << option;
    }
    view.edit(DescID(bufferType), 0);
    EXPECT_EQ(choices(colorChoice), (std::set<Int32>{0, 1000}));
    EXPECT_FALSE(isShown(tonemapFlag));

    const struct {
        Int32 format;
        std::set<Int32> depths;
        Bool hasCompression, hasLayers;
    } formats[] = {{1, {0, 1, 2}, false, true},
                   {3, {1, 2}, true, true},
                   {4, {0}, false, false},
                   {6, {0, 1}, false, false},
                   {7, {0, 1, 2}, false, false}};
    for (const auto& one : formats) {
        SCOPED_TRACE(one.format);
        view.edit(DescID(passFormat), 1);
        view.edit(DescID(passDepth), 2);
        view.edit(DescID(passFormat), one.format);
        EXPECT_EQ(choices(passDepth), one.depths);
        EXPECT_EQ(view.read(DescID(passDepth)).GetInt32(), one.depths.contains(2) ? 2 : *one.depths.begin());
        EXPECT_EQ(isShown(exrCompression), one.hasCompression);
        EXPECT_EQ(isShown(multiLayerFile), one.hasLayers);
        EXPECT_EQ(isShown(passSubfolders), !one.hasLayers);
        EXPECT_TRUE(isShown(firstLayerMask));
    }
}

TEST_F(VideoPostViewTest, TheHostsMultiPassFollowsTheSwitch) {
    BaseDocument* document = BaseDocument::Alloc();
    RenderData* data = addRenderData(document);
    BaseVideoPost* videoPost = BaseVideoPost::Alloc(pluginId::VPrenderer);
    data->InsertVideoPost(videoPost);
    data->InsertMultipass(MultipassObject::Alloc()); // the user's own
    InsertDocument(document);
    SetActiveDocument(document);
    AttributeView view({videoPost});
    const auto entries = [&] {
        view.describe();
        Int32 count = 0;
        for (const MultipassObject* entry = data->GetFirstMultipass(); entry; entry = entry->GetNext()) ++count;
        return count;
    };
    const auto isOn = [&] { return data->GetDataInstance()->GetInt32(renderDataParam::multipass) == 1; };
    EXPECT_EQ(entries(), 1);
    view.edit(DescID(videoPostParam::passesOn), true);
    EXPECT_EQ(entries(), 2);
    EXPECT_EQ(entries(), 2);
    EXPECT_TRUE(isOn());
    document->DoUndo();
    EXPECT_EQ(entries(), 1);
    EXPECT_FALSE(isOn());
    document->DoRedo();
    EXPECT_EQ(entries(), 2);
}
