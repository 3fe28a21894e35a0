// The settings window as a person works in it: every page, with its effect on picture, document, presets and options.
#include "catalogues/nodes/tags.h"
#include "core/dialogs.h"
#include "core/engine/engineContent.h"
#include "core/log.h"
#include "core/options.h"
#include "core/pluginPrefs.h"
#include "materials/matManager.h"
#include "settings/presets.h"
#include "settings/settings.h"
#include "tests/live/liveScene.h"
#include "tests/support/engine.h"
#include "tests/support/renderData.h"
#include "viewer/images/imageTransfer.h"
#include "viewer/renderDialog.h"
#include "viewer/viewerCommand.h"

#include <ctime>
#include <filesystem>
#include <fstream>
#include <functional>
#include <random>
#include <set>

using Lumora::ApiNode, Lumora::Attribute, Lumora::Pin;

namespace {

constexpr Int32 kSlider = 1030680, kNumber = 1001; // the number field of a row, and its own field
enum Page : Int32 { mainTabs = 13040, kernelTabs = 13024, imagerTabs = 1233, optionTabs = 10113 };

class SettingsWindow : public LiveScene {
protected:
    void open() {
        send(privateMessage::openSettings);
        window = bench::findWindow(settingsWindow);
        ASSERT_TRUE(window);
    }
    GeData shown(Int32 id) const { return bench::look(*window, id).value; }
    void show(Int32 tabs, Int32 page) const {
        ASSERT_TRUE(bench::choose(*window, tabs, page)) << page;
        bench::settle();
    }
    iCustomGui* slider(Int32 id) const { return window->FindCustomGui<iCustomGui>(id, kSlider); }

    // Gives the gadget another value. False: it shows no value that can be changed.
    Bool change(Int32 id) const {
        const bench::GadgetState state = bench::look(*window, id);
        if (!state.shown || !state.enabled) return false;
        if (iCustomGui* row = slider(id)) {
            const bench::GadgetState field = bench::look(*row, kNumber);
            const Float next = std::min(field.minimum + 1, field.maximum);
            const Bool isThere = std::abs(state.value.GetFloat() - next) < 1e-4;
            return bench::enter(*row, kNumber, isThere ? field.minimum : next);
        }
        for (const auto& [choice, text] : state.choices)
            if (choice != state.value.GetInt32()) return bench::choose(*window, id, choice);
        if (state.value.GetType() == dataType::typeVector)
            return bench::enter(*window, id, Vector(0.25, 0.5, id % 10 / 10.0));
        return state.text.IsEmpty() ? false : state.value.IsEmpty() ? false : bench::press(*window, id);
    }

    // All that the engine has of the settings.
    static std::string inEngine() {
        std::ostringstream text;
        const ApiNode* target = liveSettings->getRenderTarget();
        for (const Pin pin : {Pin::kernel, Pin::imager, Pin::postProcessing}) {
            const ApiNode* node = target ? target->inputNode(pin) : nullptr;
            if (!node) continue;
            for (Int32 i = 0; i < node->pinCount(); ++i) {
                const Lumora::Float3 color = node->getPinFloat3Ix(i);
                text << node->getPinIntIx(i) << ' ' << node->getPinFloatIx(i) << ' ' << color.x << ' ' << color.z
                     << ' ';
            }
            text << node->getInt(Attribute(438)) << '\n';
        }
        return text.str();
    }

    static Vector colorInTheMiddle() { // of the cube
        const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
        Int32 r = 0, g = 0, b = 0;
        copyRenderToBitmap(image.get());
        image->GetPixel(image->GetBw() / 2, image->GetBh() / 2, r, g, b);
        return {Float(r), Float(g), Float(b)};
    }

    GeDialog* window = nullptr;
};

struct PageOfGadgets {
    Int32 main, tabs, page;
    Int32 first, last;
    Int32 count; // that can be changed, with all switches on
};
constexpr PageOfGadgets kPages[] = {
    {13023, kernelTabs, 13027, 13573, 13591, 18},
    {13023, kernelTabs, 13025, 13302, 13379, 57},
    {13023, kernelTabs, 13028, 13303, 13442, 56},
    {13023, kernelTabs, 13031, 13304, 13513, 61},
    {13023, kernelTabs, 13032, 13305, 13570, 46},
    {13033, imagerTabs, 1224, 13260, 13279, 16},
    {13033, imagerTabs, 13038, 13286, 13291, 6},
    {13033, imagerTabs, 13039, 13292, 13295, 4},
    {13037, 0, 0, 13308, 13316, 9},
};

} // namespace

