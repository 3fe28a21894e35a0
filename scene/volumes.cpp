// Fog and fluids: grids of voxels, each in a graph of its own with its medium.
#include "catalogues/pluginIds.h"
#include "core/engine/enginePin.h"
#include "core/flags.h"
#include "core/nodes/parameter.h"
#include "core/sceneOptions.h"
#include "plugins/objects/volumeFile.h"
#include "plugins/objects/volumeObject.h"
#include "res/description/LumoraObjectTag.h"
#include "res/description/VolumeObject.h"
#include "scene/geometry/objectGroup.h"
#include "scene/geometry/objectLayer.h"
#include "scene/geometry/ownGeometry.h"
#include "scene/lights/shaderInput.h"
#include "scene/particles/fluids.h"

#include <algorithm>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

namespace {

constexpr Attribute kScales[] = {Attribute::absorptionScale, Attribute::scatterScale, Attribute::emissionScale};

// Grids and their channels, which lie side by side in every cell.
void setGrid(ApiNode& volume, const std::array<Int32, 3>& counts, const std::vector<Float32>& values,
             Int32 emissionChannel = 0, Float32 emissionScale = 1) {
    constexpr const char* kName = "density";
    volume.set(Attribute::fileName, "", false);
    volume.set(Attribute::gridResolution, Lumora::Float3{Float32(counts[0]), Float32(counts[1]), Float32(counts[2])},
               false);
    volume.set(Attribute::gridValues, values, false);
    volume.set(Attribute::gridNames, std::vector<std::string>{kName}, false);
    for (const Attribute name : {Attribute::absorptionGridName, Attribute::scatterGridName})
        volume.set(name, kName, false);
    for (const Attribute channel : {Attribute::absorptionChannel, Attribute::scatterChannel})
        volume.set(channel, 0, false);
    volume.set(Attribute::emissionChannel, emissionChannel, false);
    for (const Attribute channel :
         {Attribute::velocityXChannel, Attribute::velocityYChannel, Attribute::velocityZChannel})
        volume.set(channel, -1, false);
    for (const Attribute scale : kScales)
        volume.set(scale, scale == Attribute::emissionScale ? emissionScale : 1.0F, false);
}

// Cells have no turned z axis, but the object's space has.
void setPlace(ApiNode& pivot, const Matrix& cellsToObject) {
    Matrix place = cellsToObject;
    EngineMatrix matrix;
    toEngineMatrix(place, Vector(1), matrix, sceneScale);
    for (int i = 0; i < 12; ++i)
        if (i % 4 != 3) matrix[i] *= sceneScale;
    pivot.set(Attribute::transforms, Lumora::Elements(&matrix, 1), true);
}

void fillFromVoxels(ApiNode& volume, ApiNode& pivot, BaseObject& object) {
    constexpr Float32 kEmission = 50;
    const auto fill = [&](const VoxelGrid& grid) {
        setGrid(volume, grid.counts, grid.densities, 0, kEmission);
        // The cells fill the box wholly.
        const auto [x, y, z] = grid.counts;
        const Vector box = getPrmVector(&object, volumeObjectParam::size, Vector(1));
        setPlace(pivot, MatrixScale({box.x / std::max(x, 1), box.y / std::max(y, 1), box.z / std::max(z, 1)}) *
                            MatrixMove(Vector(x, y, z) * -0.5));
    };
    if (getSceneOptions().finerVolumes)
        fill(makeVoxels(object, getPrmFloat(&object, volumeObjectParam::refinement, 1)));
    else
        fill(*getVoxels(object));
}

// The grids that a medium asks for by their names.
std::vector<std::string> getGridNames(const BaseObject& object) {
    constexpr Int32 kNames[] = {2022, 2032, 2039, 2045, 2049}; // of a standard volume
    const BaseShader* medium = getShader(&object, volumeObjectParam::medium);
    std::vector<std::string> names;
    for (const Int32 id : kNames)
        if (const std::string name = getPrmString(medium, id).ToUtf8();
            !name.empty() && std::ranges::find(names, name) == names.end())
            names.push_back(name);
    return names;
}

// The engine reads the file again only when something has changed that counts for it.
void fillFromFile(ApiNode& volume, ApiNode& pivot, BaseObject& object) {
    using namespace volumeObjectParam;
    const BaseDocument* document = object.GetDocument();
    const Int32 frame = document ? document->GetTime().GetFrame(document->GetFps()) : 0;
    constexpr Attribute kNames[] = {Attribute::absorptionGridName, Attribute::scatterGridName,
                                    Attribute::emissionGridName,   Attribute::velocityXGridName,
                                    Attribute::velocityYGridName,  Attribute::velocityZGridName};
    const auto set = [&](Attribute attribute, const auto& value) {
        return setAttribute(volume, attribute, value, false);
    };
    for (Int32 i = 0; i < Int32(std::size(kNames)); ++i) set(kNames[i], getPrmString(&object, gridName + i));
    if (const std::vector<std::string> names = getGridNames(object);
        volume.getStringArray(Attribute::gridNames) != names)
        volume.set(Attribute::gridNames, names, false);
    set(Attribute::velocityGridsOn, getPrmBool(&object, velocityOn, false));
    set(Attribute::velocityScale, getPrmFloat(&object, velocityScale, 1));
    Bool reload = set(Attribute::importUnit, getPrmInt(&object, importUnit, 1));
    for (Int32 i = 0; i < 3; ++i) reload |= set(kScales[i], getPrmFloat(&object, absorptionScale + i, 1));
    set(Attribute::fileName, getVolumeFile(object, frame));
    if (reload) volume.set(Attribute::reload, true, false);

    // A metre of the file is one unit of the scene.
    EngineMatrix place{};
    for (int axis = 0; axis < 3; ++axis) place[axis * 5] = sceneScale;
    pivot.set(Attribute::transforms, Lumora::Elements(&place, 1), true);
}

// The host's own volumes.
void fillFromHost(ApiNode& volume, ApiNode& pivot, const BaseObject& object) {
    const VolumeInterface* voxels = GetVolume(object.GetCache());
    VoxelIndex low, high;
    if (voxels) voxels->GetActiveBox(low, high);
    if (!voxels || high.x < low.x || high.y < low.y || high.z < low.z) return setGrid(volume, {0, 0, 0}, {});
    const std::array counts{high.x - low.x + 1, high.y - low.y + 1, high.z - low.z + 1};
    std::vector<Float32> values(std::size_t(counts[0]) * std::size_t(counts[1]) * std::size_t(counts[2]));
    constexpr Float32 kDensity = 0.1F;
    voxels->ForEachVoxel([&](const VoxelIndex& at, Float32 value) {
        const auto row = std::size_t(at.y - low.y) + std::size_t(counts[1]) * std::size_t(at.z - low.z);
        const std::size_t cell = std::size_t(at.x - low.x) + std::size_t(counts[0]) * row;
        if (cell < values.size()) values[cell] = kDensity * value;
    });
    setGrid(volume, counts, values);
    constexpr Bool kFlag = false;
    volume.set(Attribute::gridOffsets, std::vector{Lumora::Float3{}}, false);
    volume.set(Attribute::gridFlags, Lumora::Elements(&kFlag, 1), false);
    volume.set(Attribute::gridIndices, std::vector<Int32>{0}, false);
    setPlace(pivot, voxels->GetGridTransform() * MatrixMove(Vector(low.x, low.y, low.z)));
}

void fillFromFluid(ApiNode& volume, ApiNode& pivot, const ObjectSettings& record) {
    constexpr Float32 kFumeEmission = 15;
    const FluidGrid grid = readFluid(record);
    setGrid(volume, grid.counts, grid.values, grid.channels - 1,
            record.object->GetType() == objectType::fumeFx ? kFumeEmission : 1);
    constexpr Attribute kVelocities[] = {Attribute::velocityXChannel, Attribute::velocityYChannel,
                                         Attribute::velocityZChannel};
    for (Int32 i = 0; grid.hasVelocity && i < 3; ++i) volume.set(kVelocities[i], grid.channels + i, false);
    volume.set(Attribute::velocityGridsOn, getPrmBool(record.objectTag, objectTagParam::useVelocity, false), false);
    volume.set(Attribute::velocityScale,
               Float32(getPrmFloat(record.objectTag, objectTagParam::velocityStep, 1) / sceneScale), false);
    setPlace(pivot, grid.cellsToObject);
}

void connectMedium(ApiNode& volume, Lumora::ApiNodeGraph& graph, const ObjectSettings& record) {
    if (ApiNode* former = volume.connectedNode(Pin::medium)) former->graphOwner()->destroy();
    const Bool isOwn = record.object->GetType() == pluginId::VolumeObject;
    BaseList2D* owner = isOwn ? static_cast<BaseList2D*>(record.object) : record.objectTag;
    const Int32 link = isOwn ? Int32(volumeObjectParam::medium) : Int32(objectTagParam::volumeMedium);
    auto* medium = owner ? static_cast<BaseShader*>(getPrmLinkOfType(owner, link, baseType::shader)) : nullptr;
    MatRecord nodes;
    connectShader(*matMngr, nodes, &graph, volume, Pin::medium, NodeType::mediumOutput, medium, "Medium");
}

} // namespace

