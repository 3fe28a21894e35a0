#include "materials/stackedMaterial.h"

#include "catalogues/nodes/ids.h"
#include "core/engine/engineGraph.h"
#include "core/engine/enginePin.h"
#include "core/engine/transform.h"
#include "core/flags.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/numberText.h"
#include "core/objects/objectSettings.h"
#include "materials/matManager.h"
#include "materials/toEngine/colorNodes.h"

#include <algorithm>
#include <numbers>
#include <unordered_map>

using Lumora::ApiNode, Lumora::ApiNodeGraph, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

namespace {

constexpr Float kQuarterTurn = std::numbers::pi / 2;
constexpr Lumora::Int2 kTileEdge{1024, 1024}; // in pixels: how sharp the border of a tile is

Int32 projectionOf(const BaseTag* tag) {
    return tag ? getPrmInt(tag, textureTagParam::projection, 0) : -1;
}

// ---- Where a texture tag puts the textures of its material

struct Tiling {
    Float tilesX = 1, tilesY = 1, offsetX = 0, offsetY = 0;

    Tiling() = default;
    explicit Tiling(const BaseTag& tag)
        : tilesX(getPrmFloat(&tag, textureTagParam::tilesX, 1)), tilesY(getPrmFloat(&tag, textureTagParam::tilesY, 1)),
          offsetX(getPrmFloat(&tag, textureTagParam::offsetX, 0)),
          offsetY(getPrmFloat(&tag, textureTagParam::offsetY, 0)) {}
    Bool isValid() const { return tilesX != 0 && tilesY != 0; }
    friend Bool operator==(const Tiling&, const Tiling&) = default;
};

void place(ApiNode& transform, const Matrix& matrix) {
    setAttribute(transform, Attribute::rotation, toEngineAngles(matrix));
    setAttribute(transform, Attribute::translation, toEngineAxes(matrix.off) * Float(sceneScale));
}

// The picture is thrown from a camera.
void projectFromCamera(ApiNode& texture, const BaseTag& tag, const BaseObject& camera) {
    constexpr Float kFilm = 36, kWidth = 35.4;
    const Tiling tiling(tag);
    const Float scaleX = getPrmFloat(&tag, textureTagParam::cameraScaleX, 1),
                scaleY = getPrmFloat(&tag, textureTagParam::cameraScaleY, 1),
                focal = getPrmFloat(&camera, cameraParam::focalLength, kFilm);
    if (!tiling.isValid() || scaleX == 0 || scaleY == 0 || focal == 0) return;

    ApiNode* const before = texture.connectedNode(Pin::projection);
    if (before && before->graphOwned()) before->destroy();
    ApiNode* projection = getInnerNode(texture, Pin::projection, NodeType::perspectiveProjection);
    ApiNode* thrown = projection ? getInnerNode(*projection, Pin::transform, NodeType::transformValue) : nullptr;
    ApiNode* onPicture = getInnerNode(texture, Pin::transform, NodeType::transformValue);
    if (!thrown || !onPicture) return;
    setPin(*projection, Pin::coordinateSpace, 1);
    place(*thrown, camera.GetMg());

    const Float field = getPrmFloat(&camera, cameraParam::filmWidth, kFilm) / kFilm * (kWidth / focal);
    const Float width = -0.5 * field, height = -0.5 / (scaleX * scaleY) * field;
    const auto& [tilesX, tilesY, offsetX, offsetY] = tiling;
    setAttribute(*onPicture, Attribute::scale, Vector(width / tilesX, height / tilesY, 1));
    setAttribute(
        *onPicture, Attribute::translation,
        Vector(-0.25 / tilesX + offsetX * width + 0.25, (0.25 / tilesY - 0.25) / scaleX - offsetY * height, 0));
}

// The mesh's coordinates follow one of the tags; the others lie relative to it.
void tile(ApiNode& transform, const Tiling& tiling, const Tiling& below) {
    if (!tiling.isValid()) return;
    const Float scaleX = below.tilesX / tiling.tilesX, scaleY = below.tilesY / tiling.tilesY;
    const Float moveX = (tiling.offsetX - below.offsetX) * below.tilesX,
                moveY = (below.offsetY - tiling.offsetY) * below.tilesY;
    const auto present = [&](Attribute attribute) {
        const Lumora::Float3 v = transform.getFloat3(attribute);
        return Vector(v.x, v.y, v.z);
    };
    setAttribute(transform, Attribute::translation,
                 present(Attribute::translation) + Vector(moveX - (1 - scaleX) * 0.5, moveY + (1 - scaleY) * 0.5, 0));
    setAttribute(transform, Attribute::scale, present(Attribute::scale) * Vector(scaleX, scaleY, 1));
}

NodeType projectionNodeOf(Int32 projection) {
    switch (projection) {
    case textureProjection::spherical:
        return NodeType::sphericalProjection;
    case textureProjection::cylindrical:
        return NodeType::cylindricalProjection;
    case textureProjection::flat:
        return NodeType::xyzToUvwProjection;
    case textureProjection::cubic:
        return NodeType::boxProjection;
    case textureProjection::camera:
        return NodeType::perspectiveProjection;
    default:
        return NodeType::anyType; // the mesh's coordinates
    }
}

// Textures may share a transform, which is to be tiled once: `tiled` lists those that are.
void tileOnce(ApiNode& texture, const Tiling& tiling, const Tiling& below, std::vector<const ApiNode*>& tiled) {
    if (tiling == below || !texture.hasPin(Pin::transform)) return;
    ApiNode* transform = texture.connectedNode(Pin::transform);
    if (!transform) {
        transform = texture.createInternal(Pin::transform, NodeType::transformValue);
        if (transform) setAttribute(*transform, Attribute::scale, Vector(1));
    }
    if (!transform || std::ranges::find(tiled, transform) != tiled.end()) return;
    tiled.push_back(transform);
    tile(*transform, tiling, below);
}

void applyTagProjection(ApiNode& texture, const TextureTag& tag, const BaseTag* onMesh,
                        std::vector<const ApiNode*>& tiled) {
    const Int32 kind = projectionOf(&tag);
    if (kind == textureProjection::camera)
        if (const auto* camera =
                static_cast<const BaseObject*>(getPrmLinkOfType(&tag, textureTagParam::camera, baseType::object)))
            return projectFromCamera(texture, tag, *camera);

    const Bool bothOnMesh = kind == textureProjection::uvw && projectionOf(onMesh) == textureProjection::uvw;
    tileOnce(texture, Tiling(tag), bothOnMesh ? Tiling(*onMesh) : Tiling(), tiled);

    const NodeType type = projectionNodeOf(kind);
    ApiNode* const present = texture.connectedNode(Pin::projection);
    if (type == NodeType::anyType || (present && present->graphOwned())) return;
    ApiNode* projection = getInnerNode(texture, Pin::projection, type);
    ApiNode* placed = projection ? getInnerNode(*projection, Pin::transform, NodeType::transformValue) : nullptr;
    if (!placed) return;
    const Bool isRound = kind == textureProjection::spherical || kind == textureProjection::cylindrical;
    place(*placed, isRound ? tag.GetMl() * MatrixRotY(kQuarterTurn) : tag.GetMl());
    setAttribute(*placed, Attribute::scale, tag.GetSize() * Float(sceneScale));
}

// ---- Layers

// What is on a pin, for other graphs.
ApiNode* makeOutput(ApiNodeGraph* graph, ApiNode* input, Float32 number) {
    ApiNode* output = ApiNode::create(NodeType::textureOutput, graph, true);
    if (output && input && input->graphOwned())
        output->connectTo(Pin::input, input);
    else if (output)
        output->setPinValue(Pin::input, number);
    return output;
}

// How a material moves the surface, for what lies on it: as its own displacement says, or as far as each part shows.
class Relief {
public:
    explicit Relief(ApiNodeGraph& graph) : graph(graph) {}

