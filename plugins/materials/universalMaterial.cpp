// The engine's diffuse, glossy, specular, metallic, toon and universal materials, which one host material stands for.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/description.h"
#include "core/nodes/parameter.h"
#include "core/registrations.h"
#include "gui/helpPage.h"
#include "plugins/materials/materialElements.h"
#include "plugins/materials/shadedMaterial.h"

using namespace nodes::universalMaterial;
namespace types = nodes::materialKind;

namespace {

// What an element is called for some types.
constexpr ElementName kNames[] = {
    {types::metallic, iorGroup, "IOR"},
    {types::metallic, iorOn, "IOR"},
    {types::universal, albedoOn, "Albedo"},
    {types::universal, albedoGroup, "Albedo"},
    {types::universal, metallicOn, "Metallic"},
    {types::universal, metallicGroup, "Metallic"},
    {types::universal, filmOn, "Thin film layer"},
    {types::universal, filmGroup, "Thin film layer"},
    {types::universal, iorOn, "IOR"},
    {types::universal, iorGroup, "IOR"},
    {types::universal, dielectricIor, "Dielectric IOR"},
};

class LumoraMaterial : public ShadedMaterial {
public:
    LumoraMaterial() : ShadedMaterial(pluginId::LumoraMaterial, {preview, editorButton, previewGroup}) {}

    Bool SetDParameter(BaseList2D* node, const DescID& id, const GeData& value, Int32& flags) override {
        BaseContainer& values = *node->GetDataInstance();
        if (id.GetId() == kind && value.GetInt32() == types::specular && values.GetInt32(kind) != types::specular)
            clearGlass(values);
        return ShadedMaterial::SetDParameter(node, id, value, flags);
    }

    Bool GetDEnabling(BaseList2D*, const DescID&, const GeData&, Int32, const BaseContainer*) override { return true; }

protected:
    void describe(BaseList2D* node, Description* description, const DescID* singleId) override {
        BaseContainer& values = *node->GetDataInstance();
        if (const Int32 model = values.GetInt32(brdf); model < 0 || model > lastBrdf) values.SetInt32(brdf, 0);
        if (getPrmInt(node, reflectionMode, 0) != rgbIor)
            for (Int32 id = greenIor; id <= blueExtinction; ++id) hideDescElement(description, singleId, id, true);
        const Int32 type = getPrmInt(node, kind, 0);
        if (type == types::universal) removeChoice(description, brdf, ward);
        if (type != types::diffuse2) removeChoice(description, kind, types::diffuse2); // of older scenes
        nameElements(description, kNames, type, descKey::shortName);
    }

    Press press(BaseList2D* node, Int32 button) override {
        if (button != addDiffuseRamp && button != addSpecularRamp) return Press::unknown;
        addToonRamp(node, button == addDiffuseRamp ? diffuseRamp : specularRamp);
        return Press::done;
    }

    void openHelp(BaseList2D* node) override { askForHelp(getMaterialHelpPage(getPrmInt(node, kind, 0))); }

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
    // A material that becomes specular without any transmission would be black.
    static void clearGlass(BaseContainer& values) {
        if (values.GetFloat(transmission) != 0 || values.GetVector(transmissionColor) != Vector()) return;
        values.SetFloat(transmission, 0);
        values.SetVector(transmissionColor, Vector(1));
        values.SetFloat(reflection, 1);
        values.SetFloat(roughness, 0);
    }
};

} // namespace

Bool RegisterLumoraMaterial() {
    return registerMaterial(pluginId::LumoraMaterial, viewportTextureFlags() | pluginFlag::materialFlag32,
                            makeNode<LumoraMaterial>);
}
