#include "tools/lightList.h"

#include "catalogues/nodes/node.h"
#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderTree.h"
#include "core/numberText.h"
#include "core/objects/tag.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

using Lumora::Pin;

namespace {

enum Pass : Int32 { environmentPass = -1, sunPass, firstPass, lastPass = 8 };
constexpr Float kAny = 1e24;

constexpr LightColumn kColumns[] = {
    {LightList::nameColumn, "Scene", WidgetCell::text},
    {LightList::enabledColumn, "Enable", WidgetCell::flag},
    {LightList::powerColumn, "Power", WidgetCell::number, Pin::power, nodes::lightTagParam::power, -kAny, kAny},
    {LightList::colorColumn, "Color", WidgetCell::color},
    {LightList::temperatureColumn, "Temperature", WidgetCell::number, Pin::temperature, -1, 500, 12000},
    {LightList::shapeColumn, "Shape", WidgetCell::choice},
    {fourCC("smpl"), "Sampling rate", WidgetCell::number, Pin::samplingRate, -1, 0, 1000, 1},
    {fourCC("dbls"), "DblSide", WidgetCell::flag, Pin::doubleSided},
    {fourCC("nrmz"), "Normalize", WidgetCell::flag, Pin::normalize},
    {fourCC("vdif"), "Dif", WidgetCell::flag, Pin::visibleInDiffuse},
    {fourCC("vspc"), "Spec", WidgetCell::flag, Pin::visibleInSpecular},
    {fourCC("cshd"), "Shdw", WidgetCell::flag, Pin::castShadow},
    {fourCC("prim"), "Use prim.", WidgetCell::flag, {}, nodes::lightTagParam::usePrimitives},
    {fourCC("vcam"), "VisCam", WidgetCell::flag, {}, nodes::lightTagParam::cameraVisible},
    {fourCC("vshd"), "VisShd", WidgetCell::flag, {}, nodes::lightTagParam::shadowVisible},
};

Int32 lightTypeOf(const BaseList2D& light) {
    return light.IsInstanceOf(objectType::light) ? getPrmInt(&light, lightParam::type, -1) : -1;
}

struct Settings {
    BaseList2D* node = nullptr;
    const nodes::Node* table = nullptr;
};
Settings settingsOf(BaseList2D& light) {
    if (light.IsInstanceOf(baseType::shader)) return {&light, nodes::findByHost(light.GetType())};
    const auto& object = static_cast<BaseObject&>(light);
    if (light.IsInstanceOf(objectType::sky))
        return {findTag(&object, pluginId::LumoraEnvironmentTag), &nodes::tags::environment};
    const Int32 type = lightTypeOf(light);
    if (BaseTag* tag = findTag(&object, pluginId::LumoraLightTag)) {
        const Bool hasSurface = type == lightType::area || type == lightType::spot;
        return {tag, hasSurface ? &nodes::tags::light : &nodes::tags::pointLight};
    }
    if (type != lightType::distant) return {};
    return {findTag(&object, pluginId::LumoraDayLightTag), &nodes::tags::daylight};
}

LightParameter findInSettings(BaseList2D& light, Pin pin, Int32 tagParameter) {
    const Settings settings = settingsOf(light);
    if (!settings.node) return {};
    const Bool isEmission = settings.table == &nodes::tags::light;
    if (isEmission && tagParameter >= 0) return {settings.node, tagParameter};
    if (isEmission && pin == Pin::temperature && getPrmInt(settings.node, nodes::lightTagParam::emissionType, 0) != 0)
        return {};
    const auto row = std::ranges::find_if(settings.table->rows, [&](const nodes::Row& each) {
        return pin != Pin{} && each.pin == nodes::Input(pin) && each.value >= 0;
    });
    return row == settings.table->rows.end() ? LightParameter{} : LightParameter{settings.node, row->value};
}

// A light tag has a colour of its own, unless it is told to take that of the light.
Bool takesHostColor(BaseList2D& light) {
    const Settings settings = settingsOf(light);
    return !settings.node || settings.node->GetType() != pluginId::LumoraLightTag ||
           (settings.table == &nodes::tags::light &&
            getPrmBool(settings.node, nodes::lightTagParam::useHostColor, false));
}

Int32 passOf(BaseList2D& light) {
    if (const LightParameter pass = findInSettings(light, Pin::lightPassId, -1); pass.node)
        return std::clamp(getPrmInt(pass.node, pass.id, firstPass), Int32(firstPass), Int32(lastPass));
    if (light.IsInstanceOf(objectType::sky)) return environmentPass;
    return lightTypeOf(light) == lightType::distant ? sunPass : firstPass;
}

// Lights at any depth, skies at the top level only, as the scene is sent.
void collectLights(BaseObject* first, Bool isTopLevel, std::vector<BaseList2D*>& lights,
                   std::vector<LinkTo<BaseTag>>& objectTags) {
    for (BaseObject* object = first; object; object = object->GetNext()) {
        if (BaseTag* tag = findTag(object, pluginId::LumoraObjectTag)) objectTags.emplace_back(tag);
        if (object->IsInstanceOf(objectType::light) || (isTopLevel && object->IsInstanceOf(objectType::sky)))
            lights.push_back(object);
        collectLights(object->GetDown(), false, lights, objectTags);
    }
}

void collectEmissions(BaseDocument& document, std::vector<BaseList2D*>& lights) {
    std::vector<BaseList2D*> shaders;
    for (BaseMaterial* material = document.GetFirstMaterial(); material; material = material->GetNext()) {
        shaders.clear();
        collectShaderTree(shaders, material, true);
        for (BaseList2D* shader : shaders)
            if (shader->GetType() == pluginId::BlackBodyEmission || shader->GetType() == pluginId::TextureEmission)
                lights.push_back(shader);
    }
}

} // namespace

