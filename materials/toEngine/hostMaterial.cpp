// The host's standard material, channel by channel, as a diffuse, glossy or specular material of the engine.
#include "materials/toEngine/hostMaterial.h"

#include "core/bakeSettings.h"
#include "core/nodes/parameter.h"
#include "core/pluginPrefs.h"
#include "materials/toEngine/colorNodes.h"
#include "materials/toEngine/shaderBaking.h"
#include "materials/toEngine/shaderTranslation.h"

#include <algorithm>
#include <bit>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;
using namespace standardParam;

namespace {

class StandardMaterial : MaterialConversion {
public:
    using MaterialConversion::MaterialConversion;

    void convert() {
        convertColor();
        if (isOn(materialChannel::luminance)) convertLuminance();
        ApiNode* const alpha = isOn(materialChannel::alpha) ? convertAlpha() : nullptr;
        ApiNode* const clear = isOn(materialChannel::transparency) ? convertTransparency() : nullptr;
        connect(Pin::opacity, alpha && clear ? multiply(clear, alpha, opacitySlot) : alpha ? alpha : clear);
        if (isOn(materialChannel::bump)) convertBump();
        if (isOn(materialChannel::displacement)) convertDisplacement();
        if (isOn(materialChannel::normal)) convertNormal();
        if (isOn(materialChannel::reflectance)) convertReflectance();
        releaseOtherPins();
    }

private:
    // Of nodes that stand for no parameter.
    enum Slot : Int32 {
        reflectionSlot = 2500,
        bumpSlot = 4010,
        bumpStrengthSlot,
        groupSlot = 4100,
        firstLayerSlot = 4110,
        slotsOfLayer = 20,
        roughnessSlot = 8021,
        opacitySlot,
        clearSlot,
        roughnessMapSlot
    };

    Bool isOn(Int32 channel) const { return material.GetChannelState(channel); }
    Bool is(NodeType type) const { return node.type() == type; }
    Vector readColor(Int32 id, const Vector& missing, Float factor) const {
        return TransformColor(getPrmVector(&material, id, missing) * factor, record.running.colorTransform);
    }
    ApiNode* make(Int32 slot, NodeType type) const { return manager.getOrCreateNode(record, nullptr, slot, type); }
    ApiNode* multiply(ApiNode* first, ApiNode* second, Int32 slot) const {
        ApiNode* product = make(slot, NodeType::multiplyTexture);
        if (!product) return second;
        connectNode(*product, Pin::texture1, first);
        connectNode(*product, Pin::texture2, second);
        return product;
    }
    ApiNode* invert(ApiNode* input, Int32 slot) const {
        ApiNode* inverse = make(slot, NodeType::invertTexture);
        if (!inverse) return input;
        connectNode(*inverse, Pin::texture, input);
        return inverse;
    }

    void convertColor() const {
        if (!node.hasPin(Pin::diffuse)) return;
        if (!isOn(materialChannel::color)) {
            setInnerValue(node, Pin::diffuse, NodeType::rgbSpectrum, Vector());
            return;
        }
        const StdChannel channel{colorLink, color, colorMix, read(colorBrightness, 1), colorMixMode};
        if (ApiNode* input = convertStdChannel(manager, &material, record, channel))
            connectNode(node, Pin::diffuse, input);
    }

    // ---- Light from within

    void convertLuminance() {
        const BaseShader* shader = getShader(&material, luminanceLink);
        if (shader && shader->GetType() == shaderType::subsurfaceShader) return convertSubsurface(*shader);
        ApiNode* emission = make(luminance, NodeType::textureEmission);
        if (!emission) return;
        const Vector light = readColor(luminance, {}, 1); // its brightness is the lamp's power
        connectNode(
            *emission, Pin::emissionTexture,
            shader ? mixColorTexture(manager, record, luminance, translate(luminanceLink), read(luminanceMix, 1), light)
                   : getRgbNode(manager, record, luminance, light));
        setPin(*emission, Pin::power, read(luminanceBrightness, 1));
        setInnerValue(*emission, Pin::distribution, NodeType::floatTexture, pluginPrefs->luminanceMultiplier);
        record.hostShaderWay = getHostShaderWay();
        if (is(NodeType::diffuseMaterial)) connect(Pin::emission, emission);
    }

