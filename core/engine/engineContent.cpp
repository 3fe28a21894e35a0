#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"

Kept<EngineContent> engineContent;

BaseDocument* getRenderedDocument() {
    BaseDocument* rendered = nullptr;
    readBesideFinalFrames([&] { rendered = engineContent->renderTarget ? engineContent->document.get() : nullptr; });
    return rendered ? rendered : GetActiveDocument();
}

Bool showsActiveDocument() {
    return getRenderedDocument() == GetActiveDocument();
}
