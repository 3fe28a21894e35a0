#include "materials/matRecord.h"

#include "catalogues/pluginIds.h"
#include "core/engine/engineGraph.h"
#include "core/log.h"
#include "core/numberText.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstring>

using Lumora::ApiItem, Lumora::ApiNode, Lumora::NodeType;

// ---- The key of a material, one of the eight words that the module keeps in it

namespace {

using Words = std::array<Int64, 8>;
constexpr std::size_t kLinkIDWord = 1;

std::atomic<Int32> nextLinkID = 1;

Words readWords(const BaseList2D* node) {
    Words words{};
    const Char* block = nullptr;
    Int64 length = 0;
    if (node && node->FindUniqueID(pluginId::uniqueIdApplication, block, length)) {
        const auto whole = std::size_t(std::clamp<Int64>(length, 0, sizeof(Words))) / sizeof(Int64) * sizeof(Int64);
        std::memcpy(words.data(), block, whole);
    }
    return words;
}

} // namespace

Int64 getLinkID(const BaseList2D* material) {
    return readWords(material)[kLinkIDWord];
}

void setLinkID(BaseList2D* material, Int64 key) {
    if (!material) return;
    Words words = readWords(material);
    words[kLinkIDWord] = key;
    material->AddUniqueID(pluginId::uniqueIdApplication, words.data(), sizeof words);
}

void restartLinkIDs() {
    nextLinkID = 1;
}

// ---- Records

void MatRecord::init(BaseMaterial* material, ApiNode* apiMat, NodeType matType, Bool stamp) {
    *this = MatRecord();
    if (!material) return;
    if (stamp) setLinkID(material, nextLinkID++);
    linkID = getLinkID(material);
    this->material = material;
    this->apiMat = apiMat;
    this->matType = matType;
    name = material->GetName();
    baseLink.SetLink(material);
}

NodeCacheEntry& MatRecord::addNode(BaseList2D* shader, Int32 slot, ApiItem* item) {
    NodeCacheEntry& entry = nodes.emplace_back();
    entry.item = item;
    entry.shader = shader;
    entry.slot = slot;
    entry.displaces = running.displaces;
    return entry;
}

NodeCacheEntry* MatRecord::findNode(NodeType type, const BaseList2D* shader, Int32 slot) {
    for (NodeCacheEntry& entry : nodes) {
        if (!entry.item) return nullptr;
        if (entry.shader != shader || entry.displaces != running.displaces || (slot && entry.slot != slot)) continue;
        const ApiNode* node = entry.item->toNode();
        if (!node || !isItemInGraph(graph, node) || (type != NodeType::anyType && node->type() != type)) return nullptr;
        entry.used = true;
        return &entry;
    }
    return nullptr;
}

NodeCacheEntry* MatRecord::findEntryByItem(const ApiItem* item) {
    const auto found = std::ranges::find(nodes, item, &NodeCacheEntry::item);
    return found == nodes.end() ? nullptr : &*found;
}

void MatRecord::beginConversion() {
    running = {};
    for (NodeCacheEntry& entry : nodes) entry.translated = false;
}

void MatRecord::resetUsed() {
    beginConversion();
    for (NodeCacheEntry& entry : nodes) entry.used = false;
}

Bool MatRecord::purgeUnused() {
    if (std::ranges::all_of(nodes, [](auto& entry) { return entry.used || !entry.item; })) return false;
    Lumora::ApiItemArray owned;
    if (Lumora::ApiNodeGraph* const owner = graph ? graph : Lumora::ApiProjectManager::rootNodeGraph())
        owner->getOwnedItems(owned);
    Bool destroyed = false;
    for (auto entry = nodes.end(); entry != nodes.begin();) {
        --entry;
        if (!entry->item || entry->used) continue;
        // A node inside a pin, or in a graph of its own, goes with its owner.
        if (ApiItem* item = itemArrayFind(owned, entry->item)) {
            item->destroy();
            destroyed = true;
        }
        entry = nodes.erase(entry);
    }
    return destroyed;
}

void MatRecord::tellOnce(const String& line) {
    if (std::ranges::find(told, line) != told.end()) return;
    told.push_back(line);
    warn(nullptr, line);
}

String MatRecord::dumpNodes() const {
    String text;
    for (const NodeCacheEntry& entry : nodes) {
        if (const BaseList2D* shader = entry.shader)
            text += shader->GetName() + "(" + numberText(entry.slot) + "):" + String::PointerToString(shader) + "->";
        text += (entry.item ? String(entry.item->name()) : String("NULL")) + ":" + String::PointerToString(entry.item) +
                "  ";
    }
    return text;
}
