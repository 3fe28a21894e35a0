// The host's standard material, and those of another renderer, as universal materials.
#include "catalogues/foreignMaterial.h"
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/files/imageHeader.h"
#include "core/files/texturePath.h"
#include "core/log.h"
#include "core/nodes/container.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/shaderOwner.h"
#include "core/numberText.h"
#include "core/pluginPrefs.h"
#include "materials/matManager.h"
#include "materials/toEngine/hostMaterial.h"
#include "materials/toEngine/shaderTranslation.h"
#include "materials/toHost/matConverter.h"
#include "materials/toHost/textureMath.h"

#include <algorithm>
#include <set>

using Lumora::NodeType;
using namespace standardParam;

namespace {

namespace to = nodes::universalMaterial;

// ---- Shaders of the host that the module has too; others are copied

class ShaderConversion : public TextureMath {
public:
    ShaderConversion(BaseList2D& owner, const MatConverter& converter, Float imageGamma = 0)
        : TextureMath(owner), linearWorkflow(converter.linearWorkflow), imageGamma(imageGamma) {}

    BaseShader* convert(BaseShader* source, Bool asAlpha = false) const {
        if (!source) return nullptr;
        switch (source->GetType()) {
        case shaderType::bitmapShader:
            return convertBitmap(*source, asAlpha);
        case shaderType::fresnelShader:
            return convertFresnel(*source);
        case shaderType::fusionShader:
            return convertFusion(*source, asAlpha);
        case shaderType::filterShader:
            return convertFilter(*source, asAlpha);
        default:
            BaseShader* copy = copyShader(source, &owner);
            if (std::set<const BaseList2D*> seen; copy && imageGamma == 1) makeLinear(*copy, seen);
            return copy;
        }
    }

private:
    // The images below it. Those that are baked with their shader keep their colours.
    static void makeLinear(BaseList2D& shader, std::set<const BaseList2D*>& seen) {
        constexpr Int32 kLinear = 1;
        if (!seen.insert(&shader).second) return;
        if (shader.GetType() == shaderType::bitmapShader)
            shader.GetDataInstance()->SetInt32(bitmapShaderParam::colorProfile, kLinear);
        else if (std::ranges::count(hostCases, shader.GetType(), &ShaderCase::type))
            forEachTarget(&shader, [&](BaseList2D* input) { makeLinear(*input, seen); });
    }
    void convertInput(const BaseShader& source, Int32 from, BaseShader* target, Int32 link, Bool asAlpha) const {
        BaseShader* input = target ? convert(getShader(&source, from), asAlpha) : nullptr;
        if (input) connectShader(target, link, input);
    }
    BaseShader* convertFresnel(const BaseShader& source) const {
        BaseShader* falloff = make(pluginId::LumoraFalloffMap);
        if (falloff) falloff->GetDataInstance()->SetFloat(nodes::falloffMap::skew, getFresnelSkew(&source));
        return falloff;
    }
    BaseShader* convertFusion(const BaseShader& source, Bool asAlpha) const {
        using namespace fusionShaderParam;
        namespace to = nodes::textureMix;
        BaseShader* mix = make(pluginId::MixTexture);
        if (!mix) return nullptr;
        const Float strength = getPrmFloat(&source, amount, 1);
        if (getPrmBool(&source, useMask, false)) {
            BaseShader* mask = convert(getShader(&source, maskLink), asAlpha);
            if (mask && getPrmBool(&source, invertMask, false)) mask = invert(mask);
            if (mask) connectShader(mix, to::amountLink, weaken(mask, strength));
        }
        mix->GetDataInstance()->SetFloat(to::amount, strength);
        convertInput(source, blendLink, mix, to::second, asAlpha);
        convertInput(source, baseLink, mix, to::first, asAlpha);
        return getPrmBool(&source, invertOutput, false) ? invert(mix) : mix;
    }
    BaseShader* convertFilter(const BaseShader& source, Bool asAlpha) const {
        namespace to = nodes::colorCorrection;
        BaseShader* correction = make(pluginId::ColorCorrectionTexture);
        if (!correction) return nullptr;
        const HostFilter filter(source);
        BaseContainer& data = *correction->GetDataInstance();
        data.SetFloat(to::brightness, filter.brightness);
        data.SetFloat(to::hue, filter.hue);
        data.SetFloat(to::saturation, filter.saturation);
        data.SetFloat(to::contrast, filter.contrast);
        data.SetFloat(to::gamma, filter.gamma);
        convertInput(source, filterShaderParam::inputLink, correction, to::texture, asAlpha);
        return correction;
    }
    BaseShader* convertBitmap(const BaseShader& source, Bool asAlpha) const {
        using namespace nodes::imageTexture;
        constexpr Int32 kColor = 0, kAlpha = 2;
        BaseShader* image = make(pluginId::ImageTexture);
        if (!image) return nullptr;
        const Filename path = getPrmFilename(&source, bitmapShaderParam::file, {});
        BaseContainer& data = *image->GetDataInstance();
        data.SetString(fileText, path.GetString());
        data.SetFilename(file, path);
        data.SetFloat(nodes::imageTexture::gamma, imageGamma != 0 ? imageGamma : getImageGamma(source, linearWorkflow));
        data.SetFloat(power, pluginPrefs->texturePower);
        const Bool usesAlpha = asAlpha && mayHaveAlpha(resolveTexturePath(source.GetDocument(), path, {}, true));
        data.SetInt32(type, usesAlpha ? kAlpha : kColor);
        // Sequences and movies play on as before; both keep their timing alike.
        for (Int32 id = bitmapShaderParam::firstFrame; id <= bitmapShaderParam::rangeEnd; ++id)
            if (const GeData* value = source.GetDataInstance()->GetDataPointer(id)) data.SetData(id, *value);
        return image;
    }

