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

const Node* findByEngine(NodeType type) {
    for (const Node* node : all())
        if (node->type == type || std::ranges::find(node->variants, type, &Variant::type) != node->variants.end())
            return node;
    return nullptr;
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
