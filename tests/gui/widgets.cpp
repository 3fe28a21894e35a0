// Pictures, previews, gadgets, menus and scripts that several windows share.
#include "catalogues/nodeCatalog.h"
#include "catalogues/pluginIds.h"
#include "core/files/textFile.h"
#include "gui/bitmapTools.h"
#include "gui/dialogGadget.h"
#include "gui/popupMenu.h"
#include "gui/sharedIcons.h"
#include "materials/materialPreview.h"
#include "tools/pythonScript.h"

#include "gui/nodeChoice.h"
#include "tests/support/host.h"

namespace {

using Color = std::array<Int32, 4>;

Color getPixel(const BaseBitmap& bitmap, Int32 x, Int32 y) {
    Color color{0, 0, 0, -1};
    bitmap.GetPixel(x, y, color[0], color[1], color[2]);
    if (const BaseBitmap* alpha = bitmap.GetFirstAlpha()) bitmap.GetAlphaPixel(alpha, x, y, color[3]);
    return color;
}

class WidgetsTest : public ModuleTest {
protected:
    static AutoFree<BaseBitmap> make(Int32 size, Int32 grey) {
        AutoFree<BaseBitmap> bitmap(BaseBitmap::Alloc());
        bitmap->Init(size, size, 24);
        bitmap->Clear(grey, grey, grey);
        return bitmap;
    }
};

TEST_F(WidgetsTest, OverlayCoversItsOwnPartOnly) {
    const auto target = make(8, 100), overlay = make(4, 200);
    BaseBitmap* alpha = overlay->AddChannel(true, true);
    overlay->SetAlphaPixel(alpha, 1, 1, 51);
    blendOverlay(target.get(), overlay.get());
    EXPECT_EQ(getPixel(*target, 0, 0), (Color{200, 200, 200, -1}));
    EXPECT_EQ(getPixel(*target, 1, 1), (Color{120, 120, 120, -1}));
    EXPECT_EQ(getPixel(*target, 4, 4), (Color{100, 100, 100, -1}));

    const auto large = make(16, 0);
    scaleBitmap(overlay.get(), large.get());
    EXPECT_EQ(getPixel(*large, 15, 15), (Color{200, 200, 200, 255}));
}

TEST_F(WidgetsTest, BitmapsAreSavedWithTheAlphaThatIsWanted) {
    const auto bitmap = make(4, 90);
    const Filename file(home.path + "/out.png");
    const auto save = [&](Int32 flags, Bool greyAlpha) {
        EXPECT_EQ(saveBitmapFile(bitmap.get(), file, fileFormat::FILTER_PNG, flags, greyAlpha),
                  imageResult::IMAGERESULT_OK);
        const AutoFree<BaseBitmap> saved(BaseBitmap::Alloc());
        saved->Init(file);
        return getPixel(*saved, 1, 1);
    };
    EXPECT_EQ(save(0, true), (Color{90, 90, 90, -1}));
    EXPECT_EQ(save(1, true), (Color{90, 90, 90, 90}));
    bitmap->SetAlphaPixel(bitmap->AddChannel(true, true), 1, 1, 33);
    EXPECT_EQ(save(1, false), (Color{90, 90, 90, 33}));
}

TEST_F(WidgetsTest, PreviewsShowTheEnginesPicture) {
    ASSERT_TRUE(Lumora::apiMode_Shared_start());
    Lumora::ApiNode* red =
        Lumora::ApiNode::create(Lumora::NodeType::rgbSpectrum, Lumora::ApiProjectManager::rootNodeGraph(), true);
    ASSERT_TRUE(red);
    red->set(Lumora::Attribute::value, Lumora::Float3{1, 0, 0}, true);
    const auto bitmap = make(16, 0);
    EXPECT_TRUE(MakePreview(red, bitmap.get(), Lumora::previewType::texture, 4, 0, PreviewBadge::None));
    const Color center = getPixel(*bitmap, 8, 8);
    EXPECT_GT(center[0], center[1] + 50);
    EXPECT_FALSE(MakePreview(nullptr, bitmap.get(), Lumora::previewType::texture, 4, 0, PreviewBadge::None));
    EXPECT_FALSE(MakePreview(red, nullptr, Lumora::previewType::texture, 4, 0, PreviewBadge::None));
}

TEST_F(WidgetsTest, StoredPreviewsFitTheirBitmap) {
    const AutoFree<BaseMaterial> material(BaseMaterial::Alloc(pluginId::LumoraMaterial));
    std::vector<UInt8> pixels(4 * 4 * 4, 255);
    pixels[4 * 4 + 4 + 1] = 17; // green of the second pixel in the second row
    const Bytes packed = Compress(pixels.data(), Int64(pixels.size()));
    void* block = AllocMem(Int64(packed.size()));
    std::copy(packed.begin(), packed.end(), static_cast<UInt8*>(block));
    material->GetDataInstance()->SetMemory(1190, block, Int64(packed.size()));
    const auto fitting = make(4, 0), other = make(8, 9);
    EXPECT_TRUE(loadStoredPreview(material.get(), fitting.get()));
    EXPECT_EQ(getPixel(*fitting, 1, 1), (Color{255, 17, 255, -1}));
    EXPECT_FALSE(loadStoredPreview(material.get(), other.get()));
    EXPECT_EQ(getPixel(*other, 1, 1), (Color{9, 9, 9, -1}));
}

TEST_F(WidgetsTest, TextsFitTheirPlace) {
    const AutoFree<GeClipMap> map(GeClipMap::Alloc());
    map->Init(300, 40);
    map->BeginDraw();
    const String text = "A rather long name";
    const Int32 whole = map->GetTextWidth(text);
    EXPECT_EQ(fitTextWidth(map.get(), whole + 1, text), text);
    const String cut = fitTextWidth(map.get(), whole / 2, text);
    EXPECT_TRUE(cut.EndsWith("..."));
    EXPECT_TRUE(text.StartsWith(cut.Left(cut.GetLength() - 3)));
    EXPECT_LT(map->GetTextWidth(cut.Left(cut.GetLength() - 3)), whole / 2 - 2);
    EXPECT_EQ(fitTextWidth(map.get(), map->GetTextWidth(text.Left(17)) + 3, text),
              text.Left(17) + "."); // one letter less
    EXPECT_EQ(fitTextWidth(map.get(), 0, text), "...");
    map->EndDraw();

    const std::pair<Float64, const char*> durations[] = {
        {0, "0ms."}, {12.9, "12ms."}, {1000, "1000ms."}, {1500, "1.5sec"}, {61234, "61.234sec"}};
    for (const auto& [milliseconds, shown] : durations) EXPECT_EQ(formatDuration(milliseconds), shown);
}

class Window : public GeDialog {
public:
    Bool CreateLayout() override {
        addComboBoxWithItems(this, 100, "Label", 80, 10, {"One", "Two"});
        plain = addDialogBitmapButton(this, 101, "plain", "tip", image, "", 24, 0);
        toggle = addDialogBitmapButton(this, 102, "toggle", "tip", image, "/gone.png", 24, 0);
        setBitmapButtonToggle(this, 102, true);
        setBitmapButtonToggle(this, 999, true);
        return true;
    }

