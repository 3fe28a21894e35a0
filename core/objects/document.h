// Questions to a document. All of them take none.
#pragma once

#include "c4d.h"

Bool isDocumentOpen(const BaseDocument* document); // never reads the document, so that a dead one may be asked for

// A material, object, tag, video post or shader of any open document, by the address that came with a message; null: it
// has gone meanwhile.
BaseList2D* findOpenNode(UInt64 address);

AutoFree<BaseDocument> copyDocument(const BaseDocument* document); // in no list; null: there is no room

Int32 getDocLinearWorkflow(const BaseDocument* document);
Int32 getDocColorCode(const BaseDocument* document); // for TransformColor
Float getDocUnitScale(const BaseDocument* document); // from the document's unit to metres

// The module's render video post in the active render data.
BaseVideoPost* findRenderVideoPost(const BaseDocument* document);
BaseVideoPost* needRenderVideoPost(const BaseDocument* document); // null: the user was told that there is none