    const Int32 linearWorkflow;
    const Float imageGamma; // instead of their own; 0: none
};

// ---- The standard material, channel by channel

class StandardConversion {
public:
    StandardConversion(const BaseMaterial& source, BaseMaterial& target, NodeType type, const MatConverter& converter)
        : source(source), target(target), data(*target.GetDataInstance()), type(type), converter(converter),
          shaders(target, converter) {}

    void convert() {
        convertColor();
        if (isOn(materialChannel::normal)) convertNormal();
        if (isOn(materialChannel::bump)) convertBump();
        convertReflectance();
        if (isOn(materialChannel::luminance)) convertLuminance();
        convertOpacity();
        if (isOn(materialChannel::displacement)) convertDisplacement();
        data.SetInt32(nodeEntry::arrangeOnce, 1);
    }

private:
    Bool isOn(Int32 channel) const { return source.GetChannelState(channel); }
    Float read(Int32 id, Float missing = 1) const { return getPrmFloat(&source, id, missing); }
    Vector readColor(Int32 id, Float factor) const { return toNew(getPrmVector(&source, id, Vector(1)) * factor); }
    Vector toNew(const Vector& color) const {
        return TransformColor(color,
                              converter.linearWorkflow == 0 ? colorCode::srgbToLinear : colorCode::colorUnchanged);
    }
    BaseShader* link(Int32 to, Int32 from) const {
        BaseShader* shader = shaders.convert(getShader(&source, from));
        if (shader) connectShader(&target, to, shader);
        return shader;
    }

    // The brightness counts twice, as it always did.
    void convertColor() {
        if (!isOn(materialChannel::color)) return data.SetVector(to::albedoColor, Vector());
        const Float brightness = read(colorBrightness);
        data.SetVector(to::albedoColor, readColor(color, brightness) * brightness);
        data.SetFloat(to::albedoMix, read(colorMix));
        BaseShader* texture = shaders.convert(getShader(&source, colorLink));
        const Int32 mode = getPrmInt(&source, colorMixMode, mixMode::normal);
        if (texture && mode != mixMode::normal) {
            texture = shaders.combine(texture, readColor(color, brightness), mode, read(colorMix));
            data.SetFloat(to::albedoMix, 1);
        }
        if (texture) connectShader(&target, to::albedoLink, texture);
    }

    // ---- Reflections

    std::vector<ReflectionLayer> getActiveLayers() const {
        std::vector<ReflectionLayer> layers;
        for (Int32 i = 0; isOn(materialChannel::reflectance) && i < source.GetReflectionLayerCount(); ++i)
            if (const auto layer = source.GetReflectionLayerIndex(i);
                layer && layer->flags & reflectionLayer::layerActive)
                layers.push_back(*layer);
        return layers;
    }

