// The scene's background or foreground picture, scaled to the size that the live viewer needs.
#pragma once

#include "core/kept.h"
#include "core/nodes/linkTo.h"

class ImageObject {
public:
    BaseLink link; // to the background or foreground object
    Int32 targetWidth = 0, targetHeight = 0;

    Bool isUpdated(const BaseDocument* document) const; // it would be another picture now
    void reload(const BaseDocument* document);
    void reset();
    Bool hasPicture() const { return bitmap && bitmap->GetBw() > 0; }
    BaseBitmap* getBitmap() const { return bitmap.get(); }

private:
    // What a picture is made from.
    struct Source {
        LinkTo<const BaseObject> object;
        LinkTo<const BaseMaterial> material;
        Int32 changes = 0, frame = 0, width = 0, height = 0, linearWorkflow = 0;
        Bool operator==(const Source&) const = default;
    };
    Source readSource(const BaseDocument* document) const;

    Source loaded;
    AutoFree<BaseBitmap> bitmap; // from the first picture on: the host is there later than this object
};

extern Kept<ImageObject> backgroundImage, foregroundImage;
