#include "nodeEditor/host/boxRowMaker.h"

#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/parameter.h"
#include "core/numberText.h"
#include "materials/osl/osl.h"
#include "res/description/VPrenderer.h"

#include <algorithm>

using nodes::BoxRow;

namespace {

// ---- Rows that a node has as often as it says

struct Numbered {
    Int32 host;
    Int32 count, countPreset;   // parameter
    const char *before, *after; // the number in the label
    Int32 link, linkStep;       // of the first one
    Int32 value;                // of the first one; -1: no control
    UInt32 accepts;
    Int32 omitted = 0;      // so many fewer than counted
    Bool lastFirst = false; // as a stack is seen
    Int32 kind = -1;        // parameter
    Int32 wantedKind = 0;
};

// clang-format off
constexpr Numbered kNumbered[] = {
    {pluginId::VPrenderer, videoPostParam::aovCount, 0, "Render AOV", "", videoPostParam::firstAov, 1, -1, NODECAT_RENDERAOV},
    {pluginId::VPrenderer, videoPostParam::aovInputCount, 0, "Composite AOV", "", videoPostParam::firstAovInput, 1, -1, NODECAT_AOV},
    {pluginId::CompositeTexture, nodes::compositeTexture::count, 0, "Layer", "", nodes::compositeTexture::firstLayer, 1, -1, NODECAT_COMPOSITELAYER, 0, true},
    {pluginId::DisplacementMixer, nodes::displacementMixer::count, 0, "Displacement", "", nodes::displacementMixer::firstLink, 1, -1, NODECAT_DISPLACEMENT},
    {pluginId::DisplacementMixer, nodes::displacementMixer::count, 0, "Blend weight", "", nodes::displacementMixer::firstWeightLink, 1, nodes::displacementMixer::firstWeight, kAnyCategory},
    {pluginId::AOVNode, nodes::aovNode::inputCount, 0, "Input", "", nodes::aovNode::firstInput, 1, -1, NODECAT_AOV, 0, false, nodes::aovNode::outputKind, 2},
    {pluginId::AOVNode, nodes::aovNode::inputCount, 0, "Layer", "", nodes::aovNode::firstInput, 1, -1, NODECAT_AOV, 0, true, nodes::aovNode::outputKind, 3},
    {pluginId::LumoraBlendMaterial, nodes::blendMaterial::count, 1, "Material", " mask", nodes::blendMaterial::firstMask, 2, nodes::blendMaterial::firstMask + 1, kTextureCategories},
    {pluginId::LumoraBlendMaterial, nodes::blendMaterial::count, 1, "Material", "", nodes::blendMaterial::firstPart, 1, -1, NODECAT_SUBMATERIAL},
    {pluginId::LumoraLayeredMaterial, nodes::blendMaterial::count, 1, "Layer", "", nodes::blendMaterial::firstPart + 1, 1, -1, NODECAT_MATERIALLAYER, 1},
};
// clang-format on

BoxPin makeNumbered(const Numbered& rule, Int32 index) {
    BoxPin row(rule.before + numberText(index + 1) + rule.after, BoxPin::input);
    row.linkParamId = rule.link + index * rule.linkStep;
    row.typeMask = rule.accepts;
    if (rule.value == -1) return row;
    row.valueParamId = rule.value + index * rule.linkStep;
    row.controlKind = BoxRow::Control::slider;
    return row;
}

Bool isCounted(Int32 host) {
    return std::ranges::find(kNumbered, host, &Numbered::host) != std::end(kNumbered);
}

// Rules with the same count take turns.
void addNumbered(std::vector<BoxPin>& rows, const BaseList2D* node, Int32 host) {
    constexpr Int32 kMost = 1000;
    for (auto first = std::begin(kNumbered); first != std::end(kNumbered);) {
        const auto last = std::find_if(first, std::end(kNumbered), [&](const Numbered& rule) {
            return rule.host != first->host || rule.count != first->count || rule.wantedKind != first->wantedKind;
        });
        if (first->host == host && (first->kind == -1 || getPrmInt(node, first->kind, 1) == first->wantedKind)) {
            const Int32 count = std::min(getPrmInt(node, first->count, first->countPreset), kMost) - first->omitted;
            for (Int32 i = 0; i < count; ++i)
                for (auto rule = first; rule != last; ++rule)
                    rows.push_back(makeNumbered(*rule, rule->lastFirst ? count - 1 - i : i));
        }
        first = last;
    }
}

BoxPin makeInput(const String& label, Int32 link, UInt32 accepts = kTextureCategories) {
    BoxPin row(label, BoxPin::input);
    row.linkParamId = link;
    row.typeMask = accepts;
    return row;
}

// ---- Rows that a node names

// What a compiled script declares; each input is a parameter of the node.
void addScriptRows(std::vector<BoxPin>& rows, const BaseList2D* node) {
    struct Input {
        const char* type;
        BoxRow::Control control;
        UInt32 accepts;
    };
    constexpr Input kInputs[] = {
        {"Float", BoxRow::Control::slider, 0},  {"Int", BoxRow::Control::slider, 0},
        {"Bool", BoxRow::Control::checkBox, 0}, {"Enum", BoxRow::Control::list, 0},
        {"ShaderLink", {}, kTextureCategories}, {"Projection", {}, NODECAT_PROJECTION},
    };
    const BaseContainer* pins = node->GetDataInstance()->GetContainerInstance(oslSlot::inputs);
    for (Int32 i = 0; pins && i < pins->GetCount(); ++i) {
        const BaseContainer* pin = pins->GetIndexData(i)->GetContainer();
        const auto input = std::ranges::find_if(
            kInputs, [&](const Input& each) { return pin && pin->GetString(0) == String(each.type); });
        if (input == std::end(kInputs)) continue;
        const Int32 parameter = pins->GetIndexId(i);
        if (input->accepts) {
            rows.push_back(makeInput(pin->GetString(1), parameter, input->accepts));
            if (input->accepts == NODECAT_PROJECTION || !pin->Has(oslInput::ownValue)) continue;
            rows.back().valueParamId = parameter + oslSlot::toColor;
            rows.back().controlKind = BoxRow::Control::color;
            continue;
        }
        BoxPin row(pin->GetString(1), BoxPin::control);
        row.valueParamId = parameter;
        row.controlKind = input->control;
        row.range = {.minimum = pin->GetFloat(descKey::minimum, -1e24),
                     .maximum = pin->GetFloat(descKey::maximum, 1e24),
                     .step = pin->GetFloat(descKey::step, 0.001),
                     .from = pin->GetFloat(descKey::sliderMinimum),
                     .to = pin->GetFloat(descKey::sliderMaximum, 1)};
        const BaseContainer* choices = pin->GetContainerInstance(2);
        for (Int32 j = 0; choices && j < choices->GetCount(); ++j)
            if (choices->GetIndexData(j)->GetType() == dataType::typeString)
                row.addChoice(choices->GetIndexData(j)->GetString(), choices->GetIndexId(j));
        rows.push_back(std::move(row));
    }
}

void addGradientRows(std::vector<BoxPin>& rows, const BaseList2D* node) {
    using namespace nodes::gradientNode;
    GeData value;
    const Bool hasInputs = getPrmInt(node, inputsOn, 0) != 0;
    const Gradient* gradient = node->GetParameter(knots, value) ? value.GetCustomData<Gradient>() : nullptr;
    for (std::size_t i = 1; i < rows.size(); ++i) rows[i].available = hasInputs;
    for (Int32 i = 0; hasInputs && gradient && i < gradient->GetKnotCount(); ++i)
        rows.push_back(makeInput("value" + numberText(i + 1), firstKnotLink + i));
}

// ---- Rows of the node's table

BoxPin toPin(const BoxRow& row) {
    BoxPin pin(row.label, BoxPin::Kind(row.kind));
    pin.linkParamId = row.link;
    pin.valueParamId = row.value;
    pin.enableParamId = row.toggle;
    pin.typeMask = row.accepts;
    pin.controlKind = row.control;
    pin.tableRow = row.row;
    pin.enginePinId = Int32(row.pin);
    pin.sectionIndex = row.section;
    pin.collapsed = !(row.row->look & nodes::boxOpen);
    for (const table::Choice& choice : row.choices) pin.addChoice(choice.text, choice.id);
    return pin;
}

// Some inputs are called differently in some kinds of material.
void renameByKind(BoxPin& row, Int32 host, Int32 kind) {
    struct Names {
        Int32 host, universal, albedo, metallic;
    };
    constexpr Names kNames[] = {
        {pluginId::LumoraMaterial, nodes::materialKind::universal, nodes::universalMaterial::albedoLink,
         nodes::universalMaterial::metallicLink},
        {pluginId::LumoraSubMaterial, nodes::subMaterialKind::subUniversal, nodes::subMaterial::albedoLink,
         nodes::subMaterial::metallicLink},
    };
    const auto names = std::ranges::find(kNames, host, &Names::host);
    if (names == std::end(kNames)) return;
    const Bool isUniversal = kind == names->universal;
    if (row.linkParamId == names->albedo) row.label = isUniversal ? "Albedo" : "Diffuse";
    if (row.linkParamId == names->metallic) row.label = isUniversal ? "Metallic" : "Specular map";
}

// Lights without a surface have a texture of their own.
Bool countsForLight(Int32 link, const BaseObject* light) {
    using namespace nodes::lightTagParam;
    const Int32 type = getPrmInt(light, lightParam::type, -1);
    const Bool isPoint = type == lightType::omni || type == lightType::distant, isSpot = type == lightType::spot;
    if (!light) return true;
    return link == pointTexture ? isPoint : link == medium ? isSpot : !isPoint && (link != distribution || !isSpot);
}

void chooseRows(std::vector<BoxPin>& rows, const nodes::Node& table, const BaseList2D* node) {
    const nodes::Row* selector = nodes::findSelector(table);
    Int32 kind = selector ? getPrmInt(node, selector->value, nodes::fallback(*selector).toInt()) : 0;
    if (table.host == pluginId::LumoraMaterial && kind == nodes::materialKind::diffuse2)
        kind = nodes::materialKind::diffuse; // the same for the engine
    for (BoxPin& row : rows) {
        if (!row.tableRow) continue;
        row.available = (!selector || row.tableRow->when.boxed.has(kind)) &&
                        (row.enableParamId == -1 || getPrmBool(node, row.enableParamId, true));
        renameByKind(row, table.host, kind);
        if (table.host == pluginId::LumoraLightTag)
            row.available &= countsForLight(row.linkParamId, static_cast<const BaseTag*>(node)->GetObject());
    }
    if (table.host == pluginId::MaterialLayer && kind == nodes::layerKind::layerGroup)
        for (BoxPin& row : rows)
            if (const Int32 layer = row.linkParamId - nodes::materialLayer::firstLayer; layer >= 0)
                row.available &= layer < getPrmInt(node, nodes::materialLayer::count, 0);
    if (table.host == pluginId::TriplanarTexture && getPrmBool(node, nodes::triplanar::singleTexture, false))
        for (std::size_t i = 1; i < rows.size() && i <= 5; ++i) rows[i].available = false;
}

} // namespace

