// The walk through a document that sorts its objects.
#include "scene/sceneRecords.h"

#include "catalogues/pluginIds.h"
#include "core/flags.h"
#include "core/nodes/changes.h"
#include "core/nodes/parameter.h"
#include "core/objects/objectWalk.h"
#include "core/sceneOptions.h"
#include "materials/matManager.h"
#include "materials/moGraphCache.h"
#include "scene/geometry/ownGeometry.h"
#include "scene/objectRoles.h"
#include "scene/particles/particlePlaces.h"
#include "scene/sceneWalk.h"

#include <algorithm>

namespace {

// The polygons of these generators are numbered.
Bool numbersItsPolygons(const BaseObject* generator) {
    return generator &&
           (generator->GetType() == objectType::type1027654 || generator->GetType() == objectType::type1027664);
}

// ---- What records depend on, as one number that changes with it

// What lies below a null object is looked at by itself. Other objects may be made of it.
UInt64 stateOf(const BaseObject* object) {
    ChangeSum state;
    if (object->GetType() == pluginId::GeodexOp) state.add(object->GetHDirty(dirty::dirtyAll));
    if (object->GetType() == objectType::null) {
        state.add(object->GetDirty(dirty::dirtyMatrix | dirty::dirtyData | dirty::dirtyDescription));
        for (const BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext())
            state.add(tag->GetDirty(dirty::dirtyAll));
    } else {
        state.add(object->GetDirty(dirty::dirtyAll));
        state.add(object->GetHDirty(dirty::dirtyTags));
    }
    state.add(object->GetInfo() * 4 + object->GetNBit(nodeBit::hidden) * 2 + object->GetNBit(nodeBit::renderHidden));
    if (const LayerObject* layer = object->GetLayerObject()) state.add(layer->GetDirty(dirty::dirtyAll));
    return state;
}

// What all records of a document depend on.
UInt64 commonStateOf(const BaseDocument* document) {
    ChangeSum state;
    state.add(document);
    const SceneOptions options = getSceneOptions();
    for (const Bool option : {options.showsHidden, options.splitsObjects, options.vertexBlur}) state.add(option);
    for (const BaseMaterial* material = document->GetFirstMaterial(); material; material = material->GetNext()) {
        state.add(material);
        state.add(countChanges(material));
    }
    for (const auto& record : matMngr->records)
        if (record->stacked) state.add(matMngr->getLook(*record));
    return state;
}

} // namespace

// ---- The walk

class RecordWalk {
public:
    RecordWalk(SceneRecords& found, Bool named)
        : found(found), named(named), showsHidden(getSceneOptions().showsHidden) {}

    void visit(BaseObject* object, BaseObject* generator, Int32 index, const ObjectSettings& above) {
        const std::size_t place = found.met.size();
        found.met.push_back({.object = object, .state = stateOf(object)});
        ObjectSettings record = readBelow(above, object, generator, index, named);
        if (isCancelled() || isGeneratorInput(object)) {
            found.met[place].isClosed = true;
        } else {
            inherit(above, record);
            if (numbersItsPolygons(object)) nextNumber = 0, found.met[place].isNumbered = true;
            if (!record.usedUp && (showsHidden || !object->GetNBit(nodeBit::hidden))) sort(record, place);
            const UsedUp used(record);
            visitBelow(object, [&](BaseObject* below, BaseObject* from, Int32 number) {
                record.usedUp = from ? used.caches : used.children;
                visit(below, from, number, record);
            });
        }
        found.met[place].end = found.met.size();
    }

    void visitAgain(BaseObject* object) {
        visit(object, nullptr, 0, readAbove(object, named, [](const ObjectSettings& above, ObjectSettings& record) {
                  inherit(above, record);
                  record.usedUp = UsedUp(record).children;
              }));
    }

private:
    static void inherit(const ObjectSettings& above, ObjectSettings& record) {
        readChangeCounts(above, record);
        if (record.idOffsetSource) readInheritedObjectId(record);
    }

    void sort(ObjectSettings& record, std::size_t place) {
        switch (shownAs(record, false)) {
        case Shown::no:
            break;
        case Shown::mesh: {
            ObjectSettings& added = add(record.group, record, place);
            if (numbersItsPolygons(record.cacheParent)) added.objectId = nextNumber++;
            break;
        }
        case Shown::instance:
            add(SceneRecords::instanceList, record, place);
            break;
        case Shown::byRole:
            for (const ObjectRole* role = nextRole(record, nullptr); role; role = nextRole(record, role))
                sortByRole(*role, record, place);
        }
    }

    void sortByRole(const ObjectRole& role, ObjectSettings& record, std::size_t place) {
        switch (role.role) {
        case Role::geometry:
            if (role.build == buildVolumeNode) {
                ObjectSettings follows = record; // smoke flows on, also where all else stands still
                follows.group = std::max(record.group, 1);
                add(follows.group, follows, place);
            } else {
                add(record.group, record, place);
            }
            break;
        case Role::cloner:
            if (moGraphCache->addCloner(record)) found.met[place].isNumbered = true;
            break;
        case Role::particles:
            if (const Int32 mode = role.particleModeOf(record)) {
                ObjectSettings& added = add(SceneRecords::particleList, record, place);
                added.particleMode = mode;
                found.met[place].isNumbered |= numberScattered(added);
            }
            break;
        case Role::hair:
            addHair(record, place);
            break;
        }
    }

