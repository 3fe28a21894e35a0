// The material inside a composite material, and the layers on top of materials.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/description.h"
#include "core/nodes/dynamicGui.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "gui/popupMenu.h"
#include "plugins/materials/materialElements.h"
#include "plugins/nodeHooks.h"
#include "plugins/nodeParameters.h"

using namespace nodes;

namespace {

// ---- Sub-material

constexpr ElementName kSubMaterialNames[] = {
    {subMaterialKind::subUniversal, subMaterial::albedoGroup, "Albedo"},
    {subMaterialKind::subUniversal, subMaterial::metallicOn, "Metallic"},
    {subMaterialKind::subUniversal, subMaterial::metallicGroup, "Metallic"},
    {subMaterialKind::subUniversal, subMaterial::ior, "Dielectric IOR"},
    {subMaterialKind::subUniversal, subMaterial::filmGroup, "Thin film layer"},
};

void describeSubMaterial(BaseList2D* node, Description* description, const DescID* singleId) {
    const Int32 kind = getPrmInt(node, subMaterial::kind, 0);
    nameElements(description, kSubMaterialNames, kind, descKey::name);
    if (kind == subMaterialKind::subUniversal) removeChoice(description, subMaterial::brdf, universalMaterial::ward);

    const auto hide = [&](Int32 id, Bool hidden) { hideDescElement(description, singleId, id, hidden); };
    hide(subMaterial::roughnessRow, !getPrmBool(node, subMaterial::roughnessOn, false));
    hide(subMaterial::ior, getPrmLink(node, subMaterial::iorMapLink));
    if (getPrmInt(node, subMaterial::reflectionMode, 0) != universalMaterial::rgbIor)
        for (Int32 id = subMaterial::greenIor; id <= subMaterial::blueExtinction; ++id) hide(id, true);
    // These links stay in sight; only their buttons go.
    for (Int32 link : {subMaterial::emissionLink, subMaterial::mediumLink, subMaterial::bumpLink,
                       subMaterial::transmissionLink, subMaterial::normalLink})
        hide(link + subMaterial::buttonOffset, getPrmLink(node, link));
}

Bool pressInSubMaterial(BaseList2D* node, Int32 button) {
    switch (button) {
    case subMaterial::addDiffuseRamp:
        addToonRamp(node, subMaterial::diffuseRamp);
        return true;
    case subMaterial::addSpecularRamp:
        addToonRamp(node, subMaterial::specularRamp);
        return true;
    case subMaterial::editorButton:
        showInNodeEditor(node);
        return true;
    default:
        return false;
    }
}

// ---- Material layer

constexpr Int32 kMostLayers = 7;
// Where there is little room. A layer numbers them as a sub-material does.
constexpr ElementName kLayerNames[] = {
    {layerKind::metallicLayer, subMaterial::redIor, "IOR"},
    {layerKind::metallicLayer, subMaterial::greenIor, "IOR (green)"},
    {layerKind::metallicLayer, subMaterial::blueIor, "IOR (blue)"},
};

void describeLayer(BaseList2D* node, Description* description, const DescID* singleId) {
    const Int32 kind = getPrmInt(node, materialLayer::kind, 0);
    nameElements(description, kLayerNames, kind, descKey::shortName);
    if (kind == layerKind::layerGroup) {
        DynamicGui gui(description, singleId);
        for (Int32 i = 0; i < getPrmInt(node, materialLayer::count, 0); ++i)
            gui.addShaderLink(materialLayer::firstLayer + i, materialLayer::layersGroup, "Layer" + numberText(i));
    } else if (kind == layerKind::specularLayer) {
        removeChoice(description, materialLayer::brdf, universalMaterial::ward);
    } else if (BaseContainer* brdf = description->GetParameterI(DescID(materialLayer::brdf));
               brdf && kind == layerKind::diffuseLayer) {
        BaseContainer models;
        models.SetString(0, "Lumora");
        models.SetString(1, "Lambertian");
        brdf->SetContainer(descKey::choices, models);
    }
}

const char* getLayerName(Int32 kind) {
    switch (kind) {
    case layerKind::diffuseLayer:
        return "Diffuse layer";
    case layerKind::layerGroup:
        return "Layer group";
    case layerKind::metallicLayer:
        return "Metallic layer";
    case layerKind::sheenLayer:
        return "Sheen layer";
    default:
        return "Specular layer";
    }
}

Bool addLayer(BaseList2D* node) {
    const Int32 count = getPrmInt(node, materialLayer::count, 0);
    if (count >= kMostLayers) return true;
    const Int32 kind = showAddLayerMenu();
    if (kind < 0) return false;
    const UndoStep step(node->GetDocument());
    recordChange(node);
    const Int32 link = materialLayer::firstLayer + count;
    BaseList2D* layer = getPrmLinkOfType(node, link, baseType::shader);
    if (!layer) layer = addShaderToLink(node, link, pluginId::MaterialLayer);
    if (!layer) return true;
    layer->SetName(getLayerName(kind));
    setPrmInt(layer, materialLayer::kind, kind);
    setPrmInt(node, materialLayer::count, count + 1);
    return true;
}

Bool pressInLayer(BaseList2D* node, Int32 button) {
    if (button == materialLayer::addButton) return addLayer(node);
    if (button != materialLayer::removeButton) return false;
    removeLastInput(node, materialLayer::count, materialLayer::firstLayer);
    return true;
}

constexpr NodeHooks kHooks[] = {
    {.type = pluginId::LumoraSubMaterial, .describe = describeSubMaterial, .press = pressInSubMaterial},
    {.type = pluginId::MaterialLayer, .describe = describeLayer, .press = pressInLayer},
};

} // namespace

constinit const std::span<const NodeHooks> partHooks = kHooks;
