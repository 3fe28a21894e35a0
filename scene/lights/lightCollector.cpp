#include "scene/lights/lightCollector.h"

#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/engine/engineGraph.h"
#include "core/engine/enginePin.h"
#include "core/engine/transform.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/numberText.h"
#include "core/objects/document.h"
#include "core/objects/objectSettings.h"
#include "core/updates.h"
#include "materials/matManager.h"
#include "materials/toEngine/nodeTranslation.h"
#include "scene/geometry/geometryNodes.h"
#include "scene/lights/shaderInput.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using namespace nodes::lightTagParam;
using Lumora::ApiNode, Lumora::ApiNodeGraph, Lumora::ApiProjectManager, Lumora::Attribute, Lumora::NodeType,
    Lumora::Pin;

Kept<std::vector<ObjectSettings>> sceneLights;
Kept<LightCollector> lightCollector;

// What the nodes of a light were made from; another one brings them in step again.
struct LightSource {
    Int32 objectChanges = -1, tagChanges = -1;
    Matrix place;
    BaseTime time; // of moving images
    Int32 linearWorkflow = 0;
    friend Bool operator==(const LightSource&, const LightSource&) = default;
};

struct LightRecord {
    BaseLink link;
    BaseObject* object = nullptr; // of the present look
    LightSource source;

    ApiNodeGraph* graph = nullptr;
    ApiNode *output = nullptr, *placement = nullptr, *engineLight = nullptr;
    MatRecord material;

    explicit LightRecord(BaseObject* object) : link(object), object(object) {
        if (logMask) logMsg(LOG_LGHT, "new Light:" + String::PointerToString(this));
    }
    ~LightRecord() {
        if (logMask) logMsg(LOG_LGHT, "del Light:" + String::PointerToString(this));
        if (isBuilt()) graph->destroy();
    }
    Bool isBuilt() const { return output && output->type() == NodeType::geometryOutput; } // a dead node has no type
    LightRecord(const LightRecord&) = delete;
    LightRecord& operator=(const LightRecord&) = delete;
};

namespace {

constexpr Float kDefaultColor = 0.7, kSpotColor = 0.5;

BaseTag* getLightTag(const BaseObject& light) {
    return light.GetTag(pluginId::LumoraLightTag);
}

Float getConeRatio(const BaseObject& light) { // inner against outer angle
    const Float outer = getPrmFloat(&light, lightParam::outerAngle, 0);
    return outer > 0 ? getPrmFloat(&light, lightParam::innerAngle, 0) / outer : 1;
}

Bool isSpot(const BaseObject& light) {
    return getPrmInt(&light, lightParam::type, -1) == lightType::spot;
}

void setColor(ApiNode& node, Pin pin, const Vector& color) {
    if (ApiNode* inner = getInnerNode(node, pin, NodeType::rgbSpectrum)) setAttribute(*inner, Attribute::value, color);
}

void setNumber(ApiNode& node, Pin pin, Float value) {
    if (ApiNode* inner = getInnerNode(node, pin, NodeType::floatTexture)) setAttribute(*inner, Attribute::value, value);
}

// What a light tag says of an emission, where its table does not.
Bool writeEmissionInput(const NodeTranslation& each, const nodes::Row& row) {
    const BaseObject& light = *static_cast<const BaseTag&>(each.source).GetObject();
    if (row.link == texture && getPrmBool(&each.source, useHostColor, false)) {
        setColor(each.node, Pin::emissionTexture, getPrmVector(&light, lightParam::color, Vector(1)));
        return true;
    }
    if (!isSpot(light)) return false;
    if (row.link == texture && !getShader(&each.source, texture)) {
        setNumber(each.node, Pin::emissionTexture, kSpotColor);
        return true;
    }
    return row.link == distribution; // the cone stands there
}

// Makes the nodes of one light, or brings them in step with it.
class LightBuild {
public:
    LightBuild(LightRecord& record, const std::map<Int32, MeshData>& shapes, Float32 scale)
        : record(record), object(*record.object), tag(getLightTag(object)), shapes(shapes), scale(scale),
          tagCounts(tag && getPrmBool(tag, enabled, true)) {}

    void run() {
        const NodeType type = getNodeType();
        const Bool alive = record.isBuilt();
        if (!alive || (record.engineLight ? record.engineLight->type() : NodeType::anyType) != type)
            makeNodes(type, alive);
        if (record.engineLight) updateLight(type);
        place(type);
    }

private:
    LightRecord& record;
    BaseObject& object;
    BaseTag* const tag;
    const std::map<Int32, MeshData>& shapes;
    const Float32 scale;
    const Bool tagCounts;

    // ---- Nodes

