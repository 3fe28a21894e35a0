#include "materials/moGraphCache.h"

#include "catalogues/pluginIds.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderTree.h"
#include "core/objects/objectSettings.h"
#include "core/objects/objectWalk.h"
#include "materials/matManager.h"
#include "materials/toEngine/shaderTranslation.h"
#include "res/description/LumoraObjectTag.h"

#include <algorithm>
#include <span>
#include <unordered_set>

using Lumora::ApiNode, Lumora::Attribute, Lumora::Pin;

Kept<MoGraphCache> moGraphCache;

std::vector<Vector> readCloneColors(BaseObject* cloner, Bool withHidden) {
    BaseTag* tag = cloner->GetTag(tagType::ID_MOTAGDATA);
    GetMoDataMessage message;
    if (!tag || !tag->Message(nodeMessage::MSG_GET_MODATA, &message) || !message.data) return {};
    const AutoFree<MoData> owned(message.callerOwns ? message.data : nullptr);
    const auto colors = message.data->GetChannel<Vector>(moChannel::moColor);
    const auto flags = message.data->GetChannel<Int32>(moChannel::moFlags);
    std::vector<Vector> result;
    constexpr Int32 kHidden = cloneFlag::cloneOn | cloneFlag::cloneHidden;
    for (Int32 i = 0; i < message.data->GetCount(); ++i) {
        const Bool isHidden = (flags[i] & kHidden) == kHidden;
        if (!isHidden || withHidden) result.push_back(isHidden ? Vector() : colors[i]);
    }
    return result;
}

std::vector<Vector> readScatteredColors(BaseObject* scatter) {
    std::vector<Vector> colors = readCloneColors(scatter);
    const Bool areColored = std::ranges::any_of(colors, [](const Vector& color) { return color != Vector(); });
    return areColored ? colors : std::vector<Vector>();
}

namespace {

Bool areClonesColored(const BaseObject* cloner) {
    if (cloner->GetType() == objectType::xParticles) return true;
    const Int32 list =
        cloner->GetType() == objectType::type1019268 ? clonerParam::otherEffectors : clonerParam::clonerEffectors;
    return std::ranges::any_of(getInExcludeObjects(cloner->GetDocument(), cloner, list),
                               [](const BaseList2D* effector) {
                                   return getPrmBool(effector, objectParam::enabled, true) &&
                                          getPrmInt(effector, effectorParam::effectorColors, 0) != 0;
                               });
}

// ---- Which images show the colours

void addMaterialsOf(const BaseList2D* node, std::vector<BaseMaterial*>& materials) {
    if (!node->IsInstanceOf(baseType::object)) return;
    for (BaseTag* tag = static_cast<const BaseObject*>(node)->GetFirstTag(); tag; tag = tag->GetNext())
        if (tag->GetType() == tagType::texture)
            if (BaseMaterial* material = static_cast<TextureTag*>(tag)->GetMaterial())
                for (BaseMaterial* part : getMaterialParts(material))
                    if (!std::ranges::count(materials, part)) materials.push_back(part);
}

void collectMaterials(const BaseObject* cloner, std::vector<BaseMaterial*>& materials) {
    addMaterialsOf(cloner, materials);
    if (const BaseTag* tag = cloner->GetTag(pluginId::LumoraObjectTag))
        for (const BaseList2D* object :
             getInExcludeObjects(cloner->GetDocument(), tag, objectTagParam::particleObjects))
            addMaterialsOf(object, materials);
    std::vector<ObjectSettings> below;
    collectObjectTree(below, cloner->GetDown(), ObjectSettings(), -1);
    for (const ObjectSettings& record : below) addMaterialsOf(record.object, materials);
}

// Shaders that look different on each clone need their numbers, also where no effector colours them. The first two read
// the colours of all clones.
constexpr Int32 kCloneShaders[] = {
    shaderType::moGraphColorShader,   shaderType::moGraphMultiShader, pluginId::RandomColor,
    pluginId::InstanceColor,          pluginId::InstanceRange,        pluginId::InstanceHighlight,
    pluginId::JitteredColorCorrection};
constexpr std::span<const Int32> kColorShaders = std::span(kCloneShaders).first(2);

Bool shows(const BaseObject* cloner, std::span<const Int32> shaders) {
    std::vector<BaseMaterial*> materials;
    collectMaterials(cloner, materials);
    return std::ranges::any_of(materials, [&](BaseMaterial* material) {
        std::vector<BaseList2D*> linked;
        collectLinkedNodes(linked, material, 0);
        return std::ranges::any_of(linked, [&](const BaseList2D* node) {
            return std::ranges::find(shaders, node->GetType()) != shaders.end();
        });
    });
}

// The image behind a shader that reads the colours of clones.
ApiNode* imageOf(const NodeCacheEntry& entry) {
    ApiNode* node = entry.shader && entry.item ? entry.item->toNode() : nullptr;
    if (!node) return nullptr;
    switch (entry.shader->GetType()) {
    case shaderType::moGraphColorShader:
        return node;
    case shaderType::moGraphMultiShader:
        return node->connectedNode(Pin::input);
    default:
        return nullptr;
    }
}

} // namespace

