// The host's own shaders, rebuilt from engine nodes. Those that have no case here are baked.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/engine/enginePin.h"
#include "core/engine/transform.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/numberText.h"
#include "core/pluginPrefs.h"
#include "materials/moGraphCache.h"
#include "materials/osl/osl.h"
#include "materials/osl/scriptFolder.h"
#include "materials/toEngine/colorNodes.h"
#include "materials/toEngine/hostMaterial.h"
#include "materials/toEngine/shaderBaking.h"
#include "materials/toEngine/shaderTranslation.h"

#include <algorithm>
#include <numbers>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

namespace {

// How the user wants a gradient or noise; from 128 on the edge of a baked image.
enum HostMode : Int32 { byPreference = 0, byScript = 2, byEngineNoise = 3 };

ApiNode* makeNode(const ShaderCall& call, NodeType type, Int32 slot = 0) {
    return call.isDisabled() ? nullptr : call.manager.getOrCreateNode(call.record, call.shader, slot, type);
}

Int32 getMode(const BaseShader* shader) {
    const Int32 mode = getPrmInt(shader, nodeEntry::bakeMode, byPreference);
    return mode == byPreference && pluginPrefs->oslHostShaders ? byScript : mode;
}

Float getSeconds(const MatManager& manager) {
    const BaseTime& time = manager.time;
    return time.GetDenominator() != 0 ? time.GetNumerator() / time.GetDenominator() : 0;
}

const Gradient* getGradient(const BaseShader* shader, Int32 id) {
    return shader->GetDataInstance()->GetCustomData<Gradient>(id);
}

// ---- Inputs of scripts, by name

void setInput(ApiNode& node, const char* name, Int32 value) {
    if (node.getPinInt(name) != value) node.setPinValue(name, value);
}
void setInput(ApiNode& node, const char* name, Float value) {
    if (node.getPinFloat(name) != Float32(value)) node.setPinValue(name, Float32(value));
}
void setInput(ApiNode& node, const char* name, const Vector& value) {
    if (node.getPinFloat3(name) != toEngine(value)) node.setPinValue(name, toEngine(value));
}

// True: it is another script now.
Bool compile(ApiNode& node, const String& source) {
    if (!setAttribute(node, Attribute::sourceText, source, false)) return false;
    node.set(Attribute::compileResult, 0, true);
    node.evaluate();
    return true;
}

// Of one that may be read anew meanwhile.
String copyCode(const String& code) {
    const std::lock_guard lock(oslCodeMutex);
    return code;
}

// ---- Colours and mixes

ApiNode* translateColor(const ShaderCall& call) {
    constexpr Int32 kSlot = 1000;
    ApiNode* node = makeNode(call, NodeType::rgbSpectrum, kSlot);
    if (!node) return nullptr;
    const Vector color = getPrmVector(call.shader, colorShaderParam::color, {}) *
                         getPrmFloat(call.shader, colorShaderParam::brightness, 1);
    setAttribute(*node, Attribute::value, call.manager.toLinear(color));
    return node;
}

ApiNode* translateFresnel(const ShaderCall& call) {
    ApiNode* node = makeNode(call, NodeType::falloffMap);
    if (!node) return nullptr;
    setPin(*node, Pin::normal, 0.0);
    setPin(*node, Pin::falloffMaximum, 1.0);
    setPin(*node, Pin::skewFactor, getFresnelSkew(call.shader));
    return node;
}

ApiNode* invert(const ShaderCall& call, ApiNode* input, Int32 slot, const char* name) {
    ApiNode* node = call.manager.getOrCreateNode(call.record, call.shader, slot, NodeType::invertTexture);
    if (!node) return input;
    if (node->name() != name) node->setName(name);
    connectNode(*node, Pin::texture, input);
    return node;
}

ApiNode* translateFusion(const ShaderCall& call) {
    using namespace fusionShaderParam;
    enum Slot : Int32 { mixSlot, invertedMask, weakMask, invertedOutput };
    ApiNode* node = makeNode(call, NodeType::mixTexture, mixSlot);
    if (!node) return nullptr;
    const BaseShader* shader = call.shader;
    const Float strength = getPrmFloat(shader, amount, 1);
    if (getPrmBool(shader, useMask, false)) {
        ApiNode* mask = call.takeTexture(maskLink);
        if (getPrmBool(shader, invertMask, false)) mask = invert(call, mask, invertedMask, "invMask");
        if (strength != 1) {
            ApiNode* weaker =
                call.manager.getOrCreateNode(call.record, call.shader, weakMask, NodeType::colorCorrectionTexture);
            if (weaker) {
                setInnerValue(*weaker, Pin::brightness, NodeType::floatTexture, strength);
                connectNode(*weaker, Pin::texture, mask);
                mask = weaker;
            }
        }
        connectNode(*node, Pin::amount, mask);
    } else {
        setInnerValue(*node, Pin::amount, NodeType::floatTexture, strength);
    }
    call.manager.setPinLink(node, Pin::texture1, baseLink, call.shader, call.record);
    call.manager.setPinLink(node, Pin::texture2, blendLink, call.shader, call.record);
    return getPrmBool(shader, invertOutput, false) ? invert(call, node, invertedOutput, "invOut") : node;
}

constexpr Int32 kLinearRamp = 2;

Int32 toEngineInterpolation(Int32 host) {
    constexpr Int32 kNone = 5, kLinear = 3;
    return host == kNone ? 1 : host == kLinear ? kLinearRamp : 3;
}

// What the host draws, in plain knots: their brightness counts, and where the middle colour is not in the middle, it
// gets a knot of its own. Smooth ramps would halt there and do without.
Gradient flatten(const Gradient& ramp, Bool isLinear) {
    constexpr Float kMiddle = 0.5, kClosest = 0.001;
    const auto toLinear = [](const Vector& color) { return TransformColor(color, colorCode::srgbToLinear); };
    std::vector<GradientKnot> knots, plain;
    for (Int32 i = ramp.GetKnotCount(); i-- > 0;) knots.push_back(ramp.GetKnot(i));
    std::ranges::stable_sort(knots, {}, &GradientKnot::position);
    for (const GradientKnot& knot : knots) {
        const Vector color = knot.color * knot.brightness;
        if (const Float bias = plain.empty() ? kMiddle : plain.back().bias; bias != kMiddle && isLinear) {
            const GradientKnot before = plain.back();
            const Float way = (knot.position - before.position) * std::clamp(bias, kClosest, 1 - kClosest);
            const Vector middle = (toLinear(before.color) + toLinear(color)) * kMiddle;
            plain.push_back(
                {.color = TransformColor(middle, colorCode::linearToSrgb), .position = before.position + way});
        }
        plain.push_back({.color = color, .position = knot.position, .bias = knot.bias});
    }
    Gradient result;
    result.FlushKnots();
    while (!plain.empty()) { // of several at one place the last one comes first
        result.InsertKnot(plain.back());
        plain.pop_back();
    }
    return result;
}

// Without knots, from black to white.
void sendRamp(ApiNode& node, const Gradient* ramp) {
    if (!ramp) {
        setPin(node, Pin::rampInterpolation, kLinearRamp);
        return;
    }
    const Int32 interpolation = toEngineInterpolation(ramp->GetData(gradientEntry::interpolation).GetInt32());
    setPin(node, Pin::rampInterpolation, interpolation);
    const Gradient plain = flatten(*ramp, interpolation == kLinearRamp);
    setGradientKnots(node, &plain, NodeType::rgbSpectrum);
}

ApiNode* translateColorizer(const ShaderCall& call) {
    ApiNode* node = makeNode(call, NodeType::gradientTexture);
    if (!node) return nullptr;
    connectNode(*node, Pin::input, call.takeTexture(colorizerShaderParam::inputLink));
    sendRamp(*node, getGradient(call.shader, colorizerShaderParam::gradient));
    return node;
}

ApiNode* translateFilter(const ShaderCall& call) {
    ApiNode* node = makeNode(call, NodeType::colorCorrectionTexture);
    if (!node) return nullptr;
    const HostFilter filter(*call.shader);
    connectNode(*node, Pin::texture, call.takeTexture(filterShaderParam::inputLink));
    setInnerValue(*node, Pin::brightness, NodeType::floatTexture, filter.brightness);
    setPin(*node, Pin::hue, filter.hue);
    setPin(*node, Pin::saturation, filter.saturation);
    setPin(*node, Pin::contrast, filter.contrast);
    setPin(*node, Pin::gamma, filter.gamma);
    return node;
}

ApiNode* translateColorTimesTexture(const ShaderCall& call) {
    using namespace colorTimesTextureShaderParam;
    ApiNode* node = makeNode(call, NodeType::multiplyTexture);
    if (!node) return nullptr;
    setInnerValue(*node, Pin::texture1, NodeType::rgbSpectrum, getPrmVector(call.shader, color, Vector(1)));
    call.manager.setPinLink(node, Pin::texture2, colorTimesTextureShaderParam::link, call.shader, call.record);
    return node;
}

// ---- Clones

// White until the check pass fills in the colours of the clones.
ApiNode* makeCloneColors(const ShaderCall& call, Int32 slot = 0) {
    if (ApiNode* const present = call.isDisabled() ? nullptr : call.findCloneColors(slot)) return present;
    ApiNode* const node = makeNode(call, NodeType::instanceColor, slot);
    if (!node) return nullptr;
    if (node->getInt2(Attribute::pixelSize).x == 0) MoGraphCache::resetCloneColors(*node);
    call.manager.cloneTexturesPending = true;
    return node;
}

ApiNode* translateCloneColor(const ShaderCall& call) {
    return makeCloneColors(call);
}

// One of several shaders for each clone.
ApiNode* translateCloneShaders(const ShaderCall& call) {
    using namespace moGraphMultiShaderParam;
    constexpr Int32 kMost = 100, kChoice = 1; // the second node of the shader
    ApiNode* node = makeNode(call, NodeType::gradientTexture);
    if (!node) return nullptr;
    const Int32 number = std::clamp(getPrmInt(call.shader, count, 0), 0, kMost);
    connectNode(*node, Pin::input, makeCloneColors(call, kChoice));
    if (setAttribute(*node, Attribute::knotCount, number)) node->evaluate();
    ApiNode *first = nullptr, *last = nullptr;
    for (Int32 i = 0, place = node->staticPinCount(); i < number; ++i, place += 2) {
        setInnerValue(*node, place, NodeType::floatValue, Float(i) / number);
        last = call.takeTexture(firstLink + i);
        if (i == 0) first = last;
        connectNode(*node, place + 1, last);
    }
    connectNode(*node, Pin::minimum, first);
    connectNode(*node, Pin::maximum, last);
    setPin(*node, Pin::rampInterpolation, 0);
    return node;
}

// ---- Gradients

void sendGradientInputs(const ShaderCall& call, ApiNode& script) {
    using namespace gradientShaderParam;
    const auto readInt = [&](Int32 id, Int32 missing = 0) { return getPrmInt(call.shader, id, missing); };
    const auto readFloat = [&](Int32 id, Float missing = 0) { return getPrmFloat(call.shader, id, missing); };
    const auto readPlace = [&](Int32 id) {
        return toEngineAxes(getPrmVector(call.shader, id, {})) * call.manager.unitScale;
    };
    setInput(script, "type", readInt(type, firstType) - firstType);
    setInput(script, "space", readInt(space, firstSpace) - firstSpace);
    setInput(script, "seed", readInt(seed));
    setInput(script, "cycle", readInt(cycle));
    setInput(script, "absolute", Int32(!getPrmBool(call.shader, absolute, false)));
    setInput(script, "angle", readFloat(angle) * 180 / std::numbers::pi);
    setInput(script, "turbulence", readFloat(turbulence));
    setInput(script, "radius", readFloat(radius, 1) * call.manager.unitScale);
    setInput(script, "t", getSeconds(call.manager) * readFloat(frequency) / 3);
    setInput(script, "octaves", readFloat(octaves));
    setInput(script, "scale", readFloat(scale, 1));
    setInput(script, "start", readPlace(start));
    setInput(script, "end", readPlace(end));
}

ApiNode* translateGradient(const ShaderCall& call) {
    using namespace gradientShaderParam;
    if (getPrmFloat(call.shader, frequency, 0) != 0) call.record.flags |= MatRecord::animatedImage;
    if (getMode(call.shader) != byScript) return bakeUnknownShader(call);
    ApiNode* node = makeNode(call, NodeType::gradientTexture);
    ApiNode* script = node ? getInnerNode(*node, Pin::input, NodeType::oslTexture) : nullptr;
    if (!script) return node;
    compile(*script, copyCode(oslScripts->gradientCode));
    sendGradientInputs(call, *script);
    sendRamp(*node, getGradient(call.shader, gradient));
    return node;
}

// ---- Noises

struct Noise {
    Int32 type, space; // from 0
    Vector scale;
    Float speed, movementSpeed;
    Vector movement;
};

Noise readNoise(const BaseShader* shader) {
    using namespace noiseShaderParam;
    return {getPrmInt(shader, type, firstType) - firstType,
            getPrmInt(shader, space, firstSpace) - firstSpace,
            getPrmVector(shader, scale, Vector(1)) * getPrmFloat(shader, globalScale, 1),
            getPrmFloat(shader, speed, 0),
            getPrmFloat(shader, movementSpeed, 0),
            getPrmVector(shader, movement, {})};
}

Vector divide(const Vector& value, const Vector& by) {
    const auto part = [](Float a, Float b) { return b != 0 ? a / b : 0; };
    return {part(value.x, by.x), part(value.y, by.y), -part(value.z, by.z)};
}

ApiNode* translateNoiseByScript(const ShaderCall& call, const Noise& noise) {
    using namespace noiseShaderParam;
    constexpr Float kRepeats[] = {12.8, 10, 10, 10, 10, 0.2}, kOtherRepeat = 10, kUsualScale = 0.01;
    ApiNode* node = makeNode(call, NodeType::oslTexture);
    if (!node) return nullptr;
    compile(*node, copyCode(oslScripts->noiseCode));
    const auto read = [&](Int32 id, Float missing = 0) { return getPrmFloat(call.shader, id, missing); };
    const auto readColor = [&](Int32 id) {
        return call.manager.toLinear(getPrmVector(call.shader, id, id == color2 ? Vector(1) : Vector()));
    };
    const Bool isKnown = noise.space >= 0 && noise.space < std::ssize(kRepeats);
    const Float seconds = getSeconds(call.manager);
    setInput(*node, "octaves", read(octaves));
    setInput(*node, "type", noise.type);
    setInput(*node, "seed", getPrmInt(call.shader, seed, 0));
    setInput(*node, "absolute", Int32(getPrmBool(call.shader, absolute, false)));
    setInput(*node, "space", noise.space);
    if (!node->getPinBool("is4d")) node->setPinValue("is4d", true);
    setInput(*node, "repeat", divide(Vector(isKnown ? kRepeats[noise.space] : kOtherRepeat), noise.scale));
    setInput(*node, "noiseOffset", divide(noise.movement * (seconds * noise.movementSpeed * 1000), noise.scale));
    setInput(*node, "color1", readColor(color1));
    setInput(*node, "color2", readColor(color2));
    setInput(*node, "loClip", read(lowClip));
    setInput(*node, "hiClip", read(highClip, 1));
    setInput(*node, "brigh", read(brightness));
    setInput(*node, "contrast", read(contrast));
    setInput(*node, "cycles", 2 * read(cycles));
    setInput(*node, "sceneScale", call.manager.unitScale / kUsualScale);
    setInput(*node, "t", seconds * noise.speed / 3);
    return node;
}

constexpr Int32 kEngineNoises[] = {0,  1,  2,  3,  4,  5, 6,  7,  8,  9,  10, 11, 12, 13, 14, 15, 16, -1, 17, 18,
                                   19, 20, 21, 22, 23, 0, 24, 25, 26, 27, 28, 29, 30, 0,  0,  0,  0,  0,  0,  0};

// Spaces on the screen have no projection of the engine's.
constexpr Int32 kPixels = 5;
String getScreenScript(Int32 space) {
    const String head = "shader osl(output point uvw=0){float pa;int xy[2],res[2];"
                        "getattribute(\"camera:resolution\",res);getattribute(\"camera:pixelaspect\",pa);"
                        "getattribute(\"pixel:pos\",xy);";
    return head + (space == kPixels ? "uvw=point((float)xy[0],-(float)xy[1],0);}"
                                    : "uvw=point((float)xy[0]/res[0],-(float)xy[1]/res[1],0);}");
}

ApiNode* translateNoiseByEngine(const ShaderCall& call, const Noise& noise) {
    using namespace noiseShaderParam;
    struct Factors {
        Float along, up;
    };
    constexpr Factors kFactors[] = {{0.078125, -0.078125}, {0.1, -0.1},   {0.1, -0.1},
                                    {0.1, -0.1},           {0.05, -0.05}, {10, -10}};
    constexpr Factors kOther = {0.1, -0.1};
    ApiNode* node = makeNode(call, NodeType::hostNoiseTexture);
    if (!node) return nullptr;
    const Bool isKnown = noise.space >= 0 && noise.space < std::ssize(kFactors);
    const Factors& factors = isKnown ? kFactors[noise.space] : kOther;
    if (BaseShader* shader = getShader(call.shader, transform)) {
        connectNode(*node, Pin::transform, call.passOn(shader, Pin::none));
    } else if (ApiNode* inner = getInnerNode(*node, Pin::transform, NodeType::transformValue)) {
        setAttribute(*inner, Attribute::translation, Vector(0, 1, 0));
        setAttribute(*inner, Attribute::scale,
                     Vector(noise.scale.x * factors.along, noise.scale.y * factors.up, noise.scale.z * factors.along));
    }
    const Bool onScreen = noise.space >= firstScreenSpace - firstSpace && noise.space <= lastScreenSpace - firstSpace;
    if (BaseShader* shader = getShader(call.shader, projection)) {
        connectNode(*node, Pin::projection, call.passOn(shader, Pin::none));
    } else if (ApiNode* inner = getInnerNode(*node, Pin::projection,
                                             onScreen ? NodeType::oslProjection : NodeType::meshUvProjection);
               inner && onScreen) {
        if (compile(*inner, getScreenScript(noise.space)) && noise.space == kPixels) logPrint("space==5");
    }
    const Bool hasType = noise.type >= 0 && noise.type < std::ssize(kEngineNoises);
    setPin(*node, Pin::noiseType, hasType ? kEngineNoises[noise.type] : 0);
    setPin(*node, Pin::animated, true);
    return node;
}

ApiNode* translateNoise(const ShaderCall& call) {
    const Noise noise = readNoise(call.shader);
    if (noise.speed != 0 || (noise.movementSpeed != 0 && noise.movement != Vector()))
        call.record.flags |= MatRecord::animatedImage;
    switch (getMode(call.shader)) {
    case byScript:
        return translateNoiseByScript(call, noise);
    case byEngineNoise:
        return translateNoiseByEngine(call, noise);
    default:
        return bakeUnknownShader(call);
    }
}

// ---- Vertex maps

Bool isVertexTag(const BaseTag* tag) {
    return tag && (tag->GetType() == tagType::vertexMap || tag->GetType() == tagType::vertexColor);
}

// Some tags only stand for one that holds values: of the object's cache, or of the same name.
const BaseTag* findVertexTag(const BaseTag* linked) {
    if (!linked || isVertexTag(linked)) return linked;
    BaseObject* object = linked->GetObject();
    if (!object) return nullptr;
    if (linked->GetType() == tagType::type1036433) {
        const BaseObject* cache = object->GetCache();
        const BaseTag* made = cache ? cache->GetFirstTag() : nullptr;
        for (const BaseTag* tag = object->GetFirstTag(); made && tag != linked; tag = tag->GetNext())
            made = made->GetNext();
        return isVertexTag(made) ? made : nullptr;
    }
    if (linked->GetType() != tagType::type1036475 || object->GetType() != objectType::type1032271) return nullptr;
    const BaseTag *found = nullptr, *last = nullptr; // of several with one name only the last has values
    for (const BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext()) {
        if (tag->GetName() != linked->GetName()) continue;
        if (isVertexTag(tag)) found = tag;
        if (tag->GetType() == tagType::type1036475) last = tag;
    }
    return linked == last ? found : nullptr;
}

ApiNode* translateVertexMap(const ShaderCall& call) {
    const auto* tag = findVertexTag(
        static_cast<const BaseTag*>(getPrmLinkOfType(call.shader, vertexMapShaderParam::tagLink, baseType::tag)));
    if (!tag) return nullptr;
    ApiNode* node =
        makeNode(call, tag->GetType() == tagType::vertexColor ? NodeType::colorAttribute : NodeType::floatAttribute);
    if (!node) return nullptr;
    String name = tag->GetName();
    Int32 earlier = 0;
    const BaseObject* object = tag->GetObject();
    for (const BaseTag* other = object ? object->GetFirstTag() : nullptr; other && other != tag;
         other = other->GetNext())
        earlier += isVertexTag(other) && other->GetName() == name;
    if (earlier) name += "_" + numberText(earlier);
    setPin(*node, Pin::attributeName, name);
    return node;
}

constexpr ShaderCase kCases[] = {
    {shaderType::colorShader, translateColor},
    {shaderType::fresnelShader, translateFresnel},
    {shaderType::fusionShader, translateFusion},
    {shaderType::colorizerShader, translateColorizer},
    {shaderType::filterShader, translateFilter},
    {shaderType::colorTimesTextureShader, translateColorTimesTexture},
    {shaderType::moGraphColorShader, translateCloneColor},
    {shaderType::moGraphMultiShader, translateCloneShaders},
    {shaderType::gradientShader, translateGradient},
    {shaderType::noiseShader, translateNoise},
    {shaderType::vertexMapShader, translateVertexMap},
};

} // namespace

HostFilter::HostFilter(const BaseShader& shader) {
    namespace param = filterShaderParam;
    const auto read = [&](Int32 id, Float missing = 0) { return getPrmFloat(&shader, id, missing); };
    brightness = 1 + 2 * read(param::brightness) + read(param::lightness);
    const Float turn = read(param::hue) / std::numbers::pi;
    hue = turn > 1 ? turn - 2 : turn;
    saturation = read(param::saturation) + 1;
    contrast = read(param::contrast, 0.01);
    gamma = read(param::gamma, 1);
}

Float getFresnelSkew(const BaseShader* shader) {
    using namespace fresnelShaderParam;
    return getPrmBool(shader, useIndex, false) ? getPrmFloat(shader, fresnelShaderParam::index, 1) : 1.5;
}

constinit const std::span<const ShaderCase> hostCases = kCases;
