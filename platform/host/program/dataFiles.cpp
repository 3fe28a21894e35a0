// Files that are written whole or not at all: what is being written lies beside the file until it is complete.
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>
#include <mutex>
#include <optional>

#include "c4d/container.h"
#include "c4d/files.h"
#include "platform/host/values/containerText.h"

namespace fs = std::filesystem;

namespace {

std::string pathText(const Filename& path) {
    return path.GetString().ToUtf8();
}

// Missing files and folders give nullopt, while an empty file gives an empty string.
std::optional<std::string> readWhole(const std::string& path) {
    std::error_code error;
    if (!fs::is_regular_file(path, error)) return std::nullopt;
    std::ifstream file(path, std::ios::binary);
    if (!file) return std::nullopt;
    return std::string(std::istreambuf_iterator<char>(file), {});
}

// Used as one open and then one finish. The bytes go to a ".part" file in the target's folder, and
// renaming it replaces the target in one step, so a reader meets either the old file or the new
// one.
class WholeFile {
public:
    Bool open(const std::string& target) {
        path = target;
        file.open(path + ".part", std::ios::binary | std::ios::trunc);
        return file.is_open();
    }
    Bool finish(const std::string& bytes) {
        file << bytes;
        // Closing flushes the buffer, so a full disk may show only now. The stream must be closed
        // before its state is tested.
        file.close();
        std::error_code error;
        if (file) fs::rename(path + ".part", path, error);
        // Both are tested because error is still clear when the stream failed and no rename was
        // tried. On failure the partial file is removed and the target stays as it was.
        if (!error && file) return true;
        fs::remove(path + ".part", error);
        return false;
    }

private:
    std::string path;
    std::ofstream file;
};

} // namespace

// ---- BaseFile

struct BaseFile::State {
    std::FILE* file = nullptr;
};

BaseFile::BaseFile() : state(std::make_unique<State>()) {}
BaseFile::~BaseFile() {
    Close();
}

Bool BaseFile::Open(const Filename& path, FILEOPEN mode) {
    Close();
    std::error_code error;
    // Folders are refused here because fopen can open one for reading on Linux.
    if (path.IsEmpty() || fs::is_directory(pathText(path), error)) return false;
    const char* modes = mode == FILEOPEN::READ ? "rb" : mode == FILEOPEN::WRITE ? "wb" : "ab";
    state->file = std::fopen(pathText(path).c_str(), modes);
    return state->file != nullptr;
}

void BaseFile::Close() {
    // The pointer is cleared as it is handed to fclose, so a second Close, such as the
    // destructor's, does nothing.
    if (state->file) std::fclose(std::exchange(state->file, nullptr));
}

Int64 BaseFile::GetLength() {
    if (!state->file) return 0;
    // The position is saved and restored, so asking for the length does not disturb reading.
    const long place = std::ftell(state->file);
    std::fseek(state->file, 0, SEEK_END);
    const long length = std::ftell(state->file);
    std::fseek(state->file, place, SEEK_SET);
    return length;
}

Int64 BaseFile::ReadBytes(void* data, Int64 length) {
    return state->file && length > 0 ? Int64(std::fread(data, 1, std::size_t(length), state->file)) : 0;
}

Bool BaseFile::WriteBytes(const void* data, Int64 length) {
    // Writing zero bytes to an open file succeeds; a partial write counts as failure.
    return state->file && length >= 0 && std::fwrite(data, 1, std::size_t(length), state->file) == std::size_t(length);
}

// ---- HyperFile: a head, then values, each as "<kind> <length>\n<bytes>\n"

struct HyperFile::State {
    // The whole content in either mode: collected here while writing, loaded at once by Open when
    // reading.
    std::string bytes;
    std::size_t place = 0;
    Bool reading = false;
    std::optional<WholeFile> target;

    // The newline ends the number, so a file of ident 12 does not pass for one of ident 1.
    static std::string head(Int32 ident) { return "values " + std::to_string(ident) + "\n"; }

    Bool write(char kind, const std::string& value) {
        if (!target) return false;
        // The string "abc" becomes "s 3\nabc\n". As the length is stated in bytes, a value may
        // itself contain newlines.
        bytes += std::string(1, kind) + " " + std::to_string(value.size()) + "\n" + value + "\n";
        return true;
    }

    std::nullopt_t stop() {
        reading = false;
        return std::nullopt;
    }