TEST_F(SettingsWindow, EverySettingReachesPictureDocumentAndPresets) {
    startLive();
    Lumora::ApiRenderEngine::pauseRendering(); // its nodes tell enough, and images would keep the host busy
    open();
    std::set<Int32> changed;
    for (const PageOfGadgets& page : kPages) {
        SCOPED_TRACE(page.page);
        show(mainTabs, page.main);
        if (page.tabs) show(page.tabs, page.page);
        Int32 count = 0;
        for (Int32 id = page.first; id <= page.last; ++id) {
            const std::string before = inEngine();
            const GeData value = shown(id);
            if (!change(id)) continue;
            ++count;
            changed.insert(id);
            // These stay in the document; the compatibility mode is for direct lighting alone.
            constexpr Int32 kStored[] = {13345, 13442, 13513, 13570, 13588, 13589, 13590};
            EXPECT_EQ(inEngine() == before, std::ranges::count(kStored, id) != 0) << id;
            EXPECT_NE(shown(id), value) << id;
            // The settings of deep images belong to all kernels: they stay on.
            constexpr Int32 kDeepWithPaths = 13438, kDeepWithPhotons = 13509;
            if ((id == kDeepWithPaths || id == kDeepWithPhotons) && !shown(id).GetBool()) change(id);
        }
        EXPECT_EQ(count, page.count);
    }
    show(mainTabs, 13023);
    const auto values = [&] {
        std::map<Int32, GeData> all;
        for (const Int32 id : changed) all[id] = shown(id);
        return all;
    };
    const auto expectSame = [](const std::map<Int32, GeData>& now, const std::map<Int32, GeData>& wanted) {
        for (const auto& [id, value] : wanted) EXPECT_EQ(now.at(id), value) << id;
    };
    send(privateMessage::refreshToolbars);
    liveSettings->fillDialog(settingsDlg.get());
    const auto edited = values();
    const std::string picture = inEngine();

    answerModal([](GeDialog& list) { bench::type(list, 10512, "mine"), bench::press(list, 10509); });
    ASSERT_TRUE(bench::chooseMenu(*window, 10508));
    ASSERT_EQ(bench::findMenuEntry(*window, 12800).text, "mine");
    const Filename file = Filename(home.path) + "settings.c4d";
    ASSERT_TRUE(SaveDocument(document, file));

    ASSERT_TRUE(bench::chooseMenu(*window, 10502)); // reset
    bench::settle();
    EXPECT_NE(inEngine(), picture);
    EXPECT_EQ(slider(13326)->GetData().GetFloat(), 128);
    ASSERT_TRUE(bench::chooseMenu(*window, 12800));
    bench::settle();
    expectSame(values(), edited);
    EXPECT_EQ(inEngine(), picture);

    for (const Int32 command : {10503, 10502, 10504}) { // copy, reset, paste
        ASSERT_TRUE(bench::chooseMenu(*window, command));
        bench::settle();
        EXPECT_EQ(inEngine() == picture, command != 10502);
    }

    BaseDocument* loaded = LoadDocument(file);
    ASSERT_TRUE(loaded);
    InsertDocument(loaded);
    SetActiveDocument(loaded);
    bench::settle();
    expectSame(values(), edited);
}

// After one edit, one undo and one redo each: window, document and engine say the same.
class EverySetting : public SettingsWindow, public testing::WithParamInterface<PageOfGadgets> {
protected:
    struct State {
        GeData shown;
        BaseContainer stored;
        std::string engine;
    };
    State read(Int32 id) const { return {shown(id), *liveSettings->getContainer(), inEngine()}; }
    void expect(Int32 id, const State& wanted, const char* when) const {
        bench::settle();
        const State now = read(id);
        EXPECT_EQ(now.shown, wanted.shown) << id << when;
        EXPECT_TRUE(now.stored == wanted.stored) << id << when;
        EXPECT_EQ(now.engine, wanted.engine) << id << when;
    }
};

TEST_P(EverySetting, IsTakenBackAndMadeAgain) {
    const PageOfGadgets page = GetParam();
    startLive();
    Lumora::ApiRenderEngine::pauseRendering();
    liveSettings->writeToDoc(allParts);
    open();
    show(mainTabs, page.main);
    if (page.tabs) show(page.tabs, page.page);
    for (const Int32 adaptive : {13367, 13430, 13501}) // what depends on it is sent while it is on, and stays
        if (bench::look(*window, adaptive).shown) bench::press(*window, adaptive), bench::press(*window, adaptive);
    Int32 count = 0;
    for (Int32 id = page.first; id <= page.last; ++id) {
        const State before = read(id);
        if (!change(id)) continue;
        bench::settle();
        const State after = read(id);
        ASSERT_TRUE(document->DoUndo());
        expect(id, before, " undone");
        ASSERT_TRUE(document->DoRedo());
        expect(id, after, " made again");
        if (!after.shown.GetBool()) document->DoUndo(), bench::settle(); // switches stay on, and show others
        ++count;
    }
    EXPECT_EQ(count, page.count);
}
INSTANTIATE_TEST_SUITE_P(From, EverySetting, testing::ValuesIn(kPages),
                         [](const auto& info) { return std::to_string(info.param.first); });

