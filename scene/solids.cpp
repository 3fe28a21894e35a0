// Geodex objects as the engine's solid shapes: all that an operator joins makes one.
#include "catalogues/pluginIds.h"
#include "core/engine/enginePin.h"
#include "core/engine/transform.h"
#include "core/flags.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "materials/matManager.h"
#include "materials/osl/osl.h"
#include "plugins/objects/geodex.h"
#include "res/description/Geodex.h"
#include "res/description/GeodexOp.h"
#include "scene/geometry/objectGroup.h"
#include "scene/geometry/ownGeometry.h"

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

namespace {

class SolidBuilder {
public:
    explicit SolidBuilder(Lumora::ApiNodeGraph& graph) : graph(graph) {}

    ApiNode* build(BaseObject& object) {
        if (object.GetType() == pluginId::GeodexOp) return join(object);
        if (object.GetType() == pluginId::GeodexObject) return makeShape(object);
        warn(&object, "Operators join nothing but the solid shapes and operators directly below them");
        return nullptr;
    }

private:
    ApiNode* makeShape(BaseObject& object) {
        const Int32 kind = getPrmInt(&object, geodexParam::shape, 0);
        if (kind != geodexShape::script && (kind < geodexShape::box || kind > geodexShape::tube)) return nullptr;
        ApiNode* node = ApiNode::create(NodeType(kind), &graph, true);
        if (!node) return nullptr;
        node->setName(object.GetName().ToUtf8());
        if (kind == geodexShape::script) {
            setPin(*node, Pin::size, getPrmVector(&object, geodexParam::bounds, {}) * sceneScale);
            MatRecord record;
            record.graph = &graph;
            writeLog(LOG_MAT, true, "Create geodex -> " + object.GetName());
            sendOslScript(*matMngr, record, object, *node);
            writeLog(LOG_MAT, false, " compiled\n");
        }
        for (const GeodexDimension& dimension : geodexDimensions) {
            if (!hasDimension(kind, dimension)) continue;
            const Float value = getPrmFloat(&object, dimension.value, dimension.preset);
            if (dimension.value == geodexParam::sides)
                node->setPinValue(dimension.pin, Int32(value));
            else
                node->setPinValue(dimension.pin, Float32(dimension.isLength ? value * sceneScale : value));
        }
        return node;
    }

    // Each shape with all before it; a shape may say how, and how smoothly from there on.
    ApiNode* join(BaseObject& object) {
        const Int32 common = getPrmInt(&object, geodexOpParam::operation, Int32(NodeType::sdfUnion));
        const Vector size = getPrmVector(&object, geodexOpParam::bounds, {}) * sceneScale;
        Float smoothing = getPrmFloat(&object, geodexOpParam::smoothing, 0);
        ApiNode* joined = nullptr;
        Int32 count = 0;
        for (BaseObject* child = object.GetDown(); child; child = child->GetNext()) {
            ApiNode* part = getPrmBool(child, objectParam::enabled, true) ? build(*child) : nullptr;
            ApiNode* placed = part ? place(*part, child->GetMl()) : nullptr;
            if (!placed) continue;
            const Bool isShape = child->GetType() == pluginId::GeodexObject;
            const Int32 own = isShape ? getPrmInt(child, geodexParam::operation, 0) : 0;
            if (const Float radius = isShape ? getPrmFloat(child, geodexParam::smoothing, 0) : 0; radius > 0)
                smoothing = radius;
            joined = ++count == 1 ? placed : connect(own ? own : common, size, smoothing, joined, placed);
            if (!joined) return nullptr;
        }
        if (count == 1 && common == Int32(NodeType::sdfOffset))
            return connect(common, size, smoothing, joined, nullptr);
        return joined;
    }

    // Shapes have a transform of their own; scripts and operators lie on a placement, and so does what is mirrored.
    ApiNode* place(ApiNode& part, const Matrix& matrix) const {
        if (part.hasPin(Pin::transform) && Dot(Cross(matrix.v1, matrix.v2), matrix.v3) > 0) {
            ApiNode* own = getInnerNode(part, Pin::transform, NodeType::transformValue);
            if (!own) return nullptr;
            setAttribute(*own, Attribute::rotation, toEngineAngles(matrix));
            setAttribute(*own, Attribute::scale, matrix.GetScale());
            setAttribute(*own, Attribute::translation, toEngineAxes(matrix.off) * Float(sceneScale));
            return &part;
        }
        ApiNode* placed = ApiNode::create(NodeType::placement, &graph, false);
        if (!placed) return nullptr;
        const EngineMatrix place = toEnginePlace(matrix);
        placed->set(Attribute::transforms, Lumora::Elements(&place, 1), true);
        placed->connectTo(Pin::geometry, &part);
        return placed;
    }

    ApiNode* connect(Int32 operation, const Vector& size, Float smoothing, ApiNode* first, ApiNode* second) {
        ApiNode* node = ApiNode::create(NodeType(operation), &graph, true);
        if (!node) return nullptr;
        setPin(*node, Pin::size, size);
        node->setPinValue(Pin::radius, Float32(smoothing * sceneScale));
        node->connectTo(Pin::operand1, first);
        if (second) node->connectTo(Pin::operand2, second);
        if (node->type() == NodeType::sdfUnion) node->setName("Union" + std::to_string(++joints));
        if (node->type() == NodeType::sdfSubtract) node->setName("Subtract" + std::to_string(++joints));
        return node;
    }

    Lumora::ApiNodeGraph& graph;
    Int32 joints = 0;
};

const BaseMaterial* findMaterial(const BaseObject& object) {
    if (const BaseTag* tag = object.GetTag(tagType::texture))
        if (const BaseList2D* material = getPrmLinkOfType(tag, textureTagParam::material, baseType::material))
            return static_cast<const BaseMaterial*>(material);
    for (const BaseObject* child = object.GetDown(); child; child = child->GetNext())
        if (const BaseMaterial* material = findMaterial(*child)) return material;
    return nullptr;
}

// The node that shows: below the placement of a lone operand.
ApiNode* findShown(ApiNode* node) {
    while (node && node->type() == NodeType::placement) node = node->connectedNode(Pin::geometry);
    return node;
}

} // namespace

const BaseMaterial* materialOfSolid(const ObjectSettings& record) {
    if (record.material || record.object->GetType() != pluginId::GeodexOp) return record.material;
    return findMaterial(*record.object);
}

void buildGeodexNodes(ObjectLink& link, const ShutterSamples&) {
    dropGeometry(link);
    BaseObject& object = *link.settings->object;
    auto* graph = Lumora::ApiNodeGraph::create(Lumora::graphType::standard, Lumora::ApiProjectManager::rootNodeGraph());
    if (!graph) return;
    graph->setName(object.GetName().ToUtf8());
    ApiNode* solid = SolidBuilder(*graph).build(object);
    ApiNode* output = solid ? ApiNode::create(NodeType::geometryOutput, graph, false) : nullptr;
    if (!output) return graph->destroy();
    output->connectTo(Pin::input, solid);
    if (ApiNode* material = ApiNode::create(NodeType::materialInput, graph, true)) {
        material->connectTo(Pin::input, matMngr->getShownNode(materialOfSolid(*link.settings)));
        findShown(solid)->connectTo(Pin::material, material);
    }
    link.geometryNode = output;
    link.loadedGraph = true;
}