    NodeType getNodeType() const {
        switch (getPrmInt(&object, lightParam::type, -1)) {
        case lightType::omni:
            return NodeType::omniLight;
        case lightType::distant:
            return NodeType::directionalLight;
        case lightType::spot:
            return NodeType::spotLight;
        case lightType::area: {
            const Int32 shape = getPrmInt(&object, lightParam::areaShape, lightShape::disc);
            if (tagCounts && getPrmBool(tag, usePrimitives, false)) {
                if (shape == lightShape::rectangle) return NodeType::quadLight;
                if (shape == lightShape::sphere) return NodeType::sphereLight;
            }
            return NodeType::mesh;
        }
        default:
            return NodeType::anyType;
        }
    }

    void makeNodes(NodeType type, Bool alive) {
        if (alive)
            record.graph->clear();
        else
            record.graph = ApiNodeGraph::create(Lumora::graphType::standard, ApiProjectManager::rootNodeGraph());
        record.graph->setName(object.GetName().ToUtf8());
        record.output = ApiNode::create(NodeType::geometryOutput, record.graph, false);
        record.placement = ApiNode::create(NodeType::placement, record.graph, false);
        record.output->connectTo(Pin::input, record.placement);
        record.material.nodes.clear();
        record.material.graph = nullptr;
        record.engineLight = type == NodeType::anyType ? nullptr : ApiNode::create(type, record.graph, true);
        if (!record.engineLight) return;
        ApiNode* geometry = record.engineLight;
        if (type == NodeType::mesh) { // has no object layer of its own
            record.engineLight->set(Attribute::meshLightFlag40, true, true);
            geometry = ApiNode::create(NodeType::objectLayerMap, record.graph, true);
            geometry->connectTo(Pin::geometry, record.engineLight);
        }
        record.placement->connectTo(Pin::geometry, geometry);
    }

    void updateLight(NodeType type) {
        record.material.flags = 0;
        record.material.resetUsed();
        switch (type) {
        case NodeType::mesh:
            getShape().setScaledMeshAttributes(&object, *record.engineLight, getMaterialOutput(), scale);
            break;
        case NodeType::quadLight:
            setPin(*record.engineLight, Pin::size,
                   Lumora::Float2{getSize(lightParam::areaX), getSize(lightParam::areaY)});
            connectNode(*record.engineLight, Pin::material, getMaterialOutput());
            break;
        case NodeType::sphereLight:
            setPin(*record.engineLight, Pin::radius, getSize(lightParam::areaX) / 2);
            connectNode(*record.engineLight, Pin::material, getMaterialOutput());
            break;
        case NodeType::spotLight:
            updateSpot();
            break;
        default:
            updatePoint();
        }
        record.material.purgeUnused();
        updateLayer();
    }

    Float32 getSize(Int32 parameter) const { return Float32(getPrmFloat(&object, parameter, 1)) * scale; }

    const MeshData& getShape() const {
        switch (getPrmInt(&object, lightParam::areaShape, lightShape::disc)) {
        case lightShape::disc:
            return shapes.at(objectType::disc);
        case lightShape::sphere:
            return shapes.at(objectType::sphere);
        case lightShape::cylinder:
        case lightShape::cylinder8:
            return shapes.at(objectType::cylinder);
        case lightShape::cube:
            return shapes.at(objectType::cube);
        default:
            return shapes.at(objectType::plane);
        }
    }

    void updateLayer() const {
        ApiNode* map = record.engineLight->hasPin(Pin::objectLayer) ? record.engineLight
                                                                    : record.placement->connectedNode(Pin::geometry);
        ApiNode* layer = map ? getInnerNode(*map, Pin::objectLayer, NodeType::objectLayer) : nullptr;
        if (!layer) return;
        const BaseTag* source = tagCounts ? tag : nullptr;
        setPin(*layer, Pin::generalVisibility, getPrmFloat(source, visibility, 1));
        setPin(*layer, Pin::cameraVisibility,
               source ? getPrmBool(tag, cameraVisible, true) : getPrmBool(&object, lightParam::areaVisible, true));
        setPin(*layer, Pin::shadowVisibility, source && getPrmBool(tag, shadowVisible, true));
    }

    // ---- Emission

    // The material of an area light, in a graph of its own.
    ApiNode* getMaterialOutput() {
        ApiNodeGraph* graph = record.material.graph;
        if (!isItemInGraph(record.graph, graph)) {
            graph = ApiNodeGraph::create(Lumora::graphType::standard, record.graph);
            graph->setName(kLightMaterialGraph);
            record.material.graph = graph;
            ApiNode* made = ApiNode::create(NodeType::materialOutput, graph, false);
            made->connectTo(Pin::input, ApiNode::create(NodeType::diffuseMaterial, graph, true));
        }
        ApiNode* output = graph->findFirstOutputNode(Lumora::PinType::material);
        if (ApiNode* material = output ? output->connectedNode(Pin::input) : nullptr) updateMaterial(*material);
        return output;
    }

