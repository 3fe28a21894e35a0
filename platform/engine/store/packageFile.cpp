// The file form of packages: a header with the length and checksum of what follows, then attribute data, items, tracks,
// and the files that they name.

#include "osl/compiler.h"
#include "platform/regularFile.h"
#include "store/evaluate.h"
#include "store/package.h"
#include "store/values.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstring>
#include <limits>
#include <map>
#include <random>
#include <set>
#include <unordered_map>
#include <utility>

namespace Lumora {
namespace {

constexpr char kMagic[8] = {'L', 'u', 'm', 'o', 'r', 'a', '\x1a', '\1'}; // the last is the version of the form
constexpr std::size_t kMaxDepth = 1000; // of owners and inputs: readers of the scene go down them recursively

struct Header {
    char magic[8];
    std::uint64_t length, checksum;
};

// The same for the same bytes, however they are cut.
class Checksum {
public:
    void add(const void* data, std::size_t size) {
        const auto* bytes = static_cast<const char*>(data);
        if (size == 0) return;
        if (waiting > 0) {
            const std::size_t part = std::min(size, sizeof word - waiting);
            std::memcpy(reinterpret_cast<char*>(&word) + waiting, bytes, part);
            waiting += part;
            bytes += part;
            size -= part;
            if (waiting < sizeof word) return;
            mix();
        }
        for (; size >= sizeof word; size -= sizeof word, bytes += sizeof word) {
            std::memcpy(&word, bytes, sizeof word);
            mix();
        }
        std::memcpy(&word, bytes, size);
        waiting = size;
    }
    std::uint64_t value() {
        if (waiting > 0) mix();
        return sum;
    }

private:
    void mix() {
        sum = (sum ^ word) * 0x100000001b3;
        sum ^= sum >> 29;
        word = 0;
        waiting = 0;
    }
    std::uint64_t sum = 0xcbf29ce484222325, word = 0;
    std::size_t waiting = 0;
};

// ---- writing

class Writer {
public:
    explicit Writer(const std::string& path) : file(path, std::ios::binary) {
        file.write(reinterpret_cast<char*>(&header), sizeof header);
    }

    template <class T>
    void put(T value) {
        static_assert(std::is_trivially_copyable_v<T>);
        bytes(&value, sizeof value);
    }
    template <class T>
    void put(const std::vector<T>& values) {
        put(std::uint64_t(values.size()));
        bytes(values.data(), values.size() * sizeof(T));
    }
    void put(const std::string& text) {
        put(std::uint32_t(text.size()));
        bytes(text.data(), text.size());
    }
    bool finish() {
        std::memcpy(header.magic, kMagic, sizeof kMagic);
        header.checksum = checksum.value();
        file.seekp(0);
        file.write(reinterpret_cast<char*>(&header), sizeof header);
        file.close();
        return file.good();
    }

private:
    void bytes(const void* data, std::size_t size) {
        file.write(static_cast<const char*>(data), std::streamsize(size));
        checksum.add(data, size);
        header.length += size;
    }
    std::ofstream file;
    Header header{};
    Checksum checksum;
};

void write(Writer& out, const AttributeData& data) {
    out.put(std::uint8_t(data.values.index()));
    out.put(std::uint32_t(data.width));
    out.put(data.times);
    std::visit(
        [&]<class T>(const T& values) {
            if constexpr (std::is_same_v<T, std::vector<std::string>>) {
                out.put(std::uint64_t(values.size()));
                for (const std::string& text : values) out.put(text);
            } else if constexpr (!std::is_same_v<T, std::monostate>) {
                out.put(values);
            }
        },
        data.values);
}

// Images, scripts and volumes: the package shows the same on a machine that lacks them.
void writeFiles(Writer& out, const Package& package) {
    std::set<std::string> names;
    const auto add = [&](Attribute attribute, const AttributeRef& value) {
        if (attribute != Attribute::fileName || !value) return;
        if (const auto* files = std::get_if<std::vector<std::string>>(&value->values))
            names.insert(files->begin(), files->end());
    };
    for (const Package::Item& item : package.items)
        for (const auto& [attribute, value] : item.attributes) add(attribute, value);
    for (const Package::Track& track : package.tracks)
        for (const auto& key : track.keys) add(track.attribute, key.value);
    for (const std::string& name : names) {
        std::ifstream file = openRegular(name);
        if (!file) continue;
        std::vector<char> content(std::size_t(file.seekg(0, std::ios::end).tellg()));
        if (!file.seekg(0).read(content.data(), std::streamsize(content.size()))) continue;
        out.put(name);
        out.put(content);
    }
}

// ---- reading

// A damaged file makes this throw; readPackage answers for it.
struct Damaged {};

class Reader {
public:
    Reader(const char* data, std::size_t size) : data(data), left(size) {}

