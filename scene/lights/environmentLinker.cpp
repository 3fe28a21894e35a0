#include "scene/lights/environmentLinker.h"

#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/engine/enginePin.h"
#include "core/engine/transform.h"
#include "core/flags.h"
#include "core/log.h"
#include "core/nodes/changes.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderTree.h"
#include "core/numberText.h"
#include "core/objects/document.h"
#include "materials/toEngine/nodeTranslation.h"
#include "scene/lights/shaderInput.h"
#include "settings/settings.h"

#include <numbers>

using namespace nodes;
using Lumora::ApiNode, Lumora::ApiNodeGraph, Lumora::ApiProjectManager, Lumora::Attribute, Lumora::NodeType,
    Lumora::Pin;

Kept<EnvironmentLinker> envLinker, envLinker2;

namespace {

enum Change : Int64 { none, nodesChanged, lookChanged = 3, sourceChanged };

// The last texture tag that has a material.
const TextureTag* getTextureTag(const BaseObject* sky) {
    const TextureTag* found = nullptr;
    for (const BaseTag* tag = sky ? sky->GetFirstTag() : nullptr; tag; tag = tag->GetNext())
        if (tag->GetType() == tagType::texture && static_cast<const TextureTag*>(tag)->GetMaterial())
            found = static_cast<const TextureTag*>(tag);
    return found;
}

// Of the objects and of all that they show.
UInt64 sumChanges(BaseObject* sky, BaseObject* sun) {
    std::vector<BaseList2D*> nodes;
    for (BaseObject* object : {sky, sun}) collectLinkedNodes(nodes, object, 0);
    if (const TextureTag* tag = getTextureTag(sky)) nodes.push_back(tag->GetMaterial());
    ChangeSum sum;
    for (const BaseList2D* node : nodes) sum.add(node->GetHDirty(dirty::dirtyAll));
    return sum;
}

// How far the sky's object is turned, its parents included.
Vector getTurns(const BaseObject& sky) {
    const Vector angles = MatrixToHPB(sky.GetMg(), rotationOrder::orderHpb) * (1 / (2 * std::numbers::pi));
    return {angles.x, angles.y, 0};
}

// What a sky shows of its material.
struct ColorChannel {
    Int32 color, link, mix;
    Bool isOn;
    Float brightness;
};

ColorChannel getColorChannel(BaseMaterial& material) {
    if (material.GetType() == pluginId::LumoraMaterial) {
        using namespace universalMaterial;
        return {albedoColor, albedoLink, albedoMix, getPrmBool(&material, albedoOn, true), 1};
    }
    return {standardParam::color, standardParam::colorLink, standardParam::colorMix,
            material.GetChannelState(materialChannel::color),
            getPrmFloat(&material, standardParam::colorBrightness, 1)};
}

// Turns of the texture around the sky, and how often it shows on the way.
// The host's images get their transform only here; other textures have a scale of their own in it.
// False: this one cannot take them, as what is made of other textures, or has a transform made of several inputs.
Bool placeTexture(ApiNode& texture, const Vector& turns, const Vector& tiles, Bool isHostImage) {
    ApiNode* transform = texture.hasPin(Pin::transform) ? texture.connectedNode(Pin::transform) : nullptr;
    const Bool canMove = transform ? transform->type() == NodeType::transformValue : texture.hasPin(Pin::transform);
    const Bool isTiled = tiles != Vector(1);
    if (turns.x == 0 && turns.y == 0 && !isTiled && !(isHostImage && transform)) return true;
    if (!canMove) return false;
    if (!transform) transform = texture.createInternal(Pin::transform, NodeType::transformValue);
    if (!transform) return true;
    setAttribute(*transform, Attribute::translation, Vector(turns.x, turns.y, 0));
    if ((isTiled || isHostImage) && tiles.x != 0 && tiles.y != 0)
        setAttribute(*transform, Attribute::scale, Vector(1 / tiles.x, 1 / tiles.y, 1));
    return true;
}

} // namespace

