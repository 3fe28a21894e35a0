#include "scene/lights/surroundings.h"

#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/engine/engineContent.h"
#include "core/nodes/parameter.h"
#include "core/updates.h"
#include "scene/lights/environmentLinker.h"
#include "scene/lights/lightCollector.h"
#include "scene/mainGroup.h"
#include "scene/sceneWalk.h"

namespace {

void keepFirst(BaseObject*& found, BaseObject* object) {
    if (!found) found = object;
}

std::size_t environmentOf(const BaseObject* object, Int32 tagType, Int32 parameter) {
    return getPrmInt(object->GetTag(tagType), parameter, 0) != 0 ? 1 : 0;
}

} // namespace

Surroundings::Surroundings(BaseDocument* document) {
    walkRecords(document, false, [&](const ObjectSettings& record, const ObjectSettings&) {
        if (isGeneratorInput(record.object)) return false;
        if (isShown(record) && record.object->RendersItself()) add(record);
        return true;
    });
}

void Surroundings::add(const ObjectSettings& record) {
    BaseObject* object = record.object;
    switch (object->GetType()) {
    case objectType::light:
        addLight(record);
        break;
    case objectType::sky:
        keepFirst(skies[environmentOf(object, pluginId::LumoraEnvironmentTag, nodes::environmentTagParam::secondPlace)],
                  object);
        break;
    case objectType::background:
        keepFirst(background, object);
        break;
    case objectType::foreground:
        keepFirst(foreground, object);
        break;
    }
}

void Surroundings::addLight(const ObjectSettings& record) {
    BaseObject* light = record.object;
    const BaseTag* tag = light->GetTag(pluginId::LumoraLightTag);
    const Bool hasTag = tag && getPrmBool(tag, nodes::lightTagParam::enabled, true); // one that is off counts as none
    switch (getPrmInt(light, lightParam::type, -1)) {
    case lightType::omni:
    case lightType::spot:
        if (hasTag)
            lights.push_back(record);
        else
            dark.push_back(light);
        break;
    case lightType::area:
        lights.push_back(record);
        break;
    case lightType::distant:
        if (hasTag)
            lights.push_back(record);
        else
            keepFirst(suns[environmentOf(light, pluginId::LumoraDayLightTag, nodes::daylightTagParam::secondPlace)],
                      light);
        break;
    }
}

// ---- Into the engine

Int32 updateEnvironments(const BaseDocument& document, const Surroundings& around) {
    EnvironmentLinker* const linkers[] = {&*envLinker, &*envLinker2};
    Bool changed = false;
    for (std::size_t i = 0; i < 2; ++i) {
        linkers[i]->setSky(around.skies[i]);
        linkers[i]->setSun(around.suns[i]);
        changed |= linkers[i]->Update(document, false, engineContent->renderTarget, i == 0) != 0;
    }
    return changed ? environmentChanged : 0;
}

Int32 updateLights(BaseDocument* document) {
    Lumora::ApiNode* mainGroup = getMainGroup();
    if (!mainGroup || (sceneLights->empty() && lightCollector->isEmpty())) return 0;
    Int32 changes = 0;
    Lumora::ApiNode* const present = mainGroup->connectedNodeIx(mainGroupInput::lights);
    Lumora::ApiNode* const group =
        lightCollector->createLightMeshes(document, present, *sceneLights, changes, sceneScale);
    if (group == present) return changes;
    mainGroup->connectToIx(mainGroupInput::lights, group);
    return changes | lightsChanged;
}
