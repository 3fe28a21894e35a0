// The engine's diffuse, glossy, specular, metallic, toon and universal materials, which one host material stands for.
#include "catalogues/nodes/ids.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/nodes/description.h"
#include "core/nodes/parameter.h"
#include "core/pluginPrefs.h"
#include "core/registrations.h"
#include "plugins/materials/materialElements.h"
#include "plugins/materials/shadedMaterial.h"
#include "plugins/nodeParameters.h"

using namespace nodes::universalMaterial;
using namespace nodes::materialKind;

namespace {

const nodes::Node& getTable() {
    static const nodes::Node* table = nodes::findByHost(materialType::LumoraMaterial);
    return *table;
}

const char* getHelpPage(Int32 type) {
    switch (type) {
    case glossy:
        return "GlossyMaterial.html";
    case specular:
        return "SpecularMaterial.html";
    case nodes::materialKind::metallic:
        return "MetallicMaterial.html";
    case toon:
        return "ToonMaterial.html";
    case universal:
        return "UniversalMaterial.html";
    default:
        return "DiffuseMaterial.html";
    }
}

// What an element is called for some types.
constexpr ElementName kNames[] = {
    {nodes::materialKind::metallic, nodes::universalMaterial::metallic, "Metallic"},
    {nodes::materialKind::metallic, iorGroup, "IOR"},
    {nodes::materialKind::metallic, iorOn, "IOR"},
    {universal, albedoOn, "Albedo"},
    {universal, albedoGroup, "Albedo"},
    {universal, metallicOn, "Metallic"},
    {universal, metallicGroup, "Metallic"},
    {universal, nodes::universalMaterial::metallic, "Metallic"},
    {universal, filmOn, "Thin film layer"},
    {universal, filmGroup, "Thin film layer"},
    {universal, iorOn, "IOR"},
    {universal, iorGroup, "IOR"},
    {universal, dielectricIor, "Dielectric IOR"},
};

class LumoraMaterial : public ShadedMaterial {
public:
    LumoraMaterial() : ShadedMaterial({preview, helpButton, editorButton}) {}

    Bool Init(BaseList2D* node) override {
        if (!node || !node->GetDataInstance()) return false;
        BaseContainer& values = *node->GetDataInstance();
        setDefaults(getTable(), node);
        values.SetPointer(nodeEntry::engineNodeStamp, nullptr);
        values.SetPointer(nodeEntry::sourceMaterial, nullptr);
        const BaseDocument* document = node->GetDocument();
        if (logMask & LOG_MAT)
            logMsg(LOG_MAT, "LumoraMat Init:" + String::PointerToString(node) + "  " + node->GetName() +
                                " time:" + String::FloatToString(GeGetMilliSeconds()) +
                                " doc:" + (document ? document->GetName() : String()));
        return storePreviewValue(values);
    }

    Bool Message(BaseList2D* node, Int32 type, void* data) override {
        if (!node) return false;
        if (const auto answer = answerMessage(node, type, data)) return *answer;
        if (type != nodeMessage::MSG_DESCRIPTION_COMMAND || !data) return ShadedMaterial::Message(node, type, data);
        const Int32 button = getDescCommandId(data);
        if (button == addDiffuseRamp)
            addToonRamp(node, diffuseRamp);
        else if (button == addSpecularRamp)
            addToonRamp(node, specularRamp);
        else
            return pressButton(getTable(), node, button) != Press::cancelled;
        return true;
    }

    Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags) override {
        if (!node || !description->LoadDescription(node->GetType())) return false;
        const DescID* singleId = description->GetSingleDescID();
        BaseContainer& values = *node->GetDataInstance();
        const Int32 type = values.GetInt32(kind);
        if (const Int32 model = values.GetInt32(brdf); model < 0 || model > lastBrdf) values.SetInt32(brdf, 0);

        addElements(getTable(), node, description, singleId);
        addPreview(description, singleId);
        if (values.GetInt32(reflectionMode) != rgbIor)
            for (Int32 id = ior; id <= iorEnd; ++id) hideDescElement(description, singleId, id, true);
        if (type == universal) removeChoice(description, brdf, ward);
        nameElements(description, kNames, type, descKey::shortName);

        flags |= parameterFlag::DESCFLAGS_DESC_LOADED;
        return true;
    }

    Bool SetDParameter(BaseList2D* node, const DescID& id, const GeData& value, Int32& flags) override {
        BaseContainer& values = *node->GetDataInstance();
        if (id.GetId() == kind && value.GetInt32() == specular && values.GetInt32(kind) != specular) clearGlass(values);
        return ShadedMaterial::SetDParameter(node, id, value, flags);
    }

    Bool GetDEnabling(BaseList2D*, const DescID&, const GeData&, Int32, const BaseContainer*) override { return true; }

protected:
    void openHelp(BaseList2D* node) override {
        SpecialEventAdd(privateMessage::helpByName, UInt64(getHelpPage(getPrmInt(node, kind, 0))));
    }

    void readLayers(BaseMaterial* material) override {
        surface = {getPrmVector(material, albedoColor, {}), nullptr, getPrmFloat(material, albedoMix, 1)};
        if (surface.color == Vector() && surface.weight == 1) surface.color = Vector(getPrmFloat(material, albedo, 0));
        if (getPrmBool(material, albedoOn, true))
            surface.shader = getShader(material, albedoLink);
        else
            surface.color = {};

        opacityOn = getPrmBool(material, nodes::universalMaterial::opacityOn, true);
        opacity = {getPrmVector(material, opacityColor, {}), nullptr, getPrmFloat(material, opacityMix, 1)};
        if (opacity.color == Vector())
            opacity.color = Vector(getPrmFloat(material, nodes::universalMaterial::opacity, 1));
        if (opacityOn)
            opacity.shader = getShader(material, opacityLink);
        else
            opacity.color = Vector(1);
    }

private:
    static void addPreview(Description* description, const DescID* singleId) {
        const DescID element(preview, dataType::typeMaterialPreview);
        if (singleId && !element.IsPartOf(*singleId)) return;
        description->SetParameter(element, GetCustomDataTypeDefault(dataType::typeMaterialPreview),
                                  DescID(previewGroup));
    }

    // A material that becomes specular without any transmission would be black.
    static void clearGlass(BaseContainer& values) {
        if (values.GetFloat(transmission) != 0 || values.GetVector(transmissionColor) != Vector()) return;
        values.SetFloat(transmission, 0);
        values.SetVector(transmissionColor, Vector(1));
        values.SetFloat(reflection, 1);
        values.SetFloat(roughness, 0);
    }
};

NodeData* makeMaterial() {
    return new LumoraMaterial;
}

} // namespace

Bool RegisterLumoraMaterial() {
    const Int32 alpha = pluginPrefs && pluginPrefs->glPreviewAlpha ? pluginFlag::viewportAlpha : 0;
    return RegisterMaterialPlugin(getTable().host, GeLoadString(getTable().nameString),
                                  pluginFlag::ownViewportTexture | pluginFlag::materialFlag32 | alpha, makeMaterial,
                                  getTable().className, 0);
}