TEST_F(SettingsWindow, EveryOptionIsThereAfterARestart) {
    open();
    show(mainTabs, 13022);
    std::map<Int32, GeData> edited;
    for (const Int32 page : {12000, 13116, 13001, 13010, 13011, 13012}) {
        show(optionTabs, page);
        for (Int32 id = 13129; id <= 13228; ++id)
            if (id != 13137 && id != 13169 && id != 13195 && change(id)) edited[id] = shown(id);
        for (const Int32 id : {10596, 10597, 10598, 10611})
            if (change(id)) edited[id] = shown(id);
    }
    EXPECT_EQ(edited.size(), 71u);
    show(optionTabs, 13001);
    ASSERT_TRUE(bench::press(*window, 10599)); // of the three lists above it
    bench::settle();

    ASSERT_TRUE(bench::closeWindow(*window));
    bench::settle();
    setting::reset(optionRows(), *pluginPrefs);
    ASSERT_TRUE(readPluginPrefs(*pluginPrefs));
    open();
    for (const auto& [id, value] : edited) EXPECT_EQ(shown(id), value) << id;
}

TEST_F(SettingsWindow, WrongValuesAreAnswered) {
    open();
    BaseContainer typed(windowMessage::action);
    typed.SetString(actionEntry::BFM_ACTION_VALUE, "many");
    window->SetFloat(13326, 7);
    window->Command(13326, typed);
    EXPECT_EQ(shown(13326).GetFloat(), 128);

    const std::string file = home.path + "/some.txt";
    std::ofstream(file) << "text";
    const struct {
        Int32 page, field;
        std::string path, answer;
    } cases[] = {
        {13119, 13171, home.path + "/none.ocio", "This file does not exist."},
        {13119, 13171, file, "This is no OCIO configuration."},
        {13007, 13158, file, "This is a file, not a folder."},
        {13007, 13160, home.path + "/none", "This folder does not exist."},
        {13007, 13158, home.path, ""},
    };
    show(mainTabs, 13022);
    show(optionTabs, 13119);
    ASSERT_TRUE(bench::press(*window, 13170));
    for (const auto& [page, field, path, answer] : cases) {
        show(optionTabs, page);
        ASSERT_TRUE(bench::type(*window, field, path)) << field;
        const bench::GadgetState fault = bench::look(*window, field + 20000);
        EXPECT_EQ(fault.text, answer);
        EXPECT_EQ(fault.shown, !answer.empty());
    }
    EXPECT_EQ(pluginPrefs->customLutPath, home.path);

    show(mainTabs, 13033);
    show(imagerTabs, 13034);
    const std::string lut = home.path + "/look.cube", whole = "LUT_1D_SIZE 2\n0 0 0\n1 1 0.5\n";
    for (const std::string& text : {whole.substr(0, whole.size() - 5), whole}) {
        std::ofstream(lut) << text;
        ASSERT_TRUE(bench::type(*window, 13283, lut));
        EXPECT_EQ(bench::look(*window, 33283).text, text == whole ? "" : "This file is damaged, or no LUT.");
    }
}

TEST_F(SettingsWindow, TheDefaultEnvironmentLightsThePictureAtOnce) {
    startLive();
    ASSERT_TRUE(bench::waitUntil([] { return colorInTheMiddle().x > 50; }, 15000));
    open();
    ASSERT_TRUE(bench::choose(*window, mainTabs, 13022) && bench::choose(*window, optionTabs, 13010));
    ASSERT_TRUE(bench::enter(*window, 13130, Vector(0, 0, 1)));
    EXPECT_TRUE(bench::waitUntil([] { return colorInTheMiddle().x < 10; }, 15000));
}

TEST_F(SettingsWindow, GlowingMaterialsOfTheHostFollowTheirMultiplier) {
    BaseMaterial* glowing = BaseMaterial::Alloc(materialType::standardMaterial);
    glowing->SetChannelState(materialChannel::luminance, true);
    document->InsertMaterial(glowing);
    static_cast<TextureTag*>(cube->GetTag(tagType::texture))->SetMaterial(glowing);
    startLive();
    open();
    show(mainTabs, 13022);
    show(optionTabs, 13010);
    const auto look = [&] { return describe(matMngr->findRecord(glowing)->apiMat); };
    const std::string before = look();
    ASSERT_TRUE(bench::enter(*slider(13129), kNumber, 3.0));
    EXPECT_TRUE(bench::waitUntil([&] { return look() != before; }));
}

