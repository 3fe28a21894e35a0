// What a document holds beside its lists and its container.
#pragma once

#include "c4d/document.h"
#include "platform/host/documents/undo.h"

#include <unordered_set>

class ParticleSystem;

struct DocumentData {
    std::vector<BaseLink> objects, materials, tags; // selected, in the order of selecting
    BaseLink renderData;                            // the active one
    std::shared_ptr<BaseDraw> view;                 // made when it is first asked for
    Bool withoutView = false;                       // a test wants none
    std::shared_ptr<BaseTakeData> takes;            // made likewise, as is the next one
    std::shared_ptr<ParticleSystem> particleSystem;
    std::vector<BaseList2D*> sceneHooks;
    Bool hooksMade = false;
    std::unordered_set<BaseList2D*> kept; // removed nodes that nobody has freed
    UndoSteps undo;
};

std::unordered_set<BaseList2D*>& documentKeeps(const BaseDocument* document);
void closeIfOpen(BaseDocument* document); // takes it off the list of open documents
// As ExecutePasses, but what somebody has edited stays until the time or its keys change.
void evaluateEdits(BaseDocument* document, BaseThread* thread, Int32 flags);
void copyView(const BaseDocument* source, BaseDocument* target);
