// The tags of lights, suns and skies.
#include "catalogues/pluginIds.h"
#include "core/messages.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/undo.h"
#include "core/objects/document.h"
#include "core/registrations.h"
#include "core/updates.h"
#include "gui/helpPage.h"
#include "plugins/tags/renderTag.h"

#include <numbers>

namespace {

namespace lamps {

using namespace nodes::lightTagParam;

class LumoraLightTag : public RenderTag {
public:
    LumoraLightTag()
        : RenderTag({&nodes::tags::light, &nodes::tags::pointLight, &nodes::tags::spotLight},
                    {{defaultPreset, "ALghtCmd.png", kSmall},
                     {iesPreset, "ALghtICmd.png", kSmall},
                     {help, kHelp, kLarge},
                     {nodeEditor, kNodeEditor, kLarge}}) {}

    Bool SetDParameter(BaseList2D* node, const DescID& id, const GeData& value, Int32& flags) override {
        if (id.GetId() == defaultPreset || id.GetId() == iesPreset) press(node, id.GetId());
        return RenderTag::SetDParameter(node, id, value, flags);
    }

    // The node editor shows which way the light looks.
    Int32 Execute(BaseTag* tag, BaseDocument* document, BaseObject* object, BaseThread*, Int32, Int32) override {
        if (!object || !document->GetActiveBaseDraw()) return renderResult::ok;
        Vector sum;
        for (const BaseObject* each = object; each; each = each->GetUp()) sum += each->GetRelRot();
        sum *= 180 / std::numbers::pi;
        const Vector angles(-90 - sum.y, -sum.x, -sum.z);
        BaseContainer& values = *tag->GetDataInstance();
        if (values.GetVector(rotation) == angles) return renderResult::ok;
        values.SetVector(rotation, angles);
        object->SetDirty(dirty::dirtyData);
        SpecialEventAdd(kLightTurned);
        return renderResult::ok;
    }

protected:
    Bool isShown(const BaseList2D* node, const nodes::Row& row) const override {
        const BaseObject* light = static_cast<const BaseTag*>(node)->GetObject();
        const Int32 type = getPrmInt(light, lightParam::type, -1);
        const Bool isPoint = type == lightType::omni || type == lightType::distant;
        switch (row.kind == nodes::Kind::group ? row.element : row.link >= 0 ? row.link : row.value) {
        case texture:
            return !getPrmBool(node, useHostColor, false);
        case distribution:
        case temperature:
            return type != lightType::spot;
        case usePrimitives:
            return light && getPrmInt(light, lightParam::areaShape, 0) <= lightShape::rectangle;
        case pointGroup:
            return type != lightType::spot && type != lightType::area;
        case spotGroup:
            return !isPoint && type != lightType::area;
        case emissionGroup:
        case visibilityGroup:
            return !isPoint;
        default:
            return true;
        }
    }

    Bool press(BaseList2D* node, Int32 button) override {
        switch (button) {
        case defaultPreset: {
            const UndoStep step(node->GetDocument());
            recordChange(node);
            removeShaderList(node);
            Init(node);
            addFloatTextureToLink(node, texture, 0.025);
            addFloatTextureToLink(node, distribution, 1);
            break;
        }
        case iesPreset: {
            const UndoStep step(node->GetDocument());
            recordChange(node);
            addIesLightTexture(node, distribution);
            break;
        }
        case help:
            openHelp(static_cast<const BaseTag*>(node)->GetObject());
            break;
        default:
            return RenderTag::press(node, button);
        }
        return true;
    }

private:
    static constexpr Int32 kLightTurned = 5;

    static void openHelp(const BaseObject* light) {
        switch (getPrmInt(light, lightParam::type, -1)) {
        case lightType::omni:
        case lightType::distant:
            return askForHelp("ToonLight.html");
        case lightType::spot:
            return askForHelp("SpotLight.html");
        case lightType::area:
            SpecialEventAdd(privateMessage::helpById, pluginId::LumoraLightTag);
        }
    }
};

} // namespace lamps

namespace suns {

using namespace nodes::daylightTagParam;

class LumoraDayLightTag : public RenderTag {
public:
    LumoraDayLightTag()
        : RenderTag({&nodes::tags::daylight}, {{help, kHelp, kLarge}, {nodeEditor, kNodeEditor, kLarge}}) {}

protected:
    Bool isShown(const BaseList2D* node, const nodes::Row& row) const override {
        if (row.kind == nodes::Kind::group && row.element == placeGroup) return getPrmInt(node, secondPlace, 0) != 0;
        if (row.value == modelVersion) return getPrmInt(node, model, 0) == ownModel;
        return true;
    }

