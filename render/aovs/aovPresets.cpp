// Files of the user's: the presets of the AOV manager, and the AOV list of a video post.
#include "catalogues/nodes/ids.h"
#include "core/log.h"
#include "core/lumoraLive.h"
#include "core/nodes/undo.h"
#include "render/aovs/aovList.h"

#include <algorithm>

static Bool openUserFile(HyperFile& file, const char* name, FILEOPEN mode) {
    const Filename path = GeGetC4DPath(hostFolder::preferencesFolder) + name;
    if (!file.Open(fileFlag::fileIdent, path, mode, fileFlag::FILEDIALOG_IGNOREOPEN)) {
        if (mode == FILEOPEN_WRITE) logPrint("Can't Write Preset File: " + path.GetString());
        return false;
    }
    if (mode == FILEOPEN_READ) logPrint("Reading Aov preset file:" + path.GetString());
    return true;
}

// ---- Presets

constexpr const char* kPresetFile = "rndaovpr.dat";

// A damaged file leaves the presets as they are.
Bool lumoraLive::readAovPresets() {
    HyperFile file;
    BaseContainer stored;
    if (!openUserFile(file, kPresetFile, FILEOPEN_READ) || !file.ReadContainer(stored)) return false;
    aovPresetContainer = stored;
    return true;
}

Bool lumoraLive::writeAovPresets() {
    HyperFile file;
    const Bool written =
        openUserFile(file, kPresetFile, FILEOPEN_WRITE) && file.WriteContainer(aovPresetContainer) && file.Close();
    if (!written) logPrint("The AOV presets cannot be written");
    return written;
}

AovInfo lumoraLive::findAovInfo(Lumora::NodeType type) const {
    const auto found = std::ranges::find(aovTable, type, &AovInfo::aovType);
    return found == aovTable.end() ? AovInfo() : *found;
}

// ---- The list of a video post: a count, then a title and the values of each AOV

constexpr const char *kListFile = "renderAovPresets.dat", *kCountTitle = "Cnt:", *kAovTitle = "RenderAOV";

Bool saveRenderAovs(const BaseVideoPost* videoPost) {
    HyperFile file;
    const Int32 count = getAovCount(videoPost);
    Bool written =
        openUserFile(file, kListFile, FILEOPEN_WRITE) && file.WriteString(kCountTitle) && file.WriteInt32(count);
    for (Int32 i = 0; written && i < count; ++i) {
        BaseContainer values; // none of an empty place
        if (const BaseList2D* aov = getAov(videoPost, i)) {
            AovInfo info;
            info.fromContainer(aov->GetName(), *aov->GetDataInstance());
            info.toContainer(values);
        }
        written = file.WriteString(kAovTitle) && file.WriteContainer(values);
    }
    written = written && file.Close();
    logPrint(written ? "The AOV list is saved" : "The AOV list cannot be saved");
    return written;
}

Bool loadRenderAovs(BaseVideoPost* videoPost) {
    HyperFile file;
    String title;
    Int32 count = 0;
    if (!openUserFile(file, kListFile, FILEOPEN_READ) || !file.ReadString(title) || title != kCountTitle ||
        !file.ReadInt32(count))
        return false;
    std::vector<AovInfo> infos;
    for (Int32 i = 0; i < count; ++i) {
        BaseContainer values;
        if (!file.ReadString(title) || !file.ReadContainer(values)) return false;
        if (values.GetCount() > 0)
            infos.emplace_back().fromContainer(values.GetString(nodes::renderAovParam::name), values);
    }
    {
        const UndoStep step(videoPost->GetDocument());
        clearRenderAovs(videoPost);
        for (const AovInfo& info : infos) addRenderAovFromInfo(videoPost, info);
    }
    noteAovChange(videoPost);
    return true;
}
