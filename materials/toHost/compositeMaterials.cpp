// Mix materials as composite materials: every universal material in the mix, at any depth, becomes a layer.
#include "catalogues/foreignMaterial.h"
#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/node.h"
#include "catalogues/pluginIds.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/shaderOwner.h"
#include "core/numberText.h"
#include "materials/toHost/matConverter.h"
#include "materials/toHost/textureMath.h"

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
    {from::edgeTintLink, from::edgeTint, none, to::edgeTintLink, to::edgeTint, none},
    {from::reflectionLink, from::reflectionColor, from::reflection, to::reflectionLink, none, to::reflection, from::reflectionMix},
    {from::rotationLink, none, none, to::rotationLink, none, to::rotation},
    {from::sheenLink, none, from::sheen, to::sheenLink, none, to::sheen},
    {from::sheenRoughnessLink, none, from::sheenRoughness, to::sheenRoughnessLink, none, to::sheenRoughness},
    {from::sheenBumpLink, none, none, to::sheenBumpLink, none, none},
    {from::sheenNormalLink, none, none, to::sheenNormalLink, none, none},
    {from::coatingLink, none, from::coating, to::coatingLink, none, to::coating},
    {from::coatingRoughnessLink, none, from::coatingRoughness, to::coatingRoughnessLink, none, to::coatingRoughness},
    {from::coatingBumpLink, none, none, to::coatingBumpLink, none, none},
    {from::coatingNormalLink, none, none, to::coatingNormalLink, none, none},
    {from::filmWidthLink, from::filmWidthColor, from::filmWidth, to::filmWidthLink, none, none},
    {from::bumpLink, none, none, to::bumpLink, none, none},
    {from::normalLink, none, none, to::normalLink, none, none},
    {from::opacityLink, from::opacityColor, from::opacity, to::opacityLink, none, to::opacity, from::opacityMix},
    {from::iorMapLink, none, none, to::iorMapLink, none, none},
    {from::emissionLink, none, none, to::emissionLink, none, none},
    {from::mediumLink, none, none, to::mediumLink, none, none},
    {from::displacementLink, none, none, to::displacementLink, none, none},
    {from::diffuseRamp, none, none, to::diffuseRamp, none, none},
    {from::specularRamp, none, none, to::specularRamp, none, none},
    {from::outlineLink, none, none, to::outlineLink, none, none},
    {from::roundEdgesLink, none, none, to::roundEdgesLink, none, none},
    {from::layerLink, none, none, to::layerLink, none, none},
};
constexpr Channel kTransmission{from::transmissionLink, from::transmissionColor, from::transmission, to::transmissionLink, none, none};

constexpr std::pair<Int32, Int32> kSwitches[] = {{from::roundEdgesOn, to::roundEdgesOn}, {from::layerOn, to::layerOn}};
// clang-format on