    template <class T>
    T get() {
        T value;
        std::memcpy(&value, take(1, sizeof value), sizeof value);
        return value;
    }
    // How many elements of at least that size follow.
    std::size_t count(std::size_t size) {
        const auto n = get<std::uint64_t>();
        if (n > left / size) throw Damaged();
        return std::size_t(n);
    }
    template <class T>
    std::vector<T> array() {
        const std::size_t n = count(sizeof(T));
        std::vector<T> values;
        values.reserve(n + 1);
        values.resize(n);
        if (n) std::memcpy(values.data(), take(n, sizeof(T)), n * sizeof(T));
        return values;
    }
    std::string text() {
        const auto size = get<std::uint32_t>();
        return {take(size, 1), size};
    }
    bool atEnd() const { return left == 0; }

private:
    const char* take(std::size_t n, std::size_t size) {
        if (n > left / size) throw Damaged();
        left -= n * size;
        return std::exchange(data, data + n * size);
    }
    const char* data;
    std::size_t left;
};

std::shared_ptr<AttributeData> readAttribute(Reader& in) {
    auto data = std::make_shared<AttributeData>();
    const auto kind = in.get<std::uint8_t>();
    data->width = in.get<std::uint32_t>();
    if (data->width < 1 || data->width > 4096) throw Damaged();
    data->times = in.array<float>();
    switch (kind) {
    case 0:
        break;
    case 1:
        data->values = in.array<std::int32_t>();
        break;
    case 2:
        data->values = in.array<float>();
        break;
    case 3: {
        std::vector<std::string> texts(in.count(sizeof(std::uint32_t)));
        for (std::string& text : texts) text = in.text();
        data->values = std::move(texts);
        break;
    }
    case 4:
        data->values = in.array<std::uint8_t>();
        break;
    default:
        throw Damaged();
    }
    return data;
}

bool suits(const AttributeData& data, Storage storage) {
    switch (storage) {
    case Storage::integers:
        return std::holds_alternative<std::vector<std::int32_t>>(data.values);
    case Storage::reals:
        return std::holds_alternative<std::vector<float>>(data.values);
    case Storage::texts:
        return std::holds_alternative<std::vector<std::string>>(data.values);
    case Storage::bytes:
        return std::holds_alternative<std::vector<std::uint8_t>>(data.values);
    default:
        return false;
    }
}

// A count must go with the inputs that the file holds.
void checkCount(const Package::Item& item, Attribute attribute, const AttributeData& value) {
    const NodeDescription* type = describe(item.type);
    if (!type || type->dynamic.count != attribute || attribute == Attribute::materialNames) return;
    const std::int64_t count = readInt(&value, 0, 0);
    if (count * std::int64_t(type->dynamic.each.size()) > std::int64_t(item.inputs.size())) throw Damaged();
}

// Owners are graphs, or nodes for what belongs to a pin, and end at the root.
void checkOwners(const Package& package) {
    for (const Package::Item& item : package.items) {
        std::size_t depth = 0;
        for (const Package::Item* i = &item; i->owner >= 0; i = &package.items[std::size_t(i->owner)]) {
            const bool graphAbove = package.items[std::size_t(i->owner)].type == NodeType::anyType;
            if (i->internal == graphAbove || ++depth > kMaxDepth) throw Damaged();
        }
        if (item.internal && (item.owner < 0 || item.type == NodeType::anyType)) throw Damaged();
    }
}

// Cuts the links that close a circle; refuses chains that are too long.
void checkLinks(Package& package) {
    enum : std::uint8_t { fresh, open, done };
    std::vector<std::uint8_t> state(package.items.size(), fresh);
    std::vector<std::pair<std::size_t, std::size_t>> path; // item and its next input
    for (std::size_t start = 0; start < package.items.size(); start++) {
        if (state[start] != fresh) continue;
        path.emplace_back(start, 0);
        state[start] = open;
        while (!path.empty()) {
            auto& [item, next] = path.back();
            auto& inputs = package.items[item].inputs;
            if (next == inputs.size()) {
                state[item] = done;
                path.pop_back();
                continue;
            }
            std::int32_t& input = inputs[next++];
            if (input < 0 || state[std::size_t(input)] == done) continue;
            if (state[std::size_t(input)] == open) {
                input = -1;
                continue;
            }
            state[std::size_t(input)] = open;
            path.emplace_back(std::size_t(input), 0);
            if (path.size() > kMaxDepth) throw Damaged();
        }
    }
}

// The inputs of a compiled shader follow from its text.
void compileAgain(Package::Item& item) {
    OslSource source;
    bool compiled = false;
    for (const auto& [attribute, value] : item.attributes) {
        if (attribute == Attribute::sourceText) source.text = readText(value.get());
        if (attribute == Attribute::fileName) source.path = readText(value.get());
        if (attribute == Attribute::compileResult) compiled = readInt(value.get(), 0, 0) == compileResult::compiled;
    }
    if (!compiled) return;
    if (source.text.empty() && !readSource(source)) return;
    if (const OslResult result = compileOsl(source); result.ok) item.script = result.script;
}

// Other renders, and scenes that were exported, may still need what was unpacked lately.
void removeOldFiles() {
    constexpr std::chrono::days kKept(30);
    const auto oldest = std::filesystem::file_time_type::clock::now() - kKept;
    std::error_code error;
    for (const auto& entry : std::filesystem::directory_iterator(unpackedFolder(), error))
        if (const auto used = std::filesystem::last_write_time(entry.path(), error); !error && used < oldest)
            std::filesystem::remove_all(entry.path(), error); // at once: others may take it into use again
}

// Where the content lies then.
std::string unpackFile(const std::string& name, const std::vector<char>& content) {
    const std::string bare = name.substr(name.find_last_of("/\\") + 1);
    if (bare.empty() || bare == "." || bare == ".." || unpackedFolder().empty()) return name;
    Checksum checksum;
    checksum.add(content.data(), content.size());
    std::error_code error;
    const std::filesystem::path folder = unpackedFolder() / std::to_string(checksum.value());
    std::filesystem::create_directories(folder, error);
    std::filesystem::last_write_time(folder, std::filesystem::file_time_type::clock::now(), error);
    const std::filesystem::path path = folder / bare;
    if (std::ifstream known = openRegular(path, content.size());
        known && std::equal(content.begin(), content.end(), std::istreambuf_iterator<char>(known), {}))
        return path.string();
    // Others may read the same package now.
    const std::filesystem::path partial = path.string() + "." + std::to_string(std::random_device()()) + ".part";
    std::ofstream file(partial, std::ios::binary);
    file.write(content.data(), std::streamsize(content.size()));
    file.close();
    if (file) std::filesystem::rename(partial, path, error);
    if (file && !error) return path.string();
    std::filesystem::remove(partial, error);
    return name;
}

// Files that are where they were stay in use.
void readFiles(Reader& in, const std::vector<std::shared_ptr<AttributeData>>& data) {
    std::map<std::string, std::vector<char>> files;
    while (!in.atEnd()) {
        std::string name = in.text();
        files[std::move(name)] = in.array<char>();
    }
    for (const auto& [name, content] : files) {
        std::error_code error;
        if (std::filesystem::exists(name, error)) continue;
        const std::string path = unpackFile(name, content);
        for (const auto& each : data)
            if (auto* texts = std::get_if<std::vector<std::string>>(&each->values))
                std::ranges::replace(*texts, name, path);
    }
    removeOldFiles();
}

Package read(Reader& in) {
    std::vector<std::shared_ptr<AttributeData>> data(in.count(13));
    for (auto& each : data) each = readAttribute(in);
    const auto dataAt = [&](std::uint32_t i) -> AttributeRef { return i < data.size() ? data[i] : throw Damaged(); };

    Package package;
    package.items.resize(in.count(30));
    const auto itemAt = [&](std::int32_t i) {
        return i >= -1 && i < std::int32_t(package.items.size()) ? i : throw Damaged();
    };
    for (Package::Item& item : package.items) {
        item.type = NodeType(in.get<std::int32_t>());
        if (item.type != NodeType::anyType && !describe(item.type)) throw Damaged();
        item.owner = itemAt(in.get<std::int32_t>());
        item.internal = in.get<std::uint8_t>() != 0;
        item.place = in.get<std::uint32_t>();
        item.name = in.text();
        item.pluginText = in.text();
        item.inputs = in.array<std::int32_t>();
        for (const std::int32_t input : item.inputs)
            if (input != Package::Item::kOnDemand) itemAt(input);
        for (std::uint32_t n = in.get<std::uint32_t>(); n > 0; n--) {
            const auto attribute = Attribute(in.get<std::int32_t>());
            const AttributeRef value = dataAt(in.get<std::uint32_t>());
            if (!suits(*value, storageOf(attribute, item.type))) continue;
            checkCount(item, attribute, *value);
            item.attributes.emplace_back(attribute, value);
        }
    }
    package.tracks.resize(in.count(20));
    for (Package::Track& track : package.tracks) {
        track.item = itemAt(in.get<std::int32_t>());
        if (track.item < 0) throw Damaged();
        track.attribute = Attribute(in.get<std::int32_t>());
        track.input = in.get<std::uint32_t>();
        track.keys.resize(in.count(12));
        float last = std::numeric_limits<float>::lowest();
        for (auto& key : track.keys) {
            key.time = in.get<float>();
            if (!(key.time >= last)) throw Damaged();
            last = key.time;
            const auto value = in.get<std::uint32_t>();
            key.link = in.get<std::int32_t>();
            if (key.link != Package::Item::kOnDemand) itemAt(key.link);
            if (track.attribute == Attribute::none) continue;
            key.value = dataAt(value);
            const Package::Item& item = package.items[std::size_t(track.item)];
            if (!suits(*key.value, storageOf(track.attribute, item.type))) throw Damaged();
            checkCount(item, track.attribute, *key.value);
        }
    }
    checkOwners(package);
    checkLinks(package);
    readFiles(in, data);
    return package;
}

} // namespace

std::filesystem::path unpackedFolder() {
    std::error_code error;
    const std::filesystem::path passing = std::filesystem::temp_directory_path(error);
    return passing.empty() ? passing : passing / "lumora-packages";
}

bool writePackage(const char* path, const Package& package, bool withFiles) {
    if (!path || !*path) return false;
    // The old file stays until the new one is whole.
    const std::string partial = std::string(path) + ".part";
    Writer out(partial);

    std::unordered_map<const AttributeData*, std::uint32_t> indexes;
    std::vector<const AttributeData*> data;
    const auto add = [&](const AttributeRef& ref) {
        if (ref && indexes.emplace(ref.get(), std::uint32_t(data.size())).second) data.push_back(ref.get());
    };
    for (const Package::Item& item : package.items)
        for (const auto& attribute : item.attributes) add(attribute.second);
    for (const Package::Track& track : package.tracks)
        for (const auto& key : track.keys) add(key.value);
    out.put(std::uint64_t(data.size()));
    for (const AttributeData* d : data) write(out, *d);

    out.put(std::uint64_t(package.items.size()));
    for (const Package::Item& item : package.items) {
        out.put(std::int32_t(item.type));
        out.put(item.owner);
        out.put(std::uint8_t(item.internal));
        out.put(item.place);
        out.put(item.name);
        out.put(item.pluginText);
        out.put(item.inputs);
        out.put(std::uint32_t(item.attributes.size()));
        for (const auto& [attribute, value] : item.attributes) {
            out.put(std::int32_t(attribute));
            out.put(indexes.at(value.get()));
        }
    }
    out.put(std::uint64_t(package.tracks.size()));
    for (const Package::Track& track : package.tracks) {
        out.put(track.item);
        out.put(std::int32_t(track.attribute));
        out.put(track.input);
        out.put(std::uint64_t(track.keys.size()));
        for (const auto& key : track.keys) {
            out.put(key.time);
            out.put(key.value ? indexes.at(key.value.get()) : std::uint32_t(0));
            out.put(key.link);
        }
    }
    if (withFiles) writeFiles(out, package);
    std::error_code error;
    if (out.finish())
        std::filesystem::rename(partial, path, error);
    else
        error = std::make_error_code(std::errc::io_error);
    if (!error) return true;
    std::filesystem::remove(partial, error);
    return false;
}

std::optional<Package> parsePackage(std::string_view payload) {
    try {
        Reader in(payload.data(), payload.size());
        Package package = read(in);
        for (Package::Item& item : package.items)
            if (storageOf(Attribute::sourceText, item.type) != Storage::none) compileAgain(item);
        return package;
    } catch (const Damaged&) {
        return {};
    } catch (const std::bad_alloc&) {
        return {};
    }
}

std::optional<Package> readPackage(const char* path) {
    if (!path) return {};
    std::ifstream file = openRegular(path);
    Header header{};
    if (!file.read(reinterpret_cast<char*>(&header), sizeof header)) return {};
    const std::uint64_t size = std::filesystem::file_size(path);
    if (std::memcmp(header.magic, kMagic, sizeof kMagic) != 0 || header.length != size - sizeof header) return {};
    std::string payload(std::size_t(header.length), '\0');
    if (!file.read(payload.data(), std::streamsize(payload.size()))) return {};
    Checksum checksum;
    checksum.add(payload.data(), payload.size());
    return checksum.value() == header.checksum ? parsePackage(payload) : std::nullopt;
}

} // namespace Lumora