TEST_F(SettingsWindow, SwitchesOfShaderBakingChangeThePictureAtOnce) {
    constexpr Int32 kAlbedoLink = 2517;
    BaseShader *blue = BaseShader::Alloc(shaderType::colorShader),
               *unknown = BaseShader::Alloc(shaderType::textureShader1011111);
    blue->SetParameter(colorShaderParam::color, Vector(0, 0, 1));
    material->InsertShader(blue);
    material->InsertShader(unknown);
    unknown->SetParameter(textureShader1011111Param::inputLink, GeData(BaseLink(blue)));
    material->SetParameter(kAlbedoLink, GeData(BaseLink(unknown)));
    startLive();
    const auto isBlue = [] {
        const Vector color = colorInTheMiddle();
        return color.x < 10 && color.z > 50;
    };
    ASSERT_TRUE(bench::waitUntil(isBlue));
    open();
    show(mainTabs, 13022);
    show(optionTabs, 13116);
    ASSERT_TRUE(bench::press(*window, 13126));
    EXPECT_TRUE(bench::waitUntil([&] { return !isBlue(); })); // as without a shader
    ASSERT_TRUE(bench::press(*window, 13126));
    EXPECT_TRUE(bench::waitUntil(isBlue));

    const auto imageWidth = [&] {
        const MatRecord* record = matMngr->findRecordByPtr(material);
        const auto baked = std::ranges::find(record->nodes, true, &NodeCacheEntry::baked);
        return baked == record->nodes.end() ? 0 : Int32(baked->bakeWidth);
    };
    ASSERT_TRUE(bench::choose(*window, 13123, 3));
    EXPECT_TRUE(bench::waitUntil([&] { return imageWidth() == 512; })) << imageWidth();
}

TEST_F(SettingsWindow, ViewsAndLooksComeFromTheConfiguration) {
    open();
    show(mainTabs, 13022);
    show(optionTabs, 13119);
    ASSERT_TRUE(bench::press(*window, 13170));
    answerFile(writeOcioConfig(home.path));
    ASSERT_TRUE(bench::press(*window, 13174));
    EXPECT_TRUE(bench::look(*window, 13179).shown); // the intermediate colour space
    show(mainTabs, 13033);
    show(imagerTabs, 13036);
    EXPECT_EQ(bench::look(*window, 13297).choices.size(), 2u);
    ASSERT_TRUE(bench::choose(*window, 13297, 1));
    EXPECT_TRUE(statusTexts().back().Contains("once OCIO is chosen")); // the viewer shows sRGB
    ASSERT_TRUE(bench::choose(*window, 13298, 2));
    EXPECT_EQ(liveSettings->ocioViewName, "Screen: Film");
    EXPECT_EQ(liveSettings->ocioLookName, "dark");
    liveSettings->readPrmsFrScn(false); // as the document has it
    liveSettings->fillDialog(settingsDlg.get());
    EXPECT_EQ(shown(13297).GetInt32(), 1);
    EXPECT_EQ(shown(13298).GetInt32(), 2);
}

TEST_F(SettingsWindow, TheUndoOfALookShowsInThePicture) {
    setenv("OCIO", writeOcioConfig(home.path).c_str(), true);
    startLive();
    open();
    show(mainTabs, 13033);
    show(imagerTabs, 13036);
    ASSERT_TRUE(bench::choose(*window, 13297, 1));
    liveSettings->colorSpace = Lumora::namedColorSpace::ocio; // as the viewer's list does it
    liveSettings->writeToDoc(allParts);
    const auto waitFor = [](Bool dark) {
        return bench::waitUntil([&] { return (colorInTheMiddle().x < 60) == dark; }, 15000);
    };
    ASSERT_TRUE(waitFor(false));
    ASSERT_TRUE(bench::choose(*window, 13298, 2));
    ASSERT_TRUE(waitFor(true));
    ASSERT_TRUE(document->DoUndo());
    EventAdd();
    EXPECT_TRUE(waitFor(false));
}

TEST_F(SettingsWindow, ButtonsDoWhatTheySay) {
    open();
    show(mainTabs, 13022);
    show(optionTabs, 13012);
    ASSERT_TRUE(bench::enter(*window, 13204, Vector(1, 0, 0)));
    ASSERT_TRUE(bench::press(*window, 13195)); // reset colours
    EXPECT_EQ(pluginPrefs->materialsColor, Vector(135 / 256.0, 64 / 256.0, 64 / 256.0));
    EXPECT_EQ(shown(13204).GetVector(), pluginPrefs->materialsColor);

    show(optionTabs, 13007);
    window->SetString(13230, home.path + "\n\n");
    ASSERT_TRUE(bench::press(*window, 13231)); // apply the include directories
    EXPECT_EQ(Lumora::ApiProjectManager::applicationPreferences()->getStringArray(Attribute::oslIncludeDirectories),
              std::vector<std::string>{home.path});

    show(optionTabs, 13002);
    ASSERT_TRUE(bench::press(*window, 10590)); // log of the materials
    EXPECT_EQ(logMask, 4);
}