    void convertReflectance() {
        const std::vector<ReflectionLayer> layers = getActiveLayers();
        const Int32 last = layers.empty() ? -1 : layers.back().GetDataID();
        const Bool isLayered = layers.size() > 1 || (type == NodeType::diffuseMaterial && !layers.empty());
        data.SetFloat(to::roughness, last < 0 ? 0 : read(last + reflectionLayer::roughness, 0));
        if (isLayered) {
            data.SetFloat(to::dielectricIor, getReflectionIndex(source, -1)); // below the layers
            convertLayers(layers);
        } else if (type == NodeType::specularMaterial)
            convertShine(last, to::reflectionLink, to::reflectionColor, to::reflection, to::reflectionMix);
        else if (type == NodeType::glossyMaterial)
            convertShine(last, to::specularLink, to::specularColor, to::specular, to::specularMix);
    }

    void convertShine(Int32 layer, Int32 toLink, Int32 toColor, Int32 toNumber, Int32 toMix) {
        using namespace reflectionLayer;
        data.SetFloat(to::dielectricIor, getReflectionIndex(source, layer));
        data.SetVector(toColor, layer < 0 ? Vector(1)
                                          : readColor(layer + reflectionLayer::color,
                                                      read(layer + brightness) * read(layer + multiplier)));
        data.SetFloat(toNumber, 0);
        data.SetFloat(toMix, layer < 0 ? 0 : read(layer + mix));
        if (layer < 0) return;
        link(toLink, layer + reflectionLayer::link);
        if (BaseShader* texture = shaders.convert(getShader(&source, layer + reflectionLayer::roughnessLink)))
            connectShader(&target, to::roughnessLink,
                          shaders.weaken(texture, read(layer + reflectionLayer::roughness, 0)));
    }

    void convertLayers(const std::vector<ReflectionLayer>& layers) {
        using namespace nodes::materialLayer;
        BaseShader* group = addShaderToLink(&target, to::layerLink, pluginId::MaterialLayer);
        if (!group) return;
        data.SetBool(to::layerOn, true);
        group->GetDataInstance()->SetInt32(kind, nodes::layerKind::layerGroup);
        group->GetDataInstance()->SetInt32(count, Int32(layers.size()));
        for (std::size_t i = 0; i < layers.size(); ++i) {
            BaseShader* layer = addShaderToLink(group, firstLayer + Int32(i), pluginId::MaterialLayer);
            if (!layer) continue;
            const Int32 from = layers[i].GetDataID();
            layer->SetName(layers[i].name);
            const Bool isDiffuse = isDiffuseLayer(getPrmInt(&source, from + reflectionLayer::type, 0));
            layer->GetDataInstance()->SetInt32(kind, isDiffuse ? nodes::layerKind::diffuseLayer
                                                               : nodes::layerKind::specularLayer);
            layer->GetDataInstance()->SetInt32(brdf, getModel(from));
            copyLayerValues(from, isDiffuse ? diffuse : specular, *layer->GetDataInstance());
            convertLayerTextures(from, isDiffuse ? diffuseLink : specularLink, *layer);
        }
    }

    // The layer's numbers count only without a texture.
    void convertLayerTextures(Int32 from, Int32 toColor, BaseShader& layer) const {
        using namespace reflectionLayer;
        namespace to = nodes::materialLayer;
        const ShaderConversion within(layer, converter, kLayerGamma);
        const auto translate = [&](Int32 link) { return within.convert(getShader(&source, from + link)); };
        const auto getMode = [&](Int32 id) { return getPrmInt(&source, from + id, mixMode::normal); };
        const Vector coverColor = readColor(from + opacityColor, read(from + opacityBrightness));
        const Bool isGrey = coverColor.x == coverColor.y && coverColor.y == coverColor.z;
        BaseShader* cover =
            within.combine(translate(opacityLink), coverColor, getMode(opacityMixMode), read(from + opacityMix));
        if (!cover && !isGrey) cover = within.makeColor(coverColor); // which a number cannot hold
        const std::pair<Int32, BaseShader*> textures[] = {
            {toColor, within.combine(translate(reflectionLayer::link),
                                     readColor(from + reflectionLayer::color, read(from + brightness)),
                                     getMode(reflectionLayer::mixMode), read(from + mix))},
            {to::opacityLink, cover},
            {to::roughnessLink,
             within.weaken(translate(reflectionLayer::roughnessLink), read(from + reflectionLayer::roughness, 0))},
            {to::bumpLink, getShader(&target, nodes::universalMaterial::bumpLink)},
            {to::normalLink, getShader(&target, nodes::universalMaterial::normalLink)}};
        for (const auto& [link, texture] : textures)
            if (texture) connectShader(&layer, link, texture);
        if (getPrmInt(&source, from + fresnelMode, 0) != fresnelByIndex) return;
        if (BaseShader* index = translate(fresnelIndexLink))
            connectShader(&layer, to::iorMapLink,
                          within.weaken(index, kLargestFresnelIndex - getReflectionIndex(source, from)));
    }

