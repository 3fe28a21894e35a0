#include "settings/presets.h"

#include "core/log.h"

#include <filesystem>

static Filename presetFile(const Filename& folder) {
    return folder + "presets.dat";
}
static Filename userPresets() {
    return presetFile(GeGetC4DPath(hostFolder::preferencesFolder));
}

static Bool open(HyperFile& file, const Filename& path, FILEOPEN mode) {
    return file.Open(fileFlag::fileIdent, path, mode, fileFlag::FILEDIALOG_IGNOREOPEN);
}

Bool readPresets(PresetList& list) {
    list.clear();
    HyperFile file;
    if (!open(file, userPresets(), FILEOPEN_READ) && !open(file, presetFile(GeGetPluginPath()), FILEOPEN_READ))
        return false;
    for (BaseContainer preset; file.ReadContainer(preset);) list.push_back(preset);
    file.Close();
    return true;
}

// Beside the old file first: whatever happens on the way, one of them is whole.
Bool writePresets(const PresetList& list) {
    const Filename path = userPresets(), fresh = path.GetString() + ".new";
    HyperFile file;
    Bool written = open(file, fresh, FILEOPEN_WRITE);
    if (written) {
        for (const BaseContainer& preset : list) written &= file.WriteContainer(preset);
        written &= file.Close();
    }
    const auto toPath = [](const Filename& name) {
        const std::string text = name.GetString().ToUtf8();
        return std::filesystem::path(std::u8string(text.begin(), text.end()));
    };
    std::error_code error;
    if (written) std::filesystem::rename(toPath(fresh), toPath(path), error);
    if (written && !error) return true;
    logPrint("Can't Write Preset File: " + path.GetString());
    return false;
}
