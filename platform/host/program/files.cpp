/*
 * Implements the host's file functions with std::filesystem. Names pass through toPath before they
 * reach the disk, and the checks and changes use the error_code overloads, so that failure comes
 * back as false and not as an exception. SearchTexture finds the file behind a name, and
 * IsInSearchPath tells whether a file lies where that search looks beside the document.
 */
#include "c4d/files.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <vector>

#include "c4d/ids.h"
#include "c4d/system.h"
#include "platform/host/program/resources.h"
#include "platform/host/program/session.h"

namespace fs = std::filesystem;

namespace {

// Backslashes part folders too.
fs::path toPath(const Filename& name) {
    std::string path = name.GetString().ToUtf8();
    std::replace(path.begin(), path.end(), '\\', '/');
    return path;
}

} // namespace

Filename GeGetPluginPath() {
    return pluginFolders().empty() ? Filename(libraryFolder()) : pluginFolders().front();
}
Filename GetApplicationPath() {
    return Filename(libraryFolder());
}

Filename GeGetC4DPath(Int32 folder) {
    const Filename& home = sessionOptions().home;
    return folder == hostFolder::preferencesFolder ? home + Filename("prefs") : home;
}

Bool GeFExist(const Filename& path, Bool folder) {
    std::error_code error;
    return folder ? fs::is_directory(toPath(path), error) : fs::is_regular_file(toPath(path), error);
}

Bool GeFCreateDir(const Filename& path) {
    std::error_code error;
    // create_directory returns false for a folder that is already there, so the second test turns
    // that case into success. Missing parent folders make it fail, unlike GeFCreateDirRec.
    return fs::create_directory(toPath(path), error) || GeFExist(path, true);
}

Bool GeFCreateDirRec(const Filename& path) {
    std::error_code error;
    fs::create_directories(toPath(path), error);
    return GeFExist(path, true);
}

Bool GeFCopyFile(const Filename& from, const Filename& to, Int32) {
    std::error_code error;
    // With these options an existing target is an error: it is left alone and the result is false.
    return fs::copy_file(toPath(from), toPath(to), fs::copy_options::none, error);
}

Bool GeFDelete(const Filename& path) {
    std::error_code error;
    // Removes folders with all they contain. A missing path counts 0 and gives false. On an error
    // the count is the largest value of its type, which is above 0, so error has to be tested as
    // well.
    return !path.IsEmpty() && fs::remove_all(toPath(path), error) > 0 && !error;
}

Bool GetFileTime(const Filename& path, DateTime& modified) {
    std::error_code error;
    const auto time = fs::last_write_time(toPath(path), error);
    if (error) return false;
    // The file clock may count from another epoch than the system clock, so the time is converted
    // before its seconds are taken.
    const auto system = std::chrono::file_clock::to_sys(time);
    modified =
        DateTime::FromSeconds(std::chrono::duration_cast<std::chrono::seconds>(system.time_since_epoch()).count());
    return true;
}

Int64 GetFreeSpace(const String&) {
    return Int64(100) << 30;
} // the drives that callers name are not on this system

struct BrowseFiles::State {
    std::vector<fs::directory_entry> entries;
    // Stands before the first entry, so GetNext must be called once before GetFilename or IsDir
    // gives anything.
    Int64 index = -1;
};

BrowseFiles::BrowseFiles(const Filename& folder) : state(std::make_unique<State>()) {
    std::error_code error;
    for (const auto& entry : fs::directory_iterator(toPath(folder), error)) state->entries.push_back(entry);
    // Directories are listed in no fixed order; sorting gives the same sequence on each run. A
    // folder that cannot be opened leaves the list empty.
    std::sort(state->entries.begin(), state->entries.end());
}

BrowseFiles::~BrowseFiles() = default;

Bool BrowseFiles::GetNext() {
    return ++state->index < Int64(state->entries.size());
}

Filename BrowseFiles::GetFilename() const {
    const Bool inside = state->index >= 0 && state->index < Int64(state->entries.size());
    return inside ? Filename(state->entries[state->index].path().filename().string()) : Filename();
}

Bool BrowseFiles::IsDir() const {
    const Bool inside = state->index >= 0 && state->index < Int64(state->entries.size());
    std::error_code error;
    return inside && state->entries[state->index].is_directory(error);
}

Bool SearchTexture(const Filename& documentFolder, const Filename& name, const Filename& suggestedFolder,
                   Filename& found) {
    if (name.IsEmpty()) return false;
    if (toPath(name).is_absolute() && GeFExist(name)) {
        found = name;
        return true;
    }
    // In each folder the whole name is tried first, then the bare file name. For "maps/wood.png"
    // in "/scene" that is /scene/maps/wood.png, /scene/wood.png and then the same two under
    // /scene/tex. An absolute name whose file is missing can thus still be found by its file name.
    // When nothing fits, found keeps its value.
    for (const Filename& folder : {suggestedFolder, documentFolder, documentFolder + Filename("tex")}) {
        if (folder.IsEmpty()) continue;
        for (const Filename& tried : {folder + name, folder + Filename(name.GetFileString())}) {
            if (!GeFExist(tried)) continue;
            found = tried;
            return true;
        }
    }
    return false;
}

Bool IsInSearchPath(const Filename& file, const Filename& documentFolder) {
    if (documentFolder.IsEmpty()) return false;
    const fs::path folder = toPath(file).parent_path().lexically_normal();
    // Appending an empty part and taking the parent brings "/scene" and "/scene/" to the same
    // "/scene". The comparison works on the text alone and does not touch the disk.
    const fs::path document = (toPath(documentFolder) / "").lexically_normal().parent_path();
    return folder == document || folder == document / "tex";
}
