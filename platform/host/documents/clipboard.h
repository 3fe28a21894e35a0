// Copying, pasting and deleting objects and materials as a user does, within a document and between documents.
#pragma once

#include "c4d/document.h"

// Tells the scene hooks first: what they write into the nodes travels with them. Objects bring their materials.
void copyNodes(BaseDocument* document, const AtomArray& nodes);
// One undo step. The pasted nodes are told to the scene hooks and answered in `pasted`.
Bool pasteNodes(BaseDocument* document, AtomArray* pasted = nullptr);
void clearClipboard();
void deleteNodes(BaseDocument* document, const AtomArray& nodes); // in one undo step
