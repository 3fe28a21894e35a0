// Files of the user's: the presets of the AOV manager, and the AOV list of a video post.
#include "catalogues/nodes/ids.h"
#include "core/files/wholeFile.h"
#include "core/log.h"
#include "core/nodes/container.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "gui/popupMenu.h"
#include "render/aovs/aov.h"
#include "render/aovs/aovList.h"
#include "render/aovs/aovTable.h"

#include <algorithm>
#include <utility>

// Opens a file of the preferences folder by its bare name. Failure is told by the result, and a
// failed write also goes to the log.
static Bool openUserFile(HyperFile& file, const Filename& name, FILEOPEN mode) {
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

// A missing file returns early and is not treated as damaged; only a file that exists but cannot
// be opened or read is handed to setAsideDamaged.
Bool readAovPresets() {
    const Filename path = GeGetC4DPath(hostFolder::preferencesFolder) + kPresetFile;
    if (!GeFExist(path)) return false;
    HyperFile file;
    BaseContainer stored;
    if (!openUserFile(file, kPresetFile, FILEOPEN_READ) || !file.ReadContainer(stored)) {
        setAsideDamaged(path);
        return false;
    }
    // The presets in memory are dropped only after the whole container was read, so a failed read
    // leaves them as they were.
    aovTables->presets.clear();
    // Entries that hold no container are passed over, and the rest keep their order.
    for (Int32 i = 0; i < stored.GetCount(); ++i)
        if (const BaseContainer* preset = stored.GetIndexData(i)->GetContainer())
            aovTables->presets.emplace_back().fromContainer(*preset);
    return true;
}

Bool writeAovPresets() {
    BaseContainer stored;
    // The current count serves as the next id, so the presets are stored under 0, 1, 2 and so on,
    // in the order of the table.
    for (const AovPreset& preset : aovTables->presets) stored.SetContainer(stored.GetCount(), preset.toContainer());
    const Filename path = GeGetC4DPath(hostFolder::preferencesFolder) + kPresetFile;
    HyperFile file;
    // The chain stops at the first failure: replaceByFresh is reached only when the fresh file was
    // opened, written and closed without error. Closing has to come first, since it can still fail
    // and the file must be complete before it takes the other's place.
    const Bool written = openUserFile(file, getFreshFile(kPresetFile), FILEOPEN_WRITE) && file.WriteContainer(stored) &&
                         file.Close() && replaceByFresh(path);
    if (!written) logPrint("The AOV presets cannot be written");
    return written;
}

// Gives a copy. A type that is not in the table yields a default AovInfo instead of an error, so
// callers can read its name without a check.
AovInfo findAovInfo(Lumora::NodeType type) {
    const auto found = std::ranges::find(aovTables->infos, type, &AovInfo::aovType);
    return found == aovTables->infos.end() ? AovInfo() : *found;
}

// ---- The last lists that were saved, the newest first: each a count, then a title and the parameters of each AOV

namespace {

constexpr const char *kListFile = "renderAovPresets.dat", *kCountTitle = "Cnt:", *kAovTitle = "RenderAOV";
constexpr std::size_t kMostLists = 3;
using AovList = std::vector<BaseContainer>; // empty ones for empty places

// An empty place stays in the list as an empty container, so that the count written to the file
// matches the number of entries; loadRenderAovs skips these again.
AovList readAovs(const BaseVideoPost* videoPost) {
    AovList list(std::size_t(getAovCount(videoPost)));
    for (std::size_t i = 0; i < list.size(); ++i) {
        const BaseList2D* aov = getAov(videoPost, Int32(i));
        if (!aov) continue;
        list[i] = *aov->GetDataInstance();
        clearContainerLinks(&list[i]); // to shaders of this scene
        // The name is fetched from the node and put among the parameters, where makeAov looks for
        // it.
        list[i].SetString(nodes::renderAovParam::name, aov->GetName());
        logPrint("TR:" + aov->GetName());
    }
    return list;
}

// Rebuilds one AOV from its stored parameters. The type must be known first because addRenderAov
// creates the node by it; the other values are then copied over what the new node starts with.
void makeAov(BaseVideoPost* videoPost, const BaseContainer& values) {
    BaseShader* aov = addRenderAov(videoPost, Lumora::NodeType(values.GetInt32(nodes::renderAovParam::type)));
    if (!aov) return;
    aov->SetName(values.GetString(nodes::renderAovParam::name));
    // Links are left out: they were cleared when the list was saved, so copying one would
    // overwrite the new node's own entry with an empty link.
    for (Int32 i = 0; i < values.GetCount(); ++i)
        if (!values.GetIndexData(i)->GetBaseLink())
            aov->GetDataInstance()->SetData(values.GetIndexId(i), *values.GetIndexData(i));
}

// Reads one list in the order writeList produces. On failure, `list` may already hold some AOVs,
// so callers must use it only when the result is true. The end of the file shows itself as a
// failed read of the title.
Bool readList(HyperFile& file, AovList& list) {
    String title;
    Int32 count = 0;
    if (!file.ReadString(title) || title != kCountTitle || !file.ReadInt32(count)) return false;
    for (Int32 i = 0; i < count; ++i)
        if (!file.ReadString(title) || !file.ReadContainer(list.emplace_back())) return false;
    return true;
}

// The count is written before the entries because readList relies on it to know where a list ends
// and the next one starts.
Bool writeList(HyperFile& file, const AovList& list) {
    Bool written = file.WriteString(kCountTitle) && file.WriteInt32(Int32(list.size()));
    for (const BaseContainer& aov : list) written = written && file.WriteString(kAovTitle) && file.WriteContainer(aov);
    return written;
}

// Whole ones.
std::vector<AovList> readLists() {
    HyperFile file;
    std::vector<AovList> lists;
    // The exchange in the loop hands over a finished list and leaves an empty one for the next
    // round. If the second list in the file is cut short, only the first is returned and the
    // partial one is dropped.
    AovList list;
    if (!openUserFile(file, kListFile, FILEOPEN_READ)) return lists;
    while (lists.size() < kMostLists && readList(file, list)) lists.push_back(std::exchange(list, {}));
    return lists;
}

} // namespace

Bool saveRenderAovs(const BaseVideoPost* videoPost) {
    logPrint("save preset");
    // The stored lists must be read before writing, since the file is always written anew as a
    // whole.
    std::vector<AovList> lists = readLists();
    lists.insert(lists.begin(), readAovs(videoPost));
    // With three lists stored, the new one becomes the first and the oldest, now fourth, falls
    // off. With one stored, both stay.
    lists.resize(std::min(lists.size(), kMostLists));
    const Filename path = GeGetC4DPath(hostFolder::preferencesFolder) + kListFile;
    HyperFile file;
    Bool written = openUserFile(file, getFreshFile(kListFile), FILEOPEN_WRITE);
    // After a failure `written` stays false, so the remaining lists are not written and the file
    // is not replaced.
    for (const AovList& list : lists) written = written && writeList(file, list);
    written = written && file.Close() && replaceByFresh(path);
    if (written)
        logPrint("The AOV list is saved");
    else
        reportFailure("The AOV list cannot be saved to " + path.GetString());
    return written;
}

Bool loadRenderAovs(BaseVideoPost* videoPost) {
    constexpr Int32 kFirstEntry = 1001;
    const std::vector<AovList> lists = readLists();
    BaseContainer menu;
    // "Preset1" is the newest list. Entry 1002 is "Preset2" and leads back to index 1.
    for (Int32 i = 0; i < Int32(lists.size()); ++i) menu.SetString(kFirstEntry + i, "Preset" + numberText(i + 1));
    if (lists.empty()) StatusSetText("No AOV list is saved");
    const Int32 chosen = lists.empty() ? 0 : showMenuAtMouse(menu);
    // Covers both a dismissed menu and the case without lists, where the choice is 0. The AOVs of
    // the video post are untouched up to here.
    if (chosen < kFirstEntry) return false;
    const AovList& list = lists[std::size_t(chosen - kFirstEntry)];
    logPrint("CNT:" + numberText(list.size()));
    {
        // Clearing and adding share one undo step, so a single undo brings the former AOVs back.
        // The block ends that step before the change is announced.
        const UndoStep step(videoPost->GetDocument());
        clearRenderAovs(videoPost);
        for (const BaseContainer& values : list)
            if (values.GetCount() > 0) makeAov(videoPost, values);
    }
    noteAovChange(videoPost);
    return true;
}
