/*
 * Builds the four metadata entries by which compositing programs match the ids in a matte's pixels
 * with names. describeMatte gathers the ids that cover something, then goes through the names and
 * hashes from listNames and keeps those whose id was seen. The result is JSON text under a key
 * made from the layer's name.
 */
#include "files/mattes.h"

#include "lumora/manage.h"
#include "render/film/film.h"
#include "render/nameHash.h"
#include "render/sampling.h"
#include "render/shading/material.h"

#include <bit>
#include <cstdio>
#include <map>
#include <unordered_map>
#include <unordered_set>

namespace Lumora {
namespace {

std::string toHex(std::uint32_t id) {
    char text[9];
    std::snprintf(text, sizeof text, "%08x", id);
    return text;
}

std::string quoted(const std::string& text) {
    std::string result = "\"";
    for (const char c : text) {
        if (c == '"' || c == '\\') result += '\\';
        // Control characters turn into spaces. The cast keeps UTF-8 bytes above 127 from being
        // negative and so counting as control characters.
        result += static_cast<unsigned char>(c) < ' ' ? ' ' : c;
    }
    return result + '"';
}

// Everything in the project that may have given an id its name.
std::map<std::string, std::uint32_t> listNames() {
    constexpr int kNumbers = 1000; // of layers and instances
    std::map<std::string, std::uint32_t> names;
    const auto add = [&](const std::string& name) { return names.try_emplace(name, Render::hashName(name)).second; };
    ApiNodeArray nodes;
    if (const ApiNodeGraph* project = ApiProjectManager::rootNodeGraph())
        project->findNodes(NodeType::anyType, nodes, true);
    std::unordered_map<std::string, std::uint32_t> twins;
    for (const ApiNode* node : nodes) {
        const std::string name = node->name();
        if (!add(name)) {
            // The second node called Cube is listed as Cube #2, its hash mixed with 1; the third
            // as Cube #3, mixed with 2.
            const std::uint32_t before = ++twins[name];
            names.try_emplace(name + " #" + std::to_string(before + 1),
                              Render::mixBits(Render::hashName(name), before));
        }
        if (node->type() == NodeType::mesh)
            for (const std::string& slot : node->getStringArray(Attribute::materialNames)) add(slot);
    }
    for (int i = 0; i < kNumbers; i++) add(std::to_string(i));
    return names;
}

} // namespace

std::vector<std::pair<std::string, std::string>> describeMatte(const std::string& layer,
                                                               const std::vector<float>& pixels) {
    std::unordered_set<std::uint32_t> seen;
    // An id is stored as the bits of a float, so the bits are compared, not the value, which may
    // be NaN. Pairs without coverage don't count.
    for (std::size_t i = 0; i + 1 < pixels.size(); i += 2)
        if (pixels[i + 1] > 0) seen.insert(std::bit_cast<std::uint32_t>(pixels[i]));
    std::string manifest;
    for (const auto& [name, hash] : listNames())
        if (const std::uint32_t id = Render::matteNumber(hash); seen.contains(id))
            manifest += (manifest.empty() ? "" : ",") + quoted(name) + ":\"" + toHex(id) + '"';
    // A hash of 1a2b3c4d gives the key cryptomatte/1a2b3c4/.
    const std::string key = "cryptomatte/" + toHex(Render::hashName(layer)).substr(0, 7) + "/";
    return {{key + "name", layer},
            {key + "hash", "MurmurHash3_32"},
            {key + "conversion", "uint32_to_float32"},
            {key + "manifest", "{" + manifest + "}"}};
}

} // namespace Lumora