    void copyLayerValues(Int32 from, Int32 toColor, BaseContainer& layer) const {
        using namespace reflectionLayer;
        namespace to = nodes::materialLayer;
        layer.SetVector(toColor, readColor(from + reflectionLayer::color, read(from + brightness)));
        layer.SetFloat(to::roughness, read(from + reflectionLayer::roughness, 0));
        const Vector cover = readColor(from + opacityColor, read(from + opacityBrightness));
        layer.SetFloat(to::opacity, (cover.x + cover.y + cover.z) / 3);
        layer.SetFloat(to::ior, getReflectionIndex(source, from));
    }

    Int32 getModel(Int32 layer) const {
        constexpr std::pair<Int32, Int32> kModels[] = {{2, 1}, {3, 2}, {5, 3}}; // Beckmann, GGX, Ward
        const Int32 hostType = getPrmInt(&source, layer + reflectionLayer::type, 0);
        const auto* found = std::ranges::find(kModels, hostType, &std::pair<Int32, Int32>::first);
        return found == std::end(kModels) ? 0 : found->second;
    }

    // ---- Light

    void convertLuminance() {
        using namespace nodes::textureEmission;
        const BaseShader* shader = getShader(&source, luminanceLink);
        if (shader && shader->GetType() == shaderType::subsurfaceShader) return convertSubsurface(*shader);
        BaseShader* emission = addShaderToLink(&target, to::emissionLink, pluginId::TextureEmission);
        if (!emission) return;
        emission->GetDataInstance()->SetFloat(power, read(luminanceBrightness) * pluginPrefs->luminanceMultiplier);
        emission->GetDataInstance()->SetBool(surfaceBrightness, true); // as bright on large objects as on small ones
        const Vector light = toNew(getPrmVector(&source, luminance, Vector()));
        const ShaderConversion within(*emission, converter);
        if (BaseShader* shown = within.convert(getShader(&source, luminanceLink)))
            connectShader(emission, texture, within.mixOver(light, shown, read(luminanceMix)));
        else
            addRgbSpectrumToLink(emission, texture, light);
    }

    void convertSubsurface(const BaseShader& shader) {
        using namespace subsurfaceShaderParam;
        const Vector depth(getPrmFloat(&shader, depthRed, 1), getPrmFloat(&shader, depthGreen, 1),
                           getPrmFloat(&shader, depthBlue, 1));
        const Float length = depth.GetLength();
        data.SetVector(to::transmissionColor, Vector(1));
        BaseShader* medium = addShaderToLink(&target, to::mediumLink, pluginId::RandomWalkMedium);
        if (!medium) return;
        addRgbSpectrumToLink(medium, nodes::randomWalk::radiusLink,
                             depth * (getPrmFloat(&shader, scale, 1) * converter.unitScale));
        medium->GetDataInstance()->SetFloat(nodes::randomWalk::density, length);
        const Vector tint = getPrmVector(&shader, subsurfaceShaderParam::color, {});
        medium->GetDataInstance()->SetVector(nodes::randomWalk::albedo, length > 0 ? tint * depth / length : Vector());
    }

    // ---- What shows through

    void convertOpacity() {
        const Bool isClear = isOn(materialChannel::transparency);
        BaseShader *alpha = isOn(materialChannel::alpha) ? convertAlpha() : nullptr, *solid = nullptr;
        if (isClear && type == NodeType::specularMaterial)
            convertGlass();
        else if (isClear)
            solid = convertTransparency(alpha != nullptr);
        BaseShader* opacity = alpha && solid ? shaders.multiply(alpha, solid) : alpha ? alpha : solid;
        if (opacity) connectShader(&target, to::opacityLink, opacity);
    }

    BaseShader* convertAlpha() {
        const Bool isInverse =
            getPrmBool(&source, alphaInvert, false) &&
            (getPrmBool(&source, alpha1012, false) || getPrmVector(&source, alphaColor, Vector(1)) != Vector(1));
        BaseShader* alpha = shaders.convert(getShader(&source, alphaLink), getPrmBool(&source, alphaFromImage, false));
        return isInverse ? shaders.invert(alpha) : alpha;
    }