void EnvironmentLinker::setTargetPin(Bool second) {
    secondEnvironment = second;
}

void EnvironmentLinker::reset() {
    settings = nullptr; // those of final frames go with them
    skyLink = sunLink = nullptr;
    source = {};
    occlusionChanges = -1;
    busy = false;
}

void EnvironmentLinker::setSky(BaseObject* sky) {
    const BaseObject* last = skyLink;
    if (last == sky) return;
    if (logMask) logMsg(LOG_ENV, "SET SKY=" + String::PointerToString(last));
    skyLink = sky;
}

EnvironmentLinker::Source EnvironmentLinker::readSource(const BaseDocument& document) const {
    BaseObject *sky = skyLink, *sun = sunLink;
    Source found{
        .sky = sky, .sun = sun, .changes = sumChanges(sky, sun), .linearWorkflow = getDocLinearWorkflow(&document)};
    if (sky) found.skyMatrix = sky->GetMg();
    if (sun) found.sunMatrix = sun->GetMg();
    if (settings) found.color = settings->envClr;
    if ((texture.flags | tagInputs.flags) & MatRecord::maybeAnimated) found.time = document.GetTime();
    return found;
}

Int64 EnvironmentLinker::Update(const BaseDocument& document, Bool force, ApiNode* target, Bool withAmbientOcclusion) {
    if (!target || busy) return none;
    busy = true;
    const Source now = readSource(document);
    if (logMask)
        logMsg(LOG_ENV, " Env.Update()  SUN=" + String::PointerToString(now.sun) +
                            " SKY:" + String::PointerToString(now.sky) + "  envNode:" + String::PointerToString(node) +
                            "  mainNG=" + String::PointerToString(graph));
    const Bool empty = secondEnvironment && !now.sky && !now.sun;
    Int64 changed = empty ? remove(*target) ? nodesChanged : none : updateNode(*target, now, force);
    if (withAmbientOcclusion && updateOcclusion(*target, now.sky, changed != none) && !changed) changed = nodesChanged;
    source = readSource(document); // the conversion tells whether images move
    if (logMask)
        logMsg(LOG_ENV, "ENV CALC=" + numberText(Int32(changed != none)) + " force=" + numberText(Int32(force)) +
                            " updated=" + numberText(changed));
    busy = false;
    return changed;
}

Int64 EnvironmentLinker::updateNode(ApiNode& target, const Source& now, Bool force) {
    const BaseTag* tag = now.sun ? now.sun->GetTag(pluginId::LumoraDayLightTag) : nullptr;
    const Int32 kind = getPrmInt(tag, daylightTagParam::kind, daylightTagParam::daylight);
    const Bool isNew = checkNode(target, now.sun ? variantOf(tags::daylight, kind).type : NodeType::textureEnvironment);
    if (!node || (!isNew && !force && now == source)) return none;

    if (now.sun) updateSun(*now.sun);
    const Bool mixed =
        node->type() == NodeType::daylightEnvironment && getPrmBool(tag, daylightTagParam::mixTexture, false);
    if (!now.sun || mixed) {
        updateTexture(now, !now.sun);
    } else if (node->hasPin(Pin::texture)) {
        connectShader(*matMngr, texture, graph, *node, Pin::texture, NodeType::textureOutput, nullptr);
        connectNode(*node, Pin::texture, nullptr);
    }
    return isNew || now.sky != source.sky || now.sun != source.sun ? sourceChanged : lookChanged;
}

// ---- Nodes

// The pin may hold a node that belongs to it, or the output of a graph.
Bool EnvironmentLinker::remove(ApiNode& target) const {
    const Pin pin = secondEnvironment ? Pin::visibleEnvironment : Pin::environment;
    ApiNode* present = target.connectedNode(pin);
    if (!present) return false;
    ApiNodeGraph* owner = present->graphOwner();
    const Bool ownGraph = present->type() == NodeType::environmentOutput && owner != ApiProjectManager::rootNodeGraph();
    ownGraph ? owner->destroy() : present->destroy();
    if (target.connectedNode(pin)) target.connectTo(pin, nullptr);
    return true;
}

