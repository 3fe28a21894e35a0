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

void recordChange(BaseList2D* node) {
    BaseDocument* document = undoOpen && node ? node->GetDocument() : nullptr;
    if (!document) return;
    // An object's children may be the whole scene.
    const Int32 type = node->IsInstanceOf(baseType::object) ? undo::changeAlone : undo::UNDOTYPE_CHANGE;
    if (!document->FindUndoCopy(node, type)) document->AddUndo(type, node);
}

void changeValues(BaseList2D* node, const std::function<void(BaseContainer& values)>& edit) {
    BaseContainer values = node->GetData();
    edit(values);
    if (values == *node->GetDataInstance()) return;
    const UndoStep step(node->GetDocument());
    recordChange(node);
    *node->GetDataInstance() = values;
    node->SetDirty(dirty::dirtyData);
}

void recordDocument(BaseDocument* document) {
    if (!document) return;
    const UndoStep step(document);
    document->AddUndo(undo::UNDOTYPE_CHANGE_SMALL, document);
}

Bool autoTake(BaseDocument* document, BaseList2D* node, Int32 undoType) {
    BaseTakeData* takes = document ? document->GetTakeData() : nullptr;
    BaseTake* take = takes ? takes->GetCurrentTake() : nullptr;
    BaseList2D* before = take && node ? document->FindUndoCopy(node, undoType) : nullptr;
    if (before) takes->RecordChange(take, node, before);
    return before != nullptr;
}