    // What stays solid; none when the material's own colour of the opacity says it.
    BaseShader* convertTransparency(Bool asTexture) {
        const Vector clear = readColor(transparency, read(transparencyBrightness));
        const Int32 mode = getPrmInt(&source, transparencyMixMode, mixMode::normal);
        BaseShader* texture = shaders.convert(getShader(&source, transparencyLink));
        if (asTexture && !texture) return shaders.invert(shaders.makeColor(clear));
        if (asTexture || mode != mixMode::normal)
            texture = shaders.combine(texture, clear, mode, read(transparencyMix));
        else
            data.SetFloat(to::opacityMix, read(transparencyMix));
        if (!asTexture) {
            data.SetVector(to::opacityColor, Vector(1) - clear);
            data.SetFloat(to::opacity, 0); // else black would count as opaque
        }
        return shaders.invert(texture);
    }

    // One that has a reflection is as rough as that.
    void convertGlass() {
        data.SetFloat(to::dielectricIor, read(refractionIndex));
        convertAbsorption();
        if (getActiveLayers().size() != 1)
            data.SetFloat(to::roughness, read(transparencyRoughness, 0) * kGlassRoughness);
        const Vector clear = readColor(transparency, read(transparencyBrightness));
        if (BaseShader* texture = shaders.convert(getShader(&source, transparencyLink)))
            connectShader(&target, to::transmissionLink,
                          shaders.combine(texture, clear, getPrmInt(&source, transparencyMixMode, mixMode::normal),
                                          read(transparencyMix)));
        else
            data.SetVector(to::transmissionColor, clear);
    }

    void convertAbsorption() {
        using namespace nodes::absorptionMedium;
        const Vector shade = getPrmVector(&source, absorptionColor, Vector(1));
        BaseShader* medium =
            shade != Vector(1) ? addShaderToLink(&target, to::mediumLink, pluginId::AbsorptionMedium) : nullptr;
        if (!medium) return;
        const Float distance = read(absorptionDistance) * converter.unitScale;
        if (distance > 0) medium->GetDataInstance()->SetFloat(density, 1 / distance);
        addRgbSpectrumToLink(medium, absorption, toNew(shade));
    }

    // ---- The surface's form

    void convertBump() {
        if (BaseShader* relief = shaders.convert(getShader(&source, bumpLink)))
            connectShader(&target, to::bumpLink, shaders.weaken(relief, read(bumpStrength, 0)));
    }

    void convertNormal() {
        BaseShader* normal = link(to::normalLink, normalLink);
        if (normal && normal->GetType() == pluginId::ImageTexture)
            normal->GetDataInstance()->SetFloat(nodes::imageTexture::power, read(normalStrength, 0));
    }

    void convertDisplacement() {
        using namespace nodes::displacement;
        constexpr Int32 kFromMiddle = 1;
        if (!getShader(&source, displacementLink)) return;
        BaseShader* displacement = addShaderToLink(&target, to::displacementLink, pluginId::LumoraDisplacement);
        if (!displacement) return;
        if (BaseShader* relief =
                ShaderConversion(*displacement, converter).convert(getShader(&source, displacementLink)))
            connectShader(displacement, texture, relief);
        BaseContainer& values = *displacement->GetDataInstance();
        values.SetFloat(height, read(displacementStrength) * read(displacementHeight, 0.1));
        values.SetInt32(detail, getReliefDetail());
        const Int32 direction = getPrmInt(&source, displacementType, 0);
        if (direction == 0 || direction == kFromMiddle) values.SetFloat(middle, direction == kFromMiddle ? 0.5 : 0);
    }