    void convertSubsurface(const BaseShader& shader) {
        using namespace subsurfaceShaderParam;
        constexpr Float kStep = 4;
        ApiNode* medium = make(luminanceLink, NodeType::randomWalkMedium);
        if (!medium) return;
        const Vector depth(getPrmFloat(&shader, depthRed, 1), getPrmFloat(&shader, depthGreen, 1),
                           getPrmFloat(&shader, depthBlue, 1));
        const Float length = depth.GetLength();
        const Vector tint = getPrmVector(&shader, subsurfaceShaderParam::color, {});
        setPin(*medium, Pin::stepLength, kStep);
        if (ApiNode* density = medium->connectedNode(Pin::scale)) setAttribute(*density, Attribute::value, length);
        MatManager::setColorPin(medium, Pin::radius,
                                depth * (getPrmFloat(&shader, subsurfaceShaderParam::scale, 1) * manager.unitScale));
        MatManager::setColorPin(medium, Pin::albedo, length > 0 ? tint * depth / length : Vector());
        connect(Pin::medium, medium);
        MatManager::setColorPin(&node, Pin::transmission, Vector(1));
        fill(Pin::transmission);
    }

    // ---- What shows through

    ApiNode* convertAlpha() const {
        record.running.alphaImages = getPrmBool(&material, alphaFromImage, false);
        ApiNode* alpha = translate(alphaLink);
        record.running.alphaImages = false;
        const Bool isInverse =
            getPrmBool(&material, alphaInvert, false) &&
            (getPrmBool(&material, alpha1012, false) || getPrmVector(&material, alphaColor, Vector(1)) != Vector(1));
        return alpha && isInverse ? invert(alpha, alphaLink) : alpha;
    }

    // What is left opaque; none where the material refracts instead.
    ApiNode* convertTransparency() {
        const StdChannel channel{transparencyLink, transparency, transparencyMix, read(transparencyBrightness, 1),
                                 transparencyMixMode};
        ApiNode* clear = convertStdChannel(manager, &material, record, channel);
        const Float index = read(refractionIndex, 1);
        if (!is(NodeType::specularMaterial) || index == 1) return clear ? invert(clear, clearSlot) : nullptr;

        connect(Pin::transmission, clear);
        setPin(node, Pin::indexOfRefraction, index);
        const Float distance = read(absorptionDistance, 1) * manager.unitScale;
        if (getPrmVector(&material, absorptionColor, Vector(1)) != Vector(1)) {
            if (ApiNode* medium = make(absorptionColor, NodeType::absorptionMedium)) {
                MatManager::setColorPin(medium, Pin::absorption, readColor(absorptionColor, Vector(1), 1));
                if (distance != 0) setPin(*medium, Pin::scale, 1 / distance);
                connect(Pin::medium, medium);
            }
        }
        setInnerValue(node, Pin::roughness, NodeType::floatTexture, read(transparencyRoughness, 0) * kGlassRoughness);
        fill(Pin::roughness);
        return nullptr;
    }

    // ---- The surface's form

    void convertBump() {
        ApiNode* height = translate(bumpLink);
        if (!height) return;
        ApiNode* strength = manager.getFloatValueNode(record, bumpStrengthSlot, Float32(read(bumpStrength, 0)));
        if (strength && strength->name() != "bump_pow") strength->setName("bump_pow");
        bump = multiply(strength, height, bumpSlot);
        connect(Pin::bump, bump);
    }