const nodes::Row& findRow(const Channel& channel) {
    const nodes::Node& table = *nodes::findByHost(pluginId::LumoraMaterial);
    return *std::ranges::find(table.rows, channel.link, &nodes::Row::link);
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
    if (color != Vector() || (channel.color && !channel.number))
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

// Numbers, choices and switches that go to the same pin say the same.
void copyValues(const BaseMaterial& source, BaseShader& target) {
    using nodes::Kind, nodes::Row;
    const auto isValue = [](const Row& row) {
        return row.kind == Kind::value || row.kind == Kind::choice || row.kind == Kind::component;
    };
    const std::span<const Row> rows = nodes::findByHost(pluginId::LumoraSubMaterial)->rows;
    for (const Row& row : nodes::findByHost(pluginId::LumoraMaterial)->rows) {
        if (!isValue(row)) continue;
        const GeData* value = source.GetDataInstance()->GetDataPointer(row.value);
        if (!value) continue;
        if (row.off == nodes::Off::zero && !getPrmBool(&source, row.toggle, true)) continue; // a new part begins at 0
        const auto place = std::ranges::find_if(rows, [&](const Row& other) {
            return isValue(other) && other.pin == row.pin && other.conversion == row.conversion;
        });
        if (place != rows.end()) target.GetDataInstance()->SetData(place->value, *value);
    }
}

// The layer's box looks like that of the material.
void copyBoxes(const BaseMaterial& material, BaseShader& sub) {
    using namespace boxLayoutEntry;
    const BaseContainer* from = material.GetDataInstance()->GetContainerInstance(nodeEntry::boxLayout);
    BaseContainer* to = sub.GetDataInstance()->GetContainerInstance(nodeEntry::boxLayout);
    if (!from || !to) return;
    to->SetString(boxRows, from->GetString(boxRows));
    to->SetBool(boxControlsShown, from->GetBool(boxControlsShown));
    to->SetVector(boxSize, from->GetVector(boxSize));
    to->SetInt32(boxMode, from->GetInt32(boxMode));
}

// ---- How much of a mix a layer covers: a number, or a texture

struct Share {
    Float number = 1;
    BaseShader* texture = nullptr;

    Bool is(Float value) const { return !texture && number == value; }
};

class ShareMath {
public:
    explicit ShareMath(BaseMaterial& owner) : math(owner) {}

    Share invert(const Share& share) const {
        if (!share.texture) return {1 - share.number};
        BaseShader* inverted = getShader(share.texture, nodes::invertTexture::texture);
        const Bool isInverse = inverted && share.texture->GetType() == pluginId::InvertTexture;
        return {0, isInverse ? inverted : math.invert(share.texture)};
    }
    Share multiply(const Share& left, const Share& right) const {
        if (left.is(1) || right.is(0)) return right;
        if (right.is(1) || left.is(0)) return left;
        if (!left.texture && !right.texture) return {left.number * right.number};
        return {0, math.multiply(getTexture(left), getTexture(right))};
    }
    // Nothing is left to cover where the divisor is 0.
    Share divide(const Share& dividend, const Share& divisor) const {
        if (divisor.is(1) || dividend.is(0)) return dividend;
        if (!dividend.texture && !divisor.texture) return {divisor.number > 0 ? dividend.number / divisor.number : 0};
        return {0, math.divide(getTexture(dividend), getTexture(divisor))};
    }

private:
    BaseShader* getTexture(const Share& share) const {
        return share.texture ? share.texture : math.makeNumber(share.number);
    }
    const TextureMath math;
};

// ---- The layers of a mix, from the top

struct Layer {
    BaseMaterial* material;
    Share cover; // of what lies below it; the lowest layer covers all
};

class LayerCollector {
public:
    explicit LayerCollector(BaseMaterial& composite) : composite(composite), shares(composite) {}

    // Of mixes that use each other again and again only so many that one sees it is too much.
    std::vector<Layer> collect(BaseMaterial* part) {
        if (!part || count > compositeParam::most || std::ranges::find(path, part) != path.end())
            return {}; // a mix that is a part of itself ends there
        if (part->GetType() != pluginId::LumoraMixMaterial) {
            ++count;
            return {{part, {}}};
        }
        path.push_back(part);
        std::vector<Layer> upper = collect(getPart(*part, mixParam::first));
        const std::vector<Layer> lower = collect(getPart(*part, mixParam::second));
        path.pop_back();
        if (!upper.empty() && !lower.empty()) thin(upper, getAmount(*part));
        upper.insert(upper.end(), lower.begin(), lower.end());
        return upper;
    }

private:
    static BaseMaterial* getPart(const BaseMaterial& mix, Int32 link) {
        return static_cast<BaseMaterial*>(getPrmLinkOfType(&mix, link, baseType::material));
    }
    Share getAmount(const BaseMaterial& mix) {
        BaseShader* texture = getShader(&mix, mixParam::amountLink);
        return texture ? Share{0, copyShader(texture, &composite, &copies)}
                       : Share{getPrmFloat(&mix, mixParam::amount, 0.5)};
    }

    // Together the layers cover only this much of what is to come below them.
    void thin(std::vector<Layer>& layers, const Share& amount) const {
        Share open; // what the layers above left so far
        for (Layer& layer : layers) {
            const Share full = layer.cover;
            layer.cover = shares.divide(shares.multiply(amount, shares.multiply(open, full)),
                                        shares.invert(shares.multiply(amount, shares.invert(open))));
            open = shares.multiply(open, shares.invert(full));
        }
    }

    BaseMaterial& composite;
    const ShareMath shares;
    ShaderCopies copies;
    std::vector<const BaseMaterial*> path;
    Int32 count = 0; // of the layers so far
};

} // namespace

