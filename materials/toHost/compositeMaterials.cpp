// Mix materials as composite materials: every universal material in the mix, at any depth, becomes a layer.
#include "catalogues/nodes/ids.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/shaderTree.h"
#include "materials/toHost/matConverter.h"

#include <algorithm>

namespace {

namespace mixParam = nodes::mixMaterial;
constexpr Int32 kMixAmount = 1277;
enum CompositeParam : Int32 { layerCount = 1200, firstPart = 1300, firstMaskLink = 1340, firstMask };

// ---- One material as a layer

// Where a channel has its shader, colour and number in a universal material and in one inside another; 0: it has none.
struct Channel {
    Int32 link, color, number;
    Int32 toLink, toColor, toNumber;
};
constexpr Channel kChannels[] = {
    {2517, 2515, 2518, 1406, 1437, 0}, {2524, 2522, 2523, 1407, 0, 1438}, {2533, 2531, 2532, 1408, 0, 1439},
    {2587, 0, 2613, 1410, 0, 1441},    {2528, 2526, 2527, 1409, 0, 1440}, {2591, 0, 0, 1417, 0, 1442},
    {0, 0, 2590, 0, 0, 1430},          {2605, 0, 2624, 1419, 0, 1445},    {0, 0, 2611, 1423, 0, 1458},
    {2626, 0, 0, 1467, 0, 0},          {2627, 0, 0, 1468, 0, 0},          {2615, 0, 2620, 1422, 0, 1448},
    {2621, 0, 2616, 1424, 0, 1464},    {2622, 0, 0, 1469, 0, 0},          {2623, 0, 0, 1470, 0, 0},
    {2535, 2536, 2537, 1416, 0, 0},    {0, 0, 2538, 0, 0, 1429},          {2539, 0, 0, 1414, 0, 0},
    {2542, 0, 0, 1418, 0, 0},          {2545, 2546, 2547, 1413, 0, 1443}, {2619, 0, 0, 1466, 0, 0},
    {2557, 0, 0, 1411, 0, 0},          {2560, 0, 0, 1412, 0, 0},
};
constexpr Channel kTransmission{2555, 2554, 2556, 1415, 0, 0};

struct Value {
    Int32 from, to;
    Float missing;
};
constexpr Value kNumbers[] = {{2551, 1426, 1}, {2588, 1427, 1}, {2589, 1428, 1}, {2607, 1453, 1}, {2608, 1454, 1},
                              {2609, 1455, 1}, {2610, 1456, 1}, {2552, 1432, 1}, {2581, 1436, 1}};
constexpr Value kChoices[] = {{2632, 1506, 0}, {2606, 1457, 1}};
constexpr std::pair<Int32, Int32> kSwitches[] = {{2558, 1435}, {2559, 1433}, {2583, 1434}, {2562, 1431}};

// The colour wins over the number; where neither says anything, the layer keeps its own.
void copyChannel(const BaseMaterial& source, BaseShader& target, const Channel& channel, ShaderCopies& copies) {
    if (BaseShader* shader = getShader(&source, channel.link)) {
        connectShader(&target, channel.toLink, copyShader(shader, &target, &copies));
        return;
    }
    const Vector color = channel.color ? getPrmVector(&source, channel.color, Vector(1)) : Vector();
    const Float number = channel.number ? getPrmFloat(&source, channel.number, 1) : 0;
    const Bool isGrey = color.x == color.y && color.y == color.z;
    BaseContainer& data = *target.GetDataInstance();
    if (color != Vector()) {
        if (channel.toColor)
            data.SetVector(channel.toColor, color);
        else if (channel.toNumber && isGrey)
            data.SetFloat(channel.toNumber, color.x);
        else if (channel.toLink)
            addRgbSpectrumToLink(&target, channel.toLink, color);
    } else if (number != 0) {
        if (channel.toNumber)
            data.SetFloat(channel.toNumber, number);
        else if (channel.toColor)
            data.SetVector(channel.toColor, Vector(number));
        else if (channel.toLink)
            addFloatTextureToLink(&target, channel.toLink, number);
    }
}

Int32 getSubKind(Int32 kind) {
    using namespace nodes::materialKind;
    using namespace nodes::subMaterialKind;
    constexpr std::pair<Int32, Int32> kinds[] = {{glossy, subGlossy},
                                                 {specular, subSpecular},
                                                 {metallic, subMetallic},
                                                 {toon, subToon},
                                                 {universal, subUniversal}};
    const auto* found = std::ranges::find(kinds, kind, &std::pair<Int32, Int32>::first);
    return found == std::end(kinds) ? Int32(subDiffuse) : found->second;
}

// The copied shaders keep their places beside the box of the material.
void copyBoxes(const BaseMaterial& material, BaseShader& sub) {
    using namespace boxLayoutEntry;
    const BaseContainer* from = material.GetDataInstance()->GetContainerInstance(nodeEntry::boxLayout);
    BaseContainer* to = sub.GetDataInstance()->GetContainerInstance(nodeEntry::boxLayout);
    if (!from || !to) return;
    to->SetString(boxRows, from->GetString(boxRows));
    to->SetBool(boxControlsShown, from->GetBool(boxControlsShown));
    to->SetVector(boxSize, from->GetVector(boxSize));
    to->SetInt32(boxMode, from->GetInt32(boxMode));
    const Vector way = to->GetVector(boxPosition) - from->GetVector(boxPosition);
    std::vector<BaseList2D*> shaders;
    collectShaderTree(shaders, &sub, true);
    for (BaseList2D* shader : shaders)
        if (BaseContainer* layout = shader->GetDataInstance()->GetContainerInstance(nodeEntry::boxLayout))
            layout->SetVector(boxPosition, layout->GetVector(boxPosition) + way);
}

// ---- The layers of a mix, from the top

struct Layer {
    const BaseMaterial* material;
    Float weight;               // its share in the mix
    const BaseMaterial* parted; // the mix whose amount parts it from what lies below; null: the lowest
};

// A mix that is a part of itself ends there.
void collectLayers(const BaseMaterial& mix, Float weight, const BaseMaterial* parted,
                   std::vector<const BaseMaterial*>& path, std::vector<Layer>& layers) {
    if (std::ranges::find(path, &mix) != path.end()) return;
    path.push_back(&mix);
    const Float amount = getPrmFloat(&mix, kMixAmount, 0.5);
    for (const Bool isFirst : {true, false}) {
        const auto* part = static_cast<const BaseMaterial*>(
            getPrmLinkOfType(&mix, isFirst ? mixParam::first : mixParam::second, baseType::material));
        const Float share = weight * (isFirst ? amount : 1 - amount);
        const BaseMaterial* divider = isFirst ? &mix : parted;
        if (part && part->GetType() == materialType::LumoraMaterial)
            layers.push_back({part, share, divider});
        else if (part && part->GetType() == materialType::LumoraMixMaterial)
            collectLayers(*part, share, divider, path, layers);
    }
    path.pop_back();
}

// Each layer covers those below it.
void writeMasks(BaseMaterial& composite, const std::vector<Layer>& layers) {
    const auto amountOf = [](const Layer& layer) { return getShader(layer.parted, mixParam::amountLink); };
    const Bool hasTextures =
        std::ranges::any_of(layers, [&](const Layer& layer) { return layer.parted && amountOf(layer); });
    Float left = 1;
    for (std::size_t i = 0; i + 1 < layers.size(); ++i) {
        const Int32 place = 2 * Int32(layers.size() - 1 - i);
        BaseShader* texture = layers[i].parted ? amountOf(layers[i]) : nullptr;
        if (texture) connectShader(&composite, firstMaskLink + place, copyShader(texture, &composite));
        const Float share = hasTextures ? getPrmFloat(layers[i].parted, kMixAmount, 0.5)
                            : left > 0  ? layers[i].weight / left
                                        : 0;
        composite.GetDataInstance()->SetFloat(firstMask + place, share);
        left -= layers[i].weight;
    }
}

} // namespace

