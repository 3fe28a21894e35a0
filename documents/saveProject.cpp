// The scene in a folder of its own, with all files that it uses: it looks the same wherever the folder goes.
#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/engine/engineContent.h"
#include "core/files/imageSequence.h"
#include "core/files/nodeFiles.h"
#include "core/files/texturePath.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/numberText.h"
#include "core/objects/document.h"
#include "settings/lutFile.h"

#include <algorithm>
#include <map>
#include <set>

namespace {

void fail(const String& text) {
    reportFailure(text);
    MessageDialog(text);
}

struct UsedFile {
    Filename name; // as the scene has it
    String path;   // where it lies
};

// After "Save as" into another folder images still show: from where they were found before.
String findImage(const BaseDocument& document, const AssetData::Asset& asset) {
    const Int32 type = asset.owner ? asset.owner->GetType() : 0;
    if (type != pluginId::ImageTexture && type != pluginId::InstanceColor) return {};
    const String shown = getImageTexturePath(&document, asset.owner);
    if (shown.IsEmpty() || !isBitmapSequence(asset.owner)) return shown;
    return (Filename(shown).GetDirectory() + asset.file.GetFileString()).GetString();
}

// What cannot be found or read goes to `missing`.
std::vector<UsedFile> findFiles(BaseDocument& document, std::set<std::string>& missing) {
    AssetData assets;
    MultiMessage(&document, nodeMessage::collectAssets, &assets);
    if (const auto* settings = document.GetDataInstance()->GetContainerInstance(documentParam::renderSettings))
        collectLuts(*settings, kDocumentLut, assets);

    std::set<std::string> seen;
    std::vector<UsedFile> files;
    for (const AssetData::Asset& asset : assets.GetAssets()) {
        const std::string name = asset.file.GetString().ToUtf8();
        if (!seen.insert(name).second) continue;
        String path = resolveTexturePath(&document, asset.file, {}, true);
        if (!GeFExist(path)) path = findImage(document, asset);
        logPrint("FULLNAME " + asset.file.GetString() + " correctedNAME:" + path);
        if (GeFExist(path) && BaseFile().Open(path))
            files.push_back({asset.file, path});
        else
            missing.insert(name);
    }
    return files;
}

void renameFile(BaseDocument& document, const Filename& from, const Filename& to) {
    RenameAssetData request{from, to};
    request.noUndo = true;
    MultiMessage(&document, nodeMessage::renameAsset, &request);
    if (auto* settings = document.GetDataInstance()->GetContainerInstance(documentParam::renderSettings))
        renameLut(*settings, kDocumentLut, &document, request);
}

// The folder for the files of one scene. It may hold some already, of an earlier save or of other scenes.
class FileFolder {
public:
    explicit FileFolder(const Filename& folder) : folder(folder) {}

    // Files with one name from different folders get different ones. Those of a sequence are copied together: they
    // change the beginning of their names alike. False: one cannot be copied.
    Bool take(const std::vector<UsedFile>& sequence) {
        constexpr Int32 kLetters = 26; // no digits, which might count as those of the sequence
        String start;
        for (Int32 next = 1; !std::ranges::all_of(sequence, [&](const UsedFile& file) { return fits(file, start); });
             ++next)
            start = String(next / kLetters + 1, U'a' + next % kLetters) + "_";
        for (const UsedFile& file : sequence) {
            const Filename copy = placeOf(file, start);
            if (!GeFExist(copy)) {
                const Bool copied = GeFCopyFile(file.path, copy, 0);
                logPrint((copied ? "File copied " : "Failed to copy ") + file.path + " to " + copy.GetString());
                if (!copied) return false;
            }
            copies.push_back({file.name, copy.GetString()});
            names[copy.GetString().ToLower().ToUtf8()] = copy;
        }
        return true;
    }

    std::vector<UsedFile> copies; // the former name, and where the file lies now

private:
    Filename folder;
    std::map<std::string, Filename> names; // of the copies: not all systems tell small letters from capitals