void buildVolumeNode(ObjectLink& link, const ShutterSamples&) {
    BaseObject& object = *link.settings->object;
    const Bool isOwn = object.GetType() == pluginId::VolumeObject, hasFile = isOwn && showsVolumeFile(object);
    const Bool isField = isOwn ? getPrmInt(&object, volumeObjectParam::kind, 0) == volumeObjectParam::distanceField
                               : object.GetType() == objectType::volumeObject &&
                                     link.settings->particleMode == objectTagParam::particlesAsField;
    const NodeType type = isField ? NodeType::sdfVolume : NodeType::volume;
    ApiNode* pivot = link.geometryNode ? link.geometryNode->connectedNode(Pin::input) : nullptr;
    ApiNode* volume = pivot ? pivot->connectedNode(Pin::geometry) : nullptr;
    const std::string origin = hasFile ? "Volume file" : "Voxels"; // each has values that the other does not know
    if (!volume || volume->type() != type || volume->name() != origin) {
        dropGeometry(link);
        auto* graph =
            Lumora::ApiNodeGraph::create(Lumora::graphType::standard, Lumora::ApiProjectManager::rootNodeGraph());
        if (!graph) return;
        graph->setName(object.GetName().ToUtf8());
        link.geometryNode = ApiNode::create(NodeType::geometryOutput, graph, false);
        pivot = ApiNode::create(NodeType::placement, graph, false);
        volume = ApiNode::create(type, graph, true);
        link.loadedGraph = true;
        if (!link.geometryNode || !pivot || !volume) return dropGeometry(link);
        volume->setName(origin);
        pivot->setName("pivotSct");
        link.geometryNode->connectTo(Pin::input, pivot);
        pivot->connectTo(Pin::geometry, volume);
    }
    if (isOwn)
        hasFile ? fillFromFile(*volume, *pivot, object) : fillFromVoxels(*volume, *pivot, object);
    else if (isFluid(&object))
        fillFromFluid(*volume, *pivot, *link.settings);
    else
        fillFromHost(*volume, *pivot, object);
    volume->evaluate();
    if (type == NodeType::volume) connectMedium(*volume, *link.geometryNode->graphOwner(), *link.settings);
}

Bool updateVolumeLayer(const ObjectLink& link) {
    ApiNode* node = link.geometryNode;
    for (const Pin pin : {Pin::input, Pin::geometry})
        node = node && node->hasPin(pin) ? node->connectedNode(pin) : nullptr;
    if (!node || (node->type() != NodeType::volume && node->type() != NodeType::sdfVolume)) return false;
    return applyObjectLayerPins(node->connectedNode(Pin::objectLayer), *link.settings);
}