Bool EnvironmentLinker::checkNode(ApiNode& target, NodeType type) {
    const Pin pin = secondEnvironment ? Pin::visibleEnvironment : Pin::environment;
    ApiNode* output = target.connectedNode(pin);
    if (output && output->type() == NodeType::environmentOutput) {
        node = output->connectedNode(Pin::input);
        graph = output->graphOwner();
        if (node && node->type() == type) return false;
    }
    remove(target);
    graph = ApiNodeGraph::create(Lumora::graphType::standard, ApiProjectManager::rootNodeGraph());
    output = ApiNode::create(NodeType::environmentOutput, graph, false);
    node = ApiNode::create(type, graph, true);
    if (node) node->setName(type == NodeType::textureEnvironment ? "Texture" : "Sunny");
    output->connectTo(Pin::input, node);
    target.connectTo(pin, output);
    tagInputs.nodes.clear();
    return true;
}

void EnvironmentLinker::writeTag(const Node& table, BaseTag& tag, Int32 kind) {
    tagInputs.graph = graph;
    tagInputs.flags = 0;
    tagInputs.resetUsed();
    NodeTranslation translation{*matMngr, tagInputs, table, tag, *node, kind};
    // What the second environment shows of itself.
    if (!secondEnvironment)
        translation.hook = [](const NodeTranslation&, const Row& row) {
            return row.group == environmentTagParam::placeGroup || row.group == daylightTagParam::placeGroup;
        };
    translation.writeRows();
    tagInputs.purgeUnused();
}

// ---- The sun

void EnvironmentLinker::updateSun(const BaseObject& sun) {
    using namespace daylightTagParam;
    if (sun.GetType() != objectType::light || getPrmInt(&sun, lightParam::type, -1) != lightType::distant) return;
    setPin(*node, Pin::direction, toEngineAxes(-sun.GetMg().v3)); // towards the sun

    BaseTag* tag = sun.GetTag(pluginId::LumoraDayLightTag);
    AutoFree<BaseTag> plain;
    if (!tag) { // the light is a sun all the same
        plain.reset(BaseTag::Alloc(pluginId::LumoraDayLightTag));
        if (!plain) return;
        BaseContainer& values = *plain->GetDataInstance();
        values.SetFloat(power, getPrmFloat(&sun, lightParam::brightness, 1));
        values.SetFloat(groundBlend, 1);
        values.SetVector(groundColor, Vector(0, 0.1, 0));
        values.SetFloat(mediumThickness, 1 / sceneScale);
    }
    BaseTag& source = tag ? *tag : *plain;
    const Bool isPlanet = node->type() == NodeType::planetaryEnvironment;
    writeTag(tags::daylight, source, isPlanet ? planetary : daylightTagParam::daylight);
    if (!isPlanet)
        setAttribute(*node, Attribute::compatibilityVersion,
                     getPrmInt(&source, model, ownModel) == ownModel
                         ? getPrmInt(&source, modelVersion, Lumora::kVersion)
                         : Lumora::kVersion);
    if (!tag) return;
    const Bool useIt = isPlanet || getPrmBool(tag, useMedium, false);
    connectShader(*matMngr, medium, graph, *node, Pin::medium, NodeType::mediumOutput,
                  useIt ? getShader(tag, daylightTagParam::medium) : nullptr, "EnvMedium");
}

// ---- The sky