    ApiNode* of(ApiNode* material) {
        if (!material) return nullptr;
        const auto [known, isNew] = reliefs.try_emplace(material); // none for what is a part of itself
        if (!isNew) return known->second;
        ApiNode* const own = material->connectedNode(Pin::displacement);
        return reliefs[material] = own ? own : ofParts(*material);
    }

private:
    ApiNode* ofParts(ApiNode& node) {
        switch (node.type()) {
        case NodeType::materialOutput:
            return of(node.connectedNode(Pin::input));
        case NodeType::layeredMaterial:
            return of(node.connectedNode(Pin::material));
        case NodeType::mixMaterial: {
            ApiNode* const first = of(node.connectedNode(Pin::material));
            ApiNode* const second = of(node.connectedNode(Pin::secondMaterial));
            return blend(node, node.connectedNode(Pin::amount), node.getPinFloat(Pin::amount), first, second);
        }
        case NodeType::compositeMaterial:
            return ofComposite(node);
        default:
            return nullptr;
        }
    }

    ApiNode* ofComposite(ApiNode& node) {
        ApiNode* result = nullptr;
        Bool isLowest = true;
        for (Int32 i = node.staticPinCount(); i + 1 < node.pinCount(); i += 2) {
            ApiNode* const part = node.connectedNodeIx(i);
            if (!part) continue;
            ApiNode* const relief = of(part);
            result = std::exchange(isLowest, false)
                         ? relief
                         : blend(node, node.connectedNodeIx(i + 1), node.getPinFloatIx(i + 1), relief, result);
        }
        return result;
    }

