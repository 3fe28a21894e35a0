// The walk through a document that sorts its objects.
#include "scene/sceneRecords.h"

#include "core/lumoraLive.h"
#include "core/nodes/container.h"
#include "core/nodes/parameter.h"
#include "core/objects/objectWalk.h"
#include "core/pluginPrefs.h"
#include "materials/moGraphCache.h"
#include "scene/sceneWalk.h"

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
    return record.renderLines;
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

// ---- What records depend on, as one number that changes with it

class State {
public:
    State& operator+=(Int64 value) { return sum = sum * 31 + UInt64(value), *this; }
    operator Int64() const { return Int64(sum); }

private:
    UInt64 sum = 0;
};

// What lies below a null object is looked at by itself. Other objects may be made of it.
Int64 stateOf(const BaseObject* object) {
    State state;
    if (object->GetType() == objectType::null) {
        state += object->GetDirty(dirty::dirtyMatrix | dirty::dirtyData | dirty::dirtyDescription);
        for (const BaseTag* tag = object->GetFirstTag(); tag; tag = tag->GetNext())
            state += tag->GetDirty(dirty::dirtyAll);
    } else {
        state += object->GetDirty(dirty::dirtyAll);
        state += object->GetHDirty(dirty::dirtyTags);
    }
    state += object->GetInfo() * 4 + object->GetNBit(nodeBit::hidden) * 2 + object->GetNBit(nodeBit::renderHidden);
    if (const LayerObject* layer = object->GetLayerObject()) state += layer->GetDirty(dirty::dirtyAll);
    return state;
}

// What all records of a document depend on.
Int64 commonStateOf(const BaseDocument* document) {
    State state;
    state += reinterpret_cast<Int64>(document);
    for (const Bool option : {pluginPrefs->viewportSolo, pluginPrefs->allGeometryMovable}) state += option;
    state += liveController->pvRendering;
    for (const BaseMaterial* material = document->GetFirstMaterial(); material; material = material->GetNext()) {
        state += reinterpret_cast<Int64>(material);
        state += material->GetDirty(dirty::dirtyAll) + material->GetHDirty(dirty::dirtyAll);
    }
    return state;
}

} // namespace

// ---- The walk

class RecordWalk {
public:
    RecordWalk(SceneRecords& found, BaseDocument* document, Bool named)
        : found(found), document(document), named(named),
          hidesObjects(pluginPrefs->viewportSolo && !liveController->pvRendering) {}

    void visit(BaseObject* object, BaseObject* generator, Int32 index, const ObjectSettings& above) {
        const std::size_t place = found.met.size();
        found.met.push_back({.object = object, .state = stateOf(object)});
        ObjectSettings record = readBelow(document, above, object, generator, index, named);
        if (cancelExport || sendAborted || isGeneratorInput(object)) {
            found.met[place].isClosed = true;
        } else {
            inherit(above, record);
            if (numbersItsPolygons(object)) nextNumber = 0, found.canFollow = false;
            if (!hidesObjects || !object->GetNBit(nodeBit::hidden)) sort(record);
            visitBelow(object,
                       [&](BaseObject* below, BaseObject* from, Int32 number) { visit(below, from, number, record); });
        }
        found.met[place].end = found.met.size();
    }

    // What an object inherits from those above it.
    ObjectSettings readAbove(const BaseObject* object) const {
        BaseObject* parent = object->GetUp();
        if (!parent) return {};
        const ObjectSettings above = readAbove(parent);
        ObjectSettings record = readBelow(document, above, parent, nullptr, 0, named);
        inherit(above, record);
        return record;
    }

private:
    static void inherit(const ObjectSettings& above, ObjectSettings& record) {
        readChangeCounts(above, record);
        if (record.customLayerColor && getPrmInt(record.object, objectParam::colorMode, 0) != 0)
            record.layerColor = getPrmVector(record.object, objectParam::color, record.layerColor);
        if (record.idOffsetSource) readInheritedObjectId(record);
    }

