#include "core/nodes/shaderTree.h"

#include "catalogues/foreignMaterial.h"
#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/node.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/container.h"
#include "core/nodes/parameter.h"

#include <algorithm>
#include <unordered_set>

namespace {

template <class T, class U>
Bool contains(const std::vector<T*>& list, const U* item) {
    return std::find(list.begin(), list.end(), item) != list.end();
}

std::vector<BaseList2D*> getOwnedShaders(BaseList2D* owner) {
    std::vector<BaseList2D*> shaders;
    collectShaderTree(shaders, owner, true);
    return shaders;
}

} // namespace

Bool isLumoraMaterialType(Int32 type) {
    using namespace pluginId;
    constexpr Int32 types[] = {LumoraMaterial, LumoraMixMaterial, LumoraBlendMaterial,   LumoraLayeredMaterial,
                               HairMaterial,   ClippingMaterial,  ShadowCatcherMaterial, StandardSurface};
    return std::find(std::begin(types), std::end(types), type) != std::end(types);
}

Bool canOwnShaders(const BaseList2D* node) {
    if (!node) return false;
    if (node->IsInstanceOf(baseType::material)) return isLumoraMaterialType(node->GetType());
    return node->IsInstanceOf(baseType::tag) || node->IsInstanceOf(baseType::object) ||
           node->IsInstanceOf(baseType::videoPost);
}

static void addWithParts(BaseMaterial* material, std::vector<BaseMaterial*>& parts,
                         std::unordered_set<const BaseMaterial*>& met) {
    constexpr std::pair<Int32, Int32> kLinks[] = {{pluginId::LumoraMixMaterial, nodes::mixMaterial::first},
                                                  {pluginId::LumoraMixMaterial, nodes::mixMaterial::second},
                                                  {pluginId::ClippingMaterial, nodes::clippingMaterial::material}};
    if (!material || !met.insert(material).second) return;
    for (const auto& [type, link] : kLinks)
        if (material->GetType() == type)
            addWithParts(static_cast<BaseMaterial*>(getPrmLinkOfType(material, link, baseType::material)), parts, met);
    parts.push_back(material);
}

std::vector<BaseMaterial*> getMaterialParts(BaseMaterial* material) {
    std::vector<BaseMaterial*> parts;
    std::unordered_set<const BaseMaterial*> met; // a mix may reach itself again
    addWithParts(material, parts, met);
    return parts;
}

// Of a material or a part of one: by a texture, or all over.
static Bool letsThrough(const BaseList2D* node) {
    const nodes::Node* table = node ? nodes::findByHost(node->GetType()) : nullptr;
    if (!table) return false;
    const auto row = std::ranges::find(table->rows, nodes::Input(Lumora::Pin::opacity), &nodes::Row::pin);
    if (row == table->rows.end() || !getPrmBool(node, row->toggle, true)) return false;
    if (getPrmLink(node, row->link)) return true;
    const Vector color = row->kind == nodes::Kind::channel ? getPrmVector(node, colorOf(*row).value, {}) : Vector();
    return color != Vector() ? color != Vector(1) : getPrmFloat(node, row->value, 1) != 1;
}

static Bool foreignLetsThrough(const BaseMaterial* material) {
    using namespace foreignParam;
    const auto isOn = [&](Int32 id) { return getPrmBool(material, id, false); };
    return (isOn(diffuseOn) && (getPrmLink(material, clearLink) || getPrmFloat(material, clearMix, 0) > 0)) ||
           (isOn(refractionOn) && getPrmLink(material, refractionLink));
}

Bool isSeeThrough(BaseMaterial* material) {
    using namespace nodes;
    if (!material) return false;
    const Int32 type = material->GetType();
    if (isForeignMaterial(type)) return foreignLetsThrough(material);
    switch (type) {
    case pluginId::LumoraMaterial:
    case pluginId::StandardSurface:
        return letsThrough(material);
    case pluginId::LumoraMixMaterial:
        return std::ranges::any_of(getMaterialParts(material), [](BaseMaterial* part) {
            return part->GetType() != pluginId::LumoraMixMaterial && isSeeThrough(part);
        });
    case pluginId::LumoraBlendMaterial:
    case pluginId::LumoraLayeredMaterial: { // which is as opaque as its base
        const Int32 parts = type == pluginId::LumoraLayeredMaterial
                                ? 1
                                : std::min<Int32>(getPrmInt(material, blendMaterial::count, 1), blendMaterial::most);
        for (Int32 i = 0; i < parts; ++i)
            if (letsThrough(getPrmLink(material, blendMaterial::firstPart + i))) return true;
        return false;
    }
    case materialType::standardMaterial:
        return material->GetChannelState(materialChannel::alpha) && getPrmLink(material, standardParam::alphaLink);
    default:
        return false;
    }
}

void collectShaderTree(std::vector<BaseList2D*>& list, BaseList2D* node, Bool startAtShaderList) {
    if (node && startAtShaderList) node = node->GetFirstShader();
    for (; node; node = node->GetNext()) {
        list.push_back(node);
        collectShaderTree(list, node, true);
        collectShaderTree(list, node->GetDown(), false);
    }
}

// Chains may have any length, and a few nodes that are used twice each can be reached in millions of ways.
void collectLinkedNodes(std::vector<BaseList2D*>& list, BaseList2D* first, Int32 type) {
    std::unordered_set<const BaseList2D*> met;
    std::vector<BaseList2D*> left;
    if (first) left.push_back(first);
    while (!left.empty()) {
        BaseList2D* node = left.back();
        left.pop_back();
        if (!met.insert(node).second) continue;
        if (type == 0 || node->GetType() == type) list.push_back(node);
        const std::size_t place = left.size();
        forEachTarget(node, [&](BaseList2D* target) { left.push_back(target); });
        std::reverse(left.begin() + std::ptrdiff_t(place), left.end());
    }
}

Bool ownsShader(BaseList2D* owner, const BaseList2D* shader) {
    return contains(getOwnedShaders(owner), shader);
}

Bool ownsShaderOfType(BaseList2D* owner, Int32 type) {
    const std::vector<BaseList2D*> shaders = getOwnedShaders(owner);
    return std::any_of(shaders.begin(), shaders.end(), [=](BaseList2D* shader) { return shader->GetType() == type; });
}