    Filename placeOf(const UsedFile& file, const String& start) const {
        return folder + Filename(start + Filename(file.path).GetFileString());
    }
    Bool fits(const UsedFile& file, const String& start) const {
        const Filename copy = placeOf(file, start);
        const auto taken = names.find(copy.GetString().ToLower().ToUtf8());
        if (taken != names.end() && taken->second != copy) return false;
        // A file beside the scene is found before those here.
        const Filename beside = folder.GetDirectory() + copy.GetFileString();
        return std::ranges::all_of(std::array{copy, beside}, [&](const Filename& present) {
            return !GeFExist(present) || haveSameContent(present, file.path);
        });
    }
};

// The frames of a sequence and the tiles of a texture lie together, and differ in their numbers alone.
std::string getSequence(const UsedFile& file) {
    std::string path = file.path.ToUtf8();
    const std::size_t name = path.find_last_of("/\\") + 1;
    path.erase(std::remove_if(path.begin() + std::ptrdiff_t(name), path.end(),
                              [](char letter) { return letter >= '0' && letter <= '9'; }),
               path.end());
    return path;
}

// False: not all could be copied.
Bool bringFiles(BaseDocument& document, const Filename& folder, std::set<std::string>& missing) {
    std::map<std::string, std::vector<UsedFile>> sequences;
    std::size_t count = 0, done = 0;
    for (const UsedFile& file : findFiles(document, missing)) sequences[getSequence(file)].push_back(file), ++count;

    FileFolder target(folder);
    for (const auto& [name, files] : sequences) {
        if (!target.take(files)) return false;
        done += files.size();
        StatusSetBar(Int32(100 * done / count));
    }
    // First by whole paths, which no two files share; a bare name is found beside the scene wherever that goes.
    for (const auto& [name, copy] : target.copies) renameFile(document, name, copy);
    for (const auto& [name, copy] : target.copies) renameFile(document, copy, Filename(copy).GetFileString());
    return true;
}

String listFiles(const std::set<std::string>& names) {
    constexpr std::size_t kMost = 20;
    String text;
    std::size_t count = 0;
    for (const std::string& name : names)
        if (count++ < kMost) text += "\n" + String(name);
    return names.size() > kMost ? text + "\n... and " + numberText(Int32(names.size() - kMost)) + " more" : text;
}

// Nothing of the open document changes.
Bool saveCopy(BaseDocument& document, const Filename& folder, const Filename& scene, std::set<std::string>& missing) {
    const Filename textures = folder + "tex";
    if (!GeFExist(textures, true)) {
        if (!GeFCreateDirRec(textures)) {
            fail("The folder " + textures.GetString() + " cannot be made.");
            return false;
        }
        logPrint("create path");
    }
    const AutoFree<BaseDocument> copy = copyDocument(&document);
    const Bool hasFiles = copy && bringFiles(*copy, textures, missing);
    StatusClear();
    if (!hasFiles) {
        fail("The files of the scene could not be copied to " + textures.GetString());
        return false;
    }
    copy->SetDocumentPath(folder);
    copy->SetDocumentName(scene.GetFileString());
    if (SaveDocument(copy.get(), scene)) return true;
    fail("The scene could not be saved to " + scene.GetString());
    return false;
}

} // namespace

void saveProject() {
    BaseDocument* document = GetActiveDocument();
    Filename folder;
    if (!document || !FileSelect(FILESELECTTYPE::ANYTHING, FILESELECT::SAVE, "Save project", folder, {})) return;
    logPrint("PATH=" + folder.GetString());
    if (folder.CheckSuffix("c4d")) folder.ClearSuffix();
    const Filename scene = folder + Filename(folder.GetFileString() + ".c4d");
    // The user chose a folder, and did not see what lies in it.
    if (GeFExist(scene) && document->GetFilePath() != scene &&
        !QuestionDialog("Another scene is saved as " + scene.GetString() + ". Replace it?"))
        return;
    const Int32 state = liveController->renderState;
    const Bool isLive = getRenderedDocument() == document && (state == stateRendering || state == stateFinished);
    std::set<std::string> missing;
    if (!saveCopy(*document, folder, scene, missing)) return;
    String error;
    if (!LoadFile(scene, &error)) {
        logPrint("not loaded " + scene.GetString());
        return fail("The project was saved, but cannot be opened: " + error);
    }
    CloseDocument(document);
    constexpr Int32 kKeepSize = 1;
    if (isLive) SpecialEventAdd(privateMessage::startRender, !renderDlg, kKeepSize); // it goes on with the saved scene
    if (!missing.empty()) MessageDialog("The project was saved, but these files were not found:" + listFiles(missing));
}
