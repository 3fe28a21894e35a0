#include "scene/sceneWalk.h"

#include "catalogues/pluginIds.h"
#include "core/nodes/changes.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderTree.h"
#include "core/numberText.h"
#include "scene/motion/pvAnalysis.h"
#include "scene/particles/fluids.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

Int32 analysedGroup(const String& path) {
    PvAnalysis& analysis = *pvAnalysis;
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

// Fluids flow on, whatever their plug-ins say of changes.
Float getFlowTime(const BaseObject* object) {
    const BaseDocument* document = isFluid(object) ? object->GetDocument() : nullptr;
    return document ? document->GetTime().Get() : 0;
}

} // namespace

void readWalkedObject(BaseObject* object, BaseObject* generator, Int32 index, Bool named, ObjectSettings& record) {
    const Int32 type = object->GetType();
    record.object = object;
    record.cacheParent = generator;
    record.guidKey = object->GetGUID() + (generator ? generator->GetGUID() : 0);
    readObjectTagSettings(object, record);
    constexpr std::array kOwnColor = {1, 2}; // modes; in others the colour is not shown
    if (record.customLayerColor && std::ranges::count(kOwnColor, getPrmInt(object, objectParam::colorMode, 0)))
        record.layerColor = getPrmVector(object, objectParam::color, record.layerColor);
    if (!named) return;
    record.pathName += numberText(index) + ".";
    // Their paths change while they run.
    if (type == objectType::emitter || type == objectType::particleGeometry || type == objectType::type1028886)
        record.hasFixedPath = false;
    if (pvAnalysis->isOn) record.group = analysedGroup(record.pathName);
}

ObjectSettings readBelow(const ObjectSettings& above, BaseObject* object, BaseObject* generator, Int32 index,
                         Bool named) {
    ObjectSettings record = above;
    record.globalMatrix = above.globalMatrix * object->GetMl();
    readWalkedObject(object, generator, index, named, record);
    return record;
}

Bool isGeneratorInput(const BaseObject* object) {
    const BaseObject* above = object->GetUp();
    return above && object->GetInfo() & infoFlag::usedByGenerator && above->GetInfo() & infoFlag::usedByGenerator;
}

Bool isShown(const ObjectSettings& record) {
    const LayerObject* layer = record.object->GetLayerObject();
    return record.visible && (!layer || layer->GetLayerData().render) && isFinite(record.globalMatrix);
}

Shown shownAs(const ObjectSettings& record, Bool inCopy) {
    const BaseObject* object = record.object;
    const Int32 type = object->GetType();
    if (type != objectType::polygon && type != objectType::instance) return Shown::byRole;
    if (!isShown(record) || (!inCopy && record.particleMode != 0)) return Shown::no;
    if (type == objectType::instance) return inCopy || object->RendersItself() ? Shown::instance : Shown::no;
    const Bool isPlain = !object->GetCache() && !object->GetDeformCache();
    return isPlain && object->GetDataInstance()->GetBool(objectParam::enabled, true) ? Shown::mesh : Shown::no;
}

UInt64 sumObjectChanges(const BaseObject* object) {
    ChangeSum sum;
    sum.add(countChanges(object));
    sum.add(object->GetNBit(nodeBit::hidden) * 2 + object->GetNBit(nodeBit::renderHidden)); // which count as no change
    if (const LayerObject* layer = object->GetLayerObject()) sum.add(layer->GetDirty(dirty::dirtyAll));
    sum.add(getFlowTime(object));
    for (const BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext()) // nor does a deleted material
        if (tag->GetType() == tagType::texture) sum.add(static_cast<const TextureTag*>(tag)->GetMaterial() != nullptr);
    return sum;
}

// Caches raise the counts of their objects only, so all of them are asked.
UInt64 sumChangesBelow(BaseObject* object) {
    ChangeSum sum;
    sum.add(sumObjectChanges(object));
    visitBelow(object, [&](BaseObject* below, BaseObject*, Int32) { sum.add(sumChangesBelow(below)); });
    return sum;
}

Bool usesOwnShaders(const BaseObject* object) {
    const Int32 type = object->GetType();
    return type == pluginId::VolumeObject || type == objectType::volumeObject || type == pluginId::GeodexObject ||
           type == pluginId::GeodexOp || isFluid(object);
}

UInt64 sumShaderChanges(const BaseObject* object) {
    std::vector<BaseList2D*> shaders;
    collectShaderTree(shaders, const_cast<BaseObject*>(object), true);
    for (BaseTag* tag = const_cast<BaseObject*>(object)->GetFirstTag(); tag; tag = tag->GetNext())
        collectShaderTree(shaders, tag, true);
    ChangeSum sum;
    for (const BaseList2D* shader : shaders) sum.add(shader->GetDirty(dirty::dirtyData));
    return sum;
}

void readHairLooks(ObjectSettings& hair) {
    const BaseTag* tag = hair.object->GetTag(tagType::hairMaterial);
    auto* material = static_cast<BaseMaterial*>(getPrmLinkOfType(tag, hairMaterialParam::material, baseType::material));
    if (!hair.material) hair.material = material;
    ChangeSum data;
    data.add(hair.dataDirty);
    for (const BaseList2D* node : std::initializer_list<const BaseList2D*>{hair.objectTag, tag, material})
        data.add(node ? node->GetDirty(dirty::dirtyData) : -1);
    hair.dataDirty = data;
}

void readChangeCounts(const ObjectSettings& above, ObjectSettings& record) {
    const BaseObject* object = record.object;
    ChangeSum data, matrix, structure;
    data.add(object->GetDirty(dirty::dirtyData));
    if (usesOwnShaders(object)) { // and what lies below
        data.add(object->GetHDirty(dirty::dirtyAll));
        data.add(sumShaderChanges(object));
    }
    data.add(getFlowTime(object));
    for (const BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext())
        if (shapesMesh(tag->GetType())) data.add(tag->GetDirty(dirty::dirtyData));
    matrix.add(object->GetDirty(dirty::dirtyMatrix));
    matrix.add(object->GetDirty(dirty::dirtyChildren));
    matrix.add(object->GetHDirty(dirty::dirtyTags));
    structure.add(object->GetDirty(dirty::dirtyDescription));
    if (record.cacheParent) {
        matrix.add(above.matrixDirty);
        structure.add(above.structureDirty);
        if (object->GetType() == objectType::line) data.add(record.cacheParent->GetDirty(dirty::dirtyData));
    }
    record.dataDirty = data;
    record.matrixDirty = matrix;
    record.structureDirty = structure;
}
