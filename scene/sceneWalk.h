// How every walk of a send goes through the objects of a document and reads them.
#pragma once

#include "core/objects/objectSettings.h"

// `record` is a copy of the record above; the caller has set its matrix. With `named` it also gets the path by which
// motion samples are found.
void readWalkedObject(BaseObject* object, BaseObject* generator, Int32 index, Bool named, ObjectSettings& record);

// The record of an object whose parent or generator has the record above.
ObjectSettings readBelow(const ObjectSettings& above, BaseObject* object, BaseObject* generator, Int32 index,
                         Bool named);

// The record of an object's parent, which the object begins with. finish(above, record) adds to each on the way.
template <class Finish>
ObjectSettings readAbove(const BaseObject* object, Bool named, const Finish& finish) {
    BaseObject* parent = object->GetUp();
    if (!parent) return {};
    const ObjectSettings above = readAbove(parent, named, finish);
    ObjectSettings record = readBelow(above, parent, nullptr, 0, named);
    finish(above, record);
    return record;
}

UInt64 sumObjectChanges(const BaseObject* object); // of the object, what belongs to it, and its layer
UInt64 sumChangesBelow(BaseObject* object);        // the same with all that it shows

// What a later walk compares. Objects that a generator has made count the generator's changes too.
Bool usesOwnShaders(const BaseObject* object); // its shaders have no say in its own counts
// Of the shaders that an object owns, or its tags.
UInt64 sumShaderChanges(const BaseObject* object);
void readChangeCounts(const ObjectSettings& above, ObjectSettings& record);
// The tag of a hair material says how thick hair is, and how it looks unless a texture tag does.
void readHairLooks(ObjectSettings& hair);

// A cloner or the like uses the object, which then shows only through it.
Bool isGeneratorInput(const BaseObject* object);
// By its settings and its layer. Objects with a broken matrix are not.
Bool isShown(const ObjectSettings& record);
// What becomes of an object itself, and not of what it has made.
enum class Shown { no, mesh, instance, byRole };
// Copies also show what their source hides from the render, and its meshes whatever its tag says of particles.
Shown shownAs(const ObjectSettings& record, Bool inCopy);

// visit(object, generator, index) for what lies below an object: what it has made, then its children. A deformed form
// replaces the plain one, whose index stays free.
template <class Visit>
void visitBelow(BaseObject* object, const Visit& visit) {
    BaseObject *cache = object->GetCache(), *deformed = object->GetDeformCache();
    Int32 index = 0;
    if (cache) {
        if (!deformed) visit(cache, object, index);
        ++index;
    }
    if (deformed) visit(deformed, object, index++);
    for (BaseObject* child = object->GetDown(); child; child = child->GetNext()) visit(child, nullptr, index++);
}

// Goes through all objects of a document with the record of each, which those below begin with. take(record, above) may
// add to it; false leaves out what lies below.
template <class Take>
void walkRecords(BaseDocument* document, Bool named, const Take& take) {
    const auto visit = [&](const auto& self, BaseObject* object, BaseObject* generator, Int32 index,
                           const ObjectSettings& above) -> void {
        ObjectSettings record = readBelow(above, object, generator, index, named);
        if (!take(record, above)) return;
        visitBelow(object,
                   [&](BaseObject* below, BaseObject* from, Int32 place) { self(self, below, from, place, record); });
    };
    Int32 index = 0;
    for (BaseObject* object = document->GetFirstObject(); object; object = object->GetNext())
        visit(visit, object, nullptr, index++, ObjectSettings());
}
