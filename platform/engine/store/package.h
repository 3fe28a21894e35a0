// Items taken out of the store as plain data: for copies within it, and for files.
#pragma once

#include "store/store.h"

#include <filesystem>
#include <optional>

namespace Lumora {

struct Package {
    struct Item {
        const ApiItem* source = nullptr; // identity while a package is being made
        NodeType type{};                 // anyType: a graph
        std::int32_t owner = -1;         // the graph, or the node whose pin it belongs to; -1: the graph around it all
        bool internal = false;
        std::uint32_t place = 0; // order among the owner's items
        std::string name, pluginText;
        static constexpr std::int32_t kEmpty = -1, kOnDemand = -2; // a value node that nobody has asked for
        std::vector<std::int32_t> inputs;                          // the item on each input, or one of these
        std::vector<std::pair<Attribute, AttributeRef>> attributes;
        std::shared_ptr<const OslScript> script;
        std::vector<std::pair<Attribute, AttributeRef>> loaded;
    };
    struct Track {
        std::int32_t item = 0;
        Attribute attribute{}; // none: what hangs on the input
        std::uint32_t input = 0;
        struct Key {
            float time = 0;
            AttributeRef value;
            std::int32_t link = -1;
        };
        std::vector<Key> keys;
    };

    std::vector<Item> items;
    std::vector<Track> tracks;
};

// The items with everything on their inputs, each once. Those of `around` keep their order.
Package pack(const std::vector<Record*>& roots, const GraphRecord* around);
// Makes the items in a graph and gives them back in the package's order.
std::vector<Record*> unpack(Store& store, const Package& package, GraphRecord& into);

// The scene of steps that follow each other: what changes between them becomes tracks.
class PackageSteps {
public:
    void add(Package step, float time);
    Package take() { return std::move(package); }

private:
    float startTime = 0, lastTime = 0;
    Package package;
};

// Of the files that packages brought and this machine lacks. Each content has a folder of its own below. Empty
// on a machine without a folder for passing files: then none are unpacked.
std::filesystem::path unpackedFolder();
// Files that its nodes name go along where asked for.
bool writePackage(const char* path, const Package& package, bool withFiles);
// Empty for anything but a whole, sound package.
std::optional<Package> readPackage(const char* path);
std::optional<Package> parsePackage(std::string_view payload); // a file without its header

} // namespace Lumora
