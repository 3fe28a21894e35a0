// Where textures lie: transforms, projections, and the objects that place them.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/engine/boxLayout.h"
#include "core/engine/enginePin.h"
#include "core/engine/transform.h"
#include "core/nodes/parameter.h"
#include "materials/osl/osl.h"
#include "materials/toEngine/shaderTranslation.h"

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

// ---- Transforms

namespace {

// Rotation in degrees.
struct Placement {
    Vector rotation, scale, translation;
};

// A scale that nobody has changed is the reference's.
Vector orOwn(const Vector& scale, const Vector& own) {
    return {scale.x == 1 ? own.x : scale.x, scale.y == 1 ? own.y : scale.y, scale.z == 1 ? own.z : scale.z};
}

Vector readVector(const BaseList2D* node, Int32 firstId) {
    return {getPrmFloat(node, firstId, 1), getPrmFloat(node, firstId + 1, 1), getPrmFloat(node, firstId + 2, 1)};
}

Float getRatio(const BaseList2D* node, Int32 id) {
    const Float ratio = getPrmFloat(node, id, 1);
    return ratio != 0 ? ratio : 1; // a scale of 0 once left such ratios
}

Placement readPlacement(const BaseList2D* node, Int32 rotation, Int32 scale, Int32 translation) {
    return {readVector(node, rotation), readVector(node, scale), readVector(node, translation)};
}

void lockScale(const BaseList2D* node, Vector& scale) {
    using namespace nodes::transformNode;
    scale.y = scale.x / getRatio(node, ratioXY);
    scale.z = scale.x / getRatio(node, ratioXZ);
}

// A picture thrown from an object keeps its scale.
void takeReference(Placement& placement, const BaseList2D* reference, Bool isThrown, Float unit) {
    if (reference->IsInstanceOf(baseType::object)) {
        const Matrix matrix = static_cast<const BaseObject*>(reference)->GetMg();
        placement.translation = toEngineAxes(matrix.off * unit);
        placement.rotation = toEngineAngles(matrix);
        if (!isThrown) placement.scale = orOwn(placement.scale, matrix.GetScale());
    } else if (reference->GetType() == tagType::texture && !isThrown) {
        const auto* tag = static_cast<const TextureTag*>(reference);
        placement.translation = toEngineAxes(tag->GetMl().off * unit);
        placement.rotation = toEngineAngles(tag->GetMl());
        placement.scale = orOwn(placement.scale, tag->GetSize() * unit);
    }
}

void sendPlacement(ApiNode& node, const Placement& placement, Int32 order) {
    const auto& [rotation, scale, translation] = placement;
    switch (node.type()) {
    case NodeType::transform3d:
        setPin(node, Pin::rotation, rotation);
        setPin(node, Pin::translation, translation);
        setPin(node, Pin::scale, scale);
        break;
    case NodeType::scaleTransform:
        setPin(node, Pin::scale, scale);
        break;
    case NodeType::rotationTransform:
        setPin(node, Pin::rotation, rotation);
        break;
    case NodeType::transform2d:
        setPin(node, Pin::translation, Lumora::Float2{Float32(translation.x), Float32(translation.y)});
        setPin(node, Pin::rotation, rotation.z);
        setPin(node, Pin::scale, Lumora::Float2{Float32(scale.x), Float32(scale.y)});
        break;
    case NodeType::transformValue:
        setAttribute(node, Attribute::rotation, rotation);
        setAttribute(node, Attribute::translation, translation);
        setAttribute(node, Attribute::scale, scale);
        break;
    default:
        return;
    }
    if (node.hasPin(Pin::rotationOrder)) setPin(node, Pin::rotationOrder, order);
}

Bool placeTransform(const NodeTranslation& t, const nodes::Row& row) {
    using namespace nodes::transformNode;
    if (row.value != order) return false;
    Placement placement = readPlacement(&t.source, rotationX, scaleX, translationX);
    if (getPrmBool(&t.source, scaleLock, true)) lockScale(&t.source, placement.scale);
    sendPlacement(t.node, placement, getPrmInt(&t.source, order, 0));
    return true;
}

// ---- Projections

NodeType getTransformType(Int32 choice) {
    constexpr NodeType types[] = {NodeType::transform2d, NodeType::rotationTransform, NodeType::scaleTransform,
                                  NodeType::transform3d};
    return choice >= 0 && choice < 4 ? types[choice] : NodeType::transformValue;
}

// The projection's own transform, unless a shader gives one.
void placeProjection(const NodeTranslation& t) {
    using namespace nodes::projectionNode;
    auto& [manager, record, table, source, node, kind, hook] = t;
    if (auto* shader = getShader(&source, transformLink))
        return connectNode(node, Pin::transform, convertLumoraNodes(manager, nullptr, Pin::transform, shader, &record));
    if (!node.hasPin(Pin::transform)) return;

    BaseList2D* placedBy = getPrmLink(&source, reference);
    if (placedBy && !placedBy->IsInstanceOf(baseType::object) && !placedBy->IsInstanceOf(baseType::tag))
        placedBy = nullptr;
    if (placedBy) manager.addLinkedObject(record, placedBy);
    const Bool isThrown = placedBy && kind == nodes::projectionKind::perspective;
    const NodeType type = isThrown ? NodeType::transformValue : getTransformType(getPrmInt(&source, transformType, 4));
    ApiNode* transform = getInnerNode(node, Pin::transform, type);
    if (!transform) return;

    Placement placement = readPlacement(&source, rotationX, scaleX, translationX);
    if (!isThrown && getPrmBool(&source, scaleLock, true)) placement.scale = Vector(placement.scale.x);
    if (placedBy) takeReference(placement, placedBy, isThrown, manager.unitScale);
    sendPlacement(*transform, placement, getPrmInt(&source, order, 0));
}

Bool placeProjectionRow(const NodeTranslation& t, const nodes::Row& row) {
    if (row.link != nodes::projectionNode::transformLink) return false;
    if (t.node.type() == NodeType::oslProjection) sendOslScript(t.manager, t.record, t.source, t.node);
    placeProjection(t);
    return true;
}

// ---- One texture on all six faces

Bool placeFaces(const NodeTranslation& t, const nodes::Row& row) {
    using namespace nodes::triplanar;
    const Bool isSingle = getPrmBool(&t.source, singleTexture, false);
    if (row.value == singleTexture) {
        if (isSingle)
            addPluginDataTag(t.node, "single");
        else
            removePluginDataTag(t.node, "single");
        return true;
    }
    if (row.group != faces || !isSingle) return false;
    t.manager.setPinLink(&t.node, Pin(row.pin.id), t.table.passLink, &t.source, t.record);
    return true;
}

constexpr ShaderCase kCases[] = {
    {.type = pluginId::Transform, .row = placeTransform},
    {.type = pluginId::TextureProjection, .row = placeProjectionRow},
    {.type = pluginId::TriplanarTexture, .row = placeFaces},
};

} // namespace

constinit const std::span<const ShaderCase> placementCases = kCases;
