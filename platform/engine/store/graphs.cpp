// Graphs: what they own, searches in them, copies.

#include "store/evaluate.h"
#include "store/package.h"
#include "store/recorder.h"

#include <algorithm>
#include <limits>
#include <unordered_map>
#include <unordered_set>

namespace Lumora {
namespace {

// Calls `visit` for every item that the graph owns, in order, until it answers true.
template <class Visit>
bool eachOwned(const GraphRecord& graph, bool nested, const Visit& visit) {
    for (const GraphRecord::Owned& owned : graph.items) {
        if (!owned.item) continue;
        if (visit(owned)) return true;
        if (nested && owned.type == NodeType::anyType && eachOwned(*Store::graph(owned.item), nested, visit))
            return true;
    }
    return false;
}

ApiNode* findInternal(const NodeRecord& node, NodeType type) {
    for (std::size_t i = 0; i < node.inputs.size(); i++) {
        if (!node.isInternalAt(i)) continue;
        const NodeRecord* inner = node.inputs[i].node;
        if (inner->type->type == type) return Store::api(inner);
        if (ApiNode* found = findInternal(*inner, type)) return found;
    }
    return nullptr;
}

// The item and everything on its inputs, each once, an item before what hangs on it. With values: also the value nodes
// that nobody has asked for yet.
std::vector<Record*> treeOf(Store& store, Record& root, bool withValues) {
    std::vector<Record*> tree, open{&root};
    std::unordered_set<const Record*> seen;
    while (!open.empty()) {
        Record* record = open.back();
        open.pop_back();
        if (!seen.insert(record).second) continue;
        tree.push_back(record);
        const std::size_t first = open.size();
        if (record->isGraph) {
            for (const auto& owned : static_cast<GraphRecord*>(record)->items)
                if (owned.item) open.push_back(Store::record(owned.item));
        } else {
            auto& node = static_cast<NodeRecord&>(*record);
            for (std::size_t i = 0; i < node.inputs.size(); i++)
                if (NodeRecord* input = withValues ? store.nodeOn(node, i) : node.inputs[i].node) open.push_back(input);
        }
        std::reverse(open.begin() + std::ptrdiff_t(first), open.end());
    }
    return tree;
}

GraphRecord* rootOf(const ApiItem* item) {
    GraphRecord* graph = Store::graph(item);
    while (graph && graph->owner) graph = graph->owner;
    return graph;
}

} // namespace

void ApiItem::collectItemTree(ApiItemArray& items) {
    Lock lock;
    if (Record* record = Store::record(this))
        for (const Record* found : treeOf(*lock, *record, true)) items.append(found->item);
}

void ApiItem::deleteUnconnectedItems() {
    Lock lock;
    GraphRecord* graph = Store::graph(this);
    if (!graph) return;
    for (bool again = true; again;) {
        again = false;
        for (std::size_t i = graph->items.size(); i-- > 0;) {
            if (i >= graph->items.size()) continue; // the list shrinks behind what goes
            const NodeRecord* node = Store::node(graph->items[i].item);
            if (!node || !node->users.empty() || isLinkNode(node->type->type)) continue;
            if (node->type->type == NodeType::renderTarget) continue;
            lock->destroy(*Store::record(graph->items[i].item));
            again = true;
        }
    }
}

ApiNodeGraph* ApiNodeGraph::create(std::int32_t graphType, ApiNodeGraph* owner) {
    Lock lock;
    GraphRecord* graph = Store::graph(owner);
    if (!graph || graphType != graphType::standard) return nullptr;
    GraphRecord* made = lock->createGraph(false);
    lock->adopt(*graph, *made);
    return static_cast<ApiNodeGraph*>(made->item);
}

void ApiNodeGraph::clear() {
    Lock lock;
    if (GraphRecord* graph = Store::graph(this)) lock->clear(*graph);
}

void ApiNodeGraph::getOwnedItems(ApiItemArray& items) const {
    items.clear();
    Lock lock;
    if (const GraphRecord* graph = Store::graph(this))
        for (const GraphRecord::Owned& owned : graph->items)
            if (owned.item) items.append(owned.item);
}

void ApiNodeGraph::findNodes(NodeType type, ApiNodeArray& nodes, bool nestedGraphs) const {
    nodes.clear();
    Lock lock;
    if (const GraphRecord* graph = Store::graph(this))
        eachOwned(*graph, nestedGraphs, [&](const GraphRecord::Owned& owned) {
            if (owned.type != NodeType::anyType && (type == NodeType::anyType || owned.type == type))
                nodes.append(static_cast<ApiNode*>(owned.item));
            return false;
        });
}

ApiNode* ApiNodeGraph::findFirstNode(NodeType type) const {
    Lock lock;
    const GraphRecord* graph = Store::graph(this);
    ApiNode* found = nullptr;
    if (!graph || type == NodeType::anyType) return found;
    const bool owned = eachOwned(*graph, false, [&](const GraphRecord::Owned& o) {
        if (o.type == type) found = static_cast<ApiNode*>(o.item);
        return found != nullptr;
    });
    if (!owned)
        eachOwned(*graph, false, [&](const GraphRecord::Owned& o) {
            if (const NodeRecord* node = Store::node(o.item)) found = findInternal(*node, type);
            return found != nullptr;
        });
    return found;
}

ApiNode* ApiNodeGraph::findFirstOutputNode(PinType type) const {
    return type == PinType::none ? nullptr : findFirstNode(NodeType(30000 + std::int32_t(type)));
}

void ApiNodeGraph::findItemsByName(std::string_view name, ApiItemArray& items, bool nestedGraphs) const {
    items.clear();
    Lock lock;
    if (const GraphRecord* graph = Store::graph(this))
        eachOwned(*graph, nestedGraphs, [&](const GraphRecord::Owned& owned) {
            if (Store::record(owned.item)->name == name) items.append(owned.item);
            return false;
        });
}

ApiItem* ApiNodeGraph::copyItemTree(ApiItem* item) {
    Lock lock;
    GraphRecord* graph = Store::graph(this);
    Record* source = Store::record(item);
    if (!graph || !source) return nullptr;
    return unpack(*lock, pack({source}, nullptr), *graph).front()->item;
}

void ApiNodeGraph::unfold(bool) {}
void ApiNodeGraph::showWindow(bool show, const char*, bool) {
    if (show) noteWindow("showWindow");
    noteGraph(show ? this : nullptr);
}
void ApiNodeGraph::selectItem(ApiItem* item) {
    noteSelection(item);
}

// ---- root graphs

ApiRootNodeGraph* ApiRootNodeGraph::create(std::int32_t version) {
    Lock lock;
    if (version <= 0 || !lock->project) return nullptr;
    return static_cast<ApiRootNodeGraph*>(lock->createGraph(true)->item);
}

bool ApiRootNodeGraph::importFromFile(const char* path, std::int32_t, const void*, void*) {
    const std::optional<Package> package = readPackage(path);
    if (!package) return false;
    Lock lock;
    GraphRecord* graph = Store::graph(this);
    if (!graph) return false;
    const std::vector<Record*> records = unpack(*lock, *package, *graph);
    const auto itemAt = [&](std::int32_t i) { return i < 0 ? nullptr : records[std::size_t(i)]->item; };
    for (const Package::Track& track : package->tracks) {
        GraphRecord::Track& made = graph->tracks.emplace_back();
        made = {itemAt(track.item), track.attribute, track.input, {}};
        for (const auto& key : track.keys) {
            made.keys.push_back({key.time, key.value, itemAt(key.link)});
            // It has to outlive the times when something else is on the pin.
            if (NodeRecord* node = Store::node(itemAt(key.link))) lock->expandOutOfPin(*node);
        }
    }
    return true;
}

void ApiRootNodeGraph::convertAndEvaluate() {
    std::vector<ApiItem*> items;
    {
        Lock lock;
        Record* record = Store::record(this);
        if (!record) return;
        for (const Record* found : treeOf(*lock, *record, false)) items.push_back(found->item);
    }
    for (ApiItem* item : items) evaluateItem(item);
}

bool ApiRootNodeGraph::exportToFile(const char* path, bool packAssets) {
    Package package;
    {
        Lock lock;
        const GraphRecord* graph = Store::graph(this);
        if (!graph) return false;
        std::vector<Record*> roots;
        for (const auto& owned : graph->items)
            if (owned.item) roots.push_back(Store::record(owned.item));
        package = pack(roots, graph);
    }
    return writePackage(path, package, packAssets);
}

void ApiRootNodeGraph::animationTimeSpan(float& start, float& end) const {
    start = std::numeric_limits<float>::max();
    end = std::numeric_limits<float>::lowest();
    {
        Lock lock;
        Record* record = Store::record(this);
        const auto extend = [&](float time) {
            start = std::min(start, time);
            end = std::max(end, time);
        };
        if (record)
            for (const Record* found : treeOf(*lock, *record, false)) {
                if (found->isGraph) continue;
                for (const auto& slot : static_cast<const NodeRecord*>(found)->attributes)
                    for (const float time : slot.value->times) extend(time);
            }
        if (const GraphRecord* graph = Store::graph(this))
            for (const GraphRecord::Track& track : graph->tracks)
                for (const auto& key : track.keys) extend(key.time);
    }
    if (start > end) start = end = 0;
}

static std::size_t keyAt(const GraphRecord::Track& track, float seconds) {
    constexpr float kRounding = 1e-4F; // a frame's time may come out a little below that of its key
    const auto next = std::upper_bound(track.keys.begin(), track.keys.end(), seconds + kRounding,
                                       [](float time, const auto& key) { return time < key.time; });
    return std::size_t(std::max<std::ptrdiff_t>(next - track.keys.begin() - 1, 0));
}

// What is placed goes on its way from key to key, and is blurred by it. `ids`: where the numbers of the things change
// too, for those of another key may be others.
static AttributeRef wayAround(const GraphRecord::Track& track, std::size_t key, const GraphRecord::Track* ids) {
    constexpr std::size_t kPlace = 12;
    const auto placesAt = [&](std::size_t i) -> const std::vector<float>* {
        const AttributeRef& value = track.keys[i].value;
        return value && value->times.empty() ? std::get_if<std::vector<float>>(&value->values) : nullptr;
    };
    const auto idsAt = [&](std::size_t i) { return ids->keys[keyAt(*ids, track.keys[i].time)].value; };
    const std::vector<float>* now = placesAt(key);
    const auto isSame = [&](std::size_t i) {
        const std::vector<float>* places = placesAt(i);
        if (!now || !places || places->size() != now->size()) return false;
        if (!ids || i == key) return true;
        const AttributeRef one = idsAt(i), other = idsAt(key);
        return one == other || (one && other && one->values == other->values);
    };
    std::vector<const std::vector<float>*> samples;
    std::vector<float> times;
    for (std::size_t i = key == 0 ? 0 : key - 1; i < std::min(key + 2, track.keys.size()); ++i) {
        if (!isSame(i)) continue;
        samples.push_back(placesAt(i));
        times.push_back(track.keys[i].time);
    }
    if (samples.size() < 2) return track.keys[key].value;
    std::vector<float> places;
    places.reserve(now->size() * samples.size());
    for (std::size_t start = 0; start + kPlace <= now->size(); start += kPlace)
        for (const std::vector<float>* sample : samples)
            places.insert(places.end(), &(*sample)[start], &(*sample)[start] + kPlace);
    return std::make_shared<AttributeData>(AttributeData{std::move(places), kPlace, std::move(times)});
}

void ApiRootNodeGraph::updateTime(float seconds, bool) {
    Lock lock;
    GraphRecord* graph = rootOf(this);
    if (!graph || graph->time == seconds) return;
    graph->time = seconds;
    lock->changed = true;
    std::unordered_map<ApiItem*, const GraphRecord::Track*> ids;
    for (const GraphRecord::Track& track : graph->tracks)
        if (track.attribute == Attribute::instanceIds && !track.keys.empty()) ids[track.node] = &track;
    for (const bool links : {false, true}) // inputs exist once their counts are set
        for (const GraphRecord::Track& track : graph->tracks) {
            NodeRecord* node = Store::node(track.node);
            if (!node || track.keys.empty() || (track.attribute == Attribute::none) != links) continue;
            const std::size_t key = keyAt(track, seconds);
            if (links) {
                lock->connect(*node, track.input, Store::node(track.keys[key].link));
                continue;
            }
            const auto numbers = ids.find(track.node);
            const AttributeRef value = track.attribute == Attribute::transforms
                                           ? wayAround(track, key, numbers == ids.end() ? nullptr : numbers->second)
                                           : track.keys[key].value;
            if (const AttributeRef* now = node->find(track.attribute); !now || *now != value) {
                lock->assign(*node, track.attribute, value);
                lock->apply(*node);
            }
        }
}

} // namespace Lumora
