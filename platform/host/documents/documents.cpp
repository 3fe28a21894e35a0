// The open documents.
#include "c4d/bitmap.h"
#include "platform/host/documents/documentData.h"
#include "platform/host/nodes/nodeAccess.h"

#include <algorithm>
#include <mutex>

namespace {

// Changed on the GUI thread; renders look up here whether a document that they free is open.
std::mutex openDocumentsMutex;
// Lives on at the end of the process: documents may then still be open.
std::vector<BaseDocument*>& openDocuments = *new std::vector<BaseDocument*>;
std::atomic<BaseDocument*> activeDocument = nullptr;

void relink() {
    for (std::size_t i = 0; i < openDocuments.size(); ++i)
        NodeAccess::setNeighbours(openDocuments[i], i ? openDocuments[i - 1] : nullptr,
                                  i + 1 < openDocuments.size() ? openDocuments[i + 1] : nullptr);
}

} // namespace

void NodeAccess::setNeighbours(BaseDocument* document, BaseDocument* pred, BaseDocument* next) {
    document->pred_ = pred;
    document->next_ = next;
}

BaseDocument* GetActiveDocument() {
    return activeDocument;
}

BaseDocument* GetFirstDocument() {
    const std::lock_guard guard(openDocumentsMutex);
    return openDocuments.empty() ? nullptr : openDocuments.front();
}

void InsertDocument(BaseDocument* document) {
    const std::lock_guard guard(openDocumentsMutex);
    if (!document || std::count(openDocuments.begin(), openDocuments.end(), document)) return;
    openDocuments.push_back(document);
    relink();
    if (!activeDocument) activeDocument = document;
}

void SetActiveDocument(BaseDocument* document) {
    InsertDocument(document);
    activeDocument = document;
}

void closeIfOpen(BaseDocument* document) {
    const std::lock_guard guard(openDocumentsMutex);
    const auto place = std::find(openDocuments.begin(), openDocuments.end(), document);
    if (place == openDocuments.end()) return;
    openDocuments.erase(place);
    NodeAccess::setNeighbours(document, nullptr, nullptr);
    relink();
    if (activeDocument == document) activeDocument = openDocuments.empty() ? nullptr : openDocuments.back();
}

void CloseDocument(BaseDocument* document) {
    BaseDocument::Free(document);
}

BaseContainer* GetWorldPreferences() {
    static BaseContainer preferences = [] {
        BaseContainer start;
        start.SetPointer(worldPreference::workingProfile, ColorProfile::GetDefaultSRGB());
        return start;
    }();
    return &preferences;
}
