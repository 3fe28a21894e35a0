// Colours that a material looks up by the number of the instance: from an image, or from what an object knows of its
// clones or particles.
#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/instanceColor.h"
#include "core/engine/enginePin.h"
#include "core/files/imageSequence.h"
#include "core/files/texturePath.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/objects/xParticles.h"
#include "materials/moGraphCache.h"
#include "materials/toEngine/shaderTranslation.h"

#include <algorithm>
#include <cmath>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

namespace {

namespace param = nodes::instanceColor;
namespace file = nodes::imageTexture;

// ---- Colours of particles

// Answers at any position, also at one that is no number.
class Ramp {
public:
    explicit Ramp(const BaseShader* shader) {
        if (const auto* own = shader->GetDataInstance()->GetCustomData<Gradient>(param::gradient)) ramp = *own;
        ramp.InitRender();
    }
    Vector at(Float value, Float range) const {
        const Float position = range != 0 ? value / range : 0;
        return ramp.CalcColor(std::isfinite(position) ? position : 0);
    }

private:
    Gradient ramp;
};

std::vector<Vector> readEmitter(const BaseShader* shader, const BaseObject* emitter) {
    constexpr Int32 kCounts = 3; // alive and visible
    const auto* tag = static_cast<const ParticleTag*>(emitter->GetTag(tagType::particles));
    std::vector<Vector> colors;
    if (!tag) return colors;
    const Ramp ramp(shader);
    for (Int32 i = 0; i < GetParticleCount(emitter); ++i)
        if (const Particle& particle = tag->GetData()[i]; (particle.flags & kCounts) == kCounts)
            colors.push_back(ramp.at(particle.time, tag->GetLifeTime()));
    return colors;
}

std::vector<Vector> readXParticles(const BaseShader* shader, const BaseObject* system) {
    const Ramp ramp(shader);
    const Float low = getPrmFloat(shader, param::minimum, 0), range = getPrmFloat(shader, param::maximum, 1) - low;
    const auto colorOf = [&](const XpParticle* particle) -> Vector {
        const auto scaled = [&](const Vector& value) {
            return range != 0 ? (value - Vector(low)) * (1 / range) : Vector();
        };
        switch (getPrmInt(shader, param::particleMode, 0)) {
        case 0:
            return xpGetParticleColor(particle);
        case 1:
            return ramp.at(xpGetParticleAge(particle), xpGetParticleLifespan(particle));
        case 2:
            return ramp.at(xpGetParticleRadius(particle) - low, range);
        case 3:
            return ramp.at(xpGetParticleValueMode3(particle) - low, range);
        case 4:
            return ramp.at(xpGetParticleValueMode4(particle) - low, range);
        case 5:
            return ramp.at(xpGetParticleValueMode5(particle) - low, range);
        case 6:
            return ramp.at(xpGetParticleValueMode6(particle) - low, range);
        case 7:
            return scaled(xpGetParticleVectorMode7(particle));
        case 8:
            return scaled(xpGetParticleVectorMode8(particle));
        default:
            return {};
        }
    };
    std::vector<Vector> colors;
    for (Int32 i = 0; i < xpGetParticleCount(system); ++i) colors.push_back(colorOf(xpGetParticle(system, i)));
    return colors;
}

// ---- Colours of clones and points

// All cloners share one row of numbers; black stands for the clones of those before.
std::vector<Vector> readCloner(BaseObject* cloner) {
    const MoGraphCache::Cloner* known = moGraphCache ? moGraphCache->find(cloner) : nullptr;
    std::vector<Vector> colors(known ? std::size_t(known->offset) : 0);
    const std::vector<Vector> own = readCloneColors(cloner);
    colors.insert(colors.end(), own.begin(), own.end());
    return colors;
}

std::vector<Vector> readPoints(const VertexColorTag* tag) {
    const BaseObject* carrier = tag ? tag->GetObject() : nullptr;
    if (const BaseObject* deformed = carrier ? carrier->GetDeformCache() : nullptr) carrier = deformed;
    const auto* mesh = dynamic_cast<const PointObject*>(carrier);
    std::vector<Vector> colors;
    for (Int32 i = 0; mesh && i < mesh->GetPointCount(); ++i) {
        const VertexColor color = tag->Get(i);
        colors.emplace_back(color.r, color.g, color.b);
    }
    return colors;
}

std::vector<Vector> readColors(const BaseShader* shader, BaseList2D* source) {
    switch (source->GetType()) {
    case tagType::vertexColor:
        return readPoints(static_cast<VertexColorTag*>(source));
    case objectType::emitter:
        return readEmitter(shader, static_cast<BaseObject*>(source));
    case objectType::cloner:
        return readCloner(static_cast<BaseObject*>(source));
    case objectType::xParticles:
        return readXParticles(shader, static_cast<BaseObject*>(source));
    default:
        return {};
    }
}

// ---- The image

void uploadColors(ApiNode& image, std::vector<Vector> colors) {
    if (colors.empty()) colors = {Vector(1)}; // instances stay as they are
    const Int32 edge = std::max(Int32(std::ceil(std::sqrt(Float(colors.size())))), 1);
    MoGraphCache::uploadCloneColors(image, colors, edge, edge);
}

void fillImage(const ShaderCall& call, ApiNode& image, BaseList2D* source) {
    if (source) {
        setAttribute(image, Attribute::fileName, String(), false);
        return uploadColors(image, readColors(call.shader, source));
    }
    const String path = getImageTexturePath(call.manager.document, call.shader);
    setAttribute(image, Attribute::fileName, path, false);
    if (path.IsEmpty()) return uploadColors(image, {});
    image.set(Attribute::pixelSize, Lumora::Int2{0, 0}, false);
    image.set(Attribute::reload, getPrmBool(call.shader, file::reload, false), true);
    image.evaluate();
}

// What the image was made from.
Int32 sumChanges(const ShaderCall& call, const BaseList2D* source) {
    UInt32 sum = UInt32(call.shader->GetDirty(dirty::dirtyAll));
    if (source) sum = sum * 31 + UInt32(call.manager.sumInstanceColorSources(call.record.material));
    return Int32(sum * 31 + UInt32(Int32(call.manager.frame)));
}

ApiNode* translateInstanceColor(const ShaderCall& call) {
    auto& [manager, record, shader, owner, pin] = call;
    if (call.isDisabled() || !record.useImageTextures) return nullptr;
    if (isBitmapSequence(shader)) record.flags |= MatRecord::animatedImage;
    const Bool fromObject = getPrmInt(shader, param::source, 0) == 1 && !manager.isPreviewManager;
    BaseList2D* source = fromObject ? getPrmLink(shader, param::sourceLink) : nullptr;
    if (source) record.hasInstanceColor = true;
    logMsg(LOG_MAT, "IMAGE=" + getPrmString(shader, file::fileText));

    ApiNode* node = manager.getOrCreateNode(record, shader, 0, NodeType::instanceColor);
    NodeCacheEntry* entry = node ? record.findEntryByItem(node) : nullptr;
    if (!entry) return nullptr;
    const Int32 changes = sumChanges(call, source);
    if (!entry->baked || entry->shaderDirty != changes) {
        fillImage(call, *node, source);
        entry->baked = true;
        entry->shaderDirty = changes;
    }
    manager.setFloatPinOrLink(node, Pin::power, file::power, file::powerLink, shader, record);
    setPin(*node, Pin::gamma, getPrmFloat(shader, file::gamma, 2.2));
    setPin(*node, Pin::invert, getPrmBool(shader, file::invert, false));
    if (getPrmBool(shader, file::reload, false)) {
        const DescID button(file::reloadDone);
        DescriptionCommand done{button};
        shader->Message(nodeMessage::MSG_DESCRIPTION_COMMAND, &done);
    }
    return node;
}

constexpr ShaderCase kCases[] = {{shaderType::InstanceColor, translateInstanceColor}};

} // namespace

constinit const std::span<const ShaderCase> instanceColorCases = kCases;
