// The presets of the AOV manager, kept in a file of the user's.
#include "core/log.h"
#include "core/lumoraLive.h"
#include "render/aovs/aov.h"

#include <algorithm>

static Bool openPresets(HyperFile& file, FILEOPEN mode) {
    const Filename path = GeGetC4DPath(hostFolder::preferencesFolder) + "rndaovpr.dat";
    if (!file.Open(fileFlag::fileIdent, path, mode, fileFlag::FILEDIALOG_IGNOREOPEN)) return false;
    if (mode == FILEOPEN_READ) logPrint("Reading Aov preset file:" + path.GetString());
    return true;
}

// A damaged file leaves the presets as they are.
Bool lumoraLive::readAovPresets() {
    HyperFile file;
    BaseContainer stored;
    if (!openPresets(file, FILEOPEN_READ) || !file.ReadContainer(stored)) return false;
    aovPresetContainer = stored;
    return true;
}

Bool lumoraLive::writeAovPresets() {
    HyperFile file;
    const Bool written = openPresets(file, FILEOPEN_WRITE) && file.WriteContainer(aovPresetContainer) && file.Close();
    if (!written) logPrint("The AOV presets cannot be written");
    return written;
}

AovInfo lumoraLive::findAovInfo(Lumora::NodeType type) const {
    const auto found = std::ranges::find(aovTable, type, &AovInfo::aovType);
    return found == aovTable.end() ? AovInfo() : *found;
}