    void convertDisplacement() {
        constexpr Float kFromMiddle = 0.5;
        BaseShader* shader = asTexture(getShader(&material, displacementLink), record);
        ApiNode* displacement = shader ? make(displacementLink, NodeType::textureDisplacement) : nullptr;
        if (!displacement) return;
        record.running.displaces = true;
        if (ApiNode* height = convertLumoraNodes(manager, displacement, Pin::texture, shader, &record))
            connectNode(*displacement, Pin::texture, height);
        record.running.displaces = false;
        record.hostShaderWay = getHostShaderWay(); // the size of baked images is the level of detail
        setPin(*displacement, Pin::amount,
               read(displacementStrength, 1) * read(displacementHeight, 0.1) * manager.unitScale);
        setPin(*displacement, Pin::levelOfDetail, getReliefDetail());
        const Int32 type = getPrmInt(&material, displacementType, 0);
        if (type == 0 || type == 1) setPin(*displacement, Pin::midLevel, type * kFromMiddle);
        connect(Pin::displacement, displacement);
    }

    void convertNormal() {
        normal = translate(normalLink);
        if (!normal) return;
        if (normal->type() == NodeType::imageTexture)
            connectNode(*normal, Pin::power,
                        manager.getFloatValueNode(record, normalLink, Float32(read(normalStrength, 0))));
        connect(Pin::normal, normal);
    }

    // ---- Reflections

    void convertReflectance() {
        std::vector<Int32> layers; // where their parameters begin
        for (Int32 i = 0; i < material.GetReflectionLayerCount(); ++i)
            if (const auto layer = material.GetReflectionLayerIndex(i);
                layer && layer->flags & reflectionLayer::layerActive)
                layers.push_back(layer->GetDataID());
        if (layers.size() == 1 && !is(NodeType::diffuseMaterial)) {
            convertOnlyLayer(layers[0]);
            return;
        }
        ApiNode* group = make(groupSlot, NodeType::layerGroup);
        if (!group) return;
        record.running.imageGamma = kLayerGamma;
        if (setAttribute(*group, Attribute::inputCount, Int32(layers.size()))) group->evaluate();
        for (std::size_t i = 0; i < layers.size(); ++i)
            connectNode(*group, Int32(i), convertLayer(layers[i], firstLayerSlot + slotsOfLayer * Int32(i)));
        record.running.imageGamma = 0;
        connect(Pin::materialLayer, group);
    }

    void convertOnlyLayer(Int32 layer) {
        using namespace reflectionLayer;
        const Vector shine = readColor(layer + reflectionLayer::color, Vector(1),
                                       read(layer + multiplier, 1) * read(layer + brightness, 1));
        ApiNode* input = getPrmLink(&material, layer + reflectionLayer::link)
                             ? mixColorTexture(manager, record, reflectionSlot,
                                               translate(layer + reflectionLayer::link), read(layer + mix, 1), shine)
                             : getRgbNode(manager, record, reflectionSlot, shine);
        connect(is(NodeType::glossyMaterial) ? Pin::specular : Pin::reflection, input);
        if (is(NodeType::glossyMaterial)) // that of glass is its refraction's
            setPin(node, Pin::indexOfRefraction, getReflectionIndex(material, layer));
        ApiNode* rough = manager.getFloatValueNode(record, roughnessSlot, Float32(read(layer + roughness, 0)));
        ApiNode* texture = translate(layer + roughnessLink);
        connect(Pin::roughness, texture ? multiply(rough, texture, roughnessMapSlot) : rough);
    }

