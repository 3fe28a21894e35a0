// Host parameters by number. Every reader takes a missing node and answers with the fallback.
#pragma once

#include "c4d.h"

// The fallback stands for a parameter that is missing or of another type.
Int32 getPrmInt(const BaseList2D* node, Int32 id, Int32 fallback);
Float getPrmFloat(const BaseList2D* node, Int32 id, Float fallback);
Vector getPrmVector(const BaseList2D* node, Int32 id, const Vector& fallback);

// These take a value of any type as the host reads it.
Bool getPrmBool(const BaseList2D* node, Int32 id, Bool fallback);
String getPrmString(const BaseList2D* node, Int32 id);
Filename getPrmFilename(const BaseList2D* node, Int32 id, const Filename& fallback);

// The node that a link parameter leads to in the document of its owner; type 0 takes any node.
BaseList2D* getPrmLink(const BaseList2D* node, Int32 id);
BaseList2D* getPrmLinkOfType(const BaseList2D* node, Int32 id, Int32 type);
BaseShader* getShader(const BaseList2D* node, Int32 id);

// The nodes of an in/exclude list that are there and switched on, in list order.
std::vector<BaseList2D*> getInExcludeObjects(const BaseDocument* document, const BaseList2D* node, Int32 id);

// No undo, message or event.
void setPrmInt(BaseList2D* node, Int32 id, Int32 value);
void setPrmFloat(BaseList2D* node, Int32 id, Float value);