    ApiNode* blend(const ApiNode& material, ApiNode* share, Float32 number, ApiNode* above, ApiNode* below) {
        if (above == below) return above;
        ApiNode* const mixer = ApiNode::create(NodeType::displacementMixer, &graph, true);
        ApiNode* const shown = makeOutput(material.graphOwner(), share, number);
        ApiNode* const hidden = ApiNode::create(NodeType::invertTexture, &graph, true);
        if (!mixer || !shown || !hidden) return above ? above : below;
        hidden->connectTo(Pin::texture, shown);
        setAttribute(*mixer, Attribute::mixedLayerCount, 2);
        mixer->evaluate();
        Int32 pin = 0;
        for (ApiNode* const input : {above, shown, below, hidden}) mixer->connectToIx(pin++, input);
        return mixer;
    }

    ApiNodeGraph& graph;
    std::unordered_map<const ApiNode*, ApiNode*> reliefs;
};

// The materials of an object's tags, in their order. Each lets those before it through as far as it is not opaque.
class Stack {
public:
    Stack(ApiNodeGraph& graph, const BaseTag* onMesh) : graph(graph), onMesh(onMesh) {}
    ApiNode* getTop() const { return top; }

    void add(const TextureTag& added, Bool isMasked) {
        tag = &added;
        masked = isMasked;
        covers.clear();
        const Bool isLowest = !top;
        top = cover(added.GetMaterial());
        if (isLowest) relief = Relief(graph).of(top);
    }

private:
    // What is on top then. A mix that is a part of itself ends there.
    ApiNode* cover(BaseMaterial* source) {
        if (!source) return top;
        const auto [known, isNew] = covers.try_emplace(source, top);
        if (!isNew) return known->second;
        if (MatRecord* record = matMngr->findRecord(source)) record->stacked = true;
        ApiNode* node = convert(source);
        return covers[source] = !node                                         ? top
                                : node->type() == NodeType::mixMaterial       ? coverWithMix(*node, *source)
                                : !masked || !top                             ? show(*node)
                                : node->type() == NodeType::compositeMaterial ? coverWithComposite(*node)
                                                                              : coverWith(*node, node->graphOwner());
    }

    // In a graph of its own.
    ApiNode* convert(BaseMaterial* source) {
        ApiNodeGraph* own = ApiNodeGraph::create(Lumora::graphType::standard, &graph);
        NodeType type{};
        ApiNode* node = own ? matMngr->createMaterialNode(own, source, type) : nullptr;
        if (!node) return nullptr;
        if (covers.size() == 1) own->setPluginData(std::uintptr_t(getLinkID(source)));
        MatRecord record; // for this conversion
        record.init(source, node, type, false);
        record.graph = own;
        matMngr->convertMat(source, record);
        if (!masked && tag == onMesh) return node;
        std::vector<const ApiNode*> tiled;
        for (const NodeCacheEntry& entry : record.nodes) {
            ApiNode* texture = entry.item ? entry.item->toNode() : nullptr;
            if (texture && texture->hasPin(Pin::projection)) applyTagProjection(*texture, *tag, onMesh, tiled);
        }
        return node;
    }

