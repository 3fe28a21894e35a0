// What the tables do not tell of the way back: places, colour ramps, image files, scripts, and nodes with as many
// inputs as the user wants.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/engine/enginePin.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/numberText.h"
#include "materials/osl/osl.h"
#include "materials/toEngine/imageTextures.h"
#include "materials/toEngine/nodeTranslation.h"
#include "materials/toHost/nodeReading.h"

#include <algorithm>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;
using nodes::Row;

namespace {

void setNumbers(BaseContainer& data, Int32 first, const Vector& numbers) {
    data.SetFloat(first, numbers.x);
    data.SetFloat(first + 1, numbers.y);
    data.SetFloat(first + 2, numbers.z);
}

// ---- Transforms

struct Placement {
    Vector rotation, scale{1}, translation;
    Int32 order = 0;
};

Placement readPlacement(const ApiNode& node) {
    Placement place;
    if (node.type() == NodeType::transformValue) {
        place.rotation = toHost(node.getFloat3(Attribute::rotation));
        place.scale = toHost(node.getFloat3(Attribute::scale));
        place.translation = toHost(node.getFloat3(Attribute::translation));
    } else if (node.type() == NodeType::transform2d) {
        const Lumora::Float2 scale = node.getPinFloat2(Pin::scale), translation = node.getPinFloat2(Pin::translation);
        place.rotation.z = node.getPinFloat(Pin::rotation);
        place.scale = {scale.x, scale.y, 1};
        place.translation = {translation.x, translation.y, 0};
    } else {
        if (node.hasPin(Pin::rotation)) place.rotation = toHost(node.getPinFloat3(Pin::rotation));
        if (node.hasPin(Pin::scale)) place.scale = toHost(node.getPinFloat3(Pin::scale));
        if (node.hasPin(Pin::translation)) place.translation = toHost(node.getPinFloat3(Pin::translation));
    }
    if (node.hasPin(Pin::rotationOrder)) place.order = node.getPinInt(Pin::rotationOrder);
    return place;
}

Bool readTransform(const NodeReading& r, const Row& row) {
    using namespace nodes::transformNode;
    if (row.value != order) return false;
    const Placement place = readPlacement(r.node);
    r.data().SetInt32(order, place.order);
    setNumbers(r.data(), rotationX, place.rotation);
    setNumbers(r.data(), scaleX, place.scale);
    setNumbers(r.data(), translationX, place.translation);
    r.data().SetBool(scaleLock, false); // else x counts for all
    const auto ratio = [&](Float other) { return other != 0 ? place.scale.x / other : 1; };
    r.data().SetFloat(ratioXY, ratio(place.scale.y));
    r.data().SetFloat(ratioXZ, ratio(place.scale.z));
    return true;
}

Int32 getTransformChoice(NodeType type) {
    constexpr NodeType types[] = {NodeType::transform2d, NodeType::rotationTransform, NodeType::scaleTransform,
                                  NodeType::transform3d, NodeType::transformValue};
    const auto* found = std::ranges::find(types, type);
    return found == std::end(types) ? 0 : Int32(found - types);
}

// ---- Scripts

void readScript(const NodeReading& r) {
    readOslScript(r.node, r.target, [&](Int32 link, const ApiNode* input) { r.setLink(link, input); });
}

Bool readOsl(const NodeReading& r, const Row& row) {
    if (row.value == oslSlot::code) readScript(r);
    return row.value == oslSlot::code;
}

// ---- Projections, with a transform of their own

Bool readProjection(const NodeReading& r, const Row& row) {
    using namespace nodes::projectionNode;
    if (row.link != transformLink) return false;
    if (r.node.type() == NodeType::oslProjection) readScript(r);
    const ApiNode* transform = r.node.connectedNode(Pin::transform);
    if (!transform) return true;
    if (transform->graphOwned()) {
        r.setLink(transformLink, transform);
        return true;
    }
    r.setLink(transformLink, nullptr);
    const Placement place = readPlacement(*transform);
    r.data().SetInt32(transformType, getTransformChoice(transform->type()));
    r.data().SetInt32(order, place.order);
    setNumbers(r.data(), rotationX, place.rotation);
    setNumbers(r.data(), scaleX, place.scale);
    setNumbers(r.data(), translationX, place.translation);
    r.data().SetBool(scaleLock, false);
    return true;
}

Bool readTriplanar(const NodeReading& r, const Row& row) {
    using namespace nodes::triplanar;
    if (row.value != singleTexture) return false;
    r.data().SetBool(singleTexture, r.node.pluginDataStr().find("<single>") != std::string::npos);
    return true;
}

// ---- Image files. One beside the document needs no folder.

void readFile(const NodeReading& r, const String& path) {
    if (path == kMissingFile) return; // the host's node knows its name
    const Filename folder = r.converter.document ? r.converter.document->GetDocumentPath() : Filename();
    const String name = Filename(path).GetFileString();
    const Bool isBeside = !folder.IsEmpty() && GeFExist(folder + name);
    r.data().SetString(nodes::imageTexture::fileText, isBeside ? name : path);
    r.data().SetFilename(nodes::imageTexture::file, Filename(isBeside ? name : path));
}

// Pixels that came from a host, such as baked textures, get a file beside the document. The same ones have one name.
String storePixels(const ApiNode& node, const BaseDocument* document) {
    constexpr Int32 kFloatPixels = 2, kChannels = 4;
    const Lumora::Int2 size = node.getInt2(Attribute::pixelSize);
    const std::vector<UInt8> pixels = node.getByteArray(Attribute::pixelData);
    const Bool inFloats = node.getInt(Attribute::pixelFormat) == kFloatPixels;
    const std::size_t step = kChannels * (inFloats ? sizeof(Float32) : 1),
                      row = step * std::size_t(std::max(size.x, 0));
    if (row == 0 || size.y < 1 || pixels.size() / row < std::size_t(size.y)) return {};

    Filename folder = document ? document->GetDocumentPath() : Filename();
    if (folder.IsEmpty()) folder = GeGetC4DPath(hostFolder::startupWriteFolder);
    folder += "tex";
    const std::string_view content(reinterpret_cast<const char*>(pixels.data()), pixels.size());
    const Filename file = folder + ("baked-" + String::HexToString(std::hash<std::string_view>()(content)) +
                                    (inFloats ? ".exr" : ".png"));
    if (GeFExist(file)) return file.GetString();
    const AutoFree<BaseBitmap> picture(BaseBitmap::Alloc());
    if (picture->Init(size.x, size.y, inFloats ? 96 : 24) != imageResult::IMAGERESULT_OK) return {};
    for (Int32 y = 0; y < size.y; ++y)
        picture->SetPixelCnt(0, size.y - 1 - y, size.x, pixels.data() + row * std::size_t(y), Int32(step),
                             inFloats ? colorMode::RGBFloat : colorMode::RGB8);
    GeFCreateDirRec(folder);
    if (picture->Save(file, inFloats ? fileFormat::FILTER_EXR : fileFormat::FILTER_PNG, nullptr,
                      inFloats ? saveFlag::SAVEBIT_32BITCHANNELS : 0) == imageResult::IMAGERESULT_OK)
        return file.GetString();
    warn(nullptr, "The pixels of \"" + String(node.name()) + "\" could not be written to " + file.GetString());
    return {};
}

void readColorSpace(const NodeReading& r, Int32 space, Int32 ocioName) {
    const ApiNode* node = r.node.connectedNode(Pin::colorSpace);
    if (!node) return;
    r.data().SetInt32(space, node->getInt(Attribute::colorSpace));
    r.data().SetString(ocioName, node->getString(Attribute::ocioColorSpaceName));
}

Bool readImage(const NodeReading& r, const Row& row) {
    using namespace nodes::imageTexture;
    if (row.value != fileText) return false;
    const String path(r.node.getString(Attribute::fileName));
    readFile(r, path.IsEmpty() ? storePixels(r.node, r.converter.document) : path);
    readColorSpace(r, colorSpace, ocioName);
    return true;
}

// The name of the first tile tells those of the others.
Bool readTiles(const NodeReading& r, const Row& row) {
    using namespace nodes::imageTiles;
    if (row.value != fileText) return false;
    if (const std::vector<std::string> files = r.node.getStringArray(Attribute::fileName); !files.empty()) {
        readFile(r, files.front());
        r.data().SetString(pattern, {});
    }
    readColorSpace(r, colorSpace, ocioName);
    return true;
}

// ---- Colour ramps

void readKnots(const NodeReading& r) {
    Gradient gradient;
    while (gradient.GetKnotCount() > 0) gradient.RemoveKnot(0);
    for (Int32 i = r.node.staticPinCount(); i + 1 < r.node.pinCount(); i += 2) {
        const ApiNode* color = r.node.connectedNodeIx(i + 1);
        GradientKnot knot;
        knot.position = r.node.getPinFloatIx(i);
        knot.color = Vector(1);
        if (color && color->type() == NodeType::rgbSpectrum)
            knot.color = toHost(color->getFloat3(Attribute::value));
        else if (color && (color->type() == NodeType::floatValue || color->type() == NodeType::floatTexture))
            knot.color = Vector(color->getFloat(Attribute::value));
        knot.color = TransformColor(knot.color, colorCode::linearToSrgb);
        gradient.InsertKnot(knot);
    }
    r.data().SetCustomData(nodes::gradientNode::knots, gradient);
}

// Colours from other nodes stand beside the ramp.
Bool readGradient(const NodeReading& r, const Row& row) {
    using namespace nodes::gradientNode;
    if (row.kind != nodes::Kind::ramp) return row.value == interpolation || row.link == inputLink;
    readKnots(r);
    r.setLink(inputLink, r.node.connectedNode(Pin::input));
    r.data().SetInt32(interpolation, r.node.getPinInt(Pin::rampInterpolation) - 1);
    std::vector<std::pair<Int32, const ApiNode*>> inputs;
    Int32 knot = 0;
    for (Int32 i = r.node.staticPinCount(); i + 1 < r.node.pinCount(); i += 2)
        inputs.emplace_back(firstKnotLink + knot++, r.node.connectedNodeIx(i + 1));
    for (const auto& [link, color, pin] :
         {std::tuple(startLink, startColor, Pin::minimum), {endLink, endColor, Pin::maximum}}) {
        const ApiNode* end = inputs.emplace_back(link, r.node.connectedNode(pin)).second;
        if (!end || !end->graphOwned()) r.data().SetVector(color, toHost(r.node.getPinFloat3(pin)));
    }
    const auto isOther = [](const auto& input) { return input.second && input.second->graphOwned(); };
    const Bool hasInputs = std::ranges::any_of(inputs, isOther);
    for (const auto& input : inputs) // without any, those that the host's node keeps are switched off
        if (hasInputs) r.setLink(input.first, isOther(input) ? input.second : nullptr);
    r.data().SetInt32(inputsOn, hasInputs);
    return true;
}

Bool readRamp(const NodeReading& r, const Row& row) {
    if (row.kind == nodes::Kind::ramp) readKnots(r);
    if (row.value != nodes::gradientNode::interpolation && row.value != nodes::gradientNode::volumeInterpolation)
        return row.kind == nodes::Kind::ramp;
    r.data().SetInt32(row.value, r.node.getPinInt(Pin::rampInterpolation) - 1);
    return true;
}

// ---- Stacks

Bool readComposite(const NodeReading& r, const Row& row) {
    using namespace nodes::compositeTexture;
    if (row.value != count) return false;
    const Int32 layers = r.node.pinCount() - 1;
    r.data().SetInt32(count, layers);
    for (Int32 i = 1; i <= layers; ++i) r.setLink(firstLayer + layers - i, r.node.connectedNodeIx(i));
    return true;
}

Bool readDisplacementMixer(const NodeReading& r, const Row& row) {
    using namespace nodes::displacementMixer;
    if (row.value != count) return false;
    const Int32 layers = r.node.getInt(Attribute::mixedLayerCount);
    r.data().SetInt32(count, layers);
    for (Int32 i = 0; i < layers && 2 * i + 1 < r.node.pinCount(); ++i) {
        r.setLink(firstLink + i, r.node.connectedNodeIx(2 * i));
        const ApiNode* weight = r.node.connectedNodeIx(2 * i + 1);
        const Bool isLinked = weight && weight->graphOwned();
        r.setLink(firstWeightLink + i, isLinked ? weight : nullptr);
        if (!isLinked) r.data().SetFloat(firstWeight + i, r.node.getPinFloatIx(2 * i + 1));
    }
    return true;
}

Bool readMaterialLayer(const NodeReading& r, const Row& row) {
    using namespace nodes::materialLayer;
    if (row.value != count || r.kind != nodes::layerKind::layerGroup) return false;
    const Int32 layers = r.node.getInt(Attribute::inputCount);
    r.data().SetInt32(count, layers);
    for (Int32 i = 0; i < layers; ++i) r.setLink(firstLayer + i, r.node.connectedNodeIx(i));
    return true;
}

// Composite and layered materials: all at once.
Bool readMaterialStack(const NodeReading& r, const Row& row) {
    using namespace nodes::blendMaterial;
    if (row.value != count) return true;
    const Bool isLayered = r.node.type() == NodeType::layeredMaterial;
    const Int32 parts = r.node.getInt(isLayered ? Attribute::inputCount : Attribute::materialSlotCount);
    r.data().SetInt32(count, std::min<Int32>(parts, most));
    r.data().SetInt32(customAov, r.node.getPinInt(Pin::customAov));
    r.data().SetInt32(customAovChannel, r.node.getPinInt(Pin::customAovChannel));
    const auto getOwned = [](const ApiNode* input) { return input && input->graphOwned() ? input : nullptr; };
    const Int32 first = r.node.staticPinCount();
    for (Int32 i = 0; i < std::min<Int32>(parts, most); ++i) {
        const ApiNode* part = !isLayered ? r.node.connectedNodeIx(first + 2 * i)
                              : i == 0   ? r.node.connectedNode(Pin::material)
                                         : r.node.connectedNodeIx(first + i - 1);
        if (!getOwned(part) && !r.data().GetBool(firstOn + i, true)) continue; // it was not sent
        const BaseShader* former = getShader(&r.target, firstPart + i);
        const String name =
            former ? former->GetName() : (isLayered && i > 0 ? "Material layer" : "Material") + numberText(i + 1);
        r.setLink(firstPart + i, getOwned(part));
        if (BaseShader* made = getShader(&r.target, firstPart + i)) made->SetName(name);
        if (isLayered) continue;
        const ApiNode* mask = r.node.connectedNodeIx(first + 2 * i + 1);
        r.setLink(firstMask + 2 * i, getOwned(mask));
        if (mask && !mask->graphOwned()) r.data().SetFloat(firstMask + 2 * i + 1, mask->getFloat(Attribute::value));
    }
    if (isLayered) return true;
    const ApiNode* displaces = r.node.connectedNode(Pin::displacement);
    if (!displaces && !r.data().GetBool(displacementOn, false)) return true; // it was not sent
    r.setLink(displacement, displaces);
    r.data().SetBool(displacementOn, true);
    return true;
}

Bool readOutput(const NodeReading& r, const Row& row) {
    using namespace nodes::aovNode;
    constexpr Int32 kSwitches = 2;
    if (row.kind != nodes::Kind::special) return false;
    if (row.pin == nodes::Input(Attribute::fileName))
        r.data().SetFilename(row.value, Filename(r.node.getString(Attribute::fileName)));
    if (row.value != inputCount) return true;
    const Int32 count = r.node.getInt(Attribute(row.pin.id));
    const Bool areLayers = r.node.type() == NodeType::compositeAovOutput;
    r.data().SetInt32(inputCount, count);
    for (Int32 i = 0; i < count; ++i)
        r.setLink(firstInput + i, r.node.connectedNodeIx(areLayers ? kSwitches + count - 1 - i : i));
    return true;
}

// ---- Values inside other nodes

Bool readPhase(const NodeReading& r, const Row& row) {
    if (row.pin != nodes::inner(Pin::phase)) return false;
    const ApiNode* phase = r.node.connectedNode(Pin::phase);
    r.data().SetFloat(row.value, phase ? phase->getPinFloat(Pin::phaseValue) : 0);
    return true;
}

Bool readHostNoise(const NodeReading& r, const Row& row) {
    using namespace nodes::hostNoise;
    if (row.link == transformLink) { // the scale stands in the node's own numbers
        const ApiNode* own = r.node.connectedNode(Pin::transform);
        if (!own || own->graphOwned() || own->type() != NodeType::transformValue) return false;
        r.setLink(transformLink, nullptr);
        return true;
    }
    if (row.value != scale) return row.value == scaleVector;
    const ApiNode* transform = r.node.connectedNode(Pin::transform);
    if (!transform || transform->graphOwned() || transform->type() != NodeType::transformValue) return true;
    constexpr Float kEngineToHost = 12.8;
    const Lumora::Float2 factors = transform->getFloat2(Attribute::scale);
    r.data().SetFloat(scale, 1);
    r.data().SetVector(scaleVector, {factors.x * kEngineToHost, factors.y * kEngineToHost, 1});
    return true;
}

Bool readCustomTexture(const NodeReading& r, const Row& row) {
    if (row.pin == nodes::inner(Pin::geometry)) {
        if (const ApiNode* volume = r.node.connectedNode(Pin::geometry))
            r.data().SetFilename(row.value, Filename(volume->getString(Attribute::fileName)));
        return true;
    }
    if (row.pin != nodes::inner(Pin::projection)) return false;
    if (const ApiNode* projection = r.node.connectedNode(Pin::projection))
        r.data().SetFloat(row.value, projection->getPinInt(Pin::uvSet));
    return true;
}

Bool readNumbers(const NodeReading& r, const Row& row) {
    if (row.pin != nodes::Input(Attribute::value)) return false;
    setNumbers(r.data(), row.value, toHost(r.node.getFloat3(Attribute::value)));
    return true;
}

Bool readMaterial(const NodeReading& r, const Row& row) {
    if (row.pin != nodes::Input(Pin::materialLayer)) return false;
    const ApiNode* layer = r.node.hasPin(Pin::materialLayer) ? r.node.connectedNode(Pin::materialLayer) : nullptr;
    if (!layer && !isPartOn(r.table, r.target, row.toggle)) return true; // it was not sent
    if (row.toggle >= 0) r.data().SetBool(row.toggle, layer != nullptr);
    r.setLink(row.link, layer);
    return true;
}

constexpr struct {
    Int32 type;
    NodeReading::RowHook read;
} kHooks[] = {
    {pluginId::Transform, readTransform},
    {pluginId::TextureProjection, readProjection},
    {pluginId::TriplanarTexture, readTriplanar},
    {pluginId::ImageTexture, readImage},
    {pluginId::ImageTiles, readTiles},
    {pluginId::OslTexture, readOsl},
    {pluginId::GradientTexture, readGradient},
    {pluginId::ToonRampTexture, readRamp},
    {pluginId::VolumeGradient, readRamp},
    {pluginId::CompositeTexture, readComposite},
    {pluginId::DisplacementMixer, readDisplacementMixer},
    {pluginId::MaterialLayer, readMaterialLayer},
    {pluginId::AOVNode, readOutput},
    {pluginId::ScatteringMedium, readPhase},
    {pluginId::VolumeMedium, readPhase},
    {pluginId::C4DNoiseTexture, readHostNoise},
    {pluginId::CustomTexture, readCustomTexture},
    {pluginId::CustomValue, readNumbers},
    {pluginId::LumoraMaterial, readMaterial},
    {pluginId::StandardSurface, readMaterial},
    {pluginId::HairMaterial, readMaterial},
    {pluginId::LumoraSubMaterial, readMaterial},
    {pluginId::LumoraBlendMaterial, readMaterialStack},
    {pluginId::LumoraLayeredMaterial, readMaterialStack},
};

} // namespace

NodeReading::RowHook findReadingHook(Int32 hostType) {
    for (const auto& hook : kHooks)
        if (hook.type == hostType) return hook.read;
    return nullptr;
}