TEST_F(SettingsWindow, ButtonsReachEngineAndFiles) {
    namespace fs = std::filesystem;
    send(privateMessage::startEngine);
    open();
    show(mainTabs, 13022);
    const auto press = [&](Int32 page, Int32 button) {
        show(optionTabs, page);
        ASSERT_TRUE(bench::press(*window, button));
        bench::settle();
    };
    Lumora::Testing::openedWindows();
    press(12000, 10644);
    press(13002, 13113);
    EXPECT_EQ(Lumora::Testing::openedWindows(),
              (std::vector<std::string>{"openDeviceSettings", "openLumoraLogWindow"}));

    const fs::path cache = Lumora::ApiInfo::texCacheFolder();
    fs::create_directories(cache / "images");
    press(13001, 13169); // dismissed
    EXPECT_TRUE(fs::exists(cache));
    answerYesNo(true);
    press(13001, 13169);
    EXPECT_FALSE(fs::exists(cache));

    answerFile(home.path + "/report.zip");
    press(13002, 10587);
    EXPECT_GT(fs::file_size(home.path + "/report.zip"), 100u);
    answerFile(home.path + "/none/report.zip");
    press(13002, 10587);
    EXPECT_TRUE(askedQuestions().back().text.Contains("could not be written"));

    const fs::path former = fs::path(home.path) / "former", later = fs::path(home.path) / "later";
    fs::create_directories(former);
    fs::create_directories(later);
    std::ofstream(former / "brick.material") << "red";
    for (const fs::path& folder : {former, later}) {
        answerFile(folder.string());
        answerYesNo(true);
        press(13007, 13157);
    }
    EXPECT_TRUE(fs::exists(later / "brick.material"));
    EXPECT_FALSE(fs::exists(former / "brick.material"));
    EXPECT_EQ(pluginPrefs->localDbPath, later.string());
}

TEST_F(SettingsWindow, NothingIsCutAtAWidthOf400) {
    open();
    for (const Int32 control : {13343, 13367, 13375}) ASSERT_TRUE(bench::press(*window, control));
    ASSERT_TRUE(bench::resizeWindow(*window, 400, 500));
    EXPECT_EQ(bench::look(*window, 13020).contentWidth, bench::look(*window, 13020).seenWidth);
    ASSERT_TRUE(bench::choose(*window, 13040, 13022)); // has the most tabs
    for (const Int32 page : {12000, 13116, 13119, 13001, 13007, 13002, 13010, 13011, 13012}) {
        ASSERT_TRUE(bench::choose(*window, optionTabs, page));
        EXPECT_EQ(bench::look(*window, 13020).contentWidth, bench::look(*window, 13020).seenWidth) << page;
    }
    ASSERT_TRUE(bench::resizeWindow(*window, 200, 500)); // narrower: it scrolls
    EXPECT_GT(bench::look(*window, 13020).contentWidth, bench::look(*window, 13020).seenWidth);
}

TEST_F(SettingsWindow, SwitchesOpenTheirGroups) {
    open();
    for (const auto& [control, dependent] :
         {std::pair(13343, 13344), std::pair(13367, 13368), std::pair(13375, 13376)}) {
        EXPECT_FALSE(bench::look(*window, dependent).shown) << dependent;
        ASSERT_TRUE(bench::press(*window, control));
        EXPECT_TRUE(bench::look(*window, dependent).shown) << dependent;
    }
}

