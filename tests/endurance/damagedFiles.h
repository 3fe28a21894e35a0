// A kind of file that is read: whatever became of one on its way, it is refused or read as far as it makes sense, and
// the program goes on, soon and without taking all memory.
#pragma once

#include "tests/endurance/damage.h"
#include "tests/support/engine.h"

#include <fstream>
#include <sstream>

struct FileKind {
    const char* file; // below the test's home folder
    void (*write)(const std::string& path);
    void (*read)(const std::string& path);
    // Packs what was damaged, so that it gets past the first check. None: the file is damaged as it lies there.
    std::string (*pack)(const std::string& content) = nullptr;
    int count = 100; // of damaged files; fewer where reading one starts a program
};
inline void PrintTo(const FileKind& kind, std::ostream* out) {
    *out << kind.file;
}

class DamagedFiles : public EngineTest, public testing::WithParamInterface<FileKind> {
public:
    static std::string nameOf(const testing::TestParamInfo<FileKind>& kind) {
        std::string name = kind.param.file;
        std::erase_if(name, [](char c) { return !std::isalnum(static_cast<unsigned char>(c)); });
        return name;
    }
};

inline void writeBytes(const std::string& path, const std::string& bytes) {
    std::ofstream(path, std::ios::binary) << bytes;
}

inline std::string readBytes(const std::string& path) {
    std::ostringstream bytes;
    bytes << std::ifstream(path, std::ios::binary).rdbuf();
    return bytes.str();
}

// The same content under a name that nobody has read before, for readers that remember what they have read.
class FreshCopy {
public:
    explicit FreshCopy(const std::string& path) {
        static int count = 0;
        const std::filesystem::path old(path);
        name = "copy" + std::to_string(++count);
        this->path = old.parent_path() / (name + old.extension().string());
        std::filesystem::copy_file(old, this->path);
    }
    ~FreshCopy() { std::filesystem::remove(path); }
    FreshCopy(const FreshCopy&) = delete;

    std::string name; // without the suffix
    std::filesystem::path path;
};

// The engine's side of a node that reads this file.
inline Lumora::ApiNode* makeFileNode(Lumora::NodeType type, const std::string& path) {
    Lumora::ApiNode* node = Lumora::ApiNode::create(type, Lumora::ApiProjectManager::rootNodeGraph(), true);
    node->set(Lumora::Attribute::fileName, path, true);
    return node;
}