    // What lies under the layers of a layered material.
    static ApiNode* getBase(ApiNode& node) {
        return node.type() == NodeType::layeredMaterial ? node.connectedNode(Pin::material) : &node;
    }

    static ApiNode* show(ApiNode& node) {
        ApiNode* output = ApiNode::create(NodeType::materialOutput, node.graphOwner(), true);
        if (output) output->connectTo(Pin::input, &node);
        return output;
    }

    ApiNode* mix(ApiNode* amount, ApiNode* first, ApiNode* second) const {
        ApiNode* node = ApiNode::create(NodeType::mixMaterial, &graph, true);
        if (!node) return first;
        node->connectTo(Pin::amount, amount);
        node->connectTo(Pin::material, first);
        node->connectTo(Pin::secondMaterial, second);
        if (relief) node->connectTo(Pin::displacement, relief);
        return node;
    }

    // There is nothing beyond the one tile, whatever the opacity is made of.
    void showOnce(ApiNode& material) const {
        constexpr Int32 kBlack = 1;
        ApiNode* const opacity = material.connectedNode(Pin::opacity);
        // Gradients have a repetition mode too, but repeat along their colours.
        const Bool isImage = opacity && opacity->hasPin(Pin::borderU) && opacity->hasPin(Pin::repetitionMode);
        if (isImage && !opacity->getPinBool(Pin::invert)) {
            setPin(*opacity, Pin::repetitionMode, kBlack);
            return;
        }
        ApiNode* const limited = ApiNode::create(NodeType::multiplyTexture, material.graphOwner(), true);
        ApiNode* const tile = limited ? getInnerNode(*limited, Pin::texture2, NodeType::bakingTexture) : nullptr;
        if (!tile) return;
        if (opacity && opacity->graphOwned())
            limited->connectTo(Pin::texture1, opacity);
        else
            setInnerValue(*limited, Pin::texture1, NodeType::floatTexture, material.getPinFloat(Pin::opacity));
        setInnerValue(*tile, Pin::texture, NodeType::floatTexture, 1.0);
        setPin(*tile, Pin::enabled, true);
        setPin(*tile, Pin::resolution, kTileEdge);
        for (const Pin border : {Pin::borderU, Pin::borderV}) setPin(*tile, border, kBlack);
        std::vector<const ApiNode*> tiled;
        applyTagProjection(*tile, *tag, onMesh, tiled);
        material.connectTo(Pin::opacity, limited);
    }

    // A layered material is as opaque as its base.
    ApiNode* coverWith(ApiNode& node, ApiNodeGraph* own) const {
        ApiNode* const base = getBase(node);
        if (!base || !base->hasPin(Pin::opacity)) return show(node);
        if (!getPrmBool(tag, textureTagParam::seamless, true)) showOnce(*base);
        ApiNode* const opacity = base->connectedNode(Pin::opacity);
        ApiNode* const mask = makeOutput(own, opacity, base->getPinFloat(Pin::opacity));
        base->connectTo(Pin::opacity, nullptr);
        return mix(mask, show(node), top);
    }

    // Each part lies where the tag says and on what is below, and so the whole does.
    ApiNode* coverWithMix(ApiNode& node, const BaseMaterial& source) {
        const auto coverWithPart = [&](Int32 link) {
            return cover(static_cast<BaseMaterial*>(getPrmLinkOfType(&source, link, baseType::material)));
        };
        ApiNode* const first = coverWithPart(nodes::mixMaterial::first);
        ApiNode* const second = coverWithPart(nodes::mixMaterial::second);
        if (!masked || !top) {
            node.connectTo(Pin::material, first);
            node.connectTo(Pin::secondMaterial, second);
            return show(node);
        }
        ApiNode* const amount =
            makeOutput(node.graphOwner(), node.connectedNode(Pin::amount), node.getPinFloat(Pin::amount));
        node.destroy();
        return mix(amount, first, second);
    }
    ApiNode* coverWithComposite(ApiNode& node) const {
        ApiNode* result = nullptr;
        for (Int32 i = node.staticPinCount(); i + 1 < node.pinCount(); i += 2) {
            ApiNode* const part = node.connectedNodeIx(i);
            ApiNode* const covered = part ? coverWith(*part, node.graphOwner()) : nullptr;
            if (result && covered)
                result = mix(makeOutput(node.graphOwner(), node.connectedNodeIx(i + 1), node.getPinFloatIx(i + 1)),
                             covered, result);
            else if (covered)
                result = covered;
        }
        return result ? result : top;
    }

