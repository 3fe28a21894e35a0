// Mix materials as composite materials: every universal material in the mix, at any depth, becomes a layer.
#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/node.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/shaderTree.h"
#include "materials/toHost/matConverter.h"

#include <algorithm>

namespace {

namespace mixParam = nodes::mixMaterial;
namespace compositeParam = nodes::blendMaterial;

// ---- One material as a layer

// Where a channel has its shader, colour and number in a universal material and in one inside another.
namespace from = nodes::universalMaterial;
namespace to = nodes::subMaterial;
constexpr Int32 none = 0;
struct Channel {
    Int32 link, color, number;
    Int32 toLink, toColor, toNumber;
    Int32 mix = none; // share of the shader over the colour or number
};
// clang-format off
constexpr Channel kChannels[] = {
    {from::albedoLink, from::albedoColor, from::albedo, to::albedoLink, to::albedoColor, none, from::albedoMix},
    {from::specularLink, from::specularColor, from::specular, to::specularLink, none, to::specular, from::specularMix},
    {from::roughnessLink, from::roughnessColor, from::roughness, to::roughnessLink, none, to::roughness, from::roughnessMix},
    {from::metallicLink, none, from::metallic, to::metallicLink, none, to::metallic},
    {from::reflectionLink, from::reflectionColor, from::reflection, to::reflectionLink, none, to::reflection, from::reflectionMix},
    {from::rotationLink, none, none, to::rotationLink, none, to::rotation},
    {none, none, from::anisotropy, none, none, to::anisotropy},
    {from::sheenLink, none, from::sheen, to::sheenLink, none, to::sheen},
    {from::sheenRoughnessLink, none, from::sheenRoughness, to::sheenRoughnessLink, none, to::sheenRoughness},
    {from::sheenBumpLink, none, none, to::sheenBumpLink, none, none},
    {from::sheenNormalLink, none, none, to::sheenNormalLink, none, none},
    {from::coatingLink, none, from::coating, to::coatingLink, none, to::coating},
    {from::coatingRoughnessLink, none, from::coatingRoughness, to::coatingRoughnessLink, none, to::coatingRoughness},
    {from::coatingBumpLink, none, none, to::coatingBumpLink, none, none},
    {from::coatingNormalLink, none, none, to::coatingNormalLink, none, none},
    {from::filmWidthLink, from::filmWidthColor, from::filmWidth, to::filmWidthLink, none, none},
    {none, none, from::filmIor, none, none, to::filmIor},
    {from::bumpLink, none, none, to::bumpLink, none, none},
    {from::normalLink, none, none, to::normalLink, none, none},
    {from::opacityLink, from::opacityColor, from::opacity, to::opacityLink, none, to::opacity, from::opacityMix},
    {from::iorMapLink, none, none, to::iorMapLink, none, none},
    {from::emissionLink, none, none, to::emissionLink, none, none},
    {from::mediumLink, none, none, to::mediumLink, none, none},
    {from::displacementLink, none, none, to::displacementLink, none, none},
    {from::diffuseRamp, none, none, to::diffuseRamp, none, none},
    {from::specularRamp, none, none, to::specularRamp, none, none},
    {from::roundEdgesLink, none, none, to::roundEdgesLink, none, none},
    {from::layerLink, none, none, to::layerLink, none, none},
};
constexpr Channel kTransmission{from::transmissionLink, from::transmissionColor, from::transmission, to::transmissionLink, none, none};

struct Value {
    Int32 from, to;
    Float missing;
};
constexpr Value kNumbers[] = {
    {from::dielectricIor, to::ior, 1},
    {from::redIor, to::redIor, 1},
    {from::redExtinction, to::redExtinction, 1},
    {from::greenIor, to::greenIor, 1},
    {from::greenExtinction, to::greenExtinction, 1},
    {from::blueIor, to::blueIor, 1},
    {from::blueExtinction, to::blueExtinction, 1},
    {from::dispersion, to::dispersion, 1},
    {from::roundEdgeRadius, to::roundEdgeRadius, 1},
};
constexpr Value kChoices[] = {
    {from::transmissionType, to::transmissionType, 0},
    {from::reflectionMode, to::reflectionMode, 1},
};
constexpr std::pair<Int32, Int32> kSwitches[] = {
    {from::matte, to::matte},
    {from::smooth, to::smooth},
    {from::affectAlpha, to::affectAlpha},
    {from::fakeShadows, to::fakeShadows},
    {from::roundEdgesOn, to::roundEdgesOn},
    {from::layerOn, to::layerOn},
};
// clang-format on

const nodes::Row& findRow(const Channel& channel) {
    const nodes::Node& table = *nodes::findByHost(pluginId::LumoraMaterial);
    return *std::ranges::find_if(table.rows, [&](const nodes::Row& row) {
        return channel.link ? row.link == channel.link : row.value == channel.number;
    });
}

void copyNumber(BaseShader& target, const Channel& channel, Float number) {
    if (channel.toNumber)
        target.GetDataInstance()->SetFloat(channel.toNumber, number);
    else if (channel.toColor && number != 0)
        target.GetDataInstance()->SetVector(channel.toColor, Vector(number));
    else if (channel.toColor) // black comes as a texture: the layer's own colour stays for when it is taken out
        addRgbSpectrumToLink(&target, channel.toLink, Vector());
    else if (channel.toLink && number != 0)
        addFloatTextureToLink(&target, channel.toLink, number);
}

void copyColor(BaseShader& target, const Channel& channel, const Vector& color) {
    const Bool isGrey = color.x == color.y && color.y == color.z;
    if (channel.toColor)
        target.GetDataInstance()->SetVector(channel.toColor, color);
    else if (channel.toNumber && isGrey)
        target.GetDataInstance()->SetFloat(channel.toNumber, color.x);
    else if (channel.toLink)
        addRgbSpectrumToLink(&target, channel.toLink, color);
}

// A layer has no share of its own between shader and colour.
BaseShader* mixWithColor(BaseShader& target, BaseShader* shader, const BaseMaterial& source, const Channel& channel) {
    namespace mix = nodes::textureMix;
    const Float share = channel.mix ? getPrmFloat(&source, channel.mix, 1) : 1;
    BaseShader* mixed = share == 1 ? nullptr : BaseShader::Alloc(pluginId::MixTexture);
    if (!mixed) return shader;
    insertShader(&target, mixed);
    mixed->GetDataInstance()->SetFloat(mix::amount, share);
    if (channel.mix == from::roughnessMix)
        addFloatTextureToLink(mixed, mix::first, getPrmFloat(&source, channel.number, 1));
    else
        addRgbSpectrumToLink(mixed, mix::first, getPrmVector(&source, channel.color, {}));
    connectShader(mixed, mix::second, shader);
    return mixed;
}

// The shader wins over the colour, and this one over the number.
void copyChannel(const BaseMaterial& source, BaseShader& target, const Channel& channel, ShaderCopies& copies) {
    using nodes::Off;
    if (const nodes::Row& row = findRow(channel); row.off != Off::ignored && !getPrmBool(&source, row.toggle, true)) {
        if (row.off == Off::zero || row.off == Off::one) copyNumber(target, channel, row.off == Off::one ? 1 : 0);
        return;
    }
    if (BaseShader* shader = getShader(&source, channel.link)) {
        BaseShader* copy = copyShader(shader, &target, &copies);
        return connectShader(&target, channel.toLink, mixWithColor(target, copy, source, channel));
    }
    const Vector color = channel.color ? getPrmVector(&source, channel.color, Vector(1)) : Vector();
    if (color != Vector())
        copyColor(target, channel, color);
    else if (channel.number)
        copyNumber(target, channel, getPrmFloat(&source, channel.number, 1));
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
    const Float amount = getPrmFloat(&mix, mixParam::amount, 0.5);
    for (const Bool isFirst : {true, false}) {
        const auto* part = static_cast<const BaseMaterial*>(
            getPrmLinkOfType(&mix, isFirst ? mixParam::first : mixParam::second, baseType::material));
        const Float share = weight * (isFirst ? amount : 1 - amount);
        const BaseMaterial* divider = isFirst ? &mix : parted;
        if (part && part->GetType() == pluginId::LumoraMaterial)
            layers.push_back({part, share, divider});
        else if (part && part->GetType() == pluginId::LumoraMixMaterial)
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
        const Int32 mask = compositeParam::firstMask + 2 * Int32(layers.size() - 1 - i);
        BaseShader* texture = layers[i].parted ? amountOf(layers[i]) : nullptr;
        if (texture) connectShader(&composite, mask, copyShader(texture, &composite));
        const Float share = hasTextures ? getPrmFloat(layers[i].parted, mixParam::amount, 0.5)
                            : left > 0  ? layers[i].weight / left
                                        : 0;
        composite.GetDataInstance()->SetFloat(mask + 1, share);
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
    BaseMaterial* composite = layers.empty() ? nullptr : addMaterial(pluginId::LumoraBlendMaterial, mix);
    if (!composite) return nullptr;
    BaseContainer& data = *composite->GetDataInstance();
    data.SetInt32(compositeParam::count, Int32(layers.size()));
    if (const BaseContainer* boxes = mix.GetDataInstance()->GetContainerInstance(nodeEntry::boxLayout))
        data.SetContainer(nodeEntry::boxLayout, *boxes);
    Int32 place = Int32(layers.size());
    for (const Layer& layer : layers) {
        BaseShader* sub = addShaderToLink(composite, compositeParam::firstPart + --place, pluginId::LumoraSubMaterial);
        if (!sub) continue;
        sub->SetName(layer.material->GetName());
        matToSubMaterial(layer.material, sub);
        if (const BaseContainer* boxes = layer.material->GetDataInstance()->GetContainerInstance(nodeEntry::boxLayout))
            sub->GetDataInstance()->SetContainer(nodeEntry::boxLayout, *boxes);
    }
    writeMasks(*composite, layers);
    return composite;
}
