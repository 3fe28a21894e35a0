// The look at a document that finds out what the engine has to learn.
#include "core/container.h"
#include "core/log.h"
#include "core/objectWalk.h"
#include "core/parameter.h"
#include "core/pluginPrefs.h"
#include "live/lumoraLive.h"
#include "scene/instanceCollector.h"
#include "scene/moGraphCache.h"
#include "scene/sceneWalk.h"
#include "scene/sendThread.h"

#include <algorithm>

namespace {

// ---- What an object is taken for, by its type

enum class Role { geometry, cloner, particles, hair };

struct RoleRow {
    Int32 type;
    Role role;
    Int32 particleMode = 0; // 0: as the object tag says
    Bool (*applies)(const ObjectSettings& record) = nullptr;
};

Bool rendersLines(const ObjectSettings& record) {
    return record.layerFlag1303;
}
Bool clonesParticles(const ObjectSettings& record) {
    return getPrmInt(record.object, clonerParam::clonerMode, 0) == clonerParam::modeParticles;
}
Bool hasParticles(const ObjectSettings& record) {
    using namespace vendorParam;
    return getPrmInt(record.object, source1035500, 0) == source1035500Particles || getObjectMessageFlag(record.object);
}
Bool isVolume(const ObjectSettings& record) {
    constexpr Int32 kNotRendered = 3;
    return getPrmInt(record.object, vendorParam::mode1039859, 0) != kNotRendered;
}
Bool isOutermost(const ObjectSettings& record) {
    return !hasAncestorOfType(record.object, objectType::GeodexOp);
}

// clang-format off
constexpr RoleRow kRoles[] = {
    {objectType::floor,         Role::geometry},
    {objectType::emitter,       Role::particles},
    {objectType::line,          Role::geometry, 0, rendersLines},
    {objectType::line,          Role::hair,     0, rendersLines},
    {objectType::hairObject,    Role::geometry},
    {objectType::hairObject,    Role::hair},
    {objectType::cloner,        Role::cloner},
    {objectType::cloner,        Role::particles, 1, clonesParticles},
    {objectType::type1018791,   Role::cloner},
    {objectType::type1018957,   Role::cloner},
    {objectType::type1019268,   Role::cloner},
    {objectType::type1036557,   Role::cloner},
    {objectType::xParticles,    Role::particles},
    {objectType::type1028114,   Role::particles},
    {objectType::type1035500,   Role::particles, 1, hasParticles},
    {objectType::type1023467,   Role::particles, 1},
    {objectType::VolumeObject,  Role::particles, 2},
    {objectType::type1055907,   Role::cloner},
    {objectType::type1055907,   Role::particles, 1},
    {objectType::ScatterObject, Role::particles, 1},
    {objectType::type1041085,   Role::particles, 1},
    {objectType::type1055135,   Role::particles, 1},
    {objectType::turbulenceFd,  Role::particles},
    {objectType::xpGrid,        Role::particles},
    {objectType::fumeFx,        Role::particles},
    {objectType::type1039866,   Role::particles},
    {objectType::volumeObject,  Role::particles, 0, isVolume},
    {objectType::ornatrix,      Role::hair},
    {objectType::GeodexObject,  Role::geometry},
    {objectType::IvexLoader,    Role::geometry},
    {objectType::GeodexOp,      Role::geometry, 0, isOutermost},
};
// clang-format on

// The polygons of these generators are numbered.
Bool numbersItsPolygons(const BaseObject* generator) {
    return generator &&
           (generator->GetType() == objectType::type1027654 || generator->GetType() == objectType::type1027664);
}

// ---- The walk

class CheckWalk {
public:
    CheckWalk(SceneRecords& found, BaseDocument* document, Bool named)
        : found(found), document(document), named(named),
          hidesObjects(pluginPrefs->viewportSolo && !liveController->pvRendering) {}

    void run() {
        walkRecords(document, named, [&](ObjectSettings& record, const ObjectSettings& above) {
            if (cancelExport || sendAborted || isGeneratorInput(record.object)) return false;
            readChangeCounts(above, record);
            if (record.customLayerColor && getPrmInt(record.object, objectParam::colorMode, 0) != 0)
                record.layerColor = getPrmVector(record.object, objectParam::color, record.layerColor);
            if (record.idOffsetSource) readInheritedObjectId(record);
            if (numbersItsPolygons(record.object)) nextNumber = 0;
            if (!hidesObjects || !record.object->GetNBit(nodeBit::hidden)) sort(record);
            return true;
        });
    }

private:
    void sort(ObjectSettings& record) {
        const Int32 type = record.object->GetType();
        if (type == objectType::polygon) {
            if (!isPlainMesh(record) || record.tagValue1295 != 0) return;
            ObjectSettings& added = add(record);
            if (numbersItsPolygons(record.cacheParent)) added.objectId = nextNumber++;
        } else if (type == objectType::instance) {
            if (!isShown(record) || !record.object->RendersItself() || record.tagValue1295 != 0) return;
            applyIdOffset(found.instances.emplace_back(record));
        } else {
            sortByRole(record, type);
        }
    }

