#include "settings/presets.h"

#include "core/files/wholeFile.h"
#include "core/log.h"

static Filename presetFile(const Filename& folder) {
    return folder + "presets.dat";
}
static Filename userPresets() {
    return presetFile(GeGetC4DPath(hostFolder::preferencesFolder));
}

static Bool open(HyperFile& file, const Filename& path, FILEOPEN mode) {
    return file.Open(fileFlag::fileIdent, path, mode, fileFlag::FILEDIALOG_IGNOREOPEN);
}

// False: there are no others, or they cannot be read.
static Bool readFile(const Filename& path, PresetList& list) {
    HyperFile file;
    if (!open(file, path, FILEOPEN_READ)) return false;
    for (BaseContainer preset; file.ReadContainer(preset);) list.push_back(preset);
    return file.Close();
}

Bool readPresets(PresetList& list) {
    list.clear();
    if (GeFExist(userPresets())) {
        if (readFile(userPresets(), list)) return true;
        const Bool isKept = setAsideDamaged(userPresets());
        if (!list.empty()) return !isKept || writePresets(list); // those before the damage
    }
    return readFile(presetFile(GeGetPluginPath()), list);
}

Bool writePresets(const PresetList& list) {
    const Filename path = userPresets();
    HyperFile file;
    Bool written = open(file, getFreshFile(path), FILEOPEN_WRITE);
    if (written) {
        for (const BaseContainer& preset : list) written &= file.WriteContainer(preset);
        written &= file.Close();
    }
    if (written && replaceByFresh(path)) return true;
    logPrint("Can't Write Preset File: " + path.GetString());
    return false;
}
