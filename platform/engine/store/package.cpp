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
    for (const Record* root : roots) add(root);
    for (std::size_t i = 0; i < records.size(); i++) {
        if (records[i]->isGraph) {
            for (const auto& owned : static_cast<const GraphRecord*>(records[i])->items)
                if (owned.item) add(Store::record(owned.item));
        } else {
            for (const auto& input : static_cast<const NodeRecord*>(records[i])->inputs)
                if (input.node) add(input.node);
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
            item.inputs.push_back(input.node       ? indexOf(input.node)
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

void PackageSteps::add(Package step, float time) {
    std::unordered_map<const ApiItem*, std::int32_t> known;
    for (std::size_t i = 0; i < package.items.size(); i++) known.emplace(package.items[i].source, std::int32_t(i));
    const std::size_t old = package.items.size();

    // Positions in this step to positions in the package; new items join at the end.
    std::vector<std::int32_t> target(step.items.size());
    for (std::size_t i = 0; i < step.items.size(); i++) {
        const auto [place, isNew] = known.emplace(step.items[i].source, std::int32_t(package.items.size()));
        target[i] = place->second;
        if (isNew) package.items.emplace_back();
    }
    const auto translate = [&](std::int32_t i) { return i < 0 ? i : target[std::size_t(i)]; };

    std::unordered_map<std::uint64_t, std::size_t> tracks; // by item and attribute or input
    const auto keyOf = [](const Package::Track& t) {
        return std::uint64_t(t.item) << 32 | std::uint64_t(t.attribute) << 22 | t.input;
    };
    for (std::size_t i = 0; i < package.tracks.size(); i++) tracks.emplace(keyOf(package.tracks[i]), i);
    const auto addKey = [&](Package::Track track, const Package::Track::Key& before, const Package::Track::Key& now) {
        const auto [place, isNew] = tracks.emplace(keyOf(track), package.tracks.size());
        if (isNew) {
            track.keys.push_back(before);
            package.tracks.push_back(std::move(track));
        }
        package.tracks[place->second].keys.push_back(now);
    };
    const auto lastOf = [&](const Package::Track& track, const Package::Track::Key& first) {
        const auto found = tracks.find(keyOf(track));
        return found == tracks.end() ? first : package.tracks[found->second].keys.back();
    };

    for (std::size_t i = 0; i < step.items.size(); i++) {
        Package::Item& from = step.items[i];
        const std::int32_t index = target[i];
        Package::Item& to = package.items[std::size_t(index)];
        from.owner = translate(from.owner);
        for (std::int32_t& input : from.inputs) input = translate(input);
        if (std::size_t(index) >= old) {
            to = std::move(from);
            continue;
        }
        for (const auto& [attribute, value] : from.attributes) {
            auto first = std::find_if(to.attributes.begin(), to.attributes.end(),
                                      [&](const auto& a) { return a.first == attribute; });
            if (first == to.attributes.end()) {
                to.attributes.emplace_back(attribute, value);
                continue;
            }
            const Package::Track track{index, attribute, 0, {}};
            const Package::Track::Key before = lastOf(track, {startTime, first->second, -1});
            if (before.value != value) addKey(track, before, {time, value, -1});
        }
        to.inputs.resize(std::max(to.inputs.size(), from.inputs.size()), -1);
        from.inputs.resize(to.inputs.size(), -1);
        for (std::size_t k = 0; k < to.inputs.size(); k++) {
            const Package::Track track{index, Attribute::none, std::uint32_t(k), {}};
            const Package::Track::Key before = lastOf(track, {startTime, nullptr, to.inputs[k]});
            if (before.link != from.inputs[k]) addKey(track, before, {time, nullptr, from.inputs[k]});
        }
    }
    if (old == 0) startTime = time;
}

} // namespace Lumora