    String image;
    BitmapButtonGui *plain = nullptr, *toggle = nullptr;
};

TEST_F(WidgetsTest, GadgetsAreBuilt) {
    Window window;
    window.image = home.path + "/icon.png";
    make(64, 77)->Save(Filename(window.image), fileFormat::FILTER_PNG, nullptr, 0);
    clearConsole();
    ASSERT_TRUE(window.Open(dialogType::DLG_TYPE_ASYNC, 1029499));
    const bench::GadgetState combo = bench::look(window, 100);
    EXPECT_EQ(combo.choices, (std::vector<std::pair<Int32, String>>{{0, "One"}, {1, "Two"}}));
    ASSERT_TRUE(window.plain && window.toggle);
    EXPECT_FALSE(window.plain->GetSettings().GetBool(buttonSetting::toggle));
    EXPECT_TRUE(window.toggle->GetSettings().GetBool(buttonSetting::toggle));
    EXPECT_TRUE(window.toggle->GetToggle());
    EXPECT_EQ(std::ranges::count(consoleLines(), String("Failed to load:/gone.png")), 1);
}

TEST_F(WidgetsTest, MenusOfferWhatFits) {
    nodeCatalog->clear();
    const struct {
        const char* name;
        Int32 id;
        UInt32 category;
    } catalog[] = {{"Textures", 0, 1}, {"Wood", 11, 1},         {"Media", 0, 2}, {"Fog", 12, 2},
                   {"Both", 0, 3},     {"Script", 13, 0x10000}, {"Stone", 14, 3}};
    for (const auto& row : catalog) {
        NodeCatalogEntry entry;
        entry.name = row.name, entry.pluginId = row.id, entry.category = row.category;
        nodeCatalog->push_back(entry);
    }
    answerPopup(14);
    EXPECT_EQ(showShaderTypeMenu(0x10001), 14);
    const BaseContainer menu = askedQuestions().back().entries;
    ASSERT_EQ(menu.GetCount(), 2);
    const BaseContainer textures = menu.GetContainer(900034), both = menu.GetContainer(900035);
    EXPECT_EQ(textures.GetString(1), "Textures");
    EXPECT_EQ(textures.GetString(11), "Wood");
    EXPECT_EQ(both.GetString(13), "OSL");
    EXPECT_EQ(both.GetString(14), "Stone");
    EXPECT_LT(showShaderTypeMenu(1), 1); // dismissed

    answerPopup(1008);
    EXPECT_EQ(showAddLayerMenu(), 8);
    EXPECT_EQ(showAddLayerMenu(), -1);
}

TEST_F(WidgetsTest, ScriptsRunWhenTheyCanBeRead) {
    const Filename file(home.path + "/script.py");
    writeTextFile(file, "print(1)");
    runPythonFile(file);
    runPythonFile("/gone.py");
    EXPECT_EQ(scriptRuns(), std::vector<String>{"print(1)"});
}

} // namespace