    ApiNodeGraph& graph;
    const BaseTag* const onMesh;
    const TextureTag* tag = nullptr;
    Bool masked = false;
    ApiNode* top = nullptr;
    ApiNode* relief = nullptr;                                // of the lowest material, which moves the surface for all
    std::unordered_map<const BaseMaterial*, ApiNode*> covers; // by the materials of the tag and its parts
};

// The graph that holds the stack, connected to the mesh.
ApiNode* openStack(ApiNode& mesh, Int32 pin) {
    ApiNode* present = mesh.connectedNodeIx(pin);
    ApiNodeGraph* graph = present ? present->graphOwner() : nullptr;
    if (graph && present->type() == NodeType::materialOutput && graph->pluginData() == kStackedGraphMark)
        return present;
    graph = ApiNodeGraph::create(Lumora::graphType::standard, Lumora::ApiProjectManager::rootNodeGraph());
    ApiNode* output = graph ? ApiNode::create(NodeType::materialOutput, graph, true) : nullptr;
    if (!output) return nullptr;
    graph->setName("Stacked");
    graph->setPluginData(kStackedGraphMark);
    graph->setPluginDataStr(kStackedGraphText);
    mesh.connectToIx(pin, output);
    return output;
}

} // namespace

std::vector<BaseMaterial*> getStackedMaterials(const ApiNode* output) {
    std::vector<BaseMaterial*> materials;
    const ApiNodeGraph* graph = output ? output->graphOwner() : nullptr;
    if (!graph || graph->pluginData() != kStackedGraphMark) return materials;
    Lumora::ApiItemArray items;
    graph->getOwnedItems(items);
    for (Int32 i = itemArraySize(items); i-- > 0;) {
        const Lumora::ApiItem* item = itemArrayItems(items)[i];
        const auto key = item->isGraph() ? Int64(item->pluginData()) : 0;
        const auto record = std::ranges::find(matMngr->records, key, [](const auto& each) { return each->linkID; });
        if (key == 0 || record == matMngr->records.end()) continue;
        if (BaseList2D* material = (*record)->baseLink.ForceGetLink())
            materials.push_back(static_cast<BaseMaterial*>(material));
    }
    return materials;
}

BaseTag* getMeshTag(const TextureSelection& selection) {
    const auto isOnMesh = [](const BaseTag* tag) { return projectionOf(tag) == textureProjection::uvw; };
    const auto found = std::ranges::find_if(selection.tags, isOnMesh);
    return found != selection.tags.end() ? *found : selection.tags.empty() ? nullptr : selection.tags.front();
}

void createStackedMaterial(const ObjectSettings& record, const TextureSelection& selection, ApiNode& mesh, Int32 pin) {
    if (pin >= mesh.pinCount()) {
        return logPrint("Failed stacked material, OP:" + record.object->GetName() + " pinIx:" + numberText(pin) +
                        " pin:" + numberText(mesh.pinCount()));
    }
    ApiNode* output = openStack(mesh, pin);
    if (!output) return;
    Stack stack(*output->graphOwner(), getMeshTag(selection));
    for (std::size_t i = 0; i < selection.tags.size(); ++i) {
        const auto& tag = *static_cast<const TextureTag*>(selection.tags[i]);
        stack.add(tag, selection.tagLayered[i] || projectionOf(&tag) == textureProjection::camera);
    }
    output->connectTo(Pin::input, stack.getTop());
    output->graphOwner()->unfold(true);
}
