#include "core/nodes/undo.h"

Bool undoOpen = false;

Bool startUndoOnce(BaseDocument* document) {
    if (undoOpen || !document) return false;
    document->StartUndo();
    undoOpen = true;
    return true;
}

void endUndoOnce(BaseDocument* document) {
    if (!undoOpen || !document) return;
    document->EndUndo();
    undoOpen = false;
}

Bool autoTake(BaseDocument* document, BaseList2D* node, Int32 undoType) {
    BaseTakeData* takes = document ? document->GetTakeData() : nullptr;
    BaseTake* take = takes ? takes->GetCurrentTake() : nullptr;
    BaseList2D* before = take && node ? document->FindUndoCopy(node, undoType) : nullptr;
    if (before) takes->RecordChange(take, node, before);
    return before != nullptr;
}
