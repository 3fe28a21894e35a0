// Materials of other renderers: their main colours, reflections and bumps.
#include "catalogues/foreignMaterial.h"
#include "core/files/texturePath.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/pluginPrefs.h"
#include "materials/toEngine/colorNodes.h"
#include "materials/toEngine/hostMaterial.h"
#include "materials/toEngine/imageTextures.h"
#include "materials/toEngine/shaderBaking.h"
#include "materials/toEngine/shaderTranslation.h"

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;
using namespace foreignParam;

namespace {

class ForeignMaterial : MaterialConversion {
public:
    using MaterialConversion::MaterialConversion;

    // One colour, from a texture or a ramp.
    void convertPlain() {
        constexpr Int32 kTextures[] = {3000, 3001}, kRamp = 3139, kSlot = 2100;
        ApiNode* color = nullptr;
        for (const Int32 link : kTextures)
            if (getShader(&material, link)) {
                color = translate(link);
                break;
            }
        if (!color) {
            const auto* ramp = material.GetDataInstance()->GetCustomData<Gradient>(kRamp);
            if (!ramp || ramp->GetKnotCount() == 0) return;
            color = getRgbNode(manager, record, kSlot, ramp->GetKnot(0).color);
        }
        connect(Pin::diffuse, color);
    }

    void convertLayered() {
        const Bool hasDiffuse = isOn(diffuseOn);
        ApiNode* opacity = nullptr;
        if (hasDiffuse) {
            connect(Pin::diffuse,
                    mixed(diffuse, diffuseLink, diffuseMix, readColor(diffuse, {}) * read(diffuseFactor, 1)));
            const Float clear = read(clearMix, 0);
            opacity = mixed(clearColor, clearLink, clearMix, readColor(clearColor, Vector(1)) * (1 - clear));
        }
        if (isOn(refractionOn) && getPrmLink(&material, refractionLink)) opacity = getImage(refractionLink);

        const Bool isGlass = node.type() == NodeType::specularMaterial;
        if (isGlass) { // clear, since nothing tells its colour
            MatManager::setColorPin(&node, Pin::transmission, Vector(1));
            fill(Pin::transmission);
        }

        ApiNode *reflection = nullptr, *roughness = nullptr;
        Float index = isGlass ? kUsualIndex : 1;
        if (isOn(reflectionOn)) {
            reflection = mixed(reflectionColor, reflectionLink, reflectionMix,
                               readColor(reflectionColor, Vector(1)) * read(reflectionFactor, 1));
        } else if (isOn(specularOn)) {
            reflection =
                mixed(specular, specularLink, specularMix, readColor(specular, {}) * read(specularFactor, 0), 0);
            roughness = mixed(gloss, glossLink, glossMix, Vector(1 - read(gloss, 1)));
            index = isOn(ownIndex) ? read(specularIndex, 1) : kUsualIndex;
        }
        // A metal has no colour below its shine.
        if (reflection && !hasDiffuse && !isOn(refractionOn) && node.hasPin(Pin::specular))
            connect(Pin::diffuse, getRgbNode(manager, record, diffuse, {}));
        if (!reflection && node.hasPin(Pin::specular)) // else an index of 1 would make a mirror
            reflection = getRgbNode(manager, record, specular, {});
        if (isOn(bumpOn)) convertBump();
        if (node.hasPin(Pin::indexOfRefraction)) setPin(node, Pin::indexOfRefraction, index);
        connect(Pin::roughness, roughness);
        connect(Pin::opacity, opacity);
        connect(Pin::specular, reflection);
        releaseOtherPins();
    }

private:
    Bool isOn(Int32 id) const { return getPrmBool(&material, id, false); }
    Vector readColor(Int32 id, const Vector& missing) const { return getPrmVector(&material, id, missing); }
    ApiNode* mixed(Int32 slot, Int32 link, Int32 strength, const Vector& color, Float missing = 1) const {
        return getShader(&material, link)
                   ? mixColorTexture(manager, record, slot, translate(link), read(strength, missing), color)
                   : getRgbNode(manager, record, slot, color);
    }

    // The file of a bitmap shader; none for other shaders.
    ApiNode* getImage(Int32 link) const {
        BaseShader* shader = getShader(&material, link);
        if (!shader || shader->GetType() != shaderType::bitmapShader) return nullptr;
        const Filename file = getPrmFilename(shader, bitmapShaderParam::file, {});
        String path = resolveTexturePath(manager.document, file, {}, true);
        path = getSequenceFileName(manager, record, shader, path.IsEmpty() ? file.GetString() : path);
        logStatus((GeFExist(path) ? "FILE PATH=" : "FILE NOT FOUND ") + path);
        ApiNode* image = manager.getOrCreateNode(record, shader, link, NodeType::imageTexture);
        if (!image) return nullptr;
        setAttribute(*image, Attribute::fileName, path);
        setPin(*image, Pin::power, pluginPrefs->texturePower);
        record.hostShaderWay = getHostShaderWay();
        return image;
    }

    void convertBump() {
        ApiNode* texture = translate(bumpLink);
        if (!texture) return;
        ApiNode* amount = manager.getFloatValueNode(record, bumpLink, Float32(read(bumpAmount, 1)));
        if (getPrmInt(&material, bumpKind, 0) != 0) {
            if (texture->type() == NodeType::imageTexture) connectNode(*texture, Pin::power, amount);
            return connect(Pin::normal, texture);
        }
        ApiNode* bump = manager.getOrCreateNode(record, nullptr, bumpLink, NodeType::multiplyTexture);
        if (!bump) return;
        connectNode(*bump, Pin::texture1, amount);
        connectNode(*bump, Pin::texture2, texture);
        connect(Pin::bump, bump);
    }
};

} // namespace

void convertForeignMaterial(MatManager& manager, BaseMaterial* material, MatRecord& record) {
    ForeignMaterial foreign(manager, *material, record);
    if (material->GetType() == materialType::type1017730)
        foreign.convertPlain();
    else
        foreign.convertLayered();
}