std::vector<BoxPin> makeBoxRows(const BaseList2D* node, Int32 host) {
    std::vector<BoxPin> rows;
    const nodes::Node* table = nodes::findForBox(host);
    if (table)
        for (const BoxRow& row : nodes::boxRows(*table))
            if (!isCounted(host) || row.kind == BoxRow::Kind::control || row.row->kind != nodes::Kind::special)
                rows.push_back(toPin(row));
    if (!node) return rows;
    if (table) chooseRows(rows, *table, node);

    if (host == pluginId::LumoraBlendMaterial)
        rows.push_back(makeInput("Displacement", nodes::blendMaterial::displacement, NODECAT_DISPLACEMENT));
    if (host == pluginId::LumoraLayeredMaterial)
        rows.push_back(makeInput("Base material", nodes::blendMaterial::firstPart, NODECAT_SUBMATERIAL));
    addNumbered(rows, node, host);

    const Bool isScript = host == pluginId::OslTexture || host == pluginId::GeodexObject;
    const Bool isScriptedProjection =
        host == pluginId::TextureProjection &&
        getPrmInt(node, nodes::projectionNode::kind, 0) == nodes::projectionKind::oslProjection;
    if (isScript || isScriptedProjection) addScriptRows(rows, node);
    if (host == pluginId::GradientTexture) addGradientRows(rows, node);
    if (host == shaderType::layerShader) {
        const auto* layers = static_cast<const LayerShader*>(node);
        for (Int32 i = 0; i < layers->GetLayerCount(); ++i)
            rows.push_back(makeInput(layers->GetLayerName(i), -1, NODECAT_TEXTURE));
    }
    if (host == materialType::standardMaterial)
        if (const auto layer = static_cast<const BaseMaterial*>(node)->GetReflectionLayerIndex(0)) {
            rows.insert(rows.begin() + std::min<std::ptrdiff_t>(4, std::ssize(rows)),
                        makeInput("Reflectance", layer->GetDataID() + reflectionLayer::link));
        }
    return rows;
}