void EnvironmentLinker::updateTexture(const Source& now, Bool noSun) {
    const BaseObject* sky = now.sky;
    BaseTag* tag = sky ? sky->GetTag(pluginId::LumoraEnvironmentTag) : nullptr;
    const TextureTag* textureTag = tag ? nullptr : getTextureTag(sky);
    BaseMaterial* material = textureTag ? textureTag->GetMaterial() : nullptr;
    const ColorChannel channel = material ? getColorChannel(*material) : ColorChannel();
    BaseShader* shader = nullptr;
    Vector color, turns = sky ? getTurns(*sky) : Vector(), tiles(1);
    if (tag) {
        shader = getShader(tag, environmentTagParam::texture);
        if (logMask)
            logMsg(LOG_ENV, "CHANGE ENVIRONMENT TEXTURE FROM TAG " + String::PointerToString(tag) + " " +
                                String::PointerToString(shader) +
                                " power:" + String::FloatToString(getPrmFloat(tag, environmentTagParam::power, 1)));
        turns += Vector(getPrmFloat(tag, environmentTagParam::offsetX, 0),
                        getPrmFloat(tag, environmentTagParam::offsetY, 0), 0);
    } else if (material) {
        if (channel.isOn) {
            shader = getShader(material, channel.link);
            color = getPrmVector(material, channel.color, {}) * channel.brightness;
        }
        turns += Vector(getPrmFloat(textureTag, textureTagParam::offsetX, 0),
                        getPrmFloat(textureTag, textureTagParam::offsetY, 0), 0);
        tiles = Vector(getPrmFloat(textureTag, textureTagParam::tilesX, 1),
                       getPrmFloat(textureTag, textureTagParam::tilesY, 1), 1);
    } else if (settings && !secondEnvironment) {
        color = now.linearWorkflow ? settings->envClr : TransformColor(settings->envClr, colorCode::srgbToLinear);
    }

    if (connectShader(*matMngr, texture, graph, *node, Pin::texture, NodeType::textureOutput, shader)) {
        ApiNode& output = *node->connectedNode(Pin::texture);
        ApiNode* image = output.connectedNode(Pin::input);
        const Bool isPlaced = placeTexture(*image, turns, tiles, shader->GetType() == shaderType::bitmapShader);
        if (material)
            connectNode(output, Pin::input,
                        matMngr->mixColorOver(material, texture, channel.color, channel.mix, image));
        if (!isPlaced) { // all of it moves
            ApiNode* whole = output.connectedNode(Pin::input);
            if (ApiNode* mover = output.createInternal(Pin::input, NodeType::uvwTransform)) {
                connectNode(*mover, Pin::texture, whole);
                placeTexture(*mover, turns, tiles, false);
            }
        }
    } else if (ApiNode* plain = getInnerNode(*node, Pin::texture, NodeType::rgbSpectrum)) {
        setAttribute(*plain, Attribute::value, color);
    }
    if (!noSun) return;
    AutoFree<BaseTag> plainTag(tag ? nullptr : BaseTag::Alloc(pluginId::LumoraEnvironmentTag));
    if (BaseTag* values = tag ? tag : plainTag.get()) writeTag(tags::environment, *values, 0);
    if (!tag) setPin(*node, Pin::mediumThickness, 1.0);
    connectShader(*matMngr, medium, graph, *node, Pin::medium, NodeType::mediumOutput,
                  getShader(tag, environmentTagParam::medium), "EnvMedium");
}

// The direct-lighting kernel takes a texture for what its short rays do not hit.
Bool EnvironmentLinker::updateOcclusion(ApiNode& target, const BaseObject* sky, Bool force) {
    ApiNode* kernel = target.connectedNode(Pin::kernel);
    if (!kernel || kernel->type() != NodeType::directLightingKernel) return false;
    const BaseTag* tag = sky ? sky->GetTag(pluginId::LumoraEnvironmentTag) : nullptr;
    BaseShader* shader = getShader(tag, environmentTagParam::occlusion);
    const ApiNode* present = kernel->connectedNode(Pin::aoTexture);
    const Bool connected = present && present->type() == NodeType::textureOutput;
    const Int32 changes = shader ? shader->GetHDirty(dirty::dirtyAll) : -1;
    if (changes == occlusionChanges && connected == (shader != nullptr) && !(force && shader)) return false;
    occlusionChanges = changes;
    const Bool connects = connectShader(*matMngr, occlusion, ApiProjectManager::rootNodeGraph(), *kernel,
                                        Pin::aoTexture, NodeType::textureOutput, shader, "ao_tex");
    return connects || connected;
}
