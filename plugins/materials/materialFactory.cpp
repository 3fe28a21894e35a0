#include "plugins/materials/materialFactory.h"

#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/container.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"

#include <algorithm>
#include <array>

namespace {

using namespace nodes::universalMaterial;
namespace types = nodes::materialKind;

struct Preset {
    const char* keyword;
    Int32 type;
    const char* name;
    struct Parameter {
        Int32 id = 0;
        table::Val value;
    };
    std::array<Parameter, 4> parameters = {};
};

// clang-format off
constexpr Preset kPresets[] = {
    {"diffuse",   pluginId::LumoraMaterial,        "LmrDiffuse",    {{{kind, Int32(types::diffuse)}}}},
    {"glossy",    pluginId::LumoraMaterial,        "LmrGlossy",     {{{kind, Int32(types::glossy)}}}},
    {"metal",     pluginId::LumoraMaterial,        "LmrMetal",      {{{kind, Int32(types::metallic)}, {metallic, 1.0}, {albedoColor, Vector()}}}},
    {"univ",      pluginId::LumoraMaterial,        "LmrUniversal",  {{{kind, Int32(types::universal)}}}},
    {"std",       pluginId::StandardSurface,       "LmrStdSurface"},
    {"hair",      pluginId::HairMaterial,          "LmrHair"},
    {"toon",      pluginId::LumoraMaterial,        "LmrToon",       {{{kind, Int32(types::toon)}}}},
    {"composite", pluginId::LumoraBlendMaterial,   "LmrComposite",  {{{nodes::blendMaterial::layered, Int32(0)}}}},
    {"layered",   pluginId::LumoraLayeredMaterial, "LmrLayered",    {{{nodes::blendMaterial::layered, Int32(1)}}}},
    {"specular",  pluginId::LumoraMaterial,        "LmrSpecular",   {{{kind, Int32(types::specular)}, {reflection, 1.0}, {roughness, 0.0}, {transmissionColor, Vector(0.9)}}}},
    {"mix",       pluginId::LumoraMixMaterial,     "LmrMix"},
    {"clip",      pluginId::ClippingMaterial,      "Clipping"},
    {"portal",    pluginId::LumoraPortal,          "LmrPortal"},
    {"clipping",  pluginId::ClippingMaterial,      "LmrClipping"},
};
// clang-format on

} // namespace

BaseMaterial* createMaterialByType(const String& keyword, BaseDocument* document) {
    const auto preset = std::find_if(std::begin(kPresets), std::end(kPresets),
                                     [&](const Preset& row) { return keyword == row.keyword; });
    if (preset == std::end(kPresets) || !document) return nullptr;
    BaseMaterial* material = BaseMaterial::Alloc(preset->type);
    if (!material) return nullptr;

    BaseContainer* data = material->GetDataInstance();
    data->SetBool(nodeEntry::previewThreaded, false);
    for (const Preset::Parameter& parameter : preset->parameters) {
        if (parameter.value) data->SetData(parameter.id, toData(parameter.value));
    }
    if (preset->type == pluginId::LumoraMixMaterial) {
        addFloatTextureToLink(material, nodes::mixMaterial::amountLink, 0.5);
    }
    material->SetName(uniqueMaterialName(preset->name, document));
    document->InsertMaterial(material);
    document->SetActiveMaterial(material);
    const UndoStep step(document);
    document->AddUndo(undo::UNDOTYPE_NEW, material);
    return material;
}

BaseMaterial* findMaterialByName(const String& name, const BaseDocument* document) {
    BaseMaterial* material = document ? document->GetFirstMaterial() : nullptr;
    while (material && material->GetName() != name) material = material->GetNext();
    return material;
}

String uniqueMaterialName(const String& base, const BaseDocument* document) {
    Int32 number = 1;
    while (findMaterialByName(base + numberText(number), document)) ++number;
    return base + numberText(number);
}

String freeMaterialName(const String& name, const BaseDocument* document) {
    if (!findMaterialByName(name, document)) return name;
    Int32 end = name.GetLength();
    while (end > 0 && name[end - 1] >= U'0' && name[end - 1] <= U'9') --end;
    return uniqueMaterialName(name.Left(end), document);
}
