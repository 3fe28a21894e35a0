// The object tag. The send reads it into the settings of each object, so that no row has a pin.
#include "catalogues/nodes/families.h"
#include "catalogues/nodes/tags.h"
#include "res/description/LumoraObjectTag.h"

namespace nodes {

namespace {

using namespace objectTagParam;

// clang-format off

constexpr Choice kGroups[] = {{0, "Static"}, {1, "Movable"}, {2, "Movable 2"}, {3, "Movable 3"}};
constexpr Choice kBlurModes[] = {
    {0, "None"}, {1, "Transform"}, {blurByVertices, "Transform and vertices"}, {blurByVelocity, "Vertex velocity"},
};
constexpr Choice kPassModes[] = {{lightPassesAll, "All"}, {lightPassesChosen, "Custom"}};
constexpr Choice kCustomAovsOfTag[] = {
    {kNoCustomAov, "None"}, {0, "Custom AOV 1"}, {1, "Custom AOV 2"}, {2, "Custom AOV 3"}, {3, "Custom AOV 4"},
    {4, "Custom AOV 5"}, {5, "Custom AOV 6"}, {6, "Custom AOV 7"}, {7, "Custom AOV 8"}, {8, "Custom AOV 9"},
    {9, "Custom AOV 10"}, {10, "Custom AOV 11"}, {11, "Custom AOV 12"}, {12, "Custom AOV 13"}, {13, "Custom AOV 14"},
    {14, "Custom AOV 15"}, {15, "Custom AOV 16"}, {16, "Custom AOV 17"}, {17, "Custom AOV 18"}, {18, "Custom AOV 19"},
    {19, "Custom AOV 20"},
};
constexpr Choice kParticleModes[] = {{0, "Disabled"}, {1, "Spheres or objects"}, {2, "Volume"}, {3, "Distance field"}};
constexpr Choice kFluidChannels[] = {
    {0, "Density"}, {1, "Temperature"}, {2, "Fuel"}, {3, "Burn"}, {4, "None"}, {5, "Velocity U"}, {6, "Velocity V"},
    {7, "Velocity W"},
};

consteval auto lightPassRows() {
    constexpr Text kLights[] = {"Sun", "Environment", "1", "2", "3", "4", "5", "6", "7", "8"};
    std::array<Row, std::size(kLights)> rows;
    for (Int32 i = 0; i < std::ssize(kLights); ++i)
        rows[i] = {.kind = stored, .label = kLights[i], .value = firstLightPass + i, .init = true,
                   .group = lightPassGroup};
    return rows;
}
constexpr auto kObjectRows = rows({
    {.kind = group, .hostLabel = "Object", .element = 1348, .open = true},
    {.kind = stored, .label = "Object group", .value = objectTagParam::group, .init = 1, .choices = kGroups,
     .help = "Static objects are sent together, which is quick for a set that never moves; movable ones follow each "
             "edit alone."},
    {.kind = stored, .label = "Motion blur", .value = motionBlurMode, .init = 1, .choices = kBlurModes,
     .help = "What is blurred: the way of the whole object, that of its points too, or what velocity maps say."},
    {.kind = group, .hostLabel = "Velocity maps", .element = velocityGroup, .open = true, .group = 1348},
    {.kind = link, .label = "Velocity X", .link = velocityX,
     .help = "A vertex map with the speed along x. All three maps are needed: one of zeros stands for no movement."},
    {.kind = link, .label = "Velocity Y", .link = velocityY,
     .help = "A vertex map with the speed along y."},
    {.kind = link, .label = "Velocity Z", .link = velocityZ,
     .help = "A vertex map with the speed along z."},
    {.kind = stored, .label = "Find by identity", .value = ignorePaths, .missing = false, .group = 1348,
     .help = "Keeps track of the object itself in place of its place in the tree: for generators that build it anew."},

    {.kind = group, .hostLabel = "Visibility", .element = visibilityGroup, .open = true},
    {.kind = stored, .label = "General", .value = visibility, .init = 1.0, .range = {0, 1, 0.001},
     .help = "Below 1 the whole object is transparent, whatever its material: for fading in and out."},
    {.kind = stored, .label = "Camera visibility", .value = cameraVisible, .init = true,
     .help = "Off, the camera does not see the object, but its shadow and mirror image stay."},
    {.kind = stored, .label = "Shadow visibility", .value = shadowVisible, .init = true,
     .help = "Off, the object casts no shadow."},
    {.kind = stored, .label = "Dirt visibility", .value = dirtVisible, .init = true,
     .help = "Off, the object leaves no dirt on others."},
    {.kind = stored, .label = "Curvature visibility", .value = curvatureVisible, .init = true,
     .help = "Off, curvature textures do not see the object."},

    {.kind = group, .hostLabel = "Object layer", .element = layerGroup, .open = true},
    {.kind = stored, .label = "Render layer ID", .value = renderLayer, .init = 1, .range = {1, 255, 1},
     .help = "The render layer of the object: the settings of final frames render one layer alone, with the shadows "
             "of the others."},
    {.kind = stored, .label = "Baking group ID", .value = bakingGroup, .init = 1, .range = {1, 65535, 1},
     .help = "The group by which a baking camera finds the object."},
    {.kind = stored, .label = "Use display color", .value = useDisplayColor, .init = false,
     .help = "Takes the colour that the object has in the host's views as its layer colour."},
    {.kind = stored, .label = "Layer color", .value = layerColor, .init = kBlack,
     .help = "What the texture \"Object layer color\" and the pass of that name show here."},
    {.kind = stored, .label = "Object ID", .value = objectId, .init = 0, .range = {0, 65535, 1},
     .help = "The number of an instance: it has its own mask in the pass \"CryptoUserInstanceID\", and its colour of "
             "\"Instance color\". Other objects do not show it."},
    {.kind = stored, .label = "Custom AOV", .value = customAov, .init = kNoCustomAov, .choices = kCustomAovsOfTag,
     .help = "Shows the object in this render pass alone, as a mask."},
    {.kind = stored, .label = "Custom AOV channel", .value = customAovChannel, .init = 0,
     .choices = choices::kColorChannels,
     .help = "The channel for the mask: one pass can hold three."},
    {.kind = stored, .label = "Light passes", .value = lightPassMode, .init = lightPassesAll, .choices = kPassModes,
     .help = "\"Custom\" chooses below which lamps light the object."},
    {.kind = group, .hostLabel = "Light passes",
     .element = lightPassGroup, .columns = 5, .open = true, .group = layerGroup},

    {.kind = group, .hostLabel = "Geometry", .element = plainGroup},
    {.kind = stored, .label = "Subdivision levels", .value = subdivisionLevels, .init = 0, .range = {0, 10, 1},
     .help = "How often polygons are parted and rounded in the engine alone: the host's scene stays light."},
    {.kind = stored, .label = "Subdivision sharpness", .value = subdivisionSharpness, .init = 0.0,
     .range = {0, 10, 0.001},
     .help = "How much the original edges stay sharp."},
    {.kind = stored, .label = "Subdivision boundary", .value = subdivisionBoundary, .missing = 1, .range = {0, 3, 1},
     .help = "What happens at open borders: 0 and 1 round them, 2 keeps their corners, 3 keeps them as they are."},
    {.kind = stored, .label = "Rebuild mode", .value = rebuildMode, .init = 0, .range = {0, 3, 1},
     .help = "Other than 0 sends the object at every look: only for plug-ins whose changes are missed."},
    {.kind = stored, .label = "Render lines as hair", .value = renderLines, .init = false,
     .help = "Splines show as fibres of the widths below."},
    {.kind = stored, .label = "Root width", .value = hairRootWidth, .init = 1.0, .range = {0, 1000, 0.001, 0, 10},
     .help = "The thickness of each fibre where it begins."},
    {.kind = stored, .label = "Tip width", .value = hairTipWidth, .init = 1.0, .range = {0, 1000, 0.001, 0, 10},
     .help = "The thickness of each fibre where it ends."},

    {.kind = group, .hostLabel = "Particles and volumes", .element = particleGroup, .open = true},
    {.kind = stored, .label = "Render as", .value = particleMode, .missing = 0, .choices = kParticleModes,
     .help = "Particles become balls or copies of objects; fluids and volumes also smoke, or a closed surface where they "
             "hold distances. Smoke of the host's own volume objects stands half a cell aside: the finer the cells, the "
             "less."},
    {.kind = stored, .label = "Size", .value = particleSize, .init = 4.0, .range = {0, 1e6, 0.001, 0, 100},
     .help = "The size of the cells of smoke and liquid: smaller ones are finer and take more memory."},
    {.kind = group, .hostLabel = "Particles", .element = instanceGroup, .open = true, .group = particleGroup},
    {.kind = special, .label = "Objects", .value = particleObjects,
     .help = "The objects that are copied to the particles; none: balls."},
    {.kind = stored, .label = "Placed by group", .value = placedByGroup, .init = false,
     .help = "The groups of particles decide which object each one gets."},
    {.kind = group, .hostLabel = "Volume", .element = volumeGroup, .open = true, .group = particleGroup},
    {.kind = stored, .label = "Absorption and scattering", .value = firstChannel, .init = 0, .choices = kFluidChannels,
     .help = "The data of the fluid that show as smoke."},
    {.kind = stored, .label = "Emission", .value = secondChannel, .init = 1, .choices = kFluidChannels,
     .help = "The data of the fluid that show as fire."},
    {.kind = stored, .label = "Use shading channels", .value = useShading, .init = false,
     .help = "Colours smoke and fire as the fluid's own settings say."},
    {.kind = stored, .label = "Use velocity", .value = 1314, .init = false,
     .help = "Blurs smoke and fire that move."},
    {.kind = stored, .label = "Step factor", .value = 1315, .init = 1.0, .range = {0.001, 1000, 0.001, 0.1, 10},
     .help = "How far they are blurred."},
    {.kind = link, .label = "Volume medium", .link = objectTagParam::volumeMedium,
     .accepts = Accepts::anyMedium, .group = particleGroup, .box = 1,
     .help = "What smoke and fire look like."},
    {.kind = group, .element = mediumGroup, .columns = 2, .open = true, .group = particleGroup},
    {.kind = button, .label = "Add volume medium", .add = {addVolumeMedium},
     .help = "Makes what the smoke looks like."},
    {.kind = button, .label = "Add standard volume", .add = {addStandardVolume},
     .help = "The same with the numbers of the open standard."},
}, lightPassRows());
constexpr Start kObjectStarts[] = {
    {stored1280, true}, {stored1287, false}, {stored1289, 0}, {1299, 20.0}, {1309, 0.0}, {1316, false},
};

// clang-format on

} // namespace

const Node tags::object = {.host = pluginId::LumoraObjectTag,
                           .className = "LumoraObjectTag",
                           .nameString = 10049,
                           .boxHeight = 120,
                           .boxFlags = preview,
                           .rows = kObjectRows,
                           .starts = kObjectStarts};

} // namespace nodes