// ---- Values

std::span<const LightColumn> LightList::columns() {
    return kColumns;
}

const LightColumn* LightList::findColumn(Int32 id) {
    const auto found = std::ranges::find(kColumns, id, &LightColumn::id);
    return found == std::end(kColumns) || found->type == WidgetCell::text ? nullptr : found;
}

String LightList::nameOf(Int32 pass) {
    return pass == environmentPass ? String("e") : pass == sunPass ? String("s") : numberText(pass);
}

LightParameter LightList::findParameter(const LightItem& item, const LightColumn& column) {
    BaseList2D* light = item.node;
    if (!light) return {};
    const Int32 type = lightTypeOf(*light);
    switch (column.id) {
    case enabledColumn:
        if (light->IsInstanceOf(baseType::object)) return {light, objectParam::enabled};
        return {};
    case colorColumn:
        if (type >= 0 && takesHostColor(*light)) return {light, lightParam::color};
        return {};
    case shapeColumn:
        if (type == lightType::area) return {light, lightParam::areaShape};
        return {};
    case powerColumn:
        if ((type == lightType::omni || type == lightType::spot) && !settingsOf(*light).node)
            return {light, lightParam::brightness};
        break;
    default:
        break;
    }
    return findInSettings(*light, column.pin, column.tagParameter);
}

LightParameter LightList::findPass(const LightItem& item) {
    BaseList2D* light = item.node;
    return light ? findInSettings(*light, Pin::lightPassId, -1) : LightParameter{};
}

BaseList2D* LightList::findSettings(const LightItem& item) {
    BaseList2D* light = item.node;
    return light ? settingsOf(*light).node : nullptr;
}

// ---- The list

LightList::LightList() {
    for (Int32 pass = environmentPass; pass <= lastPass; ++pass)
        passes.emplace_back(std::make_unique<LightItem>())->pass = pass;
}

void LightList::scan(BaseDocument* document, Bool markActive) {
    std::vector<BaseList2D*> found;
    objectTags.clear();
    std::unordered_set<const BaseList2D*> active;
    if (document) {
        collectLights(document->GetFirstObject(), true, found, objectTags);
        collectEmissions(*document, found);
        AtomArray objects;
        if (markActive) document->GetActiveObjects(objects);
        active.insert(objects.begin(), objects.end());
    }
    std::unordered_map<const BaseList2D*, std::unique_ptr<LightItem>> before;
    for (auto& item : lights)
        if (const BaseList2D* node = item->node) before[node] = std::move(item);
    lights.clear();
    for (const auto& pass : passes) pass->lights.clear();

    for (BaseList2D* light : found) {
        std::unique_ptr<LightItem>& item = lights.emplace_back(std::move(before[light]));
        if (!item) item = std::make_unique<LightItem>();
        item->node = light;
        item->pass = passOf(*light);
        item->activeInHost = active.contains(light);
        item->parent = passes[std::size_t(item->pass - environmentPass)].get();
        item->place = Int32(item->parent->lights.size());
        item->parent->lights.push_back(item.get());
    }
}

std::vector<LightItem*> LightList::getSelected() const {
    std::vector<LightItem*> selected;
    for (const auto& item : lights)
        if (item->selected && item->node) selected.push_back(item.get());
    return selected;
}