    void sort(ObjectSettings& record) {
        const Int32 type = record.object->GetType();
        if (type == objectType::polygon) {
            if (!isPlainMesh(record) || record.particleMode != 0) return;
            ObjectSettings& added = add(record);
            if (numbersItsPolygons(record.cacheParent)) added.objectId = nextNumber++;
        } else if (type == objectType::instance) {
            if (!isShown(record) || !record.object->RendersItself() || record.particleMode != 0) return;
            applyIdOffset(addElsewhere(found.instances, record));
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
                found.canFollow = false;
                break;
            case Role::particles: {
                const Int32 mode = row.particleMode ? row.particleMode : record.particleMode;
                if (mode != 0) addElsewhere(found.particles, record).particleMode = mode;
                break;
            }
            case Role::hair:
                addHair(record);
                break;
            }
        }
    }

    ObjectSettings& add(const ObjectSettings& record) {
        auto& group = found.groups[std::size_t(record.group)];
        SceneRecords::Met& met = found.met.back();
        met.group = record.group;
        met.place = Int32(group.size());
        met.isRestless = record.cameraMapped || record.rebuildMode != 0;
        ObjectSettings& added = group.emplace_back(record);
        applyIdOffset(added);
        return added;
    }

    ObjectSettings& addElsewhere(std::vector<ObjectSettings>& list, const ObjectSettings& record) {
        found.met.back().isElsewhere = true;
        return list.emplace_back(record);
    }

    static void applyIdOffset(ObjectSettings& record) {
        if (record.idOffsetSource && record.objectId != -1) record.objectId += *record.idOffsetSource;
    }

    void addHair(const ObjectSettings& record) {
        ObjectSettings& hair = addElsewhere(found.hairs, record);
        if (const BaseTag* tag = record.object->GetTag(tagType::hairMaterial))
            hair.material =
                static_cast<BaseMaterial*>(getPrmLinkOfType(tag, hairMaterialParam::material, baseType::material));
    }

    SceneRecords& found;
    BaseDocument* document;
    const Bool named, hidesObjects;
    Int32 nextNumber = 0;
};

Bool SceneRecords::read(BaseDocument* document, Bool named) {
    for (auto& group : groups) group.clear();
    for (auto* each : {&instances, &particles, &hairs}) each->clear();
    met.clear();
    canFollow = !named;
    common = commonStateOf(document);

    RecordWalk walk(*this, document, named);
    Int32 index = 0;
    for (BaseObject* object = document->GetFirstObject(); object; object = object->GetNext())
        walk.visit(object, nullptr, index++, {});
    canFollow &= particles.empty() && hairs.empty();
    return !cancelExport && !sendAborted;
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
        return isSame;
    }

    const std::vector<Met>& met;
    std::size_t next = 0;
};

Bool SceneRecords::readEdits(BaseDocument* document, std::vector<ObjectSettings*>& edited) {
    if (!canFollow || common != commonStateOf(document)) return false;
    Search search(*this);
    canFollow = search.run(document); // should it fail halfway, the next look reads all
    for (const std::size_t index : search.changed) canFollow = canFollow && readAgain(document, index, edited);
    return canFollow = canFollow && !cancelExport && !sendAborted;
}

// False: it gives other records than before, or none.
Bool SceneRecords::readAgain(BaseDocument* document, std::size_t index, std::vector<ObjectSettings*>& edited) {
    auto* object = const_cast<BaseObject*>(met[index].object);
    if (object->GetCacheParent()) return false;
    SceneRecords fresh;
    RecordWalk walk(fresh, document, false);
    walk.visit(object, nullptr, 0, walk.readAbove(object));
    const auto known = met.begin() + std::ptrdiff_t(index);
    const Bool isSame =
        std::ranges::equal(known, met.begin() + std::ptrdiff_t(met[index].end), fresh.met.begin(), fresh.met.end(),
                           [](const Met& a, const Met& b) {
                               return a.object == b.object && a.group == b.group && !a.isElsewhere && !b.isElsewhere;
                           });
    if (!isSame || !fresh.canFollow) return false;
    for (std::size_t i = 0; i < fresh.met.size(); ++i) {
        const Met& now = fresh.met[i];
        Met& before = known[std::ptrdiff_t(i)];
        before.state = now.state;
        before.isClosed = now.isClosed;
        before.isRestless = now.isRestless;
        if (now.group < 0) continue;
        ObjectSettings& record = groups[std::size_t(now.group)][std::size_t(before.place)];
        record = std::move(fresh.groups[std::size_t(now.group)][std::size_t(now.place)]);
        edited.push_back(&record);
    }
    return true;
}
