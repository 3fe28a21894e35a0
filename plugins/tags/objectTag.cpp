// The object tag: how one object is to be rendered.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/dynamicGui.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/undo.h"
#include "core/registrations.h"
#include "core/updates.h"
#include "plugins/objects/volumeMedia.h"
#include "plugins/tags/renderTag.h"
#include "res/description/LumoraObjectTag.h"

#include <algorithm>

using namespace objectTagParam;

namespace {

// Of the standard volume.
namespace mediumParam {
enum : Int32 { standardDensity = 2020, standardStep = 2024 };
}
enum ParticleMode : Int32 { disabled, instances, asVolume, distanceField };

const BaseObject& shapeOf(const BaseObject& object) {
    const BaseObject* cache = object.GetCache();
    return cache ? *cache : object;
}

// Particle systems, fluids and volumes.
Bool hasParticles(const BaseObject* object) {
    constexpr Int32 kTypes[] = {objectType::emitter,      objectType::turbulenceFd, objectType::xParticles,
                                objectType::volumeObject, objectType::type1039866,  objectType::fumeFx,
                                objectType::type1028114,  objectType::xpGrid,       pluginId::VolumeObject,
                                objectType::type1041085};
    if (!object) return false;
    return shapeOf(*object).GetType() == objectType::particleGeometry ||
           std::ranges::find(kTypes, object->GetType()) != std::end(kTypes);
}

BaseShader* linkMedium(BaseList2D* tag, Int32 type) {
    BaseShader* shader = addShaderToLink(tag, volumeMedium, type);
    if (shader) tag->GetDataInstance()->SetLink(volumeMedium, shader);
    return shader;
}

class LumoraObjectTag : public RenderTag {
public:
    LumoraObjectTag() : RenderTag({&nodes::tags::object}, {{help, kHelp, kLarge}, {nodeEditor, kNodeEditor, kLarge}}) {}

    Bool Init(BaseList2D* node) override {
        known = static_cast<const BaseTag*>(node)->GetObject();
        return RenderTag::Init(node);
    }

    Bool Message(BaseList2D* node, Int32 type, void* data) override {
        if (!node) return false;
        if (type == nodeMessage::changed) RequestUpdate(updateOfObjects, true);
        return !data || RenderTag::Message(node, type, data);
    }

    Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags) override {
        if (const BaseObject* object = static_cast<const BaseTag*>(node)->GetObject(); object != known) {
            if (object) fitTo(*node, *object);
            known = object;
        }
        return RenderTag::GetDDescription(node, description, flags);
    }

protected:
    Bool isShown(const BaseList2D* node, const nodes::Row& row) const override {
        const BaseObject* object = static_cast<const BaseTag*>(node)->GetObject();
        const Int32 mode = getPrmInt(node, particleMode, 0);
        if (row.kind != nodes::Kind::group) {
            if (row.value == layerColor) return !getPrmBool(node, useDisplayColor, false);
            if (row.value == hairRootWidth || row.value == hairTipWidth) // hair has widths of its own
                return !object || object->GetType() != objectType::hairObject;
            if (row.value == placedByGroup) return object && object->GetType() == objectType::xParticles;
            if (row.link == volumeMedium) return getPrmLink(node, volumeMedium) != nullptr;
            return true;
        }
        switch (row.element) {
        case lightPassGroup:
            return getPrmInt(node, lightPassMode, 0) == lightPassesChosen;
        case velocityGroup:
            return getPrmInt(node, motionBlurMode, 0) == blurByVelocity;
        case plainGroup:
            return !hasParticles(object);
        case particleGroup:
            return hasParticles(object);
        case instanceGroup:
            return showsObjects(node);
        case volumeGroup:
            return mode == asVolume || mode > distanceField;
        case mediumGroup:
            return !getPrmLink(node, volumeMedium);
        default:
            return true;
        }
    }

    Bool describe(BaseList2D* node, Description* description, const DescID* singleId) override {
        if (hasParticles(static_cast<const BaseTag*>(node)->GetObject()) && showsObjects(node))
            DynamicGui(description, singleId).addInExclude(particleObjects, instanceGroup, "Objects");
        return true;
    }