    // The next value when it is of this kind. What cannot be read ends the file, and Close() tells of it.
    std::optional<std::string> read(char kind) {
        // A clean end leaves reading set, so Close still reports success. Only damage or a value
        // of another kind goes through stop().
        if (reading && place == bytes.size()) return std::nullopt;
        if (!reading || place + 2 >= bytes.size() || bytes[place] != kind) return stop();
        char* end = nullptr;
        const unsigned long long length = std::strtoull(bytes.c_str() + place + 2, &end, 10);
        const std::size_t start = std::size_t(end - bytes.c_str()) + 1;
        // For "s 3\nabc\n", counted from its first byte, start is 4 of 8 bytes. The length 3 must
        // be below the remaining 4, which leaves room for the final newline, and place moves to 8.
        // Start is checked first so that the subtraction cannot wrap, and comparing this way keeps
        // a huge length from overflowing a sum.
        if (start > bytes.size() || length >= bytes.size() - start) return stop();
        place = start + length + 1;
        return bytes.substr(start, length);
    }
};

HyperFile::HyperFile() : state(std::make_unique<State>()) {}
// A file still being written gets its final name here too, but the result is lost; call Close to
// learn it.
HyperFile::~HyperFile() {
    Close();
}

Bool HyperFile::Open(Int32 ident, const Filename& path, FILEOPEN mode, Int32) {
    Close();
    const std::string head = State::head(ident);
    if (mode != FILEOPEN::READ) {
        WholeFile target;
        if (!target.open(pathText(path))) return false;
        state->target = std::move(target);
        state->bytes = head;
        return true;
    }
    const std::optional<std::string> bytes = readWhole(pathText(path));
    if (!bytes || bytes->rfind(head, 0) != 0) return false;
    state->bytes = *bytes;
    state->place = head.size();
    return state->reading = true;
}

Bool HyperFile::Close() {
    // When writing, true means that the file is in place. When reading, it means that nothing
    // unreadable was met. A file that was never opened gives false.
    const Bool complete = state->target ? state->target->finish(state->bytes) : state->reading;
    *state = State();
    return complete;
}

Bool HyperFile::WriteString(const String& value) {
    return state->write('s', value.ToUtf8());
}
Bool HyperFile::WriteInt32(Int32 value) {
    return state->write('i', std::to_string(value));
}

Bool HyperFile::WriteContainer(const BaseContainer& value) {
    std::string text;
    writeContainer(value, text);
    return state->write('c', text);
}

Bool HyperFile::ReadString(String& value) {
    const auto read = state->read('s');
    if (read) value = String(*read);
    return read.has_value();
}

Bool HyperFile::ReadInt32(Int32& value) {
    const auto read = state->read('i');
    if (read) value = String(*read).ToInt32();
    return read.has_value();
}

Bool HyperFile::ReadContainer(BaseContainer& value) {
    const auto read = state->read('c');
    BaseContainer container;
    if (!read) return false;
    // Text that is no container ends the file as any other damage does, and the caller's value
    // stays untouched.
    if (!readContainer(*read, container)) return state->reading = false;
    value = std::move(container);
    return true;
}

// ---- World plug-in data: a file for each id in the preferences folder

namespace {

std::mutex worldMutex;

Filename worldFile(Int32 id) {
    return GeGetC4DPath(hostFolder::preferencesFolder) + Filename("plugin " + String::IntToString(id) + ".data");
}

} // namespace

Bool GetWorldPluginData(Int32 id, BaseContainer& data) {
    std::lock_guard lock(worldMutex);
    HyperFile file;
    return file.Open(id, worldFile(id), FILEOPEN::READ, fileFlag::FILEDIALOG_IGNOREOPEN) && file.ReadContainer(data);
}

Bool SetWorldPluginData(Int32 id, const BaseContainer& data, Bool add) {
    BaseContainer stored;
    // Merging needs stored data that can be read; otherwise the new data is written alone.
    if (add && GetWorldPluginData(id, stored))
        stored.Merge(data);
    else
        stored = data;
    // Locked only now because GetWorldPluginData takes the same mutex, which one thread cannot
    // lock twice.
    std::lock_guard lock(worldMutex);
    HyperFile file;
    // Close is called here and not left to the destructor, because its result tells whether the
    // file was put in place.
    return file.Open(id, worldFile(id), FILEOPEN::WRITE, fileFlag::FILEDIALOG_IGNOREOPEN) &&
           file.WriteContainer(stored) && file.Close();
}
