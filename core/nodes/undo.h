// One undo step for what belongs together, whoever opens it.
#pragma once

#include "c4d.h"

// A step opened below is not closed yet. The first opener opens it, the first closer closes it. GUI thread only.
extern Bool undoOpen;
Bool startUndoOnce(BaseDocument* document); // true: this call opened the step
void endUndoOnce(BaseDocument* document);

// Joins or opens the step, and closes it at the end of the scope, also one that a caller has opened.
class UndoStep {
public:
    explicit UndoStep(BaseDocument* document) : document(document) { startUndoOnce(document); }
    ~UndoStep() { endUndoOnce(document); }
    UndoStep(const UndoStep&) = delete;
    UndoStep& operator=(const UndoStep&) = delete;

private:
    BaseDocument* document;
};

// Lets the current take record a change, when the document holds an undo copy of the node from before it.
Bool autoTake(BaseDocument* document, BaseList2D* node, Int32 undoType);