    ApiNode* convertLayer(Int32 data, Int32 slot) const {
        using namespace reflectionLayer;
        const Int32 hostType = getPrmInt(&material, data + reflectionLayer::type, 0);
        const Bool isDiffuse = isDiffuseLayer(hostType);
        ApiNode* layer = make(slot, isDiffuse ? NodeType::diffuseLayer : NodeType::specularLayer);
        if (!layer) return nullptr;
        connectNode(*layer, isDiffuse ? Pin::diffuse : Pin::specular,
                    convertStdChannel(manager, &material, record,
                                      {data + reflectionLayer::link, data + reflectionLayer::color, data + mix,
                                       read(data + brightness, 0), data + reflectionLayer::mixMode}));
        connectNode(*layer, Pin::opacity,
                    convertStdChannel(manager, &material, record,
                                      {data + opacityLink, data + opacityColor, data + opacityMix,
                                       read(data + opacityBrightness, 0), data + opacityMixMode}));
        connectNode(*layer, Pin::bump, bump);
        connectNode(*layer, Pin::normal, normal);
        if (layer->hasPin(Pin::roughness)) convertRoughness(*layer, data, slot + 4);
        if (layer->hasPin(Pin::brdfModel)) {
            constexpr Int32 kModels[] = {1, 2, 0, 3}, kFirst = 2; // Beckmann and those behind it
            if (hostType >= kFirst && hostType < kFirst + std::ssize(kModels))
                setPin(*layer, Pin::brdfModel, kModels[hostType - kFirst]);
        }
        const Float index = getReflectionIndex(material, data);
        if (layer->hasPin(Pin::indexOfRefraction)) setPin(*layer, Pin::indexOfRefraction, index);
        if (getPrmInt(&material, data + fresnelMode, 0) == fresnelByIndex)
            convertIndexMap(*layer, data, index, slot + 5);
        return layer;
    }

    void convertRoughness(ApiNode& layer, Int32 data, Int32 slot) const {
        const Float rough = read(data + reflectionLayer::roughness, 0);
        ApiNode* texture = translate(data + reflectionLayer::roughnessLink);
        ApiNode* mix = texture ? make(slot, NodeType::mixTexture) : nullptr;
        if (!mix) {
            setInnerValue(layer, Pin::roughness, NodeType::floatTexture, rough);
            return;
        }
        setInnerValue(*mix, Pin::amount, NodeType::floatTexture, rough);
        setInnerValue(*mix, Pin::texture1, NodeType::floatTexture, 0.0);
        connectNode(*mix, Pin::texture2, texture);
        connectNode(layer, Pin::roughness, mix);
    }

    void convertIndexMap(ApiNode& layer, Int32 data, Float index, Int32 slot) const {
        ApiNode* texture = translate(data + reflectionLayer::fresnelIndexLink);
        ApiNode* map = texture ? make(slot, NodeType::multiplyTexture) : nullptr;
        if (!map) return;
        connectNode(*map, Pin::texture1, texture);
        setInnerValue(*map, Pin::texture2, NodeType::floatTexture, kLargestFresnelIndex - index);
        connectNode(layer, Pin::iorMap, map);
    }

    ApiNode *bump = nullptr, *normal = nullptr; // also those of the layers
};

} // namespace

Int32 getReliefDetail() {
    const Int32 edge = shdTextSize;
    return edge >= 2 ? Int32(std::bit_width(UInt32(edge))) - 1 : 0;
}

Bool isDiffuseLayer(Int32 reflectionType) {
    constexpr Int32 kLambert = 7, kOrenNayar = 8;
    return reflectionType == kLambert || reflectionType == kOrenNayar;
}

Float getReflectionIndex(const BaseMaterial& material, Int32 layer) {
    using namespace reflectionLayer;
    constexpr Float kUsual = 1.5, kMirror = 1;         // which reflects alike from all sides
    constexpr Int32 kFirstMirror = 2, kLastMirror = 5; // the others only have highlights
    if (layer < 0) return kUsual;
    if (getPrmInt(&material, layer + fresnelMode, 0) == fresnelByIndex)
        return getPrmFloat(&material, layer + fresnelIndex, kUsual);
    const Int32 type = getPrmInt(&material, layer + reflectionLayer::type, 0);
    return type >= kFirstMirror && type <= kLastMirror ? kMirror : kUsual;
}

void convertStandardMaterial(MatManager& manager, BaseMaterial* material, MatRecord& record) {
    if (!record.apiMat || material->GetName() == "__LumoraTemp__") return; // the node editor's
    record.running.colorTransform = manager.linearWorkflow == 0 ? colorCode::srgbToLinear : colorCode::colorUnchanged;
    StandardMaterial(manager, *material, record).convert();
}