    const BaseMaterial& source;
    BaseMaterial& target;
    BaseContainer& data;
    const NodeType type;
    const MatConverter& converter;
    const ShaderConversion shaders;
};

// ---- The other renderer's layered material

void convertForeign(const BaseMaterial& source, BaseMaterial& target, NodeType type, const MatConverter& converter) {
    namespace from = foreignParam;
    const Vector kUntold(0.7); // the engine's own grey
    const Bool isGlass = type == NodeType::specularMaterial;
    const ShaderConversion shaders(target, converter);
    BaseContainer& data = *target.GetDataInstance();
    const auto isOn = [&](Int32 id) { return getPrmBool(&source, id, false); };
    const auto read = [&](Int32 id, Float missing) { return getPrmFloat(&source, id, missing); };
    const auto link = [&](Int32 to, Int32 from) {
        if (BaseShader* shader = shaders.convert(getShader(&source, from))) connectShader(&target, to, shader);
    };
    const auto shine = [&](const Vector& color, Float amount, Int32 from, Float index, Float rough) {
        data.SetVector(to::specularColor, color);
        data.SetFloat(to::specular, 0);
        data.SetFloat(to::specularMix, amount);
        link(to::specularLink, from);
        data.SetFloat(to::dielectricIor, index);
        data.SetFloat(to::roughness, rough);
    };
    if (isOn(from::diffuseOn)) {
        data.SetVector(to::albedoColor, getPrmVector(&source, from::diffuse, Vector()) * read(from::diffuseFactor, 1));
        data.SetFloat(to::albedoMix, read(from::diffuseMix, 1));
        link(to::albedoLink, from::diffuseLink);
    } else {
        const Bool isMetal = type == NodeType::glossyMaterial && !isOn(from::refractionOn) &&
                             (isOn(from::reflectionOn) || isOn(from::specularOn));
        data.SetVector(to::albedoColor, isMetal ? Vector() : kUntold);
    }
    if (const BaseShader* image = isOn(from::refractionOn) ? getShader(&source, from::refractionLink) : nullptr) {
        if (image->GetType() == shaderType::bitmapShader)
            addImageTextureToLink(&target, to::opacityLink,
                                  getPrmFilename(image, bitmapShaderParam::file, {}).GetString());
    } else if (isOn(from::diffuseOn)) {
        const Float clear = read(from::clearMix, 0);
        const Vector solid = getPrmVector(&source, from::clearColor, Vector(1)) * (1 - clear);
        if (solid != Vector(1) || getShader(&source, from::clearLink)) {
            data.SetVector(to::opacityColor, solid);
            data.SetFloat(to::opacity, 0); // for a colour that is black
            data.SetFloat(to::opacityMix, read(from::clearMix, 1));
            link(to::opacityLink, from::clearLink);
        }
    }
    if (isOn(from::bumpOn)) {
        const Float amount = read(from::bumpAmount, 1);
        const Bool isNormal = getPrmInt(&source, from::bumpKind, 0) != 0;
        BaseShader* relief = shaders.convert(getShader(&source, from::bumpLink));
        if (relief && isNormal && relief->GetType() == pluginId::ImageTexture)
            relief->GetDataInstance()->SetFloat(nodes::imageTexture::power, amount);
        if (relief)
            connectShader(&target, isNormal ? to::normalLink : to::bumpLink,
                          isNormal ? relief : shaders.weaken(relief, amount));
    }
    if (isOn(from::reflectionOn)) {
        shine(getPrmVector(&source, from::reflectionColor, Vector(1)) * read(from::reflectionFactor, 1),
              read(from::reflectionMix, 1), from::reflectionLink, isGlass ? from::kUsualIndex : 1, 0);
    } else if (isOn(from::specularOn)) {
        shine(getPrmVector(&source, from::specular, Vector()) * read(from::specularFactor, 0),
              read(from::specularMix, 0), from::specularLink,
              Float32(isOn(from::ownIndex) ? read(from::specularIndex, 1) : from::kUsualIndex),
              1 - read(from::gloss, 1));
        data.SetFloat(to::roughnessMix, read(from::glossMix, 1));
        link(to::roughnessLink, from::glossLink);
    } else if (isGlass) {
        data.SetFloat(to::dielectricIor, from::kUsualIndex);
    } else {
        data.SetFloat(to::specular, 0);
    }
    if (isGlass) data.SetVector(to::transmissionColor, Vector(1)); // its colour is unknown
}

} // namespace

BaseMaterial* MatConverter::standardToMain(BaseMaterial& source) {
    BaseMaterial* target = insertMaterial(BaseMaterial::Alloc(pluginId::LumoraMaterial), source);
    if (!target) return nullptr;
    logPrint(isForeignMaterial(source.GetType())
                 ? "vrayToStandart TYPE=" + source.GetTypeName() + "  tp:" + numberText(source.GetType())
                 : "Create:" + target->GetTypeName());
    const NodeType type = MatManager().getApiMatType(&source);
    using namespace nodes::materialKind;
    target->GetDataInstance()->SetInt32(to::kind, type == NodeType::glossyMaterial     ? glossy
                                                  : type == NodeType::specularMaterial ? specular
                                                                                       : diffuse);
    if (source.GetType() == materialType::standardMaterial)
        StandardConversion(source, *target, type, *this).convert();
    else if (isForeignMaterial(source.GetType()))
        convertForeign(source, *target, type, *this);
    return target;
}
