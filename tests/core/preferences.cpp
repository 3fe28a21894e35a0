// What the user has chosen outlives the host.
#include "core/pluginPrefs.h"

#include "settings/presets.h"
#include "tests/support/host.h"

namespace {

BaseContainer stored() {
    BaseContainer data;
    GetWorldPluginData(worldData::pluginPreferences, data);
    return data;
}

// What the next start reads when the host's store holds this.
struct ReadBack : PluginPrefs {
    explicit ReadBack(const BaseContainer& data) {
        SetWorldPluginData(worldData::pluginPreferences, data);
        EXPECT_TRUE(readPluginPrefs(*this));
    }
};

GeData another(const GeData& value) {
    switch (value.GetType()) {
    case dataType::typeInt32:
        return value.GetInt32() + 1;
    case dataType::typeFloat:
        return value.GetFloat() + 0.5;
    case dataType::typeVector:
        return value.GetVector() + Vector(0.125);
    case dataType::typeString:
        return value.GetString() + "x";
    default:
        return value;
    }
}

} // namespace

using PreferencesTest = HostTest;

TEST_F(PreferencesTest, EveryOptionIsReadAsItWasWritten) {
    PluginPrefs first;
    ASSERT_TRUE(writePluginPrefs(first));
    BaseContainer changed = stored();
    // clang-format off
    const std::vector<Int32> switches = {16, 142, 17, 41, 18, 19, 23, 55, 54, 28, 34, 35, 36, 39, 37, 38, 42, 82, 87, 89, 91,
        93, 95, 137, 45, 46, 123, 122, 51, 132, 80, 58, 84, 94, 139, 59, 60, 61};
    const std::vector<Int32> others = {13, 14, 31, 15, 30, 22, 20, 27, 40, 96, 125, 133, 25, 57, 26, 126, 136, 29, 32, 97, 99,
        85, 43, 134, 135, 44, 90, 81, 47, 49, 83, 140, 50, 52, 53, 86, 92, 138, 62, 63, 64, 65, 66, 67, 68, 69, 70, 120,
        121, 98, 71, 72, 73, 74, 75, 76, 128, 77, 78, 79, 124, 127, 129, 141, 100, 101, 102, 103, 104, 105, 106, 107,
        108, 109, 110, 111, 112, 113, 114};
    // clang-format on
    EXPECT_EQ(std::size_t(changed.GetCount()), switches.size() + others.size() + 2); // and two containers
    for (const Int32 id : switches) changed.SetBool(id, !changed.GetBool(id));
    for (const Int32 id : others) changed.SetData(id, another(changed.GetData(id)));
    changed.GetContainerInstance(130)->SetString(9, "kept");
    changed.GetContainerInstance(131)->SetString(1, "config.ocio");

    ReadBack second(changed);
    ASSERT_TRUE(writePluginPrefs(second));
    changed.SetBool(132, false); // these two never come back
    changed.SetInt32(86, 0);
    for (Int32 i = 0; i < changed.GetCount(); ++i) {
        const Int32 id = changed.GetIndexId(i);
        EXPECT_EQ(stored().GetData(id), changed.GetData(id)) << id;
    }

    HyperFile file;
    BaseContainer inFile;
    ASSERT_TRUE(file.Open(fileFlag::fileIdent, GeGetC4DPath(hostFolder::preferencesFolder) + "lmr.dat", FILEOPEN_READ,
                          fileFlag::FILEDIALOG_IGNOREOPEN));
    EXPECT_TRUE(file.ReadContainer(inFile));
    EXPECT_EQ(inFile, stored());
}

TEST_F(PreferencesTest, FirstStartAndOldStoresHaveTheirOwnDefaults) {
    PluginPrefs first;
    EXPECT_FALSE(readPluginPrefs(first));
    EXPECT_EQ(std::vector({first.previewSamples, first.glSamples, first.sliderType, first.perfTimerMs}),
              std::vector({64, 32, 2, 100}));
    EXPECT_EQ(first.defaultEnvColor, Vector(0.6));
    EXPECT_EQ(first.toolbarButtons, -1);

    const ReadBack old{BaseContainer()};
    EXPECT_EQ(std::vector({old.previewSamples, old.glSamples, old.sliderType, old.perfTimerMs}),
              std::vector({128, 32, 1, 50}));
    EXPECT_EQ(old.defaultEnvColor, Vector(0.7));
    EXPECT_EQ(old.toolbarButtons, 1048575);
    EXPECT_EQ(old.buttonSize, 110); // kept
    EXPECT_EQ(old.nodeSearchOptions.GetCount(), 0);
}

