#include "store/package.h"

#include <algorithm>
#include <numeric>
#include <unordered_map>

namespace Lumora {

Package pack(const std::vector<Record*>& roots, const GraphRecord* around) {
    std::unordered_map<const Record*, std::int32_t> indexes;
    std::vector<const Record*> records;
    const auto add = [&](const Record* record) {
        if (indexes.emplace(record, std::int32_t(records.size())).second) records.push_back(record);
    };
    // What is copied out of a graph leaves the graph's outputs behind: the copy would hand out the same.
    const auto reached = [&](const NodeRecord::Input& input) {
        const NodeRecord* node = input.node;
        const auto isLeft = [&] {
            return node && isGraphOutput(node->type->type) && node->owner != around && !indexes.contains(node->owner);
        };
        for (int links = 0; isLeft() && links < 64; links++) node = node->inputs.front().node;
        return node;
    };
    for (const Record* root : roots) add(root);
    for (std::size_t i = 0; i < records.size(); i++) {
        if (records[i]->isGraph) {
            for (const auto& owned : static_cast<const GraphRecord*>(records[i])->items)
                if (owned.item) add(Store::record(owned.item));
        } else {
            for (const auto& input : static_cast<const NodeRecord*>(records[i])->inputs)
                if (const NodeRecord* node = reached(input)) add(node);
        }
    }

    const auto indexOf = [&](const Record* record) {
        const auto found = indexes.find(record);
        return found == indexes.end() ? -1 : found->second;
    };
    Package package;
    package.items.resize(records.size());
    for (std::size_t i = 0; i < records.size(); i++) {
        const Record& record = *records[i];
        Package::Item& item = package.items[i];
        item.source = record.item;
        item.name = record.name;
        item.pluginText = record.pluginText;
        item.owner = indexOf(record.owner);
        item.place = item.owner >= 0 || (around && record.owner == around) ? record.place : std::uint32_t(i);
        if (record.isGraph) continue;
        const auto& node = static_cast<const NodeRecord&>(record);
        item.type = node.type->type;
        if (node.pinOwner && indexOf(node.pinOwner) >= 0) {
            item.owner = indexOf(node.pinOwner);
            item.internal = true;
        }
        for (const auto& input : node.inputs)
            item.inputs.push_back(input.node       ? indexOf(reached(input))
                                  : input.onDemand ? Package::Item::kOnDemand
                                                   : Package::Item::kEmpty);
        for (const auto& slot : node.attributes) item.attributes.emplace_back(slot.attribute, slot.value);
        item.script = node.script;
        item.loaded = node.loaded;
    }
    return package;
}

std::vector<Record*> unpack(Store& store, const Package& package, GraphRecord& into) {
    const auto& items = package.items;
    std::vector<Record*> records(items.size());
    std::vector<std::size_t> order(items.size());
    std::iota(order.begin(), order.end(), std::size_t(0));
    std::stable_sort(order.begin(), order.end(),
                     [&](std::size_t a, std::size_t b) { return items[a].place < items[b].place; });

    for (std::size_t i = 0; i < items.size(); i++) {
        const NodeDescription* type = describe(items[i].type);
        records[i] = type ? static_cast<Record*>(store.createNode(*type)) : store.createGraph(false);
        records[i]->name = items[i].name;
        records[i]->pluginText = items[i].pluginText;
    }
    for (const std::size_t i : order) {
        const std::int32_t owner = items[i].owner;
        if (items[i].internal) continue;
        store.adopt(owner < 0 ? into : static_cast<GraphRecord&>(*records[std::size_t(owner)]), *records[i]);
    }
    const auto nodeAt = [&](std::int32_t i) { return static_cast<NodeRecord*>(records[std::size_t(i)]); };
    for (std::size_t i = 0; i < items.size(); i++) {
        if (records[i]->isGraph) continue;
        auto& node = static_cast<NodeRecord&>(*records[i]);
        for (const auto& [attribute, value] : items[i].attributes) store.assign(node, attribute, value);
        store.apply(node);
        if (items[i].script) store.setScript(node, items[i].script);
        node.loaded = items[i].loaded;
        node.unread = node.loaded.empty();
        for (std::size_t k = 0; k < std::min(items[i].inputs.size(), node.inputs.size()); k++) {
            const std::int32_t other = items[i].inputs[k];
            if (other == Package::Item::kOnDemand) {
                const PinDescription* pin = node.pin(k);
                node.inputs[k].onDemand = pin && isValueNode(pin->defaultNode);
            }
            if (other < 0 || records[std::size_t(other)]->isGraph) continue;
            const Package::Item& source = items[std::size_t(other)];
            if (source.internal && source.owner == std::int32_t(i) && !nodeAt(other)->pinOwner) {
                nodeAt(other)->pinOwner = &node;
                nodeAt(other)->pinIndex = std::uint32_t(k);
            }
            store.connect(node, k, nodeAt(other));
        }
    }
    // A damaged file may name an internal node that hangs on no pin.
    for (std::size_t i = 0; i < items.size(); i++)
        if (items[i].internal && !nodeAt(std::int32_t(i))->pinOwner) store.adopt(into, *records[i]);
    return records;
}

// ---- Steps

namespace {

// Positions of a step's items in the package. Those that are new to it join at the end, still empty.
std::vector<std::int32_t> placeItems(const Package& step, Package& package) {
    std::unordered_map<const ApiItem*, std::int32_t> known;
    for (std::size_t i = 0; i < package.items.size(); i++) known.emplace(package.items[i].source, std::int32_t(i));
    std::vector<std::int32_t> places;
    for (const Package::Item& item : step.items) {
        const auto [place, isNew] = known.emplace(item.source, std::int32_t(package.items.size()));
        places.push_back(place->second);
        if (isNew) package.items.emplace_back();
    }
    return places;
}

// What stood there before an attribute was first written. Lists and texts were not there, and stay as they come.
AttributeRef beforeWritten(Attribute attribute, const AttributeRef& value) {
    if (const AttributeData* usual = defaultOf(attribute)) return std::make_shared<AttributeData>(*usual);
    const auto zeros = [&]<class T>(const std::vector<T>& numbers) {
        return numbers.size() == value->width ? makeNumbers(std::vector<T>(numbers.size())) : value;
    };
    if (const auto* whole = std::get_if<std::vector<std::int32_t>>(&value->values)) return zeros(*whole);
    if (const auto* real = std::get_if<std::vector<float>>(&value->values)) return zeros(*real);
    return value;
}

// Finds tracks by the attribute or input that they move.
class TrackList {
public:
    TrackList(std::vector<Package::Track>& tracks, float lastTime) : tracks(tracks), lastTime(lastTime) {
        for (std::size_t i = 0; i < tracks.size(); i++) places.emplace(keyOf(tracks[i]), i);
    }

