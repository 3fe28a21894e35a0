#include "scene/sceneWalk.h"

#include "catalogues/pluginIds.h"
#include "core/lumoraLive.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderTree.h"
#include "scene/motion/pvAnalysis.h"
#include "scene/particles/fluids.h"

#include <cmath>

namespace {

Int32 analysedGroup(const String& path) {
    PvAnalysis& analysis = *liveController->pvAnalysis;
    if (analysis.allMoving || analysis.tracked.disabled) return 1;
    const ObjectSettings* seen = findObjectSettingsByName(analysis.tracked, path);
    return !seen || seen->group != 0 ? 1 : 0;
}

Bool isFinite(const Matrix& m) {
    const Vector sum = m.off + m.v1 + m.v2 + m.v3;
    return std::isfinite(sum.x + sum.y + sum.z);
}

Bool shapesMesh(Int32 type) {
    return type == tagType::uvw || type == tagType::phong || type == tagType::polygonSelection ||
           type == tagType::vertexMap || type == tagType::vertexColor;
}

// Counts wrap and are only compared.
class Counts {
public:
    Counts& operator+=(Int32 count) { return sum += UInt32(count), *this; }
    operator Int32() const { return Int32(sum); }

private:
    UInt32 sum = 0;
};

} // namespace

void readWalkedObject(BaseObject* object, BaseObject* generator, Int32 index, Bool named, ObjectSettings& record) {
    const Int32 type = object->GetType();
    record.object = object;
    record.cacheParent = generator;
    record.guidKey = object->GetGUID() + (generator ? generator->GetGUID() : 0);
    readObjectTagSettings(object, record);
    if (!named) return;
    record.pathName += String::IntToString(index) + ".";
    // Their paths change while they run.
    if (type == objectType::emitter || type == objectType::particleGeometry || type == objectType::type1028886)
        record.hasFixedPath = false;
    if (liveController->pvAnalyse) record.group = analysedGroup(record.pathName);
}

ObjectSettings readBelow(const ObjectSettings& above, BaseObject* object, BaseObject* generator, Int32 index,
                         Bool named) {
    ObjectSettings record = above;
    record.globalMatrix = above.globalMatrix * object->GetMl();
    readWalkedObject(object, generator, index, named, record);
    return record;
}

ObjectSettings readAbove(const BaseObject* object) {
    BaseObject* parent = object->GetUp();
    return parent ? readBelow(readAbove(parent), parent, nullptr, 0, false) : ObjectSettings();
}

Bool isGeneratorInput(const BaseObject* object) {
    const BaseObject* above = object->GetUp();
    return above && object->GetInfo() & infoFlag::usedByGenerator && above->GetInfo() & infoFlag::usedByGenerator;
}

Bool isShown(const ObjectSettings& record) {
    const LayerObject* layer = record.object->GetLayerObject();
    return record.visible && (!layer || layer->GetLayerData().render) && isFinite(record.globalMatrix);
}

Bool isPlainMesh(const ObjectSettings& record) {
    const BaseObject* object = record.object;
    return object->GetType() == objectType::polygon && !object->GetCache() && !object->GetDeformCache() &&
           isShown(record) && object->GetDataInstance()->GetBool(objectParam::enabled, true);
}

Int64 countChanges(const BaseObject* object) {
    const Int64 sum = Int64(object->GetDirty(dirty::dirtyAll)) + object->GetHDirty(dirty::dirtyAll);
    const LayerObject* layer = object->GetLayerObject();
    return layer ? sum + layer->GetDirty(dirty::dirtyAll) : sum;
}

// Caches raise the counts of their objects only, so all of them are asked.
UInt64 countChangesBelow(BaseObject* object) {
    auto sum = UInt64(countChanges(object));
    visitBelow(object, [&](BaseObject* below, BaseObject*, Int32) { sum = sum * 31 + countChangesBelow(below); });
    return sum;
}

Bool usesOwnShaders(const BaseObject* object) {
    const Int32 type = object->GetType();
    return type == pluginId::VolumeObject || type == objectType::volumeObject || type == pluginId::GeodexObject ||
           type == pluginId::GeodexOp || isFluid(object);
}

Int32 countShaderChanges(const BaseObject* object) {
    std::vector<BaseList2D*> shaders;
    collectShaderTree(shaders, const_cast<BaseObject*>(object), true);
    for (BaseTag* tag = const_cast<BaseObject*>(object)->GetFirstTag(); tag; tag = tag->GetNext())
        collectShaderTree(shaders, tag, true);
    UInt32 sum = UInt32(shaders.size());
    for (const BaseList2D* shader : shaders) sum += UInt32(shader->GetDirty(dirty::dirtyData));
    return Int32(sum);
}

void readHairLooks(ObjectSettings& hair) {
    if (hair.objectTag) hair.dataDirty += hair.objectTag->GetDirty(dirty::dirtyData);
    const BaseTag* tag = hair.object->GetTag(tagType::hairMaterial);
    if (!tag) return;
    auto* material = static_cast<BaseMaterial*>(getPrmLinkOfType(tag, hairMaterialParam::material, baseType::material));
    if (!hair.material) hair.material = material;
    hair.dataDirty += tag->GetDirty(dirty::dirtyData);
    if (material) hair.dataDirty += material->GetDirty(dirty::dirtyData);
}

void readChangeCounts(const ObjectSettings& above, ObjectSettings& record) {
    const BaseObject* object = record.object;
    Counts data, matrix, structure;
    data += object->GetDirty(dirty::dirtyData);
    if (usesOwnShaders(object)) { // and what lies below
        data += object->GetHDirty(dirty::dirtyAll);
        data += countShaderChanges(object);
    }
    for (const BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext())
        if (shapesMesh(tag->GetType())) data += tag->GetDirty(dirty::dirtyData);
    matrix += object->GetDirty(dirty::dirtyMatrix);
    matrix += object->GetDirty(dirty::dirtyMatrix);
    matrix += object->GetDirty(dirty::dirtyChildren);
    matrix += object->GetHDirty(dirty::dirtyTags);
    structure += object->GetDirty(dirty::dirtyDescription);
    if (record.cacheParent) {
        matrix += above.matrixDirty;
        structure += above.structureDirty;
        if (object->GetType() == objectType::line) data += record.cacheParent->GetDirty(dirty::dirtyData);
    }
    record.dataDirty = data;
    record.matrixDirty = matrix;
    record.structureDirty = structure;
}
