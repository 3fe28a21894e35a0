// Documents to and from files.
#include "platform/host/documents/sceneFile.h"

#include "c4d/messages.h"
#include "c4d/render.h"
#include "platform/host/documents/documentData.h"
#include "platform/host/nodes/nodeAccess.h"
#include "platform/host/nodes/nodeTree.h"
#include "platform/regularFile.h"

#include <filesystem>
#include <fstream>

namespace {

std::filesystem::path systemPath(const Filename& file) {
    return std::filesystem::path(file.GetString().ToUtf8());
}

Bool readWhole(const Filename& file, std::string& text) {
    std::ifstream stream = openRegular(systemPath(file));
    if (!stream.seekg(0, std::ios::end)) return false;
    const auto size = stream.tellg();
    text.resize(std::size_t(size));
    stream.seekg(0);
    return Bool(stream.read(text.data(), size));
}

// Labels that stay the same as long as names do: a file then changes only where the scene did.
class Labels {
public:
    explicit Labels(BaseDocument& document) {
        forEachNode(&document, [&](BaseList2D* node) {
            NodeAccess::forEachLink(*node, [&](const BaseLink& link) {
                const BaseList2D* target = link.GetLink(&document);
                if (target && !NodeAccess::inCache(target)) names_[target];
            });
        });
        names_[&document] = "document";
        used_["document"] = 1;
        forEachNode(&document, [&](BaseList2D* node) {
            if (const auto found = names_.find(node); found != names_.end() && found->second.empty())
                found->second = Unique(*node);
        });
    }
    const SceneWriter::Labels& Get() const { return names_; }

private:
    SceneWriter::Labels names_;
    std::unordered_map<std::string, Int32> used_;

    std::string Unique(const BaseList2D& node) {
        std::string name;
        for (const char c : node.GetName().ToUtf8())
            if (std::isalnum(UInt8(c)))
                name += char(std::tolower(UInt8(c)));
            else if (!name.empty() && name.back() != '-')
                name += '-';
        if (name.empty()) name = "node";
        for (;;) {
            const Int32 number = ++used_[name];
            if (number == 1) return name;
            if (const std::string numbered = name + "." + std::to_string(number); used_[numbered]++ == 0)
                return numbered;
        }
    }
};

} // namespace

BaseDocument* LoadDocument(const Filename& file, String* error) {
    std::string text, fault;
    AutoFree<BaseDocument> document(BaseDocument::Alloc());
    if (!readWhole(file, text))
        fault = "cannot be read";
    else if (document) {
        try {
            SceneReader(text).Document(*document);
        } catch (const SceneError& damage) {
            fault = damage.what();
        }
    }
    if (!fault.empty()) {
        if (error) *error = file.GetString() + ": " + fault;
        return nullptr;
    }
    document->SetDocumentName(file.GetFileString());
    document->SetDocumentPath(file.GetDirectory());
    return document.release();
}

Bool LoadFile(const Filename& file, String* error) {
    BaseDocument* document = LoadDocument(file, error);
    if (!document) return false;
    SetActiveDocument(document);
    document->ExecutePasses(nullptr, true, true, true, buildFlag::livePasses);
    EventAdd();
    return true;
}

Bool SaveDocument(BaseDocument* document, const Filename& file, Int32 format, Int32) {
    if (!document || format != sceneFile::sceneFormat) return false;
    const Labels labels(*document);
    std::string text = "scene 1 complete";
    SceneWriter writer(text, &labels.Get());
    writer.Content(*document);
    text += '\n';

    // A file that was there stays whole until the new one is.
    const std::filesystem::path path = systemPath(file), part = path.string() + ".part";
    std::error_code failed;
    std::ofstream stream(part, std::ios::binary);
    stream.write(text.data(), std::streamsize(text.size()));
    stream.close();
    if (stream) std::filesystem::rename(part, path, failed);
    if (stream && !failed) return true;
    std::filesystem::remove(part, failed);
    return false;
}