TEST_F(SettingsWindow, OpensAtOnce) {
    send(privateMessage::startEngine);
    const auto used = [] { // by this thread: the machine may be busy
        timespec time{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return Float64(time.tv_sec) * 1e3 + Float64(time.tv_nsec) * 1e-6;
    };
    const Float64 start = used();
    open();
    constexpr Float64 kMost = 1000; // ms: ten times what it should take, for slow machines and sanitizers
    EXPECT_LT(used() - start, kMost);
}

TEST_F(SettingsWindow, TheChosenPresetStaysChosenWhenOthersGo) {
    constexpr Int32 kEdit = 10506, kFirst = 12800, kList = 1111, kRemove = 10511;
    PresetList list(3);
    for (const char* name : {"a", "b", "c"}) list[std::size_t(*name - 'a')].SetString(3000, name);
    ASSERT_TRUE(writePresets(list));
    open();
    ASSERT_TRUE(bench::chooseMenu(*window, kFirst + 1)); // b
    const auto remove = [&](Int32 row) {
        answerModal([row](GeDialog& dialog) {
            EXPECT_TRUE(bench::selectRow(dialog, kList, row));
            EXPECT_TRUE(bench::press(dialog, kRemove));
        });
        ASSERT_TRUE(bench::chooseMenu(*window, kEdit));
    };
    remove(0);
    EXPECT_EQ(bench::findMenuEntry(*window, kFirst).text, "b");
    EXPECT_TRUE(bench::findMenuEntry(*window, kFirst).checked);
    EXPECT_FALSE(bench::findMenuEntry(*window, kFirst + 1).checked);
    remove(0); // itself
    EXPECT_FALSE(bench::findMenuEntry(*window, kFirst).checked);
}

static std::vector<std::string> presetNames() {
    PresetList list;
    readPresets(list);
    std::vector<std::string> names;
    for (const BaseContainer& preset : list) names.push_back(preset.GetString(3000).ToUtf8());
    return names;
}

TEST_F(SettingsWindow, PresetsOfAnotherHostStay) {
    constexpr Int32 kReplace = 10507, kAdd = 10508, kAddButton = 10509;
    BaseContainer ours, theirs;
    ours.SetString(3000, "ours");
    theirs.SetString(3000, "theirs");
    ASSERT_TRUE(writePresets({ours}));
    open();
    EXPECT_FALSE(bench::findMenuEntry(*window, kReplace).enabled); // none is
    ASSERT_TRUE(writePresets({theirs, ours}));
    answerModal([&](GeDialog& dialog) {
        EXPECT_TRUE(bench::press(dialog, kAddButton));
        BaseContainer late;
        late.SetString(3000, "late");
        ASSERT_TRUE(writePresets({theirs, ours, late}));
    });
    ASSERT_TRUE(bench::chooseMenu(*window, kAdd));
    EXPECT_EQ(presetNames(), (std::vector<std::string>{"theirs", "ours", "New preset", "late"}));
}

TEST_F(SettingsWindow, DamagedPresetsAreKeptAside) {
    PresetList list(2);
    for (const std::size_t i : {0, 1}) list[i].SetString(3000, i ? "second" : "first");
    ASSERT_TRUE(writePresets(list));
    const std::filesystem::path file = home.path + "/prefs/presets.dat";
    std::filesystem::resize_file(file, std::filesystem::file_size(file) - 5);
    EXPECT_EQ(presetNames(), std::vector<std::string>{"first"});
    EXPECT_TRUE(std::filesystem::exists(file.string() + ".bad"));
    EXPECT_TRUE(consoleLines().back().Contains("damaged"));
    EXPECT_EQ(presetNames(), std::vector<std::string>{"first"});
}

TEST_F(SettingsWindow, WhatTheCameraHasOfItsOwnIsGrey) {
    enum : Int32 { note = 13041, response = 13267, vignetting = 13270, whitePoint = 13279, bloom = 13309 };
    startLive();
    liveSettings->getContainer()->SetInt32(3045, 0);
    open();
    show(mainTabs, 13033);
    for (const auto& [choice, text] : bench::look(*window, response).choices)
        EXPECT_EQ(choice == shown(response).GetInt32(), text == "sRGB"); // 0, as in old scenes, renders like it
    for (const Bool own : {true, false}) {
        cameraImagerOverride = own;
        bench::runFor(1000);
        EXPECT_EQ(bench::look(*window, note).shown, own);
        for (const Int32 id : {response, vignetting, whitePoint}) EXPECT_EQ(bench::look(*window, id).enabled, !own);
        EXPECT_TRUE(bench::look(*window, bloom).enabled);
    }
}

TEST_F(SettingsWindow, AViewLeavesTheImagerOfTheCamera) {
    using namespace nodes::cameraTagParam;
    setenv("OCIO", writeOcioConfig(home.path).c_str(), true);
    BaseTag* tag = camera->MakeTag(pluginId::LumoraCameraTag);
    tag->SetParameter(imagerOn, true);
    tag->SetParameter(exposure, 4.0);
    startLive();
    const ApiNode* imager = liveSettings->getRenderTarget()->inputNode(Pin::imager);
    ASSERT_EQ(imager->getPinFloat(Pin::exposure), 4.0F);
    open();
    show(mainTabs, 13033);
    show(imagerTabs, 13036);
    ASSERT_TRUE(bench::choose(*window, 13297, 1));
    EXPECT_EQ(liveSettings->ocioViewName, "Screen: Film");
    EXPECT_EQ(imager->getPinFloat(Pin::exposure), 4.0F);
}

TEST_F(SettingsWindow, EditsCanBeTakenBack) {
    constexpr Int32 kImager = 13033, kExposure = 13260;
    BaseContainer preset;
    preset.SetString(3000, "mine");
    preset.SetInt32(3003, 99);
    ASSERT_TRUE(writePresets({preset}));
    open();
    const Float32 before = liveSettings->Ci.exposure;
    liveSettings->writeToDoc(allParts);
    show(mainTabs, kImager);
    ASSERT_TRUE(bench::enter(*slider(kExposure), kNumber, 3.0));
    ASSERT_EQ(liveSettings->Ci.exposure, 3);
    ASSERT_TRUE(bench::chooseMenu(*window, 10502)); // reset: a step of its own
    bench::settle();
    ASSERT_NE(liveSettings->Ci.exposure, 3);
    ASSERT_TRUE(document->DoUndo());
    bench::settle();
    EXPECT_EQ(liveSettings->Ci.exposure, 3);
    ASSERT_TRUE(document->DoUndo());
    bench::settle();
    EXPECT_EQ(liveSettings->Ci.exposure, before);
    EXPECT_EQ(slider(kExposure)->GetData().GetFloat(), before);

    const std::string lut = home.path + "/a.cube";
    std::ofstream(lut) << "LUT_1D_SIZE 2\n0 0 0\n1 1 0.5\n";
    const struct {
        Int32 main, tabs, page;
        std::function<Bool()> edit;
    } edits[] = {
        {13023, kernelTabs, 13025, [&] { return bench::choose(*window, kernelTabs, 13032); }}, // another kernel
        {kImager, imagerTabs, 13034, [&] { return bench::type(*window, 13283, lut); }},
        {13022, optionTabs, 13010, [&] { return bench::enter(*window, 13130, Vector(0, 0, 1)); }}, // of an empty sky
        {13022, optionTabs, 13116, [&] { return bench::press(*window, 13126); }},      // of the whole module
        {13023, kernelTabs, 13028, [&] { return bench::chooseMenu(*window, 12800); }}, // a preset
        {13023, kernelTabs, 13028, [&] { return bench::chooseMenu(*window, 10502); }}, // reset
        {13023, kernelTabs, 13028, [&] { return bench::chooseMenu(*window, 10504); }}, // paste
    };
    ASSERT_TRUE(bench::chooseMenu(*window, 10503)); // copy
    bench::settle();
    const auto expectStored = [&](const BaseContainer& wanted) { // and the record has the same
        EXPECT_TRUE(*liveSettings->getContainer() == wanted);
        BaseContainer record = wanted;
        liveSettings->writePrmsBC(record, allParts);
        for (Int32 i = 0; i < record.GetCount(); ++i) {
            const Int32 id = record.GetIndexId(i);
            EXPECT_NEAR(record.GetFloat(id), wanted.GetFloat(id), 1e-6) << id;
        }
    };
    for (const auto& [main, tabs, page, edit] : edits) {
        SCOPED_TRACE(page);
        show(mainTabs, main);
        show(tabs, page);
        const BaseContainer stored = *liveSettings->getContainer();
        ASSERT_TRUE(edit());
        bench::settle();
        const BaseContainer edited = *liveSettings->getContainer();
        EXPECT_FALSE(edited == stored);
        ASSERT_TRUE(document->DoUndo());
        bench::settle();
        expectStored(stored);
        ASSERT_TRUE(document->DoRedo());
        bench::settle();
        expectStored(edited);
    }
}

TEST_F(SettingsWindow, ASendRightAfterAnUndoLeavesNoOldValuesInTheWindow) {
    constexpr Int32 kPathTracing = 13028, kPhotons = 13031;
    open();
    startLive();
    show(kernelTabs, kPathTracing);
    show(kernelTabs, kPhotons);
    ASSERT_TRUE(document->DoUndo());
    send(privateMessage::startRender); // served before the news of the undo
    EventAdd();
    bench::settle();
    EXPECT_EQ(shown(kernelTabs).GetInt32(), kPathTracing);
}

TEST_F(SettingsWindow, SlidersSayWhatTheyDo) {
    open();
    show(mainTabs, 13023);
    show(kernelTabs, 13028);
    constexpr Int32 kClamp = 13395;
    ASSERT_TRUE(bench::hover(*window, kClamp));
    const String shown = bench::pointerAnswer(*window).GetString(cursorAnswer::RESULT_BUBBLEHELP);
    EXPECT_EQ(shown.FindFirst("Limits the light that other surfaces send"), 0) << shown.ToUtf8();
}

TEST_F(SettingsWindow, OneDeviceIsForRealTime) {
    constexpr Int32 kRealTime = 12500;
    send(privateMessage::startEngine);
    Lumora::Testing::setDevices({{}, {}});
    open();
    show(mainTabs, 13022);
    show(optionTabs, 12000);
    for (const Int32 device : {1, 0}) {
        ASSERT_TRUE(bench::press(*window, kRealTime + device));
        bench::settle();
        EXPECT_EQ(Lumora::ApiRenderEngine::realTimeDeviceIndex(), device);
        EXPECT_FALSE(shown(kRealTime + 1 - device).GetBool());
    }
}

TEST_F(SettingsWindow, WhatAPresetLacksStays) {
    enum : Int32 { samples = 3003, gamma = 3044, bloom = 3100, firstPreset = 12800 };
    BaseContainer preset;
    preset.SetInt32(samples, 99);
    ASSERT_TRUE(writePresets({preset}));
    open();
    for (const auto& [section, key] : {std::pair("Ci", "gamma"), std::pair("Post", "bloompower")})
        liveSettings->setByName(section, key, false, 2);
    ASSERT_TRUE(bench::chooseMenu(*window, firstPreset));
    bench::settle();
    EXPECT_EQ(liveSettings->getContainer()->GetInt32(samples), 99);
    EXPECT_EQ(liveSettings->getContainer()->GetFloat(bloom), 2);
    EXPECT_EQ(liveSettings->getContainer()->GetFloat(gamma), 1); // no preset relies on an older one
}

TEST_F(SettingsWindow, PresetsOutliveAFailedWrite) {
    BaseContainer preset;
    preset.SetString(3000, "kept");
    ASSERT_TRUE(writePresets({preset}));
    const Filename unfinished = GeGetC4DPath(hostFolder::preferencesFolder) + "presets.dat.new";
    ASSERT_TRUE(GeFCreateDir(unfinished)); // in the way of the next one
    EXPECT_FALSE(writePresets({}));
    PresetList list;
    ASSERT_TRUE(readPresets(list));
    ASSERT_EQ(list.size(), 1u);
    EXPECT_EQ(list[0].GetString(3000), "kept");
}

// Settings, the viewer's lists, undo and redo in any order, in two documents: all of them say the same.
class RandomSettings : public SettingsWindow, public testing::WithParamInterface<Int32> {
protected:
    std::size_t pick(std::size_t count) { return random() % count; }
    void editSomething() {
        const PageOfGadgets& page = kPages[pick(std::size(kPages))];
        bench::choose(*window, mainTabs, page.main);
        if (page.tabs == imagerTabs) bench::choose(*window, page.tabs, page.page); // the other one chooses the kernel
        const Int32 id = page.first + Int32(pick(std::size_t(page.last - page.first + 1)));
        if (bench::look(*window, id).shown) change(id);
    }
    void doSomething() {
        static constexpr Int32 kKernelPages[] = {13025, 13027, 13028, 13031, 13032};
        constexpr Int32 kReset = 10502;
        const auto choose = [&](Int32 list, std::size_t count) {
            BaseContainer message;
            message.SetInt32(actionEntry::BFM_ACTION_VALUE, Int32(pick(count)));
            renderDlg->commandDispatch(list, message);
        };
        const std::function<void()> steps[] = {
            [&] { editSomething(); },
            [&] { editSomething(); },
            [] { GetActiveDocument()->DoUndo(); },
            [] { GetActiveDocument()->DoUndo(); },
            [] { GetActiveDocument()->DoRedo(); },
            [&] { choose(viewerCommand::kernel, 12); },
            [&] { choose(viewerCommand::display, 5); },
            [&] { choose(viewerCommand::lockResolution, 1); },
            [&] { bench::choose(*window, kernelTabs, kKernelPages[pick(std::size(kKernelPages))]); },
            [&] { bench::chooseMenu(*window, kReset); },
            [&] { SetActiveDocument(GetActiveDocument() == document ? other : document); },
        };
        steps[pick(std::size(steps))]();
        EventAdd();
    }
    static void expectAllTheSame() {
        BaseContainer record;
        liveSettings->writePrmsBC(record, allParts);
        if (const BaseContainer* stored = liveSettings->getContainer())
            for (Int32 i = 0; i < record.GetCount(); ++i) {
                const Int32 id = record.GetIndexId(i);
                if (stored->Has(id)) {
                    EXPECT_NEAR(record.GetFloat(id), stored->GetFloat(id), 1e-6) << id;
                }
            }
        if (!showsActiveDocument()) return;
        const std::string before = inEngine();
        liveSettings->applyKernelParams();
        liveSettings->ApplyCImager();
        liveSettings->applyPostProcessing();
        EXPECT_EQ(inEngine(), before);
    }

    BaseDocument* other = BaseDocument::Alloc();
    std::mt19937 random{UInt32(GetParam())};
};

TEST_P(RandomSettings, WindowDocumentAndEngineSayTheSame) {
    CallCommand(kWindowPlugin);
    startLive();
    Lumora::ApiRenderEngine::pauseRendering();
    open();
    InsertDocument(other);
    for (Int32 i = 0; i < 100 && !HasFailure(); ++i) {
        doSomething();
        if (pick(3) == 0) continue;
        bench::settle();
        expectAllTheSame();
        const Int32 pages[] = {13027, 13025, 13028, 13032, 13031}; // by kernel
        EXPECT_EQ(shown(kernelTabs).GetInt32(), pages[liveSettings->kernelType]);
    }
}
INSTANTIATE_TEST_SUITE_P(, RandomSettings, testing::Range(0, 3));
