#include "scene/geometry/objectParts.h"

#include "core/objects/objectWalk.h"
#include "materials/moGraphCache.h"
#include "scene/objectRoles.h"
#include "scene/particles/particlePlaces.h"
#include "scene/sceneWalk.h"

namespace {

class PartsWalk {
public:
    explicit PartsWalk(const BaseObject* top) : top(top) {}

    void visit(BaseObject* object, BaseObject* generator, Int32 index, const ObjectSettings& above) {
        const Bool isTop = object == top;
        // Below a generator's input all is marked as one.
        const Bool tellsInputs = !isGeneratorInput(top);
        if (!isTop && tellsInputs && isGeneratorInput(object)) return;
        ObjectSettings record = above;
        if (!isTop) record.globalMatrix = above.globalMatrix * object->GetMl();
        readWalkedObject(object, generator, index, !isTop, record);
        if (isTop) record.visible = record.visibility != 0;
        readChangeCounts(above, record);
        if (record.idOffsetSource) readInheritedObjectId(record);
        if (!record.usedUp) add(record);
        const UsedUp used(record);
        visitBelow(object, [&](BaseObject* below, BaseObject* from, Int32 place) {
            record.usedUp = from ? used.caches : used.children;
            visit(below, from, place, record);
        });
    }
    ObjectParts parts;

private:
    void add(ObjectSettings& record) {
        switch (shownAs(record, true)) {
        case Shown::no:
            break;
        case Shown::mesh:
            parts.shown.push_back(record);
            if (record.idOffsetSource && record.objectId != -1) parts.shown.back().objectId += *record.idOffsetSource;
            break;
        case Shown::instance:
            parts.instances.push_back(record);
            break;
        case Shown::byRole:
            for (const ObjectRole* role = nextRole(record, nullptr); role; role = nextRole(record, role))
                addByRole(*role, record);
        }
    }

    void addByRole(const ObjectRole& role, ObjectSettings& record) {
        if (role.role == Role::cloner) {
            moGraphCache->addCloner(record);
        } else if (role.role == Role::particles && role.particleModeOf(record) != 0) {
            parts.particles.push_back(record);
            parts.particles.back().particleMode = role.particleModeOf(record);
            numberScattered(parts.particles.back());
        } else if (role.build) {
            parts.shown.push_back(record);
            if (role.role == Role::hair) readHairLooks(parts.shown.back());
        }
    }

    const BaseObject* top;
};

} // namespace

ObjectParts collectParts(BaseObject* object, const ObjectSettings& above) {
    PartsWalk walk(object);
    walk.visit(object, nullptr, 0, above);
    return std::move(walk.parts);
}
