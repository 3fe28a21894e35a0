// One undo step for what belongs together, whoever opens it.
#pragma once

#include "c4d.h"

#include <functional>

// A step opened below is not closed yet. The first opener opens it, the first closer closes it. GUI thread only.
extern Bool undoOpen;
Bool startUndoOnce(BaseDocument* document); // true: this call opened the step
void endUndoOnce(BaseDocument* document);

// Joins the step that is open, or opens one for the length of the scope. `closeAny`: also ends a step that a caller has
// opened.
class UndoStep {
public:
    explicit UndoStep(BaseDocument* document, Bool closeAny = false) : document(document) {
        closes = startUndoOnce(document) || closeAny;
    }
    ~UndoStep() {
        if (closes) endUndoOnce(document);
    }
    UndoStep(const UndoStep&) = delete;
    UndoStep& operator=(const UndoStep&) = delete;

private:
    BaseDocument* document;
    Bool closes;
};

// Before a change of a node inside an open step: undo brings back its values, shaders and tags. Nothing without a step.
void recordChange(BaseList2D* node);

// Edits a node's own values, recorded in a step only when they become others: what changes nothing leaves nothing to
// undo.
void changeValues(BaseList2D* node, const std::function<void(BaseContainer& values)>& edit);

// A step for the document's own parameters, which hold the render settings. Nothing without a document.
void recordDocument(BaseDocument* document);

// Lets the current take record a change, when the document holds an undo copy of the node from before it.
Bool autoTake(BaseDocument* document, BaseList2D* node, Int32 undoType);
