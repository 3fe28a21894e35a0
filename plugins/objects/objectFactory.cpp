#include "plugins/objects/objectFactory.h"

#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/log.h"
#include "core/nodes/container.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/undo.h"
#include "core/objects/camera.h"
#include "plugins/objects/geodex.h"
#include "plugins/objects/volumeMedia.h"
#include "res/description/Geodex.h"
#include "res/description/ScatterObject.h"
#include "res/description/VolumeObject.h"

#include <algorithm>
#include <array>

namespace {

// What a preset makes, and where it goes. Without a place it becomes the first object of the document.
struct NewObject {
    BaseObject* object = nullptr;
    BaseTag* tag = nullptr; // the main one
    BaseObject* parent = nullptr;
    BaseObject* predecessor = nullptr;
};

struct Preset {
    const char* keyword;
    Int32 type;
    const char* name; // null: the host's
    struct Parameter {
        Int32 id = 0;
        table::Val value;
    };
    std::array<Parameter, 2> parameters = {};
    Int32 tag = 0;
    Parameter tagParameter = {};
    // What else the preset needs; false gives up.
    Bool (*finish)(BaseDocument* document, NewObject& made, Int32 subType) = nullptr;
};

void setParameters(BaseList2D* node, std::span<const Preset::Parameter> parameters) {
    for (const Preset::Parameter& parameter : parameters) {
        if (parameter.value) node->SetParameter(parameter.id, toData(parameter.value));
    }
}

// For owners outside documents, whose links the usual way leaves alone.
BaseShader* linkShader(BaseList2D* owner, Int32 linkId, Int32 type) {
    BaseShader* shader = addShaderToLink(owner, linkId, type);
    if (shader) owner->GetDataInstance()->SetLink(linkId, shader);
    return shader;
}

// ---- Skies

Bool finishGreySky(BaseDocument*, NewObject& made, Int32) {
    addRgbSpectrumToLink(made.tag, nodes::environmentTagParam::texture, Vector(0.8));
    return true;
}

Bool finishImageSky(BaseDocument*, NewObject& made, Int32) {
    BaseShader* image = addImageTextureToLink(made.tag, nodes::environmentTagParam::texture, "filename.hdr");
    if (image) image->GetDataInstance()->SetFloat(nodes::imageTexture::gamma, 1.0);
    return true;
}

// ---- Lights

Bool finishSun(BaseDocument*, NewObject& made, Int32) {
    BaseTag* sun = made.object->MakeTag(tagType::sun);
    if (sun) sun->SetParameter(sunParam::param1000999, 0);
    return true;
}

Bool finishIesLight(BaseDocument*, NewObject& made, Int32) {
    EventAdd();
    addIesLightTexture(made.tag, nodes::lightTagParam::distribution);
    return true;
}

Bool finishSpotlight(BaseDocument*, NewObject& made, Int32) {
    BaseTag* tag = made.tag;
    if (!tag) return true;
    tag->SetParameter(nodes::lightTagParam::emitter, false);
    tag->SetParameter(nodes::lightTagParam::useHostColor, true);
    linkShader(tag, nodes::lightTagParam::texture, pluginId::RgbSpectrum);
    BaseShader* medium = linkShader(tag, nodes::lightTagParam::medium, pluginId::ScatteringMedium);
    if (!medium) return true;
    addRgbSpectrumToLink(medium, nodes::scatteringMedium::absorption, Vector());
    addRgbSpectrumToLink(medium, nodes::scatteringMedium::scattering, Vector(0.025));
    medium->SetParameter(nodes::scatteringMedium::density, 5.0);
    medium->SetParameter(nodes::scatteringMedium::stepLength, 4.0);
    return true;
}

Bool finishTargetedLight(BaseDocument* document, NewObject& made, Int32) {
    BaseObject* target = document->GetActiveObject();
    if (target && target->IsInstanceOf(objectType::light)) {
        MessageDialog("Don't select a Light for targetting!");
        return false;
    }
    if (!target) {
        target = BaseObject::Alloc(objectType::null);
        if (!target) return false;
        target->SetName("LightTarget");
        document->InsertObject(target);
        document->AddUndo(undo::UNDOTYPE_NEWOBJ, target);
    }
    // About a third of the way from the origin to both; without a camera the target alone counts.
    const BaseObject* camera = getRenderCamera(document);
    made.object->SetRelPos(0.33 * ((camera ? camera->GetMg().off : Vector()) + target->GetMg().off));
    BaseTag* aim = made.object->MakeTag(tagType::target);
    if (aim) aim->SetParameter(targetParam::target, BaseLink(target));
    return true;
}

// ---- Objects of the module

Bool finishScatter(BaseDocument* document, NewObject& made, Int32) {
    BaseObject* surface = document->GetActiveObject();
    if (surface) made.object->SetParameter(scatterParam::surface, BaseLink(surface));
    return true;
}

Bool finishVolume(BaseDocument*, NewObject& made, Int32) {
    createDefaultMedium(*made.object, false);
    return true;
}

Bool finishPrimitive(BaseDocument* document, NewObject& made, Int32 subType) {
    constexpr const char* names[] = {"Sdf box",    "Sdf capsule", "Sdf cylinder", "Sdf prism",
                                     "Sdf sphere", "Sdf torus",   "Sdf tube"};
    made.object->SetParameter(geodexParam::shape, subType);
    const Int32 index = subType - geodexShape::box;
    if (index >= 0 && index < Int32(std::size(names))) made.object->SetName(names[index]);
    made.predecessor = document->GetActiveObject();
    if (made.predecessor) made.parent = made.predecessor->GetUp();
    return true;
}

// Takes the selected Geodex objects below the new operator, which comes to the place of the first.
Bool finishOperator(BaseDocument* document, NewObject& made, Int32 subType) {
    made.object->SetParameter(geodexParam::operation, subType);
    AtomArray selection;
    document->GetActiveObjects(selection);
    std::vector<std::pair<BaseObject*, Matrix>> operands;
    for (BaseList2D* node : selection) {
        logPrint("op:" + node->GetName());
        if (node->GetType() != pluginId::GeodexObject) continue;
        auto* operand = static_cast<BaseObject*>(node);
        operands.emplace_back(operand, operand->GetMg());
    }

    // A parent below one of the operands would come to lie below the operator itself.
    const auto liesInOperand = [&](const BaseObject* object) {
        const auto isOperand = [&](const auto& entry) { return entry.first == object; };
        while (object && std::none_of(operands.begin(), operands.end(), isOperand)) object = object->GetUp();
        return object != nullptr;
    };
    for (const auto& [operand, matrix] : operands) {
        if (!made.parent && !liesInOperand(operand->GetUp())) made.parent = operand->GetUp();
    }

    const Matrix toParent = made.parent ? made.parent->GetMg().GetInverse() : Matrix();
    for (const auto& [operand, matrix] : operands) {
        document->AddUndo(undo::move, operand);
        const Bool staysInSpace = operand->GetUp() == made.parent;
        operand->InsertUnderLast(made.object);
        if (!staysInSpace) operand->SetMl(toParent * matrix);
    }
    return true;
}

// clang-format off
constexpr Preset::Parameter kDistant{lightParam::type, Int32(lightType::distant)}, kOmni{lightParam::type, Int32(lightType::omni)},
    kSpot{lightParam::type, Int32(lightType::spot)}, kArea{lightParam::type, Int32(lightType::area)}, kNewLight{lightParam::param90046, Int32(1)};
constexpr Int32 kLightTag = pluginId::LumoraLightTag, kSkyTag = pluginId::LumoraEnvironmentTag, kDaylightTag = pluginId::LumoraDayLightTag;

constexpr Preset kPresets[] = {
    {"env",        objectType::sky,           "LumoraSky",             {}, kSkyTag, {}, finishGreySky},
    {"env2",       objectType::sky,           "LumoraSky",             {}, kSkyTag, {}, finishImageSky},
    {"daylight",   objectType::light,         "LumoraDayLight",        {kDistant}, kDaylightTag, {nodes::daylightTagParam::kind, nodes::daylightTagParam::daylight}, finishSun},
    {"planetary",  objectType::light,         "Planetary environment", {kDistant}, kDaylightTag, {nodes::daylightTagParam::kind, nodes::daylightTagParam::planetary}, finishSun},
    {"arealight",  objectType::light,         "LumoraLight",           {kArea, kNewLight}, kLightTag},
    {"ieslight",   objectType::light,         "LumoraLight",           {kArea, kNewLight}, kLightTag, {}, finishIesLight},
    {"spotlight",  objectType::light,         "SpotLight",             {kSpot, kNewLight}, kLightTag, {nodes::lightTagParam::power, 100.0}, finishSpotlight},
    {"tarealight", objectType::light,         "LumoraLight",           {kArea, kNewLight}, kLightTag, {nodes::lightTagParam::cameraVisible, false}, finishTargetedLight}, // it may stand before the camera
    {"ToonDirect", objectType::light,         "ToonDirectional",       {kDistant}, kLightTag},
    {"ToonOmni",   objectType::light,         "ToonPointLight",        {kOmni}, kLightTag},
    {"scatter",    pluginId::ScatterObject, nullptr,                 {}, 0, {}, finishScatter},
    {"geodex",     pluginId::GeodexObject,  nullptr,                 {{{geodexParam::shape, Int32(geodexShape::script)}}}},
    {"sdf prim",   pluginId::GeodexObject,  nullptr,                 {}, 0, {}, finishPrimitive},
    {"geodex op",  pluginId::GeodexOp,      nullptr,                 {}, 0, {}, finishOperator},
    {"fogvolume",  pluginId::VolumeObject,  "Volume",                {{{volumeObjectParam::kind, Int32(volumeObjectParam::generator)}}}, 0, {}, finishVolume},
    {"vdbvolume",  pluginId::VolumeObject,  "Vdb volume",            {{{volumeObjectParam::kind, Int32(volumeObjectParam::vdbFile)}}}, 0, {}, finishVolume},
    {"sdf",        pluginId::VolumeObject,  "Sdf",                   {{{volumeObjectParam::kind, Int32(volumeObjectParam::distanceField)}, {volumeObjectParam::voxelDisplay, Int32(0)}}}},
    {"ivex",       pluginId::IvexLoader,    nullptr},
};
// clang-format on

// The host has a command for it, which also inserts the camera. False: that made none, and this one is to be inserted.
Bool makeCamera(BaseDocument* document, NewObject& made) {
    const BaseObject* before = document->GetActiveObject();
    CallCommand(hostCommand::createCamera);
    made.object = document->GetActiveObject();
    const Bool inserted = made.object && made.object != before && made.object->IsInstanceOf(objectType::camera);
    if (!inserted) {
        made.object = BaseObject::Alloc(objectType::camera);
        const BaseObject* view = getRenderCamera(document);
        if (made.object && view) made.object->SetMl(view->GetMg());
    }
    if (!made.object) return false;
    made.object->SetName("LumoraCamera");
    made.tag = made.object->MakeTag(pluginId::LumoraCameraTag);
    if (made.tag) made.tag->GetDataInstance()->SetInt32(nodes::cameraTagParam::cameraType, 0);
    return inserted;
}

Bool makePreset(BaseDocument* document, const String& keyword, Int32 subType, NewObject& made) {
    const auto preset = std::find_if(std::begin(kPresets), std::end(kPresets),
                                     [&](const Preset& row) { return keyword == row.keyword; });
    if (preset == std::end(kPresets)) return false;
    AutoFree<BaseObject> object(BaseObject::Alloc(preset->type));
    if (!object) return false;
    made.object = object.get();
    if (preset->name) made.object->SetName(preset->name);
    setParameters(made.object, preset->parameters);
    if (preset->tag) made.tag = made.object->MakeTag(preset->tag);
    if (made.tag) setParameters(made.tag, {&preset->tagParameter, 1});
    if (preset->finish && !preset->finish(document, made, subType)) return false;
    object.release();
    return true;
}

} // namespace

BaseObject* createObjectByType(const String& keyword, Int32 subType, BaseDocument* document) {
    if (!document) return nullptr;
    const UndoStep step(document, true);
    NewObject made;
    if (keyword == "camera") {
        if (makeCamera(document, made)) return made.object;
    } else if (!makePreset(document, keyword, subType, made)) {
        return nullptr;
    }
    if (!made.object) return nullptr;

    made.object->Message(nodeMessage::MSG_UPDATE);
    document->InsertObject(made.object, made.parent, made.predecessor);
    document->SetActiveObject(made.object);
    if (made.tag) document->SetActiveTag(made.tag);
    document->AddUndo(undo::UNDOTYPE_NEWOBJ, made.object);
    EventAdd();
    return made.object;
}
