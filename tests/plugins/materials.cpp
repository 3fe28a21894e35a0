// Materials and projections where they lean on other nodes.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "materials/osl/scriptFolder.h"
#include "plugins/materials/previewedMaterial.h"
#include "tests/plugins/nodeTest.h"

#include <fstream>

namespace {

// Checks materials and projections whose result depends on what they link: mixes, layers, glass
// settings and scripts. All nodes are made through the base fixture, which inserts them into the
// document so that links between them resolve. Several tests build a circle or refuse a choice on
// purpose, and then expect the search to end or the node to stay as it was.
class Materials : public NodeTest {};

TEST_F(Materials, AreFoundInMixesOfMixes) {
    auto* inner = static_cast<BaseMaterial*>(make(pluginId::LumoraMixMaterial));
    auto* outer = static_cast<BaseMaterial*>(make(pluginId::LumoraMixMaterial));
    auto* part = static_cast<BaseMaterial*>(make(pluginId::LumoraMaterial));
    EXPECT_FALSE(mixUsesMaterial(outer, part));
    outer->SetParameter(DescID(nodes::mixMaterial::first), BaseLink(inner));
    inner->SetParameter(DescID(nodes::mixMaterial::second), BaseLink(outer)); // a circle
    // The two mixes link each other and `part` is in neither, so the search has to end by itself
    // and answer no.
    EXPECT_FALSE(mixUsesMaterial(outer, part));
    inner->SetParameter(DescID(nodes::mixMaterial::first), BaseLink(part));
    EXPECT_TRUE(mixUsesMaterial(outer, part));
    // Use has a direction: a plain material does not use the mix that contains it.
    EXPECT_FALSE(mixUsesMaterial(part, outer));
}

// The host's renderer sees the mix of the two, and stops where materials mix each other.
TEST_F(Materials, AreBlendedByTheHostsRenderer) {
    const auto makePart = [&](const Vector& color) {
        auto* part = static_cast<BaseMaterial*>(make(materialType::standardMaterial));
        part->GetDataInstance()->SetVector(standardParam::color, color);
        return part;
    };
    auto* mix = static_cast<BaseMaterial*>(make(pluginId::LumoraMixMaterial));
    SampleLights lights;
    // The light's direction equals the surface normal, so it falls on at full strength and the
    // part colours come out unscaled.
    lights.lights.push_back({nullptr, Vector(0, 0, -1), Vector(1)});
    AutoFree<VolumeData> sample(VolumeData::Alloc());
    sample->normal = Vector(0, 0, -1);
    sample->lights = &lights;
    const auto shade = [&] {
        // Prepared anew for each shading, since links and amount have changed in between.
        mix->GetNodeData<MaterialData>()->InitRender(mix, InitRenderStruct(document));
        mix->CalcSurface(sample.get());
        return sample->color;
    };
    // A mix without parts is white.
    EXPECT_EQ(shade(), Vector(1));
    mix->SetParameter(DescID(1277), 0.25);
    mix->SetParameter(DescID(1271), BaseLink(makePart({1, 0, 0})));
    mix->SetParameter(DescID(1272), BaseLink(makePart({0, 0, 1})));
    // 1277 is the share of the first part: 0.25 of red plus 0.75 of blue.
    EXPECT_EQ(shade(), Vector(0.25, 0, 0.75));
    mix->SetParameter(DescID(1272), BaseLink(mix));
    // The second part is the mix itself and counts as white: 0.25 × (1, 0, 0) + 0.75 × (1, 1, 1) =
    // (1, 0.75, 0.75).
    EXPECT_EQ(shade(), Vector(1, 0.75, 0.75));
}

TEST_F(Materials, LayersBearTheirKindAndPlace) {
    BaseList2D* material = make(pluginId::LumoraLayeredMaterial);
    material->SetParameter(DescID(1200), 4);
    BaseList2D* group = make(pluginId::MaterialLayer);
    // No answer has been given for the popup, so both buttons return without a choice. They must
    // then create no layer and report the command as not handled.
    for (const auto& [node, button] : {std::pair(material, 1425), {group, 2061}}) { // the user closes the menu
        const DescID id(button);
        DescriptionCommand command{id};
        EXPECT_FALSE(node->Message(nodeMessage::MSG_DESCRIPTION_COMMAND, &command)) << button;
    }
    EXPECT_EQ(getPrmLink(material, 1303), nullptr);
    EXPECT_EQ(getPrmLink(group, 2050), nullptr);
    answerPopup(1004);
    press(material, 1425);
    const BaseList2D* layer = getPrmLink(material, 1303);
    ASSERT_TRUE(layer);
    EXPECT_EQ(layer->GetType(), pluginId::MaterialLayer);
    EXPECT_EQ(layer->GetName(), "Material layer4");
    EXPECT_EQ(getPrmInt(layer, 1191, 0), 4);
    // Creating the layer and linking it is one step, so a single undo empties the link.
    EXPECT_TRUE(document->DoUndo());
    EXPECT_EQ(getPrmLink(material, 1303), nullptr);
}

TEST_F(Materials, BecomeGlassWhenTheUserChoosesIt) {
    using namespace nodes::universalMaterial;
    const auto look = [](BaseList2D* node) { return getPrmVector(node, transmissionColor, {}); };
    BaseList2D* material = make(pluginId::LumoraMaterial);
    material->SetParameter(transmissionColor, Vector());
    setPrmFloat(material, transmission, 0);
    setPrmInt(material, kind, nodes::materialKind::specular);
    // With black as transmission colour, glass would let no light through; choosing the kind
    // therefore turns it white.
    EXPECT_EQ(look(material), Vector(1));

    material->SetParameter(transmissionColor, Vector()); // black on purpose
    setPrmFloat(material, roughness, 0.3);
    BaseList2D* copy = material->GetClone();
    document->InsertMaterial(static_cast<BaseMaterial*>(copy));
    // Describing the copy gives the node its chance to react to its kind. Being copied is not a
    // choice by the user, so black and the roughness of 0.3 must survive.
    EXPECT_TRUE(shows(copy, roughness));
    EXPECT_EQ(look(copy), Vector());
    EXPECT_EQ(getPrmFloat(copy, roughness, 0), 0.3);
}

TEST_F(Materials, ProjectionsTakeTheirScriptFromThePresets) {
    // The stream is a temporary and closes at the end of this statement, so the file is complete
    // before the projection reads it.
    std::ofstream(home.path + "/wave.osl") << "shader Wave(output point uvw = 0) {}";
    oslScripts->folder = String(home.path + "/");
    // Parameter 1937 is an index into this list: 1 picks the script that exists, 0 the one that
    // does not.
    oslScripts->files = {"missing.osl", "wave.osl"};
    BaseList2D* projection = make(pluginId::TextureProjection);
    AttributeView view({projection});
    view.edit(DescID(1360), 7);
    view.edit(DescID(1937), 1);
    EXPECT_EQ(getPrmString(projection, 1901), "shader Wave(output point uvw = 0) {}");
    EXPECT_TRUE(getPrmBool(projection, 1900, false));
    EXPECT_TRUE(getPrmBool(projection, 1906, false));
    view.edit(DescID(1937), 0); // cannot be read: the script stays
    EXPECT_EQ(getPrmString(projection, 1901), "shader Wave(output point uvw = 0) {}");
}

} // namespace