    ObjectSettings& add(Int32 list, const ObjectSettings& record, std::size_t place) {
        std::vector<ObjectSettings>& records = found.listAt(list);
        SceneRecords::Met& met = found.met[place];
        met.list = list;
        met.place = Int32(records.size());
        met.isRestless = record.cameraMapped || record.rebuildMode != 0 || usesOwnShaders(record.object);
        ObjectSettings& added = records.emplace_back(record);
        if (added.idOffsetSource && added.objectId != -1) added.objectId += *added.idOffsetSource;
        return added;
    }

    void addHair(const ObjectSettings& record, std::size_t place) {
        ObjectSettings& hair = add(SceneRecords::hairList, record, place);
        found.met[place].isRestless = true; // its material has no say in the object's counts
        readHairLooks(hair);
    }

    SceneRecords& found;
    const Bool named, showsHidden;
    Int32 nextNumber = 0;
};

std::vector<ObjectSettings>& SceneRecords::listAt(Int32 list) {
    switch (list) {
    case instanceList:
        return instances;
    case particleList:
        return particles;
    case hairList:
        return hairs;
    default:
        return groups[std::size_t(list)];
    }
}

Bool SceneRecords::read(BaseDocument* document, Bool named) {
    for (Int32 list = 0; list < listCount; ++list) listAt(list).clear();
    met.clear();
    isNamed = named;
    common = commonStateOf(document);

    RecordWalk walk(*this, named);
    Int32 index = 0;
    for (BaseObject* object = document->GetFirstObject(); object; object = object->GetNext())
        walk.visit(object, nullptr, index++, {});
    const Bool isComplete = !cancelExport && !sendAborted;
    return isCurrent = isComplete;
}

// ---- The next look

// Finds the objects that changed, each with all that lies below it.
class SceneRecords::Search {
public:
    explicit Search(const SceneRecords& known) : met(known.met) {}

    Bool run(const BaseDocument* document) {
        for (BaseObject* object = document->GetFirstObject(); object; object = object->GetNext())
            if (!visit(object)) return false;
        return next == met.size();
    }
    std::vector<std::size_t> changed;

private:
    // False: it is another object than before, or reading all is quicker.
    Bool visit(BaseObject* object) {
        if (next == met.size() || met[next].object != object) return false;
        const Met& known = met[next];
        if (known.isRestless || known.state != stateOf(object)) {
            changed.push_back(next);
            next = known.end;
            return changed.size() <= 8 + met.size() / 16;
        }
        ++next;
        Bool isSame = true;
        // Null objects do not count what comes and goes below them.
        const Bool isLeaf = known.end == next && object->GetType() != objectType::null;
        if (!known.isClosed && !isLeaf)
            visitBelow(object, [&](BaseObject* below, BaseObject*, Int32) { isSame = isSame && visit(below); });
        return isSame && next == known.end; // else something has left it for the place behind
    }

    const std::vector<Met>& met;
    std::size_t next = 0;
};

Bool SceneRecords::readEdits(BaseDocument* document, Bool named, Edits& edits) {
    if (!isCurrent || isNamed != named || common != commonStateOf(document)) return false;
    isCurrent = false; // should it fail halfway, the next look reads all
    Search search(*this);
    if (!search.run(document)) return false;
    for (const std::size_t index : search.changed)
        if (!readAgain(index, edits)) return false;
    return isCurrent = !cancelExport && !sendAborted;
}

// False: it gives other records than before.
Bool SceneRecords::readAgain(std::size_t index, Edits& edits) {
    auto* object = const_cast<BaseObject*>(met[index].object);
    if (object->GetCacheParent()) return false;
    SceneRecords fresh;
    RecordWalk walk(fresh, isNamed);
    walk.visitAgain(object);
    const auto known = met.begin() + std::ptrdiff_t(index);
    const auto isSame = [](const Met& a, const Met& b) {
        return a.object == b.object && a.list == b.list && !a.isNumbered && !b.isNumbered;
    };
    if (!std::ranges::equal(known, met.begin() + std::ptrdiff_t(met[index].end), fresh.met.begin(), fresh.met.end(),
                            isSame))
        return false;
    for (std::size_t i = 0; i < fresh.met.size(); ++i) {
        const Met& now = fresh.met[i];
        Met& before = known[std::ptrdiff_t(i)];
        before.state = now.state;
        before.isClosed = now.isClosed;
        before.isRestless = now.isRestless;
        if (now.list == noList) continue;
        ObjectSettings& record = listAt(now.list)[std::size_t(before.place)];
        ObjectSettings& found = fresh.listAt(now.list)[std::size_t(now.place)];
        found.pathName = record.pathName;
        if (now.list == instanceList) {
            edits.instancesRead = true;
            edits.instancesMoved |= record.globalMatrix != found.globalMatrix;
        }
        record = std::move(found);
        if (now.list < instanceList) edits.objects.push_back(&record);
        if (now.list == hairList) edits.hairs.push_back(&record);
    }
    return true;
}
