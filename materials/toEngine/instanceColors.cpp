// Colours that a material looks up by the number of the instance: from an image, or from what an object knows of its
// clones or particles.
#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/instanceColor.h"
#include "catalogues/pluginIds.h"
#include "core/elapsedTimer.h"
#include "core/engine/enginePin.h"
#include "core/files/texturePath.h"
#include "core/log.h"
#include "core/nodes/changes.h"
#include "core/nodes/parameter.h"
#include "core/objects/xParticles.h"
#include "materials/moGraphCache.h"
#include "materials/toEngine/imageTextures.h"
#include "materials/toEngine/shaderBaking.h"
#include "materials/toEngine/shaderTranslation.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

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
std::vector<Vector> numbered(const BaseObject* cloner, std::vector<Vector> colors) {
    const MoGraphCache::Cloner* known = colors.empty() ? nullptr : moGraphCache->find(cloner);
    if (known) colors.insert(colors.begin(), std::size_t(known->offset), Vector());
    return colors;
}

std::vector<Vector> readCloner(BaseObject* cloner) {
    const Bool withHidden = getPrmInt(cloner, clonerParam::clonerMode, 0) != clonerParam::modeHideClones;
    return numbered(cloner, readCloneColors(cloner, withHidden));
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

// The last colours of what the tag's object makes.
std::optional<std::vector<Vector>> readMadePoints(const BaseList2D* source) {
    const auto* owner = source->IsInstanceOf(baseType::tag) ? static_cast<const BaseTag*>(source)->GetObject()
                                                            : static_cast<const BaseObject*>(source);
    const BaseObject* made = owner ? owner->GetCache() : nullptr;
    if (!made || made->GetType() != objectType::type1028083) return {};
    const VertexColorTag* last = nullptr;
    for (const BaseTag* tag = made->GetFirstTag(); tag; tag = tag->GetNext())
        if (tag->GetType() == tagType::vertexColor) last = static_cast<const VertexColorTag*>(tag);
    if (!last) return {};
    return readPoints(last);
}

// An object of another plug-in answers with memory that is ours then.
std::optional<std::vector<Vector>> askForColors(BaseList2D* source) {
    enum Answer : Int32 { matrices = 3, numbers, colors, count };
    ElapsedTimer timer;
    timer.restart();
    BaseContainer answer;
    DataRequest request{0, &answer};
    if (!source->Message(nodeMessage::dataRequest, &request) || !request.value) return {};
    const auto& given = *static_cast<const BaseContainer*>(request.value);
    const MemoryBlock ownNumbers(given.GetPointer(numbers), 1), ownColors(given.GetPointer(colors), 1);
    const auto* first = static_cast<const Vector*>(given.GetPointer(colors));
    const Int32 known = given.GetPointer(matrices) && first ? std::max(given.GetInt32(count), 0) : 0;
    std::vector<Vector> list(first, first + known);
    logPrint("tm=" + elapsedSecText(timer, true));
    return list;
}

// One for each instance; an empty list leaves instances as they are. None: the source has no answer now.
std::optional<std::vector<Vector>> readColors(const BaseShader* shader, BaseList2D* source) {
    switch (source->GetType()) {
    case tagType::vertexColor:
        return readPoints(static_cast<VertexColorTag*>(source));
    case tagType::type1036433:
        return readMadePoints(source);
    case objectType::emitter:
        return readEmitter(shader, static_cast<BaseObject*>(source));
    case objectType::cloner:
        return readCloner(static_cast<BaseObject*>(source));
    case pluginId::ScatterObject:
        return numbered(static_cast<BaseObject*>(source), readScatteredColors(static_cast<BaseObject*>(source)));
    case objectType::xParticles:
        return readXParticles(shader, static_cast<BaseObject*>(source));
    case objectType::type1041085:
        return askForColors(source);
    default:
        return std::vector<Vector>();
    }
}

// ---- The image

// As square as can be; clones of which there are many may be merged into one mesh, which then looks for the row.
void uploadColors(ApiNode& image, std::vector<Vector> colors, Bool areNumbered = false) {
    if (colors.empty()) colors = {Vector(1)};
    const Int32 clones = areNumbered ? moGraphCache->totalClones : 0;
    if (clones > MoGraphCache::kImageWidth)
        return MoGraphCache::uploadCloneColors(image, colors, MoGraphCache::kImageWidth,
                                               clones / MoGraphCache::kImageWidth + 1);
    const Int32 edge = std::max(Int32(std::ceil(std::sqrt(Float(colors.size())))), 1);
    MoGraphCache::uploadCloneColors(image, colors, edge, edge);
}

// True when the image has to be made anew.
Bool replace(NodeCacheEntry& entry, UInt64 changes) {
    return std::exchange(entry.shaderChanges, changes) != changes || !std::exchange(entry.baked, true);
}

void showObject(const BaseShader* shader, BaseList2D* source, NodeCacheEntry& entry, ApiNode& image) {
    std::optional<std::vector<Vector>> colors = readColors(shader, source);
    if (!colors && entry.baked) return;
    if (!colors) colors.emplace();
    if (!replace(entry, sumColors(*colors))) return;
    setAttribute(image, Attribute::fileName, String(), false);
    const Bool areNumbered =
        source->GetType() == objectType::cloner && moGraphCache->find(static_cast<BaseObject*>(source));
    uploadColors(image, std::move(*colors), areNumbered);
}

void showFile(const ShaderCall& call, NodeCacheEntry& entry, ApiNode& image) {
    const Bool isShown = call.manager.isPreviewManager || getPrmInt(call.shader, param::source, 0) != 1;
    const String path = isShown ? getSequenceFileName(call.manager, call.record, call.shader,
                                                      getImageTexturePath(call.manager.document, call.shader))
                                : String();
    ChangeSum changes;
    changes.add(call.shader->GetDirty(dirty::dirtyAll));
    changes.add(call.manager.frame);
    if (!replace(entry, changes)) return;
    if (const String name = getPrmString(call.shader, file::fileText); isShown && !name.IsEmpty() && !GeFExist(path))
        call.record.tellOnce("FILE is not found:" + (path.IsEmpty() ? name : path));
    setAttribute(image, Attribute::fileName, path, false);
    if (path.IsEmpty()) return uploadColors(image, {});
    if (ApiNode* space = image.connectedNode(Pin::colorSpace)) // that of uploaded colours is another
        setAttribute(*space, Attribute::colorSpace, Int32(Lumora::namedColorSpace::linearSRgb));
    image.set(Attribute::pixelSize, Lumora::Int2{0, 0}, false);
    image.set(Attribute::reload, getPrmBool(call.shader, file::reload, false), true);
    image.evaluate();
}

BaseList2D* getSource(const MatManager& manager, const BaseShader* shader) {
    const Bool fromObject = getPrmInt(shader, param::source, 0) == 1 && !manager.isPreviewManager;
    return fromObject ? getPrmLink(shader, param::sourceLink) : nullptr;
}

ApiNode* translateInstanceColor(const ShaderCall& call) {
    auto& [manager, record, shader, owner, pin] = call;
    if (call.isDisabled()) return nullptr;
    if (ApiNode* const present = call.findCloneColors()) return present;
    BaseList2D* source = getSource(manager, shader);
    if (source) record.hasInstanceColor = true;
    logMsg(LOG_MAT, "IMAGE=" + getPrmString(shader, file::fileText));

    ApiNode* node = manager.getOrCreateNode(record, shader, 0, NodeType::instanceColor);
    NodeCacheEntry* entry = node ? record.findEntryByItem(node) : nullptr;
    if (!entry) return nullptr;
    source ? showObject(shader, source, *entry, *node) : showFile(call, *entry, *node);
    manager.setFloatPinOrLink(node, Pin::power, file::power, file::powerLink, shader, record);
    setPin(*node, Pin::gamma, getPrmFloat(shader, file::gamma, 2.2));
    setPin(*node, Pin::invert, getPrmBool(shader, file::invert, false));
    takeReload(manager, shader);
    return node;
}

constexpr ShaderCase kCases[] = {{pluginId::InstanceColor, translateInstanceColor}};

} // namespace

constinit const std::span<const ShaderCase> instanceColorCases = kCases;

void updateInstanceColors(MatManager& manager) {
    for (const auto& record : manager.records) {
        if (!record->hasInstanceColor) continue;
        for (NodeCacheEntry& entry : record->nodes) {
            const auto* shader = static_cast<const BaseShader*>(entry.shader.get());
            if (!shader || !entry.item || shader->GetType() != pluginId::InstanceColor) continue;
            ApiNode* image = entry.item->toNode();
            if (BaseList2D* source = image ? getSource(manager, shader) : nullptr)
                showObject(shader, source, entry, *image);
        }
    }
}