    void updateMaterial(ApiNode& material) {
        const Bool hasKind = tagCounts && !isSpot(object); // spots have no temperature
        const Int32 kind = hasKind ? getPrmInt(tag, emissionType, 0) : 1;
        ApiNode* emission = getInnerNode(material, Pin::emission, variantOf(nodes::tags::light, kind).type);
        if (!emission) return;
        if (tagCounts)
            writeTag(*emission, kind);
        else
            writeHostLight(*emission);
        setNumber(material, Pin::opacity, tagCounts ? getPrmFloat(tag, opacity, 0) : 1);
        setColor(material, Pin::diffuse, Vector());
        setPin(material, Pin::smooth, false);
    }

    void writeTag(ApiNode& emission, Int32 kind) {
        NodeTranslation{*lghtMatMngr, record.material, nodes::tags::light, *tag, emission, kind, writeEmissionInput}
            .writeRows();
        const Bool byHost = getPrmBool(tag, useHostColor, false);
        setPin(emission, Pin::power,
               getPrmFloat(tag, power, 1) * (byHost ? getPrmFloat(&object, lightParam::brightness, 1) : 1));
    }

    void writeHostLight(ApiNode& emission) const {
        setColor(emission, Pin::emissionTexture, getPrmVector(&object, lightParam::color, Vector()));
        setNumber(emission, Pin::distribution, kDefaultColor);
        setPin(emission, Pin::power, getPrmFloat(&object, lightParam::brightness, 0));
        setPin(emission, Pin::surfaceBrightness, true);
        setPin(emission, Pin::samplingRate, 1.0);
        setPin(emission, Pin::visibleInDiffuse, getPrmBool(&object, lightParam::diffuse, true));
        setPin(emission, Pin::visibleInSpecular, getPrmBool(&object, lightParam::specular, true));
        setPin(emission, Pin::castShadow, getPrmInt(&object, lightParam::shadow, 0) != 0);
    }

    // ---- Lights without a surface

    void updatePoint() {
        if (!tag) return;
        NodeTranslation{*lghtMatMngr, record.material, nodes::tags::pointLight, *tag, *record.engineLight, 0}
            .writeRows();
        auto* shader = static_cast<BaseShader*>(getPrmLinkOfType(tag, pointTexture, baseType::shader));
        if (!connectShader(*lghtMatMngr, record.material, record.graph, *record.engineLight, Pin::emissionTexture,
                           NodeType::textureOutput, shader))
            setNumber(*record.engineLight, Pin::emissionTexture, kDefaultColor);
        // Towards the light, in the axes of the host.
        if (record.engineLight->hasPin(Pin::direction)) setPin(*record.engineLight, Pin::direction, -object.GetMg().v3);
    }

    void updateSpot() {
        ApiNode& spot = *record.engineLight;
        const Float outer = getPrmFloat(&object, lightParam::outerAngle, 0), ratio = getConeRatio(object);
        if (tag) {
            const Float radius = getPrmFloat(&object, lightParam::spotRadius, 0) * scale;
            constexpr Float kLength = 29.3165; // as given; what it stands for is unknown
            setPin(spot, Pin::spotRadius, radius);
            setPin(spot, Pin::innerAngleRatio, ratio);
            setPin(spot, Pin::coneRadius, radius * std::tan(outer * std::numbers::pi / 180) * kLength);
            NodeTranslation{*lghtMatMngr, record.material, nodes::tags::spotLight, *tag, spot, 0}.writeRows();
            updateSpotMedium(spot);
        }
        if (ApiNode* turn = getInnerNode(spot, Pin::transform, NodeType::transformValue))
            setAttribute(*turn, Attribute::rotation, Vector(90, 0, 0)); // from down to the way the host's lights look
        ApiNode* material = spot.connectedNode(Pin::spotMaterial);
        if (!material) return;
        record.material.graph = record.graph;
        updateMaterial(*material);
        if (ApiNode* emission = material->connectedNode(Pin::emission))
            if (ApiNode* cone = getInnerNode(*emission, Pin::distribution, NodeType::spotlightDistribution)) {
                setPin(*cone, Pin::outerAngle, outer);
                setPin(*cone, Pin::innerAngleRatio, ratio);
            }
    }

