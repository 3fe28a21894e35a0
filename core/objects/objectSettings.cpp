#include "core/objects/objectSettings.h"

#include "catalogues/pluginIds.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderTree.h"
#include "core/sceneOptions.h"
#include "res/description/LumoraObjectTag.h"

#include <algorithm>

namespace {

constexpr Int32 kLastGroup = 3, kLightPasses = 10, kAllLightPasses = (1 << kLightPasses) - 1;

Int32 dirtyWithParents(const BaseObject* object) {
    Int32 sum = 0;
    for (; object; object = object->GetUp()) sum += object->GetDirty(dirty::dirtyAll);
    return sum;
}

// ---- Texture tags

// A later tag replaces the earlier ones where it shows, unless it lets them through.
class TextureReader {
public:
    explicit TextureReader(ObjectSettings& record) : record(record) {}

    void read(TextureTag* tag) {
        record.textureDirty += tag->GetDirty(dirty::dirtyMatrix) + tag->GetDirty(dirty::dirtyData);
        const Int32 projection = getPrmInt(tag, textureTagParam::projection, 0);
        if (projection == textureProjection::camera) {
            record.cameraMapped = true;
            record.textureDirty +=
                dirtyWithParents(static_cast<BaseObject*>(getPrmLink(tag, textureTagParam::cameraLink)));
        }
        BaseMaterial* material = tag->GetMaterial();
        if (!material) return; // it shows nothing
        for (const BaseMaterial* part : getMaterialParts(material))
            record.materialDirty += part->GetDirty(dirty::dirtyAll);

        const String selection = getPrmString(tag, textureTagParam::selection);
        const Bool showsOnce = !getPrmBool(tag, textureTagParam::seamless, true), // nothing is beyond its one tile
            isLayer = showsOnce || isSeeThrough(material);
        if (isLayer && (hasMainTag || std::ranges::count(covered, selection))) return addLayer(selection, tag);
        if (selection.IsEmpty()) {
            if (!isLayer || covered.empty()) record.selections.clear();
            for (TextureSelection& each : record.selections) addOnTop(each, tag);
            hasMainTag = true;
            record.textureTag = tag;
            record.material = material;
        }
        covered.push_back(selection);
        cover(selection, tag, projection != textureProjection::uvw);
        if (selection.IsEmpty()) { // those with a name count before it
            const auto whole = std::ranges::find(record.selections, selection, &TextureSelection::name);
            std::rotate(record.selections.begin(), whole, whole + 1);
        }
    }

private:
    TextureSelection& selectionNamed(const String& name) {
        const auto found = std::ranges::find(record.selections, name, &TextureSelection::name);
        if (found != record.selections.end()) return *found;
        record.selections.emplace_back().name = name;
        return record.selections.back();
    }

    void cover(const String& selection, BaseTag* tag, Bool projected) {
        TextureSelection& entry = selectionNamed(selection);
        entry.projected = projected;
        entry.layered = false;
        entry.place = record.globalMatrix;
        entry.tags = {tag};
        entry.tagLayered = {false};
    }

    static void addOnTop(TextureSelection& entry, BaseTag* tag) {
        if (std::ranges::find(entry.tags, tag) != entry.tags.end()) return;
        entry.layered = true;
        entry.tags.push_back(tag);
        entry.tagLayered.push_back(true);
    }

    // It lies on top of what its polygons already show; without a selection on top of everything.
    void addLayer(const String& selection, BaseTag* tag) {
        if (selection.IsEmpty()) {
            for (TextureSelection& each : record.selections) addOnTop(each, tag);
            return;
        }
        TextureSelection& entry = selectionNamed(selection);
        if (entry.tags.empty()) {
            entry = record.selections.front(); // of the whole object
            entry.name = selection;
        }
        addOnTop(entry, tag);
    }