void MoGraphCache::clear() {
    cloners.clear();
    totalClones = 0;
}

const MoGraphCache::Cloner* MoGraphCache::addCloner(ObjectSettings& record) {
    if (!record.object) return nullptr;
    if (const Cloner* known = findFor(record)) return known;
    const Bool areColored = areClonesColored(record.object);
    if (!areColored && !shows(record.object, kCloneShaders)) return nullptr;
    return add(record, readCloneColors(record.object), areColored);
}

const MoGraphCache::Cloner* MoGraphCache::addScattered(ObjectSettings& record, std::size_t clones) {
    if (const Cloner* known = findFor(record)) return known;
    if (!shows(record.object, kColorShaders)) return nullptr;
    std::vector<Vector> colors = readScatteredColors(record.object);
    const Bool areColored = !colors.empty();
    colors.resize(clones, Vector(1));
    return add(record, std::move(colors), areColored);
}

const MoGraphCache::Cloner* MoGraphCache::findFor(ObjectSettings& record) const {
    const Cloner* known = find(record.object);
    if (known) record.idOffsetSource = &known->offset;
    return known;
}

const MoGraphCache::Cloner* MoGraphCache::add(ObjectSettings& record, std::vector<Vector> colors, Bool areColored) {
    const auto count = Int32(colors.size());
    cloners.push_back(std::make_unique<Cloner>(Cloner{record.object, totalClones, std::move(colors), areColored}));
    totalClones += count;
    return findFor(record);
}

const MoGraphCache::Cloner* MoGraphCache::find(const BaseObject* object) const {
    const auto found = std::ranges::find(cloners, object, &Cloner::object);
    return found == cloners.end() ? nullptr : found->get();
}

void MoGraphCache::updateCloneTextures(Int32 linearWorkflow) {
    updateInstanceColors(*matMngr);
    const Bool wereShown = std::exchange(areColorsShown, !cloners.empty());
    if (!wereShown && cloners.empty()) return;
    const auto encode = [](const Vector& color) { return TransformColor(color, colorCode::linearToSrgb); };
    std::vector<Vector> colors, choices; // where several shaders wait, clones without colours take them in turn
    std::vector<BaseMaterial*> materials;
    for (const auto& cloner : cloners) {
        const Float step = 1.0 / Float(std::max<std::size_t>(cloner->colors.size(), 1));
        for (std::size_t i = 0; i < cloner->colors.size(); ++i) {
            const Vector& color = cloner->colors[i];
            colors.push_back(linearWorkflow == 1 ? encode(color) : color);
            choices.push_back(cloner->areColored ? colors.back() : encode(Vector((Float(i) + 0.5) * step)));
        }
        collectMaterials(cloner->object, materials);
    }
    std::unordered_set<const MatRecord*> colored;
    for (const BaseMaterial* material : materials) colored.insert(matMngr->findRecord(material));
    for (const auto& record : matMngr->records)
        for (const NodeCacheEntry& entry : record->nodes) {
            ApiNode* image = imageOf(entry);
            const Bool chooses = image && entry.shader->GetType() == shaderType::moGraphMultiShader;
            if (image && colored.contains(record.get()))
                uploadCloneColors(*image, chooses ? choices : colors, kImageWidth, totalClones / kImageWidth + 1);
            else if (image)
                resetCloneColors(*image);
        }
}

std::vector<MoGraphCache::Pixel> MoGraphCache::toPixels(const std::vector<Vector>& colors, Int32 width, Int32 height) {
    std::vector<Pixel> pixels(std::size_t(width) * std::size_t(height), {0, 0, 0, 1});
    const auto channel = [](Float value) { return Float32(std::max(value, 0.0)); };
    for (std::size_t i = 0; i < std::min(colors.size(), pixels.size()); ++i)
        pixels[i] = {channel(colors[i].x), channel(colors[i].y), channel(colors[i].z), 1};
    return pixels;
}

void MoGraphCache::resetCloneColors(ApiNode& image) {
    if (image.getInt2(Attribute::pixelSize).x != 1) uploadCloneColors(image, {Vector(1)}, 1, 1);
}

void MoGraphCache::uploadCloneColors(ApiNode& image, const std::vector<Vector>& colors, Int32 width, Int32 height) {
    constexpr Int32 kFloatPixels = 2;
    const std::vector<Pixel> pixels = toPixels(colors, width, height);
    image.set(Attribute::pixelSize, Lumora::Int2{width, height}, false);
    image.set(Attribute::pixelData,
              Lumora::Elements(reinterpret_cast<const UInt8*>(pixels.data()), pixels.size() * sizeof(Pixel)), false);
    image.set(Attribute::pixelFormat, kFloatPixels, false);
    ApiNode* space = image.connectedNode(Pin::colorSpace);
    if (space && space->getInt(Attribute::colorSpace) != 1) space->set(Attribute::colorSpace, 1, true);
    image.evaluate();
}