    Bool press(BaseList2D* node, Int32 button) override {
        if (button != addVolumeMedium && button != addStandardVolume) return RenderTag::press(node, button);
        makeMedium(node, button == addStandardVolume);
        return true;
    }

private:
    const BaseObject* known = nullptr; // that the tag was last described on

    static Bool showsObjects(const BaseList2D* node) {
        const Int32 mode = getPrmInt(node, particleMode, 0);
        return mode == instances || mode > distanceField;
    }

    static void makeMedium(BaseList2D* node, Bool standard) {
        const UndoStep step(node->GetDocument());
        recordChange(node);
        BaseShader* made = linkMedium(node, standard ? pluginId::StandardVolume : pluginId::VolumeMedium);
        if (!made) return;
        if (standard) {
            setPrmFloat(made, mediumParam::standardDensity, 1000);
            setPrmFloat(made, mediumParam::standardStep, 0.1);
        } else {
            setPrmFloat(made, nodes::volumeMedium::density, 100);
            setPrmFloat(made, nodes::volumeMedium::step, 0.1);
            fillFog(*made, {.absorption = Vector(0.05), .scattering = Vector(0.9)});
        }
    }

    // ---- On another object

    void fitTo(BaseList2D& tag, const BaseObject& object) const {
        const Int32 type = object.GetType(), shape = shapeOf(object).GetType();
        const Int32 volumeMode =
            type == objectType::volumeObject ? getPrmInt(&object, vendorParam::mode1039859, -1) : -1;
        if (volumeMode == 0 || volumeMode == 1)
            setPrmInt(&tag, particleMode, volumeMode == 0 ? distanceField : asVolume);
        else if (shape == objectType::null || shape == objectType::polygon)
            setPrmInt(&tag, particleMode, disabled);
        const Bool isFluid = type == objectType::turbulenceFd || type == objectType::fumeFx;
        if (!known && isFluid && !getPrmLink(&tag, volumeMedium)) makeFog(tag, object);
    }

    // A fluid without a medium would not be seen.
    static void makeFog(BaseList2D& tag, const BaseObject& fluid) {
        using namespace vendorParam;
        Float thickness = 1;
        Int32 scatters = 0, glows = 1; // places in the list of channels
        Bool colored = true, burns = true;
        if (fluid.GetType() == objectType::turbulenceFd) {
            const auto place = [](Int32 channel) {
                return channel >= channelTemperature && channel <= channelTemperature + 2
                           ? channel - channelTemperature + 1
                           : 0;
            };
            thickness = getPrmFloat(&fluid, fluidDensity, 5);
            const Int32 smoke = getPrmInt(&fluid, channel1186, 0), fire = getPrmInt(&fluid, channel1162, 0);
            scatters = place(smoke);
            burns = fire != channelNone;
            if (burns) glows = std::max(place(fire), 1), colored = smoke != channelNone;
        } else {
            thickness = getPrmFloat(&fluid, fumeDensity, 1);
        }
        setPrmInt(&tag, particleMode, asVolume);
        setPrmInt(&tag, firstChannel, scatters);
        if (burns) setPrmInt(&tag, secondChannel, glows);
        setPrmFloat(&tag, particleSize, thickness);
        setPrmFloat(&tag, fluidStep, 10);
        BaseShader* fog = linkMedium(&tag, pluginId::VolumeMedium);
        if (!fog) return;
        setPrmFloat(fog, nodes::volumeMedium::step, thickness * 0.2);
        fillFog(*fog, {.absorption = Vector(colored ? 0.2 : 0),
                       .scattering = Vector(colored ? 0.5 : 0),
                       .glows = burns,
                       .hottest = 2});
    }
};

} // namespace

Bool RegisterLumoraObjectTag() {
    return registerTag<LumoraObjectTag>(pluginId::LumoraObjectTag, 10049, 133, "LumoraObjectTag", "lmrObjectTag.png");
}
