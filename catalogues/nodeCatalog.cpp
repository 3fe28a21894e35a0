#include "catalogues/nodeCatalog.h"

#include "catalogues/choices.h"
#include "catalogues/nodes/boxRows.h"
#include "catalogues/pluginIds.h"

using namespace nodes;

namespace {

// clang-format off

// The nodes of each section, in the order of the menus. What a node is called and looks like stands in its table.
namespace section {
using namespace pluginId;
using namespace shaderType;

constexpr Int32 materials[] = {
    LumoraMaterial, StandardSurface, LumoraMixMaterial, LumoraBlendMaterial, LumoraLayeredMaterial, HairMaterial,
    ClippingMaterial, ShadowCatcherMaterial, LumoraSubMaterial, MaterialLayer,
};
constexpr Int32 textures[] = {
    ImageTexture, RgbSpectrum, FloatTexture, GaussianSpectrum, BakingTexture, ImageTiles, AttributeTex, WCoordinate,
    CustomNode,
};
constexpr Int32 placement[] = {Transform, TextureProjection};
constexpr Int32 generators[] = {
    ChecksMixTexture, CurvatureTexture, DirtTexture, LumoraFalloffMap, InstanceColor, InstanceRange, InstanceHighlight,
    ObjectLayerColor, MarbleTexture, C4DNoiseTexture, NoiseTexture, RandomColor, RidgedFractal, SineWaveTexture,
    PolygonSide, TurbulenceTexture, ColorKey, ColorSpaceConv,
};
constexpr Int32 mappings[] = {
    AddTexture, ClampTexture, ColorCorrectionTexture, ImageAdjustment, JitteredColorCorrection, CompareTexture,
    CosinemixTexture, InvertTexture, MixTexture, MultiplyTexture, GradientTexture, SubtractTexture, TriplanarTexture,
    UvwTransform,
};
constexpr Int32 displacement[] = {LumoraDisplacement, DisplacementMixer};
constexpr Int32 emission[] = {BlackBodyEmission, TextureEmission};
constexpr Int32 media[] = {
    AbsorptionMedium, ScatteringMedium, VolumeMedium, VolumeGradient, RandomWalkMedium, StandardVolume,
};
constexpr Int32 others[] = {
    RoundEdges, CompositeTexture, CompositeTextureLayer, CustomTexture, CustomPattern, CustomValue, FieldTexture,
    ToonRampTexture,
};
constexpr Int32 utilities[] = {
    ChannelMap, ChannelMerge, ChannelPick, ChannelInvert, ChaosTexture, RaySwitch, SpotlightDistribution,
};
constexpr Int32 scripts[] = {OslTexture};
constexpr Int32 host[] = {
    vertexMapShader, moGraphColorShader, moGraphMultiShader, bitmapShader, colorizerShader, gradientShader, noiseShader,
    RefShader,
};
constexpr Int32 outputs[] = {AOVNode, RenderPassAOV};
} // namespace section

constexpr struct {
    const char* header;
    UInt32 category;
    std::span<const Int32> nodes;
} kSections[] = {
    {"Materials", NODECAT_MATERIAL, section::materials},
    {"Textures", NODECAT_TEXTURE, section::textures},
    {"Transform/Projection", NODECAT_TRANSFORM | NODECAT_PROJECTION, section::placement},
    {"Generator", NODECAT_GENERATOR, section::generators},
    {"Mappings", NODECAT_MAPPING, section::mappings},
    {"Displacement", NODECAT_DISPLACEMENT, section::displacement},
    {"Emission", NODECAT_EMISSION, section::emission},
    {"Medium", NODECAT_MEDIUM, section::media},
    {"Round edges", NODECAT_ROUNDEDGES, section::others},
    {"Utility", NODECAT_UTILITY, section::utilities},
    {"OSL", NODECAT_OSL, section::scripts},
    {"C4D shaders", NODECAT_HOSTSHADER, section::host},
    {"Aov", NODECAT_AOV, section::outputs},
};

// ---- Nodes of several kinds

constexpr Int32 kCustomTextureKinds[] = {5, 0, 1, 2, 17, 6, 7, 9, 10, 12, 8, 13, 14, 15, 16, 3, 4, 11, 18};
constexpr const char* kFields[] = {"Angular field", "Planar field", "Shape field", "Spherical field"};
constexpr Int32 kOutputKinds[] = {2, 7, 5, 4, 6, 8, 9, 10, 11};

// clang-format on

NodeCatalogEntry makeEntry(const Node& table) {
    NodeCatalogEntry entry;
    entry.name = !table.catalogueName.empty() ? String(table.catalogueName)
                 : table.nameString           ? GeLoadString(table.nameString)
                                              : String(table.name);
    entry.pluginId = table.host;
    entry.iconId = table.icon;
    entry.category = table.category;
    return entry;
}

class Builder {
public:
    std::vector<NodeCatalogEntry> build(std::span<const String> oslScripts, std::span<const String> oslFolders) {
        scripts = oslScripts;
        folders = oslFolders;
        for (const auto& section : kSections) {
            NodeCatalogEntry header;
            header.name = section.header;
            header.category = section.category;
            entries.push_back(header);
            for (const Int32 type : section.nodes) addNode(type);
        }
        return std::move(entries);
    }

private:
    std::span<const String> scripts, folders;
    std::vector<NodeCatalogEntry> entries;