    // Adds what stands there now when it differs from before, and when it last did not; `first` is what stood there at
    // the start.
    void follow(Package::Track track, const Package::Track::Key& first, const Package::Track::Key& now) {
        const auto found = places.find(keyOf(track));
        const Package::Track::Key& before = found == places.end() ? first : tracks[found->second].keys.back();
        if (before.value == now.value && before.link == now.link) return;
        Package::Track& followed =
            found != places.end() ? tracks[found->second] : tracks.emplace_back(std::move(track));
        if (found == places.end()) {
            places.emplace(keyOf(followed), tracks.size() - 1);
            followed.keys = {first};
        }
        if (Package::Track::Key last = followed.keys.back(); last.time < lastTime) {
            last.time = lastTime;
            followed.keys.push_back(last);
        }
        followed.keys.push_back(now);
    }

private:
    static std::uint64_t keyOf(const Package::Track& t) {
        return std::uint64_t(t.item) << 32 | std::uint64_t(t.attribute) << 22 | t.input;
    }
    std::vector<Package::Track>& tracks;
    float lastTime; // of the step before
    std::unordered_map<std::uint64_t, std::size_t> places;
};

} // namespace

void PackageSteps::add(Package step, float time) {
    const std::size_t old = package.items.size();
    const std::vector<std::int32_t> places = placeItems(step, package);
    const auto translate = [&](std::int32_t i) { return i < 0 ? i : places[std::size_t(i)]; };
    TrackList tracks(package.tracks, lastTime);
    for (std::size_t i = 0; i < step.items.size(); i++) {
        Package::Item &from = step.items[i], &to = package.items[std::size_t(places[i])];
        from.owner = translate(from.owner);
        for (std::int32_t& input : from.inputs) input = translate(input);
        if (std::size_t(places[i]) >= old) {
            to = std::move(from);
            continue;
        }
        for (const auto& [attribute, value] : from.attributes) {
            auto first = std::ranges::find(to.attributes, attribute, &std::pair<Attribute, AttributeRef>::first);
            if (first == to.attributes.end())
                first = to.attributes.emplace(first, attribute, beforeWritten(attribute, value));
            tracks.follow({places[i], attribute, 0, {}}, {startTime, first->second, -1}, {time, value, -1});
        }
        to.inputs.resize(std::max(to.inputs.size(), from.inputs.size()), -1);
        from.inputs.resize(to.inputs.size(), -1);
        for (std::size_t k = 0; k < to.inputs.size(); k++)
            tracks.follow({places[i], Attribute::none, std::uint32_t(k), {}}, {startTime, nullptr, to.inputs[k]},
                          {time, nullptr, from.inputs[k]});
    }
    if (old == 0) startTime = time;
    lastTime = time;
}

} // namespace Lumora
