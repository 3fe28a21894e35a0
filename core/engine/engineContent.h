// The scene that stands in the engine: of the live render, of final frames or of an export. Who has claimed the engine
// (engineOwner.h) writes here what he sends; everybody may look.
#pragma once

#include "core/flags.h"
#include "core/kept.h"
#include "core/nodes/linkTo.h"
#include "lumora.h"

struct EngineContent {
    SharedLinkTo<BaseDocument> document;
    SharedPointer<Lumora::ApiNode> renderTarget = nullptr; // null: nothing was sent, or it was cleared
};
extern Kept<EngineContent> engineContent;

// That the live render shows, or will show with its next start. What changes the picture, picks in it or sizes it means
// this one; what answers the user's selection means the active one.
BaseDocument* getRenderedDocument();
Bool showsActiveDocument();