    void addNode(Int32 type) {
        const NodeCatalogEntry entry = makeEntry(*findForBox(type));
        switch (type) {
        case pluginId::CustomTexture:
            addGroup(entry);
            for (const Int32 kind : kCustomTextureKinds) addVariant(choices::kCustomTextures[kind].name, kind);
            return;
        case pluginId::CustomPattern:
            addGroup(entry);
            for (const auto& [kind, text] : choices::kPatternMenu) addVariant(text, kind);
            return;
        case pluginId::CustomValue:
            addGroup(entry);
            for (const auto& name : choices::kValueNodes) addVariant(name, Int32(&name - choices::kValueNodes));
            return;
        case pluginId::FieldTexture:
            addGroup(entry);
            for (const auto& name : kFields) addVariant(name, Int32(&name - kFields));
            return;
        case pluginId::OslTexture:
            entries.push_back(entry);
            return addScripts(entry);
        case pluginId::AOVNode:
            for (const Int32 kind : kOutputKinds) {
                entries.push_back(entry);
                entries.back().name = kind < Int32(std::size(choices::kAovOutputs)) ? choices::kAovOutputs[kind]
                                                                                    : table::Text("Light mixer");
                entries.back().subType = kind;
            }
            return;
        default:
            entries.push_back(entry);
        }
    }

    void addGroup(const NodeCatalogEntry& entry) {
        entries.push_back(entry);
        entries.back().hasVariants = true;
        parent = Int32(entries.size()) - 1;
    }

    void addVariant(const String& name, Int32 kind) {
        NodeCatalogEntry variant = entries[std::size_t(parent)];
        variant.name = name;
        variant.hasVariants = false;
        variant.parentIndex = parent;
        variant.subType = kind;
        entries.push_back(variant);
    }

    // A group for each folder with the scripts that lie in it.
    void addScripts(const NodeCatalogEntry& osl) {
        for (const String& folder : folders) {
            addGroup(osl);
            entries.back().name = "OSL[" + folder + "]";
            for (const String& script : scripts) {
                const std::string path = script.ToUtf8();
                const std::size_t slash = path.rfind('/');
                if (slash == std::string::npos || slash == 0 || String(path.substr(0, slash)) != folder) continue;
                addVariant(String(path.substr(slash + 1)), 0);
                entries.back().scriptPath = script;
            }
        }
    }

    Int32 parent = 0;
};

} // namespace

std::vector<NodeCatalogEntry> makeNodeCatalog(std::span<const String> scripts, std::span<const String> folders) {
    return Builder().build(scripts, folders);
}

Bool isEmptyGroup(const std::vector<NodeCatalogEntry>& catalog, std::size_t entry) {
    return catalog[entry].hasVariants &&
           (entry + 1 == catalog.size() || catalog[entry + 1].parentIndex != Int32(entry));
}
