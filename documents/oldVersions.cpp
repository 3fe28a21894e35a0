// Documents of older versions: what their tags, materials and settings meant then.
#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/log.h"
#include "core/nodes/container.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderTree.h"
#include "core/objects/document.h"
#include "core/objects/objectSettings.h"
#include "core/objects/objectWalk.h"
#include "settings/oldExposure.h"

using namespace nodes;

namespace {

String number(Float value) {
    return String::FloatToString(value);
}
void scale(BaseList2D* node, Int32 id, Float fallback, Float factor) {
    setPrmFloat(node, id, getPrmFloat(node, id, fallback) * factor);
}

void convertCamera(BaseTag* tag, Int32 version) {
    using namespace cameraTagParam;
    enum : Int32 { tagVersion = 3225, oldImager = 1460 };
    constexpr Int32 kLastOldImager = 2999999;
    if (hasOldExposure(version)) {
        setPrmFloat(tag, exposure,
                    convertOldExposure(Float32(getPrmFloat(tag, exposure, 1)), Float32(getPrmFloat(tag, fStop, 2.8)),
                                       Float32(getPrmFloat(tag, iso, 100))));
        setPrmInt(tag, tagVersion, Lumora::kVersion);
    }
    if (version <= kLastOldImager) setPrmInt(tag, oldImager, 0);
}

void convertDaylight(const BaseObject* light, BaseTag* tag, Int32 version) {
    using namespace daylightTagParam;
    constexpr Int32 kNorthOffset = 1247, kLastWithoutNorth = 3050099, kLastThinMedium = 3070005;
    if (version > kLastThinMedium) return;
    if (hasOldExposure(version)) scale(tag, power, 1, 1 / (getPrmBool(tag, model, false) ? 0.6 : 0.8));
    if (version <= kLastWithoutNorth) setPrmFloat(tag, kNorthOffset, 90);
    const Float before = getPrmFloat(tag, mediumThickness, 1); // in metres
    scale(tag, mediumThickness, 1, 1 / getDocUnitScale(light->GetDocument()));
    logPrint("Convert " + light->GetName() + " medium thickness from:" + number(before) +
             "  to:" + number(getPrmFloat(tag, mediumThickness, 1)));
}

void convertLight(BaseObject* light, Int32 version) {
    constexpr Int32 kLastOldEmitter = 2242001;
    BaseTag* daylight = light->GetTag(pluginId::LumoraDayLightTag);
    if (daylight && getPrmInt(light, lightParam::type, 0) == lightType::distant)
        return convertDaylight(light, daylight, version);
    BaseTag* tag = light->GetTag(pluginId::LumoraLightTag);
    if (!tag || version > kLastOldEmitter) return;
    logPrint("Convert light tag parameters for " + light->GetName());
    setPrmInt(tag, lightTagParam::emitter, 0);
}

void convertObjects(BaseDocument* document, Int32 version) {
    std::vector<ObjectSettings> objects;
    collectObjectSettings(document, objects, -1);
    for (const ObjectSettings& entry : objects) {
        BaseObject* object = entry.object;
        if (object->GetType() == objectType::light) convertLight(object, version);
        if (object->GetType() == objectType::camera)
            if (BaseTag* tag = object->GetTag(pluginId::LumoraCameraTag)) convertCamera(tag, version);
    }
}

// Displacement was once given in metres.
void convertDisplacement(BaseMaterial* material, Float unitScale) {
    constexpr Int32 kRadius = universalMaterial::roundEdgeRadius;
    std::vector<BaseList2D*> shaders;
    collectShaderTree(shaders, material, true);
    for (BaseList2D* shader : shaders) {
        if (shader->GetType() != pluginId::LumoraDisplacement) continue;
        String text = "Convert " + shader->GetName() + " / ";
        for (const Int32 id : {displacement::height, displacement::oldHeight}) {
            text += number(getPrmFloat(shader, id, 0)) + " -> ";
            scale(shader, id, 0, 1 / unitScale);
            text += number(getPrmFloat(shader, id, 0)) + "  ";
        }
        logPrint(text);
    }
    if (getPrmFloat(material, kRadius, 0) != 0) scale(material, kRadius, 0, 1 / unitScale); // was in metres
}

void convertComposite(BaseMaterial* material) {
    constexpr Int32 kOldMasks = 1401, kOldStep = 100, kCount = 5;
    for (Int32 i = 0; i < kCount; ++i) {
        material->GetDataInstance()->SetLink(blendMaterial::firstMask + 2 * i,
                                             getPrmLink(material, kOldMasks + kOldStep * i));
        setPrmFloat(material, blendMaterial::firstMask + 2 * i + 1,
                    getPrmFloat(material, kOldMasks + kOldStep * i + 1, 0));
    }
}

// Since then final frames have settings of their own.
void giveSettingsToVideoPost(BaseDocument* document, const BaseContainer& settings) {
    RenderData* data = document->GetActiveRenderData();
    if (!data) return;
    logPrint("Transfer LV settings to Lumora VPost...");
    BaseVideoPost* videoPost = findRenderVideoPost(document);
    if (!videoPost) {
        videoPost = BaseVideoPost::Alloc(pluginId::VPrenderer);
        videoPost->SetName("Lumora LV_passes");
        data->InsertVideoPost(videoPost);
    }
    copyContainerRange(&settings, videoPost->GetDataInstance(), 0, INT32_MAX);
}

} // namespace

void doVersionConvertion(BaseDocument* document, Int32 version, const BaseContainer& settings) {
    constexpr Int32 kUnitDisplacement = 2221004;
    constexpr Int32 kFirstOldComposite = 3080000, kLastOldComposite = 3080007;
    if (!document) return;
    convertObjects(document, version);
    for (BaseMaterial* material = document->GetFirstMaterial(); material; material = material->GetNext()) {
        if (version < kUnitDisplacement) convertDisplacement(material, getDocUnitScale(document));
        if (version >= kFirstOldComposite && version <= kLastOldComposite &&
            material->GetType() == pluginId::LumoraBlendMaterial)
            convertComposite(material);
    }
    if (lacksVideoPost(version)) giveSettingsToVideoPost(document, settings);
}