    Bool press(BaseList2D* node, Int32 button) override {
        switch (button) {
        case help: // the planetary environment has a page of its own
            SpecialEventAdd(privateMessage::helpById, pluginId::LumoraDayLightTag + getPrmInt(node, kind, 0));
            break;
        case makeMedium:
            return makeAtmosphere(node);
        default:
            return RenderTag::press(node, button);
        }
        return true;
    }

private:
    static Bool makeAtmosphere(BaseList2D* node) {
        const UndoStep step(node->GetDocument());
        recordChange(node);
        constexpr Float kMetres = 10'000;
        setPrmFloat(node, mediumThickness, kMetres / getDocUnitScale(node->GetDocument()));
        BaseShader* air = addShaderToLink(node, medium, pluginId::ScatteringMedium);
        if (!air) return false;
        addRgbSpectrumToLink(air, nodes::scatteringMedium::absorption, Vector(1));
        addRgbSpectrumToLink(air, nodes::scatteringMedium::scattering, Vector(1));
        setPrmFloat(air, nodes::scatteringMedium::density, 0.000827);
        setPrmFloat(air, nodes::scatteringMedium::phase, 0.8);
        return true;
    }
};

} // namespace suns

namespace skies {

using namespace nodes::environmentTagParam;

class LumoraEnvironmentTag : public RenderTag {
public:
    LumoraEnvironmentTag()
        : RenderTag({&nodes::tags::environment}, {{greySky, "envGryCmd.png", kSmall},
                                                  {imageSky, "envHdrCmd.png", kSmall},
                                                  {help, kHelp, kLarge},
                                                  {nodeEditor, kNodeEditor, kLarge}}) {}

    Bool Message(BaseList2D* node, Int32 type, void* data) override {
        if (node && data && type == nodeMessage::MSG_UPDATE) RequestUpdate(updateOfCamera | updateOfLights, true);
        return RenderTag::Message(node, type, data);
    }

protected:
    Bool isShown(const BaseList2D* node, const nodes::Row& row) const override {
        if (row.kind != nodes::Kind::group) return true;
        const Int32 place = getPrmInt(node, secondPlace, 0);
        return row.element == placeGroup ? place != 0 : row.element != occlusionGroup || place != 1;
    }

    Bool press(BaseList2D* node, Int32 button) override {
        switch (button) {
        case greySky: {
            const UndoStep step(node->GetDocument());
            recordChange(node);
            addRgbSpectrumToLink(node, texture, Vector(0.9));
            break;
        }
        case imageSky:
            makeImage(node);
            break;
        case offsetX:
            turnImage(node);
            break;
        case help:
            askForHelp("HDRTextureEnvironment.html");
            break;
        case makeMedium:
            return makeFog(node);
        default:
            return RenderTag::press(node, button);
        }
        return true;
    }

private:
    static void makeImage(BaseList2D* node) {
        if (getPrmLinkOfType(node, texture, pluginId::ImageTexture)) return;
        const UndoStep step(node->GetDocument());
        recordChange(node);
        BaseShader* image = addImageTextureToLink(node, texture, "env.hdri");
        if (!image) return;
        setPrmFloat(image, nodes::imageTexture::gamma, 1);
        if (BaseShader* projection = addProjectionToLink(image, nodes::imageTexture::projectionLink))
            setPrmInt(projection, nodes::projectionNode::space, 0);
    }

    // Also through the transform of the image, when it has one.
    static void turnImage(BaseList2D* node) {
        BaseList2D* image = getPrmLinkOfType(node, texture, baseType::shader);
        BaseList2D* transform = getPrmLinkOfType(image, nodes::imageTexture::transformLink, baseType::shader);
        if (transform) setPrmFloat(transform, nodes::transformNode::translationX, getPrmFloat(node, offsetX, 0) / 360);
        EventAdd();
    }

    static Bool makeFog(BaseList2D* node) {
        const UndoStep step(node->GetDocument());
        recordChange(node);
        BaseShader* fog = addShaderToLink(node, medium, pluginId::ScatteringMedium);
        if (!fog) return false;
        setPrmFloat(fog, nodes::scatteringMedium::density, 0.05);
        addShaderToLink(fog, nodes::scatteringMedium::scattering, pluginId::RgbSpectrum);
        EventAdd();
        return true;
    }
};

} // namespace skies

} // namespace

Bool RegisterLumoraLightTag() {
    const AutoFree<BaseBitmap> helpIcon(LoadIcon("helpWCmd.png")); // shows that the module's pictures are there
    return helpIcon && registerTag<lamps::LumoraLightTag>(pluginId::LumoraLightTag, 10045, 141, "LumoraLightTag",
                                                          "lmrLightTag.png");
}

Bool RegisterLumoraDayLightTag() {
    return registerTag<suns::LumoraDayLightTag>(pluginId::LumoraDayLightTag, 10043, 137, "LumoraDayLightTag",
                                                "lmrDayLightTag.png");
}

Bool RegisterLumoraEnvironmentTag() {
    return registerTag<skies::LumoraEnvironmentTag>(pluginId::LumoraEnvironmentTag, 10040, 9, "LumoraEnvironmentTag",
                                                    "lmrEnvTag.png");
}
