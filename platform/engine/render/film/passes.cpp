#include "render/film/passes.h"
#include "render/nameHash.h"

#include "render/colorMath.h"
#include "render/film/outputs.h"

#include <cstring>
#include <optional>
#include <stdexcept>

namespace Lumora::Render {

namespace {

enum class Bounces { any, direct, indirect };

// Which light a pass collects; 0 and -1 stand for all.
struct LightRow {
    int pass;
    std::uint8_t source;
    std::optional<Lobe> lobe;
    Bounces bounces;
    int group = -1;
    Route::Within within = Route::nothing;
};

constexpr std::uint8_t kAnySource = 0;
// clang-format off
constexpr LightRow kLight[] = {
    {renderPass::emitters,           Route::emitter,      Lobe::none,         Bounces::any},
    {renderPass::environment,        Route::surroundings, Lobe::none,         Bounces::any},
    {renderPass::diffuse,            kAnySource,          Lobe::diffuse,      Bounces::any},
    {renderPass::diffuseDirect,      kAnySource,          Lobe::diffuse,      Bounces::direct},
    {renderPass::diffuseIndirect,    kAnySource,          Lobe::diffuse,      Bounces::indirect},
    {renderPass::reflection,         kAnySource,          Lobe::reflection,   Bounces::any},
    {renderPass::reflectionDirect,   kAnySource,          Lobe::reflection,   Bounces::direct},
    {renderPass::reflectionIndirect, kAnySource,          Lobe::reflection,   Bounces::indirect},
    {renderPass::refraction,         kAnySource,          Lobe::refraction,   Bounces::any},
    {renderPass::transmission,       kAnySource,          Lobe::transmission, Bounces::any},
    {renderPass::volume,             kAnySource,          std::nullopt,       Bounces::any, -1, Route::volume},
    {renderPass::subsurfaceScattering, kAnySource,        std::nullopt,       Bounces::any, -1, Route::body},
    {renderPass::volumeEmission,     Route::glow,         Lobe::none,         Bounces::any},
    {renderPass::sunLight,             kAnySource,        std::nullopt,       Bounces::any, kSunGroup},
    {renderPass::sunLightDirect,       kAnySource,        std::nullopt,       Bounces::direct, kSunGroup},
    {renderPass::sunLightIndirect,     kAnySource,        std::nullopt,       Bounces::indirect, kSunGroup},
    {renderPass::ambientLight,         kAnySource,        std::nullopt,       Bounces::any, kAmbientGroup},
    {renderPass::ambientLightDirect,   kAnySource,        std::nullopt,       Bounces::direct, kAmbientGroup},
    {renderPass::ambientLightIndirect, kAnySource,        std::nullopt,       Bounces::indirect, kAmbientGroup},
};

struct Switch {
    Pin pin;
    int pass;
    int count = 1; // pins and passes that follow in step
};
constexpr Switch kSwitches[] = {
    {Pin::passEmitters, renderPass::emitters}, {Pin::passEnvironment, renderPass::environment},
    {Pin::passDiffuse, renderPass::diffuse}, {Pin::passDiffuseDirect, renderPass::diffuseDirect},
    {Pin::passDiffuseIndirect, renderPass::diffuseIndirect}, {Pin::passDiffuseFilterBeauty, renderPass::diffuseFilter},
    {Pin::passReflection, renderPass::reflection}, {Pin::passReflectionDirect, renderPass::reflectionDirect},
    {Pin::passReflectionIndirect, renderPass::reflectionIndirect}, {Pin::passReflectionFilterBeauty, renderPass::reflectionFilter},
    {Pin::passRefraction, renderPass::refraction}, {Pin::passRefractionFilterBeauty, renderPass::refractionFilter},
    {Pin::passTransmission, renderPass::transmission}, {Pin::passTransmissionFilterBeauty, renderPass::transmissionFilter},
    {Pin::passSubsurfaceScattering, renderPass::subsurfaceScattering}, {Pin::passPostProcessing, renderPass::postProcessing},
    {Pin::passLayerShadows, renderPass::layerShadows}, {Pin::passBlackLayerShadows, renderPass::layerBlackShadows},
    {Pin::passLayerReflections, renderPass::layerReflections}, {Pin::passAmbientLight, renderPass::ambientLight},
    {Pin::passAmbientLightDirect, renderPass::ambientLightDirect, 4}, {Pin::passSunLight, renderPass::sunLight},
    {Pin::passLightPass1, renderPass::lightPass1, 8}, {Pin::passLightPass1Direct, renderPass::lightPass1Direct, 8},
    {Pin::passLightPass1Indirect, renderPass::lightPass1Indirect, 8}, {Pin::passNoise, renderPass::noise},
    {Pin::passShadow, renderPass::shadow}, {Pin::passIrradiance, renderPass::irradiance},
    {Pin::passLightDirection, renderPass::lightDirection}, {Pin::passVolume, renderPass::volume},
    {Pin::passVolumeMask, renderPass::volumeMask}, {Pin::passVolumeEmission, renderPass::volumeEmission},
    {Pin::passVolumeZDepthFront, renderPass::volumeZDepthFront, 2}, {Pin::denoise, renderPass::denoisedBeauty},
    {Pin::passDenoisedDiffuseDirect, renderPass::denoisedDiffuseDirect, 4}, {Pin::passDenoisedRemainder, renderPass::denoisedRemainder},
    {Pin::passDenoisedVolume, renderPass::denoisedVolume, 2}, {Pin::passDenoisedEmission, renderPass::denoisedEmission},
    {Pin::passNormalGeometric, renderPass::normalGeometric}, {Pin::passNormalShading, renderPass::normalShading},
    {Pin::passNormalSmooth, renderPass::normalSmooth}, {Pin::passNormalTangent, renderPass::normalTangent},
    {Pin::passPosition, renderPass::position}, {Pin::passZDepth, renderPass::zDepth},
    {Pin::passMaterialId, renderPass::materialId}, {Pin::passUvCoordinates, renderPass::uvCoordinates},
    {Pin::passTextureTangent, renderPass::textureTangent}, {Pin::passWireframe, renderPass::wireframe},
    {Pin::passObjectId, renderPass::objectId}, {Pin::passAmbientOcclusion, renderPass::ambientOcclusion},
    {Pin::passMotionVector, renderPass::motionVector}, {Pin::passRenderLayerId, renderPass::renderLayerId},
    {Pin::passRenderLayerMask, renderPass::renderLayerMask}, {Pin::passLightPassId, renderPass::lightPassId},
    {Pin::passOpacity, renderPass::opacity}, {Pin::passBakingGroupId, renderPass::bakingGroupId},
    {Pin::passRoughness, renderPass::roughness}, {Pin::passIndexOfRefraction, renderPass::indexOfRefraction},
    {Pin::passDiffuseFilterInfo, renderPass::diffuseFilterInfo, 4}, {Pin::passObjectLayerColor, renderPass::objectLayerColor},
    {Pin::passCryptoInstance, renderPass::cryptoInstance}, {Pin::passCryptoMaterialNodeName, renderPass::cryptoMaterialNodeName},
    {Pin::passCryptoMaterialPinName, renderPass::cryptoMaterialPinName}, {Pin::passCryptoObjectNodeName, renderPass::cryptoObjectNodeName},
    {Pin::passCryptoObjectPinName, renderPass::cryptoObjectPinName}, {Pin::passCryptoMaterialNode, renderPass::cryptoMaterialNode},
    {Pin::passCryptoObjectNode, renderPass::cryptoObjectNode},
};

struct Denoised {
    int pass, source;
};
constexpr Denoised kDenoised[] = {
    {renderPass::denoisedBeauty, renderPass::beauty}, {renderPass::denoisedDiffuseDirect, renderPass::diffuseDirect},
    {renderPass::denoisedDiffuseIndirect, renderPass::diffuseIndirect}, {renderPass::denoisedReflectionDirect, renderPass::reflectionDirect},
    {renderPass::denoisedReflectionIndirect, renderPass::reflectionIndirect}, {renderPass::denoisedRemainder, kRemainder},
    {renderPass::denoisedVolume, renderPass::volume}, {renderPass::denoisedVolumeEmission, renderPass::volumeEmission},
    {renderPass::denoisedEmission, renderPass::emitters},
};
// clang-format on

// The info channel kernel's types, in their order.
constexpr int kInfoChannels[] = {renderPass::normalGeometric,
                                 renderPass::normalShading,
                                 renderPass::position,
                                 renderPass::zDepth,
                                 renderPass::materialId,
                                 renderPass::uvCoordinates,
                                 renderPass::textureTangent,
                                 renderPass::wireframe,
                                 renderPass::normalSmooth,
                                 renderPass::objectId,
                                 renderPass::ambientOcclusion,
                                 renderPass::motionVector,
                                 renderPass::renderLayerId,
                                 renderPass::renderLayerMask,
                                 renderPass::lightPassId,
                                 renderPass::normalTangent,
                                 renderPass::opacity,
                                 renderPass::bakingGroupId,
                                 renderPass::roughness,
                                 renderPass::indexOfRefraction,
                                 renderPass::diffuseFilterInfo,
                                 renderPass::reflectionFilterInfo,
                                 renderPass::refractionFilterInfo,
                                 renderPass::transmissionFilterInfo,
                                 renderPass::objectLayerColor};

constexpr bool within(int pass, int first, int count) {
    return pass >= first && pass < first + count;
}

Pass::Kind kindOf(int pass) {
    if (pass == renderPass::beauty) return Pass::Kind::beauty;
    if (pass == kRemainder) return Pass::Kind::light;
    if (pass == renderPass::noise) return Pass::Kind::noise;
    if (pass == renderPass::postProcessing) return Pass::Kind::effects;
    if (pass >= renderPass::aovOutput0) return Pass::Kind::output;
    if (pass > renderPass::endOfInfo) return Pass::Kind::matte;
    if (pass >= renderPass::firstInfo) return Pass::Kind::info;
    for (const Denoised& d : kDenoised)
        if (d.pass == pass) return Pass::Kind::denoised;
    if (within(pass, renderPass::lightPass1, 8) || within(pass, renderPass::lightPass1Direct, 16))
        return Pass::Kind::light;
    for (const LightRow& row : kLight)
        if (row.pass == pass) return Pass::Kind::light;
    return Pass::Kind::fact;
}

bool matches(const LightRow& row, const Route& route) {
    return (row.source == kAnySource || (row.source & route.source)) &&
           (!row.lobe || (*row.lobe == route.lobe && !route.within)) && (row.group < 0 || row.group == route.group) &&
           (!row.within || row.within == route.within) &&
           (row.bounces == Bounces::any || (row.bounces == Bounces::direct) == (route.bounces <= 1));
}

Vec3 halved(Vec3 direction) {
    return direction * 0.5F + Vec3{0.5F};
}

// Share of short random rays that find nothing.
float openness(const FirstHit& hit, const Pass& pass, Sampler& sampler) {
    const Interaction& i = *hit.surface;
    const Vec3 normal = i.facing();
    const Vec3 way = Frame(pass.options.bump ? i.shading() : normal).toWorld(sampleCosine(sampler.next2()));
    if (dot(way, normal) <= 0) return 0;
    const Vec3 from = i.point.position;
    const Ray ray{from + normal * (1e-4F * (1 + length(from) * 0.01F)), way, 0, pass.scale, 0};
    if (pass.options.alphaShadows) return luminance(hit.world.transmittance(ray, sampler));
    RTCRayHit found;
    return hit.world.intersect(ray, kToOthers, found) ? 0 : 1;
}

// Something of another render layer stands in front.
bool isCovered(const FirstHit& hit) {
    const float distance = length(hit.surface->point.position - hit.ray.origin) * (1 - 1e-4F);
    RTCRayHit found;
    return hit.world.intersect({hit.ray.origin, hit.ray.direction, 0, distance, hit.ray.time}, kOtherLayer, found);
}

Vec3 surfaceColor(const FirstHit& hit) {
    if (!hit.surface) return Vec3{1};
    const Interaction& i = *hit.surface;
    if (i.material->emission) {
        const int light = hit.world.instances[i.instance].light;
        return i.material->emission->radiance(i.point, light >= 0 ? hit.world.lights[light].area : 0);
    }
    Vec3 sum;
    for (const Lobe lobe : {Lobe::diffuse, Lobe::reflection, Lobe::refraction, Lobe::transmission})
        sum += hit.bsdf->albedo(lobe);
    return sum;
}

// What material, textures and object put into a pass of the artist's own. Who is masked by several of them is there
// once.
Vec3 customColor(int number, const Interaction& i) {
    Vec3 most;
    const auto put = [&](Vec3 color) {
        for (int c = 0; c < 3; ++c) most[c] = std::max(most[c], color[c]);
    };
    if (i.look->layer.customAov == number) put(i.look->layer.customAovColor);
    for (const Material::Capture& capture : i.material->captures)
        if (capture.customAov == number) put(capture.color(i.point));
    return most;
}

// White lines, but for what has no polygons; the surface between them is lit from the eye.
Vec3 wire(const Interaction& i, const FactOptions& options) {
    const float a = i.point.barycentric.x, b = i.point.barycentric.y,
                edge = a + b > 0 ? std::min({a, b, 1 - a - b}) : 1;
    const Vec3 tint = options.backfaces && i.point.backSide ? Vec3{1, 0, 0} : Vec3{1};
    const float between = options.shaded ? 0.5F * std::abs(dot(options.bump ? i.shading() : i.facing(), i.toEye())) : 0;
    return tint * lerp(1, between, smoothStep(0.01F, 0.03F, edge));
}

} // namespace

bool takes(int pass, const Route& route) {
    constexpr int kFirstLight = kAmbientGroup + 1;
    const auto light = [&](int first, Bounces bounces) {
        return matches({0, kAnySource, std::nullopt, bounces, kFirstLight + pass - first}, route);
    };
    if (pass == kRemainder)
        return std::ranges::none_of(kDenoised, [&](const Denoised& d) {
            return d.source != kRemainder && d.source != renderPass::beauty && takes(d.source, route);
        });
    if (within(pass, renderPass::lightPass1, 8)) return light(renderPass::lightPass1, Bounces::any);
    if (within(pass, renderPass::lightPass1Direct, 8)) return light(renderPass::lightPass1Direct, Bounces::direct);
    if (within(pass, renderPass::lightPass1Indirect, 8))
        return light(renderPass::lightPass1Indirect, Bounces::indirect);
    for (const LightRow& row : kLight)
        if (row.pass == pass) return matches(row, route);
    return false;
}

bool isCustom(int pass) {
    return within(pass, renderPass::customAov1, 20);
}

bool isData(int pass) {
    return within(pass, renderPass::firstInfo, renderPass::aovOutput0 - renderPass::firstInfo) ||
           within(pass, renderPass::volumeZDepthFront, 2) || pass == renderPass::lightDirection || isCustom(pass);
}

bool Pass::isLight() const {
    if (kind == Kind::fact) return id == renderPass::irradiance || id == renderPass::layerReflections;
    return kind != Kind::info && kind != Kind::matte && kind != Kind::noise;
}

// Where a pass finds its greatest value.
static std::optional<Pin> maximumOf(int pass) {
    switch (pass) {
    case renderPass::zDepth:
    case renderPass::volumeZDepthFront:
    case renderPass::volumeZDepthBack:
        return Pin::zDepthMax;
    case renderPass::motionVector:
        return Pin::maxSpeed;
    case renderPass::uvCoordinates:
        return Pin::uvMax;
    case renderPass::ambientOcclusion:
        return Pin::aoDistance;
    default:
        return {};
    }
}

float Pass::shownRange() const {
    if (id == renderPass::motionVector) return 2 * scale;
    return maximumOf(id) && id != renderPass::ambientOcclusion ? scale : 1;
}
float Pass::shownZero() const {
    return id == renderPass::motionVector ? 0.5F : 0;
}

// Of an AOV or the kernel; pins that it lacks count as they usually do.
static void readOptions(SharedNode n, Pass& pass) {
    if (const auto most = maximumOf(pass.id)) pass.scale = std::max(1e-6F, number(n, *most));
    const bool bump = n.has(Pin::bump) && flag(n, Pin::bump);
    pass.options = {bump,
                    flag(n, Pin::aoAlphaShadows),
                    flag(n, Pin::highlightBackfaces),
                    flag(n, Pin::enableShading),
                    n.type == NodeType::globalTextureAov && flag(n, Pin::includeEnvironment),
                    integer(n, Pin::uvSet),
                    n.type == NodeType::customAov ? integer(n, Pin::visibleAfter) : 0};
}

Pass deepPass(const NodeState& kernel) {
    Pass pass;
    pass.id = kDeepPass;
    pass.kind = Pass::Kind::deep;
    pass.hidden = true;
    pass.tolerance = number(kernel, Pin::depthTolerance);
    pass.mostThings = std::size_t(std::max(1, integer(kernel, Pin::maxDepthSamples)));
    return pass;
}

Pass infoChannel(const NodeState& kernel) {
    Pass pass;
    pass.id = kInfoChannels[std::clamp(integer(kernel, Pin::infoChannelType), 0, int(std::size(kInfoChannels)) - 1)];
    readOptions(kernel, pass);
    pass.options.shaded = pass.id == renderPass::wireframe;
    return pass;
}

Vec3 fact(const Pass& pass, const FirstHit& hit, Sampler& sampler) {
    if (pass.id == kSurfaceColor) return surfaceColor(hit);
    if (!hit.surface) return pass.options.environment ? pass.texture(infinitePoint(hit.ray.direction)) : Vec3{};
    const Interaction& i = *hit.surface;
    const Point& p = i.point;
    const ObjectLayer& layer = i.look->layer;
    switch (pass.id) {
    case renderPass::normalGeometric:
        return halved(i.facing());
    case renderPass::normalSmooth:
        return halved(p.smoothNormal);
    case kSurfaceNormal:
    case renderPass::normalShading:
        return halved(p.normal);
    case renderPass::normalTangent:
        return halved(Frame(p.smoothNormal, p.tangentU).toLocal(p.normal));
    case renderPass::textureTangent:
        return halved(normalize(p.tangentU));
    case renderPass::position:
        return p.position;
    case renderPass::zDepth:
        return Vec3{hit.depth};
    case renderPass::uvCoordinates: {
        const Vec3 uv = pass.options.uvSet > 1 ? p.cloneUv : p.uvw;
        return {uv.x - std::floor(uv.x), uv.y - std::floor(uv.y), 0};
    }
    case renderPass::wireframe:
        return wire(i, pass.options);
    case renderPass::materialId:
        return randomColor(i.material->id); // the same on each object, and in each frame
    case renderPass::objectId:
        return randomColor(i.look->objectId ^ layer.id);
    case renderPass::renderLayerId:
        return randomColor(std::uint32_t(layer.renderLayer));
    case renderPass::renderLayerMask:
        return Vec3{isCovered(hit) ? 0.F : 1.F};
    case renderPass::bakingGroupId:
        return randomColor(std::uint32_t(layer.bakingGroup));
    case renderPass::objectLayerColor:
        return layer.color;
    case renderPass::lightPassId:
        return i.material->emission ? randomColor(std::uint32_t(i.material->emission->lightPass)) : Vec3{};
    case renderPass::ambientOcclusion:
        return Vec3{openness(hit, pass, sampler)};
    case renderPass::opacity:
        return Vec3{hit.opacity};
    case renderPass::roughness:
        return Vec3{saturate(i.material->finish.roughness(p).x)};
    case renderPass::indexOfRefraction:
        return i.material->ior(p).x < kMirrorIndex ? Vec3{i.material->ior(p).x} : Vec3{1};
    case renderPass::diffuseFilter:
    case renderPass::diffuseFilterInfo:
        return hit.bsdf->albedo(Lobe::diffuse);
    case renderPass::reflectionFilter:
    case renderPass::reflectionFilterInfo:
        return hit.bsdf->albedo(Lobe::reflection);
    case renderPass::refractionFilter:
    case renderPass::refractionFilterInfo:
        return hit.bsdf->albedo(Lobe::refraction);
    case renderPass::transmissionFilter:
    case renderPass::transmissionFilterInfo:
        return hit.bsdf->albedo(Lobe::transmission);
    case renderPass::motionVector: {
        const Affine &open = hit.world.toWorld(hit.world.instances[i.instance], 0),
                     close = hit.world.toWorld(hit.world.instances[i.instance], 1);
        Vec2 a, b;
        if (!hit.camera.project(open.point(p.object), 0, a) || !hit.camera.project(close.point(p.object), 1, b))
            return {};
        return {b.x - a.x, b.y - a.y, 0};
    }
    default:
        break;
    }
    if (isCustom(pass.id)) return customColor(pass.id - renderPass::customAov1, i);
    if (within(pass.id, renderPass::globalTexture1, 20)) return pass.texture(p);
    if (pass.isInfo()) throw std::logic_error("nobody fills pass " + std::to_string(pass.id));
    return {}; // the integrator adds to it
}

std::uint32_t matteId(int pass, const FirstHit& hit) {
    if (!hit.surface) return 0;
    const Interaction& i = *hit.surface;
    switch (pass) {
    case renderPass::cryptoMaterialNodeName:
        return i.material->id;
    case renderPass::cryptoMaterialNode:
        return hit.world.numberOf(i.material->node, i.material->id);
    case renderPass::cryptoMaterialPinName:
        return std::size_t(i.slot) < i.look->slotNames.size() ? hashName(i.look->slotNames[i.slot]) : i.material->id;
    case renderPass::cryptoObjectNodeName:
        return i.look->namedNode().second;
    case renderPass::cryptoObjectNode: {
        const auto [node, name] = i.look->namedNode();
        return hit.world.numberOf(node, name);
    }
    case renderPass::cryptoInstance:
        return mixBits(i.look->objectId, hit.world.instances[i.instance].number);
    case renderPass::cryptoRenderLayer:
        return hashName(std::to_string(i.look->layer.renderLayer));
    case renderPass::cryptoUserInstanceId:
        return hashName(std::to_string(i.point.instanceId));
    default:
        return i.look->objectId;
    }
}

constexpr float kBeyondAll = 1e6F;
// Never before what the pass shows.
static float depthOfSky(const NodeState& aov) {
    const float depth = number(aov, Pin::environmentDepth);
    return depth > number(aov, Pin::zDepthMax) ? depth : kBeyondAll;
}

static Texture globalTexture(TextureCompiler& textures, const NodeState& aov) {
    const Texture color = textures.on(aov, Pin::texture), alpha = textures.on(aov, Pin::alphaChannel);
    if (!aov.input(Pin::alphaChannel) || alpha.always(0)) return color;
    return Texture::Function([=](const Point& p) { return color(p) * luminance(alpha(p)); });
}

std::vector<Pass> requestedPasses(const NodeRef& target, TextureCompiler& textures) {
    std::vector<Pass> passes;
    const auto request = [&](int id, bool hidden) -> Pass& {
        for (Pass& known : passes)
            if (known.id == id) {
                known.hidden = known.hidden && hidden;
                return known;
            }
        Pass pass;
        pass.id = id;
        pass.kind = kindOf(id);
        pass.hidden = hidden;
        if (const auto most = maximumOf(id)) pass.scale = number(usualOf(*most));
        if (id == renderPass::zDepth) pass.empty = kBeyondAll;
        passes.push_back(std::move(pass));
        return passes.back();
    };
    request(renderPass::beauty, false);
    if (const NodeState* imager = target->input(Pin::imager); imager && flag(*imager, Pin::denoise))
        request(renderPass::denoisedBeauty, false);

    if (const NodeState* node = target->input(Pin::renderPasses)) {
        for (const Switch& s : kSwitches)
            for (int i = 0; i < s.count; ++i)
                if (flag(*node, Pin(int(s.pin) + i))) request(s.pass + i, false);
        for (std::size_t i = node->staticInputs(); i < node->inputs.size(); ++i) {
            const NodeState* aov = node->inputAt(i);
            const int id = aov ? renderPassOf(aov->type, integer(SharedNode(*aov), Pin::subIndex)) : -1;
            if (id < 0) continue;
            Pass& pass = request(id, false);
            readOptions(*aov, pass);
            if (aov->type == NodeType::zDepthAov) pass.empty = depthOfSky(*aov);
            if (aov->type == NodeType::globalTextureAov) pass.texture = globalTexture(textures, *aov);
            if (aov->type == NodeType::postProcessingAov && flag(*aov, Pin::postProcessingIncludeEnvironment))
                request(kSky, true);
        }
    }
    std::vector<int> needed; // by outputs
    if (const NodeState* group = target->input(Pin::aovOutputGroup))
        for (std::size_t i = group->staticInputs(); i < group->inputs.size(); ++i)
            if (const NodeState* output = group->inputAt(i)) {
                request(renderPass::aovOutput0 + int(i - group->staticInputs()), false);
                collectPasses(*output, needed);
            }

    // What others are made from is rendered too, unseen.
    for (const int pass : needed)
        if (pass < renderPass::aovOutput0) request(pass, true);
    for (std::size_t i = 0; i < passes.size(); ++i) {
        const int id = passes[i].id;
        for (const Denoised& d : kDenoised)
            if (d.pass == id) {
                passes[i].source = d.source;
                request(d.source, true);
                request(kSurfaceColor, true);
                request(kSurfaceNormal, true);
                request(renderPass::noise, true);
            }
    }
    return passes;
}

} // namespace Lumora::Render