    void sortByRole(ObjectSettings& record, Int32 type) {
        Bool shown = false, known = false;
        for (const RoleRow& row : kRoles) {
            if (row.type != type) continue;
            if (!std::exchange(known, true))
                shown = isShown(record) && getPrmBool(record.object, objectParam::enabled, true);
            if (!shown || (row.applies && !row.applies(record))) continue;
            switch (row.role) {
            case Role::geometry:
                add(record);
                break;
            case Role::cloner:
                moGraphCache->addCloner(record);
                break;
            case Role::particles: {
                const Int32 mode = row.particleMode ? row.particleMode : record.tagValue1295;
                if (mode != 0) found.particles.emplace_back(record).tagValue1295 = mode;
                break;
            }
            case Role::hair:
                addHair(record);
                break;
            }
        }
    }

    ObjectSettings& add(const ObjectSettings& record) {
        ObjectSettings& added = found.groups[std::size_t(record.group)].emplace_back(record);
        applyIdOffset(added);
        return added;
    }

    static void applyIdOffset(ObjectSettings& record) {
        if (record.idOffsetSource && record.objectId != -1) record.objectId += *record.idOffsetSource;
    }

    void addHair(const ObjectSettings& record) {
        ObjectSettings& hair = found.hairs.emplace_back(record);
        if (const BaseTag* tag = record.object->GetTag(tagType::hairMaterial))
            hair.material =
                static_cast<BaseMaterial*>(getPrmLinkOfType(tag, hairMaterialParam::material, baseType::material));
    }

    SceneRecords& found;
    BaseDocument* document;
    Bool named, hidesObjects;
    Int32 nextNumber = 0;
};

} // namespace

Int32 SendThread::checkObjects(BaseDocument* document, Bool fullCheck, Bool motionBlur) {
    if (logMask) writeLog(LOG_GEO, true, "checkObjects()\n");
    if (!document || !liveController->engineStarted || cancelExport || sendAborted || restartPending) return 0;
    const Work work(*this);
    if (!work) return 0;
    passId = liveController->updateCount;
    checkTimer.restart();
    logStatus("Check started");

    collectTimer.restart();
    former.clear();
    moGraphCache->clear();
    CheckWalk(former, document, motionBlur || liveController->pvAnalyse).run();
    if (cancelExport || sendAborted) return 0; // what was known stays
    for (const ObjectSettings& source : former.particles) particleManager.addObject(source, passId);
    moGraphCache->updateCloneTextures(docLinearWorkflow);
    collectTimer.stop();

    lastDocument = document;
    std::swap(records, former);
    linkMovableObjects();
    markChangedHair();
    pendingChanges |= compareObjects() | compareInstances(former.instances, fullCheck);
    if (particleManager.checkChanges(document, passId)) pendingChanges |= particlesChanged;

    checkTimer.stop();
    reportCheck();
    return pendingChanges;
}

void SendThread::linkMovableObjects() {
    for (std::size_t group = 1; group < records.groups.size(); ++group) {
        if (exportMode)
            for (ObjectSettings& record : records.groups[group])
                record.needsObjectLayer |= record.object->GetCache() != nullptr;
        linkers[group].document = lastDocument;
        linkers[group].follow(records.groups[group], passId);
    }
}

void SendThread::markChangedHair() {
    for (ObjectSettings& hair : records.hairs) {
        const ObjectLink* link = linkers[std::size_t(hair.group)].findByObject(hair.object);
        hair.walkFlag = link && (link->matrixDirty != hair.matrixDirty ||
                                 (hair.object->GetType() == objectType::line && link->dataDirty != hair.dataDirty));
    }
}

Int32 SendThread::compareObjects() {
    Bool changed = false;
    for (std::size_t group = 1; group < records.groups.size(); ++group)
        changed |= linkers[group].updateLinks(moGraphCache->totalClones);
    return changed ? objectsChanged : 0;
}

Int32 SendThread::compareInstances(const std::vector<ObjectSettings>& before, Bool fullCheck) {
    const std::vector<ObjectSettings>& now = records.instances;
    const Bool replaced = instanceCollector->findAndCheckBaseObjects(lastDocument, now, fullCheck);
    const Bool moved = !std::ranges::equal(now, before, [](const ObjectSettings& a, const ObjectSettings& b) {
        return a.globalMatrix == b.globalMatrix && a.objectId == b.objectId;
    });
    return (replaced || fullCheck || now.size() != before.size() ? instancesReplaced : 0) |
           (moved ? instancesMoved : 0);
}

void SendThread::reportCheck() {
    const auto number = [](auto value) { return String::IntToString(Int64(value)); };
    std::size_t count = records.instances.size();
    for (const auto& group : records.groups) count += group.size();
    const String counts =
        number(passId) + "  instUpd:" + ((pendingChanges & instancesReplaced) ? "1" : "0") + "  cnt:" + number(count);
    const String collect = String::FloatToString(collectTimer.elapsed),
                 check = String::FloatToString(checkTimer.elapsed);
    if (logMask & LOG_GEO)
        writeLog(LOG_GEO, true, "collectTimer:" + collect + "ms.  chkTimer:" + check + "ms.  chkCnt:" + counts + "\n");
    else
        logStatus("Collect time:" + collect + " ms.  Check time:" + check + " ms.  chk:" + counts);
}
