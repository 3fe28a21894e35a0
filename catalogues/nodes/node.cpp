#include "catalogues/nodes/families.h"

#include <algorithm>
#include <vector>

namespace nodes {
namespace {

constexpr const std::span<const Node>* kFamilies[] = {
    &family::values,         &family::images,         &family::procedural,  &family::geometry,     &family::mixing,
    &family::colors,         &family::transforms,     &family::projections, &family::media,        &family::emission,
    &family::customTextures, &family::customPatterns, &family::aovs,        &family::materials,    &family::universal,
    &family::layers,         &family::gradients,      &family::stacks,      &family::customValues,
};

std::vector<const Node*> sorted() {
    std::vector<const Node*> nodes;
    for (const auto* family : kFamilies)
        for (const Node& node : *family) nodes.push_back(&node);
    std::ranges::sort(nodes, {}, &Node::host);
    return nodes;
}

} // namespace

std::span<const Node* const> all() {
    static const std::vector<const Node*> nodes = sorted();
    return nodes;
}

const Node* findByHost(Int32 id) {
    const auto nodes = all();
    const auto found = std::ranges::lower_bound(nodes, id, {}, &Node::host);
    return found != nodes.end() && (*found)->host == id ? *found : nullptr;
}

const Row* findSelector(const Node& table) {
    const auto found = std::ranges::find(table.rows, Kind::selector, &Row::kind);
    return found == table.rows.end() ? nullptr : &*found;
}

// A value that is not known counts as the one that `kAnyOther` stands for.
Variant variantOf(const Node& table, Int32 value) {
    if (table.variants.empty()) return {value, table.selectsType ? NodeType(value) : table.type, table.trace};
    const auto find = [&](Int32 id) { return std::ranges::find(table.variants, id, &Variant::value); };
    if (const auto named = find(value); named != table.variants.end() && value != kAnyOther) return *named;
    const auto other = find(kAnyOther);
    if (other == table.variants.end()) return {value, NodeType::anyType, {}};

    const Choices choices = findSelector(table)->choices;
    const auto isOther = [&](const Choice& choice) { return find(choice.id) == table.variants.end(); };
    if (const auto own = std::ranges::find(choices, value, &Choice::id); own != choices.end())
        return {value, other->type, other->trace};
    if (const auto first = std::ranges::find_if(choices, isOther); first != choices.end())
        return {first->id, other->type, other->trace};
    return *std::ranges::find(table.variants, other->type, &Variant::type);
}

Val fallback(const Row& row) {
    if (row.missing) return row.missing;
    switch (row.kind) {
    case Kind::floatPair:
        return 1.0;
    case Kind::colorPair:
        return kBlack;
    case Kind::linearPair:
        return kWhite;
    default:
        return row.init;
    }
}

} // namespace nodes
