/*
 * Keeps the application options between sessions. The option table drives defaults, reading and
 * writing of the plain options, while texture paths and two sub-containers are handled by hand
 * under ids of their own. Reading and writing must therefore change together. Each write goes to
 * two places, and a read takes the first that answers.
 */
#include "core/pluginPrefs.h"

#include "core/log.h"
#include "core/options.h"

Kept<PluginPrefs> pluginPrefs;

// Entries that are no plain options.
enum : Int32 { firstTexturePath = 100, searchOptionsEntry = 130, ocioOptionsEntry = 131 };

PluginPrefs::PluginPrefs() {
    // The table covers the plain options only, so the two containers get their defaults one by one
    // below.
    setting::reset(optionRows(), *this);
    nodeSearchOptions.SetBool(2, true); // sorted suggestions
    nodeSearchOptions.SetBool(3, true); // with OSL scripts
    ocioOptions.SetString(ocioConfigFile, "");
    ocioOptions.SetInt32(ocioIntermediate, 0);
    ocioOptions.SetInt32(ocioStored3, 0);
    ocioOptions.SetInt32(ocioAutomatic, 1);
}

static Filename preferenceFile() {
    return GeGetC4DPath(hostFolder::preferencesFolder) + "lmr.dat";
}

// The host's store; when that is lost or damaged, the module's own file, which holds the same.
static Bool readStored(BaseContainer& data) {
    if (GetWorldPluginData(worldData::pluginPreferences, data)) return true;
    HyperFile file;
    // Existence is tested first, so a missing file simply counts as nothing stored.
    return GeFExist(preferenceFile()) &&
           file.Open(fileFlag::fileIdent, preferenceFile(), FILEOPEN_READ, fileFlag::FILEDIALOG_IGNOREOPEN) &&
           file.ReadContainer(data);
}

Bool readPluginPrefs(PluginPrefs& prefs) {
    BaseContainer data;
    if (!readStored(data)) return false;
    setting::read(optionRows(), prefs, data);
    // With 15 paths the ids run from 100 to 114; more of them must stay below 130, where the
    // containers begin.
    for (Int32 i = 0; i < PluginPrefs::kTexturePathCount; ++i)
        prefs.texturePaths[i] = data.GetString(firstTexturePath + i);
    prefs.nodeSearchOptions = data.GetContainer(searchOptionsEntry);
    prefs.ocioOptions = data.GetContainer(ocioOptionsEntry);

    constexpr Int32 kBrighterIcons = 2, kSamples = 32, kRefreshMs = 50;
    // These two start afresh whatever was stored.
    prefs.compareView = false;
    prefs.previewMode = 0;
    // Only 0 is replaced here, whereas the numbers below also reject negative values.
    if (prefs.iconStyle == 0) prefs.iconStyle = kBrighterIcons;
    if (prefs.previewSamples <= 0) prefs.previewSamples = kSamples;
    if (prefs.glSamples <= 0) prefs.glSamples = kSamples;
    if (prefs.liveRefreshMs <= 0) prefs.liveRefreshMs = kRefreshMs; // without a timer the viewer shows nothing
    return true;
}

static Bool writePreferenceFile(const BaseContainer& data) {
    const Filename path = preferenceFile();
    HyperFile file;
    if (file.Open(fileFlag::fileIdent, path, FILEOPEN_WRITE, fileFlag::FILEDIALOG_IGNOREOPEN)) {
        const Bool written = file.WriteContainer(data);
        // Close comes first in the test so that the file is closed even after a failed write.
        if (file.Close() && written) return true;
    }
    logPrint("Can't write preference file: " + path.GetString());
    return false;
}

Bool writePluginPrefs(PluginPrefs& prefs) {
    BaseContainer data;
    setting::write(optionRows(), prefs, data);
    data.SetContainer(searchOptionsEntry, prefs.nodeSearchOptions);
    data.SetContainer(ocioOptionsEntry, prefs.ocioOptions);
    for (Int32 i = 0; i < PluginPrefs::kTexturePathCount; ++i)
        data.SetString(firstTexturePath + i, prefs.texturePaths[i]);

    // The host's store is what the next start reads, so it follows even when the file cannot be written.
    const Bool inFile = writePreferenceFile(data);
    // The host's store must stay on the left: with inFile first, a written file would skip the
    // store.
    if (SetWorldPluginData(worldData::pluginPreferences, data) || inFile) return true;
    warn(nullptr, "Options are lost at the end: " + preferenceFile().GetDirectory().GetString() + " can't be written");
    return false;
}

static Bool applicationPreference(Lumora::Attribute attribute) {
    const Lumora::ApiItem* preferences = Lumora::ApiProjectManager::applicationPreferences();
    // Without preferences from the engine, the switch counts as off.
    return preferences && preferences->getBool(attribute);
}

Bool getAppPreference352() {
    return applicationPreference(Lumora::Attribute::useRtxAcceleration);
}
Bool getAppPreference433() {
    return applicationPreference(Lumora::Attribute::compositeAovOutputsOnGpu);
}