TEST_F(PreferencesTest, UselessValuesAreCorrected) {
    const struct {
        Int32 id, stored;
        Int32 PluginPrefs::*field;
        Int32 read;
    } cases[] = {
        {14, 0, &PluginPrefs::previewSamples, 32}, {14, -5, &PluginPrefs::previewSamples, 32},
        {13, 0, &PluginPrefs::glSamples, 32},      {136, 0, &PluginPrefs::iconStyle, 2},
        {136, 1, &PluginPrefs::iconStyle, 1},
    };
    for (const auto& [id, value, field, read] : cases) {
        BaseContainer data;
        data.SetInt32(id, value);
        EXPECT_EQ(ReadBack(data).*field, read) << id << " " << value;
    }
}

TEST_F(PreferencesTest, WhatTheHostHasLostComesFromTheModulesFile) {
    BaseContainer data;
    data.SetInt32(27, 77);
    data.SetInt32(25, 0); // a timer that never comes
    HyperFile file;
    ASSERT_TRUE(file.Open(fileFlag::fileIdent, GeGetC4DPath(hostFolder::preferencesFolder) + "lmr.dat", FILEOPEN_WRITE,
                          fileFlag::FILEDIALOG_IGNOREOPEN));
    ASSERT_TRUE(file.WriteContainer(data) && file.Close());
    PluginPrefs prefs;
    EXPECT_TRUE(readPluginPrefs(prefs));
    EXPECT_EQ(prefs.backupSeconds, 77);
    EXPECT_EQ(prefs.liveRefreshMs, 50);
}

TEST_F(PreferencesTest, OptionsSurviveAFileThatCannotBeWritten) {
    std::filesystem::create_directories((GeGetC4DPath(hostFolder::preferencesFolder) + "lmr.dat").GetString().ToUtf8());
    PluginPrefs prefs;
    prefs.backupSeconds = 77;
    EXPECT_TRUE(writePluginPrefs(prefs));
    EXPECT_EQ(stored().GetInt32(27), 77);
    EXPECT_TRUE(consoleLines().back().Contains("lmr.dat"));

    // The host's store fails too: whoever set the option is told.
    const Filename store = GeGetC4DPath(hostFolder::preferencesFolder) +
                           Filename("plugin " + String::IntToString(worldData::pluginPreferences) + ".data");
    std::filesystem::remove(store.GetString().ToUtf8());
    std::filesystem::create_directories(store.GetString().ToUtf8());
    EXPECT_FALSE(writePluginPrefs(prefs));
    EXPECT_TRUE(consoleLines().back().Contains("Options are lost"));
}

// ---- Presets

using PresetsTest = HostTest;

static BaseContainer preset(const char* name) {
    BaseContainer data;
    data.SetString(3000, name);
    return data;
}

TEST_F(PresetsTest, ListIsStoredAndReplaced) {
    PresetList list = {preset("left over")};
    EXPECT_FALSE(readPresets(list)); // no file yet
    EXPECT_TRUE(list.empty());

    const PresetList written = {preset("Fast"), preset("Final"), BaseContainer()};
    EXPECT_TRUE(writePresets(written));
    EXPECT_TRUE(readPresets(list));
    EXPECT_EQ(list, written);

    EXPECT_TRUE(writePresets({}));
    EXPECT_TRUE(readPresets(list));
    EXPECT_TRUE(list.empty());
}

TEST_F(PresetsTest, DamageCostsWhatComesAfterItAndAFullDiskIsReported) {
    ASSERT_TRUE(writePresets({preset("Fast"), preset("Final")}));
    const std::string path = (GeGetC4DPath(hostFolder::preferencesFolder) + "presets.dat").GetString().ToUtf8();
    std::filesystem::resize_file(path, std::filesystem::file_size(path) - 3);
    PresetList list;
    EXPECT_TRUE(readPresets(list));
    EXPECT_EQ(list, PresetList{preset("Fast")});

    std::filesystem::remove(path);
    std::filesystem::create_directory(path);
    EXPECT_FALSE(writePresets(list));
    EXPECT_TRUE(consoleLines().back().StartsWith("Can't Write Preset File: "));
}