    void updateSpotMedium(ApiNode& spot) {
        BaseList2D* shader = getPrmLinkOfType(tag, medium, baseType::shader);
        ApiNode* node = spot.connectedNode(Pin::medium);
        if (!node) return;
        record.material.graph = record.graph;
        lghtMatMngr->setPinLink(node, Pin::absorption, nodes::scatteringMedium::absorption, shader, record.material);
        lghtMatMngr->setPinLink(node, Pin::scattering, nodes::scatteringMedium::scattering, shader, record.material);
        if (ApiNode* phase = node->connectedNode(Pin::phase))
            setPin(*phase, Pin::phaseValue, getPrmFloat(shader, nodes::scatteringMedium::phase, 0));
        setPin(*node, Pin::scale, getPrmFloat(shader, nodes::scatteringMedium::density, shader ? 0 : 1));
    }

    void place(NodeType type) const {
        // Meshes are mirrored like all others; the engine's own surfaces look along their z axis.
        const Bool surface = type == NodeType::quadLight || type == NodeType::sphereLight;
        Matrix matrix = object.GetMg();
        EngineMatrix transform;
        toEngineMatrix(matrix, surface ? Vector(1, -1, 1) : Vector(1, 1, -1), transform, scale);
        const std::vector<EngineMatrix> transforms{transform};
        if (record.placement->getMatrixArray(Attribute::transforms) != transforms)
            record.placement->set(Attribute::transforms, transforms, true);
    }
};

LightSource readSource(const LightRecord& record, const BaseDocument& document) {
    const BaseTag* tag = getLightTag(*record.object);
    LightSource source{.objectChanges = record.object->GetDirty(dirty::dirtyAll),
                       .tagChanges = tag ? tag->GetHDirty(dirty::dirtyAll) : -1,
                       .place = record.object->GetMg(),
                       .linearWorkflow = getDocLinearWorkflow(&document)};
    if (record.material.flags & MatRecord::maybeAnimated) source.time = document.GetTime();
    return source;
}

} // namespace

LightCollector::LightCollector() = default;
LightCollector::~LightCollector() = default;

void LightCollector::clear() {
    if (logMask) logMsg(LOG_LGHT, "  LightCollector::clear() -> cnt=" + numberText(records.size()) + " ");
    records.clear();
}

void LightCollector::createShapeMeshes(Float64 scale) {
    if (!shapes.empty()) return;
    for (const Int32 type :
         {objectType::plane, objectType::cube, objectType::disc, objectType::cylinder, objectType::sphere})
        shapes[type].fromPrimitive(type, Float32(scale));
}

ApiNodeGraph* LightCollector::findGraph(const BaseObject* light) const {
    for (const auto& record : records)
        if (record->link.GetLink(document) == light) return record->graph;
    return nullptr;
}

BaseObject* LightCollector::findObjectOfNode(const Lumora::ApiItem* node) const {
    for (const auto& record : records)
        if (record->engineLight == node) return static_cast<BaseObject*>(record->link.GetLink(document));
    return nullptr;
}

// Afterwards there is one record for each light that is still there, in the order of appearance.
void LightCollector::matchRecords(const std::vector<ObjectSettings>& lights) {
    std::map<const BaseList2D*, LightRecord*> known;
    for (const auto& record : records) {
        record->object = nullptr;
        if (const BaseList2D* linked = record->link.GetLink(document)) known.emplace(linked, record.get());
    }
    for (const ObjectSettings& light : lights) {
        if (const auto found = known.find(light.object); found != known.end())
            found->second->object = light.object;
        else
            known.emplace(light.object, records.emplace_back(std::make_unique<LightRecord>(light.object)).get());
    }
    std::erase_if(records, [](const auto& record) { return !record->object; });
}

ApiNode* LightCollector::createLightMeshes(BaseDocument* scene, ApiNode* group,
                                           const std::vector<ObjectSettings>& lights, Int32& changes, Float32 scale) {
    logMsg(LOG_RENDER, "createLightMeshes");
    document = scene;
    lghtMatMngr->setDocument(scene);
    createShapeMeshes(1);
    matchRecords(lights);

    if (!group) {
        group = createNode(NodeType::geometryGroup, "Light Group");
        if (!group) return nullptr;
    }
    const Int32 count = Int32(records.size());
    if (setAttribute(*group, Attribute::inputCount, count)) changes |= lightsChanged;
    for (Int32 i = 0; i < count; ++i) {
        LightRecord& record = *records[i];
        if (!record.isBuilt() || record.source != readSource(record, *scene)) {
            LightBuild(record, shapes, scale).run();
            record.source = readSource(record, *scene); // the build tells whether images move
            changes |= lightsChanged;
        }
        connectNode(*group, i, record.output);
    }
    return group;
}
