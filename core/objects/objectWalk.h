// Walks over the objects of a document. Type -1 stands for every type.
#pragma once

#include "c4d.h"

struct ObjectSettings;

// One record an object, in document order; it names the object and is otherwise a copy of the record given.
void collectObjectSettings(const BaseDocument* document, std::vector<ObjectSettings>& list, Int32 type);
void collectObjectTree(std::vector<ObjectSettings>& list, BaseObject* first, const ObjectSettings& record, Int32 type);
// The same with caches, and with what the tags of the object and of those above it say.
void collectObjectEntries(std::vector<ObjectSettings>& list, BaseObject* object, const ObjectSettings& parent,
                          Int32 type);

BaseObject* findObjectOfType(Int32 type, const BaseDocument* document = GetActiveDocument());

void readInheritedObjectId(ObjectSettings& record); // the outermost ancestor that has one wins

// The places on the way from the top level, each with a dot behind it: "2.0.". The caches of an object come before its
// children.
String getObjectIndexPath(const BaseObject* object);

void disablePerfectSpheres(const BaseDocument* document); // so that they render as the meshes that the engine gets
