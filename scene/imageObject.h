// The scene's background or foreground picture, scaled to the size that the live viewer needs.
#pragma once

#include "c4d.h"

class ImageObject {
public:
    BaseLink link; // to the background or foreground object
    Int32 targetWidth = 0, targetHeight = 0;

    Bool isUpdated(BaseDocument* document, Float64 frame); // something changed since the last look
    Bool reload(BaseDocument* document);                   // true: there is a picture
    void reset();
    BaseBitmap* getBitmap() const { return bitmap.get(); }

private:
    struct State {
        const BaseObject* object = nullptr;
        const BaseMaterial* material = nullptr;
        Int32 changes = 0, frame = 0;
        Bool operator==(const State&) const = default;
    };
    Int32 sumChanges(const BaseObject* object) const;

    State seen; // at the last look
    Bool isSequence = false;
    AutoFree<BaseBitmap> bitmap{BaseBitmap::Alloc()};
};