void MatConverter::matToSubMaterial(const BaseMaterial* material, BaseShader* sub) {
    if (!material || !sub) return;
    const Int32 kind = getPrmInt(material, nodes::universalMaterial::kind, 0);
    copyValues(*material, *sub);
    sub->GetDataInstance()->SetInt32(nodes::subMaterial::kind, getSubKind(kind));

    ShaderCopies copies;
    for (const Channel& channel : kChannels) copyChannel(*material, *sub, channel, copies);
    using namespace nodes::materialKind;
    const Bool letsThrough = kind != glossy && kind != metallic && kind != toon;
    if (letsThrough && !getPrmBool(material, from::matte, false)) copyChannel(*material, *sub, kTransmission, copies);
    for (const auto& [from, to] : kSwitches) sub->GetDataInstance()->SetBool(to, getPrmBool(material, from, false));
    sub->GetDataInstance()->SetFloat(to::roundEdgeRadius, getPrmFloat(material, from::roundEdgeRadius, 1));
    copyBoxes(*material, *sub);
}

// The whole mix's own.
static void copyMixValues(const BaseMaterial& mix, BaseMaterial& composite) {
    BaseContainer& data = *composite.GetDataInstance();
    data.SetInt32(compositeParam::customAov, getPrmInt(&mix, mixParam::customAov, 0));
    data.SetInt32(compositeParam::customAovChannel, getPrmInt(&mix, mixParam::customAovChannel, 0));
    if (const BaseContainer* boxes = mix.GetDataInstance()->GetContainerInstance(nodeEntry::boxLayout))
        data.SetContainer(nodeEntry::boxLayout, *boxes);
    BaseShader* displacement = getShader(&mix, mixParam::displacement);
    if (!displacement || !getPrmBool(&mix, mixParam::displacementOn, false)) return;
    data.SetBool(compositeParam::displacementOn, true);
    connectShader(&composite, compositeParam::displacement, copyShader(displacement, &composite));
}

static Bool canBeLayer(Int32 type) {
    return type == pluginId::LumoraMaterial || type == materialType::standardMaterial || isForeignMaterial(type);
}

static String findObstacle(const std::vector<Layer>& layers) {
    if (layers.empty()) return "it holds no material";
    if (layers.size() > compositeParam::most)
        return "a composite has no more than " + numberText(Int32(compositeParam::most)) + " layers";
    for (const Layer& layer : layers)
        if (const Int32 type = layer.material->GetType(); !canBeLayer(type))
            return "\"" + layer.material->GetName() + "\" cannot be a layer";
    return {};
}

// Null: the mix stays.
BaseMaterial* MatConverter::mixToComposite(BaseMaterial& mix) {
    AutoFree<BaseMaterial> made(BaseMaterial::Alloc(pluginId::LumoraBlendMaterial));
    if (!made) return nullptr;
    const std::vector<Layer> layers = LayerCollector(*made).collect(&mix);
    if (const String obstacle = findObstacle(layers); !obstacle.IsEmpty()) {
        warn(&mix, "The mix stays one: " + obstacle + ".");
        return nullptr;
    }
    if (getAnimation(&mix)) warn(&mix, "The keys of the mix stay behind.");
    BaseMaterial* composite = insertMaterial(made.release(), mix);
    copyMixValues(mix, *composite);
    BaseContainer& data = *composite->GetDataInstance();
    data.SetInt32(compositeParam::count, Int32(layers.size()));

    const AutoFree<BaseDocument> aside(BaseDocument::Alloc()); // for what becomes a universal material first
    MatConverter parts(*this);
    parts.document = aside.get();
    Int32 place = Int32(layers.size());
    for (const auto& [source, cover] : layers) {
        --place;
        if (place > 0) {
            const Int32 mask = compositeParam::firstMask + 2 * place;
            data.SetFloat(mask + 1, cover.number);
            if (cover.texture) connectShader(composite, mask, cover.texture);
        }
        BaseShader* sub = addShaderToLink(composite, compositeParam::firstPart + place, pluginId::LumoraSubMaterial);
        if (!sub) continue;
        sub->SetName(source->GetName());
        if (getAnimation(source)) warn(source, "The keys of this material stay behind.");
        const Bool isUniversal = source->GetType() == pluginId::LumoraMaterial;
        matToSubMaterial(isUniversal ? source : parts.standardToMain(*source), sub);
        if (const BaseContainer* boxes = source->GetDataInstance()->GetContainerInstance(nodeEntry::boxLayout))
            sub->GetDataInstance()->SetContainer(nodeEntry::boxLayout, *boxes);
    }
    return composite;
}