    ObjectSettings& record;
    Bool hasMainTag = false;     // of this object, and not of one above
    std::vector<String> covered; // selections, by this object's tags
};

// ---- The object tag

Int32 readLightPasses(const BaseTag* tag) {
    if (getPrmInt(tag, objectTagParam::lightPassMode, 0) != objectTagParam::lightPassesChosen) return kAllLightPasses;
    Int32 mask = 0;
    for (Int32 i = 0; i < kLightPasses; ++i) mask |= getPrmBool(tag, objectTagParam::firstLightPass + i, false) << i;
    return mask;
}

void readObjectTag(BaseTag* tag, ObjectSettings& r) {
    using namespace objectTagParam;
    r.motionBlurMode = getPrmInt(tag, motionBlurMode, blurByPlace);
    if (!getSceneOptions().vertexBlur) r.motionBlurMode = std::min<Int32>(r.motionBlurMode, blurByPlace);
    r.group = std::clamp(getPrmInt(tag, objectTagParam::group, 0), 0, kLastGroup);
    r.rebuildMode = getPrmInt(tag, rebuildMode, 0);
    r.visibility = getPrmFloat(tag, objectTagParam::visibility, 1.0);
    r.cameraVisible = getPrmBool(tag, cameraVisible, true);
    r.shadowVisible = getPrmBool(tag, shadowVisible, true);
    r.curvatureVisible = getPrmBool(tag, objectTagParam::curvatureVisible, true);
    r.dirtVisible = getPrmBool(tag, dirtVisible, true);
    r.renderLayer = getPrmInt(tag, renderLayer, 1);
    r.layerColor = getPrmVector(tag, objectTagParam::layerColor, Vector());
    r.bakingGroup = getPrmInt(tag, bakingGroup, 1);
    r.objectId = getPrmInt(tag, objectTagParam::objectId, 0);
    r.customAov = getPrmInt(tag, customAov, 0);
    r.customAovChannel = getPrmInt(tag, customAovChannel, 0);
    r.particleMode = getPrmInt(tag, particleMode, 0);
    r.renderLines = getPrmBool(tag, renderLines, false);
    r.subdivisionLevels = getPrmInt(tag, subdivisionLevels, 0);
    r.customLayerColor = getPrmBool(tag, useDisplayColor, false);
    if (r.subdivisionLevels > 0) {
        r.subdivisionSharpness = getPrmFloat(tag, subdivisionSharpness, 0);
        r.subdivisionBoundary = getPrmInt(tag, subdivisionBoundary, 1);
    }
    if (getPrmBool(tag, ignorePaths, false)) r.hasFixedPath = false;
    r.lightPassMask = readLightPasses(tag);
    r.objectTag = tag;
    // A tag that the user has named counts as a setting.
    r.needsObjectLayer |= r.renderLayer > 1 || r.bakingGroup > 1 || r.objectId != 0 || r.layerColor != Vector() ||
                          r.lightPassMask != kAllLightPasses || r.customAov != kNoCustomAov || r.customLayerColor ||
                          tag->GetName() != "Lumora ObjectTag";
}

Bool readVisibility(const BaseObject* object, Bool inherited) {
    const Int32 mode = object->GetRenderMode();
    const Bool visible = mode == BaseObject::renderUndefined ? inherited : mode == BaseObject::renderOn;
    return visible && !object->GetNBit(nodeBit::renderHidden);
}

} // namespace

void readObjectTagSettings(BaseObject* object, ObjectSettings& record) {
    if (!object) return;
    record.visible = readVisibility(object, record.visible);

    TextureReader textures(record);
    for (BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext()) {
        switch (tag->GetType()) {
        case tagType::display:
            if (getPrmInt(tag, displayParam::useVisibility, 1))
                record.visibility = getPrmFloat(tag, displayParam::visibility, 1.0);
            break;
        case tagType::texture:
            textures.read(static_cast<TextureTag*>(tag));
            break;
        case tagType::vertexMap:
        case tagType::vertexColor:
            record.vertexMapTag = tag;
            break;
        case pluginId::LumoraObjectTag:
            readObjectTag(tag, record);
            break;
        }
    }

    if (record.group == 0 && getSceneOptions().splitsObjects) record.group = 1;
    record.needsObjectLayer |= record.visibility != 1.0 || !record.cameraVisible || !record.shadowVisible ||
                               !record.dirtVisible || !record.curvatureVisible;
    if (record.visibility == 0.0) record.visible = false;
}

String joinObjectNames(const std::vector<ObjectSettings>& list) {
    String names;
    for (const ObjectSettings& record : list) names += record.object->GetName() + ", ";
    return names;
}

ObjectSettings* findObjectSettingsByName(ObjectSettingsList& list, const String& name) {
    const std::lock_guard guard(list.lock);
    const auto count = Int32(list.records.size());
    const Int32 start = list.hint < count ? list.hint : 0;
    for (Int32 i = 0; i < count; ++i) {
        const Int32 index = (start + i) % count;
        if (list.records[index].pathName != name) continue;
        list.hint = index;
        return &list.records[index];
    }
    return nullptr;
}