void MatConverter::matToSubMaterial(const BaseMaterial* material, BaseShader* sub) {
    if (!material || !sub) return;
    const Int32 kind = getPrmInt(material, nodes::universalMaterial::kind, 0);
    BaseContainer& data = *sub->GetDataInstance();
    data.SetInt32(nodes::subMaterial::kind, getSubKind(kind));
    const Int32 model = getPrmInt(material, nodes::universalMaterial::brdf, 0);
    data.SetInt32(nodes::subMaterial::brdf, model >= 1 && model <= 3 ? model : 0);

    ShaderCopies copies;
    for (const Channel& channel : kChannels) copyChannel(*material, *sub, channel, copies);
    if (kind == nodes::materialKind::specular || kind == nodes::materialKind::universal)
        copyChannel(*material, *sub, kTransmission, copies);
    for (const Value& each : kNumbers) data.SetFloat(each.to, getPrmFloat(material, each.from, each.missing));
    for (const Value& each : kChoices) data.SetInt32(each.to, getPrmInt(material, each.from, Int32(each.missing)));
    for (const auto& [from, to] : kSwitches) data.SetBool(to, getPrmBool(material, from, false));
    copyBoxes(*material, *sub);
}

// Null: the mix has no material that can be a layer.
BaseMaterial* MatConverter::mixToComposite(const BaseMaterial& mix) {
    std::vector<Layer> layers;
    std::vector<const BaseMaterial*> circle;
    collectLayers(mix, 1, nullptr, circle, layers);
    BaseMaterial* composite = layers.empty() ? nullptr : addMaterial(materialType::LumoraBlendMaterial, mix);
    if (!composite) return nullptr;
    BaseContainer& data = *composite->GetDataInstance();
    data.SetInt32(layerCount, Int32(layers.size()));
    if (const BaseContainer* boxes = mix.GetDataInstance()->GetContainerInstance(nodeEntry::boxLayout))
        data.SetContainer(nodeEntry::boxLayout, *boxes);
    Int32 place = Int32(layers.size());
    for (const Layer& layer : layers) {
        BaseShader* sub = addShaderToLink(composite, firstPart + --place, shaderType::LumoraSubMaterial);
        if (!sub) continue;
        sub->SetName(layer.material->GetName());
        matToSubMaterial(layer.material, sub);
        if (const BaseContainer* boxes = layer.material->GetDataInstance()->GetContainerInstance(nodeEntry::boxLayout))
            sub->GetDataInstance()->SetContainer(nodeEntry::boxLayout, *boxes);
    }
    writeMasks(*composite, layers);
    return composite;
}
